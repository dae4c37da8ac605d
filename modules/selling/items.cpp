// The item of a line, from what was typed to the lines that it fills.
#include "accounts.h"
#include "alerts/alerts.h"
#include "alerts/texts.h"
#include "get/boxes.h"
#include "keyin/keyin.h"
#include "modules/document/line_figures.h"
#include "orders.h"
#include "rightskit/rightskit.h"
#include "selling.h"
#include "tables/inventoryaux.h"

// A number that stayed there would look like an item that is sold.
bool may_use_items(const sale_block& m) {
  PWS* task = current_pws();
  {
    // The check itself stays quiet, since the alert below says more and comes only when something
    // was typed.
    const flag_scope quiet(task, flag::quiet);
    if (user_has_module(area::inventory)) return true;
  }
  if (was_edited()) {
    // Both the cell and the text being edited go back to what they were, or the refused number
    // would survive in one of them.
    m.at.item.put(task->before_text, task->curline);
    get::set_edit_text(task, task->before_text);
    const std::string stays = task->before_text;
    show_alert(alert::plain, ("You don't have the right to use inventory.\rThis line " +
                              (stays.empty() ? "is sold by its description." : "keeps " + stays + "."))
                                 .c_str());
  }
  return false;
}

// Text that was refused on this same line counts as new again even when it is unchanged, so
// leaving the line doesn't let it pass. The tests in the return run only for something new.
bool item_typed(sale_block& m, int line) {
  const bool was_refused = m.item_refused.where && m.item_refused.line == line;
  const bool is_new = was_edited() || was_refused || star_typed() || (moves_on() && is_left_open(m, line));
  if (is_abandoned()) {
    note_abandoned(m.item_refused);
    return false;
  }
  return is_new && may_change(m) && !refuses_line(m, line);
}

// What is left of the line is sold without stock and cost.
static void take_item_off(sale_block& m, int line) {
  // The kit role and the price code are looked at while the item is still linked; only then is it
  // replaced by 0. An amount that was typed stays as it is, so the line isn't settled again.
  if (m.at.item.link(line)) {
    if (role_of(m, line) == kit_role::kit) remove_components(m, line);
    if (has_code_by_rule(m, line)) m.at.price_code.put("", line);
    put_item(m, 0, {}, line);
    clear_money(m, m.at.cost, line);
    m.at.cost_account.put_account({}, line);
    m.at.stock_account.put_account({}, line);
    if (!is_typed(m.at.line_amount, line)) settle_line(m, line);
  }
  if (!is_blank(m, line)) put_default_account(m, line);
}

// Gives the item only when it may be taken. Every early return leaves found.item null, even where
// found.address is set, so callers must test the item and not the address.
found_item look_up_item(sale_block& m, std::uint32_t how, amount& quantity, int line) {
  PWS* task = current_pws();
  if (m.at.item.link(line)) note_agreed(m, line);
  found_item found;
  marks& of = found.of;
  const bool listed = star_typed();
  const std::string typed = get::trimmed(task->edit_text);
  getinv(
      how | item_look_up::no_unlisted_1 | look_up::empty_ok | look_up::no_rules | item_look_up::price_breaks,
      &found.address, &of.serial, &of.lot, &of.location, &quantity);
  record_ptr item = get::read(T_ITEM, found.address);
  // A star from which nothing was chosen changes nothing: this comes before the refusal is cleared
  // and before the empty text can take the item off.
  if (!item && listed) {
    take_star_back(m);
    return found;
  }
  m.item_refused = {};
  if (!item && typed.empty()) {
    task->lower(flag::jump);
    take_item_off(m, line);
    return found;
  }
  if (!item) m.at.item.put(typed, line);  // to be put right
  // A record may have been read although nothing was chosen; that is refused too.
  if (!item || get::status_has(lookup_bit::nothing_chosen)) {
    refuse(m.item_refused, m.at.item, line);
    return found;
  }
  task->lower(flag::jump);
  // A location from the lookup goes first; the name on the document only fills the gap.
  if (!of.location && m.name_link) of.place_for(get::read(T_AUX, m.name_link).get()) = m.name_link;
  found.item = std::move(item);
  return found;
}

// A kit's first component tells for the whole kit, as open_kit gives them all the same role.
// Components themselves, and kits whose price is rolled up or whose parts are charged singly, give
// false.
bool has_one_price(const sale_block& m, int line) {
  const kit_role role = role_of(m, line);
  return role == kit_role::none || (role == kit_role::kit && role_of(m, line + 1) == kit_role::included);
}

// In the item's own box, which stops nobody: such a customer may have one on each line.
static void tell_special_price(const sale_block& m, const found_item& found, int line) {
  const bool is_special = m.special_price || m.rule_discount;
  const std::string ordered = is_special ? "" : price_of_ordered_item(m, line);
  if (!is_special && ordered.empty()) return;
  const cursor_scope on_item(m.at.item, line);
  constexpr bool with_price_breaks = true;
  const std::string item = with_backslashes(item_box_text(found.address, found.of, with_price_breaks));
  const bool on_order = m.sale->charged == &sale_fields::ordered;
  show_message(message::about_record, item.c_str(), 0, 0,
               !ordered.empty() ? ordered.c_str()
               : on_order       ? "Using Special Price for this customer."
                                : "Using Special Price for this customer",
               "");
}

// Gives the last line that was filled: the line itself, or the last component when the item is a
// kit that was opened.
int take_item(sale_block& m, const found_item& found, int line) {
  if (m.at.ordered.empty(line) && m.at.shipped.empty(line)) put_quantities(m, quantity_one, line);
  // Another item drops the old price and a code that came from a rule or a former customer. Only
  // what the clerk agreed on keeps its mark.
  if (const mlDMA former = m.at.item.link(line); former && former != found.address) {
    clear_money(m, m.at.price, line);
    if (m.at.price_code.link(line) == static_cast<mlDMA>(agreed::with_former_customer) ||
        has_code_by_rule(m, line))
      m.at.price_code.put("", line);
    if (how_agreed(m.at.price_code, line) != agreed::by_clerk) mark_agreed(m.at.price_code, line, agreed::no);
  }
  // The usual words of the old item are found through the line's link, so this must come before
  // put_item changes it. The same holds for is_another.
  forget_words_of(usual_description(m, get::read(T_ITEM, m.at.item.link(line)), line), m.at.description,
                  line);
  const typed_cells words({m.at.description}, line);
  const bool is_another = m.at.item.link(line) != found.address;
  if (is_another && is_at_till(m)) forget_told(line_figures_of(m), line, {m.at.price, m.at.line_amount});
  int last;
  {
    const accounts_of_line accounts(m, line);
    put_item(m, found.address, found.of, line);
    last = price_item(m, found.item, line);
  }
  // Pricing may describe the line anew, so the typed description is put back after it.
  words.put(line);
  charge_as_told(m, line);
  tell_special_price(m, found, line);
  return last;
}

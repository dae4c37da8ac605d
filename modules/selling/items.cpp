// The item of a line, from what was typed to the lines that it fills.
#include "keyin/keyin.h"
#include "orders.h"
#include "rightskit/rightskit.h"
#include "selling.h"
#include "tables/inventoryaux.h"

// A number that stayed there would look like an item that is sold.
bool may_use_items(const sale_block& m) {
  PWS* task = current_pws();
  const flag_scope quiet(task, flag::quiet);
  if (user_has_module(area::inventory)) return true;
  if (was_edited()) {
    m.at.item.put(task->before_text, task->curline);
    get::set_edit_text(task, task->before_text);
  }
  return false;
}

bool item_typed(sale_block& m, int line) {
  const bool was_refused = m.item_refused.where && m.item_refused.line == line;
  const bool is_new = was_edited() || was_refused || star_typed() || (moves_on() && is_left_open(m, line));
  if (is_abandoned()) {
    if (was_edited()) m.item_refused = {m.at.item, line};
    return false;
  }
  return is_new && may_change(m) && !refuses_line(m, line);
}

// What is left of the line is sold without stock and cost.
static void take_item_off(sale_block& m, int line) {
  if (m.at.item.link(line)) {
    if (role_of(m, line) == kit_role::kit) remove_components(m, line);
    put_item(m, 0, {}, line);
    clear_money(m, m.at.cost, line);
    m.at.cost_account.put_account({}, line);
    m.at.stock_account.put_account({}, line);
    settle_line(m, line);
  }
  if (!is_blank(m, line)) put_default_account(m, line);
}

bool shares_mark(const document_block& b, field marks, int line) {
  const mlDMA mark = marks.link(line);
  for (int n = last_line(b); mark && n > 0; --n)
    if (n != line && marks.link(n) == mark) return true;
  return false;
}

agreed_line& agreed_before(sale_block& m, int line) {
  const field marks = m.at.description;
  const int mark = static_cast<int>(marks.link(line));
  const agreed_line known = m.typed_over.of(mark);
  const bool is_noted = mark && known.line == mark;
  if (is_noted && !shares_mark(m, marks, line)) return m.typed_over.of(mark);
  const int own = ++m.lines_marked;
  marks.put_link(own, line);
  agreed_line& note = m.typed_over.of(own);
  note = is_noted ? known : agreed_line{};
  note.line = own;
  return note;
}

// Another quantity, typed while a wrong item stood there, may have another price in the list.
static bool follows_list(const sale_block& m, const agreed_line& before, int line) {
  return !before.how && (!m.doc_address || (ordered_quantity(m, line) != before.quantity &&
                                            before.price == list_price(m, line, before.quantity)));
}

// A stored line costs what was agreed on, whoever has typed it. What an order says of an item that was
// mistyped here is no reason to forget the right one's price.
static void note_agreed(sale_block& m, int line) {
  const mlDMA item = m.at.item.link(line), how = m.at.price.link(line);
  if (!item) return;
  agreed_line& now = agreed_before(m, line);
  const bool is_mistyped = now.item && now.by == item && now.item != item;
  const bool is_agreed = is_mistyped ? has_typed_price(m, line) : how;
  const bool is_stored = m.doc_address && !is_mistyped;
  const mlDMA taxable_how = m.at.taxable.link(line);
  const std::optional cost = has_typed_cost(m, line) ? std::optional(m.at.cost.number(line)) : std::nullopt;
  if (!(is_agreed || taxable_how || cost || is_stored) || m.at.price.empty(line) ||
      role_of(m, line) != kit_role::none) {
    if (item == now.item) now.item = 0;  // what was agreed on holds no longer
    return;
  }
  now = {now.line,
         item,
         item,
         m.at.price.number(line),
         ordered_quantity(m, line),
         m.at.line_amount.number(line),
         charged_quantity(m, line),
         how,
         taxable_how || is_stored ? *m.at.taxable.text(line).c_str() : '\0',
         taxable_how,
         cost,
         now.typed_for};
}

found_item look_up_item(sale_block& m, std::uint32_t how, amount& quantity, int line) {
  PWS* task = current_pws();
  note_agreed(m, line);
  found_item found;
  marks& of = found.of;
  const bool listed = star_typed();
  const std::string typed = get::trimmed(task->edit_text);
  getinv(
      how | item_look_up::no_unlisted_1 | look_up::empty_ok | look_up::no_rules | item_look_up::price_breaks,
      &found.address, &of.serial, &of.lot, &of.location, &quantity);
  record_ptr item = get::read(T_ITEM, found.address);
  if (!item && listed) {
    take_star_back();
    return found;
  }
  m.item_refused = {};
  if (!item && typed.empty()) {
    task->lower(flag::jump);
    take_item_off(m, line);
    return found;
  }
  if (!item) m.at.item.put(typed, line);  // to be put right
  if (!item || get::status_has(lookup_bit::nothing_chosen)) {
    refuse(m.item_refused, m.at.item, line);
    return found;
  }
  task->lower(flag::jump);
  if (!of.location && m.name_link) of.place_for(get::read(T_AUX, m.name_link).get()) = m.name_link;
  found.item = std::move(item);
  return found;
}

int take_item(sale_block& m, const found_item& found, int line) {
  if (m.at.ordered.empty(line) && m.at.shipped.empty(line)) put_quantities(m, quantity_one, line);
  if (const mlDMA former = m.at.item.link(line); former && former != found.address) {
    clear_money(m, m.at.price, line);
    if (m.at.price_code.link(line) == static_cast<mlDMA>(agreed::with_former_customer))
      m.at.price_code.put("", line);
    mark_agreed(m.at.price_code, line, agreed::no);
  }
  put_item(m, found.address, found.of, line);
  const int last = price_item(m, found.item, line);
  tell_special_price(m, line);
  return last;
}

bool charge_as_before(sale_block& m, mlDMA former, int line) {
  if (!former) return false;
  agreed_line& before = agreed_before(m, line);
  const mlDMA item = m.at.item.link(line);
  if (!before.item || (former != before.by && former != refused_item)) return false;
  before.by = item;
  if (item != before.item || role_of(m, line) != kit_role::none) return false;
  if (former == item && !before.how && get::global.sharpening)
    return false;  // another tool has its own price
  if (former == item && before.how == static_cast<mlDMA>(agreed::as_category))
    return false;  // typed by itself, it isn't sold as one of its category any more
  if (before.taxable) m.at.taxable.put_linked({before.taxable}, before.taxable_how, line);
  if (before.cost) {
    put_money(m, m.at.cost, *before.cost, line);
    mark_cost_typed(m, true, line);
  }
  if (follows_list(m, before, line)) return true;
  put_money(m, m.at.price, before.price, line);
  settle_line(m, line);
  if (before.total && charged_quantity(m, line) == before.charged) {
    put_money(m, m.at.line_amount, before.total, line);
    calculate_line(m, line);
  }
  m.at.price.put_link(before.how, line);
  return true;
}

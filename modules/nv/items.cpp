// The item of a line: looked up or scanned, priced, and opened into its components when it is a kit.
#include "customhooks/customhooks.h"
#include "keyin/keyin.h"
#include "lines.h"
#include "rightskit/rightskit.h"
#include "screen/screen.h"
#include "tables/inventory.h"
#include "tables/inventoryaux.h"
#include "tables/nv.h"

namespace {

// Kits ------------------------------------------------------------------------------------------------------

void remove_components(nv_block& m, int kit) {
  if (role_of(m, kit + 1) == kit_role::rolled_up) clear_money(m, m.at.price, kit);
  for (int line = last_component(m, kit); line > kit; --line) remove_line(m, line);
  put_role(m, kit_role::none, kit);
}

int count_components(const record_ptr& kit) {
  int n = 0;
  while (occ_value(kit.get(), inventory::value::components, n + 1) ||
         !text_in(kit.get(), inventory::text::component_quantity, n + 1).empty() ||
         !text_in(kit.get(), inventory::text::component_name, n + 1).empty())
    ++n;
  return n;
}

// A kit with a price includes its components. With a price of 0 each is charged by itself, and without any
// theirs add up to the kit's. Gives the last line.
int open_kit(nv_block& m, const record_ptr& kit, int kit_line) {
  const nv_fields& at = m.at;
  put_role(m, kit_role::kit, kit_line);
  price_line(m, kit_line);
  const int count = count_components(kit);
  if (!count) return show_alert(say::remark, "Not a kit"), kit_line;

  const kit_role role = at.price.number(kit_line)  ? kit_role::included
                        : at.price.empty(kit_line) ? kit_role::rolled_up
                                                   : kit_role::priced;
  const std::string print_code = get::setting("PRINT KIT LINES").substr(0, 3);
  int line = kit_line;
  for (int n = 1; n <= count; ++n) {
    const mlDMA component = occ_value(kit.get(), inventory::value::components, n);
    if (component && !get::read(T_ITEM, component)) continue;
    insert_line(m, ++line);
    at.line_codes.put(print_code, line);
    const amount in_one = number_in(kit.get(), inventory::text::component_quantity, n);
    if (component || in_one) {
      const amount kits = ordered_quantity(m, kit_line), shipped = at.shipped.quantity(kit_line, kits);
      at.ordered.put_quantity(rounded_product(in_one, kits, quantity_one), line);
      at.shipped.put_quantity(rounded_product(in_one, shipped, quantity_one), line);
    }
    put_item(m, component, {}, line);
    put_role(m, role, line);
    price_line(m, line);
    if (const std::string text = text_in(kit.get(), inventory::text::component_name, n); !text.empty())
      at.description.put(text, line);
  }
  settle_line(m, kit_line);
  return line;
}

void price_components_too(nv_block& m, int line) {
  int first = line;
  while (role_of(m, first - 1) == kit_role::included) --first;
  while (role_of(m, first) == kit_role::included) put_role(m, kit_role::none, first++);
  price_line(m, line);
}

// Gives the last line that the item has filled.
int price_item(nv_block& m, const record_ptr& item, int line) {
  if (role_of(m, line) == kit_role::kit) remove_components(m, line);
  if (has_flag(item, inventory::flags::open_kit) && m.at.kit) return open_kit(m, item, line);
  const kit_role role = role_of(m, line);
  if (role == kit_role::unpriced)
    describe_line(m, item, line);
  else if (role == kit_role::included &&
           ask_yes_no(say::question, "The kit (above) has a price. Price the components too"))
    price_components_too(m, line);
  else
    price_line(m, line);
  return line;
}

// After the price -------------------------------------------------------------------------------------------

void tell_special_price(const nv_block& m, int line) {
  if (!m.special_price && !m.rule_discount) return;
  const cursor_scope on_item(m.at.item, line);
  const flag_scope aside(on_item.task, flag::info_box_aside);
  get::set_edit_text(on_item.task, m.at.item.text(line));
  showinv();
  redisplay();
  show_alert(say::remark, "Using Special Price for this customer");
}

bool lot_suffices(nv_block& m, const record_ptr& item, int line) {
  const marks of = marks_of(m, line);
  const record_ptr place = get::read(T_AUX, of.lot ? of.lot : of.location);
  const amount taken =
      of.lot ? taken_already(m, nv::value::lot, of.lot) : taken_already(m, nv::value::location, of.location);
  if (!place || m.credit_memo_terms || has_flag(item, inventory::flags::no_stock) ||
      is_kind(item, inventory::kind::no_stock_test) ||
      fixed_int(place.get(), inventoryaux::fixed::quantity) + taken >= m.at.shipped.quantity(line))
    return true;
  show_alert(say::warning, "Insufficient quantity of Lot/Location");
  unhelp();
  refuse(m.item_refused, m.at.item, line);
  return false;
}

// Picking marks may add lines, and `last` moves down with them. False: a line was refused.
bool settle_marks(nv_block& m, int first, int& last) {
  for (int line = first; line <= last; ++line) {
    if (refuses_serial(m, line)) return refuse(m.item_refused, m.at.item, line), false;
    const record_ptr item = get::read(T_ITEM, m.at.item.link(line));
    if (!has_flag(item, inventory::flags::mark_required)) continue;
    const int before = line;
    if (marks_of(m, line).any() ? !lot_suffices(m, item, line) : !require_marks(m, line)) return false;
    last += line - before;
  }
  return true;
}

// A kit may leave the choice of a component to the sale: its number has a wildcard then.
bool is_left_open(const nv_block& m, int line) {
  return m.at.item.text(line).find_first_of("*?") != std::string::npos;
}

// To what is still to be typed. Without any, the cursor goes on from the last line that was filled.
void place_cursor(const nv_block& m, const record_ptr& item, int line, int last) {
  const nv_fields& at = m.at;
  if (!moves_on()) return;
  for (int component = line + 1; component <= last; ++component)
    if (is_left_open(m, component)) return at.item.go(component);
  const bool is_charged = role_of(m, line) == kit_role::none;
  if ((is_charged && !at.price.number(line)) || has_flag(item, inventory::flags::price_required))
    at.price.go(line);
  else if (at.description.empty(line) || is_kind(item, inventory::kind::description_required))
    at.description.go(line);
  else if (is_charged && !at.sales_account.link(line))
    at.sales_account.go(line);
  else if (get::global.company_flags & company_bit::line_entry)
    at.price.go(line);
  else
    current_pws()->curline = static_cast<std::int16_t>(last);
}

// The field -------------------------------------------------------------------------------------------------

// An item that is scanned once more is counted on its line. A serial number can be sold only once.
int line_scanned_before(const nv_block& m, mlDMA item, const marks& of, int typed_line) {
  if (of.serial) return 0;
  for (int line = 1, last = last_line(m); line <= last; ++line)
    if (line != typed_line && m.at.item.link(line) == item && marks_of(m, line) == of &&
        !is_component(m, line))
      return line;
  return 0;
}

void count_once_more(nv_block& m, int line) {
  for (const field column : {m.at.ordered, m.at.shipped})
    column.put_quantity(column.quantity(line, quantity_one) + quantity_one, line);
  price_item(m, get::read(T_ITEM, m.at.item.link(line)), line);
  m.at.item.go(last_line(m) + 1);
}

// What is left of the line is sold without stock and cost.
void take_item_off(nv_block& m, int line) {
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

// A list of what comes close is no help at the till: the next scan would pick from it.
bool turns_down_scan(nv_block& m, int line) {
  const std::string code = m.at.item.text(line);
  if (!m.at_till || !m.scan_pending || code.empty() || m.at.item.link(line) ||
      code.find_first_not_of("0123456789") != code.npos ||
      get::find_exact(T_ITEM, inventory::index::number, code) ||
      get::find_exact(T_ITEM, inventory::index::part_number, code))
    return false;
  m.scan_pending = false;
  m.at.item.put("", line);
  m.at.item.go(line);
  show_alert(say::refusal, "No item has the code that was scanned.");
  return true;
}

void look_up_item(nv_block& m, int line) {
  PWS* task = current_pws();
  const nv_fields& at = m.at;
  constexpr std::uint32_t how = 0x80000000 | item_look_up::no_unlisted_1 | look_up::empty_ok |
                                look_up::no_rules | item_look_up::price_breaks;
  const amount wanted = at.shipped.quantity(line, quantity_one);
  amount quantity = m.credit_memo_terms ? 0 : wanted;
  mlDMA address = 0;
  marks of;
  const bool scanned = std::exchange(m.scan_pending, false), listed = star_typed();
  const std::string typed = get::trimmed(task->edit_text);
  getinv(how | (m.at_till ? look_up::no_box : 0), &address, &of.serial, &of.lot, &of.location, &quantity);
  const record_ptr item = get::read(T_ITEM, address);
  if (!item && listed) return take_star_back();
  m.item_refused = {};
  if (!item && typed.empty()) return task->lower(flag::jump), take_item_off(m, line);
  if (!item) at.item.put(typed, line);  // to be put right
  if (!item || get::status_has(lookup_bit::nothing_chosen)) return refuse(m.item_refused, at.item, line);
  task->lower(flag::jump);

  if (!of.location && m.name_link) of.place_for(get::read(T_AUX, m.name_link).get()) = m.name_link;
  if (const int before = scanned ? line_scanned_before(m, address, of, line) : 0) {
    at.item.put("", line);
    if (line >= last_line(m)) remove_line(m, line);
    task->lower(flag::changed);
    return count_once_more(m, before);
  }
  if (at.ordered.empty(line) && at.shipped.empty(line)) put_quantities(m, quantity_one, line);
  if (quantity > 0 && quantity != wanted) at.shipped.put_quantity(quantity, line);
  if (const mlDMA former = at.item.link(line); former && former != address) clear_money(m, at.price, line);
  put_item(m, address, of, line);

  int last = price_item(m, item, line);
  tell_special_price(m, line);
  if (settle_marks(m, line, last)) place_cursor(m, item, line, last);
}

bool may_use_items() {
  const flag_scope quiet(current_pws(), flag::quiet);
  return user_has_module(area::inventory);
}

}

// It keeps its price, where that is its own.
void open_copied_kit(nv_block& m, int kit) {
  const nv_fields& at = m.at;
  if (role_of(m, kit + 1) != kit_role::kit) return;
  const bool has_own_price = role_of(m, kit + 2) == kit_role::included;
  if (role_of(m, kit + 2) == kit_role::rolled_up) clear_money(m, at.price, kit);
  int last = open_kit(m, get::read(T_ITEM, at.item.link(kit)), kit);
  for (const field column : {at.price, at.line_amount})
    if (has_own_price) put_money(m, column, column.number(last + 1), kit);
  settle_marks(m, kit, last);
}

bool require_marks(nv_block& m, int& line) {
  const int first = line;
  redisplay();
  if (!pick_marks(m, line)) {
    show_alert(say::refusal, "Auxiliary record required");
    refuse(m.item_refused, m.at.item, line);
    return false;
  }
  for (int n = first; n <= line; ++n) put_issue_cost(m, n);
  calculate_totals(m, totals::cost_only);
  return true;
}

int inventory_field() {
  if (is_firm("ZEMLOT") && has_hook("inventory_nv_zemlot")) return run_hook("inventory_nv_zemlot");
  nv_block& m = invoice_block();
  PWS* task = current_pws();
  const int line = task->curline;
  if (task->reqevent == field_event::delete_line) return quantity_field();
  if (!may_use_items()) {  // a number that stayed there would look like an item that is sold
    if (was_edited()) m.at.item.put(task->before_text, line), get::set_edit_text(task, task->before_text);
    return 0;
  }
  if (scanner_lead_typed()) {
    m.scan_pending = true;
    m.at.item.go(m.at.item.link(line) ? last_line(m) + 1 : line);
    return 0;
  }
  const bool was_refused = m.item_refused.where && m.item_refused.line == line;
  const bool is_new = was_edited() || was_refused || star_typed() || (moves_on() && is_left_open(m, line));
  if (is_abandoned()) {
    if (was_edited()) m.item_refused = {m.at.item, line};
    return 0;
  }
  if (!is_new || !may_change(m) || refuses_line(m, line)) return 0;
  if (!turns_down_scan(m, line)) look_up_item(m, line);
  return 0;
}

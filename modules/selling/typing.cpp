// What follows on a line of a sale when one of its columns is typed, or the line is copied, inserted,
// deleted.
#include <algorithm>
#include <numeric>
#include <utility>

#include "accounts.h"
#include "modules/document/line_figures.h"
#include "orders.h"
#include "tables/inventory.h"

void follow_price_with_cost(const sale_block& m, int line) {
  if (is_kind(get::read(T_ITEM, m.at.item.link(line)), inventory::kind::cost_is_percentage))
    follow_with_cost(m, line);
}

void follow_quantity(sale_block& m, int line, amount before) {
  const sale_fields& at = m.at;
  const amount now = ordered_quantity(m, line);
  if (at.item.link(line) && now != before) {
    const amount price = at.price.number(line), listed = list_price(m, line, now);
    if (price && price != listed && !has_typed_price(m, line) && price == list_price(m, line, before)) {
      put_list_price(m, line, now);
      mark_agreed(at.price, line, agreed::no);  // nobody has typed or copied this one
    }
    test_stock(m, line);
    follow_with_cost(m, line);
  }
  if (role_of(m, line) == kit_role::kit) scale_components(m, line, before);
}

void mark_agreed(field column, int line, agreed how) {
  column.put_link(static_cast<mlDMA>(how), line);
  if (how == agreed::by_clerk)
    mark_typed(column, line);
  else
    forget_typed(column, line);
}

agreed how_agreed(field column, int line) {
  const auto how = static_cast<agreed>(column.link(line));
  return how == agreed::no && is_typed(column, line) ? agreed::by_clerk : how;
}

void mark_all_agreed(sale_block& m) { mark_agreed_lines(m, last_line(m)); }

void mark_agreed_lines(sale_block& m, int lines) {
  m.typed_over.forget();
  for (int line = lines; line > 0; --line)
    for (const field column : {m.at.price, m.at.price_code}) mark_agreed(column, line, agreed::by_document);
}

bool has_typed_price(const sale_block& m, int line) {
  const bool has_amount_at_till =
      is_at_till(m) && last_told_cost(line_figures_of(m), line).by == m.at.line_amount;
  return has_amount_at_till || how_agreed(m.at.price, line) == agreed::by_clerk;
}

// The kit costs what its components do.
static void put_component_price(sale_block& m, amount price, int line) {
  m.at.component_price.put_number(in_home_currency(m, price), line);
  if (const int kit = kit_above(m, line)) mark_agreed(m.at.price, kit, agreed::no);
  roll_up_from(m, line);
}

// Emptied, a price is the usual one again, which is that of the order: who gives the goods away types 0. The
// parts of a kit whose price was their sum have their own from now on.
void put_usual_price(sale_block& m, agreed before, int line) {
  const kit_role role = role_of(m, line);
  const bool was_sum = role == kit_role::kit && role_of(m, line + 1) == kit_role::rolled_up;
  if (was_sum || (role != kit_role::none && role != kit_role::kit)) return;
  mark_agreed(m.at.price, line, before == agreed::as_category ? before : agreed::no);
  if (!last_told_cost(line_figures_of(m), line, {m.at.price_code}).by && m.sale->made_from &&
      charge_agreed_price(m, m.sale->made_from(m).link(), refused_item, line))
    return;
  const amount quantity = ordered_quantity(m, line);
  if (list_price(m, line, quantity)) put_list_price(m, line, quantity);
}

void price_typed(sale_block& m, int line) {
  note_typed_cost(line_figures_of(m), line);
  settle_price(m, line);
}

void settle_price(sale_block& m, int line) {
  const sale_fields& at = m.at;
  const agreed before = how_agreed(at.price, line);
  if (was_edited() && at.price.empty(line)) forget_agreed(m, at.price, line);
  if (was_edited()) mark_agreed(at.price, line);
  keep_twin(m, at.price, line);
  if (was_edited() && at.price.empty(line)) put_usual_price(m, before, line);
  const kit_role role = role_of(m, line);
  if (role == kit_role::rolled_up) {
    const amount price = price_in_record(m, at.price.number(line));
    clear_money(m, at.price, line);
    put_component_price(m, price, line);
  } else if (at.price.number(line)) {
    put_default_account(m, line);
  } else if (moves_on() && is_entered(at.line_amount)) {
    at.line_amount.go(line);
  }
  if (role == kit_role::kit && at.price.empty(line) && role_of(m, line + 1) == kit_role::rolled_up &&
      !m.sale->kits_stay_closed)
    dissolve_kit(m, line);
  if (was_edited())
    settle_line(m, line);
  else
    calculate_line(m, line);
  charge_as_told(m, line);
  follow_price_with_cost(m, line);
}

// An amount that was emptied had made it.
static void forget_price(sale_block& m, int line) {
  if (!has_one_price(m, line)) return;
  const agreed before = how_agreed(m.at.price, line);
  clear_money(m, m.at.price, line);
  put_usual_price(m, before, line);
}

void amount_typed(sale_block& m, int line) {
  const told_cost before = note_typed_cost(line_figures_of(m), line);
  keep_twin(m, m.at.line_amount, line);
  if (role_of(m, line) == kit_role::rolled_up) {
    const amount typed = m.at.line_amount.number(line), quantity = charged_quantity(m, line);
    clear_money(m, m.at.line_amount, line);
    if (typed && quantity) put_component_price(m, rounded_product(typed, units_in_cent, quantity), line);
    return;
  }
  const bool is_emptied = m.at.line_amount.empty(line);
  if (!is_emptied) put_default_account(m, line);
  if (is_emptied && was_edited()) {
    forget_agreed(m, m.at.line_amount, line);
    if (before.by == m.at.line_amount) forget_price(m, line);
  }
  calculate_line(m, line);
  if (was_edited() && !is_emptied) mark_agreed(m.at.price, line);
  charge_as_told(m, line);
  follow_price_with_cost(m, line);
}

line_figures line_figures_of(const sale_block& m) {
  line_figures f{.item = m.at.item,
                 .price = m.at.price,
                 .amount = m.at.line_amount,
                 .ordered = m.at.ordered,
                 .level = m.at.price_code,
                 .margin = m.at.margin,
                 .discounts = {m.at.line_discount, m.at.line_percent}};
  if (m.sale->charged == &sale_fields::shipped) take_charged(f, m.at.shipped);
  return f;
}

void take_charged(line_figures& f, field shipped) {
  (is_entered(f.ordered) ? f.charged : f.ordered) = shipped;
}

// What the clerk has told last holds, whatever else is put right on the line; a discount of the till comes
// off that. At the till a supervisor has allowed it, and not for other goods.
bool charge_as_told(sale_block& m, int line) {
  const sale_fields& at = m.at;
  told_cost told = last_told_cost(line_figures_of(m), line);
  const bool by_amount = told.by == at.line_amount;
  if (!by_amount) told = last_told_cost(line_figures_of(m), line, {at.price, at.price_code, at.margin});
  if (!told.by || is_at_till(m) || !has_one_price(m, line) || (!by_amount && told.by != at.price))
    return false;
  const amount charged = charged_quantity(m, line);
  if (!told.quantity) told.quantity = charged;
  if (by_amount && !told.quantity && at.item.link(line)) return false;  // none are shipped yet
  if (by_amount && !charged && !at.item.link(line)) {                   // it waits for another quantity
    for (const field figure : {at.price, at.line_amount}) clear_money(m, figure, line);
    return true;
  }
  const amount price = by_amount ? price_of_amount(m, told.figure, told.quantity) : told.figure;
  put_money(m, at.price, price, line);
  if (!has_typed_price(m, line)) mark_agreed(at.price, line);
  if (by_amount && charged == told.quantity) {
    put_told(m, at.line_amount, told.figure, line);
  } else if (at.line_amount.number(line) != amount_by_price(m, line)) {
    clear_money(m, at.line_amount, line);
  }
  calculate_line(m, line);
  m.special_price = false;
  m.rule_discount = 0;
  return true;
}

void description_typed(sale_block& m, int line) {
  const sale_fields& at = m.at;
  if (!at.description.empty(line) && !at.ordered.empty(line) && !is_component(m, line)) {
    put_default_account(m, line);
    if (at.price.empty(line) && moves_on()) at.price.go(line);
  }
  calculate_line(m, line);
}

// Without a level of its own, the line costs what was agreed on, or as an order says.
void price_code_typed(sale_block& m, int line) {
  const field level = m.at.price_code;
  const bool is_another = level.is_current() && was_edited();
  if (is_another) {
    note_typed_cost(line_figures_of(m), line);
    if (level.empty(line)) forget_agreed(m, level, line);
    note_agreed_code(m, line);
  }
  const bool is_told = !level.empty(line) && !is_usual(level, line);
  if (is_another) mark_agreed(level, line, is_told ? agreed::by_clerk : agreed::no);
  price_by_code(m, line, is_another ? current_pws()->before_text : level.text(line));
  if (is_another && !charge_agreed_code(m, line) && !is_told) {
    put_usual_price(m, how_agreed(m.at.price, line), line);
    settle_line(m, line);
  }
  charge_as_told(m, line);
  if (has_flag(get::read(T_ITEM, m.at.item.link(line)), inventory::flags::price_required) && moves_on())
    m.at.price.go(line);
}

// Emptied, it follows from the item and the customer again.
void taxable_typed(sale_block& m, int line) {
  if (!was_edited()) return;
  const bool is_emptied = !*current_pws()->edit_text;  // the line may have marked itself since
  mark_agreed(m.at.taxable, line, is_emptied ? agreed::no : agreed::by_clerk);
  if (!is_emptied || m.at.line_amount.empty(line)) return;
  forget_agreed(m, m.at.taxable, line);
  mark_taxed(m, line);
  follow_order_where_emptied(m, m.at.taxable, line);
}

// Emptied, it is what the goods have cost again.
void cost_typed(sale_block& m, int line) {
  keep_twin(m, m.at.cost, line);
  mark_cost_typed(m, !m.at.cost.empty(line), line);
  if (m.at.cost.empty(line)) follow_with_cost(m, line);
}

void line_deleted(sale_block& m, int line) {
  const sale_fields& at = m.at;
  unfold_around_deleted(m, line);
  if (role_of(m, line) == kit_role::kit) dissolve_kit(m, line);
  const int kit = role_of(m, line) == kit_role::rolled_up ? kit_above(m, line) : 0;
  const bool kit_follows = kit && (!at.price.number(kit) || is_rolled_up(m, kit));
  for (const field column : {at.line_amount, at.price, at.cost}) clear_money(m, column, line);
  at.component_price.put("", line);
  if (kit_follows) roll_up_from(m, line);
  for (refusal* r : {&m.item_refused, &m.account_refused})
    if (r->line == line && (r->where == at.item || r->where == current_pws()->curprompt)) *r = {};
}

// Commands for whole lines ----------------------------------------------------------------------------------

int note_line_command(sale_block& m) {
  const PWS* task = current_pws();
  if (!is_in_lines(m)) return 0;
  if (task->reqevent == field_event::copy_line) m.copied_line = task->curline;
  return 0;
}

// On an order, the copy that has got new components is the one that nothing has been shipped of yet.
static void put_new_kit_below(const sale_block& m, int kit, int last) {
  const sale_fields& at = m.at;
  for (int line = kit; line <= last; ++line) at.shipped.put(at.ordered.text(line), line);
  std::vector<int> lines(last_component(m, last + 1));
  std::iota(lines.begin(), lines.end(), 1);
  std::rotate(lines.begin() + kit - 1, lines.begin() + last, lines.end());
  reorder_lines(m, lines);
}

// The kit has lost its components to the copy below it. It keeps its price, where that is its own.
static void open_copied_kit(sale_block& m, int kit) {
  const sale_fields& at = m.at;
  if (role_of(m, kit + 1) != kit_role::kit) return;
  const bool has_own_price = role_of(m, kit + 2) == kit_role::included;
  if (role_of(m, kit + 2) == kit_role::rolled_up) clear_money(m, at.price, kit);
  int last = open_kit(m, get::read(T_ITEM, at.item.link(kit)), kit);
  for (const field column : {at.price, at.line_amount})
    if (has_own_price) put_money(m, column, column.number(last + 1), kit);
  if (m.sale->settle_marks) m.sale->settle_marks(m, kit, last);
  if (m.sale->charged == &sale_fields::ordered) put_new_kit_below(m, kit, last);
}

// The price was typed for what the original sells: another item on the copy has its own.
static void mark_copy(const sale_block& m, int copy) {
  if (!is_at_till(m) && has_typed_price(m, copy))
    m.at.price.put_link(static_cast<mlDMA>(agreed::by_document), copy);
}

bool follow_line_command(sale_block& m) {
  const int current = current_pws()->curline, copied = std::exchange(m.copied_line, 0);
  if (!m.changed) return false;
  if (is_in_lines(m) && is_blank(m, current)) join_kit(m, current);
  if (copied) mark_copy(m, copied + 1);
  if (copied && role_of(m, copied) == kit_role::kit) open_copied_kit(m, copied);
  if (copied && role_of(m, copied) == kit_role::rolled_up) roll_up_from(m, copied);
  if (copied) sum_up_hidden_lines(m);
  wide_amount sum = 0;
  for (int line = 1, lines = m.at.line_amount.lines(); line <= lines; ++line)
    sum += m.at.line_amount.number(line);
  return copied || rounded_quotient(sum, 1) != m.at.subtotal.number();
}

void follow_lines(sale_block& m) {
  const bool copied = m.copied_line;
  if (!follow_line_command(m)) return;
  m.kind->totals(m);
  if (copied) redisplay();
}

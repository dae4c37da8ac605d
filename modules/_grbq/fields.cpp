// The growers of a contract, and the lines: a cost extended by the quantity.
#include <cmath>
#include <utility>
#include "alerts/alerts.h"
#include "bookkit/order_worth.h"
#include "grbq.h"
#include "grkit/pure_seed.h"
#include "modules/document/line_figures.h"

namespace {

// What is still to come changes by as much as is ordered. When the quantity is emptied before another one is
// typed, it goes below 0 by what has come.
void ordered_typed(order_block& m, int line) {
  const field ordered = m.at.ordered, open = m.seed.second;
  tidy_seed_quantity(ordered, line);
  const amount before = quantity_of(current_pws()->before_text), now = ordered.quantity(line),
               left = open.empty(line) ? now : open.quantity(line) + now - before;
  if (ordered.empty(line) && !left)
    open.put("", line);
  else
    open.put_quantity(left, line);
}

// Of the line as it is filed.
amount come_already(const order_block& m, int line) {
  using order = seed_purchase_order;
  const record_buffer* const filed = m.working_record;
  const std::string number = m.own.line_number.text(line);
  int n = occ_count_values(filed, order::value::purchases) ? occ_count(filed, order::text::line_number) : 0;
  while (n && text_in(filed, order::text::line_number, n) != number) --n;
  return n ? quantity_of(occ_text(filed, order::text::ordered, n)) -
                 quantity_of(occ_text(filed, order::text::open, n))
           : 0;
}

// Emptied, it is all that hasn't come yet.
void open_typed(order_block& m, int line) {
  tidy_seed_quantity(m.seed.second, line);
  if (m.seed.second.empty(line) && !m.at.ordered.empty(line))
    m.seed.second.put_quantity(m.at.ordered.quantity(line) - come_already(m, line), line);
  if (!m.at.ordered.quantity(line)) m.at.ordered.put(m.seed.second.text(line), line);
}

void charge_as_told(const order_block& m, int line) {
  charge_order_as_told(m, line_figures_of(m), line, [&] { extend_line(m, line); });
}

// The cost or the amount. Emptied, it is the usual one again: who gets it for nothing types 0.
void figure_typed(order_block& m, int line) {
  const bool is_emptied = field{current_pws()->curprompt}.empty(line);
  note_typed_cost(line_figures_of(m), line);
  if (is_emptied && !last_told_cost(line_figures_of(m), line).by) {
    m.at.price.put("", line);
    put_usual_price(m, line);
  }
  extend_line(m, line);
  charge_as_told(m, line);
}

// An amount without an item is for all that are ordered, and one of goods may have waited for some.
void follow_quantity(const order_block& m, int line) {
  extend_line(m, line);
  if (!m.at.item.link(line) || m.at.price.empty(line)) charge_as_told(m, line);
}

void description_typed(order_block& m, int line) {
  if (!m.at.description.empty(line) && !m.at.item.link(line)) put_default_account(m, line);
}

}

// Each grower of a contract has a line. The first one's terms count.
int name_field() {
  order_block& m = current_order();
  const int line = current_pws()->curline;
  if (!m.at.vendor.is_current() || line <= 1) return vendor_field(m);
  mlDMA grower = 0;
  if (is_abandoned() || (!was_edited() && !star_typed()) || !may_change(m)) return 0;
  grower = getnam(look_up::empty_ok, name_kind::vendor);
  m.at.vendor.put_link(grower, line);
  if (grower && !vendor_record(grower)) {
    show_alert(alert::refusal, "?Name must be a vendor");
    refuse(m.name_refused, m.at.vendor, line);
  } else if (!grower && !m.at.vendor.empty(line)) {
    refuse(m.name_refused, m.at.vendor, line);
  } else {
    m.name_refused = {};
  }
  return 0;
}

void extend_line(const order_block& m, int line) {
  const amount cost = m.at.price.number(line);
  m.at.amount.put_amount(rounded_product(cost, m.at.ordered.quantity(line, quantity_one), units_in_cent),
                         line);
}

void add_up_order(document_block& b) {
  const order_block& m = order_of(b);
  m.own.total.put_amount(column(0, m.at.amount).total());
}

int did_it_change() {
  order_block& m = current_order();
  const PWS* task = current_pws();
  cell_edited(m);
  if (is_in_lines(m)) forget_typed_lines(m);
  if (task->reqevent == field_event::copy_line && is_in_lines(m)) m.copied_line = task->curline;
  return 0;
}

// Nothing of a copy has come yet. It stands below its original.
int follow_lines() {
  order_block& m = current_order();
  if (const int copied = std::exchange(m.copied_line, 0); copied && m.changed) {
    m.seed.second.put(m.at.ordered.text(copied + 1), copied + 1);
    m.own.line_number.put("", copied + 1);
    redisplay();
  }
  add_up_order(m);
  return 0;
}

int quantity_field() {
  constexpr std::pair<field purchase_fields::*, void (*)(order_block&, int)> columns[] = {
      {&purchase_fields::ordered, ordered_typed},
      {&purchase_fields::price, figure_typed},
      {&purchase_fields::amount, figure_typed},
      {&purchase_fields::description, description_typed}};
  order_block& m = current_order();
  const int line = current_pws()->curline;
  if (is_abandoned() || deletes_line(m) || !was_edited() || !may_change(m) || refuses_line(m, line)) return 0;
  const bool is_figure = m.at.price.is_current() || m.at.amount.is_current();
  for (const auto& [column, follow] : columns)
    if ((m.at.*column).is_current()) follow(m, line);
  if (m.seed.second.is_current()) open_typed(m, line);
  if (!is_figure) follow_quantity(m, line);
  add_up_order(m);
  return 0;
}

// What has come of the line, as its purchases count it: in bulk.
struct line_come {
  line_come(const order_block& m, int line, const seed_unit& told_in)
      : unit(told_in),
        ordered(in_bulk(m, m.at.ordered, line)),
        came(m.seed.second.empty(line) ? 0 : ordered - in_bulk(m, m.seed.second, line)) {}

  static bool is_pure(const order_block& m, int line) {
    return !m.seed.is_pls.empty(line) && m.lot().link(line) && !is_by_area(m.seed.unit.text(line));
  }
  static amount in_bulk(const order_block& m, field quantity, int line) {
    const amount told = quantity.quantity(line);
    return is_pure(m, line) ? pls_to_bulk(goods_of(m, line), told, m.seed.pls_share.number(line)) : told;
  }
  const seed_unit unit;
  const amount ordered, came;
};

// The line is for other seed or in another unit now, and the rest is still to come. Each quantity was rounded
// in its own unit: 0.9464 bags are all of 50 pounds.
static void keep_what_has_come(const order_block& m, int line, const line_come& before) {
  if (!before.came) return;
  const line_come now(m, line, unit_of(m, line));
  const seed_goods goods = goods_of(m, line);
  const auto converted = [&](amount quantity, const seed_unit& from, const seed_unit& to) {
    double exact = static_cast<double>(quantity) / quantity_one;
    return to_uomf(&exact, from, to, goods) ? std::llround(exact * quantity_one) : quantity;
  };
  const bool is_all = std::abs(converted(now.ordered, now.unit, before.unit) - before.came) <= 1;
  const amount left = is_all ? 0 : now.ordered - converted(before.came, before.unit, now.unit);
  m.seed.second.put_quantity(
      line_come::is_pure(m, line) ? bulk_to_pls(goods, left, m.seed.pls_share.number(line)) : left, line);
}

int item_field() {
  order_block& m = current_order();
  const int line = current_pws()->curline;
  const bool is_agreed = !m.own.line_number.empty(line);  // the line was filed: its price is the vendor's
  const line_come before(m, line, unit_of(m, line));
  if (take_purchased_seed(m, line, is_agreed ? vendors_word::price_and_unit : vendors_word::none) ==
      seed_taken::nothing)
    return 0;
  if (m.at.item.link(line) && m.at.price.empty(line)) put_usual_price(m, line);
  if (m.at.item.link(line)) put_usual_quantity(m, m.seed.second, line);
  keep_what_has_come(m, line, before);
  extend_line(m, line);
  charge_as_told(m, line);
  add_up_order(m);
  return 0;
}

int unit_field() {
  order_block& m = current_order();
  const int line = current_pws()->curline;
  const line_come before(m, line, unit_before(m, line));
  if (!unit_typed(m, line)) return 0;
  keep_what_has_come(m, line, before);
  extend_line(m, line);
  charge_as_told(m, line);
  add_up_order(m);
  return 0;
}

int account_field() {
  order_block& m = current_order();
  return put_usual_seed_account(m) ? 0 : purchase_account_field(m);
}

int pls_field() {
  order_block& m = current_order();
  const int line = current_pws()->curline;
  if (deletes_line(m) || !was_edited() || !may_change(m)) return 0;
  pls_typed(m, line);
  extend_line(m, line);
  charge_as_told(m, line);  // the worth stays
  add_up_order(m);
  return 0;
}

int status_field() {
  const order_block& m = current_order();
  if (is_abandoned() || !was_edited()) return 0;
  const std::string codes = m.own.status.text();
  const std::uint32_t before = flags_in_codes(*m.kind, current_pws()->before_text),
                      typed = flags_in_codes(*m.kind, codes);
  if (!(typed & ~before & status::voided)) return 0;
  show_alert(alert::plain, "You must use F8 to void a document");
  m.own.status.put(codes_with_flags(*m.kind, typed & ~status::voided, codes));
  return 0;
}

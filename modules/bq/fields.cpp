// The lines of an order: a cost extended by the quantity, rounded to the cent as the bill will be.
#include "bookkit/order_worth.h"
#include "bq.h"
#include "modules/document/line_figures.h"

namespace {

shown_order shown_order_of(const bq_block& m) {
  return {purchase_orders, m.working_record, m.at.item, m.at.ordered, m.own.still_open};
}

amount ordered(const bq_block& m, int line) { return m.at.ordered.quantity(line, quantity_one); }

void charge_as_told(const bq_block& m, int line) {
  charge_order_as_told(m, line_figures_of(m), line, [&] { extend_line(m, line); });
}

// What is still to come follows the order, so that what has come already stays counted.
void ordered_typed(const bq_block& m, int line) {
  if (refuses_line(m, line)) return;
  const amount before = quantity_of(current_pws()->before_text);
  keep_total(m, line, before, m.at.amount.number(line));
  const bool buys = m.at.item.link(line) || m.at.price.number(line);
  if (buys && m.at.ordered.empty(line)) m.at.ordered.put_quantity(quantity_one, line);
  tidy_quantity(m.at.ordered, line);
  follow_ordered(shown_order_of(m), before, line);
  extend_line(m, line, total_again(m, line, ordered(m, line)));
  charge_as_told(m, line);
}

// The cost or the amount. What was emptied is as usual again, and so is the cost that an amount had made.
void figure_typed(const bq_block& m, int line) {
  const bool went_by_amount = note_typed_cost(line_figures_of(m), line).by == m.at.amount;
  if (m.at.amount.is_current() && m.at.amount.empty(line) && went_by_amount) m.at.price.put("", line);
  m.at.agreed_total.put("", line);
  put_usual_price(m, line);
  extend_line(m, line);
  charge_as_told(m, line);
  if (m.at.amount.number(line)) put_usual_quantity(m, m.own.still_open, line);
}

void description_typed(const bq_block& m, int line) {
  if (m.at.description.empty(line)) return;
  put_default_account(m, line);
  if (m.at.price.empty(line) && moves_on()) m.at.price.go(line);
}

}

void extend_line(const bq_block& m, int line, amount typed) {
  m.at.amount.put_amount(purchase_worth(m.at.price.number(line), ordered(m, line), typed), line);
}

void add_up(document_block& b) {
  const bq_block& m = order_of(b);
  m.own.total.put_amount(column(0, m.at.amount).total());
}

int quantity_field() {
  bq_block& m = order();
  const field typed{current_pws()->curprompt};
  const int line = current_pws()->curline;
  if (is_abandoned() || !was_edited() || !may_change(m)) return 0;
  if (typed == m.at.ordered)
    ordered_typed(m, line);
  else if (typed == m.at.price || typed == m.at.amount)
    figure_typed(m, line);
  else if (typed == m.at.description)
    description_typed(m, line);
  else if (typed == m.own.still_open)
    tidy_open(shown_order_of(m), line);
  add_up(m);
  return 0;
}

int item_field() {
  bq_block& m = order();
  const int line = current_pws()->curline;
  const mlDMA former = m.at.item.link(line);
  const bool was_refused = m.item_refused.where && m.item_refused.line == line;
  const marks with = marks_of(m, line);
  const composite_account account = told_account(m, line);
  const amount goods = m.at.amount.number(line);
  note_cost(m, line, ordered(m, line), goods);
  const record_ptr item = look_up_purchased(m, line);
  const bool is_another = m.at.item.link(line) != former;
  if (item) put_usual_quantity(m, m.own.still_open, line);
  if (is_another) follow_item(shown_order_of(m), line);
  if (!item) return 0;
  // What a mistyped item has brought is gone by now. The rest was typed, and holds for the right one, or for
  // the same one that is typed again.
  const bool has_other_marks = !is_another && marks_of(m, line) != with;
  const bool keeps_typed = was_refused || (former && !has_other_marks);
  const typed_cells before_item(former ? std::vector<field>{} : std::vector{m.at.description, m.at.price},
                                line);
  if (is_another) m.at.account.put_account({}, line);
  take_item(m, item, line, !keeps_typed);
  before_item.put(line);
  if (keeps_typed) put_told_account(m, line, account);
  const amount as_before = cost_again(m, line, ordered(m, line));
  extend_line(m, line, keeps_typed && !as_before ? goods : as_before);
  charge_as_told(m, line);
  add_up(m);
  place_purchase_cursor(m, item, line);
  return 0;
}

// The field in which a line gets its variety and lot, and what traits, treatments and coatings cost.
#include "alerts/alerts.h"
#include "firms.h"
#include "grko.h"
#include "screen/screen.h"
#include "seedstock/picking.h"
#include "seedstock/varieties.h"
#include "storing.h"

// Works out the fees of one line under the given agreement and puts them, as amounts for a unit,
// into the field behind each of the three columns. A line without an item is left as it is.
static void put_fees_under(const order_block& m, const std::string& agreement, int line) {
  const seed_sale_fields& at = m.at;
  if (!at.item.link(line)) return;
  const line_fees fees = fees_of(m, line, agreement);
  at.trait.put(fees.trait, line);
  at.agreement.put(fees.agreement, line);
  const std::pair<field, line_fee> columns[] = {
      {at.trait, fees.for_trait}, {at.treatment, fees.for_treatment}, {at.coating, fees.for_coating}};
  for (const auto& [column, fee] : columns) column.behind(1).put_amount(fee_for_unit(m, fee, line), line);
}

void put_fees(const order_block& m, int line) { put_fees_under(m, m.at.agreement.text(line), line); }
// An agreement that wasn't typed goes in as empty text, so the one filled in for the former item
// isn't carried over to the new one. put_fees keeps whatever stands there.
void take_agreement(const order_block& m, int line) {
  put_fees_under(m, is_typed(m.at.agreement, line) ? m.at.agreement.text(line) : "", line);
}

int fees_field() {
  const order_block& m = current_order();
  if (was_edited()) put_fees(m, current_pws()->curline);
  return 0;
}

// A line was forgotten, and added to the invoice first. Or the customer wants more of what he got there.
static void tell_forgotten(const order_block& m, int line) {
  double had = 0;
  for (const shipped_line& l : shipped_beside(m, m.working_record, line)) had += l.quantity;
  if (had != 0)
    show_alert(alert::plain, ("An invoice for this order has brought " + quantity_text(had) + ' ' +
                              m.at.item.text(line) + ".\rIf more are wanted, type them under \"Open\"")
                                 .c_str());
}

int item_field() {
  order_block& m = current_order();
  PWS* task = current_pws();
  const int line = task->curline;
  if (task->reqevent == field_event::delete_line) return quantity_field();
  if (has_ended_with(m.scan_end) && may_change(m)) {
    take_scanned_lot(m, line, item_field);
    return 0;
  }
  take_account_above(m, line);
  // The item, the deliveries and the source lines have to be noted before take_sold_seed, which
  // may change the item. The steps below compare with them to see what has to follow.
  const mlDMA before = m.at.item.link(line);
  const amount delivered_before = delivered(m, line);
  const bool was_all_open = is_all_open(m, line);
  std::set<int> taken_from = lines_taken_from(m, line);
  const bool is_taken =
      take_sold_seed(m, line, {.with_lots = true, .selling = true, .unit = m.at.unit.text(line)});
  if (m.at.item.link(line) != before) leave_sales_contract(m, line);
  const bool is_put_back = is_taken && put_back_typed_over(m, line);
  if (const int mix = is_put_back ? mix_typed_meanwhile(m, line) : 0) ordered_typed(m, mix);
  follow_item(m, line, was_all_open, delivered_before);
  if (m.at.item.link(line) != before) {
    // The set now has the lines drawn on before the change and those drawn on after it, so the
    // ones let go and the new ones are both brought up to date.
    taken_from.merge(lines_taken_from(m, line));
    put_open_again(m, taken_from);
  }
  if (!is_taken) {
    if (m.at.item.link(line) != before) add_up_order(m);  // its price has gone, too
    return 0;
  }
  if (!m.at.item.link(line)) {
    drop_deposit(m, line);
    add_up_order(m);
    if (moves_on()) m.at.description.go(line);
    return 0;
  }
  // Three cases: an item typed over and put back keeps its agreement and returns to its contract,
  // the same item with another lot only gets its fees anew, and a different item takes up only a
  // typed agreement and then follows its document and sales contract.
  if (is_put_back) {
    put_fees(m, line);
    return_to_contract_typed_over(m, line);
  } else if (m.at.item.link(line) == before) {
    put_fees(m, line);  // another lot is sold under the same agreement
  } else {
    take_agreement(m, line);
    follow_document(m, line);
    return_to_sales_contract(m, line);
  }
  add_up_order(m);
  redisplay();  // the user sees what the messages are about
  if (m.at.item.link(line) != before) tell_forgotten(m, line);
  tell_order_allocation(m, line);
  tell_season_volume(m, line);
  if (m.at.lot().link(line) && CheckProhibited(m.at.lot().link(line), buyer_of(m)))
    task->lower(flag::jump);  // it is for him to decide
  settle_deposit(m, line);
  go_on_behind_item(m, line, offer_discounts(m, line));
  return 0;
}

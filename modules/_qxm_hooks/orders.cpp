/*
 * Holds the rules by which orders and invoices are matched and compared: prices as text, the
 * purchase order that belongs to a sales order, the invoices that still stand, the cost at the
 * time of buying, and which lines a clerk has added. Nothing here writes a record; callers act on
 * what they are told.
 */
#include "orders.h"

#include "bookkit/bookkit.h"
#include "get/common.h"
#include "get/taken_goods.h"
#include "modules/document/told_costs.h"
#include "slotio/typed_marks.h"
#include "tables/bq.h"
#include "tables/inventory.h"
#include "tables/ko.h"
#include "tables/name.h"
#include "tables/tj.h"
#include "tables/vb.h"

const firm_column firm_columns[4] = {{"NU", ko::value::nursery, sent_order::nurseries},
                                     {"SF", ko::value::second_nursery, sent_order::ships_from},
                                     {"XD", ko::value::line_name_2, sent_order::cross_docks},
                                     {"TK", ko::value::line_name_1, sent_order::truckers}};

// 161200 becomes "1612" and 833 becomes "8.33".
std::string price_in_cents(amount price) {
  char text[48];
  num_text_scale_down(int64_to_text(price, text, 31), money_decimals, 31);
  return num_text_trim_zeros(text);
}

amount price_of(const std::string& cents) { return in_hundredths(cents); }
amount in_hundredths(const std::string& decimal) {
  char text[48];
  return text_to_int64(num_text_scale_up(text_copy_max(text, decimal.c_str(), 39), money_decimals, 47));
}

std::string without_marketer(const std::string& number) {
  return number.starts_with("QX") ? number.substr(2) : number;
}

mlDMA purchase_order_to(mlDMA nursery, const std::string& sales_order) {
  const std::string begins = sales_order + '-';
  // The usual number is tried first; the walk below finds orders numbered with a code that the
  // nursery no longer has.
  if (const mlDMA usual = get::find_exact(T_BQ, bq::index::number, begins + get::number_of(T_NAME, nursery)))
    return usual;
  index_cursor orders(current_database(), get::index_in(T_BQ, bq::index::number));
  for (mlDMA at = orders.begins(begins.c_str()).first(); at; at = orders.next()) {
    const record_ptr order = get::read(T_BQ, at);
    // A further dash means another sales order: for "100", "100-01" counts, but "100-01-02"
    // belongs to "100-01".
    const bool is_of_it =
        text_in(order.get(), bq::text::number).find('-', begins.size()) == std::string::npos;
    if (is_of_it && occ_value(order.get(), bq::value::vendor, 1) == nursery) return at;
  }
  return 0;
}

bool stands(const record_buffer* invoice) {
  return invoice && !(fixed_int(invoice, vb::fixed::flags) & vb::flags::voided);
}

std::vector<mlDMA> invoices_of(mlDMA order) {
  std::vector<mlDMA> standing;
  index_cursor invoices(current_database(), get::index_in(T_VB, vb::index::order));
  for (mlDMA at = invoices.is(order).first(); at; at = invoices.next())
    if (stands(get::read(T_VB, at).get())) standing.push_back(at);
  return standing;
}

mlDMA invoice_numbered(const std::string& its_number, mlDMA vendor) {
  // Two vendors may use the same number, so the name in the invoice's journal decides.
  index_cursor invoices(current_database(), get::index_in(T_VB, vb::index::vendors_number));
  for (mlDMA at = invoices.is(its_number.c_str()).first(); at; at = invoices.next())
    if (const record_ptr r = get::read(T_VB, at);
        stands(r.get()) && occ_value(journal_of(r.get()).get(), tj::value::name, 1) == vendor)
      return at;
  return 0;
}

amount cost_when_bought(const record_buffer* order, int line) {
  const amount bought = number_in(order, bq::text::column_8, line);
  const record_ptr item = get::read(T_ITEM, occ_value(order, bq::value::item, line));
  // 0 means unknown here, not free of charge.
  if (!bought || !item || !knows_cost_at(item.get(), bought)) return 0;
  const amount pieces = fixed_int(item.get(), inventory::fixed::unit_ratio),
               cost = cost_when_ordered(item.get(), bought, invoices_of(head_of(order)->address));
  return pieces ? rounded_product(cost, pieces, quantity_one) : cost;
}

amount cost_put_right(const record_buffer* order, int line) {
  const bool is_agreed = !text_in(order, bq::text::column_7, line).empty() ||
                         tells_typed(text_in(order, bq::text::lines_typed, line), "UC");
  const amount right = is_agreed ? 0 : cost_when_bought(order, line);
  // An unchanged cost gives 0 too, so callers need to act only on other values.
  return right == number_in(order, bq::text::unit_cost, line) ? 0 : right;
}

// The first line with a time is the one that was sent, and later ones with the same time are
// copies: of "500", "500" only the second is added. Lines with long_ago share that value without
// being copies.
bool is_added(const column& times, int line) {
  const std::string& own = times[line];
  const auto others = times.texts.begin() + std::min(line - 1, times.lines());
  return own.empty() || (own != long_ago && std::find(times.texts.begin(), others, own) != others);
}

// Lines from long ago get no mark, as their common value couldn't tell them apart.
std::string mark_of(const column& times, int line) {
  return is_added(times, line) || times[line] == long_ago ? "" : times[line];
}

std::string mmddyyyy(const record_buffer* r, fixed_place place) {
  char text[12] = "";
  const std::uint16_t day = day_in(r, place);
  return day ? date_day_to_mmddyyyy(day, text) : text;
}

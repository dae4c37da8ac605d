/*
 * Answers for sales, bills and changes of stock alike, by the field numbers in `at` and a choice
 * by table. The constructor opens the sale's columns for an invoice alone, and the receipt for a
 * bill alone. Record and fields are only referred to, so both must outlive this.
 */
#include "stored_lines.h"

#include "carried_goods.h"
#include "modules/selling/selling.h"
#include "tables/jn.h"
#include "tables/nv.h"

stored_lines::stored_lines(const record_buffer* r, const document_fields& fields)
    : document(r), at(fields), taken(r, at.taken), stock_postings(r, at.stock_posting) {
  if (at.table == T_VB) bill.emplace(r);
  if (at.table != T_INVOICE) return;
  shipped = {r, nv::text::shipped};
  ordered = {r, nv::text::ordered};
  kit_codes = {r, nv::text::kit_code};
  prices = {r, nv::text::unit_price};
}

get::marks stored_lines::marks_on(int line) const {
  const auto value = [&](int field) { return occ_value(document, field, line); };
  return {value(at.serial), value(at.lot), value(at.location)};
}

// Positive where stock has grown: an invoice's shipped 3 gives -3. A bill's quantity is multiplied
// by the pack that it came as.
amount stored_lines::quantity(int line) const {
  if (bill)
    return scaled_product(bill->quantity(line), pack_of(text_in(document, vb::text::came_as, line)),
                          quantity_one);
  if (at.table == T_JN) return number_in(document, jn::text::quantity, line);
  return -shipped_quantity(shipped, ordered, line);
}

void stored_lines::add_goods(int line, std::set<mlDMA>& goods) const {
  goods.insert(item(line));
  for (const get::taken_goods& of : get::removal_in(taken[line])) goods.insert(of.item);
}

bool stored_lines::has_typed_worth(int line) const {
  return at.table == T_INVOICE ? has_typed_cost(kit_codes, prices, line) : tells_typed_worth(document, line);
}

// What was typed for a sale stays, and at average cost the goods that are left bear the rest.
bool stored_lines::sells_at_typed_cost(int line) const {
  // Below zero the goods have left; what a customer returns doesn't count.
  return at.table == T_INVOICE && quantity(line) < 0 && has_typed_worth(line);
}

bool stored_lines::is_credited(int line) const {
  // This mark is read once for the whole invoice, that of `is_billed` line by line.
  return at.table == T_INVOICE && quantity(line) > 0 && occ_value(document, nv::value::credited, 1);
}

bool stored_lines::is_billed(int line) const {
  return at.table == T_INVOICE && occ_value(document, nv::value::billed, line);
}

bool stored_lines::goes_both_ways(int line) const {
  // Without the `::`, the member's own name would hide the function that is meant.
  return at.table == T_JN && ::goes_both_ways(document, line);
}

// What a clerk has typed of a line before he names its order holds for that line of it.
#include <cmath>
#include "alerts/alerts.h"
#include "grkit/packages.h"
#include "grkit/pure_seed.h"
#include "grvb.h"
#include "modules/document/finding.h"
#include "modules/document/line_figures.h"
#include "modules/document/terms.h"
#include "modules/document/typed.h"
#include "modules/seed_sales/seed_units.h"
#include "orders.h"
#include "rightskit/rightskit.h"
#include "seedstock/picking.h"
#include "seedstock/receipts.h"
#include "tables/lot.h"
#include "tables/name.h"
#include "tables/seed_purchase_order.h"
#include "tables/variety.h"

using text = seed_purchase_order::text;
using value = seed_purchase_order::value;

// Gathers what a clerk has told of a bill's line, its quantities, price or total, so that it can
// be put on a line of the order chosen for it. counted_on, told_before_order and told_on read it
// into a told_line; put_as_told later writes that onto a line, converted to the line's present
// unit. what_gives_way settles how much of the former order leaves with the line, and asked_on
// builds from that the request for another order. A link or line number of 0 stands for none.
bool has_come_with(const bill_block& m, mlDMA order, int line) {
  return m.own.order.link(line) == order && !m.own.order_line.empty(line);
}

// Until a lot is named for any line beside the one at hand, nobody has looked at them yet.
static bool is_as_brought(const bill_block& m, mlDMA address, int at_hand) {
  // A lot that the order itself names came along with it, so only a lot unknown to the order shows
  // that somebody has worked on the line.
  const record_ptr order = read_of(m.database, T_BQ, address);
  for (int line = last_line(m); line; --line)
    if (const mlDMA lot = line != at_hand && has_come_with(m, address, line) ? m.lot().link(line) : 0;
        lot && !occ_locate_value(order.get(), value::lot, lot))
      return false;
  return true;
}

// A variety may stand on several lines, so this goes by counts: with two filed lines of it and
// three here, the first two are on file, while the third has 3 above against 2 filed and is not. A
// line without a variety is not on file.
bool is_on_file(const bill_block& m, int line) {
  const mlDMA variety = m.at.item.link(line);
  int above = 0, filed = 0;
  for (int n = 1; n <= line; ++n) above += m.at.item.link(n) == variety;
  for (int n = occ_count_values(m.working_record, seed_purchase::value::variety); n; --n)
    filed += occ_value(m.working_record, seed_purchase::value::variety, n) == variety;
  return variety && above <= filed;
}

// Goes by the text of the order's line number, not by position. The result is a position, or 0 if
// the number is empty or not in the order; of equal numbers the last one is found, as the search
// runs from the end.
int line_of_order(const bill_block& m, const record_buffer* order, int line) {
  const std::string number = m.own.order_line.text(line);
  int n = number.empty() ? 0 : lines_in(order);
  while (n && text_in(order, text::line_number, n) != number) --n;
  return n;
}

// Stricter than line_of_order: once the variety has been changed, the line no longer stands for
// the ordered one and the result is 0.
int ordered_line(const bill_block& m, const record_buffer* order, int line) {
  const int n = line_of_order(m, order, line);
  return n && occ_value(order, value::variety, n) == m.at.item.link(line) ? n : 0;
}

// Whoever has named only the variety yet: the line is for one until he tells more.
static bool has_usual_quantity(const bill_block& m, int line) {
  return !is_on_file(m, line) && m.seed.second.quantity(line) == quantity_one &&
         !is_typed(m.at.ordered, line) && !is_typed(m.seed.second, line) &&
         m.seed.unit.text(line) == goods_of(m, line).unit();
}

// Gives nothing for a quantity that was merely supplied as usual, so it can't displace the one an
// order brings. is_measured is set for a filed document or a typed unit; it lets put_as_told
// convert the quantities even where the new unit counts packages.
std::optional<told_line> counted_on(const bill_block& m, int line) {
  const mlDMA variety = m.at.item.link(line);
  if (!variety || !m.seed.second.quantity(line) || has_usual_quantity(m, line)) return std::nullopt;
  return told_line{.variety = variety,
                   .unit = m.seed.unit.text(line),
                   .package = m.seed.package.text(line),
                   .ordered = m.at.ordered.text(line),
                   .received = m.seed.second.text(line),
                   .is_measured = m.doc_address || is_typed(m.seed.unit, line)};
}

// Whether something was filed where the line is, on the same line of the order: its variety may have been put
// right since.
static bool was_received_on(const bill_block& m, mlDMA order, int line) {
  const record_buffer* const bill = m.working_record;
  int n = occ_count_values(bill, seed_purchase::value::order);
  while (n && (occ_value(bill, seed_purchase::value::order, n) != order ||
               text_in(bill, seed_purchase::text::order_line, n) != m.own.order_line.text(line)))
    --n;
  return n;
}

std::optional<told_line> told_before_order(const bill_block& m, int line) {
  // Price and total depend on each other, so only the one told last is kept; the other would be a
  // mere result of it.
  const field told_by = last_told_cost(line_figures_of(m), line).by;
  const bool has_price = told_by && told_by == m.at.price, has_total = told_by && told_by == m.at.amount;
  std::optional<told_line> told = counted_on(m, line);
  if (!m.at.item.link(line) || (!has_price && !has_total)) return told;
  // A price or total may have been told while the quantity is still the usual one. It is then kept
  // alone, with the quantities empty.
  if (!told)
    told = {.variety = m.at.item.link(line),
            .unit = m.seed.unit.text(line),
            .package = m.seed.package.text(line)};
  if (has_price) told->price = m.at.price.number(line);
  if (has_total) told->total = m.at.amount.number(line);
  return told;
}

static std::optional<told_line> told_on(const bill_block& m, mlDMA order, int line) {
  const record_ptr r = read_of(m.database, T_BQ, order);
  const int n = ordered_line(m, r.get(), line);
  // The variety was put right after filing: the order has no matching line to compare with, but
  // the quantities were really received and must be kept.
  if (!n && was_received_on(m, order, line)) return counted_on(m, line);
  if (!n || !m.seed.is_pls.empty(line)) return std::nullopt;
  told_line told{m.at.item.link(line), m.seed.unit.text(line), m.seed.package.text(line)};
  if (told.unit != text_in(r.get(), text::unit, n)) return std::nullopt;
  const std::string ordered = m.at.ordered.text(line), received = m.seed.second.text(line);
  const bool has_come = is_on_file(m, line);  // as much, and at this price, whatever was ordered
  told.is_measured = has_come;
  // Only what departs from the order is kept. With 50 open, 50 ordered and 30 received, just the
  // 30 is told; with 40 ordered and 40 received, both are, since the open 50 would otherwise
  // replace them.
  if (has_come || m.at.ordered.quantity(line) != quantity_of(occ_text(r.get(), text::open, n)))
    told.ordered = ordered;
  if (received != ordered || !told.ordered.empty()) told.received = received;
  const amount price = m.at.price.number(line), agreed = number_in(r.get(), text::unit_cost, n);
  // An order's line without an agreed price gives nothing to compare with, so the price of a line
  // not yet on file is dropped there.
  if (has_come || (agreed && price != in_document_currency(m, agreed))) {
    told.price = price;
    told.total = m.at.amount.number(line);
  }
  return told;
}

int line_for_counted(const record_buffer* order, const asked_lines& asked) {
  // The first round looks for the lot asked for, the second for a line without a lot. An open line
  // with that lot at position 5 thus wins over one without a lot at position 2, and a line of a
  // different lot is not taken.
  for (const mlDMA lot : {asked.lot, mlDMA{0}})
    for (int n = 1; n <= lines_in(order); ++n)
      if (is_open_line(order, n) && occ_value(order, value::variety, n) == asked.variety &&
          occ_value(order, value::lot, n) == lot)
        return n;
  return 0;
}

// An empty quantity leaves the line's own in place, while a typed "0" is put. The price is
// converted too, as it is per unit; a price of 0 counts as not told.
static void put_measured(const bill_block& m, const told_line& told, int line) {
  const seed_unit measured_in{told.unit, told.package}, now = unit_of(m, line);
  const seed_goods goods = goods_of(m, line);
  const quiet_units quiet;
  const auto put_quantity = [&](field f, const std::string& typed) {
    amount quantity = quantity_of(typed.c_str());
    if (!typed.empty() && to_uom(&quantity, measured_in, now, goods)) f.put_quantity(quantity, line);
  };
  put_quantity(m.at.ordered, told.ordered);
  put_quantity(m.seed.second, told.received);
  double price = static_cast<double>(told.price);
  if (told.price && to_uomf(nullptr, measured_in, now, goods, &price))
    put_money(m, m.at.price, std::llround(price), line);
}

void put_as_told(const bill_block& m, const told_line& told, int line) {
  const std::string unit = m.seed.unit.text(line);
  const bool is_same_unit = unit == told.unit && m.seed.package.text(line) == told.package,
             counts_packages = unit.starts_with('U') || is_by_area(unit),
             is_measured = is_same_unit || told.is_measured || !counts_packages,
             is_total_alone = told.total && !told.price;
  // Without a known unit a bare quantity can't be converted into packages or area. A total told
  // alone needs no unit and still goes on.
  if (!is_measured && !is_total_alone) return;
  if (is_measured) put_measured(m, told, line);
  // The old amount belongs to the old figures. A told total returns only if it stands alone, or if
  // its price and received quantity were told with it.
  clear_money(m, m.at.amount, line);
  if (is_total_alone || (told.price && !told.received.empty()))
    put_money_or_none(m, m.at.amount, told.total, line);
  // These three come last, when quantities, price and amount are in place.
  balance_line(m, line);
  renew_variance(m, line);
  renew_commission(m, line);
}

// Searches from `first` up to but not including `end`. The test of `variety` keeps an empty line
// from being reported as a match for no variety.
int line_with(const bill_block& m, mlDMA variety, int first, int end) {
  while (first < end && m.at.item.link(first) != variety) ++first;
  return variety && first < end ? first : 0;
}

std::vector<told_line> told_on_lines(const bill_block& m, mlDMA order, int line, bool all) {
  std::vector<told_line> told;
  for (int n = 1; n <= last_line(m); ++n)
    if (n == line || (all && has_come_with(m, order, n)))
      if (const auto one = told_on(m, order, n)) told.push_back(*one);
  return told;
}

// The whole order is considered before single lines, because its other lines would otherwise make
// this look like the loss of one line.
in_place_of what_gives_way(const bill_block& m, int line, mlDMA former, const offered_line& chosen) {
  if (m.own.order_line.empty(line)) return in_place_of::typed_line;
  if (!former || former == chosen.order) return in_place_of::line_of_order;
  const bool came_whole = m.doc_address || former == m.brought_by;
  if (came_whole && !chosen.line && is_as_brought(m, former, line)) return in_place_of::whole_order;
  for (int other = last_line(m); other; --other)
    if (other != line && m.own.order.link(other) == former) return in_place_of::line_of_order;
  return in_place_of::last_of_order;
}

asked_lines asked_on(const bill_block& m, int line, mlDMA wrong, in_place_of what) {
  asked_lines asked{.variety = m.at.item.link(line)};
  asked.all = !asked.variety || what == in_place_of::last_of_order || what == in_place_of::whole_order;
  asked.only_missing = what != in_place_of::typed_line;
  const mlDMA lot = m.lot().link(line);
  const record_ptr order = read_of(m.database, T_BQ, wrong);
  const int from = line_of_order(m, order.get(), line);
  // A lot equal to that of the former order's line was brought by that order, so it is not asked
  // for again. If the line isn't found there, the lot counts as the clerk's own.
  if (!asked.variety || (from && occ_value(order.get(), value::lot, from) == lot)) return asked;
  asked.lot = lot;
  asked.place = {m.seed.package.text(line), m.seed.location.text(line)};
  return asked;
}

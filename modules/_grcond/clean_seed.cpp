// What cleaning will probably leave of a lot from which a sample was taken.
#include <cmath>
#include <map>
#include "grcond.h"
#include "modules/document/typed.h"
#include "modules/seed_sales/seed_units.h"
#include "rightskit/rightskit.h"
#include "seedstock/lot_lines.h"
#include "tables/lot.h"

namespace {

// All that documents have brought into the lot, whatever has left it since.
amount came_into(int db, mlDMA lot) {
  std::map<mlDMA, amount> brought;  // seed that a sheet only moves within the lot hasn't come
  for (const lot_line& l : lines_of_lot(db, lot))
    if (l.kind != cost_of::invoice && !l.is_late) brought[l.document] += l.quantity;
  amount all = 0;
  for (const auto& [document, quantity] : brought) all += std::max<amount>(quantity, 0);
  return all;
}

amount found_clean(const seed_goods& lot) {
  std::string found;
  for (int n = 1; found.empty() && lot.is_lot() && n <= occ_count(lot.record(), lot::text::germination_88);
       ++n)
    found = text_in(lot.record(), lot::text::germination_88, n);
  std::erase(found, ',');
  return quantity_of(found.c_str());
}

// A sample tells how much clean seed there was in all that came into the lot. Of a part that goes in, the
// same share is clean. In whole pounds; 0: no sample tells it.
double clean_pounds_in(const sheet_block& m, int line, amount went_in) {
  const seed_goods lot = m.from.goods(line);
  const amount found = has_type(m, "1") ? found_clean(lot) : 0,
               came = found ? came_into(m.database, m.from.lot().link(line)) : 0;
  double pounds = static_cast<double>(went_in) / quantity_one;
  if (!came || !to_uomf(&pounds, m.from.in_unit(line), {"L"}, lot)) return 0;
  return std::round(pounds * std::min(1.0, static_cast<double>(found) / static_cast<double>(came)));
}
}

// In the unit of the TO line. 0: no sample tells it.
static amount clean_seed_in(const sheet_block& m, int line, amount went_in) {
  double quantity = clean_pounds_in(m, line, went_in);
  if (quantity == 0) return 0;
  const seed_goods goods = m.to.item.link(line) ? m.to.goods(line) : m.from.goods(line);
  return to_uomf(&quantity, {"L"}, m.to.in_unit(line), goods) ? std::llround(quantity * quantity_one) : 0;
}

bool is_clean_seed(const sheet_block& m, int line) {
  const amount out = m.to.quantity.quantity(line);
  return out && !is_typed(m.to.quantity, line) &&
         out == clean_seed_in(m, line, m.from.quantity.quantity(line));
}

void propose_clean_seed(const sheet_block& m, int line) {
  if (!m.to.quantity.empty(line) || setting_is_on("PROCESSNOTOQTY", -1)) return;
  if (const amount clean = clean_seed_in(m, line, m.from.quantity.quantity(line)))
    put_units(m.to.quantity, clean, line);
  m.to.extend(line);
}

void propose_clean_seed_anew(const sheet_block& m, int line) {
  m.to.quantity.put("", line);
  propose_clean_seed(m, line);
}

// More or less goes in than before: so it does of clean seed, unless somebody has weighed that.
void follow_clean_seed(const sheet_block& m, int line, amount went_in) {
  const amount clean = m.to.quantity.quantity(line);
  const bool is_proposed = clean ? clean == clean_seed_in(m, line, went_in) : !m.doc_address;
  if (is_proposed && !is_typed(m.to.quantity, line)) propose_clean_seed_anew(m, line);
}

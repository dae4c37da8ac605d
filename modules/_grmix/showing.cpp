// A stored blend on the screen.
#include <cmath>
#include "grmix.h"
#include "modules/document/typed.h"
#include "tables/tj.h"

using text = process::text;

namespace {

// What the record doesn't keep comes from the lot, and so do tests that nobody has told.
void show_component_tests(const blend_block& m, int line) {
  const blend_side& at = m.from;
  const seed_goods lot = at.goods(line);
  // parts_of reads this Y and leaves such a line without pounds.
  at.no_seed.put(lot.has_class("NSD") ? "Y" : "", line);
  if (!lot.is_lot()) return;
  // Read now, because put_tests writes over all the tests of the line.
  const std::string purity = at.purity.text(line), germination = at.germination.text(line),
                    hard = at.hard.text(line);
  const seed_tests of_lot = tests_before(m.working_record, lot);
  put_tests(at, of_lot, line);
  if (!purity.empty()) at.purity.put(purity, line);
  // The inert share follows the purity that stands on the line now, whether it is the lot's or the
  // one put back.
  fit_inert(at, of_lot, line);
  if (germination.empty()) return;
  at.germination.put(germination, line);
  // Germination and hard seed go back as a pair: an empty hard beside a told germination stays
  // empty, though the lot has one.
  at.hard.put(hard, line);
}

// Records keep what bulk seed costs, rounded: 2.25 that somebody has told for pure live seed would come back
// as 2.2501. His mark tells which one it was.
void show_pure_cost(const blend_side& at, amount cost, int line) {
  // 0 comes last, so the record's own figure stays when is_typed accepts none of the three.
  for (const int rounding : {1, -1, 0}) {
    at.cost.put_amount(cost + rounding, line);
    if (is_typed(at.cost, line)) return;
  }
}

// Records hold bulk; a line marked as pure live seed is shown by its pure share. At a share of
// 0.5, 100 units at 2.00 become 50 units at 4.00. store_bulk turns this round when the blend is
// filed.
void show_side(const blend_side& at, const record_buffer* sheet, sheet_side side) {
  show_sheet_side(at, sheet, side);
  int n = 0;
  for (const sheet_line& l : sheet_lines(sheet, side)) {
    const double pure = pure_share_in(sheet, side, ++n);
    if (pure == 1) {
      at.cost.put_amount(l.cost, n);
    } else {
      show_pure_cost(at, std::llround(static_cast<double>(l.cost) / pure), n);
      put_units(at.quantity, std::llround(static_cast<double>(l.quantity) * pure), n);
    }
    const int marks = side == sheet_side::from ? text::from_is_pls : text::to_is_pls;
    at.is_pls.put(text_in(sheet, marks, n).empty() ? "" : ticked, n);
  }
}

}

std::string show_blend(document_block& b) {
  blend_block& m = blend_of(b);
  const record_buffer* const sheet = m.working_record;
  tell_missing_entry(m);
  m.item_refused = m.account_refused = {};
  m.begun_by = m.at.bill.link();
  m.last_order = m.at.order.link();
  m.multiplied_by = m.at.acres.quantity();
  m.selected.count = 0;
  m.at.names.put(names_of_sheet(sheet));
  m.begun_like = 0;
  m.is_begun = !m.at.names.empty();
  // The letters cross: a stored 0 is B on the screen, anything else is M, and store_blend writes M
  // as B.
  m.at.kind.put(list_shares_item(occ_text(sheet, text::types, 1), "0") ? "B" : "M");
  m.keeps_shares = !text_in(sheet, text::shares_locked).empty();
  m.at.shares_kept.put(m.keeps_shares ? ticked : "");
  show_side(m.from, sheet, sheet_side::from);
  show_side(m.to, sheet, sheet_side::to);
  // Only after show_side, which has put the goods and the told tests that this reads.
  for (int n = m.from.lines(); n; --n) show_component_tests(m, n);
  if (const mlDMA owner = occ_value(m.stored_tj, tj::value::name, 1)) put_name(m.at.name, owner);
  renew_hours(m.work);
  return "Blend (" + get::cut(m.at.number.text() + " - " + m.at.names.text(), 40) + ")";
}

// A blend into its record, and into the books.
#include <cmath>
#include "bookkit/bookkit.h"
#include "grkit/packages.h"
#include "grmix.h"
#include "modules/seed_sales/seed_units.h"
#include "tables/lot.h"

using text = process::text;
using value = process::value;

namespace {

using is = process::flags;

// Where the record keeps, for one side, the mark for pure live seed and the two tests that its
// share is reckoned from.
struct pure_columns {
  int mark, purity, germination;
};
constexpr pure_columns pure_of(sheet_side side) {
  return side == sheet_side::from ? pure_columns{text::from_is_pls, text::from_purity, text::from_germination}
                                  : pure_columns{text::to_is_pls, text::to_purity, text::to_germination};
}

}

// Only purity and germination are read, as that is what pure_share_in needs; the other tests
// aren't filled. 9850 in the record is 0.985.
seed_tests tests_in(const record_buffer* sheet, sheet_side side, int line) {
  constexpr double whole = 10000;
  const pure_columns c = pure_of(side);
  return {.purity = number_in(sheet, c.purity, line) / whole,
          .germination = number_in(sheet, c.germination, line) / whole};
}

// What part of the line's bulk is told as pure live seed. It is 1 without a mark, and also for a
// marked line that is measured by area. Showing and storing both convert by this figure, so they
// stay each other's reverse.
double pure_share_in(const record_buffer* sheet, sheet_side side, int line) {
  const bool is_bulk = text_in(sheet, pure_of(side).mark, line).empty() ||
                       is_by_area(text_in(sheet, columns_of(side).unit, line));
  return is_bulk ? 1 : tests_in(sheet, side, line).pure_live();
}

namespace {

std::int64_t rounded(double x) { return std::llround(x); }

// What stays as it was on the screen stays in the record, too: a rounded figure isn't rounded back.
void store_bulk(const blend_side& at, const filing& f, sheet_side side) {
  const sheet_columns& c = columns_of(side);
  // Costs come from the screen, quantities from the record, where store_sheet_side has just put
  // them as they were told.
  const field marks = at.is_pls.in(f.screen.get()), costs = at.cost.in(f.screen.get());
  column marked, quantities(f.record.get(), c.quantity), stored_costs;
  for (int n = marks.lines(); n; --n) marked.put(n, marks.empty(n) ? "" : "Y");
  // The marks go in before the loop, because pure_share_in reads them from the record and would
  // otherwise take the lines for bulk.
  marked.put_into(f.record.get(), pure_of(side).mark);
  const column old_quantities(f.old_record.get(), f.old_record ? c.quantity : 0),
      old_costs(f.old_record.get(), f.old_record ? c.cost : 0);
  for (int n = std::max(costs.lines(), quantities.lines()); n; --n) {
    const double pure = pure_share_in(f.record.get(), side, n);
    const amount quantity = quantities.number(n), cost = costs.number(n);
    // Without an old record this is 0, which never equals the 1 of a bulk line.
    const double before = f.old_record ? pure_share_in(f.old_record.get(), side, n) : 0;
    const amount old_quantity = old_quantities.number(n), old_cost = old_costs.number(n);
    // With a share of 0.5, an old 1001 was shown as 501, and 501 / 0.5 would come back as 1002. As
    // 1001 still rounds to the 501 on the screen, 1001 is kept. This holds only while the share is
    // the same as before.
    const bool same_quantity = before == pure && rounded(old_quantity * pure) == quantity,
               same_cost = before == pure && rounded(old_cost / pure) == cost;
    if (quantity) quantities.put_number(n, same_quantity ? old_quantity : rounded(quantity / pure));
    // Costs go the other way from quantities: less for a pound of bulk than for a pure one. A cost
    // of 0 gets no entry in the column.
    if (cost) stored_costs.put_number(n, same_cost ? old_cost : rounded(cost * pure));
  }
  quantities.put_into(f.record.get(), c.quantity);
  stored_costs.put_into(f.record.get(), c.cost);
}

void store_flags_of(const blend_block& m, const filing& f) {
  std::uint32_t flags = sheet_letters(m.at.flags.in(f.screen.get()).text()) & ~is::refiled;
  // Whatever letter came from the screen was dropped above; only this filing decides whether the
  // sheet is refiled.
  if (f.refiling()) flags |= is::refiled;
  if (m.at.pl.in(f.screen.get()).text().starts_with('Y')) flags |= is::told_pl;
  // A bill of materials can't be a template as well: the bill wins.
  if (flags & is::bill_of_materials) flags &= ~is::is_template;
  put_fixed_int(f.record.get(), process::fixed::flags, flags);
}
}

bool store_blend(filing& f) {
  const blend_block& m = blend_of(f.notes);
  record_buffer *screen = f.screen.get(), *sheet = f.record.get();
  // This changes the screen's record, so it must come before the sides are stored from it.
  if (f.unvoiding) take_from_present_place(screen, m.from.location, m.from.lot(), m.from.quantity);
  store_sheet_side(m.from, screen, sheet, sheet_side::from);
  store_sheet_side(m.to, screen, sheet, sheet_side::to);
  // store_bulk works on what store_sheet_side has put into the record, so it follows both sides,
  // and comes before the posting, which takes the sheet in bulk.
  store_bulk(m.from, f, sheet_side::from);
  store_bulk(m.to, f, sheet_side::to);
  occ_put_text2(sheet, text::types, 1, m.at.kind.in(screen).text().starts_with('M') ? "B" : "0");
  occ_put_text2(sheet, text::shares_locked, 1, m.at.shares_kept.in(screen).empty() ? "" : "Y");
  std::string names = m.at.names.in(screen).text();
  // The screen parts the names by commas, the record by this character.
  std::ranges::replace(names, ',', '\xFF');
  occ_put_text(sheet, text::names, 0, names.c_str());
  store_flags_of(m, f);
  const sheet_posting p{.db = m.database,
                        .address = f.address,
                        .stored = standing_version(f),
                        .former = f.old_record.get(),
                        .now = sheet,
                        .entry = f.entry.get(),
                        .journal = f.journal.release(),
                        .name = m.at.name.in(screen).link(),
                        .is_blend = true,
                        .made = &m.made,
                        .no_averaging = list_shares_item(m.at.flags.in(screen).text().c_str(), "NOAVG") != 0};
  // Each step runs only if the one before it has succeeded, and the first failure makes the whole
  // filing fail.
  return post_sheet(p) && match_bill(m.database, p.stored, sheet) &&
         describe_finished(m.database, f.old_record.get(), sheet);
}

// A refiled blend needs nothing undone here: store_blend hands both the standing version and the
// new sheet to post_sheet and match_bill. Otherwise the bill is matched against no sheet at all,
// and only a voided blend passes its new record on to forget_tests.
bool unpost_blend(filing& f, undo why) {
  const int db = f.notes.database;
  const record_buffer* const stored = standing_version(f);
  return why == undo::refile ||
         (unpost_sheet(db, f.address, stored) && match_bill(db, stored, nullptr) &&
          (!stored || forget_tests(db, stored, why == undo::void_it ? f.record.get() : nullptr)));
}

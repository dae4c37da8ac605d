// Tests, weeds and components, as a blend tells them to its lot.
#include "telling.h"
#include <cmath>
#include "bookkit/bookkit.h"
#include "grkit/packages.h"
#include "tables/lot.h"
#include "tables/variety.h"

using text = process::text;

// The pounds of all components are summed once; mix_found divides by them to get each component's
// share.
stored_blend::stored_blend(int database, const record_buffer* r) : db(database), sheet(r) {
  for (const sheet_line& line : from) pounds += pounds_of(line);
}

// Pounds of bulk on a line. It is 0 for an empty quantity, for goods that aren't seed and for a
// unit that can't be turned into pounds, so sums over lines may simply include them.
double stored_blend::pounds_of(const sheet_line& line) const {
  const quiet_units quiet;
  const seed_goods goods = line.goods(db);
  double quantity = static_cast<double>(line.quantity) / quantity_one;
  if (!line.quantity || goods.has_class("NSD") || !to_uomf(&quantity, line.in_unit(), {"L"}, goods)) return 0;
  return quantity;
}

double stored_blend::part(int column, int line) const {
  return static_cast<double>(number_in(sheet, column, line)) / quantity_one;
}

// Mind the columns: to_hard_2 has the hard seed, to_hard the hard inert. The inert share isn't
// read, because give_tests works it out as the rest.
seed_tests stored_blend::tests(int line) const {
  return {.purity = part(text::to_purity, line),
          .germination = part(text::to_germination, line),
          .hard = part(text::to_hard_2, line),
          .weed = part(text::to_weed, line),
          .other = part(text::to_other, line),
          .hard_inert = part(text::to_hard, line)};
}

// Several finished lines may fill the same lot; all of them count.
double pounds_into(const stored_blend& b, mlDMA lot) {
  double pounds = 0;
  for (const sheet_line& line : b.to)
    if (line.lot == lot) pounds += b.pounds_of(line);
  return pounds;
}

namespace {

using l = lot::text;
constexpr double whole = 10000;

// Tests -----------------------------------------------------------------------------------------------------

// Seed in the lot that was never tested counts like the blend. A blend that wasn't tells the lot nothing.
seed_tests mixed(const seed_tests& blend, seed_tests old, double old_share) {
  // With the blend's own figures on both sides, the mean below comes out as the blend's, instead
  // of being pulled down by a 0.
  if (old.germination == 0) {
    old.germination = blend.germination;
    old.hard = blend.hard;
  }
  if (old.purity == 0) {
    // Purity, weeds, other crop and inert come from one test and are replaced together. The
    // germination and hard seed settled above are kept aside, as the assignment would overwrite
    // them.
    const seed_tests grown = old;
    old = blend;
    old.germination = grown.germination;
    old.hard = grown.hard;
  }
  // A mean weighted by pounds: a blend of 0.90 into a lot of 0.80 that makes up a quarter gives
  // 0.90 * 0.75 + 0.80 * 0.25 = 0.875.
  seed_tests all;
  for (double seed_tests::*test : {&seed_tests::purity, &seed_tests::germination, &seed_tests::hard,
                                   &seed_tests::weed, &seed_tests::other, &seed_tests::hard_inert})
    all.*test = blend.*test * (1 - old_share) + old.*test * old_share;
  // Otherwise the old share alone would pass for a test: 0.80 * 0.25 would be told as 0.20. At 0,
  // give_tests leaves the kind out.
  if (blend.germination == 0) all.germination = 0;
  if (blend.purity == 0) all.purity = 0;
  return all;
}

// How many newer tests there are.
struct newer_tests {
  int germinations, purities;
};

void give_tests(record_buffer* r, const seed_tests& tests, std::uint16_t day, const newer_tests& newer,
                given_tests& given) {
  // A kind that isn't told now must not keep the text of an earlier telling.
  given.germination = given.purity = "";
  if (tests.germination != 0) {
    const int line = newer.germinations + 1;
    insert_test(r, germination_columns, line);
    // The blend's germination includes hard seed, the lot keeps the two apart: 0.90 with 0.05 hard
    // becomes 0.85 and 0.05.
    put_part(r, l::germination, line, tests.germination - tests.hard);
    put_part(r, l::hard_seed, line, tests.hard);
    put_exact(r, l::germination_exact, line, {tests.germination - tests.hard, tests.hard});
    put_day_in(r, l::germination_date, line, day);
    // Behind a newer test the blend's isn't the one in use, so the mark is left alone.
    if (line == 1) put_mark(r, l::germination_used);
    given.germination = germination_as_text(r, line);
  }
  if (tests.purity != 0) {
    const int line = newer.purities + 1;
    insert_test(r, purity_columns, line);
    put_part(r, l::purity, line, tests.purity);
    put_part(r, l::weed_seed, line, tests.weed);
    put_part(r, l::other_crop, line, tests.other);
    amount rest = quantity_one;  // of what is told: all four come to 100 %
    // Read back from the record, so the rest fits the figures as they were rounded: 10000 - 9850 -
    // 20 - 30 leaves 100, or 1 %. If the three come to more than the whole, inert is 0.
    for (const int column : {l::purity, l::weed_seed, l::other_crop}) rest -= number_in(r, column, line);
    put_part(r, l::inert, line, static_cast<double>(std::max<amount>(rest, 0)) / whole);
    put_part(r, l::hard_inert, line, tests.hard_inert);
    put_exact(r, l::purity_exact, line, {tests.purity, tests.weed, tests.other, tests.hard_inert});
    put_day_in(r, l::purity_date, line, day);
    if (line == 1) put_mark(r, l::purity_used);
    given.purity = purity_as_text(r, line);
  }
  const bool is_tested = !given.germination.empty() || !given.purity.empty();
  if (is_tested && !is_firm("TOLVANEX")) occ_put_text2(r, l::untested, 1, "");
}

// Weeds, components, seeding rate ---------------------------------------------------------------------------

void mix_found(record_buffer* r, const stored_blend& b, double old_share) {
  struct component {
    record_ptr lot;  // null: the finished one itself
    double share;
  };
  std::vector<component> components;
  for (const sheet_line& line : b.from) {
    const double pounds = line.lot ? b.pounds_of(line) : 0;
    if (pounds == 0) continue;
    const bool is_own = line.lot == head_of(r)->address;
    // The old content and the components share one whole: with an old share of 0.25, a lot giving
    // 300 of 600 pounds counts 0.75 * 0.5 = 0.375. Components without a lot are in b.pounds but
    // add no weeds, so they thin out the rest.
    components.push_back({.lot = is_own ? nullptr : lot_found_by(b.sheet, line.lot),
                          .share = (1 - old_share) * ratio(pounds, b.pounds)});
  }
  for (const found_list& list : found_lists) {
    // All sources are gathered before put_found writes, because r is itself one of them when it
    // has old content or is its own component.
    std::vector<found_seed> all;
    if (old_share > 0) add_found(all, r, list, old_share);
    for (const auto& [lot, share] : components) add_found(all, lot ? lot.get() : r, list, share);
    put_found(r, all, list);
  }
}

void put_components(record_buffer* r, const stored_blend& b) {
  column names, germinations, shares;
  int n = 0, at = 0;
  for (const sheet_line& line : b.from) {
    ++n;
    const record_ptr of = read_of(b.db, T_ITEM, line.variety);
    if (!of || list_shares_item(occ_text(of.get(), variety::text::classes, 1), "NSD")) continue;
    const std::string name = text_in(of.get(), variety::text::variety_name);
    names.put(++at, (name.empty() ? "" : name + ", ") + text_in(of.get(), variety::text::specie));
    germinations.put(at, text_in(b.sheet, text::from_germination, n));
    shares.put(at, text_in(b.sheet, text::from_share, n));
  }
  names.put_into(r, l::component);
  germinations.put_into(r, l::component_germination);
  shares.put_into(r, l::component_share);
}

// The acres are for all that the blend makes, whatever lots it fills. What lies there by the acre would
// become more or less by another rate.
void put_rate(record_buffer* r, const stored_blend& b, const sheet_line& line) {
  const amount acres = quantity_of(occ_text(b.sheet, text::acres, 1));
  // In these cases the rate that the lot already has is left as it is.
  if (!acres || is_by_area(line.unit) || is_by_area(seed_goods(r).unit())) return;
  double pounds = 0;
  for (const sheet_line& l : b.to) pounds += b.pounds_of(l);
  const double own = b.pounds_of(line);
  // The line is scaled up to the whole blend by weight: 40 bags weighing 2000 of 6000 pounds stand
  // for 120, and on 60 acres that is 2 bags. A line without pounds counts as it is.
  const amount all =
      own != 0 ? std::llround(static_cast<double>(line.quantity) * pounds / own) : line.quantity;
  const std::string rate = quantity_text(rounded_product(all, quantity_one, acres));
  occ_put_text2(r, l::seeding_rate, 1, (rate + " " + line.unit).c_str());
}

// n is the finished line, counted from 1. Rate, components and status are renewed each time; weeds
// only when the caller allows it.
void tell_seed(record_buffer* r, const stored_blend& b, int n, double old_share, bool with_weeds) {
  put_rate(r, b, b.to[n - 1]);
  if (with_weeds && !is_firm("TOLVANEX")) mix_found(r, b, old_share);
  put_components(r, b);
  occ_put_text2(r, l::status, 1, add_codes(text_in(r, l::status), is_blended).c_str());
}

// What a blend has told a lot -------------------------------------------------------------------------------

// Of weeds the lot's state before and after; when that was taken back, only the first.
constexpr char before_after = '\x1d';
bool still_stands(const std::string& told) { return told.find(before_after) != told.npos; }
}

// The first line that brings something into the lot, counted from 1; 0 if none does.
int first_line_into(const record_buffer* sheet, mlDMA lot) {
  int n = 0;
  for (const sheet_line& line : sheet_lines(sheet, sheet_side::to)) {
    ++n;
    if (line.lot == lot && line.quantity) return n;
  }
  return 0;
}

// It stands with the first line that fills the lot.
int line_telling(const record_buffer* sheet, mlDMA lot) {
  // Counting down, the last match found is the first line. Without a sheet, or without tests noted
  // for the lot, the result is 0.
  int n = sheet ? occ_count_values(sheet, process::value::to_lot) : 0, first = 0;
  for (; n; --n)
    if (occ_value(sheet, process::value::to_lot, n) == lot && !text_in(sheet, text::to_tests, n).empty())
      first = n;
  return first;
}

telling telling_in(const record_buffer* sheet, mlDMA lot) {
  const int n = line_telling(sheet, lot);
  if (!n) return {};
  return {given_tests(text_in(sheet, text::to_tests, n)), text_in(sheet, text::to_told, n)};
}

// Weeds go back only while the lot still reads just as the blend left it. If it has been changed
// since, both the lot and the note stay, and the note then keeps tell from mixing weeds again
// unless it is allowed to. Tests are taken back apart from this.
void take_back(record_buffer* lot, telling& t) {
  if (still_stands(t.told) && told_by(lot) == get::behind(t.told, before_after)) {
    t.told = get::before(t.told, before_after);
    put_told(lot, t.told);
  }
  take_tests_back(lot, t.tests);
}

// Both places are looked up before anything is written to r, as inserted tests would shift the
// lines.
void tell(record_buffer* r, const stored_blend& b, int n, double old_share, telling& t, bool may_tell_weeds) {
  const newer_tests newer{line_of_test(r, t.tests.over_germination, germination_as_text, germination_columns),
                          line_of_test(r, t.tests.over_purity, purity_as_text, purity_columns)};
  const record_ptr then = read_of(b.db, T_LOT, head_of(r)->address);  // as the blend has found it
  rccpy(r, then.get());
  for (int k = 0; k < newer.germinations; ++k) remove_test(then.get(), germination_columns, 1);
  for (int k = 0; k < newer.purities; ++k) remove_test(then.get(), purity_columns, 1);
  seed_tests tests = mixed(b.tests(n), exact_tests_of(seed_goods(then.get())), old_share);
  const given_tests before_that = t.tests;
  const bool has_other_germination = before_that.over_germination == typed_over,
             has_other_purity = before_that.over_purity == typed_over;
  // Where somebody has typed another test over the blend's, 0 keeps give_tests from putting the
  // blend's in again.
  if (has_other_germination) tests.germination = 0;
  if (has_other_purity) tests.purity = 0;
  give_tests(r, tests, day_in(b.sheet, process::fixed::date), newer, t.tests);
  // give_tests has emptied this text; the earlier one goes back, so the note of what was told
  // isn't lost.
  if (has_other_germination) t.tests.germination = before_that.germination;
  if (has_other_purity) t.tests.purity = before_that.purity;
  for (std::string* place :
       {&t.tests.over_germination, &t.tests.over_purity, &t.tests.under_germination, &t.tests.under_purity})
    place->clear();

  // Weeds that still stand from an earlier telling would be mixed in twice, so they are left
  // unless the caller allows it.
  const bool with_weeds = may_tell_weeds || !still_stands(t.told);
  // Must be read before tell_seed changes the weeds: take_back needs this state to restore the
  // lot.
  const std::string before = told_by(r);
  tell_seed(r, b, n, old_share, with_weeds);
  if (with_weeds) t.told = before + before_after + told_by(r);
}

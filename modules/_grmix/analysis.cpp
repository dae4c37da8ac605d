// Tests, weeds and components in the record of a lot.
#include "analysis.h"
#include <cmath>
#include <cstring>
#include "dataset/dataset.h"
#include "grkit/pure_seed.h"
#include "tables/lot.h"

namespace {

// Shares are kept as ten-thousandths: 0.985 is 9850 in the record.
constexpr double whole = 10000;

using l = lot::text;
// Columns that run side by side, one item per test. If one were missing here, its items would stay
// in place when a test is inserted or removed, and slip to another test.
constexpr int germinations[] = {
    l::germination,      l::hard_seed,       l::germination_date, l::germination_total, l::germination_54,
    l::germination_55,   l::germination_56,  l::germination_57,   l::germination_58,    l::germination_59,
    l::germination_22,   l::germination_23,  l::germination_24,   l::germination_25,    l::germination_83,
    l::germination_84,   l::germination_107, l::germination_112,  l::germination_134,   l::germination_136,
    l::germination_used, l::germination_88,  l::germination_141,  l::germination_exact};
constexpr int purities[] = {l::purity_date, l::purity,     l::weed_seed,   l::other_crop,  l::inert,
                            l::hard_inert,  l::purity_85,  l::purity_89,   l::purity_90,   l::purity_93,
                            l::purity_94,   l::purity_129, l::purity_130,  l::purity_131,  l::purity_132,
                            l::purity_133,  l::purity_137, l::purity_used, l::purity_exact};

constexpr found_list lists[] = {{l::weed, l::weed_amount, l::weed_exact, {l::weed_state, l::weed_limit}},
                                {l::crop, l::crop_amount, l::crop_exact, {}},
                                {l::found_2, l::found_2_amount, l::found_2_exact, {}},
                                {l::found_3, l::found_3_amount, l::found_3_exact, {}}};
constexpr char between_columns = '\x1e', between_lines = '\x1f';
// put_told finds the columns by their position, so this order is part of the text that told_by
// gives and must be the same for both.
constexpr int told_columns[] = {l::weed,
                                l::weed_amount,
                                l::weed_state,
                                l::weed_limit,
                                l::crop,
                                l::crop_amount,
                                l::found_2,
                                l::found_2_amount,
                                l::found_3,
                                l::found_3_amount,
                                l::component,
                                l::component_germination,
                                l::component_share,
                                l::seeding_rate,
                                l::untested};

}

constinit const std::span<const int> germination_columns = germinations, purity_columns = purities;
constinit const std::span<const found_list> found_lists = lists;

void insert_test(record_buffer* r, std::span<const int> columns, int line) {
  for (const int column : columns)
    if (line <= occ_count(r, column)) occ_insert(r, column, line, "");
}
void remove_test(record_buffer* r, std::span<const int> columns, int line) {
  for (const int column : columns)
    if (line <= occ_count(r, column)) occ_delete(r, column, line);
}

// A part that rounds to nothing is left blank, not 0: 0.00004 makes 0.4, so an empty text.
void put_part(record_buffer* r, int column, int line, double part) {
  const amount number = std::llround(part * whole);
  occ_put_text2(r, column, line, number ? std::to_string(number).c_str() : "");
}

// What a lot tells is rounded. What a blend has found exactly stands beside it, and the next blend starts
// from that: many small ones would lose what each of them brings. Where somebody has typed another figure,
// his counts.
constexpr double exactly = 10000;  // ten-thousandths of what is told

// If 9850 is told and 98504321 kept, the exact figure is 9850.4321, within half of the told one,
// and is used. Once somebody types 9900, the gap is too wide and 9900 counts. A missing exact
// figure reads as 0 and gives way in the same manner.
static double exact_in(const record_buffer* r, int column, int line, int exact_column, int place = 0) {
  const auto told = static_cast<double>(number_in(r, column, line));
  const double exact = static_cast<double>(figure_in(text_in(r, exact_column, line), place)) / exactly;
  return std::abs(exact - told) <= 0.5 ? exact : told;
}

// The order of the parts is the `place` by which exact_tests_of reads them back: purity, weeds,
// other crops, hard inert for a purity test; germination, hard seed for the other.
void put_exact(record_buffer* r, int column, int line, std::initializer_list<double> parts) {
  std::string all;
  for (const double part : parts) all += std::to_string(std::llround(part * whole * exactly)) + ";";
  occ_put_text2(r, column, line, all.c_str());
}

seed_tests exact_tests_of(const seed_goods& lot) {
  seed_tests tests = tests_of(lot);
  const seed_test pure = purity_test(lot), grown = germination_of(lot).test;
  if (pure.lot) {
    const auto part = [&](int column, int place) {
      return exact_in(pure.lot, column, pure.line, l::purity_exact, place) / whole;
    };
    tests.purity = part(l::purity, 0);
    tests.weed = part(l::weed_seed, 1);
    tests.other = part(l::other_crop, 2);
    tests.hard_inert = part(l::hard_inert, 3);
  }
  if (grown.lot && number_in(grown.lot, l::germination, grown.line)) {
    // Hard seed comes first because tests.germination includes it: 0.85 and 0.05 hard give 0.90.
    tests.hard = exact_in(grown.lot, l::hard_seed, grown.line, l::germination_exact, 1) / whole;
    tests.germination =
        tests.hard + exact_in(grown.lot, l::germination, grown.line, l::germination_exact) / whole;
  }
  return tests;
}

// A test that the user has marked counts before newer ones: the new one gets a mark, too.
void put_mark(record_buffer* r, int column) {
  for (int n = occ_count(r, column); n; --n)
    if (!text_in(r, column, n).empty()) return occ_put_text2(r, column, 1, ticked);
}

// This text serves as the identity of a test, since its line number changes when others come in
// above it. Each part ends with a semicolon, even an empty one.
static std::string test_as_text(const record_buffer* r, std::initializer_list<int> columns, int line) {
  std::string all;
  for (const int column : columns) all += text_in(r, column, line) + ";";
  return all;
}
std::string germination_as_text(const record_buffer* r, int line) {
  return test_as_text(r, {l::germination_date, l::germination, l::hard_seed}, line);
}
std::string purity_as_text(const record_buffer* r, int line) {
  return test_as_text(r, {l::purity_date, l::purity, l::weed_seed}, line);
}

// `n` counts from 0, and a part beyond the end gives 0. Of "98504321;12000;", 1 gives 12000.
amount figure_in(const std::string& test, int n) {
  const std::vector<std::string> parts = get::split(test, ';');
  return n < std::ssize(parts) ? text_to_int64(parts[n].c_str()) : 0;
}

// Parts in the order of as_text. Resizing to six fills up a shorter text with empty ones, so the
// indexing below stays in range.
given_tests::given_tests(const std::string& kept) {
  std::vector<std::string> parts = get::split(kept, '|');
  parts.resize(6);
  germination = parts[0];
  purity = parts[1];
  over_germination = parts[2];
  over_purity = parts[3];
  under_germination = parts[4];
  under_purity = parts[5];
}

std::string given_tests::as_text() const {
  return germination + "|" + purity + "|" + over_germination + "|" + over_purity + "|" + under_germination +
         "|" + under_purity;
}

// Not everybody tells a date.
static int last_test(const record_buffer* r, std::span<const int> columns) {
  int last = 0;
  for (const int column : columns) last = std::max(last, occ_count(r, column));
  return last;
}

int line_of_test(const record_buffer* r, const std::string& test, test_reader as_text,
                 std::span<const int> columns, which wanted) {
  int found = 0;
  for (int n = test.empty() ? 0 : last_test(r, columns); n; --n)
    if (as_text(r, n) == test && (!found || wanted == which::newest)) found = n;
  return found;
}

namespace {

// Stands in `under` when nothing was below the test. It can't be taken for a test, as those texts
// contain semicolons.
constexpr char oldest[] = "oldest";

std::string test_above(const record_buffer* r, int line, test_reader as_text) {
  return line > 1 ? as_text(r, line - 1) : "";
}

void take_test_back(record_buffer* r, const std::string& given, test_reader as_text,
                    std::span<const int> columns, std::string& over, std::string& under) {
  over = under = "";
  if (given.empty()) return;
  const int line = line_of_test(r, given, as_text, columns, which::newest);
  // The given test is no longer there as it was, so nothing is removed; `under` stays empty, which
  // makes find_place_again leave `over` alone.
  if (!line) {
    over = typed_over;
    return;
  }
  // After the removal the same number belongs to the test that was below, which is why `under` is
  // read at `line`.
  remove_test(r, columns, line);
  over = test_above(r, line, as_text);
  under = line <= last_test(r, columns) ? as_text(r, line) : oldest;
}

void find_place_again(const record_buffer* r, test_reader as_text, std::span<const int> columns,
                      std::string& over, const std::string& under, const std::string& of_older_blend) {
  if (under.empty()) return;
  // The place is found from the test below, as others may have come in above it since. If that one
  // is gone too, `over` keeps its old value.
  const int line =
      under == oldest ? last_test(r, columns) + 1 : line_of_test(r, under, as_text, columns, which::newest);
  if (line) over = test_above(r, line, as_text);
  // The place may not lie below the test of an older blend: if that stands at 3 and `over` is
  // found at 3 or further down, `over` becomes the test at 2.
  const int older = line_of_test(r, of_older_blend, as_text, columns, which::newest);
  if (older && line_of_test(r, over, as_text, columns) >= older) over = test_above(r, older, as_text);
}
}

void take_tests_back(record_buffer* r, given_tests& g) {
  take_test_back(r, g.germination, germination_as_text, germination_columns, g.over_germination,
                 g.under_germination);
  take_test_back(r, g.purity, purity_as_text, purity_columns, g.over_purity, g.under_purity);
}

void find_place_again(const record_buffer* r, given_tests& g, const given_tests& by_older_blend) {
  find_place_again(r, germination_as_text, germination_columns, g.over_germination, g.under_germination,
                   by_older_blend.germination);
  find_place_again(r, purity_as_text, purity_columns, g.over_purity, g.under_purity, by_older_blend.purity);
}

// Weeds, other crops, components ----------------------------------------------------------------------------

void add_found(std::vector<found_seed>& all, const record_buffer* r, const found_list& list, double share) {
  for (int n = 1; n <= occ_count(r, list.name); ++n) {
    // Weighted by the share: 40 at a quarter and 20 at three quarters add 10 and 15, so 25 in all.
    found_seed one{text_in(r, list.name, n), {}, exact_in(r, list.amount, n, list.exact) * share};
    for (int k = 0; k < 2; ++k)
      if (list.further[k]) one.further[k] = text_in(r, list.further[k], n);
    // Seeds are merged if the name and both further texts agree, so one name with two different
    // limits stays two entries.
    const auto same = std::ranges::find_if(all, [&](const found_seed& f) {
      return get::same_text(f.name, one.name) && std::ranges::equal(f.further, one.further);
    });
    if (one.name.empty()) continue;
    if (same == all.end())
      all.push_back(one);
    else
      same->amount += one.amount;
  }
}

void put_found(record_buffer* r, const std::vector<found_seed>& all, const found_list& list) {
  // Whole columns are built and then put at once. An amount of 25.4321 is told as 25 and kept
  // beside it as 254321, which exact_in reads back.
  column names, amounts, exact, further[2];
  for (int n = 1; n <= std::ssize(all); ++n) {
    names.put(n, all[n - 1].name);
    amounts.put_number(n, std::llround(all[n - 1].amount));
    exact.put_number(n, std::llround(all[n - 1].amount * exactly));
    for (int k = 0; k < 2; ++k) further[k].put(n, all[n - 1].further[k]);
  }
  names.put_into(r, list.name);
  amounts.put_into(r, list.amount);
  exact.put_into(r, list.exact);
  for (int k = 0; k < 2; ++k)
    if (list.further[k]) further[k].put_into(r, list.further[k]);
}

std::string told_by(const record_buffer* lot) {
  std::string all;
  for (const int column : told_columns) all += std::string(occ_text(lot, column, 0)) + between_columns;
  for (const found_list& list : lists) all += std::string(occ_text(lot, list.exact, 0)) + between_columns;
  // The record's own separator of items is swapped for another, which put_told swaps back.
  std::ranges::replace(all, '\xFF', between_lines);
  return all + (list_shares_item(occ_text(lot, l::status, 1), is_blended) ? is_blended : "");
}

void put_told(record_buffer* lot, std::string all) {
  // Without the ending the lot was no blend when the text was made, so the code is taken off its
  // status; with it, the status is left as it is.
  if (all.ends_with(is_blended))
    all.resize(all.size() - std::strlen(is_blended));
  else
    occ_put_text2(lot, l::status, 1, without_codes(text_in(lot, l::status), is_blended).c_str());
  std::ranges::replace(all, between_lines, '\xFF');
  // Each call uses up one column from the front, so the loops below must run exactly as in
  // told_by.
  const auto put_next = [&](int column) {
    occ_put_text(lot, column, 0, get::before(all, between_columns).c_str());
    all = get::behind(all, between_columns);
  };
  for (const int column : told_columns) put_next(column);
  for (const found_list& list : lists) put_next(list.exact);
}

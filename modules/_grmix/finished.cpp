// What a finished lot is told besides its stock and cost: tests, weeds and other crops, what it was made of.
//
// A lot that holds seed already gets the mean of that and of the blend, by weight. The blend keeps with its
// line the tests that it has given, so that just those are taken back when it is changed or voided, never a
// laboratory's. What it has told of weeds goes back too, as long as nobody has told something else since.
#include <cmath>
#include <set>
#include "bookkit/bookkit.h"
#include "dataset/dataset.h"
#include "grkit/packages.h"
#include "grmix.h"
#include "tables/lot.h"
#include "tables/variety.h"

using text = process::text;

namespace {

constexpr double whole = 10000;

// Tests stand in columns, the newest on top.
using l = lot::text;
constexpr int germination_columns[] = {
    l::germination,      l::hard_seed,       l::germination_date, l::germination_total, l::germination_54,
    l::germination_55,   l::germination_56,  l::germination_57,   l::germination_58,    l::germination_59,
    l::germination_22,   l::germination_23,  l::germination_24,   l::germination_25,    l::germination_83,
    l::germination_84,   l::germination_107, l::germination_112,  l::germination_134,   l::germination_136,
    l::germination_used, l::germination_88,  l::germination_141};
constexpr int purity_columns[] = {l::purity_date, l::purity,     l::weed_seed,  l::other_crop, l::inert,
                                  l::hard_inert,  l::purity_85,  l::purity_89,  l::purity_90,  l::purity_93,
                                  l::purity_94,   l::purity_129, l::purity_130, l::purity_131, l::purity_132,
                                  l::purity_133,  l::purity_137, l::purity_used};

void insert_test(record_buffer* r, std::span<const int> columns) {
  for (const int column : columns)
    if (occ_count(r, column)) occ_insert(r, column, 1, "");
}
void remove_test(record_buffer* r, std::span<const int> columns, int line) {
  for (const int column : columns)
    if (line <= occ_count(r, column)) occ_delete(r, column, line);
}

void put_part(record_buffer* r, int column, double part) {
  const amount number = std::llround(part * whole);
  occ_put_text2(r, column, 1, number ? std::to_string(number).c_str() : "");
}

// A test that the user has marked counts before newer ones: the new one gets a mark, too.
void put_mark(record_buffer* r, int column) {
  for (int n = occ_count(r, column); n; --n)
    if (!text_in(r, column, n).empty()) return occ_put_text2(r, column, 1, ticked);
}

// What the blend has given ---------------------------------------------------------------------------------

std::string test_as_text(const record_buffer* r, std::initializer_list<int> columns, int line) {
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

void take_test_back(record_buffer* r, const std::string& given,
                    std::string (*as_text)(const record_buffer*, int), std::span<const int> columns) {
  for (int n = 1; !given.empty() && n <= occ_count(r, columns[0]); ++n)
    if (as_text(r, n) == given) return remove_test(r, columns, n);
}

void take_tests_back(record_buffer* r, const std::string& given) {
  take_test_back(r, get::before(given, '|'), germination_as_text, germination_columns);
  take_test_back(r, get::behind(given, '|'), purity_as_text, purity_columns);
}

// The blend as its record tells it -------------------------------------------------------------------------

struct stored_blend {
  int db;
  const record_buffer* sheet;
  std::vector<sheet_line> from = sheet_lines(sheet, sheet_side::from),
                          to = sheet_lines(sheet, sheet_side::to);
  double pounds = 0;  // of seed that went in

  stored_blend(int database, const record_buffer* r) : db(database), sheet(r) {
    for (const sheet_line& line : from) pounds += pounds_of(line);
  }
  double pounds_of(const sheet_line& line) const {
    const quiet_units quiet;
    const seed_goods goods = line.goods(db);
    double quantity = static_cast<double>(line.quantity) / quantity_one;
    if (!line.quantity || goods.has_class("NSD") || !to_uomf(&quantity, line.in_unit(), {"L"}, goods))
      return 0;
    return quantity;
  }
  double part(int column, int line) const {
    return static_cast<double>(number_in(sheet, column, line)) / whole;
  }
  seed_tests tests(int line) const {
    return {.purity = part(text::to_purity, line),
            .germination = part(text::to_germination, line),
            .hard = part(text::to_hard_2, line),
            .weed = part(text::to_weed, line),
            .other = part(text::to_other, line),
            .hard_inert = part(text::to_hard, line)};
  }
};

bool is_same_seed(const std::vector<sheet_line>& a, const std::vector<sheet_line>& b) {
  return std::ranges::equal(a, b, [](const sheet_line& x, const sheet_line& y) {
    return x.lot == y.lot && x.variety == y.variety && x.quantity == y.quantity && x.unit == y.unit;
  });
}

// All that a lot is told by the blend.
bool tells_the_same(const record_buffer* a, const record_buffer* b) {
  constexpr int told[] = {text::to_purity,        text::to_germination, text::to_hard_2,
                          text::to_weed,          text::to_other,       text::to_hard,
                          text::from_germination, text::from_share,     text::acres};
  return fixed_int(a, process::fixed::date) == fixed_int(b, process::fixed::date) &&
         std::ranges::all_of(told,
                             [&](int field) { return column(a, field).texts == column(b, field).texts; });
}

// Tests -----------------------------------------------------------------------------------------------------

// Seed in the lot that was never tested counts like the blend.
seed_tests mixed(const seed_tests& blend, seed_tests old, double old_share) {
  if (old.germination == 0) {
    old.germination = blend.germination;
    old.hard = blend.hard;
  }
  if (old.purity == 0) {
    const seed_tests grown = old;
    old = blend;
    old.germination = grown.germination;
    old.hard = grown.hard;
  }
  seed_tests all;
  for (double seed_tests::*test : {&seed_tests::purity, &seed_tests::germination, &seed_tests::hard,
                                   &seed_tests::weed, &seed_tests::other, &seed_tests::hard_inert})
    all.*test = blend.*test * (1 - old_share) + old.*test * old_share;
  return all;
}

std::string give_tests(record_buffer* r, const seed_tests& tests, std::uint16_t day) {
  std::string given;
  if (tests.germination != 0) {
    insert_test(r, germination_columns);
    put_part(r, l::germination, tests.germination - tests.hard);
    put_part(r, l::hard_seed, tests.hard);
    put_day_in(r, l::germination_date, 1, day);
    put_mark(r, l::germination_used);
    given = germination_as_text(r, 1);
  }
  given += "|";
  if (tests.purity != 0) {
    insert_test(r, purity_columns);
    put_part(r, l::purity, tests.purity);
    put_part(r, l::weed_seed, tests.weed);
    put_part(r, l::other_crop, tests.other);
    put_part(r, l::inert, std::max(1 - tests.purity - tests.weed - tests.other, 0.0));
    put_part(r, l::hard_inert, tests.hard_inert);
    put_day_in(r, l::purity_date, 1, day);
    put_mark(r, l::purity_used);
    given += purity_as_text(r, 1);
  }
  if (given.size() > 1 && !is_firm("TOLVANEX")) occ_put_text2(r, l::untested, 1, "");
  return given;
}

// Weeds and other crops -------------------------------------------------------------------------------------

struct found_list {
  int name, amount;
  int further[2];  // weeds have the state and its rule
};
constexpr found_list found_lists[] = {{l::weed, l::weed_amount, {l::weed_state, l::weed_limit}},
                                      {l::crop, l::crop_amount, {}},
                                      {l::found_2, l::found_2_amount, {}},
                                      {l::found_3, l::found_3_amount, {}}};

struct found_seed {
  std::string name, further[2];
  double amount;
};

void add_found(std::vector<found_seed>& all, const record_buffer* r, const found_list& list, double share) {
  for (int n = 1; n <= occ_count(r, list.name); ++n) {
    found_seed one{text_in(r, list.name, n), {}, static_cast<double>(number_in(r, list.amount, n)) * share};
    for (int k = 0; k < 2; ++k)
      if (list.further[k]) one.further[k] = text_in(r, list.further[k], n);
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
  column names, amounts, further[2];
  for (int n = 1; n <= std::ssize(all); ++n) {
    names.put(n, all[n - 1].name);
    amounts.put_number(n, std::llround(all[n - 1].amount));
    for (int k = 0; k < 2; ++k) further[k].put(n, all[n - 1].further[k]);
  }
  names.put_into(r, list.name);
  amounts.put_into(r, list.amount);
  for (int k = 0; k < 2; ++k)
    if (list.further[k]) further[k].put_into(r, list.further[k]);
}

constexpr char between_columns = '\x1e', between_lines = '\x1f', before_after = '\x1d';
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

constexpr char is_blended[] = "BLN";  // among the codes of a lot's status

// In one line of a sheet. Of the status only that one code: users change the others every day.
std::string told_by(const record_buffer* lot) {
  std::string all;
  for (const int column : told_columns) all += std::string(occ_text(lot, column, 0)) + between_columns;
  std::ranges::replace(all, '\xFF', between_lines);
  return all + (list_shares_item(occ_text(lot, l::status, 1), is_blended) ? is_blended : "");
}

bool take_told_back(record_buffer* lot, const std::string& kept) {
  if (kept.empty() || told_by(lot) != get::behind(kept, before_after)) return false;
  std::string all = get::before(kept, before_after);
  if (!all.ends_with(is_blended))
    occ_put_text2(lot, l::status, 1, without_codes(text_in(lot, l::status), is_blended).c_str());
  std::ranges::replace(all, between_lines, '\xFF');
  for (const int column : told_columns) {
    const std::size_t end = all.find(between_columns);
    occ_put_text(lot, column, 0, all.substr(0, end).c_str());
    all.erase(0, end + 1);
  }
  return true;
}

struct told_line {
  mlDMA sheet = 0;
  int line = 0;
};

// A later blend that has found the lot as this one has left it.
told_line next_told(const stored_blend& b, const record_buffer* lot, const std::string& kept) {
  for (int n = kept.empty() ? 0 : occ_count_values(lot, lot::value::history_document); n; --n) {
    const mlDMA at = occ_value(lot, lot::value::history_document, n);
    const record_ptr seen(at && at != head_of(b.sheet)->address ? rcred(b.db, at) : nullptr);
    if (!seen || !belongs_to(seen.get(), T_PROCESS)) continue;  // seed is bought into the lot, too
    const column told(seen.get(), text::to_told);
    for (int line = 1; line <= told.lines(); ++line)
      if (occ_value(seen.get(), process::value::to_lot, line) == head_of(lot)->address &&
          get::before(told[line], before_after) == get::behind(kept, before_after))
        return {at, line};
  }
  return {};
}

// It will bring back what there was before both.
bool pass_on(const stored_blend& b, const record_buffer* lot, const std::string& kept) {
  const told_line next = next_told(b, lot, kept);
  const record_ptr r = next.sheet ? lock_of(b.db, T_PROCESS, next.sheet) : nullptr;
  if (!r) return false;
  column told(r.get(), text::to_told);
  told.put(next.line,
           get::before(kept, before_after) + before_after + get::behind(told[next.line], before_after));
  told.put_into(r.get(), text::to_told);
  return rcwrt(b.db, r.get());
}

void mix_found(record_buffer* r, const stored_blend& b, double old_share) {
  for (const found_list& list : found_lists) {
    std::vector<found_seed> all;
    if (old_share > 0) add_found(all, r, list, old_share);
    for (const sheet_line& line : b.from)
      if (const double pounds = b.pounds_of(line); pounds != 0 && line.lot)
        add_found(all, read_of(b.db, T_LOT, line.lot).get(), list, (1 - old_share) * ratio(pounds, b.pounds));
    put_found(r, all, list);
  }
}

// Of what it was made --------------------------------------------------------------------------------------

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

// What lies there by the acre would become more or less by another rate.
void put_rate(record_buffer* r, const stored_blend& b, const sheet_line& line) {
  const amount acres = quantity_of(occ_text(b.sheet, text::acres, 1));
  if (!acres || is_by_area(line.unit) || is_by_area(seed_goods(r).unit())) return;
  const std::string rate = quantity_text(rounded_product(line.quantity, quantity_one, acres));
  occ_put_text2(r, l::seeding_rate, 1, (rate + " " + line.unit).c_str());
}

// Into how many pounds of a lot the blend went: several lines may fill it, in bags and in bulk.
double pounds_into(const stored_blend& b, mlDMA lot) {
  double pounds = 0;
  for (const sheet_line& line : b.to)
    if (line.lot == lot) pounds += b.pounds_of(line);
  return pounds;
}

std::string describe(record_buffer* r, const stored_blend& b, int n, bool with_weeds) {
  const sheet_line& line = b.to[n - 1];
  const seed_goods lot(r);
  const seed_tests old = tests_of(lot);
  double there = static_cast<double>(stock_of(lot)) / quantity_one;
  const double came = pounds_into(b, line.lot);
  const quiet_units quiet;
  FromLotUOMf(&there, {"L"}, lot);
  constexpr double nothing = 0.001;  // rounding of other units
  const double old_share = there - came > nothing ? (there - came) / there : 0;
  put_rate(r, b, line);
  const std::string given =
      give_tests(r, mixed(b.tests(n), old, old_share), day_in(b.sheet, process::fixed::date));
  if (with_weeds && !is_firm("TOLVANEX")) mix_found(r, b, old_share);
  put_components(r, b);
  occ_put_text2(r, l::status, 1, add_codes(text_in(r, l::status), is_blended).c_str());
  return given;
}

// Where its variety is counted by the acre, the lot counts as more or less there by another seeding rate.
bool write_lot(int db, record_ptr& lot) {
  const mlDMA address = head_of(lot.get())->address;
  return rcwrtd(db, lot) && settle_lot(db, address);
}

// What the lots have been told by the stored sheet is taken back. `told` keeps what couldn't be, and what
// `stays` when the lot was told something else since.
bool take_all_back(int db, const record_buffer* stored, column& told, bool stays) {
  if (!is_in_books(stored)) return true;
  const stored_blend b(db, stored);
  for (int n = static_cast<int>(b.to.size()); n; --n) {
    const std::string given = text_in(stored, text::to_tests, n);
    record_ptr r = b.to[n - 1].lot && !given.empty() ? lock_of(db, T_LOT, b.to[n - 1].lot) : nullptr;
    if (!r) continue;
    if (take_told_back(r.get(), told[n]) || (!stays && pass_on(b, r.get(), told[n]))) told.put(n, "");
    take_tests_back(r.get(), given);
    if (!write_lot(db, r)) return false;
  }
  return true;
}
}

// A component may be filled by the same blend: then it has tests that follow from what they are asked for.
seed_tests tests_before(const record_buffer* stored, const seed_goods& lot) {
  const std::vector<sheet_line> finished =
      sheet_lines(is_in_books(stored) ? stored : nullptr, sheet_side::to);
  const auto is_filled = [&](const sheet_line& l) { return l.lot == head_of(lot.record())->address; };
  if (!lot.is_lot() || std::ranges::none_of(finished, is_filled)) return tests_of(lot);
  const record_ptr before = read_of(stored->database, T_LOT, head_of(lot.record())->address);
  for (int n = static_cast<int>(finished.size()); n; --n)
    if (is_filled(finished[n - 1])) take_tests_back(before.get(), text_in(stored, text::to_tests, n));
  return tests_of(seed_goods(before.get()));
}

std::vector<mlDMA> blends_told_after(int db, const record_buffer* stored) {
  std::vector<mlDMA> all;
  if (!is_in_books(stored)) return all;
  const stored_blend b(db, stored);
  const column told(stored, text::to_told);
  for (int n = 1; n <= std::ssize(b.to); ++n) {
    const record_ptr lot = b.to[n - 1].lot ? read_of(db, T_LOT, b.to[n - 1].lot) : nullptr;
    if (!lot || told_by(lot.get()) == get::behind(told[n], before_after)) continue;
    if (const told_line next = next_told(b, lot.get(), told[n]); next.sheet) all.push_back(next.sheet);
  }
  return all;
}

bool forget_tests(int db, const record_buffer* stored, record_buffer* voided) {
  column told(stored, text::to_told);
  if (!take_all_back(db, stored, told, false)) return false;
  if (voided) told.put_into(voided, text::to_told);
  return true;
}

bool describe_finished(int db, const record_buffer* stored, record_buffer* now) {
  column told(stored, stored ? text::to_told : 0), given;
  const stored_blend b(db, now);
  const bool is_unchanged = stored && is_in_books(now) &&
                            is_same_seed(b.from, sheet_lines(stored, sheet_side::from)) &&
                            is_same_seed(b.to, sheet_lines(stored, sheet_side::to));
  // Later blends may have filled the lots since: they go on telling what is in them.
  if (is_unchanged && is_in_books(stored) && tells_the_same(stored, now)) {
    column(stored, text::to_tests).put_into(now, text::to_tests);
    told.put_into(now, text::to_told);
    return true;
  }
  if (!take_all_back(db, stored, told, is_unchanged)) return false;
  if (!is_in_books(now)) {
    told.put_into(now, text::to_told);
    return true;
  }
  column tells;
  std::set<mlDMA> described;
  for (int n = 1; n <= std::ssize(b.to); ++n) {
    const sheet_line& line = b.to[n - 1];
    const bool is_first = line.lot && line.quantity && described.insert(line.lot).second;
    record_ptr r = is_first ? lock_of(db, T_LOT, line.lot) : nullptr;
    if (!r) continue;
    const bool still_tells = is_unchanged && !told[n].empty();
    const std::string before = told_by(r.get());
    given.put(n, describe(r.get(), b, n, !still_tells));
    tells.put(n, still_tells ? told[n] : before + before_after + told_by(r.get()));
    if (!write_lot(db, r)) return false;
  }
  given.put_into(now, text::to_tests);
  tells.put_into(now, text::to_told);
  return true;
}

// What a finished lot is told besides its stock and cost: tests, weeds and other crops, what it was made of.
//
// A lot that holds seed already gets the mean of that and of the blend, by weight. The blend keeps with its
// line the tests that it has given, so that just those are taken back when it is changed or voided, never a
// laboratory's. What it has told of weeds goes back too, as long as nobody has told something else since.
//
// A blend that is changed or un-voided tells its lots beneath what newer tests and later blends have told
// them: the newest analysis stays the newest.
#include <cmath>
#include <functional>
#include <set>
#include "bookkit/bookkit.h"
#include "dataset/dataset.h"
#include "grkit/packages.h"
#include "grmix.h"
#include "seedstock/recosting.h"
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

void insert_test(record_buffer* r, std::span<const int> columns, int line) {
  for (const int column : columns)
    if (line <= occ_count(r, column)) occ_insert(r, column, line, "");
}
void remove_test(record_buffer* r, std::span<const int> columns, int line) {
  for (const int column : columns)
    if (line <= occ_count(r, column)) occ_delete(r, column, line);
}

void put_part(record_buffer* r, int column, int line, double part) {
  const amount number = std::llround(part * whole);
  occ_put_text2(r, column, line, number ? std::to_string(number).c_str() : "");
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

// With where they stood. A sheet keeps it in one line.
struct given_tests {
  std::string germination, purity;
  double found = -1;                          // pounds that lay in the lot before; below 0: not known
  std::string over_germination, over_purity;  // the next newer test when they were taken back, if any

  given_tests() = default;
  explicit given_tests(const std::string& kept) {
    std::vector<std::string> parts = get::split(kept, '|');
    parts.resize(5);
    germination = parts[0];
    purity = parts[1];
    if (!parts[2].empty()) found = static_cast<double>(text_to_int64(parts[2].c_str())) / quantity_one;
    over_germination = parts[3];
    over_purity = parts[4];
  }
  std::string as_text() const {
    const std::string pounds = found < 0 ? "" : std::to_string(std::llround(found * quantity_one));
    return germination + "|" + purity + "|" + pounds + "|" + over_germination + "|" + over_purity;
  }
};

using test_reader = std::string (*)(const record_buffer*, int line);

// Batches of one day give the same test.
enum class which : std::uint8_t { newest, oldest };

int line_of_test(const record_buffer* r, const std::string& test, test_reader as_text,
                 std::span<const int> columns, which wanted = which::oldest) {  // 0: none
  int found = 0;
  for (int n = test.empty() ? 0 : occ_count(r, columns[0]); n; --n)
    if (as_text(r, n) == test && (!found || wanted == which::newest)) found = n;
  return found;
}

std::string take_test_back(record_buffer* r, const std::string& given, test_reader as_text,
                           std::span<const int> columns, which wanted) {
  const int line = line_of_test(r, given, as_text, columns, wanted);
  if (!line) return "";
  remove_test(r, columns, line);
  return line > 1 ? as_text(r, line - 1) : "";
}

void take_tests_back(record_buffer* r, given_tests& given, which wanted = which::newest) {
  given.over_germination =
      take_test_back(r, given.germination, germination_as_text, germination_columns, wanted);
  given.over_purity = take_test_back(r, given.purity, purity_as_text, purity_columns, wanted);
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

// How many newer tests there are.
struct newer_tests {
  int germinations, purities;
};

void give_tests(record_buffer* r, const seed_tests& tests, std::uint16_t day, const newer_tests& newer,
                given_tests& given) {
  given.germination = given.purity = "";
  if (tests.germination != 0) {
    const int line = newer.germinations + 1;
    insert_test(r, germination_columns, line);
    put_part(r, l::germination, line, tests.germination - tests.hard);
    put_part(r, l::hard_seed, line, tests.hard);
    put_day_in(r, l::germination_date, line, day);
    if (line == 1) put_mark(r, l::germination_used);
    given.germination = germination_as_text(r, line);
  }
  if (tests.purity != 0) {
    const int line = newer.purities + 1;
    insert_test(r, purity_columns, line);
    put_part(r, l::purity, line, tests.purity);
    put_part(r, l::weed_seed, line, tests.weed);
    put_part(r, l::other_crop, line, tests.other);
    put_part(r, l::inert, line, std::max(1 - tests.purity - tests.weed - tests.other, 0.0));
    put_part(r, l::hard_inert, line, tests.hard_inert);
    put_day_in(r, l::purity_date, line, day);
    if (line == 1) put_mark(r, l::purity_used);
    given.purity = purity_as_text(r, line);
  }
  const bool is_tested = !given.germination.empty() || !given.purity.empty();
  if (is_tested && !is_firm("TOLVANEX")) occ_put_text2(r, l::untested, 1, "");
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

constexpr char between_columns = '\x1e', between_lines = '\x1f', before_after = '\x1d', stood_on = '\x1c';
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

void put_told(record_buffer* lot, std::string all) {
  if (!all.ends_with(is_blended))
    occ_put_text2(lot, l::status, 1, without_codes(text_in(lot, l::status), is_blended).c_str());
  std::ranges::replace(all, between_lines, '\xFF');
  for (const int column : told_columns) {
    const std::size_t end = all.find(between_columns);
    occ_put_text(lot, column, 0, all.substr(0, end).c_str());
    all.erase(0, end + 1);
  }
}

// A sheet keeps what its lot was told before and after. When that is taken back only the first is left, and
// the number of the blend that stood on it.
bool still_stands(const std::string& kept) { return kept.find(before_after) != kept.npos; }

struct told_line {
  mlDMA sheet = 0;
  int line = 0;
};

using sheet_filter = std::function<bool(const record_buffer*)>;

// By their days; the numbers tell which was the first of one day.
auto order_of(const record_buffer* sheet) {
  const std::string number = text_in(sheet, text::number);
  return std::tuple(day_in(sheet, process::fixed::date), number.size(), number);
}

// The first of those blends that has found the lot told so.
told_line blend_that_found(const std::string& told, int db, const record_buffer* lot, mlDMA own,
                           const sheet_filter& may_be) {
  told_line found;
  record_ptr first;
  for (int n = occ_count_values(lot, lot::value::history_document); n; --n) {
    const mlDMA at = occ_value(lot, lot::value::history_document, n);
    record_ptr seen(at && at != own ? rcred(db, at) : nullptr);
    if (!seen || !belongs_to(seen.get(), T_PROCESS) || !may_be(seen.get()) ||  // seed is bought into it, too
        (first && order_of(first.get()) < order_of(seen.get())))
      continue;
    const column all(seen.get(), text::to_told);
    int line = all.lines();
    while (line && (occ_value(seen.get(), process::value::to_lot, line) != head_of(lot)->address ||
                    !still_stands(all[line]) || get::before(all[line], before_after) != told))
      --line;
    if (!line) continue;
    found = {at, line};
    first = std::move(seen);
  }
  return found;
}

// The blend that stands on what this one tells the lot, or will tell it again. None: it is the last.
told_line next_told(const stored_blend& b, const record_buffer* lot, mlDMA own, const std::string& kept) {
  if (!still_stands(kept)) {
    const std::string number = get::behind(kept, stood_on);
    const auto has_number = [&](const record_buffer* r) { return text_in(r, text::number) == number; };
    return number.empty() ? told_line{}
                          : blend_that_found(get::before(kept, stood_on), b.db, lot, own, has_number);
  }
  const std::string after = get::behind(kept, before_after);
  const auto is_later = [&](const record_buffer* r) { return order_of(b.sheet) < order_of(r); };
  const told_line later = blend_that_found(after, b.db, lot, own, is_later);
  if (later.sheet || told_by(lot) == after) return later;
  return blend_that_found(after, b.db, lot, own, [](const record_buffer*) { return true; });
}

// It will bring that back.
bool let_find(const stored_blend& b, const told_line& next, const std::string& before) {
  const record_ptr r = lock_of(b.db, T_PROCESS, next.sheet);
  if (!r) return false;
  column told(r.get(), text::to_told);
  told.put(next.line, before + before_after + get::behind(told[next.line], before_after));
  told.put_into(r.get(), text::to_told);
  return rcwrt(b.db, r.get());
}

// What the sheet keeps then. All, when somebody else has told something since.
std::string take_told_back(const stored_blend& b, record_buffer* lot, const std::string& kept) {
  if (!still_stands(kept)) return kept;
  const std::string before = get::before(kept, before_after);
  const told_line next = next_told(b, lot, head_of(b.sheet)->address, kept);
  if (next.sheet) {
    const std::string number = text_in(read_of(b.db, T_PROCESS, next.sheet).get(), text::number);
    return let_find(b, next, before) ? before + stood_on + number : kept;
  }
  if (told_by(lot) != get::behind(kept, before_after)) return kept;
  put_told(lot, before);
  return before;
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

double pounds_found(const stored_blend& b, const record_buffer* r, amount taken_since = 0) {
  const seed_goods lot(r);
  double there = static_cast<double>(stock_of(lot) + taken_since) / quantity_one;
  const quiet_units quiet;
  FromLotUOMf(&there, {"L"}, lot);
  constexpr double nothing = 0.001;  // rounding of other units
  const double found = there - pounds_into(b, head_of(r)->address);
  return found > nothing ? found : 0;
}

// Seed that others have taken out of the lot since was there when the blend came, unless what had brought it
// doesn't stand any more. `before`: what the blend has found when it was described last.
double pounds_found_again(const stored_blend& b, const record_buffer* r, mlDMA own, double before) {
  const double now = pounds_found(b, r);
  if (before <= now) return now;
  amount taken = 0;
  for (const lot_line& l : lines_of_lot(b.db, head_of(r)->address))
    if (l.document != own && l.quantity < 0) taken -= l.quantity;
  return std::max(now, std::min(before, pounds_found(b, r, taken)));
}

void tell_seed(record_buffer* r, const stored_blend& b, int n, double old_share, bool with_weeds) {
  put_rate(r, b, b.to[n - 1]);
  if (with_weeds && !is_firm("TOLVANEX")) mix_found(r, b, old_share);
  put_components(r, b);
  occ_put_text2(r, l::status, 1, add_codes(text_in(r, l::status), is_blended).c_str());
}

// What the lot was told by a version of the blend that doesn't stand any more.
struct former_telling {
  given_tests tests;
  std::string told;
};

// False: a later blend is locked.
bool describe(record_buffer* r, const stored_blend& b, int n, mlDMA own, bool is_unchanged,
              former_telling& f) {
  const newer_tests newer{line_of_test(r, f.tests.over_germination, germination_as_text, germination_columns),
                          line_of_test(r, f.tests.over_purity, purity_as_text, purity_columns)};
  const told_line next = still_stands(f.told) ? told_line{} : next_told(b, r, own, f.told);
  const bool is_last = !newer.germinations && !newer.purities && !next.sheet;
  if (is_last || f.tests.found < 0) f.tests.found = pounds_found_again(b, r, own, f.tests.found);
  const double old_share = ratio(f.tests.found, f.tests.found + pounds_into(b, head_of(r)->address));

  const record_ptr then = read_of(b.db, T_LOT, head_of(r)->address);  // as the blend has found it
  for (int k = 0; k < newer.germinations; ++k) remove_test(then.get(), germination_columns, 1);
  for (int k = 0; k < newer.purities; ++k) remove_test(then.get(), purity_columns, 1);
  const seed_tests tests = mixed(b.tests(n), tests_of(seed_goods(then.get())), old_share);
  give_tests(r, tests, day_in(b.sheet, process::fixed::date), newer, f.tests);
  f.tests.over_germination = f.tests.over_purity = "";

  if (next.sheet) {
    const std::string before = get::before(f.told, stood_on);
    put_told(then.get(), before);
    tell_seed(then.get(), b, n, old_share, true);
    const std::string after = told_by(then.get());
    f.told = before + before_after + after;
    return let_find(b, next, after);
  }
  const bool still_tells = is_unchanged && still_stands(f.told);
  const std::string before = told_by(r);
  tell_seed(r, b, n, old_share, !still_tells);
  if (!still_tells) f.told = before + before_after + told_by(r);
  return true;
}

// Where its variety is counted by the acre, the lot counts as more or less there by another seeding rate.
bool write_lot(int db, record_ptr& lot) {
  const mlDMA address = head_of(lot.get())->address;
  return rcwrtd(db, lot) && settle_lot(db, address);
}

// What the lots have been told by the stored sheet is taken back. `told` and `given` keep where it stood.
bool take_all_back(int db, const record_buffer* stored, column& given, column& told) {
  if (!is_in_books(stored)) return true;
  const stored_blend b(db, stored);
  for (int n = static_cast<int>(b.to.size()); n; --n) {
    record_ptr r = b.to[n - 1].lot && !given[n].empty() ? lock_of(db, T_LOT, b.to[n - 1].lot) : nullptr;
    if (!r) continue;
    told.put(n, take_told_back(b, r.get(), told[n]));
    given_tests tests(given[n]);
    const bool is_last = told[n].find(stood_on) == told[n].npos;
    take_tests_back(r.get(), tests, is_last ? which::newest : which::oldest);
    given.put(n, tests.as_text());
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
    if (is_filled(finished[n - 1])) {
      given_tests given(text_in(stored, text::to_tests, n));
      take_tests_back(before.get(), given);
    }
  return tests_of(seed_goods(before.get()));
}

std::vector<mlDMA> blends_told_after(int db, const record_buffer* stored) {
  std::vector<mlDMA> all;
  if (!stored) return all;
  const stored_blend b(db, stored);
  const column told(stored, text::to_told);
  for (int n = 1; n <= std::ssize(b.to); ++n) {
    const record_ptr lot = b.to[n - 1].lot ? read_of(db, T_LOT, b.to[n - 1].lot) : nullptr;
    const told_line next = lot ? next_told(b, lot.get(), head_of(stored)->address, told[n]) : told_line{};
    if (next.sheet) all.push_back(next.sheet);
  }
  return all;
}

bool forget_tests(int db, const record_buffer* stored, record_buffer* voided) {
  column given(stored, text::to_tests), told(stored, text::to_told);
  if (!take_all_back(db, stored, given, told)) return false;
  if (!voided) return true;
  given.put_into(voided, text::to_tests);
  told.put_into(voided, text::to_told);
  return true;
}

bool describe_finished(int db, const record_buffer* stored, record_buffer* now) {
  column given(stored, stored ? text::to_tests : 0), told(stored, stored ? text::to_told : 0);
  const stored_blend b(db, now);
  const std::vector<sheet_line> former = sheet_lines(stored, sheet_side::to);
  const bool is_unchanged = stored && is_in_books(now) &&
                            is_same_seed(b.from, sheet_lines(stored, sheet_side::from)) &&
                            is_same_seed(b.to, former);
  // Later blends may have filled the lots since: they go on telling what is in them.
  const bool tells_on = is_unchanged && is_in_books(stored) && tells_the_same(stored, now);
  if (!tells_on && !take_all_back(db, stored, given, told)) return false;
  if (tells_on || !is_in_books(now)) {
    given.put_into(now, text::to_tests);
    told.put_into(now, text::to_told);
    return true;
  }
  const auto telling_of = [&](mlDMA lot) {
    for (int n = 1; n <= std::ssize(former); ++n)
      if (former[n - 1].lot == lot && !given[n].empty())
        return former_telling{given_tests(given[n]), told[n]};
    return former_telling{};
  };
  column gives, tells;
  std::set<mlDMA> described;
  for (int n = 1; n <= std::ssize(b.to); ++n) {
    const sheet_line& line = b.to[n - 1];
    const bool is_first = line.lot && line.quantity && described.insert(line.lot).second;
    record_ptr r = is_first ? lock_of(db, T_LOT, line.lot) : nullptr;
    if (!r) continue;
    former_telling f = telling_of(line.lot);
    const mlDMA own = stored ? head_of(stored)->address : 0;
    if (!describe(r.get(), b, n, own, is_unchanged, f)) return false;
    gives.put(n, f.tests.as_text());
    tells.put(n, f.told);
    if (!write_lot(db, r)) return false;
  }
  gives.put_into(now, text::to_tests);
  tells.put_into(now, text::to_told);
  return true;
}

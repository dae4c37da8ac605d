// What a finished lot is told besides its stock and cost: tests, weeds and other crops, what it was made of.
//
// A lot that holds seed already gets the mean of that and of the blend, by weight. Blends tell it in the
// order of their days. When one is filed, changed, voided or taken up again, what it and the later ones have
// told is taken back, the last first, and told anew: the newest analysis stays the newest, and follows from
// the others as if all had been right at once. So does the analysis of what was made of the lot since.
//
// Each blend keeps with its line the tests that it has given, so that just those are taken back, never a
// laboratory's, and what weeds it has found and left there. That goes back, too, as long as nobody has told
// something else since. Where somebody has typed another test over a blend's, his stands.
#include <cmath>
#include <map>
#include <set>
#include "bookkit/bookkit.h"
#include "grkit/packages.h"
#include "seedstock/recosting.h"
#include "tables/lot.h"
#include "tables/seed_entry.h"
#include "telling.h"

using text = process::text;

namespace {

bool has_same_seed(const record_buffer* a, const record_buffer* b) {
  const auto is_same = [&](sheet_side side) {
    return std::ranges::equal(
        sheet_lines(a, side), sheet_lines(b, side), [](const sheet_line& x, const sheet_line& y) {
          return x.lot == y.lot && x.variety == y.variety && x.quantity == y.quantity && x.unit == y.unit;
        });
  };
  return is_same(sheet_side::from) && is_same(sheet_side::to);
}

// Where its variety is counted by the acre, the lot counts as more or less there by another seeding rate.
bool write_lot(int db, record_ptr& lot) {
  const mlDMA address = head_of(lot.get())->address;
  return rcwrtd(db, lot) && settle_lot(db, address);
}

// The blends that have filled a lot ------------------------------------------------------------------------

// By their days; the numbers tell which was the first of one day.
using blend_order = std::tuple<std::uint16_t, std::size_t, std::string>;
blend_order order_of(const record_buffer* sheet) {
  const std::string number = text_in(sheet, text::number);
  return {day_in(sheet, process::fixed::date), number.size(), number};
}

struct blend_of_lot {
  const record_buffer* sheet;  // as it stands now; null: it doesn't fill the lot any more
  blend_order stood, stands;   // its place before and now; empty: it has none
  telling told = {};
  record_ptr other = nullptr;  // the sheet of one that isn't being filed itself, as it was read
  telling before = {};
};

std::vector<blend_of_lot> other_blends(int db, const record_buffer* lot, mlDMA own) {
  std::vector<blend_of_lot> all;
  for (int n = occ_count_values(lot, lot::value::history_document); n; --n) {
    const mlDMA at = occ_value(lot, lot::value::history_document, n);
    record_ptr r(at && at != own ? rcred(db, at) : nullptr);
    if (!belongs_to(r.get(), T_PROCESS) || !line_telling(r.get(), head_of(lot)->address)) continue;
    const blend_order order = order_of(r.get());
    all.push_back({.sheet = r.get(), .stood = order, .stands = order, .other = std::move(r)});
  }
  return all;
}

}

record_ptr lot_found_by(const record_buffer* sheet, mlDMA lot) {
  record_ptr found = read_of(sheet->database, T_LOT, lot);
  const bool was_blended = found && list_shares_item(occ_text(found.get(), lot::text::status, 1), is_blended);
  if (!was_blended) return found;
  std::vector<blend_of_lot> since = other_blends(sheet->database, found.get(), 0);
  std::erase_if(since, [&](const blend_of_lot& b) { return b.stands < order_of(sheet); });
  std::ranges::sort(since, std::greater(), &blend_of_lot::stands);
  for (blend_of_lot& b : since) {
    b.told = telling_in(b.sheet, lot);
    take_back(found.get(), b.told);
  }
  return found;
}

namespace {

// How much seed lay in the lot when a blend came: what there is without all that has moved since. On one day
// seed came first, then the blends, and then it left or was counted, but for what had happened when the blend
// was filed.
struct lot_past {
  int db;
  const record_buffer* lot;
  mlDMA own;  // the blend that is being filed: others know its last version
  const record_buffer* now;
  std::map<mlDMA, blend_order> blends = {};
  std::optional<std::vector<lot_line>> lines = {};

  bool is_after(const blend_order& order, const lot_line& l) const {
    if (const auto blend = blends.find(l.document); blend != blends.end()) return order < blend->second;
    const std::uint16_t day = std::get<0>(order);
    return l.day > day || (l.day == day && (l.quantity < 0 || l.kind == cost_of::entry));
  }
  // What had left on the blend's day already when that was filed first.
  amount left_before(const record_buffer* sheet, const std::vector<lot_line>& of_day, bool is_new) const {
    std::set<mlDMA> since;
    if (!is_new && !of_day.empty()) {
      const record_ptr stored = read_of(db, T_PROCESS, sheet == now ? own : head_of(sheet)->address),
                       entry = read_of(db, T_JN, occ_value(stored.get(), process::value::entry, 1));
      since = journals_since(db, occ_value(entry.get(), seed_entry::value::journal, 1));
    }
    amount left = 0;
    for (const lot_line& l : of_day)
      if (is_new || (l.journal && !since.contains(l.journal))) left -= l.quantity;
    return left;
  }
  double share_found(const record_buffer* sheet, bool is_new) {
    const mlDMA address = head_of(lot)->address;
    const double came = pounds_into({db, sheet}, address);
    const auto found = [&](amount moved_since) {
      const quiet_units quiet;
      double there = static_cast<double>(stock_of(seed_goods(lot)) - moved_since) / quantity_one;
      FromLotUOMf(&there, {"L"}, seed_goods(lot));
      constexpr double nothing = 0.001;  // rounding of other units
      return there - came > nothing ? there - came : 0;
    };
    if (!own && occ_count_values(lot, lot::value::history_document) < 2 && found(0) == 0)
      return 0;  // a new lot has no past
    if (!lines) lines = lines_of_lot(db, address);
    const blend_order order = order_of(sheet);
    amount since = sheet != now && now && order < order_of(now) ? stock_moved_by(now, address) : 0;
    std::vector<lot_line> of_day;
    for (const lot_line& l : *lines)
      if (l.document != own && (sheet == now || l.document != head_of(sheet)->address) &&
          is_after(order, l)) {
        since += l.quantity;
        if (l.day == std::get<0>(order) && !blends.contains(l.document)) of_day.push_back(l);
      }
    since += left_before(sheet, of_day, is_new);
    const double pounds = found(since);
    return ratio(pounds, pounds + came);
  }
};

// Tests that blends have given a lot, and give it now in their place.
struct changed_tests {
  blend_order blend;
  given_tests before, now;

  bool is_changed() const { return before.germination != now.germination || before.purity != now.purity; }
};
struct lot_changes {
  std::vector<changed_tests> tests = {};  // by the blends' order
  // Of weeds or components the lot tells something else, from this blend on.
  std::optional<blend_order> found_since = {};
};

// Later blends may be many, so each is locked only while it is written.
bool keep_telling(int db, const blend_of_lot& b, mlDMA lot) {
  record_ptr sheet = lock_of(db, T_PROCESS, head_of(b.sheet)->address);
  if (!sheet) return false;
  const int line = line_telling(sheet.get(), lot);
  column given(sheet.get(), text::to_tests), told(sheet.get(), text::to_told);
  given.put(line, b.told.tests.as_text());
  told.put(line, b.told.told);
  given.put_into(sheet.get(), text::to_tests);
  told.put_into(sheet.get(), text::to_told);
  return rcwrtd(db, sheet);
}

// What the blends before that one have told stays.
std::vector<changed_tests> told_before(std::vector<blend_of_lot>& blends, const blend_order& first,
                                       mlDMA lot) {
  std::ranges::sort(blends, {}, &blend_of_lot::stands);
  std::vector<changed_tests> all;
  for (const blend_of_lot& b : blends) {
    if (b.stands >= first) break;
    const given_tests given = telling_in(b.sheet, lot).tests;
    all.push_back({b.stands, given, given});
  }
  return all;
}

given_tests newest_of(const std::vector<changed_tests>& told) {
  given_tests newest;
  for (const changed_tests& t : told) {
    if (!t.now.germination.empty()) newest.germination = t.now.germination;
    if (!t.now.purity.empty()) newest.purity = t.now.purity;
  }
  return newest;
}

// The lot is told anew by the blend, and by those after it. `was` and `is`: the versions that stand in the
// books. False: a later blend is locked.
bool tell_lot(int db, mlDMA address, mlDMA own, const record_buffer* was, const record_buffer* is,
              telling& told, bool is_unchanged, lot_changes& changes) {
  const bool is_new = is && !was && told.tests.as_text() == given_tests().as_text();
  record_ptr r = lock_of(db, T_LOT, address);
  if (!r) return true;
  const record_buffer* const filed = is;
  const blend_order own_place = was && is ? std::min(order_of(was), order_of(is)) : order_of(is ? is : was);
  if (!first_line_into(was, address)) was = nullptr;
  if (!first_line_into(is, address)) is = nullptr;
  const bool only_takes = !was && !is;
  std::vector<blend_of_lot> all = other_blends(db, r.get(), own);
  lot_past past{db, r.get(), own, filed};
  for (const blend_of_lot& b : all) past.blends[head_of(b.sheet)->address] = b.stands;
  const blend_order stood = was ? order_of(was) : blend_order{}, stands = is ? order_of(is) : blend_order{},
                    first = only_takes ? own_place
                            : !was     ? stands
                            : !is      ? stood
                                       : std::min(stood, stands);
  changes.tests = told_before(all, first, address);
  const given_tests by_older_blend = newest_of(changes.tests);
  std::erase_if(all, [&](const blend_of_lot& b) { return b.stands < first; });
  if (only_takes && all.empty()) return true;
  for (blend_of_lot& b : all) b.told = telling_in(b.sheet, address);
  const bool is_alone = all.empty();
  all.push_back({.sheet = is, .stood = stood, .stands = stands, .told = told});

  std::ranges::sort(all, std::greater(), &blend_of_lot::stood);
  for (blend_of_lot& b : all) {
    b.before = b.told;
    if (b.other || was)
      take_back(r.get(), b.told);
    else
      find_place_again(r.get(), b.told.tests, by_older_blend);
  }
  std::ranges::sort(all, {}, &blend_of_lot::stands);
  for (blend_of_lot& b : all) {
    if (b.sheet)
      tell(r.get(), {db, b.sheet}, first_line_into(b.sheet, address),
           past.share_found(b.sheet, is_new && !b.other), b.told, !b.other && !is_unchanged && is_alone);
    // Blends that took seed while it was voided know no test of it, those before still what it told then.
    if (b.sheet && !b.other && !was) changes.tests.push_back({b.stands, given_tests(), b.told.tests});
    changes.tests.push_back({b.stands, b.before.tests, b.sheet ? b.told.tests : given_tests()});
    if (b.told.told != b.before.told && !changes.found_since)
      changes.found_since = b.sheet ? b.stands : first;
    if (!b.other) told = b.told;
    if (b.other && !keep_telling(db, b, address)) return false;
  }
  return write_lot(db, r);
}

// What was made of the lots --------------------------------------------------------------------------------

seed_tests blended_tests(const stored_blend& b) {
  std::vector<blend_part> parts;
  int n = 0;
  for (const sheet_line& line : b.from) {
    ++n;
    blend_part& p = parts.emplace_back(blend_part{.quantity = b.pounds_of(line)});
    if (p.quantity == 0) continue;
    p.tests = tests_before(b.sheet, line.goods(b.db));
    p.tests.put_purity(b.part(text::from_purity, n));
    p.tests.germination = b.part(text::from_germination, n);
    p.tests.hard = b.part(text::from_hard, n);
  }
  return blended(parts).tests;
}

bool is_blend(const record_buffer* sheet) { return list_shares_item(occ_text(sheet, text::types, 1), "0,B"); }

// Whose seed lies in a lot out of which a sheet has taken some.
enum class seed_of_lot {
  any,
  blended,  // all that ever came was blended
};

// Components that had a test of the lot get that of the last blend before theirs. So do those that had none,
// when their blend was still planned, or was typed before the one that has filled the lot. False: there are
// none, as on processing sheets.
bool take_new_tests(record_buffer* sheet, mlDMA lot, const std::vector<changed_tests>& changes,
                    seed_of_lot has = seed_of_lot::any) {
  if (!is_blend(sheet)) return false;
  const auto [day, length, number] = order_of(sheet);
  const auto is_before = [&](const changed_tests& c) {  // typed, whatever the dates say
    const auto& [its_day, its_length, its_number] = c.blend;
    return std::tie(its_length, its_number) < std::tie(length, number);
  };
  bool has_changed = false;
  const auto replace = [&](int line, std::span<const int> columns, std::string given_tests::*test,
                           auto figures) {
    const auto is_its = [&](const changed_tests& c) {
      const auto before = figures(c.before.*test);
      for (std::size_t k = 0; k < columns.size(); ++k)
        if (number_in(sheet, columns[k], line) != before[k]) return false;
      return !(c.before.*test).empty() || has == seed_of_lot::blended;
    };
    const auto newest = changes.rbegin(), end = changes.rend();
    const auto own = std::find_if(newest, end, is_its);
    if (own == end) return;
    auto c = std::find_if(newest, end, [&](auto& o) { return is_before(o) && !(o.now.*test).empty(); });
    if (c == end) c = own;
    if ((c->now.*test).empty() && has != seed_of_lot::blended) return;
    const auto now = figures(c->now.*test);
    for (std::size_t k = 0; k < columns.size(); ++k) {
      has_changed |= number_in(sheet, columns[k], line) != now[k];
      put_number_in(sheet, columns[k], line, now[k]);
    }
  };
  constexpr int germination[] = {text::from_germination, text::from_hard}, purity[] = {text::from_purity};
  for (int n = occ_count_values(sheet, process::value::from_lot); n; --n) {
    if (occ_value(sheet, process::value::from_lot, n) != lot) continue;
    replace(n, germination, &given_tests::germination, [](const std::string& test) {
      const amount hard = figure_in(test, 2);
      return std::array{figure_in(test, 1) + hard, hard};
    });
    replace(n, purity, &given_tests::purity,
            [](const std::string& test) { return std::array{figure_in(test, 1)}; });
  }
  return has_changed;
}

// What somebody has told of the finished seed stays.
void test_finished(record_buffer* sheet, const seed_tests& before, const seed_tests& now) {
  const auto was_found = [&](int column, int n, double test) {
    return std::abs(number_in(sheet, column, n) - std::llround(test * double{quantity_one})) <= 1;
  };
  for (int n = occ_count_values(sheet, process::value::to_variety); n; --n) {
    if (was_found(text::to_germination, n, before.germination)) {
      put_part(sheet, text::to_germination, n, now.germination);
      put_part(sheet, text::to_hard_2, n, now.hard);
    }
    if (!was_found(text::to_purity, n, before.purity)) continue;
    put_part(sheet, text::to_purity, n, now.purity);
    put_part(sheet, text::to_weed, n, now.weed);
    put_part(sheet, text::to_other, n, now.other);
    put_part(sheet, text::to_inert, n, now.inert);
    put_part(sheet, text::to_hard, n, now.hard_inert);
  }
}

// Those that have taken seed out of the lot. Voided ones may be taken up again.
std::set<mlDMA> sheets_with(int db, mlDMA lot, const std::vector<lot_line>& lines) {
  std::set<mlDMA> sheets = voided_sheets_with(db, lot);
  for (const lot_line& l : lines)
    if (l.kind == cost_of::sheet) sheets.insert(l.document);
  return sheets;
}

seed_of_lot seed_in(int db, const std::vector<lot_line>& lines) {
  const bool all_came_blended = std::ranges::all_of(lines, [&](const lot_line& l) {
    return l.quantity <= 0 ||
           (l.kind == cost_of::sheet_made && is_blend(read_of(db, T_PROCESS, l.document).get()));
  });
  return all_came_blended ? seed_of_lot::blended : seed_of_lot::any;
}

// Lots of which more or less went in, or on another day. What was blended into them has found other seed
// there.
std::set<mlDMA> components_changed(const record_buffer* was, const record_buffer* is) {
  const bool has_other_day =
      was && is && day_in(was, process::fixed::date) != day_in(is, process::fixed::date);
  std::map<mlDMA, amount> taken;
  for (const auto& [sheet, sign] : {std::pair{was, -1}, {is, 1}})
    for (const sheet_line& line : sheet_lines(sheet, sheet_side::from))
      if (line.lot) taken[line.lot] += sign * stored_move(0, line.lot, line.moved).quantity;
  std::set<mlDMA> lots;
  for (const auto& [lot, quantity] : taken)
    if (quantity || has_other_day) lots.insert(lot);
  return lots;
}

// `under_way`: blends that are being told anew, each because of the one before
bool tell_all(int db, const record_buffer* stored, const record_buffer* now, record_buffer* keeps,
              std::set<mlDMA>& under_way);

bool is_blend_after(const blend_order& blend, const record_buffer* sheet) {
  return is_blend(sheet) && blend < order_of(sheet);
}

bool pass_on(int db, mlDMA lot, const lot_changes& changes, std::set<mlDMA>& under_way) {
  if (!changes.found_since && std::ranges::none_of(changes.tests, &changed_tests::is_changed)) return true;
  const std::vector<lot_line> lines = lines_of_lot(db, lot);
  const std::set<mlDMA> sheets = sheets_with(db, lot, lines);
  const seed_of_lot has = sheets.empty() ? seed_of_lot::any : seed_in(db, lines);
  for (const mlDMA sheet : sheets) {
    const record_ptr before = under_way.contains(sheet) ? nullptr : read_of(db, T_PROCESS, sheet);
    if (!before) continue;
    const bool finds_other = changes.found_since && is_blend_after(*changes.found_since, before.get());
    if (!finds_other && !take_new_tests(read_of(db, T_PROCESS, sheet).get(), lot, changes.tests, has))
      continue;
    record_ptr now = lock_of(db, T_PROCESS, sheet);
    if (!now) return false;
    if (take_new_tests(now.get(), lot, changes.tests, has))
      test_finished(now.get(), blended_tests({db, before.get()}), blended_tests({db, now.get()}));
    if (!tell_all(db, before.get(), now.get(), now.get(), under_way) || !rcwrtd(db, now)) return false;
  }
  return true;
}

// All lots that the blend fills, or has filled. `keeps`: the record that remembers what they were told.
bool tell_all(int db, const record_buffer* stored, const record_buffer* now, record_buffer* keeps,
              std::set<mlDMA>& under_way) {
  const record_buffer *const was = is_in_books(stored) ? stored : nullptr, *const is = is_in_books(now)
                                                                                           ? now
                                                                                           : nullptr;
  const bool is_unchanged = stored && is && has_same_seed(stored, is);
  column given(stored, stored ? text::to_tests : 0), told(stored, stored ? text::to_told : 0);
  std::map<mlDMA, lot_changes> changes;
  const mlDMA own = stored ? head_of(stored)->address : 0;
  std::set<mlDMA> lots;
  for (const record_buffer* r : {was, is})
    for (const sheet_line& line : sheet_lines(r, sheet_side::to))
      if (line.lot && line.quantity) lots.insert(line.lot);
  lots.merge(components_changed(was, is));
  if (was || is) given = told = {};
  for (const mlDMA lot : lots) {
    telling t = telling_in(stored, lot);
    if (!tell_lot(db, lot, own, was, is, t, is_unchanged, changes[lot])) return false;
    const int line = first_line_into(keeps, lot);
    if (!line) continue;
    given.put(line, t.tests.as_text());
    told.put(line, t.told);
  }
  if (keeps) given.put_into(keeps, text::to_tests);
  if (keeps) told.put_into(keeps, text::to_told);
  const bool is_first = under_way.insert(own).second;
  const bool done =
      std::ranges::all_of(changes, [&](const auto& c) { return pass_on(db, c.first, c.second, under_way); });
  if (is_first) under_way.erase(own);
  return done;
}
}

// A component may have been blended since, or by the same blend: then it has tests that follow from what they
// are asked for.
seed_tests tests_before(const record_buffer* stored, const seed_goods& lot) {
  const record_ptr found =
      lot.is_lot() && stored ? lot_found_by(stored, head_of(lot.record())->address) : nullptr;
  return found ? tests_of(seed_goods(found.get())) : tests_of(lot);
}

// Also those that stand on a blend that stands on it.
std::vector<mlDMA> blends_told_after(int db, const record_buffer* stored) {
  std::vector<mlDMA> all;
  std::map<mlDMA, blend_order> seen;  // lots, each with the first of the blends
  const mlDMA own = stored ? head_of(stored)->address : 0;
  const auto add = [&](mlDMA sheet) {
    if (sheet != own && !std::ranges::count(all, sheet)) all.push_back(sheet);
  };
  const auto add_after = [&](const record_buffer* sheet, mlDMA address) {
    const blend_order first = order_of(sheet);
    const auto [lot_seen, is_new] = seen.try_emplace(address, first);
    if (!is_new && lot_seen->second <= first) return;
    lot_seen->second = first;
    given_tests others;  // than any
    others.germination = others.purity = ";-1;-1;";
    std::vector<changed_tests> changes{{first, telling_in(sheet, address).tests, others}};
    const record_ptr lot = read_of(db, T_LOT, address);
    for (const blend_of_lot& b : lot ? other_blends(db, lot.get(), own) : std::vector<blend_of_lot>()) {
      if (b.stands <= first) continue;
      add(head_of(b.sheet)->address);
      changes.push_back({b.stands, telling_in(b.sheet, address).tests, others});
    }
    for (const mlDMA at : sheets_with(db, address, lines_of_lot(db, address))) {
      const record_ptr r = read_of(db, T_PROCESS, at);
      if (is_blend_after(first, r.get()) || take_new_tests(r.get(), address, changes)) add(at);
    }
  };
  const auto add_after_all = [&](const record_buffer* sheet) {
    for (const sheet_line& line : sheet_lines(sheet, sheet_side::to))
      if (line_telling(sheet, line.lot)) add_after(sheet, line.lot);
  };
  add_after_all(stored);
  for (std::size_t n = 0; n < all.size(); ++n)
    if (const record_ptr r = read_of(db, T_PROCESS, all[n]); is_in_books(r.get())) add_after_all(r.get());
  return all;
}

bool forget_tests(int db, const record_buffer* stored, record_buffer* voided) {
  std::set<mlDMA> under_way;
  return tell_all(db, stored, nullptr, voided, under_way);
}

bool describe_finished(int db, const record_buffer* stored, record_buffer* now) {
  std::set<mlDMA> under_way;
  return tell_all(db, stored, now, now, under_way);
}

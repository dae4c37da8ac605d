#include "lot_counts.h"

#include "bookkit/bookkit.h"
#include "grkit/lot_moves.h"
#include "grkit/packages.h"
#include "links.h"
#include "seedstock/lot_entries.h"
#include "seedstock/recosting.h"
#include "tables/defaults.h"
#include "tables/lot.h"

namespace {

// Which of the lot's places is meant: what was left out may follow from the rest. "": the lot has none, and its
// stock lies in no particular place.
struct place_meant {
  std::string place;
  const char* unclear = nullptr;
};
place_meant place_of(const record_buffer* lot, const lot_count& c) {
  const packing typed = SeparateHowpak(norm_package(CombineHowpak(c.package, c.location)));
  const int places = occ_count(lot, lot::text::place);
  std::vector<std::string> fitting;
  for (int n = 1; n <= places; ++n) {
    const std::string place = text_in(lot, lot::text::place, n);
    const packing p = SeparateHowpak(place);
    const auto fits = [](const std::string& wanted, const std::string& own) {
      return wanted.empty() || !text_compare_nocase(wanted.c_str(), own.c_str());
    };
    if (fits(typed.package, p.package) && fits(typed.location, p.location)) fitting.push_back(place);
  }
  if (fitting.size() == 1) return {fitting[0]};
  if (fitting.size() > 1) return {"", "It lies in several places. Which one was counted?"};
  if (typed.location.empty()) return {"", places ? "Where does it lie?" : nullptr};
  const std::string package = typed.package.empty() ? own_package(lot) : typed.package;
  return {norm_package(CombineHowpak(package, typed.location))};
}

// Part of the stock may have been moved without telling where. It belongs to the lot's only place; of several to the
// one whose count it explains. Else it would stay in the books for ever, however often the lot is counted.
bool has_rest_at(const record_buffer* lot, const std::string& place, amount counted) {
  const amount rest = stock_without_place(lot), more = counted - stock_at(lot, place);
  if (!rest || place.empty()) return false;
  const int places = occ_count(lot, lot::text::place);
  const bool is_only_place = !places || (places == 1 && same_package(text_in(lot, lot::text::place), place));
  return is_only_place || std::abs(more - rest) < std::abs(more);
}

// Another count, also the one that told the first stock, knows better than this one when it found more or
// less.
bool is_counted_in(const std::vector<lot_line>& later, const std::string& place) {
  amount found = 0;
  for (const lot_line& l : later) {
    const bool is_there =
        place.empty() || SeparateHowpak(l.place).location.empty() || same_package(l.place, place);
    if (l.kind == cost_of::entry && is_there) found += l.quantity;
  }
  return found != 0;
}

// At what the lot cost on that day: what has come since may have been dearer.
cost_split worth_then(const seed_goods& now, amount stock, const std::vector<lot_line>& later, amount more) {
  cost_split worth = worth_of_stock(now);
  for (const lot_line& l : later)
    for (int c = 0; c < cost_category::count && !l.is_late; ++c) worth[c] -= l.cents[c];
  if (later.empty() || stock <= 0 || total(worth) <= 0) return worth_of(now, more);
  return split_like(rounded_product(total(worth), more, stock), worth);
}

amount stock_there(const record_buffer* lot, const std::string& place) {
  return place.empty() ? stock_without_place(lot) : stock_at(lot, place);
}

// The lot as it lay when that day was over.
record_ptr lot_after(int db, const std::vector<lot_line>& lines, mlDMA lot, std::uint16_t day) {
  record_ptr then(rcred(db, lot));
  for (const lot_line& l : lines)
    if (then && l.moved_on > day) take_back(then.get(), l.quantity, l.place);
  return then;
}

// What had moved there when the lot was counted, the count included. Documents of the same day aren't: they
// may have come before it or after it.
amount moved_until_count(const std::vector<lot_line>& lines, const std::string& place, std::uint16_t day) {
  amount sum = 0;
  for (const lot_line& l : lines) {
    const bool is_there =
        place.empty() ? SeparateHowpak(l.place).location.empty() : same_package(l.place, place);
    const int last = l.kind == cost_of::entry ? day : day - 1;
    if (is_there && l.moved_on <= last) sum += l.quantity;
  }
  return sum;
}

// A count has found seed whose bill was typed afterwards, or missed what had been sold. The next count finds
// the opposite. Then neither has found anything, and the seed costs what its documents say.
//
// An earlier count is only changed when documents of days before it have been typed since, or corrected
// (`late`), by no more than these have moved, and only when the later count is nearer to right with them. Any
// other loss stands on the day on which it was found.
struct wrong_find {
  const lot_line *found = nullptr, *opposite = nullptr;  // no opposite: that is the count being typed
  amount less = 0;                                       // than `found` has found
};
wrong_find found_too_much(int db, const std::vector<lot_line>& lines, const lot_count& c,
                          const lot_move& more) {
  const auto both = [](amount a, amount b) {
    if (!a || !b || (a > 0) != (b > 0)) return amount{0};
    return std::abs(a) < std::abs(b) ? a : b;
  };
  const auto is_count = [&](const lot_line& l) {
    return l.kind == cost_of::entry && l.quantity && same_package(l.place, more.place);
  };
  for (const lot_line& l : lines) {
    if (!is_count(l) || l.day > c.day) continue;
    if (l.day == c.day) {
      if (const amount less = both(l.quantity, -more.quantity)) return {&l, nullptr, less};
      continue;
    }
    const std::optional<amount> known = is_open(l.day) ? known_to_count(db, l.document) : std::nullopt;
    if (!known) continue;
    const amount late = moved_until_count(lines, more.place, l.day) - *known;
    const auto explained = [&](amount found) {
      return std::abs(found + late) < std::abs(found) ? both(both(l.quantity, late), -found) : 0;
    };
    if (const amount less = explained(more.quantity)) return {&l, nullptr, less};
    for (const lot_line& later : lines)
      if (const amount less = is_count(later) && later.day > l.day ? explained(later.quantity) : 0)
        return {&l, &later, less};
  }
  return {};
}

// Counts of the same day, too, know by now what this one does.
bool renew_known(int db, const std::vector<lot_line>& lines, const lot_count& c, const std::string& place,
                 amount known) {
  return std::ranges::all_of(lines, [&](const lot_line& l) {
    const bool is_same = l.kind == cost_of::entry && l.day == c.day && same_package(l.place, place);
    const std::optional<amount> before = is_same ? known_to_count(db, l.document) : std::nullopt;
    return !before || *before == known || put_known_to_count(db, l.document, known);
  });
}

// What was counted at the year's end may be typed in January, when some of it has been sold, or all. So it is
// held against the lot as it lay when that day was over.
bool post(int db, const lot_count& c, lot_count_result& result) {
  const record_ptr r(rcredl(db, c.lot));
  const std::vector<lot_line> lines = lines_of_lot(db, c.lot);
  const record_ptr then = lot_after(db, lines, c.lot, c.day);
  if (!r || !then) return false;
  std::vector<lot_line> later = lines;
  std::erase_if(later, [&](const lot_line& l) { return l.moved_on <= c.day; });

  const auto [place, unclear] = place_of(then.get(), c);
  if (unclear) {
    result = {refusal(unclear, "COUNTAT")};
    return false;
  }
  if (is_counted_in(later, place)) {
    result = {refusal("It was counted again after this day.", "COUNTDAY")};
    return false;
  }
  if (has_rest_at(then.get(), place, c.counted)) {
    place_rest(then.get(), place);
    place_rest(r.get(), place);
    if (!rcwrt(db, r.get())) return false;
  }
  const seed_goods lot(r.get());
  lot_move m{.variety = occ_value(r.get(), lot::value::variety, 1), .lot = c.lot};
  m.quantity = c.counted - stock_there(then.get(), place);
  m.place = place;
  result = {{c.lot}, m.quantity};
  const amount known = moved_until_count(lines, place, c.day) + m.quantity;
  if (!renew_known(db, lines, c, place, known)) return false;
  const wrong_find wrong = stock_of(lot) + m.quantity ? found_too_much(db, lines, c, m) : wrong_find{};
  if (wrong.found) {
    const auto lessen = [&](const lot_line& l, amount less) {
      return lessen_lot_entry(db, l.document, l.quantity - less);
    };
    const bool done = lessen(*wrong.found, wrong.less) &&
                      (!wrong.opposite || lessen(*wrong.opposite, -wrong.less)) && post(db, c, result);
    result.more = m.quantity;
    return done;
  }
  if (!m.quantity) return true;
  m.cents = worth_then(lot, stock_of(seed_goods(then.get())), later, m.quantity);

  const record_ptr defaults(rcone(db, defaults::record));
  const mlDMA offset =
      occ_value(defaults.get(), defaults::value::accounts, defaults::accounts::balance_offset);
  return post_lot_entry(
      db, {.kind = entry_of::count, .day = c.day, .moved = m, .against = {offset}, .known = known});
}

}

lot_count_result count_lot(int db, const lot_count& c) {
  if (!c.day) return {refusal("This is no date.", "COUNTDAY")};
  std::uint16_t last;
  if (c.day < current_period(&last) || (last && c.day > last))
    return {refusal("This day is outside the open period.", "COUNTDAY")};
  if (c.day > today()) return {refusal("This day is still to come.", "COUNTDAY")};
  if (c.counted < 0) return {refusal("What lies there can't be less than nothing.", "COUNTED")};
  const seed_goods lot(c.lot, db);
  if (lot.has_class("NDP,OSM")) return {refusal("This variety keeps no stock.", "COUNTED")};
  const std::uint64_t numbers = chain_key(table_number(db, T_JN));
  lot_count_result result;
  if (!rcdlok(db, numbers)) return result;
  if (!all_or_nothing(db, [&] { return post(db, c, result); })) result.address = 0;
  rcdunlok(db, numbers);
  return result;
}

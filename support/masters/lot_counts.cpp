#include "lot_counts.h"

#include <algorithm>
#include <cmath>
#include "bookkit/bookkit.h"
#include "grkit/lot_moves.h"
#include "grkit/packages.h"
#include "links.h"
#include "seedstock/counted.h"
#include "seedstock/following.h"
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

// Whoever counts bags tells how many there are, and not what they weigh. Nothing: it can't be told.
std::optional<amount> in_lots_unit(const seed_goods& lot, const lot_count& c, const std::string& place) {
  if (c.unit.empty()) return c.counted;
  const std::string package = SeparateHowpak(place).package;
  double counted = static_cast<double>(c.counted) / quantity_one;
  const quiet_units quiet;
  if (!ToLotUOMf(&counted, {c.unit, package.empty() ? own_package(lot) : package}, lot)) return std::nullopt;
  return std::llround(counted * quantity_one);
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

// When the lot was counted next and found to have more or less. 0: it wasn't.
std::uint16_t next_count(const std::vector<lot_line>& later, const std::string& place) {
  const auto next = std::ranges::find_if(
      later, [&](const lot_line& l) { return l.kind == cost_of::entry && has_moved_at(l, place); });
  return next == later.end() ? 0 : next->day;
}

amount stock_there(const record_buffer* lot, const std::string& place) {
  return place.empty() ? stock_without_place(lot) : stock_at(lot, place);
}

// The lot when that day was over.
struct lot_then {
  record_ptr record;
  std::vector<lot_line> lines, later;

  lot_then(int db, mlDMA lot, std::uint16_t day) : record(rcred(db, lot)), lines(lines_of_lot(db, lot)) {
    const auto first_later =
        std::ranges::stable_partition(lines, [&](const lot_line& l) { return l.moved_on <= day; });
    later.assign(first_later.begin(), first_later.end());
    lines.erase(first_later.begin(), first_later.end());
    for (const lot_line& l : later)
      if (record) take_back(record.get(), l.quantity, l.place);
  }

  // What has come since may have been dearer.
  cost_split worth(const seed_goods& now) const {
    cost_split worth = worth_of_stock(now);
    for (const lot_line& l : later)
      for (int c = 0; c < cost_category::count && !l.is_late; ++c) worth[c] -= l.cents[c];
    return worth;
  }
  // `back`: the part that takes earlier finds back.
  cost_split worth_of_found(const seed_goods& now, amount found, const counted_seed& back) const {
    const amount stock = stock_of(seed_goods(record.get())) + back.quantity, beyond = found - back.quantity;
    cost_split left = worth(now), cents = back.cents;
    for (int c = 0; c < cost_category::count; ++c) left[c] += back.cents[c];
    const cost_split rest = stock <= 0 || total(left) <= 0
                                ? worth_of(now, beyond)
                                : split_like(rounded_product(total(left), beyond, stock), left);
    for (int c = 0; c < cost_category::count; ++c) cents[c] += rest[c];
    return cents;
  }
};

// What was found, by the days to which it belongs. A count that agrees with the books is kept, too: somebody
// may change documents that it knew. `back`: the part that takes earlier finds back.
std::map<std::uint16_t, lot_move> by_day(const std::vector<lot_line>& lines, const lot_move& found,
                                         std::uint16_t day, const counted_seed& back) {
  std::map<std::uint16_t, lot_move> parts;
  lot_move rest = found;
  counted_seed late = back.quantity ? back : counted_seed{found.quantity, found.cents};
  for (const auto& [earlier, quantity] : found_late(lines, found.place, day, late.quantity)) {
    lot_move& part = parts.emplace(earlier, found).first->second;
    part.quantity = quantity;
    part.cents = split_like(rounded_product(total(late.cents), quantity, late.quantity), late.cents);
    late.quantity -= quantity;
    rest.quantity -= quantity;
    for (int c = 0; c < cost_category::count; ++c) {
      late.cents[c] -= part.cents[c];
      rest.cents[c] -= part.cents[c];
    }
  }
  if (rest.quantity || parts.empty()) parts.emplace(day, rest);
  return parts;
}

// The next count of that place had found as much more, or less: it goes back then.
bool post_found(int db, const lot_count& c, const lot_then& then, const counted_seed& back, lot_move found) {
  const record_ptr defaults(rcone(db, defaults::record));
  const mlDMA offset =
      occ_value(defaults.get(), defaults::value::accounts, defaults::accounts::balance_offset);
  const bool whole_day = c.day < today();
  const known_to_count known{moved_until_count(then.lines, found.place, c.day, whole_day) + found.quantity,
                             whole_day};
  const auto post_on = [&](std::uint16_t day, const lot_move& part) {
    return post_lot_entry(db, {.kind = entry_of::count,
                               .day = day,
                               .moved = part,
                               .against = {offset},
                               .known = day == c.day ? std::optional(known) : std::nullopt});
  };
  for (const auto& [day, part] : by_day(then.lines, found, c.day, back))
    if (!post_on(day, part)) return false;
  if (!found.quantity) return true;
  const std::uint16_t next = next_count(then.later, found.place);
  if (!next) return clear_empty_lot(db, c.lot, c.day);
  found.quantity = -found.quantity;
  for (amount& cents : found.cents) cents = -cents;
  return post_on(next, found);
}

bool is_worth_its_documents(int db, mlDMA lot) {
  const seed_goods goods(lot, db);
  return !stock_of(goods) || worth_when_followed(db, lot) == total(worth_of_stock(goods));
}

// What was counted at the year's end may be typed in January, when some of it has been sold, or all. So it is
// held against the lot as it lay when that day was over. Where the lot was counted again since, that tells
// what lies there now: the next count had found so much more, or less.
bool post(int db, const lot_count& c, lot_count_result& result) {
  const record_ptr r(rcredl(db, c.lot));
  const lot_then then(db, c.lot, c.day);
  if (!r || !then.record) return false;
  const auto [place, unclear] = place_of(then.record.get(), c);
  if (unclear) {
    result = {refusal(unclear, "COUNTAT")};
    return false;
  }
  const std::optional<amount> counted = in_lots_unit(seed_goods(r.get()), c, place);
  if (!counted) {
    result = {refusal("How much seed that is can't be told.", "COUNTUNIT")};
    return false;
  }
  if (has_rest_at(then.record.get(), place, *counted)) {
    place_rest(then.record.get(), place);
    place_rest(r.get(), place);
    if (!rcwrt(db, r.get())) return false;
  }
  lot_move m{.variety = occ_value(r.get(), lot::value::variety, 1), .lot = c.lot};
  m.quantity = *counted - stock_there(then.record.get(), place);
  m.place = place;
  result = {{c.lot}, m.quantity};
  if (!m.quantity && then.lines.empty()) return true;
  const counted_seed back = counted_so_far(then.lines).take_back(m.quantity);
  m.cents = then.worth_of_found(seed_goods(r.get()), m.quantity, back);
  const bool was_right = back.quantity && is_worth_its_documents(db, c.lot);
  if (!post_found(db, c, then, back, m)) return false;
  if (!m.quantity || !was_right || is_worth_its_documents(db, c.lot)) return true;
  const std::vector<followed_line> lines = lines_that_follow(db, c.lot);
  result.found_at_former_cost = !may_follow_now(db, lines);
  return result.found_at_former_cost || correct_followers(db, c.lot, lines);
}

}

lot_count_result count_lot(int db, const lot_count& c) {
  if (!c.day) return {refusal("This is no date.", "COUNTDAY")};
  std::uint16_t last;
  if (c.day < current_period(&last) || (last && c.day > last))
    return {refusal("This day is outside the open period.", "COUNTDAY")};
  if (c.day > today()) return {refusal("This day is still to come.", "COUNTDAY")};
  if (c.counted < 0) return {refusal("What lies there can't be less than nothing.", "COUNTED")};
  if (!c.unit.empty() && !names_unit(c.unit)) return {refusal("There is no such unit.", "COUNTUNIT")};
  const seed_goods lot(c.lot, db);
  if (lot.has_class("NDP,OSM")) return {refusal("This variety keeps no stock.", "COUNTED")};
  const std::uint64_t numbers = chain_key(table_number(db, T_JN));
  lot_count_result result;
  if (!rcdlok(db, numbers)) return result;
  if (!all_or_nothing(db, [&] { return post(db, c, result); })) result.address = 0;
  rcdunlok(db, numbers);
  return result;
}

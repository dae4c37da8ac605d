#include "following.h"

#include <cmath>
#include <deque>
#include <map>
#include <utility>
#include "grkit/packages.h"
#include "lot_entries.h"
#include "slotio/items.h"
#include "slotio/slotio.h"
#include "tables/lot.h"
#include "tables/process.h"
#include "tables/seed_entry.h"
#include "tables/tj.h"

namespace {

record_ptr read(int db, mlDMA address) { return record_ptr(address ? rcred(db, address) : nullptr); }

struct sheet_place {
  int variety, lot, quantity, unit, package, moved;
};
constexpr sheet_place of_from{process::value::from_variety, process::value::from_lot,
                              process::text::from_quantity, process::text::from_unit,
                              process::text::from_package,  process::text::from_moved},
    of_to{process::value::to_variety, process::value::to_lot,    process::text::to_quantity,
          process::text::to_unit,     process::text::to_package, process::text::to_moved};

// A line of a sheet, with the cents that it takes or brings.
struct sheet_part {
  lot_line line;
  mlDMA lot = 0;
  amount cents = 0;
  double pounds = 0;
  bool is_told = false;  // somebody has told what it costs

  double cost_of_pound() const { return pounds != 0 ? static_cast<double>(cents) / pounds : 0; }
};

struct follower {
  int db;
  std::map<std::pair<mlDMA, int>, followed_line> changed = {};
  std::map<mlDMA, std::vector<lot_line>> known = {};
  std::map<mlDMA, int> settled = {};
  std::deque<mlDMA> waiting = {};

  void run(mlDMA lot);
  amount worth_of(const lot_line& l) const {
    const auto at = changed.find({l.document, l.line});
    return at == changed.end() ? l.worth : at->second.worth;
  }
  bool put(const lot_line&, amount worth);
  const std::vector<lot_line>& lines_of(mlDMA lot);
  void settle(mlDMA lot);
  void take(const lot_line&, amount cents);
  std::vector<sheet_part> parts_of(const record_buffer* sheet, bool from, const lot_line& like) const;
  void pass_on(const lot_line&, amount before);
};

// Goods that go back to the vendor are worth what he gives for them.
bool follows(const lot_line& l) { return l.quantity < 0 && l.kind != cost_of::purchase; }

bool follower::put(const lot_line& l, amount worth) {
  if (!may_change_worth(db, l)) return false;
  if (worth == l.worth)
    changed.erase({l.document, l.line});
  else
    changed.insert_or_assign({l.document, l.line}, followed_line{l, worth});
  return true;
}

// What a sheet puts back into the lot that it takes from comes after that.
const std::vector<lot_line>& follower::lines_of(mlDMA lot) {
  const auto [at, is_new] = known.try_emplace(lot);
  if (!is_new) return at->second;
  std::vector<lot_line> all = lines_of_lot(db, lot);
  const auto rank = [&](const lot_line& l) {
    const bool returns =
        l.quantity > 0 && l.kind == cost_of::sheet_made && std::ranges::any_of(all, [&](const lot_line& o) {
          return o.document == l.document && o.quantity < 0;
        });
    return std::pair(l.day, returns ? 2 : l.quantity < 0 ? 1 : 0);
  };
  std::vector<std::pair<std::pair<std::uint16_t, int>, lot_line>> ranked;
  for (const lot_line& l : all) ranked.emplace_back(rank(l), l);
  std::ranges::stable_sort(ranked, {}, [](const auto& r) { return r.first; });
  for (const auto& [rank_of_line, l] : ranked) at->second.push_back(l);
  return at->second;
}

void follower::take(const lot_line& l, amount cents) {
  const amount before = -worth_of(l);
  if (cents != before && put(l, -cents) && l.kind == cost_of::sheet) pass_on(l, before);
}

void follower::settle(mlDMA lot) {
  const std::vector<lot_line> lines = lines_of(lot);
  amount quantity = 0, worth = 0, came = 0, brought = 0;
  amount late = unexplained(lines);  // the sales that follow explain it: it is no part of what came
  bool is_short = false;             // seed was taken before it came
  const lot_line* last = nullptr;
  for (const lot_line& l : lines) {
    quantity += l.quantity;
    is_short |= quantity < 0;
    if (follows(l)) {
      last = &l;
    } else {
      came += l.quantity;
      brought += worth_of(l);
    }
  }
  brought -= late;
  const bool is_empty = quantity == 0;
  if (!last || came <= 0 || brought < 0) return;
  amount left = brought;
  quantity = 0;
  for (const lot_line& l : lines) {
    quantity += l.quantity;
    if (!follows(l)) {
      worth += worth_of(l) - (l.is_late ? std::exchange(late, 0) : 0);
      continue;
    }
    const amount there = quantity - l.quantity, now = -worth_of(l);
    amount due = is_short        ? rounded_product(brought, -l.quantity, came)
                 : quantity == 0 ? worth
                                 : rounded_product(worth, -l.quantity, there);
    const bool takes_rest = is_empty && &l == last;
    if (takes_rest) due = left;
    if (!takes_rest && std::abs(due - now) <= rounding_of_cost(l.quantity)) due = now;
    take(l, due);
    worth += worth_of(l);
    left += worth_of(l);
  }
}

std::vector<sheet_part> follower::parts_of(const record_buffer* sheet, bool from,
                                           const lot_line& like) const {
  const sheet_place& at = from ? of_from : of_to;
  const auto lines = [&](const sheet_place& side) {
    return std::max(occ_count_values(sheet, side.variety), occ_count_values(sheet, side.lot));
  };
  const record_ptr entry = read(db, occ_value(sheet, process::value::entry, 1)),
                   journal = read(db, occ_value(entry.get(), seed_entry::value::journal, 1));
  std::vector<sheet_part> parts;
  for (int n = 1; n <= lines(at); ++n) {
    sheet_part& p = parts.emplace_back();
    p.lot = occ_value(sheet, at.lot, n);
    p.line = like;
    p.line.kind = from ? cost_of::sheet : cost_of::sheet_made;
    p.line.line = 2 * (n + (from ? 0 : lines(of_from))) - 1;
    const std::string moved = text_in(sheet, at.moved, n);
    const int posting = static_cast<int>(number_in(entry.get(), seed_entry::text::line_posting, p.line.line));
    const lot_move m = stored_move(0, 0, moved);
    p.line.quantity = m.quantity;
    p.line.worth = !moved.empty() ? posted_by(m)
                   : posting      ? (from ? -1 : 1) * number_in(journal.get(), tj::text::amount, posting)
                                  : 0;
    p.cents = std::abs(worth_of(p.line));
    p.is_told = !from && !text_in(sheet, process::text::to_own_cost, n).empty();
    const quiet_units quiet;
    const seed_goods goods(p.lot ? p.lot : occ_value(sheet, at.variety, n), db);
    const std::string unit = text_in(sheet, at.unit, n);
    p.pounds = std::abs(static_cast<double>(number_in(sheet, at.quantity, n))) / quantity_one;
    if (goods.has_class("NSD") ||
        !to_uomf(&p.pounds,
                 {unit.empty() ? "L" : unit, SeparateHowpak(text_in(sheet, at.package, n)).package}, {"L"},
                 goods))
      p.pounds = 0;
  }
  return parts;
}

// What came out of the sheet costs more or less by what went in.
void follower::pass_on(const lot_line& changed_line, amount before) {
  const record_ptr sheet = read(db, changed_line.document);
  if (!sheet) return;
  const std::vector<sheet_part> from = parts_of(sheet.get(), true, changed_line);
  std::vector<sheet_part> to = parts_of(sheet.get(), false, changed_line);
  amount taken = 0, given = 0, told = 0, rounding = 0;
  double pound_before = 0, pound_now = 0;
  for (const sheet_part& p : from) {
    taken += p.cents;
    rounding += rounding_of_cost(p.line.quantity);
    if (p.line.line != changed_line.line || p.pounds == 0) continue;
    pound_before = static_cast<double>(before) / p.pounds;
    pound_now = p.cost_of_pound();
  }
  for (const sheet_part& p : to) {
    given += p.cents;
    told += p.is_told ? p.cents : 0;
    rounding += rounding_of_cost(p.line.quantity);
  }
  const amount taken_before = taken + before + worth_of(changed_line);
  const bool is_all = given > told && std::abs(taken_before - given) <= rounding;
  const auto gets = [&](const sheet_part& p) -> amount {
    if (is_all) return p.is_told ? p.cents : rounded_product(taken - told, p.cents, given - told);
    constexpr double last_digit = 0.011;  // cents: costs have four decimals
    const bool is_same = pound_before > 0 && std::abs(p.cost_of_pound() - pound_before) <= last_digit;
    return is_same ? std::llround(p.pounds * pound_now) : p.cents;
  };
  std::vector<amount> cents;
  amount rest = taken;
  for (const sheet_part& p : to) rest -= cents.emplace_back(gets(p));
  if (is_all) {
    std::size_t largest = to.size();
    for (std::size_t n = 0; n < to.size(); ++n)
      if (!to[n].is_told && (largest == to.size() || cents[n] > cents[largest])) largest = n;
    cents[largest] += rest;
  }
  for (std::size_t n = 0; n < to.size(); ++n) {
    const amount sign = to[n].line.worth < 0 ? -1 : 1;
    if (cents[n] != to[n].cents && put(to[n].line, sign * cents[n]) && to[n].lot)
      waiting.push_back(to[n].lot);
  }
}

// Seed may go round between lots on one day. What is left to share out shrinks each time.
void follower::run(mlDMA first) {
  constexpr int rounds = 12;
  waiting.push_back(first);
  while (!waiting.empty()) {
    const mlDMA lot = waiting.front();
    waiting.pop_front();
    if (std::ranges::count(waiting, lot) || ++settled[lot] > rounds) continue;
    settle(lot);
  }
}

}

std::vector<followed_line> lines_that_follow(int db, mlDMA lot) {
  follower f{db};
  f.run(lot);
  std::vector<followed_line> lines;
  for (const auto& [key, line] : f.changed) lines.push_back(line);
  std::ranges::stable_sort(lines, {}, [](const followed_line& l) { return l.line.day; });
  return lines;
}

bool correct_followers(int db, const std::vector<followed_line>& lines) {
  return posting_lot_entries(db, [&] {
    return std::ranges::all_of(lines,
                               [&](const followed_line& l) { return put_line_worth(db, l.line, l.worth); });
  });
}

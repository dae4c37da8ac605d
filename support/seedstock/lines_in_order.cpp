// The lines of a lot, in the order in which they happened.
#include <functional>
#include <limits>
#include "counted.h"
#include "follower.h"
#include "inside.h"

// A lot may be counted first, and get its first purchase on the same day. Of that nothing was there yet: what
// was found keeps its own cost.
static void tell_first_stock(std::span<lot_line> lines) {
  for (lot_line& l : lines) {
    if (l.kind != cost_of::entry && l.quantity > 0) return;
    l.is_first_stock = l.is_count && l.quantity > 0 && l.known && !l.known->whole_day;
  }
}

// Documents tell no hour. What came stands first, until the journal tells that some was taken before it: that
// has cost what the lot did then. Nothing passes the moment at which somebody told the lot's cost. False:
// nobody knows that.
bool follower::put_in_order(std::span<lot_line> day, amount quantity) const {
  const auto are_mixed = [&](const auto& test) {
    return std::ranges::any_of(day, test) && !std::ranges::all_of(day, test);
  };
  if (!are_mixed(follows) && !are_mixed(&lot_line::is_told) && !are_mixed(&lot_line::has_typed_cost))
    return true;
  std::set<mlDMA> journals;
  for (const lot_line& l : day)
    if (l.journal) journals.insert(l.journal);
  const std::map<mlDMA, int> order = order_of_filing(db, journals);
  if (order.empty()) return false;
  constexpr int newest = std::numeric_limits<int>::max();  // it gets its journal record just now
  const auto filed_at = [&](const lot_line& l) { return l.journal ? order.at(l.journal) : newest; };
  std::vector<int> told;
  for (const lot_line& l : day)
    if (l.is_told) told.push_back(filed_at(l));
  std::ranges::stable_sort(day, {}, [&](const lot_line& l) {
    return std::pair(std::ranges::count_if(told, [&](int at) { return at < filed_at(l); }), l.is_told);
  });
  for (auto from = day.begin(); from != day.end();) {
    const auto end = std::find_if(from, day.end(), [](const lot_line& l) { return l.is_told; });
    std::vector<lot_line> filed(from, end);
    std::ranges::stable_sort(filed, {}, filed_at);
    bool is_short = false;
    for (const lot_line& l : filed) is_short |= (quantity += l.stays) < 0;
    const auto takes = std::mem_fn(&lot_line::has_taken);
    const auto first = std::find_if(from, end, takes);
    std::ranges::stable_sort(from, first, {}, filed_at);
    std::ranges::stable_sort(first, std::find_if_not(first, end, takes), {}, filed_at);
    if (!is_short) std::ranges::copy(filed, from);
    from = end == day.end() ? end : end + 1;
  }
  return true;
}

// Notes the lines on which nobody has put a price. On the way they have one of their own, as all seed that
// comes. What a sheet shares out costs that, and what is being filed just now costs what its screen tells.
void follower::note_like_lot(std::vector<lot_line>& lines, mlDMA lot) {
  for (lot_line& l : lines) {
    if ((!l.is_like_lot && !l.is_at_usual_cost) || l.quantity < 0) continue;
    l.is_like_lot = false;
    const bool is_priced = l.kind == cost_of::sheet_made &&
                           std::ranges::any_of(flow_of(l.document).to, [&](const sheet_part& p) {
                             return p.line.line == l.line && (p.is_spread || p.has_no_value);
                           });
    if (!is_priced && !is_filed_now(l)) leaning[lot].lines.insert({l.document, l.line});
  }
}

// What a sheet puts back comes behind what it took.
const std::vector<lot_line>& follower::lines_of(mlDMA lot) {
  const auto [at, is_new] = known.try_emplace(lot);
  if (!is_new) return at->second;
  std::vector<lot_line>& lines = at->second;
  lines = lines_of_lot(db, lot);
  if (filing) put_filed(lines, lot, *filing);
  const auto rank = [documents = lot_documents(lines)](const lot_line& l) {
    return std::pair(l.day, l.has_taken() ? 2 : documents.goes_round(l) ? 3 : 1);
  };
  std::ranges::stable_sort(lines, {}, rank);
  tell_counts(lines);
  note_like_lot(lines, lot);
  amount quantity = 0;
  for (auto day = lines.begin(); day != lines.end();) {
    const auto end = std::find_if(day, lines.end(), [&](const lot_line& l) { return l.day != day->day; });
    const bool is_known = put_in_order({day, end}, quantity);
    for (; day != end; ++day) {
      quantity += day->stays;
      if (!is_known) day->told_cost = 0;
    }
  }
  tell_first_stock(lines);
  return lines;
}

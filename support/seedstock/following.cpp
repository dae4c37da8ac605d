/*
 * Carries a changed cost of a lot on to the documents that drew on it, and posts as corrections of
 * the lot what can't be carried. The functions that work costs out build a follower of their own,
 * let it run or settle, and read what it leaves in its maps. lines_that_follow only collects;
 * correct_followers takes that list and writes the lines first, then the typed costs and worth of
 * each lot, and told costs last.
 */
#include "following.h"

#include <cmath>
#include <map>
#include <utility>
#include "bookkit/bookkit.h"
#include "follower.h"
#include "inside.h"
#include "lot_entries.h"
#include "slotio/items.h"
#include "tables/lot.h"

amount followed_line::variance() const {
  const amount beyond = line.quantity - taken_back;
  // An open line gives 0 because correct_followers writes the new worth into the line itself; a
  // variance beside that would count the difference twice. Where all was taken back, no quantity
  // is left to bear one.
  if (!is_closed || !beyond || line.kind == cost_of::sheet_made) return 0;
  return rounded_product(worth - line.worth, line.stays, beyond);
}

std::vector<followed_line> lines_that_follow(int db, mlDMA lot, const refiled_moves* filing) {
  follower f{db, filing};
  f.run(lot);
  std::vector<followed_line> lines;
  for (const auto& [key, line] : f.changed) lines.push_back(line);
  for (const auto& [key, correction] : f.kept) lines.push_back(correction);
  // Stable, so that within one day the changed lines stay ahead of the kept corrections.
  std::ranges::stable_sort(lines, {}, [](const followed_line& l) { return l.line.day; });
  return lines;
}

bool keep_told_cost(int db, mlDMA lot, std::uint16_t otherwise, const refiled_moves* filing) {
  if (text_in(read(db, lot).get(), lot::text::told_cost).empty()) return true;
  follower f{db, filing};
  f.settle(lot);
  const auto kept = f.kept.find(lot);
  return kept == f.kept.end() || posting_lot_entries(db, [&] {
           const std::uint16_t told_on = kept->second.line.day;
           return correct_lot_by(db, lot, kept->second.worth, is_open(told_on) ? told_on : otherwise,
                                 entry_of::kept);
         });
}

amount worth_when_followed(int db, mlDMA lot) {
  follower f{db};
  f.settle(lot);
  return f.worth_at_end[lot];
}

std::optional<double> last_cost_when_followed(int db, mlDMA lot, const refiled_moves& filing) {
  follower f{db, &filing};
  f.settle(lot);
  const auto known = f.last_cost.find(lot);
  return known == f.last_cost.end() ? std::nullopt : std::optional(known->second);
}

bool may_follow_now(int db, const std::vector<followed_line>& lines, const refiled_moves* filing) {
  return std::ranges::none_of(lines, [&](const followed_line& l) {
    // Closed lines and the document being filed are passed over: correct_followers writes neither
    // of them, so a lock there doesn't matter.
    const bool is_filed = filing && l.line.document == filing->document;
    return !l.is_closed && !is_filed && TestLock(db, l.line.document, 0, nullptr, 0, nullptr);
  });
}

bool settle_typed_costs(int db, mlDMA lot, const refiled_moves* filing) {
  follower f{.db = db, .filing = filing, .others_stay = true};
  f.settle(lot);
  return std::ranges::all_of(f.rests, [&](const auto& sale) {
    const auto& [l, rest] = sale;
    // A difference within the cost's rounding plus 1 leaves the sale unwritten. Otherwise its
    // worth is divided anew with the same sum: of 500 with a rest of 20, 480 goes to the first
    // part and 20 to the late cost.
    const bool is_same = std::abs(rest.cents - l->late.cents) <= rounding_of_cost(l->quantity) + 1;
    return is_same || f.is_filed_now(*l) ||
           put_late_cost(db, *l, split_like(l->worth - rest.cents, l->cents), rest);
  });
}

// An empty lot has the last cost that its documents tell.
static bool settle_last_cost(int db, mlDMA lot, const follower& f) {
  constexpr double last_digit = 1.0 / quantity_one;
  const seed_goods goods(lot, db);
  const auto cost = f.last_cost.find(lot);
  // A lot with stock keeps its cost, and so does one whose last cost nobody has told; `cost` is
  // read below only where it was found.
  const bool is_same = stock_of(goods) > 0 || cost == f.last_cost.end() ||
                       std::abs(cost->second - unit_cost_of(goods)) <= last_digit;
  return is_same || put_last_cost(db, lot, cost->second);
}

// Once its lines have followed, the lot is worth what its documents come to. Where some are missing, or one
// is being filed just now, it gets back what sales explain of its variances. `kept_out`: what can't follow.
static bool settle_worth(int db, mlDMA lot, amount kept_out, const refiled_moves* filing) {
  std::vector<lot_line> lines = lines_of_lot(db, lot);
  if (filing) put_filed(lines, lot, *filing);
  follower f{db};
  // While a document is being filed the follower stays empty. `more` then comes from kept_out and
  // the unexplained variances, and settle_last_cost finds no cost and changes nothing.
  if (!filing) f.settle(lot);
  const auto missing = f.missing.find(lot);
  const amount more = missing == f.missing.end() ? kept_out - unexplained(lines) : missing->second;
  const auto last = std::ranges::find(lines.rbegin(), lines.rend(), cost_of::lot, &lot_line::kind);
  return correct_lot_by(db, lot, more, last == lines.rend() ? today() : last->day) &&
         settle_last_cost(db, lot, f);
}

static bool is_endless(int db, mlDMA lot, const refiled_moves* filing) {
  follower f{db, filing};
  f.run(lot);
  return f.is_endless;
}

// Another station may have corrected the same lots meanwhile: what they were told is worked out anew.
bool correct_followers(int db, mlDMA asked, const std::vector<followed_line>& lines,
                       const refiled_moves* filing) {
  if (lines.empty() && is_endless(db, asked, filing)) return true;
  const auto is_told = [](const followed_line& l) { return l.line.kind == cost_of::lot; };
  const auto is_filed = [&](const followed_line& l) { return filing && l.line.document == filing->document; };
  return posting_lot_entries(db, [&] {
    // The asked lot is entered with 0, so that it is settled even if no line names it.
    std::map<mlDMA, amount> kept_out = {{asked, 0}};
    for (const followed_line& l : lines) {
      if (l.line.lot) kept_out[l.line.lot] += l.variance();
      if (!l.is_closed && !is_told(l) && !is_filed(l) &&
          !put_line_worth(db, l.line, l.worth, l.like, l.shown))
        return false;
    }
    // Has to wait until the lines above are written, as settle_worth reads the lot's lines again.
    // Told costs come after this, since they are worked out from what the lots have become.
    for (const auto& [lot, cents] : kept_out)
      if (!settle_typed_costs(db, lot, filing) || !settle_worth(db, lot, cents, filing)) return false;
    return std::ranges::all_of(lines, [&](const followed_line& l) {
      return !is_told(l) || keep_told_cost(db, l.line.lot, today(), filing);
    });
  });
}

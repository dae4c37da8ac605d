// Where a lot lay, and in which bags, when its load, bill or sheet has told that wrongly and is put right:
// what others have taken from there follows to the right one. Else a count would miss there what they have
// sold.
#include <map>
#include <set>
#include "bookkit/bookkit.h"
#include "grkit/packages.h"
#include "inside.h"
#include "lot_lines.h"
#include "slotio/items.h"
#include "tables/ee.h"

namespace {

// How much more of the lot lies there by a document that has brought some: seed may only have changed places.
std::map<std::string, amount> moved_places(mlDMA lot, const refiled_moves& r) {
  std::map<std::string, amount> more;
  bool brings = false;
  for (const auto& [moves, sign] : {std::pair{&r.standing, -1}, {&r.now, 1}})
    for (const lot_move& m : *moves) {
      if (m.lot != lot) continue;
      more[norm_package(m.place)] += sign * m.quantity;
      brings |= m.quantity > 0;
    }
  if (!brings || r.before.empty()) more.clear();
  return more;
}

struct moved_seed {
  const std::string &wrong, &right;  // package:location
  bool is_repacked() const {
    return !same_package(SeparateHowpak(wrong).package, SeparateHowpak(right).package);
  }
};
bool has_location(const std::string& place) { return !SeparateHowpak(place).location.empty(); }

bool has_moved_seed(const lot_line& l, const std::string& place) {
  const bool may_follow = l.kind == cost_of::invoice || l.kind == cost_of::sheet || l.kind == cost_of::entry;
  return may_follow && norm_package(l.place) == place;
}

const line_place& place_of(const lot_line& l) {
  return l.kind == cost_of::invoice ? of_invoice : l.kind == cost_of::entry ? of_entry : of_from;
}
int line_of(const lot_line& l) { return l.kind == cost_of::sheet ? (l.line + 1) / 2 : l.line; }

// Six bags are another quantity when they turn out to be smaller.
bool is_counted_in_packages(int db, const lot_line& l) {
  return counts_packages(text_in(read(db, l.document).get(), place_of(l).unit, line_of(l)));
}

// The line of a sale, of a count, or of a sheet and its entry.
bool put_place(int db, const lot_line& l, const std::string& place) {
  const char* const log = l.kind == cost_of::invoice ? "NV" : l.kind == cost_of::entry ? "JN" : "PROCESS";
  const line_place& at = place_of(l);
  const int line = line_of(l);
  const record_ptr before = read(db, l.document), r(rcredl(db, l.document));
  if (!r) return false;
  lot_move m = stored_move(occ_value(r.get(), at.variety, line), l.lot, text_in(r.get(), at.moved, line));
  m.place = place;
  occ_put_text2(r.get(), at.moved, line, m.as_text().c_str());
  occ_put_text2(r.get(), at.package, line, place.c_str());
  log_change(before.get(), r.get(), log, ee::action::refiled);
  if (!rcwrt(db, r.get())) return false;
  if (l.kind != cost_of::sheet) return true;
  const record_ptr entry(rcredl(db, occ_value(r.get(), process::value::entry, 1)));
  if (!entry) return false;
  occ_put_text2(entry.get(), of_entry.package, l.line, place.c_str());
  return rcwrt(db, entry.get());
}

// The last ones first: something else may have lain there before. What comes back of a sale goes with it.
bool follow(int db, mlDMA lot, const moved_seed& seed, mlDMA but_for) {
  const auto& [wrong, right] = seed;
  const std::vector<lot_line> lines = lines_of_lot(db, lot);
  const seed_goods goods(lot, db);
  const amount missing = -stock_at(goods.record(), wrong), there = stock_at(goods.record(), right);
  amount taken = 0;
  std::set<mlDMA> followed;
  const auto may_follow = [&](const lot_line& l) {
    return l.document != but_for && has_moved_seed(l, wrong) && taken - l.quantity <= there &&
           !(seed.is_repacked() && is_counted_in_packages(db, l)) &&
           !TestLock(db, l.document, 0, nullptr, 0, nullptr);
  };
  for (auto l = lines.rbegin(); l != lines.rend() && taken < missing; ++l) {
    if (l->quantity >= 0 || !may_follow(*l)) continue;
    if (!put_place(db, *l, right)) return false;
    taken -= l->quantity;
    followed.insert(l->document);
  }
  for (const lot_line& l : lines) {
    if (l.quantity <= 0 || !followed.contains(l.returned_from) || !may_follow(l)) continue;
    if (!put_place(db, l, right)) return false;
    taken -= l.quantity;
  }
  return !taken || take_elsewhere(db, lot, taken, {wrong, right});
}
}

bool follow_place(int db, mlDMA lot, const refiled_moves& r) {
  const std::map<std::string, amount> more = moved_places(lot, r);
  for (const auto& [wrong, less] : more)
    for (const auto& [right, gained] : more)
      if (less < 0 && gained > 0 && has_location(wrong) && has_location(right) &&
          stock_at(seed_goods(lot, db).record(), wrong) < 0 && !follow(db, lot, {wrong, right}, r.document))
        return false;
  return true;
}

// What a document that is filed again tells of its lots: what others have made or sold of the seed, counts
// that knew of it already, and costs that somebody has told.
#include <map>
#include <set>
#include "alerts/alerts.h"
#include "bookkit/bookkit.h"
#include "counted.h"
#include "following.h"
#include "get/common.h"
#include "grkit/packages.h"
#include "inside.h"
#include "line_matching.h"
#include "slotio/items.h"
#include "tables/lot.h"
#include "tables/seed_entry.h"
#include "tables/tj.h"
#include "when_filed.h"

static bool brings_seed(const std::vector<lot_move>& moves, mlDMA lot) {
  return std::ranges::any_of(moves, [&](const lot_move& m) { return m.lot == lot && m.quantity > 0; });
}

namespace {
// What a document brings into a lot. Its lines may have changed places.
struct brought {
  amount quantity = 0, cents = 0, late = 0;
  bool operator==(const brought&) const = default;
};
brought brought_into(mlDMA lot, const std::vector<lot_move>& moves) {
  brought all;
  for (const lot_move& m : moves) {
    if (m.lot != lot || m.quantity < 0 || m.at_own_cost) continue;
    all.quantity += m.quantity;
    all.cents += posted_by(m);
    all.late += m.late.cents;
  }
  return all;
}

struct taken {
  amount quantity = 0, typed_cents = 0;
  bool operator==(const taken&) const = default;
};
taken taken_from(mlDMA lot, const std::vector<lot_move>& moves) {
  taken all;
  for (const lot_move& m : moves) {
    if (m.lot != lot || m.quantity >= 0) continue;
    all.quantity += m.quantity;
    if (m.at_typed_cost) all.typed_cents += total(m.cents);
  }
  return all;
}

// More or less seed that has gone before other seed came, or at another cost than its lot had, changes that
// of the rest.
bool takes_otherwise(mlDMA lot, const refiled_moves& r) {
  return !r.before.empty() && taken_from(lot, r.standing) != taken_from(lot, r.now);
}

bool is_among(const std::vector<followed_line>& lines, const followed_line& l) {
  return std::ranges::any_of(lines, [&](const followed_line& other) {
    return other.line.document == l.line.document && other.line.line == l.line.line && other.worth == l.worth;
  });
}
}

static std::string other_cost(const std::string& lots, const char* was) {
  return "Seed of " + lots + " was " + was + ".\r\"Costs of a Lot\" corrects what followed.";
}
void tell_other_cost(const std::string& lots, const char* was) {
  show_alert(alert::plain, other_cost(lots, was).c_str());
}

// Whoever puts a wrong lot, quantity or place right may find that others have taken that seed already.
static std::string shortage_of(const seed_goods& lot, const refiled_moves& r) {
  const mlDMA address = head_of(lot.record())->address;
  std::map<std::string, amount> gone = {{"", 0}};  // by place, and from the whole lot
  constexpr amount exact = 10000;                  // quantities in other units may have been rounded
  amount rounding = 0;
  for (const auto& [moves, sign] : {std::pair{&r.standing, 1}, {&r.now, -1}})
    for (const lot_move& m : *moves) {
      if (m.lot != address || m.quantity < 0) continue;
      gone[""] += sign * m.quantity;
      rounding = std::max(rounding, m.quantity / exact);
      if (!SeparateHowpak(m.place).location.empty()) gone[norm_package(m.place)] += sign * m.quantity;
    }
  for (const auto& [place, quantity] : gone) {
    const amount stock = place.empty() ? stock_of(lot) : stock_at(lot.record(), place);
    if (quantity <= 0 || -stock <= rounding) continue;
    const packing there = SeparateHowpak(place);
    return "Others have taken " + quantity_text(static_cast<double>(-stock) / quantity_one) + ' ' +
           uom_name(lot.unit()) + " more of " + lot.number() + " than has come" +
           (place.empty() ? "" : " to " + there.location) +
           (there.package.empty() ? "." : " in " + there.package + '.');
  }
  return "";
}

// Others have taken seed that has cost something else by now.
static bool has_others_follow(int db, mlDMA lot, const refiled_moves& r, bool tells_late) {
  const auto has_line = [&](bool (*is_wanted)(const lot_line&)) {  // there may be thousands
    return std::ranges::any_of(lines_of_lot(db, lot), is_wanted);
  };
  const auto is_bill = [](const lot_line& l) { return l.kind == cost_of::purchase && l.worth; };
  const auto tells_cost = [](const lot_line& l) { return l.worth && l.quantity >= 0 && !l.is_sold; };
  // Seed that comes before its bill tells nothing of what others have cost.
  const brought before = brought_into(lot, r.standing), now = brought_into(lot, r.now);
  // What comes first changes the cost of others only where it was sold before, or was there and comes back.
  // Whoever puts it into the right lot is told, too, what was taken out of that without it.
  const bool comes_first = now.quantity && !before.quantity, is_corrected = !r.standing.empty(),
             may_change = !comes_first || (now.late ? tells_late || is_corrected : !r.before.empty()),
             brings_other = before != now && may_change && (before.cents || now.cents || has_line(is_bill)),
             takes_other = takes_otherwise(lot, r) && has_line(tells_cost),
             counts_itself = takes_other && r.kind == moved_by::sale;  // sheets tell their costs themselves
  if (!brings_other && !takes_other) return false;
  // What was to follow already isn't due to more or less seed that was taken.
  const std::vector<followed_line> known =
      brings_other ? std::vector<followed_line>() : lines_that_follow(db, lot);
  return std::ranges::any_of(lines_that_follow(db, lot, &r), [&](const followed_line& l) {
    return !l.is_closed && l.line.kind != cost_of::lot && !is_among(known, l) &&
           (counts_itself || l.line.document != r.document);
  });
}

void tell_of_followers(int db, const refiled_moves& r, bool tells_late) {
  std::map<std::string, mlDMA> lots;  // by number
  for (const std::vector<lot_move>* moves : {&r.standing, &r.now})
    for (const lot_move& m : *moves)
      if (m.lot) lots.emplace(seed_goods(m.lot, db).number(), m.lot);
  int others = 6;  // at most are named
  std::string used, told;
  const auto add = [](std::string& to, const char* between, const std::string& more) {
    if (!more.empty()) to += (to.empty() ? "" : between) + more;
  };
  for (const auto& [number, lot] : lots) {
    add(told, "\r", shortage_of({lot, db}, r));
    if (!others || !has_others_follow(db, lot, r, tells_late)) continue;
    add(used, ", ", number);
    --others;
  }
  if (!used.empty()) add(told, "\r", other_cost(used, "used at its former cost"));
  if (!told.empty()) show_alert(alert::plain, told.c_str());
}

// Seed that never came into a lot tells nothing of what that costs: it costs what it did before or, where
// other seed has come, what the last of that did. So it does when seed comes back that was taken of it.
static bool renew_last_cost(int db, mlDMA lot, const refiled_moves& r) {
  const seed_goods goods(lot, db);
  const bool stays = brings_seed(r.now, lot) && brings_seed(r.standing, lot),
             has_gone = brings_seed(r.before, lot) && !stays;
  if (stock_of(goods) > 0 || !has_gone) return true;
  const std::string before = text_in(goods.record(), lot::text::cost_before);
  if (!before.empty() && !occ_count_values(goods.record(), lot::value::arrivals))
    return put_last_cost(db, lot, static_cast<double>(text_to_int64(before.c_str())) / quantity_one);
  const std::vector<lot_move> none;
  const refiled_moves without{r.kind, r.document, r.journal, r.before, r.standing, none, r.day};
  std::optional<double> last = last_cost_when_followed(db, lot, without);
  if (!last) last = last_cost_when_followed(db, lot, r);  // nothing else has come
  return !last || put_last_cost(db, lot, *last);
}

static mlDMA journal_of(int db, const refiled_moves& r) {
  record_ptr document = read(db, r.document);
  if (r.kind == moved_by::sheet) document = read(db, occ_value(document.get(), process::value::entry, 1));
  return occ_value(document.get(), journal_links, 1);
}

namespace {
struct lot_counted {
  mlDMA lot, journal;
  int day;
  amount found;
};
}

static std::vector<lot_counted> counts_since(int since, int db, const std::map<mlDMA, amount>& lots) {
  std::vector<lot_counted> all;
  index_cursor by_date(db, tj::table, tj::index::date);
  for (int day = since; day <= today(); ++day)
    for (mlDMA at = by_date.is(day).is(tj::kind::entry).first(); at; at = by_date.next()) {
      const record_ptr entry = read(db, occ_value(read(db, at).get(), tj::value::document, 1));
      const mlDMA lot = occ_value(entry.get(), seed_entry::value::lot, 1);
      if (lot && lots.contains(lot) && text_in(entry.get(), seed_entry::text::kind) == entry_of::count)
        all.push_back({lot, at, day, number_in(entry.get(), seed_entry::text::quantity)});
    }
  return all;
}

static std::map<mlDMA, int> order_of(int db, mlDMA journal, const std::vector<lot_counted>& counts) {
  std::set<mlDMA> journals;
  for (const lot_counted& c : counts) journals.insert(c.journal);
  if (!journal || journals.empty()) return {};
  journals.insert(journal);
  return order_of_filing(db, journals);
}

// A mistake was put right, and the lot has moved again as all of its counts since that day have known.
static bool is_as_counted(int db, mlDMA lot, const refiled_moves& r, int since) {
  std::vector<lot_line> lines = lines_of_lot(db, lot);
  put_filed(lines, lot, r);
  return std::ranges::all_of(lines, [&](const lot_line& l) {
    if (l.kind != cost_of::entry || l.moved_on < since) return true;
    const bool knows_that_day = l.known && (l.known->whole_day || l.moved_on > since);
    return knows_that_day &&
           moved_until_count(lines, l.place, l.moved_on, l.known->whole_day) == l.known->moved;
  });
}

// A count tells what lay there when its day was over. What was filed before it was counted with the rest:
// whatever changes of that now, the books have something else than was found. What had moved before and is
// typed afterwards was part of that, too: where the count has found as much, the books have it twice. When
// that goes again, they are as they were counted. Of today, what is filed after the count came afterwards.
//
// Gives the lots that are to be counted again, by the day on which that was done.
static std::map<int, std::string> counted_wrongly(int db, const refiled_moves& r) {
  std::map<mlDMA, amount> stood, moved;
  for (const lot_move& m : r.now) moved[m.lot] += m.quantity;
  for (const lot_move& m : r.standing) {
    moved[m.lot] -= m.quantity;
    stood[m.lot] += m.quantity;
  }
  std::erase_if(moved, [](const auto& lot) { return !lot.first || !lot.second; });
  const auto have_same_sign = [](amount a, amount b) { return a && b && (a > 0) == (b > 0); };
  const int moved_on = r.moved_on ? r.moved_on : r.day;
  const mlDMA journal = journal_of(db, r);
  if (moved.empty() || (!journal && moved_on == today())) return {};
  const std::vector<lot_counted> all = counts_since(moved_on, db, moved);
  const std::map<mlDMA, int> order = order_of(db, journal, all);
  struct counted {
    amount found = 0;
    int day = 0;
    bool knew = false;  // the document as it stood
  };
  std::map<mlDMA, counted> counts;
  for (const lot_counted& c : all) {
    const bool was_there = !order.empty() && order.at(journal) < order.at(c.journal),
               is_less = stood[c.lot] && !have_same_sign(stood[c.lot], moved[c.lot]);
    if (!was_there && (is_less || moved_on == today())) continue;
    counted& lot = counts[c.lot];
    lot.found += c.found;
    lot.day = c.day;
    lot.knew |= was_there && stood[c.lot];
  }
  std::map<int, std::string> told;
  for (const auto& [lot, c] : counts) {
    if (!c.knew && !have_same_sign(c.found, moved[lot])) continue;
    if (is_as_counted(db, lot, r, moved_on)) continue;
    std::string& names = told[c.day];
    names += (names.empty() ? "" : ", ") + seed_goods(lot, db).number();
  }
  return told;
}

void tell_of_counts(int db, const refiled_moves& r) {
  std::uint16_t last = 0;
  const std::uint16_t first = current_period(&last);  // no other day can be counted
  for (const auto& [day, names] : counted_wrongly(db, r)) {
    char date[12];
    date_day_to_mmddyy(static_cast<std::uint16_t>(day), date);
    show_alert(alert::plain, (names + " was counted on " + get::pictured("' /  / '", date) +
                              ".\rIf this seed was part of that, count again " +
                              (day >= first && (!last || day <= last) ? "for that day." : "today."))
                                 .c_str());
  }
}

static amount quantity_moved(mlDMA lot, const std::vector<lot_move>& moves) {
  amount quantity = 0;
  for (const lot_move& m : moves)
    if (m.lot == lot) quantity += m.quantity;
  return quantity;
}

static bool is_blend(int db, mlDMA sheet) {
  return list_shares_item(text_in(read(db, sheet).get(), process::text::types).c_str(), "0,B");
}

// The first blend, by days and numbers, that found more or less seed in the lot than it would by now. "":
// none has.
static std::string blended_otherwise(int db, mlDMA lot, const refiled_moves& r) {
  const mlDMA journal = journal_of(db, r);
  const auto filed_on = static_cast<std::uint16_t>(fixed_int(read(db, journal).get(), tj::fixed::date)),
             stood_on = r.standing.empty() ? r.day : filed_on;
  const amount moved = quantity_moved(lot, r.standing), moves = quantity_moved(lot, r.now);
  if (moved == moves && stood_on == r.day) return "";
  const std::set<mlDMA> since = journals_since(db, journal);
  const std::vector<lot_line> lines = lines_of_lot(db, lot);
  const auto is_behind = [&](const lot_line& blend, std::uint16_t day) {
    return blend.day > day || (blend.day == day && since.contains(blend.journal));
  };
  const auto finds_seed = [&](const lot_line& blend) {
    return std::ranges::any_of(lines, [&](const lot_line& l) {
      return l.quantity > 0 && l.document != blend.document && l.day <= blend.day;
    });
  };
  std::tuple<std::uint16_t, std::size_t, std::string> first;
  for (const lot_line& l : lines) {
    const bool finds_other = (is_behind(l, stood_on) ? moved : 0) != (is_behind(l, r.day) ? moves : 0),
               brings_seed = l.kind == cost_of::sheet_made && l.quantity > 0 && l.document != r.document;
    if (!finds_other || !brings_seed || !is_blend(db, l.document) || !finds_seed(l)) continue;
    const std::tuple own{l.day, l.number.size(), l.number};
    if (std::get<2>(first).empty() || own < first) first = own;
  }
  return std::get<2>(first);
}

// A blend gives its lot the mean of what it brings and of what lies there. When that turns out to have been
// more or less, the blend tells the lot anew once it is filed again, and so do all behind it: F10 files only
// what somebody has typed into. A blend that is put right sees to that itself.
static void tell_of_blends(int db, const refiled_moves& r, const std::set<mlDMA>& lots) {
  for (const mlDMA lot : lots) {
    const seed_goods goods(lot, db);
    const bool may_differ = !r.is_blend && list_shares_item(goods.text(lot::text::status).c_str(), "BLN");
    const std::string blend = may_differ ? blended_otherwise(db, lot, r) : "";
    if (!blend.empty())
      show_alert(alert::plain, (goods.number() + " was blended since, with more or less seed in it.\r" +
                                "To correct its tests, type a quantity on " + blend + " again and file it.")
                                   .c_str());
  }
}

// By quantity or cost.
static bool moves_otherwise(mlDMA lot, const refiled_moves& r) {
  const auto moved = [&](const std::vector<lot_move>& moves) {
    std::pair<amount, amount> all;
    for (const lot_move& m : moves)
      if (m.lot == lot) all = {all.first + m.quantity, all.second + total(m.cents)};
    return all;
  };
  return moved(r.now) != moved(r.standing);
}

// A grower's bill may be filed before his load: the lot was empty, and the bill became a variance. It belongs
// to the first seed that comes, unless some was taken before.
static bool take_earlier_bills(int db, mlDMA address, const refiled_moves& r) {
  const bool fills_lot = brings_seed(r.now, address) &&
                         occ_value(read(db, address).get(), lot::value::arrivals, 1) == r.document;
  if (!fills_lot) return true;
  std::vector<lot_line> lines = lines_of_lot(db, address);
  put_filed(lines, address, r);
  const bool was_used = std::ranges::any_of(lines, &lot_line::has_taken);
  const amount billed = was_used ? 0 : unexplained(lines);
  return !billed || posting_lot_entries(db, [&] { return correct_lot_by(db, address, -billed, r.day); });
}

bool explain_corrections(int db, const refiled_moves& r) {
  std::set<mlDMA> lots;
  for (const std::vector<lot_move>* moves : {&r.before, &r.now})
    for (const lot_move& m : *moves)
      if (m.lot) lots.insert(m.lot);
  tell_of_counts(db, r);
  tell_of_blends(db, r, lots);
  return std::ranges::all_of(lots, [&](mlDMA lot) {
    return follow_place(db, lot, r) && keep_told_cost(db, lot, r.day, &r) && renew_last_cost(db, lot, r) &&
           (r.before.empty() ? take_earlier_bills(db, lot, r)
                             : !moves_otherwise(lot, r) || settle_others(db, lot, r)) &&
           clear_empty_lot(db, lot, r.day, &r);
  });
}

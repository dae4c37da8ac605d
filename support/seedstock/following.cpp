#include "following.h"

#include <array>
#include <cmath>
#include <deque>
#include <limits>
#include <map>
#include <numeric>
#include <set>
#include <span>
#include <utility>
#include "bookkit/bookkit.h"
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
  int variety, lot, stock_account, quantity, unit, package, moved;
};
constexpr sheet_place of_from{process::value::from_variety, process::value::from_lot,
                              process::value::from_offset,  process::text::from_quantity,
                              process::text::from_unit,     process::text::from_package,
                              process::text::from_moved},
    of_to{process::value::to_variety, process::value::to_lot, process::value::to_account,
          process::text::to_quantity, process::text::to_unit, process::text::to_package,
          process::text::to_moved};

// A line of a sheet, with the cents that it takes or brings.
struct sheet_part {
  lot_line line;
  int row = 0;
  mlDMA variety = 0;
  mlDMA unposted_in = 0;  // the account within which it moves, when it posts nothing
  amount cents = 0;
  double pounds = 0;
  bool is_told = false;  // somebody has told what it costs

  double cost_of_pound() const { return pounds != 0 ? static_cast<double>(cents) / pounds : 0; }
};

// What the costs of a line go through.
struct sheet_flow {
  std::vector<sheet_part> from, to;
  bool is_spread = false;  // over all that came out; else each line costs what its own seed did
  bool is_unposted = false;

  int source_of(const sheet_part&) const;
  std::vector<amount> parted(amount taken, const lot_line& changed, amount cents) const;
  bool is_merged() const;  // some of the seed has no line of its own among those that came out
};

// The FROM line beside it, or the only one when that has the same variety. 0: that can't be told.
int sheet_flow::source_of(const sheet_part& made) const {
  const sheet_part* only = nullptr;
  int count = 0;
  for (const sheet_part& p : from) {
    if (p.pounds == 0) continue;
    if (p.row == made.row) return p.row;
    only = &p;
    ++count;
  }
  return count == 1 && only->variety == made.variety ? only->row : 0;
}

bool sheet_flow::is_merged() const {
  return std::ranges::any_of(from, [&](const sheet_part& p) {
    return p.pounds != 0 &&
           std::ranges::none_of(to, [&](const sheet_part& made) { return source_of(made) == p.row; });
  });
}

// All that was taken without postings has gone on, to each line by what its own seed cost, of which the
// changed line has taken so much; to the last one if that was nothing. Empty: that can't be told.
std::vector<amount> sheet_flow::parted(amount taken, const lot_line& changed, amount cents) const {
  std::vector<amount> worth;
  for (const sheet_part& made : to) {
    const auto source = std::ranges::find(from, source_of(made), &sheet_part::row);
    if (!is_unposted || is_spread || made.pounds == 0 || source == from.end()) return {};
    const double there = static_cast<double>(source->line.line == changed.line ? cents : source->cents);
    worth.push_back(std::llround(made.pounds * there / source->pounds));
  }
  const amount all = std::accumulate(worth.begin(), worth.end(), amount{});
  for (amount& part : worth) part = all ? rounded_product(taken, part, all) : 0;
  if (!worth.empty() && !all) worth.back() = taken;
  return worth;
}

struct follower {
  int db;
  const refiled_moves* filing = nullptr;
  std::map<std::pair<mlDMA, int>, followed_line> changed = {};
  std::map<mlDMA, std::vector<lot_line>> known = {};
  std::map<mlDMA, followed_line> kept = {};
  std::map<mlDMA, amount> worth_at_end = {};
  std::map<mlDMA, int> settled = {};
  std::deque<mlDMA> waiting = {};

  void run(mlDMA lot);
  amount worth_of(const lot_line& l) const {
    const auto at = changed.find({l.document, l.line});
    return at == changed.end() || at->second.is_closed ? l.worth : at->second.worth;
  }
  bool put(const lot_line&, amount worth, const cost_split& like = {});
  cost_split split_of(const lot_line&) const;
  const std::vector<lot_line>& lines_of(mlDMA lot);
  bool put_in_order(std::span<lot_line> day, amount quantity) const;
  void put_filed(std::vector<lot_line>&, mlDMA lot) const;
  void settle_like_lot(std::vector<lot_line>&) const;
  bool comes_like_lot(const sheet_part&);
  void settle(mlDMA lot);
  void take(const lot_line&, amount cents, const cost_split& like);
  std::vector<sheet_part> parts_of(const record_buffer* sheet, bool from, const lot_line& like) const;
  sheet_flow flow_through(const lot_line&) const;
  void pass_on(const sheet_flow&, const lot_line&, amount before, amount now);
};

// Goods that go back to the vendor are worth what he gives for them; those that a customer brings back cost
// what the lot does, and so does seed that was put with what lay there.
bool follows(const lot_line& l) {
  return l.quantity < 0 ? l.kind != cost_of::purchase
                        : l.quantity && (l.kind == cost_of::invoice || l.is_like_lot);
}

void add(cost_split& to, const cost_split& cents) {
  for (int c = 0; c < cost_category::count; ++c) to[c] += cents[c];
}

// Of what is sold the lot tells how its cost is made up. A few cents are rounding.
bool is_made_up_like(const lot_line& l, amount worth, const cost_split& like) {
  constexpr int rounding = 100;  // a part of the worth
  if (l.kind != cost_of::invoice || total(like) <= 0 ||
      std::ranges::any_of(like, [](amount c) { return c < 0; }))
    return true;
  const amount most = std::abs(worth) / rounding + rounding_of_cost(l.quantity) + 1;
  return std::ranges::equal(split_like(worth, like), split_like(worth, l.cents),
                            [&](amount a, amount b) { return std::abs(a - b) <= most; });
}

cost_split follower::split_of(const lot_line& l) const {
  const auto at = changed.find({l.document, l.line});
  const bool has_other = at != changed.end() && !at->second.is_closed && total(at->second.like);
  return split_like(worth_of(l), has_other ? at->second.like : l.cents);
}

bool follower::put(const lot_line& l, amount worth, const cost_split& like) {
  if (!may_change_worth(db, l)) return false;
  const bool is_closed = !is_open(l.day), is_made_so = is_made_up_like(l, worth, like);
  if (worth == l.worth && is_made_so)
    changed.erase({l.document, l.line});
  else
    changed.insert_or_assign({l.document, l.line},
                             followed_line{l, worth, is_closed, is_made_so ? cost_split{} : like});
  return !is_closed;
}

// What the documents of a lot do with it: there may be thousands.
struct lot_documents {
  std::set<mlDMA> taking, bringing, going_round;

  explicit lot_documents(const std::vector<lot_line>& lines) {
    for (const lot_line& l : lines)
      if (l.quantity) (l.quantity < 0 ? taking : bringing).insert(l.document);
    for (const lot_line& l : lines)
      if (l.quantity >= 0 && taking.contains(l.document)) going_round.insert(l.document);
  }
  // Its sheet puts some of the seed back into the lot from which it has taken it.
  bool goes_round(const lot_line& l) const {
    return (l.kind == cost_of::sheet || l.kind == cost_of::sheet_made) && going_round.contains(l.document);
  }
  // A bill that brings value alone, as growers' do, is for seed that came before. Freight comes with its
  // seed.
  bool is_bill(const lot_line& l) const {
    return !l.quantity && l.kind == cost_of::purchase && !bringing.contains(l.document);
  }
};

// Counts the journal records from one of these to the others: later ones have higher numbers. Empty: one is
// missing.
std::map<mlDMA, int> order_of_filing(int db, const std::set<mlDMA>& journals) {
  std::map<mlDMA, int> found;
  mlDMA later = *journals.begin(), earlier = later;
  for (int n = 0; found.size() < journals.size() && (earlier || later); ++n) {
    if (journals.contains(earlier)) found.emplace(earlier, -n);
    if (journals.contains(later)) found.emplace(later, n);
    earlier = earlier ? mlget(db, earlier, 1) : 0;
    later = later ? mlget(db, later, -1) : 0;
  }
  return found.size() < journals.size() ? std::map<mlDMA, int>() : found;
}

// Documents tell no hour. What came stands first, until the journal tells that some was taken before it: that
// has cost what the lot did then. Nothing passes the moment at which somebody told the lot's cost. False:
// nobody knows that.
bool follower::put_in_order(std::span<lot_line> day, amount quantity) const {
  const auto are_mixed = [&](const auto& test) {
    return std::ranges::any_of(day, test) && !std::ranges::all_of(day, test);
  };
  if (!are_mixed(follows) && !are_mixed(&lot_line::is_told)) return true;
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
    for (const lot_line& l : filed) is_short |= (quantity += l.quantity) < 0;
    if (!is_short) std::ranges::copy(filed, from);
    from = end == day.end() ? end : end + 1;
  }
  return true;
}

// The record of the document that is being filed still tells its last version.
void follower::put_filed(std::vector<lot_line>& lines, mlDMA lot) const {
  std::erase_if(lines, [&](const lot_line& l) { return l.document == filing->document; });
  const int kind = filing->kind == moved_by::purchase ? cost_of::purchase
                   : filing->kind == moved_by::sheet  ? cost_of::sheet
                                                      : cost_of::invoice;
  int n = 0;
  for (const lot_move& m : filing->now)
    if (++n; m.lot == lot)
      add_moved(lines, {kind, filing->document, n, filing->day, "", 0, 0, lot, false, filing->journal}, m);
}

// Seed can only cost what the lot does where something lay there. Of a lot that was oversold, or billed
// afterwards, each part has its share of the whole; and what a sheet shares out costs that.
void follower::settle_like_lot(std::vector<lot_line>& lines) const {
  if (std::ranges::none_of(lines, &lot_line::is_like_lot)) return;
  const lot_documents documents(lines);
  amount quantity = 0;
  bool is_whole = false, has_come = false;
  mlDMA sheet = 0;
  sheet_flow flow;
  for (lot_line& l : lines) {
    if (!has_come || (filing && l.document == filing->document)) l.is_like_lot = false;
    if (l.is_like_lot && l.kind == cost_of::sheet_made) {
      if (sheet != l.document) flow = flow_through(l);  // the same for all that came out of it
      sheet = l.document;
      const bool is_posted =
          std::ranges::any_of(flow.to, [&](const sheet_part& p) { return p.line.line == l.line; });
      l.is_like_lot = is_posted && !flow.is_spread;
    }
    has_come |= l.quantity > 0;
    quantity += l.quantity;
    is_whole |= quantity < 0 || documents.is_bill(l);
  }
  if (is_whole)
    for (lot_line& l : lines) l.is_like_lot = false;
}

bool follower::comes_like_lot(const sheet_part& p) {
  return p.line.is_like_lot && p.line.lot &&
         std::ranges::any_of(lines_of(p.line.lot), [&](const lot_line& l) {
           return l.is_like_lot && l.document == p.line.document && l.line == p.line.line;
         });
}

// Bills that bring value alone count for all of their day. What a sheet puts back comes behind what it took.
const std::vector<lot_line>& follower::lines_of(mlDMA lot) {
  const auto [at, is_new] = known.try_emplace(lot);
  if (!is_new) return at->second;
  std::vector<lot_line>& lines = at->second;
  lines = lines_of_lot(db, lot);
  if (filing) put_filed(lines, lot);
  const auto rank = [documents = lot_documents(lines)](const lot_line& l) {
    return std::pair(l.day, documents.is_bill(l) ? 0 : l.quantity < 0 ? 2 : documents.goes_round(l) ? 3 : 1);
  };
  std::ranges::stable_sort(lines, {}, std::ref(rank));
  amount quantity = 0;
  for (auto day = lines.begin(); day != lines.end();) {
    const auto end = std::find_if(day, lines.end(), [&](const lot_line&l) { return l.day != day->day; }),
               rest = std::find_if(day, end, [&](const lot_line&l) { return rank(l).second > 0; });
    const bool is_known = put_in_order({rest, end}, quantity);
    for (; day != end; ++day) {
      quantity += day->quantity;
      if (!is_known) day->told_cost = 0;
    }
  }
  settle_like_lot(lines);
  return lines;
}

// `worth`: that comes into the lot, as the line's.
void follower::take(const lot_line& l, amount worth, const cost_split& like) {
  const amount before = worth_of(l);
  if (worth == before && is_made_up_like(l, worth, like)) return;
  if (filing && l.document == filing->document) {  // its lines aren't on file yet
    changed.insert_or_assign({l.document, l.line}, followed_line{l, worth});
    return;
  }
  if (l.kind != cost_of::sheet) {
    put(l, worth, like);
    return;
  }
  sheet_flow flow = flow_through(l);
  for (sheet_part& p : flow.to) p.is_told |= comes_like_lot(p);
  const bool is_lost = flow.to.empty() && !flow.from.empty() && flow.from[0].unposted_in;
  if (!is_lost && put(l, worth)) pass_on(flow, l, -before, -worth);
}

// What was there when somebody told the lot's cost goes on costing that, unless the documents tell more by
// now. `worth`: that it has by them. Gives how much more it is worth so.
amount told_part(const lot_line& told, amount quantity, amount worth) {
  constexpr amount per_cent = quantity_one * quantity_one / money_one;
  if (!told.told_cost) return told.worth;
  if (quantity <= 0) return 0;
  const amount more = rounded_product(told.told_cost, quantity, per_cent) - worth;
  if (std::abs(more - told.worth) <= rounding_of_cost(quantity)) return told.worth;
  return (more > 0) == told.is_more ? more : 0;
}

void follower::settle(mlDMA lot) {
  const std::vector<lot_line>& lines = lines_of(lot);
  const lot_documents documents(lines);
  amount quantity = 0, came = 0, brought = 0;
  cost_split made_up = {};                 // what was brought
  amount corrected = -unexplained(lines);  // the sales that follow explain late costs
  bool by_average = false;                 // seed was taken before it came, or before it was billed
  const lot_line *last = nullptr, *told = nullptr;
  for (const lot_line& l : lines) {
    quantity += l.quantity;
    by_average |= quantity < 0 || ((last || told) && l.worth && documents.is_bill(l));
    if (l.kind == cost_of::lot) {
      corrected += l.worth;
      if (l.is_told) told = &l;
    } else if (follows(l)) {
      if (l.quantity < 0 && (!last || !documents.goes_round(l))) last = &l;
    } else {
      came += l.quantity;
      brought += worth_of(l);
      add(made_up, split_of(l));
    }
  }
  if (brought < 0) return;
  const bool is_empty = quantity == 0, is_complete = quantity == stock_of(seed_goods(lot, db)),
             is_known = std::ranges::any_of(lines, [](const lot_line&l) { return l.told_cost != 0; });
  amount older = is_known ? 0 : corrected;  // nobody knows what they have told: they stay
  amount due_to_told = 0;
  amount worth = 0, left = brought;
  amount priced = came, price = brought;  // what the lot cost when there was something in it
  amount rounding = 0;                    // that the lines so far have left to the others
  if (!is_complete) made_up = {};         // nobody knows
  cost_split there_like = {};
  quantity = 0;
  for (const lot_line& l : lines) {
    const amount there = quantity;
    quantity += l.quantity;
    if (l.kind == cost_of::lot) {
      if (l.is_late) continue;
      const amount more = l.is_told && is_known ? told_part(l, quantity, worth) : std::exchange(older, 0);
      due_to_told += more;
      worth += more;
      left += more;
      add(there_like, split_like(more, l.cents));
      continue;
    }
    if (!follows(l)) {
      worth += by_average && came > 0 ? rounded_product(brought, l.quantity, came) : worth_of(l);
      add(there_like, split_of(l));
      continue;
    }
    if (came <= 0) continue;
    const bool by_worth = there > 0 && (!by_average || due_to_told);
    if (by_worth) {
      priced = there;
      price = worth;
    }
    if (is_empty && &l == last) continue;  // it takes what is left
    const bool takes_all = by_worth && quantity == 0;
    amount due = rounded_product(price, l.quantity, priced);
    const amount missed = std::abs(due - worth_of(l)),
                 share = by_worth ? rounded_product(rounding, std::abs(l.quantity), there) : 0;
    if (!takes_all && missed <= rounding_of_cost(l.quantity) + share) {
      due = worth_of(l);
      rounding += missed;
    }
    take(l, due, is_complete && by_worth ? there_like : made_up);
    add(there_like, split_of(l));
    worth += worth_of(l);
    left += worth_of(l);
  }
  if (is_empty && last && came > 0) take(*last, -left, made_up);
  worth_at_end[lot] = worth;
  kept.erase(lot);
  const amount more = due_to_told - corrected;
  if (told && is_complete && std::abs(more) > rounding + 1) kept.emplace(lot, followed_line{*told, more});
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
    p.row = n;
    p.variety = occ_value(sheet, at.variety, n);
    p.line = like;
    p.line.lot = occ_value(sheet, at.lot, n);
    p.line.kind = from ? cost_of::sheet : cost_of::sheet_made;
    p.line.line = 2 * (n + (from ? 0 : lines(of_from))) - 1;
    const std::string moved = text_in(sheet, at.moved, n);
    const int posting = static_cast<int>(number_in(entry.get(), seed_entry::text::line_posting, p.line.line));
    const lot_move m = stored_move(0, 0, moved);
    p.line.quantity = m.quantity;
    p.line.is_like_lot = m.like_lot;
    p.line.worth = !moved.empty() ? posted_by(m)
                   : posting      ? (from ? -1 : 1) * number_in(journal.get(), tj::text::amount, posting)
                                  : 0;
    p.cents = std::abs(worth_of(p.line));
    if (!moved.empty() && !posting) p.unposted_in = occ_value(sheet, at.stock_account, n);
    p.is_told = !from && !text_in(sheet, process::text::to_own_cost, n).empty();
    const quiet_units quiet;
    const seed_goods goods(p.line.lot ? p.line.lot : occ_value(sheet, at.variety, n), db);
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

// Seed whose move isn't posted takes its worth along, within an account.
sheet_flow follower::flow_through(const lot_line& l) const {
  const record_ptr sheet = read(db, l.document);
  if (!sheet) return {};
  sheet_flow flow{parts_of(sheet.get(), true, l), parts_of(sheet.get(), false, l)};
  const auto own = std::ranges::find(flow.from, l.line, [](const sheet_part& p) { return p.line.line; });
  const mlDMA account = own == flow.from.end() ? 0 : own->unposted_in;
  for (std::vector<sheet_part>* side : {&flow.from, &flow.to})
    std::erase_if(*side, [&](const sheet_part& p) { return p.unposted_in != account; });
  const auto spreads = [&](int field, const char* codes) {
    for (int n = occ_count(sheet.get(), field); n; --n)
      if (list_shares_item(occ_text(sheet.get(), field, n), codes)) return true;
    return false;
  };
  flow.is_unposted = account;
  flow.is_spread = spreads(process::text::types, "0,B,K,CMP") || spreads(process::text::to_classes, "K");
  return flow;
}

// What came out of the sheet costs more or less by what went in. What cost nothing yet is shared out by
// weight, unless each line costs what its own seed did.
void follower::pass_on(const sheet_flow& flow, const lot_line& changed_line, amount before, amount now) {
  const std::vector<sheet_part>& to = flow.to;
  amount taken_before = 0, given = 0, told = 0, rounding = 0;
  double pound_before = 0, pound_now = 0, pounds = 0;
  int source = 0;
  for (const sheet_part& p : flow.from) {
    taken_before += p.cents;
    rounding += rounding_of_cost(p.line.quantity);
    if (p.line.line != changed_line.line || p.pounds == 0) continue;
    pound_before = static_cast<double>(before) / p.pounds;
    pound_now = static_cast<double>(now) / p.pounds;
    source = p.row;
  }
  for (const sheet_part& p : to) {
    given += p.cents;
    (p.is_told ? told : rounding) += p.is_told ? p.cents : rounding_of_cost(p.line.quantity);
    pounds += p.is_told ? 0 : p.pounds;
  }
  constexpr double last_digit = 0.011;  // cents: costs have four decimals
  const bool is_each_by_itself = !flow.is_spread && !flow.is_unposted && !flow.is_merged();
  const auto is_made_of_it = [&](const sheet_part& p) {
    if (!is_each_by_itself || p.is_told || !source || p.pounds == 0 || flow.source_of(p) != source)
      return false;
    const double cent = 1 / p.pounds;  // for small quantities that is more
    return before ? std::abs(p.cost_of_pound() - pound_before) <= last_digit + cent : !p.cents;
  };
  const amount taken = taken_before - before + now;
  const bool is_by_line = std::ranges::any_of(to, is_made_of_it),
             was_all =
                 !is_by_line && (given > told || pounds > 0) && std::abs(taken_before - given) <= rounding;
  const auto is_close = [&](amount part, const sheet_part& p) {
    return std::abs(part - p.cents) <= rounding;
  };
  const auto by_weight = [&](amount sum, const sheet_part& p) {
    return static_cast<amount>(std::llround(static_cast<double>(sum) * p.pounds / pounds));
  };
  const bool is_even = pounds > 0 && std::ranges::all_of(to, [&](const sheet_part& p) {
                         return p.is_told || is_close(by_weight(given - told, p), p);
                       });
  const std::vector<amount> parts = flow.parted(taken, changed_line, now);
  const bool has_parts = was_all && !parts.empty() &&
                         std::ranges::equal(flow.parted(taken_before, changed_line, before), to, is_close);
  const auto gets = [&](const sheet_part& p) -> amount {
    if (is_by_line) return is_made_of_it(p) ? std::llround(p.pounds * pound_now) : p.cents;
    if (has_parts) return parts[&p - to.data()];
    if (was_all && p.is_told) return p.cents;
    if (was_all && is_even) return by_weight(taken - told, p);
    if (was_all) return rounded_product(taken - told, p.cents, given - told);
    const bool is_same =
        !p.is_told && pound_before > 0 && std::abs(p.cost_of_pound() - pound_before) <= last_digit;
    return is_same ? std::llround(p.pounds * pound_now) : p.cents;
  };
  std::vector<amount> cents;
  amount rest = taken;
  for (const sheet_part& p : to) rest -= cents.emplace_back(gets(p));
  if (is_by_line ? std::abs(rest) <= rounding : was_all) {
    std::size_t largest = to.size();
    for (std::size_t n = 0; n < to.size(); ++n)
      if ((is_by_line ? is_made_of_it(to[n]) : !to[n].is_told) &&
          (largest == to.size() || cents[n] > cents[largest]))
        largest = n;
    cents[largest] += rest;
  }
  for (std::size_t n = 0; n < to.size(); ++n) {
    const amount sign = to[n].line.worth < 0 ? -1 : 1;
    if (cents[n] != to[n].cents && put(to[n].line, sign * cents[n]) && to[n].line.lot)
      waiting.push_back(to[n].line.lot);
  }
}

// Seed may go round between lots on one day. What is left to share out shrinks each time.
void follower::run(mlDMA first) {
  constexpr int rounds = 100;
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
  for (const auto& [key, correction] : f.kept) lines.push_back(correction);
  std::ranges::stable_sort(lines, {}, [](const followed_line& l) { return l.line.day; });
  return lines;
}

bool keep_told_cost(int db, mlDMA lot, std::uint16_t otherwise, const refiled_moves* filing) {
  if (text_in(read(db, lot).get(), lot::text::told_cost).empty()) return true;
  follower f{db, filing};
  f.settle(lot);
  const auto kept = f.kept.find(lot);
  return kept == f.kept.end() || posting_lot_entries(db, [&] {
           const followed_line& correction = kept->second;
           return correct_lot_by(db, lot, correction.worth, correction.line.day, otherwise);
         });
}

amount worth_when_followed(int db, mlDMA lot) {
  follower f{db};
  f.settle(lot);
  return f.worth_at_end[lot];
}

// Another station may have corrected the same lots meanwhile: what they were told is worked out anew.
bool correct_followers(int db, const std::vector<followed_line>& lines) {
  const auto is_told = [](const followed_line& l) { return l.line.kind == cost_of::lot; };
  return posting_lot_entries(db, [&] {
    std::set<mlDMA> without_late;
    return std::ranges::all_of(lines,
                               [&](const followed_line& l) {
                                 return l.is_closed || is_told(l) ||
                                        put_line_worth(db, l.line, l.worth, l.like, without_late);
                               }) &&
           std::ranges::all_of(lines, [&](const followed_line& l) {
             return !is_told(l) || keep_told_cost(db, l.line.lot, today());
           });
  });
}

#include "follower.h"

#include <cmath>

bool follows(const lot_line& l) {
  if (l.is_first_stock) return false;
  return l.is_count || l.is_like_lot ||
         (l.quantity < 0 ? l.kind != cost_of::purchase : l.quantity && l.kind == cost_of::invoice);
}

// Of what is sold, or free, the lot tells how its cost is made up. A few cents are rounding.
static bool is_made_up_like(const lot_line& l, amount worth, const cost_split& like) {
  constexpr int rounding = 100;  // a part of the worth
  if ((l.kind != cost_of::invoice && l.kind != cost_of::purchase) || total(like) <= 0 ||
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

bool follower::put(const lot_line& l, amount worth, const cost_split& like, amount shown) {
  if (others_stay || !may_change_worth(db, l)) return false;
  const bool is_closed = !is_open(l.day), is_made_so = is_made_up_like(l, worth, like);
  if (worth == l.worth && is_made_so)
    changed.erase({l.document, l.line});
  else
    changed.insert_or_assign({l.document, l.line},
                             followed_line{l, worth, is_closed, is_made_so ? cost_split{} : like, shown});
  return !is_closed;
}

// `worth`: that comes into the lot, as the line's.
void follower::take(const lot_line& l, amount worth, const cost_split& like) {
  const amount before = worth_of(l);
  if (l.has_typed_cost) return;
  if (worth == before && is_made_up_like(l, worth, like)) return;
  if (is_filed_now(l)) {  // its lines aren't on file yet
    changed.insert_or_assign({l.document, l.line}, followed_line{l, worth});
    return;
  }
  if (l.kind != cost_of::sheet) {
    put(l, worth, like);
    return;
  }
  // Without postings only quantities move where nothing comes out.
  const sheet_flow& flow = flow_of(l.document);
  const auto own = std::ranges::find(flow.from, l.line, [](const sheet_part& p) { return p.line.line; });
  const mlDMA account = own == flow.from.end() ? 0 : own->unposted_in;
  const bool is_lost = account && !std::ranges::count(flow.to, account, &sheet_part::unposted_in);
  if (!is_lost && put(l, worth)) work_out(l.document, l.lot);
}

sheet_flow& follower::flow_of(mlDMA sheet) {
  const auto [at, is_new] = flows.try_emplace(sheet);
  if (is_new) at->second = read_flow(db, sheet);
  return at->second;
}

// Where nothing lay, a load costs what its grower's contract says. Where nobody knew yet what the lot costs,
// it is what the seed did of which this was made.
void follower::put_usual_cost(const sheet_flow& flow, sheet_part& p, const usual_cost& usual) const {
  if (!usual.lies_with_others && p.line.is_at_usual_cost) return;
  const bool is_by_contract = !usual.lies_with_others && p.under_contract > 0;
  p.at_lots_cost = is_by_contract ? 0 : static_cast<double>(usual.cents);
  p.cost_alone = p.under_contract > 0 ? std::optional(p.under_contract) : std::nullopt;
  if (p.at_lots_cost > 0 || is_by_contract) return;
  const std::optional<sheet_part> source = flow.source_of(p);
  if (source && source->pounds > 0)
    p.cost_alone = static_cast<double>(source->now) * p.pounds / source->pounds;
}

// What comes out of the sheet costs what its lots do, or what went in. `in_lot` is being settled just now:
// its lines that lean on it come later.
void follower::work_out(mlDMA sheet, mlDMA in_lot) {
  if (filing && sheet == filing->document) return;
  sheet_flow& flow = flow_of(sheet);
  for (sheet_part& p : flow.from) p.now = std::abs(worth_of(p.line));
  for (sheet_part& p : flow.to) {
    p.now = std::abs(worth_of(p.line));
    p.leans_on_lot = comes_like_lot(p);
    if (!p.leans_on_lot) continue;
    const auto usual = usual_costs.find({p.line.document, p.line.line});
    if (usual == usual_costs.end())
      waiting.push_back(p.line.lot);
    else
      put_usual_cost(flow, p, usual->second);
  }
  const std::vector<sheet_cost> costs = flow.costs_now();
  for (std::size_t n = 0; n < costs.size(); ++n) {
    const sheet_part& p = flow.to[n];
    const bool is_known = !p.leans_on_lot || usual_costs.contains({p.line.document, p.line.line});
    if (!is_known || costs[n].cents == p.now) continue;
    const amount sign = p.line.worth < 0 ? -1 : 1;
    if (put(p.line, sign * costs[n].cents, {}, costs[n].shown) && p.line.lot &&
        (p.line.lot != in_lot || !p.leans_on_lot))
      waiting.push_back(p.line.lot);
  }
}

// Seed may go round between lots on one day. What is left to share out shrinks each time; but not where a lot
// has given more than ever came, and gets some of that back. Then each round makes it dearer, nobody can tell
// what it has cost, and all stays as it was posted.
void follower::run(mlDMA first) {
  constexpr int rounds = 100, early_rounds = 5;
  constexpr amount dearer = 100;  // times
  std::map<mlDMA, amount> early;  // the largest change of each lot by then
  waiting.push_back(first);
  while (!waiting.empty() && !is_endless) {
    const mlDMA lot = waiting.front();
    waiting.pop_front();
    if (std::ranges::count(waiting, lot) || settled[lot] == rounds) continue;
    const amount before = worth_at_end[lot];
    settle(lot);
    const amount change = std::abs(worth_at_end[lot] - before);
    const int round = ++settled[lot];
    if (round <= early_rounds) early[lot] = std::max({early[lot], change, amount{money_one}});
    is_endless = change > dearer * early[lot] || (round == rounds && change > money_one);
  }
  if (!is_endless) return;
  changed.clear();
  kept.clear();
}

#include "following.h"

#include <cmath>
#include <deque>
#include <limits>
#include <map>
#include <set>
#include <span>
#include <utility>
#include "bookkit/bookkit.h"
#include "counted.h"
#include "filed_lines.h"
#include "inside.h"
#include "lot_entries.h"
#include "sheet_costs.h"
#include "slotio/items.h"
#include "tables/lot.h"
#include "when_filed.h"

namespace {

// What all lines of a lot come to.
struct lot_history {
  amount quantity = 0;             // that is left
  amount came = 0, brought = 0;    // but for lines that follow what the lot costs
  cost_split made_up = {};         // what was brought
  amount corrected = 0;            // by what its cost was corrected
  bool by_average = false;         // seed was taken before it came
  const lot_line* last = nullptr;  // that has taken some
  const lot_line* told = nullptr;  // somebody has told the cost

  // Of an empty lot the last line takes what is left, but for counts.
  const lot_line* takes_rest() const { return !quantity && last && !last->is_count ? last : nullptr; }
};

// Lines that came at what their lot cost when they were filed.
struct lines_like_lot {
  std::set<std::pair<mlDMA, int>> lines = {};
  std::optional<filed_lines> filed = {};  // all of the lot's, once one of these is asked for
};
struct usual_cost {
  amount cents;
  bool lies_with_others;
};

struct follower {
  int db;
  const refiled_moves* filing = nullptr;
  bool others_stay = false;  // whatever they should have cost
  std::map<std::pair<mlDMA, int>, followed_line> changed = {};
  std::map<mlDMA, std::vector<lot_line>> known = {};
  std::map<mlDMA, followed_line> kept = {};
  std::map<mlDMA, amount> worth_at_end = {};
  std::map<mlDMA, amount> missing = {};    // of what a lot should be worth, where its documents tell that
  std::map<mlDMA, double> last_cost = {};  // of a unit, when there was something in the lot
  std::map<mlDMA, int> settled = {};
  std::map<mlDMA, sheet_flow> flows = {};
  std::vector<std::pair<const lot_line*, late_cost>> rests = {};  // of sales at typed costs
  std::map<mlDMA, std::set<mlDMA>> sold_out_by = {};              // sales, by lot
  std::map<mlDMA, lines_like_lot> leaning = {};
  std::map<std::pair<mlDMA, int>, usual_cost> usual_costs = {};
  std::deque<mlDMA> waiting = {};

  void run(mlDMA lot);
  bool is_filed_now(const lot_line& l) const { return filing && l.document == filing->document; }
  amount worth_of(const lot_line& l) const {
    const auto at = changed.find({l.document, l.line});
    return at == changed.end() || at->second.is_closed ? l.worth : at->second.worth;
  }
  // But for what later counts have taken back.
  amount staying_worth_of(const lot_line& l) const {
    return variance_of(l) +
           (l.stays == l.quantity ? worth_of(l) : rounded_product(worth_of(l), l.stays, l.quantity));
  }
  amount variance_of(const lot_line& l) const {
    const auto at = changed.find({l.document, l.line});
    return at == changed.end() ? 0 : at->second.variance();
  }
  bool put(const lot_line&, amount worth, const cost_split& like = {}, amount shown = 0);
  cost_split split_of(const lot_line&) const;
  const std::vector<lot_line>& lines_of(mlDMA lot);
  bool put_in_order(std::span<lot_line> day, amount quantity) const;
  void note_like_lot(std::vector<lot_line>&, mlDMA lot);
  void price_like_lot(mlDMA lot, const std::vector<lot_line>&);
  void put_usual_cost(const sheet_flow&, sheet_part&, const usual_cost&) const;
  bool comes_like_lot(const sheet_part&);
  lot_history history_of(const std::vector<lot_line>&) const;
  void settle(mlDMA lot);
  void take(const lot_line&, amount cents, const cost_split& like);
  sheet_flow& flow_of(mlDMA sheet);
  void work_out(mlDMA sheet, mlDMA in_lot);
};

// What goes back to its vendor costs what the lot does, but for older returns that were filed at his price.
// So does what a customer brings back, seed that was put with what lay there, and what the vendor gave for
// nothing.
bool follows(const lot_line& l) {
  if (l.is_first_stock) return false;
  return l.is_count || l.is_like_lot ||
         (l.quantity < 0 ? l.kind != cost_of::purchase : l.quantity && l.kind == cost_of::invoice);
}

// A lot may be counted first, and get its first purchase on the same day. Of that nothing was there yet: what
// was found keeps its own cost.
void tell_first_stock(std::span<lot_line> lines) {
  for (lot_line& l : lines) {
    if (l.kind != cost_of::entry && l.quantity > 0) return;
    l.is_first_stock = l.is_count && l.quantity > 0 && l.known && !l.known->whole_day;
  }
}

// Of what is sold, or free, the lot tells how its cost is made up. A few cents are rounding.
bool is_made_up_like(const lot_line& l, amount worth, const cost_split& like) {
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

// What was there when somebody told the lot's cost goes on costing that, unless the documents tell more by
// now. `worth`: that it has by them. Gives how much more it is worth so.
amount told_part(const lot_line& told, amount quantity, amount worth) {
  if (!told.told_cost) return told.worth;
  if (quantity <= 0) return 0;
  const amount more = rounded_product(told.told_cost, quantity, units_in_cent) - worth;
  if (std::abs(more - told.worth) <= rounding_of_cost(quantity)) return told.worth;
  return (more > 0) == told.is_more ? more : 0;
}

// What lies in a lot while its documents are filed one after the other, had each been then as it is now.
struct filing_walk {
  const follower& f;
  filed_lines& filed;
  lot_documents documents;
  bool has_come;  // seed
  // Somebody has told what the lot costs: `quantity` lay there then, and was worth that by its documents.
  const lot_line* told = nullptr;
  amount quantity = 0, worth = 0;

  filing_walk(const follower& by, filed_lines& lines)
      : f(by), filed(lines), documents(lines.lines), has_come(lines.there.stock > 0) {}
  void pass(const lot_line&);
  void pass_bill(const lot_line&);
  void pass_seed(lot_line);
};

void filing_walk::pass(const lot_line& l) {
  lot_costs& there = filed.there;
  if (l.kind != cost_of::lot) {
    if (documents.is_bill(l))
      pass_bill(l);
    else
      pass_seed(l);
  } else if (l.is_told) {
    told = &l;
    quantity = there.stock;
    worth = total(there.worth);
    there.move(0, split_like(told_part(l, quantity, worth), l.cents));
  }
  has_come |= l.quantity > 0;
}

// One that comes for an empty lot is no stock. What somebody has told before may have known of it.
void filing_walk::pass_bill(const lot_line& l) {
  if (has_come && filed.there.stock <= 0) return;
  amount more = f.worth_of(l);
  if (told) {
    const amount known = told_part(*told, quantity, worth);
    worth += more;
    more += told_part(*told, quantity, worth) - known;
  }
  filed.there.move(0, split_like(more, l.cents));
}

void filing_walk::pass_seed(lot_line l) {
  lot_costs& there = filed.there;
  const auto is_typed = [&](const lot_line& sale) {
    return sale.document == l.returned_from && sale.has_typed_cost;
  };
  const bool came_back = l.returned_from && std::ranges::any_of(filed.lines, is_typed);
  l.worth = f.worth_of(l);
  if (follows(l) && !l.has_typed_cost && !came_back)
    there.move(l.quantity, there.worth_of_part(l.quantity));
  else
    there.move(l.quantity, (l.quantity < 0 ? filed.settle(l) : filed.settle_purchase(l)).cents);
}

// These lines cost what the lot would have cost when they were filed.
void follower::price_like_lot(mlDMA lot, const std::vector<lot_line>& lines) {
  const auto at = leaning.find(lot);
  if (at == leaning.end()) return;
  lines_like_lot& like = at->second;
  if (!like.filed) like.filed.emplace(db, seed_goods(lot, db), lines);
  filed_lines& filed = *like.filed;
  const lot_costs before = filed.there;
  if (!filed.has_known_cost) {
    filed.there.per_unit = {};
    filed.there.worth = {};
  }
  filing_walk walk(*this, filed);
  lot_costs others = filed.there;  // than what the document brings itself
  mlDMA document = 0;
  for (const lot_line& l : filed.lines) {
    if (std::exchange(document, l.document) != l.document) others = filed.there;
    if (like.lines.contains({l.document, l.line})) {
      const amount cents = total(others.worth_of_part(l.quantity));
      usual_costs[{l.document, l.line}] = {cents, others.stock > 0};
      if (l.kind == cost_of::sheet_made)
        work_out(l.document, lot);
      else if (others.stock > 0)
        take(l, cents, {});
    }
    walk.pass(l);
  }
  filed.there = before;
}

bool follower::comes_like_lot(const sheet_part& p) {
  if ((!p.line.is_like_lot && !p.line.is_at_usual_cost) || !p.line.lot) return false;
  lines_of(p.line.lot);
  const auto at = leaning.find(p.line.lot);
  return at != leaning.end() && at->second.lines.contains({p.line.document, p.line.line});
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
  p.cost_alone = p.under_contract;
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

lot_history follower::history_of(const std::vector<lot_line>& lines) const {
  const lot_documents documents(lines);
  lot_history all;
  all.corrected = -unexplained(lines);  // the sales that follow explain late costs
  for (const lot_line& l : lines) {
    all.quantity += l.stays;
    all.by_average |= all.quantity < 0;
    if (l.kind == cost_of::lot) {
      if (!l.is_final()) all.corrected += l.worth;
      if (l.is_told) all.told = &l;
    } else if (follows(l)) {
      if (l.stays < 0 && (!all.last || !documents.goes_round(l))) all.last = &l;
    } else {
      all.came += l.stays;
      all.brought += staying_worth_of(l);
      add(all.made_up, split_of(l));
    }
  }
  return all;
}

// Goes through the lines of one lot in their order, and gives those that follow what the lot costs then.
struct lot_walk {
  struct typed_sale {
    const lot_line* last = nullptr;
    amount price = 0, priced = 0;    // of the lot, before the sale
    amount quantity = 0, worth = 0;  // of all of its lines
    bool is_typed = false;           // it still is
    amount rest = 0;                 // that it would leave in the lot
  };
  follower& f;
  mlDMA lot;
  lot_history all;
  bool is_complete;      // the documents explain all that is there
  bool knows_told;       // by how much the cost differed that somebody has told
  amount older;          // corrections of which nobody knows what was told: they stay
  amount posted = 0;     // what all lines come to
  amount price, priced;  // what the lot cost when there was something in it: cents, and for how much

  amount quantity = 0, worth = 0;  // that is there
  cost_split there_like = {};      // what that is made up like
  amount left = 0;                 // of all that came
  amount due_to_told = 0;
  amount rounding = 0;  // that the lines so far have left to the others
  counted_so_far counts = {};
  std::map<mlDMA, typed_sale> typed = {};
  std::vector<const lot_line*> returned = {};  // what customers have brought back of those
  // For seed that came before; the bill has so much less.
  std::map<const lot_line*, amount> billed_later = {};

  lot_walk(follower&, mlDMA lot, const std::vector<lot_line>&);
  void note_typed_sales(const std::vector<lot_line>&);
  void share_late_bills(const std::vector<lot_line>&);
  void pass(const lot_line&);
  void pass_correction(const lot_line&);
  void pass_own_cost(const lot_line&);
  void pass_taken(const lot_line&, amount there, bool by_worth);
  void settle_typed(typed_sale&);
  void settle_returned(const lot_line&);
  void keep(amount cents) {
    worth += cents;
    left += cents;
  }
  void end();
};

lot_walk::lot_walk(follower& by, mlDMA address, const std::vector<lot_line>& lines)
    : f(by),
      lot(address),
      all(by.history_of(lines)),
      is_complete(all.quantity == stock_of(seed_goods(address, by.db))),
      knows_told(std::ranges::any_of(lines, [](const lot_line& l) { return l.told_cost != 0; })),
      older(knows_told ? 0 : all.corrected),
      price(all.brought),
      priced(all.came),
      left(all.brought) {
  if (!is_complete) all.made_up = {};  // nobody knows
  for (const lot_line& l : lines) posted += l.worth;
  share_late_bills(lines);
  note_typed_sales(lines);
  if (!typed.empty() && !f.sold_out_by.contains(lot))
    f.sold_out_by.emplace(lot, sales_that_sold_out(f.db, {lot, f.db}, lines));
}

// What was billed when some of the seed had been taken, or somebody had told its cost, counts for all that
// had come until then.
void lot_walk::share_late_bills(const std::vector<lot_line>& lines) {
  const lot_documents documents(lines);
  std::vector<const lot_line*> came;
  amount quantity = 0;
  bool was_used = false;
  for (const lot_line& l : lines) {
    was_used |= l.stays < 0 || l.is_told;
    if (was_used && quantity > 0 && documents.is_bill(l)) {
      amount rest = f.worth_of(l);
      billed_later[&l] -= rest;
      for (const lot_line* seed : came) {
        const amount part =
            seed == came.back() ? rest : rounded_product(f.worth_of(l), seed->stays, quantity);
        billed_later[seed] += part;
        rest -= part;
      }
    }
    if (l.kind == cost_of::lot || follows(l) || l.stays <= 0) continue;
    came.push_back(&l);
    quantity += l.stays;
  }
}

void lot_walk::note_typed_sales(const std::vector<lot_line>& lines) {
  std::set<mlDMA> are_typed;
  for (const lot_line& l : lines)
    if (l.kind == cost_of::invoice && l.quantity < 0 && (l.has_typed_cost || l.late.cents))
      are_typed.insert(l.document);
  for (const lot_line& l : lines) {
    if (l.kind != cost_of::invoice || l.quantity >= 0 || !are_typed.contains(l.document)) continue;
    typed_sale& sale = typed[l.document];
    sale.last = &l;
    sale.quantity += l.quantity;
    sale.worth += l.worth;
    sale.rest += l.late.cents;
    sale.is_typed |= l.has_typed_cost;
  }
  for (const lot_line& l : lines)
    if (!l.has_typed_cost && typed.contains(l.returned_from)) returned.push_back(&l);
}

void lot_walk::pass(const lot_line& l) {
  const amount there = quantity;
  quantity += l.stays;
  if (l.kind == cost_of::lot) return pass_correction(l);
  if (!follows(l)) return pass_own_cost(l);
  if (all.came <= 0) return;
  const bool by_worth = there > 0 && (!all.by_average || due_to_told);
  if (by_worth) {
    priced = there;
    price = worth;
  }
  const auto sale = typed.find(l.document);  // at its first line
  if (sale != typed.end() && !sale->second.priced) {
    sale->second.price = price;
    sale->second.priced = priced;
  }
  if (&l == all.takes_rest() && !l.has_typed_cost) return;
  pass_taken(l, there, by_worth);
  if (sale != typed.end() && sale->second.last == &l) settle_typed(sale->second);
}

// A sale at a typed cost has sold the lot out, or oversold it: what is there costs what it did before. The
// rest of that is a variance.
void lot_walk::settle_typed(typed_sale& sale) {
  const lot_line& l = *sale.last;
  const bool sells_out = quantity <= 0 || f.sold_out_by[lot].contains(l.document);
  const amount rest = !is_open(l.day) ? l.late.cents
                      : sells_out     ? worth - rounded_product(sale.price, quantity, sale.priced)
                                      : 0;
  f.rests.emplace_back(&l, sells_out ? late_cost{l.quantity, rest} : late_cost{});
  sale.rest = rest;
  keep(-rest);
}

// What a customer brings back takes its part of that along.
void lot_walk::settle_returned(const lot_line& l) {
  const typed_sale& sale = typed.at(l.returned_from);
  const amount rest = is_open(l.day) ? rounded_product(sale.rest, l.quantity, sale.quantity) : l.late.cents;
  f.rests.emplace_back(&l, rest ? late_cost{l.quantity, rest} : late_cost{});
  keep(-rest);
}

void lot_walk::pass_correction(const lot_line& l) {
  if (l.is_late) return;
  const amount more = l.is_told && knows_told ? told_part(l, quantity, worth) : std::exchange(older, 0);
  due_to_told += more;
  keep(more);
  add(there_like, split_like(more, l.cents));
}

void lot_walk::pass_own_cost(const lot_line& l) {
  const bool by_average = all.by_average && all.came > 0;
  const auto later = billed_later.find(&l);
  worth += by_average ? rounded_product(all.brought, l.stays, all.came)
                      : f.staying_worth_of(l) + (later == billed_later.end() ? 0 : later->second);
  if (l.is_first_stock) counts.add({l.quantity, l.cents});
  add(there_like, f.split_of(l));
}

// What is taken, or was counted. `there`: before it. What was posted may be a cent off.
void lot_walk::pass_taken(const lot_line& l, amount there, bool by_worth) {
  const counted_seed back = l.is_count ? counts.take_back(l.quantity) : counted_seed{};
  const amount beyond = l.quantity - back.quantity;
  const auto sale = typed.find(l.returned_from);
  const bool was_typed = sale != typed.end() && sale->second.is_typed;  // it comes back at that cost
  amount due = was_typed ? rounded_product(sale->second.worth, l.quantity, sale->second.quantity)
                         : total(back.cents) + rounded_product(price, beyond, priced);
  const bool is_exact = !beyond || (by_worth && quantity == 0);
  const amount missed = std::abs(due - f.worth_of(l)),
               share = by_worth ? rounded_product(rounding, std::abs(l.quantity), there) : 0;
  if (!is_exact && missed <= rounding_of_cost(l.quantity) + share) {
    due = f.worth_of(l);
    rounding += missed;
  }
  f.take(l, due, is_complete && by_worth ? there_like : all.made_up);
  if (const auto at = f.changed.find({l.document, l.line}); at != f.changed.end())
    at->second.taken_back = back.quantity;
  const amount cents = f.worth_of(l) - total(back.cents),
               part = beyond ? rounded_product(cents, l.stays, beyond) : 0, staying = part + f.variance_of(l);
  if (l.is_count) {
    counts.add({l.stays, split_like(staying, l.cents)});
    counts.add({beyond - l.stays, split_like(cents - part, l.cents)});
  }
  add(there_like, split_like(staying, f.split_of(l)));
  keep(staying);
}

void lot_walk::end() {
  for (const lot_line* l : returned) settle_returned(*l);
  if (const lot_line* const last = all.takes_rest(); last && all.came > 0) f.take(*last, -left, all.made_up);
  f.worth_at_end[lot] = worth;
  if (price > 0 && priced > 0) f.last_cost[lot] = cost_of_part(price, priced);
  f.kept.erase(lot);
  const amount more = due_to_told - all.corrected;
  if (all.told && is_complete && std::abs(more) > rounding + 1)
    f.kept.emplace(lot, followed_line{*all.told, more});
  const bool is_unknown = quantity && all.came <= 0;  // what an oversold lot costs
  if (!is_complete || is_unknown) return;
  const amount told = f.kept.contains(lot) ? f.kept.at(lot).worth : 0,
               beside = (quantity ? worth : 0) - posted - told;
  f.missing[lot] = std::abs(beside) > rounding + 1 ? beside : 0;
}

void follower::settle(mlDMA lot) {
  const std::vector<lot_line>& lines = lines_of(lot);
  price_like_lot(lot, lines);
  lot_walk walk(*this, lot, lines);
  if (walk.all.brought < 0) return;
  for (const lot_line& l : lines) walk.pass(l);
  walk.end();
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

amount followed_line::variance() const {
  const amount beyond = line.quantity - taken_back;
  if (!is_closed || !beyond || line.kind == cost_of::sheet_made) return 0;
  return rounded_product(worth - line.worth, line.stays, beyond);
}

std::vector<followed_line> lines_that_follow(int db, mlDMA lot, const refiled_moves* filing) {
  follower f{db, filing};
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
    const bool is_filed = filing && l.line.document == filing->document;
    return !l.is_closed && !is_filed && TestLock(db, l.line.document, 0, nullptr, 0, nullptr);
  });
}

bool settle_typed_costs(int db, mlDMA lot, const refiled_moves* filing) {
  follower f{.db = db, .filing = filing, .others_stay = true};
  f.settle(lot);
  return std::ranges::all_of(f.rests, [&](const auto& sale) {
    const auto& [l, rest] = sale;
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
  if (!filing) f.settle(lot);
  const auto missing = f.missing.find(lot);
  const amount more = missing == f.missing.end() ? kept_out - unexplained(lines) : missing->second;
  const auto last = std::ranges::find(lines.rbegin(), lines.rend(), cost_of::lot, &lot_line::kind);
  return correct_lot_by(db, lot, more, last == lines.rend() ? today() : last->day) &&
         settle_last_cost(db, lot, f);
}

// Another station may have corrected the same lots meanwhile: what they were told is worked out anew.
bool correct_followers(int db, mlDMA asked, const std::vector<followed_line>& lines,
                       const refiled_moves* filing) {
  const auto is_told = [](const followed_line& l) { return l.line.kind == cost_of::lot; };
  const auto is_filed = [&](const followed_line& l) { return filing && l.line.document == filing->document; };
  return posting_lot_entries(db, [&] {
    std::map<mlDMA, amount> kept_out = {{asked, 0}};
    for (const followed_line& l : lines) {
      if (l.line.lot) kept_out[l.line.lot] += l.variance();
      if (!l.is_closed && !is_told(l) && !is_filed(l) &&
          !put_line_worth(db, l.line, l.worth, l.like, l.shown))
        return false;
    }
    for (const auto& [lot, cents] : kept_out)
      if (!settle_typed_costs(db, lot, filing) || !settle_worth(db, lot, cents, filing)) return false;
    return std::ranges::all_of(lines, [&](const followed_line& l) {
      return !is_told(l) || keep_told_cost(db, l.line.lot, today(), filing);
    });
  });
}

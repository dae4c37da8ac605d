// What follows when the cost of one lot changes, from lot to lot: see following.h.
#pragma once
#include <deque>
#include <map>
#include <set>
#include <span>
#include "filed_lines.h"
#include "following.h"
#include "sheet_costs.h"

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
  bool is_endless = false;  // costs go round between lots, and grow each time: nothing follows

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

// What goes back to its vendor costs what the lot does, but for older returns that were filed at his price.
// So does what a customer brings back, seed that was put with what lay there, and what the vendor gave for
// nothing.
bool follows(const lot_line& l);
// What was there when somebody told the lot's cost goes on costing that, unless the documents tell more by
// now. `worth`: that it has by them. Gives how much more it is worth so.
amount told_part(const lot_line& told, amount quantity, amount worth);

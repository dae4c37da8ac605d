/*
 * Moves what a sale posted without a centre onto the centres of its lines. The lines are first
 * summed by centre; then tax, payment and the part paid by card are divided in proportion to those
 * sums, and one walk over the centres gives each its costs and its shares of the foot. Taking the
 * shares from none comes last, once all have been given.
 */
#include "department_shares.h"

#include <algorithm>
#include <utility>

#include "postings/parted.h"

namespace {

struct department {
  amount sales = 0, taxed = 0;
  std::map<mlDMA, amount> costs = {};  // by account: what was posted without a centre
};

std::vector<std::pair<mlDMA, department>> departments_of(const std::vector<department_sale>& lines) {
  std::vector<std::pair<mlDMA, department>> all;
  for (const department_sale& line : lines) {
    if (!line.centre) continue;
    const auto own = std::ranges::find(all, line.centre, &std::pair<mlDMA, department>::first);
    department& d = (own != all.end() ? *own : all.emplace_back(line.centre, department{})).second;
    d.sales += line.sold;
    if (line.is_taxed) d.taxed += line.sold;
    for (const posting_line& cost : line.costs)
      if (!cost.part[0]) d.costs[cost.account] += cost.amount;
  }
  return all;
}

}

void share_out_sale(journal_entry& e, const std::vector<department_sale>& lines, const sale_foot& foot) {
  amount taxed = 0;
  // Lines without a centre count here, though departments_of skips them, so their part of the tax
  // stays with none.
  for (const department_sale& line : lines)
    if (line.is_taxed) taxed += line.sold;
  const amount total = foot.paid.amount + foot.owed.amount;
  // A tax line that has a centre already leaves 0 to share out.
  parted taxes{foot.tax.part[0] ? 0 : -foot.tax.amount, taxed}, payments{foot.paid.amount, total},
      in_drawer{foot.paid.amount - foot.by_card.amount, total};
  centre_shares shares{e};
  for (const auto& [centre, d] : departments_of(lines)) {
    const amount tax = taxes.next(d.taxed), charged = d.sales + tax,
                 paid = foot.owed.amount ? payments.next(charged) : charged,
                 card = foot.by_card.amount ? paid - in_drawer.next(charged) : 0;
    for (const auto& [account, cost] : d.costs) shares.give(account, centre, cost);
    // With sales of 100, tax 8, paid 60 and 20 of that by card, the four shares are -8, 40, 20 and
    // 48. They add up to the sales, however the payment is split.
    shares.give(foot.tax.account, centre, -tax);
    shares.give(foot.paid.account, centre, paid - card);
    shares.give(foot.by_card.account, centre, card);
    shares.give(foot.owed.account, centre, charged - paid);
  }
  shares.take_from_none();
}

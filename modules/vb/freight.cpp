// A freight amount is shared out among the lines by the weight of what they have received.
#include <functional>
#include <numeric>
#include <utility>

#include "alerts/alerts.h"
#include "get/common.h"
#include "modules/document/job_bills.h"
#include "modules/document/typed.h"
#include "screen/screen.h"
#include "tables/inventory.h"
#include "vb.h"

namespace {

constexpr amount weight_of_anything_else = 2 * quantity_one;

amount unit_weight(const record_buffer* item) {
  if (!item) return weight_of_anything_else;
  const auto number = [&](int field, amount if_0) {
    const amount n = number_in(item, field);
    return n ? n : if_0;
  };
  return number(inventory::text::weight, quantity_one) +
         scaled_product(number_in(item, inventory::text::weight_part), quantity_one,
                        number(inventory::text::weight_divisor, quantity_one));
}

// By line. What nothing has come of bears no freight. `former`: the quantity of a `corrected` line before.
std::vector<amount> weights_of(const vb_block& m, int corrected = 0, amount former = 0) {
  std::vector<amount> weights(last_line(m) + 1);
  for (int line = 1; line < std::ssize(weights); ++line) {
    const amount quantity = line == corrected ? former : line_quantity(m, line);
    const bool is_text = m.own.received.empty(line) && m.at.price.empty(line) && m.at.amount.empty(line);
    if (is_text || quantity <= 0) continue;
    const record_ptr item = get::read(T_ITEM, m.at.item.link(line));
    weights[line] = std::max<amount>(scaled_product(unit_weight(item.get()), quantity, quantity_one), 0);
  }
  return weights;
}

// The last line bears what the rounding leaves. Empty: none can bear any.
std::vector<amount> shares_of(amount freight, const std::vector<amount>& weights) {
  const amount total = std::accumulate(weights.begin(), weights.end(), amount{});
  if (!total) return {};
  const int last =
      weights.rend() - std::ranges::find_if(weights.rbegin(), weights.rend(), std::identity()) - 1;
  std::vector<amount> shares(weights.size());
  amount left = freight;
  for (int line = 1; line < last; ++line) {
    shares[line] = scaled_product(freight, weights[line], total);
    left -= shares[line];
  }
  shares[last] = left;
  return shares;
}

void put_share(const vb_block& m, int line, amount share) {
  add_to_amount(m, line, share - m.own.freight_share.number(line));
  put_money_or_none(m, m.own.freight_share, share, line);
}

// False: none can bear any.
bool share_out(const vb_block& m, amount freight) {
  const std::vector<amount> shares = shares_of(freight, weights_of(m));
  for (int line = 1; line < std::ssize(shares); ++line)
    if (shares[line] != m.own.freight_share.number(line)) put_share(m, line, shares[line]);
  return !shares.empty();
}

// The others bear what it has borne. When nothing is left that could, the freight is to be spread once more.
// What somebody has typed for a line goes with it.
void hand_on_share(vb_block& m, int gone) {
  std::vector<amount> weights = weights_of(m);
  if (gone >= std::ssize(weights) || is_typed(m.own.freight_share, gone)) return;
  amount freight = m.own.freight_share.number(gone);
  if (!freight) return;
  put_share(m, gone, 0);
  weights[gone] = 0;
  const std::vector<amount> shares = shares_of(freight, weights);
  for (int line = 1; line < std::ssize(weights); ++line) {
    const amount share = m.own.freight_share.number(line);
    if (shares.empty()) freight += share;
    if (const amount now = shares.empty() ? 0 : share + shares[line]; now != share) put_share(m, line, now);
  }
  if (shares.empty()) put_money_or_none(m, m.bill.freight, m.bill.freight.number() + freight);
}
}

int spread_freight() {
  vb_block& m = bill();
  const amount freight = m.bill.freight.number();
  if (!freight || !document_edited(m)) return 0;
  if (!share_out(m, freight)) return 0;
  clear_money(m, m.bill.freight);
  calculate_totals(m);
  current_pws()->lower(flag::changed);
  return 0;
}

// What somebody has typed is no spread freight, though it may come to the same.
bool bears_by_weight(const vb_block& m, int line, amount quantity) {
  const column shares(0, m.own.freight_share);
  const amount freight = shares.total();
  if (!freight) return false;
  const std::vector<amount> by_weight = shares_of(freight, weights_of(m, line, quantity));
  for (int n = 1; n < std::ssize(by_weight); ++n)
    if (by_weight[n] != shares.number(n) || is_typed(m.own.freight_share, n)) return false;
  return !by_weight.empty();
}

amount freight_spread(const vb_block& m) { return column(0, m.own.freight_share).total(); }

void share_by_weight(const vb_block& m) { share_out(m, freight_spread(m)); }

void spread_on_new_lines(const vb_block& m, amount freight) {
  if (freight && !share_out(m, freight))
    put_money_or_none(m, m.bill.freight, m.bill.freight.number() + freight);
}

void share_among_pieces(const vb_block& m, int first, int last) {
  amount left = m.own.freight_share.number(first);
  for (int line = last; left && line >= first; --line) {
    const amount share = rounded_quotient(left, line - first + 1);
    put_share(m, line, share);
    left -= share;
  }
}

void note_change(vb_block& m) {
  if (!bill_edited(m) || !is_in_lines(m)) return;
  const PWS* task = current_pws();
  if (task->reqevent == field_event::delete_line) hand_on_share(m, task->curline);
  if (task->reqevent == field_event::copy_line) m.copied_line = task->curline;
}

// The copy stands below its original, and has brought no freight of its own.
void follow_lines(vb_block& m) {
  const int copied = std::exchange(m.copied_line, 0), copy = copied + 1;
  if (copied && m.own.freight_share.number(copy)) put_share(m, copy, 0);
  add_up(m);
  if (!copied) return;
  redisplay();
  ask_for_price_of_copy({m.own.job_amount, m.own.job_margin}, copy);
}

// The lines of a seed sale as they stand on its screen, for whoever adds them up. Each column is read once,
// and so is each lot.
//
// A mix stands above its components, which are all lines of seed that follow it. It has their quantity and
// their price, and they add nothing of their own.
#pragma once
#include "grkit/line_worth.h"
#include "modules/document/records.h"
#include "seed_sales.h"

struct sold_lines {
  explicit sold_lines(const seed_sale_block&, record_handle screen = 0);

  const seed_goods& goods(int line);
  seed_unit unit(int line) const { return {units[line].empty() ? "L" : units[line], packages[line]}; }
  // Quantity and price stand for pure live seed.
  bool is_pure(int line) const { return !pure[line].empty() && !is_by_area(units[line]); }
  bool is_mix(int line);
  bool is_component(int line);   // if it follows a mix
  int mix_above(int line);       // 0: it isn't part of one
  std::vector<int> mixes();      // for each line that of which it is part; 0: none. The first is for line 1
  std::size_t grouping();        // of the mixes, in a number
  std::size_t parts();           // what their components are, likewise
  bool goes_on(int line);        // with the one above: code "+", the same seed and price
  std::vector<amount> worths();  // as worth_of_lines

  int changed_mix(seed_sale_block&);  // whose component is being changed; 0: none
  // What a component was changed to changes its mix: quantity, price and cost. Gives what they are worth
  // together.
  amount settle_mix(int head);
  amount quantity_of_mix(int head);
  amount ordered_of_mix(int head);
  amount cost_of_mix(int head);  // for one of its units, what its components cost
  bool costs_its_parts(int head);  // nobody has typed another price for the mix
  // Or it did for another quantity: there the cents of the components were rounded otherwise.
  bool has_cost_its_parts(int head);
  // Lines have come, gone or lost their variety: a mix that has other components now has other figures, too.
  // False: all belong where they did.
  bool settle_regrouped(std::size_t& grouping);
  void note_agreed(seed_sale_block&);                // once all mixes are settled
  bool has_own_price(int mix);                       // not that of another, whose components it has now
  bool has_agreed_price(int mix);                    // for the components that it has
  void keep_agreed_price(int mix);                   // of these, one was wrong and is put right
  double bulk_quantity(int line, const seed_unit&);  // in that unit
  double weigh(int line);  // in pounds; remembered for put_weights
  void put_weights() const;

  const seed_sale_block& m;
  record_handle screen;
  bool takes_discounts = true;
  column shipped, prices, exact_prices, discounts, told_discounts;
  const column taxable, units, packages, pure, shares, amounts, codes;
  int count;

 private:
  amount worth_of_parts(int head);
  void leave_discount_to_parts(int head);
  agreed_mix mix_on(int head);
  agreed_mix* agreed_for(int head);  // null: nothing is, or not for these components
  void note_typed_terms();           // of a mix, while a component may be wrong
  column weights, prices_of_pound;
  goods_at_hand known;
};

std::string pounds_text(double pounds);
amount sum_of_lines(const seed_sale_block&);  // their amounts: for `summed`, once they are settled
// Those that go on with it may be worth a cent more or less now.
void renew_lines_below(const seed_sale_block&, int line);
// The current line sells below its cost: told once for each line.
void warn_of_cost(seed_sale_block&);
// That cost what their components do.
std::vector<int> mixes_at_parts(const seed_sale_block&);
std::vector<int> mixes_once_at_parts(const seed_sale_block&);  // see has_cost_its_parts
void settle_mixes(const seed_sale_block&, const std::vector<int>&);
// `quantity` times `now` / `before`. It may have been rounded: 4.6667 of 7 are 2,000 of 3,000, not
// 2,000.0143.
amount rescaled(amount quantity, amount now, amount before);
// A quantity was typed for a mix, in the column `typed`: its components have there what they were ordered
// with, in proportion. Emptied is 0, and the next quantity brings them back. `shipped_before`: what was
// shipped of the mix until then.
void take_parts_along(seed_sale_block&, int head, field typed, const std::string& shipped_before,
                      const std::function<void(int part)>& part_typed);
amount put_vat(const sold_lines&, int line, amount worth);  // its value added tax

// Prices go by all that was ordered, however much of it is shipped now, or still open. While this lives, all
// is.
struct shipped_whole {
  explicit shipped_whole(const seed_sale_block& sale) : m(sale), shipped(0, m.at.shipped) {
    const bool is_order = !m.at.credited;
    for (int line = 1, lines = last_line(m); line <= lines; ++line) {
      const amount ordered = m.at.ordered.quantity(line), now = m.at.shipped.quantity(line);
      if (!m.at.ordered.empty(line) && (is_order || std::abs(ordered) > std::abs(now)))
        m.at.shipped.put(m.at.ordered.text(line), line);
    }
  }
  ~shipped_whole() { shipped.put_into(0, m.at.shipped); }
  shipped_whole(const shipped_whole&) = delete;
  shipped_whole& operator=(const shipped_whole&) = delete;

  bool is_less(int line) const { return shipped[line] != m.at.shipped.text(line); }

  const seed_sale_block& m;
  const column shipped;
};

// The lines of a credited invoice, and how much each has left that can come back.
#pragma once
#include "credited.h"
#include "sums.h"

double in_own_unit(const seed_goods&, double quantity, const seed_unit&);

struct sold_lines_of {
  sold_lines_of(const seed_sale_block& m, const record_buffer* sale, int line)
      : variety(m.at.item.link(line)),
        lot(m.at.lot().link(line)),
        goods(goods_of(m, line)),
        mixes(sold_lines(m).mixes()),
        in_mix(is_in_mix(line)) {
    read(sale);
  }
  const mlDMA variety, lot;
  const seed_goods goods;
  const std::vector<int> mixes;  // on the screen
  const bool in_mix;
  bool sold_both_ways = false;  // alone and in a mix, where it has another price: each comes back as it went
  std::vector<sold_part> left = {};

  bool is_in_mix(int line) const { return line <= std::ssize(mixes) && mixes[line - 1]; }
  bool is_on_screen(const seed_sale_block& m, int n) const {
    return m.at.item.link(n) == variety && m.at.lot().link(n) == lot &&
           (!sold_both_ways || is_in_mix(n) == in_mix);
  }

  double quantity_on(const record_buffer* invoice, int n) const;
  bool is_on(const record_buffer* invoice, int n) const;

  // Where it hasn't sold that lot, another one of the variety has come back as this.
  void read(const record_buffer* sale);
  // What a memo has brought back was on a line that has charged what it gives back. For those that don't say.
  bool take_as_charged(const record_buffer* sale, const record_buffer* memo, int at, double quantity);
  // As they were noted when that much came back. None: it was another quantity, or they have less left by
  // now.
  std::vector<sold_part> take_noted(const record_buffer* sale, const std::string& note, double quantity);
  std::vector<sold_part> take(double quantity);
};

// The lines of the invoice that lower the price of the one above them: by their number, or where an order has
// brought them, by their name.
std::vector<int> discounts_below(const record_buffer* sale, int item);

record_ptr credited_sale(const seed_sale_block&);  // null: none is named, or a memo
// Which of its lines had what comes back on this one.
std::vector<sold_part> sold_on(const seed_sale_block&, const record_buffer* sale, int line);
// "2:5 3:1.5": five units of the lot of the invoice's line with the number 2, and one and a half of another
// one.
std::string noted(const record_buffer* sale, std::span<const sold_part>);
// Without the department, where that was the one of the whole invoice: a memo has its own in its head.
composite_account account_on(const record_buffer* sale, const record_buffer* journal, int line);
int line_saying(const record_buffer* sale, const std::string& words);
bool is_same(amount price, amount charged);
bool has_price(const seed_sale_block&, int line, const sold_for&);

// What the lines of an order wait for: for those files that open_orders.h tells about, and for invoices that
// name another order when they are filed already.
#pragma once
#include "open_orders.h"

// What a line of an order or of an invoice is for.
struct line_goods {
  mlDMA item, marks[3];  // serial number, lot, location
  std::string description;
  amount price;
  bool is_summary;  // of hidden lines, or its reversal
  mlDMA kit = 0;    // that the line is a component of
};

std::vector<line_goods> goods_on_lines(const record_buffer*, const goods_fields&, int lines);  // from 1
// Goods in a kit are for that kit: they don't serve who waits for them by themselves, or in another one.
bool are_the_same(const line_goods&, const line_goods&);
// A service is known by its words: this line of the order, or else another one that has them. 0: none.
int line_with_words(const order_kind&, const record_buffer* order, const std::string& words, int line);

// By line from 1. The rest of a line is below 0 when too many have come: then it is open for nothing, and has
// that excess.
struct open_lines {
  open_lines(const order_kind&, const record_buffer* order);

  int lines() const { return open.lines(); }
  amount rest(int line) const { return open.quantity(line) - excess.quantity(line); }
  void put_rest(int line, amount rest);
  void take(int line, amount quantity);  // has come of it; below 0: has gone back
  bool is_summary(int line) const;
  void settle_summaries();
  void put_into(const order_kind&, record_buffer* order);

  column ordered, open, excess, codes;
};
amount still_awaited(amount rest, amount ordered);  // of a rest that may be below 0
// What has come too many on one line serves another that waits for the same goods.
void share_excess(open_lines&, const std::vector<line_goods>& wanted);
// Once excess was shared, a line may get back more than was ordered on it, and another one that much less.
void share_what_came_back(open_lines&, const std::vector<line_goods>& wanted);

// A line has its number from its first delivery on, by which invoices remember it.
column numbered_lines(const order_kind&, record_buffer* order);  // all have theirs then
// The line of the stored order that has this number. 0: nothing has come of it yet.
int line_numbered(const order_kind&, const record_buffer* order, const std::string& id);
// What the invoice has brought, by line of the order. Without an invoice, nothing.
std::vector<amount> served_by(const order_kind&, const record_buffer* invoice, const column& ids);

bool has_quantities(const record_buffer* order, int field);
bool has_open_quantities(const order_kind&, const record_buffer* order);
bool is_completed(const order_kind&, const record_buffer* order);
bool has_had_its_last(const order_kind&, const record_buffer* order);  // of so many deliveries

amount quantity_brought(const order_kind&, const record_buffer* order,
                        const record_buffer* invoice);  // in all
// What a filed invoice does to the lines alone, and how they would wait without it. `before`: its stored
// version, whose lines go to the same ones again. The invoice keeps which lines it has served.
struct came_of_it {
  bool leaves_backorder, was_short_before;
};
came_of_it bring_to_lines(const order_kind&, record_buffer* order, record_buffer* invoice,
                          const record_buffer* before);
void reopen_lines(const order_kind&, record_buffer* order, const record_buffer* invoice);

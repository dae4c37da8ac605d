// What the lines of an order have had of its invoices, and what they still wait for: for those files that
// open_orders.h tells about, and for invoices that name another order when they are filed already.
#pragma once
#include "open_orders.h"

// What a line of an order or of an invoice is for.
struct line_goods {
  mlDMA item, kit;  // the line is a component of that kit: it doesn't serve who waits for loose goods
  std::string words;
  amount price;
  bool is_summary;  // of hidden lines, or its reversal
};

std::vector<line_goods> goods_on_lines(const record_buffer*, const goods_fields&, int lines);  // from 1
bool are_the_same(const line_goods&, const line_goods&);  // a service is known by its words
// Floral firms take orders for a whole category, "30 ROSES", and deliver whichever roses there are.
bool is_one_of(int db, const line_goods& ordered, const line_goods& sent);
// This line of the order, or else another one that has the words of a service. 0: none.
int line_with_words(const order_kind&, const record_buffer* order, const std::string& words, int line);

constexpr amount not_ordered = -1'000'000;  // no order has so many lines

struct sent_goods {
  amount line;  // the number of the order's line that they were sent for, or not_ordered
  amount quantity;
  line_goods goods;
  bool is_substitute = false;  // for what their line names: no line that gets added later has had them
  mlDMA category = 0;          // their line was for any of that
};

// By line from 1. The order keeps a list of what has been sent, so that this can be worked out anew whatever
// becomes of its lines and of its invoices.
//
// The rule: goods are for the line that they were sent for, as long as that names them, or else for the first
// one that does, also when it was forgotten and is added later. Of what is too much there, the next lines
// that wait for the same have it.
//
// The rest of a line is below 0 when too many have come: then it is open for nothing, and has that excess.
// The clerk may want less to be shipped than is missing; that stays so.
struct open_lines {
  open_lines(const order_kind&, const record_buffer* order);

  int lines() const { return std::max(ordered.lines(), open.lines()); }
  amount rest(int line) const { return open.quantity(line) - excess.quantity(line); }
  void put_rest(int line, amount rest);
  int line_numbered(amount number) const;    // or in that place. 0: there is none
  std::vector<amount> come() const;          // of each line
  amount come_beside(mlDMA item) const;      // that no line has ordered
  void add(const std::vector<sent_goods>&);  // they have come, and the lines wait for that much less
  void take_back(const std::vector<sent_goods>&);
  void note_substitutes();  // of the order as it is filed
  void put_into(const order_kind&, record_buffer* order);

  column ordered, open, excess;
  std::vector<amount> numbers;
  std::vector<line_goods> goods;
  std::vector<sent_goods> sent;
  bool are_tracked;

 private:
  int database;
  int line_for(const sent_goods&) const;  // 0: none waits for them
  void settle_summaries(const column& codes);
};
amount still_awaited(amount rest, amount ordered);  // of a rest that may be below 0

// Invoices remember a line by its number, wherever it moves. 0: it is gone.
int line_numbered(const order_kind&, const record_buffer* order, amount number);
void give_numbers(const order_kind&, record_buffer* order);  // to those that have none
// The same for an invoice that takes the order over. While a line has none, its place stands for it, below 0.
std::string number_of_line(const order_kind&, const record_buffer* order, int line);

bool has_quantities(const record_buffer* order, int field);
bool has_open_quantities(const order_kind&, const record_buffer* order);
bool is_completed(const order_kind&, const record_buffer* order);
bool has_had_its_last(const order_kind&, const record_buffer* order);  // of so many deliveries

// What an invoice brings of the order, as it was noted when that was filed.
std::vector<sent_goods> goods_sent(const order_kind&, const open_lines&, const record_buffer* invoice);

// Lines of the purchase orders whose seed has come, on their way to the invoice.
#pragma once
#include <set>

#include "grkit/packages.h"
#include "grvb.h"
#include "modules/document/finding.h"
#include "seedstock/picking.h"

// Which lines of an order are meant. Line 0: all that are open, and texts among them; of the variety that
// stands where the order was typed, or `all`.
struct asked_lines {
  int line = 0;
  mlDMA variety = 0, lot = 0;
  packing place = {};  // of that lot
  bool all = false;
  bool only_missing = false;  // not those that stand there already
  bool is_counted = false;    // a single one: somebody has typed how much has come
};

// What the clerk has told of a line, and its order hadn't: how much has come, and at which price.
struct told_line {
  mlDMA variety;
  std::string unit, package, ordered, received;  // quantities: "" as the order says
  amount price = 0, total = 0;                   // 0: as the order says
  bool is_measured = false;                      // it is as much in whatever unit the order has
};

// In place of what an order comes that is named in a line.
enum class in_place_of {
  typed_line,     // it tells which variety is meant; without one it's all that is open
  line_of_order,  // that has come with a wrong one: as much of the right one, else all that it has
  last_of_order,  // of the wrong one's lines: all that isn't there yet
  whole_order,    // likewise, and the wrong one's other lines go, too
};

// What an order has (order_copying.cpp)
bool is_open_line(const record_buffer* order, int n);
int lines_in(const record_buffer* order);
// Its own, if that can be, else that of the lot or variety.
composite_account account_of(const bill_block&, const record_buffer* order, int n, const seed_goods& goods);
// As line n was ordered, for the variety and lot that stand there. `of_lot` tells what the order doesn't.
void put_as_ordered(const bill_block&, const record_buffer* order, int n, const packing& of_lot, int line);
std::size_t state_of(const record_buffer* order);
std::set<mlDMA> orders_on(const bill_block&);
// What the clerk has typed in the head holds, but for terms before the first order. What has come with the
// vendor, or with `orders`, follows this one.
void copy_head(bill_block&, const record_buffer* order, const std::set<mlDMA>& orders);
// What has come with an order that was named by mistake.
void forget_head(const bill_block&, mlDMA former);
bool stands_already(const bill_block&, const record_buffer* order, int n);
int copy_lines(bill_block&, const record_buffer* order, const asked_lines&, int line);

// What stands on the invoice, and was typed there before (told_lines.cpp)
bool has_come_with(const bill_block&, mlDMA order, int line);
// Whether the purchase had the line when it was filed: the variety may have been added on others since.
bool is_on_file(const bill_block&, int line);
// The line of the order that this one has come of. 0: none.
int line_of_order(const bill_block&, const record_buffer* order, int line);
// 0 also when that is for another variety.
int ordered_line(const bill_block&, const record_buffer* order, int line);
// Whoever has typed 300 pounds before he names an order for 1000 has got 300.
std::optional<told_line> counted_on(const bill_block&, int line);
// At 2.40, when he has typed that, though it was ordered for 2.10.
std::optional<told_line> told_before_order(const bill_block&, int line);
// Of which line of the order that is. 0: it has no such variety open.
int line_for_counted(const record_buffer* order, const asked_lines&);
// That is meant for the right order, too, on its line of the same variety. What is owed in all is so whatever
// unit the order has. So are pounds and bushels, but he may have counted the packages of the order.
void put_as_told(const bill_block&, const told_line&, int line);
// The first one that has it, from `first` to before `end`. 0: none.
int line_with(const bill_block&, mlDMA variety, int first, int end);
// On the line in which the order was typed, or on all that have come with it.
std::vector<told_line> told_on_lines(const bill_block&, mlDMA order, int line, bool all);
// `former`: with which the line has come. Until somebody has chosen among the lines of an order, or named
// their lots, they go together. A filed purchase doesn't know which of them were chosen one by one.
in_place_of what_gives_way(const bill_block&, int line, mlDMA former, const offered_line& chosen);
// The seed that stands there, if any. A lot that a wrong order has brought isn't asked for.
asked_lines asked_on(const bill_block&, int line, mlDMA wrong, in_place_of what);

// Orders and the invoices that deliver them: sales orders, and purchase orders in the same way. A line of an
// order knows what is still open of it, and the goods list the open orders that name them.
//
//   deliver_order(sales_orders, order, invoice, before);  an invoice is stored, the order is locked
//   take_back_delivery(sales_orders, order, invoice);     it is undone, or delivers another order now
//
// The rule: what a line waits for is what was ordered less what the invoices that stand have brought. Each
// line of an invoice knows which one of the order it is for, from when the order is taken over.
//
// Called inside a filing's change. The caller writes the order.
#pragma once
#include <array>
#include "document.h"
#include "records.h"

struct goods_fields {
  int ordered;    // quantities: texts
  int delivered;  // of an order: still open
  int description, price;
  int goods[4];  // values: item, serial number, lot, location
  int codes = 0;  // texts, where lines can be folded (modules/selling/line_codes.cpp)
  int kits = 0;   // texts, where kits are opened: kit_roles.h
  int taxable = 0;  // texts, where the order tells that
  int names[4] = {};  // values: on a florist's order, who grows the line, ships it, carries it, passes it on
};

struct order_kind {
  table_slot invoices;
  goods_fields order, invoice;
  int left;        // the number of deliveries that the order is still for; -1: any
  int untracked;   // not empty: deliveries don't lower its quantities
  account_fields accounts;  // of its lines
  fixed_place flags;
  int completed, backordered, never_completed;  // bits of the flags
  fixed_place last_used;                        // the day of the last delivery
  int items_list, marks_list;                   // in which the goods name it
  int line_id, last_line_id, excess, come;      // texts
  int closed_by_hand;                           // text
  int served_line, served_quantity;             // of an invoice, line by line: texts
  int rest_when_voided;                         // the same
  fixed_place invoice_flags;
  int voided;
  const char* contains_backorders;  // tells the user
  const char* heads_open;           // on the order's screen, the column of what is still open
};
extern const order_kind sales_orders, purchase_orders;

// Several stations may take the same order or quotation over. What was open of it then, and on which terms,
// is noted in short, and who files a document from it after it was changed or used is told, and may stop. 0:
// nothing was noted.
std::size_t state_of_order(const order_kind&, const record_buffer* order);
// For the module's `prepare`. `now`: how the order is by now, 0 when it was deleted; `order`: "Order 2001".
bool order_is_as_noted(std::size_t& noted, std::size_t now, const std::string& order);

// Another order is named than the one that the lines have come from, but they are the clerk's own by now.
void tell_lines_stay(const std::string& order);

// The same for documents whose lines come from several orders.
struct noted_order {
  mlDMA order;
  std::size_t state, prices;
};
using noted_orders = std::array<noted_order, 100>;
// Lines that were taken before, and stand in the column `named`, are as old as they were.
void note_order(noted_orders&, field named, mlDMA order, std::size_t state, std::size_t prices = 0);
struct noted_kind {
  table_slot table;
  std::size_t (*state)(const record_buffer*);
  std::string (*name)(const record_buffer*);
  // It has enough for all, whatever was taken, and at the prices that were noted.
  std::function<bool(const record_buffer*, std::size_t prices)> serves = nullptr;
};
// Of those that the column `named` still leads to.
bool orders_are_as_noted(int db, noted_orders&, const noted_kind&, field named);

// Lowers what is open, and completes the order when nothing is. `before`: the stored version of the invoice,
// when that has delivered this order too. What it brought is taken back then, unless that stays. An order
// that was closed with a rest stays closed, also when the rest has come and is taken back: nobody wants it.
void deliver_order(const order_kind&, record_buffer* order, record_buffer* invoice,
                   const record_buffer* before, bool tells = true);
void take_back_delivery(const order_kind&, record_buffer* order, const record_buffer* invoice, undo why);
// Then, when it is voided: what its lines wait for now, into the record of the voided invoice.
void note_rest(const order_kind&, const record_buffer* order, record_buffer* invoice);
bool leaves_a_rest(const order_kind&, const record_buffer* invoice);  // it names more than it has brought
bool leaves_a_rest(const record_buffer* invoice, int ordered, int delivered);
// For the module's `prepare`, before a voided invoice counts again: others may have delivered what it brings.
// The user may want it all the same. `name`: "Order 2001".
bool may_deliver_again(const order_kind&, const record_buffer* order, const record_buffer* invoice,
                       const std::string& name);
bool delivers_too_much_again(const std::string& name);  // the question alone, for orders of another kind
// An order that was deleted may have left its place in the file to another one, which its invoices then name.
bool has_another_order(const order_kind&, const record_buffer* order, const record_buffer* invoice);
// The rule for folded lines, in a record that was read: a summary and its reversal are no goods, and wait as
// long as one of the lines does that they hide.
void settle_summaries(const order_kind&, record_buffer* order);
// For an invoice that is shown. An older one has listed the order's lines that it has served, not those that
// its own are for: that is told by their goods and prices.
void show_order_lines(const order_kind&, const record_buffer* order, const record_buffer* invoice,
                      field order_line);
// The order is gone. Another one, which may come into its place, has had nothing from the invoice.
void keep_delivery(const order_kind&, record_buffer* invoice, const record_buffer* before);

// The copy of an invoice begins without the order that the original has delivered, and which still waits for
// what that has left. Only a standing order is delivered again, but not by what is made from a template.
void part_from_order(const order_kind&, const document_block& copy, field order, field ordered,
                     field delivered);

// The copy of an order, also of one that was memorized long ago, ships when any new order does. A last day
// that is over was the original's.
void put_days_of_copy(field date, field ship_date);

bool is_tracked(const order_kind&, const record_buffer* order);
// As it would be without the document on the screen, which may have delivered it: its field `link` tells so.
record_ptr order_without(const document_block&, const order_kind&, record_ptr order, int link);
void list_as_open(const order_kind&, const record_buffer* order, bool open);  // in the records of its goods

// An order on its screen.
struct shown_order {
  const order_kind& kind;
  const record_buffer* stored;  // null: it is new
  field item, ordered, open;
};
void follow_ordered(const shown_order&, amount before, int line);  // so many were ordered before
amount delivered_of(const shown_order&, int line);                 // what has come of a line
void tidy_open(const shown_order&, int line);  // was typed. Emptied, it is all that hasn't come yet
// When a line has got another item: nothing of that has come. Whoever puts the first one back has its rest
// again.
void follow_item(const shown_order&, int line);
// What is open, when it is filed. `before`: its stored version, if it has one.
void settle_open(const order_kind&, record_buffer* order, const record_buffer* before);
// One that gets more to deliver is open again, and one that has lost the rest is complete. Gives its flags.
std::uint32_t completed_or_reopened(const order_kind&, const record_buffer* order,
                                    const record_buffer* before, std::uint32_t flags);

// The accounts of its lines.
composite_account order_account(const order_kind&, const record_buffer* order, int line);
void store_accounts(const order_kind&, const filing&, field accounts);
void show_accounts(const order_kind&, const record_buffer* order, field accounts);

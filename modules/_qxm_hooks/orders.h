// A purchase order as it travels: the marketer writes it, a nursery makes it into a sales order.
#pragma once
#include "known_lines.h"
#include "modules/document/records.h"
#include "partners.h"

// The fields of the file.
namespace sent_order {
enum {
  number = 1,
  ship_date = 4,
  ship_to,
  customers_order,
  ordered_by,
  fo,
  ship_via,
  items,
  quantities,
  notes = 13,
  ships_from,  // each of these four names a firm for each line
  truckers,
  flags,
  ship_to_name,
  descriptions,
  nurseries,
  cross_docks,
  arrival_date,
  freight_terms,
  prices = 24,
  label_text,
  marks,  // by which a line is known when the order comes again
};
}

// Prices are kept with 4 decimals, and travel in cents: "1612", "8.33".
std::string price_in_cents(amount price);
amount price_of(const std::string& cents);
amount in_hundredths(const std::string& decimal);  // "7.5": 750

// The columns of both orders that name firms: on the screen, in the record, in the file.
struct firm_column {
  const char* label;
  int link, sent;
};
extern const firm_column firm_columns[4];

// With which the marketer has bought a sales order's goods there: its number ends with the code that the
// nursery had then. 0: not yet.
mlDMA purchase_order_to(mlDMA nursery, const std::string& sales_order);
// Purchase invoices that stand: those of an order, and that which its vendor has numbered so.
bool stands(const record_buffer* purchase_invoice);
std::vector<mlDMA> invoices_of(mlDMA purchase_order);
mlDMA invoice_numbered(const std::string& its_number, mlDMA vendor);
// What a line's flowers cost when they were ordered. 0: their item doesn't know that any more.
amount cost_when_bought(const record_buffer* purchase_order, int line);
// What a line costs now that the mistake in somebody's bill is put right by which it was bought. 0: there was
// none, or its cost was named or typed.
amount cost_put_right(const record_buffer* purchase_order, int line);
// The sales order's lines on a purchase order are known by the times when they were bought, which its bill
// and the sales order have, too. Others were added by a clerk, be it as the copy of such a line.
inline constexpr char bought_when[] = "#8", long_ago[] = "0";  // when orders didn't keep the time yet
bool is_added(const column& times, int line);
std::string mark_of(const column& times, int line);  // "": it was added, or orders didn't keep the time yet
std::string without_marketer(const std::string& purchase_order);  // "100-01"
std::string mmddyyyy(const record_buffer*, fixed_place);          // as dates travel; "": none

// A sales order's lines here. What we sell as a kit has its components below it, of which the sender tells
// nothing. A clerk may have added lines, too: those that were sent have a mark, each its own, which the copy
// of a line has as well.
class driven_screen;
struct own_lines {
  column kits, prices, items, quantities, texts, marks;

  explicit own_lines(const record_buffer* order);
  explicit own_lines(const driven_screen& ko);
  bool is_component(int line) const;
  bool is_added(int line) const;
  int behind(int line) const;  // where the next one that was sent belongs, when the last one stands there
};
// Of an order that comes once more, with these lines: what was typed here stays with its line, wherever the
// sender has moved that, and so do the lines that a clerk has added below it.
void move_lines(driven_screen& ko, const std::vector<known_line>& sent);
// What was told or typed for another item goes with that.
void begin_line(driven_screen& ko, const std::string& item, int line);
// Likewise, with fewer lines. The last one keeps its components, and what a clerk has added stays.
void remove_lines_below(driven_screen& ko, int last);

// The answer of a nursery goes to the marketer. While somebody has the order open there, what is told of it
// comes up again later: the main menu doesn't wait for him.
bool send_answer(const std::string& purchase_order, char answer, std::uint8_t version);
enum class outcome;
outcome take_answer(const exchange_file&);
outcome take_confirmations(const exchange_record&);

// A record that must change now or later, locked. Null, and `is_busy`: somebody has it.
record_ptr lock_if_free(table_slot, mlDMA, bool& is_busy);

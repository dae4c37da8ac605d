// What a filed order changes in other records: the lists of open documents on lots and varieties, and the
// open quantities of the contracts and orders that its lines draw from.
//
//   source_answers answers;                                          kept by the screen
//   ask_about_sources(db, stored, order, answers);                    before the change: the questions
//   ...
//   if (!relist_document(db, address, stored, order)) return false;   inside it
//   if (!draw_from_sources(db, address, stored, order, answers)) return false;
//
// `stored` is the version on file, null for a new document; `now` the one to be, null when it is voided or
// deleted. A line that stayed as it was keeps what it took; whatever else a stored line took goes back where
// it came from.
#pragma once
#include <map>
#include <set>
#include "line_matching.h"

// Each lot and master variety of its open lines lists the document once, and nobody else does. For orders,
// purchase orders and sheets; false: a record is locked or can't be written, and the filing must fail.
bool relist_document(int db, mlDMA address, const record_buffer* stored, const record_buffer* now);

// A list of documents, with the record that it lies in.
struct document_list {
  mlDMA record;
  table_slot table;
  int field;
  auto operator<=>(const document_list&) const = default;
};
// Those in which the document belongs; with closed_too all that it names.
std::set<document_list> lists_of(int db, const record_buffer* document, bool closed_too = false);

// A variety has become a substitute or isn't one any more, or its stock is kept from now on or no more. Its
// open documents, which stood with `keeper`, stand with whoever has its stock now.
bool relist_documents_of(int db, mlDMA variety, mlDMA keeper);

// Pairs of varieties, the order's and the contract's, for which the user has said Yes.
struct source_answers {
  std::set<std::pair<mlDMA, mlDMA>> accepted, refused;

  bool accepts(const record_buffer* wanted, const record_buffer* offered) const;
  bool ask(const record_buffer* wanted, const record_buffer* offered, const std::string& question);  // once
};
// By the lines of the new version: what was shipped of them already, and the stored version doesn't count. It
// had another variety there, or no such line.
using line_quantities = std::map<int, double>;
// Tries what draw_from_sources will do, and asks where only another variety of the specie is left. Not when
// the setting NOSPECIEMATCH is on.
void ask_about_sources(int db, const record_buffer* stored, const record_buffer* now, source_answers&,
                       const line_quantities& shipped = {});
// Writes into `now` what each line took. Sources are closed when nothing is left, and re-opened.
bool draw_from_sources(int db, mlDMA address, const record_buffer* stored, record_buffer* now,
                       const source_answers&, const line_quantities& shipped = {});

int numbered_line_of(const record_buffer* order, int number);  // 0: it has none
bool has_rest(const record_buffer* order);                     // seed that is still open
// What is open of the line is pure live seed: it has no lot yet that tells how much that is in bulk.
bool is_open_in_pure(const record_buffer* order, int line);
// How much of what is open there a pound of a lot makes up for that is pure live seed to this part.
double pure_factor(double share, const record_buffer* order, int line);

// An invoice ships from its orders in the same way. `stored` and `now` have its lines as if it were an order.
struct shipment {
  std::uint16_t day = 0;  // of orders that had none
  bool reopens = false;   // those too that somebody has closed with a rest, see has_closed_rest
  bool is_back = false;   // it was voided, and ships again what it had, also of lines that were closed since
};
bool ship_from_orders(int db, mlDMA invoice, const record_buffer* stored, record_buffer* now, const shipment&);
// An order as it would be without the lines of `stored`, an invoice; null: they have nothing of it.
record_ptr order_without(int db, mlDMA order, const record_buffer* stored);
// A dry run, for the question before it: such an order would still have something to ship.
bool has_closed_rest(int db, const record_buffer* stored, const record_buffer* now);
// The same before a voided invoice counts again: the numbers of orders of which others have shipped meanwhile
// what it had.
std::vector<std::string> orders_served_since(int db, const record_buffer* now);

// The sales contracts of the order (values `sales_contracts`) list it.
bool relist_in_sales_contracts(int db, mlDMA address, const record_buffer* stored, const record_buffer* now);

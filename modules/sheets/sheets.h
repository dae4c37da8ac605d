// Sheets on which seed is processed or blended: what they share in the books. FROM lines take seed out of
// lots, TO lines put it into others. The record is library/seed/tables/process.table.
//
// The rule: a lot loses or gains exactly the cents that its line posts. A line's amount is its quantity times
// its cost, a debit of `account` and a credit of `offset`:
//
//                   account                   offset
//   FROM line       the adjustment account    the stock's own, which is credited
//   TO line         the stock's own           the adjustment account
//
// So the adjustment account keeps what went in less what came out. The journal record hangs on the sheet's
// entry, a record of the table jn with the sheet's number (seed_entry.table). Each line has two postings
// there, 2n-1 and 2n, TO lines behind the FROM lines.
//
// In `store` of a sheet's module:
//
//   store_sheet_side(m.from, f.screen.get(), f.record.get(), sheet_side::from);    and the other one
//   sheet_posting p{.db = ..., .address = f.address, .stored = ..., .now = f.record.get(), ...};
//   if (!post_sheet(p)) return false;                                              lots, entry, journal
//
// A document without the screen, as an invoice that is delivered by the grower, fills a record and calls
// write_sheet.
#pragma once
#include <algorithm>
#include <array>
#include <cmath>
#include <functional>
#include <map>
#include <set>
#include "grkit/lot_moves.h"
#include "grkit/packages.h"
#include "modules/document/document.h"
#include "modules/document/fields.h"
#include "modules/document/lines.h"
#include "modules/document/records.h"
#include "modules/seed_sales/slips.h"
#include "postings/postings.h"
#include "seedstock/order_links.h"
#include "seedstock/picking.h"
#include "tables/process.h"

struct lot_line;  // seedstock/lot_lines.h

enum class sheet_side : std::uint8_t { from, to };

// Lines -----------------------------------------------------------------------------------------------------

// Where the record keeps the lines of a side.
struct sheet_columns {
  int variety, lot, account, offset;                  // values; centres and job follow the accounts
  int quantity, cost, unit, package, classes, moved;  // texts
};
const sheet_columns& columns_of(sheet_side);

struct sheet_line {
  mlDMA variety = 0, lot = 0;
  amount quantity = 0, cost = 0;  // in its unit, and per unit: 4 decimals
  std::string unit = "L", place;  // package:location
  std::string classes = "";       // "Z,K"
  composite_account account, offset;
  std::string moved = "";  // stored_move (grkit/lot_moves.h): what the books have of it

  bool is_blank() const { return !variety && !lot; }
  seed_goods goods(int db) const { return {lot ? lot : variety, db}; }
  seed_unit in_unit() const;
};
// Line n is number n - 1; empty ones between them stay.
std::vector<sheet_line> sheet_lines(const record_buffer* sheet, sheet_side);
void put_sheet_lines(record_buffer* sheet, sheet_side, const std::vector<sheet_line>&);  // in place of all
bool is_same_package(const seed_unit&, const seed_unit&);  // as of 80,000 seeds, whatever these weigh
// Quantity times cost in cents, rounded; a blend's are cut.
amount sheet_amount(const sheet_line&, bool is_blend = false);
// At a cost that has more decimals.
inline amount cents_for(amount quantity, double exact_cost) {
  return std::llround(static_cast<double>(quantity) * exact_cost * money_one / quantity_one);
}
// What went in is spread over what comes out: `cents`, each line's quantity times its rounded cost. As long
// as they come to that but for `rounding` (rounding_of_cost of all lines), they get just that, to the cent.
// Lines whose cost was `told` keep theirs.
void spread_to_the_cent(amount taken, std::vector<amount>& cents, const std::vector<bool>& told,
                        amount rounding);

// What a line is to the lots, by its own codes and those of the sheet (process::text::types)
namespace sheet_class {
constexpr char only_commits[] = "CMT";  // the lot stays as it is, and lists the sheet
constexpr char only_value[] = "S";      // no quantity moves
constexpr char without_value[] = "T";   // no postings, unless the line has the next one
constexpr char with_value[] = "ALC";
constexpr char from_line[] = "Z";  // a TO line's cost is made up like that of FROM line n ...
constexpr char from_all[] = "K";   // ... or, with Z, of all of them
}
bool is_in_class(const record_buffer* sheet, const sheet_line&, const char* codes);
// The receiver that has put that into the lot. Null: it was another document.
record_ptr receiver_of(int db, const lot_line&);
bool waits_for_cost(const record_buffer* receiver);  // its seed costs what the grower's bill will say

// Whether the sheet has changed stock and accounts. The others (unfinished and voided, bills of materials)
// only stand in the lists of their lots and varieties, where figures of open documents find them.
bool is_in_books(const record_buffer* sheet);          // null: no
const record_buffer* standing_version(const filing&);  // the stored one; null when that is voided
amount stock_moved_by(const record_buffer* sheet, mlDMA lot);  // in its unit; also of a variety without lots
void forget_stock(record_buffer* lot);  // of one that is empty: what it has cost, and its history

// The screen ------------------------------------------------------------------------------------------------

constexpr double offered_one = 100000000;

// Lots that were made on this screen, the last ones.
struct made_lots {
  std::array<mlDMA, 20> lots;
  std::size_t count;

  void remember(mlDMA lot) { lots[count++ % lots.size()] = lot; }
  bool has(mlDMA lot) const { return lot && std::ranges::count(lots, lot); }
};

// What the screens of all sheets keep; their blocks begin with it.
struct any_sheet : document_block {
  composite_account stock_account, cost_account, adjustment_account;  // the company's
  refusal item_refused, account_refused;
  mlDMA last_order;  // that was named, also when its number has gone since
  typed_over_line typed_over;
  made_lots made;
  bool warns_of_stock;  // the company wants to be told when a lot has too little
};

inline void put_units(field f, amount quantity, int line = 1) {  // "1250.5", 0 is left empty
  f.put(quantity ? quantity_text(quantity) : "", line);
}
// A column of quantities, which are texts with a point on the screen, from and to the record.
void store_quantities(field, record_buffer* screen, record_buffer* sheet, int text);
void show_quantities(field, const record_buffer* sheet, int text);

struct sheet_fields {
  field item;  // the lot stands behind it, with the description
  field quantity, cost, unit, package, location, classes;
  field worth;            // quantity times cost, in cents
  field account, offset;  // each with its centres and job behind it
  field offered;          // what a unit of the lot cost then, 8 decimals: see offer_cost
  field lot() const { return item.behind(1); }

  int lines() const;  // up to the last with a variety
  seed_goods goods(int line) const;
  seed_unit in_unit(int line) const;
  double in_units(int line) const { return static_cast<double>(quantity.quantity(line)) / quantity_one; }
  double unit_cost(int line) const { return static_cast<double>(cost.number(line)) / quantity_one; }
  void put_cost(double, int line) const;  // and what it comes to
  void extend(int line) const;
  // The line's quantity is about to become `now`, since it is told in another unit: so is what comes back
  // when it is emptied.
  void convert_kept(double now, int line) const;
  seed_columns columns() const { return {item, unit, package, location, cost, account, offset}; }
};
// What a document's `fields` don't copy: varieties, lots, packages with locations, accounts.
void store_sheet_side(const sheet_fields&, record_buffer* screen, record_buffer* sheet, sheet_side);
void show_sheet_side(const sheet_fields&, const record_buffer* sheet,
                     sheet_side);  // also item and description

void drop_empty_lines(const sheet_fields&);  // those without a variety, with all that stands in them
// Part of the line is to come from another lot: it gets a line of its own below.
void split_off(const sheet_fields&, int line, amount part);

// The variety and lot that are typed there, or picked from the list. False: none, and the line stays as it
// was.
bool pick_goods(any_sheet&, const sheet_fields&, int line, const seed_pick&, seed_choice&);

// What a line gets from its variety and lot
void put_goods(const sheet_fields&, mlDMA variety, mlDMA lot, int line);
// Where the right lot is taken from, when somebody has told a place beside a wrong one: there, if it lies
// there and no other place was picked with it. Bags of a told size are as many pounds of any lot.
packing place_to_take_from(const packing& told, const seed_goods& lot, const std::string& picked,
                           bool is_bagged);
// In the line's unit. What the filed sheet has put there doesn't count: it is being corrected.
double cost_of_goods(const any_sheet&, const sheet_fields&, int line);
// Puts that in. A TO line gets what its lot costs when the sheet is filed, unless somebody tells another
// cost.
void offer_cost(const any_sheet&, const sheet_fields&, int line);
// The quantity of a FROM line was corrected. What it takes more than the filed sheet costs what the lot does
// now: it may be the last of it. A cost that somebody has told stays. Gives whether it is another one.
bool renew_cost_of_more(const any_sheet&, const sheet_fields&, int line, amount before);
bool take_quantity(const any_sheet&, const sheet_fields&, int line,
                   amount);  // the same when it follows others
composite_account account_on(const seed_goods&,
                             int place);  // variety::accounts; of the lot, else its variety
// Where a line's goods are worth what they are. What keeps no stock, as a mix that is made to order, is a
// cost: the stock's account has what lies in lots.
composite_account account_of_goods(const any_sheet&, const seed_goods&);
composite_account own_account_of(const seed_goods&);  // without the company's usual one
// As the line of a template has them, but for those that can't be.
void take_accounts(const any_sheet&, const sheet_fields&, sheet_side, const sheet_line& like, int line);
// Refuses those that can't be, unless the stored sheet is booked so.
bool accounts_fit(const any_sheet&, const sheet_fields&, sheet_side);
// What lies on the scale goes into the current field, in the line's unit, or in pounds.
bool weigh_line(document_block&, const sheet_fields&, int line, bool in_pounds = false);

int take_account(any_sheet&);                // the current field was changed
// Its number was typed there; null: it is none. `former`: the one that was named before, also when it was
// emptied now.
record_ptr take_sales_order(any_sheet&, field, record_ptr& former);
bool head_accepted(const any_sheet&, field number, field flags);  // for `check`; nothing stands refused
// For `prepare`. An invoice that has charged for the seed keeps what it says when the sheet is put right.
void tell_of_invoice(const any_sheet&);
bool may_take_back(const any_sheet&);  // likewise, before it is voided or deleted
constexpr char order_not_found[] = "Sales order not found";
bool is_found(field typed, const char* error);  // else the filing is refused: what was typed would be lost
std::string add_codes(std::string list, const char* codes);  // "1,K"
std::string without_codes(std::string list, const char* codes);
std::uint32_t sheet_letters(const std::string& flags);  // without NOAVG, which the record keeps elsewhere
// A sheet that was stored unfinished is finished now: its goods move today, or on the day that `finished`
// tells, unless somebody has just typed another date.
void date_as_finished(const document_block&, field date, field finished = {});
// Its seed may lie elsewhere by then.
void take_from_where_it_lies(const document_block&, const sheet_fields& from);
// Of a sheet that has become a new one: a copy is a template, or unfinished, as the other was. One that was
// begun from a memorized sheet isn't.
void put_letters_of_copy(const document_block&, field flags);
mlDMA owner_of_sheet(const record_buffer*);      // the grower or customer that its journal record names
void tell_missing_entry(const document_block&);  // of the sheet that is being shown

const char* screen_of_sheet(const record_buffer*);                         // that shows it: "RECEIVER"
const char* other_screen_of(const document_block&, const record_buffer*);  // null: this one shows it
// Number, date, description, what comes out of it and how much: for a list.
std::vector<std::string> sheet_row(const document_block&, record_buffer*);
// For `compare`: a search key that any of the lines may fit. `mode`: see seek_mode.
int compare_column(document_block&, const char* lines, int mode);
int compare_units(document_block&, const record_buffer*, int text);  // quantities as they are shown

// Templates are sheets that are found by their names, "CLEAN ALF". The one whose name was typed into the
// field, or that was picked from a list; null: none. With /F behind the name any sheet serves that has one.
record_ptr template_in(document_block&, field names, bool for_blends = false);
std::string names_of_sheet(const record_buffer*);           // "CLEAN ALF,CLEAN 2"
bool adds_to_line(const sheet_fields&, const sheet_line&);  // that stands there with the same variety
// What a template, bill or mix has brought goes in when that was the wrong one, unless the sheet has been
// filed, or somebody has named other seed or lots since: he is told that the lines stay.
bool may_bring_lines(const document_block&, const sheet_fields& components, const std::string& named);
// All lines of its comments, where the sheet on the screen has none; and away again, as long as they are as
// they came.
void take_comments(const record_buffer* sheet, field comments);
void drop_comments(const record_buffer* sheet, field comments);
// Its customer, whom nobody has typed: he goes with the sheet or order that has brought him.
bool is_brought(field name, mlDMA owner);
// The wrong one was taken: what it has written into the head goes before the right one is.
void drop_template_head(const record_buffer* sheet, field description, field comments, field name);
// No other template has one of the names in the field; `called` is it in the message.
bool has_own_names(const document_block&, field names, const std::string& called);

// Of each lot, or variety without one, what the lines take, in its own unit.
struct seed_going_in {
  std::map<mlDMA, amount> taken = {};
  std::set<mlDMA> promised_by = {};  // orders and bills that the sheet fulfils

  void add(const sheet_fields& from, int line, double quantity);  // of bulk seed, in the line's unit
};
// Runs the function of a field by which more may go in. Where the company wants that, it then tells which
// lots have less, as invoices do.
int tell_if_insufficient(const any_sheet&, const std::function<seed_going_in()>&, int (*field_function)());
// Other companies are asked before the sheet is filed.
bool may_go_in(const any_sheet&, const sheet_fields& from, const seed_going_in&);

// How long the plant has worked. Pauses and tasks are told as hhmm: 130 is an hour and a half.
struct work_fields {
  field start, end, pause, hours, all_hours, task, task_time, task_cost, all_task_time;
};
void offer_work(const work_fields&);           // the company's list, with what it costs
amount renew_hours(const work_fields&);        // all of them, with 2 decimals
bool proposal_typed(const char* signs = "+");  // one of them has ended a field that puts something in then
bool takes_time(document_block&);              // the current field was changed; a + in it is the time now
int turn_sheet_page(int pages);                // by the key that was pressed; behind the last comes the first

// The books: inside the change ------------------------------------------------------------------------------

struct sheet_posting {
  int db = 0;
  mlDMA address = 0;                      // of the sheet
  const record_buffer* stored = nullptr;  // the version that stands in the books; null: none, or a voided one
  const record_buffer* former = nullptr;  // also a voided one
  record_buffer* now = nullptr;           // gets `moved` and the class that a TO line without one has
  record_buffer* entry = nullptr;         // the sheet's, locked and with an address; its lines are made anew
  record_buffer* journal = nullptr;       // its earlier journal record, locked; it is freed
  mlDMA name = 0;                         // grower or customer
  bool is_blend = false;                  // each TO line is made of all FROM lines, and amounts are cut
  const made_lots* made = nullptr;        // on its screen
  bool no_averaging = false;              // a TO line's cost is never made up like that of its lot
  const source_answers* contract_answers = nullptr;
  bool is_part = false;  // of an invoice that is being filed, which settles the lots when all has moved
  // Of TO lines whose cost rounds a price per other unit: 8.50 a bushel is 0.1417 a pound. 0: it is exact.
  std::vector<double> exact_costs = {};
  std::vector<amount> offered_costs = {};  // of TO lines: sheet_fields::offered
};
// Lots, lists of open documents, the entry and its journal record, value 1 there. The caller writes sheet and
// entry. False, after a message: the filing must fail.
bool post_sheet(const sheet_posting&);
// The same for a sheet that is voided or deleted: lots and lists. Its journal records aren't touched.
bool unpost_sheet(int db, mlDMA address, const record_buffer* stored, bool is_part = false);

// TO lines of a sheet that receives (code 6) take what they bring from the contract or purchase order that
// `contract` names. Before the change: asks where only another variety of the specie is open there. `draft`:
// see draft_filing.
void ask_about_contracts(int db, const record_buffer* stored, const record_buffer* draft, source_answers&);

// A further journal record on the entry: what a grower is charged.
bool add_charge(const sheet_posting&, mlDMA name, std::uint16_t day, std::vector<posting_line>);

// Sheets without a screen, as part of an invoice (sheet_posting::is_part) -----------------------------------

// Numbers the sheet, whose record was filled by the caller (rctmp or rcalc, freed by him), writes it with its
// entry and posts it. 0, after a message: nothing was written. All that the record needs: `date`, `types`,
// the lines; process::flags::receiver for one that brings seed of a grower, which takes the receivers'
// series.
// `contract_answers` as in sheet_posting.
mlDMA write_sheet(int db, const record_buffer* filled, mlDMA name,
                  const source_answers* contract_answers = nullptr);
bool delete_sheet(int db, mlDMA sheet);  // with all that it has posted

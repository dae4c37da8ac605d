// Sales invoices: the screens "NV" and, at the till, "POS".
//
// The invoice being entered lies in the screen's own record and is reached through the fields of `at`; the
// block keeps what no field shows. Each screen has its own.
//
//   nv_block& m = invoice_block();
//   m.at.shipped.put_quantity(2 * quantity_one, line);
//   calculate_line(m, line);
//   calculate_totals(m, totals::tax_from_rate);
//
// Below the block stands what the files call of each other, in the order in which a clerk meets it. Functions
// without arguments are exports (exports.cpp) and work on the current field.
#pragma once
#include "build.h"
#include "modules/document/centres.h"
#include "modules/selling/selling.h"
#include "modules/till/till.h"

// The prompts that only invoices have; labels.cpp gives each its label. An account has its centres and job
// behind it.
struct nv_fields : till_fields {
  // Around the invoice
  field mode, page, begun_date, begun_time, carried_note, operator_text, station, void_stamp;

  // Head
  field order, order_date, ship_date, due_date, credited, receipts, recommendation, centres, vat_code;
  field fo, t1, t2, t3, lp, ld, cs;  // free for a company's own use

  // Of floral firms. For each line: its box, the price with freight, and who ships it, carries it, passes it
  // on
  field box_number, fp, sf, s2, xd, quantity_totals;

  // Foot
  field cost_total, cost_code, tax_account;

  // Till
  field operation, discount;
};

enum class cash_terms : std::uint8_t { free, forced, of_customer };

struct scan_sheet;

struct nv_block : sale_block, till_state {
  nv_fields own;
  bool at_till;  // the screen is "POS"

  // The company's settings, read when the screen opens
  composite_account default_ar_account, cash_account, card_account;
  composite_account receipts_account;  // takes the other side of a layaway's cash
  bool report_prepay;
  bool spreads_by_centre;  // the user's invoices share out cash, tax and costs among departments

  // They begin as the company's, and follow what is typed
  composite_account ar_account, tax_account;

  amount customers_discount;  // that he has brought to the till, in percent with 2 decimals
  cash_terms cash_terms_forced;
  terms_block terms;
  bool credit_memo_terms, debit_memo_terms;

  scan_sheet* scanning;     // while the screen "NVSERIAL" is open
  bool scan_pending;        // the next item comes from the scanner
  amount prior_payment;     // paid besides the cash amount, in the home currency; below 0: to the customer
  bool paid_typed;          // it is all that was paid
  bool in_stored_currency;  // the screen's currency came with the invoice, and goes with it
  mlDMA brought_by;         // the order that the lines come from, even when it is no longer named
  mlDMA headed_by;          // the order that texts and names in the head come from
  std::size_t credited;     // the invoice that a new memo names, as it was then, in short
  mlDMA credited_of_former;  // the invoice that a memo named until another customer was typed
  bool is_memo_by_name;     // it would be an invoice if it named none
  bool is_no_memo;          // though it stands on the screen of memos
  composite_account receivable_of_sale;  // then
};

// labels.cpp: the calling task's block, made at the first call; its fields found on the current screen.
nv_block& invoice_block();
void find_fields(nv_block&);
extern const module_label* const nv_labels;
extern const int nv_label_count;

// customer.cpp
int name_field();
void start_scan(nv_block&);  // to a new line's item; an invoice without a customer becomes a cash sale
void enter_cash_sale(nv_block&);
void forget_customer(nv_block&);  // for a blank invoice: all that he, the terms and the lines have brought
bool enter_customer(nv_block&, mlDMA name);  // as if he was typed. False: on hold, the invoice is gone
void fill_head(nv_block&, const record_buffer* customer);  // as he has it, but for what the clerk has typed
// For an invoice that is loaded: his address, sales account and mask, list of ship-tos, and the tax rate.
void show_customer(nv_block&, const record_buffer* customers_name);
void show_name_box(const nv_block&, const record_buffer* customers_name);  // the till's, with terms and rate
composite_account usual_receivable(const nv_block&);  // his order's or his, or else the last one typed
mlDMA usual_salesman(const nv_block&, const record_buffer* customer);
void take_discount_into_prices(nv_block&);  // the customer's: they are no longer those of a sale at the till
void look_up_tax(nv_block&);        // rate and account of the place that the goods go to
void tax_as_on_day(nv_block&);      // of the invoice
void follow_day(nv_block&);   // a new year may bring a new rate; one that was typed stays
void day_typed(nv_block&);    // and new prices

// terms.cpp
int account_field();
std::vector<posting_field> posted_accounts(nv_block&);
int terms_field();
std::string read_terms(nv_block&, const std::string& code);  // into `terms`; their description
void take_terms(nv_block&, const std::string& code);         // shows them, and all that follows from them
void follow_fetching(nv_block&);  // goods that were laid away, or no longer: the day of the sale

// orders.cpp
int order_field();
int purchase_invoice();
void tell_order_again(nv_block&);  // the right customer has come: what his order says of the head
amount quantity_on_order(const sale_block&, int line);
ordered_component component_on_order(const sale_block&, int kit, int line);

// items.cpp, serials.cpp, pallets.cpp
int inventory_field();
int nv_serial();
// Else it tells which isn't, and the cursor goes there.
bool serials_are_single(const nv_block&);
bool marks_are_named(const nv_block&);  // of goods that are kept by serial number or lot
int serial_ini();
int serial_bar_code();
int serial_quit();
int serial_file();
int pallet_tag();

// columns.cpp
int quantity_field();
int cost_price_cols();
int show_cost();
int follow_lines();
int line_code_clicked();

// totals.cpp
enum class totals { tax_from_rate, tax_as_it_stands, cost_only };
void calculate_totals(nv_block&, totals);
bool has_usual_tax(const nv_block&);  // nobody has typed another
void change_currency_of_invoice(nv_block&, const std::function<void()>& choose);
int currency_field();

// The till
void pos_line_entry(nv_block&);

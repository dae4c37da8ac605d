// Sales invoices of a seed company: the screens "NV", "POS" at the till, and "ARMEMO" for what comes back.
//
// The rule: a lot gives up exactly the cents that its line posts to the inventory account, and the same cents
// are the line's cost of sales. What the lines, the tax and the discounts come to is owed by the customer, or
// paid at once.
//
// A line can come from an order, which then has that much less open, or from a sheet of work done for the
// customer. A mix is one line for the customer, with a price; the varieties below it are what leaves the
// stock.
//
//   invoice_block& m = current_invoice();
//   m.at.shipped.put_quantity(2 * quantity_one, line);    what all seed sales have: seed_sales/seed_sales.h
//   m.own.broker.link()                                   what only invoices have
#pragma once
#include <map>
#include <optional>

#include "modules/document/centres.h"
#include "modules/document/records.h"
#include "modules/seed_sales/customer.h"
#include "modules/till/till.h"
#include "tables/seed_invoice.h"

// The prompts that only invoices have. An account has its centres and job behind it.
struct invoice_fields : till_fields {
  // Head
  field flags, one_time_name, order_date, delivery_date, due_date;
  field sheet, broker, contract, purchases, centres, station, free_on_board;
  field receipts, receipt_amounts;   // rows: what he has paid, by receipt
  field customers_block, own_block;  // addresses for printed forms

  // Lines
  field line_number, cost_account, stock_account, purchase_order;
  field fee, fee_income, fee_expense;  // of the trait, for a unit
  field treatment_fee, coating_fee;    // likewise
  field exact_fee;                     // hidden: that of the trait with 10 decimals, see grkit/line_worth.h
  field pallet_tags;                   // "4711,4729"; while they are edited each has a row of its own:
  field tag_heading, tag_number, tag;

  // Foot
  field subtotal, tax_account;
};

struct invoice_block : seed_sale_block, till_state {
  invoice_fields own;
  bool only_memos;      // the screen is "ARMEMO"
  bool opened_at_till;  // the screen is "POS"
  bool at_till;         // it is, or the invoice is a cash sale (flag K), which has rows, too

  // The company's settings
  bool allows_cash_sales, warns_of_stock, receives_itself, ships_nothing_from_orders, shows_prepayments;
  composite_account tax_account, line_tax_account, cash_account, card_account, cost_account, stock_account,
      purchases_account, prepaid_account;

  char tax_name[10];
  char cost_mask[20];  // the customer's, for inventory accounts; his others follow account_mask
  terms_block terms;
  amount prior_paid;        // besides the cash amount, in the home currency
  bool in_stored_currency;  // the screen's currency came with the invoice, and goes with it
  bool tax_typed;  // the tax is what was typed, whatever the rate says: for these lines and no others
  amount with_vat;  // what the lines that have value added tax were worth, when they were last added up
  bool rounds_each_discount;  // an old invoice did, also where lines go on with the one above
  struct taxed_worth {
    amount on_marked, on_all;
    bool operator==(const taxed_worth&) const = default;
  };
  std::optional<taxed_worth> typed_for;  // what is taxed on them; it is found with the next totals
  bool scan_pending;                // the next item comes from the scanner
  int tags_of_line;                 // whose pallet tags are being edited
  int typed_tag;                    // the row of that list where one was typed last

  mlDMA last_sheet;      // that was billed here, also when its number has been emptied since
  std::size_t credited;  // the invoice that a new memo names, as it was then, in short

  bool reopens_orders;     // the user's answer, for the filing under way
  bool receives_missing;   // likewise: what its lots lack
  mlDMA received_on[501];  // the contract for the line; 0: none
  bool keeps_received;     // likewise, of seed that it ships no more: that is in stock then
};
inline invoice_block& invoice_of(document_block& b) { return static_cast<invoice_block&>(b); }
inline const invoice_block& invoice_of(const document_block& b) {
  return static_cast<const invoice_block&>(b);
}
invoice_block& current_invoice();  // the calling task's

namespace invoice_flag {  // bits of the flag letters, and of both words in the record together
constexpr std::uint32_t voided = 0x1, paid_up = 0x2, refiled = 0x4, backordered = 0x10, credit_memo = 0x20,
                        not_posted = 0x80, debit_memo = 0x100, code_a = 0x400, code_b = 0x800,
                        at_till = 0x100000;
constexpr std::uint32_t memo = credit_memo | debit_memo;
constexpr std::uint32_t of_original =
    voided | paid_up | refiled | backordered | 0x40;                   // a copy has none of them
constexpr std::uint32_t moves_nothing = not_posted | code_a | code_b;  // neither lots nor their cost
}
std::uint32_t typed_letters(const invoice_block&, record_handle screen = 0);

// The life of an invoice ------------------------------------------------------------------------------------

// head.cpp: number, date, names and flags
int date_field();
int name_field();
int flag_field();
int credited_field();
// Those that cost what the credited invoice has charged for them.
using charged_lines = std::map<int, sold_for>;
charged_lines lines_as_charged(const invoice_block&);
// Nobody has typed another tax mark or account there. They follow when something else has been sold on them.
struct usual_lines {
  std::vector<int> taxed, posted;
};
usual_lines lines_as_usual(const invoice_block&);
void keep_as_usual(const invoice_block&, const usual_lines&);
int fill_name_blocks();
bool enter_customer(invoice_block&,
                    mlDMA name);  // as if he was typed. False: he was refused, after a message
void show_customer(invoice_block&, const record_buffer* customers_name,
                   bool is_another = false);  // of a stored invoice
void forget_customer(invoice_block&);
column comments_for_invoices(const record_buffer* customer);
// His comments, where the invoice has none: those that begin with `mark`, which goes; 0: all as they are.
void put_customers_comments(const invoice_block&, char mark);
composite_account receivable_of(const invoice_block&, const record_buffer* customer);
void renew_due_day(const invoice_block&);
void take_terms_of_order(invoice_block&, const std::string& code);  // a due day that was typed stays
// Rate and account of the place that the seed goes to. The lines follow when somebody else is exempt now.
void take_tax(invoice_block&, bool was_exempt);
void follow_day(invoice_block&);            // a new year may bring a new rate; one that was typed stays
// Trait agreements follow other names, but for those that were typed. `agreed_before`: see
// agreements_by_names
void follow_names(invoice_block&, const column& agreed_before);
void ship_to(invoice_block&, mlDMA place);  // where an order or a sheet says. The tax is that of the place
void leave_place(invoice_block&, mlDMA);    // it was that of a wrong order or sheet
void leave_ship_via(const invoice_block&, const std::string& wrong);  // likewise

// terms.cpp: accounts, terms, and how a cash sale begins
int account_field();
std::vector<posting_field> posted_accounts(const invoice_block&);
int terms_field();
void take_terms(invoice_block&, const std::string& code);  // shows them, and all that follows from them
bool may_not_charge(const record_buffer* customer);
int follow_end_user();                                     // a line's, from the line above
int start_cash_sale();
// Where the cost of a lot or variety goes, and where its stock stands; through the customer's masks.
composite_account cost_account_of(const invoice_block&, const seed_goods&);
composite_account stock_account_of(const invoice_block&, const seed_goods&);
void put_cost_accounts(const invoice_block&, int line);  // where the line has none
void forget_cost_accounts(const invoice_block&, int line);  // they were those of other seed

// pallets.cpp
void keep_pallet_tags(document_block&);  // those that are being edited, wherever the clerk goes on
int edit_pallet_tags();
int leave_pallet_tags();

// checks.cpp
bool check_invoice(document_block&);
int unextended_line(const invoice_block&);  // with a price and a quantity, but no amount; 0: none
bool ask_about_invoice(document_block&, deed);
bool may_undo_invoice(document_block&);
std::vector<mlDMA> linked_documents(const document_block&);

// storing.cpp, posting.cpp, shipping.cpp, showing.cpp
bool store_invoice(filing&);
bool unpost_invoice(filing&, undo);
bool post_refund(filing&);  // of one that is voided
std::string show_invoice(document_block&);
std::string stored_terms(const invoice_block&);
const char* refuses_invoice(const document_block&, const record_buffer*, bool browsing);
void show_in_its_currency(document_block&);
const char* screen_of_invoice(const document_block&, const record_buffer*);
std::vector<std::string> invoice_row(const document_block&, record_buffer*);
int compare_lines(document_block&, int prompt, record_buffer*);

// The lines -------------------------------------------------------------------------------------------------

// lines.cpp: what follows when a column, or an amount of the foot, is typed
int quantity_field();
void ordered_typed(invoice_block&, int line);
int unit_field();
int place_field();
int pls_field();
int weigh();
int show_stock();
int store_currency();  // an amount that has a twin in the company's currency
int treatment_field();
void warn_of_stock(const invoice_block&, int line);  // where the company wants that
bool may_take_seed(const invoice_block&);            // others are asked before the invoice is filed
std::vector<lot_move> taken_at_typed_cost(const seed_sale_block&);
void tell_invoice_allocation(invoice_block&, int line);
bool invoice_fits_allocations(invoice_block&);  // before it is filed
void renew_line(invoice_block&,
                int line);  // its price or quantity has changed: amount, tax, and the warning of cost

// items.cpp
int item_field();
int show_lots();
void renew_fees(const invoice_block&, int line);  // of the trait, under the agreement of whoever sows it
void renew_agreement(const invoice_block&, int line);  // somebody else does: likewise, unless one was typed
void convert_fees(const invoice_block&, const seed_unit& before, int line);  // it is sold by another unit now
// The user is asked where a credit memo has taken back another fee for a trait than the invoice has now.
bool fees_still_fit(const invoice_block&);
// What comes back: as the credited invoice has posted it, unless one was typed.
void take_fee_back(const invoice_block&, int line);
void show_posted_fee(const invoice_block&, amount cents, amount quantity, int line);  // for a unit

// totals.cpp. The screen, the till and the journal go by the same figures.
void add_up_invoice(document_block&);
void change_currency_of_invoice(invoice_block&, const std::function<void()>& choose);
int currency_field();
void keep_tax(invoice_block&);               // as it stands, until something else is taxed
bool takes_discounts(const invoice_block&);  // of its lines: the terms may rule them out
// What the lines' discounts come to, in cents; 0 where the terms don't take them apart. `screen`: a filing's
// copy.
amount discounts_of(const invoice_block&, record_handle screen);
// For each line the one of the mix that it is part of; 0: none. A mix has the price, its lines have the cost.
std::vector<int> mixes_of(const invoice_block&, record_handle screen = 0);

// orders.cpp, sheets.cpp: their lines become those of the invoice
int order_field();
int sheet_field();
amount price_on_sheet(const seed_sale_block&, int line);  // with 10 decimals; 0: the line is from none
// A sheet may have been put right since it was billed, and cost something else now. What somebody has typed
// stays, and so does what an order or the list says.
void follow_sheet(const invoice_block&, int line);
// What its sheet says by now of a filed invoice. Of a new one, how much it is in a unit that was put right.
// False: all is right, or stays as it is.
bool follow_corrected_sheet(document_block&);
void order_deleted(invoice_block&, int line);  // the line that was from it is about to go
void cost_as_ordered(const invoice_block&, int line);  // what its order says, for the lot that it has now
void return_to_order(const invoice_block&,
                     int line);  // a variety that was mistyped may be the ordered one again
// Before filing: a sheet whose lines have given way to others may be free for another invoice. The work may
// also be charged in their place.
void ask_about_sheet(invoice_block&);
void follow_order_day(const invoice_block&);
void follow_used_orders(invoice_block&);
// Another customer gets what was ordered, on the terms and by the ways that its orders name.
// Those of his own, and one that comes just now, whosever it is.
void follow_orders(invoice_block&, bool for_wrong = false, mlDMA coming = 0);
std::string usual_terms(const invoice_block&);  // of the customer's orders on the lines, or else his own

// receiving.cpp: what is shipped straight from the grower
int purchase_field();
int contract_field();
// Before filing: lots that lack what the invoice sells, and whether to receive it first. Kept for `store`.
void ask_about_receiving(invoice_block&);
bool receive_missing(filing&);       // false: the filing must fail
// Before it is voided or deleted, or filed with less or another lot: seed that somebody has billed by now may
// stay received.
void ask_about_received(invoice_block&);
void ask_about_surplus(invoice_block&, const filing& draft);
bool return_receipt(const filing&);  // of an invoice that is voided or deleted

// till.cpp
int tendered_field();
int paid_by_field();  // also for the buttons "CASH", "CHECK" and "ACCOUNT"
int finish_sale();
void undo_invoice(invoice_block&);  // void_or_delete; the till tells what is given back
till_sale sale_at_till();  // for card payments
int sort_lines();
int open_pdf();
void blank_at_till(invoice_block&);
void show_tender(invoice_block&);          // of a stored invoice
void settle_till(invoice_block&);          // the total has changed, or how it is paid
void charge_at_till(invoice_block&);       // what was typed as on account
bool follow_cash(invoice_block&);          // on the invoice screen
amount stored_cash(const invoice_block&);  // that the stored version was paid with
// The office names another customer for a sale of the till: nobody has paid what his tax adds to it.
void owe_beyond_paid(invoice_block&);
amount paid_before(const invoice_block&);  // by receipts and credits: only the rest is to be paid
void name_cash_customer(invoice_block&);
void begin_scan(invoice_block&);
void show_line_to_customer(invoice_block&, int line);  // on the pole display

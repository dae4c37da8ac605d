// What purchase orders and purchase invoices share: the vendor and what he brings, the account that is
// credited, and what an item brings to a line. A module's block begins with a purchase_block, which knows the
// prompts by what they mean; its own go into a struct of its own.
//
//   started:  start_purchase(m), which finds the prompts of labels.h, and find_fields for the other ones
//   blanked:  forget_vendor(m);
//   "NM"      vendor_field(m)
//   "TR"      purchase_terms_field(m)
//   "AC"      purchase_account_field(m), also the account that is credited
//   "IN"      item = look_up_purchased(m, line), then take_item(m, item, line, replaces) and
//             place_purchase_cursor(m, item, line)
#pragma once
#include <functional>
#include "bookkit/bookkit.h"
#include "modules/document/centres.h"

struct line_figures;  // modules/document/line_figures.h

// One that a screen lacks is 0: it reads as empty and takes nothing.
struct purchase_fields {
  field number, date, due_date;
  field terms_begin;  // the day from which they count; empty: the date
  field vendor, address, remit_to, terms, ship_via, freight_terms;
  field header_account;  // credited: payable, cash or credit card

  // Lines. The account has its centres and job behind it, the item its serial number, lot and location.
  field ordered, item, description, price, amount, account;
  field agreed_total;  // see keep_total
};

// Those that only invoices have, see bills.h.
struct bill_fields {
  field vendors_number, flags, checks, authorised, authorised_by;
  field freight, freight_account, total, paid;
};

struct told_price {
  amount price, at_home;
  std::array<char, sizeof PWS::fx_code> currency;  // of the document, which may get another one
};

// What a line has cost whose item was typed over.
struct former_cost {
  mlDMA document;  // 0: a new one
  int line;        // 0: none
  mlDMA item, by;  // by which it was typed over
  told_price told;
  amount quantity, goods;
  bool is_vendors;     // the price was typed: it is the right item's, too
  told_price brought;  // that came with `by`
  composite_account account;  // that was typed for the line before it had an item
};

struct purchase_block : document_block {
  purchase_fields at;
  bill_fields bill;
  bool is_invoice;    // else an order: nothing is owed yet
  bool only_vendors;  // nobody else is paid in cash

  // The company's, and from then on the ones that were typed last
  composite_account payable_account, cash_account, card_account;
  composite_account line_account;  // also the vendor's own
  // Those of the vendor on the screen, if he has any. Seed companies owe him there whatever the terms become.
  composite_account vendors_payable, vendors_purchases;
  composite_account inventory_account;

  terms_block terms;
  char typed_terms[100];  // "": they are the vendor's, the order's or the company's
  bool on_account;  // the name is a vendor; any other is paid at once

  amount control_total;  // typed by the user for herself
  bool paid_at_once;     // in cash, say: the paid amount is the total
  bool paid_settled;     // the paid amount agrees with the payments, or is what the user wants

  refusal name_refused, account_refused, item_refused;
  notes_of_lines<former_cost> typed_over;
};

void start_purchase(purchase_block&);  // reads the company's accounts; `at` and is_invoice are known already

// The vendor
int vendor_field(purchase_block&);  // also of the other names: a remit-to
// As if he was typed, or came with an order: his terms, accounts and remit-to. A stored document keeps its
// own. False: he was refused.
bool enter_vendor(purchase_block&, mlDMA name);
void show_vendor(purchase_block&, mlDMA name);     // of a document that is loaded
void forget_vendor(purchase_block&);               // for a blank one, with the company's terms and accounts
record_ptr vendor_record(mlDMA name);              // ap.table; null: he is no vendor
bool is_retained(const purchase_block&);  // kept back from a contractor: owed on an account of its own
bool needs_approval(const record_buffer* vendor);  // his invoices are paid when somebody has authorised them

// Terms, and the account that follows them
int purchase_terms_field(purchase_block&);
void take_purchase_terms(purchase_block&, const std::string& code);
void renew_due_date(const purchase_block&);
std::string typed_terms(const purchase_block&);  // "": they have come with the vendor or an order
// What the clerk has agreed on holds for the right vendor or order, too.
void keep_typed_terms(purchase_block&, const std::string& terms, const std::string& due_date);
bool has_typed_due_date(const purchase_block&);      // or one that was agreed on: another than the terms give
void follow_date(const purchase_block&);             // the date was left: a due date that was typed stays
composite_account& header_default(purchase_block&);  // for its terms: the credit card's, cash or payable
// Of the header or of a line; posted with `usual` centres when none are typed.
int purchase_account_field(purchase_block&, const composite_account& usual = companys_centre());
bool put_usual_account(purchase_block&);  // where the clerk has emptied one
// Texts that follow have the account that was typed above this line, also when they are added to a filed
// document.
void take_account_above(purchase_block&, int line);

// Lines
// The item that was typed into the current field, on its line. Null: none was, or it was refused.
record_ptr look_up_purchased(purchase_block&, int line, amount received = 0);
// Description, price and account; without `replaces` only where the line has none.
void take_item(purchase_block&, const record_ptr& item, int line, bool replaces);
// An item that was mistyped, and is put right, costs again what stood there. Call the first before it is
// looked up, and the second after take_item: it gives what the goods came to, unless they are another
// quantity. `is_vendors`: any other item costs that, too.
void note_cost(purchase_block&, int line, amount quantity, amount goods, bool is_vendors = false);
amount cost_again(purchase_block&, int line, amount quantity);
// 700 for 1000.00 in all cost no round price each. Another quantity is about to be typed: when that is put
// right, also on a filed document, the goods come to the same again. 0: nothing was agreed on for these.
void keep_total(const purchase_block&, int line, amount quantity, amount goods);
amount total_again(const purchase_block&, int line, amount quantity);
line_figures line_figures_of(const purchase_block&, field received = {});
// On an order, what the clerk has told last of a line's cost holds, whatever else is put right there.
// `extend` works out what the line comes to.
void charge_order_as_told(const purchase_block&, const line_figures&, int line,
                          const std::function<void()>& extend);
// The parts of its account that a line doesn't have from its item: they hold for the right item, too. Who has
// typed just the item's own account means all of it. `head`: the centres of a filed document, which its
// accounts have got.
composite_account told_account(const purchase_block&, int line, const composite_account& head = {});
void put_told_account(const purchase_block&, int line, const composite_account& told);
bool has_told_price(const purchase_block&, int line);
// Their goods have centres themselves, whatever the document's head says.
std::vector<int> lines_in_own_centres(const purchase_block&);
void put_usual_price(const purchase_block&, int line);      // where it was emptied: what is free costs 0
void put_default_account(const purchase_block&, int line);  // into a line without one
// What costs something counts once at least: orders and their receipts go by it. `second` is what is still to
// come of an order, or what an invoice has received.
void put_usual_quantity(const purchase_block&, field second, int line);
void place_purchase_cursor(const purchase_block&, const record_ptr& item,
                           int line);  // to what is still to be typed

// For `store` and `unpost`: the document in a list of each job that `jobs`, a field's values, names.
void list_on_jobs(const filing&, const record_buffer* r, int jobs, int list, bool listed);
// For `linked`: those jobs, by the screen and by what is stored.
std::vector<mlDMA> listing_jobs(const purchase_block&, const record_buffer* stored, int jobs);

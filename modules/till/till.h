// What standard and seed companies share at the till: the rows in which a sale is paid, and the devices.
//
// The tender rows, with what is charged to the account, always cover the total; what they exceed is change.
// A row that a card terminal has approved is money taken: it, and the rows before it, stay as they are
// whatever becomes of the total. The rows behind it are open.
#pragma once
#include <functional>

#include "bookkit/bookkit.h"
#include "modules/document/journal.h"
#include "modules/document/lines.h"

struct till_fields {
  field cash, on_account, paid;
  field cash_account;  // which gets what is paid at once
  field name_box, tendered, paid_by, payment_result, payment_reference, change, change_due, last_sale;
  field card_type, card_number, card_holder, card_expiry, card_code, card_postal_code, card_address,
      card_reference, cash_back;
};

// How a sale is paid, as it was agreed last: when the cashier has said so, or when a stored one came onto the
// screen.
struct agreed_tender {
  static constexpr int most_rows = 9;
  enum class rest_goes : std::uint8_t { as_usual, into_drawer, on_account } rest;
  bool is_typed;  // by the cashier, since the sale came onto the screen
  int rows;
  amount total, on_account;
  struct {
    amount paid;
    char type[20];
  } row[most_rows];
};

// Of the sale on the screen
struct till_state {
  agreed_tender agreed;
  amount tendered_total;  // for which, and for whom, the tender rows were made
  mlDMA tendered_customer;
  bool pole_fails, drawer_fails;  // the cashier has been told
  bool paying_by_card;
  mlDMA card_note;  // of a payment whose invoice is still to be filed
};

// What a card payment needs of the invoice that it pays.
struct charged_fields {
  field mode, number, customer, tax, total;
  field shipped, ordered, description, price, line_amount, taxable, sales_account;  // lines
};
struct till_rules {
  void (*settle)(document_block&);          // a row, and perhaps a line, was added for a card
  void (*tender_changed)(document_block&);  // only a row, which pays nothing
  bool (*file)(document_block&);
  void (*day_changed)(document_block&);  // prices and tax are those of the date that stands there now
  void (*put_charge)(document_block&, int line, amount cents, const composite_account&);  // an untaxed amount
};
struct till_sale {
  document_block& document;
  till_state& state;
  const till_fields& own;
  charged_fields at;
  bool at_till;  // else it is an invoice on the standard screen
  const terms_block& terms;
  amount& credit_limit;
  composite_account cash_account, line_account;
  const till_rules& rules;
  amount paid_before = 0;  // by receipts and credits: so much of it stays on the customer's account
};

namespace pay_type {
constexpr const char *cash = "0", *check = "1", *card = "2", *debit_card = "3", *gift_card = "4";
}
void start_till(field paid_by);                    // with its drop-down list
std::string terms_of_payment(const std::string&);  // "CHECK" of "1"

// The rows (tender.cpp) -------------------------------------------------------------------------------------

int tender_rows(const till_fields&);
int settled_rows(const till_fields&);
bool is_approved(const till_fields&, int row);
amount charged_by_terminal(const till_fields&);
amount tendered_in(const till_fields&, int first_row, int last_row);
amount tendered(const till_fields&);  // in all rows
bool is_paid_by_card(const till_fields&, int row);
amount paid_by_cards(const till_fields&);  // also for a filing's copy of the fields
// What cards pay doesn't lie in the drawer: their share of a filing's journal record goes to their account.
// Gives what was moved there.
amount post_card_share(journal_entry&, const till_fields&, record_buffer* screen, amount cash,
                       const composite_account& drawer, const composite_account& cards);
void put_tender_row(const till_fields&, int row, amount, const std::string& type,
                    const std::string& result = "", const std::string& reference = "");
void remove_tender_row(const till_fields&, int row);

// An item's number that was scanned into a field for money is taken back, after a message. It is known by how
// far it is above the total.
bool refuses_scan(field money, int row, amount total);

using may_charge = std::function<bool()>;  // to the customer's account; false, after a message
// "CASH" ... `keeps_rows`: what was put down, for a stored sale or a layaway, keeps its row; the rest gets
// one, and change, of its own.
void choose_payment(const till_fields&, amount total, const std::string& how, const may_charge&,
                    amount paid_before, bool keeps_rows);
void charge_to_account(const till_fields&, amount total, const may_charge&);  // what its field says

// Another total, another customer: see `pay_as_agreed`.
struct sale_to_pay {
  amount total, paid_before;
  bool may_owe;    // the customer has an account
  bool is_stored;  // what the rows say was handed over
  bool usually_owes = false;
};
bool charges_rest(const agreed_tender&, const sale_to_pay&);
void note_tender(agreed_tender&, const till_fields&, amount total, bool owes_rest);  // of a stored sale
void note_tender(agreed_tender&, const till_fields&, const sale_to_pay&);  // once the cashier has typed it
void charge_all(agreed_tender&);                                           // what was paid is owed now
void pay_as_agreed(const agreed_tender&, const till_fields&, const sale_to_pay&);
// The office sees no rows: it says what is paid at once, and by its terms how.
// False, after a message: a card has paid more already. `before`: what the stored sale was paid with.
bool pay_in_office(const agreed_tender&, const till_fields&, amount cash, amount before, const terms_block&);
void put_missing_row(const till_fields&, const terms_block&);  // of a sale that was paid there

// The function of the rows' fields, once the sale may change: what stands in the current row, or was `added`
// to it, or the button beside the rows that was pressed. `keeps_rows` as in choose_payment; `behind_row`:
// what is still to be done when one was typed, before the cashier is shown which row has the rest.
enum class tender_entry : std::uint8_t { refused, scanned, taken, too_little };
tender_entry take_tender(const till_fields&, const agreed_tender&, const sale_to_pay&, const may_charge&,
                         bool keeps_rows, amount added, const std::function<void()>& behind_row);

// The account that gets what is paid at once: the drawer's, or that of cards. One that the user has chosen
// stays as long as the terms do.
inline const composite_account& paid_account(const terms_block& terms, const composite_account& drawer,
                                             const composite_account& cards) {
  return terms.flags & terms_flag::paid_at_once && !(terms.flags & terms_flag::cash) ? cards : drawer;
}
void show_paid_account(const till_fields&, const composite_account& drawer, const composite_account& cards);
void put_account_by_terms(const till_fields&, const terms_block&, const composite_account& drawer,
                          const composite_account& cards);
// By other terms: whether its cash goes to the account. He is asked about what he has typed or filed.
bool may_owe_cash(const document_block&, const till_fields&, bool was_cash_sale);

// What changes hands when a stored sale is corrected: below 0 the till gives it back. Cash that goes to the
// account instead, or a refund, was never handed over.
struct sale_money {
  amount cash, on_account;
};
amount changes_hands(const sale_money& before, const sale_money& now);
bool makes_row(int event);  // rows are made by what is still to be paid, never by hand
// "+" has ended the amount, which adds what stands in the field for that; "-" takes it off. Else 0.
amount added_by_key(const till_fields&);
// What is left on a gift certificate or card is the customer's: the drawer gives that only when the cashier
// agrees. The second asks about rows that no terminal has approved.
bool may_pay_out(const std::string& what, amount);
// On an invoice there is no change: what is paid beyond the total stays on the customer's account, if that is
// meant. `stored_cash` was asked about before.
bool may_overpay(const till_fields&, amount stored_cash);
bool cards_give_no_change(const till_fields&, amount total);  // else the cursor goes there

// The box beside a sale: who buys, on which terms, and at which rate of tax (6 decimals). tender.cpp, too
void name_in_box(const till_fields&, const record_buffer* name);
void terms_in_box(const till_fields&, const std::string& terms, amount tax_rate);

// The devices (devices.cpp). One that fails is named once, and the sales go on without it. ------------------

std::string money_text(amount);                             // "$1,234.50"
void tell_cashier(const till_fields&, const std::string&);  // beside the title, until there is other news
void pole_item(till_state&, const till_fields&, const std::string& description, const std::string& quantity,
               amount price);  // in cents
void pole_totals(till_state&, const till_fields&, field tax, field total);
void pole_idle(till_state&, const till_fields&);
int open_drawer();
// What was rung up last night and is paid this morning lies in today's drawer, at today's prices and tax.
// False: that makes another total, which the cashier sees before he takes the money, or charges a card.
bool sells_as_of_today(const till_sale&);
// `file` leaves the screen blank for the next customer, so the change stays in sight beside its title. Of a
// stored sale the cashier sees what is to be paid now, or to be given back: `more` than was paid before.
bool file_at_till(document_block&, till_state&, const till_fields&, amount total,
                  const std::function<bool()>& file, amount more = 0);
// As `void_or_delete`. The cashier sees what is to be given back of what was `paid`; 0: the sale was void.
void undo_at_till(document_block&, till_state&, const till_fields&, amount paid);
int clear_sale(document_block&, const till_fields&);  // asks, since its key lies beside the one that finishes
bool is_sent_back();  // the key that pays has first ended a field, and that needs a second look

// Cards (cards.cpp) -----------------------------------------------------------------------------------------

int credit_sale(const till_sale&);
int credit_return(const till_sale&);
int credit_void(const till_sale&);
int credit_adjust(const till_sale&);
int credit_authorize(const till_sale&);
int debit_sale(const till_sale&);
int cc_setup(const till_sale&);
int print_receipt(const till_sale&);
int unpaid_line(field description);  // that stands for a pre-authorisation; 0: none
// A copy isn't paid by the card of its original: the lines that tell of that one go.
// True: there were some.
bool drop_card_lines(const document_block&, field description, field line_amount);
// Nor has it the terms that the card has brought, "CC" or "CC;PRE-AUTH". Others were agreed on, and stay.
std::string terms_without_card(const std::string& terms, const std::string& usual);
bool may_undo_card_sale(const document_block&,
                        const till_fields&);  // the user is told that the card stays charged
void tell_stray_cards(const document_block&, bool at_till);
void forget_card_data(const till_fields&);  // but for the last digits of its number

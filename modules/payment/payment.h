// Payments: the screens "CR", receipts from customers, and "CD", checks to vendors and whoever else is paid.
//
// The rule: a line is posted whole to the account from which its invoice is owed, and the invoice counts as
// paid by just that. The discount goes to its own account, and the rest is what the bank gets or gives. As
// long as the payment stands, it and its invoices name each other.
//
// A line without an invoice goes to any account: a prepayment, an expense, an opening balance. Unless the
// clerk names one, it is that on which the customer owes, or the vendor is owed, what no invoice asks for.
#pragma once
#include "modules/document/document.h"
#include "modules/document/fields.h"
#include "modules/document/lines.h"
#include "modules/document/records.h"
#include "tables/cr.h"

// An account has its centres and job behind it.
struct payment_fields {
  field number, date, name, address, bank, memo, flags, total;
  field invoice, description, amount, discount, net, account;  // lines
  field check_number, own_bank;                                // of receipts
  // Filled by the orders of seed companies: whom the receipt belongs to, and the notes of the cards that it closes
  field orders, card_notes;
};

struct payment_block : document_block {
  payment_fields at;
  refusal refused;  // an account
  bool line_deleted;  // since the cursor has entered a field
  // The clerk has said that a line is no part of what the vendor is owed without an invoice.
  bool leaves_old_debt;
  bool came_with_invoice;  // whom it is from or for: nobody has typed him
  // The discount that a typed net has made less, as long as the line shows that.
  struct {
    int line;
    amount gross, to, from;
  } lowered;
  // What there was on account when a line took it from the list, or was typed as a part of it.
  struct listed_balance {
    int line;
    composite_account account;
    amount left;
    bool is_chosen;  // from the list
  };
  notes_of_lines<listed_balance> listed;
};
inline payment_block& payment_of(document_block& b) { return static_cast<payment_block&>(b); }
inline const payment_block& payment_of(const document_block& b) {
  return static_cast<const payment_block&>(b);
}
payment_block& payment();               // of the task
constexpr int payment_slot = M_PAYMENT;  // of module_blocks

// What receipts and checks differ in. `text` and the like are fields of the invoices' table.
struct payment_kind {
  struct {
    table_slot table;
    int number, description, terms;  // texts
    int partners_index;              // of the partner's own numbers for them; 0: none
    int partners_number;             // text, likewise
    int owed, paid_at_once, lines;   // texts: lines of the journal record; 0: none
    int payments;             // value: the payments that stand
    int credited;             // value: the invoice that a credit memo is taken off; 0: memos aren't paid
    fixed_place paid, flags, more_flags;
    std::int64_t on_hold;  // the flag of one that waits
    const char* waits;     // why that can't be paid
  } invoices;
  std::uint16_t source, invoice_source;  // tj::kind of the payment, and of its invoices
  int side;                              // 1: what is owed is a debit; -1: a credit
  int payee;                             // name_kind
  int bank, discounts, usual;  // defaults::accounts; the last takes lines without an invoice, 0: none does
  const char *no_discounts, *caption;
};
const payment_kind& kind_of(const document_block&);
const payment_kind& kind_of_receipts();

// Invoices (invoices.cpp) -----------------------------------------------------------------------------------

// One as the books have it now.
struct owed_invoice {
  owed_invoice(const payment_kind&, int database, mlDMA address, bool locked = false);

  amount total() const;  // with what was paid at once; of a voided one 0
  amount paid() const;
  amount balance() const;  // below 0: the other way round
  std::string number() const;
  std::string number_on_paper() const;  // the vendor's, whose bill lies before the clerk
  mlDMA partner() const;
  composite_account account(const composite_account& otherwise) const;  // from which it is owed, if any
  bool is_credited() const;                     // a memo that is taken off another invoice
  bool is_overpaid() const;                     // the rest is his to take
  amount discount_on(std::uint16_t day) const;  // per cent, 2 decimals: what its terms give who pays by then
  std::string why_not(mlDMA payee, amount paid) const;  // "": he can pay so much of it

  const payment_kind& kind;
  record_ptr record, journal;
  amount given_back = 0;  // counts as unpaid: what the payment on the screen has paid before
  // Money that came or went stays paid when the payment is filed again, though the invoice was voided since or
  // asks for less.
  amount had_paid = 0;
  const record_buffer* being_filed = nullptr;  // the payment, as far as its lines are stored
};
bool pay_invoice(const filing&, mlDMA invoice, mlDMA payee, amount);  // false after telling why
void take_payment_back(const filing&, mlDMA invoice, amount);

// As this line of the screen finds it: without what the stored version has paid, less what other lines pay.
owed_invoice invoice_on_screen(const payment_block&, mlDMA, int line = 0);
mlDMA find_invoice(const payment_block&, const std::string& number);
// From what is open: an invoice, or the account of what he owes, or has paid, without one.
struct unpaid_choice {
  mlDMA invoice = 0;
  composite_account account = {};
};
unpaid_choice pick_unpaid(const payment_block&);

// What is owed without an invoice, such as the balance that the books began with, as long as payments, and
// other lines of this one, haven't paid it; below 0 what was paid in advance.
struct account_balance {
  composite_account account;
  amount left = 0;
  amount kept_back = 0;  // on invoices, until the work is done
  std::vector<amount> parts_kept_back = {};
};
enum class less_paid_by { other_lines, lines_above };
std::vector<account_balance> owed_without_invoice(const payment_block&, int line, less_paid_by);
// Before it is filed: a colleague may have paid it, used it or given it back since it was noted. Then the
// user is asked; false: he files nothing.
bool balance_is_as_listed(const payment_block&, int line);

// Lines (entering.cpp) --------------------------------------------------------------------------------------

// What the discount leaves of a stored line.
amount net_of(const payment_kind&, const record_buffer* payment, const record_buffer* journal, int line);
// For what is paid without an invoice, on lines where nobody has typed another account: an old debt may be
// paid by now, or open again.
void propose_accounts(payment_block&);
void follow_deleted_line(payment_block&);
void calculate_total(document_block&);
void put_payee(const payment_block&, mlDMA);

// What modules/document calls (storing.cpp, showing.cpp) ----------------------------------------------------

bool check_payment(document_block&);
std::vector<mlDMA> paid_invoices(const document_block&);
bool store_payment(filing&);
bool unpost_payment(filing&, undo);
std::string show_payment(document_block&);
std::vector<std::string> payment_row(const document_block&, record_buffer*);
int compare_payment(document_block&, int prompt, record_buffer*);

bool is_driven();  // another screen types into this one
// Exports
int name_field();
int date_field();
int invoice_field();
int amount_field();
int account_field();
int go_on_without_invoice();

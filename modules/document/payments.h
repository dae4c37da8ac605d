// Receipts and checks as the invoices that they pay see them. An invoice and its payments name each other.
#pragma once
#include "document.h"
#include "fields.h"
#include "journal.h"

// Before an invoice is filed for `name`, while another has paid it by one of `payments`, a field of its
// record: asks whether that money may go back on the other's account.
bool may_leave_payments(const document_block&, int payments, mlDMA name);
// Before an invoice is filed whose lines take off what the customer has paid in advance: asks when it isn't
// there, since another invoice may have had it, or a check given it back. `sign`: -1 on a credit memo.
bool may_use_deposit(const document_block&, mlDMA customer, field account, field line_amount, int sign = 1);
bool may_use_deposit_again(const document_block&);  // before the invoice is un-voided
// Before an invoice is voided or deleted that `payments`, a field of its record, have paid, if only in part:
// no list of what is owed would show that money any more. What memos have taken off it, they get back.
bool may_undo_paid(const document_block&, bool is_paid_up, fixed_place paid, int payments);
// The clerk has typed that another amount is paid than payments say. That may have been paid elsewhere.
void tell_computed_paid(amount computed);
// For an invoice that is deleted, or goes to another name: its payments no longer name it, not even those
// that are voided. Their lines stand for themselves then, as money that the former name has on account,
// without any discount. Gives how much they had paid.
amount release_payments(const filing&);
// For one that is owed on another account, or in another centre, from now on: what has paid or credited it is
// booked there too. `now` is the invoice's entry, complete but not posted yet; `posting`: the text that names its line for
// what is owed.
void move_payments(const filing&, int posting, const journal_entry& now);
// For an invoice that is posted, when its credit memos have gone to other departments since: each has another
// part left to pay.
bool share_payments_anew(const filing&, int posting);
// The credit memos that take something off the invoice. Its record may also name one that doesn't: that of
// another invoice, whose goods this one charges again.
std::vector<record_ptr> memos_on(const record_buffer* invoice);
// For the payment itself, when its record tells what it pays and which lines it has posted: where an invoice
// was shared out among departments (centre_shares), each of them has paid its own part.
void share_out_payment(record_buffer* payment, journal_entry&);

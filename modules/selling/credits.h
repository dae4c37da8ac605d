// Credit memos and the invoices that they credit.
//
// The rule: a memo and its invoice name each other and are of one customer, and as long as they do, the
// invoice shows as paid what the memo takes off the customer's account. That is nothing where he got the money
// back in cash, nor as long as the memo is a layaway, which isn't in the books yet. Only a voided memo or
// invoice names the other one-sidedly, to find it again when it is un-voided.
//
// Invoices of standard and of seed companies keep all this in the same fields.
#pragma once
#include "modules/document/document.h"
#include "modules/document/records.h"

bool is_memo(const record_buffer* invoice);
mlDMA customer_of(const record_buffer* invoice);
amount posted_amount(const record_buffer* invoice, const record_buffer* journal, int posting_field);
amount posted_total(const record_buffer* invoice, const record_buffer* journal);  // on account and in cash

// What the invoice under way is.
struct crediting {
  mlDMA customer = 0;
  bool is_memo = false;    // of either kind
  bool is_credit = false;  // a credit memo: what it names counts it as paid
  mlDMA named = 0;         // in the field "Invc to CR"
  amount credit = 0;       // what it will take off the customer's account
};
void store_credits(const filing&, const crediting&,
                   amount& paid);  // it follows the memos that are gained or lost
void take_credits_back(const filing&, undo);

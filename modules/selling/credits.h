// Credit memos and the invoices that they credit.
//
// The rule: a memo and its invoice name each other and are of one customer, and as long as they do, the
// invoice shows as paid what the memo takes off the customer's account. That is nothing where he got the
// money back in cash, nor as long as the memo is a layaway, which isn't in the books yet. Only a voided memo
// or invoice names the other one-sidedly, to find it again when it is un-voided.
//
// An invoice may also name, in the same field, a memo that doesn't name it: it charges again what that gave
// back, and isn't paid by it.
//
// Invoices of standard and of seed companies keep all this in the same fields.
#pragma once
#include <functional>
#include <string>
#include <vector>
#include "modules/document/document.h"
#include "modules/document/fields.h"
#include "modules/document/records.h"

bool is_memo(const record_buffer* invoice);
bool is_credit_memo(const record_buffer* invoice);
mlDMA customer_of(const record_buffer* invoice);
amount posted_amount(const record_buffer* invoice, const record_buffer* journal, int posting_field);
amount posted_total(const record_buffer* invoice, const record_buffer* journal);  // on account and in cash

constexpr amount per_stored_rate = 10;  // the record keeps the tax rate with 5 decimals
amount stored_tax_rate(const record_buffer* invoice);
// What is credited comes off where the sale has posted it, such as the tax. `otherwise`: it has posted none.
composite_account account_of_sale(const record_buffer* sale, int posting, const composite_account& otherwise);

// Where standard and seed invoices differ.
struct filed_figures {
  int currency;                            // the text; the foreign figures stand behind it
  int discount = 0, discount_posting = 0;  // of lines whose amounts are without it
  int told_discount = 0, goes_on = 0;      // see grkit/line_worth.h; "+" where a line goes on
  int line_tax_posting = 0;                // of the tax that lines have for themselves
  bool credits_below_0 = false;            // in a foreign currency, as on their screen
};
// The screen shows the currency of the sale.
bool in_its_currency(const record_buffer* sale, const filed_figures&);

// An invoice, or what one of its credit memos gives back, in the currency that the customer was told, or as
// the books have it.
struct filed_sale {
  filed_sale(const record_buffer*, const filed_figures&, bool foreign);
  amount charged(int line) const;
  amount less_discount(int line) const;
  amount taxable() const;
  amount untaxed_total() const;  // of all lines, before the tax
  amount tax() const;  // in a foreign currency with that of the lines, which the books have apart
  amount line_tax_in_books() const;
  amount total() const;

  const record_buffer* record;
  record_ptr journal;
  amount sign;
  bool foreign;

 private:
  bool goes_on(int line) const;  // with the one above, which has its discount, too
  const filed_figures& of_kind;
  bool takes_discounts;
  bool rounds_each_discount = false;  // an old invoice did, also where lines go on with the one above
};
// The credit memos of that invoice, without the one on the screen.
std::vector<record_ptr> other_memos(const document_block&, const record_buffer* sale);
// Before the tax.
struct coming_back {
  amount taxable, all;
};
// By its rate or, where the tax was typed, as much of it as comes back of what was taxed: of everything,
// where nothing is marked so. The memo that brings the last of that gets what is left of the tax.
amount tax_given_back(const document_block&, const record_buffer* sale, const filed_figures&, amount rate,
                      const coming_back&, amount by_rate);

struct charged_goods {
  std::string name;
  amount quantity, charged;
  amount tax_rate;  // 0: untaxed
};
// Of a filed invoice or memo, or with null of the one on the screen. What a memo takes back is above 0.
using goods_reader = std::function<std::vector<charged_goods>(const record_buffer*)>;

// The clerk is asked where a memo of that total, with the others, gives back more than was ever charged, or
// takes more of any goods back than the invoice has sold.
bool may_credit(const document_block&, const record_buffer* sale, const filed_figures&, amount total,
                const goods_reader&);

// For `check`: whoever corrects an invoice may have its credit memos to correct, too. What they have given
// back was sold with it, at that price and tax; the clerk is asked where it isn't any more. Those of another
// customer than the invoice has now don't stay with it.
bool memos_still_fit(const document_block&, mlDMA customer, const goods_reader&, field quantity);

// For `check`: a memo in its invoice's currency goes by the rate of that, whatever the day's is by now. So
// what comes back takes off the customer's account what it was charged with. The goods have cost the same
// whatever the rate. No `sale`: it names none.
void take_rate_of_credited(const document_block&, const record_buffer* sale, int currency, field unit_costs);
// That rate was put right since the memo was filed. For `follows_source` of the memo, and for `check` of the
// invoice, whose clerk is told which memos have to follow.
bool follow_rate_of_credited(document_block&, const record_buffer* sale, int currency);
void tell_memos_at_former_rate(const document_block&, int currency);

// Before a memo in a foreign currency is stored. Converted one by one, all parts together may miss by a cent
// what the books have charged: the last of an item's, and of the tax, bring what is left there.
struct memo_fields {
  field item, line_amount, discount, tax;
};
void give_back_at_home(const filing&, const record_buffer* sale, const filed_figures&, const memo_fields&);

// False, after telling: the field still has a number that was refused, or the invoice that it names has been
// deleted since, elsewhere. Another one may stand in its place by now.
bool credited_is_on_file(const document_block&, field credited);

// Its goods, prices, tax, salesman and departments, in short, for a new memo to note when it is named. Where
// they have been corrected since, or it is void, the clerk is told before he files the memo, and may stop.
// `centres`: the value that has the departments of a whole invoice.
std::size_t state_of_credited(const document_block&, field credited, int centres);
bool credited_is_as_noted(const document_block&, field credited, int centres, std::size_t& noted);

// Before an invoice is filed for another customer: asks whether its credit memos may stay with the former
// one.
bool may_leave_memos(const document_block&, mlDMA customer);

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
// The invoice that these have credited was deleted, and made anew in the same change: they credit the new
// one, unless that is another customer's.
bool apply_memos(const std::vector<record_ptr>& memos, mlDMA invoice);
// Beside what was paid with the invoice itself: by receipts, and by its credit memos.
amount paid_by_others(const record_buffer* invoice);
// Money or a credit stands against the stored invoice.
bool is_paid_sale(const document_block&);
// As may_undo_paid (document/payments.h), of a sale.
bool may_undo_paid_sale(const document_block&);

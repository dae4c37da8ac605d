// The accounts, departments and jobs that credit memos have from their invoice. When that is put right, they
// go there, too: what comes back is taken off where it was sold.
//
//   follow_sale(f, {.centres = nv::value::centres,
//                   .tax_name = nv::text::tax_name,
//                   .of_line = [&](const record_buffer* memo, int line, mlDMA account) { ... },
//                   .are_shared_out = departments_have_shares()});
//
// Call it when the invoice has been posted. What a memo has from elsewhere stays, and so does a memo whose
// period is closed to the user.
//
// An invoice knows nothing of a memo that is void. So that notes where it had them from, and goes there when
// it is un-voided:
//
//   note_accounts(f, memos, lines);   voided: `lines` of the invoice, for each of the memo's
//   go_where_sold(f, memos, lines);   un-voided, before anything is stored: those that sell it by now
#pragma once
#include <functional>
#include <optional>
#include <vector>
#include "composite_account.h"
#include "modules/document/document.h"
#include "modules/document/fields.h"

composite_account with_usual_centre(composite_account);  // that of the company, where it names none

struct corrected_account {
  composite_account before, now;
};
// Where the invoice sells what the memo's line brings back, or has its cost: `account` is that of the memo.
// None: it doesn't.
using credited_line =
    std::function<std::optional<corrected_account>(const record_buffer* memo, int line, mlDMA account)>;

struct credited_invoice {
  int centres;   // the field of those in its head
  int tax_name;  // that of the place which has the tax
  credited_line of_line;
  bool are_shared_out = false;  // its memos, and it: see department_shares.h
};
bool follow_sale(const filing&, const credited_invoice&);

// Null: the document is no credit memo, or its invoice is void, too, or another customer's by now.
record_ptr sale_of_voided(const record_buffer* memo);

struct memo_accounts {
  int noted, centres;           // fields of the record: the text that keeps the note, the centres of the head
  std::vector<int> postings;    // texts: of what lines sell, and of what that costs
  field head;                   // the centres on the screen
  std::vector<field> of_lines;  // as `postings`
  std::vector<field> of_foot;   // first the one that owes it
};
void note_accounts(const filing&, const memo_accounts&, const std::vector<int>& lines);
void go_where_sold(const filing&, const memo_accounts&, const std::vector<int>& lines);
std::vector<int> noted_lines(const filing&, const memo_accounts&);
// Before it is un-voided: the clerk is asked where the invoice has sold other goods since, or at other
// prices.
bool may_credit_again(const document_block&, int noted);

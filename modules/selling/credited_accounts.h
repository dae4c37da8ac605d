// The accounts, departments and jobs that credit memos have from their invoice. When that is put right, they
// go there, too: what comes back is taken off where it was sold.
//
//   follow_sale(f, {.centres = nv::value::centres,
//                   .of_line = [&](const record_buffer* memo, int line, mlDMA account) { ... },
//                   .are_shared_out = departments_have_shares()});
//
// Call it when the invoice has been posted. What a memo has from elsewhere stays, and so does a memo whose
// period is closed to the user.
//
// An invoice knows nothing of a memo that is void. So that notes where it had them from, and goes there when
// it is un-voided:
//
//   note_accounts(f, text::sold_there, accounts_of_sale);   voided
//   go_where_sold(f, fields, noted, accounts_of_sale);      un-voided, before anything is stored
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
  int centres;  // the field of those in its head
  credited_line of_line;
  bool are_shared_out = false;  // its memos, and it: see department_shares.h
};
bool follow_sale(const filing&, const credited_invoice&);

struct sold_line {
  int line = 0;  // of the invoice; 0: it hasn't sold that
  composite_account account = {};
};
struct accounts_of_sale {
  composite_account head = {}, owed = {};
  std::vector<sold_line> lines = {};  // by the memo's, from 0 on
};
accounts_of_sale accounts_in_head(const record_buffer* sale, int centres);  // without its lines
// Null: the document is no credit memo, or its invoice is void, too.
record_ptr sale_of_voided(const filing&);
void note_accounts(const filing&, int text, const accounts_of_sale&);
accounts_of_sale noted_accounts(const filing&, int text);

struct memo_fields_with_accounts {
  field centres;  // of its head
  field sales;    // of its lines, and what these cost
  std::vector<field> costs;
  field owed;  // of its foot, and all others there
  std::vector<field> of_head;
};
void go_where_sold(const filing&, const memo_fields_with_accounts&, const accounts_of_sale& former,
                   const accounts_of_sale& now);

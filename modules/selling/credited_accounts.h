// The accounts, departments and jobs that credit memos have from their invoice. When that is put right, they
// go there, too: what comes back is taken off where it was sold.
//
//   follow_sale(f, {.centres = nv::value::centres,
//                   .of_line = [&](const record_buffer* memo, int line, mlDMA account) { ... },
//                   .are_shared_out = departments_have_shares()});
//
// Call it when the invoice has been posted. What a memo has from elsewhere stays, and so does a memo whose
// period is closed to the user.
#pragma once
#include <functional>
#include <optional>
#include "composite_account.h"
#include "modules/document/document.h"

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

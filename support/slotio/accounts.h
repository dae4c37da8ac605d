// Accounts as a record's values tell them, with their centres and job.
#pragma once
#include "composite_account.h"
#include "slotio.h"

// All parts are in one field, one behind the other: a customer's own account, that in the head of an order.
inline composite_account account_in(record_handle r, int field) {
  composite_account a;
  for (int n = 0; n < a.parts; ++n) a[n] = occ_value(r, field, n + 1);
  return a;
}
inline void put_account_in(record_handle r, int field, const composite_account& a) {
  for (int n = 0; n < a.parts; ++n)
    if (a[n]) occ_put_value(r, field, n + 1, a[n]);
}

// The head of a document names no account, only the centres and the job of those that have none.
inline composite_account centres_in(record_handle r, int field) {
  composite_account a;
  for (int n = 1; n < a.parts; ++n) a[n] = occ_value(r, field, n);
  return a;
}

// An account of each line: every part has its own field, one behind the other from `first` on.
inline composite_account line_account_in(record_handle r, int first, int line, int parts = composite_account::parts) {
  composite_account a;
  for (int n = 0; n < parts; ++n) a[n] = occ_value(r, first + n, line);
  return a;
}
inline void put_line_account_in(record_handle r, int first, int line, const composite_account& a,
                                int parts = composite_account::parts) {
  for (int n = 0; n < parts; ++n)
    if (a[n]) occ_put_value(r, first + n, line, a[n]);
}

// Likewise, where accounts and first centres are the pairs of one field. Parts without a field are never
// there.
struct account_fields {
  int pairs, centres[3] = {}, job = 0;
};
inline composite_account account_in_pairs(record_handle r, const account_fields& at, int line) {
  composite_account a{occ_value(r, at.pairs, 2 * line - 1), {occ_value(r, at.pairs, 2 * line)}};
  for (int n = 0; n < 3; ++n) a.centres[n + 1] = at.centres[n] ? occ_value(r, at.centres[n], line) : 0;
  a.job = at.job ? occ_value(r, at.job, line) : 0;
  return a;
}
inline void put_account_in_pairs(record_handle r, const account_fields& at, int line,
                                 const composite_account& a) {
  const auto put = [&](int field, int place, mlDMA part) {
    if (field && part) occ_put_value(r, field, place, part);
  };
  put(at.pairs, 2 * line - 1, a.account);
  put(at.pairs, 2 * line, a.centres[0]);
  for (int n = 0; n < 3; ++n) put(at.centres[n], line, a.centres[n + 1]);
  put(at.job, line, a.job);
}

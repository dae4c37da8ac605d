// The centres and the job in the head of a document, which are for all accounts that have none. Its field has
// them behind it.
#pragma once
#include "get/named_accounts.h"
#include "lines.h"
#include "typed.h"

inline composite_account centres_in(field head) {
  composite_account a;
  for (int n = 1; n < a.parts; ++n) a[n] = head.behind(n - 1).link();
  return a;
}

// Accounts of a stored document show the centres that they were posted to. What had those of its head goes
// with them to others.
inline composite_account moved_to_centres(composite_account a, const composite_account& before,
                                          const composite_account& now) {
  for (int n = 1; n < a.parts && a.account; ++n)
    if (before[n] && a[n] == before[n]) a[n] = now[n];
  return a;
}

// False, after a message: the head can't have the centres `now`, since this account doesn't allow them.
inline bool fits_account(const composite_account& a, const composite_account& now, refusal& refused,
                         field head) {
  const std::string why = get::why_not_posted(a, now);
  if (why.empty()) return true;
  show_alert(alert::plain, (account_text(a) + ": " + why).c_str());
  refuse(refused, head);
  return false;
}

// Those of documents whose head has none.
inline composite_account companys_centre() { return {.centres = {get_global_record()->default_centre}}; }

inline void take_centres(field head, const composite_account& a) {
  for (int n = 1; n < a.parts; ++n) head.behind(n - 1).put_link(a[n]);
}

// Those of a screen without this field stay.
inline void store_centres(const filing& f, field head, int value) {
  for (int n = 1; n < composite_account::parts; ++n) {
    const field part = head.behind(n - 1);
    const mlDMA centre = part ? part.in(f.screen.get()).link() : occ_value(f.old_record.get(), value, n);
    if (centre) occ_put_value(f.record.get(), value, n, centre);
  }
}

inline void show_centres(const document_block& b, field head, int value) {
  const composite_account a = centres_in(b.working_record, value);
  take_centres(head, a);
  head.put(account_text(a));
}

// Whether a line was meant for the account `a`, whose empty centres its document's head has filled by now.
inline bool is_posted_to(const composite_account& posted, composite_account a,
                         const composite_account& head) {
  for (int n = 1; n < a.parts; ++n)
    if (!a[n]) a[n] = head[n];
  return posted == a;
}

template <class Moved>
void move_accounts(field accounts, const Moved& moved, const std::vector<int>& but = {}) {
  for (int line = accounts.lines(); line > 0; --line) {
    const composite_account posted = accounts.account(line), a = moved(posted);
    if (!(a == posted) && !std::ranges::count(but, line)) accounts.put_account(a, line);
  }
}

// `but`: lines that have the same centres of their own.
inline void move_to_centres(field accounts, const composite_account& before, const composite_account& now,
                            const std::vector<int>& but = {}) {
  move_accounts(
      accounts, [&](const composite_account& a) { return moved_to_centres(a, before, now); }, but);
}

// A field with an account that the document is posted to, or a column of them. In some lines it may have the
// head's centres from its item, say: those stay when the head's are put right.
struct posting_field {
  posting_field(field f, std::vector<int> lines = {}) : at(f), in_own_centres(std::move(lines)) {}
  field at;
  std::vector<int> in_own_centres;
};

inline void move_to_centres(const std::vector<posting_field>& accounts, const composite_account& before,
                            const composite_account& now) {
  for (const posting_field& a : accounts) move_to_centres(a.at, before, now, a.in_own_centres);
}

// The head gets the centres of another document.
inline void change_centres(field head, const composite_account& now,
                           const std::vector<posting_field>& accounts) {
  move_to_centres(accounts, centres_in(head), now);
  take_centres(head, now);
  head.put(account_text(now));
}

// Lines of a new document may be for one centre after the other. Those that were filed, or copied, were in
// the wrong one.
inline bool moves_all_lines(const document_block& b) { return b.doc_address || b.is_copy; }

// The centres `now` were typed into the head. Accounts that were typed before them are held to those as if
// they had been typed after them: false, after a message, when one doesn't allow them.
inline bool take_typed_centres(const document_block& b, refusal& refused, field head,
                               const composite_account& now, const std::vector<posting_field>& accounts) {
  const composite_account before = centres_in(head);
  for (const posting_field& a : accounts)
    for (int line = 1; line <= a.at.lines(); ++line) {
      if (!a.at.link(line) || !is_typed(a.at, line)) continue;
      const composite_account typed = a.at.account(line);
      if (!fits_account(moves_all_lines(b) ? moved_to_centres(typed, before, now) : typed, now, refused,
                        head))
        return false;
    }
  if (moves_all_lines(b)) move_to_centres(accounts, before, now);
  take_centres(head, now);
  return true;
}

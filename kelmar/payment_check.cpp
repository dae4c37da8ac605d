/*
 * Adds up what was paid on each invoice and compares it with what the invoice itself shows as
 * paid. check_payments has the receipts, checks and memos go into the one map `paid` first;
 * compare reads it afterwards and adds what was paid with the invoice's own posting. Only a
 * payment that its invoice doesn't name raises `faults`.
 */
#include "book_checks.h"

#include <map>

#include "bookkit/company.h"
#include "fixed_amount.h"
#include "pws.h"
#include "slotio/items.h"
#include "tables/cd.h"
#include "tables/cr.h"
#include "tables/gl.h"
#include "tables/nv.h"
#include "tables/tj.h"
#include "tables/vb.h"

namespace {

// Receipts and checks are both read with the names of cr, and sales and purchase invoices are both
// tested with the voided flag of nv. That works only while these are equal.
static_assert(cd::value::paid == cr::value::paid && cd::text::applied == cr::text::applied &&
              cd::flags::voided == cr::flags::voided && vb::flags::voided == nv::flags::voided);
constexpr std::int64_t memo = nv::flags::credit_memo | nv::flags::debit_memo;

struct payment_survey {
  int db;
  const tell_fault& tell;
  int faults = 0;
  std::map<mlDMA, amount> paid;  // by invoice

  // Of a line of the invoice's journal record that a text names.
  amount posted(const record_buffer* invoice, int text) const {
    // The text holds the number of a line in the journal record; 0 means that there is no such
    // posting, and gives 0.
    const int line = static_cast<int>(number_in(invoice, text));
    const record_ptr journal(line ? rcred(db, occ_value(invoice, nv::value::journal, 1)) : nullptr);
    return journal ? number_in(journal.get(), tj::text::amount, line) : 0;
  }

  void add_payments(const char* table, const char* kind, int payments) {
    for_each_record(db, table, [&](const record_buffer* r) {
      if (fixed_int(r, cr::fixed::flags) & cr::flags::voided) return;
      for (int line = occ_count_values(r, cr::value::paid); line; --line) {
        const mlDMA at = occ_value(r, cr::value::paid, line);
        if (!at) continue;
        // Added before the link is tested: the money counts even if the invoice doesn't name the
        // payment, so that compare doesn't tell it as missing too.
        paid[at] += number_in(r, cr::text::applied, line);
        const record_ptr invoice(rcred(db, at));
        if (invoice && occ_locate_value(invoice.get(), payments, head_of(r)->address)) continue;
        ++faults;
        tell((std::string(kind) + text_in(r, cr::text::number) + " pays an invoice that doesn't name it")
                 .c_str());
      }
    });
  }

  // A memo's posting is taken off the invoice that it credits: 5000 received and 2000 posted leave
  // 3000.
  void add_memos() {
    for_each_record(db, nv::table, [&](const record_buffer* r) {
      const std::int64_t flags = fixed_int(r, nv::fixed::flags);
      if (flags & memo && !(flags & nv::flags::voided))
        if (const mlDMA credited = occ_value(r, nv::value::credited, 1))
          paid[credited] -= posted(r, nv::text::account_posting);  // cash was given back
    });
  }

  // What was paid with the document itself: not what an account payable has been credited with.
  amount paid_at_once(const record_buffer* invoice, int text) const {
    const int line = static_cast<int>(number_in(invoice, text));
    const record_ptr journal(rcred(db, occ_value(invoice, nv::value::journal, 1)));
    const record_ptr account(rcred(db, line ? occ_value(journal.get(), tj::value::account, line) : 0));
    // Without an account, or with a payable one, nothing was paid at once: the sum is owed, and
    // the checks that pay it are counted by add_payments.
    const bool owed = !account || fixed_int(account.get(), gl::fixed::flags) & gl::flags::payable;
    return owed ? 0 : posted(invoice, text);
  }

  // No fault: a clerk may have typed what was paid elsewhere.
  void compare(const char* table, const char* kind, int number, fixed_place shown, fixed_place flags,
               int at_once, int side) {
    for_each_record(db, table, [&](const record_buffer* r) {
      if (fixed_int(r, flags) & (nv::flags::voided | memo)) return;
      const auto known = paid.find(head_of(r)->address);
      // With 6000 from receipts and 3000 posted at once, side 1 gives 9000; an invoice that shows
      // 10000 is told with 1000. For purchases side is -1, so a posting of -3000 counts as 3000.
      const amount sum = (known == paid.end() ? 0 : known->second) + side * paid_at_once(r, at_once);
      if (const amount difference = fixed_int(r, shown) - sum) {
        char text[32];
        num_text_scale_down(int64_to_text(difference, text, 31), money_decimals, 31);
        tell((std::string(kind) + text_in(r, number) + " counts " + text +
              " as paid for which there is no payment")
                 .c_str());
      }
    });
  }
};

}

int check_payments(int db, const tell_fault& tell) {
  const flag_scope quiet(current_pws(), flag::quiet);
  payment_survey survey{db, tell};
  survey.add_payments(cr::table, "Receipt ", nv::value::receipts);
  survey.add_payments(cd::table, "Check ", vb::value::checks);
  survey.add_memos();
  survey.compare(nv::table, "Invoice ", nv::text::number, nv::fixed::paid, nv::fixed::flags,
                 nv::text::cash_posting, 1);
  survey.compare(vb::table, "Purchase invoice ", vb::text::number, vb::fixed::paid, vb::fixed::flags,
                 vb::text::account_posting, -1);
  return survey.faults;
}

// How much of a purchase invoice is paid.
#include "bills.h"

#include <utility>

#include "alerts/alerts.h"
#include "forex/forex.h"
#include "modules/document/payments.h"
#include "modules/document/records.h"
#include "picformat/picformat.h"
#include "tables/cd.h"
#include "tables/cr.h"
#include "tables/gl.h"
#include "tables/tj.h"
#include "tables/vb.h"

// paid_by_check reads checks and receipts alike through the names in cd, which works only while
// both tables number these fields the same.
static_assert(cd::value::paid == cr::value::paid && cd::value::journal == cr::value::journal &&
              cd::text::line_posting == cr::text::line_posting && cd::text::number == cr::text::number);

namespace {

bool is_payable(mlDMA account) {
  return fixed_int(get::read(T_GL, account).get(), gl::fixed::flags) & gl::flags::payable;
}

// A new document goes by its terms alone. A stored one also counts as paid at once when its
// credited account isn't payable, except for retained money, which has an account of its own.
bool is_paid_at_once(const purchase_block& m) {
  const mlDMA credited = is_retained(m) ? 0 : m.at.header_account.link();
  return m.terms.flags & (terms_flag::cash | terms_flag::credit_card) ||
         (m.doc_address && credited && !is_payable(credited));
}

// A payment went with this invoice to where that was credited: to the bank, for one in cash.
bool went_with_invoice(const purchase_block& m, mlDMA account) {
  // The field holds the number of a line in the journal entry, and the account is read from that
  // line. 0 means that there is none, and then nothing matches.
  const int owed = posting_in(m.working_record, vb::text::account_posting);
  return owed && occ_value(m.stored_tj, tj::value::account, owed) == account;
}

// By the lines of the check, or of a receipt, that name this invoice. Both are laid out alike.
amount paid_by_check(const purchase_block& m, mlDMA address) {
  const record_ptr read(rcred(m.database, address));
  const record_buffer* const payment = read.get();
  const bool is_receipt = belongs_to(payment, T_CR);
  const record_ptr journal = read_of(m.database, T_TJ, occ_value(payment, cd::value::journal, 1));
  amount paid = 0;
  for (int line = occ_count_values(payment, cd::value::paid); journal && line > 0; --line) {
    if (occ_value(payment, cd::value::paid, line) != m.doc_address) continue;
    const int posting = posting_in(payment, cd::text::line_posting, line);
    if (!posting) continue;
    const mlDMA account = occ_value(journal.get(), tj::value::account, posting);
    if (is_payable(account) || went_with_invoice(m, account)) {
      paid += number_in(journal.get(), tj::text::amount, posting);
      continue;
    }
    const std::string number = text_in(payment, cd::text::number),
                      told = is_receipt ? "Receipt #" + number +
                                              " which pays\nthis invoice doesn't have an A/P G/L account. Its "
                                              "amount\nis not included in the Paid Amount."
                                        : "Disbursement check #" + number +
                                              " which pays\nthis invoice is not an A/P check. Its amount\n"
                                              "is not included in the Paid Amount.";
    // Only this line is left out; the others of the same payment are still counted.
    show_alert(alert::plain, told.c_str());
  }
  return paid;
}

amount credited_by_memo(const purchase_block& m, mlDMA address) {
  const record_ptr memo = read_of(m.database, T_VB, address);
  const record_ptr journal = read_of(m.database, T_TJ, occ_value(memo.get(), vb::value::journal, 1));
  return posted_amount(journal.get(), posting_in(memo.get(), vb::text::account_posting));
}

// Each payment counts once, however often it is listed.
amount paid_by(const purchase_block& m, int list, amount (*part)(const purchase_block&, mlDMA)) {
  const record_buffer* stored = m.working_record;
  amount paid = 0;
  // With A, B, A in the list, only one place of A is the one that occ_locate_value gives. Since
  // paid_by_check already adds up every line of a payment, a second visit would double it.
  for (int n = occ_count_values(stored, list); n > 0; --n)
    if (const mlDMA by = occ_value(stored, list, n); by && occ_locate_value(stored, list, by) == n)
      paid += part(m, by);
  return paid;
}

void put_paid(const purchase_block& m, amount paid) { put_money_or_none(m, m.bill.paid, paid); }

void compare_with_payments(purchase_block& m, bool was_paid_at_once) {
  // Summed up in home currency, then converted for comparison with the screen.
  const amount paid =
      paid_by(m, vb::value::checks, paid_by_check) + paid_by(m, vb::value::memos, credited_by_memo);
  const amount computed = in_document_currency(m, paid);
  if (computed == m.bill.paid.number()) return;
  if (was_paid_at_once) return put_paid(m, computed);  // nobody has typed what stands there
  // A foreign bill got another day: what was paid is the same, at another rate.
  if (paid && rounded_quotient(m.bill.paid.behind(1).number(), fx::twin_factor) == paid)
    return keep_home_money(m, m.bill.paid);
  // An amount being typed right now is left alone, and the clerk is only told the computed one.
  // Otherwise a question decides, and a no keeps what is shown.
  if (m.bill.paid.is_current() && m.bill.paid.number()) {
    tell_computed_paid(computed);
  } else if (seed_mode()) {
    const std::string sum = get::trimmed(get::pictured("#,###,###,###^##", computed));
    if (ask_yes_no(message::caution, ("Computed Paid Amount is " + sum + ". Change paid amount to computed").c_str()))
      put_paid(m, computed);
  } else if (ask_yes_no2(message::error | message::caution | message::about_record,
                         "Computed {Paid Amount} is different than\xFE"
                         "amount displayed. Change it")) {
    put_paid(m, computed);
  }
}
}

void show_paid(purchase_block& m, amount paid) {
  m.bill.paid.put_amount(paid);
  // Makes the next settle_paid compare a stored invoice with its payments again.
  m.paid_settled = false;
  m.paid_at_once = is_paid_at_once(m);
}

void settle_paid(purchase_block& m) {
  const field paid = m.bill.paid;
  // The old state is kept for the comparison: if the invoice was paid at once until now, the
  // program put the total there itself and may replace it without asking.
  const bool was_paid_at_once = std::exchange(m.paid_at_once, is_paid_at_once(m));
  if (m.paid_at_once) {
    if (paid.is_current() && was_edited() && paid.number() != m.bill.total.number())
      show_alert(alert::plain, seed_mode() ? "Can't change paid amount on\nnon-A/P (cash) invoice."
                                           : "Can't change the paid amount on\ncash or credit card invoice.");
    // Put at each call, so the paid amount follows a total that changes.
    put_paid(m, m.bill.total.number());
    // If the terms later turn to credit, the payments have to be looked at anew.
    m.paid_settled = false;
  } else if (!m.paid_settled) {
    // Set before comparing, so the clerk isn't asked again at each later call, whatever the answer
    // was.
    m.paid_settled = true;
    if (m.doc_address || paid.is_current())
      compare_with_payments(m, was_paid_at_once);
    else
      put_paid(m, 0);
  }
}

void settle_paid_unless_shown(purchase_block& m) {
  // Until the stored invoice is loaded, its fields aren't ready to be compared.
  if (!m.doc_address || m.stored_loaded) settle_paid(m);
}

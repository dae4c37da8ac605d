// Credit memos and the invoices that they credit.
//
// The rule: a memo and its invoice name each other and are of one customer, and as long as they do, the
// memo's total is part of what the invoice shows as paid. Only a voided one names the other one-sidedly, to
// find it again when it is un-voided.
#include "life.h"

namespace {

constexpr int links = nv::value::credited;

amount total_of(const record_buffer* r) { return posted_total(r, journal_of(r).get()); }
mlDMA new_customer(const filing& f) { return invoice_of(f.notes).at.customer.in(f.screen.get()).link(); }

void add_to_paid(record_buffer* invoice, amount credit) {
  const amount paid = fixed_int(invoice, nv::fixed::paid) + credit, total = total_of(invoice);
  put_fixed_int(invoice, nv::fixed::paid, paid);
  if (credit > 0 && paid > total) put_flags(invoice, nv::fixed::flags, nv::flags::paid_up, true);
  if (credit < 0 && (!paid || paid < total)) put_flags(invoice, nv::fixed::flags, nv::flags::paid_up, false);
}

// From the memo's side --------------------------------------------------------------------------------------

void apply_credit(const filing& f, mlDMA credited, amount credit) {
  record_ptr invoice = lock_of(f.notes.database, T_INVOICE, credited);
  if (!invoice || is_memo(invoice.get()) || customer_of(invoice.get()) != new_customer(f)) return;
  occ_put_value(f.record.get(), links, 1, credited);
  add_link(invoice.get(), links, f.address, true);
  add_to_paid(invoice.get(), credit);
  rcwrtd(f.notes.database, invoice);
}

void take_credit_back(const filing& f) {
  const record_buffer* memo = f.old_record.get();
  record_ptr invoice = lock_of(f.notes.database, T_INVOICE, occ_value(memo, links, 1));
  if (!invoice || !remove_link(invoice.get(), links, f.address)) return;
  add_to_paid(invoice.get(), posted_total(memo, f.journal.get()));
  rcwrtd(f.notes.database, invoice);
}

// From the invoice's side -----------------------------------------------------------------------------------

// Gives what they have credited.
amount release_memos(const filing& f) {
  amount credits = 0;
  for (int n = occ_count_values(f.old_record.get(), links); n; --n) {
    record_ptr memo = lock_of(f.notes.database, T_INVOICE, occ_value(f.old_record.get(), links, n));
    if (!is_memo(memo.get()) || !remove_link(memo.get(), links, f.address)) continue;
    credits -= total_of(memo.get());
    rcwrtd(f.notes.database, memo);
  }
  return credits;
}

// Un-voided, it gets back those that are still free. Gives what they credit now.
amount keep_memos(const filing& f) {
  amount regained = 0;
  for (int n = 1; const mlDMA address = occ_value(f.old_record.get(), links, n); ++n) {
    record_ptr memo = lock_of(f.notes.database, T_INVOICE, address);
    const std::int64_t flags = fixed_int(memo.get(), nv::fixed::flags);
    if (!(flags & memo_flags) || flags & nv::flags::voided || occ_value(memo.get(), nv::value::receipts, 1))
      continue;
    const mlDMA its_invoice = occ_value(memo.get(), links, 1);
    if ((its_invoice && its_invoice != f.address) || customer_of(memo.get()) != new_customer(f)) continue;
    add_link(f.record.get(), links, address);
    if (its_invoice || !f.unvoiding) continue;
    add_link(memo.get(), links, f.address);
    regained -= total_of(memo.get());
    rcwrtd(f.notes.database, memo);
  }
  return regained;
}

}

void store_credits(const filing& f, invoice_amounts& a) {
  const nv_block& m = invoice_of(f.notes);
  const record_buffer* before = f.old_record.get();
  const bool was_invoice = before && !is_memo(before);
  const bool memo = m.terms.flags & (terms_flag::credit_memo | terms_flag::debit_memo);
  if (was_invoice && !memo && customer_of(before) == new_customer(f))
    a.paid += keep_memos(f);
  else if (was_invoice)
    a.paid -= has_memo_terms(m) ? -release_memos(f) : release_memos(f);

  // The field also shows the first of an invoice's own memos.
  const mlDMA named = m.own.credited ? m.own.credited.in(f.screen.get()).link() : occ_value(before, links, 1);
  if (!named || named == f.address || (was_invoice && occ_locate_value(before, links, named))) return;
  if (has_memo_terms(m))
    apply_credit(f, named, -(a.cash + a.on_account));
  else if (memo || is_memo(read_of(m.database, T_INVOICE, named).get()))
    add_link(f.record.get(), links, named, true);
}

void take_credits_back(const filing& f, undo why) {
  if (is_memo(f.old_record.get()))
    take_credit_back(f);
  else if (why != undo::refile)
    add_to_paid(f.record.get(), -release_memos(f));
}

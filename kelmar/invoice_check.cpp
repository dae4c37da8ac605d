/*
 * Goes through the invoices of a company and holds each against the journal record it points to.
 * fault_of finds what is wrong with one, or gives null; check_invoices tells it with the invoice's
 * number and counts it.
 */
#include "book_checks.h"

#include "bookkit/company.h"
#include "pws.h"
#include "slotio/items.h"
#include "tables/nv.h"
#include "tables/tj.h"

static const char* fault_of(int db, const record_buffer* invoice) {
  // The link must hold both ways: the journal record has to name this invoice as its document.
  const record_ptr journal(rcred(db, occ_value(invoice, nv::value::journal, 1)));
  if (occ_value(journal.get(), tj::value::document, 1) != head_of(invoice)->address)
    return "has no journal record";
  // A layaway's record never counts, nor that of a seed invoice with code 7, which is the same bit.
  constexpr auto never_counts = nv::flags::voided | nv::flags::as_ordered;
  // Either bit is enough: such an invoice must have a voided journal record, and any other invoice
  // one that isn't voided.
  const bool should_count = !(fixed_int(invoice, nv::fixed::flags) & never_counts);
  const bool counts = !(fixed_int(journal.get(), tj::fixed::flags) & tj::flags::voided);
  if (counts == should_count) return nullptr;
  return counts ? "counts in the ledger, and shouldn't" : "doesn't count in the ledger, and should";
}

int check_invoices(int db, const tell_fault& tell) {
  const flag_scope quiet(current_pws(), flag::quiet);
  int faults = 0;
  for_each_record(db, nv::table, [&](const record_buffer* invoice) {
    const char* fault = fault_of(db, invoice);
    if (fault) tell(("Invoice " + text_in(invoice, nv::text::number) + " " + fault).c_str());
    faults += fault != nullptr;
  });
  return faults;
}

// What a quotation must be to be filed, its record, and the documents that were made from it.
#include "bookkit/bookkit.h"
#include "quote.h"
#include "screen/screen.h"
#include "tables/ko.h"
#include "tables/nv.h"

bool check_quotation(document_block& b) {
  const quote_block& m = quotation_of(b);
  if (ck_required()) return refuse_filing(nullptr);
  // A one-time name is enough by itself, even beside a refused customer. Without one there must be
  // a link and no refusal.
  if (m.at.one_time_name.empty() && (m.name_refused.where || !m.at.customer.link()))
    return refuse_filing("Name error", m.at.customer);
  if (!names_known({m.at.ship_to, m.at.salesman})) return false;
  if (!lines_accepted(m, m.account_refused, m.item_refused)) return false;
  if (m.at.number.empty()) return refuse_filing("Quote number error", m.at.number);
  return true;
}

bool store_quotation(filing& f) {
  record_buffer* quotation = f.record.get();
  store_order(f, quotation_of(f.notes));
  // Nothing of a quotation is ever delivered, so all that is ordered is also open. This copies
  // what store_order has just written and has to follow it.
  occ_put_text(quotation, ko::text::open, 0, occ_text(quotation, ko::text::ordered, 0));
  const std::uint32_t typed =
      flags_from_text(quotation_of(f.notes).at.flags.in(f.screen.get()).text().c_str());
  // The quoted flag is added whatever letters were typed, since it sets the record apart from a
  // sales order.
  store_flags(f, typed | ko::flags::quoted | (f.refiling() ? ko::flags::refiled : 0));
  return true;
}

// Documents made from it ------------------------------------------------------------------------------------

static std::vector<mlDMA> documents_of(const document_block& b) {
  // Occurrences count from 1, and those that hold 0 are passed over, so callers get real addresses
  // only.
  std::vector<mlDMA> made;
  for (int n = 1; n <= occ_count_values(b.working_record, ko::value::quotation); ++n)
    if (const mlDMA document = occ_value(b.working_record, ko::value::quotation, n)) made.push_back(document);
  return made;
}

bool documents_are_free(const document_block& b) {
  return std::ranges::none_of(documents_of(b),
                              [&](mlDMA document) { return is_edited_elsewhere(b.database, document); });
}

void show_documents(const quote_block& m) {
  int line = 0;
  for (const mlDMA address : documents_of(m)) {
    const record_ptr document(rcred(m.database, address));
    // A document that can't be read takes no line: the number goes up only when one is put, and
    // the list has no gaps.
    if (!document) continue;
    const char* kind = belongs_to(document.get(), T_ORDER) ? "KO:" : "NV:";
    m.own.documents.put_linked(kind + text_in(document.get(), 1), address, ++line);
  }
}

// They stand by themselves when the quotation goes.
bool unpost_quotation(filing& f, undo why) {
  // For any reason but removal the count starts at 0 and the loop doesn't run, so refiling leaves
  // the documents alone.
  for (int n = why == undo::remove ? occ_count_values(f.old_record.get(), ko::value::quotation) : 0; n; --n) {
    record_ptr document(rcredl(f.notes.database, occ_value(f.old_record.get(), ko::value::quotation, n)));
    if (!document) continue;
    // An order points back to its quotation by one link and an invoice by another, so the table
    // decides which is cleared.
    const int link = belongs_to(document.get(), T_ORDER) ? int{ko::value::quotation} : int{nv::value::order};
    // A document whose link now names something else is left as it is.
    if (occ_value(document.get(), link, 1) != f.address) continue;
    occ_put_value(document.get(), link, 1, 0);
    rcwrtd(f.notes.database, document);
  }
  return true;
}

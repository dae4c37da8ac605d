// A stored entry on the screen and in lists.
#include "finder/finder.h"
#include "jn.h"
#include "modules/document/finding.h"
#include "screen/screen.h"
#include "tables/name.h"
#include "tables/tj.h"

namespace {

record_ptr journal_of(const document_block& b, const record_buffer* entry) {
  return read_of(b.database, T_TJ, occ_value(entry, jn::value::journal, 1));
}

// The unit cost on the screen stays while it still gives the posted value. 3 pieces at 3.33 make
// 9.99: if 9.99 was posted, 3.33 stays; if 10.50 was, the field gets 3.50.
void show_quantity(const jn_block& b, amount quantity, amount posted, int line) {
  // Also keeps the division for the unit cost below from being one by 0.
  if (!quantity) return;
  (quantity < 0 ? b.at.quantity_out : b.at.quantity_in).put_quantity(std::abs(quantity), line);
  const amount value = std::abs(posted), count = std::abs(quantity);
  if (rounded_product(b.at.price.number(line), count, units_in_cent) !=
      value)  // it has been valued anew since
    b.at.price.put_amount(unit_cost_of(value, count), line);
}

}

// Which line of the journal record each line of the entry has made. Entries of others may not tell: theirs
// are the same.
static column postings_of(const record_buffer* entry, const record_buffer* journal) {
  column postings(entry, jn::text::line_posting);
  if (postings.texts.empty())
    for (int n = occ_count(journal, tj::text::amount); n; --n) postings.put_number(n, n);
  return postings;
}

// Adds up what the fields on the screen hold, not the stored record, so it has to be called after
// the lines are put, as show_entry() and the import do.
void calculate_totals(document_block& base) {
  const entry_fields& at = entry_of(base).at;
  const auto total = [](field f) { return column(0, f).total(); };
  at.total_debit.put_amount(total(at.debit));
  at.total_credit.put_amount(total(at.credit));
}

// Amounts, accounts and the name come from the journal record, quantities and later costs from the
// entry, so both records have to be in the block beforehand.
std::string show_entry(document_block& base) {
  jn_block& b = entry_of(base);
  const record_buffer *entry = b.working_record, *journal = b.stored_tj;
  b.account_refused = b.item_refused = {};
  b.has_import_faults = false;
  b.shown_journal = b.tj_address;
  put_name(b.at.name, occ_value(journal, tj::value::name, 1));
  b.at.address.put(address_line(get::read(T_NAME, b.at.name.link()).get()));

  const column postings = postings_of(entry, journal), amounts(journal, tj::text::amount),
               quantities(entry, jn::text::quantity);
  account_texts accounts;
  for (int line = 1; line <= std::max(postings.lines(), quantities.lines()); ++line) {
    const int posting = static_cast<int>(postings.number(line));
    // The journal holds the later cost within the line's amount. With -105.00 posted and -5.00 of
    // it later, the credit shows 100.00 and later_cost -5.00. A screen without that field shows
    // the whole 105.00.
    const amount later = b.at.later_cost ? number_in(entry, jn::text::cost_since, line) : 0,
                 posted = amounts.number(posting) - later;
    accounts.put(b.at.account, posted_account(journal, posting), line);
    if (posted) (posted < 0 ? b.at.credit : b.at.debit).put_number(std::abs(posted), line);
    if (later) b.at.later_cost.put_number(later, line);
    show_quantity(b, quantities.number(line), posted, line);
  }
  for (int line = occ_count_values(entry, jn::value::billing_invoice); line; --line)
    b.at.billed.put_link(occ_value(entry, jn::value::billing_invoice, line), line);
  if (b.at.updates_cost) {
    load_defaults(b.at.updates_cost);
    show_whether_costs_were_set(b);
  }
  // Has to follow the block above, which may change the field. An empty field gives 0, the end of
  // its text.
  b.shown_answer = *b.at.updates_cost.text().c_str();
  calculate_totals(base);
  return "General Jrn (" + b.at.number.text() + ", " + short_date(b.at.date.day()) + ")";
}

// Account and amount are those of the first posting alone, whatever other lines the entry has. A
// voided entry says so even where amounts are hidden, which happens on the stock screens only.
std::vector<std::string> entry_row(const document_block& b, record_buffer* entry) {
  const record_ptr journal = journal_of(b, entry),
                   who = read_of(b.database, T_NAME, occ_value(journal.get(), tj::value::name, 1));
  composite_account account;
  char text[longest_account_text + 1] = "";
  trnaccount(journal.get(), 1, &account, text, sizeof text);
  const bool voided = fixed_int(entry, jn::fixed::flags) & jn::flags::voided,
             hides_cost = b.screen->mode != entry_kind::general && current_pws()->has(flag::hide_amounts);
  return {short_date(fixed_int(journal.get(), tj::fixed::date)),
          text_in(entry, jn::text::number),
          text_in(who.get(), name::text::name),
          text_in(entry, jn::text::description),
          text,
          voided       ? "**VOID**"
          : hides_cost ? ""
                       : get::trimmed(get::pictured("###,###,###,###^##-",
                                                    number_in(journal.get(), tj::text::amount, 1)))};
}

// Serves the fields marked by::function. Any prompt but the reversing date and quantity_in is
// taken for quantity_out.
int compare_entry(document_block& base, int prompt, record_buffer* entry) {
  const jn_block& b = entry_of(base);
  seek_block& seek = base.seek;
  if (prompt == b.at.reversing_date) {
    seek.candidate_number = date_text_to_day(occ_text(entry, jn::text::reversing_date, 1));
    return keys_compare(&seek, seek_mode::number);
  }
  constexpr int whole_field = 1, decimal_text = 16;
  const column stored(entry, jn::text::quantity);
  const bool comes_in = prompt == b.at.quantity_in;
  column shown;
  for (int line = 1; line <= stored.lines(); ++line) {
    // Of 5, -2 and 3, the field for goods that come in is compared with 5 and 3, the one for goods
    // that go out with 2, as neither field shows a sign.
    const amount quantity = stored.number(line);
    shown.put(line, quantity && comes_in == (quantity > 0) ? quantity_text(std::abs(quantity)) : "");
  }
  std::string all;
  for (const std::string& quantity : shown.texts) all += (all.empty() ? "" : "\xFF") + quantity;
  seek.candidate_text = all.c_str();
  seek.text_kind = whole_field;
  seek.candidate_word = decimal_text;
  return keys_compare(&seek, seek_mode::amount);
}

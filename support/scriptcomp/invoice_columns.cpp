// An invoice leaves its date, its customer and its amounts to the journal record that it was posted with.
// Programs ask for them as columns of the invoice all the same.
#include "program.h"
#include "slotio/slotio.h"
#include "tables/nv.h"
#include "tables/tj.h"
#include "textops/textops.h"

static const record_buffer* journal_of(zex_program& p, const record_buffer* invoice) {
  return linked_record(p, occ_value(invoice, nv::value::journal, 1));
}

// Debits are above 0.
static std::int64_t posted(zex_program& p, const record_buffer* invoice, int field, int occurrence = 1) {
  const int line = num_text_to_short(occ_text(invoice, field, occurrence));
  return line > 0 ? num_text_to_long(occ_text(journal_of(p, invoice), tj::text::amount, line)) : 0;
}

static zex_value date(zex_program& p, const record_buffer* r, int) {
  return fixed_int(journal_of(p, r), tj::fixed::date);
}
static zex_value customer(zex_program& p, const record_buffer* r, int) {
  return occ_value(journal_of(p, r), tj::value::name, 1);
}
static zex_value amount(zex_program& p, const record_buffer* r, int line) {
  return -posted(p, r, nv::text::sales_posting, line);
}
static zex_value tax(zex_program& p, const record_buffer* r, int) {
  return -posted(p, r, nv::text::tax_posting);
}
static zex_value charged(zex_program& p, const record_buffer* r, int) {
  return posted(p, r, nv::text::account_posting);
}
static zex_value cash(zex_program& p, const record_buffer* r, int) {
  return posted(p, r, nv::text::cash_posting);
}
static zex_value total(zex_program& p, const record_buffer* r, int) {
  return sum(charged(p, r, 1), cash(p, r, 1));
}

std::optional<column> find_invoice_column(const std::string& name) {
  static constexpr struct {
    const char* name;
    zex_type type;
    decltype(column::derive) derive;
    int lines_of = nv::text::number;
  } columns[] = {{"DATE", zex_type::day, date},
                 {"CUSTOMER", zex_type::link, customer},
                 {"AMOUNT", zex_type::doubleint, amount, nv::text::sales_posting},
                 {"TAX", zex_type::doubleint, tax},
                 {"CHARGED", zex_type::doubleint, charged},
                 {"CASH", zex_type::doubleint, cash},
                 {"TOTAL", zex_type::doubleint, total}};
  for (const auto& c : columns)
    if (name == c.name) return column{column::derived, c.lines_of, 0, c.type, true, c.derive};
  return {};
}

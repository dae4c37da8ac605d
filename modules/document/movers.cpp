/*
 * Tells where sales invoices, bills and journal entries keep their goods and postings, and walks
 * through those of a span of days. A row of goods_movers holds the field numbers of one table;
 * fields_of picks the row by the table that a record belongs to, and arrival_of reads through it.
 * for_movers_back goes down the journal's date index and hands over the document behind a journal
 * record that stands.
 */
#include "movers.h"

#include "get/common.h"
#include "records.h"
#include "tables/jn.h"
#include "tables/nv.h"
#include "tables/tj.h"
#include "tables/vb.h"

// The numbers follow the order of the members of document_fields. 0 stands for a field that the
// table has none of.
const document_fields goods_movers[] = {
    {T_INVOICE, nv::value::item, nv::value::serial, nv::value::lot, nv::value::location, nv::text::taken,
     nv::text::arrived, nv::text::settled, nv::text::stock_posting, nv::value::centres,
     nv::text::account_posting, nv::text::cash_posting},
    {T_VB, vb::value::item, vb::value::serial, vb::value::lot, vb::value::location, vb::text::taken,
     vb::text::arrived, vb::text::settled, vb::text::line_posting, vb::value::centres,
     vb::text::account_posting, 0},
    {T_JN, jn::value::item, jn::value::serial, jn::value::lot, jn::value::location, jn::text::taken,
     jn::text::arrived, jn::text::settled, jn::text::line_posting, 0, 0, 0}};

const document_fields* fields_of(const record_buffer* document) {
  const auto own =
      std::ranges::find_if(goods_movers, [&](auto& at) { return belongs_to(document, at.table); });
  return own == std::end(goods_movers) ? nullptr : own;
}

amount arrival_of(const record_buffer* document) {
  const document_fields* const own = fields_of(document);
  return own ? number_in(document, own->arrived) : 0;
}

int balancing_posting(const record_buffer* entry) {
  const column postings(entry, jn::text::line_posting);
  int line = postings.lines();
  while (line && (!postings.number(line) || occ_value(entry, jn::value::item, line))) --line;
  return static_cast<int>(postings.number(line));
}

// A year has many thousands of payments and paychecks, too.
static bool moves_goods(std::uint64_t kind) {
  return kind == tj::kind::sales_invoice || kind == tj::kind::purchase_invoice || kind == tj::kind::entry;
}

// A buffer for each of a year's records would take as long as reading them.
static const record_buffer* look_at(int db, mlDMA address) {
  current_pws()->raise(flag::reuse_buffer);
  return rcred(db, address);
}

void for_movers_back(int db, int first_day, int last_day,
                     const std::function<bool(std::uint16_t, const record_buffer*)>& each) {
  constexpr int date_segment = 1, kind_segment = 2;
  const index_handle index = get::index_in(T_TJ, tj::index::date);
  index_cursor by_date(db, index);
  for (mlDMA at = by_date.from(last_day).last(); at; at = by_date.previous()) {
    // Day and kind come from the key, so a payment is passed over without reading its record. As
    // the walk goes backwards, the first day before first_day ends it.
    const auto day = static_cast<std::uint16_t>(get::number_in_key(index, by_date.key, date_segment));
    if (day < first_day) return;
    if (!moves_goods(get::number_in_key(index, by_date.key, kind_segment))) continue;
    const record_buffer* const journal = look_at(db, at);
    if (fixed_int(journal, tj::fixed::flags) & (tj::flags::voided | tj::flags::second)) continue;
    // The document may take over the journal record's buffer, so the flags and the address are
    // read from that before.
    if (!each(day, look_at(db, occ_value(journal, tj::value::document, 1)))) return;
  }
}

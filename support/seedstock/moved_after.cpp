/*
 * Walks the journal over a range of days and sums what its sales invoices, purchases and entries
 * moved, by variety, lot and place. build picks the journal records, take_document finds the
 * document behind one and the day that holds for it, and take adds the lines whose day lies in the
 * range. stock_moved_after keeps one such collection for the thread, while stock_moved makes a new
 * one for each call. quantity_moved_after goes through the kept sums and converts those that match
 * to one unit.
 */
#include "moved_after.h"

#include <map>
#include "bookkit/company.h"
#include "dataset/dataset.h"
#include "grkit/packages.h"
#include "inside.h"
#include "slotio/items.h"
#include "tables/process.h"
#include "tables/seed_entry.h"
#include "tables/seed_invoice.h"
#include "tables/seed_purchase.h"
#include "tables/tj.h"

namespace {
// Seed may come long before or after the day of its bill, and a sheet's loads over months.
constexpr int longest_apart = 366;

struct line_source {
  int variety, lot, moved;
  int date = 0;  // a text: of single lines
};
constexpr line_source invoice_lines{seed_invoice::value::variety, seed_invoice::value::lot,
                                    seed_invoice::text::moved},
    purchase_lines{seed_purchase::value::variety, seed_purchase::value::lot, seed_purchase::text::moved},
    entry_lines{seed_entry::value::variety, seed_entry::value::lot, seed_entry::text::moved},
    from_lines{process::value::from_variety, process::value::from_lot, process::text::from_moved},
    to_lines{process::value::to_variety, process::value::to_lot, process::text::to_moved,
             process::text::to_date};

struct collection {
  // A day counts when it is later than after and no later than until: with 10 and 20 those are
  // days 11 to 20.
  std::uint16_t after = 0, until = 0;  // 0: no end
  int database = 0;
  std::vector<moved_stock> all;

  void take(const record_buffer* document, const line_source&, std::uint16_t day);
  void take_document(const record_buffer* journal, mlDMA journal_address);
  void take_entry(const record_buffer* entry, std::uint16_t day);
  void build(std::uint16_t from_behind, std::uint16_t to);
  // Index into all by variety, lot and full place. The two belong together, so build empties both
  // at once.
  std::map<std::tuple<mlDMA, mlDMA, std::string>, std::size_t> places;
};

// A normalized place without a colon gets the location HERE, so BAG and BAG:HERE are summed as
// one. is_at relies on that colon.
std::string full_place(const std::string& typed) {
  const std::string place = norm_package(typed);
  return place.find(':') == place.npos ? place + ":HERE" : place;
}

void collection::take(const record_buffer* document, const line_source& from, std::uint16_t day) {
  const int lines = occ_count(document, from.moved);
  for (int n = 1; n <= lines; ++n) {
    const std::uint16_t own_day = from.date ? day_in(document, from.date, n) : 0;
    const std::string text = text_in(document, from.moved, n);
    // A line with a day of its own is judged by that, so one sheet may have lines inside and
    // outside the range.
    const std::uint16_t moved_on = own_day ? own_day : day;
    if (text.empty() || moved_on <= after || (until && moved_on > until)) continue;
    const lot_move m =
        stored_move(occ_value(document, from.variety, n), occ_value(document, from.lot, n), text);
    const std::string place = full_place(m.place);
    // The index offered is that of the element about to be appended. For a key met before,
    // try_emplace leaves the stored index as it is.
    const auto [found, is_new] = places.try_emplace({m.variety, m.lot, place}, all.size());
    if (is_new) all.push_back({m.variety, m.lot, place, 0});
    all[found->second].quantity += m.quantity;
    all[found->second].worth += total(m.cents);
  }
}

// A sheet's own lines count, not those of its entry.
void collection::take_entry(const record_buffer* entry, std::uint16_t day) {
  const company_index sheets(0, T_PROCESS, process::table, process::index::number);
  const mlDMA at = sheets.handle ? index_cursor(0, sheets.handle).is(occ_text(entry, 1, 1)).first() : 0;
  const record_ptr sheet(at ? rcred(0, at) : nullptr);
  // The sheet was found by number alone, so it must also name this entry; otherwise the entry's
  // own lines are taken.
  if (!sheet || occ_value(sheet.get(), process::value::entry, 1) != head_of(entry)->address)
    return take(entry, entry_lines, day);
  take(sheet.get(), from_lines, day);
  take(sheet.get(), to_lines, day);
}

void collection::take_document(const record_buffer* journal, mlDMA journal_address) {
  using is = tj::flags;
  if (fixed_int(journal, tj::fixed::flags) & (is::voided | is::balance_forward)) return;
  const record_ptr document(rcred(0, occ_value(journal, tj::value::document, 1)));
  // The document has to name this journal record in turn, or it isn't counted here.
  if (!document || occ_value(document.get(), journal_links, 1) != journal_address) return;
  const auto day = static_cast<std::uint16_t>(fixed_int(journal, tj::fixed::date));
  switch (fixed_int(journal, tj::fixed::kind)) {
    case tj::kind::sales_invoice: return take(document.get(), invoice_lines, day);
    case tj::kind::purchase_invoice: {
      const auto received =
          static_cast<std::uint16_t>(fixed_int(document.get(), seed_purchase::fixed::received_on));
      return take(document.get(), purchase_lines, received ? received : day);
    }
    case tj::kind::entry: return take_entry(document.get(), day);
    default: return;
  }
}

// The ranges walked don't overlap, so no document is added twice for its day. With 1000 and 1100
// they are days 634 to 1000, 1001 to 1100 and 1101 to 1466; take then drops the lines outside 1001
// to 1100.
void collection::build(std::uint16_t from_behind, std::uint16_t to) {
  *this = {};
  after = from_behind;
  until = to;
  database = current_database();
  index_cursor by_date(0, tj::table, tj::index::date);
  // Sales invoices are passed over here: their lines have the journal's day, so none can fall into
  // the range from outside.
  const auto take_dated_apart = [&](int first_day, int last_day) {
    for (int day = std::max(first_day, 1); day <= last_day; ++day)
      for (const int kind : {tj::kind::purchase_invoice, tj::kind::entry})
        for (mlDMA at = by_date.is(day).is(kind).first(); at; at = by_date.next())
          if (const record_ptr journal(rcred(0, at)); journal) take_document(journal.get(), at);
  };
  take_dated_apart(after - longest_apart, after);
  for (mlDMA at = by_date.from(after + 1).first(); at; at = by_date.next()) {
    const record_ptr journal(rcred(0, at));
    // The index goes by date, so the first record behind until ends the walk.
    if (until && journal && fixed_int(journal.get(), tj::fixed::date) > until) break;
    if (journal) take_document(journal.get(), at);
  }
  if (until) take_dated_apart(until + 1, until + longest_apart);
}

// Without a colon only the package is compared, with a leading one only the location, else both.
// For BAG:WH2, each of BAG, :WH2 and BAG:WH2 will do.
bool is_at(const std::string& place, const std::string& wanted) {
  if (wanted.empty()) return true;
  const std::size_t colon = place.find(':'), asked = wanted.find(':');
  if (asked == wanted.npos) return same_package(place.substr(0, colon), wanted);
  return same_package(asked ? place : place.substr(colon), wanted);
}
}

// The reference stays good until this thread asks for another day, for day 0 or in another
// database, as that replaces the vector.
const std::vector<moved_stock>& stock_moved_after(std::uint16_t day) {
  thread_local collection kept;
  if (!day)
    kept = {};
  else if (kept.after != day || kept.database != current_database())
    kept.build(day, 0);
  return kept.all;
}

std::vector<moved_stock> stock_moved(std::uint16_t after, std::uint16_t until) {
  collection c;
  c.build(after, until);
  return std::move(c.all);
}

double quantity_moved_after(std::uint16_t day, const seed_goods& of, const std::string& place,
                            const std::string& unit) {
  if (!of) return 0;
  const bool is_lot = of.is_lot();
  const mlDMA address = head_of(is_lot ? of.record() : of.variety())->address;
  const seed_unit wanted{unit.empty() ? of.unit() : unit, own_package(of)};
  double sum = 0;
  for (const moved_stock& m : stock_moved_after(day)) {
    const seed_goods moved(m.lot ? m.lot : m.variety);
    // For a variety the moves of its lots count as well as its loose stock, so the variety is
    // looked up from the lot.
    const bool is_asked = is_lot ? m.lot == address : moved && head_of(moved.variety())->address == address;
    if (!is_asked || !is_at(m.place, place)) continue;
    double quantity = static_cast<double>(m.quantity) / quantity_one;
    // A move that can't be converted to the wanted unit is left out of the sum.
    if (to_uomf(&quantity, {moved.unit(), own_package(moved)}, wanted, moved)) sum += quantity;
  }
  return sum;
}

/*
 * Rebuilds what has happened to one lot, or to a variety's loose stock, out of the records of
 * purchases, invoices and journal entries. A collector walks each table by variety, leaves out
 * voided documents, and makes a lot_line of each stored move; add_moved puts a second line behind
 * it when seed had a late cost. Sorting is stable throughout, so the order in which the tables are
 * walked decides among lines of equal rank. The other functions swap in a document that is being
 * filed, sum up corrections that nothing explains, and tell which journal records were filed
 * first.
 */
#include "lot_lines.h"

#include <set>
#include "bookkit/company.h"
#include "inside.h"
#include "slotio/items.h"
#include "slotio/typed_marks.h"
#include "tables/lot.h"
#include "tables/tj.h"
#include "tables/variety.h"

namespace {

constexpr int entries_by_variety = 4;  // an index

// `day` is the date of the journal record, `moved` that on which the seed itself came or went.
// They are equal unless a document tells otherwise.
struct posted_on {
  mlDMA journal;
  std::uint16_t day, moved;
};

struct collector {
  int db;
  mlDMA lot;                     // 0: loose stock
  std::vector<mlDMA> varieties;  // the lot's own, and its substitutes: they are sold out of its lots
  std::vector<lot_line> lines = {};

  // Given a lot, it looks under that lot's variety; given a variety, `lot` stays 0 and matches
  // lines that name no lot.
  collector(int database, mlDMA lot_or_variety) : db(database) {
    const seed_goods goods(lot_or_variety, db);
    lot = goods.is_lot() ? lot_or_variety : 0;
    varieties.push_back(lot ? occ_value(goods.record(), lot::value::variety, 1) : lot_or_variety);
    for (int n = occ_count_values(goods.variety(), variety::value::substitutes); n; --n)
      varieties.push_back(occ_value(goods.variety(), variety::value::substitutes, n));
  }
  void take(const record_buffer* r, const line_place&, int kind, const std::string& name, const posted_on&,
            const std::function<int(int)>& line_for = nullptr);
  template <class Each>
  void walk(table_slot slot, const char* table, int index, Each each);
  void take_purchase(const record_buffer*);
  void put_newest_first();
  void take_invoice(const record_buffer*);
  void take_entry(const record_buffer*, const company_index& sheets);
  void take_sheet(const record_buffer*, const std::string& name, const posted_on&);
  void take_count(const record_buffer*, const std::string& name, const posted_on&);
  void take_correction(const record_buffer*, const std::string& name, const posted_on&);
  void put_in_order();
};

posted_on journal_of(int db, const record_buffer* r) {
  const mlDMA journal = occ_value(r, 1, 1);
  const auto day = static_cast<std::uint16_t>(fixed_int(read(db, journal).get(), tj::fixed::date));
  return {journal, day, day};
}

// Each occurrence of the move's text is a line of the document. Lines of other lots are passed
// over, and so are those that have stored no move. `line_for` translates the occurrence into the
// line number to report; without it they are the same.
void collector::take(const record_buffer* r, const line_place& place, int kind, const std::string& name,
                     const posted_on& on, const std::function<int(int)>& line_for) {
  for (int n = 1, last = occ_count(r, place.moved); n <= last; ++n) {
    const std::string moved = text_in(r, place.moved, n);
    if (occ_value(r, place.lot, n) != lot || moved.empty()) continue;
    lot_move m = stored_move(0, 0, moved);
    // An invoice keeps the mark of a typed cost beside the move, not in it, so it has to be read
    // separately.
    m.at_typed_cost =
        kind == cost_of::invoice && tells_typed(text_in(r, seed_invoice::text::lines_typed, n), "UC");
    const int at = line_for ? line_for(n) : n;
    // Freight and growers' bills
    const std::string what = name + (kind == cost_of::purchase && !m.quantity ? ", value alone" : "");
    lot_line l{kind, head_of(r)->address, at, on.day, what, 0, 0, lot, false, on.journal};
    // A day on the line itself goes before the document's day of moving, which goes before the
    // journal's.
    const std::uint16_t own_day = place.moved_on ? day_in(r, place.moved_on, n) : 0;
    l.moved_on = own_day ? own_day : on.moved;
    l.place = m.place;
    l.unit = text_in(r, place.unit, n);
    add_moved(lines, std::move(l), m);
  }
}

template <class Each>
void collector::walk(table_slot slot, const char* table, int index, Each each) {
  const company_index by_variety(db, slot, table, index);
  if (!by_variety.handle) return;
  // A document with both the lot's variety and a substitute is found under each. Without this its
  // lines would count twice.
  std::set<mlDMA> met;
  for (const mlDMA variety : varieties) {
    index_cursor documents(db, by_variety.handle);
    documents.is(variety);
    if (slot == T_SEED_INVOICE) documents.is(lot);  // there are most of them
    for (mlDMA at = documents.first(); at; at = documents.next())
      if (const record_ptr r = met.insert(at).second ? read(db, at) : nullptr) each(r.get());
  }
}

// By their numbers, without what is told behind them. The index gives those of a lot in any order. Free seed
// costs what the lot did before the rest of its purchase came.
void collector::put_newest_first() {
  // Longer numbers count as higher, as text alone would put "Purchase 9999" above "Purchase
  // 10000". The cut at the comma keeps "Purchase 6001, value alone" with the rest of 6001.
  std::ranges::stable_sort(lines, std::greater(), [](const lot_line& l) {
    const std::string number = l.number.substr(0, l.number.find(','));
    return std::tuple(number.size(), number, l.is_like_lot);
  });
}

void collector::take_purchase(const record_buffer* r) {
  if (fixed_int(r, seed_purchase::fixed::flags) & seed_purchase::flags::voided) return;
  posted_on on = journal_of(db, r);
  // Bills may be posted on another day than the seed came; 0 leaves the journal's day.
  if (const std::int64_t received = fixed_int(r, seed_purchase::fixed::received_on))
    on.moved = static_cast<std::uint16_t>(received);
  take(r, of_purchase, cost_of::purchase, "Purchase " + text_in(r, seed_purchase::text::number), on);
}

void collector::take_invoice(const record_buffer* r) {
  const std::int64_t flags = fixed_int(r, seed_invoice::fixed::flags);
  if (flags & seed_invoice::flags::voided) return;
  // One call may add several lines, late costs among them. All from here on belong to this
  // invoice, and get the sale that it credits.
  const std::size_t first = lines.size();
  take(r, of_invoice, cost_of::invoice, "Invoice " + text_in(r, seed_invoice::text::number),
       journal_of(db, r));
  if (!(flags & seed_invoice::flags::credit_memo)) return;
  for (std::size_t n = first; n < lines.size(); ++n)
    lines[n].returned_from = occ_value(r, seed_invoice::value::credited, 1);
}

// Null: the entry isn't a sheet's.
record_ptr sheet_of(int db, const record_buffer* entry, const company_index& sheets) {
  // An equal number isn't enough: the sheet must also name this very entry as its own, or the
  // entry is treated as one without a sheet.
  const std::string number = text_in(entry, seed_entry::text::number);
  record_ptr sheet = read(db, sheets.handle ? index_cursor(db, sheets.handle).is(number.c_str()).first() : 0);
  const bool is_its_own =
      sheet && occ_value(sheet.get(), process::value::entry, 1) == head_of(entry)->address;
  return is_its_own ? std::move(sheet) : nullptr;
}

// The kind is asked first only for corrections. Everything else is a sheet's if sheet_of finds
// one, and otherwise passes as a count, whatever its kind.
void collector::take_entry(const record_buffer* r, const company_index& sheets) {
  if (fixed_int(r, seed_entry::fixed::flags) & seed_entry::flags::voided) return;
  const std::string number = text_in(r, seed_entry::text::number);
  const posted_on day = journal_of(db, r);
  if (text_in(r, seed_entry::text::kind) == entry_of::cost)
    return take_correction(r, "Correction " + number, day);
  if (const record_ptr sheet = sheet_of(db, r, sheets))
    take_sheet(sheet.get(), "Sheet " + number, day);
  else
    take_count(r, "Count " + number, day);
}

// Each of its lines has two in the entry.
void collector::take_sheet(const record_buffer* sheet, const std::string& name, const posted_on& day) {
  const int from = std::max(occ_count_values(sheet, process::value::from_variety),
                            occ_count_values(sheet, process::value::from_lot));
  take(sheet, of_from, cost_of::sheet, name, day, [](int n) { return 2 * n - 1; });
  take(sheet, of_to, cost_of::sheet_made, name, day, [from](int n) { return 2 * (from + n) - 1; });
}

void collector::take_count(const record_buffer* r, const std::string& name, const posted_on& day) {
  const std::size_t first = lines.size();
  take(r, of_entry, cost_of::entry, name, day);
  // Only a line that was just added may get this; an entry of another lot adds none, and back()
  // would then be a stranger's or nothing.
  for (int n = 1; n <= 2 && lines.size() > first; ++n)
    if (!text_in(r, seed_entry::text::known, n).empty())
      lines.back().known = known_to_count{number_in(r, seed_entry::text::known, n), n == 2};
}

// A correction with none of the four texts keeps all flags false. Such a one is summed by
// unexplained and makes have_followed true.
void collector::take_correction(const record_buffer* r, const std::string& name, const posted_on& day) {
  const std::size_t first = lines.size();
  take(r, of_entry, cost_of::lot, name, day);
  const std::string told = text_in(r, seed_entry::text::kind, 2);
  for (std::size_t n = first; n < lines.size(); ++n) {
    lot_line& l = lines[n];
    l.is_more = told == entry_of::told_more;
    l.is_told = l.is_more || told == entry_of::told_less;
    l.told_cost = l.is_told ? number_in(r, seed_entry::text::unit_cost) : 0;
    l.is_kept = told == entry_of::kept;
    l.is_sold = told == entry_of::sold;
  }
}

// What came on a day stands before what left, and that before the lot's own corrections.
void collector::put_in_order() {
  // A final late cost has kind `lot` but counts as taken, so it stays right behind its sale
  // instead of moving to the day's end.
  std::ranges::stable_sort(lines, {}, [](const lot_line& l) {
    return std::pair(l.day, l.has_taken() ? 1 : l.kind == cost_of::lot ? 2 : 0);
  });
}
}

// `l` brings where and when, `m` brings how much. The second line moves no seed and has the
// opposite of the late cents: 250 late gives a worth of -250.
void add_moved(std::vector<lot_line>& lines, lot_line l, const lot_move& m) {
  l.quantity = m.quantity;
  l.worth = posted_by(m);
  l.cents = m.cents;
  l.has_typed_cost = m.at_typed_cost;
  // The mark like_lot counts just for seed that a sheet made or that a purchase took back. A move
  // at its own cost counts for every kind, provided that it has a quantity.
  const bool may_lean = l.kind == cost_of::sheet_made || (l.kind == cost_of::purchase && m.quantity < 0);
  l.is_like_lot = m.quantity && (m.at_own_cost || (m.like_lot && may_lean));
  l.is_at_usual_cost = m.at_usual_cost && l.kind == cost_of::sheet_made;
  l.late = m.late;
  lines.push_back(l);
  // `l` was copied into the list, so it can be changed here into the late line. That keeps
  // has_typed_cost, on which is_final depends.
  if (!m.late.cents) return;
  l.is_sold = l.kind == cost_of::invoice;
  l.number += l.is_sold ? ", typed cost" : ", sold before";
  l.kind = cost_of::lot;
  l.quantity = 0;
  l.worth = -m.late.cents;
  l.is_late = true;
  l.is_like_lot = false;
  lines.push_back(l);
}

void put_filed(std::vector<lot_line>& lines, mlDMA lot, const refiled_moves& r) {
  // The moves don't tell which sale a credit memo returns, so that is saved from the old lines
  // before they are erased.
  const auto filed = std::ranges::find(lines, r.document, &lot_line::document);
  const mlDMA returned_from = filed == lines.end() ? 0 : filed->returned_from;
  std::erase_if(lines, [&](const lot_line& l) { return l.document == r.document; });
  const int kind = r.kind == moved_by::purchase ? cost_of::purchase
                   : r.kind == moved_by::sheet  ? cost_of::sheet
                                                : cost_of::invoice;
  // Counts the moves of other lots too, since it is the line's number in the document. New lines
  // go to the end: the caller has to sort again.
  int n = 0;
  for (const lot_move& m : r.now) {
    if (++n; m.lot != lot) continue;
    lot_line l{kind, r.document, n, r.day, "", 0, 0, lot, false, r.journal};
    l.moved_on = r.moved_on ? r.moved_on : r.day;
    l.returned_from = returned_from;
    add_moved(lines, std::move(l), m);
  }
}

// Limits `change` to what lies between 0 and `lead`. With a lead of 50, 70 gives 50 and -20 gives
// 0; with -50, -70 gives -50.
amount known_part(amount change, amount lead) {
  return std::clamp(change, std::min<amount>(lead, 0), std::max<amount>(lead, 0));
}

// Older corrections may offset late costs, but never beyond 0. Late -300 and older 200 leave -100;
// older 400 leaves 0; older -50 leaves -300, as it points the same way.
amount unexplained(const std::vector<lot_line>& lines) {
  amount late = 0, older = 0;  // those don't tell whether they are of sales
  for (const lot_line& l : lines)
    if (l.kind == cost_of::lot && !l.is_told && !l.is_kept && !l.is_final())
      (l.is_late || l.is_sold ? late : older) += l.worth;
  return late - known_part(-older, late);
}

bool have_followed(const std::vector<lot_line>& lines) {
  return std::ranges::any_of(lines, [](const lot_line& l) {
    return l.kind == cost_of::lot && !l.is_late && !l.is_told && !l.is_kept;
  });
}

// The record itself isn't among them, and 0 gives an empty set.
std::set<mlDMA> journals_since(int db, mlDMA journal) {
  std::set<mlDMA> since;
  for (mlDMA at = journal ? mlget(db, journal, -1) : 0; at; at = mlget(db, at, -1)) since.insert(at);
  return since;
}

// Walks the chain of journal records both ways at once from one of those asked for, and numbers
// them by their distance: two steps earlier is -2, three later is 3. Only the order of these
// numbers means anything. `journals` must not be empty. If both ends are reached before all are
// found the result is empty, which put_in_order takes as not knowing.
std::map<mlDMA, int> order_of_filing(int db, const std::set<mlDMA>& journals) {
  std::map<mlDMA, int> found;
  mlDMA later = *journals.begin(), earlier = later;
  for (int n = 0; found.size() < journals.size() && (earlier || later); ++n) {
    if (journals.contains(earlier)) found.emplace(earlier, -n);
    if (journals.contains(later)) found.emplace(later, n);
    earlier = earlier ? mlget(db, earlier, 1) : 0;
    later = later ? mlget(db, later, -1) : 0;
  }
  return found.size() < journals.size() ? std::map<mlDMA, int>() : found;
}

// A voided document keeps what it has moved, and moves nothing.
std::vector<lot_line> lines_of_lot(int db, mlDMA lot) {
  collector all(db, lot);
  all.walk(T_VB, seed_purchase::table, seed_purchase::index::variety,
           [&](const record_buffer* r) { all.take_purchase(r); });
  // Must come before the invoices are added, since it sorts all lines there are. The final sort by
  // day then leaves purchases of one day in this order.
  all.put_newest_first();
  all.walk(T_SEED_INVOICE, seed_invoice::table, seed_invoice::index::variety_lot,
           [&](const record_buffer* r) { all.take_invoice(r); });
  const company_index sheets(db, T_PROCESS, process::table, process::index::number);
  all.walk(T_JN, "jn", entries_by_variety, [&](const record_buffer* r) { all.take_entry(r, sheets); });
  all.put_in_order();
  return all.lines;
}

// The lot's own unit is tested first, so that the documents needn't be read for lots kept in
// something else. A line without a unit proves nothing.
bool has_converted_bushels(int db, mlDMA lot) {
  return seed_goods(lot, db).unit().starts_with('B') &&
         std::ranges::any_of(lines_of_lot(db, lot), [](const lot_line& l) {
           return l.quantity && !l.is_late && !l.unit.empty() && !l.unit.starts_with('B');
         });
}

std::set<mlDMA> voided_sheets_with(int db, mlDMA lot) {
  std::set<mlDMA> found;
  // Serves for its varieties and its walk alone; no lines are gathered. take_entry would pass over
  // the voided entries that are wanted here.
  collector of_lot(db, lot);
  const company_index sheets(db, T_PROCESS, process::table, process::index::number);
  of_lot.walk(T_JN, "jn", entries_by_variety, [&](const record_buffer* r) {
    const bool is_voided = fixed_int(r, seed_entry::fixed::flags) & seed_entry::flags::voided;
    const record_ptr sheet =
        is_voided && occ_locate_value(r, seed_entry::value::lot, lot) ? sheet_of(db, r, sheets) : nullptr;
    if (sheet) found.insert(head_of(sheet.get())->address);
  });
  return found;
}

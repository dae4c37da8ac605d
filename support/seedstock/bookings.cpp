/*
 * Turns a variety's open lines into rows, merging those of one document that share their date and
 * whether they count. bookings_of reads a document when the address changes from one line to the
 * next, so the lines of a document must stand together. Rows set apart stay out of the total. A
 * sheet whose seed is expected on another open document is set apart at first, and count_surplus
 * moves into the total what goes beyond that, which can be told only after all lines are read.
 */
#include "bookings.h"

#include <map>
#include "bookkit/bookkit.h"
#include "grkit/seasons.h"
#include "rightskit/rightskit.h"
#include "slotio/items.h"
#include "tables/name.h"
#include "tables/process.h"
#include "tables/seed_entry.h"
#include "tables/seed_order.h"
#include "tables/seed_purchase_order.h"
#include "tables/tj.h"

namespace {
// A null record or an empty field gives a null pointer, so that calls can be chained without
// checks between them.
record_ptr follow(const record_buffer* r, int field) {
  const mlDMA to = r ? occ_value(r, field, 1) : 0;
  return record_ptr(to ? rcred(r->database, to) : nullptr);
}

// Orders name their customer or vendor; a sheet's grower is in its journal record.
std::string name_in(const record_buffer* document, table_slot kind) {
  record_ptr person;
  if (kind == T_PROCESS) {
    const record_ptr entry = follow(document, process::value::entry),
                     journal = follow(entry.get(), seed_entry::value::journal);
    person = follow(journal.get(), tj::value::name);
  } else {
    person = follow(document, 1);
  }
  return text_in(person.get(), name::text::name);
}

// The day for which lines without a ship date stand. One firm wants none there.
std::uint16_t usual_day(const record_buffer* document, table_slot kind) {
  const auto day = [&](fixed_place place) { return static_cast<std::uint16_t>(fixed_int(document, place)); };
  if (kind == T_PROCESS) return day(process::fixed::date);
  const bool without_date = is_firm("TOLVANEX");
  if (kind == T_BQ) {
    const std::uint16_t wanted = day_in(document, seed_purchase_order::text::ordered_for);
    return wanted || without_date ? wanted : day(seed_purchase_order::fixed::date);
  }
  // The first of these that is filled in counts, and the order's own date comes last.
  for (const fixed_place place : {seed_order::fixed::ship_date_first, seed_order::fixed::dd})
    if (const std::uint16_t told = day(place)) return told;
  return without_date ? 0 : day(seed_order::fixed::date);
}

std::string with_strokes(std::uint16_t day) {
  char text[12];
  if (!day) return "";
  // The digits come without separators: 04152027 is cut into 04, 15 and 2027.
  const std::string date = date_day_to_mmddyyyy(day, text);
  return date.substr(0, 2) + "/" + date.substr(2, 2) + "/" + date.substr(4);
}

// All rows of one document have this in common.
booking head_of_rows(const record_buffer* document, table_slot kind) {
  booking b{head_of(document)->address, text_in(document, 1)};
  if (kind == T_PROCESS) b.number = "Bln-" + b.number;
  const char* const status = kind == T_BQ ? occ_text(document, seed_purchase_order::text::status, 1)
                                          : occ_text(document, seed_order::text::status, 1);
  if (kind == T_BQ && list_shares_item(status, "D")) b.number = "Prd-" + b.number;
  b.is_marked = kind != T_PROCESS && list_shares_item(status, kind == T_BQ ? "5" : "C");
  b.name = name_in(document, kind);
  return b;
}

// What a purchase order says of its crop year counts as later already when it is this one.
bool is_later(const record_buffer* document, const open_line& l, int season) {
  // In season 2027 a purchase order that says 2027 is later, but a line whose own crop year is
  // 2027 is not.
  const int told =
      l.kind == T_BQ ? told_crop_year(occ_text(document, seed_purchase_order::text::crop_year, 1)) : 0;
  return told ? told >= season : l.crop_year > season;
}

// The contract, or the bill of materials, on which an unfinished sheet's seed is expected already. 0: none.
mlDMA source_of(const record_buffer* document, const open_line& l, const open_lines& all) {
  if (l.kind != T_PROCESS) return 0;
  // The line's contract goes before the sheet's bill. Either must be among the open lines itself,
  // or its seed isn't expected there.
  for (const mlDMA source :
       {occ_value(document, process::value::contract, l.line), occ_value(document, process::value::bill, 1)})
    if (source && std::ranges::find(all, source, &open_line::document) != all.end()) return source;
  return 0;
}

// `row` is an index because the rows may move in memory as the list grows.
struct sourced_row {
  std::size_t row;
  mlDMA source;
  double quantity;
};

// What a sheet will bring beyond that counts, and has a row of its own.
void count_surplus(booking_list& list, const std::vector<sourced_row>& sheets,
                   std::map<mlDMA, double> expected) {
  for (const sourced_row& s : sheets) {
    // With 100 expected on a contract, a sheet of 70 is covered and leaves 30. A second sheet of
    // 50 then has 30 covered and a surplus of 20. A source that doesn't count has 0 here, so all
    // of the sheet is surplus.
    const double covered = std::min(s.quantity, expected[s.source]), surplus = s.quantity - covered;
    expected[s.source] -= covered;
    // Less than half of the smallest quantity kept is only a remainder of the conversions.
    if (surplus * quantity_one < 0.5) continue;
    list.total += surplus;
    // A copy, since push_back may move the row it is taken from.
    booking beyond = list.rows[s.row];
    list.rows[s.row].quantity -= surplus;
    beyond.quantity = surplus;
    beyond.is_apart = false;
    list.rows.push_back(std::move(beyond));
  }
  // Rows whose whole quantity was surplus are empty now. They can't go earlier, as that would
  // shift the indexes in `sheets`.
  std::erase_if(list.rows, [](const booking& b) { return b.is_apart && b.quantity == 0; });
}
}

booking_list bookings_of(const seed_goods& of, stock_role role) {
  const record_buffer* const variety = of.variety();
  return variety ? bookings_of(of, role, lines_for(variety, role)) : booking_list{};
}

booking_list bookings_of(const seed_goods& of, stock_role role, const open_lines& all) {
  booking_list list;
  const record_buffer* const variety = of.variety();
  if (!variety || of.has_class("NDP,OSM")) return list;
  const seed_goods goods(variety);
  const bool commits = role == stock_role::commits,
             loose_only = commits && setting_is_on("NOLOTSONBOOKINGLIST"),
             counts_all = setting_is_on(commits ? "INCLUDEALLCOMMITTED" : "INCLUDEALLEXPECTED");
  const seed_unit unit{goods.unit(), own_package(goods)};
  const int season = crop_year(0);
  goods_at_hand by_address(variety->database);
  record_ptr document;
  booking head;
  std::uint16_t usual = 0;
  std::size_t first = 0;  // of the document's rows
  std::map<mlDMA, double> expected;  // on each document that counts
  std::vector<sourced_row> sheets;
  list.rows.reserve(all.size());
  for (const open_line& l : all) {
    if (!l.is_told || (l.lot && loose_only)) continue;
    // After a failed read `document` is null, so the next line reads again and never gets the head
    // of an earlier document.
    if (!document || head.document != l.document) {
      document.reset(rcred(variety->database, l.document));
      if (!document) continue;
      head = head_of_rows(document.get(), l.kind);
      usual = usual_day(document.get(), l.kind);
      first = list.rows.size();
    }
    booking b = head;
    b.date = l.ship_date.empty() ? with_strokes(usual) : l.ship_date;
    // The date is shown as typed; the day is there to sort by.
    b.day = l.ship_date.empty() ? usual : ship_date_day(l.ship_date, l.document_day).first;
    b.quantity = l.quantity;
    to_uomf(&b.quantity, l.unit, unit, by_address[l.lot ? l.lot : l.variety]);
    const bool waits = !counts_all && is_later(document.get(), l, season);
    // A waiting line is apart anyway, and only expected seed can be told twice.
    const mlDMA source = commits || waits ? 0 : source_of(document.get(), l, all);
    b.is_apart = waits || source;
    if (!b.is_apart) {
      list.total += b.quantity;
      // Only lines that count add to this, so a contract for a later year covers nothing of a
      // sheet.
      expected[l.document] += b.quantity;
    }
    const auto same =
        std::find_if(list.rows.begin() + static_cast<std::ptrdiff_t>(first), list.rows.end(),
                     [&](const booking& r) { return r.date == b.date && r.is_apart == b.is_apart; });
    // Must come before push_back. If no row was found, `same` is the end, and its index is just
    // where the new row will stand.
    if (source) sheets.push_back({static_cast<std::size_t>(same - list.rows.begin()), source, b.quantity});
    if (same == list.rows.end())
      list.rows.push_back(std::move(b));
    else
      same->quantity += b.quantity;
  }
  count_surplus(list, sheets, std::move(expected));
  // Rows of one day keep their order, with the surplus rows behind; those without a day come
  // first.
  std::ranges::stable_sort(list.rows, {}, &booking::day);
  return list;
}

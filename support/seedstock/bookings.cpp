#include "bookings.h"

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
  for (const fixed_place place : {seed_order::fixed::ship_date_first, seed_order::fixed::dd})
    if (const std::uint16_t told = day(place)) return told;
  return without_date ? 0 : day(seed_order::fixed::date);
}

std::string with_strokes(std::uint16_t day) {
  char text[12];
  if (!day) return "";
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
  const int told =
      l.kind == T_BQ ? std::atoi(occ_text(document, seed_purchase_order::text::crop_year, 1)) : 0;
  return told ? told >= season : l.crop_year > season;
}

// What an unfinished sheet will bring is expected on its contract already, or on its bill of materials.
bool is_expected_there(const record_buffer* document, const open_line& l, const open_lines& all) {
  if (l.kind != T_PROCESS) return false;
  const mlDMA sources[] = {occ_value(document, process::value::contract, l.line),
                           occ_value(document, process::value::bill, 1)};
  return std::ranges::any_of(sources, [&](mlDMA source) {
    return source && std::ranges::find(all, source, &open_line::document) != all.end();
  });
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
  list.rows.reserve(all.size());
  for (const open_line& l : all) {
    if (!l.is_told) continue;
    if (!document || head.document != l.document) {
      document.reset(rcred(variety->database, l.document));
      if (!document) continue;
      head = head_of_rows(document.get(), l.kind);
      usual = usual_day(document.get(), l.kind);
      first = list.rows.size();
    }
    booking b = head;
    b.date = l.ship_date.empty() ? with_strokes(usual) : l.ship_date;
    b.day = l.ship_date.empty() ? usual : ship_date_day(l.ship_date, l.document_day).first;
    b.quantity = l.quantity;
    to_uomf(&b.quantity, l.unit, unit, by_address[l.lot ? l.lot : l.variety]);
    b.is_apart = (!counts_all && is_later(document.get(), l, season)) ||
                 (!commits && is_expected_there(document.get(), l, all));
    if (!b.is_apart) list.total += b.quantity;
    if (l.lot && loose_only) continue;
    const auto same = std::ranges::find(list.rows.begin() + static_cast<std::ptrdiff_t>(first),
                                        list.rows.end(), b.date, &booking::date);
    if (same == list.rows.end())
      list.rows.push_back(std::move(b));
    else
      same->quantity += b.quantity;
  }
  std::ranges::stable_sort(list.rows, {}, &booking::day);
  return list;
}

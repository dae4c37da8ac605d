/*
 * Reads the lines of orders, purchase orders and sheets into one common form, open_line, for stock
 * that they commit or bring. The table kinds tells for each document and role which columns to
 * read, and lines_in does the reading for the other functions. lines_of and all_lines_of take a
 * single document, the latter with closed and empty lines too. lines_for follows the document
 * lists of a lot or variety and keeps the lines that concern it, and is_on_order asks whether
 * there are any.
 */
#include "open_lines.h"

#include <set>
#include "grkit/packages.h"
#include "grkit/prices.h"
#include "grkit/seasons.h"
#include "rightskit/rightskit.h"
#include "slotio/items.h"
#include "tables/lot.h"
#include "tables/process.h"
#include "tables/seed_order.h"
#include "tables/seed_purchase_order.h"
#include "tables/variety.h"

namespace {
// Where a kind of document keeps its lines.
struct line_columns {
  table_slot table;
  stock_role role;
  int variety, lot;                             // values
  int quantity, unit, package, codes, shipped;  // texts
  bool has_decimals;                            // 4 implied ones, else as typed
  const char* closed;                           // codes of lines that don't count
};
using order = seed_order;
using purchase = seed_purchase_order;
// A sheet stands here twice, as its FROM lines commit and its TO lines bring stock. Its 0 for
// shipped means that the lines have no ship date of their own, and that of the sheet is used.
constexpr line_columns kinds[] = {
    {T_SEED_ORDER, stock_role::commits, order::value::variety, order::value::lot, order::text::open,
     order::text::unit, order::text::package, order::text::line_codes, order::text::ship_date, false, "C"},
    {T_BQ, stock_role::expected, purchase::value::variety, purchase::value::lot, purchase::text::open,
     purchase::text::unit, purchase::text::package, purchase::text::line_codes, purchase::text::ship_date,
     false, "C"},
    {T_PROCESS, stock_role::commits, process::value::from_variety, process::value::from_lot,
     process::text::from_quantity, process::text::from_unit, process::text::from_package,
     process::text::from_classes, 0, true, ""},
    {T_PROCESS, stock_role::expected, process::value::to_variety, process::value::to_lot,
     process::text::to_quantity, process::text::to_unit, process::text::to_package, process::text::to_classes,
     0, true, "S"},
};

// The number of a table depends on the database, so it is looked up for the one that the record
// came from.
bool belongs_to(const record_buffer* r, table_slot table) {
  return head_of(r)->file == get_global_record()->tables[table][r->database].number;
}

std::int64_t sheet_flags(const record_buffer* sheet) { return fixed_int(sheet, process::fixed::flags); }

// What a bill of materials will make is expected, but it takes nothing by itself.
bool is_open_sheet(const record_buffer* sheet, stock_role role) {
  using is = process::flags;
  // Either flag is enough here. A sheet that is a bill of materials but not marked unfinished is
  // open for its TO lines and closed for its FROM lines.
  const std::int64_t open =
      role == stock_role::expected ? is::unfinished | is::bill_of_materials : is::unfinished;
  return sheet_flags(sheet) & open && !(sheet_flags(sheet) & (is::voided | is::inactive | is::is_template));
}

// One shared code takes the whole document out: an order with status 3,5 doesn't count because of
// the 5.
bool counts(const record_buffer* document, const line_columns& columns) {
  if (columns.table == T_SEED_ORDER)
    return !list_shares_item(occ_text(document, order::text::status, 1), "0,1,5,A");
  if (columns.table != T_BQ) return true;  // decided by line
  return !list_shares_item(occ_text(document, purchase::text::status, 1), "0,1,C");
}

// Only lines_for asks this. lines_of still gives the lines of such a purchase order.
bool is_left_out(const record_buffer* document, stock_role role) {
  return role == stock_role::expected && belongs_to(document, T_BQ) &&
         list_shares_item(occ_text(document, purchase::text::status, 1), "D") &&
         setting_is_on("NOPRODINEXPECTED");
}

// The day on which the seed is wanted or shipped goes before that of the document, which stands in
// when there is none.
std::uint16_t date_of(const record_buffer* document, table_slot table) {
  const auto day = [&](fixed_place place) { return static_cast<std::uint16_t>(fixed_int(document, place)); };
  if (table == T_PROCESS) return day(process::fixed::date);
  if (table == T_BQ) {
    const std::uint16_t wanted = day_in(document, purchase::text::ordered_for);
    return wanted ? wanted : day(purchase::fixed::date);
  }
  const std::uint16_t shipped = day(order::fixed::ship_date_first);
  return shipped ? shipped : day(order::fixed::date);
}

int year_of(const crop_calendar& calendar, const std::string& ship_date, std::uint16_t document_day) {
  return calendar.year_of(ship_date.empty() ? document_day : ship_date_day(ship_date, document_day).first);
}

// A crop year told on an order or purchase order holds for all its lines; without one the ship
// date of the line decides. A sheet goes by its ship date alone, and its own date doesn't stand in
// for a missing one.
int year_of_line(const crop_calendar& calendar, const record_buffer* document, table_slot table, int line) {
  const std::uint16_t day = date_of(document, table);
  switch (table) {
    case T_SEED_ORDER:
      if (const int year = told_crop_year(occ_text(document, order::text::crop_year, 1))) return year;
      return year_of(calendar, text_in(document, order::text::ship_date, line), day);
    case T_BQ:
      if (const int year = told_crop_year(occ_text(document, purchase::text::crop_year, 1))) return year;
      return year_of(calendar, text_in(document, purchase::text::ship_date, line), day);
    case T_PROCESS: return calendar.year_of(day_in(document, process::text::ship_date));
    default: return 0;
  }
}

// A variety without a master keeps its own stock.
mlDMA stock_keeper(int db, mlDMA variety) {
  const record_ptr r(variety ? rcred(db, variety) : nullptr);
  const mlDMA master = occ_value(r.get(), variety::value::master, 1);
  return master ? master : variety;
}
}

static open_lines lines_in(const record_buffer* document, stock_role role, bool closed_too,
                           const crop_calendar& calendar = {}) {
  open_lines all;
  // An order has no entry for expected stock, so asking for that gives an empty list.
  const auto columns = std::ranges::find_if(
      kinds, [&](const line_columns& k) { return k.role == role && belongs_to(document, k.table); });
  if (columns == std::end(kinds) || (!closed_too && !counts(document, *columns))) return all;
  const bool is_sheet = columns->table == T_PROCESS, is_open = !is_sheet || is_open_sheet(document, role);
  const bool is_bill = is_sheet && sheet_flags(document) & process::flags::bill_of_materials;
  const std::uint16_t day = date_of(document, columns->table);
  const int lines = occ_count_values(document, columns->variety);
  for (int n = 1; n <= lines; ++n) {
    const char* const codes = occ_text(document, columns->codes, n);
    // A FROM line with code CMT goes on committing stock when its sheet isn't open any more,
    // unless the sheet was voided.
    const bool only_commits = is_sheet && role == stock_role::commits && list_shares_item(codes, "CMT") &&
                              !(sheet_flags(document) & process::flags::voided);
    const bool is_closed = (!is_open && !only_commits) || list_shares_item(codes, columns->closed);
    open_line l{head_of(document)->address, columns->table, n, occ_value(document, columns->variety, n),
                occ_value(document, columns->lot, n)};
    const std::string quantity = text_in(document, columns->quantity, n);
    l.is_told = !quantity.empty();
    // A sheet's text 125000 is 12.5, with its 4 implied decimals, while an order's 12.5 is read as
    // typed. A blank is 1 on a purchase order and 0 on an order, which drops the order's line
    // below unless closed ones are wanted too.
    l.quantity = columns->has_decimals ? static_cast<double>(text_to_int64(quantity.c_str())) / quantity_one
                 : l.is_told           ? num_text_to_double(quantity.c_str())
                                       : columns->table == T_BQ;
    const bool is_done = l.quantity == 0 || (is_bill && l.quantity < 0);  // more was blended than it had
    // A line without a variety is dropped even when closed ones are asked for.
    if (!l.variety || (!closed_too && (is_closed || is_done))) continue;
    l.place = norm_package(text_in(document, columns->package, n));
    // The unit needs the package without its location, so the place has to be set first.
    l.unit = {text_in(document, columns->unit, n), SeparateHowpak(l.place).package};
    l.ship_date = columns->shipped ? text_in(document, columns->shipped, n)
                                   : text_in(document, process::text::ship_date);
    l.document_day = day;
    l.crop_year = year_of_line(calendar, document, columns->table, n);
    all.push_back(std::move(l));
  }
  return all;
}

open_lines lines_of(const record_buffer* document, stock_role role) {
  return lines_in(document, role, false);
}
open_lines all_lines_of(const record_buffer* document, stock_role role) {
  return lines_in(document, role, true);
}

// Lines come in the order of the document list. Those of a substitute are given under the address
// of the master.
open_lines lines_for(const seed_goods& of, stock_role role, const std::set<mlDMA>& without) {
  open_lines all;
  const record_buffer* const variety = of.variety();
  if (!variety) return all;
  // Whatever will bring a lot is listed on its variety only.
  const bool in_lot = of.is_lot() && role == stock_role::commits;
  // The lot's own list serves for what is committed. For what is expected the variety's list is
  // read and its lines are sifted by lot below.
  const record_buffer* const list = in_lot ? of.record() : variety;
  const int field = in_lot                        ? lot::value::orders
                    : role == stock_role::commits ? variety::value::orders
                                                  : variety::value::purchase_orders;
  const mlDMA lot = of.is_lot() ? head_of(of.record())->address : 0, own = head_of(variety)->address;
  // One calendar serves all documents; without it lines_in would make a new one for each.
  const crop_calendar calendar;
  // Starting with the unwanted addresses and 0 lets one test skip those, empty places in the list
  // and documents listed twice.
  std::set<mlDMA> met = without;
  met.insert(0);
  const int documents = occ_count_values(list, field);
  all.reserve(static_cast<std::size_t>(documents) * 2);
  for (int n = 1; n <= documents; ++n) {
    const mlDMA address = occ_value(list, field, n);
    const record_ptr document(met.insert(address).second ? rcred(variety->database, address) : nullptr);
    if (!document || is_left_out(document.get(), role)) continue;
    for (open_line& l : lines_in(document.get(), role, false, calendar)) {
      // For a lot just its own lines pass. For a variety those pass that name it or a substitute
      // whose master it is, with or without a lot.
      if (lot ? l.lot != lot : l.variety != own && stock_keeper(variety->database, l.variety) != own)
        continue;
      // A negative rest on a purchase order is always dropped, one on an order only if
      // open_on_order gives nothing for the line. Negative lines of sheets stay.
      const bool is_overshipped =
          l.quantity < 0 &&
          (l.kind == T_BQ || (l.kind == T_SEED_ORDER && !open_on_order(document.get(), l.line)));
      if (is_overshipped) continue;  // more has come, or gone, than was ordered
      l.variety = own;
      all.push_back(std::move(l));
    }
  }
  return all;
}

// The lot's list is looked at first, as that reads no documents. Only when it is empty are the
// variety's purchase orders and sheets gone through.
bool is_on_order(const seed_goods& lot) {
  return occ_value(lot.record(), lot::value::orders, 1) || !lines_for(lot, stock_role::expected).empty();
}

// The lines of a sheet: in its record, and on the screen.
#include <cmath>
#include "dataset/dataset.h"
#include "grkit/packages.h"
#include "modules/document/typed.h"
#include "modules/seed_sales/seed_units.h"
#include "seedstock/lot_lines.h"
#include "seedstock/varieties.h"
#include "sheets_inside.h"
#include "tables/lot.h"
#include "tables/variety.h"

using text = process::text;
using value = process::value;

// The initializers go by position, so they must follow the order of the members in sheet_columns,
// and both sides must name the same kind of field in the same place. Both sets are static, so the
// reference stays good.
const sheet_columns& columns_of(sheet_side side) {
  static constexpr sheet_columns from{
      value::from_variety, value::from_lot, value::from_account, value::from_offset, text::from_quantity,
      text::from_cost,     text::from_unit, text::from_package,  text::from_classes, text::from_moved},
      to{value::to_variety, value::to_lot, value::to_account, value::to_offset, text::to_quantity,
         text::to_cost,     text::to_unit, text::to_package,  text::to_classes, text::to_moved};
  return side == sheet_side::from ? from : to;
}

// Compares packages in their normal form, so two spellings of one package match. Two units of U
// without a package aren't the same, since nothing tells their size.
bool is_same_package(const seed_unit& a, const seed_unit& b) {
  return a.unit == "U" && b.unit == "U" && !a.package.empty() &&
         norm_package(a.package) == norm_package(b.package);
}

// A line without a unit is in pounds. The package is cut out of `place`, which holds package and
// location in one text.
seed_unit sheet_line::in_unit() const { return {unit.empty() ? "L" : unit, SeparateHowpak(place).package}; }

// Reads one side into a list in which line n of the record is at n - 1. A null sheet gives an
// empty list, which callers use to say that there is no earlier version.
std::vector<sheet_line> sheet_lines(const record_buffer* sheet, sheet_side side) {
  const sheet_columns& c = columns_of(side);
  std::vector<sheet_line> lines(
      sheet ? std::max(occ_count_values(sheet, c.variety), occ_count_values(sheet, c.lot)) : 0);
  if (lines.empty()) return lines;
  const record_handle r(sheet);
  const column quantities(r, c.quantity), costs(r, c.cost), units(r, c.unit), places(r, c.package),
      classes(r, c.classes), moved(r, c.moved);
  for (int n = 1; n <= std::ssize(lines); ++n)
    lines[n - 1] = {.variety = occ_value(sheet, c.variety, n),
                    .lot = occ_value(sheet, c.lot, n),
                    .quantity = quantities.number(n),
                    .cost = costs.number(n),
                    .unit = units[n],
                    .place = places[n],
                    .classes = classes[n],
                    .account = line_account_in(sheet, c.account, n),
                    .offset = line_account_in(sheet, c.offset, n),
                    .moved = moved[n]};
  return lines;
}

// Deletes from the end, so no value has to move up, and stops when the count is zero.
static void empty_values(record_buffer* r, int field) {
  while (const int last = occ_count_values(r, field)) occ_delete_value(r, field, last);
}

// Replaces one side completely with `lines`. The links and accounts are emptied first, because
// zeros aren't written below and a shorter list would leave old values behind.
void put_sheet_lines(record_buffer* sheet, sheet_side side, const std::vector<sheet_line>& lines) {
  const sheet_columns& c = columns_of(side);
  for (const int field : {c.variety, c.lot}) empty_values(sheet, field);
  // The parts of an account lie in consecutive fields, counted from the first.
  for (int n = 0; n < composite_account::parts; ++n) {
    empty_values(sheet, c.account + n);
    empty_values(sheet, c.offset + n);
  }
  column quantities, costs, units, places, classes, moved;
  for (int n = 1; n <= std::ssize(lines); ++n) {
    const sheet_line& l = lines[n - 1];
    if (l.variety) occ_put_value(sheet, c.variety, n, l.variety);
    if (l.lot) occ_put_value(sheet, c.lot, n, l.lot);
    put_line_account_in(sheet, c.account, n, l.account);
    put_line_account_in(sheet, c.offset, n, l.offset);
    // A zero stays blank, but the line keeps its number, as the columns are filled by n.
    if (l.quantity) quantities.put_number(n, l.quantity);
    if (l.cost) costs.put_number(n, l.cost);
    units.put(n, l.unit);
    places.put(n, l.place);
    classes.put(n, l.classes);
    moved.put(n, l.moved);
  }
  quantities.put_into(sheet, c.quantity);
  costs.put_into(sheet, c.cost);
  units.put_into(sheet, c.unit);
  places.put_into(sheet, c.package);
  classes.put_into(sheet, c.classes);
  moved.put_into(sheet, c.moved);
}

// Quantity times cost in cents. A blend drops the fraction where other sheets round it: a product
// worth 1.99 cents is 1 for a blend and 2 otherwise. The wide integer keeps the product from
// overflowing before it is divided.
amount sheet_amount(const sheet_line& l, bool is_blend) {
  if (!is_blend) return rounded_product(l.quantity, l.cost, units_in_cent);
  return static_cast<amount>(static_cast<__int128>(l.quantity) * l.cost / units_in_cent);
}

// A code counts whether it stands on the line or on the sheet, as both lists are joined before the
// comparison.
bool is_in_class(const record_buffer* sheet, const sheet_line& l, const char* codes) {
  return list_shares_item((l.classes + "," + text_in(sheet, text::types)).c_str(), codes) != 0;
}

// Gives the sheet that brought this seed into its lot, if it is a receiver, and null otherwise.
// Lines that take seed out are sorted out before a record is read. The caller owns the result.
record_ptr receiver_of(int db, const lot_line& l) {
  if (l.kind != cost_of::sheet_made || l.quantity <= 0) return nullptr;
  record_ptr sheet = read_of(db, T_PROCESS, l.document);
  return fixed_int(sheet.get(), process::fixed::flags) & process::flags::receiver ? std::move(sheet)
                                                                                  : nullptr;
}

bool waits_for_cost(const record_buffer* receiver) {
  return list_shares_item(text_in(receiver, text::types).c_str(), sheet_class::without_value) != 0;
}

// One of these flags is enough to keep a sheet out. Posting, undoing and receiving all ask here,
// so another flag in this mask changes the three together.
bool is_in_books(const record_buffer* sheet) {
  using is = process::flags;
  constexpr std::int64_t stands_apart = is::voided | is::unfinished | is::bill_of_materials;
  return sheet && !(fixed_int(sheet, process::fixed::flags) & stands_apart);
}

// A line with a lot counts for that lot and not for its variety, so asking for a variety gives the
// seed that was moved without a lot. Whether the sheet is in the books isn't checked.
amount stock_moved_by(const record_buffer* sheet, mlDMA goods) {
  amount moved = 0;
  for (const sheet_side side : {sheet_side::from, sheet_side::to})
    for (const sheet_line& l : sheet_lines(sheet, side))
      if ((l.lot ? l.lot : l.variety) == goods && !l.moved.empty())
        moved += stored_move(l.variety, l.lot, l.moved).quantity;
  return moved;
}

// Changes the record in memory; the caller has to write it, as empty_lot does. Since first_cost is
// among the fields, settle_units takes the lot as never filled afterwards.
void forget_stock(record_buffer* lot) {
  constexpr int emptied[] = {
      lot::text::unit_cost,   lot::text::other_cost,    lot::text::cost_m,         lot::text::cost_n,
      lot::text::cost_o,      lot::text::cost_p,        lot::text::cost_q,         lot::text::cost_royalty,
      lot::text::cost_tests,  lot::text::cost_handling, lot::text::cost_packaging, lot::text::cost_treatment,
      lot::text::cost_market, lot::text::worth,         lot::text::corrected,      lot::text::place,
      lot::text::place_stock, lot::text::history,       lot::text::history_date,   lot::text::told_cost,
      lot::text::cost_before, lot::text::first_cost,    lot::text::stock_cost};
  for (const int field : emptied) occ_put_text(lot, field, 0, "");
}

// The screen ------------------------------------------------------------------------------------------------

void store_quantities(field at, record_buffer* screen, record_buffer* sheet, int text) {
  const column typed(screen, at);
  column stored;
  for (int n = 1; n <= typed.lines(); ++n)
    if (const amount quantity = typed.quantity(n)) stored.put_number(n, quantity);
  stored.put_into(sheet, text);
}

void show_quantities(field at, const record_buffer* sheet, int text) {
  const column stored(sheet, text);
  // A screen without this prompt starts at 0 and shows nothing.
  for (int n = at ? stored.lines() : 0; n; --n) put_units(at, stored.number(n), n);
}

int sheet_fields::lines() const { return item ? occ_count_values(item.data(), item) : 0; }

// The lot goes before the variety, because it has the stock and cost of its own.
seed_goods sheet_fields::goods(int line) const {
  const mlDMA in_lot = lot().link(line);
  return {in_lot ? in_lot : item.link(line), current_database()};
}

seed_unit sheet_fields::in_unit(int line) const {
  const std::string typed = unit.text(line);
  return {typed.empty() ? "L" : typed, package.text(line)};
}

// The cost is scaled to a whole number and put first, as extend reads it back from the screen to
// work out the line's worth.
void sheet_fields::put_cost(double per_unit, int line) const {
  cost.put_amount(std::llround(per_unit * quantity_one), line);
  extend(line);
}

void sheet_fields::extend(int line) const {
  worth.put_amount(sheet_amount({.quantity = quantity.quantity(line), .cost = cost.number(line)}), line);
}

// Scales what is kept for the line by the change in its quantity: when 2 units become 100 pounds,
// the ratio is 50 and a kept 10 becomes 500. From a quantity of zero there is no ratio, so nothing
// is changed.
void sheet_fields::convert_kept(double now, int line) const {
  const double before = in_units(line);
  if (before == 0) return;
  change_kept(quantity, line, [ratio = now / before](const std::string& kept) {
    const amount converted = std::llround(static_cast<double>(quantity_of(kept.c_str())) * ratio);
    return quantity_text(converted);
  });
}

// Stores what a plain copy can't: quantities, packing, links and accounts. Units come with
// shared_sheet_fields instead. The fields are bound to `screen` through `in`, so it needn't be the
// one that is shown.
void store_sheet_side(const sheet_fields& at, record_buffer* screen, record_buffer* sheet, sheet_side side) {
  const sheet_columns& c = columns_of(side);
  const auto in = [&](field f) { return f.in(screen); };
  store_quantities(at.quantity, screen, sheet, c.quantity);
  store_packing(screen, at.package, at.location, sheet, c.package);
  for (int n = occ_count_values(screen, at.item); n; --n) {
    const mlDMA variety = in(at.item).link(n), lot = in(at.lot()).link(n);
    // Without a variety the line has no links or accounts to store, but the lines after it keep
    // their numbers.
    if (!variety) continue;
    occ_put_value(sheet, c.variety, n, variety);
    if (lot) occ_put_value(sheet, c.lot, n, lot);
    put_line_account_in(sheet, c.account, n, in(at.account).account(n));
    put_line_account_in(sheet, c.offset, n, in(at.offset).account(n));
  }
}

// Joins the numbers with a dot: lot 7 of variety 1042 is shown as 1042.7, and goods without a lot
// as 1042.
std::string number_on_sheet(const record_buffer* named, const seed_goods& goods) {
  const std::string lot = goods.is_lot() ? "." + text_in(goods.record(), lot::text::number) : "";
  return text_in(named, variety::text::number) + lot;
}

void show_sheet_side(const sheet_fields& at, const record_buffer* sheet, sheet_side side) {
  const std::vector<sheet_line> lines = sheet_lines(sheet, side);
  // Has to come before the loop, where extend multiplies the quantity that is already on the
  // screen.
  show_quantities(at.quantity, sheet, columns_of(side).quantity);
  account_texts accounts;
  column numbers, descriptions, packages, locations;
  for (int n = 1; n <= std::ssize(lines); ++n) {
    const sheet_line& l = lines[n - 1];
    const seed_goods goods = l.goods(sheet->database);
    const record_ptr variety(l.variety ? rcred(sheet->database, l.variety) : nullptr);
    // A line that has neither a variety nor goods to show leaves its place on the screen empty.
    if (!variety && !goods) continue;
    // Borrowed from `variety` or `goods`, so it is good until the end of this round. A line with
    // nothing but a lot gets its name from the lot's variety.
    const record_buffer* const named = variety ? variety.get() : goods.variety();
    if (!named) continue;
    at.item.put_link(head_of(named)->address, n);
    at.lot().put_link(l.lot, n);
    numbers.put(n, number_on_sheet(named, goods));
    descriptions.put(n, SeedBuildDescription(named));
    const packing p = SeparateHowpak(l.place);
    packages.put(n, p.package);
    locations.put(n, p.location);
    if (l.account.account) accounts.put(at.account, l.account, n);
    if (l.offset.account) accounts.put(at.offset, l.offset, n);
    at.extend(n);
  }
  // The texts were gathered in columns by line number and go to the screen in one piece for each
  // field.
  numbers.put_into(0, at.item);
  descriptions.put_into(0, at.lot());
  packages.put_into(0, at.package);
  locations.put_into(0, at.location);
}

// The kinds of master records: which field of which table stands behind each label of their screens.
#include "bookkit/bookkit.h"
#include "bookkit/company.h"
#include "field_words.h"
#include "get/get.h"
#include "links.h"
#include "rightskit/rightskit.h"
#include "rightskit/statements.h"
#include "rules.h"
#include "tables/ap.h"
#include "tables/ar.h"
#include "tables/gl.h"
#include "tables/inventory.h"
#include "tables/inventoryaux.h"
#include "tables/name.h"
#include "tables/schedule.h"
#include "tables/statement_form.h"
#include "textops/textops.h"

using namespace master_words;

// Names -----------------------------------------------------------------------------------------------------

fields name_with(std::uint32_t dormant, fields part) {
  // The fields that any name has, with those of a role after them. The caller passes the dormant
  // bit because each role has its own: a name can be dormant as a vendor and still be in use as a
  // customer. PHONEKIND and PHONE share list 1, so the same line of both belongs to one phone.
  fields all = {
      text("CODE", name::text::code),
      item("NAME", name::text::name, 1),
      item("NAME2", name::text::name, 2),
      item("STREET", name::text::address, 1),
      item("STREET2", name::text::address, 2),
      text("CITY", name::text::city),
      text("STATE", name::text::state),
      text("ZIP", name::text::postal_code),
      text("COUNTRY", name::text::country),
      lines(text("PHONEKIND", name::text::phone_kinds), 1),
      lines(text("PHONE", name::text::phones), 1),
      lines(text("EMAIL", name::text::emails)),
      lines(text("SEARCH", name::text::search_names)),
      lines(text("NOTES", name::text::notes)),
      mark("DORMANT", name::fixed::flags, dormant),
  };
  // Marks the role's fields before they are joined to the others. Afterwards in_part is what tells
  // them from the fields of the name itself, whose places are in another table.
  for (field& f : part) f.in_part = true;
  all.insert(all.end(), part.begin(), part.end());
  return all;
}

namespace {

fields customer_fields() {
  // List 1 is taken by the phones in name_with, and both sets of fields end up on one screen. The
  // rules therefore need another number, or their lines would be counted together with the phones.
  // All columns of a rule carry this number, so line n of each makes up rule n.
  constexpr int rules = 2;
  return name_with(name::flags::customer_dormant,
                   {
                       shown(number("BALANCE", ar::fixed::balance, money_decimals)),
                       text("TERMS", ar::text::terms),
                       text("LIMIT", ar::text::credit_limit, money_decimals),
                       text("PRICECODE", ar::text::price_code),
                       text("DISCOUNT", ar::text::discount, percent_of_rate),
                       text("SHIPVIA", ar::text::ship_via),
                       text("BUYER", ar::text::ordered_by),
                       text("WAREHOUSE", ar::text::warehouse),
                       link("SALESMAN", ar::value::salesman, T_NAME),
                       link("LOCATION", ar::value::stock_mark, T_AUX),
                       text("EXEMPT", ar::text::tax_exempt),
                       day("UNTIL", ar::fixed::exempt_until),
                       text("TAXRATE", ar::text::tax_rate, percent_of_rate),
                       account("ACCOUNT", ar::value::account),
                       account("SALES", ar::value::sales_account),
                       account("TAX", ar::value::tax_account),
                       text("MASK", ar::text::account_mask),
                       mark("HOLD", ar::fixed::status, ar::status::on_hold),
                       mark("CASHONLY", ar::fixed::status, ar::status::no_charges),
                       mark("NEEDSPO", ar::fixed::status, ar::status::order_number_required),
                       mark("INACTIVE", ar::fixed::status, ar::status::inactive),
                       lines(link("SHIPTO", ar::value::ship_to, T_NAME)),
                       lines(text("COMMENTS", ar::text::comments)),
                       names_line(lines(text("KIND", ar::text::rule_kind), rules)),
                       names_line(lines(link("ITEM", ar::value::rule_item, T_ITEM), rules)),
                       names_line(lines(text("PATTERN", ar::text::rule_pattern), rules)),
                       lines(text("RULECODE", ar::text::rule_price_code), rules),
                       lines(text("RULEPRICE", ar::text::rule_price, quantity_decimals), rules),
                       lines(text("RULEOFF", ar::text::rule_discount, percent_of_rate), rules),
                       names_line(lines(text("FROM", ar::text::rule_from), rules)),
                       lines(text("TO", ar::text::rule_to), rules),
                   });
}

fields vendor_fields() {
  // What is owed to a vendor is kept as a negative balance and shown as a positive one: -12550 in
  // cents appears as 125.50. There is no function to put it back, since the balance isn't typed
  // here.
  const auto owed = [](int, const record_buffer* r) {
    return amount_text(-fixed_int(r, ap::fixed::balance));
  };
  return name_with(name::flags::vendor_dormant, {
                                                    derived("BALANCE", money_decimals, owed),
                                                    text("TERMS", ap::text::terms),
                                                    text("SHIPVIA", ap::text::ship_via),
                                                    text("FREIGHT", ap::text::pr),
                                                    account("ACCOUNT", ap::value::account),
                                                    account("PURCHASES", ap::value::purchase_account),
                                                    code("HOLD", ap::text::options, "A"),
                                                    code("INACTIVE", ap::text::options, "0"),
                                                    lines(link("REMITTO", ap::value::remit_to, T_NAME)),
                                                });
}

// Items -----------------------------------------------------------------------------------------------------

// Of an item whose cost is a part of its price: the percentage lies in the top bits.
constexpr int percentage_shift = 25;
// Seven bits, 25 to 31, which hold 0 to 127. The constant is 64 bits wide because the topmost of
// them would be the sign of a 32-bit number.
constexpr std::int64_t percentage_bits = 0x7Fll << percentage_shift;

// Whether there is a percentage is told by its flag, not by the upper bits. For 40 % these hold 40
// << 25, which the shift brings back to 40. Without the flag the field is blank.
card_lines cost_percentage(int, const record_buffer* r) {
  const std::int64_t kind = fixed_int(r, inventory::fixed::kind);
  return {kind & inventory::kind::cost_is_percentage ? std::to_string(kind >> percentage_shift) : ""};
}

// The reverse of cost_percentage.
void put_cost_percentage(record_buffer* r, const card_lines& lines) {
  const std::int64_t percentage = lines.empty() ? 0 : num_text_to_long(lines[0].c_str());
  // The old percentage and its flag are cleared first, since the new bits are only added with
  // "or": 40 over a remaining 3 would give 43. The other flags of the kind share this number and
  // have to survive.
  const std::int64_t others = fixed_int(r, inventory::fixed::kind) &
                              ~(percentage_bits | std::int64_t{inventory::kind::cost_is_percentage});
  // Blank and 0 both take the flag away, so that the item no longer counts as one whose cost is a
  // percentage.
  put_fixed_int(r, inventory::fixed::kind,
                percentage ? others | percentage << percentage_shift | inventory::kind::cost_is_percentage
                           : others);
}

// "*25" is 25 %, "/4" a quarter. An amount is typed as 1.50, and kept in cents.
card_lines cost_markup(int, const record_buffer* r) {
  // The size passed on is one less than the buffer, which leaves room for the closing zero.
  char text[40];
  text_copy_max(text, text_in(r, inventory::text::cost_markup).c_str(), sizeof text - 1);
  // The first character decides. "*25" and "/4" are shown as they are kept, while a kept 150 is an
  // amount and is shown as 1.50. Blank is no amount, and so doesn't turn into a zero.
  const bool is_amount = *text && !std::strchr("*/", *text);
  return {is_amount ? num_text_scale_down(text, money_decimals, sizeof text - 1) : text};
}

// Does the reverse of cost_markup and must tell amounts apart by the same test. Otherwise a markup
// would be scaled on one way only and change each time the item is saved.
void put_cost_markup(record_buffer* r, const card_lines& lines) {
  char text[40];
  text_copy_max(text, lines.empty() ? "" : lines[0].c_str(), sizeof text - 1);
  // 1.50 becomes 150. A blank text is left alone, so an item without a markup keeps none.
  if (*text && !std::strchr("*/", *text)) num_text_scale_up(text, money_decimals, sizeof text - 1);
  occ_put_text(r, inventory::text::cost_markup, 0, text);
}

// Prices are made from another cost than the standard one where there is one.
card_lines cost_to_price_by(int, const record_buffer* r) {
  // A negative cost is no amount: -1 is the sign behind BYCOST in item_fields. It is shown as 0
  // here rather than as a cost below zero.
  return amount_text(std::max<amount>(fixed_int(r, inventory::fixed::cost), 0));
}
void put_cost_to_price_by(record_buffer* r, const card_lines& lines) {
  // This is the field that BYCOST uses as well, so the sign and a cost can't both be kept. A blank
  // is put as 0.
  put_fixed_int(r, inventory::fixed::cost, lines.empty() ? 0 : num_text_to_long(lines[0].c_str()));
}

// The labels of the item screen and what stands behind them. Fields made with derived are worked
// out by a function; those that are also given a second one can be typed, the rest are only for
// reading. Several marks lie as single bits in the same number, so a new one needs a bit that no
// other field uses.
fields item_fields() {
  using columns = inventory::text;
  using links = inventory::value;
  using flags = inventory::flags;
  using fixed = inventory::fixed;
  // The first three number the lists whose columns belong together line by line. 3 is left out
  // because floral_kinds.cpp gives it to the part numbers and what stands beside them. The pair is
  // no list: it goes with the three accounts that lie in one field.
  constexpr int prices = 1, components = 2, pallets = 4, pair = 2;
  constexpr std::int64_t priced_by_margin_alone = -1;  // on the standard cost, whatever the columns say
  // COSTING passes only the first flag with the letters "SAR", and the letters stand for flags
  // that follow each other: S for cost_rule_1, A for the next bit and R for the one after. If the
  // flags were moved apart, letters would set wrong bits, so the build stops instead.
  static_assert(flags::cost_rule_2 == flags::cost_rule_1 << 1 && flags::cost_rule_3 == flags::cost_rule_1 << 2);
  // Stock and value are worked out from the record each time they are shown, and can't be typed.
  const auto stock = [](int, const record_buffer* r) { return amount_text(on_hand(r)); };
  const auto value = [](int, const record_buffer* r) { return amount_text(stock_value(r)); };
  const auto entries = [](int, const record_buffer* r) {
    // An item that stands for a category has no stock entries to show while nothing is on hand. If
    // it does have stock, its entries appear like those of any other item.
    const bool has_own = on_hand(r) || !stands_for_category(r);
    return has_own ? lines_of(r, columns::stock) : card_lines();
  };
  return {
      text("CODE", columns::number),
      item("NAME", columns::description, 1),
      item("NAME2", columns::description, 2),
      text("UNIT", columns::unit),
      text("CATEGORY", columns::category),
      text("PRODUCT", columns::product),
      text("WEIGHT", columns::weight, quantity_decimals),
      text("PACKWT", columns::weight_part, quantity_decimals),
      text("PACKHOLDS", columns::weight_divisor, quantity_decimals),
      number("COST", fixed::standard_cost, quantity_decimals),
      number("RATIO", fixed::unit_ratio, quantity_decimals),
      account("STOCKACCT", links::accounts, inventory::accounts::inventory, pair),
      account("COSTACCT", links::accounts, inventory::accounts::cost, pair),
      account("SALES", links::accounts, inventory::accounts::sales, pair),
      lines(text("PARTNO", columns::part_numbers)),
      lines(text("NOTES", columns::notes)),
      mark("DORMANT", fixed::flags, flags::dormant),
      mark("NOTAX", fixed::flags, flags::never_taxed),
      mark("NOSTOCK", fixed::flags, flags::no_stock),
      mark("LABOR", fixed::flags, flags::labour),
      mark("OPENKIT", fixed::flags, flags::open_kit),
      mark("SERIALS", fixed::flags, flags::mark_required),
      mark("ASKPRICE", fixed::flags, flags::price_required),
      mark("NOSALE", fixed::flags, flags::unlisted_1),
      mark("NOBUY", fixed::flags, flags::unlisted_2),
      mark("GIFT", fixed::kind, inventory::kind::moved_by_amount),
      letter("COSTING", fixed::flags, flags::cost_rule_1, "SAR"),
      derived("COSTPCT", 0, cost_percentage, put_cost_percentage),
      derived("COSTUP", 0, cost_markup, put_cost_markup),
      mark("ASKTEXT", fixed::kind, inventory::kind::description_required),
      mark("NODISC", fixed::kind, inventory::kind::no_discounts),
      mark("NOTEST", fixed::kind, inventory::kind::no_stock_test),
      mark("BYCAT", fixed::kind, inventory::kind::priced_by_category),
      mark("BYMARKUP", fixed::kind, inventory::kind::markup_method),
      mark("BASEUP", fixed::kind, inventory::kind::base_times_markup),
      number("BASE", fixed::base_price, quantity_decimals),
      mark("BYCOST", fixed::cost, priced_by_margin_alone),
      derived("PRICECOST", quantity_decimals, cost_to_price_by, put_cost_to_price_by),
      text("PROMO", columns::promotion_price, quantity_decimals),
      text("FROM", columns::promotion_from),
      text("TO", columns::promotion_to),
      names_line(lines(text("PRICECODE", columns::price_code), prices)),
      names_line(lines(text("BREAK", columns::break_quantity, money_decimals), prices)),
      lines(text("PRICE", columns::price, quantity_decimals), prices),
      lines(text("MARGIN", columns::markup, percent_of_price), prices),
      lines(text("TAXED", columns::column_taxable), prices),
      lines(link("COLACCT", links::column_account, T_GL), prices),
      lines(link("COLCENTER", links::column_centre, T_GL), prices),
      names_line(lines(link("PART", links::components, T_ITEM), components)),
      lines(text("PARTQTY", columns::component_quantity, quantity_decimals), components),
      lines(text("PARTNAME", columns::component_name), components),
      lines(text("PARTTEXT", columns::component_text), components),
      derived("ONHAND", quantity_decimals, stock),
      derived("VALUE", money_decimals, value),
      lines(derived("STOCK", quantity_decimals, entries)),
      shown(lines(text("STOCKCOST", columns::stock_cost, quantity_decimals))),
      shown(lines(link("SERIAL", links::stock_serial, T_AUX))),
      shown(lines(link("LOT", links::stock_lot, T_AUX))),
      shown(lines(link("LOCATION", links::stock_location, T_AUX))),
      documents("SOURCE", links::stock_source),
      names_line(lines(text("PALLET", columns::pallet_tags), pallets)),
      lines(text("PALLETQTY", columns::pallet_quantity), pallets),
  };
}

// Serial numbers, lots and locations share one table and one screen, and KIND tells which of them
// a record is.
fields mark_fields() {
  using fixed = inventoryaux::fixed;
  using flags = inventoryaux::flags;
  // Lists are numbered for each screen by itself, so this 1 has nothing to do with the prices of
  // an item.
  constexpr int pallets = 1;
  // KIND relies on the order of the bits, as COSTING does for items: S is the serial flag, L the
  // lot one bit up and P the location two bits up.
  static_assert(flags::lot == flags::serial << 1 && flags::location == flags::serial << 2);
  // The count is taken from the record by mark_count and has no way back, so ONHAND is only for
  // reading.
  const auto count = [](int, const record_buffer* r) { return amount_text(mark_count(r)); };
  return {
      text("CODE", inventoryaux::text::number),
      letter("KIND", fixed::flags, flags::serial, "SLP"),
      text("NAME", inventoryaux::text::description),
      item("SECOND", inventoryaux::text::second_number, 1),
      link("LOCATION", inventoryaux::value::location, T_AUX),
      link("CENTER", inventoryaux::value::centre, T_GL),
      link("CUSTOMER", inventoryaux::value::customer, T_NAME),
      day("MADE", fixed::made),
      day("UNTIL", fixed::sold_until),
      mark("BYAMOUNT", fixed::flags, flags::by_amount),
      mark("DORMANT", fixed::flags, flags::dormant),
      lines(link("ITEM", inventoryaux::value::items, T_ITEM)),
      names_line(lines(text("PALLET", inventoryaux::text::pallet_tags), pallets)),
      lines(text("PALLETQTY", inventoryaux::text::pallet_quantity), pallets),
      derived("ONHAND", quantity_decimals, count),
  };
}

// Accounts --------------------------------------------------------------------------------------------------

card_lines budget_centres(int db, const record_buffer* r) {
  // Shown beside BUDGET, BFROM and BTO, so line n must be the center of schedule n. That is why
  // the schedules are counted and not the centers: each schedule gets a line here, and the lines
  // below it don't move up.
  card_lines numbers;
  for (int n = 1, count = occ_count_values(r, gl::value::schedule); n <= count; ++n)
    numbers.push_back(number_of(db, T_GL, occ_value(r, gl::value::schedule_centre, n)));
  return numbers;
}

fields account_fields() {
  // All marks of an account are bits of this one number, down to HEADING and DORMANT. The budget
  // is only shown on this screen, with its centers worked out by budget_centres.
  constexpr fixed_place flags = gl::fixed::flags;
  constexpr int units = 1;
  return {
      text("CODE", gl::text::number),
      item("NAME", gl::text::name, 1),
      link("PARENT", gl::value::parent, T_GL),
      text("NOTE", gl::text::note),
      mark("RECEIVE", flags, gl::flags::receivable),
      mark("PAYABLE", flags, gl::flags::payable),
      mark("CASH", flags, gl::flags::cash),
      mark("STOCK", flags, gl::flags::inventory),
      mark("PREPAID", flags, gl::flags::prepayment),
      mark("HEADING", flags, gl::flags::not_postable),
      mark("NEEDSPC", flags, gl::flags::centre_required),
      mark("DORMANT", flags, gl::flags::dormant),
      lines(link("CENTERS", gl::value::centres, T_GL)),
      mark("ONLYY", flags, gl::flags::letter_y_only),
      lines(link("GROUPS", gl::value::groups, T_GL)),
      lines(text("UNITS", gl::text::unit_value), units),
      names_line(lines(text("UNITNAME", gl::text::unit_label), units)),
      shown(lines(link("BUDGET", gl::value::schedule, T_SCHEDULE))),
      shown(lines(text("BFROM", gl::text::schedule_from))),
      shown(lines(text("BTO", gl::text::schedule_to))),
      derived("BCENTER", 0, budget_centres),
      shown(number("BALANCE", gl::fixed::balance, money_decimals)),
  };
}

// Statement forms -------------------------------------------------------------------------------------------

// Formulas name lines and columns by their numbers.
template <int count>
card_lines numbers(int, const record_buffer*) {
  // The count is a template argument because derived takes a function of a database and a record,
  // with no room for a number. With a count of 3 the lines are "1", "2" and "3".
  card_lines all;
  for (int n = 1; n <= count; ++n) all.push_back(std::to_string(n));
  return all;
}
template <int count>
card_lines letters(int, const record_buffer*) {
  // With a count of 3 the lines are "A", "B" and "C". These are the letters by which settle_form
  // names a column in its refusals, so both have to count from A. There are none beyond 26.
  card_lines all;
  for (int n = 0; n < count; ++n) all.push_back({static_cast<char>('A' + n)});
  return all;
}

fields form_fields() {
  using is = statement_form::text;
  // Lines, columns and cells are three separate lists, each with its own number of rows.
  // settle_form refuses under the labels HEADING, FORMULA, CFORMULA, CELL and CELLFORM, so a label
  // renamed here has to be renamed there too.
  constexpr int line = 1, column = 2, cell = 3;
  return {
      text("CODE", is::name),
      text("NAME", is::title),
      text("OPTIONS", is::options),
      text("SCHEDULE", is::schedule),
      text("CENTERS", is::centres),
      lines(derived("LINENO", 0, numbers<statement_lines>)),
      lines(text("ACCOUNTS", is::accounts), line),
      lines(text("TEXT", is::description), line),
      lines(text("LETTERS", is::line_letters), line),
      lines(text("FORMULA", is::line_formula), line),
      lines(text("LEVEL", is::level), line),
      lines(text("CONDS", is::account_flags), line),
      lines(text("LKINDS", is::line_kinds), line),
      lines(text("LCENTERS", is::line_centres), line),
      lines(text("LCOMPS", is::line_companies), line),
      lines(derived("COLNO", 0, letters<statement_columns>)),
      lines(text("HEADING", is::heading), column),
      lines(text("HEADING2", is::heading_2), column),
      lines(text("PERIOD", is::period), column),
      lines(text("CLETTERS", is::column_letters), column),
      lines(text("CFORMULA", is::column_formula), column),
      lines(text("CKINDS", is::column_kinds), column),
      lines(text("CCENTERS", is::column_centres), column),
      lines(text("CCOMPS", is::column_companies), column),
      lines(text("CELL", is::cell), cell),
      lines(text("WHEN", is::cell_condition), cell),
      lines(text("CELLFORM", is::cell_formula), cell),
  };
}

}

// Seed mode is asked first and wins if floral mode is on as well. The floral kinds are a copy of
// the standard ones with more fields for items, so a change to the standard list reaches them too.
std::span<const master_kind> master_kinds() {
  return seed_mode() ? seed_master_kinds() : floral_mode() ? floral_master_kinds() : standard_master_kinds();
}

std::span<const master_kind> standard_master_kinds() {
  // The codes of names have a limit of their own; all other kinds share the second one.
  constexpr std::size_t name_code = 19, number = 20;
  // Built at the first call and kept until the program ends, so spans and pointers into it stay
  // good. The order matters: four kinds have the table T_NAME, and master_kind_of takes the first
  // it meets, which has to be the plain name. Customers, vendors and employees also give the field
  // of the name that leads to their own record, and the table of that record.
  static const master_kind all[] = {
      {"NAME", "name", T_NAME, name_code, 0, 0, name_with(name::flags::dormant, {}), 0, T_NAME, settle_name,
       name_in_use},
      {"AR", "customer", T_NAME, name_code, area::sales, right_to::customers, customer_fields(),
       name::value::customer, T_CUSTOMER, settle_customer, customer_in_use},
      {"AP", "vendor", T_NAME, name_code, area::purchases, right_to::vendors, vendor_fields(),
       name::value::vendor, T_VENDOR, settle_vendor, vendor_in_use},
      {"EMP", "employee", T_NAME, name_code, area::payroll, right_to::employees, employee_fields(),
       name::value::employee, T_EMPLOYEE, settle_employee, employee_in_use},
      {"INVENTORY", "item", T_ITEM, number, area::inventory, right_to::items, item_fields(), 0, T_NAME,
       settle_item, item_in_use},
      {"INVENTORYAUX", "serial number, lot or location", T_AUX, number, area::inventory, right_to::serials,
       mark_fields(), 0, T_NAME, settle_mark, mark_in_use},
      {"GL", "account", T_GL, number, area::ledger, right_to::accounts, account_fields(), 0, T_NAME,
       settle_account, account_in_use},
      {"FORMS", "statement form", T_STATEMENT_FORM, number, area::ledger, right_to::statements, form_fields(),
       0, T_NAME, settle_form, form_in_use},
  };
  return all;
}

// The case of the screen's name doesn't matter. The answer points into the list of the current
// mode and isn't to be freed; an unknown screen gives nullptr.
const master_kind* master_kind_named(const char* screen) {
  for (const master_kind& kind : master_kinds())
    if (!text_compare_nocase(kind.screen, screen)) return &kind;
  return nullptr;
}

// For T_NAME this gives the first of several kinds. Who needs the customer or the vendor has to
// ask master_kind_named for "AR" or "AP". Tables that are only the second record of a name, such
// as T_CUSTOMER, aren't looked at here.
const master_kind* master_kind_of(table_slot table) {
  for (const master_kind& kind : master_kinds())
    if (kind.table == table) return &kind;
  return nullptr;
}

// What kind of document an order is, and what screens and other modules call.
#include "exports.h"

#include "key_codes.h"
#include "ko.h"
#include "modules/document/bound.h"
#include "modules/document/open_orders.h"
#include "modules/selling/labels.h"
#include "pick_list.h"
#include "rightskit/rightskit.h"
#include "screen/screen.h"
#include "tables/defaults.h"
#include "tables/ko.h"
#include "tables/name.h"

namespace {

// clang-format off
using s = sale_fields;
// Ties the labels of the screen to the members of sale_fields. started hands this table and
// of_orders to find_fields, which is how the block gets its fields. A label marked optional may be
// missing from the screen.
constexpr known_label<sale_fields> of_sales[] = {
    {"KO",  &s::number},
    {"OO",  &s::one_time_name,      optional},
    {"BQ",  &s::customers_order},

    {"+-",  &s::line_codes,         optional},
    {"QO",  &s::ordered},
    {"ND",  &s::shipped},
    {"XP",  &s::line_amount},
    {"KT",  &s::kit},
    {"KP",  &s::component_price},
    {"QL",  &s::order_line,         optional},

    {"SU",  &s::subtotal},
    {"SX",  &s::tax},
    {"TA",  &s::receivable_account, !optional, account_values},
};
constexpr known_label<ko_fields> of_orders[] = {
    {"QT",  &ko_fields::quotation},
    {"FR",  &ko_fields::interval,      optional},
    {"NC",  &ko_fields::invoices_left, optional},
    {"SD",  &ko_fields::ship_date},
};
constexpr auto all_labels = labels_of(sale_labels, of_sales, of_orders);

constexpr document_screen screens[] = {
    {"KO", 0, area::orders, area::sales, right_to::sales_orders, right_to::sales_orders, "Sales Order", {{"ko"}}},
};

using text = ko::text;
using value = ko::value;
using fixed = ko::fixed;
using by = found_by;
constexpr int parts = composite_account::parts - 1, marks = 3;

// Says for each label under which text, date, link or value of the record it is kept, and how it
// is searched for. A row without a label has no cell on the screen. ND is filed as the open
// quantity, although its member is called shipped. Rows marked not_copied stay behind when a new
// order is made from another, because invoices, line numbers, typed marks and the quotation belong
// to the old one; take_quotation therefore puts QT, QL and @TYH itself.
constexpr document_field fields[] = {
    {"KO",  text::number,          by::text},
    {"QO",  text::ordered,         by::quantity},
    {"ND",  text::open,            by::quantity},
    {"DS",  text::description,     by::each_text},
    {"PC",  text::price_code,      by::text},
    {"UP",  text::unit_price,      by::price},
    {"TX",  text::taxable,         by::text},
    {"OB",  text::ordered_by,      by::text},
    {"BQ",  text::customers_order, by::text},
    {"SV",  text::ship_via,        by::text},
    {"TR",  text::terms,           by::text},
    {"CY",  text::standing,        by::text},
    {"FO",  text::fo,              by::text},
    {"OO",  text::one_time_name,   by::text},
    {"FR",  text::interval},   {"CO",  text::comments},   {"UC", text::unit_cost},
    {"KT",  text::kit_code},   {"KP",  text::component_price},   {"+-", text::kit_mark},
    {"TN",  text::tn},   {"TL", text::tl},   {"SN", text::sn},
    {"#0",  text::column_0},  {"#1", text::column_1},  {"#2", text::column_2},  {"#3", text::column_3},
    {"#4",  text::column_4},  {"#5", text::column_5},  {"#6", text::column_6},  {"#7", text::column_7},
    {"#8",  text::column_8},  {"#9", text::column_9},
    {.label = "NC", .text = text::invoices_left, .not_copied = true},
    {.label = "LN", .text = text::line_id,       .not_copied = true},
    {.label = "XS", .text = text::excess,        .not_copied = true},
    {.label = "QL", .text = text::quotation_line, .not_copied = true},
    {.label = "@TYH", .text = text::head_typed,  .not_copied = true},
    {.label = "@TYL", .text = text::lines_typed, .not_copied = true},
    {.text = text::last_line_id},  {.text = text::closed_by_hand},

    {.label = "DT", .search = by::date, .day = fixed::date},
    {.label = "SD", .search = by::date, .not_copied = true, .day = fixed::ship_date},
    {.label = "CD", .day = fixed::cancel_date},
    {.label = "LI", .not_copied = true, .day = fixed::last_invoiced},
    {.label = "FL", .search = by::flags, .not_copied = true},
    {.label = "NM", .search = by::name, .links = value::customer},
    {.label = "SM", .search = by::name, .links = value::salesman},
    {.label = "ST", .search = by::name, .links = value::ship_to},
    {.label = "QT", .not_copied = true, .links = value::quotation},
    {"IN",  0, by::item,    value::item, value::serial, marks},
    {.label = "AC", .search = by::account, .source = value::line_account, .behind = parts, .jobs = value::line_job},
    {"TA",  0, by::account, value::account,      1, parts},
    // Of floral firms: whom a line names, and the scans of its boxes
    {.label = "NU", .search = by::name, .links = value::nursery},
    {.label = "SF", .search = by::name, .links = value::second_nursery},
    {.label = "XD", .search = by::name, .links = value::line_name_2},
    {.label = "TK", .search = by::name, .links = value::line_name_1},
    {.text = text::boxes_1},  {.text = text::boxes_2},  {.text = text::boxes_3},  {.text = text::boxes_4},
};

constexpr document_print prints[] = {
    {'5', "prt185", "KO"},
    {'6', "prt155", "KO", {key::down, key::down, 'O', key::down, '1'}},
    {'7', "prt155", "KO", {key::down, key::down, 'O', key::down, '2'}},
};

using namespace pick_format;
constexpr document_column columns[] = {
    {"Date",        60,  visible | centred | date},
    {"Order No.",   90,  visible | left},
    {"Name",        160, visible | left},
    {"Description", 240, visible | left},
    {"Amount",      90,  visible | on_point | number | money},
};
// clang-format on

// On the screen ---------------------------------------------------------------------------------------------

void started(document_block& b) {
  // The fields are found first, because later calls work on the block through them.
  // receivable_account holds the company's account until account_field puts a typed one in its
  // place; blanked puts whichever it holds by then, so a typed account serves the orders that
  // follow.
  ko_block& m = order_of(b);
  find_fields(m.at, of_sales);
  find_fields(m.own, of_orders);
  start_sale(m, order_sale);
  m.receivable_account = company_account(m, defaults::accounts::receivable);
}

// Used both for an empty screen and before a stored order is shown, so that nothing of the last
// customer reaches the next document. Clearing the refusals matters to name_field: a note left in
// name_refused would have the customer looked up again although nobody edited him.
void forget_customer(ko_block& m) {
  forget_conditions(m);
  begin_with_last_account(m);
  m.default_taxable = 'Y';
  m.tax_rate = m.default_tax_rate;
  m.name_refused = m.account_refused = m.item_refused = {};
}

// forget_customer goes first, and the company's settings are put after it. The account is put
// directly, not by the rule that prefers a customer's own, as there is no customer yet.
// in_stored_currency is lowered because a currency that came with a stored order must not stay for
// a new one.
void blanked(document_block& b) {
  ko_block& m = order_of(b);
  forget_customer(m);
  m.in_stored_currency = false;
  m.own.ship_date.put(m.today_text);
  m.at.ship_via.put(company_text(m, defaults::settings::ship_via));
  put_terms(m, company_text(m, defaults::settings::sales_terms));
  m.at.receivable_account.put_account(m.receivable_account);
}

// Nothing of a new order has been shipped.
void copied(document_block& b) {
  ko_block& m = order_of(b);
  put_days_of_copy(m.at.date, m.own.ship_date);
  mark_all_agreed(m);
  // ND holds what is still open, so it starts out equal to what is ordered: a line of 10 of which
  // 4 had been shipped was open for 6, and is open for 10 in the copy.
  occ_put_text(0, m.at.shipped, 0, occ_text(0, m.at.ordered, 0));
  note_order(m, nullptr);
  add_up_order(m);
}

std::string show(document_block& b) {
  ko_block& m = order_of(b);
  forget_customer(m);
  if (m.own.invoices_left.number() < 0) m.own.invoices_left.put("");
  // Where no name record is found, as for a one-time customer, the defaults from forget_customer
  // stay. The tax rate is taken after this because it depends on the customer, and the totals come
  // last.
  if (const record_ptr who = get::read(T_NAME, m.at.customer.link())) show_customer(m, who.get());
  take_tax_rate(m);
  show_order(m);
  add_up_order(m);
  constexpr std::size_t longest_caption = 40;
  const std::string whose = m.at.address.empty() ? m.at.one_time_name.text() : m.at.address.text();
  // The text is cut to 40 characters before the bracket is closed, so the caption has at most 41.
  // With order number 1001 the opening takes 17 characters, which leaves 23 for the name.
  return ("Sales Ord (" + m.at.number.text() + ", " + whose).substr(0, longest_caption) + ")";
}

// Returns the message to show, or null when the order may be seen. The quotation test comes first,
// so a salesman who opens another's quotation is told that it is a quotation, not whose it is.
const char* refuses(const document_block& b, const record_buffer* order, bool) {
  if (is_quotation(order)) return "That is a Quote number.\nThis screen can only display Sales Orders.";
  if (b.own_salesman_only && !is_own_salesmans(order, value::salesman))
    return "This order belongs to another\rsalesman. You may not view it.";
  return nullptr;
}

}

// The shared document code works an order through this table: it calls the functions named here
// and hands them the document_block, which order_of turns back into a ko_block. That cast is
// unchecked, so the table may only be used with a block that really is a ko_block, such as
// order_block gives.
constexpr document order_document{
    .code = "KO",
    .version = "14.2(C)",
    .screens = screens,
    .table = T_ORDER,
    .series_key = "ko",
    .number = "KO",
    .date = "DT",
    .flag_letters = "FL",
    .fields = fields,
    .first_own_column = text::column_0,
    .flags = fixed::flags,
    .memorized = value::memorized,
    .refile_right = may::edit,
    .delete_right = may::remove,
    .prints = prints,
    .columns = columns,
    .lines = {"Order",
              "IN",
              {"QO", "ND", "IN", "DS", "UP", "XP"},
              {value::item, value::serial, value::lot, value::location}},
    .started = started,
    .blanked = blanked,
    .show = show,
    .check = check_order,
    .row = [](const document_block& b, record_buffer* order) { return order_row(order_of(b), order); },
    .refuses = refuses,
    .totals = add_up_order,
    .copied = copied,
    .shown = show_in_its_currency,
    .linked = quotation_of,
    .prepare =
        [](document_block& b, deed d) {
          // Only filing is held to this test. It rests on what note_order kept, so a new way of
          // filling the screen from another order has to call note_order too.
          return d != deed::file || order_is_as_noted(order_of(b), order_of(b).own.quotation);
        },
    .f10_leads_on = true,
    .unpost = unpost_order,
    .store = store_sales_order,
};

ko_block& order_block() { return own_block<ko_block>(M_KO); }

// Exports ---------------------------------------------------------------------------------------------------

namespace {

using on_order = document_exports<order_block>;

// started, which finds the fields, is reached only through the table handed over here, so ini has
// to come before the other exports.
int ini() { return open_document(order_block(), order_document); }

int customers_number() {
  customers_order_field(order_block(), orders_by_customers_number);
  return 0;
}

// clang-format off
constexpr module_export exports[] = {
    {1, "ini", ini},
    {2, "next", on_order::call<browse_documents, browse::next>},
    {3, "previous", on_order::call<browse_documents, browse::previous>},
    {4, "group", on_order::call<browse_documents, browse::list>},
    {5, "setkey", on_order::call<set_key>},
    {6, "clear", on_order::call<clear_document>},
    {7, "view", on_order::view},
    {8, "delet", on_order::call<void_or_delete>},
    {9, "quit", on_order::quit},
    {10, "file", on_order::call<file_document>},
    {11, "order", on_order::call<number_entered>},
    {12, "date", date_field},
    {13, "name", name_field},
    {14, "inventory", inventory_field},
    {15, "account", account_field},
    {16, "terms", terms_field},
    {17, "quantity", on_order::call<follow_column>},
    {18, "interval", interval_field},
    {19, "savefile", on_order::call<save_key>},
    {20, "purchase_invoice", customers_number},
    {21, "did_it_change", on_order::call<cell_edited>},
    {22, "launch_ship", on_order::call<open_weight_screen, weighed::order>},
    {23, "ko_mmd", on_order::call<hand_over_next>},
    {24, "quote", quotation_field},
    {25, "update_ko_no", on_order::call<refresh_number>},
    {27, "PalletTag", pallet_tag},
    {28, "ko_total_price", order_price},
    {29, "LineCode", on_order::call<line_code_field>},
    {30, "ko_putup", price_to_screen},
    {31, "ko_getup", price_from_screen},
    {32, "get_ko_total", open_total},

    {40, "follow_lines", on_order::call<follow_lines>},
    {41, "note_line_command", on_order::call<note_line_command>},
    {42, "print", on_order::call<print_order>},
    {43, "go_on", on_order::call<go_on_below>},
    {44, "currency", currency_field},
    {45, "show_anew", on_order::call<show_anew>},
};
// clang-format on

}

// C linkage and default visibility let the loader find this by its plain name. The export numbers
// are written out and have gaps, such as 26, so a position in the array is not its number; a new
// export should take a free number and leave the others as they are.
extern "C" [[gnu::visibility("default")]] const module_table* module_exports() {
  static const module_table table{"ko", exports, std::size(exports), all_labels.data(),
                                  std::size(all_labels)};
  return &table;
}

// What kind of document a quotation is, and what screens and other modules call.
#include "exports.h"

#include "modules/document/bound.h"
#include "modules/selling/labels.h"
#include "pick_list.h"
#include "quote.h"
#include "rightskit/rightskit.h"
#include "screen/screen.h"
#include "tables/defaults.h"
#include "tables/ko.h"
#include "tables/name.h"

namespace {

// clang-format off
using s = sale_fields;
// Each row ties a label of the screen to a member of sale_fields. TA spells out !optional only
// because values are given by position, and account_values, the fourth, can't be reached without
// the third.
constexpr known_label<sale_fields> of_sales[] = {
    {"QN",  &s::number},
    {"OO",  &s::one_time_name},
    {"BQ",  &s::customers_order,    optional},

    {"QO",  &s::ordered},
    {"UC",  &s::cost},
    {"LP",  &s::line_amount},
    {"PP",  &s::margin},
    {"KT",  &s::kit},
    {"KP",  &s::component_price},

    {"SU",  &s::subtotal,           optional},
    {"WG",  &s::tax},
    {"TA",  &s::receivable_account, !optional, account_values},
};
constexpr known_label<quote_fields> of_quotations[] = {
    {"EX",  &quote_fields::last_day},
    {"NC",  &quote_fields::next_contact, optional},
    {"PH",  &quote_fields::phone,        optional},
    {"KO",  &quote_fields::documents,    optional},
    {"TP",  &quote_fields::total_margin},
};
// module_exports gives out this joined list, while started looks up of_sales and of_quotations
// apart, each into its own struct. A new field needs its row in the list of the struct that holds
// it.
constexpr auto all_labels = labels_of(sale_labels, of_sales, of_quotations);

constexpr document_screen screens[] = {
    {"QUOTE", 0, area::orders, area::sales, right_to::quotations, right_to::quotations, "Quotation",
     {{.module = "quote", .key = "qn", .begins = "Q1"}}},
};

using text = ko::text;
using value = ko::value;
using fixed = ko::fixed;
using by = found_by;
constexpr int parts = composite_account::parts - 1, marks = 3;

// A quotation lives in an order's record and borrows places there: EX is kept in cancel_date and
// NC in last_invoiced. The row without a label is a link that has no field on the screen. FL is
// not copied, which is why copied puts the flags itself.
constexpr document_field fields[] = {
    {"QN",  text::number,        by::text},
    {"QO",  text::ordered,       by::quantity},
    {"DS",  text::description,   by::each_text},
    {"PC",  text::price_code,    by::text},
    {"UP",  text::unit_price,    by::price},
    {"UC",  text::unit_cost,     by::price},
    {"TX",  text::taxable,       by::text},
    {"OB",  text::ordered_by,    by::text},
    {"OO",  text::one_time_name, by::text},
    {"FN",  text::comments},   {"FD", text::fd},  {"PH", text::phone},  {"SV", text::ship_via},  {"TR", text::terms},
    {"KT",  text::kit_code},   {"KP", text::component_price},
    {"#0",  text::column_0},  {"#1", text::column_1},  {"#2", text::column_2},  {"#3", text::column_3},
    {"#4",  text::column_4},  {"#5", text::column_5},  {"#6", text::column_6},  {"#7", text::column_7},
    {"#8",  text::column_8},  {"#9", text::column_9},
    {.label = "@TYH", .text = text::head_typed,  .not_copied = true},
    {.label = "@TYL", .text = text::lines_typed, .not_copied = true},

    {.label = "DT", .search = by::date, .day = fixed::date},
    {.label = "EX", .search = by::date, .day = fixed::cancel_date},
    {.label = "NC", .search = by::date, .day = fixed::last_invoiced},
    {.label = "FL", .search = by::flags, .not_copied = true},
    {.label = "NM", .search = by::name, .links = value::customer},
    {.label = "SM", .search = by::name, .links = value::salesman},
    {.label = "ST", .links = value::ship_to},
    {.label = "KO", .search = by::document, .source = value::quotation, .second = T_ORDER, .not_copied = true},
    {.links = value::quotation},
    {"LP",  0, by::function},
    {"IN",  0, by::item, value::item, value::serial, marks},
    {.label = "AC", .behind = parts},
    {.label = "TA", .behind = parts},
};

using namespace pick_format;
constexpr document_column columns[] = {
    {"Date",        60,  visible | centred | date},
    {"Quote No.",   90,  visible | left},
    {"Name",        160, visible | left},
    {"Description", 240, visible | left},
    {"Amount",      90,  visible | on_point | number | money},
};
// clang-format on

// On the screen ---------------------------------------------------------------------------------------------

void started(document_block& b) {
  // The shared fields and the quotation's own are found separately. start_sale is given
  // quotation_sale, through which the shared selling code comes back to add_up_quotation.
  quote_block& m = quotation_of(b);
  find_fields(m.at, of_sales);
  find_fields(m.own, of_quotations);
  start_sale(m, quotation_sale);
}

// blanked and the day_changed hook put this day over whatever stands there, while copied keeps a
// last day that hasn't passed.
void put_last_day(const quote_block& m) { m.own.last_day.put_day(date_keyword_to_day("ENM")); }

void blanked(document_block& b) {
  quote_block& m = quotation_of(b);
  // The customer's defaults go first, so that nothing of the document before reaches the new one.
  // Refused accounts and items are not part of forget_customer and are cleared beside it.
  forget_customer(m);
  m.account_refused = m.item_refused = {};
  put_last_day(m);
  m.own.next_contact.put(m.today_text);
  m.at.ship_via.put(company_text(m, defaults::settings::ship_via));
  put_terms(m, company_text(m, defaults::settings::sales_terms));
  m.at.receivable_account.put_account(company_account(m, defaults::accounts::receivable));
}

void copied(document_block& b) {
  constexpr char quoted[] = "5";
  quote_block& m = quotation_of(b);
  mark_all_agreed(m);
  m.at.flags.put(quoted);
  // A copy made today keeps a last day of today or later. One that ended yesterday gets a new last
  // day, or the copy would have run out before it was filed.
  if (m.own.last_day.day() < today()) put_last_day(m);
}

// Joins the lines with commas and stops at the first empty one: "A", "B", "", "C" gives "A, B".
std::string one_time_address(const quote_block& m) {
  std::string address;
  for (int line = 1; !m.at.one_time_name.empty(line); ++line)
    address += (address.empty() ? "" : ", ") + m.at.one_time_name.text(line);
  return address;
}

std::string show(document_block& b) {
  quote_block& m = quotation_of(b);
  // The block still holds the defaults and refusals of the document shown before. They are cleared
  // before the customer is read, because a quotation for a one-time name never gets to
  // show_customer and would keep them.
  forget_customer(m);
  m.account_refused = m.item_refused = {};
  if (const record_ptr who = get::read(T_NAME, m.at.customer.link()))
    show_customer(m, who.get());
  else
    m.at.address.put(one_time_address(m));
  show_order(m);
  show_documents(m);
  add_up_quotation(m);
  constexpr std::size_t longest_caption = 40;
  // The cut comes before the closing bracket, so the caption has at most 41 characters. "Quote ("
  // takes 7 and a number of 5 with its comma and space another 7, which leaves 26 for the address.
  return ("Quote (" + m.at.number.text() + ", " + m.at.address.text()).substr(0, longest_caption) + ")";
}

// Null lets the document onto the screen, and a text is the reason why not. The kind is tested
// first, so a sales order is turned away as such, whoever its salesman is.
const char* refuses(const document_block& b, const record_buffer* order, bool) {
  if (!is_quotation(order)) return "That is a Sales Order number.\nThis screen can only display Quotes.";
  if (b.own_salesman_only && !is_own_salesmans(order, value::salesman))
    return "This quote belongs to another\rsalesman. You may not view it.";
  return nullptr;
}

// By the amounts of the lines.
int compare(document_block& b, int, record_buffer* quotation) {
  // Lines count from 1, and the price column tells how many there are. A line without worth still
  // adds its amount, so the list has one entry for each line.
  const order_lines lines = lines_of(quotation);
  std::vector<amount> amounts;
  for (int line = 1; line <= lines.prices.lines(); ++line) amounts.push_back(worth_of(lines, line));
  return compare_amounts(b.seek, amounts);
}

// Quotations share T_ORDER and the code KO with the orders. Browsing goes by an index of their
// own, and refuses turns away an order whose number was typed. Only deletion has to wait for
// documents_are_free in prepare, because unpost_quotation writes to the documents made from the
// quotation only then.
constexpr document quotation_document{
    .code = "KO",
    .version = "14.2(D)",
    .screens = screens,
    .table = T_ORDER,
    .series_key = "qn",
    .number = "QN",
    .date = "DT",
    .flag_letters = "FL",
    .fields = fields,
    .first_own_column = text::column_0,
    .flags = fixed::flags,
    .refile_right = may::edit,
    .delete_right = may::remove,
    .columns = columns,
    .lines = {"Quote", "IN", {"QO", "IN", "DS", "UP", "LP"}, {value::item}},
    .browsing = {ko::index::quotation, true, 1},
    .started = started,
    .blanked = blanked,
    .show = show,
    .check = check_quotation,
    .row = [](const document_block& b, record_buffer* order) { return order_row(quotation_of(b), order); },
    .refuses = refuses,
    .compare = compare,
    .totals = add_up_quotation,
    .copied = copied,
    .day_changed = [](document_block& b) { put_last_day(quotation_of(b)); },
    .prepare = [](document_block& b, deed d) { return d != deed::remove || documents_are_free(b); },
    .f10_leads_on = true,
    .unpost = unpost_quotation,
    .store = store_quotation,
};

// Exports ---------------------------------------------------------------------------------------------------

// Where the seed trade's orders are installed, their screen is for quotations too.
bool goes_to_seed_orders() {
  // The right is asked for only on the screen QUOTE and where the module is found. Elsewhere the
  // answer is no without a question.
  if (!is_screen("QUOTE") || !find_module("_grko")) return false;
  // The quiet flag covers the question on the next line and ends with the function.
  const flag_scope quiet(current_pws(), flag::quiet);
  return user_has_module2(1, area::seed);
}

int ini() {
  if (!goes_to_seed_orders()) return open_document(quotation_block(), quotation_document);
  // The task is taken before screen() opens another, so end_screen is raised on the one that ran
  // ini, whichever is current by then. quotation_mode is set before that call too, so that it
  // already holds when the order screen starts.
  PWS* task = current_pws();
  get::global.quotation_mode = 1;
  screen(opened::by_name, 1, 0, "KO");
  task->raise(flag::end_screen);
  return 0;
}

using on_quotation = document_exports<quotation_block>;

// clang-format off
constexpr module_export exports[] = {
    {1, "ini", ini},
    {2, "next", on_quotation::call<browse_documents, browse::next>},
    {3, "previous", on_quotation::call<browse_documents, browse::previous>},
    {4, "group", on_quotation::call<browse_documents, browse::list>},
    {5, "setkey", on_quotation::call<set_key>},
    {6, "clear", on_quotation::call<clear_document>},
    {7, "view", on_quotation::view},
    {8, "delet", on_quotation::call<void_or_delete>},
    {9, "quit", on_quotation::quit},
    {10, "file", on_quotation::call<file_document>},
    {11, "order", on_quotation::call<number_entered>},
    {12, "date", date_field},
    {13, "name", name_field},
    {14, "inventory", inventory_field},
    {15, "quantity", quantity_field},
    {16, "savefile", on_quotation::call<save_key>},
    {17, "purchase_invoice", customers_number},
    {18, "did_it_change", on_quotation::call<cell_edited>},
    {19, "launch_ship", on_quotation::call<open_weight_screen, weighed::quotation>},
    {20, "quote_mmd", on_quotation::call<hand_over_next>},

    {40, "follow_lines", on_quotation::call<follow_lines>},
    {41, "note_line_command", on_quotation::call<note_line_command>},
    {42, "update_number", on_quotation::call<refresh_number>},
    {43, "print", on_quotation::call<print_order>},
    {44, "go_on", on_quotation::call<go_on_below>},
};
// clang-format on

}

// The hooks of quotation_document get a document_block and cast it down with quotation_of. That
// holds because ini opens the document with this very block, so no other kind of block may be
// passed to them.
quote_block& quotation_block() { return own_block<quote_block>(M_QUOTE); }

// The table is static, so the pointer stays good after the return. extern "C" and the visibility
// keep the name plain and findable from outside the library.
extern "C" [[gnu::visibility("default")]] const module_table* module_exports() {
  static const module_table table{"quote", exports, std::size(exports), all_labels.data(),
                                  std::size(all_labels)};
  return &table;
}

// What kind of document a seed purchase order is, how its screens start, and what they call.
#include "exports.h"
#include "grbq.h"
#include "modules/buying/labels.h"
#include "modules/document/bound.h"
#include "modules/seed_sales/seed_units.h"
#include "pick_list.h"
#include "rightskit/rightskit.h"
#include "tables/defaults.h"

namespace {

// clang-format off
using s = purchase_fields;
// These pairs tie a label to a member of a field struct. started() hands this table to find_fields
// to fill m.at, and the functions in fields.cpp work on that alone, so a label changed here moves
// the field for all of them.
constexpr known_label<purchase_fields> of_purchases[] = {
    {"BQ",  &s::number},
    {"UC",  &s::price},
    {"XC",  &s::amount},
};
using l = seed_line_fields;
// "ND" becomes m.seed.second, the quantity still to come. ordered_typed, open_typed and
// keep_what_has_come change it along with the ordered quantity.
constexpr known_label<seed_line_fields> of_lines[] = {
    {"ND",  &l::second},
    {"UM",  &l::unit},
    {"HP",  &l::package},
    {"LOC", &l::location},
    {"PL",  &l::is_pls},
    {"PS",  &l::pls_share},
};
using f = order_fields;
// What is marked optional may be absent from one of the screens, such as the growers' shares,
// which belong to contracts.
constexpr known_label<order_fields> own[] = {
    {"FL",  &f::status},
    {"GT",  &f::total},
    {"SM",  &f::buyer,       optional},
    {"LN",  &f::line_number},
    {"LC",  &f::line_codes,  optional},
    {"GS",  &f::share,       optional},
};
// Joined into one array because module_exports gives out a single pointer and a single count.
constexpr auto all_labels = labels_of(purchase_labels, of_purchases, of_lines, own);

// The number after the name is the mode, which started() turns into is_contract: 0 for an order, 1
// for a contract. The two spellings of the contract screen must agree in everything else. All
// three rows name the series "bq", as the records lie in one table.
constexpr document_screen screens[] = {
    {"BQ",              0, area::purchases, area::purchases, right_to::purchase_orders, right_to::purchase_orders,
     "Purchase Order", {{"bq"}}, area::seed},
    {"GROWERCONTRACT",  1, area::purchases, area::purchases, right_to::purchase_orders, right_to::purchase_orders,
     "Grower Contract", {{"bq"}}, area::seed},
    {"GROWER CONTRACT", 1, area::purchases, area::purchases, right_to::purchase_orders, right_to::purchase_orders,
     "Grower Contract", {{"bq"}}, area::seed},
};

using text = seed_purchase_order::text;
using value = seed_purchase_order::value;
using fixed = seed_purchase_order::fixed;
using by = found_by;
constexpr int parts = composite_account::parts - 1;

// Each row ties a label to its place in the record and says how it is searched for; a row without
// a label is storage alone. Rows with not_copied belong to the one order: its typed marks, line
// numbers, last receipt and purchases. "ND", "LC" and "FL" do get copied, so copied() has to put
// them right afterwards.
constexpr document_field fields[] = {
    {"BQ",  text::number,        by::text},
    {.label = "@TYH", .text = text::head_typed,  .not_copied = true},
    {.label = "@TYL", .text = text::lines_typed, .not_copied = true},
    {.label = "@TYG", .text = text::growers_typed, .not_copied = true},
    {"QO",  text::ordered,       by::quantity},
    {"ND",  text::open,          by::quantity},
    {"DS",  text::description,   by::each_text},
    {"UC",  text::unit_cost,     by::price},
    {"XC",  text::line_total},
    {"UM",  text::unit,          by::text},
    {"CO",  text::comments,      by::text},
    {"OB",  text::ordered_by,    by::text},
    {"TR",  text::terms,         by::text},
    {"SV",  text::ship_via,      by::text},
    {"WA",  text::warehouse,     by::text},
    {"YE",  text::crop_year,     by::function},
    {"SHD", text::ship_date,     by::text},
    {"PCD", text::price_code,    by::text},
    {"ZN",  text::zone,          by::text},
    {"LC",  text::line_codes,    by::text},
    {"PL",  text::is_pls},       {"PS",  text::pls_share},
    {"SD",  text::ordered_for},  {"GS",  text::grower_share},
    {"GF",  text::grower_flags},
    {.label = "LN", .text = text::line_number, .not_copied = true},
    {.text = text::receipts_left}, {.text = text::line_date}, {.text = text::years},
    {.text = text::column_0},  {.text = text::column_1},  {.text = text::column_2},  {.text = text::column_3},
    {.text = text::column_4},  {.text = text::column_5},  {.text = text::column_6},  {.text = text::column_7},
    {.text = text::column_8},  {.text = text::column_9},  {.text = text::column_10}, {.text = text::column_11},
    {.text = text::column_12}, {.text = text::column_13},

    {.label = "NM", .search = by::name, .links = value::vendor},
    {.label = "ST", .search = by::name, .links = value::ship_to},
    {.label = "SM", .search = by::name, .links = value::buyer},
    {.label = "DT", .search = by::date, .day = fixed::date},
    {.label = "LI", .search = by::date, .not_copied = true, .day = fixed::last_receipt},
    {.label = "VB", .search = by::document, .second = T_VB, .not_copied = true, .links = value::purchases},
    {.label = "FL", .search = by::flags},
    {.links = value::column_0_link}, {.links = value::column_1_link}, {.links = value::column_2_link},
    {"IN",  0, by::item,    value::variety, value::lot, 1},
    {"AC",  0, by::account, value::line_account, 0, parts},
};
// A row too many stops the build here.
static_assert(std::size(fields) <= most_document_fields);

using namespace pick_format;
constexpr document_column columns[] = {
    {"Date",        60,  visible | centred | date},
    {"No.",         90,  visible | left},
    {"Name",        140, visible | left},
    {"Description", 190, visible | left},
    {"Amount",      90,  visible | on_point | number | money},
};
// clang-format on

void started(document_block& b) {
  // The cast in order_of is unchecked. It holds because ini() opens this document with
  // current_order(), which is an order_block.
  order_block& m = order_of(b);
  find_fields(m.at, of_purchases);
  find_fields(m.seed, of_lines);
  find_fields(m.own, own);
  // Mode 0 gives false, 1 gives true. blanked(), copied() and other_screen_of() all rely on it.
  m.is_contract = b.screen->mode;
  start_purchase(m);
  start_seed_lines(m);
}

// The block outlives the document on the screen, so what it remembers of the last vendor and of
// seed typed over is dropped before the next one is entered.
void blanked(document_block& b) {
  order_block& m = order_of(b);
  forget_vendor(m);
  m.seed_typed_over = {};
  m.at.ship_via.put(company_text(m, defaults::settings::ship_via));
  // Code 5 is what makes the record a contract. Without it other_screen_of() would send the filed
  // contract to the screen "BQ".
  if (m.is_contract) m.own.status.put("5");
}

// Nothing of the copy has come yet.
void copied(document_block& b) {
  const order_block& m = order_of(b);
  // The open quantity came along from the original: of 50 ordered with 20 open, the copy would
  // expect only 20. Now it expects 50.
  column(0, m.at.ordered).put_into(0, m.seed.second);
  // Lines count from 1, so the loop ends at 0.
  for (int line = m.own.line_codes.lines(); line; --line) drop_code(m.own.line_codes, "C", line);
  // Of the flags only the contract's survives (code 5 is bit 1 << 5, 0x20). A copy of a voided or
  // closed order is neither.
  m.own.status.put(codes_with_flags(*b.kind, m.is_contract ? status::contract : 0, m.own.status.text()));
}

const char* refuses(const document_block& b, const record_buffer* order, bool) {
  return refuses_buyer(order_of(b), order, value::buyer);
}

// Null means that the record belongs on the present screen. The codes are read from the record,
// not from the status field: a record with code 5 met on "BQ" gives "GROWERCONTRACT", one without
// it met on a contract screen gives "BQ".
const char* other_screen_of(const document_block& b, const record_buffer* order) {
  const bool is_contract = list_shares_item(occ_text(order, text::status, 1), "5");
  if (is_contract == order_of(b).is_contract) return nullptr;
  return is_contract ? "GROWERCONTRACT" : "BQ";
}

// The description is constant and shared by orders and contracts; whatever differs between them is
// asked of is_contract in the block. The functions named here receive a plain document_block and
// get back to the order through order_of.
constexpr document seed_purchase_order_document{
    .code = "BQ",
    .version = "14.2(D)",
    .screens = screens,
    .table = T_BQ,
    .series_key = "bq",
    .number = "BQ",
    .date = "DT",
    .flag_letters = "FL",
    .fields = fields,
    .first_own_column = 0,
    .flag_text = text::status,
    .memorized = value::memorized,
    .voidable = true,
    .refile_right = may::edit,
    .delete_right = may::remove,
    .columns = columns,
    .lines = {.whose = "Order",
              .item = "IN",
              .columns = {"QO", "IN", "DS", "UC"},
              .goods = {value::variety, value::lot},
              .marks = T_LOT},
    .started = started,
    .blanked = blanked,
    .show = show_order,
    .check = check_order,
    .row = order_row,
    .refuses = refuses,
    .shown_on = other_screen_of,
    .compare =
        [](document_block& b, int, record_buffer* order) {
          // "YE" is the only row searched by function, so nothing asks which field is meant. A
          // second such row would have to be told apart here.
          return compare_crop_year(b.seek, text_in(order, text::crop_year));
        },
    .totals = add_up_order,
    .copied = copied,
    .linked = purchases_to_follow,
    .prepare = may_remove,
    .unpost = unpost_order,
    .store = store_order,
};

using on_order = document_exports<current_order>;

// Finds the fields by way of started(), so it has to run before the other exports use the block.
int ini() { return open_document(current_order(), seed_purchase_order_document); }

// clang-format off
constexpr module_export exports[] = {
    {1,  "ini", ini},
    {2,  "next", on_order::call<browse_documents, browse::next>},
    {3,  "previous", on_order::call<browse_documents, browse::previous>},
    {4,  "group", on_order::call<browse_documents, browse::list>},
    {5,  "setkey", on_order::call<set_key>},
    {6,  "clear", on_order::call<clear_document>},
    {7,  "view", on_order::view},
    {8,  "delet", on_order::call<void_or_delete>},
    {9,  "quit", on_order::quit},
    {10, "file", on_order::call<file_document>},
    {11, "savefile", on_order::call<save_key>},
    {12, "did_it_change", did_it_change},
    {13, "order", on_order::call<number_entered>},
    {14, "date", on_order::call<date_entered>},
    {15, "name", name_field},
    {16, "inventory", item_field},
    {17, "quantity", quantity_field},
    {18, "unit_of_measure", unit_field},
    {19, "pls", pls_field},
    {20, "account", account_field},
    {21, "terms", [] { return purchase_terms_field(current_order()); }},
    {22, "flag", status_field},
    {23, "update_number", on_order::call<refresh_number>},
    {24, "say_void", on_order::call<repaint_void_stamp>},
    {25, "follow_lines", follow_lines},
};
// clang-format on

}

// A reference to the task's one block, so that state lasts from call to call: did_it_change()
// leaves copied_line in it, and follow_lines() takes it out later.
order_block& current_order() { return own_block<order_block>(M_BQ); }

// C linkage and default visibility keep the name plain and exported, so that it can be looked up
// in the library.
extern "C" [[gnu::visibility("default")]] const module_table* module_exports() {
  // Static, because the caller keeps a pointer beyond the return; the arrays it points to last as
  // long.
  static const module_table table{"_grbq", exports, std::size(exports), all_labels.data(), std::size(all_labels)};
  return &table;
}

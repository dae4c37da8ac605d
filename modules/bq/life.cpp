// What kind of document a purchase order is, how its screen starts, and what it and other modules call.
#include "bookkit/bookkit.h"
#include "bq.h"
#include "customhooks/customhooks.h"
#include "exports.h"
#include "modules/buying/bills.h"
#include "modules/buying/labels.h"
#include "modules/document/bound.h"
#include "pick_list.h"
#include "rightskit/rightskit.h"

namespace {

// clang-format off
using s = purchase_fields;
// Pairs each prompt label with the member of purchase_fields it fills. The table is read twice: at
// compile time for the exported label list, and in started, where find_fields looks up the prompts
// on the screen. A label added here reaches both.
constexpr known_label<purchase_fields> of_purchases[] = {
    {"BQ",  &s::number},
    {"TA",  &s::header_account, !optional, account_values},

    {"UC",  &s::price},
    {"XC",  &s::amount},
};
using f = bq_fields;
// The same pairing for the prompts that bq_block adds. The ship date and the receipts left are
// marked optional, the other three are not.
constexpr known_label<bq_fields> own[] = {
    {"ND",  &f::still_open},
    {"GT",  &f::total},
    {"FL",  &f::flags},
    {"SD",  &f::ship_date,      optional},
    {"NC",  &f::receipts_left,  optional},
};
// Joined at compile time and kept for the life of the module, because module_exports hands out a
// pointer into it.
constexpr auto all_labels = labels_of(purchase_labels, of_purchases, own);

// The description -------------------------------------------------------------------------------------------

constexpr document_screen screens[] = {
    {"BQ", 0, area::purchase_orders, area::purchases, right_to::purchase_orders, right_to::purchase_orders, "Purchase Order", {{"bq"}}},
};

using text = bq::text;
using value = bq::value;
using fixed = bq::fixed;
using by = found_by;
// Both count what stands behind a first value. The item of a line is followed by three marks, its
// serial, lot and location, the same four values that .lines of the descriptor names. Of a
// composite account the first part is the account itself, so one less than its parts is behind it.
constexpr int parts = composite_account::parts - 1, marks_behind = 3;

// Ties each prompt to the place in the record that keeps it. Rows without a label belong to the
// record alone and have no prompt. There is no row for the amounts (XC) or the total (GT):
// show_order makes them again from cost, quantity and the amounts that store_amounts kept. Rows
// marked not_copied hold what belongs to one order only, such as its receipts or its ship date.
constexpr document_field fields[] = {
    {"BQ",  text::number,        by::text},
    {.label = "@TYH", .text = text::head_typed,  .not_copied = true},
    {.label = "@TYL", .text = text::lines_typed, .not_copied = true},
    {.label = "@AM",  .text = text::agreed_totals, .not_copied = true},
    {"QO",  text::ordered,       by::quantity},
    {"ND",  text::open,          by::quantity},
    {"DS",  text::description,   by::each_text},
    {"UC",  text::unit_cost,     by::price},
    {"CO",  text::comments,      by::text},
    {"OB",  text::ordered_by,    by::text},
    {"TR",  text::terms,         by::text},
    {"SV",  text::ship_via,      by::text},
    {"OO",  text::one_time_name, by::text},
    {"CC",  text::untracked,     by::text},
    {"FR",  text::interval},
    {"#0",  text::column_0},  {"#1", text::column_1},  {"#2", text::column_2},  {"#3", text::column_3},
    {"#4",  text::column_4},  {"#5", text::column_5},  {"#6", text::column_6},  {"#7", text::column_7},
    {"#8",  text::column_8},  {"#9", text::column_9},
    {.label = "NC", .text = text::receipts_left, .not_copied = true},
    {.label = "LN", .text = text::line_id,       .not_copied = true},
    {.label = "XS", .text = text::excess,        .not_copied = true},
    {.text = text::last_line_id},  {.text = text::closed_by_hand},  {.text = text::sent_version},

    {.label = "NM", .search = by::name, .links = value::vendor},
    {.label = "ST", .search = by::name, .links = value::ship_to},
    {.label = "DT", .search = by::date, .day = fixed::date},
    {.label = "SD", .search = by::date, .not_copied = true, .day = fixed::ship_date},
    {.label = "CD", .search = by::date, .day = fixed::cancel_date},
    {.label = "LI", .search = by::date, .not_copied = true, .day = fixed::last_receipt},
    {.day = fixed::sent},
    {"IN",  0, by::item,    value::item, value::serial, marks_behind},
    {.label = "AC", .search = by::account, .source = value::line_account, .behind = parts, .jobs = value::line_job},
    {"TA",  0, by::account, value::account,      1, parts},
    {.label = "FL", .search = by::flags, .not_copied = true},
};
// Stops the build when the table outgrows what a document may have.
static_assert(std::size(fields) <= most_document_fields);

constexpr document_print prints[] = {{'3', "prt173", "BQ"}};

using namespace pick_format;
// order_row returns its cells in just this order, so a column that is added or moved here has to
// be added or moved there as well.
constexpr document_column columns[] = {
    {"Date",        60,  visible | centred | date},
    {"No.",         90,  visible | left},
    {"Name",        140, visible | left},
    {"Description", 190, visible | left},
    {"Amount",      90,  visible | on_point | number | money},
};
// clang-format on

void started(document_block& b) {
  bq_block& m = order_of(b);
  // Both sets of prompts are found before start_purchase is called with the block, as start_bill
  // does for invoices.
  find_fields(m.at, of_purchases);
  find_fields(m.own, own);
  start_purchase(m);
}

// A new order proposes today as its ship date.
void blanked(document_block& b) {
  bq_block& m = order_of(b);
  forget_vendor(m);
  m.own.ship_date.put(m.today_text);
}

// Nothing of the copy has come yet.
void copied(document_block& b) {
  const bq_block& m = order_of(b);
  // A copy has received nothing, so the whole quantity ordered is open again. If the original
  // ordered 10 and 4 are still open, the copy shows 10 in both columns. The ship date isn't copied
  // with the fields, which is why it is put here.
  column(0, m.at.ordered).put_into(0, m.own.still_open);
  put_days_of_copy(m.at.date, m.own.ship_date);
}

// The shared document code knows purchase orders through this table alone: where they are kept,
// which prompts number and date them, and which functions to call. Designated initializers have to
// follow the order in which the members are declared, so a new entry can't simply go at the end.
constexpr document purchase_order{
    .code = "BQ",
    .version = "14.2(D)",
    .screens = screens,
    .table = T_BQ,
    .series_key = "bq",
    .number = "BQ",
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
              {"QO", "IN", "DS", "UC"},
              {value::item, value::serial, value::lot, value::location}},
    .started = started,
    .blanked = blanked,
    .show = show_order,
    .check = check_order,
    .row = order_row,
    .totals = add_up,
    .copied = copied,
    .linked =
        [](const document_block& b) {
          // Reads the same value, line_job, by which store_order and unpost_order enter the order
          // on its jobs and take it off.
          return listing_jobs(order_of(b), b.working_record, bq::value::line_job);
        },
    .f10_leads_on = true,
    .unpost = unpost_order,
    .store = store_order,
};

// Exports ---------------------------------------------------------------------------------------------------

using on_order = document_exports<order>;

// One firm stores its orders itself.
template <bool (*file)(document_block&)>
int file_order() {
  // Serves two exports, which differ only in the function given as the template argument. Without
  // a screen there is nothing to file. Where the firm's own hook is installed it runs instead of
  // that function, and only after check_filing has accepted the order. The result is 0 in every
  // case, so the caller can't learn from it whether the order was filed.
  bq_block& m = order();
  if (!m.screen) return 0;
  if (!is_firm("CARVOSTA") || !has_hook("bldbq_carvosta"))
    file(m);
  else if (check_filing(m))
    run_hook("bldbq_carvosta");
  return 0;
}

// Binds the block of this task to the descriptor above.
int ini() { return open_document(order(), purchase_order); }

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
    {10, "file", file_order<file_document>},
    {11, "order", on_order::call<number_entered>},
    {12, "date", on_order::call<date_entered>},
    {13, "name", [] { return vendor_field(order()); }},
    {14, "inventory", item_field},
    {15, "account", [] { return put_usual_account(order()) ? 0 : purchase_account_field(order()); }},
    {16, "terms", [] { return purchase_terms_field(order()); }},
    {17, "quantity", quantity_field},
    {18, "savefile", file_order<save_key>},
    {19, "did_it_change", on_order::call<cell_edited>},
    {20, "bq_mmd", on_order::call<hand_over_next>},
    {21, "update_bq_no", on_order::call<refresh_number>},
    {22, "total", on_order::call<add_up>},
};
// clang-format on

}

// Most exports take no arguments, so this is how they reach the state of the order on the screen.
bq_block& order() { return own_block<bq_block>(M_BQ); }

// C linkage keeps the name unmangled and the default visibility keeps it exported, so that it can
// be looked up by name. The table is static, and the pointer stays good after the return.
extern "C" [[gnu::visibility("default")]] const module_table* module_exports() {
  static const module_table table{"bq", exports, std::size(exports), all_labels.data(),
                                  std::size(all_labels)};
  return &table;
}

// What kind of document a seed purchase is, how its screen starts, and what it and other modules call.
#include "exports.h"

#include <utility>
#include "grkit/units.h"
#include "grvb.h"
#include "modules/buying/labels.h"
#include "modules/document/bound.h"
#include "modules/seed_sales/seed_units.h"
#include "modules/selling/selling.h"
#include "pick_list.h"
#include "printers/printers.h"
#include "rightskit/rightskit.h"
#include "seedstock/lot_entries.h"
#include "tables/defaults.h"

namespace {

// clang-format off
using s = purchase_fields;
// Each row ties a prompt's label to the member that holds its field, and `find_fields` fills
// `m.at` from it. `!optional` is spelled out only where another argument follows it.
constexpr known_label<purchase_fields> of_purchases[] = {
    {"VB",  &s::number},
    {"DD",  &s::due_date},
    {"BD",  &s::terms_begin,      optional},
    {"PR",  &s::freight_terms,    optional},
    {"TN",  &s::header_account,   !optional, account_values},
    {"UP",  &s::price},
    {"AM",  &s::amount},
};
using l = seed_line_fields;
// These rows fill `m.seed`, the part that the line code shares with other seed documents.
constexpr known_label<seed_line_fields> of_lines[] = {
    {"QR",  &l::second},
    {"UM",  &l::unit},
    {"HP",  &l::package},
    {"LOC", &l::location},
    {"PL",  &l::is_pls},
    {"PS",  &l::pls_share},
};
using f = bill_line_fields;
// Each member of `bill_line_fields` has its row here. A new member without one would not be found
// by `find_fields`, and the code that uses it would work on a field that was never set.
constexpr known_label<bill_line_fields> own[] = {
    {"RD",  &f::received_on},
    {"SM",  &f::buyer,            optional},
    {"TO",  &f::tax_total,        optional},
    {"BQ",  &f::order},
    {"PN",  &f::order_line},
    {"LC",  &f::classes},
    {"QU",  &f::seed_class,       optional},
    {"NV",  &f::invoice,          optional},
    {"SC",  &f::variance},
    {"SCT", &f::variance_sum},
    {"VG",  &f::variance_account, !optional, account_values},
    {"RA",  &f::tax_rate,         optional},
    {"TX",  &f::tax,              optional},
    {"SHR", &f::shared,           optional},
};
// The tables are joined while compiling, and `module_exports` hands out the result. A row added to
// one of them is therefore known outside the module without another list to keep.
constexpr auto all_labels = labels_of(purchase_labels, bill_labels, of_purchases, of_lines, own);

constexpr document_screen screens[] = {
    {"VB", 0, area::purchases, area::purchases, right_to::purchase_invoices, right_to::purchase_invoices,
     "Purchase Invoice", {{"vb"}}, area::seed},
};

using text = seed_purchase::text;
using value = seed_purchase::value;
using fixed = seed_purchase::fixed;
using by = found_by;
constexpr int parts = composite_account::parts - 1;

// These rows tell where the values behind a label are kept in the record and how they are
// searched. Rows marked `not_copied` belong to one purchase alone, such as its order, its checks,
// its due date and what was paid: a copy starts without them. Rows without a label only name
// links.
constexpr document_field fields[] = {
    {"VB",  text::number,        by::text},
    {.label = "@TYH", .text = text::head_typed,  .not_copied = true},
    {.label = "@TYL", .text = text::lines_typed, .not_copied = true},
    {"QO",  text::ordered,       by::quantity},
    {"QR",  text::received,      by::quantity},
    {"DS",  text::description,   by::each_text},
    {"UP",  text::unit_price,    by::price},
    {"UM",  text::unit,          by::text},
    {"OB",  text::ordered_by,    by::text},
    {"TR",  text::terms,         by::text},
    {"SV",  text::ship_via,      by::text},
    {"PR",  text::pr,            by::text},
    {"WA",  text::warehouse,     by::text},
    {"CO",  text::comments,      by::text},
    {"QU",  text::qu,            by::text},
    {"LC",  text::line_classes,  by::text},
    {"TX",  text::line_tax},     {"SHR", text::shared},
    {"PL",  text::is_pls},       {"PS", text::pls_share},    {"RA", text::line_tax_rate},
    {"#0",  text::column_0},     {"#1", text::column_1},     {"#2", text::column_2},     {"#3", text::column_3},
    {"#4",  text::column_4},     {"#5", text::column_5},     {"#6", text::column_6},     {"#7", text::column_7},
    {"#8",  text::column_8},     {"#9", text::column_9},
    {.label = "PN", .text = text::order_line,    .not_copied = true},
    {.label = "AB", .text = text::authorised_by, .not_copied = true},

    {.label = "ST", .search = by::name, .links = value::ship_to},
    {.label = "SM", .search = by::name, .links = value::buyer},
    {.label = "BQ", .search = by::document, .source = value::order, .second = T_BQ, .not_copied = true, .links = value::order},
    {.label = "PB", .search = by::document, .source = value::checks, .second = T_CD, .not_copied = true, .links = value::checks},
    {.label = "NV", .search = by::document, .source = value::invoices, .second = T_SEED_INVOICE, .not_copied = true, .links = value::invoices},
    {.links = value::memos}, {.links = value::nvn},
    {.label = "DD", .search = by::date, .not_copied = true, .day = fixed::due_date},
    {.label = "RD", .search = by::date, .not_copied = true, .day = fixed::received_on},
    {.label = "BD", .search = by::date, .not_copied = true, .day = fixed::bd},

    // Kept in another form (storing.cpp, showing.cpp)
    {.label = "VI", .search = by::each_text, .source = text::vendors_number, .not_copied = true},
    {"DT",  0, by::journal_date},
    {"NM",  0, by::journal_name},
    {"IN",  0, by::item,           value::variety, value::lot, 1},
    {"HP",  0, by::function},
    {"LOC", 0, by::function},
    {"AM",  0, by::posted_amount,  text::line_posting},
    {"FA",  0, by::posted_amount,  text::freight_posting},
    {"WG",  0, by::posted_credit,  text::account_posting},
    {"AC",  0, by::posted_account, text::line_posting,     0, parts},
    {"FC",  0, by::posted_account, text::freight_posting,  0, parts},
    {"TN",  0, by::posted_account, text::account_posting,  0, parts},
    {"VG",  0, by::posted_account, text::variance_posting, 0, parts},
    {.label = "PD", .search = by::fixed_amount, .source = fixed::paid.field, .not_copied = true},
    {.label = "FL", .search = by::flags, .not_copied = true},
    {.label = "AP", .not_copied = true},
};
// A row too many stops the compiler here, instead of running past the limit at work.
static_assert(std::size(fields) <= most_document_fields);

using namespace pick_format;
constexpr document_column columns[] = {
    {"Date",        60,  visible | centred | date},
    {"Invoice",     90,  visible | left},
    {"Name",        200, visible | left},
    {"Description", 200, visible | left},
    {"",            40,  visible | left},
    {"Amount",      90,  visible | on_point | number | money},
};
// clang-format on

// The screen ------------------------------------------------------------------------------------------------

void read_tax(bill_block& m) {
  // Either setting is enough. With neither, the rates aren't read at all, and that does no harm:
  // `renew_tax` returns at once and `add_up_bill` counts the tax as 0.
  m.has_tax = setting_is_on("VAT", -1) || setting_is_on("GST", -1);
  // The order of the three addresses decides which rate lands where. `usual_tax_rate` takes the
  // second for goods of class NSD, the third for a line without goods and the first for the rest,
  // unless the variety has a rate of its own.
  if (m.has_tax) read_tax_rates({&m.seed_tax, &m.other_tax, &m.service_tax});
}

// The fields are found first, because what follows works on them: `listen_for`, for one, needs
// `m.at.item`. The company's settings are read here and kept in the block, so blanking a purchase
// doesn't read the accounts again.
void started(document_block& b) {
  bill_block& m = bill_of(b);
  find_fields(m.at, of_purchases);
  find_fields(m.seed, of_lines);
  find_fields(m.own, own);
  start_bill(m);
  start_seed_lines(m);
  m.only_vendors = !setting_is_on("ALLOWCASHPURCHASE", -1);
  m.freight_account = company_account(m, defaults::accounts::freight);
  m.tax_account = company_account(m, defaults::accounts::sales_tax);
  m.variance_account = variance_account(m.database);
  // Only whether there is such an account is kept. Without it `renew_variance` compares no price
  // with a standard cost. With it, a price of 1.20 against a cost of 1.00 gives 0.20 per unit, and
  // 10.00 for 50 units.
  m.has_standard_costs = standard_cost_account(m.database).account;
  read_tax(m);
  // Just the first character of the suffix counts. `item_field` asks for the same one to tell a
  // scanned lot from a typed variety, so the two must stay alike.
  listen_for(*task_printer_block().pos.barcode_suffix, {&m.at.item, 1});
}

// The block outlives the purchase on the screen. Whatever it remembers of the last one has to be
// reset here, or the next would start with orders noted that it never took.
void blanked(document_block& b) {
  bill_block& m = bill_of(b);
  forget_vendor(m);
  m.orders_noted = {};
  m.brought_by = 0;
  m.seed_typed_over = {};
  m.paid_settled = m.in_stored_currency = false;
  m.control_total = 0;
  renew_due_date(m);
  m.at.ship_via.put(company_text(m, defaults::settings::ship_via));
  m.bill.freight_account.put_account(m.freight_account);
}

// What was paid and authorised is the original's, and so are the orders that it has received.
void copied(document_block& b) {
  // The lines come along with variances from the original's day. They are worked out anew, since
  // the cost of a lot and the currency's rate may be others by now. `paid_settled` is reset before
  // the totals, which settle the paid sum too.
  bill_block& m = bill_of(b);
  m.paid_settled = false;
  renew_due_date(m);
  renew_variances(m);
  calculate_totals(m);
}

// The common document code runs a purchase through these entries. They get a plain
// `document_block`, which `bill_of` casts to a `bill_block` without a check, so this description
// may be opened only with a block of that type, as `ini` does.
constexpr document seed_purchase_document{
    .code = "VB",
    .version = "14.2(D)",
    .screens = screens,
    .table = T_VB,
    .series_key = "vb",
    .number = "VB",
    .date = "DT",
    .flag_letters = "FL",
    .fields = fields,
    .first_own_column = text::column_0,
    .flags = fixed::flags,
    .more_flags = fixed::more_flags,
    .memorized = value::memorized,
    .journal = true,
    .is_paid = is_paid_bill,
    .in_background = true,
    .refile_right = may::refile,
    .delete_right = may::remove_document,
    .columns = columns,
    .lines = {.whose = "Invoice",
              .item = "IN",
              .columns = {"QO", "QR", "IN", "DS", "UP", "AM"},
              .goods = {value::variety, value::lot},
              .most = 1000,
              .marks = T_LOT},
    .started = started,
    .blanked = blanked,
    .show = show_bill,
    .check = check_bill,
    .row = bill_row,
    .refuses = refuses_bill,
    .compare = compare_packing,
    .totals = add_up_bill,
    .copied = copied,
    .day_changed = [](document_block& b) { renew_due_date(bill_of(b)); },
    .may_undo = may_undo_bill,
    .shown = show_in_its_currency,
    .linked = linked_documents,
    .prepare = ask_about_bill,
    .unpost = unpost_bill,
    .store = store_bill,
};

using on_bill = document_exports<current_bill>;

// An amount that has a twin in the company's currency.
int StoreCurrency() {
  // The field and line are those that the task stands on, so this belongs to a prompt that holds
  // an amount. Without a screen nothing is noted.
  bill_block& m = current_bill();
  const PWS* task = current_pws();
  if (m.screen && document_edited(m)) keep_twin(m, field{task->curprompt}, task->curline);
  return 0;
}

// A line that is deleted takes its commission tax along, and leaves its freight to the others.
int did_it_change() {
  bill_block& m = current_bill();
  if (!m.screen || !bill_edited(m)) return 0;
  if (is_in_lines(m)) forget_typed_lines(m);
  // Both calls go by the line's number, so they have to run while the line still stands in its
  // place.
  if (deletes_line(m)) {
    drop_shares(m, current_pws()->curline);
    drop_commission(m, current_pws()->curline);
  }
  // The copy isn't dealt with yet, only its origin is noted. `total` does the rest once the new
  // line is there.
  if (current_pws()->reqevent == field_event::copy_line && is_in_lines(m))
    m.copied_line = current_pws()->curline;
  return 0;
}

int total() {
  bill_block& m = current_bill();
  // The number is taken and set to 0 in one step, so a later call for the totals doesn't treat the
  // same copy twice. Lines count from 1, which leaves 0 for none.
  if (const int line = std::exchange(m.copied_line, 0); line && m.screen) {
    if (is_share(m, line)) m.own.shared.put("", line + 1);
    copy_commission(m, line);
    renew_shares(m);
  }
  // `calculate_totals` would settle the paid sum as well; here only the sums are added up.
  if (m.screen) add_up_bill(m);
  return 0;
}

int ini() { return open_document(current_bill(), seed_purchase_document); }

// clang-format off
constexpr module_export exports[] = {
    {1,  "ini", ini},
    {2,  "next", on_bill::call<browse_documents, browse::next>},
    {3,  "previous", on_bill::call<browse_documents, browse::previous>},
    {4,  "group", on_bill::call<browse_documents, browse::list>},
    {5,  "setkey", on_bill::call<set_key>},
    {6,  "clear", on_bill::call<clear_document>},
    {7,  "view", on_bill::view},
    {8,  "delet", on_bill::call<void_or_delete>},
    {9,  "quit", on_bill::quit},
    {10, "file", on_bill::call<file_document>},
    {11, "savefile", on_bill::call<save_key>},
    {12, "did_it_change", did_it_change},
    {13, "invoice", [] { return bill_number_field(current_bill()); }},
    {14, "vendorinvoice", [] { return vendors_number_field(current_bill()); }},
    {15, "vb_mmd", on_bill::call<hand_over_next>},
    {16, "flag", flag_field},
    {17, "ToggleCheckMark", [] { return authorisation_field(current_bill()); }},
    {18, "checksum", [] { return control_total_field(current_bill()); }},
    {19, "superedit_tj", on_bill::call<show_journal>},
    {20, "say_void", on_bill::call<repaint_void_stamp>},
    {21, "date", date_field},
    {22, "name", name_field},
    {23, "ship_to_name", name_field},
    {24, "account", account_field},
    {25, "terms", terms_field},
    {26, "quantity", quantity_field},
    {27, "inventory", item_field},
    {28, "unit_of_measure", unit_field},
    {29, "pls", pls_field},
    {30, "GetWeight", weigh},
    {31, "nv", invoice_field},
    {32, "show_inv", show_stock},
    {33, "order", order_field},
    {34, "update_vb_no", on_bill::call<refresh_number>},
    {35, "total", total},
    {36, "StoreCurrency", StoreCurrency},
    {37, "QuikAdd", [] { return 0; }},
    {38, "look_after_filing", on_bill::call<look_after_filing>},
    {40, "FixSeedCost", FixSeedCost},
    {41, "lot", cost_lot_field},
    {42, "correct_line", correct_line_cost},
    {43, "correct_lot", correct_lot_cost},
    {44, "open_lot_costs", open_lot_costs},
    {45, "correct_what_followed", correct_what_followed},
    {46, "currency", currency_field},
    {47, "location", place_field},
};
// clang-format on

}

// The exported functions take no arguments, so this is how they reach their purchase. Each task
// has its own block, and nothing typed at one station shows up in another's.
bill_block& current_bill() { return own_block<bill_block>(M_GRVB); }

// C linkage keeps the name plain and the visibility exports it, so that a loader can look it up by
// name.
extern "C" [[gnu::visibility("default")]] const module_table* module_exports() {
  // The table is static because its address is handed out and must hold after the return. The
  // arrays that it points to last as long as the module does.
  static const module_table table{"_grvb", exports, std::size(exports), all_labels.data(),
                                  std::size(all_labels)};
  return &table;
}

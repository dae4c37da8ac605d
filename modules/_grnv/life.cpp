// What kind of document a seed invoice is, how its screens start, and what they and other modules call.
#include "exports.h"
#include "key_codes.h"

#include "bookkit/company.h"
#include "dataset/dataset.h"
#include "grnv.h"
#include "modules/document/bound.h"
#include "modules/seed_sales/credited_lines.h"
#include "modules/seed_sales/labels.h"
#include "modules/seed_sales/seed_units.h"
#include "modules/seed_sales/typed_head.h"
#include "modules/selling/credits.h"
#include "modules/selling/selling.h"
#include "pick_list.h"
#include "printers/printers.h"
#include "rightskit/rightskit.h"
#include "tables/defaults.h"

namespace {

// clang-format off
using s = seed_sale_fields;
constexpr known_label<seed_sale_fields> of_sales[] = {
    {"NV",  &s::number},
    {"DT",  &s::date},
    {"ST",  &s::ship_to,            optional},
    {"PR",  &s::customers_order,    optional},
    {"TN",  &s::receivable_account, !optional, account_values},
    {"SD",  &s::ship_date,          optional},
    {"XR",  &s::tax_rate},
    {"TM",  &s::tax},

    {"QO",  &s::ordered},
    {"QS",  &s::shipped},
    {"PK",  &s::package},
    {"TA",  &s::taxable},
    {"DS",  &s::discount,           optional},
    {"DSX", &s::told_discount,      optional},
    {"TOL", &s::credited_lines,     optional},
    {"PL",  &s::is_pls,             optional},
    {"PS",  &s::pls_share,          optional},
    {"SC",  &s::seed_count,         optional},
    {"TR",  &s::treatment,          optional},
    {"CT",  &s::coating,            optional},
    {"TRA", &s::trait,              optional},
    {"LC",  &s::line_codes,         optional},
    {"+-",  &s::combined,           optional},
    {"GR",  &s::group,              optional},
    {"UC",  &s::unit_cost},
    {"TO",  &s::credited,           optional},
    {"KO",  &s::source,             optional},
    {"PN",  &s::source_line,        optional},
};
using o = invoice_fields;
constexpr known_label<invoice_fields> own[] = {
    {"FL",  &o::flags},
    {"OO",  &o::one_time_name,      optional},
    {"OD",  &o::order_date,         optional},
    {"DD",  &o::delivery_date,      optional},
    {"DU",  &o::due_date,           optional},
    {"PRO", &o::sheet,              optional},
    {"BR",  &o::broker,             optional},
    {"GC",  &o::contract,           optional},
    {"VB",  &o::purchases,          optional},
    {"DP",  &o::centres,            optional, account_values - 1},
    {"SID", &o::station,            optional},
    {"FO",  &o::free_on_board,      optional},
    {"CR",  &o::receipts,           optional},
    {"PA",  &o::receipt_amounts,    optional},
    {"CU",  &o::customers_block,    optional},
    {"US",  &o::own_block,          optional},

    {"WV",  &o::line_number,        optional},
    {"HC",  &o::cost_account,       !optional, account_values},
    {"HI",  &o::stock_account,      !optional, account_values},
    {"BQ",  &o::purchase_order,     optional},
    {"TFP", &o::fee,                optional},
    {"TFX", &o::exact_fee,          optional},
    {"TFG", &o::fee_income,         optional, account_values},
    {"TFE", &o::fee_expense,        optional, account_values},
    {"TRP", &o::treatment_fee,      optional},
    {"CTP", &o::coating_fee,        optional},
    {"PT",  &o::pallet_tags,        optional},
    {"P1",  &o::tag,                optional},
    {"P2",  &o::tag_number,         optional},
    {"P3",  &o::tag_heading,        optional},

    {"SU",  &o::subtotal,           optional},
    {"TG",  &o::tax_account,        !optional, account_values},
    {"CA",  &o::cash},
    {"WG",  &o::on_account},
    {"PD",  &o::paid},
    {"CC",  &o::cash_account,       !optional, account_values},

    {"DN",  &o::name_box,           optional},
    {"TEN", &o::tendered,           optional},
    {"BY",  &o::paid_by,            optional},
    {"AN",  &o::payment_result,     optional},
    {"BN",  &o::payment_reference,  optional},
    {"DUE", &o::change_due,         optional},
    {"ADD", &o::change,             optional},
    {"LAST", &o::last_sale,         optional},
    {"CCT", &o::card_type,          optional},
    {"CCN", &o::card_number,        optional},
    {"CNM", &o::card_holder,        optional},
    {"EX",  &o::card_expiry,        optional},
    {"CV",  &o::card_code,          optional},
    {"ZC",  &o::card_postal_code,   optional},
    {"AD",  &o::card_address,       optional},
    {"CTR", &o::card_reference,     optional},
    {"CB",  &o::cash_back,          optional},
};
constexpr auto all_labels = labels_of(seed_sale_labels, of_sales, own);

namespace shown_as {
constexpr int invoices = 0, till = 1, memos = 2;
}
constexpr document_series series[] = {{""}, {"nv"}};
constexpr document_screen screens[] = {
    {"NV",     shown_as::invoices, area::sales, area::sales, right_to::sales_invoices, right_to::sales_invoices,
     "Sales Invoice", {series[0], series[1]}, area::seed},
    {"POS",    shown_as::till,     area::sales, area::sales, right_to::sales_invoices, right_to::sales_invoices,
     "Sales Invoice", {series[0], series[1]}, area::seed},
    {"PVR_NV", shown_as::invoices, area::sales, area::sales, right_to::sales_invoices, right_to::sales_invoices,
     "Sales Invoice", {series[0], series[1]}, area::seed},
    {"ARMEMO", shown_as::memos,    area::sales, area::sales, right_to::sales_invoices, right_to::sales_invoices,
     "Credit Memo",   {series[0], series[1]}, area::seed},
};

using text = seed_invoice::text;
using value = seed_invoice::value;
using fixed = seed_invoice::fixed;
using by = found_by;
constexpr int parts = composite_account::parts - 1;

constexpr document_field fields[] = {
    {"NV",  text::number,          by::text},
    {"OO",  text::one_time_name,              by::text},
    {"SV",  text::ship_via,        by::text},
    {"OB",  text::ordered_by,      by::text},
    {"QO",  text::ordered,         by::quantity},
    {"QS",  text::shipped,         by::quantity},
    {"DE",  text::description,     by::each_text},
    {"UP",  text::unit_price,      by::price},
    {"UC",  text::unit_cost,       by::price},
    {"TA",  text::taxable,         by::text},
    {"PR",  text::customers_order, by::text},
    {"TE",  text::terms,           by::text},
    {"UM",  text::unit,            by::text},
    {"WA",  text::warehouse,       by::text},
    {"TR",  text::treatment,       by::text},
    {"LC",  text::line_codes,      by::text},
    {"ZO",  text::agreement,       by::text},
    {.label = "PT",  .text = text::pallet_tags,    .search = by::text, .not_copied = true},
    {"SID", text::station,         by::text},
    {"CO",  text::comments,        by::text},
    {"CT",  text::coating,         by::text},
    {"AC",  text::acres,           by::each_number},
    {"DS",  text::discount,        by::each_number},
    {"GE",  text::germination,     by::each_number},
    {"PU",  text::purity,          by::each_number},
    {"SC",  text::seed_count,      by::quantity},
    {"TD",  text::test_date,       by::function},
    {"FO",  text::fo,              by::text},
    {"PL",  text::is_pls},       {"PS",  text::pls_share},    {"WV",  text::line_number}, {"+-",  text::mix_mark},
    {"VR",  text::line_tax_rate}, {"VT", text::line_tax},     {"VX",  text::line_taxed},  {"TRA", text::trait},
    {"BQ",  text::bq},           {"DR",  text::dr},          {"PH",  text::ph},
    {"CN",  text::cn},           {"SN",  text::sn},           {"BI",  text::bi},          {"TK",  text::tk},
    {"SF",  text::sf},           {"SB",  text::sb},           {"RE",  text::re},          {"MK",  text::mk},
    {"VN",  text::vn},           {"DC",  text::dc},           {"PG",  text::pg},          {"CU",  text::cu},
    {"US",  text::us},           {"T2",  text::t2},           {"AG",  text::ag},          {"FB",  text::fb},
    {"SL",  text::sl},           {"FC",  text::fc},           {"NP",  text::np},          {"LN",  text::ln},
    {"LS",  text::ls},           {"BK",  text::bk},           {"SP",  text::sp},          {"QU",  text::qu},
    {"GR",  text::gr},           {"CK",  text::ck},           {"BNM", text::bnm},         {"HQ",  text::hq},
    {"HT",  text::ht},           {"PDF", text::pdf},          {"CH",  text::ch},          {"PRG", text::prg},
    {"PM",  text::pm},           {"UPX", text::exact_price},  {"DSX", text::told_discount}, {"TFP", text::trait_fee},
    {"QOX", text::before_emptied},
    {"#0",  text::column_0},     {"#1",  text::column_1},     {"#2",  text::column_2},    {"#3",  text::column_3},
    {"#4",  text::column_4},     {"#5",  text::column_5},     {"#6",  text::column_6},    {"#7",  text::column_7},
    {"#8",  text::column_8},     {"#9",  text::column_9},

    // How it was paid, and what it was shipped from, which a copy wasn't
    {.label = "TEN", .text = text::tendered,       .not_copied = true},
    {.label = "AN",  .text = text::payment_result,             .not_copied = true},
    {.label = "BY",  .text = text::paid_by,             .not_copied = true},
    {.label = "BN",  .text = text::payment_reference,             .not_copied = true},
    {.label = "CTR", .text = text::card_reference, .not_copied = true},
    {"CCN", text::card_number},  {"CCT", text::card_type},  {"CNM", text::card_holder},
    {"AD",  text::card_address}, {"ZC",  text::card_postal_code},
    {.label = "PN",  .text = text::order_line,     .not_copied = true},
    {.label = "@TYH", .text = text::head_typed,    .not_copied = true},
    {.label = "@TYL", .text = text::lines_typed,   .not_copied = true},
    {.label = "KO",  .search = by::document, .second = T_SEED_ORDER,    .not_copied = true, .links = value::order},
    {.label = "VB",  .search = by::document, .second = T_VB, .not_copied = true, .links = value::purchases},
    {.label = "CR",  .search = by::document, .second = T_CR,            .not_copied = true, .links = value::receipts},
    {.label = "PRO", .not_copied = true, .links = value::sheet},
    {.links = value::cleaned},
    {.label = "GC",  .not_copied = true, .links = value::gc},
    {.links = value::receipt},
    {.label = "TOL", .text = text::credited_lines, .not_copied = true},
    {.label = "TO",  .search = by::document, .source = value::credited, .second = T_SEED_INVOICE, .not_copied = true},

    {.label = "SA",  .search = by::name, .links = value::salesman},
    {.label = "ST",  .search = by::name, .links = value::ship_to},
    {.label = "BR",  .search = by::name, .links = value::broker},
    {.label = "EU",  .search = by::name, .links = value::end_user},
    {.label = "OD",  .search = by::date, .not_copied = true, .day = fixed::order_date},
    {.label = "SD",  .search = by::date, .not_copied = true, .day = fixed::ship_date},
    {.label = "DD",  .search = by::date, .not_copied = true, .day = fixed::dd},
    {.label = "DU",  .search = by::date, .not_copied = true, .day = fixed::du},

    // Kept in another form (storing.cpp, showing.cpp)
    {"PK",  0, by::function},
    {"DT",  0, by::journal_date},
    {"NA",  0, by::journal_name},
    {"IN",  0, by::item,           value::variety, value::lot, 1},
    {"AM",  0, by::posted_credit,  text::sales_posting},
    {"TM",  0, by::posted_credit,  text::tax_posting},
    {"CA",  0, by::posted_amount,  text::cash_posting},
    {"WG",  0, by::posted_amount,  text::account_posting},
    {"LG",  0, by::posted_account, text::sales_posting,   0, parts},
    {"HC",  0, by::posted_account, text::cost_posting,    0, parts},
    {"HI",  0, by::posted_account, text::stock_posting,   0, parts},
    {"TG",  0, by::posted_account, text::tax_posting,     0, parts},
    {"TN",  0, by::posted_account, text::account_posting, 0, parts},
    {"CC",  0, by::posted_account, text::cash_posting,    0, parts},
    {.label = "DP", .behind = parts - 1},
    {.label = "PD", .search = by::fixed_amount, .source = fixed::paid.field, .not_copied = true},
    {.label = "FL", .search = by::flags},
    {.label = "PA", .not_copied = true},
};
static_assert(std::size(fields) <= most_document_fields);

// One run prints them all: the invoice of a cash sale, the picking list, the address label.
std::string forms_after_filing(const document_block& b, const char* setting) {
  std::string forms;
  if (std::strchr(setting, '8') && invoice_of(b).at_till) forms += 'I';
  if (std::strchr(setting, '9')) forms += 'P';
  if (std::strchr(setting, 'A')) forms += 'A';
  return forms;
}
constexpr document_print prints[] = {
    {.program = "prt115", .number = "NV", .keys = {key::down, key::down}, .at_till = "pos_40", .letters = forms_after_filing}};

using namespace pick_format;
constexpr document_column columns[] = {
    {"Date",        60,  visible | centred | date},
    {"Invoice",     90,  visible | left},
    {"Name",        200, visible | left},
    {"Description", 200, visible | left},
    {"Amount",      90,  visible | on_point | number | money},
};
// clang-format on

// The screen ------------------------------------------------------------------------------------------------

void read_settings(invoice_block& m) {
  m.asks_supervisor_for_holds = setting_is_on("CUSTOMERHOLDPASSWORD", -1);
  m.allows_cash_sales = !get::setting_begins("ALLOWCASHSALES", 'N', -1);
  m.prices_follow = !get::setting_begins("CHANGE NV PRICE", 'N', -1);
  m.warns_of_stock = setting_is_on("NEG", -1);
  m.ships_nothing_from_orders = setting_is_on("ZEROSHIPPEDFROMKO", -1);
  m.shows_prepayments = setting_is_on("REPORT PREPAY", -1);
  m.receives_itself = setting_is_on("AUTORECEIVE", -1);
}

// Value added tax may have an account of its own.
composite_account account_of_tax(const invoice_block& m) {
  composite_account a = account_in_setting("VATGL");
  if (!a.account) a = account_in_setting("GSTGL");
  return a.account ? a : company_account(m, defaults::accounts::sales_tax);
}

void started(document_block& b) {
  invoice_block& m = invoice_of(b);
  find_fields(m.at, seed_sale_labels);
  find_fields(m.at, of_sales);
  find_fields(m.own, own);
  start_seed_sale(m);
  m.taken_at_typed_cost = taken_at_typed_cost;
  m.agreed_price = price_on_sheet;
  listen_for(m.scan_lead, {&m.at.customer, 1});
  m.only_memos = m.screen->mode == shown_as::memos;
  read_settings(m);
  m.line_tax_account = account_of_tax(m);
  m.cash_account = company_account(m, defaults::accounts::sales_cash);
  m.card_account = company_account(m, defaults::accounts::sales_cash_2);
  m.prepaid_account = company_account(m, defaults::accounts::receipts);
  m.cost_account = company_account(m, defaults::accounts::cost_of_sales);
  m.stock_account = company_account(m, defaults::accounts::inventory);
  m.purchases_account = company_account(m, defaults::accounts::purchases);
  pos_setup(current_pws());
  if (m.screen->mode == shown_as::till) start_till(m.own.paid_by);
}

void field_entered(document_block& b) {
  invoice_block& m = invoice_of(b);
  if (m.copied_line) m.own.pallet_tags.put("", m.copied_line + 1);  // each is on one pallet
  follow_copied_lines(b);
  keep_pallet_tags(b);
}

void blanked(document_block& b) {
  invoice_block& m = invoice_of(b);
  m.tags_of_line = 0;
  forget_customer(m);
  m.prior_paid = 0;
  m.agreed = {};
  m.tendered_total = 0;
  m.tendered_customer = 0;
  m.typed = {};
  forget_former_document(m);
  m.agreed_tax = {};
  m.taxed_otherwise.is_noted = false;
  m.orders_noted = {};
  m.order_of_currency = m.last_sheet = 0;
  m.tax_typed = m.in_stored_currency = m.rounds_each_discount = false;
  m.line_below_cost = 0;
  m.tax_rate = 0;
  m.at_till = m.opened_at_till = m.screen->mode == shown_as::till;
  m.tax_account = company_account(m, defaults::accounts::sales_tax);
  m.receivable_account = company_account(m, defaults::accounts::receivable);
  m.at.ship_via.put(company_text(m, defaults::settings::ship_via));
  take_terms(m, company_text(m, defaults::settings::sales_terms));
  m.own.tax_account.put_account(m.tax_account);
  m.own.cash_account.put_account(m.cash_account);
  m.at.receivable_account.put_account(m.receivable_account);
  take_tax(m, m.is_exempt);
  if (const mlDMA centre = get::global.default_centre)
    m.own.centres.put_linked(account_text({0, {centre}}), centre);
  m.own.station.put(get::global.station_code);
  if (is_firm("R&Z")) m.at.ship_date.put(m.at.date.text());
  if (m.at_till) blank_at_till(m);
}

// What was paid and shipped is the original's. One that doesn't count in the books has copies that don't
// either.
void copied(document_block& b) {
  invoice_block& m = invoice_of(b);
  const bool had_card_lines = drop_card_lines(m, m.at.description, m.at.amount);
  if (had_card_lines && !m.at_till) {
    clear_money(m, m.own.cash);
    take_terms(m, terms_without_card(m.at.terms.text(), usual_terms(m)));
  }
  char letters[64];
  m.own.flags.put(flags_to_text(typed_letters(m) & ~invoice_flag::of_original, letters));
  note_copied_head(m);
  m.agreed_tax = {};
  m.taxed_otherwise.is_noted = false;
  move_to_centres(posted_accounts(m), centres_in(m.own.centres), {});  // they follow the head's again
  m.prior_paid = 0;
  m.agreed = {};  // a sale of the till is paid anew
  m.tendered_total = 0;
  clear_money(m, m.own.paid);
  if (!(m.terms.flags & terms_flag::paid_at_once)) clear_money(m, m.own.cash);
  renew_due_day(m);
  add_up_invoice(m);
  follow_day(m);
  note_own_prices(m);
}

constexpr document seed_invoice_document{
    .code = "NV",
    .version = "14.2(D)",
    .screens = screens,
    .table = T_SEED_INVOICE,
    .series_key = "nv",
    .number = "NV",
    .date = "DT",
    .flag_letters = "FL",
    .fields = fields,
    .first_own_column = text::column_0,
    .flags = fixed::flags,
    .more_flags = fixed::more_flags,
    .memorized = value::memorized,
    .journal = true,
    .unposted = invoice_flag::not_posted,
    .is_paid = is_paid_sale,
    .follows_source =
        [](document_block& b) {
          return follow_corrected_sheet(b) ||
                 follow_rate_of_credited(b, credited_sale(invoice_of(b)).get(), seed_invoice::text::currency);
        },
    .in_background = true,
    .refile_right = may::refile,
    .delete_right = may::remove_document,
    .prints = prints,
    .columns = columns,
    .lines = {.whose = "Invoice",
              .item = "IN",
              .columns = {"QO", "QS", "IN", "DE", "UP", "AM"},
              .goods = {value::variety, value::lot},
              .marks = T_LOT},
    .started = started,
    .blanked = blanked,
    .show = show_invoice,
    .check = check_invoice,
    .row = invoice_row,
    .refuses = refuses_invoice,
    .shown_on = screen_of_invoice,
    .compare = compare_lines,
    .totals = add_up_invoice,
    .copied = copied,
    .may_undo = may_undo_invoice,
    .closing = [](document_block& b) { end_seed_sale(invoice_of(b)); },
    .shown = show_in_its_currency,
    .linked = linked_documents,
    .prepare = ask_about_invoice,
    .f10_leads_on = true,
    .unpost = unpost_invoice,
    .voided = post_refund,
    .store = store_invoice,
};

using on_invoice = document_exports<current_invoice>;

int ini() { return open_document(current_invoice(), seed_invoice_document); }

// For a firm's own buttons: to the page that the binding names, Nextpage(3).
int turn_page() {
  const PWS* task = current_pws();
  if (current_invoice().screen) screen_page(std::max<int>(task->call_argument, 1));
  return 0;
}

template <int (*function)(const till_sale&)>
int by_card() {
  return function(sale_at_till());
}
int tell_of_stray_cards() {
  tell_stray_cards(current_invoice(), current_invoice().opened_at_till);
  return 0;
}

// clang-format off
constexpr module_export exports[] = {
    {1,  "ini", ini},
    {2,  "next", on_invoice::call<browse_documents, browse::next>},
    {3,  "previous", on_invoice::call<browse_documents, browse::previous>},
    {4,  "group", on_invoice::call<browse_documents, browse::list>},
    {5,  "setkey", on_invoice::call<set_key>},
    {6,  "clear", on_invoice::call<clear_document>},
    {7,  "view", on_invoice::view},
    {8,  "delet", on_invoice::call<undo_invoice>},
    {9,  "quit", on_invoice::quit},
    {10, "file", on_invoice::call<file_document>},
    {11, "savefile", on_invoice::call<save_key>},
    {12, "did_it_change", on_invoice::call<cell_edited>},
    {13, "invoice", on_invoice::call<number_entered>},
    {14, "date", date_field},
    {15, "name", name_field},
    {16, "flag", flag_field},
    {17, "account", account_field},
    {18, "terms", terms_field},
    {19, "EnterEndUser", follow_end_user},
    {20, "CheckPrefix", start_cash_sale},
    {21, "fill_name_blocks", fill_name_blocks},
    {22, "GetPalletTags", edit_pallet_tags},
    {23, "PutPalletTags", leave_pallet_tags},
    {24, "superedit_tj", on_invoice::call<show_journal>},
    {25, "say_void", on_invoice::call<repaint_void_stamp>},
    {26, "update_nv_no", on_invoice::call<refresh_number>},
    {27, "nv_mmd", on_invoice::call<hand_over_next>},
    {28, "QuikAdd", [] { return 0; }},
    {29, "credit_invoice", credited_field},
    {31, "Nextpage", turn_page},
    {30, "look_after_filing", on_invoice::call<look_after_filing>},

    {40, "quantity", quantity_field},
    {41, "inventory", item_field},
    {42, "unit_of_measure", unit_field},
    {43, "sh_lot", show_lots},
    {44, "treatment", treatment_field},
    {45, "pls", pls_field},
    {46, "calc_screen", on_invoice::call<add_up_invoice>},
    {47, "order", order_field},
    {48, "process", sheet_field},
    {49, "vb", purchase_field},
    {50, "bq", contract_field},
    {51, "tendered", tendered_field},
    {52, "by", paid_by_field},
    {53, "SortLines", sort_lines},
    {54, "PDF", open_pdf},
    {55, "GetWeight", weigh},
    {56, "show_inv", show_stock},
    {57, "StoreCurrency", store_currency},
    {58, "finish_sale", finish_sale},
    {59, "OpenDrawer", open_drawer},
    {60, "credit_sale", by_card<credit_sale>},
    {61, "credit_return", by_card<credit_return>},
    {62, "credit_void", by_card<credit_void>},
    {63, "credit_adjust", by_card<credit_adjust>},
    {64, "credit_authorize", by_card<credit_authorize>},
    {65, "debit_sale", by_card<debit_sale>},
    {66, "cc_setup", by_card<cc_setup>},
    {67, "print", by_card<print_receipt>},
    {68, "tell_stray_cards", tell_of_stray_cards},
    {69, "note_moved_lines", on_invoice::call<note_moved_lines>},
    {71, "clear_sale", [] { return clear_sale(current_invoice(), current_invoice().own); }},
    {70, "follow_lines", on_invoice::call<field_entered>},
    {72, "currency", currency_field},
    {73, "location", place_field},
};
// clang-format on

}

invoice_block& current_invoice() { return own_block<invoice_block>(M_GRNV); }

extern "C" [[gnu::visibility("default")]] const module_table* module_exports() {
  static const module_table table{"_grnv", exports, std::size(exports), all_labels.data(),
                                  std::size(all_labels)};
  return &table;
}

// What kind of document a seed order is, and what screens and other modules call.
#include "exports.h"

#include "alerts/alerts.h"
#include "bookkit/company.h"
#include "dataset/dataset.h"
#include "dealers.h"
#include "firms.h"
#include "modules/document/bound.h"
#include "modules/document/finding.h"
#include "modules/seed_sales/labels.h"
#include "modules/seed_sales/seed_units.h"
#include "modules/seed_sales/typed_head.h"
#include "modules/selling/selling.h"
#include "pick_list.h"
#include "rightskit/rightskit.h"
#include "tables/defaults.h"
#include "tables/name.h"

namespace {

// clang-format off
using s = seed_sale_fields;
using o = order_fields;
// Ties each label to a member of seed_sale_fields, so that started can fill m.at from the table.
// The 1 on TR, CT and TRA goes with the amount beside each of them, which put_fees_under writes
// through behind(1).
constexpr known_label<seed_sale_fields> of_sales[] = {
    {"ON",  &s::number},
    {"OD",  &s::date},
    {"ST",  &s::ship_to},
    {"CP",  &s::customers_order},
    {"PC",  &s::price_code,       optional},
    {"AG",  &s::receivable_account, !optional, account_values},
    {"SD",  &s::ship_date},
    {"STX", &s::tax_rate,         optional},
    {"WG",  &s::tax},

    {"OQ",  &s::ordered},
    {"QO",  &s::shipped},
    {"PA",  &s::package},
    {"TX",  &s::taxable},
    {"DI",  &s::discount,         optional},
    {"PL",  &s::is_pls},
    {"PS",  &s::pls_share},
    {"SC",  &s::seed_count},
    {"IR",  &s::inert,            optional},
    {"OC",  &s::other_crop,       optional},
    {"WE",  &s::weed_seed,        optional},
    {"TR",  &s::treatment,        optional, 1},
    {"CT",  &s::coating,          optional, 1},
    {"RS",  &s::origin,           optional},
    {"BS",  &s::seed_size,        optional},
    {"LBN", &s::label_note,       optional},
    {"TRA", &s::trait,            optional, 1},
    {"LC",  &s::line_codes},
    {"UC",  &s::unit_cost,        optional},
    {"PRO", &s::extra,            optional},
    {"CS",  &s::source},
    {"LN",  &s::source_line},
};
constexpr known_label<order_fields> own_labels[] = {
    {"FL",  &o::status},
    {"YE",  &o::crop_year},
    {"QE",  &o::last_day,         optional},
    {"QP",  &o::phone,            optional},
    {"HEAD", &o::heading,         optional},
    {"P1",  &o::pound_price,      optional},
    {"WVL", &o::line_number},
    {"CC",  &o::contract,         optional},
    {"DS",  &o::ship_days},
};
constexpr auto all_labels = labels_of(seed_sale_labels, of_sales, own_labels);

constexpr int for_quotations = 1;
// The rows differ only in code, mode and title. Each lists two number series under ko, one of kind
// 2 that begins at Q1 and one without a kind; kind_of_series chooses, so a quotation made on the
// KO screen is numbered as a quotation, too.
constexpr document_screen screens[] = {
    {"KO", 0, area::sales, area::sales, right_to::sales_orders, right_to::sales_orders, "Sales Order/Contract",
     {{.module = "ko", .kind = 2, .begins = "Q1"}, {"ko"}}, area::seed},
    {"QUOTE", for_quotations, area::sales, area::sales, right_to::sales_orders, right_to::sales_orders, "Quotation",
     {{.module = "ko", .kind = 2, .begins = "Q1"}, {"ko"}}, area::seed},
};

using text = seed_order::text;
using value = seed_order::value;
using fixed = seed_order::fixed;
using by = found_by;

// Says for each label where its content lies in the stored order and how a search compares it.
// What is marked .not_copied stays behind when an order is copied, such as the invoices under NV,
// the receipts under CCR and the source line under LN. IN keeps two links, variety and lot, while
// the row for value::linked has no label at all.
constexpr document_field fields[] = {
    {"ON",  text::number,          by::text},
    {"CP",  text::customers_order, by::text},
    {"OB",  text::ordered_by,      by::text},
    {"SV",  text::ship_via,        by::text},
    {"TE",  text::terms,           by::text},
    {"WA",  text::warehouse,       by::text},
    {"FO",  text::fo,              by::text},
    {"YE",  text::crop_year,       by::function},
    {"OQ",  text::ordered,         by::quantity},
    {"QO",  text::open,            by::quantity},
    {"DE",  text::description,     by::each_text},
    {"UM",  text::unit,            by::text},
    {"UP",  text::unit_price,      by::price},
    {"TX",  text::taxable,         by::text},
    {"DS",  text::ship_date,       by::text},
    {"TR",  text::treatment,       by::text},
    {"ZO",  text::agreement,       by::text},
    {"LC",  text::line_codes,      by::text},
    {"QU",  text::qu,              by::text},
    {"CO",  text::comments,        by::text},
    {"FT",  text::ft,              by::text},
    {"BI",  text::label_number,    by::text},
    {"BQ",  text::bq,              by::text},
    {"PT",  text::pallet_tags,     by::text},
    {"AC",  text::acres,           by::each_number},
    {"GE",  text::ge,              by::each_number},
    {"PU",  text::pu,              by::each_number},
    {"SC",  text::seed_count, by::text}, {"TD", text::td, by::text}, {"PL", text::is_pls},         {"PH",  text::ph},
    {"IP",  text::ip},         {"OS",  text::os},
    {"LA",  text::la},         {"CM",  text::cm},         {"RA",  text::ra},          {"BL",  text::bl},
    {"LT",  text::lt},         {"CN",  text::cn},         {"SN",  text::sn},          {"SF",  text::sf},
    {"QE",  text::last_day},
    {"CT",  text::coating},    {"PS",  text::pls_share},  {"PN",  text::pn},          {"WVL", text::line_number},
    {"IR",  text::ir},         {"OC",  text::oc},         {"WE",  text::we},          {"DI",  text::di},
    {"TY",  text::ty},         {"BN",  text::bn},         {"UC",  text::unit_cost},   {"VR",  text::vr},
    {"VT",  text::vt},         {"VX",  text::vx},         {"RS",  text::rs},          {"BS",  text::bs},
    {"PRO", text::pro},        {"PDF", text::pdf},        {"TRA", text::trait},       {"HQ",  text::hq},
    {"HT",  text::ht},         {"VN",  text::vn},         {"CH",  text::ch},          {"PRG", text::prg},
    {"PLN", text::pln},        {"VB",  text::vb},         {"CL",  text::cl},          {"LBN", text::lbn},
    {"PC",  text::pc},         {"QP",  text::qp},         {"UPX", text::exact_price}, {"QOX", text::before_emptied},
    {"#0",  text::column_0},  {"#1", text::column_1},  {"#2", text::column_2},  {"#3", text::column_3},
    {"#4",  text::column_4},  {"#5", text::column_5},  {"#6", text::column_6},  {"#7", text::column_7},
    {"#8",  text::column_8},  {"#9", text::column_9},
    {.label = "LN", .text = text::source_line, .not_copied = true},
    {.label = "@TYH", .text = text::head_typed, .not_copied = true},
    {.label = "@TYL", .text = text::lines_typed, .not_copied = true},

    {.label = "OD",  .search = by::date, .day = fixed::date},
    {.label = "SD",  .search = by::date, .not_copied = true, .day = fixed::ship_date_first},
    {.label = "DD",  .search = by::date, .not_copied = true, .day = fixed::dd},
    {.label = "DDT", .day = fixed::ddt},
    {.label = "FL",  .search = by::flags},
    {.label = "NA",  .search = by::name, .links = value::customer},
    {.label = "ST",  .search = by::name, .links = value::ship_to},
    {.label = "SA",  .search = by::name, .links = value::salesman},
    {.label = "EU",  .search = by::name, .links = value::end_user},
    {.label = "CS",  .search = by::document, .second = T_SEED_ORDER, .not_copied = true, .links = value::source},
    {.label = "CC",  .search = by::document, .second = T_SALES_CONTRACT, .links = value::sales_contracts},
    {.label = "NV",  .search = by::document, .second = T_SEED_INVOICE, .not_copied = true, .links = value::followers},
    {.label = "CCR", .not_copied = true, .links = value::receipts},
    {.label = "BR",  .search = by::name, .links = value::broker},
    {.label = "SH",  .links = value::sh},       {.label = "FB", .links = value::fb},
    {.label = "PR",  .links = value::pr},
    {.label = "OP",  .not_copied = true, .links = value::op},
    {.links = value::linked},
    {"IN",  0, by::item, value::variety, value::lot, 1},
    {"PA",  0, by::function},
    {.label = "AG", .behind = composite_account::parts - 1},
    {.label = "LG", .behind = composite_account::parts - 1},
};

using namespace pick_format;
// row returns its four texts in this order, so a column added, dropped or moved here needs the
// same change there.
constexpr document_column columns[] = {
    {"Date",        60,  visible | centred | date},
    {"Order No.",   90,  visible | left},
    {"Name",        200, visible | left},
    {"Description", 320, visible | left},
};
// clang-format on

void started(document_block& b) {
  order_block& m = order_of(b);
  find_fields(m.at, seed_sale_labels);
  find_fields(m.at, of_sales);
  find_fields(m.own, own_labels);
  start_seed_sale(m);
  m.agreed_price = agreed_in_contract;
  // exchange(0) stands on the left of || so that it runs on the QUOTE screen as well. What
  // SetQuote left is used up by this opening and can't turn a later order screen into one for
  // quotations.
  m.only_quotations |= get::global.quotation_mode.exchange(0) || m.screen->mode == for_quotations;
  m.answers = new source_answers;
  m.left_contracts = new std::map<int, mlDMA>;
  if (is_firm("KESTOVARN"))
    for (const char* label : {"PT", "BI"})
      if (const field own = labelled(label)) vanish(own, -1);
}

// Ends what started began: the block owns answers and left_contracts through plain pointers, and
// they are freed nowhere else here. end_seed_sale comes first, while both still exist. They are
// null afterwards, so deleting them again would do nothing.
void closing(document_block& b) {
  order_block& m = order_of(b);
  end_seed_sale(m);
  delete m.answers;
  delete m.left_contracts;
  m.answers = nullptr;
  m.left_contracts = nullptr;
}

// Clears what the block remembers beside the screen's fields, then puts in the defaults of a new
// order. A member of order_block that belongs to one document has to be reset here, or it passes
// on to the next. only_quotations stays, as it belongs to the open screen.
void blanked(document_block& b) {
  order_block& m = order_of(b);
  forget_customer(m);
  m.tax_rate = 0;
  m.typed = {};
  forget_former_document(m);
  m.agreed_tax = {};
  m.taxed_otherwise.is_noted = false;
  m.orders_noted = {};
  m.may_have_others_orders = false;
  m.emptied_acres = 0;
  m.order_of_currency = 0;
  m.line_below_cost = 0;
  m.freight_payer = 0;
  m.in_stored_currency = false;
  m.at.ship_via.put(company_text(m, defaults::settings::ship_via));
  m.at.terms.put(terms_in_words(company_text(m, defaults::settings::sales_terms)));
  m.at.receivable_account.put_account(m.receivable_account);
  if (m.only_quotations) m.own.status.put("5");
  show_kind(m);
}

// Nothing of a new order has been shipped, nor drawn by others, and all of it is wanted.
void copied(document_block& b) {
  order_block& m = order_of(b);
  note_copied_head(m);
  m.agreed_tax = {};
  m.taxed_otherwise.is_noted = false;
  char codes[64];
  // Only these three flags are taken out and the others stay, so the copy of a voided quotation is
  // a quotation again, but no longer voided.
  const std::uint32_t flags = flags_from_text(m.own.status.text().c_str());
  m.own.status.put(flags_to_text(flags & ~(status::voided | status::closed | status::refiled), codes));
  // What is open starts as what was ordered, and the extra quantity is added line by line: 40
  // ordered and 5 extra make 45 open, while a line with an empty extra stays at 40.
  column open(0, m.at.ordered);
  const column extra(0, m.at.extra);
  for (int line = 1; line <= extra.lines(); ++line)
    if (!extra[line].empty()) open.put(line, quantity_text(open.quantity(line) + extra.quantity(line)));
  // In an order the field named shipped holds what is still open: its label is QO, which is stored
  // as text::open.
  open.put_into(0, m.at.shipped);
  // Counting down reads lines() once, at the start, so codes that vanish on the way can't end the
  // loop early.
  for (int line = m.at.line_codes.lines(); line; --line) drop_line_code(m, "C", line);
  // A last day that is today stays; only an earlier one is emptied.
  if (m.own.last_day && m.own.last_day.day() < today()) m.own.last_day.put("");  // it was the old offer's
  FindCashReceipts();  // none: nothing is paid yet
  add_up_order(m);
  follow_day(m);
}

// Null lets the order be shown; otherwise the text says why not. Without own_salesman_only the
// salesman isn't even looked at.
const char* refuses(const document_block& b, const record_buffer* order, bool) {
  return b.own_salesman_only && !is_own_salesmans(order, value::salesman)
             ? "This order belongs to another\rsalesman. You may not view it."
             : nullptr;
}

// The screen of quotations has nothing else. That of orders has all of them.
const char* shown_on(const document_block& b, const record_buffer* order) {
  const bool quotes = flags_from_text(occ_text(order, text::status, 1)) & status::quotation;
  // The answer is the code of the screen to change to, or null to stay. A plain order met in QUOTE
  // leads to KO, while a quotation met in KO stays where it is.
  return b.screen->mode == for_quotations && !quotes ? "KO" : nullptr;
}

std::vector<std::string> row(const document_block& b, record_buffer* order) {
  const record_ptr customer = read_of(b.database, T_NAME, occ_value(order, value::customer, 1));
  return {short_date(day_in(order, fixed::date)), text_in(order, text::number),
          text_in(customer.get(), name::text::name), text_in(order, text::description)};
}

// 2 is the kind that screens gives to the series beginning at Q1. With only_quotations an empty
// status counts as a quotation, but once a status without that flag stands there, the answer is 0,
// even on the QUOTE screen.
int kind_of_series(const document_block& b) {
  const order_block& m = order_of(b);
  const bool quoted = flags_from_text(m.own.status.text().c_str()) & status::quotation;
  return quoted || (m.only_quotations && m.own.status.empty()) ? 2 : 0;
}

// Some firms number by the day: 202612260001.
std::string number_by_date(const document_block&) {
  // Empty text means that there is no number by date to give, because the setting is off.
  if (!setting_is_on("KONUMBERISDATE", -1)) return "";
  char date[12], number[30];
  date_day_to_mmddyyyy(today(), date);
  // For the number above, date holds 12262026: date + 4 gives 2026, the first four characters give
  // 1226, and 0001 follows. The loop below steps on until no stored order has the number. With
  // 0001 and 0003 taken it stops at 0002, so gaps are filled first.
  text_copy_max(number, (std::string(date + 4) + std::string(date, 4) + "0001").c_str(), sizeof number - 1);
  while (get::find_exact(T_SEED_ORDER, seed_order::index::number, number)) next_number_text(number);
  return number;
}

// Describes seed orders to the shared document code; ini hands it over together with the block.
// Hooks that get a document_block reach the order's own members through order_of. Some entries
// depend on each other: .row on .columns, and .compare on the by::function rows of .fields.
constexpr document seed_order_document{
    .code = "KO",
    .version = "14.2(D)",
    .screens = screens,
    .table = T_SEED_ORDER,
    .series_key = "on",
    .number = "ON",
    .date = "OD",
    .flag_letters = "FL",
    .fields = fields,
    .first_own_column = text::column_0,
    .flag_text = text::status,
    .memorized = value::memorized,
    .voidable = true,
    .in_background = true,
    .refile_right = may::edit,
    .delete_right = may::remove_document,
    .columns = columns,
    .lines = {.whose = "Order",
              .item = "IN",
              .columns = {"OQ", "QO", "IN", "DE", "UP", "AM"},
              .goods = {value::variety, value::lot},
              .marks = T_LOT},
    .started = started,
    .blanked = blanked,
    .show = show_order,
    .check = check_order,
    .row = row,
    .refuses = refuses,
    .shown_on = shown_on,
    .compare =
        [](document_block& b, int prompt, record_buffer* order) {
          // Two fields are searched by::function, YE and PA. Whatever isn't YE is compared as a
          // package, so another field searched that way needs a branch of its own here.
          return prompt == order_of(b).own.crop_year.prompt
                     ? compare_crop_year(b.seek, text_in(order, text::crop_year))
                     : compare_places(b.seek, order, text::package, &packing::package);
        },
    .totals = add_up_order,
    .copied = copied,
    .closing = closing,
    .shown = show_in_its_currency,
    .linked = linked_documents,
    .makes_number = number_by_date,
    .series_kind = kind_of_series,
    .prepare = ask_about_order,
    .f10_leads_on = true,
    .unpost = unpost_order,
    .store = store_order,
};

using on_order = document_exports<current_order>;

int ini() { return open_document(current_order(), seed_order_document); }

// Has to be called before the order screen is opened: the 1 waits in the global until started
// takes it and sets it back to 0. The next opening gets it, whoever asks for that.
int SetQuote() {
  get::global.quotation_mode = 1;
  return 1;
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
    {14, "inventory", item_field},
    {15, "account", account_field},
    {16, "terms", terms_field},
    {17, "quantity", quantity_field},
    {18, "unit_of_measure", unit_field},
    {19, "savefile", on_order::call<save_key>},
    {20, "did_it_change", on_order::call<cell_edited>},
    {21, "pls", pls_field},
    {22, "flag", status_field},
    {23, "SetQuote", SetQuote},
    {24, "FreightPaidBy", freight_field},
    {25, "say_void", on_order::call<repaint_void_stamp>},
    {26, "contract", contract},
    {27, "CustContract", CustContract},
    {28, "ResortVariety", ResortVariety},
    {29, "SortLines", SortLines},
    {30, "EnterEndUser", EnterEndUser},
    {31, "show_inv", show_inv},
    {32, "GetWeight", GetWeight},
    {33, "bq", bq},
    {34, "PDF", PDF},
    {35, "treatment", treatment},
    {36, "GetPalletTagNumber", GetPalletTagNumber},

    {61, "fees", fees_field},
    {55, "PriceCode", PriceCode},
    {56, "TotalPayments", TotalPayments},
    {57, "FindCashReceipts", FindCashReceipts},
    {58, "EditCrList", EditCrList},
    {59, "MakeCashReceipt", MakeCashReceipt},
    {62, "dealer_create_salesorder", dealer_create_salesorder},
    {63, "dealer_create_salesorder2", dealer_create_salesorder2},
    {64, "dealer_update_salesorder", dealer_update_salesorder},
    {65, "dealer_add_line_items", dealer_add_line_items},
    {66, "dealer_list_salesorders", dealer_list_salesorders},
    {67, "dealer_get_salesorder", dealer_get_salesorder},
    {68, "dealer_void_salesorder", dealer_void_salesorder},
    {69, "dealer_finalize_salesorder", dealer_finalize_salesorder},
    {70, "web_add_lots", web_add_lots},
    {71, "AddLotsToWebSalesorder", AddLotsToWebSalesorder},
    {72, "WebOrderSeed", WebOrderSeed},
    {73, "SedPurgeKO", SedPurgeKO},
    {60, "update_number", on_order::call<refresh_number>},
    {74, "look_after_filing", on_order::call<look_after_filing>},
    {75, "note_moved_lines", on_order::call<note_moved_lines>},
    {76, "follow_lines", on_order::call<follow_order_lines>},
    {77, "currency", currency_field},
};
// clang-format on

}

// Asked for anew at each call instead of being kept, since the answer follows the workspace in
// which the thread is working. Once hidden_order has entered the child's, the same call gives the
// hidden screen's block.
order_block& current_order() { return own_block<order_block>(M_GRKO); }

// C linkage and default visibility keep the plain name visible outside the module, so that it can
// be looked up after loading.
extern "C" [[gnu::visibility("default")]] const module_table* module_exports() {
  // Built at the first call and kept; it points at arrays that live as long as the module.
  // Functions are called by their text in exports, as type_into does with a name such as quantity,
  // so a text there can't be changed without its callers. The numbers beside them aren't
  // positions: 61 stands before 55.
  static const module_table table{"_grko", exports, std::size(exports), all_labels.data(),
                                  std::size(all_labels)};
  return &table;
}

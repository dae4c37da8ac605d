// The two kinds of payments, and what screens and other modules call.
#include "bookkit/bookkit.h"
#include "exports.h"
#include "modules/document/bound.h"
#include "modules/document/labels.h"
#include "modules/document/typed.h"
#include "payment.h"
#include "rightskit/rightskit.h"
#include "screen/screen.h"
#include "tables/defaults.h"
#include "tables/nv.h"
#include "tables/py.h"
#include "tables/seed_invoice.h"
#include "tables/seed_purchase.h"
#include "tables/tj.h"
#include "tables/vb.h"

namespace {

using at = payment_fields;
// clang-format off
constexpr known_label<at> labels[] = {
    {"NO",  &at::number},
    {"DT",  &at::date},
    {"NM",  &at::name},
    {"#",   &at::address,       optional},
    {"BK",  &at::bank,          !optional, account_values},
    {"ME",  &at::memo,          optional},
    {"FL",  &at::flags},
    {"GT",  &at::total},

    {"NV",  &at::invoice},
    {"DS",  &at::description},
    {"AM",  &at::amount},
    {"DI",  &at::discount},
    {"NE",  &at::net},
    {"AC",  &at::account,       !optional, account_values},
    {"CK",  &at::check_number,  optional},
    {"BL",  &at::own_bank,      optional,  account_values},
    {"KO",  &at::orders,        optional},
    {"CN",  &at::card_notes,    optional},
};
// One table serves both screens. started() ties the labels to the fields of the open payment, and
// module_exports hands the same table out with the functions.
constexpr auto all_labels = labels_of(labels);

// What sets receipts apart from checks is kept as data, so that the code for invoices needs few
// cases. The fields named here are read from the sales invoice. A 0 means that there is no such
// field: customers' own numbers are not kept, so invoices are found and shown by ours. The side of
// 1 leaves the sign of the journal's amounts as it is.
constexpr payment_kind receipts{
    .invoices = {.table = T_INVOICE,
                 .number = nv::text::number,
                 .description = nv::text::description,
                 .terms = nv::text::terms,
                 .partners_index = 0,
                 .partners_number = 0,
                 .owed = nv::text::account_posting,
                 .paid_at_once = nv::text::cash_posting,
                 .lines = nv::text::sales_posting,
                 .payments = nv::value::receipts,
                 .credited = nv::value::credited,
                 .paid = nv::fixed::paid,
                 .flags = nv::fixed::flags,
                 .more_flags = {},
                 .on_hold = nv::flags::as_ordered,
                 .waits = " is a layaway. It is paid when the goods are fetched."},
    .source = tj::kind::receipt,
    .invoice_source = tj::kind::sales_invoice,
    .side = 1,
    .payee = name_kind::customer,
    .bank = defaults::accounts::sales_cash,
    .discounts = defaults::accounts::discounts,
    .usual = defaults::accounts::receipts,
    .no_discounts = "The company's defaults have no account for discounts given",
    .caption = "Receipt"};
// Here the side is -1, because what is owed to a vendor is posted with the opposite sign. There is
// no separate posting for what was paid at once, and no link from a memo to the invoice it
// credits. The payee may be any kind of name, since a check can also go to a customer who gets
// money back.
constexpr payment_kind checks{
    .invoices = {.table = T_VB,
                 .number = vb::text::number,
                 .description = vb::text::description,
                 .terms = vb::text::terms,
                 .partners_index = vb::index::vendors_number,
                 .partners_number = vb::text::vendors_number,
                 .owed = vb::text::account_posting,
                 .paid_at_once = 0,
                 .lines = vb::text::line_posting,
                 .payments = vb::value::checks,
                 .credited = 0,
                 .paid = vb::fixed::paid,
                 .flags = vb::fixed::flags,
                 .more_flags = vb::fixed::more_flags,
                 .on_hold = vb::flags::on_hold,
                 .waits = " is on hold. Its payment must be authorized first."},
    .source = tj::kind::disbursement,
    .invoice_source = tj::kind::purchase_invoice,
    .side = -1,
    .payee = name_kind::any,
    .bank = defaults::accounts::purchase_cash,
    .discounts = defaults::accounts::purchases,
    .usual = 0,
    .no_discounts = "The discount goes to the account for purchases, and the company's defaults have none",
    .caption = "Check"};


// Seed purchases have nearly the same fields.
static_assert(seed_purchase::text::number == vb::text::number && seed_purchase::text::description == vb::text::description &&
              seed_purchase::text::account_posting == vb::text::account_posting &&
              seed_purchase::text::line_posting == vb::text::line_posting &&
              seed_purchase::text::terms == vb::text::terms &&
              seed_purchase::text::vendors_number == vb::text::vendors_number &&
              seed_purchase::value::checks == vb::value::checks &&
              seed_purchase::index::vendors_number == vb::index::vendors_number &&
              seed_purchase::fixed::paid.field == vb::fixed::paid.field &&
              seed_purchase::fixed::flags.field == vb::fixed::flags.field &&
              seed_purchase::more_flags::authorised == vb::more_flags::authorised);
// Starts from the kind for checks and changes just the two fields that differ. Whatever else is
// taken over must be the same in both tables; the assertions above stop the build if one of the
// fields they name is moved.
constexpr payment_kind of_seed_purchases() {
  payment_kind kind = checks;
  kind.invoices.more_flags = seed_purchase::fixed::more_flags;
  kind.invoices.on_hold = seed_purchase::flags::on_hold;
  return kind;
}
constexpr payment_kind seed_checks = of_seed_purchases();

// So have seed invoices.
static_assert(seed_invoice::text::number == nv::text::number && seed_invoice::text::description == nv::text::description &&
              seed_invoice::text::terms == nv::text::terms &&
              seed_invoice::text::account_posting == nv::text::account_posting &&
              seed_invoice::text::cash_posting == nv::text::cash_posting &&
              seed_invoice::value::receipts == nv::value::receipts && seed_invoice::value::credited == nv::value::credited &&
              seed_invoice::fixed::paid.field == nv::fixed::paid.field &&
              seed_invoice::fixed::flags.field == nv::fixed::flags.field);
// Here it is the bit for a hold that differs, and the reason shown to the user with it. An invoice
// with that bit is refused by why_not like a layaway, but under this text.
constexpr payment_kind of_seed_sales() {
  payment_kind kind = receipts;
  kind.invoices.on_hold = seed_invoice::flags::no_stock;
  kind.invoices.waits = " has code 7. It doesn't count in the books.";
  return kind;
}
constexpr payment_kind seed_receipts = of_seed_sales();

// The code of the screen, CR here and CD below, is also that of the document described further
// down. ini picks the document by it.
constexpr document_screen receipt_screens[] = {
    {"CR", 0, area::sales, area::sales, right_to::receipts, right_to::receipts, "Receipt", {"cr"}}};
constexpr document_screen check_screens[] = {
    {"CD", 0, area::purchases, area::purchases, right_to::checks, right_to::checks, "Check", {"cd"}}};

using text = cr::text;
using by = found_by;
constexpr int parts = composite_account::parts - 1;

// Receipts and checks keep their fields in the same places, so one list does for both, read with
// the names of the receipts. Only the table into which the invoice links point is different.
// Entries with 0 for the text are not read from a text of the payment: date, name and accounts
// come from its journal record. Links to orders and the flags belong to one payment and don't go
// into a copy.
constexpr auto fields_with(table_slot invoices) {
  return std::array{
      document_field{"NO", text::number,       by::text},
      document_field{"DS", text::description,  by::each_text},
      document_field{"AM", text::applied,      by::function},
      document_field{"DI", text::discount},
      document_field{.label = "@TYL", .text = text::lines_typed},
      document_field{"CK", text::check_number, by::each_text},
      document_field{"ME", text::memo,         by::each_text},
      document_field{"DT", 0, by::journal_date},
      document_field{"NM", 0, by::journal_name},
      document_field{"NV", 0, by::document,       cr::value::paid, invoices},
      document_field{"BK", 0, by::posted_account, text::receipt_posting, 0, parts},
      document_field{"AC", 0, by::posted_account, text::line_posting,    0, parts},
      document_field{"BL", 0, by::posted_account, text::bank_posting,    0, parts},
      document_field{.label = "KO", .not_copied = true, .links = cr::value::orders},
      document_field{"NE", 0, by::function},
      document_field{"GT", 0, by::function},
      document_field{.label = "FL", .search = by::flags, .not_copied = true}};
}
// The lists need names of their own: the documents below only refer to them by a span, and a
// temporary would be gone by then.
constexpr auto receipt_fields = fields_with(T_INVOICE), check_fields = fields_with(T_VB);

using namespace pick_format;
constexpr document_column columns[] = {
    {"Date",        60,  visible | centred | date},
    {"Number",      90,  visible | left},
    {"Name",        140, visible | left},
    {"Description", 190, visible | left},
    {"Amount",      90,  visible | on_point | number | money},
};
// clang-format on

void started(document_block& b) { find_fields(payment_of(b).at, labels); }

// Clears what was noted about the last payment. If the listed balances stayed,
// balance_is_as_listed would hold lines of the next payment against figures picked for another.
// The bank account is then proposed from the company's defaults, one for receipts and another for
// checks.
void blanked(document_block& b) {
  payment_of(b).refused = {};
  payment_of(b).lowered = {};
  payment_of(b).leaves_old_debt = false;
  payment_of(b).listed.forget();
  payment_of(b).at.bank.put_account(company_account(b, kind_of(b).bank));
}

// The copy pays for the same once more, but no invoice twice, and no old debt that is paid by now. An account
// that was typed stays whoever is paid, but an invoice that is named then is paid by what it asks for.
void copied(document_block& base) {
  payment_block& b = payment_of(base);
  // Goes from the last line to the first, so that removing one doesn't shift those still to be
  // looked at.
  for (int line = b.at.invoice.lines(); line; --line)
    if (b.at.invoice.link(line)) remove_line(b, line);
  propose_accounts(b);
  // These four are no longer taken as typed, so a later choice on the line may fill them again.
  // The account is left out on purpose, for the reason given above.
  for (int line = b.at.amount.lines(); line; --line)
    for (const field f : {b.at.description, b.at.amount, b.at.discount, b.at.net}) forget_typed(f, line);
  // Comes last, since the total must not include the lines that were removed.
  calculate_total(base);
}

// Checks and paychecks may be drawn on the same forms.
const char* number_taken(const document_block& b, const char* number) {
  // Paychecks are searched only for a check, and only if the company shares the numbers; a receipt
  // may have the same number as a paycheck. The name returned tells what has the number already,
  // and a null pointer means that it is free.
  const bool shared = get::global.company_flags & company_bit::shared_check_numbers;
  return b.kind->table == T_CD && shared && get::find_exact(T_PY, py::index::number, number) ? "Paycheck" : nullptr;
}

// Both documents get the same functions. Those find out which kind they deal with by kind_of,
// which goes by the table given here. The labels for number, date, flags and line columns must be
// among those listed above. The spans are not copied, so they must point to tables that last as
// long as the program.
constexpr document described(const char* code, std::span<const document_screen> screens, table_slot table,
                             std::span<const document_field> fields) {
  return {.code = code,
          .version = "1.0",
          .screens = screens,
          .table = table,
          .series_key = "no",
          .number = "NO",
          .date = "DT",
          .flag_letters = "FL",
          .fields = fields,
          .first_own_column = 0,
          .flags = cr::fixed::flags,
          .memorized = 0,
          .journal = true,
          .refile_right = may::refile,
          .delete_right = may::remove_document,
          .prints = {},
          .columns = columns,
          .lines = {.whose = "Payment", .item = "NV", .columns = {"NV", "DS", "AM", "NE"}},
          .started = started,
          .blanked = blanked,
          .show = show_payment,
          .check = check_payment,
          .row = payment_row,
          .refuses = nullptr,
          .compare = compare_payment,
          .totals = calculate_total,
          .copied = copied,
          .may_undo = nullptr,
          .closing = nullptr,
          .shown = nullptr,
          .linked = paid_invoices,
          .number_taken = number_taken,
          .unpost = unpost_payment,
          .store = store_payment};
}
// These are the two descriptions that ini can open; they differ in code, screens, table and
// fields.
constexpr document receipt_document = described("CR", receipt_screens, T_CR, receipt_fields),
                   check_document = described("CD", check_screens, T_CD, check_fields);

// Exports ---------------------------------------------------------------------------------------------------

using on_payment = document_exports<payment>;

// Any screen but CD opens as a receipt.
int ini() { return open_document(payment(), is_screen("CD") ? check_document : receipt_document); }

int cell_changed() {
  // The deletion is only noted here, before the edit is handled. field_entered follows it up
  // later, so the two have to stay together.
  if (current_pws()->reqevent == field_event::delete_line) payment().line_deleted = true;
  return on_payment::call<cell_edited>();
}

int field_entered() {
  // What belongs to the lines is put right after a deletion first; the total is then worked out
  // from lines that fit together again.
  follow_deleted_line(payment());
  return on_payment::call<calculate_total>();
}

// Another screen that drives this one gets the payment's address, which stays on the screen.
int file() {
  // The outcome is handed over by address only. The return value is 0 whether or not the payment
  // was filed, so a caller can't tell from that.
  payment_block& b = payment();
  // Must be set before filing, which otherwise could clear the key that the driving screen still
  // needs.
  b.stay_key = is_driven();
  const bool filed = b.screen && file_document(b);
  // The opener's handover is left alone if filing failed or was refused. It can be used without a
  // test for null, because is_driven is true only if there is an opener.
  if (PWS* opener = current_pws()->parent_pws; filed && is_driven()) opener->handover = b.doc_address;
  return 0;
}

// clang-format off
constexpr module_export exports[] = {
    {1, "ini", ini},
    {2, "quit", on_payment::quit},
    {3, "file", file},
    {4, "savefile", on_payment::call<save_key>},
    {5, "did_it_change", cell_changed},
    {6, "delet", on_payment::call<void_or_delete>},
    {7, "number", on_payment::call<number_entered>},
    {8, "date", date_field},
    {9, "update_no", on_payment::call<refresh_number>},
    {10, "say_void", on_payment::call<repaint_void_stamp>},
    {11, "next", on_payment::call<browse_documents, browse::next>},
    {12, "previous", on_payment::call<browse_documents, browse::previous>},
    {13, "group", on_payment::call<browse_documents, browse::list>},
    {14, "setkey", on_payment::call<set_key>},
    {15, "clear", on_payment::call<clear_document>},
    {16, "view", on_payment::view},

    {20, "name", name_field},
    {21, "invoice", invoice_field},
    {22, "amount", amount_field},
    {23, "account", account_field},
    {24, "total", field_entered},
    {25, "journal", on_payment::call<show_journal>},
    {26, "go_on", go_on_without_invoice},
};
// clang-format on

}

bool is_driven() {
  // A screen opened by another one isn't driven for that reason alone: the opener must also carry
  // the flag.
  const PWS* opener = current_pws()->parent_pws;
  return opener && opener->has(flag::driven);
}

payment_block& payment() { return own_block<payment_block>(payment_slot); }
// Asked anew at each call, so the answer follows the mode. The code for customers' balances calls
// this directly, because it needs the sales side even while a check is on the screen.
const payment_kind& kind_of_receipts() { return seed_mode() ? seed_receipts : receipts; }

// Goes by the table of the open document, and whatever isn't a check is treated as a receipt. The
// reference is to a constant that lasts as long as the program, so an invoice may hold on to it.
const payment_kind& kind_of(const document_block& b) {
  if (b.kind->table != T_CD) return kind_of_receipts();
  return seed_mode() ? seed_checks : checks;
}

// Has C linkage and is visible outside the module, so that it can be found by its plain name. The
// table is static because the caller gets its address and goes on using it after the return.
extern "C" [[gnu::visibility("default")]] const module_table* module_exports() {
  static const module_table table{"payment", exports, std::size(exports), all_labels.data(),
                                  std::size(all_labels)};
  return &table;
}

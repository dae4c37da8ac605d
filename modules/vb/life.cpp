// What kind of document a purchase invoice is, how its screens start, and what they and other modules call.
#include "exports.h"
#include "modules/buying/labels.h"
#include "modules/document/bound.h"
#include "modules/document/open_orders.h"
#include "modules/following/followers.h"
#include "pick_list.h"
#include "rightskit/rightskit.h"
#include "serials.h"
#include "tables/defaults.h"
#include "tables/gl.h"
#include "vb.h"

namespace {

// clang-format off
using s = purchase_fields;
// Ties each label to the member of purchase_fields that find_fields fills when the screen starts.
// The same rows go into all_labels for whoever loads the module, so a label is changed in one
// place only. In the last row `!optional` merely fills the third place, so that the number of
// values can stand in the fourth.
constexpr known_label<purchase_fields> of_purchases[] = {
    {"VB",  &s::number},
    {"DD",  &s::due_date,           optional},
    {"PR",  &s::freight_terms,      optional},
    {"TN",  &s::header_account,     !optional, account_values},

    {"UP",  &s::price},
    {"AM",  &s::amount},
};

using f = vb_fields;
// PC has one value fewer than the job accounts because it holds centres alone, without an account
// in front of them. That is why account_field reads it with centres_in, and why its row in the
// field table has parts - 1 values behind the first.
constexpr known_label<vb_fields> own[] = {
    {"BQ",  &f::order},
    {"PC",  &f::centres,            optional, account_values - 1},

    {"LN",  &f::order_line,         optional},
    {"QR",  &f::received},
    {"AD",  &f::freight_share},
    {"JAM", &f::job_amount,         optional},
    {"JMG", &f::job_margin,         optional},
    {"JBD", &f::job_billing,        optional},
    {"PCS", &f::job_cost_account,   optional, account_values},
    {"PSA", &f::job_sales_account,  optional, account_values},
};
constexpr auto all_labels = labels_of(purchase_labels, bill_labels, of_purchases, own);
// clang-format on

// The screen ------------------------------------------------------------------------------------------------

void started(document_block& b) {
  vb_block& m = bill_of(b);
  // Both sets of fields have to be found first: start_bill gets the same block, and later blanked,
  // copied and the field functions write through them.
  find_fields(m.at, of_purchases);
  find_fields(m.own, own);
  start_bill(m);
  // Kept in the block, from where blanked puts it on every empty invoice without asking for the
  // company's defaults again.
  m.freight_account = company_account(m, defaults::accounts::freight);
  m.job_cost_account = company_account(m, defaults::accounts::cost_of_sales);
  m.job_sales_account = company_account(m, defaults::accounts::sales);
  char value[100] = "";
  // True unless the setting is found and starts with N in either case: "no" turns it off and "Yes"
  // leaves it on. Where get_setting gives 0 it is on as well, since || then stops before the value
  // is read.
  m.uses_wip = !get_setting(m.system_defaults, 0, "USEWIP", value) || text_upper(value)[0] != 'N';
  // The same rule holds here. The buffer may still have the answer for USEWIP in it, but that is
  // not looked at when get_setting gives 0. The result decides in is_taken (orders.cpp) whether an
  // order line whose open quantity reads 0, but which has a description, is copied to the invoice.
  m.takes_empty_lines =
      !get_setting(m.system_defaults, 0, "VB ZERO LINES", value) || text_upper(value)[0] != 'N';
  // Declared only after the settings are read, so that nothing but the question about the module
  // is asked under the quiet flag.
  const flag_scope quiet(current_pws(), flag::quiet);
  m.spreads_by_centre = user_has_module(area::first_centre_postings);
}

// The block outlives the invoice on the screen, so what it remembers of the last one is dropped
// first: vendor, paid amount, control total and order. Only then do the company's usual values go
// into the empty fields.
void blanked(document_block& b) {
  vb_block& m = bill_of(b);
  forget_vendor(m);
  m.paid_settled = m.in_stored_currency = false;
  m.control_total = 0;
  // With 0 no order counts as the one that brought the lines. If the last invoice's order stayed
  // noted, take_order would treat it as named by mistake when another is entered, and would go
  // looking for its lines to take off.
  take_lines_as_from(m, 0);
  renew_due_date(m);
  // is_usual_way in orders.cpp knows this text again as the company's, not the clerk's, so the
  // ship via of an order that is named later may replace it.
  m.at.ship_via.put(company_text(m, defaults::settings::ship_via));
  m.bill.freight_account.put_account(m.freight_account);
  // The number and the link are put together, so the record has to be read for its number. Where
  // there is no such record the centres stay empty.
  if (const record_ptr centre = read_of(m.database, T_GL, get_global_record()->default_centre))
    m.own.centres.put_linked(text_in(centre.get(), gl::text::number), get_global_record()->default_centre);
}

// What was paid, billed and authorised is the original's.
void copied(document_block& b) {
  vb_block& m = bill_of(b);
  // Cleared before settle_paid runs below, so that the copy doesn't pass for an invoice whose paid
  // amount is settled already.
  m.paid_settled = false;
  part_from_order(purchase_orders, m, m.own.order, m.at.ordered, m.own.received);
  // Comes after part_from_order, so that brought_by agrees with whatever link that has left. The
  // state is noted as 0, which take_order never counts as a changed order.
  take_lines_as_from(m, m.own.order.link());
  move_to_centres(posted_accounts(m), centres_in(m.own.centres), {});  // they follow the head's again
  // DD is marked not_copied in the field table, so the copy needs a due date of its own.
  renew_due_date(m);
  settle_paid(m);
}

// Of the only prompt that `fields` leaves to the module.
int compare_freight(document_block& b, int, record_buffer* invoice) {
  std::vector<amount> shares;
  const column stored(invoice, vb::text::freight);
  for (int line = 1; line <= stored.lines(); ++line)
    if (!stored[line].empty()) shares.push_back(stored.number(line));
  return compare_amounts(b.seek, shares);
}

// The description -------------------------------------------------------------------------------------------

// clang-format off
constexpr document_screen screens[] = {
    {"VB",       0, area::purchases, area::purchases, right_to::purchase_invoices, right_to::purchase_invoices, "Purchase Invoice", {{"vb"}}},
    {"RECEIVER", 1, area::purchases, area::purchases, right_to::purchase_invoices, right_to::purchase_invoices, "Purchase Invoice", {{"vb"}}},
};

using text = vb::text;
using value = vb::value;
using by = found_by;
// Both count the values behind the first one. An account is followed by the other parts of
// composite_account, so with 4 parts it would have 3 behind it, and PC, which starts with a
// centre, 2. Behind an item come its serial, lot and location.
constexpr int parts = composite_account::parts - 1, marks_behind = 3;

// A row with 0 for its text is not kept as a plain text column but is found through its search and
// source. What is marked not_copied belongs to the original alone, such as the vendor's number,
// the checks, the paid amount and who authorised it; a new field of that kind needs the mark, too.
// Named members have to keep the order in which document_field declares them, or the row won't
// compile.
constexpr document_field fields[] = {
    {"VB",  text::number,          by::text},
    {.label = "@TYH", .text = text::head_typed,  .not_copied = true},
    {.label = "@TYL", .text = text::lines_typed, .not_copied = true},
    {.label = "@AM",  .text = text::agreed_totals, .not_copied = true},
    {"QO",  text::ordered,         by::quantity},
    {"QR",  text::received,        by::quantity},
    {"DS",  text::description,     by::each_text},
    {"UP",  text::unit_price,      by::price},
    {"AD",  text::freight,         by::function},
    {"OB",  text::ordered_by,      by::text},
    {"TR",  text::terms,           by::text},
    {"SV",  text::ship_via,        by::text},
    {"PR",  text::pr,              by::text},
    {"OO",  text::one_time_name,   by::text},
    {"JAM", text::job_amount},     {"JMG", text::job_margin},
    {.label = "LN", .text = text::order_line, .not_copied = true},
    {"#0",  text::column_0},  {"#1", text::column_1},  {"#2", text::column_2},  {"#3", text::column_3},
    {"#4",  text::column_4},  {"#5", text::column_5},  {"#6", text::column_6},  {"#7", text::column_7},
    {"#8",  text::column_8},  {"#9", text::column_9},
    {.label = "VI",  .text = text::vendors_number, .search = by::text, .not_copied = true},
    {.label = "JBD", .text = text::job_billing,                        .not_copied = true},
    {.label = "JBQ", .text = text::billed_quantity,                    .not_copied = true},
    {.label = "AB",  .text = text::authorised_by,                      .not_copied = true},

    {.label = "ST", .search = by::name, .links = value::remit_to},
    {.label = "BQ", .search = by::document, .source = value::order, .second = T_BQ, .links = value::order},
    {.label = "PB", .search = by::document, .source = value::checks, .second = T_CD, .not_copied = true, .links = value::checks},
    {.links = value::memos},
    {.label = "DD", .search = by::date, .not_copied = true, .day = vb::fixed::due_date},

    // Kept in another form (storing.cpp, showing.cpp)
    {"DT",  0, by::journal_date},
    {"NM",  0, by::journal_name},
    {"IN",  0, by::item,           value::item, value::serial, marks_behind},
    {"AM",  0, by::posted_amount,  text::line_posting},
    {"FA",  0, by::posted_amount,  text::freight_posting},
    {"WG",  0, by::posted_credit,  text::account_posting},
    {"AC",  0, by::posted_account, text::line_posting,    0, parts},
    {"FC",  0, by::posted_account, text::freight_posting, 0, parts},
    {"TN",  0, by::posted_account, text::account_posting, 0, parts},
    {.label = "PC", .behind = parts - 1},
    {.label = "PD", .search = by::fixed_amount, .source = vb::fixed::paid.field, .not_copied = true},
    {.label = "FL", .search = by::flags, .not_copied = true},
    {.label = "AP", .not_copied = true},
};
// A row beyond the limit stops the build here.
static_assert(std::size(fields) <= most_document_fields);

constexpr document_print prints[] = {{'4', "prt134", "VB"}};

using namespace pick_format;
constexpr document_column columns[] = {
    {"Date",        60,  visible | centred | date},
    {"Invoice",     80,  visible | left},
    {"Name",        140, visible | left},
    {"Description", 190, visible | left},
    {"Amount",      90,  visible | on_point | number | money},
};
// clang-format on

}

// Ties the tables above to the module's functions. ini hands it to open_document together with the
// block, and the functions named here are called back with a document_block, from which bill_of
// gets the vb_block. The labels under .number, .date, .flag_letters and .lines have to be those of
// rows in `fields`.
constexpr document purchase_invoice{
    .code = "VB",
    .version = "14.2(C)",
    .screens = screens,
    .table = T_VB,
    .series_key = "vb",
    .number = "VB",
    .date = "DT",
    .flag_letters = "FL",
    .fields = fields,
    .first_own_column = text::column_0,
    .flags = vb::fixed::flags,
    .more_flags = vb::fixed::more_flags,
    .memorized = value::memorized,
    .journal = true,
    .refile_right = may::refile,
    .delete_right = may::remove_document,
    .prints = prints,
    .columns = columns,
    .lines = {"Invoice",
              "IN",
              {"QO", "QR", "IN", "DS", "UP", "AM"},
              {value::item, value::serial, value::lot, value::location}},
    .started = started,
    .blanked = blanked,
    .show = show_invoice,
    .check = check_invoice,
    .row = invoice_row,
    .refuses = refuses_invoice,
    .compare = compare_freight,
    .totals = add_up,
    .copied = copied,
    .day_changed = [](document_block& b) { renew_due_date(bill_of(b)); },
    .may_undo = may_undo_invoice,
    .shown = show_in_its_currency,
    .linked = linked_documents,
    .prepare =
        [](document_block& b, deed what) {
          vb_block& m = bill_of(b);
          // Compares the order as it is now with the state that take_order noted; an invoice
          // without an order passes at once.
          if (what == deed::file) return order_is_as_taken(m);
          // Deeds other than filing and unvoiding go through unasked. For unvoiding all three must
          // agree, and the first that refuses keeps the later ones from being asked.
          // may_receive_again goes by the order in the stored record, not by the one on the
          // screen.
          return what != deed::unvoid || (is_only_entry(m) && serials_may_return(m) && may_receive_again(m));
        },
    .f10_leads_on = true,
    .unpost = unpost_invoice,
    .store = store_invoice,
    .costs_anew = cost_anew,
};

// The field functions are exported without arguments and get their block here. It stands outside
// the unnamed namespaces because head.cpp, lines.cpp and orders.cpp call it, too.
vb_block& bill() { return own_block<vb_block>(M_VB); }

// Exports ---------------------------------------------------------------------------------------------------

namespace {

using on_invoice = document_exports<bill>;

// The description has static storage, so it can still be read after this has returned.
int ini() { return open_document(bill(), purchase_invoice); }

// clang-format off
constexpr module_export exports[] = {
    {1,  "ini", ini},
    {2,  "next", on_invoice::call<browse_documents, browse::next>},
    {3,  "previous", on_invoice::call<browse_documents, browse::previous>},
    {4,  "group", on_invoice::call<browse_documents, browse::list>},
    {5,  "setkey", on_invoice::call<set_key>},
    {6,  "clear", on_invoice::call<clear_document>},
    {7,  "view", on_invoice::view},
    {8,  "delet", on_invoice::call<void_or_delete>},
    {9,  "quit", on_invoice::quit},
    {10, "file", on_invoice::call<file_document>},
    {11, "invoice", [] { return bill_number_field(bill()); }},
    {12, "date", date_field},
    {13, "name", name_field},
    {14, "order", order_field},
    {15, "quantity", quantity_field},
    {16, "inventory", item_field},
    {17, "account", account_field},
    {18, "terms", terms_field},
    {19, "savefile", on_invoice::call<save_key>},
    {20, "flag", [] { return bill_flag_field(bill()); }},
    {21, "checksum", [] { return control_total_field(bill()); }},
    {22, "vendorinvoice", [] { return vendors_number_field(bill()); }},
    {23, "vb_mmd", on_invoice::call<hand_over_next>},
    {24, "did_it_change", on_invoice::call<note_change>},
    {25, "superedit_tj", on_invoice::call<show_journal>},
    {26, "vb_serial", vb_serial},
    {27, "say_void", on_invoice::call<repaint_void_stamp>},
    {28, "serial_bar_code", serial_bar_code},
    {29, "vb_serial_quit", vb_serial_quit},
    {30, "vb_serial_file", vb_serial_file},
    {31, "serial_ini", serial_ini},
    {32, "update_vb_no", on_invoice::call<refresh_number>},
    {33, "version_info", on_invoice::standard_build},
    {34, "allocate_freight", spread_freight},
    {35, "se_lt_lc", se_lt_lc},
    {36, "ToggleCheckMark", [] { return authorisation_field(bill()); }},
    {37, "total", on_invoice::call<follow_lines>},
    {38, "currency", currency_field},
};
// clang-format on

}

// C linkage and default visibility keep the name findable from outside the library. Each export
// has a number and a name, such as 15 and "quantity" for quantity_field, and the labels travel in
// the same table.
extern "C" [[gnu::visibility("default")]] const module_table* module_exports() {
  // Static because the caller gets its address; the two arrays it points into last as long as the
  // module does. Their sizes are taken from the arrays, so a new row needs no count changed.
  static const module_table table{"vb", exports, std::size(exports), all_labels.data(),
                                  std::size(all_labels)};
  return &table;
}

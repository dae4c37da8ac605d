// What kind of document an invoice is, how its screens start, and the blank one.
#include "life.h"
#include "lines.h"

#include "key_codes.h"
#include "modules/document/open_orders.h"
#include "modules/document/payments.h"
#include "modules/document/typed.h"
#include "modules/following/followers.h"
#include "modules/selling/credited_accounts.h"
#include "modules/selling/orders.h"
#include "modules/till/payment_days.h"
#include "pick_list.h"
#include "printers/printers.h"
#include "prompt_entry.h"
#include "rightskit/rightskit.h"
#include "screen/screen.h"
#include "tables/defaults.h"
#include "tables/name.h"
#include "tables/nv.h"
#include "till.h"

// Bound when the module's statics are set up, so get_global_record has to give a lasting record by
// then.
static global_record& global = *get_global_record();

namespace {

// Opening ---------------------------------------------------------------------------------------------------

void read_settings(nv_block& m) {
  m.default_ar_account = company_account(m, defaults::accounts::receivable);
  m.cash_account = company_account(m, defaults::accounts::sales_cash);
  m.card_account = company_account(m, defaults::accounts::sales_cash_2);
  m.receipts_account = company_account(m, defaults::accounts::receipts);
  m.report_prepay = build.tells_of_prepayments && setting_is_on("REPORT PREPAY", -1);
  m.category_pricing = build.prices_by_category && m.category_pricing;
  // Lasts to the end of the function, so the flag covers the question about the module and none of
  // the reads above.
  const flag_scope quiet(current_pws(), flag::quiet);
  m.spreads_by_centre = user_has_module(area::first_centre_postings);
}

// A scan may begin wherever the cursor usually is.
void listen_everywhere(const nv_block& m) {
  std::vector<field> fields{m.at.customer, m.at.number, m.at.date};
  if (m.at_till) fields.insert(fields.end(), {m.own.tendered, m.own.paid_by});
  // Walks the line's fields one step at a time, which relies on the screen having them side by
  // side from ordered, or shipped at the till, up to taxable. A field placed outside that run has
  // to be listed by hand like the others.
  for (field f = m.at_till ? m.at.shipped : m.at.ordered; f <= m.at.taxable; f = f.behind(1))
    fields.push_back(f);
  listen_for_scanner(fields);
}

void started(document_block& b) {
  constexpr int value_added_tax = 2;
  nv_block& m = invoice_of(b);
  m.at_till = m.screen->mode == invoice_screen::till;
  // The fields have to be found before listen_everywhere, start_till and the tax code's line use
  // them. at_till has to be set before listen_everywhere too, which chooses its fields by it.
  find_fields(m);
  start_sale(m, invoice_sale);
  read_settings(m);
  pos_setup(current_pws());
  listen_everywhere(m);
  if (m.at_till) start_till(m.own.paid_by);
  if (global.tax_regime == value_added_tax && m.own.vat_code) vanish(m.own.vat_code, -1);
}

// A new one -------------------------------------------------------------------------------------------------

void show_linked(const nv_block& m, field at, table_slot table, mlDMA address) {
  // Without a record the field is left as it is, so callers needn't test the address first.
  if (const record_ptr r = read_of(m.database, table, address)) at.put_linked(text_in(r.get(), 1), address);
}

void forget_payments(nv_block& m) {
  // Shared by a blank invoice and a copy. It empties the paid field but leaves the cash field,
  // which `copied` clears by its own rules.
  m.agreed = {};
  m.tendered_total = 0;
  m.tendered_customer = 0;
  m.prior_payment = 0;
  m.paid_typed = false;
  clear_money(m, m.own.paid);
}

void blanked(document_block& b) {
  nv_block& m = invoice_of(b);
  // Fetched again for each blank, unlike the receivable account, which goes back to what
  // read_settings found and so drops a change made on the previous invoice.
  m.tax_account = company_account(m, defaults::accounts::sales_tax);
  m.ar_account = m.default_ar_account;
  forget_customer(m);
  forget_payments(m);
  m.credit_warned = m.in_stored_currency = m.is_no_memo = false;
  m.brought_by = m.headed_by = 0;
  m.own.order_date.put(m.today_text);
  m.at.ship_via.put(company_text(m, defaults::settings::ship_via));
  // Has to come before keep_memo_terms, which appends to the text put here.
  m.at.terms.put(text_upper(read_terms(m, company_text(m, defaults::settings::sales_terms)).data()));
  keep_memo_terms(m);
  m.own.tax_account.put_account(m.tax_account);
  m.own.cash_account.put_account(m.cash_account);
  m.at.receivable_account.put_account(m.ar_account);
  show_linked(m, m.at.salesman, T_NAME, user_salesman());
  show_linked(m, m.own.centres, T_GL, global.default_centre);
  forget_names(m.at.ship_to);
  m.own.station.put(global.station_code);
  if (m.at_till) blank_at_till(m);
  if (build.by_box && screen_page(0) != 1) screen_page(1);
}

void copied(document_block& b) {
  nv_block& m = invoice_of(b);
  // Goes first because its answer decides about the cash and the terms, and because the loop below
  // should run over the lines that are left.
  const bool had_card_lines = drop_card_lines(m, m.at.description, m.at.line_amount);
  forget_payments(m);
  // At the till enter_tender deals with the payment further down, so just the other screens lose
  // their cash and card terms here.
  if (had_card_lines && !m.at_till) {
    clear_money(m, m.own.cash);
    take_terms(m, terms_without_card(m.at.terms.text(), usual_terms(m)));
  }
  for (int line = last_line(m); line > 0; --line) {
    part_from_job(m, line);
    if (!has_memo_terms(m)) follow_with_cost(m, line);  // as if it were typed today
  }
  mark_all_agreed(m);
  if (!m.at_till) take_discount_into_prices(m);
  constexpr amount stored_to = 10;  // of a tax rate: records have a decimal less
  // A smaller difference comes from the decimal that the record lacks and doesn't count as typed:
  // against a rate of 82500, 82504 differs by 4 and passes as the usual one, while 82510 differs
  // by 10 and is marked.
  const bool has_typed_rate = std::abs(m.tax_rate - m.places_rate) >= stored_to;
  if (has_typed_rate) mark_typed(m.at.tax_rate);
  m.tax_rate_override = 0;
  move_to_centres(posted_accounts(m), centres_in(m.own.centres), {});  // they follow the head's again
  if (!(m.terms.flags & terms_flag::paid_at_once)) clear_money(m, m.own.cash);
  if (m.at_till) {
    tell_amounts_as_they_stand(m);
    enter_tender(m);
  }
  calculate_totals(m, totals::tax_as_it_stands);
  follow_day(m);
  part_from_order(sales_orders, m, m.own.order, m.at.ordered, m.at.shipped);
  // Read after part_from_order, so that both agree with what the field holds now and not with what
  // it held before.
  m.brought_by = m.headed_by = m.own.order.link();
  note_order(m, nullptr);
  m.credited = 0;
  // A copied memo keeps its link to the invoice it credits. On any other copy both the text and
  // the link are cleared, provided the screen has the field.
  if (has_memo_terms(m) || !m.own.credited) return;
  occ_put_text(0, m.own.credited, 0, "");  // the memos are the original's
  occ_put_value(0, m.own.credited, 0, 0);
}

void add_up(document_block& b) { calculate_totals(invoice_of(b), totals::tax_as_it_stands); }

// The description -------------------------------------------------------------------------------------------

// clang-format off
constexpr document_screen screens[] = {
    {"NV",     invoice_screen::invoices, area::sales, area::sales, right_to::sales_invoices, right_to::sales_invoices, "Sales Invoice", {{"nv"}}},
    {"POS",    invoice_screen::till,     area::sales, area::sales, right_to::point_of_sale,  right_to::sales_invoices, "Sales Invoice", {{"nv"}}},
    {"ARMEMO", invoice_screen::memos,    area::sales, area::sales, right_to::sales_invoices, right_to::sales_invoices, "Credit Memo",   {{"nv"}}},
};

using text = nv::text;
using value = nv::value;
using by = found_by;
// Both count the values that lie behind a field's first one. An item has 3: serial number, lot and
// location. An account leaves out the part that the field itself holds.
constexpr int parts = composite_account::parts - 1, marks = 3;

// Designated and positional initializers can't be mixed in one row, so a row that needs not_copied
// names its members, in the order of their declaration. KO and TO don't have that flag: a copy
// arrives with them, and `copied` parts it from the order and clears the credited link itself. A
// new field that belongs to one payment or one delivery needs the flag or a step there.
constexpr document_field fields[] = {
    // Kept as they stand
    {"NV",  text::number,          by::text},
    {"OO",  text::one_time_name,   by::text},
    {"SV",  text::ship_via,        by::text},
    {"OB",  text::ordered_by,      by::text},
    {"QO",  text::ordered,         by::quantity},
    {"QS",  text::shipped,         by::quantity},
    {"DS",  text::description,     by::each_text},
    {"PC",  text::price_code,      by::text},
    {"UP",  text::unit_price,      by::price},
    {"TX",  text::taxable,         by::text},
    {"BQ",  text::customers_order, by::text},
    {"TR",  text::terms,           by::text},
    {"FO",  text::fo,              by::text},
    {"SID", text::station,         by::text},
    {"KT",  text::kit_code},  {"KP", text::component_price},  {"+-", text::kit_mark},
    {"T1",  text::t1, build.by_box ? by::text : by::nothing},
    {"FP",  text::fp},  {"T2", text::t2},  {"T3", text::t3},  {"CS", text::cs},  {"LD", text::ld},
    {"#0",  text::column_0},  {"#1", text::column_1},  {"#2", text::column_2},  {"#3", text::column_3},
    {"#4",  text::column_4},  {"#5", text::column_5},  {"#6", text::column_6},  {"#7", text::column_7},
    {"#8",  text::column_8},  {"#9", text::column_9},

    // How it was paid, which a copy wasn't
    {.label = "@TYH", .text = text::head_typed,       .not_copied = true},
    {.label = "@TYL", .text = text::lines_typed,      .not_copied = true},
    {.label = build.tendered, .text = text::tendered,          .not_copied = true},
    {.label = "CH",  .text = text::change,            .not_copied = true},
    {.label = "BY",  .text = text::paid_by,           .not_copied = true},
    {.label = "AN",  .text = text::payment_result,    .not_copied = true},
    {.label = "BN",  .text = text::payment_reference, .not_copied = true},
    {.label = "CTR", .text = text::card_reference,    .not_copied = true},
    {"CCN", text::card_number},  {"CCT", text::card_type},  {"CN", text::card_holder},
    {"AD",  text::card_address}, {"ZC",  text::card_postal_code},

    // Kept in another form (storing.cpp, showing.cpp)
    {"DT",  0, by::journal_date},
    {"NM",  0, by::journal_name},
    {.label = "SM", .search = by::name, .links = value::salesman},
    {.label = "ST", .search = by::name, .links = value::ship_to},
    {.label = "RE", .links = value::header},
    {.label = "JBL", .text = text::billed_line, .links = value::billed},
    {.label = "LN",  .text = text::order_line, .not_copied = true},
    {.links = value::job},
    {.label = "SF", .links = value::line_name_1},  // of floral firms: who ships the line,
    {.label = "S2", .links = value::line_name_2},  // who carries it,
    {.label = "XD", .links = value::line_name_3},  // and who passes it on
    {.text = text::sale_discount},  {.text = text::sold_at_till, .not_copied = true},
    {.text = text::boxes}, {.text = text::packed}, {.text = text::on_pallet}, {.text = text::packer},
    {"KO",  0, by::document,       value::order,    T_ORDER},
    {"TO",  0, by::document,       value::credited, T_INVOICE},
    {"IN",  0, by::item,           value::item, value::serial, marks},
    {"AM",  0, by::posted_credit,  text::sales_posting},
    {"TA",  0, by::posted_credit,  text::tax_posting},
    {"CA",  0, by::posted_amount,  text::cash_posting},
    {"WG",  0, by::posted_amount,  text::account_posting},
    {"AC",  0, by::posted_account, text::sales_posting,   0, parts},
    {"HC",  0, by::posted_account, text::cost_posting,    0, parts},
    {"HI",  0, by::posted_account, text::stock_posting,   0, parts},
    {"TC",  0, by::posted_account, text::tax_posting,     0, parts},
    {"TN",  0, by::posted_account, text::account_posting, 0, parts},
    {"CC",  0, by::posted_account, text::cash_posting,    0, parts},
    {"XR",  0, by::function},  {"GT", 0, by::function},  {"UC", 0, by::function},
    {.label = "GP", .behind = parts - 1},
    {.label = "OD", .search = by::date,         .not_copied = true, .day = nv::fixed::order_date},
    {.label = "SD", .search = by::date,         .not_copied = true, .day = nv::fixed::ship_date},
    {.label = "PD", .search = by::fixed_amount, .source = nv::fixed::paid.field,       .not_copied = true},
    {.label = "FL", .search = by::flags,                                               .not_copied = true},
    {.label = "DD",                             .not_copied = true, .day = nv::fixed::dd},
    {.label = "CR",                             .not_copied = true, .links = value::receipts},
};
// A row too many stops the build; the limit then has to be raised along with the table.
static_assert(std::size(fields) <= most_document_fields);

constexpr document_print prints[] = {
    {'8', "prt115", "NV", {}, "pos_40"},
    {'9', "prt155", "KO", {key::down, key::down, 'I', key::down, '1'}},
    {'A', "prt155", "KO", {key::down, key::down, 'I', key::down, '2'}},
};

using namespace pick_format;
constexpr document_column columns[] = {
    {"Date",        60,  visible | centred | date},
    {"Invoice",     90,  visible | left},
    {"Name",        140, visible | left},
    {"Description", 190, visible | left},
    {"Amount",      90,  visible | on_point | number | money},
};
// clang-format on

}

// The shared document code works through these hooks. It hands over a document_block, which
// `started`, `blanked` and `copied` turn into the invoice's own block with invoice_of. The lambdas
// capture nothing, so whatever they need has to be in the block. In .store the card payment comes
// after store_invoice and is skipped when that gives false.
constexpr document invoice_document{
    .code = "NV",
    .version = "14.2(D)",
    .screens = screens,
    .table = T_INVOICE,
    .series_key = "nv",
    .number = "NV",
    .date = "DT",
    .flag_letters = "FL",
    .fields = fields,
    .first_own_column = nv::text::column_0,
    .flags = nv::fixed::flags,
    .memorized = build.memorizes ? nv::value::memorized : 0,
    .journal = true,
    .follows_source =
        [](document_block& b) {
          return follow_rate_of_credited(b, credited_sale(invoice_of(b)).get(), nv::text::currency);
        },
    .refile_right = may::refile,
    .delete_right = may::remove_document,
    .prints = prints,
    .columns = columns,
    .lines = {"Invoice",
              "IN",
              {"QO", "QS", "IN", "DS", "UP", "AM"},
              {value::item, value::serial, value::lot, value::location}},
    .started = started,
    .blanked = blanked,
    .show = show_invoice,
    .check = check_invoice,
    .row = invoice_row,
    .refuses = refuses_invoice,
    .compare = compare_invoice,
    .turned = is_credit_memo,
    .totals = add_up,
    .copied = copied,
    .may_undo = may_undo_invoice,
    .closing =
        [](document_block& b) {
          if (invoice_of(b).at_till) pole_idle();
        },
    .shown = show_in_its_currency,
    .linked = linked_documents,
    .prepare =
        [](document_block& b, deed d) {
          // Runs before the deed, and a false stops it. The test of the order belongs to filing
          // and the counted one to deleting; goods and certificates are looked at for each deed
          // that gets that far, and are told which it is.
          nv_block& m = invoice_of(b);
          if (d == deed::file && !order_is_as_noted(m, m.own.order)) return false;
          if (d == deed::remove && !may_delete_counted(m)) return false;
          if (!goods_are_there_for(m, d)) return false;
          // An invoice that comes back from being void has to pass again for delivery, credit, the
          // goods it credits and the deposit. The first that says no ends the row, so the later
          // questions aren't put.
          if (d == deed::unvoid && !(may_deliver_again(m) && may_credit(m) &&
                                     may_credit_again(m, nv::text::sold_there) && may_use_deposit_again(m)))
            return false;
          return certificates_stay_covered(m, d);
        },
    .copied_unprinted = true,
    .save_keys_stay = !build.memorizes,
    .unpost = unpost_invoice,
    .voided = post_refund,
    .store = [](filing& f) { return store_invoice(f) && store_card_payment(f); },
    .costs_anew = cost_anew,
};

void keep_memo_terms(nv_block& m) {
  // is_no_memo excuses the memo screen alone; a named sale, or a stored credit memo opened at the
  // till, gets the terms in spite of it.
  const bool is_one = (m.screen->mode == invoice_screen::memos && !m.is_no_memo) || named_sale(m) ||
                      (m.at_till && is_credit_memo(m.working_record));
  // did_it_change_nv calls this whenever a cell was edited, so terms that are a memo's already
  // must be left alone, or the suffix would be added again with each edit.
  if (!is_one || m.terms.flags & (terms_flag::credit_memo | terms_flag::debit_memo)) return;
  // The suffix goes behind what was there: N30 is read as N30,CRMEMO, so the terms of payment
  // aren't replaced.
  m.at.terms.put(read_terms(m, m.at.terms.text() + ",CRMEMO"));
  m.credit_memo_terms = true;
}

// Exports ---------------------------------------------------------------------------------------------------

int ini() { return open_document(invoice_block(), invoice_document); }

int did_it_change_nv() {
  nv_block& m = invoice_block();
  // Someone may have typed over the terms; this puts the memo's part back after the edit.
  if (cell_edited(m)) keep_memo_terms(m);
  return 0;
}

int invoice_field() {
  // The lead of a scan arrives as if typed, so it is looked for before the text is taken for an
  // invoice number.
  if (scanner_lead_typed())
    start_scan(invoice_block());
  else
    number_entered(invoice_block());
  return 0;
}

int date_field() {
  nv_block& m = invoice_block();
  // Returns before date_entered, which would otherwise get the scanner's lead as a date.
  if (scanner_lead_typed()) {
    start_scan(m);
    return 0;
  }
  date_entered(m);
  if (was_edited()) day_typed(m);
  return 0;
}

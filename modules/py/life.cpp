// The document "paycheck", its labels, and what screens and other modules call.
#include <utility>

#include "alerts/alerts.h"
#include "bookkit/bookkit.h"
#include "exports.h"
#include "key_codes.h"
#include "modules/document/bound.h"
#include "modules/document/pay_rates.h"
#include "modules/document/typed.h"
#include "modules/paying/labels.h"
#include "prompt_entry.h"
#include "py.h"
#include "rightskit/rightskit.h"
#include "screen/screen.h"
#include "seriesdefs/seriesdefs.h"
#include "tables/cd.h"
#include "tables/screen.h"

namespace {

using at = pay_fields;
// clang-format off
constexpr known_label<at> labels[] = {
    {"NO",  &at::number},
    {"DT",  &at::check_date},
    {"ED",  &at::period_end},
    {"#",   &at::address,         optional},
    {"FL",  &at::flags},
    {"ST",  &at::state},
    {"PE",  &at::period},
    {"DP",  &at::department,      optional},
    {"JB",  &at::job,             optional},
    {"GB",  &at::centre,          optional, account_values},
};
constexpr auto all_labels = labels_of(labels, check_labels, tax_labels);

constexpr document_screen screens[] = {
    {"PY", 0, area::payroll, area::payroll, right_to::paychecks, right_to::paychecks, "Payroll Check",
     {{.module = "py", .key = "no", .kind = 2, .begins = "D1"},
      {.module = "py", .key = "no", .kind = 3, .begins = "C1"},
      {"cd", "no", 1},
      {"py"},
      {"cd"}}},
};

using text = py::text;
using value = py::value;
using by = found_by;
// A composite account counts the account itself as one of its parts, so what can be searched
// beside it is one less. store_check fills those others from index 1 on.
constexpr int parts = composite_account::parts - 1;

// What has no text of its own is kept by support/payroll; a search finds it there.
constexpr document_field fields[] = {
    {"NO",  text::number,       by::text},
    {"#0",  text::column_0,     by::text},  {"#1", text::column_1, by::text},  {"#2", text::column_2, by::text},
    {"#3",  text::column_3,     by::text},  {"#4", text::column_4, by::text},  {"#5", text::column_5, by::text},
    {"#6",  text::column_6,     by::text},  {"#7", text::column_7, by::text},
    {"MM",  text::mm,           by::text},
    {.label = "@TYH", .text = text::head_typed, .not_copied = true},

    {.label = "@TYW", .text = text::wages_typed, .not_copied = true},
    {"UN",  0, by::each_number, text::units},
    {"UD",  0, by::each_text,   text::description},
    {"RT",  0, by::each_number, text::rate},
    {"CD",  0, by::flags,       text::line_code},
    {"WC",  0, by::each_text,   text::wage_code},
    {"CM",  0, by::each_text,   text::cm},
    {"ES",  0, by::each_text,   text::es},
    {"DP",  0, by::text,        text::department},
    {"JB",  0, by::text,        text::job},
    {"ST",  0, by::text,        text::state},
    {"PE",  0, by::text,        text::pay_period},
    {"MO",  0, by::text,        text::memo},
    {"W21", 0, by::each_text,   text::before_tax_year_end},
    {"W22", 0, by::each_text,   text::contribution_year_end},
    {"W23", 0, by::each_text,   text::deduction_year_end},

    {"DT",  0, by::journal_date},
    {"NM",  0, by::journal_name},
    {"ED",  0, by::date,            py::fixed::date.field},
    {"GP",  0, by::posted_amount,   text::gross_posting},
    {"GA",  0, by::posted_account,  text::gross_posting, 0, parts},
    {"FI",  0, by::posted_credit,   text::federal_posting},
    {"EI",  0, by::posted_amount,   text::ei_posting},
    {"FC",  0, by::posted_credit,   text::fc_posting},
    {"ME",  0, by::posted_credit,   text::me_posting},
    {"NV",  0, by::posted_credit,   text::state_posting},
    {"SD",  0, by::posted_credit,   text::sd_posting},
    {"SU",  0, by::posted_credit,   text::su_posting},
    {"OT1", 0, by::posted_credit,   text::ot1_posting},
    {"OT2", 0, by::posted_credit,   text::ot2_posting},
    {"LI",  0, by::posted_credit,   text::local_posting},
    {"BT",  0, by::posted_credit,   text::before_tax_posting},
    {"BA",  0, by::posted_account,  text::before_tax_posting, 0, parts},
    {"PC",  0, by::flags,           text::before_tax_flags},
    {"OD",  0, by::posted_credit,   text::deduction_posting},
    {"OA",  0, by::posted_account,  text::deduction_posting, 0, parts},
    {"EA",  0, by::posted_amount,   text::contribution_posting},
    {"EG",  0, by::posted_account,  text::contribution_posting, 0, parts},
    {"EC",  0, by::posted_account,  text::contribution_posting, 0, parts},
    {"NP",  0, by::posted_credit,   text::net_posting},
    {"NA",  0, by::posted_account,  text::net_posting, 0, parts},
    {.label = "WG", .search = by::function, .not_copied = true},
    {.label = "FL", .search = by::flags,    .not_copied = true},
    {"TE",  0, by::function},
};

constexpr document_print prints[] = {{'2', "prt106", "NO"}};

using namespace pick_format;
// check_row returns its four texts in this order: date, number, name, net. A column added or moved
// here has to be added or moved there, too.
constexpr document_column columns[] = {
    {"Date",  70,  visible | centred | date},
    {"Check", 90,  visible | left},
    {"Name",  180, visible | left},
    {"Net",   90,  visible | on_point | number | money},
};
// clang-format on

// Deposits and cash have numbers of their own where a series is set, other checks where they don't share
// those of checks to vendors: 0.
int kind_of_number(const document_block& b) {
  const int way = pay_series(b);
  char own[100] = "";
  // The setting has to be found and to hold a text. A deposit whose series was never set falls
  // through to the next line and gets its number as a paper check does.
  if (way != paid_by::check && get_module_setting(b.database, "py", "no", way, nullptr, own) && *own)
    return way;
  // number_taken looks at the same flag and searches the checks to vendors where it is set. The
  // two have to agree on whether the numbers are shared.
  return get::global.company_flags & company_bit::shared_check_numbers ? paid_by::check : 0;
}

// The fields have to be found and the rules read before the last line can show the decimals of the
// rate. The rules stay in the block: blanked and show_check take `detail` from there.
void started(document_block& base) {
  py_block& b = py_of(base);
  find_fields(b.at, labels);
  find_check_fields(b.at);
  b.rules = read_pay_rules(b.system_defaults);
  show_rate_decimals(b.at.rate, b.rules.rate_decimals);
}

// Whoever pays several employees goes on with the dates of the check before.
void offer_dates(const py_block& b) {
  // Say a check is filed today with the 15th as its date and the 12th as the end of its period:
  // the next new one offers the 15th and the 12th, whoever it is for. Tomorrow paid_today differs
  // from today_day, and both fields offer tomorrow's date.
  const bool goes_on = b.paid_today == b.today_day;
  b.at.check_date.put_day(goes_on ? b.paid_on : b.today_day);
  b.at.period_end.put_day(goes_on ? b.paid_up_to : b.today_day);
}

// Takes away what the check before left in the block, such as its answers, refusals, typed amounts
// and employee. What isn't reset here goes on into the next new check. The dates noted by
// keep_dates and the rules do so, as offer_dates and `detail` need them.
void blanked(document_block& base) {
  py_block& b = py_of(base);
  b.refused = {};
  b.name_refused = b.was_asked = b.follows = b.terminates = b.reopens_ticket = false;
  b.told_both_sources = b.told_made_up = false;
  b.counts_in_month = true;
  b.shows_posted = false;
  // show_check may have set 'S' here for a stored check although the rule is 'N'. A new check goes
  // by the rule again.
  b.detail = b.rules.detail;
  b.gone = gone_line::none;
  b.copied_line = 0;
  b.employee = b.filled_for = 0;
  b.typed_over = {};
  b.typed_taxes = {};
  forget_left_checks(b);
  *b.fault = 0;
  offer_dates(b);
  b.at.is_final.put("N");
  // The number on offer is still that of a direct deposit, if the check before was one.
  b.number_refresh_time = 0;
  if (b.new_count) refresh_number(b);
  b.at.cash.put_account(company_account(b, defaults::accounts::payroll_cash));
  put_usual_parts(b, {.centres = {get::global.default_centre}});
}

// The copy pays the same lines once more, by what the year has come to since.
void copied(document_block& base) {
  py_block& b = py_of(base);
  b.was_asked = false;
  b.counts_in_month = true;
  b.typed_over = {};
  forget_left_checks(b);
  offer_dates(b);
  // The dates come first, then the taxes as of today, and compute_check last, so that it reckons
  // with both.
  tax_as_of_today(b);
  compute_check(b);
}

// Checks to vendors may be drawn on the same forms.
const char* number_taken(const document_block&, const char* number) {
  const bool shared = get::global.company_flags & company_bit::shared_check_numbers;
  // The text returned names what has the number already; null means that nothing stands in its
  // way. Without the shared flag the vendors' checks aren't looked up, since the same number may
  // then stand in both series.
  return shared && get::find_exact(T_CD, cd::index::number, number) ? "Disbursement" : nullptr;
}

const char* refuses(const document_block&, const record_buffer* check, bool) {
  const bool own_only = get::global.option_flags & option_bit::own_employees_only;
  const mlDMA employee = occ_value(check, value::employee, 1);
  return own_only && employee && !user_may_access(employee) ? "You may not see this employee." : nullptr;
}

// Filing is divided among four of these functions: check_paycheck refuses or accepts what is
// typed, prepare_paycheck asks the last questions, unpost_check takes an old posting back and
// store_check writes the new one. The last two see the block only as const, through the filing's
// notes, so the answers they need have to be left there before.
constexpr document paycheck_document{
    .code = "PY",
    .version = "14.2(C)",
    .screens = screens,
    .table = T_PY,
    .series_key = "no",
    .number = "NO",
    .date = "DT",
    .flag_letters = "FL",
    .fields = fields,
    .first_own_column = text::column_0,
    .flags = py::fixed::flags,
    .memorized = 0,
    .journal = true,
    .refile_right = may::refile,
    .delete_right = may::remove_document,
    .prints = prints,
    .columns = columns,
    .lines = {.whose = "Paycheck",
              .item = nullptr,
              .columns = {"UN", "UD", "RT", "CD"},
              .optional = true},  // a time ticket pays alone, too
    .started = started,
    .blanked = blanked,
    .show = show_check,
    .check = check_paycheck,
    .row = check_row,
    .refuses = refuses,
    .compare = compare_check,
    .totals = nullptr,
    .copied = copied,
    .day_changed = [](document_block& b) { offer_dates(py_of(b)); },
    .may_undo = nullptr,
    .closing = [](document_block& b) { forget_left_checks(py_of(b)); },
    .shown = nullptr,
    .linked = linked_records,
    .called = "Paycheck",
    .series_kind = kind_of_number,
    .number_taken = number_taken,
    .prepare = prepare_paycheck,
    .f10_leads_on = true,
    .copied_unprinted = true,
    .unpost = unpost_check,
    .store = store_check,
};

// Exports ---------------------------------------------------------------------------------------------------

using on_check = document_exports<py_screen>;

int ini() {
  py_block& b = py_screen();
  if (!open_document(b, paycheck_document)) return 0;
  // If the payroll year isn't current, the screen closes at once: the employees' totals must first
  // be made anew under "Payroll Maintenance". The result is 0 whichever way it goes.
  if (payroll_year_is_current(b.database)) return 0;
  close_document(&b);
  return 0;
}

// Its time ticket was corrected after it had been paid. Whoever files the check again, as he was told to,
// needn't change anything else.
void take_up_corrected_ticket(py_block& b) {
  const bool is_void = fixed_int(b.working_record, py::fixed::flags) & py::flags::voided;
  // A ticket that came to 400.00 when the check was filed and comes to 440.00 now makes the two
  // differ, and the check then counts as edited without a key being touched. New checks, void ones
  // and those with stored_loaded set are left as they are.
  if (b.doc_address && !b.stored_loaded && !is_void &&
      !pays_what_it_did(b.database, b.working_record, b.stored_tj))
    document_edited(b);
}

// A check has gone from a year that is over, or is another one now, and others have counted toward its
// limits. The next one takes the place of what is on the screen once that `is_done`, unless it's a copy.
void bring_up_settling_check(py_block& b, bool is_done) {
  const bool may_tell = b.screen && is_done;
  // Has to run before settles_year is read, because it may set it.
  if (may_tell) tell_limits_still_open(b);
  // Taken out and set to 0 in one step, so that the check comes up once at most, also where one of
  // the conditions below stops it.
  const mlDMA next = std::exchange(b.settles_year, 0);
  // The order counts: show_document replaces what is on the screen, so it may run only after
  // `changed` has shown that no copy stands there. Opening the check for change comes last, and if
  // that fails, nothing is recomputed.
  if (!next || !may_tell || b.changed || !show_document(b, next) || !document_edited(b)) return;
  // tell_limits_still_open compares the next check that is filed with this, to know whether it was
  // the one brought up.
  b.came_up = next;
  compute_check(b);
}

void file(py_block& b) {
  take_up_corrected_ticket(b);
  const bool is_done = file_document(b);
  bring_up_settling_check(b, is_done);
}

void undo_check(py_block& b) {
  void_or_delete(b);
  // The result is read from the block: an address that still stands means that the check wasn't
  // undone. Then settles_year is only emptied, and the check stays on the screen.
  const bool is_done = !b.doc_address;
  bring_up_settling_check(b, is_done);
}

// The key that files and stays lifts a void: the check stands again as it was stored.
void save(py_block& b) {
  const bool is_void = fixed_int(b.working_record, py::fixed::flags) & py::flags::voided;
  // Kept now, because undo_check leaves no address of this check behind when it succeeds.
  const mlDMA address = b.doc_address;
  if (is_void && current_pws()->last_key == key::f11) {
    undo_check(b);
    // No address means that the void was lifted and no settling check came up, so the same check
    // is shown again as it stands now. If another one came up, it keeps the screen.
    if (!b.doc_address) show_document(b, address);
    return;
  }
  take_up_corrected_ticket(b);
  const bool is_done = save_key(b);
  bring_up_settling_check(b, is_done);
}

// One that was typed by mistake is the usual again. Whoever empties that wants none.
static void renew_emptied_department(const py_block& b) {
  const field at = b.at.department;
  if (!at.is_current() || !was_edited() || !at.empty()) return;
  const std::string usual = text_in(read_of(b.database, T_EMPLOYEE, b.employee).get(), emp::text::department);
  // Say the usual is 20 and 35 was typed. Emptying the field brings back 20. Emptying it once more
  // finds 20 in before_text, equal to the usual, and leaves the field empty.
  if (usual == current_pws()->before_text) return;
  forget_typed(at);
  at.put(usual);
}

int did_it_change() {
  py_block& b = py_screen();
  if (!b.screen || !cell_edited(b)) return 0;
  renew_emptied_description(b);
  renew_emptied_department(b);
  return note_copied_line();
}

// clang-format off
constexpr module_export exports[] = {
    {1,  "ini_G_py", ini},
    {2,  "next", on_check::call<browse_documents, browse::next>},
    {3,  "previous", on_check::call<browse_documents, browse::previous>},
    {4,  "group", on_check::call<browse_documents, browse::list>},
    {5,  "setkey", on_check::call<set_key>},
    {6,  "clear", on_check::call<clear_document>},
    {7,  "view", on_check::view},
    {8,  "savefile", on_check::call<save>},
    {9,  "quit", on_check::quit},
    {10, "file", on_check::call<file>},
    {11, "delet", on_check::call<undo_check>},
    {12, "name", name_field},
    {13, "pick_wage_code", wage_code_field},
    {14, "wages", wages_field},
    {15, "deductions", tax_field},
    {16, "match_fica", match_fica},
    {17, "pretax_ded_flag", plan_field},
    {18, "get_ttf_values", give_formula_values},
    {19, "put_ttf_result", take_formula_result},
    {20, "py_mmd", on_check::call<hand_over_next>},
    {21, "did_it_change", did_it_change},
    {22, "set_checkno", series_number},
    {23, "number", on_check::call<number_entered>},
    {24, "account", account_field},
    {25, "date", date_field},
    {26, "flag", flag_field},
    {27, "disbursements", share_field},
    {28, "superedit_tj", on_check::call<show_journal>},
    {29, "say_void", on_check::call<repaint_void_stamp>},
    {30, "update_no", on_check::call<refresh_number>},
    {31, "delete_line", line_deleted},
    {32, "follow_lines", follow_lines},
    {33, "deduction", deduction_field},

    {40, "start_maintenance", start_maintenance},
    {41, "repost_totals", repost_totals},
};
// clang-format on

}

py_block& py_screen() { return own_block<py_block>(M_PY); }

// C linkage keeps the name unmangled, and the attribute makes it visible outside the shared
// library, so that it can be looked up by name.
extern "C" [[gnu::visibility("default")]] const module_table* module_exports() {
  // Static, because the caller gets a pointer that has to outlive this call. The number of labels
  // goes along, since data() alone doesn't tell it.
  static const module_table table{"py", exports, std::size(exports), all_labels.data(),
                                  std::size(all_labels)};
  return &table;
}

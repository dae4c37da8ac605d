// The screen from its start to its end, its labels, and what it binds.
#include <utility>

#include "alerts/alerts.h"
#include "alerts/choices.h"
#include "bookkit/bookkit.h"
#include "exports.h"
#include "get/common.h"
#include "modules/document/bound.h"
#include "modules/document/pay_rates.h"
#include "modules/paying/labels.h"
#include "pybatch.h"
#include "rightskit/rightskit.h"
#include "screen/screen.h"

namespace {

// clang-format off
constexpr known_label<pay_fields> head_labels[] = {
    {"NO",  &pay_fields::number},
    {"DT",  &pay_fields::check_date},
    {"ED",  &pay_fields::period_end},
    {"#",   &pay_fields::address},
    {"ST",  &pay_fields::state},
    {"PE",  &pay_fields::period},
    {"DP",  &pay_fields::department},
    {"JB",  &pay_fields::job},
};
// These four narrow whom F4 takes. A selection copies their texts once when it starts, so one run
// holds to one set of filters.
constexpr known_label<filter_fields> filter_labels[] = {
    {"ODP", &filter_fields::department},
    {"OPE", &filter_fields::period},
    {"OST", &filter_fields::state},
    {"ODD", &filter_fields::deposits},
};
// L0 to L9 are filled for each row that shows, by put_row; the bar, count and total stand once and
// come from show_sums.
constexpr known_label<row_fields> row_labels[] = {
    {"L0",  &row_fields::mark},
    {"L1",  &row_fields::name},
    {"L2",  &row_fields::gross},
    {"L3",  &row_fields::federal},
    {"L4",  &row_fields::social},
    {"L5",  &row_fields::state},
    {"L6",  &row_fields::disability},
    {"L7",  &row_fields::before_tax},
    {"L8",  &row_fields::others},
    {"L9",  &row_fields::net},
    {"LB",  &row_fields::bar},
    {"CN",  &row_fields::count},
    {"TN",  &row_fields::total},
};
// clang-format on
constexpr auto all_labels = labels_of(head_labels, filter_labels, row_labels, check_labels, tax_labels);

// Without the module or the right to file there is no screen. The special right is merely noted on
// the task: whoever lacks it still gets in.
bool may_open() {
  PWS* task = current_pws();
  if (!user_has_module(area::payroll) || !user_has_right(area::payroll, right_to::payroll_batch, may::file))
    return false;
  const flag_scope quiet(task, flag::quiet);
  if (user_has_right(area::payroll, right_to::payroll_batch, may::special)) task->raise(flag::special_right);
  return true;
}

// Comes before read_settings, which already sets the decimals of a field found here. The fields of
// b.at come in two parts: the head from the table above, others by find_check_fields.
void find_all_fields(pybatch_block& b) {
  find_fields(b.at, head_labels);
  find_fields(b.only, filter_labels);
  find_fields(b.rows, row_labels);
  find_check_fields(b.at);
}

// The new record is read and stands in the block before the old one is released, so the block
// never points to a released one. The rules are read from that record, and the rate field then
// follows the rules.
void read_settings(pybatch_block& b) {
  rcdmp(std::exchange(b.system_defaults, rcone(b.database, defaults::record)));
  take_settings(b.system_defaults);
  b.rules = read_pay_rules(b.system_defaults, true);
  show_rate_decimals(b.at.rate, b.rules.rate_decimals);
}

// The screen may have been open since the last payday.
int follow_day() {
  pybatch_block& b = batch_screen();
  PWS* task = current_pws();
  // Only an empty list with nothing typed moves on to a new day. Once paychecks stand in it, its
  // dates and settings stay as they were when it was made.
  if (!b.list || b.list->count() || b.today_day == today() || task->has(flag::changed)) return 0;
  read_settings(b);
  // The old day is still needed below, to tell a proposed date from one that was typed.
  const std::uint16_t before = std::exchange(b.today_day, today());
  for (const field date : {b.at.check_date, b.at.period_end}) {
    // A date that differs from the old day is the user's and stays. Opened on the 4th, with the
    // period end typed as the 1st: on the 5th the check date becomes the 5th and the period end is
    // still the 1st.
    if (date.day() != before) continue;
    date.put_day(b.today_day);
    // The field that the cursor is in has its text in the edit buffer as well, which would
    // otherwise go on holding the old day.
    if (date.is_current()) text_copy_max(task->edit_text, date.text().c_str(), sizeof task->edit_text - 1);
    prompt(date.is_current() ? prompt_op::current_look : prompt_op::normal | prompt_op::data, date);
  }
  return 0;
}

// Each step needs those before it: the settings need the database and the fields, the blank batch
// needs the settings and the list. A refusal before the list is made leaves it null, which
// follow_day and may_quit take as nothing to do.
int ini() {
  PWS* task = current_pws();
  pybatch_block& b = batch_screen();
  task->module_code = "PYBATCH";
  register_version("14.2(C)", "PYBATCH");
  if (!is_screen("PYBATCH")) return 0;
  if (!may_open()) return popscreen();
  b.database = task->task_database;
  find_all_fields(b);
  read_settings(b);
  if (!payroll_year_is_current(b.database)) return popscreen();
  {
    const flag_scope quiet(task, flag::quiet);
    b.period_override = user_has_right(area::ledger, right_to::periods, may::special);
  }
  task->date_prompt = b.at.check_date;
  task->raise(flag::search_on_keys);  // F4 and Shift+F3 don't browse here: what was typed counts
  b.list = new batch_list;
  if (!b.list->create_file()) {
    show_alert(alert::refusal, "Can't open temp file");
    return popscreen();
  }
  begin_batch(b);
  return 0;
}

// The user's No keeps the screen, also when the whole station is being closed.
bool may_quit(const pybatch_block& b) {
  constexpr std::uint16_t asked_to_end = 1;
  PWS* task = current_pws();
  if (!b.list || !b.list->checks) return true;
  // The closing flag is down just while the question stands. After a No, quit_batch lowers it for
  // good.
  const flag_scope asking(task, flag::asking), not_yet(task, flag::system_closing, false);
  if (ask_yes_no(message::caution | message::loses_work, "!There are item lines!\nQuit anyway")) return true;
  std::uint16_t state = asked_to_end;
  // Takes back the station's closing only if it has come no further than asking, which is 1. With
  // any other value the exchange fails and the state stays as it is.
  get_global_record()->shutdown_state.compare_exchange_strong(state, 0);
  return false;
}

// clang-format off
constexpr module_export exports[] = {
    {1,  "version_info", document_exports<batch_screen>::standard_build},
    {2,  "pybatch_ini", ini},
    {3,  "checknumber", check_number},
    {4,  "enddate", check_date},
    {5,  "units", line_wages},
    {6,  "amount", share_field},
    {7,  "account", line_account},
    {8,  "otherded", tax_field},
    {9,  "pybatch_quit", quit_batch},
    {10, "employee", employee_field},
    {11, "move", move_in_list},
    {12, "pybatch_toggle", change_focus},
    {13, "leave_hilited", line_entered},
    {14, "state", remind_to_select},
    {21, "get_ttf_values_hs", give_formula_values},
    {22, "put_ttf_result_hs", take_formula_result},
    {23, "mouse_click", line_clicked},
    {24, "select", select_employees},
    {26, "file", file_batch},
    {27, "removeemp", remove_line},
    {28, "swap", swap_lines},
    {29, "addemp", add_line},
    {30, "include_dirdep", include_deposits},
    {31, "final_paycheck", line_edited},
    {32, "pybatch_make_report_data", make_report_data},

    {40, "cash_account", cash_account},
    {41, "match_fica", match_fica},
    {42, "pretax_ded_flag", plan_field},
    {43, "delete_line", line_deleted},
    {44, "follow_lines", follow_lines},
    {45, "scroll", scroll_list_by_bar},
    {46, "did_it_change", line_edited},
    {47, "register", show_register},
    {48, "note_copied_line", note_copied_line},
    {49, "follow_day", follow_day},
};
// clang-format on

}

pybatch_block& batch_screen() { return own_block<pybatch_block>(M_PYBATCH); }
// The same block seen as its base, so that code written for a pay_block works on the batch's
// fields.
pay_block& pay_screen() { return batch_screen(); }

// After a No nothing is released and the screen goes on. Otherwise the list is set to null as it
// is deleted, so that whoever still asks for it finds none.
int quit_batch() {
  PWS* task = current_pws();
  pybatch_block& b = batch_screen();
  if (!may_quit(b)) {
    task->lower(flag::system_closing);
    task->reqevent = field_event::enter;
    task->raise(flag::jump);
    return 0;
  }
  delete std::exchange(b.list, nullptr);
  forget_left_checks(b);
  rcdmp(std::exchange(b.system_defaults, nullptr));
  WarnPWSLockSet();
  return popscreen();
}

// Does nothing while lines stand in the list: two checks of one batch must not follow different
// rules.
void follow_settings(pybatch_block& b) {
  if (!b.list->count()) read_settings(b);
}

// The list is emptied first, since the drawing at the end reads it. With top and current at 0,
// show_line(b, 1) makes both 1, sees that top has moved and draws all rows blank.
void begin_batch(pybatch_block& b) {
  b.list->clear();
  b.refused = {};
  b.told_to_select = b.told_both_sources = b.changed = b.number_typed = b.end_typed = false;
  b.current = b.top = 0;
  b.today_day = today();
  // Both dates get the very day that is kept in today_day; follow_day later knows an untouched
  // date by that.
  for (const field date : {b.at.check_date, b.at.period_end}) date.put_day(b.today_day);
  b.only.period.put(company_text(b, defaults::settings::pay_frequency).substr(0, 1));
  b.only.state.put(company_text(b, defaults::settings::state));
  // Who has paid one department goes on with everybody.
  for (const field of_last_batch : {b.only.department, b.only.deposits}) of_last_batch.put("");
  propose_cash_account(b);
  settle_broken_batches(b);
  include_deposits();
  show_line(b, 1);
  show_rows(b);
  b.at.check_date.go();
}

// C linkage and default visibility keep the name plain and findable from outside the library. The
// table is static, as are the arrays it points to, so the pointer stays good after the return.
extern "C" [[gnu::visibility("default")]] const module_table* module_exports() {
  static const module_table table{"pybatch", exports, std::size(exports), all_labels.data(),
                                  std::size(all_labels)};
  return &table;
}

// The document "time ticket", its labels, and what screens and other modules call.
#include "bookkit/bookkit.h"
#include "exports.h"
#include "get/common.h"
#include "modules/document/bound.h"
#include "modules/document/labels.h"
#include "modules/document/pay_rates.h"
#include "rightskit/rightskit.h"
#include "tables/name.h"
#include "wg.h"

namespace {

using at = ticket_fields;
// clang-format off
constexpr known_label<at> labels[] = {
    {"NM",  &at::employee},
    {"#",   &at::address,         optional},
    {"SD",  &at::first_day},
    {"ED",  &at::last_day},
    {"FI",  &at::is_final,        optional},
    {"CH",  &at::paycheck,        optional},
    {"JN",  &at::entry,           optional},
    {"FL",  &at::flags},
    {"TH",  &at::total_hours},
    {"TW",  &at::total_wages,     optional},

    {"DT",  &at::date},
    {"TF",  &at::from},
    {"WG",  &at::to},
    {"UN",  &at::hours},
    {"RT",  &at::rate},
    {"CD",  &at::kind},
    {"CW",  &at::wage_code},
    {"DS",  &at::description},
    {"GL",  &at::account,         !optional, account_values},
    {"SO",  &at::split_off,       optional},
    {"TOG", &at::typed_together,  optional},

    {"CA",  &at::category},
    {"WC",  &at::work_code},
    {"JCS", &at::cost},
    {"JAM", &at::charge},
    {"JMG", &at::charge_typed,    optional},
    {"JBD", &at::billed,          optional},
    {"JBQ", &at::billed_hours,    optional},
    {"JBU", &at::burden,          optional},
    {"JCG", &at::cost_account,    optional},
    {"JSG", &at::sales_account,   optional},
};
// Kept as a constant of its own because module_exports hands out a pointer into it. It derives
// from the same table that started gives to find_fields, so a label added there reaches both.
constexpr auto all_labels = labels_of(labels);

constexpr document_screen screens[] = {
    {"TIMETICKET", 0, area::time_tickets, area::payroll, right_to::time_tickets, right_to::time_tickets,
     "Time Ticket", {}},
};

using text = timeticket::text;
using value = timeticket::value;
using by = found_by;
constexpr int parts = composite_account::parts - 1;

// Labels such as AD, @TYL and #0 to #9 stand only here: they have no entry in the table above, so
// started binds no member of ticket_fields to them. FI and TH have no text slot (0) and are
// searched by function. Entries marked not_copied include the links to the paycheck and the labour
// entry and what was billed.
constexpr document_field fields[] = {
    {.label = "NM",  .search = by::name, .links = value::employee},
    {.label = "SD",  .search = by::date, .day = timeticket::fixed::first_day},
    {.label = "ED",  .search = by::date, .day = timeticket::fixed::last_day},
    {.label = "CH",  .search = by::document, .second = T_PY, .not_copied = true, .links = value::paycheck},
    {.label = "JN",  .search = by::document, .second = T_JN, .not_copied = true, .links = value::labour_entry},
    {.label = "FL",  .search = by::flags, .not_copied = true},
    {"FI",  0, by::function},
    {"TH",  0, by::function},

    {"DT",  text::date,         by::each_text},
    {"TF",  text::time_from,    by::each_text},
    {"WG",  text::time_to,      by::each_text},
    {"UN",  text::hours,        by::each_number},
    {"RT",  text::rate,         by::each_number},
    {"CD",  text::pay_code,     by::flags, text::pay_code},
    {"CW",  text::wage_code,    by::each_text},
    {"DS",  text::description,  by::each_text},
    {.label = "GL",  .search = by::account, .source = value::account, .behind = parts, .jobs = value::job},
    {"SO",  text::split_off},
    {.label = "TOG", .text = text::typed_together, .not_copied = true},
    {"WC",  text::work_code,    by::each_text},
    {"AD",  text::ad,           by::each_text},
    {"JCS", text::job_cost},
    {"JAM", text::job_charge},
    {"JMG", text::charge_typed},
    {.label = "JBD", .text = text::job_billing,     .not_copied = true},
    {.label = "JBQ", .text = text::billed_quantity, .not_copied = true},
    {.label = "JBU", .text = text::burden,          .not_copied = true},
    {.label = "@TYL", .text = text::lines_typed,    .not_copied = true},
    {.label = "CA",  .links = value::labour_category},
    {.label = "JCG", .links = value::job_cost_account},
    {.label = "JSG", .links = value::job_sales_account},
    {"#0",  text::column_0,     by::text},  {"#1", text::column_1, by::text},  {"#2", text::column_2, by::text},
    {"#3",  text::column_3,     by::text},  {"#4", text::column_4, by::text},  {"#5", text::column_5, by::text},
    {"#6",  text::column_6,     by::text},  {"#7", text::column_7, by::text},  {"#8", text::column_8, by::text},
    {"#9",  text::column_9,     by::text},
};

using namespace pick_format;
constexpr document_column columns[] = {
    {"ID No.",     90,  visible | left},
    {"Name",       200, visible | left},
    {"Start Date", 80,  visible | centred | date},
    {"End Date",   80,  visible | centred | date},
};
// clang-format on

// "800/1200/4000". What is left out has no limit.
overtime_limits read_limits(const record_buffer* company) {
  char text[100] = "";
  // Limits are hundredths of an hour, like the hours of the lines. Without a setting, hours above
  // 8 a day are overtime, those above 12 a day count double, and the week's limit is 40.
  if (!get_setting(company, 0, "OVE", text) || !*text) return {800, 1200, 4000};
  // A negative limit means none: the overtime code tests for >= 0 before it compares. Starting
  // from -1 lets a part that is left out stay unlimited.
  amount limits[3] = {-1, -1, -1};
  const char* from = text;
  for (amount& limit : limits) {
    // atol stops at the slash, so "800/1200/4000" gives 800 first. An empty part reads as 0 and is
    // passed over: "800//4000" becomes 800, -1, 4000. A typed 0 therefore also means no limit, not
    // that all hours are overtime.
    if (const long typed = std::atol(from); typed > 0) limit = typed;
    const char* slash = std::strchr(from, '/');
    // A short setting ends here and leaves the rest unlimited: "800" alone gives 800, -1, -1,
    // which means daily overtime, but neither double time nor a weekly limit.
    if (!slash) break;
    from = slash + 1;
  }
  // The order is that of the setting: the day's limit, the day's limit for double time, the week's
  // limit.
  return {limits[0], limits[1], limits[2]};
}

// Sets up what doesn't depend on a single ticket: bound fields, pay rules, accounts, limits and
// usual values. What changes from ticket to ticket is reset in blanked.
void started(document_block& base) {
  wg_block& b = ticket_of(base);
  // Has to come first, since b.at.rate is used two lines below, and the rules must have been read
  // by then as well.
  find_fields(b.at, labels);
  b.rules = read_pay_rules(b.system_defaults);
  show_rate_decimals(b.at.rate, b.rules.rate_decimals);
  b.accounts = read_labour_accounts(b.system_defaults);
  b.limits = read_limits(b.system_defaults);
  char answer[100] = "";
  // Only the first letter counts, in either case: "Y" and "yes" both turn decimal times on. A
  // missing or empty setting leaves them off.
  b.decimal_times =
      get_setting(b.system_defaults, 0, "TIMETICKET DECIMAL TIME", answer) && *text_upper(answer) == 'Y';
  get_setting(b.system_defaults, 0, "BURDEN", b.usual_burden);
  get_setting(b.system_defaults, 0, "LABORCHARGE", answer);
  // The text is scaled up before it is read as a whole number, so that its decimals aren't lost.
  // The size passed leaves room for the terminating null.
  b.usual_charge = text_to_int64(num_text_scale_up(answer, money_decimals, sizeof answer - 1));
}

// The next ticket is for the same period.
void blanked(document_block& base) {
  wg_block& b = ticket_of(base);
  // These belong to the ticket that was on the screen before. Left standing, they would carry over
  // to the new one.
  b.account_refused = {};
  b.name_refused = false;
  b.paid_as = b.went_on_with = 0;
  // Only an empty day becomes today; one that is filled keeps the last period. The size is taken
  // from first_text for both, because sizeof day would be that of a pointer. So last_text must not
  // be made shorter than first_text.
  for (char* day : {b.first_text, b.last_text})
    if (!*day) text_copy_max(day, b.today_text, sizeof b.first_text - 1);
  b.at.first_day.put(b.first_text);
  b.at.last_day.put(b.last_text);
  b.at.is_final.put("N");
}

// A period of several days goes on.
void follow_new_day(document_block& base) {
  wg_block& b = ticket_of(base);
  // Compares the fields as they are now, not the remembered texts. A ticket from the 3rd to the
  // 3rd moves on to the new day; one from the 3rd to the 9th stays.
  if (b.at.first_day.day() != b.at.last_day.day()) return;
  // Unlike in blanked, filled texts are overwritten too. The next blank ticket then starts from
  // the new day.
  for (char* day : {b.first_text, b.last_text}) text_copy_max(day, b.today_text, sizeof b.first_text - 1);
  // Overtime counts its weeks from this day, so moving it also moves where each week begins.
  b.at.first_day.put(b.first_text);
  b.at.last_day.put(b.last_text);
}

// Gives the message for the user, or null if the ticket may be shown. Without the option for own
// employees nothing is read at all.
const char* refuses(const document_block& b, const record_buffer* ticket, bool) {
  if (!(get::global.option_flags & option_bit::own_employees_only)) return nullptr;
  const record_ptr name = read_of(b.database, T_NAME, occ_value(ticket, value::employee, 1));
  // The ticket links to a name, and only the name links to the employee, whose access is checked.
  // A name without such a link isn't refused.
  const mlDMA employee = occ_value(name.get(), name::value::employee, 1);
  return employee && !user_may_access(employee) ? "You may not see this employee." : nullptr;
}

// The shared document code reaches this module's functions through this table. The labels given as
// text here (FL, NM and the line columns) also stand in both tables above, so renaming one means
// changing it in all three places.
constexpr document ticket_document{
    .code = timeticket::table,
    .version = "14.2(A)",
    .screens = screens,
    .table = T_TICKET,
    .series_key = nullptr,
    .number = nullptr,
    .date = nullptr,
    .flag_letters = "FL",
    .fields = fields,
    .first_own_column = text::column_0,
    .flags = timeticket::fixed::flags,
    .memorized = 0,
    .journal = false,
    .voidable = false,
    .refile_right = may::edit,
    .delete_right = may::remove,
    .prints = {},
    .columns = columns,
    .lines = {.whose = "Time ticket", .item = nullptr, .columns = {"DT", "UN", "RT", "TF", "WG"}},
    .hands_back = "NM",
    .started = started,
    .blanked = blanked,
    .show = show_ticket,
    .check = check_ticket,
    .row = ticket_row,
    .refuses = refuses,
    .compare = compare_ticket,
    .day_changed = follow_new_day,
    .linked = linked_records,
    .confirms_delete = confirm_delete,
    .prepare = prepare_ticket,
    .f10_leads_on = true,
    .unpost = unpost_ticket,
    .store = store_ticket,
};

// Exports ---------------------------------------------------------------------------------------------------

using on_ticket = document_exports<ticket_screen>;

// Returns 0 whatever happens, so the result doesn't tell whether the document is open.
int ini() {
  wg_block& b = ticket_screen();
  // The order matters: the payroll year is looked up in the block's database only once the
  // document has opened. If opening fails, there is nothing to close.
  if (!open_document(b, ticket_document) || payroll_year_is_current(b.database)) return 0;
  // Reached only when the document did open but the payroll year isn't the current one: it doesn't
  // stay open then.
  close_document(&b);
  return 0;
}

// clang-format off
constexpr module_export exports[] = {
    {1,  "ini_G_wg", ini},
    {2,  "next", on_ticket::call<browse_documents, browse::next>},
    {3,  "previous", on_ticket::call<browse_documents, browse::previous>},
    {4,  "group", on_ticket::call<browse_documents, browse::list>},
    {5,  "setkey", find_by_field},
    {6,  "clear", on_ticket::call<clear_document>},
    {7,  "view", on_ticket::view},
    {8,  "delet", on_ticket::call<void_or_delete>},
    {9,  "quit", on_ticket::quit},
    {10, "file", on_ticket::call<file_document>},
    {11, "names", name_field},
    {12, "account", account_field},
    {13, "date", date_field},
    {14, "time", time_field},
    {15, "category", category_field},
    {16, "cd", kind_field},
    {17, "rate", rate_field},
    {18, "did_it_change", did_it_change},
    {19, "load_wage_codes", list_wage_codes},
    {20, "get_wage_rate", wage_code_field},
    {21, "wg_mmd", on_ticket::call<hand_over_next>},
    {22, "delete_line", line_deleted},
    {23, "total", total_field},
    {24, "version_info", on_ticket::standard_build},
    {25, "follow_day", on_ticket::call<refresh_number>},
};
// clang-format on

}

// Also the template argument of on_ticket, so the exports made with it work on the block that ini
// opens.
wg_block& ticket_screen() { return own_block<wg_block>(M_WG); }

// C linkage and default visibility keep the name plain and findable from outside the library.
extern "C" [[gnu::visibility("default")]] const module_table* module_exports() {
  // Static, because the caller gets its address. It is built at the first call, and later calls
  // give the same table; the arrays it points to last as long as the module.
  static const module_table table{"wg", exports, std::size(exports), all_labels.data(),
                                  std::size(all_labels)};
  return &table;
}

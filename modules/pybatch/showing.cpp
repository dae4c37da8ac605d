// The list on the screen, and the check of its current line below it.
#include <utility>

#include "alerts/alerts.h"
#include "batchrun/batchrun.h"
#include "bookkit/bookkit.h"
#include "modules/document/typed.h"
#include "platform/threads.h"
#include "prompt_entry.h"
#include "pybatch.h"
#include "screen/screen.h"
#include "tables/name.h"

// The employee's record holds no name itself, but points to a name record, so each call reads two
// records.
std::string name_of_employee(int db, mlDMA address) {
  const record_ptr employee = read_of(db, T_EMPLOYEE, address);
  const record_ptr name = read_of(db, T_NAME, occ_value(employee.get(), emp::value::name, 1));
  return text_in(name.get(), name::text::name);
}

// Rows ------------------------------------------------------------------------------------------------------

static int row_count(const pybatch_block& b) { return current_pws()->entry(b.rows.name)->lines_shown; }

static void put_row(const pybatch_block& b, int row, int line) {
  paycheck_image i;
  b.list->read(line, i);
  const row_fields& at = b.rows;
  at.mark.put(line == b.current ? "\xBB" : "", row);
  at.name.put(i.employee ? name_of_employee(b.database, i.employee) : "", row);
  at.gross.put_amount(i.gross, row);
  at.federal.put_amount(i.federal, row);
  at.social.put_amount(amount{i.fc} + i.me - i.credit, row);
  at.state.put_amount(i.state, row);
  at.disability.put_amount(i.sd, row);
  at.before_tax.put_amount(i.before_tax_total, row);
  at.others.put_amount(amount{i.after_tax_total} + i.local + i.su + i.ot1 + i.ot2, row);
  // Written as text, so that an employee's net of 0 shows as 0, while a row without an employee
  // stays blank.
  at.net.put(i.employee ? std::to_string(i.net) : "", row);
}

static void show_sums(const pybatch_block& b) {
  b.rows.count.put_amount(b.list->checks);
  b.rows.total.put_amount(b.list->total);
  set_thumb_position(b.rows.bar, std::max(b.current, 1) - 1, b.list->count());
}

void show_row(pybatch_block& b, int line) {
  const int row = line - b.top + 1;
  if (b.top && row >= 1 && row <= row_count(b)) put_row(b, row, line);
  show_sums(b);
}

void show_rows(pybatch_block& b) {
  for (int row = 1; row <= row_count(b); ++row) put_row(b, row, b.top ? b.top + row - 1 : 0);
  show_sums(b);
}

// The line below the list -----------------------------------------------------------------------------------

static void put_head(pybatch_block& b, const paycheck& check, const record_buffer* employee) {
  const pay_fields& at = b.at;
  const record_ptr name = read_of(b.database, T_NAME, check.name);
  b.employee = check.employee;
  put_name(at.name, check.name);
  at.address.put(text_in(name.get(), name::text::name));
  put_details(at, check);
  // A blank check still has some period; without an employee the field is to be empty.
  if (!employee) at.period.put("");
  at.memo.put(check.memo);
  at.ticket.put_linked(check.ticket ? std::to_string(check.ticket_pay) : "", check.ticket);
}

static void load_line(pybatch_block& b) {
  paycheck_image image;
  paycheck check;
  b.list->read(b.current, image);
  const record_ptr employee = read_of(b.database, T_EMPLOYEE, image.employee);
  // Without a record the check stays a blank one, and putting it on the screen clears what the
  // last line left there.
  if (employee) check = check_in_image(image, (*b.list)[b.current].marks, b.rules, employee.get());
  const int place = b.list->has(b.current) ? (*b.list)[b.current].place : -1;
  // The place in the file tells one check from another, which a line number can't once lines are
  // moved. The same check shown again keeps its scrolling; another one starts at the first line of
  // each list.
  if (std::exchange(b.shown_place, place) != place) {
    forget_left_checks(b);
    for (const field list : {b.at.hours, b.at.share, b.at.before_tax, b.at.after_tax, b.at.employer})
      put_topline(list, 1);
  }
  b.filled_for = image.employee;
  if (b.refused.where != b.at.cash) b.refused = {};  // that one is of all lines
  b.gone = gone_line::none;
  b.copied_line = 0;
  b.counts_in_month = true;
  // What was typed on this line is fetched from the list, as keep_line later writes it back from
  // the block. The list is indexed only where there is an employee: the line behind the last has
  // no entry.
  b.typed_taxes = employee ? (*b.list)[b.current].typed_taxes : tax_set{};
  b.typed_over = employee ? (*b.list)[b.current].typed_over : typed_deductions{};
  text_copy_max(b.fault, employee ? (*b.list)[b.current].fault.c_str() : "", sizeof b.fault - 1);
  put_head(b, check, employee.get());
  for (int n = b.at.hours.lines(); n; --n) forget_typed(b.at.hours, n);
  put_check(b, check);
}

// One line behind the last may be the current one: an employee who is typed there joins the batch.
void show_line(pybatch_block& b, int line) {
  const int rows = row_count(b), before = b.current, top_before = b.top;
  // An empty list gives 1 as the highest line; a full one gives no line behind the last.
  b.current = std::clamp(line, 1, std::min(b.list->count() + 1, most_batch_lines));
  b.top = std::clamp(std::max(b.top, 1), std::max(b.current - rows + 1, 1), b.current);
  // If the list hasn't moved, only the mark has, from the old line to the new one, and two rows
  // are enough.
  if (b.top == top_before) {
    show_row(b, before);
    show_row(b, b.current);
  } else {
    show_rows(b);
  }
  load_line(b);
}

// Keeping it ------------------------------------------------------------------------------------------------

record_ptr employee_for_line(const pybatch_block& b, mlDMA address, int line) {
  // Starts from the record as of the check date and counts in each earlier line of the same
  // employee. Limits by the year thus hold across several checks in one batch. Null if there is no
  // such record.
  record_ptr employee = employee_for_check(b.database, address, b.at.check_date.day());
  for (int n = 1; employee && n < line && n <= b.list->count(); ++n) {
    if ((*b.list)[n].employee != address) continue;
    paycheck_image image;
    if (!b.list->read(n, image)) continue;
    paycheck earlier = check_in_image(image, (*b.list)[n].marks, b.rules, employee.get());
    // The image holds no date; it is that of the whole batch.
    earlier.check_day = b.at.check_date.day();
    count_in(employee.get(), earlier);
  }
  return employee;
}

std::string compute_line(const pybatch_block& b, paycheck& check, const record_buffer* employee,
                         typed stays) {
  // Taken from the screen at each reckoning, so a date changed in the head holds for the next one.
  check.check_day = b.at.check_date.day();
  return compute_paycheck(check, b.rules, employee, stays);
}

bool write_line(pybatch_block& b, int line, const paycheck& check, const std::string& fault,
                const pay_state& seen, tax_set typed_taxes, const typed_deductions& typed_over) {
  paycheck_image image;
  batch_line now{.employee = check.employee,
                 .net = check.net,
                 .seen = seen,
                 .fault = fault,
                 .typed_taxes = typed_taxes,
                 .typed_over = typed_over};
  const std::string too_much = put_into_image(check, b.rules, image, now.marks);
  // A fault from the reckoning goes before this one. Either way the line is written and carries
  // the fault; false comes only from a failed write.
  if (!too_much.empty() && now.fault.empty()) now.fault = "His check has " + too_much;
  if (b.list->write(line, image, std::move(now))) return true;
  show_alert(alert::failure, "The paychecks can't be kept: the disk is full or out of order.");
  return false;
}

void keep_line(pybatch_block& b, const paycheck& check) {
  if (!b.current) b.current = b.top = 1;
  // Keeps the state that the check was first made from. Taking today's would hide from
  // follow_records that the record has changed since.
  const pay_state seen = b.list->has(b.current) ? (*b.list)[b.current].seen : pay_state{};
  // Marked as edited only after the write, which puts a new entry in place of the old one.
  if (write_line(b, b.current, check, b.fault, seen, b.typed_taxes, b.typed_over))
    b.list->note_edited(b.current);
  show_row(b, b.current);
}

void progress::tell(const std::string& text) {
  constexpr std::uint32_t pause = 100;
  // Shows at most one text in 100 ms: after one at 1000, a call at 1050 does nothing and one at
  // 1100 shows. The unsigned difference stays right when the clock starts again from 0.
  if (clock_ms() - told < pause) return;
  told = clock_ms();
  show_status(text.c_str());
}
// Clears the status line on every way out of the run, also when the user stops it.
progress::~progress() { show_status(""); }

void tell_names(const char* heading, const std::vector<std::string>& lines) {
  // Of 18 lines the first 15 are shown, and then "and 3 more".
  constexpr std::size_t most = 15;
  if (lines.empty()) return;
  std::string all = heading;
  for (std::size_t n = 0; n < std::min(lines.size(), most); ++n) all += "\r" + lines[n];
  if (lines.size() > most) all += "\rand " + std::to_string(lines.size() - most) + " more";
  show_alert(alert::plain, all.c_str());
}

// Rates that nobody has entered for the year keep everybody from being paid.
void tell_names(const char* heading, const std::vector<unpaid_employee>& unpaid) {
  constexpr std::size_t most = 5;
  std::vector<std::string> reasons, lines;
  // Reasons stand in the order in which they first came up, each once.
  for (const unpaid_employee& each : unpaid)
    if (std::ranges::find(reasons, each.why) == reasons.end()) reasons.push_back(each.why);
  for (const std::string& why : reasons) {
    std::string names;
    std::size_t count = 0;
    // Counts on after the fifth name, for the rest to be told: 7 employees with one reason give
    // five names "and 2 more".
    for (const unpaid_employee& each : unpaid)
      if (each.why == why && ++count <= most) names += (names.empty() ? "" : ", ") + each.name;
    if (count > most) names += " and " + std::to_string(count - most) + " more";
    lines.push_back(names + ": " + why);
  }
  tell_names(heading, lines);
}

// The register: the batch on paper, before it is filed. Its program (library/reports/payregister.zex) reads
// the list line by line, while the screen that has started it waits:
//
//   while pybatch_make_report_data() ... batch_text(1) ... batch_figure(5) ... endwhile
#include "alerts/alerts.h"
#include "bookkit/bookkit.h"
#include "modules/document/finding.h"
#include "pybatch.h"
#include "screen/screen.h"
#include "scriptcomp/bindings.h"

namespace {

// That has started the report; null: nobody has.
pybatch_block* reported_batch() {
  // The report runs as a task of its own, and the screen that launched it is its parent. The name
  // has to be compared before the cast, as only that screen's block is sure to be a pybatch_block.
  const PWS* opener = current_pws()->parent_pws;
  if (!opener || text_compare_nocase(opener->screen_name, "PYBATCH")) return nullptr;
  auto* b = static_cast<pybatch_block*>(opener->module_blocks[M_PYBATCH]);
  return b && b->list ? b : nullptr;
}

// Read from the batch's file anew at each call. Where no batch has started the report the image
// stays all 0, so texts and figures come out blank or 0 instead of failing.
paycheck_image reported_check() {
  paycheck_image image{};
  if (const pybatch_block* b = reported_batch()) b->list->read(b->reported, image);
  return image;
}

// Number 4 is the day that show_register noted at the launch, the same for every check of the
// report.
std::string report_text(int what) {
  const paycheck_image image = reported_check();
  const int db = current_pws()->task_database;
  const record_ptr employee = read_of(db, T_EMPLOYEE, image.employee);
  switch (what) {
    case 1: return name_of_employee(db, image.employee);
    case 2: return text_in(employee.get(), emp::text::department);
    case 3: return image.memo;
    case 4: return short_date(reported_batch() ? reported_batch()->reported_day : 0);
    default: return "";
  }
}

// Worked or paid; leave that he earns isn't, nor are the miles of a reimbursement.
std::int64_t hours_of(const paycheck_image& i) {
  const auto are_paid = [](std::int64_t rate, std::uint32_t kind) {
    return rate && !(kind & pay_kind::reimbursement);
  };
  // Lines typed on the check and lines of its time ticket are kept apart, so both are added. A
  // typed line of 4000 hundredths and a ticket line of 350, both with a rate, give 4350, or 43.50
  // hours; unused lines have rate 0 and add nothing.
  std::int64_t hours = 0;
  for (int n = 0; n < most_pay_lines; ++n)
    hours += are_paid(i.rate[n], flags_from_text(i.kind[n])) ? i.hours[n] : 0;
  for (const wage_line& line : lines_of_ticket(current_pws()->task_database, i.ticket))
    hours += are_paid(line.rate, line.kind) ? line.hours : 0;
  return hours;
}

// Numbers 1 to 9 pick from the table below, and 10 is the count of checks, answered without
// reading the file. Any other number gives 0, and so does 10 where no batch is found.
std::int64_t report_figure(int what) {
  constexpr int how_many = 10;
  if (const pybatch_block* b = what == how_many ? reported_batch() : nullptr) return b->list->checks;
  const paycheck_image i = reported_check();
  // The first term is widened so that the whole sum is made in 64 bits; the image's words have 32.
  std::int64_t by_firm = std::int64_t{i.fc_employer} + i.me_employer + i.fc3 + i.sd_employer + i.su_employer +
                         i.ot1_employer + i.ot2_employer;
  for (const std::int64_t contribution : i.employer) by_firm += contribution;
  const std::int64_t figures[] = {hours_of(i),
                                  i.gross,
                                  i.federal,
                                  std::int64_t{i.fc} + i.me - i.credit,
                                  i.state,
                                  std::int64_t{i.sd} + i.su + i.local + i.ot1 + i.ot2,
                                  std::int64_t{i.before_tax_total} + i.after_tax_total,
                                  i.net,
                                  by_firm};
  return what >= 1 && what <= static_cast<int>(std::size(figures)) ? figures[what - 1] : 0;
}

}

// The next check's line; 0 behind the last one.
int make_report_data() {
  pybatch_block* b = reported_batch();
  if (!b || !b->list->checks) {
    show_alert(
        alert::plain,
        "This report will only print from a list of unsaved paychecks on the High-Volume Payroll "
        "screen.\r\rWhen the checks are displayed, adjusted and ready to save, print this report again.");
    return 0;
  }
  // Steps before it looks, as show_register starts at 0. Lines without an employee are passed
  // over: with 1 and 3 filled and 2 blank, the calls give 1, 3 and then 0, which also makes the
  // next run begin at the top.
  do ++b->reported;
  while (b->list->has(b->reported) && !(*b->list)[b->reported].employee);
  if (!b->list->has(b->reported)) b->reported = 0;
  return b->reported;
}

int show_register() {
  pybatch_block& b = batch_screen();
  // The answer doesn't matter here. Changed checks have been written to the list by then, so the
  // report prints their new amounts.
  list_is_current(b);
  b.reported = 0;
  b.reported_day = b.at.check_date.day();
  current_pws()->raise(flag::jump);
  launch("payregister", 1, 1);
  return 0;
}

// Filling this array is what binds the names, once, when the library is loaded. Nothing reads the
// values.
[[maybe_unused]] static const bool bound[] = {zex_bind("pybatch_make_report_data", make_report_data),
                                              zex_bind("batch_text", report_text),
                                              zex_bind("batch_figure", report_figure)};

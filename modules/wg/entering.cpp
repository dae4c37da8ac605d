// What happens in the fields.
#include <utility>

#include "alerts/alerts.h"
#include "dataset/dataset.h"
#include "get/common.h"
#include "get/get.h"
#include "keyin/keyin.h"
#include "modules/document/job_bills.h"
#include "screen/screen.h"
#include "tables/emp.h"
#include "tables/inventory.h"
#include "tables/name.h"
#include "wg.h"

namespace {

int current_line() { return std::max<int>(current_pws()->curline, 1); }

// Whoever changes a field of a stored ticket locks it first. False: nothing is to be done.
bool is_changed(wg_block& b) { return !is_abandoned() && may_change(b) && was_edited(); }

void refuse_field(field at, int line, const char* why) {
  show_alert(alert::plain, why);
  at.go(line);
  stop_funcs();
}

// What follows from a line's hours, rate, kind or category.
void follow(const wg_block& b, const worker& who, int line) {
  cost_line(b, who, line);
  put_totals(b);
}

// Lines -----------------------------------------------------------------------------------------------------

void put_usual_account(const wg_block& b, const worker& who, int line) {
  const field at = b.at.account;
  if (at.link(line)) return;
  composite_account a = line > 1 && at.link(line - 1) ? at.account(line - 1) : who.account;
  if (const mlDMA job = opening_job()) a.job = job;
  at.put_account(a, line);
}

// What he usually does, or what the category is for.
void put_usual_description(const wg_block& b, const worker& who, int line) {
  const field at = b.at.description;
  if (at.empty(line)) at.put(text_in(who.employee.get(), emp::text::default_job), line);
  const record_ptr category = read_of(b.database, T_ITEM, b.at.category.link(line));
  if (at.empty(line)) at.put(text_in(category.get(), inventory::text::description), line);
}

void put_category(const wg_block& b, mlDMA item_address, int line) {
  const ticket_fields& at = b.at;
  const record_ptr item = read_of(b.database, T_ITEM, item_address);
  if (!item) return;
  at.category.put_linked(text_in(item.get(), inventory::text::number), item_address, line);
  std::string code = text_in(item.get(), inventory::text::part_numbers, 1);
  if (code == "LABOR") code = text_in(item.get(), inventory::text::part_numbers, 2);
  at.work_code.put(code.empty() ? text_in(item.get(), inventory::text::number) : code, line);
  if (at.description.empty(line)) at.description.put(text_in(item.get(), inventory::text::description), line);
  const auto put = [&](field to, int place) {
    if (const mlDMA account = account_of_item(item.get(), place).account)
      to.put_linked(get::number_of(T_GL, account), account, line);
  };
  put(at.cost_account, inventory::accounts::cost);
  put(at.sales_account, inventory::accounts::sales);
}

// Another one takes its place: what the line has from it goes, but not what was typed.
void drop_category(const wg_block& b, mlDMA item_address, int line) {
  const ticket_fields& at = b.at;
  const record_ptr item = read_of(b.database, T_ITEM, item_address);
  if (!item) return;
  at.category.clear(line);
  at.work_code.put("", line);
  if (at.description.text(line) == text_in(item.get(), inventory::text::description))
    at.description.put("", line);
  const auto drop = [&](field from, int place) {
    if (from.link(line) == account_of_item(item.get(), place).account) from.clear(line);
  };
  drop(at.cost_account, inventory::accounts::cost);
  drop(at.sales_account, inventory::accounts::sales);
}

// Today, or the day of the period that is nearest to it: many tickets are entered when it is over.
std::string usual_day(const wg_block& b) {
  const std::uint16_t first = b.at.first_day.day(), last = b.at.last_day.day();
  char date[12] = "";
  const std::uint16_t day = std::max(last ? std::min(today(), last) : today(), first);
  return date_day_to_mmddyyyy(day, date);
}

// The day's own defaults: what he usually does, or what he has done in the line above.
void begin_line(const wg_block& b, const worker& who, int line) {
  const ticket_fields& at = b.at;
  if (!at.hours.empty(line)) return;
  if (at.description.empty(line))
    at.description.put(text_in(who.employee.get(), emp::text::default_job), line);
  mlDMA category = at.category.link(line);
  if (!category) category = usual_category(who);
  if (!category && line > 1) category = at.category.link(line - 1);
  put_category(b, category, line);
  put_usual_account(b, who, line);
  // The pieces of a day are told in a row. As hours they would be overtime, or more than a day has.
  const bool is_piecework =
      line > 1 && kind_of(at, line - 1) & pay_kind::piecework && at.date.text(line) == at.date.text(line - 1);
  if (is_piecework && at.kind.empty(line) && at.rate.empty(line))
    at.kind.put(letters(pay_kind::piecework | who.exempt), line);
}

void put_salary(const wg_block& b, const worker& who, int line) {
  const ticket_fields& at = b.at;
  if (at.hours.empty(line)) at.hours.put_amount(who.salary_hours, line);
  at.kind.put(letters(pay_kind::salary | who.exempt), line);
  at.rate.put_amount(shown_rate(b.rules, who.salary), line);
}

bool is_paid(const wg_block& b) {
  return fixed_int(b.working_record, timeticket::fixed::flags) & timeticket::flags::paid;
}

// A ticket that was paid without his salary: the paycheck has it.
bool is_salary_on_check(const wg_block& b) {
  return is_paid(b) && std::ranges::none_of(lines_of_ticket(b.working_record),
                                            [](const wage_line& l) { return l.kind & pay_kind::salary; });
}

bool has_salary_elsewhere(const ticket_fields& at, int line) {
  for (int n = at.kind.lines(); n; --n)
    if (n != line && kind_of(at, n) & pay_kind::salary) return true;
  return false;
}

// The first line of work bears his salary; other hours have the hourly rate, or one that was typed above.
void put_usual_rate(const wg_block& b, const worker& who, int line) {
  const ticket_fields& at = b.at;
  const std::uint32_t kind = kind_of(at, line);
  if (kind & pay_kind::piecework || !at.rate.empty(line)) return;
  const bool is_work = !(kind & ~(pay_kind::salary | who.exempt));
  const bool is_by_hour = line > 1 && b.typed_rate;
  if (who.salary && is_work && !is_by_hour && !has_salary_elsewhere(at, line) && !is_salary_on_check(b))
    return put_salary(b, who, line);
  if (!kind && who.exempt) at.kind.put(letters(who.exempt), line);
  put_rate(b, line, b.typed_rate ? b.typed_rate : own_rate(b, who, line));
}

// Hours at work that have his own pay.
bool may_bear_salary(const wg_block& b, const worker& who, int line) {
  const ticket_fields& at = b.at;
  if (at.hours.empty(line) || kind_of(at, line) & pay_kind::any) return false;
  const bool is_by_hour = is_paid_as_hour(b, who, line);
  return at.rate.empty(line) || (is_by_hour && at.wage_code.empty(line));
}

// The line has become work, and stands above the line that bears his salary: now it does, and F10 offers the
// overtime of the other one.
void take_salary_up(const wg_block& b, const worker& who, int line) {
  const ticket_fields& at = b.at;
  if (!who.salary || !may_bear_salary(b, who, line)) return;
  int below = line + 1;
  while (below <= at.kind.lines() && !(kind_of(at, below) & pay_kind::salary)) ++below;
  if (below > at.kind.lines()) return;
  const amount rate = at.rate.number(below);
  put_salary(b, who, line);
  at.rate.put_amount(rate, line);
  at.kind.put(letters(kind_of(at, below) & ~pay_kind::salary), below);
  at.rate.put("", below);
  put_usual_rate(b, who, below);
  cost_pay(b, who, below);
  recount_line(b, who, below, pay_kind::salary);
}

// The rate is for the code's own kind of pay, or else for an hour: then the line is no salary any more.
void put_rate_of_code(const wg_block& b, const wage_code& code, int line) {
  if (!code.has_rate) return;
  if (code.letters.empty()) {
    const std::uint32_t kind = kind_of(b.at, line);
    b.at.kind.put(letters(kind & ~pay_kind::salary), line);
    put_rate(b, line, code.rate);
  } else {
    b.at.rate.put_amount(shown_rate(b.rules, code.rate), line);
  }
}

// The code was a wrong one. What the line has from it goes, and the employee's own rate counts again.
void drop_wage_code(const wg_block& b, const worker& who, const std::string& wrong, int line) {
  const ticket_fields& at = b.at;
  wage_code code;
  if (!find_wage_code(b.database, who.employee.get(), wrong, code)) return;
  const std::uint32_t kind = kind_of(at, line), made = flags_from_text(code.letters.c_str()) | who.exempt;
  const amount rate = at.rate.number(line);
  put_rate_of_code(b, code, line);
  const bool has_its_rate = code.has_rate && at.rate.number(line) == rate;
  at.rate.put_amount(has_its_rate ? 0 : rate, line);
  if (!code.letters.empty() && kind == made) at.kind.put(letters(who.exempt), line);
  if (!code.description.empty() && at.description.text(line) == code.description) {
    at.description.put("", line);
    put_usual_description(b, who, line);
  }
  put_usual_rate(b, who, line);
}

// The employee ----------------------------------------------------------------------------------------------

// He has one open ticket: its next line is today's. When its period is over, the day is refused, and the
// clerk knows to prolong it.
bool go_on_with_open_ticket(wg_block& b, mlDMA name) {
  const mlDMA open = open_ticket(b.database, name);
  if (!open || open == b.doc_address) return false;
  if (!show_found(b, open)) return false;
  const int line = last_line(b) + 1;
  document_edited(b);
  if (!b.stored_loaded) return true;
  if (is_paid(b)) {
    show_alert(alert::plain, "His time ticket has just been paid. Pick him again for a new one.");
    clear_document(b);
    return true;
  }
  char date[12] = "";
  b.at.date.put(date_day_to_mmddyyyy(today(), date), line);
  b.at.date.go(line);
  return true;
}

void refuse_employee(wg_block& b, const char* why) {
  b.name_refused = true;
  refuse_field(b.at.employee, 1, why);
}

// Of a line's pay: that which the employee's record gives it.
struct own_pay {
  bool salary, share_of_salary, hourly;
  bool any() const { return salary || share_of_salary || hourly; }
};

own_pay own_pay_of(const wg_block& b, const worker& who, int line) {
  const std::uint32_t kind = kind_of(b.at, line);
  const amount rate = b.at.rate.number(line);
  return {.salary = kind & pay_kind::salary && rate == shown_rate(b.rules, who.salary),
          .share_of_salary = has_share_of_salary(b, who, line, kind),
          .hourly = rate == rate_for(b.rules, kind, own_rate(b, who, line))};
}

// What the right one does, and the account that bears it, unless something else was typed.
void hand_over_work(const wg_block& b, const worker& before, const worker& now, int line) {
  const ticket_fields& at = b.at;
  const composite_account account = at.account.account(line);
  if (account == before.account_with(account.job))
    at.account.put_account(now.account_with(account.job), line);
  if (const mlDMA was = usual_category(before), is = usual_category(now);
      was != is && was == at.category.link(line)) {
    drop_category(b, was, line);
    put_category(b, is, line);
  }
}

// The lines were begun under a wrong name. What the other one earns and does becomes what he does; a rate, an
// account, a category, a cost or a charge that was typed stays.
void hand_over_line(const wg_block& b, const worker& before, const worker& now, int line) {
  const ticket_fields& at = b.at;
  const amount cost = typed_cost(b, before, line);
  drop_charge(b, before, line);
  const std::uint32_t kind = kind_of(at, line);
  const own_pay had = own_pay_of(b, before, line);
  hand_over_work(b, before, now, line);
  const bool is_by_hour = before.salary && !now.salary;  // so is the rate that was typed over a salary
  const std::uint32_t own_kind = kind & ~before.exempt & ~(had.salary || is_by_hour ? pay_kind::salary : 0);
  at.kind.put(letters(own_kind), line);
  wage_code code;
  if (find_wage_code(b.database, now.employee.get(), at.wage_code.text(line), code)) {
    put_rate_of_code(b, code, line);
  } else if (kind & pay_kind::piecework) {
    if ((had.hourly || had.share_of_salary) && !at.rate.empty(line)) {  // nobody has typed a piece's
      at.rate.put("", line);
      put_rate(b, line, base_rate(b, now, line, 0));
    }
  } else if (had.any()) {
    at.rate.put("", line);
    put_usual_rate(b, now, line);
    // His salary pays no overtime, for instance, nor what was typed as free of a tax.
    if (at.rate.empty(line) && own_kind && !is_paid_by_salary(now, own_kind))
      put_rate(b, line, base_rate(b, now, line, 0));
  }
  at.kind.put(letters(kind_of(at, line) | now.exempt), line);
  if (!before.counts(kind) && now.counts(kind_of(at, line)) && at.split_off.empty(line))
    at.split_off.put("?", line);
  cost_line(b, now, line);
  if (cost) at.cost.put_amount(cost, line);
}

// What he earns, and what he did when the stored ticket was filed: he may have got a raise since.
std::vector<worker> earned_by(const wg_block& b, mlDMA name) {
  using text = timeticket::text;
  std::vector<worker> all;
  all.emplace_back(b, name);
  const record_buffer* ticket = b.working_record;
  if (occ_value(ticket, timeticket::value::employee, 1) != name) return all;
  for (int n = occ_count(ticket, text::hourly_rate); n; --n) {
    worker& then = all.emplace_back(b, name);
    then.hourly = number_in(ticket, text::hourly_rate, n);
    then.salary = number_in(ticket, text::salary, n);
  }
  return all;
}

void hand_over_lines(wg_block& b, mlDMA name) {
  const mlDMA before = std::exchange(b.paid_as, name);
  if (!before || before == name) return;
  b.typed_rate = 0;
  const std::vector<worker> was = earned_by(b, before);
  const worker now(b, name);
  for (int line = 1, last = last_line(b); line <= last; ++line) {
    if (b.at.rate.empty(line) && b.at.hours.empty(line)) {
      if (!b.at.date.empty(line)) hand_over_work(b, was.front(), now, line);
      continue;
    }
    const auto then =
        std::ranges::find_if(was, [&](const worker& w) { return own_pay_of(b, w, line).any(); });
    hand_over_line(b, then == was.end() ? was.front() : *then, now, line);
  }
  recount_ticket(b, now);
  put_totals(b);
}

void take_employee(wg_block& b, mlDMA name_address) {
  const bool own_only = get::global.option_flags & option_bit::own_employees_only;
  const record_ptr name = read_of(b.database, T_NAME, name_address);
  const mlDMA employee = occ_value(name.get(), name::value::employee, 1);
  if (!read_of(b.database, T_EMPLOYEE, employee)) return refuse_employee(b, "Must be an employee");
  if (own_only && !user_may_access(employee)) return refuse_employee(b, "You may not see this employee.");
  const bool is_same = name_address == occ_value(b.working_record, timeticket::value::employee, 1);
  if (is_paid(b) && !is_same)
    return refuse_employee(b, "This time ticket is paid: it stays that of its employee.");
  if (!is_same && go_on_with_open_ticket(b, name_address)) return;
  b.at.address.put(address_line(name.get()));
  hand_over_lines(b, name_address);
  if (moves_on()) b.at.first_day.go();
}

// Times of day ----------------------------------------------------------------------------------------------

// As the field keeps it: "A830", "P430".
std::string clock_text(std::uint16_t minutes) {
  const int hours = minutes / 60, shown = hours % 12 ? hours % 12 : 12;
  return (hours < 12 ? "A" : "P") + std::to_string(shown * 100 + minutes % 60);
}

// "8.50" is half past eight where times are typed as decimal hours.
std::uint16_t typed_minutes(const wg_block& b, std::string text) {
  if (b.decimal_times && text.size() > 2) {
    const int hundredths = std::atoi(text.c_str() + text.size() - 2), minutes = hundredths * 60 / 100;
    text.replace(text.size() - 2, 2,
                 {static_cast<char>('0' + minutes / 10), static_cast<char>('0' + minutes % 10)});
  }
  return time_text_to_minutes(text.c_str());
}

// Who corrects a time may file at once, without passing the hours: overtime is offered there and then.
enum class times : std::uint8_t { refused, taken, corrected };

times take_time(const wg_block& b, field typed, int line) {
  const ticket_fields& at = b.at;
  const std::string text = typed.text(line);
  const std::uint16_t minutes = typed_minutes(b, text);
  const bool is_midnight = text.starts_with("A12") || text.find_first_of("123456789") == std::string::npos;
  if (!minutes && !is_midnight) {
    refuse_field(typed, line, "That is no time of day");
    return times::refused;
  }
  if (!text.empty()) typed.put(clock_text(minutes), line);
  const std::string from = at.from.text(line), to = at.to.text(line), before = current_pws()->before_text;
  if (from.empty() || to.empty()) return times::taken;
  if (time_text_to_minutes(to.c_str()) <= time_text_to_minutes(from.c_str())) {
    refuse_field(at.to, line, "Time To must be later than Time From");
    return times::refused;
  }
  if (!before.empty()) take_overtime_back(b, line);
  at.hours.put_number(hours_between(from, to), line);
  return before.empty() ? times::taken : times::corrected;
}

bool is_outside_period(const wg_block& b, std::uint16_t day) {
  const std::uint16_t first = b.at.first_day.day(), last = b.at.last_day.day();
  return day && ((first && day < first) || (last && day > last));
}

// A day that is typed without its year gets today's, which may be the wrong one of a period over New Year.
void move_into_period(const wg_block& b, int line) {
  constexpr std::size_t year = 4;  // behind month and day
  const auto is_outside = [&](const std::string& day) {
    return is_outside_period(b, date_text_to_day(day.c_str()));
  };
  const std::string typed = b.at.date.text(line);
  if (typed.size() <= year || !is_outside(typed)) return;
  for (const std::string& bound : {b.at.first_day.text(), b.at.last_day.text()})
    if (bound.size() > year)
      if (const std::string day = typed.substr(0, year) + bound.substr(year); !is_outside(day))
        return b.at.date.put(day, line);
}

// The period ends after it has begun.
void put_period_year(const ticket_fields& at) {
  const std::uint16_t first = at.first_day.day(), last = at.last_day.day();
  if (!at.last_day.is_current() || !last || last >= first || !is_date_without_year(current_pws())) return;
  constexpr int longest = 60;
  const std::string typed = at.last_day.text();
  const std::string later = typed.substr(0, 4) + std::to_string(num_text_to_long(typed.c_str() + 4) + 1);
  const std::uint16_t day = date_text_to_day(later.c_str());
  if (day >= first && day <= first + longest) at.last_day.put_day(day);
}

void take_line_date(wg_block& b, int line) {
  const ticket_fields& at = b.at;
  if (at.date.empty(line) && moves_on()) {
    if (!may_change(b)) return;
    document_edited(b);
    at.date.put(line > 1 && !at.date.empty(line - 1) ? at.date.text(line - 1) : usual_day(b), line);
  }
  if (at.date.empty(line)) return;
  if (!was_edited() || is_date_without_year(current_pws())) move_into_period(b, line);
  if (is_outside_period(b, day_of(at, line)))
    return refuse_field(at.date, line, "Date must be within the Period Start and End Dates");
  const worker who(b);
  if (was_edited()) {
    const std::string before = current_pws()->before_text;
    line = move_hours(b, who, line, before);
    current_pws()->curline = line;
  }
  begin_line(b, who, line);
}

}

int name_field() {
  wg_block& b = ticket_screen();
  if (!look_up_name(b, name_kind::employee)) return 0;
  const mlDMA name = b.at.employee.link();
  b.name_refused = !name && !b.at.employee.empty();
  if (name)
    take_employee(b, name);
  else if (get::status_has(lookup_bit::other_kind))
    refuse_employee(b, "Must be an employee");
  return 0;
}

int account_field() {
  wg_block& b = ticket_screen();
  const field at{current_pws()->curprompt};
  const int line = current_line();
  const bool in_line = at == b.at.account;
  composite_account a;
  if (!look_up_account(b, b.account_refused, look_up::empty_ok, a)) return 0;
  // "+J100": the job is all that is to be told.
  if (in_line && !a.account && a.job) a = worker(b).account_with(a.job);
  if (!in_line) {
    at.put_linked(get::number_of(T_GL, a.account), a.account, line);
    return 0;
  }
  const std::string before = current_pws()->before_text;
  at.put_account(a, line);
  for (const int below : overtime_of(b.at, line))  // the same work
    if (was_edited() && at.text(below) == before) at.put_account(a, below);
  return 0;
}

int date_field() {
  wg_block& b = ticket_screen();
  const ticket_fields& at = b.at;
  if (is_abandoned()) return 0;
  if (at.date.is_current()) {
    if (!was_edited() || may_change(b)) take_line_date(b, current_line());
    return 0;
  }
  if (!is_changed(b)) return 0;
  put_period_year(at);
  text_copy_max(b.first_text, at.first_day.text().c_str(), sizeof b.first_text - 1);
  text_copy_max(b.last_text, at.last_day.text().c_str(), sizeof b.last_text - 1);
  if (at.last_day.is_current() && at.last_day.day() && at.last_day.day() < at.first_day.day())
    refuse_field(at.last_day, 1, "End Date can't be less than Start Date");
  const std::uint16_t before = date_text_to_day(current_pws()->before_text), first = at.first_day.day();
  if (at.first_day.is_current() && first && (first - before) % 7) recount_weeks(b, worker(b));
  return 0;
}

// A firm without a daily limit may enter a whole week as one line.
bool is_no_day(const wg_block& b, int line) {
  constexpr amount day = 2400;
  constexpr std::uint32_t not_hours =
      pay_kind::salary | pay_kind::not_worked | pay_kind::piecework | pay_kind::reimbursement;
  const wage_line l = line_on_screen(b, line);
  return b.limits.day >= 0 && l.hours > day && !(l.kind & not_hours);
}

// More than a day has hours. The kind of pay stands behind them, and isn't typed yet.
static bool are_pieces(const wg_block& b, const worker& who, int line) {
  const ticket_fields& at = b.at;
  if (kind_of(at, line) & pay_kind::any) return false;
  if (ask_yes_no(message::plain, "A day has 24 hours - are these pieces") != 1) return false;
  at.kind.put(letters(pay_kind::piecework | who.exempt), line);
  if (is_paid_as_hour(b, who, line)) at.rate.put("", line);
  return true;
}

// From, to, and the hours between them.
int time_field() {
  wg_block& b = ticket_screen();
  const field typed{current_pws()->curprompt};
  int line = current_line();
  if (is_abandoned() || !may_change(b)) return 0;
  const bool in_hours = typed == b.at.hours, edited = was_edited();
  const amount before = in_hours ? text_to_int64(current_pws()->before_text) : b.at.hours.number(line);
  const typed_charge typed_alone = charge_without_overtime(b, worker(b), line, before);
  const times taken = in_hours ? times::taken : edited ? take_time(b, typed, line) : times::refused;
  if (taken == times::refused) return 0;
  if (b.at.hours.empty(line) && !edited) return 0;
  const worker who(b);
  if (is_no_day(b, line) && !(in_hours && are_pieces(b, who, line))) {
    refuse_field(b.at.hours, line, "A day has 24 hours");
    return 0;
  }
  // Pieces have no times: the kind was that of the line above.
  if (!in_hours && edited && b.at.rate.empty(line) && kind_of(b.at, line) & pay_kind::piecework)
    b.at.kind.put(letters(who.exempt), line);
  // Whoever types the hours of a long day again means all of them, also those that have become overtime.
  const bool goes = current_pws()->reqevent == field_event::delete_line;
  if (in_hours && edited && !goes && !is_split_off(b.at, line)) take_overtime_back(b, line);
  const bool had_rate = !b.at.rate.empty(line);
  if (in_hours || !b.at.hours.empty(line)) {
    put_usual_account(b, who, line);
    put_usual_rate(b, who, line);
    if (edited && !before) take_salary_up(b, who, line);
  }
  const std::uint32_t kind = kind_of(b.at, line);
  if (edited) {  // also when only its overtime has gone
    const amount lost = who.counts(kind) ? std::max<amount>(before - b.at.hours.number(line), 0) : 0;
    line = refill(b, who, line, b.at.date.text(line), lost);
    current_pws()->curline = line;
  }
  if (edited || !had_rate) follow(b, who, line);  // else what was typed for its job stays
  const bool is_asked = in_hours || taken == times::corrected;
  const std::string mark = b.at.split_off.text(line);
  if (mark.empty() || mark == "?") b.at.split_off.put(is_asked ? "" : "?", line);
  if (!is_asked) return 0;
  const bool goes_on = in_hours && moves_on();
  const int made = offer_overtime(b, who, line);
  if (edited) charge_overtime_apart(b, who, line, typed_alone);
  current_pws()->curline = line;
  put_totals(b);
  redisplay();
  if (!goes_on) return 0;
  if (b.at.rate.empty(line))
    b.at.rate.go(line);
  else
    b.at.date.go(line + made + 1);
  return 0;
}

// Times are found as they are kept, however they are typed.
int find_by_field() {
  wg_block& b = ticket_screen();
  const field at{current_pws()->curprompt};
  const int line = current_line();
  if ((at == b.at.from || at == b.at.to) && !at.empty(line))
    at.put(clock_text(typed_minutes(b, at.text(line))), line);
  set_key(b);
  return 0;
}

// With all that follows from it. A rate and a cost that were typed stay.
static void change_category(const wg_block& b, const worker& who, mlDMA item, const std::string& typed,
                            int line) {
  const ticket_fields& at = b.at;
  const mlDMA before = at.category.link(line);
  const amount cost = typed_cost(b, who, line);
  const bool has_own_rate = !at.rate.empty(line) && own_pay_of(b, who, line).hourly;
  if (before != item) {
    drop_charge(b, who, line);
    drop_category(b, before, line);
  }
  at.category.put_linked(typed, item, line);
  if (item)
    put_category(b, item, line);
  else
    at.work_code.put(typed, line);
  if (has_own_rate) put_rate(b, line, own_rate(b, who, line));
  put_usual_rate(b, who, line);
  if (at.rate.empty(line) && !who.salary) put_rate(b, line, own_rate(b, who, line));  // of a piece
  cost_line(b, who, line);
  if (cost) at.cost.put_amount(cost, line);
}

int category_field() {
  wg_block& b = ticket_screen();
  const field at = b.at.category;
  const int line = current_line();
  if (is_abandoned() || !may_change(b)) return 0;
  const bool listed = star_typed();
  if (!was_edited() && !listed) return 0;
  const mlDMA before = at.link(line);
  const worker who(b);
  std::vector<int> alike;  // its overtime is the same work
  for (const int below : overtime_of(b.at, line))
    if (at.link(below) == before) alike.push_back(below);
  mlDMA item = 0;
  {
    const flag_scope no_question(current_pws(), flag::no_add_question);
    getinv(listed ? look_up::empty_ok | item_look_up::labour_only : look_up::any_text | look_up::no_box,
           &item, nullptr, nullptr, nullptr, nullptr);
  }
  if (!item && listed) {
    take_star_back();
    return 0;
  }
  if (item && !(has_flag(read_of(b.database, T_ITEM, item), inventory::flags::labour))) {
    change_category(b, who, 0, "", line);
    put_totals(b);
    refuse_field(at, line, "Category must have type of LABOR");
    return 0;
  }
  const std::string typed = at.text(line);
  change_category(b, who, item, typed, line);
  if (before != item)
    for (const int below : alike) change_category(b, who, item, typed, below);
  put_totals(b);
  return 0;
}

// The line that bears his salary goes, or is paid otherwise: the first of his other work bears it then. rate:
// as that line shows it, for he may have got a raise since. Gives where `line` stands now.
static int hand_salary_on(const wg_block& b, const worker& who, int line, amount rate) {
  if (!who.salary) return line;
  for (int n = 1; n <= b.at.hours.lines(); ++n) {
    if (n == line || !may_bear_salary(b, who, n)) continue;
    put_salary(b, who, n);
    b.at.rate.put_amount(rate, n);
    cost_pay(b, who, n);
    return stop_counting(b, who, n, line);
  }
  return line;
}

// How a line was paid before its kind was typed.
struct former_pay {
  former_pay(const wg_block& b, const worker& who, int line)
      : kind(flags_from_text(current_pws()->before_text)),
        rate(b.at.rate.number(line)),
        of_regular_hour(base_rate(b, who, line, kind)),
        is_salaried_hour(has_share_of_salary(b, who, line, kind) ||
                         (who.salary && who.hourly && rate == rate_for(b.rules, kind, who.hourly))) {}
  std::uint32_t kind;
  amount rate;             // as the line showed it
  amount of_regular_hour;  // from which that of overtime follows
  bool is_salaried_hour;   // of somebody with a salary, at his own rate
};

static bool is_no_hour_at_work(std::uint32_t kind) {
  return kind & pay_kind::any && !(kind & pay_kind::overtime);
}

// What a regular hour of the line pays now. The rate that was typed above is that of hours at work. Sick
// ones, for instance, have his own.
static amount settle_regular_rate(wg_block& b, const worker& who, int line, const former_pay& before) {
  const std::uint32_t kind = kind_of(b.at, line);
  const bool is_typed_above = b.typed_rate && is_paid_above(b.at, line, shown_rate(b.rules, b.typed_rate));
  const bool becomes_work =
      !is_no_hour_at_work(kind) && (b.at.rate.empty(line) || is_no_hour_at_work(before.kind));
  if (is_typed_above && becomes_work && before.of_regular_hour == who.hourly) return b.typed_rate;
  const bool goes_away = is_no_hour_at_work(kind) && kind & pay_kind::away;
  if (is_typed_above && goes_away && before.of_regular_hour == b.typed_rate && who.hourly) return who.hourly;
  // It was typed for this line alone, which is no hour at work.
  if (is_no_hour_at_work(kind) && before.of_regular_hour == b.typed_rate) b.typed_rate = 0;
  return before.of_regular_hour;
}

// A salary is paid once, whatever he did. Another kind of pay makes hours of it, unless he was away, and
// gives it back when that was a mistake.
static void pay_by_kind(wg_block& b, const worker& who, int line, const former_pay& before) {
  const std::uint32_t kind = kind_of(b.at, line);
  const amount regular = settle_regular_rate(b, who, line, before);
  const bool is_salary = kind & pay_kind::salary, was_salary = before.kind & pay_kind::salary;
  const bool is_typed = !before.is_salaried_hour && !b.at.rate.empty(line) && (is_salary || !was_salary);
  const bool is_in_salary =
      is_salary || is_paid_by_salary(who, kind) || (before.is_salaried_hour && !(kind & pay_kind::any));
  if (before.is_salaried_hour && is_salary) {
    b.at.rate.put_amount(shown_rate(b.rules, who.salary), line);
  } else if (!is_typed && is_in_salary) {
    b.at.rate.put("", line);
    if (!(kind & pay_kind::away)) put_usual_rate(b, who, line);
  } else if (regular && !is_salary) {
    put_rate(b, line, regular);
  }
}

// One line of his work bears the salary. Gives where `line` stands now.
static int move_salary(const wg_block& b, const worker& who, int line, const former_pay& before) {
  const bool bore_salary = before.kind & pay_kind::salary;
  if (bore_salary && !(kind_of(b.at, line) & pay_kind::salary))
    return hand_salary_on(b, who, line, before.rate);
  if (before.kind & pay_kind::any && !bore_salary) take_salary_up(b, who, line);
  return line;
}

// Gives where the line stands now. What was offered as overtime as a whole is offered anew.
static int recount_kind(const wg_block& b, const worker& who, int line, std::uint32_t before) {
  const bool was_offered = is_overtime_as_whole(b.at, line);
  const int now_at = recount_line(b, who, line, before);
  if (was_offered) b.at.split_off.put(regular_hours(b, who, now_at) ? "?" : "", now_at);
  return now_at;
}

int kind_field() {
  wg_block& b = ticket_screen();
  int line = current_line();
  if (!is_changed(b)) return 0;
  const worker who(b);
  const former_pay before(b, who, line);
  const bool had_hours = !b.at.hours.empty(line);
  b.at.kind.put(letters(kind_of(b.at, line)), line);
  charge_kind(b, who, line, before.kind);
  pay_by_kind(b, who, line, before);
  line = move_salary(b, who, line, before);
  line = recount_kind(b, who, line, before.kind);
  current_pws()->curline = line;
  const bool got_hours = !had_hours && !b.at.hours.empty(line);  // a salary brings its usual ones
  if (got_hours)
    cost_line(b, who, line);
  else
    cost_pay(b, who, line);
  put_totals(b);
  return 0;
}

// Below pieces a line begins as one more. Of hours typed there, overtime would be lost.
static int take_as_hours(const wg_block& b, const worker& who, int line) {
  const std::uint32_t kind = kind_of(b.at, line);
  if (!(kind & pay_kind::piecework) || *current_pws()->before_text || !is_paid_as_hour(b, who, line) ||
      ask_yes_no(message::plain, "That is the rate of an hour - are these hours") != 1)
    return line;
  b.at.kind.put(letters(who.exempt), line);
  charge_kind(b, who, line, kind);
  return recount_line(b, who, line, kind);
}

int rate_field() {
  wg_block& b = ticket_screen();
  if (!is_changed(b)) return 0;
  const worker who(b);
  const int line = current_pws()->curline = take_as_hours(b, who, current_line());
  if (const wage_line typed = line_on_screen(b, line); !(typed.kind & pay_kind::any))
    b.typed_rate = typed.rate;
  pay_alike(b, who, line, text_to_int64(current_pws()->before_text));
  cost_pay(b, who, line);
  put_totals(b);
  return 0;
}

int list_wage_codes() {
  const wg_block& b = ticket_screen();
  droplist_add(drop_list::first_title, "Wage Code - Desc", b.at.wage_code);
  for (const wage_code& code : wage_codes(b.database, worker(b).employee.get()))
    droplist_add(drop_list::entry, row_of(code).c_str(), b.at.wage_code);
  return 0;
}

int wage_code_field() {
  wg_block& b = ticket_screen();
  const ticket_fields& at = b.at;
  const int line = current_line();
  if (!is_changed(b)) return 0;
  const worker who(b);
  const amount before = at.rate.number(line);
  const std::uint32_t kind = kind_of(at, line);
  const std::string hours = at.hours.text(line);
  const auto goes_on = [&] {
    const bool has_others = at.hours.text(line) != hours;
    pay_alike(b, who, line, before);
    charge_kind(b, who, line, kind);
    current_pws()->curline = recount_line(b, who, line, kind);
    if (has_others)
      cost_line(b, who, current_line());
    else
      cost_pay(b, who, current_line());
    put_totals(b);
    return 0;
  };
  drop_wage_code(b, who, current_pws()->before_text, line);
  if (at.wage_code.empty(line)) return goes_on();
  wage_code code;
  if (!find_wage_code(b.database, who.employee.get(), at.wage_code.text(line), code)) {
    const std::string why = "There is no wage code " + at.wage_code.text(line);
    at.wage_code.put("", line);
    refuse_field(at.wage_code, line, why.c_str());
    return 0;
  }
  put_rate_of_code(b, code, line);
  if (!code.hours.empty()) at.hours.put(code.hours, line);
  if (!code.description.empty()) at.description.put(code.description, line);
  if (!code.letters.empty()) at.kind.put(letters(flags_from_text(code.letters.c_str()) | who.exempt), line);
  return goes_on();
}

// The rate that was typed in a line which goes counts no longer, unless others have it: then that above does.
static void forget_typed_rate(wg_block& b, int line) {
  const field rate = b.at.rate;
  const auto is_hour = [&](int n) { return !(kind_of(b.at, n) & pay_kind::any) && b.at.wage_code.empty(n); };
  if (!b.typed_rate || !is_hour(line) || rate_as_shown(b.rules, rate.number(line)) != b.typed_rate) return;
  for (int n = rate.lines(); n; --n)
    if (n != line && is_hour(n) && rate.number(n) == rate.number(line)) return;
  int above = line - 1;
  while (above && !is_hour(above)) --above;
  b.typed_rate = above ? rate_as_shown(b.rules, rate.number(above)) : 0;
}

// The overtime of a line that goes stays, and belongs to no other.
int line_deleted() {
  wg_block& b = ticket_screen();
  if (!document_edited(b)) return 0;
  const ticket_fields& at = b.at;
  int line = current_line();
  if (!is_in_lines(at.date)) return 0;
  forget_typed_rate(b, line);
  if (!is_split_off(at, line))
    for (const int below : overtime_of(at, line)) at.split_off.put("", below);
  const worker who(b);
  if (kind_of(at, line) & pay_kind::salary) line = hand_salary_on(b, who, line, at.rate.number(line));
  const amount lost = regular_hours(b, who, line);
  at.hours.put("", line);
  current_pws()->curline = refill(b, who, line, at.date.text(line), lost);
  return 0;
}

int did_it_change() {
  wg_block& b = ticket_screen();
  if (!b.screen || !document_edited(b) || !is_in_lines(b.at.date)) return 0;
  const int line = current_line();
  if (current_pws()->reqevent == field_event::copy_line) b.copied_line = line;
  // Whoever types what the hours come to lets it follow them again.
  if (b.at.charge.is_current() && was_edited())
    b.at.charge_typed.put(b.at.charge.number(line) && has_other_charge(b, worker(b), line) ? "X" : "", line);
  return 0;
}

int total_field() {
  wg_block& b = ticket_screen();
  if (!b.screen) return 0;
  put_totals(b);
  const int copied = std::exchange(b.copied_line, 0);
  if (!copied || !has_other_charge(b, worker(b), copied)) return 0;
  redisplay();
  ask_for_price_of_copy({b.at.charge, {}}, copied + 1);
  return 0;
}

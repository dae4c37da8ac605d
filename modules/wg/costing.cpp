// What an hour costs a job and is charged for it.
//
//   job cost  =  what the line pays  +  hours x burden
//
// The burden is written "+2.00", so much more than the rate; "*1.25", a multiple of it; or "28.00", all that
// an hour costs. It is the employee's, else the company's; where neither has one, the cost of the labor
// category counts.
#include <map>

#include "modules/document/typed.h"
#include "modules/selling/job_price.h"
#include "tables/emp.h"
#include "tables/inventory.h"
#include "tables/job.h"
#include "tables/name.h"
#include "wg.h"

namespace {

constexpr amount hour = 100, rate_of_money = 100;  // rates have two decimals more than money
constexpr amount lost_by_sharing = 1;              // a cent may have gone to the overtime that was split off

// Amounts of records, which have so many decimals already; others are typed: "2", "2.5".
amount typed_money(const char* text) {
  char scaled[40];
  return text_to_int64(num_text_scale_up(text_copy_max(scaled, text, 30), money_decimals, 39));
}

amount burdened(const std::string& burden, amount base, amount category_cost) {
  if (burden.empty()) return category_cost ? category_cost : base;
  const amount typed = typed_money(burden.c_str() + (burden[0] == '+' || burden[0] == '*'));
  if (burden[0] == '+') return base + typed * rate_of_money;
  if (burden[0] == '*') return rounded_product(base, typed, money_one);
  return typed * rate_of_money;
}

record_ptr category_of(const wg_block& b, int line) {
  return read_of(b.database, T_ITEM, b.at.category.link(line));
}

// What the employee's own category says is about his hours, not about pieces.
record_ptr priced_category(const wg_block& b, const worker& who, int line, std::uint32_t kind) {
  const bool is_of_hours = kind & pay_kind::piecework && b.at.category.link(line) == usual_category(who);
  return is_of_hours ? nullptr : category_of(b, line);
}

// What the job's customer would pay on an invoice, with his discount.
amount price_of_category(const wg_block& b, const record_ptr& category, int line) {
  if (!number_in(category.get(), inventory::text::price)) return 0;
  const record_ptr job = read_of(b.database, T_JOB, b.at.account.account(line).job);
  const mlDMA owner = occ_value(job.get(), job::value::owner, 1);
  return job_price(b, category, owner, day_of(b.at, line), quantity_one) / rate_of_money;
}

// Of an hour, or a piece; the miles of a reimbursement are no time.
amount charge_of(const wg_block& b, const worker& who, int line, std::uint32_t kind) {
  if (kind & pay_kind::reimbursement) return 0;
  const record_ptr category = priced_category(b, who, line, kind);
  if (const amount price = price_of_category(b, category, line)) return price;
  if (kind & pay_kind::piecework) return 0;
  const amount own = number_in(who.employee.get(), emp::text::labour_charge);
  return own ? own : b.usual_charge;
}
}

worker::worker(const wg_block& b, mlDMA name_address) {
  const record_ptr name = read_of(b.database, T_NAME, name_address);
  employee = read_of(b.database, T_EMPLOYEE, occ_value(name.get(), name::value::employee, 1));
  if (!employee) return;
  const record_buffer* r = employee.get();
  hourly = rate_as_shown(b.rules, fixed_int(r, emp::fixed::hourly_rate));
  salary = fixed_int(r, emp::fixed::salary) * rate_of_money;
  salary_hours = fixed_int(r, emp::fixed::standard_hours);
  if (salary) uncounted |= pay_kind::not_worked;
  // What a check has paid stays free of the taxes that he didn't owe then.
  const bool is_his = name_address == occ_value(b.working_record, timeticket::value::employee, 1);
  const mlDMA check = is_his && is_paid(b) ? occ_value(b.working_record, timeticket::value::paycheck, 1) : 0;
  exempt = exemptions_for(read_of(b.database, T_PY, check).get(), r) << pay_kind::exemptions;
  account = wage_account(b.rules, r);
}

mlDMA usual_category(const worker& who) {
  const std::string code = text_in(who.employee.get(), emp::text::default_line_code);
  return get::find_exact(T_ITEM, inventory::index::number, code.c_str());
}

std::string letters(std::uint32_t kind) {
  char text[64];
  return kind ? text_remove_char(flags_to_text(kind, text), ',') : "";
}

wage_line line_on_screen(const wg_block& b, int line, record_buffer* copy) {
  const auto in = [copy](field f) { return f.in(copy); };
  return {.hours = in(b.at.hours).number(line),
          .has_hours = !in(b.at.hours).empty(line),
          .rate = rate_as_shown(b.rules, in(b.at.rate).number(line)),
          .kind = flags_from_text(in(b.at.kind).text(line).c_str()),
          .description = "",
          .line_code = "",
          .wage_code = "",
          .account = {}};
}

// Where the hours of the line were typed.
static field typed_hours(const ticket_fields& at, int line) {
  return is_typed(at.hours, line) ? at.hours : at.to;
}

bool has_rate_of_its_own(const ticket_fields& at, int line) {
  return is_typed_after(at.rate, typed_hours(at, line), line);
}

void mark_rate_from_above(const ticket_fields& at, int line) {
  const field hours = typed_hours(at, line);
  mark_typed(at.rate, line);
  if (is_typed(hours, line)) mark_typed(hours, line);
}

// What was typed for an hour is still typed where another kind of pay follows from it, and in the lines
// behind.
void put_rate(const wg_block& b, int line, amount base) {
  const std::uint32_t kind = kind_of(b.at, line);
  const conversion stays_his(b.at.rate, line);
  b.at.rate.put_amount(rate_for(b.rules, kind, base), line);
  if (base && base == rate_typed_above(b, line)) mark_rate_from_above(b.at, line);
}

bool is_paid_as_hour(const wg_block& b, const worker& who, int line) {
  return who.hourly && b.at.rate.number(line) == shown_rate(b.rules, who.hourly);
}

static amount salary_by_hour(const worker& who) {
  return who.salary_hours ? scaled_product(who.salary, hour, who.salary_hours) : 0;
}

bool has_share_of_salary(const wg_block& b, const worker& who, int line, std::uint32_t kind) {
  const amount share = rate_for(b.rules, kind, salary_by_hour(who));
  return share && b.at.rate.number(line) == share;
}

bool is_paid_by_salary(const worker& who, std::uint32_t kind) {
  return who.salary && !who.hourly && !(kind & ~who.exempt & ~pay_kind::away);
}

// He may have got a raise since the ticket was filed. A day that was forgotten then, or had a wrong wage
// code, is paid as the next one there, or as the last one once the period is over.
static amount hourly_rate_on(const wg_block& b, const worker& who, int line) {
  const ticket_fields& at = b.at;
  const auto was_filed = [&](int n) { return !at.typed_together.empty(n); };
  const bool has_wrong_rate = was_filed(line) && (at.rate.is_current() || at.employee.is_current());
  std::map<std::uint16_t, amount> usual_rates;  // by day
  for (int n = has_wrong_rate ? 0 : at.rate.lines(); n; --n) {
    const bool is_usual = !is_typed(at.rate, n) && at.wage_code.empty(n) && !(kind_of(at, n) & ~who.exempt);
    if (was_filed(n) && is_usual && at.rate.number(n)) usual_rates[day_of(at, n)] = at.rate.number(n);
  }
  auto found = usual_rates.lower_bound(day_of(at, line));
  const bool is_past = was_filed(line) || at.last_day.day() < today();
  if (found == usual_rates.end() && is_past && !usual_rates.empty()) --found;
  return found == usual_rates.end() ? who.hourly : rate_as_shown(b.rules, found->second);
}

// Who has neither a rate nor a salary earns what his work costs.
amount own_rate(const wg_block& b, const worker& who, int line) {
  if (who.hourly) return hourly_rate_on(b, who, line);
  return who.salary ? 0 : fixed_int(category_of(b, line).get(), inventory::fixed::standard_cost);
}

// Of a regular hour: the employee's own, unless another one was typed.
amount base_rate(const wg_block& b, const worker& who, int line, std::uint32_t kind) {
  const amount shown = b.at.rate.number(line), factor = overtime_factor(kind);
  const amount salaried = salary_by_hour(who);
  if (kind & pay_kind::salary && who.salary) return who.hourly ? who.hourly : salaried;
  const amount own =
      who.hourly ? who.hourly : fixed_int(category_of(b, line).get(), inventory::fixed::standard_cost);
  if (!shown) return own ? own : salaried;
  if (shown == rate_for(b.rules, kind, own)) return own;
  if (has_share_of_salary(b, who, line, kind)) return salaried;
  return rate_as_shown(b.rules, shown * usual_rate / factor);
}

static std::string burden_now(const wg_block& b, const worker& who) {
  const std::string own = text_in(who.employee.get(), emp::text::burden);
  return own.empty() ? b.usual_burden : own;
}

constexpr const char* no_burden = "none";

// An hour may have got another burden since the line was filed.
static std::string burden_of(const wg_block& b, const worker& who, int line) {
  const std::string filed = b.at.burden.text(line);
  if (filed == no_burden) return "";
  return filed.empty() ? burden_now(b, who) : filed;
}

void keep_burden(const wg_block& b) {
  const std::string now = burden_now(b, worker(b));
  for (int line = b.at.hours.lines(); line; --line)
    if (b.at.burden.empty(line)) b.at.burden.put(now.empty() ? no_burden : now, line);
}

static amount usual_cost(const wg_block& b, const worker& who, int line) {
  const wage_line l = line_on_screen(b, line);
  const record_ptr category = priced_category(b, who, line, l.kind);
  const std::string burden_of_hour = burden_of(b, who, line);
  const bool is_piece = l.kind & pay_kind::piecework && !burden_of_hour.empty() && burden_of_hour[0] != '*';
  const amount base = base_rate(b, who, line, l.kind),
               whole =
                   burdened(burden_of_hour, base, fixed_int(category.get(), inventory::fixed::standard_cost));
  const bool pays_hours = l.rate && !(l.kind & pay_kind::salary);
  const amount time = l.kind & pay_kind::reimbursement || is_piece ? 0 : l.hours;
  const amount burden = scaled_product(time, pays_hours ? whole - base : whole, hour * rate_of_money);
  return (pays_hours ? l.pay() : 0) + burden;
}

// A cost that was typed holds when something else is put right, unless that was to empty its hours.
void cost_pay(const wg_block& b, const worker& who, int line) {
  const bool is_emptied = b.at.hours.is_current() && b.at.hours.empty(line);
  if (is_typed(b.at.cost, line) && !is_emptied) return;
  b.at.cost.put_amount(usual_cost(b, who, line), line);
}

// Whoever empties a cost wants the usual one. Where it was that already, the burden of then was a wrong one:
// today's takes its place.
void renew_cost(const wg_block& b, const worker& who, int line) {
  if (text_to_int64(current_pws()->before_text) == usual_cost(b, who, line)) b.at.burden.put("", line);
  cost_pay(b, who, line);
}

static bool is_charge_typed(const wg_block& b, int line) {
  return b.at.charge.number(line) && !b.at.charge_typed.empty(line);
}

void cost_line(const wg_block& b, const worker& who, int line) {
  cost_pay(b, who, line);
  charge_line(b, who, line);
}

void charge_line(const wg_block& b, const worker& who, int line) {
  if (is_charge_typed(b, line)) return;
  if (const amount price = charge_of(b, who, line, kind_of(b.at, line)))
    b.at.charge.put_amount(scaled_product(price, b.at.hours.number(line), hour), line);
}

void renew_charge_typed(const wg_block& b, const worker& who, int line) {
  charge_line(b, who, line);
  for (const int below : overtime_of(b.at, line)) {
    if (b.at.charge_typed.empty(below) || is_typed(b.at.charge, below)) continue;
    for (const field its : {b.at.charge_typed, b.at.charge}) its.put("", below);
    charge_line(b, who, below);
  }
}

typed_charge charge_at_former_price(const wg_block& b, const worker& who, int line, amount hours) {
  const bool was_filed = !b.at.typed_together.empty(line);
  const amount charge = b.at.charge.number(line),
               now = scaled_product(charge_of(b, who, line, kind_of(b.at, line)), hours, hour);
  const bool has_price = charge && now && hours > 0 && !is_charge_typed(b, line);
  return was_filed && has_price && std::abs(charge - now) > lost_by_sharing ? typed_charge{charge, hours}
                                                                            : typed_charge{};
}

void keep_price(const wg_block& b, int line, const typed_charge& former) {
  if (former.charge)
    b.at.charge.put_amount(scaled_product(former.charge, b.at.hours.number(line), former.hours), line);
}

bool has_agreed_charge(const wg_block& b, const worker& who, int line) {
  return b.at.charge.number(line) && !is_split_off(b.at, line) &&
         (is_charge_typed(b, line) || !charge_of(b, who, line, kind_of(b.at, line)));
}

bool has_other_charge(const wg_block& b, const worker& who, int line) {
  const amount price = charge_of(b, who, line, kind_of(b.at, line));
  return std::abs(b.at.charge.number(line) - scaled_product(price, b.at.hours.number(line), hour)) >
         lost_by_sharing;
}

static typed_charge last_typed(const wg_block& b, int line) {
  return {static_cast<amount>(b.at.charge_typed.link(line)), static_cast<amount>(b.at.split_off.link(line))};
}

static void keep_typed(const wg_block& b, int line, const typed_charge& typed) {
  b.at.charge_typed.put_link(typed.charge, line);
  b.at.split_off.put_link(typed.hours, line);
}

typed_charge charge_without_overtime(const wg_block& b, const worker& who, int line, amount hours) {
  const std::vector<int> overtime = overtime_of(b.at, line);
  const bool is_usual = std::ranges::all_of(overtime, [&](int n) {
    return b.at.charge.number(n) && !is_charge_typed(b, n) && !has_other_charge(b, who, n) &&
           !b.at.billed.link(n);
  });
  const amount charge = b.at.charge.number(line);
  if (!is_usual || !is_charge_typed(b, line)) return {};
  if (!overtime.empty()) return {charge, hours};
  const typed_charge last = last_typed(b, line);
  return last.charge == charge ? last : typed_charge{};
}

void charge_overtime_apart(const wg_block& b, const worker& who, int line, const typed_charge& typed) {
  keep_typed(b, line, typed);
  if (!typed.charge) return;
  const amount more = std::max<amount>(b.at.hours.number(line) - typed.hours, 0),
               price = charge_of(b, who, line, kind_of(b.at, line));
  b.at.charge.put_amount(typed.charge + scaled_product(price, more, hour), line);
  for (const int below : overtime_of(b.at, line)) {
    b.at.charge_typed.put("", below);
    keep_typed(b, below, {});
    cost_line(b, who, below);
  }
}

amount usual_charge(const wg_block& b, const worker& who, int line, std::uint32_t kind) {
  return scaled_product(charge_of(b, who, line, kind), b.at.hours.number(line), hour);
}

void renew_charge(const wg_block& b, const worker& who, int line, amount was) {
  const amount now = usual_charge(b, who, line, kind_of(b.at, line));
  if (now != was && b.at.charge.number(line) == was) b.at.charge.put_amount(now, line);
}

void drop_charge(const wg_block& b, const worker& who, int line) {
  if (!is_charge_typed(b, line) && charge_of(b, who, line, kind_of(b.at, line))) b.at.charge.put("", line);
}

void put_totals(const wg_block& b) {
  const column hours(0, b.at.hours), rates(0, b.at.rate), kinds(0, b.at.kind);
  amount total = 0, wages = 0;
  for (int line = 1; line <= std::max(hours.lines(), rates.lines()); ++line) {
    total += hours.number(line);
    wage_line l{.hours = hours.number(line), .has_hours = !hours[line].empty()};
    l.rate = rate_as_shown(b.rules, rates.number(line));
    l.kind = flags_from_text(kinds[line].c_str());
    wages += l.pay();
  }
  b.at.total_hours.put_amount(total);
  b.at.total_wages.put_amount(wages);
}

// What a line begins with, its work and its account.
#include <utility>

#include "alerts/alerts.h"
#include "get/common.h"
#include "get/get.h"
#include "modules/document/job_bills.h"
#include "screen/screen.h"
#include "tables/emp.h"
#include "tables/inventory.h"
#include "wg.h"

int current_line() { return std::max<int>(current_pws()->curline, 1); }

bool is_changed(wg_block& b) { return !is_abandoned() && may_change(b) && was_edited(); }

void refuse_field(field at, int line, const char* why) {
  show_alert(alert::plain, why);
  at.go(line);
  stop_funcs();
}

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

// The work --------------------------------------------------------------------------------------------------

// With all that follows from it. A rate and a cost that were typed stay.
static void change_category(const wg_block& b, const worker& who, mlDMA item, const std::string& typed,
                            int line) {
  const ticket_fields& at = b.at;
  const mlDMA before = at.category.link(line);
  const amount cost = typed_cost(b, line);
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
    take_star_back(b);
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

// Lines that go, and what they come to ----------------------------------------------------------------------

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
  if (!b.screen || !cell_edited(b) || !is_in_lines(b.at.date)) return 0;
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

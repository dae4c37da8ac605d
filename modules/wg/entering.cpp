// What a line begins with, its work and its account.
#include <functional>
#include <utility>

#include "alerts/alerts.h"
#include "alerts/texts.h"
#include "get/common.h"
#include "get/get.h"
#include "modules/document/job_bills.h"
#include "modules/document/typed.h"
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

static composite_account account_of_code(const wg_block& b, const worker& who, int line) {
  wage_code code;
  find_wage_code(b.database, who.employee.get(), b.at.wage_code.text(line), code);
  return code.account;
}

composite_account own_account(const wg_block& b, const worker& who, int line) {
  const mlDMA job = b.at.account.account(line).job;
  composite_account a = account_of_code(b, who, line);
  a.job = job;
  return a.account ? a : who.account_with(job);
}

bool has_own_account(const ticket_fields& at, int line) {
  const int told = account_typed_above(at.account, line + 1);
  return !told || has_given_way(at.account, told) || at.account.text(told) != at.account.text(line);
}

void renew_own_account(const wg_block& b, const worker& who, int line) {
  const conversion typed_job(b.at.account, line);
  b.at.account.put_account(own_account(b, who, line), line);
}

// That of the line above, unless it is for a wage code alone.
static composite_account usual_account(const wg_block& b, const worker& who, int line) {
  const field at = b.at.account;
  const bool goes_on = line > 1 && at.link(line - 1);
  composite_account a = goes_on ? at.account(line - 1) : who.account;
  const bool is_for_code =
      goes_on && has_own_account(b.at, line - 1) && account_of_code(b, who, line - 1).account;
  if (is_for_code) a = who.account_with(a.job);
  if (const mlDMA job = opening_job()) a.job = job;
  return a;
}

void put_usual_account(const wg_block& b, const worker& who, int line) {
  if (!b.at.account.link(line)) b.at.account.put_account(usual_account(b, who, line), line);
}

// What the wage code is for, what he usually does, or what the category is for.
void put_usual_description(const wg_block& b, const worker& who, int line) {
  const field at = b.at.description;
  wage_code code;
  find_wage_code(b.database, who.employee.get(), b.at.wage_code.text(line), code);
  const record_ptr category = read_of(b.database, T_ITEM, b.at.category.link(line));
  for (const std::string& usual : {code.description, text_in(who.employee.get(), emp::text::default_job),
                                   text_in(category.get(), inventory::text::description)})
    if (at.empty(line)) at.put(usual, line);
}

static void put_account_of_category(const wg_block& b, field to, int line) {
  const record_ptr item = read_of(b.database, T_ITEM, b.at.category.link(line));
  const int place = to == b.at.cost_account ? inventory::accounts::cost : inventory::accounts::sales;
  if (const mlDMA account = item ? account_of_item(item.get(), place).account : 0)
    to.put_linked(get::number_of(T_GL, account), account, line);
}

static std::string usual_work_code(const record_buffer* category) {
  std::string code = text_in(category, inventory::text::part_numbers, 1);
  if (code == "LABOR") code = text_in(category, inventory::text::part_numbers, 2);
  return code.empty() ? text_in(category, inventory::text::number) : code;
}

static void put_category(const wg_block& b, mlDMA item_address, int line) {
  const ticket_fields& at = b.at;
  const record_ptr item = read_of(b.database, T_ITEM, item_address);
  if (!item) return;
  at.category.put_linked(text_in(item.get(), inventory::text::number), item_address, line);
  at.work_code.put(usual_work_code(item.get()), line);
  put_account_of_category(b, at.cost_account, line);
  put_account_of_category(b, at.sales_account, line);
}

// Another one takes its place: what the line has from it goes.
void drop_category(const wg_block& b, int line) {
  const ticket_fields& at = b.at;
  const record_ptr item = read_of(b.database, T_ITEM, at.category.link(line));
  if (item && at.description.text(line) == text_in(item.get(), inventory::text::description))
    at.description.put("", line);
  for (const field f : {at.category, at.work_code, at.cost_account, at.sales_account}) f.clear(line);
}

void give_to_overtime(const ticket_fields& at, field what, const std::string& before, int line) {
  for (const int below : overtime_of(at, line)) {
    if (what.text(below) != before) continue;
    what.put_linked(what.text(line), what.link(line), below);
    if (what.is_current()) mark_typed(what, below);
  }
}

// Who has no usual work goes on with that of the line above. So does overtime, whoever has done it.
static mlDMA category_for(const wg_block& b, const worker& who, int line) {
  const mlDMA usual = is_split_off(b.at, line) ? 0 : usual_category(who);
  return usual || line == 1 ? usual : b.at.category.link(line - 1);
}

void put_usual_work(const wg_block& b, const worker& who, int line) {
  if (b.at.category.empty(line)) put_category(b, category_for(b, who, line), line);
  put_usual_description(b, who, line);
  put_usual_account(b, who, line);
}

void begin_line(const wg_block& b, const worker& who, int line) {
  const ticket_fields& at = b.at;
  if (!at.hours.empty(line)) return;
  put_usual_work(b, who, line);
  // The pieces of a day are told in a row. As hours they would be overtime, or more than a day has.
  const bool is_piecework =
      line > 1 && kind_of(at, line - 1) & pay_kind::piecework && at.date.text(line) == at.date.text(line - 1);
  if (is_piecework && at.kind.empty(line) && at.rate.empty(line))
    at.kind.put(letters(pay_kind::piecework | who.exempt), line);
}

// An account or a kind of work is put right. With it goes that of the line's overtime, and of the days that
// have it from there, also when they were typed first; not of a day on which it was typed itself, nor of
// those behind that one. Whoever changes a line that has it from above means that day alone; and whoever has
// usual work has that from nowhere else.
static std::vector<int> lines_that_follow(const wg_block& b, field what, int line,
                                          const std::function<bool(int)>& has_same) {
  const ticket_fields& at = b.at;
  std::vector<int> lines;
  for (const int below : overtime_of(at, line))
    if (has_same(below)) lines.push_back(below);
  const bool is_usual = what == at.category && usual_category(worker(b));
  if (is_usual || (what.link(line) && !was_typed(what, line))) return lines;
  for (int below = line + 1; below <= at.date.lines(); ++below) {
    if (!has_same(below) || std::ranges::count(lines, below)) continue;
    if (is_typed(what, below)) break;
    if (!at.billed.link(below)) lines.push_back(below);
  }
  return lines;
}

// The days that have their job from a line get its right one, and its right account if they had the wrong
// one.
int account_field() {
  wg_block& b = ticket_screen();
  const field at{current_pws()->curprompt};
  const int line = current_line();
  const bool in_line = at == b.at.account;
  const composite_account wrong = at.account(line);
  std::vector<int> alike;
  if (in_line && was_edited())
    alike = lines_that_follow(b, at, line, [&](int below) { return at.account(below).job == wrong.job; });
  composite_account a;
  if (!look_up_account(b, b.account_refused, look_up::empty_ok, a)) return 0;
  // "+J100": the job is all that is to be told. Whoever empties an account wants the usual one.
  b.came_by_itself = !a.account && (a.job || was_edited());
  if (!in_line) {
    at.put_linked(get::number_of(T_GL, a.account), a.account, line);
    if (b.came_by_itself) put_account_of_category(b, at, line);
    give_to_overtime(b.at, at, current_pws()->before_text, line);
    return 0;
  }
  alike.push_back(line);
  const worker who(b);
  // What was mistyped over the account of the line above, and is emptied, is that again.
  const bool goes_on_again = b.came_by_itself && !a.job && line > 1 && wrong != at.account(line - 1);
  if (goes_on_again) a = usual_account(b, who, line);
  for (const int n : alike) {
    const amount charge = usual_charge(b, who, n, kind_of(b.at, n));
    composite_account right = at.account(n) == wrong ? a : at.account(n);
    right.job = a.job;
    at.put_account(right, n);
    if (b.came_by_itself && !goes_on_again) at.put_account(own_account(b, who, n), n);
    renew_charge(b, who, n, charge);
  }
  return 0;
}

// The work --------------------------------------------------------------------------------------------------

// With all that follows from it. What was typed stays.
static void change_category(const wg_block& b, const worker& who, mlDMA item, const std::string& typed,
                            int line) {
  const ticket_fields& at = b.at;
  const mlDMA before = at.category.link(line);
  const typed_cells his({at.description, at.work_code, at.cost_account, at.sales_account}, line);
  const bool is_own_rate =
      at.rate.number(line) == rate_for(b.rules, kind_of(at, line), own_rate(b, who, line));
  const bool follows = !at.rate.empty(line) && !is_typed(at.rate, line) && is_own_rate;
  if (before != item) {
    drop_charge(b, who, line);
    drop_category(b, line);
  }
  at.category.put_linked(typed, item, line);
  if (item)
    put_category(b, item, line);
  else
    at.work_code.put(typed, line);
  put_usual_description(b, who, line);
  const bool waits_for_hours = at.hours.empty(line) && line != current_line();  // its rate comes with them
  if (follows) put_rate(b, line, own_rate(b, who, line));
  if (!waits_for_hours) put_usual_rate(b, who, line);
  if (!waits_for_hours && at.rate.empty(line) && !who.salary)
    put_rate(b, line, own_rate(b, who, line));  // of a piece
  cost_line(b, who, line);
  his.put(line);
}

int category_field() {
  wg_block& b = ticket_screen();
  const field at = b.at.category;
  const int line = current_line();
  if (is_abandoned() || !may_change(b)) return 0;
  const bool listed = star_typed();
  if (!was_edited() && !listed) return 0;
  const mlDMA before = at.link(line);
  const std::string wanted = at.text(line);
  const worker who(b);
  const std::vector<int> alike =
      lines_that_follow(b, at, line, [at, before](int below) { return at.link(below) == before; });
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
  // Whoever has mistyped it, and empties it, wants his usual work again; who empties that does something
  // else.
  if (const mlDMA usual = category_for(b, who, line); at.empty(line) && before != usual) item = usual;
  const std::string typed = at.text(line);
  change_category(b, who, item, typed, line);
  if (before != item)
    for (const int below : alike) change_category(b, who, item, typed, below);
  put_totals(b);
  if (!item && !wanted.empty())
    refuse_field(at, line, ("There is no labor item " + with_backslashes(wanted) + ".").c_str());
  return 0;
}

// Lines that go, and what they come to ----------------------------------------------------------------------

// What was typed in a line that goes holds for the days below that have it from there: the first of them
// tells it now.
static void hand_on(field what, int line) {
  const int below = line + 1;
  if (!is_typed(what, line) || is_typed(what, below) || what.text(line) != what.text(below)) return;
  mark_typed(what, below);
  if (has_given_way(what, line)) set_aside(what, below);
}

// A copied day has its job, its rate and its work from the first one, like a day that is typed below. But
// whoever has usual work has none from there.
static void follow_original(const wg_block& b, int copy) {
  forget_typed(b.at.account, copy);
  forget_given_up(b.at.account, copy);
  if (!usual_category(worker(b))) forget_typed(b.at.category, copy);
  if (is_typed(b.at.rate, copy)) mark_rate_from_above(b.at, copy);
}

int line_deleted() {
  wg_block& b = ticket_screen();
  if (!document_edited(b)) return 0;
  const ticket_fields& at = b.at;
  int line = current_line();
  if (!is_in_lines(at.date)) return 0;
  for (const field what : {at.account, at.category}) hand_on(what, line);
  const worker who(b);
  drop_overtime(b, who, line);
  if (kind_of(at, line) & pay_kind::salary) line = hand_salary_on(b, who, line, at.rate.number(line));
  const amount lost = regular_hours(b, who, line);
  at.hours.put("", line);
  current_pws()->curline = refill(b, who, line, at.date.text(line), lost);
  return 0;
}

// Words that were typed there by mistake. Whoever empties the usual ones themselves wants none.
static void renew_emptied_description(const wg_block& b, int line) {
  const field at = b.at.description;
  if (!at.empty(line)) return;
  put_usual_description(b, worker(b), line);
  if (at.text(line) == current_pws()->before_text) at.put("", line);
}

static void renew_emptied_work_code(const wg_block& b, int line) {
  const field at = b.at.work_code;
  const record_ptr category = read_of(b.database, T_ITEM, b.at.category.link(line));
  if (!category || !at.empty(line)) return;
  const std::string usual = usual_work_code(category.get());
  if (usual != current_pws()->before_text) at.put(usual, line);
}

int did_it_change() {
  wg_block& b = ticket_screen();
  if (!b.screen || !cell_edited(b) || !is_in_lines(b.at.date)) return 0;
  const int line = current_line();
  if (std::exchange(b.came_by_itself, false)) {
    if (b.at.account.is_current())
      set_aside(b.at.account, line);  // the job of "+J100" was typed all the same
    else
      forget_typed({current_pws()->curprompt}, line);
  }
  if (current_pws()->reqevent == field_event::copy_line) b.copied_line = line;
  if (b.at.description.is_current() && was_edited()) renew_emptied_description(b, line);
  if (b.at.work_code.is_current() && was_edited()) renew_emptied_work_code(b, line);
  for (const field told : {b.at.description, b.at.work_code})
    if (told.is_current() && was_edited()) give_to_overtime(b.at, told, current_pws()->before_text, line);
  // Whoever types what the hours come to lets it follow them again.
  if (b.at.charge.is_current() && was_edited())
    b.at.charge_typed.put(b.at.charge.number(line) && has_other_charge(b, worker(b), line) ? "X" : "", line);
  // Whoever empties what a line costs or is billed wants the usual amount; a 0 gives it away.
  if (was_edited() && b.at.cost.is_current() && b.at.cost.empty(line)) renew_cost(b, worker(b), line);
  if (was_edited() && b.at.charge.is_current() && b.at.charge.empty(line))
    renew_charge_typed(b, worker(b), line);
  return 0;
}

int total_field() {
  wg_block& b = ticket_screen();
  if (!b.screen) return 0;
  const int copied = std::exchange(b.copied_line, 0);
  if (copied) {
    if (b.at.split_off.empty(copied + 1))
      b.at.split_off.put("?", copied + 1);  // it may make the day too long
    pay_copy_beside_salary(b, copied + 1);
    forget_typed(b.at.cost, copied + 1);  // that was for the hours of the first one
    follow_original(b, copied + 1);
  }
  put_totals(b);
  if (!copied || !has_other_charge(b, worker(b), copied)) return 0;
  redisplay();
  ask_for_price_of_copy({b.at.charge, {}}, copied + 1);
  return 0;
}

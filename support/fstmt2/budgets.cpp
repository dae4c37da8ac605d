// The screen BUDGETS: what is planned for an account, or for one of its profit centers, by period. Each has a
// schedule of its own, which bears the budget's name; the account tells which schedules it has.
#include <map>
#include <ranges>
#include "alerts/alerts.h"
#include "alerts/choices.h"
#include "bookkit/bookkit.h"
#include "fstmt2.h"
#include "get/get.h"
#include "global_record.h"
#include "record/record.h"
#include "rightskit/rightskit.h"
#include "rightskit/statements.h"
#include "screen/screen.h"
#include "screens.h"
#include "slotio/items.h"
#include "tables/gl.h"
#include "tables/schedule.h"

namespace {

// One line of a budget. Amounts stay text as typed, so the comparison is by character and an empty
// amount differs from "0".
struct period {
  std::uint16_t from = 0, to = 0;
  std::string less, planned;
  bool operator==(const period&) const = default;
};

std::vector<period> periods_on_screen() {
  std::vector<period> all;
  const int from = pmtlbl("FROM"), to = pmtlbl("TO"), less = pmtlbl("LESS"), planned = pmtlbl("AMOUNT");
  // Counting both fields keeps a line that has an amount but no first day, so that file_budget can
  // refuse it instead of losing it.
  const int count = std::max(occ_count(0, from), occ_count(0, planned));
  for (int n = 1; n <= count; ++n)
    all.push_back({day_in(0, from, n), day_in(0, to, n), text_in(0, less, n), text_in(0, planned, n)});
  return all;
}

void put_periods(record_handle r, const std::vector<period>& all, int from, int to, int less, int planned) {
  // All four fields are emptied first, or a shorter list would leave lines of the longer one
  // behind it.
  for (const int field : {from, to, less, planned}) occ_put_text(r, field, 0, "");
  int n = 0;
  for (const period& p : all) {
    put_day_in(r, from, ++n, p.from);
    put_day_in(r, to, n, p.to);
    occ_put_text2(r, less, n, p.less.c_str());
    occ_put_text2(r, planned, n, p.planned.c_str());
  }
}

// Twelve periods, each ending the day before the next begins. Each is counted from `first` and not
// from its neighbour, so a short month doesn't shift the later ones: from 31 January they begin on
// 31 January, the last of February, 31 March.
std::vector<period> months_from(std::uint16_t first) {
  std::vector<period> all;
  for (int n = 0; n < 12; ++n)
    all.push_back(
        {months_later(first, n), static_cast<std::uint16_t>(months_later(first, n + 1) - 1), "", ""});
  return all;
}

// A schedule, and the line by which its account names it.
struct budget {
  composite_account account{};
  std::string name;
  mlDMA schedule = 0;
  int line = 0;
};

// Finds the line by the schedule's name, in any letter case, and by the centre, as one account may
// have the same budget for several centres. Lines count from 1; 0 means none, and then `schedule`
// is left untouched.
int line_of(const record_buffer* account, const budget& b, mlDMA* schedule) {
  for (int n = 1, count = occ_count_values(account, gl::value::schedule); n <= count; ++n) {
    const mlDMA at = occ_value(account, gl::value::schedule, n);
    const record_ptr r(rcred(0, at));
    if (!r || text_compare_nocase(text_in(r.get(), schedule::text::name).c_str(), b.name.c_str())) continue;
    if (occ_value(account, gl::value::schedule_centre, n) != b.account.centres[0]) continue;
    if (schedule) *schedule = at;
    return n;
  }
  return 0;
}

// Looks a budget up by name and account. `line` and `schedule` both stay 0 when the account has no
// such budget, which is how the callers tell a new one from a filed one.
budget called(const std::string& name, const std::string& account) {
  budget b{.name = name};
  if (!account.empty()) defaccount(account.c_str(), &b.account);
  const record_ptr r(rcred(0, b.account.account));
  if (r) b.line = line_of(r.get(), b, &b.schedule);
  return b;
}

budget on_screen() { return called(text_in(0, pmtlbl("NAME")), text_in(0, pmtlbl("ACCOUNT"))); }

std::vector<period> stored(const budget& b) {
  using text = schedule::text;
  const record_ptr r(rcred(0, b.schedule));
  std::vector<period> all;
  for (int n = 1, count = occ_count(r.get(), text::first_day); n <= count; ++n)
    all.push_back({day_in(r.get(), text::first_day, n), day_in(r.get(), text::last_day, n),
                   text_in(r.get(), text::amount_before, n), text_in(r.get(), text::amount_after, n)});
  return all;
}

// A new budget begins with the months of the year. Its further accounts have the periods of the first.
std::vector<period> not_planned_yet(const std::string& name) {
  index_cursor by_name(0, schedule::table, schedule::index::name);
  std::vector<period> all;
  if (!name.empty()) all = stored({.schedule = by_name.is(name.c_str()).last()});
  // Only the days are carried over; the amounts belong to the other account.
  for (period& p : all) p.less = p.planned = "";
  return all.empty() ? months_from(first_of_year(today())) : all;
}

std::int64_t whole(const std::string& text) { return num_text_to_long(text.c_str()); }

// Works from the screen and not from the record, so unfiled amounts count: 1000 planned and 200
// less add 800.
void add_up() {
  std::int64_t sum = 0;
  for (const period& p : periods_on_screen()) sum += whole(p.planned) - whole(p.less);
  put_number_in(0, pmtlbl("TOTAL"), 1, sum);
}

// Whose periods the screen has, while the user may have typed another name or account already. It stays
// behind the text of "@", where nothing shows it.
namespace shown {
// Text 1 of "@" is the heading, so name and account come after it. The schedule is kept as a
// value, apart from the texts, and can have place 1.
constexpr int name = 2, account = 3, schedule = 1;
}

// Must run whenever the periods on the screen come to belong to another name or account, since
// is_changed, is_moved and shown_before all rely on what is noted here.
void note_whose(const budget& b) {
  const int head = pmtlbl("@");
  occ_put_text2(0, head, 1, b.schedule ? "Change:" : "Add:");
  occ_put_text2(0, head, shown::name, text_in(0, pmtlbl("NAME")).c_str());
  occ_put_text2(0, head, shown::account, text_in(0, pmtlbl("ACCOUNT")).c_str());
  occ_put_value(0, head, shown::schedule, b.schedule);
}

// Looks the noted budget up again, so its line and schedule are as the account has them now.
budget shown_before() {
  const int head = pmtlbl("@");
  return called(text_in(0, head, shown::name), text_in(0, head, shown::account));
}

// Its account was put right, or its name, and it isn't filed there yet.
bool is_moved(const budget& b) {
  const mlDMA schedule = occ_value(0, pmtlbl("@"), shown::schedule);
  return schedule && !b.schedule && b.account.account;
}

// The order matters: add_up reads the periods that were just put on the screen.
void show(const budget& b) {
  put_periods(0, b.schedule ? stored(b) : not_planned_yet(b.name), pmtlbl("FROM"), pmtlbl("TO"),
              pmtlbl("LESS"), pmtlbl("AMOUNT"));
  note_whose(b);
  add_up();
  current_pws()->lower(flag::changed);
}

bool is_planned(const period& p) { return !p.planned.empty() || !p.less.empty(); }

// Compares with the schedule noted in "@", not with the one that NAME and ACCOUNT now point to.
// Lines without amounts are left out on both sides, so months merely proposed for a new budget
// aren't a change.
bool is_changed() {
  const mlDMA schedule = occ_value(0, pmtlbl("@"), shown::schedule);
  std::vector<period> now = periods_on_screen(), before = stored({.schedule = schedule});
  std::erase_if(now, [](const period& p) { return !is_planned(p); });
  std::erase_if(before, [](const period& p) { return !is_planned(p); });
  return now != before;
}

// Shows why and sends the cursor to the field and line at fault. The 0 is there for the caller to
// return.
int refuse(const char* why, const char* label, int line = 1) {
  PWS* const task = current_pws();
  show_alert(alert::plain, why);
  task->curprompt = static_cast<std::uint16_t>(pmtlbl(label));
  task->curline = static_cast<std::int16_t>(line);
  task->raise(flag::jump);
  return 0;
}

// The account's own lines: from when to when, for which centre, which schedule.
void put_line(record_buffer* account, const budget& b, const std::vector<period>& all) {
  std::uint16_t from = all[0].from, to = all[0].to;
  for (const period& p : all) {
    from = std::min(from, p.from);
    to = std::max(to, p.to);
  }
  const int n = b.line ? b.line : occ_count_values(account, gl::value::schedule) + 1;
  put_day_in(account, gl::text::schedule_from, n, from);
  put_day_in(account, gl::text::schedule_to, n, to);
  occ_put_value(account, gl::value::schedule_centre, n, b.account.centres[0]);
  occ_put_value(account, gl::value::schedule, n, b.schedule);
}

// The five fields are parallel lists, so the same place goes from each. Otherwise later schedules
// would stand beside another's days or centre.
void remove_line(record_buffer* account, int n) {
  for (const int field : {gl::text::schedule_from, gl::text::schedule_to, gl::text::schedule_code})
    occ_delete(account, field, n);
  occ_delete_value(account, gl::value::schedule_centre, n);
  occ_delete_value(account, gl::value::schedule, n);
}

bool write(budget b, const std::vector<period>& all) {
  using text = schedule::text;
  return all_or_nothing(0, [&] {
    record_ptr account(rcredl(0, b.account.account));
    if (!account) return false;
    // Line and schedule are looked up again in the account just read, whatever the caller brought;
    // put_budget brings none. If one is found it is overwritten, so an account doesn't get two of
    // the same name and centre.
    b.schedule = 0;
    b.line = line_of(account.get(), b, &b.schedule);
    record_ptr r(b.schedule ? rcredl(0, b.schedule) : rcalc(0, dadfil(0, schedule::table)));
    if (!r) return false;
    occ_put_text2(r.get(), text::name, 1, b.name.c_str());
    put_periods(r.get(), all, text::first_day, text::last_day, text::amount_before, text::amount_after);
    // The schedule goes first because the account's line needs its address.
    b.schedule = rcwrtd(0, r);
    put_line(account.get(), b, all);
    return b.schedule && rcwrtd(0, account) != 0;
  });
}

bool remove(const budget& b) {
  return all_or_nothing(0, [&] {
    record_ptr account(rcredl(0, b.account.account)), r(rcredl(0, b.schedule));
    const int line = account ? line_of(account.get(), b, nullptr) : 0;
    if (!line || !r) return false;
    remove_line(account.get(), line);
    // The schedule is deleted only once the account that named it has been written without it.
    return rcwrtd(0, account) && rcdel(0, r);
  });
}

bool has_right(std::uint32_t right) { return user_has_right(area::ledger, right_to::statements, right); }

// Keeps the name and empties the account, so the same budget can be typed for one account after
// another. ACCOUNT is emptied before show, which notes what the screen has.
void begin_another() {
  occ_put_text2(0, pmtlbl("ACCOUNT"), 1, "");
  show({.name = text_in(0, pmtlbl("NAME"))});
  PWS* const task = current_pws();
  task->curprompt = static_cast<std::uint16_t>(pmtlbl("ACCOUNT"));
  task->curline = 1;
  task->raise(flag::jump);
}

}

bool put_budget(const std::string& name, const std::string& account, const std::vector<std::string>& planned,
                std::uint16_t first_day) {
  budget b{.name = name};
  defaccount(account.c_str(), &b.account);
  std::vector<period> all = months_from(first_day);
  // The last amount given serves for the remaining months: {100, 200} plans 100 for the first and
  // 200 for the other eleven. With no amounts the periods are filed empty.
  for (std::size_t n = 0; n < all.size() && !planned.empty(); ++n)
    all[n].planned = planned[std::min(n, planned.size() - 1)];
  return b.account.account && write(b, all);
}

int begin_budget() {
  if (!has_right(may::open)) return popscreen();
  show({});
  return 0;
}

// A new budget that was typed for a wrong account, or for none yet, goes along to one that has none.
static bool goes_along(const budget& b) {
  const int head = pmtlbl("@");
  if (!is_changed() || b.schedule || occ_value(0, head, shown::schedule)) return false;
  const std::string question =
      "This budget isn't filed. Is it for " + text_in(0, pmtlbl("ACCOUNT")) + ", " + b.name;
  return text_in(0, head, shown::account).empty() || ask_yes_no(message::caution, question.c_str()) == 1;
}

// A filed one may have been meant for this account, or this year.
static bool is_put_right(const budget& b) {
  if (!is_moved(b) || is_changed()) return false;
  const int head = pmtlbl("@");
  const std::string question = "Nothing is planned for " + text_in(0, pmtlbl("ACCOUNT")) + ", " + b.name +
                               " yet.\rMove there what was planned for " + text_in(0, head, shown::account) +
                               ", " + text_in(0, head, shown::name);
  return ask_yes_no(message::caution, question.c_str()) == 1;
}

// What was typed for the former account isn't lost when the user goes on to the next without filing it.
static bool leaves_former() {
  const int head = pmtlbl("@");
  if (!is_changed() || ask_yes_no(message::caution | message::loses_work, "Abandon your changes") == 1)
    return true;
  // Name and account go back to those whose periods are still on the screen, or these would be
  // filed under the wrong ones.
  occ_put_text2(0, pmtlbl("NAME"), 1, text_in(0, head, shown::name).c_str());
  occ_put_text2(0, pmtlbl("ACCOUNT"), 1, text_in(0, head, shown::account).c_str());
  return false;
}

// Name and account together tell which one it is.
int find_budget() {
  PWS* const task = current_pws();
  if (task->reqevent == field_event::esc) return 0;
  if (task->curprompt == pmtlbl("ACCOUNT") && (*task->edit_text || task->input.exit_key == '*'))
    getgl(look_up::empty_ok | look_up::no_box, nullptr);
  const budget b = on_screen();
  if (!b.account.account || b.name.empty()) return 0;
  // Typed periods that go along are noted under the new account. Those being moved keep their old
  // note, and otherwise the named budget replaces them unless the user wants to keep his changes.
  if (goes_along(b))
    note_whose(b);
  else if (!is_put_right(b) && leaves_former())
    show(b);
  return 0;
}

int add_up_budget() {
  add_up();
  return 0;
}

// Next year's months follow its first day, unless somebody has made other periods of them.
int first_day_typed() {
  const std::vector<period> now = periods_on_screen();
  if (current_pws()->curline != 1 || now.size() < 2 || !now[0].from) return 0;
  const auto days = [](const period& p) { return std::pair(p.from, p.to); };
  // The first line has just been overtyped, so the former months are worked out from the second:
  // if that begins on 1 February, they began on 1 January.
  const std::vector<period> before = months_from(months_later(now[1].from, -1));
  // Equal lengths are part of the test, so past it there are exactly twelve lines and moved[n]
  // below stays in bounds.
  if (!std::ranges::equal(now | std::views::drop(1), before | std::views::drop(1), {}, days, days)) return 0;
  std::vector<period> moved = months_from(now[0].from);
  for (std::size_t n = 0; n < now.size(); ++n) {
    moved[n].less = now[n].less;
    moved[n].planned = now[n].planned;
  }
  put_periods(0, moved, pmtlbl("FROM"), pmtlbl("TO"), pmtlbl("LESS"), pmtlbl("AMOUNT"));
  return 0;
}

int file_budget() {
  const budget b = on_screen();
  if (b.name.empty()) return refuse("Which budget is this for?", "NAME");
  if (!b.account.account) return refuse("Which account is this for?", "ACCOUNT");
  if (!has_right(b.schedule ? may::edit : may::file)) return 0;
  std::vector<period> all = periods_on_screen();
  // Lines without an amount may have any days, or none. A missing last day reads as 0 and so lies
  // before the first.
  for (std::size_t n = 0; n < all.size(); ++n)
    if (is_planned(all[n]) && (!all[n].from || all[n].to < all[n].from))
      return refuse("From when to when is this planned?", "FROM", static_cast<int>(n) + 1);
  if (std::none_of(all.begin(), all.end(), is_planned)) return refuse("Nothing is planned yet.", "AMOUNT");
  // This drops only lines without amounts, as planned ones have passed the check above. At least
  // one is left, which put_line needs.
  std::erase_if(all, [](const period& p) { return !p.from || p.to < p.from; });
  const budget former = is_moved(b) ? shown_before() : budget{};
  if (former.schedule && !has_right(may::remove)) return 0;
  // Both steps stand in one all_or_nothing, so that a move doesn't end with the former budget gone
  // and the new one not written.
  if (!all_or_nothing(0, [&] { return (!former.schedule || remove(former)) && write(b, all); })) return 0;
  begin_another();
  // Comes after begin_another, whose show puts its own heading in the same place.
  occ_put_text2(0, pmtlbl("@"), 1, "Filed. Add:");
  return 0;
}

int delete_budget() {
  const budget b = on_screen();
  if (!b.schedule || !has_right(may::remove) ||
      ask_yes_no(message::caution | message::loses_work, "Delete this budget") != 1)
    return 0;
  if (remove(b)) begin_another();
  return 0;
}

int leave_budget() {
  // A move that was agreed to but not filed would be lost as well, even with no amount changed.
  if ((!is_changed() && !is_moved(on_screen())) ||
      ask_yes_no(message::caution | message::loses_work, "Abandon your changes") == 1)
    return popscreen();
  return 0;
}

// Carries out a program's instructions, and sees to it that each run comes to an end.
#include <utility>
#include "alerts/alerts.h"
#include "alerts/boxes.h"
#include "dataset/dataset.h"
#include "global_record.h"
#include "keyin/key_queue.h"
#include "keyin/keyin.h"
#include "platform/threads.h"
#include "program.h"
#include "pws.h"
#include "report_area.h"
#include "runner/runner.h"

// Counts the return places of one execute(). A run nested in it has its own list and starts from
// none.
constexpr std::size_t deepest_call = 128;
constexpr int deepest_run = 12;  // sections, entries and other programs within one another
constexpr int jumps_between_looks = 1000;
constexpr std::uint32_t ms_between_looks = 20;  // statements may be slow, and many between two jumps
constexpr int steps_between_clocks = 8;
constexpr int looks_to_wind_up = 100;  // a cancelled program may still finish what it's at

// Faults and cancelling ------------------------------------------------------------------------------------

void fault(zex_program& p, const std::string& cause) {
  // A line is reported once in an outermost run, however often a loop comes by; begin_outermost
  // empties the list. After a stop nothing more is shown.
  if (p.halted || std::count(p.faulty_lines.begin(), p.faulty_lines.end(), p.line)) return;
  p.faulty_lines.push_back(p.line);
  const report_area* area = current_pws()->report_area;
  const std::string name = area && *area->program_name ? std::string(" ") + area->program_name : "";
  show_alert(alert::warning, ("Program" + name + ", line " + std::to_string(p.line) + ": " + cause).c_str());
}

// What it has printed so far isn't the report that was asked for.
static void stop(zex_program& p) {
  // Cancelled alone lets the instructions go on for a while; it is `halted` that ends execute().
  cancel(p);
  p.halted = true;
}

// Takes the line off the list first, so that the cause is shown even if the line had a fault
// before. The message must come before stop(), as fault() is silent once the program is halted.
void halt(zex_program& p, const std::string& cause) {
  std::erase(p.faulty_lines, p.line);
  fault(p, cause);
  stop(p);
}

// An abort reason that already stands in the report area is kept.
void cancel(zex_program& p) {
  p.cancelled = true;
  if (report_area* area = current_pws()->report_area; area && !area->abort)
    area->abort = report_abort::cancelled;
}

bool is_cancelled(const zex_program& p) {
  const report_area* area = current_pws()->report_area;
  return p.cancelled || (area && area->abort);
}

// Esc goes to a message while one stands. Once it only closes that; the second time the user wants out.
static bool escapes_messages(const zex_program& p) { return boxes_escaped() - p.escaped_before >= 2; }

// Called from execute() after many jumps, after a question, or when time has passed; both measures
// start again here. A closing task or system and a second escaped message stop the program at
// once, while Esc merely cancels it.
void look_for_cancel(zex_program& p) {
  PWS* const task = current_pws();
  const global_record& global = *get_global_record();
  p.jumps = 0;
  p.looked_at = clock_ms();
  if (task->has(flag::closed) || task->has(flag::system_closing) || global.shutdown_state == 3 ||
      global.stop_word)
    return stop(p);
  if (escapes_messages(p)) return stop(p);
  // ctrlc passes over all keys while a module types, but these two stop that as well.
  if (!p.cancelled && (task->pressed_keys & (pressed_key::esc | pressed_key::ctrl_break) || ctrlc())) {
    drop_first_key(task, key::esc);
    cancel(p);
  }
  // The look that notices the cancelling counts as the first, so the 101st is the one that stops.
  if (is_cancelled(p) && ++p.looks_since_cancel > looks_to_wind_up) stop(p);
}

// Instructions ---------------------------------------------------------------------------------------------

static bool within(const zex_value& v, const zex_program::loop_bounds& loop) {
  // The limit itself still belongs to the loop: from 10 to 1 by -3 runs with 10, 7, 4 and 1, and
  // -2 ends it. A step of 0 counts as upwards.
  const int order = compare(v, loop.limit);
  return loop.step.as_real() < 0 ? order >= 0 : order <= 0;
}

// The test is made before the variable takes the value, which its type might wrap round.
static bool count(zex_program& p, const instruction& i, zex_value v) {
  const bool goes_on = within(v, p.loops[i.loop]);
  assign(p, *i.target, std::move(v));
  return goes_on;
}

// Start, limit and step are worked out once, in this order; what the body changes later doesn't
// move them. They must be stored before count(), which reads the limit from there.
static bool begin_loop(zex_program& p, const instruction& i) {
  const zex_value first = value_of(p, i.value).as_number();
  p.loops[i.loop] = {value_of(p, i.limit).as_number(), i.step ? value_of(p, i.step).as_number() : 1};
  return count(p, i, first);
}

// Lines count from 1. Any answer but `step` takes the watcher off, and `stop` ends the program
// too.
static void watch(zex_program& p, int line) {
  const zex_watch wish = p.watcher(line, p.lines[line - 1].c_str());
  if (wish != zex_watch::step) p.watcher = nullptr;
  if (wish == zex_watch::stop) stop(p);
}

static int execute(zex_program& p, int at, bool is_main) {
  std::vector<int> callers;
  const PWS* task = current_pws();
  int asked = task->questions_asked;
  const auto jump = [&](int to) {
    at = to;
    // exchange hands back the old count, so this is true if a question was asked since the last
    // jump. The user may have spent that time wanting out.
    const bool has_waited = std::exchange(asked, task->questions_asked) != task->questions_asked;
    if (++p.jumps >= jumps_between_looks || has_waited) look_for_cancel(p);
  };
  while (!p.halted && !p.ended && at < static_cast<int>(p.code.size())) {
    const instruction& i = p.code[at++];
    if (p.watcher && i.line != p.line) watch(p, i.line);
    p.line = i.line;
    // A limit of 5 lets five instructions run and stops at the sixth. begin_outermost doesn't
    // renew it, so it holds over several runs.
    if (--p.steps_left < 0) stop(p);
    if (p.steps_left % steps_between_clocks == 0 && clock_ms() - p.looked_at >= ms_between_looks)
      look_for_cancel(p);
    if (p.halted) break;
    switch (i.what) {
      case op::evaluate: value_of(p, i.value); break;
      case op::assign: assign(p, *i.target, value_of(p, i.value)); break;
      case op::jump: jump(i.to); break;
      case op::jump_unless:
        if (!is_true(value_of(p, i.value))) jump(i.to);
        break;
      case op::for_first:
        if (!begin_loop(p, i)) jump(i.to);
        break;
      case op::for_next:
        if (count(p, i, sum(value_of(p, i.target), p.loops[i.loop].step))) jump(i.to);
        break;
      case op::call:
        // halt() only sets flags: the two lines below still run, and the loop's condition then
        // ends it.
        if (callers.size() == deepest_call) halt(p, "calls lie too deep within one another");
        callers.push_back(at);
        jump(i.to);
        break;
      case op::go_back:
        // With no call open this ends the run itself, which is how a section or an entry gets back
        // to whoever ran it.
        if (callers.empty()) return zex_result::returned;
        jump(callers.back());
        callers.pop_back();
        break;
      case op::end: p.ended = true; break;
      case op::launch:
        // Outside the main part a launch is passed over. Otherwise the place behind it is kept,
        // and the next zex_run_main goes on there.
        if (!is_main || p.main_goes_on != INT32_MAX) break;
        p.main_goes_on = at;
        return zex_result::waits_for_screen;
    }
  }
  return p.halted ? zex_result::stopped : p.ended ? zex_result::ended : zex_result::returned;
}

// Runs -----------------------------------------------------------------------------------------------------

// Others may have changed records since the last run.
static void begin_outermost(zex_program& p) {
  p.cancelled = p.halted = p.ended = false;
  p.looks_since_cancel = p.screens_left_open = p.line = 0;
  p.looked_at = clock_ms();
  reset_ctrlc();
  p.escaped_before = boxes_escaped();
  p.faulty_lines.clear();
  p.linked.clear();
  p.settings.reset();
  p.own_database = p.database = current_database();
}

static int run(zex_program& p, int at, bool is_main = false) {
  // Counts the runs of all programs on this thread, whereas p.runs counts those of one and tells
  // which is its outermost.
  static thread_local int runs_on_thread = 0;
  if (!p.runs) begin_outermost(p);
  // A section run from a print statement moves p.line; put back afterwards, later faults name the
  // caller's line again.
  const int line = p.line;
  if (runs_on_thread >= deepest_run) halt(p, "programs lie too deep within one another");
  ++p.runs;
  ++runs_on_thread;
  int result = zex_result::stopped;
  if (!run_guarded([&] { result = execute(p, at, is_main); })) stop(p);
  --p.runs;
  --runs_on_thread;
  p.line = line;
  // A program may have switched through _DATABASE_ID. Nested runs leave that alone, the outermost
  // one switches back.
  if (!p.runs && p.database != p.own_database) change_database(p, p.own_database);
  return result;
}

// INT32_MAX lies behind any code: once the main part has run through, another call returns without
// executing anything.
int zex_run_main(zex_program* p) { return run(*p, std::exchange(p->main_goes_on, INT32_MAX), true); }

int zex_run_entry(zex_program* p, int entry) {
  if (p->entry_table < 0 || entry < 0 || entry >= static_cast<int>(p->code.size()) - p->entry_table)
    return zex_result::returned;
  const auto table = p->code.begin() + p->entry_table;
  // Entry 3 needs jumps in slots 0 to 3. Otherwise the table is shorter than that, and the run
  // would begin amid other instructions.
  if (!std::all_of(table, table + entry + 1, [](const instruction& i) { return i.what == op::jump; }))
    return zex_result::returned;
  return run(*p, p->entry_table + entry);
}

// The old value is put back rather than false, since a section may run within another.
// begin_report refuses to work while it is set.
void zex_run_section(zex_program* p, int section) {
  const bool before = std::exchange(p->in_section, true);
  if (section >= first_section) run(*p, section - first_section);
  p->in_section = before;
}

void zex_limit_steps(zex_program* p, std::int64_t steps) { p->steps_left = steps; }
void zex_trace(zex_program* p, zex_watch (*watcher)(int, const char*)) { p->watcher = watcher; }
const char* zex_screen_name(const zex_program* p) { return p->screen_name.c_str(); }

void zex_free(zex_program* p) {
  if (!p) return;
  p->own_database = p->database = current_database();
  close_other_databases(*p);
  delete p;
}

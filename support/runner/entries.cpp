// Running a program: its screen begins and ends, its entries are called, its report is set up and ended.
#include <utility>
#include "alerts/alerts.h"
#include "exports.h"
#include "keyin/keyin.h"
#include "platform/heaps.h"
#include "printers/printers.h"
#include "prompt_entry.h"
#include "rptout/rptout.h"
#include "running.h"
#include "screen/interpreter.h"
#include "screen/screen.h"
#include "scriptcomp/launch_screen.h"
#include "slotio/items.h"
#include "textops/textops.h"

namespace entry_number = program_entry_number;

// The report area ------------------------------------------------------------------------------------------

report_area* make_report_area() {
  PWS* const task = current_pws();
  if (task->report_area) return task->report_area;
  void* room = heap_alloc(task->private_heap, sizeof(report_area));
  if (!room) throw std::bad_alloc();
  return task->report_area = new (room) report_area{};
}

static running_program* program_here() {
  const report_area* area = current_pws()->report_area;
  return area ? area->program : nullptr;
}

void attach(program_ptr p) {
  report_area* const area = make_report_area();
  text_copy_max(area->program_name, p->name.c_str(), sizeof area->program_name - 1);
  p->owner = current_pws();
  area->program = p.release();
}

static void end_program(report_area* area) {
  forget_report();
  delete std::exchange(area->program, nullptr);
}

void end_task_program() {
  const PWS* task = current_pws();
  if (task->report_area && !(task->screen_mode & opened::same_report)) end_program(task->report_area);
}

// Reports --------------------------------------------------------------------------------------------------

static int run_entry(running_program& p, int entry) {
  if (p.entry) return p.entry(entry);
  if (zex_run_entry(p.compiled.get(), entry) == zex_result::ended && !p.screen.empty()) popscreen();
  return 0;
}

void run_section() {
  const running_program* p = program_here();
  const int section = p ? current_pws()->report_area->arg_next : 0;
  if (section < first_section) return;
  if (p->compiled) zex_run_section(p->compiled.get(), section);
  if (p->section) p->section(section);
}

// What the user chooses holds for one report; what a caller has set up, until he sets up another.
// A printer that is named stands behind F3 alone.
static bool keeps_destination(const report_area& area, char asked) {
  return area.destination_named && asked != 'S' && (asked == 'D' || area.to_file);
}

static bool set_up(report_area& area, const char* destination) {
  const bool callers = keeps_destination(area, *destination);
  rpt_setup(callers ? "-" : destination);
  area.destination_named = callers;
  if (area.abort) return false;
  ini_report();
  return area.program->has_destination = true;
}

bool need_destination(const char* destination) {
  report_area& area = *make_report_area();
  if (!area.program || area.program->has_destination || area.abort) return !area.abort;
  return set_up(area, destination);
}

// A program that has returned in the middle of its report gets it ended, and the paper turned back for the
// next one: on an invoice's screen all print on the same printer.
static void end_report(report_area& area) {
  if (area.run && !area.report_done) {
    if (!area.total_lines && area.page_blank) area.state.final_section = 0;
    rm_rprint(print_kind::report_end);
  }
  rm_rprint(print_kind::job_end);
  end_print();
  reset_landscape();
}

// After other entries than that for printing, which may print or be cancelled all the same.
static void settle(running_program& p) {
  report_area& area = *make_report_area();
  if (p.printing) return;
  if (std::exchange(p.has_destination, false)) {
    end_report(area);
    area.destination_named = false;
  }
  area.abort = report_abort::none;
}

static void run_through(running_program& p) {
  if (!p.at_once || need_destination("S")) zex_run_main(p.compiled.get());
  settle(p);
}

// For a program a date that doesn't exist is none: "from 13/45/2026" would print everything.
static bool has_impossible_date() {
  PWS* const task = current_pws();
  for (int n = 1; n <= task->maxprompt; ++n) {
    const prompt_entry* entry = task->entry(n);
    if (!entry || !(entry->flags & prompt_flag::date)) continue;
    const std::string date = text_in(0, n);
    if (date.empty() || date_text_to_day(date.c_str())) continue;
    task->curprompt = static_cast<std::uint16_t>(n);
    task->curline = 1;
    task->raise(flag::jump);
    show_message(message::plain, "?Date error", 0, 0, "", "");
    return true;
  }
  return false;
}

static int print(running_program& p, const char* destination) {
  if (p.printing) return 0;
  if (p.is_guest) {
    run_through(p);
    return popscreen();
  }
  if (!p.screen.empty() && (ck_required() || has_impossible_date())) return 0;
  report_area& area = *make_report_area();
  const bool callers = keeps_destination(area, *destination);
  int result = 0;
  p.printing = true;
  reset_ctrlc();
  if (set_up(area, destination)) {
    if (is_printer_selected() && !p.screen.empty()) show_cancel_button(area);
    // Whoever has designed a report has seen a page that is as wide as its columns.
    const bool shrinks = is_printer_selected() && p.screen == "RG_REPORT";
    if (shrinks) set_fit_to_page(1);
    result = run_entry(p, entry_number::print);
    end_report(area);
    if (shrinks) set_fit_to_page(0);
    if (area.cancel_button) kill_print();
  }
  p.printing = p.has_destination = false;
  if (!area.abort) area.report_status = report_ended;  // also when there was nothing to print
  area.abort = report_abort::none;
  if (!callers) area.destination_named = false;  // the preview may have sent pages somewhere
  current_pws()->raise(flag::print_done);
  wake(&current_pws()->font_shape_flags);
  return result;
}

// For another destination, which report output has set up.
static int print_again(running_program& p) {
  report_area& area = *make_report_area();
  const bool had_destination = std::exchange(p.has_destination, true),
             printed = std::exchange(p.printing, true);
  const int result = run_entry(p, entry_number::print);
  end_report(area);
  p.has_destination = had_destination;
  p.printing = printed;
  settle(p);
  return result;
}

void run_without_screen(program_ptr started) {
  struct own_report {
    PWS* task = current_pws();
    std::unique_ptr<report_area> area = std::make_unique<report_area>();
    report_area* before = std::exchange(task->report_area, area.get());
    ~own_report() {
      end_program(area.get());
      task->report_area = before;
    }
  } report;
  running_program& p = *started;
  attach(std::move(started));
  if (p.entry) {
    print(p, p.at_once ? "S" : "D");
    return;
  }
  run_through(p);
}

// The launch screen ----------------------------------------------------------------------------------------

static int start_screen() {
  PWS* const task = current_pws();
  bool faulty = false;
  program_ptr found = take_offered_program();
  // What the program tells at its start would stand on the main window, behind that of its opener.
  if (const PWS* opener = task->parent_pws; opener && opener->task_window) open_task_window(task);
  if (!found) found = find_program(task->screen_name, &faulty);
  if (!found) return faulty ? popscreen() : 0;
  running_program& p = *found;
  attach(std::move(found));
  if (p.is_guest) {
    put_launch_title(p.name.c_str());
    put_auto_spec_key(nullptr, key::f2);
    return 0;
  }
  if (p.compiled) {
    p.main_waits = zex_run_main(p.compiled.get()) == zex_result::waits_for_screen;
    if (!p.main_waits) return popscreen();
  }
  const int result = run_entry(p, entry_number::screen_starts);
  settle(p);
  if (p.at_once) put_auto_spec_key(nullptr, key::f2);
  return result;
}

static int end_screen(running_program& p) {
  if (p.owner != current_pws()) return 0;
  if (p.entry) return p.entry(entry_number::screen_ends);
  if (std::exchange(p.main_waits, false)) zex_run_main(p.compiled.get());
  return 0;
}

static const char* destination_of_key(int key) { return key == key::f3 ? "D" : key == key::f7 ? "F" : "S"; }

static int run_named(const std::string& name) {
  running_program* const p = program_here();
  PWS* const task = current_pws();
  if (p && !text_compare_nocase(task->report_area->program_name, name.c_str())) return print_again(*p);
  task->popup_word = 1;
  return start_program();
}

int basic() {
  const PWS* task = current_pws();
  const std::string argument = task->request_text;
  const bool again = task->report_area && task->report_area->rerun;  // a name may be "1099"
  if (argument.find_first_not_of("0123456789") != std::string::npos || (again && !argument.empty()))
    return run_named(argument);
  const int entry = argument.empty() ? task->call_argument : num_text_to_short(argument.c_str());
  running_program* const p = program_here();
  if (!p) return entry == entry_number::screen_starts && is_valid(task->screen_record) ? start_screen() : 0;
  if (entry == entry_number::screen_ends) return end_screen(*p);
  if (entry == entry_number::print) return print(*p, destination_of_key(task->last_key));
  const int result = run_entry(*p, entry);
  settle(*p);
  return result;
}

int print_to_named() {
  const char destination[] = {*current_pws()->request_text, 0};
  running_program* const p = program_here();
  return p && *destination && std::strchr("SDF", *destination) ? print(*p, destination) : 0;
}

void show_progress(int number, const char* text) {
  PWS* const task = current_pws();
  if (!task->work_record || number > task->maxprompt || !task->entry(number)) return;
  occ_put_text(0, number, 0, text);
  if (task->output_dc) prompt(prompt_op::normal | prompt_op::data, number);
}

static constexpr module_export exports[] = {
    {1, "basic", basic},
    {2, "print", print_to_named},
};
static constexpr module_table table{"runner", exports, std::size(exports)};

extern "C" const module_table* runner_exports() { return &table; }

// The printing task's side of the preview: it opens the screen, tells it of new pages, and waits for the
// user.
#include <utility>
#include "corekit/corekit.h"
#include "global_record.h"
#include "key_codes.h"
#include "keyin/keyin.h"
#include "preview.h"
#include "printers/printers.h"
#include "run.h"
#include "runner/running.h"
#include "screen/screen.h"
#include "station/station.h"
#include "textops/textops.h"

static global_record& global = *get_global_record();

namespace {

// A report waits here for the screen that its task has opened, and then for that to be shown.
std::mutex offers_lock;
// Both maps are guarded by offers_lock. The key in offered is the report's task, the key in
// taken_by is the preview's own task.
std::map<const PWS*, std::shared_ptr<preview_link>> offered, taken_by;

// Finding and removing are one step under the lock, so a link is handed out once. Whoever comes
// second gets null, and the callers read that as taken or withdrawn.
std::shared_ptr<preview_link> take_from(std::map<const PWS*, std::shared_ptr<preview_link>>& all,
                                        const PWS* task) {
  const std::lock_guard hold(offers_lock);
  auto found = all.extract(task);
  return found ? found.mapped() : nullptr;
}

// Takes link.lock itself, so a caller has to let go of that lock first. Without a viewer nothing
// is signalled.
void nudge(preview_link& link) {
  const std::lock_guard hold(link.lock);
  if (!link.viewer) return;
  link.viewer->refresh_pending = true;
  signal_event(link.viewer->key_event);
}

std::shared_ptr<preview_link> link_for(report_area& area) {
  const PWS* task = area.run->task;
  auto link = std::make_shared<preview_link>();
  link->pages = area.run->pages;
  link->source = &area;
  link->caption = *task->caption ? task->caption : task->first_caption;
  link->zoom = area.state.zoom;
  link->may_rerun = area.program && (area.program->entry || !area.program->screen.empty());
  take_paper(*link);
  return link;
}

// The program runs once more from its start, inside the statement that has ended it; afterwards all is as
// that statement left it.
bool rerun(report_area& area) {
  // What the second run will overwrite is copied first and put back at the end, so that
  // wait_for_preview can go on with the same run and the same counts.
  const print_state state = area.state;
  const std::string program = area.program_name;
  const bool named = area.destination_named;
  const std::int32_t pages = area.spooled_pages, lines = area.total_lines;
  // With area.run empty, the second run can't reach the preview through it. The old run's pages
  // are lent through area.rerun meanwhile.
  report_run* const run = std::exchange(area.run, nullptr);
  area.rerun = run->pages.get();
  current_pws()->pressed_keys = 0;  // while the preview was open
  call_export("rptout", "rpt_setup_pf", "X");
  if (!area.abort) {
    ini_report();
    call_export("runner", "basic", program.c_str());
  }
  // Read before the clearing and setting up that follow, so that it tells how the second run
  // ended.
  const bool done = area.report_status == report_ended;
  forget_report();
  // The state is set on both sides of rpt_setup: it starts from the saved values, and whatever it
  // changes in them is undone.
  area.state = state;
  rpt_setup("S");
  area.rerun = nullptr;
  area.run = run;
  area.state = state;
  area.report_done = true;
  area.destination_named = named;
  area.spooled_pages = pages;
  area.total_lines = lines;
  return done;
}

// Its window comes to the front meanwhile.
void run_screen_key(PWS* task, int code) {
  if (!task->screen_record) return;
  post_window_command(task, window_command::activate);
  // The key and the event are lent to scr_exec and put back afterwards, so that the statement
  // still waiting here finds its own.
  const std::uint16_t key = std::exchange(task->input.exit_key, code),
                      event = std::exchange(task->curevent, field_event::special_key);
  task->last_key = static_cast<std::uint16_t>(code);
  scr_exec(field_event::special_key);
  task->input.exit_key = key;
  task->curevent = event;
}

}

// Without a paper width or length the link keeps the values it has, margins included.
void take_paper(preview_link& link) {
  const printers_block& printer = task_printer_block();
  if (!printer.paper_width || !printer.paper_length) return;
  link.paper_width = printer.paper_width;
  link.paper_length = printer.paper_length;
  link.left_margin = current_pws()->print_margins[print_margin::left];
  link.top_margin = current_pws()->print_margins[print_margin::top];
}

void open_preview(report_area& area) {
  constexpr int patience_ms = 10000;
  PWS* const task = area.run->task;
  if (!global.main_window || task->has(flag::driven)) return;
  const std::shared_ptr<preview_link> link = link_for(area);
  {
    const std::lock_guard hold(offers_lock);
    // The offer has to stand before the screen opens, because take_report looks it up under its
    // parent task and closes the screen when it finds none.
    offered[task] = link;
  }
  const PWS* child_before = task->child_pws;
  // The handover record and the requested event are set aside while the preview opens, and are
  // restored as soon as screen() returns.
  const std::uint64_t record = task->handover.exchange(0);
  const std::uint16_t event = task->reqevent;
  const flag_scope own_area(task, flag::share_report, false);
  screen(opened::by_name, 1, 0, "PREVIEW");
  task->handover = record;
  task->reqevent = event;
  const auto is_taken = [&] {
    const std::lock_guard hold(offers_lock);
    return !offered.contains(task);
  };
  // An unchanged child means that no screen came up, and then there is nothing to wait for.
  if (task->child_pws != child_before) wait_until(&offered, is_taken, patience_ms);
  // An offer that is still in the map after the wait was not taken. It is withdrawn, run->preview
  // stays unset, and tell_preview returns at once.
  if (!take_from(offered, task)) area.run->preview = link;
  tell_preview(area);
}

void take_report() {
  PWS* const task = current_pws();
  const std::shared_ptr<preview_link> link = take_from(offered, task->parent_pws);
  // Comes after the removal from the map, since the task waiting in open_preview checks just that
  // when it wakes.
  wake(&offered);
  if (!link) {
    popscreen();
    return;
  }
  text_copy_max(task->caption, (link->caption + (link->caption.empty() ? "Preview" : " - Preview")).c_str(),
                sizeof task->caption - 1);
  // Both locks are taken in one step, which can't deadlock with a thread that takes them in
  // another order.
  const std::scoped_lock hold(offers_lock, link->lock);
  link->viewer = task;
  taken_by[task] = link;
}

std::shared_ptr<preview_link> shown_report() { return take_from(taken_by, current_pws()); }

// A report that is still running stops with its preview.
void leave_report(preview_link& link) {
  {
    const std::lock_guard hold(link.lock);
    link.viewer = nullptr;
    // The exchange succeeds only while abort is zero, so an earlier reason such as failed or
    // cancelled is kept. A whole report, or one that drop_preview has detached, is left alone.
    if (std::uint8_t none = 0; link.source && !link.whole)
      link.source->abort.compare_exchange_strong(none, report_abort::left);
  }
  link.closed = true;
  wake(&link.closed);
}

void tell_preview(report_area& area) {
  preview_link* const link = area.run ? area.run->preview.get() : nullptr;
  if (!link) return;
  const std::vector<std::string> titles(area.title_texts, area.title_texts + area.locked_rows);
  {
    const std::lock_guard hold(link->lock);
    if (std::exchange(link->told_pages, link->pages->pages) == link->told_pages && titles == link->titles)
      return;
    link->titles = titles;
  }
  // Stands outside the block above because nudge takes link->lock too.
  nudge(*link);
}

void wait_for_preview(report_area& area) {
  PWS* const task = area.run->task;
  const std::shared_ptr<preview_link> link = area.run->preview;
  if (!link || area.abort) return;
  tell_preview(area);
  // From here on leave_report no longer aborts the report, for its pages are complete.
  link->whole = true;
  wake(&link->whole);
  nudge(*link);

  const dc_yield rest(task->dc_lock);
  const auto must_end = [&] {
    return link->closed || task->quit_requested || task->has(flag::end_screen) ||
           task->pressed_keys & pressed_key::f9 || global.shutdown_state == 3;
  };
  // An F9 pressed while the report was still running must not end the preview at once.
  task->pressed_keys = 0;
  for (;;) {
    task->waiting_for_child = 1;  // whoever comes to this window is led to the preview's
    wait_until({&link->closed, &link->asked_key, &task->key_event, &global.shutdown_state},
               [&] { return must_end() || link->asked_key; });
    task->waiting_for_child = 0;
    // Closing is tested before the asked key, so a key that arrives together with it is not
    // carried out.
    if (must_end()) break;
    if (link->asked_key == key::f10)
      link->rerun_done = rerun(area);
    else
      run_screen_key(task, link->asked_key);
    // Cleared after the work is done and before the nudge, so the preview finds rerun_done set and
    // the request answered when it wakes.
    link->asked_key = 0;
    nudge(*link);
    const std::lock_guard hold(link->lock);
    if (!link->viewer) continue;
    task->child_pws = link->viewer;
    post_window_command(link->viewer, window_command::activate);
  }
  // This makes end_print take the way of kill_print instead of finishing the document. As the
  // reason is neither failed nor cancelled, no termination is announced.
  area.abort = report_abort::left;
}

void drop_preview(report_run& run) {
  const std::shared_ptr<preview_link> link = std::move(run.preview);
  if (!link) return;
  {
    const std::lock_guard hold(link->lock);
    // After this leave_report can't touch the report area, which may go away while the preview
    // still holds the link.
    link->source = nullptr;
  }
  link->withdrawn = true;
  wake(&link->withdrawn);
  nudge(*link);
}

void lock_title(const char* text, int row) {
  report_area* const area = current_pws()->report_area;
  // Rows count from 1. If one row is locked and row 3 is set, rows 2 and 3 are emptied,
  // locked_rows becomes 3, and the text goes to index 2. Setting a lower row later doesn't reduce
  // the count.
  if (!area || row < 1 || row > report_area::most_titles) return;
  for (; area->locked_rows < row; ++area->locked_rows) *area->title_texts[area->locked_rows] = 0;
  text_copy_max(area->title_texts[row - 1], text, report_area::title_room - 1);
}

void show_locked_title(int) {
  if (report_area* area = current_pws()->report_area) tell_preview(*area);
}

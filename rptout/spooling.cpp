// The task's side of spooling: it hands full pages to the spool thread or the preview, shows how far they
// are, lets the user cancel, and sees the report delivered.
#include <utility>
#include "alerts/alerts.h"
#include "batchrun/batchrun.h"
#include "button_entry.h"
#include "global_record.h"
#include "keyin/key_queue.h"
#include "keyin/keyin.h"
#include "outputs.h"
#include "printers/printers.h"
#include "run.h"
#include "screen/mouse.h"
#include "textops/textops.h"

namespace {

constexpr std::uint32_t look_every_ms = 100;

bool shows_status(const report_area& area) { return !(area.state.state_flags & report_flag::no_status); }

// Cancelling and progress -----------------------------------------------------------------------------------

// Other keys stay for the screen.
bool cancel_button_used(PWS* task, int handle) {
  const button_entry* b = get_button_xyz(handle);
  if (!b || task->script_mode) return false;
  const lock_scope hold(task->key_lock);
  std::vector<queued_key> typed;
  bool used = false;
  for (queued_key k; take_key(task, &k);) {
    const int x = k.x - b->box.x, y = k.y - b->box.y;
    const bool on_button = x >= 0 && x < b->box.width && y >= 0 && y < b->box.depth;
    if (k.code == 'C' || k.code == 'c' || (k.code == key::mouse_up && on_button))
      used = true;
    else if (k.code < key::mouse_down || k.code > key::wheel_down)
      typed.push_back(k);
  }
  for (const queued_key& k : typed) put_key(task, k);
  return used;
}

bool user_cancels(const report_area& area) {
  PWS* const task = area.run->task;
  if (task->has(flag::closed) || task->quit_requested || get_global_record()->shutdown_state == 3)
    return true;
  return ctrlc() || (area.cancel_button && cancel_button_used(task, area.cancel_button));
}

void show_progress(report_area& area) {
  const report_run& run = *area.run;
  area.page_no = run.job ? std::min(run.job->done + 1, area.spooled_pages) : area.spooled_pages;
  if (run.shows_status) return run.shows_status("Page " + std::to_string(area.page_no));
  if (!shows_status(area) || !area.spooled_pages) return;
  const char* state = !area.report_done ? " Spooling" : area.page_no == area.spooled_pages ? "  DONE" : "";
  show_status(("Page " + std::to_string(area.page_no) + state).c_str());
  show_count(std::to_string(area.spooled_pages).c_str());
}

// False when the report has been given up meanwhile.
bool wait_for_job(report_area& area, const std::function<bool()>& ready) {
  output_job& job = *area.run->job;
  const dc_yield rest(area.run->task->dc_lock);
  while (!wait_until(
      {&job.done, &job.ended}, [&] { return job.ended || ready(); }, look_every_ms))
    if (!keeps_going(area)) return false;
  return keeps_going(area);
}

// The spool thread ------------------------------------------------------------------------------------------

void spool_thread(void* argument) {
  const std::unique_ptr<std::shared_ptr<output_job>> held(
      static_cast<std::shared_ptr<output_job>*>(argument));
  output_job& job = **held;
  trace_scope trace(204);
  if (!run_guarded([&] { run_output(job); })) job.failure = "Printer Error";
  job.ended = true;
  wake(&job.ended);
  // The letters of a document belong to the thread that has drawn them, and are needed when it ends.
  if (job.kind == output_kind::paper) wait_until(&job.released, [&] { return job.released.load(); });
}

output_kind kind_of(const report_area& area) {
  if (!area.to_file) return output_kind::paper;
  if (area.to_csv) return output_kind::csv;
  return area.to_spreadsheet ? output_kind::workbook
         : area.to_word      ? output_kind::web_page
                             : output_kind::text;
}

void start_job(report_area& area) {
  report_run& run = *area.run;
  const auto job = std::make_shared<output_job>();
  job->kind = kind_of(area);
  job->pages = run.pages;
  job->from_preview = area.reprint_mode;
  if (job->kind == output_kind::paper) {
    job->task = run.task;
    job->area = &area;
    job->painter = std::make_unique<easel>();
  } else if (!open_output(*job, area.out_file)) {
    return fail_report(area, job->failure);
  }
  auto* const held = new std::shared_ptr(job);
  if (!start_thread("spool", spool_thread, held)) {
    delete held;
    return fail_report(area, "Insufficient memory");
  }
  run.job = job;
  area.spool_running = true;
}

// The thread of a printer works in the task's area, and is waited for. One that packs a large workbook may go
// on alone, and clears up behind itself.
void stop_job(report_area& area) {
  constexpr int alone_after_ms = 300;
  output_job* const job = area.run->job.get();
  if (!job) return;
  job->stop = true;
  wake(&job->stop);
  const bool ended = wait_until(
      &job->ended, [&] { return job->ended.load(); }, job->painter ? forever : alone_after_ms);
  job->painter.reset();
  if (ended) disk_close(std::exchange(job->out, no_file));
  if (!job->draft.empty()) disk_remove(job->draft.c_str());
  area.spool_running = false;
}

void open_document(report_area& area) {
  if (area.to_pdf && (!area.pdf_named || area.run->documents)) name_pdf(area);
  ++area.run->documents;
  setup_printer(0);
}

// Pages -----------------------------------------------------------------------------------------------------

void take_device(page_look& look, const report_area& area) {
  const PWS* task = area.run->task;
  const printers_block& printer = task_printer_block();
  look.print_flags = (task->print_flags & ~print_flag::grid) | (look.print_flags & print_flag::grid);
  get_cpi_lpi(&look.chars_per_inch, &look.lines_per_inch);
  look.width_step = printer.width_step;
  look.weight_step = printer.weight_step;
  look.copies = task->copies;
  look.fit_to_page = (look.fit_to_page || area.fit_to_page) && !look.keeps_places;
  look.landscape |= printer.landscape_requested || (area.to_screen && prints_across());
}

void tidy(std::string& line, std::uint16_t flags) {
  line.resize(without_trailing_blanks(line).size());
  if (flags & report_flag::caret_is_blank) std::ranges::replace(line, '^', ' ');
}

// A line may end the page, or the whole report.
report_page filled_page(report_area& area) {
  report_run& run = *area.run;
  report_page page{.lines = std::move(run.lines)};
  page_look& look = page.look;
  look = {.flags = area.report_flags = area.state.state_flags,
          .page_lines = area.page_lines,
          .line_width = area.line_width,
          .heading_lines = static_cast<std::uint16_t>(run.heading_lines),
          .text_only = area.text_only,
          .keeps_places = run.on_form};
  get_report_font(look.font_face, &look.font_size);
  if (!text_compare_nocase(look.font_face, "COURIER NEW")) look.print_flags = print_flag::grid;
  for (std::size_t n = 0; n < page.lines.size(); ++n) {
    std::string_view line = page.lines[n];
    if (line.starts_with("{{x0}}")) line.remove_prefix(6);
    look.ends_report = std::cmp_equal(n, run.end_line) && line.starts_with(report_end_mark);
    if (line.starts_with("\1\1\1\1")) look.page_lines = static_cast<std::uint16_t>(n);
    if (look.ends_report || line.starts_with("\1\1\1\1"))
      page.lines.resize(n);
    else
      tidy(page.lines[n], look.flags);
  }
  while (!look.ends_report && !page.lines.empty() && page.lines.back().empty()) page.lines.pop_back();
  return page;
}

void deliver(report_area& area) {
  report_run& run = *area.run;
  // An empty report becomes an empty file: yesterday's would pass for it.
  if (!run.job && !area.abort && area.to_file) start_job(area);
  if (!run.job || area.abort) return;
  output_job& job = *run.job;
  if (area.rerun && !carry_corrections(*area.rerun, *run.pages))
    return fail_report(area, "?Can't read the report's spool file");
  job.whole = true;
  wake(&job.whole);
  if (!wait_for_job(area, [] { return false; })) return;
  show_progress(area);
  if (job.kind == output_kind::paper)
    finish_document();
  else if (!deliver_output(job))
    fail_report(area, job.failure);
}

}

// A report's beginning and end ------------------------------------------------------------------------------

void fail_report(report_area& area, const std::string& message) {
  if (std::uint8_t none = 0; !area.abort.compare_exchange_strong(none, report_abort::failed)) return;
  if (area.printer_no && !area.to_file) show_status("Printer Error");
  show_alert(alert::in_log | 4, message.c_str());
}

// A report that is done within one look never sees the keys: what was typed ahead is for the screen.
bool keeps_going(report_area& area) {
  report_run& run = *area.run;
  if (run.job && run.job->ended && !run.job->failure.empty()) fail_report(area, run.job->failure);
  if (!area.abort && clock_ms() - run.looked >= look_every_ms) {
    run.looked = clock_ms();
    if (user_cancels(area))
      area.abort = report_abort::cancelled;
    else
      show_progress(area);
    tell_preview(area);
  }
  if (area.abort) area.report_status = 0;
  if (area.abort && run.job) {
    run.job->stop = true;
    wake(&run.job->stop);
  }
  return !area.abort;
}

std::uint16_t day_of_report() {
  const report_area* const area = current_pws()->report_area;
  return area && (area->run || area->rerun) ? area->begun_on : 0;
}

report_run& begin_report(report_area& area) {
  PWS* const task = current_pws();
  if (std::exchange(area.report_done, false)) area.state.report_end = false;
  const bool nowhere = area.to_screen ? area.state.state_flags & report_flag::not_on_screen
                                      : !area.to_file && !is_printer_selected();
  if (nowhere && !area.abort) {
    rpt_setup("D");
    area.destination_named = false;
  }
  settle_page(area);
  area.zoom_percent = area.to_screen && area.state.zoom ? area.state.zoom : 78;
  rpt_setup_metrics(area);
  if (area.out_kind == 'Y') area.out_kind = 'X';
  area.report_started = true;
  area.long_line_warned = area.page_ready = area.page_heading_done = area.page_footer_done = false;
  area.page_no = area.spooled_pages = area.total_lines = 0;
  if (!area.rerun) area.begun_on = get_global_record()->today;
  area.run = new report_run{.task = task, .pages = std::make_shared<spool>(), .looked = clock_ms()};
  return *area.run;
}

void send_page(report_area& area, report_page&& page) {
  report_run& run = *area.run;
  if (!keeps_going(area)) return;
  const bool first = !area.spooled_pages, on_paper = !area.to_screen && !area.to_file;
  if (on_paper && !is_printer_selected()) return fail_report(area, "No printer selected");
  if (first && !run.pages->create()) return fail_report(area, "?Can't create the report's spool file");
  if (on_paper && !area.doc_started) open_document(area);
  if (first && !area.to_screen && !area.abort) start_job(area);
  if (area.abort) return;
  take_device(page.look, area);
  if (!run.pages->add(page)) return fail_report(area, "?Disk full spooling report printer file");
  ++area.spooled_pages;
  area.total_lines += page.look.page_lines;
  if (first) show_progress(area);
  if (first && area.to_screen) open_preview(area);
}

void spool_page(report_area& area) {
  trace_scope trace(203);
  report_run& run = *area.run;
  const bool rejected = run.task->take(flag::discard_page), filled = area.page_ready && !area.page_blank;
  if (filled && !rejected && !run.stopped && !area.abort) {
    report_page page = filled_page(area);
    if (page.look.ends_report) run.stopped = area.state.report_end = true;
    send_page(area, std::move(page));
  }
  run.on_form = false;
  area.state.report_page += filled || rejected;
  area.state.line = 0;
  area.page_ready = area.page_heading_done = area.page_footer_done = false;
}

void once_on_paper(const std::function<void()>& what) {
  const report_area* area = current_pws()->report_area;
  if (!area || !area->run || area->to_file || area->to_email) return;
  area->run->on_form = true;
  area->run->pages->note_for_paper(area->spooled_pages, what);
}

void tell_on_paper(const report_area& area) {
  for (int page = 0; area.run && page < area.spooled_pages; ++page) area.run->pages->went_to_paper(page);
}

void wait_for_spool() {
  report_area* const area = current_pws()->report_area;
  if (!area || !area->run || !area->run->job || area->to_file) return;
  const report_run& run = *area->run;
  if (!wait_for_job(*area, [&] { return run.job->done == run.pages->pages; })) stop_job(*area);
}

void end_report(report_area& area) {
  area.report_done = area.last_page_begun = true;
  area.state.report_page = 1;
  if (area.to_screen) {
    show_progress(area);
    wait_for_preview(area);
  } else {
    deliver(area);
  }
  const bool any_page = area.spooled_pages, delivered = !area.abort && area.run->job;
  const bool terminated = area.abort == report_abort::failed || area.abort == report_abort::cancelled;
  area.report_status = area.abort ? 0 : report_ended;
  forget_report();
  kill_print();
  if (terminated) reset_ctrlc();
  if (shows_status(area) && (any_page || terminated) && !area.keep_status) {
    show_status(terminated ? "Report Terminated" : delivered ? "Report Done" : "");
    show_count("");
  }
  if (delivered && any_page && (area.to_file || area.to_pdf)) hand_over_file(area);
  if (area.to_file || area.to_pdf || (area.to_screen && area.abort == report_abort::cancelled))
    back_to_default_printer(area);
}

void forget_report() {
  report_area* const area = current_pws()->report_area;
  if (!area || !area->run || area->run->task != current_pws()) return;
  stop_job(*area);
  drop_preview(*area->run);
  if (area->doc_started) {  // half a report would pass for a whole one
    const std::uint8_t why = area->abort.exchange(report_abort::cancelled);
    kill_print();
    area->abort = why;
  }
  if (output_job* job = area->run->job.get()) {
    job->released = true;
    wake(&job->released);
  }
  release_name(*area);
  delete std::exchange(area->run, nullptr);
  area->report_started = area->page_ready = false;
}

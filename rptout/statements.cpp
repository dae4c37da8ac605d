// The way of a report through its pages: when one is full, and when heading, footer and last section run.
#include <utility>
#include "run.h"
#include "runner/runner.h"

// A spreadsheet has no pages: its heading stands once, and it has no footer.
static bool is_spreadsheet(const report_area& area) { return area.out_kind == 'X' || area.out_kind == 'Y'; }

// The line at which the body of a page is full. A body_end of 0 means that the body takes the
// whole page, and one beyond page_lines is cut to it: with 66 page lines, 60 gives 60, but 0 and
// 70 give 66.
static int body_of(const report_area& area) {
  const int body = area.state.body_end;
  return is_spreadsheet(area) || !body ? area.page_lines : std::min<int>(body, area.page_lines);
}

// Sections --------------------------------------------------------------------------------------------------

static void run_part(report_area& area, std::int32_t section, bool report_run::*running) {
  // Number 0 stands for a section that the report doesn't have.
  if (!section) return;
  area.run->*running = true;
  // The section starts at column 0 with its own status. What the interrupted statement had is put
  // back afterwards, so that it goes on where it was.
  const std::int32_t next = std::exchange(area.arg_next, section);
  const std::uint16_t status = std::exchange(area.report_status, section_runs);
  const std::int16_t column = std::exchange(area.state.column, 0);
  run_section();
  area.arg_next = next;
  area.state.column = column;
  // After an abort the status stays as the section left it.
  if (!area.abort) area.report_status = status;
  // The run may be gone once a section has run, so callers too must look at area.run again.
  if (area.run) area.run->*running = false;
}

void pt_header(section_kind kind) {
  trace_scope trace(202);
  report_area* const area = current_pws()->report_area;
  if (!area || !area->run) return;
  print_state& state = area->state;
  const std::uint16_t line = state.line;
  switch (kind) {
    case section_kind::heading:
      if (area->run->in_heading || area->out_kind == 'Y') return;
      // From here on 'Y' tells that the heading has been printed, and the test above turns later
      // ones away.
      if (area->out_kind == 'X') area->out_kind = 'Y';
      state.line = 0;
      run_part(*area, state.heading_section, &report_run::in_heading);
      if (area->run) area->run->heading_lines = state.line;
      state.line += line;
      break;
    case section_kind::footer:
      if (!state.footer_section || is_spreadsheet(*area)) return;
      state.line = static_cast<std::uint16_t>(body_of(*area));
      run_part(*area, state.footer_section, &report_run::in_footer);
      break;
    case section_kind::last: run_part(*area, state.final_section, &report_run::in_last); break;
  }
}

// Pages -----------------------------------------------------------------------------------------------------

static void begin_page(report_area& area) {
  if (std::exchange(area.page_ready, true)) return;
  area.page_blank = true;
  area.run->lines.clear();
  area.run->heading_lines = 0;
  area.run->end_line = -1;
  area.run->follows = {};
}

static void heading_if_due(report_area& area) {
  begin_page(area);
  // The flag is set before the section runs, since the heading's own statements come back here
  // through rm_rprint.
  if (!std::exchange(area.page_heading_done, true)) pt_header(section_kind::heading);
}

static void footer_if_due(report_area& area) {
  if (area.page_heading_done && !std::exchange(area.page_footer_done, true)) pt_header(section_kind::footer);
}

// What a section ends is only its page.
static void end_page(report_area& area) {
  begin_page(area);
  // Settled before footer and last section run. A page end inside a section must not end the
  // report.
  const bool last = area.state.report_end && !area.run->in_section();
  if (!area.abort && !area.run->stopped) {
    footer_if_due(area);
    if (last) pt_header(section_kind::last);
  }
  if (area.run) spool_page(area);
  if (area.run && last) end_report(area);
}

// The last section may use the margin below the body; what it prints beyond that needs another page.
static bool is_full(const report_area& area) {
  const report_run& run = *area.run;
  if (run.in_heading || run.in_footer) return false;
  return area.state.line >= (run.in_last ? area.page_lines : body_of(area));
}

// Statements ------------------------------------------------------------------------------------------------

void rm_rprint(const print_statement& statement) {
  trace_scope trace(201);
  report_area* const area = current_pws()->report_area;
  if (!area || area->abort) return;
  // Copied first, so that sections run before the text is laid can't change it through a shared
  // buffer.
  std::string text = statement.text ? statement.text : "";
  if (!area->run) begin_report(*area);
  if (!keeps_going(*area) || area->run->stopped) return;

  // A statement that names its line isn't measured by the line reached, so it still goes onto a
  // full page.
  const bool names_line =
      statement.place == print_place::line_and_column || statement.place == print_place::centred_on_line;
  begin_page(*area);
  if (!names_line && is_full(*area)) {
    footer_if_due(*area);
    if (area->run) spool_page(*area);
  }
  if (area->run && !area->abort) heading_if_due(*area);
  if (area->run && !area->abort) lay_statement(*area, statement, std::move(text));
}

void rm_rprint(print_kind kind) {
  trace_scope trace(201);
  report_area* const area = current_pws()->report_area;
  if (!area) return;
  print_state& state = area->state;
  const bool ends_page = kind == print_kind::page_end || kind == print_kind::next_page;
  if (!ends_page && kind != print_kind::report_end && kind != print_kind::job_end) {
    // Other kinds only reset the page, without spooling it: the next statement begins a new one,
    // with its heading.
    state.line = state.column = 0;
    area->page_heading_done = area->page_footer_done = area->page_ready = false;
    return;
  }
  // The end of a report begins one that hasn't printed yet, so that its last section still runs;
  // the end of the job doesn't.
  if (!area->run && (area->report_done || kind == print_kind::job_end)) return;
  if (!ends_page) state.report_end = true;
  if (!area->run) begin_report(*area);
  // Once its heading is out, a spreadsheet ignores page ends until page_lines lines have gathered,
  // or the report ends.
  if (area->out_kind == 'Y' && !state.report_end && state.line < area->page_lines) return;
  end_page(*area);
  // The next page gets its heading at once; after page_end it waits for a statement.
  if (kind == print_kind::next_page && area->run && !area->abort) heading_if_due(*area);
}

void clearline() {
  const report_area* area = current_pws()->report_area;
  if (!area || !area->run || !area->page_ready) return;
  std::vector<std::string>& lines = area->run->lines;
  if (area->state.line > 0 && area->state.line < lines.size()) lines[area->state.line].clear();
}

void RejectPage(int reject) {
  PWS* const task = current_pws();
  task->set(flag::discard_page, reject);
}

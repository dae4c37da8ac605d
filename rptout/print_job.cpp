/*
 * Carries a report through its print job: it opens the document and the page when they are first
 * needed, measures the paper, and in the end hands the document over or aborts it. The calls find
 * their report through current_pws(), and the doc_started and page_started flags tell how far the
 * job has come; they change under print_lock. setup_printer opens and measures, then end_print
 * waits for the spooler and goes to finish_document or, if an abort reason is set, to kill_print.
 * ini_report clears the counters and flags for a new run. The rest answers questions about pitch,
 * pixels, hotspots and clipping.
 */
#include "print_job.h"
#include <utility>
#include "alerts/alerts.h"
#include "batchrun/batchrun.h"
#include "platform/printers.h"
#include "printers/printers.h"
#include "pws.h"
#include "rptout.h"
#include "run.h"
#include "screen/screen.h"
#include "screen/workspace.h"
#include "station/station.h"

// Documents and pages --------------------------------------------------------------------------------------

namespace {

constexpr int usual_screen_dots = 96;

device_size screen_size(PWS* task) {
  // When the output goes to the printer, the window stands in for the screen. Without a usable
  // context 96 dots are assumed, which keeps measure_page from dividing by zero.
  if (!task->output_dc) refresh_task_dc(task);
  const device_context* dc = task->output_dc == task->printer_dc ? task->window_dc : task->output_dc;
  const device_size size = dc ? size_of(dc) : device_size{};
  return size.per_inch_x ? size : device_size{0, 0, usual_screen_dots, usual_screen_dots};
}

void measure_page(PWS* task, report_area& area) {
  const printers_block& block = task_printer_block();
  const device_size page = size_of(task->printer_dc);
  const int top = task->print_margins[print_margin::top], left = task->print_margins[print_margin::left];
  std::uint16_t characters, lines;
  get_cpi_lpi(&characters, &lines);
  // Printer pixels for a hundred screen pixels: 600 dots against 96 give 625.
  area.line_height_x100 = page.per_inch_y * 100 / screen_size(task).per_inch_y;
  // A page of 6600 pixels at 600 per inch is 1100 hundredths. Less a top margin of 50, at 6 lines
  // per inch, it holds 1050 * 6 / 100 = 63 lines. A margin larger than the page gives 0.
  area.printable_lines =
      static_cast<std::uint16_t>(std::max(page.depth * 100 / page.per_inch_y - top, 0) * lines / 100);
  // The printer block's own offset is taken off the margin. A margin of 50 with an offset of 17
  // leaves 33, which is 198 pixels at 600 per inch.
  area.top_offset = page.per_inch_y * (top - block.offset_top) / 100;
  area.left_offset = page.per_inch_x * (left - block.offset_left) / 100;
}

// These give what the user has to be told, "" when all is well. A context that fails gets one new try.
std::string open_document(PWS* task, report_area& area) {
  const std::string device = task_printer_block().device_name;
  const char* title = *area.pdf_file ? area.pdf_file : "QUORVALD VARNEX REPORT";
  if (device.empty()) return "No printer selected";
  if (!start_document(task->printer_dc, title)) {
    if (!reopen_printer()) return "Printer name is invalid for " + device;
    if (!start_document(task->printer_dc, title)) return "StartDoc() failed";
  }
  area.doc_started = true;
  return "";
}

std::string open_page(PWS* task, report_area& area) {
  // Safe to repeat within a page: with the document and the page already started, just the
  // transparent text background is set again.
  if (!area.doc_started || !task->printer_dc)
    if (std::string failure = open_document(task, area); !failure.empty()) return failure;
  if (!area.page_started && !start_page(task->printer_dc)) {
    abort_document(task->printer_dc);  // what was printed so far would pass for the whole report
    area.doc_started = false;
    return "Printer Error, printer=" + std::string(task_printer_block().device_name) +
           ",error=" + std::to_string(print_error().number);
  }
  area.page_started = true;
  style_of(task->printer_dc).opaque = false;
  return "";
}

void fail(report_area& area, const std::string& what) {
  // Fetched first, before the messages below can lead to calls that replace the last error.
  const std::string why = print_error().text;
  // With this reason set, end_print goes to kill_print, which aborts a document that is still
  // open.
  area.abort = report_abort::failed;
  show_status(what == "No printer selected" ? what.c_str() : "Printer Error");
  show_alert(alert::in_log | 4, (why.empty() ? what : what + "\r" + why).c_str());
}

}

void setup_printer(int mode) {
  trace_scope trace(218);
  PWS* const task = current_pws();
  report_area* const area = task->report_area;
  if (!area || !area->printer_no) return;
  std::string failure;
  {
    const lock_scope hold(area->print_lock);
    // Mode 0 opens the page; other modes only measure.
    if (!mode) failure = open_page(task, *area);
    if (task->printer_dc) measure_page(task, *area);
  }
  // The alert is shown after print_lock has been released, so that nobody has to wait for the lock
  // while it is up.
  if (!failure.empty()) fail(*area, failure);
}

bool finish_document() {
  PWS* const task = current_pws();
  report_area* const area = task->report_area;
  if (!area || !task->printer_dc) return true;
  bool is_handed_over;
  {
    const lock_scope hold(area->print_lock);
    // The exchange lets one caller close the document. A later one finds nothing open and reports
    // success.
    if (!area->doc_started.exchange(false)) return true;
    if (area->page_started.exchange(false)) end_page(task->printer_dc);
    // The order is fixed: the page ends first, then the PDF gets its name, and then the document
    // ends. A PDF doesn't need the print service, so that isn't asked for one.
    name_pdf_file(task->printer_dc, area->pdf_file);
    is_handed_over = (area->to_pdf || reach_print_service()) && end_document(task->printer_dc);
    if (!is_handed_over) abort_document(task->printer_dc);
  }
  if (is_handed_over)
    tell_on_paper(*area);
  else
    fail(*area, "Print job can't finish - EndDoc() failed");
  return is_handed_over;
}

void end_print() {
  trace_scope trace(213);
  PWS* const task = current_pws();
  report_area* const area = task->report_area;
  if (!area || task->has(flag::being_destroyed)) return;
  const in_use busy(task);
  // A call in the middle of a report changes nothing. The job is closed once the report has ended,
  // was aborted or has no spooler running.
  if (area->spool_running && !area->state.report_end && !area->abort) return;  // more is to come
  // The spooler may still be writing to the document, so it has to finish before the document is
  // ended or aborted.
  wait_for_spool();
  if (area->abort)
    kill_print();
  else
    finish_document();
  task->raise(flag::print_done);
  wake(&task->font_shape_flags);
}

void kill_print() {
  PWS* const task = current_pws();
  report_area* const area = task->report_area;
  if (!area) return;
  // A report that was left from its preview has another reason, so it passes over this block
  // without a message. The cancel button below is removed whatever the reason.
  if (area->printer_no && (area->abort == report_abort::failed || area->abort == report_abort::cancelled)) {
    {
      const lock_scope hold(area->print_lock);
      if (area->doc_started.exchange(false)) abort_document(task->printer_dc);
      area->page_started = area->page_ready = false;
    }
    show_status("Report Terminated");
  }
  if (!area->cancel_button) return;
  // The number is cleared as it is read, so a second call finds no button to remove.
  kill_button(std::exchange(area->cancel_button, 0));
  task->lower(flag::cancel_button);
}

void ini_report() {
  trace_scope trace(219);
  PWS* const task = current_pws();
  report_area* const area = task->report_area;
  if (!area) return;
  forget_report();
  // Clears any earlier abort reason. rerun in the preview therefore looks at abort before it calls
  // this.
  area->abort = report_abort::none;
  area->last_page_begun = true;
  area->total_lines = area->locked_rows = 0;
  area->page_footer_done = area->page_heading_done = area->report_done = area->keep_status = false;
  area->to_summary = false;
  area->state.report_end = false;
  area->state.column = area->state.line = 0;
  area->state.report_page = 1;
  std::fill(std::begin(task->cur_font), std::end(task->cur_font), nullptr);
}

// Measures and options -------------------------------------------------------------------------------------

void get_cpi_lpi(std::uint16_t* chars_per_inch, std::uint16_t* lines_per_inch) {
  using namespace print_flag;
  // A flag wins over the task's own setting, and among several flags the first in the chain
  // counts. Without either it is 6 lines and 10 characters, so neither result is zero.
  const PWS* task = current_pws();
  const std::uint32_t flags = task->print_flags;
  *lines_per_inch = flags & lines_8        ? 8
                    : flags & lines_10     ? 10
                    : task->lines_per_inch ? task->lines_per_inch
                                           : 6;
  *chars_per_inch = flags & chars_12       ? 12
                    : flags & chars_15     ? 15
                    : flags & chars_17     ? 17
                    : task->chars_per_inch ? task->chars_per_inch
                                           : 10;
}

int get_pix_per_unit(int kind) {
  enum { character, inch, characters_to_inch = 3 };
  trace_scope trace(214);
  PWS* const task = current_pws();
  report_area* const area = task->report_area;
  const bool printer =
      area && area->printer_no && task->printer_measure_dc;  // the spool thread has the other
  int dots = (printer ? size_of(task->printer_measure_dc) : screen_size(task)).per_inch_x;
  // Stays 10 when there is no report, so the division for a character's width has a divisor.
  std::uint16_t characters = 10, lines;
  if (area) {
    // The zoom applies to the screen alone; sizes for the printer are left as they are.
    if (!printer && area->zoom_percent) dots = dots * area->zoom_percent / 100;
    area->dots_per_inch = static_cast<std::uint16_t>(dots);
    get_cpi_lpi(&characters, &lines);
    if (kind == character || kind == characters_to_inch) area->chars_per_inch = characters;
  }
  switch (kind) {
    case character: return dots / characters;
    case inch: return dots;
    case characters_to_inch: return characters;
    // Any other kind means millimetres: 600 dots per inch give 600 * 10 / 254 = 23.
    default: return dots * 10 / 254;
  }
}

void set_fit_to_page(int on) {
  trace_scope trace(220);
  PWS* const task = current_pws();
  task->print_flags = (task->print_flags & ~print_flag::fit_to_page) | (on ? print_flag::fit_to_page : 0);
  if (report_area* area = task->report_area) area->fit_requested = area->fit_to_page = on;
}

// For lines of a report ------------------------------------------------------------------------------------

void get_hotspot(char* out, mlDMA address, const char* kind) {
  trace_scope trace(215);
  // For kind "item" and address 7 this writes {{dd=item,7}}. The kind is cut at 40 characters, and
  // out must have hotspot_room bytes.
  std::snprintf(out, hotspot_room, "{{dd=%.40s,%lu}}", kind, address);
}

void get_hotspot_ex(char* out, mlDMA address, const char* kind, int a, int b, int c) {
  trace_scope trace(216);
  // The three numbers are cut to 16 bits, so -1 is written as 65535.
  std::snprintf(out, hotspot_room, "{{ddx=%.40s,%lu,%d,%d,%d}}", kind, address, a & 0xFFFF, b & 0xFFFF,
                c & 0xFFFF);
}

const char* get_current_printer_name() {
  const report_area* area = current_pws()->report_area;
  return area ? area->printer_label : "";
}

region* set_clip_rgn_report() {
  trace_scope trace(217);
  PWS* const task = current_pws();
  // The region is made once and then reused, so a later change of the box isn't noticed while
  // report_clip is set.
  if (task->report_clip) return task->report_clip;
  prompt_descriptor label{}, box{};
  peekscreenarrays(&label, &box);
  return task->report_clip = create_region({box.x + box.frame_left, box.y + box.frame_top,
                                            box.width - box.frame_left - box.frame_right,
                                            box.depth - box.frame_top - box.frame_bottom});
}

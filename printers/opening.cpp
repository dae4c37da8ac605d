// Makes a printer the task's own: its values, the size of its page, and the context that is painted on.
#include <utility>
#include "alerts/alerts.h"
#include "choice.h"
#include "platform/printers.h"
#include "pws.h"
#include "record/record.h"
#include "report_area.h"
#include "rptout/print_job.h"
#include "rptout/rptout.h"
#include "slotio/slotio.h"
#include "tables/defaults.h"
#include "textops/textops.h"

namespace {

// The margin is in hundredths of an inch, so 25 is a quarter of an inch.
constexpr int usual_margin = 25, usual_points = 12, page_printer_dots = 300;

// The size is deduced from the array, so a plain pointer won't compile here. Longer text is cut,
// with room left for the final zero.
template <std::size_t size>
void put(char (&to)[size], const std::string& text) {
  text_copy_max(to, text.c_str(), size - 1);
}

// Holds a number at the limits of 16 bits instead of letting it wrap: -5 gives 0, and 70000 gives
// 65535, not 4464.
std::uint16_t word(int n) { return static_cast<std::uint16_t>(std::clamp(n, 0, 0xFFFF)); }

int default_font_points() {
  const record_ptr settings(printer_database() ? rcone(0, defaults::record) : nullptr);
  const int points = num_text_to_short(
      occ_text(settings.get(), defaults::text::settings, defaults::settings::report_face_size));
  return points > 0 ? points : usual_points;
}

void load_values(PWS* task, printers_block& block, printer_row row) {
  // The usual margins come in only when the definition tells neither paper nor margins. As soon as
  // one of the six is set, a margin of 0 is meant, and take_edges replaces it later with the
  // printer's own edge.
  if (!(row.paper_length | row.paper_width | row.top | row.left | row.right | row.bottom))
    row.top = row.left = row.right = row.bottom = usual_margin;
  block.open_key = row.key;
  put(block.system_name, row.system_name);
  put(block.device_name, row.system_name);
  put(block.description, row.description);
  put(block.station_id, row.station);
  put(block.paper_bin, row.paper_bin);
  put(block.font_name, row.font_face);
  // Paper that a report asked for holds for its further pages, but must not pass to the next
  // report.
  if (!block.same_report) block.custom_length = block.custom_width = 0;
  // With 1400 asked for and 1100 in the definition the page is 1400 long; with nothing asked for
  // it is 1100; with neither, the default of paper counts.
  block.paper_length = word(block.custom_length ? block.custom_length
                            : row.paper_length  ? row.paper_length
                                                : paper{}.length);
  block.paper_width = word(block.custom_width ? block.custom_width
                           : row.paper_width  ? row.paper_width
                                              : paper{}.width);
  block.font_points = word(row.font_size);
  block.font_quality = word(row.font_quality);
  block.width_step = word(row.font_width);
  block.weight_step = word(row.font_weight);
  // The spacing bits of the definition are dropped and derived anew by spacing_flags.
  block.printer_flags = (row.flags & ~print_flag::spacing) | spacing_flags(row);
  block.in_landscape = row.flags & print_flag::landscape || block.landscape_requested;

  // The task's own grid bit survives only where the definition names no font.
  task->print_flags =
      block.printer_flags | (row.font_face.empty() ? task->print_flags & print_flag::grid : 0);
  task->chars_per_inch = block.pitch = word(row.pitch);
  task->lines_per_inch = block.lines_per_inch = word(row.lines_per_inch);
  task->print_margins[print_margin::top] = word(row.top);
  task->print_margins[print_margin::left] = word(row.left);
  task->print_margins[print_margin::right] = word(row.right);
  task->print_margins[print_margin::bottom] = word(row.bottom);
  // A printer makes the copies itself; in a file the pages have to be repeated.
  const bool by_device = block.open_dc && row.system_name != pdf_printer;
  // Three copies on a real printer give device_copies 3 and a task count of 1; in a PDF file, or
  // without an open context, it is 1 and 3. One of the two is 1 in either case, or the copies
  // would multiply. A further page of the same report keeps both counts.
  if (!block.same_report) block.device_copies = word(by_device ? row.copies : 1);
  if (!block.same_report) task->copies = block.copies = word(by_device ? 1 : row.copies);
  std::fill(std::begin(task->cur_font), std::end(task->cur_font), nullptr);
}

void measure_page(const PWS* task, printers_block& block) {
  const std::uint16_t* margins = task->print_margins;
  // The paper is kept upright in the block, so length and width change places here for landscape.
  const int length = block.in_landscape ? block.paper_width : block.paper_length;
  const int width = block.in_landscape ? block.paper_length : block.paper_width;
  constexpr int least = 100;  // margins that leave no room still leave a line
  // Hundredths of an inch times lines per inch give hundredths of lines: a length of 1100 with
  // margins of 25 and 25 at 6 lines leaves 1050 * 6 = 6300, which is 63 lines.
  block.page_length_x100 = std::max(
      least, (length - margins[print_margin::top] - margins[print_margin::bottom]) * block.lines_per_inch);
  block.line_width_x100 =
      std::max(least, (width - margins[print_margin::left] - margins[print_margin::right]) * block.pitch);
}

// "Tray 2[[3]]": the number was for printers that have no names for their trays.
std::string tray_of(const char* bin) {
  const std::string name = bin;
  return trimmed(name.substr(0, name.find("[[")));
}

// Paper goes out upright with landscape told apart, unlike in measure_page. Before a first choice
// device_copies may be 0, hence the lower limit of 1.
printer_settings settings_of(const printers_block& block) {
  return {.paper_width = block.paper_width,
          .paper_length = block.paper_length,
          .landscape = block.in_landscape,
          .copies = std::max<int>(block.device_copies, 1),
          .quality = block.font_quality,
          .tray = tray_of(block.paper_bin)};
}

// A margin of 0 means as far as the printer reaches. Others hold as they are: printed forms are lined up by
// them.
void take_edges(PWS* task, printers_block& block) {
  const paper page = page_of(task->printer_dc);
  block.offset_top = word(page.top);
  block.offset_left = word(page.left);
  block.page_printer = size_of(task->printer_dc).per_inch_x >= page_printer_dots;
  // The order has to be that of print_margin, since one index serves both arrays.
  const int edges[] = {page.top, page.left, page.right, page.bottom};
  for (std::size_t n = 0; n < std::size(edges); ++n)
    if (!task->print_margins[n]) task->print_margins[n] = word(edges[n]);
}

void tell_failure(const std::string& name) {
  show_alert(alert::error,
             ("Printer " + name + " failed to open in OpenPrinter()[1]\r" + print_error().text).c_str());
}

void tell_report(const PWS* task, printers_block& block, bool with_size) {
  put(block.settings.device_name, block.device_name);
  if (!task->report_area) return;
  // A further page of the same report keeps the font that the report has by now.
  if (!block.same_report)
    set_report_font(block.font_name, block.font_points ? block.font_points : block.font_points_default,
                    block.device_name);
  if (*block.font_name) put(block.settings.font_face, block.font_name);
  block.settings.font_size = block.font_points;
  if (!with_size) return;
  set_pagesize(block.page_length_x100, block.line_width_x100);
  block.settings.page_length_x100 = block.page_length_x100;
  block.settings.line_width_x100 = block.line_width_x100;
}

// A PDF file is one document, whatever sizes its pages have.
bool goes_on_in_file(const PWS* task, const printers_block& block) {
  // The answer depends on when it is asked. In open_printer it is first asked before load_values
  // and so concerns the former printer; reopen_printer asks again with the new name, and a move
  // from PDF to a real printer closes the file's context there.
  return block.same_report && !std::strcmp(block.device_name, pdf_printer) && task->printer_dc &&
         task->report_area && task->report_area->doc_started;
}

}

bool take_own_page(printer_row& row, std::vector<std::string>* trays) {
  printer_facts facts{
      .usual = {.top = usual_margin, .left = usual_margin, .bottom = usual_margin, .right = usual_margin}};
  // PDF needs no print service, so neither it nor the printer is asked, and the usual values set
  // above stand.
  const bool known = row.system_name == pdf_printer ||
                     (reach_print_service() && ask_printer(row.system_name.c_str(), facts));
  if (trays) *trays = facts.trays;
  // A definition with values of its own keeps them, but the caller has its trays by now and still
  // learns whether the printer answered.
  if (row.values_set) return known;
  const paper& own = facts.usual;
  row.top = own.top;
  row.left = own.left;
  row.right = own.right;
  row.bottom = own.bottom;
  row.paper_length = own.length;
  row.paper_width = own.width;
  return known;
}

void end_printed_pages() {
  PWS* const task = current_pws();
  report_area* const area = task->report_area;
  if (!area || !task->printer_dc) return;
  // The spool has to be through before the document is finished, and both before anyone closes the
  // context.
  wait_for_spool();
  if (!goes_on_in_file(task, task_printer_block())) finish_document();
}

void release_printer_driver() {
  PWS* const task = current_pws();
  const lock_scope hold(task->dc_lock);
  // Output that goes to the printer is turned back to the window first; otherwise output_dc would
  // point to a closed context.
  if (task->printer_dc && task->output_dc == task->printer_dc) task->output_dc = task->window_dc;
  if (task->printer_dc && task->report_area)
    task->report_area->doc_started = task->report_area->page_started = false;
  // The measuring context was made from the printer's, so it goes first. Both pointers are emptied
  // as they are handed over, so a second call finds nothing left to close.
  destroy_context(std::exchange(task->printer_measure_dc, nullptr));
  close_printer(std::exchange(task->printer_dc, nullptr));
}

bool reopen_printer() {
  PWS* const task = current_pws();
  const printers_block& block = task_printer_block();
  if (goes_on_in_file(task, block)) return change_paper(task->printer_dc, settings_of(block));
  release_printer_driver();
  device_context* dc = nullptr;
  if (!std::strcmp(block.device_name, pdf_printer))
    dc = create_pdf_context("", settings_of(block));
  else if (reach_print_service())
    dc = create_printer_context(block.device_name, settings_of(block));
  // The former context is closed by now, so after a failure the task has no printer. The lock is
  // taken just for the exchange of pointers, not while the driver is slowly opening.
  if (!dc) return false;
  const lock_scope hold(task->dc_lock);
  task->printer_dc = dc;
  task->printer_measure_dc = create_context(0, 0, dc);
  return true;
}

bool open_printer(printer_row row, bool quiet) {
  PWS* const task = current_pws();
  printers_block& block = task_printer_block();
  // The mark is used up by reading it: a size that the report has told is spared in this one
  // choice, and the next sets the page size again.
  const bool with_size = !std::exchange(block.size_told, false);
  end_printed_pages();
  if (!goes_on_in_file(task, block)) release_printer_driver();
  // Without open_dc the printer isn't asked at all, nor when the definition has its values.
  const bool there = !block.open_dc || row.values_set || take_own_page(row);
  block.font_points_default = word(default_font_points());
  // Has to precede reopen_printer, which makes the context from the block. So after a failure the
  // block already describes the new printer.
  load_values(task, block, row);
  if (!there || (block.open_dc && !reopen_printer())) {
    if (!quiet) tell_failure(row.system_name);
    return false;
  }
  // Margins of 0 are filled from the open context before measure_page subtracts them.
  if (block.open_dc) take_edges(task, block);
  measure_page(task, block);
  tell_report(task, block, with_size);
  return true;
}

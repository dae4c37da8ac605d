// The size of a report's page, its letters, and the measures of the device that it goes to.
#include <utility>
#include "easel.h"
#include "printers/printers.h"
#include "run.h"
#include "runner/runner.h"
#include "textops/textops.h"

constexpr int usual_length = 66, usual_body = 56, usual_width = 500, usual_size = 12;

// Values out of range stop at the ends instead of wrapping: -10 becomes 0, not 65526.
static std::uint16_t word(int value) { return static_cast<std::uint16_t>(std::clamp(value, 0, 0xFFFF)); }

// Pages -----------------------------------------------------------------------------------------------------

void set_page_length(report_area& area, int lines, int below_body) {
  area.state.page_length = area.page_lines = word(lines);
  // A margin that does not fit is dropped, and the body takes the whole page: 66 lines with 10
  // below give 56, but 8 lines with 10 below give 8.
  area.state.body_end = area.body_lines = word(lines > below_body ? lines - below_body : lines);
}

// Zero leaves a measure as it is. The others go into the defaults too, so set_orig_pagesize comes
// back to them. The margin is worked out once both defaults are there, 66 - 56 = 10, and
// settle_page uses it for a missing body length.
void set_page_shape(int length, int body_length, int width) {
  report_area& area = *make_report_area();
  if (length) area.state.page_length = area.page_lines = area.default_page_length = word(length);
  if (body_length) area.state.body_end = area.body_lines = area.default_body_lines = word(body_length);
  if (width) area.state.page_width = area.line_width = area.default_page_width = word(width);
  if (area.default_page_length && area.default_body_lines)
    area.bottom_margin = word(area.default_page_length - area.default_body_lines);
}

// The order matters: the default body is derived from the default length, then empty state fields
// take the defaults, then the limits apply, and the area copies the result last. Beyond a limit a
// fixed value comes in, not the limit itself: 400 lines become 66, a width of 6000 becomes 1000.
void settle_page(report_area& area) {
  constexpr int most_lines = 300, widest = 5000;
  print_state& state = area.state;
  if (!area.default_page_length) area.default_page_length = usual_length;
  if (!area.default_body_lines) area.default_body_lines = word(area.default_page_length - area.bottom_margin);
  if (!area.default_page_width) area.default_page_width = usual_width;
  if (!state.page_length) state.page_length = area.default_page_length;
  if (!state.body_end) state.body_end = area.default_body_lines;
  if (!state.page_width) state.page_width = area.default_page_width;
  if (state.page_length > most_lines) state.page_length = usual_length;
  if (state.page_width > widest) state.page_width = 1000;
  area.page_lines = state.page_length;
  area.body_lines = state.body_end;
  area.line_width = state.page_width;
}

void pagesize() {
  report_area* const area = current_pws()->report_area;
  if (!area) return;
  // Limits the working copies alone: 120 lines in the state give 100 here, and the state keeps its
  // 120.
  area->page_lines = std::min<std::uint16_t>(area->state.page_length, 100);
  area->line_width = std::min<std::uint16_t>(area->state.page_width, 4000);
  area->page_ready = false;
}

void get_pagesize(std::int32_t* length, std::int32_t* width) {
  if (const report_area* area = current_pws()->report_area) {
    *length = area->page_lines;
    *width = area->line_width;
  }
}

void set_orig_pagesize() {
  report_area* const area = current_pws()->report_area;
  if (!area) return;
  area->state.page_length = area->page_lines = area->default_page_length;
  area->state.page_width = area->line_width = area->default_page_width;
  area->state.body_end = area->body_lines = area->default_body_lines;
}

// In hundredths. The margin below the body stays, and a line never gets shorter: its markup needs the room.
static void take_page_size(report_area& area, int length, int width) {
  // Worked out before set_page_length overwrites both values: 66 lines with a body of 56 leave 10
  // below, and a new length of 50 then gets a body of 40. With no body known, bottom_margin stands
  // in.
  const int body = std::min(area.body_lines, area.page_lines);
  const int below_body = body ? area.page_lines - body : area.bottom_margin;
  if (!length && !area.default_page_length) {
    area.default_page_length = usual_length;
    area.default_body_lines = usual_body;
  }
  set_page_length(area, length ? length / 100 : area.default_page_length, below_body);
  // The present line width is the floor for a width that was asked for: 40000 means 400, and at a
  // present 500 it stays 500. Width 0 takes the default without this floor.
  const int least = area.line_width ? area.line_width : usual_width;
  area.state.page_width = area.line_width =
      word(width ? std::max(width / 100, least) : area.default_page_width);
}

// The printer is opened anew for the paper, and tells its own page on the way: the one asked for holds.
static void tell_printer(report_area& area, int length, int width) {
  PWS* const task = current_pws();
  printers_block& printer = task_printer_block();
  if (printer.busy) return;
  ptr_set_pagesize(length, width);
  if (!is_printer_selected()) {
    printer.same_report = printer.size_told = false;  // no choice follows
    return;
  }
  const std::uint32_t flags = task->print_flags;
  // These are copies, to be put back after reset_printer. page_lines and line_width are not
  // restored here: set_pagesize calls pagesize right afterwards, which takes them from the
  // restored state.
  const print_state asked = area.state;
  const report_settings settings = printer.settings;
  reset_printer();
  task->print_flags = flags;
  printer.settings = settings;
  area.state = asked;
  area.body_lines = asked.body_end;
}

void set_pagesize(std::int32_t length, std::int32_t width) {
  constexpr int in_lines_below = 100, in_inches_above = 30000, in_characters_to = 1500;
  report_area* const area = current_pws()->report_area;
  if (!area) return;
  length = std::max(length, 0);
  width = std::max(width, 0);                                      // 0: the usual
  const int paper_length = length > in_inches_above ? length : 0;  // 1/10,000 inch
  // Three units share one number. Below 100 it counts lines, so 66 becomes 6600; up to 30000 it is
  // hundredths of a line already; above that it is turned into lines at six to the inch, so
  // 110000, eleven inches, gives 6600 as well. 6ll keeps the product from overflowing.
  length = length < in_lines_below ? length * 100
           : paper_length          ? static_cast<int>(length * 6ll / 100)
                                   : length;
  if (width <= in_characters_to) width *= 100;

  printers_block& printer = task_printer_block();
  report_settings& settings = printer.settings;
  if (printer.has_settings) {
    settings.page_length_x100 = length = length ? length : settings.page_length_x100;
    settings.line_width_x100 = width = width ? width : settings.line_width_x100;
  }
  if (length == area->state.body_end * 100) area->body_lines = area->state.body_end;
  // An unchanged size ends here and spares the printer from being reopened. Zero asks for the
  // usual size, which may differ from the present one, so it goes on.
  if (length && width && length == area->page_lines * 100 && width == area->line_width * 100) return;

  take_page_size(*area, length, width);
  if (printer.has_settings) set_report_font(settings.font_face, settings.font_size, "");
  // The printer gets a length in inches as it was given, not rounded to lines, and the width that
  // take_page_size settled on, which may be larger than the one asked for.
  tell_printer(*area, paper_length ? paper_length : length, area->line_width * 100);
  pagesize();
}

// Letters ---------------------------------------------------------------------------------------------------

void set_report_font(const char* face, int size, const char* label) {
  report_area* const area = current_pws()->report_area;
  if (!area) return;
  if (text_length(face)) {
    text_copy_max(area->state.font_face, face, sizeof area->state.font_face - 1);
    text_copy_max(area->report_font, face, sizeof area->report_font - 1);
  }
  if (size) area->font_points = area->state.font_size = word(size);
  if (text_length(label)) text_copy_max(area->printer_label, label, sizeof area->printer_label - 1);
}

// Falls back on ARIAL and 12, also without a report area. The caller's face needs room for 31
// characters and the end.
int get_report_font(char* face, std::uint16_t* size) {
  const report_area* area = current_pws()->report_area;
  text_copy_max(face, area && *area->state.font_face ? area->state.font_face : "ARIAL", 31);
  return *size = area && area->state.font_size ? area->state.font_size : usual_size;
}

void get_pg_env_font(page_environment* out) {
  *out = {};
  const report_area* area = current_pws()->report_area;
  if (!area) return;
  *out = {area->state.report_page, area->state.state_flags, area->state.font_size};
  text_copy_max(out->font_face, area->state.font_face, sizeof out->font_face - 1);
}

// Measured as on a fine printer whatever the destination, so that a report breaks and places its texts alike
// in the preview and on paper.
std::int32_t len_text(const char* text) {
  report_area* const area = current_pws()->report_area;
  if (!area) return 0;
  area->report_flags = area->state.state_flags;
  get_cpi_lpi(&area->chars_per_inch, &area->lines_per_inch);
  // The number of dots that stands for 10,000 in the result. If measuring_dots were 600, a text
  // 300 dots wide would give 300 * 10000 / 600 = 5000 in inches, which is half an inch; metric
  // would divide by 600 * 100 / 254 = 236, the dots of a centimetre.
  const int divisor = area->report_flags & report_flag::inches ? measuring_dots
                      : area->report_flags & report_flag::metric
                          ? measuring_dots * 100 / 254
                          : measuring_dots * 100 / area->chars_per_inch;
  return static_cast<std::int32_t>(printed_width(*area, text) * 10000ll / divisor);
}

// The device ------------------------------------------------------------------------------------------------

void rpt_setup_metrics(report_area& area) {
  constexpr int screen_dots = 96;
  PWS* const task = current_pws();
  print_state& state = area.state;
  area.report_flags = state.state_flags;
  get_cpi_lpi(&area.chars_per_inch, &area.lines_per_inch);
  area.fit_to_page = !area.to_file && (task->print_flags & print_flag::fit_to_page || area.fit_requested);
  area.wide_printer = task->print_flags & print_flag::wide;

  const int zoom = area.to_file || !area.zoom_percent ? 100 : area.zoom_percent;
  {
    // The spool thread draws on printer_dc under the same lock. Without a printer the screen's 96
    // dots are scaled by the zoom: 150 percent gives 144.
    const lock_scope hold(area.print_lock);
    area.dots_per_inch =
        word(is_printer_selected() ? size_of(task->printer_dc).per_inch_x : screen_dots * zoom / 100);
  }
  area.line_pitch = area.dots_per_inch / area.lines_per_inch;
  set_report_scales(task, area.report_flags, area.dots_per_inch, area.chars_per_inch, area.lines_per_inch);

  area.text_only = area.report_flags & report_flag::plain_text;
  get_report_font(state.font_face, &state.font_size);
  text_copy_max(area.report_font, area.text_only ? "ARIAL" : text_upper(state.font_face),
                sizeof area.report_font - 1);
  area.font_points = state.font_size;
  // Both flags are cleared first, so an earlier font leaves nothing behind. Plain text sets both,
  // Courier New the grid alone. The name is in capitals by now, so the comparison does not depend
  // on how it was typed.
  task->print_flags &= ~(print_flag::plain | print_flag::grid);
  if (area.text_only) task->print_flags |= print_flag::plain;
  if (area.text_only || !std::strcmp(area.report_font, "COURIER NEW")) task->print_flags |= print_flag::grid;
}

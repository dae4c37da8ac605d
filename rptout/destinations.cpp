// Where the next report goes: the destination's text is read, the user asked, the printer or file chosen.
#include <utility>
#include "alerts/alerts.h"
#include "alerts/choices.h"
#include "batchrun/batchrun.h"
#include "button_entry.h"
#include "dataset/dataset.h"
#include "global_record.h"
#include "pieces.h"
#include "platform/code_page.h"
#include "platform/drawing.h"
#include "printers/printers.h"
#include "record/record.h"
#include "run.h"
#include "runner/runner.h"
#include "screen/screen.h"
#include "slotio/slotio.h"
#include "tables/defaults.h"
#include "textops/textops.h"

// Sets up where a report goes before it is printed. rpt_setup ends the report before, has the
// destination's text read into letters and names, and lets choose_destination settle on one
// letter, by which a printer, a port, the screen or a file is prepared. The outcome is kept in the
// task's report area and printer block, which the later steps and is_printer_selected read. A new
// choice first clears the old one with forget_destination, and finish_set_up comes last, since it
// works from the finished choice. A choice that fails leaves the area half filled, so the caller
// has to clean up.
void ini_G_rptout() { register_version("14.2(C)", "RPTOUT"); }

namespace {

// The text --------------------------------------------------------------------------------------------------

struct destination {
  std::string letters;  // at most two, in capitals
  // The file's name serves a PDF as well: choose_printer hands it to choose_pdf_file.
  std::string printer, file;
  bool has(char letter) const { return letters.find(letter) != std::string::npos; }
  // 0 means that no port is named. The letter '0' is no port either; it stands for file, printer
  // and screen together in choose_letter.
  int port() const {
    const std::size_t at = letters.find_first_of("12345");
    return at == std::string::npos ? 0 : letters[at] - '0';
  }
};

// Behind a comma the destination goes on. But names hold commas too: only a letter of its own counts.
bool goes_on(std::string_view rest) {
  // Only what stands before the next semicolon is tested: of " P;Laser" that is "P", which counts,
  // while "b.txt" of a file "a,b.txt" is too long and stays part of the name.
  const std::string_view letter = without_outer_blanks(rest.substr(0, rest.find(';')));
  return letter.size() == 1 && std::strchr("PSFXWEAD", upper_case[letter[0]]);
}

// Each round takes one semicolon and the name behind it out of the text, and joins what goes on to
// the letters before. "F;list.txt, P;Laser" gives the file "list.txt" and becomes "FP;Laser"; the
// next round gives the printer "Laser" and leaves "FP".
destination read_destination(std::string text) {
  destination d;
  for (std::size_t at; (at = text.find(';')) != std::string::npos;) {
    const std::string_view before = without_trailing_blanks(std::string_view(text).substr(0, at));
    // The letter right before the semicolon decides whose name follows: P has a printer's, all
    // others a file's.
    const bool for_printer = !before.empty() && upper_case[before.back()] == 'P';
    const std::string part(without_outer_blanks(std::string_view(text).substr(at + 1)));
    const std::size_t comma = part.find(',');
    const bool more = comma != std::string::npos && goes_on(std::string_view(part).substr(comma + 1));
    if (for_printer)
      d.printer = part;
    else
      d.file = more ? part.substr(0, comma) : part;
    // `before` is a view into this text, so its size is the last that may be used of it; `part` is
    // a copy and outlives the change.
    text.replace(before.size(), std::string::npos,
                 more ? without_outer_blanks(std::string_view(part).substr(comma + 1)) : "");
  }
  // By now the names are gone, and the first two characters left are the letters.
  for (const char c : text.substr(0, 2)) d.letters += static_cast<char>(upper_case[c]);
  return d;
}

// The letter ------------------------------------------------------------------------------------------------

char ask_destination(const std::string& offered, char preset) {
  std::vector<named_choice> choices;
  for (const char letter : offered)
    choices.push_back({letter == 'F' ? "File" : letter == 'P' ? "Printer" : "Screen", letter});
  // The preset goes over as its position in `offered`, so it must be one of those letters: 'P' in
  // "FPS" is 1.
  return ask_which(" Send Report To:", choices, 0, 0, static_cast<int>(offered.find(preset)));
}

// 0: the user wants no report after all. A report that may not be shown goes to the printer instead.
char choose_letter(const report_area& area, const destination& d, bool was_on_screen) {
  const bool any = d.has('0'), file = any || d.has('F'), printer = any || d.has('P');
  const bool screen = (any || d.has('S')) && !(area.state.state_flags & report_flag::not_on_screen);
  const int allowed = file + printer + screen + d.has('X') + d.has('W');
  // D is decided before anything is counted, so it asks nothing, whatever letter stands beside it.
  if (d.has('D')) return 'P';
  // With nothing allowed the answer is 'P', too. That is how "A" and "E" get to choose_printer,
  // which makes a PDF of them.
  if (allowed <= 1) return screen ? 'S' : file ? 'F' : d.has('X') ? 'X' : d.has('W') ? 'W' : 'P';

  // After a report on the screen the next one is offered for paper or a file first: "0" presets S
  // at first, but P once the report was shown.
  const char preset = screen && !was_on_screen ? 'S' : printer ? 'P' : file ? 'F' : screen ? 'S' : 'X';
  // The question knows only file, printer and screen. With fewer than two of them, or with X or W
  // beside all three as in "0X", the preset is taken unasked.
  if (file + printer + screen < 2 || allowed > 3) return preset;
  return ask_destination(file && printer && screen ? "FPS" : !screen ? "FP" : file ? "FS" : "SP", preset);
}

// Printers --------------------------------------------------------------------------------------------------

void take_page_length(report_area& area) {
  constexpr int usual_length_x100 = 6600;
  const report_settings& settings = task_printer_block().settings;
  // A length of zero means that the printer has none set, and the page stays as it is.
  if (!settings.page_length_x100) return;
  // Lengths are in hundredths of a line: 7200 gives 72 lines, but 6600 gives the area's own
  // default length.
  const int lines = settings.page_length_x100 == usual_length_x100 ? area.default_page_length
                                                                   : settings.page_length_x100 / 100;
  // A landscape page gives three lines of its bottom margin back, though only from a margin of 6
  // on, so that at least 3 remain.
  const bool low_page = current_pws()->print_flags & print_flag::landscape && area.bottom_margin > 5;
  set_page_length(area, lines, area.bottom_margin - (low_page ? 3 : 0));
}

// The order matters: the company's font is set first and the printer's after it, and the page
// length comes last because it reads the bottom margin that the area has by then.
void take_printer_settings(report_area& area) {
  const report_settings& settings = task_printer_block().settings;
  if (const record_ptr company{current_database() ? rcone(current_database(), defaults::record) : nullptr})
    set_report_font(occ_text(company.get(), defaults::text::settings, defaults::settings::report_face),
                    num_text_to_short(occ_text(company.get(), defaults::text::settings,
                                               defaults::settings::report_face_size)),
                    "");
  set_report_font(settings.font_face, settings.font_size, "");
  settle_page(area);
  take_page_length(area);
}

// A printer that isn't there gives way to the default one; a PDF never goes to paper instead.
bool choose_printer(report_area& area, const destination& d, bool opens) {
  printers_block& printer = task_printer_block();
  const bool wants_pdf = !d.has('D') && !d.has('P') && (d.has('A') || d.has('E'));
  const bool by_default = d.has('D') || area.state.state_flags & report_flag::no_status;
  char name[printer_name_room];
  text_copy_max(name, wants_pdf ? pdf_printer : d.printer.c_str(), sizeof name - 1);
  // The first case that fits wins: a PDF goes by its fixed printer name, then a name from the text
  // counts, then a reprint, then the default. 0 leaves the choice to ptr_select.
  const int how = wants_pdf           ? choose::by_name | choose::tell_missing
                  : *name             ? choose::by_name
                  : area.reprint_mode ? choose::again
                  : by_default        ? choose::default_one
                                      : 0;
  // Emptied before the selection, or take_printer_settings could apply the font and length of the
  // printer before.
  printer.settings = {};
  printer.open_dc = opens;
  *area.pdf_file = 0;
  if (!ptr_select(name, how | area.printer_options)) {
    *name = 0;
    // A second try makes sense only if the first one wasn't for the default printer already.
    if (wants_pdf || how == choose::default_one ||
        !ptr_select(name, choose::default_one | area.printer_options))
      return false;
  }
  // Without `opens` this stays 0, so is_printer_selected says no although the printer's name and
  // settings are in place.
  area.printer_no = opens;
  area.to_pdf = opens && !std::strcmp(printer.device_name, pdf_printer);
  text_copy_max(area.printer_label, name, sizeof area.printer_label - 1);
  take_printer_settings(area);
  if (wants_pdf && !area.to_pdf) return false;
  return !area.to_pdf || choose_pdf_file(area, d.file);
}

// What no printer of the company prints has the program's own pages, whatever was printed or shown before.
void take_own_pages(report_area& area) {
  area.state.page_length = area.default_page_length;
  area.state.body_end = area.default_body_lines;
}

// While a printer is open, a port's number means that printer.
bool choose_port(report_area& area, int port) {
  // Indexed by port - 1, so the port must be from 1 to 5; 4 is "COM1".
  static constexpr const char* ports[] = {"LPT1", "LPT2", "LPT3", "COM1", "COM2"};
  if (current_pws()->printer_dc && !area.port_output) {
    char name[printer_name_room] = {static_cast<char>('0' + port)};
    task_printer_block().open_dc = true;
    area.printer_no = ptr_select(name, choose::current) != 0;
    area.to_pdf = !std::strcmp(task_printer_block().device_name, pdf_printer);
    return area.printer_no;
  }
  take_own_pages(area);
  // A port is written to like a file that has the port's name. is_printer_selected looks at
  // to_file for that reason, as printer_no isn't 0 here.
  area.to_file = true;
  area.printer_no = static_cast<std::uint16_t>(port);
  text_copy_max(area.port_name, ports[port - 1], sizeof area.port_name - 1);
  text_copy_max(area.out_file, area.port_name, sizeof area.out_file - 1);
  text_copy_max(area.printer_label, area.port_name, sizeof area.printer_label - 1);
  return true;
}

// The whole set-up ------------------------------------------------------------------------------------------

void forget_destination(report_area& area) {
  // Called before the flags and names of the old destination are given up.
  release_name(area);
  area.to_screen = area.to_file = area.to_table = area.to_spreadsheet = area.to_csv = false;
  area.to_word = area.to_email = area.to_pdf = area.pdf_named = false;
  area.printer_no = area.state.spreadsheet_pass = 0;
  area.out_kind = 0;
  // choose_file_output keeps the face here when it changes to its own. Emptying it afterwards
  // makes sure that it's put back only once.
  if (*area.face_before) set_report_font(area.face_before, 0, "");
  *area.face_before = 0;
}

// The font of a text file has letters of one width, so columns made with blanks line up. to_csv is
// read only after the file is chosen, as forget_destination has cleared it before.
bool choose_file_output(report_area& area, const destination& d) {
  take_own_pages(area);
  area.to_file = true;
  area.to_spreadsheet = area.dest_letter == 'X';
  area.to_word = area.dest_letter == 'W';
  if (area.dest_letter == 'F') {
    std::uint16_t size;
    get_report_font(area.face_before, &size);
    set_report_font("COURIER NEW", 0, "");
  }
  if (!choose_output_file(area, d.file)) return false;
  // A csv file is read as a spreadsheet, also when it was asked for as a text file: one heading, no pages.
  const bool is_sheet = area.to_spreadsheet || area.to_csv;
  area.out_kind = is_sheet ? 'X' : area.to_word ? 'N' : 0;
  area.state.spreadsheet_pass = is_sheet;
  area.to_table = (area.to_spreadsheet || area.to_word) && !area.to_csv;
  const std::string_view file = area.out_file;  // of a long name the end says most
  // Two blanks and the closing zero take the other three bytes. With a label of 40 bytes, a name
  // of 50 characters would lose its first 13.
  const std::size_t room = sizeof area.printer_label - 3;
  std::snprintf(area.printer_label, sizeof area.printer_label, "%.*s  ", static_cast<int>(room),
                file.data() + (file.size() > room ? file.size() - room : 0));
  return true;
}

bool choose_destination(report_area& area, const destination& d, bool opens) {
  // Read before forget_destination clears it; choose_letter needs it for its preset.
  const bool was_on_screen = area.to_screen;
  forget_destination(area);
  area.to_email = d.has('E');
  // D goes before a port's number: "D1" is the default printer, "P1" the first port.
  if (d.port() && !d.has('D')) {
    area.dest_letter = 'P';
    return choose_port(area, d.port());
  }
  area.dest_letter = choose_letter(area, d, was_on_screen);
  switch (area.dest_letter) {
    case 0: return false;
    case 'P': return choose_printer(area, d, opens);
    case 'S':
      area.to_screen = true;  // as the report would come out on the printer
      look_at_printer();
      take_printer_settings(area);
      text_copy_max(area.printer_label, "Screen", sizeof area.printer_label - 1);
      return true;
    default: return choose_file_output(area, d);
  }
}

// Works on a destination that is settled: the flags, the printer's number and the label are read
// here, not set.
void finish_set_up(report_area& area) {
  constexpr int plain_text_bit = 0x40, most_ports = 5, widest_printed = 1500;
  settle_page(area);
  if (PWS* task = current_pws(); area.line_width > widest_printed && !is_printer_selected())  // an export
    task->print_flags = task->copies = 0;
  area.page_ready = false;
  rpt_setup_metrics(area);
  // The number is limited to 5, so the printer's bit is at most 0x20 and can't meet the bit for
  // plain text. Printer 1 gives 2.
  area.dest_bits = (is_printer_selected() ? 1 << std::min<int>(area.printer_no, most_ports) : 0) |
                   (area.text_only ? plain_text_bit : 0);
  if (!(area.state.state_flags & report_flag::no_status) && !area.to_screen) say_printer("");
}

// A program may go on to its next report without having ended the one before.
void finish_report_before(report_area& area) {
  if (area.run && (area.spooled_pages || !area.page_blank)) rm_rprint(print_kind::job_end);
  if (area.run || area.report_done) area.state.report_end = false;
  forget_report();
  if (!area.abort) finish_document();
}

}

// A screen that a module works with keys has nobody in front of it.
void show_cancel_button(report_area& area) {
  constexpr int width = 200, depth = 30;
  PWS* const task = current_pws();
  if (!task->task_window || task->script_mode || task->has(flag::driven) ||
      area.state.state_flags & report_flag::no_cancel_button)
    return;
  if (area.cancel_button) kill_button(area.cancel_button);
  // The window's width is in pixels, the button's place in unscaled units: 1200 pixels at a zoom
  // of 150 are 800, which puts the button at 595, 5 from the right edge.
  const int zoom = task->scale_x ? task->scale_x : 100;
  button_request cancel{.x = size_of(task->window_dc).width * 100 / zoom - width - 5,
                        .y = 5,
                        .width = width,
                        .depth = depth,
                        .value = 'C',
                        .texts = {"Cancel Printing"},
                        .hot_key = 'C'};
  area.cancel_button = static_cast<std::uint16_t>(button(&cancel));
  if (area.cancel_button) task->raise(flag::cancel_button);
}

// A text that is empty, starts with a blank or is "-" keeps the destination as it is; "-" also
// lets the page numbers run on. Within a section of a running report the call changes nothing of
// that report.
void rpt_setup(const char* text) {
  ini_G_rptout();
  report_area& area = *make_report_area();
  const std::string told(text ? text : "", text_length(text));
  if (area.run && area.run->in_section()) return;
  // Must come before the resets below, because it still reads `abort` and `report_done` of the
  // report before.
  finish_report_before(area);
  area.abort = report_abort::none;
  area.report_done = false;
  area.state.report_page = 1;
  if (told != "-") area.page_no = 0;
  if (told != "-" && !told.empty() && told[0] != ' ') {
    area.destination_named = choose_destination(area, read_destination(told), true);
    if (!area.destination_named) {
      forget_destination(area);
      show_status("");  // "Report Done" is told of the one before
      area.report_status = 0;
      area.abort = report_abort::failed;
      stop_funcs();
    }
  }
  // After a failed choice there is no destination to set up; `abort` stays for the caller to see.
  if (!area.abort) finish_set_up(area);
}

void rpt_setup_pf() {
  PWS* const task = current_pws();
  report_area& area = *make_report_area();
  // A copy, so the test behind rpt_setup doesn't depend on what the request holds by then.
  const std::string told = task->request_text;
  rpt_setup(told.c_str());
  if (told.starts_with('D') && !area.abort) show_cancel_button(area);
  *task->request_text = 0;
}

// It is only named: the next report opens it, or chooses another.
void back_to_default_printer(report_area& area) {
  const flag_scope quiet(current_pws(), flag::quiet);
  const std::string pdf = area.pdf_file;
  const print_state as_it_was = area.state;
  // Asked before choose_destination, which empties face_before. If a text file had changed the
  // face, the saved font_face is that file's, and it must not come back.
  const bool own_face = *area.face_before;
  if (!choose_destination(area, {.letters = "D"}, false)) *area.printer_label = 0;
  area.state.page_length = as_it_was.page_length;
  area.state.body_end = as_it_was.body_end;
  area.state.font_size = as_it_was.font_size;
  if (!own_face) set_report_font(as_it_was.font_face, 0, "");
  // choose_printer has emptied the PDF's name, so it is put back from the copy.
  text_copy_max(area.pdf_file, pdf.c_str(), sizeof area.pdf_file - 1);
  area.destination_named = false;
  finish_set_up(area);
}

int reset_printer() {
  char name[printer_name_room] = "";
  return ptr_select(name, choose::again);
}

// All three must hold: a number, which a port has too, no output to a file, and an open printer.
// One that back_to_default_printer has only named doesn't count.
int is_printer_selected() {
  const PWS* task = current_pws();
  const report_area* area = task->report_area;
  return area && area->printer_no && !area->to_file && task->printer_dc;
}

void say_printer(const char* label) {
  const PWS* task = current_pws();
  const report_area* area = task->report_area;
  // Without a screen record, or without a field labelled "!P" on it, there is no place to show the
  // printer, and nothing is done.
  const int field = task->screen_record ? find_label("!P") : 0;
  if (!field) return;
  // An empty label stands for the area's own printer_label; finish_set_up relies on that.
  occ_put_text2(0, field, 1, text_length(label) || !area ? label : area->printer_label);
  if (!(area && area->state.state_flags & report_flag::no_status) && !get_global_record()->no_paint_word)
    redisplay();
}

// Works on the current task only, with the same flag that back_to_default_printer holds during its
// selection.
void noerrormsg_on() { current_pws()->raise(flag::quiet); }
void noerrormsg_off() { current_pws()->lower(flag::quiet); }

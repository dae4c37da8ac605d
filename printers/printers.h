// Printers: the definitions of a company, the choice among them, and the settings that a task prints with.
//
//   task_printer_block().open_dc = true;
//   char name[printer_name_room] = "Invoices";
//   if (ptr_select(name, choose::by_name)) ...      task->printer_dc stands, margins and pitch are the task's
//
// A station knows the printers of its print service, the company's definitions for it, and one more that
// needs no device: pdf_printer. Lengths of paper are hundredths of an inch.
#pragma once
#include "mem_block.h"
#include "point_of_sale.h"

// Its documents go to the `pdf_file` of the task's report area, which may be named after the choice.
constexpr const char* pdf_printer = "PDF";

// Of a definition, and of the task (PWS::print_flags).
namespace print_flag {
constexpr std::uint32_t bold = 1, underline = 2, italic = 4, portrait = 8, grid = 0x10, chars_12 = 0x20,
                        chars_15 = 0x40, chars_17 = 0x80, station_default = 0x100, lines_8 = 0x200,
                        lines_10 = 0x400, landscape = 0x800, plain = 0x1000, continuous = 0x2000,
                        wide = 0x4000, fit_to_page = 0x80000000;
constexpr std::uint32_t spacing = chars_12 | chars_15 | chars_17 | lines_8 | lines_10;
}
namespace print_margin {  // places in PWS::print_margins
enum { top, left, right, bottom };
}

// What a choice hands to report output, which may change and empty it. 0 and "" are "not told".
struct report_settings {
  char device_name[260];
  std::int32_t page_length_x100, line_width_x100;  // hundredths of lines and of characters
  char font_face[40];
  std::uint16_t font_size;
};

struct printers_block {
  bool open_dc;       // set by the caller: a choice makes the task's printer_dc
  bool has_settings;  // a choice has been tried, so `settings` counts
  report_settings settings;

  // The printer that was chosen last
  std::uint16_t task_printer;  // its key in the station's table, 0 none
  std::uint16_t open_key;      // the same, but for a report that went to a PDF file
  char system_name[260];       // as the print service knows it
  char device_name[260], description[40], station_id[12], paper_bin[60], font_name[40];
  std::uint32_t printer_flags;
  std::uint16_t paper_length, paper_width, offset_top, offset_left;
  std::uint16_t lines_per_inch, pitch, copies, font_points, font_points_default;
  std::uint16_t font_quality;             // 1 draft to 4 high
  std::uint16_t width_step, weight_step;  // of printed letters, 1 to 9; 5 is normal, 0 not chosen yet
  std::int32_t page_length_x100, line_width_x100;
  std::uint16_t custom_length, custom_width;  // paper that a report asked for, 0: the definition's
  std::uint16_t device_copies;                // what the open context was made for
  bool page_printer, in_landscape, landscape_requested;

  // Of the choice itself
  bool busy;
  bool same_report, size_told;  // the next one is for another page; whose size the report has told
  std::uint16_t failed_key;     // of the printer that the last one couldn't open

  pos_settings pos;
};

// Before anything goes to a printer, or is asked of one: waits until the print service answers, and tells the
// user. False: he has given it up.
bool reach_print_service();
bool knows_printers();  // false: it didn't answer when the station asked for them last

void ini_G_printers();
printers_block& task_printer_block();  // of the calling task; made when it lacks

// Chooses a printer for the calling task. `name` is a description, "description, device", a device, or
// "type=2"; it comes back as "description, device" of the chosen one. Not 0: chosen, and opened if `open_dc`.
// A document that is open on the task's former printer is finished first.
constexpr int printer_name_room = 200;
namespace choose {
constexpr int current = 2, by_name = 4, default_one = 8, again = 0x10, other_device = 0x20,
              without_system_default = 0x40, tell_missing = 0x80;
}
int ptr_select(char* name, int options);
int is_laser();  // 300 dots to the inch or more
int is_landscape();
bool prints_across();           // its definition says so, whatever a report asks for
void look_at_printer();         // settings as if the task printed now; it neither chooses nor opens one
bool reopen_printer();          // a new context for the same printer; false: print_error tells why
void release_printer_driver();  // closes the task's printer

// Changes for the report that is running. Those that need another context end the open document first.
void ptr_set_pagesize(std::int32_t length, std::int32_t width);  // told by set_pagesize
void set_printer_margins(int top, int left);                     // from the corner that can be printed on
void set_landscape();
void reset_landscape();
void set_copies(int copies);         // printed by report output, page by page
int set_printer_copies(int copies);  // 0: the printer makes them; 1: the caller has to

void take_screen_fonts(const record_buffer* defaults);  // the company's, into the global record
void ptr_setup();                                       // the screen of the definitions, for those who may

// Report output: a program's print statements become pages, and the pages go to a printer, the preview or a
// file.
//
//   report_area& area = *make_report_area();
//   set_page_shape(66, 56, 1000);                     lines, lines of the body, bytes of a line
//   area.state.heading_section = first_section;       run_section prints it on top of each page
//   rpt_setup("P;Invoices");
//   if (area.abort) return;                           the user has thought better of it
//   ini_report();                                     print_job.h
//   rm_rprint({.text = "{{x0}}Anna{{r45}}1,234.50"});
//   rm_rprint({.text = "Page 1", .place = print_place::line_and_column, .line = 0, .column = 70});
//   rm_rprint(print_kind::report_end);                returns when all is delivered, or the preview closed
//   end_print();
//
// Everything here works on the calling task's report area (report_area.h). Pages go through a spool file to a
// thread that draws or writes them, so a report of any length needs the memory of one page. Failures are told
// to the user and set the area's `abort`; so does cancelling. From then on statements are dropped, and the
// report's end delivers nothing and leaves no file behind.
//
// The preview is a screen of its own ("PREVIEW"), which opens with the first page: a launch screen needs
// nothing for it. It may have the prompts "!P" (the destination), "@L" (status) and "@P" (pages).
#pragma once
#include "print_job.h"
#include "report_area.h"

void ini_G_rptout();

// Destinations ----------------------------------------------------------------------------------------------

// One or two letters: P printer, D the default printer, S screen, F text file, X spreadsheet or csv, W word
// processor, A PDF, E e-mail, 1 to 5 a port, 0 any of F, P and S. Where there is a choice the user is asked.
// "P;NAME" names the printer; "F;PATH", "X;PATH", "W;PATH" and "A;PATH" the file, without a question. "-"
// keeps the destination and settles the page's size. Afterwards `abort` tells whether the report may run.
void rpt_setup(const char* destination);
void rpt_setup_pf();  // the same from the task's request_text; "D" shows a button that cancels
void show_cancel_button(report_area&);  // until the report ends; a click on it or C cancels
int reset_printer();                    // chooses the task's printer again
int is_printer_selected();
void say_printer(const char* label);  // in the prompt "!P"; empty: the destination's own
void noerrormsg_on();
void noerrormsg_off();

// Pages and letters -----------------------------------------------------------------------------------------

// The page that a program starts with; 0 leaves a measure as it is. A line's bytes count its markup too.
void set_page_shape(int length, int body_length, int width);
void set_orig_pagesize();  // back to that
void pagesize();           // takes page_length and page_width from the print state; the page is blank again
void set_pagesize(std::int32_t length, std::int32_t width);  // lines and characters, or hundredths of them
void get_pagesize(std::int32_t* length, std::int32_t* width);

void set_report_font(const char* face, int size, const char* label);  // what is empty or 0 stays
int get_report_font(char* face, std::uint16_t* size);                 // face: 32 bytes. Gives the size
std::int32_t len_text(const char* text);  // printed width, in hundredths of what positions count in

struct page_environment {
  std::int32_t report_page;
  std::uint16_t state_flags, font_size;
  char font_face[32], unused[20];
};
static_assert(sizeof(page_environment) == 60);
void get_pg_env_font(page_environment*);

// Printing --------------------------------------------------------------------------------------------------

// A statement that names its line prints there and leaves the current line as it was. Others print on the
// current line and go to the next; below the body they begin a new page first.
enum class print_place : std::uint8_t { current, column, line_and_column, centred_on_line, centred };

constexpr std::string_view report_end_mark = "^^^^";

struct print_statement {
  const char* text = "";  // with markup (keyin/markup.h), its masks filled. Copied before a section runs
  print_place place = print_place::current;
  int line = 0, column = 0;  // from 0, as far as `place` asks for them; centred is around centre_col
  bool stays = false;        // the next text follows this one on the line
  int fixed_length = 0;      // not 0: at most so many bytes go to the column as they are
  bool ends_report = false;  // with report_end_mark at the beginning of a line. In data that is a mere text
};
void rm_rprint(const print_statement&);

enum class print_kind : std::uint16_t {
  page_end = 1,     // footer, then the page is spooled. With the state's report_end set, the report ends
  next_page,        // the same, and the next page's heading at once
  report_end,       // sets report_end first
  reset,            // to the top of a blank page
  job_end = 0xFFFF  // ends what is still running of the report; nothing when it has ended
};
void rm_rprint(print_kind);

void clearline();  // the current one, unless it's the first
enum class section_kind { heading, footer, last };
void pt_header(section_kind);  // rm_rprint calls it when a section is due
void RejectPage(int reject);   // the page being filled is counted, but not printed

// For documents that are out of hand once they are printed: does it when the page being filled has gone to
// paper. That is when the print service has taken the document, or whenever the user prints it from the
// preview; never for files and mails. Such a page keeps all in its place, since a check's form may be printed
// already.
void once_on_paper(const std::function<void()>&);

void lock_title(const char* text, int row);  // rows from 1, which stay at the top of the preview
void show_locked_title(int mode);            // an open preview shows them as they are now
void strip_markup(char* text);

// For those who start and end jobs --------------------------------------------------------------------------

void wait_for_spool();  // until every page spooled so far is drawn; the printer is the caller's then

// Drops what is left of a report that didn't reach its end: thread, spool file, preview, half-written file.
// ini_report does it for the report before, and so does a task that ends.
void forget_report();

// On which it has begun, also when midnight comes before its last page; 0: none is running.
std::uint16_t day_of_report();

// What opens a finished file for the user, and what hands one to the mail program. Tests put their own here.
struct desktop_programs {
  bool (*open_file)(const char* file);
  bool (*mail_file)(const char* file, const char* subject, const char* text);
};
extern desktop_programs report_desktop;

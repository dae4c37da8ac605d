// One report from its first statement to its end: what the files of report output share.
#pragma once
#include <memory>

#include "pws.h"
#include "rptout.h"
#include "spool.h"

struct output_job;
struct preview_link;

struct report_run {
  PWS* task;
  std::vector<std::string> lines;  // of the page being filled
  int heading_lines = 0;
  int end_line = -1;  // that ends the report
  bool in_heading = false, in_footer = false, in_last = false;
  bool in_section() const { return in_heading || in_footer || in_last; }
  struct {
    int line = -1, column = 0;
  } follows;             // where a statement has stayed: a text there continues that one
  bool stopped = false;  // a line has ended the report: nothing more is printed
  bool on_form = false;  // the page being filled may go to ready-made paper

  std::shared_ptr<spool> pages;
  std::shared_ptr<output_job> job;        // what the spool thread works on; none for the screen
  std::shared_ptr<preview_link> preview;  // null: none is open
  std::function<void(const std::string&)> shows_status;  // null: the screen's status line does
  int documents = 0;                                     // begun on the printer
  std::uint32_t looked = 0;                              // clock_ms of the last look for the user's keys
};

// Spooling (spooling.cpp). A run begins with the first statement, or with the first page that is sent again.
report_run& begin_report(report_area&);
void spool_page(report_area&);                // the one being filled, unless it's blank
void send_page(report_area&, report_page&&);  // any page; it takes the look of the destination's device
void end_report(report_area&);                // waits until all is delivered or looked at
bool keeps_going(report_area&);               // false: it has failed or was cancelled
void fail_report(report_area&, const std::string& message);
void tell_on_paper(const report_area&);  // a document is on its way, with all pages spooled so far

// Lines (lines.cpp)
void lay_statement(report_area&, const print_statement&, std::string text);
int printed_width(report_area&, const char* text);  // in dots of measuring_dots to the inch
constexpr int measuring_dots = 600;

// Pages and destinations (page_size.cpp, destinations.cpp)
void set_page_length(report_area&, int lines, int below_body);
void settle_page(report_area&);        // gives it the measures that nobody has told
void rpt_setup_metrics(report_area&);  // of the device that is set up
void back_to_default_printer(report_area&);

// Spreadsheets of a report that is shown (corrections.cpp)
void become_rows(report_page&, bool first);  // one heading for all pages, and no white at their foot
// `sheet` is the report printed once more: it gets what was corrected on the pages shown. Where it has other
// rows than they, it becomes what they are. False: a page can't be read or written.
bool carry_corrections(const spool& shown, spool& sheet);

// Files (file_names.cpp)
void name_pdf(report_area&);            // the next free one
void release_name(const report_area&);  // others may have it, unless the file stands by now
bool choose_output_file(report_area&, const std::string& named);  // by dest_letter; false: cancelled
bool choose_pdf_file(report_area&, const std::string& named);     // false after a message

void hand_over_file(report_area&);  // the finished one: opens it for the user, or mails it (desktop.cpp)

// The preview (preview_link.cpp)
void open_preview(report_area&);
void tell_preview(report_area&);      // there are more pages, or other titles
void wait_for_preview(report_area&);  // the report is whole: until the user has closed it
void drop_preview(report_run&);

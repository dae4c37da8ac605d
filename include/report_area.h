// What a task keeps about the report that it prints or shows. make_report_area (runner/runner.h) makes it,
// all zeroes; how a report goes is told in rptout/rptout.h.
#pragma once
#include <algorithm>
#include <atomic>
#include <cstdint>

#include "platform/locks.h"

// Where the running program stands on its page, and how it wants its pages. Programs read and write all of
// it.
struct print_state {
  std::uint16_t line;  // from 0
  std::int16_t column, margin;
  std::int32_t report_page;  // the one being filled, from 1
  bool report_end;           // this page is the last
  std::uint16_t page_length, body_end, page_width;
  std::int32_t heading_section, footer_section, final_section;  // for run_section; 0 none
  std::uint16_t centre_col;
  std::uint16_t state_flags;  // report_flag
  char font_face[32];
  std::uint16_t font_size;  // points, 0: 12
  std::uint16_t zoom;       // percent in the preview, 0: as the window allows
  std::uint16_t spreadsheet_pass;
};

namespace report_flag {
constexpr std::uint16_t keep_blanks = 1,  // at the ends of lines
    no_status = 2, no_redirection = 4, not_on_screen = 8, other_question = 0x10, no_cancel_button = 0x20,
                        inches = 0x80,
                        metric = 0x100,             // positions count these, or millimetres, not characters
    units_down = 0x200,                             // also downwards
    plain_text = 0x400, bare_first_column = 0x800,  // no position before a text at column 0
    lines_overlap = 0x1000,                         // all lines of a page count from its top
    caret_is_blank = 0x2000, leave_file_closed = 0x8000;
}

namespace report_abort {
enum : std::uint8_t {
  none,
  failed,     // refused, cancelled at its set-up, or the output broke
  cancelled,  // by the user, while it ran: nothing is delivered
  left        // the user has closed the preview
};
}

constexpr int section_runs = 100, report_ended = 1000;  // of report_status

struct report_area {
  print_state state;
  struct running_program* program;  // the runner's
  char program_name[65];
  std::int32_t arg_next;  // the section that run_section is to run

  // The page: lines, and bytes of a line with its markup
  std::uint16_t page_lines, line_width, body_lines, bottom_margin;
  std::uint16_t default_page_length, default_page_width, default_body_lines;

  // The destination, from one rpt_setup to the next
  bool destination_named;  // by a caller; false again once report output has gone back to the default printer
  std::uint16_t printer_no;       // 0 none; 1 the task's printer; 1 to 5 with a port
  std::uint16_t dest_bits;        // 1 << printer_no while that is open; 0x40 plain text
  std::uint16_t printer_options;  // added to those of the printer's choice
  char dest_letter;
  char out_kind;  // 'X' spreadsheet, 'Y' the same behind its heading, 'N' word processor
  bool to_screen, to_file, to_table, to_spreadsheet, to_csv, to_word, to_email, to_pdf;
  bool port_output;  // a port's number means the port even while a printer is open
  char printer_label[64], port_name[80], out_file[260], pdf_file[260];
  bool pdf_named;        // by the caller; otherwise each document gets the next free number
  char face_before[32];  // of the report, while a text file has its own

  // The device's measures, in its dots
  std::uint16_t dots_per_inch, chars_per_inch, lines_per_inch, line_pitch, printable_lines;
  std::int32_t left_offset, top_offset, line_height_x100;
  std::uint16_t zoom_percent, font_points;
  char report_font[40];
  bool fit_to_page, fit_requested, wide_printer, text_only;

  // The report that is running
  struct report_run* run;           // report output's own; null between reports
  const struct spool* rerun;        // the pages shown, while it runs once more for a spreadsheet
  std::uint16_t begun_on;           // its day, also when midnight comes before its last page
  std::uint16_t report_flags;       // state_flags as they were when last looked at
  std::uint16_t report_status;      // 0: it has failed or was cancelled
  std::atomic<std::uint8_t> abort;  // report_abort; once it's set, programs stop selecting
  bool report_started, report_done, page_ready, page_blank, page_heading_done, page_footer_done;
  bool last_page_begun, long_line_warned, keep_status;
  bool reprint_mode;  // pages of a preview are being sent
  bool to_summary;    // lines begun from now on go to the second sheet of a workbook
  std::uint16_t cancel_button;
  std::int32_t page_no, spooled_pages, total_lines;

  // Shared with the spool thread
  std::atomic<bool> spool_running;
  owner_lock print_lock;  // held while the printer's context is used
  std::atomic<bool> doc_started, page_started;

  // Rows that stay at the top of the preview (lock_title)
  static constexpr int most_titles = 8, title_room = 2049;
  std::uint8_t locked_rows;
  char title_texts[most_titles][title_room];

  // The links that the user has followed from the report on the screen; they are painted in another colour.
  std::uint16_t visited_count;
  std::uint64_t visited[2000];

  bool was_visited(std::uint64_t address) const {
    return std::find(visited, visited + visited_count, address) != visited + visited_count;
  }
};

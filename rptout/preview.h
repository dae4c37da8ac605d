// The preview: a screen of its own beside the one that prints. It reads the pages from the spool file while
// the report goes on, so it answers keys at once however busy that is.
#pragma once
#include <map>

#include "easel.h"

void take_report();  // when the screen starts: the report that its opener offers
void show_report();  // until the user leaves

// What the two tasks know of each other.
struct preview_link {
  std::shared_ptr<spool> pages;
  std::string caption;
  int zoom = 0;                                // percent, 0: as the window allows
  int paper_width = 850, paper_length = 1100;  // 1/100 inch, upright
  int left_margin = 25, top_margin = 25;
  bool may_rerun = false;

  std::atomic<bool> whole{false};      // the last page is there
  std::atomic<bool> withdrawn{false};  // the report is gone: the preview closes
  std::atomic<bool> closed{false};     // by the preview; woken
  std::atomic<int> asked_key{0};  // for the printing task: F10 runs the report again, others are its screen's
  std::atomic<bool> rerun_done{false};  // the preview has still to tell so

  std::mutex lock;  // of the rest
  PWS* viewer = nullptr;
  report_area* source = nullptr;
  std::vector<std::string> titles;
  int told_pages = 0;
};
void take_paper(preview_link&);                // of the calling task's printer, when it has chosen one
std::shared_ptr<preview_link> shown_report();  // of the calling task; null: it was opened without one
void leave_report(preview_link&);

// The window ------------------------------------------------------------------------------------------------

struct drawn_sheet {
  report_page page;
  context_ptr picture;
};

struct sheet_size {  // 1/100 inch
  int width, length;
  bool operator==(const sheet_size&) const = default;
};

struct found_text {
  int page = -1;
  line_part part;
};

struct scroll_axis {
  std::int64_t at = 0, extent = 0;  // pixels: the first that shows, and all
  int room = 0;
  box track{};
  std::int64_t range() const { return std::max<std::int64_t>(extent - room, 0); }
  void go_to(std::int64_t to) { at = std::clamp<std::int64_t>(to, 0, range()); }
  box thumb() const;  // within the track; empty when all shows
};

struct preview {
  PWS* task;
  std::shared_ptr<preview_link> link;
  page_look look;  // of the first page
  easel painter;

  // Paper may be turned between pages. Sheets of one kind are as large as the largest that has been seen.
  int zoom;                          // percent, 0: as the window allows
  sheet_size sheets[2]{};            // upright, and those that lie across: page_look::landscape
  sheet_size room{};                 // that each has on the desk
  int per_inch = 0, stride = 0;      // pixels; from one sheet to the next
  std::map<int, drawn_sheet> drawn;  // those in sight, by their number from 0
  int scale = 100;                   // percent, of what stands around the sheets
  box desk{};
  scroll_axis across, down;

  std::string status;  // in place of the page's number, until the next key
  char find_text[200] = "";
  found_text found;
  int lit_page = -1;  // what the mouse is on: a link, or a tool by its key
  page_link lit_link;
  int lit_tool = 0, pressed_tool = 0;
  bool pressed_twice = false;
  scroll_axis* dragged = nullptr;
  int grip = 0;
  std::uint32_t paged_at = 0;  // clock_ms, while the button is held beside a thumb
  std::string last_destination = "D";

  int line_height() const { return per_inch / look.lines_per_inch; }
  int page_count() const { return link->pages->pages; }
};

// Where things lie, and how they look (preview_window.cpp)
void arrange(preview&);  // for the window's size and the pages that there are by now
void paint(preview&);
void paint_status(preview&, const std::string& status);  // at once, during a long work
bool holds(const box&, int x, int y);
box place_of_sheet(const preview&, int page);  // in the window
int page_at(const preview&, int y);
page_frame frame_of(const preview&, const report_page&);
int line_height_of(const preview&, const report_page&);  // less where the page shrinks
context_ptr blank_sheet(const preview&, int width, int depth);  // at the resolution shown
void draw_anew(preview&);
void take_sheet_size(preview&);    // from the paper of the link
int titles_depth(const preview&);  // that they cover of the desk
int zoom_shown(const preview&);
int tool_at(const preview&, int x, int y);  // its key, 0 none

// What takes its time (preview_commands.cpp)
void go_to_end(preview&);
void ask_and_find(preview&);
void find_again(preview&, bool backwards);
void send_pages(preview&, const std::string& destination);
void rerun_for_spreadsheet(preview&);
void pass_to_screen(preview&, int key);  // the one that prints
void correct_match(preview&);
void correct_text_at(preview&, int x, int y);

std::vector<int> pages_named(std::string_view list, int page_count);  // "3-5,9"; from 1
found_text find_in_report(const spool&, std::string_view text, int page, int line, bool backwards,
                          const std::function<bool(int page)>& goes_on);  // from this line on

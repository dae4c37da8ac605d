// The pages of one report in a temporary file. One thread adds them, any may read them meanwhile.
//
// Each page is its page_look, then its lines, each ended by a NUL. The file loses its name as soon as it is
// made, so that nothing stays behind whatever becomes of the process.
#pragma once
#include <deque>
#include <functional>
#include <map>
#include <mutex>

#include "platform/files.h"

// How a page was meant to look when it was filled.
struct page_look {
  std::uint32_t print_flags;             // the printer's
  std::uint16_t flags;                   // report_flag
  std::uint16_t page_lines, line_width;  // of the whole page, whatever it holds
  std::uint16_t heading_lines;           // those that the heading has filled
  std::uint16_t lines_per_inch, chars_per_inch;
  std::uint16_t font_size, width_step, weight_step, copies;
  bool text_only, fit_to_page, landscape, ends_report;
  bool keeps_places;  // it may go to ready-made paper: then it never shrinks
  char font_face[32];
};

struct report_page {
  page_look look{};
  std::vector<std::string> lines;  // without the blank ones at the end
};

struct spool {
  ~spool() { disk_close(file); }

  bool create();                              // false: no folder takes the file
  bool add(const report_page&);               // false: the disk is full
  bool read(int number, report_page&) const;  // from 0
  void correct(int number, report_page);      // it is read like this from now on
  std::vector<int> corrected_pages() const;
  bool read_printed(int number, report_page&) const;  // as it was before

  // What is to be done when a page has gone to paper: at the report's end, or from its preview.
  void note_for_paper(int number, std::function<void()>);
  void went_to_paper(int number) const;

  std::atomic<bool> beyond_ascii{false};  // some line holds such a character
  std::atomic<int> pages{0};              // woken with each one

 private:
  disk_file file = no_file;
  mutable std::mutex lock;
  std::deque<std::uint64_t> ends;  // of each page in the file
  std::map<int, report_page> corrected;
  std::multimap<int, std::function<void()>> on_paper;
};

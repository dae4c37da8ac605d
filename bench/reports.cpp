// A report of 10,000 pages: into a PDF file and the other formats, in the preview, and cancelled.
#include <sys/resource.h>
#include <unistd.h>
#include <filesystem>
#include <thread>
#include "figures.h"
#include "key_codes.h"
#include "platform/main_thread.h"
#include "rptout/preview.h"
#include "rptout/run.h"
#include "runner/runner.h"

static double peak_mb() {
  rusage used;
  getrusage(RUSAGE_SELF, &used);
  // Linux gives this in KB. It is the highest value the process has reached and never falls, so
  // what is to be compared has to run in rising order of size.
  return static_cast<double>(used.ru_maxrss) / 1024;
}

// 56 lines a page, as in a list of open invoices.
static void print_pages(report_area& area, int pages) {
  char line[300];
  for (int n = 1; n <= pages * 56 && !area.abort; ++n) {
    std::snprintf(
        line, sizeof line,
        "{{x0}}{{dd=NV,%d}}{%d}{{x9}}12/31/2026{{x21}}Meadowbrook Farm Supply %d{{r58}}%d.50{{r69}}17.25"
        "{{r79}}1,%03d.75",
        n, 100000 + n, n % 977, n % 900, n % 1000);
    rm_rprint({.text = line});
  }
}

static report_area& begin(const std::string& destination) {
  report_area& area = *make_report_area();
  set_page_shape(62, 56, 500);
  area.state.state_flags = report_flag::leave_file_closed;
  rpt_setup(destination.c_str());
  ini_report();
  return area;
}

// The time runs from the setup until report_end returns. An aborted report gives 0, which misses
// any goal for speed.
static double pages_a_second(const std::string& destination, int pages) {
  const double start = now_ms();
  report_area& area = begin(destination);
  print_pages(area, pages);
  rm_rprint(print_kind::report_end);
  return area.abort ? 0 : pages * 1000 / (now_ms() - start);
}

// Esc comes when all pages are spooled and most wait to be drawn.
static double ms_to_cancel(const std::string& destination, int pages) {
  report_area& area = begin(destination);
  print_pages(area, pages);
  const double start = now_ms();
  // Sets the bit that a pressed Esc would set, before report_end is printed. If the report runs to
  // its end all the same, the answer is 1e6 ms, far over the goal.
  current_pws()->pressed_keys |= pressed_key::esc;
  rm_rprint(print_kind::report_end);
  return area.abort ? now_ms() - start : 1e6;
}

static void measure_preview(int pages) {
  PWS* const task = current_pws();
  task->window_dc = create_context(1920, 1080);
  double start = now_ms();
  report_area& area = begin("S");
  // Only two pages exist when the first is painted, so the figure tells how soon something is seen
  // and not how long the whole report takes.
  print_pages(area, 2);
  report_page first;
  area.run->pages->read(0, first);
  preview p{.task = task, .link = std::make_shared<preview_link>(), .look = first.look};
  p.link->pages = area.run->pages;
  take_sheet_size(p);
  paint(p);
  at_most("preview: first page painted", now_ms() - start, "ms", 100);

  print_pages(area, pages - 2);
  arrange(p);
  constexpr int jumps = 100;
  start = now_ms();
  for (int n = 0; n < jumps; ++n) {
    // Each jump moves on by a hundredth of the range, about 100 pages of 10,000, so each paint has
    // to show other pages than the one before.
    p.down.go_to(p.down.range() / jumps * n);
    paint(p);
  }
  at_most("preview: a jump to other pages", (now_ms() - start) / jumps, "ms", 30);
  start = now_ms();
  for (int n = 0; n < jumps; ++n) {
    // Goes a line back each time, from where the last jump ended, near the end of the report.
    p.down.go_to(p.down.at - p.line_height());
    paint(p);
  }
  at_most("preview: a line further", (now_ms() - start) / jumps, "ms", 16);
  start = now_ms();
  // No line from print_pages holds this text, so the search can't end early at a hit.
  find_in_report(*p.link->pages, "nobody's name", 0, 0, false, [](int) { return true; });
  at_most("preview: all pages searched", now_ms() - start, "ms", 1000);
  forget_report();
}

static void measure(const std::string& folder, int pages) {
  // Goes first to bring the peak up to what a PDF of any length needs, here 500 pages of 10,000.
  // What all.pdf adds afterwards is what grows with the pages; a larger report before it would
  // hide that.
  pages_a_second("A;" + folder + "small.pdf", pages / 20);
  const double before = peak_mb();
  at_least("PDF", pages_a_second("A;" + folder + "all.pdf", pages), "pages a second", 200);
  at_most("more memory than for a twentieth of it", peak_mb() - before, "MB", 16);
  at_least("text file", pages_a_second("F;" + folder + "all.txt", pages), "pages a second", 200);
  at_least("csv", pages_a_second("X;" + folder + "all.csv", pages), "pages a second", 200);
  at_least("workbook", pages_a_second("X;" + folder + "all.xlsx", pages), "pages a second", 200);
  at_most("PDF cancelled", ms_to_cancel("A;" + folder + "none.pdf", pages), "ms", 1000);
  at_most("workbook cancelled", ms_to_cancel("X;" + folder + "none.xlsx", pages), "ms", 1000);
  measure_preview(pages);
}

// reports [PAGES]
int main(int count, char** words) {
  const std::string folder = temporary_folder() + "reports" + std::to_string(getpid()) + "/";
  disk_make_folder(folder.c_str());
  start_main_thread(true);
  measure(folder, count > 1 ? std::atoi(words[1]) : 10000);
  // The thread that draws is stopped before the folder it may write to is removed.
  stop_main_thread();
  std::filesystem::remove_all(folder);
  print_worst();
}

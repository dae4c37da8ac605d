// A report of 10,000 pages: into a PDF file and the other formats, in the preview, and cancelled.
#include <sys/resource.h>
#include <unistd.h>
#include <chrono>
#include <filesystem>
#include <thread>
#include "key_codes.h"
#include "platform/main_thread.h"
#include "rptout/preview.h"
#include "rptout/run.h"
#include "runner/runner.h"

static double worst = 1e9;

static void figure(const char* what, double measured, double goal, bool at_least) {
  std::printf("%-44s %9.1f   goal %s %.0f\n", what, measured, at_least ? "at least" : "at most", goal);
  worst = std::min(worst, at_least ? measured / goal : goal / std::max(measured, 0.01));
}

static double now_ms() {
  return std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now().time_since_epoch())
      .count();
}

static double peak_mb() {
  rusage used;
  getrusage(RUSAGE_SELF, &used);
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
  current_pws()->pressed_keys |= pressed_key::esc;
  rm_rprint(print_kind::report_end);
  return area.abort ? now_ms() - start : 1e6;
}

static void measure_preview(int pages) {
  PWS* const task = current_pws();
  task->window_dc = create_context(1920, 1080);
  double start = now_ms();
  report_area& area = begin("S");
  print_pages(area, 2);
  report_page first;
  area.run->pages->read(0, first);
  preview p{.task = task, .link = std::make_shared<preview_link>(), .look = first.look, .sheet_width = 850};
  p.link->pages = area.run->pages;
  p.sheet_length = 1100;
  paint(p);
  figure("preview: first page painted, ms", now_ms() - start, 100, false);

  print_pages(area, pages - 2);
  arrange(p);
  constexpr int jumps = 100;
  start = now_ms();
  for (int n = 0; n < jumps; ++n) {
    p.down.go_to(p.down.range() / jumps * n);
    paint(p);
  }
  figure("preview: a jump to other pages, ms", (now_ms() - start) / jumps, 30, false);
  start = now_ms();
  for (int n = 0; n < jumps; ++n) {
    p.down.go_to(p.down.at - p.line_height());
    paint(p);
  }
  figure("preview: a line further, ms", (now_ms() - start) / jumps, 16, false);
  start = now_ms();
  find_in_report(*p.link->pages, "nobody's name", 0, 0, false, [](int) { return true; });
  figure("preview: all pages searched, ms", now_ms() - start, 1000, false);
  forget_report();
}

static void measure(const std::string& folder, int pages) {
  pages_a_second("A;" + folder + "small.pdf", pages / 20);
  const double before = peak_mb();
  figure("PDF, pages a second", pages_a_second("A;" + folder + "all.pdf", pages), 200, true);
  figure("more memory than for a twentieth of it, MB", peak_mb() - before, 16, false);
  figure("text file, pages a second", pages_a_second("F;" + folder + "all.txt", pages), 200, true);
  figure("csv, pages a second", pages_a_second("X;" + folder + "all.csv", pages), 200, true);
  figure("workbook, pages a second", pages_a_second("X;" + folder + "all.xlsx", pages), 200, true);
  figure("PDF cancelled, ms", ms_to_cancel("A;" + folder + "none.pdf", pages), 1000, false);
  figure("workbook cancelled, ms", ms_to_cancel("X;" + folder + "none.xlsx", pages), 1000, false);
  measure_preview(pages);
}

// reports [PAGES]
int main(int count, char** words) {
  const std::string folder = temporary_folder() + "reports" + std::to_string(getpid()) + "/";
  disk_make_folder(folder.c_str());
  start_main_thread(true);
  measure(folder, count > 1 ? std::atoi(words[1]) : 10000);
  stop_main_thread();
  std::filesystem::remove_all(folder);
  std::printf("worst %.2f\n", worst);
}

// What the spool thread makes of the pages: paper, a text file or a port, csv, a workbook, a web page.
//
// The thread works from its job alone. It shows nothing and asks nothing: it notes why it has failed, and the
// task tells the user.
#pragma once
#include "easel.h"
#include "pieces.h"
#include "spool.h"

enum class output_kind { paper, text, csv, workbook, web_page };

// The characters that the cells of a column cover, from `from` up to `to`.
struct column_span {
  int from, to;
};

struct output_job {
  ~output_job();  // removes what was written and not delivered

  output_kind kind;
  std::shared_ptr<spool> pages;
  std::atomic<int> done{0};           // pages; woken
  std::atomic<bool> whole{false};     // no more pages come
  std::atomic<bool> stop{false};      // nothing more is wanted
  std::atomic<bool> ended{false};     // the thread has; woken. Only then `failure` may be read
  std::atomic<bool> released{false};  // its document is closed
  std::string failure;

  // Paper
  PWS* task = nullptr;
  report_area* area = nullptr;
  std::unique_ptr<easel> painter;

  // Files. They are written under another name beside their place, and take it when they are whole.
  std::string file, draft;  // a port has no draft
  disk_file out = no_file;
  std::uint64_t written = 0;
  std::vector<column_span> columns;  // as the first page has them
  bool from_preview = false;         // its pages were laid out for paper
  int spread = 100;                  // how far apart the columns of a text stand, in percent
};

void run_output(output_job&);  // the thread's work. Each of these is false once `failure` is set, or `stop`
bool write_workbook(output_job&);                   // from all pages
constexpr std::string_view summary_mark = "{{summary}}";  // begins the lines of its second sheet

bool open_output(output_job&, const char* file);
bool deliver_output(output_job&);
bool fail_output(output_job&, int error);  // with the system's reason; always false
std::string draft_name(const std::string& file);

// The lines of the text formats (text_formats.cpp)
character_grid grid_of(std::uint16_t report_flags, int font_size, int chars_per_inch, int lines_per_inch);
character_grid grid_of(const page_look&);
// Letters on paper are narrower than plain characters: where a text would reach into the next one, all
// columns stand wider apart. Gives `spread`, or more if the page needs it.
int spread_for(const report_page&, int spread);
std::string as_text(const report_page&, int spread);
std::string as_csv(const report_page&, std::vector<column_span>& columns);
std::string as_web_page(const report_page&, std::vector<column_span>& columns, bool first);
std::string head_of_web_page(bool across);  // as_web_page puts it before the first page
constexpr char web_page_end[] = "</body>\n</html>\n";

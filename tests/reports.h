// For tests of report output: a company, a folder for its files, and a built-in program that prints what the
// test says. No program of the desktop is ever started: what would be is noted.
#pragma once
#include "books.h"
#include "print_service.h"
#include "pws.h"
#include "rptout/rptout.h"
#include "runner/runner.h"
#include "textops/textops.h"

// Registers a program named TESTED and starts it, so that a test's own function runs as its entry
// 2 with the report area of the current task. While that function prints, the section callback is
// called for headings, footers and final totals. The functions that would open or mail a file note
// it in handed_over instead. The function and the list are static, shared by the callbacks, so a
// new run replaces what the last one left.
struct test_program {
  static inline std::function<void(report_area&)> body;
  static inline std::vector<std::string> handed_over;
  enum { heading = first_section, footer, last };

  static void print(const std::string& text) { rm_rprint({.text = text.c_str()}); }

  static void section(int which) {
    const print_state& state = current_pws()->report_area->state;
    if (which == footer) print("Footer " + std::to_string(state.report_page));
    for (int n = 1; which == last && n <= 3; ++n) print("Total " + std::to_string(n));
    if (which != heading) return;
    const char* titles = "{{x0,a0}}Name{{x30}}Date{{r55}}Amount";
    print("Heading " + std::to_string(state.report_page));
    print(titles);
    lock_title(titles, 1);
  }

  static void run(const std::function<void(report_area&)>& what) {
    body = what;
    handed_over.clear();
    // Returning true tells the report code that the file was opened or mailed. A mail is noted as
    // subject, colon and file.
    report_desktop = {[](const char* file) { return handed_over.push_back(file), true; },
                      [](const char* file, const char* subject, const char*) {
                        return handed_over.push_back(std::string(subject) + ": " + file), true;
                      }};
    runner_register(
        "TESTED", [](int entry) { return entry == 2 ? body(*current_pws()->report_area), 0 : 0; }, section);
    text_copy_max(current_pws()->request_text, "TESTED", 99);
    ASSERT_TRUE(start_program());
  }

  static void begin(report_area& area, const std::string& destination) {
    rpt_setup(destination.c_str());
    ASSERT_FALSE(area.abort) << shown_texts();
    ini_report();
  }

  // Ends as soon as abort is set, so INT32_MAX customers make a report that lasts until it is
  // cancelled.
  static void print_customers(int count) {
    for (int n = 1; n <= count && !current_pws()->report_area->abort; ++n)
      print("{{x0}}{{dd=DO,LINKID=" + std::to_string(n) + "}}{Customer " + std::to_string(n) +
            "}{{x30}}12/31/2024{{r55}}" + std::to_string(n) + ".50");
  }
};

inline std::vector<std::string> files_in(const std::string& folder) {
  std::vector<std::string> names;
  for (const auto& entry : std::filesystem::directory_iterator(folder))
    names.push_back(entry.path().filename());
  std::ranges::sort(names);
  return names;
}

// Runs of blanks as one, lines ended by '|', pages by '#'; empty lines are left out.
inline std::string squeezed(const std::string& text) {
  std::string out;
  for (const char c : text) {
    const bool at_start = out.empty() || out.back() == '|' || out.back() == '#';
    // Blank lines vanish but pages don't: "A  B\r\n\r\nC" becomes "A B|C", while two form feeds in
    // a row give two '#'.
    if (c == '\r' || (c == ' ' && (at_start || out.back() == ' ')) || (c == '\n' && at_start)) continue;
    out += c == '\n' ? '|' : c == '\f' ? '#' : c;
  }
  return out;
}

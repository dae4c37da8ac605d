// A generated report over 100,000 invoices: how many records a second it reads and tests, sorts, and prints.
#include <unistd.h>
#include <filesystem>
#include "alerts/alerts.h"
#include "dataset/dataset.h"
#include "figures.h"
#include "global_record.h"
#include "rptout/rptout.h"
#include "runner/runner.h"
#include "scriptcomp/scriptcomp.h"
#include "tests/fixtures/built.h"
#include "tests/fixtures/zex_programs.h"

// Builds a company with 100,000 invoices, then compiles report programs from text and times their
// print entry. Each program counts its records itself and hands the number over through the bound
// function counted, which puts it into the variable of that name. figure compares it with the
// number expected before it gives a speed, so a report that skips records doesn't pass as fast.
// The company, the binding and the file opener have to be in place before the first figure.
constexpr int invoices = 100'000, customers = 1000;
static std::int64_t counted;

static void figure(const char* what, double goal, std::int64_t expected, const std::string& text,
                   const std::string& output) {
  char error[200];
  zex_program* const p = zex_compile(text.c_str(), error, sizeof error - 1);
  if (!p) {
    std::puts(error);
    std::exit(1);
  }
  zex_run_main(p);
  rpt_setup(("F;" + output).c_str());
  const double start = now_ms();
  zex_run_entry(p, program_entry_number::print);
  const double took = (now_ms() - start) / 1000;
  // Here, with the clock stopped, the program calls counted. It has to happen before the program
  // is freed.
  zex_run_entry(p, program_entry_number::screen_starts);
  zex_free(p);
  if (counted != expected) {
    std::printf("%s: %ld records instead of %ld\n", what, counted, expected);
    std::exit(1);
  }
  // The speed is over all invoices, however few pass the filter: 2 s give 50,000.
  at_least(what, invoices / took, "records/s", goal);
}

// The sample report with another filter, counting the records that pass.
static std::string report_with(const std::string& filter) {
  std::string text = std::string(sample_head) + sample_body;
  const auto replace = [&](const std::string& old_text, const std::string& new_text) {
    // The old text has to occur in the sample. Otherwise find gives npos and replace throws
    // std::out_of_range.
    text.replace(text.find(old_text), old_text.size(), new_text);
  };
  replace("instr($NUMBER OF NV$,$$prompt 01 of rg_report$ of screen$) # 0", filter);
  // The new lines go right behind the labels, so they run first in their parts.
  replace("print_data:\n", "print_data:\nlword passed\npassed = passed + 1\n");
  replace("build_screen:\n", "build_screen:\ncounted(passed)\n");
  return text;
}

// Goes through the invoices by number and enters each in a temporary index, under 14 characters of
// the customer's name with the 8 bytes of its address. The second loop reads them back in that
// order and adds 1 for each total above zero. The longest name, such as "Customer 999", has 12
// characters and fits.
static const char* const sorting = R"zex(
word by_number, by_name
doubleint at
lword passed
screen(entries)
end
entries:
goto tell
goto tell
goto sort
tell:
counted(passed): return
sort:
by_number = open_select(NV): by_name = open_select(NV by temp)
tmpidx(0L, _STRING,14, 0L)
while 1
  at = select(by_number): if at = 0 break
  tmpidx(&$CUSTOMER OF NV->NAME OF NAME$,14, &at,8, 0L)
endwhile
while select(by_name): passed = passed + ($TOTAL OF NV$ > 0): endwhile
)zex";

int main() {
  // The process number keeps two runs at the same time out of each other's files.
  const std::string file = temporary_folder() + "bench_zex" + std::to_string(getpid()) + ".dat",
                    output = file + ".txt";
  if (!kelopen(system_library().c_str()) || !new_company(file.c_str(), "Bench")) return 1;
  const int db = get_global_record()->default_database = static_cast<std::uint16_t>(kelopen(file.c_str()));
  select_database(db);
  std::vector<mlDMA> names;
  for (int n = 0; n < customers; ++n)
    names.push_back(put_name(db, std::to_string(n).c_str(), ("Customer " + std::to_string(n)).c_str()));
  for (int n = 0; n < invoices; ++n)
    put_invoice(db, std::to_string(100'000 + n), names[n * 7 % customers], 46000 + n % 365,
                {n, 1000, 2550, 399, 12000});
  // The plus turns the lambda into a plain function pointer, which works because it captures
  // nothing.
  zex_bind(
      "counted", +[](std::int64_t records) { counted = records; });
  // Answers that the finished report was opened, without opening anything.
  report_desktop.open_file = [](const char*) { return true; };

  // The numbers are all digits, so no record has an X: this measures reading and testing without
  // printing.
  figure("tested by number", 50'000, 0, report_with("instr($NUMBER OF NV$,\"X\") # 0"), output);
  // Customer 7 has the invoices n = 1, 1001 and so on to 99,001, which makes the 100 expected.
  figure("tested by date, total and the customer's name", 50'000, 100,
         report_with("$DATE OF NV$ >= \"01012020\" AND $TOTAL OF NV$ > 0 AND $CUSTOMER OF NV->NAME OF NAME$ "
                     "== \"Customer 7\""),
         output);
  figure("sorted by the customer's name, and read again", 50'000, invoices, sorting, output);
  // The filter 1 is true for each record, so all are printed.
  figure("each printed with a subtotal, into a text file", 25'000, invoices, report_with("1"), output);
  print_worst();
  kelclose(db);
  disk_remove(file.c_str());
  disk_remove(output.c_str());
}

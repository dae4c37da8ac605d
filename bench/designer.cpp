// The report designer: how soon its preview follows a key, how long filing takes with the trial compilation,
// and how a generated report with sorting and subtotals runs beside one that is written by hand.
#include <unistd.h>
#include <filesystem>
#include <fstream>
#include <utility>
#include "figures.h"
#include "global_record.h"
#include "platform/main_thread.h"
#include "reportgen/definition_file.h"
#include "reportgen/generator.h"
#include "reportgen/references.h"
#include "rightskit/rightskit.h"
#include "rptout/rptout.h"
#include "runner/running.h"
#include "screen/screen.h"
#include "station/start.h"
#include "station/station.h"
#include "tests/fixtures/zex_programs.h"

using namespace report_field;

static void add_column(report_definition& d, const char* at, const char* words, const char* shape,
                       const char* name = "") {
  // The new column goes behind the last one. The number is taken before anything is put, because
  // putting `data` changes the count it comes from.
  const int n = d.lines(data) + 1;
  d.put(column, n, at);
  d.put(data, n, words);
  d.put(mask, n, shape);
  d.put(total, n, name);
  d.put(heading, n, words);
}

// Sorting and the break use the same field, so the invoices of a customer stand together and make
// one group. The second item of the subtotal page refers to TOT, the name given to the total of
// the second column, and stands at the same position 45.
static report_definition sales_by_customer() {
  report_definition d;
  d.put(title, 1, "Sales by customer");
  d.put(report_field::file, 1, "SALES");
  add_column(d, "1", "NUMBER OF NV", "'        '");
  add_column(d, "45", "TOTAL OF NV", "#,###,###^##", "TOT");
  d.put(sort_data, 1, "NAME OF NAME");
  subtotal_page& page = d.pages.emplace_back();
  page.put(break_data, 1, "CHANGED(NAME OF NAME)");
  page.put(item_row, 1, "1");
  page.put(item_column, 1, "1");
  page.put(item_data, 1, "OLD(NAME OF NAME)");
  page.put(item_mask, 1, "'                  '");
  page.put(item_row, 2, "1");
  page.put(item_column, 2, "45");
  page.put(item_data, 2, "TOT");
  page.put(item_mask, 2, "#,###,###^##");
  return d;
}

// Typing in the body's columns, until the screen waits for the next key.
static void measure_preview() {
  screen(opened::by_name | opened::beside, 1, 0, "RG REPORT");
  PWS* task = nullptr;
  while (!(task = front_task()) || !waits_for_keys(task)) serve_events(5);
  const auto press = [&](const char* key) {
    send_key(task->task_window, key);
    while (!waits_for_keys(task)) serve_events(0);
  };
  press("Ctrl+PgDown");
  press("Ctrl+PgDown");
  // The empty text sends no character, only Return, which passes over that field.
  for (const char* words : {"1", "NUMBER OF NV", "", "'        '"}) {
    for (const char* c = words; *c; ++c) send_text(task->task_window, std::string(1, *c).c_str());
    press("Return");
  }
  std::vector<double> took;
  for (int n = 0; n < 200; ++n) {
    const double start = now_ms();
    // A blank comes at n = 0, 20, 40 and so on, 10 times in 200 keys; the others are an x. The
    // clock runs until the task waits for keys again, so the work that the key sets off is
    // included.
    send_text(task->task_window, n % 20 ? "x" : " ");
    while (!waits_for_keys(task)) serve_events(0);
    took.push_back(now_ms() - start);
  }
  std::ranges::sort(took);
  // Index 190 of the 200 sorted times: nine keys may be slower without touching the figure.
  at_most("from a key to its preview", took[took.size() * 95 / 100], "ms", 16);
}

// The clock covers building and resolving the definition, generating the program, writing the file
// and compiling the text. Reading the lookup comes before it and isn't counted.
static void measure_filing(int db, const std::string& path) {
  const data_lookup lookup = read_lookup(db);
  const double start = now_ms();
  report_definition d = sales_by_customer();
  resolve_definition(d, lookup, db);
  const std::string text = definition_text(d) + program_text(make_program(d, lookup, db));
  const disk_file f = disk_open(path.c_str(), file_mode::create | file_mode::truncate);
  disk_write(f, 0, text.data(), text.size());
  disk_flush(f);
  disk_close(f);
  char error[200];
  zex_program* const p = zex_compile(text.c_str(), error, sizeof error - 1);
  if (!p) {
    std::puts(error);
    std::exit(1);
  }
  zex_free(p);
  at_most("filing, with the trial compilation", now_ms() - start, "ms", 100);
  disk_remove(path.c_str());
}

// Gives the milliseconds of the print entry alone; compiling, the main part and the setup of the
// output come before the clock starts. A text that doesn't compile ends the whole benchmark with
// its error.
static double run(const std::string& text, const std::string& output) {
  char error[200];
  auto started = std::make_unique<running_program>();
  started->compiled.reset(zex_compile(text.c_str(), error, sizeof error - 1));
  // Taken before the move below, which leaves `started` empty.
  zex_program* const p = started->compiled.get();
  if (!p) {
    std::puts(error);
    std::exit(1);
  }
  attach(std::move(started));
  zex_run_main(p);
  rpt_setup(("F;" + output).c_str());
  const double start = now_ms();
  zex_run_entry(p, program_entry_number::print);
  const double took = now_ms() - start;
  forget_report();
  // The area's pointer is cleared before the program is deleted, so the area doesn't keep a
  // dangling pointer when the next run attaches its own.
  delete std::exchange(make_report_area()->program, nullptr);
  return took;
}

static void measure_report(int db, const std::string& output) {
  constexpr int invoices = 100'000, customers = 1000;
  std::vector<mlDMA> names;
  for (int n = 0; n < customers; ++n)
    names.push_back(put_name(db, std::to_string(n).c_str(), ("Customer " + std::to_string(n)).c_str()));
  // 7 and 1000 have no common factor, so each customer gets exactly 100 invoices, and neighbouring
  // ones belong to different customers: 0, 7, 14. The sort therefore has real work to do.
  for (int n = 0; n < invoices; ++n)
    put_invoice(db, std::to_string(100'000 + n), names[n * 7 % customers], 46000 + n % 365,
                {n, 1000, 2550, 399});
  std::string by_hand = std::string(sample_head) + sample_body;
  const std::string filter = "instr($NUMBER OF NV$,$$prompt 01 of rg_report$ of screen$) # 0";
  // The filter reads a prompt of a screen, which this run doesn't open, so a constant takes its
  // place. If the sample no longer held this text, find() would give npos and replace() would
  // throw.
  by_hand.replace(by_hand.find(filter), filter.size(), "1");
  const data_lookup lookup = read_lookup(db);
  report_definition d = sales_by_customer();
  resolve_definition(d, lookup, db);
  // The two runs follow in the order of their declaration, with the same output path. The goal is
  // relative: if the one by hand takes 400 ms, the generated one may take 800.
  const double hand = run(by_hand, output),
               generated = run(program_text(make_program(d, lookup, db)), output);
  print_figure("100,000 invoices, written by hand", hand, "ms");
  at_most("the same generated, sorted by customer", generated, "ms", 2 * hand);
}

int main() {
  const std::filesystem::path folder = temporary_folder() + "bench_designer" + std::to_string(getpid());
  std::filesystem::create_directories(folder);
  // Two steps up from the program's own path, so it has to lie one folder below the one that holds
  // bin.
  const auto built = std::filesystem::read_symlink("/proc/self/exe").parent_path().parent_path();
  setenv("XDG_CONFIG_HOME", folder.c_str(), 1);
  // The unnamed stream is destroyed at the end of this statement, so the file is complete before
  // the command below is started.
  std::ofstream(configuration_folder() + "station.ini")
      << "SYSTEM LIBRARY=" << (built / "bin/QUORVALD.LIB").string() << '\n';
  const std::string make =
      (built / "bin/kelmar").string() + " --new-company '" + folder.string() + "' >/dev/null";
  if (std::system(make.c_str()) || !start_station({.company = folder / "company.dat", .headless = true}))
    return 1;
  report_desktop.open_file = [](const char*) { return true; };
  if (!create_administrator("ANNA", "secret") || !sign_on("ANNA", "secret")) return 1;
  measure_filing(company_slot, folder / "SALES.R$G");
  measure_report(company_slot, folder / "out.txt");
  measure_preview();
  print_worst();
  // _Exit neither flushes the output nor runs destructors, so the printed figures are flushed by
  // hand and the folder is removed first.
  std::fflush(stdout);
  std::filesystem::remove_all(folder);
  std::_Exit(0);
}

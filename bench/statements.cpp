// A year's income statement with two columns over 1,000,000 posting lines, against the balance report of a
// plain text ledger on the same lines, in the same run. Then how soon Esc stops it.
#include <sys/resource.h>
#include <unistd.h>
#include <chrono>
#include <filesystem>
#include <fstream>
#include <thread>
#include "dataset/dataset.h"
#include "figures.h"
#include "fstmt1/fstmt1.h"
#include "fstmt2/fstmt2.h"
#include "global_record.h"
#include "key_codes.h"
#include "pws.h"
#include "record/record.h"
#include "slotio/items.h"
#include "tables/gl.h"
#include "tables/statement_form.h"
#include "tables/tj.h"

namespace {

constexpr int documents = 250'000, lines_each = 4, accounts = 120;

double now() { return now_ms() / 1000; }
double memory_mb() {
  // The second number in statm is the resident pages. Unlike a peak it can fall again, so it is
  // read right before and after the build.
  long pages = 0, resident = 0;
  std::ifstream("/proc/self/statm") >> pages >> resident;
  return static_cast<double>(resident) * static_cast<double>(sysconf(_SC_PAGESIZE)) / 1e6;
}

std::vector<std::pair<std::string, mlDMA>> make_accounts(int db) {
  std::vector<std::pair<std::string, mlDMA>> all;
  for (int n = 0; n < accounts; ++n) {
    // Runs from 1000 in steps of 50 to 6950. The pair keeps both names of an account: the text
    // needs its number, the posting lines its record.
    const std::string number = std::to_string(1000 + n * 50);
    record_buffer* r = rcalc(db, dadfil(db, gl::table));
    occ_put_text2(r, gl::text::number, 1, number.c_str());
    occ_put_text2(r, gl::text::name, 1, ("Account " + number).c_str());
    all.emplace_back(number, rcwrtd(db, r));
  }
  return all;
}

// Each document once in the company, and once in the text. The days come in order, as in a real year.
void fill(int db, const std::string& text) {
  const auto chart = make_accounts(db);
  const std::uint16_t first = date_text_to_day("01012026");
  const int table = dadfil(db, tj::table);
  std::ofstream out(text);
  // A fixed seed gives the same year in each run.
  std::uint32_t seed = 1;
  const auto any = [&](int below) {
    // Dividing by 256 leaves at most 24 bits, so the value fits an int and is never negative; it
    // also drops the low bits, which vary least.
    return static_cast<int>((seed = seed * 1664525 + 1013904223) / 256 % below);
  };
  // n is counted up inside the batch, 500 documents to a transaction.
  for (int n = 0; n < documents;) {
    all_or_nothing(db, [&] {
      for (int k = 0; k < 500 && n < documents; ++k, ++n) {
        // Spreads the documents evenly from day 0 to day 364: number 125,000 falls on day 182, the
        // last one on December 31.
        const int day = static_cast<int>(365LL * n / documents);
        char date[12];
        date_day_to_mmddyyyy(static_cast<std::uint16_t>(first + day), date);
        out << "2026-" << std::string(date, 2) << "-" << std::string(date + 2, 2) << " document " << n
            << "\n";
        record_buffer* r = rcalc(db, table);
        std::string amounts;
        int rest = 0;
        for (int line = 1; line <= lines_each; ++line) {
          const auto& [number, account] = chart[any(accounts)];
          // The last line takes the opposite of the others' sum, so a document comes to zero, as
          // the ledger demands. After 500, -200 and 100 it is -400.
          const int cents = line < lines_each ? any(200000) - 100000 : -rest;
          rest += cents;
          occ_put_value(r, tj::value::account, line, account);
          amounts += (line > 1 ? "\xFF" : "") + std::to_string(cents);
          char sum[30];
          // The sign is written on its own because the division loses it for less than a whole
          // unit: -50 cents gives 0 and 50, and has to read -0.50.
          std::snprintf(sum, sizeof sum, "%s%d.%02d", cents < 0 ? "-" : "", std::abs(cents) / 100,
                        std::abs(cents) % 100);
          out << "  " << number << "  $" << sum << "\n";
        }
        occ_put_text(r, tj::text::amount, 0, amounts.c_str());
        put_fixed_int(r, tj::fixed::kind, tj::kind::entry);
        put_fixed_int(r, tj::fixed::date, first + day);
        rcwrtd(db, r);
        out << "\n";
      }
      return true;
    });
  }
}

double build(int db, bool* built) {
  const mlDMA form =
      index_cursor(db, statement_form::table, statement_form::index::name).is("INCOME STATEMENT").first();
  ask_statement(form, date_text_to_day("12312026"), "");
  const double start = now();
  *built = fin_1(db, record_ptr(rcred(db, form)).get());
  // Fetches the rows until there are none, so the time covers the whole statement and not just its
  // preparation.
  for (statement_row row; get_famt(&row);) {
  }
  return now() - start;
}

}

int main() {
  // Two folders up from the program itself, so that the library is found in bin beside it wherever
  // the bench is started from.
  const auto built_in = std::filesystem::read_symlink("/proc/self/exe").parent_path().parent_path();
  const std::string folder =
                        std::filesystem::temp_directory_path() / ("statements" + std::to_string(getpid())),
                    file = folder + "/company.dat", text = folder + "/year.ledger";
  std::filesystem::create_directories(folder);
  if (!kelopen((built_in / "bin/QUORVALD.LIB").c_str()) || !new_company(file.c_str(), "Bench")) return 1;
  int db = kelopen(file.c_str());
  select_database(db);
  add_standard_forms(db);
  fill(db, text);
  kelclose(db);  // nothing of the year is in memory any longer
  db = kelopen(file.c_str());
  select_database(db);

  const double start = now();
  // The end date is the first day that no longer counts, so December 31 is still in the balance.
  const int failed =
      std::system(("ledger -f " + text + " bal -b 2026-01-01 -e 2027-01-01 > /dev/null").c_str());
  const double peer = now() - start, before = memory_mb();
  bool built = false;
  // The order matters: memory is read after the first build and before the second, so it shows
  // what one statement adds.
  const double first = build(db, &built), grown = memory_mb() - before, again = build(db, &built);
  if (failed || !built) {
    std::printf("ledger failed, or nothing was built\n");
    return 1;
  }
  print_figure("a text ledger, 1,000,000 lines", peer, "s");
  print_figure("income statement, first time", first, "s");
  print_figure("again", again, "s");
  at_least("faster than the ledger, first time", peer / first, "times", 10);
  at_most("memory that it has added", grown, "MB", 100);

  PWS* const task = current_pws();
  double pressed = 0;
  // Presses Esc from a second thread, 50 ms into the build that runs in this one. The join comes
  // before pressed is read, so its value is there.
  std::thread user([&] {
    std::this_thread::sleep_for(std::chrono::milliseconds(50));
    pressed = now();
    task->pressed_keys |= pressed_key::esc;
  });
  build(db, &built);
  user.join();
  // A statement that was built to its end hasn't been stopped and gives 1e6 ms, which misses the
  // goal.
  at_most("until Esc has stopped it", built ? 1e6 : (now() - pressed) * 1000, "ms", 50);
  print_worst();
  kelclose(db);
  std::filesystem::remove_all(folder);
  return 0;
}

// A firm of ten years against the company that ./run makes, after three months: signing on, opening any
// screen, finding and filing take at most twice as long, and a station keeps below 200 MB.
//
// Ten years are 500,000 documents: copies of those of the three months, each with its journal record.
#include <sys/resource.h>

#include "bookkit/bookkit.h"
#include "bookkit/company.h"
#include "figures.h"
#include "record/keeping.h"
#include "slotio/items.h"
#include "tables/bq.h"
#include "tables/cd.h"
#include "tables/cr.h"
#include "tables/jn.h"
#include "tables/ko.h"
#include "tables/nv.h"
#include "tables/py.h"
#include "tables/tj.h"
#include "tables/vb.h"
#include "tests/fixtures/session.h"

namespace {

constexpr int documents = 500'000;

struct kind {
  const char* table;
  bool has_journal = true;
};
constexpr kind kinds[] = {{nv::table}, {vb::table}, {cr::table},        {cd::table},
                          {jn::table}, {py::table}, {ko::table, false}, {bq::table, false}};

std::vector<mlDMA> all_of(int db, const char* table) {
  std::vector<mlDMA> all;
  for_each_record(db, table, [&](const record_buffer* r) { all.push_back(head_of(r)->address); });
  return all;
}

// Its date goes back with its number, to the first of the ten years.
void copy_document(int db, const kind& of, mlDMA original, int n, int copies) {
  const int days = 92 + n * 3560 / copies;
  const record_ptr from(rcred(db, original)), copy(rcalc(db, dadfil(db, of.table)));
  rccpy(from.get(), copy.get());
  occ_put_text(copy.get(), 1, 1, (text_in(from.get(), 1) + "-" + std::to_string(n)).c_str());
  const mlDMA address = rcwrt(db, copy.get());
  if (!of.has_journal) return;
  const record_ptr journal(rcred(db, occ_value(from.get(), 1, 1)));
  if (!journal) return;
  const record_ptr posted(rcalc(db, dadfil(db, tj::table)));
  rccpy(journal.get(), posted.get());
  occ_put_value(posted.get(), tj::value::document, 1, address);
  put_fixed_int(posted.get(), tj::fixed::date, fixed_int(journal.get(), tj::fixed::date) - days);
  occ_put_value(copy.get(), 1, 1, rcwrt(db, posted.get()));
  rcwrt(db, copy.get());
}

void let_ten_years_pass(sample_company& firm) {
  const int db = firm.open();
  std::size_t count = 0;
  for (const kind& of : kinds) count += all_of(db, of.table).size();
  const int copies = documents / static_cast<int>(count);
  in_one_run([&] {
    for (const kind& of : kinds)
      for (const mlDMA original : all_of(db, of.table))
        for (int n = 1; n <= copies; n += 100)
          all_or_nothing(db, [&] {
            for (int k = n; k < n + 100 && k <= copies; ++k) copy_document(db, of, original, k, copies);
            return true;
          });
    return true;
  });
  firm.close();
}

struct deed {
  const char* what;
  std::string steps;  // played so often
  int times = 1;
};

double seconds(const sample_company& firm, const deed& d) {
  std::string steps = "today ELY\n";  // in January payroll waits until its totals are reposted
  for (int n = 0; n < d.times; ++n) steps += d.steps;
  const double begun = now_ms();
  if (const std::string said = firm.play(steps); !said.empty()) throw std::runtime_error(said);
  return now_ms() - begun;
}

// Starting takes some 100 ms, give or take 10: what is played in a few has to be played often.
std::vector<deed> deeds() {
  constexpr int often = 25;
  std::vector<deed> all{{"signing on", ""}};
  for (const char* screen : {"NV", "KO", "QUOTE", "CR", "BQ", "VB", "CD", "PY", "TIMETICKET", "JOB", "JN",
                             "IC", "AR", "AP", "INVENTORY", "GL", "MEMORIZED", "PRT115", "STATEMENT"})
    all.push_back({screen, std::string("open ") + screen + "\nclose\n", often});
  all.push_back({"the last invoices, one by one", "open NV\n" + std::string("press F2 x10\nclose\n"), often});
  all.push_back(
      {"an invoice by its number", "open NV\ngo NV\nenter 1005\nexpect @ = Select:\nclose\n", often});
  all.push_back(
      {"a customer's invoices", "open NV\ntype BAKER\npress F4 F3 F3\nexpect @ = Select:\nclose\n", often});
  all.push_back({"the list of invoices", "open NV\npress Shift+F3\npress Esc\nclose\n", often});
  all.push_back(
      {"an invoice filed", "open NV\nenter BAKER | | 1 | MULCH\npress F10\nexpect NM empty\nclose\n", often});
  return all;
}

void compare(const sample_company& young, const sample_company& old) {
  double start[2] = {};
  for (const deed& d : deeds()) {
    double best[2] = {1e9, 1e9};
    for (int round = 0; round < 3; ++round)
      for (const bool aged : {false, true}) best[aged] = std::min(best[aged], seconds(aged ? old : young, d));
    if (d.steps.empty()) std::ranges::copy(best, start);
    for (const bool aged : {false, true})
      if (!d.steps.empty()) best[aged] = std::max((best[aged] - start[aged]) / d.times, 1.);
    std::printf("%-40s %7.1f ms, after ten years %7.1f ms\n", d.what, best[0], best[1]);
    at_most(d.what, best[1] / best[0], "times", 2);
  }
  rusage used{};
  getrusage(RUSAGE_CHILDREN, &used);
  at_most("memory of a station", static_cast<double>(used.ru_maxrss) / 1024, "MB", 200);
  print_worst();
}

}

int main(int count, char** words) {
  sample_company young, old;
  if (count == 3) {
    young.file = words[1];
    old.file = words[2];
    compare(young, old);
    return 0;
  }
  if (const std::string said = young.run("--worked-company worked"); !said.empty())
    throw std::runtime_error(said);
  young.file = young.folder / "worked" / "company.dat";
  seconds(young, {"the administrator comes", ""});
  std::filesystem::copy_file(young.file, old.file, std::filesystem::copy_options::overwrite_existing);
  const double begun = now_ms();
  let_ten_years_pass(old);
  print_figure("ten years pass in", (now_ms() - begun) / 1000, "s");
  std::fflush(stdout);

  // A station counts the memory of whoever starts it as its own. This process has grown by now, so another
  // one starts them.
  const std::string self = std::filesystem::read_symlink("/proc/self/exe");
  return std::system(("'" + self + "' '" + young.file + "' '" + old.file + "'").c_str());
}

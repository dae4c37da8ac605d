// How fast invoices are filed, from the key to the next invoice on a painted screen; and how many one station
// gets done in a second, and four at once. The books take one invoice at a time, so stations gain by what
// they do before that: they are measured entering each invoice at no typing time, and again with copies.
#include <sys/wait.h>

#include <chrono>

#include "alerts/alerts.h"
#include "corekit/corekit.h"
#include "dataset/dataset.h"
#include "keyin/keyin.h"
#include "modules/document/records.h"
#include "platform/drawing.h"
#include "rightskit/rightskit.h"
#include "screen/screen.h"
#include "tables/inventory.h"
#include "tests/fixtures/session.h"

namespace {

// The program has two roles. Started plainly, it files invoices in its own process and times them,
// then forks stations that run the same binary again with three words behind its name, which sends
// main into be_station. A station answers only by its exit status; what it has filed is told by
// counting the invoice table before and after. open_screen has to come first in either role, as
// the other functions work on the task, database and screen that it sets up.
constexpr double seconds_together = 2;
global_record& global = *get_global_record();
// The smallest ratio of goal to measured time: below 1 a goal is missed, as 20 / 25 gives 0.8. It
// starts far above any real ratio, so the first measure replaces it.
double worst = 1e9;

// In seconds. On Linux the steady clock is the same for all processes, so a start handed to a
// station means the same moment there.
double now() {
  return std::chrono::duration<double>(std::chrono::steady_clock::now().time_since_epoch()).count();
}

// The screen NV in the calling task, painted into memory.
void open_screen(const std::string& company) {
  global.default_font_size = global.second_font_size = 16;
  std::strcpy(global.default_face, "ARIAL");
  load_looks();
  load_modules(modules_folder().c_str());
  kelopen(system_library().c_str());
  global.main_database = global.default_database = static_cast<std::uint16_t>(kelopen(company.c_str()));
  keep_tables();
  select_database(global.main_database);
  sign_on("ANNA", "secret");
  PWS* task = current_pws();
  task->work_record = rctmp();
  screen(opened::by_name | opened::functions_only, 1, 0, "NV");
  task->lower(flag::driven);
  task->output_dc = task->window_dc = create_context(1024, 700);
  task->page_byte = 1;
  call_export("nv", "ini", "");
  scrndspl(7);
}

// Does what Enter in a field would: the text goes into the edit buffer and the field, the task is
// marked as changed just while the field's function runs, and the repainting counts in the time of
// an entered invoice.
void type(const char* label, int line, const std::string& text, const char* function) {
  PWS* task = current_pws();
  const field at{static_cast<std::uint16_t>(find_label(label))};
  at.go(line);
  at.put(text_copy_max(task->edit_text, text.c_str(), 99), line);
  task->lower(flag::jump);
  task->raise(flag::changed);
  task->reqevent = task->curevent = field_event::enter;
  call_export("nv", function, "");
  task->lower(flag::changed);
  redisplay();
}

std::vector<std::string> plain_items() {
  constexpr std::int64_t special = inventory::flags::no_stock | inventory::flags::mark_required;
  const int db = current_database();
  std::vector<std::string> items;
  for (mlDMA at = mlfirst(db, global.tables[T_ITEM][db].number); at; at = mlget(db, at, 1))
    if (const record_ptr item{rcred(db, at)}; !(fixed_int(item.get(), inventory::fixed::flags) & special))
      items.push_back(text_in(item.get(), inventory::text::number));
  return items;
}

void enter_invoice(int lines) {
  static const std::vector<std::string> items = plain_items();
  call_export("nv", "clear", "");
  type("NM", 1, "CASH", "name");
  for (int line = 1; line <= lines; ++line) {
    type("QO", line, "0.01", "quantity");
    type("IN", line, items[line % items.size()], "inventory");
  }
  unhelp();
}

// The copy stays on the screen to be filed next.
void file_and_copy() {
  current_pws()->last_key = key::alt_f1 + 9;
  // Laid ready before the call, since the question comes up while savefile runs.
  answer_next("Y");
  call_export("nv", "savefile", "");
  redisplay();
}

int filed() {
  int count = 0;
  const int db = current_database();
  for (mlDMA at = mlfirst(db, global.tables[T_INVOICE][db].number); at; at = mlget(db, at, 1)) ++count;
  return count;
}

void time_filing(int lines, int rounds, double goal) {
  enter_invoice(lines);
  const int before = filed();
  std::vector<double> times;
  for (int n = 0; n < rounds; ++n) {
    const double start = now();
    file_and_copy();
    times.push_back((now() - start) * 1000);
  }
  // Checked after the clock has stopped: each round must have added one invoice, and the journal
  // record must hold at least 60 entries for 20 lines.
  if (filed() != before + rounds) throw std::runtime_error("not filed: " + take_shown().back().text);
  const int db = current_database();
  const record_ptr journal(rcred(db, mlfirst(db, global.tables[T_TJ][db].number)));
  if (occ_count(journal.get(), 1) < 3 * lines) throw std::runtime_error("its lines weren't posted");
  std::sort(times.begin(), times.end());
  std::printf("an invoice of %3d lines %22.2f ms    goal %.0f\n", lines, times[rounds / 2], goal);
  worst = std::min(worst, goal / times[rounds / 2]);
}

int be_station(const char* company, double start, bool copies) {
  open_screen(company);
  enter_invoice(20);
  // A station that is late would file for less than the full time and spoil the figure; its status
  // 1 makes per_second throw.
  if (now() > start) return 1;
  usleep(static_cast<useconds_t>((start - now()) * 1e6));
  while (now() < start + seconds_together) {
    file_and_copy();
    // The first invoice was entered before the start; from here on, entering falls within the
    // measured time.
    if (!copies) enter_invoice(20);
  }
  return 0;
}

double per_second(const std::string& company, int stations, const char* work) {
  const std::string start = std::to_string(now() + 2);
  const int before = filed();
  // The child replaces itself at once by a fresh program, so it doesn't work on with the books its
  // parent has open. _exit is reached only if that fails, with a status that isn't 0.
  for (int n = 0; n < stations; ++n)
    if (!fork()) _exit(execl("/proc/self/exe", "station", company.c_str(), start.c_str(), work, nullptr));
  for (int status; wait(&status) > 0;)
    if (status) throw std::runtime_error("a station has failed, or wasn't ready in time");
  return (filed() - before) / seconds_together;
}

}

int main(int count, char** words) {
  if (count == 4) _exit(be_station(words[1], std::atof(words[2]), !std::strcmp(words[3], "copies")));
  const sample_company company;
  company.play("");
  setenv("XDG_CONFIG_HOME", company.folder.c_str(), 1);
  open_screen(company.file);
  time_filing(20, 51, 20);
  time_filing(500, 7, 300);
  const double one = per_second(company.file, 1, "entered"), four = per_second(company.file, 4, "entered");
  std::printf("entered and filed, one station %15.0f a second\n", one);
  std::printf("entered and filed, four stations %13.0f a second    goal %.0f\n", four, 2 * one);
  std::printf("only copies, one station %21.0f a second\n", per_second(company.file, 1, "copies"));
  std::printf("only copies, four stations %19.0f a second\n", per_second(company.file, 4, "copies"));
  if (const std::string faults = company.check(); !faults.empty()) throw std::runtime_error(faults);
  // Four stations are to file twice what one does: 180 against 100 gives 0.9.
  std::printf("worst %.2f\n", std::min(worst, four / one / 2));
  PutPWS(nullptr);
}

// Screens in their tasks: how long one takes to open, a key to show, and what open screens cost while nobody
// types.
#include <sys/resource.h>
#include <filesystem>
#include "alerts/alerts.h"
#include "figures.h"
#include "global_record.h"
#include "key_codes.h"
#include "keyin/key_queue.h"
#include "platform/main_thread.h"
#include "record/record.h"
#include "screen/screen.h"
#include "slotio/slotio.h"
#include "station/main_window.h"
#include "tables/dd.h"
#include "tables/screen.h"

using columns = ::screen::text;
static global_record& global = *get_global_record();

static double seconds(const timeval& t) { return static_cast<double>(t.tv_sec) + t.tv_usec / 1e6; }
// Adds user and system time of the whole process, so the work of the screens' own threads counts
// along with that of the main thread.
static double processor_time() {
  rusage used;
  getrusage(RUSAGE_SELF, &used);
  return seconds(used.ru_utime) + seconds(used.ru_stime);
}

constexpr int prompts = 100;

// Lays the prompts out in four columns 250 apart and rows 26 apart: n = 5 has its label at 260, 36
// and its mask at 330, 36. The last mask, n = 99, ends at 990 across and 656 down, inside the 1024
// by 700 that main sets. Returns false when the record isn't written.
static bool put_screen(int db) {
  record_buffer* r = rcalc(db, dd::table);
  put_fixed_int(r, dd::fixed::type, dd::type::screen);
  put_fixed_int(r, dd::fixed::number, 16010);
  put_fixed_int(r, ::screen::fixed::first_prompt, 1);
  occ_put_text(r, columns::name, 1, "LARGE");
  const auto column = [r](int field, auto item) {
    for (int n = 0; n < prompts; ++n) occ_put_text2(r, field, n + 1, item(n).c_str());
  };
  const auto number = [](int v) { return std::to_string(v); };
  column(columns::patch_text, [&](int n) { return "Field " + number(n); });
  column(columns::patch_x, [&](int n) { return number(10 + n % 4 * 250); });
  column(columns::patch_y, [&](int n) { return number(10 + n / 4 * 26); });
  column(columns::patch_width, [&](int) { return number(70); });
  column(columns::patch_depth, [&](int) { return number(22); });
  column(columns::picture, [&](int) { return std::string("~"); });
  column(columns::mask_x, [&](int n) { return number(80 + n % 4 * 250); });
  column(columns::mask_y, [&](int n) { return number(10 + n / 4 * 26); });
  column(columns::mask_width, [&](int) { return number(160); });
  column(columns::mask_depth, [&](int) { return number(22); });
  return rcwrtd(db, r) != 0;
}

static void serve_until(const std::function<bool()>& done) {
  while (!done()) serve_events(1);
}

// The flag alone won't do: just after put_key it may still stand from before, while the key lies
// in the queue. So the queue has to be empty too, read under its lock because another thread takes
// keys from it. No task counts as not idle.
static bool is_idle(PWS* task) {
  if (!task || !task->has(flag::waiting_for_keys)) return false;
  const lock_scope hold(task->key_lock);
  return !task->key_count;
}

// Gives back the new task once it waits for keys, so the time around this call runs until the user
// could type. The screen stays open.
static PWS* open_screen() {
  screen(opened::by_name, 1, 0, "LARGE");
  PWS* task = current_pws()->child_pws;
  serve_until([=] { return is_idle(task); });
  return task;
}

int main() {
  put_log_into("/dev/null");
  const std::string file = std::filesystem::temp_directory_path() / ("large" + std::to_string(clock_ms()));
  // The order matters: the main thread runs before the database is made, and the file is made
  // before it is opened. The first failure ends the program with 1.
  if (!start_main_thread(true) || !make_filled_database(file.c_str(), put_screen) || !kelopen(file.c_str()))
    return 1;
  global.default_font_size = global.second_font_size = 16;
  std::strcpy(global.default_face, "ARIAL");
  global.base_width = 1024;
  global.base_height = 700;
  load_looks();
  if (!open_main_window([] {})) return 1;

  std::vector<double> opened;
  PWS* task = nullptr;
  for (int n = 0; n < 10; ++n) {
    const double begun = now_ms();
    task = open_screen();
    opened.push_back(now_ms() - begun);
  }
  std::sort(opened.begin(), opened.end());
  // Of ten sorted times this is the second longest, so a single stray one doesn't decide.
  at_most("a screen of 100 prompts opens", opened[8], "ms", 50);

  std::vector<double> typed;
  for (int n = 0; n < 500; ++n) {
    const double begun = now_ms();
    // Nine letters, a to i, then Enter: the 500 keys fill 50 fields.
    put_key(task, {static_cast<std::uint16_t>(n % 10 == 9 ? key::enter : 'a' + n % 10)});
    while (!is_idle(task)) thread_sleep(0);
    // The clock stops before events are served, so the figure holds what the task does with the
    // key and not what the main thread does afterwards.
    typed.push_back(now_ms() - begun);
    serve_events(0);
  }
  std::sort(typed.begin(), typed.end());
  // Index 500 * 99 / 100 = 495 leaves out the four slowest keys.
  at_most("a key shows in its field", typed[typed.size() * 99 / 100], "ms", 5);

  // Works off what the typing left behind, so that it doesn't count as cost of the idle screens.
  serve_events(100);
  const double used = processor_time(), begun = now_ms();
  while (now_ms() - begun < 3000) serve_events(3000);
  // Processor seconds over 3 seconds, as a percentage: 0.03 s used gives 1.
  at_most("10 open screens while nobody types", 100 * (processor_time() - used) / 3, "% of a core", 1);
  disk_remove(file.c_str());
  print_worst();
  std::fflush(stdout);
  // Ends at once, without destructors, while ten screens are still open. _Exit need not write out
  // buffered output, hence the flush before it.
  std::_Exit(0);
}

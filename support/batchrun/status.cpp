// The status line of a run, and what it tells about itself.
#include <filesystem>
#include "batchrun.h"
#include "global_record.h"
#include "screen/screen.h"
#include "slotio/slotio.h"

// show_in returns quietly when this is false, so a run without a screen can call the status
// functions all the same.
static bool has_screen(const PWS* task) {
  return is_valid(task->screen_record) && task->work_record && !task->has(flag::driven) &&
         !task->has(flag::ended);
}

static void show_in(std::initializer_list<const char*> labels, const char* text) {
  PWS* const task = current_pws();
  if (!has_screen(task)) return;
  const lock_scope hold(task->dc_lock);
  for (const char* label : labels) {
    const int line = find_label(label);
    if (!line) continue;
    occ_put_text(0, line, 0, text);
    if (task->output_dc) prompt(prompt_op::normal | prompt_op::data, line);
    return;
  }
}

void show_status(const char* text) { show_in({"@L", "@"}, text); }
void show_count(const char* text) { show_in({"@P"}, text); }

const char* run_info(int what) {
  // Read once, at the first call, and kept as long as the process, so the pointer given stays
  // good. A failed read leaves it empty.
  static const std::string program_file = [] {
    std::error_code failed;
    return std::filesystem::read_symlink("/proc/self/exe", failed).string();
  }();
  if (what == run_fact::user) return get_global_record()->user_name;
  return what == run_fact::program_file ? program_file.c_str() : "";
}

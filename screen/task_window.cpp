// The window of a task, as large as its screen wants it.
#include "global_record.h"
#include "interpreter.h"
#include "screen.h"
#include "slotio/slotio.h"
#include "station/station.h"
#include "tables/screen.h"
#include "textops/textops.h"

using columns = ::screen::text;

// What the menu calls the screen; without an entry there, its own name.
static const char* title_of(const PWS* task) {
  const record_buffer* menu = get_global_record()->menu_record;
  const int length = text_length(task->screen_name);
  if (menu && length)
    for (int n = 1; n <= occ_count(menu, columns::command); ++n) {
      const char* command = occ_text(menu, columns::command, n);
      if (!text_compare_n_nocase(command, task->screen_name, length) &&
          std::strchr("/, \xFF", command[length]))
        return occ_text(menu, columns::patch_text, n);
    }
  return task->screen_name;
}

// Prompts lie as the window's size wants it. What functions have hidden stays hidden.
static void fit_prompts(PWS* task, int across, int down) {
  if (task->scale_x == across && task->scale_y == down) return;
  std::vector<std::uint8_t> hidden;
  for (int n = 1; n <= task->maxprompt; ++n) hidden.push_back(task->entry(n)->hidden);
  nullscreenarrays(task->screen_record);
  for (int n = 1; n <= task->maxprompt && n <= static_cast<int>(hidden.size()); ++n)
    if (hidden[n - 1]) task->entry(n)->hidden = hidden[n - 1];
}

void open_task_window(PWS* task) {
  if (task->task_window) return;
  const int across = task->scale_x, down = task->scale_y;
  if (!*task->caption) text_copy_max(task->caption, title_of(task), 59);
  task->lower(flag::window_made);
  post_window_command(task, window_command::make);
  wait_until(&task->paint_flags, [task] { return task->has(flag::window_made); });
  fit_prompts(task, across, down);
}

void close_task_window(PWS* task) {
  if (!task->task_window) return;
  post_window_command(task, window_command::close);
  wait_until(&task->task_window, [task] { return !task->task_window; });
}

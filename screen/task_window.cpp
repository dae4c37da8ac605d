// The window of a task, as large as its screen wants it.
#include "global_record.h"
#include "interpreter.h"
#include "platform/drawing.h"
#include "prompt_table.h"
#include "screen.h"
#include "slotio/slotio.h"
#include "station/station.h"
#include "tables/screen.h"
#include "textops/textops.h"

using columns = ::screen::text;

// What the menu calls the screen. Without an entry there, a popup goes by the name of the screen below it, others
// by their own.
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
  const PWS* below = task->has(flag::is_popup) ? task->parent_pws.load() : nullptr;
  return below && *below->caption ? below->caption : task->screen_name;
}

void open_task_window(PWS* task) {
  if (task->task_window) return;
  if (task->has(flag::driven)) {  // a program types into it, and nobody looks
    if (!task->output_dc) task->output_dc = task->window_dc = create_context(0, 0);
    return;
  }
  const int across = task->scale_x, down = task->scale_y;
  if (!*task->caption) text_copy_max(task->caption, title_of(task), 59);
  task->lower(flag::window_made);
  post_window_command(task, window_command::make);
  wait_until(&task->paint_flags, [task] { return task->has(flag::window_made); });
  if (task->scale_x != across || task->scale_y != down)
    fit_prompts();
  else if (task->task_window)
    setup_bitmaps(task->screen_record);
}

void close_task_window(PWS* task) {
  if (!task->task_window && task->window_dc && task->has(flag::driven)) {
    destroy_context(task->window_dc);
    task->output_dc = task->window_dc = nullptr;
    wake(&task->task_window);
  }
  if (!task->task_window) return;
  post_window_command(task, window_command::close);
  wait_until(&task->task_window, [task] { return !task->task_window; });
}

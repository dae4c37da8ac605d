// The screen follows its window's size.
#include <utility>
#include "keyin/keyin.h"
#include "mouse.h"
#include "painter.h"
#include "platform/drawing.h"
#include "prompt_table.h"
#include "screen.h"

// Letters grow with the window, as long as no text needs more than its share of the width: advances are whole
// pixels, and so a little wider or narrower than the size says.
static int widest(int zoom, PWS* task) {
  task->zoom_pct = static_cast<std::int16_t>(zoom);
  return measure_text(1, "00/00/0000", "ARIAL", 0, 16, 0);
}

void font_adjust() {
  trace_scope trace(375);
  PWS* const task = current_pws();
  const int across = task->scale_x ? task->scale_x : 100, down = task->scale_y ? task->scale_y : 100;
  const int zoom = std::min(across, down);
  if (task->fitted_zoom == zoom) return;
  const flag_scope on_screen(task, flag::report_rendering, false);
  task->width_pct = task->height_pct = task->zoom_pct = 100;
  task->char_extra = 0;
  if (zoom != 100) {
    const int room = widest(100, task) * zoom / 100;
    int fitting = zoom;
    while (fitting > 1 && widest(fitting, task) > room) --fitting;
    task->zoom_pct = static_cast<std::int16_t>(fitting);
  }
  task->fitted_zoom = static_cast<std::uint16_t>(zoom);
  task->text_rise = 0;
}

// On the task's own thread, when it waits for keys. A field that is being edited shows itself again.
void resize_repaint(int mode) {
  trace_scope trace(376);
  PWS* const task = current_pws();
  if (task->has(flag::resizing) || task->has(flag::closed) || task->has(flag::painting) ||
      !task->screen_record)
    return;
  const flag_scope busy(task, flag::resizing);
  const bool asked = task->has(flag::question_waits) || task->has(flag::asking);
  if (task->help_popup && !asked) unhelp();

  const lock_scope hold(task->dc_lock);
  mouse_highlight(0);
  shrink_big_prompt();
  if (task->has(flag::full_size)) task->scale_x = task->scale_y = 100;
  fit_prompts();
  font_adjust();
  if (!task->paint_done || task->paint_done == 0xFFFF || !task->output_dc) return;
  {
    const paint_scope together(task->output_dc);
    set_clip(task->output_dc, nullptr);
    prompt(static_cast<std::uint32_t>(mode) | prompt_op::whole_screen, 0);
    if (task->curprompt) prompt(prompt_op::current_look, task->curprompt);
  }
  fit_buttons();
  task->refresh_pending = true;
}

bool follow_resize(PWS* task) {
  if (!task->resize_pending) return false;
  const flag_scope busy(task, flag::waiting_for_keys, false);
  task->resize_pending = false;
  resize_repaint(0);
  task->refresh_pending = true;
  return true;
}

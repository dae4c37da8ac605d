// Gives back what a screen was drawn with, when it ends.
#include <utility>
#include "global_record.h"
#include "keyin/keyin.h"
#include "mouse.h"
#include "platform/drawing.h"
#include "platform/heaps.h"
#include "screen.h"

static global_record& global = *get_global_record();

// Pictures belong to all tasks; a prompt only points to them.
void release_bitmaps() {
  trace_scope trace(355);
  PWS* const task = current_pws();
  for (int n = 1; n <= task->maxprompt; ++n)
    if (prompt_entry* p = task->entry(n)) std::fill(std::begin(p->pictures), std::end(p->pictures), nullptr);
}

// The context that the task paints on goes with its window.
static void release_contexts(PWS* task) {
  std::vector<device_context*> released{nullptr, task->output_dc, global.main_window_dc};
  for (device_context** dc : {&task->window_dc, &task->buffer_dc, &task->second_buffer_dc, &task->measure_dc,
                              &task->printer_measure_dc}) {
    if (*dc == task->output_dc) continue;
    device_context* const unused = std::exchange(*dc, nullptr);
    if (std::find(released.begin(), released.end(), unused) != released.end()) continue;
    destroy_context(unused);
    released.push_back(unused);
  }
}

static void release_prompts(PWS* task) {
  for (prompt_entry*& entry : task->prompts)
    if (entry) heap_free(task->private_heap, std::exchange(entry, nullptr));
  task->maxprompt = 0;
}

void release_prompt_tools() {
  trace_scope trace(354);
  PWS* const task = current_pws();
  if (task->help_popup) unhelp();
  mouse_highlight(0);
  for (int n = 0; n < button_count; ++n)
    if (task->buttons[n]) kill_button(first_button + n);
  release_bitmaps();
  release_contexts(task);
  zap_current_pen();
  *task->face_table[0] = 0;
  if (!task->has(flag::keep_prompts)) release_prompts(task);
}

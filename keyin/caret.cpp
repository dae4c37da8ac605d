// The caret and the mouse pointer of the task's window, and two ways to say something in it.
#include "alerts/alerts.h"
#include "corekit/corekit.h"
#include "global_record.h"
#include "keyin.h"
#include "platform/windows.h"
#include "pws.h"
#include "textops/textops.h"

void CreateCaretKeyin(int flags) {
  constexpr int not_now = 0x8000, width = 2;
  const PWS* task = current_pws();
  if (flags & not_now || task->caret_height < 0 || !task->task_window) return;
  place_caret(task->task_window, task->caret_x, task->caret_y, width, task->caret_height);
}

void SetCaretPosKeyin() { CreateCaretKeyin(0); }

void ShowCaretKeyin(int show) {
  const PWS* task = current_pws();
  if (!task->task_window) return;
  show_caret(task->task_window, show);
}

// The next move of the mouse may change it again.
void SetCursorKeyin(int cursor) {
  PWS* const task = current_pws();
  if (!task->task_window) return;
  task->shown_mouse = static_cast<std::uint8_t>(cursor);
  set_mouse_shape(task->task_window, static_cast<mouse_shape>(cursor));
}

int put_message(std::uint32_t flags, const char* text) { return show_alert(flags, text); }

void outcolor(int column, int row, const char* text, colour ink, colour paper, int width) {
  colour(&colours)[2] = get_global_record()->text_colour;
  const colour before[] = {colours[0], colours[1]};
  char fitted[200];
  colours[0] = ink;
  colours[1] = paper;
  text_position(column, row);
  text_out(text_fit(text, width, fitted, sizeof fitted - 1));
  std::copy(before, before + 2, colours);
}

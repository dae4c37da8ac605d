// Help texts and other boxes over the screen. They are layers (popup_record.h): what lies under them is
// painted as ever, and shows again when they go.
#include <utility>
#include "alerts/alerts.h"
#include "corekit/corekit.h"
#include "keyin.h"
#include "popup_record.h"
#include "pws.h"
#include "screen/screen.h"
#include "slotio/slotio.h"
#include "tables/screen.h"

int help() {
  PWS* const task = current_pws();
  const char* text = occ_text(task->screen_record, screen::text::help, task->curprompt);
  const bool has_text = *text && *text < 0xFE;
  if (!has_text && !task->help_pinned) return 0;
  task->help_escaped = false;
  const int shown = show_message(message::help | message::about_record, nullptr, 0, 0, "", "");
  if (!shown) return 0;
  task->help_prompt = task->curprompt;
  return shown;
}

int unhelp() {
  PWS* const task = current_pws();
  if (task->help_pinned || message_is_unread(task)) return 0;
  if (task->help_popup) {
    close_message(task);
    if (task->take(flag::hot_text_found)) *task->hot_text = 0;
  }
  task->help_prompt = 0;
  return 0;
}

void rehelp() {}

// The part of the screen that the popup covers, for whoever paints there by himself.
saved_area* savehelp() {
  const popup_record* popup = current_pws()->help_popup;
  if (!popup) return nullptr;
  const box& at = popup->place;
  return screen_area(area_op::keep, nullptr, at.y, at.x, at.width, at.depth);
}

void restorehelp(saved_area* area) {
  if (area) screen_area(area_op::put_back, area, 0, 0, 0, 0);
}

// The first prompt has the help for all that has none of its own.
void mousehelp() {
  PWS* const task = current_pws();
  const auto spot = static_cast<std::uint16_t>(is_hot_spot(nullptr));
  if (task->has(flag::no_mouse_help) || !spot) return;
  const std::uint16_t current = std::exchange(task->curprompt, spot <= task->maxprompt ? spot : 1);
  if (help() || (task->curprompt = 1, help())) {
    const std::uint8_t mode = std::exchange(task->mouse_mode, mouse_use::nothing);
    wait_for_key();
    task->mouse_mode = mode;
    unhelp();
  }
  task->curprompt = current;
}

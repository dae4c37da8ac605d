// Areas of the screen kept under popups, one above the other.
#include <utility>
#include "corekit/corekit.h"
#include "pws.h"
#include "screen.h"

void push_ovl_screen(saved_area* area) {
  PWS* task = current_pws();
  if (task->overlay_top + 1u >= std::size(task->overlay_slots)) {
    screen_area(area_op::release, area, 0, 0, 0, 0);
    return;
  }
  task->overlay_slots[++task->overlay_top] = area;
}

int pop_ovl_screen() {
  PWS* task = current_pws();
  if (saved_area* area = std::exchange(task->overlay_slots[task->overlay_top], nullptr))
    screen_area(area_op::put_back_popup, area, 0, 0, 0, 0);
  if (task->overlay_top > 1) --task->overlay_top;
  return task->overlay_top;
}

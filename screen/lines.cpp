// Lines and boxes on the task's window or page.
#include "corekit/corekit.h"
#include "kelhue/kelhue.h"
#include "platform/drawing.h"
#include "screen.h"

// Fills the box between the two points. An extent of zero is replaced by the thickness: 1, 10, 5,
// 60, 5 gives a box at 10, 5 that is 50 wide and 1 deep. Points that differ in both directions
// fill the whole rectangle, not a slanted line.
void draw_line(int thickness, int x1, int y1, int x2, int y2) {
  trace_scope trace(339);
  PWS* task = current_pws();
  lock_scope hold(task->dc_lock);
  if (!task->output_dc || !task->cur_brush) return;
  const int width = std::abs(x1 - x2), depth = std::abs(y1 - y2);
  fill_box(task->output_dc,
           {std::min(x1, x2), std::min(y1, y2), width ? width : thickness, depth ? depth : thickness},
           task->cur_brush);
}

// Bit 0 of kind puts the light line at the given place and the dark one beside it; without the bit
// they change places. Each brush is wanted right before its draw_line, which paints with
// cur_brush.
static void draw_pair(int kind, int x1, int y1, int x2, int y2, int right, int down) {
  const colour_block& look = current_pws()->colours[task_look::display];
  const bool light_first = kind & 1;
  want_brush(light_first ? look.light_40 : look.dark_40);
  draw_line(1, x1, y1, x2, y2);
  want_brush(light_first ? look.dark_40 : look.light_40);
  draw_line(1, x1 + right, y1 + down, x2 + right, y2 + down);
}

void v_3d_line(int kind, int x1, int y1, int x2, int y2) {
  trace_scope trace(337);
  draw_pair(kind, x1, y1, x2, y2, 1, 0);
}

void h_3d_line(int kind, int x1, int y1, int x2, int y2) {
  trace_scope trace(338);
  draw_pair(kind, x1, y1, x2, y2, 0, 1);
}

// A thick line lies right of or below its coordinate.
void draw_line_transparent(int width, int x1, int y1, int x2, int y2, int opacity, colour c) {
  trace_scope trace(339);
  PWS* task = current_pws();
  lock_scope hold(task->dc_lock);
  if (!task->output_dc) return;
  // Width 4 at y1 = 10 is blended along 12. A slanted line is not moved.
  if (y1 == y2)
    y1 = y2 = y1 + width / 2;
  else if (x1 == x2)
    x1 = x2 = x1 + width / 2;
  blend_line(task->output_dc, x1, y1, x2, y2, width, plain_colour(c), opacity & 0xFF);
}

void draw_rect_transparent(int x, int y, int width, int depth, int opacity, colour c) {
  trace_scope trace(339);
  PWS* task = current_pws();
  lock_scope hold(task->dc_lock);
  if (task->output_dc) blend_box(task->output_dc, {x, y, width, depth}, plain_colour(c), opacity & 0xFF);
}

// Forgets the lit picture, without putting back what lies under it.
void zap_bitmap() {
  trace_scope trace(336);
  current_pws()->hotbitmap = 0;
}

/*
 * Opens the main window, paints it and closes it. The window and its context are kept here from
 * open_main_window to close_main_window; paint_main_window draws everything anew from the present
 * size, on opening and whenever the window is resized.
 */
#include "kelmar/main_window.h"
#include "platform/windows.h"

namespace {

constexpr colour strip = rgb(251, 252, 253), edge = rgb(205, 212, 221);
constexpr colour ground = rgb(232, 236, 241), name_ink = rgb(205, 213, 223);

window* shown = nullptr;
device_context* dc = nullptr;

int scaled(int length) {
  // Asked for once and then kept. At 150 percent a length of 30 becomes 45; fractions are cut off.
  static const int percent = screen_scale();
  return length * percent / 100;
}

void paint_main_window(window* w) {
  const box all = place_of(w);
  const int strip_depth = scaled(30);
  paint_scope together(dc);
  fill_box(dc, {0, 0, all.width, strip_depth}, find_brush(strip));
  fill_box(dc, {0, strip_depth, all.width, 1}, find_brush(edge));
  // What is left below the strip and its edge of 1: a depth of 700 with a strip of 30 leaves 669.
  const int ground_depth = all.depth - strip_depth - 1;
  fill_box(dc, {0, strip_depth + 1, all.width, ground_depth}, find_brush(ground));

  constexpr const char* name = "Quorvald";
  style_of(dc).face = find_font({.height = scaled(54)});
  style_of(dc).ink = name_ink;
  put_text(dc, (all.width - width_of(dc, name)) / 2, strip_depth + (ground_depth - scaled(54)) / 2, name);
}

}

bool open_main_window(std::function<void()> close_asked) {
  const box desktop = desktop_place();  // the frame needs room too
  // At 100 percent on a desktop of 1000 by 700 the limits win, and the window gets 950 by 630.
  shown =
      open_window({.title = "Quorvald",
                   .width = std::min(scaled(1180), desktop.width * 19 / 20),
                   .depth = std::min(scaled(760), desktop.depth * 9 / 10)},
                  {.resized = paint_main_window, .close_asked = [close_asked](window*) { close_asked(); }});
  if (!shown) return false;
  dc = create_window_context(shown);
  paint_main_window(shown);
  return true;
}

void close_main_window() {
  close_window(shown);
  destroy_context(dc);
  shown = nullptr;
  dc = nullptr;
}

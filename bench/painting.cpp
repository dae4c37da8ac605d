// How fast a task paints: one thread, on the picture behind a window of 1600 x 1000.

#include "figures.h"
#include "platform/drawing.h"

// Runs `paint` for about a quarter of a second; gives the time of one run in microseconds.
template <class F>
static double time_of(const F& paint) {
  // One run before the clock starts, so that what is only done the first time isn't counted.
  paint();
  long runs = 0;
  const double start = now_ms();
  double spent = 0;
  while (spent < 250) {
    // Sixteen runs share one look at the clock, which would otherwise weigh on the shortest of
    // them.
    for (int i = 0; i < 16; i++) paint();
    runs += 16;
    spent = now_ms() - start;
  }
  return spent * 1000 / static_cast<double>(runs);
}

// A label 150 wide and a field of 220 beside it. The context keeps the font and the ink 0 that
// were set last.
static void prompt_at(device_context* dc, int x, int y) {
  const colour edge = rgb(120, 130, 150);
  shade_box(dc, {x, y, 150, 22}, rgb(250, 250, 252), rgb(200, 208, 220));
  outline_box(dc, {x, y, 150, 22}, find_pen(edge));
  style_of(dc).face = find_font({.height = 16});
  style_of(dc).ink = rgb(20, 40, 90);
  put_text(dc, x + 4, y + 3, "Customer number");
  fill_box(dc, {x + 152, y, 220, 22}, find_brush(rgb(255, 255, 255)));
  outline_box(dc, {x + 152, y, 220, 22}, find_pen(edge));
  style_of(dc).ink = 0;
  put_text(dc, x + 156, y + 3, "1200 Harbour Wharf Avenue 17");
}

int main() {
  device_context* dc = create_context(1600, 1000);
  const font* face = find_font({.height = 16});
  style_of(dc).face = find_font({.height = 16});
  const char* text = "1200 Harbour Wharf Avenue 17";
  // Microseconds a run become runs a second: 5 make 200,000, just the goal.
  at_least("texts of 28 letters", 1e6 / time_of([&] { put_text(dc, 20, 20, text); }), "a second", 200000);
  at_least("texts measured", 1e6 / time_of([&] { width_of(dc, text); }), "a second", 10000000);
  at_least("fonts found", 1e6 / time_of([&] { face = find_font({.face = "COURIER NEW", .height = 14}); }),
           "a second", 5000000);
  // Found once outside the measure, so that only the filling is timed.
  const brush* white = find_brush(rgb(255, 255, 255));
  at_least("boxes of 200 x 20", 1e6 / time_of([&] {
                                  fill_box(dc, {20, 20, 200, 20}, white);
                                }),
           "a second", 500000);
  at_least("blended boxes of 200 x 20", 1e6 / time_of([&] {
                                          blend_box(dc, {20, 20, 200, 20}, rgb(255, 0, 0), 90);
                                        }),
           "a second", 50000);
  device_context* kept = create_context(1600, 1000);
  at_most("a picture of the whole window copied",
          time_of([&] {
            copy_box(kept, {0, 0, 1600, 1000}, dc, {0, 0, 1600, 1000});
          }) / 1000,
          "ms", 4);
  destroy_context(kept);
  const double screen = time_of([&] {
    fill_box(dc, {0, 0, 1600, 1000}, find_brush(rgb(214, 220, 228)));
    // Four columns and 25 rows: the last prompt, i = 99, stands at 1180, 874 and ends at 1552,
    // 896, still within the picture. The row is divided out before it is multiplied.
    for (int i = 0; i < 100; i++) prompt_at(dc, 10 + i % 4 * 390, 10 + i / 4 * 36);
  });
  at_most("a full screen of 100 prompts", screen / 1000, "ms", 8);
  destroy_context(dc);
  print_worst();
  // The status tells whether the last font look-up gave a font, which also puts the result of the
  // timed look-ups to use.
  return face ? 0 : 1;
}

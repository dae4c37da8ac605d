// How fast a task paints: one thread, on the picture behind a window of 1600 x 1000.
#include <chrono>

#include "platform/drawing.h"

static double worst = 1e9;

// Runs `paint` for about a quarter of a second; gives the time of one run in microseconds.
template <class F>
static double time_of(const F& paint) {
  using clock = std::chrono::steady_clock;
  paint();
  long runs = 0;
  const auto start = clock::now();
  std::chrono::duration<double, std::micro> spent{};
  while (spent.count() < 250000) {
    for (int i = 0; i < 16; i++) paint();
    runs += 16;
    spent = clock::now() - start;
  }
  return spent.count() / runs;
}

static void at_least(const char* what, double reached, double goal, const char* unit) {
  std::printf("%-44s %12.0f %s (goal %.0f)\n", what, reached, unit, goal);
  worst = std::min(worst, reached / goal);
}

static void at_most(const char* what, double reached, double goal, const char* unit) {
  std::printf("%-44s %12.2f %s (goal %.2f)\n", what, reached, unit, goal);
  worst = std::min(worst, goal / reached);
}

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
  at_least("texts of 28 letters", 1e6 / time_of([&] { put_text(dc, 20, 20, text); }), 200000, "a second");
  at_least("texts measured", 1e6 / time_of([&] { width_of(dc, text); }), 10000000, "a second");
  at_least("fonts found", 1e6 / time_of([&] { face = find_font({.face = "COURIER NEW", .height = 14}); }),
           5000000, "a second");
  const brush* white = find_brush(rgb(255, 255, 255));
  at_least("boxes of 200 x 20", 1e6 / time_of([&] {
                                  fill_box(dc, {20, 20, 200, 20}, white);
                                }),
           500000, "a second");
  at_least("blended boxes of 200 x 20", 1e6 / time_of([&] {
                                          blend_box(dc, {20, 20, 200, 20}, rgb(255, 0, 0), 90);
                                        }),
           50000, "a second");
  device_context* kept = create_context(1600, 1000);
  at_most("a picture of the whole window copied",
          time_of([&] {
            copy_box(kept, {0, 0, 1600, 1000}, dc, {0, 0, 1600, 1000});
          }) / 1000,
          4, "ms");
  destroy_context(kept);
  const double screen = time_of([&] {
    fill_box(dc, {0, 0, 1600, 1000}, find_brush(rgb(214, 220, 228)));
    for (int i = 0; i < 100; i++) prompt_at(dc, 10 + i % 4 * 390, 10 + i / 4 * 36);
  });
  at_most("a full screen of 100 prompts", screen / 1000, 8, "ms");
  destroy_context(dc);
  std::printf("worst %.2f\n", worst);
  return face ? 0 : 1;
}

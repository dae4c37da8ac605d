/*
 * Paints into contexts in memory and compares the pixels that they hold afterwards. One test lets
 * four threads paint strips of one picture at the same time and wants each strip to equal the same
 * painting done alone. The other wants each drawing call to change exactly the box given for it,
 * and counts on a new context being white.
 */
#include "platform/drawing.h"

#include <gtest/gtest.h>

#include <thread>

constexpr colour black = rgb(0, 0, 0), white = rgb(255, 255, 255), red = rgb(255, 0, 0),
                 blue = rgb(0, 0, 255);

struct context {
  context(int width, int depth) : dc(create_context(width, depth)) {}
  ~context() { destroy_context(dc); }
  operator device_context*() const { return dc; }
  device_context* dc;
};

// The pixels of a context, to compare.
static std::vector<std::uint32_t> pixels(const device_context* dc, box part) {
  picture* taken = take_picture(dc, part);
  std::vector<std::uint32_t> all(pixels_of(taken), pixels_of(taken) + part.width * part.depth);
  destroy_picture(taken);
  return all;
}

// Which box the pixels of another colour than white fill.
static box painted(const device_context* dc) {
  const device_size size = size_of(dc);
  // The limits start crossed over, so the first painted pixel sets all four. If nothing is
  // painted, 40 by 40 pixels give a width of -40, which matches no expected box.
  int left = size.width, top = size.depth, right = -1, bottom = -1;
  for (int y = 0; y < size.depth; y++) {
    for (int x = 0; x < size.width; x++) {
      if (colour_at(dc, x, y) == white) continue;
      left = std::min(left, x), right = std::max(right, x);
      top = std::min(top, y), bottom = std::max(bottom, y);
    }
  }
  return {left, top, right - left + 1, bottom - top + 1};
}

static bool operator==(const box& a, const box& b) {
  return a.x == b.x && a.y == b.y && a.width == b.width && a.depth == b.depth;
}
// GoogleTest calls this to show a box when a comparison fails.
static void PrintTo(const box& b, std::ostream* out) {
  *out << b.x << ", " << b.y << ", " << b.width << " x " << b.depth;
}

// Everything is placed relative to x, so that strips painted at 0 and at 600 can be compared. 20
// rows of 30 pixels fill the depth of 600.
static void paint_all(device_context* dc, int x) {
  clip_to(dc, {x, 0, 200, 600});
  for (int i = 0; i < 20; i++) {
    const int y = i * 30;
    fill_box(dc, {x, y, 200, 30}, find_brush(rgb(200, 220, 10 * i)));
    shade_box(dc, {x + 2, y + 2, 196, 26}, white, rgb(90, 90, 140 + i));
    style_of(dc).face = find_font({.face = i & 1 ? "TIMES NEW ROMAN" : "ARIAL", .height = 12 + i});
    style_of(dc).ink = rgb(10 * i, 0, 0);
    put_text(dc, x + 4, y + 3, "M\xFCller & S\xF6hne 1,234.56");
    blend_box(dc, {x + 50, y + 5, 60, 20}, red, 100);
    // Gives the strip's clipping back at the end of each turn; without it the next row would be
    // confined to this row's small box.
    clip_scope keep(dc);
    clip_to(dc, {x + 120, y, 50, 30});
    clip_out(dc, {x + 130, y + 10, 20, 10});
    fill_box(dc, {x, y, 200, 30}, checked_brush(blue, white));
  }
}

TEST(drawing, four_threads_at_once_give_the_same_picture_each_time) {
  context alone(200, 600);
  paint_all(alone, 0);
  const auto wanted = pixels(alone, {0, 0, 200, 600});
  for (int round = 0; round < 5; round++) {
    context shared(800, 600);
    std::vector<std::thread> threads;
    for (int t = 0; t < 4; t++) {
      threads.emplace_back([&, t] {
        // A context for each thread, on the pixels of the shared one: clipping, font and ink
        // belong to the context and would get mixed up otherwise.
        device_context* dc = create_context_beside(shared);
        paint_all(dc, 200 * t);
        destroy_context(dc);
      });
    }
    for (std::thread& t : threads) t.join();
    // Compared inside EXPECT_TRUE, so that a failure names the round and the strip instead of
    // printing 120,000 pixels.
    for (int t = 0; t < 4; t++)
      EXPECT_TRUE(pixels(shared, {200 * t, 0, 200, 600}) == wanted) << round << " " << t;
  }
}

// The boxes also settle which ends count: `stroke_line` from 9 up to 2 covers 8 pixels, both ends
// included, while `blend_line` from 1 to 9 covers 8 without its end. A thickness of 8 around 14
// covers 10 to 17.
TEST(drawing, shapes_cover_exactly_the_pixels_asked_for) {
  const struct {
    const char* what;
    void (*paint)(device_context*);
    box covered;
  } cases[] = {
      {"box",
       [](device_context* dc) {
         fill_box(dc, {3, 4, 5, 6}, find_brush(red));
       },
       {3, 4, 5, 6}},
      {"box over the edge",
       [](device_context* dc) {
         // From -5, 20 pixels reach up to 14, so 15 are left; from 35, only 5 rows are left of the
         // 40.
         fill_box(dc, {-5, 35, 20, 90}, find_brush(red));
       },
       {0, 35, 15, 5}},
      {"outline",
       [](device_context* dc) {
         outline_box(dc, {3, 4, 9, 8}, find_pen(red, 2));
       },
       {3, 4, 9, 8}},
      {"gradient",
       [](device_context* dc) {
         shade_box(dc, {1, 2, 30, 20}, red, blue);
       },
       {1, 2, 30, 20}},
      {"upright line", [](device_context* dc) { stroke_line(dc, 7, 9, 7, 2, find_pen(red)); }, {7, 2, 1, 8}},
      {"thick blended line",
       [](device_context* dc) { blend_line(dc, 0, 14, 30, 14, 8, red, 128); },
       {0, 10, 30, 8}},
      {"thin blended line",
       [](device_context* dc) { blend_line(dc, 5, 1, 5, 9, 1, red, 128); },
       {5, 1, 1, 8}},
      {"clipped box",
       [](device_context* dc) {
         clip_to(dc, {10, 10, 10, 10});
         // Takes rows 10 to 13 out of the clipping, so 14 to 19 remain.
         clip_out(dc, {10, 10, 10, 4});
         fill_box(dc, {0, 0, 40, 40}, find_brush(red));
       },
       {10, 14, 10, 6}},
  };
  for (const auto& c : cases) {
    context dc(40, 40);
    c.paint(dc);
    EXPECT_EQ(painted(dc), c.covered) << c.what;
  }
}

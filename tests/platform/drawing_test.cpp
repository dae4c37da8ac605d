/*
 * Paints small scenes and checks the result by pixels, by measured widths and by clip boxes. A
 * context object holds a device context for the length of a scope; a test sets style and clip on
 * it, paints, then asks painted() for the box that is no longer white, or reads pixels with
 * pixels_in and colour_at. The picture tests mostly build their files with bitmap and with_header,
 * open them and compare what comes out, down to files that are cut short or altered.
 */
#include "platform/drawing.h"

#include <gtest/gtest.h>

#include <thread>

#include "tests/fixtures/painted.h"

constexpr colour black = rgb(0, 0, 0), white = rgb(255, 255, 255), red = rgb(255, 0, 0),
                 blue = rgb(0, 0, 255);

// Owns its device context and passes for it in calls through the conversion. It mustn't be copied,
// as both copies would destroy the same dc.
struct context {
  context(int width, int depth) : dc(create_context(width, depth)) {}
  ~context() { destroy_context(dc); }
  operator device_context*() const { return dc; }
  device_context* dc;
};

static bool operator==(const box& a, const box& b) {
  return a.x == b.x && a.y == b.y && a.width == b.width && a.depth == b.depth;
}
static void PrintTo(const box& b, std::ostream* out) {
  *out << b.x << ", " << b.y << ", " << b.width << " x " << b.depth;
}

// Fills a strip 200 wide from x on with 20 rows of 30. The positions are counted from x, so strips
// painted at different x have to come out alike.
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
    // Brings the clip back to the strip at the end of the row; otherwise the next row would be cut
    // down to these 50 x 30 pixels.
    clip_scope keep(dc);
    clip_to(dc, {x + 120, y, 50, 30});
    clip_out(dc, {x + 130, y + 10, 20, 10});
    fill_box(dc, {x, y, 200, 30}, checked_brush(blue, white));
  }
}

TEST(drawing, four_threads_at_once_give_the_same_picture_each_time) {
  std::vector<std::vector<std::uint32_t>> painted_together;  // the first round also makes the fonts
  for (int round = 0; round < 5; round++) {
    context shared(800, 600);
    std::vector<std::thread> threads;
    for (int t = 0; t < 4; t++) {
      // Each thread has a context of its own on the shared picture, so clip and style don't mix. t
      // is copied because the loop goes on counting while the thread runs.
      threads.emplace_back([&, t] {
        device_context* dc = create_context_beside(shared);
        paint_all(dc, 200 * t);
        destroy_context(dc);
      });
    }
    for (std::thread& t : threads) t.join();
    for (int t = 0; t < 4; t++) painted_together.push_back(pixels_in(shared, {200 * t, 0, 200, 600}));
  }
  context alone(200, 600);
  paint_all(alone, 0);
  const auto wanted = pixels_in(alone, {0, 0, 200, 600});
  for (const auto& picture : painted_together) EXPECT_TRUE(picture == wanted);
}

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
         // Reaches from x = -5 to 14 and y = 35 to 124; inside 40 x 40 pixels that leaves 15 x 5.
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
      {"thick blended line",
       [](device_context* dc) { blend_line(dc, 0, 14, 30, 14, 8, red, 128); },
       {0, 10, 30, 8}},
      {"thin blended line",
       [](device_context* dc) { blend_line(dc, 5, 1, 5, 9, 1, red, 128); },
       {5, 1, 1, 8}},
      {"clipped box",
       [](device_context* dc) {
         clip_to(dc, {10, 10, 10, 10});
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

TEST(drawing, texts_are_painted_as_wide_as_they_measure) {
  context dc(600, 60);
  const char* text = "M\xFCller & S\xF6hne 1,234.56";
  const int blanks = 3, letters = 23;
  text_style& style = style_of(dc);
  for (const char* face : {"ARIAL", "times new roman", "Courier New", "NO SUCH FACE"}) {
    for (int height : {12, 16, 24, 32}) {
      // Sets the whole style anew, which also clears the extras left by the round before.
      style = {.face = find_font({.face = face, .height = height})};
      const int plain = width_of(dc, text);
      const font_metrics& m = metrics_of(style.face);
      int sum = 0;
      for (const char* c = text; *c; c++) sum += m.advance[static_cast<unsigned char>(*c)];
      EXPECT_EQ(plain, sum);
      EXPECT_EQ(m.ascent + m.descent, height);
      EXPECT_EQ(how_many_fit(dc, text, plain), letters);
      EXPECT_EQ(how_many_fit(dc, text, plain - 1), letters - 1);

      style.character_extra = 2;
      EXPECT_EQ(width_of(dc, text), plain + 2 * letters);
      style.character_extra = 0;
      // Shared out among the blanks, not added to each: three blanks bring 50 in all, though 50
      // doesn't divide by 3.
      style.blank_extra = 50;
      style.blanks = blanks;
      EXPECT_EQ(width_of(dc, text), plain + 50);

      fill_box(dc, {0, 0, 600, 60}, find_brush(white));
      put_text(dc, 20, 10, text);
      const box ink = painted(dc);
      EXPECT_NEAR(ink.x, 20, 2) << face << height;
      EXPECT_NEAR(ink.x + ink.width, 20 + plain + 50, 2) << face << height;
      EXPECT_GE(ink.y, 10) << face << height;
      EXPECT_LE(ink.y + ink.depth, 10 + height + 1) << face << height;
    }
  }
}

TEST(drawing, fonts_come_in_the_width_asked_for) {
  const auto width = [](const font_request& wanted) {
    context dc(1, 1);
    style_of(dc).face = find_font(wanted);
    return width_of(dc, "Quantity on hand");
  };
  const int natural = width({.height = 30});
  EXPECT_EQ(width({.height = 30, .width = 12}), natural) << "the usual request: 0.40 of the height";
  // Half and one and a half times the usual width of 12; the scaled letters may miss the exact
  // share by 8 pixels.
  EXPECT_NEAR(width({.height = 30, .width = 6}), natural / 2, 8);
  EXPECT_NEAR(width({.height = 30, .width = 18}), natural * 3 / 2, 8);
  EXPECT_EQ(width({.height = 30, .width = 17, .fixed_pitch = true}), 16 * 17);
  EXPECT_GT(width({.height = 30, .weight = 700}), natural);
  EXPECT_EQ(metrics_of(find_font({.height = 30})).average_width, 12);
  EXPECT_EQ(find_font({.face = "arial", .height = 30}), find_font({.height = 30})) << "one for all who ask";
  EXPECT_NE(find_font({.face = "TIMES", .height = 30}), find_font({.height = 30}));
}

TEST(drawing, turned_texts_run_from_their_corner) {
  const struct {
    // Tenths of a degree, against the clock: 900 runs up from the corner, 1800 to the left, 2700
    // down.
    int tenths;
    int left, top, right, bottom;  // which way from the corner, in text lengths
  } cases[] = {{900, 0, -1, 0, 0}, {1800, -1, 0, 0, 0}, {2700, 0, 0, 0, 1}};
  for (const auto& c : cases) {
    context dc(400, 400);
    style_of(dc).face = find_font({.height = 16, .escapement = c.tenths});
    put_text(dc, 200, 200, "Remarks on the label");
    const int length = width_of(dc, "Remarks on the label"), line = 18;
    const box ink = painted(dc);
    EXPECT_GE(ink.x, 200 + c.left * length - line) << c.tenths;
    EXPECT_GE(ink.y, 200 + c.top * length - line) << c.tenths;
    EXPECT_LE(ink.x + ink.width, 200 + c.right * length + line) << c.tenths;
    EXPECT_LE(ink.y + ink.depth, 200 + c.bottom * length + line) << c.tenths;
    EXPECT_GT(std::max(ink.width, ink.depth), length - 8) << c.tenths;
  }
}

TEST(drawing, clips_come_back_at_the_end_of_their_scope) {
  context dc(40, 40);
  clip_to(dc, {10, 10, 20, 20});
  {
    clip_scope keep(dc);
    set_clip(dc, nullptr);
    EXPECT_EQ(clip_bounds(dc), (box{0, 0, 40, 40}));
    clip_out(dc, {0, 0, 40, 39});
    EXPECT_EQ(clip_bounds(dc), (box{0, 39, 40, 1}));
  }
  EXPECT_EQ(clip_bounds(dc), (box{10, 10, 20, 20}));
}

TEST(drawing, copies_stretch_blend_and_leave_out) {
  context from(20, 10), to(60, 60);
  fill_box(from, {0, 0, 10, 10}, find_brush(red));
  fill_box(from, {10, 0, 10, 10}, find_brush(blue));
  copy_box(to, {0, 0, 20, 10}, from, {0, 0, 20, 10});
  EXPECT_EQ(pixels_in(to, {0, 0, 20, 10}), pixels_in(from, {0, 0, 20, 10}));

  // Three times as large both ways: red fills x 0 to 29 and blue 30 to 59, and the points lie well
  // inside each.
  copy_box(to, {0, 20, 60, 30}, from, {0, 0, 20, 10});
  EXPECT_EQ(colour_at(to, 15, 35), red);
  EXPECT_EQ(colour_at(to, 45, 49), blue);

  fill_box(to, {0, 0, 60, 60}, find_brush(white));
  copy_box(to, {0, 0, 20, 10}, from, {0, 0, 20, 10}, {.leave_out = true, .left_out = red});
  EXPECT_EQ(painted(to), (box{10, 0, 10, 10}));
  // 51 of 255 is a fifth: red over white keeps 255 * 4 / 5 = 204 of green and blue.
  copy_box(to, {0, 0, 20, 10}, from, {0, 0, 20, 10}, {.opacity = 51});
  EXPECT_EQ(colour_at(to, 0, 0), rgb(255, 204, 204));

  // Within one picture, over itself, and from beyond its edge.
  copy_box(from, {5, 0, 15, 10}, from, {0, 0, 15, 10});
  // Red moves from x 0-9 to 5-14. Pixel 15 comes from 10, which the copy itself overwrites with
  // red; it's blue only if it was read before that.
  EXPECT_EQ(colour_at(from, 14, 5), red);
  EXPECT_EQ(colour_at(from, 15, 5), blue);
  fill_box(to, {0, 0, 60, 60}, find_brush(white));
  // Of the source just the last 10 x 10 pixels lie in the picture; they land at 10, 10 and the
  // rest stays white.
  copy_box(to, {0, 0, 20, 20}, from, {-10, -10, 20, 20});
  EXPECT_EQ(painted(to), (box{10, 10, 10, 10}));
}

// A BMP of 3 x 2 pixels: red, green, blue above white, black, red.
static std::string bitmap(int bits) {
  std::string bytes;
  // Lowest byte first, in as many bytes as size says: 40 in four bytes is 28 00 00 00.
  const auto number = [&](std::uint32_t value, int size) {
    while (size--) {
      bytes += static_cast<char>(value);
      value >>= 8;
    }
  };
  const std::uint32_t colours[] = {0xFF0000, 0x00FF00, 0x0000FF, 0xFFFFFF, 0x000000};
  for (std::uint32_t field : {40u, 3u, 2u}) number(field, 4);
  number(1, 2);
  number(bits, 2);
  for (std::uint32_t field : {0u, 0u, 0u, 0u, bits == 8 ? 5u : 0u, 0u}) number(field, 4);
  if (bits == 8)
    for (std::uint32_t c : colours) number(c, 4);
  const int rows[2][3] = {{3, 4, 0}, {0, 1, 2}};  // from the bottom
  for (const auto& row : rows) {
    for (int c : row) number(bits == 8 ? c : colours[c], bits == 8 ? 1 : 3);
    // Fills the row up to a multiple of four bytes: 3 + 1 = 4 with 8 bits, 9 + 3 = 12 with 24.
    number(0, bits == 8 ? 1 : 3);
  }
  return bytes;
}

// Puts the 14 bytes of the file header in front: two letters, the size of the file, a zero and
// where the pixels begin. pixels_at counts from the start of bytes: 40 for 24 bits, and 40 + 5 * 4
// = 60 with the colour table.
static std::string with_header(const std::string& bytes, int pixels_at) {
  std::string whole = "BM";
  for (std::uint32_t value : {static_cast<std::uint32_t>(bytes.size() + 14), 0u, pixels_at + 14u})
    for (int i = 0; i < 4; i++) whole += static_cast<char>(value >> 8 * i);
  return whole + bytes;
}

TEST(drawing, pictures_are_read_with_and_without_their_file_header) {
  const std::string deep = bitmap(24), table = bitmap(8);
  for (const std::string& bytes : {deep, table, with_header(deep, 40), with_header(table, 60)}) {
    picture* p = open_picture(bytes.data(), bytes.size());
    ASSERT_TRUE(p);
    EXPECT_EQ(extent_of(p), (box{0, 0, 3, 2}));
    // Opaque, top row first, although the file begins with the bottom row.
    const std::uint32_t wanted[] = {0xFFFF0000, 0xFF00FF00, 0xFF0000FF, 0xFFFFFFFF, 0xFF000000, 0xFFFF0000};
    EXPECT_TRUE(std::equal(wanted, wanted + 6, pixels_of(p)));
    const std::string png = png_of(p);
    picture* again = open_picture(png.data(), png.size());
    ASSERT_TRUE(again);
    EXPECT_TRUE(std::equal(wanted, wanted + 6, pixels_of(again)));
    destroy_picture(again);
    destroy_picture(p);
  }
}

TEST(drawing, photographs_are_read) {
  static constexpr unsigned char grey[] = {
      0xFF, 0xD8, 0xFF, 0xE0, 0x00, 0x10, 0x4A, 0x46, 0x49, 0x46, 0x00, 0x01, 0x01, 0x01, 0x00, 0x64,
      0x00, 0x64, 0x00, 0x00, 0xFF, 0xDB, 0x00, 0x43, 0x00, 0x1B, 0x12, 0x14, 0x17, 0x14, 0x11, 0x1B,
      0x17, 0x16, 0x17, 0x1E, 0x1C, 0x1B, 0x20, 0x28, 0x42, 0x2B, 0x28, 0x25, 0x25, 0x28, 0x51, 0x3A,
      0x3D, 0x30, 0x42, 0x60, 0x55, 0x65, 0x64, 0x5F, 0x55, 0x5D, 0x5B, 0x6A, 0x78, 0x99, 0x81, 0x6A,
      0x71, 0x90, 0x73, 0x5B, 0x5D, 0x85, 0xB5, 0x86, 0x90, 0x9E, 0xA3, 0xAB, 0xAD, 0xAB, 0x67, 0x80,
      0xBC, 0xC9, 0xBA, 0xA6, 0xC7, 0x99, 0xA8, 0xAB, 0xA4, 0xFF, 0xC0, 0x00, 0x0B, 0x08, 0x00, 0x08,
      0x00, 0x08, 0x01, 0x01, 0x11, 0x00, 0xFF, 0xC4, 0x00, 0x14, 0x00, 0x01, 0x00, 0x00, 0x00, 0x00,
      0x00, 0x00, 0x00, 0x00, 0x00, 0x00, 0x00, 0x00, 0x00, 0x00, 0x00, 0x04, 0xFF, 0xC4, 0x00, 0x14,
      0x10, 0x01, 0x00, 0x00, 0x00, 0x00, 0x00, 0x00, 0x00, 0x00, 0x00, 0x00, 0x00, 0x00, 0x00, 0x00,
      0x00, 0x00, 0xFF, 0xDA, 0x00, 0x08, 0x01, 0x01, 0x00, 0x00, 0x3F, 0x00, 0x0B, 0xFF, 0xD9};
  picture* p = open_picture(grey, sizeof grey);
  ASSERT_TRUE(p);
  EXPECT_EQ(extent_of(p), (box{0, 0, 8, 8}));
  EXPECT_NEAR(pixels_of(p)[27] & 0xFF, 80, 6);
  destroy_picture(p);
}

// Nothing is compared before the last line: the calls have to come back, and destroy_picture has
// to take whatever open_picture gave, null included.
TEST(drawing, damaged_pictures_give_none_or_some_but_no_harm) {
  std::uint32_t chance = 7;
  const auto next = [&] {
    // The fixed start gives the same damage in each run. The low 8 bits are dropped since they
    // repeat after a short while.
    chance = chance * 1664525 + 1013904223;
    return chance >> 8;
  };
  for (const std::string& whole : {bitmap(8), with_header(bitmap(24), 40)}) {
    // Cuts the file at each length from 0 to one byte short of the whole.
    for (std::size_t length = 0; length < whole.size(); length++) {
      const std::string bytes = whole.substr(0, length);
      destroy_picture(open_picture(bytes.data(), length));
    }
    for (int i = 0; i < 3000; i++) {
      std::string bytes = whole;
      for (int n = 1 + next() % 3; n; n--) bytes[next() % bytes.size()] = static_cast<char>(next());
      destroy_picture(open_picture(bytes.data(), bytes.size()));
    }
  }
  EXPECT_FALSE(open_picture("no picture", 10));
}

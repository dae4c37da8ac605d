/*
 * Checks the drawing tools of a workspace by what they return and by the pixels they leave:
 * colours read from text and written back, brushes, fonts and lines. Each case gets a fresh
 * workspace from CreatePWS, and the tools find it without being handed it. The palette and the
 * colour blocks lie in the global record, which outlives a case, so the fixture writes them anew
 * each time.
 */
#include <gtest/gtest.h>
#include "global_record.h"
#include "kelhue/kelhue.h"
#include "platform/drawing.h"
#include "screen/screen.h"

static global_record& global = *get_global_record();

// A task that draws on a picture of its own, with a palette whose colours all differ.
struct tools : testing::Test {
  // task is declared further down, but its initializer runs before this body, so the workspace
  // exists by the time its colours are set.
  tools() {
    for (unsigned n = 0; n < tone::count; ++n) global.palette[n] = rgb(n * 8, 200 - n, n);
    global.palette[tone::white] = rgb(255, 255, 255);
    // Each value tells its block and its place there: 100 * n + 2 is the second colour of block n,
    // so a mix-up shows in the number.
    for (unsigned n = 0; n < look::count; ++n)
      global.colour_blocks[n] = {100 * n + 1, 100 * n + 2, 100 * n + 3, 100 * n + 4, 100 * n + 5};
    task->colours[task_look::display] = {11, 12, 13, 14, 15};
    task->colours[task_look::line] = {21, 22, 23, 24, 25};
    // Both names share one context, which is why the destructor destroys it once.
    task->window_dc = task->output_dc = create_context(100, 100);
    std::strcpy(task->face_table[0], "ARIAL");
  }
  ~tools() {
    destroy_context(task->window_dc);
    task->use_count = 0;
    PutPWS(nullptr);
  }
  PWS* const task = CreatePWS(nullptr);
};

TEST_F(tools, colour_texts) {
  // PAL with one number is a palette index; with two, the second serves as red, green and blue;
  // with four, the last three are the colour. Bare PATCH, PROMPT and MASK come from the task's own
  // blocks, hence 14, 15 and 24, while BUTTON_PATCH comes from the global ones. An empty or
  // unknown text gives the palette's black.
  const struct {
    const char* text;
    colour means;
  } cases[] = {{"PAL(7)", palette_index(7)},
               {"PAL(7,1,2,3)", rgb(1, 2, 3)},
               {"PAL(7,9)", rgb(9, 9, 9)},
               {"rgb(1,2,3)", 0x02000000 + 65536 * 3 + 256 * 2 + 1},
               {"rgb( 1, 2,3)", 0x02000000 + 65536 * 3 + 256 * 2 + 1},
               {"_IBLUE", global.palette[tone::bright_blue]},
               {"Icyan", global.palette[tone::bright_cyan]},
               {"BLACK", global.palette[tone::black]},
               {"BLUE", global.palette[tone::blue]},
               {"GRUMPY", 0},
               {"PALEGRAY", rgb(220, 220, 220)},
               {"BACK_FILL", 1},
               {"BUTTON_PATCH", 100 * look::button + 2},
               {"BUTTON_FILL", 100 * look::button + 1},
               {"VENEER_MASK", 100 * look::label_mask + 2},
               {"PATCH", 14},
               {"PROMPT", 15},
               {"MASK", 24},
               {"", global.palette[tone::black]},
               {"no such colour", global.palette[tone::black]}};
  for (const auto& c : cases) EXPECT_EQ(trans_color(c.text), c.means) << c.text;
}

TEST_F(tools, every_colour_has_a_text_that_means_it) {
  // The way back from colour to name works because the fixture made the palette's colours differ.
  for (int n = 0; n < tone::olive; ++n)
    EXPECT_EQ(trans_color(color_name(global.palette[n]).c_str()), global.palette[n]);
  EXPECT_EQ(color_name(rgb(1, 2, 3)), "rgb(1,2,3)");
}

TEST_F(tools, lighter_and_darker) {
  // A positive percentage goes that part of the way to 255, rounded down: 100 + 155 * 50 / 100 is
  // 177. A negative one goes towards 0.
  EXPECT_EQ(rgb_adjust(rgb(100, 200, 0), 50), rgb(177, 227, 127));
  EXPECT_EQ(rgb_adjust(rgb(100, 200, 0), -50), rgb(50, 100, 0));
  EXPECT_EQ(rgb_adjust(rgb(100, 200, 0), 0), rgb(100, 200, 0));
}

TEST_F(tools, brushes_paint_what_their_colour_says) {
  palette_slot(7, 10, 20, 30);
  // Grey goes down first, so that a brush that paints nothing can be told from one that does, as
  // with rgb(1, 1, 1) below.
  const auto painted = [&](colour c, int x) {
    fill_box(task->output_dc, {0, 0, 9, 9}, find_brush(rgb(90, 90, 90)));
    fill_box(task->output_dc, {0, 0, 9, 9}, want_brush(c));
    return colour_at(task->output_dc, x, 0);
  };
  EXPECT_EQ(painted(palette_index(7), 0), rgb(10, 20, 30));
  EXPECT_EQ(painted(rgb(1, 1, 1), 0), rgb(90, 90, 90));
  EXPECT_EQ(painted(-rgb(50, 60, 70), 0), rgb(50, 60, 70));
  // A negative colour is a pattern: the pixel at 0 has the colour and its neighbour is white.
  EXPECT_EQ(painted(-rgb(50, 60, 70), 1), rgb(255, 255, 255));
}

TEST_F(tools, sizes_follow_the_zoom) {
  EXPECT_EQ(want_font(nullptr, 0, 0, 0, 12, 0), 12);
  EXPECT_EQ(task->current_font.width, 4);
  task->zoom_pct = 150;
  EXPECT_EQ(want_font(nullptr, 0, 0, 0, 12, 0), 18);
  // The style bit 0x20000 keeps the zoom out, so 12 stays 12 where the line above gives 12 * 150 /
  // 100 = 18.
  EXPECT_EQ(want_font(nullptr, 0, 0, 0x20000, 12, 0), 12);
  // A size of 0 comes out as 4, even at this zoom.
  EXPECT_EQ(want_font(nullptr, 0, 0, 0, 0, 0), 4);
}

TEST_F(tools, fonts_by_the_numbers_that_go_by_what_is_current) {
  const int times = add_font("Times New Roman");
  // Number 0 is ARIAL from the fixture, so the first new face gets 1. Asking again in another case
  // finds the same entry.
  EXPECT_EQ(times, 1);
  EXPECT_EQ(add_font("TIMES new roman"), times);
  want_font(nullptr, rgb(9, 8, 7), times, 1, 20, 0);
  font* const bold = style_of(task->window_dc).face;
  save_font();

  // Face number 253 keeps the face that is current, while size and style change, hence another
  // font object.
  want_font(nullptr, 0, 253, 0, 30, 0);
  EXPECT_STREQ(task->current_font.face, "TIMES NEW ROMAN");
  EXPECT_NE(style_of(task->window_dc).face, bold);
  EXPECT_EQ(restore_font(), 20);
  EXPECT_EQ(style_of(task->window_dc).face, bold);
  EXPECT_EQ(style_of(task->window_dc).ink, rgb(9, 8, 7));

  // With 0 the pen's font is saved and with 1 it is brought back; in between it is changed and
  // then zapped.
  save_current_pen(0);
  want_font(nullptr, 0, 0, 0, 14, 0);
  zap_current_pen();
  EXPECT_EQ(save_current_pen(1), 20);
  EXPECT_EQ(style_of(task->window_dc).face, bold);
  char face[41];
  std::uint32_t style;
  std::uint16_t size;
  colour text;
  get_font_info(face, &style, &size, &text);
  EXPECT_STREQ(face, "TIMES NEW ROMAN");
  EXPECT_EQ(style, 1u);
  EXPECT_EQ(size, 20);
  EXPECT_EQ(text, rgb(9, 8, 7));
}

TEST_F(tools, a_printed_size_goes_by_the_resolution) {
  task->raise(flag::printer_metrics);
  task->print_flags = 0x1000;
  const int inch = size_of(task->output_dc).per_inch_y;
  EXPECT_EQ(want_font(nullptr, 0, 0, 0, 12, 0), inch / 6);
  task->print_flags = 0x10 | 0x200;
  EXPECT_EQ(want_font(nullptr, 0, 0, 0, 12, 0), inch / 8);
  task->print_flags = 0;
  // The points go through hundredths and are cut off at each division: at 96 to the inch, 9600 /
  // 72 is 133 and 133 * 36 / 100 is 47, not 48. The test must divide in the same order.
  EXPECT_EQ(want_font(nullptr, 0, 0, 0, 36, 0), inch * 100 / 72 * 36 / 100);
}

TEST_F(tools, lines_cover_what_they_say) {
  device_context* dc = task->output_dc;
  // It also wipes the picture white, so each call sees what was drawn since the last one, and
  // colours must be read before it. An untouched picture gives {100, 100, -99, -99}.
  const auto painted = [&] {  // the box that isn't white
    int left = 100, top = 100, right = 0, bottom = 0;
    for (int y = 0; y < 100; ++y)
      for (int x = 0; x < 100; ++x)
        if (colour_at(dc, x, y) != rgb(255, 255, 255)) {
          left = std::min(left, x);
          top = std::min(top, y);
          right = std::max(right, x);
          bottom = std::max(bottom, y);
        }
    fill_box(dc, {0, 0, 100, 100}, find_brush(rgb(255, 255, 255)));
    return std::vector{left, top, right - left + 1, bottom - top + 1};
  };
  want_brush(rgb(9, 9, 9));
  draw_line(1, 10, 20, 10, 20);
  EXPECT_EQ(painted(), (std::vector{10, 20, 1, 1}));
  // Drawn from right to left, it still covers 10 to 29: the far end is left out.
  draw_line(2, 30, 20, 10, 20);
  EXPECT_EQ(painted(), (std::vector{10, 20, 20, 2}));
  draw_line_transparent(8, 0, 10, 90, 10, 128, rgb(255, 0, 0));
  // Red at 128 of 255 over white leaves about 255 - 128 = 127 of the green.
  EXPECT_NEAR(green_of(colour_at(dc, 5, 12)), 127, 2);
  EXPECT_EQ(painted(), (std::vector{0, 10, 90, 8}));
  for (const int width : {1, 3}) {
    draw_line_transparent(width, 10, 20, 30, 20, 255, rgb(255, 0, 0));
    EXPECT_EQ(painted(), (std::vector{10, 20, 20, width}));
    draw_line_transparent(width, 10, 20, 10, 30, 255, rgb(255, 0, 0));
    EXPECT_EQ(painted(), (std::vector{10, 20, width, 10}));
  }
  draw_rect_transparent(5, 6, 7, 8, 255, rgb(255, 0, 0));
  EXPECT_EQ(painted(), (std::vector{5, 6, 7, 8}));
  task->colours[task_look::display].light_40 = rgb(1, 2, 3);
  task->colours[task_look::display].dark_40 = rgb(4, 5, 6);
  h_3d_line(1, 10, 50, 60, 50);
  EXPECT_EQ(colour_at(dc, 10, 50), rgb(1, 2, 3));
  EXPECT_EQ(colour_at(dc, 10, 51), rgb(4, 5, 6));
  EXPECT_EQ(painted(), (std::vector{10, 50, 50, 2}));
  // The first argument turns the relief round: with 1 the light line comes first, with 0 the dark
  // one.
  v_3d_line(0, 10, 20, 10, 60);
  EXPECT_EQ(colour_at(dc, 10, 20), rgb(4, 5, 6));
  EXPECT_EQ(colour_at(dc, 11, 20), rgb(1, 2, 3));
  EXPECT_EQ(painted(), (std::vector{10, 20, 2, 40}));
}

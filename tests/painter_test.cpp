// What stands on a screen: boxes, prompts, lists, and what the mouse finds there.
#include "screen/painter.h"
#include <gtest/gtest.h>
#include "box_look.h"
#include "global_record.h"
#include "keyin/keyin.h"
#include "platform/drawing.h"
#include "record/record.h"
#include "screen/prompt_table.h"
#include "screen/screen.h"
#include "screen/workspace.h"
#include "slotio/slotio.h"
#include "tables/screen.h"

using columns = ::screen::text;
static global_record& global = *get_global_record();
static constexpr int everything = paint::label | paint::data;

// Gives a test its own workspace, two temporary records and a context of 400 x 300 pixels.
// make_screen writes a small definition, and the tests paint it through show or scr_disply and
// compare pixels.
struct painter : testing::Test {
  static void SetUpTestSuite() {
    global.default_font_size = global.second_font_size = 16;
    std::strcpy(global.default_face, "ARIAL");
    load_looks();
  }
  void SetUp() override {
    task = CreatePWS(nullptr);
    task->screen_record = rctmp();
    task->work_record = rctmp();
    task->output_dc = task->window_dc = dc = create_context(400, 300);
  }
  void TearDown() override {
    task->output_dc = task->window_dc = nullptr;
    destroy_context(dc);
    PutPWS(nullptr);
  }

  // Items of a column of the definition, separated by '|'.
  void put(int field, std::string items) {
    // 0xFF separates the items, and item n belongs to prompt n: from "0|10|210|10|110" prompt 3
    // gets 210. An empty item gives its prompt no value.
    std::replace(items.begin(), items.end(), '|', '\xFF');
    occ_put_text(task->screen_record, field, 0, items.c_str());
  }
  // The ground, two fields beside each other, and a list of two columns with five lines.
  void make_screen() {
    put(columns::patch_text, " |Name|Town|Item|Text");
    put(columns::patch_x, "0|10|210|10|110");
    put(columns::patch_y, "0|10|10|50|50");
    put(columns::patch_width, "400|40|40|100|100");
    put(columns::patch_depth, "300|20|20|20|20");
    put(columns::picture, "|~|~|~|~");
    put(columns::mask_x, "0|50|250|10|110");
    // A list of depth 100 with five lines has 20 pixels a line, so line n starts at y = 70 + 20 *
    // (n - 1).
    put(columns::mask_y, "0|10|10|70|70");
    put(columns::mask_width, "0|120|120|100|100");
    put(columns::mask_depth, "0|20|20|100|100");
    put(columns::mask_frame, "0|2|2|0|0");
    put(columns::mask_frame + 1, "0|2|2|0|0");
    put(columns::mask_frame + 2, "0|2|2|2|2");
    put(columns::mask_frame + 3, "0|2|2|2|2");
    // Prompts 4 and 5 both name 4 as their head, which makes them one list that is scrolled and
    // marked together.
    put(columns::group_head, "|||4|4");
    put(columns::lines_shown, "|||5|5");
    put(columns::flags, "2||||");
    // Builds the entries of the task from the texts put above. A test that puts more columns
    // afterwards has to call it again.
    loadscrfuncs(task->screen_record);
  }
  void go_to(int prompt, int line) {
    task->curprompt = static_cast<std::uint16_t>(prompt);
    task->curline = static_cast<std::int16_t>(line);
  }
  // display_prompt takes prompt and line from the task, so go_to comes first. It gives 0 where
  // there's nothing to show, 1 for the usual form and 2 for the large one.
  int show(int prompt, int line, int mode) {
    go_to(prompt, line);
    return display_prompt(mode);
  }

  std::vector<std::uint32_t> pixels(box part) const {
    picture* taken = take_picture(dc, part);
    std::vector<std::uint32_t> all(pixels_of(taken), pixels_of(taken) + part.width * part.depth);
    destroy_picture(taken);
    return all;
  }
  std::vector<std::uint32_t> whole() const { return pixels({0, 0, 400, 300}); }
  std::uint32_t spot_at(int x, int y, int* line = nullptr, std::uint16_t* part = nullptr) {
    task->mousex = static_cast<std::int16_t>(x);
    task->mousey = static_cast<std::int16_t>(y);
    const std::uint32_t found = is_hot_spot(part);
    if (line) *line = static_cast<std::int16_t>(found >> 16);
    return found & 0xFFFF;
  }

  PWS* task;
  device_context* dc;
};

TEST_F(painter, BoxesAreFilledAsTheirLookSays) {
  const colour_block colours{.fill = rgb(128, 128, 128),
                             .lower = rgb(10, 200, 10),
                             .upper = rgb(200, 10, 10),
                             .dark_40 = rgb(60, 60, 60)};
  // Covers x 20 to 79 and y 20 to 59. With a frame of 4, x = 22 lies in the frame, 24 is the first
  // column inside it, and 19 and 80 are just outside.
  prompt_descriptor d{.x = 20, .y = 20, .width = 60, .depth = 40};
  d.frame_top = d.frame_bottom = d.frame_left = d.frame_right = 4;
  const auto paint_box = [&](std::uint64_t look, int mode) {
    fill_box(dc, {0, 0, 400, 300}, find_brush(rgb(1, 2, 3)));
    d.normal_look = look;
    DisplayPrompt(mode, &d, &colours, "", 0, 0);
  };
  constexpr colour before = rgb(1, 2, 3);
  const struct {
    std::uint64_t look;
    int mode;
    colour frame, outline, inside;
  } cases[] = {{0, 0, colours.fill, colours.upper, colours.lower},
               {0, paint::frame_only, colours.fill, before, before},
               {0, paint::one_line, before, before, before},
               {box_look::darker, 0, rgb(96, 96, 96), colours.upper, colours.lower},
               {box_look::unseen, 0, before, before, before}};
  for (const auto& c : cases) {
    paint_box(c.look, c.mode);
    EXPECT_EQ(colour_at(dc, 22, 30), c.frame) << c.look << " " << c.mode;
    EXPECT_EQ(colour_at(dc, 24, 30), c.outline) << c.look << " " << c.mode;
    EXPECT_EQ(colour_at(dc, 50, 40), c.inside) << c.look << " " << c.mode;
    EXPECT_EQ(colour_at(dc, 19, 30), before);
    EXPECT_EQ(colour_at(dc, 80, 30), before);
  }
  // The shading runs from top to bottom: rows 21 and 58 differ. With no_gradient rows 24 and 56
  // are alike, and the last column, 79, takes dark_40.
  paint_box(box_look::shaded, 0);
  EXPECT_NE(colour_at(dc, 50, 21), colour_at(dc, 50, 58));
  global.no_gradient = true;
  paint_box(box_look::shaded, 0);
  global.no_gradient = false;
  EXPECT_EQ(colour_at(dc, 22, 24), colour_at(dc, 22, 56));
  EXPECT_EQ(colour_at(dc, 79, 40), colours.dark_40) << "edges instead";
}

// Whatever happened in between, a prompt that's painted again looks as the whole screen showed it.
TEST_F(painter, TheCursorLeavesNothingBehind) {
  make_screen();
  for (int line = 1; line <= 3; ++line) occ_put_text(0, 4, line, "Wheat");
  occ_put_text(0, 2, 1, "Miller");
  EXPECT_GT(scr_disply(everything), 5);
  const auto calm = whole();

  EXPECT_EQ(show(2, 1, everything | paint::current), 1);
  EXPECT_FALSE(whole() == calm);
  show(2, 1, everything);
  EXPECT_TRUE(whole() == calm);

  show(4, 1, everything | paint::current);
  EXPECT_FALSE(pixels({112, 75, 90, 5}) == pixels({112, 115, 90, 5}))
      << "the line is marked in the other column too";
  show(5, 1, everything | paint::current);
  show(5, 3, everything | paint::current);
  EXPECT_TRUE(pixels({112, 75, 90, 5}) == pixels({112, 155, 90, 5}));
  const auto lit = whole();
  scr_disply(everything);
  EXPECT_TRUE(whole() == lit);
  show(3, 1, everything | paint::current);
  show(3, 1, everything);
  EXPECT_TRUE(whole() == calm);
}

TEST_F(painter, AListScrollsToItsCurrentLine) {
  make_screen();
  for (int line = 1; line <= 9; ++line) {
    occ_put_text(0, 4, line, std::string(line, 'i').c_str());
    occ_put_text(0, 5, line, std::string(line, 'm').c_str());
  }
  scr_disply(everything);
  const auto fifth = pixels({112, 150, 90, 20});
  show(4, 9, everything | paint::current);
  EXPECT_STREQ(occ_text(task->screen_record, columns::top_line, 4), "5");
  EXPECT_EQ(task->window_start, 5);
  EXPECT_TRUE(pixels({112, 70, 90, 20}) == fifth) << "the other column goes along";
  show(4, 3, everything | paint::current);
  EXPECT_EQ(task->entry(4)->top_line, 3);
}

TEST_F(painter, PromptsShowOnTheirPagesOnly) {
  make_screen();
  put(columns::page, "|1|2,3|2|2");
  loadscrfuncs(task->screen_record);
  const auto shown = [&](int page) {
    task->page_byte = static_cast<std::uint8_t>(page);
    scr_disply(everything);
    std::string all;
    for (int n = 2; n <= 5; ++n) all += task->entry(n)->hidden == 1 ? '-' : '+';
    return all;
  };
  EXPECT_EQ(shown(1), "+---");
  EXPECT_EQ(shown(2), "-+++");
  EXPECT_EQ(shown(3), "-+--");
  EXPECT_EQ(shown(1), "+---");
  // This flag outweighs the page: prompt 2 stays hidden on page 1, where it belongs.
  task->entry(2)->flags |= prompt_flag::hidden;
  EXPECT_EQ(shown(1), "----");
}

TEST_F(painter, EmptyDatesTakeTheDayThatTheirDefaultNames) {
  make_screen();
  global.today = 46382;  // 12/26/2026
  put(columns::default_text, "|TODAY|[TODAY]|x");
  put(columns::flags, "2|128|128|");
  loadscrfuncs(task->screen_record);
  // Filled before the defaults are taken, so prompt 3 has to keep this date against its own TODAY.
  occ_put_text(0, 3, 1, "01022027");
  scr_disply(everything | paint::defaults);
  EXPECT_STREQ(occ_text(0, 2, 1), "12262026");
  EXPECT_STREQ(occ_text(0, 3, 1), "01022027");
  EXPECT_STREQ(occ_text(0, 4, 1), "x");
}

TEST_F(painter, WhatIsNotToBePaintedIsLeftAlone) {
  make_screen();
  const auto empty = whole();
  EXPECT_EQ(show(0, 1, everything), 0);
  EXPECT_EQ(show(1, 1, paint::data), 0) << "it has no data";
  stop_painting();
  EXPECT_EQ(show(2, 1, everything), 1);
  EXPECT_TRUE(whole() == empty);
  start_painting();
  const std::int32_t area[] = {0, 0, 200, 40};
  std::copy(std::begin(area), std::end(area), task->repaint_rect);
  scr_disply(everything);
  // Right of the area the context keeps the white it was created with, though the field of prompt
  // 3 lies there.
  EXPECT_TRUE(pixels({200, 0, 200, 300}) == std::vector<std::uint32_t>(200 * 300, 0xFFFFFFFF));
  EXPECT_FALSE(whole() == empty);
}

TEST_F(painter, ALongTextGrowsIntoItsLargeForm) {
  make_screen();
  put(columns::wrap_width, "|100||");
  put(columns::big_picture, "|~||");
  put(columns::big_mask_x, "|50||");
  put(columns::big_mask_y, "|10||");
  put(columns::big_mask_width, "|300||");
  put(columns::big_mask_depth, "|60||");
  loadscrfuncs(task->screen_record);
  occ_put_text(0, 2, 1, "short");
  scr_disply(everything);
  const auto calm = whole();
  constexpr int grown = everything | paint::current | paint::enlarged;
  EXPECT_EQ(show(2, 1, grown), 1);
  EXPECT_EQ(task->fitting_prompt, 2);
  EXPECT_EQ(task->entry(2)->mask.width, 120);

  // Too long for its field, so the big mask, 300 wide, takes the place of the usual one of 120.
  occ_put_text(0, 2, 1, "a text that is longer than its field");
  EXPECT_EQ(show(2, 1, grown), 2);
  EXPECT_EQ(task->entry(2)->mask.width, 300);
  occ_put_text(0, 2, 1, "short");
  // Moving on puts the usual form back. The large one reached over prompt 3, from x 50 to 349, so
  // that has to be painted again too.
  show(3, 1, everything | paint::current);
  show(3, 1, everything);
  EXPECT_EQ(task->big_prompt, 0);
  EXPECT_TRUE(whole() == calm);
}

TEST_F(painter, TheMouseFindsPromptsAndLines) {
  make_screen();
  EXPECT_EQ(spot_at(60, 20), 0u) << "nothing has been painted yet";
  scr_disply(everything);
  int line;
  std::uint16_t part;
  const struct {
    int x, y;
    unsigned spot;
    int line, part;
  } cases[] = {{60, 20, 2, 1, 4}, {60, 11, 2, 1, 2},  {20, 20, 2, 1, 3},   {300, 20, 3, 1, 4},
               {60, 75, 4, 1, 4}, {60, 112, 4, 3, 4}, {150, 168, 5, 5, 4}, {390, 290, 1, 1, 3}};
  for (const auto& c : cases) {
    EXPECT_EQ(spot_at(c.x, c.y, &line, &part), c.spot) << c.x << "," << c.y;
    EXPECT_EQ(line, c.line) << c.x << "," << c.y;
    EXPECT_EQ(part, c.part) << c.x << "," << c.y;
  }
  task->entry(4)->top_line = 11;
  spot_at(150, 112, &line);
  EXPECT_EQ(line, 13);
  task->entry(3)->flags |= prompt_flag::display_only;
  task->entry(3)->mask.x = 50;
  EXPECT_EQ(spot_at(60, 20), 2u) << "a field under a text that's only shown";
}

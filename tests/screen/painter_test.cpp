// What stands on a screen: boxes, prompts, lists, and what the mouse finds there.
#include "screen/painter.h"
#include <gtest/gtest.h>
#include <fstream>
#include <map>
#include <utility>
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
#include "tests/fixtures/painted.h"

using columns = ::screen::text;
// The tests share this record. What they change in it outlives the test, so font size, gradient
// switch and wallpaper handles are put back at the end of the tests that touch them.
static global_record& global = *get_global_record();
static constexpr int everything = paint::label | paint::data;

// Gives a test a fresh task whose window and output are one 400 by 300 context, so whatever is
// painted can be read back as pixels. Most tests take a picture of the screen, disturb it, let the
// painter repair it and compare the two pictures exactly.
struct painter : testing::Test {
  // Runs once, before the first test. The looks are loaded here and not per test, so a test that
  // alters the global colour blocks has to load them again itself.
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
  // The task lets go of the context before it is destroyed, so PutPWS doesn't meet pointers to
  // something that no longer exists.
  void TearDown() override {
    task->output_dc = task->window_dc = nullptr;
    destroy_context(dc);
    PutPWS(nullptr);
  }

  // Items of a column of the definition, separated by '|'.
  void put(int field, std::string items) {
    // The record separates items by the byte 0xFF. As '|' stands in for it here, an item can't
    // itself contain that character; an empty item still counts, so the nth item belongs to prompt
    // n.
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
    put(columns::mask_y, "0|10|10|70|70");
    put(columns::mask_width, "0|120|120|100|100");
    put(columns::mask_depth, "0|20|20|100|100");
    // Frame widths take four neighbouring columns of the definition. The single fields get 2 in
    // each of them, the list columns only in the last two.
    put(columns::mask_frame, "0|2|2|0|0");
    put(columns::mask_frame + 1, "0|2|2|0|0");
    put(columns::mask_frame + 2, "0|2|2|2|2");
    put(columns::mask_frame + 3, "0|2|2|2|2");
    // Both columns name prompt 4 as their head, which makes them one list: they share the marked
    // line and the scroll position kept in entry 4.
    put(columns::group_head, "|||4|4");
    put(columns::lines_shown, "|||5|5");
    put(columns::flags, "2||||");
    // Turns the definition into the entries of the task. Tests that later change pages, list
    // heads, defaults or the large form call it again before painting, while those that change a
    // caption, a label or a picture paint straight away.
    loadscrfuncs(task->screen_record);
  }
  void go_to(int prompt, int line) {
    task->curprompt = static_cast<std::uint16_t>(prompt);
    task->curline = static_cast<std::int16_t>(line);
  }
  // Moves the cursor position even when the mode lacks paint::current, so a later scr_disply works
  // from the prompt and line given here. The result is that of display_prompt: 0, 1 or, for a
  // field that has grown, 2.
  int show(int prompt, int line, int mode) {
    go_to(prompt, line);
    return display_prompt(mode);
  }

  std::vector<std::uint32_t> pixels(box part) const { return pixels_in(dc, part); }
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
  // The box covers x 20 to 79 and y 20 to 59 with a frame of 4. So x 22 lies in the frame, 24 is
  // the first column inside it, and 19 and 80 are the nearest columns that must stay untouched.
  prompt_descriptor d{.x = 20, .y = 20, .width = 60, .depth = 40};
  d.frame_top = d.frame_bottom = d.frame_left = d.frame_right = 4;
  const auto paint_box = [&](std::uint64_t look, int mode) {
    // The surroundings get a colour that no look uses, so a pixel that still has it shows that
    // nothing was painted there.
    fill_box(dc, {0, 0, 400, 300}, find_brush(rgb(1, 2, 3)));
    d.normal_look = look;
    DisplayPrompt(mode, &d, &colours, "", 0, 0);
  };
  constexpr colour before = rgb(1, 2, 3);
  // For each look and mode, the colours expected in the frame, on the outline just inside it and
  // in the middle. The darker look takes three quarters of the fill: 128 becomes 96.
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
  paint_box(0, 0);
  // The inside is 60 - 2 * 4 = 52 wide and 40 - 2 * 4 = 32 deep. A text has to change this part
  // and leave the top of the frame as it was.
  const auto without = pixels({24, 24, 52, 32}), frame = pixels({20, 20, 60, 4});
  d.font_size = 16;
  DisplayPrompt(0, &d, &colours, "Totals", 0, 0);
  EXPECT_FALSE(pixels({24, 24, 52, 32}) == without);
  EXPECT_TRUE(pixels({20, 20, 60, 4}) == frame);
  paint_box(box_look::shaded, 0);
  EXPECT_NE(colour_at(dc, 50, 21), colour_at(dc, 50, 58));
  // Without gradients the shaded look must have one colour from top to bottom, and the last
  // column, x 79, shows the dark edge colour in its place.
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
  // The reference picture, with no cursor anywhere. It is taken after the texts are in, so that
  // later differences come from the cursor alone.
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
  // Painting the whole screen again must keep the mark of the cursor, not wipe it.
  const auto lit = whole();
  scr_disply(everything);
  EXPECT_TRUE(whole() == lit);
  show(3, 1, everything | paint::current);
  show(3, 1, everything);
  EXPECT_TRUE(whole() == calm);
}

// Each bit that a definition can carry changes the picture of a field, under the cursor too, and a longer
// text leaves nothing behind on any of these grounds.
TEST_F(painter, EveryLookShows) {
  using namespace box_look;
  make_screen();
  std::vector<std::uint64_t> looks = {0,
                                      shaded,
                                      darker,
                                      raised,
                                      raised | twofold,
                                      raised | all_edges(black),
                                      inner_thick,
                                      inner_light,
                                      8,
                                      inner_thick | inner_light,
                                      all_edges(sunken),
                                      all_edges(sunken) | single_lines};
  // Edges are tried one side at a time, so a look that draws on the wrong side or ignores the side
  // shows up as a duplicate picture. The bevelled and sunken kinds are joined with black on the
  // same side.
  for (const std::uint64_t kind : {plain, black, white})
    for (int s = 0; s < side::count; ++s) looks.push_back(edge(kind, s));
  for (const std::uint64_t kind : {bevelled, bevelled_black, sunken})
    for (int s = 0; s < side::count; ++s) looks.push_back(edge(kind, s) | edge(black, s));
  task->colours[task_look::line].light_40 = rgb(255, 200, 200);
  // A reference into the task's entry, so a changed look counts at the next painting without
  // loading the definition again.
  prompt_descriptor& d = task->entry(2)->mask;
  d.frame_top = d.frame_bottom = d.frame_left = d.frame_right = 3;
  for (const int mode : {0, paint::current}) {
    // Maps a picture to the look that first produced it. If emplace finds the picture already
    // there, two looks can't be told apart and the message names both. The map starts empty for
    // each mode, as only pictures of the same mode are compared.
    std::map<std::vector<std::uint32_t>, std::uint64_t> seen;
    for (const std::uint64_t look : looks) {
      // The look under test goes where the mode will read it; the other one is held at shaded. A
      // painter that took the wrong one of the two would give the same picture throughout.
      d.normal_look = mode ? shaded : look;
      d.current_look = mode ? look : shaded;
      occ_put_text(0, 2, 1, "i");
      scr_disply(everything);
      show(2, 1, paint::data | mode);
      const auto first = pixels({50, 10, 120, 20});
      const auto [other, is_new] = seen.emplace(first, look);
      EXPECT_TRUE(is_new) << std::hex << look << " looks like " << other->second << " in mode " << mode;
      // The wide text is painted over the short one and the short one over it again, each time
      // asking for the lines only. Any ink of the wide text that remains makes the last picture
      // differ from the first.
      for (const char* text : {"MMMMMM", "i"}) {
        occ_put_text(0, 2, 1, text);
        show(2, 1, paint::data | paint::lines_only | mode);
      }
      EXPECT_TRUE(pixels({50, 10, 120, 20}) == first) << std::hex << look;
    }
  }
}

TEST_F(painter, AButtonIsPressedLitOrRinged) {
  prompt_descriptor d{.x = 20, .y = 20, .width = 60, .depth = 30};
  const colour touch = task->colours[task_look::current_line].upper & 0xFFFFFF;
  // ring_at is the column, counted from the left edge of the button, that has the touch colour; -1
  // means that none of the first seven has it. A deep button pushes the second ring inwards from 3
  // to 5.
  const struct {
    std::uint64_t look;
    int mode, ring_at;
  } cases[] = {{0, 0, -1},
               {0, paint::current, -1},
               {0, paint::lit, 0},
               {0, paint::second_ring, 3},
               {box_look::deep, paint::second_ring, 5},
               {box_look::no_outline, paint::second_ring, -1}};
  for (const auto& c : cases) {
    d.normal_look = d.current_look = box_look::raised | c.look;
    DisplayPrompt(c.mode, &d, task->colours, "", 0, 0);
    for (int x = 0; x < 7; ++x)
      EXPECT_EQ(colour_at(dc, 20 + x, 35) == touch, x == c.ring_at) << c.mode << " " << x;
  }
}

TEST_F(painter, AHotLabelChangesUnderTheMouse) {
  make_screen();
  task->entry(2)->patch.normal_look = box_look::hot;
  scr_disply(everything);
  const colour away = colour_at(dc, 48, 12);
  // This call is made for its side effect: it leaves the mouse at 20, 20, inside the label that
  // spans 10 to 49, and the painting that follows finds it there.
  spot_at(20, 20);
  show(2, 1, paint::label);
  EXPECT_NE(colour_at(dc, 48, 12), away);
  EXPECT_EQ(colour_at(dc, 48, 12), global.colour_blocks[look::hot_spot_2].lower);
}

TEST_F(painter, NamesAndFlagsChooseTheGround) {
  make_screen();
  colour_block* const blocks = global.colour_blocks;
  // Fill, lower and upper are made equal, so a sampled pixel tells which block was chosen,
  // whichever part of the block is used at that spot.
  const auto one_colour = [](colour_block& b, colour c) { b.fill = b.lower = b.upper = c; };
  constexpr colour border = rgb(200, 0, 0), centre = rgb(0, 200, 0), veneer = rgb(0, 0, 200),
                   data = rgb(9, 9, 9);
  one_colour(blocks[look::patch_3d], border);
  one_colour(blocks[look::mask_3d], centre);
  one_colour(blocks[look::label_patch], veneer);
  one_colour(blocks[look::label_mask], data);
  const colour ground = task->colours[task_look::display].fill & 0xFFFFFF, white = rgb(255, 255, 255);
  // Gives prompt 2 a name and paints it, then returns one pixel of its label and one of its field.
  // The name is read again at painting time, so the definition needn't be reloaded.
  const auto grounds = [&](const char* name, int mode = 0) {
    put(columns::label, std::string("|") + name);
    show(2, 1, everything | mode);
    return std::pair{colour_at(dc, 49, 11), colour_at(dc, 150, 20)};
  };
  // A plain name leaves the label on the screen's ground and the field white. A leading '!' brings
  // the 3D blocks for both, and a trailing '^' swaps only the label's block for the veneer.
  EXPECT_EQ(grounds("NA"), std::pair(ground, white));
  EXPECT_EQ(grounds("!A"), std::pair(border, centre));
  EXPECT_EQ(grounds("A^"), std::pair(veneer, centre));
  // Under the cursor the name no longer decides: the field looks the same for both.
  EXPECT_EQ(grounds("!A", paint::current).second, grounds("NA", paint::current).second);
  {
    // The flag holds only inside these braces, so the cases after them run without it.
    const flag_scope asked(task, flag::veneer_look);
    EXPECT_EQ(grounds("!A"), std::pair(veneer, data));
  }
  // Now the fill of this block differs from its lower and upper colours, which still are border.
  // With label_colours on, "!D" shows the fill and "NA" one of the other two, while "!A" drops
  // back to the ground.
  blocks[look::patch_3d].fill = data;
  task->label_colours = 1;
  EXPECT_EQ(grounds("!D").first, data);
  EXPECT_EQ(grounds("!A").first, ground);
  EXPECT_EQ(grounds("NA").first, border);
  task->label_colours = 0;
  task->entry(2)->flags2 |= prompt_flag2::no_box;
  EXPECT_EQ(grounds("!A").second, ground);
  // A prompt of a report keeps its white field even when it is painted as the current one.
  task->entry(2)->flags2 = prompt_flag2::report;
  EXPECT_EQ(grounds("NA", paint::current).second, white);
  task->entry(2)->flags2 = 0;
  put(columns::picture, "|{{color,c=White,t=255}}~");
  grounds("NA");
  EXPECT_EQ(colour_at(dc, 50, 20), white) << "a tinted frame";
  // Undoes the changes to the global blocks, which the tests that follow would otherwise paint
  // with.
  load_looks();
}

// As a module does that walks a grid of its own while the cursor is elsewhere.
TEST_F(painter, ModulesMoveTheBarAndPutItOut) {
  make_screen();
  for (int line = 1; line <= 5; ++line) occ_put_text(0, 4, line, "Wheat");
  scr_disply(everything);
  const auto calm = whole();
  const auto marked = [&] {
    std::string lines;
    for (int y = 72; y < 170; y += 20) lines += colour_at(dc, 200, y) == rgb(255, 255, 255) ? '-' : '+';
    return lines;
  };
  // Sets the bar's own position in the task, which is separate from the cursor's, and lets
  // hi_lo_bar show it. An earlier bar must go out without being asked to, as the second call
  // checks.
  const auto put_bar = [&](int line) {
    task->bar_prompt = 4;
    task->bar_line = static_cast<std::uint16_t>(line);
    hi_lo_bar(1, 0);
  };
  put_bar(2);
  EXPECT_EQ(marked(), "-+---");
  put_bar(4);
  scr_disply(everything);
  EXPECT_EQ(marked(), "---+-");
  lolite(5, 1);
  EXPECT_EQ(marked(), "---+-");
  lolite(5, 4);
  EXPECT_TRUE(whole() == calm);

  hilite(4, 1);
  hilite(4, 3);
  EXPECT_EQ(marked(), "--+--");
  go_to(4, 5);
  hi_lo_bar(0, paint::bar_at_cursor);
  EXPECT_EQ(marked(), "-----");
  lolite(4, 3);
  EXPECT_TRUE(whole() == calm);

  hilite(2, 1);
  EXPECT_FALSE(whole() == calm);
  lolite(2, 1);
  EXPECT_TRUE(whole() == calm) << "a single field";

  // A bar set by a module goes out when the cursor enters a field outside the list.
  put_bar(2);
  show(2, 1, everything | paint::current);
  EXPECT_EQ(marked(), "-----");
  // The flag is set on the head of the list, and the check looks at the other column: it mustn't
  // be marked even though the cursor stands in the list.
  task->entry(4)->flags |= prompt_flag::look_3d;
  show(4, 2, everything | paint::current);
  EXPECT_EQ(marked(), "-----") << "a list that wants no bar";
}

TEST_F(painter, ListsOfOneLineAndTextsArePutOutToo) {
  // Two unusual shapes: a list with a head but a single line, and two prompts with five lines but
  // no head that joins them. The first is also walked through with the cursor before its text
  // changes.
  for (const auto& [heads, lines] : {std::pair{"|||4|4", "|||1|1"}, {"", "|||5|5"}}) {
    make_screen();
    put(columns::group_head, heads);
    put(columns::lines_shown, lines);
    loadscrfuncs(task->screen_record);
    occ_put_text(0, 4, 1, "Wheat");
    scr_disply(everything);
    const auto calm = whole();
    if (*heads) {
      show(4, 1, everything | paint::current);
      show(5, 1, everything | paint::current);
      show(2, 1, everything | paint::current);
      show(2, 1, everything);
    }
    // The text changes and changes back, painted as one line of a group each time. After "Wheat"
    // has returned nothing of "Barley" may be left.
    for (const char* text : {"Barley", "Wheat"}) {
      occ_put_text(0, 4, 1, text);
      show(4, 1, paint::data | paint::one_line | paint::group_pass);
    }
    EXPECT_TRUE(whole() == calm) << lines;
  }
}

// A message or the "Task:" line goes away over a part of a list whose figures have just changed.
TEST_F(painter, ChangesShowAlsoBesideAPartThatWasPaintedFirst) {
  make_screen();
  scr_disply(everything);
  go_to(2, 1);
  for (const int line : {1, 5}) occ_put_text(0, 4, line, "Barley");
  paint_under_msg(150, 200, 0, 399);
  redisplay();
  const auto shown = whole();
  scr_disply(everything);
  EXPECT_TRUE(whole() == shown);
}

TEST_F(painter, PartsOfAScreenArePaintedAlone) {
  make_screen();
  occ_put_text(0, 2, 1, "Miller");
  task->entry(1)->flags |= prompt_flag::backdrop;
  task->entry(2)->patch.normal_look = box_look::shaded;
  scr_disply(everything);
  const auto calm = whole();
  // Asking for the labels alone, the data alone or neither must leave a finished screen as it is,
  // so no part may paint over another.
  for (const int mode : {paint::label, paint::data, 0}) {
    scr_disply(mode);
    EXPECT_TRUE(whole() == calm) << mode;
  }
  // Spoils an area across label, field and bare ground, 100 pixels each way from x 30 and y 5. The
  // repair takes inclusive limits in the order top, bottom, left, right: 5 to 104 and 30 to 129.
  draw_rect_transparent(30, 5, 100, 100, 128, rgb(255, 0, 0));
  go_to(0, 0);
  paint_under_msg(5, 104, 30, 129);
  EXPECT_TRUE(whole() == calm) << "the ground between the prompts too";
  // A black spot where only the ground lies. With prompt 1 hidden no prompt covers it, so
  // blankscreen has to remove it.
  draw_rect_transparent(380, 280, 9, 9, 255, 0);
  task->entry(1)->hidden = 1;
  blankscreen();
  scr_disply(everything);
  EXPECT_TRUE(whole() == calm) << "blanked, without a ground of its own";
  task->entry(1)->hidden = 0;
  for (const char* label : {" |Mmm|Town|Item|Text", " |Name|Town|Item|Text"}) {
    // Checked before the new caption goes in: the first round still sees the calm screen, the
    // second sees "Mmm" in place of "Name" and must differ. label[2] is the first letter of the
    // caption.
    EXPECT_EQ(whole() == calm, label[2] == 'M');
    put(columns::patch_text, label);
    display_patch_text(2);
  }
  EXPECT_TRUE(whole() == calm);

  show(2, 1, everything | paint::current);
  const auto lit = whole();
  // Paints new data without paint::current while the cursor's look is on the screen. x 50 and 250
  // are the first frame columns of fields 2 and 3, so they differ as long as field 2 keeps the
  // cursor's frame.
  show(2, 1, paint::data | paint::lines_only);
  EXPECT_NE(colour_at(dc, 50, 20), colour_at(dc, 250, 20)) << "new data leave the cursor's frame alone";
  {
    // With this flag a full painting keeps the current prompt lit.
    const flag_scope keep(task, flag::keep_place);
    scr_disply(everything);
    EXPECT_TRUE(whole() == lit);
  }
  // Hiding lasts beyond this one call: full paintings leave the prompt out until paint::show
  // brings it back.
  show(2, 1, everything | paint::hide);
  scr_disply(everything);
  EXPECT_FALSE(whole() == calm);
  show(2, 1, everything | paint::show);
  scr_disply(everything);
  EXPECT_TRUE(whole() == calm);

  scr_disply(everything | paint::numbers);
  const auto numbers = whole();
  // The strip at the left end of field 2 where its number stands. It must stay the same with the
  // picture of an amount and change when names are asked for as well.
  const auto two = pixels({50, 10, 11, 20});
  put(columns::picture, "|>###,###.##|~|~|~");
  scr_disply(everything | paint::numbers);
  EXPECT_TRUE(pixels({50, 10, 11, 20}) == two) << "the number of an amount isn't lost";
  put(columns::label, "|NA");
  scr_disply(everything | paint::numbers | paint::labels);
  EXPECT_FALSE(numbers == calm || pixels({50, 10, 11, 20}) == two);
}

TEST_F(painter, LongLabelsInLargeLettersAreNarrowerNotLower) {
  // The size is global and is set back at the end. The checks between are EXPECT, which carry on
  // after a failure, so the reset is still reached.
  global.default_font_size = 22;
  make_screen();
  put(columns::patch_text, " |HHHHH|H|Item|Text");
  scr_disply(everything);
  // Counts the rows of a label that have a dark pixel within its 40 columns, which gives the
  // height of the letters. Five letters squeezed into the width must be as tall as a single one.
  const auto height_at = [&](int x) {
    int rows = 0;
    for (int y = 10; y < 30; ++y) {
      bool inked = false;
      for (int n = 0; n < 40; ++n) inked = inked || (colour_at(dc, x + n, y) & 0xFF) < 100;
      rows += inked;
    }
    return rows;
  };
  EXPECT_GT(height_at(10), 0);
  EXPECT_EQ(height_at(10), height_at(210));
  global.default_font_size = 16;
}

TEST_F(painter, OnlyTheCursorsLineIsPaintedAnew) {
  make_screen();
  scr_disply(everything);
  const auto empty = pixels({10, 70, 200, 20});
  for (int line = 1; line <= 2; ++line) occ_put_text(0, 5, line, "Wheat");
  go_to(4, 2);
  scr_disply(paint::data | paint::one_line);
  EXPECT_TRUE(pixels({10, 70, 200, 20}) == empty);
  EXPECT_FALSE(pixels({10, 90, 200, 20}) == empty);
}

TEST_F(painter, PicturesStayUnderTheBarAndGiveWayToAPress) {
  // "BM" and these 13 numbers make the 54 bytes that precede the pixels. A row takes 4 * 3 = 12
  // bytes, already a multiple of four, so it needs no padding, and the file has 54 + 48 = 102
  // bytes.
  const std::uint32_t head[] = {102, 0, 54, 40, 4, 4, 24 << 16 | 1,
                                0,   0, 0,  0,  0, 0};  // 4 x 4 pixels, all red
  std::string bytes = "BM" + std::string(reinterpret_cast<const char*>(head), sizeof head);
  // Pixels are stored blue, green, red. The length must be given, since the zero bytes would
  // otherwise end the string at once.
  for (int n = 0; n < 16; ++n) bytes.append("\0\0\xFF", 3);
  const char* const path = "painter_test.bmp";
  // The stream is a temporary, so it is flushed and closed at the end of this statement, before
  // the file is opened for reading below.
  std::ofstream(path) << bytes;
  make_screen();
  put(columns::image, std::string("|") + path);
  setup_bitmaps(task->screen_record);
  global.wallpapers[1].file = disk_open(path, file_mode::read_only);
  // The length leaves out the 14 bytes of the file header.
  global.wallpapers[1].length = static_cast<std::uint32_t>(bytes.size() - 14);
  task->entry(5)->flags = prompt_flag::wallpaper;
  occ_put_text(0, 5, 2, "Wheat");
  scr_disply(everything);
  const auto calm = whole();
  EXPECT_EQ(colour_at(dc, 200, 95), rgb(255, 0, 0));
  hilite(4, 2);
  EXPECT_NE(colour_at(dc, 200, 95), rgb(255, 0, 0));
  lolite(4, 2);
  EXPECT_TRUE(whole() == calm);

  show(2, 1, paint::label | paint::current);
  EXPECT_EQ(colour_at(dc, 10, 10), rgb(255, 0, 0));
  // With this look the picture shifts when pressed: its first corner at 10, 10 comes free while
  // 11, 11 stays red.
  task->entry(2)->patch.current_look = box_look::picture_moves;
  show(2, 1, paint::label | paint::current);
  EXPECT_NE(colour_at(dc, 10, 10), rgb(255, 0, 0));
  EXPECT_EQ(colour_at(dc, 11, 11), rgb(255, 0, 0));
  // The handle is zeroed in the same step that closes it, so no later test paints from a closed
  // file.
  disk_close(std::exchange(global.wallpapers[1].file, 0));
  disk_remove(path);
}

TEST_F(painter, AListScrollsToItsCurrentLine) {
  make_screen();
  for (int line = 1; line <= 9; ++line) {
    // Line n has n letters, so a line can be recognised by its picture wherever it stands.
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
  show(5, 1, everything);
  EXPECT_EQ(task->entry(4)->top_line, 3) << "a column that is only painted anew";
  // Data alone, without the cursor's mode, but the call has put the current line at 9. The full
  // painting follows that line and scrolls to 5 again.
  show(5, 9, paint::data);
  scr_disply(everything);
  EXPECT_EQ(task->entry(4)->top_line, 5);
}

TEST_F(painter, PromptsShowOnTheirPagesOnly) {
  make_screen();
  // Prompt 2 stands on page 1, prompt 3 on pages 2 and 3, both list columns on page 2.
  put(columns::page, "|1|2,3|2|2");
  loadscrfuncs(task->screen_record);
  // Turns to a page, paints it and tells for prompts 2 to 5 which are shown, '-' for a hidden one.
  // Painting is what brings the hidden marks up to date, so it must come before they are read.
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
  // A prompt with this flag stays away even on its own page.
  task->entry(2)->flags |= prompt_flag::hidden;
  EXPECT_EQ(shown(1), "----");
}

TEST_F(painter, EmptyDatesTakeTheDayThatTheirDefaultNames) {
  make_screen();
  global.today = 46382;  // 12/26/2026
  put(columns::default_text, "|TODAY|[TODAY]|x");
  put(columns::flags, "2|128|128|");
  loadscrfuncs(task->screen_record);
  // A field that already has a value must keep it; defaults go only into empty ones. A default
  // that names no day, like "x", is taken as it stands.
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
  // While painting is stopped the call still reports 1, but no pixel changes.
  stop_painting();
  EXPECT_EQ(show(2, 1, everything), 1);
  EXPECT_TRUE(whole() == empty);
  start_painting();
  // Left, top, right and bottom of the area to repaint. Everything from x 200 on must stay white
  // although the whole screen is asked for.
  const std::int32_t area[] = {0, 0, 200, 40};
  std::copy(std::begin(area), std::end(area), task->repaint_rect);
  scr_disply(everything);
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
  occ_put_text(0, 3, 1, "a text that is longer than its field");
  scr_disply(everything);
  const auto calm = whole();
  // Field 3 has the long text and field 2 the short one. Their last three columns must match, so
  // the long text is cut off before it reaches the right frame.
  EXPECT_TRUE(pixels({367, 10, 3, 20}) == pixels({167, 10, 3, 20})) << "it ends at the frame";
  constexpr int grown = everything | paint::current | paint::enlarged;
  // Asking for the large form isn't enough: a text that fits stays in the small box and the result
  // is 1. The long text gives 2, and the mask in the entry takes the large width of 300.
  EXPECT_EQ(show(2, 1, grown), 1);
  EXPECT_EQ(task->entry(2)->mask.width, 120);

  occ_put_text(0, 2, 1, "a text that is longer than its field");
  EXPECT_EQ(show(2, 1, grown), 2);
  EXPECT_EQ(task->entry(2)->mask.width, 300);
  occ_put_text(0, 2, 1, "short");
  // The large box reached from x 50 to 349 and covered part of field 3. Moving the cursor there
  // must shrink it and repaint what lay beneath.
  show(3, 1, everything | paint::current);
  show(3, 1, everything);
  EXPECT_EQ(task->big_prompt, 0);
  EXPECT_TRUE(whole() == calm);

  occ_put_text(0, 2, 1, "a text that is longer than its field");
  EXPECT_EQ(show(2, 1, grown), 2);
  // Here the text becomes short while the large form is still open. The data painting must close
  // it and restore labels and ground that it had covered.
  occ_put_text(0, 2, 1, "short");
  scr_disply(paint::data);
  EXPECT_TRUE(whole() == calm) << "though only the data were asked for";
}

TEST_F(painter, AColumnGrowsInAllItsLines) {
  make_screen();
  put(columns::wrap_width, "|||60|");
  put(columns::big_picture, "|||~|");
  put(columns::big_mask_x, "|||10|");
  put(columns::big_mask_y, "|||70|");
  put(columns::big_mask_width, "|||200|");
  put(columns::big_mask_depth, "|||100|");
  loadscrfuncs(task->screen_record);
  for (const int line : {1, 2}) occ_put_text(0, 4, line, "a text that is longer than its field");
  scr_disply(everything);
  const auto beside = [&](int line) { return pixels({114, 72 + 20 * (line - 1), 40, 16}); };
  EXPECT_TRUE(beside(2) == beside(4));
  EXPECT_EQ(show(4, 1, everything | paint::current | paint::enlarged | paint::one_line | paint::group_pass),
            2);
  EXPECT_FALSE(beside(2) == beside(4));
}

TEST_F(painter, TheMouseFindsPromptsAndLines) {
  make_screen();
  EXPECT_EQ(spot_at(60, 20), 0u) << "nothing has been painted yet";
  scr_disply(everything);
  int line;
  std::uint16_t part;
  // What is_hot_spot reports as the part: 4 inside a field, 2 on its frame, 3 on a label or the
  // ground. At x 60, y 11 falls in the frame at 10 to 11, and y 20 falls inside.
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
  // The third line on the screen is now 11 + 2 = 13. The mouse is over column 5, but the first
  // line is taken from the head, prompt 4.
  task->entry(4)->top_line = 11;
  spot_at(150, 112, &line);
  EXPECT_EQ(line, 13);
  task->entry(3)->flags |= prompt_flag::display_only;
  // Moves field 3 over field 2. Being for display only, it mustn't take the mouse from the field
  // beneath.
  task->entry(3)->mask.x = 50;
  EXPECT_EQ(spot_at(60, 20), 2u) << "a field under a text that's only shown";
}

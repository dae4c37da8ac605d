// What the mouse does on a screen: fields, buttons, lists with their bars, pages.
#include "screen/mouse.h"
#include <gtest/gtest.h>
#include "alerts/alerts.h"
#include "bookkit/bookkit.h"
#include "box_look.h"
#include "global_record.h"
#include "keyin/keyin.h"
#include "keyin/keyin_block.h"
#include "platform/main_thread.h"
#include "platform/windows.h"
#include "popup_record.h"
#include "record/record.h"
#include "screen/painter.h"
#include "screen/screen.h"
#include "slotio/slotio.h"
#include "tables/screen.h"

using columns = ::screen::text;
static global_record& global = *get_global_record();

// The screen code calls this to draw; here only the label and data bits of the mode get through.
void scrndspl(int mode) { scr_disply(mode & (paint::label | paint::data)); }

// The last key that the mouse code typed for the user. Tests set it to 0 first to see whether one
// comes.
static int key_typed;
void put_auto_spec_key(PWS*, int key) { key_typed = key; }
// Answers at once, so code that waits for a key does not hold up a test.
int wait_for_key() { return key::down; }

// On the screen of these tests.
enum { ground = 1, name, file_button, item, text, bar, choice, kind, second_page };

// Each test gets a fresh task with a real window of 400 by 300 and the screen built by
// make_screen. Tests feed events through act, which calls standard_mouse, and then look at its
// result, at spot and line, at the fields of the task or, through shown_at, at the pixels
// themselves.
struct mouse : testing::Test {
  // The fonts are set before the looks are loaded, once for all tests.
  static void SetUpTestSuite() {
    global.default_font_size = global.second_font_size = 16;
    std::strcpy(global.default_face, "ARIAL");
    load_looks();
  }
  void SetUp() override {
    start_main_thread(true);
    task = CreatePWS(nullptr);
    task->screen_record = rctmp();
    task->work_record = rctmp();
    task->task_window = open_window({.width = 400, .depth = 300}, {});
    task->output_dc = task->window_dc = create_window_context(task->task_window);
    // Needs the screen record made above, and has to come before the first drawing.
    make_screen();
    scr_disply(paint::label | paint::data);
    task->curprompt = name;
    task->curline = 1;
    // Takes away messages from the set-up, so that the first one a test finds is its own.
    take_shown();
  }
  void TearDown() override {
    // Kept aside, because the task must forget the context before it is destroyed.
    device_context* dc = task->output_dc;
    release_prompt_tools();
    task->output_dc = task->window_dc = nullptr;
    destroy_context(dc);
    close_window(task->task_window);
    task->task_window = nullptr;
    PutPWS(nullptr);
    stop_main_thread();
  }

  // Field entries are divided by the byte FF; the bar stands for it to keep the tables readable.
  // Storing at occurrence 0 writes all entries at once, and entry n belongs to prompt n of the
  // enum.
  void put(int field, std::string items) {
    std::replace(items.begin(), items.end(), '|', '\xFF');
    occ_put_text(task->screen_record, field, 0, items.c_str());
  }
  void make_screen() {
    const std::string button = std::to_string(box_look::raised | box_look::shaded);
    // Two words of 32 bits travel as one decimal number, the second word in the upper half. It is
    // widened before the shift, which would otherwise push its bits out.
    const std::string bar_flags = std::to_string((std::uint64_t{prompt_flag2::scroll_bar} << 32) |
                                                 prompt_flag::special | prompt_flag::hot_spot);
    // Read these tables by position. Labels and enum names differ: "Kind" is the label of choice,
    // and "Sort" that of kind.
    put(columns::patch_text, " |Name|File|Item|Text| |Kind|Sort|More");
    put(columns::patch_x, "0|10|300|10|110|210|10|10|10");
    put(columns::patch_y, "0|10|10|50|50|70|240|270|10");
    put(columns::patch_width, "400|40|60|100|100|16|40|40|40");
    put(columns::patch_depth, "300|20|20|20|20|100|20|20|20");
    put(columns::patch_frame, "0|0|0|0|0|16");
    put(columns::patch_frame + 1, "0|0|0|0|0|16");
    put(columns::patch_look, "0|0|" + button + "|0|0|0");
    put(columns::patch_current_look, "0|0|" + button + "|0|0|0");
    put(columns::picture, "|~||~|~||*|~|~");
    put(columns::mask_x, "0|50|0|10|110|210|50|50|50");
    // The mask of the bar is its thumb, 20 deep. The bar runs from 70 to 170 with an arrow of 16
    // at each end, so the thumb can stand anywhere from 86 to 134.
    put(columns::mask_y, "0|10|0|70|70|86|240|270|10");
    put(columns::mask_width, "0|120|0|100|100|16|20|120|120");
    put(columns::mask_depth, "0|20|0|100|100|20|20|20|20");
    // The fourth side of kind is 18 wide instead of 2, which makes room for its list button.
    for (int side = 0; side < 4; ++side)
      put(columns::mask_frame + side, side == 3 ? "0|2|0|2|2|0|2|18|2" : "0|2|0|0|0|0|2|2|2");
    // Item, text and bar form one list headed by item. Its five lines share a depth of 100, hence
    // 20 for each.
    put(columns::group_head, "|||4|4|4");
    put(columns::lines_shown, "|||5|5");
    put(columns::choices, "||||||XYZ");
    // Name belongs to page 1 and the last field to page 2; those left blank appear on both.
    put(columns::page, "|1|||||||2");
    put(columns::flags, "2||" + std::to_string(prompt_flag::hot_spot) + "|||" + bar_flags + "|8|" +
                            std::to_string(prompt_flag::list_button));
    // Builds the prompts from the record, so all columns have to be in place by now.
    loadscrfuncs(task->screen_record);
  }
  // Line n holds the number n. Lines beyond the count are not cleared, so within one test a list
  // can only grow.
  void fill_list(int lines) {
    for (int n = 1; n <= lines; ++n) occ_put_text2(0, item, n, std::to_string(n).c_str());
  }

  // Plays one mouse event. Spot and line are zeroed first, so a test never sees the answer to the
  // event before.
  int act(int event, int x, int y) {
    task->mousekey = static_cast<std::uint16_t>(event);
    task->mousex = static_cast<std::int16_t>(x);
    task->mousey = static_cast<std::int16_t>(y);
    spot = line = 0;
    return standard_mouse(&spot, &line);
  }
  // Only the result of the release is returned; a test that cares about the press calls act
  // itself.
  int click(int x, int y) {
    act(key::mouse_down, x, y);
    return act(key::mouse_up, x, y);
  }
  colour shown_at(int x, int y) const {
    // Lets all pending events run, so that drawing has reached the window before its picture is
    // taken.
    while (serve_events(20)) {
    }
    picture* p = take_window_picture(task->task_window);
    // Pixels lie row by row without a check of the range, so the point has to be inside the
    // window.
    const std::uint32_t pixel = pixels_of(p)[y * extent_of(p).width + x];
    destroy_picture(p);
    return rgb(pixel >> 16, pixel >> 8, pixel);
  }
  int thumb_y() const { return task->entry(bar)->mask.y; }

  PWS* task;
  std::int16_t spot, line;
};

// Scroll bars ----------------------------------------------------------------------------------------------

TEST_F(mouse, ThumbsStandWhereTheirPositionIs) {
  // The thumb has 48 pixels to travel, so 25 of 50 puts it at 86 + 24 = 110. Positions outside the
  // range are cut to its ends, and a range of 0 leaves it at the top.
  const struct {
    int position, range, told, y;
  } cases[] = {{0, 50, 0, 86},  {25, 50, 25, 110}, {50, 50, 50, 134}, {70, 50, 50, 134},
               {-4, 50, 0, 86}, {0, 0, 0, 86},     {1, 0, 0, 86}};
  for (const auto& c : cases) {
    set_thumb_position(bar, c.position, c.range);
    EXPECT_EQ(get_thumb_position(bar), c.told) << c.position;
    EXPECT_EQ(thumb_y(), c.y) << c.position;
  }
  // A range of 0 is kept as 1.
  EXPECT_EQ(get_thumb_range(bar), 1);
  task->entry(bar)->flags |= prompt_flag::only_by_jump;  // counts from the far end
  set_thumb_position(bar, 3, 10);
  // The position told is 10 - 3 = 7, while the thumb is still drawn at three tenths: 86 + 14 =
  // 100.
  EXPECT_EQ(get_thumb_position(bar), 7);
  EXPECT_EQ(thumb_y(), 100);
}

TEST_F(mouse, AThumbCanBeKeptOrOnlyShown) {
  task->entry(bar)->flags |= bar_flag::own_lines;
  set_thumb_position(bar, 25, 50);
  // With this raised, the call for position 0 leaves the 25 alone.
  task->raise(flag::keep_thumb);
  set_thumb_position(bar, 0);
  EXPECT_EQ(get_thumb_position(bar), 25);
  // Now the thumb goes to the bottom, but position and range stay as stored.
  const flag_scope shown(task, flag::bar_unstored);
  set_thumb_position(bar, 10, 10);
  EXPECT_EQ(thumb_y(), 134);
  EXPECT_EQ(get_thumb_position(bar), 25);
  EXPECT_EQ(get_thumb_range(bar), 50);
}

TEST_F(mouse, AScreenHasTwoBarsForItsFunctions) {
  const colour before = shown_at(280, 208);
  const int level = make_scrollbar(1, 1, 240, 200, 150, 16);
  EXPECT_EQ(level, task->maxprompt - 1);
  set_thumb_position(level, 5, 10);
  // Of the length of 150, two arrows of 16 and the thumb of 20 leave 98 to travel; 5 of 10 is 49,
  // counted from behind the left arrow.
  EXPECT_EQ(task->entry(level)->mask.x, 240 + 16 + 49);
  EXPECT_NE(shown_at(280, 208), before);
  // The thumb covers 305 to 325. The four points hit the left arrow, the bar on either side of the
  // thumb, and the right arrow.
  for (const auto& [x, event] : {std::pair{245, bar_event::left},
                                 {280, bar_event::page_left},
                                 {350, bar_event::page_right},
                                 {385, bar_event::right}}) {
    EXPECT_EQ(act(key::mouse_down, x, 208), mouse_result::run_event);
    EXPECT_EQ(task->reqevent, event);
    EXPECT_EQ(act(key::mouse_down, 60, 15), mouse_result::nothing);  // repeated, while the hand has slipped
    act(key::mouse_up, x, 208);
  }
  // The same call with 0 takes the bar away, from the picture as well as from the mouse.
  EXPECT_EQ(make_scrollbar(0, 1, 0, 0, 0, 0), 0);
  EXPECT_EQ(shown_at(280, 208), before);
  EXPECT_EQ(click(280, 208), mouse_result::nothing);
}

TEST_F(mouse, BarsAskForWhatWasPressed) {
  fill_list(50);
  // The thumb now covers 110 to 130, so 95 and 140 lie on the bar above and below it, 75 and 160
  // on the arrows.
  set_thumb_position(bar, 25, 50);
  const struct {
    int y, event;
  } cases[] = {
      {75, bar_event::up}, {95, bar_event::page_up}, {140, bar_event::page_down}, {160, bar_event::down}};
  for (const auto& c : cases) {
    EXPECT_EQ(act(key::mouse_down, 215, c.y), mouse_result::run_event) << c.y;
    EXPECT_EQ(task->reqevent, c.event) << c.y;
    EXPECT_EQ(spot, bar);
    // A press keeps repeating until the release clears this key.
    EXPECT_NE(task->repeat_key, 0);
    EXPECT_EQ(act(key::mouse_up, 215, c.y), mouse_result::nothing);
    EXPECT_EQ(task->repeat_key, 0);
  }
}

TEST_F(mouse, AHeldBarMovesItsListUntilTheThumbIsUnderTheMouse) {
  fill_list(40);
  task->curprompt = item;
  connect_scrollbar();
  EXPECT_EQ(get_thumb_range(bar), 40);
  int pages = 0;
  // Pressed at 125. After three pages of five lines the thumb covers 104 to 124, just short of the
  // mouse; the fourth brings it to 110 and the repeating stops. The limit of 20 only guards
  // against an endless loop.
  for (int result = act(key::mouse_down, 215, 125); task->repeat_key && pages < 20; ++pages) {
    ASSERT_EQ(result, mouse_result::run_event);
    // The block runs with the cursor on the bar and has to put it back on the list.
    task->curprompt = bar;  // whose functions run
    vert_scrollbar_block();
    EXPECT_EQ(task->curprompt, item);
    if (task->repeat_key) result = act(key::mouse_down, 215, 125);
  }
  EXPECT_EQ(pages, 4);
  EXPECT_EQ(task->curline, 21);
  EXPECT_EQ(act(key::mouse_down, 215, 125), mouse_result::nothing);  // as long as the button is held
}

TEST_F(mouse, AThumbStaysAtTheTopWhileItsListShowsAllLines) {
  const int top = thumb_y();
  task->curprompt = item;
  const struct {
    int lines, current;
    bool at_top;
  } cases[] = {{1, 2, true}, {5, 5, true}, {5, 6, false}, {6, 4, false}, {6, 1, true}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.lines * 10 + c.current);
    fill_list(c.lines);
    task->curline = c.current;
    connect_scrollbar();
    EXPECT_EQ(get_thumb_position(bar), std::min(c.current - 1, c.lines));
    EXPECT_EQ(thumb_y() == top, c.at_top);
  }
  fill_list(40);
  task->curline = 30;
  connect_scrollbar();
  put_topline(item, 1);  // as for another document
  EXPECT_EQ(get_thumb_position(bar), 0);
}

TEST_F(mouse, AThumbGoesWithTheMouseAndBackWhenThatLeaves) {
  fill_list(40);
  task->curprompt = item;
  connect_scrollbar();
  act(key::mouse_down, 215, 90);
  EXPECT_EQ(act(key::mouse_move, 215, 114), mouse_result::run_event);
  EXPECT_EQ(task->reqevent, bar_event::dragged);
  EXPECT_EQ(get_thumb_position(bar), 20);
  EXPECT_EQ(thumb_y(), 110);
  vert_scrollbar_block();
  EXPECT_EQ(task->curline, 21);
  // The mouse may stray 30 pixels to the side. One more and the thumb returns to where it was at
  // the press.
  act(key::mouse_move, 210 - 30, 114);
  EXPECT_EQ(get_thumb_position(bar), 20);
  act(key::mouse_move, 210 - 31, 114);
  EXPECT_EQ(get_thumb_position(bar), 0);
  act(key::mouse_move, 215, 300);  // back on the way down
  act(key::mouse_move, 215, 160);
  EXPECT_EQ(get_thumb_position(bar), 40);
  EXPECT_EQ(act(key::mouse_up, 215, 160), mouse_result::run_event);
  EXPECT_EQ(task->thumbprompt, 0);
}

// Fields and buttons ---------------------------------------------------------------------------------------

TEST_F(mouse, FieldsTakeTheCursorAtThePress) {
  EXPECT_EQ(act(key::mouse_down, 20, 115), mouse_result::go_there);
  EXPECT_EQ(spot, item);
  EXPECT_EQ(line, 3);
  EXPECT_EQ(task->curprompt, item);
  EXPECT_EQ(task->curline, 3);
  EXPECT_EQ(act(key::mouse_up, 20, 115), mouse_result::nothing);
  EXPECT_EQ(act(key::mouse_down, 390, 200), mouse_result::nothing);  // the ground takes none
  EXPECT_EQ(task->curprompt, item);
}

TEST_F(mouse, HalfADoubleClickPressesNothing) {
  click(60, 15);
  // The button never saw a first press of its own, so neither this half nor the release may count.
  EXPECT_EQ(act(key::mouse_double, 310, 15), mouse_result::nothing);  // a list over it took the first half
  EXPECT_EQ(act(key::mouse_up, 310, 15), mouse_result::nothing);
  click(310, 15);
  EXPECT_EQ(act(key::mouse_double, 311, 16), mouse_result::go_there);
}

TEST_F(mouse, ButtonsCountWhereTheyWerePressed) {
  // A point near the lower edge, where the raised and the pressed look differ.
  const colour raised = shown_at(330, 27);
  EXPECT_EQ(act(key::mouse_down, 310, 15), mouse_result::go_there);
  EXPECT_NE(shown_at(330, 27), raised);
  act(key::mouse_move, 200, 200);
  EXPECT_EQ(shown_at(330, 27), raised);
  EXPECT_EQ(act(key::mouse_up, 200, 200), mouse_result::nothing);
  EXPECT_EQ(click(310, 15), mouse_result::go_there);
  EXPECT_EQ(spot, file_button);
  // The reverse: pressed on a field and released over the button, which must not count either.
  task->curprompt = name;
  act(key::mouse_down, 60, 15);
  EXPECT_EQ(act(key::mouse_up, 310, 15), mouse_result::nothing);
}

TEST_F(mouse, ClicksStepThroughAChoice) {
  // The step goes to the next different letter, and after the last to the first. An empty field
  // takes the first, a doubled letter is passed over, and upper and lower case count as equal.
  const struct {
    const char *choices, *before, *after;
  } cases[] = {{"XYZ", "Y", "Z"},  {"XYZ", "Z", "X"}, {"XYZ", "", "X"},
               {"XXYZ", "X", "Y"}, {"Yn", "y", "n"},  {"Yy", "Y", "Y"}};
  for (const auto& c : cases) {
    occ_put_text2(task->screen_record, columns::choices, choice, c.choices);
    occ_put_text2(0, choice, 1, c.before);
    // The cursor has to be there already, or the click would only enter the field.
    task->curprompt = choice;
    click(60, 250);
    EXPECT_STREQ(occ_text(0, choice, 1), c.after) << c.choices << " " << c.before;
    // Asking also lowers the flag, so each case has to raise it anew.
    EXPECT_TRUE(task->take(flag::changed));
  }
  task->curprompt = name;  // the first click only enters the field
  click(60, 250);
  EXPECT_STREQ(occ_text(0, choice, 1), "Y");
}

TEST_F(mouse, DraggingSelectsText) {
  char typed[2050] = "Harbour";
  ini_G_keyin();
  task->input = {.picture = "~",
                 .text = typed,
                 .caret = 1,
                 .prompt_desc = &task->entry(name)->mask,
                 .colours = &task->colours[task_look::current_line]};
  act(key::mouse_down, 52, 20);
  // Set by hand, as no typing loop runs here that would note where the press fell.
  task->keyin_block->pressed_at = 1;
  act(key::mouse_move, 55, 20);
  EXPECT_EQ(task->sel_start, 0);  // not yet a drag
  act(key::mouse_move, 165, 20);
  EXPECT_EQ(task->sel_start, 1);
  // The end lies behind the last letter: seven letters of Harbour give 8.
  EXPECT_EQ(task->sel_end, 8);
  act(key::mouse_move, 165, 200);
  // Dragged out below, the mouse turns into the down key, while the selection stays with the
  // field.
  EXPECT_EQ(task->mousekey, key::down);
  EXPECT_EQ(spot, name);
  act(key::mouse_up, 165, 200);
  EXPECT_EQ(task->sel_end, 8);
}

TEST_F(mouse, DraggingSelectsLinesOfAText) {
  // Lines of 4, 5, 6 and 7 letters, so the end of a selection tells which line it was measured on.
  for (int n = 1; n <= 4; ++n) occ_put_text2(0, text, n, std::string(n + 3, 'x').c_str());
  char typed[2050] = "xxxx";
  ini_G_keyin();
  act(key::mouse_down, 113, 75);
  task->input = {.picture = "~",
                 .text = typed,
                 .rows = 5,
                 .row = 1,
                 .caret = 1,
                 .prompt_desc = &task->entry(text)->mask,
                 .colours = &task->colours[task_look::current_line]};
  task->keyin_block->pressed_at = 2;
  act(key::mouse_move, 205, 120);
  EXPECT_EQ(task->sel_last_line, 1);  // of a list with other columns
  // Taken out of its group, the text stands alone and a selection may cross lines. The mouse is on
  // the third line, whose six letters give an end of 7.
  task->entry(text)->group_head = 0;
  act(key::mouse_move, 205, 120);
  EXPECT_EQ(task->sel_first_line, 1);
  EXPECT_EQ(task->sel_start, 2);
  EXPECT_EQ(task->sel_last_line, 3);
  EXPECT_EQ(task->sel_end, 7);
  EXPECT_EQ(task->input.caret, 2) << "where it began";
  act(key::mouse_move, 112, 95);
  EXPECT_EQ(task->sel_last_line, 2);
  EXPECT_EQ(task->sel_end, 1);
  EXPECT_EQ(task->curline, 1);
}

TEST_F(mouse, ListButtonsOpenOnlyWhereTheyStand) {
  // The comma puts the mouse in place before the question is asked.
  EXPECT_TRUE((task->mousex = 160, task->mousey = 280, touching_lbx_button(kind, 1)));
  click(100, 280);
  key_typed = 0;
  // The press itself opens the list by typing ctrl_down. At 100, in the same field, no key may be
  // typed.
  EXPECT_EQ(act(key::mouse_down, 160, 280), mouse_result::go_there);
  EXPECT_EQ(key_typed, key::ctrl_down);
  EXPECT_EQ(task->lbxprompt, kind);
  act(key::mouse_up, 160, 280);
  EXPECT_EQ(task->lbxprompt, 0);
  key_typed = 0;
  click(100, 280);
  EXPECT_EQ(key_typed, 0);
}

TEST_F(mouse, WhatItIsOverHasAFrameThatLeavesNoTrace) {
  // The point lies on the upper edge of kind. The top byte is cut off because shown_at gives plain
  // red, green and blue.
  const colour line = task->colours[task_look::current_line].upper & 0xFFFFFF, before = shown_at(150, 270);
  act(key::mouse_move, 100, 280);
  EXPECT_EQ(shown_at(150, 270), line);
  act(key::mouse_move, 390, 200);
  EXPECT_EQ(shown_at(150, 270), before);
  act(key::mouse_move, 100, 20);  // the cursor is there
  EXPECT_EQ(task->hot_frame, nullptr);
  // A second prompt can be framed wherever the mouse is, until the call with 0 removes it.
  task->second_hot = kind;
  act(key::mouse_move, 390, 200);
  EXPECT_EQ(shown_at(150, 270), line);
  mouse_highlight(0);
  EXPECT_EQ(shown_at(150, 270), before);
}

TEST_F(mouse, ALineOfAListCanBeFramed) {
  const prompt_descriptor& column = task->entry(item)->mask;
  const colour before = shown_at(50, 110);
  hot_spot_onoff(paint::current | paint::one_line, &column, &task->colours[task_look::current_line], item, 3,
                 0);
  EXPECT_EQ(shown_at(50, 110), task->colours[task_look::current_line].upper & 0xFFFFFF);
  hot_spot_onoff(paint::current | paint::one_line, &column, &task->colours[task_look::line], item, -3, 0);
  EXPECT_EQ(shown_at(50, 110), before);
}

// Buttons of functions -------------------------------------------------------------------------------------

TEST_F(mouse, ButtonsOfFunctionsGiveTheirValue) {
  // Requests are scaled: at 120 percent, 250 by 150 becomes 300 by 180, and the points below are
  // chosen to suit that.
  task->scale_x = task->scale_y = 120;
  button_request yes{.x = 250, .y = 150, .width = 60, .depth = 20, .value = 'Y', .texts = {"Yes"}};
  const colour before = shown_at(330, 190);
  const int handle = button(&yes);
  EXPECT_EQ(handle, first_button);
  EXPECT_EQ(get_button_xyz(handle)->box.x, 300);
  EXPECT_NE(shown_at(330, 182), before);
  scr_disply(paint::label | paint::data);  // nothing covers it
  EXPECT_NE(shown_at(330, 182), before);
  EXPECT_EQ(click(330, 190), mouse_result::go_there);
  EXPECT_EQ(spot, handle);
  // The value of the button arrives as the line, and the cursor stays in its field.
  EXPECT_EQ(line, 'Y');
  EXPECT_EQ(task->curprompt, name);
  display_button(handle, button_state::pressed);
  EXPECT_STREQ(get_button_xyz(handle)->caption(), "Yes");
  kill_button(handle);
  EXPECT_EQ(shown_at(330, 182), before);
  EXPECT_EQ(click(330, 190), mouse_result::nothing);
}

TEST_F(mouse, ThePartsOfAButtonAnswerOneByOne) {
  using namespace button_style;
  // Three lines of text make three parts that light up separately. A part is reported as a
  // negative line, so -2 is the second. A disabled button still lights and tells the part, but a
  // click on it yields nothing.
  for (const std::uint32_t style : {parts, parts | painted_outside, parts | disabled}) {
    SCOPED_TRACE(style);
    button_request menu{.x = 250, .y = 100, .width = 120, .depth = 68, .style = style, .texts = {"A\nB\nC"}};
    const int handle = button(&menu);
    const colour lit = task->colours[task_look::current_line].fill & 0xFFFFFF;
    act(key::mouse_move, 300, 115);
    EXPECT_EQ(shown_at(260, 115), lit);
    act(key::mouse_move, 300, 135);
    EXPECT_NE(shown_at(260, 115), lit);
    EXPECT_EQ(shown_at(260, 135), lit);
    EXPECT_EQ(click(300, 135), style & disabled ? mouse_result::nothing : mouse_result::go_there);
    EXPECT_EQ(line, -2);
    EXPECT_EQ(click(300, 101), mouse_result::nothing);  // above the first
    act(key::mouse_right, 300, 135);
    // For the right button the part is stored as a positive number.
    EXPECT_EQ(task->rclickline, 2);
    act(key::mouse_move, 390, 290);
    EXPECT_NE(shown_at(260, 135), lit);
    kill_button(handle);
  }
}

TEST_F(mouse, FortyButtonsHaveRoom) {
  button_request one{.x = 300, .y = 200, .width = 20, .depth = 10, .style = button_style::in_pixels};
  // Handles are given out in order until none is left; then the answer is 0 with a message. A
  // killed handle is the next one given out.
  for (int n = 0; n < button_count; ++n) EXPECT_EQ(button(&one), first_button + n);
  EXPECT_EQ(button(&one), 0);
  EXPECT_EQ(take_shown().at(0).text, "Out of BUTTON handles");
  kill_button(first_button + 5);
  EXPECT_EQ(button(&one), first_button + 5);
  // One past the last handle, which has to be refused with a message.
  kill_button(first_button + button_count);
  EXPECT_EQ(take_shown().at(0).text, "Invalid handle sent to KILL_BUTTON");
}

TEST_F(mouse, AClickBesideAQuestionTakesItsDefault) {
  // While this flag is up, a click on empty ground answers with the default, here 'Y' for 1.
  const flag_scope question(task, flag::buttons_only);
  task->default_answer = 1;
  EXPECT_EQ(click(390, 290), mouse_result::go_there);
  EXPECT_EQ(spot, first_button);
  EXPECT_EQ(line, 'Y');
}

// Pages, sizes, boxes --------------------------------------------------------------------------------------

TEST_F(mouse, PagesGoOnWhereTheUserLeftThem) {
  // Name is not on page 2, so the cursor has to move.
  screen_page(2);
  EXPECT_EQ(task->page_byte, 2);
  EXPECT_EQ(task->curprompt, item);  // the first that stands there
  task->curprompt = choice;          // on all pages
  task->lower(flag::jump);
  // Each page remembers its cursor: name on page 1, choice on page 2.
  swap_page_3(1);
  EXPECT_EQ(task->curprompt, name);
  // There is no page 7, so the last one comes up.
  swap_page_3(7);
  EXPECT_EQ(task->page_byte, 2);
  EXPECT_EQ(task->curprompt, choice);
  task->curprompt = name;
  // Forgets the remembered places, so page 2 begins with its own field this time.
  begin_pages();
  swap_page_3(2);
  EXPECT_EQ(task->curprompt, second_page);  // the first of its own
  task->curprompt = item;                   // a list that both pages show
  task->curline = 3;
  swap_page_3(1);
  EXPECT_EQ(task->curprompt, item);
  EXPECT_EQ(task->curline, 3);
  task->curprompt = name;
  swap_page_3(2);  // the list is empty by now
  EXPECT_EQ(task->curprompt, item);
  EXPECT_EQ(task->curline, 1);
}

TEST_F(mouse, ATipIsShownOnce) {
  for (const auto& [prompt, y] : {std::pair{choice, 250}, {name, 20}}) {
    put_tip(prompt, 1, "X, Y or Z");
    // The first right click shows the tip, and the second on the same field shows nothing.
    for (const std::size_t shown : {1, 0}) {
      EXPECT_EQ(act(key::mouse_right, 60, y), mouse_result::go_there);
      EXPECT_EQ(task->rclickhot, prompt);
      tooltip();
      EXPECT_EQ(take_shown().size(), shown);
    }
  }
  EXPECT_EQ(task->rclickhot, 0);
}

TEST_F(mouse, AListKeepsTheCursorInsideItsData) {
  fill_list(6);
  task->curprompt = item;
  // Six lines of data. Moving down to 9 is brought back to 6, and leaving at either end is held
  // there; the raised jump flag tells that the cursor was kept.
  const struct {
    int event, line, then;
    bool stays;
  } cases[] = {{field_event::down, 9, 6, true},
               {field_event::next, 6, 6, true},
               {field_event::down, 5, 5, false},
               {field_event::up, 1, 1, true},
               {field_event::up, 2, 2, false}};
  for (const auto& c : cases) {
    task->reqevent = c.event;
    task->curline = c.line;
    stayfield();
    EXPECT_EQ(task->curline, c.then);
    EXPECT_EQ(task->take(flag::jump), c.stays) << c.event << " " << c.line;
  }
}

TEST_F(mouse, ScreensFollowTheirWindow) {
  task->scale_x = task->scale_y = 150;
  resize_repaint(1);
  EXPECT_EQ(task->entry(name)->mask.x, 75);
  // The zoom may fall slightly short of the scale, but not exceed it.
  EXPECT_LE(task->zoom_pct, 150);
  EXPECT_GE(task->zoom_pct, 140);
  act(key::mouse_move, 100, 25);
  EXPECT_EQ(spot, name);
}

TEST_F(mouse, ClosedBoxesLeaveTheScreenAsItIsNow) {
  EXPECT_EQ(help(), 0);  // no text
  const colour before = shown_at(350, 250);
  // A box on a layer of its own, handed to the task as if help had opened it.
  auto* box = new popup_record{{300, 200, 80, 80}, add_layer(task->task_window, {300, 200, 80, 80}), nullptr};
  box->paper = create_layer_context(box->over);
  fill_box(box->paper, {0, 0, 80, 80}, find_brush(rgb(1, 2, 3)));
  task->help_popup = box;
  EXPECT_EQ(shown_at(350, 250), rgb(1, 2, 3));
  // Has to remove the layer and clear the pointer, so that a second call finds nothing and returns
  // 0.
  unhelp();
  EXPECT_EQ(task->help_popup, nullptr);
  EXPECT_EQ(shown_at(350, 250), before);
  EXPECT_EQ(unhelp(), 0);
}

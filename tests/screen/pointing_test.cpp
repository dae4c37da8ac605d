// The mouse on running screens, as the functions of a module see it.
#include "exports.h"
#include "keyin/key_queue.h"
#include "pointerkit/pointerkit.h"
#include "screen/mouse.h"
#include "screen/pictures.h"
#include "screen/screen.h"
#include "screen/workspace.h"
#include "tables/screen.h"
#include "tests/fixtures/in_station.h"
#include "tests/fixtures/own_screens.h"

namespace {

// Words left by the module's functions, joined by single spaces. SetUp empties it after the screen
// has come up, so a test hears only what its own input brings about.
std::string heard;
std::function<void()> deed;

void hear(const std::string& what) { heard += (heard.empty() ? "" : " ") + what; }

int note() {
  const PWS* task = current_pws();
  hear(task->request_text + (task->hot_area == hot_area::heading ? "^" : std::to_string(task->curline)));
  return 0;
}

// Shows three of a thousand lines at a time.
int move_grid() {
  PWS* const task = current_pws();
  const int bar = find_label("GB"), before = get_thumb_position(bar);
  const int first = task->reqevent == bar_event::dragged ? task->goto_line
                    : task->reqevent == bar_event::down  ? before + 2
                                                         : 1;
  for (int row = 1; row <= 3; ++row)
    occ_put_text2(0, find_label("G"), row, std::to_string(first + row - 1).c_str());
  set_thumb_position(bar, first - 1, 1000);
  // The cursor is put on the middle of the three rows, so a test can tell its line from the
  // position of the bar.
  task->curline = 2;
  task->raise(flag::jump);
  return 0;
}

// The two comparisons give 1 for right, -1 for left and 0 for other events, which write
// scroll_position back as it came. The range is set again to 10 each time.
int slide() {
  const PWS* task = current_pws();
  const int step = (task->reqevent == bar_event::right) - (task->reqevent == bar_event::left);
  set_thumb_position(task->scroll_bar, task->scroll_position + step, 10);
  return 0;
}

int do_deed() {
  deed();
  return 0;
}

const module_export exports[] = {
    {1, "note", note}, {2, "grid", move_grid}, {3, "slide", slide}, {4, "deed", do_deed}};
const module_table module{"p", exports, std::size(exports)};

// The names after p. are those in the exports table, and the text in brackets reaches note as its
// request text. The labels, such as TE or =GB, are what number, entry and text look up, so
// renaming one here breaks the tests that use it.
constexpr const char* screen_words = R"(screen 16030 POINT
on F5 p.deed
on shift-F1 p.deed
on F6 p.note(f)
on double-click p.note(twice)
fields 2
  Name  NA  20
  bar =SL scroll:p.slide
  button Lamp - p.note(lamp) =LA
    picture lamp 20x20
  bar 3 =UP reversed
lines 3 =GB scroll:p.grid
  Grid  G  10
lines 4 limit 10 =LB
  Text  TE  20  click:p.note(click)
  Tax   TX  yes  changed:p.note(tax)
    allowed YN
  Free  FR  yes  supervisor
    allowed YN
  Note  NO  10  select
fields
  Code  CO  10  select
    default ROSE
lines 2
  Report  RP  30  report
buttons
  File  F10  p.note(file)  =FI
  Next  F3   p.note(next)  =NE
)";

// Runs each test on a newly launched POINT screen. The mouse helpers put events into the queue of
// its task and then call front, so the checks after them see the result.
struct pointing : in_station {
  PWS* task = nullptr;

  // Stores a plain square of 20 by 20, hence 400 pixels, with full alpha. Both lamps have the same
  // name and differ only in type, and the test of the lit picture tells them apart by colour.
  static void put_lamp(int type, colour c) {
    picture* lamp = create_picture(20, 20);
    std::fill_n(pixels_of(lamp), 400, 0xFF000000 | red_of(c) << 16 | green_of(c) << 8 | blue_of(c));
    ASSERT_TRUE(store_picture(company_slot, "lamp", type, png_of(lamp)));
    destroy_picture(lamp);
  }
  static void SetUpTestSuite() {
    in_station::SetUpTestSuite();
    ASSERT_TRUE(create_administrator("ANNA", "secret") && sign_on("ANNA", "secret"));
    register_module(94, &module);
    put_lamp(1, rgb(90, 90, 90));
    put_lamp(2, rgb(250, 200, 0));
    ASSERT_TRUE(store_screen(company_slot, "point.screen", screen_words));
  }
  void SetUp() override {
    post_to_main([] { call_export("screen", "launch", "POINT"); });
    task = front("POINT");
    heard.clear();
  }
  void TearDown() override {
    // F9 is pressed only while some task is in front, and the wait keeps the next test from
    // launching its screen while this one is still closing.
    if (front_task()) press("F9");
    await([] { return !front_task(); });
    shown_texts();
  }

  // Runs code inside a function of the screen, because F5 is bound to p.deed. Callers that capture
  // by reference count on the code having run when this returns, as own in the test of the free
  // bars does.
  static void run(std::function<void()> what) {
    deed = std::move(what);
    press("F5");
    front();
  }
  // Labels are looked up in the current task, and the test's thread has to take on the front task
  // for that. The scope gives it back on return.
  static int number(const char* label) {
    const pws_scope as(front());
    return find_label(label);
  }
  static const prompt_entry& entry(const char* label) { return *front()->entry(number(label)); }
  static std::string text(const char* label, int line = 1) {
    const pws_scope as(front());
    return text_in(0, find_label(label), line);
  }
  void fill_list(int lines) {
    // Captures by copy, since deed still holds the function after fill_list has returned.
    run([=] {
      for (int n = 1; n <= lines; ++n) occ_put_text2(0, find_label("TE"), n, "text");
    });
  }

  struct point {
    int x, y;
  };
  static point middle(const prompt_descriptor& d) { return {d.x + d.width / 2, d.y + d.depth / 2}; }
  // Six pixels in from the lower right corner, which hits the end arrow of a horizontal bar as
  // well as of a vertical one. For a bar, patch is the whole bar and mask the thumb.
  static point far_arrow(const prompt_descriptor& d) { return {d.x + d.width - 6, d.y + d.depth - 6}; }
  // The vertical middle of a row, counted in half rows: with four rows in a depth of 80, row 3
  // lies at 80 * 5 / 8 = 50, between 40 and 60. An entry that shows no lines counts as having one,
  // which avoids a division by zero.
  static point cell(const char* label, int row = 1) {
    const prompt_entry& p = entry(label);
    return {p.mask.x + 8, p.mask.y + p.mask.depth * (2 * row - 1) / (2 * std::max<int>(p.lines_shown, 1))};
  }
  // All codes of one call share a point, so a drag takes two calls: the button goes down on the
  // thumb, then the move and the release come at the target.
  void mouse(std::initializer_list<std::uint16_t> codes, point at) {
    for (const std::uint16_t code : codes)
      put_key(task, {code, 0, static_cast<std::int16_t>(at.x), static_cast<std::int16_t>(at.y)});
    front();
  }
  std::vector<std::uint32_t> pixels(const prompt_descriptor& d) const {
    picture* p = take_picture(front()->output_dc, {d.x, d.y, d.width, d.depth});
    const std::vector<std::uint32_t> all(pixels_of(p), pixels_of(p) + d.width * d.depth);
    destroy_picture(p);
    return all;
  }
  void click(point at) { mouse({key::mouse_down, key::mouse_up}, at); }
  // Reads the window itself, where pixels reads the output context. If SHOT is set in the
  // environment, the whole window is also written as a PNG to the path it names.
  colour shown_at(point at) const {
    picture* p = take_window_picture(task->task_window);
    const std::uint32_t pixel = pixels_of(p)[at.y * extent_of(p).width + at.x];
    if (const char* to = std::getenv("SHOT")) std::ofstream(to) << png_of(p);
    destroy_picture(p);
    return rgb(pixel >> 16, pixel >> 8, pixel);
  }
};

TEST_F(pointing, a_module_moves_the_lines_beside_its_own_bar) {
  click(far_arrow(entry("GB").patch));
  EXPECT_EQ(text("G"), "2");
  EXPECT_EQ(task->curprompt, number("G"));
  EXPECT_EQ(task->curline, 2);
  EXPECT_EQ(entry("GB").patch.scroll, 1000);
  mouse({key::mouse_down}, middle(entry("GB").mask));
  mouse({key::mouse_move, key::mouse_up}, far_arrow(entry("GB").patch));
  EXPECT_EQ(text("G"), "1001");
  // The cursor goes from row 2 to row 1 of the grid. The bar belongs to the module's thousand
  // lines, so it has to stay at 1000.
  press("Up");
  EXPECT_EQ(entry("GB").mask.scroll, 1000) << "the cursor's line isn't its position";
}

TEST_F(pointing, a_free_bar_moves_as_its_function_says_and_typing_goes_on) {
  send_text(task->task_window, "An");
  click(far_arrow(entry("SL").patch));
  click(far_arrow(entry("SL").patch));
  EXPECT_EQ(entry("SL").mask.scroll, 2);
  // A reversed bar counts from its other end: position 0 in a range of 10 is held as 10, and
  // dragging the thumb to the far end brings it to 0.
  run([] { set_thumb_position(find_label("UP"), 0, 10); });
  EXPECT_EQ(entry("UP").mask.scroll, 10);
  mouse({key::mouse_down}, middle(entry("UP").mask));
  mouse({key::mouse_move, key::mouse_up}, far_arrow(entry("UP").patch));
  EXPECT_EQ(entry("UP").mask.scroll, 0);
  int own = 0;
  run([&] {
    own = make_scrollbar(1, 0, 900, 300, 200, 16);
    set_scrollbar_range(own, 10);
  });
  click(far_arrow(front()->entry(own)->patch));
  EXPECT_EQ(front()->entry(own)->mask.scroll, 0) << "no function has moved it";
  // The name was half typed before the clicks on the bars. "Anna" shows that they neither ended
  // the input nor moved the cursor.
  enter("na");
  EXPECT_EQ(text("NA"), "Anna");
}

TEST_F(pointing, the_wheel_takes_the_thumb_along_and_leaves_no_list) {
  fill_list(10);
  mouse({key::wheel_down, key::wheel_down, key::wheel_down}, cell("TE"));
  // Ten lines with four in view leave 10 - 4 + 1 = 7 as the last possible top line.
  EXPECT_EQ(entry("TE").top_line, 7);
  EXPECT_EQ(entry("LB").mask.scroll, 10);
  click(cell("TE", 2));
  mouse({key::wheel_up, key::wheel_up, key::wheel_up, key::wheel_up}, cell("TE"));
  EXPECT_EQ(task->curprompt, number("TE"));
  EXPECT_EQ(task->curline, 1);
  mouse({key::wheel_down, key::wheel_down, key::wheel_down, key::wheel_down}, cell("TE"));
  EXPECT_EQ(task->curprompt, number("TE")) << "nor one without room for another line";
  EXPECT_EQ(task->curline, 10);
  click(far_arrow(entry("LB").patch));
  EXPECT_EQ(task->curline, 10);
}

TEST_F(pointing, clicks_tell_their_line_or_the_heading_and_step_only_their_own_choice) {
  fill_list(4);
  click(cell("TE", 3));
  click(middle(entry("TE").patch));
  EXPECT_EQ(std::exchange(heard, ""), "click3 click^");
  click(cell("TX", 1));
  click(middle(entry("TX").patch));
  EXPECT_EQ(text("TX", 1), "");
  click(cell("TX", 3));
  EXPECT_EQ(text("TX", 3), "Y");
  EXPECT_EQ(text("TX", 1), "");
  EXPECT_EQ(task->curline, 3);
  EXPECT_EQ(heard, "tax3");
}

TEST_F(pointing, no_click_changes_a_choice_past_the_supervisor) {
  fill_list(4);
  click(cell("FR", 1));
  click(cell("FR", 3));
  EXPECT_EQ(task->curline, 3);
  EXPECT_EQ(text("FR", 3), "");
}

TEST_F(pointing, neither_a_selection_nor_the_bar_stays_where_the_cursor_is_not) {
  fill_list(4);
  const auto code = pixels(entry("CO").mask);
  click(middle(entry("CO").patch));
  // Leaving CO must also take away the selection drawn by the click, or the pixels would differ
  // from those taken before it.
  press("Shift+Tab");
  EXPECT_TRUE(pixels(entry("CO").mask) == code);
  click(cell("TX", 1));
  const auto lines = pixels(entry("TE").mask);
  mouse({key::mouse_right}, cell("TE", 3));
  EXPECT_TRUE(pixels(entry("TE").mask) == lines);
}

// The next key would replace it, perhaps out of sight.
TEST_F(pointing, no_selection_stays_behind_when_the_mouse_scrolls_to_an_empty_line) {
  const auto type_there = [&](const char* typed) {
    await([&] { return task->curline == 8; });
    send_mouse(task->task_window, key::mouse_up, 0, 0);
    press(typed);
    press("Up");
    for (int line = 1; line < 8; ++line) EXPECT_EQ(text("NO", line), "text") << line;
    EXPECT_EQ(text("NO", 8), typed);
  };
  run([] {
    for (int n = 1; n < 8; ++n) occ_put_text2(0, find_label("NO"), n, "text");
  });
  const point track = middle(entry("LB").patch);
  click(cell("NO", 1));
  // The button goes down below the middle of the bar and stays down, so that scrolling goes on
  // until type_there sends the release.
  send_mouse(task->task_window, key::mouse_down, track.x, track.y + 20);
  type_there("x");
  run([] { occ_put_text2(0, find_label("NO"), 8, ""); });
  click(cell("NO", 1));
  mouse({key::wheel_down}, cell("NO", 1));
  type_there("y");
}

TEST_F(pointing, the_screen_hears_of_clicks_on_its_ground) {
  send_text(task->task_window, "Anna");
  mouse({key::mouse_down, key::mouse_up, key::mouse_double, key::mouse_up}, {900, 600});
  // Only the start is compared, because note adds the number of the cursor's line.
  EXPECT_TRUE(heard.starts_with("twice")) << heard;
  enter("s");
  EXPECT_EQ(text("NA"), "Annas") << "nobody has selected it";
}

TEST_F(pointing, a_double_click_files_one_document_and_leafs_through_two) {
  for (const char* button : {"FI", "NE"})
    mouse({key::mouse_down, key::mouse_up, key::mouse_double, key::mouse_up}, middle(entry(button).patch));
  front();
  // Both buttons get the same double click, but F10 reaches its function once and F3 twice.
  EXPECT_EQ(heard, "file^ next^ next^");
}

TEST_F(pointing, what_is_deleted_from_a_reports_line_is_gone) {
  click(cell("RP"));
  const auto empty = pixels(entry("RP").mask);
  press("x");
  press("Backspace");
  EXPECT_TRUE(pixels(entry("RP").mask) == empty);
}

TEST_F(pointing, a_picture_lights_under_the_mouse) {
  const prompt_entry& lamp = entry("LA");
  // The point lies inside the picture and is looked at in both rounds. The mouse first goes onto
  // it and then out of the window, so the picture has to light up and go dark again.
  const point on{lamp.patch.x + lamp.picture_x + 12, middle(lamp.patch).y};
  for (const auto& [at, shown] : {std::pair{on, rgb(250, 200, 0)}, {point{-1, -1}, rgb(90, 90, 90)}}) {
    mouse({key::mouse_move}, at);
    EXPECT_EQ(shown_at(on), shown);
  }
}

TEST_F(pointing, a_tip_takes_the_key_that_closes_it_but_not_the_end_of_the_screen) {
  fill_list(4);
  run([] {
    put_tip(find_label("TE"), 2, "Second");
    put_tip(find_label("TE"), 3, "Third");
  });
  mouse({key::mouse_right}, cell("TE", 2));
  EXPECT_EQ(shown_texts(), "Second");
  // The key closes the tip and goes no further, so the cursor is still on NA.
  press("Down");
  EXPECT_EQ(front()->curprompt, number("NA"));
  EXPECT_FALSE(task->help_popup);
  // This tip is left open on purpose: TearDown's F9 has to end the screen in spite of it.
  mouse({key::mouse_right}, cell("TE", 3));
  EXPECT_TRUE(task->help_popup);
}

TEST_F(pointing, a_card_over_a_line_goes_with_the_first_click) {
  fill_list(4);
  click(cell("TX", 1));
  const point line = cell("TX", 2);
  const auto show_card = [&] {
    // The card starts ten pixels above and to the left of the line's middle and so covers the
    // point clicked next. The row comes before the column in this call.
    run([=] { show_message(message::about_record, "Grove Markets", line.y - 10, line.x - 10, "", ""); });
    ASSERT_TRUE(task->help_popup);
  };
  show_card();
  // The whole double click is spent on closing the card, and its second press must not reach the
  // choice beneath. A further click then steps it to Y.
  mouse({key::mouse_down, key::mouse_up, key::mouse_double, key::mouse_up}, line);
  EXPECT_FALSE(task->help_popup);
  EXPECT_EQ(text("TX", 2), "") << "nobody saw what lay there";
  click(line);
  EXPECT_EQ(text("TX", 2), "Y");
  show_card();
  click(cell("NA"));
  EXPECT_FALSE(task->help_popup);
  EXPECT_EQ(task->curprompt, number("NA"));
}

TEST_F(pointing, esc_closes_the_task_line_with_the_card_above_it) {
  deed = [] { show_message(message::about_record, "Grove Markets", 100, 100, "", ""); };
  press("Shift+F1");
  press("Esc");
  enter("Anna");
  EXPECT_EQ(text("NA"), "Anna");
}

TEST_F(pointing, buttons_of_functions_type_their_keys_and_follow_the_window) {
  run([] {
    button_request key{.x = 600,
                       .y = 20,
                       .width = 90,
                       .depth = 30,
                       .value = key::f6,
                       .style = button_style::takes_enter,
                       .texts = {"[{A}]ccept"}};
    button_request menu{.x = 700,
                        .y = 20,
                        .width = 90,
                        .depth = 220,
                        .style = button_style::parts,
                        .texts = {"1\n2\n3\n4\n5\n6\n7\n8\n9\nTen"}};
    button_request off{.x = 600,
                       .y = 60,
                       .width = 90,
                       .depth = 30,
                       .value = 'x',
                       .style = button_style::disabled,
                       .texts = {"Wait"},
                       .hot_key = 'a'};
    button(&key);
    button(&menu);
    button(&off);
    queue_key('Q');
  });
  resize_window(task->task_window, 1280, 875);
  // The clicks below are in window pixels at 125 percent, so they have to wait for the new zoom.
  // The first button, at 600 to 690, then spans 750 to 862.
  await([&] { return task->fitted_zoom == 125; });
  click({800, 40});
  click({800, 95});
  // The menu now runs from y 25 to 300 in ten parts of 27.5 each. (280 - 25) / 27.5 is a little
  // over 9, which is the tenth part. The click before it hit the disabled button and left no
  // trace.
  click({900, 280});
  EXPECT_EQ(heard, "f1");
  mouse({key::mouse_move}, {900, 100});
  await([&] { return shown_at({885, 100}) == (task->colours[task_look::current_line].fill & 0xFFFFFF); });
  press("Return");
  EXPECT_EQ(text("NA"), "QA");
}

}

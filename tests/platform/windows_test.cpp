/*
 * Opens real windows, sends them keys, clicks and close requests, and checks the inputs their
 * handlers receive and the pixels they show. The fixture starts the main thread, opens a window of
 * 200 by 100 filled with the paper colour, and collects its inputs in a vector. Much of the work
 * waits for events, so tests serve them until a pause comes before they look at the result.
 * Threads hand their requests to the main thread, which has to go on serving events until they are
 * through; joining them first would leave both waiting.
 */
#include "platform/windows.h"
#include <gtest/gtest.h>
#include <sys/resource.h>
#include <filesystem>
#include <thread>
#include "platform/main_thread.h"
#include "platform/threads.h"

namespace {

// Whose desktop speaks Turkish writes 1,5, and another capital for i. The first test, as the language is
// taken on once.
TEST(languages, leave_numbers_and_letters_as_they_are) {
  char folder[] = "/tmp/languages.XXXXXX";
  const std::string turkish = std::string(mkdtemp(folder)) + "/tr_TR.UTF-8";
  const bool made = std::system(("localedef -i tr_TR -f UTF-8 " + turkish + " 2>/dev/null").c_str()) == 0;
  // Runs in the child process of EXPECT_EXIT, so that neither the variables nor the language reach
  // the other tests. The variables must be set before start_main_thread, which takes the language
  // on. With a decimal comma in force strtod would stop at the point and give 1, and the exit code
  // would be 1.
  const auto read_number = [&] {
    setenv("LOCPATH", folder, 1);
    setenv("LC_ALL", "tr_TR.UTF-8", 1);
    start_main_thread(true);
    std::_Exit(std::strtod("1.5", nullptr) == 1.5 && std::toupper('i') == 'I' ? 0 : 1);
  };
  if (made) {
    EXPECT_EXIT(read_number(), testing::ExitedWithCode(0), "");
  }
  // Comes before the skip, which returns from the test and would leave the folder behind.
  std::filesystem::remove_all(folder);
  if (!made) GTEST_SKIP() << "the system has no other languages";
}

constexpr colour paper = rgb(240, 240, 230), ink = rgb(20, 40, 80);

struct windows : testing::Test {
  std::vector<user_input> inputs;
  int close_asked = 0;
  window* w = nullptr;
  device_context* dc = nullptr;

  void SetUp() override {
    start_main_thread(true);
    w = open_window({.title = "Test", .width = 200, .depth = 100},
                    {.input = [this](window*, const user_input& i) { inputs.push_back(i); },
                     .close_asked = [this](window*) { close_asked++; }});
    dc = create_window_context(w);
    fill_box(dc, {0, 0, 200, 100}, find_brush(paper));
    serve_all();
  }
  void TearDown() override {
    destroy_context(dc);
    stop_main_thread();
  }
  void serve_all() {
    // Ends at the first 30 ms in which nothing was served.
    while (serve_events(30)) {
    }
  }
  // The picture is a copy that has to be destroyed here. Its pixels lie row by row, so (5, 5) in a
  // width of 200 is number 1005, with red in bits 16 to 23, green below it and blue lowest: ink is
  // 0x142850.
  colour shown_at(int x, int y) {
    picture* p = take_window_picture(w);
    const std::uint32_t pixel = pixels_of(p)[y * extent_of(p).width + x];
    destroy_picture(p);
    return rgb(pixel >> 16, pixel >> 8, pixel);
  }
};

TEST_F(windows, keys_arrive_under_their_codes) {
  using namespace shift_state;
  // The modifiers choose the code as well as the shift state. Shift+F1, 327, follows directly on
  // F16, 326, and Ctrl+F1 lies 16 further on. Ctrl+Shift+Left shares 439 with Shift+Left and
  // differs in the state alone. Ctrl+C becomes 3 while Alt+C stays a letter, and the Shift that is
  // needed to type * is not reported.
  const struct {
    const char* name;
    int code, shift;
  } cases[] = {
      {"Left", key::left, 0},
      {"Num+Clear", key::centre, 0},
      {"Backspace", 8, 0},
      {"Shift+Tab", 9, shift_state::shift},
      {"Ctrl+Return", 13, ctrl},
      {"Esc", 27, 0},
      {"F16", 326, 0},
      {"Shift+F1", 327, shift_state::shift},
      {"Ctrl+F1", 343, ctrl},
      {"Alt+F16", 374, alt},
      {"Shift+Left", 439, shift_state::shift},
      {"Ctrl+Shift+Left", 439, ctrl | shift_state::shift},
      {"Ctrl+Home", 456, ctrl},
      {"Alt+Del", 473, alt},
      {"Ctrl+C", 3, ctrl},
      {"Alt+C", 'c', alt},
      {"Shift+A", 'A', shift_state::shift},
      {"Ctrl+8", '8', ctrl},
      {"Ctrl+Num+8", pad_key::digit_0 + 8, ctrl},
      {"Ctrl+Shift+*", pad_key::times, ctrl},
      {"Ctrl+Pause", key::null_ctrl, ctrl},
  };
  for (const auto& c : cases) {
    inputs.clear();
    send_key(w, c.name);
    // Has to stop the test on failure, as the next lines read the first element.
    ASSERT_EQ(inputs.size(), 1u) << c.name;
    EXPECT_EQ(inputs[0].code, c.code) << c.name;
    EXPECT_EQ(inputs[0].shift, c.shift) << c.name;
  }
}

TEST_F(windows, characters_arrive_in_the_code_page_or_not_at_all) {
  send_text(w, "u\u0308\u20AC\u4E2D\u00FF?\t");
  std::string typed;
  for (const auto& i : inputs) typed += static_cast<char>(i.code);
  EXPECT_EQ(typed, "\xFC\x80y?");
}

TEST_F(windows, mouse_events) {
  // Thirty moves are held back until events are served, and then arrive as one with the last
  // position, 39.
  for (int x = 10; x < 40; x++) send_mouse(w, key::mouse_move, x, 5);
  EXPECT_TRUE(inputs.empty());
  serve_all();
  ASSERT_EQ(inputs.size(), 1u);
  EXPECT_EQ(inputs[0].x, 39);

  inputs.clear();
  // This move is still waiting when the first press comes, and must be delivered before it.
  send_mouse(w, key::mouse_move, 50, 5);
  for (int click = 0; click < 3; click++) {
    send_mouse(w, key::mouse_down, 51, 6);
    EXPECT_TRUE(left_button_held());
    send_mouse(w, key::mouse_up, 51, 6);
    EXPECT_FALSE(left_button_held());
  }
  send_key(w, "F5");
  send_mouse(w, key::mouse_down, 51, 6);  // as the last click: no double one, with a key between them
  send_mouse(w, key::mouse_down, 151, 6);
  send_mouse(w, key::wheel_down, 51, 6);
  std::vector<int> codes;
  for (const auto& i : inputs) codes.push_back(i.code);
  // Three quick clicks give a press, a double click and a press again, so the third doesn't count
  // as another double. The press at 151 is a plain one too, being 100 pixels from the one before.
  EXPECT_EQ(codes, (std::vector<int>{key::mouse_move, key::mouse_down, key::mouse_up, key::mouse_double,
                                     key::mouse_up, key::mouse_down, key::mouse_up, key::f5, key::mouse_down,
                                     key::mouse_down, key::wheel_down}));
}

TEST_F(windows, the_second_half_of_a_double_click_is_not_for_what_lay_behind_or_has_come) {
  const box place = place_of(w);
  std::vector<int> behind;
  window* const other =
      open_window({.x = place.x, .y = place.y},
                  {.input = [&](window*, const user_input& i) { behind.push_back(i.code); }});
  serve_all();
  // The new window lies over the first, at the same place. The press on it after the click on the
  // first would be the second half of a double click, so it is swallowed and its release alone
  // arrives; the third click is a normal one.
  for (window* clicked : {w, other, other})
    for (const std::uint16_t code : {key::mouse_down, key::mouse_up}) send_mouse(clicked, code, 51, 6);
  EXPECT_EQ(behind, (std::vector<int>{key::mouse_up, key::mouse_down, key::mouse_up}));

  behind.clear();
  // Makes the next press count as a first one again, whatever was clicked before.
  rest_mouse();
  const auto click = [&] {
    for (const std::uint16_t code : {key::mouse_down, key::mouse_up}) send_mouse(other, code, 51, 6);
  };
  click();
  // The layer covers x 40 to 79 and y 0 to 39, and so the point (51, 6) between the two clicks.
  // Again the second press is dropped and the release comes through.
  layer* const question = add_layer(other, {40, 0, 40, 40});
  serve_all();
  click();
  EXPECT_EQ(behind, (std::vector<int>{key::mouse_down, key::mouse_up, key::mouse_up}));
  remove_layer(question);
  close_window(other);
}

TEST_F(windows, the_screen_follows_what_a_task_paints_but_not_half_a_paint) {
  std::atomic<bool> over{false};
  std::thread task([&] {
    {
      // While this scope lives, the window goes on showing the old picture, though the box is
      // painted already. The inner braces end it before the second look, which then finds the ink.
      paint_scope together(dc);
      fill_box(dc, {0, 0, 50, 50}, find_brush(ink));
      call_on_main([&] { EXPECT_EQ(shown_at(5, 5), paper); });
    }
    call_on_main([&] { EXPECT_EQ(shown_at(5, 5), ink); });
    call_on_main([&] { over = true; });
  });
  while (!over) serve_events(100);
  task.join();
}

TEST_F(windows, caret_and_layers_lie_over_the_picture) {
  activate_window(w);
  // Covers x 10 to 11 and y 10 to 25, so (11, 25) is its last pixel and (12, 25) the first one
  // beside it.
  place_caret(w, 10, 10, 2, 16);
  show_caret(w, true);
  serve_all();
  EXPECT_NE(shown_at(11, 25), paper);
  EXPECT_EQ(shown_at(12, 25), paper);
  place_caret(w, 100, 10, 2, 16);
  serve_all();
  EXPECT_EQ(shown_at(11, 25), paper);
  EXPECT_NE(shown_at(100, 10), paper);

  layer* over = add_layer(w, {50, 20, 40, 40});
  serve_all();
  EXPECT_EQ(shown_at(60, 30), paper) << "nothing is painted yet";
  device_context* message = create_layer_context(over);
  fill_box(message, {0, 0, 40, 40}, find_brush(rgb(255, 0, 0)));
  // Painted beneath the layer: red stays on view at (60, 30), and the ink appears there once the
  // layer has gone.
  fill_box(dc, {55, 25, 10, 10}, find_brush(ink));
  EXPECT_EQ(shown_at(60, 30), rgb(255, 0, 0));
  EXPECT_EQ(shown_at(90, 30), paper);
  destroy_context(message);
  remove_layer(over);
  serve_all();
  EXPECT_EQ(shown_at(60, 30), ink);
}

TEST_F(windows, a_resized_window_keeps_its_picture) {
  // Wider but less deep: (199, 79) is the last corner the old and new sizes share. The context
  // made before the change must reach the new columns as well.
  resize_window(w, 300, 80);
  serve_all();
  EXPECT_EQ(place_of(w).width, 300);
  EXPECT_EQ(size_of(dc).depth, 80);
  EXPECT_EQ(shown_at(199, 79), paper);
  fill_box(dc, {250, 0, 50, 80}, find_brush(ink));
  EXPECT_EQ(shown_at(299, 79), ink);
}

TEST_F(windows, closing_is_the_owners_and_late_requests_do_nothing) {
  send_close(w);
  // The request merely calls the handler; the window stays open until its owner closes it.
  EXPECT_EQ(close_asked, 1);
  EXPECT_TRUE(is_open(w));

  window* second = nullptr;
  // The window closes itself inside its own input handler and serves further events there, so it
  // has to bear being closed while one of its calls is still running.
  second = open_window({}, {.input = [](window* self, const user_input&) {
                         close_window(self);
                         while (serve_events(20)) {
                         }
                       }});
  send_key(second, "A");
  serve_all();
  EXPECT_FALSE(is_open(second));
  show_caret(second, true);
  activate_window(second);
  device_context* late = create_window_context(second);
  fill_box(late, {0, 0, 10, 10}, find_brush(ink));
  destroy_context(late);
  EXPECT_EQ(take_window_picture(second), nullptr);
  serve_all();
}

TEST_F(windows, a_repaint_in_the_background_leaves_the_input_where_it_is) {
  int lost = 0;
  // Counts the times this window is told that it is no longer active.
  window* front = open_window({}, {.activated = [&](window*, bool active) { lost += !active; }});
  serve_all();
  fill_box(dc, {0, 0, 50, 50}, find_brush(ink));
  serve_all();
  EXPECT_EQ(lost, 0);
  activate_window(w);
  serve_all();
  EXPECT_EQ(lost, 1);
  close_window(front);
}

TEST_F(windows, the_clipboard_keeps_lines_and_umlauts) {
  // The \r\n stays one line end and the lone \r becomes \r\n. A0 turns into a common blank, while
  // the euro sign, 80, is kept.
  put_clipboard("M\xFCller\r\n1.234,50\xA0\x80\r");  // a web page's blank, at which no line breaks
  EXPECT_EQ(clipboard_text(), "M\xFCller\r\n1.234,50 \x80\r\n");
}

TEST_F(windows, requests_are_served_in_order_and_given_up_at_the_end) {
  std::string order;
  std::atomic<bool> over{false};
  std::thread task([&] {
    // Posting doesn't wait, so c is captured by value. The call after it does wait, and by its
    // return the four letters have been added in order.
    for (char c = 'a'; c < 'e'; c++) post_to_main([&order, c] { order += c; });
    EXPECT_TRUE(call_on_main([&] { order += on_main_thread() ? '.' : '?'; }));
    EXPECT_EQ(order, "abcd.");
    call_on_main([&] { over = true; });
    // Lets the main thread leave its loop first, so that the next call finds nobody serving it. It
    // waits until stop_main_thread gives it up with false, and its function must not run.
    thread_sleep(50);
    EXPECT_FALSE(call_on_main([&] { order += "late"; }));
  });
  while (!over) serve_events(100);
  thread_sleep(100);  // the task waits by now
  stop_main_thread();
  task.join();
  EXPECT_EQ(order, "abcd.");
}

TEST_F(windows, timed_functions_run_and_an_idle_program_sleeps) {
  int once = 0, often = 0;
  run_after(5, [&] { once++; });
  const int timer = run_every(5, [&] { often++; });
  while (often < 3) serve_events(100);
  stop_timer(timer);
  serve_all();
  EXPECT_EQ(once, 1);
  // One more run may have been on its way when the timer was stopped.
  EXPECT_LE(often, 4);

  // Counts how often this thread gave up the processor of its own accord. A loop that polled in
  // short steps would do so many times in the 300 ms below; a sleeping one stays within 5.
  const auto wakes = [] {
    rusage used;
    getrusage(RUSAGE_THREAD, &used);
    return used.ru_nvcsw;
  };
  const auto before = wakes();
  EXPECT_FALSE(serve_events(300));
  EXPECT_LE(wakes() - before, 5);
}

}

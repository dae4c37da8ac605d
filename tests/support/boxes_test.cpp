// Messages and questions in a window, answered by keys and clicks.
#include <gtest/gtest.h>
#include <thread>
#include <utility>
#include "alerts/alerts.h"
#include "button_entry.h"
#include "global_record.h"
#include "keyin/key_queue.h"
#include "keyin/keyin.h"
#include "popup_record.h"
#include "screen/screen.h"
#include "screen/workspace.h"
#include "tests/fixtures/with_main_thread.h"

namespace {

global_record& global = *get_global_record();
using keys = std::vector<queued_key>;

struct boxes : testing::Test {
  PWS* const task = current_pws();

  void SetUp() override {
    put_log_into("/dev/null");
    global.main_window = open_window({}, {});
    task->task_window = open_window({.width = 700, .depth = 360}, {});
    task->scale_x = task->scale_y = 100;
    take_shown();
  }
  void TearDown() override {
    close_message(task);
    drop_keys(task);
    close_window(task->task_window.exchange(nullptr));
    close_window(std::exchange(global.main_window, nullptr));
  }
  void type(const keys& all) {
    for (const queued_key& k : all) put_key(task, k);
  }
  void type(const std::string& text) {
    for (const char c : text) put_key(task, {static_cast<std::uint16_t>(c)});
  }
};

int made[2], calls;
void accept_or_wait() {
  ++calls;
  for (int& handle : made)
    if (handle) kill_button(std::exchange(handle, 0));
  if (std::exchange(current_pws()->box_dismiss, 0)) return;
  button_request accept{.width = 80, .depth = 30, .value = 'A', .texts = {"[{A}]ccept"}};
  button_request wait{
      .width = 80, .depth = 30, .value = 'W', .style = button_style::takes_enter, .texts = {"[{W}]ait"}};
  made[0] = button(&accept);
  made[1] = button(&wait);
}

TEST_F(boxes, a_question_shows_the_buttons_of_its_caller_once) {
  const struct {
    keys typed;
    const char* answer;
  } cases[] = {{{{key::enter}}, "W"}, {{{key::left}, {key::enter}}, "A"}, {{{'r'}}, "R"}, {{{key::esc}}, ""}};
  for (const auto& c : cases) {
    char answer[2] = "A";
    calls = 0;
    task->box_buttons = accept_or_wait;
    type(c.typed);
    EXPECT_EQ(ask_text(message::own_buttons, "5 * 2 trays\\\\ *", 0, 0, answer, "ARW", 1), *c.answer != 0);
    EXPECT_STREQ(answer, c.answer);
    EXPECT_EQ(calls, 2);
    EXPECT_EQ(task->box_buttons, nullptr);
    EXPECT_EQ(task->buttons[0], nullptr);
  }
}

TEST_F(boxes, an_answer_is_as_long_as_its_mark) {
  const struct {
    const char *question, *answer;
  } cases[] = {
      {"Copies: ~  ", "123"}, {"2 * 3 makes ~", "12345"}, {"Choose one **", "1"}, {"PIN: ****", "12345"}};
  for (const auto& c : cases) {
    char answer[20] = "";
    type("12345\r");
    ask_text(message::plain, c.question, 0, 0, answer, "", 19);
    EXPECT_STREQ(answer, c.answer);
    drop_keys(task);
  }
}

TEST_F(boxes, an_amount_with_a_comma_before_its_cents_is_asked_for_again) {
  for (const auto& [typed, amount] :
       {std::pair{"1,250,000.50\r", "1250000.50"}, {"12,50\r\r12.50\r", "12.50"}}) {
    char answer[20] = "";
    type(typed);
    ask_text(message::plain, "What does it cost", 0, 0, answer, "0123456789.", 19);
    EXPECT_STREQ(answer, amount);
    drop_keys(task);
  }
}

TEST_F(boxes, a_selected_answer_is_replaced) {
  for (const auto& [to, selecting] :
       {std::pair{key::end, key::shift_home}, std::pair{key::home, key::shift_end}}) {
    char answer[20] = "old";
    type(keys{{to}, {selecting}, {'n'}, {'o'}, {key::enter}});
    ask_text(message::proposal_selected, "Name ~         ", 0, 0, answer, "", 19);
    EXPECT_STREQ(answer, "no");
  }
}

TEST_F(boxes, a_click_anywhere_on_a_message_closes_it) {
  type(keys{{key::mouse_up, 0, 260, 130},
            {key::mouse_down, 0, 260, 130},
            {key::mouse_up, 0, 260, 130},
            {key::esc}});
  show_alert(alert::plain, "Filed");
  EXPECT_EQ(task->key_count, 1);
}

TEST_F(boxes, a_look_up_tells_of_a_record_once_while_the_cursor_stays) {
  const auto told = [&](const char* field) {
    std::strcpy(task->edit_text, field);
    type("\r");
    show_alert(alert::once_here, "This customer is dormant.");
    drop_keys(task);
    return !take_shown().empty();
  };
  EXPECT_TRUE(told("SMITH"));
  EXPECT_FALSE(told("SMITH"));
  EXPECT_TRUE(told("JONES"));
  cursor_has_moved(task);
  EXPECT_TRUE(told("JONES"));
}

TEST_F(boxes, an_error_outlasts_the_unhelp_of_its_own_function) {
  for (const std::uint32_t flags : {message::error, message::about_record}) {
    task->dispatch_busy = 1;
    show_message(flags, "Error writing to disk file.", 0, 0, "", "");
    unhelp();
    EXPECT_EQ(task->help_popup != nullptr, flags == message::error);
    task->dispatch_busy = 0;
    function_has_ended(task);
    unhelp();
    EXPECT_EQ(task->help_popup, nullptr);
  }
}

TEST_F(boxes, an_urgent_notice_has_a_window_until_it_is_taken_down) {
  show_notice("  \r    AN ORDER IS ARRIVING    \r  ", 0, 0, notice_kind::above_all);
  window* const own = task->help_popup->own;
  ASSERT_TRUE(own && is_open(own));
  unhelp();
  for (int tries = 0; tries < 1000 && is_open(own); ++tries) serve_events(5);
  EXPECT_FALSE(is_open(own));
}

TEST_F(boxes, a_message_over_a_small_popup_has_room_for_all_its_lines) {
  resize_window(global.main_window, 700, 360);
  window* const screen = task->task_window.exchange(
      open_window({.width = 300, .depth = 120, .owner = global.main_window, .framed = false}, {}));
  show_notice("One\nTwo\nThree\nFour\nFive\nSix", 0, 0, notice_kind::stays);
  EXPECT_GT(task->help_popup->place.depth, 6 * 23);
  unhelp();
  close_window(task->task_window.exchange(screen));
}

TEST_F(boxes, a_filing_thread_leaves_the_screen_its_keys) {
  type("n");
  std::atomic<int> answer = -1;
  std::jthread filing([&] {
    const pws_scope as(task);
    show_alert(alert::stops_keys, "Not filed");
    answer = ask_yes_no(message::plain, "Try again");
  });
  PWS* answered = nullptr;
  for (const std::uint16_t code : {'o', 'y'}) {
    PWS* asker;
    while (!(asker = global.message_pws) || asker == answered) serve_events(1);
    put_key(answered = asker, {code});
  }
  while (answer < 0) serve_events(1);
  EXPECT_EQ(answer, 1);
  EXPECT_EQ(task->key_count, 1);
}

}

// Where keys come from, and what programs do with them, on real screens.
#include <thread>
#include "alerts/alerts.h"
#include "bookkit/bookkit.h"
#include "corekit/corekit.h"
#include "exports.h"
#include "keyin/key_source.h"
#include "keyin/keyin.h"
#include "prompt_entry.h"
#include "screen/mouse.h"
#include "screen/screen.h"
#include "screen/workspace.h"
#include "tests/fixtures/in_station.h"
#include "tests/fixtures/own_screens.h"

namespace {

// Station fields that a test changes outlive its screen, so implied_decimals is put back by the
// tests that switch it on.
global_record& station = *get_global_record();

// What F5 does on the screen, in the task's own thread.
std::function<void()> at_f5;
// The task's thread sets it after at_f5 has returned, so a test that sees it true may read the
// plain variables which the function has filled.
std::atomic<bool> f5_done;
int run_at_f5() {
  at_f5();
  f5_done = true;
  return 0;
}

// Of the current line alone, 13 is refused, and 99 brings a line along.
int add_line() {
  PWS* const task = current_pws();
  // std::atoll gives 0 for an empty text, so a line without a price has the amount 0 and leaves
  // the total alone.
  const auto number = [](const char* label, int line) {
    return std::atoll(occ_text(0, find_label(label), line));
  };
  const int line = task->curline;
  // The refusal comes before anything is written, so the amount and the total stay as they were
  // for the old quantity.
  if (number("QO", line) == 13) {
    task->raise(flag::jump);
    return 0;
  }
  if (number("QO", line) == 99) occ_put_text2(0, find_label("QO"), line + 1, "8");
  // The total moves by the difference, so the line's old amount must be read before it is
  // overwritten below. With 2 at 2000 in a total of 14000, a new price of 700 gives 14000 - 4000 +
  // 1400 = 11400.
  const long long amount = number("QO", line) * number("UP", line),
                  total = number("TO", 1) - number("AM", line) + amount;
  occ_put_text2(0, find_label("AM"), line, std::to_string(amount).c_str());
  occ_put_text2(0, find_label("TO"), 1, std::to_string(total).c_str());
  return 0;
}

// The user stays after all.
std::atomic<int> wished_to_leave{0};
int quit() { return ++wished_to_leave; }
// The names here, behind the module's name and a point, are those that the screen's words call,
// such as trial.add_line; a change has to be made in both.
const module_export exports[] = {{1, "f5", run_at_f5}, {2, "add_line", add_line}, {3, "quit", quit}};
const module_table module{"trial", exports, std::size(exports)};

constexpr const char* screen_words = R"(screen 16010 TRIAL
on F5 trial.f5
fields 1
  Number    NU  ########
  Date      DT  date  explain
    help    When.
  Customer  NA  40  names
    help    Whoever buys something here, and is to get the invoice for it.
  Begins    BE  time
  Account   AC  20  parts  tabs
    default 40+12
  Notes     NT  20x3
lines 8
  Quantity  QO  number  select  changed:trial.add_line
  Price     UP  money   changed:trial.add_line
  Amount    AM  money   shown
fields under AM
  Total     TO  money   shown
lines 3
  Item      IN  8  select
buttons
  Quit  F9  trial.quit
)";

// Each test plays the user of a freshly launched TRIAL screen. The screen's work is done in the
// task's thread, which a test reaches through keys, through a function left for F5, or through a
// driver thread. The task pointer is set anew in SetUp, and the helpers below work on it.
struct keys : in_station {
  PWS* task = nullptr;

  // It hides the function of the same name in the base, so it has to call that one itself, before
  // the module and the screen are added to the station.
  static void SetUpTestSuite() {
    in_station::SetUpTestSuite();
    register_module(92, &module);
    ASSERT_TRUE(store_screen(company_slot, "trial.screen", screen_words));
  }
  void SetUp() override {
    post_to_main([] { call_export("screen", "launch", "TRIAL"); });
    task = front("TRIAL");
  }
  // The flag is raised before the signal, so that a task woken by it finds the flag. The wait
  // keeps this screen from still being in front when the next test launches its own.
  void TearDown() override {
    task->raise(flag::closed);
    signal_event(task->key_event);
    await([] { return !front_task(); });
  }

  // Unlike type, it doesn't call front() afterwards, so keys can be sent while a function is still
  // at work.
  void send(const char* key) { send_key(task->task_window, key); }
  void type(const char* text) {
    send_text(task->task_window, text);
    front();
  }
  // Both variables are set before the key, since the task's thread uses them as soon as F5
  // arrives. It may return while the function still runs; whatever the function captures by
  // reference has to live until it ends.
  void begin(const std::function<void()>& function) {
    at_f5 = function;
    f5_done = false;
    press("F5");
  }
  // For functions that need nothing more from the test's thread, which is held here until they
  // have ended.
  void run(const std::function<void()>& function) {
    begin(function);
    await([] { return f5_done.load(); });
    front();
  }
  // As another task's function would.
  void drive(const std::function<void()>& steps) {
    std::atomic<bool> done{false};
    // The steps run beside both the test's thread and the task's. The join comes before the return
    // because the thread refers to done and steps, which belong to this call.
    std::thread driver([&] {
      steps();
      done = true;
    });
    await([&] { return done.load(); });
    driver.join();
    front();
  }
  // find_label is given no task, so the scope makes this one current for the test's thread.
  int prompt(const char* label) {
    const pws_scope as(task);
    return find_label(label);
  }
  // Lines are joined by semicolons and empty ones at the end are dropped: 1, two empty lines and
  // 1000 give "1;;;1000", but 7 and an empty line give "7". If all are empty, the search finds
  // nothing, npos + 1 is 0, and the whole text is erased.
  std::string column(const char* label) {
    front();
    const pws_scope as(task);
    std::string all;
    for (int line = 1; line <= occ_count(0, prompt(label)); ++line)
      all += text_in(0, prompt(label), line) + ";";
    return all.erase(all.find_last_not_of(';') + 1);
  }
  void go(const char* label) {
    drive([&] { put_auto_spec_key(task, key::go_to_prompt + prompt(label)); });
  }
  void enter_lines() {
    go("QO");
    for (const char* figure : {"1", "10", "2", "20", "3", "30"}) enter(figure);
    press("Up");
    press("Up");
    press("Up");
  }
};

// Programs that type ---------------------------------------------------------------------------------------

TEST_F(keys, a_jump_to_another_column_keeps_the_line) {
  enter_lines();
  drive([&] {
    put_auto_spec_key(task, key::go_to_line + 2);
    put_auto_spec_key(task, key::go_to_prompt + prompt("UP"));
    put_auto_data(task, "7\r");
  });
  EXPECT_EQ(column("UP"), "1000;700;3000");
  EXPECT_EQ(column("TO"), "11400");
}

TEST_F(keys, the_answer_to_a_question_leaves_the_field_behind_it_alone) {
  go("NA");
  type("Miller");
  int answer = 0;
  begin([&] { answer = ask_yes_no(message::caution, "Sure"); });
  // The Y is put once the question waits, so that there is a question to take it instead of the
  // field.
  await([&] { return task->has(flag::question_waits); });
  drive([&] { put_auto_data(task, "Y"); });
  EXPECT_EQ(answer, 1);
  EXPECT_EQ(column("NA"), "Miller");
  // With no question open, the same call does reach the field: the empty text replaces Miller.
  drive([&] {
    put_auto_data(task, "");
    put_auto_spec_key(task, key::down);
  });
  EXPECT_EQ(column("NA"), "");
}

TEST_F(keys, scripted_keys_are_held_and_taken_back) {
  go("NA");
  // While the script is held, the five keys stay in the queue and can still be removed. Of a, x,
  // b, x, x the first two x go, which leaves "abx"; taking the last two would have left "axb". The
  // signal then lets the waiting task look again.
  task->script_hold = true;
  for (const int key : {'a', 'x', 'b', 'x', 'x'}) put_auto_spec_key(task, key);
  remove_auto_spec_key(task, 'x', 2);
  task->script_hold = false;
  signal_event(task->key_event);
  EXPECT_STREQ(front()->edit_text, "abx");
}

std::atomic<int> steps;

TEST_F(keys, background_work_goes_step_by_step_while_the_users_keys_wait) {
  go("NA");
  type("kept");
  steps = 0;
  run([&] {
    // The user's "!" is sent in the first step, yet it comes last in "kept3!", since the End and
    // the 3 put in the third step go ahead of it. The fourth step ends the work.
    task->background_work = [] {
      PWS* const own = current_pws();
      if (++steps == 1) send_text(own->task_window, "!");
      if (steps == 3) {
        put_auto_spec_key(own, key::end);
        put_auto_spec_key(own, '3');
      }
      if (steps == 4) own->background_work = nullptr;
    };
    put_auto_data(task, "");
  });
  EXPECT_EQ(steps, 4);
  EXPECT_STREQ(task->edit_text, "kept3!");
}

TEST_F(keys, Esc_ends_background_work_and_a_key_script_and_nothing_else) {
  const std::string script = home->file("keys");
  // The stream is a temporary, closed at the end of this statement, so the script is complete on
  // disk before auto mode reads it.
  std::ofstream(script) << "{wait 60000}x";
  put_station_setting("KEY SCRIPT", script.c_str());
  // Neither start ends by itself within the test: the empty function never clears background_work,
  // and the script waits before its x. So it must be the Esc that ends them, and the y typed
  // before it is dropped too.
  const std::function<void()> starts[] = {[&] { task->background_work = [] {}, put_auto_data(task, ""); },
                                          [] { call_export("keyin", "auto_mode_on", "10"); }};
  go("NA");
  for (const auto& start : starts) {
    begin(start);
    await([&] { return f5_done && task->has(flag::waiting_for_keys); });
    ASSERT_TRUE(task->script_mode);
    send("y");
    send("Esc");
    EXPECT_EQ(front(), task);
    EXPECT_FALSE(task->background_work || *task->edit_text);
  }
}

// Long work ------------------------------------------------------------------------------------------------

TEST_F(keys, work_that_a_button_has_started_is_stopped_by_Esc) {
  std::atomic<bool> works{false};
  // This runs twice. The first time f5_done is still false, so it puts another F5 and returns;
  // run_at_f5 then sets f5_done, and the second call goes on to the loop.
  begin([&] {
    if (!f5_done) return put_auto_spec_key(nullptr, key::f5);  // as a click on a button does
    // The reset comes before works is set. The test sends its Esc after seeing works, so the reset
    // can't wipe out that Esc.
    for (reset_ctrlc(), works = true; !ctrlc();) thread_sleep(1);
  });
  await([&] { return works.load(); });
  send_mouse(task->task_window, key::mouse_move, 5, 5);
  send("Esc");
  EXPECT_EQ(front(), task);  // the screen isn't left by it
}

TEST_F(keys, work_forgets_the_Esc_of_before_but_not_what_was_typed_ahead_of_it) {
  std::atomic<bool> works{false}, typed{false};
  std::atomic<int> runs{0};
  int left = 0;
  begin([&] {
    for (works = true; !typed;) thread_sleep(1);
    reset_ctrlc();
    // In the first run, runs is 0, so the F5 typed ahead is left to start the second run. There
    // the next key is F9, which check_for_key reports. An Esc that survived the reset would make
    // ctrlc() true and leave left at 0.
    if (!ctrlc() && runs) left = check_for_key();
    ++runs;
  });
  await([&] { return works.load(); });
  for (const char* key : {"Esc", "F5", "F9"}) send(key);
  typed = true;
  await([&] { return runs == 2; });
  front();
  EXPECT_EQ(left, key::f9);
}

TEST_F(keys, a_date_field_takes_days_that_there_are) {
  go("DT");
  // Month 13 and day 45 exist in no year, so none of the three keys may lead out of the field.
  type("13452026");
  for (const char* key : {"Return", "Tab", "Up"}) {
    press(key);
    front();
    EXPECT_EQ(task->curprompt, prompt("DT")) << key;
  }
  wished_to_leave = 0;  // nobody has to put it right only to leave
  const prompt_descriptor& button = task->entry(task->maxprompt - 2)->patch;
  for (const int code : {key::mouse_down, key::mouse_up})
    send_mouse(task->task_window, static_cast<std::uint16_t>(code), button.x + 9, button.y + 9);
  await([] { return wished_to_leave == 1; });
  front();
  EXPECT_EQ(task->curprompt, prompt("DT"));
  enter("01052027");
  EXPECT_EQ(column("DT"), "01052027");
  EXPECT_NE(task->curprompt, prompt("DT"));

  go("DT");  // a click into the full field doesn't keep the next date out
  const prompt_descriptor& date = task->entry(prompt("DT"))->mask;
  for (const int code : {key::mouse_down, key::mouse_up})
    send_mouse(task->task_window, static_cast<std::uint16_t>(code), date.x + 20, date.y + date.depth / 2);
  front();
  enter("02012027");
  EXPECT_EQ(column("DT"), "02012027");

  go("DT");
  // February 30 is brought back to the 28th, as 2027 has no leap day, and the click may leave the
  // field. Month 13 above held the cursor instead.
  type("0230");
  const prompt_descriptor& lines = task->entry(prompt("QO"))->mask;
  send_mouse(task->task_window, key::mouse_down, lines.x + 9, lines.y + 9);  // leads out of it
  send_mouse(task->task_window, key::mouse_up, lines.x + 9, lines.y + 9);
  EXPECT_EQ(column("DT"), "02282027");
  EXPECT_EQ(task->curprompt, prompt("QO"));
}

TEST_F(keys, a_click_where_the_cursor_is_first_selects_all_and_then_places_the_caret) {
  enter_lines();
  const auto click_and_type = [&](int from_right,
                                  const char* keys) {  // two in the same place are one double click
    const prompt_descriptor& d = task->entry(prompt("QO"))->mask;
    line_box at;
    get_display_xywd(0, 0, &d, task->entry(prompt("QO"))->lines_shown, 1, &at);
    for (const std::uint16_t code : {key::mouse_down, key::mouse_up})
      send_mouse(task->task_window, code, at.x + at.width - from_right, at.y + at.depth / 2);
    front();
    type(keys);
  };
  go("QO");
  press("Ctrl+Home");
  front();
  click_and_type(30, "5");
  click_and_type(4, "6");
  for (const std::uint16_t code : {key::mouse_down, key::mouse_up}) send_mouse(task->task_window, code, 2, 2);
  front();
  click_and_type(30, "7");  // who has clicked beside it was through with the 56
  press("Tab");
  EXPECT_EQ(column("QO"), "7;2;3");
}

TEST_F(keys, long_work_looks_for_keys) {
  std::vector<int> seen;
  run([&] {
    const auto send_now = [&](const char* key) { send(key); };
    reset_ctrlc();
    seen = {check_for_key(), F2F3F4()};
    send_now("F3");
    send_now("Shift+Tab");
    send_now("q");
    // F2F3F4 reports F3 but gives 0 for Shift+Tab, which stays for check_for_key. The q is
    // reported by the first keyin_kbhit and not by the second, but wait_for_key still gets it.
    for (const auto look :
         {F2F3F4, F2F3F4, check_for_key, is_spec_key, keyin_kbhit, keyin_kbhit, wait_for_key})
      seen.push_back(look());
    send_now("F9");
    // In this state ctrlc() gives 0 although F9 has been sent; the key isn't lost, for the next
    // call, with the state back at 0, returns it.
    station.key_seen_state = 2;
    seen.push_back(ctrlc());
    station.key_seen_state = 0;
    seen.push_back(ctrlc());
    send_now("z");
    remove_keystrokes();
    seen.push_back(check_for_key());
  });
  EXPECT_EQ(seen, (std::vector<int>{0, 0, key::f3, 0, key::shift_tab, 1, 'q', 0, 'q', 0, key::f9, 0}));
}

TEST_F(keys, a_wait_is_ended_from_outside_and_loses_no_key) {
  char own[2050] = "";
  inp_vals in{.text = own, .prompt_desc = &task->entry(prompt("NA"))->mask};
  run([&] {
    send("a");
    // The request is there before keyin begins, and so is the a. The call has to end with the
    // request's code and still deliver the a in its buffer.
    task->reqevent = field_event::asked_59;
    keyin(&in);
    task->reqevent = field_event::none;
  });
  EXPECT_EQ(in.action_code, field_event::asked_59);
  EXPECT_STREQ(own, "a");
}

TEST_F(keys, a_module_serves_the_mouse_but_for_its_buttons) {
  std::vector<int> seen;
  run([&] {
    button_request yes{.x = 10,
                       .y = 10,
                       .width = 60,
                       .depth = 20,
                       .value = key::f7,
                       .style = button_style::in_pixels,
                       .texts = {"Go"}};
    const int handle = button(&yes);
    task->mouse_mode = mouse_use::buttons;
    // The button covers x from 10 to 70. The click at 300 misses it and arrives as two keys, down
    // and up, so it takes two waits; the one at 20 arrives as the button's F7 alone.
    for (const int x : {300, 20}) {
      for (const std::uint16_t code : {key::mouse_down, key::mouse_up})
        send_mouse(task->task_window, code, x, 20);
      seen.push_back(wait_for_key());
      if (x == 300) seen.push_back(wait_for_key());
    }
    task->mouse_mode = mouse_use::all;
    kill_button(handle);
  });
  EXPECT_EQ(seen, (std::vector<int>{key::mouse_down, key::mouse_up, key::f7}));
}

TEST_F(keys, the_main_windows_requests_are_served) {
  ASSERT_TRUE(create_administrator("ANNA", "secret") && sign_on("ANNA", "secret"));
  station.hot_request = menu_request::preferences;
  wake(&station.hot_request);
  front("PREFERENCES");
  press("Space");
  press("F10");
  front("TRIAL");
  EXPECT_TRUE(station.implied_decimals);
  // The stored setting and the station's flag are both cleared, since later tests count on 10
  // being entered as 1000.
  put_setting(company_slot, "IMPLIED DECIMALS", "");
  station.implied_decimals = false;

  for (const auto& [request, name] : {std::pair{menu_request::fonts, "FONTS"},
                                      {menu_request::defaults, "DEFAULTS"},
                                      {menu_request::colours, "COLORS"}}) {
    station.hot_request = request;
    wake(&station.hot_request);
    front(name);
    press("F9");
    front("TRIAL");
  }
  go("NA");
  type("abc");
  station.hot_request = menu_request::home;
  wake(&station.hot_request);
  await([&] { return task->input.caret == 1; });

  station.version_bits = 0;
  EXPECT_EQ(call_export("KEYIN", "version_info", ""), 0);
  EXPECT_EQ(station.version_bits, 1);
}

TEST_F(keys, the_key_source_does_as_its_task_asks) {
  std::vector<int> seen;
  run([&] {
    inp_vals none;
    // While the mouse button is down and the task is deaf, the a is dropped and the release gets
    // through.
    task->deaf_while_pressed = task->buttondown = 1;
    task->mouse_mode = mouse_use::nothing;
    put_key(task, {'a'});
    put_key(task, {key::mouse_up});
    seen.push_back(getachar(&none));
    task->deaf_while_pressed = task->buttondown = 0;

    task->refresh_scheduled = true;
    put_key(task, {'b'});
    put_key(task, {'c'});
    for (int n = 0; n < 3; ++n) seen.push_back(getachar(&none));

    // The answer to this Esc is the c delivered before, not the d that was put ahead of it.
    task->esc_delivers = true;
    put_auto_spec_key(task, 'd');
    send("Esc");
    seen.push_back(getachar(&none));
  });
  EXPECT_EQ(seen, (std::vector<int>{key::mouse_up, 'b', key::refresh, 'c', 'c'}));
}

TEST_F(keys, screens_have_times_and_composed_accounts) {
  go("BE");
  type("9:30p");
  EXPECT_EQ(column("BE"), "P930");
  // Nothing is pressed after the time, so its p leads on to AC by itself. The + keeps the 40 of
  // the default and starts the next part with 7; after Tab the cursor is still in the field, with
  // the 12 behind.
  type("+7");
  press("Tab");
  EXPECT_STREQ(front()->edit_text, "40+7    12");
}

// Calculator and clipboard ---------------------------------------------------------------------------------

TEST_F(keys, a_calculation_belongs_to_its_field) {
  enter_lines();
  press("Ctrl++");
  const prompt_descriptor& price = task->entry(prompt("UP"))->mask;
  for (const std::uint16_t code : {key::mouse_down, key::mouse_up})
    send_mouse(front()->task_window, code, price.x + 20, price.y + 8);
  press("Ctrl+=");
  press("Ctrl+C");
  press("Down");
  EXPECT_EQ(column("UP"), "1000;2000;3000");

  go("DT");
  press("Home");
  press("Ctrl+Y");
  type("123126");
  press("Ctrl++");
  type("32");
  // Set anew before each "=", which is meant for the calculator here. December 31 and 32 days make
  // February 1.
  task->calculator_key = true;
  type("=");
  press("Return");
  EXPECT_EQ(column("DT"), "02012027");

  // Today is fixed because 0131 has no year: seen from the end of 2026, the next January 31 is in
  // 2027, and 30 days later it is March 2.
  station.today = date_text_to_day("12312026");
  go("DT");
  press("Ctrl+A");
  type("123126");
  press("Return");
  go("DT");
  press("Ctrl+A");
  type("0131");  // is to come
  press("Ctrl++");
  type("30");
  task->calculator_key = true;
  type("=");
  press("Return");
  EXPECT_EQ(column("DT"), "03022027");

  go("DT");
  press("Ctrl+A");
  type("31/12");
  press("Ctrl++");  // to no such day
  press("Return");
  EXPECT_EQ(column("DT"), "3112");
}

TEST_F(keys, what_was_typed_is_taken_back_before_its_line_goes) {
  enter_lines();
  type("7");
  press("Ctrl+Z");
  press("Return");
  EXPECT_EQ(column("QO"), "1;2;3");
  go("QO");
  enter("13");  // is refused
  press("Ctrl+Z");
  press("Return");
  EXPECT_EQ(column("QO"), "1;2;3");
  go("DT");
  press("Ctrl+A");
  type("123126");
  press("Return");
  go("DT");
  press("Ctrl+A");
  type("1/5");
  press("Ctrl+Z");
  press("Return");
  EXPECT_EQ(column("DT"), "12312026");
  // Nothing has been typed in the field this time, so Ctrl+Z removes the line itself.
  go("QO");
  press("Ctrl+Z");
  EXPECT_EQ(column("QO"), "2;3");
}

TEST_F(keys, a_point_that_was_taken_back_counts_no_more) {
  // With implied decimals, 1250 means 12.50. If the point of the text taken back still counted,
  // the result would be 125000.
  station.implied_decimals = true;
  go("UP");
  type("12.5");
  press("Ctrl+Z");
  type("1250");
  press("Return");
  EXPECT_EQ(column("UP"), "1250");
  station.implied_decimals = false;
}

TEST_F(keys, a_column_is_pasted_and_cut_with_its_amounts) {
  enter_lines();
  press("Down");
  const std::string before = column("QO");
  put_clipboard("5\n6\n1,000\n");
  press("Ctrl+V");
  EXPECT_EQ(column("QO"), "1;5;6;1000");
  // add_line has run for each pasted line: 1000 + 5 x 2000 + 6 x 3000 = 29000. The fourth line has
  // no price and adds nothing.
  EXPECT_EQ(column("TO"), "29000");
  EXPECT_EQ(task->curline, 2);

  const std::string pasted = column("QO"), amounts = column("TO");
  for (int n = 0; n < 2; ++n) {  // the second one has nothing to take back
    press("Ctrl+Z");
    EXPECT_EQ(column("QO"), before);
    EXPECT_EQ(column("AM"), "1000;4000;9000");  // the line that the paste has begun is gone
    EXPECT_EQ(task->curline, 2);
  }
  press("Ctrl+V");
  for (const char* key : {"Ctrl+B", "Ctrl+Z"}) press(key);  // which takes back the new line alone
  EXPECT_EQ(column("QO"), pasted);
  EXPECT_EQ(column("TO"), amounts);

  for (const char* key : {"Shift+Down", "Ctrl+X"}) press(key);
  EXPECT_EQ(column("QO"), "1;;;1000");
  EXPECT_EQ(column("TO"), "1000");
  EXPECT_EQ(clipboard_text(), "5\r\n6\r\n");

  put_clipboard("7\n13\n9");
  press("Up");
  press("Up");
  press("Ctrl+V");
  EXPECT_EQ(column("QO"), "7;13;;1000");
  EXPECT_EQ(task->curline, 2);  // where it is refused

  // After the 99, add_line itself writes 8 into the next line. The paste stops there, so the 4 and
  // the 5 are not put over it.
  put_clipboard("99\n4\n5");
  press("Ctrl+V");
  EXPECT_EQ(column("QO"), "7;99;8;1000");

  go("IN");
  // A leading tab leaves one value in each row, so the rows are pasted. SAW and 12 below are two
  // values in a row, and that paste changes nothing.
  put_clipboard("\tRAKE\n\tHOSE\n");
  press("Ctrl+V");
  EXPECT_EQ(column("IN"), ";;RAKE;HOSE");
  put_clipboard(" 2");
  press("End");
  press("Ctrl+V");
  press("Return");
  EXPECT_EQ(column("IN"), ";;RAKE 2;HOSE");
  put_clipboard("SAW\t12\nHOE\t8\n");  // two columns
  press("Ctrl+V");
  EXPECT_EQ(column("IN"), ";;RAKE 2;HOSE");
}

TEST_F(keys, lines_of_a_text_part_and_meet_at_the_caret) {
  const auto press_all = [](std::initializer_list<const char*> keys) {
    for (const char* key : keys) press(key);
  };
  go("NT");
  type("one");
  press("Return");
  type("two");
  // Backspace at the start of the second line joins it to the first, with the caret at the seam,
  // where the "-" then goes: "one-two".
  press_all({"Home", "Backspace", "Ctrl+Z"});  // which takes none away
  type("-");
  press_all({"Home", "Return", "Up", "Down"});  // an empty line above the text doesn't lead out of it
  type("+");
  press_all({"End", "Return"});
  type("three");
  press_all({"Up", "Home", "Down"});
  type("and ");
  press_all({"Down", "Return"});
  EXPECT_EQ(column("NT"), ";+one-two;and three");
  EXPECT_NE(task->curprompt, prompt("NT"));
  go("AC");
  press_all({"Return", "Return"});  // on the way through the fields it stays as it is
  EXPECT_EQ(column("NT"), ";+one-two;and three");
  EXPECT_NE(task->curprompt, prompt("NT"));
}

TEST_F(keys, lines_of_a_text_are_moved_without_a_gap) {
  const auto press_all = [](std::initializer_list<const char*> keys) {
    for (const char* key : keys) press(key);
  };
  go("NT");
  put_clipboard("one\ntwo\nthree\nfour\n");
  press("Ctrl+V");
  type("+");
  press("Up");
  EXPECT_EQ(column("NT"), "one;two;three;four+");
  press_all({"Up", "Home", "Shift+Up", "Ctrl+X"});
  EXPECT_EQ(column("NT"), "two;three;four+");
  press_all({"Down", "Down", "End", "Return", "Ctrl+V"});
  type("!");
  press("Up");
  EXPECT_EQ(column("NT"), "two;three;four+;one!");
  // Selected is everything from behind the t of three to behind the f of four, so "_-" joins what
  // is left of both lines: "t_-our+".
  press_all({"Up", "Home", "Right", "Shift+Down"});
  type("_-");  // in place of what is selected, with the rest of the last line behind it
  press("Down");
  EXPECT_EQ(column("NT"), "two;t_-our+;one!");
  press_all({"Up", "Up", "Home", "Shift+Down", "Shift+Down", "Ctrl+X", "Ctrl+V"});
  EXPECT_EQ(column("NT"), "two;t_-our+;one!");
  press_all({"Up", "Up", "Home", "Shift+Down", "Ctrl+X", "Down", "Home", "Ctrl+V"});  // one alone
  EXPECT_EQ(column("NT"), "t_-our+;two;one!");
}

TEST_F(keys, a_column_that_was_selected_looks_as_before_when_the_cursor_has_gone) {
  enter_lines();
  line_box second;
  get_display_xywd(0, 0, &task->entry(prompt("QO"))->mask, task->entry(prompt("QO"))->lines_shown, 2,
                   &second);
  const auto ground = [&] {
    front();
    return colour_at(task->window_dc, second.x + second.width - 9, second.y + 2);
  };
  const colour before = ground();
  press("Shift+PgDown");
  EXPECT_NE(ground(), before);
  go("NA");
  EXPECT_EQ(ground(), before);
}

TEST_F(keys, functions_paste_and_a_paste_is_put_off) {
  go("NA");
  type("12345");
  put_clipboard("ab");
  press("Home");
  press("Right");
  press("Right");
  run([] { copy_from_clipboard(clipboard_mode::replace_rest); });
  EXPECT_EQ(column("NA"), "12ab");

  char own[2050] = "";
  inp_vals in{.text = own, .prompt_desc = &task->entry(prompt("NU"))->mask};
  press("End");
  // keyin borrows the input state of NA, so that state is pushed before and popped after. Ctrl+V
  // ends the inner keyin as an Esc would, with nothing in its buffer, and the paste is made once
  // NA has its text back: "12ab" becomes "12abab".
  begin([&] {
    push_inp_vals();
    task->defer_paste = true;
    keyin(&in);
    *task->edit_text = 0;
    pop_inp_vals();
    EXPECT_STREQ(task->edit_text, "12ab");
  });
  press("Ctrl+V");
  EXPECT_STREQ(front()->edit_text, "12abab");
  EXPECT_EQ(in.action_code, field_event::esc);
  EXPECT_STREQ(own, "");
}

// Help and other output ------------------------------------------------------------------------------------

TEST_F(keys, help_goes_with_Esc_or_with_the_cursor) {
  go("DT");
  const prompt_descriptor& date = task->entry(prompt("DT"))->mask;
  EXPECT_GE(task->help_rect[1], date.y + date.depth);
  const int of_one_word = task->help_rect[2];
  go("NA");
  EXPECT_FALSE(task->help_popup);
  press("F1");
  EXPECT_GT(front()->help_rect[2], of_one_word);  // each has its own text
  press("Esc");
  EXPECT_FALSE(front()->help_popup);
  go("NU");
  go("NA");
  press("F1");
  const prompt_descriptor& number = task->entry(prompt("NU"))->mask;
  // One click does two things: it closes the help and takes the cursor to the field that was
  // clicked.
  for (const std::uint16_t code : {key::mouse_down, key::mouse_up})
    send_mouse(front()->task_window, code, number.x + 5, number.y + 5);
  EXPECT_FALSE(front()->help_popup);
  EXPECT_EQ(task->curprompt, prompt("NU"));
}

TEST_F(keys, a_second_F1_and_an_Esc_that_is_passed_on_leave_the_field) {
  go("NA");
  char own[2050] = "";
  inp_vals in{.text = own, .prompt_desc = &task->entry(prompt("NA"))->mask};
  for (const char* second : {"F1", "Esc"}) {
    task->pass_esc = true;
    begin([&] { keyin(&in); });
    press("F1");
    press(second);
    front();
    EXPECT_TRUE(f5_done);
    EXPECT_EQ(in.action_code, *second == 'F' ? field_event::double_click : field_event::esc);
  }
}

TEST_F(keys, what_a_box_covers_is_saved_and_put_back) {
  go("NA");
  run([&] {
    constexpr colour red = rgb(255, 0, 0);
    EXPECT_FALSE(savehelp());
    ASSERT_TRUE(help());
    const int x = task->help_rect[0] + 9, y = task->help_rect[1] + 9;
    const colour before = colour_at(task->window_dc, x, y);
    // The area is saved while the help is still shown, so after the red has been painted over it,
    // restoring brings back the help's own colour at that spot.
    saved_area* const area = savehelp();
    unhelp();
    for (int row = 0; row < 50; ++row) outcolor(0, row, "", 0, red, 150);
    EXPECT_EQ(colour_at(task->window_dc, x, y), red);
    restorehelp(area);
    EXPECT_EQ(colour_at(task->window_dc, x, y), before);
  });

  const prompt_descriptor& date = task->entry(prompt("DT"))->mask;
  // The mouse is moved over DT while the cursor stays in NA, which shows that mousehelp goes by
  // the mouse. The x then closes the help and is not typed into the field.
  send_mouse(task->task_window, key::mouse_move, date.x + 5, date.y + 5);
  begin(mousehelp);
  EXPECT_EQ(front()->help_prompt, prompt("DT"));
  press("x");
  EXPECT_FALSE(front()->help_popup || *task->edit_text);
  begin([] { put_message(0x2000000, "Hello"); });
  press("Return");
  EXPECT_EQ(take_shown().back().text, "Hello");
}

}

// The ways in which screens are opened, and where the user is when they have closed.
#include <thread>
#include "alerts/alerts.h"
#include "alerts/choices.h"
#include "corekit/corekit.h"
#include "exports.h"
#include "global_record.h"
#include "keyin/key_queue.h"
#include "keyin/keyin.h"
#include "platform/main_thread.h"
#include "platform/windows.h"
#include "prompt_entry.h"
#include "record/record.h"
#include "rightskit/rightskit.h"
#include "screen/screen.h"
#include "screen/workspace.h"
#include "slotio/items.h"
#include "station/main_window.h"
#include "station/tables.h"
#include "station/task_windows.h"
#include "tables/dd.h"
#include "tables/screen.h"
#include "tests/fixtures/in_station.h"
#include "tools/screens/screen_text.h"

namespace {

// Files a handful of small screens in the company database and then opens, closes and types into
// them as a clerk would, checking who is in front, who gets the keys and what is left afterwards.
// A test stores a function in deed and presses F5; the screen's definition calls trial.act, which
// runs that function inside the task of the screen in front. Functions in at_start run the same
// way when TWO starts. Tests share these two functions and the counters, so the order is to set
// them first and press the key afterwards. Since screens run beside the test, results are awaited,
// not assumed.
global_record& global = *get_global_record();

// F5 does what a test wants; ends and F7 are counted.
std::function<void()> deed, at_start;
// Atomic because screens raise them while the test reads them. TearDown resets ends and the idle
// test resets idle_passes, but everywhere is not reset: the test that waits for exactly 1 relies
// on F7 being pressed nowhere else.
std::atomic<int> ends, everywhere, idle_passes;
// Calls a copy, since assigning to deed while it runs would destroy the function being executed
// together with its captures.
int act() {
  const std::function<void()> now = deed;  // which may set the next one
  now();
  return 0;
}
// Called from the start of TWO and LOST. Calling an empty std::function throws, hence the test for
// the common case that no test has set one.
int begin() {
  if (at_start) at_start();
  return 0;
}
int version_info() {
  global.version_bits = 3;
  return 0;
}
// The counter is a template argument, so each instance is a plain function without captures and
// can stand in the table below.
template <std::atomic<int>* counter>
int counted() {
  ++*counter;
  return 0;
}
// The names are what screen texts write after "trial."; a function missing here cannot be called
// from a screen.
constexpr module_export exports[] = {
    {1, "act", act},
    {2, "begin", begin},
    {3, "ended", counted<&ends>},
    {4, "everywhere", counted<&everywhere>},
    {5, "version_info", version_info},
    {6, "watch", counted<&idle_passes>},
};
constexpr module_table module{"trial", exports, std::size(exports)};

// Pairs of file name and definition. Several tests rest on details of TWO: "next LA" makes the
// cursor skip CO, "keys ,." turns a typed comma into a point, and the start and end functions are
// counted or delayed by the tests.
constexpr const char* texts[][2] = {
    {"one",
     "screen 16001 ONE\non F5 trial.act\non F10 trial.act\nfields\n Name NA 20\nbuttons\n Act - trial.act"},
    {"two",
     "screen 16002 TWO\non start trial.begin\non end trial.ended\non F5 trial.act\nfields\n"
     " Name na 20\n   next LA\n   keys ,.\n Code CO ####\n   fill _\n   face Courier\n Last LA 20 guarded"},
    {"ask", "popup 16003 ASK\non F5 trial.act\nfields\n Name NA 20"},
    {"own", "screen 16004 OWN\ncustomized trial\ncustomized sample\ncustomized gone\nfields\n Name NA 20"},
    {"lost", "screen 16007 LOST\non start trial.begin\nfields\n Name NA 20"},
    {"main menu", "screen 16008 \"MAIN MENU\"\non idle trial.watch\nfields\n Name NA 20"},
    {"global", "screen 16005 GLOBAL\non F7 trial.everywhere"},
    {"custom menu", "menu 16006 \"CUSTOM MENU\"\nentries\n Ours\n Zebras ONE"},
};

struct openings : in_station {
  static inline mlDMA address_of_one;

  // Runs once for the whole suite. Each text is read, laid out and written as a record of type
  // screen under its own number; errors are gathered over all texts and checked once, after the
  // loop.
  static void SetUpTestSuite() {
    in_station::SetUpTestSuite();
    register_module(91, &module);
    std::vector<std::string> errors;
    for (const auto& [file, text] : texts) {
      screen_text s = read_screen_text(file + std::string(".screen"), text, {}, errors);
      lay_out(s, errors);
      record_buffer* r = rcalc(company_slot, dd::table);
      put_fixed_int(r, dd::fixed::type, dd::type::screen);
      put_fixed_int(r, dd::fixed::number, s.number);
      put_screen(r, s);
      // Overwrites what put_screen has just stored, so it must come after it. With this entry LOST
      // is found but refused for a module that isn't installed, which the test of failures expects
      // for number 16007.
      if (s.name == "LOST") occ_put_text(r, screen::text::modules, 0, "12");
      const mlDMA address = rcwrtd(company_slot, r);
      // The address exists only once the record is written; the test that opens by address needs
      // it later.
      if (s.name == "ONE") address_of_one = address;
    }
    ASSERT_EQ(errors, std::vector<std::string>{});
    load_global_functions();
  }
  void TearDown() override {
    // Cleared before the screens are closed, as the function may refer to locals of the test that
    // has just ended.
    at_start = nullptr;
    while (front_task()) close();
    // Reset after the loop, because closing a TWO there counts as well.
    ends = 0;
    // A message nobody expected fails the test here. Tests that put up questions therefore end by
    // calling shown_texts themselves.
    EXPECT_EQ(shown_texts(), "");
  }

  // Opens from the test's own task, so the new screen is the newest child of that task. Returns
  // once it is in front; a screen that is refused or stays hidden must be opened with screen()
  // directly.
  static PWS* open(const char* name) {
    screen(opened::by_name, 1, 0, name);
    PWS* const task = current_pws()->child_pws;
    await([=] { return front_task() == task; });
    return front(name);
  }
  // Waits until the window is gone, which is not yet the end of the task: whoever needs the end
  // function to have run must also await flag::ended.
  static void close() {
    PWS* const task = front();
    press("F9");
    await([=] { return !task->task_window; });
  }
  // In the screen in front. The flag tells that it has returned.
  static const std::atomic<bool>& begin(std::function<void()> what) {
    // One flag serves all calls. A reference kept from an earlier begin shows the state of the
    // latest one.
    static std::atomic<bool> done;
    front();
    done = false;
    // Both the flag and deed are set before F5 is pressed, since the screen may run the function
    // at once.
    deed = [what] {
      what();
      done = true;
    };
    press("F5");
    return done;
  }
  // For functions that return by themselves. One that puts up a question would keep this waiting,
  // as nobody answers it; use begin for that and answer afterwards.
  static void run(std::function<void()> what) {
    const std::atomic<bool>& done = begin(what);
    await([&] { return done.load(); });
  }
  // The text is read before Return is pressed, because the answer lets the task go on, perhaps to
  // its next message.
  static std::string read_message() {
    PWS* const task = front();
    await([=] { return task->has(flag::question_waits); });
    const std::string text = shown_texts();
    press("Return");
    return text;
  }
  // The label must be looked up inside the scope: the same label can stand for another field in
  // another screen.
  static std::string text(PWS* task, const char* label) {
    const pws_scope as(task);
    return text_in(0, pmtlbl(label));
  }
};

TEST_F(openings, by_name_number_or_address) {
  open("ONE");
  for (const auto& [mode, number] : {std::pair<int, mlDMA>{opened::by_name, 0},
                                     {opened::by_number, 16001},
                                     {opened::by_address, address_of_one}}) {
    PWS* const opener = front();
    // The name is passed in lower case with blanks around it, and must still find ONE when the
    // mode goes by name.
    run([=] { screen(mode, 1, static_cast<std::uint32_t>(number), " one "); });
    // Opener and opened are both called ONE, so the name cannot tell them apart and the tasks are
    // compared.
    await([=] { return front_task() != opener; });
    EXPECT_TRUE(front("ONE")) << mode;
    close();
  }
}

TEST_F(openings, that_fail_are_told_and_leave_nothing_behind) {
  PWS* const task = open("ONE");
  const struct {
    int mode;
    std::uint32_t number;
    const char* told;
  } cases[] = {{opened::by_name, 0, "?Can't find screen None"},
               {opened::by_number, 15999, "?Can't find screen 15999 in db 24"},
               {opened::by_number, 16007, "the module fstmt1 isn't installed"},
               {opened::by_address, 0, "?Can't read screen None"}};
  for (const auto& c : cases) {
    // Each case is tried twice: first with a message, which must be read before screen() can
    // return, then under quiet_open, where run itself proves that no question holds the task up.
    // The handover of 4711 must be gone after both.
    begin([=] {
      task->handover = 4711;
      screen(c.mode, 1, c.number, "None");
    });
    EXPECT_NE(read_message().find(c.told), std::string::npos) << c.told;
    run([=] {
      const flag_scope quiet(task, flag::quiet_open);
      screen(c.mode, 1, c.number, "None");
    });
    EXPECT_EQ(task->handover, 0u);
  }
}

TEST_F(openings, tell_which_modules_are_not_the_firms_own) {
  open("ONE");
  begin([] { screen(opened::by_name, 1, 0, "OWN"); });
  const std::string told = read_message();
  EXPECT_EQ(told.find("trial"), std::string::npos);
  // find gives npos, the largest value, for a missing text. If sample.DLL is missing the first
  // comparison fails, and if gone.DLL is missing the second does, so this checks presence as well
  // as order.
  EXPECT_TRUE(told.find("sample.DLL") < told.find("gone.DLL") && told.find("gone.DLL") < told.size()) << told;
  front("OWN");
}

TEST_F(openings, start_another_program_without_a_shell) {
  // A shell would replace $HOME even within the double quotes, and the file would appear under
  // another name. The quotes are still needed to keep the blanks in one argument.
  const std::string made = home->file("made; by $HOME");
  screen(opened::program, 0, 0, ("touch \"" + made + '"').c_str());
  await([&] { return std::filesystem::exists(made); });
}

TEST_F(openings, a_screen_names_the_one_that_follows_it) {
  // The name and the flag must be in place before popscreen, which acts on them.
  const auto leave_for_two = [] {
    std::strcpy(current_pws()->request_text, "two");
    current_pws()->raise(flag::reopen);
    popscreen();
  };
  open("ONE");
  run(leave_for_two);
  front("TWO");
  close();

  PWS* const opener = open("ONE");
  begin([] { screen(opened::by_name, 1, 0, "ASK"); });
  front("ASK");
  begin(leave_for_two);
  // The follower of the popup takes over its opener; it does not become a child of the popup that
  // has gone.
  EXPECT_EQ(front("TWO")->parent_pws, opener);
}

TEST_F(openings, flags_of_the_opener_hold_for_the_next_one) {
  PWS* const opener = open("ONE");
  begin([=] {
    // TWO must run in the company database although its opener stands in the library one, and the
    // opener must show that it waits.
    for (const task_flag f : {flag::wait_for_next, flag::to_main_database, flag::opener_waits})
      opener->raise(f);
    opener->task_database = library_slot;
    screen(opened::by_name, 1, 0, "TWO");
  });
  EXPECT_EQ(front("TWO")->task_database, company_slot);
  EXPECT_TRUE(opener->waiting_for_child);
  EXPECT_EQ(opener->shown_mouse, static_cast<int>(mouse_shape::wait));
  run([] { EXPECT_EQ(pmtlbl_ext(-1, "na"), 3); });
  close();
  // Closing the child is not enough: while opener_waits is raised the opener must not ask for
  // keys. 50 ms without doing so counts as proof, and lowering the flag then frees it.
  EXPECT_FALSE(opener->await(flag::waiting_for_keys, true, 50));
  opener->lower(flag::opener_waits);
  EXPECT_EQ(front()->task_database, company_slot);
  EXPECT_EQ(opener->shown_mouse, static_cast<int>(mouse_shape::arrow));
}

TEST_F(openings, a_screen_takes_the_place_of_another) {
  PWS* const task = open("ONE");
  enter("old");
  // TWO runs in the task of ONE, so the pointer stays the same while the caption, the special
  // right and the typed "old" must all have been replaced.
  begin([=] {
    task->raise(flag::special_right);
    task->raise(flag::run_in_place);
    screen(opened::by_name, 1, 0, "TWO");
  });
  EXPECT_EQ(front("TWO"), task);
  EXPECT_STREQ(task->caption, "TWO");
  EXPECT_FALSE(task->has(flag::special_right));
  EXPECT_EQ(text(task, "NA"), "");
  close();
  // The end function of TWO is counted by the time the task has ended, not when its window
  // disappears. ONE has none, so the count is 1.
  await([=] { return task->has(flag::ended); });
  EXPECT_EQ(ends, 1);
}

TEST_F(openings, a_hidden_screen_is_at_rest_when_its_driver_begins) {
  // The delay makes a premature return visible: a driver that got control before the start was
  // over would find CO without "12".
  at_start = [] {
    thread_sleep(50);
    occ_put_text(0, pmtlbl("CO"), 1, "12");
  };
  PWS* const task = open("ONE");
  // Used by a driven screen, by an ordinary one and by a thread without a window. The hidden
  // screen has no window that could take F9, so it is closed by its flag, and its end is awaited
  // before the next use.
  const auto drive = [] {
    screen(opened::by_name | opened::functions_only, 1, 0, "TWO");
    PWS* const hidden = current_pws()->child_pws;
    ASSERT_TRUE(hidden);
    EXPECT_EQ(text(hidden, "CO"), "12");
    EXPECT_FALSE(hidden->task_window);
    hidden->raise(flag::closed);
    EXPECT_TRUE(hidden->await(flag::ended, true, 10000));
  };
  run([=] {
    task->raise(flag::driven);
    drive();
  });
  EXPECT_FALSE(task->has(flag::driven));
  run(drive);

  std::thread([=] {  // one that has only loaded a screen keeps it
    current_pws()->raise(flag::load_only);
    screen(opened::by_name, 1, 0, "ONE");
    current_pws()->lower(flag::load_only);
    drive();
    EXPECT_STREQ(current_pws()->screen_name, "ONE");
  })
      .join();
}

TEST_F(openings, a_caller_without_a_window_loads_one_screen_after_the_other) {
  // Without load_only each screen is loaded into the caller's own task: the second name replaces
  // the first and no child appears.
  std::thread([] {
    for (const char* name : {"ONE", "TWO"}) {
      screen(opened::by_name | opened::functions_only, 1, 0, name);
      EXPECT_STREQ(current_pws()->screen_name, name);
      EXPECT_FALSE(current_pws()->child_pws);
    }
  }).join();
}

TEST_F(openings, what_a_program_types_waits_for_the_start) {
  // Both the start function and the typed keys write to NA. If the keys were taken first, the
  // field would end up as "start".
  at_start = [] {
    thread_sleep(50);
    occ_put_text(0, pmtlbl("NA"), 1, "start");
  };
  open("ONE");
  run([] {
    screen(opened::by_name, 1, 0, "TWO");
    put_auto_data(current_pws()->child_pws, "typed\r");
  });
  EXPECT_EQ(text(front("TWO"), "NA"), "typed");
}

TEST_F(openings, a_message_stays_while_the_user_types_on_without_a_look_at_it) {
  PWS* const task = open("ONE");
  const std::atomic<bool>& read = begin([] { show_alert(alert::plain, "Over the limit"); });
  await([=] { return task->has(flag::question_waits); });
  // Return would normally dismiss the message, but here it follows digits and letters and belongs
  // to the typing. Esc is no typing and counts.
  for (const char* key : {"2", "4", "Return", "O", "Return"}) press(key);
  EXPECT_FALSE(read);
  press("Esc");
  await([&] { return read.load(); });

  const std::atomic<bool>& answered = begin([] { EXPECT_TRUE(ask_yes_no(0, "Abandon your changes")); });
  await([=] { return task->has(flag::question_waits); });
  // The y in "pay" is part of a word and must not say yes. After the pause the same letter stands
  // alone and does.
  for (const char* key : {"p", "a", "y", "Return"}) press(key);
  EXPECT_FALSE(answered);
  thread_sleep(800);
  press("y");
  await([&] { return answered.load(); });
  shown_texts();
}

TEST_F(openings, what_is_typed_before_a_question_appears_does_not_throw_work_away) {
  PWS* const task = open("ONE");
  const std::atomic<bool>& answered = begin([=] {
    // Sent before the question exists, so it cannot be an answer to it. Waiting for keys as well
    // as for the question makes sure that this y has been dealt with before the check.
    send_key(task->task_window, "y", true);
    EXPECT_TRUE(ask_yes_no(message::loses_work, "Abandon your changes"));
  });
  await([=] { return task->has(flag::question_waits) && waits_for_keys(task); });
  EXPECT_FALSE(answered);
  press("y");  // he has heard the bell
  await([&] { return answered.load(); });
  shown_texts();
}

TEST_F(openings, a_letter_that_is_no_word_answers_by_habit) {
  PWS* const task = open("ONE");
  // Typed keys, the time between them, whether the first one answers, and what stays in the queue
  // for the screen. "n12" at 40 ms answers no and leaves "12"; "n12" at 2 ms comes too fast and
  // answers nothing. "north" is a word and is swallowed, while "yrakers" answers under
  // message::expected and leaves "rakers".
  const struct {
    const char* typed;
    std::uint32_t apart_ms;
    bool answers;
    const char* left;
    std::uint32_t flags = 0;
  } cases[] = {{"n", 0, true, ""},         {"yrakers\r", 40, true, "rakers\r", message::expected},
               {"n12", 40, true, "12"},    {"n\r", 40, true, "\r"},
               {"north\r", 40, false, ""}, {"n12\r", 2, false, ""}};
  for (const auto& c : cases) {
    std::string left;
    const std::atomic<bool>& answered = begin([&] {
      // The times are only written into the keys, at 0, 40, 80 ms and so on from now, so no case
      // has to wait for them.
      std::uint32_t at = clock_ms();
      for (const char* key = c.typed; *key; ++key, at += c.apart_ms)
        put_key(task, {.code = static_cast<std::uint16_t>(*key), .typed_at = at});
      EXPECT_EQ(ask_yes_no(c.flags, "Calculate a discount for this item"), *c.typed == 'y');
      // Emptied within the same function, before the screen can take the rest as input.
      for (queued_key k; take_key(task, &k);) left += static_cast<char>(k.code);
    });
    if (!c.answers) {
      await([=] { return task->has(flag::question_waits) && waits_for_keys(task); });
      EXPECT_FALSE(answered) << c.typed;
      press("Esc");
    }
    await([&] { return answered.load(); });
    EXPECT_EQ(left, c.left) << c.typed;
  }
  shown_texts();
}

TEST_F(openings, a_document_that_comes_while_the_last_one_is_filed_is_not_filed_by_the_same_key) {
  PWS* const task = open("ONE");
  int filed = 0;
  // Set directly, as F10 also calls trial.act. Each filing sends another F10 while it is still
  // running; that key must be dropped, so the count rises by one for each F10 pressed from
  // outside.
  deed = [&] {
    ++filed;
    send_key(task->task_window, "F10", true);
  };
  send_key(task->task_window, "F10", true);
  front();
  EXPECT_EQ(filed, 1);
  press("F10");
  front();
  EXPECT_EQ(filed, 2);
}

TEST_F(openings, the_screen_behind_a_popup_keeps_the_keyboard) {
  PWS* const opener = open("ONE");
  begin([] {
    screen(opened::by_name, 1, 0, "ASK");
    screen(opened::by_name, 1, 0, "TWO");
  });
  front("ASK");
  // The button calls trial.act, and deed still holds the two openings: a click that counted would
  // show as another ASK.
  const prompt_descriptor& button = opener->entry(opener->maxprompt - 2)->patch;
  for (const std::uint16_t code : {key::mouse_down, key::mouse_up})  // neither counts, then or later
    send_mouse(opener->task_window, code, button.x + 5, button.y + 5);
  send_close(opener->task_window);
  close();
  front("TWO");
  close();
  EXPECT_EQ(front(), opener);
}

TEST_F(openings, the_user_goes_on_in_the_screen_opened_last) {
  PWS *const opener = open("ONE"), *opened[2];
  for (PWS*& task : opened) {
    // After the first round TWO is in front, so the opener must be activated again to have F5
    // reach it.
    send_window_command(opener, window_command::activate);
    run([] { screen(opened::by_name, 1, 0, "TWO"); });
    task = front("TWO");
  }
  EXPECT_TRUE(open("MAIN MENU")->at_main_menu && !opener->at_main_menu);
  // Closing the first TWO leads to the second, not to the opener of both, and closing that leads
  // to the opener. The main menu is passed over although it was opened last.
  for (const auto& [closed, next] : {std::pair(opened[0], opened[1]), std::pair(opened[1], opener)}) {
    send_window_command(closed, window_command::activate);
    closed->raise(flag::closed);
    await([&] { return !closed->task_window && front_task() == next; });
  }
}

TEST_F(openings, the_definition_reaches_the_fields_and_all_have_the_global_functions) {
  PWS* const task = open("TWO");
  // CO follows NA, and LA follows CO. Leaving NA must therefore land on code + 1, past CO.
  const int code = task->curprompt + 1;
  EXPECT_EQ(task->entry(code)->style_character, '_');
  EXPECT_STREQ(task->face_table[task->entry(code)->mask.font], "COURIER");
  enter("1,5");
  EXPECT_EQ(front()->curprompt, code + 1);
  EXPECT_EQ(text(task, "NA"), "1.5");
  press("F7");
  await([] { return everywhere == 1; });
}

TEST_F(openings, the_idle_functions_beside_the_menu_run_unseen_and_without_keys) {
  idle_passes = 0;
  begin_menu_task();
  await([] { return idle_passes >= 3; });
  EXPECT_FALSE(front_task());
  open("ONE");
  // One pass may already be under way when the number is read, so two more are awaited.
  const int before = idle_passes;
  await([=] { return idle_passes > before + 1; });
  // Held beyond end_menu_task, because the flag of the ended task is read afterwards.
  const in_use watcher(current_pws()->child_pws.load()->next_pws);
  EXPECT_TRUE(watcher.task->at_main_menu);
  end_menu_task();
  EXPECT_TRUE(watcher.task->has(flag::ended));
}

TEST_F(openings, find_the_settings_that_another_station_has_filed) {
  ASSERT_TRUE(create_administrator("ANNA", "secret") && sign_on("ANNA", "secret"));
  // Filed before the screen is opened, as opening is what must bring it into the global record.
  // The folder arrives with a closing slash.
  ASSERT_TRUE(put_setting(company_slot, "PHOTO FOLDER", "/photos"));
  open("ONE");
  EXPECT_STREQ(global.picture_folder, "/photos/");
}

// A clerk types faster than windows open and close.
TEST_F(openings, what_is_typed_ahead_is_for_the_screen_that_comes) {
  for (const char* name : {"TWO", "ASK"}) {
    PWS* const one = open("ONE");
    // Opening is delayed so that "ab" and Return reach the window of ONE first; they must end up
    // in the new screen and leave NA of ONE empty.
    deed = [=] {
      thread_sleep(50);  // the rest is typed meanwhile
      screen(opened::by_name, 1, 0, name);
    };
    send_key(one->task_window, "F5");
    send_text(one->task_window, "ab");
    send_key(one->task_window, "Return");
    PWS* other = nullptr;
    await([&] { return (other = front_task()) != one && waits_for_keys(other); });
    const char* const field = std::strcmp(name, "TWO") ? "NA" : "na";
    EXPECT_EQ(text(other, field), "ab") << name;
    EXPECT_EQ(text(one, "NA"), "") << name;

    if (other->has(flag::is_popup)) global.home_pws = one;  // the window system may leave the keyboard there
    // Sent in one go on the main thread, so that "cd" is addressed to the closing window and has
    // to be passed on to ONE.
    call_on_main([=] {
      send_key(other->task_window, "F9");
      send_text(other->task_window, "cd");
      send_key(other->task_window, "Return");
    });
    await([=] { return front_task() == one && waits_for_keys(one); });
    await([=] { return text(one, "NA") == "cd"; });
    close();
  }
}

TEST_F(openings, a_key_that_is_held_down_closes_one_screen) {
  PWS* const one = open("ONE");
  run([] { screen(opened::by_name, 1, 0, "TWO"); });
  PWS* const two = front("TWO");
  call_on_main([=] {
    bring_to_front(two->task_window);
    main_window_input({key::f9});
    // The first F9 closes TWO; the three repeats, and the one sent after ONE is in front, must
    // close nothing.
    for (int n = 0; n < 3; ++n) main_window_input({.code = key::f9, .repeated = true});
  });
  await([=] { return !two->task_window; });
  bring_to_front(one->task_window);
  main_window_input({.code = key::f9, .repeated = true});
  EXPECT_EQ(front(), one);
  enter("still open");
  await([=] { return text(one, "NA") == "still open"; });
}

TEST_F(openings, a_key_that_is_held_down_closes_one_message) {
  PWS* const one = open("ONE");
  const std::atomic<bool>& done = begin([] {
    for (const char* text : {"First", "Second"}) show_alert(alert::plain, text);
  });
  EXPECT_EQ(read_message(), "First");
  await([] { return shown_texts() == "Second"; });
  await([=] { return one->has(flag::question_waits); });
  // Neither the repeated Return nor the letter may dismiss the second message. The letter must not
  // be saved for the field either: NA ends as "b", not "ab".
  call_on_main([=] {
    bring_to_front(one->task_window);
    main_window_input({.code = key::enter, .repeated = true});
    main_window_input({'a'});  // nothing for a message
  });
  press("Esc");
  await([&] { return done.load(); });
  enter("b");
  await([=] { return !text(one, "NA").empty(); });
  EXPECT_EQ(text(one, "NA"), "b");
}

TEST_F(openings, each_F9_typed_ahead_closes_a_screen_and_what_follows_is_for_the_one_behind) {
  for (const bool ends_by_itself : {false, true}) {
    PWS* const last = open("ONE");
    for (int n = 0; n < 2; ++n) {
      PWS* const opener = front();
      run([] { screen(opened::by_name, 1, 0, "TWO"); });
      await([=] { return front_task() != opener; });
    }
    // Two screens lie over ONE, so two closings are needed before "ab" gets there: Esc and F9 in
    // the first round, popscreen and F9 in the second.
    begin([=] {
      window* const own = current_pws()->task_window;
      if (!ends_by_itself) send_key(own, "Esc");
      send_key(own, "F9");
      send_text(own, "ab");
      send_key(own, "Return");
      if (ends_by_itself) popscreen();
    });
    await([=] { return text(last, "NA") == "ab"; });
  }
}

// As the main thread waits for whoever signs on.
TEST_F(openings, the_way_back_to_the_menu_ends_also_where_the_menu_waits_for_the_screen) {
  std::atomic<PWS*> two{};
  at_start = [&] {
    two = current_pws();
    call_on_main([] {
      // The plus signs and int{} give the elements one common type, without which the list could
      // not be deduced.
      for (const std::uint16_t code : {+key::alt_home, int{'a'}, int{'b'}, +key::enter}) main_window_input({code});
    });
  };
  std::thread user([&] {
    // Gives up after some ten seconds; F9 follows in any case, since screen() below returns only
    // when TWO is closed.
    for (int n = 0; n < 5000 && !(two && text(two, "na") == "ab"); ++n) thread_sleep(2);
    EXPECT_EQ(text(two, "na"), "ab");
    put_key(two, {key::f9});
  });
  screen(opened::by_name | opened::waits, 1, 0, "TWO");
  user.join();
}

TEST_F(openings, a_screen_that_opens_late_takes_nobody_away) {
  PWS* const mine = open("ONE");
  PWS* const slow = open("ONE");
  begin([] {
    thread_sleep(100);
    screen(opened::by_name, 1, 0, "TWO");
  });
  // ONE is brought forward while the other task is still asleep. The late window must not come
  // between "a" and "b".
  bring_to_front(mine->task_window);
  send_text(mine->task_window, "a");
  await([=] { return slow->child_pws && slow->child_pws.load()->task_window; });
  EXPECT_EQ(front(), mine);
  enter("b");
  await([=] { return text(mine, "NA") == "ab"; });

  begin([] {
    thread_sleep(100);
    screen(opened::by_name, 1, 0, "TWO");
  });
  // The same with the user at the main window: no screen may be in front once TWO has its window.
  call_on_main([] {
    activate_main_window();
    main_window_input({'i'});
  });
  await([=] { return mine->child_pws && mine->child_pws.load()->task_window; });
  EXPECT_FALSE(front_task());
}

TEST_F(openings, a_screen_that_closes_by_itself_takes_nobody_away) {
  PWS* const mine = open("ONE");
  open("TWO");
  PWS* const last = open("ONE");
  bring_to_front(mine->task_window);
  await([=] { return front_task() == mine; });
  // Put into the task itself, since a key pressed in the usual way would go to the screen in
  // front.
  put_auto_spec_key(last, key::f9);
  await([=] { return !last->task_window; });
  EXPECT_EQ(front(), mine);
}

// The menu's loop is the main thread's: its user is a thread.
TEST_F(openings, the_menu_has_the_companys_entries_opens_each_once_and_passes_on_what_is_typed_ahead) {
  // Polls for at least twenty seconds, then checks the state once more so that a timeout is
  // reported as a failure.
  const auto wait = [](const std::function<bool()>& state) {
    for (int n = 0; n < 10000 && !state(); ++n) thread_sleep(2);
    EXPECT_TRUE(state());
  };
  const auto in_front = [&](const char* name) {
    PWS* task = nullptr;
    wait([&] {
      return (task = front_task()) && waits_for_keys(task) && !strcasecmp(task->screen_name, name);
    });
    return task;
  };
  PWS* const main = current_pws();
  std::thread user([&] {
    wait([=] { return main->at_main_menu.load(); });
    // The four events go in as one call on the main thread, so no screen can open between the
    // clicks.
    call_on_main([] {  // a double click, before the screen can have a window
      for (const std::uint16_t code : {key::mouse_down, key::mouse_up, key::mouse_down, key::mouse_up})
        send_mouse(global.main_window, code, 60, 100);
    });
    PWS* const one = in_front("ONE");
    EXPECT_FALSE(one->next_pws.load()->task_window);
    call_on_main(activate_main_window);
    send_text(global.main_window, "pet");  // no entry, though "Open period" begins so
    send_key(global.main_window, "Return");
    send_text(global.main_window, "work pri");  // Workstation, Printers
    send_key(global.main_window, "Return");
    EXPECT_EQ(in_front("PRINTERS")->parent_pws, one);
    call_on_main([] {  // for what the "Task:" prompt opens too
      activate_main_window();
      main_window_input({key::shift_f1, shift_state::shift});
      for (const char c : std::string("two\r"))
        main_window_input({static_cast<std::uint16_t>(c == '\r' ? +key::enter : c)});
    });
    PWS* const two = in_front("TWO");
    send_key(two->task_window, "F9");
    wait([=] { return !two->task_window; });
    call_on_main([] {  // all of it before the screen can have a window
      activate_main_window();
      // "ze" and Return choose Zebras, which opens ONE; "ab" and Return are already for that
      // screen.
      for (const char c : std::string("ze\rab\r"))
        main_window_input({static_cast<std::uint16_t>(c == '\r' ? +key::enter : c)});
    });
    wait([=] { return front_task() && front_task()->parent_pws == main && front_task() != one; });
    EXPECT_EQ(text(in_front("ONE"), "NA"), "ab");
    call_on_main([] {  // two screens at a go
      activate_main_window();
      // The tab stands for the way back to the menu. The first ONE must get "cd" and the second
      // "ef", and the older one is then found behind the newer in the chain.
      for (const char c : std::string("ze\rcd\r\tze\ref\r"))
        main_window_input({static_cast<std::uint16_t>(c == '\t'   ? +key::alt_home
                                                      : c == '\r' ? +key::enter
                                                                  : c)});
    });
    wait([=] { return front_task() && text(in_front("ONE"), "NA") == "ef"; });
    EXPECT_EQ(text(main->child_pws.load()->next_pws, "NA"), "cd");
    // The flag is set before the empty call is posted; the call gives the menu's loop something to
    // wake up for, and it then finds the flag.
    global.global_flags |= state_bit::menu_ends;
    post_to_main([] {});
  });
  // Another test of the suite may already have created her.
  if (!has_users()) create_administrator("ANNA", "secret");
  sign_on("ANNA", "secret");
  // Returns only when the menu ends, so the user's thread has to be running before this.
  screen(opened::by_name, 1, 0, "ACCOUNTINGMENU");
  user.join();
}

}

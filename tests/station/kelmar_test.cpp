// The main program without a display: windows, keys and messages of the tasks, and whole sessions.
#include <gtest/gtest.h>
#include <unistd.h>
#include <filesystem>
#include <thread>
#include "alerts/alerts.h"
#include "exports.h"
#include "global_record.h"
#include "keyin/key_queue.h"
#include "platform/main_thread.h"
#include "record/record.h"
#include "screen/screen.h"
#include "screen/workspace.h"
#include "station/main_window.h"
#include "station/station.h"
#include "station/tables.h"
#include "tests/fixtures/built.h"

namespace {

// One record serves the whole process, so a setting changed by a test outlives it unless the test
// puts it back.
global_record& global = *get_global_record();

// The test's own thread plays the main thread: it serves window events, while on_task runs the
// work in a second thread as a task. The main window is opened and closed again around each test.
struct station : testing::Test {
  // Null until the second thread has made the task, so whatever runs in meanwhile has to check it
  // first.
  PWS* task = nullptr;

  void SetUp() override {
    ASSERT_TRUE(start_main_thread(true));
    load_looks();
    global.base_width = 1024;
    global.base_height = 700;
    ASSERT_TRUE(open_main_window([] {}));
  }
  void TearDown() override {
    close_main_window();
    stop_main_thread();
  }

  // What a task does, while the main thread serves it.
  void on_task(
      const std::function<void()>& work, const std::function<void()>& meanwhile = [] {}) {
    // An ASSERT that fails inside work only returns from work, so done is still set and the loop
    // below still ends.
    std::atomic<bool> done{false};
    std::thread thread([&] {
      task = CreatePWS(nullptr);
      const in_use keep(task);
      work();
      done = true;
    });
    // Window commands that the task posts are carried out from here. Joining right away would
    // leave the task waiting for a window that nobody makes.
    while (!done) {
      serve_events(20);
      meanwhile();
    }
    thread.join();
  }
  // Lowering the flag first keeps the wait from being satisfied by a window that was made earlier.
  void open_task_window() {
    task->lower(flag::window_made);
    post_window_command(task, window_command::make);
    wait_until(&task->paint_flags, [&] { return task->has(flag::window_made); });
  }
  // With no window left the condition holds at once, so closing twice does no harm.
  void close_task_window() {
    post_window_command(task, window_command::close);
    wait_until(&task->task_window, [&] { return !task->task_window; });
  }
};

TEST_F(station, a_task_gets_its_window_with_its_keys_and_loses_it) {
  on_task([&] {
    set_task_caption(task, "Invoice 7");
    task->design_width = 512;
    task->design_height = 350;
    open_task_window();
    ASSERT_TRUE(is_open(task->task_window));
    EXPECT_EQ(task->scale_x, 100);
    EXPECT_TRUE(task->output_dc);

    send_text(task->task_window, "ab");
    send_key(task->task_window, "F9");
    send_mouse(task->task_window, key::mouse_down, 30, 40);
    queued_key k;
    // The keys come out in the order they were sent, mixed as they are of characters, a function
    // key and the mouse. Taking the mouse key also sets the task's mouse position, which is
    // checked next.
    for (const int code : {int{'a'}, int{'b'}, int{key::f9}, int{key::mouse_down}}) {
      ASSERT_TRUE(take_key(task, &k));
      EXPECT_EQ(k.code, code);
    }
    EXPECT_EQ(task->mousex, 30);
    EXPECT_EQ(task->mousey, 40);
    EXPECT_EQ(task->pressed_keys, pressed_key::f9) << "the task worked when it was pressed";

    close_task_window();
    close_task_window();  // of a window that's gone already
  });
}

TEST_F(station, the_zoom_follows_the_window) {
  on_task([&] {
    task->design_width = 400;
    task->design_height = 300;
    open_task_window();
    resize_window(task->task_window, 800, 450);
    // The zoom is worked out against the design size: 800 of 400 gives 200 across, 450 of 300
    // gives 150 down. Both may be read once the resize is pending.
    wait_until(
        &task->key_event, [&] { return task->resize_pending.load(); }, 5000);
    EXPECT_EQ(task->scale_x, 200);
    EXPECT_EQ(task->scale_y, 150);
    close_task_window();
  });
}

TEST_F(station, a_screen_opens_wider_for_larger_captions) {
  on_task([&] {
    // Only the width grows with the captions, to 125, and the height stays at 100. The usual size
    // is kept to be put back at the end.
    const std::uint16_t usual = std::exchange(get_global_record()->default_font_size, 20);
    task->design_width = 400;
    task->design_height = 300;
    open_task_window();
    EXPECT_EQ(task->scale_x, 125);
    EXPECT_EQ(task->scale_y, 100);
    close_task_window();
    get_global_record()->default_font_size = usual;
  });
}

// The answers are sent before the questions, because a question holds up this thread until it is
// answered. Return takes the marked button, which is Yes (1) for a plain question and No (0) for
// one of caution.
TEST_F(station, what_is_typed_ahead_answers_a_question) {
  on_task([&] {
    open_task_window();
    window* w = task->task_window;
    send_text(w, "n");
    EXPECT_EQ(ask_yes_no(message::plain, "Print it"), 0);
    send_key(w, "Return");
    EXPECT_EQ(ask_yes_no(message::plain, "Print it"), 1);
    send_key(w, "Return");
    EXPECT_EQ(ask_yes_no(message::caution, "Delete it"), 0);
    send_key(w, "Esc");
    EXPECT_EQ(show_alert(alert::error, "Disk full"), 0);

    char answer[20] = "old";
    // The letter isn't among the permitted characters and drops out, so 12a.5 becomes 12.5 and
    // takes the place of the old text.
    send_text(w, "12a.5");
    send_key(w, "Return");
    EXPECT_TRUE(ask_text(message::proposal_selected, "Amount:", 0, 0, answer, "0123456789.", 19));
    EXPECT_STREQ(answer, "12.5");
    // One letter of the choice is enough without Return, and it comes back as a capital.
    send_text(w, "p");
    EXPECT_TRUE(ask_text(message::plain, "{F}ile or {P}rint *", 0, 0, answer, "FP", 19));
    EXPECT_STREQ(answer, "P");
    close_task_window();
  });
}

TEST_F(station, a_button_is_chosen_with_the_mouse) {
  // Neither yes nor no, so a question that was never answered shows up in the last check.
  int answer = -1;
  bool clicked = false;
  const auto click_no = [&] {  // the marked button is the only thing in its colour
    // Before the task waits for keys there may be no question to see, and a second click would go
    // to whatever comes afterwards.
    if (clicked || !task || !task->has(flag::waiting_for_keys)) return;
    picture* p = take_window_picture(task->task_window);
    const box all = extent_of(p);
    // Searching backwards finds the lowest, rightmost pixel of the button first; four pixels up
    // and left of it lies inside. In a picture 1000 wide, n = 302500 means x = 500 and y = 302.
    for (int n = all.width * all.depth - 1; n >= 0 && !clicked; --n)
      if ((pixels_of(p)[n] & 0xFFFFFF) == 0x2463B0 && n % all.width > 20) {
        send_mouse(task->task_window, key::mouse_down, n % all.width - 4, n / all.width - 4);
        send_mouse(task->task_window, key::mouse_up, n % all.width - 4, n / all.width - 4);
        clicked = true;
      }
    destroy_picture(p);
  };
  on_task(
      [&] {
        open_task_window();
        answer = ask_yes_no(message::caution, "Delete it");
        close_task_window();
      },
      click_no);
  EXPECT_TRUE(clicked);
  EXPECT_EQ(answer, 0);
}

TEST(key_queue, loses_no_key_and_holds_one_move_of_the_mouse) {
  const auto task = std::make_unique<PWS>();
  // Three times what the queue itself holds, so most of the keys have to be kept elsewhere and
  // still come out in order.
  constexpr int many = 3 * key_room;  // a station that waits for another while a scanner reads
  const auto nth = [](int n) { return static_cast<std::uint16_t>('A' + n % 26); };
  put_key(task.get(), {.code = key::mouse_move, .x = 1});
  // The second move replaces the first, and one take yields x = 9.
  put_key(task.get(), {.code = key::mouse_move, .x = 9});
  for (int n = 0; n < many; ++n) put_key(task.get(), {nth(n)});

  queued_key k;
  ASSERT_TRUE(take_key(task.get(), &k));
  EXPECT_EQ(task->mousex, 9);
  // This clears the front key, an A, behind the back of take_key, which must then go on with the
  // B. That is why the loop starts at 1.
  task->key_queue[0] = 0;  // somebody has taken it
  for (int n = 1; n < many; ++n) ASSERT_TRUE(take_key(task.get(), &k) && k.code == nth(n)) << n;
  EXPECT_FALSE(take_key(task.get(), &k));

  for (int n = 0; n < many; ++n) put_key(task.get(), {nth(n)});
  for (const std::uint16_t last : {+key::esc, +key::f2}) put_key(task.get(), {last});
  // Esc goes too, together with the letters before it, and F2 behind it stays.
  drop_keys_up_to(task.get(), key::esc);  // as whoever stops a program with it
  EXPECT_TRUE(take_key(task.get(), &k) && k.code == key::f2);

  for (int n = 0; n < many; ++n) put_key(task.get(), {nth(n)});
  // Keys beyond the queue's own room have to go as well, or the next take would find one.
  drop_keys(task.get());
  EXPECT_FALSE(take_key(task.get(), &k));
}

TEST(registry, has_every_function_that_a_screen_is_bound_to) {
  const int library = kelopen(system_library().c_str());
  ASSERT_TRUE(library);
  // This proves that the later zero is earned by loading. It holds only in a process where no
  // earlier test has loaded the modules.
  EXPECT_GT(missing_functions(library), 0) << "nothing is loaded yet";
  load_modules(modules_folder().c_str());
  EXPECT_EQ(missing_functions(library), 0);
  kelclose(library);
}

// Each script is a session of the program itself on a new company.
TEST(sessions, go_as_their_scripts_say) {
  // The process number keeps test runs at the same time out of each other's folders.
  const std::filesystem::path room =
      std::filesystem::temp_directory_path() / ("sessions" + std::to_string(getpid()));
  int played = 0;
  for (const auto& script : std::filesystem::directory_iterator(source_folder() / "tests/scripts")) {
    if (script.path().extension() != ".script") continue;
    ++played;
    // A fresh folder for each script, so that no session finds the company or settings of the one
    // before.
    std::filesystem::remove_all(room);
    std::filesystem::create_directories(room);
    // Home and settings point into the folder, so the user's own stay untouched, and a session
    // that hangs is ended after 120 seconds with a failure.
    const std::string start = "cd '" + room.string() +
                              "' && HOME=\"$PWD\" XDG_CONFIG_HOME=\"$PWD\" timeout 120 '" + built("kelmar") +
                              "' ";
    // The log is printed only on failure. The exit 1 is needed because cat succeeds and would hide
    // that failure. Without a company the script can't run, so the test stops here.
    ASSERT_EQ(std::system((start + "--new-company . >log 2>&1 || (cat log; exit 1)").c_str()), 0);
    EXPECT_EQ(std::system((start + "--script '" + script.path().string() + "' \"$PWD/company.dat\"").c_str()),
              0);
  }
  std::filesystem::remove_all(room);
  // A folder without scripts would otherwise pass unnoticed.
  EXPECT_GT(played, 0);
}

}

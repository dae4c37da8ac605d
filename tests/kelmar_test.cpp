// The main program without a display: windows and keys of the tasks.
#include <gtest/gtest.h>
#include <thread>
#include "global_record.h"
#include "keyin/key_queue.h"
#include "platform/main_thread.h"
#include "screen/screen.h"
#include "screen/workspace.h"
#include "station/main_window.h"
#include "station/station.h"

namespace {

global_record& global = *get_global_record();

struct station : testing::Test {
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
  void on_task(const std::function<void()>& work) {
    // The test's own thread plays the main thread and serves events until done is set, because
    // work waits for windows that are made here. A failed ASSERT inside work only returns from
    // work, so done is set all the same and the loop ends.
    std::atomic<bool> done{false};
    std::thread thread([&] {
      task = CreatePWS(nullptr);
      const in_use keep(task);
      work();
      done = true;
    });
    while (!done) serve_events(20);
    thread.join();
  }
  void open_task_window() {
    // Lowered before the command is posted. The other way round, the window could be made in
    // between, its flag would be wiped out, and the wait would go on for a window that stands
    // already.
    task->lower(flag::window_made);
    post_window_command(task, window_command::make);
    wait_until(&task->paint_flags, [&] { return task->has(flag::window_made); });
  }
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
    // What was sent comes out in the same order, text, function key and click alike. The click's
    // place isn't checked in k but in the task, where take_key leaves it.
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
    // The width would allow 800 / 400 = 200 percent, the height only 450 / 300 = 150. The smaller
    // one goes for both directions, so the window's contents keep their proportions.
    resize_window(task->task_window, 800, 450);
    wait_until(
        &task->key_event, [&] { return task->resize_pending.load(); }, 5000);
    EXPECT_EQ(task->scale_x, 150);
    EXPECT_EQ(task->scale_y, 150);
    close_task_window();
  });
}

TEST_F(station, the_request_of_a_task_that_is_gone_is_served) {
  PWS* gone = nullptr;
  on_task([&] { gone = task; });
  // The task's thread has ended by now, so nobody else would take this request back. forget_pws
  // has to clear both the pending mark and the pointer.
  global.caret_request_pws = gone;
  global.caret_request_pending = 1;
  forget_pws(gone, 0);
  EXPECT_FALSE(global.caret_request_pending);
  EXPECT_FALSE(global.caret_request_pws);
}

TEST(key_queue, holds_keys_in_their_order_and_one_move_of_the_mouse) {
  const auto task = std::make_unique<PWS>();
  // The move and key_room - 1 letters fill the queue, so the question mark is refused. A second
  // move still goes in, because it takes the place of the one that waits, and comes out last with
  // x = 9.
  put_key(task.get(), {.code = key::mouse_move, .x = 1});
  for (std::uint16_t c = 'A'; c < 'A' + key_room - 1; ++c) EXPECT_TRUE(put_key(task.get(), {c}));
  EXPECT_FALSE(put_key(task.get(), {'?'}));
  EXPECT_TRUE(put_key(task.get(), {.code = key::mouse_move, .x = 9}));

  queued_key k;
  // The first move has made way, so place 0 held the A. take_key must step over the emptied place
  // and begin with B.
  task->key_queue[0] = 0;  // somebody has taken it
  for (int c = 'B'; c < 'A' + key_room - 1; ++c) EXPECT_TRUE(take_key(task.get(), &k) && k.code == c) << c;
  EXPECT_TRUE(take_key(task.get(), &k));
  EXPECT_EQ(task->mousex, 9);
  EXPECT_FALSE(take_key(task.get(), &k));
}

}

#include "platform/long_waits.h"

#include "platform/main_thread.h"
#include "platform/threads.h"
#include "platform/windows.h"

namespace {
std::atomic<int> news{0};  // odd: a drive stands still

// What a server does that is away for a while.
int wait_for_server(event& is_back) {
  return ask_drive([&] { return int{wait_event(is_back)}; });
}
}

TEST(drives, that_stand_still_are_told_of_until_they_answer) {
  watch_drives([](bool stands_still) {
    EXPECT_EQ(stands_still, news % 2 == 0);
    ++news;
    wake(&news);
  });
  for (int n = 0; n < 100; ++n) ask_drive([] { return 0; });
  event is_back;
  std::thread task([&] { wait_for_server(is_back); });
  constexpr int long_ms = 20'000;
  EXPECT_TRUE(wait_until(
      &news, [] { return news == 1; }, long_ms));
  signal_event(is_back);
  task.join();
  EXPECT_TRUE(wait_until(
      &news, [] { return news == 2; }, long_ms));
}

// It may be in the middle of anything: what others ask of it has to wait, but for their windows.
TEST(main_thread, paints_and_does_nothing_else_while_it_waits_for_a_drive) {
  constexpr bool headless = true;
  ASSERT_TRUE(start_main_thread(headless));
  event is_back;
  std::atomic<int> keys{0}, other_work{0};
  static window* closed;
  on_close_while_waiting([](window* w) {
    closed = w;
    return true;
  });
  std::thread task([&] {
    window* const w = open_window({.width = 40, .depth = 20}, {.input = [&](auto...) { ++keys; }});
    EXPECT_TRUE(is_open(w));
    post_to_main([&] { ++other_work; });
    post_to_main([w] { send_text(w, "A"); });
    layer* const message = add_layer(w, {0, 0, 10, 10});
    EXPECT_EQ(desktop_place(w).width, 1920);
    remove_layer(message);
    send_close(w);
    EXPECT_EQ(closed, w);
    EXPECT_EQ(keys + other_work, 0);
    signal_event(is_back);
  });
  errno = 0;
  EXPECT_EQ(wait_for_server(is_back), 1);
  EXPECT_EQ(keys + other_work, 0);
  while (keys + other_work < 2) serve_events(100);
  task.join();
  stop_main_thread();
}

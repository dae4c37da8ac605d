// For tests that use screens through their windows: a station without a display, on a new company or the sample.
#pragma once
#include "platform/main_thread.h"
#include "reports.h"
#include "station/start.h"
#include "station/station.h"

// The station starts once for a suite and its tests share it, so each test begins with what the
// one before left on the screens and in the company. The text given to begin_on goes into a shell
// command right before the folder, so an option needs its trailing space.
struct in_station : testing::Test {
  static inline std::unique_ptr<own_folder> home;

  static void SetUpTestSuite() { begin_on("--new-company "); }
  static void begin_on(const char* company) {
    home = std::make_unique<own_folder>();
    setenv("CUPS_SERVER", home->file("nobody").c_str(), 1);
    setenv("XDG_CONFIG_HOME", home->path.c_str(), 1);
    std::ofstream(configuration_folder() + "station.ini")
        << "SYSTEM LIBRARY=" << built("QUORVALD.LIB") << '\n';
    ASSERT_EQ(std::system((built("kelmar") + " " + company + home->file("c") + " >/dev/null").c_str()),
              0);
    ASSERT_TRUE(start_station({.company = home->file("c/company.dat"), .headless = true}));
  }
  static void TearDownTestSuite() {
    end_station();
    home.reset();
  }

  static void await(const std::function<bool()>& state) {
    // Events are served between looks, or the awaited state could never come about. The unsigned
    // difference stays right when the clock wraps round.
    for (const std::uint32_t start = clock_ms(); !state(); serve_events(2))
      if (clock_ms() - start > 20000)
        std::printf("in vain; shown: %s\n", shown_texts().c_str()), std::abort();
  }
  static PWS* front(const char* name = nullptr) {
    PWS* task = nullptr;
    await([&] {
      return (task = front_task()) && waits_for_keys(task) &&
             (!name || !std::strcmp(task->screen_name, name));
    });
    return task;
  }
  static void press(const char* key) { send_key(front()->task_window, key); }
  static void enter(const std::string& text) {
    // The front task is awaited again for each character, because a key may change which task
    // takes the next one.
    for (const char c : text) send_text(front()->task_window, std::string(1, c).c_str());
    press("Return");
  }
};

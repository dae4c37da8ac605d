// Screens run in their tasks, and keys go into them as from a keyboard.
#include <gtest/gtest.h>
#include <filesystem>
#include "alerts/alerts.h"
#include "exports.h"
#include "global_record.h"
#include "keyin/key_queue.h"
#include "keyin/keyin.h"
#include "platform/main_thread.h"
#include "record/record.h"
#include "screen/screen.h"
#include "screen/workspace.h"
#include "slotio/slotio.h"
#include "station/main_window.h"

void shrink_big_prompt() {}

namespace {

global_record& global = *get_global_record();

struct tasks : testing::Test {
  static void SetUpTestSuite() {
    const auto program = std::filesystem::read_symlink("/proc/self/exe").parent_path();
    put_log_into("/dev/null");
    load_modules((program / "../modules").c_str());
    ASSERT_EQ(kelopen((program / "../bin/QUORVALD.LIB").c_str()), library_slot);
    ASSERT_TRUE(start_main_thread(true));
    load_looks();
    global.base_width = 1024;
    global.base_height = 700;
    global.default_database = global.main_database = library_slot;
    ASSERT_TRUE(open_main_window([] {}));
  }
  static void TearDownTestSuite() {
    global.shutdown_state = 3;
    wake(&global.shutdown_state);
    while (global.pool_total) serve_events(5);
    close_main_window();
    stop_main_thread();
  }

  static bool serve_until(const std::function<bool()>& done) {
    for (const std::uint32_t start = clock_ms(); !done();) {
      if (clock_ms() - start > 10000) return false;
      serve_events(5);
    }
    return true;
  }
  static bool is_idle(PWS* task) {
    if (!task->has(flag::waiting_for_keys)) return false;
    const lock_scope hold(task->key_lock);
    return !task->key_count && task->script_buffer.empty();
  }
  PWS* open(const char* name) {
    screen(opened::by_name, 1, 0, name);
    PWS* child = current_pws()->child_pws;
    EXPECT_TRUE(child && serve_until([=] { return is_idle(child); })) << name;
    for (const shown_text& shown : take_shown()) ADD_FAILURE() << shown.text;
    return child;
  }
  // Characters, and keys in angle brackets by their numbers.
  static void type(PWS* task, const std::string& keys) {
    for (std::size_t n = 0; n < keys.size(); ++n) {
      std::uint16_t code = keys[n];
      if (keys[n] == '<') {
        code = static_cast<std::uint16_t>(std::stoi(keys.substr(n + 1)));
        n = keys.find('>', n);
      }
      ASSERT_TRUE(serve_until([&] { return put_key(task, {code}); }));
    }
    ASSERT_TRUE(serve_until([=] { return is_idle(task) || task->has(flag::ended); }));
  }
  static std::string text(PWS* task, const char* label, int line = 1) {
    const pws_scope as(task);
    const std::string column = occ_text(0, find_label(label), line);
    return column.substr(0, column.find('\xFF'));
  }
  static std::string at(PWS* task) {
    const pws_scope as(task);
    const char* label = occ_text(task->screen_record, 22, task->curprompt);
    return std::string(label, std::strcspn(label, "\xFF")) + std::to_string(task->curline);
  }
  static void close(PWS* task) {
    put_key(task, {key::f9});
    EXPECT_TRUE(serve_until([=] { return task->has(flag::ended) && !task->task_window; }));
  }
};

TEST_F(tasks, fields_fill_and_functions_run_until_F9) {
  PWS* task = open("sample");
  EXPECT_EQ(text(task, "NU"), "1");
  EXPECT_EQ(at(task), "NU1");
  type(task, "<13><13>Miller<13>3<13>250<13>");
  EXPECT_EQ(at(task), "QO2");
  type(task, "2<13>100<13><13>");
  EXPECT_EQ(text(task, "NA"), "Miller");
  EXPECT_EQ(text(task, "AM", 1), "75000");
  EXPECT_EQ(text(task, "AM", 2), "20000");
  EXPECT_EQ(text(task, "TO"), "95000");
  close(task);
}

}

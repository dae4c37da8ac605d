// Screens run in their tasks, and keys go into them as from a keyboard.
#include <gtest/gtest.h>
#include <filesystem>
#include "alerts/alerts.h"
#include "exports.h"
#include "global_record.h"
#include "keyin/key_queue.h"
#include "keyin/keyin.h"
#include "platform/main_thread.h"
#include "platform/windows.h"
#include "prompt_entry.h"
#include "record/record.h"
#include "screen/screen.h"
#include "screen/workspace.h"
#include "slotio/slotio.h"
#include "station/main_window.h"

namespace {

global_record& global = *get_global_record();

// The suite starts the main thread and window once, and the tests share them. Each test opens a
// screen as a task of its own and must end it before it returns.
struct tasks : testing::Test {
  static void SetUpTestSuite() {
    // Modules and library are found from the place of the executable, so the tests run from any
    // working directory.
    const auto program = std::filesystem::read_symlink("/proc/self/exe").parent_path();
    put_log_into("/dev/null");
    load_modules((program / "../modules").c_str());
    // The slot must be the one that becomes the default database below.
    ASSERT_EQ(kelopen((program / "../bin/QUORVALD.LIB").c_str()), library_slot);
    ASSERT_TRUE(start_main_thread(true));
    global.default_font_size = global.second_font_size = 16;
    std::strcpy(global.default_face, "ARIAL");
    load_looks();
    global.base_width = 1024;
    global.base_height = 700;
    global.default_database = global.main_database = library_slot;
    ASSERT_TRUE(open_main_window([] {}));
  }
  static void TearDownTestSuite() {
    // The state is set before the wake, so that whoever wakes reads the new value. Events are
    // served until pool_total is zero; window and main thread go after that.
    global.shutdown_state = 3;
    wake(&global.shutdown_state);
    while (global.pool_total) serve_events(5);
    close_main_window();
    stop_main_thread();
  }

  // Waits by serving events on this thread, because the awaited work may depend on them. The
  // condition is tested first, so one that already holds costs nothing; after ten seconds the
  // answer is false.
  static bool serve_until(const std::function<bool()>& done) {
    for (const std::uint32_t start = clock_ms(); !done();) {
      if (clock_ms() - start > 10000) return false;
      serve_events(5);
    }
    return true;
  }
  // The waiting flag alone isn't enough: a key may already lie in the queue, or text in the script
  // buffer, that the task hasn't taken yet. Both are read under the key lock to get one consistent
  // picture.
  static bool is_idle(PWS* task) {
    if (!task->has(flag::waiting_for_keys)) return false;
    const lock_scope hold(task->key_lock);
    return !task->key_count && task->script_buffer.empty();
  }
  // The new screen becomes the child of the current task and is returned when it's idle. EXPECT is
  // used because ASSERT can't stand in a function that returns a value. A text shown on the way,
  // such as an error, fails the test.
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
        // stoi stops at the bracket. For "<13>" at n = 0 it reads 13, n moves to 3, and the loop
        // goes on behind the bracket at 4.
        code = static_cast<std::uint16_t>(std::stoi(keys.substr(n + 1)));
        n = keys.find('>', n);
      }
      // A key that isn't accepted is offered again after more events, so a text may be longer than
      // what the task takes at once.
      ASSERT_TRUE(serve_until([&] { return put_key(task, {code}); }));
    }
    // A key may also end the task, which then never becomes idle.
    ASSERT_TRUE(serve_until([=] { return is_idle(task) || task->has(flag::ended); }));
  }
  static std::string text(PWS* task, const char* label, int line = 1) {
    // The calls below take no task, so the scope selects the one to read from.
    const pws_scope as(task);
    const std::string column = occ_text(0, find_label(label), line);
    // Text ends at the 0xFF byte; without one find gives npos and the whole column is kept.
    return column.substr(0, column.find('\xFF'));
  }
  static std::string at(PWS* task) {
    const pws_scope as(task);
    const char* label = occ_text(task->screen_record, 22, task->curprompt);
    return std::string(label, std::strcspn(label, "\xFF")) + std::to_string(task->curline);
  }
  static void close(PWS* task) {
    put_key(task, {key::f9});
    // Waits for the window too, so that the next test doesn't begin beside one that is still
    // closing.
    EXPECT_TRUE(serve_until([=] { return task->has(flag::ended) && !task->task_window; }));
  }
};

static void shot(PWS* task, const char* name) {
  if (const char* to = std::getenv("SHOTS")) {
    // Gives outstanding drawing a chance to be done before the picture is taken.
    for (int n = 0; n < 20; ++n) serve_events(5);
    picture* p = take_window_picture(task->task_window);
    const std::string png = png_of(p);
    if (FILE* f = std::fopen((std::string(to) + "/" + name + ".png").c_str(), "wb")) {
      std::fwrite(png.data(), 1, png.size(), f);
      std::fclose(f);
    }
    destroy_picture(p);
  }
}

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
  shot(task, "filled");
  close(task);
}

// What is typed while the screen still works goes to the fields that come next.
TEST_F(tasks, keys_typed_ahead_keep_their_order) {
  PWS* task = open("SAMPLE");
  std::string keys = "<13><13>Miller<13>";
  for (int line = 1; line <= 200; ++line) keys += std::to_string(line) + "<13>100<13>";
  type(task, keys);
  for (int line = 1; line <= 200; ++line)
    ASSERT_EQ(text(task, "AM", line), std::to_string(line * 10000)) << line;
  // The numbers 1 to 200 add up to 20100; times 100 for the price and 100 for the hundredths.
  EXPECT_EQ(text(task, "TO"), "201000000");
  shot(task, "long");
  close(task);
}

// A click where the user sees it, through the window as from the device.
static void click(PWS* task, int prompt, int line = 1) {
  const prompt_entry& p = *task->entry(prompt);
  // A prompt without a mask is hit on its patch instead.
  const prompt_descriptor& d = p.mask.width ? p.mask : p.patch;
  const int row = d.depth / std::max<int>(p.lines_shown, 1);
  const int x = d.x + d.width / 2, y = d.y + row * (line - 1) + row / 2;
  for (const std::uint16_t code : {key::mouse_move, key::mouse_down, key::mouse_up})
    send_mouse(task->task_window, code, x, y);
}

TEST_F(tasks, the_mouse_does_the_same) {
  PWS* task = open("SAMPLE");
  const auto prompt = [&](const char* label) {
    const pws_scope as(task);
    return find_label(label);
  };
  const int quantity = prompt("QO");
  type(task, "<13><13>Miller<13>3");
  click(task, quantity + 1);
  // Types nothing, but waits until the task has dealt with the click, which click() itself doesn't
  // do.
  type(task, "");
  EXPECT_EQ(at(task), "UP1");
  EXPECT_EQ(text(task, "QO"), "3");
  type(task, "250");
  click(task, quantity, 2);
  type(task, "");
  EXPECT_EQ(at(task), "QO2");
  EXPECT_EQ(text(task, "TO"), "75000");
  type(task, "2<13>100");
  shot(task, "mouse");
  click(task, task->maxprompt - 4);  // the button that files; the two last prompts are the window's bars
  // Filing clears the screen for the next number, so 2 in NU tells that it's done.
  EXPECT_TRUE(serve_until([&] { return text(task, "NU") == "2"; }));
  EXPECT_EQ(text(task, "NA"), "");
  click(task, task->maxprompt - 2);
  EXPECT_TRUE(serve_until([=] { return task->has(flag::ended) && !task->task_window; }));
}

// Keys from the first quantity on, where they lead, and what the lines hold then.
TEST_F(tasks, lines_are_walked_and_changed) {
  static const struct {
    // Place is what at() returns. Lines holds the first four quantities, separated by blanks; an
    // empty line shows as two blanks, as in "1  2 3".
    const char *keys, *place, *lines;
  } cases[] = {
      {"", "QO1", "1 2 3"},
      {"<302>", "NA1", "1 2 3"},       // up
      {"<303><303>", "QO3", "1 2 3"},  // down
      {"<303><303><303>", "QO4", "1 2 3"},
      {"<9><9>", "NU1", "1 2 3"},  // Tab leaves the list, and nothing lies behind it
      {"<9><443>", "QO1", "1 2 3"},
      {"<303><443>", "UP1", "1 2 3"},       // from the first column to the line above
      {"<303><26>", "QO2", "1 3"},          // delete the line
      {"<303><303><26>", "QO2", "1 2"},     // the last one
      {"<303><2>", "QO2", "1  2 3"},        // insert one
      {"<303><7>", "QO2", "1 2 2 3"},       // copy it
      {"<303><303><306>", "QO1", "1 2 3"},  // page up
      {"<307>", "QO3", "1 2 3"},            // page down
      {"<457>", "QO4", "1 2 3"},            // Ctrl+End: behind the last
  };
  for (const auto& c : cases) {
    // A fresh screen for each case, so deleted or inserted lines don't reach the next one.
    PWS* task = open("SAMPLE");
    type(task, "<13><13>Miller<13>1<13>100<13>2<13>100<13>3<13>100<13>");
    // After three full lines the cursor stands in QO4; three times up brings it to QO1, where the
    // keys of the case begin.
    type(task, "<302><302><302>");
    type(task, c.keys);
    std::string lines;
    for (int line = 1; line <= 4; ++line) lines += (line > 1 ? " " : "") + text(task, "QO", line);
    // Removes the blanks that empty lines leave at the end. If nothing is left, npos + 1 is 0 and
    // the string becomes empty.
    lines.resize(lines.find_last_not_of(' ') + 1);
    EXPECT_EQ(at(task), c.place) << c.keys;
    EXPECT_EQ(lines, c.lines) << c.keys;
    close(task);
  }
}

}

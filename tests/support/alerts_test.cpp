/*
 * Checks how alerts, messages and questions are shown, answered and logged, and how exceptions and
 * hardware faults are reported. Nobody sits at the screen: answer_next supplies the keys before a
 * question is asked, and take_shown hands over the texts recorded since it was last called. The
 * fixture gives each test a fresh log file and an empty list of shown texts, since both outlive a
 * single test.
 */
#include "alerts/alerts.h"
#include <gtest/gtest.h>
#include <csignal>
#include <filesystem>
#include <fstream>
#include <sstream>
#include "global_record.h"
#include "pws.h"

static global_record& global = *get_global_record();

struct alerts : testing::Test {
  const std::string path = testing::TempDir() + "alerts_test.log";

  void SetUp() override {
    std::filesystem::remove(path);
    put_log_into(path.c_str());
    take_shown();
  }
  std::string log() const {
    std::ostringstream all;
    all << std::ifstream(path).rdbuf();
    return all.str();
  }
  static std::string last_shown() {
    // Taking empties the list, so a second call with nothing shown in between gives "nothing".
    const auto all = take_shown();
    return all.empty() ? "nothing" : all.back().text;
  }
};

TEST_F(alerts, a_log_line_tells_who_and_stays_one_line) {
  // The name is set in a single-byte code, where \xFC is the u with umlaut; the log is expected to
  // hold it as the two UTF-8 bytes \xC3\xBC.
  std::strcpy(global.user_name, "J\xFCrgen");
  std::strcpy(global.station_code, "TILL 2");
  log_line("first\nsecond");
  // Even an overlong text must end in exactly one line break, which the count of two below relies
  // on.
  log_line(std::string(20000, 'x').c_str());
  const std::string all = log();
  EXPECT_NE(all.find(" TILL 2 J\xC3\xBCrgen  first second\n"), std::string::npos) << all;
  EXPECT_EQ(std::count(all.begin(), all.end(), '\n'), 2);
}

TEST_F(alerts, texts_are_recorded_as_they_are_read) {
  // The two expected columns differ only in backslashes: an alert keeps them, while a message
  // turns a single one into a line break and a double one into one backslash. The first literal is
  // split after \xFE because the b that follows would otherwise be read as another hex digit.
  const struct {
    const char *text, *alert, *message;
  } cases[] = {
      {"a\xFE"
       "b\rc\r\nd\ne",
       "a\nb\nc\nd\ne", "a\nb\nc\nd\ne"},
      {"C:\\DATA\\X", "C:\\DATA\\X", "C:\nDATA\nX"},
      {"C:\\\\DATA", "C:\\\\DATA", "C:\\DATA"},
      {"{{s=18,c=red}}Item {A1} has{{s=}} [[bin]]none", "Item A1 has none", "Item A1 has none"},
      {"{{hot}}{Show it;dd=5,4096} or {not", "Show it or {not", "Show it or {not"},
  };
  for (const auto& c : cases) {
    show_alert(alert::error, c.text);
    EXPECT_EQ(last_shown(), c.alert);
    show_message(message::about_record, c.text, 0, 0, "", "");
    EXPECT_EQ(last_shown(), c.message);
  }
}

TEST_F(alerts, notes_that_were_held_share_a_box_but_trouble_stands_for_itself) {
  {
    // The boxes are complete only once this object is gone, hence the inner block. Notes 1 and 2
    // share a box, but the text with a leading question mark stands alone and ends the run, so
    // Note 3 starts anew.
    held_alerts held;
    for (const char* note : {"Note 1", "Note 2", "?Cost is negative", "Note 3"})
      show_alert(alert::plain, note);
    for (const char* fault : {"Disk full", "Can't write"}) show_alert(alert::error, fault);
    for (int line = 1; line <= 14; ++line)
      show_alert(alert::plain, ("Line " + std::to_string(line) + " is short").c_str());
  }
  std::vector<std::string> first;
  for (const shown_text& s : take_shown()) first.push_back(s.text.substr(0, s.text.find(" is short")));
  EXPECT_EQ(first, (std::vector<std::string>{"Note 1\nNote 2", "?Cost is negative", "Note 3", "Disk full",
                                             "Can't write", "Line 1", "Line 13"}));
}

TEST_F(alerts, a_quiet_task_shows_nothing_and_logs_what_is_serious) {
  flag_scope quiet(current_pws(), flag::quiet);
  show_alert(alert::error, "refused");
  show_alert(alert::failure, "disk full");
  EXPECT_TRUE(take_shown().empty());
  EXPECT_EQ(log().find("refused"), std::string::npos);
  EXPECT_NE(log().find("disk full"), std::string::npos);

  answer_next("Y");
  // While quiet, a plain question gives 0 without using up the waiting Y; the important one after
  // it is really asked and takes that Y.
  EXPECT_EQ(ask_yes_no(message::plain, "Sure"), 0);
  EXPECT_EQ(ask_yes_no(message::important, "Really"), 1);
  EXPECT_EQ(last_shown(), "Really?");
}

TEST_F(alerts, a_status_text_that_is_shown_again_and_again_is_logged_once) {
  for (int n = 0; n < 5; ++n) show_message(message::about_record, "Waiting for a lock", 0, 0, "", "");
  EXPECT_EQ(take_shown().size(), 1u);
  // Closing the box ends the run of repeats, so the same text counts as new afterwards.
  show_message(message::close_box, "", 0, 0, "", "");
  show_message(message::about_record, "Waiting for a lock", 0, 0, "", "");
  EXPECT_EQ(take_shown().size(), 1u);
}

TEST_F(alerts, yes_and_no_as_typed_beforehand) {
  const struct {
    const char* typed;
    std::uint32_t flags;
    int answer;
  } cases[] = {
      {"Y", 0, 1},
      {"y", message::caution, 1},
      {"N", 0, 0},
      {"xn", 0, 0},
      {"\x1B", 0, 0},
      {"", 0, 1},
      {"", message::caution, 0},
      {"A", 0, 1},
      {"a", message::third_answer, 3},
  };
  // Keys that don't fit are passed over: "xn" is answered by its n. When the keys run out the
  // default holds, which is 1, or 0 under caution; so "A" gives 1 unless third_answer admits it as
  // 3.
  for (const auto& c : cases) {
    answer_next(c.typed);
    EXPECT_EQ(ask_yes_no2(c.flags, "Change it"), c.answer) << c.typed;
  }
  // No answer was laid ready here, which differs from an empty one: the result is 0, not the
  // default.
  EXPECT_EQ(ask_yes_no(message::plain, "Nobody answers"), 0);
}

TEST_F(alerts, texts_as_typed_beforehand) {
  const struct {
    const char *question, *allowed, *proposal, *typed, *answer;
    int result;
  } cases[] = {
      {"Copies: ~  ", "0123456789.", "1", "12x", "12", 1},
      {"Copies: ~  ", "", "1", "", "1", 1},
      {"Copies", nullptr, "1", "abc", "abc", 1},
      {" Send Report To: *   ", "FPS", "", "xpf", "P", 1},
      {" Send Report To: *   ", "FPS", "S", "x", "S", 1},
      {"Name", "", "old", "ab\x1B", "", 0},
  };
  // Typing replaces the proposal, so "12x" over "1" gives "12". For "xpf" the x is refused, the p
  // becomes P, and the f no longer changes the one-character answer. Escape empties the answer and
  // returns 0.
  for (const auto& c : cases) {
    char answer[20];
    std::strcpy(answer, c.proposal);
    // Set anew for each case, because Escape leaves 6 here while an accepted answer must leave the
    // 1 untouched.
    current_pws()->reqevent = 1;
    answer_next(c.typed);
    EXPECT_EQ(ask_text(message::plain, c.question, 0, 0, answer, c.allowed, 19), c.result) << c.typed;
    EXPECT_STREQ(answer, c.answer);
    EXPECT_EQ(current_pws()->reqevent, c.result ? 1 : 6);
  }
  // The limit of 3 doesn't count the closing zero, so four bytes are just enough for "lon".
  char small[4] = "";
  answer_next("longer");
  ask_text(message::plain, "Code", 0, 0, small, "", 3);
  EXPECT_STREQ(small, "lon");
}

TEST_F(alerts, a_password_is_in_no_record) {
  char answer[40] = "";
  answer_next("open sesame");
  EXPECT_EQ(ask_text(message::masked | message::proposal_selected,
                     "Enter supervisor password to save changes: ********************", 0, 0, answer, "", 39),
            1);
  EXPECT_STREQ(answer, "open sesame");
  EXPECT_EQ(log().find("sesame"), std::string::npos);
  EXPECT_EQ(last_shown().find("sesame"), std::string::npos);
}

static void fail_deep_inside() {
  // The report writes each open scope as its number, a dot and its last step, outermost first:
  // 341.3, then 88 with no step set.
  trace_scope trace(341);
  trace.step(3);
  trace_scope inner(88);
  throw std::runtime_error("no such line");
}

TEST_F(alerts, an_exception_ends_the_guarded_part_with_a_report) {
  register_version("14.2(C)", "KO");
  // A second version under the same name replaces the first, so only 14.2(D) may appear in the
  // list.
  register_version("14.2(D)", "KO");
  EXPECT_TRUE(run_guarded([] {}));
  // Taken before the throw, to prove that both scopes left open by the exception are off the trace
  // again.
  const std::uint16_t depth = own_trace.count;
  EXPECT_FALSE(run_guarded(fail_deep_inside));
  EXPECT_EQ(own_trace.count, depth);
  for (const char* part : {"exception (no such line)", " 341.3 88.", "KO 14.2(D)"})
    EXPECT_NE(log().find(part), std::string::npos) << part << "\n" << log();
  EXPECT_EQ(version_list().find("14.2(C)"), std::string::npos);
}

// Being volatile, the value can't be assumed by the compiler, so the write to this unmapped low
// address really takes place.
static volatile std::uintptr_t nowhere = 64;

static int overflow(int depth) {
  // Never true with 64, but it gives the recursion an end as far as the compiler can tell. The
  // addition after the inner call keeps it from becoming a loop, so each depth uses up over 4096
  // bytes of stack.
  if (nowhere == 0) return 0;
  volatile char room[4096];
  room[0] = static_cast<char>(depth);
  return overflow(depth + 1) + room[0];
}

TEST_F(alerts, a_hardware_fault_is_reported_and_ends_the_process) {
  testing::GTEST_FLAG(death_test_style) = "threadsafe";  // each begins with an empty log
  const auto fault = [](void (*body)()) {
    // Runs only in the child process, so the test process keeps its own signal handling. The child
    // writes its log to the same path, where the parent reads it afterwards.
    report_faults();
    trace_scope trace(77);
    body();
  };
  EXPECT_EXIT(fault([] { *reinterpret_cast<volatile int*>(nowhere) = 1; }), testing::KilledBySignal(SIGSEGV),
              "");
  EXPECT_NE(log().find("CRASH: signal 11"), std::string::npos) << log();
  EXPECT_NE(log().find("calls 77.0;"), std::string::npos) << log();
  // With the stack used up, a handler running on that same stack would fault again, so this case
  // needs the report to be made elsewhere.
  EXPECT_EXIT(fault([] { overflow(0); }), testing::KilledBySignal(SIGSEGV), "CRASH: signal 11");
  EXPECT_NE(log().find("CRASH: signal 11"), std::string::npos) << log();
}

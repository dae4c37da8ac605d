// The lists of the invoice screen over 100,000 customers, items and invoices: what they show, and how few
// records they read for it.
#include <dlfcn.h>
#include <gtest/gtest.h>
#include <set>
#include "keyin/key_queue.h"
#include "large_company.h"

// Takes the place of the record manager's own for all libraries.
static std::atomic<int> records_read;
record_buffer* rcred(int db, mlDMA address) {
  static const auto read = reinterpret_cast<decltype(&rcred)>(dlsym(RTLD_NEXT, "_Z5rcredim"));
  ++records_read;
  return read(db, address);
}

namespace {

struct long_lists : testing::Test {
  static inline std::unique_ptr<large_company> clerk;
  static void SetUpTestSuite() { clerk = std::make_unique<large_company>(); }
  static void TearDownTestSuite() { clerk.reset(); }

  // Without a field: the invoices.
  static void open(const char* field, const std::string& text = "") {
    if (field) clerk->go(field);
    clerk->type(text);
    clerk->open_list([&] { field ? clerk->type("*") : clerk->press("Shift+F3"); });
  }
  static void close(const char* key) {
    clerk->press(key);
    while (clerk->task->has(flag::question_waits)) clerk->press("Esc");
  }
  static void begin_anew() {
    clerk->task->lower(flag::changed);
    clerk->press("F6");
    if (clerk->task->has(flag::question_waits)) clerk->type("y");
  }

  // `-` and `+` drag the thumb to the top and to the bottom, `=` drops it in the middle.
  static void act(const std::string& step) {
    if (step.starts_with('\'')) return clerk->type(step.substr(1));
    if (step.size() > 1) return clerk->press(step.c_str());
    const int down = step == "-" ? -1000 : step == "+" ? 1000 : 0;
    clerk->grip_thumb();
    clerk->drag_thumb(down);
    clerk->drop_thumb(down);
  }

  // The number of the record that these steps pick.
  static std::string picked(const char* field, const std::string& steps) {
    constexpr int most_read = 2500;  // a row reads up to three, and each typed character jumps
    records_read = 0;
    open(field);
    for (const std::string& step : get::split(steps, ' ')) act(step);
    EXPECT_LT(records_read, most_read) << steps;
    EXPECT_GT(records_read, 22);
    close("Return");
    const std::string number = text_in(record_ptr(rcred(0, clerk->task->pick_list.row_value)).get(), 1);
    begin_anew();
    return number;
  }
};

TEST_F(long_lists, every_jump_reads_only_the_rows_around_its_goal) {
  const struct {
    const char *field, *steps, *picked;
  } cases[] = {
      {nullptr, "End Up", "N199998"},
      {nullptr, "'n154321 PgDown Down", "N154344"},
      {nullptr, "'n154321x PgUp PgUp PgUp PgUp", "N154233"},
      {nullptr, "End Home Down", "N100001"},
      {nullptr, "+ PgDown", "N199999"},
      {"IN", "'i177777 Up", "I177776"},
      {"IN", "End", "YARDKIT"},
      {"IN", "End -", "BEDKIT"},
      {"NM", "'c123456", "C123456"},
      {"NM", "End 'miller", "MILLER"},
      {"NM", "End", "WADE"},
  };
  for (const auto& c : cases) EXPECT_EQ(picked(c.field, c.steps), c.picked) << c.steps;
  const std::string middle = picked(nullptr, "=");
  EXPECT_TRUE(middle > "N140000" && middle < "N165000") << middle;
}

// These are found by name, by code and by word, customers before others.
TEST_F(long_lists, from_either_end_the_same_rows_come_each_once) {
  std::vector<std::uint64_t> seen[2];
  for (const bool backwards : {false, true}) {
    open("NM", "mi");
    if (backwards) clerk->press("End");
    for (int page = 0; page < 70; ++page) clerk->press(backwards ? "PgUp" : "PgDown");
    close("Esc");
    EXPECT_TRUE(clerk->task->pick_list.flags & pick_flag::complete);
    for (const pick_row& row : clerk->task->pick_list.rows) seen[backwards].push_back(row.value);
    begin_anew();
  }
  EXPECT_EQ(seen[0], seen[1]);
  EXPECT_GT(seen[0].size(), 1000u);
  EXPECT_EQ(std::set(seen[0].begin(), seen[0].end()).size(), seen[0].size());
  EXPECT_EQ(get::number_of(T_NAME, seen[0].back()), "RIVERBEND");
}

// Behind the customers that have the word it looks for others among 100,000, which takes a while.
TEST_F(long_lists, a_key_overtakes_a_search_that_is_on_its_way) {
  open("NM", "farms");
  const int before = records_read;
  for (const std::uint16_t code : {key::end, key::up, key::home, key::down}) put_key(clerk->task, {code});
  close("Return");
  EXPECT_EQ(clerk->task->pick_list.row_value, clerk->task->pick_list.rows[1].value);
  EXPECT_LT(records_read - before, large_company::records / 2);
  begin_anew();
}

}

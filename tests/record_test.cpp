#include "record/record.h"

#include <gtest/gtest.h>

#include "corekit/corekit.h"
#include "global_record.h"
#include "pws.h"
#include "slotio/slotio.h"

// Messages are collected instead of shown.
static std::vector<std::string> messages;
int show_alert(std::uint32_t, const char* text) { return messages.push_back(text), 0; }
int select_database(int db) { return std::exchange(current_pws()->task_database, db); }

namespace {
constexpr char path[] = "/tmp/record_test.dat";
constexpr int things = 40;

struct a_company : testing::Test {
  void SetUp() override {
    messages.clear();
    disk_remove(path);
    ASSERT_TRUE(make_database(path));
    db = kelopen(path);
    ASSERT_GT(db, 0);
  }
  void TearDown() override {
    kelclose(db);
    disk_remove(path);
    EXPECT_EQ(messages, expected);
  }
  mlDMA add(const char* text) {
    record_buffer* r = rcalc(db, things);
    occ_put_text(r, 1, 1, text);
    return rcwrtd(db, r);
  }
  std::string text_of(mlDMA address) {
    record_ptr r(rcred(db, address));
    return r ? occ_text(r.get(), 1, 1) : "none";
  }
  int db = 0;
  std::vector<std::string> expected;
};
}

TEST_F(a_company, keeps_records_changes_them_and_lets_them_go) {
  const mlDMA one = add("one"), two = add("two");
  EXPECT_EQ(text_of(one), "one");
  EXPECT_EQ(text_of(two), "two");
  EXPECT_EQ(mlfirst(db, things), two);
  EXPECT_EQ(mlget(db, two, 1), one);
  EXPECT_EQ(mlget(db, two, -1), 0u);

  record_ptr r(rcredl(db, one));
  ASSERT_TRUE(r);
  occ_put_text(r.get(), 1, 1, "a longer text than before");
  EXPECT_EQ(rcwrt(db, r.get()), one);
  EXPECT_EQ(rccmp(r.get(), r->stored_copy), 0);
  EXPECT_EQ(text_of(one), "a longer text than before");
  EXPECT_TRUE(rcdel(db, r));
  EXPECT_EQ(text_of(one), "none");
  EXPECT_EQ(mlget(db, two, 1), 0u);
}

#include "record/record.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include "company.h"
#include "corekit/corekit.h"
#include "pws.h"

// Messages are collected instead of shown.
static std::vector<std::string> messages;
int show_alert(std::uint32_t, const char* text) { return messages.push_back(text), 0; }

namespace {
const std::string path = "/tmp/record_test." + std::to_string(getpid());
constexpr int things = 40;

struct a_company : testing::Test {
  void SetUp() override {
    messages.clear();
    db = make_company(path.c_str());
    ASSERT_GT(db, 0);
    ASSERT_TRUE(make_table(db, things, "THINGS", {"1:49160:20", "2:8:10"}));
    EXPECT_EQ(dadfil(db, "Things"), things);
  }
  void TearDown() override {
    kelclose(db);
    disk_remove(path.c_str());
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
  mlDMA find(const char* text) {
    mem_block* index = ixopen(db, things, 1);
    std::uint8_t key[most_key_bytes + 8] = {};
    put_key_text(reinterpret_cast<char*>(key), index, 1, text);
    const mlDMA found = ixexac(db, index, key);
    rcdmp(index);
    return found;
  }
  int db = 0;
  std::vector<std::string> expected;
};
}

TEST_F(a_company, keeps_records_changes_them_and_lets_them_go) {
  const mlDMA one = add("one"), two = add("two");
  EXPECT_EQ(text_of(one), "one");
  EXPECT_EQ(text_of(two), "two");
  EXPECT_EQ(find("one"), one);
  EXPECT_EQ(mlfirst(db, things), two);
  EXPECT_EQ(mlget(db, two, 1), one);
  EXPECT_EQ(mlget(db, two, -1), 0u);

  record_ptr r(rcredl(db, one));
  ASSERT_TRUE(r);
  occ_put_text(r.get(), 1, 1, "a longer text than before");
  EXPECT_EQ(rcwrt(db, r.get()), one);
  EXPECT_EQ(rccmp(r.get(), r->stored_copy), 0);
  EXPECT_EQ(text_of(one), "a longer text than before");
  EXPECT_EQ(find("a longer text than before"), one);
  EXPECT_EQ(find("one"), 0u);
  EXPECT_TRUE(rcdel(db, r));
  EXPECT_EQ(text_of(one), "none");
  EXPECT_EQ(find("a longer text than before"), 0u);
  EXPECT_EQ(mlget(db, two, 1), 0u);
}

/*
 * Takes a small company file through the record calls and checks what they leave behind:
 * addresses, the order within a table, the index and the messages. The fixture makes a new file
 * with one table before a test and removes it afterwards, so tests don't see each other's records.
 * show_alert gathers messages in a shared list, which TearDown compares with expected. A test that
 * provokes messages must therefore list them in their order; one that lists none also proves that
 * none came.
 */
#include "record/record.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include "company.h"
#include "corekit/corekit.h"
#include "pws.h"
#include "record/check.h"
#include "record/databases.h"

// Messages are collected instead of shown.
static std::vector<std::string> messages;
int show_alert(std::uint32_t, const char* text) { return messages.push_back(text), 0; }

namespace {
// The process number keeps two runs at the same time apart.
const std::string path = "/tmp/record_test." + std::to_string(getpid());
constexpr int things = 40;

struct a_company : testing::Test {
  void SetUp() override {
    messages.clear();
    db = make_company(path.c_str());
    ASSERT_GT(db, 0);
    ASSERT_TRUE(make_table(db, things, "THINGS", {"1:49160:20", "2:8:10"}));
    // The table was made as THINGS, so this also shows that capitals don't matter in the search.
    EXPECT_EQ(dadfil(db, "Things"), things);
  }
  // The messages are compared last, so that those of the check and of closing count as well.
  void TearDown() override {
    if (db) check_database(db, [](const char* fault) { ADD_FAILURE() << fault; });
    kelclose(db);
    disk_remove(path.c_str());
    EXPECT_EQ(messages, expected);
  }
  // Gives the new record's address, or 0 if it wasn't written.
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
  // A new record goes to the front: the table runs two, one. From two, a step of 1 leads to one
  // and a step of -1 to nothing, 0.
  EXPECT_EQ(mlfirst(db, things), two);
  EXPECT_EQ(mlget(db, two, 1), one);
  EXPECT_EQ(mlget(db, two, -1), 0u);

  record_ptr r(rcredl(db, one));
  ASSERT_TRUE(r);
  occ_put_text(r.get(), 1, 1, "a longer text than before");
  EXPECT_EQ(rcwrt(db, r.get()), one);
  // Writing brings stored_copy up to date, so the buffer counts as unchanged again.
  EXPECT_EQ(rccmp(r.get(), r->stored_copy), 0);
  EXPECT_EQ(text_of(one), "a longer text than before");
  EXPECT_EQ(find("a longer text than before"), one);
  EXPECT_EQ(find("one"), 0u);
  EXPECT_TRUE(rcdel(db, r));
  EXPECT_EQ(text_of(one), "none");
  EXPECT_EQ(find("a longer text than before"), 0u);
  EXPECT_EQ(mlget(db, two, 1), 0u);
}

TEST_F(a_company, writes_records_where_their_length_says) {
  const mlDMA at = add("12345678901234567");
  const DMA before = mlpdma(db, at);
  auto change_to = [&](const char* text) {
    record_ptr r(rcredl(db, at));
    occ_put_text(r.get(), 1, 1, text);
    EXPECT_EQ(rcwrt(db, r.get()), at);
    EXPECT_EQ(head_of(r.get())->length % 2, 0);
  };
  // 17 characters like the text before, so the record stays in its place. The next text has 25 and
  // makes it move, while its address at remains valid. Both numbers are odd, yet the stored length
  // must be even.
  change_to("7654321 and so on");
  EXPECT_EQ(mlpdma(db, at), before);
  change_to("7654321 and so on, longer");
  EXPECT_NE(mlpdma(db, at), before);
  EXPECT_EQ(dmamlp(db, mlpdma(db, at)), at);
  EXPECT_EQ(dmamlp(db, before), at);  // a free area remembers whose it was
}

TEST_F(a_company, moves_a_record_to_the_table_that_its_buffer_names) {
  ASSERT_TRUE(make_table(db, things + 1, "OTHERS", {"1:49160:20"}));
  const mlDMA first = add("first"), moved = add("moved"), last = add("last");
  record_ptr r(rcredl(db, moved));
  // The table in the buffer's header decides where rcwrtd puts the record. The order last, moved,
  // first closes up to last, first, and the index of the old table loses the name.
  head_of(r.get())->file = things + 1;
  EXPECT_EQ(rcwrtd(db, r), moved);
  EXPECT_EQ(mlfirst(db, things + 1), moved);
  EXPECT_EQ(mlget(db, last, 1), first);
  EXPECT_EQ(find("moved"), 0u);
  EXPECT_EQ(record_ptr(rcredf(db, moved, things)), nullptr);
  expected = {"File mismatch (was: OTHERS, should be: THINGS)"};
}

TEST_F(a_company, has_one_of_a_kind_records) {
  EXPECT_EQ(record_ptr(rcone(db, 10)), nullptr);
  record_ptr r(rconel(db, 5));
  ASSERT_TRUE(r);
  // One-of-a-kind record 5 carries the file number 1000 + 5.
  EXPECT_EQ(head_of(r.get())->file, 1005);
  occ_put_text(r.get(), 1, 1, "kept");
  EXPECT_NE(rcwrtd(db, r), 0u);
  r.reset(rcone(db, 5));
  EXPECT_STREQ(occ_text(r.get(), 1, 1), "kept");
  EXPECT_FALSE(rcdel(db, r));

  // A buffer made by hand for such a number is refused on writing, with two messages.
  r.reset(rcalc(db, 1010));
  EXPECT_EQ(rcwrtd(db, r), 0u);
  for (int n : {0, 128}) EXPECT_EQ(rcone(db, n), nullptr);
  expected = {"Can't delete one-of-a-kind records", "System Defaults record may be damaged",
              "Can't write record", "One-of-a-kind read DMA out of range.",
              "One-of-a-kind read DMA out of range."};
}

TEST_F(a_company, gives_bytes_by_position_and_guards_its_header) {
  std::uint64_t word = 7, back = 0;
  EXPECT_FALSE(kelout(db, 16, 8, &word));
  // The flag is good for one write: the first call below uses it up and the second is refused.
  // Reading needs no flag.
  current_pws()->raise(flag::header_write);
  EXPECT_TRUE(kelout(db, 534, 4, &word));
  EXPECT_FALSE(kelout(db, 534, 4, &word));
  EXPECT_NE(kelin(db, 534, 4, &back), nullptr);
  // Only 4 bytes are read; the upper half of back is still 0 from the start.
  EXPECT_EQ(back, 7u);
  EXPECT_EQ(kelin(db, 15'000'000'000, 8, &back), nullptr);  // behind the end: no message
  // A read behind the end fills the target with blanks, 0x20 in all 8 bytes, besides giving null.
  EXPECT_EQ(back, 0x2020202020202020u);
  EXPECT_EQ(kelin(db, 16'000'000'001, 8, &back), nullptr);
  EXPECT_FALSE(kelout(24, 5000, 8, &word));
  expected = {
      "Unauhorized attempt to write to database header", "Unauhorized attempt to write to database header",
      "Attempt to read from position greater than 16 GBytes, file=1", "Database number (handle) is invalid"};
}

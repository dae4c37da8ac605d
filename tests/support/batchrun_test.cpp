#include "batchrun/batchrun.h"

#include <gtest/gtest.h>
#include "keytrees/keytrees.h"

struct [[gnu::packed]] work {
  std::int64_t key;
  char note[2];
};

static std::string notes_of(int process) {
  std::string all;
  work w;
  for (std::uint32_t at = 0; next_work_record(process, &at, &w);) all += w.note;
  return all;
}

TEST(work_records, come_back_by_their_key_and_equals_as_they_were_added) {
  constexpr work_field fields[] = {{segment_type::fixed64, 8}, {segment_type::text, 2}};
  for (const int process : {0, 7}) ASSERT_TRUE(put_work_record(process, nullptr, fields, 2, 1));
  for (const work w : {work{256, "d"}, {2, "c"}, {-1, "a"}, {2, "b"}}) put_work_record(0, &w, nullptr, 0, 0);
  EXPECT_EQ(notes_of(0), "acbd");
  EXPECT_EQ(notes_of(7), "");
  end_batch(0);
  EXPECT_EQ(notes_of(0), "");
}

TEST(work_records, are_a_number_and_an_address_unless_declared) {
  struct [[gnu::packed]] {
    char number[20];
    std::uint64_t address;
  } later{"1002", 1}, earlier{"1001", 1ull << 40}, read;
  put_work_record(3, &later, nullptr, 0, 0);
  put_work_record(3, &earlier, nullptr, 0, 0);
  std::uint32_t at = 0;
  ASSERT_TRUE(next_work_record(3, &at, &read));
  EXPECT_TRUE(read.address == 1ull << 40);
}

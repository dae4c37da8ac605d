/*
 * Checks reads through a file_view while a second descriptor grows and cuts the same file. A read
 * succeeds only if the file reaches that far at that moment, and otherwise returns false without a
 * crash. The view is opened for 1 GiB, far more than the 20000 bytes present.
 */
#include "platform/file_view.h"

#include <gtest/gtest.h>
#include <unistd.h>

TEST(file_view, shows_what_others_write_and_survives_a_file_cut_short) {
  const std::string name = testing::TempDir() + "view_test." + std::to_string(getpid());
  std::FILE *writer = std::fopen(name.c_str(), "w+"), *reader = std::fopen(name.c_str(), "r+");
  const int file = fileno(reader), other = fileno(writer);
  ASSERT_EQ(ftruncate(other, 20000), 0);
  file_view view;
  if (!open_view(view, file, 1 << 30)) GTEST_SKIP() << "the temporary folder lies on another machine";

  char text[8] = {};
  ASSERT_EQ(pwrite(other, "first", 6, 9000), 6);
  EXPECT_TRUE(view_read(view, 9000, text, 6));
  EXPECT_STREQ(text, "first");

  EXPECT_FALSE(view_read(view, 39998, text, 6));  // behind the end, until the file grows
  ASSERT_EQ(pwrite(other, "later", 6, 39998), 6);
  EXPECT_TRUE(view_read(view, 39998, text, 6));
  EXPECT_STREQ(text, "later");

  ASSERT_EQ(ftruncate(other, 5000), 0);
  for (int again = 0; again < 3; again++) EXPECT_FALSE(view_read(view, 39998, text, 6));
  EXPECT_TRUE(view_read(view, 100, text, 6));
  EXPECT_FALSE(view_read(view, (1 << 30) - 2, text, 6));
  // Adding 6 to this position wraps round to 5, which a bounds check by plain addition would let
  // pass.
  EXPECT_FALSE(view_read(view, ~0ull, text, 6));

  close_view(view);
  EXPECT_FALSE(view_read(view, 100, text, 6));
  std::fclose(reader);
  std::fclose(writer);
  unlink(name.c_str());
}

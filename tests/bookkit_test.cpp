/*
 * Checks that a word of flags becomes a list with one sign for each set bit, and that such lists
 * are read back.
 */
#include "bookkit/bookkit.h"
#include <gtest/gtest.h>

TEST(flag_letters, stand_in_the_order_of_their_bits) {
  char text[64];
  EXPECT_STREQ(flags_to_text(0x40008021, text), "0,5,F,U");
  EXPECT_STREQ(flags_to_text(0, text), "");
  // 32 signs and 31 commas, which fill the 64 bytes with the closing zero.
  EXPECT_EQ(std::strlen(flags_to_text(0xFFFFFFFF, text)), 63u);
}

TEST(flag_letters, read_back_as_they_are_typed) {
  EXPECT_EQ(flags_from_text("0,5,F,U"), 0x40008021u);
  // Bits 1, 7 and 10: commas may be missing, and a small letter counts like a capital.
  EXPECT_EQ(flags_from_text("17a"), 0x482u);
  EXPECT_EQ(flags_from_text("0 & 1%\xFF"
                            "2"),
            3u);
  EXPECT_EQ(flags_from_text(nullptr), 0u);
}

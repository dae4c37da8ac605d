/*
 * Checks that one-byte text survives the way to UTF-8 and back, and that neither input nor upper
 * casing brings in or alters a separator, 0xFD to 0xFF.
 */
#include "platform/code_page.h"

#include <gtest/gtest.h>

TEST(code_page, every_character_but_the_separators_survives_the_way_out_and_back) {
  for (int c = 1; c < 0xFD; c++) {
    const std::string text(1, static_cast<char>(c));
    EXPECT_EQ(from_utf8(to_utf8(text)), text) << c;
  }
  EXPECT_EQ(to_utf8("\x80 M\xFCller"), "€ Müller");
}

TEST(code_page, input_brings_in_no_separator) {
  EXPECT_EQ(from_utf8("ÿýþ漢"), "yyt?");
  EXPECT_EQ(from_utf8("a\xFF\xFC\xC3"), "ay\xFC\xC3");                   // not UTF-8
  EXPECT_EQ(from_utf8("\xC0\x80\xE0\x83\xBF"), "\xC0\x80\xE0\x83\xBF");  // no other spelling either
}

TEST(code_page, upper_case_spares_signs_and_separators) {
  EXPECT_EQ(upper_case['z'], 'Z');
  EXPECT_EQ(upper_case[0xFC], 0xDC);
  // 0x40 and 0x7B are the neighbours just before 'A' and just after 'z'.
  for (int c : {0xDF, 0xF7, 0xFD, 0xFE, 0xFF, 0x40, 0x7B}) EXPECT_EQ(upper_case[c], c);
}

/*
 * Checks how values are laid into pictures and how long text is cut into lines. The picture tests
 * go through shown(), which has format_picture write into a buffer of a given size. The line tests
 * call functions that take one line off the front of a text and leave the rest for the next call.
 * For the measured cut, measure_text is defined here, so the widths do not depend on a real font.
 */
#include "picformat/picformat.h"

#include <gtest/gtest.h>

#include "keyin/keyin.h"

namespace {
// max counts characters without the closing zero, so the buffer has one byte more.
std::string shown(const char* picture, std::initializer_list<const char*> values, int max = 99) {
  const std::unique_ptr<char[]> out(new char[max + 1]);
  return format_picture(max, picture, out.get(), values);
}
}

TEST(pictures, numbers) {
  // Digits without a point fill the places from the right: 1234 in ###^## is 12.34, and 5 is 0.05.
  // A value with its own point keeps its worth and is rounded, as 1.005 to 1.01. The last literal
  // is split because \xFF5 would be read as one escape.
  struct {
    const char *picture, *value, *shown;
  } cases[] = {
      {"###^##", "1234", " 12.34"},
      {"###^##", "5", "  0.05"},
      {"###^##", "0", "  0.00"},
      {"###^##", "", "      "},
      {"###^##", nullptr, "      "},
      {"###^##", "12.3", " 12.30"},  // a decimal text
      {"###^##", "-1234", "-12.34"},
      {"##,###^##", "-123456", "-1,234.56"},
      {"##,###^##-", "-123456", " 1,234.56-"},
      {"##,###^##-", "123456", " 1,234.56 "},
      {"##.####", "8.25", " 8.2500"},
      {"##.##", "1.005", " 1.01"},
      {"^####", "125", ".0125"},
      {"$$##,###^##", "123456", "  $1,234.56"},
      {"$$##,###^##", "-123456", " -$1,234.56"},
      {"$##,###^##", "123456", "$ 1,234.56"},
      {"***,***^##", "1234", "*****12.34"},
      {"#,###^##", "12345678", "123456.78"},  // too wide: without commas, then wider
      {"#,###^##", "1234567", "12345.67"},
      {"####", "12.5", "12.5"},
      {"###", "xxxxxxx", "xxx"},
      {"####", "ab", "  ab"},
      {"No.####, row", "12", "No.  12, row"},
      {"You owe ###^##.", "1234", "You owe  12.34."},
      {"Order \\####", "12", "Order # 12"},
      {"{{r68}}###^##{{#}}", "1234", "{{r68}} 12.34{{#}}"},
      {"###^####%", "50000", "  5.0000%"},
      {"###^##",
       "1234\xFF"
       "5",
       " 12.34"},
  };
  for (auto& c : cases)
    EXPECT_EQ(shown(c.picture, {c.value}), c.shown) << c.picture << " " << (c.value ? c.value : "null");
}

TEST(pictures, texts) {
  // The quotes are places too, so ' /  / ' holds six digits. Values are used in order; a third one
  // for two places is dropped, and a ! without a value stays as text.
  struct {
    const char* picture;
    std::initializer_list<const char*> values;
    const char* shown;
  } cases[] = {
      {"' /  / '", {"123124"}, "12/31/24"},
      {"' /  /   '", {"12312024"}, "12/31/2024"},
      {"' /  / '", {""}, "  /  /  "},
      {"`  -  -   `", {"123456789"}, "123-45-6789"},
      {"'       /   -   '", {"5551234567"}, "     555/123-4567"},
      {"' '' '", {"  1", " 12"}, "  1 12"},
      {"Terms: /----/", {"Net 30 days"}, "Terms: Net 30"},
      {"//|", {"a"}, "a |"},
      {"~: ~", {"one", "two", "three"}, "one: two"},
      {"###^#### !", {"125000", "LB"}, " 12.5000 LB"},
      {"###^## !", {"125"}, "  1.25 !"},
      {"The customer's and the vendor's", {"x"}, "The customer's and the vendor's"},
  };
  for (auto& c : cases) EXPECT_EQ(shown(c.picture, c.values), c.shown) << c.picture;
}

TEST(pictures, never_write_past_the_buffer_nor_show_half_a_number) {
  // The text takes four of the seven characters, and 12.34 does not fit the three that are left,
  // so stars fill them.
  EXPECT_EQ(shown("Sum ###^##", {"1234"}, 7), "Sum ***");
  EXPECT_EQ(shown("##^##", {"123456789"}, 6), "*****");
  EXPECT_EQ(shown("~", {"a long text"}, 6), "a long");
  EXPECT_EQ(shown("abc", {}, 0), "");
  EXPECT_EQ(shown(nullptr, {}), "");
  // Value and output are the same buffer here, so the value has to be read before it is
  // overwritten.
  char text[20] = "123124";
  EXPECT_STREQ(format_picture(19, "' /  / '", text, {text}), "12/31/24");
}

TEST(lines, break_at_blanks_and_line_ends) {
  struct {
    const char* text;
    int width;
    std::vector<std::string> lines;
  } cases[] = {
      {"the quick brown fox", 10, {"the quick", "brown fox"}},
      {"the quick brown", 9, {"the quick", "brown"}},
      {"extraordinary day", 5, {"extra", "ordin", "ary", "day"}},
      {"one\r\ntwo\xFE\nthree", 20, {"one", "two", "", "three"}},
      {"{{c=red}}red{{c=}} and {{b}}blue", 7, {"{{c=red}}red{{c=}} and", "{{b}}blue"}},
      {"a {{open", 3, {"a", "{{o", "pen"}},
      {" leading", 5, {" lead", "ing"}},
      {"ab", 0, {"a", "b"}},
  };
  for (auto& c : cases) {
    // The line buffer is as long as the text, the most one cut can give. The limit of 20 lines
    // ends the loop if a cut takes nothing off.
    std::string text = c.text, line = text;
    std::vector<std::string> lines;
    while (text[0] && lines.size() < 20) lines.push_back(cut_line(text.data(), line.data(), c.width));
    EXPECT_EQ(lines, c.lines) << c.text;

    text = c.text;
    EXPECT_EQ(first_line(text.data(), c.width, 1), c.lines[0]);
  }
}

// Stands in for the real measure: 10 units a character, in the face that was asked for.
int measure_text(int, const char* text, const char* face, int, int size, std::uint32_t) {
  // Any other face is so wide that the expected breaks fail if the face is not passed on.
  return static_cast<int>(std::strlen(text)) * (std::string_view(face) == "ARIAL" ? size : 1000);
}

TEST(lines, break_where_the_measured_width_ends) {
  char text[] = "the quick brown fox", line[20];
  EXPECT_STREQ(cut_line_measured(text, line, 100, "ARIAL", 10), "the quick");
  EXPECT_STREQ(text, "brown fox");
  // Nine characters are exactly 90 units: a line that fills the width still fits.
  EXPECT_STREQ(cut_line_measured(text, line, 90, "ARIAL", 10), "brown fox");
  EXPECT_STREQ(text, "");
  EXPECT_STREQ(cut_line_measured(text, line, 90, "ARIAL", 10), "");
}

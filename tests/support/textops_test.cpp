/*
 * Checks text, number, date, time, list, index key and record helpers, mainly by running tables of
 * inputs against expected results. Byte 0xFF is a separator in much of the data: functions for a
 * single item stop at it as at a terminator, while text_length_list and text_copy_list read on to
 * the null. The text, number and key comparisons share one sign, positive when the first argument
 * sorts before the second. Several tests reuse one buffer from call to call, so the order of their
 * assertions matters. The keyword test also changes the shared current day and has to put it back.
 */
#include "textops/textops.h"

#include <gtest/gtest.h>

#include "global_record.h"
#include "keytrees/keytrees.h"

namespace {
// A buffer of exactly max + 1 bytes on the heap, where the sanitizer sees every byte too far.
class buffer {
 public:
  // The text must have at most max characters, because the copy has no bound of its own. Filling
  // with 'x' first means a function that forgets the terminator leaves visible rubbish instead of
  // a lucky zero.
  explicit buffer(int max, std::string_view text = "") : bytes_(new char[max + 1]), max(max) {
    std::fill_n(bytes_.get(), max + 1, 'x');
    std::copy(text.begin(), text.end(), bytes_.get());
    bytes_[text.size()] = 0;
  }
  operator char*() const { return bytes_.get(); }
  std::string text() const { return bytes_.get(); }

 private:
  std::unique_ptr<char[]> bytes_;

 public:
  const int max;
};

// Reduces a comparison to -1, 0 or 1, so the tests fix only its direction and not its size.
int sign(int v) { return (v > 0) - (v < 0); }
}

TEST(texts, compare_gives_above_zero_when_the_first_sorts_before) {
  // The exact column is case-sensitive, so "a" sorts after "B" there and before it in the other.
  // Letters above 0x7F count as unsigned and fold too: 0xE4 equals 0xC4 without case. A text
  // starting with 0xFF is empty, which is why it sorts before "\x01".
  struct {
    const char *a, *b;
    int exact, any_case;
  } cases[] = {
      {"A", "B", 1, 1},
      {"B", "A", -1, -1},
      {"AB", "ABC", 1, 1},
      {"a", "B", -1, 1},
      {"same\xFF"
       "1",
       "same", 0, 0},
      {nullptr, "", 0, 0},
      {"Z", "\xC4", 1, 1},
      {"\xE4", "\xC4", -1, 0},
      {"\xFE", "\xFD", -1, -1},
      {"\xFF", "\x01", 1, 1},
  };
  for (auto& c : cases) {
    EXPECT_EQ(sign(text_compare(c.a, c.b)), c.exact) << c.a << " " << c.b;
    EXPECT_EQ(sign(text_compare_nocase(c.a, c.b)), c.any_case) << c.a << " " << c.b;
  }
  EXPECT_EQ(text_compare_n("SMITH", "SMYTH", 2), 0);
  EXPECT_GT(text_compare_n("SMITH", "SMYTH", 3), 0);
  EXPECT_EQ(text_compare_n_nocase("smi", "SMITH", 3), 0);
}

TEST(texts, items_end_at_the_separator_and_lists_do_not) {
  // The literal is split because a hex escape takes every hex digit that follows; joined, the C
  // would become part of the escape. Other literals here are split for the same reason.
  const char* field =
      "A,B\xFF"
      "C";
  buffer out(9);
  EXPECT_EQ(text_length(field), 3);
  EXPECT_EQ(text_length_list(field), 5);
  EXPECT_STREQ(text_copy_max(out, field, out.max), "A,B");
  // Appending takes only the first item of its source, so D arrives and E does not.
  EXPECT_STREQ(text_append_max(out,
                               "D\xFF"
                               "E",
                               out.max),
               "A,BD");
  EXPECT_STREQ(text_copy_list(out, field, out.max), field);
  EXPECT_EQ(*text_last_char(out), 'B');
  EXPECT_EQ(*text_last_char(nullptr), 0);
  EXPECT_EQ(list_shares_item(field, "C"), 0);

  buffer padded(14, "  one  \xFF two ");
  EXPECT_STREQ(text_trim(padded), "one\xFF two ");
  buffer names(9,
               "m\xFCller\xFF"
               "b");
  EXPECT_STREQ(text_upper(names),
               "M\xDCLLER\xFF"
               "B");
}

TEST(texts, nothing_passes_a_buffer) {
  const char* long_text = "an over-long text";
  // A limit of 0 leaves room for the terminator alone, so every result must then be empty. Text is
  // cut at the limit, but a number that does not fit becomes a row of stars, since a cut number
  // would look like a valid smaller one.
  for (int max : {0, 1, 5}) {
    buffer out(max);
    const std::string cut(long_text, max);
    EXPECT_EQ(text_copy_max(out, long_text, max), cut);
    EXPECT_EQ(text_append_max(out, long_text, max), cut);
    EXPECT_EQ(text_copy_list(out, long_text, max), cut);
    EXPECT_EQ(text_fit(long_text, 99, out, max), cut);
    EXPECT_EQ(text_get_token(long_text, ';', 1, out, max), cut);
    EXPECT_EQ(num_long_to_text(-1234567, out, max), std::string(max, '*'));
    EXPECT_EQ(num_double_to_text(1e300, out, max), std::string(max, '*'));
    EXPECT_EQ(num_amount_to_check_text(123456, out, max), std::string(max, '*'));
    // Six characters never fit here, and an item is refused whole instead of being cut.
    EXPECT_EQ(list_add_item(out, max, "ABCDEF"), 0);
  }
  EXPECT_EQ(text_copy_max(nullptr, "x", 1), nullptr);
  buffer padded(4);
  EXPECT_STREQ(text_fit("ab", 4, padded, 4), "ab  ");
}

TEST(texts, source_and_target_may_overlap) {
  // Each step works on the result of the one before. The last copy moves the text one byte to the
  // right within itself, where a plain forward copy would overwrite characters before reading
  // them; its limit is 19 because the target starts one byte later.
  buffer text(20, "abcdef");
  EXPECT_STREQ(text_copy_max(text, text + 2, 20), "cdef");
  EXPECT_STREQ(text_append_max(text, text, 20), "cdefcdef");
  EXPECT_STREQ(text_copy_max(text + 1, text, 19), "cdefcdef");
}

TEST(texts, searching) {
  // Positions count from 1, which leaves 0 to mean not found. An empty search text is found at 1,
  // and a match beyond the separator does not count.
  EXPECT_EQ(text_find("WH1,WH2", "WH2"), 5);
  EXPECT_EQ(text_find("WH1\xFFWH2", "WH2"), 0);
  EXPECT_EQ(text_find("abc", ""), 1);
  EXPECT_EQ(text_find("ab", "abc"), 0);
  EXPECT_EQ(text_find("aab", "ab"), 2);
  EXPECT_EQ(text_find_nocase("Gr\xFCner M\xDCller", "m\xFCL"), 8);
  EXPECT_EQ(text_find_char("a.b.c", '.'), 2);
  EXPECT_EQ(text_hash(""), 0u);
  EXPECT_EQ(text_hash("a\xFF"), 0xE40C292Cu);
}

TEST(texts, wildcards) {
  // 0 is a match. 1 and -1 tell that the text sorts after or before the fixed part ahead of the
  // first wildcard: for "12?5", "1300" gives 1 and "1100" gives -1. 2 means that this part agrees
  // but the rest does not, as with "1200". For "*a?" the star has to pass the earlier a's of
  // "banana!" to reach the last.
  struct {
    const char *pattern, *text;
    int result;
  } cases[] = {
      {"SM*", "smith", 0}, {"*", "", 0},           {"12?5", "1235", 0},   {"12?5", "1200", 2},
      {"12?5", "1300", 1}, {"12?5", "1100", -1},   {"12?5", "12", 2},     {"SMI*", "SM", -1},
      {"19", "1999", 2},   {"a*b*c", "aXbbXc", 0}, {"a*b*c", "aXbbX", 2}, {"*a?", "banana!", 0},
      {"", "x", 2},        {"x", "", -1},
  };
  for (auto& c : cases) EXPECT_EQ(text_match_wild(c.pattern, c.text), c.result) << c.pattern << " " << c.text;
}

TEST(texts, editing) {
  buffer name(20,
              "SMITH*\xFF"
              "2");
  // Negative positions count from the end of the first item: in "SMITH*", -2 is the H.
  EXPECT_STREQ(text_remove_at(name, -2),
               "SMIT*\xFF"
               "2");
  EXPECT_STREQ(text_remove_at(name, 1),
               "MIT*\xFF"
               "2");
  // The item now has four characters, so 5 and -5 lie just outside and change nothing. INT32_MIN
  // has no positive counterpart, so it checks that the position is not simply negated.
  for (int outside : {0, 5, -5, INT32_MIN})
    EXPECT_STREQ(text_remove_at(name, outside),
                 "MIT*\xFF"
                 "2");
  // Replacement covers the whole list, so it can turn the separator itself into a comma.
  EXPECT_STREQ(text_replace_char(name, '\xFF', ','), "MIT*,2");
  EXPECT_STREQ(text_remove_char(name, '*'), "MIT,2");

  buffer token(9);
  // Empty tokens are counted, which makes c the fourth. The token also ends at 0xFF.
  EXPECT_STREQ(text_get_token("a;b;;c\xFF;d", ';', 4, token, 9), "c");
  EXPECT_STREQ(text_get_token("a;b", ';', 3, token, 9), "");
}

TEST(texts, device_bytes) {
  // Numbers win over single characters, so "7" is byte 7 and not the digit's code. Blanks around a
  // name are ignored, yet a lone blank stands for itself. Unknown names and values above 255 give
  // 0, and 0xFE ends the text here as well.
  struct {
    const char* text;
    int byte;
  } cases[] = {{"27", 27},
               {"esc", 27},
               {"DEL", 127},
               {"E", 'E'},
               {" ", ' '},
               {" CR ", 13},
               {"7", 7},
               {"", 0},
               {"256", 0},
               {"WHAT", 0},
               {"10\xFE"
                "2",
                10},
               {"99999999999999", 0}};
  for (auto& c : cases) EXPECT_EQ(text_to_byte(c.text), c.byte) << c.text;
}

TEST(numbers, reading) {
  // The value comes from the longest readable start, while the flag demands that the whole item is
  // a plain number. "1/2" therefore gives 0.5 but is no number. Commas count only between proper
  // groups of three: "1,2" stops at 1 and "1234,567" at 1234. A value with too many digits gives
  // 0.
  struct {
    const char* text;
    double value;
    bool number;
  } cases[] = {
      {"12.5", 12.5, true},
      {" -3 ", -3, true},
      {"", 0, false},
      {"x", 0, false},
      {"1,234.50", 1234.5, true},
      {"1,234,567", 1234567, true},
      {"12.50-", -12.5, true},
      {"1/2", 0.5, false},
      {"-1/4", -0.25, false},
      {"1,2", 1, false},
      {"1234,567", 1234, false},
      {"12/31/24", 12, false},
      {"5-LB", 5, false},
      {"+.5", .5, true},
      {".", 0, false},
      {"-", 0, false},
      {"12.5\xFF"
       "9",
       12.5, true},
      {"0.1234567890123456789", 0.1234567890123456789, true},
      {"123456789012345678", 123456789012345678.0, true},
      {"7 bags", 7, false},
      {"\xE4", 0, false},
      {"99999999999999999999999999999999999999999999999999", 0, false},
  };
  for (auto& c : cases) {
    EXPECT_EQ(num_text_to_double(c.text), c.value) << c.text;
    EXPECT_EQ(text_is_number(c.text) != 0, c.number) << c.text;
  }
  EXPECT_EQ(num_text_to_long("12.9"), 12);
  EXPECT_EQ(num_text_to_long(" -3"), -3);
  // Unlike the double reader, the whole-number reader stops at a comma.
  EXPECT_EQ(num_text_to_long("1,234"), 1);
  EXPECT_EQ(num_text_to_long(nullptr), 0);
  EXPECT_EQ(num_text_to_long("-9223372036854775808"), INT64_MIN);
  EXPECT_EQ(num_text_to_long("9223372036854775808"), INT64_MAX);
  // The limits span both 16-bit ranges: the unsigned maximum above and the signed minimum below.
  EXPECT_EQ(num_text_to_short("70000"), 65535);
  EXPECT_EQ(num_text_to_short("-70000"), -32768);
}

TEST(numbers, typed_texts_become_fixed_ones_without_losing_a_digit) {
  // Scaling moves the decimal point right by the given places and rounds halves away from zero on
  // the decimal digits. "1.005" with 2 places is 100.5 and becomes 101, though the nearest double
  // lies slightly below. 9007199254740993 is 2^53 + 1, which a double cannot hold. A result
  // rounded to zero loses its minus, and an empty text stays empty.
  struct {
    const char* text;
    int decimals;
    const char* fixed;
  } cases[] = {
      {"12.5", 4, "125000"},
      {".5", 2, "50"},
      {"1250", 2, "125000"},
      {"", 2, ""},
      {"0", 4, "0"},
      {"1.005", 2, "101"},
      {"-1.005", 2, "-101"},
      {"9.995", 2, "1000"},
      {"-0.001", 2, "0"},
      {"1/3", 4, "3333"},
      {"2/3", 2, "67"},
      {"-1/2", 0, "-1"},
      {"1,234.5", 2, "123450"},
      {"abc", 2, "0"},
      {"0.05", 2, "5"},
      {"90071992547409.93", 2, "9007199254740993"},
      {"12.5\xFF"
       "7",
       2,
       "1250\xFF"
       "7"},
      {"99.5", 0, "100"},
  };
  for (auto& c : cases) {
    buffer text(24, c.text);
    EXPECT_STREQ(num_text_scale_up(text, c.decimals, 24), c.fixed) << c.text;
  }
  buffer tight(4, "1250");
  EXPECT_STREQ(num_text_scale_up(tight, 2, 4), "****");
}

TEST(numbers, fixed_texts_become_readable) {
  // The second call works on the output of the first: "50000" becomes "5.0000" and then "5".
  // Without a point no zeros are dropped, so "125000" stays whole, and a text that already has a
  // point is not scaled again.
  struct {
    const char* text;
    int decimals;
    const char *decimal, *short_form;
  } cases[] = {
      {"1234", 2, "12.34", "12.34"},
      {"-5", 2, "-0.05", "-0.05"},
      {"", 2, "", ""},
      {"50000", 4, "5.0000", "5"},
      {"125000", 0, "125000", "125000"},
      {"0", 6, "0.000000", "0"},
      {"12.5", 2, "12.5", "12.5"},
      {"100\xFF"
       "1",
       1,
       "10.0\xFF"
       "1",
       "10\xFF"
       "1"},
  };
  for (auto& c : cases) {
    buffer text(12, c.text);
    EXPECT_STREQ(num_text_scale_down(text, c.decimals, 12), c.decimal);
    EXPECT_STREQ(num_text_trim_zeros(text), c.short_form);
  }
}

TEST(numbers, writing) {
  buffer out(80);
  EXPECT_STREQ(num_long_to_text(INT64_MIN, out, 80), "-9223372036854775808");
  EXPECT_STREQ(num_double_to_text(12.5, out, 80), "12.500000");
  EXPECT_STREQ(num_double_to_text(-1e-9, out, 80), "0.000000");
  // In binary 19.99 * 100 falls just short of 1999 and 1.005 * 100 just short of 100.5, so
  // rounding must allow for that tiny error.
  EXPECT_STREQ(num_double_to_whole_text(19.99 * 100, out, 80), "1999");
  EXPECT_STREQ(num_double_to_whole_text(1.005 * 100, out, 80), "101");
  EXPECT_STREQ(num_double_to_whole_text(-2.5, out, 80), "-3");
  EXPECT_STREQ(num_double_to_whole_text(-0.2, out, 80), "0");
  EXPECT_STREQ(num_double_to_whole_text(1e18, out, 80), "1000000000000000000");
  // Amounts are in hundredths. When the words do not fit, the digits are written instead, as in
  // the limit of 8 below, and a negative amount gives an empty text.
  EXPECT_STREQ(num_amount_to_check_text(123456, out, 80), "One Thousand Two Hundred Thirty-Four and 56/100");
  EXPECT_STREQ(num_amount_to_check_text(5, out, 80), "Zero and 05/100");
  EXPECT_STREQ(num_amount_to_check_text(100'000'019'00, out, 80), "One Hundred Million Nineteen and 00/100");
  EXPECT_STREQ(num_amount_to_check_text(-1, out, 80), "");
  EXPECT_STREQ(num_amount_to_check_text(123456, out, 8), "1,234.56");
  buffer longest(400);
  num_amount_to_check_text(77'777'777'777'777'777'77, longest, 400);
  EXPECT_TRUE(longest.text().starts_with("Seventy-Seven Quadrillion Seven Hundred Seventy-Seven Trillion "));
}

TEST(numbers, compare_by_value) {
  struct {
    const char *a, *b;
    int result;
  } cases[] = {{"9", "10", 1},   {"10.50", "10.5", 0}, {"", "0", 0},       {"-2", "1", 1}, {"-2", "-1", 1},
               {"1/2", ".5", 0}, {"1,000", "999", -1}, {"0.05", "0.1", 1}, {"-0", "0", 0}};
  for (auto& c : cases) EXPECT_EQ(num_text_compare(c.a, c.b), c.result) << c.a << " " << c.b;
}

TEST(numbers, a_document_number_continues_only_its_own_series) {
  // Only the difference of two converted numbers is checked: 1 means the direct successor. A
  // different leading letter must put the values at least 100 apart, so X7 cannot pass for a
  // neighbour of A99.
  const auto step = [](const char* filed, const char* next) {
    return num_docno_to_long(filed) - num_docno_to_long(next);
  };
  EXPECT_EQ(step("A100 ", "A99"), 1u);
  EXPECT_EQ(step("202401150002", "202401149999"), 3u);
  EXPECT_GE(step("X7", "A99"), 100u);
}

TEST(dates, texts_and_day_numbers) {
  // Days run from 61 (March 1, 1900) to 65535 (June 4, 2079), the top of 16 bits, and 0 means no
  // date. Two-digit years from 80 belong to the 1900s and lower ones to the 2000s: "010180" is
  // 1980, "010179" is 2079. Without separators six or eight digits are needed, and both separators
  // must be alike.
  struct {
    const char* text;
    int day;
  } cases[] = {{"01012000", 36526}, {"123124", 45657}, {"12/31/2024", 45657}, {" 1/5/25 ", 45662},
               {"02/30/2024", 0},   {"", 0},           {"03011900", 61},      {"02281900", 0},
               {"06042079", 65535}, {"06052079", 0},   {"010180", 29221},     {"010179", 65381},
               {"1-5-25", 45662},   {"1/5-25", 0},     {"12312", 0},          {"123124x", 0},
               {"12/31/024", 0},    {"022924", 45351}, {"022923", 0},         {"1231", 0}};
  for (auto& c : cases) EXPECT_EQ(date_text_to_day(c.text), c.day) << c.text;
  char out[9];
  // Every valid day must survive the trip to text and back. ASSERT ends the test at the first
  // failure instead of reporting thousands.
  for (int day = 61; day <= 65535; day++) ASSERT_EQ(date_text_to_day(date_day_to_mmddyyyy(day, out)), day);
  EXPECT_STREQ(date_day_to_mmddyy(45657, out), "123124");
  EXPECT_STREQ(date_day_to_mmddyy(0, out), "");
}

TEST(dates, keywords_count_from_today) {
  std::atomic<std::uint16_t>& today = get_global_record()->today;
  const std::uint16_t before = today;
  char date[9];
  // The 31st of January in a leap year makes the month arithmetic hard: the next month is shorter,
  // and the previous one lies in another year. TODAY+30 passes February 29 and lands on March 1.
  today = date_text_to_day("01312024");
  struct {
    const char *keyword, *date;
  } cases[] = {
      {"ENM", "02292024"},    {"[enm]", "02292024"}, {"BTM", "01012024"},        {"ELM", "12312023"},
      {"BNY", "01012025"},    {"ETY", "12312024"},   {"TODAY", "01312024"},      {"[TODAY+30]", "03012024"},
      {"BTM -1", "12312023"}, {"XNM", ""},           {"[12312024]", "12312024"}, {"", ""},
      {"TODAY+x", ""},        {"TOMORROW", ""}};
  for (auto& c : cases)
    EXPECT_STREQ(date_day_to_mmddyyyy(date_keyword_to_day(c.keyword), date), c.date) << c.keyword;
  // Failed EXPECTs do not leave the test, so the shared day is restored even then.
  today = before;
}

TEST(times, of_day) {
  // Without a or p the text is read on a 24-hour clock, and one or two digits are hours alone. A
  // leading P wins over a trailing a, and p adds nothing to hours already past noon, so "1330p" is
  // 810. Invalid texts give 0, the same as midnight.
  struct {
    const char* text;
    int minutes;
  } cases[] = {{"0930a", 570}, {"0430p", 990},    {"1200a", 0},    {"1200p", 720}, {"8", 480},
               {"930", 570},   {"9:30 PM", 1290}, {"P0430a", 990}, {"1330p", 810}, {"1130 p", 1410},
               {"2330", 1410}, {"8.05", 485},     {"2400", 0},     {"0960a", 0},   {"a", 0},
               {"", 0},        {"12345", 0}};
  for (auto& c : cases) EXPECT_EQ(time_text_to_minutes(c.text), c.minutes) << c.text;
  char out[6];
  EXPECT_STREQ(time_minutes_to_text(570, out), "0930a");
  EXPECT_STREQ(time_minutes_to_text(810, out), "0130p");
  EXPECT_STREQ(time_minutes_to_text(0, out), "1200a");
}

TEST(lists, hold_whole_items) {
  EXPECT_TRUE(list_shares_item("NSD, ndp", "NDP"));
  EXPECT_TRUE(list_shares_item("NDP", "A,NDP"));
  EXPECT_FALSE(list_shares_item("ABC", "A"));
  EXPECT_FALSE(list_shares_item("A,,B", ","));
  buffer list(8);
  EXPECT_TRUE(list_add_item(list, 8, "0,4"));
  // Items are judged one by one: 4 is already there, LONGER would exceed 8 characters, and 5 still
  // fits. The result tells whether anything was added.
  EXPECT_TRUE(list_add_item(list, 8, "4,LONGER,5"));
  EXPECT_STREQ(list, "0,4,5");
  EXPECT_FALSE(list_add_item(list, 8, "5"));
  buffer codes(20,
               "A,B,a,C, A\xFF"
               "A");
  EXPECT_TRUE(list_remove_items(codes, "A,D"));
  EXPECT_STREQ(codes,
               "B,C\xFF"
               "A");
  EXPECT_FALSE(list_remove_items(codes, "A"));
  // The list is also its own argument, so the items to remove must not be lost while it shrinks.
  // What follows the separator stays.
  EXPECT_TRUE(list_remove_items(codes, codes));
  EXPECT_STREQ(codes,
               "\xFF"
               "A");
}

// Keys

namespace {
// The segments must fit the array in index_data, since the copy does not check. The key length is
// the plain sum of the lengths, which tests replace where that is wrong.
index_data index_over(std::initializer_list<index_segment> segments) {
  index_data data{};
  std::copy(segments.begin(), segments.end(), data.segments);
  for (const index_segment& s : segments) data.key_length += s.length;
  return data;
}
// The handle only points at the caller's data, which must therefore outlive it.
mem_block handle_of(index_data& data) {
  mem_block handle{};
  handle.data = reinterpret_cast<std::uint8_t*>(&data);
  return handle;
}
// Builds the raw bytes of a key: strings without their terminator, other values exactly as they
// lie in memory.
template <class... parts>
std::string key(parts... values) {
  std::string bytes;
  const auto add = [&](auto v) {
    if constexpr (std::is_same_v<decltype(v), const char*>)
      bytes += v;
    else
      bytes.append(reinterpret_cast<const char*>(&v), sizeof v);
  };
  (add(values), ...);
  return bytes;
}
}

TEST(keys, sort_segment_by_segment_by_value) {
  using namespace segment_type;
  using u16 = std::uint16_t;
  using i64 = std::int64_t;
  // Several pairs would come out wrong in a plain byte comparison. On a little-endian machine 255
  // is stored as FF 00 and 256 as 00 01, so the smaller one has the larger first byte. 40000 must
  // count as unsigned, -1 as signed, and NaN sorts after numbers.
  struct {
    std::initializer_list<index_segment> segments;
    std::string low, high;
  } cases[] = {
      {{{1, text, 10}}, key("SMITH,JOHN"), key("SMITH,JOHO")},
      {{{1, text, 4}, {2, text | upper_case, 8}},
       key("ABCDABCDEFGH"),
       key("ABCD\xC4"
           "BCDEFGH")},
      {{{1, text, 3}, {2, date, 2}}, key("ABC", u16{255}), key("ABC", u16{256})},
      {{{1, word, 2}, {2, text, 2}}, key(u16{1}, "zz"), key(u16{40000}, "aa")},
      {{{1, long_word, 4}}, key(-1), key(1)},
      {{{1, fixed64, 8}}, key(i64{-500}), key(i64{255})},
      {{{1, float64, 8}}, key(-1.5), key(0.25)},
      {{{1, float32, 4}}, key(1.5f), key(std::numeric_limits<float>::quiet_NaN())},
      {{{1, text, 200}}, std::string(200, 'a'), key(std::string(199, 'a').c_str(), 'b')},
      {{{1, text, 12}, {2, word, 2}, {3, text, 2}},
       key("aaaaaaaaaaaa", u16{7}, "ab"),
       key("aaaaaaaaaaaa", u16{7}, "ac")},
  };
  for (auto& c : cases) {
    index_data data = index_over(c.segments);
    mem_block handle = handle_of(data);
    // The unprepared pass has to come first; both passes must give the same order.
    for (bool prepared : {false, true}) {
      if (prepared) prepare_key_order(&handle);
      EXPECT_EQ(key_compare(c.low.data(), c.high.data(), &handle), 1);
      EXPECT_EQ(key_compare(c.high.data(), c.low.data(), &handle), -1);
      EXPECT_EQ(key_compare(c.high.data(), c.high.data(), &handle), 0);
    }
  }
}

TEST(keys, bit_kinds_take_one_byte_and_a_damaged_definition_reads_no_further_than_the_key) {
  index_data bits = index_over({{1, segment_type::bit_of_32, 31}, {2, segment_type::date, 2}});
  // The sum would be 33, because 31 was counted as a length although the bit takes one byte. The
  // dates thus start at the second byte, 256 against 255, and the first key sorts after.
  bits.key_length = 4;
  mem_block handle = handle_of(bits);
  prepare_key_order(&handle);
  EXPECT_EQ(key_compare("\1\0\1\0", "\1\377\0\0", &handle), -1);

  index_data damaged = index_over({{1, segment_type::text, 60000}, {2, segment_type::text, 60000}});
  damaged.key_length = 10;
  handle = handle_of(damaged);
  prepare_key_order(&handle);
  // Both keys are exactly 10 bytes on the heap, so following the claimed 60000 would be a read the
  // sanitizer can catch.
  const std::vector<char> a(10, 'a'), b(10, 'a');
  EXPECT_EQ(key_compare(a.data(), b.data(), &handle), 0);
}

TEST(records, a_word_is_found_in_any_field) {
  std::vector<std::uint8_t> image(24);
  // The explicit length is needed because the text contains nulls; 19 includes the literal's own
  // terminator.
  for (char c : std::string_view("100\0M\xFCller\xFF"
                                 "Seeds\0\0",
                                 19))
    image.push_back(c);
  const auto put = [&](int at, std::int32_t v) { std::memcpy(&image[at], &v, 4); };
  put(0, static_cast<std::int32_t>(image.size()));
  put(20, 24);
  mem_block record{};
  block_header header{&record, static_cast<std::int32_t>(image.size()), 0};
  record.header = &header;
  // The pointer is taken after the last push_back, since growing the vector may move its bytes.
  // Later puts change the image in place, so the record sees them.
  record.data = record.record = image.data();
  EXPECT_TRUE(record_holds_text(&record, "M\xDCLL"));
  EXPECT_TRUE(record_holds_text(&record, "seeds"));
  EXPECT_TRUE(record_holds_text(&record, ""));
  // "ler" ends one item and "Seeds" begins the next, so a match must not run across the separator.
  EXPECT_FALSE(record_holds_text(&record, "lers"));
  EXPECT_FALSE(record_holds_text(nullptr, "a"));
  // The value at byte 20 says where the text begins. -1 lies before the 43-byte image, 25000
  // beyond it, and 0 on the length at its start; each must give no match.
  for (std::int32_t damage : {-1, 0, 25000}) {
    put(20, damage);
    EXPECT_FALSE(record_holds_text(&record, "seeds"));
  }
}

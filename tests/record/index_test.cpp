/*
 * Turns records into index keys and compares them byte for byte, then drives the index trees:
 * adding, deleting, stepping, cursors, wildcard searches, building anew, damaged blocks and two
 * processes at once. The key tests need no database, as they parse an index definition in memory.
 * The others get a fresh file for each test, in which define makes a table with its indexes before
 * add stores records, or they use an index from ixtemp in temporary_slot. Results are compared
 * with a sorted container or a written-out list. Messages gather in one shared vector, which SetUp
 * empties.
 */
#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

#include <map>
#include <random>
#include <set>

#include "corekit/corekit.h"
#include "dataset/dataset.h"
#include "global_record.h"
#include "record/databases.h"
#include "record/index_tree.h"
#include "slotio/slotio.h"

// Messages are collected instead of shown.
static std::vector<std::string> messages;
int show_alert(std::uint32_t, const char* text) {
  messages.push_back(text);
  return 0;
}
void register_version(const char*, const char*) {}

namespace {
using namespace segment_type;
constexpr int things = 40;

// "1:16392:10;-2:2:2", as in a table's definition.
mem_block* index_of_segments(const std::string& segments) {
  record_buffer* definition = rcalc(1, 1);
  occ_put_text(definition, 11, 1, segments.c_str());
  put_fixed_int(definition, -6, 2, things);
  mem_block* index = ixopen_def(definition, 1);
  mem_free(definition);
  return index;
}

std::string segment(int field, int type, int length, const char* codes = "") {
  return std::to_string(field) + ':' + std::to_string(type) + ':' + std::to_string(length) +
         (*codes ? ':' + std::string(codes) : "");
}

std::string number(std::uint64_t value, int bytes) {
  return std::string(reinterpret_cast<const char*>(&value), bytes);
}

std::vector<std::string> keys(const record_buffer* r, const std::string& segments) {
  mem_block* index = index_of_segments(segments);
  // keys_of lays the elements end to end, each of key_length bytes plus 8 for the record's
  // address. Only the significant bytes are returned, so neither the address nor any filling
  // before it enters the comparison.
  std::vector<std::uint8_t> elements;
  keys_of(r, index, elements);
  const int length = index_of(index).significant, size = index_of(index).key_length + 8;
  std::vector<std::string> result;
  for (std::size_t at = 0; at < elements.size(); at += size)
    result.emplace_back(reinterpret_cast<const char*>(&elements[at]), length);
  mem_free(index);
  return result;
}
}

// Blanks are dropped unless kept, and short text is filled up with zeros: "Smith, J" becomes
// SMITH,J and three zeros. A date becomes a day count, 45657 for 31 December 2024, and an address
// loses its lowest bit. For the bit segments the length is the number of the bit, from 0: -12 ends
// in the bits 0100, so bit 2 gives 1 and bit 3 gives 0.
TEST(keys, hold_each_kind_of_segment) {
  record_buffer* r = rcalc(1, things);
  put_fixed_int(r, -4, 2, 0x0103);
  occ_put_text(r, 1, 1, "Smith, J");
  occ_put_text(r, 2, 1, "-12");
  occ_put_text(r, 3, 1, "12312024");
  occ_put_text(r, 4, 1, "2.5");
  occ_put_text(r, 5, 1, "0,B");
  occ_put_text(r, 6, 1, "\xD6zdemir");
  occ_put_value(r, 7, 1, 0x12345);
  const float small = 2.5f;
  const double large = 2.5;
  const struct {
    std::string segments, key;
  } cases[] = {
      {segment(1, text | upper_case, 10), std::string("SMITH,J\0\0\0", 10)},
      {segment(1, text, 4), "Smit"},
      {segment(1, text | keep_blanks, 8), "Smith, J"},
      {segment(6, text | upper_case, 7), "\xD6ZDEMIR"},
      {segment(2, byte, 1), "\xF4"},
      {segment(2, word, 2), number(-12ull, 2)},
      {segment(2, long_word, 4), number(-12ull, 4)},
      {segment(2, fixed64, 8), number(-12ull, 8)},
      {segment(4, float32, 4), std::string(reinterpret_cast<const char*>(&small), 4)},
      {segment(4, float64, 8), std::string(reinterpret_cast<const char*>(&large), 8)},
      {segment(3, date, 2), number(45657, 2)},
      {segment(7, address, 8), number(0x12344, 8)},
      {segment(2, bit_of_16, 2), number(1, 1)},
      {segment(2, bit_of_32, 3), number(0, 1)},
      {segment(2, bit_of_64, 63), number(1, 1)},
      {segment(5, codes, 1, "A,B"), number(1, 1)},
      {segment(5, codes, 1, "A,1"), number(0, 1)},
      {segment(-4, word, 2), number(0x0103, 2)},
      {segment(-4, bit_of_16, 8), number(1, 1)},
      {segment(-4, codes, 1, "2,3"), number(0, 1)},
      {segment(-4, codes, 1, "1,3"), number(1, 1)},
      {segment(8, text, 3) + ';' + segment(-4, word, 2), std::string("\0\0\0", 3) + number(0x0103, 2)},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.segments);
    EXPECT_EQ(keys(r, c.segments), std::vector<std::string>{c.key});
  }
  // An empty required segment leaves the record without a key. Zero counts as empty: 0x0103 has
  // bits 0, 1 and 8 set, so bit 4 is 0 and no key comes out.
  EXPECT_TRUE(keys(r, segment(8, text | required, 3)).empty());
  EXPECT_TRUE(keys(r, segment(-4, bit_of_16 | required, 4)).empty());
  mem_free(r);
}

TEST(keys, come_from_every_line_and_every_word) {
  record_buffer* r = rcalc(1, things);
  occ_put_text(r, 1, 0,
               "ANN\xFF\xFF"
               "BOB");
  occ_put_text(r, 2, 1, "Smith, John & Co.");
  occ_put_text(r, 3, 0, "John Smithson (old)\xFFSmith");
  for (int line : {1, 3}) occ_put_value(r, 4, line, line * 2);
  using list = std::vector<std::string>;
  // The byte FF parts the lines, so field 1 has three, the second empty. With required that one is
  // passed over but still counted, hence the numbers 1 and 3; without required it gives a key of
  // zeros.
  EXPECT_EQ(keys(r, segment(1, text | each_occurrence | required, 3) + ';' + segment(0, sub_number, 2)),
            (list{"ANN" + number(1, 2), "BOB" + number(3, 2)}));
  EXPECT_EQ(keys(r, segment(1, text | each_occurrence, 3)), (list{"ANN", std::string(3, 0), "BOB"}));
  EXPECT_EQ(keys(r, segment(4, address | each_occurrence | required, 8)), (list{number(2, 8), number(6, 8)}));
  EXPECT_TRUE(keys(r, segment(9, text | each_occurrence, 3)).empty());

  const auto words = [&](const std::string& segments) {
    list result;
    for (const std::string& key : keys(r, segments)) result.push_back(key.c_str());
    return result;
  };
  EXPECT_EQ(words(segment(2, text | each_word, 10)), (list{"SMITH", "JOHN", "&", "CO."}));
  // Cut to five letters, Smithson and the Smith of the second line make the same key, which is
  // entered once. The brackets fall away, and letters become capitals even without upper_case.
  EXPECT_EQ(words(segment(3, text | each_word, 5)), (list{"JOHN", "SMITH", "OLD"}));
  mem_free(r);
}

// A database with one table, whose indexes are made as in a company.
struct a_table : testing::Test {
  void SetUp() override {
    messages.clear();
    path = testing::TempDir() + "index_test." + std::to_string(getpid());
    disk_remove(path.c_str());
    ASSERT_TRUE(make_database(path.c_str()));
    db = kelopen(path.c_str());
    ASSERT_GT(db, 0);
    for (int n : {1, 2}) mem_free(ixbuild(db, 1, nullptr, n, "DD"));
  }
  void TearDown() override {
    kelclose(db);
    disk_remove(path.c_str());
  }
  void define(const std::vector<std::string>& indexes) {
    record_buffer* d = rcalc(db, 1);
    put_fixed_int(d, -2, 2, 2);
    put_fixed_int(d, -6, 2, things);
    occ_put_text(d, 1, 1, "THINGS");
    // Line n + 1 of field 11 describes index n + 1, so an empty string keeps its number without an
    // index: a later test can't open index 3 but opens 4.
    for (std::size_t n = 0; n < indexes.size(); n++)
      occ_put_text(d, 11, static_cast<int>(n + 1), indexes[n].c_str());
    for (std::size_t n = 0; n < indexes.size(); n++)
      mem_free(ixbuild(db, things, d, static_cast<int>(n + 1), "THINGS"));
    ASSERT_GT(rcwrtd(db, d), 0u);
  }
  mlDMA add(const std::string& code, const std::string& name) {
    record_buffer* r = rcalc(db, things);
    occ_put_text(r, 1, 1, code.c_str());
    occ_put_text(r, 2, 1, name.c_str());
    return rcwrtd(db, r);
  }
  // s carries the place from call to call, so the same structure has to serve the whole loop. A
  // key is read up to its first zero, so the next segment shows only when the text fills its own.
  std::vector<std::string> found(mem_block* index, const char* pattern) {
    std::vector<std::string> result;
    wildcard_search s;
    s.index = index;
    std::strcpy(s.text, pattern);
    while (idxwld(db, &s)) result.emplace_back(reinterpret_cast<const char*>(s.key));
    return result;
  }
  tree_survey survey(mem_block* index) {
    return peek(db, [&](view& v) { return survey_tree(v, index); });
  }
  std::string path;
  int db = 0;
};

// An element takes 28 bytes, 20 of key and 8 of address. The rising M series goes in front of all
// of N, so it never reaches the end of the tree. The 2000 elements may use at most 4000 /
// in_a_block blocks, about half full on average; cutting each overflowing block in two halves
// would leave too many behind.
TEST_F(a_table, a_series_of_numbers_in_front_of_another_fills_its_blocks) {
  const index_segment segments[] = {{0, text | upper_case, 20, {}}};
  const record_ptr index(ixtemp(segments, 1));
  constexpr int each = 1000, in_a_block = room_in_block / 28;
  for (const char* series : {"N", "M"})
    for (int n = 0; n < each; n++) {
      std::uint8_t element[most_key_bytes + 8] = {};
      put_key_text(element, index.get(), 1, (series + std::to_string(each + n)).c_str());
      ASSERT_TRUE(ixela(1, index.get(), element));
    }
  const tree_survey found = peek(temporary_slot, [&](view& v) { return survey_tree(v, index.get()); });
  EXPECT_FALSE(found.wrong);
  EXPECT_LE(found.blocks.size(), 4u * each / in_a_block);
}

TEST_F(a_table, is_searched_as_a_sorted_list_would_be) {
  const index_segment segments[] = {{0, text | upper_case, 9, {}}, {0, long_word, 4, {}}};
  mem_block* index = ixtemp(segments, 2);
  ASSERT_TRUE(index);
  const int size = index_of(index).key_length + 8;
  // compare_elements gives more than 0 when its second element is the later one. The set sorts by
  // this same function, which makes it a model of the tree.
  const auto before = [&](const std::string& a, const std::string& b) {
    return compare_elements(index_of(index), reinterpret_cast<const std::uint8_t*>(a.data()),
                            reinterpret_cast<const std::uint8_t*>(b.data())) > 0;
  };
  std::set<std::string, decltype(before)> all(before);
  std::mt19937 random(7);
  // Draws from 500 texts, the numbers -4 to 4 and the even addresses 0 to 16, so elements do
  // repeat. Adding one again must succeed and leave a single copy, as in the set. As an address
  // may be 0, the walks below compare keys, not what ixstep returns.
  const auto any = [&] {
    std::string element(size, 0);
    put_key_text(element.data(), index, 1, std::to_string(random() % 500).c_str());
    put_key_number(element.data(), index, 2, random() % 9 - 4ull);
    const std::uint64_t address = 2 * (random() % 9);
    std::memcpy(&element[size - 8], &address, 8);
    return element;
  };
  const auto bytes = [](std::string& s) { return reinterpret_cast<std::uint8_t*>(s.data()); };

  for (int round = 0; round < 4; round++) {
    for (int n = 0; n < 5000; n++) {
      std::string element = any();
      // Even rounds add in 8 of 10 steps and grow to almost 3000 elements; odd rounds delete in 8
      // of 10 and bring the tree back to nearly nothing, so it is tested growing and shrinking.
      if (random() % 10 < (round % 2 ? 2 : 8)) {
        ASSERT_TRUE(ixela(0 + 1, index, bytes(element)));
        all.insert(element);
      } else if (auto near = all.lower_bound(element); near != all.end()) {
        element = *near;
        ASSERT_TRUE(ixeld(1, index, bytes(element), 0, 0));
        all.erase(near);
      }
    }
    std::string key(size, 0);
    for (const std::string& element : all) {
      ixstep(1, index, bytes(key), 1);
      ASSERT_EQ(key, element);
    }
    EXPECT_EQ(ixstep(1, index, bytes(key), 1), 0u);
    key.assign(size, 0);
    for (auto element = all.rbegin(); element != all.rend(); ++element) {
      ixstep(1, index, bytes(key), -1);
      ASSERT_EQ(key, *element);
    }
    for (int n = 0; n < 2000; n++) {
      const std::string sought = any();
      for (const int direction : {-1, 0, 1}) {
        // 1 asks for the first element behind sought, 0 for the first at or behind it, -1 for the
        // last in front of it. When there is none, the key keeps its text and number, and its 8
        // address bytes become zero.
        auto expected = direction > 0 ? all.upper_bound(sought) : all.lower_bound(sought);
        const bool none = direction < 0 ? expected == all.begin() : expected == all.end();
        if (direction < 0 && !none) --expected;
        key = sought;
        ixstep(1, index, bytes(key), direction);
        ASSERT_EQ(key, none ? sought.substr(0, size - 8) + std::string(8, 0) : *expected);
      }
    }
  }
  std::string absent = any(), key = absent;
  put_key_text(key.data(), index, 1, "ZZ");
  absent = key;
  // The other texts are all digits, so ZZ lies behind them. A failed ixexac leaves the key as it
  // was; a failed ixbest clears the whole of it.
  EXPECT_EQ(ixexac(1, index, bytes(key)), 0u);
  EXPECT_EQ(key, absent);
  EXPECT_EQ(ixbest(1, index, bytes(key)), 0u);
  EXPECT_EQ(key, std::string(size, 0));
  EXPECT_FALSE(ixeld(1, index, bytes(absent), 0, 0));
  EXPECT_EQ(messages.size(), 2u);
  ixtemp_free(index);
  EXPECT_TRUE(kelclose(temporary_slot));
}

TEST_F(a_table, that_is_temporary_leaves_its_space_to_the_next) {
  const index_segment number{0, fixed64, 8, {}};
  std::set<std::uint64_t> marks;
  for (int round = 0; round < 3; ++round) {
    mem_block* index = ixtemp(&number, 1);
    const auto element = [&](mlDMA n) { return std::array<mlDMA, 2>{n, 2 * n}; };
    const auto bytes = [](const auto& e) { return reinterpret_cast<const std::uint8_t*>(e.data()); };
    for (mlDMA n = 1; n <= 1000; ++n) ixela(0, index, bytes(element(10 * n)));
    EXPECT_TRUE(ixlok(0, index));
    // With key_inserted an element is added, here between 10 and 20. Without it one is
    // overwritten: the next behind the new key or, if there is none, the last, so the order holds.
    EXPECT_TRUE(putkey(0, key_inserted, bytes(element(15)), index));
    EXPECT_TRUE(putkey(0, 0, bytes(element(5)), index));       // in the place of 10
    EXPECT_TRUE(putkey(0, 0, bytes(element(20'000)), index));  // of the last
    EXPECT_TRUE(ixunlok(0, index));
    index_key key = {};
    current_pws()->raise(flag::last_element);
    EXPECT_EQ(ixbest(0, index, key), 2 * 20'000u);
    EXPECT_EQ(ixstep(0, index, key, -1), 2 * 9990u);
    current_pws()->raise(flag::first_element);
    // The key still holds 9990 from the step before, and yet the first element is found: the
    // raised flag decides, not the key.
    EXPECT_EQ(ixbest(0, index, key), 2 * 5u);
    EXPECT_EQ(ixstep(0, index, key, 1), 2 * 15u);
    ixtemp_free(index);
    marks.insert(peek(temporary_slot, [](view& v) { return v.header()->high_water; }));
  }
  // A freed index gives its space back, so the high-water mark is the same after each of the three
  // rounds.
  EXPECT_EQ(marks.size(), 1u);
  EXPECT_EQ(messages, std::vector<std::string>{});
  kelclose(temporary_slot);
}

TEST_F(a_table, keeps_its_indexes_up_to_date) {
  define({segment(1, text | upper_case | required, 20), segment(2, text | each_word, 10), "",
          segment(2, text | upper_case | each_occurrence, 10) + ';' + segment(0, sub_number, 2)});
  mem_block *by_code = ixopen(db, things, 1), *by_word = ixopen(db, things, 2),
            *by_line = ixopen(db, things, 4);
  ASSERT_TRUE(by_code && by_word && by_line);
  EXPECT_FALSE(ixopen(db, things, 3));
  EXPECT_EQ(index_sig(by_line), 12);

  const mlDMA screw = add("a 1", "Brass screw"), nail = add("a 2", "Steel nail");
  char key[40] = {};
  put_key_text(key, by_code, 1, "A1");
  EXPECT_EQ(ixexac(db, by_code, key), screw);
  EXPECT_TRUE(get_global_record()->lookup_status() & lookup_bit::exact_hit);
  std::memset(key, 0, sizeof key);
  EXPECT_EQ(ixbest(db, by_line, key), screw);
  EXPECT_EQ(index_sub(by_line, reinterpret_cast<std::uint8_t*>(key)), 1);

  record_buffer* r = rcredl(db, nail);
  occ_put_text(r, 2, 0, "Steel bolt\xFFSteel bolt");
  ASSERT_EQ(rcwrtd(db, r), nail);
  using list = std::vector<std::string>;
  EXPECT_EQ(found(by_word, "*"), (list{"BOLT", "BRASS", "SCREW", "STEEL"}));
  // Both lines give the same text, but sub_number sets them apart, where by_word has each word
  // once. BRASSSCREW fills its ten bytes, so the 1 of the line number follows directly; STEELBOLT
  // has nine letters and ends at a zero.
  EXPECT_EQ(found(by_line, "*"), (list{"BRASSSCREW\1", "STEELBOLT", "STEELBOLT"}));
  EXPECT_TRUE(rcdel(db, rcredl(db, nail)));
  EXPECT_EQ(found(by_word, "*"), (list{"BRASS", "SCREW"}));
  EXPECT_EQ(messages, list{});
  for (mem_block* index : {by_code, by_word, by_line}) mem_free(index);
}

TEST_F(a_table, is_gone_through_by_a_cursor) {
  define({segment(1, text | upper_case, 6) + ';' + segment(2, long_word, 4)});
  const mlDMA before = add("A", "9"), owed = add("b 1", "-5"), nothing = add("B1", "0"),
              paid = add("B1", "7"), longer = add("B12", "1"), behind = add("C", "-1");
  const int was = select_database(db);
  // Database 0 stands for the selected one, so db has to be selected before and the old choice put
  // back at the end.
  index_cursor c(0, "things", 1);
  using list = std::vector<mlDMA>;
  const auto both_ways = [](index_cursor& asked) {
    list forth, back;
    for (mlDMA at = asked.first(); at; at = asked.next()) forth.push_back(at);
    for (mlDMA at = asked.last(); at; at = asked.previous()) back.insert(back.begin(), at);
    EXPECT_EQ(forth, back);
    return forth;
  };
  EXPECT_EQ(both_ways(c), (list{before, owed, nothing, paid, longer, behind}));
  EXPECT_EQ(both_ways(c.is("b1")), (list{owed, nothing, paid}));
  // After a walk the first is() starts a new question at segment 1, and the next in the chain goes
  // on to segment 2.
  EXPECT_EQ(both_ways(c.is("b1").is(0)), list{nothing});
  EXPECT_EQ(both_ways(c.is("b1").is(-5)), list{owed});
  EXPECT_EQ(both_ways(c.is("B")), list{});
  EXPECT_EQ(both_ways(c.is("D")), list{});
  EXPECT_EQ(both_ways(c.begins("b")), (list{owed, nothing, paid, longer}));

  // from() sets where to begin, not where to stop. In B1, -1 lies between -5 and 0, so first()
  // gives the record with 0 and last() the one with -5. With from("B") alone, previous() walks on
  // to A.
  EXPECT_EQ(c.is("b1").from(-1).first(), nothing);
  EXPECT_EQ(c.next(), paid);
  EXPECT_EQ(c.next(), 0u);
  EXPECT_EQ(c.is("b1").from(-1).last(), owed);
  EXPECT_EQ(c.previous(), 0u);
  EXPECT_EQ(c.from("B").first(), owed);
  EXPECT_EQ(c.previous(), before);

  // At the end it stays, and goes on from a record that is gone.
  EXPECT_EQ(c.is("B1").previous(), paid);
  EXPECT_EQ(c.next(), 0u);
  EXPECT_TRUE(rcdel(0, rcredl(0, paid)));
  EXPECT_EQ(c.previous(), nothing);

  const record_ptr handle(ixopen(0, dadfil(0, "things"), 1));
  index_key key = {};
  EXPECT_EQ(put_key_text(key, handle.get(), 1, "c"), 1);
  put_key_number(key, handle.get(), 2, -1);
  EXPECT_EQ(ixexac(0, handle.get(), key), behind);
  EXPECT_TRUE(messages.empty());

  EXPECT_EQ(index_cursor(0, "things", 2).is("B1").is(1).first(), 0u);
  ASSERT_EQ(messages.size(), 1u);
  EXPECT_TRUE(messages[0].starts_with("Index not open"));
  select_database(was);
}

TEST_F(a_table, is_searched_with_patterns) {
  define({segment(1, text | upper_case | required, 6) + ';' + segment(2, word, 2)});
  mem_block* index = ixopen(db, things, 1);
  for (const char* code : {"SMIT", "SMITH", "SMITHY", "SMYTH", "SNOW", "1205", "1215", "12"}) add(code, "7");
  add("SMITH", "8");
  using list = std::vector<std::string>;
  // SMITHY fills its six bytes, so the low byte of the number 7 follows directly, which is \a. A ?
  // stands for exactly one character: 1? finds 12 but not 1205.
  const struct {
    const char* pattern;
    list codes;
  } cases[] = {
      {"smith", {"SMITH", "SMITH"}},
      {"SMIT*", {"SMIT", "SMITH", "SMITH", "SMITHY\a"}},
      {"SM?TH", {"SMITH", "SMITH", "SMYTH"}},
      {"12?5", {"1205", "1215"}},
      {"1?", {"12"}},
      {"?N*", {"SNOW"}},
      {"X*", {}},
      {"", {}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.pattern);
    EXPECT_EQ(found(index, c.pattern), c.codes);
  }
  wildcard_search s;
  s.index = index;
  std::strcpy(s.text, "SMITH*");
  // Bit 2 of asked makes numbers[2] a condition on segment 2. The pattern alone would find SMITH
  // twice and SMITHY once; only SMITH with 8 is left, so the second call ends the search.
  s.asked = 1 << 2;
  s.numbers[2] = 8;
  EXPECT_NE(idxwld(db, &s), 0u);
  EXPECT_EQ(idxwld(db, &s), 0u);
  EXPECT_TRUE(s.done);
  mem_free(index);
}

TEST_F(a_table, is_built_anew_from_its_records) {
  define({segment(1, text | upper_case | required, 20)});
  std::mt19937 random(3);
  std::multiset<std::string> codes;
  for (int n = 0; n < 5000; n++) add(*codes.insert(std::to_string(random() % 4000)), "");
  record_buffer* definition = deffil(db, "things");
  mem_block* index = ixbuild(db, things, definition, 1, "THINGS");
  ASSERT_TRUE(index) << (messages.empty() ? "" : messages[0]);
  EXPECT_FALSE(survey(index).wrong);
  std::uint8_t key[28] = {};
  for (const std::string& code : codes) {
    ASSERT_NE(ixstep(db, index, key, 1), 0u);
    ASSERT_STREQ(reinterpret_cast<char*>(key), code.c_str());
  }
  EXPECT_EQ(ixstep(db, index, key, 1), 0u);
  mem_free(index);
  mem_free(definition);
}

// Whatever the bytes of a block are, searches end, and what can't be right is told and never written to.
TEST_F(a_table, survives_a_damaged_index) {
  define({segment(1, text | upper_case | required, 20)});
  // 7919 has no factor in common with 2000, so each code from 0 to 1999 is added once, in
  // scattered order.
  for (int n = 0; n < 2000; n++) add(std::to_string(n * 7919 % 2000), "");
  mem_block* index = ixopen(db, things, 1);
  const std::vector<DMA> blocks = survey(index).blocks;
  ASSERT_GT(blocks.size(), 5u);
  std::mt19937 random(5);
  int damaged = 0;
  for (int n = 0; n < 300; n++) {
    const DMA at = n % 5 ? blocks[random() % blocks.size()] : index_of(index).root;
    index_block sound, noisy, after;
    std::uint8_t noise[4092];
    for (std::uint8_t& b : noise) b = static_cast<std::uint8_t>(random());
    const int from = n % 2 ? 0 : static_cast<int>(random() % 4000), count = 1 + random() % (4092 - from);
    change(db, [&](view& v) {
      return v.read(at, sizeof sound, &sound) && v.write(at + from, count, noise) &&
             v.read(at, sizeof noisy, &noisy);
    });
    messages.clear();
    for (const int direction : {1, -1}) {
      std::uint8_t key[28] = {};
      // No more than 2000 + 300 * 50 = 17000 records are ever added, so a walk of 20000 steps must
      // be going in circles.
      int steps = 0;
      while (ixstep(db, index, key, direction)) ASSERT_LT(++steps, 20000);
    }
    const bool wrong = survey(index).wrong;
    EXPECT_EQ(messages.empty(), !wrong) << n;
    if (wrong) {
      damaged++;
      for (int code = 0; code < 2000; code += 40) add(std::to_string(code), "");
      // The adds may fail or land in other blocks, but this one must still hold the noise, byte
      // for byte, up to changes.
      peek(db, [&](view& v) { return v.read(at, sizeof after, &after); });
      EXPECT_FALSE(std::memcmp(&noisy, &after, offsetof(index_block, changes))) << n;
    }
    change(db, [&](view& v) { return v.write(at, sizeof sound, &sound); });
  }
  EXPECT_GT(damaged, 150);
  mem_free(index);
}

TEST_F(a_table, serves_two_stations_at_once) {
  define({segment(1, text | upper_case | required, 20), segment(2, text | upper_case | each_occurrence, 10)});
  // Closed before fork, so that the stations don't share one open file; each opens its own.
  kelclose(db);
  std::vector<pid_t> stations;
  for (int station = 1; station <= 2; station++) {
    if (const pid_t child = fork()) {
      stations.push_back(child);
      continue;
    }
    db = kelopen(path.c_str());
    mem_block* by_code = ixopen(db, things, 1);
    std::mt19937 random(station);
    std::map<std::string, mlDMA> own;
    bool right = by_code != nullptr;
    for (int n = 0; n < 3000 && right; n++) {
      // The station's number in front keeps the codes apart, so own foretells each lookup although
      // both work in the same index. A known code is then deleted, an unknown one added.
      const std::string code = std::to_string(station) + std::to_string(random() % 900);
      std::uint8_t key[28] = {};
      put_key_text(key, by_code, 1, code.c_str());
      const auto known = own.find(code);
      right = ixexac(db, by_code, key) == (known == own.end() ? 0 : known->second);
      if (known == own.end()) {
        own[code] = add(code, std::to_string(random() % 50));
      } else {
        right = right && rcdel(db, rcredl(db, known->second));
        own.erase(known);
      }
    }
    // _exit leaves without TearDown, which would remove the database under the other station.
    _exit(right && messages.empty() ? 0 : 1);
  }
  for (const pid_t child : stations) {
    int status;
    waitpid(child, &status, 0);
    EXPECT_EQ(status, 0);
  }
  db = kelopen(path.c_str());
  for (int n : {1, 2}) {
    mem_block* index = ixopen(db, things, n);
    EXPECT_FALSE(survey(index).wrong);
    mem_free(index);
  }
}

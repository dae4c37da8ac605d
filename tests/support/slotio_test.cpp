/*
 * Checks the functions that read and change records held in one block of bytes, with texts and
 * values addressed by field and occurrence and fixed places by their distance from the texts. Most
 * tests write through these functions and then read back, either through them or from the raw
 * bytes with texts(). Alerts are collected in messages, which the fixture empties before a test
 * and expects empty after it, so a test that provokes alerts has to clear them itself. Two tests
 * use seeded random changes, one against plain vectors and one with damaged images given to
 * fuzz_slotio.
 */
#include <gtest/gtest.h>

#include "slotio/filling.h"
#include "tests/fuzz/slotio.cpp"

// The messages shown.
static std::vector<std::string> messages;
// Stands in for the real alert, so that a refused call can be checked by its text and no window
// waits for an answer.
int show_alert(std::uint32_t, const char* text) {
  messages.emplace_back(text);
  return 0;
}

namespace {
struct free_record {
  void operator()(record_buffer* r) const { mem_free(r); }
};
using record = std::unique_ptr<record_buffer, free_record>;

// With places, the first 96 bytes of the block serve as the cache and the record starts behind
// them; without, it starts at once and no cache is set here. The head describes an empty record of
// file 7: its texts start at byte 24 and the length is 25, which leaves one byte, the end of an
// empty text.
record new_record(bool with_places = true, int capacity = 200) {
  record r(mem_alloc(capacity + 96));
  r->record = r->data + (with_places ? 96 : 0);
  if (with_places) r->cache = r->data;
  *head_of(r.get()) = {25, 0, 4096, 7, 0, 24};
  return r;
}

// The texts of a record: fields end with '|', items are separated by ','.
std::string texts(const record& r) {
  const record_head* head = head_of(r.get());
  // Built with an explicit length because each field ends with a zero byte, where a plain C string
  // would stop. Being read from the bytes, the result does not depend on the look-ups under test.
  std::string all(reinterpret_cast<char*>(r->record) + head->texts, head->length - head->texts);
  std::replace(all.begin(), all.end(), '\0', '|');
  std::replace(all.begin(), all.end(), '\377', ',');
  return all;
}

// occ_text points into the column, so its text runs on through the later items. For "a,b,c" and
// occurrence 2 it gives "b,c", which is cut to "b"; without a separator the whole text is kept.
std::string item(record_handle r, int field, int occ) {
  const std::string column = occ_text(r, field, occ);
  return column.substr(0, column.find('\377'));
}

class slotio : public testing::Test {
 protected:
  void SetUp() override { messages.clear(); }
  // The message is only looked up when the check fails, so messages[0] is not reached on an empty
  // list.
  void TearDown() override { EXPECT_TRUE(messages.empty()) << messages[0]; }
};
}

TEST_F(slotio, stores_texts_by_occurrence) {
  // Each step works on what the one before left. Occurrence 0 stores a whole column but deletes
  // just the first item. Writing past the end fills up with empty items, as "s" after item 9
  // becomes item 10, unless the new text is empty and the write then does nothing. occ_put_text
  // keeps separators, so "x\377y" adds a line, while occ_put_text2 and the inserts take the text
  // up to the first one. Some sources lie in the record being changed and must survive its bytes
  // moving.
  const struct {
    std::function<void(record_buffer*)> write;
    const char* after;
  } steps[] = {
      {[](auto r) { occ_put_text(r, 2, 1, ""); }, "|"},
      {[](auto r) { occ_put_text(r, 2, 3, "c"); }, "|,,c|"},
      {[](auto r) { occ_put_text(r, 2, 1, "long text"); }, "|long text,,c|"},
      {[](auto r) { occ_put_text(r, 1, 0, "a\377b"); }, "a,b|long text,,c|"},
      {[](auto r) { occ_put_text(r, 2, 1, "x\377y"); }, "a,b|x,y,,c|"},
      {[](auto r) { occ_put_text2(r, 1, 2, occ_text(r, 2, 2)); }, "a,y|x,y,,c|"},
      {[](auto r) { occ_put_text(r, 1, 0, occ_text(r, 2, 0)); }, "x,y,,c|x,y,,c|"},
      {[](auto r) { occ_put_text(r, 2, 0, "z"); }, "x,y,,c|z|"},
      {[](auto r) { occ_put_text(r, 2, 9, ""); }, "x,y,,c|z|"},
      {[](auto r) { occ_delete(r, 1, 4); }, "x,y,|z|"},
      {[](auto r) { occ_delete(r, 1, 0); }, "y,|z|"},
      {[](auto r) { occ_delete(r, 1, 3); }, "y,|z|"},
      {[](auto r) { occ_delete(r, 2, 1); }, "y,||"},
      {[](auto r) { occ_insert(r, 1, 2, "w\377not this"); }, "y,w,||"},
      {[](auto r) { occ_insert(r, 2, 1, ""); }, "y,w,||"},
      {[](auto r) { occ_insert(r, 2, 2, "v"); }, "y,w,|,v|"},
      {[](auto r) { occ_insert_after(r, 2, 2, "u"); }, "y,w,|,v,u|"},
      {[](auto r) { occ_insert_after(r, 2, 3, ""); }, "y,w,|,v,u,|"},
      {[](auto r) { occ_insert_after(r, 1, 1, "t"); }, "y,t,w,|,v,u,|"},
      {[](auto r) { occ_insert_after(r, 2, 9, "s"); }, "y,t,w,|,v,u,,,,,,,s|"},
      {[](auto r) { occ_put_text(r, 4, 2, "end"); }, "y,t,w,|,v,u,,,,,,,s||,end|"},
  };
  // The results must not depend on whether the record has a cache.
  for (const bool with_places : {true, false}) {
    const record r = new_record(with_places);
    for (const auto& step : steps) {
      step.write(r.get());
      EXPECT_EQ(texts(r), step.after);
    }
  }
}

TEST_F(slotio, stores_values_by_occurrence) {
  const record r = new_record();
  // Reads until past_end is set, since a stored 0 looks the same as a missing value. The count is
  // checked against the same walk.
  const auto column = [&](int field) {
    std::vector<std::uint64_t> all;
    bool past_end = false;
    for (int n = 1;; ++n) {
      const std::uint64_t v = occ_value_at(r.get(), field, n, &past_end);
      if (past_end) break;
      all.push_back(v);
    }
    EXPECT_EQ(occ_count_values(r.get(), field), static_cast<int>(all.size()));
    return all;
  };
  using values = std::vector<std::uint64_t>;
  occ_put_value(r.get(), 5, 0, 50);
  occ_put_value(r.get(), 3, 3, 33);
  // Unlike an empty text past the end, a 0 is stored and lengthens the column.
  occ_put_value(r.get(), 5, 2, 0);
  EXPECT_EQ(column(5), (values{50, 0}));
  EXPECT_EQ(column(3), (values{0, 0, 33}));
  // Occurrence 0 means the first value here, not the whole column: 0, 0, 33 becomes 31, 0, 33. The
  // inserts then give 31, 35, 0, 33, 36, and the one at 7 fills place 6 with 0.
  occ_put_value(r.get(), 3, 0, 31);
  occ_insert_value(r.get(), 3, 2, 35);
  occ_insert_value_after(r.get(), 3, 4, 36);
  occ_insert_value(r.get(), 3, 7, 37);
  EXPECT_EQ(column(3), (values{31, 35, 0, 33, 36, 0, 37}));
  EXPECT_EQ(occ_locate_value(r.get(), 3, 36), 5);
  EXPECT_EQ(occ_locate_value(r.get(), 3, 50), 0);
  occ_delete_value(r.get(), 3, 0);
  occ_delete_value(r.get(), 3, 9);
  EXPECT_EQ(column(3), (values{35, 0, 33, 36, 0, 37}));
  // A 0 at occurrence 0 is the exception and empties the column; the neighbouring column 5 has to
  // stay.
  occ_put_value(r.get(), 3, 0, 0);
  EXPECT_EQ(column(3), values{});
  EXPECT_EQ(column(5), (values{50, 0}));
  occ_delete_value(r.get(), 5, 1);
  occ_delete_value(r.get(), 5, 1);
  // With the last value gone the value part goes too, and the record is back at its starting 25
  // bytes.
  EXPECT_EQ(head_of(r.get())->values, 0);
  EXPECT_EQ(head_of(r.get())->length, 25);
}

// A negative field is a distance in bytes back from the start of the texts, and the next argument
// is the size. The places -16 to -9, -6 to -3 and -2 to -1 do not overlap. The value is stored
// before the fixed part grows, so it must survive that growth.
TEST_F(slotio, fixed_places_count_back_from_the_texts) {
  const record r = new_record();
  occ_put_text(r.get(), 1, 1, "text");
  put_fixed_int(r.get(), -2, 2, -5);
  occ_put_value(r.get(), 1, 0, 77);
  put_fixed_int(r.get(), -16, 8, 123456789012);
  occ_put_text(r.get(), -6, 4, "abcd");
  EXPECT_EQ(fixed_int(r.get(), -2, 2), -5);
  EXPECT_EQ(fixed_int(r.get(), -16, 8), 123456789012);
  EXPECT_EQ(std::string(occ_text(r.get(), -6, 4), 4), "abcd");
  EXPECT_EQ(fixed_int(r.get(), -40, 8), 0);
  // The read covers -20 to -13: four bytes that were not stored and read as 0, then the low four
  // bytes of the number at -16. With the lowest byte first, these become the upper half.
  EXPECT_EQ(fixed_int(r.get(), -20, 8), 123456789012 << 32);  // half of it was never stored
  EXPECT_EQ(occ_value(r.get(), 1, 1), 77u);
  EXPECT_EQ(texts(r), "text|");
}

// Long runs of random changes against plain vectors.
TEST_F(slotio, agrees_with_a_plain_model) {
  using column = std::vector<std::string>;
  // The fixed seed makes a failure repeatable from the run and step it prints. The shift leaves 24
  // bits, so the cast cannot turn negative.
  std::uint32_t seed = 1;
  const auto random = [&](int below) {
    seed = seed * 1664525 + 1013904223;
    return static_cast<int>((seed >> 8) % below);
  };
  for (int run = 0; run < 200; ++run) {
    const record r = new_record(run % 4 != 0);
    column model[20];
    std::vector<std::uint64_t> values[20];
    // Fields run from 1 to 19, so slot 0 of the models stays unused. Odd runs use few lines and
    // hit existing items often; even ones may use up to 80 and often write past the end.
    const int fields = 1 + random(19), lines = 1 + random(run % 2 ? 6 : 80);
    for (int step = 0; step < 200; ++step) {
      const int f = 1 + random(fields), n = random(lines);
      // Occurrences 0 and 1 both mean the first item, except where a case below treats 0 as the
      // whole column.
      const unsigned at = std::max(n, 1) - 1;
      column& c = model[f];
      std::vector<std::uint64_t>& v = values[f];
      const std::string text(random(3) ? random(12) : 0, 'a' + random(26));
      const bool past_end = at >= c.size();
      switch (random(8)) {
        case 0:
        case 1:
        case 2:
          occ_put_text(r.get(), f, n, text.c_str());
          if (n == 0)
            c = {text};
          else if (!past_end)
            c[at] = text;
          else if (!text.empty()) {
            // Resizing to at adds the empty items in between, so that the text lands at index at.
            c.resize(at);
            c.push_back(text);
          }
          break;
        case 3:
          occ_insert(r.get(), f, n, text.c_str());
          if (!past_end)
            c.insert(c.begin() + at, text);
          else if (!text.empty()) {
            c.resize(at);
            c.push_back(text);
          }
          break;
        case 4:
          occ_delete(r.get(), f, n);
          if (!past_end) c.erase(c.begin() + at);
          break;
        case 5: {  // a column into another, through the record itself
          const int from = 1 + random(fields);
          occ_put_text(r.get(), f, 0, occ_text(r.get(), from, 0));
          // The source may be the same field, in which case the column must come out unchanged.
          c = column(model[from]);
          break;
        }
        case 6:
          occ_put_value(r.get(), f, n, step);
          // Only step 0 stores a zero, so this clearing case can come up just at the start of a
          // run.
          if (n == 0 && step == 0)
            v.clear();
          else {
            if (v.size() <= at) v.resize(at + 1);
            v[at] = step;
          }
          break;
        case 7:
          occ_delete_value(r.get(), f, n);
          if (at < v.size()) v.erase(v.begin() + at);
          break;
      }
      // A column with one empty item has the same bytes as an empty one, so the model has to treat
      // both as having no items.
      if (c.size() == 1 && c[0].empty()) c.clear();

      // Looks at random fields, not just the changed one, because a change moves the bytes of its
      // neighbours and can spoil places remembered for them.
      for (int look = 0; look < 5; ++look) {
        const int field = 1 + random(fields), line = 1 + random(lines);
        const bool there = line <= static_cast<int>(model[field].size());
        bool past = false;
        occ_text_at(r.get(), field, line, &past);
        ASSERT_EQ(past, !there) << "run " << run << " step " << step;
        ASSERT_EQ(item(r.get(), field, line), there ? model[field][line - 1] : "") << run << " " << step;
        ASSERT_EQ(occ_count(r.get(), field), static_cast<int>(model[field].size()));
        ASSERT_EQ(occ_value(r.get(), field, line),
                  line <= static_cast<int>(values[field].size()) ? values[field][line - 1] : 0);
      }
    }
  }
}

TEST_F(slotio, a_damaged_value_part_reads_as_empty) {
  const record r = new_record();
  occ_put_text(r.get(), 1, 1, "text");
  put_fixed_int(r.get(), -4, 4, 9);
  occ_put_value(r.get(), 2, 2, 22);
  occ_put_value(r.get(), 3, 1, 33);
  // The count no longer fits what is stored, so the sound column 3 reads as 0 as well. The next
  // write begins a new value part with 21 and does not bring the old 33 back; texts and fixed
  // places are untouched.
  r->record[24 + 8 + 4] = 200;  // values in the first column
  EXPECT_EQ(occ_value(r.get(), 2, 1), 0u);
  EXPECT_EQ(occ_value(r.get(), 3, 1), 0u);
  occ_put_value(r.get(), 2, 1, 21);
  EXPECT_EQ(occ_value(r.get(), 2, 1), 21u);
  EXPECT_EQ(occ_count_values(r.get(), 3), 0);
  EXPECT_EQ(fixed_int(r.get(), -4, 4), 9);
  EXPECT_EQ(texts(r), "text|");
}

TEST_F(slotio, finds_screen_records_and_marks_what_changed) {
  const record own = new_record(), above = new_record(), closed = new_record(), other = new_record();
  PWS task, parent, child;
  PutPWS(&task);
  task.parent_pws = &parent;
  task.child_pws = &child;
  task.work_record = own.get();
  parent.work_record = above.get();
  child.work_record = closed.get();

  // Handle 0 is the current task, -1 its parent and 1 its child. The parent has no parent of its
  // own, so -2 finds nothing, while a record pointer stands for itself.
  EXPECT_EQ(record_of_handle(0, 0), own.get());
  EXPECT_EQ(record_of_handle(-1, 0), above.get());
  EXPECT_EQ(record_of_handle(1, 0), closed.get());
  EXPECT_EQ(record_of_handle(-2, 0), nullptr);
  EXPECT_EQ(record_of_handle(other.get(), 0), other.get());

  // None of these three may mark anything: the first record is not on a screen, the second write
  // changes nothing, and values are not painted.
  occ_put_text(other.get(), 3, 1, "a");
  occ_put_text(0, 40, 1, "");
  occ_put_value(0, 41, 1, 5);
  EXPECT_EQ(task.repaint_bitmap[0], 0u);
  // A screen record is recognised by its pointer too. Field 40 is bit 8 of word 1, as 40 = 32 + 8,
  // and bit 0 of word 0 is set along with any field.
  occ_put_text(own.get(), 40, 1, "b");
  EXPECT_EQ(task.repaint_bitmap[0], 1u);
  EXPECT_EQ(task.repaint_bitmap[1], 1u << 8);
  task.repaint_bitmap[1] = 0;
  // Storing the text that is already there must not ask for a repaint.
  occ_put_text(0, 40, 1, "b");
  EXPECT_EQ(task.repaint_bitmap[1], 0u);
  occ_insert(-1, 2, 1, "c");
  EXPECT_EQ(parent.repaint_bitmap[0], 1u | 1u << 2);

  // Clearing marks the field that lost its text and drops the values but keeps the file number.
  // For rcsize, 0 means no record, not the current one.
  EXPECT_TRUE(rcclr(0));
  EXPECT_EQ(task.repaint_bitmap[1], 1u << 8);
  EXPECT_EQ(texts(own), "|");
  EXPECT_EQ(occ_value(0, 41, 1), 0u);
  EXPECT_EQ(head_of(own.get())->file, 7);
  EXPECT_EQ(rcsize(0), 0);
  EXPECT_EQ(rcsize(own.get()), 25);
  // The task is a local variable, so it has to be forgotten before it goes out of scope.
  trace_forget(&task);
}

// Reading a missing record is quiet and gives empty results with past_end set. Each of the three
// changes is refused with one alert, which is why the list is checked before and after them.
TEST_F(slotio, a_record_that_is_not_there_reads_as_empty_and_refuses_writes) {
  record_buffer* const none = nullptr;
  bool past_end = false;
  EXPECT_STREQ(occ_text_at(none, 1, 1, &past_end), "");
  EXPECT_TRUE(past_end);
  EXPECT_EQ(occ_value(none, 1, 1), 0u);
  EXPECT_EQ(list_next(nullptr), nullptr);
  EXPECT_TRUE(messages.empty());
  occ_put_text(none, 1, 1, "a");
  occ_put_value(0, 1, 1, 1);
  EXPECT_FALSE(rcclr(-9));
  EXPECT_EQ(messages, std::vector<std::string>(3, "Invalid access handle"));
  messages.clear();
}

TEST_F(slotio, walks_columns_in_step) {
  const record r = new_record();
  occ_put_text(r.get(), 1, 0, "a\377\377c");
  std::vector<std::string> items;
  // Each pointer runs on to the end of the column, so the item is cut at its separator. list_next
  // gives null after the last item, and the empty one in the middle must still be visited.
  for (const char* p = occ_text(r.get(), 1, 0); p; p = list_next(p))
    items.emplace_back(p, std::strcspn(p, "\377"));
  EXPECT_EQ(items, (std::vector<std::string>{"a", "", "c"}));
}

TEST_F(slotio, a_gap_keeps_the_rest_of_the_record) {
  // The 30 bytes asked for are too few: 24 of head and 14 of texts make 38, so the writes
  // themselves have to find room.
  const record r = new_record(true, 30);
  occ_put_text(r.get(), 1, 0, "one\377two");
  occ_put_text(r.get(), 2, 1, "other");
  // Reading these items before the gap is opened lets the later reads show that no outdated place
  // is used.
  EXPECT_EQ(item(r.get(), 1, 2), "two");
  EXPECT_EQ(item(r.get(), 2, 1), "other");
  auto* kept = reinterpret_cast<std::uint8_t*>(const_cast<char*>(occ_text(r.get(), 1, 2)));
  // Opens one byte at the separator before "two". The bytes may move, so kept is passed by address
  // to be carried along, and the returned pointer is the one to write through.
  std::uint8_t* at = rcxpd(0, r.get(), kept - 1, 1, &kept);
  ASSERT_TRUE(at);
  *at = 0xFF;  // a line is inserted
  EXPECT_EQ(texts(r), "one,,two|other|");
  EXPECT_EQ(*kept, 't');
  EXPECT_EQ(item(r.get(), 1, 2), "");
  EXPECT_EQ(item(r.get(), 1, 3), "two");
  EXPECT_EQ(item(r.get(), 2, 1), "other");
  // The five bytes removed are the two separators and "two".
  ASSERT_TRUE(rcxpd(0, r.get(), at, -5, nullptr));
  EXPECT_EQ(texts(r), "one|other|");

  // Only one byte is left from there to the end of the record, so taking out two is refused.
  EXPECT_FALSE(rcxpd(0, r.get(), r->record + rcsize(r.get()) - 1, -2, nullptr));
  EXPECT_EQ(messages, std::vector<std::string>{"Memory module overflow in RCXPD"});
  messages.clear();
}

TEST_F(slotio, a_copy_keeps_its_own_address) {
  const record from = new_record(), to = new_record(false, 30);
  // Item 40 needs 39 separators before it, which makes the record larger than the 30 bytes asked
  // for in the target.
  occ_put_text(from.get(), 2, 40, "text");
  head_of(to.get())->address = 5000;
  EXPECT_NE(rccmp(from.get(), to.get()), 0);
  rccpy(from.get(), to.get());
  EXPECT_EQ(item(to.get(), 2, 40), "text");
  EXPECT_EQ(head_of(to.get())->address, 5000u);
  // Made equal first, so that the comparison rests on the copied contents.
  head_of(to.get())->address = head_of(from.get())->address;
  EXPECT_EQ(rccmp(from.get(), to.get()), 0);
  occ_put_text(to.get(), 2, 40, "texT");
  EXPECT_NE(rccmp(from.get(), to.get()), 0);
}

// The fixed bytes behind a damaged value part would seem to be a sound one if they lay 2 bytes further ahead.
TEST_F(slotio, reads_the_same_from_a_record_with_filling) {
  for (const bool damaged : {false, true}) {
    const record r = new_record();
    occ_put_text(r.get(), 2, 1, "text");
    put_fixed_int(r.get(), -4, 4, 77);
    // Stored lowest byte first this is 00 00 08 00, so read from two bytes further on it begins
    // with 8.
    put_fixed_int(r.get(), -12, 4, 0x80000);
    if (damaged) head_of(r.get())->values = sizeof(record_head);
    // The same record goes from 50 to 7 to 0, so each call has to replace the earlier filling and
    // not add to it. With a damaged value part none is counted, and the other reads stay the same.
    for (const int filling : {50, 7, 0}) {
      put_filling(r.get(), filling);
      EXPECT_EQ(count_filling(r.get()), damaged ? 0 : filling);
      EXPECT_EQ(fixed_int(r.get(), -4, 4), 77);
      EXPECT_EQ(fixed_int(r.get(), -12, 4), 0x80000);
      EXPECT_STREQ(occ_text(r.get(), 2, 1), "text");
    }
  }
}

TEST_F(slotio, survives_any_image) {
  std::uint32_t seed = 12345;
  const auto random = [&] { return static_cast<std::uint8_t>((seed = seed * 1664525 + 1013904223) >> 16); };
  // Setting TEST_SECONDS makes the run a hundred times longer.
  const int runs = std::getenv("TEST_SECONDS") ? 300000 : 3000;
  const record sample = new_record();
  // Field f gets a fixed place and f - 1 texts and values, so field 1 has neither text nor value.
  for (int f = 1; f < 9; ++f) {
    put_fixed_int(sample.get(), -4 * f, 4, f);
    for (int n = 1; n < f; ++n) {
      occ_put_text(sample.get(), f, n, "text");
      occ_put_value(sample.get(), f, n, n);
    }
  }
  for (int run = 0; run < runs; ++run) {
    std::vector<std::uint8_t> input(2 + 32 * 8);
    for (auto& byte : input) byte = random();
    input[0] |= 31;
    const auto image = input.insert(input.end(), sample->record, sample->record + rcsize(sample.get()));
    // Up to seven bytes are changed, two thirds of them among the first 50, where the head lies.
    // Half of the new bytes are random and the others 255, 0 or 1, which are likely to upset
    // counts and offsets.
    for (int faults = random() % 8; faults > 0; --faults)
      image[random() % 3 ? random() % 50 : random() % rcsize(sample.get())] =
          random() % 2 ? random() : random() % 3 - 1;
    // At most 255 bytes are cut, fewer than the 258 ahead of the image, so the size cannot drop
    // below zero.
    if (random() % 4 == 0) input.resize(input.size() - random());
    fuzz_slotio(input.data(), input.size());
  }
  // Damaged images may raise alerts; the test only asks that each run comes back.
  messages.clear();
}

/*
 * Takes records through their life in a real database file: adding, changing, moving, finding by
 * index, deleting, and the lower steps that hand out space and addresses. Each test gets a new
 * company with one table, and the short helpers add a record, read its text and look it up in the
 * index. Messages are collected in one list, and a test sets expected to those it provokes. The
 * teardown compares the two after it has checked the whole database, so a test must leave the file
 * sound even where it damages it on purpose.
 */
#include "record/record.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <filesystem>
#include <utility>

#include "alerts/alerts.h"
#include "corekit/corekit.h"
#include "keyin/keyin.h"
#include "pws.h"
#include "record/check.h"
#include "record/databases.h"
#include "record/store.h"
#include "tests/fixtures/company.h"

// Messages are collected instead of shown.
static std::vector<std::string> messages;
int show_alert(std::uint32_t, const char* text) {
  messages.push_back(text);
  return 0;
}
// The text isn't kept, so tests can expect a box without repeating what it says.
int show_message(std::uint32_t, const char*, int, int, const char*, const char*) {
  messages.push_back("a box");
  return 1;
}
int unhelp() { return 0; }

namespace {
const std::string path = "/tmp/record_test." + std::to_string(getpid());
constexpr int things = 40;

struct a_company : testing::Test {
  void SetUp() override {
    messages.clear();
    db = make_company(path.c_str());
    ASSERT_GT(db, 0);
    ASSERT_TRUE(make_table(db, things, "THINGS", {"1:49160:20", "2:8:10"}));
    // The table was made as THINGS, so names are found whatever their case.
    EXPECT_EQ(dadfil(db, "Things"), things);
  }
  void TearDown() override {
    // Runs before the comparison below, so a message from the check or the closing counts as
    // unexpected too. It is passed over if no database was opened.
    if (db) check_database(db, [](const char* fault) { ADD_FAILURE() << fault; });
    kelclose(db);
    disk_remove(path.c_str());
    EXPECT_EQ(messages, expected);
  }
  // Gives the address of the new record, or 0 if it couldn't be written. rcwrtd frees the buffer,
  // so r is of no use afterwards.
  mlDMA add(const char* text) {
    record_buffer* r = rcalc(db, things);
    occ_put_text(r, 1, 1, text);
    return rcwrtd(db, r);
  }
  std::string text_of(mlDMA address) {
    record_ptr r(rcred(db, address));
    // The word "none" lets a test tell a record that can't be read from one whose text is empty.
    return r ? occ_text(r.get(), 1, 1) : "none";
  }
  // Asks the index and not the records, so it shows whether the keys were kept in step. The answer
  // is 0 if the text isn't there.
  mlDMA find(const char* text) { return index_cursor(db, "things", 1).is(text).first(); }
  void put_in_header(DMA at, int count, const void* bytes) {
    // Needed before each write to the header, since the permission is used up by one kelout.
    current_pws()->raise(flag::header_write);
    ASSERT_TRUE(kelout(db, at, count, bytes));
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
  // A new record goes to the front of its table. From there 1 leads to the next older one and -1
  // to the newer, which doesn't exist here.
  EXPECT_EQ(mlfirst(db, things), two);
  EXPECT_EQ(mlget(db, two, 1), one);
  EXPECT_EQ(mlget(db, two, -1), 0u);

  record_ptr r(rcredl(db, one));
  ASSERT_TRUE(r);
  occ_put_text(r.get(), 1, 1, "a longer text than before");
  EXPECT_EQ(rcwrt(db, r.get()), one);
  // After the write the buffer's copy of what is stored must match the new text, or the next write
  // from this buffer would compare with something old.
  EXPECT_EQ(rccmp(r.get(), r->stored_copy), 0);
  EXPECT_EQ(text_of(one), "a longer text than before");
  EXPECT_EQ(find("a longer text than before"), one);
  // The old key has to leave the index when the new one enters, or a search would lead to a record
  // that no longer has that text.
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
  // This text has 17 characters like the first, so the record stays where it is. The next one has
  // 25 and needs another place, while the record's address remains the same.
  change_to("7654321 and so on");
  EXPECT_EQ(mlpdma(db, at), before);
  change_to("7654321 and so on, longer");
  EXPECT_NE(mlpdma(db, at), before);
  EXPECT_EQ(dmamlp(db, mlpdma(db, at)), at);
  EXPECT_EQ(dmamlp(db, before), at);  // a free area remembers whose it was
}

// As an item's list of open orders does.
TEST_F(a_company, needs_little_space_for_long_lists_that_grow_and_shrink_all_the_time) {
  const auto high_water = [&] { return peek(db, [](view& v) { return v.header()->high_water; }); };
  const mlDMA at = add("item");
  const DMA before = high_water();
  std::vector<std::uint64_t> orders;
  const auto file = [&](std::uint64_t order, bool opens) {
    record_ptr r(rcredl(db, at));
    // Keeps the number of the order filed last. The final call files 2000, which is what is read
    // back at the end.
    put_fixed_int(r.get(), -4, 4, static_cast<std::int64_t>(order));
    if (opens) {
      // New orders go to the front in the record and in the list beside it, so the two can be
      // compared place by place.
      occ_insert_value(r.get(), 1, 1, order);
      orders.insert(orders.begin(), order);
    } else {
      occ_delete_value(r.get(), 1, occ_locate_value(r.get(), 1, order));
      std::erase(orders, order);
    }
    ASSERT_EQ(rcwrtd(db, r), at);
  };
  for (std::uint64_t n = 1; n <= 2000; ++n) {
    file(n, true);
    // For n = 4, 8, 12 and so on this removes 2, 4, 6 up to 1000. With 1001 to 2000 removed later,
    // the 500 odd numbers below 1000 are left.
    if (n % 4 == 0) file(n / 2, false);
  }
  // The record is written 2,500 times while the list grows to 1,500 numbers. New space for each
  // write would take many times this limit.
  EXPECT_LT(high_water() - before, 1'000'000u);
  for (std::uint64_t n = 1001; n <= 2000; ++n) file(n, false);
  const record_ptr r(rcred(db, at));
  EXPECT_EQ(text_of(at), "item");
  EXPECT_EQ(fixed_int(r.get(), -4, 4), 2000);
  ASSERT_EQ(occ_count_values(r.get(), 1), static_cast<int>(orders.size()));
  for (std::size_t n = 0; n < orders.size(); ++n)
    EXPECT_EQ(occ_value(r.get(), 1, static_cast<int>(n) + 1), orders[n]);
  // For the 500 numbers left, 1.25 * 8 * 500 + 2048 is 7,048 bytes, so room kept for growth must
  // shrink along with the list.
  EXPECT_LT(head_of(r.get())->length, 1.25 * sizeof orders[0] * orders.size() + 2048);
}

// So little of it is written anew.
TEST_F(a_company, leaves_a_long_text_in_place_that_grows_at_its_front) {
  std::string text(3000, 'x');
  const mlDMA at = add("item");
  std::set<DMA> ends;
  for (int n = 0; n < 200; ++n) {
    record_ptr r(rcredl(db, at));
    text = "new" + text;
    occ_put_text(r.get(), 3, 1, text.c_str());
    ASSERT_EQ(rcwrtd(db, r), at);
    // Read again because the place of the text has to be taken from the record as it is stored,
    // not from the buffer that was edited.
    r = record_ptr(rcred(db, at));
    const char* const stored = occ_text(r.get(), 3, 1);
    ASSERT_EQ(stored, text);
    // The position in the file just behind the text: where the record starts, plus the way from
    // there to the text's end. If new letters go in front and the rest stays, this number hardly
    // ever changes in 200 rounds.
    ends.insert(mlpdma(db, at) + (stored + text.size() - reinterpret_cast<const char*>(r->record)));
  }
  EXPECT_LT(ends.size(), 5u);
}

TEST_F(a_company, keeps_a_record_short_whose_text_changes_its_length_all_the_time) {
  const mlDMA at = add("item");
  for (int n = 0; n < 200; ++n) {
    record_ptr r(rcredl(db, at));
    // The lengths go from 0 to 6 and start again, so the record grows and shrinks all the time.
    // Room added at each growth and never given back would soon pass the limit of 60.
    occ_put_text(r.get(), 3, 1, std::string(n % 7, 'x').c_str());
    ASSERT_EQ(rcwrtd(db, r), at);
  }
  EXPECT_LT(head_of(record_ptr(rcred(db, at)).get())->length, 60);
}

TEST_F(a_company, lets_the_longest_records_grow) {
  const mlDMA at = add("scan");
  // Both lie below the largest space that can be asked for, which a later test finds at ten
  // million bytes. Room for growth must not push the second over it.
  for (const int length : {8'950'000, 9'900'000}) {
    const std::string bytes(length, 'x');
    record_ptr r(rcredl(db, at));
    occ_put_text(r.get(), 3, 1, bytes.c_str());
    ASSERT_EQ(rcwrtd(db, r), at);
    EXPECT_EQ(occ_text(record_ptr(rcred(db, at)).get(), 3, 1), bytes);
  }
}

TEST_F(a_company, moves_a_record_to_the_table_that_its_buffer_names) {
  ASSERT_TRUE(make_table(db, things + 1, "OTHERS", {"1:49160:20"}));
  const mlDMA first = add("first"), moved = add("moved"), last = add("last");
  record_ptr r(rcredl(db, moved));
  // Only the head in the buffer is changed; the write notices that the table differs from the
  // stored one and moves the record. Its old neighbours are joined, and its key leaves the old
  // table's index.
  head_of(r.get())->file = things + 1;
  EXPECT_EQ(rcwrtd(db, r), moved);
  EXPECT_EQ(mlfirst(db, things + 1), moved);
  EXPECT_EQ(mlget(db, last, 1), first);
  EXPECT_EQ(find("moved"), 0u);
  // The address is good, but the reader insists on the former table, so it gets no buffer and a
  // message with both names.
  EXPECT_EQ(record_ptr(rcredf(db, moved, things)), nullptr);
  expected = {"File mismatch (was: OTHERS, should be: THINGS)"};
}

TEST_F(a_company, has_one_of_a_kind_records) {
  // rcone gives nothing for a record that isn't there yet and says nothing about it, while rconel
  // on the next line makes one to fill in.
  EXPECT_EQ(record_ptr(rcone(db, 10)), nullptr);
  record_ptr r(rconel(db, 5));
  ASSERT_TRUE(r);
  // The table number of such a record is 1000 plus its own number, here 5.
  EXPECT_EQ(head_of(r.get())->file, 1005);
  occ_put_text(r.get(), 1, 1, "kept");
  EXPECT_NE(rcwrtd(db, r), 0u);
  r.reset(rcone(db, 5));
  EXPECT_STREQ(occ_text(r.get(), 1, 1), "kept");
  EXPECT_FALSE(rcdel(db, r));

  // A table number of 1010 stands for record 10, which can't be made by way of rcalc: the write is
  // refused with a message.
  r.reset(rcalc(db, 1010));
  EXPECT_EQ(rcwrtd(db, r), 0u);
  // These are the nearest numbers outside the range 1 to 127.
  for (int n : {0, 128}) EXPECT_EQ(rcone(db, n), nullptr);
  expected = {"Can't delete one-of-a-kind records", "System Defaults record may be damaged",
              "One-of-a-kind read DMA out of range.", "One-of-a-kind read DMA out of range."};
}

TEST_F(a_company, gives_bytes_by_position_and_guards_its_header) {
  std::uint64_t word = 7, back = 0;
  EXPECT_FALSE(kelout(db, 16, 8, &word));
  current_pws()->raise(flag::header_write);
  EXPECT_TRUE(kelout(db, 534, 4, &word));
  // The permission raised above was spent by the write before, so the same bytes are refused now
  // and the 7 stays.
  EXPECT_FALSE(kelout(db, 534, 4, &word));
  EXPECT_NE(kelin(db, 534, 4, &back), nullptr);
  EXPECT_EQ(back, 7u);
  EXPECT_EQ(kelin(db, 15'000'000'000, 8, &back), nullptr);  // behind the end: no message
  // A failed read fills the buffer with blanks, hexadecimal 20, so nothing from the read before is
  // left in it.
  EXPECT_EQ(back, 0x2020202020202020u);
  // Two kinds of too far: a position behind the end of the file fails silently, one above
  // 16,000,000,000 is reported.
  EXPECT_EQ(kelin(db, 16'000'000'001, 8, &back), nullptr);
  EXPECT_FALSE(kelout(24, 5000, 8, &word));
  expected = {
      "Unauhorized attempt to write to database header", "Unauhorized attempt to write to database header",
      "Attempt to read from position greater than 16 GBytes, file=1", "Database number (handle) is invalid"};
}

TEST_F(a_company, reads_into_the_same_buffer_when_asked) {
  const mlDMA one = add("one\xFFtwo\xFFthree"), other =
                                                    add("a\xFF"
                                                        "b\xFF"
                                                        "c and the rest of it");
  const auto read = [&](mlDMA address, auto how) {
    // Both flags are raised anew for each read, since they hold only for the next one. A plain
    // rcred afterwards gives another buffer.
    current_pws()->raise(flag::reuse_buffer);
    current_pws()->raise(flag::want_cache);
    return how(db, address);
  };
  record_buffer* kept = read(one, rcredl);
  EXPECT_STREQ(occ_text(kept, 1, 3), "three");
  // The pointer is the same but now holds the other record, and the lock that came with the first
  // read has been given back.
  EXPECT_EQ(read(other, rcred), kept);
  EXPECT_STREQ(occ_text(kept, 1, 3), "c and the rest of it");
  EXPECT_FALSE(WarnPWSLockSet());

  EXPECT_EQ(read(0, rcred), nullptr);  // a link that leads nowhere
  EXPECT_NE(record_ptr(rcred(db, one)).get(), kept);

  rcdmp(kept);  // its descriptor goes to the next buffer
  const record_ptr unrelated(rcred(db, other));
  const record_ptr again(read(one, rcred));
  EXPECT_EQ(head_of(unrelated.get())->address, other);
}

TEST_F(a_company, tells_of_addresses_that_lead_to_no_record) {
  const mlDMA at = add("a longer text than a link");
  // Only two of the four are reported: 100 as too low and at + 1 as odd. A link of 0 and an
  // address behind the end give no record and no message.
  for (const mlDMA wrong : {mlDMA{0}, mlDMA{100}, at + 1, mlDMA{15'000'000'000}})
    EXPECT_FALSE(rcred(db, wrong));
  const std::int32_t freed = -1;
  std::int32_t length;
  kelin(db, mlpdma(db, at), 4, &length);
  // A length of -1 marks the space as free while the address still leads there. The true length is
  // put back afterwards, or the check at the end would find a damaged record.
  kelout(db, mlpdma(db, at), 4, &freed);
  EXPECT_FALSE(rcred(db, at));
  kelout(db, mlpdma(db, at), 4, &length);
  expected = {"Record read DMA too low.", "mlDMA odd file=1",
              "Attempt to access free record, mldma: " + std::to_string(at) + " db=1"};
}

TEST_F(a_company, can_be_written_step_by_step) {
  const record_ptr r(rcalc(db, 50));
  occ_put_text(r.get(), 1, 1, std::string(175, 'x').c_str());
  record_head& head = *head_of(r.get());
  ASSERT_EQ(head.length, 200);
  // The address comes first and is already locked, which the unlock on the next line shows. The
  // record stands in its table from here on, but reads as missing until it has a place.
  const mlDMA at = head.address = mlalc(db, r.get());
  EXPECT_TRUE(rcdunlok(db, at));
  EXPECT_EQ(get_ml_chain(db, 50), at);
  EXPECT_EQ(text_of(at), "none");
  const DMA data = dbalc(db, true, head.length);
  EXPECT_TRUE(kelout(db, data, head.length, r->record));
  // Ties the address to the space that was just filled. Doing it before the bytes are written
  // would let a reader find whatever lay there.
  EXPECT_EQ(mlput(db, data, at, head.length), data);
  EXPECT_EQ(text_of(at).size(), 175u);
  EXPECT_TRUE(mlChangeFile(db, at, 51));
  EXPECT_EQ(std::pair(mlfirst(db, 50), mlfirst(db, 51)), std::pair(mlDMA{0}, at));
  // Takes the address out of its table but leaves the space alone, which rcfre gives back below. A
  // second attempt finds nothing to free.
  EXPECT_TRUE(mlfre(db, at));
  EXPECT_FALSE(mlfre(db, at));
  rcfre(db, data);
  EXPECT_EQ(dmamlp(db, data), at);
  // The freed space has 200 bytes and 100 are wanted. They are cut from the rear, so the part in
  // front keeps its start.
  EXPECT_EQ(dbalc(db, false, 100), data + 100);  // the front stays free
  EXPECT_EQ(bktalc(db) % page_size, 0u);
  EXPECT_EQ(dbalc(db, false, 10'000'001), 0u);
  EXPECT_TRUE(test_freechains(db) && same_size(db));
  expected = {"Can't free MLE", "Invalid allocation request size"};
}

TEST_F(a_company, hands_out_no_space_while_an_older_header_stands) {
  file_header old, now;
  kelin(db, 0, sizeof old, &old);
  const mlDMA large = add(std::string(20'000, 'x').c_str());
  kelin(db, 0, sizeof now, &now);
  // The file now claims to end before the large record, and space handed out from there would be
  // written over it. The station remembers the higher mark and refuses.
  put_in_header(0, sizeof old, &old);
  EXPECT_EQ(add(std::string(20'000, 'y').c_str()), 0u);
  // The right header must be back before the teardown, as the check would otherwise miss what lies
  // behind the old mark.
  put_in_header(0, sizeof now, &now);
  EXPECT_EQ(text_of(large)[0], 'x');
  expected = {"Database new high water is less than old (1), file=1\rNew hiwater=" +
                  std::to_string(old.high_water) + ", Old hiwater=" + std::to_string(now.high_water),
              "Can't write record"};
}

// Else the record would be there, and nobody could find it.
TEST_F(a_company, that_has_no_room_for_a_key_keeps_the_record_as_it_was) {
  for (int n = 100; n < 300; ++n) add(("thing " + std::to_string(n)).c_str());
  const mlDMA last = find("thing 299");
  std::uint64_t before = 0;
  kelin(db, offsetof(file_header, high_water), sizeof before, &before);
  // Leaves 1,000 bytes up to the last possible position, too few for the new block that the index
  // needs.
  const std::uint64_t full = last_position - 1000;
  put_in_header(offsetof(file_header, high_water), sizeof full, &full);
  record_ptr r(rcredl(db, last));
  occ_put_text(r.get(), 1, 1, "thing 001");  // as long as before, but among others in a full block
  EXPECT_EQ(rcwrtd(db, r), 0u);
  EXPECT_EQ(text_of(last), "thing 299");
  // The old key must still be there too: a write that fails at the new key may not have removed
  // the other one already.
  EXPECT_EQ(find("thing 299"), last);
  put_in_header(offsetof(file_header, high_water), sizeof before, &before);
  // The station remembers the mark as well, and with the high one left there it would take the
  // true header for an older one and hand out no space.
  get_global_record()->slots[db].high_water = before;
  EXPECT_EQ(messages.back(), "Can't write record");
  expected = messages;
}

TEST_F(a_company, of_the_former_version_gets_its_indexes_built_when_it_is_opened) {
  const mlDMA at = add("kept");
  {
    const record_ptr index(ixopen(db, things, 1));
    index_key key = {};
    put_key_text(key, index.get(), 1, "kept");
    // Takes the key out of the index but leaves the record, so that a search can succeed only
    // after the index has been built anew.
    ASSERT_TRUE(ixeld(db, index.get(), key, things, 1));  // without its address
  }
  EXPECT_EQ(find("kept"), 0u);
  char version[10] = "VER C/S0";
  put_in_header(offsetof(file_header, version), sizeof version, version);
  // The version is looked at during opening, so the file has to be closed and opened again. It
  // then bears the new version and the key is back.
  kelclose(db);
  db = kelopen(path.c_str());
  kelin(db, offsetof(file_header, version), sizeof version, version);
  EXPECT_STREQ(version, "1.0(A)");
  EXPECT_EQ(find("kept"), at);
}

TEST_F(a_company, rebuilds_a_record_in_fresh_space) {
  const mlDMA at = add("same");
  const DMA before = mlpdma(db, at);
  // The text isn't changed, and an ordinary write would leave the record where it is. The first
  // flag makes it move all the same; the second saves the copy that writes otherwise compare with.
  const flag_scope rebuild(current_pws(), flag::rebuild), no_copy(current_pws(), flag::no_stored_copy);
  const record_ptr r(rcredl(db, at));
  EXPECT_FALSE(r->stored_copy);
  EXPECT_EQ(rcwrt_fast(db, r.get()), at);
  EXPECT_NE(mlpdma(db, at), before);
  EXPECT_EQ(find("same"), at);
}

// As the report designer does it, to have tables of its own.
TEST_F(a_company, lends_its_directories_to_the_temporary_database) {
  make_tmpidx_lib();
  file_header own, blank;
  kelin(db, 0, sizeof own, &own);
  ASSERT_TRUE(kelin(temporary_slot, 0, sizeof blank, &blank));
  for (int n : {0, 1}) {
    blank.dd[n] = own.dd[n];
    // The root is a place in the company's file and means nothing in the temporary one. With 0 the
    // index begins empty, and ixbuild makes it below.
    blank.dd[n].index.root = 0;
  }
  current_pws()->raise(flag::header_write);
  ASSERT_TRUE(kelout(temporary_slot, 0, sizeof blank, &blank));
  // The directories are read anew after each change to them, before and after their indexes are
  // built, so that make_table can find its way.
  keldad(temporary_slot);
  for (int n : {1, 2}) rcdmp(ixbuild(temporary_slot, 1, nullptr, n, "DD"));
  keldad(temporary_slot);
  ASSERT_TRUE(make_table(temporary_slot, things, "THINGS", {"1:49160:20"}));
  // The helpers work on db, so for a while it names the temporary database. The last line closes
  // that one and gives the company back to the teardown.
  const int company = std::exchange(db, temporary_slot);
  const mlDMA at = add("for now");
  EXPECT_EQ(find("for now"), at);
  std::uint16_t number = 0;
  EXPECT_TRUE(record_ptr(dadfilEX(db, "things", &number)));
  EXPECT_EQ(number, things);
  kelclose(std::exchange(db, company));
}

TEST_F(a_company, opens_a_short_blank_file_and_looks_in_the_other_folder) {
  const std::string name = path + ".short";
  const disk_file f = open_file(name.c_str(), open_mode::create);
  disk_resize(f, 1000);
  std::strcpy(get_global_record()->alternative_folder, "/tmp/");
  // The four characters "/tmp" are replaced by a folder that doesn't exist, so the opening can
  // succeed only through the alternative folder and the name at the end.
  const int slot = kelopen(("\\nowhere" + name.substr(4)).c_str());
  get_global_record()->alternative_folder[0] = 0;
  EXPECT_EQ(slot, 2);
  // The file had 1,000 bytes, so opening it has made it longer.
  EXPECT_EQ(lseek_file(f, 0, 2), 2000);
  EXPECT_TRUE(kelclose(slot) && close_handle(f) && delete_file(name.c_str()));
  EXPECT_FALSE(kelclose(26));
  expected = {"Invalid KELMAR file handle in KELCLOSE"};
}

// A folder "My.Library" may hold companies; a library takes no table over from another one.
TEST_F(a_company, is_told_from_a_library_by_its_name) {
  const std::string folder = path + ".library/", system = folder + "quorvald.lib",
                    other = folder + "other.lib", company = folder + "company.dat";
  std::filesystem::create_directory(folder);
  std::filesystem::copy_file(path, system);
  // The order fixes the slots: the company from the setup has 1, other.lib gets 2 and company.dat
  // gets 3. The system library goes to its own slot wherever it comes in line.
  for (const std::string& name : {other, company}) {
    ASSERT_TRUE(make_database(name.c_str()));
    ASSERT_TRUE(kelopen(name.c_str()));
  }
  ASSERT_EQ(kelopen(system.c_str()), library_slot);
  const database_slot* slots = get_global_record()->slots;
  // Both libraries are closed to writing. company.dat isn't, although the name of its folder
  // contains ".lib" too.
  EXPECT_FALSE(slots[2].writable || slots[library_slot].writable);
  EXPECT_TRUE(slots[3].writable);
  // The system library is a copy of the company and does have this table, but a library in slot 2
  // must not get it from there.
  EXPECT_EQ(dadfil(2, "things"), 0);
  std::string listing = folder + "listing.txt";
  // The path is given with backslashes, and the file must still arrive in the folder.
  std::replace(listing.begin(), listing.end(), '/', '\\');
  const disk_file written = open_file(listing.c_str(), open_mode::create);
  EXPECT_EQ(write_file(written, "x", 1), 1);
  close_handle(written);
  for (const int slot : {2, 3, library_slot}) kelclose(slot);
  std::filesystem::remove_all(folder);
  expected = {"Can't read THINGS table definition"};
}

TEST_F(a_company, has_plain_files_beside_it) {
  const std::string name = path + ".txt", library = path + ".lib";
  EXPECT_EQ(open_file(name.c_str(), 0), no_file);
  disk_file f = open_file(name.c_str(), open_mode::create);
  EXPECT_EQ(write_file(f, "abcdef", 6), 6);
  EXPECT_EQ(lseek_file(f, -4, 1), 2);
  // The twin shares the position of f, which is 2, and stays open when f is closed. So it reads
  // the four characters from there on.
  const disk_file twin = dup_file(f);
  close_handle(f);
  char text[260] = "";
  EXPECT_EQ(read_file(twin, text, 100), 4);
  EXPECT_STREQ(text, "cdef");
  f = open_file(name.c_str(), open_mode::append);
  write_file(f, "g", 1);
  EXPECT_EQ(lseek_file(twin, 0, 2), 7);
  // The position is 7 at this point, yet the file is empty afterwards: the whole content goes, not
  // just what lies behind the position.
  EXPECT_TRUE(truncate_file(twin));
  EXPECT_EQ(lseek_file(f, 0, 2), 0);
  close_handle(f);
  close_handle(twin);

  disk_rename(name.c_str(), library.c_str());
  // Libraries and databases can be opened as plain files but take no bytes. Asking for the company
  // with create must not empty it either, which the teardown's check would show.
  for (const auto& [kept, mode] : {std::pair{library, 0}, std::pair{path, open_mode::create}}) {
    f = open_file(kept.c_str(), mode);
    EXPECT_NE(f, no_file);
    EXPECT_EQ(write_file(f, "x", 1), 0);
    close_handle(f);
  }
  EXPECT_TRUE(find_file((path + ".*").c_str(), text));
  // Only the name is given back, without the folder. When there are no more, next_file is false
  // and leaves the text empty.
  EXPECT_EQ("/tmp/" + std::string(text), library);
  EXPECT_FALSE(next_file(text) || *text);
  EXPECT_TRUE(delete_file(library.c_str()));
  EXPECT_FALSE(find_file((path + ".*").c_str(), text));
}

TEST_F(a_company, counts_fields_and_knows_the_word_for_the_credits) {
  int counts[4];
  // Without a record the answer is 0, and none of the places for results is needed.
  EXPECT_EQ(CountFields(db, 0, nullptr, nullptr, nullptr, nullptr, nullptr), 0);
  const record_ptr r(rctmp());
  occ_put_text(r.get(), 2, 3, "x");
  occ_put_value(r.get(), 1, 2, 7);
  EXPECT_EQ(CountFields(db, 0, r.get(), counts, counts + 1, counts + 2, counts + 3), 1000);
  EXPECT_EQ(std::vector(counts, counts + 4), (std::vector{3, 3, 2, 2}));

  // These are arrays because ststs may write into its argument. The first isn't the word and stays
  // as it is; the second is recognised, shows a box and is emptied, so the two joined give just
  // ".zur".
  char other[] = ".zur", word[] = ".Zur.kyvao.IRHV?";
  EXPECT_NE(ststs(other), 0);
  EXPECT_EQ(ststs(word), 0);
  EXPECT_EQ(std::string(other) + word, ".zur");
  expected = {"a box"};
}

// What happens to a company file that is damaged, or whose disk is full.
#include <gtest/gtest.h>
#include <sys/resource.h>
#include <unistd.h>

#include <csignal>
#include <map>
#include <random>

#include "corekit/corekit.h"
#include "pws.h"
#include "record/check.h"
#include "record/journal.h"
#include "record/store.h"
#include "record/upkeep.h"
#include "tests/fixtures/company.h"

// Alerts end up here instead of on a screen, so tests can check whether and what the user was
// told. A test that looks at it clears it first.
static std::vector<std::string> messages;
int show_alert(std::uint32_t, const char* text) {
  messages.push_back(text);
  return 0;
}

namespace {
// The process id keeps runs side by side apart. sound is the company as it was built, and path is
// the copy that tests damage. path is initialised from sound, so their order has to stay.
const std::string sound = "/tmp/damage_test." + std::to_string(getpid()) + ".dat", path = sound + ".bad";
constexpr int first_table = 41, tables = 3;

// Spreads the names, so that records filed in sequence land all over the index: 1501 * 7919 =
// 11,886,419 gives NAME86419. 7919 shares no factor with 100,000, so names differ for all n below
// that.
std::string name_of(int n) { return "NAME" + std::to_string(n * 7919 % 100'000); }

// The number decides everything about a record: its table is 41 + n % 3, and its third column has
// n % 90 letters, so lengths vary from 0 to 89. find and holds can therefore work out again what
// should be there.
void add(int db, int n) {
  record_buffer* r = rcalc(db, first_table + n % tables);
  occ_put_text(r, 1, 1, name_of(n).c_str());
  occ_put_text(r, 2, 1, std::to_string(n).c_str());
  occ_put_text(r, 3, 1, std::string(static_cast<std::size_t>(n % 90), 'x').c_str());
  rcwrtd(db, r);
}

// Goes through the table's index, while holds reads by address. Tests use both, because a record
// can be sound and yet not be found. 0 means that the index couldn't be opened or has no such key.
mlDMA find(int db, int n) {
  mem_block* index = ixopen(db, first_table + n % tables, 1);
  std::uint8_t key[most_key_bytes + 8] = {};
  if (index) put_key_text(key, index, 1, name_of(n).c_str());
  const mlDMA found = index ? ixexac(db, index, key) : 0;
  mem_free(index);
  return found;
}

// False for address 0, for a record that can't be read, and for one whose name or number belongs
// to another n.
bool holds(int db, mlDMA at, int n) {
  record_ptr r(at ? rcred(db, at) : nullptr);
  return r && name_of(n) == occ_text(r.get(), 1, 1) && std::to_string(n) == occ_text(r.get(), 2, 1);
}

// What holds only zeros, most of the journal, is left out: it reads the same.
void put_file(const std::string& file, const std::string& all) {
  // Compared in blocks of 64 KB. The file is emptied first and then given its full size, so the
  // blocks that are skipped read as zeros and nothing of an earlier test shows through.
  static const std::string zeros(1 << 16, 0);
  const disk_file f = disk_open(file.c_str(), file_mode::create | file_mode::truncate);
  disk_resize(f, all.size());
  for (std::size_t at = 0; at < all.size(); at += zeros.size()) {
    const std::size_t now = std::min(zeros.size(), all.size() - at);
    if (std::memcmp(&all[at], zeros.data(), now)) disk_write(f, at, &all[at], now);
  }
  disk_close(f);
}

// Building the company takes long, so it is done once for all tests, and its bytes are kept in
// memory. Each test begins by writing them to path and may ruin that copy as it likes.
struct damaged : testing::Test {
  static constexpr int count = 3000;
  static inline std::vector<mlDMA> addresses;
  static inline std::string bytes;
  static inline DMA high_water = 0, journal = 0, half = 0;

  static void SetUpTestSuite() {
    const int db = make_company(sound.c_str());
    for (int n = 0; n < tables; ++n)
      ASSERT_TRUE(make_table(db, first_table + n, ("T" + std::to_string(n)).c_str(),
                             {"1:49160:20", "2:3:4;1:16392:20", "3:16392:40"}));
    for (int n = 0; n < count; ++n) add(db, n);
    // Deleting each tenth record, 300 of the 3000, leaves free space and gaps, so that those
    // structures are there to be damaged too.
    for (int n = 0; n < count; n += 10) {
      record_ptr r(rcredl(db, find(db, n)));
      EXPECT_TRUE(rcdel(db, r));
    }
    // Deleted records get address 0 here, and the loops that count losses pass over them by that.
    addresses.clear();
    for (int n = 0; n < count; ++n) addresses.push_back(find(db, n));
    file_header header;
    kelin(db, 0, sizeof header, &header);
    high_water = header.high_water;
    journal = header.journal;
    half = header.journal_size;
    // The company has to be without faults before it is damaged, or later counts would prove
    // nothing. It is closed before its bytes are read, so that they are those of a finished file.
    EXPECT_EQ(check_database(db, [](const char* fault) { ADD_FAILURE() << fault; }), 0);
    kelclose(db);
    bytes = bytes_in(sound);
    messages.clear();
  }
  static void TearDownTestSuite() {
    disk_remove(sound.c_str());
    disk_remove(path.c_str());
  }
};
}

TEST_F(damaged, chains_indexes_and_free_space_are_built_anew_without_losing_a_record) {
  std::mt19937 random(1);
  // Each entry works out its place only when it is called inside change, since some have to follow
  // the open file's header or indexes. For example, the count of table 41 lies 8 * 41 = 328 bytes
  // into record_count.
  std::map<std::string, std::function<DMA(view&)>> places{
      {"master element", [&](view&) { return addresses[1501]; }},
      {"chain", [&](view&) { return chain_head(first_table); }},
      {"its data's place", [&](view&) { return addresses[1502] + offsetof(master_element, data); }},
      {"free space", [&](view& v) { return v.header()->free_chain[1]; }},
      {"free chains", [&](view&) { return offsetof(file_header, free_chain); }},
      {"index", [&](view& v) { return index_of(table_indexes(v, first_table + 1)[1]).root + 100; }},
      {"directory", [&](view& v) { return v.header()->dd[0].index.root; }},
      {"counts", [&](view&) { return offsetof(file_header, record_count) + 8 * first_table; }},
  };
  for (auto& [what, place] : places) {
    SCOPED_TRACE(what);
    put_file(path, bytes);
    const int db = kelopen(path.c_str());
    ASSERT_GT(db, 0);
    EXPECT_TRUE(change(db, [&](view& v) {
      std::uint8_t rubbish[16];
      for (std::uint8_t& byte : rubbish) byte = static_cast<std::uint8_t>(random());
      return v.write(place(v), sizeof rubbish, rubbish);
    }));
    // The damage must be noticed first, or the mending that follows would show nothing.
    EXPECT_GT(check_database(db, [](const char*) {}), 0);
    std::string told;
    EXPECT_EQ(mend_database(db, [&](const char* text) { told += text + std::string("\n"); }), 0);
    int lost = 0;
    // A record counts as lost unless it is still at its old address and the index leads to that
    // same address. Mending may rebuild what points to records, but not move them.
    for (int n = 0; n < count; ++n)
      if (addresses[n] && (!holds(db, addresses[n], n) || find(db, n) != addresses[n])) ++lost;
    EXPECT_EQ(lost, 0);
    if (HasFailure()) std::puts(told.c_str());
    kelclose(db);
  }
}

// Without its first page nothing in the file is found any more, though all of it is there.
TEST_F(damaged, header_is_built_anew_from_what_lies_in_the_file) {
  const struct {
    const char* what;
    DMA from;
    std::size_t count;
    char byte;
  } damages[] = {{"all of it", 0, sizeof(file_header), 0},
                 {"rubbish", 0, sizeof(file_header), 'x'},
                 {"the journal's place", offsetof(file_header, journal), 3, 'x'},
                 {"a sector without chains", chain_head(first_table) - 100, 512, 0},
                 {"one byte of a record's place", single_record_slot(1) + 2, 1, 'x'}};
  // Of older changes some bytes read like the head of a later one.
  const journal_entry like_one{.number = 1ull << 34, .place = 67'455'286, .bytes = 67'455'286};
  for (const auto& d : damages) {
    SCOPED_TRACE(d.what);
    put_file(path, bytes);
    const disk_file f = disk_open(path.c_str(), 0);
    const std::string bad(d.count, d.byte);
    disk_write(f, d.from, bad.data(), bad.size());
    // Put into the middle of the journal's first half. Its number is far higher than those of real
    // entries, so a search that trusted the highest number alone would follow it.
    disk_write(f, journal + half / 2, &like_one, sizeof like_one);
    disk_close(f);
    // Such a file must not open at all. mend_journal works on the path for that reason and returns
    // the opened file, on which mend_database can then go on.
    EXPECT_EQ(kelopen(path.c_str()), 0);
    EXPECT_EQ(check_journal(path.c_str(), [](const char*) {}), 1);
    const int db = mend_journal(path.c_str(), [](const char*) {});
    ASSERT_GT(db, 0);
    EXPECT_EQ(mend_database(db, [](const char*) {}), 0);
    int lost = 0;
    for (int n = 0; n < count; ++n)
      lost += addresses[n] && !(holds(db, addresses[n], n) && find(db, n) == addresses[n]);
    EXPECT_EQ(lost, 0);
    // Being readable isn't enough: the mended file must also take a new record, find it again and
    // pass the full check.
    add(db, count);
    EXPECT_TRUE(holds(db, find(db, count), count));
    EXPECT_EQ(check_database(db, [](const char* fault) { ADD_FAILURE() << fault; }), 0);
    kelclose(db);
    // TearDownTestSuite removes only sound and path, so the copy kept beside the file is removed
    // here in each round.
    disk_remove((path + ".damaged").c_str());
  }
}

TEST_F(damaged, index_whose_place_is_wrong_gets_a_new_one) {
  put_file(path, bytes);
  const int db = kelopen(path.c_str());
  record_ptr definition(deffil(db, "T1"));
  definition.reset(rcredl(db, head_of(definition.get())->address));
  // The place of T1's index now names record 1501, which belongs to that table. Whoever took it
  // for the index and wrote there would destroy the record, so both the record and its index entry
  // are checked afterwards.
  occ_put_value(definition.get(), 11, 1, addresses[1501]);
  ASSERT_TRUE(rcwrtd(db, definition));
  EXPECT_EQ(mend_database(db, [](const char*) {}), 0);
  EXPECT_TRUE(holds(db, addresses[1501], 1501));
  EXPECT_EQ(find(db, 1501), addresses[1501]);
  kelclose(db);
}

TEST_F(damaged, record_gets_its_element_back_and_amounts_are_not_taken_for_records) {
  put_file(path, bytes);
  const int db = kelopen(path.c_str());
  // Two amounts and the head of a long column read as: a record of 40 bytes, with its address, of table 2.
  const DMA victim = mlpdma(db, addresses[1709]) + 40;
  record_buffer* invoice = rcalc(db, first_table);
  occ_put_value(invoice, 1, 1, 40);
  occ_put_value(invoice, 1, 2, victim);
  occ_put_value(invoice, 2, 30, 1);
  rcwrtd(db, invoice);
  // Read before the mending, to compare it whole afterwards: the forged head names the place of
  // this record.
  const record_ptr before(rcred(db, addresses[1709]));

  // With its element pointing to address 4, record 1501 can only be found by searching the file
  // for its data. That search also comes across the amounts that look like a record's head.
  const DMA nowhere = 4;
  kelout(db, addresses[1501] + offsetof(master_element, data), sizeof nowhere, &nowhere);
  EXPECT_EQ(mend_database(db, [](const char*) {}), 0);
  EXPECT_TRUE(holds(db, addresses[1501], 1501));
  EXPECT_EQ(rccmp(before.get(), record_ptr(rcred(db, addresses[1709])).get()), 0);
  kelclose(db);
}

TEST_F(damaged, record_that_is_lost_is_named_until_somebody_gives_it_up) {
  put_file(path, bytes);
  const int db = kelopen(path.c_str());
  // A length of zero over the start of the data leaves nothing to rebuild the record from, so
  // mend_database returns 1 for the one record it couldn't save, and names it.
  const std::int32_t no_length = 0;
  ASSERT_TRUE(kelout(db, mlpdma(db, addresses[1501]), sizeof no_length, &no_length));
  std::string told;
  EXPECT_EQ(mend_database(db, [&](const char* text) { told += text + std::string("\n"); }), 1);
  EXPECT_NE(told.find(" is damaged: " + name_of(1501)), std::string::npos) << told;
  kelclose(db);
  // Giving up is a separate step on the closed file, so that mending alone never drops a record.
  // Afterwards nothing is reported, the name is no longer found, and the neighbour 1502 is still
  // there.
  ASSERT_EQ(give_up_lost_records(path.c_str(), [](const char*) {}), 1);
  const int without = kelopen(path.c_str());
  EXPECT_EQ(mend_database(without, [](const char*) {}), 0);
  EXPECT_EQ(find(without, 1501), 0U);
  EXPECT_TRUE(holds(without, addresses[1502], 1502));
  kelclose(without);
  EXPECT_TRUE(disk_remove((path + ".damaged").c_str())) << "what was there is kept";
}

TEST_F(damaged, file_is_mended_while_others_go_on_filing) {
  put_file(path, bytes);
  const int db = kelopen(path.c_str());
  const std::uint64_t rubbish = 12'345;
  // Two faults at once: a wrong count for table 41, and a free chain that begins at the living
  // record 1. If that chain were used, new records could be given a place that is taken.
  change(db, [&](view& v) {
    return v.put(offsetof(file_header, record_count) + 8 * first_table, rubbish) &&
           v.put(offsetof(file_header, free_chain) + 8 * 14, addresses[1]);
  });
  int n = count;
  // Called with each message of the mending, so it files and deletes in the middle of it. Each
  // call adds 30 records, up to number 6000, and deletes one old one: 4 after the first call, then
  // 7, then 10, which is gone already and reads as null.
  const auto meanwhile = [&](const char*) {
    for (int more = 0; more < 30 && n < 2 * count; ++more) add(db, n++);
    record_ptr r(rcredl(db, addresses[(n - count) / 30 * tables + 1]));
    if (r) rcdel(db, r);
  };
  EXPECT_EQ(mend_database(db, meanwhile), 0);
  for (int filed = count; filed < n; ++filed) EXPECT_TRUE(holds(db, find(db, filed), filed));
  kelclose(db);
}

// Whatever the bytes are: no crash, no endless loop, and what can still be read is right.
TEST_F(damaged, file_with_random_bytes_never_misleads) {
  // A fixed seed makes each run damage the same bytes, so a round that fails can be repeated.
  // TEST_SECONDS asks for a longer run, at 20 rounds for each second.
  std::mt19937 random(2);
  const char* given = std::getenv("TEST_SECONDS");
  const int rounds = given ? 20 * std::atoi(given) : 60;
  for (int round = 0; round < rounds; ++round) {
    SCOPED_TRACE(round);
    put_file(path, bytes);
    const disk_file f = disk_open(path.c_str(), 0);
    // The rounds take turns: the first 4096 bytes, then the journal's first 2,000,000, then from
    // the end of its first half up to the high water mark. Each round gets 1 to 20 patches of 1 to
    // 64 bytes.
    const std::size_t around = round % 3 == 0 ? 4096 : round % 3 == 1 ? journal + 2'000'000 : high_water;
    const std::size_t from = round % 3 == 1 ? journal : round % 3 == 2 ? journal + half : 0;
    for (int n = 0; n < 1 + round % 20; ++n) {
      const std::size_t at = from + random() % (around - from);
      std::string bad(1 + random() % 64, 0);
      for (char& c : bad) c = static_cast<char>(random());
      disk_write(f, at, bad.data(), bad.size());
    }
    disk_close(f);
    const int db = kelopen(path.c_str());
    // Refusing to open the file is a good answer to damage, so such a round is over.
    if (!db) continue;
    for (int n = 0; n < count; n += 7) {
      const mlDMA at = find(db, n);
      record_ptr r(at ? rcred(db, at) : nullptr);
    }
    for (int n = count; n < count + 100; ++n) add(db, n);
    // Deletes 1, 71, 141 and so on, which are the numbers with n % 70 == 1 that the count of
    // losses leaves out.
    for (int n = 1; n < count; n += 70) {
      record_ptr r(rcredl(db, addresses[n]));
      if (r) rcdel(db, r);
    }
    mend_database(db, [](const char*) {});
    int lost = 0;
    // Losses are counted only in rounds that damaged the first 4096 bytes. In the others the
    // patches may have hit records themselves, and it is enough that nothing crashes or hangs.
    for (int n = 0; n < count && round % 3 == 0; ++n)
      if (n % 70 != 1 && addresses[n] && !holds(db, addresses[n], n)) ++lost;
    EXPECT_EQ(lost, 0);
    kelclose(db);
    messages.clear();
  }
}

TEST_F(damaged, file_that_was_cut_short_is_never_written) {
  for (const double part : {0.0001, 0.3, 0.9, 0.999}) {
    const std::string cut =
        bytes.substr(0, static_cast<std::size_t>(static_cast<double>(bytes.size()) * part));
    put_file(path, cut);
    messages.clear();
    const int db = kelopen(path.c_str());
    // The user has to be told, whether the file opens or not. If it does open, reading is allowed,
    // and the add below must leave no trace in the file.
    EXPECT_FALSE(messages.empty()) << part;
    if (db) {
      for (int n = 1; n < count; n += 10) find(db, n);
      add(db, count);
      kelclose(db);
    }
    // Compared inside EXPECT_TRUE, because EXPECT_EQ would print both files on a failure.
    EXPECT_TRUE(bytes_in(path) == cut) << part;
  }
}

TEST_F(damaged, nothing_is_by_a_full_disk) {
  put_file(path, bytes);
  std::signal(SIGXFSZ, SIG_IGN);
  rlimit before;
  getrlimit(RLIMIT_FSIZE, &before);
  // Leaves 200,000 bytes to grow. The hard limit stays as it was, so the soft one can be raised
  // again, and the signal is ignored so that a write beyond it fails instead of ending the
  // program.
  const rlimit full{bytes.size() + 200'000, before.rlim_max};
  const int db = kelopen(path.c_str());
  ASSERT_GT(db, 0);
  setrlimit(RLIMIT_FSIZE, &full);
  messages.clear();
  int n = count;
  // Files until the first message appears. n has then gone one past the record that didn't fit,
  // which is why n - 1 is filed again at the end.
  for (; n < count + 100'000 && messages.empty(); ++n) add(db, n);
  ASSERT_FALSE(messages.empty());
  EXPECT_TRUE(messages[0].starts_with("You are almost out of room")) << messages[0];
  record_ptr r(rcredl(db, addresses[1]));  // what needs no room goes on
  occ_put_text(r.get(), 2, 1, "2");
  // The new text is as long as the old, "2" for "1", so the record fits where it was and keeps its
  // address.
  EXPECT_EQ(rcwrtd(db, r), addresses[1]);
  // A filing is tried once more, when its user has been asked to make room.
  int runs = 0;
  // The first run finds no room for 1,000,000 bytes. The second lifts the limit before it asks, as
  // if the user had made room, and the count of 2 shows that there was exactly one more try.
  EXPECT_TRUE(all_or_nothing(db, [&] {
    if (++runs == 2) setrlimit(RLIMIT_FSIZE, &before);
    return dbalc(db, true, 1'000'000) != 0;
  }));
  EXPECT_EQ(runs, 2);
  // Lifted again in case the second run never came, since the limit would otherwise hold for the
  // rest of the program.
  setrlimit(RLIMIT_FSIZE, &before);
  add(db, n - 1);
  EXPECT_TRUE(holds(db, find(db, n - 1), n - 1));
  EXPECT_EQ(check_database(db, [](const char* fault) { ADD_FAILURE() << fault; }), 0);
  kelclose(db);
}

// InitGoogleTest takes its own options out of the arguments, so it has to come before the tests
// are run.
int main(int count, char** words) {
  testing::InitGoogleTest(&count, words);
  return RUN_ALL_TESTS();
}

// What was filed outlasts a power cut, and damage to the newest changes is told and mended, never taken for
// their end.
#include <fcntl.h>
#include <gtest/gtest.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <sys/wait.h>
#include <unistd.h>

#include <future>
#include <map>
#include <mutex>
#include <random>

#include "corekit/corekit.h"
#include "pws.h"
#include "record/check.h"
#include "record/journal.h"
#include "record/keeping.h"
#include "record/locks.h"
#include "record/pages.h"
#include "tests/fixtures/company.h"

// Tests that filed records outlast power cuts, failing flushes, stalled or dying stations and
// damage to the journal. pwrite, pread and fdatasync are defined here in place of the C library's:
// writes to the watched file are noted in `device` and reach `kept` once a flush succeeds. A test
// files records with add, puts `kept`, a random power cut or a damaged picture of the file into
// `copy`, opens that with kelopen and counts with missing what isn't there. Alerts and message
// boxes end up in `messages` and `box`. watch_device has to run before a test relies on `kept`.
static std::vector<std::string> messages;
int show_alert(std::uint32_t, const char* text) {
  messages.push_back(text);
  return 0;
}
// A user who gives up as soon as he is told why he waits
static std::atomic<bool> esc{false};
static std::string box;
int show_message(std::uint32_t, const char* text, int, int, const char*, const char*) {
  box = text;
  esc = true;
  return 0;
}
int unhelp() { return 0; }
// True from the first show_message until reset_ctrlc, so a wait that asks here ends after its
// first message.
int ctrlc() { return esc; }
void reset_ctrlc() { esc = false; }

// The device: what was written since it was last asked to keep it may be gone after a power cut.
namespace {
struct write_to_file {
  std::uint64_t at;
  std::string bytes;
};
// Files are told apart by inode, so a write through whichever descriptor counts while one to a
// copy doesn't; 0 turns the watching off. A flush takes `at_work` before `guard`. Whoever copies
// `kept` or `unkept` while stations are at work holds `guard`.
struct {
  std::mutex guard;
  ino_t file = 0;
  std::vector<write_to_file> unkept;
  std::atomic<int> flushes_to_fail, flushes, ms = 0;
  std::mutex at_work;
  std::function<void()> before_flush;
} device;
}
static int halves_to_live = 0;  // the station dies before it tells that it goes on in the next one
// The linker prefers this definition to the library's. It goes on by syscall because a call of
// pwrite would come back here.
extern "C" ssize_t pwrite(int f, const void* from, size_t bytes, off_t at) {
  // An entry is known by the size of the write alone. With halves_to_live at 2 the first change of
  // halves is written as usual, and the second ends the process before its bytes reach the file.
  // _exit runs no destructors or exit handlers, so nothing gets closed in an orderly way.
  if (journal_entry e; halves_to_live && bytes == sizeof e) {
    std::memcpy(&e, from, sizeof e);
    if (e.bytes == go_to_other_half && !--halves_to_live) _exit(0);
  }
  struct stat is;
  // Held over both the note and the write, so that no flush falls between them and `unkept` has
  // the order in which the file got its bytes.
  const std::lock_guard hold(device.guard);
  if (device.file && !fstat(f, &is) && is.st_ino == device.file)
    device.unkept.push_back({static_cast<std::uint64_t>(at), {static_cast<const char*>(from), bytes}});
  return syscall(SYS_pwrite64, f, from, bytes, at);
}

static std::string kept;  // the file as the device has it
// A station that stands still in the middle of reading: what the others do meanwhile.
static thread_local std::function<void()> before_reading;
extern "C" ssize_t pread(int f, void* to, size_t bytes, off_t at) {
  // The hook is taken out before it runs; otherwise the reads it makes itself would call it again
  // without end.
  if (const auto others = std::exchange(before_reading, nullptr)) others();
  return syscall(SYS_pread64, f, to, bytes, at);
}
extern "C" int fdatasync(int f) {
  struct stat is;
  // Flushes run one after another, but `guard` is let go during the wait below, so that others can
  // go on writing.
  std::unique_lock one_by_one(device.at_work), hold(device.guard);
  if (!device.file || fstat(f, &is) || is.st_ino != device.file) return 0;
  ++device.flushes;
  if (device.before_flush) device.before_flush();
  // Both locks are let go before the 20 ms pass and the error is returned. Meanwhile another
  // thread can write and even flush with success, although the dropped writes never reached
  // `kept`.
  if (device.flushes_to_fail > 0 && device.flushes_to_fail--) {  // told once, and what it was given is gone
    device.unkept.clear();
    hold.unlock();
    one_by_one.unlock();
    thread_sleep(20);
    errno = EIO;
    return -1;
  }
  // The list is taken before the wait. What is written during the wait goes into the new list and
  // stays unkept until the next flush.
  const std::vector<write_to_file> asked_for = std::exchange(device.unkept, {});
  if (device.ms) {  // what is written meanwhile it needn't have
    hold.unlock();
    thread_sleep(device.ms);
    hold.lock();
  }
  // Grown first, because replace throws for a position behind the end of the string.
  kept.resize(std::max(kept.size(), static_cast<std::size_t>(is.st_size)));
  // Applied in the order of writing, so the later of two writes to one place wins.
  for (const write_to_file& w : asked_for) kept.replace(w.at, w.bytes.size(), w.bytes);
  return 0;
}

namespace {
// The process number keeps test runs at the same time out of each other's files.
const std::string path = "/tmp/journal_test." + std::to_string(getpid()) + ".dat", copy = path + ".copy";
constexpr int things = 41;
constexpr std::uint32_t half = 256 << 10;

void put_file(const std::string& file, const std::string& all) {
  const disk_file f = disk_open(file.c_str(), file_mode::create | file_mode::truncate);
  disk_write(f, 0, all.data(), all.size());
  disk_close(f);
}

// Of what the device wasn't asked to keep, it may have any part. `device.guard` is held.
std::string after_power_cut(std::mt19937& random) {
  // Each sector of each unkept write survives or not by itself, so a later write may be there
  // without an earlier one, and a write may be there in part.
  std::string after = kept;
  for (const write_to_file& w : device.unkept) {
    after.resize(std::max(after.size(), static_cast<std::size_t>(w.at) + w.bytes.size()));
    for (std::size_t from = 0, to; from < w.bytes.size(); from = to) {
      // Cuts at the sector borders of the file, not of the write: 600 bytes at 1000 give the
      // pieces 0 to 24, 24 to 536 and 536 to 600, as 1024 and 1536 are borders.
      to = std::min<std::size_t>(w.bytes.size(), (w.at + from) / 512 * 512 + 512 - w.at);
      if (random() % 2) after.replace(w.at + from, to - from, w.bytes, from, to - from);
    }
  }
  return after;
}

std::string name_of(int n) { return "NAME" + std::to_string(n); }
// Files record n as one change. The length of its second item follows from n, 70 for n = 10 and 0
// for n = 0, so that holds can tell a whole record from a wrong one without a list of what was
// filed.
bool add(int db, int n) {
  return all_or_nothing(db, [&] {
    record_buffer* r = rcalc(db, things);
    occ_put_text(r, 1, 1, name_of(n).c_str());
    occ_put_text(r, 2, 1, std::string(static_cast<std::size_t>(n * 37 % 300), 'x').c_str());
    return rcwrtd(db, r) != 0;
  });
}

// Looks the record up through index 1 and compares the length that add gave it, so a name with the
// wrong text behind it counts as gone too.
bool holds(int db, int n) {
  const record_ptr r(rcred(db, index_cursor(db, "THINGS", 1).is(name_of(n).c_str()).first()));
  return r && std::strlen(occ_text(r.get(), 2, 1)) == static_cast<std::size_t>(n * 37 % 300);
}
int missing(int db, int count) {
  int gone = 0;
  for (int n = 0; n < count; ++n) gone += !holds(db, n);
  return gone;
}

struct journal : testing::Test {
  int db = 0;
  void SetUp() override { make(half); }
  // Can be called again within a test for another size of the halves: it closes the company it had
  // and builds a new one. Messages from building are dropped, so that tests see just their own.
  void make(std::uint32_t half_size) {
    if (db) kelclose(db);
    db = make_company(path.c_str(), half_size);
    ASSERT_TRUE(make_table(db, things, "THINGS", {"1:49160:20"}));
    messages.clear();
  }
  void TearDown() override {
    // Ends the watching first, so that what closing writes is no longer noted.
    device.file = 0;
    if (db) kelclose(db);
    for (const std::string& file : {path, copy, copy + ".damaged"}) disk_remove(file.c_str());
  }
  void watch_device() {
    struct stat is;
    ASSERT_EQ(stat(path.c_str(), &is), 0);
    // Held from before the file is read until its inode is set, so that no write through pwrite
    // falls between the picture and the first note. What is in the file by now counts as kept.
    const std::lock_guard hold(device.guard);
    kept = bytes_in(path);
    device.unkept.clear();
    device.file = is.st_ino;
  }
};
}

TEST_F(journal, nothing_is_filed_in_a_file_that_was_replaced) {
  EXPECT_TRUE(add(db, 0));
  put_file(copy, bytes_in(path));
  ASSERT_TRUE(disk_rename(copy.c_str(), path.c_str()));
  // The station still has the old file open, while the path leads to the new one. What it wrote
  // there would be lost to whoever opens the path later.
  EXPECT_FALSE(add(db, 1));
  ASSERT_FALSE(messages.empty());
  EXPECT_NE(messages[0].find("deleted or replaced"), std::string::npos) << messages[0];
  EXPECT_FALSE(add(db, 2));
}

TEST_F(journal, what_was_filed_is_there_after_a_power_cut) {
  watch_device();
  // A fixed seed, so that a failure comes again in the next run.
  std::mt19937 random(1);
  for (int filed = 0; filed < 900;) {
    // Between 1 and 60 more records are filed before each cut. add has returned true for them, so
    // all of them must be in the copy.
    for (const int until = filed + 1 + static_cast<int>(random() % 60); filed < until; ++filed)
      ASSERT_TRUE(add(db, filed));
    for (int n = static_cast<int>(random() % 4); n--;) {  // nobody has been told of these
      record_buffer* r = rcalc(db, things);
      occ_put_text(r, 1, 1, ("LOOSE" + std::to_string(random())).c_str());
      rcwrtd(db, r);
    }
    std::string after;
    {
      const std::lock_guard hold(device.guard);
      after = after_power_cut(random);
    }
    put_file(copy, after);
    const int again = kelopen(copy.c_str());
    ASSERT_GT(again, 0) << filed << (messages.empty() ? "" : messages.back());
    EXPECT_EQ(missing(again, filed), 0) << filed;
    // The copy must also take new records, not just show the old ones. It is thrown away after
    // each round, while `db` goes on from its own file.
    EXPECT_TRUE(add(again, filed));
    EXPECT_EQ(check_database(again, [](const char* fault) { ADD_FAILURE() << fault; }), 0);
    kelclose(again);
    ASSERT_FALSE(HasFailure());
  }
}

TEST_F(journal, long_run_waits_for_the_device_once) {
  watch_device();
  device.flushes = 0;
  EXPECT_TRUE(in_one_run([&] {
    for (int n = 0; n < 100; ++n) add(db, n);
    return true;
  }));
  EXPECT_LE(device.flushes, 2);
  // Just `kept`, without the unkept writes: when in_one_run returns, the device must have all 100.
  put_file(copy, kept);
  const int again = kelopen(copy.c_str());
  EXPECT_EQ(missing(again, 100), 0);
  kelclose(again);
}

TEST_F(journal, stations_that_file_at_once_are_never_told_too_early_what_the_device_has) {
  constexpr int stations = 4, each = 100;
  struct power_cut {
    std::string file;
    int first, last;  // of whoever saw it
  };
  watch_device();
  // Slow flushes make the stations meet in them, so that one station's writes often come while
  // another's flush is under way.
  device.ms = 3;
  std::vector<std::future<std::vector<power_cut>>> all;
  for (int station = 0; station < stations; ++station)
    all.push_back(std::async(std::launch::async, [first = station * each, own = kelopen(path.c_str())] {
      std::vector<power_cut> cuts;
      for (int n = first; n < first + each; ++n) {
        EXPECT_TRUE(add(own, n));
        const std::lock_guard hold(device.guard);
        // Copied right after add has returned. Station 1 begins at 100, so its cut at 105 must
        // hold 100 to 105; records of the other stations aren't looked for.
        if (n % 15 == 0) cuts.push_back({kept, first, n});
      }
      kelclose(own);
      return cuts;
    }));
  std::vector<power_cut> cuts;
  for (auto& station : all)
    for (power_cut& cut : station.get()) cuts.push_back(std::move(cut));
  device.ms = 0;
  for (const power_cut& cut : cuts) {
    put_file(copy, cut.file);
    const int after = kelopen(copy.c_str());
    for (int n = cut.first; n <= cut.last; ++n) EXPECT_TRUE(holds(after, n)) << n;
    kelclose(after);
  }
}

TEST_F(journal, device_that_fails_is_told_and_gets_everything_again) {
  watch_device();
  int filed = 0;
  for (const bool by_a_later_station : {false, true}) {
    EXPECT_TRUE(add(db, filed++));
    messages.clear();
    device.flushes_to_fail = 1;
    // The flush fails and add says so, but the number is still counted in `filed`. The next
    // success must bring this record to the device too: after the first round 0, 1 and 2 are all
    // looked for in `kept`.
    EXPECT_FALSE(add(db, filed++));
    ASSERT_EQ(messages.size(), 1u);
    EXPECT_TRUE(told_to_look) << "it may be there";
    const int next = by_a_later_station ? kelopen(path.c_str()) : db;
    EXPECT_TRUE(add(next, filed++));
    EXPECT_FALSE(told_to_look);
    put_file(copy, kept);
    const int again = kelopen(copy.c_str());
    EXPECT_EQ(missing(again, filed), 0);
    kelclose(again);
    if (next != db) kelclose(next);
  }
}

// Whoever was told that the device has dropped something may have died since.
TEST_F(journal, station_that_comes_after_a_failure_builds_on_nothing_that_was_dropped) {
  watch_device();
  EXPECT_TRUE(add(db, 0));
  record_buffer* r = rcalc(db, things);
  occ_put_text(r, 1, 1, "LOOSE");
  occ_put_text(r, 2, 1, std::string(5000, 'x').c_str());
  rcwrtd(db, r);
  {
    const std::lock_guard hold(device.guard);
    // The writes vanish without an error to anybody at work, as if the station that was told had
    // died. The next station still finds them when it reads the file, though `kept` lacks them.
    device.unkept.clear();
  }
  const int next = kelopen(path.c_str());
  EXPECT_TRUE(add(next, 1));
  put_file(copy, kept);
  const int again = kelopen(copy.c_str());
  EXPECT_EQ(missing(again, 2), 0);
  kelclose(again);
  kelclose(next);
}

TEST_F(journal, is_whole_after_a_power_cut_while_the_device_fails) {
  struct power_cut {
    std::string file;
    std::size_t filed;
  };
  std::vector<power_cut> cuts;
  std::vector<int> filed;  // and told so
  std::mt19937 random(5);
  watch_device();
  // Called from fdatasync with `guard` held, so it may read `unkept` but must not take the lock.
  // It stores how many records had been told as filed by then, and just those are looked for
  // later.
  device.before_flush = [&] {
    if (device.unkept.size() > 3 || random() % 20 == 0)
      cuts.push_back({after_power_cut(random), filed.size()});
  };
  for (int n = 0; n < 400; ++n) {
    if (n % 7 == 3) device.flushes_to_fail = 1;
    // Each fifth record is filed by a station that opens the file for it and closes it again, so
    // failures also fall on stations that have just come or are leaving.
    const int by = n % 5 ? db : kelopen(path.c_str());
    const bool done = add(by, n);
    if (by != db) kelclose(by);
    // before_flush reads the size of `filed`, perhaps on another thread, so the list grows under
    // the lock that covers the hook.
    const std::lock_guard hold(device.guard);
    if (done) filed.push_back(n);
  }
  {
    const std::lock_guard hold(device.guard);
    device.before_flush = nullptr;
  }
  // A failure is set up 57 times, at 3, 10 and so on up to 395. If each costs one record, 343 are
  // left.
  EXPECT_GT(filed.size(), 300u);
  for (const power_cut& cut : cuts) {
    put_file(copy, cut.file);
    const int again = kelopen(copy.c_str());
    ASSERT_GT(again, 0) << cut.filed << ' ' << messages.back();
    for (std::size_t n = 0; n < cut.filed; ++n) EXPECT_TRUE(holds(again, filed[n])) << filed[n];
    EXPECT_EQ(check_database(again, [](const char* fault) { ADD_FAILURE() << fault; }), 0);
    kelclose(again);
    ASSERT_FALSE(HasFailure()) << cut.filed;
  }
}

TEST_F(journal, failure_that_another_thread_is_told_counts_for_all) {
  watch_device();
  device.flushes = 0;
  device.flushes_to_fail = 1;
  auto other = std::async(std::launch::async,
                          [&] { return flush(*store_of(db), get_global_record()->slots[db].file); });
  while (!device.flushes) thread_sleep(1);
  EXPECT_FALSE(add(db, 0));
  EXPECT_FALSE(other.get());
}

TEST_F(journal, stands_in_its_places_when_a_station_ends_or_rests) {
  // Counts the records that are gone when the journal is taken away. Both halves are blanked in a
  // copy and the number of the first entry is set to 1, so what can still be read stands in its
  // places.
  const auto without_journal = [&] {
    file_header h;
    std::string all = bytes_in(path);
    std::memcpy(&h, all.data(), sizeof h);
    std::fill_n(all.begin() + static_cast<std::ptrdiff_t>(h.journal), 2 * half, 0);
    const std::uint64_t first = 1;
    all.replace(h.journal, 8, reinterpret_cast<const char*>(&first), 8);
    put_file(copy, all);
    const int again = kelopen(copy.c_str());
    const int gone = missing(again, 30);
    kelclose(again);
    return gone;
  };
  for (int n = 0; n < 30; ++n) add(db, n);
  EXPECT_GT(without_journal(), 0);
  // Gives the resting station up to five seconds to bring the journal to its places by itself.
  for (int tries = 0; without_journal() && tries < 50; ++tries) thread_sleep(100);
  EXPECT_EQ(without_journal(), 0);
  record_ptr r(rcredl(db, index_cursor(db, "THINGS", 1).is(name_of(7).c_str()).first()));
  EXPECT_TRUE(rcdel(db, r));
  kelclose(db);
  db = 0;
  // The deletion was made just before closing, so the one record gone shows that kelclose brought
  // it to its places as well.
  EXPECT_EQ(without_journal(), 1);
}

// The file of a station that was killed, with all kinds of damage to its journal.
TEST_F(journal, damage_is_told_and_mended) {
  constexpr int count = 100;
  make(1 << 20);
  for (int n = 0; n < count; ++n) ASSERT_TRUE(add(db, n));
  const std::string sound = bytes_in(path);
  file_header h;
  std::memcpy(&h, sound.data(), sizeof h);
  // What the tables are made of stands in its places in a real company.
  const std::size_t first = (sound.find(name_of(0), h.journal) / 512 + 1) * 512,
                    used = sound.find(std::string(4096, 0), h.journal) - first;
  std::mt19937 random(3);
  const char* given = std::getenv("TEST_SECONDS");
  int told = 0, lost = 0, named = 0;
  // TEST_SECONDS makes the test go on for longer than its 40 rounds.
  const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(given ? std::atoi(given) : 0);
  for (int round = 0; round < 40 || std::chrono::steady_clock::now() < end; ++round) {
    SCOPED_TRACE(round);
    std::string bad = sound;
    const std::size_t at = first + random() % used;
    switch (round % 4) {
      case 0:
      // The value for the XOR is 1 to 255, never 0, so the byte always changes.
      case 1: bad[at] = static_cast<char>(bad[at] ^ (1 + random() % 255)); break;
      case 2: std::fill_n(bad.begin() + static_cast<std::ptrdiff_t>(at / 512 * 512), 512, 0); break;
      default:
        for (std::size_t n = 0; n < 20; ++n) bad[at + n] = static_cast<char>(random());
    }
    put_file(copy, bad);
    messages.clear();
    int again = kelopen(copy.c_str());
    if (again) {
      EXPECT_LE(missing(again, count), round % 4 < 2 ? 0 : 1);  // the last one may have broken off
    } else {
      ++told;
      EXPECT_FALSE(messages.empty());
      // Opening has refused the file and must not have touched it, so that mend_journal still has
      // everything to work with.
      EXPECT_TRUE(bytes_in(copy) == bad);
      EXPECT_GT(check_journal(copy.c_str(), [](const char*) {}), 0);
      std::string said;
      const auto tell = [&](const char* text) { said += text + std::string("\n"); };
      again = mend_journal(copy.c_str(), tell);
      ASSERT_GT(again, 0) << said;
      EXPECT_TRUE(bytes_in(copy + ".damaged") == bad);
      EXPECT_EQ(mend_database(again, tell), 0) << said;
      const int gone = missing(again, count);
      // One wrong byte must cost nothing. A blanked sector or 20 random bytes may cost up to six
      // records.
      EXPECT_LE(gone, round % 4 < 2 ? 0 : 6) << said;
      lost += gone;
      // Counts lost records that were named to the user. The line end keeps NAME1 from being found
      // in NAME10.
      for (int n = 0; n < count; ++n)
        named += !holds(again, n) && said.find(name_of(n) + "\n") != std::string::npos;
      EXPECT_TRUE(add(again, count));
      disk_remove((copy + ".damaged").c_str());
    }
    kelclose(again);
    ASSERT_FALSE(HasFailure());
  }
  EXPECT_GT(told, 30);
  EXPECT_GT(named, lost / 4);  // of the others nothing can be read any more
}

// The user was told that the last one is filed.
TEST_F(journal, damage_to_the_last_change_is_never_taken_for_its_end) {
  for (int n = 0; n < 3; ++n) ASSERT_TRUE(add(db, n));
  const std::string sound = bytes_in(path);
  file_header h;
  std::memcpy(&h, sound.data(), sizeof h);
  std::vector<std::size_t> entries{h.journal};
  // Goes from entry to entry by their lengths until the empty one, which stays in the list as its
  // last element. So `behind` is where the next entry would go, and `last` is the entry before it.
  for (journal_entry e;; entries.push_back(entries.back() + room_of(e))) {
    std::memcpy(&e, &sound[entries.back()], sizeof e);
    if (e.is_empty()) break;
  }
  const std::size_t behind = entries.back(), last = entries[entries.size() - 2];
  // One byte is changed in turn in the number, the sum, the length and the content of the last
  // entry, and at two places in the empty one. Whether the file opens or has to be mended, all
  // three records must be there.
  for (const std::size_t at : {last, last + offsetof(journal_entry, sum),
                               last + offsetof(journal_entry, bytes), last + 100, behind, behind + 20}) {
    SCOPED_TRACE(at - last);
    std::string bad = sound;
    bad[at] = static_cast<char>(bad[at] ^ 0x55);
    put_file(copy, bad);
    int again = kelopen(copy.c_str());
    if (!again) again = mend_journal(copy.c_str(), [](const char*) {});
    ASSERT_GT(again, 0);
    EXPECT_EQ(missing(again, 3), 0);
    EXPECT_TRUE(add(again, 3));
    kelclose(again);
    disk_remove((copy + ".damaged").c_str());
  }
  // All changes are there while only the empty entry behind them is gone.
  std::string empty = sound;
  empty.replace(behind, sizeof(journal_entry), sizeof(journal_entry), 0);
  put_file(copy, empty);
  const int whole = kelopen(copy.c_str());
  ASSERT_GT(whole, 0);
  EXPECT_EQ(missing(whole, 3), 0);
  kelclose(whole);
  // The length of the one before, and the end of the last one with the page behind it.
  std::string length = sound, end = sound;
  length.replace(entries[entries.size() - 3] + offsetof(journal_entry, bytes), 4, 4, 0);
  std::fill(end.begin() + static_cast<std::ptrdiff_t>(behind - 40),
            end.begin() + static_cast<std::ptrdiff_t>((behind / page_size + 1) * page_size), 0);
  // Here something still shows that more was there, so opening has to refuse instead of going on
  // without the last change.
  for (const std::string& bad : {length, end}) {
    put_file(copy, bad);
    EXPECT_EQ(kelopen(copy.c_str()), 0);
  }
  // Nothing tells any more whether the device had it, or that it was ever there.
  for (const std::size_t from : {behind, last}) {
    std::fill(end.begin() + static_cast<std::ptrdiff_t>(from),
              end.begin() + static_cast<std::ptrdiff_t>(h.journal + half), 0);
    put_file(copy, end);
    messages.clear();
    const int again = kelopen(copy.c_str());
    ASSERT_GT(again, 0);
    EXPECT_EQ(missing(again, 3), 1);
    EXPECT_EQ(check_database(again, [](const char*) {}), 0);
    ASSERT_EQ(messages.size(), 1u);
    EXPECT_EQ(messages[0].find("\rTHINGS " + name_of(2)) != std::string::npos, from == behind) << messages[0];
    kelclose(again);
  }
  // But other stations were told that it had.
  std::uint64_t number;
  std::memcpy(&number, &sound[last], sizeof number);
  // Puts down that the device has kept everything up to the number of the last entry. The same
  // blanked file that was opened a moment ago must now be refused.
  const kept_entries told{number, kept_entries::check_of(number)};
  end.replace(h.journal + room_in_half(half) + kept_at, sizeof told, reinterpret_cast<const char*>(&told),
              sizeof told);
  put_file(copy, end);
  EXPECT_EQ(kelopen(copy.c_str()), 0);
  EXPECT_EQ(check_journal(copy.c_str(), [](const char*) {}), 1);
}

// While one screen's change waits for the device, another screen meets a read error: the whole station hung.
TEST_F(journal, change_that_waits_for_the_device_lets_the_file_be_opened_anew) {
  const int other = kelopen(path.c_str());
  EXPECT_TRUE(add(db, 0) && add(other, 1));
  watch_device();
  device.ms = 300;
  store& s = *store_of(db);
  auto filing = std::async(std::launch::async, [&] { return add(db, 2); });
  while (!s.settlers) thread_sleep(1);
  s.failed = true;
  auto look = std::async(std::launch::async, [&] { return holds(db, 1); });
  ASSERT_EQ(look.wait_for(std::chrono::seconds(20)), std::future_status::ready);
  EXPECT_TRUE(look.get() && filing.get());
  device.ms = 0;
  kelclose(other);
}

// Another station is stopped while it brings the journal to its places.
TEST_F(journal, station_that_stands_still_keeps_nobody_from_filing) {
  const int other = kelopen(path.c_str());
  // A descriptor of its own holds the lock that a station takes to settle, and doesn't let go,
  // like a station stopped at that point.
  const disk_file frozen = disk_open(path.c_str(), 0);
  ASSERT_TRUE(other && try_lock_range(frozen, lock_position + settling_key, 1));
  ASSERT_TRUE(add(db, 0));
  for (int n = 1; n < 4; ++n) {
    thread_sleep(1200);  // longer than what counts as rest
    auto filing = std::async(std::launch::async, [&] { return add(n % 2 ? other : db, n); });
    if (filing.wait_for(std::chrono::seconds(5)) == std::future_status::timeout) {
      ADD_FAILURE() << n;
      // Lets the filing go on after the failure is noted, or get below would wait forever.
      unlock_range(frozen, lock_position + settling_key, 1);
    }
    EXPECT_TRUE(filing.get());
  }
  disk_close(frozen);
  kelclose(other);
  EXPECT_EQ(missing(db, 4), 0);
}

TEST_F(journal, whoever_finds_it_full_is_told_who_stands_still_over_it) {
  std::strcpy(get_global_record()->user_name, "ALICE");
  int filed = 0;
  while (filed < 1500) ASSERT_TRUE(add(db, filed++));  // several rounds
  const disk_file frozen = disk_open(path.c_str(), 0);
  // Nobody can empty the journal from now on, so add succeeds until there is no room. Then the
  // message box sets `esc`, the wait is given up and add returns false, which ends the loop.
  ASSERT_TRUE(lock_range(frozen, lock_position + settling_key, 1, 5000));
  while (filed < 5000 && add(db, filed)) ++filed;
  EXPECT_LT(filed, 5000);
  EXPECT_NE(box.find("The station of ALICE is holding the books."), std::string::npos) << box;
  EXPECT_EQ(messages.size(), 0u);
  disk_close(frozen);
  // Closing has released the lock. The record that was refused isn't counted in `filed`, so it is
  // the first one filed again here.
  for (const int until = filed + 1000; filed < until; ++filed) ASSERT_TRUE(add(db, filed));
  EXPECT_EQ(missing(db, filed), 0);
}

// Else it takes what it is reading for an entry that somebody is writing just now, and its user for new what
// has long been changed.
TEST_F(journal, station_that_is_outrun_in_the_middle_of_reading_misses_nothing) {
  const int other = kelopen(path.c_str());
  ASSERT_TRUE(add(db, 0));
  const mlDMA at = index_cursor(db, "THINGS", 1).is(name_of(0).c_str()).first();
  const auto text = [&] { return one_item(record_ptr(rcred(other, at)).get(), 2, 1); };
  // Record 0 has an empty text, and reading it makes the other station remember this state before
  // the change.
  EXPECT_EQ(text(), "");
  const auto change_it = [&](const char* to) {
    record_ptr r(rcredl(db, at));
    occ_put_text(r.get(), 2, 1, to);
    EXPECT_TRUE(rcwrtd(db, r));
  };
  change_it("CHANGED");
  before_reading = [&] {
    for (int n = 1; n < 1500; ++n) EXPECT_TRUE(add(db, n));  // several rounds
  };
  EXPECT_EQ(text(), "CHANGED");
  // The hook is empty only if a read has really happened, so this shows that the station was
  // outrun in the middle of it.
  EXPECT_FALSE(before_reading);
  kelclose(other);
}

// The half that it was about to begin anew is one that the other station still reads from.
TEST_F(journal, death_between_the_halves_costs_a_lone_station_nothing) {
  // Closed before the fork, so that the two processes don't share an open file; each opens its own
  // afterwards.
  kelclose(db);
  const pid_t station = fork();
  db = kelopen(path.c_str());
  if (!station) {
    while (!holds(db, 0)) thread_sleep(1);
    halves_to_live = 2;
    for (int n = 1;; ++n) add(db, n);
  }
  int filed = 0;
  EXPECT_TRUE(add(db, filed));
  waitpid(station, nullptr, 0);
  for (int n = 0; n < 300; ++n)
    peek(db, [](view& v) { return v.header(); });  // until it knows that it is alone
  while (holds(db, filed)) ++filed;
  EXPECT_GT(filed, 300);
  for (const int until = filed + 10; filed < until; ++filed) EXPECT_TRUE(add(db, filed));
  put_file(copy, bytes_in(path));
  const int again = kelopen(copy.c_str());
  EXPECT_EQ(missing(again, filed), 0);
  kelclose(again);
}

TEST_F(journal, damage_beside_a_station_at_work_never_reaches_the_places) {
  for (int n = 0; n < 50; ++n) ASSERT_TRUE(add(db, n));
  file_header h;
  kelin(db, 0, sizeof h, &h);
  const std::size_t at = bytes_in(path).find(name_of(20), h.journal);
  ASSERT_NE(at, std::string::npos);
  const disk_file f = disk_open(path.c_str(), 0);
  // Written past the station through another descriptor, so the station doesn't learn of it until
  // it reads the journal again.
  EXPECT_EQ(disk_write(f, at, "?", 1), 1);
  disk_close(f);
  for (int tries = 0; messages.empty() && tries < 50; ++tries) {
    thread_sleep(100);
    // Keeps the station busy until it comes upon the damage, for at most five seconds.
    holds(db, 1);
  }
  EXPECT_FALSE(messages.empty());
  EXPECT_FALSE(add(db, 50));
  kelclose(db);
  db = mend_journal(path.c_str(), [](const char*) {});
  ASSERT_GT(db, 0);
  // A single wrong byte can be mended, so all 50 are back, and number 50, which was refused, isn't
  // looked for.
  EXPECT_EQ(missing(db, 50), 0);
  disk_remove((path + ".damaged").c_str());
}

int main(int count, char** words) {
  testing::InitGoogleTest(&count, words);
  return RUN_ALL_TESTS();
}

// What a station asks of a server. The file lies on this machine, but is said to be on an NFS drive;
// tools/network-drive tries real ones.
#include <fcntl.h>
#include <gtest/gtest.h>
#include <sys/syscall.h>
#include <sys/vfs.h>
#include <unistd.h>

#include <cstdarg>
#include <filesystem>
#include <future>

#include "platform/drives.h"
#include "platform/long_waits.h"
#include "pws.h"
#include "record/check.h"
#include "record/locks.h"
#include "record/looks.h"
#include "record/upkeep.h"
#include "tests/fixtures/company.h"

// The first counts reads, writes and range locks, but no openings. Tests set it to 0 and look at
// what a piece of work adds.
static std::atomic<int> requests, direct_openings;
// Those named loses_ work once and are cleared by whatever uses them. The other two stay until a
// test or tell resets them.
static std::atomic<bool> is_away, loses_next_write, loses_next_answer, loses_next_lock, refuses_to_unlock;
// Sets errno in either case; it matters only to a caller that then returns -1.
static bool answers() {
  errno = EHOSTDOWN;
  return !is_away;
}

// This computer sleeps when it next reads what lies there. The server gives its locks to others, who go on.
static std::atomic<off_t> sleeps_at{-1};
static std::atomic<bool> sleeps_over_lock{false};
static std::atomic<int> hours_slept{0};
static std::string meanwhile_by_others;
static void fall_asleep(int f) {
  // Cleared before anything else, so that the sleep happens once and not at each later read of the
  // same place.
  sleeps_at = -1;
  // A start and a length of 0 mean the whole file, so this gives up whatever the handle has
  // locked. The direct system call keeps it from being counted or refused by the fcntl below.
  struct flock all = {};
  all.l_type = F_UNLCK;
  syscall(SYS_fcntl, f, F_OFD_SETLK, &all);
  EXPECT_EQ(std::system(meanwhile_by_others.c_str()), 0);
  ++hours_slept;
}
// Only CLOCK_BOOTTIME runs on while a computer sleeps, so it alone gains an hour for each sleep.
// The work goes through syscall, since a call by name would end up here again.
extern "C" int clock_gettime(clockid_t which, struct timespec* now) noexcept {
  const long result = syscall(SYS_clock_gettime, which, now);
  if (which == CLOCK_BOOTTIME) now->tv_sec += 3600 * hours_slept;
  return static_cast<int>(result);
}

// The platform's own calls come here.
extern "C" int fstatfs(int f, struct statfs* where) noexcept {
  const long result = syscall(SYS_fstatfs, f, where);
  where->f_type = 0x6969;
  return static_cast<int>(result);
}
extern "C" int open(const char* path, int flags, ...) {
  va_list more;
  va_start(more, flags);
  const unsigned mode = va_arg(more, unsigned);
  va_end(more);
  // Counted and then left out of the real call, so the test doesn't depend on whether /tmp can do
  // it. While the server is away only these openings fail.
  if (flags & O_DIRECT) ++direct_openings;
  if (flags & O_DIRECT && !answers()) return -1;
  return static_cast<int>(syscall(SYS_openat, AT_FDCWD, path, flags & ~O_DIRECT, mode));
}
extern "C" ssize_t pread(int f, void* to, size_t bytes, off_t at) {
  ++requests;
  // True if the bytes read include the chosen position. With at = 4096 and 4096 bytes, that is
  // 4096 to 8191; the resting value -1 lies in no read.
  if (const off_t where = sleeps_at; where >= at && where < at + static_cast<off_t>(bytes)) fall_asleep(f);
  return answers() ? syscall(SYS_pread64, f, to, bytes, at) : -1;
}
extern "C" ssize_t pwrite(int f, const void* from, size_t bytes, off_t at) {
  ++requests;
  // The request is lost on its way: nothing is written and the caller gets -1.
  if (loses_next_write.exchange(false)) is_away = true;
  const bool arrives = answers();
  // Here the bytes are written and only the answer is lost. The caller gets the same -1 and can't
  // tell the two cases apart.
  if (arrives && loses_next_answer.exchange(false)) is_away = true;
  const ssize_t written = arrives ? syscall(SYS_pwrite64, f, from, bytes, at) : -1;
  return answers() ? written : -1;
}
extern "C" int fcntl(int f, int what, ...) {
  va_list more;
  va_start(more, what);
  void* with = va_arg(more, void*);
  va_end(more);
  if (what == F_OFD_SETLK || what == F_OFD_GETLK) ++requests;
  if (what == F_OFD_SETLK && sleeps_over_lock.exchange(false)) fall_asleep(f);
  // Taking and giving back use the same command and differ only in l_type. A refused unlock leaves
  // the lock in place, as the call never gets to the system.
  const bool unlocks = what == F_OFD_SETLK && static_cast<struct flock*>(with)->l_type == F_UNLCK;
  if (unlocks && refuses_to_unlock) {
    errno = EIO;
    return -1;
  }
  if (what == F_OFD_SETLK && !unlocks && loses_next_lock.exchange(false)) is_away = true;
  if (what == F_OFD_SETLK && !answers()) return -1;
  return static_cast<int>(syscall(SYS_fcntl, f, what, with));
}

// The server comes back as soon as the user has been told.
static std::atomic<int> told;
static void tell(bool stands_still) {
  if (!stands_still) return;
  // Counts the waits that were told, and ends them: the next attempt finds the server there. Calls
  // that say it no longer stands still aren't counted.
  ++told;
  is_away = false;
}

namespace {
std::string path;  // of this run
constexpr int things = 40, many = 40;

// False if the record can't be locked or written. Inside all_or_nothing that answer gives up the
// whole change.
bool write_number(int db, mlDMA address, std::uint64_t number) {
  record_ptr r(rcredl(db, address));
  if (r) occ_put_value(r.get(), 1, 1, number);
  return r && rcwrtd(db, r);
}

struct network_drive : testing::Test {
  int db = 0;
  std::vector<mlDMA> all;

  void SetUp() override {
    // Set before the company is made, so a test sees the opening done here as well.
    direct_openings = 0;
    db = make_company(path.c_str());
    ASSERT_TRUE(make_table(db, things, "THINGS", {"1:49160:20"}));
    for (int n = 0; n < many; ++n) {
      record_ptr r(rcalc(db, things));
      all.push_back(rcwrtd(db, r));
    }
  }
  void TearDown() override {
    EXPECT_FALSE(WarnPWSLockSet());
    check_database(db, [](const char* fault) { ADD_FAILURE() << fault; });
    kelclose(db);
    disk_remove(path.c_str());
  }
  std::uint64_t number(int n) const {
    record_ptr r(rcred(db, all[static_cast<std::size_t>(n)]));
    return occ_value(r.get(), 1, 1);
  }
  // Changes records 0, 2, 4 up to 38, twenty of the forty. The odd ones lie between them and stay
  // untouched, which some tests rely on.
  bool change_every_other(std::uint64_t to) const {
    return all_or_nothing(db, [&] {
      for (std::size_t n = 0; n < all.size(); n += 2)
        if (!write_number(db, all[n], to)) return false;
      return true;
    });
  }
};

// Another station's, which this process knows nothing of.
struct foreign_lock {
  // A separate opening is what makes it foreign: such locks belong to the opening and not to the
  // process, so they stand against those of db even here.
  explicit foreign_lock(std::uint64_t key) : file(open(path.c_str(), O_RDWR | O_CLOEXEC, 0)) {
    struct flock range = {};
    range.l_type = F_WRLCK;
    range.l_start = static_cast<off_t>(lock_position + key);
    range.l_len = 1;
    EXPECT_EQ(fcntl(file, F_OFD_SETLK, &range), 0);
  }
  ~foreign_lock() { close(file); }
  // A copy would close the same handle twice, and the first closing would already end the lock.
  foreign_lock(const foreign_lock&) = delete;
  int file;
};

TEST_F(network_drive, is_read_past_the_memory_of_this_machine) { EXPECT_EQ(direct_openings, 1); }

TEST_F(network_drive, is_told_to_leave_the_file_to_no_station_alone) {
  for (const mode_t given : {0660, 02770}) {  // the second, as folders often have it: a write would end that
    kelclose(db);
    ASSERT_EQ(chmod(path.c_str(), given), 0);
    db = kelopen(path.c_str());
    struct stat is;
    ASSERT_EQ(stat(path.c_str(), &is), 0);
    // The first mode has neither bit and the second has both. Either way the set-group bit must be
    // on and the group's execute bit off, the combination that asks for mandatory locking.
    EXPECT_EQ(is.st_mode & (S_ISGID | S_IXGRP), static_cast<mode_t>(S_ISGID));
  }
}

TEST_F(network_drive, is_asked_once_for_all_that_a_key_sets_off) {
  // Forgets what is known, and the read after it fetches it again. The forty reads that follow
  // must then cost the server nothing.
  look_anew();
  number(0);
  requests = 0;
  for (int n = 0; n < many; ++n) number(n);
  EXPECT_EQ(requests, 0);

  const std::string program = std::filesystem::read_symlink("/proc/self/exe");
  ASSERT_EQ(std::system((program + " write " + path + " " + std::to_string(all[3])).c_str()), 0);
  // The 7 was written by another process while this one still had the old number in memory. Taking
  // the lock must make it look again.
  record_ptr locked(rcredl(db, all[3]));
  EXPECT_EQ(occ_value(locked.get(), 1, 1), 7u) << "whoever has a lock sees what was written before";
}

TEST_F(network_drive, that_goes_away_costs_its_user_a_wait_and_nothing_else) {
  global_record& station = *get_global_record();
  int window;
  // Only its not being null matters: it makes this a station with a user who can be told to wait.
  // It is taken back at the end, before the variable it points to is gone.
  station.main_window = reinterpret_cast<decltype(station.main_window)>(&window);
  watch_drives(tell);
  refuses_to_unlock = true;  // as the first thing that fails
  change_every_other(7);
  refuses_to_unlock = false;
  is_away = true;
  look_anew();
  EXPECT_TRUE(record_ptr(rcred(db, all[5])));
  EXPECT_EQ(told, 1);
  is_away = true;
  look_anew();
  EXPECT_TRUE(change_every_other(8));
  EXPECT_EQ(told, 2);
  // The number is already in the file when the call fails, and doing the write once more must do
  // no harm.
  loses_next_answer = true;
  EXPECT_TRUE(write_number(db, all[5], 6));
  EXPECT_EQ(told, 3);
  loses_next_write = true;
  {
    record_ptr approved(rcredl(db, all[7]));
    occ_put_value(approved.get(), 1, 1, 5);
    EXPECT_TRUE(rcwrt(db, approved.get())) << "nobody else has changed it";
  }
  EXPECT_EQ(told, 4);
  int runs = 0;
  EXPECT_TRUE(all_or_nothing(db, [&] {
    // True in the first run only, as runs is still 0 then. The lost lock makes the body begin
    // again, and the second run goes through, so runs ends at 2.
    loses_next_lock = !runs++;
    return !TestLock(db, all[7], 0, nullptr, 0, nullptr) && write_number(db, all[0], 9);
  }));
  EXPECT_EQ(runs, 2);
  EXPECT_EQ(told, 5);
  EXPECT_EQ(number(7), 5u);
  EXPECT_EQ(number(5), 6u);
  EXPECT_EQ(number(0), 9u);
  station.main_window = nullptr;
}

// A station that starts would miss tables and settings all day.
TEST_F(network_drive, is_known_to_have_kept_something_back_where_nobody_waits_for_it) {
  // No main window is set here, so the read fails at once instead of waiting. Later reads succeed,
  // but failed_looks keeps the failure for those who have to know of it.
  is_away = true;
  look_anew();
  EXPECT_FALSE(record_ptr(rcred(db, all[5])));
  is_away = false;
  EXPECT_TRUE(record_ptr(rcred(db, all[5])));
  EXPECT_TRUE(failed_looks(db));
}

TEST_F(network_drive, that_has_refused_to_unlock_keeps_nobody_out) {
  refuses_to_unlock = true;
  EXPECT_TRUE(change_every_other(8));
  refuses_to_unlock = false;
  thread_sleep(500);  // nobody does anything at this station
  // Each turn takes the lock from outside and gives it back at once; the constructor reports a
  // failure if this station still holds it.
  for (const std::uint64_t key : {change_key, all[0]}) const foreign_lock is_free(key);
  EXPECT_EQ(direct_openings, 1) << "who waits for a record that is edited here would get it meanwhile";
}

// The server has ended the lock, and nothing tells: the file can be read and written as before.
TEST_F(network_drive, keeps_what_a_colleague_has_changed_while_the_editors_computer_slept) {
  for (const bool changed : {false, true}) {
    record_buffer* edited = nullptr;
    ASSERT_EQ(TestLock(db, all[0], lock_mode::edit, nullptr, 0, &edited), 0);
    // Takes the lock from the file without telling the lock table, which goes on believing that
    // the record is held.
    unlock_range(get_hdl_number(db), lock_position + all[0], 1);
    const int other = kelopen(path.c_str());
    EXPECT_TRUE(!changed || write_number(other, all[0], 9));
    // The lost lock alone is no reason to refuse the editor. Only the colleague's 9, written in
    // the second turn, is.
    EXPECT_EQ(WeBrokeLock(db, all[0]), changed);
    rcdmp(edited);
    kelclose(other);
  }
}

TEST_F(network_drive, takes_what_its_user_has_changed_on_another_screen_for_his_own) {
  record_buffer* edited = nullptr;
  ASSERT_EQ(TestLock(db, all[0], lock_mode::edit, nullptr, 0, &edited), 0);
  EXPECT_TRUE(std::async(std::launch::async, [&] { return write_number(db, all[0], 9); }).get());
  EXPECT_TRUE(WeBrokeLock(db, all[0]));
  // Looked at before the buffer is freed, as the entry goes with the lock.
  EXPECT_EQ(locks.begin()->taken_over, own_screen);
  rcdmp(edited);
}

// Over the journal that it brings to its places, or between the lock for a change and the change.
TEST_F(network_drive, gets_nothing_old_from_a_computer_that_has_slept_over_its_work) {
  std::vector<mlDMA> apart;
  for (int n = 0; n < 3; ++n) {
    record_ptr r(rcalc(db, things));
    // Texts of 30,000 bytes put the three records far apart, so that the read at which the
    // computer sleeps belongs to the last one.
    occ_put_text(r.get(), 2, 1, std::string(30'000, 'x').c_str());
    apart.push_back(rcwrtd(db, r));
  }
  EXPECT_TRUE(
      all_or_nothing(db, [&] { return write_number(db, apart[0], 3) && write_number(db, apart[2], 3); }));
  meanwhile_by_others = std::filesystem::read_symlink("/proc/self/exe").string() + " write " + path + " " +
                        std::to_string(apart[2]);
  // Closing the database brings the journal to its places and reads there. During that sleep
  // another process writes 7, which the journal's older 3 must not cover.
  sleeps_at = static_cast<off_t>(apart[2]);
  kelclose(db);
  EXPECT_EQ(hours_slept, 1);
  db = kelopen(path.c_str());
  all = apart;
  EXPECT_EQ(number(2), 7u);

  global_record& station = *get_global_record();
  int window;
  station.main_window = reinterpret_cast<decltype(station.main_window)>(&window);
  EXPECT_TRUE(write_number(db, apart[2], 1));
  EXPECT_TRUE(all_or_nothing(db, [&] {
    const bool written = write_number(db, apart[0], 4);
    // Sleeps in the first run only: afterwards hours_slept is 2 and a repeated body goes on. The
    // other process again writes 7 over the 1, while this station's 4 still arrives in its own
    // record.
    sleeps_over_lock = hours_slept == 1;
    return written;
  }));
  EXPECT_EQ(hours_slept, 2);
  EXPECT_EQ(number(0), 4u);
  EXPECT_EQ(number(2), 7u);
  station.main_window = nullptr;
}

TEST_F(network_drive, locks_the_records_of_a_change_together) {
  change_every_other(1);
  requests = 0;
  EXPECT_TRUE(change_every_other(2));
  // Twenty records are changed with at most eight requests, which can't be done with a lock and an
  // unlock for each.
  EXPECT_LE(requests, 8);
  {
    // Record 9 isn't changed but lies between those that are, so one lock over the whole stretch
    // fails. The change must still go through at once, at the price of more requests.
    const foreign_lock unused(all[9]);
    requests = 0;
    EXPECT_TRUE(change_every_other(3));
    EXPECT_LE(requests, 25);
  }
  auto used = std::make_unique<foreign_lock>(all[10]);
  auto late = std::async(std::launch::async, [&] { return change_every_other(4); });
  EXPECT_EQ(late.wait_for(std::chrono::milliseconds(200)), std::future_status::timeout);
  // Record 10 is held, and record 0, which comes before it, must not show the new number while the
  // change waits.
  EXPECT_EQ(number(0), 3u);
  used.reset();
  EXPECT_TRUE(late.get());
  EXPECT_EQ(number(0), 4u);
  EXPECT_EQ(number(9), 0u);
}

TEST_F(network_drive, leaves_a_record_locked_that_was_opened_while_a_change_had_those_around_it) {
  const disk_file f = get_global_record()->slots[db].file;
  const auto place = [&](std::size_t n) { return lock_position + all[n]; };
  // Tries the lock through an opening of its own, as an attempt through f would only meet its own
  // locks. Closing gives back what it got.
  const auto is_free_elsewhere = [&](std::size_t n) {
    const int other = open(path.c_str(), O_RDWR | O_CLOEXEC, 0);
    struct flock range = {};
    range.l_type = F_WRLCK;
    range.l_start = static_cast<off_t>(place(n));
    range.l_len = 1;
    const bool is_free = fcntl(other, F_OFD_SETLK, &range) == 0;
    close(other);
    return is_free;
  };
  for (const std::size_t n : {0, 2}) ASSERT_TRUE(promise_range(f, place(n), false));
  ASSERT_EQ(keep_promises(f), 0u);
  // Record 1 lies inside the stretch already held for 0 and 2. Its own lock has to outlive
  // end_promises, which would free it too if it gave back the stretch as a whole.
  ASSERT_TRUE(try_lock_range(f, place(1), 1));
  end_promises(f);
  EXPECT_TRUE(is_free_elsewhere(0));
  EXPECT_FALSE(is_free_elsewhere(1));
  unlock_range(f, place(1), 1);
  EXPECT_TRUE(is_free_elsewhere(1));
}

TEST_F(network_drive, tells_nobody_that_a_record_is_held_which_only_lies_between_those_of_a_change) {
  auto change = std::make_unique<foreign_lock>(change_key), between = std::make_unique<foreign_lock>(all[9]);
  auto test = std::async(std::launch::async, [&] { return TestLock(db, all[9], 0, nullptr, 0, nullptr); });
  EXPECT_EQ(test.wait_for(std::chrono::milliseconds(50)), std::future_status::timeout);
  // The record's lock has to go first. If the change ended while it still stood, the test would be
  // right to call the record held, as it does below.
  between.reset();
  change.reset();
  EXPECT_EQ(test.get(), 0);
  const foreign_lock held(all[9]);
  EXPECT_EQ(TestLock(db, all[9], 0, nullptr, 0, nullptr), 1);
}
}

int main(int count, char** words) {
  // The helper that other tests start: it writes 7 to the record at the given address. The exit
  // code is 0 only if both the write and the closing succeeded, and the file is closed in either
  // case.
  if (count == 4 && !std::strcmp(words[1], "write")) {
    const int db = kelopen(words[2]);
    const bool written = write_number(db, std::strtoull(words[3], nullptr, 10), 7);
    return kelclose(db) && written ? 0 : 1;
  }
  path = "/tmp/network_drive_test." + std::to_string(getpid());
  testing::InitGoogleTest(&count, words);
  return RUN_ALL_TESTS();
}

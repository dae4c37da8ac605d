/*
 * Exercises the disk functions in a fresh folder under /tmp for each test: moves of bytes, the
 * search for files by names in another spelling, rights, open modes and then locks on byte ranges.
 * The lock tests set threads, second handles and forked processes against each other, because a
 * range has to exclude them alike. A station is such a process; it opens the file itself and
 * answers each order over a socket with one byte.
 */
#include <errno.h>
#include <fcntl.h>
#include <gtest/gtest.h>
#include <signal.h>
#include <sys/mman.h>
#include <sys/socket.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include <thread>

#include "platform/code_page.h"
#include "platform/drives.h"
#include "platform/files.h"
#include "platform/threads.h"

// A folder of its own for each test.
struct files : testing::Test {
  files() {
    char name[] = "/tmp/platform_XXXXXX";
    folder = std::string(mkdtemp(name)) + "/";
  }
  ~files() override { std::system(("rm -r " + folder).c_str()); }
  std::string in(const char* name) const { return folder + name; }
  disk_file make(const char* name) const {
    return disk_open(in(name).c_str(), file_mode::create | file_mode::truncate);
  }
  std::string folder;
};

TEST_F(files, move_bytes_at_any_position_and_tell_a_short_move_from_an_error) {
  constexpr std::uint64_t far = 16'000'000'000;
  char bytes[8] = "";
  disk_file f = make("data");
  EXPECT_EQ(disk_write(f, far, "figures", 8), 8);
  EXPECT_EQ(disk_size(f), std::int64_t(far + 8));
  // Eight bytes are asked for and four are left, "res" and its zero. A short move gives its count,
  // and at the very end that is 0, not an error.
  EXPECT_EQ(disk_read(f, far + 4, bytes, 8), 4);
  EXPECT_STREQ(bytes, "res");
  EXPECT_EQ(disk_read(f, far + 8, bytes, 8), 0);
  EXPECT_TRUE(disk_resize(f, 3));
  EXPECT_EQ(disk_size(f), 3);
  disk_close(f);

  f = disk_open(in("data").c_str(), file_mode::read_only);
  EXPECT_EQ(disk_write(f, 0, "x", 1), -1);
  disk_close(f);
  EXPECT_EQ(disk_read(f, 0, bytes, 1), -1);

  // Linux refuses each write to /dev/full for lack of space. A full disk thus counts as a move of
  // 0 bytes, while the read-only handle above gave -1.
  f = disk_open("/dev/full", 0);
  EXPECT_EQ(disk_write(f, 0, "x", 1), 0);
  disk_close(f);
}

TEST_F(files, are_found_under_the_names_that_texts_give_them) {
  ASSERT_TRUE(disk_make_folder(from_utf8(in("Häuser")).c_str()));
  disk_close(disk_open(from_utf8(in("Häuser/Börse.Dat")).c_str(), file_mode::create));
  const struct {
    const char *name, *found;
  } cases[] = {
      {"H\xE4user\\B\xF6rse.Dat", "Häuser/Börse.Dat"},
      {"H\xC4USER/B\xD6RSE.DAT", "Häuser/Börse.Dat"},
      {"h\xC4user\\\\new.dat", "Häuser//new.dat"},  // what isn't there keeps its name
      {"nowhere\\New.dat", "nowhere/New.dat"},
  };
  for (auto& c : cases) EXPECT_EQ(host_path(in(c.name).c_str()), in(c.found)) << c.found;
  EXPECT_EQ(host_path(("c:" + in("H\xC4USER")).c_str()), in("Häuser"));

  // Nothing is made a second time because it was written in another way.
  disk_file f = disk_open(in("h\xE4user\\b\xF6rse.dat").c_str(), file_mode::create | file_mode::must_be_new);
  EXPECT_EQ(f, no_file);
  // Without must_be_new this opens the file that is there, so the list below still shows one name.
  // The pattern ignores case too: .d?T fits .Dat.
  disk_close(disk_open(in("H\xC4USER\\B\xD6RSE.DAT").c_str(), file_mode::create));
  EXPECT_EQ(disk_list(in("h\xE4user\\*.d?T").c_str()), std::vector<std::string>{"B\xF6rse.Dat"});
  EXPECT_EQ(disk_list(in("h\xE4user\\*.txt").c_str()).size(), 0u);
}

TEST_F(files, are_found_in_a_folder_whose_letters_our_texts_lack) {
  for (const char* name : {"Dvořák", "Книги"}) ASSERT_EQ(std::system(("mkdir " + in(name)).c_str()), 0);
  const std::string path = from_utf8(in("Dvořák/new.dat"));
  disk_close(disk_open(path.c_str(), file_mode::create));
  EXPECT_EQ(host_path(path.c_str()), in("Dvořák/new.dat"));
  EXPECT_EQ(access(in("Dvořák/new.dat").c_str(), F_OK), 0);

  // Of two that are alike to us none is taken.
  ASSERT_EQ(std::system(("mkdir " + in("Фирма")).c_str()), 0);
  // Книги and Фирма have five letters each, none of them known to our texts, so both come out the
  // same. Taking either could put the file into the wrong folder; the open fails instead.
  EXPECT_EQ(disk_open(from_utf8(in("Книги/new.dat")).c_str(), file_mode::create), no_file);
}

TEST_F(files, beside_a_database_are_found_by_its_name_in_capitals_also_when_its_folder_was_renamed) {
  for (const char* name : {"Documents", "documents/firm"}) std::system(("mkdir -p " + in(name)).c_str());
  // Has to stay open until the last host_path. Documents and documents both fit a path in
  // capitals, and the open database settles which one is meant.
  const disk_file open =
      disk_open(in("documents/firm/company.dat").c_str(), file_mode::create | file_mode::database);
  disk_close(make("documents/firm/taxes"));
  std::string path = in("documents/firm/taxes");
  for (char& c : path) c = static_cast<char>(upper_case[c]);
  EXPECT_EQ(host_path(path.c_str()), in("documents/firm/taxes"));
  ASSERT_EQ(rename(in("documents/firm").c_str(), in("documents/firm 2027").c_str()), 0);
  // No folder called firm is left, so the name alone could not lead here.
  EXPECT_EQ(host_path(path.c_str()), in("documents/firm 2027/taxes"));
  disk_close(open);
}

TEST_F(files, belong_to_the_group_that_shares_their_folder) {
  const auto rights = [&](const char* name) {
    struct stat is;
    return stat(in(name).c_str(), &is) ? 0 : is.st_mode & ACCESSPERMS;
  };
  // This mask takes all rights from group and others, so the 0770 and 0660 below can only come
  // from the S_ISGID folder. "own" is made before that bit is set and stays private.
  const mode_t before = umask(077);
  disk_make_folder(in("own").c_str());
  chmod(folder.c_str(), S_ISGID | 0770);
  disk_make_folder(in("shared").c_str());
  disk_close(make("taxes"));
  disk_close(make("own/taxes"));
  umask(before);
  EXPECT_EQ(rights("shared"), 0770u);
  EXPECT_EQ(rights("taxes"), 0660u);
  EXPECT_EQ(rights("own/taxes"), 0600u);
}

TEST_F(files, open_as_their_mode_says) {
  disk_close(make("old"));
  EXPECT_EQ(disk_open(in("none").c_str(), 0), no_file);
  EXPECT_EQ(errno, ENOENT);
  // The system itself would open a folder for reading, so disk_open has to turn it down.
  EXPECT_EQ(disk_open(folder.c_str(), file_mode::read_only), no_file);
  disk_file only = disk_open(in("OLD").c_str(), file_mode::exclusive);
  EXPECT_NE(only, no_file);
  EXPECT_EQ(disk_open(in("old").c_str(), file_mode::exclusive), no_file);
  disk_close(only);
  disk_file passing = disk_open(in("passing").c_str(), file_mode::create | file_mode::delete_on_close);
  EXPECT_EQ(disk_write(passing, 0, "x", 1), 1);
  EXPECT_FALSE(disk_exists(in("passing").c_str()));
  disk_close(passing);
  EXPECT_TRUE(disk_rename(in("OLD").c_str(), in("new").c_str()));
  EXPECT_TRUE(disk_exists(in("new").c_str()) && !disk_exists(in("old").c_str()));
  EXPECT_TRUE(disk_remove(in("NEW").c_str()));
  EXPECT_EQ(disk_changed_at(in("new").c_str()), -1);
}

// Byte ranges ---------------------------------------------------------------------------------------------

struct range {
  std::uint64_t at, length;
};
using holder = std::function<bool(char what, range)>;  // 't' tries to lock, 'u' unlocks

static bool lock_or_unlock(disk_file f, char what, range r) {
  return what == 't' ? try_lock_range(f, r.at, r.length) : unlock_range(f, r.at, r.length);
}

// Another station: a process that locks and unlocks what it is told.
struct station {
  // Forks the station and returns once its first byte says that the file is open there.
  // SOCK_SEQPACKET keeps each order in one piece. The child must leave by _exit, or it would run
  // the rest of the test a second time.
  explicit station(const std::string& path) {
    int ends[2];
    EXPECT_EQ(socketpair(AF_UNIX, SOCK_SEQPACKET, 0, ends), 0);
    process = fork();
    if (process == 0) {
      disk_file f = disk_open(path.c_str(), 0);
      char answer = f != no_file;
      write(ends[1], &answer, 1);
      for (order o; read(ends[1], &o, sizeof o) == sizeof o; write(ends[1], &answer, 1))
        answer = lock_or_unlock(f, o.what, o.r);
      _exit(0);
    }
    close(ends[1]);
    line = ends[0];
    EXPECT_TRUE(answer());
  }
  // The child holds copies of both ends, so closing the line would not end its read; the kill
  // does. After waitpid the process is gone, and its locks with it.
  ~station() {
    kill(process, SIGKILL);
    waitpid(process, nullptr, 0);
    close(line);
  }
  bool operator()(char what, range r) const {
    order o{what, r};
    return write(line, &o, sizeof o) == sizeof o && answer();
  }
  bool answer() const {
    char yes = 0;
    EXPECT_EQ(read(line, &yes, 1), 1);
    return yes;
  }
  struct order {
    char what;
    range r;
  };
  int line;
  pid_t process;
};

constexpr std::uint64_t keys = 100'000'000'000'000;
// By addition whole_file ends at UINT64_MAX, just before last_byte, yet has to meet it. For
// last_byte itself, at + length wraps to 0. index_root lies at 2^64 - 8193; neither of the two
// fits a signed 64-bit file offset.
constexpr range whole_database{keys + 2, keys}, whole_file{0, UINT64_MAX}, record{keys + 4096, 1},
    next_record{keys + 4097, 1}, index_root{~std::uint64_t{8192}, 1}, last_byte{UINT64_MAX, 1};

TEST_F(files, ranges_exclude_stations_tasks_and_handles_alike) {
  disk_close(make("db"));
  station other(in("db"));  // first: a process is forked more safely before it has threads
  disk_file f = disk_open(in("db").c_str(), 0), second = disk_open(in("DB").c_str(), 0);
  // The holders are this thread, a new thread for each call, a second handle and another process.
  // As the thread is new each time, a range has to outlive the thread that took it and be released
  // by another one.
  const holder holders[] = {
      [&](char what, range r) { return lock_or_unlock(f, what, r); },
      [&](char what, range r) {
        bool done = false;
        std::thread([&] { done = lock_or_unlock(f, what, r); }).join();
        return done;
      },
      [&](char what, range r) { return lock_or_unlock(second, what, r); },
      [&](char what, range r) { return other(what, r); },
  };
  const struct {
    range a, b;
    bool meet;
  } cases[] = {
      {record, record, true},
      {whole_database, record, true},
      {whole_file, record, true},
      {whole_file, index_root, true},
      {whole_file, last_byte, true},
      {last_byte, last_byte, true},
      {index_root, index_root, true},
      {record, next_record, false},
      {whole_database, index_root, false},
      {whole_file, whole_database, true},
      {index_root, last_byte, false},
  };
  // Take {whole_database, record}: one takes a, two is refused b, one releases a, and two now gets
  // b. Where a and b don't meet, two has b from its first try. Either way two alone holds b at the
  // end, and every holder is refused it, two included: nobody takes a range twice.
  for (auto& c : cases) {
    for (auto& one : holders) {
      for (auto& two : holders) {
        for (auto [a, b] : {std::pair{c.a, c.b}, {c.b, c.a}}) {
          SCOPED_TRACE(testing::Message() << a.at << '+' << a.length << " by " << &one - holders << ", "
                                          << b.at << '+' << b.length << " by " << &two - holders);
          ASSERT_TRUE(one('t', a));
          ASSERT_EQ(two('t', b), !c.meet);
          ASSERT_TRUE(one('u', a));
          ASSERT_TRUE(!c.meet || two('t', b));
          for (auto& any : holders) ASSERT_FALSE(any('t', b));  // the release of a left b alone
          ASSERT_TRUE(two('u', b));
          ASSERT_FALSE(two('u', b));
        }
      }
    }
  }
  disk_close(second);
  disk_close(f);
}

TEST_F(files, a_killed_station_and_a_closed_handle_leave_no_range_behind) {
  disk_close(make("db"));
  auto killed = std::make_unique<station>(in("db"));
  disk_file f = disk_open(in("db").c_str(), 0), closed = disk_open(in("db").c_str(), 0);
  EXPECT_TRUE((*killed)('t', whole_file));
  EXPECT_FALSE(try_lock_range(f, record.at, 1));
  killed.reset();
  EXPECT_TRUE(lock_range(f, record.at, 1, 5000));
  EXPECT_TRUE(unlock_range(f, record.at, 1));
  EXPECT_TRUE(try_lock_range(closed, record.at, 1));
  // Ordinary POSIX record locks of a process fall away as soon as it closes any descriptor of the
  // file. Here closing the duplicate must leave the range in place; only closing the handle itself
  // gives it back.
  disk_close(disk_duplicate(closed));
  EXPECT_FALSE(try_lock_range(f, record.at, 1));
  disk_close(closed);
  EXPECT_TRUE(try_lock_range(f, record.at, 1));
  disk_close(f);
}

TEST_F(files, a_wait_for_a_range_ends_with_its_release_or_its_time) {
  disk_close(make("db"));
  station other(in("db"));
  disk_file f = disk_open(in("db").c_str(), 0);
  for (bool elsewhere : {false, true}) {
    auto hold = [&](char what) { return elsewhere ? other(what, record) : lock_or_unlock(f, what, record); };
    ASSERT_TRUE(hold('t'));
    EXPECT_FALSE(lock_range(f, whole_file.at, whole_file.length, 20));
    std::thread waits([&] { EXPECT_TRUE(lock_range(f, record.at, 1, forever)); });
    // Gives the thread time to begin its wait. If it is slower, it finds the range free and the
    // test passes all the same.
    thread_sleep(5);
    EXPECT_TRUE(hold('u'));
    waits.join();
    EXPECT_TRUE(unlock_range(f, record.at, 1));
  }
  disk_close(f);
}

// A station that is alone with a file keeps its ranges to itself until another one opens it.
TEST_F(files, a_second_station_finds_locked_what_the_first_one_holds) {
  disk_file f = make("db"), probe = make("probe");
  EXPECT_TRUE(try_lock_range(f, record.at, 1));
  EXPECT_TRUE(try_lock_range(f, last_byte.at, 1));
  EXPECT_TRUE(try_lock_range(f, 0, 10));
  // Linux grants a write lease only on a file that nobody else has open, and some file systems
  // grant none. The probe tells which answer to expect from sole_use: without leases it is 0
  // throughout.
  const bool told_of_visitors = fcntl(probe, F_SETLEASE, F_WRLCK) == 0;
  const std::uint32_t alone = sole_use(f);
  EXPECT_EQ(alone != 0, told_of_visitors);
  EXPECT_EQ(sole_use(f), alone);
  {
    station visitor(in("db"));
    EXPECT_EQ(sole_use(f), 0u);
    // {0, 10} covers bytes 0 to 9, so 9 is taken and 10 is free. What the visitor gets here it
    // keeps, which is why index_root is refused to f below.
    const struct {
      range r;
      bool free;
    } cases[] = {{record, false},     {last_byte, false}, {{9, 1}, false},          {{10, 1}, true},
                 {next_record, true}, {index_root, true}, {{keys + 4095, 1}, true}, {whole_file, false}};
    for (auto& c : cases) EXPECT_EQ(visitor('t', c.r), c.free) << c.r.at;
    EXPECT_FALSE(try_lock_range(f, index_root.at, 1));
    EXPECT_TRUE(unlock_range(f, record.at, 1));
    EXPECT_TRUE(visitor('t', record));
  }
  std::uint32_t again = 0;  // the visitor has gone
  for (int i = 0; i < 1000 && !again; ++i) again = sole_use(f);
  EXPECT_EQ(again != 0, told_of_visitors);
  // A new number shows a caller who kept the old one that somebody was there in between.
  EXPECT_TRUE(!again || again != alone);
  disk_close(f);
  disk_close(probe);
}

// Several tasks of several stations count up a number in the file, as a number series does.
TEST_F(files, no_count_is_lost_between_the_tasks_of_several_stations) {
  disk_close(make("db"));
  constexpr int stations = 3, tasks = 3, turns = 500;
  pid_t processes[stations];
  for (pid_t& process : processes) {
    if ((process = fork())) continue;
    disk_file f = disk_open(in("db").c_str(), 0);
    std::vector<std::thread> threads;
    for (int i = 0; i < tasks; ++i) {
      threads.emplace_back([&] {
        for (int turn = 0; turn < turns; ++turn) {
          // Stays 0 when the file is still empty and the read moves nothing. The count lies at
          // byte 0 but the lock at keys + 4096, so it protects the count only because each task
          // asks for it first.
          int count = 0;
          lock_range(f, record.at, 1, forever);
          disk_read(f, 0, &count, sizeof count);
          ++count;
          disk_write(f, 0, &count, sizeof count);
          unlock_range(f, record.at, 1);
        }
      });
    }
    for (auto& t : threads) t.join();
    disk_close(f);
    _exit(0);
  }
  for (pid_t process : processes) waitpid(process, nullptr, 0);
  int count = 0;
  disk_file f = disk_open(in("db").c_str(), file_mode::read_only);
  disk_read(f, 0, &count, sizeof count);
  disk_close(f);
  EXPECT_EQ(count, stations * tasks * turns);
}

// Stations come and go, some of them killed in the middle of their work; never are two inside the same range.
TEST_F(files, stations_that_come_go_and_die_never_share_a_range) {
  disk_close(make("db"));
  constexpr int stations = 4, records = 4, tasks = 2;
  struct shared_state {
    std::atomic<int> inside[records];  // station and task that hold the record, 0 none
    std::atomic<bool> doomed[1000];    // stations that are about to be killed
    std::atomic<int> turns, met;
  };
  void* memory =
      mmap(nullptr, sizeof(shared_state), PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0);
  auto* state = new (memory) shared_state{};

  auto work = [&](int number, int task, disk_file f) {
    // Station 5, task 1 gives 12, and (12 - 1) / 2 leads back to 5. The 1 added keeps 0 free for
    // "none".
    const int me = number * tasks + task + 1;
    unsigned chance = me;
    for (int turn = 0; turn < 3000; ++turn) {
      const int first = rand_r(&chance) % records;
      const bool all = rand_r(&chance) % 8 == 0;
      const range r = all ? range{keys, records} : range{keys + first, 1};
      if (!lock_range(f, r.at, r.length, 2000)) continue;
      for (int i = all ? 0 : first; i < (all ? records : first + 1); ++i) {
        // Puts in its own number and gets the former one in a single step. A number found here
        // means that two are inside, unless its station was killed before it could clear it.
        int other = state->inside[i].exchange(me);
        if (other && !state->doomed[(other - 1) / tasks]) ++state->met;
      }
      if (turn % 32 == 0) thread_sleep(1);
      // Cleared before the unlock; afterwards the next holder might find the number and count a
      // meeting that wasn't one.
      for (int i = all ? 0 : first; i < (all ? records : first + 1); ++i) state->inside[i] = 0;
      unlock_range(f, r.at, r.length);
      ++state->turns;
    }
  };
  auto start = [&](int number) {
    pid_t process = fork();
    if (process) return process;
    disk_file f = disk_open(in("db").c_str(), 0);
    std::thread second([&] { work(number, 1, f); });
    work(number, 0, f);
    second.join();
    _exit(0);
  };

  const char* seconds = std::getenv("TEST_SECONDS");
  const std::uint32_t time = 1000 * (seconds ? std::atoi(seconds) : 1), begin = clock_ms();
  pid_t processes[stations] = {};
  int numbers[stations], next = 0;
  auto end = [&](int place, bool killed) {
    // An empty place holds 0, and kill with 0 would signal this process's own group.
    if (!processes[place]) return;
    if (killed) {
      // Set before the kill, since others may take over the range the moment the station dies.
      state->doomed[numbers[place]] = true;
      kill(processes[place], SIGKILL);
    }
    waitpid(processes[place], nullptr, 0);
    processes[place] = 0;
  };
  while (clock_ms() - begin < time && next < 1000) {
    // Every now and then one starts alone, and the others find it at work.
    for (int place = 0; next % 8 == 0 && place < stations; ++place) end(place, true);
    const int place = next % stations;
    end(place, next % 3);
    numbers[place] = next;
    processes[place] = start(next++);
    // next has been counted up already, so 1 means the station that started alone; it gets 50
    // turns before others join.
    for (int turns = state->turns; next % 8 == 1 && state->turns < turns + 50;) thread_sleep(1);
    thread_sleep(time / 250);
  }
  for (int place = 0; place < stations; ++place) end(place, false);
  EXPECT_EQ(state->met, 0);
  EXPECT_GT(state->turns, 100);
  munmap(memory, sizeof(shared_state));
}

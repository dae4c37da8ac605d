/*
 * Tests record locks with real competitors: threads of this program act as other tasks of the
 * station, and a second process acts as another station. That process is this same program started
 * again, which main sends into a loop that reads a word and a key from standard input and answers
 * with a number. Each test starts from a new database holding one record, whose address is in
 * document. Messages from any thread land in one guarded list, which a test must empty before it
 * ends, because the teardown expects neither messages nor locks to be left.
 */
#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <future>
#include <thread>
#include <utility>

#include "alerts/alerts.h"
#include "corekit/corekit.h"
#include "global_record.h"
#include "pws.h"
#include "record/check.h"
#include "record/locks.h"
#include "record/record.h"
#include "slotio/slotio.h"

// Messages are collected instead of shown, and the user presses Esc when told to.
static owner_lock messages_lock;
// Filled by whichever thread meets a lock, so it is touched only while messages_lock is held.
static std::vector<std::string> messages;
static std::atomic<bool> esc{false};
// Says whether a box is open and counts nothing: showing one sets it to 1 and unhelp sets it to 0.
// Tests that end a wait expect 0, which means the box was taken away again.
static std::atomic<int> boxes{0};
static int collect(const char* text) {
  lock_scope hold(messages_lock);
  messages.emplace_back(text);
  return 0;
}
int show_alert(std::uint32_t, const char* text) { return collect(text); }
int show_message(std::uint32_t, const char* text, int, int, const char*, const char*) {
  boxes = 1;
  return collect(text);
}
int unhelp() { return boxes = 0; }
int ctrlc() { return esc; }
void reset_ctrlc() { esc = false; }
int select_database(int db) { return std::exchange(current_pws()->task_database, db); }

// Reading and emptying happen under one hold, so a message that arrives meanwhile is found by the
// next call and isn't lost.
static std::vector<std::string> take_messages() {
  lock_scope hold(messages_lock);
  return std::exchange(messages, {});
}
// Looks without taking anything out, so a loop can ask again and again while the message stays for
// a later check.
static bool told(const std::string& part) {
  lock_scope hold(messages_lock);
  return std::any_of(messages.begin(), messages.end(),
                     [&](auto& m) { return m.find(part) != std::string::npos; });
}

namespace {
std::string path;  // of this run
constexpr int things = 40, settings = 10;
using texts = std::vector<std::string>;

// Another station: does what it is told, one line at a time.
int be_station() {
  // This process has its own opening of the file and its own global record, so its locks meet
  // those of the test as a stranger's would.
  const int db = kelopen(path.c_str());
  std::strcpy(get_global_record()->user_name, "ALICE");
  record_buffer* kept = nullptr;
  char what[20];
  std::uint64_t key;
  // Ends when the input is closed, which is how the destructor of station stops this process. The
  // 19 leaves room in what for the closing zero.
  while (std::scanf("%19s %lu", what, &key) == 2) {
    const std::string word = what;
    int answer = 0;
    if (word == "lock") answer = rcdlok(db, key);
    if (word == "unlock") answer = rcdunlok(db, key);
    if (word == "test") answer = TestLock(db, key, 0, nullptr, 0, nullptr);
    if (word == "all") answer = lock_database(db, "Year end");
    if (word == "free") unlock_database(db);
    // Answers twice: a 1 as soon as the record is locked, and the result after the write 50 ms
    // later. The test reads the first with ask and the second with finish, and between the two it
    // knows that the lock is held.
    if (word == "file")
      all_or_nothing(db, [&] {
        const record_ptr r(rcredl(db, key));
        std::puts("1");
        std::fflush(stdout);
        thread_sleep(50);
        return answer = r && rcwrt(db, r.get());
      });
    if (word == "add") {
      kept = rcalc(db, things);
      answer = rcwrtd(db, kept) != 0;
    }
    // Words without a result, such as "free", answer 0 as well, so that questions and answers stay
    // in step.
    std::printf("%d\n", answer);
    std::fflush(stdout);
  }
  return 0;
}

// The test's end of the other process. An answer must be fetched for each word before the next
// answer is wanted, since they come back in order through one pipe.
struct station {
  station() {
    int to[2], from[2];
    if (pipe(to) || pipe(from)) std::abort();
    if (!(process = fork())) {
      dup2(to[0], 0);
      dup2(from[1], 1);
      // The child must not keep the writing end of its own input, or its scanf would never see the
      // end and the destructor would wait for ever.
      for (int n : {to[0], to[1], from[0], from[1]}) close(n);
      // A new start gives the station global data of its own, where a mere fork would go on with a
      // copy of this one's. The first word, "station", is what main looks for.
      execl("/proc/self/exe", "station", path.c_str(), nullptr);
      // Reached only if execl fails. It leaves without running the exit handlers or writing out
      // the buffers copied from the parent.
      _exit(1);
    }
    // With its own copy of from[1] open, this process would never see the end of the answers of a
    // station that has died.
    close(to[0]);
    close(from[1]);
    out = fdopen(to[1], "w");
    in = fdopen(from[0], "r");
  }
  ~station() {
    // This must come first: it ends the loop of the other process, and waitpid would otherwise
    // wait for a process that waits for input.
    std::fclose(out);
    waitpid(process, nullptr, 0);
    std::fclose(in);
  }
  // Sends a word without waiting, for work that is expected to be held up. The flush is needed
  // because a pipe is buffered, and the station would see nothing.
  void begin(const char* what, std::uint64_t key = 0) {
    std::fprintf(out, "%s %lu\n", what, key);
    std::fflush(out);
  }
  // Gives -1 if the station is gone or its answer is no number, which no test takes for a good
  // answer.
  int finish() {
    int answer = -1;
    return std::fscanf(in, "%d", &answer) == 1 ? answer : -1;
  }
  int ask(const char* what, std::uint64_t key = 0) {
    begin(what, key);
    return finish();
  }
  pid_t process;
  std::FILE *in, *out;
};

// Another task of this station
template <class F>
auto task(F body) {
  // The launch policy makes sure of a new thread at once; without it the body might run only when
  // somebody asks for the result. The future's destructor waits for the thread, so captured
  // variables outlive it if they were declared before the future.
  return std::async(std::launch::async, body);
}
constexpr auto a_moment = std::chrono::milliseconds(50);
template <class T>
bool waits(std::future<T>& f) {
  // True if the work is still unfinished after a moment. Work that is merely slow looks the same,
  // so tests also check that it ends once the lock is gone.
  return f.wait_for(a_moment) == std::future_status::timeout;
}

struct locks : testing::Test {
  void SetUp() override {
    std::strcpy(get_global_record()->user_name, "BOB");
    disk_remove(path.c_str());
    ASSERT_TRUE(make_database(path.c_str()));
    db = kelopen(path.c_str());
    ASSERT_EQ(db, company_slot);
    select_database(db);
    record_ptr r(rcalc(db, things));
    document = rcwrtd(db, r);
    // Drops what was said while the database was made, so that a test finds only its own messages.
    take_messages();
  }
  void TearDown() override {
    // Both checks come before the closing, because closing the database ends the locks and would
    // hide one that was left behind.
    EXPECT_EQ(take_messages(), texts{});
    EXPECT_FALSE(WarnPWSLockSet());
    kelclose(db);
    disk_remove(path.c_str());
  }
  std::uint64_t number() {
    record_ptr r(rcred(db, document));
    return occ_value(r.get(), 1, 1);
  }
  // The company's settings, which are never made by themselves
  void make_settings() {
    record_ptr r(rconel(db, 11));
    occ_put_text(r.get(), 1, 1, std::string(120, 'x').c_str());
    rcwrtd(db, r);
    std::uint64_t place[2] = {};
    // The entries are 8 bytes each. The address is read from 2048 + 88 = 2136, and 16 bytes go to
    // 2048 + 80 = 2128: entry 10 gets the address, and entry 11 gets the zero from place[1], so
    // the record has one place only.
    kelin(db, 2048 + 8 * 11, 8, &place[0]);
    current_pws()->raise(flag::header_write);
    kelout(db, 2048 + 8 * settings, 16, place);
  }
  std::string user_of_settings() {
    record_ptr r(rcone(db, settings));
    const std::string text = occ_text(r.get(), 2, 52);
    // The text runs on into the values after it, which \xFF separates. If there is none, find
    // gives npos and the whole text is kept.
    return text.substr(0, text.find('\xFF'));
  }
  int db = 0;
  mlDMA document = 0;
};
}

// Each task reads, adds 1 and writes 300 times under the lock. If both ever read the same number,
// one addition would be lost and the sum would stay below 600.
TEST_F(locks, keep_the_tasks_of_a_station_apart_like_stations) {
  station other;  // a file that others have open too
  auto count_up = [&] {
    for (int n = 0; n < 300; ++n) {
      record_ptr r(rcredl(db, document));
      occ_put_value(r.get(), 1, 1, occ_value(r.get(), 1, 1) + 1);
      rcwrtd(db, r);
    }
  };
  auto a = task(count_up), b = task(count_up);
  a.wait();
  b.wait();
  EXPECT_EQ(number(), 600u);
}

TEST_F(locks, count_and_end_with_the_last_release) {
  station other;
  EXPECT_EQ(rcdlok(db, document), 1);
  // The database -1 is the one chosen with select_database, so this is the same lock again and its
  // count goes to 2. It takes two releases before the other station finds the record free.
  EXPECT_EQ(rcdlok(-1, document), 2);
  EXPECT_EQ(other.ask("test", document), 1);
  EXPECT_TRUE(rcdunlok(db, document));
  EXPECT_EQ(other.ask("test", document), 1);
  EXPECT_TRUE(WarnPWSLockSet());
  EXPECT_TRUE(rcdunlok(db, document));
  EXPECT_EQ(other.ask("test", document), 0);
  // The third release finds nothing to give back and says so. The address 0 on the next line is
  // refused before anything is locked.
  EXPECT_FALSE(rcdunlok(db, document));
  EXPECT_EQ(rcdlok(db, 0), 0);
  EXPECT_EQ(take_messages(), (texts{"Record(s) remain locked",
                                    "Record lock absent from lock table, record " + std::to_string(document),
                                    "DMA size is invalid"}));

  // A buffer has its own hold, and gives it back.
  record_ptr first(rcredl(db, document)), second(rcredl(db, document));
  rcwrt(db, first.get());
  first.reset();
  EXPECT_EQ(other.ask("test", document), 1);
  second.reset();
  EXPECT_EQ(other.ask("test", document), 0);
}

TEST_F(locks, of_a_station_are_a_hundred_at_most) {
  // The keys are 10,000 to 10,198 in steps of two. No record need lie there, since a lock is only
  // a number. The next key finds the table full, which rcdlok answers with 0 and TestLock with 1.
  for (std::uint64_t n = 0; n < 100; ++n) EXPECT_EQ(rcdlok(db, 10'000 + 2 * n), 1);
  EXPECT_EQ(rcdlok(db, 20'000), 0);
  EXPECT_EQ(TestLock(db, 20'000, 3, nullptr, 0, nullptr), 1);
  EXPECT_EQ(take_messages(), (texts{"Lock table is full", "Lock table is full"}));
  end_task_locks();
  EXPECT_EQ(rcdlok(db, 20'000), 1);

  // They end with the database.
  kelclose(db);
  db = kelopen(path.c_str());
  station other;
  // The answer is 1 and not 2: the hold from before the closing isn't counted on. The station's
  // test then shows that the lock is really in the file and not just in the table.
  EXPECT_EQ(rcdlok(db, 20'000), 1);
  EXPECT_EQ(other.ask("test", 20'000), 1);
  rcdunlok(db, 20'000);
}

TEST_F(locks, of_a_document_open_for_editing_may_be_taken_over_by_another_screen) {
  station other;
  record_buffer* edited = nullptr;
  ASSERT_EQ(TestLock(db, document, 3, nullptr, 0, &edited), 0);
  ASSERT_TRUE(edited);
  EXPECT_EQ(other.ask("test", document), 1);
  task([&] {
    char user[20] = "";
    record_buffer* seen = nullptr;
    // Refused, but the caller still gets the editor's name and a buffer to look at, which it has
    // to free itself.
    EXPECT_EQ(TestLock(db, document, 3, user, sizeof user, &seen), 1);
    EXPECT_STREQ(user, "BOB");
    EXPECT_TRUE(seen);
    rcdmp(seen);
    record_ptr r(rcredl(db, document));  // no wait
    occ_put_value(r.get(), 1, 1, 7);
    // Still locked for other stations: the lock passes from one screen to the other without a gap.
    EXPECT_EQ(other.ask("test", document), 1);
    rcwrtd(db, r);
  }).wait();
  EXPECT_EQ(take_messages(), texts{"User BOB has this record locked. Try editing later."});

  const texts lost{
      "You changed this record on another screen. The current changes will not be saved. Re-edit now."};
  EXPECT_TRUE(WeBrokeLock(db, document));
  EXPECT_EQ(take_messages(), lost);
  occ_put_value(edited, 1, 1, 1);
  // The old buffer would put 1 over the 7 from the other screen, so the write gives 0 and the user
  // is told a second time.
  EXPECT_EQ(rcwrt(db, edited), 0u);
  EXPECT_EQ(take_messages(), lost);
  rcdmp(edited);
  EXPECT_EQ(number(), 7u);

  // Once it is being filed, the others wait.
  edited = nullptr;
  ASSERT_EQ(TestLock(db, document, 3, nullptr, 0, &edited), 0);
  // The answer false also ends the time in which another screen may take the record. From here on
  // late has to wait until the buffer is freed.
  EXPECT_FALSE(WeBrokeLock(db, document));
  auto late = task([&] { rcdmp(rcredl(db, document)); });
  EXPECT_TRUE(waits(late));
  rcdmp(edited);
  late.wait();
}

TEST_F(locks, that_another_station_has_for_moments_keep_nobody_from_editing) {
  station other;
  for (int n = 0; n < 2; ++n) {  // the second time the name of the first editor still stands
    // The answer comes while the station still holds the lock, so TestLock begins on a locked
    // record and has to wait some 50 ms instead of refusing.
    ASSERT_EQ(other.ask("file", document), 1);
    record_buffer* edited = nullptr;
    EXPECT_EQ(TestLock(db, document, lock_mode::edit, nullptr, 0, &edited), 0);
    EXPECT_EQ(other.finish(), 1);
    EXPECT_EQ(other.ask("test", document), 1);
    rcdmp(edited);
  }

  constexpr std::uint64_t another = 20'000;
  ASSERT_EQ(other.ask("lock", another), 1);  // for a single write
  auto written = task([&] {
    thread_sleep(250);
    return other.ask("unlock", another);
  });
  EXPECT_EQ(TestLock(db, another, lock_mode::edit, nullptr, 0, nullptr), 0);
  EXPECT_EQ(written.get(), 1);
  rcdunlok(db, another);
  EXPECT_EQ(take_messages(), texts{});
}

TEST_F(locks, are_only_tested_or_left_to_the_editing_screen_when_the_task_says_so) {
  station other;
  PWS* const own = current_pws();
  ASSERT_EQ(other.ask("lock", document), 1);
  {
    const flag_scope testing(own, flag::lock_test_only);
    // With this flag the lock isn't waited for. rcdlok says that it is held, while rcredl gives no
    // buffer and raises lock_test_failed, which the next successful read takes back.
    EXPECT_EQ(rcdlok(db, document), lock_is_held);
    EXPECT_FALSE(rcredl(db, document));
    EXPECT_TRUE(own->has(flag::lock_test_failed));
    other.ask("unlock", document);
    EXPECT_TRUE(record_ptr(rcredl(db, document)));
    EXPECT_FALSE(own->has(flag::lock_test_failed));
  }
  for (const bool writes : {false, true}) {
    record_buffer* edited = nullptr;
    ASSERT_EQ(TestLock(db, document, lock_mode::edit, nullptr, 0, &edited), 0);
    task([&] {
      // The flag belongs to the task's own PWS, so it is raised inside the thread and not on the
      // editor's. Merely reading leaves the editor its lock; writing ends it, and then the station
      // finds the record free and WeBrokeLock is true.
      const flag_scope sharing(current_pws(), flag::same_record_ok);
      record_ptr r(rcredl(db, document));
      if (writes) rcwrtd(db, r);
    }).wait();
    EXPECT_EQ(other.ask("test", document), !writes);
    EXPECT_EQ(WeBrokeLock(db, document), writes);
    rcdmp(edited);
  }
  EXPECT_EQ(take_messages().size(), 1u);
}

TEST_F(locks, of_a_screen_that_waits_for_another_are_shared_with_it) {
  PWS* const parent = current_pws();
  record_ptr kept(rcredl(db, document));
  auto change = [&] {
    CreatePWS(parent);
    record_ptr r(rcredl(db, document));
    occ_put_value(r.get(), 1, 1, 5);
    rcwrtd(db, r);
  };
  // While the parent waits, its child gets the record although kept holds it; otherwise the two
  // would wait for each other. Without this mark, as further below, the child waits like a
  // stranger.
  parent->waiting_for_child = 1;
  task(change).wait();
  parent->waiting_for_child = 0;
  EXPECT_EQ(number(), 5u);
  EXPECT_EQ(rcwrt(db, kept.get()), 0u);  // it would bring back what was there before
  EXPECT_EQ(take_messages().size(), 1u);
  // The old hold has to go first. Given a new buffer, reset would read and lock the record before
  // it frees the old one.
  kept.reset();

  kept.reset(rcredl(db, document));
  auto late = task(change);
  EXPECT_TRUE(waits(late));
  kept.reset();
  late.wait();
}

TEST_F(locks, of_another_station_are_waited_for_with_its_users_name) {
  auto other = std::make_unique<station>();
  ASSERT_EQ(other->ask("lock", document), 1);
  auto late = task([&] { return rcdlok(db, document) && rcdunlok(db, document); });
  for (int n = 0; n < 100 && !told("is locked by ALICE, - please wait"); ++n) thread_sleep(100);
  EXPECT_TRUE(
      told("The record you need (" + std::to_string(document) + ") is locked by ALICE, - please wait"));

  constexpr int registry = 1, stamps = 2;
  record_buffer* const names = rconel(db, registry);
  occ_put_text2(names, stamps, 1, "1");  // the clock of this station is ages ahead
  rcwrtd(db, names);
  // Entering a lock of its own must not make this station drop ALICE's entry, old as it looks, for
  // her lock still stands.
  ASSERT_EQ(TestLock(db, 5000, lock_mode::edit, nullptr, 0, nullptr), 0);
  char holder[20] = "";
  EXPECT_EQ(TestLock(db, document, 0, holder, sizeof holder, nullptr), 1);
  EXPECT_STREQ(holder, "ALICE");
  rcdunlok(db, 5000);
  // The system gives up the locks of a process that dies, so the waiting task gets the record
  // without an unlock.
  kill(other->process, SIGKILL);
  EXPECT_TRUE(late.get());
  EXPECT_EQ(boxes, 0);
  take_messages();
}

TEST_F(locks, of_a_whole_database) {
  make_settings();
  station other;
  record_ptr own(rcredl(db, document));
  ASSERT_EQ(other.ask("lock", 5000), 1);
  auto given_up = task([&] { return lock_database(db, "Year end"); });
  EXPECT_TRUE(waits(given_up));
  // Set only after the task was seen waiting, so the 1 comes from giving up and not from a refusal
  // at once.
  esc = true;
  EXPECT_EQ(given_up.get(), 1);
  EXPECT_EQ(other.ask("unlock", 5000), 1);

  ASSERT_EQ(lock_database(db, "Year end"), 0);  // what the task holds itself is no hindrance
  EXPECT_EQ(user_of_settings(), "BOB");
  EXPECT_EQ(other.ask("test", 5000), 1);
  occ_put_value(own.get(), 1, 1, 3);
  EXPECT_EQ(rcwrtd(db, own), document);
  // The record's own lock went with the write, but the lock on the database still covers it.
  EXPECT_EQ(other.ask("test", document), 1);
  record_ptr more(rcalc(db, things));
  EXPECT_TRUE(rcwrtd(db, more));
  // Only begun, because the station can't answer before the database is free. Asking here would
  // stop the test for good.
  other.begin("add");
  auto late = task([&] { return rcdlok(db, 5000) && rcdunlok(db, 5000); });
  EXPECT_TRUE(waits(late));
  unlock_database(db);
  EXPECT_TRUE(late.get());
  EXPECT_EQ(other.finish(), 1);
  EXPECT_EQ(other.ask("test", document), 0);
  EXPECT_EQ(user_of_settings(), "");

  ASSERT_EQ(other.ask("all"), 0);
  auto later = task([&] { return rcdlok(db, 5000) && rcdunlok(db, 5000); });
  for (int n = 0; n < 100 && !told("Please Wait"); ++n) thread_sleep(100);
  EXPECT_TRUE(told("The database is locked for exclusive use by ALICE \xFE {{c=BLACK}}Year end"));
  other.ask("free");
  EXPECT_TRUE(later.get());
  EXPECT_EQ(boxes, 0);
  take_messages();
}

TEST_F(locks, writes_that_belong_together_happen_all_or_not_at_all) {
  station other;
  mlDMA added = 0;
  const auto write_both = [&](bool keep) {
    // The body's answer decides: with false both the changed number and the added record are gone,
    // and the old record is first in its table again. Inside the body the task already reads its
    // own 7.
    return all_or_nothing(db, [&] {
      record_ptr r(rcredl(db, document));
      occ_put_value(r.get(), 1, 1, 7);
      rcwrtd(db, r);
      added = rcwrtd(db, rcalc(db, things));
      EXPECT_EQ(number(), 7u);
      EXPECT_EQ(other.ask("test", document), 1) << "given back, but not yet written";
      return keep;
    });
  };
  EXPECT_FALSE(write_both(false));
  EXPECT_EQ(number(), 0u);
  EXPECT_EQ(mlfirst(db, things), document);
  EXPECT_TRUE(write_both(true));
  EXPECT_EQ(number(), 7u);
  EXPECT_EQ(mlfirst(db, things), added);
  EXPECT_EQ(other.ask("test", document), 0);
}

TEST_F(locks, of_a_station_that_stands_still_are_told_at_once_and_a_change_can_be_given_up) {
  station other;
  constexpr std::uint64_t changes = 4;
  // First the lock that a change needs for itself, then that of the record. Each has its own
  // message, and Esc must end both waits with nothing written.
  for (const std::uint64_t key : {changes, std::uint64_t{document}}) {
    ASSERT_EQ(other.ask("lock", key), 1);
    const std::uint32_t since = clock_ms();
    auto filing = task([&] {
      return all_or_nothing(db, [&] {
        record_ptr r(rcredl(db, document));
        if (r) occ_put_value(r.get(), 1, 1, 5);
        return r && rcwrtd(db, r);
      });
    });
    while (!told("[{{c=IRED}}Esc{{c=BLACK}}] to stop trying") && clock_ms() - since < 10'000)
      thread_sleep(10);
    EXPECT_LT(clock_ms() - since, 8000u);  // a quarter of it on a machine that isn't busy
    EXPECT_TRUE(told(key == changes ? "Another station is holding the books" : "is locked by"));
    esc = true;
    if (filing.wait_for(std::chrono::seconds(10)) == std::future_status::timeout)
      ADD_FAILURE() << "Esc is of no use";
    // Also sets free a task that Esc didn't reach, so that a failure is reported and the test
    // doesn't hang in get.
    EXPECT_EQ(other.ask("unlock", key), 1);
    EXPECT_FALSE(filing.get());
    EXPECT_EQ(number(), 0u);
    EXPECT_EQ(boxes, 0);
    take_messages();
  }
}

// Who has which lock is entered when the books are free. Neither an editor nor the program's end waits for
// that.
TEST_F(locks, are_entered_later_while_another_station_holds_the_books) {
  // A plain handle takes the lock without being a station, so it can hold the books for as long as
  // the test likes.
  const disk_file other = disk_open(path.c_str(), 0);
  ASSERT_TRUE(try_lock_range(other, lock_position + change_key, 1));
  auto closing = task([&] {
    EXPECT_EQ(TestLock(db, document, lock_mode::edit, nullptr, 0, nullptr), 0);
    thread_sleep(8500);  // the thread that enters locks tries meanwhile
    return rcdunlok(db, document) && kelclose(db);
  });
  EXPECT_EQ(closing.wait_for(std::chrono::seconds(20)), std::future_status::ready);
  // Closing the handle gives the lock back. It comes before get, so that a closing that did wait
  // can still end.
  disk_close(other);
  EXPECT_TRUE(closing.get());
  db = kelopen(path.c_str());
}

TEST_F(locks, that_keep_a_program_without_a_window_waiting_are_told_too) {
  tell_waiting = [](const char* text) { collect(text); };
  const auto hears_of_it = [&](auto& work) {
    // Waits up to ten seconds for the message. Afterwards the work must still be waiting, and the
    // user must have been told just once.
    for (int n = 0; n < 100 && !told(books_are_held); ++n) thread_sleep(100);
    EXPECT_TRUE(waits(work));
    EXPECT_EQ(take_messages(), texts{books_are_held});
  };
  station other;
  ASSERT_EQ(other.ask("lock", 4), 1);
  auto check = task([&] { return check_database(db, [](const char*) {}); });
  hears_of_it(check);
  EXPECT_EQ(other.ask("unlock", 4), 1);
  check.wait();

  kelclose(db);  // the other one is alone now, until somebody knocks
  for (int n = 0; n < 300; ++n) other.ask("test", document);
  // A stopped process keeps its locks and can't answer, so the opening has to wait until SIGCONT.
  kill(other.process, SIGSTOP);
  auto opening = task([] { return kelopen(path.c_str()); });
  hears_of_it(opening);
  kill(other.process, SIGCONT);
  db = opening.get();
  EXPECT_TRUE(db);
  // The hook is shared by the whole program and would otherwise collect messages in later tests.
  tell_waiting = nullptr;
}

TEST_F(locks, writes_that_meet_a_lock_let_others_go_on_and_begin_again) {
  station other;
  ASSERT_TRUE(other.ask("lock", document));
  std::atomic<int> runs{0};
  auto counting = task([&] {
    return all_or_nothing(db, [&] {
      // The body runs from its start again after meeting the lock, so what it does outside the
      // database happens twice. The count is 2 here for that reason.
      ++runs;
      if (record_ptr r{rcredl(db, document)}) {
        occ_put_value(r.get(), 1, 1, 5);
        rcwrtd(db, r);
      }
      return true;
    });
  });
  while (!runs) thread_sleep(1);
  // This succeeds while the first run waits for its record, which shows that the waiting change
  // doesn't keep others from writing.
  EXPECT_EQ(other.ask("add"), 1);
  EXPECT_TRUE(waits(counting));
  other.ask("unlock", document);
  EXPECT_TRUE(counting.get());
  EXPECT_EQ(runs, 2);
  EXPECT_EQ(number(), 5u);
}

int main(int count, char** words) {
  // Comes before the test library is set up: a station must run its loop and not the tests.
  if (!std::strcmp(words[0], "station")) {
    path = words[1];
    return be_station();
  }
  // The process number keeps runs at the same time apart. A station gets this path as its second
  // word.
  path = "/tmp/locks_test." + std::to_string(getpid()) + ".dat";
  testing::InitGoogleTest(&count, words);
  return RUN_ALL_TESTS();
}

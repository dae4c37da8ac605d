// What all_or_nothing leaves behind when its body is undone, runs twice, crashes or meets a failing file.
#include <fcntl.h>
#include <gtest/gtest.h>
#include <sys/syscall.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <future>
#include <utility>

#include "corekit/corekit.h"
#include "pws.h"
#include "record/check.h"
#include "record/databases.h"
#include "record/times.h"
#include "tests/fixtures/company.h"

// Messages are collected instead of shown.
static std::vector<std::string> messages;
// With flag::quiet raised a message is dropped. TearDown wants the vector empty, so a test that
// expects messages has to take them out itself.
int show_alert(std::uint32_t, const char* text) {
  if (!current_pws()->has(flag::quiet)) messages.push_back(text);
  return 0;
}

// Reads of a half's number fail now and then; the write that ends a half fails once. The network may break
// while the drive is given a change: the write fails, and the next one too.
static std::atomic<int> number_reads_to_fail, turns_to_fail;
// A break lasts for two writes: the first leaves is_broken behind, the second goes back to holds.
// Both report a fault, but with breaks_after the first has reached the file all the same.
enum class network { holds, breaks_before, breaks_after, is_broken };
static std::atomic<network> state_of_network{network::holds};
static std::atomic<bool> drive_is_full;  // and needs room for each write, as with snapshots
// Takes the place of the C library's pread in the whole program, so it goes to the kernel through
// syscall; calling pread here would call itself.
extern "C" ssize_t pread(int f, void* to, size_t bytes, off_t at) {
  // Only reads of 8 bytes count. From 100 down, those at 100, 96, 95, 91 and so on fail, 40 in all
  // and no more than two in a row.
  if (bytes == 8 && number_reads_to_fail > 0 && number_reads_to_fail-- % 5 < 2) {
    errno = EIO;
    return -1;
  }
  return syscall(SYS_pread64, f, to, bytes, at);
}
extern "C" ssize_t pwrite(int f, const void* from, size_t bytes, off_t at) {
  if (drive_is_full) {
    errno = ENOSPC;
    return -1;
  }
  const network now = state_of_network;
  if (now != network::holds) {
    if (now == network::breaks_after) syscall(SYS_pwrite64, f, from, bytes, at);
    state_of_network = now == network::is_broken ? network::holds : network::is_broken;
    errno = EIO;
    return -1;
  }
  // The size is tested first, so the seventh number is read only from a buffer that has one.
  // exchange(0) lets a single such write fail, whatever number was set.
  const bool ends_half = bytes == 32 && static_cast<const std::int32_t*>(from)[6] == -1;
  if (ends_half && turns_to_fail.exchange(0)) {
    errno = EIO;
    return -1;
  }
  return syscall(SYS_pwrite64, f, from, bytes, at);
}

namespace {
const std::string path = "/tmp/joint_changes_test." + std::to_string(getpid());
constexpr int things = 40, others = 41;
constexpr std::uint32_t half_of_journal = 64 << 10;

struct joint_changes : testing::Test {
  void SetUp() override {
    messages.clear();
    db = make_company(path.c_str(), half_of_journal);
    ASSERT_TRUE(make_table(db, things, "THINGS", {"1:49160:20"}));
    first = add("first");
  }
  // All that the station has kept in memory is gone before the file is checked.
  void TearDown() override {
    EXPECT_EQ(messages, std::vector<std::string>{});
    EXPECT_FALSE(WarnPWSLockSet());
    kelclose(db);
    db = kelopen(path.c_str());
    check_database(db, [](const char* fault) { ADD_FAILURE() << fault; });
    kelclose(db);
    disk_remove(path.c_str());
  }
  mlDMA add(const std::string& text, int table = things) {
    record_buffer* r = rcalc(db, table);
    occ_put_text(r, 1, 1, text.c_str());
    return rcwrtd(db, r);
  }
  bool rewrite(mlDMA address, const std::string& text) {
    record_ptr r(rcredl(db, address));
    return r && (occ_put_text(r.get(), 1, 1, text.c_str()), rcwrtd(db, r));
  }
  std::string text_of(mlDMA address) {
    record_ptr r(rcred(db, address));
    return r ? occ_text(r.get(), 1, 1) : "none";
  }
  // A record that isn't in memory, and a moment in which it can't be read, as when the network fails.
  mlDMA add_far() {
    const mlDMA far = add(std::string(2 * half_of_journal, 'a'), others);
    kelclose(db);
    db = kelopen(path.c_str());
    return far;
  }
  // /dev/null, opened for writing only, is put under the database's own handle number, so reads
  // fail. sound keeps the real file open meanwhile and puts it back, so just this one look is
  // disturbed.
  void fail_to_read(mlDMA far) {  // within a change
    const int own = get_hdl_number(db), sound = dup(own), useless = open("/dev/null", O_WRONLY);
    dup2(useless, own);
    EXPECT_EQ(text_of(far), "none");
    dup2(sound, own);
    close(sound);
    close(useless);
  }
  // No copy of the old handle is kept, unlike in fail_to_read, so the number stays useless.
  void falter() {  // until the file is opened anew
    const int useless = open("/dev/null", O_WRONLY);
    dup2(useless, get_hdl_number(db));
    close(useless);
  }
  int db = 0;
  mlDMA first = 0;
};
}

TEST_F(joint_changes, leave_a_new_record_new_when_they_run_twice) {
  // The other task holds first until met is set, which happens after the writes of the first run,
  // so that run can't succeed. It is undone, theirs takes the space, and the second run must give
  // ours a new address or it would write over theirs.
  std::promise<void> locked, met;
  mlDMA theirs = 0;
  auto other_task = std::async(std::launch::async, [&] {
    const record_ptr held(rcredl(db, first));
    locked.set_value();
    met.get_future().wait();
    theirs = add("ther");  // where ours lay a moment ago
  });
  locked.get_future().wait();
  record_ptr ours(rcalc(db, things));
  occ_put_text(ours.get(), 1, 1, "ours");
  int runs = 0;
  EXPECT_TRUE(all_or_nothing(db, [&] {
    const bool written = rcwrt(db, ours.get()) && rewrite(first, "changed");
    // Setting a promise twice throws, so only the first run does it.
    if (!runs++) met.set_value();
    return written;
  }));
  other_task.wait();
  EXPECT_EQ(runs, 2);
  EXPECT_EQ(text_of(theirs), "ther");
  EXPECT_EQ(text_of(head_of(ours.get())->address), "ours");
  EXPECT_TRUE(holds_lock(ours.get()));
}

TEST_F(joint_changes, that_were_undone_spoil_no_record_behind_one_larger_than_the_journal) {
  const std::size_t large = 2 * half_of_journal;
  const mlDMA big = add(std::string(large, 'a'), others);
  for (int n = 0; n < 8; ++n) add(std::string(large / 4, 'c'), others);  // fresh space lies behind them
  const auto add_many = [&] {
    for (int n = 0; n < 200; ++n) add("thing " + std::to_string(n) + std::string(100, ' ') + '.');
  };
  EXPECT_FALSE(all_or_nothing(db, [&] {
    add_many();
    return false;
  }));
  // At 128 KiB the new text doesn't fit in a half of 64 KiB. Nothing is read back here;
  // check_database in TearDown has to find what was spoiled.
  EXPECT_TRUE(all_or_nothing(db, [&] { return rewrite(big, std::string(large, 'b')); }));
  add_many();
}

TEST_F(joint_changes, that_were_undone_leave_no_index_behind) {
  EXPECT_FALSE(all_or_nothing(db, [&] {
    make_table(db, others, "OTHERS", {"1:49160:20"});
    add("undone", others);
    return false;
  }));
  // These 9000 bytes may take space that the undone index had. The table is then made again under
  // the same number, and add must use the new index, not a memory of the old one.
  add(std::string(9000, 'x'));
  ASSERT_TRUE(make_table(db, others, "OTHERS", {"1:49160:20"}));
  EXPECT_TRUE(add("kept", others));
}

// More than a station keeps in memory: the page of the undone step has to make room for others.
TEST_F(joint_changes, keep_what_they_write_after_a_step_was_undone_and_much_was_read) {
  constexpr DMA pages = 34'000, written = 2'000;
  DMA first_page = 0;
  ASSERT_TRUE(change(db, [&](view& v) {
    // Goes on until more than pages * page_size bytes are allocated, because first_page is the
    // page boundary behind the first address and moves the whole range up.
    for (DMA bytes = 0; bytes <= pages * page_size; bytes += most_allocated) {
      const DMA at = allocate(v, most_allocated, true);
      if (!at) return false;
      if (!first_page) first_page = (at / page_size + 1) * page_size;
    }
    return true;
  }));
  ASSERT_TRUE(change(db, [&](view& v) {
    // The put succeeds but the step returns false, so this inner change is undone while the outer
    // one goes on.
    change(db, [&](view& step) { return step.put(first_page, DMA{1}) && false; });
    for (DMA n = 1; n < pages; ++n) {
      v.let_go();
      v.bytes(first_page + n * page_size, 8);
    }
    for (DMA n = pages - written; n < pages; ++n) v.put(first_page + n * page_size, n);
    return true;
  }));
  for (DMA n = pages - written; n < pages; ++n)
    ASSERT_EQ(peek(db, [&](view& v) { return *v.at<DMA>(first_page + n * page_size); }), n);
}

TEST_F(joint_changes, fail_with_any_of_their_writes_and_with_a_crash) {
  // The body ignores what step returns and ends with true. The change must fail all the same when
  // a write or a lock inside it has failed, and first must keep its old text.
  const auto with = [&](auto step) {
    return all_or_nothing(db, [&] {
      rewrite(first, "changed");
      step();
      return true;
    });
  };
  const record_ptr never_written(rcalc(db, things)), index(ixopen(db, things, 1));
  const std::uint8_t no_such_key[most_key_bytes + 8] = {1};
  EXPECT_FALSE(with([&] { rcdel(db, never_written.get()); }));
  EXPECT_FALSE(with([&] { ixeld(db, index.get(), no_such_key, things, 1); }));
  EXPECT_FALSE(with([&] { lock_database(db, "It can't be waited for"); }));
  EXPECT_FALSE(std::exchange(messages, {}).empty());
  // An exception passes through to the caller, and the change is undone on the way.
  EXPECT_THROW(with([&] { peek(db, [](view&) -> int { throw std::bad_alloc(); }); }), std::bad_alloc);
  EXPECT_EQ(text_of(first), "first");
  // Another thread can write only when the failed changes have let go of their lock.
  EXPECT_TRUE(std::async(std::launch::async, [&] { return add("the others go on"); }).get());
}

TEST_F(joint_changes, take_a_record_that_cannot_be_read_for_a_fault_not_for_none) {
  const mlDMA far = add_far();
  // The body sees "none" for a record that exists and still returns true. What it decided on that
  // could be wrong, so the change has to fail.
  EXPECT_FALSE(all_or_nothing(db, [&] {
    rewrite(first, "changed");
    fail_to_read(far);
    return true;
  }));
  EXPECT_FALSE(std::exchange(messages, {}).empty());
  EXPECT_EQ(text_of(first), "first");
}

TEST_F(joint_changes, keep_the_others_out_after_the_file_was_opened_anew) {
  const mlDMA far = add_far();
  // The failed read makes the station open the file anew. The next change has to take its lock on
  // the new handle: watcher tries the same byte and must not get it.
  all_or_nothing(db, [&] {
    fail_to_read(far);
    return true;
  });
  messages.clear();
  const disk_file watcher = disk_open(path.c_str(), 0);
  EXPECT_TRUE(all_or_nothing(db, [&] {
    EXPECT_FALSE(try_lock_range(watcher, lock_position + change_key, 1));
    return rewrite(first, "changed");
  }));
  disk_close(watcher);
}

TEST_F(joint_changes, are_not_needed_for_a_look_to_get_over_a_faltering_network) {
  const mlDMA far = add_far();
  falter();
  EXPECT_EQ(text_of(far).size(), 2 * half_of_journal);
}

TEST_F(joint_changes, enter_their_keys_after_a_look_has_failed_to_read_the_indexes) {
  add_far();
  falter();
  // Here the index is first looked for through a useless handle. If that left the table without
  // indexes in memory, add would store a record without its key, which check_database is there to
  // find.
  EXPECT_TRUE(record_ptr(ixopen(db, things, 1)));
  EXPECT_TRUE(add("second"));
}

TEST_F(joint_changes, do_not_write_over_a_record_that_another_station_has_locked_in_a_break) {
  const mlDMA far = add_far();
  const disk_file other = disk_open(path.c_str(), 0);
  record_ptr r(rcredl(db, first));
  unlock_range(get_hdl_number(db), lock_position + first, 1);  // as the server does
  falter();
  ASSERT_TRUE(try_lock_range(other, lock_position + first, 1));
  // This look opens the file anew, too late to win the lost lock back, since other has it. From
  // then on r is out of date, and its write is refused with one message.
  EXPECT_EQ(text_of(far).size(), 2 * half_of_journal);
  occ_put_text(r.get(), 1, 1, "out of date");
  EXPECT_FALSE(rcwrtd(db, r));
  disk_close(other);
  EXPECT_EQ(std::exchange(messages, {}).size(), 1u);
  EXPECT_TRUE(rewrite(first, "read anew"));
}

// The other one is done before the file is opened anew. Where nobody was faster, the editor files on.
TEST_F(joint_changes, do_not_write_over_what_another_station_has_changed_in_a_break) {
  for (const bool changed : {false, true}) {
    const mlDMA far = add_far();
    const int other = kelopen(path.c_str());
    record_buffer* edited = nullptr;
    ASSERT_EQ(TestLock(db, first, lock_mode::edit, nullptr, 0, &edited), 0);
    unlock_range(get_hdl_number(db), lock_position + first, 1);  // as the server does
    falter();
    if (changed) {
      record_ptr r(rcredl(other, first));
      occ_put_text(r.get(), 1, 1, "by another");
      EXPECT_TRUE(rcwrtd(other, r));
    }
    // The other station's change has to come before this look, which opens the file anew and tries
    // to get the lock back. If the record is still as it was read, the editor keeps it; otherwise
    // WeBrokeLock says so and the write is refused.
    EXPECT_EQ(text_of(far).size(), 2 * half_of_journal);
    EXPECT_EQ(WeBrokeLock(db, first), changed);
    if (changed) {
      EXPECT_TRUE(messages.at(0).starts_with("Another user has taken over this record."));
      messages.clear();
    }
    occ_put_text(edited, 1, 1, "edited");
    EXPECT_EQ(rcwrtd(db, edited) != 0, !changed);
    messages.clear();
    EXPECT_EQ(text_of(first), changed ? "by another" : "edited");
    EXPECT_TRUE(record_ptr(rcredl(other, first)));  // nobody holds it any more
    kelclose(other);
  }
}

TEST_F(joint_changes, do_not_write_over_it_either_when_only_the_write_meets_the_break) {
  for (const bool deletes : {false, true}) {
    const mlDMA at = add("stored");
    const int other = kelopen(path.c_str());
    record_ptr r(rcredl(db, at));
    unlock_range(get_hdl_number(db), lock_position + at, 1);  // as the server does
    // No look comes between the break and the write this time, so rcwrt or rcdel itself meets the
    // useless handle and must notice the other's change before it touches the record.
    falter();
    record_ptr theirs(rcredl(other, at));
    occ_put_text(theirs.get(), 1, 1, "by another");
    EXPECT_TRUE(rcwrtd(other, theirs.release()));
    occ_put_text(r.get(), 1, 1, "out of date");
    EXPECT_FALSE(deletes ? rcdel(db, r.get()) : rcwrt(db, r.get()));
    EXPECT_EQ(std::exchange(messages, {}).size(), 1u);
    r = nullptr;
    EXPECT_EQ(text_of(at), "by another");
    EXPECT_TRUE(rewrite(at, "read anew"));
    kelclose(other);
  }
}

// It has locked more than it needs, with others' records among it, until it's done: that lasts when his
// network broke, too.
TEST_F(joint_changes, of_a_colleague_take_no_record_from_its_editor_after_a_break) {
  const mlDMA far = add_far();
  record_buffer* edited = nullptr;
  ASSERT_EQ(TestLock(db, first, lock_mode::edit, nullptr, 0, &edited), 0);
  unlock_range(get_hdl_number(db), lock_position + first, 1);  // as the server does
  const disk_file theirs = disk_open(path.c_str(), 0);
  // A station in the middle of a change holds change_key as well as the record, which marks the
  // lock as a passing one. In the next test the record alone is locked.
  for (const std::uint64_t key : {change_key, first})
    ASSERT_TRUE(try_lock_range(theirs, lock_position + key, 1));
  falter();
  // The locks go after 1.2 seconds. Until then the station has to keep its claim and not take the
  // first refusal for a loss.
  const auto change = std::async(std::launch::async, [&] {
    thread_sleep(1200);
    disk_close(theirs);
  });
  EXPECT_EQ(text_of(far).size(), 2 * half_of_journal);
  EXPECT_FALSE(WeBrokeLock(db, first));
  EXPECT_TRUE(rcwrtd(db, edited));
}

// What a station has lost in a break, none of its screens can share.
TEST_F(joint_changes, leave_a_record_that_another_station_got_in_a_break_to_that_one) {
  const mlDMA far = add_far();
  record_buffer* edited = nullptr;
  ASSERT_EQ(TestLock(db, first, lock_mode::edit, nullptr, 0, &edited), 0);
  unlock_range(get_hdl_number(db), lock_position + first, 1);  // as the server does
  const disk_file theirs = disk_open(path.c_str(), 0);
  ASSERT_TRUE(try_lock_range(theirs, lock_position + first, 1));
  falter();
  EXPECT_EQ(text_of(far).size(), 2 * half_of_journal);
  // A thread of its own plays another screen of this station. It asks with lock_test_only and
  // gives a granted lock back at once, so asking leaves nothing behind.
  const auto lock_on_another_screen = [&] {
    return std::async(std::launch::async,
                      [&] {
                        const flag_scope only_asks(current_pws(), flag::lock_test_only);
                        const int got = rcdlok(db, first);
                        if (is_granted(got)) rcdunlok(db, first);
                        return got;
                      })
        .get();
  };
  // edited is still in this station's memory, but the lock in the file belongs to the other one,
  // so the screen is refused. Once theirs is closed the record is unchanged, and the editor can go
  // on.
  EXPECT_EQ(lock_on_another_screen(), lock_is_held);
  disk_close(theirs);
  EXPECT_TRUE(is_granted(lock_on_another_screen()));
  EXPECT_FALSE(WeBrokeLock(db, first));
  EXPECT_TRUE(rcwrtd(db, edited));
  const disk_file later = disk_open(path.c_str(), 0);
  EXPECT_TRUE(try_lock_range(later, lock_position + first, 1)) << "nobody edits it any more";
  disk_close(later);
}

// A document's journal record is locked with it, and read once more, without a copy, to be written.
TEST_F(joint_changes, are_filed_after_a_break_in_which_nobody_else_has_changed_anything) {
  const record_ptr journal(rcredl(db, first));
  const flag_scope lean(current_pws(), flag::no_stored_copy);
  state_of_network = network::breaks_before;
  EXPECT_TRUE(all_or_nothing(db, [&] { return rewrite(first, "put right"); }));
  messages.clear();  // which a user doesn't get to see
}

// The second time it gets its first handle back.
TEST_F(joint_changes, know_that_their_lock_is_gone_when_the_file_was_opened_anew_twice) {
  const mlDMA far = add_far();
  ASSERT_TRUE(lock_for_change(db));
  // Runs with tries below 2 break the handle again, and text_of makes the station open the file
  // once more. Later runs skip that, so the look comes to an end.
  peek(db, [&](view& v) { return v.tries < 2 && (falter(), text_of(far).empty()); });
  EXPECT_FALSE(holds_lock_for_change(db));
  unlock_after_change(db);
}

// Whoever was told that it had failed would file it twice.
TEST_F(joint_changes, are_filed_once_when_the_network_breaks_while_they_are_written) {
  for (const network breaks : {network::breaks_before, network::breaks_after}) {
    int runs = 0;
    record_ptr made(rcalc(db, things));
    occ_put_text(made.get(), 1, 1, "new");
    EXPECT_TRUE(all_or_nothing(db, [&] {
      const bool written = rewrite(first, std::to_string(++runs)) && rcwrt(db, made.get());
      // The break is set after the body's own calls, so it meets the storing of the change. With
      // breaks_before nothing has arrived and a second run is needed; with breaks_after the change
      // is in the file and must be recognised there.
      state_of_network = runs == 1 ? breaks : network::holds;
      return written;
    }));
    messages.clear();  // which a user doesn't get to see
    EXPECT_EQ(runs, breaks == network::breaks_after ? 1 : 2);
    EXPECT_EQ(text_of(first), std::to_string(runs));
    EXPECT_EQ(text_of(head_of(made.get())->address), "new");
  }
}

TEST_F(joint_changes, that_a_full_drive_refuses_are_tried_once_more_when_the_user_was_asked_for_room) {
  for (const int room_at_run : {2, 3}) {
    int runs = 0;
    drive_is_full = true;
    const bool filed = all_or_nothing(db, [&] {
      // With room from run 2 on, the repeat files. With room from run 3 on, run 2 fails as well
      // and no third is tried, so first keeps the 2 of the round before.
      drive_is_full = ++runs < room_at_run;
      return rewrite(first, std::to_string(room_at_run));
    });
    drive_is_full = false;
    EXPECT_EQ(runs, 2);
    EXPECT_EQ(filed, room_at_run == 2);
    EXPECT_EQ(text_of(first), "2");
    ASSERT_FALSE(messages.empty());
    EXPECT_TRUE(messages[0].starts_with("You are almost out of room")) << messages[0];
    messages.clear();
  }
}

TEST_F(joint_changes, reach_their_places_whatever_fails_when_the_journal_turns_over) {
  for (std::atomic<int>* faults : {&number_reads_to_fail, &turns_to_fail}) {
    *faults = 100;
    std::vector<mlDMA> all;
    // 200 records of 4 KiB make 800 KiB, more than twelve halves of 64 KiB, so the journal turns
    // over many times. A failed add gives 0 and is left out; those reported as stored must be
    // there after the file is opened anew.
    for (int n = 0; n < 200; ++n)
      if (const mlDMA at = add(std::string(half_of_journal / 16, 'a'), others)) all.push_back(at);
    // Less than 100 shows that at least one fault was really met.
    EXPECT_LT(faults->exchange(0), 100);
    messages.clear();
    kelclose(db);
    db = kelopen(path.c_str());
    for (const mlDMA at : all) ASSERT_EQ(text_of(at).size(), half_of_journal / 16);
  }
}

TEST_F(joint_changes, let_a_station_that_waits_go_first_but_not_for_ever) {
  const disk_file waiting = disk_open(path.c_str(), 0);
  // The lock on queue_position plays a station that waits, and it is held to the end. Seven
  // changes must give way for at least 42 ms together, and still all go through.
  ASSERT_TRUE(try_lock_range(waiting, queue_position, 1));
  thread_sleep(10);  // these changes are no part of a run
  const std::uint32_t since = clock_ms();
  for (int n = 0; n < 7; ++n) EXPECT_TRUE(add("later"));
  EXPECT_GE(clock_ms() - since, 7 * 6u);
  disk_close(waiting);
}

// Every third is larger than the journal.
TEST_F(joint_changes, are_whole_or_absent_wherever_a_station_dies) {
  const mlDMA big = add(std::string(2 * half_of_journal, 'a'), others), count = add("0");
  ASSERT_TRUE(rewrite(first, "0"));
  // The letter changes with every third step: a for steps 1 and 2, b for 3 to 5. In between, the
  // large record is rewritten with the text it has.
  const auto letter_at = [](int n) { return static_cast<char>('a' + n / 3 % 26); };
  // Each write carries n, so after a death count, big, first and the newest record must all tell
  // of the same step.
  const auto step = [&] {
    const int n = std::stoi(text_of(count)) + 1;
    return rewrite(count, std::to_string(n)) &&
           rewrite(big, std::string(2 * half_of_journal, letter_at(n))) && add("step " + std::to_string(n)) &&
           rewrite(first, std::to_string(n));
  };
  for (int deaths = 0, seen = 0; deaths < 20; ++deaths) {
    kelclose(db);
    const pid_t station = fork();
    db = kelopen(path.c_str());
    if (!station) {
      while (all_or_nothing(db, step)) continue;
      _exit(1);
    }
    while (std::stoi(text_of(count)) == seen && !waitpid(station, nullptr, WNOHANG)) thread_sleep(1);
    // By now the station is filing. The pause grows from 0 to 2850 microseconds, so the kill falls
    // at different points of a change.
    usleep(deaths * 150);
    kill(station, SIGKILL);
    waitpid(station, nullptr, 0);
    const int before = std::exchange(seen, std::stoi(text_of(count)));
    ASSERT_GT(seen, before);
    EXPECT_EQ(text_of(first), std::to_string(seen));
    EXPECT_TRUE(text_of(big) == std::string(2 * half_of_journal, letter_at(seen)));
    EXPECT_EQ(text_of(mlfirst(db, things)), "step " + std::to_string(seen));
  }
}

TEST_F(joint_changes, keep_quiet_what_was_meant_to_be) {
  EXPECT_TRUE(all_or_nothing(db, [&] {
    const flag_scope quiet(current_pws(), flag::quiet);
    // Asking for a record of things as one of others finds none. Within a change this must neither
    // show a message nor make the change fail.
    return !rcredf(db, first, others);
  }));
}

// A station whose clock was an hour fast has filed before.
TEST_F(joint_changes, have_times_in_their_order_whatever_the_clocks_say) {
  constexpr std::int64_t hour = 3'600'000'000;
  // time_of_change counts in microseconds, last_time in the header in milliseconds, so the value
  // is divided by 1000 before it is written.
  const std::int64_t fast = time_of_change(db) + hour, last = fast / 1000;
  ASSERT_TRUE(change(db, [&](view& v) {
    return v.write(offsetof(file_header, last_time), sizeof file_header::last_time, &last);
  }));
  std::int64_t before = fast;
  for (int n = 0; n < 3; ++n) {
    std::int64_t time = 0, again = 0;
    EXPECT_TRUE(all_or_nothing(db, [&] {
      time = time_of_change(db);
      again = time_of_change(db);
      return true;
    }));
    EXPECT_GT(time, before + 500);  // lines of a document stand between
    // The times may creep on from the fast clock's last one, but must not leap: after three
    // changes they are still less than an hour past it.
    EXPECT_LT(again, fast + hour);
    EXPECT_GE(again, time);
    EXPECT_GT(time_of_change(db), again);
    before = again;
  }
}

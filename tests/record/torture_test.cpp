// Several stations work on one company file while one after the other is killed. Whatever a finished call has
// written must be there afterwards, once; and nobody may be stuck. Each task has records of its own, whose
// versions it knows; a few belong to all and are counted up.
#include <fcntl.h>
#include <gtest/gtest.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <map>
#include <thread>

#include "corekit/corekit.h"
#include "pws.h"
#include "record/check.h"
#include "tests/fixtures/company.h"
#include "textops/textops.h"

namespace {
// main sets it before a test or a station runs. A station gets it as an argument, since execl
// drops the memory that fork copied.
std::string folder;  // of this run
// Logs hold a table as 0 to 2, not as 41 to 43, so counter, 5, can stand in the same byte and mark
// an entry as an addition.
constexpr int first_table = 41, tables = 3, counter = 5, shared = 3, keys = 120;
std::string end_mark() { return folder + "/end"; }  // when this file is there, all stations close
std::string log_of(int station, int thread) {
  return folder + "/log." + std::to_string(station) + "." + std::to_string(thread);
}

struct entry {  // of a station's log: what it is about to do, then that it is done
  std::uint8_t done, table;
  std::uint16_t key;
  std::uint32_t version;  // 0: deleted; of the counter: 1 added
};
using owner = std::pair<int, int>;  // station and task

// Text 3 follows from the others, and its length from the version, so that records move.
std::string filling(const std::string& name, std::uint32_t version) {
  // Version 1 gives 37 % 11 = 4 pieces, the name followed by b, c, d and e in turn; version 2
  // gives 8, version 3 one. Versions 0 and 11 give an empty text.
  std::string text;
  for (std::uint32_t n = 0; n < version * 37 % 11; ++n) text += name + char('a' + (version + n) % 26);
  return text;
}
std::string name_of(owner who, int key) {
  return "S" + std::to_string(who.first) + "T" + std::to_string(who.second) + "N" + std::to_string(key);
}

std::string shared_name(int n) { return "ALL" + std::to_string(n); }

void complain(const std::string& text) {
  // One write for the whole line, so that stations sharing the output don't cut into each other's
  // lines.
  const std::string line = text + "\n";
  if (write(2, line.data(), line.size()) < 0) std::abort();
}
}

int show_alert(std::uint32_t, const char* text) {
  complain(std::string("message: ") + text);
  return 0;
}

namespace {
// Gives 0 when the index has no such name; change_own and the final check take that as version 0.
mlDMA find(int db, mem_block* index, const std::string& name) {
  std::uint8_t key[most_key_bytes + 8] = {};
  put_key_text(key, index, 1, name.c_str());
  return ixexac(db, index, key);
}

// Believes the number in field 2 only if fields 1 and 3 fit it. ~0u means a mixed or foreign
// record and can't be confused with 0, which stands for deleted.
std::uint32_t version_of(const record_buffer* r, const std::string& name) {
  const auto version = static_cast<std::uint32_t>(num_text_to_long(occ_text(r, 2, 1)));
  const bool whole = name == occ_text(r, 1, 1) && filling(name, version) == occ_text(r, 3, 1);
  return whole ? version : ~0u;
}

struct task {
  int db, log;
  owner who;
  unsigned seed;
  // All zero, as nothing of this task exists yet: a station that replaces a killed one has a new
  // number and so new names.
  std::uint32_t versions[tables][keys] = {};
  mem_block* index[tables] = {};

  int any(int below) { return static_cast<int>(rand_r(&seed) % static_cast<unsigned>(below)); }
  void note(bool done, int table, int key, std::uint32_t version) {
    const entry e{done, static_cast<std::uint8_t>(table), static_cast<std::uint16_t>(key), version};
    // The entry goes to the kernel at once, with no buffer in the process, so it outlives a
    // SIGKILL that comes right after.
    if (write(log, &e, sizeof e) != sizeof e) std::abort();
  }
  void fill(record_buffer* r, const std::string& name, std::uint32_t version) {
    occ_put_text(r, 1, 1, name.c_str());
    occ_put_text(r, 2, 1, std::to_string(version).c_str());
    occ_put_text(r, 3, 1, filling(name, version).c_str());
  }

  // Picks one of the task's 360 places: writes the record if it isn't there, else changes it or,
  // about one time in six, deletes it. The intention is logged before the call and the end after
  // it, so a kill in between leaves an entry without its partner.
  void change_own() {
    const int table = any(tables), key = any(keys);
    std::uint32_t& version = versions[table][key];
    const std::string name = name_of(who, key);
    const mlDMA at = find(db, index[table], name);
    // No other task writes this record, so the index must agree with what this one remembers.
    if ((at != 0) != (version != 0)) return complain(name + (at ? " is there again" : " is gone"));
    if (!at) {
      note(false, table, key, 1);
      record_buffer* r = rcalc(db, first_table + table);
      fill(r, name, 1);
      if (!rcwrtd(db, r)) return complain(name + " wasn't written");
      version = 1;
    } else {
      record_ptr r(rcredl(db, at));
      if (!r || version_of(r.get(), name) != version) return complain(name + " has changed by itself");
      // After a deletion the version is 0, so the next turn on this key begins again at 1.
      const std::uint32_t next = any(6) ? version + 1 : 0;
      note(false, table, key, next);
      if (next) fill(r.get(), name, next);
      if (next ? !rcwrtd(db, r) : !rcdel(db, r)) return complain(name + " wasn't written");
      version = next;
    }
    note(true, table, key, version);
  }

  // Reading, adding and writing must be one step towards the other tasks. If two of them read the
  // same count, one addition would be lost, and the test would find less than the logs say was
  // finished.
  void add_to_counter() {
    const int which = any(shared + 1);  // 0: the one-of-a-kind record
    note(false, counter, which, 1);
    record_ptr r(which ? rcredl(db, find(db, index[0], shared_name(which))) : rconel(db, counter));
    if (!r) return complain("no counter");
    const std::uint64_t next = occ_value(r.get(), 1, 1) + 1;
    occ_put_value(r.get(), 1, 1, next);
    // The length goes with the count, 37 for 1, 74 for 2, 22 for 6, so that this record keeps
    // changing its size.
    occ_put_text(r.get(), 3, 1, std::string(next * 37 % 200, 'x').c_str());
    if (!rcwrtd(db, r)) return complain("the counter wasn't written");
    note(true, counter, which, 1);
  }

  // Records of all stations, in the order of the index.
  void look_around() {
    const int table = any(tables);
    std::uint8_t key[most_key_bytes + 8] = {};
    // Stations 1 to 12 are those of a run with the default 4 kills, 8 + 4. The name may not exist.
    // It starts with S, which sorts after the ALL names, whose records version_of would call
    // damaged.
    const std::string from = name_of({any(12) + 1, any(2)}, any(keys));
    put_key_text(key, index[table], 1, from.c_str());
    std::string last;
    mlDMA at = ixbest(db, index[table], key);
    for (int n = 0; at && n < 10; ++n, at = ixstep(db, index[table], key, 1)) {
      // By now key holds the name of the entry found, no longer the one looked for. strnlen stops
      // at 20 should no zero byte come earlier.
      const std::string name(reinterpret_cast<const char*>(key),
                             strnlen(reinterpret_cast<const char*>(key), 20));
      if (name < last) complain(name + " comes after " + last);
      last = name;
      record_ptr r(rcred(db, at));  // it may have been deleted meanwhile
      if (r && version_of(r.get(), name) == ~0u) complain(name + " is damaged");
    }
  }

  void run() {
    for (int n = 0; n < tables; ++n) index[n] = ixopen(db, first_table + n, 1);
    // Asked only between turns, so a call under way is finished and logged before the station
    // closes.
    while (access(end_mark().c_str(), F_OK)) {
      const int what = any(20);
      if (what < 12)
        change_own();
      else if (what < 14)
        add_to_counter();
      else
        look_around();
    }
    for (mem_block* i : index) mem_free(i);
  }
};

// Its two threads share one open database but have a log and a seed each: station 1 has seeds 2
// and 3, station 2 has 4 and 5. The result becomes the exit code, which the test expects to be 0.
int be_station(int number) {
  const int db = kelopen((folder + "/company.dat").c_str());
  if (!db) return 1;
  std::vector<std::thread> threads;
  for (int n = 0; n < 2; ++n)
    threads.emplace_back([=] {
      auto me = std::make_unique<task>(
          task{.db = db,
               .log = open(log_of(number, n).c_str(), O_WRONLY | O_CREAT | O_APPEND, 0600),
               .who = {number, n},
               .seed = static_cast<unsigned>(number * 2 + n)});
      me->run();
    });
  // Both threads use db until they end, so closing has to wait for them.
  for (auto& t : threads) t.join();
  kelclose(db);
  return 0;
}

struct station {
  int number;
  pid_t process;
  // On a busy machine that takes seconds.
  void wait_for_first_call() const {
    struct stat log;
    // stat fails until the log exists; then its size must leave 0. After 6000 rounds of 10 ms, a
    // minute, it gives up and the caller goes on.
    for (int waited = 0; (stat(log_of(number, 0).c_str(), &log) || !log.st_size) && waited < 6000; ++waited)
      thread_sleep(10);
  }
};

station start_station(int number) {
  const pid_t child = fork();
  if (!child) {
    // The program starts itself afresh, and main knows a station by its first word.
    execl("/proc/self/exe", "station", std::to_string(number).c_str(), folder.c_str(), nullptr);
    // Reached only if execl fails. _exit leaves out the exit handlers and the buffered output
    // copied from the test.
    _exit(127);
  }
  return {number, child};
}

// What a log allows to stand in the file: the last version that was finished, or the one it died over.
struct allowed {
  // A done entry sets both. Killed on the way from 4 to 5, a task leaves finished 4 and begun 5,
  // and either may be in the file.
  std::uint32_t finished = 0, begun = 0;
};
}

TEST(stations, lose_and_double_nothing_when_one_is_killed_each_second) {
  if (std::system(("rm -rf " + folder + " && mkdir " + folder).c_str())) FAIL();
  const std::string path = folder + "/company.dat";
  int db = make_company(path.c_str(), 1 << 20);
  ASSERT_GT(db, 0);
  for (int n = 0; n < tables; ++n)
    ASSERT_TRUE(make_table(db, first_table + n, ("T" + std::to_string(n)).c_str(),
                           {"1:49160:20", "2:3:4;1:16392:20", "3:16392:40"}));
  for (int n = 1; n <= shared; ++n) {
    record_buffer* r = rcalc(db, first_table);
    occ_put_text(r, 1, 1, shared_name(n).c_str());
    ASSERT_TRUE(rcwrtd(db, r));
  }
  kelclose(db);

  const char* given = std::getenv("TEST_SECONDS");
  const int seconds = given ? std::atoi(given) : 4;
  constexpr int at_once = 8;
  int stations = 0;
  std::vector<station> running;
  while (stations < at_once) running.push_back(start_station(++stations));
  // Round n replaces the station in slot n % 8, so eight stay at work and TEST_SECONDS is also the
  // number of kills.
  for (int n = 0; n < seconds; ++n) {
    station& victim = running[static_cast<std::size_t>(n) % at_once];
    victim.wait_for_first_call();
    thread_sleep(1000);
    kill(victim.process, SIGKILL);
    waitpid(victim.process, nullptr, 0);
    victim = start_station(++stations);
  }
  thread_sleep(1000);
  std::fclose(std::fopen(end_mark().c_str(), "w"));
  for (const auto [_, p] : running) {
    // status stays -1 as long as waitpid gives 0, so a station that hasn't ended after 3000
    // rounds, 30 seconds, fails the check below.
    int status = -1, waited = 0;
    while (waitpid(p, &status, WNOHANG) == 0 && ++waited < 3000) thread_sleep(10);
    EXPECT_EQ(status, 0) << "a station is stuck or has failed";
    if (waited >= 3000) kill(p, SIGKILL);
  }

  db = kelopen(path.c_str());
  ASSERT_GT(db, 0);
  EXPECT_EQ(check_database(db, [](const char* fault) { ADD_FAILURE() << fault; }), 0);
  std::uint64_t counted[shared + 1] = {}, perhaps[shared + 1] = {}, calls = 0;
  mem_block* index[tables];
  for (int n = 0; n < tables; ++n) index[n] = ixopen(db, first_table + n, 1);
  // The killed stations count too; their logs are the ones that may end with an unfinished entry.
  for (int station = 1; station <= stations; ++station) {
    for (int thread = 0; thread < 2; ++thread) {
      std::map<std::pair<int, int>, allowed> all;
      std::FILE* f = std::fopen(log_of(station, thread).c_str(), "r");
      // A log that can't be opened gives no entries, and an incomplete last entry is left out, as
      // fread then returns 0.
      for (entry e; f && std::fread(&e, sizeof e, 1, f) == 1; ++calls) {
        allowed& a = all[{e.table, e.key}];
        if (e.table == counter) {
          (e.done ? counted : perhaps)[e.key] += 1;
          continue;
        }
        a.begun = e.version;
        if (e.done) a.finished = e.version;
      }
      if (f) std::fclose(f);
      for (auto& [place, a] : all) {
        if (place.first == counter) continue;
        const std::string name = name_of({station, thread}, place.second);
        const mlDMA at = find(db, index[place.first], name);
        // No address or no record gives version 0, the same as deleted. A damaged record gives
        // ~0u, which fits neither version.
        record_ptr r(at ? rcred(db, at) : nullptr);
        const std::uint32_t version = r ? version_of(r.get(), name) : 0;
        EXPECT_TRUE(version == a.finished || version == a.begun)
            << name << " has version " << version << ", finished " << a.finished << ", begun " << a.begun;
      }
    }
  }
  for (int n = 0; n <= shared; ++n) {
    record_ptr r(n ? rcred(db, find(db, index[0], shared_name(n))) : rcone(db, counter));
    ASSERT_TRUE(r);
    // With 10 additions begun and 9 finished, the count must be 9 or 10: less means that one was
    // lost, more that one was doubled.
    EXPECT_GE(occ_value(r.get(), 1, 1), counted[n]);
    EXPECT_LE(occ_value(r.get(), 1, 1), perhaps[n]);
  }
  EXPECT_GT(calls, 0u);
  // A finished call has left two entries, hence the half.
  RecordProperty("calls", static_cast<int>(calls / 2));
  for (mem_block* i : index) mem_free(i);
  kelclose(db);
  // After a failure the company file and the logs stay for a look.
  if (!HasFailure()) std::system(("rm -rf " + folder).c_str());
}

int main(int count, char** words) {
  // Has to come before InitGoogleTest, as a station's words are no test options.
  if (!std::strcmp(words[0], "station")) {
    folder = words[2];
    return be_station(std::atoi(words[1]));
  }
  folder = "/tmp/torture_test." + std::to_string(getpid());
  testing::InitGoogleTest(&count, words);
  return RUN_ALL_TESTS();
}

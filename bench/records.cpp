// Records against SQLite: 200,000 names with three indexes; a look-up by key with its record, an insert, and
// a step through an index with its record, each a call of its own. One station, then four at once.
//
// A filed insert is one that outlasts a power cut before the call comes back: one station at least as fast as
// SQLite, four twice as fast.
//
// Last, how long a clerk waits while two others import: at most for one insert, and mostly for a filed one.
//
// SQLite keeps a write-ahead log, synchronous=normal, for filed inserts full, and every call is a
// transaction.
#include <sys/wait.h>
#include <unistd.h>

#include <ctime>

#include "corekit/corekit.h"
#include "pws.h"
#include "tests/fixtures/company.h"
#if __has_include(<sqlite3.h>)
#include <sqlite3.h>
// Without the header this stays undefined: open_peer then gives ours whatever is asked for, and
// only the two waits at the end are held to a goal.
#define WITH_SQLITE 1
#endif

namespace {
constexpr int names = 2, loaded = 200'000;
constexpr double seconds = 1.5, longest_goal = 50, filed_goal = 16;
std::string folder;

double now() {
  timespec t;
  clock_gettime(CLOCK_MONOTONIC, &t);
  return static_cast<double>(t.tv_sec) + static_cast<double>(t.tv_nsec) * 1e-9;
}

// Person n of series s, the same for both.
struct person {
  char code[24], name[40], city[24], street[40], phone[20], mail[48];
  person(int series, std::uint32_t n) {
    static constexpr const char* first[] = {"Anna",  "Bertram",  "Clara", "Dietrich", "Elise", "Friedrich",
                                            "Greta", "Heinrich", "Ida",   "Johann",   "Klara", "Ludwig"};
    static constexpr const char* last[] = {"Meadows",  "Fielding", "Hayward", "Orchard",  "Barley",
                                           "Thresher", "Miller",   "Granger", "Shepherd", "Farrow"};
    // The factor is odd, so different n give different products even where they wrap at 32 bits;
    // that keeps the codes of a series apart and out of order. n = 0 gives 2654435761: in series 0
    // the code A9E3779B1, the name Fielding Dietrich 2135, the city TOWN58.
    const std::uint32_t mix = (n + 1) * 2654435761u;
    std::snprintf(code, sizeof code, "%c%08X", 'A' + series, mix);
    std::snprintf(name, sizeof name, "%s %s %u", last[mix % 10], first[mix / 16 % 12], mix % 9973);
    std::snprintf(city, sizeof city, "TOWN%u", mix / 64 % 500);
    std::snprintf(street, sizeof street, "%u Mill Lane", mix % 997);
    std::snprintf(phone, sizeof phone, "555-%07u", mix % 10'000'000);
    std::snprintf(mail, sizeof mail, "%s@example.com", code);
  }
};

// Both sides do their work behind this, so measure times the same calls for either. A peer has its
// own connection and keeps its place in the index from one step to the next.
struct peer {
  virtual ~peer() = default;
  virtual void load(int count) = 0;
  virtual bool find(const char* code) = 0;
  virtual bool insert(const person&) = 0;
  virtual bool file(const person&) = 0;  // after begin_filing
  // Stays empty for ours, whose file wraps each insert in all_or_nothing; for SQLite filing is a
  // setting of the connection, made once before the calls.
  virtual void begin_filing() {}
  virtual bool step() = 0;
};

struct ours : peer {
  int db = 0;
  mem_block *by_code = nullptr, *by_name = nullptr;
  std::uint8_t place[most_key_bytes + 8] = {};

  explicit ours(bool make) {
    const std::string path = folder + "/company.dat";
    if (make) {
      db = make_company(path.c_str());
      make_table(db, names, "NAME", {"1:49160:20", "2:16392:30", "3:16392:10;1:16392:20"});
    } else {
      db = kelopen(path.c_str());
    }
    by_code = ixopen(db, names, 1);
    by_name = ixopen(db, names, 2);
  }
  ~ours() override {
    mem_free(by_code);
    mem_free(by_name);
    kelclose(db);
  }
  void load(int count) override {
    for (int n = 0; n < count; ++n) insert(person(0, static_cast<std::uint32_t>(n)));
  }
  bool find(const char* code) override {
    std::uint8_t key[most_key_bytes + 8] = {};
    put_key_text(key, by_code, 1, code);
    record_ptr r(rcred(db, ixexac(db, by_code, key)));
    // Name and mail have to be there, so a call counts only when the record has been read and not
    // just its key. SQLite's row asks for the same two: its columns count from 0 and begin with
    // id.
    return r && *occ_text(r.get(), 2, 1) && *occ_text(r.get(), 6, 1);
  }
  bool insert(const person& p) override {
    record_buffer* r = rcalc(db, names);
    int field = 0;
    for (const char* text : {p.code, p.name, p.city, p.street, p.phone, p.mail})
      occ_put_text(r, ++field, 1, text);
    return rcwrtd(db, r);
  }
  bool file(const person& p) override {
    return all_or_nothing(db, [&] { return insert(p); });
  }
  bool step() override {
    const mlDMA at = ixstep(db, by_name, place, 1);
    if (!at) std::memset(place, 0, sizeof place);  // from the front again
    record_ptr r(rcred(db, at));
    return r && *occ_text(r.get(), 2, 1) && *occ_text(r.get(), 6, 1);
  }
};

#ifdef WITH_SQLITE
struct sqlite : peer {
  sqlite3* db = nullptr;
  sqlite3_stmt *select = nullptr, *add = nullptr, *walk = nullptr;

  void run(const char* sql) { sqlite3_exec(db, sql, nullptr, nullptr, nullptr); }
  explicit sqlite(bool make) {
    sqlite3_open((folder + "/peer.db").c_str(), &db);
    // SQLite lets one connection write at a time. With four stations inserting, the others wait up
    // to ten seconds; without this they would get SQLITE_BUSY at once and their calls would count
    // as failed.
    sqlite3_busy_timeout(db, 10'000);
    run("pragma journal_mode=wal; pragma synchronous=normal");
    if (make)
      run("create table name(id integer primary key, code text, name text, city text, street text, phone "
          "text, "
          "mail text); create index a on name(code); create index b on name(name); create index c on "
          "name(city, code)");
    sqlite3_prepare_v2(db, "select * from name where code = ?", -1, &select, nullptr);
    sqlite3_prepare_v2(db, "insert into name(code, name, city, street, phone, mail) values(?, ?, ?, ?, ?, ?)",
                       -1, &add, nullptr);
    // Names can repeat, so id decides between equal ones; by name alone, a step would skip the
    // rest of such a group. Index b holds the row id behind the name, so one search finds the next
    // row.
    sqlite3_prepare_v2(db, "select * from name where (name, id) > (?, ?) order by name, id limit 1", -1,
                       &walk, nullptr);
  }
  ~sqlite() override {
    for (auto* s : {select, add, walk}) sqlite3_finalize(s);
    sqlite3_close(db);
  }
  void load(int count) override {
    run("begin");
    for (int n = 0; n < count; ++n) insert(person(0, static_cast<std::uint32_t>(n)));
    run("commit");
  }
  bool row(sqlite3_stmt* s) { return sqlite3_column_text(s, 2) && sqlite3_column_text(s, 6); }
  bool find(const char* code) override {
    // SQLITE_STATIC makes no copy, so the text has to last until the step is over. The person in
    // measure lives until find returns, and the next call binds anew before it steps.
    sqlite3_bind_text(select, 1, code, -1, SQLITE_STATIC);
    const bool found = sqlite3_step(select) == SQLITE_ROW && row(select);
    // Ends the read that the step began and allows the next bind.
    sqlite3_reset(select);
    return found;
  }
  bool insert(const person& p) override {
    int field = 0;
    for (const char* text : {p.code, p.name, p.city, p.street, p.phone, p.mail})
      sqlite3_bind_text(add, ++field, text, -1, SQLITE_STATIC);
    const bool done = sqlite3_step(add) == SQLITE_DONE;
    sqlite3_reset(add);
    return done;
  }
  void begin_filing() override { run("pragma synchronous=full"); }
  bool file(const person& p) override { return insert(p); }
  std::string last;
  sqlite3_int64 last_id = 0;
  bool step() override {
    // Copied, unlike in find, because last changes below while the statement still has it bound.
    sqlite3_bind_text(walk, 1, last.c_str(), -1, SQLITE_TRANSIENT);
    sqlite3_bind_int64(walk, 2, last_id);
    const bool found = sqlite3_step(walk) == SQLITE_ROW && row(walk);
    if (found) {
      last = reinterpret_cast<const char*>(sqlite3_column_text(walk, 2));
      last_id = sqlite3_column_int64(walk, 0);
    }
    sqlite3_reset(walk);
    // Past the last name the next step starts from the front; this one counts as a failed call.
    if (!found) {
      last.clear();
      last_id = 0;
    }
    return found;
  }
};
#endif

std::unique_ptr<peer> open_peer(bool own, bool make) {
#ifdef WITH_SQLITE
  if (!own) return std::make_unique<sqlite>(make);
#endif
  static_cast<void>(own);
  return std::make_unique<ours>(make);
}

// One station: does one kind of call for a while and tells how many a second.
double measure(bool own, char what, int station, double start) {
  auto peer = open_peer(own, false);
  std::uint32_t seed = static_cast<std::uint32_t>(station) * 7919, added = 0;
  auto call = [&] {
    // The stations start from different seeds and so go through the records in different orders.
    // The division below drops the low bits, which in a generator of this kind repeat after few
    // steps.
    seed = seed * 1664525 + 1013904223;
    const std::uint32_t n = seed / 16 % loaded;
    if (what == 'l') return peer->find(person(0, n).code);
    if (what == 's') return peer->step();
    if (what == 'f') return peer->file(person(station, added++));
    return peer->insert(person(station, added++));
  };
  std::uint32_t done = 0, failed = 0;
  // Warm: every record has been looked up once.
  if (what == 'f') peer->begin_filing();
  for (std::uint32_t n = 0; n < loaded && (what == 'l' || what == 's'); ++n) peer->find(person(0, n).code);
  // All stations count the same span of time. Were it to begin when a call comes back, whoever had to wait
  // for the others would count what he does after they have ended.
  const double from = std::max(start, now()), end = from + seconds;
  while (now() < from) call();
  // A call counts only if it comes back before end; the one still running then is left out.
  for (bool did = call(); now() < end; did = call()) ++(did ? done : failed);
  // One call in a thousand and one more may fail without a word: with 5,000 done, six are passed
  // over and a seventh is reported. It goes to stderr because stdout carries the answer to the
  // parent.
  if (failed > done / 1000 + 1) std::fprintf(stderr, "%u of %u calls failed\n", failed, done + failed);
  return done / seconds;
}

// A clerk enters something now and then. In ms: the longest of his inserts, or the median of his filed ones.
double clerks_wait(bool filed, int station, double start) {
  auto peer = open_peer(true, false);
  std::uint32_t added = 0;
  std::vector<double> waits;
  while (now() < start) thread_sleep(1);
  while (now() < start + seconds) {
    thread_sleep(7);
    const double from = now();
    if (const person p(station, added++); filed)
      peer->file(p);
    else
      peer->insert(p);
    waits.push_back((now() - from) * 1000);
  }
  std::ranges::sort(waits);
  // Sorted, so the last is the longest; of 201 waits the median is the one at index 100.
  return filed ? waits[waits.size() / 2] : waits.back();
}

std::FILE* start_station(bool own, char what, double start) {
  static int series = 1;
  char command[300];
  // A station is this program run again as its own process, with the six words by which main knows
  // it. The path has this process's number, as /proc/self/exe would mean the shell that popen
  // starts. Series 1 gives 2, the letter C, and 25 gives 1, B; A stays with the loaded names.
  std::snprintf(command, sizeof command, "/proc/%d/exe %s %d %c %d %.6f", getpid(), folder.c_str(), own, what,
                series++ % 25 + 1, start);
  return popen(command, "r");
}

double answer_of(std::FILE* station) {
  double answer = 0;
  if (std::fscanf(station, "%lf", &answer) != 1) answer = 0;
  pclose(station);
  return answer;
}

// The calls a second of some stations at once.
double stations(bool own, char what, int count) {
  // Four seconds for the stations to open and warm up. The monotonic clock reads the same in the
  // machine's processes, so they can all begin at this moment.
  const double start = now() + 4.0;
  std::vector<std::FILE*> all;
  // All are started before the first answer is waited for; otherwise they would run one after
  // another.
  for (int n = 0; n < count; ++n) all.push_back(start_station(own, what, start));
  double sum = 0;
  for (std::FILE* f : all) sum += answer_of(f);
  return sum;
}
}

int main(int count, char** words) {
  if (count == 6) {
    folder = words[1];
    const int station = std::atoi(words[4]);
    const double start = std::atof(words[5]);
    const char what = *words[3];
    std::printf("%f\n", what == 'w' || what == 'm' ? clerks_wait(what == 'm', station, start)
                                                   : measure(*words[2] == '1', what, station, start));
    return 0;
  }
  folder = count > 1 ? words[1] : "/tmp/bench_records." + std::to_string(getpid());
  disk_make_folder(folder.c_str());
  for (bool own : {true, false}) {
#ifndef WITH_SQLITE
    if (!own) break;
#endif
    const double start = now();
    // The peer is gone at the end of this statement, so the time includes closing it, and the
    // stations come to files that nobody here holds open.
    open_peer(own, true)->load(loaded);
    std::printf("%-34s %8.1f s\n", own ? "load 200,000 names" : "  SQLite, in one transaction",
                now() - start);
  }
  // The smallest ratio of a result to its goal; under 1, a goal is missed. Three times as fast
  // with a goal of 2 gives 1.5, a wait of 20 ms against 16 gives 0.8.
  double worst = 1e9;
  const struct {
    char what;
    const char* name;
    double goal[2];  // of one station, of four
  } kinds[] = {{'l', "look-up with record", {2, 2}},
               {'s', "step with record", {2, 2}},
               {'i', "insert", {2, 2}},
               {'f', "filed insert", {1, 2}}};
  for (int at_once : {1, 4}) {
    for (auto& kind : kinds) {
      const double mine = stations(true, kind.what, at_once);
#ifdef WITH_SQLITE
      const double other = stations(false, kind.what, at_once), goal = kind.goal[at_once > 1];
      worst = std::min(worst, mine / other / goal);
      // The time is a second divided by the calls of all stations together: four with 100,000 each
      // give 2.50 us, though each call takes its station 10.
      std::printf("%-22s %d at once %8.2f us   SQLite %8.2f us   %5.1f times as fast, goal %.0f\n", kind.name,
                  at_once, 1e6 / mine, 1e6 / other, mine / other, goal);
#else
      std::printf("%-22s %d at once %8.2f us   (SQLite isn't installed)\n", kind.name, at_once, 1e6 / mine);
#endif
    }
  }
  const struct {
    char what;
    const char* name;
    double goal;
  } waits[] = {{'w', "longest insert", longest_goal}, {'m', "filed insert", filed_goal}};
  for (auto& w : waits) {
    const double start = now() + 4.0;
    std::FILE* busy[] = {start_station(true, 'i', start), start_station(true, 'i', start)};
    const double wait = answer_of(start_station(true, w.what, start));
    // Their rates aren't used, but reading them waits until both have ended, so they can't disturb
    // the next round.
    for (std::FILE* f : busy) answer_of(f);
    worst = std::min(worst, w.goal / wait);
    std::printf("%s beside two stations that insert without pause %.1f ms, goal %.0f\n", w.name, wait,
                w.goal);
  }
  std::printf("worst %.2f\n", worst);
  for (const char* name : {"/company.dat", "/peer.db", "/peer.db-wal", "/peer.db-shm"})
    if (!std::getenv("KEEP")) disk_remove((folder + name).c_str());
  // Removes only an empty folder, so with KEEP set it stays with its files.
  rmdir(folder.c_str());
}

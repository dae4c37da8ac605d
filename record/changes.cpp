// Looks and changes: who may touch the pages of a database when, and which messages wait until then.
#include <cerrno>
#include <cstdarg>
#include <ctime>
#include <exception>
#include <optional>
#include <random>
#include <utility>

#include "alerts/alerts.h"
#include "check.h"
#include "databases.h"
#include "keeping.h"
#include "looks.h"
#include "pages.h"
#include "platform/drives.h"

// Messages --------------------------------------------------------------------------------------------------

namespace {
// An alert kept back for this thread, with the flags and text that show_alert will be given.
struct message {
  std::uint32_t flags;
  std::string text;
  bool quiet;  // the task was, when it came up
};
thread_local std::vector<message> waiting;
// Counts the stores this thread has locked. A look or change nested in another of the same store
// doesn't raise it again. While it's above 0, report() queues instead of showing, so no alert
// holds up the others who need the lock.
thread_local int databases_held = 0;

// The queue is swapped out first: whatever show_alert sets off may queue messages itself, and must
// not alter the list that is being walked.
void show_waiting() {
  if (databases_held || waiting.empty()) return;
  std::vector<message> now;
  now.swap(waiting);
  for (message& m : now) {
    std::optional<flag_scope> quiet;
    // The task may have dropped its quiet flag since the message came up, so the flag is raised
    // again for this one alert.
    if (m.quiet) quiet.emplace(current_pws(), flag::quiet);
    show_alert(m.flags, m.text.c_str());
  }
}
}

void report(std::uint32_t flags, const char* format, ...) {
  // vsnprintf cuts longer texts to 999 characters and the closing zero.
  char text[1000];
  std::va_list values;
  va_start(values, format);
  std::vsnprintf(text, sizeof text, format, values);
  va_end(values);
  const PWS* task = own_trace.task;
  if (databases_held)
    waiting.push_back({flags, text, task && task->has(flag::quiet)});
  else
    show_alert(flags, text);
}

// The open databases ----------------------------------------------------------------------------------------

// Never destroyed: a database may stay open until the process ends.
static store* const stores = new store[database_slots]{};

// Slot 0 is never handed out, so valid numbers run from 1 to database_slots - 1. The lock isn't
// held here: the store may close right after, which is why begin_peek and begin_change test open
// again once they have the lock.
store* store_of(int db) {
  if (db < 1 || db >= database_slots || !stores[db].open) return nullptr;
  return &stores[db];
}

// Fills a slot that may hold the remains of an earlier database, so each state is set back. The
// flag open comes last, because store_of looks at it without the lock.
void open_store(int db, disk_file file, bool shared, bool writable) {
  store& s = stores[db];
  lock_scope hold(s.lock);
  s.db = db;
  s.file = file;
  s.shared = shared;
  s.writable = writable;
  s.failed = s.damaged = false;
  s.journal = 0;
  s.next = 0;
  s.sole = 0;
  s.looked = 0;
  s.written = s.kept = 0;
  s.failures = s.made_good = s.failed_looks = 0;
  s.unsure = false;
  s.new_handle = true;
  s.torn = s.lost = s.doubtful = s.at_work = false;
  s.closing = 0;
  s.older = std::make_shared<generation>();
  s.current = std::make_shared<generation>();
  open_view(s.bytes, file, last_position + most_record);
  s.open = true;
}

bool close_store(int db) {
  store& s = stores[db];
  // Filing is ended before the lock is taken here. Its result goes to the caller, unless the store
  // turns out to be closed already: that counts as success.
  const bool kept = end_filing(s);
  lock_scope hold(s.lock);
  if (!s.open) return true;
  // Settlers must have finished before the pages and the view are taken away.
  wait_for_settlers(s);
  forget_pages(s);
  s.older = s.current = nullptr;
  s.pages = {};
  s.entry = {};
  s.read_ahead = {};
  close_view(s.bytes);
  s.open = false;
  return kept;
}

bool is_far(int db) { return is_far(stores[db]); }
void never_write(int db) { stores[db].damaged = true; }
bool has_lost_changes(int db) { return stores[db].lost; }
std::uint32_t failed_looks(int db) { return stores[db].failed_looks; }
bool is_read_only(int db) { return !stores[db].writable || stores[db].damaged; }

// The page in which the file ended has its remaining bytes now: zeros, as it has them in memory.
void store_grew(int db) {
  for (page* p : stores[db].kept_pages) p->valid = page_size;
}

void fail_reading(store& s, DMA at, int why) {
  // Only the first error is reported until catch_up has opened the file anew and cleared the flag.
  // The flag is also what makes the next look do so.
  if (!std::exchange(s.failed, true))
    report(alert::failure,
           "Read error\r%s\rFile=%d, Bytes read=0, File handle=%d\rFile pointer=%llu, File size=%lld, Read "
           "error=%d%s",
           database_path(s.db), s.db, s.file, static_cast<unsigned long long>(at),
           static_cast<long long>(disk_size(s.file)), why, network_text());
}

// Small reads try the mapped view first and fall back to the drive. Only a negative result is a
// failure; a count below the bytes asked for is handed on as it is, so the caller has to compare.
std::int64_t store_read(store& s, DMA at, void* to, std::size_t bytes) {
  // Much at once is read only once: to have it copied costs less than to have it mapped.
  if (bytes < page_size && view_read(s.bytes, at, to, bytes)) return static_cast<std::int64_t>(bytes);
  const std::int64_t got = disk_read(s.file, at, to, bytes);
  if (got < 0) fail_reading(s, at, errno);
  return got;
}

bool store_write(store& s, DMA at, const void* from, std::size_t bytes) {
  const std::int64_t done = disk_write(s.file, at, from, bytes);
  if (done == static_cast<std::int64_t>(bytes)) return true;
  // Kept at once, since the calls that follow may change errno.
  const int why = errno;
  // A full drive is no broken one: failed stays unset, so the file isn't opened anew for it.
  if (why == ENOSPC || why == EDQUOT) {  // a copied file may have holes, for which no room was kept
    ask_for_room();
    return false;
  }
  report(alert::failure, "%s\r%s\rFile=%d, File pointer=%llu Error=%d%s",
         done < 0 ? "Error writing record" : "Wrote incorrect number of bytes", database_path(s.db), s.db,
         static_cast<unsigned long long>(at), why, network_text());
  if (done < 0) s.failed = true;
  return false;
}

// Looks -----------------------------------------------------------------------------------------------------

namespace {
// Puts looks and calls of look_anew in one order across the threads. If look_anew draws 7 and a
// look then draws 8, that look is new enough; after another look_anew with 9 it no longer is.
std::atomic<std::uint64_t> moments{0};
thread_local std::uint64_t wanted_since = 0;  // the moment of look_anew, 0: it was never called

// Tells whether a look may do without reading the journal. That holds just for far stores, for
// threads that have called look_anew, and for less than 1000 ms after the last reading. A failed
// reading leaves looked at 0, which is never above wanted_since.
bool is_new_enough(const store& s) {
  constexpr std::uint32_t longest = 1000;
  return is_far(s) && wanted_since && s.looked > wanted_since && clock_ms() - s.looked_at < longest &&
         !s.failed && !s.doubtful && (s.next || !s.journal);
}
}

void look_anew() { wanted_since = ++moments; }

void look_after_lock() {
  // A thread that never asked for this must stay at 0, or its looks would begin to skip the
  // journal.
  if (wanted_since) look_anew();
}

// Between two calls of a body of all_or_nothing nobody points into pages: they needn't all stay in memory.
static joint_change* back_in_body(store& s) {
  // A depth of 1 after a nested end means that just the change around the body is still open.
  // Deeper down, an outer look or change may still point into the pages, so nothing is let go.
  joint_change* joint = s.depth == 1 ? change_of(s.db) : nullptr;
  if (joint) view{.of = &s}.let_go();
  return joint;
}

// The fields are set back before the lock goes, as the next holder relies on them. Waiting
// messages aren't shown here: callers first give back the file lock too.
static void release_store(store& s) {
  if (s.loaded) forget_unused_pages(s);
  s.joined.clear();
  s.depth = 0;
  --databases_held;
  release_lock(s.lock);
}

// The first look after a failure tries with the file opened anew.
static news catch_up(store& s) {
  // If this fails, it's treated like a read error, and the file is opened anew below.
  if (s.shared && !unlock_refused(s.file)) s.failed = true;
  if (s.failed) {
    wait_for_settlers(s);
    // The view belongs to the old handle, so it goes first and is made again for the new one. If
    // the file can't be opened, failed stays set and the next look tries again. The known place in
    // the journal doesn't outlive the old handle either.
    close_view(s.bytes);
    if (!reopen_database(s.db, s.file)) return news::failed;
    open_view(s.bytes, s.file, last_position + most_record);
    s.failed = false;
    s.new_handle = true;
    s.sole = 0;
    s.next = 0;
  }
  // The plain test spares the exchange in the usual case. The exchange clears the flag as it reads
  // it, so a doubt raised afterwards is kept for the next look.
  if (s.doubtful && s.doubtful.exchange(false)) {
    s.sole = 0;
    s.next = 0;
  }
  if (!is_far(s)) return read_journal(s);
  // Number and time are drawn before the reading. A look_anew called while it runs gets a higher
  // number, so this reading won't pass as new enough for it.
  const std::uint64_t now = ++moments;
  const std::uint32_t time = clock_ms();
  const news result = read_journal(s);
  s.looked = result == news::failed ? 0 : now;
  s.looked_at = time;
  return result;
}

// Raising databases_held makes report() queue, and cutting the queue back to its former length
// drops what came up. An error isn't lost by that: it stays in failed, and the next real look
// deals with it.
void read_on_quietly(store& s) {
  if (!s.open || s.failed || !s.journal) return;
  const std::size_t reports = waiting.size();
  ++databases_held;
  read_journal(s);
  --databases_held;
  waiting.resize(reports);
}

// False has two meanings. With v.of empty nothing is held; with v.of set the store is locked but
// couldn't be read, and end_peek must still be called to release it and to decide about another
// try.
bool begin_peek(int db, view& v) {
  v.db = db;
  v.of = nullptr;
  store* s = store_of(db);
  if (!s) return false;
  // A nested look reads no news: it sees the same state as the one around it.
  if (holds_lock(s->lock)) {
    ++s->depth;
    v.of = s;
    return true;
  }
  // A busy database could change during every try: the last ones keep the others out.
  v.alone = v.tries > 20 && s->shared && take_turn_to_look(*s);
  take_lock(s->lock);
  // The store may have been closed while this thread waited for the lock.
  if (!s->open) {
    release_lock(s->lock);
    if (v.alone) unlock_after_change(db);
    return false;
  }
  ++databases_held;
  s->depth = 1;
  ++s->turn;
  s->loaded = false;
  s->reports = waiting.size();
  v.of = s;
  s->unreadable = false;
  s->unreadable = !is_new_enough(*s) && catch_up(*s) == news::failed;
  return !s->unreadable;
}

// Nobody waits for the drive who keeps others from their work.
static bool comes_back(view& v) {
  return !databases_held && !running_change && wait_for_drive(v.db, v.failures);
}

// Returns false if the look has to be done again, because the drive failed or because news came
// into the journal after pages had been loaded. What the look found must then be thrown away. A
// nested look always ends with true, since only the outermost can be repeated.
bool end_peek(view& v) {
  store* s = v.of;
  if (!s) return true;
  if (--s->depth) {
    back_in_body(*s);
    return true;
  }
  // A network that falters is given two more tries, with the file opened anew, before anybody is told. Then
  // the user waits for it.
  const bool outdated = s->loaded && !s->unreadable && read_journal(*s) == news::some && !v.alone;
  const bool failed = s->failed && s->shared;
  // Read before the lock is released, for the next holder overwrites it.
  const std::size_t reports = s->reports;
  // The first and second failure lead to another try at once (failures is 0, then 1). At the third
  // it's 2, and comes_back decides. Failures of a store that isn't shared aren't tried again.
  bool again = s->failed ? failed && v.failures++ < 2 : outdated;
  confirm_indexes(v.db, !s->failed && !outdated);
  release_store(*s);
  if (v.alone) unlock_after_change(v.db);
  v.alone = false;
  if (failed && !again) again = comes_back(v);
  if (failed && !again) ++s->failed_looks;
  // Messages of a try that is repeated are dropped. Without the minimum, resize would add empty
  // ones if the queue has become shorter meanwhile.
  if (again) waiting.resize(std::min(waiting.size(), reports));
  if (!again) show_waiting();
  ++v.tries;
  return !again;
}

// Changes ---------------------------------------------------------------------------------------------------

static bool refuse_change(store& s) {
  PWS* task = current_pws();
  // The test stops at the first permission that applies, so library_write isn't taken where the
  // slot is writable anyway.
  const bool allowed = get_global_record()->slots[s.db].writable || task->take(flag::library_write) ||
                       task->has(flag::library_write_on);
  if (s.damaged)
    report(alert::failure, "Database size error, file=%d: %s", s.db, database_path(s.db));
  else if (!allowed)
    report(alert::failure, "Attempt to write to .LIB file!\nFile=%d, %s", s.db, database_path(s.db));
  else if (!s.writable)
    report(alert::failure, "Error writing record\r%s can only be read", database_path(s.db));
  return s.damaged || !allowed || !s.writable;
}

// On success the store stays locked until end_change. On failure everything taken here has been
// given back, and there is nothing to end.
bool begin_change(int db, view& v) {
  v.db = db;
  v.of = nullptr;
  store* s = store_of(db);
  if (!s) {
    report(alert::failure, "Database file (%d) not open", db);
    return false;
  }
  if (holds_lock(s->lock)) {
    // A change can't begin inside a mere look, as the look holds no turn among the writers.
    if (!s->changing) return false;
    ++s->depth;
    v.of = s;
    // The view keeps what end_change needs to undo just this nested change. Savepoint numbers
    // aren't used twice: the outermost change runs at 0, the first nested one at 1, and the next
    // beside it at 2.
    v.savepoint = s->savepoint;
    v.saved = s->saved.size();
    v.spoiled = s->spoiled;
    s->savepoint = ++s->last_savepoint;
    return true;
  }
  // The turn on the shared file comes before the lock within the process, and they are given back
  // in the reverse order.
  if (s->shared && !take_turn(*s)) return false;
  const std::size_t reports = waiting.size();
  take_lock(s->lock);
  ++databases_held;
  s->depth = 1;
  ++s->turn;
  s->unreadable = false;
  const bool read = s->open && !refuse_change(*s) && catch_up(*s) != news::failed;
  const bool still_locked = !s->shared || holds_lock_for_change(db);  // not when the file was opened anew
  // What earlier changes left unfinished is made good before a new one starts. The order matters,
  // for each step runs only if those before it succeeded: a journal must exist, then its torn end
  // is cut off, then it's settled, then missing entries are written again.
  const bool ready = read && still_locked && (!s->shared || s->journal || make_journal(*s)) &&
                     (!s->torn || cut_off_end(*s)) && (!s->unsettled || settle_journal(*s)) &&
                     (!may_lack_entries(*s) || write_again(*s));
  const bool full = ready && s->shared && must_wait_for_other_half(*s);
  if (!ready || full) {
    const bool failed = s->shared && (s->failed || is_unkept(*s));
    release_store(*s);
    if (s->shared) unlock_after_change(db);
    const bool is_back = failed && (v.failures++ < 2 || comes_back(v));
    if (is_back) waiting.resize(std::min(waiting.size(), reports));
    show_waiting();
    // Another try follows if the drive is back, if the settling waited for has come about, or at
    // once if opening the file anew cost the lock. Other refusals are final. The same view is used
    // again, so its count of failures goes on.
    const bool try_again = is_back || (full ? wait_for_settling(db) : read && !still_locked);
    return try_again && begin_change(db, v);
  }
  s->changing = true;
  s->spoiled = false;
  s->savepoint = s->last_savepoint = 0;
  v.of = s;
  note_high_water(v);
  return true;
}

// Goes from the newest copy to the oldest, so a page saved several times ends up as it was at the
// savepoint. The page's present frame is freed and the saved one becomes its own again; it may be
// null if the page was unchanged then.
static void undo_to(store& s, std::size_t saved) {
  while (s.saved.size() > saved) {
    const saved_page& p = s.saved.back();
    free_frame(p.of->changed);
    p.of->changed = p.changed;
    p.of->saved = p.saved;
    p.of->first = p.first;
    p.of->last = p.last;
    p.of->marked = false;
    s.saved.pop_back();
  }
}

// The opposite of undo_to: the pages keep their present contents, and the saved copies are freed.
static void forget_saved(store& s) {
  for (saved_page& p : s.saved) free_frame(p.changed);
  s.saved.clear();
}

// A drive may go away over a change and never say whether it has it. So each thread that files on a server
// keeps a place in the header for a mark of its last change there. It takes the one that was used longest
// ago.
static bool sign_change(view& v, joint_change& joint) {
  static std::atomic<std::uint32_t> last{std::random_device{}()};
  static thread_local signature own{};
  const auto is_changed = [](const page* p) { return p->changed != nullptr; };
  // Without a changed page nothing will be sent that could go unanswered.
  if (!is_far(*v.of) || std::ranges::none_of(v.of->touched, is_changed)) return true;
  const file_header* const header = v.header();
  if (!header) return false;
  const auto& all = header->signatures;
  // The thread keeps its place as long as its last mark still stands there. If another has taken
  // it, the smallest mark gives way. Seconds fill the upper 32 bits, so a mark from second 100 is
  // below any from second 101, whatever the counter beneath says.
  if (!own.now || all[own.place] != own.now) own.place = std::ranges::min_element(all) - all;
  own.before = all[own.place];
  own.now = static_cast<std::uint64_t>(std::time(nullptr)) << 32 | ++last;
  joint.signed_by = own;
  // The mark is put into the header as part of the change itself, so finding it later shows that
  // the change arrived.
  return v.put(offsetof(file_header, signatures) + sizeof own.now * own.place, own.now);
}

static answer find_signature(int db, const joint_change& joint) {
  const signature& s = joint.signed_by;
  return peek(db, [&](view& v) {
    // The new mark in its place means the change is there, the former mark that it isn't. If a
    // third one stands there, another thread has used the place since and nothing can be told,
    // just as when no mark was made.
    const file_header* const header = s.now ? v.header() : nullptr;
    if (header && header->signatures[s.place] == s.now) return answer::has_it;
    return header && header->signatures[s.place] == s.before ? answer::lacks_it : answer::unknown;
  });
}

// Ends what begin_change began and tells whether the change was kept. Passing keep as true is only
// a wish: a spoiled change, a read error or a lost lock overrules it.
bool end_change(view& v, bool keep) {
  store* s = v.of;
  if (!s) return false;
  if (--s->depth) {
    keep = keep && !s->spoiled;
    if (!keep) {
      // Only the nested part is undone. The state of spoiled from before it comes back too, as
      // whatever spoiled it is gone.
      undo_to(*s, v.saved);
      s->spoiled = v.spoiled;
    }
    s->savepoint = v.savepoint;
    if (!s->savepoint) forget_saved(*s);  // the outermost change is undone without them
    // Within a body of all_or_nothing one failed part fails the whole, even if the body goes on.
    if (joint_change* joint = back_in_body(*s); joint && !keep) joint->failed = true;
    return keep;
  }
  const std::uint64_t before = s->written;
  // After a read error the change may have taken a record for missing that is there.
  joint_change* const joint = change_of(v.db);
  keep = keep && !s->spoiled && !s->failed;
  // This must come before append_change, because the signature is itself written with the change.
  if (joint) keep = keep && keep_promised_locks(*joint) && sign_change(v, *joint);
  if (keep && s->shared && !holds_lock_for_change(v.db)) s->failed = true;  // others may have gone on
  keep = keep && !s->failed && append_change(*s);
  // Tells a drive that failed from a change that was refused: only the former is worth waiting for
  // and repeating.
  const bool cut_off = !keep && s->failed;
  if (!keep) forget_indexes(v.db);
  forget_saved(*s);
  for (page* p : s->touched) {
    free_frame(p->changed);
    p->changed = nullptr;
    p->marked = p->marked && keep;
    p->saved = 0;
    p->touched = false;
  }
  s->touched.clear();
  s->changing = false;
  s->changed_at.store(clock_ms(), std::memory_order_relaxed);
  if (s->settle) start_settling(*s);
  if (s->written != before) note_change(*s);
  release_store(*s);
  if (joint) {
    joint->cut_off = cut_off;
    // While it's open whether the drive has the change, this is left to ask_for_answer.
    if (!keep && !joint->unanswered.number) make_new_again(*joint);
    release_given_back(*joint);
  }
  if (s->shared) unlock_after_change(v.db);
  show_waiting();
  return keep;
}

bool open_anew(int db) {
  store* const s = store_of(db);
  if (!s || databases_held || running_change) return false;
  {
    // The lock must be free again before peek. Otherwise begin_peek would take this for a nested
    // look and never open the file.
    const lock_scope hold(s->lock);
    s->failed = true;
  }
  return peek(db, [](view& v) { return v.header() != nullptr; });
}

static void note_answer(store& s, std::uint64_t entry) {
  const lock_scope hold(s.lock);
  // The highest number stays, since later entries may have become known already.
  s.written = std::max<std::uint64_t>(s.written, entry);
  note_change(s);
}

// The drive went away while it was given the change. Whether it has got it shows when it's back, which may
// not be for long.
static answer ask_for_answer(joint_change& joint) {
  constexpr int most_tries = 5;
  answer given = answer::unknown;
  for (int n = 0; n < most_tries && given == answer::unknown && open_anew(joint.db); ++n) {
    store& s = *store_of(joint.db);
    // The journal is asked first; the signature in the header helps where that gives no answer.
    given = find_answer(s, joint.unanswered);
    if (given == answer::unknown) given = find_signature(joint.db, joint);
    if (given == answer::has_it) note_answer(s, joint.unanswered.number);
  }
  if (given != answer::has_it) make_new_again(joint);
  return given;
}

// Runs the body as one change, and again from the start after a cut-off, a lack of room or a busy
// lock. So the body must bear being run several times. Each round has its own joint_change, and
// the alerts of a round that is repeated are cleared.
static bool make_joint_change(int db, const std::function<bool()>& body) {
  PWS* const task = current_pws();
  const bool keep_locked = task->has(flag::keep_locked);
  int failures = 0;  // of the drive
  for (bool room_asked = false;;) {
    if (keep_locked) task->raise(flag::keep_locked);
    joint_change joint{db};
    {
      held_alerts alerts;
      view v;
      if (!begin_change(db, v)) return false;
      running_change = &joint;
      std::exception_ptr crash;
      try {
        if (!body()) joint.failed = true;
      } catch (...) {
        crash = std::current_exception();
        // With the depth at 1, end_change takes this for the outermost end, undoes everything and
        // frees the lock. Only then is the exception passed on.
        v.of->depth = 1;  // it may have left looks and changes that never end
      }
      bool done = end_change(v, !joint.failed && !crash);
      running_change = nullptr;
      if (crash) std::rethrow_exception(crash);
      if (joint.unanswered.number) {
        const answer given = ask_for_answer(joint);
        alerts.texts.clear();
        if (given == answer::lacks_it) continue;
        // To repeat could file the change twice, and to report success could hide a loss, so the
        // user is told to look.
        if (given == answer::unknown) {
          tell_to_look();
          return false;
        }
        done = true;
        joint.failed = false;
      } else if (joint.cut_off && wait_for_drive(db, failures)) {
        alerts.texts.clear();
        continue;
      }
      if (!done && !joint.failed) show_alert(alert::in_log, "Can't write record");
      if (!done && joint.out_of_room) {
        // Lack of room gets one more round; the second time the failure is returned.
        const bool was_asked = std::exchange(room_asked, true);
        tells_of_room(alerts, was_asked);
        if (!was_asked) continue;
      }
      if (!joint.busy) return done;
      alerts.texts.clear();
    }
    // Waiting comes after the block, when the change has ended and its lock is free for others.
    if (!wait_for_lock(joint.busy_db, joint.busy)) return false;
  }
}

bool all_or_nothing(int db, const std::function<bool()>& body) {
  db = database_number(db);
  if (joint_change* outer = running_change) {
    // A body for another database isn't run at all and fails the outer change. Once that has
    // failed, later bodies report failure too, even if they succeed themselves.
    if (outer->db != db || !body()) outer->failed = true;
    return !outer->failed;
  }
  told_to_look = false;
  return make_joint_change(db, body) && keep_joint_change();
}

// On a far drive a single write becomes a joint change, so that one cut off can be looked for and
// repeated. The function given may therefore run more than once.
bool write_once(int db, const std::function<bool()>& write) {
  const store* const s = store_of(db);
  const bool is_alone = s && is_far(*s) && !databases_held && !running_change;
  return is_alone ? make_joint_change(db, write) : write();
}

// The look runs even if the lock isn't granted. False means that some look at this store was given
// up meanwhile, possibly by another thread, for the count belongs to the store.
bool look_undisturbed(int db, const std::function<void()>& look) {
  db = database_number(db);
  const store* const s = store_of(db);
  if (!s) return false;
  const std::uint32_t before = s->failed_looks;
  const bool alone = lock_for_change(db);
  look();
  if (alone) unlock_after_change(db);
  return s->failed_looks == before;
}

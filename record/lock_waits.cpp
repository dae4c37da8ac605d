// What a task shows while it waits for a lock.
#include <cerrno>
#include <climits>

#include "alerts/alerts.h"
#include "check.h"
#include "databases.h"
#include "global_record.h"
#include "keyin/keyin.h"
#include "platform/drives.h"
#include "platform/long_waits.h"
#include "platform/main_thread.h"
#include "slotio/slotio.h"

static thread_local bool showing = false;  // what a message needs to read may itself have to wait

void (*tell_waiting)(const char* text) = nullptr;
thread_local bool can_be_later = false;

// A lock for a change has been waited for already. A change can be given up without any harm, so its user is
// told soon; who only wants a record mostly gets it before the message comes.
static int first_message(std::uint64_t key, bool can_stop) {
  if (key == change_key) return 0;
  return can_stop && key != whole_database ? 1500 : 4250;
}

lock_wait::lock_wait(int database, std::uint64_t wanted, bool stops)
    : db(database),
      key(wanted),
      can_stop(stops),
      since(clock_ms()),
      task(current_pws()),
      painting(task->dc_lock),
      next(first_message(wanted, stops)) {
  if (can_stop) reset_ctrlc();
  if (key == outside_key && !showing) {
    showing = true;
    change(db, [](view& v) { return v.put(offsetof(file_header, lock_wait), std::uint16_t{1}); });
    showing = false;
  }
}

lock_wait::~lock_wait() {
  if (!shown) return;
  unhelp();
  task->lower(flag::box_up);
}

int lock_wait::pause() const {
  const int left = std::max(1, next - static_cast<int>(clock_ms() - since));
  return can_stop ? std::min(left, 100) : left;
}

// The settings name who has locked the whole company. They may still do so after his station has failed: then
// a byte that nobody ever locks by itself is free.
static std::string exclusive_user(int db, std::string& why) {
  constexpr int settings = 10, user_item = 52, reason_item = 60;
  constexpr std::uint64_t never_locked = lock_position + 3;
  const disk_file f = get_global_record()->slots[db].file;
  if (try_lock_range(f, never_locked, 1)) {
    unlock_range(f, never_locked, 1);
    return "";
  }
  record_ptr r(rcone(db, settings));
  why = one_item(r.get(), 2, reason_item);
  return one_item(r.get(), 2, user_item);
}

static std::string own_locks(const std::string& colour) {
  lock_scope hold(locks.guard);
  std::string all;
  for (const held_lock& h : locks) all += (all.empty() ? "Our locks: " : ", ") + std::to_string(h.key);
  return all.empty() ? "" : colour + all + "\xFE ";
}

static std::string text_of(const lock_wait& wait) {
  const std::string colour = wait.bright ? "{{c=WHITE}}" : "{{c=BLACK}}";
  const std::string key_colour = wait.bright ? "{{c=WHITE}}" : "{{c=IRED}}";
  const std::string stop = colour + "Press [" + key_colour + "F9" + colour + "] or [" + key_colour + "Esc" +
                           colour + "] to stop trying. \xFE ";
  std::string why;
  const std::string user = exclusive_user(wait.db, why);
  if (!user.empty())
    return " \xFE " + colour + "The database is locked for exclusive use by " + user +
           (why.empty() ? "" : " \xFE " + colour + why) + " \xFE Please Wait \xFE " +
           (wait.can_stop ? stop : "");
  if (wait.key == whole_database)
    return " \xFE " + colour + "You are attempting to lock the entire database,  \xFE " + colour +
           "but other users already have records locked.  \xFE " + stop;
  if (wait.key == change_key) return " \xFE " + colour + books_are_held + "  \xFE " + stop;
  if (wait.key == settling_key) {
    const std::string settler = name_of_settler(wait.db);
    return " \xFE " + colour +
           (settler.empty() ? books_are_held : "The station of " + settler + " is holding the books.") +
           "  \xFE " + stop;
  }
  return " \xFE  " + colour + "The record you need (" + std::to_string(wait.key) + ") is locked by " +
         lock_holder(wait.db, wait.key) + ", - please wait   \xFE " +
         (wait.can_stop ? stop : own_locks(colour));
}

bool lock_wait::go_on() {
  if (can_stop && can_be_later) return false;
  if (can_stop && ctrlc()) {
    reset_ctrlc();
    return false;
  }
  const bool unseen = task->has(flag::driven);  // a box would stand over somebody else's work
  if (static_cast<int>(clock_ms() - since) < next || showing || unseen) return true;
  if (tell_waiting) {
    tell_waiting(books_are_held);
    next = INT_MAX;
    return true;
  }
  showing = true;
  const std::string text = [&] {
    const flag_scope quiet(task, flag::quiet);  // the holder's name may not be readable
    return text_of(*this);
  }();
  flag_scope loud(task, flag::quiet, false);
  show_message(message::about_record, text.c_str(), 0, 0, "", "");
  task->raise(flag::box_up);
  showing = false;
  shown = true;
  next = static_cast<int>(clock_ms() - since) + (bright ? 250 : 1000);  // it blinks
  bright = !bright;
  return true;
}

// The system may still remember that there is such a file, so some of it is read.
static bool can_be_read(int db) {
  const disk_file f = disk_open(database_path(db), file_mode::read_only | file_mode::database);
  if (f == no_file) return errno == EWOULDBLOCK;  // another station is alone with it, and there
  alignas(page_size) std::uint8_t first[page_size];
  const bool read = disk_read(f, 0, first, sizeof first) > 0;
  disk_close(f);
  return read;
}

// Nobody can give it up: a field's function that goes on without its records would take a price for 0.00.
bool wait_for_drive(int db, int& failures) {
  constexpr int most = 5, at_the_end = 3, look_every_ms = 250;
  const global_record& station = *get_global_record();
  const auto ends = [&] { return station.shutdown_state == at_the_end; };
  const bool is_open = station.main_window && !tell_waiting;
  if (!is_open || ends() || showing || is_deleted(get_hdl_number(db))) return false;
  if (can_be_read(db)) return failures++ < most;  // it may have been away until a moment ago
  const drive_call stands_still;                  // so the user is told
  do {
    if (on_main_thread())
      serve_events(look_every_ms);
    else
      wait_until(&station.shutdown_state, ends, look_every_ms);
    if (ends()) return false;
  } while (!can_be_read(db));
  failures = 0;
  return true;
}

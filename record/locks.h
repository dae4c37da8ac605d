// Who holds which lock on this station, for the record manager's own files. What modules call is in record.h.
#pragma once
#include <set>

#include "mem_block.h"
#include "platform/files.h"
#include "platform/locks.h"

// Locks with a key k are the byte at lock_position + k of the file, far behind its data.
constexpr std::uint64_t lock_position = 100'000'000'000'000;
constexpr std::uint64_t queue_position = 3 * lock_position;  // of those who wait for change_key
constexpr std::uint64_t settling_key = 1, whole_database = 2, change_key = 4, outside_key = 8;

enum taker : std::uint8_t { nobody, own_screen, colleague };

struct held_lock {
  int db;
  std::uint64_t key;
  PWS* owner;
  std::uint32_t thread, taken_at;  // clock_ms
  int count;
  bool editing;      // its user has the document open for editing: another screen may take the lock over
  taker taken_over;  // by whom. This entry only remembers it: what its task has read is out of date.
  bool registered;
  std::uint32_t registered_at;
  std::size_t hash;  // of the record as its editor has read it
  bool doubtful;     // the server may have ended it meanwhile, and a colleague have changed the record
  bool lost;         // somebody else had its range when it was to be locked again
};

struct lock_table {
  owner_lock guard;  // never held while anybody waits
  held_lock held[100];
  int used;
  std::vector<std::pair<int, std::uint64_t>> ended;  // database and key, still in a registry
  held_lock* begin() { return held; }
  held_lock* end() { return held + used; }
};
extern lock_table locks;

// A one-of-a-kind record is locked by its number, others by their address.
constexpr std::uint64_t single_record_key(int n) { return 100 + 2 * static_cast<std::uint64_t>(n); }
constexpr std::uint64_t lock_key(const record_head& head) {
  return head.file > 1000 ? single_record_key(head.file - 1000) : head.address;
}

// Locks a record that no other station can know yet, within the change that makes it.
bool lock_new_record(int db, mlDMA address);
void hold_lock(record_buffer*, bool held);  // marks the buffer
bool holds_lock(const record_buffer*);
// Before a locked record is written or deleted. False, after a message: another screen has taken the lock
// over, and what this one would write is out of date.
bool may_write(const record_buffer*);
// Within the change that writes it: may_write would say so too, now that it's known.
bool is_out_of_date(const record_buffer*);
// What a change has met and was undone for: waits until nobody holds it. False: the user has given up.
bool wait_for_lock(int db, std::uint64_t key);

// All changes of all stations to a file pass one lock; turns.cpp tells in which order.
bool is_covered(int db);       // the task holds the whole database, and so every lock of it
bool lock_for_change(int db);  // waits as long as it takes, with a message. False: the user has given up
bool try_lock_for_change(int db, int ms);
bool holds_lock_for_change(int db);  // false: gone with the file's handle, or while this computer slept
void unlock_after_change(int db);
// Before a change that finds no room in the journal. False: the user has given up.
bool wait_for_settling(int db);
std::string name_of_settler(int db);  // who is at it, "" when nobody knows

// An entry of the journal that the drive may have got before it went away. Number 0: there is none.
struct unanswered_write {
  std::uint64_t half, first;  // where that half of the journal lies, and its first entry
  std::uint32_t at, bytes;
  std::uint64_t number, check;
};

// The mark that a change leaves in the header, and what stood there before.
struct signature {
  std::ptrdiff_t place;
  std::uint64_t before, now;  // 0: it has left none
};

// What a thread does to locks during all_or_nothing. It can't wait for one; and those that it gives back stay
// taken until its writes have happened, or another station would read what is about to be replaced.
struct joint_change {
  int db;
  std::set<std::uint64_t> given_back;
  std::uint64_t busy = 0;  // the key that somebody else holds
  int busy_db = 0;
  bool failed = false, out_of_room = false;
  bool cut_off = false;  // the file couldn't be read or written
  unanswered_write unanswered = {};
  signature signed_by = {};
  std::int64_t earliest_time = 0;  // that it can be given; 0: not asked yet
  bool promised = false;  // some locks are only promised so far (platform/drives.h)
  std::vector<std::pair<record_buffer*, mlDMA>> made;  // new records whose buffers weren't freed at once
};
extern thread_local joint_change* running_change;
inline joint_change* change_of(int db) {
  return running_change && running_change->db == db ? running_change : nullptr;
}
// Before its writes happen. False: another station holds one of them.
bool keep_promised_locks(joint_change&);
void release_given_back(joint_change&);
void look_after_lock();  // looks.h: another station may have changed the record until a moment ago
void make_new_again(joint_change&);  // it is undone: its buffers forget the addresses that they were given

bool move_locks(int db, disk_file fresh);  // to the file opened anew; closes the old handle
void forget_locks(int db);                 // it is closed

// The registry tells other stations who holds a lock. A thread keeps it current.
void note_lock_change();
owner_lock& registry_guard(int db);  // held while the thread writes: the database can't be closed meanwhile
void register_at_once(int db, std::uint64_t key);  // of a document that its user begins to edit
constexpr char nobody_known[] = "another user";
std::string lock_holder(int db, std::uint64_t key);

std::string one_item(const record_buffer*, int field, int n);  // occ_text without what follows it

// While a thread makes a change that can as well be made later: it gives up instead of waiting, and tells
// nobody.
extern thread_local bool can_be_later;

// A single write, which may run twice. A network drive that goes away over it is asked later whether it has
// it, as after all_or_nothing.
bool write_once(int db, const std::function<bool()>& write);

// After a failure: waits until the drive can be read, and tells whether to try again. False: it can be read,
// but too many tries have failed; or the station only begins, or ends.
bool wait_for_drive(int db, int& failures);
// After a lock that has failed: the handle may be of no use since the network was away. False: it's still
// away, or the thread is in the middle of a look or change.
bool open_anew(int db);

// What a waiting task sees, and how it gives up.
struct lock_wait {
  lock_wait(int db, std::uint64_t key, bool can_stop);
  ~lock_wait();
  lock_wait(const lock_wait&) = delete;
  int pause() const;  // how long to wait before the next step
  bool go_on();       // false: the user has given up

  const int db;
  const std::uint64_t key;
  const bool can_stop;  // the user may give up: nothing has been done yet
  const std::uint32_t since;
  PWS* const task;
  dc_yield painting;
  int next;
  bool shown = false, bright = false;
};

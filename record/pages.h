// The pages of an open database that this station keeps in memory. Only for pages.cpp, journal.cpp,
// changes.cpp and turns.cpp; everybody else works through store.h.
#pragma once
#include "locks.h"
#include "platform/file_view.h"
#include "store.h"

struct page {
  std::uint32_t number, place;  // the second in store::kept_pages
  std::uint32_t used;           // the look that touched it last: its bytes stay until that has ended
  std::uint32_t saved;          // the savepoint for which a copy was kept
  std::uint16_t valid;          // bytes that the file has of it
  std::uint16_t first, last;    // what the running change has written lies between
  bool recent, touched;
  bool marked;            // view::mark
  std::uint8_t* bytes;    // as all stations see it
  std::uint8_t* changed;  // as the running change leaves it; null: untouched
};

// Bytes that stand in the journal, but perhaps not yet in their place.
struct kept_piece {
  std::uint32_t next;  // of the same page, 0 the last
  std::uint16_t at, count;
  std::uint64_t bytes;  // where they are: in the file, or, from in_memory on, in generation::kept
};
constexpr std::uint64_t in_memory = 1ull << 63;
struct piece_chain {
  std::uint32_t first, last;
};
struct generation {     // what was written to one half of the journal since it was begun
  DMA at;               // of the half
  std::uint64_t first;  // its first entry. When another stands there, the half has been written over.
  std::uint64_t last;   // the one that closed it
  std::uint32_t used;   // bytes before that
  std::vector<std::uint8_t> kept;
  std::vector<kept_piece> pieces = std::vector<kept_piece>(1);  // [0] unused
  std::vector<piece_chain> chains;                              // by page
  std::vector<std::uint32_t> pages;                             // that have one
};

struct saved_page {
  page* of;
  std::uint8_t* changed;  // null: it was untouched
  std::uint32_t saved;
  std::uint16_t first, last;
};

struct store {
  owner_lock lock;  // for a whole look or change
  int db;
  disk_file file;
  bool open, shared, writable;
  bool failed;      // the file must be opened again
  bool unreadable;  // in the running look
  std::atomic<std::uint32_t> failed_looks;
  bool damaged;          // cut short or with a senseless header: never written
  std::uint32_t sole;    // the period of sole use in which the journal was looked at last
  std::uint64_t looked;  // the moment (changes.cpp) of the last look at the journal, and clock_ms then
  std::uint32_t looked_at;
  file_view bytes;

  std::vector<page*> pages;  // by number
  std::vector<page*> kept_pages;
  std::size_t hand;
  std::uint32_t highest;                                // no page with a larger number is kept
  std::uint32_t turn;                                   // counts looks and changes
  bool loaded;                                          // the running look has read pages from the file
  std::vector<std::unique_ptr<std::uint8_t[]>> joined;  // bytes that lie across pages, for the running look

  // The journal, and where in it the next entry will begin
  DMA journal;
  std::uint32_t half_size, half, tail;
  std::uint64_t next;
  bool torn;                   // what stands there isn't whole
  bool lost;                   // ... and it isn't a write that broke off
  std::atomic<bool> doubtful;  // what the station has taken over doesn't stand there any more
  bool unsettled;              // its last entry points to bytes that the next change would overwrite
  std::shared_ptr<generation> older, current;  // of the other half and of this one
  bool joining;                                // all of the journal is being read
  bool settle;                                 // the other half was closed a moment ago
  std::atomic<std::uint32_t> settlers;         // threads that bring it to its places
  std::vector<std::uint8_t> entry, read_ahead;

  // What the device has. These are read and written without `lock`.
  std::atomic<std::uint64_t> written;  // the last entry of this station
  std::atomic<std::uint64_t> kept;     // up to this one the device has them all
  std::atomic<bool> among_others;      // others have filed between the last two changes of this station
  std::atomic<std::uint32_t> flushing;
  // How often it has failed, and what of that has been made good: the next change first gives it again what
  // it may lack. It tells a failure to one thread only, so that they ask one after the other.
  std::atomic<std::uint32_t> failures, made_good;
  owner_lock asking;
  std::atomic<bool> unsure;  // it may have failed before this station opened the file, and told others
  bool new_handle;           // the journal hasn't been read since
  std::atomic<std::uint32_t> closing, resting;  // the second: threads that wait until filing has come to rest
  bool at_work;                                 // one of them will find the last change

  // The running change
  bool changing, spoiled;
  std::vector<page*> touched;
  std::vector<saved_page> saved;
  std::uint32_t savepoint, last_savepoint;
  int depth;
  std::size_t reports;  // of the thread when the look began

  // Turns. These are read without `lock`.
  std::atomic<std::uint32_t> changed_at, turn_since;  // clock_ms: the last change ended, the queue was minded
  std::atomic<std::uint32_t> run;                     // changes that have followed each other without a pause
};

store* store_of(int db);  // null: closed
// Where each read is a request: it is worth reading more than is asked for, and not to read twice.
inline bool is_far(const store& s) { return s.shared && !s.bytes.bytes; }

page* fetch_page(store&, std::uint32_t number);
bool add_pieces(store&, const generation&, std::uint32_t number, std::uint8_t* page);
bool fill_page(store&, std::uint32_t number, std::uint8_t* to, std::uint16_t& valid);
void forget_pages(store&);
void forget_unused_pages(store&);  // those behind the high-water mark
void drop_page(store&, std::uint32_t number);
std::uint8_t* take_frame();
void free_frame(std::uint8_t*);

// Moves bytes of the file; a failure is reported, and the file opened again before the next look.
std::int64_t store_read(store&, DMA at, void* to, std::size_t bytes);
bool store_write(store&, DMA at, const void* from, std::size_t bytes);
void fail_reading(store&, DMA at, int error);

enum class news { none, some, failed };
news read_journal(store&);
void read_on_quietly(store&);  // before a change, which tries again after a failure, and tells of it
bool make_journal(store&);
bool append_change(store&);
// Whether the file has it, now that it can be read again.
enum class answer { lacks_it, has_it, unknown };
answer find_answer(store&, const unanswered_write&);
bool settle_journal(store&);  // at once: all pages to their places
void start_settling(store&);  // by a thread of its own, after the change that has closed a half
void wait_for_settlers(store&);
void tell_of_kept(store&);        // within a change: the device has the entries up to store::kept
std::uint64_t read_kept(store&);  // up to this one the device has them all, as another station has told
void tell_kept(store&, disk_file, std::uint64_t entry);
bool write_journal_again(store&);  // within a change: all that the device may lack
bool close_half(store&);  // the next change begins the other one; all is then settled in the background
bool settle_closed_half(store&);
// Before a change that may need it: another station is bringing it to its places.
bool must_wait_for_other_half(const store&);

// Damage (journal_damage.cpp). The first is for a journal that isn't whole although nobody can be writing: it
// ends there, or, after a message, false.
bool cut_off_end(store&);
bool is_still_whole(store&, DMA half, std::uint64_t first, std::uint32_t used);

// The device (keeping.cpp)
void tell_to_look();  // the drive has failed, and doesn't say whether it has the change
bool flush(store&, disk_file);
void note_change(store&);  // that has just been written
bool end_filing(store&);   // before the database is closed. False: the device has failed.
bool write_again(store&);  // within a change, while may_lack_entries
bool keep_joint_change();  // keep_changes, but not in_one_run
inline bool is_unkept(const store& s) { return s.failures != s.made_good; }
inline bool may_lack_entries(const store& s) { return is_unkept(s) || s.unsure; }
inline void note_kept(store& s, std::uint64_t entry) {
  for (std::uint64_t before = s.kept; before < entry && !s.kept.compare_exchange_weak(before, entry);) {
  }
}

// The lock for changes (locks.h), after those who came before. A look that nobody may disturb takes it too,
// but only waits for a moment.
bool take_turn(store&);
bool take_turn_to_look(store&);

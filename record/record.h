// The record manager: databases that several stations read and change at once.
//
//   #include "tables/land.h"                      // the constants of library/tables/land.table
//
//   record_ptr r(rcalc(0, dadfil(0, land::table)));            // a new record
//   occ_put_text2(r.get(), land::text::code, 1, "PT");         // its fields: slotio/slotio.h
//   const mlDMA address = rcwrtd(0, r);                        // written with all its keys, and freed
//
//   index_cursor by_code(0, land::table, land::index::code);
//   r.reset(rcredl(0, by_code.is("pt").first()));              // found, read and locked; null: there's none
//   if (r) rcdel(0, r);                                        // or changed, and rcwrtd
//
//   for (mlDMA at = by_code.all().first(); at; at = by_code.next()) {
//     const record_ptr each(rcred(0, at));                     // only to look at
//   }
//
// A record is named by its address, which never changes. Its lock belongs to the buffer that holds it: a
// locking read or the first write of a new record takes it, freeing the buffer ends it. Whatever is written
// is there for all stations at once, whole, or not at all. `db` is the number of an open database, 0 the
// task's current one. A failure shows its message, unless the task has flag::quiet, and gives 0.
//
// format.md tells what lies in the file; upkeep.h has what only tools need.
#pragma once
#include <concepts>

#include "keytrees/keytrees.h"
#include "mem_block.h"
#include "platform/files.h"

// Record buffers. rcalc makes a new record, rctmp one for notes that is never written. A record_ref is a
// buffer or a screen's data (mem_block.h); rcclr empties it.
record_buffer* rcalc(int db, int table);
record_buffer* rctmp();
bool rcclr(record_ref);
void rccpy(record_ref from, record_ref to);  // `to` keeps its table, address and lock
int rcsize(record_ref);
int rccmp(const record_buffer*, const record_buffer*);  // 0: equal
void rcdmp(record_buffer*);                             // frees it, as mem_free does

struct free_record {
  void operator()(record_buffer* r) const { rcdmp(r); }
};
using record_ptr = std::unique_ptr<record_buffer, free_record>;  // frees its buffer with the scope

// Reading. Null: there is no such record; for address 0 without a message, since empty links are read all the
// time. With f the record must belong to the table, with l it is locked, after a wait if need be.
record_buffer* rcred(int db, mlDMA);
record_buffer* rcredl(int db, mlDMA);
record_buffer* rcredf(int db, mlDMA, int table);
record_buffer* rcredlf(int db, mlDMA, int table);
// One-of-a-kind record n, 1 to 127. A missing one is made empty, but for 10, the settings of the company.
record_buffer* rcone(int db, int n);
record_buffer* rconel(int db, int n);

// Writing gives the record's address. A record that is on file must have been read with its lock. rcwrt
// leaves buffer and lock with the caller, rcwrtd frees them in every case, rcdel when the record is deleted.
// Those called fast do the same.
mlDMA rcwrt(int db, record_buffer*);
mlDMA rcwrtd(int db, record_buffer*);
mlDMA rcwrt_fast(int db, record_buffer*);
void rcwrtd_fast(int db, record_buffer*);
bool rcdel(int db, record_buffer*);
inline mlDMA rcwrtd(int db, record_ptr& r) { return rcwrtd(db, r.release()); }
inline bool rcdel(int db, record_ptr& r) {
  const bool deleted = rcdel(db, r.get());
  if (deleted) static_cast<void>(r.release());
  return deleted;
}

// Several records that belong together, a document and all that it posts. True: the other stations have all
// that `body` has written, and no power cut takes it any more (keeping.h). Else, when body gives false or a
// write fails, none of it is there. Others wait meanwhile: it neither asks nor paints; messages come later.
// Where it meets a lock that somebody holds, it is undone, and runs again when that is free: it reads what it
// writes anew each time, and sets its results anew. Only this database is undone: not memory, not the screen,
// not a temporary index. The addresses of records that it made mean nothing then; their buffers are new ones
// again. Inside another one it is part of that: when either fails, both do.
bool all_or_nothing(int db, const std::function<bool()>& body);

// For the field layer: opens (or closes) a gap of `count` bytes in a record. `keep` follows what it points
// to.
std::uint8_t* rcxpd(std::uint32_t flags, record_buffer*, std::uint8_t* at, int count, std::uint8_t** keep);

// Locks without a buffer. The key is a record's address, or chain_key of a table while a number is given out.
// rcdlok waits, showing who is in the way, and gives how often the task holds the lock now; as many rcdunlok
// end it. Tasks of one station keep each other out as stations do, but a screen shares the locks of the one
// that waits for it. A station holds 100 at most. With flag::lock_test_only nobody waits: rcdlok gives
// lock_is_held, a locking read null, and flag::lock_test_failed is raised.
int rcdlok(int db, std::uint64_t key);
constexpr int lock_is_held = 0xFFFF;
bool rcdunlok(int db, std::uint64_t key);
constexpr std::uint64_t chain_key(int table) { return 1016 + 8 * static_cast<std::uint64_t>(table); }

// All others can only read meanwhile, and are told why. 0: locked; 1: the user has given up waiting.
int lock_database(int db, const char* why);
void unlock_database(int db);

// A lock without waiting. 0: it was free; 1: somebody has it, whose name goes to `holder` (may be null). A
// null `*rec` gets the record either way. Mode `edit` opens a document for editing: another screen of the
// station that must write it takes the lock over. So ask WeBrokeLock before filing: true, after a message,
// when that has happened.
//
//   rcdmp(m.filed);                                                          the lock of the one before ends
//   m.filed = nullptr;
//   const bool taken = TestLock(0, address, lock_mode::edit, nullptr, 0, &m.filed);
//   ...
//   if (!WeBrokeLock(0, address)) rcwrt(0, m.filed);                         only where it wasn't taken
namespace lock_mode {
constexpr int keep = 1;  // the lock stays, with the buffer `*rec`
constexpr int tell = 2;  // the user is told who has it
constexpr int edit = keep | tell;
}
int TestLock(int db, mlDMA, int mode, char* holder, int size, record_buffer** rec);
bool WeBrokeLock(int db, mlDMA);
bool WarnPWSLockSet();  // true, after a message, when the task still holds any
void end_task_locks();  // when a task's screen has ended

// Finding records by an index. `is` gives what the next segment of the key must hold, from the first on;
// first or last then go to the records that have it, and next or previous go on among them. All give the
// record's address, 0 when there is none (more), whatever others change meanwhile.
//
//   for (mlDMA at = by_customer.is(customer).is(day).last(); at; at = by_customer.previous()) ...
struct index_cursor {
  index_cursor(int db, const char* table, int index);
  index_cursor(int db, index_handle);  // which stays the caller's

  // Each of them begins a new question when the last one was answered.
  index_cursor& is(const char* text);  // compared as the index keeps it: cut at the segment's length
  index_cursor& is(std::integral auto number) { return is_number(static_cast<std::uint64_t>(number)); }
  index_cursor& begins(const char* text);  // the last of a question
  // Also the last of one: first is the first record not below it and last the last not above it; next and
  // previous go on from there as far as the segments before it hold.
  index_cursor& from(const char* text) { return is(text).loosened(); }
  index_cursor& from(std::integral auto number) { return is(number).loosened(); }
  index_cursor& all();

  mlDMA first();
  mlDMA last();
  mlDMA next();      // where none was found yet: first
  mlDMA previous();  // ... last

  index_key key = {};  // of the record found

 private:
  index_cursor& is_number(std::uint64_t);
  index_cursor& loosened();
  int next_segment();
  mlDMA from_end(int direction);
  mlDMA step(int direction);

  int db;
  record_ptr own;
  index_handle index;
  index_key wanted = {};
  int segments = 0, given = 0, compared = 0;  // of `wanted`; its bytes, and those that must be the same
  bool answered = false, placed = false;
};

// The same with a key of one's own (keytrees.h): behind it stands an address, 0 before the first of the same
// keys. It takes what is found. A handle keeps no position: the key is all that a walk needs.
//
//   index_key key = {};
//   while (const mlDMA at = ixstep(db, by_name, key, 1)) ...
mlDMA ixbest(int db, index_handle, key_ref key);  // the first not below it; none: the key is zeroed
mlDMA ixexac(int db, index_handle, key_ref key);  // one with the same key; none: the key stays
// The next (1) or previous one (-1), or the first not below it (0). From an all-zero key the first, or with
// -1 the last. At the end only the address becomes 0.
mlDMA ixstep(int db, index_handle, key_ref key, int direction);
int is_subnum(index_handle);                           // where in a key the line stands, 0: nowhere
int index_sig(index_handle);                           // bytes of a key that mean something
int index_sub(index_handle, const std::uint8_t* key);  // which line of the record the key is of, 0: not told

// Searching as users type: '?' is any one character, '*' anything from there on.
struct wildcard_search {
  index_handle index = nullptr;
  char text[200] = "";
  // What other segments hold, by segment from 1. Those in front of the text always count, those behind it
  // when their bit is set in `asked`.
  std::uint64_t numbers[21] = {};
  std::uint32_t asked = 0;
  std::int16_t direction = 1;
  bool started = false;  // false begins anew
  bool done = false;
  index_key key;  // found last
};
mlDMA idxwld(int db, wildcard_search*);  // the next record, 0 at the end and after Esc or F9

// Elements of an index that no table stands behind: a temporary one. `element` is a key and an address.
bool ixela(int db, index_handle, const std::uint8_t* element);
bool ixeld(int db, index_handle, const std::uint8_t* element, int table, int index);
bool ixlok(int db, index_handle);  // waits until no other task has locked the same index
bool ixunlok(int db, index_handle);

// All records of a table without an index: the last one made first. mlget goes on, or back for steps < 0.
mlDMA mlfirst(int db, int table);
mlDMA mlget(int db, mlDMA, int steps);

// Databases. kelopen gives the number, 0 when the file can't be opened; keldad reads its header again.
int kelopen(const char* path);
bool kelclose(int db);
bool is_read_only(int db);  // nothing can be filed: the system forbids it, or the file is damaged
void keldad(int db);
bool make_database(const char* path);  // a new file; its data dictionary is then made by ixbuild
// The same with its data dictionary and what `fill` puts in. The file gets its name when all that is done,
// and then replaces one of the same name; a failure leaves nothing behind.
bool make_filled_database(const char* path, const std::function<bool(int db)>& fill);
bool make_system_defaults(int db);  // one-of-a-kind record 10, empty, which nothing else makes
void make_tmpidx_lib();             // the station's own, for temporary indexes

// Tables by name: the number, the definition record with the number, the definition alone. For the first two
// one that the database lacks comes from the library. dadname tells a table's name, or that of a record's.
int dadfil(int db, const char* table);
record_buffer* dadfilEX(int db, const char* table, std::uint16_t* number);
record_buffer* deffil(int db, const char* table);
const char* dadname(int db, std::uint64_t table_or_record, bool by_record);  // good until the next look-up

// Bytes by position, of a database named by its own number. Below 4096 kelout needs flag::header_write, in a
// system library flag::library_write.
void* kelin(int db, std::uint64_t at, int count, void* out);  // null: can't be read, `out` is blank
bool kelout(int db, std::uint64_t at, int count, const void* in);

// Other files, read and written one piece after the other
namespace open_mode {
constexpr int read_only = 2, create = 4, temporary = 0x10, exclusive = 0x20, delete_on_close = 0x40,
              append = 0x80;
}
disk_file open_file(const char* path, int mode);  // -1 without a message; names with ".LIB" are only read
int read_file(disk_file, void* to, int bytes);    // bytes moved, 0 on failure
int write_file(disk_file, const void* from, int bytes);
std::int64_t lseek_file(disk_file, std::int64_t offset, int origin);  // from the start 0, here 1, the end 2
bool truncate_file(disk_file);                                        // to length 0
disk_file dup_file(disk_file);
bool close_handle(disk_file);
bool delete_file(const char* path);
bool find_file(const char* pattern, char* name);  // names without folder, 260 bytes; "" at the end
bool next_file(char* name);

// Fields and lines of a record: the first text field that isn't there, the most items of a field, and the
// same for values.
int CountFields(int db, mlDMA, record_buffer*, int* fields, int* items, int* value_fields, int* values);
int ststs(char* text);  // 0: what was typed is the command for the credits, and they were shown
void ini_G_record();    // makes the task's block, with its workspace

// They do nothing: all_or_nothing makes one of several writes.
void start_delayed_write();
void end_delayed_write();

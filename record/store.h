// How every file of the record manager reads and writes a database: looks that see one state, and changes
// that happen whole or not at all. Only for record/ and keytrees; format.md tells what lies in the file and
// why a station may die at any moment.
//
//   DMA data = peek(db, [&](view& v) -> DMA {                    bool done = change(db, [&](view& v) {
//     auto* entry = v.at<master_element>(address);                 auto* block = v.at<index_block>(at);
//     return entry ? entry->data : 0;                              if (!block) return false;
//   });                                                            ... v.write(at, 4096, &made);
//                                                                  return true;
//                                                                });
//
// A look runs its body again when another station changed the file meanwhile: the body sets its results anew
// each time and does nothing else. A change runs once, while every other station's changes wait; when its
// body gives false, or a write fails, the file stays as it was. Looks and changes inside a change see what it
// has written so far; an inner change that gives false takes back only its own writes. Nothing inside waits
// for a record, a user or another database (the temporary one excepted): other tasks of the station stand
// still. A change may be as large as a whole new index.
#pragma once
#include "alerts/alerts.h"
#include "global_record.h"
#include "keytrees/keytrees.h"

// What lies in the file, besides record images (mem_block.h). Positions are even, no more.
#pragma pack(push, 2)

constexpr int page_size = 4096;
constexpr DMA first_position = 4096, last_position = 16'000'000'000;
constexpr int most_tables = 128, most_single_records = 127, free_classes = 15;
constexpr int single_record_base = 1000;  // table number of one-of-a-kind record n: 1000 + n
constexpr int least_record = 25, most_record = 25'000'000;
constexpr int most_allocated = 10'000'000;  // bytes in one piece

struct stored_segment {
  std::uint16_t field, type, length, unused;
};
struct index_descriptor {
  std::uint16_t table, index;
  std::uint32_t unused;
  DMA root;  // 0: no such index
  std::uint8_t key_length, byte17;
  stored_segment segments[20];  // ends at the first length 0
};
static_assert(offsetof(index_descriptor, segments) == 18 && sizeof(index_descriptor) == 178);

struct file_header {
  std::uint64_t allocated;   // length to which the file was last grown
  std::uint64_t high_water;  // first byte never handed out
  DMA journal;               // 0: none yet
  DMA free_chain[free_classes];
  struct {
    index_descriptor index;
    std::uint8_t unused[6];
  } dd[2];  // the name directory, the directory by number
  char text[10], version[10];
  std::uint16_t id;
  std::uint8_t last_time[6];  // that a change was given, in ms
  std::uint16_t lock_wait;
  std::uint8_t unused2[2];
  std::uint32_t journal_size;  // of each of its two halves
  std::uint32_t definitions;   // goes up when a table definition changes: open index handles are stale
  std::uint64_t signatures[57];                // of changes whose answer may be lost (changes.cpp)
  std::uint64_t sum;                           // of all other bytes of the header, 0: none yet
  mlDMA table_chain[most_tables + 1];          // [0] unused
  DMA single_record[most_single_records + 1];  // [0] unused
  std::uint64_t record_count[most_tables];     // of table n: [n - 1]
};
static_assert(sizeof(file_header) == 4096 && offsetof(file_header, free_chain) == 24 &&
              offsetof(file_header, dd) == 144 && offsetof(file_header, text) == 512 &&
              offsetof(file_header, id) == 532 && offsetof(file_header, sum) == 1008 &&
              offsetof(file_header, lock_wait) == 540 && offsetof(file_header, table_chain) == 1016 &&
              offsetof(file_header, single_record) == 2048 && offsetof(file_header, record_count) == 3072);

constexpr DMA chain_head(int table) { return 1016 + 8 * static_cast<DMA>(table); }
constexpr DMA single_record_slot(int n) { return 2048 + 8 * static_cast<DMA>(n); }

// The permanent place of a record: its address is the element's position.
struct master_element {
  mlDMA next, previous;  // the first element's previous is the position of its chain's head
  DMA data;              // 0: no data yet
  std::int32_t size;     // of the data, -1 none
  std::uint16_t tag;     // table number + 12345
  std::uint16_t unused;
};
static_assert(sizeof(master_element) == 32);
constexpr int table_tag = 12345;
constexpr std::uint64_t all_ones = ~std::uint64_t{0};
constexpr master_element released_element{all_ones, all_ones, all_ones, 0, 0, 0};
inline bool is_released(const master_element& e) { return e.next == all_ones && e.data == all_ones; }

struct free_area {
  std::int32_t marker;  // -1
  std::int32_t unused1;
  DMA next;
  std::int32_t size;
  std::int32_t unused2;
  mlDMA former;  // record that lay here, 0 none
};
static_assert(sizeof(free_area) == 32);
constexpr int least_area = 32;  // what is smaller stays unused

struct index_block {
  std::uint16_t used;   // bytes, with this head: 4 to 4092
  std::uint16_t flags;  // inner_block, and the key length
  std::uint8_t elements[4088];
  std::uint32_t changes;  // in the root only: counts insertions and deletions
};
static_assert(sizeof(index_block) == 4096);
constexpr std::uint16_t inner_block = 0x8000;
#pragma pack(pop)

// Reading and writing

struct store;
struct view {
  // Bytes of the file, good until the look or change ends; null when they can't be read. After a write to the
  // same place ask again.
  const std::uint8_t* bytes(DMA at, int count);
  template <class T>
  const T* at(DMA position) {
    if (position % alignof(T)) return nullptr;  // a made-up or damaged address
    return reinterpret_cast<const T*>(bytes(position, sizeof(T)));
  }
  const file_header* header() { return at<file_header>(0); }
  bool read(DMA at, int count, void* out);
  bool write(DMA at, int count, const void* in);  // within a change
  template <class T>
  bool put(DMA position, const T& value) {
    return write(position, sizeof(T), &value);
  }

  // Of the page that begins here: yours to set, and false again as soon as any of its bytes changes. Null
  // when no page begins here or it can't be read.
  bool* mark(DMA at);

  // For long walks: what bytes() gave so far, here and further out, is no longer needed.
  void let_go();

  int db = 0;
  store* of = nullptr;  // null: the database isn't open, or can't be read

  // For begin_peek to end_change
  int tries = 0, failures = 0;
  bool alone = false, spoiled = false;
  std::uint32_t savepoint = 0;
  std::size_t saved = 0;
};

// Space, within a change. 0 when there is none; the reason has been reported.
DMA allocate(view&, int size, bool fresh = false);  // fresh: never from the free chains
void release(view&, DMA data, int size);            // a record's data
DMA allocate_block(view&, bool fresh = false);      // zeroed, for an index
void release_block(view&, DMA block);
void forget_free_space(view&);  // for mending
void give_free_space(view&, DMA at, int size);

// The master list, within a change
bool link_element(view&, mlDMA, int table, DMA data, int size);  // to the front of the table's chain
bool unlink_element(view&, mlDMA);
void count_records(view&, int table, int by);

// Shows a message (show_alert). Inside a look or change it is kept until the thread holds no database, and
// dropped when the look runs again.
[[gnu::format(printf, 2, 3)]] void report(std::uint32_t flags, const char* format, ...);

// The open indexes of a table, [1] to [12], null where it has none; read again when a definition has changed.
// Good inside the look or change that asks. Handles belong to the record manager.
mem_block* const* table_indexes(view&, int table);

bool begin_peek(int db, view&);
bool end_peek(view&);  // false: another station changed the file, look again
bool begin_change(int db, view&);
bool end_change(view&, bool keep);

template <class F>
auto peek(int db, F&& body) {
  for (view v;;) {
    begin_peek(db, v);
    auto answer = body(v);
    if (end_peek(v)) return answer;
  }
}
template <class F>
bool change(int db, F&& body) {
  view v;
  return begin_change(db, v) && end_change(v, body(v));
}

// How the journal lies in the file. For journal.cpp, which writes it and follows it, and journal_damage.cpp,
// which makes the best of a damaged one. format.md tells the rest.
#pragma once
#include <map>

#include "store.h"

constexpr std::uint32_t journal_slot = 64;  // entries begin at multiples of it
constexpr std::uint32_t half_bytes = 32 << 20;  // of a new journal

struct journal_entry {
  std::uint64_t number;
  std::uint64_t place : 36;  // of the bytes, where they don't follow here
  std::uint64_t loose : 28;  // so many entries just before it the device may not have had yet
  std::uint64_t sum;         // of the bytes
  std::uint32_t bytes;       // 0: nothing yet
  std::uint32_t check;       // of this head

  bool is_empty() const { return bytes == 0 && sum == 0; }  // a sum without bytes is damage
  bool tells_of_kept() const;                               // an empty one for which `loose` holds
};
static_assert(sizeof(journal_entry) == 32);
constexpr std::uint32_t go_to_other_half = 0xFFFFFFFF;
constexpr std::uint64_t most_loose = (1 << 28) - 1;

struct journal_piece {
  std::uint32_t page;
  std::uint16_t at, count;  // the bytes follow, filled up to a multiple of 8
};
// In `at`, otherwise a multiple of 8: the writer has left the page as sound as its mark said.
constexpr std::uint16_t still_marked = 1;
constexpr std::uint32_t padded(std::uint32_t n) { return (n + 7) & ~7u; }

// Two chains of multiplications over 16 bytes each: quicker than copying the bytes.
inline std::uint64_t mixed(std::uint64_t a, std::uint64_t b) {
  const auto product = static_cast<unsigned __int128>(a) * b;
  return static_cast<std::uint64_t>(product) ^ static_cast<std::uint64_t>(product >> 64);
}
std::uint64_t sum_of(const std::uint8_t* from, std::size_t bytes);  // a multiple of 8
inline std::uint32_t check_of(const journal_entry& e) {
  const std::uint64_t place = e.place | std::uint64_t{e.loose} << 36;
  return static_cast<std::uint32_t>(
      mixed(mixed(e.number ^ 0x589965CC75374CC3, place ^ e.bytes) ^ e.sum, 0x1D8E4E27C47D124F));
}
constexpr std::uint64_t kept_mark = 1;  // its `place`
inline bool journal_entry::tells_of_kept() const {
  return is_empty() && place == kept_mark && check == check_of(*this);
}
inline std::uint32_t room_of(const journal_entry& e) {
  const std::uint32_t all = sizeof e + (e.place ? 0 : e.bytes);
  return (all + journal_slot - 1) / journal_slot * journal_slot;
}
// The end of a half holds the numbers of its entries once all of it stands in its places, and behind them the
// user of the station that brings it there.
constexpr std::uint32_t room_in_half(std::uint32_t size) { return size - journal_slot; }

// The records that changes had written, as far as their bytes can still be read.
struct lost_record {
  int table;
  std::string text;  // its first one
};
struct records_of_changes {
  DMA file_size;
  std::function<void(std::uint32_t number, std::uint8_t* to)> read_page;
  std::map<mlDMA, lost_record> found = {};
  std::map<std::uint32_t, std::vector<std::uint8_t>> pages = {};  // with what was added

  void add(const std::uint8_t* from, std::uint32_t bytes);  // the pieces of one
  void find_in(const std::uint8_t* page, int first, int last);
};

struct settled_entries {
  std::uint64_t first, last;  // 0: not told
};

constexpr std::uint32_t settler_at = sizeof(settled_entries), settler_bytes = 32,
                        kept_at = settler_at + settler_bytes;

// Behind that, in the first half: up to this entry the device has them all. Stations tell it that file at the
// same time.
struct kept_entries {
  std::uint64_t last, check;
  static std::uint64_t check_of(std::uint64_t entry) {
    return mixed(entry ^ 0x9E3779B97F4A7C15, 0x1D8E4E27C47D124F);
  }
  bool is_sound() const { return check == check_of(last); }
};
static_assert(kept_at + sizeof(kept_entries) == journal_slot);

// What tells where reading begins.
struct journal_start {
  journal_entry first[2];      // of each half
  settled_entries settled[2];  // by their ends

  using reader = std::function<bool(DMA at, void* to, std::size_t bytes)>;
  bool read(DMA journal, std::uint32_t half_size, const reader&);
  // The latest half before which everything stands in its places, -1 when damage hides it.
  int half() const;
};

// A part of a half, from its first entry on, read at once.
struct journal_half {
  std::vector<std::uint8_t> bytes;

  bool read(disk_file, DMA at, std::uint32_t count);
  bool holds(std::uint32_t at, std::size_t count) const { return at + count <= bytes.size(); }
  journal_entry head(std::uint32_t at) const;               // zeros behind the end
  bool has_head(std::uint32_t at, std::uint64_t n) const;   // of entry n, sound
  bool has_entry(std::uint32_t at, std::uint64_t n) const;  // all of it, but for bytes that lie elsewhere
};

// A damaged header (header_mend.cpp). Where the journal lies is found by its marks, if the header has it
// wrong. All else is worked out from what lies in the file, once every change has reached its place there.
bool is_sound(const file_header&);
bool find_journal(disk_file, file_header&);
bool build_header(disk_file, file_header&);

// A journal that isn't whole. A station can die over its last entry, and a power cut can take every entry
// that the device hadn't got yet. Nobody has been told of those. All else is damage: the file is left as it
// is until it is mended.
#include <utility>

#include "databases.h"
#include "journal.h"
#include "pages.h"

bool journal_start::read(DMA journal, std::uint32_t half_size, const reader& read) {
  for (int half : {0, 1}) {
    const DMA at = journal + DMA{half_size} * half;
    if (!read(at, &first[half], sizeof first[half]) ||
        !read(at + room_in_half(half_size), &settled[half], sizeof settled[half]))
      return false;
  }
  return true;
}

int journal_start::half() const {
  const auto begins = [&](int half) {
    const std::uint64_t n = first[half].number;
    return n == 1 || (n && settled[half ^ 1].last + 1 == n);
  };
  if (begins(0) != begins(1)) return begins(1);
  if (begins(0)) return first[1].number > first[0].number;
  // A power cut may have taken what was told of a half that has been begun anew since. Then reading begins
  // with the older half.
  const auto is_sound = [&](int half) { return first[half].check == check_of(first[half]); };
  const int older = first[0].number == 0 || (first[1].number != 0 && first[1].number < first[0].number);
  if (settled[0].last && settled[1].last && !is_sound(older ^ 1)) return -1;
  return first[older].bytes == 0 || is_sound(older) ? older : -1;
}

bool journal_half::read(disk_file file, DMA at, std::uint32_t count) {
  bytes.resize(count);
  return disk_read(file, at, bytes.data(), count) == count;
}

journal_entry journal_half::head(std::uint32_t at) const {
  journal_entry e{};
  if (holds(at, sizeof e)) std::memcpy(&e, &bytes[at], sizeof e);
  return e;
}

bool journal_half::has_head(std::uint32_t at, std::uint64_t n) const {
  const journal_entry e = head(at);
  return n && e.number == n && e.bytes && e.check == check_of(e);
}

bool journal_half::has_entry(std::uint32_t at, std::uint64_t n) const {
  if (!has_head(at, n)) return false;
  const journal_entry e = head(at);
  if (e.bytes == go_to_other_half) return true;
  return e.place || (holds(at + sizeof e, e.bytes) && sum_of(&bytes[at + sizeof e], e.bytes) == e.sum);
}

// What can still be read of a change ------------------------------------------------------------------------

void records_of_changes::add(const std::uint8_t* from, std::uint32_t bytes) {
  for (std::uint32_t done = 0; done + sizeof(journal_piece) <= bytes;) {
    journal_piece piece;
    std::memcpy(&piece, from + done, sizeof piece);
    const int at = piece.at & ~7;
    done += sizeof piece;
    if (!piece.count || at + piece.count > page_size || done + piece.count > bytes ||
        (DMA{piece.page} + 1) * page_size > file_size)
      return;
    std::vector<std::uint8_t>& page = pages[piece.page];
    if (page.empty()) {
      page.resize(page_size);
      read_page(piece.page, page.data());
    }
    std::memcpy(&page[at], from + done, piece.count);
    find_in(page.data(), at, at + piece.count);
    done += padded(piece.count);
  }
}

// Those that the bytes from `first` to `last` of a page belong to.
void records_of_changes::find_in(const std::uint8_t* page, int first, int last) {
  for (int at = 0; at < last && at + static_cast<int>(sizeof(record_head)) <= page_size; at += 2) {
    record_head h;
    std::memcpy(&h, page + at, sizeof h);
    const bool is_record = h.length >= least_record && at + h.length > first && h.length <= most_record &&
                           h.file && h.file <= most_tables && !h.unused && h.address >= first_position &&
                           !(h.address & 1) && h.address < file_size && (!h.values || h.values == sizeof h) &&
                           h.texts >= static_cast<int>(sizeof h) && h.texts < h.length;
    if (!is_record) continue;
    std::string text;
    for (int c = at + h.texts; c < page_size && page[c] && page[c] != 0xFF && text.size() < 40; ++c)
      text += static_cast<char>(page[c]);
    found.try_emplace(h.address, h.file, text);
  }
}

// Damage ----------------------------------------------------------------------------------------------------

static bool tell_damage(store& s) {
  if (!std::exchange(s.failed, true))
    report(alert::failure,
           "The newest changes of database %s are damaged.\rNobody can use it before they are mended:\r"
           "kelmar --mend %s",
           database_path(s.db), database_path(s.db));
  s.lost = true;
  return false;
}

bool is_still_whole(store& s, DMA at, std::uint64_t first, std::uint32_t used) {
  if (!s.bytes.bytes) return true;              // the station has a copy of its own
  constexpr std::uint32_t at_once = 256 << 10;  // fresh memory for all of it would cost more than the sums
  journal_half part;
  for (std::uint32_t from = 0, least = at_once; from < used;) {
    const std::uint32_t count = std::min(least, used - from);
    if (!part.read(s.file, at + from, count)) return false;
    std::uint32_t done = 0;
    for (; done < count && part.has_entry(done, first); ++first) done += room_of(part.head(done));
    const std::uint32_t needed = part.has_head(0, first) ? room_of(part.head(0)) : 0;
    if (!done && (needed <= count || needed > used - from)) return false;
    least = done ? at_once : needed;
    from += done;
  }
  return true;
}

// What broke off can't be told for certain from damage that also took the signs that the device had it, nor
// that anything stood there at all. So the user hears of every end that wasn't whole, and what can still be
// read there. That waits for a window, and for the names of the tables.
namespace {
constinit owner_lock dropped_lock;
std::map<mlDMA, lost_record> dropped;
std::atomic<int> dropped_from{0};  // the database

void note_dropped(store& s, const journal_half& half, bool whole, const std::vector<std::uint32_t>& later) {
  records_of_changes records{static_cast<DMA>(disk_size(s.file)),
                             [&](std::uint32_t number, std::uint8_t* to) {
                               disk_read(s.file, DMA{number} * page_size, to, page_size);
                               add_pieces(s, *s.older, number, to);
                               add_pieces(s, *s.current, number, to);
                             }};
  const auto add = [&](std::uint32_t at) {
    const journal_entry e = half.head(at);
    const std::uint32_t from = at + sizeof e;
    if (e.is_empty() || e.bytes == go_to_other_half) return;
    if (!e.place && half.holds(from, 1))
      records.add(&half.bytes[from], std::min<std::uint32_t>(e.bytes, half.bytes.size() - from));
  };
  if (!whole && half.head(s.tail).number == s.next) add(s.tail);
  for (const std::uint32_t at : later) add(at);
  const lock_scope hold(dropped_lock);
  dropped = std::move(records.found);
  dropped_from = s.db;
}
}

void tell_dropped() {
  constexpr int most_named = 20;
  const int db = dropped_from;
  if (!db || !get_global_record()->slots[db].dd_index[2] || current_pws()->has(flag::quiet)) return;
  if (!dropped_from.exchange(0)) return;
  std::map<mlDMA, lost_record> records;
  {
    const lock_scope hold(dropped_lock);
    records.swap(dropped);
  }
  std::string names;
  int named = 0;
  for (const auto& [address, r] : records)
    if (++named <= most_named) names += std::string("\r") + dadname(db, r.table, false) + " " + r.text;
  report(alert::failure, "Filing broke off in database %s.\rSee whether what was entered last is there%s%s",
         database_path(db), names.empty() ? "." : ". It was about:", names.c_str());
}

bool cut_off_end(store& s) {
  if (!s.next) return tell_damage(s);
  const DMA at = s.journal + DMA{s.half_size} * s.half;
  journal_half half;
  journal_entry other{};
  if (!half.read(s.file, at, room_in_half(s.half_size)) ||
      disk_read(s.file, s.journal + DMA{s.half_size} * (s.half ^ 1), &other, sizeof other) != sizeof other)
    return false;
  // Where only the empty entry behind it is damaged, the change itself is there.
  const journal_entry last = half.head(s.tail);
  const bool whole = !last.place && half.has_entry(s.tail, s.next);
  // Each entry tells which ones the device had when it was written.
  const auto needs_lost_one = [&](const journal_entry& e) {
    return e.number - 1 - e.loose >= s.next + whole;
  };
  const bool closed = other.number == s.next + 1 && !half.has_head(s.tail, s.next),
             went_on = other.number > s.next && other.check == check_of(other);
  const bool took_it = read_kept(s) >= s.next + whole;
  if (closed || (went_on && needs_lost_one(other)) || took_it) return tell_damage(s);
  std::vector<std::uint32_t> later;
  for (std::uint32_t from = s.tail + journal_slot; half.holds(from, sizeof(journal_entry));
       from += journal_slot) {
    const journal_entry e = half.head(from);
    const std::uint64_t n = e.number;
    if (n <= s.next || n - s.next > (from - s.tail) / journal_slot) continue;
    if (!half.has_head(from, n) && !e.tells_of_kept()) continue;
    if (needs_lost_one(e)) return tell_damage(s);
    later.push_back(from);
  }
  if (is_read_only(s.db)) return true;
  note_dropped(s, half, whole, later);
  const DMA end = at + s.tail + (whole ? room_of(last) : 0);
  // From the end on, so that a death in between leaves the same case.
  const journal_entry nothing{}, next{.number = s.next + whole};
  for (auto from = later.rbegin(); from != later.rend(); ++from)
    if (!store_write(s, at + *from, &nothing, sizeof nothing)) return false;
  if (!store_write(s, end, &next, sizeof next)) return false;
  s.torn = false;
  s.sole = 0;
  if (whole && read_journal(s) == news::failed) return false;
  return later.empty() || flush(s, s.file);
}

// The journal of a database: a change is one entry, written in one piece. format.md tells how stations follow
// each other through it and why it may break off anywhere.
#include "journal.h"
#include "alerts/alerts.h"
#include "databases.h"
#include "locks.h"
#include "pages.h"

std::uint64_t sum_of(const std::uint8_t* from, std::size_t bytes) {
  std::uint64_t a = 0x9E3779B97F4A7C15 ^ bytes, b = 0xC2B2AE3D27D4EB4F, word[4];
  for (; bytes >= 32; bytes -= 32, from += 32) {
    std::memcpy(word, from, 32);
    a = mixed(a ^ word[0], word[1] ^ 0xD6E8FEB86659FD93);
    b = mixed(b ^ word[2], word[3] ^ 0xA0761D6478BD642F);
  }
  for (; bytes; bytes -= 8, from += 8) {
    std::memcpy(word, from, 8);
    a = mixed(a ^ word[0], 0xE7037ED1A0B428DB);
  }
  return mixed(a ^ 0x8EBC6AF09C88C6E3, b);
}

namespace {
DMA half_at(const store& s, std::uint32_t half) { return s.journal + DMA{s.half_size} * half; }

journal_entry empty_entry(const store& s, std::uint64_t number) {
  const std::uint64_t kept = std::min(s.kept.load(), number - 1);
  journal_entry e{.number = number, .loose = std::min(number - 1 - kept, most_loose)};
  e.check = check_of(e);
  return e;
}

// The other half is about to be written over: what it held stands in its places.
void turn_over(store& s) {
  s.current->last = s.next;
  s.current->used = s.tail;
  s.half ^= 1;
  s.tail = 0;
  ++s.next;
  s.older.swap(s.current);
  if (s.current.use_count() != 1) {
    s.current = std::make_shared<generation>();
  } else {
    generation& g = *s.current;
    g.kept.clear();
    g.pieces.resize(1);
    for (std::uint32_t number : g.pages) g.chains[number] = {};
    g.pages.clear();
  }
  s.current->at = half_at(s, s.half);
  s.current->first = s.next;
  s.current->last = 0;
}

// Enters the pieces of an entry by page. Their bytes stay in the journal, at `place`, where the file can be
// seen as memory, and are copied where it can't.
template <class Each>
void keep_entry(store& s, const std::uint8_t* from, std::uint32_t bytes, DMA place, Each each) {
  generation& g = *s.current;
  if (g.pieces.capacity() < s.half_size / 128) g.pieces.reserve(s.half_size / 128);  // never copied
  std::uint64_t start = place;
  if (!place || !s.bytes.bytes) {
    start = in_memory + g.kept.size();
    g.kept.insert(g.kept.end(), from, from + bytes);
  }
  for (std::uint32_t done = 0; done + sizeof(journal_piece) <= bytes;) {
    journal_piece piece;
    std::memcpy(&piece, from + done, sizeof piece);
    done += sizeof piece;
    const auto n = static_cast<std::uint32_t>(g.pieces.size());
    const bool marked = piece.at & still_marked;
    piece.at &= ~7;
    g.pieces.push_back({0, piece.at, piece.count, start + done});
    if (piece.page >= g.chains.size()) g.chains.resize(piece.page + 1 + piece.page / 4);
    piece_chain& chain = g.chains[piece.page];
    if (chain.last) {
      g.pieces[chain.last].next = n;
    } else {
      chain.first = n;
      g.pages.push_back(piece.page);
    }
    chain.last = n;
    each(piece, from + done, marked);
    done += padded(piece.count);
  }
}

// Another station's change reaches the pages that this one keeps. The sum was right, so every piece is sound.
void take_over(store& s, const std::uint8_t* from, std::uint32_t bytes, DMA place) {
  keep_entry(s, from, bytes, place, [&](const journal_piece& piece, const std::uint8_t* now, bool marked) {
    page* p = piece.page < s.pages.size() ? s.pages[piece.page] : nullptr;
    if (!p) return;
    p->marked = p->marked && marked;
    if (p->valid < page_size)
      drop_page(s, piece.page);  // the file has grown
    else
      std::memcpy(p->bytes + piece.at, now, piece.count);
  });
}

// Bytes of the running half. The first look costs no call of the system where the file can be seen as memory;
// the more there is to read, the larger the pieces become.
struct ahead {
  store& s;
  std::uint32_t from = 0, bytes = 0, reads = 0;
  const std::uint8_t* at(std::uint32_t offset, std::uint32_t count) {
    if (offset < from || offset + count > from + bytes) {
      if (offset + count > room_in_half(s.half_size)) return nullptr;
      const std::uint32_t want = std::max(count, std::min(reads * 8192, 1u << 20));
      bytes = std::min(want, room_in_half(s.half_size) - offset);
      from = offset;
      if (s.read_ahead.size() < bytes) s.read_ahead.resize(bytes);
      const bool viewed =
          !reads++ && view_read(s.bytes, half_at(s, s.half) + offset, s.read_ahead.data(), bytes);
      if (!viewed && store_read(s, half_at(s, s.half) + offset, s.read_ahead.data(), bytes) != bytes)
        return nullptr;
    }
    return s.read_ahead.data() + (offset - from);
  }
};

enum class found { nothing, torn, change, other_half, lost, failed };

found read_entry(store& s, ahead& journal) {
  const std::uint8_t* place = journal.at(s.tail, sizeof(journal_entry));
  if (!place) return found::failed;
  journal_entry e;
  std::memcpy(&e, place, sizeof e);
  if (e.number != s.next) return s.joining ? found::torn : found::lost;
  if (e.is_empty()) {
    if (s.joining && e.tells_of_kept()) note_kept(s, e.number - 1 - e.loose);
    return found::nothing;
  }
  if (e.check != check_of(e)) return found::torn;
  if (e.bytes == go_to_other_half) {
    turn_over(s);
    journal.bytes = 0;
    s.unsettled = false;
    return found::other_half;
  }
  // The entry counts once the empty one behind it stands.
  const std::uint32_t room = room_of(e);
  if (room > s.half_size || s.tail + room + sizeof e > room_in_half(s.half_size)) return found::torn;
  const std::uint8_t* all = journal.at(s.tail, room + sizeof e);
  if (!all) return found::failed;
  journal_entry behind;
  std::memcpy(&behind, all + room, sizeof behind);
  if (behind.number != s.next + 1) return found::torn;
  if (!e.place) {
    if (sum_of(all + sizeof e, e.bytes) != e.sum) return found::torn;
    take_over(s, all + sizeof e, e.bytes, half_at(s, s.half) + s.tail + sizeof e);
  } else {
    std::vector<std::uint8_t> elsewhere(e.bytes);
    const bool there = store_read(s, e.place, elsewhere.data(), e.bytes) == e.bytes &&
                       sum_of(elsewhere.data(), e.bytes) == e.sum;
    const bool settled = behind.bytes == go_to_other_half && behind.check == check_of(behind);
    if (there)
      take_over(s, elsewhere.data(), e.bytes, 0);
    else if (!settled)  // it didn't survive a power failure
      return s.joining ? found::torn : found::lost;
    else if (!s.joining)
      return found::lost;
    s.unsettled = true;
  }
  s.tail += room;
  ++s.next;
  note_kept(s, e.number - 1 - std::min<std::uint64_t>(e.loose, e.number - 1));
  return found::change;
}

// While this station stood still over an entry, the others went round the journal: what it has read of it is
// partly a later one. A half that is begun anew gets its first entry before all else.
bool is_outrun(store& s) {
  std::uint64_t first = 0;
  return store_read(s, half_at(s, s.half), &first, sizeof first) == sizeof first && first != s.current->first;
}

news follow(store& s) {
  ahead journal{s};
  for (news result = news::none;; result = news::some) {
    found entry = read_entry(s, journal);
    if (entry == found::torn && !s.joining && is_outrun(s)) entry = found::lost;
    s.torn = entry == found::torn;
    switch (entry) {
      case found::nothing:
      case found::torn: return result;
      case found::lost: s.next = 0; return news::some;
      case found::failed: return news::failed;
      default: break;
    }
  }
}

// Reads the whole journal: when the database is opened, and after a long sleep. An end that isn't whole is
// read again when nobody can be writing there.
news join(store& s) {
  const bool held = holds_lock_for_change(s.db);
  bool alone = held;
  s.lost = false;
  news result = news::none;
  for (int tries = 0; result == news::none && tries < 50; ++tries) {
    forget_pages(s);
    s.older = std::make_shared<generation>();
    s.current = std::make_shared<generation>();
    s.unsettled = false;
    journal_start start;
    const auto by_store = [&](DMA at, void* to, std::size_t n) {
      return store_read(s, at, to, n) == static_cast<std::int64_t>(n);
    };
    if (!start.read(s.journal, s.half_size, by_store)) {
      result = news::failed;
      break;
    }
    const int half = start.half();
    s.half = half > 0;
    s.tail = 0;
    s.next = half < 0 ? 0 : start.first[half].number;
    s.kept = s.next ? s.next - 1 : 0;  // what stands in its places
    s.current->at = half_at(s, s.half);
    s.current->first = s.next;
    s.joining = true;
    const news read = s.next ? follow(s) : news::some;
    s.joining = false;
    if (read == news::failed || (s.next && !s.torn)) {
      result = read == news::failed ? read : news::some;
    } else if (alone) {
      result = cut_off_end(s) ? news::some : news::failed;
    } else {
      alone = try_lock_for_change(s.db, 1);
    }
  }
  if (alone && !held) unlock_after_change(s.db);
  if (result == news::none) result = s.next ? news::some : news::failed;  // somebody holds the whole database
  if (!is_far(s)) {  // there each write tells its own failure
    note_kept(s, std::min(read_kept(s), s.next ? s.next - 1 : 0));
    if (s.new_handle) s.unsure = s.next && s.kept < s.next - 1;
  }
  if (result != news::failed) s.new_handle = false;
  return result;
}

bool find_journal(store& s) {
  std::uint64_t place = 0;
  std::uint32_t size = 0;
  if (store_read(s, offsetof(file_header, journal), &place, sizeof place) != sizeof place) return false;
  if (!place) return true;
  if (store_read(s, offsetof(file_header, journal_size), &size, sizeof size) != sizeof size) return false;
  const std::int64_t end = disk_size(s.file);
  if (place % page_size || size < page_size || size % page_size || end < 0 || place > last_position ||
      place + 2 * std::uint64_t{size} > static_cast<std::uint64_t>(end)) {
    s.damaged = true;
    return false;
  }
  s.journal = place;
  s.half_size = size;
  s.next = 0;
  return true;
}
}

news read_journal(store& s) {
  if (!s.shared) return news::none;
  const std::uint32_t sole = sole_use(s.file);
  const bool has_place = s.next || !s.journal;  // else the journal is read anew, also by who is alone
  if (sole && sole == s.sole && has_place) return news::none;
  if (!s.journal && !find_journal(s)) return news::failed;
  news result = news::none;
  if (s.journal) {
    if (s.next) result = follow(s);
    if (!s.next && result != news::failed) result = join(s);
  }
  s.sole = result == news::failed ? 0 : sole;
  return result;
}

// The journal's place is cut at the high-water mark by the first change. The header names it when it is
// ready.
bool make_journal(store& s) {
  file_header header;
  if (store_read(s, 0, &header, sizeof header) != sizeof header) return false;
  const DMA place = (header.high_water + page_size - 1) / page_size * page_size;
  const std::uint64_t end = place + 2 * DMA{half_bytes};
  if (end + page_size > header.allocated) {
    if (!disk_reserve(s.file, end + page_size)) {
      report_no_room(database_path(s.db));
      return false;
    }
    header.allocated = std::max<std::uint64_t>(disk_size(s.file), end + page_size);
  }
  const std::uint8_t nothing[journal_slot] = {};
  for (DMA at : {place + room_in_half(half_bytes), place + half_bytes, end - journal_slot})
    if (!store_write(s, at, nothing, sizeof nothing)) return false;
  const journal_entry first{.number = 1};
  if (!store_write(s, place, &first, sizeof first)) return false;
  header.journal = place;
  header.journal_size = half_bytes;
  header.high_water = end;
  if (!store_write(s, 0, &header, sizeof header)) return false;
  forget_pages(s);
  return find_journal(s) && join(s) != news::failed;
}

// Bringing pages to their places ----------------------------------------------------------------------------

namespace {
// The half that a generation was written to. Its first entry is the generation's own and never read from the
// file: a station that died while turning over has left the number of the next one there.
struct half_of_journal {
  disk_file file;
  DMA at;
  std::uint32_t size;
  std::uint64_t first, last;  // entries
  std::uint32_t used;
  bool is_far;
  std::uint32_t slept_before = slept_ms();

  // Others may have gone round the whole journal while this computer slept: its old pages must not come back,
  // nor its old note that they are in their places.
  bool may_write() const { return !is_far || !has_slept_since(slept_before); }

  enum class state { open, settled, unknown };
  state look() const {
    std::uint64_t now = 0, done = 0;
    if (disk_read(file, at, &now, sizeof now) != sizeof now ||
        disk_read(file, at + room_in_half(size), &done, sizeof done) != sizeof done)
      return state::unknown;
    if (done == first || (done > first && now > first)) return state::settled;  // the second: long since
    return now == first && done < first ? state::open : state::unknown;
  }
  bool note_settled() const {
    const settled_entries all{first, last};
    return may_write() && disk_write(file, at + room_in_half(size), &all, sizeof all) == sizeof all;
  }
  // For those who have to wait until it is done.
  void note_settler() const {
    char name[settler_bytes] = {};
    std::snprintf(name, sizeof name, "%s", get_global_record()->user_name);
    disk_write(file, at + room_in_half(size) + settler_at, name, sizeof name);
  }
  std::string settler() const {
    char name[settler_bytes + 1] = {};
    disk_read(file, at + room_in_half(size) + settler_at, name, settler_bytes);
    return name;
  }
};
half_of_journal half_of(const store& s, const generation& g) {
  return {s.file, g.at, s.half_size, g.first, g.last, g.used, is_far(s)};
}

// Whoever files meanwhile waits until the device has all that was written to the file. So it is given these
// pages as they come, and not thousands of them at the end.
bool write_pages(store& s, const half_of_journal& half, const generation& g) {
  const disk_file file = s.file;
  std::vector<std::uint32_t> numbers = g.pages;
  std::sort(numbers.begin(), numbers.end());

  constexpr std::size_t at_once = 64;
  std::vector<std::uint8_t> run(at_once * page_size);
  for (std::size_t n = 0, given = 0; n < numbers.size();) {
    const std::uint32_t from = numbers[n];
    std::size_t count = 1;
    while (n + count < numbers.size() && count < at_once && numbers[n + count] == from + count) ++count;
    const std::int64_t bytes = disk_read(file, DMA{from} * page_size, run.data(), count * page_size);
    if (bytes <= static_cast<std::int64_t>((count - 1) * page_size)) return false;
    for (std::size_t i = 0; i < count; ++i)
      if (!add_pieces(s, g, numbers[n + i], &run[i * page_size])) return false;
    if (!half.may_write() ||
        disk_write(file, DMA{from} * page_size, run.data(), static_cast<std::size_t>(bytes)) != bytes)
      return false;
    n += count;
    if (n - given < at_once) continue;
    disk_begin_flush(file);
    given = n;
  }
  return true;
}

// The device gets once more those entries of a half that it isn't known to have. Nobody may write that half
// over meanwhile: so this is done within a change, or while no other station can bring the journal to its
// places. In the second case others may be writing behind the last entry.
bool write_entries_again(store& s, disk_file file, const generation& g) {
  const std::uint32_t used = g.last ? g.used : s.tail;
  const std::uint64_t kept = s.kept;
  journal_half half;
  if (!half.read(file, g.at, used + sizeof(journal_entry))) return false;
  std::uint32_t from = 0, at = 0;
  for (std::uint64_t n = g.first; at < used; ++n) {
    const journal_entry e = half.head(at);
    const bool is_kept = n <= kept;
    bool whole = is_kept ? half.has_head(at, n) : half.has_entry(at, n);
    if (whole && !is_kept && e.place) {
      std::vector<std::uint8_t> elsewhere(e.bytes);
      whole = disk_read(file, e.place, elsewhere.data(), e.bytes) == e.bytes &&
              sum_of(elsewhere.data(), e.bytes) == e.sum;
      if (whole && disk_write(file, e.place, elsewhere.data(), e.bytes) != e.bytes) return false;
    }
    if (!whole) {  // what the device has dropped has left the system's memory too
      s.doubtful = true;
      return false;
    }
    at += room_of(e);
    if (is_kept) from = at;
  }
  const bool ends_here = g.last || holds_lock_for_change(s.db);
  const std::size_t bytes = (ends_here ? half.bytes.size() : used) - from;
  return disk_write(file, g.at + from, &half.bytes[from], bytes) == static_cast<std::int64_t>(bytes);
}

// Before pages are written over, the device must have the journal: only that can bring their former bytes
// back. Before the journal is written over, it must have the pages.
bool bring_to_places(store& s, const half_of_journal& half, const generation& g) {
  const std::uint32_t failures = s.failures;  // the device may tell one to another thread
  const auto is_kept = [&] { return flush(s, half.file) && s.failures == failures; };
  return (!may_lack_entries(s) || write_entries_again(s, half.file, g)) && is_kept() &&
         write_pages(s, half, g) && is_kept() && half.note_settled();
}

// One station does this at a time. What has been damaged in the journal meanwhile must not reach the pages:
// the next look reads all of it, and tells.
//
// `ms`: how long to wait for another station that does it, which may stand still.
bool settle(store& s, const half_of_journal& half, const generation& g, int ms) {
  using enum half_of_journal::state;
  if (!half.first || half.look() == settled) return true;  // 0: it was, when the station joined
  if (!lock_range(half.file, lock_position + settling_key, 1, ms)) return false;
  half.note_settler();
  const auto state = half.look();
  const bool whole = state != open || is_still_whole(s, half.at, half.first, half.used);
  const bool done = state == settled || (state == open && whole && bring_to_places(s, half, g));
  if (!whole) s.doubtful = true;
  unlock_range(half.file, lock_position + settling_key, 1);
  return done;
}

// Another station is bringing the other half to its places.
bool other_half_is_held(const store& s) {
  return s.older->first && half_of(s, *s.older).look() != half_of_journal::state::settled &&
         !wait_for_range(s.file, lock_position + settling_key, 1, 0);
}

// The journal goes on in its other half. That half first gets its empty entry: were it to keep an old one, a
// power failure could bring that back.
bool go_on_in_other_half(store& s) {
  if (!settle_closed_half(s)) return false;
  const journal_entry first = empty_entry(s, s.next + 1);
  journal_entry e = empty_entry(s, s.next);
  e.bytes = go_to_other_half;
  e.check = check_of(e);
  if (!store_write(s, half_at(s, s.half ^ 1), &first, sizeof first) ||
      !store_write(s, half_at(s, s.half) + s.tail, &e, sizeof e))
    return false;
  turn_over(s);
  return true;
}

struct settling {
  store& s;
  half_of_journal half;
  std::shared_ptr<const generation> pages;
};
void settle_in_background(void* given) {
  std::unique_ptr<settling> job(static_cast<settling*>(given));
  settle(job->s, job->half, *job->pages,
         5000);  // a failure is found, and told, when the half is needed again
  job->pages = nullptr;
  store& s = job->s;
  --s.settlers;
  wake(&s.settlers);
}
}

void start_settling(store& s) {
  s.settle = false;
  auto* job = new settling{s, half_of(s, *s.older), s.older};
  ++s.settlers;
  if (start_thread("journal", settle_in_background, job)) return;
  --s.settlers;
  delete job;
}

void wait_for_settlers(store& s) {
  wait_until(&s.settlers, [&] { return s.settlers == 0; });
}

// Once behind the last entry and once where the next page begins: what damages the end of an entry mostly
// reaches the bytes behind it as well.
void tell_of_kept(store& s) {
  journal_entry next = empty_entry(s, s.next);
  next.place = kept_mark;
  next.check = check_of(next);
  std::uint8_t both[page_size + sizeof next] = {};
  std::memcpy(both, &next, sizeof next);
  std::uint32_t bytes = page_size - s.tail % page_size + sizeof next;
  if (s.tail + bytes > room_in_half(s.half_size))
    bytes = sizeof next;
  else
    std::memcpy(both + bytes - sizeof next, &next, sizeof next);
  disk_write(s.file, half_at(s, s.half) + s.tail, both, bytes);
}

static DMA place_of_kept(const store& s) { return s.journal + room_in_half(s.half_size) + kept_at; }

std::uint64_t read_kept(store& s) {
  kept_entries kept{};
  return view_read(s.bytes, place_of_kept(s), &kept, sizeof kept) && kept.is_sound() ? kept.last : 0;
}

void tell_kept(store& s, disk_file file, std::uint64_t entry) {
  if (read_kept(s) >= entry) return;  // another station has told of later ones
  const kept_entries kept{entry, kept_entries::check_of(entry)};
  disk_write(file, place_of_kept(s), &kept, sizeof kept);
}

bool write_journal_again(store& s) {
  if (!s.next || s.kept >= s.next - 1) return true;
  const bool older_too = s.older->first && s.kept < s.older->last &&
                         half_of(s, *s.older).look() != half_of_journal::state::settled;
  return (!older_too || write_entries_again(s, s.file, *s.older)) &&
         write_entries_again(s, s.file, *s.current);
}

bool settle_closed_half(store& s) { return settle(s, half_of(s, *s.older), *s.older, 60'000); }

bool must_wait_for_other_half(const store& s) {
  return s.journal && s.tail > s.half_size / 64 * 63 && other_half_is_held(s);
}

std::string name_of_settler(int db) {
  store* s = store_of(db);
  if (!s) return "";
  const lock_scope hold(s->lock);
  return s->journal ? half_of(*s, *s->older).settler() : "";
}

bool close_half(store& s) {
  if (s.tail && !go_on_in_other_half(s)) return false;
  s.settle = true;
  return true;
}

bool settle_journal(store& s) {
  if (!settle_closed_half(s) || !bring_to_places(s, half_of(s, *s.current), *s.current) ||
      !go_on_in_other_half(s) || !half_of(s, *s.older).note_settled())
    return false;
  s.unsettled = false;
  return true;
}

// With random bytes in its header a database would write new records over others. Never 0.
std::uint64_t sum_of_header(const file_header& h) {
  const auto* bytes = reinterpret_cast<const std::uint8_t*>(&h);
  constexpr std::size_t at = offsetof(file_header, sum), behind = at + sizeof h.sum;
  return mixed(sum_of(bytes, at), sum_of(bytes + behind, sizeof h - behind)) | 1;
}

// Writing an entry ------------------------------------------------------------------------------------------

// The bytes in which two states of a page differ. A few equal bytes between them go along: a piece of its own
// costs every station more.
static void add_pieces(std::vector<std::uint8_t>& entry, const page& p) {
  constexpr int gap = 48;
  const int end = p.last;
  auto word = [&](const std::uint8_t* of, int at) {
    std::uint64_t w;
    std::memcpy(&w, of + at, 8);
    return w;
  };
  for (int at = p.first & ~7; at < end;) {
    while (at < end && word(p.bytes, at) == word(p.changed, at)) at += 8;
    if (at >= end) return;
    const int from = at;
    int to = at + 8;
    for (at = to; at < end && at <= to + gap; at += 8)
      if (word(p.bytes, at) != word(p.changed, at)) to = at + 8;
    const journal_piece piece{p.number, static_cast<std::uint16_t>(p.marked ? from | still_marked : from),
                              static_cast<std::uint16_t>(to - from)};
    const auto* head = reinterpret_cast<const std::uint8_t*>(&piece);
    entry.insert(entry.end(), head, head + sizeof piece);
    entry.insert(entry.end(), p.changed + from, p.changed + to);
    at = to;
  }
}

static bool write_in_place(store& s) {
  for (page* p : s.touched) {
    if (!p->changed) continue;
    if (!store_write(s, DMA{p->number} * page_size + p->first, p->changed + p->first, p->last - p->first))
      return false;
    std::swap(p->bytes, p->changed);
  }
  return true;
}

// It is undone and tried again when the other half is free. The others needn't wait for that.
static bool gives_way(const store& s) {
  joint_change* const joint = change_of(s.db);
  if (!joint || !other_half_is_held(s)) return false;
  joint->failed = true;
  joint->busy = settling_key;
  joint->busy_db = s.db;
  return true;
}

static void sum_up_header(page& first) {
  auto& header = *reinterpret_cast<file_header*>(first.changed);
  header.sum = sum_of_header(header);
  first.last = std::max<std::uint16_t>(first.last, offsetof(file_header, sum) + sizeof header.sum);
  first.first = std::min<std::uint16_t>(first.first, offsetof(file_header, sum));
}

// What is too large for the journal goes behind everything that the change uses. 0: there is no room.
static DMA write_elsewhere(store& s, std::size_t bytes) {
  const page* first = fetch_page(s, 0);
  if (!first) return 0;
  const auto* header = reinterpret_cast<const file_header*>(first->changed ? first->changed : first->bytes);
  const DMA place = (header->high_water + page_size - 1) / page_size * page_size;
  const std::int64_t size = disk_size(s.file);
  const std::uint64_t end = place + (bytes + page_size - 1) / page_size * page_size;
  const bool has_room = size >= 0 && (end <= static_cast<std::uint64_t>(size) || disk_reserve(s.file, end));
  return has_room && store_write(s, place, s.entry.data() + sizeof(journal_entry), bytes) ? place : 0;
}

// A full drive may refuse every write, also over what stands there, as file systems with snapshots do. Unless
// the entry stands there whole all the same, nobody finds it, and the user can be asked for room.
static bool has_refused(const store& s, const journal_entry& e) {
  const joint_change* const joint = change_of(s.db);
  journal_half written;
  return joint && joint->out_of_room && written.read(s.file, half_at(s, s.half) + s.tail, room_of(e)) &&
         !written.has_entry(0, e.number);
}

bool append_change(store& s) {
  if (!s.shared) return write_in_place(s);
  s.entry.resize(sizeof(journal_entry));
  if (page* first = s.pages[0]; first && first->changed) sum_up_header(*first);
  for (page* p : s.touched)
    if (p->changed) add_pieces(s.entry, *p);
  const std::size_t bytes = s.entry.size() - sizeof(journal_entry);
  if (!bytes) return true;
  if (bytes > 1u << 30) return false;

  journal_entry e{.number = s.next,
                  .sum = sum_of(s.entry.data() + sizeof e, bytes),
                  .bytes = static_cast<std::uint32_t>(bytes)};
  if (bytes + 4 * journal_slot > s.half_size) {
    e.place = write_elsewhere(s, bytes);
    if (!e.place) return false;
  }
  if (s.tail + room_of(e) + sizeof e > room_in_half(s.half_size)) {
    if (gives_way(s) || !go_on_in_other_half(s)) return false;
    s.settle = true;
    e.number = s.next;
  }
  e.loose = empty_entry(s, e.number).loose;
  e.check = check_of(e);
  std::memcpy(s.entry.data(), &e, sizeof e);
  const std::uint32_t room = room_of(e);
  const journal_entry behind{.number = s.next + 1};
  std::vector<std::uint8_t> head;
  std::vector<std::uint8_t>& out = e.place ? head : s.entry;
  if (e.place) head.assign(s.entry.begin(), s.entry.begin() + sizeof e);
  out.resize(room + sizeof behind);
  std::memcpy(out.data() + room, &behind, sizeof behind);
  if (!store_write(s, half_at(s, s.half) + s.tail, out.data(), out.size())) {
    // Nobody may find it whole after all.
    const journal_entry none{.number = s.next};
    joint_change* const joint = change_of(s.db);
    if (!store_write(s, half_at(s, s.half) + s.tail, &none, sizeof none) && joint && !has_refused(s, e))
      joint->unanswered = {.half = half_at(s, s.half),
                           .first = s.current->first,
                           .at = s.tail,
                           .bytes = static_cast<std::uint32_t>(out.size()),
                           .number = e.number,
                           .check = e.check};
    return false;
  }
  const DMA place = e.place ? 0 : half_at(s, s.half) + s.tail + sizeof e;
  s.tail += room;
  ++s.next;
  s.among_others = s.written && s.written + 1 != e.number;
  s.written = e.number;

  for (page* p : s.touched)
    if (p->changed) std::swap(p->bytes, p->changed);
  keep_entry(s, s.entry.data() + sizeof e, static_cast<std::uint32_t>(bytes), place,
             [](const journal_piece&, const std::uint8_t*, bool) {});
  if (e.place) {
    s.unsettled = true;
    settle_journal(s);  // else the next change does it
  }
  return true;
}

answer find_answer(store& s, const unanswered_write& w) {
  const lock_scope hold(s.lock);
  std::uint64_t first = 0;
  journal_half written;
  const bool was_read = disk_read(s.file, w.half, &first, sizeof first) == sizeof first &&
                        written.read(s.file, w.half + w.at, w.bytes);
  if (!was_read || first != w.first) return answer::unknown;
  const bool counts = s.next > w.number;  // it is whole, and so is what tells its end
  if (!counts || !written.has_entry(0, w.number) || written.head(0).check != w.check) return answer::lacks_it;
  return answer::has_it;
}

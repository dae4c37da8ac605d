// Pages of a database in memory: kept as long as there is room, read from the file when needed.
#include "pages.h"

#include <cerrno>

#include "platform/heaps.h"

namespace {
constexpr std::size_t most_pages = 32768;  // of a database: 128 MB

constexpr int frames_at_once = 512;
constinit owner_lock frames_lock;
std::uint8_t* free_frames = nullptr;  // linked through their first bytes

void put_frame(std::uint8_t* frame) {
  std::memcpy(frame, &free_frames, sizeof free_frames);
  free_frames = frame;
}

// Gives up a page that wasn't used lately. Pages of the running look and change stay, even if there are more
// than there is room for; also those that the change has written and taken back, since its end goes through
// them.
void make_room(store& s) {
  const std::size_t room = most_pages + s.touched.size();
  for (std::size_t tries = 0; s.kept_pages.size() >= room && tries < 2 * room; ++tries) {
    if (s.hand >= s.kept_pages.size()) s.hand = 0;
    page* p = s.kept_pages[s.hand];
    if (p->used == s.turn || p->touched) {
      ++s.hand;
    } else if (p->recent) {
      p->recent = false;
      ++s.hand;
    } else {
      drop_page(s, p->number);
    }
  }
}
}

std::uint8_t* take_frame() {
  lock_scope hold(frames_lock);
  if (!free_frames) {
    auto* many = static_cast<std::uint8_t*>(cache_memory(frames_at_once * page_size));
    if (!many) return nullptr;
    for (int n = 0; n < frames_at_once; ++n) put_frame(many + n * page_size);
  }
  std::uint8_t* frame = free_frames;
  std::memcpy(&free_frames, frame, sizeof free_frames);
  return frame;
}

void free_frame(std::uint8_t* frame) {
  if (!frame) return;
  lock_scope hold(frames_lock);
  put_frame(frame);
}

void drop_page(store& s, std::uint32_t number) {
  page* p = number < s.pages.size() ? s.pages[number] : nullptr;
  if (!p) return;
  s.pages[number] = nullptr;
  auto place = p->place;
  s.kept_pages[place] = s.kept_pages.back();
  s.kept_pages[place]->place = place;
  s.kept_pages.pop_back();
  free_frame(p->bytes);
  free_frame(p->changed);
  delete p;
}

void forget_pages(store& s) {
  while (!s.kept_pages.empty()) drop_page(s, s.kept_pages.back()->number);
  s.joined.clear();
}

// A change larger than the journal lays its bytes there without telling anybody. A page kept from before
// would no longer be what the file holds, and a change only names the bytes that differ from it.
void forget_unused_pages(store& s) {
  const page* first = s.pages.empty() ? nullptr : s.pages[0];
  if (!first) return;
  const DMA high_water = reinterpret_cast<const file_header*>(first->bytes)->high_water;
  for (; s.highest && DMA{s.highest} * page_size >= high_water; --s.highest) drop_page(s, s.highest);
}

// The header and the roots of indexes have a piece in nearly every entry, all over the journal. Only those
// are fetched that later ones haven't written over.
bool add_pieces(store& s, const generation& g, std::uint32_t number, std::uint8_t* page) {
  thread_local std::vector<const kept_piece*> chain;
  chain.clear();
  for (std::uint32_t n = number < g.chains.size() ? g.chains[number].first : 0; n; n = g.pieces[n].next)
    chain.push_back(&g.pieces[n]);
  std::uint8_t written[page_size / 8] = {};  // pieces are made of whole words
  for (auto piece = chain.rbegin(); piece != chain.rend(); ++piece) {
    std::uint8_t* const words = written + (*piece)->at / 8;
    if (std::memchr(words, 0, ((*piece)->count + 7) / 8))
      std::memset(words, 1, (*piece)->count / 8);
    else
      *piece = nullptr;
  }
  for (const kept_piece* needed : chain) {
    if (!needed) continue;
    const kept_piece& piece = *needed;
    if (piece.bytes >= in_memory)
      std::memcpy(page + piece.at, g.kept.data() + (piece.bytes - in_memory), piece.count);
    else if (!view_read(s.bytes, piece.bytes, page + piece.at, piece.count))
      return false;
  }
  return true;
}

// Whether the others have gone round the journal, so that it no longer holds what add_pieces took from there.
// Not while this station changes the file: all others wait.
static bool is_written_over(store& s, const generation& g) {
  std::uint64_t first = 0;
  return !s.changing && !g.pages.empty() && s.bytes.bytes &&
         !(view_read(s.bytes, g.at, &first, sizeof first) && first == g.first);
}

// Over a page as it stands in the file: what the journal has for it.
static bool add_journal(store& s, std::uint32_t number, std::uint8_t* to) {
  for (const generation* g : {s.older.get(), s.current.get()}) {
    if (!add_pieces(s, *g, number, to)) {
      fail_reading(s, g->at, EIO);
      return false;
    }
    if (is_written_over(s, *g)) s.next = 0;  // the journal is read anew, and the look runs again
  }
  return true;
}

bool fill_page(store& s, std::uint32_t number, std::uint8_t* to, std::uint16_t& valid) {
  const std::int64_t got = store_read(s, DMA{number} * page_size, to, page_size);
  if (got <= 0) return false;
  std::memset(to + got, 0, page_size - got);
  valid = number == 0 ? page_size : static_cast<std::uint16_t>(got);
  return add_journal(s, number, to);
}

static page* keep_page(store& s, std::uint32_t number, std::uint8_t* frame, std::uint16_t valid) {
  make_room(s);
  if (number >= s.pages.size()) s.pages.resize(number + 1 + number / 4);
  auto* p = new page{};
  p->number = number;
  p->place = static_cast<std::uint32_t>(s.kept_pages.size());
  p->used = s.turn;
  p->valid = valid;
  p->recent = true;
  p->bytes = frame;
  s.kept_pages.push_back(p);
  s.highest = std::max(s.highest, number);
  return s.pages[number] = p;
}

// Over a network 16 pages come as quickly as one, and records that are read together mostly lie together.
static void fetch_neighbours(store& s, std::uint32_t number) {
  constexpr std::uint32_t at_once = 16;
  static thread_local std::vector<std::uint8_t> all(at_once * page_size);
  const std::uint32_t first = number / at_once * at_once;
  const std::int64_t got = store_read(s, DMA{first} * page_size, all.data(), all.size());
  for (std::uint32_t n = 0; (n + 1) * std::int64_t{page_size} <= got; ++n) {
    if (first + n < s.pages.size() && s.pages[first + n]) continue;
    std::uint8_t* frame = take_frame();
    if (!frame) return;
    std::memcpy(frame, all.data() + n * page_size, page_size);
    if (add_journal(s, first + n, frame))
      keep_page(s, first + n, frame, page_size);
    else
      free_frame(frame);
  }
}

page* fetch_page(store& s, std::uint32_t number) {
  if (s.unreadable) return nullptr;
  if (number < s.pages.size() && s.pages[number]) {
    page* p = s.pages[number];
    p->used = s.turn;
    p->recent = true;
    return p;
  }
  s.loaded = true;
  if (is_far(s)) {
    fetch_neighbours(s, number);
    if (number < s.pages.size() && s.pages[number]) return s.pages[number];
  }
  std::uint8_t* frame = take_frame();
  if (!frame) return nullptr;
  std::uint16_t valid = 0;
  if (!fill_page(s, number, frame, valid)) {
    free_frame(frame);
    return nullptr;
  }
  return keep_page(s, number, frame, valid);
}

const std::uint8_t* view::bytes(DMA at, int count) {
  if (!of || count < 0 || at > last_position) return nullptr;
  const std::uint32_t in = at % page_size;
  if (in + count <= page_size) {
    page* p = fetch_page(*of, static_cast<std::uint32_t>(at / page_size));
    if (!p || in + count > p->valid) return nullptr;
    return (p->changed ? p->changed : p->bytes) + in;
  }
  if (count > most_record) return nullptr;
  std::unique_ptr<std::uint8_t[]> joined(new (std::nothrow) std::uint8_t[count]);
  if (!joined || !read(at, count, joined.get())) return nullptr;
  of->joined.push_back(std::move(joined));
  return of->joined.back().get();
}

bool* view::mark(DMA at) {
  page* p = of && at % page_size == 0 ? fetch_page(*of, static_cast<std::uint32_t>(at / page_size)) : nullptr;
  return p ? &p->marked : nullptr;
}

bool view::read(DMA at, int count, void* out) {
  if (!of || count < 0 || at > last_position) return false;
  for (auto* to = static_cast<std::uint8_t*>(out); count > 0;) {
    const int in = at % page_size, now = std::min(count, page_size - in);
    const std::uint8_t* from = bytes(at, now);
    if (!from) return false;
    std::memcpy(to, from, now);
    to += now;
    at += now;
    count -= now;
  }
  return true;
}

bool view::write(DMA at, int count, const void* in) {
  if (!of || !of->changing || of->spoiled) return false;
  store& s = *of;
  if (count < 0 || at + count > last_position) {
    s.spoiled = true;
    return false;
  }
  const auto* from = static_cast<const std::uint8_t*>(in);
  while (count > 0) {
    const int first = at % page_size, now = std::min(count, page_size - first);
    page* p = fetch_page(s, static_cast<std::uint32_t>(at / page_size));
    const bool there = p && first + now <= p->valid;
    const bool keep = there && s.savepoint && p->saved < s.savepoint;
    std::uint8_t* copy = !there ? nullptr : p->changed ? p->changed : take_frame();
    std::uint8_t* before = keep && p->changed ? take_frame() : nullptr;
    if (!copy || (keep && p->changed && !before)) {
      s.spoiled = true;
      return false;
    }

    if (keep) {
      if (before) std::memcpy(before, copy, page_size);
      s.saved.push_back({p, before, p->saved, p->first, p->last});
      p->saved = s.savepoint;
    }
    if (copy != p->changed) {
      std::memcpy(copy, p->bytes, page_size);
      p->changed = copy;
      p->first = page_size;
      p->last = 0;
      if (!p->touched) s.touched.push_back(p);
      p->touched = true;
    }
    std::memcpy(copy + first, from, now);
    p->marked = false;
    p->first = std::min<int>(p->first, first);
    p->last = std::max<int>(p->last, first + now);
    from += now;
    at += now;
    count -= now;
  }
  return true;
}

void view::let_go() {
  if (!of) return;
  ++of->turn;
  of->joined.clear();
}

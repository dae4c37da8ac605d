// Searching an index with a pattern.
#include "index_tree.h"
#include "key_range.h"
#include "keyin/keyin.h"
#include "record.h"
#include "trace_frame.h"

namespace {
// The constructor lays the wanted key out in `want` and finds how much of it is fixed; the two
// tests compare keys with it. It keeps references, so the search must outlive it.
struct pattern {
  const wildcard_search& search;
  const index_data& index;
  int text_segment = 0, text_at = 0, text_bytes = 0;
  bool wild = false;
  int fixed = 0;                 // bytes of the key before the first wildcard
  std::uint8_t start[256] = {};  // the smallest key that may match
  std::uint8_t want[256] = {};   // the key with its wildcards

  explicit pattern(const wildcard_search& s) : search(s), index(index_of(s.index)) {
    // Adds up the bytes before the first text segment: a number of 4 bytes in front gives
    // text_segment 2 and text_at 4. A length of 0 ends the list.
    for (int n = 1; n <= static_cast<int>(std::size(index.segments)) && index.segments[n - 1].length; n++) {
      const index_segment& segment = index.segments[n - 1];
      if ((segment.type & segment_type::kind) == segment_type::text) {
        text_segment = n;
        text_bytes = key_bytes(segment);
        break;
      }
      text_at += key_bytes(segment);
    }
    if (!text_segment) return;
    char* key = reinterpret_cast<char*>(want);
    for (int n = 1; n < text_segment; n++) put_key_number(key, s.index, n, s.numbers[n]);
    const int length = put_key_text(key, s.index, text_segment, s.text);
    // MU* at 4 gives 4 + 2 = 6 fixed bytes, and `wild` since 6 < 7. The minimum below keeps
    // `fixed` inside the text.
    fixed = text_at + static_cast<int>(std::strcspn(key + text_at, "*?"));
    fixed = std::min(fixed, text_at + length);
    wild = fixed < text_at + length;
    std::memcpy(start, want, fixed);
  }

  // A question mark needs a character, and a star ends the comparison: A?C* takes ABCD but not AC.
  // Without a star the zeros behind the text count too, so AB doesn't take ABC.
  bool text_matches(const std::uint8_t* key) const {
    for (int i = text_at; i < text_at + text_bytes && want[i] != '*'; i++)
      if (want[i] == '?' ? !key[i] : want[i] != key[i]) return false;
    return true;
  }
  bool others_match(const std::uint8_t* key) const {
    int at = text_at + text_bytes;
    for (int n = text_segment + 1; n <= static_cast<int>(std::size(index.segments)); n++) {
      const index_segment& segment = index.segments[n - 1];
      if (!segment.length) break;
      // Bit n asks for segment n: 8 asks for the third.
      if (search.asked >> n & 1) {
        std::uint8_t number[256] = {};
        put_key_number(number, search.index, n, search.numbers[n]);
        if (std::memcmp(number + at, key + at, key_bytes(segment))) return false;
      }
      at += key_bytes(segment);
    }
    return true;
  }
};
}

mlDMA idxwld(int db, wildcard_search* s) {
  trace_scope trace(27);
  if (!usable(db, s->index)) return 0;
  if (!s->started) reset_ctrlc();
  // Rebuilt from `s` at each call, so the caller leaves text, numbers and key alone between calls;
  // the key is where the next step starts.
  const pattern wanted(*s);
  mlDMA found = 0;
  if (!s->started) {
    s->started = true;
    s->done = !wanted.text_segment;
    s->direction = 1;
    std::memcpy(s->key, wanted.start, sizeof s->key);
    if (!s->done) found = ixbest(db, s->index, s->key);
  } else if (!s->done) {
    found = ixstep(db, s->index, s->key, s->direction);
  }
  // Keys that begin alike stand together: behind them nothing can match.
  for (; found && !std::memcmp(s->key, wanted.start, wanted.fixed) && !ctrlc();
       found = ixstep(db, s->index, s->key, s->direction)) {
    const bool fits = wanted.text_matches(s->key);
    if (fits && wanted.others_match(s->key)) return found;
    if (!fits && !wanted.wild) break;  // the text itself stands before all longer ones
  }
  s->done = true;
  return 0;
}

// Ranges ---------------------------------------------------------------------------------------------------

struct key_range::inside {
  int db;
  wildcard_search search;
  key_test test;
  // Refers to `search`, which must therefore stand before it.
  const pattern wanted{search};
  element first{}, beyond{};  // neither belongs to it

  int bytes() const { return wanted.index.key_length + 8; }
  bool is_before(const std::uint8_t* a, const std::uint8_t* b) const {
    // compare_elements is above 0 when b stands behind a, the other way round from memcmp.
    return compare_elements(wanted.index, a, b) > 0;
  }
  bool holds(const std::uint8_t* e) const {
    return is_before(first.data(), e) && is_before(e, beyond.data());
  }
  bool fits(const std::uint8_t* e) const {
    return wanted.text_matches(e) && wanted.others_match(e) && (!test || test(e));
  }
  double rank(const element& e) const {
    return peek(db, [&](view& v) { return rank_of(v, search.index, e.data()); });
  }
};

static wildcard_search search_for(index_handle index, const char* text, std::uint64_t number) {
  wildcard_search search{.index = index, .numbers = {0, number}};
  std::snprintf(search.text, sizeof search.text, "%s", text);
  return search;
}

// No text holds the byte 0xFF.
key_range::key_range(int db, index_handle index, const char* text, key_test test, const element* behind,
                     std::uint64_t number, const element* before)
    : is(new inside{db, search_for(index, text, number), std::move(test)}) {
  // Both edges stay equal here, which step, size and near take for an empty range.
  if (!usable(db, index)) return;
  const pattern& wanted = is->wanted;
  std::memcpy(is->first.data(), wanted.start, is->first.size());
  if (!wanted.text_segment) put_key_number(is->first.data(), index, 1, number);
  is->beyond = is->first;
  if (!wanted.text_segment) {
    const int given = number ? key_bytes(wanted.index.segments[0]) : 0;
    fill_rest(wanted.index, is->first.data(), given, false);
    fill_rest(wanted.index, is->beyond.data(), given, true);
  } else if (wanted.fixed > wanted.text_at) {
    // With MU fixed, `beyond` begins with MV, behind all keys that begin with MU.
    ++is->beyond[wanted.fixed - 1];
  } else {
    // No character is fixed: the numbers before the text stay, and this byte puts `beyond` behind
    // all texts that follow them.
    is->beyond[wanted.text_at] = 0xFF;
  }
  // The edges that the caller gives can only narrow the range, never widen it.
  if (behind && is->is_before(is->first.data(), behind->data()))
    std::memcpy(is->first.data(), behind->data(), is->bytes());
  if (before && is->is_before(before->data(), is->beyond.data()))
    std::memcpy(is->beyond.data(), before->data(), is->bytes());
}

key_range::key_range() = default;
key_range::key_range(key_range&&) = default;
key_range::~key_range() = default;

key_range::element key_range::edge(int way) const { return way > 0 ? is->first : is->beyond; }
mlDMA key_range::address_in(const element& e) const { return ::address_in(is->wanted.index, e.data()); }
bool key_range::fits(const element& e) const { return is->holds(e.data()) && is->fits(e.data()); }

key_range::element key_range::just_before(element e) const {
  const mlDMA below = std::max<mlDMA>(address_in(e), 1) - 1;
  // Valid addresses are even, so no element lies between this one and one less: 4096 becomes 4095.
  // The maximum keeps 0 from wrapping.
  std::memcpy(e.data() + is->wanted.index.key_length, &below, sizeof below);
  return e;
}

key_range::step_result key_range::step(element& e, int way) const {
  // Bounds the work of one call. The 4000th element that doesn't fit is handed back as on_the_way,
  // and the caller can go on from there.
  constexpr int most_passed = 4000;
  if (is->first == is->beyond) return step_result::at_the_end;
  const element from = e;
  return peek(is->db, [&](view& v) {
    e = from;
    tree_path path = find_place(v, is->search.index, from.data());
    // Going forward, it steps only when the place holds `from` itself. If that element is gone,
    // the place already holds its successor, and a step would skip it.
    if (way < 0 || (path.element && !is->is_before(from.data(), path.element)))
      step_place(v, is->search.index, path, way);
    for (int passed = 0; path.element && is->holds(path.element);
         step_place(v, is->search.index, path, way)) {
      const bool found = is->fits(path.element);
      if (!found && ++passed < most_passed) continue;
      std::memcpy(e.data(), path.element, is->bytes());
      return found ? step_result::found : step_result::on_the_way;
    }
    return step_result::at_the_end;
  });
}

bool key_range::first_of(const record_buffer* record, element* found) const {
  std::vector<std::uint8_t> own;
  keys_of(record, is->search.index, own);
  const std::uint8_t* first = nullptr;
  // A record may have several keys here, back to back; the earliest that the range holds and the
  // pattern takes wins. If none does, `found` stays untouched.
  for (const std::uint8_t* e = own.data(); e < own.data() + own.size(); e += is->bytes())
    if (is->holds(e) && is->fits(e) && (!first || is->is_before(e, first))) first = e;
  if (!first) return false;
  *found = {};
  std::memcpy(found->data(), first, is->bytes());
  return true;
}

double key_range::size() const {
  return is->first == is->beyond ? 0 : is->rank(is->beyond) - is->rank(is->first);
}

double key_range::share_of(const element& e) const {
  const double all = size();
  // With ranks 100 and 300 at the edges, rank 150 gives 50 / 200 = 0.25, and near(0.25) leads back
  // to 150. An empty range gives 0 without dividing.
  return all > 0 ? std::clamp((is->rank(e) - is->rank(is->first)) / all, 0.0, 1.0) : 0;
}

key_range::element key_range::near(double share) const {
  if (is->first == is->beyond) return is->first;
  const double rank = is->rank(is->first) + share * size();
  return peek(is->db, [&](view& v) {
    const std::uint8_t* there = place_at_rank(v, is->search.index, rank).element;
    // The rank may lead to an edge or past it; then the nearer edge answers, which is no element
    // of the range.
    if (!there || !is->holds(there)) return share < 0.5 ? is->first : is->beyond;
    element e{};
    std::memcpy(e.data(), there, is->bytes());
    return e;
  });
}

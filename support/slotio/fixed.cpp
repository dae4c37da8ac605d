// Bytes of fixed place. They end where the texts begin and are counted from there, so the part grows at its
// front and every number keeps its place.
#include "filling.h"
#include "image.h"

namespace fields {
const char* fixed_bytes(const record_buffer* r, int place, int width) {
  if (place < 0 || width < 1) return nothing;
  const std::int32_t texts = head_of(r)->texts, stored = texts - fixed_start(r);
  if (place <= stored && width <= place) return reinterpret_cast<const char*>(r->record + texts - place);
  const int from = std::min(place, stored);
  if (from <= 0 || place - from >= width) return nothing;

  // Only some of the bytes are there. A caller may hold a few such addresses at once.
  static thread_local char mixed[4][sizeof nothing];
  static thread_local unsigned turn;
  char* const bytes = mixed[turn++ % 4];
  std::memset(bytes, 0, sizeof nothing);
  const int lead = place - from, room = static_cast<int>(sizeof nothing) - lead;
  if (room > 0) std::memcpy(bytes + lead, r->record + texts - from, std::min({from, width - lead, room}));
  return bytes;
}

void put_fixed_bytes(record_buffer* r, int place, int width, const char* bytes) {
  width = std::min(width, place);
  if (width < 1) return;
  const source from(r, bytes, width);
  const std::int32_t start = fixed_start(r), stored = head_of(r)->texts - start;
  if (place > stored) {
    std::uint8_t* const gap = make_room(r, before_texts, r->record + start, place - stored);
    if (!gap) return;
    std::memset(gap, 0, place - stored);
  }
  std::memcpy(r->record + head_of(r)->texts - place, from.text, width);
}
}
using namespace fields;

std::int64_t fixed_int(record_handle h, int field, int width) {
  const record_buffer* const r = readable(h);
  if (!r || field >= 0 || width < 1 || width > 8) return 0;
  std::uint64_t v = 0;
  std::memcpy(&v, fixed_bytes(r, -field, width), width);
  const int unused_bits = 64 - 8 * width;
  return static_cast<std::int64_t>(v << unused_bits) >> unused_bits;
}

void put_fixed_int(record_handle h, int field, int width, std::int64_t v) {
  if (field >= 0 || width < 1 || width > 8) return;
  if (record_buffer* const r = writable(h))
    put_fixed_bytes(r, -field, width, reinterpret_cast<const char*>(&v));
}

// Behind a damaged value part nobody can tell where the bytes of fixed place begin: such a record stays as it
// is.
static bool may_have_filling(const record_buffer* r) {
  return is_sound(r) && (!head_of(r)->values || fixed_start(r) > std::int32_t{sizeof(record_head)});
}

int count_filling(const record_buffer* r) {
  if (!may_have_filling(r)) return 0;
  const std::uint8_t *const start = r->record + fixed_start(r), *const texts = r->record + head_of(r)->texts;
  return static_cast<int>(std::find_if(start, texts, [](int byte) { return byte != 0; }) - start);
}

void put_filling(record_buffer* r, int count) {
  if (!may_have_filling(r)) return;
  const int add = count - count_filling(r);
  std::uint8_t* const gap = add ? make_room(r, before_texts, r->record + fixed_start(r), add) : nullptr;
  if (gap && add > 0) std::memset(gap, 0, add);
}

void drop_empty_end(record_buffer* r, int most) {
  if (!may_have_filling(r)) return;
  std::uint8_t *const texts = r->record + head_of(r)->texts, *const end = r->record + head_of(r)->length,
                      *last = end;
  while (end - last < most && last - texts > 1 && !last[-1] && !last[-2]) --last;
  if (last != end) make_room(r, in_texts, last, last - end);
}

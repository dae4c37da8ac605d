// Record images in memory: making room inside one, clearing, copying, measuring and comparing.
#include "alerts/alerts.h"
#include "corekit/corekit.h"
#include "pws.h"
#include "record.h"
#include "slotio/slotio.h"

namespace {
constexpr std::int32_t empty_length = sizeof(record_head) + 1;

bool holds_image(const record_buffer* r) {
  if (!is_valid(r) || !r->record) return false;
  const std::int32_t length = head_of(r)->length;
  return length >= std::int32_t{sizeof(record_head)} && length <= r->header->capacity - (r->record - r->data);
}

void forget_places(record_buffer* r) {
  if (r->cache) std::memset(r->cache, 0, sizeof(field_place) * field_places);
}

// Moves what the field layer remembers along with the bytes behind `at`. A place further down the same column
// is forgotten, since the change may have added or removed items before it.
void move_places(record_buffer* r, std::int32_t at, std::int32_t count, bool before_texts) {
  if (!r->cache) return;
  auto* const places = reinterpret_cast<field_place*>(r->cache);
  const std::int32_t length = head_of(r)->length, removed_to = count < 0 ? at - count : at;
  std::int32_t column_end = -1;
  for (int n = 0; n < field_places; ++n) {
    std::int32_t& offset = places[n].offset;
    if (offset == 0 || offset < at || (offset == at && !before_texts)) continue;
    if (!before_texts && column_end < 0) {
      const void* nul = std::memchr(r->record + at, 0, length - at);
      column_end = nul ? static_cast<const std::uint8_t*>(nul) - r->record : length;
    }
    const bool lost = before_texts ? offset < removed_to : offset <= column_end || column_end < removed_to;
    offset = lost || offset >= length ? 0 : offset + count;
  }
}
}

std::uint8_t* rcxpd(std::uint32_t flags, record_buffer* r, std::uint8_t* at, int count, std::uint8_t** keep) {
  trace_scope trace(44);
  const auto offset_of = [&](const std::uint8_t* p) {
    return static_cast<std::int64_t>(reinterpret_cast<std::uintptr_t>(p) -
                                     reinterpret_cast<std::uintptr_t>(r->record));
  };
  const bool sound = holds_image(r);
  const std::int64_t length = sound ? head_of(r)->length : 0, place = sound ? offset_of(at) : 0;
  const std::int64_t removed = count < 0 ? -std::int64_t{count} : 0;
  if (!sound || place < std::int64_t{sizeof(record_head)} || place + removed > length) {
    show_alert(alert::in_log, "Memory module overflow in RCXPD");
    return nullptr;
  }
  std::int64_t kept = keep && *keep ? offset_of(*keep) : -1;
  if (kept > length) kept = -1;

  const std::int64_t need = r->record - r->data + length + count, capacity = r->header->capacity;
  if (capacity < need + 4) {
    const std::int64_t add = (need - capacity + 2052 + 255) / 256 * 256;
    if (capacity + add > INT32_MAX || !mem_grow(r, static_cast<std::int32_t>(add))) {
      show_alert(alert::failure, "Insufficient memory");
      return nullptr;
    }
  }

  const bool before_texts = flags & 0x8000;
  move_places(r, static_cast<std::int32_t>(place), count, before_texts);
  std::uint8_t* const gap = r->record + place;
  std::memmove(gap + (count > 0 ? count : 0), gap + removed, length - place - removed);
  record_head* const head = head_of(r);
  head->length += count;
  if (before_texts) head->texts += count;
  if (flags == 0xFFFF) head->values += count;

  if (kept >= place) kept = std::max(place, kept + count);
  if (kept >= 0) *keep = r->record + kept;
  return gap;
}

bool rcclr(record_ref ref) {
  trace_scope trace(30);
  record_buffer* const r = record_of_handle(ref, 0);
  if (!is_valid(r) || !r->record || r->header->capacity - (r->record - r->data) < empty_length) {
    show_alert(alert::in_log, "Invalid access handle");
    return false;
  }
  if (PWS* const task = task_showing(ref)) {
    bool past_end = false;
    for (int field = 1; field <= most_prompts && !past_end; ++field)
      if (*occ_text_at(r, field, 0, &past_end)) mark_repaint(task, field);
  }
  record_head* const head = head_of(r);
  head->length = empty_length;
  head->values = 0;
  head->texts = sizeof(record_head);
  r->record[sizeof(record_head)] = 0;
  forget_places(r);
  return true;
}

void rccpy(record_ref from_ref, record_ref to_ref) {
  trace_scope trace(58);
  PWS* const task = current_pws();
  record_buffer* const from = record_of_handle(from_ref, 0);
  record_buffer* to = record_of_handle(to_ref, 0);
  const bool lock_wanted = !task->take(flag::copy_unlocked);
  if (!holds_image(from) || !is_valid(to) || !to->record) {
    show_alert(alert::in_log, "Invalid access handle");
    return;
  }
  if (from == to) return;

  const std::int32_t length = head_of(from)->length, file_places = sizeof(field_place) * field_places;
  std::int32_t before = static_cast<std::int32_t>(to->record - to->data);
  const bool grow = to->header->capacity < before + length + 4;
  const mlDMA address = head_of(to)->address;
  const std::uint16_t file = head_of(to)->file;
  if (grow) {
    if (from->cache && !to->cache) before += file_places;
    if (!mem_grow(to, before + length + 4 - to->header->capacity)) {
      show_alert(alert::failure, "Can't copy record");
      return;
    }
    if (from->cache && !to->cache) {
      to->cache = to->data;
      to->record = to->data + before;
    }
  }
  std::memcpy(to->record, from->record, length);
  if (to->cache && from->cache)
    std::memcpy(to->cache, from->cache, file_places);
  else
    forget_places(to);
  head_of(to)->address = address;
  head_of(to)->file = file;

  const auto locked = [](const record_buffer* r) {
    return r->flags & block_flag::lock_held || r->header->stored_position & 1;
  };
  if (!locked(to) && locked(from) && address && lock_wanted)
    TestLock(to->database, address, 1, nullptr, 0, &to);
}

int rcsize(record_ref r) { return !r.by_screen && holds_image(r.buffer) ? head_of(r.buffer)->length : 0; }

int rccmp(const record_buffer* a, const record_buffer* b) {
  if (!holds_image(a) || !holds_image(b) || head_of(a)->length != head_of(b)->length) return 1;
  return std::memcmp(a->record, b->record, head_of(a)->length) != 0;
}

// The columns of 64-bit values. They lie packed behind the record's head, little-endian:
//
//   u32 size of the part, this word included; u32 number of columns
//   a column, ascending by field: u16 field, u16 zero, u32 count, the values
//
// Neither an empty column nor an empty part is stored.
#include "columns.h"
#include "image.h"
using namespace fields;

namespace {
// The part may begin at this one offset only: find refuses a record whose head names another
// place, and close_part writes 0 there for "no part".
constexpr std::int32_t part_at = sizeof(record_head), part_head = 8, column_head = 8, value_size = 8;

// Copied bytewise, because nothing here ensures that an address inside a record is aligned for T,
// which reading through a cast pointer would need.
template <class T>
T get(const std::uint8_t* p) {
  T v;
  std::memcpy(&v, p, sizeof v);
  return v;
}
template <class T>
void put(std::uint8_t* p, T v) {
  std::memcpy(p, &v, sizeof v);
}

struct column {
  std::uint8_t* at = nullptr;  // where it lies or belongs; null: the record has no (sound) value part
  std::int64_t count = 0;      // 0: not stored

  // n counts from 1: value(1) lies 8 bytes behind `at`, value(3) 24 bytes. value(count + 1) is the
  // address just behind the column, where the next one or the part's end lies.
  std::uint8_t* value(std::int64_t n) const { return at + column_head + (n - 1) * value_size; }
};

// The whole part is checked each time: a column of a damaged part must not be believed.
column find(const record_buffer* r, int field) {
  const record_head* const head = head_of(r);
  const std::int32_t room = head->texts - part_at;
  if (head->values != part_at || room < part_head) return {};
  std::uint8_t* p = r->record + part_at;
  const std::uint32_t size = get<std::uint32_t>(p);
  if (size < part_head || size > static_cast<std::uint32_t>(room)) return {};

  const std::uint8_t* const end = p + size;
  column found;
  int last = 0;
  std::uint32_t columns = get<std::uint32_t>(p + 4);
  // The walk must meet `end` exactly and use up the number of columns on the way. One column that
  // is cut short, empty or out of order makes the whole part count as unsound.
  for (p += part_head; p != end; --columns) {
    if (end - p < column_head || columns == 0) return {};
    const int number = get<std::uint16_t>(p);
    const std::uint32_t count = get<std::uint32_t>(p + 4);
    if (number <= last || count == 0 || count > (end - p - column_head) / value_size) return {};
    // Keeps the first column whose number isn't below `field`. With columns 2 and 5, asking for 3
    // gives the address of 5 and count 0, the place where 3 would be inserted. A field below 1
    // gets no address, as `last` starts at 0.
    if (last < field && number >= field) found = {p, number == field ? count : 0};
    last = number;
    p += column_head + std::int64_t{count} * value_size;
  }
  if (columns) return {};
  // The field belongs behind all columns; in a part without columns that is right behind its head.
  if (last < field) found.at = p;
  return found;
}

// Opens or closes a gap in the value part and keeps its head right.
std::uint8_t* resize(record_buffer* r, std::uint8_t* at, std::int64_t bytes, int columns) {
  // The address is taken anew from make_room, and `part` is worked out from r->record only
  // afterwards, so nothing relies on where the record lay before. Negative `bytes` and `columns`
  // shrink the part: the unsigned sums wrap to the smaller number.
  at = make_room(r, before_texts, at, bytes);
  if (!at) return nullptr;
  std::uint8_t* const part = r->record + part_at;
  put(part, static_cast<std::uint32_t>(get<std::uint32_t>(part) + bytes));
  put(part + 4, get<std::uint32_t>(part + 4) + columns);
  return at;
}

// Drops what is left of a damaged part.
void close_part(record_buffer* r) {
  const std::int32_t size = fixed_start(r) - part_at;
  if (size && !make_room(r, before_texts, r->record + part_at, -size)) return;
  head_of(r)->values = 0;
}

// Leaves a bare head of 8 bytes with no columns. That is only a step on the way: insert_zeros
// needs it so that find can name a place, and then puts the first column in.
bool open_part(record_buffer* r) {
  close_part(r);
  std::uint8_t* const part = make_room(r, before_texts, r->record + part_at, part_head);
  if (!part) return false;
  put<std::uint32_t>(part, part_head);
  put<std::uint32_t>(part + 4, 0);
  head_of(r)->values = part_at;
  return true;
}

// Inserts zeros before value n, or behind the last one up to n. Gives value n's address.
std::uint8_t* insert_zeros(record_buffer* r, int field, int n) {
  column c = find(r, field);
  if (!c.at) {
    if (!open_part(r)) return nullptr;
    c = find(r, field);
  }
  // With 2 values and n = 5, three zeros go in at offset 24, behind the second; with 2 values and
  // n = 1, one zero goes before the first. A column not yet stored needs its 8-byte head as well,
  // so n = 3 then takes 32 bytes.
  const std::int64_t added = std::max<std::int64_t>(1, n - c.count), head = c.count ? 0 : column_head;
  const std::int64_t offset = c.count ? c.value(n > c.count ? c.count + 1 : n) - c.at : 0;
  std::uint8_t* const gap = resize(r, c.at + offset, head + added * value_size, head ? 1 : 0);
  if (!gap) return nullptr;
  std::memset(gap, 0, head + added * value_size);
  // Going back by the offset finds the column again at its new address.
  c.at = gap - offset;
  if (head) put(c.at, static_cast<std::uint16_t>(field));
  put(c.at + 4, static_cast<std::uint32_t>(c.count + added));
  return c.value(n);
}

// `c` must be a stored column, fresh from find. The last column takes the whole part with it,
// because an empty part is never stored.
void remove_column(record_buffer* r, const column& c) {
  if (get<std::uint32_t>(r->record + part_at + 4) == 1)
    close_part(r);
  else
    resize(r, c.at, -(column_head + c.count * value_size), -1);
}

bool is_field(int field) { return field >= 1 && field <= most_fields; }
}

// Occurrence 0 means the first. A negative one, an unreadable record and a missing column all end
// in count 0, so they report past_end and give 0.
std::uint64_t occ_value_at(record_handle h, int field, int occ, bool* past_end) {
  const record_buffer* const r = readable(h);
  const column c = r && occ >= 0 ? find(r, field) : column{};
  occ = std::max(occ, 1);
  *past_end = occ > c.count;
  return *past_end ? 0 : get<std::uint64_t>(c.value(occ));
}

std::uint64_t occ_value(record_handle h, int field, int occ) {
  bool past_end;
  return occ_value_at(h, field, occ, &past_end);
}

std::uint64_t field_value(const record_buffer* r, int field, int occ, bool* past_end) {
  return occ_value_at(r, field, occ, past_end);
}

int occ_count_values(record_handle h, int field) {
  const record_buffer* const r = readable(h);
  return r ? static_cast<int>(find(r, field).count) : 0;
}

int occ_copy_values(record_handle h, int field, std::uint64_t* to, int max) {
  const record_buffer* const r = readable(h);
  const column c = r ? find(r, field) : column{};
  const int count = static_cast<int>(std::min<std::int64_t>(c.count, max));
  // A missing column has no address to copy from, so the copy depends on the count.
  if (count > 0) std::memcpy(to, c.value(1), count * sizeof *to);
  return count;
}

int occ_locate_value(record_handle h, int field, std::uint64_t value) {
  const record_buffer* const r = readable(h);
  const column c = r ? find(r, field) : column{};
  for (int n = 1; n <= c.count; ++n)
    if (get<std::uint64_t>(c.value(n)) == value) return n;
  return 0;
}

void occ_put_value(record_handle h, int field, int occ, std::uint64_t value) {
  record_buffer* const r = writable(h);
  if (!r || !is_field(field) || occ < 0) return;
  const column c = find(r, field);
  // Zero put at occurrence 0 clears the field; zero put at occurrence 1 or later is stored like
  // any other value.
  if (occ == 0 && value == 0) {
    if (c.count) remove_column(r, c);
    return;
  }
  occ = std::max(occ, 1);
  // Beyond the last value the gap is filled with zeros first, so that the occurrences stay without
  // holes.
  if (std::uint8_t* const at = occ <= c.count ? c.value(occ) : insert_zeros(r, field, occ)) put(at, value);
}

void occ_insert_value(record_handle h, int field, int occ, std::uint64_t value) {
  record_buffer* const r = writable(h);
  if (!r || !is_field(field)) return;
  if (std::uint8_t* const at = insert_zeros(r, field, std::max(occ, 1))) put(at, value);
}

void occ_insert_value_after(record_handle h, int field, int occ, std::uint64_t value) {
  // The limit keeps the + 1 from overflowing. An occurrence of 0 or below inserts before the first
  // value.
  if (occ < INT32_MAX) occ_insert_value(h, field, std::max(occ, 0) + 1, value);
}

void occ_delete_value(record_handle h, int field, int occ) {
  record_buffer* const r = writable(h);
  if (!r) return;
  const column c = find(r, field);
  occ = std::max(occ, 1);
  if (occ > c.count) return;
  // A column without values may not be stored, so the last value takes its column along.
  if (c.count == 1) return remove_column(r, c);
  const std::ptrdiff_t offset = c.value(occ) - c.at;
  if (std::uint8_t* const at = resize(r, c.at + offset, -value_size, 0))
    put(at - offset + 4, static_cast<std::uint32_t>(c.count - 1));
}

bool holds_value(const record_buffer* r, std::uint64_t value) {
  // Field 1 is the lowest, so find gives the first stored column here, whatever its number, and
  // has checked the whole part as well. The loop below can therefore step from column to column
  // without checks and is sure to meet `end`.
  const column first = is_valid(r) && r->record ? find(r, 1) : column{};
  if (!first.at) return false;
  const std::uint8_t* const end = r->record + part_at + get<std::uint32_t>(r->record + part_at);
  for (column c = first; c.at != end; c.at = c.value(c.count + 1)) {
    c.count = get<std::uint32_t>(c.at + 4);
    for (std::int64_t n = 1; n <= c.count; ++n)
      if (get<std::uint64_t>(c.value(n)) == value) return true;
  }
  return false;
}

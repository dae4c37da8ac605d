// Fields of a record, by field number and occurrence.
//
// Each field has a column of texts and, beside it, a column of 64-bit values; line n of a list is item n of
// its columns. The two columns are independent: whoever inserts or deletes a line does it in both, as the
// framework does for the user's lines.
//
//   occ_put_text(0, quantity, line, "12");              // 0: the screen's own record (record_handle)
//   for (int n = 1; !past_end; ++n) total += occ_value_at(invoice, amount, n, &past_end);
//
// - Texts: occurrence n is the n-th item, 0 the whole column, its items separated by 0xFF. Reading 0 and 1
//   gives the same address: as one item it ends at the first 0xFF, as a list at the NUL.
// - Values: occurrences 0 and 1 are both the first value.
// - A field below 0 names bytes of fixed place, with their width instead of an occurrence: field -n are the
//   bytes that start n bytes before the first text.
//
// What isn't there reads as "" or 0, also from a null buffer. Writing to no record shows a message. A change
// of a text in a screen's record marks its prompt for repainting. items.h has texts as strings and numbers.
#pragma once
#include "mem_block.h"

// Reading texts. An address is good until the next write to the same record; it is never null. Of a field
// below 0 up to 255 bytes can be read. An item is past the end behind the last one, occurrence 0 where the
// record ends before the field.
const char* occ_text(record_handle r, int field, int occ);
const char* occ_text_at(record_handle r, int field, int occ, bool* past_end);
const char* list_next(const char* item);    // the next item of the column, null after the last
int occ_count(record_handle r, int field);  // items; 0 for an empty column

// Writing texts. A 0xFF in the text begins another item; where one item is taken, it ends the text. Missing
// items before `occ` are added empty, but an empty text past the end stores nothing.
void occ_put_text(record_handle r, int field, int occ, const char* text);
void occ_put_text2(record_handle r, int field, int occ, const char* text);  // one item
void occ_insert(record_handle r, int field, int occ, const char* text);     // one item before item `occ`
void occ_insert_after(record_handle r, int field, int occ, const char* text);
void occ_delete(record_handle r, int field, int occ);  // later items move up

// Reading values
std::uint64_t occ_value(record_handle r, int field, int occ);
std::uint64_t occ_value_at(record_handle r, int field, int occ, bool* past_end);  // a stored 0 isn't the end
std::uint64_t field_value(const record_buffer* r, int field, int occ, bool* past_end);
int occ_count_values(record_handle r, int field);
int occ_locate_value(record_handle r, int field, std::uint64_t value);  // its first occurrence, 0: none
bool holds_value(const record_buffer* r, std::uint64_t value);          // in any field

// Writing values
void occ_put_value(record_handle r, int field, int occ, std::uint64_t value);  // 0 at occ 0 removes them all
void occ_insert_value(record_handle r, int field, int occ, std::uint64_t value);
void occ_insert_value_after(record_handle r, int field, int occ, std::uint64_t value);
void occ_delete_value(record_handle r, int field, int occ);

// Whole numbers of 1 to 8 bytes at a fixed place, `field` below 0. Cast for unsigned ones.
std::int64_t fixed_int(record_handle r, int field, int width);
void put_fixed_int(record_handle r, int field, int width, std::int64_t v);

// The same by name: fixed_int(invoice, nv::fixed::paid). Dates, flags and counts come without a sign.
struct fixed_place {
  int field, width;
  bool is_signed;
};
inline std::int64_t fixed_int(record_handle r, fixed_place p) {
  const std::int64_t v = fixed_int(r, p.field, p.width);
  return p.is_signed || p.width == 8 ? v : v & ((1ll << 8 * p.width) - 1);
}
inline void put_fixed_int(record_handle r, fixed_place p, std::int64_t v) {
  put_fixed_int(r, p.field, p.width, v);
}

// Screen records
record_buffer* record_of_handle(record_handle r, int unused);  // null when there is none
PWS* task_showing(record_handle r);  // whose screen shows the record; null: nobody's
void mark_repaint(PWS* task, int field);

// Where the last readings of a record ended, so that walking a column costs one pass. They lie in the 96
// bytes that `cache` points to, never two for a field. Whoever puts a whole image into a record zeroes them.
// Such a record is read by one thread at a time.
struct field_place {
  std::int32_t offset;  // of an item in the record image; 0: unused
  std::int32_t field, item;
};
constexpr int field_places = 8;
static_assert(sizeof(field_place) * field_places == 96);

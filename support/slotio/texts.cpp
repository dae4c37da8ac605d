// The columns of texts.
#include "image.h"
#include "pws.h"
using namespace fields;

namespace {
// Where an item lies or would lie.
struct spot {
  std::uint8_t* at;        // the item; else the end of its column; else the end of the record
  int missing_fields = 0;  // to be added to have this one
  int missing_items = 0;   // to be added behind the column's last

  bool found() const { return missing_fields == 0 && missing_items == 0; }
};

field_place* places(const record_buffer* r) { return reinterpret_cast<field_place*>(r->cache); }

// Each column has its own entry, shared with every seventh. One that is being walked beside another keeps it;
// the other then uses the last entry, so that reading a wide list line by line never passes more than a
// column.
void remember(record_buffer* r, int field, int item, const std::uint8_t* at) {
  if (!r->cache) return;
  field_place &own = places(r)[field % (field_places - 1)], &last = places(r)[field_places - 1];
  const field_place here{static_cast<std::int32_t>(at - r->record), field, item};
  if (own.offset && own.field != field && (own.item == item || own.item + 1 == item)) {
    last = here;
  } else {
    own = here;
    if (last.field == field) last.offset = 0;
  }
}

// Starts from the nearest place known before the item, or from the first text.
spot find(record_buffer* r, int field, int item) {
  const record_head* const head = head_of(r);
  const std::uint8_t* const end = r->record + head->length;
  field_place start{head->texts, 1, 1};
  if (r->cache) {
    const auto use = [&](const field_place& p) {
      if (p.offset > start.offset && p.offset < head->length &&
          (p.field < field || (p.field == field && p.item <= item)))
        start = p;
    };
    const field_place& own = places(r)[field % (field_places - 1)];
    if (own.field == field) use(own);
    if (start.field != field)
      for (int n = 0; n < field_places; ++n) use(places(r)[n]);
  }

  scan_end here{r->record + start.offset, 0};
  int first = start.item;
  if (start.field < field) {
    here = pass_over<0>(here.at, end, field - start.field);
    first = 1;
  }
  if (here.missing || here.at == end) return {const_cast<std::uint8_t*>(here.at), here.missing + 1};
  if (first < item) here = pass_over<separator>(here.at, end, item - first);
  if (!here.missing) remember(r, field, item, here.at);
  return {const_cast<std::uint8_t*>(here.at), 0, here.missing};
}

// An empty column has no items, but one that begins with a separator has an empty first.
bool is_item(const spot& s, int item) { return s.found() && (item > 1 || *s.at != 0); }

const char* as_text(const std::uint8_t* at) { return reinterpret_cast<const char*>(at); }

int length_of_item(const char* text) { return static_cast<int>(strchrnul(text, separator) - text); }

void changed(record_handle h, int field) { mark_repaint(task_showing(h), field); }

// Adds an item behind the last one of its column, with the fields and empty items that are missing before it.
void append(record_handle h, record_buffer* r, const spot& s, int field, int item, const source& text) {
  if (text.length == 0) return;
  const std::int64_t nuls = std::max(0, s.missing_fields - 1);
  const std::int64_t separators = s.missing_fields ? item - 1 : s.missing_items;
  const std::int64_t size =
      nuls + separators + static_cast<std::int64_t>(text.length) + (s.missing_fields ? 1 : 0);
  std::uint8_t* at = make_room(r, in_texts, s.at, size);
  if (!at) return;
  std::memset(at, 0, nuls);
  std::memset(at + nuls, separator, separators);
  at += nuls + separators;
  std::memcpy(at, text.text, text.length);
  if (s.missing_fields) at[text.length] = 0;
  remember(r, field, item, at);
  changed(h, field);
}

// Puts a text in the place of an item (of the whole column when `item` is 0).
void replace(record_handle h, int field, int item, const char* text, std::size_t length) {
  record_buffer* const r = writable(h);
  if (!r || field < 1 || field > most_fields || item < 0) return;
  const source from(r, text, length);
  const spot s = find(r, field, std::max(item, 1));
  if (!s.found()) return append(h, r, s, field, std::max(item, 1), from);

  const std::size_t before = item ? length_of_item(as_text(s.at)) : std::strlen(as_text(s.at));
  if (before == length && std::memcmp(s.at, from.text, length) == 0) return;
  std::uint8_t* at = s.at;
  if (before != length) {
    const std::size_t common = std::min(before, length);
    at = make_room(r, in_texts, at + common, static_cast<std::int64_t>(length - before));
    if (!at) return;
    at -= common;
  }
  std::memcpy(at, from.text, length);
  changed(h, field);
}
}

const char* occ_text_at(record_handle h, int field, int occ, bool* past_end) {
  const record_buffer* const r = readable(h);
  if (field < 0) {
    *past_end = false;
    return r ? fixed_bytes(r, -field, occ) : nothing;
  }
  *past_end = true;
  if (!r || field == 0 || occ < 0) return nothing;
  const spot s = find(const_cast<record_buffer*>(r), field, std::max(occ, 1));
  if (!s.found()) return nothing;
  *past_end = occ > 0 && !is_item(s, occ);
  return as_text(s.at);
}

const char* occ_text(record_handle h, int field, int occ) {
  bool past_end;
  return occ_text_at(h, field, occ, &past_end);
}

const char* list_next(const char* item) {
  if (!item) return nullptr;
  const char* const end = std::strchr(item, separator);
  return end ? end + 1 : nullptr;
}

int occ_count(record_handle h, int field) {
  record_buffer* const r = readable(h);
  if (!r || field < 1) return 0;
  const spot s = find(r, field, 1);
  if (!is_item(s, 1)) return 0;
  const std::uint8_t* const end = r->record + head_of(r)->length;
  return INT32_MAX - pass_over<separator>(s.at, end, INT32_MAX).missing + 1;
}

void occ_put_text(record_handle h, int field, int occ, const char* text) {
  if (field < 0) {
    if (record_buffer* const r = writable(h)) put_fixed_bytes(r, -field, occ, text);
    return;
  }
  replace(h, field, occ, text, std::strlen(text));
}

void occ_put_text2(record_handle h, int field, int occ, const char* text) {
  replace(h, field, occ, text, length_of_item(text));
}

void occ_insert(record_handle h, int field, int occ, const char* text) {
  record_buffer* const r = writable(h);
  if (!r || field < 1 || field > most_fields) return;
  occ = std::max(occ, 1);
  const source from(r, text, length_of_item(text));
  const spot s = find(r, field, occ);
  if (!is_item(s, occ)) return append(h, r, s, field, occ, from);
  std::uint8_t* const at = make_room(r, in_texts, s.at, from.length + 1);
  if (!at) return;
  std::memcpy(at, from.text, from.length);
  at[from.length] = separator;
  changed(h, field);
}

void occ_insert_after(record_handle h, int field, int occ, const char* text) {
  if (occ < 1) return occ_insert(h, field, 1, text);
  record_buffer* const r = writable(h);
  if (!r || field < 1 || field > most_fields || occ == INT32_MAX) return;
  const source from(r, text, length_of_item(text));
  const spot s = find(r, field, occ);
  if (!is_item(s, occ)) return append(h, r, find(r, field, occ + 1), field, occ + 1, from);
  std::uint8_t* const at = make_room(r, in_texts, s.at + length_of_item(as_text(s.at)), from.length + 1);
  if (!at) return;
  at[0] = separator;
  std::memcpy(at + 1, from.text, from.length);
  changed(h, field);
}

void occ_delete(record_handle h, int field, int occ) {
  record_buffer* const r = writable(h);
  if (!r || field < 1) return;
  occ = std::max(occ, 1);
  const spot s = find(r, field, occ);
  if (!is_item(s, occ)) return;
  // The separator goes with it: the one behind, or before the last item.
  const int length = length_of_item(as_text(s.at));
  const bool last = s.at[length] == 0;
  if (!make_room(r, in_texts, s.at - (last && occ > 1), -length - (!last || occ > 1))) return;
  changed(h, field);
}

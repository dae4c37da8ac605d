// Single items of a record's texts, as what they stand for.
#pragma once
#include "corekit/corekit.h"
#include "slotio.h"
#include "textops/textops.h"

// Copied out, since the address from occ_text is good only until the next write to the record.
inline std::string text_in(record_handle r, int field, int n = 1) {
  const char* text = occ_text(r, field, n);
  return {text, static_cast<std::size_t>(text_length(text))};
}
inline std::int64_t number_in(record_handle r, int field, int n = 1) {
  return text_to_int64(occ_text(r, field, n));
}
inline std::uint16_t day_in(record_handle r, int field, int n = 1) {
  return date_text_to_day(occ_text(r, field, n));
}

// With n 0 the number replaces the whole column.
inline void put_number_in(record_handle r, int field, int n, std::int64_t number) {
  occ_put_text2(r, field, n, std::to_string(number).c_str());
}
// Day 0 empties an item that is there but keeps its place, so later lines keep their numbers; past
// the end it adds nothing.
inline void put_day_in(record_handle r, int field, int n, std::uint16_t day) {  // 0: none
  char date[12] = "";
  occ_put_text2(r, field, n, day ? date_day_to_mmddyyyy(day, date) : "");
}

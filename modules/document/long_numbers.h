// Keys have room for the first 10 or 20 characters of a number. What two numbers have behind those only their
// records tell.
#pragma once
#include "get/common.h"
#include "records.h"

inline bool is_same_number(std::string a, std::string b) {
  for (std::string* number : {&a, &b}) std::erase(*number, ' ');  // as keys do
  return get::same_text(a, b);
}

// In any line of the field.
inline bool has_number(const record_buffer* r, int field, const std::string& number) {
  const column own(r, field);
  return std::ranges::any_of(own.texts, [&](const std::string& one) { return is_same_number(one, number); });
}

// For the files of this library.
#pragma once
#include <optional>
#include <span>
#include <utility>
#include "finder.h"

constexpr std::uint16_t has_value = 8;  // a key's value_width
constexpr std::uint64_t any_centre = ~std::uint64_t{0};
constexpr std::uint16_t whole_field = 1;    // a text_kind
constexpr std::uint16_t decimal_text = 16;  // a candidate_word

inline int operation_of(const seek_key& key) { return key.kind & seek_kind::operation; }
inline bool asks_for_same(const seek_key& key) {
  return operation_of(key) == seek_kind::equal || operation_of(key) == seek_kind::not_equal;
}

std::span<seek_key> keys_of(seek_block*, int prompt);
int decimals_of(std::uint32_t flags);
std::optional<std::int64_t> number_of(const char* text, std::uint32_t flags);  // or day, as the flags say

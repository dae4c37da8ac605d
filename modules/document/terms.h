// The terms that a record keeps.
#pragma once
#include "bookkit/bookkit.h"
#include "slotio/items.h"

// As a text, or in an older record as a number.
inline std::string terms_in(const record_buffer* r, int text, fixed_place number) {
  const std::string code = text_in(r, text);
  char packed[100];
  return code.empty() ? packed_terms_text(static_cast<std::uint32_t>(fixed_int(r, number)), packed) : code;
}

inline std::string terms_in_words(const std::string& code) {  // as documents show them
  char description[100];
  terms_block terms;
  terms_text(terms_mode::read, code.c_str(), &terms, description, sizeof description);
  return text_upper(description);
}

// Terms that were typed for the sale hold for whoever has it in the end. But they give no credit to a
// customer who must pay at once.
inline std::string agreed_terms(const std::string& typed, const std::string& his) {
  const auto are_paid_at_once = [](const std::string& code) {
    terms_block terms{};
    terms_text(terms_mode::read, code.c_str(), &terms, nullptr, 0);
    return (terms.flags & terms_flag::paid_at_once) != 0;
  };
  const bool hold = !typed.empty() && (are_paid_at_once(typed) || !are_paid_at_once(his));
  return hold ? typed : his;
}

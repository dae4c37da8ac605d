// A vendor's own numbers of his invoices. Keys have room for 20 characters of a number: where more are the
// same, the invoice itself tells.
#pragma once
#include "get/common.h"
#include "modules/document/records.h"
#include "tables/vb.h"

inline bool has_vendors_number(const record_buffer* invoice, std::string number) {
  const auto drop_blanks = [](std::string& text) { std::erase(text, ' '); };  // as keys do
  drop_blanks(number);
  column own(invoice, vb::text::vendors_number);
  std::ranges::for_each(own.texts, drop_blanks);
  return std::ranges::any_of(own.texts, [&](const std::string& one) { return get::same_text(one, number); });
}

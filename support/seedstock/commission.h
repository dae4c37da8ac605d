// Commission tax is kept back from what a vendor gets. It has a line of its own behind that of its variety:
// "ALFALFA commission tax @ 2.5%", or "@ 0.50/B" for so much a unit.
#pragma once
#include <cmath>
#include <optional>
#include <string>
#include "fixed_amount.h"
#include "textops/textops.h"

constexpr char commission_words[] = " commission tax @";

// The percentage that a line of that description takes of the amount above it.
inline std::optional<double> commission_share(const std::string& description) {
  const std::size_t at = description.find(commission_words);
  if (at == std::string::npos || !description.ends_with('%')) return std::nullopt;
  return num_text_to_double(description.c_str() + at + sizeof commission_words - 1);
}
inline amount percentage_of(amount sum, double percent) {
  return std::llround(static_cast<double>(sum) * percent / 100);
}

// What the lines of a document are to a kit, whose components stand right below it.
#pragma once
#include "records.h"

enum class kit_role : char {
  none,
  kit = '1',
  included,   // in the kit's own price
  priced,     // charged by itself
  rolled_up,  // its price is part of the kit's
  unpriced
};

// The column holds flag letters, and "3" has two meanings: a component that is charged by itself, and a line
// whose cost was typed.
constexpr std::uint32_t bit_of(kit_role role) { return 1u << (static_cast<char>(role) - '0'); }

kit_role role_in(std::uint32_t flags);                                 // where the line alone tells it
kit_role role_of(const column& kits, const column& prices, int line);  // of a stored document

// The same for other places where flags and prices stand.
template <class Flags, class Price>
kit_role role_among(Flags flags_of, Price price_of, int line) {
  std::uint32_t flags = flags_of(line);
  if (const kit_role role = role_in(flags); role != kit_role::none) return role;
  while (flags == bit_of(kit_role::priced) && --line > 0) {
    flags = flags_of(line);
    if (flags & bit_of(kit_role::kit) && !price_of(line)) return kit_role::priced;
  }
  return kit_role::none;
}

/*
 * Tells what a line is to a kit by its flag letters and, if need be, the prices above it.
 */
#include "kit_roles.h"

#include "bookkit/bookkit.h"

kit_role role_in(std::uint32_t flags) {
  // Leaves out `priced`, whose bit has a second meaning that role_among must settle.
  for (const kit_role role : {kit_role::kit, kit_role::included, kit_role::rolled_up, kit_role::unpriced})
    if (flags & bit_of(role)) return role;
  return kit_role::none;
}

kit_role role_of(const column& kits, const column& prices, int line) {
  return role_among([&](int n) { return flags_from_text(kits[n].c_str()); },
                    [&](int n) { return prices.number(n); }, line);
}

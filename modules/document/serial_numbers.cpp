/*
 * Judges from a serial number's record whether a document may bring or take its one piece, and
 * puts the reason into words if not.
 */
#include "serial_numbers.h"

#include <algorithm>
#include <cstdlib>

#include "document.h"
#include "get/common.h"
#include "tables/inventoryaux.h"

using is = inventoryaux::flags;

bool has_gone(const record_buffer* serial) {
  const std::int64_t flags = fixed_int(serial, inventoryaux::fixed::flags);
  return !get::global.sharpening && flags & is::serial && flags & is::dormant && !(flags & is::by_amount) &&
         fixed_int(serial, inventoryaux::fixed::quantity) <= 0;
}

const char* why_serial_stays(const record_buffer* serial, amount moved, amount before) {
  const bool by_amount = fixed_int(serial, inventoryaux::fixed::flags) & is::by_amount;
  if (moved == before || by_amount || get::global.sharpening) return nullptr;
  // What would be there without the stored version: with none on record and one that this version
  // took, 0 - (-1) gives 1.
  const amount there = fixed_int(serial, inventoryaux::fixed::quantity) - before;
  if (moved > 0 && there > 0) return " already has a quantity";
  if (moved < 0 && there <= 0 && has_gone(serial)) return " has no quantity";
  // More than one piece may go out where the record holds that many. Coming in, or with nothing
  // there, one is the limit.
  return std::abs(moved) > std::max(there, quantity_one) ? " is only one piece" : nullptr;
}

bool serials_may_move_again(const serial_moves& stored) {
  for (const auto& [address, moved] : stored) {
    const record_ptr serial = get::read(T_AUX, address);
    // `before` is 0, since a voided document moves nothing at present.
    const char* why = serial ? why_serial_stays(serial.get(), moved, 0) : nullptr;
    const std::string number = text_in(serial.get(), inventoryaux::text::number);
    if (why) return refuse_filing(("Serial Number " + number + why).c_str());
  }
  return true;
}

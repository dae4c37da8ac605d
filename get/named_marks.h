// Which goods a line means that names a serial number, lot or location.
#pragma once
#include "stock_entries.h"

namespace get {

// Who names a lot has it from wherever it lies, and from a place whatever lot lies there. A serial number
// only goes with a line that names it.
inline bool has_named(const marks& goods, const marks& named) {
  return goods.serial == named.serial && (!named.lot || goods.lot == named.lot) &&
         (!named.location || goods.location == named.location);
}

}

// What the look-ups keep for a task from one call to the next.
#pragma once
#include "pws.h"

struct get_block {
  std::uint32_t account_flags;  // of the last G/L account settled on
  bool kind_filter_on;          // as the last typed name left it
  bool dormant_names_ok;
  bool names_typed;       // until then the company's setting tells whether dormant names are accepted
  bool employee_box;      // the box of a name tells of the employee
  bool report_selection;  // the box never waits
};

namespace flag {
// A serial number, lot or location typed alone is looked for among those of the item that getinv is handed.
constexpr task_flag callers_item{&PWS::paint_flags, 0x8};
}

/*
 * Ranks goods that a document brings by the time it was first filed, which its record keeps in a
 * text field so that filing again does not move them.
 */
#include "arrival.h"

#include "get/taken_goods.h"
#include "slotio/items.h"

amount arrival_of(const filing& f, int text) {
  const std::string at =
      f.refiling() ? text_in(f.old_record.get(), text) : std::to_string(get::time_of_arrival());
  occ_put_text(f.record.get(), text, 0, at.c_str());
  return text_to_int64(at.c_str());
}

std::string place_in_stock(amount arrival, int line) {
  return arrival ? get::text_of_entry(arrival + line) : "";
}

std::string place_in_stock(const filing& f, amount arrival, int taken, int line) {
  if (arrival) return place_in_stock(arrival, line);
  const std::string before = text_in(f.old_record.get(), taken, line);
  // Old text without an entry puts the goods last.
  return get::entry_in(before) ? before : "";
}

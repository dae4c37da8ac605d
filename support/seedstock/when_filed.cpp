#include "when_filed.h"

#include "lot_lines.h"

lot_costs costs_when_filed(int db, const seed_goods& lot, mlDMA journal, std::span<const lot_move> own) {
  lot_costs there(lot);
  const mlDMA address = head_of(lot.record())->address;
  for (const lot_move& m : own)
    if ((m.lot ? m.lot : m.variety) == address) there.take_back(m.quantity, m.cents);
  const std::set<mlDMA> since = journals_since(db, journal);
  if (since.empty()) return there;
  for (const lot_line& l : lines_of_lot(db, address))
    if (since.contains(l.journal) && !l.is_late) there.take_back(l.quantity, l.cents);
  if (there.stock <= 0)
    there.per_unit = lot_costs(lot).per_unit;  // it was oversold: as the seed costs by now
  return there;
}

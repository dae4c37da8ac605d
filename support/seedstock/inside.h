// What the files of this library share, and nobody else needs.
#pragma once
#include <map>
#include <set>
#include "tables/process.h"
#include "tables/seed_entry.h"
#include "tables/seed_invoice.h"
#include "tables/seed_purchase.h"

// 0: null.
inline record_ptr read(int db, mlDMA address) { return record_ptr(address ? rcred(db, address) : nullptr); }

constexpr int journal_links = 1;  // the field of any document that names its journal record

// Counts the journal records from one of these to the others: later ones have higher numbers. Empty: one is
// missing.
std::map<mlDMA, int> order_of_filing(int db, const std::set<mlDMA>& journals);

// Where a line that moves a lot stands in its document's record.
struct line_place {
  int variety, lot;                          // values
  int quantity, unit, package, cost, moved;  // texts
  bool has_point;                            // quantities are typed decimals, else they have 4
  int moved_on = 0;                          // a text: of single lines
};
constexpr line_place of_purchase{seed_purchase::value::variety, seed_purchase::value::lot,
                                 seed_purchase::text::received, seed_purchase::text::unit,
                                 seed_purchase::text::package,  seed_purchase::text::unit_price,
                                 seed_purchase::text::moved,    true},
    of_invoice{seed_invoice::value::variety, seed_invoice::value::lot,
               seed_invoice::text::shipped,  seed_invoice::text::unit,
               seed_invoice::text::package,  seed_invoice::text::unit_cost,
               seed_invoice::text::moved,    true},
    of_from{process::value::from_variety, process::value::from_lot,
            process::text::from_quantity, process::text::from_unit,
            process::text::from_package,  process::text::from_cost,
            process::text::from_moved,    false},
    of_to{process::value::to_variety, process::value::to_lot,
          process::text::to_quantity, process::text::to_unit,
          process::text::to_package,  process::text::to_cost,
          process::text::to_moved,    false,
          process::text::to_date},
    of_entry{seed_entry::value::variety, seed_entry::value::lot,
             seed_entry::text::quantity, seed_entry::text::unit,
             seed_entry::text::package,  seed_entry::text::unit_cost,
             seed_entry::text::moved,    false};

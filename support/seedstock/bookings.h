// The open documents behind a variety's figures, as its screen lists them: a row for each document and date.
#pragma once
#include "open_lines.h"

struct booking {
  mlDMA document = 0;
  std::string number;      // "Bln-17" a sheet, "Prd-8" a purchase order for own production
  bool is_marked = false;  // an order with code C, a grower's contract
  std::string name;
  std::string date;  // as typed, else 04/15/2027
  std::uint16_t day = 0;
  double quantity = 0;    // in the variety's unit
  bool is_apart = false;  // for a later crop year, or expected elsewhere: shown, but not in the total
};
struct booking_list {
  std::vector<booking> rows;  // by date
  double total = 0;
};
// With the setting NOLOTSONBOOKINGLIST lines that name a lot are left out, and don't count.
booking_list bookings_of(const seed_goods& variety, stock_role);
booking_list bookings_of(const seed_goods& variety, stock_role, const open_lines& of_variety);  // lines_for

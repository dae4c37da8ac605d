// What there is of a lot or variety, and what of it can be sold.
//
// All figures are read from the records when they are asked for, in the unit that the caller names, else in
// that of the lot or variety. Lines for a later crop year don't count unless the settings INCLUDEALLCOMMITTED
// and INCLUDEALLEXPECTED say so. Nothing is written, and nothing stops half-way: whoever shows many of them
// looks for Esc himself, between two of them.
#pragma once
#include "open_lines.h"

// Which lines count this season.
struct current_season {
  current_season();
  bool has(const open_line&, stock_role) const;

 private:
  int year;
  bool all_committed, all_expected;
};

struct package_quantity {
  std::string place;  // package:location
  double quantity;
};
struct lot_figures {
  double on_hand = 0, committed = 0, expected = 0;
  double rejected = 0, non_saleable = 0;  // of what is on hand
  std::vector<package_quantity> committed_in, expected_in;
};
// `place` narrows the lines: "50LB BAG:WH2"; ":WH2" without a package there; "*:WH2" in any; "50LB:*" in
// packages that begin so, wherever. Without the documents `without`, which are being changed.
lot_figures get_lot_committedf(const seed_goods& lot, const std::string& unit = "",
                               const std::string& place = "", const std::set<mlDMA>& without = {});

struct variety_figures {
  double on_hand = 0;
  double consigned = 0, rejected = 0, non_saleable = 0;  // of what is on hand
  double committed = 0, committed_loose = 0;             // of it by lines without a lot
  double expected = 0, expected_loose = 0;               // by purchase orders
  double consigned_committed = 0;  // of what is consigned: neither is free, but it's the same seed

  double available() const {
    return on_hand - committed - rejected - non_saleable - consigned + consigned_committed;
  }
};
variety_figures get_inv_consignedf(const seed_goods& variety, const std::string& unit = "",
                                   const std::set<mlDMA>& without = {});
// Without open lines, and without the lots that have one of these states.
variety_figures stock_on_hand(const seed_goods& variety, const std::string& unit = "",
                              const char* left_out = "");
double committed_of_consigned(const open_lines& committing, const seed_unit&, int database);

// What a document takes of a lot or variety: is that more than lies there, but for what is promised to
// others?
struct wanted_seed {
  double quantity;
  seed_unit unit;
  amount had;                   // by its stored version, in the unit of the lot or variety
  std::set<mlDMA> promised_by;  // documents that it fulfils, and itself
};
bool is_insufficient(const seed_goods&, const wanted_seed&);
// `which`: "BIGBLUE.N1", where that isn't plain from where the user is.
void tell_insufficient(bool is_lot, const std::string& which = "");

// Of a lot by its status codes; of a variety as above.
struct held_stock {
  double non_saleable = 0, rejected = 0, consigned = 0;
};
held_stock LotNsRjCn(const seed_goods&);

// On hand less committed, of a variety by its number; no_such_variety when there is none.
constexpr double no_such_variety = -9999999999;
double GetVarietyAvailable(const std::string& number);

// How much of a variety a customer may buy in a crop year, and has ordered and got. In `unit`.
struct allocation {
  double allocated = -1, ordered = 0, invoiced = 0;  // -1: he has no allocation
  std::string unit;
};
// Crop year 0 is that of the day, day 0 the current allocation year's.
allocation GetAllocation(const seed_goods& variety, mlDMA customer, std::uint16_t day = 0, int crop_year = 0,
                         mlDMA without = 0);

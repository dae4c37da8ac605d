// The field in which a clerk names a variety and its lot, SOY100.A17, on all seed documents.
//
//   seed_choice c{variety, lot};                      as they stand in the record
//   if (pick_seed_item({.with_lots = true}, c)) ...    works on the current prompt and its text
//
// A text that begins one variety's number, or names it in full, finds it; else, and for '*', a list is
// offered. Afterwards the field holds the number, and lookup_status tells how it went (look_up in get/get.h).
#pragma once
#include "figures.h"
#include "get/row_list.h"
#include "grkit/lot_moves.h"

struct seed_choice {
  mlDMA variety = 0, lot = 0;
  std::string place =
      "";  // package:location of the row that was picked; of a typed lot, where it mainly lies
  bool is_new = false;  // the lot was made just now
};

struct seed_pick {
  bool with_lots = false;  // as documents ask: a variety that isn't on file may be added, too
  // The line moves stock: the list of lots opens when none is typed.
  bool moves_stock = false;
  // Lots that are for sale. Without it, and with moves_stock, a new lot may be made here.
  bool selling = false;
  std::string unit = "";            // of the line: figures in the list, and a new lot
  std::string package = "";         // of a new lot; "": as the variety is packed
  bool keeps_unit = false;          // the line's unit isn't that of the variety which stood there
  std::string package_filter = "";  // varieties whose package begins so, when there are any
};
// The variety, 0: none.
mlDMA pick_seed_item(const seed_pick&, seed_choice&);

// The list alone, of varieties whose number or specie begins so; "*": all. 0: nothing was chosen.
mlDMA pick_variety(const std::string& typed, const std::string& package_filter = "");

// Lots of a variety to choose from, with what is there and free of each, by package and location.
mlDMA pick_lot(const seed_goods& variety, const seed_pick&, std::string* place);
// The only place that a lot has; of several the one where most of it lies in the lot's own package. Where it
// lies only because of `but_for` doesn't count.
std::string main_place_of(mlDMA lot, const std::vector<lot_move>& but_for = {});
// A document that was to take the lot from there is carried out now: nothing may be left there, as the seed
// was brought elsewhere or has never lain there.
std::string location_by_now(const std::string& location, mlDMA lot);
// 0, after a message: it can't be. Without a package it has the variety's.
mlDMA make_lot(mlDMA variety, const std::string& number, const std::string& unit,
               const std::string& package = "");

// "500 Lbs", as all lists show quantities. Number, description, on hand and available: a row of varieties.
std::string quantity_in_list(double quantity, const std::string& unit);
std::vector<std::string> variety_row(const record_buffer*);
get::row_list list_of_varieties();  // for such rows

// Boxes beside the field: what there is of the line's variety and its lots. With a place only what lies
// there.
void inv_popup(const seed_goods&, const std::string& unit, const std::string& place = "");
void lots_popup(const seed_goods&);

// What the fields of all seed documents share, purchases and sheets too.
#pragma once
#include <array>
#include <functional>
#include <map>
#include "grkit/packages.h"
#include "modules/document/lines.h"

inline void put_if_empty(field f, const std::string& text, int line = 1) {
  if (f.empty(line)) f.put(text, line);
}
composite_account account_in_setting(const char* keyword, int scope = 0);  // no account: none is set

// The company's rates for seed, other goods and services: 8.125 percent is 81250. One that isn't set is as
// the others are, or else the first of the settings `otherwise`.
void read_tax_rates(const std::array<amount*, 3>& rates, std::initializer_list<const char*> otherwise = {});

// "LB" is one. "ALF301", a variety, would count acres by its first letter: false, after a message, and the
// field holds what it held before.
bool takes_unit(field unit, int line);
void drop_code(field codes, const char* code, int line);  // of "+,C"
// How much of the seed is alive, on all lines: more than all of it is a slip. For the checks before filing.
bool can_be_alive(field live_share);
bool can_be_taken_off(field discount);  // likewise: no customer gets money for what he buys
// A digit stands for a package that the company has defined: UOM3 is 50LB BAG. False, after a message: it has
// not.
bool take_defined_unit(const document_block&, field unit, field package, int line);
// Whoever sells 10 units of BULK, or of "TOTE 2000LB", is told that these are 10 pounds. Who counts the seeds
// of a variety without a seed count is told, too: it has one of them in a pound.
void tell_if_unmeasured(const seed_unit&, const seed_goods&);
// Lots of one variety may be kept in different units. Where one is put right to another, only the clerk knows
// whether he means the 100 bushels that he saw beside the wrong lot, or 100 pounds: he is asked.
bool is_in_unit_of_lot(const seed_goods& lot, const std::string& unit, bool has_quantity);
// A figure that was rounded and is converted back is as round as one that is just as much: 12.5, not 12.5001.
amount roundest(amount exact, const std::function<bool(amount)>& is_as_much);
// What one costs in the other unit, as round as it was told: 8.60 a bushel again, not 8.598.
amount cost_in_unit(amount cost, const seed_unit& from, const seed_unit& to, const seed_goods&);
// A line's unit is put right. The price that somebody has told there was for the former unit, or for the
// right one all along: for that in which it is nearer to what the goods usually cost. True: it stays as it
// is. `converted`: what it would be in the right unit, if it was for the former one.
bool is_for_right_unit(double told, double converted, double usual);
double cost_of_variety(const seed_goods&, const seed_unit&);  // what it should, or else has; 0: nobody knows
// The quantity by the other measure.
void measure_quantity(field quantity, const seed_goods&, amount live_share, bool by_pls, int line);
// Typed before the clerk has marked the line as pure live seed: of another lot it is as much by weight.
bool was_by_weight(field, field is_pls, int line);
// "50 lb bag:WH2" is a package and where it lies.
void take_package(field package, field location, int line);
// What an order or a clerk has told of a line's packing stays when its lot is named or corrected: ten totes
// that were ordered aren't ten of the lot's bags. What the goods before had brought gives way to the new
// lot's, but for `agreed` packages that are counted.
packing told_packing(const packing&, const seed_goods& before, const std::string& unit, bool agreed);
// Before a document is filed that takes so much out of lots, in their units. Whoever takes more of one than
// is left is asked: most often it is a wrong lot, and nobody knows what seed has cost that isn't there, nor
// what it was like. Others who then take of that lot aren't asked again. `before`: what the stored version
// takes of it.
bool may_take(const document_block&, field item, std::map<mlDMA, amount> taken,
              const std::function<amount(mlDMA)>& before);
// Into fields that are still empty: `place`, as it was picked, or what the goods are packed in themselves.
void offer_package(field package, field location, const seed_goods&, const std::string& place, int line);
// The main place of a lot, as if the document itself had moved nothing there: it may have been told a wrong
// one.
std::string place_of_lot(const document_block&, mlDMA lot);
// Whoever empties one of them means the usual again: seed without a place is missed where it lies.
void offer_place_again(const document_block&, field package, field location, const seed_goods&, int line);
int location_field(document_block&, field package, const seed_goods&);  // the current field
// For a document that is un-voided, on its filing's copy of the screen: the seed that it takes may have been
// brought elsewhere since, or its place was put right.
void take_from_present_place(record_buffer* screen, field location, field lot, field quantity);

// Package and location stand in one column of the record, "50LB BAG:WH2", and in two of the screen.
void store_packing(record_buffer* screen, field package, field location, record_buffer*, int text);
void show_packing(const record_buffer*, int text, field package, field location);
// Seeds in a pound, which the record keeps in another form.
void store_seed_counts(record_buffer*, int text);
void show_seed_counts(const record_buffer*, int text, field);
// With a search key for one of the two `part`s.
int compare_places(seek_block&, const record_buffer*, int text, std::string packing::*part);
// Orders for the crop year 2027 may say 27, and so may the key.
int compare_crop_year(seek_block&, const std::string& told);

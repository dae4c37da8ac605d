// Finds the lines of an order or contract that serve a line of another document: an order that draws from a
// contract, an invoice or receipt against an order. Works on plain lines and writes nothing.
//
// The line that is named comes first, then all from the top. What is wanted is served by lines of the same
// variety, lot, package, location and ship date; where that isn't enough, these no longer have to agree, in
// the order in which they stood in the way. Last come other varieties of the same specie, if somebody agrees.
#pragma once
#include "open_lines.h"

struct matched_line {
  mlDMA variety = 0, lot = 0;
  double quantity = 0;  // wanted; of the other document: open
  seed_unit unit;
  std::string place;        // package:location
  std::string description;  // counts where there is no variety
  std::string ship_date;
  int number = 0;  // its number; of the wanted line: the one that it names, 0 none
  bool closed = false;
  bool is_pure = false;   // the quantity is for pure live seed, and no lot tells yet how much that is in bulk
  double pure_share = 0;  // of its lot; 0: unknown
  bool is_for_pure = false;  // in bulk of its lot, but another one serves with as much pure live seed
  int documents = 0;         // that have served its order
  double rounding = 0;       // what it still has to give, as earlier takes were rounded to 4 decimals
};

seed_unit unit_of(const matched_line&);  // with the package by which it is counted
// How much of the other line a pound of this one's lot makes up for, where that is for pure live seed.
double pure_factor(const matched_line& wanted, const matched_line& other);

struct serving {
  int number = 0;       // of the line that serves
  double quantity = 0;  // in the unit that it had then
  seed_unit unit = {};  // that one; empty: the line still has it
  bool is_pure = false;  // of pure live seed: the line had no lot yet
  int split_from = 0;    // of an order: the line got its lot by this, and was a part of that line, or is it
};
// What goes back into the line, which may be sold by another unit by now.
double quantity_for(int db, const matched_line&, const serving&);
double exact_quantity_for(int db, const matched_line&, const serving&);  // not rounded to 4 decimals

bool same_specie(int db, mlDMA variety, mlDMA other);

struct match_rules {
  // Whether a line of that variety will do for this one. Null: never.
  std::function<bool(const record_buffer* wanted, const record_buffer* offered)> accepts = nullptr;
};
// Takes it off the lines. What none has left goes below 0 on the first that fits, and `is_short` is set.
std::vector<serving> match_line(int db, std::vector<matched_line>& lines, const matched_line& wanted,
                                const match_rules&, bool* is_short);

// As documents keep it with their line: "10=3:4L* 4:6U/50LB_BAG", for 10 of its own unit 4 pounds of pure
// live seed of line 3 and 6 bags of line 4. "4<3:" is for a line 4 that was split from line 3.
struct served {
  double quantity = 0;
  std::vector<serving> by;
};
std::string text_of(const served&);
served served_in(const std::string& text);
std::string quantity_text(double);  // 4 decimals at most, without zeros at the end

// A document has brought `before` to `now`: some line has got more than it waits for, and than it would have
// got of that document alone.
bool gets_too_much(const record_buffer* before, const record_buffer* now, int ordered_field, int open_field);

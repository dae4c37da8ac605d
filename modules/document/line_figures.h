// What a line comes to: its quantity, price and amount follow from each other.
//
// A clerk tells it by a price, an amount, a price level, a margin or a discount. What he has typed last, and
// not emptied since, holds, whatever else is put right on the line.
//
//   const told_cost before = note_typed_cost(f, line);  // one of these cells is being typed
//   ...                                                 // the line costs what is usual
//   const told_cost told = last_told_cost(f, line);     // but for this
//
// - An amount is for as many goods as there were, and others cost as much for each. Where nobody has named an
//   item or told how many there are, it is for all of them, however many are typed then. For goods that come
//   back (a quantity below 0) it is given back.
// - Whoever empties the price that an amount or a margin has made wants the item's own. So does whoever
//   empties the discount that an amount has left.
#pragma once
#include "document.h"
#include "typed.h"

struct line_figures {
  field item, price, amount, ordered;
  field charged;         // how many of them are shipped or received; a screen may lack it
  field level = {};      // of prices: the item's follows from it
  field margin = {};     // makes the price, as an amount does
  field discounts[2] = {};  // in money, for as many goods as an amount; or a percentage
  field freight = {};       // its share in the amount, which the goods don't cost
  bool may_be_free = false;  // an amount of 0 gives the goods away; else it tells nothing
};

struct told_cost {
  field by;  // 0: nothing
  amount figure = 0;
  amount quantity = 0;      // that the amount is for; 0: for as many as are still to be typed
  bool is_for_all = false;  // however many there are
};
told_cost note_typed_cost(const line_figures&, int line);  // gives what has held so far
told_cost last_told_cost(const line_figures&, int line, std::initializer_list<field> among = {});
void put_told(const document_block&, field, amount, int line);  // it stands there again
void forget_told(const line_figures&, int line, std::initializer_list<field>);

// While this lives, the goods on a line are measured in another way, as in another unit, and their price is
// converted. So is what the clerk has told.
struct told_conversion {
  told_conversion(const line_figures&, int line);
  ~told_conversion();
  told_conversion(const told_conversion&) = delete;
  told_conversion& operator=(const told_conversion&) = delete;

 private:
  const line_figures f;
  const int line;
  const amount price, quantity;
};

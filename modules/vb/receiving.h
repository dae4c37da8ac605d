// What the lines of a stored invoice bring, for all that files them, takes them back or corrects them later.
#pragma once
#include <map>

#include "vb.h"

struct receipt {
  explicit receipt(const record_buffer* r)
      : invoice(r),
        ordered(r, vb::text::ordered),
        received(r, vb::text::received),
        prices(r, vb::text::unit_price),
        from_order(occ_value(r, vb::value::order, 1)) {}

  amount quantity(int line) const { return received_quantity(received, ordered, line); }
  // That the vendor still owes. On an order it stands there.
  amount missing(int line) const {
    return from_order ? 0 : std::max<amount>(ordered.quantity(line, quantity_one) - quantity(line), 0);
  }
  int lines() const { return occ_count_values(invoice, vb::value::item); }

  // `came_as`: how the stored version came; "": the item tells, as for what comes now.
  void move(const vb_block&, int line, int direction, amount price, amount cents, mlDMA document,
            std::string& taken, const std::string& came_as = "") const;

  const record_buffer* invoice;
  column ordered, received, prices;
  bool from_order;
};

// What the stored version has posted for its lines, without what it has taken off the cost of sales.
column posted_cents(const filing&);
// The goods of lines that a bill changes, also those that kits consist of, and how many more come of them.
std::map<mlDMA, amount> changing_goods(const filing&, const std::vector<bool>& staying);
std::map<mlDMA, amount> leaving_goods(const filing&);  // of one that is voided or deleted
// A kit on a corrected bill shares its cost among its components by what they cost when the bill came,
// whatever they have come to cost since. "": it has none.
std::string shares_of_kit(const filing&, const receipt& now, int line, amount arrival);

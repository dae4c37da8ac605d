// What the lines of a stored purchase invoice bring, for all that files them, takes them back or corrects
// them later.
#pragma once
#include "modules/document/lines.h"
#include "modules/document/records.h"
#include "tables/vb.h"

// Without a quantity a line is for one, but nothing is received beside a quantity ordered.
amount received_quantity(const column& received, const column& ordered, int line);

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
  void move(const document_block&, int line, int direction, amount price, amount cents, mlDMA document,
            std::string& taken, const std::string& came_as = "") const;

  const record_buffer* invoice;
  column ordered, received, prices;
  bool from_order;
};

// How goods of an item come now: so many stock units in one of the bill's; K before them: as a kit or a
// service.
std::string comes_as(const record_ptr& item);
amount pack_of(const std::string& came_as);
amount cost_of_unit(amount price, const std::string& came_as);

// Where the stored version has the item, which may stand on another line by now; 0: it's new.
int stored_line(const filing&, mlDMA item, int line);

// Another variety or lot was typed over that of a line. When its own is typed again, that was a slip, and the
// line has its unit, packages and price back as they were told before.
#pragma once
#include "modules/document/fields.h"

// A line's variety and lot with what they have brought, or somebody has told of them.
struct seed_terms {
  mlDMA variety, lot;
  char unit[10], package[60], location[60];
  amount live_share, price;
  bool operator==(const seed_terms&) const = default;
};

struct seed_columns {
  field item, unit, package, location, price = {}, account = {};  // the lot stands behind the variety
  field offset = {}, live_share = {};
};

struct typed_over_line {
  field item;
  int line;  // 0: none
  seed_terms before, now;
  composite_account account, offset;

  // Before the line gets another variety. False: what stands there is a slip still. Who has told something of
  // it means it.
  bool note(const seed_columns&, int line);
  // After that, when all that it brings stands on the line.
  void keep(const seed_columns&, int line);
  // Whether the line's own seed was typed again.
  bool is_of(const seed_columns&, int line, mlDMA variety, mlDMA lot) const;
  void put_back(const seed_columns&, int line) const;  // all but the price
};

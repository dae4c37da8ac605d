// Which lines of the credited invoice had the seed that comes back.
#pragma once
#include "seed_sales.h"

struct sold_part {
  int line;
  double quantity;  // in the unit of the lot
};
std::vector<sold_part> sold_before(const seed_sale_block&, int line);  // none: it has no such seed

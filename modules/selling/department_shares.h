// An invoice whose head names no department is shared out among those of its lines: each gets its costs, the
// tax on what it has sold and its part of the payment, which were posted to none. So each balances by itself.
#pragma once
#include <vector>

#include "modules/document/journal.h"

struct department_sale {
  mlDMA centre;  // 0: none
  amount sold;   // a credit memo's is below 0
  bool is_taxed;
  std::vector<posting_line> costs;  // as they are posted
};

// As it is posted: the tax, what is paid, so much of that by card, and what is owed.
struct sale_foot {
  posting_line tax, paid, by_card, owed;
};

void share_out_sale(journal_entry&, const std::vector<department_sale>& lines, const sale_foot&);

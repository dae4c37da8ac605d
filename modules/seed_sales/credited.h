// Which lines of the credited invoice had the seed that comes back.
#pragma once
#include "modules/selling/credits.h"
#include "seed_sales.h"
#include "tables/seed_invoice.h"

constexpr filed_figures seed_figures{.currency = seed_invoice::text::currency,
                                     .discount = seed_invoice::text::discount,
                                     .discount_posting = seed_invoice::text::discount_posting,
                                     .told_discount = seed_invoice::text::told_discount,
                                     .goes_on = seed_invoice::text::mix_mark,
                                     .line_tax_posting = seed_invoice::text::line_tax_posting,
                                     .credits_below_0 = true};

bool credits_sale(const seed_sale_block&);  // a sale names its own memos in the same field

struct sold_part {
  int line;
  double quantity;  // in the unit of the lot
};
std::vector<sold_part> sold_before(const seed_sale_block&, int line);  // none: it has no such seed
void note_credited_line(const seed_sale_block&, int line);             // for other memos of that invoice

// Of stored ones: the invoice's line that has sold what came back on the memo's. 0: none has.
int line_credited(const record_buffer* sale, const record_buffer* memo, int line);

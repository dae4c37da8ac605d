// Tests of a lot, and pure live seed: the part of a lot that is seed of its kind (purity) and will grow
// (germination). Seed may be sold by it: 100 pounds of 85 % hold 85 pounds of pure live seed, which cost as
// much. Records keep bulk; only screens and forms show the other.
#pragma once
#include <optional>
#include "fixed_amount.h"
#include "goods.h"

// Which test of a lot counts: the one that is marked, else the newest; where the lot has none, its parent's.
struct seed_test {
  const record_buffer* lot = nullptr;  // whose it is; null: there is none
  int line = 0;
};
seed_test purity_test(const seed_goods&);
struct germination {
  double total = 0, hard = 0;  // 0.9, of which 0.05 is hard seed that will germinate later
  seed_test test = {};
};
germination germination_of(const seed_goods&);

// 0.855; 0: unknown. A lot that has only one of the two tests goes by that.
double lot_pls_pct(const seed_goods&);

// In place; the price goes the other way. `fraction` 0: the lot's own. When that isn't known either, nothing
// changes. Either pointer may be null.
void pls_to_bulk_f(const seed_goods& lot, double* quantity, double* price, double fraction = 0);
void bulk_to_pls_f(const seed_goods& lot, double* quantity, double* price, double fraction = 0);
// With 4 decimals, the fraction too: 8550 is 85.5 %.
amount pls_to_bulk(const seed_goods& lot, amount quantity, amount fraction = 0);
amount bulk_to_pls(const seed_goods& lot, amount quantity, amount fraction = 0);

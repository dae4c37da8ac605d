// Purchase invoices of the sample company.
#pragma once
#include "get/common.h"
#include "tables/tj.h"
#include "tables/vb.h"
#include "tests/fixtures/invoices.h"

using namespace std::string_literals;

// Looks up in the database what a played script has left there, so that tests can compare records
// and not just screens. read_bill goes through the whole table for a number and gives null when no
// bill has it; figure_of builds on that. The other methods value an item's stock and sum up
// journals by day.
struct purchase : invoice {
  const std::string hoses = "open VB\nenter IRONWOOD | IW-1 | 10 | HOSE\ngo UP:1\nenter 25.00\n";

  amount worth(const char* item) const { return stock_value(read(T_ITEM, item).get()); }
  amount figure_of(const char* number, fixed_place place) const {
    return fixed_int(read_bill(number).get(), place);
  }
  record_ptr read_bill(const std::string& number) const {
    for (const mlDMA at : all(T_VB))
      if (record_ptr r = read_of(db, T_VB, at); text_in(r.get(), vb::text::number) == number) return r;
    return nullptr;
  }
  // What bills have posted to the cost of sales, or documents of another kind.
  std::map<std::uint16_t, amount> costs_by_day(std::int64_t kind = tj::kind::purchase_invoice) const {
    std::map<std::uint16_t, amount> costs;
    for (const mlDMA at : all(T_TJ)) {
      const record_ptr journal = read_of(db, T_TJ, at);
      if (fixed_int(journal.get(), tj::fixed::kind) != kind ||
          fixed_int(journal.get(), tj::fixed::flags) & tj::flags::voided)
        continue;
      // Occurrences count from 1. A day gets its entry with its first line on 5040, so an empty
      // map means there was no such line, not that they cancel out.
      for (int n = occ_count(journal.get(), tj::text::amount); n; --n)
        if (name_of(T_GL, occ_value(journal.get(), tj::value::account, n)) == "5040")
          costs[day_in(journal.get(), tj::fixed::date)] += number_in(journal.get(), tj::text::amount, n);
    }
    return costs;
  }
};

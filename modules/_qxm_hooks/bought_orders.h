// The marketer's sales order as his nurseries get it: each has a purchase order of its own, on his screen and
// in the file that goes there.
#pragma once
#include "driver.h"
#include "partners.h"

struct sales_order {
  record_ptr record;
  std::string number, ship_to_name;
  mlDMA customer = 0;
  std::vector<int> lines;  // that nurseries are told of
  bool is_chain = false;   // its nurseries each see the whole order

  explicit sales_order(mlDMA address);
  mlDMA link(int field, int line) const { return occ_value(record.get(), field, line); }
  std::string text(int field, int line = 1) const { return text_in(record.get(), field, line); }
};
mlDMA nursery_of(const sales_order&, int line);  // that the line names, or else its item's grower
std::vector<mlDMA> nurseries_of(const sales_order&);

// Which lines a nursery gets. One that only sends on what another grows sees them without quantities.
enum class share { none, seen, own };
struct order_lines {
  std::vector<int> from;  // the sales order's line
  std::vector<share> shares;
};
order_lines lines_for(const sales_order&, mlDMA nursery);

// `answers`: of the popup that asks before an order is sent.
void fill_order(driven_screen& bq, const sales_order&, const std::string& number, const partner& nursery,
                const order_lines&, const record_buffer* answers);
exchange_file order_file(driven_screen& bq, const sales_order&, const std::string& number, const order_lines&,
                         const record_buffer* answers);

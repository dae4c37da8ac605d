// What seed orders and seed invoices share: the lines with their varieties, lots, units and prices. A
// module's block begins with a seed_sale_block, which knows the prompts by what they mean.
//
//   struct order_block : seed_sale_block { order_fields own; };
//
// Records keep quantities and prices in bulk. A line that is sold by pure live seed shows the other figures.
#pragma once
#include "bookkit/bookkit.h"
#include "grkit/units.h"
#include "modules/document/lines.h"

// The prompts. One that a screen lacks is 0: it reads as empty and takes nothing.
struct seed_sale_fields {
  field number, date, customer, address, ship_to, salesman, customers_order, ordered_by, terms, ship_via,
      comments, price_code, receivable_account, ship_date, warehouse, acres;
  field tax_rate, tax, total, pounds;

  // Lines
  field item, ordered;
  field shipped;  // that amounts go by; on an order, what is still to be shipped
  field unit, package, location, description, price, amount, taxable, discount;
  field is_pls, pls_share, seed_count, germination, purity, inert, other_crop, weed_seed, tested, treatment,
      coating, origin, seed_size, label_note, seed_class, trait, agreement, end_user;
  field account, line_codes, unit_cost, weight, price_of_pound;
  field is_vat, vat_rate, vat, pdf;

  field lot() const { return item.behind(1); }
};

struct seed_sale_block : document_block {
  seed_sale_fields at;

  // The company's settings
  bool taxes_all, prices_by_table, asks_supervisor_for_holds, asks_supervisor_for_credit;
  amount seed_tax, other_tax, service_tax;  // 4 decimals
  composite_account sales_account, receivable_account, discount_account;
  char scan_lead, scan_end;  // what a scanner sends round the code of a lot, 0: nothing
  char places[200];          // from which the user may sell; "": from all

  // What the customer brings
  composite_account customers_account;
  mlDMA first_centre;  // of new lines' accounts
  char account_mask[20], price_class[10];
  amount name_rate, credit_limit, balance;  // the rate has 6 decimals
  amount open_orders;                       // his others; below 0: not asked yet
  char last_customer[40];
  bool needs_order_number, is_exempt, credit_warned;
  amount tax_rate;  // 6 decimals

  refusal name_refused, account_refused, item_refused;
  int line_below_cost;  // that the user was told of last
};

void start_seed_sale(seed_sale_block&);  // its prompts are found: reads the company's settings

// What a line names, for its units, tests and classes.
inline seed_goods goods_of(const seed_sale_block& m, int line) {
  const mlDMA lot = m.at.lot().link(line);
  return {lot ? lot : m.at.item.link(line), m.database};
}
inline seed_unit unit_of(const seed_sale_block& m, int line) {
  const std::string unit = m.at.unit.text(line);
  return {unit.empty() ? "L" : unit, m.at.package.text(line)};
}
inline bool is_by_area(const std::string& unit) { return unit.starts_with('A') || unit.starts_with('H'); }

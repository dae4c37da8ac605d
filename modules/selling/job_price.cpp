/*
 * Prices an item for a job as an invoice would: the customer's terms and the rule that fits the
 * item give the price, which is then rounded as invoices show it. The total is made from that
 * rounded price, not from the exact one.
 */
#include "job_price.h"

#include "modules/document/records.h"
#include "prices.h"
#include "rightskit/rightskit.h"
#include "selling.h"
#include "tables/ar.h"
#include "tables/defaults.h"
#include "tables/inventory.h"

// The rule's code goes before the customer's, and his before the company's.
static std::string price_code(const document_block& b, const record_buffer* customer,
                              const price_rule& rule) {
  if (!rule.price_code.empty()) return rule.price_code;
  const std::string his = text_in(customer, ar::text::price_code);
  return his.empty() ? company_text(b, defaults::settings::price_code) : his;
}

// Whole cents, unless the company's invoices show more.
static amount as_invoiced(const document_block& b, amount price) {
  char decimals[100];
  get_setting(b.system_defaults, 0, "UNIT PRICE DECIMALS", decimals);
  if (*decimals == '4') return price;
  // With 4 decimals, 1.2345 becomes 1.2300.
  return rounded_quotient(price, price_units_in_cent) * price_units_in_cent;
}

amount job_price(const document_block& b, const record_ptr& item, mlDMA owner, std::uint16_t day,
                 amount quantity) {
  if (!item) return 0;
  // Priced as for one, so the number of hours can't reach another price.
  if (has_flag(item, inventory::flags::labour)) quantity = quantity_one;
  const record_ptr customer = customer_record(read_of(b.database, T_NAME, owner).get());
  const price_terms terms{invoice_figures, customer.get(), number_in(customer.get(), ar::text::discount), day,
                          setting_is_on("CATEGORY PRICING", -1)};
  const price_rule rule = rule_for(terms, item);
  return as_invoiced(b, price_of(terms, item, price_code(b, customer.get(), rule), quantity, rule).price);
}

amount job_price_of_all(const document_block& b, const record_ptr& item, mlDMA owner, std::uint16_t day,
                        amount quantity) {
  // The quantity comes in only here for labour. A price of 33.35 for 0.25 makes 8.3375: 8.33 for
  // labour, 8.34 for other items.
  const amount price = job_price(b, item, owner, day, quantity);
  return has_flag(item, inventory::flags::labour) ? scaled_product(price, quantity, units_in_cent)
                                                  : rounded_product(price, quantity, units_in_cent);
}

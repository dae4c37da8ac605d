// What seed is sold for.
//
// Lots and varieties have price lists. Each line of one holds for a price class, "" for all, and from some
// quantity on; it is per package, "50LB". A lot's list counts before that of its variety; the lowest price
// that fits the line is taken. What was agreed with the customer wins over both.
#pragma once
#include "units.h"

struct price_request {
  seed_unit unit;  // of the line, in which the price is wanted
  double quantity = 0;
  std::string price_class;  // the line's, else the customer's
  double agreed = 0;        // the customer's own price, per `agreed_per`
  std::string agreed_per = "";
  const record_buffer* sold_as = nullptr;  // a substitute, which has prices of its own
};
double calc_price_line(const seed_goods&, const price_request&);  // 0: there is none
std::vector<double> price_breaks(const seed_goods&,
                                 const price_request&);  // the quantities from which on it may be another one

// What the customer's record (table ar) says of a variety. Price 0: nothing special.
struct customers_price {
  std::string price_class, per;
  double price = 0;
};
customers_price agreed_price(const record_buffer* customer, const seed_goods&,
                             const record_buffer* sold_as = nullptr);
// The two together: what this customer would pay. `customer` may be null.
double GetSeedPrice(const seed_goods&, const record_buffer* customer, double quantity, const seed_unit&);

// Price tables are CSV files in the company's folder, named after a customer. The first line has the
// varieties, and the unit of the prices; then comes a line for each coating, and one for what each treatment
// adds:
//
//   UM=M,SOY100,SOY200
//   NONE,48.50,51.00
//   XC1,52.00,0                 0, or nothing: as in the first column
//   TREATMENTS:
//   TR9,3.25,4.00
//
// Without a file there is no price, and no message; a variety or coating that it lacks is told.
struct table_price {
  double price = 0;
  std::string unit = "L";
};
table_price GetPriceFromTable(const std::string& table, const seed_goods&);

// What is still to be shipped, 4 decimals. Where more was shipped than ordered, the record tells by how much,
// below 0: nothing is open then.
amount open_on_order(const record_buffer* order, int line);
bool is_called_off(const record_buffer* order, int line);  // it has code C: its rest isn't wanted any more

// What each line of a stored order is worth, in cents and before tax. Components add nothing to their mix.
std::vector<amount> worths_of_order(const record_buffer* order);
std::vector<amount> worths_in_its_currency(const record_buffer* order);  // as the customer was told
amount worth_of_order(const record_buffer* order, int line);  // likewise, of one
bool costs_its_parts(const record_buffer* order, int mix);    // nobody has agreed on another price for it

// Of what is open, and wasn't called off, the lines that have a lot, with the discounts below them. A mix has
// those of its components.
amount open_worth_of_lots(const record_buffer* order);

// What the customer's open orders come to, in cents, but for one of them. A mix counts once.
amount GetOpenSalesOrderBalance(mlDMA customer, mlDMA without_order = 0);

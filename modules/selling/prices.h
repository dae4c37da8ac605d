// What an item costs a customer: plain data in, plain data out. Nothing here knows a screen.
//
// A price is found in this order. The price code names a column of the item; a column without a price works
// from the cost. A quantity break may lower it. Then the customer's rule for the item replaces or lowers it,
// and his discount on everything lowers it again. A promotion holds when it is lower still.
#pragma once
#include <optional>

#include "fixed_amount.h"
#include "get/common.h"

// How a document reckons prices: an invoice rounds once, at the end. Orders and quotations cut off what lies
// below the last decimal, at each step; and a price that a discount has lowered is one of whole cents.
enum class whole_cents : std::uint8_t { never, where_they_were, always };  // after the customer's discount
struct price_figures {
  bool rounded;
  whole_cents discounted = whole_cents::never;
  bool ignores_days = false;  // of the customer's rules
  bool from_cost = true;      // where an item has no price
};

constexpr price_figures invoice_figures{.rounded = true};
constexpr price_figures order_figures{.rounded = false, .discounted = whole_cents::where_they_were};
constexpr price_figures quotation_figures{
    .rounded = false, .discounted = whole_cents::always, .ignores_days = true};

struct price_terms {
  const price_figures& figures;
  const record_buffer* customer;  // null: no rule holds
  amount discount;                // his, on everything
  std::uint16_t day;
  bool by_category;  // the item's category has the prices
};

// The first of the customer's rules that holds for an item. Without any all of it is empty.
struct price_rule {
  std::optional<amount> price;
  amount discount = 0;
  std::string price_code;
};
price_rule rule_for(const price_terms&, const record_ptr& item);
// For the item, on any day.
bool rules_name_code(const record_buffer* customer, const record_ptr& item, const std::string& code);

struct item_price {
  const record_ptr& item;
  record_ptr category;  // the item that stands for it, where prices go by categories
  int column;           // of the price code, or of the quantity break that has given the price
  amount price;         // 4 decimals

  const record_buffer* columns() const { return category ? category.get() : item.get(); }
};
item_price price_of(const price_terms&, const record_ptr& item, const std::string& code, amount quantity,
                    const price_rule&);

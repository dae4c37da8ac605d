// An order that becomes an invoice: what is made of it, and which papers.
#pragma once
#include <set>
#include "driver.h"
#include "get/common.h"
#include "modules/document/records.h"
#include "popups.h"
#include "tables/inventory.h"
#include "tables/ko.h"
#include "tables/nv.h"

enum step {
  make_anew = 1,
  print_invoice,
  bill_of_lading,
  build,
  recipe_list,
  recipe_cards,
  item_labels,
  box_labels,
  chosen_items,
  chosen_boxes
};

struct made_item {
  std::string code, label;  // "": it gets none
  std::string theirs;       // the customer's code for it
  amount quantity = 0;      // also two cases and a half
  bool has_recipe = false;

  amount whole_ones() const { return quantity / quantity_one; }  // each has its label
};

struct delivery {
  int day;
  amount arrived;  // when its invoice was filed first
  std::string invoice;
  auto operator<=>(const delivery&) const = default;
};

struct order_conversion {
  record_ptr answers, order;
  mlDMA address = 0;
  std::string number, invoice, reference, customer, box_label, item_label;
  std::string date;  // of the invoice that is made anew: the sale stays in its month. "": today
  std::vector<made_item> items, cases;  // bouquets, and the boxes that they go into
  std::vector<mlDMA> firms;             // whose own labels are used first
  bool was_billed = false;              // before: its invoice stands
  std::set<delivery> deliveries;        // also those whose invoice is void
  std::string built_for;                // the invoice whose bouquets are built anew. "": the next one
  bool ships_less = false;  // the company ships no more than there is

  bool needs_invoice() const {
    constexpr step steps[] = {make_anew, print_invoice, bill_of_lading, chosen_items, chosen_boxes};
    return std::ranges::any_of(steps, [this](step s) { return wants(s); });
  }
  bool is_standing() const { return !text_in(order.get(), ko::text::standing).empty(); }
  bool wants(step s) const {
    return !text_in(answers.get(), steps_popup::first_step + static_cast<int>(s) - 1).empty();
  }
};

inline bool has_recipe(const record_buffer* item) {
  return occ_count_values(item, inventory::value::components) > 0;
}
inline mlDMA sale_numbered(const std::string& number) {
  return get::find_exact(T_INVOICE, nv::index::number, number);
}
inline mlDMA invoice_of(const order_conversion& c) { return sale_numbered(c.invoice); }
record_ptr if_standing(const order_conversion&, mlDMA invoice);  // null: it is void, or another order's
bool is_invoice_of(const order_conversion&, const record_buffer* invoice);
int day_posted(const record_buffer* document);

// building.cpp. They give what went wrong; "": nothing
std::string build_all(const order_conversion&, driven_screen& ic);
std::string take_apart(const order_conversion&, driven_screen& ic);
// What is built for the order, and hasn't gone with another invoice, goes with this one. False: it is locked.
bool goes_with(const order_conversion&, const std::string& invoice);

// conversion_papers.cpp
void print_papers(const order_conversion&);

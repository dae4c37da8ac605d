// Purchase orders: the screen "BQ". An order posts nothing. It stands in the lists of its items until the
// invoices that receive it (modules/vb) have left nothing open.
#pragma once
#include "modules/buying/buying.h"
#include "modules/document/open_orders.h"
#include "tables/bq.h"

// The prompts that only purchase orders have.
struct bq_fields {
  field still_open;  // of a line: it moves with the quantity ordered
  field total, flags, ship_date, receipts_left;
};

struct bq_block : purchase_block {
  bq_fields own;
};

inline bq_block& order_of(document_block& b) { return static_cast<bq_block&>(b); }
inline const bq_block& order_of(const document_block& b) { return static_cast<const bq_block&>(b); }
bq_block& order();  // of the calling task

// fields.cpp
int quantity_field();
int item_field();
void extend_line(const bq_block&, int line, amount typed = 0);
void add_up(document_block&);

// storing.cpp
bool check_order(document_block&);
bool store_order(filing&);
bool unpost_order(filing&, undo);
std::string show_order(document_block&);
std::vector<std::string> order_row(const document_block&, record_buffer*);

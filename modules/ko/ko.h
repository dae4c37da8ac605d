// Sales orders: the screen "KO".
//
// An order posts nothing and reserves no stock. Its goods list it until all is shipped, invoices lower what
// is open of it (modules/document/open_orders.h), and the quotation that it was made from names it.
#pragma once
#include "modules/selling/currency.h"
#include "modules/selling/orders.h"

struct ko_fields {
  field quotation, interval, invoices_left, last_invoiced, ship_date;
};
struct ko_block : sale_block {
  ko_fields own;
  composite_account receivable_account;  // the company's, or the last one typed
  bool in_stored_currency;               // the screen's currency came with the order, and goes with it
};
inline ko_block& order_of(document_block& b) { return static_cast<ko_block&>(b); }
inline const ko_block& order_of(const document_block& b) { return static_cast<const ko_block&>(b); }

extern const document order_document;  // life.cpp
ko_block& order_block();               // the calling task's

// head.cpp: the fields of the head, and what an order takes from its customer
int name_field();
int date_field();
int currency_field();
int quotation_field();
int account_field();
int terms_field();
int interval_field();
void show_customer(ko_block&, const record_buffer* customers_name);  // of a stored order

// lines.cpp
int inventory_field();
int pallet_tag();
void add_up_order(document_block&);
currency_figures figures_of(const ko_block&);
void show_in_its_currency(document_block&);
extern const sale_kind order_sale;

// storing.cpp
bool check_order(document_block&);
bool store_sales_order(filing&);
bool unpost_order(filing&, undo);
std::vector<mlDMA> quotation_of(const document_block&);

// rest.cpp
int order_price();
int open_total();
int price_from_screen();
int price_to_screen();

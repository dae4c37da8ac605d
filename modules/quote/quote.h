// Quotations: the screen "QUOTE". They stand among the sales orders, with a flag of their own.
//
// A quotation changes nothing but itself. It lists the orders and invoices that were made from it, and shows
// what a sale would earn: the margin is what remains of the price behind the cost.
#pragma once
#include "modules/selling/orders.h"

struct quote_fields {
  field last_day, next_contact, phone, documents, total_margin;
};
struct quote_block : sale_block {
  quote_fields own;
};
inline quote_block& quotation_of(document_block& b) { return static_cast<quote_block&>(b); }
inline const quote_block& quotation_of(const document_block& b) { return static_cast<const quote_block&>(b); }

quote_block& quotation_block();  // the calling task's

// head.cpp
int name_field();
int date_field();
int customers_number();
void forget_customer(quote_block&);
void show_customer(quote_block&, const record_buffer* customers_name);

// lines.cpp
int inventory_field();
int quantity_field();
void add_up_quotation(document_block&);
extern const sale_kind quotation_sale;

// storing.cpp
bool check_quotation(document_block&);
bool store_quotation(filing&);
bool unpost_quotation(filing&, undo);
bool documents_are_free(const document_block&);  // of other users, who are named
void show_documents(const quote_block&);

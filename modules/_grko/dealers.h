// Exports for programs of dealers (support/conduit/README.md). They work on the calling task's record.
#pragma once
#include <string>

#include "mem_block.h"

int dealer_create_salesorder();
int dealer_create_salesorder2();
int dealer_update_salesorder();
int dealer_add_line_items();
int dealer_list_salesorders();
int dealer_get_salesorder();
int dealer_void_salesorder();
int dealer_finalize_salesorder();
int web_add_lots();
int AddLotsToWebSalesorder();
int WebOrderSeed();

mlDMA order_in_request(record_buffer*);  // of field 1, by its address or number; 0: there is none
bool is_figure(const std::string&, int line);  // of the request; else the caller is told so. None is fine

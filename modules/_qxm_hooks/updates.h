// Items and customers that the marketer sends along with an order, so that the nursery knows them.
#pragma once
#include "partners.h"

// Of the sales order's items, each behind its components, with their photos.
struct item_update {
  exchange_file file{exchange_kind::inventory};
  std::vector<std::string> photos;  // bare names in the picture folder
};
item_update items_of(const record_buffer* order);
exchange_file customer_update_of(const record_buffer* order);  // with his ship-tos, and that of the order

// Each is one change; applied again it changes nothing. False, after a message: it can't be applied.
bool take_items(const exchange_record&);
bool take_customer(const exchange_record&);

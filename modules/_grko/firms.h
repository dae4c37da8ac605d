// What single firms want of their orders. Everybody else's orders know nothing of it.
#pragma once
#include "grko.h"

// Pallets and their tags: each has the number of its tag, then lines of the order with their cases. The list
// is made when the order is filed with a first tag number.
bool asks_for_pallets();  // before the filing: shall a list that was made be made again?
void store_pallets(filing&);
std::string shipping_label(const std::string& order_number);

// Seed in hard boxes: the customer pays a deposit for them, which stands on a line below.
void settle_deposit(const order_block&, int line);
void drop_deposit(const order_block&, int line);  // the seed goes

int GetPalletTagNumber();

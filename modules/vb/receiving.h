// What the lines of a stored invoice change in the stock.
#pragma once
#include <set>

#include "vb.h"

// What the stored version has posted for its lines, without what it has taken off the cost of sales.
column posted_cents(const filing&);
std::set<mlDMA> goods_of_stored(const filing&);  // also those that kits consist of

// What the lines of a stored invoice change in the stock.
#pragma once
#include <map>

#include "vb.h"

// What the stored version has posted for its lines, without what it has taken off the cost of sales.
column posted_cents(const filing&);
// The goods of lines that a bill changes, also those that kits consist of, and how many more come of them.
std::map<mlDMA, amount> changing_goods(const filing&, const std::vector<bool>& staying);
std::map<mlDMA, amount> leaving_goods(const filing&);  // of one that is voided or deleted

// What the lines of a stored invoice change in the stock.
#pragma once
#include <set>

#include "vb.h"

std::set<mlDMA> goods_of_stored(const filing&);  // also those that kits consist of

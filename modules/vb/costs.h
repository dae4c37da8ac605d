// How goods come, and what their items cost from then on: receiving.cpp and costs.cpp.
#pragma once
#include <map>

#include "modules/document/told_costs.h"
#include "vb.h"

using item_costs = std::map<mlDMA, amount>;
// When all goods of the invoice are moved. `known`: before that, which tells their cost.
void tell_costs(const filing&, const item_costs& known);
void take_costs_back(const filing&, undo);

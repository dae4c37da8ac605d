// How goods come, and what their items cost from then on: receiving.cpp and costs.cpp.
#pragma once
#include <map>

#include "modules/document/told_costs.h"
#include "vb.h"

// How goods of an item come now: so many stock units in one of the bill's; K before them: as a kit or a
// service.
std::string comes_as(const record_ptr& item);
amount pack_of(const std::string& came_as);
amount cost_of_unit(amount price, const std::string& came_as);

using item_costs = std::map<mlDMA, amount>;
// When all goods of the invoice are moved. `known`: before that, which tells their cost.
void tell_costs(const filing&, const item_costs& known);
void take_costs_back(const filing&, undo);

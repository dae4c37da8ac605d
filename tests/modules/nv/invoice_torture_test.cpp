// Whatever a clerk does to invoices and orders, in any order, the books agree with the invoices that stand.
#include "tests/fixtures/any_order.h"

namespace {

const trade garden_supplies{
    .family = "",
    .item_first = false,
    .customers = {"BAKER", "BAKER", "BAKER", "MILLER", "LAKESIDE", "OAKS"},
    .goods = {"HOSE", "HOSE", "HOSE", "RAKE", "FEED", "VS101", "CORN.L102", "STARTER", "DELIVERY"},
    .ordered = {"RAKE", "HOSE"},
    .at_many_costs = "HOSE",
    .last_line = "1 | BEDKIT",
    .kits = {{"STARTER", {{"SHOVEL", 1}, {"RAKE", 1}, {"GLOVES", 2}}}},
    .serials = "MOWER.M100"};

struct garden_center : any_order {
  garden_center() : any_order(garden_supplies) {}
};

}

TEST_F(garden_center, has_right_books_after_any_order_of_deeds) { work_by_chance(); }

// Whatever a clerk does to invoices and orders, in any order, the books agree with the invoices that stand.
#include "tests/fixtures/any_order.h"

namespace {

struct garden_center : any_order {
  garden_center() : any_order(garden_supplies) {}
};

}

TEST_F(garden_center, has_right_books_after_any_order_of_deeds) { work_by_chance(); }

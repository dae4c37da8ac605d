// An order's way from the marketer to the nursery and back, between two stations with FTP servers of their own.
#include "tests/fixtures/flower_trade.h"

#include <thread>

#include "tables/bq.h"
#include "tables/ko.h"

namespace {

record_ptr order_of(sample_company& at, table_slot table, const char* number) {
  at.open();
  return get::read(table, get::find_exact(table, 1, number));
}

constexpr char sends_an_order[] = R"(
open KO
go NM
enter GROVE | PO-77 | 2 | CASE-SUN
press F10
expect screen QXF_POPUP_1
press F10
message Update and order have been sent to Carvosta
answer
)";

constexpr char accepts_it[] = R"(
message An order is pending
answer A
expect screen QXF_POPUP_2
press F9
)";

TEST(flower_trade, an_order_goes_to_the_nursery_and_its_answer_comes_back) {
  flower_trade trade;
  ASSERT_EQ(trade.marketer.play(sends_an_order), "");
  ASSERT_EQ(trade.nursery.play(accepts_it), "");
  {
    const record_ptr order = order_of(trade.nursery, T_ORDER, "QX100-01");
    ASSERT_TRUE(order);
    EXPECT_EQ(text_in(order.get(), ko::text::customers_order), "PO-77");
    EXPECT_EQ(get::number_of(T_ITEM, occ_value(order.get(), ko::value::item, 1)), "CASE-SUN");
  }
  trade.nursery.close();
  ASSERT_EQ(trade.marketer.play("wait 3000"), "");
  const record_ptr bought = order_of(trade.marketer, T_BQ, "QX100-01");
  ASSERT_TRUE(bought);
  EXPECT_TRUE(fixed_int(bought.get(), bq::fixed::flags) & bq::flags::accepted);
}

}

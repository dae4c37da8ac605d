// The freight of seed, and who follows when that is shared out anew.
#include <cstring>
#include "seed_buyer.h"
#include "tables/seed_purchase.h"

namespace {

// Half of the seed was sold when its bill was typed anew, at 2.00 and with 10.00 of freight: that is for all
// of it.
TEST_F(seed_buyer, shares_freight_with_seed_that_was_sold_before) {
  const std::string bill = "go VI\nenter K-1\nexpect @ = Select:\n",
                    costs = "open LOTCOST\nenter ALF301.K1\nexpect ALL = 105.00\n";
  EXPECT_EQ(
      company.play(without_standard_cost + "pass at its former cost\n" + bought("K-1", 100, 2.50) +
                       "open NV\nenter RUSK\ngo QO:1\nenter 50 | ALF301.K1\npress F10\nexpect NA empty\n"
                       "press F9\nopen VB\n" +
                       bill + undone("D") +
                       "enter BASIN | K-1 | 100 | ALF301.K1\ngo UP:1\nenter 2.00\ngo QO:2\nenter 1 | "
                       "ALF301.K1\ngo AM:2\n"
                       "enter 10.00\nclick Costs\ngo LC:2\nenter 7,B\n" +
                       filed + "press F9\n" + costs + "press F9\nopen VB\n" + bill + undone("V") + bill +
                       undone("U") + bill + "go DS:1\nenter Certified\n" + filed + "press F9\n" + costs +
                       "press F7\nmessage Invoice 1001\nanswer Y\nexpect ALL = 105.00\npress F9\n" +
                       cost_variance(""),
                   "IRIS"),
      "");
  EXPECT_EQ(company.check(), "");
}

// The seed stood on the wrong lot, and its freight on the right one, of which half was sold.
TEST_F(seed_buyer, counts_freight_once_when_its_seed_comes_to_the_lot_later) {
  EXPECT_EQ(company.play(without_standard_cost +
                             "pass at its former cost\nopen VB\nenter BASIN | K-1 | 100 | "
                             "ALF301.K2\ngo UP:1\nenter 2.00\ngo QO:2\nenter 1 | "
                             "ALF301.K1\ngo AM:2\nenter 10.00\nclick Costs\ngo LC:2\nenter "
                             "7,B\n" +
                             filed +
                             "press F9\nopen NV\nenter RUSK\ngo QO:1\nenter 50 | ALF301.K1\npress F10\n"
                             "expect NA empty\npress F9\nopen VB\ngo VI\nenter K-1\nexpect @ = Select:\n"
                             "go IN:1\nenter ALF301.K1\n" +
                             filed + "press F9\nopen LOTCOST\nenter ALF301.K1\nexpect ALL = 105.00\n",
                         "IRIS"),
            "");
  EXPECT_EQ(company.check(), "");
}

// 100 of 1000 pounds were sold at 2.00, and the others told to cost 3.00. Then 500 come at 3.00, with 50.00
// of the freight.
TEST_F(seed_buyer, counts_freight_for_the_seed_that_came_with_it) {
  EXPECT_EQ(company.play(without_standard_cost + "today TODAY-10\n" + bought("K-1", 1000, 2.00) +
                             "today TODAY+5\nopen NV\nenter RUSK\ngo QO:1\nenter 100 | ALF301.K1\npress "
                             "F10\nexpect NA empty\npress F9\ntoday TODAY+5\nopen LOTCOST\nenter ALF301.K1\n"
                             "press F6\nmessage What does it cost\nanswer 3.00\npress F9\n"
                             "open VB\nenter BASIN | K-2 | 500 | ALF301.K1\ngo UP:1\nenter 3.00\ngo QO:2\n"
                             "enter 200 | CLV12.C3\ngo QO:3\nenter 1 | FRT\ngo UP:3\nenter 70\n"
                             "message Apportion\nanswer Y\n" +
                             filed +
                             "press F9\nopen LOTCOST\nenter ALF301.K1\nexpect ALL = 4250.00\npress F7\n"
                             "message All that was taken\nanswer\npress F9\n" +
                             cost_variance("-900.00"),
                         "IRIS"),
            "");
  EXPECT_EQ(company.check(), "");
}

// 7650 pounds lie there at 1.79. A freight bill is no dearer clover.
TEST_F(seed_buyer, adds_all_of_a_freight_bill_to_the_lot) {
  EXPECT_EQ(
      company.play("open VB\nenter BASIN | F-1 | 100 | CLV12.C3\ngo UP:1\nenter 2.50\nclick Details\ngo FL\n"
                   "enter F\n" +
                       filed + "press F9\n" + lot_costs("CLV12.C3", "1.8227"),
                   "IRIS"),
      "");
  EXPECT_EQ(company.check(), "");
}

TEST_F(seed_buyer, gives_no_freight_to_seed_that_goes_back) {
  EXPECT_EQ(
      company.play("open VB\nenter BASIN | K-1 | 100 | ALF301.A26 | -20 | ALF301.A26 | 50 | CLV12.C3 | 1 | "
                   "FRT\ngo UP:4\nenter 15.00\nmessage Apportion\nanswer Y\nexpect AM:2 = 10.00\n"
                   "expect QO:3 = -20\nexpect QO:4 = 50\nexpect AM:5 = 5.00\n",
                   "IRIS"),
      "");
}

// Another lot was meant. The freight of the second line stays there.
TEST_F(seed_buyer, takes_the_freight_of_seed_along_to_its_right_lot) {
  EXPECT_EQ(company.play("open COMMISSION\nenter ALFALFA | 2.5[2160]\npress F10\nexpect menu\n"
                         "open VB\nenter BASIN | K-1 | 600 | ALF301.A26\ngo QO:3\nenter 400 | CLV12.C3\n"
                         "go QO:4\nenter 1 | FRT\ngo UP:4\nenter 100\nmessage Apportion\nanswer Y\n"
                         "expect AM:3 = 60.00\n" +
                             filed +
                             "go VB\nenter 6001\nexpect @ = Select:\ngo IN:1\nenter ALF301.A27\n"
                             "expect IN:3 = ALF301.A27\nexpect AM:3 = 60.00\nexpect IN:5 = CLV12.C3\n" +
                             filed,
                         "IRIS"),
            "");
  EXPECT_EQ(company.check(), "");
}

// 600 and 400 pounds share 100.00, and 20.00 that come on top. It was 1600.
TEST_F(seed_buyer, shares_freight_out_anew_when_a_quantity_is_corrected) {
  EXPECT_EQ(company.play("open VB\nenter BASIN | K-1 | 600 | ALF301.A26 | 400 | CLV12.C3 | 1 | FRT\ngo UP:3\n"
                         "enter 100\nmessage Apportion\nanswer Y\ngo QO:5\nenter 1 | FRT\ngo UP:5\nenter 20\n"
                         "message Apportion\nanswer Y\ngo QO:1\nenter 1600\nexpect AM:2 = 16.00\n"
                         "expect AM:3 = 80.00\nexpect AM:5 = 4.00\nexpect AM:6 = 20.00\ngo AM:3\nenter 70\n"
                         "go QO:1\nenter 600\nexpect AM:2 = 12.00\nexpect AM:3 = 70.00\n",
                         "IRIS"),
            "");
}

// An older version has filed the first purchase, which doesn't tell what was shared. On the second, each
// lot's cost was typed, and follows the weights as well.
TEST_F(seed_buyer, knows_shared_freight_from_costs_that_were_typed_when_a_stored_purchase_is_corrected) {
  ASSERT_EQ(company.play("open VB\nenter BASIN | K-1 | 600 | ALF301.A26 | 400 | BRM40.B7 | 1 | FRT\ngo UP:3\n"
                         "enter 100\nmessage Apportion\nanswer Y\n" +
                             filed +
                             "enter BASIN | K-2 | 600 | ALF301.A26 | 600 | ALF301.A26 | 400 | ALF301.A27\n"
                             "enter 400 | ALF301.A27\ngo UP:2\nenter 0.10\ngo UP:4\nenter 0.10\nclick Costs\n"
                             "go LC:2\nenter 7,B\ngo LC:4\nenter 7,B\n" +
                             filed,
                         "IRIS"),
            "");
  const int db = company.open();
  record_ptr older(rcredl(db, get::find_exact(T_VB, seed_purchase::index::number, "6001")));
  occ_put_text(older.get(), seed_purchase::text::shared, 0, "");
  ASSERT_TRUE(rcwrtd(db, older));
  company.close();
  EXPECT_EQ(company.play("open VB\ngo VB\nenter 6001\nexpect @ = Select:\ngo QO:1\nenter 900\n"
                         "expect AM:2 = 69.23\ngo QO:3\npress Ctrl+Delete\nexpect AM:2 = 100.00\n"
                         "expect QO:3 empty\n" +
                             filed +
                             "go VB\nenter 6002\nexpect @ = Select:\ngo QO:1\nenter 900\n"
                             "expect AM:2 = 60.00\nexpect AM:4 = 40.00\n",
                         "IRIS"),
            "");
}

// The vendor still asks for 100.01, and the tax of the second alfalfa isn't that of the first.
TEST_F(seed_buyer, leaves_the_freight_of_a_deleted_line_to_the_others) {
  EXPECT_EQ(
      company.play(
          "open COMMISSION\nenter ALFALFA | 2.5[2160]\npress F10\nexpect menu\n"
          "open VB\nenter BASIN | K-1 | 600 | BRM40.B7 | 400 | ALF301.A26\ngo QO:4\nenter 1000 | ALF301.A27\n"
          "go QO:6\nenter 1 | FRT\ngo UP:6\nenter 100.01\nmessage Apportion\nanswer Y\n"
          "go QO:1\npress Ctrl+G\ngo IN:2\nenter CLV12.C3\nexpect IN:3 = BRM40.B7\nexpect AM:3 = 23.07\n"
          "expect IN:4 = CLV12.C3\ngo QO:2\npress Ctrl+Delete\nexpect AM:2 = 30.00\ngo QO:1\nenter 0\nexpect "
          "AM:2 empty\nexpect AM:5 = 28.57\n"
          "go QO:1\nenter 600\nexpect AM:2 = 30.00\nexpect AM:5 = 20.00\nexpect AM:8 = 50.01\n" +
              filed +
              "go VB\nenter 6001\nexpect @ = Select:\ngo QO:6\npress Ctrl+Delete\nexpect AM:2 = 60.01\n"
              "expect AM:5 = 40.00\nexpect DS:6 empty\n" +
              filed,
          "IRIS"),
      "");
  EXPECT_EQ(company.check(), "");
}

// Clover is typed behind 600 and 400 pounds that share 100.00, and bears its part of it. When all seed was a
// mistake, the freight waits for that which comes.
TEST_F(seed_buyer, shares_freight_with_seed_that_is_typed_later) {
  EXPECT_EQ(company.play("open VB\nenter BASIN | K-1 | 600 | ALF301.A26 | 400 | BRM40.B7 | 1 | FRT\ngo UP:3\n"
                         "enter 100\nmessage Apportion\nanswer Y\ngo QO:5\nenter 1000 | CLV12.C3\n"
                         "expect at QO:7\nexpect AM:2 = 30.00\nexpect AM:4 = 20.00\nexpect AM:6 = 50.00\n"
                         "go QO:1\npress Ctrl+Delete\npress Ctrl+Delete\npress Ctrl+Delete\n"
                         "expect AM:1 = 100.00\nexpect IN:1 empty\nexpect QO:2 empty\ngo QO:2\n"
                         "enter 500 | ALF301.A27\nexpect IN:1 = ALF301.A27\nexpect AM:1 = 100.00\n" +
                             filed,
                         "IRIS"),
            "");
  EXPECT_EQ(company.check(), "");
}

// 1000 pounds share 200.00, and as many come with an order that is named then. It was the wrong one.
TEST_F(seed_buyer, shares_freight_with_the_seed_of_an_order_that_is_named_later) {
  EXPECT_EQ(
      company.play("open BQ\nenter HOLM | 400 | ALF301.A26 | 600 | BRM40.B7\n" + filed +
                       "enter HOLM | 1000 | ALF301.A27\n" + filed +
                       "press F9\nopen VB\nenter HOLM | K-1 | 500 | CLV12.C3 | 500 | SWG5.S1 | 1 | FRT\n"
                       "go UP:3\nenter 200\nmessage Apportion\nanswer Y\nclick Receiving\ngo BQ:5\n"
                       "enter 3001\nexpect at BQ:9\nexpect AM:2 = 50.00\nexpect AM:6 = 40.00\n"
                       "go BQ:5\nenter 3002\nexpect at BQ:7\nexpect AM:2 = 50.00\nexpect AM:6 = 100.00\n"
                       "expect IN:7 empty\n" +
                       filed,
                   "IRIS"),
      "");
  EXPECT_EQ(company.check(), "");
}

}

// Seed that is ordered, received and paid, on a sample company.
#include "tables/seed_purchase.h"
#include <gtest/gtest.h>
#include <cstring>
#include <set>
#include <thread>
#include "bookkit/bookkit.h"
#include "get/common.h"
#include "grkit/lot_moves.h"
#include "rightskit/rightskit.h"
#include "seedstock/line_matching.h"
#include "slotio/items.h"
#include "tables/lot.h"
#include "tables/seed_invoice.h"
#include "tables/seed_purchase_order.h"
#include "tables/tj.h"
#include "tests/fixtures/clerks/seed.h"
#include "tests/fixtures/pole_display.h"
#include "tests/fixtures/session.h"

namespace {

struct seed_buyer : testing::Test {
  sample_company company{"seed"};

  // As a script: "COST" of a lot, and "to come" of an order's line.
  static std::string cost_variance(const std::string& sum) {
    return "open GL\nenter 5300\nexpect BALANCE " + (sum.empty() ? "empty" : "= " + sum) + "\npress F9\n";
  }
  const std::string without_standard_cost =
      "pass Prebuy\npass this season\npass add it now | Y\npass exceed | Y\nopen INVENTORY\nenter ALF301\n"
      "click Details\ngo STDCOST\nenter 0\npress F10\nexpect @ = Filed. Add:\npress F9\n";
  static std::string bought(const char* number, int pounds, double price) {
    return std::string("open VB\nenter BASIN | ") + number + " | " + std::to_string(pounds) +
           " | ALF301.K1\ngo UP:1\nenter " + std::to_string(price).substr(0, 4) +
           "\npress F10\nexpect NM empty\npress F9\n";
  }
  static std::string lot_costs(const char* lot, const char* cost) {
    return std::string("open LOT\nenter ") + lot + "\nexpect COST = " + cost + "\npress F9\n";
  }
  static std::string order_awaits(const char* line, const char* quantity) {
    return std::string("open BQ\ngo BQ\nenter 3001\nclick Receiving\nexpect ND:") + line + " = " + quantity +
           "\npress F9\n";
  }
  static std::string undone(const char* letter) {
    return std::string("press F8\nmessage or delete\nanswer ") + letter + "\nexpect @ = Add:\n";
  }
  // To which departments an account's postings belong.
  std::set<std::string> centres_of(const char* account) {
    std::set<std::string> centres;
    const int db = company.open();
    for (mlDMA at = mlfirst(db, dadfil(db, tj::table)); at; at = mlget(db, at, 1)) {
      const record_ptr r(rcred(db, at));
      for (int n = occ_count(r.get(), tj::text::amount); n; --n)
        if (get::number_of(T_GL, occ_value(r.get(), tj::value::account, n)) == account)
          centres.insert(get::number_of(T_GL, occ_value(r.get(), tj::value::centre_1, n)));
    }
    company.close();
    return centres;
  }
};
const std::string filed = "press F10\nexpect NM empty\n";

// 12600.00 and 8800.00 of alfalfa, 23600.00 of corn, 250.00 of freight; less 535.00 of commission tax. The
// alfalfa was 300.00 cheaper than it should be, and then 200.00 dearer. Fungicide for 180.00 was no stock.
TEST_F(seed_buyer, ends_a_day_with_the_costs_worked_out_beforehand) {
  std::ifstream in(source_folder() / "tests/scripts/seed_company/buyers_day.script");
  ASSERT_EQ(company.play(std::string(std::istreambuf_iterator(in), {}), "IRIS"), "");
  EXPECT_EQ(company.check(), "");
  const std::string paid = "go VB\nenter 6001\nexpect @ = Select:\nexpect PD = 36135.00\n";
  EXPECT_EQ(company.play("open VB\n" + paid +
                             "go DS:1\nenter Certified\nmessage This invoice has been paid\nanswer\n" +
                             filed + paid,
                         "IRIS"),
            "");
  EXPECT_EQ(company.check(), "");
}

// 640 bags lie there at 116.50. Bags are counted, thousands of seeds bought: 8000 M are 100 bags.
TEST_F(seed_buyer, takes_back_what_a_purchase_has_moved_whatever_the_lot_says_by_then) {
  const std::string bought =
      "open VB\nenter BASIN | X-1 | 8000 | CRN4210.4210-F\ngo UM:1\nenter M\ngo UP:1\nenter 1.60\n"
      "expect AM:1 = 12800.00\nexpect SCT:1 = 1000.00\n" +
      filed + "press F9\n";
  EXPECT_EQ(company.play(bought + lot_costs("CRN4210.4210-F", "116.7027") +  // (74560.00 + 11800.00) / 740
                             "open LOT\nenter CRN4210.4210-F\ngo SEEDS\nenter 2000\npress F10\npress F9\n"
                             "open VB\ngo VB\nenter 6001\nexpect @ = Select:\n" +
                             undone("D") + "press F9\n" + lot_costs("CRN4210.4210-F", "116.5000"),
                         "IRIS"),
            "");
  EXPECT_EQ(company.check(), "");
}

TEST_F(seed_buyer, gives_an_order_back_just_what_was_taken_from_it) {
  const std::string order = "open BQ\nenter BASIN | 1000 | CLV12 | 500 | CLV12\n" + filed + "press F9\n",
                    receipt =
                        "open VB\nenter BASIN | X-1\nclick Receiving\ngo BQ:1\nenter 3001\ngo IN:1\nenter "
                        "CLV12.C3\ngo IN:2\nenter CLV12.C3\ngo QR:1\nenter 1600\n";
  EXPECT_EQ(company.play(order + receipt +
                             "press F10\nmessage greater than on order 3001\nanswer\nexpect NM empty\n"
                             "press F9\n" +
                             order_awaits("1", "-600") + order_awaits("2", "0") +
                             "open VB\nenter BASIN | X-2\nclick Receiving\ngo BQ:1\nenter 3001\n"
                             "message Nothing is open on this order\nanswer\nexpect IN:1 empty\npress F9\n"
                             "message Abandon\nanswer Y\n" +
                             "open VB\ngo VB\nenter 6001\nexpect @ = Select:\n" + undone("V") + "press F9\n" +
                             order_awaits("1", "1000") + order_awaits("2", "500"),
                         "IRIS"),
            "");
  EXPECT_EQ(company.check(), "");
}

// 10 pounds are to go back, and go in two parts: the order stays open until then. Of 2 that came too many 1
// goes back.
TEST_F(seed_buyer, sends_seed_back_on_an_order_part_by_part) {
  const auto sent = [](const char* quantity) {
    return std::string("open VB\nenter BASIN | X") + quantity +
           "\nclick Receiving\ngo BQ:1\nenter 3001\ngo QR:1\nenter " + quantity + "\n" + filed + "press F9\n";
  };
  const std::string is_closed = "open BQ\ngo BQ\nenter 3001\nexpect FL = 1\npress F9\n";
  EXPECT_EQ(
      company.play("open BQ\nenter BASIN | -10 | ALF301.A26\n" + filed + "enter BASIN | 10 | CLV12.C3\n" +
                       filed + "press F9\n" + sent("-4") + order_awaits("1", "-6") +
                       "open BQ\ngo BQ\nenter 3001\nexpect FL empty\npress F9\n" + sent("-6") +
                       order_awaits("1", "0") + is_closed +
                       "open VB\nenter BASIN | X-3\nclick Receiving\ngo BQ:1\nenter 3002\ngo QR:1\n"
                       "enter 12\npress F10\nmessage greater than on order\nanswer\nexpect NM empty\n"
                       "enter BASIN | X-5 | -1 | CLV12.C3\nclick Receiving\ngo BQ:1\nenter 3002\n"
                       "message Nothing is open on this order\nanswer\n" +
                       filed,
                   "IRIS"),
      "");
  EXPECT_EQ(company.check(), "");
}

// A ton each, though the variety comes in bags of 50 pounds: into a lot that is made for them, and into one
// of bags that was named before the order. No date gets lost that is none.
TEST_F(seed_buyer, receives_the_packages_that_were_ordered_whatever_their_lot_is_packed_in) {
  EXPECT_EQ(
      company.play(
          "pass add it now | Y\nopen BQ\nenter BASIN | 10 | ALF301\ngo UM:1\nenter U\ngo HP:1\n"
          "enter 2000LB TOTE:BIN7\ngo UC:1\nenter 4300\n" +
              filed + "press F9\nopen VB\nenter BASIN | X-1\n" +
              "click Receiving\ngo BQ:1\nenter 3001\ngo IN:1\nenter ALF301.K8\ngo IN:1\nenter ALF301.K9\n"
              "expect LOC:1 = BIN7\ngo QR:1\nenter 4\ngo RD\nenter 13452026\n"
              "message Date error\nanswer\npress F10\nmessage Date error\nanswer\n"
              "expect at RD\nenter 12302026\n" +
              filed +
              "enter BASIN | X-2\ngo QO:1\nenter 6 | ALF301.A26\ngo BQ:1\nenter 3001\n"
              "expect HP:1 = 2000LB TOTE\n" +
              filed + "press F9\n" + lot_costs("ALF301.K9", "4300.0000") +
              "open LOT\nenter ALF301.A26\nexpect ONHAND = 40500.0000\npress F9\n" + order_awaits("1", "0"),
          "IRIS"),
      "");
  EXPECT_EQ(company.check(), "");
}

// 1,000 pounds at 2.00. Another variety has its own price and place, and then the ordered one costs 2.15
// usually.
TEST_F(seed_buyer, pays_what_was_ordered_though_the_variety_was_mistyped) {
  EXPECT_EQ(
      company.play("open BQ\nenter BASIN | 1000 | ALF301\ngo HP:1\nenter BULK:BIN7\ngo UC:1\nenter 2.00\n" +
                       filed +
                       "press F9\nopen VB\nenter BASIN | X-1\nclick Receiving\ngo BQ:1\nenter 3001\n"
                       "go QR:1\nenter 900\ngo IN:1\nenter CLV12.C3\nexpect LOC:1 = WH1\ngo IN:1\n"
                       "enter ALF301.A26\nexpect QR:1 = 900\nexpect HP:1 = BULK\nexpect LOC:1 = BIN7\n"
                       "click Invoice\nexpect UP:1 = 2.0000\nexpect AM:1 = 1800.00\n" +
                       filed,
                   "IRIS"),
      "");
  EXPECT_EQ(company.check(), "");
}

// Its price was another one, which went into the cost of the seed or didn't: the order waits for it no
// longer.
TEST_F(seed_buyer, closes_an_order_whose_freight_was_billed) {
  const std::string
      order = "open BQ\nenter BASIN | 600 | ALF301.A26 | 400 | CLV12.C3 | 1 | FRT\ngo UC:3\nenter 70\n",
      receipt = "press F9\nopen VB\nenter BASIN\nclick Receiving\ngo BQ:1\nenter ",
      freight = "\nclick Invoice\ngo UP:3\nenter 100\nmessage Apportion\nanswer ",
      is_closed = "\nclick Receiving\nexpect ND:3 = 0\nexpect FL = 1\npress F9\n";
  EXPECT_EQ(
      company.play(order + filed + receipt + "3001" + freight + "N\n" + filed +
                       "press F9\nopen BQ\ngo BQ\nenter 3001" + is_closed + order + filed + receipt + "3002" +
                       freight + "Y\nexpect AM:2 = 60.00\nexpect AM:4 = 40.00\nexpect AM:5 empty\n" + filed +
                       "press F9\nopen BQ\ngo BQ\nenter 3002" + is_closed,
                   "IRIS"),
      "");
  EXPECT_EQ(company.check(), "");
}

// Whichever was filed last.
TEST_F(seed_buyer, tells_on_which_day_the_last_seed_of_a_contract_came) {
  const auto last_came = [](const std::string& day) {
    return "press F9\nopen GROWERCONTRACT\ngo BQ\nenter 3001\nexpect LI " + day + "\npress F9\n";
  };
  const std::string purchase = "open VB\ngo VB\nenter 6001\nexpect @ = Select:\n",
                    receiver = "open RECEIVER\ngo PN\nenter R701\nexpect @ = Select:\n";
  EXPECT_EQ(
      company.play("pass add it now | Y\nopen GROWERCONTRACT\nenter HOLM\ngo QO:1\nenter 1000 | WHT88\n" +
                       filed +
                       "press F9\nopen RECEIVER\nenter 3001 | WHT88.W3\nenter 10000 | 4000\ngo DA\n"
                       "enter 12102026\npress F10\nexpect GC empty\npress F9\n"
                       "open VB\nenter HOLM | X-1\ngo DT\nenter 12012026\nclick Receiving\ngo BQ:1\n"
                       "enter 3001\ngo IN:1\nenter WHT88.W3\ngo QR:1\nenter 100\n" +
                       filed + last_came("= 12102026") + purchase + "go DT\nenter 12122026\n" + filed +
                       last_came("= 12122026") + purchase + undone("V") + last_came("= 12102026") + receiver +
                       undone("D") + last_came("empty"),
                   "IRIS"),
      "");
}

// 200 lb of alfalfa that had come are no corn.
TEST_F(seed_buyer, gives_nothing_back_to_a_line_that_came_later) {
  EXPECT_EQ(company.play("open BQ\nenter BASIN | 1000 | CLV12 | 500 | ALF301\n" + filed +
                             "press F9\nopen VB\nenter BASIN | X-1\nclick Receiving\ngo BQ:1\nenter 3001\n"
                             "go IN:1\nenter CLV12.C3\ngo IN:2\nenter ALF301.A26\ngo QR:2\nenter 200\n" +
                             filed + "press F9\nopen BQ\ngo BQ\nenter 3001\ngo QO:2\npress Ctrl+Delete\n" +
                             "go QO:2\nenter 300 | CRN4210\n" + filed +
                             "press F9\nopen VB\ngo VB\nenter 6001\nexpect @ = Select:\n" + undone("V") +
                             "press F9\n" + order_awaits("1", "1000") + order_awaits("2", "300"),
                         "IRIS"),
            "");
  EXPECT_EQ(company.check(), "");
}

// The order lacked the clover that came. When it has that, its purchase is filed again.
TEST_F(seed_buyer, receives_on_an_order_what_was_added_to_it_afterwards) {
  EXPECT_EQ(company.play(
                "open BQ\nenter BASIN | 1000 | ALF301\n" + filed +
                    "press F9\nopen VB\nenter BASIN | X-1\nclick Receiving\ngo BQ:1\nenter 3001\n"
                    "go IN:1\nenter CLV12.C3\npress F10\nmessage not found on order 3001\nanswer\n"
                    "expect NM empty\npress F9\nopen BQ\ngo BQ\nenter 3001\ngo QO:2\nenter 1200 | CLV12\n" +
                    filed + "press F9\nopen VB\ngo VB\nenter 6001\ngo DS:1\nenter Clover\n" + filed +
                    "press F9\n" + order_awaits("1", "1000") + order_awaits("2", "200"),
                "IRIS"),
            "");
  EXPECT_EQ(company.check(), "");
}

TEST_F(seed_buyer, tells_the_class_of_the_lot_that_really_came) {
  EXPECT_EQ(
      company.play("open VB\nenter BASIN | X-1 | 100 | ALF301.A26\nclick Receiving\nexpect QU:1 = Certified\n"
                   "go IN:1\nenter SWG5.S1\nexpect QU:1 empty\ngo QU:1\nenter Registered\ngo IN:1\n"
                   "enter ALF301.A26\nexpect QU:1 = Registered\n",
                   "IRIS"),
      "");
}

// Two clerks have unpacked the same seed. The second one's further line doesn't make the first one newer.
TEST_F(seed_buyer, asks_before_an_order_is_received_twice) {
  const std::string receive = "\nclick Receiving\ngo BQ:1\nenter 3001\ngo IN:1\nenter CLV12.C3\n",
                    first = "open VB\nenter BASIN | X-1" + receive,
                    second = "open VB\nenter BASIN | X-2" + receive;
  EXPECT_EQ(company.play("open BQ\nenter BASIN | 1000 | CLV12 | 500 | ALF301\n" + filed + "press F9\n" +
                             first + second + "go IN:2\nenter ALF301.A26\ngo QR:2\nenter 200\n" + filed +
                             "press F9\ngo BQ:3\nenter 3001\nexpect QR:3 = 300\ngo IN:2\nenter ALF301.A26\n"
                             "go IN:3\nenter ALF301.A26\npress F10\n"
                             "message Order 3001 has been changed, or used\nanswer N\nexpect QR:1 = 1000\n"
                             "press F9\nmessage Abandon\nanswer Y\n" +
                             order_awaits("1", "0") + order_awaits("2", "300"),
                         "IRIS"),
            "");
}

TEST_F(seed_buyer, asks_when_an_order_got_another_price_while_its_seed_was_received) {
  EXPECT_EQ(company.play("open BQ\nenter BASIN | 500 | CLV12\ngo UC:1\nenter 1.50\n" + filed +
                             "open VB\nenter BASIN | X-1\nclick Receiving\ngo BQ:1\nenter 3001\ngo IN:1\n"
                             "enter CLV12.C3\nopen BQ\ngo BQ\nenter 3001\ngo UC:1\nenter 1.60\n" +
                             filed +
                             "press F9\npress F10\nmessage Order 3001 has been changed\nanswer N\n"
                             "go BQ:1\nenter 3001\nclick Invoice\nexpect UP:1 = 1.6000\n",
                         "IRIS"),
            "");
}

// 200 pounds too many have come from the start. Another bill has brought 400 while the first one was voided.
TEST_F(seed_buyer, asks_before_a_bill_comes_back_whose_order_others_have_received) {
  const auto receive = [](const std::string& number, const std::string& line, const std::string& quantity) {
    return "open VB\nenter BASIN | " + number + "\nclick Receiving\ngo BQ:1\nenter 3001\ngo IN:1\n" + line +
           "\ngo QR:1\nenter " + quantity + "\n" + filed + "press F9\n";
  };
  const std::string unvoid = "press F8\nmessage or delete\nanswer U\n",
                    first = "open VB\ngo VB\nenter 6001\n";
  EXPECT_EQ(company.play("pass greater than on order\nopen BQ\nenter BASIN | 1000 | CLV12\n" + filed +
                             "press F9\n" + receive("X-1", "enter CLV12.C3", "1200") + first + undone("V") +
                             first + undone("U") + first + undone("V") + "press F9\n" +
                             receive("X-2", "enter CLV12.C3", "400") + first + unvoid +
                             "message Order 3001 waits for less\nanswer N\nexpect VB = 6001\npress F9\n" +
                             order_awaits("1", "600"),
                         "IRIS"),
            "");
  EXPECT_EQ(company.check(), "");
}

// 600 of 1000 pounds have come, 12 bags. Meant were bags all the while, and 20 of them.
TEST_F(seed_buyer, tells_what_is_still_to_come_in_another_unit) {
  EXPECT_EQ(
      company.play("open BQ\nenter BASIN | 1000 | ALF301\n" + filed +
                       "press F9\nopen VB\nenter BASIN | X-1\nclick Receiving\ngo BQ:1\nenter 3001\ngo QR:1\n"
                       "enter 600\ngo IN:1\nenter ALF301.A26\n" +
                       filed +
                       "press F9\nopen BQ\ngo BQ\nenter 3001\ngo UM:1\nenter U\nexpect ND:1 = 988\ngo QO:1\n"
                       "enter 20\n" +
                       filed + "press F9\n" + order_awaits("1", "8"),
                   "IRIS"),
      "");
}

// A line that has the variety already becomes that of the order, and isn't bought twice. Clover isn't on it.
TEST_F(seed_buyer, finds_the_order_for_a_line_that_was_typed_before_it) {
  EXPECT_EQ(
      company.play(
          "open BQ\nenter BASIN | 10000 | ALF301\ngo UC:1\nenter 2.10\n" + filed + "press F9\n" +
              "open VB\nenter BASIN | X-1 | 6000 | ALF301.A26 | 10 | CLV12.C3\nclick Receiving\ngo BQ:1\n"
              "enter 3001\nexpect IN:1 = ALF301.A26\nexpect LOC:1 = WH1\nexpect QR:1 = 10000\n"
              "expect WG = 21018.50\ngo BQ:2\n"
              "enter 3001\nmessage Nothing is open on this order\nanswer\nexpect IN:2 = CLV12.C3\ngo "
              "QR:1\nenter 6000\npress F10\n"
              "message not found on order 3001\nanswer\nexpect NM empty\npress F9\n" +
              order_awaits("1", "4000"),
          "IRIS"),
      "");
  EXPECT_EQ(company.check(), "");
}

// 600 of 1000 pounds were typed already when the right order was named, after a mistyped number. A line whose
// lot has been told is no mistake: the other one stays then.
TEST_F(seed_buyer, takes_the_lines_of_the_right_order_in_place_of_a_wrong_one) {
  EXPECT_EQ(
      company.play("open BQ\nenter BASIN | 1000 | ALF301 | 300 | SWG5.S1\nclick Details\ngo ST\nenter HOLM\n"
                   "click Order\n" +
                       filed + "enter BASIN | 500 | CLV12 | 20 | CRN4210\ngo DS:3\nenter Hauling\n" + filed +
                       "press F9\nopen VB\nenter BASIN | W-1\nclick Receiving\ngo BQ:1\nenter 3001\n"
                       "expect IN:1 = ALF301\ngo QR:1\nenter 600\ngo BQ:2\nenter 3999\n"
                       "message Order not found\nanswer\nexpect BQ:2 = 3001\nenter 3002\n"
                       "expect IN:1 = CLV12\nexpect QR:1 = 500\nexpect IN:2 = CRN4210\nexpect IN:3 empty\n"
                       "click Details\nexpect ST empty\nclick Receiving\ngo IN:1\nenter CLV12.C3\ngo BQ:2\n"
                       "enter 3001\nexpect IN:1 = CLV12.C3\nexpect IN:2 = ALF301\nexpect IN:3 = SWG5.S1\n",
                   "IRIS"),
      "");
}

// Two lines of different orders are marked. F1 and F5 show what stands behind a line.
TEST_F(seed_buyer, picks_what_has_come_from_the_vendors_open_orders) {
  const std::string order = "open BQ\nenter BASIN | 1000 | ALF301 | 500 | CLV12\n" + filed +
                            "enter BASIN | 77 | BRM40\n" + filed + "press F9\n";
  EXPECT_EQ(company.play(
                order +
                    "open VB\nenter COATWELL\nmessage Hold for\nanswer Y\nclick Receiving\ngo BQ:1\n"
                    "type *\nmessage Vendor has no open orders\nanswer\npress F6\n"
                    "enter BASIN | X-0\nclick Receiving\ngo BQ:1\ntype *\npress Down Space Enter\n"
                    "expect IN:1 = CLV12\nexpect IN:2 empty\npress F6\nexpect NM empty\n"
                    "enter BASIN | X-1\nclick Receiving\ngo BQ:1\ntype *\npress Space Down Down Space Enter\n"
                    "expect IN:1 = ALF301\nexpect QR:2 = 77\nexpect at BQ:3\ngo BQ:2\npress F1\n"
                    "expect screen BQ\nexpect IN:1 = BRM40\npress F9\ngo IN:2\nenter BRM40.B7\ngo IN:2\n"
                    "press F5\nmessage On hand 15,300.0000 Lb\npress Esc\ngo IN:2\npress F1\n"
                    "expect screen LOT\nexpect CODE = B7\npress F9\ngo IN:1\nenter ALF301.A26\n" +
                    filed + "press F9\n" + order_awaits("1", "0") + order_awaits("2", "500"),
                "IRIS"),
            "");
  EXPECT_EQ(company.check(), "");
}

// Holm is owed on an account of his own, whatever the terms become, and what he sells goes to another one.
// None of that is Basin's.
TEST_F(seed_buyer, keeps_to_the_vendors_own_accounts) {
  EXPECT_EQ(company.play(
                "open GL\nenter 2015 | Owed to growers\nclick PAYABLE\npress F10\nclose\n"
                "open AP\ngo CODE\nenter HOLM\nclick Account\ngo ACCOUNT\nenter 2015\ngo PURCHASES\n"
                "enter 5010\npress F10\npress F9\nopen BQ\nenter HOLM | 1000 | ALF301\n" +
                    filed +
                    "press F9\nopen VB\nenter HOLM | H-1\ngo DD\nenter 03152027\n"
                    "message Consider adjusting\nanswer\nclick Receiving\ngo BQ:1\nenter 3001\n"
                    "expect TN = 2015\nexpect DD = 03152027\ngo TR\nenter CASH\nexpect TN = 1020\ngo TR\n"
                    "enter NET 10\nexpect TN = 2015\ngo IN:1\nenter ALF301.A26\nclick Invoice\ngo DS:2\n"
                    "enter Sacks | 10.00\nexpect AC:2 = 5010\n" +
                    filed + "go VB\nenter 6001\nexpect @ = Select:\ngo TR\nenter NET 20\nexpect TN = 2015\n" +
                    filed +
                    "enter HOLM\ngo NM\nenter BASIN\nexpect TN = 2010\ngo DS:1\n"
                    "enter Sacks | 10.00\nexpect AC:1 = 5100\n",
                "IRIS"),
            "");
  EXPECT_EQ(company.check(), "");
}

// 100.00 of freight for three lots of the same weight. The rate of a tax changes no cost, and a bill without
// tax stays so when its quantity is corrected.
TEST_F(seed_buyer, comes_to_what_the_vendor_has_billed) {
  const int db = company.open();
  for (const auto& [keyword, value] : {std::pair{"VAT", "Y"}, {"SEEDTAXRATE", "6"}})
    ASSERT_TRUE(put_setting(db, keyword, value));
  EXPECT_EQ(
      company.play("open VB\nenter BASIN | T-1 | 7 | CLV12.C3 | 7 | ALF301.A26 | 7 | BRM40.B7 | 1 | FRT\n"
                   "go UP:1\nenter 0.1250\nexpect AM:1 = 0.88\nclick Costs\ngo RA:1\nenter 5\n"
                   "click Invoice\nexpect UP:1 = 0.1250\ngo UP:4\nenter 100.00\nmessage Apportion\n"
                   "answer Y\nexpect AM:2 = 33.33\nexpect AM:4 = 33.34\nexpect AM:6 = 33.33\n"
                   "click Costs\ngo TX:1\nenter 0\ngo TX:2\nenter 0\ngo QO:1\nenter 8\nexpect TX:1 empty\n"
                   "expect TX:2 = 0.00\n",
                   "IRIS"),
      "");
}

// The due date follows the day from which the terms count: 60 days.
TEST_F(seed_buyer, tells_when_it_is_due_and_for_whom_it_was_bought) {
  EXPECT_EQ(company.play(R"(pass this season
pass Customer has Prebuy
open NV
enter RUSK
go QO:1
enter 10 | CLV12.C3
press F10
expect NA empty
press F9
open VB
enter BASIN | T-1 | 100 | CLV12.C3
go DT
enter 01152027
expect DD = 03162027
go DD
enter 03312027
message Consider adjusting
answer
click Receiving
go NV:1
enter 1010
message Invoice not found
answer
enter 1001
expect NV:1 = 1001, Rusk Farms
click Details
go BD
enter 02012027
expect DD = 04022027
click Invoice
go UP:1
enter 0
expect at AM:1
enter 200.00
expect UP:1 = 2.0000
go FA
enter 15.00
expect at FC
press Alt+F10
message Copy this record
answer Y
expect NV:1 empty
expect VI empty
press F10
expect NM empty
press Shift+F3
press Enter
expect VB = 6001
expect WG = 215.00
click Receiving
expect NV:1 = 1001, Rusk Farms
go NM
enter HOLM
expect DD = 03032027
go NM
enter BASIN
expect DD = 04022027
press F9
message Abandon
answer Y
open LOT
enter CLV12.C3
press F7
expect screen LOTCOST
expect WORTH:2 = 185.00)",
                         "IRIS"),
            "");
  EXPECT_EQ(company.check(), "");
}

TEST_F(seed_buyer, asks_before_it_takes_the_order_of_another_vendor_or_one_on_hold) {
  EXPECT_EQ(
      company.play("open COMMISSION\nenter ALFALFA | 2.5[2160] | ALFALFA | 3.0\npress F10\nexpect menu\n"
                   "open BQ\nenter BASIN | 1000 | ALF301\n" +
                       filed + "enter COATWELL | 50 | INOC4\n" + filed +
                       "press F9\nopen VB\nenter BASIN | H-1\nclick Receiving\ngo BQ:1\nenter 3002\n"
                       "message Contract belongs to Coatwell Seed Treatments\nanswer Y\n"
                       "message Vendor has a hold on all activity\nanswer Y\nexpect NM = BASIN\n"
                       "expect IN:1 = INOC4\ngo BQ:2\nenter 3001\nmessage Calculate commission tax\n"
                       "answer 2\nexpect DS:3 = ALFALFA commission tax @ 3.0%\nexpect WG = 2280.50\n",
                   "IRIS"),
      "");
}

// What was received on the first vendor's order is open there again.
TEST_F(seed_buyer, asks_whether_the_order_stays_when_the_vendor_is_corrected) {
  EXPECT_EQ(
      company.play("open BQ\nenter BASIN | 1000 | CLV12\n" + filed +
                       "press F9\nopen VB\nenter BASIN | V-1\nclick Receiving\ngo BQ:1\nenter 3001\n"
                       "go IN:1\nenter CLV12.C3\n" +
                       filed +
                       "go VB\nenter 6001\nexpect @ = Select:\ngo NM\nenter HOLM\n"
                       "message Contract belongs to Basin\nanswer N\nclick Receiving\nexpect BQ:1 empty\n"
                       "expect QR:1 = 1000\n" +
                       filed + "press F9\nopen BQ\ngo BQ\nenter 3001\nclick Receiving\nexpect ND:1 = 1000\n",
                   "IRIS"),
      "");
  EXPECT_EQ(company.check(), "");
}

// 100 pounds for 250.00; by the bag of 50 pounds they would be 100 bags. Voided, nothing is expected any
// more.
TEST_F(seed_buyer, orders_at_a_cost_worked_out_from_the_amount) {
  EXPECT_EQ(
      company.play("open BQ\nenter BASIN | 100 | CLV12\ngo XC:1\nenter 250.00\nexpect UC:1 = 2.5000\n"
                   "go QO:2\nenter 2\ngo DS:2\nenter Pallets\ngo XC:2\nenter 30.00\nexpect GT = 280.00\n"
                   "go UM:1\nenter U\nexpect UC:1 = 125.0000\nexpect GT = 12530.00\n" +
                       filed +
                       "press Shift+F3\npress Enter\nexpect BQ = 3001\npress Alt+F10\nmessage Copy\n"
                       "answer Y\nexpect BQ = 3002\n" +
                       filed + "go BQ\nenter 3001\n" + undone("V") +
                       "press F9\nopen VB\nenter BASIN | V-1\ngo IN:1\nenter CLV12.C3\ngo IN:1\npress F5\n"
                       "message Expected 5,000.0000 Lb\n",
                   "IRIS"),
      "");
  EXPECT_EQ(company.check(), "");
}

// A copied line has its commission tax, too.
TEST_F(seed_buyer, changes_no_other_line_with_one_that_is_copied_emptied_or_deleted) {
  const std::string rate = "open COMMISSION\nenter ALFALFA | 2.5[2160]\npress F10\nexpect menu\n",
                    retyped =
                        "go QO:1\npress Delete x9\npress Return\nexpect ND:1 = -600\ngo QO:1\nenter 1200\n";
  EXPECT_EQ(
      company.play(
          rate + "open BQ\nenter BASIN | 1000 | ALF301\n" + filed + "press F9\n" +
              "open VB\nenter BASIN | X-1\nclick Receiving\ngo BQ:1\nenter 3001\ngo IN:1\nenter ALF301.A26\n"
              "go QR:1\nenter 600\nclick Invoice\nexpect AM:2 = -32.25\ngo QO:3\nenter 10 | CRN4210.4210-F\n"
              "go UM:3\npress Delete x2\npress Return\nexpect UM:3 = U\nexpect AM:3 = 1180.00\n"
              "go QO:4\nenter 100 | ALF301.A26\ngo IN:4\nenter CLV12.C3\nexpect DS:5 empty\n"
              "go IN:4\nenter ALF301.A26\ngo QO:4\npress Ctrl+Delete\nexpect DS:4 empty\ngo UM:1\n"
              "press Ctrl+R\nexpect UM:5 = U\ngo QO:1\npress Ctrl+Delete\nexpect AM:2 = -32.25\n"
              "go QO:1\npress Ctrl+G\ngo QR:3\nenter 100\nexpect AM:2 = -32.25\nexpect AM:4 = -5.38\n"
              "go QO:3\npress Ctrl+Delete\n"
              "expect AM:2 = -32.25\n"
              "expect UM:3 = U\n" +
              filed + "press F9\n" + "open BQ\ngo BQ\nenter 3001\nclick Receiving\nexpect ND:1 = 400\n" +
              retyped + "expect ND:1 = 600\ngo QO:1\npress Ctrl+G\nexpect ND:2 = 1200\n" + filed +
              "press F9\n" + order_awaits("1", "600") + order_awaits("2", "1200"),
          "IRIS"),
      "");
  EXPECT_EQ(company.check(), "");
}

TEST_F(seed_buyer, keeps_commission_tax_with_its_seed_when_a_line_is_put_in_between) {
  EXPECT_EQ(company.play("open COMMISSION\nenter ALFALFA | 2.5[2160]\npress F10\nexpect menu\n"
                         "open VB\nenter BASIN | X-1 | 1000 | ALF301.A26\ngo QO:2\npress Ctrl+B\ngo QO:2\n"
                         "enter 100 | CLV12.C3\nexpect AM:2 = -53.75\nexpect IN:3 = CLV12.C3\n"
                         "expect WG = 2281.25\n" +
                             filed,
                         "IRIS"),
            "");
  EXPECT_EQ(company.check(), "");
}

// The first line has none. Ctrl+G in the head copies nothing.
TEST_F(seed_buyer, gives_no_line_the_commission_tax_of_the_next) {
  EXPECT_EQ(
      company.play("open COMMISSION\nenter ALFALFA | 2.5[2160] | ALFALFA | 3.0\npress F10\nexpect menu\n"
                   "open VB\nenter BASIN | X-1 | 1000 | ALF301.A26\nmessage Calculate\nanswer N\ngo QO:2\n"
                   "enter 500 | ALF301.A25\nmessage Calculate\nanswer 1\ngo NM\npress Ctrl+G\ngo QR:2\n"
                   "enter 600\nexpect IN:2 = ALF301.A25\nexpect WG = 3407.75\ngo IN:2\nenter ALF301.A27\n"
                   "expect IN:2 = ALF301.A27\n",
                   "IRIS"),
      "");
}

// 1000 pounds of a bulk line of 4000 come in a lot: that part gets a line of its own. Tax of 6 % is owed too,
// and a bill of class 7 adds to the lot's cost alone.
TEST_F(seed_buyer, follows_the_settings_of_the_company) {
  const int db = company.open();
  for (const auto& [keyword, value] : {std::pair{"SPLITBQLINE", "Y"}, {"VAT", "Y"}, {"SEEDTAXRATE", "6"}})
    ASSERT_TRUE(put_setting(db, keyword, value));
  EXPECT_EQ(
      company.play(
          "open BQ\nenter BASIN | 4000 | CLV12\n" + filed + "press F9\n" +
              "open VB\nenter BASIN | X-1\nclick Receiving\ngo BQ:1\nenter 3001\ngo QR:1\nenter 1000\n"
              "go IN:1\nenter CLV12.C3\nexpect TO = 111.00\nexpect WG = 1961.00\n" +
              filed + "press F2\nexpect TO = 111.00\nexpect WG = 1961.00\npress F9\n" +
              order_awaits("1", "3000") + order_awaits("2", "0") +
              // 7650 pounds at 1.79, 1000 at 1.85, and then 100.00 for nothing that comes
              lot_costs("CLV12.C3", "1.7969") +
              "open VB\nenter BASIN | X-2 | 1 | CLV12.C3\nclick Costs\ngo LC:1\nenter 7,B\nclick Invoice\n"
              "go AM:1\nenter 100.00\n" +
              filed + "press F9\n" + lot_costs("CLV12.C3", "1.8085") +
              "open VB\ngo VB\nenter 6001\nexpect @ = Select:\n" + undone("V") + "press F9\n" +
              order_awaits("2", "1000"),
          "IRIS"),
      "");
  EXPECT_EQ(company.check(), "");
}

// 400 of 1000 pounds of pure live seed have come in a lot, and go back. They are 400 still.
TEST_F(seed_buyer, awaits_as_much_pure_live_seed_as_was_ordered_before_its_lot_was_known) {
  ASSERT_TRUE(put_setting(company.open(), "SPLITBQLINE", "Y"));
  const std::string receive = "\nclick Receiving\ngo BQ:1\nenter 3001\n";
  EXPECT_EQ(company.play(
                "open BQ\nenter BASIN | 1000 | SWG5\nclick Receiving\ngo PL:1\n" + filed + "press F9\n" +
                    "open VB\nenter BASIN | X-1" + receive + "go IN:1\nenter SWG5.S1\ngo QR:1\nenter 400\n" +
                    filed + "press F2\n" + undone("V") + "enter BASIN | X-2" + receive +
                    "expect QR:1 = 600\nexpect IN:2 = SWG5.S1\nexpect QR:2 = 400\ngo QR:2\nenter 300\n"
                    "go IN:1\nenter SWG5.S1\n" +
                    filed + "press F9\n" + order_awaits("1", "0") + order_awaits("2", "100"),
                "IRIS"),
            "");
  EXPECT_EQ(company.check(), "");
}

// 2.5 % of the amount are kept back, and 6 % come on top: of the seed alone, also when the vendor tells
// another commission.
TEST_F(seed_buyer, owes_the_taxes_of_a_corrected_price) {
  const int db = company.open();
  for (const auto& [keyword, value] : {std::pair{"VAT", "Y"}, {"SEEDTAXRATE", "6"}})
    ASSERT_TRUE(put_setting(db, keyword, value));
  EXPECT_EQ(company.play("open COMMISSION\nenter ALFALFA | 2.5[2160]\npress F10\nexpect menu\n"
                         "pass add it now | Y\nopen VB\nenter BASIN | X-1 | 1000 | ALF301.K1\n"
                         "expect WG = 2225.25\ngo AM:2\nenter -60.00\nexpect WG = 2219.00\ngo AM:2\nenter "
                         "-53.75\nexpect TO = 129.00\n" +
                             filed +
                             "press F9\nopen LOTCOST\nenter ALF301.K1\ngo DOC:1\npress F5\n"
                             "message What does it cost\nanswer 2.00\nmessage Change\nanswer Y\npress F9\n"
                             "open VB\ngo VB\nenter 6001\nexpect AM:2 = -50.00\nexpect TO = 120.00\n"
                             "expect WG = 2070.00\n",
                         "IRIS"),
            "");
  EXPECT_EQ(company.check(), "");
}

// 33.33 of freight are shared out by 1000 and 500 pounds, with the tax on them that the vendor has charged.
TEST_F(seed_buyer, keeps_each_lines_tax_as_it_was_charged) {
  const int db = company.open();
  for (const auto& [keyword, value] : {std::pair{"VAT", "Y"}, {"SEEDTAXRATE", "6"}, {"NONSEEDTAXRATE", "10"}})
    ASSERT_TRUE(put_setting(db, keyword, value));
  const std::string shown =
      "go VB\nenter 6001\nexpect @ = Select:\nclick Costs\nexpect TX:1 = 7000.07\nexpect TX:2 = "
      "2.22\nexpect TO = 7058.90\nexpect WG = 131892.23\n";
  EXPECT_EQ(
      company.play(
          "open VB\nenter BASIN | T-1 | 1000 | ALF301.A26 | 500 | CLV12.C3 | 1 | FRT\ngo AM:1\nenter "
          "123875.00\nclick Costs\ngo TX:1\nenter 7000.07\nclick Invoice\ngo UP:3\nenter 33.33\nmessage "
          "Apportion\nanswer Y\n" +
              filed + shown + "click Details\ngo OB\nenter Hank\n" + filed + shown,
          "IRIS"),
      "");
  EXPECT_EQ(company.check(), "");
}

// The freight of 6000 pounds came to 93.01, and then to 0.02 a pound. Paid in cash, the purchase stays paid.
TEST_F(seed_buyer, corrects_what_freight_has_added_to_a_lot) {
  EXPECT_EQ(company.play(
                "open VB\nenter BASIN | X-1 | 6000 | ALF301.A26 | 200 | CRN4210.4210-F | 1 | FRT\ngo UP:3\n"
                "enter 250.00\nmessage Apportion\nanswer Y\ngo TR\nenter CASH\npress F10\nmessage CASH\n"
                "answer Y\nexpect NM empty\npress F9\nopen LOTCOST\nenter ALF301.A26\ngo DOC:4\n"
                "expect DOC:4 = Purchase 6001, value alone\nexpect WORTH:4 = 93.01\npress F5\nmessage What "
                "does it cost\nanswer 0.02\n"
                "message Change purchase cost to 0.02\nanswer Y\nexpect WORTH:4 = 120.00\npress F9\n"
                "open VB\ngo VB\nenter 6001\nexpect WG = 36776.99\nexpect PD = 36776.99\n",
                "IRIS"),
            "");
  EXPECT_EQ(company.check(), "");
}

// 10 bags of 25 pounds, told before their variety and without a lot, were 10 pounds. After a slip they were
// bags of 50.
TEST_F(seed_buyer, buys_the_packages_that_were_typed_before_their_variety) {
  EXPECT_EQ(company.play(
                "open BQ\ngo NM\nenter BASIN\ngo QO:1\nenter 10\ngo UM:1\nenter U\ngo HP:1\nenter 25LB BAG\n"
                "go IN:1\nenter ALF301\nexpect UM:1 = U\nexpect HP:1 = 25LB BAG\nexpect UC:1 = 53.7500\n"
                "expect XC:1 = 537.50\ngo IN:1\nenter SOY24\ngo IN:1\nenter ALF301\nexpect UM:1 = U\n"
                "expect XC:1 = 537.50\ngo QO:2\nenter 5 | SOY24\ngo IN:2\nenter ALF301\nexpect UM:2 = L\n",
                "IRIS"),
            "");
}

// 33.5 bags for 100.00 became 1,055.25 when another variety stood there for a moment.
TEST_F(seed_buyer, pays_what_the_vendor_has_told_when_a_slip_is_put_right) {
  const std::string slip = "go IN:1\nenter ALF301.A27\ngo IN:1\nenter SOY24.24-01\n";
  EXPECT_EQ(company.play("open VB\nenter BASIN | X-1 | 33.5 | SOY24.24-01\ngo AM:1\nenter 100.00\n" + slip +
                             "expect AM:1 = 100.00\ngo QO:1\nenter 67\n" + slip + "expect AM:1 = 200.00\n" +
                             filed + "go VB\nenter 6001\nexpect @ = Select:\n" + slip +
                             "expect AM:1 = 200.00\n"
                             "go IN:1\nenter ALF301.A27\ngo UP:1\nenter 3.00\ngo IN:1\nenter SOY24.24-01\n"
                             "expect UP:1 = 31.5000\n",
                         "IRIS"),
            "");
}

// Rye is counted by the bushel, alfalfa isn't.
TEST_F(seed_buyer, makes_a_lot_in_the_unit_of_its_own_variety_when_the_wrong_one_stood_there) {
  EXPECT_EQ(
      company.play("pass add it now | Y\nopen VB\nenter BASIN | U-1 | 6 | RYE7.R9\nexpect UM:1 = B\ngo IN:1\n"
                   "enter ALF301.U1\nexpect UM:1 = L\nexpect UP:1 = 2.1500\n",
                   "IRIS"),
      "");
}

// Of 1000 pounds 100 are sold before the vendor mends his price. Purchase, sale and lot are corrected in any
// order, and the lot is worth what the accounts say; also when all is voided.
TEST_F(seed_buyer, keeps_a_lot_at_the_worth_that_its_corrected_lines_have_posted) {
  const std::string told = "press F5\nmessage What does it cost\nanswer 2.50\nmessage Change\nanswer Y\n",
                    purchase = "go DOC:1\n" + told, sale = "go DOC:2\n" + told,
                    lot = "press F6\nmessage What does it cost\nanswer 2.50\nexpect NOW = 2.5000\n";
  int made = 0;
  for (const std::string& order : {purchase + sale + lot, lot + purchase + sale, sale + lot + purchase}) {
    const std::string number = std::to_string(++made);
    EXPECT_EQ(company.play("pass Prebuy\npass this season\npass add it now | Y\nopen VB\nenter BASIN | K-" +
                               number + " | 1000 | ALF301.K" + number + "\ngo UP:1\nenter 2.00\n" + filed +
                               "press F9\nopen NV\nenter RUSK\ngo QO:1\nenter 100 | ALF301.K" + number +
                               "\npress F10\nexpect NA empty\npress F9\nopen LOTCOST\nenter ALF301.K" +
                               number + "\n" + order + "expect ALL = 2250.00\n",
                           "IRIS"),
              "");
    EXPECT_EQ(company.check(), "");
  }
  EXPECT_EQ(company.play("open VB\ngo VB\nenter 6001\nexpect @ = Select:\n" + undone("V") +
                             "press F9\nopen NV\ngo NV\nenter 1001\nexpect @ = Select:\n" + undone("V") +
                             "press F9\nopen LOTCOST\nenter ALF301.K1\nexpect ALL empty\npress F9\n" +
                             cost_variance(""),
                         "IRIS"),
            "");
  EXPECT_EQ(company.check(), "");
}

// 1000 pounds are cleaned into 900, of which 300 are sold, 450 blended and 100 missing, before the vendor
// mends his price from 2.00 to 2.20. All but the last 50 pounds, 122.22, has gone on, to the cent. Seed that
// is sold as it came out of a lot that was only bagged follows by its own weight.
TEST_F(seed_buyer, has_all_that_was_made_or_sold_follow_a_corrected_price) {
  const auto worth = [](const char* lot, const char* sum) {
    return std::string("go LOT\nenter ") + lot + "\nexpect ALL " + sum + "\n";
  };
  const std::string all_follow = worth("ALF301.K2", "= 122.22") + worth("PLOT1.T1", "= 1905.50") +
                                 worth("ALF301.K1", "empty") + worth("ALF301.K4", "= 176.00") +
                                 worth("ALF301.K3", "empty") + "press F9\n";
  EXPECT_EQ(
      company.play(
          "pass Prebuy\npass this season\npass add it now | Y\npass Quantity on Hand\n"
          "open INVENTORY\nenter ALF301\nclick Details\ngo STDCOST\npress Delete Enter F10\npress F9\n"
          "open VB\nenter BASIN | K-1 | 1000 | ALF301.K1\ngo QO:2\nenter 100 | ALF301.K3\ngo UP:1\nenter "
          "2.00\n"
          "go UP:2\nenter 2.00\n" +
              filed +
              "press F9\nopen PROCESS\ngo PR\nenter 1,K\ngo IF:1\nenter ALF301.K1 | 1000\ngo IT:1\n"
              "enter ALF301.K2 | 900\npress F10\nexpect DE empty\ngo PR\nenter 1\ngo IF:1\n"
              "enter ALF301.K3 | 100\ngo IT:1\nenter ALF301.K4 | 80\npress F10\nexpect DE empty\npress F9\n"
              "open BLEND\ngo IF:1\nenter ALF301.K2 | 450 | CLV12.C3 | 450\ngo IT:1\nenter PLOT1.T1\n"
              "press F10\nexpect DE empty\npress F9\nopen NV\nenter RUSK\ngo QO:1\nenter 300 | ALF301.K2\n"
              "press F10\nexpect NA empty\npress F9\nopen LOT\nenter ALF301.K2\nclick Stock\ngo COUNTED\n"
              "enter 50\npress F11\nexpect @ = Found less:\npress F9\n"
              "open VB\ngo VB\nenter 6001\nexpect @ = Select:\ngo UP:1\nenter 2.20\ngo UP:2\nenter 2.20\n" +
              filed + "press F9\nopen LOTCOST\n" + all_follow,
          "IRIS"),
      "");
  EXPECT_EQ(company.check(), "");
  EXPECT_EQ(company.play("open PROCESS\ngo PN\nenter P501\nexpect XT:1 = 2200.00\ngo DE\nenter Cleaned\n"
                         "press F10\nexpect DE empty\npress F9\nopen LOTCOST\n" +
                             all_follow,
                         "IRIS"),
            "");
}

// Of 100 pounds 40 were sold, and 60 cleaned, before the price was mended from 2.00 to 4.00.
struct buyer_of_used_up_seed : seed_buyer {
  const std::string used_up =
      without_standard_cost + "pass Quantity on Hand\npass below cost\n" + bought("K-1", 100, 2.00) +
      "open PROCESS\ngo PR\nenter 1\ngo IF:1\nenter ALF301.K1 | 60\ngo IT:1\nenter ALF301.K2 | 60\n"
      "press F10\nexpect DE empty\npress F9\nopen NV\nenter RUSK\ngo QO:1\nenter 40 | ALF301.K1\n"
      "press F10\nexpect NA empty\npress F9\n";
  const std::string mended = "open VB\ngo VB\nenter 6001\nexpect @ = Select:\ngo UP:1\nenter 4.00\n";
};

// What comes into the lot afterwards costs its own price.
TEST_F(buyer_of_used_up_seed, leaves_nothing_in_its_lot_for_seed_that_comes_afterwards) {
  EXPECT_EQ(
      company.play(used_up + mended + filed + "press F9\n" + cost_variance("") +
                       "open LOTCOST\nenter ALF301.K2\nexpect ALL = 240.00\ngo LOT\nenter ALF301.K1\n"
                       "expect ALL empty\nexpect WORTH:2 = -160.00\npress F9\n" +
                       bought("K-2", 100, 2.00) + "open LOTCOST\nenter ALF301.K1\nexpect ALL = 200.00\n",
                   "IRIS"),
      "");
  EXPECT_EQ(company.check(), "");
}

// What the sale has cost too little is no stock any more.
TEST_F(buyer_of_used_up_seed, has_its_lot_keep_only_what_a_sheet_that_is_being_edited_will_take_along) {
  EXPECT_EQ(
      company.play(used_up + "open PROCESS\ngo PN\nenter P501\nexpect @ = Select:\ngo DE\nenter Mine\n" +
                       mended +
                       "press F10\nmessage ALF301.K1 was used at its former cost\nanswer\n"
                       "expect NM empty\npress F9\npress F10\nexpect DE empty\npress F9\n" +
                       cost_variance("80.00") +
                       "open LOTCOST\nenter ALF301.K1\nexpect ALL = 120.00\npress F7\n"
                       "message Sheet P501\nanswer Y\nexpect ALL empty\npress F9\n" +
                       cost_variance(""),
                   "IRIS"),
      "");
  EXPECT_EQ(company.check(), "");
}

// 0.0102 for a thousand seeds would be 2.1420 a pound.
TEST_F(seed_buyer, sells_all_of_a_lot_at_what_it_has_cost) {
  EXPECT_EQ(
      company.play(without_standard_cost +
                       "pass Quantity on Hand\nopen LOT\nenter K1 | ALF301\n"
                       "go COSTUNIT\nenter M\npress F10\nexpect @ = Filed. Add:\n"
                       "press F9\n" +
                       bought("K-1", 100, 2.15) +
                       "open NV\nenter RUSK\ngo QO:1\nenter 100 | ALF301.K1\npress F10\nexpect NA empty\n"
                       "press F9\nopen LOTCOST\nenter ALF301.K1\nexpect ALL empty\n",
                   "IRIS"),
      "");
}

// 100 pounds at 2.15 were sold, and 1060 that hadn't come yet: those cost 2.15, too. That is also the cost
// that the lot is told for the next ones.
TEST_F(seed_buyer, sells_seed_that_is_costed_by_the_thousand_at_its_cost_also_when_it_is_oversold) {
  const auto sold = [](const char* pounds) {
    return std::string("open NV\nenter RUSK\ngo QO:1\nenter ") + pounds +
           " | ALF301.K1\npress F10\nexpect NA empty\npress F9\n";
  };
  const std::string costs = "open LOTCOST\nenter ALF301.K1\n";
  EXPECT_EQ(company.play("pass Quantity on Hand\npass at its former cost\n" + without_standard_cost +
                             "open LOT\nenter K1 | ALF301\ngo COSTUNIT\nenter M\npress F10\n"
                             "expect @ = Filed. Add:\npress F9\n" +
                             bought("K-1", 100, 2.15) + sold("160") + sold("1000") + costs +
                             "expect ALL = -2279.00\npress F9\n" + bought("K-2", 2060, 1.00) + costs +
                             "press F6\nmessage What does it cost\nanswer 2.15\nexpect ALL = 2150.00\n",
                         "IRIS"),
            "");
  EXPECT_EQ(company.check(), "");
}

// The lot was used up, and said to cost 3.00. What then came by mistake was another lot's.
TEST_F(seed_buyer, keeps_the_cost_that_was_typed_for_an_emptied_lot_when_seed_came_by_mistake) {
  EXPECT_EQ(
      company.play(without_standard_cost + "pass Quantity on Hand\n" + bought("K-1", 100, 2.00) +
                       "open NV\nenter RUSK\ngo QO:1\nenter 100 | ALF301.K1\npress F10\nexpect NA empty\n"
                       "press F9\nopen LOT\nenter ALF301.K1\ngo COST\nenter 3.00\npress F10\npress F9\n" +
                       bought("K-2", 50, 9.00) + bought("K-3", 50, 8.00) +
                       "open VB\ngo VB\nenter 6002\nexpect @ = Select:\n" + undone("V") +
                       "go VB\nenter 6003\nexpect @ = Select:\n" + undone("D") + "press F9\n" +
                       lot_costs("ALF301.K1", "3.0000"),
                   "IRIS"),
      "");
  EXPECT_EQ(company.check(), "");
}

// 50 pounds were sold out of 100 at 2.00 and 100 at 9.00. The dear ones turn out to be another lot's, then
// never to have come, and then to be there after all. Oversold, the lot goes on costing what was sold of it.
TEST_F(seed_buyer, tells_of_sales_when_seed_that_lay_there_was_never_in_the_lot) {
  const std::string find = "open VB\ngo VB\nenter 6002\nexpect @ = Select:\n",
                    told = "message ALF301.K1 was used at its former cost\nanswer\n", done = "press F9\n";
  const auto undone_and_told = [&](const char* letter) {
    return "press F8\nmessage or delete\nanswer " + std::string(letter) + "\n" + told + "expect @ = Add:\n";
  };
  const auto followed = [](const char* worth) {
    return std::string(
               "open LOTCOST\nenter ALF301.K1\npress F7\nmessage Invoice 1001\nanswer Y\nexpect ALL = ") +
           worth + "\npress F9\n";
  };
  const auto sold = [](const char* pounds) {
    return std::string("open NV\nenter RUSK\ngo QO:1\nenter ") + pounds +
           " | ALF301.K1\npress F10\nexpect NA empty\npress F9\n";
  };
  EXPECT_EQ(
      company.play(without_standard_cost + "pass Quantity on Hand\npass is below cost\n" +
                       bought("K-1", 100, 2.00) + bought("K-2", 100, 9.00) + sold("50") + find +
                       "go IN:1\nenter ALF301.A27\ngo UP:1\nenter 9.00\npress F10\n" + told +
                       "expect NM empty\n" + done + followed("100.00") + find +
                       "go IN:1\nenter ALF301.K1\ngo UP:1\nenter 9.00\npress F10\n" + told +
                       "expect NM empty\n" + done + followed("825.00") + find + undone_and_told("V") + done +
                       followed("100.00") + find + undone_and_told("U") + done + followed("825.00"),
                   "IRIS"),
      "");
  EXPECT_EQ(company.check(), "");
}

// Oversold, the lot goes on costing what was sold of it.
TEST_F(seed_buyer, costs_what_it_did_when_the_only_purchase_of_an_oversold_lot_is_voided_and_comes_back) {
  EXPECT_EQ(company.play(without_standard_cost + "pass Quantity on Hand\npass its former cost\n" +
                             bought("K-1", 100, 2.00) +
                             "open NV\nenter RUSK\ngo QO:1\nenter 110 | ALF301.K1\npress F10\n"
                             "expect NA empty\npress F9\nopen VB\ngo VB\nenter 6001\nexpect @ = Select:\n" +
                             undone("V") + "go VB\nenter 6001\nexpect @ = Select:\n" + undone("U") +
                             "press F9\nopen LOTCOST\nenter ALF301.K1\nexpect NOW = 2.0000\n",
                         "IRIS"),
            "");
}

// The first of two sheets that fill a lot is corrected when the other's seed lies there, too.
TEST_F(seed_buyer, has_a_corrected_sheet_follow_its_own_seed) {
  const auto cleaned = [](const char* from, int pounds, int clean) {
    return "open PROCESS\ngo PR\nenter 1\ngo IF:1\nenter ALF301." + std::string(from) + " | " +
           std::to_string(pounds) + "\ngo IT:1\nenter ALF301.K2 | " + std::to_string(clean) +
           "\npress F10\nexpect DE empty\n";
  };
  EXPECT_EQ(company.play(without_standard_cost + "pass Quantity on Hand\npass at its former cost\n" +
                             bought("K-1", 100, 2.00) + cleaned("K1", 100, 90) + cleaned("A26", 50, 50) +
                             "go PN\nenter P501\nexpect @ = Select:\ngo QT:1\nenter 80\npress F10\n"
                             "expect DE empty\npress F9\nopen VB\ngo VB\nenter 6001\nexpect @ = Select:\n"
                             "go UP:1\nenter 2.20\n" +
                             filed + "press F9\nopen LOTCOST\nenter ALF301.K2\nexpect ALL = 286.00\n",
                         "IRIS"),
            "");
  EXPECT_EQ(company.check(), "");
}

// Other seed has come into the lot while the sheet was voided: on an earlier day, at the same cost.
TEST_F(seed_buyer, has_an_unvoided_sheet_follow_its_own_seed) {
  const auto cleaned = [](const char* from, const char* day) {
    return std::string("open PROCESS\ngo DA\nenter ") + day + "\ngo PR\nenter 1\ngo IF:1\nenter ALF301." +
           from + " | 100\ngo IT:1\nenter ALF301.K2 | 80\npress F10\nexpect DE empty\n";
  };
  const std::string undo = "go PN\nenter P501\nexpect @ = Select:\npress F8\nmessage oid or delete\nanswer ";
  EXPECT_EQ(company.play(without_standard_cost +
                             "today 12152026\npass Quantity on Hand\npass at its former cost\npass has cost "
                             "what it should\n" +
                             bought("K-1", 100, 2.00) +
                             "open VB\nenter BASIN | K-3 | 100 | ALF301.K3\ngo UP:1\nenter 2.00\n" + filed +
                             cleaned("K1", "12142026") + undo + "V\nexpect DE empty\n" +
                             cleaned("K3", "12102026") + undo +
                             "U\nexpect DE empty\npress F9\nopen VB\ngo VB\nenter 6001\nexpect @ = Select:\n"
                             "go UP:1\nenter 2.20\npass Sheet P50 | Y\n" +
                             filed +
                             "press F9\nopen LOTCOST\nenter ALF301.K1\npress F7 F7\ngo LOT\nenter ALF301.K2\n"
                             "press F7 F7\nexpect ALL = 336.00\n",
                         "IRIS"),
            "");
  EXPECT_EQ(company.check(), "");
}

// Two lots are cleaned on one sheet. The price of the first is mended, and that of the second comes last.
TEST_F(seed_buyer, has_each_cleaned_lot_cost_what_its_own_seed_did) {
  const auto follows = [](const char* made, const char* worth) {
    return std::string("open LOTCOST\nenter ") + made + "\nexpect ALL = " + worth + "\npress F9\n";
  };
  const std::string bill = "open VB\ngo VB\nenter 6001\nexpect @ = Select:\n";
  EXPECT_EQ(company.play(without_standard_cost + "pass Quantity on Hand\npass at its former cost\n" +
                             "open VB\nenter BASIN | K-1 | 1000 | ALF301.K1\ngo UP:1\nenter 2.00\n"
                             "go QO:2\nenter 100 | ALF301.K2\ngo UP:2\nenter 0\n" +
                             filed +
                             "press F9\nopen PROCESS\nenter 1\ngo IF:1\nenter ALF301.K1 | 1000 | ALF301.K2 | "
                             "100\ngo IT:1\nenter ALF301.K3\ngo QT:1\nenter 1000\ngo IT:2\nenter ALF301.K4\n"
                             "go QT:2\nenter 90\npress F10\nexpect DE empty\npress F9\n" +
                             bill + "go UP:1\nenter 2.20\n" + filed + "press F9\n" +
                             follows("ALF301.K3", "2200.00") + bill + "go UP:2\nenter 3.00\n" + filed +
                             "press F9\n" + follows("ALF301.K4", "270.00") +
                             "open LOTCOST\nenter ALF301.K3\nexpect ALL = 2200.00\n",
                         "IRIS"),
            "");
  EXPECT_EQ(company.check(), "");
}

// 50 pounds of 200.00 are put with others, which have cost 2.00, not 1.00: they bear half of it, not a third.
TEST_F(seed_buyer, has_moved_seed_share_its_cost_by_the_corrected_price_of_its_lot) {
  EXPECT_EQ(
      company.play(without_standard_cost + "pass at its former cost\n" + bought("K-1", 100, 2.00) +
                       "open VB\nenter BASIN | K-2 | 100 | ALF301.K2\ngo UP:1\nenter 1.00\n" + filed +
                       "press F9\nopen PROCESS\ngo PR\nenter 1,T\ngo IF:1\nenter ALF301.K1 | 100\n"
                       "go IT:1\nenter ALF301.K3 | 50 | ALF301.K2 | 50\npress F10\nexpect DE empty\n"
                       "press F9\nopen VB\ngo VB\nenter 6002\nexpect @ = Select:\ngo UP:1\nenter 2.00\n" +
                       filed +
                       "press F9\nopen LOTCOST\nenter ALF301.K2\npress F7\nmessage Sheet P501\nanswer Y\n"
                       "expect ALL = 300.00\ngo LOT\nenter ALF301.K3\nexpect ALL = 100.00\n",
                   "IRIS"),
      "");
  EXPECT_EQ(company.check(), "");
}

// The last 6 pounds of the lot bear what the 330 before them have rounded.
TEST_F(seed_buyer, has_seed_of_one_lot_on_two_lines_of_a_sheet_pass_on_one_cost) {
  EXPECT_EQ(company.play(without_standard_cost + "pass at its former cost\n" + bought("K-1", 335, 2.78) +
                             "open VB\nenter BASIN | K-2 | 1 | ALF301.K1\ngo UP:1\nenter 1.48\n" + filed +
                             "press F9\nopen PROCESS\ngo PR\nenter 1\ngo IF:1\nenter ALF301.K1 | 330 | "
                             "ALF301.K1 | 6\ngo IT:1\nenter ALF301.K2 | 98 | ALF301.K3 | 197\npress F10\n"
                             "expect DE empty\npress F9\nopen VB\ngo VB\nenter 6001\nexpect @ = Select:\n"
                             "go UP:1\nenter 2.38\n" +
                             filed + "press F9\nopen LOTCOST\nenter ALF301.K3\nexpect ALL = 468.33\n",
                         "IRIS"),
            "");
  EXPECT_EQ(company.check(), "");
}

TEST_F(seed_buyer, offers_the_lots_of_a_variety_and_goes_on_showing_a_lots_costs_when_the_list_is_closed) {
  EXPECT_EQ(company.play("open LOTCOST\nenter ALF301\npress Down Enter\n"
                         "expect LOT = ALF301.A26\ngo LOT\ntype *\npress Esc\nexpect LOT = ALF301.A26\n"
                         "type *\npress Enter Esc\nexpect LOT = ALF301.A26\n"
                         "press F7\nmessage has cost what it should\nanswer\n",
                         "IRIS"),
            "");
}

// It was put with other seed, whose purchase was typed anew while the sheet was void.
TEST_F(seed_buyer, has_unvoided_seed_follow_the_lot_into_which_it_went) {
  const std::string sheet =
      "open PROCESS\ngo PN\nenter P501\nexpect @ = Select:\npress F8\n"
      "message or delete\nanswer ";
  EXPECT_EQ(company.play(without_standard_cost + bought("K-1", 100, 2.00) +
                             "open PROCESS\ngo PR\nenter 1\ngo IF:1\nenter ALF301.A27\ngo QF:1\nenter 50\n"
                             "go IT:1\nenter ALF301.K1\ngo QT:1\nenter 50\npress F10\nexpect DE empty\n"
                             "press F9\n" +
                             sheet +
                             "V\nexpect @ = Add:\npress F9\nopen VB\ngo VB\nenter 6001\n"
                             "expect @ = Select:\ngo UP:1\nenter 3.00\n" +
                             filed + "press F9\n" + sheet +
                             "U\nexpect @ = Add:\npress F9\nopen LOTCOST\nenter ALF301.K1\npress F7\n"
                             "message Sheet P501\nanswer Y\nexpect ALL = 450.00\n",
                         "IRIS"),
            "");
  EXPECT_EQ(company.check(), "");
}

// Codes of a line tell which part of a lot's cost it is. Corrected after a sale, that is made up so, too.
TEST_F(seed_buyer, moves_sold_seed_to_another_part_of_the_cost) {
  EXPECT_EQ(company.play(without_standard_cost + bought("K-1", 100, 2.00) +
                             "open NV\nenter RUSK\ngo QO:1\nenter 40 | ALF301.K1\npress F10\n"
                             "expect NA empty\npress F9\nopen VB\ngo VB\nenter 6001\nexpect @ = Select:\n"
                             "click Costs\ngo LC:1\nenter A\n" +
                             filed +
                             "press F9\nopen LOTCOST\nenter ALF301.K1\npress F7\nmessage Invoice 1001\n"
                             "answer Y\nexpect ALL = 120.00\npress F7\nmessage has cost what it should\n",
                         "IRIS"),
            "");
  EXPECT_EQ(company.check(), "");
  const int db = company.open();
  const record_ptr lot(rcred(db, get::find_exact(T_LOT, lot::index::number, "K1")));
  EXPECT_EQ(number_in(lot.get(), lot::text::worth, 1 + cost_category::seed), 0);
  EXPECT_EQ(number_in(lot.get(), lot::text::worth, 1 + cost_category::m), 12000);
}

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

// The price comes after the seed was moved without postings, cleaned into 300 and 100 pounds, and sold; 40 of
// 100 pounds have come back.
TEST_F(seed_buyer, has_all_that_cost_nothing_follow_the_first_price) {
  EXPECT_EQ(
      company.play(
          "pass Prebuy\npass this season\npass add it now | Y\npass Quantity on Hand\n"
          "open INVENTORY\nenter ALF301\nclick Details\ngo STDCOST\npress Delete Enter F10\npress F9\n"
          "open VB\nenter BASIN | K-1 | 1000 | ALF301.K1\ngo UP:1\nenter 0\n" +
              filed +
              "press F9\nopen PROCESS\ngo PR\nenter 1,T\ngo IF:1\nenter ALF301.K1 | 1000\ngo IT:1\n"
              "enter ALF301.K2 | 1000\npress F10\nexpect DE empty\ngo PR\nenter 1,K\ngo IF:1\n"
              "enter ALF301.K2 | 500\ngo IT:1\nenter ALF301.K3 | 300 | ALF301.K4 | 100\npress F10\n"
              "expect DE empty\npress F9\nopen NV\nenter RUSK\ngo QO:1\nenter 100 | ALF301.K2\npress F10\n"
              "expect NA empty\nenter RUSK\nclick Details\ngo TO\nenter 1001\nclick Sale\ngo IN:1\n"
              "enter ALF301.K2\ngo QO:1\nenter -40\npress F10\nexpect NA empty\npress F9\n"
              "open VB\ngo VB\nenter 6001\nexpect @ = Select:\ngo UP:1\nenter 2.00\n" +
              filed +
              "press F9\nopen LOTCOST\nenter ALF301.K1\nexpect ALL empty\n"
              "go LOT\nenter ALF301.K2\nexpect ALL = 880.00\ngo LOT\nenter ALF301.K3\nexpect ALL = 750.00\n"
              "go LOT\nenter ALF301.K4\nexpect ALL = 250.00\n",
          "IRIS"),
      "");
  EXPECT_EQ(company.check(), "");
}

// Seed that goes back into its lot, and into that of the next sheet: at last all of it is sold, and no cent
// stays.
TEST_F(seed_buyer, has_seed_that_goes_round_follow_to_the_cent) {
  const std::string all_right = "press F7\nmessage All that was taken\nanswer\n";
  EXPECT_EQ(
      company.play("pass Prebuy\npass this season\npass add it now | Y\npass Quantity on Hand\n"
                   "open INVENTORY\nenter ALF301\nclick Details\ngo STDCOST\npress Delete Enter "
                   "F10\npress F9\nopen VB\nenter BASIN | K-1 | 1000 | ALF301.K1\ngo UP:1\nenter 2.00\n" +
                       filed +
                       "press F9\nopen PROCESS\ngo PR\nenter 1,K\ngo IF:1\nenter ALF301.K1 | 1000\n"
                       "go IT:1\nenter ALF301.K2 | 600 | ALF301.K1 | 300\npress F10\nexpect DE empty\n"
                       "go PR\nenter 1,K\ngo IF:1\nenter ALF301.K1 | 300 | ALF301.K2 | 600\ngo IT:1\n"
                       "enter ALF301.K2 | 850\npress F10\nexpect DE empty\npress F9\nopen NV\n"
                       "enter RUSK\ngo QO:1\nenter 850 | ALF301.K2\npress F10\nexpect NA empty\n"
                       "press F9\nopen VB\ngo VB\nenter 6001\nexpect @ = Select:\ngo UP:1\nenter 2.20\n"
                       "press F10\n"
                       "expect NM empty\npress F9\nopen LOTCOST\nenter ALF301.K1\nexpect ALL empty\n" +
                       all_right + "go LOT\nenter ALF301.K2\nexpect ALL empty\n" + all_right,
                   "IRIS"),
      "");
  EXPECT_EQ(company.check(), "");
}

// Its cost is told for what is still there.
TEST_F(seed_buyer, leaves_alone_what_was_sold_before_the_lot_was_corrected) {
  const std::string
      sale = "open NV\nenter RUSK\ngo QO:1\nenter 100 | CLV12.C3\npress F10\nexpect NA empty\npress F9\n",
      costs = "open LOTCOST\nenter CLV12.C3\n";
  EXPECT_EQ(
      company.play("pass Prebuy\npass this season\n" + sale + costs +
                       "press F6\nmessage What does it cost\nanswer 2.50\nexpect NOW = 2.5000\npress F9\n" +
                       sale + costs + "press F7\nmessage All that was taken\nanswer\nexpect NOW = 2.5000\n",
                   "IRIS"),
      "");
}

// 100 pounds at 2.00, 50 sold, 100 at 3.00 and 50 sold on one day, but filed months apart. The second sale
// costs what both purchases did, also when that was 2.40.
TEST_F(seed_buyer, knows_which_sale_of_a_day_came_before_a_dearer_purchase) {
  const std::string
      sale = "open NV\nenter RUSK\ngo QO:1\nenter 50 | ALF301.K1\npress F10\nexpect NA empty\npress F9\n",
      costs = "open LOTCOST\nenter ALF301.K1\npress F7\n",
      all_right = costs + "message All that was taken\nanswer\n";
  EXPECT_EQ(company.play(without_standard_cost + bought("K-1", 100, 2.00) + sale, "IRIS"), "");
  const int db = company.open();
  std::vector<mlDMA> of_others;
  while (of_others.size() < 21000) {
    record_ptr journal(rcalc(db, dadfil(db, tj::table)));
    put_fixed_int(journal.get(), tj::fixed::flags, tj::flags::voided);
    of_others.push_back(rcwrtd(db, journal));
  }
  company.close();
  EXPECT_EQ(
      company.play("pass Prebuy\npass this season\n" + bought("K-2", 100, 3.00) + sale + all_right +
                       "expect ALL = 266.67\npress F9\n" +
                       "open VB\ngo VB\nenter 6002\nexpect @ = Select:\ngo UP:1\nenter 2.40\npress F10\n"
                       "message ALF301.K1 was used at its former cost\nanswer\nexpect NM empty\npress F9\n" +
                       costs + "message Invoice 1002\nanswer Y\nexpect ALL = 226.67\npress F9\n" + all_right,
                   "IRIS"),
      "");
  company.open();
  for (const mlDMA at : of_others) {
    record_ptr journal(rcredl(db, at));
    rcdel(db, journal);
  }
  company.close();
  EXPECT_EQ(company.check(), "");
}

// 1000 pounds at 3.50 were told to cost 4.00, and 300 sold. There were 900 of them, and what came later costs
// what it did.
TEST_F(seed_buyer, keeps_the_cost_that_a_lot_was_told_when_less_had_come) {
  const std::string purchase = "open VB\ngo VB\nenter 6001\nexpect @ = Select:\n";
  const auto lot = [](const char* worth) {
    return std::string("press F9\nopen LOTCOST\nenter ALF301.K1\nexpect ALL = ") + worth + "\npress F9\n";
  };
  EXPECT_EQ(
      company.play(
          without_standard_cost + "pass is below cost\n" + bought("K-1", 1000, 3.50) +
              "open LOTCOST\nenter ALF301.K1\npress F6\nmessage What does it cost\nanswer 4.00\n"
              "expect ALL = 4000.00\npress F9\n"
              "open NV\nenter RUSK\ngo QO:1\nenter 300 | ALF301.K1\npress F10\nexpect NA empty\npress F9\n" +
              purchase + "go QO:1\nenter 900\n" + filed + lot("2400.00") + cost_variance("-450.00") +
              purchase + undone("V") + lot("-1200.00") + cost_variance("") + purchase + undone("U") +
              lot("2400.00") + bought("K-2", 100, 5.00) +
              "open VB\ngo VB\nenter 6002\nexpect @ = Select:\ngo QO:1\nenter 50\n" + filed + lot("2650.00") +
              cost_variance("-450.00"),
          "IRIS"),
      "");
  EXPECT_EQ(company.check(), "");
}

// Two purchases were told to cost 4.00. Of both less had come, and it was cheaper: 170 pounds still cost
// that. So they do when a later purchase turns out to be cheaper.
TEST_F(seed_buyer, keeps_the_cost_that_a_lot_was_told_when_its_purchases_were_cheaper) {
  const auto corrected = [](const char* number, const char* pounds, const char* price) {
    return std::string("open VB\ngo VB\nenter ") + number + "\nexpect @ = Select:\ngo QO:1\nenter " + pounds +
           "\ngo UP:1\nenter " + price + "\n" + filed + "press F9\n";
  };
  EXPECT_EQ(
      company.play(without_standard_cost + bought("K-1", 300, 1.50) + bought("K-2", 270, 2.50) +
                       "open LOTCOST\nenter ALF301.K1\npress F6\nmessage What does it cost\nanswer 4.00\n"
                       "press F9\n" +
                       corrected("6001", "100", "0.95") + corrected("6002", "70", "1.37") +
                       "open LOTCOST\nenter ALF301.K1\nexpect ALL = 680.00\npress F9\n" +
                       bought("K-3", 100, 3.00) + corrected("6003", "90", "2.00") +
                       corrected("6001", "200", "1.00") +
                       "open LOTCOST\nenter ALF301.K1\nexpect ALL = 1260.00\npress F7\n"
                       "message All that was taken\nanswer\n",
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

// 500 of 1000 pounds are sold between, and 100 come at 1.00.
TEST_F(seed_buyer, leaves_a_lot_alone_that_was_told_its_cost_twice_on_a_day) {
  const std::string told =
      "open LOTCOST\nenter ALF301.K1\npress F6\nmessage What does it cost\nanswer 1.80\npress F9\n";
  EXPECT_EQ(
      company.play(without_standard_cost + bought("K-1", 1000, 2.00) + told +
                       "open NV\nenter RUSK\ngo QO:1\nenter 500 | ALF301.K1\npress F10\nexpect NA empty\n"
                       "press F9\n" +
                       bought("K-2", 100, 1.00) + told +
                       "open LOTCOST\nenter ALF301.K1\npress F7\nmessage All that was taken\nanswer\n"
                       "expect ALL = 1080.00\n",
                   "IRIS"),
      "");
}

// 300 of 1000 pounds were sold at 3.50 before the lot was told to cost 4.00, and 100 afterwards. The bill
// says 3.80: so the first have cost that, and the others what they did.
TEST_F(seed_buyer, keeps_the_cost_that_a_lot_was_told_when_what_followed_is_corrected) {
  const auto sold = [](const char* pounds) {
    return std::string("open NV\nenter RUSK\ngo QO:1\nenter ") + pounds +
           " | ALF301.K1\npress F10\nexpect NA empty\npress F9\n";
  };
  const std::string costs = "open LOTCOST\nenter ALF301.K1\n";
  EXPECT_EQ(
      company.play(without_standard_cost + "pass is below cost\n" + bought("K-1", 1000, 3.50) + sold("300") +
                       costs + "press F6\nmessage What does it cost\nanswer 4.00\npress F9\n" + sold("100") +
                       "open VB\ngo VB\nenter 6001\nexpect @ = Select:\ngo UP:1\nenter 3.80\npress F10\n"
                       "message ALF301.K1 was used at its former cost\nanswer\nexpect NM empty\npress F9\n" +
                       costs +
                       "press F7\nmessage Invoice 1001\nanswer Y\nexpect ALL = 2400.00\npress F7\n"
                       "message All that was taken\nanswer\npress F9\n" +
                       cost_variance("-140.00"),
                   "IRIS"),
      "");
  EXPECT_EQ(company.check(), "");
}

// 900 pounds were told to cost 2.00. The sale before that was for 50 pounds, and not for 100.
TEST_F(seed_buyer, keeps_the_cost_that_a_lot_was_told_when_a_sale_comes_back_or_was_smaller) {
  const std::string sale = "open NV\ngo NV\nenter 1001\nexpect @ = Select:\n",
                    costs = "open LOTCOST\nenter ALF301.K1\n";
  EXPECT_EQ(company.play(without_standard_cost + "pass is below cost\n" + bought("K-1", 1000, 1.00) +
                             "open NV\nenter RUSK\ngo QO:1\nenter 100 | ALF301.K1\npress F10\n"
                             "expect NA empty\npress F9\n" +
                             costs + "press F6\nmessage What does it cost\nanswer 2.00\npress F9\n" + sale +
                             undone("V") + "press F9\n" + sale + undone("U") + "press F9\n" + costs +
                             "expect ALL = 1800.00\npress F9\n" + sale +
                             "go QO:1\nenter 50\npress F10\nexpect NA empty\npress F9\n" + costs +
                             "expect ALL = 1900.00\n",
                         "IRIS"),
            "");
  EXPECT_EQ(company.check(), "");
}

// 1000 pounds at 2.00 were sold before the lot was told to cost 4.00: what their purchase costs by now is
// that sale's, to the cent. Nor does a second telling hide what was sold at the first one.
TEST_F(seed_buyer, keeps_the_cost_that_a_lot_was_told_whatever_seed_has_cost_that_was_sold_before) {
  const auto sold = [](const char* pounds) {
    return std::string("open NV\nenter RUSK\ngo QO:1\nenter ") + pounds +
           " | ALF301.K1\npress F10\nexpect NA empty\npress F9\n";
  };
  const auto told = [](const char* cost) {
    return std::string("open LOTCOST\nenter ALF301.K1\npress F6\nmessage What does it cost\nanswer ") + cost +
           "\npress F9\n";
  };
  const auto corrected = [](const char* price) {
    return std::string("open VB\ngo VB\nenter 6001\nexpect @ = Select:\ngo UP:1\nenter ") + price +
           "\npress F10\nexpect NM empty\npress F9\n";
  };
  const std::string followed = "open LOTCOST\nenter ALF301.K1\npress F7\nexpect ALL = ";
  EXPECT_EQ(company.play(without_standard_cost + "pass is below cost\npass at its former cost\n" +
                             "pass Correct them | Y\n" + bought("K-1", 1000, 2.00) + sold("1000") +
                             bought("K-2", 100, 3.00) + told("4.00") + corrected("5.00") + followed +
                             "400.00\npress F9\n" + sold("40") + told("1.00") + corrected("1.00") + followed +
                             "60.00\npress F9\n" + cost_variance("80.00"),
                         "IRIS"),
            "");
  EXPECT_EQ(company.check(), "");
}

// 16 pounds at 1.40 and 651 at 1.87 are sold while an earlier purchase of the lot has been corrected, and its
// sale hasn't.
TEST_F(seed_buyer, leaves_no_cent_of_seed_that_was_sold_in_a_lot_that_is_filled_again) {
  const auto sold = [](const char* pounds) {
    return std::string("open NV\nenter RUSK\ngo QO:1\nenter ") + pounds +
           " | ALF301.K1\npress F10\nexpect NA empty\npress F9\n";
  };
  EXPECT_EQ(company.play(without_standard_cost + "pass at its former cost\npass Correct them | Y\n" +
                             bought("K-1", 1000, 3.00) + sold("1000") + bought("K-2", 16, 1.40) +
                             bought("K-3", 651, 1.87) +
                             "open VB\ngo VB\nenter 6001\nexpect @ = Select:\ngo UP:1\nenter 1.00\n" + filed +
                             "press F9\n" + sold("667") + bought("K-4", 100, 1.00) +
                             "open LOTCOST\nenter ALF301.K1\npress F7\nexpect ALL = 100.00\n",
                         "IRIS"),
            "");
}

// Wheat should cost 9.10 a bushel, whatever its grower gets for all that he has brought.
TEST_F(seed_buyer, adds_all_of_a_growers_bill_to_his_lot) {
  EXPECT_EQ(company.play("pass add it now | Y\nopen RECEIVER\ngo IT:1\nenter WHT88.W3\nenter 10000 | 4000\n"
                         "press F10\nexpect GW:1 empty\npress F9\nopen VB\nenter HOLM | H-1\ngo QO:1\n"
                         "enter 1 | WHT88.W3\nclick Costs\ngo LC:1\nenter 7\nclick Invoice\ngo AM:1\n"
                         "enter 500.00\n" +
                             filed + "press F9\nopen LOTCOST\nenter WHT88.W3\nexpect ALL = 500.00\n",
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

// 100 pounds came at 1.60. By now they should cost 2.15, and 40 of them go back; then the rest, for 1.50.
// Both follow when the first price was wrong: nothing is left of that in the empty lot.
TEST_F(seed_buyer, gives_seed_back_at_what_its_lot_has_cost) {
  EXPECT_EQ(
      company.play(without_standard_cost + bought("K-1", 100, 1.60) +
                       "open INVENTORY\nenter ALF301\nclick Details\ngo STDCOST\nenter 2.15\npress F10\n"
                       "expect @ = Filed. Add:\npress F9\n" +
                       "open VB\nenter BASIN | R-1 | -40 | ALF301.K1\ngo UP:1\nenter 1.60\n" + filed +
                       "press F9\n" + lot_costs("ALF301.K1", "1.6000") + cost_variance("") +
                       "open VB\nenter BASIN | R-2 | -60 | ALF301.K1\ngo UP:1\nenter 1.50\n" + filed +
                       "press F9\nopen LOTCOST\nenter ALF301.K1\nexpect ALL empty\npress F9\n" +
                       cost_variance("6.00") +
                       "open VB\ngo VB\nenter 6001\nexpect @ = Select:\ngo UP:1\nenter 1.50\npress F10\n"
                       "message at its former cost\nanswer\nexpect NM empty\npress F9\n"
                       "open LOTCOST\nenter ALF301.K1\npress F7\nmessage Correct them\nanswer Y\n"
                       "expect ALL empty\npress F7\nmessage has cost what it should\nanswer\npress F9\n" +
                       cost_variance("-4.00"),
                   "IRIS"),
      "");
  EXPECT_EQ(company.check(), "");
}

// What came or left after some has gone back says nothing of how that left: neither when its invoice is filed
// again, nor when only what the vendor pays was wrong.
TEST_F(seed_buyer, leaves_returned_seed_as_it_was_when_its_invoice_is_filed_again) {
  const auto again = [](const char* number, const std::string& steps) {
    return std::string("open VB\ngo VB\nenter ") + number + "\nexpect @ = Select:\n" + steps + "\n" + filed +
           "press F9\n";
  };
  const std::string remark = "click Invoice\ngo DS:1\nenter Certified", costs = "open LOTCOST\nenter ALF301.";
  EXPECT_EQ(
      company.play(without_standard_cost + "pass at its former cost\n" +
                       // All of a lot, at what that has cost
                       bought("K-1", 100, 1.50) + bought("K-2", -100, 1.60) + bought("K-3", 50, 2.00) +
                       again("6002", remark) + again("6002", "go UP:1\nenter 1.70") +
                       again("6001", "go UP:1\nenter 1.40") + costs +
                       "K1\npress F7\nmessage Correct them\nanswer Y\nexpect ALL = 100.00\npress F9\n" +
                       // Some, at what the vendor pays; the rest was sold
                       bought("K-4", -20, 1.00) +
                       "open NV\nenter RUSK\ngo QO:1\nenter 30 | ALF301.K1\npress F10\nexpect NA empty\n"
                       "press F9\n" +
                       again("6004", remark) + costs + "K1\npress F7\nmessage has cost what it should\n",
                   "IRIS"),
      "");
  EXPECT_EQ(company.check(), "");
}

// The seed should cost 2.15.
TEST_F(seed_buyer, costs_what_is_paid_where_the_company_has_no_account_for_variances) {
  EXPECT_EQ(
      company.play("pass add it now | Y\nopen DEFAULTS\ngo AC:11\npress Delete Enter\nexpect AC:11 empty\n"
                   "press F10\npress F9\n" +
                       bought("K-1", 100, 1.50) +
                       "open LOTCOST\nenter ALF301.K1\nexpect ALL = 150.00\npress F9\n" +
                       // What the vendor pays more for them is no worth of an empty lot.
                       bought("R-1", -100, 1.60) +
                       "open LOTCOST\nenter ALF301.K1\nexpect ALL empty\npress F9\n"
                       "open GL\nenter 5020\nexpect BALANCE = -10.00\n",
                   "IRIS"),
      "");
  EXPECT_EQ(company.check(), "");
}

// 60 pounds went back before anybody knew what the seed costs, for 1.60; then it was all of them.
TEST_F(seed_buyer, leaves_nothing_in_a_lot_that_turns_out_to_have_gone_back_whole) {
  const std::string correct = "open VB\ngo VB\nenter 600";
  EXPECT_EQ(
      company.play(without_standard_cost + "pass at its former cost\n" + bought("K-1", 100, 0.00) +
                       bought("R-1", -60, 1.60) + correct + "1\nexpect @ = Select:\ngo UP:1\nenter 1.50\n" +
                       filed + "press F9\n" + correct + "2\nexpect @ = Select:\ngo QO:1\nenter -100\n" +
                       filed + "press F9\nopen LOTCOST\nenter ALF301.K1\nexpect ALL empty\npress F9\n" +
                       cost_variance("-10.00"),
                   "IRIS"),
      "");
  EXPECT_EQ(company.check(), "");
}

TEST_F(seed_buyer, takes_a_corrected_price_of_seed_that_goes_back_before_any_has_come) {
  EXPECT_EQ(company.play(without_standard_cost + "pass at its former cost\n" + bought("R-1", -60, 16.00) +
                             "open VB\ngo VB\nenter 6001\nexpect @ = Select:\ngo UP:1\nenter 1.60\n" + filed +
                             "press F9\nopen LOTCOST\nenter ALF301.K1\nexpect ALL = -96.00\npress F9\n" +
                             cost_variance("") + bought("K-1", 100, 1.50) +
                             "open LOTCOST\nenter ALF301.K1\nexpect ALL = 60.00\npress F9\n" +
                             cost_variance("-6.00"),
                         "IRIS"),
            "");
  EXPECT_EQ(company.check(), "");
}

// 60 pounds went back for 1.60 (16.00 was a slip), before anybody knew what they cost. Then their receipt was
// typed anew, dearer: they have gone before that.
TEST_F(seed_buyer, has_returned_seed_follow_a_price_that_comes_later) {
  const auto found = [](const char* number) {
    return std::string("open VB\ngo VB\nenter ") + number + "\nexpect @ = Select:\n";
  };
  const auto follows = [](const char* worth) {
    return std::string("open LOTCOST\nenter ALF301.K1\npress F7\nmessage Correct them\nanswer Y\n") +
           "expect ALL = " + worth + "\npress F7\nmessage has cost what it should\nanswer\npress F9\n";
  };
  EXPECT_EQ(
      company.play(without_standard_cost + "pass at its former cost\n" + bought("K-1", 100, 0.00) +
                       bought("R-1", -60, 16.00) + found("6002") + "go UP:1\nenter 1.60\n" + filed +
                       "press F9\n" + cost_variance("") + found("6001") + "go UP:1\nenter 1.50\n" + filed +
                       "press F9\n" + found("6002") + "go UP:1\nenter 1.70\n" + filed + "press F9\n" +
                       follows("60.00") + cost_variance("-12.00") + found("6001") + undone("V") +
                       "press F9\n" + bought("K-2", 100, 2.00) + follows("80.00") + cost_variance("18.00"),
                   "IRIS"),
      "");
  EXPECT_EQ(company.check(), "");
}

TEST_F(seed_buyer, leaves_nothing_in_a_lot_that_goes_back_on_two_lines) {
  const std::string costs = "open LOTCOST\nenter ALF301.K1\nexpect ALL empty\n",
                    again = "open VB\ngo VB\nenter 6002\nexpect @ = Select:\n";
  EXPECT_EQ(company.play(
                without_standard_cost + bought("K-1", 100, 1.50) +
                    "open VB\nenter BASIN | R-1 | -50 | ALF301.K1 | -50 | ALF301.K1\ngo UP:1\nenter 1.60\n"
                    "go UP:2\nenter 1.60\n" +
                    filed + "press F9\n" + costs + "press F7\nmessage has cost what it should\nanswer\n" +
                    "press F9\n" + again + "go DS:1\nenter Certified\n" + filed + "press F9\n" + costs +
                    "press F9\n" + cost_variance("-10.00") + again + "go UP:1\nenter 1.70\n" + filed +
                    "press F9\n" + costs + "press F9\n" + cost_variance("-15.00") +
                    // 10 pounds didn't go back: they are worth what they have cost.
                    again + "go QO:1\nenter -40\n" + filed + "press F9\n" +
                    "open LOTCOST\nenter ALF301.K1\nexpect ALL = 15.00\npress F9\n" + cost_variance("-13.00"),
                "IRIS"),
            "");
  EXPECT_EQ(company.check(), "");
}

// Of 10 pounds at 1.50, 50 were sold. Then 100 come at 2.00, and 30 of them go back on the same bill: each
// has cost 2.00, and the 40 that were short 0.50 more than they were sold at. Their order is no matter.
TEST_F(seed_buyer, gives_seed_back_at_what_has_come_with_the_same_bill) {
  for (const char* const lines :
       {" | 100 | ALF301.K1 | -30 | ALF301.K1\ngo UP:1\nenter 2.00\ngo UP:2\nenter 1.80\n",
        " | -30 | ALF301.K1 | 100 | ALF301.K1\ngo UP:1\nenter 1.80\ngo UP:2\nenter 2.00\n"}) {
    sample_company own{"seed"};
    EXPECT_EQ(
        own.play(without_standard_cost + "pass is below cost\n" + bought("K-1", 10, 1.50) +
                     "open NV\nenter RUSK\ngo QO:1\nenter 50 | ALF301.K1\npress F10\nexpect NA empty\n"
                     "press F9\nopen VB\nenter BASIN | K-2" +
                     lines + "press F10\nmessage at its former cost\nanswer\nexpect NM empty\npress F9\n" +
                     "open LOTCOST\nenter ALF301.K1\nexpect ALL = 60.00\npress F9\n" + cost_variance("26.00"),
                 "IRIS"),
        "");
    EXPECT_EQ(own.check(), "");
  }
}

// 16.00 was a slip: 200 of 1000 pounds went back on the same bill. Others have come since for 300.00.
TEST_F(seed_buyer, has_returned_seed_follow_the_price_of_its_own_bill) {
  EXPECT_EQ(company.play(without_standard_cost +
                             "pass at its former cost\nopen VB\nenter BASIN | K-1 | 1000 | "
                             "ALF301.K1\ngo UP:1\nenter 16.00\ngo QO:2\nenter -200 | ALF301.K1\ngo UP:2\n"
                             "enter 1.50\n" +
                             filed + "press F9\n" + bought("K-2", 100, 3.00) +
                             "open VB\ngo VB\nenter 6001\nexpect @ = Select:\ngo UP:1\nenter 1.60\n" + filed +
                             "press F9\nopen LOTCOST\nenter ALF301.K1\nexpect ALL = 1580.00\npress F9\n" +
                             cost_variance("20.00"),
                         "IRIS"),
            "");
  EXPECT_EQ(company.check(), "");
}

// The count of the 12th has found what came on the 10th, and its bill is typed afterwards.
TEST_F(seed_buyer, has_seed_only_once_that_was_counted_before_its_bill) {
  const auto bill = [](const char* number, const char* day, const char* line, const char* price) {
    return std::string("open VB\nenter BASIN | ") + number + "\ngo DT\nenter " + day + "\ngo QO:1\nenter " +
           line + " | ALF301.K1\ngo UP:1\nenter " + price + "\npress F10\n";
  };
  const auto counted = [](const char* quantity, const char* found) {
    return std::string("open LOT\nenter ALF301.K1\nclick Stock\ngo COUNTED\nenter ") + quantity +
           "\ngo COUNTDAY\nenter 12122026\npress F11\nexpect @ = " + found + "\npress F9\n";
  };
  const auto worth = [](const char* cents) {
    return std::string("open LOTCOST\nenter ALF301.K1\nexpect ALL = ") + cents + "\npress F9\n";
  };
  const std::string done = "expect NM empty\npress F9\n", told = "message counted on 12/12/26\nanswer\n";
  EXPECT_EQ(company.play(without_standard_cost + "today 12152026\n" + bill("K-1", "12052026", "100", "1.60") +
                             done + counted("1100", "Found more:") + bill("K-2", "12102026", "1000", "2.00") +
                             told + done + counted("1100", "Found less:") + worth("2160.00") +
                             bill("K-3", "12112026", "50", "2.00") + done + counted("1100", "Found less:") +
                             counted("1110", "Found more:") + counted("1105", "Found less:") +
                             // Once that day is closed, today is the one to count it.
                             "open PERIOD\nenter 12142026 | 12312026\npress F10\nopen VB\nenter BASIN | K-4\n"
                             "go RD\nenter 12112026\ngo QO:1\nenter -5 | ALF301.K1\npress F10\n"
                             "message count again today\nanswer\n",
                         "IRIS"),
            "");
  EXPECT_EQ(company.check(), "");
}

// It is counted again five days later. What the bill has brought late goes at what the first count had made
// it cost, and on the day of that, or the year's end would have it twice. What is really gone is missed on
// the day on which that was found, at what the lot costs.
TEST_F(seed_buyer, has_seed_only_once_that_is_counted_again_on_another_day) {
  const auto counted = [](const char* day, const char* quantity, const char* found) {
    return std::string("today ") + day + "\nopen LOT\nenter ALF301.K1\nclick Stock\ngo COUNTED\nenter " +
           quantity + "\npress F11\nexpect @ = " + found + "\npress F9\n";
  };
  const auto worth = [](const char* cents) {
    return std::string("open LOTCOST\nenter ALF301.K1\nexpect ALL = ") + cents + "\npress F9\n";
  };
  EXPECT_EQ(company.play(without_standard_cost + "pass counted on\ntoday 12052026\n" +
                             bought("K-1", 100, 1.60) + counted("12122026", "1100", "Found more:") +
                             "open VB\nenter BASIN | K-2\ngo DT\nenter 12102026\ngo QO:1\nenter 1000 | "
                             "ALF301.K1\ngo UP:1\nenter 2.00\npress F10\nexpect NM empty\npress F9\n" +
                             counted("12172026", "1100", "Found less:") + worth("2160.00") +
                             counted("12182026", "1089", "Found less:") + worth("2138.40") +
                             "open LOTCOST\nenter ALF301.K1\nexpect DAY:4 = 12122026\nexpect QU:4 = -1000\n"
                             "expect DAY:5 = 12182026\nexpect QU:5 = -11\n",
                         "IRIS"),
            "");
  EXPECT_EQ(company.check(), "");
}

// A sale and a bill of 30 pounds each are typed late. One count misses what the other finds, and in the end
// nothing was: the account for balance offsets is what it had been.
TEST_F(seed_buyer, forgets_what_two_counts_have_missed_and_found_before_their_documents_came) {
  const auto counted = [](const char* day, const char* quantity) {
    return std::string("today ") + day + "\nopen LOT\nenter ALF301.K1\nclick Stock\ngo COUNTED\nenter " +
           quantity + "\npress F11\nexpect ONHAND = " + quantity + ".0000\npress F9\n";
  };
  const std::string offset = "open GL\nenter 3020\nexpect BALANCE = -1,052,432.00\npress F9\n";
  EXPECT_EQ(company.play(without_standard_cost + offset + "pass counted on\ntoday 12092026\n" +
                             bought("K-1", 1000, 2.00) + counted("12102026", "970") + "today 12122026\n" +
                             bought("K-2", 100, 9.00) + counted("12142026", "1100") +
                             "open NV\nenter OTTO\ngo DT\nenter 12092026\ngo QO:1\nenter 30 | ALF301.K1\n"
                             "press F10\nexpect NA empty\npress F9\nopen VB\nenter BASIN | K-3\ngo DT\n"
                             "enter 12132026\ngo QO:1\nenter 30 | ALF301.K1\ngo UP:1\nenter 2.00\n" +
                             filed + "press F9\n" + counted("12172026", "1100") + offset,
                         "IRIS"),
            "");
  EXPECT_EQ(company.check(), "");
}

// Seed comes on the afternoon after a count. It doesn't explain what is missing weeks later, however much
// that is.
TEST_F(seed_buyer, keeps_a_count_as_it_was_when_seed_that_came_afterwards_gets_lost) {
  const auto counted = [](const char* day, const char* quantity) {
    return std::string("today ") + day + "\nopen LOT\nenter ALF301.K1\nclick Stock\ngo COUNTED\nenter " +
           quantity + "\npress F11\nexpect ONHAND = " + quantity + ".0000\npress F9\n";
  };
  EXPECT_EQ(
      company.play(without_standard_cost + "pass counted on\ntoday 12012026\n" + bought("K-1", 100, 2.00) +
                       counted("12022026", "1100") + bought("K-2", 50, 2.00) + counted("12202026", "1110") +
                       counted("12212026", "1060") +
                       "open LOTCOST\nenter ALF301.K1\nexpect QU:3 = 1000\nexpect DAY:4 = 12202026\n"
                       "expect QU:4 = -40\nexpect QU:5 = -50\n",
                   "IRIS"),
      "");
  EXPECT_EQ(company.check(), "");
}

// 300 pounds went back, not 200: on the bill that brought them, and on one of their own. Others have come
// since.
TEST_F(seed_buyer, gives_more_seed_back_at_what_it_cost_before_others_came) {
  const auto corrected = [](const char* number, const char* line, const char* worth) {
    return std::string("open VB\ngo VB\nenter ") + number + "\nexpect @ = Select:\ngo QO:" + line +
           "\nenter -300\n" + filed + "press F9\nopen LOTCOST\nenter ALF301.K1\nexpect ALL = " + worth +
           "\npress F9\n";
  };
  EXPECT_EQ(
      company.play(without_standard_cost +
                       "open VB\nenter BASIN | K-1 | 1000 | ALF301.K1\ngo UP:1\nenter 1.60\n"
                       "go QO:2\nenter -200 | ALF301.K1\ngo UP:2\nenter 1.50\n" +
                       filed + "press F9\n" + bought("K-2", 100, 3.00) + corrected("6001", "2", "1420.00") +
                       cost_variance("30.00") + bought("R-1", -200, 1.50) + bought("K-3", 100, 3.00) +
                       corrected("6003", "1", "1187.50") + cost_variance("112.50"),
                   "IRIS"),
      "");
  EXPECT_EQ(company.check(), "");
}

// 30 pounds went back, not 20, and the last 80 were sold: they have cost other money, too.
TEST_F(seed_buyer, tells_that_a_sale_follows_seed_that_went_back_before) {
  EXPECT_EQ(company.play(without_standard_cost + "pass is below cost\n" +
                             "open VB\nenter BASIN | K-1 | 100 | ALF301.K1\ngo UP:1\n"
                             "enter 1.60\ngo QO:2\nenter -20 | ALF301.K1\ngo UP:2\nenter 1.60\n" +
                             filed + "press F9\n" + bought("K-2", 10, 3.00) +
                             "open NV\nenter RUSK\ngo QO:1\nenter 80 | ALF301.K1\npress F10\n"
                             "expect NA empty\npress F9\nopen VB\ngo VB\nenter 6001\nexpect @ = Select:\n"
                             "go QO:2\nenter -30\npress F10\nmessage at its former cost\nanswer\n"
                             "expect NM empty\npress F9\nopen LOTCOST\nenter ALF301.K1\npress F7\n"
                             "message Correct them\nanswer Y\nexpect ALL empty\npress F9\n",
                         "IRIS"),
            "");
  EXPECT_EQ(company.check(), "");
}

// 20 pounds were sold before they came, 0.50 dearer: the company's own account has that until the sale
// follows.
TEST_F(seed_buyer, has_all_differences_of_cost_on_the_account_that_its_setting_names) {
  const int db = company.open();
  for (const auto& [keyword, value] : {std::pair{"INVENTORYCOSTVARIANCE", "5200"}, {"DEFAULT CENTRE", ".10"}})
    ASSERT_TRUE(put_setting(db, keyword, value));
  const auto other = [](const char* balance) {
    return std::string("open GL\nenter 5200\nexpect BALANCE ") + balance + "\npress F9\n";
  };
  EXPECT_EQ(
      company.play(without_standard_cost + "pass is below cost\npass at its former cost\n" +
                       bought("K-1", 100, 1.50) +
                       "open NV\nenter RUSK\ngo QO:1\nenter 120 | ALF301.K1\npress F10\nexpect NA empty\n"
                       "press F9\n" +
                       bought("K-2", 50, 2.00) + other("= 10.00") +
                       "open LOTCOST\nenter ALF301.K1\npress F7\nmessage Correct them\nanswer Y\npress F9\n" +
                       other("empty") + cost_variance(""),
                   "IRIS"),
      "");
  EXPECT_EQ(centres_of("5200"), std::set<std::string>{".10"});
  EXPECT_EQ(company.check(), "");
}

// It was sold before anybody knew what it costs. What Otto buys costs 5030.
TEST_F(seed_buyer, charges_a_late_cost_to_the_department_that_has_sold_the_seed) {
  ASSERT_TRUE(put_setting(company.open(), "DEFAULT CENTRE", ".10"));
  EXPECT_EQ(company.play(
                without_standard_cost + "pass at its former cost\n" + bought("K-1", 100, 0) +
                    "open NV\nenter OTTO\ngo QO:1\nenter 10 | ALF301.K1\npress F10\nexpect NA empty\n"
                    "enter RUSK\ngo QO:1\nenter 20 | ALF301.K1\nclick Details\ngo DP\nenter .20\n"
                    "press F10\nexpect NA empty\npress F9\nopen VB\ngo VB\nenter 6001\nexpect @ = Select:\n"
                    "go UP:1\nenter 2.00\n" +
                    filed +
                    "press F9\nopen LOTCOST\nenter ALF301.K1\npress F7\nmessage Correct them\nanswer Y\n"
                    "press F9\nopen GL\nenter 5030\nexpect BALANCE = 20.00\npress F9\n",
                "IRIS"),
            "");
  EXPECT_EQ(centres_of("5020"), std::set<std::string>{".20"});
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

// 50 were sold, not 1000: nothing of what came for 2.00 was sold before, and no sale has to follow.
TEST_F(seed_buyer, has_no_late_cost_where_the_sale_was_a_slip) {
  const std::string sale = "open NV\n", sold = "press F10\nexpect NA empty\npress F9\n",
                    worth = "open LOTCOST\nenter ALF301.K1\nexpect ALL = ";
  EXPECT_EQ(
      company.play(without_standard_cost + "pass is below cost\npass negative\npass at its former cost\n" +
                       bought("K-1", 100, 1.60) + sale + "enter RUSK\ngo QO:1\nenter 1000 | ALF301.K1\n" +
                       sold + bought("K-2", 500, 2.00) + worth + "-640.00\npress F9\n" + sale +
                       "go NV\nenter 1001\nexpect @ = Select:\ngo QO:1\nenter 50\n" + sold + worth +
                       "1080.00\npress F9\n" + "open GL\nenter 5300\nexpect BALANCE empty\npress F9\n",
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

// Each lot was billed 0.10 a pound on top, in a line of its own.
TEST_F(seed_buyer, leaves_costs_that_were_typed_for_each_lot_when_a_quantity_is_corrected) {
  EXPECT_EQ(
      company.play("open VB\nenter BASIN | K-1 | 600 | ALF301.A26 | 600 | ALF301.A26 | 400 | ALF301.A27\n"
                   "enter 400 | ALF301.A27\ngo UP:2\nenter 0.10\ngo UP:4\nenter 0.10\nclick Costs\n"
                   "go LC:2\nenter 7,B\ngo LC:4\nenter 7,B\nclick Invoice\ngo DS:2\nenter Tests\ngo DS:4\n"
                   "enter Tests\ngo QO:1\nenter 900\n"
                   "expect AM:1 = 1935.00\nexpect AM:2 = 60.00\nexpect AM:4 = 40.00\n",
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

// He pays back 0.20 for each of the 100 pounds, which stay. So he does where they should cost 1.20.
TEST_F(seed_buyer, leaves_a_lot_its_worth_when_the_vendor_pays_back_a_part_of_the_price) {
  EXPECT_EQ(
      company.play(without_standard_cost + bought("K-1", 100, 1.50) +
                       "open VB\nenter BASIN | C-1 | -100 | ALF301.K1\ngo UP:1\nenter 0.20\nclick Costs\n"
                       "go LC:1\nenter 7\n" +
                       filed + "press F9\n" + lot_costs("ALF301.K1", "1.3000") + cost_variance("") +
                       "open INVENTORY\nenter ALF301\nclick Details\ngo STDCOST\nenter 1.20\npress F10\n"
                       "expect @ = Filed. Add:\npress F9\nopen VB\nenter BASIN | C-2 | -100 | ALF301.K1\n"
                       "go UP:1\nenter 0.20\nclick Costs\ngo LC:1\nenter 7\n" +
                       filed + "press F9\n" + lot_costs("ALF301.K1", "1.1000") + cost_variance(""),
                   "IRIS"),
      "");
  EXPECT_EQ(company.check(), "");
}

// Nobody else could file an entry while it waited for the clerk who has the invoice open.
TEST_F(seed_buyer, corrects_nothing_while_somebody_edits_one_of_the_documents) {
  EXPECT_EQ(company.play("pass Prebuy\npass this season\nopen NV\nenter RUSK\ngo QO:1\nenter 100 | CLV12.C3\n"
                         "press F10\nexpect NA empty\npress F9\nopen LOTCOST\nenter CLV12.C3\ngo DOC:1\n"
                         "press F5\nmessage What does it cost\nanswer 2.00\nmessage Change\nanswer Y\n",
                         "IRIS"),
            "");
  const int db = company.open();
  const record_ptr edited(rcredl(db, get::find_exact(T_SEED_INVOICE, seed_invoice::index::number, "1001")));
  ASSERT_TRUE(edited);
  const std::string costs = "open LOTCOST\nenter CLV12.C3\n";
  EXPECT_EQ(company.play(
                costs + "press F7\nmessage Invoice 1001\nanswer Y\nmessage has this record locked\nanswer\n",
                "IRIS"),
            "");
}

// Nothing has followed: his 100 bushels lie with 5400 others, and have cost nothing until he is paid.
TEST_F(seed_buyer, gives_a_growers_load_no_cost_before_its_bill) {
  EXPECT_EQ(company.play("open RECEIVER\ngo IT:1\nenter WHT88.W2\nenter 10000 | 4000\npress F10\n"
                         "expect GW:1 empty\npress F9\nopen LOTCOST\nenter WHT88.W2\n"
                         "expect ALL = 47520.00\npress F7\nmessage has cost what it should\nanswer\n"
                         "expect ALL = 47520.00\n",
                         "IRIS"),
            "");
  EXPECT_EQ(company.check(), "");
}

// A grower's 6000 pounds are settled in two parts, weeks after 1000 of them were sold.
TEST_F(seed_buyer, has_sales_follow_the_later_bills_of_a_grower) {
  const auto day = [](const char* field, int ago) {
    char text[12];
    return std::string("go ") + field + "\nenter " +
           date_day_to_mmddyyyy(static_cast<std::uint16_t>(today() - ago), text) + "\n";
  };
  const auto bill = [&](const char* number, int ago, const char* sum) {
    return std::string("enter HOLM | ") + number + "\n" + day("DT", ago) +
           "go QO:1\nenter 1 | WHT88.W3\nclick Costs\ngo LC:1\nenter 7\nclick Invoice\ngo AM:1\nenter " +
           sum + "\npress F10\nmessage WHT88.W3 was used at its former cost\nanswer\nexpect NM empty\n";
  };
  EXPECT_EQ(
      company.play(
          "pass Prebuy\npass this season\npass add it now | Y\nopen INVENTORY\nenter WHT88\n"
          "click Details\ngo STDCOST\npress Delete Enter F10\npress F9\nopen RECEIVER\ngo PN\nenter Z1\n" +
              day("DA", 40) +
              "go IT:1\nenter WHT88.W3\nenter 10000 | 4000\npress F10\nexpect GW:1 empty\npress F9\n"
              "open NV\nenter RUSK\n" +
              day("DT", 30) +
              "go QO:1\nenter 1000 | WHT88.W3\ngo UM:1\nenter L\npress F10\nexpect NA empty\n"
              "press F9\nopen VB\n" +
              bill("H-1", 20, "500.00") + bill("H-2", 10, "400.00") +
              "press F9\nopen LOTCOST\nenter WHT88.W3\nexpect ALL = 900.00\npress F7\n"
              "message Invoice 1001\nanswer Y\nexpect ALL = 750.00\npress F9\n"
              // He had brought 3000 pounds: 300.00 were sold.
              "open RECEIVER\ngo PN\nenter Z1\nexpect @ = Select:\ngo GW:1\nenter 7000\n"
              "press F10\nmessage WHT88.W3 was used at its former cost\nanswer\nexpect GW:1 empty\n"
              "press F9\nopen LOTCOST\nenter WHT88.W3\npress F7\nmessage Invoice 1001\nanswer Y\n"
              "expect ALL = 600.00\n",
          "IRIS"),
      "");
  EXPECT_EQ(company.check(), "");
}

struct buyer_of_a_closed_month : seed_buyer {
  static std::string day(int ago) {
    char text[12];
    return std::string("go DT\nenter ") +
           date_day_to_mmddyyyy(static_cast<std::uint16_t>(today() - ago), text) + "\n";
  }
  static std::string sold(int pounds, int ago) {
    return "open NV\nenter RUSK\n" + day(ago) + "go QO:1\nenter " + std::to_string(pounds) +
           " | ALF301.K1\npress F10\nexpect NA empty\npress F9\n";
  }
  static std::string first_bought(int pounds, const char* price) {
    return "open VB\nenter BASIN | K-1 | " + std::to_string(pounds) + " | ALF301.K1\ngo UP:1\nenter " +
           price + "\n" + day(60) + filed + "press F9\n";
  }
  void close_month() {
    ASSERT_TRUE(set_period(company.open(), static_cast<std::uint16_t>(today() - 30), 0));
    ASSERT_TRUE(sign_on("IRIS", "secret") && put_setting(current_database(), "LOCK PERIOD", "Y"));
    sign_off();
    company.close();
  }
};

// Of two sales the first lies in a closed month. What it has cost too little is a variance, so the second one
// costs what was paid.
TEST_F(buyer_of_a_closed_month, tells_what_keeps_its_cost) {
  EXPECT_EQ(company.play(without_standard_cost + first_bought(1000, "2.00") + sold(100, 50) + sold(100, 0) +
                             "open VB\ngo VB\nenter 6001\nexpect @ = Select:\ngo UP:1\nenter 2.20\n"
                             "press F10\nmessage ALF301.K1 was used at its former cost\nanswer\n"
                             "expect NM empty\n",
                         "IRIS"),
            "");
  close_month();
  const std::string kept = "message Outside current period, these keep their cost:\n";
  EXPECT_EQ(company.play("open LOTCOST\nenter ALF301.K1\npress F7\n" + kept +
                             "answer Y\nexpect WORTH:2 = -200.00\nexpect WORTH:3 = -220.00\npress F7\n" +
                             kept + "answer\npress F9\n" + cost_variance("20.00"),
                         "IRIS"),
            "");
  EXPECT_EQ(company.check(), "");
}

// 70 of 1000 pounds were missing then, after somebody had counted 50 too many. They have cost 14.00 more by
// now, and the others 2.20, until the next count finds them.
TEST_F(buyer_of_a_closed_month, makes_nothing_dearer_by_seed_that_was_missing_then) {
  const auto counted = [](const char* pounds, const std::string& on = "") {
    return std::string("open LOT\nenter ALF301.K1\nclick Stock\ngo COUNTED\nenter ") + pounds + "\n" + on +
           "press F11\npress F9\n";
  };
  const auto followed = [](const char* worth) {
    return std::string("open LOTCOST\nenter ALF301.K1\npress F7\nmessage keep their cost\nanswer\n") +
           "expect ALL = " + worth + "\npress F9\n";
  };
  const auto then = [](int ago) { return "go COUNTDAY\n" + day(ago).substr(std::strlen("go DT\n")); };
  EXPECT_EQ(
      company.play(without_standard_cost + "pass at its former cost\npass counted on\n" +
                       first_bought(1000, "2.00") + counted("1050", then(45)) + counted("930", then(40)) +
                       "open VB\ngo VB\nenter 6001\nexpect @ = Select:\ngo UP:1\nenter 2.20\n" + filed,
                   "IRIS"),
      "");
  close_month();
  EXPECT_EQ(company.play(followed("2046.00") + followed("2046.00") + cost_variance("14.00") +
                             counted("1000") + cost_variance("") + followed("2200.00") + cost_variance(""),
                         "IRIS"),
            "");
  EXPECT_EQ(company.check(), "");
}

// What came back in the closed month, or for nothing, keeps its 2.00, too. The rest costs what it should, and
// leaves nothing: 20.00 less a variance of 108.00.
TEST_F(buyer_of_a_closed_month, leaves_an_empty_lot_worth_nothing_when_seed_had_come_back_then) {
  EXPECT_EQ(
      company.play(without_standard_cost + "pass at its former cost\npass below cost\n" +
                       first_bought(1000, "2.00") + sold(100, 50) + "open ARMEMO\nenter RUSK\n" + day(45) +
                       "go QO:1\nenter -40 | ALF301.K1\npress F10\nexpect NA empty\npress F9\n" +
                       "open VB\nenter BASIN | K-2 | 500 | ALF301.K1\ngo UP:1\nenter 1.00\n" + day(44) +
                       "click Costs\ngo LC:1\nenter V\n" + filed + "press F9\nopen VB\ngo VB\nenter 6001\n" +
                       "expect @ = Select:\ngo UP:1\nenter 2.20\n" + filed,
                   "IRIS"),
      "");
  close_month();
  const std::string follow = "open LOTCOST\nenter ALF301.K1\npress F7\nmessage keep their cost\nanswer";
  EXPECT_EQ(company.play("pass Prebuy\npass below cost\n" + follow + " Y\nexpect ALL = 3168.00\npress F9\n" +
                             sold(1440, 0) + follow + "\nexpect ALL empty\n",
                         "IRIS"),
            "");
  EXPECT_EQ(company.check(), "");
}

// 20 of the pounds that were sold then came later, and dearer. No other sale can make up for that.
TEST_F(buyer_of_a_closed_month, keeps_the_late_cost_of_what_was_sold_then) {
  EXPECT_EQ(company.play(without_standard_cost + "pass at its former cost\npass below cost\n" +
                             first_bought(10, "3.00") + sold(30, 50) + bought("K-2", 100, 4.00) +
                             cost_variance("20.00") + sold(40, 0) +
                             "open VB\ngo VB\nenter 6002\nexpect @ = Select:\ngo UP:1\nenter 3.50\n" + filed +
                             "press F9\n" + cost_variance("10.00"),
                         "IRIS"),
            "");
  close_month();
  // 30.00 and 350.00 were paid. 110 pounds came for that.
  EXPECT_EQ(company.play("open LOTCOST\nenter ALF301.K1\npress F7\nmessage keep their cost\nanswer Y\n"
                         "expect ALL = 138.18\npress F7\nmessage keep their cost\nanswer\npress F9\n" +
                             cost_variance("13.64"),
                         "IRIS"),
            "");
  EXPECT_EQ(company.check(), "");
}

// Also what was sold under another name. And the lot had its new cost before it was kept that the purchase
// hadn't.
TEST_F(seed_buyer, corrects_a_lot_by_all_that_its_documents_have_posted) {
  const std::string costs = "press F9\nopen LOTCOST\nenter ALF301.K1\n";
  EXPECT_EQ(company.play(
                "pass Prebuy\npass this season\npass add it now | Y\nopen INVENTORY\nenter ALF301-B | River "
                "alfalfa | ALFALFA | ROW CROP | | L\nclick Details\ngo MASTER\nenter ALF301\npress F10\n"
                "expect @ = Filed. Add:\npress F9\nopen VB\nenter BASIN | K-1 | 1000 | ALF301.K1\ngo "
                "UP:1\nenter 2.00\n" +
                    filed +
                    "press F9\nopen NV\nenter RUSK\ngo QO:1\nenter 100 | ALF301-B.K1\npress F10\n"
                    "expect NA empty\n" +
                    costs + "expect WORTH:2 = -215.00\n",
                "IRIS"),
            "");
  const int db = company.open();
  record_ptr lot(rcredl(db, get::find_exact(T_LOT, lot::index::number, "K1")));
  put_number_in(lot.get(), lot::text::worth, 1, 225000);
  ASSERT_TRUE(rcwrtd(db, lot));
  const std::string told = "press F5\nmessage What does it cost\nanswer 2.50\nmessage Change\nanswer Y\n";
  EXPECT_EQ(
      company.play(costs.substr(9) + "go DOC:1\n" + told + "go DOC:2\n" + told + "expect ALL = 2250.00\n",
                   "IRIS"),
      "");
  EXPECT_EQ(company.check(), "");
}

// Older corrections are posted with the next one.
TEST_F(seed_buyer, posts_what_a_lots_corrected_cost_changes) {
  const std::string costs = "open LOTCOST\nenter CLV12.C3\n",
                    corrected = "press F6\nmessage What does it cost\nanswer ";
  EXPECT_EQ(company.play(
                costs + corrected +
                    "2.00\nexpect ALL = 15300.00\ngo DOC:2\nexpect WORTH:2 = 1606.50\n"
                    // On its own line, too
                    "press F5\nmessage What does it cost\nanswer 1.89\nexpect ALL = 14458.50\npress F9\n" +
                    cost_variance("-765.00"),
                "IRIS"),
            "");
  EXPECT_EQ(company.check(), "");
  const int db = company.open();
  record_ptr lot(rcredl(db, get::find_exact(T_LOT, lot::index::number, "C3")));
  put_number_in(lot.get(), lot::text::worth, 1, 1530000);
  put_number_in(lot.get(), lot::text::corrected, 1, 84150);
  ASSERT_TRUE(rcwrtd(db, lot));
  company.close();
  EXPECT_NE(company.check().find("correct it once more on LOTCOST"), std::string::npos);
  EXPECT_EQ(company.play(costs + corrected + "2.00\npress F9\n" + cost_variance("-1606.50"), "IRIS"), "");
  EXPECT_EQ(company.check(), "");
}

// What is sold of a lot before it came costs what the last pound did. When it comes, the rest of the lot
// costs what was paid, and the sale what it has cost more or less: as a variance, until the sale is corrected
// itself.
TEST_F(seed_buyer, pays_for_seed_that_was_sold_before_it_came) {
  const std::string purchase = "open VB\ngo VB\nenter 6002\nexpect @ = Select:\n",
                    costs = "open LOTCOST\nenter ALF301.K1\n";
  EXPECT_EQ(
      company.play(
          without_standard_cost + bought("K-1", 10, 1.00) +
              "open NV\nenter RUSK\ngo QO:1\nenter 110 | ALF301.K1\npress F10\nexpect NA empty\npress F9\n" +
              "open VB\nenter BASIN | K-2 | 110 | ALF301.K1\ngo UP:1\nenter 0.95\npress F10\n"
              "message at its former cost\nanswer\nexpect NM empty\npress F9\npass at its former cost\n" +
              costs + "expect ALL = 9.50\npress F9\n" + cost_variance("-5.00") + purchase +
              "go UP:1\nenter 1.05\npress F10\nexpect NM empty\npress F9\n" + cost_variance("5.00") +
              purchase + undone("V") + "press F9\n" + costs + "expect ALL = -100.00\npress F9\n" + purchase +
              undone("U") + "press F9\n" + costs +
              "expect ALL = 10.50\nexpect COST:1 = 1.0500\ngo DOC:1\npress F5\nmessage What does it cost\n"
              "answer 1.10\nmessage Change\nanswer Y\nexpect ALL = 11.00\ngo DOC:3\npress F5\n"
              "message What does it cost\nanswer 1.10\nmessage Change\nanswer Y\nexpect ALL = 10.00\npress "
              "F9\n" +
              cost_variance(""),
          "IRIS"),
      "");
  EXPECT_EQ(company.check(), "");
}

// 20 pounds were 1.00 too cheap when they were sold, until the first price was corrected: all has cost
// 250.00, a fifth of it lies there.
TEST_F(seed_buyer, leaves_no_late_cost_when_sales_follow_a_lower_price) {
  EXPECT_EQ(
      company.play(
          without_standard_cost + "pass at its former cost\n" + bought("K-1", 100, 2.00) +
              "open NV\nenter RUSK\ngo QO:1\nenter 120 | ALF301.K1\npress F10\nexpect NA empty\npress F9\n" +
              bought("K-2", 50, 3.00) + cost_variance("20.00") +
              "open VB\ngo VB\nenter 6001\nexpect @ = Select:\ngo UP:1\nenter 1.00\n" + filed +
              "press F9\nopen LOTCOST\nenter ALF301.K1\npress F7\nmessage Correct them\nanswer Y\n"
              "expect ALL = 50.00\npress F9\n" +
              cost_variance(""),
          "IRIS"),
      "");
  EXPECT_EQ(company.check(), "");
}

// The lot is worth 3.00 a pound before its bill says so. What is left of that when the purchase is voided is
// no stock.
TEST_F(seed_buyer, takes_back_a_lots_correction_when_its_purchase_tells_the_same) {
  const std::string purchase = "open VB\ngo VB\nenter 6001\nexpect @ = Select:\n",
                    lot = "open LOTCOST\nenter ALF301.K1\n",
                    corrected = lot + "press F6\nmessage What does it cost\nanswer ";
  EXPECT_EQ(
      company.play(
          without_standard_cost + bought("K-1", 100, 2.00) + corrected +
              "3.00\nexpect ALL = 300.00\npress F9\n" + purchase + "go UP:1\nenter 2.50\n" + filed +
              "press F9\n" + lot + "expect ALL = 300.00\npress F9\n" + cost_variance("-50.00") + purchase +
              undone("V") + "press F9\n" + lot + "expect ALL empty\npress F9\n" + cost_variance("") +
              // All of it was sold when the purchase is voided, and then the sale is, too
              purchase + undone("U") + "press F9\n" + corrected +
              "3.00\npress F9\nopen NV\nenter RUSK\ngo QO:1\nenter 100 | ALF301.K1\npress F10\n"
              "expect NA empty\npress F9\n" +
              purchase + undone("V") + "press F9\nopen NV\ngo NV\nenter 1001\n" + "expect @ = Select:\n" +
              undone("V") + "press F9\n" + lot + "expect ALL empty\npress F9\n" + cost_variance(""),
          "IRIS"),
      "");
  EXPECT_EQ(company.check(), "");
}

// A bill for freight explains so much of what the lot was said to cost, and no more when it is voided and
// taken up again.
TEST_F(seed_buyer, knows_a_cost_that_was_told_before_its_bill) {
  const std::string bill = "open VB\ngo VB\nenter 6001\nexpect @ = Select:\n",
                    lot = "open LOTCOST\nenter CLV12.C3\n",
                    as_told = lot + "expect ALL = 15300.00\npress F9\n" + cost_variance("-606.50");
  EXPECT_EQ(company.play(
                lot + "press F6\nmessage What does it cost\nanswer 2.00\nexpect ALL = 15300.00\npress F9\n" +
                    "open VB\nenter BASIN | X-2 | 1 | CLV12.C3\nclick Costs\ngo LC:1\nenter 7,B\n"
                    "click Invoice\ngo AM:1\nenter 1000.00\n" +
                    filed + "press F9\n" + as_told + bill + undone("V") + "press F9\n" + bill + undone("U") +
                    "press F9\n" + as_told,
                "IRIS"),
            "");
  EXPECT_EQ(company.check(), "");
}

// Another station has put a line above it while the list of costs stood there.
TEST_F(seed_buyer, corrects_no_line_that_is_of_another_lot_by_now) {
  EXPECT_EQ(
      company.play("open VB\nenter BASIN | X-1 | 100 | ALF301.A26\n" + filed +
                       "press F9\nopen LOTCOST\nenter ALF301.A26\nexpect DOC:3 = Purchase 6001\nopen VB\n"
                       "go VB\nenter 6001\ngo QO:1\npress Ctrl+B\ngo QO:1\nenter 10 | CLV12.C3\n" +
                       filed +
                       "press F9\nexpect screen LOTCOST\ngo DOC:3\npress F5\nmessage What does it cost\n"
                       "answer 9.50\nmessage changed meanwhile\nanswer\npress F9\n" +
                       lot_costs("CLV12.C3", "1.7901"),
                   "IRIS"),
      "");
}

// On request of the company's own program: what a lot costs, by its address.
TEST_F(seed_buyer, corrects_a_cost_that_a_program_asks_for) {
  std::ofstream(company.folder / "RECOST.R$G") << R"(word lots
doubleint lot
string asked
lots = open_select(LOT by NUMBER)
restart(lots >= "C3")
lot = select(lots)
asked = "RECOST" + chr(255) + str(lot) + chr(255) + "6" + chr(255) + "0" + chr(255) + "25000"
call_export("_grvb", "FixSeedCost", asked)
end
)";
  EXPECT_EQ(
      company.play("open LOTCOST\nenter CLV12.C3\nexpect NOW = 1.7900\npress Shift+F1\nenter run recost\n"
                   "press F9\n" +
                       lot_costs("CLV12.C3", "2.5000") + cost_variance("-5431.50"),
                   "IRIS"),
      "");
}

TEST_F(seed_buyer, pays_for_pure_live_seed_and_sees_what_was_typed) {
  const std::string as_typed = "press F2\nexpect @ = Select:\nexpect QR:1 = 1000\nexpect UP:1 = 2.5000\n";
  EXPECT_EQ(
      company.play(
          "open VB\nenter BASIN | P-1 | 1000 | ALF301.A26\nclick Receiving\ngo PL:1\ngo QR:1\nenter "
          "1000\nclick Invoice\ngo UP:1\nenter 2.50\nexpect AM:1 = 2500.00\n" +
              filed + as_typed + "go DS:1\nenter Certified\n" + filed + as_typed + "press F9\n" +
              // Another price that is the same in bulk
              "open VB\ngo VB\nenter 6001\ngo UP:1\nenter 2.5001\n" + filed +
              "go VB\nenter 6001\nexpect UP:1 = 2.5001\npress F9\n" +
              // Ordered without a lot, whose fraction nobody knows yet
              "open BQ\nenter BASIN | 500 | CLV12\nclick Receiving\ngo PL:1\n" + filed + "press F9\n" +
              "open VB\nenter BASIN | P-2\nclick Receiving\ngo BQ:1\nenter 3001\ngo IN:1\nenter CLV12.C3\n" +
              filed + "press F9\n" + order_awaits("1", "0") +
              // The vendor counts bulk, of which 81.58 % live
              "open BQ\nenter BASIN | 1000 | BRM40\nclick Receiving\ngo PL:1\n" + filed +
              "press F9\nopen VB\nenter BASIN | P-3\nclick Receiving\ngo BQ:1\nenter 3002\ngo IN:1\n"
              "enter BRM40.B7\ngo PL:1\ngo QR:1\nenter 100\n" +
              filed + "press F9\nopen BQ\ngo BQ\nenter 3002\nclick Receiving\nexpect ND:1 = 918.42\n",
          "IRIS"),
      "");
  EXPECT_EQ(company.check(), "");
}

// 200 pounds of pure live seed at 8.1685 are 255.26 pounds at 6.40, as they should cost. A freight bill is
// shared by what the truck has carried. Of a better lot 222.22 pounds are enough: they should cost 211.48
// less.
TEST_F(seed_buyer, weighs_pure_live_seed_with_its_chaff) {
  EXPECT_EQ(
      company.play("open VB\nenter BASIN | P-1 | 100 | SWG5.S1 | 200 | ALF301.A26 | 1 | FRT\n"
                   "click Receiving\ngo PL:1\ngo QO:1\nenter 200\nclick Invoice\ngo UP:3\nenter 100.00\n"
                   "message Apportion\nanswer Y\nexpect AM:1 = 1633.70\nexpect AM:2 = 56.07\n"
                   "expect AM:4 = 43.93\nclick Receiving\ngo PS:1\nenter 90\nclick Costs\n"
                   "expect SCT:1 = 211.48\ngo VG:1\nenter 5100\n"
                   "go QO:1\nenter 190\nexpect SCT:1 = 200.91\nexpect VG:1 = 5100\n"
                   "click Invoice\nexpect AM:2 = 51.35\n" +
                       filed,
                   "IRIS"),
      "");
  EXPECT_EQ(company.check(), "");
}

// A27 costs 1.72, and other clover 1.85: as long as nobody has told another price.
TEST_F(seed_buyer, keeps_the_vendors_price_when_only_the_lot_is_corrected) {
  EXPECT_EQ(company.play(
                "open INVENTORY\nenter ALF301\nclick Details\ngo STDCOST\nenter 0\npress F10\nexpect @ = "
                "Filed. Add:\npress F9\n"
                "open VB\nenter BASIN | X-1 | 7 | ALF301.A26\nexpect UP:1 = 2.0500\ngo IN:1\n"
                "enter ALF301.A27\nexpect UP:1 = 1.7200\ngo UP:1\nenter 1.98\ngo IN:1\nenter ALF301.A26\n"
                "expect UP:1 = 1.9800\ngo AM:1\nenter 14.01\ngo IN:1\nenter ALF301.A27\nexpect AM:1 = 14.01\n"
                "go IN:1\nenter CLV12.C3\nexpect UP:1 = 1.8500\n"
                // Bags were meant to be seed: pounds of it
                "go IN:2\nenter BAG50\nexpect UM:2 = E\ngo IN:2\nenter ALF301.A27\nexpect UM:2 = L\n",
                "IRIS"),
            "");
}

// A lot that only this bill has filled costs just what its vendor wants. That isn't A26's 2.05. Neither is it
// on the order that was filed at that price before.
TEST_F(seed_buyer, keeps_filed_prices_when_a_lot_is_corrected) {
  EXPECT_EQ(company.play(without_standard_cost + bought("K-1", 1000, 1.60) +
                             "open BQ\nenter BASIN | 1000 | ALF301.K1\nexpect UC:1 = 1.6000\n" + filed +
                             "go BQ\nenter 3001\nexpect @ = Select:\ngo IN:1\nenter ALF301.A26\n"
                             "expect UC:1 = 1.6000\n" +
                             filed + "press F9\n" +
                             "open VB\ngo VB\nenter 6001\nexpect @ = Select:\ngo IN:1\nenter ALF301.A26\n"
                             "expect UP:1 = 1.6000\nexpect AM:1 = 1600.00\n" +
                             filed,
                         "IRIS"),
            "");
  EXPECT_EQ(company.check(), "");
}

// A line of code V brings no value of its own, and its lot costs what it did: 2.05 a pound. Whatever else was
// paid is a variance. Codes may be typed without commas.
TEST_F(seed_buyer, leaves_the_cost_of_a_lot_alone_by_code_v) {
  EXPECT_EQ(
      company.play("open VB\nenter BASIN | X-1 | 100 | ALF301.A26\nclick Costs\ngo LC:1\nenter BV\n" + filed +
                       "press F9\n" + lot_costs("ALF301.A26", "2.0500") + cost_variance("10.00") +
                       "open LOTCOST\nenter ALF301.A26\ngo DOC:3\nexpect WORTH:3 = 205.00\npress F5\n"
                       "message What does it cost\nanswer 2.50\nmessage Change\nanswer Y\npress F9\n" +
                       lot_costs("ALF301.A26", "2.0500") + cost_variance("45.00") +
                       // For nothing, on another account; then for what it costs, which is corrected
                       "open VB\nenter BASIN | X-2 | 100 | ALF301.A26\ngo UP:1\nenter 0\nclick Costs\n"
                       "go LC:1\nenter V\ngo AC:1\nenter 5100\nmessage must be INVENTORY\nanswer\n" +
                       filed + "press F9\n" + lot_costs("ALF301.A26", "2.0500") + cost_variance("-160.00") +
                       "open VB\nenter BASIN | X-3 | 100 | ALF301.A26\ngo UP:1\nenter 2.05\nclick Costs\n"
                       "go LC:1\nenter V\n" +
                       filed +
                       "press F9\nopen LOTCOST\nenter ALF301.A26\ngo DOC:3\nexpect WORTH:3 = 205.00\n"
                       "press F5\nmessage What does it cost\nanswer 2.50\nmessage Change\nanswer Y\n"
                       "press F9\n" +
                       lot_costs("ALF301.A26", "2.0500") + cost_variance("-115.00") +
                       "open VB\nenter BASIN | X-4 | 100 | ALF301.A26\ngo UP:1\nenter 2.05\nclick Costs\ngo "
                       "LC:1\nenter V\n" +
                       filed,
                   "IRIS"),
      "");
  // Older ones have no variance where there was none
  const int db = company.open();
  record_ptr bill(
      rcred(db, index_cursor(db, seed_purchase::table, seed_purchase::index::number).is("6004").first()));
  for (const int field : {seed_purchase::text::variance_posting, seed_purchase::text::variance_posting_2})
    occ_put_text(bill.get(), field, 0, "");
  ASSERT_TRUE(rcwrtd(db, bill));
  company.close();
  EXPECT_EQ(company.play("open LOTCOST\nenter ALF301.A26\ngo DOC:3\nexpect WORTH:3 = 205.00\npress F5\n"
                         "message What does it cost\nanswer 2.50\nmessage Change\nanswer Y\npress F9\n" +
                             lot_costs("ALF301.A26", "2.0500") + cost_variance("-70.00"),
                         "IRIS"),
            "");
  EXPECT_EQ(company.check(), "");
}

// Into a new lot free seed of code V comes at what the seed beside it costs, also when that is corrected; and
// for nothing when that was typed by mistake.
TEST_F(seed_buyer, takes_free_seed_of_a_new_lot_at_the_cost_of_the_rest) {
  const std::string again = "go VB\nenter 6001\nexpect @ = Select:\nclick Invoice\n";
  EXPECT_EQ(
      company.play(without_standard_cost +
                       "open VB\nenter BASIN | X-1 | 100 | ALF301.K1 | 1.50 | 10 | ALF301.K1\n"
                       "click Costs\ngo LC:2\nenter V\n" +
                       filed + again + "go UP:1\nenter 2.50\ngo QO:2\nenter 12\n" + filed + "press F9\n" +
                       lot_costs("ALF301.K1", "2.5000") + cost_variance("-30.00") + "open VB\n" + again +
                       "go QO:1\npress Ctrl+Delete\n" + filed + "press F9\n" + cost_variance(""),
                   "IRIS"),
      "");
  EXPECT_EQ(company.check(), "");
}

// 100 pounds of clover for nothing are cheaper by the 185.00 that they should cost. 100.00 more for all
// that lies there are another part of its cost, and no variance.
TEST_F(seed_buyer, takes_free_seed_at_what_it_should_cost) {
  EXPECT_EQ(
      company.play("open VB\nenter BASIN | X-1 | 100 | CLV12.C3\ngo UP:1\nenter 0\nexpect AM:1 empty\n" +
                       filed + "press F9\n" + lot_costs("CLV12.C3", "1.7908") +  // 13878.50 / 7750
                       "open VB\nenter BASIN | X-2 | 1 | CLV12.C3\nclick Costs\ngo LC:1\nenter 7B\n"
                       "click Invoice\ngo AM:1\nenter 100.00\n" +
                       filed + "press F9\n" + lot_costs("CLV12.C3", "1.8037"),
                   "IRIS"),
      "");
  EXPECT_EQ(company.check(), "");
}

// What is still to come of each line is what was ordered, less what the order's purchases have taken.
void expect_receipts_add_up(int db, const char* number) {
  using text = seed_purchase_order::text;
  using bought = seed_purchase;
  const mlDMA address = get::find_exact(T_BQ, seed_purchase_order::index::number, number);
  const record_ptr order(rcred(db, address));
  std::map<int, double> came;
  for (int n = occ_count_values(order.get(), seed_purchase_order::value::purchases); n; --n) {
    const record_ptr purchase(rcred(db, occ_value(order.get(), seed_purchase_order::value::purchases, n)));
    for (int line = occ_count_values(purchase.get(), bought::value::order); line; --line)
      if (occ_value(purchase.get(), bought::value::order, line) == address)
        for (const serving& part : served_in(text_in(purchase.get(), bought::text::taken, line)).by)
          came[part.number] += part.quantity;
  }
  for (int line = occ_count(order.get(), text::ordered); line; --line) {
    const auto quantity = [&](int field) { return num_text_to_double(occ_text(order.get(), field, line)); };
    EXPECT_NEAR(quantity(text::open),
                quantity(text::ordered) - came[std::atoi(occ_text(order.get(), text::line_number, line))],
                0.00005)
        << number << " line " << line;
  }
}

// Each station works on purchases of its own, by chance, but all buy into the same two lots and from one
// order.
TEST_F(seed_buyer, leaves_sound_books_when_three_stations_work_at_once) {
  ASSERT_EQ(company.play("open BQ\nenter BASIN | 9000 | CLV12 | 90 | SOY24\n" + filed, "IRIS"), "");
  const auto work = [&](int station) {
    seed_clerk buyer(seed_purchases, station);
    std::string steps = buyer.begin();
    for (int n = 0; n < 14; ++n) steps += buyer.deed();
    return company.play(steps, "IRIS");
  };
  std::array<std::string, 3> said;
  std::vector<std::thread> stations;
  for (int n = 0; n < 3; ++n) stations.emplace_back([&, n] { said[n] = work(n + 1); });
  for (std::thread& t : stations) t.join();
  EXPECT_EQ(said, (std::array<std::string, 3>{}));
  EXPECT_EQ(company.check(), "");
  expect_receipts_add_up(company.open(), "3001");
}

// The seed should cost 2.15. At 0.75 its price is 1.4175, at 0.80 1.5120.
TEST_F(seed_buyer, goes_by_the_exchange_rate_of_the_corrected_day) {
  EXPECT_EQ(company.play("pass was counted on\nopen RATES\ngo CODE:1\npress Ctrl+Delete\n"
                         "enter CAD | 01012020 | 0.75 | CAD | 12122026 | 0.80\npress F10\n"
                         "open VB\ngo FX\nenter CAD\ngo DT\nenter 12102026\ngo NM\n"
                         "enter BASIN | X-1 | 100 | ALF301.A26\ngo UP:1\nenter 1.89\n" +
                             filed + "go VB\nenter 6001\ngo DT\nenter 12142026\n" + filed +
                             "go VB\nenter 6001\nclick Costs\nexpect SC:1 = -0.6380\n",
                         "IRIS"),
            "");
  EXPECT_EQ(company.check(), "");
}

// A dollar there is worth 0.75. 10000 pounds at 2.80 cost 21000.00, less 0.01 a pound that the state gets.
TEST_F(seed_buyer, buys_in_the_growers_currency) {
  EXPECT_EQ(
      company.play("open COMMISSION\nenter ALFALFA | 0.01/L[2160]\npress F10\nexpect menu\n"
                   "open VB\ngo FX\nenter CAD\ngo NM\nenter BASIN | X-1 | 10000 | ALF301.A26\ngo UP:1\n"
                   "enter 2.80\nexpect AM:2 = -133.33\nexpect WG = 27866.67\n" +
                       filed +
                       "expect FX empty\ngo VB\nenter 6001\nexpect FX = CAD\nexpect UP:1 = 2.8000\n"
                       "expect AM:2 = -133.33\nexpect WG = 27866.67\ngo QO:1\nenter 5000\n"
                       "expect AM:2 = -66.67\n" +
                       filed + "go VB\nenter 6001\nexpect WG = 13933.33\ngo UP:1\nenter 2.40\n" + filed +
                       "press F9\nopen LOTCOST\nenter ALF301.A26\ngo DOC:3\npress F5\n"
                       "message What does it cost\nanswer 2.00\nmessage Change purchase cost\nanswer Y\n"
                       "press F9\nopen VB\ngo VB\nenter 6001\nexpect FX empty\nexpect UP:1 = 2.0000\n"
                       "expect WG = 9950.00\n" +
                       undone("V"),
                   "IRIS"),
      "");
  EXPECT_EQ(company.check(), "");
}

TEST_F(seed_buyer, files_no_more_lines_than_an_invoice_can_have) {
  EXPECT_EQ(
      company.play("open VB\nenter BASIN | X-1 | 1 | ALF301.A26\ngo QO:1\npress Ctrl+G x1000\npress F10\n"
                   "message Invoice can't have more than 1,000 lines\nanswer\nexpect at IN:1001\n"
                   "press Ctrl+Delete\n" +
                       filed + "go VB\nenter 6001\nexpect WG = 2150.00",
                   "IRIS"),
      "");
}

// Of 1000 pounds of bromegrass 815.8 are pure live seed. This corn has 1580 seeds a pound, and a bag 80000.
TEST_F(seed_buyer, weighs_what_comes) {
  const pole_display scale;
  company.set_station("SCALE PORT=" + scale.port + ",9600");
  const std::jthread sending([&](std::stop_token stop) {
    constexpr char line[] = "ST,GS,+  1000.0 lb\r\n";
    for (; !stop.stop_requested(); usleep(10'000)) std::ignore = write(scale.device, line, sizeof line - 1);
  });
  EXPECT_EQ(
      company.play("open VB\nenter BASIN | X-1\ngo IN:1\nenter BRM40.B7\ngo QO:1\npress F12\n"
                   "expect QR:1 = 1000\nclick Receiving\ngo PL:1\nexpect QR:1 = 815.8\ngo QR:1\nenter 1\n"
                   "go QR:1\npress F12\nexpect QR:1 = 815.8\ngo IN:2\nenter CRN4210.4210-F\ngo QR:2\n"
                   "press F12\nexpect QR:2 = 19.75",
                   "IRIS"),
      "");
}

TEST_F(seed_buyer, is_told_what_keeps_a_purchase_from_being_filed) {
  EXPECT_EQ(company.play(
                "open VB\nenter BASIN | X-1 | 100 | ALF301\npress Esc\nexpect UP:1 = 2.1500\npress F10\n"
                "message Lot number required\nanswer\nexpect at IN:1\nenter ALF301.A26\n"
                "click Costs\ngo AC:1\nenter 5100\nmessage must be INVENTORY\nanswer\ngo AC:1\nenter 1210\n"
                // What keeps no stock would be worth something there, and in no lot
                "click Invoice\ngo IN:2\nenter TREAT\ngo AM:2\nenter 40\nclick Costs\ngo AC:2\nenter "
                "1210\nmessage can't be INVENTORY\n"
                "answer\npress F10\nmessage can't be INVENTORY\nanswer\nexpect at AC:2\nenter 5040\n" +
                    filed +
                    "press F2\nexpect @ = Select:\nclick Details\ngo FL\nenter 0\nmessage You must use "
                    "F8\nanswer\npress F9\nmessage Abandon\nanswer Y\n"
                    // It stays as it was booked
                    "open GL\nenter 5040\nclick STOCK\npress F10\nexpect @ = Filed. Add:\npress F9\n"
                    "open VB\ngo VB\nenter 6001\nexpect @ = Select:\ngo DS:2\nenter Treated\n" +
                    filed,
                "IRIS"),
            "");
}

}

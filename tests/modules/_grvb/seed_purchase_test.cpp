// Seed that is ordered, received and paid, on a sample company.
#include <gtest/gtest.h>
#include <thread>
#include "rightskit/rightskit.h"
#include "tests/fixtures/clerks/seed.h"
#include "tests/fixtures/session.h"

namespace {

struct seed_buyer : testing::Test {
  sample_company company{"seed"};

  // As a script: "COST" of a lot, and "to come" of an order's line.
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
};
const std::string filed = "press F10\nexpect NM empty\n";

// 12600.00 and 8800.00 of alfalfa, 23600.00 of corn, 250.00 of freight; less 535.00 of commission tax. The alfalfa
// was 300.00 cheaper than it should be, and then 200.00 dearer. Fungicide for 180.00 was no stock.
TEST_F(seed_buyer, ends_a_day_with_the_costs_worked_out_beforehand) {
  std::ifstream in(source_folder() / "tests/scripts/seed_company/buyers_day.script");
  ASSERT_EQ(company.play(std::string(std::istreambuf_iterator(in), {}), "IRIS"), "");
  EXPECT_EQ(company.check(), "");
  const std::string paid = "go VB\nenter 6001\nexpect @ = Select:\nexpect PD = 36135.00\n";
  EXPECT_EQ(company.play("open VB\n" + paid + "go DS:1\nenter Certified\n" + filed + paid, "IRIS"), "");
  EXPECT_EQ(company.check(), "");
}

// 640 bags lie there at 116.50. Bags are counted, thousands of seeds bought: 8000 M are 100 bags.
TEST_F(seed_buyer, takes_back_what_a_purchase_has_moved_whatever_the_lot_says_by_then) {
  const std::string bought = "open VB\nenter BASIN | X-1 | 8000 | CRN4210.4210-F\ngo UM:1\nenter M\ngo UP:1\nenter 1.60\n"
                             "expect AM:1 = 12800.00\nexpect SCT:1 = 1000.00\n" + filed + "press F9\n";
  EXPECT_EQ(company.play(bought + lot_costs("CRN4210.4210-F", "116.7027") +  // (74560.00 + 11800.00) / 740
                             "open LOT\nenter CRN4210.4210-F\ngo SEEDS\nenter 2000\npress F10\npress F9\n"
                             "open VB\ngo VB\nenter 6001\nexpect @ = Select:\n" + undone("D") + "press F9\n" +
                             lot_costs("CRN4210.4210-F", "116.5000"),
                         "IRIS"),
            "");
  EXPECT_EQ(company.check(), "");
}

TEST_F(seed_buyer, gives_an_order_back_just_what_was_taken_from_it) {
  const std::string order = "open BQ\nenter BASIN | 1000 | CLV12 | 500 | CLV12\n" + filed + "press F9\n",
                    receipt = "open VB\nenter BASIN | X-1\nclick Receiving\ngo BQ:1\nenter 3001\ngo IN:1\nenter "
                              "CLV12.C3\ngo IN:2\nenter CLV12.C3\ngo QR:1\nenter 1600\n";
  EXPECT_EQ(company.play(order + receipt + "press F10\nmessage greater than on order 3001\nanswer\nexpect NM empty\n"
                                           "press F9\n" +
                             order_awaits("1", "-600") + order_awaits("2", "0") +
                             "open VB\ngo VB\nenter 6001\nexpect @ = Select:\n" + undone("V") + "press F9\n" +
                             order_awaits("1", "1000") + order_awaits("2", "500"),
                         "IRIS"),
            "");
  EXPECT_EQ(company.check(), "");
}

// 1000 pounds of a bulk line of 4000 come in a lot: that part gets a line of its own. Tax of 6 % is owed too, and a
// bill of class 7 adds to the lot's cost alone.
TEST_F(seed_buyer, follows_the_settings_of_the_company) {
  const int db = company.open();
  for (const auto& [keyword, value] : {std::pair{"SPLITBQLINE", "Y"}, {"VAT", "Y"}, {"SEEDTAXRATE", "6"}})
    ASSERT_TRUE(put_setting(db, keyword, value));
  EXPECT_EQ(company.play("open BQ\nenter BASIN | 4000 | CLV12\n" + filed + "press F9\n" +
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

TEST_F(seed_buyer, pays_for_pure_live_seed_and_sees_what_was_typed) {
  const std::string as_typed = "press F2\nexpect @ = Select:\nexpect QR:1 = 1000\nexpect UP:1 = 2.5000\n";
  EXPECT_EQ(company.play("open VB\nenter BASIN | P-1 | 1000 | ALF301.A26\nclick Receiving\ngo PL:1\ngo QR:1\nenter "
                         "1000\nclick Invoice\ngo UP:1\nenter 2.50\nexpect AM:1 = 2500.00\n" +
                             filed + as_typed + "go DS:1\nenter Certified\n" + filed + as_typed,
                         "IRIS"),
            "");
  EXPECT_EQ(company.check(), "");
}

// A line of code V brings no value of its own, and its lot costs what it did. Codes may be typed without commas.
TEST_F(seed_buyer, leaves_the_cost_of_a_lot_alone_by_code_v) {
  EXPECT_EQ(company.play("open VB\nenter BASIN | X-1 | 100 | ALF301.A26\nclick Costs\ngo LC:1\nenter BV\n" + filed +
                             "press F9\n" + lot_costs("ALF301.A26", "2.0500"),
                         "IRIS"),
            "");
  EXPECT_EQ(company.check(), "");
}

// Each station works on purchases of its own, by chance, but all buy into the same two lots and from one order.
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
}

TEST_F(seed_buyer, is_told_what_keeps_a_purchase_from_being_filed) {
  EXPECT_EQ(company.play("open VB\nenter BASIN | X-1 | 100 | ALF301\npress Esc\nexpect UP:1 = 2.1500\npress F10\n"
                         "message Lot number required\nanswer\nexpect at IN:1\nenter ALF301.A26\n"
                         "click Costs\ngo AC:1\nenter 5100\nmessage must be INVENTORY\nanswer\ngo AC:1\nenter 1210\n" +
                             filed +
                             "press F2\nexpect @ = Select:\nclick Details\ngo FL\nenter 0\nmessage You must use F8\nanswer\n",
                         "IRIS"),
            "");
}

}

// Lines of seed invoices, on a sample company: what they cost, and where they come from.
#include <gtest/gtest.h>
#include "rightskit/rightskit.h"
#include "tests/fixtures/session.h"

namespace {

struct seed_counter : testing::Test {
  sample_company company{"seed"};

  std::string play(const std::string& steps) {
    return company.play("pass this season\npass Calculate a discount | N\n" + steps);
  }
};

TEST_F(seed_counter, has_a_day_whose_figures_are_known) {
  std::ifstream in(source_folder() / "tests/scripts/seed_company/sales_day.script");
  EXPECT_EQ(company.play({std::istreambuf_iterator<char>(in), {}}), "");
  EXPECT_EQ(company.check(), "");
}

// 50 bags of a lot of which nothing has come yet go straight from Basin to Linden. The order for 200 has 150
// open then, and all again when the invoice is voided.
TEST_F(seed_counter, receives_what_a_grower_ships_to_the_customer) {
  const int db = company.open();
  ASSERT_TRUE(put_setting(db, "AUTORECEIVE", "Y"));
  company.close();
  const auto open = [](const char* quantity) {
    return std::string("open BQ\ngo BQ\nenter 3001\nexpect ND:1 = ") + quantity + "\npress F9\n";
  };
  EXPECT_EQ(
      play("open BQ\nenter BASIN\ngo QO:1\nenter 200 | CRN4210\npress F10\nexpect NM empty\npress F9\n"
           "open LOT\nenter DROP1\ngo VARIETY\nenter CRN4210\ngo UNIT\nenter U\ngo WAREHOUSE\nenter WH1\n"
           "press F10\nexpect CODE empty\npress F9\n"
           "open NV\nenter LINDEN\ngo QO:1\nenter 50 | CRN4210.DROP1\npress F10\n"
           "message Do you want to receive enough\nanswer Y\n"
           "message Apply receipt to purchase contract #3001\nanswer Y\nexpect NA empty\npress F9\n" +
           open("150") +
           "open NV\ngo NV\nenter 1001\nexpect @ = Select:\npress F8\nmessage or delete\nanswer V\n"
           "expect @ = Add:\npress F9\n" +
           open("200")),
      "");
  EXPECT_EQ(company.check(), "");
}

// 640 bags of flats lie there. What the invoice has taken already is there for its next version.
TEST_F(seed_counter, warns_when_a_lot_has_too_little) {
  const int db = company.open();
  ASSERT_TRUE(put_setting(db, "NEG", "Y"));
  company.close();
  EXPECT_EQ(
      play(
          "open NV\nenter LINDEN\ngo QO:1\nenter 700 | CRN4210.4210-F\nmessage Lot has insufficient\nanswer\n"
          "go QO:1\nenter 600\npress F10\nexpect NA empty\ngo NV\nenter 1001\ngo QO:1\nenter 640\n"
          "expect AM:1 = 154,240.00\npress F7\nwait 300\nscreenshot /tmp/lots.png\npress Escape\npress "
          "F10\nexpect NA empty"),
      "");
}

// 10 bags of 241.00 are 3,213.33 in a currency worth 0.75. The books have what the company counts in.
TEST_F(seed_counter, sells_in_the_customers_currency) {
  EXPECT_EQ(play("open NV\ngo FX\nenter CAD\ngo NA\nenter LINDEN\ngo QO:1\nenter 10 | CRN4210.4210-F\n"
                 "screenshot /tmp/cad.png\npress F10\nexpect NA empty\ngo NV\nenter 1001\nexpect FX = "
                 "CAD\nexpect UP:1 = 321.3333\n"
                 "expect GT = 3,213.33\ngo PR\nenter PO-1\npress F10\nexpect NA empty\ngo NV\nenter "
                 "1001\nexpect GT = 3,213.33"),
            "");
  EXPECT_EQ(company.check(), "");
}

}

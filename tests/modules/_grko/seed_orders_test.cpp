// Seed orders as clerks enter them, on a sample company: what they come to, and what they take from
// contracts.
#include <gtest/gtest.h>
#include "tests/fixtures/session.h"

namespace {

struct seed_desk : testing::Test {
  sample_company company{"seed"};

  // Notes about customers and their season aren't what is tested.
  void expect_played(const std::string& steps) const {
    EXPECT_EQ(
        company.play("pass this season\npass Customer has Prebuy\npass Abandon your changes | Y\nopen KO\n" +
                     steps),
        "");
  }
  static std::string find(const char* number) { return std::string("go ON\nenter ") + number + "\n"; }
  static std::string undone(const char* letter) {
    return std::string("press F8\nmessage or delete\nanswer ") + letter + "\nexpect @ = Add:\n";
  }
};
const std::string filed = "press F10\nexpect @ = Add:\nexpect NA empty\n";

TEST_F(seed_desk, orders_are_priced_in_the_units_of_their_seed_and_can_be_changed) {
  expect_played(
      "enter RUSK | PO-77 | 40 | CRN4210 | 500 | ALF301.A26\n"
      "expect UM:1 = U\nexpect AM:1 = 10,720.00\n"      // 268.00 for a bag
      "expect UP:2 = 3.4500\nexpect AM:2 = 1,725.00\n"  // his own price for a pound
      "expect GT = 12,445.00\nexpect TP = 2,500\n" +    // a bag weighs 80,000 / 1,600
      filed +
      find("26001") + "go OQ:1\nenter 30\nexpect GT = 9,765.00\n" + filed + find("26001") +
      "expect OQ:1 = 30\nexpect QO:1 = 30\nexpect FL = 2");
  EXPECT_EQ(company.check(), "");
}

TEST_F(seed_desk, orders_take_from_contracts_what_they_give_back_when_they_are_undone) {
  const auto contract_has = [](const char* open) { return find("26001") + "expect QO:1 = " + open + "\n"; };
  const std::string order = find("26002");
  expect_played("enter LINDEN\ngo FL\nenter 3\ngo OQ\nenter 100 | CRN4210\n" + filed +
                "enter LINDEN | PO-9\nclick Shipping\ngo CS:1\nenter 26001\nexpect IN:1 = CRN4210\ngo "
                "OQ:1\nenter 30\n" +
                filed + contract_has("70") + order + undone("V") + contract_has("100") + order + undone("U") +
                contract_has("70") + order + "go OQ:1\nenter 50\n" + filed + contract_has("50") + order +
                undone("D") + contract_has("100") + "expect FL = 3");
  EXPECT_EQ(company.check(), "");
}

}

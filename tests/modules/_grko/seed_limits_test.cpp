// How much seed a customer may order: credit, allocations, seasons, licences.
#include "seed_desk.h"

namespace {

// Rye goes to licensed growers only: Linden is one, and so is Rusk.
TEST_F(seed_desk, files_no_licensed_variety_for_a_customer_who_came_later) {
  const std::string refused = "press F10\nmessage Customer is NOT AUTHORIZED\nanswer\nexpect IN:1 = RYE7\n",
                    filed = "press F10\nexpect NA empty\n";
  EXPECT_EQ(company.play("pass Prebuy\nopen KO\nenter LINDEN | | 10 | RYE7\ngo NA\nenter OTTO\n" + refused +
                         "go NA\nenter RUSK\n" + filed +
                         "go ON\nenter 26001\nexpect NA = RUSK\ngo NA\nenter OTTO\n" + refused +
                         "click Shipping\ngo EU:1\nenter RUSK\n" + filed),
            "");
}

// Otto may owe 15,000.00. A bag of corn is 241.00.
TEST_F(seed_desk, asks_when_an_order_grows_beyond_the_limit) {
  EXPECT_EQ(
      company.play("pass Calculate a discount | N\npass Redo as CASH\nopen KO\nenter OTTO\n"
                   "go OQ:1\nenter 40 | CRN4210.4210-F\npress F10\nexpect NA empty\ngo ON\nenter 26001\n"
                   "go OQ:1\nenter 70\npress F10\nmessage credit limit - file anyway\nanswer Y\n"
                   "expect NA empty\ngo ON\nenter 26001\ngo OQ:1\nenter 69\npress F10\nexpect NA empty\n"
                   "go ON\nenter 26001\ngo OQ:1\nenter 72\nclick Fees\ngo DI:1\nenter 20\npress F10\n"
                   "expect NA empty\n"),
      "");
}

// He wanted 300 bags of soybeans, too, for 16,650.00.
TEST_F(seed_desk, leaves_what_was_called_off_out_of_the_credit_limit) {
  EXPECT_EQ(company.play("pass Calculate a discount | N\nopen KO\nenter OTTO\ngo OQ:1\n"
                         "enter 10 | CRN4210.4210-F | 300 | SOY24.24-01\nmessage Redo as CASH\nanswer\n"
                         "click Shipping\ngo LC:2\nenter C\npress F10\nexpect NA empty\ngo ON\nenter 26001\n"
                         "go OQ:1\nenter 11\npress F10\nexpect NA empty\n"),
            "");
}

// Nobody gets 1,662.90 off for corn that he doesn't get, and the mix needs no clover any more. Then he wants
// the corn after all.
TEST_F(seed_desk, calls_off_what_belongs_to_a_line) {
  EXPECT_EQ(
      company.play("open KO\nenter LINDEN\ngo OQ:1\nenter 100 | CRN4210.4210-F\n"
                   "message Calculate a discount\nanswer Y\npress Enter\npress Enter\ngo IN:5\n"
                   "enter PASTMIX\ngo OQ:6\nenter 200 | CLV12.C3\ngo OQ:8\nenter 50 | ALF301.A26\n"
                   "click Shipping\ngo LC:1\nenter C\ngo LC:5\nenter C\npress F10\nexpect NA empty\n"
                   "press F9\nopen INVENTORY\nenter CLV12\nexpect CM empty\npress F9\n"
                   "open NV\nenter LINDEN\nclick Shipping\ngo KO:1\nenter 26001\nexpect GT = 174.00\n"
                   "press F6 F9\nopen KO\ngo ON\nenter 26001\nexpect @ = Select:\nclick Shipping\ngo LC:1\n"
                   "press Delete Enter\nexpect LC:2 empty\nexpect LC:6 = C\n"),
      "");
}

// Linden may buy 90 bags, and gets 60 others in place of these.
TEST_F(seed_desk, leaves_what_was_called_off_out_of_an_allocation) {
  EXPECT_EQ(company.play("pass Calculate a discount | N\nopen KO\nenter LINDEN\ngo OQ:1\n"
                         "enter 60 | CRN5518.5518-F\nclick Shipping\ngo LC:1\nenter C\ngo OQ:2\n"
                         "enter 60 | CRN5518\ngo OQ:2\nenter 91\nmessage will exceed allocation\nanswer\n"),
            "");
}

// 60 of Linden's 90 bags, which nobody has taken yet, are sold to him by two clerks at once.
TEST_F(seed_desk, asks_before_two_clerks_have_sold_more_than_an_allocation) {
  const std::string sold = "open KO\nenter LINDEN\ngo OQ:1\nenter 60 | CRN5518\n";
  EXPECT_EQ(company.play("pass Calculate a discount | N\n" + sold + sold +
                         "press F10\nexpect NA empty\npress F9\npress F10\nmessage will exceed allocation - "
                         "file anyway\nanswer N\n"
                         "go OQ:1\nenter 30\n" +
                         "press F10\nmessage has been used\nanswer\nexpect NA empty\n"),
            "");
}

// He may have 90 bags of this corn, and so may everybody of two others, whose lines are typed around it.
TEST_F(seed_desk, asks_about_each_allocated_variety_that_two_clerks_have_sold) {
  const auto allocated = [](const std::string& variety) {
    return "enter " + variety + "\nclick Details\ngo ALLOWED\nenter 90\npress F10\nexpect @ = Filed. Add:\n";
  };
  const std::string sold =
      "open KO\nenter LINDEN\ngo OQ:1\nenter 5 | SOY24\nenter 60 | CRN5518\n"
      "go OQ:1\nenter 6\ngo OQ:3\nenter 5 | CRN4210\n";
  EXPECT_EQ(company.play("pass Calculate a discount | N\nopen INVENTORY\n" +
                         allocated("SOY24") + allocated("CRN4210") + "press F9\n" + sold + sold +
                         "press F10\nexpect NA empty\npress F9\npress F10\nmessage will exceed allocation - "
                         "file anyway\nanswer N\n"),
            "");
}

// He had 40 bags and got 60 more on purpose. Whoever adds a name to the first order isn't asked again.
TEST_F(seed_desk, asks_about_an_allocation_only_where_something_is_sold) {
  const std::string sold = "go NA\nenter LINDEN\ngo OQ:1\nenter ";
  EXPECT_EQ(
      company.play("pass Calculate a discount | N\npass will exceed allocation\nopen KO\n" +
                   sold + "40 | CRN5518\npress F10\nexpect NA empty\n" + sold +
                   "60 | CRN5518\npress F10\nexpect NA empty\ngo ON\nenter 26001\nexpect @ = Select:\n"
                   "click Details\ngo OB\nenter Joe\npress F10\nexpect NA empty\n"),
      "");
}

// 30 of the 100 bags of a contract, and 5 others. In the next season the contract doesn't count any more.
TEST_F(seed_desk, tells_how_much_a_customer_buys_in_a_season) {
  const std::string draws =
      "open KO\nenter LINDEN\nclick Shipping\ngo CS:1\nenter 26001\ngo OQ:1\nenter 30\n"
      "go OQ:2\nenter 5 | CRN4210\nmessage ";
  EXPECT_EQ(
      company.play(
          "pass Calculate a discount | N\npass Abandon | Y\ntoday 12012026\nopen KO\nenter LINDEN\ngo FL\n"
          "enter 3\ngo OQ:1\nenter 100 | CRN4210\nmessage 100 units\nanswer\npress F10\nexpect NA empty\n"
          "press F9\n" +
          draws + "105 units\nanswer\npress F9\ntoday 02102027\n" + draws + "35 units\nanswer\n"),
      "");
}

// An order that another one was made from is done: nobody gets the other 70. Nor does he want the 30 then.
TEST_F(seed_desk, counts_no_rest_of_a_closed_order_towards_a_season) {
  EXPECT_EQ(
      company.play(
          "pass Calculate a discount | N\npass closed, but still\nopen KO\nenter LINDEN | | 100 | SOY24\n"
          "message 100 units\nanswer\npress F10\nexpect NA empty\nenter LINDEN\nclick Shipping\n"
          "go CS:1\nenter 26001\ngo OQ:1\nenter 30\npress F10\nexpect NA empty\n"
          "enter LINDEN | | 5 | SOY24\nmessage 35 units\nanswer\npress F6\ngo ON\nenter 26002\n"
          "expect @ = Select:\nclick Shipping\ngo LC:1\nenter C\npress F10\nexpect NA empty\n"
          "click Order\ngo NA\nenter LINDEN | | 10 | SOY24\nmessage 10 units\nanswer"),
      "");
}

// 50 pounds of corn are one bag. Rusk may have 45.
TEST_F(seed_desk, tells_of_an_allocation_when_the_unit_makes_it_more) {
  EXPECT_EQ(company.play("pass Prebuy\npass Calculate | N\nopen KO\nenter RUSK\ngo OQ:1\n"
                         "enter 50\ngo UM:1\nenter L\ngo IN:1\nenter CRN5518.5518-F\nexpect AM:1 = 285.73\n"
                         "go UM:1\nenter U\nmessage exceed allocation\nanswer"),
            "");
}

// Everybody may buy 60 bags of it, but for those who have an allocation of their own.
TEST_F(seed_desk, counts_an_allocation_for_everybody_as_the_variety_is_counted) {
  EXPECT_EQ(
      company.play(
          "pass ORGANIC\npass Calculate a discount | N\npass exceeds credit\nopen KO\n"
          "enter PINE | | 60 | CRN5518\ngo OQ:1\nenter 61\nmessage will exceed allocation\nanswer"),
      "");
}

}

// Loads that growers bring, by contract or without.
#include "rightskit/rightskit.h"
#include "seed_plant.h"
#include "tests/fixtures/scale.h"

namespace {

// Two of three growers share a credit of 20.00; all pay for cleaning.
TEST_F(seed_plant, credits_the_growers_who_share_that_by_their_shares) {
  EXPECT_EQ(company.play("open GROWERCONTRACT\nenter HOLM\ngo GS:1\nenter 50\ngo GF:1\nenter 2\ngo NM:2\n"
                         "enter MERCER\ngo GS:2\nenter 30\ngo GF:2\nenter 2\ngo NM:3\nenter VOLK\n"
                         "go QO:1\nenter 5000 | ALF301\npress F10\nexpect NM empty\npress F9\n"
                         "pass will have no balance | Y\npass Are you receiving | N\nopen PROCESS\nenter "
                         "1\ngo IF:1\nenter ALF301.A25 | 1000\n"
                         "go QT:1\nenter 900\nclick Accounts\ngo GC:1\nenter 3001\nclick Charges\ngo CC:1\n"
                         "enter 100.00\ngo CC:2\nenter -20.00\ngo TG\ntype Y\n" +
                         filed),
            "");
  EXPECT_EQ(owed_for("P501"), (std::vector<std::string>{"3750", "2250", "2000"}));
  // Shares that are put right hold for what was charged once that is filed again.
  EXPECT_EQ(
      company.play("pass will have no balance | Y\npass Are you receiving | N\nopen GROWERCONTRACT\ngo "
                   "BQ\nenter 3001\ngo GS:1\nenter 60\n"
                   "go GS:2\nenter 20\npress F10\nmessage when you file them again: P501\nanswer\n"
                   "expect NM empty\npress F9\nopen PROCESS\ngo PN\nenter P501\ngo DE\nenter Cleaned\n" +
                   filed),
      "");
  EXPECT_EQ(owed_for("P501"), (std::vector<std::string>{"4500", "1500", "2000"}));
  EXPECT_EQ(company.check(), "");
}

// A receiver has one grower of its own. Others, and their shares, are those of his contract.
TEST_F(seed_plant, shows_the_growers_of_a_contract_with_the_loads_of_the_first) {
  const std::string receive = "WHT88.W2 | 10000 | 4000\nclick Growers\n",
                    file_and_show = "press F10\nexpect GC empty\npress F2\nclick Growers\n";
  EXPECT_EQ(
      company.play(
          "open GROWERCONTRACT\nenter HOLM\ngo GS:1\nenter 60\ngo NM:2\nenter MERCER\n"
          "go QO:1\nenter 5000 | WHT88\npress F10\nexpect NM empty\npress F9\n"
          "open RECEIVER\nenter 3001 | " +
          receive + "expect PA:2 = 40.00\n" + file_and_show +
          "expect NA:2 = MERCER\nexpect PA:1 = 60.00\ngo NA:1\nenter VOLK\nexpect PA:1 empty\n"
          "expect NA:2 empty\nexpect IP:2 empty\ngo NA:1\nenter HOLM\nexpect PA:2 = 40.00\n"
          "go NA:1\nenter VOLK\n" +
          file_and_show +
          "expect NA:1 = VOLK\nexpect PA:1 empty\nexpect NA:2 empty\npress F6\nclick Loads\ngo IT:1\nenter " +
          receive +
          "go NA:1\nenter HOLM\ngo NA:2\nenter MERCER\n"
          "message Further growers\nanswer\nexpect NA:2 empty\n" +
          file_and_show + "expect NA:1 = HOLM\n"),
      "");
}

TEST_F(seed_plant, leaves_the_last_grower_the_rest_also_when_a_share_is_put_right) {
  const std::string file_and_show = "press F10\nexpect NM empty\ngo BQ\nenter 3001\n";
  EXPECT_EQ(company.play("open GROWERCONTRACT\nenter HOLM\ngo GS:1\nenter 60\ngo NM:2\nenter MERCER\n"
                         "go QO:1\nenter 5000 | WHT88\n" +
                         file_and_show + "expect GS:2 = 40.00\ngo GS:1\nenter 75\n" + file_and_show +
                         "expect GS:2 = 25.00\n"),
            "");
}

// 6000 pounds are 100 bushels.
TEST_F(seed_plant, counts_a_load_on_its_contract_when_that_gets_the_right_variety) {
  const std::string file = "press F10\nexpect NM empty\n";
  EXPECT_EQ(company.play("open GROWERCONTRACT\nenter HOLM\ngo QO:1\nenter 5000 | SOY24\n" + file +
                         "press F9\nopen RECEIVER\nenter 3001 | WHT88.W2 | 10000 | 4000\npress F10\n"
                         "expect GC empty\npress F9\nopen GROWERCONTRACT\ngo BQ\nenter 3001\ngo IN:1\n"
                         "enter WHT88\n" +
                         file + "go BQ\nenter 3001\nclick Receiving\nexpect ND:1 = 4900\n"),
            "");
}

// 6000 pounds of wheat at 8.50 a bushel are 100 bushels of the contract. The rest of it waits, and waits for
// all again when the receiver is voided.
TEST_F(seed_plant, takes_loads_from_a_contract_with_its_price_and_gives_them_back) {
  ASSERT_TRUE(put_setting(company.open(), "RECEIVERHASCOSTS", "Y"));
  company.close();
  const auto open_on_contract = [](const char* quantity) {
    return std::string("open GROWERCONTRACT\ngo BQ\nenter 3001\nclick Receiving\nexpect ND:1 = ") + quantity +
           "\npress F9\n";
  };
  EXPECT_EQ(
      company.play("open GROWERCONTRACT\nenter HOLM\ngo QO:1\nenter 1000 | WHT88\ngo UC:1\nenter 8.50\n"
                   "press F10\nexpect NM empty\npress F9\n"
                   "open RECEIVER\nenter 3001 | WHT88.W3\nmessage add it now\nanswer Y\nenter 10000 | 4000\n"
                   "expect AT:1 = 0.1417\nclick Accounts\nexpect XT:1 = 850.00\npress F10\nexpect GC "
                   "empty\npress F9\n" +
                   lot_is("WHT88.W3", "6000.0000", "0.1417") + open_on_contract("900") +
                   "open RECEIVER\ngo PN\nenter R701\nexpect @ = Select:\nclick Accounts\n"
                   "expect XT:1 = 850.00\n" +
                   undone("V") + "press F9\n" + open_on_contract("1000")),
      "");
  EXPECT_EQ(company.check(), "");
}

// Its standard cost is 9.10 a bushel.
TEST_F(seed_plant, bills_a_load_without_having_it_twice) {
  EXPECT_EQ(company.play("pass add it now | Y\nopen RECEIVER\ngo IT:1\nenter WHT88.W3\nenter 10000 | 4000\n"
                         "press F10\nexpect GW:1 empty\npress F9\n"
                         "open VB\nenter HOLM | X-1 | 6000 | WHT88.W3\ngo UP:1\nenter 0.15\npress F10\n"
                         "message has come with receiver\nanswer Y\nexpect NM empty\npress F9\n" +
                         lot_is("WHT88.W3", "6000.0000", "0.1517")),
            "");
  EXPECT_EQ(company.check(), "");
}

// Two growers have brought 100 bushels each into a lot, at 8.50 and 8.20. A pound at 8.50 is 0.1417, rounded,
// and 6000 of them are 850.00 nevertheless. So they are when the first bill is there, and where a wrong lot
// or grower was typed first.
TEST_F(seed_plant, offers_what_the_contract_says_on_the_bill_for_a_load) {
  const auto contract = [](const char* grower, const char* price) {
    return std::string("open GROWERCONTRACT\nenter ") + grower +
           "\ngo QO:1\nenter 1000 | WHT88\ngo UC:1\nenter " + price +
           "\npress F10\nexpect NM empty\npress F9\n";
  };
  const auto load = [](const char* under, const char* lot) {
    return std::string("open RECEIVER\nenter ") + under + "\ngo IT:1\nenter WHT88." + lot +
           "\ngo GW:1\nenter 10000 | 4000\npress F10\nexpect GC empty\npress F9\n";
  };
  const std::string file = "press F10\nmessage has come with receiver\nanswer Y\nexpect NM empty\n";
  EXPECT_EQ(company.play("pass add it now | Y\n" + contract("HOLM", "8.50") + contract("MERCER", "8.20") +
                         load("3001", "W3") + load("3002", "W4") + load("3002", "W3") +
                         "open VB\nenter HOLM | X-1 | 6000 | WHT88.W3\nexpect UP:1 = 0.1417\n"
                         "expect AM:1 = 850.00\n" +
                         file +
                         "enter HOLM | X-2 | 100 | WHT88.W4\ngo IN:1\nenter WHT88.W3\ngo UM:1\nenter B\n"
                         "expect UP:1 = 8.5000\nexpect AM:1 = 850.00\ngo UP:1\nenter 8.00\n"
                         "expect AM:1 = 800.00\ngo UP:1\npress Ctrl+A Backspace Enter\n"
                         "expect UP:1 = 8.5000\nexpect AM:1 = 850.00\n" +
                         file +
                         "enter MERCER | X-3 | 6000 | WHT88.W3\nexpect AM:1 = 820.00\ngo NM\nenter HOLM\n"
                         "expect AM:1 = 850.00\n"),
            "");
  EXPECT_EQ(company.check(), "");
}

// The bill for that load was filed with a wrong lot, and one for other seed with the load's.
TEST_F(seed_plant, has_a_load_once_when_the_lot_on_its_bill_is_put_right) {
  const auto bill = [](const char* number, const char* lot, const char* told) {
    return std::string("enter HOLM | ") + number + " | 100 | WHT88." + lot +
           "\ngo UP:1\nenter 9.00\npress F10\n" + told + "expect NM empty\n";
  };
  const auto corrected = [](const char* number, const char* lot, const char* told) {
    return std::string("go VB\nenter ") + number + "\nexpect @ = Select:\ngo IN:1\nenter WHT88." + lot +
           "\npress F10\n" + told + "expect NM empty\n";
  };
  EXPECT_EQ(
      company.play("pass add it now | Y\npass at its former cost\nopen RECEIVER\ngo IT:1\nenter WHT88.W3\n"
                   "enter 10000 | 4000\npress F10\nexpect GW:1 empty\npress F9\nopen VB\n" +
                   bill("X-1", "W3", "message has come with receiver\nanswer Y\n") +
                   corrected("6001", "W4", "message No receiver has brought\nanswer N\n") +
                   bill("X-2", "W5", "") + "pass Is this line in | N\n" +
                   corrected("6002", "W3", "message has come with receiver\nanswer Y\n") + "press F9\n" +
                   "open LOT\nenter WHT88.W4\nexpect ONHAND = 100.0000\npress F9\nopen LOT\nenter "
                   "WHT88.W3\nexpect ONHAND = 6000.0000\n"),
      "");
  EXPECT_EQ(company.check(), "");
}

// What stands below a deleted line is for the load that it was for.
TEST_F(seed_plant, asks_nothing_about_the_other_loads_of_a_bill_when_a_line_is_deleted) {
  const std::string load = "enter 10000 | 4000\npress F10\nexpect GW:1 empty\n",
                    told = "message has come with receiver\nanswer Y\n";
  EXPECT_EQ(company.play("pass add it now | Y\nopen RECEIVER\ngo IT:1\nenter WHT88.W3\n" + load +
                         "go IT:1\nenter WHT88.W4\n" + load +
                         "press F9\nopen VB\nenter HOLM | X-1 | 6000 | WHT88.W3\ngo UP:1\nenter 0.15\n"
                         "go QO:2\nenter 6000 | WHT88.W4\ngo UP:2\nenter 0.15\npress F10\n" +
                         told + told +
                         "expect NM empty\ngo VB\nenter 6001\nexpect @ = Select:\ngo QO:1\n"
                         "press Ctrl+Delete\npress F10\nexpect NM empty\npress F9\n" +
                         lot_is("WHT88.W4", "6000.0000", "0.1517")),
            "");
  EXPECT_EQ(company.check(), "");
}

// The load has come while the bill was voided.
TEST_F(seed_plant, has_a_load_once_when_a_voided_bill_is_taken_up_again) {
  const std::string find_bill = "go VB\nenter 6001\nexpect @ = Select:\n",
                    take_up = "press F8\nmessage or delete\nanswer U\nmessage Take the bill up again\n";
  EXPECT_EQ(company.play("pass add it now | Y\npass at its former cost\nopen VB\nenter HOLM | X-1 | 100 | "
                         "WHT88.W3\ngo UP:1\nenter 9.00\npress F10\nexpect NM empty\n" +
                         find_bill + undone("V") +
                         "press F9\nopen RECEIVER\ngo IT:1\nenter WHT88.W3\nenter 10000 | 4000\npress F10\n"
                         "expect GW:1 empty\npress F9\n" +
                         "open VB\n" + find_bill + take_up + "answer N\nexpect @ = Select:\n" + take_up +
                         "answer Y\nexpect @ = Add:\n" + find_bill +
                         "click Costs\ngo LC:1\nenter 7\npress F10\nexpect NM empty\npress F9\n" +
                         lot_is("WHT88.W3", "100.0000", "9.1000")),
            "");
  EXPECT_EQ(company.check(), "");
}

// The bill came first, and has brought the seed itself. The load was weighed for another lot.
TEST_F(seed_plant, has_a_load_once_when_its_lot_is_put_right_to_that_of_a_bill) {
  const std::string find_load = "open RECEIVER\ngo PN\nenter R701\nexpect @ = Select:\n",
                    told = "press F10\nmessage Purchase 6001 has brought WHT88.W3 already\nanswer ";
  EXPECT_EQ(company.play("pass add it now | Y\npass at its former cost\nopen VB\nenter HOLM | X-1 | 100 | "
                         "WHT88.W3\ngo UP:1\nenter 9.00\npress F10\nexpect NM empty\npress F9\n"
                         "open RECEIVER\ngo IT:1\nenter WHT88.W4\nenter 10000 | 4000\npress F10\n"
                         "expect GW:1 empty\npress F9\n" +
                         find_load + "go IT:1\nenter WHT88.W3\n" + told +
                         "N\nexpect at IT:1\n"
                         "open VB\ngo VB\nenter 6001\nexpect @ = Select:\nclick Costs\ngo LC:1\nenter 7\n"
                         "press F10\nexpect NM empty\npress F9\npress F10\nexpect GW:1 empty\npress F9\n" +
                         lot_is("WHT88.W3", "100.0000", "9.1000") +
                         // Nobody asks about the next one: the lot has a load.
                         "open RECEIVER\ngo IT:1\nenter WHT88.W3\nenter 5000 | 4000\npress F10\n"
                         "expect GW:1 empty\npress F9\n"
                         // Nor was there one when this bill came.
                         "open RECEIVER\ngo IT:1\nenter WHT88.W5\nenter 10000 | 4000\npress F10\n"
                         "expect GW:1 empty\ngo PN\nenter R703\nexpect @ = Select:\n" +
                         undone("V") +
                         "open VB\nenter HOLM | X-2 | 100 | WHT88.W5\ngo UP:1\nenter 9.00\npress F10\n"
                         "expect NM empty\npress F9\ngo PN\nenter R703\nexpect @ = Select:\npress F8\n"
                         "message or delete\nanswer U\nmessage Purchase 6002 has brought WHT88.W5 already\n"
                         "answer N\npress F9\n" +
                         lot_is("WHT88.W5", "100.0000", "0.1517")),
            "");
  EXPECT_EQ(company.check(), "");
}

// 100 bushels of 1000 had come before the contract was closed.
TEST_F(seed_plant, brings_a_voided_load_back_though_its_contract_was_closed_since) {
  const std::string contract = "press F9\nopen GROWERCONTRACT\ngo BQ\nenter 3001\nclick Receiving\n",
                    receiver = "press F9\nopen RECEIVER\ngo PN\nenter R701\nexpect @ = Select:\n";
  EXPECT_EQ(company.play("pass add it now | Y\nopen GROWERCONTRACT\nenter HOLM\ngo QO:1\nenter 1000 | WHT88\n"
                         "press F10\nexpect NM empty\npress F9\n"
                         "open RECEIVER\nenter 3001 | WHT88.W3\nenter 10000 | 4000\npress F10\n"
                         "expect GC empty\n" +
                         contract + "go LC:1\nenter C\npress F10\nexpect NM empty\n" + receiver +
                         undone("V") + contract + "expect ND:1 = 1000\n" + receiver + undone("U") + contract +
                         "expect ND:1 = 900\n"),
            "");
}

// 3400 pounds at 8.50 a bushel are 481.67; at 0.1417 a pound they would be 481.78. They stay 8.50 a bushel.
TEST_F(seed_plant, shows_what_a_filed_load_is_worth_by_its_contract_before_the_bill_comes) {
  EXPECT_EQ(company.play("open GROWERCONTRACT\nenter HOLM\ngo QO:1\nenter 1000 | WHT88\ngo UC:1\nenter 8.50\n"
                         "press F10\nexpect NM empty\npress F9\n"
                         "open RECEIVER\nenter 3001 | WHT88.W3\nmessage add it now\nanswer Y\n"
                         "enter 10000 | 6600\npress F10\nexpect GC empty\ngo PN\nenter R701\n"
                         "expect XT:1 = 481.67\ngo U2:1\nenter B\nexpect AT:1 = 8.5000\n"
                         "expect XT:1 = 481.67\nexpect TC = 3400\ngo QT:1\nenter 50\nexpect TC = 3000\n"),
            "");
}

// Whoever has weighed a load already goes on with that, not with the receiver that waits there.
TEST_F(seed_plant, keeps_a_weighed_load_when_its_contract_is_put_right) {
  const std::string contract = "enter HOLM\ngo QO:1\nenter 1000 | WHT88\npress F10\nexpect NM empty\n",
                    load = "go IT:1\nenter WHT88.W2 | 10000 | 4000\n", file = "press F10\nexpect GC empty\n";
  EXPECT_EQ(
      company.play("open GROWERCONTRACT\n" + contract + contract + "press F9\nopen RECEIVER\nenter 3001\n" +
                   load + file + "enter 3002\n" + load + "go GC\nenter 3001\n" + file +
                   "go PN\nenter R702\nexpect @ = Select:\nexpect GC = 3001\n"),
      "");
}

// Each of the nine loads is 333.3333 bushels.
TEST_F(seed_plant, leaves_nothing_to_come_on_a_contract_when_all_its_pounds_are_there) {
  const std::string load = "WHT88.W2 | 28000 | 8000\npress F10\nexpect GC empty\n";
  std::string loads = "enter 3001 | " + load;
  for (int n = 2; n <= 9; ++n) loads += "enter 3001\npress Esc\ngo IT:1\nenter " + load;
  EXPECT_EQ(company.play("open GROWERCONTRACT\nenter HOLM\ngo QO:1\nenter 3000 | WHT88\npress F10\n"
                         "expect NM empty\npress F9\nopen RECEIVER\n" +
                         loads + "press F9\nopen GROWERCONTRACT\ngo BQ\nenter 3001\nexpect FL = 1,5\n"),
            "");
}

// 42,000 pounds came of each: 700 bushels of dirty wheat, and 750 of clean rye.
TEST_F(seed_plant, counts_each_load_on_its_contract_as_it_was_weighed) {
  EXPECT_EQ(company.play("open GROWERCONTRACT\nenter HOLM\ngo QO:1\nenter 1000 | WHT88 | 1000 | RYE7\n"
                         "press F10\nexpect NM empty\npress F9\nopen RECEIVER\nenter 3001\ngo IT:1\n"
                         "enter WHT88.W2 | 84000 | 42000\ngo IT:2\nenter RYE7.R9\ngo GW:2\n"
                         "enter 84000 | 42000\ngo DK:1\nenter 10\npress F10\nexpect GC empty\npress F9\n"
                         "open GROWERCONTRACT\ngo BQ\nenter 3001\nclick Receiving\nexpect ND:1 = 300\n"
                         "expect ND:2 = 250\n"),
            "");
}

// 12000 pounds with 10 % of dirt are 180 bushels when they are clean.
TEST_F(seed_plant, counts_loads_without_their_dirt_on_a_contract_for_clean_seed) {
  EXPECT_EQ(company.play(
                "open GROWERCONTRACT\nenter HOLM\ngo QO:1\nenter 1000 | WHT88\ngo FL\nenter CLN\npress F10\n"
                "expect NM empty\ngo BQ\nenter 3001\nexpect FL = 5,CLN\n" +
                undone("V") + "go BQ\nenter 3001\n" + undone("U") +
                "press F9\nopen RECEIVER\nenter 3001 | WHT88.W2 | 30000 | 18000\ngo PE\nenter 90\n"
                "expect QT:1 = 10800\npress F10\nexpect GC empty\npress F9\n"
                "open INVENTORY\nenter WHT88\nexpect RE = 820.0000\npress F9\n"
                // It is for what is delivered, after all
                "open GROWERCONTRACT\ngo BQ\nenter 3001\ngo FL\npress End Backspace x9\nexpect FL "
                "empty\npress F10\n"
                "expect NM empty\npress F9\nopen RECEIVER\ngo PN\nenter R701\nexpect @ = Select:\ngo "
                "DE\nenter Damp\n"
                "press F10\nexpect GC empty\npress F9\nopen INVENTORY\nenter WHT88\nexpect RE = 800.0000\n"),
            "");
}

// In the bin of the contract, or in that for all loads; one that was told for a load alone stays.
TEST_F(seed_plant, stores_loads_where_they_were_told_to_go) {
  const auto contract = [](const char* place) {
    return std::string("go NM\nenter HOLM\ngo QO:1\nenter 5000 | WHT88\ngo HP:1\nenter ") + place +
           "\npress F10\nexpect NM empty\n";
  };
  EXPECT_EQ(company.play(
                "pass add it now | Y\nopen GROWERCONTRACT\n" + contract("BULK:BIN4") +
                contract("2000LB TOTE:BIN5") +
                "press F9\nopen RECEIVER\nenter 3001 | WHT88.W9 | 52000 | 18000 | 48000 | 18000\n"
                "expect TLO:1 = BIN4\nexpect TH:1 = BULK\ngo IT:3\nenter WHT88.W8\n"
                "expect TLO:3 = BIN4\nexpect TH:3 = BULK\ngo TLO:2\nenter BIN9\ngo GC\nenter 3002\n"
                "expect TLO:1 = BIN5\nexpect TH:1 = 2000LB TOTE\ngo PL\nenter BIN7\npress "
                "F10\nexpect GC empty\ngo PN\n"
                "enter R701\nexpect @ = Select:\nexpect TLO:1 = BIN7\ngo PL\nenter BIN8\n"
                "expect TLO:1 = BIN8\nexpect TLO:2 = BIN9\npress F9\nmessage Abandon\nanswer Y\n"
                // The contract is named last, and the second load was told its package.
                "open RECEIVER\ngo GW:1\nenter 52000 | 18000\ngo IT:1\nenter WHT88.W7\n"
                "go GW:2\nenter 52000 | 18000\nclick Accounts\ngo TH:2\nenter 100LB BAG\ngo GC\nenter 3001\n"
                "expect TH:1 = BULK\nexpect TH:2 = 100LB BAG\n"),
            "");
  // The bin that was told for the first of three loads was wrong, and the second has another.
  EXPECT_EQ(company.play("pass add it now | Y\nopen RECEIVER\nenter 3001 | WHT88.W6 | 52000 | 18000\n"
                         "expect TH:1 = BULK\ngo TLO:1\nenter BIN1\ngo GW:2\nenter 48000 | 18000\ngo GW:3\n"
                         "enter 48000 | 18000\nexpect TLO:3 = BIN1\ngo TLO:2\nenter BIN6\npress F10\n"
                         "expect GC empty\npress F2\ngo TLO:1\nenter BIN2\nexpect TLO:2 = BIN6\n"
                         "expect TLO:3 = BIN2\n"),
            "");
}

// The second load has repeated price, bin and unit of the first, which were mistyped.
TEST_F(seed_plant, corrects_price_bin_and_unit_of_a_load_also_where_they_were_repeated) {
  EXPECT_EQ(company.play("open RECEIVER\ngo IT:1\nenter WHT88.W2 | 10000 | 4000\ngo TLO:1\nenter BIN8\n"
                         "click Accounts\ngo AT:1\nenter 0.61\nclick Loads\ngo GW:2\nenter 9000 | 4000\n"
                         "expect TLO:2 = BIN8\ngo TLO:1\nenter BIN9\nexpect TLO:2 = BIN9\n"
                         "click Accounts\ngo AT:1\nenter 0.16\nexpect AT:2 = 0.1600\n"
                         "expect XT:2 = 800.00\npass Abandon | Y\npress F6\nclick Loads\ngo IT:1\n"
                         "enter WHT88.W2 | 10000 | 4000\ngo U2:1\nenter B\ngo GW:2\nenter 9000 | 4000\n"
                         "expect U2:2 = B\ngo U2:1\nenter L\nexpect U2:2 = L\nexpect QT:2 = 5000\n"),
            "");
}

// The next one repeats it, until its own seed is named.
TEST_F(seed_plant, leaves_the_price_of_a_load_to_its_own_seed) {
  EXPECT_EQ(company.play("open RECEIVER\ngo IT:1\nenter WHT88.W2 | 10000 | 4000\nclick Accounts\ngo AT:1\n"
                         "enter 0.61\nclick Loads\ngo GW:2\nenter 9000 | 4000\ngo IT:2\nenter RYE7.R9\n"
                         "click Accounts\nexpect AT:2 = 0.1420\nexpect AT:1 = 0.6100\n"),
            "");
}

// The second truck is weighed first, and its price was told before that.
TEST_F(seed_plant, repeats_a_load_but_for_what_was_told_of_the_next_one) {
  EXPECT_EQ(company.play("today 01022027\nopen RECEIVER\ngo IT:1\nenter WHT88.W2\nclick Accounts\n"
                         "go AT:2\nenter 0.16\nclick Loads\ngo GW:2\nenter 9000 | 4000\ngo GW:1\n"
                         "enter 10000 | 4000\nexpect IT:2 = WHT88.W2\nexpect LD:1 = 01/02/2027\n"
                         "expect LD:2 = 01/02/2027\nclick Accounts\nexpect AT:2 = 0.1600\n"),
            "");
}

// The second names its seed itself, and lies where that does.
TEST_F(seed_plant, leaves_a_load_alone_whose_seed_was_typed) {
  EXPECT_EQ(
      company.play("open RECEIVER\ngo IT:1\nenter RYE7.R9\ngo TLO:1\nenter WH2\ngo IT:2\nenter RYE7.R9\n"
                   "go TLO:1\nenter WH1\nexpect TLO:2 = WH2\ngo IT:1\nenter WHT88.W2\n"
                   "expect IT:2 = RYE7.R9\n"),
      "");
}

// 33,600 pounds are 560 bushels of wheat, and 600 of rye. The other load costs what the rye does, too.
TEST_F(seed_plant, counts_the_bushels_of_a_load_that_was_of_other_seed) {
  EXPECT_EQ(company.play("open RECEIVER\ngo IT:1\nenter WHT88.W2 | 50400 | 16800 | 50400 | 16800\n"
                         "go U2:1\nenter B\nexpect QT:1 = 560\nclick Accounts\ngo AT:1\nenter 9.00\n"
                         "press F10\nexpect IT:1 empty\ngo PN\nenter R701\nexpect @ = Select:\ngo IT:1\n"
                         "enter RYE7.R9\nexpect U2:1 = B\nexpect QT:1 = 600\nexpect QT:2 = 33600\n"
                         "click Accounts\nexpect AT:1 = 9.0000\nexpect AT:2 = 0.1420\n"
                         // Nobody has weighed these.
                         "press F6\npass Abandon | Y\ngo IT:1\nenter WHT88.W2\ngo U2:1\nenter B\ngo QT:1\n"
                         "enter 100\npress F10\nexpect IT:1 empty\ngo PN\nenter R702\nexpect @ = Select:\n"
                         "go IT:1\nenter RYE7.R9\nexpect QT:1 = 100\n"),
            "");
}

// Weighed before anybody had told what it was, 33,600 pounds stood there as so many bushels, for 295,680.00.
TEST_F(seed_plant, counts_the_bushels_of_a_load_that_was_weighed_first) {
  EXPECT_EQ(company.play("open RECEIVER\ngo GW:1\nenter 50400 | 16800\ngo U2:1\nenter B\ngo IT:1\n"
                         "enter WHT88.W2\nexpect U2:1 = B\nexpect QT:1 = 560\nexpect XT:1 = 4928.00\n"),
            "");
}

// 7.95 a bushel, as the rye that lies there: neither the contract's 4.95 nor what was typed for the other
// load.
TEST_F(seed_plant, knows_what_seed_costs_beside_a_load_with_a_price_of_its_own) {
  EXPECT_EQ(
      company.play("open GROWERCONTRACT\nenter HOLM\ngo QO:1\nenter 5000 | RYE7\ngo UC:1\nenter 4.95\n"
                   "press F10\nexpect NM empty\npress F9\nopen RECEIVER\nenter 3001\ngo IT:1\n"
                   "enter WHT88.W2 | 50400 | 16800\ngo IT:2\nenter RYE7.R9 | 50400 | 16800\n"
                   "click Accounts\ngo AT:2\nenter 2.05\npress F10\nexpect GC empty\ngo PN\nenter R701\n"
                   "expect @ = Select:\ngo IT:1\nenter RYE7.R9\nclick Accounts\nexpect AT:1 = 0.1420\n"),
      "");
}

// The truck comes back empty when its receiver has long been filed.
TEST_F(seed_plant, weighs_for_a_filed_receiver) {
  const steady_scale scale("ST,GS,+ 9000 lb\r\n");
  company.set_station("SCALE PORT=" + scale.port);
  EXPECT_EQ(company.play("open RECEIVER\ngo IT:1\nenter WHT88.W2\ngo GW:1\nenter 30000\n"
                         "press F10\nexpect @ = Add:\npress F2\nexpect @ = Select:\ngo TW:1\npress F12\n"
                         "expect @ = Change:\nexpect TW:1 = 9000\nexpect NW:1 = 21000\n"
                         "press F10\nexpect @ = Add:\npress F2\nexpect NW:1 = 21000\n"),
            "");
}

// The second load of the day goes onto the receiver of the first; whoever closes the list begins a new one.
TEST_F(seed_plant, offers_the_receivers_that_wait_under_a_contract) {
  EXPECT_EQ(
      company.play(
          "open GROWERCONTRACT\nenter HOLM\ngo QO:1\nenter 1000 | WHT88\n"
          "press F10\nexpect NM empty\npress F9\n"
          // He also sells us seed; that purchase order is no contract.
          "open BQ\nenter HOLM\ngo QO:1\nenter 50 | BRM40\npress F10\nexpect NM empty\npress F9\n"
          "open RECEIVER\nenter 3001 | WHT88.W3\nmessage add it now\nanswer Y\nenter 10000 | 4000\n"
          "press F10\nexpect GC empty\nenter 3001\npress Enter\nexpect PN = R701\nexpect at IT:2\n"
          "type +\nexpect at GW:2\nenter 12000 | 4000\npress F10\nexpect GC empty\n"
          "enter 3001\npress Esc\nexpect PN = R702\nexpect NA = HOLM\ngo GC\npress F1\n"
          "expect screen GROWERCONTRACT\nclick Details\ngo VB:1\npress F1\n"
          "expect screen RECEIVER\nexpect PN = R701\npress F9\npress F9\ngo PN\ntype *\npress "
          "Enter\nmessage Abandon\nanswer Y\n"
          "expect PN = R701\nexpect TC = 14000\npress F9\n" +
          lot_is("WHT88.W3", "14000.0000", "") +
          // Its open lines on a processing sheet
          "open PROCESS\nenter 6\nclick Accounts\ngo GC:1\ntype *\npress Down Enter\nexpect IT:1 = WHT88\n"
          "expect QT:1 = 766.6667\n"),
      "");
  EXPECT_EQ(company.check(), "");
}

// 100 bushels came at 9.80, which should have been 8.90. Another file of the contract tells nothing.
TEST_F(seed_plant, tells_which_loads_have_the_former_price_of_their_contract) {
  ASSERT_TRUE(put_setting(company.open(), "RECEIVERHASCOSTS", "Y"));
  company.close();
  const std::string find = "open GROWERCONTRACT\ngo BQ\nenter 3001\n";
  EXPECT_EQ(
      company.play("pass add it now | Y\nopen GROWERCONTRACT\nenter HOLM\ngo QO:1\nenter 1000 | WHT88\n"
                   "go UC:1\nenter 9.80\npress F10\nexpect NM empty\npress F9\n"
                   "open RECEIVER\nenter 3001 | WHT88.W3 | 10000 | 4000\npress F10\nexpect GC empty\n"
                   "press F9\n" +
                   find +
                   "go UC:1\nenter 8.90\npress F10\nmessage at the former price\nanswer\n"
                   "expect NM empty\npress F9\n" +
                   find +
                   "go DS:1\nenter Blue\npress F10\nexpect NM empty\npress F9\n"
                   "open RECEIVER\ngo PN\nenter R701\nclick Accounts\ngo AT:1\npress Ctrl+A Delete Enter\n"
                   "expect XT:1 = 890.00\npress F10\nexpect GC empty\npress F9\n" +
                   find +
                   "go UC:1\nenter 8.80\npress F10\nmessage they cost what the contract says now: R701\n"
                   "answer\nexpect NM empty\n"),
      "");
}

// The first receiver names the one who has brought the load himself.
TEST_F(seed_plant, tells_which_loads_came_in_the_name_of_the_wrong_grower) {
  const std::string load = "go IT:1\nenter WHT88.W2 | 10000 | 4000\ngo GC\nenter 3001\n",
                    file = "press F10\nexpect GC empty\n";
  EXPECT_EQ(
      company.play("open GROWERCONTRACT\nenter HOLM\ngo QO:1\nenter 1000 | WHT88\npress F10\n"
                   "expect NM empty\npress F9\nopen RECEIVER\n" +
                   load + "click Growers\ngo NA:1\nenter VOLK\n" + file + "click Loads\n" + load + file +
                   "press F9\nopen GROWERCONTRACT\ngo BQ\nenter 3001\ngo NM:1\nenter MERCER\npress F10\n"
                   "message Name the right one on these receivers: R702\nanswer\nexpect NM empty\n"),
      "");
}

// Who has taken the wrong contract gets growers and price of the right one.
TEST_F(seed_plant, corrects_the_contract_of_a_receiver) {
  const auto contract = [](const char* growers, const char* price) {
    return std::string("enter ") + growers + "\ngo QO:1\nenter 1000 | WHT88\ngo UC:1\nenter " + price +
           "\npress F10\nexpect NM empty\n";
  };
  EXPECT_EQ(company.play("open GROWERCONTRACT\n" +
                         contract("HOLM\ngo GS:1\nenter 60\ngo NM:2\nenter VOLK", "8.50") +
                         contract("MERCER", "9.00") +
                         "press F9\npass add it now | Y\nopen RECEIVER\nenter 3001\nenter WHT88.W3\n"
                         "enter 10000 | 4000 | 10000 | 4000\ngo GC\nenter 3009\nmessage not found\nanswer\n"
                         "go GC\nenter 3002\nexpect NA:1 = MERCER\nexpect NA:2 empty\n"
                         "expect IP:1 = 31\nexpect IP:2 empty\n"
                         "expect AT:1 = 0.1500\nexpect AT:2 = 0.1500\n"
                         // The second of three loads alone went elsewhere.
                         "go GW:3\nenter 10000 | 4000\ngo IT:2\nenter WHT88.W4\nexpect IT:1 = WHT88.W3\n"
                         "expect IT:3 = WHT88.W3\ngo IT:1\npress Ctrl+Delete\nexpect IP:1 = 41\n"
                         // It waits under the right one alone.
                         "press F10\nexpect GC empty\npass Abandon | Y\nenter 3001\nexpect NA:1 = HOLM\n"
                         "go GC\nenter 3002\npress Enter\nexpect PN = R701\n"),
            "");
}

// It stands on the bag, whatever contract or lot was mistyped.
TEST_F(seed_plant, keeps_the_code_that_a_grower_has_marked_his_load_with) {
  const std::string contract = "\ngo QO:1\nenter 1000 | WHT88\npress F10\nexpect NM empty\n";
  EXPECT_EQ(company.play("pass add it now | Y\nopen GROWERCONTRACT\nenter HOLM" + contract + "enter MERCER" +
                         contract +
                         "press F9\nopen RECEIVER\nenter 3001 | WHT88.W25\nenter 10000 | 4000\n"
                         "expect IP:1 = 251\nclick Growers\ngo IP:1\nenter 777\nclick Loads\ngo GC\n"
                         "enter 3002\nexpect NA:1 = MERCER\nexpect IP:1 = 777\ngo IT:1\nenter WHT88.W26\n"
                         "press F10\nexpect GC empty\ngo PN\nenter R701\nexpect @ = Select:\ngo IT:1\n"
                         "enter WHT88.W27\nexpect IP:1 = 777\n"),
            "");
}

// The second load went to the first one's seed, and costs what that did, also once that is put right. Both
// have been billed since.
TEST_F(seed_plant, corrects_the_contract_of_a_load_whose_lot_was_billed) {
  ASSERT_TRUE(put_setting(company.open(), "RECEIVERHASCOSTS", "Y"));
  company.close();
  const auto contract = [](const char* grower, const char* price) {
    return std::string("enter ") + grower + "\ngo QO:1\nenter 1000 | WHT88\ngo UC:1\nenter " + price +
           "\npress F10\nexpect NM empty\n";
  };
  const auto costs_under_3001 = [](const char* receiver, const char* cost) {
    return std::string("go PN\nenter ") + receiver + "\nexpect @ = Select:\nexpect AT:1 = 0.1500\ngo GC\n" +
           "enter 3001\nexpect AT:1 = " + cost + "\npress F10\nexpect GC empty\n";
  };
  EXPECT_EQ(company.play("pass add it now | Y\nopen GROWERCONTRACT\n" + contract("HOLM", "8.50") +
                         contract("MERCER", "9.00") +
                         "press F9\nopen RECEIVER\nenter 3002 | WHT88.W3 | 10000 | 4000\npress F10\n"
                         "expect GC empty\nenter 3002\npress Esc\nenter WHT88.W3 | 10000 | 4000\npress F10\n"
                         "expect GC empty\npress F9\nopen VB\nenter MERCER | X-1 | 1 | WHT88.W3\n"
                         "click Costs\ngo LC:1\nenter 7\nclick Invoice\ngo AM:1\nenter 500.00\npress F10\n"
                         "expect NM empty\npress F9\nopen RECEIVER\n" +
                         costs_under_3001("R702", "0.1500") + "pass at its former cost\n" +
                         costs_under_3001("R701", "0.1417") +
                         "press F9\nopen LOTCOST\nenter WHT88.W3\npress F7\nmessage Sheet R702\nanswer Y\n"
                         "expect ALL = 2200.00\n"),
            "");
  EXPECT_EQ(company.check(), "");
}

// 100 bushels at 9.00 went to seed at 8.50, which was meant for another lot.
TEST_F(seed_plant, has_a_load_that_is_left_alone_in_its_lot_cost_what_its_contract_says) {
  ASSERT_TRUE(put_setting(company.open(), "RECEIVERHASCOSTS", "Y"));
  company.close();
  const auto contract = [](const char* grower, const char* price) {
    return std::string("enter ") + grower + "\ngo QO:1\nenter 1000 | WHT88\ngo UC:1\nenter " + price +
           "\npress F10\nexpect NM empty\n";
  };
  EXPECT_EQ(company.play("pass add it now | Y\npass at its former cost\nopen GROWERCONTRACT\n" +
                         contract("HOLM", "8.50") + contract("MERCER", "9.00") +
                         "press F9\nopen RECEIVER\nenter 3001 | WHT88.W3 | 10000 | 4000\npress F10\n"
                         "expect GC empty\nenter 3002 | WHT88.W3 | 10000 | 4000\n"
                         "expect AT:1 = 0.1417\npress F10\nexpect GC empty\ngo PN\nenter R701\n"
                         "expect @ = Select:\ngo IT:1\nenter WHT88.W4\npress F10\nexpect GC empty\n"
                         "press F9\nopen LOTCOST\nenter WHT88.W3\npress F7\nmessage Sheet R702\nanswer Y\n"
                         "expect ALL = 900.00\n"),
            "");
  EXPECT_EQ(company.check(), "");
}

// Another window has the first load's contract put right, from 8.50 to 9.00, while two others are typed.
TEST_F(seed_plant, has_loads_cost_what_their_lot_does_when_they_are_filed) {
  ASSERT_TRUE(put_setting(company.open(), "RECEIVERHASCOSTS", "Y"));
  company.close();
  const auto contract = [](const char* grower, const char* price) {
    return std::string("enter ") + grower + "\ngo QO:1\nenter 1000 | WHT88\ngo UC:1\nenter " + price +
           "\npress F10\nexpect NM empty\n";
  };
  EXPECT_EQ(company.play("pass add it now | Y\nopen GROWERCONTRACT\n" + contract("HOLM", "8.50") +
                         contract("MERCER", "9.00") +
                         "press F9\nopen RECEIVER\nenter 3001 | WHT88.W3 | 10000 | 4000\npress F10\n"
                         "expect GC empty\nenter 3002 | WHT88.W3 | 10000 | 4000\ngo GW:2\n"
                         "enter 10000 | 4000\nexpect AT:2 = 0.1417\nopen RECEIVER\ngo PN\nenter R701\n"
                         "expect @ = Select:\ngo GC\nenter 3002\nexpect AT:1 = 0.1500\npress F10\n"
                         "expect GC empty\npress F9\npress F10\nexpect GC empty\npress F9\n" +
                         lot_is("WHT88.W3", "18000.0000", "0.1500")),
            "");
  EXPECT_EQ(company.check(), "");
}

// 100 bushels at 8.50 and a bill for extras lie there when as much comes for what the lot costs.
TEST_F(seed_plant, has_a_load_follow_a_bill_of_the_same_day_that_is_put_right) {
  ASSERT_TRUE(put_setting(company.open(), "RECEIVERHASCOSTS", "Y"));
  company.close();
  const std::string load =
                        "open RECEIVER\nenter 3001\ngo IT:1\nenter WHT88.W3\ngo GW:1\nenter 10000 | "
                        "4000\npress F10\nexpect GC empty\npress F9\n",
                    billed = "press F10\nexpect NM empty\npress F9\n";
  EXPECT_EQ(company.play("pass add it now | Y\npass at its former cost\nopen GROWERCONTRACT\nenter HOLM\n"
                         "go QO:1\nenter 1000 | WHT88\ngo UC:1\nenter 8.50\n" +
                         billed + load +
                         "open VB\nenter HOLM | H-1\ngo QO:1\nenter 1 | WHT88.W3\nclick Costs\ngo LC:1\n"
                         "enter 7\nclick Invoice\ngo AM:1\nenter 530.00\n" +
                         billed + load +
                         "open VB\ngo VB\nenter 6001\nexpect @ = Select:\ngo AM:1\nenter 350.00\n" + billed +
                         "open LOTCOST\nenter WHT88.W3\nexpect ALL = 2580.00\npress F7\nmessage Sheet R702\n"
                         "answer Y\nexpect ALL = 2400.00\n"),
            "");
  EXPECT_EQ(company.check(), "");
}

// 100 bushels at 9.00 were meant for the lot into which as many came later, at 8.50; and a bill for extras,
// of which those that came afterwards have borne nothing. Another one comes when some has been cleaned: it is
// for all that lay there.
TEST_F(seed_plant, has_a_load_cost_what_should_have_lain_in_its_lot_when_it_came) {
  ASSERT_TRUE(put_setting(company.open(), "RECEIVERHASCOSTS", "Y"));
  company.close();
  const std::string done = "press F10\nexpect NM empty\n", corrected = "expect @ = Select:\ngo IN:1\n";
  const auto contract = [&](const char* grower, const char* price) {
    return std::string("enter ") + grower + "\ngo QO:1\nenter 1000 | WHT88\ngo UC:1\nenter " + price + "\n" +
           done;
  };
  const auto load = [](const char* under, const char* lot) {
    return std::string("open RECEIVER\nenter ") + under + "\ngo IT:1\nenter WHT88." + lot +
           "\ngo GW:1\nenter 10000 | 4000\npress F10\nexpect GC empty\npress F9\n";
  };
  const auto bill = [&](const char* number, const char* lot, const char* sum) {
    return std::string("open VB\nenter HOLM | ") + number + " | 1 | WHT88." + lot +
           "\nclick Costs\ngo LC:1\nenter 7\nclick Invoice\ngo AM:1\nenter " + sum + "\n" + done +
           "press F9\n";
  };
  const auto is_worth = [](const char* sum) {
    return std::string("open LOTCOST\nenter WHT88.W3\npress F7\nexpect ALL = ") + sum + "\npress F9\n";
  };
  EXPECT_EQ(company.play("pass add it now | Y\npass at its former cost\npass Correct them | Y\n"
                         "open GROWERCONTRACT\n" +
                         contract("HOLM", "8.50") + contract("MERCER", "9.00") + "press F9\n" +
                         load("3002", "W4") + load("3001", "W3") +
                         "open RECEIVER\ngo PN\nenter R701\nexpect @ = Select:\ngo IT:1\nenter WHT88.W3\n"
                         "press F10\nexpect GC empty\npress F9\n" +
                         is_worth("1800.00") + bill("H-1", "W4", "180.00") + load("3001", "W3") +
                         "open PROCESS\ngo IF:1\nenter WHT88.W3 | 1800\ngo IT:1\nenter WHT88.W5 | 1800\n" +
                         filed + "press F9\nopen VB\ngo VB\nenter 6001\n" + corrected + "enter WHT88.W3\n" +
                         done + "press F9\n" + bill("H-2", "W3", "30.00") + is_worth("2700.00")),
            "");
  EXPECT_EQ(company.check(), "");
}

// 100 pounds lie with 3000 for nothing: at 8.00, not 2.00. A load of 9000 from the week before, when nobody
// knew yet what the lot costs, costs 0.2581 as that does.
TEST_F(seed_plant, has_an_earlier_load_follow_the_corrected_price_of_its_lot) {
  ASSERT_TRUE(put_setting(company.open(), "RECEIVERHASCOSTS", "Y"));
  company.close();
  const auto load = [](const char* weights) {
    return std::string("open RECEIVER\ngo IT:1\nenter WHT88.W3\nenter ") + weights +
           "\ngo DA\nenter 12012026\npress F10\nexpect GW:1 empty\npress F9\n";
  };
  EXPECT_EQ(
      company.play("today 12152026\npass add it now | Y\npass at its former cost\npass Correct them | Y\n"
                   "pass has come with receiver | N\npass If it is the bill | Y\nopen INVENTORY\nenter "
                   "WHT88\nclick Details\ngo "
                   "STDCOST\nenter 0\npress F10\n"
                   "expect @ = Filed. Add:\npress F9\n" +
                   load("4000 | 1000") +
                   "open VB\nenter HOLM | X-1 | 100 | WHT88.W3\ngo UP:1\nenter 2.00\npress F10\n"
                   "expect NM empty\npress F9\n" +
                   load("10000 | 1000") +
                   "open VB\ngo VB\nenter 6001\nexpect @ = Select:\ngo UP:1\nenter 8.00\npress F10\n"
                   "expect NM empty\npress F9\nopen LOTCOST\nenter WHT88.W3\npress F7\n"
                   "expect ALL = 3122.90\n"),
      "");
  EXPECT_EQ(company.check(), "");
}

// Row 6 of that is what the lot's card tells.
TEST_F(seed_plant, puts_loads_where_the_lot_of_their_contract_lies) {
  EXPECT_EQ(
      company.play("open GROWERCONTRACT\nenter HOLM\ngo QO:1\nenter 900 | CLV12.C3\npress F10\n"
                   "expect NM empty\npress F9\nopen RECEIVER\nenter 3001\nexpect TLO:1 = WH1\npress F9\n"
                   "message Abandon\nanswer Y\nopen PROCESS\nenter 6\nclick Accounts\ngo GC:1\n"
                   "enter 3001\nclick Seed\nexpect TLO:1 = WH1\n"),
      "");
}

// The wrong contract had told the place where the lot's seed lies anyway. The right one tells none.
TEST_F(seed_plant, leaves_a_load_with_its_lot_when_the_right_contract_tells_no_place) {
  const std::string contract = "enter HOLM\ngo QO:1\nenter 900 | RYE7\n",
                    file = "press F10\nexpect NM empty\n",
                    load = "go PN\nenter R701\nexpect @ = Select:\nexpect TLO:1 = WH2\n";
  EXPECT_EQ(company.play("open GROWERCONTRACT\n" + contract + "click Receiving\ngo LOC:1\nenter WH2\n" +
                         file + contract + file +
                         "press F9\nopen RECEIVER\nenter 3001\ngo IT:1\nenter RYE7.R9 | 10000 | 4000\n"
                         "press F10\nexpect GC empty\n" +
                         load + "go GC\nenter 3002\npress F10\nexpect GC empty\n" + load),
            "");
}

// Lines that stand there already stay as they are.
TEST_F(seed_plant, puts_the_lines_of_a_contract_where_there_is_room) {
  EXPECT_EQ(company.play(
                "open GROWERCONTRACT\nenter HOLM\ngo QO:1\nenter 1000 | WHT88\ngo QO:2\nenter 700 | CLV12\n"
                "press F10\nexpect NM empty\npress F9\nopen PROCESS\nenter 6\ngo IT:2\nenter BRM40.B7 | 50\n"
                "click Accounts\ngo GC:1\nenter 3001\nexpect IT:1 = WHT88\nexpect IT:2 = BRM40.B7\n"
                "expect QT:2 = 50\nexpect GC:2 empty\nexpect IT:3 = CLV12\nexpect QT:3 = 700\n"),
            "");
}

// What the wrong contract has brought goes with it: lines, growers and price.
TEST_F(seed_plant, takes_back_what_a_wrong_contract_has_brought) {
  EXPECT_EQ(
      company.play(
          "pass Abandon | Y\npass add it now | Y\nopen GROWERCONTRACT\nenter HOLM\ngo QO:1\nenter 1000 | "
          "WHT88\n"
          "press F10\nexpect NM empty\nenter MERCER\ngo QO:1\nenter 700 | CLV12\ngo QO:2\n"
          "enter 300 | WHT88\ngo UC:2\nenter 9.00\npress F10\nexpect NM empty\npress F9\n"
          "open PROCESS\nenter 6\nclick Accounts\ngo GC:1\nenter 3002\nexpect QT:2 = 300\n"
          "go IT:2\nenter WHT88.W2\ngo GC:1\nenter 3001\nexpect IT:1 empty\n"
          "expect QT:2 = 1000\nexpect GC:2 = 3001\nexpect NA = HOLM\n"
          // As much has come as was told. The clover of the right contract comes, too.
          "press F6\nenter 6\nclick Accounts\ngo GC:1\nenter 3001\ngo IT:1\nenter WHT88.W2\ngo QT:1\n"
          "enter 250\ngo GC:1\nenter 3002\nexpect QT:1 = 250\nexpect IT:2 = CLV12\nexpect IT:3 empty\n"
          "press F6\nenter 6\n"
          "click Accounts\ngo GC:1\nenter 3002\nexpect NA = MERCER\ngo GC:1\npress Ctrl+A Delete Enter\n"
          "expect IT:1 empty\nexpect IT:2 empty\nexpect NA empty\npress F9\n"
          "open RECEIVER\nenter 3002\ngo IT:1\nenter WHT88.W3 | 10000 | 4000\n"
          "expect AT:1 = 0.1500\ngo GC\npress Ctrl+A Delete Enter\nexpect AT:1 empty\n"
          "expect NA:1 empty\n"),
      "");
}

// 6000 pounds go to a variety that the contract lacks: the user is asked. Voided, the contract waits for all
// again.
TEST_F(seed_plant, takes_another_variety_of_the_specie_from_a_contract_when_told) {
  const auto open_on_contract = [](const char* quantity) {
    return std::string("open GROWERCONTRACT\ngo BQ\nenter 3001\nclick Receiving\nexpect ND:1 = ") + quantity +
           "\npress F9\n";
  };
  ASSERT_TRUE(put_setting(company.open(), "RESERVEFORGROWERPAYABLES", "2100"));
  company.close();
  EXPECT_EQ(
      company.play(
          "open GROWERCONTRACT\nenter HOLM\ngo QO:1\nenter 1000 | WHT88\ngo UC:1\nenter 8.50\n"
          "press F10\nexpect NM empty\npress F9\n"
          "open INVENTORY\ngo CODE\nenter WHT89\ngo NAME\nenter 89\ngo SPECIE\nenter WHEAT\n"
          "go UNIT\nenter B\nclick Details\ngo BUSHEL\nenter 60LB\npress F10\nexpect CODE empty\npress F9\n"
          "open RECEIVER\nenter 3001 | WHT89.W25\nmessage add it now\nanswer Y\n"
          "enter 10000 | 4000\nexpect G4:1 = 2100\nexpect IP:1 = 251\ngo IT:1\nenter WHT89.W26\n"
          "message add it now\nanswer Y\nexpect IP:1 = 261\n"
          "press F10\nmessage 89 not found on order\nanswer Y\nexpect GC empty\npress F9\n" +
          open_on_contract("900") + "open RECEIVER\ngo PN\nenter R701\nexpect @ = Select:\n" + undone("V") +
          "press F9\n" + open_on_contract("1000")),
      "");
  EXPECT_EQ(company.check(), "");
}

// Each load keeps what it was docked for when its weight is put right. None is dropped for want of a name.
TEST_F(seed_plant, weighs_loads) {
  const int scale = posix_openpt(O_RDWR | O_NOCTTY | O_NONBLOCK);
  ASSERT_TRUE(!grantpt(scale) && !unlockpt(scale));
  const std::string port = ptsname(scale), find = "go PN\nenter R702\nexpect @ = Select:\n";
  const std::jthread sending([&](std::stop_token stop) {
    for (; !stop.stop_requested(); usleep(10000)) std::ignore = write(scale, "ST,GS,+ 5000 lb\r\n", 17);
  });
  EXPECT_EQ(
      company.play("open STATION\ngo SCALE\nenter " + port +
                   ",9600\npress F10\n"
                   "open RECEIVER\ngo GW:1\npress F12\nexpect GW:1 = 5000\ngo TW:1\nenter 1000\n"
                   "press F10\nmessage Inventory error\nanswer\n"
                   "go IT:1\nenter WHT88.W3\nmessage add it now\nanswer Y\nexpect QT:1 = 4000\n"
                   "go GW:2\nenter 6000 | 1000\ngo DK:2\nenter 5\ngo DK:2\npress Ctrl+A Delete Enter\n"
                   "expect PE empty\ngo DK:2\nenter 3\nexpect QT:2 = 4850\n"
                   "go GW:2\nenter 6100\nexpect QT:1 = 4000\nexpect QT:2 = 4947\n"
                   "go FL\nenter F\nexpect QT:1 = 4000\nexpect QT:2 = 4947\n"
                   "go CP\nenter 30\nexpect QT:2 = 3570\n"
                   "go CP\npress Ctrl+A Delete Enter\nexpect QT:1 = 4000\nexpect QT:2 = 4947\n"
                   "press F10\nexpect GW:1 empty\npress F9\n" +
                   lot_is("WHT88.W3", "8947.0000", "") +
                   // A yield that was told for all holds again without the load that was docked.
                   "open RECEIVER\ngo IT:1\nenter WHT88.W4\nmessage add it now\nanswer Y\ngo PE\nenter 88\n"
                   "go GW:1\nenter 10000 | 4000\nexpect QT:1 = 5280\ngo GW:2\nenter 9000 | 4000\n"
                   "go DK:2\nenter 5\nexpect QT:1 = 6000\n" +
                   filed + find +
                   "go IT:2\npress Ctrl+Delete\nexpect QT:1 = 5280\nexpect PE = 88.0000\n"
                   // So it does when another one was typed meanwhile by mistake.
                   "go DK:1\nenter 5\nexpect QT:1 = 5700\ngo PE\nenter 70\nexpect QT:1 = 4200\n" +
                   filed + find +
                   "go PE\npress Ctrl+A Delete Enter\nexpect QT:1 = 5700\n"
                   "go DK:1\npress Ctrl+A Delete Enter\nexpect QT:1 = 5280\nexpect PE = 88.0000\n"
                   // One that was told after them also holds for what is corrected later.
                   "go GW:2\nenter 9000 | 4000\ngo MO:1\nenter 8\ngo PE\nenter 85\n" +
                   filed + find +
                   "go GW:2\nenter 10000\nexpect QT:1 = 5100\nexpect QT:2 = 5100\n"
                   "go PE\nenter 15\ngo FL\nenter F\nexpect QT:1 = 5100\nexpect QT:2 = 5100\n"
                   "press F9\nmessage Abandon\nanswer Y\n" +
                   // What is left of safflower becomes what is lost.
                   "open INVENTORY\ngo CODE\nenter SAF1\ngo NAME\nenter 1\ngo SPECIE\nenter SAFFLOWER\n"
                   "go UNIT\nenter L\npress F10\nexpect CODE empty\npress F9\n"
                   "open RECEIVER\ngo PE\nenter 95\ngo IT:1\nenter SAF1.S1\nmessage add it now\nanswer Y\n"
                   "expect FL = F\nexpect CP = 5.0000\nenter 10000 | 4000\nexpect QT:1 = 5700\n"),
      "");
  close(scale);
}

TEST_F(seed_plant, keeps_what_was_told_to_be_clean_of_a_load_when_another_one_is_put_right) {
  EXPECT_EQ(company.play("open RECEIVER\ngo PE\nenter 85\ngo IT:1\nenter ALF301.A25 | 12000 | 8000\n"
                         "enter 13000 | 8000\ngo QT:2\nenter 4600\ngo PE\nenter 95\nexpect QT:1 = 3800\n"
                         "go DK:1\nenter 2\nexpect QT:1 = 3920\nexpect QT:2 = 4600\n"
                         "go TW:2\nenter 8100\nexpect QT:2 = 4900\n"),
            "");
}

// Two weights tell the third. 90 % are left; or 10 % are lost.
TEST_F(seed_plant, finds_what_is_missing_of_a_loads_weights) {
  EXPECT_EQ(company.play(R"(pass add it now | Y
open RECEIVER
go IT:1
enter WHT88.W3 | 10000
go NW:1
enter 6000
expect TW:1 = 4000
go NW:2
enter 7000
go NW:2
enter 5000
expect GW:2 = 5000
go TW:2
enter 1000
expect NW:2 = 4000
go PE
enter 90
expect QT:1 = 5400
expect TC = 9000
go FL
enter F
go CP
enter 10
expect TC = 9000
press F10
expect GW:1 empty
go PN
enter R701
expect CP = 10.0000
expect TC = 9000
go GW:1
enter 4000
go TW:1
enter 10000
press F10
message Tare is more than gross weight
answer
expect at GW:1
enter 10000
go NW:1
enter 12000
press F10
message Net is more than gross weight
answer
enter 6000
go CP
enter 110
press F10
message more than 100 %
answer
expect at CP
enter 10
go MO:1
enter 113
press F10
message more than 100 %
answer
expect at MO:1)"),
            "");
}

std::string load_into(const char* lot) {
  return std::string("open RECEIVER\ngo IT:1\nenter WHT88.") + lot +
         "\ngo GW:1\nenter 10000 | 4000\npress F10\nexpect GW:1 empty\npress F9\n";
}
std::string bill_for(const char* lot, const char* number, const char* bushels, const char* answer) {
  return std::string("open VB\nenter HOLM | ") + number + "\ngo QO:1\nenter " + bushels + " | WHT88." + lot +
         "\ngo UM:1\nenter B\ngo UP:1\nenter 9.00\npress F10\nmessage has come with receiver\nanswer " +
         answer + "\nexpect NM empty\npress F9\n";
}

// 100 bushels came, then their trucker's bill, the grower's in two parts, and one that brings more seed. The
// next load's bill comes first.
std::string loads_and_their_bills() {
  return "pass add it now | Y\n" + load_into("W3") +
         "open VB\nenter MERCER | F-1\ngo IN:1\nenter WHT88.W3\nclick Costs\ngo LC:1\nenter 7\n"
         "click Invoice\ngo AM:1\nenter 50.00\npress F10\nexpect NM empty\npress F9\n" +
         bill_for("W3", "H-1", "60", "Y") + bill_for("W3", "H-2", "40", "Y") +
         bill_for("W3", "H-3", "100", "N") + bill_for("W3", "H-4", "100", "Y") + load_into("W3") +
         "open LOT\nenter WHT88.W3\nexpect ONHAND = 18000.0000\n";
}

TEST_F(seed_plant, asks_about_each_bill_whether_it_is_for_a_load) {
  EXPECT_EQ(company.play(loads_and_their_bills()), "");
}

TEST_F(seed_plant, asks_about_each_bill_whether_it_is_for_a_load_with_its_cost) {
  ASSERT_TRUE(put_setting(company.open(), "RECEIVERHASCOSTS", "Y"));
  company.close();
  EXPECT_EQ(company.play(loads_and_their_bills()), "");
}

// The bill for the load in W3 names W4, and is put right when that lot's own bill is there.
TEST_F(seed_plant, has_each_load_once_when_a_bill_has_named_the_lot_of_another) {
  EXPECT_EQ(
      company.play("pass add it now | Y\npass at its former cost\n" + load_into("W3") + load_into("W4") +
                   bill_for("W4", "H-1", "100", "Y") + bill_for("W4", "H-2", "100", "Y") +
                   "open VB\ngo VB\nenter 6001\nexpect @ = Select:\ngo IN:1\nenter WHT88.W3\npress F10\n"
                   "expect NM empty\npress F9\n" +
                   lot_is("WHT88.W3", "6000.0000", "0.1517") + lot_is("WHT88.W4", "6000.0000", "0.1517")),
      "");
}

// The load was put into W4 by mistake. Its grower is known by the contract.
TEST_F(seed_plant, has_a_load_once_when_its_lot_is_put_right_after_its_bill) {
  EXPECT_EQ(
      company.play("pass add it now | Y\npass at its former cost\nopen GROWERCONTRACT\nenter HOLM\ngo QO:1\n"
                   "enter 1000 | WHT88\npress F10\nexpect NM empty\npress F9\n"
                   "open RECEIVER\nenter 3001\ngo IT:1\nenter WHT88.W4 | 10000 | 4000\npress F10\n"
                   "expect GC empty\npress F9\nopen VB\nenter HOLM | H-1 | 100 | WHT88.W3\npress F10\n"
                   "message No receiver has brought\nanswer Y\nexpect NM empty\npress F9\n"
                   "open RECEIVER\ngo PN\nenter R701\nexpect @ = Select:\ngo IT:1\nenter WHT88.W3\n"
                   "press F10\nexpect GC empty\npress F9\n" +
                   lot_is("WHT88.W3", "100.0000", "9.1000")),
      "");
}

// The bill named the lot of a load that came with its cost: what it says belongs to the right lot's seed.
TEST_F(seed_plant, brings_seed_with_its_cost_when_its_bill_had_named_the_lot_of_a_load) {
  ASSERT_TRUE(put_setting(company.open(), "RECEIVERHASCOSTS", "Y"));
  company.close();
  EXPECT_EQ(
      company.play("pass add it now | Y\npass at its former cost\n" + load_into("W3") +
                   bill_for("W3", "H-1", "100", "Y") +
                   "open VB\ngo VB\nenter 6001\nexpect @ = Select:\ngo IN:1\nenter WHT88.W5\npress F10\n"
                   "message No receiver has brought\nanswer N\nexpect NM empty\npress F9\n" +
                   lot_is("WHT88.W5", "6000.0000", "0.1517")),
      "");
}

// 100 bushels of a load are billed, 40 of them at another price.
TEST_F(seed_plant, has_a_load_once_when_the_line_of_its_bill_is_split) {
  const std::string find = "go VB\nenter 6001\nexpect @ = Select:\n";
  EXPECT_EQ(company.play("pass add it now | Y\nopen RECEIVER\ngo IT:1\nenter WHT88.W3\n"
                         "enter 10000 | 4000\npress F10\nexpect GW:1 empty\npress F9\nopen VB\n"
                         "enter HOLM | H-1\ngo QO:1\nenter 100 | WHT88.W3\ngo UM:1\nenter B\ngo UP:1\n"
                         "enter 9.60\npress F10\nmessage has come with receiver\nanswer Y\n"
                         "expect NM empty\n" +
                         find +
                         "go QO:1\nenter 60\ngo QO:2\nenter 40 | WHT88.W3\ngo UM:2\nenter B\ngo UP:2\n"
                         "enter 9.20\npress F10\nmessage has come with receiver\nanswer Y\n"
                         "expect NM empty\n" +
                         find + "go DS:1\nenter Wheat\npress F10\nexpect NM empty\npress F9\n" +
                         "open LOT\nenter WHT88.W3\nexpect ONHAND = 6000.0000\n"),
            "");
  EXPECT_EQ(company.check(), "");
}

// 100 bushels at 9.00 have come with their cost. The bill pays for them, and what it says more is a
// variance: the lot had 200 bushels for 1,810.00, or 100 for that where the clerk had typed the code 7.
TEST_F(seed_plant, pays_for_loads_that_came_with_their_cost) {
  ASSERT_TRUE(put_setting(company.open(), "RECEIVERHASCOSTS", "Y"));
  company.close();
  const auto bill = [](const char* number, const std::string& line) {
    return std::string("open VB\nenter HOLM | ") + number +
           "\ngo QO:1\nenter 100 | WHT88.W3\ngo UM:1\nenter B\n" + line +
           "go UP:1\nenter 9.20\npress F10\nmessage has come with receiver\nanswer Y\nexpect NM empty\n"
           "press F2\nexpect AM:1 = 920.00\ngo IN:1\nenter WHT88.W2\ngo IN:1\nenter WHT88.W3\ngo UP:1\nenter "
           "9.50\npress F10\nexpect NM empty\npress F9\n" +
           lot_is("WHT88.W3", "6000.0000", "0.1500");
  };
  EXPECT_EQ(
      company.play("pass add it now | Y\nopen GROWERCONTRACT\nenter HOLM\ngo QO:1\nenter 1000 | WHT88\n"
                   "go UC:1\nenter 9.00\npress F10\nexpect NM empty\npress F9\nopen RECEIVER\n"
                   "enter 3001 | WHT88.W3 | 10000 | 4000\npress F10\nexpect GC empty\npress F9\n" +
                   bill("H-1", "") +
                   "open VB\ngo VB\nenter 6001\nexpect @ = Select:\npress F8\nmessage or delete\n"
                   "answer D\nexpect @ = Add:\npress F9\n" +
                   bill("H-2", "click Costs\ngo LC:1\nenter 7\nclick Invoice\n") +
                   "open GL\nenter 5300\nexpect BALANCE = 50.00\npress F9\n"
                   // A bill that comes first has brought the cost
                   "open VB\nenter HOLM | H-3\ngo QO:1\nenter 100 | WHT88.W4\nclick Costs\ngo LC:1\nenter 7\n"
                   "press F10\nexpect NM empty\npress F9\nopen RECEIVER\n"
                   "enter 3001\ngo IT:1\nenter WHT88.W4\ngo GW:1\nenter 10000 | 4000\npress F10\n"
                   "message Purchase 6003 has brought WHT88.W4 already\nanswer N\nexpect at IT:1\n"),
      "");
  EXPECT_EQ(company.check(), "");
}

// What loads have cost stands on an account of its own until their growers bill them: here 880.00 for 100
// bushels.
struct account_for_loads : seed_plant {
  const std::string load =
      "pass add it now | Y\nopen GROWERCONTRACT\nenter HOLM\ngo QO:1\nenter 1000 | WHT88\ngo UC:1\n"
      "enter 8.80\npress F10\nexpect NM empty\npress F9\nopen RECEIVER\nenter 3001 | WHT88.W3\n"
      "enter 10000 | 4000\npress F10\nexpect GC empty\npress F9\n";

  void SetUp() override {
    const int db = company.open();
    ASSERT_TRUE(put_setting(db, "RECEIVERHASCOSTS", "Y") &&
                put_setting(db, "RESERVEFORGROWERPAYABLES", "2150"));
    company.close();
  }
  static std::string balances(const std::string& owed, const std::string& variance) {
    return "open GL\nenter 2150\nexpect BALANCE " + owed +
           "\ngo CODE\nenter 5300\nexpect BALANCE = " + variance + "\npress F9\n";
  }
};

// The grower has weighed 110 bushels, and bills them on two lines: 1,056.00. No more is owed than for 100.
TEST_F(account_for_loads, pays_for_a_load_once_that_stands_on_two_lines_of_its_bill) {
  EXPECT_EQ(company.play(load +
                         "open VB\nenter HOLM | H-1\ngo QO:1\nenter 60 | WHT88.W3\ngo UM:1\nenter B\n"
                         "go UP:1\nenter 9.60\ngo QO:2\nenter 50 | WHT88.W3\ngo UM:2\nenter B\ngo UP:2\n"
                         "enter 9.60\npress F10\nmessage has come with receiver\nanswer Y\n"
                         "message has come with receiver\nanswer Y\nexpect NM empty\npress F9\n" +
                         balances("empty", "176.00")),
            "");
  EXPECT_EQ(company.check(), "");
}

// 100 bushels at 9.00 stand on an account until the grower has billed them, in two parts. He
// bills 9.60, and 60.00 are a variance; nothing stays owed. The load had come at 8.80 by the contract: who
// puts that right, on it or on the costs of its lot, corrects what its bills have paid. Filed again, they say
// the same.
TEST_F(account_for_loads, leaves_nothing_owed_for_loads_that_are_billed_at_another_price) {
  const auto bill = [](const char* number, const char* bushels) {
    return std::string("enter HOLM | ") + number + "\ngo QO:1\nenter " + bushels +
           " | WHT88.W3\ngo UM:1\nenter B\ngo UP:1\nenter 9.60\npress F10\nmessage has come with receiver\n"
           "answer Y\nexpect NM empty\n";
  };
  const auto filed_again = [](const char* number) {
    return std::string("go VB\nenter ") + number + "\nexpect @ = Select:\ngo DS:1\nenter Wheat\npress F10\n" +
           "expect NM empty\n";
  };
  EXPECT_EQ(company.play(load + "open VB\n" + bill("H-1", "60") + bill("H-2", "40") + "press F9\n" +
                         balances("empty", "80.00") +
                         "open RECEIVER\ngo PN\nenter R701\nexpect @ = Select:\nclick Accounts\ngo AT:1\n"
                         "enter 0.15\npress F10\nexpect GC empty\npress F9\n" +
                         balances("empty", "60.00") + "open VB\n" + filed_again("6001") +
                         filed_again("6002") + "press F9\n" + balances("empty", "60.00") +
                         "open LOTCOST\nenter WHT88.W3\nexpect DOC:3 = Sheet R701\ngo DOC:3\npress F5\n"
                         "message What does it cost\nanswer 0.155\nmessage Change process cost\nanswer Y\n"
                         "expect ALL = 930.00\npress F9\n" +
                         balances("empty", "30.00")),
            "");
  EXPECT_EQ(company.check(), "");
}

// The clerk was just about to change the bill. Filed, it pays 900.00 of its 960.00 for the load.
TEST_F(seed_plant, tells_which_bill_is_being_changed_while_its_load_is_put_right) {
  const int db = company.open();
  ASSERT_TRUE(put_setting(db, "RECEIVERHASCOSTS", "Y") &&
              put_setting(db, "RESERVEFORGROWERPAYABLES", "2150"));
  company.close();
  EXPECT_EQ(
      company.play("pass add it now | Y\npass Is this the bill | Y\nopen GROWERCONTRACT\nenter HOLM\n"
                   "go QO:1\nenter 1000 | WHT88\ngo UC:1\nenter 8.80\npress F10\nexpect NM empty\n"
                   "press F9\nopen RECEIVER\nenter 3001 | WHT88.W3 | 10000 | 4000\npress F10\n"
                   "expect GC empty\npress F9\nopen VB\nenter HOLM | H-1\ngo QO:1\nenter 100 | WHT88.W3\n"
                   "go UM:1\nenter B\ngo UP:1\nenter 9.60\npress F10\nexpect NM empty\ngo VB\n"
                   "enter 6001\nexpect @ = Select:\ngo DS:1\nenter Wheat\n"
                   "open RECEIVER\ngo PN\nenter R701\nexpect @ = Select:\nclick Accounts\ngo AT:1\n"
                   "enter 0.15\npress F10\nmessage file them again: 6001\nanswer\nexpect GC empty\n"
                   "press F9\npress F10\nexpect NM empty\npress F9\nopen GL\nenter 2150\n"
                   "expect BALANCE empty\ngo CODE\nenter 5300\nexpect BALANCE = 60.00\n"),
      "");
  EXPECT_EQ(company.check(), "");
}

// 880.00 for a load that was billed twice: the first bill has paid for it, and is voided.
TEST_F(account_for_loads, leaves_nothing_owed_for_a_load_when_the_first_of_two_bills_is_voided) {
  const auto bill = [](const char* number) {
    return std::string("enter HOLM | ") + number +
           "\ngo QO:1\nenter 100 | WHT88.W3\ngo UM:1\nenter B\ngo UP:1\nenter 9.60\npress F10\n"
           "message has come with receiver\nanswer Y\nexpect NM empty\n";
  };
  EXPECT_EQ(company.play(load + "open VB\n" + bill("H-1") + bill("H-2") +
                         "go VB\nenter 6001\nexpect @ = Select:\n" + undone("V") + "press F9\n" +
                         balances("empty", "80.00")),
            "");
  EXPECT_EQ(company.check(), "");
}

// The bill for 100 bushels came first: 960.00. The load costs 8.80 a bushel; 10 of them had been forgotten.
TEST_F(account_for_loads, owes_nothing_for_a_load_that_comes_after_its_bill_or_is_weighed_anew) {
  const std::string receiver = "open RECEIVER\ngo PN\nenter R701\nexpect @ = Select:\n",
                    file = "press F10\nexpect GC empty\npress F9\n";
  EXPECT_EQ(
      company.play(load +
                   "open VB\nenter HOLM | H-1\ngo QO:1\nenter 100 | WHT88.W5\ngo UM:1\nenter B\ngo UP:1\n"
                   "enter 9.60\npress F10\nmessage still to come\nanswer Y\nexpect NM empty\npress F9\n" +
                   receiver + "go GW:2\nenter 9400 | 4000\ngo IT:2\nenter WHT88.W5\n" + file +
                   balances("= -880.00", "168.00") + receiver + "go GW:2\nenter 10000\n" + file +
                   balances("= -880.00", "80.00") + receiver +
                   "go IT:2\nenter WHT88.W3\npress F10\nmessage if it names the former one: 6001\nanswer\n"
                   "expect GC empty\n"),
      "");
  EXPECT_EQ(company.check(), "");
}

// The load was put right from WH2 to WH1 when 20,000 pounds had been cleaned and 600 sold: these were there,
// too. Who has sold bags that turn out to be totes is told so.
TEST_F(seed_plant, takes_from_the_right_place_what_others_have_taken_of_a_load) {
  const auto sold = [](const std::string& lot, const std::string& unit) {
    return "press F9\nopen NV\nenter RUSK\ngo QO:1\nenter 10 | " + lot + "\ngo UM:1\nenter " + unit +
           "\npress F10\nexpect NA empty\n";
  };
  EXPECT_EQ(
      company.play("pass add it now | Y\npass Prebuy\nopen RECEIVER\ngo IT:1\nenter WHT88.K1\n"
                   "enter 40000 | 4000\ngo TLO:1\nenter WH2\npress F10\nexpect GW:1 empty\npress F9\n"
                   "open PROCESS\nenter 1\ngo IF:1\nenter WHT88.K1 | 20000\ngo IT:1\n"
                   "enter WHT88.K3 | 18000\n" +
                   filed + sold("WHT88.K1", "B") +
                   "press F9\nopen RECEIVER\ngo PN\nenter R701\nexpect @ = Select:\ngo TLO:1\nenter WH1\n"
                   "press F10\nexpect GW:1 empty\npress F9\nopen LOT\nenter WHT88.K1\nclick Stock\n"
                   "expect STOCKAT:1 = 50LB BAG:WH1\nexpect STOCKAT:2 empty\n" +
                   sold("WHT88.K3", "U") +
                   "press F9\nopen PROCESS\ngo PN\nenter P501\nexpect @ = Select:\nexpect FLO:1 = WH1\n"
                   "go TH:1\nenter TOTE 2000LB\npress F10\nmessage than has come to WH2 in 50LB BAG\n"
                   "answer\nexpect DE empty\n"),
      "");
  EXPECT_EQ(company.check(), "");
}

// The load was put right from WH2 to WH1 while what others had taken of it was voided.
TEST_F(seed_plant, takes_seed_from_where_it_lies_when_a_document_is_un_voided) {
  const std::string sheet = "press F9\nopen PROCESS\ngo PN\nenter P501\nexpect @ = Select:\n",
                    sale = "press F9\nopen NV\ngo NV\nenter 1001\nexpect @ = Select:\n";
  EXPECT_EQ(
      company.play("pass add it now | Y\npass Prebuy\nopen RECEIVER\ngo IT:1\nenter WHT88.K1\n"
                   "enter 40000 | 4000\ngo TLO:1\nenter WH2\npress F10\nexpect GW:1 empty\npress F9\n"
                   "open PROCESS\nenter 1\ngo IF:1\nenter WHT88.K1 | 100\ngo IT:1\nenter WHT88.K3 | 90\n" +
                   filed +
                   "press F9\nopen NV\nenter RUSK\ngo QO:1\nenter 10 | WHT88.K1\n"
                   "press F10\nexpect NA empty\n" +
                   sale + undone("V") + sheet + undone("V") +
                   "press F9\nopen RECEIVER\ngo PN\nenter R701\nexpect @ = Select:\ngo TLO:1\nenter WH1\n"
                   "press F10\nexpect GW:1 empty\n" +
                   sheet + undone("U") + sale + undone("U") +
                   "press F9\nopen LOT\nenter WHT88.K1\nclick Stock\n"
                   "expect STOCKAT:1 = 50LB BAG:WH1\nexpect STOCKAT:2 empty\n"),
      "");
  EXPECT_EQ(company.check(), "");
}
}

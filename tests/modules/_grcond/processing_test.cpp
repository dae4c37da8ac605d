// Seed that is received, cleaned, composed and written down, on a sample company.
#include <fcntl.h>
#include <gtest/gtest.h>
#include "bookkit/bookkit.h"
#include "grkit/lot_moves.h"
#include "modules/document/records.h"
#include "rightskit/rightskit.h"
#include "slotio/items.h"
#include "tables/lot.h"
#include "tables/process.h"
#include "tables/seed_entry.h"
#include "tables/seed_invoice.h"
#include "tables/tj.h"
#include "tests/fixtures/clerks/seed.h"
#include "tests/fixtures/dying_station.h"
#include "tests/fixtures/scale.h"
#include "tests/fixtures/session.h"

namespace {

struct seed_plant : testing::Test {
  sample_company company{"seed"};

  static std::string lot_is(const char* lot, const char* stock, const char* cost) {
    return std::string("open LOT\nenter ") + lot + "\nexpect ONHAND = " + stock + "\nexpect COST = " + cost +
           "\npress F9\n";
  }
  static std::string undone(const char* letter) {
    return std::string("press F8\nmessage or delete\nanswer ") + letter + "\nexpect @ = Add:\n";
  }
  // What each grower was charged, in cents
  std::vector<std::string> owed_for(const char* sheet) {
    const int db = company.open();
    index_cursor sheets(db, process::table, process::index::number);
    const record_ptr r(rcred(db, sheets.is(sheet).first()));
    const record_ptr entry(rcred(db, occ_value(r.get(), process::value::entry, 1)));
    std::vector<std::string> owed;
    for (int n = 2; n <= occ_count_values(entry.get(), seed_entry::value::journal); ++n)
      owed.push_back(
          text_in(record_ptr(rcred(db, occ_value(entry.get(), seed_entry::value::journal, n))).get(),
                  tj::text::amount));
    company.close();
    return owed;
  }
};
const std::string filed = "press F10\nexpect DE empty\n";

TEST_F(seed_plant, files_no_sheet_without_the_customer_who_was_mistyped) {
  EXPECT_EQ(company.play("open PROCESS\nenter 1\ngo IF:1\nenter ALF301.A25 | 1200\ngo QT:1\nenter 900\n"
                         "go NA\ntype ZQXW\npress F10\nmessage add it now\nanswer N\nmessage Name error\n"
                         "answer\nexpect NA = ZQXW\ngo NA\npress Ctrl+A\nenter RUSK\n" +
                         filed),
            "");
}

// What the growers owe for cleaning is parted by the shares of their contract, and adds up; also when the
// sheet was voided meanwhile.
TEST_F(seed_plant, ends_a_day_with_the_costs_worked_out_beforehand) {
  std::ifstream in(source_folder() / "tests/scripts/seed_company/processing_day.script");
  ASSERT_EQ(company.play(std::string(std::istreambuf_iterator(in), {})), "");
  ASSERT_EQ(company.play("open PROCESS\ngo PN\nenter P505\nexpect @ = Select:\n" + undone("V") +
                         "go PN\nenter P505\nexpect @ = Select:\n" + undone("U") +
                         "go PN\nenter P505\nclick Charges\nexpect DR = 1100\nexpect CR = 4050\n"),
            "");
  EXPECT_EQ(company.check(), "");

  EXPECT_EQ(owed_for("P505"), (std::vector<std::string>{"111894", "67136", "44757"}));
}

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

// Loads lie where their contract says, also in a lot that is made for them; and what was packed in it comes
// out in the same packages when it is moved into another new one.
TEST_F(seed_plant, keeps_packages_and_place_when_a_new_lot_is_named) {
  const auto contract = [](const char* place) {
    return std::string("enter HOLM\ngo QO:1\nenter 9000 | ALF301\ngo HP:1\nenter BULK:") + place +
           "\npress F10\nexpect NM empty\n";
  };
  EXPECT_EQ(company.play(
                "pass add it now | Y\nopen GROWERCONTRACT\n" + contract("BIN8") + contract("BIN7") +
                "press F9\nopen RECEIVER\nenter 3001\nexpect TLO:1 = BIN8\ngo GC\nenter 3002\ngo IT:1\nenter "
                "ALF301.K7 | 5000 | 3000 | 6000 | 3000\n"
                "expect TLO:1 = BIN7\nexpect TLO:2 = BIN7\nclick Accounts\nexpect TH:2 = BULK\n"
                "press F10\nexpect GC empty\npress F9\n"
                "open PROCESS\nenter 8\ngo IF:1\nenter ALF301.A26 | 4000\ngo IT:1\nenter ALF301.K8 | 2\n"
                "go U2:1\nenter U\ngo QT:1\nenter 2\ngo TH:1\nenter 2000LB TOTE\ngo IT:1\nenter ALF301.K9\n"
                "expect TH:1 = 2000LB TOTE\n" +
                filed +
                // It is bagged, and came in bags only as long as the wrong lot stood there.
                "enter 8\ngo IF:1\nenter ALF301.A26 | 1000\ngo TH:1\nenter 50LB BAG\ngo IF:1\n"
                "enter ALF301.A25\nexpect FH:1 = BULK\nexpect TH:1 = 50LB BAG\npress F6\n" +
                "press F9\n" + lot_is("ALF301.K9", "2.0000", "4100.0000")),
            "");
  EXPECT_EQ(company.check(), "");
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
                         "message has come with receiver\nanswer N\nexpect NM empty\npress F9\n" +
                         lot_is("WHT88.W3", "6000.0000", "0.1517")),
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

// 12 pounds were sold at 1.80 before 60 came for 179.00: they have cost 14.20 more, as long as they are sold.
TEST_F(seed_plant, leaves_all_that_was_cleaned_in_its_lot_when_an_earlier_sale_is_voided) {
  const std::string sale = "open NV\ngo NV\nenter 1001\nexpect @ = Select:\n",
                    costs = "press F9\nopen LOTCOST\nenter ALF301.A20\n";
  EXPECT_EQ(
      company.play("pass Quantity\npass Prebuy\npass former cost\ntoday TODAY+1\n"
                   "open NV\nenter RUSK\ngo QO:1\nenter 12 | ALF301.A20\npress F10\nexpect NA empty\n"
                   "press F9\nopen PROCESS\ngo PR\nenter 1,K\ngo IF:1\nenter CLV12.C3 | 100\ngo IT:1\n"
                   "enter ALF301.A20 | 60\n" +
                       filed + costs + "expect ALL = 143.20\npress F9\n" + sale + undone("V") + costs +
                       "expect ALL = 179.00\npress F7\nmessage has cost what it should\nanswer\npress F9\n" +
                       sale + undone("U") + costs +
                       "press F7\nmessage Invoice 1001\nanswer Y\nexpect ALL = 143.20\npress F9\n"
                       "open GL\nenter 5300\nexpect BALANCE empty\n",
                   "IRIS"),
      "");
  EXPECT_EQ(company.check(), "");
}

// 3400 pounds at 8.50 a bushel are 481.67; at 0.1417 a pound they would be 481.78.
TEST_F(seed_plant, shows_what_a_filed_load_is_worth_by_its_contract_before_the_bill_comes) {
  EXPECT_EQ(company.play("open GROWERCONTRACT\nenter HOLM\ngo QO:1\nenter 1000 | WHT88\ngo UC:1\nenter 8.50\n"
                         "press F10\nexpect NM empty\npress F9\n"
                         "open RECEIVER\nenter 3001 | WHT88.W3\nmessage add it now\nanswer Y\n"
                         "enter 10000 | 6600\npress F10\nexpect GC empty\ngo PN\nenter R701\n"
                         "expect XT:1 = 481.67\n"),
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

// Ten pounds of alfalfa became eleven of clover, and lie where the right lot lay.
TEST_F(seed_plant, keeps_what_was_told_of_other_seed_when_what_goes_in_is_corrected) {
  EXPECT_EQ(company.play("pass add it now | Y\nopen PROCESS\nenter 8\ngo IF:1\nenter ALF301.A26 | 70\n"
                         "go IT:1\nenter CLV12.N4\nexpect QT:1 = 70\ngo QF:1\nenter 80\n"
                         "expect QT:1 = 80\ngo QT:1\nenter 11\ngo QF:1\nenter 10\nexpect QT:1 = 11\n"
                         "expect TLO:1 = WH1\ngo IF:1\nenter ALF301.A27\nexpect TLO:1 = WH2\n"
                         "go IF:1\nenter ALF301.A26\nexpect TLO:1 = WH1\ngo TLO:1\nenter WH2\n"
                         "go IF:1\nenter ALF301.A27\ngo IF:1\nenter ALF301.A26\nexpect TLO:1 = WH2\n"),
            "");
  // 84 bushels of rye were 84 pounds of brome. A bushel of rye has 56 pounds, one of alfalfa 60. Bags of
  // 80,000 seeds stay as many, whatever these weigh.
  EXPECT_EQ(company.play("pass add it now | Y\nopen PROCESS\nenter 8\ngo IF:1\nenter RYE7.R9 | 84\n"
                         "go IT:1\nenter BRM40.N4\nexpect QT:1 = 4704\nexpect U2:1 = L\n"
                         "go IT:1\nenter RYE7.N4\nexpect QT:1 = 84\nexpect U2:1 = B\n"
                         "go IF:2\nenter ALF301.A26 | 28\ngo IT:2\nenter RYE7.N4\nexpect QT:2 = 0.5\n"
                         "go QF:2\nenter 56\nexpect QT:2 = 1\n"
                         "go IF:3\nenter CRN4210.4210-F | 20\ngo IT:3\nenter CRN5518.N1\n"
                         "expect QT:3 = 20\nexpect AT:3 = 116.5000\n"),
            "");
}

// 1000 pounds of alfalfa went in, no bushels of rye; they lay in WH2. Package, place, cost and account were
// told for what comes out, whatever it is.
TEST_F(seed_plant, keeps_what_was_told_of_a_line_when_its_seed_is_corrected) {
  EXPECT_EQ(company.play("pass add it now | Y\nopen PROCESS\nenter 8\ngo IF:1\nenter RYE7.R9 | 1000\n"
                         "go IT:1\nenter CLV12.N2\ngo TH:1\nenter 25LB BAG:BIN4\ngo AT:1\nenter 2.40\n"
                         "click Accounts\ngo G4:1\nenter 5200\ngo IT:1\nenter ALF301.N1\n"
                         "expect G4:1 = 5200\nclick Seed\ngo IF:1\nenter ALF301.A26\nexpect QF:1 = 1000\n"
                         "expect QT:1 = 1000\nexpect TH:1 = 25LB BAG\nexpect TLO:1 = BIN4\n"
                         "expect AT:1 = 2.4000\n" +
                         filed +
                         "enter 7\ngo IF:1\nenter CLV12.C3\ngo FLO:1\nenter WH2\ngo IF:1\n"
                         "enter ALF301.A26\nexpect FLO:1 = WH2\nexpect QT:1 = 6000\n"
                         "click Accounts\ngo IT:1\nenter CRN4210.N3\nexpect G3:1 = 1200\n"),
            "");
  // So does a cost, by the pound or the bushel, and when the sheet has been filed with the wrong lot.
  EXPECT_EQ(
      company.play("pass add it now | Y\npass at another cost\nopen PROCESS\nenter 8\n"
                   "go IF:1\nenter ALF301.A27 | 1000\n"
                   "go AF:1\nenter 2.25\ngo U1:1\nenter B\nexpect AF:1 = 135.0000\n"
                   "go IF:1\nenter ALF301.A25\nexpect AF:1 = 135.0000\ngo IT:1\nenter ALF301.N6\n" +
                   filed + "press F2\ngo IF:1\nenter ALF301.A26\nexpect AF:1 = 135.0000\n" + "press F10\n"),
      "");
  EXPECT_EQ(company.check(), "");
}

// A cost that was typed goes along with a copy of its line, but not with other seed.
TEST_F(seed_plant, copies_a_typed_cost_in_both_lists) {
  const std::string copied = "press Ctrl+G\nexpect AF:2 = 3.3300\ngo IF:2\nenter BRM40.B7\n";
  EXPECT_EQ(company.play("open PROCESS\nenter 8\ngo IF:1\nenter ALF301.A26 | 100\ngo AF:1\nenter 3.33\n"
                         "go IF:1\n" +
                         copied + "expect AF:2 = 2.4800\n"),
            "");
}

// 4500 pounds of alfalfa came out of the 5000, and no rye.
TEST_F(seed_plant, lets_the_right_seed_out_of_cleaning) {
  EXPECT_EQ(
      company.play("open PROCESS\nenter 1\ngo IF:1\nenter RYE7.R9 | 5000\ngo QT:1\nenter 4500\n"
                   "go IF:1\nenter ALF301.A25\nexpect IT:1 = ALF301.A25\nexpect QT:1 = 4500\n"
                   "expect U2:1 = L\nexpect XT:1 = 7200.00\n" +
                   filed + "press F2\ngo IF:1\nenter CLV12.C3\nexpect IT:1 = CLV12.C3\nexpect QT:1 = 4500\n"),
      "");
}

// The second load has repeated price and bin of the first, which were mistyped.
TEST_F(seed_plant, corrects_price_and_bin_of_a_load_also_where_they_were_repeated) {
  EXPECT_EQ(company.play("open RECEIVER\ngo IT:1\nenter WHT88.W2 | 10000 | 4000\ngo TLO:1\nenter BIN8\n"
                         "click Accounts\ngo AT:1\nenter 0.61\nclick Loads\ngo GW:2\nenter 9000 | 4000\n"
                         "expect TLO:2 = BIN8\ngo TLO:1\nenter BIN9\nexpect TLO:2 = BIN9\n"
                         "click Accounts\ngo AT:1\nenter 0.16\nexpect AT:2 = 0.1600\n"
                         "expect XT:2 = 800.00\n"),
            "");
}

// The next one repeats it, until its own seed is named.
TEST_F(seed_plant, leaves_the_price_of_a_load_to_its_own_seed) {
  EXPECT_EQ(company.play("open RECEIVER\ngo IT:1\nenter WHT88.W2 | 10000 | 4000\nclick Accounts\ngo AT:1\n"
                         "enter 0.61\nclick Loads\ngo GW:2\nenter 9000 | 4000\ngo IT:2\nenter RYE7.R9\n"
                         "click Accounts\nexpect AT:2 = 0.1420\nexpect AT:1 = 0.6100\n"),
            "");
}

// Freight and tests stay apart in what such seed costs.
TEST_F(seed_plant, makes_seed_of_what_goes_in_also_when_that_is_named_last) {
  EXPECT_EQ(company.play("open PROCESS\nenter 1\ngo IT:1\nenter ALF301.A28 | 450\ngo IF:1\n"
                         "enter ALF301.A25 | 500\nclick Accounts\nexpect CT:1 = Z\n"),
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

// Nobody has bought any bags without a lot: the others cost 0.62 each, too.
TEST_F(seed_plant, counts_more_bags_than_it_seemed_at_what_they_should_cost) {
  EXPECT_EQ(company.play("pass add it now | Y\nopen COMPOSE\ngo IT:1\nenter PLOT1.KIT | 30\ngo IF:1\nenter "
                         "ALF301.A26\ngo IF:2\n"
                         "enter BAG50\nexpect AF:2 = 0.6200\n" +
                         filed +
                         "go PN\nenter P501\nexpect @ = Select:\ngo QT:1\nenter 50\n"
                         "expect QF:2 = 50\nexpect AF:2 = 0.6200\n"),
            "");
}

// Less comes out of cleaning, all that is bagged, also in a new lot.
TEST_F(seed_plant, lets_as_much_out_into_a_new_lot_as_the_right_process_does) {
  EXPECT_EQ(company.play("pass add it now | Y\nopen PROCESS\nenter 8\ngo IF:1\nenter ALF301.A27 | 70\n"
                         "go IT:1\nenter ALF301.N4\nexpect QT:1 = 70\ngo PR\npress Ctrl+A\nenter 1\n"
                         "expect QT:1 empty\ngo PR\npress Ctrl+A\nenter 8\nexpect QT:1 = 70\n"),
            "");
  // Also as other seed, by its weight.
  EXPECT_EQ(company.play("pass add it now | Y\nopen PROCESS\nenter 8\ngo IF:1\nenter RYE7.R9 | 84\n"
                         "go IT:1\nenter BRM40.N4\nexpect QT:1 = 4704\ngo PR\npress Ctrl+A\nenter 1\n"
                         "expect QT:1 empty\ngo PR\npress Ctrl+A\nenter 8\nexpect QT:1 = 4704\n"),
            "");
}

// Bags of 40,000 seeds were told while soybeans stood there by mistake. Of the right corn such a bag costs
// half.
TEST_F(seed_plant, costs_other_packages_of_the_right_lot_by_their_size) {
  EXPECT_EQ(company.play("open PROCESS\nenter 1\ngo IF:1\nenter SOY24.24-01 | 30\ngo TH:1\nenter 40M BAG\n"
                         "go IF:1\nenter CRN4210.4210-R\nexpect TH:1 = 40M BAG\nexpect TLO:1 = WH2\n"
                         "expect AT:1 = 56.0000\n"),
            "");
}

// Nothing is proposed for seed that is conditioned. The bags that go in lie elsewhere.
TEST_F(seed_plant, places_a_new_lot_also_where_the_process_proposes_none) {
  EXPECT_EQ(
      company.play("pass add it now | Y\nopen PROCESS\nenter H\ngo IF:1\nenter ALF301.A25 | 500 | "
                   "BAG50.24 | 10\ngo FLO:2\nenter WH2\ngo IT:1\nenter ALF301.N5\nexpect TLO:1 = WH1\n"),
      "");
}

// Clover lay in WH1, and so does the new lot that is made of it.
TEST_F(seed_plant, places_a_new_lot_that_is_inserted_into_a_filed_sheet) {
  EXPECT_EQ(company.play("pass add it now | Y\nopen PROCESS\nenter 8\ngo IF:1\nenter ALF301.A27 | 70\n"
                         "press F10\nexpect @ = Add:\npress F2\nexpect @ = Select:\ngo IF:1\npress Ctrl+B\n"
                         "enter CLV12.C3 | 30\ngo IT:1\nenter CLV12.N4\n"
                         "expect TLO:1 = WH1\nexpect TLO:2 = WH2\n"),
            "");
}

// The alfalfa was copied by mistake. Another lot of it is put in above.
TEST_F(seed_plant, leaves_what_comes_out_beside_what_goes_in) {
  EXPECT_EQ(company.play("open PROCESS\nenter 7\ngo IF:1\nenter ALF301.A26 | 1000\ngo IF:2\n"
                         "enter CRN4210.4210-F | 40\ngo IF:1\npress Ctrl+G\ngo IF:1\npress Ctrl+Delete\n"
                         "expect IF:2 = CRN4210.4210-F\nexpect IT:1 = ALF301.A26\nexpect QT:2 = 40\n"
                         "go IF:1\npress Ctrl+B\nenter ALF301.A27 | 500\nexpect QT:1 = 500\n"
                         "expect IT:1 = ALF301.A27\nexpect IT:2 = ALF301.A26\nexpect QT:3 = 40\n"),
            "");
}

// Nothing comes out of the bags between two lots. A third lot is taken off again, and one is put right later.
TEST_F(seed_plant, leaves_what_comes_out_beside_its_seed_also_behind_bags) {
  EXPECT_EQ(
      company.play("open PROCESS\nenter 8\ngo IF:1\nenter ALF301.A27 | 500\ngo IF:2\n"
                   "enter ALF301.A26 | 1000\ngo IF:3\nenter BAG50.24 | 20\ngo IF:4\nenter CLV12.C3 | 100\n"
                   "go IF:1\npress Ctrl+Delete\ngo IF:2\npress Ctrl+G\ngo QF:4\nenter 80\n"
                   "expect IT:4 = CLV12.C3\nexpect QT:4 = 80\npress F11\nexpect @ = Select:\n"
                   "go QF:4\nenter 70\nexpect QT:4 = 70\ngo IF:1\npress Ctrl+Delete\n"
                   "expect IT:1 empty\nexpect QT:3 = 70\n"),
      "");
}

// Of what was moved, the alfalfa was wrong, and the brome was forgotten. Then the wrong lot was cleaned.
TEST_F(seed_plant, lets_out_what_goes_into_a_filed_sheet_later) {
  EXPECT_EQ(company.play("open PROCESS\nenter 7\ngo IF:1\nenter ALF301.A26 | 1000\npress F11\n"
                         "expect @ = Select:\ngo IF:1\npress Ctrl+A Delete Enter\ngo IF:1\nenter CLV12.C3\n"
                         "expect IT:1 = CLV12.C3\nexpect QT:1 = 1000\ngo IF:2\nenter BRM40.B7 | 70\n"
                         "expect IT:2 = BRM40.B7\nexpect QT:2 = 70\npress F10\nexpect @ = Add:\n"
                         "enter 1\ngo IF:1\nenter ALF301.A25 | 1000\ngo QT:1\nenter 900\npress F11\n"
                         "expect @ = Select:\ngo IF:1\npress Ctrl+A Delete Enter\ngo IF:1\n"
                         "enter ALF301.A26\nexpect IT:1 = ALF301.A26\n"),
            "");
}

// So does clover that was cleaned out of it. N8 was made of what lay in BIN4. They follow when the alfalfa or
// its place is corrected, but not where somebody has told another place.
TEST_F(seed_plant, places_all_new_lots_that_are_made_of_one_where_it_lay) {
  const std::string alfalfa = "go IF:1\nenter ALF301.";
  EXPECT_EQ(
      company.play("pass add it now | Y\nopen PROCESS\nenter 8\n" + alfalfa +
                   "A27 | 70\ngo IT:1\nenter ALF301.N4 | 30\ngo IT:2\nenter ALF301.N5 | 20\n"
                   "go IT:3\nenter ALF301.N6 | 20\nexpect TLO:1 = WH2\nexpect TLO:2 = WH2\n"
                   "expect TLO:3 = WH2\ngo TLO:3\nenter BIN4\n" +
                   "go IT:4\nenter CLV12.N7 | 5\nexpect TLO:4 = WH2\n" + alfalfa +
                   "A26\nexpect TLO:1 = WH1\nexpect TLO:2 = WH1\nexpect TLO:3 = BIN4\n"
                   "go FLO:1\nenter WH3\nexpect TLO:2 = WH3\nexpect TLO:3 = BIN4\nexpect TLO:4 = WH3\n"),
      "");
  EXPECT_EQ(company.play("pass add it now | Y\nopen PROCESS\nenter 8\n" + alfalfa +
                         "A27 | 70\ngo FLO:1\nenter BIN4\ngo IT:1\nenter ALF301.N8\nexpect TLO:1 = BIN4\n"
                         "go TLO:1\nenter WH1\ngo IT:1\nenter ALF301.N9\nexpect TLO:1 = WH1\n" +
                         filed + "press F2\ngo IT:1\nenter ALF301.N10\nexpect TLO:1 = WH1\n"),
            "");
}

// Other alfalfa went in than the sheet was filed with. Once N5 holds more than that, it stays where it lies.
TEST_F(seed_plant, places_a_lot_that_a_filed_sheet_has_made_where_the_right_seed_lay) {
  const auto corrected = [](const std::string& wrong, const std::string& right) {
    return "pass add it now | Y\nopen PROCESS\nenter 8\ngo IF:1\nenter ALF301." + wrong +
           " | 70\ngo IT:1\nenter ALF301.N5\n" + filed + "press F2\ngo IF:1\nenter ALF301." + right + "\n";
  };
  EXPECT_EQ(company.play(corrected("A27", "A26") + "expect TLO:1 = WH1\n" + filed), "");
  EXPECT_EQ(company.play(corrected("A26", "A27") + "expect FLO:1 = WH2\nexpect TLO:1 = WH1\n"), "");
}

// 20 bags, 1000 pounds: they were 20 pounds for 41.00 then.
TEST_F(seed_plant, takes_as_many_bags_of_the_right_variety) {
  const std::string
      variety = "go IF:1\nenter CLV12.C3\ngo IF:1\nenter ALF301.A26\nexpect U1:1 = U\nexpect QF:1 = 20\n",
      bags = "go IF:1\nenter ALF301.A26\ngo U1:1\npress Ctrl+A\nenter U\ngo QF:1\npress Ctrl+A\nenter 20\n";
  EXPECT_EQ(company.play("open PROCESS\nenter 7\n" + bags + variety +
                         "expect XF:1 = 2050.00\nexpect XT:1 = 2050.00\n"),
            "");
  EXPECT_EQ(
      company.play("open BLEND\n" + bags + variety + "expect UF:1 = 102.5000\nexpect UT:1 = 102.5000\n"), "");
}

// A new lot was made of A26 by mistake, and 50 pounds were put with it since, which cost what it did: 2.05.
TEST_F(seed_plant, costs_what_the_right_lot_does_though_more_has_come_into_the_new_one) {
  EXPECT_EQ(
      company.play("pass add it now | Y\npass used at its former cost\nopen PROCESS\nenter I\ngo IF:1\n"
                   "enter ALF301.A26 | 100\ngo IT:1\nenter ALF301.N1\n" +
                   filed + "enter 8\ngo IF:1\nenter ALF301.A27 | 50\ngo IT:1\nenter ALF301.N1\n" + filed +
                   "go PN\nenter P501\nexpect @ = Select:\ngo IF:1\nenter ALF301.A25\n"
                   "expect AT:1 = 1.6000\n" +
                   filed +
                   "press F9\nopen LOTCOST\nenter ALF301.N1\npress F7\nmessage Sheet P502\nanswer Y\n"
                   "expect ALL = 240.00\n"),
      "");
  EXPECT_EQ(company.check(), "");
}

// Whoever deletes a cost that he has typed by mistake doesn't mean that the seed has cost nothing. That of a
// new lot is 1.60 again, whatever has come into it since.
TEST_F(seed_plant, finds_costs_again_that_are_deleted) {
  EXPECT_EQ(
      company.play("pass add it now | Y\npass used at its former cost\nopen PROCESS\nenter 1\ngo IF:1\n"
                   "enter ALF301.A25 | 500\ngo AF:1\nenter 3.00\ngo AF:1\npress Delete Enter\n"
                   "expect AF:1 = 1.6000\ngo IT:1\nenter ALF301.N1 | 450\ngo AT:1\nenter 4.00\n" +
                   filed + "enter 8\ngo IF:1\nenter ALF301.A27 | 50\ngo IT:1\nenter ALF301.N1\n" + filed +
                   "go PN\nenter P501\nexpect @ = Select:\ngo AT:1\npress Delete Enter\n"
                   "expect AT:1 = 1.6000\n" +
                   filed),
      "");
}

// 70 pounds of rye became 70 bushels, as clover is counted by the pound.
TEST_F(seed_plant, counts_seed_as_before_when_a_slip_is_put_right) {
  const std::string rye = "go IF:1\nenter RYE7.R9\n",
                    shown = "expect U1:1 = L\nexpect QF:1 = 70\nexpect XF:1 = 9.94\n";
  EXPECT_EQ(company.play("pass Nothing comes out | Y\nopen PROCESS\nenter H\n" + rye +
                         "go U1:1\nenter L\ngo QF:1\nenter 70\n" + shown +
                         "press F11\nexpect @ = Select:\ngo IF:1\nenter CLV12.C3\n" + rye + shown +
                         "press F6\npress F9\nopen BLEND\n" + rye +
                         "go U1:1\nenter L\ngo QF:1\nenter 70\n"
                         "go IF:1\nenter CLV12.C3\n" +
                         rye + "expect U1:1 = L\nexpect QF:1 = 70\n"),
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
                   "open INVENTORY\nenter WHT88\nclick Details\ngo STDCOST\nenter 0\npress F10\n"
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

// 50 pounds of alfalfa at 2.05 came to clover at 1.79, which was meant for another lot.
TEST_F(seed_plant, has_seed_that_is_left_alone_in_its_lot_cost_what_went_in) {
  EXPECT_EQ(company.play("pass add it now | Y\npass at its former cost\nopen PROCESS\ngo IF:1\n"
                         "enter CLV12.C3 | 100\ngo IT:1\nenter ALF301.N1 | 100\n" +
                         filed +
                         "go IF:1\nenter ALF301.A26 | 50\ngo IT:1\nenter ALF301.N1 | 50\n"
                         "expect AT:1 = 1.7900\n" +
                         filed + "go PN\nenter P501\nexpect @ = Select:\ngo IT:1\nenter ALF301.N2\n" + filed +
                         "press F9\nopen LOTCOST\nenter ALF301.N1\n"
                         "expect ALL = 89.50\npress F7\nmessage Sheet P502\nanswer Y\nexpect ALL = 102.50\n"
                         "press F7\nmessage has cost what it should\nanswer\n"),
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

// Where a company has nothing proposed, what somebody has told to go in comes out all the same when it is
// only bagged.
TEST_F(seed_plant, lets_out_what_was_told_to_go_in_where_nothing_is_proposed) {
  ASSERT_TRUE(put_setting(company.open(), "PROCESSNOTOQTY", "Y"));
  company.close();
  EXPECT_EQ(company.play("open PROCESS\nenter 1\ngo IF:1\nenter ALF301.A26 | 500 | CLV12.C3 | 35\ngo QT:1\n"
                         "enter 480\ngo PR\npress Ctrl+A\nenter 8\nexpect QT:1 = 480\nexpect QT:2 = 35\n"
                         "go PR\npress Ctrl+A\nenter 1\nexpect QT:1 = 480\nexpect QT:2 empty\n"),
            "");
}

// Beans are often treated before their purchase is filed.
TEST_F(seed_plant, lets_treated_seed_out_of_a_lot_that_is_still_empty) {
  EXPECT_EQ(
      company.play("open PROCESS\nenter I\ngo IF:1\nenter ALF301.A20\nexpect QF:1 empty\ngo QF:1\nenter 500\n"
                   "expect QT:1 = 500\ngo QT:1\nenter 490\ngo QF:1\nenter 510\nexpect QT:1 = 490\n"),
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

// A charge that was billed is free again while its invoice is voided, wherever it stands by then. Another
// screen that has ticked it too doesn't bill it a second time.
TEST_F(seed_plant, bills_each_cleaning_charge_once) {
  const std::string bill = "click Invoice\nexpect screen NV\n",
                    find = "open PROCESS\ngo PN\nenter P501\nexpect @ = Select:\nclick Charges\n";
  const auto find_invoice = [](const char* number) {
    return std::string("open NV\ngo NV\nenter ") + number + "\nexpect NA = RUSK\n";
  };
  ASSERT_EQ(company.play("open PROCESS\nenter 1,K\ngo IF:1\nenter ALF301.A25 | 10107\ngo IT:1\n"
                         "enter ALF301.A26\ngo QT:1\nenter 9200\ngo NA\nenter RUSK\nclick Charges\n"
                         "go CC:1\nenter 100.00\ngo CC:2\nenter 20.00\n" +
                         filed),
            "");
  const std::string ticked = find + "go BIL:1\ntype X\n";
  EXPECT_EQ(
      company.play(ticked + ticked + bill +
                   // Its price has four decimals: 10107 times 0.0099 are 100.06.
                   "click Details\ngo CO\nenter Thanks\npress F11\nexpect @ = Select:\nexpect GT = 100.00\n"
                   "press F9\npress F9\nexpect screen PROCESS\nclick Invoice\n"
                   "message Another user has changed this process\nanswer\n"
                   "message Nothing was changed\nanswer\nexpect BIL:1 = B\n"),
      "");
  EXPECT_EQ(company.play(find + "go CD:1\npress Ctrl+B\n" + filed + "press F9\n" + find_invoice("1001") +
                         undone("V") + "press F9\n" + find + "expect BIL:2 empty\ngo BIL:2\ntype X\n" + bill +
                         "expect GT = 100.00\npress F9\npress F9\n" + find_invoice("1001") +
                         "press F8\nmessage or delete\nanswer U\nmessage Process is billed already\nanswer\n"
                         "message Nothing was changed\nanswer\npress F9\n" +
                         find_invoice("1002") + undone("D") + "press F9\n" + find_invoice("1001") +
                         undone("U") + "press F9\n" + find +
                         "expect BIL:2 = B\nexpect BIL:3 empty\n"
                         "go CD:2\npress Ctrl+G\nexpect CC:3 = 100.00\nexpect BIL:3 empty\n"),
            "");
  EXPECT_EQ(company.check(), "");
}

// A customer's own seed is cleaned without ever being on stock.
TEST_F(seed_plant, bills_work_on_seed_that_isnt_on_the_sheet) {
  EXPECT_EQ(company.play("open PROCESS\nenter 1\ngo NA\nenter RUSK\nclick Charges\ngo CD:1\nenter Custom\n"
                         "go CC:1\nenter 175.00\n" +
                         filed +
                         "go PN\nenter P501\nexpect @ = Select:\nclick Charges\nclick SA\nclick Invoice\n"
                         "expect screen NV\nexpect GT = 175.00\n"),
            "");
  EXPECT_EQ(company.check(), "");
}

// 1200 pounds were billed by mistake, at 3.500 for 100. + in the weight is all that came.
TEST_F(seed_plant, asks_before_it_bills_a_weight_that_was_corrected_meanwhile) {
  const std::string find = "press F9\nopen PROCESS\ngo PN\nenter P501\nexpect @ = Select:\n",
                    bill = "click Charges\ngo BIL:1\ntype X\nclick Invoice\n";
  EXPECT_EQ(
      company.play("open PROCESS\nenter 1\ngo NA\nenter RUSK\ngo IF:1\nenter ALF301.A25 | 1200\n"
                   "go QT:1\nenter 900\n" +
                   filed + find + bill + "expect screen NV\npress F9\n" + find + "go QF:1\nenter 1000\n" +
                   filed + "press F9\nopen NV\ngo NV\nenter 1001\n" + undone("V") + find + bill +
                   "message CLEANING is charged for 1200, but the sheet has 1000\nanswer N\ngo CW:1\n"
                   "type +\nexpect @ = Change:\nexpect CC:1 = 35.00\n" +
                   filed + find + bill + "expect screen NV\nexpect GT = 35.00\n"),
      "");
  // Whoever voids the sheet hears that its customer still owes that. Once no invoice has it, it follows the
  // next correction.
  EXPECT_EQ(company.play(find +
                         "press F8\nmessage or delete\nanswer V\n"
                         "message An invoice has charges of this process\nanswer N\n"
                         "go QF:1\nenter 1100\n" +
                         filed + "press F9\nopen NV\ngo NV\nenter 1002\n" + undone("V") + find +
                         "go QF:1\nenter 1060\nexpect TC = 37.10\n" + filed +
                         "press F9\nopen NV\ngo NV\nenter 1002\n" + undone("U") + find +
                         "click Charges\nexpect CW:1 = 1000\nexpect TC = 35.00\n"),
            "");
  EXPECT_EQ(company.check(), "");
}

// So does what else is charged for all that came in, here 1.000 for 100 pounds.
TEST_F(seed_plant, asks_for_each_charge_whose_weight_was_corrected_while_it_was_billed) {
  const std::string find = "press F9\nopen PROCESS\ngo PN\nenter P501\nexpect @ = Select:\n",
                    bill = "click Charges\ngo BIL:1\ntype X\ngo BIL:3\ntype X\nclick Invoice\n";
  EXPECT_EQ(company.play("open PROCESS\nenter 1\ngo NA\nenter RUSK\ngo IF:1\nenter ALF301.A25 | 1200\n"
                         "go QT:1\nenter 900\nclick Charges\ngo CD:3\nenter Treating\ngo CW:3\nenter 1200\n"
                         "go RA:3\nenter 1.000\ngo RU:3\nenter 100L\n" +
                         filed + find + bill + "expect screen NV\nexpect GT = 54.00\npress F9\n" + find +
                         "go QF:1\nenter 1000\n" + filed + "press F9\nopen NV\ngo NV\nenter 1001\n" +
                         undone("V") + find + bill +
                         "message CLEANING is charged for 1200, but the sheet has 1000\nanswer Y\n"
                         "message Treating is charged for 1200, but the sheet has 1000\nanswer N\n" +
                         find +
                         "go QF:1\nenter 1100\nclick Charges\nexpect CW:1 = 1100\nexpect CW:3 = 1100\n"
                         "expect TC = 49.50\n" +
                         filed),
            "");
  EXPECT_EQ(company.check(), "");
}

// Cobb pays cash, and has a receivable account of her own.
TEST_F(seed_plant, bills_who_buys_for_cash_what_is_owed_until_a_receipt_settles_it) {
  EXPECT_EQ(
      company.play("pass prohibited\nopen GL\nenter 1110 | Walk-ins\ngo RECEIVE\npress F10\n"
                   "expect CODE empty\nopen AR\nenter COBB\nclick Account\ngo ACCOUNT\nenter 1110\n"
                   "press F10\nexpect CODE empty\nopen PROCESS\nenter 1\ngo NA\nenter COBB\ngo IF:1\n"
                   "enter ALF301.A25 | 1000\ngo QT:1\nenter 900\npress F11\nexpect @ = Select:\n"
                   "click Charges\ngo BIL:1\ntype X\nclick Invoice\nexpect screen NV\nexpect CA empty\n"
                   "click Details\ngo CO\nenter Thanks\npress F11\nexpect @ = Select:\nexpect CA empty\n"
                   "expect TN = 1110\nopen CR\nenter COBB | 1001\nexpect AM:1 = 35.00\n"),
      "");
  EXPECT_EQ(company.check(), "");

  // Stored bills may have her own terms.
  const int db = company.open();
  index_cursor invoices(db, seed_invoice::table, seed_invoice::index::number);
  record_ptr bill = lock_of(db, T_SEED_INVOICE, invoices.is("1001").first());
  occ_put_text(bill.get(), seed_invoice::text::terms, 0, "CASH");
  rcwrtd(db, bill);
  company.close();
  EXPECT_EQ(company.play("open NV\ngo NV\nenter 1001\nexpect @ = Select:\nexpect CA empty\nclick Details\n"
                         "go CO\nenter Thanks again\npress F11\nexpect @ = Select:\nexpect CA empty\n"
                         "open CR\nenter COBB | 1001\nexpect AM:1 = 35.00\n"),
            "");
  EXPECT_EQ(company.check(), "");
}

// Of 1000 pounds 60 were screenings. They are charged where the customer lives, if at all, also when an order
// tells who that is.
TEST_F(seed_plant, charges_screenings_by_the_state_of_the_customer) {
  EXPECT_EQ(
      company.play("pass add it now | Y\npass requires Purchase\npass special instructions\nopen KO\ngo NA\n"
                   "enter SANDHILL\ngo CP\nenter X7\ngo OQ:1\nenter 10\ngo IN:1\nenter BRM40\npress F10\n"
                   "expect NA empty\npress F9\nopen PROCESS\nenter 1\ngo NA\nenter RUSK\ngo IF:1\n"
                   "enter ALF301.A25 | 1000\ngo IT:1\nenter ALF301.A31 | 900\nclick Charges\ngo SC\n"
                   "enter 60\nexpect TI = 1000\nexpect DI = 40\nexpect TC = 35.45\ngo NA\nenter SANDHILL\n"
                   "expect CW:2 empty\nexpect TC = 35.00\ngo NA\nenter LINDEN\nexpect TC = 35.45\n"
                   "go NA\npress Delete Enter\nexpect TC = 35.45\nclick Work\ngo KO\nenter 26001\n"
                   "expect NA = SANDHILL\nexpect TC = 35.00\n"),
      "");
}

// Clover is cleaned at 5.00 for 100 pounds. The fee for a sample is no matter of weight. Screenings have a
// line of their own, and were none after all.
TEST_F(seed_plant, charges_what_the_corrected_seed_costs_to_clean) {
  EXPECT_EQ(
      company.play("pass add it now | Y\nopen SEEDLISTS\ngo SPECIE:1\nenter ALFALFA\ngo SPECIE:3\n"
                   "enter CLOVER | CLEAN\ngo RATE:3\nenter 5 | 100L\npress F10\nopen PROCESS\nenter 1\n"
                   "go NA\nenter RUSK\ngo IF:1\nenter ALF301.A25 | 1000\ngo IT:1\nenter ALF301.A31 | 850\n"
                   "enter ALF301.SCR | 60\nclick Charges\nexpect TC = 35.00\ngo CD:3\nenter Sample\n"
                   "go CC:3\nenter 12.00\nclick Seed\ngo IF:1\nenter CLV12.C3 | 1000\nexpect RA:1 = 5.000\n"
                   "expect TC = 62.00\nclick Charges\ngo SC\nenter 60\nexpect CL = 850\nexpect DI = 90\n"
                   "expect TC = 62.45\ngo SC\nenter 200\nexpect TI = 1000\nexpect CL = 710\ngo SC\nenter 60\n"
                   "expect TC = 62.45\nclick Seed\ngo QT:1\nenter 840\nexpect CL = 840\nexpect DI = "
                   "100\nclick Charges\ngo SC\npress Delete Enter\nexpect TC = 62.00\n"),
      "");
}

// 30.00 were agreed to, and 12.00 for screenings that nobody has weighed. The rate counts again when it is
// typed.
TEST_F(seed_plant, charges_what_was_agreed_to_also_when_weights_are_corrected) {
  EXPECT_EQ(company.play("open PROCESS\nenter 1\ngo NA\nenter RUSK\ngo IF:1\nenter ALF301.A25 | 1000\n"
                         "go QT:1\nenter 900\nclick Charges\nexpect CC:1 = 35.00\ngo CC:1\nenter 30.00\n"
                         "go CC:2\nenter 12.00\nclick Seed\ngo QF:1\nenter 1200\nexpect TC = 42.00\n"
                         "click Charges\nexpect CW:1 = 1200\ngo RA:1\nenter 3\nexpect CC:1 = 36.00\n"
                         "click Seed\ngo QF:1\nenter 1000\nexpect TC = 42.00\n"),
            "");
}

// Of 4000 pounds 1000 were own seed, that of Rusk is charged. What is typed as weight is for all again.
TEST_F(seed_plant, charges_only_for_the_customers_part_of_the_seed) {
  EXPECT_EQ(company.play(
                "pass add it now | Y\nopen PROCESS\nenter 1\ngo NA\nenter RUSK\ngo IF:1\n"
                "enter ALF301.A25 | 3000 | CLV12.C3 | 1000\ngo QT:1\nenter 2700\ngo QT:2\nenter 900\n"
                "click Charges\nexpect CW:1 = 4000\ngo CW:1\nenter 3000\ngo SC\nenter 300\n"
                "expect TC = 107.25\n" +
                filed +
                "go PN\nenter P501\nexpect @ = Select:\ngo QT:2\nenter 850\nexpect TC = 107.25\n"
                "go QF:2\nenter 990\nexpect TC = 107.25\nclick Charges\ngo TI\nenter 3500\n"
                "expect CC:1 = 122.50\npress F9\nmessage Abandon\nanswer Y\n"
                // By the ton: one of two is his, also when the seed is corrected. Half a ton more makes
                // pounds of what is for all.
                "open PROCESS\nenter 1\ngo NA\n"
                "enter RUSK\ngo IF:1\nenter ALF301.A25 | 4000\ngo QT:1\nenter 3600\nclick Charges\n"
                "go CM:1\nenter T\nexpect CC:1 = 140.00\n"
                "go CW:1\nenter 1\nexpect CC:1 = 70.00\nclick Seed\ngo QF:1\n"
                "enter 5000\nexpect TC = 70.00\ngo IF:1\nenter ALF301.A26 | 4500\nexpect TC = 70.00\n"
                "click Charges\ngo CW:1\ntype +\nexpect CC:1 = 157.50\nclick Seed\ngo QF:1\n"
                "enter 4600\nexpect TC = 161.00\npress F9\nmessage Abandon\nanswer Y\n"
                // Only 550 pounds that came out are his, and 20 of dirt: also when the lot was the wrong one.
                "open PROCESS\nenter D\ngo NA\nenter RUSK\ngo IF:1\nenter ALF301.A26 | 5000\ngo QT:1\n"
                "enter 550\nclick Charges\ngo DI\nenter 20\nexpect TI = 570\n" +
                filed +
                "go PN\nenter P502\nexpect @ = Select:\ngo IF:1\nenter ALF301.A25\nexpect TC = 19.95\n"
                "go QT:1\nenter 600\nexpect TC = 21.70\ngo QF:1\nenter 4000\nexpect TC = 21.70\n"
                // What he pays for stays, also where nobody pays for the screenings.
                "click Charges\ngo CW:1\nenter 300\ngo SC\nenter 40\nexpect CW:1 = 300\ngo CW:1\ntype +\n"
                "go SC\npress Ctrl+A Delete Enter\n"
                // Or he tells first what came of his.
                "click Charges\ngo TI\nenter 500\ngo DI\nenter 15\nexpect CL = 485\n"
                "expect TC = 17.50\nclick Seed\ngo QT:1\nenter 650\nexpect TC = 17.50\n"),
            "");
}

// All of it is treated, too, at 1.00 for 100 pounds, and 2 bags are sold. Fetching it has a line above these.
TEST_F(seed_plant, charges_for_all_that_came_in_on_every_line_that_does) {
  EXPECT_EQ(company.play("open PROCESS\nenter 1\ngo NA\nenter RUSK\ngo IF:1\nenter ALF301.A25 | 1000\n"
                         "go QT:1\nenter 900\nclick Charges\ngo CD:3\nenter Treating\ngo RA:3\nenter 1\n"
                         "go RU:3\nenter 100L\ngo CW:3\ntype +\nexpect CC:3 = 10.00\ngo CD:4\nenter Bags\n"
                         "go RA:4\nenter 5\ngo CW:4\nenter 2\nexpect TC = 55.00\ngo CD:1\npress Ctrl+B\n"
                         "enter Freight\ngo CC:1\nenter 20.00\nclick Seed\ngo QF:1\nenter 2000\n"
                         "click Charges\nexpect CW:1 empty\nexpect CW:2 = 2000\nexpect CW:4 = 2000\n"
                         "expect CW:5 = 2\nexpect TC = 120.00\n"
                         // Only treated, after all
                         "go CD:1\npress Ctrl+Delete Ctrl+Delete Ctrl+Delete\nexpect CD:1 = Treating\n"
                         "click Seed\ngo QF:1\nenter 1500\nexpect TC = 25.00\n"),
            "");
}

// Nothing was agreed for one, and 12.00 for screenings, whoever turns out to own the seed. A bushel of rye
// weighs less than one of clover: that is no agreement.
TEST_F(seed_plant, knows_an_agreed_charge_from_one_for_other_seed) {
  const std::string sheet =
      "enter 1\ngo NA\nenter RUSK\ngo IF:1\nenter CLV12.C3 | 1000\ngo QT:1\nenter 900\n"
      "click Charges\n";
  EXPECT_EQ(company.play("open PROCESS\n" + sheet +
                         "go CC:1\nenter 0\ngo CC:2\nenter 12.00\ngo NA\nenter SANDHILL\ngo NA\nenter RUSK\n"
                         "click Seed\ngo QF:1\nenter 1200\nexpect TC = 12.00\npress F6\npress F9\n"
                         "open SEEDLISTS\ngo PER:1\nenter B\npress F10\npress F9\nopen PROCESS\n" +
                         sheet +
                         "expect TC = 58.33\nclick Seed\ngo IF:1\nenter RYE7.R9 | 100\n"
                         "expect TC = 350.00\n"),
            "");
}

// It stands above the others, and what comes out costs what it did.
TEST_F(seed_plant, keeps_agreed_charges_when_a_forgotten_lot_is_put_in) {
  EXPECT_EQ(company.play("pass add it now | Y\nopen PROCESS\nenter 1\ngo NA\nenter RUSK\ngo IF:1\nenter "
                         "CLV12.C3 | 719\ngo IT:1\n"
                         "enter ALF301.N2 | 221\nexpect AT:1 = 1.7900\n"
                         "click Charges\ngo CC:1\nenter 27.35\ngo CC:2\nenter 95.72\nclick Seed\ngo IF:1\n"
                         "press Ctrl+B\ngo IF:1\nenter BRM40.B7 | 195\nexpect AT:1 = 2.4800\n"
                         "expect TC = 123.07\n"),
            "");
}

// Nobody pays for it twice without a word.
TEST_F(seed_plant, asks_before_growers_are_charged_for_what_an_invoice_has) {
  const std::string find = "go PN\nenter P501\nexpect @ = Select:\nclick Charges\n",
                    charge = "go TG\ntype Y\npress F10\nmessage An invoice has charges\nanswer ";
  EXPECT_EQ(
      company.play("open PROCESS\nenter 1\ngo NA\nenter RUSK\ngo IF:1\nenter ALF301.A25 | 1000\ngo QT:1\n"
                   "enter 900\n" +
                   filed + find + "go BIL:1\ntype X\nclick Invoice\nexpect screen NV\npress F9\n" + charge +
                   "N\nexpect at TG\npress F10\nmessage An invoice has charges\nanswer Y\n"
                   "expect DE empty\n" +
                   find +
                   "click Invoice\nmessage The growers have been charged\n"
                   "answer N\n"),
      "");
  EXPECT_EQ(company.check(), "");
}

// What cleaning costs depends on where the seed was grown; his contract says that.
TEST_F(seed_plant, charges_cleaning_by_the_zone_of_the_grower) {
  ASSERT_TRUE(put_setting(company.open(), "RESERVEFORGROWERPAYABLES", "2100"));
  company.close();
  EXPECT_EQ(company.play("pass add it now | Y\nopen SEEDLISTS\ngo CHARGE:3\nenter ZONE\ngo RATE:3\nenter 1\n"
                         "press F10\nopen GROWERCONTRACT\nenter HOLM\ngo QO:1\nenter 50000 | ALF301\n"
                         "click Receiving\ngo ZN:1\nenter B\npress F10\nexpect NM empty\npress F9\n"
                         "open RECEIVER\nenter 3001 | ALF301.N5\nenter 10000 | 4000\npress F10\n"
                         "expect GC empty\npress F9\nopen PROCESS\nenter 1\ngo IF:1\nenter ALF301.N5\n"
                         "click Charges\nexpect CD:3 = ZONE B\ngo PR\nenter 8\nexpect CD:1 empty\n"),
            "");
}

// The first of two loads was docked for 10 % of dirt. Without it 6000 pounds are 100 bushels of the contract.
TEST_F(seed_plant, docks_the_other_loads_for_nothing_when_one_is_deleted) {
  EXPECT_EQ(company.play("pass Abandon | Y\npass add it now | Y\nopen GROWERCONTRACT\nenter HOLM\ngo "
                         "QO:1\nenter 1000 | WHT88\n"
                         "press F10\nexpect NM empty\npress F9\nopen RECEIVER\nenter 3001 | WHT88.W3\n"
                         "enter 10000 | 4000 | 10000 | 4000\ngo DK:1\nenter 10\nexpect TC = 11400\n"
                         "press F11\nexpect @ = Select:\ngo IT:1\npress Ctrl+Delete\npress F10\n"
                         "expect GC empty\npress F9\nopen GROWERCONTRACT\ngo BQ\nenter 3001\n"
                         "click Receiving\nexpect ND:1 = 900\n"),
            "");
}

TEST_F(seed_plant, charges_for_cleaning_as_before_when_a_sheet_is_taken_up_again) {
  const std::string find = "go PN\nenter P501\nexpect @ = Select:\n";
  EXPECT_EQ(
      company.play("open PROCESS\nenter 1\ngo NA\nenter RUSK\ngo IF:1\nenter ALF301.A25 | 1000\ngo QT:1\n"
                   "enter 900\nclick Charges\ngo TG\ntype Y\ngo DT\nenter 12012026\ngo CR\nenter 4040.20\n" +
                   filed + find + undone("V") + find + undone("U") + find +
                   "click Charges\nexpect DT = 12012026\nexpect CR = 4040.20\nexpect DR = 1100\n"),
      "");
  EXPECT_EQ(company.check(), "");
}

TEST_F(seed_plant, asks_before_growers_are_charged_in_a_closed_month) {
  ASSERT_TRUE(set_period(company.open(), date_text_to_day("06012026"), 0));
  company.close();
  EXPECT_EQ(company.play("open PROCESS\nenter 1\ngo NA\nenter RUSK\ngo IF:1\nenter ALF301.A25 | 1000\ngo "
                         "QT:1\nenter 900\nclick Charges\n"
                         "go TG\ntype Y\ngo DT\nenter 01152020\npress F10\nmessage outside current period\n"
                         "answer N\nexpect at DT\npress F10\nmessage outside current period\nanswer Y\n"
                         "expect DE empty\n"),
            "");
}

// With the button of its field. Nothing is picked from the list.
TEST_F(seed_plant, keeps_the_seed_of_a_line_when_somebody_only_looks_at_the_list) {
  const std::string looked = "press Ctrl+Down Esc\nexpect ";
  EXPECT_EQ(company.play("open PROCESS\nenter 1\ngo IF:1\nenter ALF301.A25 | 10\ngo IF:1\n" + looked +
                         "IF:1 = ALF301.A25\npress F6 F9\nopen BLEND\ngo IF:1\nenter ALF301.A25\n" +
                         "go IF:1\n" + looked + "IF:1 = ALF301.A25\npress F6 F9\nopen NV\nenter OTTO\n" +
                         "go QO:1\nenter 5 | ALF301.A25\ngo IN:1\n" + looked +
                         "IN:1 = ALF301.A25\npress F10\nexpect NA empty\n"),
            "");
}

// 100 of 110 pounds were sold at 2.15 before the sheet that made them was filed. They have cost 1.60.
TEST_F(seed_plant, makes_what_was_sold_before) {
  const std::string sheet = "open PROCESS\ngo PN\nenter P501\nexpect @ = Select:\n",
                    lot = "open LOTCOST\nenter ALF301.K1\n",
                    variance = "press F9\nopen GL\nenter 5300\nexpect BALANCE ";
  EXPECT_EQ(company.play("pass Prebuy\npass this season\npass add it now | Y\npass exceed | Y\n"
                         "open VB\nenter BASIN | K-1 | 10 | ALF301.K1\npress F10\nexpect NM empty\npress F9\n"
                         "open NV\nenter RUSK\ngo QO:1\nenter 110 | ALF301.K1\npress F10\nexpect NA empty\n"
                         "press F9\nopen PROCESS\nenter 1,K\ngo IF:1\nenter ALF301.A25 | 110\ngo IT:1\n"
                         "enter ALF301.K1 | 110\npress F10\nexpect IF:1 empty\npress F9\n" +
                             lot + "expect ALL = 16.00\n" + variance + "= -55.00\npress F9\n" + sheet +
                             undone("V") + "press F9\n" + lot + "expect ALL = -215.00\n" + variance +
                             "empty\npress F9\n" + sheet + undone("U") + "press F9\n" + lot +
                             "expect ALL = 16.00\n",
                         "IRIS"),
            "");
  EXPECT_EQ(company.check(), "");
}

// 0.13 an ounce is 2.08 a pound. Tasks last as long as they are told, also where nobody notes the time of
// day.
TEST_F(seed_plant, moves_a_lot_at_its_new_cost_whatever_the_units) {
  EXPECT_EQ(company.play("open PROCESS\nenter 7\ngo IF:1\nenter ALF301.A26 | 100\ngo U1:1\nenter O\n"
                         "expect QF:1 = 1600\ngo AF:1\nenter 0.13\nmessage Adjust cost of TO\nanswer Y\n"
                         "expect AT:1 = 2.0800\nclick Work\ngo TL:1\nenter Sweep | 130\nexpect TMH = 1.50\n"),
            "");
}

// A copy is cleaned, and charged, on days of its own. What it is stays: a template that was worked by too,
// and loads of which cleaning takes 5 %. Loads whose lot was repeated from the first are corrected with it.
TEST_F(seed_plant, copies_what_a_sheet_is_and_not_when_it_was) {
  EXPECT_EQ(
      company.play(
          "pass add it now | Y\npass Copy this record | Y\nopen RECEIVER\ngo IT:1\nenter WHT88.W3\n"
          "enter 10000 | 4000 | 12000 | 4000\ngo FL\nenter F\ngo CP\nenter 5\ngo IT:1\nenter WHT88.W4\n"
          "expect IT:2 = WHT88.W4\npress Alt+F10\nexpect PN = R702\nexpect FL = F\npress F10\n"
          "expect GW:1 empty\npress F9\n" +
          lot_is("WHT88.W4", "26600.0000", "") +
          "open PROCESS\nenter 1,K\ngo FL\nenter 5\ngo SD\nenter 12012020\ngo IF:1\n"
          "enter ALF301.A25 | 1000\ngo IT:1\nenter ALF301.A31 | 900\nclick Charges\ngo DT\nenter 12012020\n"
          "press Alt+F10\nexpect PN = P502\nexpect FL = 5\nexpect SD empty\n"
          "press F9\nmessage Abandon\nanswer Y\n" +
          lot_is("ALF301.A31", "900.0000", "1.7778")),
      "");
  EXPECT_EQ(company.check(), "");
}

// A pound of it costs 0.1420, of which 56 would be 7.9520.
TEST_F(seed_plant, finds_the_cost_of_a_bushel_again) {
  EXPECT_EQ(company.play("pass add it now | Y\nopen PROCESS\nenter H\ngo IF:1\nenter RYE7.R9 | 100\n"
                         "expect AF:1 = 7.9500\ngo U1:1\nenter L\nexpect AF:1 = 0.1420\ngo U1:1\nenter B\n"
                         "expect QF:1 = 100\nexpect AF:1 = 7.9500\ngo IT:1\nenter ALF301.N1\n"
                         "expect AT:1 = 0.1420\ngo U2:1\nenter B\nexpect AT:1 = 8.5179\n"
                         "go AF:1\nenter 5.60\ngo U1:1\nenter L\nexpect AF:1 = 0.1000\n"),
            "");
}

// Old templates have services on the account of the stock.
TEST_F(seed_plant, books_the_services_of_a_template_as_costs) {
  EXPECT_EQ(company.play("open PROCESS\nenter 1\ngo TN\nenter TREATED\ngo FL\nenter 3,5\ngo IF:1\n"
                         "enter ALF301.A25 | 1000 | TREAT | 1000\nclick Accounts\ngo G2:2\nenter 1210\n" +
                         filed + "go TN\nenter TREATED\nexpect G2:1 = 1210\nexpect G2:2 = 5040\n"),
            "");
}

TEST_F(seed_plant, keeps_the_lots_of_a_template_apart) {
  EXPECT_EQ(company.play("open PROCESS\nenter 1\ngo TN\nenter TWO\ngo FL\nenter 5\ngo IF:1\n"
                         "enter ALF301.A25 | 100 | ALF301.A27 | 50\ngo IT:1\n"
                         "enter ALF301.A26 | 90 | ALF301.A28 | 40\n" +
                         filed +
                         "go TN\nenter TWO\nexpect QF:1 = 100\nexpect IF:2 = ALF301.A27\n"
                         "expect XF:2 = 86.00\nexpect QT:1 empty\nexpect IT:2 = ALF301.A28\n"
                         "go QF:1\nenter 70\ngo QF:1\npress Ctrl+A Backspace Enter\nexpect QF:1 = 100\n"),
            "");
}

// What goes in is the template's until somebody names other seed. What he has told besides stays.
TEST_F(seed_plant, begins_anew_with_another_template_in_place_of_the_wrong_one) {
  const auto is_template = [](const std::string& name, const std::string& lot) {
    return "enter 1\ngo TN\nenter " + name + "\ngo FL\nenter 5\ngo IF:1\nenter " + lot +
           " | 100\ngo IT:1\nenter " + lot + " | 90\n" + filed;
  };
  EXPECT_EQ(
      company.play("open PROCESS\n" + is_template("ONE", "ALF301.A25") + is_template("TWO", "CLV12.C3") +
                   "go TN\nenter ONE\nexpect IF:1 = ALF301.A25\ngo TN\nenter TWO\n"
                   "expect IF:1 = CLV12.C3\nexpect IF:2 empty\nexpect IT:1 = CLV12.C3\n"
                   "expect DE = Clean, from blend template P502\ngo QF:1\nenter 70\ngo IT:1\n"
                   "enter CLV12.C1\ngo QT:1\nenter 60\ngo TN\nenter ONE\nexpect IF:1 = ALF301.A25\n"
                   "expect QF:1 = 70\nexpect IT:1 = CLV12.C1\nexpect QT:1 = 60\ngo IF:1\n"
                   "enter ALF301.A26\ngo TN\nenter TWO\nmessage TWO brings none\nanswer\n"
                   "expect IF:1 = ALF301.A26\npress F6\ngo QF:1\nenter 300\ngo TN\nenter ONE\n"
                   "expect QF:1 = 300\nexpect IF:2 empty\n"),
      "");
}

// Seed that counts as another variety from now on gets a lot there, with its number. Voided, that is empty.
TEST_F(seed_plant, makes_a_lot_like_the_one_that_went_in) {
  EXPECT_EQ(company.play("open PROCESS\nenter 8\ngo IF:1\nenter ALF301.A26 | 100\ngo IT:1\nenter BRM40\n"
                         "press Esc\npress F10\nmessage Move to lot #A26\nanswer Y\nexpect DE empty\n"
                         "press F9\n" +
                         lot_is("BRM40.A26", "100.0000", "2.6000") +
                         "open PROCESS\ngo PN\nenter P501\nexpect @ = Select:\n" + undone("V") +
                         "press F9\n" + lot_is("ALF301.A26", "28500.0000", "2.0500") +
                         "open LOT\nenter BRM40.A26\nexpect ONHAND empty\n"),
            "");
  // Of each line it is asked: the second was only left without its lot.
  EXPECT_EQ(
      company.play(
          "press F9\nopen PROCESS\nenter 1\ngo IF:1\nenter ALF301.A26 | 100\ngo IT:1\nenter CLV12\ngo QT:1\n"
          "enter 60\ngo IT:2\nenter RYE7\ngo QT:2\nenter 1\npress F10\nmessage Move to lot #A26\nanswer Y\n"
          "message Move to lot #A26\nanswer N\nmessage Lot number required\nanswer\n"
          "expect at IT:2\n"),
      "");
  EXPECT_EQ(company.check(), "");
}

// 1250 pounds for 50 packets: 350 of them are to come from another lot, and 600 when there turn out to be 60.
// What one packet holds is offered again.
TEST_F(seed_plant, composes_packets_of_what_was_in_the_first) {
  EXPECT_EQ(company.play(R"(pass add it now | Y
open COMPOSE
enter PLOT1.KIT
go QT:1
enter 50
go IF:1
enter PLOT1.P1
go IF:2
enter INOC4.2026
go QF:1
enter 900
expect IF:2 = PLOT1
expect QF:2 = 350
expect AF:2 empty
expect at IF:2
enter PLOT1.P1
expect AT:1 = 34.7500
go QT:1
enter 60
expect QF:1 = 900
expect QF:2 = 600
expect QF:3 = 60
click Work
go SW
enter 30
message Sample weight is too high
answer
go STM:1
enter 800 | 1000 | 30
expect ELT:1 = 1.50
expect PM = 40.0000
press F10
expect DE empty
go IT:1
enter PLOT1.KIT
expect QT:1 = 1
expect QF:1 = 15
enter 10
expect QF:2 = 100
expect QF:3 = 10
go IT:1
enter BRM40.B7
expect IF:1 empty
go PN
enter P501
message Abandon
answer Y
expect @ = Select:
go QF:3
enter 120
press F10
expect DE empty
go IT:1
enter PLOT1.KIT
expect QF:3 = 2)"),
            "");
  EXPECT_EQ(company.check(), "");
}

// 310 pounds of clover were the wrong seed: not as many bushels of wheat go in. Nor do as many as of the rye
// of which the first packets were made.
TEST_F(seed_plant, finds_how_much_of_the_right_component_goes_into_packets) {
  EXPECT_EQ(company.play("pass add it now | Y\nopen COMPOSE\ngo IT:1\nenter PLOT1.K1\ngo QT:1\nenter 31\n"
                         "go IF:1\nenter CLV12.C3\nexpect QF:1 = 310\ngo IF:1\nenter WHT88.W2\n"
                         "expect QF:1 = 38.75\ngo IF:1\nenter RYE7.R9\n" +
                         filed +
                         "go IT:1\nenter PLOT1.K2\ngo QT:1\nenter 20\nexpect QF:1 = 32.1429\ngo IF:1\n"
                         "enter WHT88.W2\nexpect QF:1 = 25\n"),
            "");
}

TEST_F(seed_plant, splits_off_no_more_of_a_component_than_its_lot_lacks) {
  EXPECT_EQ(company.play("open COMPOSE\nenter PLOT1.P1 | 40 | CLV12.C3 | 300\ngo QF:1\nenter 30\n"
                         "expect QF:2 = 270\ngo QF:1\nenter 200\nexpect QF:2 = 100\ngo QF:1\nenter 300\n"
                         "expect IF:2 empty\n"),
            "");
  // 40 bags were counted for 60 packets. These turn out to be 40: so the next 40 take no others, either.
  EXPECT_EQ(company.play("pass add it now | Y\nopen COMPOSE\nenter PLOT1.K1 | 60 | CLV12.C3\ngo IF:2\n"
                         "enter BAG50.24 | 40\nexpect QF:3 = 20\ngo QT:1\nenter 4\ngo QT:1\nenter 60\n"
                         "expect QF:3 = 20\ngo QT:1\nenter 40\n" +
                         filed + "enter PLOT1.K2 | 40\nexpect QF:2 = 40\nexpect IF:3 empty\n"),
            "");
}

// Packets of two kinds, for an acre and in bags of 25 pounds, are all made of the components: also when some
// of them turn out to be a mistake, before or after the sheet was filed. The next ones hold as much.
TEST_F(seed_plant, takes_what_all_packets_hold) {
  EXPECT_EQ(company.play("pass add it now | Y\nopen COMPOSE\ngo IT:1\nenter PLOT1.K1\ngo QT:1\nenter 56\n"
                         "go IF:1\nenter CLV12.C3\nexpect QF:1 = 560\ngo IT:2\nenter PLOT1.K3\ngo QT:2\n"
                         "enter 39\nexpect QF:1 = 950\ngo IT:3\nenter PLOT1.K4\ngo U2:3\nenter U\n"
                         "go QT:3\nenter 8\nexpect QF:1 = 1150\ngo IF:2\nenter INOC4.2026\n"
                         "expect QF:2 = 103\ngo IT:1\npress Ctrl+Delete\nexpect QT:1 = 39\n"
                         "expect QF:1 = 590\nexpect QF:2 = 47\n" +
                         filed +
                         "go IT:1\nenter PLOT1.K1\nexpect QF:1 = 10\nexpect QF:2 = 1\npress F6\n"
                         "go PN\nenter P501\nexpect @ = Select:\ngo IT:1\npress Ctrl+Delete\n"
                         "expect QT:1 = 8\nexpect QF:1 = 200\nexpect QF:2 = 8\n" +
                         filed +
                         // Somebody has weighed the clover for both kinds before he names the second.
                         "go IT:1\nenter PLOT1.K2\ngo U2:1\nenter A\ngo QT:1\nenter 56\ngo IF:1\n"
                         "enter CLV12.C3\ngo QF:1\n"
                         "enter 400\ngo IF:2\nenter CLV12.C3\ngo QF:2\nenter 550\ngo IF:3\n"
                         "press Ctrl+Delete\ngo IT:2\nenter PLOT1.K3\ngo QT:2\nenter 39\n"
                         "expect QF:1 = 400\nexpect QF:2 = 550\ngo QT:2\nenter 58\nexpect QF:1 = 400\n"
                         "expect QF:2 = 550\n" +
                         filed +
                         // Further packets of a filed sheet cost what all do, in the same classes.
                         "go PN\nenter P501\nexpect @ = Select:\ngo IT:2\nenter PLOT1.K5\nclick Accounts\n"
                         "expect CT:1 = Z\nexpect CT:2 = Z\npress F6\n"),
            "");
  EXPECT_EQ(company.check(), "");
}

// Packets for an acre turn out to be bags of 25 pounds, then of 10. Then the packet itself was the wrong one:
// the right one holds 50.
TEST_F(seed_plant, follows_the_packet_that_is_the_right_one) {
  EXPECT_EQ(company.play("pass add it now | Y\nopen COMPOSE\ngo IT:1\nenter PLOT1.K1\ngo QT:1\nenter 56\n"
                         "go IF:1\nenter CLV12.C3\nexpect QF:1 = 560\ngo U2:1\nenter U\n"
                         "expect QF:1 = 1400\ngo TH:1\n"
                         "enter 10LB BAG\nexpect QF:1 = 560\nexpect AT:1 = 17.9000\ngo IT:1\n"
                         "enter BRM40.B7\nexpect QF:1 = 2800\nexpect AT:1 = 89.5000\n"
                         // What was weighed is right for the larger bag that is named afterwards.
                         "go QF:1\nenter 5600\ngo TH:1\nenter 100LB BAG\nexpect QF:1 = 5600\n"),
            "");
  // Only the number of their lot was wrong: they are as large as before.
  EXPECT_EQ(company.play("pass add it now | Y\nopen COMPOSE\ngo IT:1\nenter PLOT1.K1\ngo U2:1\nenter U\n"
                         "go TH:1\nenter 10LB BAG\ngo QT:1\nenter 56\ngo IF:1\nenter CLV12.C3\ngo IT:1\n"
                         "enter PLOT1.K2\nexpect TH:1 = 10LB BAG\nexpect QF:1 = 560\n"),
            "");
}

// 100 pounds fill 4 bags of 25. They turn out to be 100 bags.
TEST_F(seed_plant, takes_one_bag_for_each_packet_also_when_packets_are_weighed) {
  EXPECT_EQ(company.play("pass add it now | Y\nopen COMPOSE\ngo IT:1\nenter PLOT1.K1\ngo U2:1\nenter L\n"
                         "go QT:1\nenter 100\ngo IF:1\nenter CLV12.C3\ngo IF:2\nenter BAG50.24\n"
                         "expect QF:2 = 4\ngo U2:1\nenter U\nexpect QF:2 = 4\ngo QT:1\nenter 100\n"
                         "expect QF:1 = 2500\nexpect QF:2 = 100\ngo U2:1\nenter L\nexpect QT:1 = 2500\n"
                         "expect QF:2 = 100\n"),
            "");
  // In place of the 1900 pounds that are to come from another lot
  EXPECT_EQ(company.play("pass add it now | Y\nopen COMPOSE\ngo IT:1\nenter PLOT1.K2\ngo U2:1\nenter U\n"
                         "go QT:1\nenter 100\ngo IF:1\nenter CLV12.C3 | 600\nexpect QF:2 = 1900\n"
                         "enter BAG50.24\nexpect QF:2 = 100\n"
                         // Somebody has counted the spare ones, too, before he names the right bag.
                         "go IF:3\nenter INDIAN.G1\ngo QF:3\nenter 120\ngo IF:3\nenter BAG50.24\n"
                         "expect QF:3 = 120\n"),
            "");
}

TEST_F(seed_plant, keeps_what_was_weighed_before_somebody_tells_how_many_packets_it_fills) {
  EXPECT_EQ(company.play("pass add it now | Y\nopen COMPOSE\ngo IT:1\nenter PLOT1.K1\ngo U2:1\nenter U\n"
                         "go IF:1\nenter CLV12.C3\ngo QF:1\nenter 300\ngo IF:2\nenter ALF301.A26\n"
                         "go QF:2\nenter 260\ngo TH:1\nenter 10LB BAG\nexpect QF:1 = 300\n"
                         "go QT:1\nenter 56\nexpect QF:1 = 300\nexpect QF:2 = 260\n"),
            "");
  // 500 pounds were typed as 50, into the wrong packet. The 20 bags were counted, too.
  EXPECT_EQ(company.play("open COMPOSE\ngo IT:1\nenter ALF301.A27 | 50\ngo IF:1\nenter CLV12.C3\ngo QF:1\n"
                         "enter 200\ngo IF:2\nenter ALF301.A26\ngo QF:2\nenter 300\ngo IF:3\n"
                         "enter BAG50.24\ngo QF:3\nenter 20\ngo QT:1\nenter 500\nexpect QF:1 = 200\n"
                         "expect QF:3 = 20\ngo IT:1\nenter PLOT1.P1\nexpect QF:2 = 300\nexpect QF:3 = 20\n"),
            "");
}

// 100 pounds were put into packets before dearer seed came into their lot. 900 more are made of that, too.
TEST_F(seed_plant, takes_more_components_at_what_they_cost_by_then) {
  const auto moved = [](const char* lot, const char* types, const char* pounds) {
    return std::string("open PROCESS\nenter ") + types + "\ngo IF:1\nenter " + lot + " | " + pounds +
           "\ngo IT:1\nenter ALF301.N1\ngo QT:1\nenter " + pounds + "\n" + filed + "press F9\n";
  };
  EXPECT_EQ(company.play("pass add it now | Y\n" + moved("ALF301.A25", "H", "200") +
                         "open COMPOSE\ngo IT:1\nenter PLOT1.K1\ngo U2:1\nenter L\ngo QT:1\nenter 100\n"
                         "go IF:1\nenter ALF301.N1\n" +
                         filed + "press F9\n" + moved("ALF301.A27", "H,K", "900") +
                         "open COMPOSE\ngo PN\nenter P502\nexpect @ = Select:\ngo QT:1\nenter 1000\n"
                         "expect AF:1 = 1.6972\ngo QT:1\nenter 100\nexpect AF:1 = 1.6000\n"),
            "");
}

// 10 bags of 50 pounds are made after 56 of them: neither 10 pounds nor 25,000.
TEST_F(seed_plant, counts_the_next_packets_as_the_first_ones) {
  EXPECT_EQ(company.play("pass add it now | Y\nopen COMPOSE\ngo IT:1\nenter CLV12.N1\ngo U2:1\nenter U\n"
                         "go QT:1\nenter 56\ngo IF:1\nenter CLV12.C3\nexpect QF:1 = 2800\n" +
                         filed +
                         "go IT:1\nenter CLV12.N1\nexpect U2:1 = U\nexpect QF:1 = 50\ngo QT:1\nenter 10\n"
                         "expect QF:1 = 500\ngo IT:1\nenter CLV12.N2\nexpect U2:1 = U\n"
                         "expect QF:1 = 500\npress F6\n"),
            "");
}

// 4,100 pounds fill 100 bags of 41 the next time, too: neither 99.63 nor 100.04.
TEST_F(seed_plant, offers_as_many_bags_as_weighed_packets_took_the_last_time) {
  const std::string packets = "go IT:1\nenter PLOT1.K1\ngo U2:1\nenter L\ngo TH:1\nenter 41LB BAG\n";
  EXPECT_EQ(company.play("pass add it now | Y\nopen COMPOSE\n" + packets +
                         "go QT:1\nenter 4100\ngo IF:1\nenter CLV12.C3\ngo IF:2\nenter BAG50.24\n"
                         "expect QF:2 = 100\n" +
                         filed + packets + "go QT:1\nenter 4100\nexpect QF:1 = 4100\nexpect QF:2 = 100\n"),
            "");
}

// Packets that were composed by mistake tell nothing any more: what the next ones were made of does.
TEST_F(seed_plant, offers_no_composition_of_a_packet_that_was_a_mistake) {
  const auto composed = [](const char* component) {
    return std::string("go IT:1\nenter PLOT1.KIT\ngo QT:1\nenter 10\ngo IF:1\nenter ") + component + "\n" +
           filed;
  };
  const std::string packet = "go IT:1\nenter PLOT1.KIT\n", sheet = "press F6\ngo PN\nenter P50";
  EXPECT_EQ(company.play("pass add it now | Y\npass Abandon | Y\npass used at its former cost\n"
                         "open COMPOSE\n" +
                         composed("ALF301.A25") + sheet + "1\nexpect @ = Select:\ngo IT:1\nenter BRM40.B7\n" +
                         filed + packet + "expect IF:1 empty\npress F6\n" + composed("CLV12.C3") + packet +
                         "expect IF:1 = CLV12\nexpect QF:1 = 10\n" + sheet + "2\nexpect @ = Select:\n" +
                         undone("V") + packet + "expect IF:1 empty\n"),
            "");
  EXPECT_EQ(company.check(), "");
}

// In January a load came, and its growers are charged, in last December.
TEST_F(seed_plant, takes_the_nearest_of_days_without_a_year) {
  EXPECT_EQ(company.play("today 01052027\npass add it now | Y\npass Abandon | Y\nopen PROCESS\ngo SD\n"
                         "enter 1230\nexpect SD = 12302026\nclick Charges\ngo DT\nenter 1231\n"
                         "expect DT = 12312026\npress F9\nopen RECEIVER\ngo IT:1\nenter WHT88.W3\n"
                         "go LD:1\nenter 1230\nexpect LD:1 = 12302026\n"),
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

// 17 for 1,7
TEST_F(seed_plant, hears_of_a_process_that_there_isnt) {
  EXPECT_EQ(
      company.play("open PROCESS\nenter 17\nmessage There is no process 17\nanswer\ngo PR\nenter 1,7,K,PKG\n"
                   "expect DE = Clean,Relocate"),
      "");
}

// What the books can't hold isn't filed.
TEST_F(seed_plant, refuses_figures_that_no_plant_has) {
  const auto refused = [](const std::string& why) {
    return "press F10\nmessage " + why +
           "\nanswer\nmessage Nothing was changed\nanswer\nexpect IF:1 = ALF301.A25\n";
  };
  EXPECT_EQ(
      company.play("open PROCESS\nenter 8\ngo IF:1\nenter ALF301.A25 | 99999999999999\n" +
                   refused("This quantity is too large") +
                   "go QF:1\nenter 900000000\ngo AF:1\nenter 99999\n" + refused("An amount is too large") +
                   "press F6 F9\n" + lot_is("ALF301.A25", "18400.0000", "1.6000")),
      "");
  EXPECT_EQ(company.check(), "");
}

TEST_F(seed_plant, finds_sheets_by_one_of_their_codes_by_packages_and_quantities) {
  std::string steps =
      "open PROCESS\nenter 1,K\ngo IF:1\nenter ALF301.A25 | 1000.5\npress F10\n"
      "message Nothing comes out\nanswer N\nexpect at QT:1\nenter 900\n" +
      filed + "enter 8\ngo IF:1\nenter ALF301.A26 | 1000\n" + filed;
  for (const auto& [field, sought, found] :
       std::initializer_list<std::array<const char*, 3>>{{"PR", "1", "P501"},
                                                         {"FH:1", "50LB BAG", "P502"},
                                                         {"FH:1", "BULK", "P501"},
                                                         {"QF:1", "1000.5", "P501"},
                                                         {"QF:1", "1000", "P502"}})
    steps += std::string("go ") + field + "\ntype " + sought + "\npress F4 F3\nexpect PN = " + found +
             "\npress F6\n";
  // Behind a number that none has
  steps +=
      "go PN\nenter P5015\npress F3\nmessage Abandon\nanswer Y\nexpect PN = P502\n"
      "press F10\nexpect @ = Add:\npress F9\n";
  // 9.5 percent are less than 14.2
  const std::string
      load = "go IT:1\nenter WHT88.W2\ngo GW:1\nenter 30000\ngo TW:1\nenter 10000\ngo MO:1\nenter ",
      received = "\npress F10\nexpect GC empty\n";
  steps += "open RECEIVER\n" + load + "9.5" + received + load + "14.2" + received +
           "go MO:1\npress F4\nmessage Search for\nanswer >9.6\npress F3\nexpect PN = R702\n";
  EXPECT_EQ(company.play(steps), "");
}

// 16000 pounds less 4000 are 200 bushels; cleaning 100 bushels is charged for 6000 pounds. Dry seed loses
// nothing: 1000 pounds are 16.6667 bushels, and not more than came.
TEST_F(seed_plant, weighs_in_pounds_what_is_kept_in_bushels) {
  EXPECT_EQ(company.play(
                "pass add it now | Y\nopen RECEIVER\ngo IT:1\nenter WHT88.W3\nenter 10000 | 4000\ngo U2:1\n"
                "enter B\nexpect QT:1 = 100\ngo GW:1\nenter 16000\nexpect QT:1 = 200\nexpect TC = 12000\n"
                "go DK:1\nenter 10\nexpect QT:1 = 180\nexpect TC = 10800\npress F10\nexpect GW:1 empty\n"
                "go IT:1\nenter WHT88.W3\nenter 5000 | 4000\ngo U2:1\nenter B\ngo MO:1\nenter 10\n"
                "expect QT:1 = 16.6667\npress F10\nexpect GW:1 empty\n"
                "press F9\nopen PROCESS\nenter 1\ngo IF:1\nenter WHT88.W2 | 100\ngo QT:1\nenter 90\n"
                "click Charges\nexpect TI = 6000\nexpect CL = 5400\nexpect CC:1 = 210.00\n"),
            "");
}

// Wheat is kept in bushels, but this lot was weighed: so are its screenings.
TEST_F(seed_plant, keeps_a_further_lot_in_the_unit_of_the_first) {
  EXPECT_EQ(
      company.play("pass add it now | Y\nopen RECEIVER\ngo IT:1\nenter WHT88.W3 | 10000 | 4000\npress F10\n"
                   "expect GW:1 empty\npress F9\nopen PROCESS\nenter 1,K\ngo IF:1\nenter WHT88.W3\ngo IT:1\n"
                   "enter WHT88.W4 | 5500 | WHT88.SCR\nexpect U2:2 = L\n"),
      "");
}

TEST_F(seed_plant, repeats_the_lot_above_for_another_package) {
  EXPECT_EQ(company.play("open PROCESS\ngo IT:1\nenter ALF301.A26 | 100\nexpect at IT:2\ntype +\n"
                         "expect IT:2 = ALF301.A26"),
            "");
}

TEST_F(seed_plant, offers_the_companys_own_kinds_of_sheets) {
  EXPECT_EQ(
      company.play("open SEEDLISTS\ngo KIND:4\nenter RW; - rewashed\npress F10\nexpect menu\n"
                   "open PROCESS\nclick Work\ngo TY\npress Ctrl+Down\ntype RW\npress Enter\nexpect TY = RW"),
      "");
}

// What was deleted adds nothing to what comes out, nor does a refused item hold the sheet. Lots don't list
// voided sheets.
TEST_F(seed_plant, costs_follow_deleted_lines) {
  EXPECT_EQ(
      company.play("open PROCESS\nenter 1,K\ngo IF:1\nenter ALF301.A25 | 1000\ngo IT:1\nenter ALF301.A31\n"
                   "message add it now\nanswer Y\nenter 900\ngo IF:2\nenter ALF301.A26 | 500\n"
                   "expect AT:1 = 2.9167\ngo IF:2\npress Ctrl+Delete\nexpect AT:1 = 1.7778\n"
                   "go IT:2\nenter NOSUCH\nmessage Item not found\nanswer\npress Ctrl+Delete\n" +
                   filed + "press F9\n" + lot_is("ALF301.A31", "900.0000", "1.7778") +
                   "open PROCESS\ngo PN\nenter P501\nexpect @ = Select:\n" + undone("V") +
                   "press F9\nopen LOTCOST\nenter ALF301.A31\nexpect DOC:1 empty\n" +
                   // The third of two lots is made of both, until one turns out to have gone in by mistake.
                   "pass add it now | Y\nopen PROCESS\nenter H\ngo IF:1\nenter ALF301.A25 | 40\n"
                   "enter ALF301.A27 | 440\ngo IT:1\nenter ALF301.N1 | 70 | ALF301.N2 | 90\n"
                   "enter ALF301.N3 | 110\nexpect AT:3 = 1.7100\ngo IF:1\npress Ctrl+Delete\n"
                   "expect AT:3 = 1.7200\n"
                   // A third lot of two varieties costs what its own does.
                   "press F6\nenter H\ngo IF:1\nenter ALF301.A25 | 100 | CLV12.C3 | 50\ngo IT:1\n"
                   "enter ALF301.N1 | 60 | CLV12.N1 | 50 | ALF301.N2 | 30\nexpect AT:3 = 1.6000\n"
                   // The right lot goes in where the wrong one was deleted
                   "press F6\nenter H\ngo IF:1\nenter ALF301.A25 | 100\ngo IT:1\nenter ALF301.N1 | 90\n"
                   "expect AT:1 = 1.6000\ngo IF:1\npress Ctrl+Delete\nexpect AT:1 empty\ngo IF:1\n"
                   "enter ALF301.A26 | 100\nexpect AT:1 = 2.0500\n"
                   // What somebody has told stays
                   "go AT:1\nenter 2.50\ngo IF:1\npress Ctrl+Delete\nexpect AT:1 = 2.5000\n"),
      "");
  EXPECT_EQ(company.check(), "");
}

static std::string bought(const char* number, int pounds, const char* price) {
  return "enter BASIN | " + std::string(number) + " | " + std::to_string(pounds) +
         " | ALF301.K1\ngo UP:1\nenter " + price + "\npress F10\nexpect NM empty\n";
}
const std::string without_standard =
    "pass add it now | Y\nopen INVENTORY\nenter ALF301\nclick Details\ngo STDCOST\n"
    "press Delete Enter F10\npress F9\n";

// 500 pounds at 2.00 were cleaned before others came at 3.00. Their quantity was mistyped, or their lot.
TEST_F(seed_plant, takes_the_right_seed_at_what_it_cost_when_the_sheet_was_filed) {
  for (const char* mistyped : {"ALF301.K1 | 50", "ALF301.A26 | 500"}) {
    SCOPED_TRACE(mistyped);
    sample_company corrected("seed");
    EXPECT_EQ(corrected.play(without_standard + "open VB\n" + bought("K-1", 1000, "2.00") +
                             "press F9\nopen PROCESS\nenter 1\ngo IF:1\nenter " + mistyped +
                             "\ngo IT:1\nenter ALF301.K2 | 450\n" + filed + "press F9\nopen VB\n" +
                             bought("K-2", 1000, "3.00") +
                             "press F9\nopen PROCESS\ngo PN\nenter P501\nexpect @ = Select:\ngo IF:1\n"
                             "enter ALF301.K1 | 500\nexpect AF:1 = 2.0000\n" +
                             filed + "press F9\nopen LOTCOST\nenter ALF301.K1\nexpect ALL = 4000.00\n" +
                             "go LOT\nenter ALF301.K2\nexpect ALL = 900.00\n"),
              "");
    EXPECT_EQ(corrected.check(), "");
  }
}

// They were cleaned out of the right lot while they still stood in another one, and cost nothing there.
TEST_F(seed_plant, tells_that_seed_was_used_before_it_was_put_into_the_right_lot) {
  EXPECT_EQ(company.play("pass add it now | Y\npass exceed | Y\nopen PROCESS\nenter 8\ngo IF:1\n"
                         "enter ALF301.A26 | 500\ngo IT:1\nenter ALF301.K2\n" +
                         filed + "enter 1\ngo IF:1\nenter ALF301.K1 | 500\ngo IT:1\nenter ALF301.K3 | 450\n" +
                         filed +
                         "go PN\nenter P501\nexpect @ = Select:\ngo IT:1\nenter ALF301.K1\npress F10\n"
                         "message Seed of ALF301.K1 was used at its former cost\nanswer\nexpect DE empty\n"
                         "press F9\nopen LOTCOST\nenter ALF301.K1\npress F7\nmessage Sheet P502\nanswer Y\n"
                         "go LOT\nenter ALF301.K3\nexpect ALL = 922.50\n"),
            "");
  EXPECT_EQ(company.check(), "");
}

// 1000 pounds at 2.00 were cleaned, and then the last 100 of the lot, at 3.00, too.
TEST_F(seed_plant, leaves_no_worth_in_a_lot_when_the_sheet_takes_the_rest) {
  EXPECT_EQ(
      company.play(without_standard + "open VB\n" + bought("K-1", 1000, "2.00") +
                   "press F9\nopen PROCESS\nenter 1,K\ngo IF:1\nenter ALF301.K1 | 1000\ngo IT:1\n"
                   "enter ALF301.K2 | 900\n" +
                   filed + "press F9\nopen VB\n" + bought("K-2", 100, "3.00") +
                   "press F9\nopen PROCESS\ngo PN\nenter P501\nexpect @ = Select:\ngo QF:1\nenter 1100\n"
                   "expect AF:1 = 2.0909\n" +
                   filed +
                   "press F9\nopen LOTCOST\nenter ALF301.K1\nexpect ALL empty\ngo LOT\nenter ALF301.K2\n"
                   "expect ALL = 2300.00\n"),
      "");
  // What somebody has told that it costs goes on costing that.
  EXPECT_EQ(company.play("pass add it now | Y\nopen PROCESS\nenter 1\ngo IF:1\nenter CLV12.C3 | 40\ngo AF:1\n"
                         "enter 2.71\ngo IT:1\nenter CLV12.K5 | 40\npress F10\n"
                         "message CLV12.C3 was taken at another cost than it has\nanswer\nexpect DE empty\n"
                         "go PN\nenter P502\nexpect @ = Select:\ngo QF:1\nenter 53\nexpect AF:1 = 2.7100\n"
                         "press F8\nmessage or delete\nanswer D\nexpect @ = Add:\n"),
            "");
  // The rest that was taken at 160.00, 300 pounds, is that also when the sheet is un-voided after more came.
  const std::string sheet = "enter 1,K\ngo IF:1\nenter ", find = "go PN\nenter P503\nexpect @ = Select:\n";
  EXPECT_EQ(
      company.play("pass add it now | Y\npass used at its former cost\nopen PROCESS\n" + sheet +
                   "ALF301.A25 | 100\ngo IT:1\nenter ALF301.K3 | 300\n" + filed + sheet +
                   "ALF301.K3 | 300\ngo IT:1\nenter ALF301.K4 | 300\n" + filed + sheet +
                   "ALF301.A25 | 100\ngo IT:1\nenter ALF301.K3 | 100\n" + filed + find + undone("V") + find +
                   undone("U") + "press F9\nopen LOTCOST\nenter ALF301.K3\nexpect ALL = 160.00\n"),
      "");
  EXPECT_EQ(company.check(), "");
}

// While the sheet is typed, somebody mends the price of what lies in the lot that it fills: from 3.00
// to 4.00, and then to 5.00.
TEST_F(seed_plant, fills_a_lot_at_the_cost_that_it_has_when_the_sheet_is_filed) {
  const auto bought = [](const char* line, const char* price) {
    return "enter BASIN | " + std::string(line) + "\ngo UP:1\nenter " + price +
           "\npress F10\nexpect NM empty\n";
  };
  const auto mended = [](const char* price) {
    return "open VB\ngo VB\nenter 6002\nexpect @ = Select:\ngo UP:1\nenter " + std::string(price) +
           "\npress F10\nexpect NM empty\npress F9\nexpect screen PROCESS\n";
  };
  const std::string cleaned =
      "go PR\nenter 1\ngo IF:1\nenter ALF301.K1 | 20\ngo IT:1\nenter ALF301.K2 | 20\n";
  EXPECT_EQ(company.play("pass add it now | Y\npass used at its former cost\nopen INVENTORY\nenter ALF301\n"
                         "click Details\ngo STDCOST\npress Delete Enter F10\npress F9\nopen VB\n" +
                         bought("K-1 | 100 | ALF301.K1", "2.00") + bought("K-2 | 40 | ALF301.K2", "3.00") +
                         "press F9\nopen PROCESS\n" + cleaned + "expect AT:1 = 3.0000\n" + mended("4.00") +
                         filed + "go PN\nenter P501\nexpect AT:1 = 4.0000\npress F6\n" +
                         // What somebody has told stays
                         cleaned + "go AT:1\nenter 2.50\n" + mended("5.00") + filed +
                         "press F9\nopen LOTCOST\nenter ALF301.K2\nexpect ALL = 330.00\n"),
            "");
  EXPECT_EQ(company.check(), "");
}

// What is owed for cleaning is owed by somebody.
TEST_F(seed_plant, charges_and_hours_follow_deleted_lines) {
  EXPECT_EQ(
      company.play("open PROCESS\nenter 1\ngo IF:1\nenter ALF301.A25 | 1000\ngo QT:1\nenter 900\nclick "
                   "Charges\nexpect TC = 35.00\n"
                   "go TG\ntype Y\npress F10\nmessage Customer is required\nanswer\nexpect at NA\n"
                   "go PR\ntype 8\npress F11\nexpect @ = Select:\nexpect TC empty\ngo PR\nenter 1\n"
                   "press F6\nenter 1\ngo IF:1\nenter ALF301.A25 | 1000\nclick Charges\n"
                   "go CD:1\npress Ctrl+Delete\nexpect TC empty\nclick Work\ngo LH:1\nenter 130\ngo LH:2\n"
                   "enter 100\nexpect TMH = 2.50\ngo LH:1\npress Ctrl+Delete\nexpect TMH = 1.00\n"),
      "");
}

// A cost that has changed since doesn't change what a sheet took, and what it took doesn't change the lot
// again.
TEST_F(seed_plant, files_a_sheet_again_without_moving_a_cent) {
  const std::string bought_dearer =
                        "open VB\nenter BASIN | Z-1\ngo QO:1\nenter 5000 | ALF301.A25\ngo UP:1\nenter 3.00\n"
                        "press F10\nexpect NM empty\npress F9\n",
                    costs = lot_is("ALF301.A25", "13400.0000", "1.8052") +  // 8400 at 1.60 and 5000 at 2.15
                            lot_is("ALF301.A26", "37700.0000", "1.9741");   // 28500 at 2.05 and 15999.72 more
  EXPECT_EQ(
      company.play("open PROCESS\nenter 1,K\ngo IF:1\nenter ALF301.A25 | 10000\ngo IT:1\nenter ALF301.A26\n"
                   "go QT:1\nenter 9200\n" +
                   filed + "press F9\n" + bought_dearer + costs +
                   "open PROCESS\ngo PN\nenter P501\ngo DE\nenter Cleaned in March\n" + filed + "press F9\n" +
                   costs),
      "");
  EXPECT_EQ(company.check(), "");
}

TEST_F(seed_plant, keeps_what_was_told_to_come_out_when_another_quantity_went_in) {
  EXPECT_EQ(company.play("open PROCESS\nenter 8\ngo IF:1\nenter ALF301.A26 | 500\ngo QT:1\nenter 50\n"
                         "go QF:1\nenter 70\nexpect QT:1 = 50\n"),
            "");
}

// A new lot costs what went into it, also where nobody has asked to spread that, and where its cost is told
// last. Of a copied sheet costs are spread anew.
TEST_F(seed_plant, gives_what_comes_out_the_cost_of_what_went_in) {
  EXPECT_EQ(
      company.play(
          "pass add it now | Y\nopen PROCESS\nenter 1\ngo IF:1\nenter ALF301.A25 | 1000\ngo IT:1\n"
          "enter ALF301.A31 | 850\nenter ALF301.SCR | 50\nexpect XT:1 = 1360.00\nexpect XT:2 = 80.00\n" +
          filed +
          "enter 8\ngo IF:1\nenter WHT88.W3 | 100\ngo AF:1\nenter 0.15\nexpect AT:1 = 0.1500\n"
          "press F6\n"
          "enter 1,K\ngo IF:1\nenter ALF301.A25 | 1000\ngo IT:1\nenter ALF301.A26 | 920\n"
          "expect AT:1 = 1.7391\npress Alt+F10\nmessage Copy this record\nanswer Y\nexpect @ = Add:\n"
          "expect AT:1 = 1.7391\n"),
      "");
}

// It costs nothing yet, as nobody knows its price. What comes out has cost what the other lot did.
TEST_F(seed_plant, gives_what_comes_out_the_cost_of_all_lots_also_when_the_first_has_none) {
  EXPECT_EQ(
      company.play("pass add it now | Y\nopen PROCESS\nenter 1\ngo IF:1\nenter ALF301.A25 | 100\ngo AF:1\n"
                   "enter 0\ngo IF:2\nenter ALF301.A26 | 900\ngo AF:2\nenter 2\ngo IT:1\n"
                   "enter ALF301.N1\ngo QT:1\nenter 900\nexpect AT:1 = 1.8000\n"),
      "");
}

// 84 bushels of rye came out of 149 pounds of clover by mistake. The next ones cost what rye does; and so do
// those that are put back where all was sold.
TEST_F(seed_plant, forgets_what_seed_has_cost_that_never_came_into_a_lot) {
  const std::string mistake = "enter D\ngo IF:1\nenter CLV12.C3 | 149\ngo IT:1\nenter ",
                    corrected = " | 84\n" + filed + "go PN\nenter P50";
  EXPECT_EQ(company.play("pass add it now | Y\nopen PROCESS\n" + mistake + "RYE7.N1" + corrected +
                         "1\nexpect @ = Select:\ngo IT:1\nenter CLV12.N1\n" + filed +
                         "enter 1\ngo IF:1\nenter RYE7.R9 | 100\ngo IT:1\nenter RYE7.N1 | 95\n"
                         "expect AT:1 = 7.9500\npress F6\nenter 5\ngo IF:1\nenter RYE7.R8 | 240\n" +
                         filed + mistake + "RYE7.R8" + corrected + "3\nexpect @ = Select:\n" + undone("V") +
                         "press F9\nopen LOT\nenter RYE7.R8\nexpect ONHAND empty\nexpect COST = 7.5000\n"),
            "");
  EXPECT_EQ(company.check(), "");
}

// Ten bushels of a lot that was said to cost 6.25 were sold before any came. What was then bought was another
// lot's, and tells nothing of the next ten.
TEST_F(seed_plant, keeps_what_a_lot_was_said_to_cost_when_a_purchase_was_not_for_it) {
  const std::string invoiced =
                        "open NV\nenter LINDEN\ngo QO:1\nenter 10 | RYE7.N1\npress F10\nexpect NA empty\n",
                    purchased = "press F10\nexpect NM empty\n";
  EXPECT_EQ(company.play(
                "pass add it now | Y\npass Quantity on Hand\npass its former cost\nopen PROCESS\nenter D\n"
                "go IT:1\nenter RYE7.N1\npress F6\npress F9\nopen LOT\nenter RYE7.N1\ngo COST\nenter 6.25\n"
                "press F10\npress F9\n" +
                invoiced + "press F9\nopen VB\nenter HOLM | X1\ngo QO:1\nenter 100 | RYE7.N1\n" +
                "go UP:1\nenter 9.00\n" + purchased +
                "go VB\nenter 6001\nexpect @ = Select:\ngo IN:1\nenter RYE7.R9\n" + purchased + "press F9\n" +
                invoiced + "press F9\n" + lot_is("RYE7.N1", "-20.0000", "6.2500")),
            "");
  EXPECT_EQ(company.check(), "");
}

TEST_F(seed_plant, gives_what_came_out_the_cost_of_the_lot_that_really_went_in) {
  EXPECT_EQ(company.play("pass add it now | Y\nopen PROCESS\nenter 1\ngo IF:1\nenter BRM40.B7 | 50\ngo IT:1\n"
                         "enter CLV12.W2 | 43\nexpect AT:1 = 2.4800\n" +
                         filed +
                         "go PN\nenter P501\nexpect @ = Select:\ngo IF:1\nenter BIGBLUE.N2\n"
                         "expect AT:1 = 8.6000\ngo AF:1\nenter 9.00\nexpect AT:1 = 9.0000\n" +
                         filed),
            "");
  EXPECT_EQ(company.check(), "");
}

// Two lots become one: 1000 pounds at 1.60 and 500 at 2.05 or, corrected, 1000 at 2.50.
TEST_F(seed_plant, gives_a_lot_that_several_were_put_into_the_cost_of_all_of_them) {
  EXPECT_EQ(
      company.play("pass add it now | Y\nopen PROCESS\nenter 8\ngo IF:1\nenter ALF301.A25 | 1000\n"
                   "enter ALF301.A26 | 500\ngo IT:2\npress Ctrl+Delete\ngo IT:1\nenter ALF301.N1 | 1500\n"
                   "expect AT:1 = 1.7500\ngo IT:2\nenter ALF301.N2 | 100\nexpect AT:1 = 1.6000\n"
                   "go IT:2\npress Ctrl+Delete\nexpect AT:1 = 1.7500\n" +
                   filed +
                   "go PN\nenter P501\nexpect @ = Select:\ngo QF:2\nenter 1000\nexpect AT:1 = 1.8250\n"
                   "go AF:2\nenter 2.50\nexpect AT:1 = 2.0500\n" +
                   filed),
      "");
  EXPECT_EQ(company.check(), "");
}

// K by mistake, on a new sheet and on a filed one. A cost that was typed stays.
TEST_F(seed_plant, takes_back_what_it_has_spread_over_all_lines) {
  const std::string spread = "go PR\nenter 3,K\nexpect AT:1 = 2.2588\nexpect AT:2 = 2.2588\n",
                    undone = "go PR\nenter 3\n", own = "expect AT:1 = 2.0500\nexpect AT:2 = 1.7900\n",
                    again = filed + "go PN\nenter P501\nexpect @ = Select:\n";
  EXPECT_EQ(
      company.play("pass add it now | Y\nopen PROCESS\nenter 3\ngo IF:1\nenter ALF301.A26 | 100\ngo IF:2\n"
                   "enter CLV12.C3 | 100\ngo IT:1\nenter ALF301.N1 | 90\ngo IT:2\nenter CLV12.N2 | 80\n" +
                   own + spread + undone + own + spread + again + undone + own + spread +
                   "go AT:1\nenter 2.00\nexpect AT:2 = 2.5500\n" + undone +
                   "expect AT:1 = 2.0000\nexpect AT:2 = 1.7900\nclick Accounts\ngo CT:2\nenter Z,K\n"
                   "expect AT:2 = 4.8000\ngo CT:2\nenter Z\nexpect AT:2 = 1.7900\nclick Seed\n" +
                   again),
      "");
  EXPECT_EQ(company.check(), "");
}

// 5 pounds have 6 cents of the 12.40 for bags in them, and 900 pounds 11.16.
TEST_F(seed_plant, makes_up_the_cost_of_many_pounds_that_were_few_as_the_lots) {
  EXPECT_EQ(company.play("pass add it now | Y\nopen PROCESS\nenter 1,K\ngo IF:1\nenter ALF301.A25 | 1000\n"
                         "enter BAG50.24 | 20\ngo IT:1\nenter ALF301.A31 | 1000\n" +
                         filed + "enter 8\ngo IF:1\nenter ALF301.A31 | 5\n" + filed +
                         "go PN\nenter P502\nexpect @ = Select:\ngo QF:1\nenter 900\ngo IT:1\n"
                         "enter ALF301.A26\nexpect QT:1 = 900\n" +
                         filed),
            "");
  const int db = company.open();
  const seed_goods bagged(index_cursor(db, lot::table, lot::index::number).is("A31").first(), db);
  EXPECT_EQ(worth_of_stock(bagged)[cost_category::packaging], 124);
}

// The accounts don't hear of it, so the seed takes the 1600.00 along that it was worth: then, from a line
// that is posted, nothing.
TEST_F(seed_plant, keeps_lots_worth_what_the_books_say_when_a_move_isnt_posted) {
  const std::string moved =
                        "go IF:1\nenter ALF301.A25 | 1000\ngo IT:1\nenter ALF301.A26\ngo QT:1\nenter 900\n",
                    worth = "press F9\nopen LOTCOST\nenter ALF301.A26\nexpect ALL = 60025.00\npress F9\n";
  EXPECT_EQ(
      company.play("open PROCESS\nenter 1,T\n" + moved + filed + "go PN\nenter P501\ngo DE\nenter Again\n" +
                   filed + worth + "open PROCESS\nenter 1\n" + moved + "click Accounts\ngo CT:1\nenter T\n" +
                   filed + worth),
      "");
  // It was to be posted after all: 900 pounds at 2.05.
  const std::string was_counted_today = "pass used at its former cost\n";
  EXPECT_EQ(company.play(was_counted_today +
                         "open PROCESS\ngo PN\nenter P501\nexpect @ = Select:\ngo PR\nenter 1\n" + filed +
                         "press F9\nopen LOTCOST\nenter ALF301.A26\nexpect ALL = 60270.00\npress F9\n"),
            "");
  // Or not, at whatever cost that was.
  const std::string find = "open PROCESS\ngo PN\nenter P501\nexpect @ = Select:\n";
  EXPECT_EQ(company.play(was_counted_today + find + "go AF:1\nenter 4\n" + filed + "press F9\n" + find +
                         "go PR\nenter 1,T\n" + filed + worth),
            "");
  EXPECT_EQ(company.check(), "");
}

// A bag of corn for 116.50 weighs 50.6 pounds.
TEST_F(seed_plant, values_seed_that_comes_out_of_another_species_by_the_pound) {
  EXPECT_EQ(company.play("pass add it now | Y\nopen PROCESS\nenter 1\ngo IF:1\nenter CRN4210.4210-F | 10\n"
                         "go IT:1\nenter ALF301.N1\ngo QT:1\nenter 500\nexpect AT:1 = 2.3009\n"),
            "");
}

// 900 and 40 pounds at 2.1809 would be 2050.05.
TEST_F(seed_plant, shows_what_comes_out_to_the_cent_as_it_is_posted) {
  const std::string all = "expect XF:1 = 2050.00\nexpect XT:1 = 1962.76\nexpect XT:2 = 87.24\n";
  EXPECT_EQ(company.play("pass add it now | Y\nopen PROCESS\nenter 1,K\ngo IF:1\nenter ALF301.A26 | 1000\n"
                         "go IT:1\nenter ALF301.K1 | 900 | ALF301.SCR | 40\n" +
                         all + filed + "go PN\nenter P501\nexpect @ = Select:\n" + all),
            "");
}

// What comes back into its lot isn't made of the other lot that was meant on the next line.
TEST_F(seed_plant, lets_seed_that_comes_back_cost_the_same_when_another_line_is_put_right) {
  EXPECT_EQ(
      company.play("pass at another cost\nopen PROCESS\nenter D\ngo IF:1\nenter ALF301.A25 | 300\ngo IF:2\n"
                   "enter CLV12.C3 | 20\ngo QT:1\nenter 50\nexpect AT:1 = 1.6000\n" +
                   filed +
                   "go PN\nenter P501\nexpect @ = Select:\ngo IF:2\nenter ALF301.A27\n"
                   "expect IT:2 = ALF301.A27\nexpect AT:1 = 1.6000\n"),
      "");
}

// 700 bushels at 8.80 are 42000 pounds at 0.1467, or 6161.40.
TEST_F(seed_plant, spreads_costs_to_the_cent_also_when_a_filed_sheet_is_told_to) {
  EXPECT_EQ(
      company.play("pass add it now | Y\nopen PROCESS\nenter 8\ngo IF:1\nenter WHT88.W2 | 700\ngo IT:1\n"
                   "enter ALF301.M9\ngo TH:1\nenter 25LB BAG\n" +
                   filed + "go PN\nenter P501\nexpect @ = Select:\ngo PR\nenter 8,K\n" + filed +
                   "press F9\nopen LOTCOST\nenter ALF301.M9\nexpect ALL = 6160.00\n"),
      "");
  EXPECT_EQ(company.check(), "");
}

// Screenings are worth what they bring; the clean seed bears the rest of the 1600.00.
TEST_F(seed_plant, spreads_only_what_a_told_cost_leaves) {
  EXPECT_EQ(
      company.play("pass add it now | Y\nopen PROCESS\nenter 1,K\ngo IF:1\nenter ALF301.A25 | 1000\n"
                   "go IT:1\nenter ALF301.A26\ngo QT:1\nenter 800\ngo IT:2\nenter ALF301.SCR\ngo QT:2\n"
                   "enter 200\nexpect AT:1 = 1.6000\ngo AT:2\nenter 0.10\nexpect AT:1 = 1.9750\ngo QT:1\n"
                   "enter 790\nexpect AT:1 = 2.0000\nexpect AT:2 = 0.1000\npress F11\nexpect @ = Select:\n"
                   "go QF:1\nenter 1100\nexpect AT:1 = 2.2025\nexpect AT:2 = 0.1000\ngo AT:2\n"
                   "press Delete\npress Enter\nexpect AT:1 = 1.7778\nexpect AT:2 = 1.7778\ngo AT:1\nenter 2\n"
                   "expect AT:2 = 0.9000\ngo AT:2\nenter 1\nexpect AT:1 = 1.9747\n"
                   // Nobody shares the rest of a single line.
                   "press F6\ngo PR\nenter 1,K\ngo IF:1\nenter ALF301.A25 | 1000\ngo IT:1\n"
                   "enter ALF301.A26\ngo QT:1\nenter 800\ngo AT:1\nenter 0.80\ngo QF:1\nenter 1100\n"
                   "expect AT:1 = 0.8000\n"
                   // K was forgotten until the screenings had their cost.
                   "press F6\ngo PR\nenter 1\ngo IF:1\nenter ALF301.A25 | 1000\ngo IT:1\nenter ALF301.A26\n"
                   "go QT:1\nenter 800\ngo IT:2\nenter ALF301.SCR\ngo QT:2\nenter 200\ngo AT:2\nenter 0.10\n"
                   "go PR\nenter 1,K\nexpect AT:1 = 1.9750\nexpect AT:2 = 0.1000\n"),
      "");
}

// Of the 18400 pounds that are proposed 1000 are treated: 1000 come out, or 20 bags of 50 pounds, in whatever
// order that is told.
TEST_F(seed_plant, lets_as_much_come_out_as_went_in) {
  EXPECT_EQ(company.play("open PROCESS\nenter I\ngo IF:1\nenter ALF301.A25 | 1000\nexpect QT:1 = 1000\n"
                         "go U2:1\nenter U | 50LB BAG:WH2\nexpect QT:1 = 20\nexpect AT:1 = 80.0000\n"
                         "go QF:1\nenter 500\nexpect QT:1 = 10\ngo QT:1\nenter 9\ngo QF:1\nenter 510\n"
                         "expect QT:1 = 9\ngo IF:2\nenter ALF301.A26 | 1.2.5\nexpect QF:2 = 1.25\n"),
            "");
  // All that lies in one place is offered, and then what lies in the right one.
  EXPECT_EQ(company.play("open PROCESS\nenter 7\ngo IF:1\nenter ALF301.A26\nexpect QF:1 = 22500\ngo FLO:1\n"
                         "enter WH9\ngo FLO:1\nenter WH2\nexpect QF:1 = 6000\nexpect QT:1 = 6000\ngo "
                         "QF:1\nenter 400\ngo FLO:1\nenter WH1\n"
                         "expect QF:1 = 400\n"),
            "");
  EXPECT_EQ(company.play("open PROCESS\nenter 1\ngo NA\nenter RUSK\ngo IF:1\nenter ALF301.A26\n"
                         "expect TC = 787.50\ngo FLO:1\nenter WH2\nexpect TC = 210.00\ngo U1:1\nenter U\n"
                         "expect QF:1 = 120\ngo FH:1\nenter 25LB BAG\nexpect TC = 105.00\n"),
            "");
  // Other packages hold as much as came out of the first ones, unless somebody has counted them.
  EXPECT_EQ(
      company.play("open PROCESS\nenter 8\ngo IF:1\nenter ALF301.A26 | 500\ngo U2:1\nenter U | 25LB BAG\n"
                   "expect QT:1 = 20\ngo QT:1\nenter 19\ngo TH:1\nenter 50LB BAG\nexpect QT:1 = 19\n"
                   "press F6\nenter 7\ngo IF:1\nenter ALF301.A26 | 500\ngo U1:1\nenter U\ngo FH:1\n"
                   "enter 25LB BAG\nexpect QF:1 = 10\nexpect QT:1 = 250\n"),
      "");
  // It was moved, and not cleaned.
  EXPECT_EQ(company.play("open PROCESS\nenter 1\ngo IF:1\nenter ALF301.A25 | 100\nexpect QT:1 empty\ngo PR\n"
                         "enter 7\nexpect QT:1 = 100\nexpect XT:1 = 160.00\n"),
            "");
  // Also when a sheet is corrected that was filed: 21 bushels were moved, not 12.
  EXPECT_EQ(
      company.play(
          "pass add it now | Y\nopen PROCESS\nenter 7\ngo IF:1\nenter RYE7.R9 | 12\nexpect QT:1 = 12\n" +
          filed +
          "go PN\nenter P501\nexpect @ = Select:\ngo QF:1\nenter 21\nexpect QT:1 = 21\n"
          "go IF:1\nenter WHT88.W2\nexpect IT:1 = WHT88.W2\nexpect QT:1 = 21\n" +
          filed),
      "");
  // Seed that was cleaned once more without any loss is as much of another lot.
  EXPECT_EQ(
      company.play("pass add it now | Y\nopen PROCESS\nenter D\ngo IF:1\nenter ALF301.A25 | 300\ngo QT:1\n"
                   "enter 300\n" +
                   filed +
                   "go PN\nenter P502\nexpect @ = Select:\ngo IF:1\nenter ALF301.A26\n"
                   "expect IT:1 = ALF301.A26\nexpect QT:1 = 300\n" +
                   filed +
                   "enter H\ngo IT:1\nenter ALF301.H1\nexpect U2:1 = L\ngo IT:1\nenter RYE7.H1\n"
                   "expect U2:1 = B\n"),
      "");
  EXPECT_EQ(company.check(), "");
}

// Moved, dumped, repacked, cleaned: of what is dumped nothing comes out, of what is cleaned less than all.
TEST_F(seed_plant, lets_come_out_what_the_corrected_process_leaves) {
  EXPECT_EQ(company.play("open PROCESS\nenter 7\ngo IF:1\nenter ALF301.A26 | 1000 | CLV12.C3 | 500\n"
                         "go PR\nenter 5\nexpect IT:1 empty\nexpect QT:2 empty\n"
                         "go PR\nenter 8\nexpect IT:1 = ALF301.A26\nexpect QT:2 = 500\n"
                         "go PR\nenter 1\nexpect IT:2 = CLV12.C3\nexpect QT:2 empty\ngo IT:1\n"
                         "enter ALF301.A27 | 990\ngo PR\nenter 5\nexpect QT:1 = 990\nexpect IT:2 empty\n"),
            "");
  // Bags are moved, but repacking takes them.
  EXPECT_EQ(company.play("open PROCESS\nenter 7\ngo IF:1\nenter ALF301.A25 | 1000 | BAG50.24 | 20\n"
                         "expect QT:2 = 20\ngo PR\nenter 8\nexpect QT:1 = 1000\nexpect IT:2 empty\n"
                         "go PR\nenter 7\nexpect IT:2 = BAG50.24\nexpect QT:2 = 20\n"
                         "go PR\nenter E\nexpect IT:1 empty\nexpect IT:2 empty\n"),
            "");
  // Also on a filed sheet
  EXPECT_EQ(company.play("pass Abandon | Y\nopen PROCESS\nenter 8\ngo IF:1\n"
                         "enter BAG50.24 | 20 | ALF301.A25 | 1000\nexpect QT:2 = 1000\n" +
                         filed +
                         "go PN\nenter P501\nexpect @ = Select:\nexpect QT:2 = 1000\ngo PR\nenter 7\n"
                         "expect QT:1 = 20\nexpect QT:2 = 1000\ngo PR\nenter 5\nexpect IT:1 empty\n"
                         "expect IT:2 empty\n"),
            "");
  // It was filed as repacked, or the code was emptied before the right one was typed.
  EXPECT_EQ(
      company.play("pass Abandon | Y\nopen PROCESS\nenter 8\ngo IF:1\nenter ALF301.A25 | 1000\n" + filed +
                   "go PN\nenter P502\nexpect @ = Select:\ngo PR\nenter 1\nexpect QT:1 empty\npress F6\n"
                   "enter 7\ngo IF:1\nenter ALF301.A25 | 100\ngo PR\npress Delete Enter\ngo PR\nenter 1\n"
                   "expect IT:1 = ALF301.A25\nexpect QT:1 empty\n"),
      "");
  // Cleaned without any loss: that stays told when only the costs are to be spread.
  EXPECT_EQ(company.play("open PROCESS\nenter 1\ngo IF:1\nenter ALF301.A25 | 1000\ngo QT:1\nenter 1000\n"
                         "go PR\nenter 1,K\nexpect QT:1 = 1000\n"),
            "");
}

// It was begun in December: its goods move when it is finished, unless another day is told.
TEST_F(seed_plant, moves_the_goods_of_a_sheet_on_the_day_when_it_is_finished) {
  const std::string begun = "go IF:1\nenter ALF301.A26 | 100\ngo FL\nenter 3\n" + filed,
                    finish = "expect DA = 12282026\ngo FL\npress Backspace Enter\n";
  EXPECT_EQ(
      company.play("pass add it now | Y\ntoday 12282026\nopen PROCESS\nenter 7\n" + begun + "enter 7\n" +
                   begun + "enter 7\n" + begun + "close\ntoday 01042027\nopen PROCESS\ngo PN\nenter P501\n" +
                   finish + "expect DA = 01042027\n" + filed + "go PN\nenter P502\ngo FD\nenter 01022027\n" +
                   finish + "expect DA = 01022027\n" + filed +
                   "go PN\nenter P503\ngo DA\nenter 12312026\ngo FL\npress Backspace Enter\n"
                   "expect DA = 12312026\n" +
                   filed +
                   "close\n"
                   "today 12282026\nopen BLEND\ngo IT:1\nenter PLOT1.F1\n" +
                   begun + "close\ntoday 01042027\nopen BLEND\ngo PN\nenter B801\n" + finish +
                   "expect DA = 01042027\n"),
      "");
}

// Its labels are printed before the seed is cleaned.
TEST_F(seed_plant, names_the_lot_that_a_planned_sheet_will_make) {
  EXPECT_EQ(company.play("pass add it now | Y\nopen PROCESS\nenter 1\ngo FL\nenter 3\ngo IF:1\n"
                         "enter ALF301.A25 | 100\ngo IT:1\nenter ALF301.N1 | 90\n" +
                         filed + "press F2\nexpect IT:1 = ALF301.N1\n"),
            "");
}

// A lot that was picked by mistake is corrected on both sides, with what there is of it, and goes from both.
TEST_F(seed_plant, takes_back_what_a_wrong_lot_has_proposed) {
  EXPECT_EQ(
      company.play("open PROCESS\nenter 8\ngo IF:1\nenter ALF301.A25\nexpect QT:1 = 18400\ngo IF:1\n"
                   "enter ALF301.A28\nexpect QF:1 = 4000\nexpect IT:1 = ALF301.A28\nexpect XT:1 = 8400.00\n"
                   "go IF:2\nenter CLV12.C3\nexpect IT:2 = CLV12.C3\ngo IF:1\npress Ctrl+Delete\n"
                   "expect IT:1 = CLV12.C3\nexpect IT:2 empty\n"
                   // Also when it was to come out as another lot. The last one may be typed anew.
                   "pass add it now | Y\npress F6\nenter 7\ngo IF:1\nenter ALF301.A25 | 100\n"
                   "enter ALF301.A28 | 50\ngo IT:1\nenter ALF301.N1\ngo IF:1\npress Ctrl+Delete\n"
                   "expect IT:1 = ALF301.A28\nexpect IT:2 empty\ngo IT:1\nenter ALF301.N1\ngo IF:1\n"
                   "press Ctrl+Delete\nexpect IT:1 = ALF301.N1\n"),
      "");
}

// The lot that was to come out was typed on both sides. Only what goes in is corrected, or deleted.
TEST_F(seed_plant, keeps_the_lot_that_was_named_to_come_out_when_another_goes_in) {
  const std::string typed = "enter 1\ngo IT:1\nenter ALF301.A27 | 430\ngo IF:1\nenter ALF301.A27 | 500\n";
  EXPECT_EQ(company.play("open PROCESS\n" + typed +
                         "go IF:1\nenter ALF301.A25\nexpect IT:1 = ALF301.A27\nexpect QT:1 = 430\n" +
                         "press F10\nexpect IF:1 empty\ngo PR\n" + typed +
                         "go IF:1\npress Ctrl+Delete\nexpect IF:1 empty\nexpect IT:1 = ALF301.A27\n"),
            "");
}

// Twenty bags of 25 pounds were meant, whatever the lots are packed in.
TEST_F(seed_plant, takes_as_many_pounds_out_of_the_right_lot_as_were_told_for_a_wrong_one) {
  EXPECT_EQ(
      company.play("pass add it now | Y\nopen PROCESS\nenter 8\ngo IF:1\nenter ALF301.A25 | 20\ngo U1:1\n"
                   "enter U\nclick Seed\ngo FH:1\nenter 25LB BAG\ngo QF:1\nenter 20\ngo IF:1\n"
                   "enter ALF301.A26\nexpect FH:1 = 25LB BAG\nexpect QF:1 = 20\n"
                   "expect AF:1 = 51.2500\n"),
      "");
}

// ALF301-B is ALF301 under a store's own name: by that the next line is repeated, too.
TEST_F(seed_plant, calls_a_substitute_by_its_own_name) {
  EXPECT_EQ(company.play("open PROCESS\nenter 7\ngo IF:1\nenter ALF301-B.A26 | 100\n"
                         "expect IF:1 = ALF301-B.A26\nexpect IT:1 = ALF301-B.A26\ngo IT:2\ntype +\n"
                         "expect IT:2 = ALF301-B.A26\n"),
            "");
}

// Ten totes of 2000 pounds would go in as ten pounds.
TEST_F(seed_plant, tells_who_counts_packages_without_a_size) {
  const std::string in = "go IF:1\nenter ALF301.A26 | 10\ngo U1:1\nenter U\ngo ",
                    told = ":1\nenter TOTE 2000LB\nmessage each unit counts as 1 Lb\nanswer\n";
  EXPECT_EQ(company.play("open PROCESS\nenter 7\n" + in + "FH" + told + "open BLEND\n" + in + "FP" + told),
            "");
}

// The label of 300 pounds of clover was in question, not that of the brome.
TEST_F(seed_plant, writes_all_of_the_right_lot_down) {
  EXPECT_EQ(company.play("open PROCESS\nenter F\ngo IT:1\nenter BRM40.B7\nexpect QT:1 = 14200\ngo AT:1\n"
                         "enter -0.50\ngo IT:1\nenter CLV12.C1\nexpect QT:1 = 300\nexpect XT:1 = -150.00\n"),
            "");
  // Also when it was called cleaning first.
  EXPECT_EQ(
      company.play("open PROCESS\nenter 1\ngo IT:1\nenter CLV12.C1\ngo AT:1\nenter -0.50\ngo PR\n"
                   "press Ctrl+A\nenter F\nexpect QT:1 = 300\nexpect XT:1 = -150.00\n"
                   "go PR\npress Ctrl+A\nenter F\nexpect PR = F,MCA,S\n"  // else 300 pounds would come in
                   "go PR\npress Ctrl+A\nenter F,MCA\nexpect PR = F,MCA\n"),
      "");
  // Also when its price was told first.
  EXPECT_EQ(company.play("open PROCESS\nenter F\ngo AT:1\nenter -0.50\ngo IT:1\nenter CLV12.C1\n"
                         "expect QT:1 = 300\nexpect XT:1 = -150.00\n"),
            "");
}

TEST_F(seed_plant, keeps_a_price_that_was_typed_before_its_seed) {
  EXPECT_EQ(company.play("open RECEIVER\nclick Accounts\ngo AT:1\nenter 0.50\nclick Loads\ngo IT:1\n"
                         "enter ALF301\nclick Accounts\nexpect AT:1 = 0.5000\n"),
            "");
}

// It was no write-down: 900 pounds came out of 1000 at 1.60. Filed, its costs are those of seed.
TEST_F(seed_plant, costs_what_went_in_when_a_write_down_turns_out_to_be_cleaning) {
  const std::string find = "go PN\nenter P501\nexpect @ = Select:\n";
  EXPECT_EQ(company.play("pass add it now | Y\nopen PROCESS\ngo IT:1\nenter ALF301.A31\npress F6\nenter "
                         "F\ngo IF:1\nenter ALF301.A25 | 1000\n"
                         "go IT:1\nenter ALF301.A31\ngo QT:1\nenter 900\nexpect AT:1 empty\n" +
                         filed + find + "go PR\nenter 1\nexpect AT:1 = 1.6000\n" + filed + "press F9\n" +
                         lot_is("ALF301.A31", "900.0000", "1.6000") + "open PROCESS\n" + find +
                         "go PR\nenter F\nexpect AT:1 empty\n"),
            "");
  EXPECT_EQ(company.check(), "");
  const int db = company.open();
  index_cursor lots(db, lot::table, lot::index::number);
  const record_ptr lot(rcred(db, lots.is("A25").first()));
  EXPECT_EQ(text_in(lot.get(), lot::text::cost_market), "");
}

TEST_F(seed_plant, books_and_describes_a_sheet_by_its_corrected_codes) {
  ASSERT_TRUE(put_setting(company.open(), "RELOCATEGL", "5020"));
  company.close();
  EXPECT_EQ(
      company.play("open PROCESS\nenter 7\ngo IF:1\nenter ALF301.A25 | 100\nclick Accounts\n"
                   "expect G1:1 = 5020\nexpect G4:1 = 5020\ngo PR\nenter 8\nexpect DE = Repack\n"
                   "expect G1:1 = 5300\nexpect G4:1 = 5300\ngo G1:1\nenter 5020\ngo PR\nenter 1\n"
                   "expect G1:1 = 5020\ngo PR\nenter I\ngo CT:1\nexpect CT:1 = L\nenter L\ngo PR\nenter 8\n"
                   "expect CT:1 = L\n"),
      "");
}

// 7650 pounds at 1.79 are taken in two lines of half a cent each, and 650 pounds as 294.835 kilograms, which
// are a ten-thousandth less: empty lots are worth nothing. Nothing comes out.
TEST_F(seed_plant, dumps_all_of_a_lot_in_two_lines_or_another_unit) {
  EXPECT_EQ(
      company.play("open PROCESS\nenter 5\npress F10\nmessage Sheet has no lines\nanswer\ngo IF:1\n"
                   "enter CLV12.C3 | 4000.5\nenter CLV12.C3 | 3649.5\nenter INDIAN.G1\ngo U1:3\nenter K\n" +
                   filed),
      "");
  const int db = company.open();
  for (const char* number : {"C3", "G1"}) {
    const seed_goods emptied(index_cursor(db, lot::table, lot::index::number).is(number).first(), db);
    EXPECT_EQ(stock_of(emptied), 0) << number;
    EXPECT_EQ(total(worth_of_stock(emptied)), 0) << number;
  }
}

// Each station cleans, changes, voids and deletes by chance, all out of one lot into another. Without these
// sheets the lots are what they were, to the cent.
TEST_F(seed_plant, leaves_lots_as_they_were_when_three_stations_have_taken_all_back) {
  ASSERT_EQ(company.play(""), "");  // makes the administrator
  work_and_take_all_back(company, seed_cleaning);
  EXPECT_EQ(company.play(lot_is("ALF301.A25", "18400.0000", "1.6000") +
                         lot_is("ALF301.A26", "28500.0000", "2.0500")),
            "");
  EXPECT_EQ(company.check(), "");
}

// Killed while it holds the lot, in the midst of a filing.
TEST_F(seed_plant, of_a_station_that_dies_while_filing_leaves_whole_sheets_only) {
  std::string steps = "sign on ANNA secret\npass Filing broke off\nopen PROCESS\n";
  for (int n = 0; n < 200; ++n)
    steps += "enter 8\ngo IF:1\nenter ALF301.A26 | 10\ngo TH:1\nenter 25LB BAG:WH1\n" + filed;
  ASSERT_EQ(company.play("open PROCESS\npress F9\n"), "");
  const int db = company.open();
  const mlDMA lot = index_cursor(db, lot::table, lot::index::number).is("A26").first();
  for (int round = 0; round < 3; ++round) {
    ASSERT_TRUE(dies_filing(company, steps, lot, round * 300)) << "it was never seen filing";
    EXPECT_EQ(company.check(), "");
  }
}

// Types a wrong entry, takes it away again, and tells what stands there then.
static std::string mistyped(const std::string& field, const std::string& wrong, const std::string& usual) {
  return "go " + field + "\nenter " + wrong + "\ngo " + field + "\npress Ctrl+A Backspace Enter\nexpect " +
         field + " = " + usual + "\n";
}

TEST_F(seed_plant, has_the_usual_again_where_a_wrong_entry_was_emptied) {
  EXPECT_EQ(
      company.play(
          "open PROCESS\nenter 1\ngo NA\nenter RUSK\ngo IF:1\nenter ALF301.A25 | 1000\ngo IT:1\n"
          "enter ALF301.A26 | 900\nclick Charges\ngo SC\nenter 50\nclick Seed\n" +
          mistyped("FLO:1", "WH3", "WH1") + mistyped("FH:1", "25LB BAG", "BULK") +
          mistyped("TLO:1", "WH3", "WH1") + mistyped("U2:1", "B", "L") +
          "expect QT:1 = 900\ngo U2:1\nenter B\ngo QT:1\nenter 900\ngo U2:1\npress Ctrl+A Backspace Enter\n"
          "expect QT:1 = 900\nclick Accounts\n" +
          mistyped("G1:1", "5200", "5300") + mistyped("G3:1", "1200", "1210") + mistyped("CT:1", "S", "Z") +
          "click Charges\n" + mistyped("RA:1", "9.900", "3.500") + mistyped("RU:1", "1L", "100L") +
          mistyped("CW:1", "700", "1000") + mistyped("CC:1", "9.99", "35.00") +
          mistyped("GL:1", "4030", "4050") + mistyped("TI", "700", "1000") + mistyped("CL", "70", "900") +
          "go CD:3\nenter Extra work\ngo CW:3\nenter 1000\ngo RA:3\nenter 2.5\nexpect RU:3 = L\nexpect "
          "CC:3 = 2500.00\n"
          "go CC:3\nenter 0\nexpect DI = 50\ngo PR\nenter 8\ngo PR\nenter 1\nexpect SC = 50\nexpect CC:1 = "
          "35.00\n"
          "expect TC = 35.38\n" +
          filed +
          // What is moved comes out whole, where somebody has said, also after a slip of the process
          "enter 7\ngo IF:1\nenter ALF301.A26 | 1000\ngo TLO:1\nenter WH3\n" +
          mistyped("QT:1", "70", "1000") + mistyped("IT:1", "BRM40.B7", "ALF301.A26") +
          "go PR\nenter 5\nexpect IT:1 empty\ngo PR\nenter 7\nexpect TLO:1 = WH3\n" + filed +
          "enter 8\ngo IF:1\nenter ALF301.A26 | 1000\n" + mistyped("IT:1", "BRM40.B7", "ALF301.A26") + filed +
          "press F9\nopen RECEIVER\ngo IT:1\nenter WHT88.W2 | 52000 | 18000\ngo LD:1\nenter 12152026\n"
          "go GW:2\nenter 48600 | 17600\nexpect LD:2 = 12152026\ngo LD:1\nenter 12162026\n"
          "expect LD:2 = 12162026\n" +
          mistyped("QT:2", "333", "31000") + mistyped("U2:2", "B", "L") + "expect QT:2 = 31000\n" +
          mistyped("NW:2", "20000", "31000") + "expect TW:2 = 17600\n" +
          mistyped("IT:2", "BRM40.B7", "WHT88.W2") + "press F10\nexpect IT:1 empty\n"),
      "");
}

// A load went into the wrong bin, and had its net weight typed in the field of the next one. A sheet was
// filed with an inoculant in place of the corn that was treated.
TEST_F(seed_plant, puts_right_what_was_filed_by_mistake) {
  const std::string emptied = "press Ctrl+A Backspace Enter\n", opened = "\nexpect @ = Select:\n";
  EXPECT_EQ(company.play("pass Nothing comes out | Y\nopen RECEIVER\ngo IT:1\nenter WHT88.W2 | 900000 | "
                         "18000\ngo TLO:1\nenter BIN 9\n"
                         "go NW:2\nenter 20000\nexpect GW:2 = 20000\ngo NW:2\n" +
                         emptied + "expect GW:2 empty\ngo IT:2\n" + emptied + filed + "go PN\nenter R701" +
                         opened + "expect TLO:1 = BIN 9\ngo TLO:1\n" + emptied + "expect TLO:1 = WH2\n" +
                         filed + "press F9\nopen PROCESS\nenter I\ngo IF:1\nenter INOC4.2026 | 20\n" +
                         "enter TREAT | 20\ngo IT:1\nenter CRN4210.4210-R\n" + filed + "go PN\nenter P501" +
                         opened + "go IF:1\nenter CRN4210.4210-F\nexpect QT:1 = 20\n"),
            "");
}

// Until then it has posted nothing.
TEST_F(seed_plant, books_a_sheet_to_the_usual_department_once_it_is_finished) {
  ASSERT_TRUE(put_setting(company.open(), "DEFAULT CENTRE", ".10"));
  company.close();
  ASSERT_EQ(
      company.play("pass add it now | Y\nopen PROCESS\nenter 1\ngo IF:1\nenter ALF301.A25 | 500\ngo IT:1\n"
                   "enter ALF301.A31 | 430\ngo FL\nenter 3\n" +
                   filed + "press F2\ngo FL\npress Ctrl+A Backspace Enter\n" + filed),
      "");
  const int db = company.open();
  const record_ptr sheet(
      rcred(db, index_cursor(db, process::table, process::index::number).is("P501").first())),
      entry(rcred(db, occ_value(sheet.get(), process::value::entry, 1))),
      journal(rcred(db, occ_value(entry.get(), seed_entry::value::journal, 1)));
  EXPECT_NE(occ_value(journal.get(), tj::value::centre_1, 1), 0U);
}

// NOAVG is the one word among the letters: what comes out costs itself, whatever lies in its lot.
TEST_F(seed_plant, takes_its_own_word_for_flags_and_no_other) {
  EXPECT_EQ(company.play("open PROCESS\nenter 8\ngo IF:1\nenter ALF301.A25 | 100\ngo IT:1\nenter ALF301.A26\n"
                         "go FL\nenter CLOSED\npress F10\nmessage CLOSED means nothing here\nanswer\ngo FL\n"
                         "press Ctrl+A\nenter NOAVG\n" +
                         filed),
            "");
}
}

// Lots whose cost somebody has told or corrected, and what their documents come to.
#include "bookkit/bookkit.h"
#include "grkit/lot_moves.h"
#include "seed_buyer.h"
#include "tables/lot.h"
#include "tables/seed_invoice.h"

namespace {

// Of 1000 pounds 100 are sold before the vendor mends his price. Purchase, sale and lot are corrected in any
// order, and the lot is worth what the accounts say; also when all is voided.
TEST_F(seed_buyer, keeps_a_lot_at_the_worth_that_its_corrected_lines_have_posted) {
  const std::string told = "press F5\nmessage What does it cost\nanswer 2.50\nmessage Change\nanswer Y\n",
                    purchase = "go DOC:1\n" + told, sale = "go DOC:2\n" + told,
                    lot = "press F6\nmessage What does it cost\nanswer 2.50\nexpect NOW = 2.5000\n";
  int made = 0;
  for (const std::string& order : {purchase + sale + lot, lot + purchase + sale, sale + lot + purchase}) {
    const std::string number = std::to_string(++made);
    EXPECT_EQ(company.play("pass Prebuy\npass add it now | Y\nopen VB\nenter BASIN | K-" +
                               number + " | 1000 | ALF301.K" + number + "\ngo UP:1\nenter 2.00\n" + filed +
                               "press F9\nopen NV\nenter RUSK\ngo QO:1\nenter 100 | ALF301.K" + number +
                               "\npress F10\nexpect NA empty\npress F9\nopen LOTCOST\nenter ALF301.K" +
                               number + "\n" + order + "expect ALL = 2250.00\n",
                           "IRIS"),
              "");
    EXPECT_EQ(company.check(), "");
  }
  EXPECT_EQ(
      company.play("pass used at its former cost\nopen VB\ngo VB\nenter 6001\nexpect @ = Select:\n" +
                       undone("V") + "press F9\nopen NV\ngo NV\nenter 1001\nexpect @ = Select:\n" +
                       undone("V") + "press F9\nopen LOTCOST\nenter ALF301.K1\nexpect ALL empty\npress F9\n" +
                       cost_variance(""),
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

// The vendor has given it away. Esc leaves the question alone.
TEST_F(seed_buyer, corrects_the_cost_of_a_line_to_nothing) {
  const std::string asked = "message What does it cost\n";
  EXPECT_EQ(company.play("open LOTCOST\nenter CLV12.C3\ngo DOC:1\npress F6\n" + asked +
                             "press Escape\nexpect screen LOTCOST\npress F6\n" + asked +
                             "answer 0\nmessage can't be told to cost nothing\nanswer\npress F5\n" + asked +
                             "answer 0\nmessage Change\nanswer Y\nexpect WORTH:1 empty\nexpect ALL empty\n",
                         "IRIS"),
            "");
  EXPECT_EQ(company.check(), "");
}

// Nobody else could file an entry while it waited for the clerk who has the invoice open.
TEST_F(seed_buyer, corrects_nothing_while_somebody_edits_one_of_the_documents) {
  EXPECT_EQ(company.play("pass Prebuy\nopen NV\nenter RUSK\ngo QO:1\nenter 100 | CLV12.C3\n"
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

// Also what was sold under another name. And the lot had its new cost before it was kept that the purchase
// hadn't.
TEST_F(seed_buyer, corrects_a_lot_by_all_that_its_documents_have_posted) {
  const std::string costs = "press F9\nopen LOTCOST\nenter ALF301.K1\n";
  EXPECT_EQ(company.play(
                "pass Prebuy\npass add it now | Y\nopen INVENTORY\nenter ALF301-B | River "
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
  EXPECT_EQ(
      company.play(costs + corrected +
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

// The lot is worth 3.00 a pound before its bill says so. What is left of that when the purchase is voided is
// no stock.
TEST_F(seed_buyer, takes_back_a_lots_correction_when_its_purchase_tells_the_same) {
  const std::string purchase = "open VB\ngo VB\nenter 6001\nexpect @ = Select:\n",
                    lot = "open LOTCOST\nenter ALF301.K1\n",
                    corrected = lot + "press F6\nmessage What does it cost\nanswer ";
  EXPECT_EQ(
      company.play(
          "pass used at its former cost\n" + without_standard_cost + bought("K-1", 100, 2.00) + corrected +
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

// Sales at a typed cost, and what comes back of them, leave a lot what its documents come to, whatever was
// put right on the way.
TEST_F(seed_buyer, leaves_a_lot_what_its_documents_come_to) {
  const auto sell = [](const std::string& pounds, const char* cost) {
    return "open NV\nenter RUSK\ngo QO:1\nenter " + pounds + "\n" +
           (*cost ? std::string("click Costs\ngo UC:1\nenter ") + cost + "\n" : "") +
           "press F10\nexpect NA empty\npress F9\n";
  };
  const std::string sale = "open NV\ngo NV\nenter 1001\nexpect @ = Select:\n";
  const auto comes_back = [](const char* lot) {
    return std::string(
               "open ARMEMO\nenter RUSK\nclick Details\ngo TO\nenter 1001\nclick Sale\ngo QO:1\n"
               "enter -10 | ALF301.") +
           lot + "\npress F10\nexpect NA empty\npress F9\n";
  };
  const auto bill = [](const char* lot) {  // 500.00, and no seed
    return std::string("open VB\nenter BASIN | K-2 | 1 | ALF301.") + lot +
           "\nclick Costs\ngo LC:1\nenter 7\nclick Invoice\ngo AM:1\nenter 500.00\n" + filed + "press F9\n";
  };
  const auto cleaned = [](const std::string& pounds) {
    return "open PROCESS\ngo PR\nenter 1\ngo IF:1\nenter ALF301.A26 | " + pounds +
           "\ngo IT:1\nenter ALF301.K2 | " + pounds + "\npress F10\nexpect DE empty\npress F9\n";
  };
  const std::string found_bill = "open VB\ngo VB\nenter 6002\nexpect @ = Select:\n",
                    other_bill = "open VB\nenter BASIN | K-2 | 100 | ALF301.K2\ngo UP:1\nenter 3.00\n" +
                                 filed + "go VB\nenter 6002\nexpect @ = Select:\n";
  const auto repacked = [](const std::string& from, const std::string& into) {
    return "open PROCESS\ngo PR\nenter 8\ngo IF:1\nenter ALF301." + from + "\ngo IT:1\nenter ALF301." + into +
           "\npress F10\nexpect DE empty\npress F9\n";
  };
  const struct {
    const char* mistake;
    std::string steps;
    const char *lot, *worth, *variance;
  } cases[] = {
      {"none", sell("200 | ALF301.K1", "3.10") + comes_back("K1"), "K1", "= 1411.00", ""},
      {"none, and nothing has come into its lot",
       sell("150 | ALF301.K2", "3.10") + "today TODAY+1\n" + comes_back("K2"), "K2", "empty", "-434.00"},
      {"a bill for a lot into which nothing has come yet", bill("K2"), "K2", "empty", "500.00"},
      {"another price, told after a sheet has brought more and a bill has come for both",
       "open PROCESS\ngo PR\nenter 1\ngo IF:1\nenter ALF301.A25 | 100\ngo IT:1\nenter ALF301.K1 | 100\n"
       "press F10\nexpect DE empty\npress F9\ntoday TODAY+1\n" +
           bill("K1") + "open VB\ngo VB\nenter 6001\nexpect @ = Select:\ngo UP:1\nenter 2.50\n" + filed +
           "press F9\n",
       "K1", "= 3250.00", "-90.00"},
      {"another cost of the sale",
       sell("200 | ALF301.K1", "3.10") + comes_back("K1") + sale +
           "click Costs\ngo UC:1\nenter 1.80\npress F10\nexpect NA empty\npress F9\n",
       "K1", "= 1658.00", ""},
      {"the purchase came into another lot",
       sell("150 | ALF301.K2", "3.10") + comes_back("K2") +
           "open VB\ngo VB\nenter 6001\nexpect @ = Select:\ngo IN:1\nenter ALF301.K2\ngo UP:1\nenter 2.00\n" +
           filed + "press F9\n",
       "K2", "= 1566.00", ""},
      {"none, but a bill was void between two sales, and the second has a typed cost",
       "today TODAY+1\n" + other_bill + undone("V") + "press F9\n" + sell("180 | ALF301.K1", "") +
           found_bill + undone("U") + "press F9\n" + sell("80 | ALF301.K1", "2.30"),
       "K1", "= 1456.00", ""},
      {"none, but a bill came between a sale and a dearer purchase",
       sell("500 | ALF301.K1", "") + bill("K1") + "open VB\nenter BASIN | K-3 | 1000 | ALF301.K1\ngo UP:1\n" +
           "enter 3.00\n" + filed + "press F9\n",
       "K1", "= 4250.00", ""},
      {"none, but the lot was told to cost 2.40 before its bill, and a dearer purchase",
       "open LOTCOST\nenter ALF301.K1\npress F6\nmessage What does it cost\nanswer 2.40\npress F9\n" +
           bill("K1") + "open VB\nenter BASIN | K-3 | 1000 | ALF301.K1\ngo UP:1\nenter 3.00\n" + filed +
           "press F9\n",
       "K1", "= 5500.00", ""},
      {"a dearer purchase that lay with the sheet's seed was another lot's",
       other_bill + "press F9\n" + cleaned("10") + found_bill + "go IN:1\nenter ALF301.K1\n" + filed +
           "press F9\n" + sell("30 | ALF301.K2", "") + cleaned("20"),
       "K2", "empty", ""},
      {"the sale was void when a sheet filled the lot",
       sell("110 | ALF301.K2", "2.50") + sale + undone("V") +
           "press F9\nopen PROCESS\ngo PR\nenter 1\ngo IF:1\nenter ALF301.K1 | 140\ngo IT:1\n"
           "enter ALF301.K2 | 140\npress F10\nexpect DE empty\npress F9\n" +
           sale + undone("U") + "press F9\n",
       "K2", "= 60.00", "-55.00"},
      {"what was repacked within the lot, before that was filled, came into another one",
       repacked("K2 | 500", "K1 | 420") + repacked("K1 | 700", "K2 | 700") +
           "open PROCESS\ngo PN\nenter P501\nexpect @ = Select:\ngo IT:1\nenter ALF301.K2\npress F10\n"
           "expect DE empty\npress F9\n",
       "K2", "= 1240.00", "160.00"},
  };
  for (const auto& [mistake, steps, lot, worth, variance] : cases) {
    SCOPED_TRACE(mistake);
    sample_company company("seed");
    EXPECT_EQ(
        company.play(without_standard_cost +
                         "pass Quantity on Hand\npass former cost\npass is below cost\npass are taken | Y\n"
                         "pass Correct them | Y\npass has cost what it should\n" +
                         "open LOT\nenter K2 | ALF301\npress F10\nexpect @ = Filed. Add:\npress F9\n" +
                         bought("K-1", 1000, 2.00) + steps + "open LOTCOST\nenter ALF301." + lot +
                         "\npress F7\nexpect ALL " + worth + "\npress F9\n" + cost_variance(variance),
                     "IRIS"),
        "");
    EXPECT_EQ(company.check(), "");
  }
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

}

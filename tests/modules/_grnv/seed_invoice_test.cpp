// Seed that is sold, shipped from orders, brought back and paid, on a sample company.
#include <gtest/gtest.h>
#include "rightskit/rightskit.h"
#include "tests/fixtures/at_stations.h"
#include "tests/fixtures/clerks/seed.h"
#include "tests/fixtures/dying_station.h"
#include "tests/fixtures/printed_papers.h"
#include "tests/fixtures/session.h"

namespace {

// Put before the steps of each play that goes through the fixture, and again by hand where a test
// plays on a company of its own or lets a clerk die. Steps that answer further questions add their
// own pass lines after it.
const std::string asked = seed_sales.may_hear;
// An empty NA after F10 is the proof of filing: the screen has been cleared for the next invoice.
// If a question or an error had stopped the filing, the customer's name would still stand there.
const std::string filed = "press F10\nexpect NA empty\n";

// Another one plays other work: TEST_SEED=7.
int seed() {
  // This local name hides the string of the same name above. getenv gives null when the variable
  // isn't set, which the next line has to ask before atoi may read it.
  const char* const asked = std::getenv("TEST_SEED");
  // Text that is no number gives 0 as well, so it plays the same work as no TEST_SEED at all.
  return asked ? std::atoi(asked) : 0;
}

// GoogleTest builds a new fixture for each test, so each starts with an untouched company. That is
// why the steps can name documents by fixed numbers: the first invoice is 1001, the first order
// 26001, the first bill 6001. Credit memos draw from the same numbers as invoices, so a memo after
// invoice 1001 is 1002.
struct seed_seller : testing::Test {
  sample_company company{"seed"};

  // Gives back an empty string when each step went as expected, so tests compare with "" and a
  // failure shows the text that came instead. A test may play several times on the same company;
  // what was filed before is still there.
  std::string play(const std::string& steps) { return company.play(asked + steps, "IRIS"); }
  // Both figures are compared as the screen writes them, with four decimals. The screen before has
  // to be closed by the caller; this one closes its own at the end, so such checks can be strung
  // together.
  static std::string lot_has(const char* lot, const char* stock, const char* cost) {
    return std::string("open LOT\nenter ") + lot + "\nexpect ONHAND = " + stock + "\nexpect COST = " + cost +
           "\npress F9\n";
  }
  // Looks at the first line of order 26001 only, the first that a test files. An empty status asks
  // for an empty FL and not for any FL; null isn't allowed, as the first character is read.
  static std::string order_has(const char* open, const char* status) {
    return std::string("open KO\ngo ON\nenter 26001\nclick Shipping\nexpect QO:1 = ") + open +
           (*status ? "\nexpect FL = " + std::string(status) : "\nexpect FL empty") + "\npress F9\n";
  }
  // V voids the document on the screen, U brings a voided one back and D deletes it. The document
  // has to be recalled first, with Select: showing; afterwards the screen stands at Add: again,
  // ready for another number.
  static std::string undone(const char* letter) {
    return std::string("press F8\nmessage or delete\nanswer ") + letter + "\nexpect @ = Add:\n";
  }
};

// 28500 pounds lie there at 2.05, and 10000 more come at 2.15, what they should cost.
TEST_F(seed_seller, takes_from_a_lot_what_its_lines_cost) {
  // The lot's worth is followed in dollars: 28500 at 2.05 are 58,425.00, less 205.00 for the first
  // sale, plus 21,500.00 for the purchase, make 79,720.00, and over 38400 pounds that is 2.0760.
  // The 500 at a typed 10.00 take 5,000.00 out, which leaves 74,720.00 over 37900, or 1.9715.
  // Voiding puts these 5,000.00 back, and deleting 1001 the 205.00 that it took, not 100 pounds at
  // the newer average.
  EXPECT_EQ(
      play("open NV\nenter RUSK\ngo QO:1\nenter 100 | ALF301.A26\nexpect UC:1 = 2.0500\n" + filed +
           "press F9\n" + lot_has("ALF301.A26", "28400.0000", "2.0500") +
           // Bought dearer, the rest costs more, and what was sold before keeps its cost.
           "open VB\nenter BASIN | B-1 | 10000 | ALF301.A26\npress F10\nexpect NM empty\npress F9\n" +
           lot_has("ALF301.A26", "38400.0000", "2.0760") +
           "open NV\ngo NV\nenter 1001\ngo DE:1\nenter Certified\n" + filed + "press F9\n" +
           lot_has("ALF301.A26", "38400.0000", "2.0760") +
           // A cost that somebody types is what the lot gives up.
           "open NV\nenter LINDEN\ngo QO:1\nenter 500 | ALF301.A26\nclick Costs\ngo UC:1\nenter 10.00\n" +
           filed + "press F9\n" + lot_has("ALF301.A26", "37900.0000", "1.9715") +
           "open NV\ngo NV\nenter 1002\nexpect @ = Select:\n" + undone("V") +
           "go NV\nenter 1001\nexpect @ = Select:\n" + undone("D") + "press F9\n" +
           lot_has("ALF301.A26", "38500.0000", "2.0760")),
      "");
  // The steps see only the fields they ask for. This looks at the company's books afterwards, and
  // an empty string means that it has found nothing to tell.
  EXPECT_EQ(company.check(), "");
}

// 100 pounds that have cost 7.80 each, all of them sold at 1.10: the 670.00 between are no stock, nor does
// the next seed cost them. They are worth it again when they come back.
TEST_F(seed_seller, leaves_nothing_in_a_lot_that_is_sold_out_at_a_typed_cost) {
  // Leaves the screen open, because what follows begins with F9 or goes on from there. The cost is
  // typed after the lot, since the line has to exist before its UC can be changed.
  const auto sell = [](const std::string& cost) {
    return "open NV\nenter LINDEN\ngo QO:1\nenter 100 | BIGBLUE.N1\nclick Costs\ngo UC:1\nenter " + cost +
           '\n' + filed;
  };
  // Both arguments carry their own comparison, as in "= 780.00" or "empty". A lot without worth
  // and an account without balance show nothing rather than 0.00.
  const auto books = [](const std::string& lot, const std::string& variance) {
    return "press F9\nopen LOTCOST\nenter BIGBLUE.N1\nexpect ALL " + lot +
           "\npress F9\nopen GL\nenter 5300\nexpect BALANCE " + variance + "\npress F9\n";
  };
  // The two ends between which the lot goes to and fro: all 780.00 in it and no variance, or
  // nothing in it and 780.00 - 110.00 = 670.00 in account 5300.
  const std::string all_there = books("= 780.00", "empty"), sold_out = books("empty", "= 670.00"),
                    first = "open NV\ngo NV\nenter 1001\nexpect @ = Select:\n";
  // Sold at 2.05, the lot leaves 780.00 - 205.00 = 575.00 of variance. With only 50 sold at 1.10,
  // pounds remain to bear the difference, so the lot is worth 780.00 - 55.00 = 725.00 and the
  // variance is gone. Each half that the customer brings back takes 335.00 of variance with it and
  // is worth 390.00 again. The last purchase is worth its own 840.00, and the older 670.00 stays
  // where it was.
  EXPECT_EQ(play("pass has been paid | Y\n" + sell("2.05") + books("empty", "= 575.00") + first +
                 "click Costs\ngo UC:1\nenter 1.10\n" + filed + sold_out +
                 // Only half of it, and all again
                 first + "go QO:1\nenter 50\n" + filed + books("= 725.00", "empty") + first +
                 "go QO:1\nenter 100\n" + filed + sold_out + first + undone("V") + all_there + sell("1.10") +
                 sold_out +
                 // The customer brings half of it back, then the rest.
                 "open ARMEMO\nenter LINDEN\nclick Details\ngo TO\nenter 1002\nclick Sale\ngo QO:1\n"
                 "enter -50 | BIGBLUE.N1\n" +
                 filed + books("= 390.00", "= 335.00") +
                 "open ARMEMO\nenter LINDEN\nclick Details\ngo TO\nenter 1002\nclick Sale\ngo QO:1\n"
                 "enter -50 | BIGBLUE.N1\n" +
                 filed + all_there + sell("1.10") + sold_out +
                 "open VB\nenter BASIN | B-1 | 100 | BIGBLUE.N1\npress F10\nexpect NM empty\n" +
                 books("= 840.00", "= 670.00")),
            "");
  EXPECT_EQ(company.check(), "");
}

// The 670.00 between what 100 pounds have cost and what was typed stay a variance, whatever is put right of
// the seed that came and was sold afterwards.
TEST_F(seed_seller, leaves_a_lot_sold_out_at_a_typed_cost_alone_when_later_sales_are_put_right) {
  // Recalls a filed document by number on either screen, NV or ARMEMO. Waiting for Select: makes
  // sure that it was found before the next steps change it.
  const auto find = [](const char* screen, int number) {
    return "open " + std::string(screen) + "\ngo NV\nenter " + std::to_string(number) +
           "\nexpect @ = Select:\n";
  };
  const auto worth = [](const std::string& cents) {
    return "press F9\nopen LOTCOST\nenter BIGBLUE.N1\nexpect ALL = " + cents + "\npress F9\n";
  };
  // The purchase brings 100 pounds at 8.40, or 840.00. Sale 1002 takes 40 of them in the end,
  // which leaves 504.00, and voiding it gives 840.00 back. The memo 1003 returns seed of sale
  // 1001, which had cost 7.80: once it is changed from 50 to 100 pounds it adds 780.00, so 1620.00
  // lie there. None of it may come in at 1.10 or at 8.40.
  EXPECT_EQ(play("pass has been paid | Y\nopen NV\nenter LINDEN\ngo QO:1\nenter 100 | BIGBLUE.N1\n"
                 "click Costs\ngo UC:1\nenter 1.10\n" +
                 filed +
                 "press F9\nopen VB\nenter BASIN | B-1 | 100 | BIGBLUE.N1\npress F10\n"
                 "expect NM empty\npress F9\nopen NV\nenter LINDEN\ngo QO:1\nenter 50 | BIGBLUE.N1\n" +
                 filed + find("NV", 1002) + "go QO:1\nenter 40\n" + filed + worth("504.00") +
                 find("NV", 1002) + undone("V") + worth("840.00") +
                 // Less came back at first than there was.
                 "open ARMEMO\nenter LINDEN\nclick Details\ngo TO\nenter 1001\nclick Sale\ngo QO:1\n"
                 "enter -50 | BIGBLUE.N1\n" +
                 filed + find("ARMEMO", 1003) + "go QO:1\nenter -100\n" + filed + worth("1620.00")),
            "");
  EXPECT_EQ(company.check(), "");
}

// 20 pounds more than there were, at 1.10 by mistake. They cost 156.00, like the lot's others.
TEST_F(seed_seller, puts_a_typed_cost_of_oversold_seed_right) {
  const std::string costs = "click Costs\ngo UC:1\n";
  // Account 5020 collects the cost of both sales, so the sum tells what the second one was booked
  // at.
  const auto cost_of_sales = [](const std::string& sum) {
    return "press F9\nopen GL\nenter 5020\nexpect BALANCE = " + sum + "\npress F9\n";
  };
  // The first sale empties the lot at 780.00, and the 20 oversold pounds add 22.00, or 802.00
  // together. Once 7.80 is typed they add 156.00, which makes 936.00. The message about seed that
  // isn't there is answered beforehand, as it would stop the second sale.
  EXPECT_EQ(play("pass are taken | Y\npass has been paid | Y\nopen NV\nenter LINDEN\ngo QO:1\nenter 100 | "
                 "BIGBLUE.N1\n" +
                 filed + "press F9\nopen NV\nenter LINDEN\ngo QO:1\nenter 20 | BIGBLUE.N1\n" + costs +
                 "enter 1.10\n" + filed + cost_of_sales("802.00") +
                 "open NV\ngo NV\nenter 1002\nexpect @ = Select:\n" + costs + "enter 7.80\n" + filed +
                 cost_of_sales("936.00")),
            "");
  EXPECT_EQ(company.check(), "");
}

// 100 pounds lie there at 7.80, and more come at 8.40. The lot, its cost and the variance end as if all had
// been typed right at once.
TEST_F(seed_seller, settles_typed_costs_and_wrong_lots_alike_whenever_they_are_put_right) {
  // Bills need their own proof of filing: their screen has NM where the invoice has NA.
  const std::string filed_bill = "press F10\nexpect NM empty\npress F9\n", costs = "click Costs\ngo UC:1\n";
  // An empty cost leaves the line at what the lot costs, which isn't the same as typing that
  // figure: a typed cost stays when the lot's cost changes. The screen is closed at the end, so
  // sales and purchases can follow in any order.
  const auto sell = [&](const std::string& pounds, const std::string& cost = "",
                        const std::string& lot = "BIGBLUE.N1") {
    return "open NV\nenter LINDEN\ngo QO:1\nenter " + pounds + " | " + lot + "\n" +
           (cost.empty() ? "" : costs + "enter " + cost + "\n") + filed + "press F9\n";
  };
  const auto buy = [&](const std::string& pounds) {
    return "open VB\nenter BASIN | B-1 | " + pounds + " | BIGBLUE.N1\n" + filed_bill;
  };
  // The number is text that goes straight into the steps. The cases count on 1001 for the first
  // sale and 1002 for the second, so a sale put in front of them shifts these numbers.
  const auto sale = [](const char* number) {
    return "open NV\ngo NV\nenter " + std::string(number) + "\nexpect @ = Select:\n";
  };
  // The invoice is recalled twice, since undoing it leaves the screen empty at Add:. Between the
  // two the lot has its pounds back, and what has been bought since may have changed its cost.
  const auto voided_and_back = [&](const char* number) {
    return sale(number) + undone("V") + "press F9\n" + sale(number) + undone("U") + "press F9\n";
  };
  // 6001 is the first bill of a new company, so a case that changes a purchase has to have it as
  // its first.
  const std::string bill = "open VB\ngo VB\nenter 6001\nexpect @ = Select:\n";
  // Each case starts from 780.00 in the lot. With another lot put right, 780.00 + 840.00 less 20
  // pounds at 7.80, their cost when they were sold, make 1464.00 over 180 pounds. Where the
  // purchase shrinks and grows again, 780.00 + 1008.00 - 220.00 are 1568.00 for the last 20
  // pounds, hence 78.4000: a typed cost leaves the difference to whatever remains.
  const struct {
    // Only names the case when it fails; nothing is decided by it.
    const char* mistake;
    // Played on the case's own company. Steps have to end where LOTCOST can be opened next,
    // whether or not the last screen is still there.
    std::string steps;
    // Worth and variance hold their comparison, "= 390.00" or "empty", while the cost is a bare
    // figure after NOW =. A sold-out lot keeps a cost: when the purchase is voided, ALL is empty
    // and NOW still 7.8000. The 12.00 of variance in the case of oversold seed are 20 pounds that
    // keep 7.80 while the purchase cost 8.40.
    const char *worth, *cost, *variance;
  } cases[] = {
      {"a typed cost is emptied",
       sell("30") + sell("20", "1.10") + sale("1002") + costs + "press Ctrl+A Delete Enter\n" + filed,
       "= 390.00", "7.8000", "empty"},
      {"84.00 for 8.40, and more has come since",
       sell("100") + sell("20", "84.00") + buy("100") + sale("1002") + costs + "enter 8.40\n" + filed,
       "= 672.00", "8.4000", "empty"},
      {"130 pounds for 100, and more have come since",
       sell("130", "1.10") + buy("50") + sale("1001") + "go QO:1\nenter 100\n" + filed, "= 420.00", "8.4000",
       "= 670.00"},
      {"another lot, and more has come since",
       sell("20", "", "BIGBLUE.N2") + buy("100") + sale("1001") + "go IN:1\nenter BIGBLUE.N1\n" + filed,
       "= 1464.00", "8.1333", "empty"},
      {"the cost is typed when another sale was voided",
       sell("50") + sell("50") + sale("1001") + undone("V") + "press F9\n" + sale("1002") + costs +
           "enter 1.10\n" + filed,
       "= 725.00", "14.5000", "empty"},
      {"the purchase is voided when all is sold", buy("100") + sell("100", "1.10") + bill + undone("V"),
       "empty", "7.8000", "= 670.00"},
      {"the purchase is less, and then as much again",
       buy("120") + sell("200", "1.10") + bill + "go QO:1\nenter 100\n" + filed_bill + bill +
           "go QO:1\nenter 120\n" + filed_bill,
       "= 1568.00", "78.4000", "empty"},
      {"the purchase was more, and its seed was oversold since",
       buy("10") + sell("120", "1.10") + bill + "go QO:1\nenter 50\n" + filed_bill, "= 1068.00", "35.6000",
       "empty"},
      {"sales have followed beside one at a typed cost that has oversold the lot",
       "today TODAY+1\n" + sell("70") + sell("80", "1.10") + buy("100") +
           "open LOTCOST\nenter BIGBLUE.N1\npress F7\nmessage Invoice 1001\nanswer Y\n"
           "expect ALL = 405.00\npress F9\n",
       "= 405.00", "8.1000", "= 560.00"},
      {"sales have followed, and then one is less: that at a typed cost sells nothing out any more",
       "today TODAY+1\n" + sell("70") + sell("80", "1.10") + buy("100") +
           "open LOTCOST\nenter BIGBLUE.N1\npress F7\nmessage Invoice 1001\nanswer Y\npress F9\n" +
           sale("1001") + "go QO:1\nenter 10\n" + filed +
           "press F9\nopen LOTCOST\nenter BIGBLUE.N1\npress F7\nmessage\nanswer Y\npress F9\n",
       "= 1454.00", "13.2182", "empty"},
      {"the first of two sales is voided and comes back when more has come",
       sell("50", "1.10") + sell("50", "1.10") + buy("100") + voided_and_back("1001"), "= 840.00", "8.4000",
       "= 670.00"},
      {"oversold seed is voided and comes back when more has come",
       sell("100") + sell("20") + buy("100") + voided_and_back("1002"), "= 672.00", "8.4000", "= 12.00"},
      {"sales at typed costs have nothing to follow",
       sell("50", "1.10") + sell("50", "1.10") + buy("100") +
           "open LOTCOST\nenter BIGBLUE.N1\npress F7\nmessage has cost what it should\npress F9\n",
       "= 840.00", "8.4000", "= 670.00"}};
  // Following costs can be traced here too: 70 and 80 pounds are sold and 100 bought, so the
  // average is 1620.00 / 200 = 8.10. Sale 1001 then takes 567.00, the typed one 88.00, and the 50
  // pounds left are worth 405.00, which leaves 560.00 of variance. If 1001 is cut to 10 pounds, it
  // takes 78.00, and 1454.00 stay for 110 pounds, with no variance.
  for (const auto& c : cases) {
    // A company for each case rather than the fixture's, because the cases sell from the same lot
    // and name documents by their first numbers.
    const sample_company own("seed");
    // This play doesn't go through the fixture, so the usual answers and the clerk's name are
    // given here. The additional pass lines answer questions that come up in some of the cases
    // only.
    EXPECT_EQ(own.play(asked +
                           "pass has been paid | Y\npass has been changed, or used | Y\n"
                           "pass used at its former cost\npass are taken | Y\n" +
                           c.steps + "open LOTCOST\nenter BIGBLUE.N1\nexpect ALL " + c.worth +
                           "\nexpect NOW = " + c.cost + "\npress F9\nopen GL\nenter 5300\nexpect BALANCE " +
                           c.variance + "\n",
                       "IRIS"),
              "")
        << c.mistake;
    // The case is named here as well, since the figures on the screen may be right while the books
    // aren't.
    EXPECT_EQ(own.check(), "") << c.mistake;
  }
}

// A pound of it costs 8.60. That a clerk has typed 2.05 for 50 others changes nothing of that.
TEST_F(seed_seller, costs_what_the_lot_does_when_a_line_is_put_right_beside_a_typed_cost) {
  EXPECT_EQ(
      play("open NV\nenter LINDEN\ngo QO:1\nenter 50 | INDIAN.G1 | 50 | BIGBLUE.N2\nclick Costs\ngo UC:2\n"
           "enter 2.05\n" +
           filed +
           "go NV\nenter 1001\nexpect @ = Select:\ngo IN:1\nenter BIGBLUE.N2\nexpect UC:1 = 8.6000\n" +
           filed + "press F9\nopen LOTCOST\nenter BIGBLUE.N2\nexpect ALL = 7207.50\n"),
      "");
}

// 3,000 pounds at 2.15 and 100.00 of freight: 600 of them cost 1,310.00, whatever the freight of more is
// later.
TEST_F(seed_seller, costs_as_much_when_a_voided_sale_comes_back) {
  // The freight is the third line of the bill and is spread over the two lots. As both are 3000
  // pounds at the same price, each bears half: 100.00 of 200.00 at first, 350.00 of 700.00 later.
  const auto receive = [](const std::string& bill, const std::string& freight) {
    return "open VB\nenter BASIN | " + bill +
           " | 3000 | ALF301.Z1 | 3000 | ALF301.Z2 | 1 | FRT\ngo UP:3\nenter " + freight +
           "\nmessage Apportion\nanswer Y\npress F10\nexpect NM empty\npress F9\n";
  };
  // 3000 x 2.15 + 100.00 are 6,550.00, and 600 of 3000 pounds take a fifth of that, 1,310.00. The
  // same check is played before and after, so a change of a cent would show.
  const std::string costs = "open GL\nenter 5020\nexpect BALANCE = 1,310.00\npress F9\n",
                    sale = "go NV\nenter 1001\nexpect @ = Select:\n";
  // The second bill raises the lot's cost before the sale is voided and brought back. The sale has
  // to return with the cost it was filed at and not with the new average.
  EXPECT_EQ(play("pass add it now | Y\n" + receive("B-1", "200.00") + "open NV\nenter RUSK\ngo QO:1\n" +
                 "enter 600 | ALF301.Z1\n" + filed + "press F9\n" + costs + receive("B-2", "700.00") +
                 "open NV\n" + sale + undone("V") + sale + undone("U") + "press F9\n" + costs),
            "");
  EXPECT_EQ(company.check(), "");
}

// 50 of 100 pounds were sold at 1.00, and cost 2.00 by the time at which the sale comes back. A cost that
// somebody has typed is nobody's mistake.
TEST_F(seed_seller, tells_what_a_voided_sale_costs_whose_bill_was_put_right_meanwhile) {
  // Doesn't open the screen, unlike the helpers of other tests: the steps stay in NV and go from
  // one invoice to the next.
  const auto sale = [](const char* number) {
    return std::string("go NV\nenter ") + number + "\nexpect @ = Select:\n";
  };
  // Closes whatever screen is open first, so it can follow an invoice as well as LOTCOST.
  const auto costs = [](const char* sum) {
    return std::string("press F9\nopen GL\nenter 5020\nexpect BALANCE = ") + sum + "\npress F9\n";
  };
  // After 50 pounds at 1.00 and 10 at a typed 3.00, 20.00 are left for 40 pounds, hence 0.5000 for
  // the third sale. While the bill is unchanged, voiding and bringing back asks nothing. With the
  // bill at 2.00, 1002 still comes back in silence, as its cost was typed, but 1001 is told to be
  // at its former cost: 50.00 until F7 in LOTCOST makes it 100.00, and the lot keeps the other
  // 100.00.
  EXPECT_EQ(
      play("pass add it now | Y\nopen INVENTORY\nenter ALF301\nclick Details\ngo STDCOST\n"
           "press Delete Enter F10\npress F9\nopen VB\nenter BASIN | B-1 | 100 | ALF301.Z1\ngo UP:1\n"
           "enter 1.00\npress F10\nexpect NM empty\npress F9\n"
           "open NV\nenter RUSK\ngo QO:1\nenter 50 | ALF301.Z1\n" +
           filed + "enter RUSK\ngo QO:1\nenter 10 | ALF301.Z1\nclick Costs\ngo UC:1\nenter 3.00\n" + filed +
           "enter RUSK\ngo QO:1\nenter 20 | ALF301.Z1\nexpect UC:1 = 0.5000\n" + filed + sale("1003") +
           undone("V") + sale("1003") + undone("U") + sale("1003") + undone("D") + sale("1001") +
           undone("V") + sale("1001") + undone("U") + sale("1001") + undone("V") + sale("1002") +
           undone("V") +
           "press F9\nopen VB\ngo VB\nenter 6001\nexpect @ = Select:\ngo UP:1\nenter 2.00\n"
           "press F10\nexpect NM empty\npress F9\nopen NV\n" +
           sale("1002") + undone("U") + sale("1002") + undone("V") + sale("1001") +
           "press F8\nmessage or delete\nanswer U\n"
           "message ALF301.Z1 was used at its former cost\nanswer\nexpect @ = Add:\n" +
           costs("50.00") + "open LOTCOST\nenter ALF301.Z1\npress F7\nmessage Invoice 1001\nanswer Y\n" +
           "expect ALL = 100.00\n" + costs("100.00")),
      "");
  EXPECT_EQ(company.check(), "");
}

TEST_F(seed_seller, ships_an_order_and_gives_it_back_just_that) {
  // QS:1 = 100 shows that the invoice has taken over what is still open of the order. The text
  // ends in the middle of a step, so that the caller adds the pounds to ship.
  const std::string ship = "click Shipping\ngo KO:1\nenter 26001\nexpect QS:1 = 100\ngo QS:1\nenter ";
  // FL keeps the 3 that was typed all the time: 1 comes beside it when nothing is open any more,
  // and goes again when the invoice is voided. Changing the invoice from 30 to 100 pounds must
  // count 100 and not 130 against the order. The change to kilograms is abandoned, so it leaves no
  // trace for the checks after it.
  EXPECT_EQ(
      play("open KO\nenter RUSK\ngo FL\nenter 3\ngo OQ:1\nenter 100 | ALF301.A26\n" + filed + "press F9\n" +
           "open NV\nenter RUSK\n" + ship + "30\n" + filed + "press F9\n" + order_has("70", "3") +
           // Of 100 kilograms more would be left: 30 pounds were 13.608.
           "pass Abandon | Y\nopen KO\ngo ON\nenter 26001\ngo UM:1\nenter K\nclick Shipping\n"
           "expect QO:1 = 86.3922\npress F9\n"
           "open NV\ngo NV\nenter 1001\ngo QS:1\nenter 100\n" +
           filed + "press F9\n" + order_has("0", "1,3") + "open NV\ngo NV\nenter 1001\nexpect @ = Select:\n" +
           undone("V") + "press F9\n" + order_has("100", "3")),
      "");
  EXPECT_EQ(company.check(), "");
}

TEST_F(seed_seller, dates_an_order_as_long_as_the_invoice_stands) {
  const std::string invoice = "open NV\ngo NV\nenter 1001\nexpect @ = Select:\n";
  // Leaves the order on the screen, unlike order_has, because one step goes on to type a date into
  // it. Callers have to close it themselves.
  const auto shipped = [](const char* day) {
    return std::string("press F9\nopen KO\ngo ON\nenter 26001\nexpect SD ") + day + "\n";
  };
  // The order follows its invoice: 12/30, then 12/31, empty when it is void, and 12/31 again when
  // it is back. Once 12/29 has been typed on the order, deleting the invoice doesn't empty it. Of
  // the two part shipments of order 26002, the first is deleted and the date of the second, 12/31,
  // is what remains. Its invoices are 1002 and 1003, as the number of the deleted 1001 isn't given
  // out again.
  EXPECT_EQ(
      play("open KO\nenter RUSK\ngo OQ:1\nenter 100 | ALF301.A26\n" + filed +
           "press F9\nopen NV\nenter RUSK\nclick Shipping\ngo KO:1\nenter 26001\ngo SD\nenter 12302026\n" +
           filed + shipped("= 12302026") + "press F9\n" + invoice + "go SD\nenter 12312026\n" + filed +
           shipped("= 12312026") + "press F9\n" + invoice + undone("V") + shipped("empty") + "press F9\n" +
           invoice + undone("U") + shipped("= 12312026") +
           // What somebody has typed isn't the invoice's.
           "go SD\nenter 12292026\n" + filed + "press F9\n" + invoice + undone("D") + shipped("= 12292026") +
           // The second part of a contract isn't shipped on the day of the first.
           "press F6\nenter RUSK\ngo FL\nenter 3\ngo OQ:1\nenter 50 | ALF301.A26\n" + filed +
           "press F9\nopen NV\nenter RUSK\nclick Shipping\ngo KO:1\nenter 26002\ngo QS:1\nenter 20\ngo SD\n"
           "enter 12302026\n" +
           filed +
           "enter RUSK\nclick Shipping\ngo KO:1\nenter 26002\nexpect SD empty\ngo QS:1\nenter 5\ngo SD\n"
           "enter 12312026\n" +
           filed + "press F9\nopen NV\ngo NV\nenter 1002\nexpect @ = Select:\n" + undone("D") +
           "press F9\nopen KO\ngo ON\nenter 26002\nexpect SD = 12312026\n"),
      "");
}

// 100 pounds come back of 1001, and 1001 shows them as paid.
TEST_F(seed_seller, credits_what_comes_back) {
  // 28500 less the 100 sold, plus the 50 that the memo brings back. They return at 2.05, so the
  // lot's cost doesn't move.
  const std::string stock = lot_has("ALF301.A26", "28450.0000", "2.0500");
  // Naming 1001 in TO is what makes the memo a payment: 50 pounds at 3.50 show up there as 175.00
  // in PD. The memo itself counts as paid then, so voiding it asks about that first, and
  // afterwards PD on the invoice must be back at 0.
  EXPECT_EQ(play("open NV\nenter RUSK\ngo QO:1\nenter 100 | ALF301.A26\ngo UP:1\nenter 3.50\n" + filed +
                 "press F9\n" +
                 "open ARMEMO\nenter RUSK\ngo QO:1\nenter -50 | ALF301.A26\ngo UP:1\nenter 3.50\nexpect GT = "
                 "-175.00\n"
                 "click Details\ngo TO\nenter 1001\n" +
                 filed + "press F9\n" + stock +
                 "open NV\ngo NV\nenter 1001\nexpect PD = 175.00\npress F9\n"
                 "open ARMEMO\ngo NV\nenter 1002\nexpect @ = Select:\nexpect TO = 1001\npress F8\nmessage "
                 "paid\nanswer Y\n"
                 "message or delete\nanswer V\nexpect @ = Add:\npress F9\n"
                 "open NV\ngo NV\nenter 1001\nexpect PD = 0\npress F9\n"),
            "");
  EXPECT_EQ(company.check(), "");
}

// One bag of 50 pounds has come back, of 100 pounds at 3.50. Whoever makes that 40 pounds, or 3.00, has the
// memo to correct.
TEST_F(seed_seller, an_invoice_that_sells_less_than_came_back_is_told) {
  // The question names pounds and price as they came back, 50 at 3.50, even though the memo counts
  // one bag. It ends before the answer, so that both N and Y can be given.
  const std::string recall = "open NV\ngo NV\nenter 1001\nexpect @ = Select:\n",
                    told = "press F10\nmessage 50 ALF301.A26 at 3.50 came back\nanswer ";
  // 60 pounds still cover the 50 that came back, so this files without a question; 40 don't. After
  // N the typed 40 is still on the screen, to be corrected. A lower price alone is told as well,
  // with 60 pounds at 3.00, and Y files it all the same.
  EXPECT_EQ(play("pass has been paid | Y\nopen NV\nenter RUSK\ngo QO:1\nenter 100 | ALF301.A26\ngo "
                 "UP:1\nenter 3.50\n" +
                 filed +
                 "press F9\nopen ARMEMO\nenter RUSK\nclick Details\ngo TO\nenter 1001\nclick Sale\ngo "
                 "QO:1\nenter -1 | ALF301.A26\ngo UM:1\nenter U\nexpect GT = -175.00\n" +
                 filed + "press F9\n" + recall + "go QO:1\nenter 60\n" + filed + recall +
                 "go QO:1\nenter 40\n" + told + "N\nexpect QO:1 = 40\ngo QO:1\nenter 60\ngo UP:1\nenter " +
                 "3.00\n" + told + "Y\nexpect NA empty\n"),
            "");
}

TEST_F(seed_seller, credits_what_the_right_lot_was_sold_for) {
  // 1001 sells two lots at different prices. When the memo's line is changed to the other lot, its
  // price has to follow the invoice's line for that lot: 50 x 2.90 = 145.00 in place of 175.00.
  EXPECT_EQ(play("pass has been paid\nopen NV\nenter RUSK\ngo QO:1\nenter 100 | ALF301.A26\ngo UP:1\n"
                 "enter 3.50\ngo QO:2\nenter 100 | ALF301.A27\ngo UP:2\nenter 2.90\n" +
                 filed +
                 "press F9\nopen ARMEMO\nenter RUSK\nclick Details\ngo TO\nenter 1001\nclick Sale\n"
                 "go QO:1\nenter -50 | ALF301.A26\nexpect GT = -175.00\n" +
                 filed + "go NV\nenter 1002\ngo IN:1\nenter ALF301.A27\nexpect GT = -145.00\n"),
            "");
}

// Clover was sold at 3.33, and not brome. The memo is put right first.
TEST_F(seed_seller, credits_what_was_charged_for_the_right_seed_under_a_wrong_name) {
  // Serves both the memo and the invoice, since their first lines have the same wrong lot.
  const std::string right = "click Sale\ngo IN:1\nenter CLV12.C3\n";
  // At the time when the memo is changed, 1001 has no clover yet, so there is no line to look the
  // price up in. The memo has to keep the 3.33 that was charged: 20 pounds make 66.60. The invoice
  // is put right after it and files without a further question.
  EXPECT_EQ(play("pass has been paid\npass is paid | Y\nopen NV\nenter RUSK\ngo QO:1\n"
                 "enter 60 | BRM40.B7\ngo UP:1\nenter 3.33\n" +
                 filed +
                 "press F9\nopen ARMEMO\nenter RUSK\nclick Details\ngo TO\nenter 1001\nclick Sale\n"
                 "go QO:1\nenter -20 | BRM40.B7\n" +
                 filed + "go NV\nenter 1002\n" + right + "expect GT = -66.60\n" + filed +
                 "press F9\nopen NV\ngo NV\nenter 1001\n" + right + filed),
            "");
}

TEST_F(seed_seller, credits_the_department_that_has_sold) {
  // Expects NV to be open already. Filing leaves it ready for the next customer, so two calls in a
  // row make invoices 1001 and 1002.
  const auto sold = [](const char* department) {
    return std::string("enter RUSK\nclick Details\ngo DP\nenter ") + department +
           "\nclick Sale\ngo QO:1\nenter 100 | ALF301.A26\n" + filed;
  };
  // The department comes with the number in TO, goes when that is emptied and changes with another
  // number. TN shows where the memo is booked: 1100.20 for an invoice of department .20, and
  // 1100.10 as soon as 1001 is named.
  EXPECT_EQ(play("pass has been paid | Y\nopen NV\n" + sold(".10") + sold(".20") +
                 "press F9\nopen ARMEMO\nenter RUSK\nclick Details\ngo TO\nenter 1001\nexpect DP = .10\n"
                 "go TO\npress Ctrl+A Delete Enter\nexpect DP empty\ngo TO\nenter 1002\nexpect DP = "
                 ".20\nclick Sale\ngo QO:1\nenter -100 | ALF301.A26\n" +
                 filed +
                 "press F2\nexpect TN = 1100.20\nclick Details\ngo TO\nenter 1001\nexpect DP = .10\n"
                 "expect TN = 1100.10\n"),
            "");
}

TEST_F(seed_seller, credits_the_account_that_has_sold) {
  // Three lines with an account each, none of them the 4020 that the memo shows for this seed by
  // itself. So the memo's accounts tell whether they were taken from the invoice.
  const std::string sold =
      "pass has been paid | Y\nopen NV\nenter RUSK\ngo QO:1\nenter 100 | ALF301.A26 | 80 | ALF301.A27\n"
      "go LG:1\nenter 4030\ngo LG:2\nenter 4010\ngo DE:3\nenter Bagging\ngo UP:3\nenter 12.00\n"
      "go LG:3\nenter 4040\n" +
      filed;
  const std::string memo =
      "press F9\nopen ARMEMO\nenter RUSK\ngo QO:1\nenter -50 | ALF301.A26\nexpect LG:1 = 4020\n"
      "click Details\ngo TO\nenter 1001\nexpect LG:1 = 4030\ngo TO\npress Ctrl+A Delete Enter\n"
      "expect LG:1 = 4020\ngo TO\nenter 1001\nclick Sale\ngo QO:2\nenter -20 | ALF301.A26\n"
      "expect LG:2 = 4030\ngo LG:2\nenter 4020\ngo DE:3\nenter Bagging\ngo UP:3\nenter -12.00\n"
      "expect LG:3 = 4040\ngo IN:1\nenter ALF301.A27\nexpect LG:1 = 4010\ngo IN:1\nenter CLV12.C3\n"
      "expect LG:1 = 4020\ngo IN:1\nenter ALF301.A26\nexpect LG:1 = 4030\n" +
      filed;
  const std::string filed_memo = "press F9\nopen ARMEMO\ngo NV\nenter 1002\nexpect @ = Select:\n",
                    invoice = "press F9\nopen NV\ngo NV\nenter 1001\nexpect @ = Select:\n";
  // Changes accounts and department of 1001 in a single filing, so the memo has to follow both
  // together.
  const auto put_right = [&](const std::string& accounts, const std::string& department) {
    return invoice + accounts + "click Details\ngo DP\nenter " + department + "\n" + filed;
  };
  // What was typed on the memo stays there. It may be void meanwhile.
  EXPECT_EQ(
      play("pass Document is paid | Y\n" + sold + memo +
           put_right("go LG:1\nenter 4040\ngo LG:3\nenter 4010\n", ".10") + filed_memo +
           "expect LG:1 = 4040.10\nexpect LG:2 = 4020.10\nexpect LG:3 = 4010.10\n" + undone("V") +
           put_right("go LG:1\nenter 4030.10\ngo LG:3\nenter 4040.10\n", ".20") + filed_memo + undone("U") +
           filed_memo +
           "expect LG:1 = 4030.20\nexpect LG:2 = 4020.20\nexpect LG:3 = 4040.20\nexpect TN = 1100.20\n"),
      "");
  // Invoice and memo were changed by turns, one of them while the other was void, so the books as
  // a whole are looked at once more.
  EXPECT_EQ(company.check(), "");
}

// Two bags came back with the 2.00 each that their invoice had for the trait. Whoever agrees isn't asked
// again: they come back with 30.00 each now, and with 12.00 from a memo that was void meanwhile.
TEST_F(seed_seller, is_asked_about_a_memo_when_the_trait_fee_of_its_invoice_is_put_right) {
  // The question's text is cut off before the answer, as it is refused once and then accepted.
  const std::string first = "press F9\nopen NV\ngo NV\nenter 1001\nexpect @ = Select:\n",
                    question = "message another trait fee\nanswer ";
  // A change of the description asks nothing, neither before nor after the fee is changed; only
  // the fee itself does. After N the cursor stands at the fee, and nothing has been filed. After Y
  // the memo has 30.00 too, so account 2150 holds ten bags less two: 8 x 30.00 = 240.00.
  EXPECT_EQ(
      play("open NV\nenter RUSK\ngo QO:1\nenter 10 | CRN4210.4210-F\nclick Fees\ngo TFP:1\n"
           "enter 2.00\n" +
           filed +
           "press F9\nopen ARMEMO\nenter RUSK\nclick Details\ngo TO\nenter 1001\nclick Sale\ngo QO:1\n"
           "enter -2 | CRN4210.4210-F\n" +
           filed + first + "go DE:1\nenter Corn\n" + filed + first +
           "click Fees\ngo TFP:1\nenter 30.00\npress F10\n" + question + "N\nexpect at TFP:1\npress F10\n" +
           question + "Y\nexpect NA empty\n" + first + "go DE:1\nenter Hybrid corn\n" + filed +
           "press F9\nopen ARMEMO\ngo NV\nenter 1002\nclick Fees\nexpect TFP:1 = 30.0000\npress F9\nopen GL\n"
           "enter 2150\nexpect BALANCE = -240.00\n"),
      "");
  const std::string memo = "press F9\nopen ARMEMO\ngo NV\nenter 1002\nexpect @ = Select:\n";
  // While the memo is void, the fee is changed to 12.00 without a question. When the memo comes
  // back it has to take that fee and not the 30.00 it was voided with: 8 x 12.00 = 96.00. With the
  // old fee it would be 120.00 - 60.00 = 60.00.
  EXPECT_EQ(play("pass un-pay it first | Y\n" + memo + undone("V") + "expect @ = Add:\n" + first +
                 "click Fees\ngo TFP:1\nenter 12.00\n" + filed + memo + undone("U") +
                 "expect @ = Add:\npress F9\nopen GL\nenter 2150\nexpect BALANCE = -96.00\n"),
            "");
  EXPECT_EQ(company.check(), "");
}

TEST_F(seed_seller, is_told_when_an_invoice_was_changed_while_its_credit_was_typed) {
  // The invoice is opened over the unfinished memo, which waits beneath until F9 returns to it.
  // The memo has already taken 3.50 from 1001 when that becomes 3.00, so filing it has to ask.
  // After N the typed line is still there.
  EXPECT_EQ(play("open NV\nenter RUSK\ngo QO:1\nenter 100 | ALF301.A26\ngo UP:1\nenter 3.50\n" + filed +
                 "open ARMEMO\nenter RUSK\nclick Details\ngo TO\nenter 1001\nclick Sale\ngo QO:1\n"
                 "enter -50 | ALF301.A26\nexpect UP:1 = 3.5000\n"
                 "open NV\ngo NV\nenter 1001\ngo UP:1\nenter 3.00\n" +
                 filed + "press F9\npress F10\nmessage Invoice 1001 has been changed\nanswer N\n" +
                 "expect QO:1 = -50"),
            "");
}

TEST_F(seed_seller, is_told_what_keeps_an_invoice_from_being_filed) {
  // The obstacles come one after the other, each put right before the next F10. Where the cursor
  // lands is checked too, at NA and at PR, because the next step types there without going to the
  // field. The last F10 files the same invoice, so none of the refusals has spoilt it.
  EXPECT_EQ(
      play("open NV\ngo QO:1\nenter 1\npress F10\nmessage Name error\nanswer\nexpect at NA\nenter SANDHILL\n"
           "message requires Purchase\nanswer\ngo QO:1\nenter 10 | ALF301.A26\npress F10\n"
           "message requires purchase order\nanswer\nexpect at PR\nenter PO-7\n"
           "click Costs\ngo HI:1\nenter 5020\npress F10\nmessage Must use INVENTORY\nanswer\ngo HI:1\nenter "
           "1210\n"
           "click Details\ngo FL\nenter 0\nmessage You must use F8\nanswer\n" +
           filed),
      "");
  EXPECT_EQ(company.check(), "");
}

// 200 pounds are four bags, 10000 are 200. Their tags come from the company's series, with a check digit.
TEST_F(seed_seller, numbers_the_pallets_of_a_line) {
  // The last digit is the check digit: from the right, the others count three times and once by
  // turns, and it fills the sum up to a full ten. For 260001 that is 3 + 18 + 2 = 23, so 7
  // follows.
  const std::string tags = "2600017,2600024,2600031,2600048,2600055";
  // Each bag gets a tag, and Enter on the last row adds a fifth. Recalling and filing 1001 again
  // must not use up new tags: the next invoice goes on at the sixth, and its 200 bags end at
  // number 205, which is 2602059 with its check digit.
  EXPECT_EQ(
      play("open NV\nenter OTTO\ngo QO:1\nenter 200 | ALF301.A26\nexpect LG:1 = 4030\nclick Shipping\n"
           "double-click PT:1\nexpect P1:4 = 2600048\npress Enter Enter\nexpect P1:5 = 2600055\n"
           "click Back to the line\nexpect PT:1 = " +
           tags + "\n" + filed + "go NV\nenter 1001\nexpect PT:1 = " + tags +
           "\ndouble-click PT:1\nexpect P1:5 = 2600055\nclick Back to the line\n" + filed +
           "enter OTTO\ngo QO:1\nenter 10000 | ALF301.A26\ndouble-click PT:1\nexpect P1:200 = 2602059\n" +
           filed + "go NV\nenter 1002\nclick Shipping\ndouble-click PT:1\nexpect P1:200 = 2602059\n"),
      "");
}

// The company has bought printed tags. The next invoice goes on with them; number 1 has been used.
TEST_F(seed_seller, numbers_pallets_on_from_a_tag_that_was_typed) {
  // 100 pounds are two bags, so P1:2 is the last row that is filled in by itself, and Enter there
  // adds a third.
  const std::string line = "enter OTTO\ngo QO:1\nenter 100 | ALF301.A26\nclick Shipping\ndouble-click PT:1\n";
  // The first invoice ends at 2700021, so the second has 2700038 and 2700045. Typing the used
  // 2600017 there doesn't take the series back: the row after it goes on at 2700052.
  EXPECT_EQ(play("open NV\n" + line +
                 "expect P1:2 = 2600024\ngo P1:2\nenter 2700014\npress Enter\nexpect P1:3 = 2700021\n"
                 "click Back to the line\n" +
                 filed + line +
                 "expect P1:2 = 2700045\ngo P1:2\nenter 2600017\npress Enter\nexpect P1:3 = 2700052\n"),
            "");
}

TEST_F(seed_seller, charges_what_a_machine_costs) {
  // Half a dollar on a six-digit price shows whether the cents survive: twice 125,000.50 is
  // 250,001.00.
  EXPECT_EQ(
      play("open NV\nenter RUSK\ngo QO:1\nenter 2 | CLEAN\ngo UP:1\nenter 125000.5\nexpect GT = 250,001.00"),
      "");
}

// What the pallets and the treating have cost, some bill has booked as a purchase.
TEST_F(seed_seller, takes_nothing_from_the_stock_for_what_is_no_seed) {
  // Neither line names a lot, so the stock account 1210 keeps its balance. The typed costs, 30.00
  // for the pallets and 200 x 0.05 = 10.00 for the treating, are taken out of 5100, which is why
  // it stands at -40.00.
  EXPECT_EQ(play("open NV\nenter RUSK\ngo DE:1\nenter Old pallets\ngo UP:1\nenter 50\ngo QO:2\n"
                 "enter 200 | TREAT\nclick Costs\ngo UC:1\nenter 30\ngo UC:2\nenter 0.05\n" +
                 filed +
                 "press F9\nopen GL\nenter 1210\nexpect BALANCE = 281,647.50\npress F9\nopen GL\n"
                 "enter 5100\nexpect BALANCE = -40.00"),
            "");
}

struct seed_seller_with_forms : seed_seller {
  // Takes the fixture's company, which as a member of the base is built before it and destroyed
  // after it.
  const printed_papers printed{company};

  // Has to run before the first play of a test, so that the forms are set when an invoice is
  // filed. It returns nothing because ASSERT_TRUE needs that, and a failure there ends this method
  // only, not the test that called it.
  void print_after_filing(const char* forms) {
    const int db = company.open();
    ASSERT_TRUE(create_administrator("IRIS", "secret") && sign_on("IRIS", "secret"));
    ASSERT_TRUE(printed.begin(db, forms));
    // The company is closed again before the clerk's steps open it for themselves.
    company.close();
  }
  // Each part is looked for on its own in all that has been printed so far. Order and number
  // aren't checked, and a part may come from a paper of an earlier play.
  void expect_printed(std::initializer_list<const char*> parts) const {
    const std::string all = printed.text();
    for (const char* part : parts) EXPECT_NE(all.find(part), all.npos) << part << "\n" << all;
  }
};

// Filed, an invoice prints its picking list and the label; the customer's copy has lots, tests and discounts,
// and what was agreed by pure live seed.
TEST_F(seed_seller_with_forms, tells_customers_what_the_seed_is) {
  print_after_filing("9A");
  // The 300 pounds in bulk become 244.74 by pure live seed as soon as PL is set, and that is the
  // quantity charged. The 10 pounds of alfalfa are brought back on the same invoice, as a line
  // with a minus.
  EXPECT_EQ(play("open NV\nenter OTTO\nenter PO-88\ngo QO:1\nenter 20 | CRN4210.4210-F | 300 | "
                 "BRM40.B7 | -10 | ALF301.A26\nclick Fees\n"
                 "go DS:1\nenter 5.00\nclick Seed\ngo PL:2\nclick Sale\nexpect QS:2 = 244.74\n"
                 "click Details\ngo CO\nenter Call Joe before you come\ngo DD\nenter 07042031\n"
                 "go DU\nenter 08152031\nmessage Consider adjusting\nanswer\n"
                 "press F10\nexpect screen NV\nexpect NA empty\npress F9\n"),
            "");
  expect_printed({"Picking List", "COMMENTS|Call Joe before you come|PICKED BY",
                  "CRN4210 HYBRID CORN, 4210, 108 days 20 20 U", "Lot 4210-F, 80M BAG:WH1", "pure live seed, 300 Lb in bulk",
                  "Pounds in all 1,302.66", "Otto & Sons Turf", "Invoice 1001, your order PO-88"});
  // The customer's copy is printed from the filed invoice in a second play, so it shows what was
  // stored and not what was on the screen.
  EXPECT_EQ(play("open PRT115\nenter 1001\npress F3 F9\nexpect menu"), "");
  // The 1,074.00 for brome are the same in bulk or by pure live seed: 244.74 pounds at 4.3883. The
  // discount is 5% of the corn's 4,820.00, or 241.00. Of what that leaves, 34.80 go off for the
  // seed brought back, hence 5,618.20.
  expect_printed({"20 20 U 241.00 4,820.00", "germination 96%, purity 99.8%", "Less a discount of 5%",
                  "244.74 244.74 Lb 4.3883 1,074.00", "pure live seed", "Discounts -241.00",
                  "Subtotal 5,618.20", "pay by 08/15/2031"});
}

// 333 pounds by pure live seed less 3.33 %, and value added tax on the corn; then two bags come back.
TEST_F(seed_seller_with_forms, tells_customers_what_they_owe_in_their_currency) {
  print_after_filing("");
  // The currency is chosen before the customer and the lines, so all prices come in it. The
  // message about a discount is answered with N, so that only the typed 3.33 counts.
  EXPECT_EQ(
      play("pass Calculate a discount | N\nopen NV\ngo FX\nenter CAD\ngo NA\nenter OTTO\ngo QO:1\n"
           "enter 13 | CRN4210.4210-F | 333 | ALF301.A26\nclick Fees\ngo DS:2\nenter 3.33\ngo VX:1\nenter Y\n"
           "go VR:1\nenter 8.25\nclick Seed\ngo PL:2\nexpect GT = 6,327.54\npress F10\nexpect NA "
           "empty\npress F9\n"
           "open ARMEMO\ngo FX\nenter CAD\ngo NA\nenter OTTO\ngo QO:1\nenter -3 | CRN4210.4210-F\npress F10\n"
           "expect NA empty\npress F9\nopen PRT115\nenter 1001 | 1002\npress F3 F9\nexpect menu"),
      "");
  // 3.33% of 1,545.12 are 51.45, and the corn makes up 4,177.33 of the subtotal. The total adds
  // 8.25% of the corn, 344.63, and 5.5% of everything, 311.91. Of the memo's three bags, 964.00,
  // only the 5.5% come on top, 53.02, as no value added tax was entered there.
  expect_printed({"308.1249 308.1249 Lb 5.0146 1,545.12", "Discounts -51.45", "Subtotal 5,671.00",
                  "Total CAD 6,327.54", "Total credit CAD 1,017.02"});
}

TEST_F(seed_seller_with_forms, gives_a_receipt_at_the_till) {
  print_after_filing("8");
  // A stream doesn't create folders, so this one has to be there before the file is written.
  std::filesystem::create_directories(company.folder / "quorvald");
  // The stream is a temporary that closes at the end of this statement, so the file is complete
  // before the steps open the till.
  std::ofstream(company.folder / "quorvald/station.ini") << "STATION ID=T1\nPOS PREFS T1=IS=S,PP=PDF\n";
  EXPECT_EQ(
      play("open POS\ntype ~A26^\nexpect GT = 199.92\ngo DS:1\nenter 10\ngo TEN:1\nenter 200\npress F10\n"
           "expect NV = 1002\n"),
      "");
  // 10% off 189.50 leaves 170.55; with 9.38 of tax that is 179.93, and 200.00 in cash give 20.07
  // back. The till sells under the invoices' numbers: the receipt is 1001, and 1002 was waiting on
  // the screen.
  expect_printed({"Receipt 1001", "winter hardy 189.50", "Lot A26", "Discounts -18.95", "Subtotal 170.55",
                  "Sales tax 9.38", "Total $179.93", "Cash 200.00", "Change 20.07"});
}

// Each station works on invoices of its own, by chance, but all sell the same lots and ship the same order,
// and one buys more of them meanwhile.
TEST_F(seed_seller, leaves_sound_books_when_three_stations_work_at_once) {
  // The order is filed before the stations start, since they all ship from it. Without it their
  // work would mean nothing, so the test ends here if it fails.
  ASSERT_EQ(
      play("open KO\nenter RUSK\ngo FL\nenter 3\ngo OQ:1\nenter 9000 | ALF301.A26 | 90 | SOY24.24-01\n" +
           filed),
      "");
  // A station's steps are all put together first and then played in one go. The seed goes in
  // beside the station's number, so a failed run can be repeated with the same work by TEST_SEED.
  const auto work = [&](int station) {
    seed_clerk seller(seed_sales, station, seed());
    // Seed may be bought while one of its sales is voided.
    std::string steps = "pass used at its former cost\n" + seller.begin();
    for (int step = 0; step < 16; ++step) {
      // The deeds go on in NV, so the purchases put between them close it and open it again.
      // Station 1 buys at steps 0, 5, 10 and 15; the step's number keeps its bills apart.
      steps += seller.deed();
      if (station == 1 && step % 5 == 0)
        steps += "press F9\nopen VB\nenter BASIN | B-" + std::to_string(step) +
                 " | 700 | ALF301.A26\npress F10\nexpect NM empty\npress F9\nopen NV\n";
    }
    return company.play(steps, "IRIS");
  };
  // One empty string for each station. A failure shows by its place in the list which of them was
  // stopped, and by what.
  EXPECT_EQ(at_stations(3, work), std::vector<std::string>(3));
  // Only now, with all stations done, can lots, order and invoices be compared as a whole. Each
  // station may have seen nothing wrong while an update of another was lost.
  EXPECT_EQ(company.check(), "");
}

TEST_F(seed_seller, gives_no_new_variety_away_unasked) {
  // The variety and its lot are made on the spot, so no price is known for them. Both directions
  // are asked about, selling for nothing and taking back for nothing, and N leads to UP, where the
  // price is typed before it files.
  EXPECT_EQ(
      play("pass are taken | Y\nopen INVENTORY\nenter RYE1 | 1 | RYE\npress F10\nexpect CODE empty\npress "
           "F9\nopen LOT\n"
           "enter R1 | RYE1\npress F10\nexpect CODE empty\npress F9\nopen NV\nenter RUSK\ngo QO:1\n"
           "enter 5 | RYE1.R1\npress F10\nmessage RYE1.R1 has no price yet\nanswer N\nexpect at "
           "UP\nenter 2\n" +
           filed + "enter RUSK\ngo QO:1\nenter -1 | RYE1.R1\npress F10\nmessage Take it back for nothing\n" +
           "answer N\nexpect at UP\nenter 2\n" + filed),
      "");
}

// Killed while it holds the table's lock: in the midst of a filing that takes from lots and an order.
TEST_F(seed_seller, that_dies_while_filing_leaves_whole_invoices_only) {
  ASSERT_EQ(
      play("open KO\nenter RUSK\ngo FL\nenter 3\ngo OQ:1\nenter 9000 | ALF301.A26 | 900 | SOY24.24-01\n" +
           filed),
      "");
  // This clerk signs on by itself, as its steps aren't played through the fixture. Later rounds
  // find what the killed one has left, so the message that filing broke off is let pass.
  std::string steps = "sign on IRIS secret\npass Filing broke off\n" + asked + "open NV\n";
  // Far more invoices than are needed, so that the clerk is still filing when it is killed. All of
  // them would ship 600 and 300 pieces of the order, which is less than it has.
  for (int n = 0; n < 300; ++n)
    steps +=
        "enter RUSK\nclick Shipping\ngo KO:1\nenter 26001\ngo QS:1\nenter 2\ngo QS:2\nenter 1\nclick Sale\n" +
        filed;
  // Each round goes on with the company as the last death has left it, so what one round left
  // broken would also meet the next.
  for (int round = 0; round < 4; ++round) {
    const int db = company.open();
    // The lock is found by the number of the invoice table in this company, which is known only
    // while it is open.
    const std::uint64_t table_lock = chain_key(get_global_record()->tables[T_SEED_INVOICE][db].number);
    // If the clerk was never caught holding the lock, the round has shown nothing, and so it
    // counts as a failure rather than a success.
    ASSERT_TRUE(dies_filing(company, steps, table_lock, round * 300)) << "it was never seen filing";
    company.close();
    // Looked at after every death, so that a failure belongs to the round that caused it. An
    // invoice may be missing altogether, but none may have taken from a lot or the order without
    // being there.
    EXPECT_EQ(company.check(), "");
  }
}

}

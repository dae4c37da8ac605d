// The till of a seed company, worked by a cashier, with the devices that hang on it.
#include <thread>
#include "bookkit/bookkit.h"
#include "get/common.h"
#include "get/get.h"
#include "rightskit/rightskit.h"
#include "tables/tj.h"
#include "tests/fixtures/own_screens.h"
#include "tests/fixtures/pole_display.h"
#include "tests/fixtures/print_service.h"
#include "tests/fixtures/scale.h"
#include "tests/fixtures/session.h"

namespace {

// What the sales have posted to an account, in cents.
amount posted(sample_company& company, const char* account, const char* since = "") {
  // Walks the whole table from the first record and adds up the occurrences that match. A record
  // without occurrences adds nothing, and an account that was never posted to gives 0.
  amount sum = 0;
  // Opened and closed again within each call, so a test can call this between two runs of play().
  const int db = company.open();
  for (mlDMA at = mlfirst(db, dadfil(db, tj::table)); at; at = mlget(db, at, 1)) {
    const record_ptr r(rcred(db, at));
    // Occurrences count from 1, so n runs from the last one down to 1. One record can post to
    // several accounts, which is why the account is compared for each occurrence and not for the
    // record. The day in since is itself included.
    for (int n = occ_count(r.get(), tj::text::amount); n; --n)
      if (fixed_int(r.get(), tj::fixed::kind) == tj::kind::sales_invoice &&
          fixed_int(r.get(), tj::fixed::date) >= date_text_to_day(since) &&
          get::number_of(T_GL, occ_value(r.get(), tj::value::account, n)) == account)
        sum += number_in(r.get(), tj::text::amount, n);
  }
  company.close();
  return sum;
}
// The sums carry the sign of the posting: money that comes in is positive on the drawer and the
// cards, and tax that is owed is negative on its account.
constexpr const char *drawer = "1010", *cards = "1050", *sales_tax = "2100";

// A bag of alfalfa is 189.50, and 199.92 with the tax of 5.5 %; a pound 3.79, and 4.00.
TEST(seed_till, reserves_adjusts_refunds_and_gives_cash_back) {
  sample_company company("seed");
  // play() returns an empty text when the script went through, so comparing with "" makes a
  // failure print what it returned instead.
  EXPECT_EQ(company.play(R"(open POS
enter ~A26^
press Shift+F12
message This merchandise is not yet paid for
answer
press F2
expect GT = 0.00
press F7 F2
expect TEN:2 = 199.92
go IN:4
enter ALF301.A26
message This invoice has been paid
answer
expect TM = 10.63
press Shift+F11
expect NV = 1002
enter ~A26^
click Cards
go CB
enter 20
press Shift+F5
message Cash Back Due
answer
expect NV = 1003
go QS:1
enter -2
go IN:1
enter ALF301.A26
press Shift+F6
expect NV = 1004)"),
            "");
  // The first sale is a bag and a pound: 193.29 and 10.63 of tax make 203.92. The second is a bag
  // for 199.92 with 20.00 of cash back on top, so 219.92. Two pounds that are returned take off
  // 7.58 and 0.42 of tax, which is 8.00.
  EXPECT_EQ(posted(company, cards), 20392 + 21992 - 800);
  // Only the cash back touches the drawer. It goes out as cash while the card is charged for it.
  EXPECT_EQ(posted(company, drawer), -2000);
  // Tax is rounded per sale: 5.5 % of 193.29 is 10.63, of 189.50 it is 10.42, and of the 7.58 that
  // is refunded 0.42.
  EXPECT_EQ(posted(company, sales_tax), -(1063 + 1042 - 42));
  EXPECT_EQ(company.check(), "");
}

// His invoice told 13 pounds ordered, and 20 shipped.
TEST(seed_till, has_as_much_of_a_mix_ordered_as_is_sold) {
  sample_company company("seed");
  // The first line is the mix, and the two below it are its components. Their 12 and 8 must add up
  // to 20 on the line of the mix, both as shipped and as ordered, though only the shipped
  // quantities are typed.
  EXPECT_EQ(company.play("open POS\nenter PASTMIX\ngo IN:2\nenter ALF301.A26\ngo QS:2\nenter 12\n"
                         "go IN:3\nenter BRM40.B7\ngo QS:3\nenter 8\nexpect QS:1 = 20\nexpect QO:1 = 20\n"),
            "");
}

// Of 174.00 he has paid 69.60, and gets goods for that, or for 34.80 after all: nobody opens the drawer for
// it on the next day.
TEST(seed_till, leaves_what_was_overpaid_on_the_account_when_the_office_corrects_a_sale) {
  sample_company company("seed");
  // Linden pays 3.48 a pound, so 50 pounds are 174.00 and 104.40 stay open. Corrected to 20 pounds
  // the sale costs just the 69.60 that was paid. Corrected to 10 it costs 34.80, and WG turns
  // negative by as much.
  EXPECT_EQ(
      company.play(
          "pass Prebuy\npass has been paid\ntoday 12302026\nopen POS\ngo NA\nenter LINDEN\n"
          "go QS:1\nenter 50\ngo IN:1\nenter ALF301.A26\ngo TEN:1\nenter 69.60\npress F12\n"
          "expect WG = 104.40\npress F10 F9\ntoday 12312026\nopen NV\ngo NV\nenter 1001\ngo QS:1\n"
          "enter 20\npress F10\nexpect NA empty\ngo NV\nenter 1001\ngo QS:1\nenter 10\n"
          "expect WG = -34.80\npress F10\nexpect NA empty"),
      "");
  // The separator only sets off the cents: 69'60 is 6960. The drawer keeps what was paid at first,
  // and the 34.80 too much stands as a credit on 1100.
  EXPECT_EQ(posted(company, drawer), 69'60);
  EXPECT_EQ(posted(company, "1100"), -34'80);
  EXPECT_EQ(company.check(), "");
}

// The cashier had named a farmer, whose seed isn't taxed.
TEST(seed_till, charges_the_tax_of_the_right_customer_whom_the_office_names) {
  sample_company company("seed");
  // Five pounds at 3.48 are 17.40, paid in full without tax. Otto's 5.5 % on that are 0.96, and
  // that alone becomes open when the office names him on the next day.
  EXPECT_EQ(
      company.play("pass has been paid\ntoday 12302026\nopen POS\ngo NA\nenter LINDEN\n"
                   "go QS:1\nenter 5\ngo IN:1\nenter ALF301.A26\npress F5 F10 F9\ntoday 12312026\nopen NV\n"
                   "go NV\nenter 1001\ngo NA\nenter OTTO\nexpect WG = 0.96\npress F10\nexpect NA empty"),
      "");
  // Counted from the day of the correction, to show that the drawer isn't touched then. The tax
  // goes to 1100 instead.
  EXPECT_EQ(posted(company, drawer, "12312026"), 0);
  EXPECT_EQ(posted(company, "1100"), 96);
}

// Pine pays in 60 days on account. Here he has paid at once, and was named last.
TEST(seed_till, has_no_later_due_day_when_the_customer_is_corrected) {
  sample_company company("seed");
  // The customer changes twice before the sale is paid, so the terms of the last one are those in
  // force when F5 takes the money. With 60 days from 12/15 the due day would fall in February; it
  // has to stay the day of the sale.
  EXPECT_EQ(company.play("pass Prebuy\npass ORGANIC\ntoday 12152026\nopen POS\ngo "
                         "NA\nenter OTTO\ngo QS:1\nenter 2\n"
                         "go IN:1\nenter ALF301.A26\ngo NA\nenter RUSK\ngo NA\nenter PINE\npress F5 F10\n"
                         "expect NV = 1002\npress F9\nopen NV\ngo NV\nenter 1001\nexpect DU = 12152026\n"),
            "");
}

// 100 pounds cost Otto 367.14, and whoever has no name 399.85.
TEST(seed_till, follows_the_foot_and_the_customer_of_a_cash_sale_on_the_invoice_screen) {
  sample_company company("seed");
  // CASH puts the whole amount into CA, and NET 60 moves it to WG. Typing 30 as cash leaves 337.14
  // open without changing the terms. Emptying the name brings back CASHSALE at 3.79 a pound:
  // 379.00 and 5.5 % are 399.85, all of it cash, and the 30 typed before is no longer a part
  // payment.
  EXPECT_EQ(company.play(R"(open NV
enter OTTO
go QO:1
enter 100 | ALF301.A26
click Details
go FL
enter K
go TE
enter CASH
expect CA = 367.14
go TE
enter NET 60
expect WG = 367.14
go CA
enter 30
expect WG = 337.14
expect TE = NET 60
go NA
press Home Shift+End Delete Enter
expect NA = CASHSALE
expect WG empty
expect CA = 399.85
press F10
expect NV = 1002)"),
            "");
  EXPECT_EQ(posted(company, drawer), 39985);
  EXPECT_EQ(company.check(), "");
}

// The owner of the trait gets 38.50 for a bag, and the sale belongs to a department, as if it were invoiced.
TEST(seed_till, owes_for_traits_and_knows_its_department) {
  sample_company company("seed");
  // The setting has to be in place before the screens are opened, and the company closed again
  // before play(). Without the setting the department below couldn't be expected, so the test
  // stops here if it can't be written.
  ASSERT_TRUE(put_setting(company.open(), "DEFAULT CENTRE", ".10"));
  company.close();
  EXPECT_EQ(company.play("pass Calculate a discount | N\nopen POS\ngo IN:1\nenter "
                         "CRN4210.4210-F\npress F5 F10\n"
                         "expect NV = 1002\npress F9\nopen NV\ngo NV\nenter 1001\nexpect TFP:1 = 38.5000\n"
                         "expect DP = .10\n"),
            "");
  // One bag at 38.50, negative because it is owed to the owner of the trait.
  EXPECT_EQ(posted(company, "2150"), -3850);
}

// The company's invoices are cash sales by their usual flags.
TEST(seed_till, takes_the_money_for_invoices_that_are_cash_sales_unless_told_otherwise) {
  sample_company company("seed");
  // Changes the NV screen itself before it is opened. No step of the script types the flag, so
  // finding 1,K on the filed invoice shows that it came from there.
  change_field(company.open(), "NV", "FL", "FL", "K");
  company.close();
  EXPECT_EQ(
      company.play(
          "pass charging\npass Calculate a discount | N\nopen NV\nenter COBB\ngo QO:1\n"
          "enter 10 | CLV12.C3\npress F10\nexpect NA empty\ngo NV\nenter 1001\nexpect FL = 1,K\n"),
      "");
  EXPECT_EQ(company.check(), "");
}

// Whichever of them the office has before it.
TEST(seed_till, goes_through_its_own_sales_and_the_office_through_all_invoices) {
  sample_company company("seed");
  // Invoice 1001 is written in the office and 1002 at the till. Going back at the till finds 1002
  // and then the beginning of the file, as 1001 isn't its own. The same key on the invoice screen
  // goes on from 1002 to 1001.
  EXPECT_EQ(company.play("pass Calculate a discount | N\nopen NV\nenter LINDEN\ngo QO:1\n"
                         "enter 100 | ALF301.A26\npress F10\nexpect NA empty\npress F9\nopen POS\ngo IN:1\n"
                         "enter CRN4210.4210-F\npress F5 F10\nexpect NV = 1003\npress F2\nexpect NV = 1002\n"
                         "press F2\nmessage At beginning of file\nanswer\npress F9\nopen NV\npress F2\n"
                         "expect NV = 1002\npress F2\nexpect NV = 1001"),
            "");
}

// A bag of clover was typed by mistake.
TEST(seed_till, keeps_the_cash_that_was_put_down_when_a_sale_is_corrected) {
  // Nothing is read from the books afterwards, so the company need only live as long as this one
  // call.
  EXPECT_EQ(sample_company("seed").play(
                "pass Calculate a discount | N\nopen POS\ngo NA\nenter OTTO\ngo QS:1\n"
                "enter 2 | CLV12.C3\ngo TEN:1\nenter 3.00\npress F12\ngo IN:2\nenter CLV12.C3\npress F10\n"
                "expect NV = 1002\n"
                "go NV\nenter 1001\ngo QS:2\npress Ctrl+Delete\nexpect TEN:1 = 3.00\nexpect TEN:2 empty\n"),
            "");
}

// December is closed when he brings the rest. That is money of January, and nothing of December changes.
TEST(seed_till, takes_the_rest_of_a_sale_whose_period_is_closed) {
  sample_company company("seed");
  // The sale must be filed while December is still open, so the period is moved between the two
  // scripts. The rest of the test makes no sense without this sale, hence the assertion.
  ASSERT_EQ(
      company.play("today 12302026\npass Calculate a discount | N\nopen POS\ngo NA\n"
                   "enter OTTO\ngo QS:1\nenter 2 | CLV12.C3\npress F12\ngo TEN:1\nenter 3.00\npress F10\n"
                   "expect NV = 1002\n"),
      "");
  const int db = company.open();
  // January becomes the current period before locking is switched on; together they close December
  // to the second script.
  set_period(db, date_text_to_day("01012027"), 0);
  put_setting(db, "LOCK PERIOD", "Y");
  company.close();
  EXPECT_EQ(company.play("today 01052027\nopen POS\ngo NV\nenter 1001\npress F5 F10\nexpect NV = 1002\n"),
            "");
  // The total less what was posted from 01/01 on is what December holds. It must still be the 3.00
  // put down then, and the rest must show up in January.
  EXPECT_EQ(posted(company, drawer) - posted(company, drawer, "01012027"), 300);
  EXPECT_GT(posted(company, drawer, "01012027"), 0);
  EXPECT_EQ(company.check(), "");
}

// 348.00, of which the customer has sent 148.00.
TEST(seed_till, collects_only_what_is_still_open_of_an_invoice) {
  sample_company company("seed");
  std::string steps = "pass Calculate a discount | N\npass has been paid\n";
  // Each round files an invoice and then a receipt of 148.00 against it. The receipt names the
  // invoice by the number that filing gives, so the list has to follow the order of filing.
  for (const char* number : {"1001", "1002"})
    steps += std::string(
                 "open NV\nenter LINDEN\ngo QO:1\nenter 100 | ALF301.A26\npress F10\nexpect NA empty\n"
                 "press F9\nopen CR\nenter LINDEN\ngo NV:1\nenter ") +
             number + "\ngo AM:1\nenter 148.00\npress F10\nexpect NM empty\npress F9\n";
  // The text begins by expecting 1003 as the next number, so each use also checks that collecting
  // money on an old invoice has used up no new one.
  const std::string paid = "expect NV = 1003\ngo NV\nenter ",
                    open = "expect GT = 348.00\nexpect PD = 148.00\n";
  EXPECT_EQ(company.play(steps + "open NV\n" + paid + "1001\n" + open + "press Ctrl+F5\n" + paid +
                             "1001\nexpect CA = 200.00\nexpect PD = 348.00\npress F9\nopen POS\n" + paid +
                             "1002\n" + open + "press F7\n" + paid + "1002\nexpect TEN = 200.00\n" +
                             // One who puts down 48.00 in cash. Nobody has paid for a copy yet.
                             "press F9\nopen NV\nenter LINDEN\ngo QO:1\nenter 100 | ALF301.A26\ngo CA\n" +
                             "enter 48.00\npress Ctrl+F5\nexpect NV = 1004\ngo NV\nenter 1002\n" +
                             "expect CA = 200.00\ngo PR\nenter X\npass Copy this | Y\npress Alt+F10\n" +
                             "expect NV = 1004\nexpect CA empty\nexpect WG = 348.00\n",
                         "IRIS"),
            "");
  // Invoices 1001 and 1002 each had 200.00 open after the receipt of 148.00. The third, of 348.00,
  // had 48.00 put down in cash, so the card pays 300.00 and the drawer gets the 48.00.
  EXPECT_EQ(posted(company, cards), 2 * 20000 + 30000);
  EXPECT_EQ(posted(company, drawer), 4800);
  EXPECT_EQ(company.check(), "");
}

// Of 348.00 he pays 48.00 in December, 100.00 by card on 01/05, and the rest on 01/08. Ten pounds less take
// their price off what he has paid last.
TEST(seed_till, books_what_is_paid_later_on_the_day_it_is_paid) {
  sample_company company("seed");
  // One visit to the till: recalls the sale on the given day, takes the money in the way that is
  // told, and files it. The next number stays 1002, since a later payment belongs to the same
  // sale.
  const auto pay_on = [](const char* day, const std::string& how) {
    return std::string("today ") + day + "\nopen POS\ngo NV\nenter 1001\n" + how +
           "\npress F10\nexpect NV = 1002\npress F9\n";
  };
  ASSERT_EQ(company.play("pass Calculate a discount | N\ntoday 12282026\nopen POS\ngo NA\n"
                         "enter LINDEN\ngo QS:1\nenter 100 | ALF301.A26\npress F12\ngo TEN:1\nenter 48.00\n"
                         "press F10\nexpect NV = 1002\npress F9\n" +
                         pay_on("01052027", "go TEN:2\nenter 100.00\nexpect WG = 200.00\ngo BY:2\nenter 2") +
                         pay_on("01082027", "press F5\nenter 200.00")),
            "");
  // December leaves 300.00 open on 1100, and the payments of January take off the same amount, so
  // the whole is 0 while January alone is -300.00.
  EXPECT_EQ(posted(company, "1100"), 0);
  EXPECT_EQ(posted(company, drawer), 248'00);
  EXPECT_EQ(posted(company, "1100", "01012027"), -300'00);
  EXPECT_EQ(posted(company, cards, "01012027"), 100'00);
  // Both sums from 01/05 and from 01/08 are 200.00, so nothing went into the drawer on 01/05: that
  // payment was by card.
  EXPECT_EQ(posted(company, drawer, "01052027"), 200'00);
  EXPECT_EQ(posted(company, drawer, "01082027"), 200'00);
  ASSERT_EQ(company.play("pass has been paid\npass was counted\ntoday 01092027\nopen NV\ngo NV\n"
                         "enter 1001\ngo QO:1\nenter 90\npress F10\nexpect NA empty"),
            "");
  // Ten pounds at 3.48 are 34.80, and 200.00 less that are 165.20. The cards keep their 100.00, as
  // the last payment was in cash.
  EXPECT_EQ(posted(company, drawer, "01082027"), 165'20);
  EXPECT_EQ(posted(company, cards), 100'00);
  ASSERT_EQ(
      company.play("pass has been paid\npass was counted\nopen POS\ngo NV\nenter 1001\n"
                   "press F8\nmessage Document is paid\nanswer Y\nmessage Void\nanswer V\nexpect NV = 1002"),
      "");
  // Voiding the sale takes back each way of payment on its own account, not just the total.
  EXPECT_EQ(posted(company, drawer), 0);
  EXPECT_EQ(posted(company, cards), 0);
  EXPECT_EQ(company.check(), "");
}

// Of 348.00 the receipt has brought 148.00, so changing the terms to CASH may ask only for the
// other 200.00. PD then counts both, and the drawer gets no more than the 200.00.
TEST(seed_till, gets_the_rest_of_an_invoice_that_becomes_a_cash_sale) {
  sample_company company("seed");
  EXPECT_EQ(
      company.play("pass Calculate a discount | N\nopen NV\nenter LINDEN\ngo QO:1\nenter 100 | ALF301.A26\n"
                   "press F10\nexpect NA empty\npress F9\nopen CR\nenter LINDEN\ngo NV:1\nenter 1001\n"
                   "go AM:1\nenter 148.00\npress F10\nexpect NM empty\npress F9\nopen NV\ngo NV\n"
                   "enter 1001\ngo TE\nenter CASH\nexpect CA = 200.00\nexpect PD = 348.00\npress F10\n"
                   "expect NA empty\n",
                   "IRIS"),
      "");
  EXPECT_EQ(posted(company, drawer), 20000);
  EXPECT_EQ(company.check(), "");
}

// 2 pounds for 8.00 were paid in cash. It was Linden, who may buy on account, and he got 3.
TEST(seed_till, leaves_the_money_in_the_drawer_when_a_paid_sale_is_corrected) {
  sample_company company("seed");
  // Files the sale and recalls it at once. Waiting for Select: makes sure that 1001 is being
  // changed, and not a new sale typed.
  const std::string again = "press F10\nexpect NV = 1002\ngo NV\nenter 1001\nexpect @ = Select:\n";
  EXPECT_EQ(
      company.play("pass has been paid\npass below cost\nopen POS\ngo QS:1\n"
                   "enter 2 | ALF301.A26\npress F5\n" +
                   again + "go NA\nenter LINDEN\nmessage Zero\nanswer N\n" + again +
                   "expect NA = LINDEN\nexpect WG empty\ngo QS:1\nenter 3\n" + again + "expect WG empty\n"),
      "");
  // Three pounds stay at the till's price of 3.79, which makes 11.37. Linden pays no tax, and his
  // own 3.48 isn't applied. The difference goes through the drawer, so WG stays empty.
  EXPECT_EQ(posted(company, drawer), 1137);
  EXPECT_EQ(company.check(), "");
}

// A card has paid 3.00 of 2 pounds, and no more of 3.
TEST(seed_till, keeps_the_ways_in_which_a_corrected_sale_was_paid) {
  sample_company company("seed");
  EXPECT_EQ(company.play("pass has been paid\npass below cost\nopen POS\ngo QS:1\n"
                         "enter 2 | ALF301.A26\ngo TEN:1\nenter 3.00\ngo BY:1\nenter 2\npress F10\n"
                         "expect NV = 1002\ngo NV\nenter 1001\nexpect @ = Select:\ngo QS:1\nenter 3\n"
                         "press F10\nexpect NV = 1002\n"),
            "");
  // Two pounds were 8.00, of which the card paid 3.00 and cash the rest. Three are 12.00 with tax:
  // the card stays at 3.00, and cash grows from 5.00 to 9.00.
  EXPECT_EQ(posted(company, cards), 300);
  EXPECT_EQ(posted(company, drawer), 900);
}

TEST(seed_till, returns_all_the_money_for_a_sale_that_is_corrected_to_nothing) {
  sample_company company("seed");
  EXPECT_EQ(company.play("pass has been paid\npass below cost\nopen POS\ngo QS:1\n"
                         "enter 2 | ALF301.A26\npress F5 F10\nexpect NV = 1002\ngo NV\nenter 1001\n"
                         "go UP:1\nenter 0\npress F10\nexpect NV = 1002\n"),
            "");
  EXPECT_EQ(posted(company, drawer), 0);
  EXPECT_EQ(company.check(), "");
}

// Ten pounds are 39.98. Each "+" is another bill of 20.00.
TEST(seed_till, finishes_no_sale_before_the_cashier_has_seen_what_is_still_to_be_paid) {
  sample_company company("seed");
  // The 5 is typed without Enter, so F10 has to take it over first and then refuse, offering the
  // missing 34.98 in the next row. With steps of 20, "++-" brings 5.00 to 25.00, and another "+"
  // to 45.00. That is 5.02 more than 39.98, which DUE shows.
  EXPECT_EQ(company.play(R"(open POS
expect SA = WALT
go QS:1
enter 10 | ALF301.A26
press F5
type 5
press F10
message Payment is less than invoice total
answer
expect TEN:2 = 34.98
go ADD
enter 20
go TEN:1
type ++-
expect TEN:1 = 25.00
type +
expect DUE = 5.02
press F11
message Abandon your changes
answer
press F10
expect NV = 1002)",
                         "WALT"),
            "");
  // The price of the goods, not the money handed over: change doesn't count as received.
  EXPECT_EQ(posted(company, drawer), 3998);
}

using seed_till_with_devices = print_service;

TEST_F(seed_till_with_devices, shows_the_sale_and_opens_the_drawer) {
  // Made before the station is set up, because its port goes into the settings there.
  const pole_display pole;
  sample_company company("seed");
  company.set_station("POS PREFS T1=PP=office,OD=27|112|0,PD=" + pole.port + ",PD1=12,PD7=20,PDI=Welcome");
  ASSERT_EQ(company.play("open POS\nenter ~A26^\npress F5 F10\nexpect NV = 1002\npress F4"),
            "");
  // Waits for the total, which comes last, so that the texts before it have arrived when they are
  // looked for.
  const std::string shown = pole.until("Total $199.92");
  for (const char* text :
       {"\fWelcome  ", "\fFORAGE ALFALFA, 301,         1 @ $189.50", "Sales Tax $10.42       Total $199.92"})
    EXPECT_NE(shown.find(text), std::string::npos) << text << " in " << shown;
  // The length is given because the code ends in a zero byte, at which a plain text would stop.
  // These are the bytes 27, 112 and 0 of OD in the station's settings.
  const std::string kick("\x1Bp\0", 3);
  // Expected twice, as the script files a sale and then presses F4.
  EXPECT_EQ(printed(), kick);
  EXPECT_EQ(printed(), kick);
}

// 1000 pounds of bromegrass lie on the scale: of a lot that is sold by pure live seed that many less count.
TEST(seed_scale, tells_the_quantity_of_a_line) {
  const steady_scale scale("ST,GS,+  1000.0 lb\r\n");
  sample_company company("seed");
  company.set_station("SCALE PORT=" + scale.port);
  // Of 1000 pounds 81.58 % count, which gives 815.8. The amount stays 3,580.00, since the same
  // seed is sold. Weighing again over a typed 1 must give 815.8 too, and not the bare 1000.
  EXPECT_EQ(company.play(R"(open NV
enter LINDEN
go IN:1
enter BRM40.B7
go QO:1
press F12
expect QS:1 = 1000
expect AM:1 = 3,580.00
click Seed
go PL:1
expect QS:1 = 815.8
go QS:1
enter 1
press F12
expect QS:1 = 815.8
click Sale
expect AM:1 = 3,580.00)"),
            "");
}

// 1000 pounds of a mix were sold, but only the 15 left the stock that had been typed for its components.
TEST(seed_scale, weighs_a_mix_with_all_that_goes_into_it) {
  const steady_scale scale("ST,GS,+  1000.0 lb\r\n");
  sample_company company("seed");
  company.set_station("SCALE PORT=" + scale.port);
  // Runs the same steps on either screen; only the field for the typed quantity differs.
  // Components of 10 and 5 pounds share the weight two to one: 666.67 and 333.33 of 1000.
  const auto weighed_on = [&](const std::string& screen, const std::string& quantity) {
    const std::string go = "\ngo " + quantity;
    return company.play("pass ORGANIC\nopen " + screen +
                        "\nenter PINE\ngo IN:1\nenter PASTMIX" + go +
                        ":2\nenter 10 | ALF301.A26 | 5 | BRM40.B7" + go +
                        ":1\npress F12\nexpect QO:2 = 666.67\nexpect QO:3 = 333.33\nexpect AM:1 = 3,806.67");
  };
  EXPECT_EQ(weighed_on("NV", "QO"), "");
  EXPECT_EQ(weighed_on("KO", "OQ"), "");
}
}

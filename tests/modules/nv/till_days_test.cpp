// Sales that are paid, corrected or fetched on another day than they were made.
#include "bookkit/bookkit.h"
#include "rightskit/rightskit.h"
#include "shop.h"
#include "tables/nv.h"

namespace {

// Of 107.00 he pays 30.00 in December, 20.00 by card on 01/05, and the rest on 01/08. The card shows on the
// sale, and a rake less takes its price off what he has paid last.
TEST(till, books_what_is_paid_later_on_the_day_it_is_paid) {
  shop s;
  const auto pay_on = [](const char* day, const std::string& how) {
    return std::string("today ") + day + "\nopen POS\ngo NV\nenter 1001\n" + how +
           "\nexpect NV = 1002\npress F9\n";
  };
  ASSERT_EQ(
      s.play("today 12282026\nopen POS\ngo NM\nenter BAKER\ngo QS:1\nenter 5 | RAKE\npress F12\ngo TEN:1\n"
             "enter 30.00\npress F10\nexpect NV = 1002\npress F9\n" +
             pay_on("01052027", "go TEN:2\nenter 20.00\nexpect WG = 57.00\ngo BY:2\nenter 2\npress F10") +
             pay_on("01082027", "press F5\nenter 60.00\nexpect CD = 3.00\npress F10")),
      "");
  EXPECT_EQ(s.posted()["1100"], 0);
  EXPECT_EQ(s.posted()[drawer], 87'00);
  EXPECT_EQ(s.posted("01012027")["1100"], -77'00);
  EXPECT_EQ(s.posted("01012027")[drawer], 57'00);
  EXPECT_EQ(s.posted("01012027")[cards], 20'00);
  EXPECT_EQ(s.posted("01082027")[drawer], 57'00);
  ASSERT_EQ(
      s.play("today 01092027\nopen NV\ngo NV\nenter 1001\ngo QO:1\nenter 4\npress F10\nexpect NM empty"), "");
  EXPECT_EQ(s.posted("01082027")[drawer], 35'60);
  EXPECT_EQ(s.posted()[cards], 20'00);
  ASSERT_EQ(s.play("open POS\ngo NV\nenter 1001\npress F8\nmessage Document is paid\nanswer Y\nmessage Void\n"
                   "answer V\nexpect NV = 1002"),
            "");
  EXPECT_EQ(s.posted()[drawer], 0);
  EXPECT_EQ(s.check(), "");
}

// December is closed, and 79.00 of 160.50 are paid. What comes in January, 20.00 by card, 1.00 and the rest
// by card, changes nothing of December, in no department; another rake would.
TEST(till, takes_the_rest_of_a_sale_whose_period_is_closed) {
  shop s;
  const int db = s.open();
  put_setting(db, "MODULES", "4294967295,0");  // with area::first_centre_postings
  ASSERT_TRUE(create_administrator("ANNA", "secret") && sign_on("ANNA", "secret"));
  ASSERT_TRUE(put_user({"DANA",
                        "",
                        {area::sales},
                        {{area::sales, right_to::point_of_sale, may::open},
                         {area::sales, right_to::sales_invoices, may::edit | may::refile}},
                        true},
                       "secret"));
  s.close();
  ASSERT_EQ(s.play("today 12302026\nopen NV\nenter BAKER | | 5 | RAKE | 2 | SHOVEL\ngo AC:1\nenter 4040.10\n"
                   "go AC:2\nenter 4040.20\ngo CA\nenter 79.00\npress F10\nexpect NM empty"),
            "");
  s.open();
  set_period(db, date_text_to_day("01012027"), 0);
  put_setting(db, "LOCK PERIOD", "Y");
  s.close();
  const auto before = s.posted_to_departments("12312026");
  const std::string sale = "today 01052027\nopen POS\ngo NV\nenter 1001\n";
  ASSERT_EQ(s.play(sale + "go QS:1\nenter 6\npress F5\npress F10\nmessage outside current period\nanswer\n" +
                       "press F9\nmessage Abandon\nanswer Y\n" + sale +
                       "go TEN:2\nenter 20.00\ngo BY:2\nenter 2\npress F10\nexpect NM empty\n" + sale +
                       "go TEN:3\nenter 1.00\npress F10\nexpect NM empty\n" + sale +
                       "go TEN:4\nenter 60.50\ngo BY:4\nenter 2\npress F10\nexpect NM empty",
                   "DANA"),
            "");
  EXPECT_EQ(s.posted_to_departments("12312026"), before);
  auto all = s.posted_to_departments("12312027");
  EXPECT_EQ(all["1010.10"], 53'33);
  EXPECT_EQ(all["1010.20"], 26'67);
  EXPECT_EQ(all["1050.10"], 53'67);
  EXPECT_EQ(all["1050.20"], 26'83);
  EXPECT_EQ(all["1100.10"], 0);
  // Voided, each gives back its own.
  ASSERT_EQ(
      s.play("today 01062027\nopen NV\ngo NV\nenter 1001\npress F8\nmessage Document is paid\nanswer Y\n"
             "message Void\nanswer V\nmessage outside\nanswer Y\nexpect NM empty"),
      "");
  all = s.posted_to_departments("12312027");
  for (const char* emptied : {"1010.10", "1010.20", "1050.10", "1050.20"})
    EXPECT_EQ(all[emptied], 0) << emptied;
  EXPECT_EQ(s.check(), "");
}

// The mulch of a package whose parts are listed has turned out to cost less since.
TEST(till, takes_the_rest_of_a_package_that_was_sold_in_a_closed_period) {
  shop s;
  const std::string price = "go UP:1\nenter ", filed = "\npress F10\nexpect NM empty\npress F9\n",
                    begun = "pass exceeds credit | Y\n";
  ASSERT_EQ(s.play(begun + "today 12282026\nopen VB\nenter IRONWOOD | IW-1 | 10 | MULCH\n" + price + "30.00" +
                   filed + "open NV\nenter BAKER | | 101 | BEDKIT" + filed +
                   "today 01052027\nopen PERIOD\nenter 01012027\npress F10\nexpect menu\n"
                   "pass outside current period | Y\nopen VB\npress F2\n" +
                   price + "3.00" + filed),
            "");
  const auto before = s.posted_to_departments("12312026");
  ASSERT_EQ(s.play(begun + "today 01062027\nopen POS\ngo NV\nenter 1001\ngo TEN:1\nenter 20.00" + filed), "");
  EXPECT_EQ(s.posted_to_departments("12312026"), before);
  EXPECT_EQ(s.check(), "");
}

// Three rakes on 12/30, paid in cash. A day later one comes back, and gloves for 5.35 go with the others.
TEST(till, leaves_the_drawer_of_another_day_as_it_was_counted) {
  shop s;
  const auto correct = [](const char* day, const std::string& how) {
    return std::string("today ") + day + "\nopen POS\ngo NV\nenter 1001\n" + how +
           "\npress F10\nexpect NV = 1002\npress F9\n";
  };
  ASSERT_EQ(s.play("today 12302026\nopen POS\ngo NM\nenter BAKER\ngo QS:1\nenter 3 | RAKE\npress F10\n"
                   "expect NV = 1002\npress F9\n" +
                   correct("12312026", "go QS:1\nenter 2") + correct("12312026", "go IN:2\nenter GLOVES")),
            "");
  EXPECT_EQ(s.posted()[drawer], 48'15);
  EXPECT_EQ(s.posted("12312026")[drawer], -16'05);
  EXPECT_EQ(s.posted()["1100"], 0);
  // He had a rake charged, which the cashier has taken for paid: no money moves.
  ASSERT_EQ(s.play(correct("01042027", "go WG\nenter 21.40")), "");
  EXPECT_EQ(s.posted()[drawer], 26'75);
  EXPECT_EQ(s.posted("01012027")[drawer], 0);
  EXPECT_EQ(s.check(), "");
}

// Two rakes each. The office takes one off the first sale, and voids the second, which comes back once more.
TEST(till, leaves_the_drawer_of_another_day_when_the_office_corrects_or_voids_a_sale) {
  shop s;
  const std::string sale = "go NM\nenter BAKER\ngo QS:1\nenter 2 | RAKE\npress F10\nexpect NV = ",
                    second = "go NV\nenter 1002\npress F8\n";
  ASSERT_EQ(s.play("today 12302026\nopen POS\n" + sale + "1002\n" + sale + "1003\npress F9\n" +
                   "today 01052027\nopen NV\ngo NV\nenter 1001\ngo QO:1\nenter 1\npress F10\n"
                   "expect NM empty\n" +
                   second + "message Document is paid\nanswer Y\nmessage Void\nanswer V\nexpect NM empty"),
            "");
  EXPECT_EQ(s.posted()[drawer], 21'40);
  EXPECT_EQ(s.posted("01012027")[drawer], -64'20);
  EXPECT_EQ(s.posted()["2300"], 0);
  EXPECT_EQ(s.posted()["1100"], 0);
  EXPECT_EQ(s.check(), "");
  ASSERT_EQ(s.play("open NV\n" + second +
                   "message Document is paid\nanswer Y\nmessage \nanswer U\nexpect NM empty"),
            "");
  EXPECT_EQ(s.posted()[drawer], 64'20);
  EXPECT_EQ(s.posted("01012027")[drawer], -21'40);
  EXPECT_EQ(s.check(), "");
}

// A bag of feed for another, one of which has cost 7.77; a hose that was charged; and one that came back.
TEST(till, leaves_the_drawer_of_another_day_though_no_money_lay_there_for_a_sale) {
  shop s;
  const std::string filed = "press F10\nexpect NM empty\n";
  ASSERT_EQ(
      s.play("pass Document is paid | Y\ntoday 12302026\nopen POS\nenter FEED\ngo QS:2\nenter -1 | FEED\n" +
             filed + "go NM\nenter BAKER\nenter HOSE\npress F12\n" + filed + "enter HOSE\n" + filed +
             "press F9\ntoday 12312026\nopen POS\ngo NV\nenter 1003\ngo QS:1\nenter 0\n" + filed +
             "press F9\ntoday 01052027\nopen NV\ngo NV\nenter 1001\ngo UP:1\nenter 7.77\n" + filed +
             "go NV\nenter 1002\ngo TR\nenter CASH\n" + filed +
             "go NV\nenter 1003\npress F8\nmessage Void\nanswer V\nexpect NM empty"),
      "");
  EXPECT_EQ(s.posted()[drawer], 42'80 - 8'23);
  EXPECT_EQ(s.posted("01012027")[drawer], 42'80 - 8'23);
  EXPECT_EQ(s.posted("12312026")[drawer], -8'23);
  EXPECT_EQ(s.check(), "");
}

// 10.00 were put down for a hose in December, and the rest was paid on 01/05, says the till. He owes all of
// it.
TEST(till, takes_what_was_never_paid_off_each_day) {
  shop s;
  ASSERT_EQ(s.play("pass Document is paid | Y\ntoday 12302026\nopen POS\ngo NM\nenter BAKER\nenter HOSE\n"
                   "go TEN:1\nenter 10.00\ngo BY:1\nenter LAYAWAY\npress F10\nexpect NM empty\npress F9\n"
                   "today 01052027\nopen POS\ngo NV\nenter 1001\npress F5 F10\nmessage take them now\n"
                   "answer Y\nexpect NM empty\npress F9\nopen NV\ngo NV\nenter 1001\ngo TR\nenter NET 30\n"
                   "message move it to A/R\nanswer Y\npress F10\nexpect NM empty"),
            "");
  EXPECT_EQ(s.posted()[drawer], 0);
  EXPECT_EQ(s.posted("01012027")[drawer], 0);
  // A sale, one rake of which came back: the cashier hears that all of it was charged.
  const std::string filed = "press F10\nexpect NM empty\n", sale = "go NV\nenter 1002\n";
  ASSERT_EQ(s.play("today 12302026\nopen POS\ngo NM\nenter BAKER\ngo QS:1\nenter 2 | RAKE\n" + filed +
                   "today 12312026\n" + sale + "go QS:1\nenter 1\n" + filed + "today 01052027\n" + sale +
                   "press F12\n" + filed),
            "");
  EXPECT_EQ(s.posted()[drawer], 0);
  EXPECT_EQ(s.posted("12312026")[drawer], 0);
}

// 30.00 in December, 20.00 on 01/05. The rakes are fetched, and the rest paid, on 01/06.
TEST(till, leaves_what_is_put_down_for_a_layaway_on_its_day) {
  shop s;
  const std::string again = "\nopen POS\ngo NV\nenter 1001\n",
                    filed = "\npress F10\nexpect NV = 1002\npress F9\n";
  ASSERT_EQ(
      s.play("today 12282026\nopen NV\nenter BAKER | | 5 | RAKE\ngo TR\nenter LAYAWAY\ngo CA\nenter 30.00" +
             filed + "today 01052027" + again + "go TEN:2\nenter 20.00" + filed +
             "today 01062027\nopen NV\ngo NV\nenter 1001\ngo TR\nenter CASH\nexpect DT = 01062027" + filed),
      "");
  EXPECT_EQ(s.posted()[drawer], 107'00);
  EXPECT_EQ(s.posted("01012027")[drawer], 77'00);
  EXPECT_EQ(s.posted("01062027")[drawer], 57'00);
  EXPECT_EQ(s.posted("01062027")["4040"], -100'00);
  EXPECT_EQ(s.posted()["1100"], 0);
  EXPECT_EQ(s.posted()["2300"], 0);
  EXPECT_EQ(s.check(), "");
}

// A hose for 42.80: 10.00 are put down at the till, and the rest is paid when it is fetched.
TEST(till, lays_goods_away_for_a_deposit_until_they_are_fetched) {
  shop s;
  const std::string lay_away =
                        "go NM\nenter BAKER\nenter HOSE\ngo TEN:1\nenter 10.00\n"
                        "go BY:1\nenter LAYAWAY\nexpect WG = 32.80\npress F10\nexpect NM empty\n",
                    fetched = "message take them now\nanswer Y\nexpect NM empty\n";
  ASSERT_EQ(s.play("today 12282026\nopen POS\n" + lay_away + lay_away + lay_away), "");
  EXPECT_EQ(s.posted()[drawer], 30'00);
  EXPECT_EQ(s.posted()["4040"], 0);
  ASSERT_EQ(s.play("today 01052027\nopen POS\ngo NV\nenter 1001\npress F5 F10\n" + fetched +
                   "go NV\nenter 1002\npress F7\n" + fetched +
                   "press F9\n"
                   // The last one in the office, and a second hose goes with it.
                   "open NV\ngo NV\nenter 1003\ngo TR\nenter CASH\npress F10\nexpect NM empty\npress F9\n"
                   "open POS\ngo NV\nenter 1003\ngo QS:1\nenter 2\npress F10\nexpect NM empty"),
            "");
  EXPECT_EQ(s.posted()[drawer], 3 * 42'80 + 10'00);
  EXPECT_EQ(s.posted()[cards], 32'80);
  EXPECT_EQ(s.posted("01042027")[drawer], 3 * 42'80 - 20'00);
  EXPECT_EQ(s.posted()["4040"], -160'00);
  EXPECT_EQ(s.check(), "");
}

// "LAYAWAY" stands beside what was paid, as on sales of former years.
TEST(till, leaves_a_sale_sold_that_was_only_called_a_layaway) {
  shop s;
  ASSERT_EQ(s.play("open POS\ngo NM\nenter BAKER\nenter HOSE\ngo TEN:1\nenter 10.00\npress F12 F10\n"
                   "expect NM empty"),
            "");
  const int db = s.open();
  record_ptr sale(rcred(db, mlfirst(db, dadfil(db, nv::table))));
  occ_put_text(sale.get(), nv::text::paid_by, 1, "LAYAWAY");
  rcwrtd(db, sale);
  s.close();
  ASSERT_EQ(s.play("open POS\ngo NV\nenter 1001\npress F5 F10\nexpect NM empty"), "");
  EXPECT_EQ(s.posted()[drawer], 42'80);
  EXPECT_EQ(s.posted()["4040"], -40'00);
}

// A hose was paid on the day when it was laid away. He takes a rake for 21.40 in its place.
TEST(till, gives_back_what_a_layaway_was_overpaid_on_the_day_when_it_is_fetched) {
  shop s;
  ASSERT_EQ(s.play("today 12282026\nopen POS\ngo NM\nenter BAKER\nenter HOSE\ngo BY:1\nenter LAYAWAY\n"
                   "press F10\nexpect NM empty\ntoday 01052027\ngo NV\nenter 1001\ngo IN:1\nenter RAKE\n"
                   "press F10\nmessage take them now\nanswer Y\nexpect NM empty"),
            "");
  EXPECT_EQ(s.posted()[drawer], 21'40);
  EXPECT_EQ(s.posted("01042027")[drawer], -21'40);
}

// From January on the tax is 8 percent, not 7: 40 cents more for the first hose. The second one was paid.
TEST(till, taxes_what_is_open_of_a_layaway_on_the_day_when_it_is_fetched) {
  const std::string lay_away = "go NM\nenter BAKER\nenter HOSE\ngo BY:1\nenter LAYAWAY\n",
                    filed = "press F10\nexpect NM empty\n";
  EXPECT_EQ(shop().play("open TAXES\ngo TAX:4\nenter IA-CEDAR | IA | Cedar Hollow | | 01012027 | 8 | 2100\n"
                        "press F10\nexpect menu\ntoday 12282026\nopen POS\n" +
                        lay_away + "go TEN:1\nenter 10.00\n" + filed + lay_away + filed +
                        "today 01052027\ngo NV\nenter 1001\npress F5\nexpect TEN:2 = 32.80\npress F10\n"
                        "message take them now\nanswer Y\nexpect TEN:2 = 33.20\n" +
                        filed +
                        "go NV\nenter 1002\npress F10\nmessage take them now\nanswer Y\n"
                        "expect NM empty\ngo NV\nenter 1002\nexpect GT = 42.80"),
            "");
}

// A hose of New Year's Eve that is paid in the new year, with 8 percent of tax for 7.
TEST(till, taxes_a_sale_on_the_day_when_it_is_paid) {
  const auto sold = [](const std::string& cash_or_card, const std::string& again) {
    return "today 12312026\nopen POS\nenter HOSE\nexpect GT = 42.80\ntoday 01012027\npress " + cash_or_card +
           "\nexpect GT = 43.20\npress " + again +
           "\nexpect IN:1 empty\npress F2\nexpect GT = 43.20\nexpect DT = 01/01/2027\n";
  };
  EXPECT_EQ(
      shop().play("open TAXES\ngo TAX:4\nenter IA-CEDAR | IA | Cedar Hollow | | 01012027 | 8 | 2100\n"
                  "press F10\nexpect menu\n" +
                  sold("F5 F10", "F10") + "close\n" + sold("F7", "F7") + "expect DS:2 = Paid $43.20 TEST"),
      "");
}

// 10.00 were put down in December. The hose is fetched, paid and brought back on 01/05.
TEST(till, leaves_what_was_put_down_on_its_day_when_the_goods_come_back_at_once) {
  shop s;
  ASSERT_EQ(s.play("today 12282026\nopen POS\ngo NM\nenter BAKER\nenter HOSE\ngo BY:1\nenter LAYAWAY\n"
                   "go TEN:1\nenter 10.00\npress F12 F10\nexpect NM empty\ntoday 01052027\ngo NV\n"
                   "enter 1001\npress F5 F10\nmessage take them now\nanswer Y\nexpect NM empty\ngo NV\n"
                   "enter 1001\npress F8\nmessage Document is paid\nanswer Y\nmessage Void\nanswer V\n"
                   "expect NM empty"),
            "");
  EXPECT_EQ(s.posted()[drawer], 0);
  EXPECT_EQ(s.posted("01042027")[drawer], -10'00);
  EXPECT_EQ(s.check(), "");
}

// Of two hoses, 50.00 in cash and 35.60 by card, one came back at once. The office charges a third one later.
TEST(till, leaves_the_day_on_which_goods_came_back_when_the_office_adds_others) {
  shop s;
  const std::string again = "expect NM empty\ngo NV\nenter 1001\n";
  ASSERT_EQ(
      s.play("today 12282026\nopen POS\ngo QS:1\nenter 2 | HOSE\ngo TEN:1\nenter 50.00\npress F7\n" + again +
             "go QS:1\nenter 1\npress F10\nexpect NM empty\npress F9\n"
             "today 01052027\nopen NV\n" +
             again + "go QO:1\nenter 3\npress F10\nexpect NM empty"),
      "");
  EXPECT_EQ(s.posted()[cards], 35'60);
  EXPECT_EQ(s.posted("01052027")[cards], 0);
  EXPECT_EQ(s.posted("01052027")[drawer], 85'60);
}

// The hose was paid by somebody who is taxed. Miller is exempt, and gets 2.80 back two days later.
TEST(till, pays_out_a_credit_on_the_day_when_it_is_fetched) {
  shop s;
  ASSERT_EQ(
      s.play("pass move it to | N\ntoday 12282026\nopen POS\ngo NM\nenter BAKER\nenter HOSE\npress F10\n"
             "expect NM empty\npress F9\nopen NV\ngo NV\nenter 1001\ngo NM\nenter MILLER\n"
             "expect WG = -2.80\npress F10\nexpect NM empty\npress F9\ntoday 01052027\nopen POS\n"
             "go NV\nenter 1001\npress F5 F10\nexpect NM empty"),
      "");
  EXPECT_EQ(s.posted("01042027")[drawer], -2'80);
}

}

// Money that comes in advance, or that no invoice names.
#include "payment.h"

namespace {

// Plays receipts and checks whose lines name no invoice and looks at the account that is proposed
// for them. For customers that is 1100 while they owe something without an invoice, and 2300 for
// money in advance; for vendors it is 2010 or an account of their own. Later receipts, checks and
// invoices can use what lies on 2300, and the tests follow it until nothing is left, also when two
// forms want it at once.
TEST_F(payment, with_more_than_is_owed_leaves_a_prepayment_that_the_next_invoice_tells_of) {
  // With this setting the invoice screen tells of prepayments once the customer is entered. Tests
  // that don't set it enter such a customer without expecting the message.
  put_setting(db, "REPORT PREPAY", "Y");
  ASSERT_EQ(
      company.play(
          "open CR\nenter GREEN | 1002 | 23.32\ngo DS:2\nenter Paid ahead | 50.00\nexpect AC:2 = 2300\n" +
          filed + "open NV\nenter GREEN\n" + told("Customer has prepayments on receipt(s) 5001")),
      "");
  EXPECT_EQ(accounts(), (figures{{"1010", 73'32}, {"1100", -23'32}, {"2300", -50'00}}));
}

TEST_F(payment, in_advance_is_listed_until_invoices_have_used_it_up) {
  put_setting(db, "REPORT PREPAY", "Y");
  const std::string star = "go NV:2\ntype *\npress Enter\nexpect AC:2 = 2300\n";
  // Of the 80.00, the first receipt takes only the 53.50 that its invoice needs. The other 26.50
  // go against invoice 1003, also over 53.50, which leaves 27.00 to receive. After that a new
  // invoice brings no message.
  ASSERT_EQ(company.play("open CR\nenter BAKER\ngo DS:1\nenter Paid ahead | 80.00\n" + filed +
                         "enter BAKER | 1001\n" + star + "expect AM:2 = -53.50\n" + filed +
                         "open NV\nenter BAKER\n" + told("prepayments on receipt(s) 5001") +
                         "go QO:1\nenter 2 | SHOVEL\n" + filed + "open CR\nenter BAKER | 1003\n" + star +
                         "expect GT = 27.00\n" + filed + "open NV\nenter BAKER"),
            "");
  EXPECT_EQ(accounts()["1010"], 107'00);
  EXPECT_EQ(accounts()["2300"], 0);
  // Invoice 1001 was charged before counting began, so its payment shows as -53.50, while 1003 and
  // its payment cancel out.
  EXPECT_EQ(customers(), (figures{{"BAKER", -53'50}}));
}

// Of 100.00, 20.00 are given back by check, and 50.00 taken off an invoice.
TEST_F(payment, in_advance_can_be_used_once) {
  const std::string star = "open CR\nenter BAKER\ngo NV:1\ntype *\n";
  // 100.00 less 20.00 by check and 50.00 off the invoice leaves 30.00, which the receipt takes as
  // a negative line. The 50.00 were posted to 2300.20 and still count against 2300. The list also
  // has Baker's invoices, and the nine Downs pass them to reach the balance at its end.
  ASSERT_EQ(company.play("open CR\nenter BAKER\ngo DS:1\nenter Paid ahead | 100.00\n" + filed +
                         "open CD\nenter BAKER\ngo DS:1\nenter Paid back | 20.00\n" +
                         told("BAKER is owed 100.00", "Y") + "expect AC:1 = 2300\n" + filed +
                         "open NV\nenter BAKER | | 5 | RAKE\ngo DS:2\nenter Less deposit\ngo AM:2\n" +
                         "enter -50.00\ngo AC:2\nenter 2300.20\nexpect TA = 7.00\n" + filed + star +
                         "press Down x9 Enter\nexpect AC:1 = 2300\nexpect AM:1 = -30.00\n" + filed),
            "");
  EXPECT_EQ(accounts()["2300"], 0);
}

// Of 50.00, one invoice takes off all, and the next one 10.00 more. What was put down for a hose in the shop
// stays that.
TEST_F(payment, in_advance_is_taken_off_once_by_invoices) {
  put_setting(db, "REPORT PREPAY", "Y");
  // The amount goes between these two pieces. The second one presses F10 itself and expects
  // nothing, because a question can follow instead of an empty form.
  const std::string less = "go QO:1\nenter 5 | RAKE\ngo DS:2\nenter Less deposit\ngo AM:2\nenter ",
                    deposit = "\ngo AC:2\nenter 2300\npress F10\n";
  // The 10.00 for the hose are not offered to the second invoice, so 0.00 is left for it. Voiding
  // invoice 1004 frees its 50.00, and another invoice takes them. Bringing 1004 back would use
  // them twice, so that is asked about and declined.
  EXPECT_EQ(company.play("open POS\ngo NM\nenter BAKER\nenter HOSE\ngo BY:1\nenter LAYAWAY\ngo TEN:1\n"
                         "enter 10.00\npress F10\nexpect NM empty\npress F9\n"
                         "open CR\nenter BAKER\ngo DS:1\nenter Paid ahead | 50.00\n" +
                         filed + "open NV\nenter BAKER\n" + told("prepayments on receipt(s) 5001") + less +
                         "-50.00" + deposit + "expect NM empty\nenter BAKER\n" + less + "-10.00" + deposit +
                         told("Of what BAKER has paid in advance only 0.00 is left", "N") +
                         "pass Abandon | Y\npress F9\nopen CD\nenter BAKER\ngo NV:1\ntype *\n" +
                         told("There are no unpaid invoices") +
                         // Another one has it while the first is void.
                         "press F9\nopen NV\ngo NV\nenter 1004\npress F8\n" + told("oid or delete", "V") +
                         "expect NM empty\ngo NM\nenter BAKER\n" + told("prepayments on receipt(s) 5001") +
                         less + "-50.00" + deposit + "expect NM empty\ngo NV\nenter 1004\npress F8\n" +
                         told("n-void or delete", "U") + told("only 0.00 is left - unvoid anyway", "N")),
            "");
}

TEST_F(payment, of_what_was_kept_back_on_a_bill_is_known_by_its_amount) {
  // The bill leaves 20.00 on 2010 without an invoice. 15.00 doesn't match that and gets the
  // vendor's account 5010; exactly 20.00 is taken for it and gets 2010.
  EXPECT_EQ(
      company.play("open VB\nenter OLDMILL | M-1\ngo DS:1\nenter Fence\ngo AM:1\nenter 200.00\ngo DS:2\n"
                   "enter Less 10% retained\ngo AM:2\nenter -20.00\ngo AC:2\nenter 2010\n" +
                   filed +
                   "open CD\nenter OLDMILL\ngo DS:1\nenter Stamps | 15.00\nexpect AC:1 = 5010\n"
                   "go AM:1\nenter 20.00\nexpect AC:1 = 2010"),
      "");
}

// The first of two jobs is done.
TEST_F(payment, of_what_was_kept_back_on_one_of_two_invoices_is_known_by_its_amount) {
  const auto keep_back = [](const std::string& begun, const std::string& part, const char* account) {
    return begun + "go DS:1\nenter Fence\ngo AM:1\nenter 200.00\ngo DS:2\nenter Retained\ngo AM:2\nenter -" +
           part + "\ngo AC:2\nenter " + account + '\n' + filed;
  };
  // Baker has 10.00 and 20.00 kept back, and 20.00 matches one of them though the sum is 30.00;
  // 15.00 matches neither and goes to 2300. For Old Mill the list shows both parts as one entry of
  // 30.00. Once that was chosen, 2010 stays even for 15.00.
  EXPECT_EQ(company.play("open NV\n" + keep_back("enter BAKER\n", "10.00", "1100") +
                         keep_back("enter BAKER\n", "20.00", "1100") +
                         "press F9\nopen CR\nenter BAKER\ngo DS:1\nenter Porch | 20.00\nexpect AC:1 = 1100\n"
                         "go AM:1\nenter 15.00\nexpect AC:1 = 2300\npress F6 F9\nopen VB\n" +
                         keep_back("enter OLDMILL | M-1\n", "10.00", "2010") +
                         keep_back("enter OLDMILL | M-2\n", "20.00", "2010") +
                         "press F9\nopen CD\nenter OLDMILL\ngo DS:1\nenter Fence | 20.00\n" +
                         told("is owed 30.00 without an invoice", "Y") +
                         "expect AC:1 = 2010\npress F6\n"
                         // Of what was chosen from the list only a part is paid.
                         "enter OLDMILL\ngo NV:1\ntype *\npress Down x9 Enter\nexpect AM:1 = 30.00\n"
                         "go AM:1\nenter 15.00\nexpect AC:1 = 2010"),
            "");
}

// On two invoices a part is kept back, each in a department of its own.
TEST_F(payment, takes_the_balance_that_was_chosen) {
  const auto keep_back = [](const std::string& part, const std::string& account) {
    return "enter BAKER | | 5 | RAKE\ngo DS:2\nenter Retained\ngo AM:2\nenter -" + part +
           "\ngo AC:2\nenter " + account + '\n' + filed;
  };
  // Each department has an entry of its own in the list. The last one must bring both its amount
  // and its account, not the sum of 30.00.
  EXPECT_EQ(company.play("open NV\n" + keep_back("10.00", "1100.10") + keep_back("20.00", "1100.20") +
                         "open CR\nenter BAKER\ngo NV:1\ntype *\npress Down x9 Enter\n"
                         "expect AM:1 = 20.00\nexpect AC:1 = 1100.20"),
            "");
}

TEST_F(payment, in_advance_is_listed_for_a_check_that_gives_it_back) {
  const std::string star = "open CD\nenter BAKER\ngo NV:1\ntype *\n";
  // Baker still owes invoice 1001, but a check can't collect it. So the prepayment comes first in
  // the list, and once it is given back the list is empty.
  EXPECT_EQ(company.play("open CR\nenter BAKER\ngo DS:1\nenter Paid ahead | 100.00\n" + filed + star +
                         "press Enter\nexpect AC:1 = 2300\nexpect GT = 100.00\n" + filed + star +
                         told("There are no unpaid invoices")),
            "");
  EXPECT_EQ(accounts()["2300"], 0);
}

// Two clerks have his money on the screen at once, on a check as on a receipt.
TEST_F(payment, in_advance_that_a_colleague_has_used_meanwhile_is_asked_about) {
  const std::string paid_ahead = "open CR\nenter BAKER\ngo DS:1\nenter Paid ahead | 30.00\n" + filed,
                    by_check = "open CD\nenter BAKER\ngo NV:1\ntype *\npress Enter\nexpect AC:1 = 2300\n",
                    off_invoice =
                        "open CR\nenter BAKER | 1001\ngo NV:2\ntype *\npress Enter\nexpect AC:2 = 2300\n";
  for (const std::string& begun : {by_check, off_invoice}) {
    // The first form stays open while a check on top of it is filed and uses the 30.00. F9 returns
    // to the first form, whose F10 must look at the balance again and not rely on what it was when
    // the line was chosen.
    EXPECT_EQ(company.play(paid_ahead + begun + by_check + filed + "press F9\npress F10\n" +
                           told("Of the 30.00 on account only 0.00 is left by now", "N") +
                           "pass Abandon | Y\npress F9"),
              "");
    // Back at 0 in each round, so the next one begins with just its own 30.00.
    EXPECT_EQ(accounts()["2300"], 0);
  }
}

TEST_F(payment, of_what_a_vendor_is_owed_without_an_invoice_is_made_by_one_clerk) {
  const std::string all =
      "open CD\nenter TRICOUNTY\ngo DS:1\nenter Old balance | 9315.20\nexpect AC:1 = 2010\n";
  EXPECT_EQ(company.play(all + all + filed + "press F9\npress F10\n" +
                         told("Of the 9,315.20 on account only 0.00 is left by now", "N") +
                         "pass Abandon | Y\npress F9"),
            "");
  // The balance is paid once, by the check that was filed first.
  EXPECT_EQ(accounts()["2010"], 9315'20);
}

// Dunn began the year with 2,185.50 for which there is no invoice, and Tricounty was owed 9,315.20.
TEST_F(payment, goes_to_the_balance_that_the_books_began_with_until_that_is_paid) {
  // 2,000.00 + 185.50 pay Dunn's old balance, so the next 50.00 are in advance. The receipt begun
  // for Kramer changes its account to 2300 when the name becomes Dunn, who owes nothing by then.
  ASSERT_EQ(
      company.play("open CR\nenter DUNN\ngo DS:1\nenter On account | 2000.00\nexpect AC:1 = 1100\n" + filed +
                   "enter DUNN\ngo DS:1\nenter The rest | 185.50\nexpect AC:1 = 1100\ngo DS:2\n"
                   "enter Paid ahead | 50.00\nexpect AC:2 = 2300\n" +
                   filed +
                   "enter KRAMER\ngo DS:1\nenter More | 1.00\nexpect AC:1 = 1100\ngo NM\nenter DUNN\n"
                   "expect AC:1 = 2300\n" +
                   filed),
      "");
  // The 50.00 and the 1.00 on 2300 are not in this figure, which holds only what was paid on the
  // old balance.
  EXPECT_EQ(customers(), (figures{{"DUNN", -2185'50}}));

  // Both lines were on what Kramer owes, which the second one pays whole. Lakeside owes nothing.
  EXPECT_EQ(company.play(
                "open CR\nenter KRAMER\ngo DS:1\nenter For hay | 11.37\ngo DS:2\n"
                "enter On account | 2000.00\nexpect AC:2 = 1100\n" +
                filed + "open NV\nenter KRAMER | | 1 | SHOVEL\n" + filed +
                "open CR\npress F2\ngo NM\nenter LAKESIDE\nexpect AC:1 = 2300\nexpect AC:2 = 2300\n" + filed),
            "");
  // What pays an invoice after all, or is deleted, leaves the old debt to the line below.
  EXPECT_EQ(company.play("open CR\nenter KRAMER\ngo DS:1\nenter On account | 2000.00\ngo DS:2\n"
                         "enter More | 5.00\nexpect AC:2 = 2300\ngo NV:1\nenter 1003\nexpect AC:2 = 1100\n"
                         "go NV:1\npress Delete Enter\nexpect AC:1 = 1100\nexpect AC:2 = 2300\n"
                         "go DS:1\npress Ctrl+Delete\nexpect AM:1 = 5.00\nexpect AC:1 = 1100\n"),
            "");
  // The typed 5020 stays when the amount changes. With 9,000.00 on 2010, 315.20 is left: 3,152.00
  // is too much for that and goes to 5020, while 315.20 fits. Then nothing is left for the stamps.
  EXPECT_EQ(
      company.play("open CD\nenter TRICOUNTY\ngo DS:1\nenter Stamps | 1.00\n" + told("a part of that", "N") +
                   "expect AC:1 = 5020\ngo NM\npress F9\n" + told("Abandon", "Y") +
                   "open CD\nenter TRICOUNTY\ngo DS:1\nenter On account | 900.00\n" +
                   told("owed 9,315.20 without an invoice. Is this a part of that", "Y") +
                   "expect AC:1 = 2010\n"
                   "go AC:1\nenter 5020\ngo AM:1\nenter 9000.00\nexpect AC:1 = 5020\ngo AC:1\nenter 2010\n"
                   "go DS:2\nenter The rest | 3152.00\nexpect AC:2 = 5020\ngo AM:2\nenter 315.20\n"
                   "expect AC:2 = 2010\ngo DS:3\nenter Stamps | 1.00\nexpect AC:3 = 5020\n" +
                   filed),
      "");
  EXPECT_EQ(accounts()["2010"], 9315'20);
  // After the deposit 50.00 stand in our favour on 2010. The line of -50.00 uses them up, so the
  // returns of -5.00 go to 5020.
  EXPECT_EQ(
      company.play("open CD\nenter TRICOUNTY\ngo DS:1\nenter Deposit | 50.00\ngo AC:1\nenter 2010\n" + filed +
                   "enter TRICOUNTY\ngo DS:1\nenter Freight | 80.00\nexpect AC:1 = 5020\ngo DS:2\n"
                   "enter Less the deposit | -50.00\nexpect AC:2 = 2010\ngo DS:3\nenter Returns | -5.00\n"
                   "expect AC:3 = 5020\n" +
                   filed),
      "");
  // Nobody typed an account here, so it follows the vendor: 5040 for Ironwood and 5010 again for
  // Old Mill.
  EXPECT_EQ(
      company.play("open CD\nenter OLDMILL\ngo DS:1\nenter Stamps | 1.00\n" + filed +
                   "press F2\ngo NM\nenter IRONWOOD\n" + told("a part of that", "N") +
                   "expect AC:1 = 5040\n" + filed + "press F2\ngo NM\nenter OLDMILL\nexpect AC:1 = 5010"),
      "");

  // An account that was typed stays, also where another vendor isn't owed anything on it.
  EXPECT_EQ(company.play("open CD\nenter IRONWOOD\ngo DS:1\nenter Deposit | 50.00\n" +
                         told("a part of that", "Y") + "go AC:1\npress Home Shift+End\nenter 2010\n" + filed +
                         "press F2\ngo NM\nenter OLDMILL\nexpect AC:1 = 2010\n" + filed),
            "");
}

}

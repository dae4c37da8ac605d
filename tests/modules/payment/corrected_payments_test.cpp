// Receipts and checks whose invoice, amount or account is put right.
#include "payment.h"
#include "tables/cr.h"

namespace {

// Figures are in cents, debits positive and credits negative. Two percent of 53.50 is 1.07, so the
// bank gets 52.43, 1100 loses the whole 53.50 and 4900 bears the difference. The receipt is then
// refiled, voided and brought back.
TEST_F(payment, of_an_invoice_stands_in_the_books_until_it_is_voided) {
  ASSERT_EQ(
      company.play("open CR\nenter BAKER | 1001\nexpect AM:1 = 53.50\nexpect AC:1 = 1100\ngo DI:1\nenter 2\n"
                   "expect NE:1 = 52.43\nexpect GT = 52.43\n" +
                   filed),
      "");
  // Whole maps are compared, so a posting to an account that isn't listed fails the test too. The
  // invoice was there before, and its own 53.50 isn't counted.
  EXPECT_EQ(accounts(), (figures{{"1010", 52'43}, {"1100", -53'50}, {"4900", 1'07}}));
  EXPECT_EQ(customers(), (figures{{"BAKER", -53'50}}));
  EXPECT_EQ(invoice_figure("1001", nv::fixed::paid), 53'50);
  EXPECT_TRUE(is_paid(T_INVOICE, "1001", nv::fixed::flags));
  // The invoice points back at its receipt. Voiding has to take that out again, which is why the
  // receipts are counted below.
  EXPECT_EQ(occ_value(read(T_INVOICE, "1001").get(), nv::value::receipts, 1), address_of(T_CR, "5001"));

  ASSERT_EQ(
      company.play(
          "open CR\npress F2\nexpect NV:1 = 1001\nexpect DI:1 = 2.00\nexpect NE:1 = 52.43\nexpect BK = 1010\n"
          "go ME\nenter by mail\n" +
          filed),
      "");
  EXPECT_EQ(accounts(), (figures{{"1010", 52'43}, {"1100", -53'50}, {"4900", 1'07}}));
  ASSERT_EQ(company.play("open CR\npress F2\n" + undone("V") + "expect @ = Add:"), "");
  EXPECT_EQ(accounts(), figures{});
  EXPECT_EQ(invoice_figure("1001", nv::fixed::paid), 0);
  EXPECT_FALSE(is_paid(T_INVOICE, "1001", nv::fixed::flags));
  EXPECT_EQ(occ_count_values(read(T_INVOICE, "1001").get(), nv::value::receipts), 0);
  ASSERT_EQ(company.play("open CR\npress F2\n" + undone("U") + "expect @ = Add:"), "");
  EXPECT_TRUE(is_paid(T_INVOICE, "1001", nv::fixed::flags));
}

// The rest was paid in cash when the receipt turned out to be somebody else's.
TEST_F(payment, that_was_for_another_invoice_leaves_a_cash_sale_owed) {
  // 20.00 of 53.50 comes by receipt, and the sale then becomes one in cash for the other 33.50. It
  // is filed once more after the receipt is voided, and that mustn't take the freed 20.00 from the
  // drawer.
  const std::string sale = "close\nopen NV\ngo NV\nenter 1001\n", receipt = "close\nopen CR\npress F2\n";
  ASSERT_EQ(company.play("open CR\nenter BAKER | 1001\ngo AM:1\nenter 20.00\n" + filed + sale +
                         "go TR\nenter CASH\nexpect CA = 33.50\n" + filed + receipt + undone("V") +
                         "expect @ = Add:\n" + sale + "go BQ\nenter P-1\n" + filed),
            "");
  EXPECT_EQ(accounts(), (figures{{"1010", 33'50}, {"1100", -33'50}}));
}

// Also when the part was filed, or typed over what was.
TEST_F(payment, of_a_mistyped_part_has_the_discount_again_when_all_of_it_is_typed) {
  // Ten shovels at 25.00 are 250.00, less 2 percent 245.00. A part keeps that rate: 24.50 of money
  // stands for 25.00 of debt.
  const std::string stored = filed + "press F2\n", of_amount = "go AM:1\nenter 25.00\n",
                    of_money = "go NE:1\nenter 24.50\n", right = "expect AM:1 = 250.00\nexpect GT = 245.00\n",
                    all_owed = "go AM:1\nenter 250.00\n" + right,
                    all_money = "go NE:1\nenter 245.00\n" + right;
  // Once 0 has been typed as the discount it stays so, even over a filed part: the last 250.00
  // brings 250.00 and not 245.00.
  EXPECT_EQ(
      company.play("today 03012026\nopen NV\nenter MILLER | | 10 | SHOVEL\ngo UP:1\nenter 25.00\n" + filed +
                   "today 03112026\nopen CR\nenter MILLER | 1003\n" + of_money + all_money + stored +
                   of_money + all_money + of_amount + all_owed + stored + of_amount + stored + all_money +
                   "go NE:1\nenter 250.00\n" + stored + all_money + "go DI:1\nenter 0\n" + stored + of_amount +
                   "go AM:1\nenter 250.00\nexpect GT = 250.00\n"),
      "");
}

// Baker owes 53.50. What has come doesn't change with a discount that is typed later, on a filed receipt
// neither.
TEST_F(payment, brings_the_money_that_was_typed_whatever_discount_is_typed_beside_it) {
  // The amount is worked out from the money: 52.43 / 0.98 = 53.50. At 5 percent it would be 55.19,
  // more than is owed, so it stops at 53.50 and the discount shows as 2.00. The typed 5 isn't
  // forgotten, for 9.50 then pays 10.00.
  const std::string came = "expect GT = 52.43\n", refiled = filed + "press F2\n";
  EXPECT_EQ(company.play("open CR\nenter BAKER | 1001\ngo NE:1\nenter 52.43\ngo DI:1\nenter 2\n"
                         "expect AM:1 = 53.50\n" +
                         came + refiled + "go DI:1\nenter 0\nexpect AM:1 = 52.43\n" + came + refiled +
                         "go DI:1\nenter 5\nexpect AM:1 = 53.50\nexpect DI:1 = 2.00\n" + came +
                         "go NE:1\nenter 9.50\nexpect AM:1 = 10.00\n"),
            "");
}

TEST_F(payment, has_what_is_usual_again_where_a_figure_or_the_bank_is_emptied) {
  // An emptied field falls back on what is usual: all of the 250.00, the 2 percent, bank 1010.
  // Emptying the discount when it is the usual one already takes it off, and 250.00 is due.
  const std::string emptied = "press Ctrl+A Delete Tab\n", again = emptied + "expect GT = 245.00\n";
  EXPECT_EQ(company.play("today 03012026\nopen NV\nenter MILLER | | 10 | SHOVEL\ngo UP:1\nenter 25.00\n" +
                         filed + "today 03112026\nopen CR\nenter MILLER | 1003\ngo AM:1\nenter 100.00\n" +
                         "go AM:1\n" + again + "go NE:1\nenter 50.00\ngo NE:1\n" + again +
                         "go DI:1\nenter 5\ngo DI:1\n" + again + "go BK\nenter 1020\ngo BK\n" + emptied +
                         "expect BK = 1010\ngo DI:1\n" + emptied + "expect GT = 250.00\n"),
            "");
  EXPECT_EQ(company.play("open CD\nenter GREEN\ngo AM:1\nenter 25.00\ngo NE:1\nenter 3.00\ngo NE:1\n" +
                         emptied + "expect AM:1 = 25.00\nexpect NE:1 = 25.00\n"),
            "");
}

// 20.00 was taken off what is owed to him, and nobody had said so.
TEST_F(payment, asks_about_an_old_debt_when_its_mistyped_account_is_emptied) {
  const std::string asked = "message without an invoice\n";
  // The typed 6310 says what the money is for. With the account emptied the program has to choose
  // one itself, and asks first. N means that no debt is paid, and 5040 is put in.
  EXPECT_EQ(company.play("open CD\nenter IRONWOOD\ngo AC:1\nenter 6310\ngo AM:1\nenter 20.00\ngo AC:1\n"
                         "press Ctrl+A Delete Tab\n" +
                         asked + "answer N\nexpect AC:1 = 5040\n"),
            "");
}

// 2,000.00 for hay would have been more than all that Kramer owes.
TEST_F(payment, of_an_old_debt_is_that_again_when_the_line_above_goes_to_another_account) {
  EXPECT_EQ(company.play("open CR\nenter KRAMER\ngo AM:1\nenter 2.05\nexpect AC:1 = 1100\ngo DS:1\n"
                         "press Ctrl+B\ngo AM:1\nenter 2000.00\nexpect AC:2 = 2300\ngo AC:1\n"
                         "enter 4060\nexpect AC:2 = 1100\n"),
            "");
}

// An invoice of 42.75 is gone. What it was paid with is taken off another one, wherever its line stands.
TEST_F(payment, takes_money_off_the_account_that_has_it_whatever_else_is_typed) {
  const std::string others = "go AM:1\nenter 5.00\ngo AC:1\nenter 4060\ngo NV:2\nenter 1001\n",
                    deleted = "go AM:1\npress Ctrl+Delete\nexpect AM:2 = -42.75\nexpect AC:2 = 1100\n";
  EXPECT_EQ(company.play("open NV\nenter BAKER | | 2 | RAKE\ngo XR\nenter 6.875\n" + filed +
                         "open CR\nenter BAKER\ngo NV:1\nenter 1003\n" + filed + "open NV\n" +
                         recall("1003") + "pass un-pay it first | Y\n" + undone("D") + "expect @ = Add:\n" +
                         "open CR\nenter BAKER\n" + others +
                         "go NV:3\ntype *\npress Down x9 Enter\nexpect AM:3 = -42.75\n" + deleted),
            "");
}

// Dunn owes 2,185.50, and gives that twice. What was typed for hay is for hay again.
TEST_F(payment, that_is_a_copy_pays_no_old_debt_once_more) {
  // The first receipt has used up the debt, so the same amount in the copy goes to 2300. The 4060
  // was typed by hand and comes along unchanged.
  EXPECT_EQ(company.play("open CR\nenter DUNN\ngo AM:1\nenter 2185.50\nexpect AC:1 = 1100\ngo AM:2\n"
                         "enter 5.00\ngo AC:2\nenter 4060\npress Alt+F10\n" +
                         told("Copy this record", "Y") + "expect AC:1 = 2300\nexpect AC:2 = 4060\n"),
            "");
}

// 1001 is of 53.50.
TEST_F(payment, is_the_same_however_its_amounts_were_corrected) {
  // The steps pass through figures that don't fit. With 2 percent, 53.00 would stand for 54.08,
  // more than is owed. The 52.43 typed after it must still find the 2 percent, and not the smaller
  // discount of that moment.
  const std::string less_2 = "go NV:1\nenter 1001\ngo DI:1\nenter 2 | ", settled = "expect AM:1 = 53.50\n";
  const std::string steps[] = {
      less_2 + "53.00\ngo NE:1\nenter 52.43\n" + settled + "expect DI:1 = 2.00",
      less_2 + "53.50\ngo NE:1\nenter 52.43\n" + settled + "expect DI:1 = 2.00",
      less_2 + "53.00\ngo NE:1\nenter 49.00\nexpect AM:1 = 50.00\nexpect DI:1 = 2.00",
      less_2 + "53.50\ngo DI:1\nenter 0 | 52.43\nexpect AM:1 = 52.43",
      "go AM:1\nenter 53.50\ngo DI:1\nenter 2 | 53.48\ngo NV:1\nenter 1001\n" + settled +
          "expect NE:1 = 53.48",
  };
  // The receipt is abandoned after each round, so 1001 is still unpaid for the next. The steps are
  // printed when one fails.
  for (const std::string& typed : steps)
    EXPECT_EQ(company.play("open CR\nenter BAKER\n" + typed + "\npass Abandon | Y\npress F9\nexpect menu"),
              "")
        << typed;
}

// One of two rakes that were paid came back.
TEST_F(payment, by_check_gives_back_what_a_credit_memo_has_left) {
  // The star lists what is open for the customer. The invoice of 42.80 was paid in full, so the
  // check can give back the memo's 21.40, and after that the list is empty.
  const std::string star = "open CD\nenter BAKER\ngo NV:1\ntype *\n";
  EXPECT_EQ(
      company.play("open NV\nenter BAKER | | 2 | RAKE\n" + filed + "open CR\nenter BAKER\ngo NV:1\n" +
                   "enter 1003\n" + filed + "open ARMEMO\nenter BAKER\nclick Details\ngo TO\nenter 1003\n" +
                   "click Sale\ngo QO:1\nenter 1 | RAKE\n" + filed + star +
                   "press Enter\nexpect AC:1 = 1100\nexpect GT = 21.40\n" + filed + star +
                   told("There are no unpaid invoices")),
      "");
  EXPECT_EQ(accounts()["1100"], 0);
}

TEST_F(payment, whose_invoice_is_taken_off_pays_nothing_for_it) {
  // The invoice is taken off in two ways: Ctrl+Delete drops the line, and four times Delete
  // empties the number 1001. Both times the total has to go too, or money would be filed that pays
  // nothing.
  ASSERT_EQ(company.play("open CR\nenter BAKER | 1001\ngo NM\nenter MILLER\ngo NV:1\npress Ctrl+Delete\n"
                         "expect GT empty\ngo NM\nenter BAKER\n"
                         "go NV:1\nenter 1001\ngo NV:1\npress Delete x4 Enter\nexpect AM:1 empty\n"
                         "expect DS:1 empty\nexpect GT empty\ngo AM:2\nenter 5.00\n" +
                         filed),
            "");
  // The 5.00 names no invoice, so it goes to 2300 and not against the 53.50 still owed on 1001.
  EXPECT_EQ(accounts(), (figures{{"1010", 5'00}, {"2300", -5'00}}));
}

// Three shovels cost 80.25, of which 53.50 is paid. The paid figure stays as it was, the flag
// goes, and the next receipt offers the difference of 26.75.
TEST_F(payment, of_an_invoice_that_grows_afterwards_leaves_the_rest_to_pay) {
  ASSERT_EQ(company.play("open CR\nenter BAKER | 1001\n" + filed + "open NV\n" + recall("1001") +
                         "go QO:1\nenter 3\n" + filed + "open CR\nenter BAKER | 1001\nexpect AM:1 = 26.75"),
            "");
  EXPECT_EQ(invoice_figure("1001", nv::fixed::paid), 53'50);
  EXPECT_FALSE(is_paid(T_INVOICE, "1001", nv::fixed::flags));
}

// 1310 takes over the 53.50 of the invoice and the 20.00 paid on it, which makes 33.50. 1100 shows
// -53.50 because the invoice stood there before the count began.
TEST_F(payment, goes_with_its_invoice_to_another_account) {
  ASSERT_EQ(company.play("open CR\nenter BAKER | 1001 | 20.00\n" + filed + "open NV\n" + recall("1001") +
                         "go TN\nenter 1310\n" + told("not accounts receivable") + filed),
            "");
  EXPECT_EQ(accounts(), (figures{{"1010", 20'00}, {"1100", -53'50}, {"1310", 33'50}}));
}

// The check was how it was paid. What is void since doesn't leave a bill in cash to be paid once more.
TEST_F(payment, of_a_bill_that_becomes_one_in_cash_is_part_of_that) {
  ASSERT_EQ(
      company.play("open VB\nenter IRONWOOD | IW1 | 5 | HOSE\n" + filed +
                   "open CD\nenter IRONWOOD | IW1 | 40.00\n" + filed +
                   "open VB\ngo VI\nenter IW1\ngo TR\nenter CASH\npress F10\n" + told("CASH purchase", "Y") +
                   "expect NM empty\nopen CD\npress F2\n" + undone("V") + "expect @ = Add:"),
      "");
  // All 120.00 are out of 1020 although the check of 40.00 is void. Nothing is left owed, and the
  // bill still counts as paid.
  EXPECT_EQ(accounts(), (figures{{"1020", -120'00}, {"1230", 120'00}}));
  EXPECT_TRUE(is_paid(T_VB, "6001", vb::fixed::flags));
}

// It was no bill in cash after all: the rest is still owed.
TEST_F(payment, still_counts_when_a_bill_in_cash_becomes_one_on_account_again) {
  const std::string shown = "open VB\ngo VI\nenter IW1\n";
  // While the bill is in cash the check is part of it. Going back to NET 30 must find the 40.00
  // again, as PD shows, and leave 80.00 of 120.00 in 2010.
  ASSERT_EQ(company.play("open VB\nenter IRONWOOD | IW1 | 5 | HOSE\n" + filed +
                         "open CD\nenter IRONWOOD | IW1 | 40.00\n" + filed + shown +
                         "go TR\nenter CASH\npress F10\n" + told("CASH purchase", "Y") + "expect NM empty\n" +
                         shown + "go TR\nenter NET 30\nexpect PD = 40.00\n" + filed),
            "");
  EXPECT_EQ(accounts(), (figures{{"1020", -40'00}, {"1230", 120'00}, {"2010", -80'00}}));
  EXPECT_FALSE(is_paid(T_VB, "6001", vb::fixed::flags));
}

TEST_F(payment, in_a_closed_period_keeps_its_invoice_on_its_account) {
  // None of these three rights reaches into a closed period. The receipt is filed before the
  // period is set and locked, and DANA comes in only afterwards.
  add_clerk(may::file | may::edit | may::refile);
  ASSERT_EQ(company.play("open CR\nenter BAKER | 1001 | 20.00\ngo DT\nenter 01152026\n" + filed), "");
  set_period(db, today(), 0);
  put_setting(db, "LOCK PERIOD", "Y");
  // Moving the invoice to 1310 would move the 20.00 of the receipt too, which means a change to a
  // closed month. So the invoice isn't filed either.
  EXPECT_EQ(
      company.play("open NV\n" + recall("1001") + "go TN\nenter 1310\n" + told("not accounts receivable") +
                       "press F10\n" + told("is outside the current period") + told("has not been filed"),
                   "DANA"),
      "");
  EXPECT_EQ(accounts(), (figures{{"1010", 20'00}, {"1100", -20'00}}));
}

TEST_F(payment, that_is_voided_in_a_closed_period_holds_no_invoice) {
  // The same steps as in the test above, but the receipt is voided before the period closes. It
  // has nothing on 1100 to be moved, so the invoice may go.
  add_clerk(may::file | may::edit | may::refile);
  ASSERT_EQ(company.play("open CR\nenter BAKER | 1001 | 20.00\ngo DT\nenter 01152026\n" + filed +
                         "press F2\n" + undone("V") + "expect @ = Add:"),
            "");
  set_period(db, today(), 0);
  put_setting(db, "LOCK PERIOD", "Y");
  EXPECT_EQ(company.play("open NV\n" + recall("1001") + "go TN\nenter 1310\n" +
                             told("not accounts receivable") + filed,
                         "DANA"),
            "");
  EXPECT_EQ(accounts(), (figures{{"1100", -53'50}, {"1310", 53'50}}));
}

// The money has come, whatever is asked for now.
TEST_F(payment, can_be_put_right_after_its_invoice_was_lowered_or_voided) {
  // The receipt pays 1001 in two lines, 20.00 and the remaining 33.50. When the invoice is lowered
  // to 26.75, a new memo or bank still has to go through, while one cent more on a line is
  // refused.
  const std::string changed = "open CR\npress F2\ngo ME\nenter X\n";
  ASSERT_EQ(company.play("open CR\nenter BAKER | 1001 | 20.00\ngo NV:2\nenter 1001\n" + filed + "open NV\n" +
                         recall("1001") + "go QO:1\nenter 1\n" + filed +
                         "open CR\nenter BAKER\ngo NV:1\ntype *\npress Enter\nexpect AM:1 = -26.75\n" +
                         "press F6\n" + changed + filed + "press F2\ngo AM:1\nenter 20.01\npress F10\n" +
                         told("left to pay") + "press F6\npass Document is paid | Y\nopen NV\n" +
                         recall("1001") + undone("V") + "open CR\npress F2\ngo BK\nenter 1050\n" + filed),
            "");
  EXPECT_EQ(accounts()["1050"], 53'50);
  // Voiding the invoice takes 53.50 off Baker's account, and the receipt has taken off another
  // 53.50 that stays.
  EXPECT_EQ(customers(), (figures{{"BAKER", -107'00}}));
  // The receipt can't come back for an invoice that is void itself, and the refusal changes
  // nothing.
  EXPECT_EQ(company.play("open CR\npress F2\n" + undone("V") + "press F2\n" + undone("U") +
                         told("is voided") + told("Nothing was changed")),
            "");
}

// Whoever has paid for what is void or gone by now can pay something else with it.
TEST_F(payment, of_an_invoice_that_is_voided_or_deleted_is_the_customers_credit) {
  // Pays the new invoice of 80.25 with the old 53.50, which leaves 26.75 to bring. The credit is
  // first in the list while its invoice is void, and further down once that is deleted.
  const auto pay_next = [](const std::string& choose) {
    return "open CR\nenter BAKER\ngo NV:1\ntype *\npress " + choose +
           "\nexpect AM:1 = -53.50\ngo NV:2\nenter 1003\nexpect GT = 26.75\n" + filed;
  };
  ASSERT_EQ(company.play("pass Document is paid | Y\nopen CR\nenter BAKER | 1001\n" + filed + "open NV\n" +
                         recall("1001") + undone("V") + "open NV\nenter BAKER | | 3 | SHOVEL\n" + filed +
                         pay_next("Enter") + "enter BAKER\ngo NV:1\ntype *\n" +
                         told("There are no unpaid invoices") + "press F6 F2\n" + undone("D") + "open NV\n" +
                         recall("1001") + undone("D") + pay_next("Down Enter")),
            "");
  EXPECT_EQ(accounts()["1010"], 80'25);
  // Void invoice -53.50, first receipt -53.50, new invoice 80.25, second receipt -26.75: that
  // makes -53.50.
  EXPECT_EQ(customers(), (figures{{"BAKER", -53'50}}));
}

// He has paid 245.00 of 250.00 in time, and all of the other 250.00.
TEST_F(payment, that_comes_back_is_less_the_discount_that_was_taken) {
  // Two invoices are needed: 1003 is paid with the discount and then voided, 1004 is paid without
  // it and then cut to 200.00.
  const std::string sells = "enter MILLER | | 10 | SHOVEL\ngo UP:1\nenter 25.00\n" + filed;
  const std::string asks = "open CR\nenter MILLER\ngo NV:1\n";
  // What comes back of 1003 is less its 2 percent, also in May: 100.00 is 98.00, and the other
  // 150.00 is 147.00. The 50.00 of 1004 comes back whole.
  EXPECT_EQ(company.play("today 03012026\npass Document is paid | Y\nopen NV\n" + sells + sells + asks +
                         "enter 1003\nexpect GT = 245.00\ngo NV:2\nenter 1004\ngo DI:2\nenter 0\n" +
                         "expect GT = 495.00\n" + filed + "open NV\n" + recall("1003") + undone("V") +
                         recall("1004") + "go QO:1\nenter 8\n" + filed + asks +
                         "enter 1004\nexpect GT = -50.00\ntoday 05012026\npress F6\n" + asks +
                         "enter 1003\nexpect GT = -245.00\ngo AM:1\nenter -100.00\nexpect GT = -98.00\n" +
                         filed + asks + "enter 1003\nexpect GT = -147.00\n" + filed),
            "");
  EXPECT_EQ(accounts()["4900"], 0);
}

// He has paid 245.00 of 250.00. No invoice is left that the discount was for. Who may still change the month
// in which both stand is asked about the invoice alone.
TEST_F(payment, of_an_invoice_that_is_deleted_is_worth_the_money_that_came) {
  ASSERT_EQ(company.play("today 03012026\nopen NV\nenter MILLER | | 10 | SHOVEL\ngo UP:1\nenter 25.00\n" +
                         filed + "open CR\nenter MILLER\ngo NV:1\nenter 1003\nexpect GT = 245.00\n" + filed),
            "");
  set_period(db, today(), 0);
  ASSERT_EQ(
      company.play("today 03012026\npass Document is paid | Y\npass outside current period | Y\nopen NV\n" +
                   recall("1003") + undone("D") +
                   "open CR\npress F2\nexpect AM:1 = 245.00\nexpect DI:1 empty\ngo ME\nenter X\n" + filed),
      "");
  // Had the discount stayed, Miller would have a credit of 250.00 for 245.00 of money, and 4900
  // would be in the list below.
  EXPECT_EQ(customers(), (figures{{"MILLER", -245'00}}));
  EXPECT_EQ(accounts(), (figures{{"1010", 245'00}, {"1100", -245'00}}));
}

// The receipt is older than its invoice, and its month is closed: nothing of that changes.
TEST_F(payment, of_a_closed_month_tells_that_its_discount_stays_when_its_invoice_is_deleted) {
  ASSERT_EQ(
      company.play("today 03012026\nopen NV\nenter MILLER | | 10 | SHOVEL\ngo UP:1\nenter 25.00\n" + filed +
                   "open CR\nenter MILLER\ngo NV:1\nenter 1003\nexpect GT = 245.00\ngo DT\nenter 02282026\n" +
                   filed),
      "");
  // With this the invoice of March 1 may be changed, and the receipt of February 28 may not.
  set_period(db, date_text_to_day("03012026"), 0);
  EXPECT_EQ(
      company.play("today 03012026\npass Document is paid | Y\nopen NV\n" + recall("1003") + "press F8\n" +
                   told("or delete", "D") + told("discount of 5.00 was for this document")),
      "");
  EXPECT_EQ(customers(), (figures{{"MILLER", -250'00}}));
}

// The drawer gets what was open then, also when the invoice is filed again.
TEST_F(payment, stays_on_its_account_when_the_rest_of_its_invoice_is_paid_in_cash) {
  // 33.50 is open when the sale becomes one in cash. PD is then the receipt and the drawer
  // together, and typing a BQ mustn't work the 33.50 out again.
  ASSERT_EQ(company.play("open CR\nenter BAKER | 1001 | 20.00\n" + filed + "open NV\n" + recall("1001") +
                         "go TR\nenter CASH\nexpect CA = 33.50\nexpect PD = 53.50\n" + filed + "open NV\n" +
                         recall("1001") + "go BQ\nenter P-78\n" + filed),
            "");
  EXPECT_EQ(accounts(), (figures{{"1010", 53'50}, {"1100", -53'50}}));
  // The receipt is lowered from 20.00 to 2.00. The drawer keeps its 33.50, so the bank has 35.50
  // in all, and the missing 18.00 is owed again on 1100.
  ASSERT_EQ(company.play("open CR\npress F2\ngo AM:1\nenter 2.00\n" + filed), "");
  EXPECT_EQ(accounts(), (figures{{"1010", 35'50}, {"1100", -35'50}}));
}

TEST_F(payment, has_its_account_again_when_a_name_that_was_refused_is_put_right) {
  // A name that isn't known and isn't added leaves the line without its account. When IRONWOOD is
  // typed again the account has to come back for F10 to file, and the empty name shows that it
  // did.
  EXPECT_EQ(company.play("pass a part of that | N\nopen CD\nenter IRONWOOD\ngo DS:1\nenter Freight | 12.50\n"
                         "go NM\npress Ctrl+A\ntype ~~\npress Enter\nmessage add it now\nanswer N\n"
                         "enter IRONWOOD\npress F10\nexpect NM empty"),
            "");
}

TEST_F(payment, takes_off_what_the_customer_has_brought_back) {
  ASSERT_EQ(company.play("open NV\nenter BAKER | | -1 | SHOVEL\n" + filed +
                         "open ARMEMO\nenter BAKER | | 1 | RAKE\n" + filed),
            "");
  // From here on the receipt alone counts in the figures: 53.50 less 26.75 less 21.40 is 5.35.
  count_from_now();
  ASSERT_EQ(company.play("open CR\nenter BAKER | 1001\ngo NV:2\nenter 1003\nexpect AM:2 = -26.75\ngo NV:3\n"
                         "type *\npress Enter\nexpect NV:3 = 1004\nexpect AM:3 = -21.40\nexpect GT = 5.35\n" +
                         filed + "enter BAKER | 1004\n" + told("1004 is paid")),
            "");
  EXPECT_EQ(accounts(), (figures{{"1010", 5'35}, {"1100", -5'35}}));
  EXPECT_EQ(invoice_figure("1004", nv::fixed::paid), -21'40);
  // The memo is spent on the receipt, so it can't be set against 1001 as well.
  EXPECT_EQ(company.play("open ARMEMO\n" + recall("1004") + "click Details\ngo TO\nenter 1001\npress F10\n" +
                         told("taken off a receipt")),
            "");
}

// The 25.00 was paid on what is now a credit of 53.50. Both belong to the customer, so the next
// receipt offers -78.50.
TEST_F(payment, stays_what_it_was_when_its_invoice_becomes_a_credit_memo) {
  ASSERT_EQ(company.play(shovels + filed + "open CR\nenter BAKER | 1003 | 25.00\n" + filed + "open NV\n" +
                         recall("1003") + "go TR\nenter CRMEMO\n" + filed),
            "");
  EXPECT_EQ(invoice_figure("1003", nv::fixed::paid), 25'00);
  EXPECT_EQ(company.play("open CR\nenter BAKER | 1003\nexpect AM:1 = -78.50\npress F10"), "");
}

// The money stays on the account of whoever has paid it.
TEST_F(payment, stands_for_itself_when_its_invoice_is_deleted_or_becomes_another_s) {
  ASSERT_EQ(company.play("open CR\nenter BAKER | 1001\n" + filed + "press F2\n" + undone("V") +
                         "enter BAKER | 1001\n" + filed + "enter GREEN | 1002\n" + filed),
            "");
  count_from_now();
  ASSERT_EQ(company.play("pass Document is paid | Y\nopen NV\n" + recall("1001") + undone("D") +
                         "expect @ = Add:\n" + recall("1002") + "go NM\nenter BAKER\npress F10\n" +
                         told("paid by GREEN", "Y") + "expect NM empty"),
            "");
  // Baker no longer owes the 53.50 of 1001 and is charged 26.75 for 1002. Green's charge is gone,
  // and what he paid stands as his credit.
  EXPECT_EQ(customers(), (figures{{"BAKER", -26'75}, {"GREEN", -23'32}}));  // his price and tax
  EXPECT_EQ(invoice_figure("1002", nv::fixed::paid), 0);
  // No receipt may point at an invoice any longer, the voided one included.
  for (const mlDMA receipt : all(T_CR))
    EXPECT_EQ(occ_value(read_of(db, T_CR, receipt).get(), cr::value::paid, 1), 0);
  // Since 5001 names no invoice now, it can be un-voided although 1001 is deleted.
  ASSERT_EQ(company.play("open CR\ngo NO\nenter 5001\nexpect AM:1 = 53.50\nexpect NV:1 empty\n" +
                         undone("U") + "expect @ = Add:"),
            "");
}

}

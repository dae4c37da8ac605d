// Taxes and currencies of seed invoices, on a sample company.
#include "seed_counter.h"

namespace {

// A typed tax is what he pays until something else is taxed. Rusk is exempt, and Otto isn't.
TEST_F(seed_counter, taxes_the_lines_as_the_customer_is_taxed) {
  EXPECT_EQ(play(R"(pass Prebuy
pass ORGANIC
open NV
enter OTTO
go QO:1
enter 10 | CRN4210.4210-F
expect TM = 132.55
go TM
enter 1.32
go TM
press Ctrl+A Del Enter
expect TM = 132.55
go TM
enter 132.57
go WG
enter 33
go WG
press Ctrl+A Del Enter
expect CA empty
go WG
enter 2000
press F10
expect NA empty
go NV
enter 1001
go DE:1
enter Corn
expect TM = 132.57
go NA
enter RUSK
expect TA:1 = N
expect TM = 0.00
press F10
expect NA empty
go NV
enter 1001
go QO:2
enter 1 | CLV12.C3
expect TA:2 = N
go NA
enter OTTO
expect TA:1 = Y
expect TM = 132.71
# Untaxed by the clerk, the clover stays that.
go TA:2
enter N
go NA
enter RUSK
go NA
enter OTTO
expect TA:1 = Y
expect TA:2 = N
expect TM = 132.55)"),
            "");
}

// 158.00 of seed, on which 20.00 were paid ahead: the tax is 5.5 % of all of it.
TEST_F(seed_counter, taxes_the_seed_and_not_the_deposit_that_is_taken_off) {
  const std::string deposit = " | ALF301.A27\ngo DE:2\nenter Less deposit\ngo UP:2\nenter -20.00\n";
  EXPECT_EQ(play("pass Prebuy\nopen NV\nenter OTTO\ngo QO:1\nenter 50" + deposit +
                 "expect TM = 7.59\ngo LG:2\nenter 2300\nexpect TA:2 = N\nexpect TM = 8.69\n"
                 "go LG:2\nenter 4010\nexpect TA:2 = Y\ngo TA:2\nenter N\ngo LG:2\nenter 4020\n"
                 "expect TA:2 = N\npress F6\npass Abandon | Y\npress F9\n"
                 "open KO\nenter OTTO\ngo OQ:1\nenter 50" +
                 deposit + "expect TX:2 = Y\ngo LG:2\nenter 2300\nexpect TX:2 = N\n"),
            "");
}

// In Otto's town it is 6 % from 2027 on, also for a copy. What the clerk has typed stays.
TEST_F(seed_counter, taxes_a_sale_by_its_day) {
  EXPECT_EQ(
      play(
          "pass Prebuy\npass ORGANIC\nopen TAXES\ngo TAX:3\nenter FB | NE | Fremont Bay | | 01012027 | 6.0 | "
          "2100\npress F10\nexpect menu\ntoday 12272026\nopen NV\ngo DT\nenter 12272026\ngo NA\nenter "
          "OTTO\ngo QO:1\n"
          "enter 10 | CLV12.C3\nexpect TM = 1.57\ngo DT\nenter 01052027\nexpect TM = 1.71\ngo XR\n"
          "enter 2.0\ngo DT\nenter 12272026\nexpect TM = 0.57\npress F6\n"
          "enter OTTO\ngo QO:1\nenter 10 | CLV12.C3\npress F10\nexpect NA empty\npress F9\n"
          "today 01052027\nopen NV\npress F2\nexpect TM = 1.57\ngo DE:1\nenter Clover\n"
          "press Alt+F10\nmessage Copy\nanswer Y\nexpect TM = 1.71\n"),
      "");
}

// Clover for 28.50 goes to Kansas, where the tax is 6.5 %, and in Otto's town it is 6 % from 2027 on.
TEST_F(seed_counter, taxes_a_filed_sale_by_its_right_date_and_credits_it_where_it_was_posted) {
  const std::string clover = "10 | CLV12.C3\n", filed_it = "press F10\nexpect NA empty\n";
  EXPECT_EQ(play("pass Prebuy\npass ORGANIC\npass Abandon | Y\nopen TAXES\ngo AC:2\nenter 2200\ngo TAX:3\n"
                 "enter FB | NE | Fremont Bay | | 01012027 | 6.0 | 2100\npress F10\nexpect menu\n"
                 "today 01022027\nopen NV\nenter OTTO\ngo QO:1\nenter " +
                 clover + filed_it +
                 "go NV\nenter 1001\nexpect TM = 1.71\ngo DT\nenter 12302026\n"
                 "expect TM = 1.57\ngo DT\nenter 01032027\nexpect TM = 1.71\npress F6\nenter OTTO\ngo ST\n"
                 "enter SANDHILL-K\ngo SA\nenter NORA\ngo TN\nenter 1100.10\ngo QO:1\nenter " +
                 clover + filed_it +
                 "press F9\nopen ARMEMO\nenter OTTO\nexpect SA = WALT\nclick Details\n"
                 "go TO\nenter 1002\nclick Sale\nexpect SA = NORA\nexpect TN = 1100.10\ngo QO:1\nenter -" +
                 clover + "expect TM = -1.85\nexpect TG = 2200\n"),
            "");
}

// A line's value added tax is part of the tax that is charged, and stays when another line changes.
TEST_F(seed_counter, charges_value_added_tax_by_the_line) {
  EXPECT_EQ(play(R"(pass Prebuy
open NV
enter RUSK
go QO:1
enter 10 | SOY24.24-01
go QO:2
enter 100 | ALF301.A27
click Fees
go VR:1
enter 10
expect VT:1 = 62.00
expect GT = 1027.00
press F10
expect NA empty
go NV
enter 1001
expect TM = 62.00
click Sale
go QO:2
enter 200
expect GT = 1372.00
press F10
expect NA empty
go NV
enter 1001
expect VT:1 = 62.00
expect TM = 62.00)"),
            "");
  // An order's line is taxed so, too, when it is shipped.
  EXPECT_EQ(
      play("open KO\nenter LINDEN\ngo OQ:1\nenter 100 | ALF301.A26\nclick Figures\ngo VX:1\nenter Y\n"
           "go VR:1\nenter 10\nexpect VT:1 = 34.80\npress F10\nexpect NA empty\npress F9\nopen NV\n"
           "enter LINDEN\nclick Shipping\ngo KO:1\nenter 26001\nexpect TM = 34.80\nexpect GT = 382.80\n"),
      "");
  EXPECT_EQ(company.check(), "");
}

// "CAN" is none, and the sale isn't for so many US dollars either.
TEST_F(seed_counter, files_nothing_in_a_currency_without_a_rate) {
  const std::string told = "message No exchange rate for this date\nanswer\n";
  EXPECT_EQ(play("open NV\nenter LINDEN\ngo QO:1\nenter 10 | CRN4210.4210-F\ngo FX\nenter CAN\n" + told +
                 "press F10\n" + told + "expect at FX\nenter CAD\npress F10\nexpect NA empty\n"),
            "");
}

// 10 bags of 241.00 are 3,213.33 in a currency worth 0.75. The books have what the company counts in.
TEST_F(seed_counter, sells_in_the_customers_currency) {
  // A price, a cost and a tax that were typed are in that currency, too, whenever it is chosen.
  EXPECT_EQ(
      play("open NV\nenter OTTO\ngo QO:1\nenter 10 | CRN5518.5518-F | 10 | CRN4210.4210-F\ngo UP:1\n"
           "enter 200\nclick Costs\ngo UC:1\nenter 90\nclick Payment\ngo TM\nenter 20\ngo FX\nenter CAD\n"
           "expect UP:1 = 200.0000\nexpect AM:1 = 2,000.00\nexpect UC:1 = 90.0000\n"
           "expect UP:2 = 321.3333\nexpect GT = 5,233.33\nclick Sale\ngo IN:1\nenter CRN4210.4210-F\n"
           "expect UP:1 = 200.0000\ngo FX\npress Delete Enter\nexpect UP:1 = 200.0000\n"
           "expect GT = 4,430.00\npress F6\n"),
      "");
  EXPECT_EQ(play("open NV\ngo FX\nenter CAD\ngo NA\nenter LINDEN\ngo QO:1\nenter 10 | CRN4210.4210-F\n"
                 "press F10\nexpect NA empty\ngo NV\nenter 1001\nexpect FX = "
                 "CAD\nexpect UP:1 = 321.3333\n"
                 "expect GT = 3,213.33\ngo PR\nenter PO-1\npress F10\nexpect NA empty\ngo NV\nenter "
                 "1001\nexpect GT = 3,213.33"),
            "");
  EXPECT_EQ(company.check(), "");
}

// 40.00 of them are 30.00 more than the 38,420.00 that Linden owes.
TEST_F(seed_counter, charges_work_in_the_customers_currency) {
  EXPECT_EQ(play("open NV\nenter LINDEN\ngo FX\nenter CAD\ngo DE:1\nenter Work\ngo AM:1\nenter 40\n"
                 "press F10\nexpect NA empty\npress F9\nopen AR\nenter LINDEN\nexpect BALANCE = 38,450.00\n"),
            "");
}

TEST_F(seed_counter, owes_the_same_tax_when_a_voided_sale_in_another_currency_comes_back) {
  const std::string owed = "open GL\nenter 2100\nexpect BALANCE = -59.32\npress F9\n",
                    undo = "go NV\nenter 1001\nexpect @ = Select:\npress F8\nmessage or delete\nanswer ";
  EXPECT_EQ(play("pass below cost\nopen NV\ngo NA\nenter OTTO\ngo FX\nenter CAD\ngo QO:1\n"
                 "enter 12.5 | INOC4.2026\ngo AM:1\nenter 77.77\ngo IN:2\nenter PASTMIX\ngo QO:3\n"
                 "enter 10 | ALF301.A26 | 2.25 | BRM40.B7\ngo DE:5\nenter Mixed by hand\ngo QO:6\n"
                 "enter 100 | TREAT\ngo UP:6\nenter 2.37\ngo QO:7\nenter 3 | CRN4210.4210-F\ngo UM:7\n"
                 "enter B\nexpect TM = 79.09\npress F10\nexpect NA empty\npress F9\n" +
                 owed + "open NV\n" + undo + "V\nexpect @ = Add:\n" + undo +
                 "U\nexpect @ = Add:\npress F9\n" + owed),
            "");
}

// 10 bags have cost 1,165.00, and the list has them for 241.00. On a day with another rate that is another
// price, until the invoice is filed: then it is worth more at home, but the bags are not.
TEST_F(seed_counter, follows_the_rate_of_the_day) {
  EXPECT_EQ(
      play("today 03012027\nopen RATES\ngo CODE:2\nenter CAD | 03152027 | 0.80\npress F10\nopen NV\ngo FX\n"
           "enter CAD\ngo NA\nenter LINDEN\ngo QO:1\nenter 10 | CRN4210.4210-F\ngo DT\nenter 03202027\n"
           "expect UP:1 = 301.2500\ngo DT\nenter 03012027\nexpect GT = 3,213.33\npress F11\n"
           "expect @ = Select:\ngo DT\nenter 03202027\nexpect GT = 3,213.33\nclick Costs\nexpect UC:1 = "
           "145.6250\npress F10\n"
           "expect NA empty\npress F9\nopen GL\nenter 5010\nexpect BALANCE = 1,165.00\n"),
      "");
}

// 50 bushels of wheat for 15.10 are 943.75 at 0.80, also by the pound.
TEST_F(seed_counter, charges_by_the_pound_to_the_cent_at_another_rate) {
  EXPECT_EQ(
      play("today 03012027\nopen RATES\ngo CODE:2\nenter CAD | 03152027 | 0.80\npress F10\nopen NV\ngo FX\n"
           "enter CAD\ngo NA\nenter LINDEN\ngo QO:1\nenter 3000 | WHT88.W2\ngo UM:1\nenter L\n"
           "expect AM:1 = 1,006.67\ngo DT\nenter 03202027\nexpect AM:1 = 943.75\n"),
      "");
  EXPECT_EQ(play("open NV\nenter LINDEN\ngo QO:1\nenter 3000 | WHT88.W2\ngo UM:1\nenter L\ngo FX\nenter CAD\n"
                 "expect AM:1 = 1,006.67\ngo QO:1\nenter 6000\nexpect AM:1 = 2,013.33\n"
                 "go QO:2\nenter 30 | BRM40.B7\ngo FX\npress Delete Enter\ngo UP:2\nenter 3.50\ngo FX\n"
                 "enter CAD\ngo QO:2\nenter 3000\nexpect AM:2 = 10,500.00\n"),
            "");
  // Typed by the bushel, and filed straight from the field for the currency.
  EXPECT_EQ(
      play("today 03202027\nopen RATES\ngo CODE:2\nenter CAD | 03152027 | 0.50\npress F10\nopen KO\n"
           "enter LINDEN\ngo OQ:1\nenter 50 | WHT88.W2\ngo UP:1\nenter 16\ngo OQ:1\nenter 3000\ngo "
           "UM:1\nenter L\n"
           "go FX\ntype CAD\npress F11\nexpect @ = Select:\nexpect UP:1 = 0.2667\nexpect AM:1 = 800.00\n"),
      "");
}

TEST_F(seed_counter, keeps_the_value_added_tax_that_was_typed_while_a_wrong_variety_stood_there) {
  EXPECT_EQ(play("open NV\nenter LINDEN\ngo QO:1\nenter 10 | CLV12.C3\ngo IN:1\npress End Shift+Home\n"
                 "enter BRM40.B7\nclick Fees\ngo VR:1\npress End Shift+Home\nenter 5\nclick Sale\n"
                 "go IN:1\npress End Shift+Home\nenter CLV12.C3\nclick Fees\nexpect VX:1 = Y\n"
                 "expect VR:1 = 5.0000\n"),
            "");
}

// Rusk isn't taxed, and Otto is.
TEST_F(seed_counter, charges_no_tax_again_that_was_filed_and_emptied_when_the_customer_is_put_right) {
  EXPECT_EQ(
      play("pass has been paid\npass Prebuy\nopen NV\nenter RUSK\ngo QO:1\nenter 50 | ALF301.A27\ngo TA:1\n"
           "enter Y\npress F10\nexpect @ = Add:\npress F2\nexpect TA:1 = Y\ngo TA:1\n"
           "press Ctrl+A Delete Enter\ngo NA\nenter OTTO\nexpect TA:1 = Y\ngo NA\nenter RUSK\n"
           "expect TA:1 = N"),
      "");
}

// The rate is that of the place, not what the rounded tax would tell, also when the cursor stands on the tax.
TEST_F(seed_counter, keeps_the_tax_rate_when_an_invoice_is_filed_again) {
  EXPECT_EQ(
      play("open NV\nenter OTTO\ngo QO:1\nenter 1 | CLV12.C3\nexpect TM = 0.16\npress F10\nexpect NA empty\n"
           "go NV\nenter 1001\nexpect @ = Select:\ngo DE:1\nenter Clover\ngo TM\npress F10\nexpect NA empty\n"
           "go NV\nenter 1001\nexpect @ = Select:\nexpect XR = 5.5000\n"),
      "");
}

// Linden is exempt. It was sold for cash to somebody who has no record, and is not.
TEST_F(seed_counter, taxes_a_filed_invoice_that_turns_out_to_be_for_nobody_on_file) {
  EXPECT_EQ(play("pass Calculate a discount | N\nopen NV\nenter LINDEN\ngo QO:1\nenter 10 | CRN4210.4210-F\n"
                 "press F10\nexpect NA empty\npress F2\ngo NA\npress Delete Enter\ngo OO\nenter Tim Lee\n"
                 "expect TM = 147.40\npress F10\nexpect NA empty\n"),
            "");
}

// 3.00 and 17.5 % were typed by mistake. The inoculant has no value added tax.
TEST_F(seed_counter, has_the_former_value_added_tax_when_a_typed_one_is_emptied) {
  EXPECT_EQ(play(R"(pass Prebuy
open NV
enter RUSK
go QO:1
enter 40 | ALF301.A26
go QO:2
enter 5 | INOC4.2026
click Fees
go VR:1
enter 7.5
go VT:1
enter 3.00
expect TM = 3.00
go VT:1
press Delete Enter
expect VT:1 = 10.35
go VR:2
enter 17.5
go VR:2
press Delete Enter
expect VX:2 empty
expect TM = 10.35)"),
            "");
}

// Of the large line, 3,000.00 and 3,000.01 are the same share with the decimals that a rate has.
TEST_F(seed_counter, keeps_the_value_added_tax_that_was_typed) {
  EXPECT_EQ(
      play("pass are taken | Y\npass Prebuy\npass Calculate a discount | N\nopen NV\nenter RUSK\ngo QO:1\n"
           "enter 10 | SOY24.24-01\ngo QO:2\nenter 10000 | ALF301.A27\nclick Fees\ngo VT:1\nenter 62.50\n"
           "go VT:2\nenter 3000.01\nexpect TM = 3,062.51\nclick Sale\ngo QO:1\nenter 20\n"
           "expect TM = 3,125.01\npress F10\nexpect NA empty\ngo NV\nenter 1001\ngo DE:1\nenter BEANS\n"
           "expect TM = 3,125.01\nclick Fees\ngo VT:1\nenter 0\nexpect TM = 3,000.01\n"),
      "");
}

// A bag of 140,000 soybeans, for 55.50, weighs 52.8302 pounds: one of 50 costs 52.5268.
TEST_F(seed_counter, keeps_the_package_tax_and_account_that_were_typed_for_the_wrong_variety) {
  EXPECT_EQ(play("open NV\nenter OTTO\ngo QO:1\nenter 10 | CRN4210.4210-F\ngo TA:1\nenter N\ngo LG:1\n"
                 "enter 4020\ngo DE:1\npress End Shift+Home\nenter As agreed\nclick Fees\ngo VR:1\nenter "
                 "7\nclick Shipping\ngo "
                 "PK:1\nenter 50LB BAG\n"
                 "go IN:1\nenter SOY24.24-01\nexpect PK:1 = 50LB BAG\nexpect SU = 525.27\n"
                 "expect TM = 36.77\nexpect TA:1 = N\nexpect LG:1 = 4020\n"
                 "click Sale\nexpect DE:1 = As agreed\n"),
            "");
}

TEST_F(seed_counter, has_the_cost_that_was_typed_in_a_foreign_currency) {
  EXPECT_EQ(play("open NV\nenter LINDEN\ngo FX\nenter CAD\ngo QO:1\nenter 10 | CRN4210.4210-F\nclick Costs\n"
                 "go UC:1\nenter 200.00\npress F11\nexpect @ = Select:\nexpect UC:1 = 200.0000\n"),
            "");
}

}

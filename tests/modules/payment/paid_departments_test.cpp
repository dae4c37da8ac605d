// Receipts and checks of several departments.
#include "payment.h"
#include "tables/cd.h"

namespace {

// 60.00 for one department and 40.00 for another, of which two checks have given back 70.00.
TEST_F(payment, in_advance_by_department_is_given_back_once) {
  // One check names no department and takes 50.00 from 2300 as a whole, the other takes 20.00 from
  // .20. Both have to count: 100.00 less 70.00 leaves 30.00, which the last receipt uses up.
  const std::string back = "open CD\nenter BAKER\ngo DS:1\nenter Paid back | ";
  ASSERT_EQ(company.play(
                "pass BAKER is owed | Y\n"
                "open CR\nenter BAKER\ngo DS:1\nenter Paid ahead | 60.00\ngo AC:1\nenter 2300.10\n" +
                std::string("go DS:2\nenter Paid ahead | 40.00\ngo AC:2\nenter 2300.20\n") + filed + back +
                "50.00\ngo AC:1\nenter 2300\n" + filed + back + "20.00\ngo AC:1\nenter 2300.20\n" + filed +
                "open CR\nenter BAKER\ngo NV:1\ntype *\npress Down x9 Enter\nexpect AM:1 = -30.00\n" + filed),
            "");
  EXPECT_EQ(accounts()["2300"], 0);
}

TEST_F(payment, goes_with_its_invoice_to_another_center) {
  // Bill and invoice are each paid on center .10 and then moved to .20. The payment is filed
  // already and has to be posted anew with them.
  ASSERT_EQ(company.play("open VB\nenter IRONWOOD | IW1 | 1 | HOSE\ngo TN\nenter 2010.10\n" + filed +
                         "open CD\nenter IRONWOOD | IW1\n" + filed +
                         "open VB\ngo VI\nenter IW1\ngo TN\nenter 2010.20\n" + filed + "open NV\n" +
                         recall("1001") + "go TN\nenter 1100.10\n" + filed + "open CR\nenter BAKER | 1001\n" +
                         filed + "open NV\n" + recall("1001") + "go TN\nenter 1100.20\n" + filed),
            "");
  figures centres;
  // Adds up by center what the journals have on 1100 and 2010. Had a payment stayed behind on .10,
  // that center would be left with it and .20 with the opposite.
  for (const mlDMA at : all(T_TJ))
    for (const record_ptr journal = read_of(db, T_TJ, at); const int line : {1, 2, 3, 4, 5, 6})
      if (const mlDMA account = occ_value(journal.get(), tj::value::account, line);
          account == address_of(T_GL, "1100") || account == address_of(T_GL, "2010"))
        add(centres, name_of(T_GL, occ_value(journal.get(), tj::value::centre_1, line)),
            number_in(journal.get(), tj::text::amount, line));
  EXPECT_EQ(centres[".10"], 0);
  EXPECT_EQ(centres[".20"], 0);
}

// Two departments owe their parts of it.
static std::string shared_bill(const std::string& number, const std::string& first,
                               const std::string& second) {
  // NET 30 keeps the bill on account, so that a check can pay it. The two expense lines name the
  // departments, and their amounts decide what each owes.
  return "open VB\nenter IRONWOOD | " + number + "\ngo TR\nenter NET 30\ngo DS:1\nenter Ads | " + first +
         "\ngo AC:1\nenter 6300.10\ngo DS:2\nenter Ads | " + second + "\ngo AC:2\nenter 6300.20\n" + filed;
}

// Each owes its own part of a bill: 60.00 and 100.00. Whatever happens to that, also when
// a check is replaced, nobody owes a cent when it is paid.
TEST_F(payment, of_several_departments_pays_for_each) {
  ASSERT_TRUE(put_setting(db, "MODULES", "4294967295,0"));  // with area::first_centre_postings
  const auto owed = [&] { return of_centres({"1020", "2010"}); };
  // Shared as 60 to 100, 33.33 is 12.50 and 20.83. One of the two checks is voided and then the
  // rest is paid, which has to make good the rounding: it ends at exactly 60.00 and 100.00.
  const std::string pay = "open CD\nenter IRONWOOD | IW1 | 33.33\n" + filed;
  ASSERT_EQ(company.play(shared_bill("IW1", "60.00", "100.00") + pay + pay + "press F2 F2\n" + undone("V") +
                         "expect @ = Add:\nenter IRONWOOD | IW1\n" + filed),
            "");
  EXPECT_EQ(owed(), (figures{{"1020.10", -60'00}, {"1020.20", -100'00}}));
  ASSERT_EQ(company.play("open VB\ngo VI\nenter IW1\ngo AC:1\nenter 6300.30\n" + filed), "");
  // The expense of 60.00 now belongs to .30, and the checks that are filed already follow it
  // there.
  EXPECT_EQ(owed(), (figures{{"1020.20", -100'00}, {"1020.30", -60'00}}));
  ASSERT_EQ(company.play("open VB\ngo VI\nenter IW1\npress F8\n" + told("un-pay", "Y") +
                         told("or delete", "D") + "expect @ = Add:"),
            "");
  // With the bill gone no department is left for the money, so neither 1020 nor 2010 has an amount
  // by center.
  EXPECT_EQ(owed(), figures());
}

// Rounded one by one, 6.12, 0.06 and 3.26 miss a cent.
TEST_F(payment, of_a_part_comes_whole_from_the_departments) {
  ASSERT_TRUE(put_setting(db, "MODULES", "4294967295,0"));
  // The bill is 15.43. Its running totals 10.00, 10.10 and 15.43 give 6.12, 6.19 and 9.45 of the
  // payment, and the steps between them are 6.12, 0.07 and 3.26. These add up to the whole check.
  ASSERT_EQ(company.play("open VB\nenter IRONWOOD | IW1\ngo TR\nenter NET 30\ngo DS:1\nenter Ads | 10.00\n"
                         "go AC:1\nenter 6300.10\ngo DS:2\nenter Ads | 0.10\ngo AC:2\nenter 6300.20\n"
                         "go DS:3\nenter Ads | 5.33\ngo AC:3\nenter 6300.30\n" +
                         filed + "open CD\nenter IRONWOOD | IW1 | 9.45\n" + filed),
            "");
  EXPECT_EQ(of_centres({"1020"}), (figures{{"1020.10", -6'12}, {"1020.20", -7}, {"1020.30", -3'26}}));
}

TEST_F(payment, of_several_departments_leaves_no_cent_of_its_discount_to_none) {
  ASSERT_TRUE(put_setting(db, "MODULES", "4294967295,0"));
  // Five percent of 20.10 is 1.005, rounded to 1.01. That is 0.50 for one and 0.51 for the other,
  // so 9.50 and 9.59 make the 19.09 of the check.
  ASSERT_EQ(company.play(shared_bill("IW1", "10.00", "10.10") +
                         "open CD\nenter IRONWOOD | IW1\ngo DI:1\nenter 5\nexpect GT = 19.09\n" + filed),
            "");
  EXPECT_EQ(of_centres({"1020"}), (figures{{"1020.10", -9'50}, {"1020.20", -9'59}}));
}

// A bill that one department owes alone, and stamps of another.
TEST_F(payment, comes_from_the_bank_of_the_department_that_spends_it) {
  ASSERT_TRUE(put_setting(db, "MODULES", "4294967295,0"));
  const auto banks = [&] { return of_centres({"1020"}); };
  const std::string shown = "open VB\ngo VI\nenter IW1\n";
  // 60.00 less 5 percent is 57.00, paid by .10, which owes the bill. The stamps aren't part of the
  // debt, so their own account says whose bank pays.
  ASSERT_EQ(company.play("open VB\nenter IRONWOOD | IW1\ngo TN\nenter 2010.10\ngo DS:1\nenter Ads | 60.00\n"
                         "go AC:1\nenter 6300.10\n" +
                         filed +
                         "open CD\nenter IRONWOOD | IW1\ngo DI:1\nenter 5\ngo DS:2\n"
                         "enter Stamps | 5.00\n" +
                         told("a part of that", "N") + "go AC:2\nenter 6310.20\n" + filed),
            "");
  EXPECT_EQ(banks(), (figures{{"1020.10", -57'00}, {"1020.20", -5'00}}));
  ASSERT_EQ(company.play(shown + "go TN\nenter 2010.30\n" + filed), "");
  // The bank follows the account of the debt and not the expense, which is still on 6300.10.
  EXPECT_EQ(banks(), (figures{{"1020.20", -5'00}, {"1020.30", -57'00}}));
  ASSERT_EQ(
      company.play(shown + "press F8\n" + told("un-pay", "Y") + told("or delete", "D") + "expect @ = Add:"),
      "");
  // Here the 57.00 stays with .30 after the bill is deleted, unlike with a bill that two
  // departments shared.
  EXPECT_EQ(banks(), (figures{{"1020.20", -5'00}, {"1020.30", -57'00}}));
}

// The records of older checks don't tell what each department has paid. Their journal does.
TEST_F(payment, of_an_older_company_has_paid_for_its_departments_too) {
  ASSERT_TRUE(put_setting(db, "MODULES", "4294967295,0"));
  ASSERT_EQ(company.play(shared_bill("IW1", "60.00", "100.00") + shared_bill("IW2", "10.00", "0.10") +
                         "open CD\nenter IRONWOOD | IW1 | 33.33\ngo NV:2\nenter IW2 | 5.00\n" + filed),
            "");
  // Takes the shares out of each check under a lock and writes it back, while the journals stay as
  // they are. What was paid for each department can then be found in the journal alone.
  for (const mlDMA at : all(T_CD)) {
    record_ptr check = lock_of(db, T_CD, at);
    for (const int told : {cd::text::share, cd::text::share_line}) occ_put_text(check.get(), told, 0, "");
    occ_put_value(check.get(), cd::value::share_centre, 0, 0);
    ASSERT_TRUE(rcwrtd(db, check));
  }
  ASSERT_EQ(company.play("open CD\nenter IRONWOOD | IW1\n" + filed + "enter IRONWOOD | IW2\n" + filed), "");
  // 60.00 + 10.00 and 100.00 + 0.10: the second checks have paid just what was left of each part.
  EXPECT_EQ(of_centres({"1020", "2010"}), (figures{{"1020.10", -70'00}, {"1020.20", -100'10}}));
  ASSERT_EQ(company.play("open VB\ngo VI\nenter IW2\npress F8\n" + told("un-pay", "Y") +
                         told("or delete", "D") + "expect @ = Add:"),
            "");
  EXPECT_EQ(of_centres({"1020", "2010"}), (figures{{"1020.10", -60'00}, {"1020.20", -100'00}}));
}

TEST_F(payment, in_a_closed_period_stays_with_its_departments_when_their_bill_is_deleted) {
  ASSERT_TRUE(put_setting(db, "MODULES", "4294967295,0"));
  ASSERT_EQ(company.play("open VB\nenter IRONWOOD | IW1\ngo TR\nenter NET 30\ngo DS:1\nenter Ads | 60.00\n"
                         "go AC:1\nenter 6300.10\n" +
                         filed + "open CD\nenter IRONWOOD | IW1\ngo DT\nenter 01152026\n" + filed),
            "");
  // The period is closed after the January check is filed. Deleting the bill mustn't change what
  // was posted then, so .10 keeps its 60.00.
  ASSERT_TRUE(set_period(db, today(), 0));
  ASSERT_EQ(company.play("open VB\ngo VI\nenter IW1\npress F8\n" + told("un-pay", "Y") +
                         told("or delete", "D") + "expect @ = Add:"),
            "");
  EXPECT_EQ(of_centres({"1020"}), (figures{{"1020.10", -60'00}}));
}

// The rake of one department came back: the customer pays for the other's shovels alone.
TEST_F(payment, doesnt_pay_a_department_what_a_memo_has_credited) {
  ASSERT_TRUE(put_setting(db, "MODULES", "4294967295,0"));
  // The memo takes the rake off .20, so the receipt has to pay for .10 alone. Shared out over the
  // invoice as it was written, it would leave .10 owing and .20 paid too much.
  ASSERT_EQ(
      company.play("open NV\nenter GREEN | | 2 | SHOVEL\nenter 1 | RAKE\ngo AC:1\nenter 4040.10\ngo AC:2\n"
                   "enter 4040.20\n" +
                   filed +
                   "open ARMEMO\nenter GREEN | | 1 | RAKE\ngo AC:1\n"
                   "enter 4040.20\nclick Details\ngo TO\nenter 1003\n" +
                   filed + "open CR\nenter GREEN | 1003\n" + filed),
      "");
  EXPECT_EQ(of_centres({"1100"}), figures());
  // One of them owes the invoice alone, and then both owe it on another account.
  ASSERT_EQ(company.play("open NV\n" + recall("1003") + "go TN\nenter 1100.10\n" + filed), "");
  EXPECT_EQ(of_centres({"1100"}), figures());
  ASSERT_EQ(company.play("open NV\n" + recall("1003") + "go TN\nenter 1310\n" +
                         told("not accounts receivable") + filed),
            "");
  EXPECT_EQ(of_centres({"1100", "1310"}), figures());
  EXPECT_EQ(accounts()["1310"], 0);
}

// A part was paid at once. Then the clerk finds the price wrong.
TEST_F(payment, of_a_sale_of_several_departments_leaves_none_of_them_owed_anything) {
  ASSERT_TRUE(put_setting(db, "MODULES", "4294967295,0"));  // with area::first_centre_postings
  ASSERT_EQ(
      company.play("open NV\nenter GREEN | | 2 | SHOVEL\nenter 1 | RAKE\ngo AC:1\nenter 4040.10\ngo AC:2\n"
                   "enter 4040.20\ngo BQ\ngo CA\nenter 14.98\n" +
                   filed + "open CR\nenter GREEN | 1003 | 20.00\n" + filed + "enter GREEN | 1003\n" + filed),
      "");
  EXPECT_EQ(of_centres({"1100"}), figures());
  ASSERT_EQ(company.play("open NV\n" + recall("1003") + "go UP:1\nenter 31.00\n" + filed), "");
  // The dearer shovels add 19.08. All that was paid is shared out again over the new total, so .20
  // owes 4.20 though its rake costs the same, and .10 owes the other 14.88.
  EXPECT_EQ(of_centres({"1100"}), (figures{{"1100.10", 14'88}, {"1100.20", 4'20}}));
}

TEST_F(payment, follows_to_the_departments_that_owe_what_a_credit_memo_has_left) {
  ASSERT_TRUE(put_setting(db, "MODULES", "4294967295,0"));  // with area::first_centre_postings
  ASSERT_EQ(
      company.play("open NV\nenter GREEN | | 2 | SHOVEL | 1 | RAKE\ngo AC:1\nenter 4040.10\ngo AC:2\n"
                   "enter 4040.20\n" +
                   filed + "open ARMEMO\nenter GREEN | | 1 | SHOVEL\nclick Details\ngo TO\nenter 1003\n" +
                   filed + "open CR\nenter GREEN | 1003\n" + filed),
      "");
  EXPECT_EQ(of_centres({"1100"}), figures());
  ASSERT_EQ(company.play("open NV\n" + recall("1003") + "go AC:1\nenter 4040.30\n" + filed), "");
  // One shovel of 23.32 is left after the memo. With its line moved to .30 the payment goes there,
  // .20 keeps 18.55 for the rake, and nothing stays on .10.
  EXPECT_EQ(of_centres({"1100", "1010"}), (figures{{"1010.20", 18'55}, {"1010.30", 23'32}}));
}

}

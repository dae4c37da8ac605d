// Receipts and checks: what they do to invoices, balances and accounts, and what they refuse.
#include "payment.h"
#include <set>
#include "tables/cd.h"
#include "tables/cr.h"

using namespace std::string_literals;

namespace {

// Plays keystrokes on the screens for receipts (CR) and checks (CD), then compares invoices,
// accounts and balances with what the payments should have done. A script that runs as expected
// returns an empty string, so much is tested by the expectations inside it. Figures are in cents,
// debits positive, and count from the last count_from_now. Baker's invoice 1001 over 53.50 and
// Green's 1002 are there when a test begins.
TEST_F(payment, that_brings_less_leaves_the_rest_owed) {
  // The first receipt leaves 53.50 - 20.00 = 33.50. On the second, 9.80 received at 2 % discount
  // stands for 9.80 / 0.98 = 10.00 of the invoice. Typing 9.85 keeps the 10.00, so the discount
  // shrinks to 0.15.
  ASSERT_EQ(company.play("open CR\nenter BAKER | 1001\ngo NE:1\nenter 20.00\nexpect AM:1 = 20.00\n" + filed +
                         "open CR\nenter BAKER | 1001\nexpect AM:1 = 33.50\ngo DI:1\nenter 2 | 9.80\n"
                         "expect AM:1 = 10.00\ngo NE:1\nenter 9.85\n" +
                         filed),
            "");
  EXPECT_EQ(invoice_figure("1001", nv::fixed::paid), 30'00);
  EXPECT_FALSE(is_paid(T_INVOICE, "1001", nv::fixed::flags));
  EXPECT_EQ(accounts(), (figures{{"1010", 29'85}, {"1100", -30'00}, {"4900", 15}}));
}

// Miller owes 250.00, 2 % less within 10 days. Who pays a part, or all of it, has no discount.
TEST_F(payment, in_time_is_offered_the_discount_of_the_terms) {
  // March 11 is the tenth day and still earns 2 % of 250.00, so 245.00 are due; on March 12 it is
  // 250.00. The offer goes when a part is typed and returns with the full amount. What was typed
  // as discount stays: 0 is still 0 when the date goes back, and 2 for a part of 10.00 also holds
  // for 100.00, which makes 98.00.
  ASSERT_EQ(
      company.play("today 03012026\nopen NV\nenter MILLER | | 10 | SHOVEL\ngo UP:1\nenter 25.00\n" + filed +
                   "today 03112026\nopen CR\nenter MILLER | 1003\nexpect DI:1 = 2.00\nexpect GT = 245.00\n"
                   "go AM:1\nenter 100.00\nexpect GT = 100.00\ngo AM:1\nenter 250.00\nexpect GT = 245.00\n"
                   "go AM:1\nenter 100.00\nexpect GT = 100.00\npress F6\nenter MILLER | 1003\ngo NE:1\n"
                   "enter 50.00\nexpect AM:1 = 50.00\npress F6\nenter MILLER | 1003\ngo NE:1\nenter 250.00\n"
                   "expect DI:1 empty\npress F6\nenter MILLER | 1003\ngo DT\nenter 0312\nexpect GT = 250.00\n"
                   "go DT\nenter 0311\nexpect GT = 245.00\ngo DI:1\nenter 0\ngo DT\nenter 0312\ngo DT\n"
                   "enter 0311\nexpect GT = 250.00\n"
                   // Who gives it for a part still does when that was mistyped.
                   "go AM:1\nenter 10.00\ngo DI:1\nenter 2\ngo AM:1\nenter 100.00\nexpect GT = 98.00\n"
                   "go AM:1\nenter 250.00\n" +
                   filed),
      "");
  EXPECT_TRUE(is_paid(T_INVOICE, "1003", nv::fixed::flags));
  // What came in stays when it was for an older invoice, whose discount is over.
  const std::string wrong = "open CR\nenter MILLER | 1005\n", right = "go NV:1\nenter 1004\n";
  // Invoice 1004 is dated February 1 and 1005 March 5, so only 1005 still offers 2 %. Moving the
  // line to 1004 drops the discount and keeps the figure that was typed: 245.00 received then pays
  // 245.00 and no longer 250.00.
  ASSERT_EQ(company.play("today 02012026\nopen NV\nenter MILLER | | 20 | SHOVEL\ngo UP:1\nenter 25.00\n" +
                         filed + "today 03052026\nenter MILLER | | 10 | SHOVEL\ngo UP:1\nenter 25.00\n" +
                         filed + wrong + "expect DI:1 = 2.00\ngo AM:1\nenter 250.00\n" + right +
                         "expect AM:1 = 250.00\nexpect GT = 250.00\npress F6\nenter MILLER | 1005\ngo NE:1\n"
                         "enter 245.00\n" +
                         right + "expect GT = 245.00\nexpect AM:1 = 245.00\n"),
            "");
}

// 50.00 were paid to Old Mill before its bill came, and Baker keeps 10.00 back until the work is done.
TEST_F(payment, counts_what_invoices_take_off_an_account_or_leave_there) {
  // Nine Downs reach the last entry of these short lists. The text breaks off inside an
  // expectation, which each use completes with a line number and an amount.
  const std::string next = "\ntype *\npress Down x9 Enter\nexpect AM:";
  // Old Mill's bill is 200.00 less the 50.00 already on 2010, so 150.00 is listed. Baker's rakes
  // come to 107.00: 97.00 on the invoice, and 10.00 that stay on 1100 without one. A receipt for
  // 8.00 doesn't match those and is proposed for 2300, while 10.00 does and goes to 1100.
  EXPECT_EQ(
      company.play("open CD\nenter OLDMILL\ngo DS:1\nenter Deposit | 50.00\ngo AC:1\nenter 2010\n" + filed +
                   "open VB\nenter OLDMILL | M-1\ngo DS:1\nenter Boards\ngo AM:1\nenter 200.00\n"
                   "go DS:2\nenter Less deposit\ngo AM:2\nenter -50.00\ngo AC:2\nenter 2010\n" +
                   filed + "open CD\nenter OLDMILL\ngo NV:1" + next + "1 = 150.00\n" + filed +
                   "enter OLDMILL\ngo NV:1\ntype *\n" + told("There are no unpaid invoices") +
                   "pass Abandon | Y\npress F9\n"
                   "open NV\nenter BAKER | | 5 | RAKE\ngo DS:2\nenter Less 10% retained\ngo AM:2\n"
                   "enter -10.00\ngo AC:2\nenter 1100\n" +
                   filed +
                   // What he pays before the next job isn't that.
                   "open CR\nenter BAKER\ngo DS:1\nenter Deposit | 8.00\nexpect AC:1 = 2300\ngo AM:1\n"
                   "enter 10.00\nexpect AC:1 = 1100\npress F6\n"
                   "enter BAKER | 1003\nexpect AM:1 = 97.00\ngo NV:2" +
                   next + "2 = 10.00\n" + filed),
      "");
  EXPECT_EQ(accounts()["1100"], 0);
}

TEST_F(payment, refuses_what_is_wrong) {
  ASSERT_EQ(company.play("open NV\nenter BAKER | | 1 | RAKE\n" + filed + recall("1003") + undone("V") +
                         "open ARMEMO\nenter BAKER | | 1 | RAKE\n" + filed),
            "");
  // Counting starts again after the voided invoice and the credit memo, so the empty figures at
  // the end show that no refused payment was posted.
  count_from_now();
  // The limit holds in both directions: an open invoice takes neither more than its 53.50 nor a
  // negative amount, and the credit memo 1004 takes no positive one. A second line for 1001 is
  // refused because the first already pays all of it, though nothing is filed yet.
  const std::pair<const char*, const char*> mistakes[] = {
      {"go NV:1\nenter 9999\n", "Invoice not found"},
      {"go NV:1\nenter 1002\n", "Invoice 1002 belongs to another name"},
      {"go NV:1\nenter 1003\n", "Invoice 1003 is voided"},
      {"go NV:1\nenter 1001\ngo AM:1\nenter 60.00\npress F10\n",
       "There is only 53.50 left to pay on invoice 1001"},
      {"go NV:1\nenter 1001\ngo AM:1\nenter 5.00-\npress F10\n",
       "Invoice 1001 has 53.50 left to pay: nothing can be given back"},
      {"go NV:1\nenter 1004\ngo AM:1\nenter 5.00\npress F10\n",
       "Invoice 1004 has 21.40 to give back: nothing is left to pay"},
      {"go NV:1\nenter 1001\ngo NV:2\nenter 1001\n", "Invoice 1001 is paid"},
      {"go NV:1\nenter 1001\ngo NE:1\nenter 60.00\npress F10\n",
       "There is only 53.50 left to pay on invoice 1001"},
      {"press F10\n", "Nothing is paid"},
  };
  for (const auto& [steps, why] : mistakes)
    EXPECT_EQ(company.play("open CR\nenter BAKER\n"s + steps + told(why) +
                           "pass Abandon | Y\npress F9\nexpect menu"),
              "")
        << why;
  EXPECT_EQ(company.play("open CD\nenter IRONWOOD\ngo DS:1\nenter Credit | -5.00\ngo AC:1\nenter 2010\n"
                         "press F10\n" +
                         told("for less than 0", "N") + "pass Abandon | Y\npress F9\nexpect menu"),
            "");
  EXPECT_EQ(accounts(), figures{});
}

TEST_F(payment, keeps_the_amount_that_was_typed_whichever_invoice_it_is_for) {
  ASSERT_EQ(company.play(
                "open NV\nenter BAKER | | 2 | RAKE\n" + filed +
                "open CR\nenter BAKER\npress Enter x2\nenter 20.00\ngo NV:1\nenter 1001\n"
                "expect AM:1 = 20.00\ngo NV:1\nenter 1003\nexpect AM:1 = 20.00\n"
                "go NV:2\nenter 1001\nexpect AM:2 = 53.50\n"
                "go DI:2\nenter 10\ngo NV:2\npress Delete x4\ntype 1003\npress Enter\nexpect AM:2 = 22.80\n"
                "expect NE:2 = 20.52\n"),
            "");
  // Receipts from before typed cells were noted.
  ASSERT_EQ(
      company.play("open CR\nenter BAKER | 1001\ngo DI:1\nenter 2 | 9.80\nexpect AM:1 = 10.00\n" + filed),
      "");
  // Emptying lines_typed gives a receipt that doesn't say which cells were typed. Moved to 1003,
  // which has 42.80 to pay, it must still come to the 9.80 received.
  record_ptr older = lock_of(db, T_CR, address_of(T_CR, "5001"));
  occ_put_text(older.get(), cr::text::lines_typed, 1, "");
  rcwrtd(db, older);
  EXPECT_EQ(company.play("open CR\npress F2\ngo NV:1\nenter 1003\nexpect GT = 9.80\n"), "");
}

TEST_F(payment, of_bills_less_a_discount_by_one_check) {
  const mlDMA first = add_bill("801", "IW-77", "IRONWOOD", 200'00),
              second = add_bill("802", "IW-78", "IRONWOOD", 100'00);
  add_bill("803", "IW-79", "IRONWOOD", 10'00, vb::flags::on_hold);
  // Read after the bills are added, so that only the check moves it. Paying raises this balance,
  // as the difference of +300.00 below shows.
  const amount owed = owed_to("IRONWOOD");
  count_from_now();
  // Two discounts of 2 % leave 196.00 + 98.00 = 294.00. The bill on hold is refused and its number
  // deleted. Freight is no part of what Ironwood is owed, hence N and account 5200, and brings the
  // check to 306.00.
  ASSERT_EQ(
      company.play(
          "open CD\nenter IRONWOOD\nenter IW-77\ngo DI:1\nenter 2\ngo NV:2\nenter 802\ngo DI:2\nenter 2\n"
          "expect GT = 294.00\ngo NV:3\nenter 803\n" +
          told("on hold") + "press Delete Enter\n" + "go DS:3\nenter Freight\ngo AM:3\nenter 12.00\n" +
          told("a part of that", "N") + "go AC:3\nenter 5200\n" + filed),
      "");
  EXPECT_EQ(accounts(), (figures{{"1020", -306'00}, {"2010", 300'00}, {"5100", -6'00}, {"5200", 12'00}}));
  EXPECT_EQ(owed_to("IRONWOOD") - owed, 300'00);
  for (const mlDMA bill : {first, second})
    EXPECT_EQ(occ_value(read_of(db, T_VB, bill).get(), vb::value::checks, 1), address_of(T_CD, "7001"));
  EXPECT_TRUE(is_paid(T_VB, "801", vb::fixed::flags));
  // With a newer check on file, the searches for 306.00 and 200.00 have to go back to 7001.
  // Deleting that one takes back its postings and the paid flag; only the 1.00 on account remains.
  ASSERT_EQ(company.play("open CD\nenter IRONWOOD\ngo DS:1\nenter On account | 1.00\n" +
                         told("a part of that", "Y") + filed + "go GT\npress F4\n" +
                         told("Search for", "306.00") + "press F3\nexpect NO = 7001\n" +
                         "press F6\ngo AM:1\npress F4\n" + told("Search for", "200.00") +
                         "press F3\nexpect NO = 7001\n" + undone("D") + "expect @ = Add:"),
            "");
  EXPECT_EQ(accounts(), (figures{{"1020", -1'00}, {"2010", 1'00}}));
  EXPECT_FALSE(is_paid(T_VB, "801", vb::fixed::flags));
}

TEST_F(payment, by_card_goes_into_an_account_of_its_own_and_a_copy_pays_no_invoice_again) {
  ASSERT_EQ(company.play("open CR\nenter BAKER | 1001\ngo BL:1\nenter 1050\ngo DS:2\nenter Cash | 10.00\n" +
                         filed + "press F2\nexpect BL:1 = 1050\nexpect BK = 1010\ngo ME\nenter X\n" + filed +
                         "press F2 Alt+F10\n" + told("Copy this", "Y") +
                         "expect DS:1 = Cash\nexpect NV:1 empty\nexpect GT = 10.00"),
            "");
  EXPECT_EQ(accounts(), (figures{{"1010", 10'00}, {"1050", 53'50}, {"1100", -53'50}, {"2300", -10'00}}));
  // It was no card after all.
  ASSERT_EQ(company.play("open CR\nenter BAKER\ngo DS:1\nenter Cash | 5.00\ngo BL:1\nenter 1050\n" + filed +
                         "press F2\ngo BL:1\npress Ctrl+A Delete Tab\n" + filed),
            "");
  EXPECT_EQ(accounts(), (figures{{"1010", 15'00}, {"1050", 53'50}, {"1100", -53'50}, {"2300", -15'00}}));
}

TEST_F(payment, that_its_invoice_does_not_name_is_told_by_the_check) {
  ASSERT_EQ(company.play("open CR\nenter BAKER | 1001\n" + filed), "");
  // Changes only the invoice's side of the link. The receipt goes on naming the invoice, and that
  // mismatch is what the check has to report.
  const auto link = [&](mlDMA receipt) {
    record_ptr r = lock_of(db, T_INVOICE, address_of(T_INVOICE, "1001"));
    occ_put_value(r.get(), nv::value::receipts, 1, receipt);
    rcwrtd(db, r);
  };
  link(0);
  EXPECT_NE(company.check().find("Receipt 5001 pays an invoice that doesn't name it"), std::string::npos);
  link(address_of(T_CR, "5001"));
  ASSERT_EQ(
      company.play("pass Document is paid | Y\nopen NV\n" + recall("1001") + undone("D") + "expect @ = Add:"),
      "");
}

// Whatever is done to receipts, in any order, an invoice counts as paid what the standing ones say. Two of
// these are owed by departments, none of which owes or is owed a cent when all is paid.
TEST_F(payment, in_any_order_agrees_with_the_receipts_that_stand) {
  constexpr int deeds = 16;
  ASSERT_TRUE(put_setting(db, "MODULES", "4294967295,0"));  // with area::first_centre_postings
  const std::string of_departments = "go AC:1\nenter 4040.10\ngo AC:2\nenter 4040.20\n" + filed;
  ASSERT_EQ(company.play("open NV\nenter BAKER | | 3 | SHOVEL | 1 | GLOVES\n" + of_departments +
                         "enter BAKER | | 4 | RAKE | 2 | SHOVEL\n" + of_departments),
            "");
  // From here on 1100 moves only by receipts and can be compared with their sum. of_centres
  // doesn't use this start: it reads the invoices' journals as well.
  count_from_now();
  const std::vector<std::string> invoices{"1001", "1003", "1004"};
  cashier clerk{*this, 7};
  std::string done;
  for (int n = 0; n < deeds; ++n) {
    clerk.begin_sitting();
    clerk.invoices.clear();
    for (const std::string& number : invoices) clerk.invoices.push_back(address_of(T_INVOICE, number));
    const std::string steps = clerk.deed();
    done += steps;
    ASSERT_EQ(company.play(clerk.may_hear + steps + "press F9\nexpect menu"), "") << done;

    figures paid;
    amount received = 0;
    for (const mlDMA at : all(T_CR)) {
      const record_ptr r = read_of(db, T_CR, at);
      if (fixed_int(r.get(), cr::fixed::flags) & cr::flags::voided) continue;
      // Only the first line of a receipt is read, so the sums hold for receipts of one line. An
      // invoice that no standing receipt pays gets 0 from the map when it is looked up below.
      paid[text_in(read_of(db, T_INVOICE, occ_value(r.get(), cr::value::paid, 1)).get(), 1)] +=
          number_in(r.get(), cr::text::applied);
      received += number_in(r.get(), cr::text::applied);
    }
    for (const std::string& number : invoices)
      ASSERT_EQ(invoice_figure(number, nv::fixed::paid), paid[number]) << number << done;
    ASSERT_EQ(accounts()["1100"], -received) << done;
    ASSERT_EQ(customers()["BAKER"], -received) << done;
  }
  for (const std::string& number : invoices)
    EXPECT_EQ(company.play("pass is paid\npass Abandon | Y\nopen CR\nenter BAKER | " + number +
                           "\npress F10 F9\nexpect menu"),
              "");
  // Invoices charged each department its share, and the receipts must take off the same cents.
  // Part payments that are rounded may not leave 0.01 on one department and -0.01 on the other.
  EXPECT_EQ(of_centres({"1100"}), figures()) << done;
}

// Whoever picks it from the list sees what is still to be paid.
TEST_F(payment, of_an_invoice_can_be_picked_from_those_that_are_unpaid) {
  ASSERT_EQ(company.play("open CR\nenter BAKER | 1001 | 20.00\n" + filed +
                         "enter BAKER\ntype *\npress Enter\nexpect NV:1 = 1001\nexpect AM:1 = 33.50\n" +
                         filed + "enter BAKER\ntype *\n" + told("There are no unpaid invoices") +
                         "expect AM:1 empty\npass Abandon | Y\npress F9"),
            "");
}

TEST_F(payment, of_a_part_is_told_before_its_invoice_is_undone) {
  // N must leave the document as it was, still on the screen. Only 10.00 is paid on each, so a
  // part is enough to bring the question.
  const std::string undo = "press F8\n" + told("un-pay", "N") + "expect @ = Select:\n";
  EXPECT_EQ(
      company.play("open CR\nenter GREEN | 1002 | 10.00\n" + filed + "open NV\ngo NV\nenter 1002\n" + undo +
                   "open VB\nenter IRONWOOD | IW1\ngo DS:1\nenter Ads | 60.00\n" + filed +
                   "open CD\nenter IRONWOOD | IW1 | 10.00\n" + filed + "open VB\ngo VI\nenter IW1\n" + undo),
      "");
}

TEST_F(payment, without_invoices_is_typed_line_by_line_and_no_paycheck_has_its_number) {
  put_setting(db, "SHARED CHECK NUMBERS", "Y");
  record_ptr paycheck(rcalc(db, get_global_record()->tables[T_PY][db].number));
  occ_put_text(paycheck.get(), 1, 1, "7001");
  rcwrtd(db, paycheck);
  ASSERT_EQ(company.play("pass a part of that | Y\nopen CD\nenter IRONWOOD\ngo DS:1\nenter Fright | 12.50\n"
                         "press Up\nenter Freight |  | Twine | 5.00 | Stamps | 1.00\nexpect DS:1 = Freight\n"
                         "expect at DS:4\npress Enter\nexpect GT = 18.50\npress F10\n" +
                         told("7001 has been used") + "expect NM empty\npress F2\nexpect NO = 7002"),
            "");
  EXPECT_EQ(accounts()["1020"], -18'50);
}

TEST_F(payment, to_who_has_no_account_of_his_own_asks_for_that_behind_the_amount) {
  EXPECT_EQ(company.play("open CD\nenter BAKER\ngo DS:1\nenter Stamps | 12.50\nexpect at AC:1\n"
                         "enter 6100 | Twine\nexpect DS:2 = Twine\n"),
            "");
}

// A bill of 53.50 like the invoice. Each station also pays something on account, so that many numbers are
// given out.
TEST_F(payment, by_several_stations_at_once_pays_an_invoice_only_once) {
  add_bill("801", "IW-77", "IRONWOOD", 53'50);
  put_setting(db, "SHARED CHECK NUMBERS", "Y");
  count_from_now();
  // A station that comes too late may hear any of these. They are passed over so that its script
  // runs on, and the figures below decide.
  const std::string steps =
      "pass is paid.\npass left to pay\npass has been used\npass Nothing was changed\npass has not been "
      "filed\n"
      "pass has this record locked\npass Abandon | Y\npass a part of that | Y\n";
  std::string receipts = "open CR\n", checks = "open CD\n";
  for (int n = 0; n < 6; ++n) {
    receipts += "enter BAKER | 1001\ngo AM:1\nenter 20.00\npress F10\nwait 50\npress F6\n";
    checks +=
        "enter IRONWOOD | IW-77 | 20.00\npress F10\nwait 50\npress F6\n"
        "enter IRONWOOD\ngo DS:1\nenter On account | 1.00\npress F10\nexpect NM empty\n";
  }
  const auto pay = [&](int) { return company.play(steps + receipts + checks); };
  EXPECT_EQ(at_stations(4, pay), std::vector<std::string>(4));
  // Of 24 tries only two fit into 53.50: a third needs 20.00 where 13.50 is left. So 40.00 is the
  // result in whatever order the stations come.
  EXPECT_EQ(invoice_figure("1001", nv::fixed::paid), 40'00);
  EXPECT_EQ(fixed_int(read(T_VB, "IW-77").get(), vb::fixed::paid), 40'00);
  EXPECT_EQ(accounts(), (figures{{"1010", 40'00}, {"1020", -64'00}, {"1100", -40'00}, {"2010", 64'00}}));
  EXPECT_EQ(all(T_CR).size(), 2);
  std::set<std::string> numbers;
  for (const mlDMA check : all(T_CD))
    numbers.insert(text_in(read_of(db, T_CD, check).get(), cd::text::number));
  // Two checks for the bill and 24 on account need 26 different numbers. The set swallows
  // duplicates, so a number given out twice would make it smaller than the table.
  EXPECT_EQ(numbers.size(), 2 + 4 * 6);
  EXPECT_EQ(all(T_CD).size(), numbers.size());
}

}

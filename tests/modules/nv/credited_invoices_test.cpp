// Credit memos give back what their invoice has charged, whatever is put right later.
#include "bookkit/bookkit.h"
#include "corrections.h"
#include "forex/forex.h"

namespace {

// The first invoice went to Minnesota.
TEST_F(corrections, a_memo_gives_the_tax_back_at_the_rate_of_the_invoice_that_it_names_after_all) {
  // Four shovels at 25.00 make 100.00, so the tax tells which rate was used: 6.88 is 6.875 % of
  // it, 7.00 is 7 %. The memo is filed for 1001 and reopened to name 1002, so the rate has to
  // follow the name after filing, too. In the last steps N is typed for the line, and that has to
  // survive when 1002 is named again.
  EXPECT_EQ(company.play("open NV\nenter BAKER\ngo ST\nenter GREEN-YD\ngo QO:1\nenter 4 | SHOVEL\n" + filed +
                         "enter BAKER | | 4 | SHOVEL\n" + filed +
                         "open ARMEMO\nenter BAKER | | 4 | SHOVEL\nclick Details\ngo TO\nenter 1001\n"
                         "expect TA = 6.88\n" +
                         filed + recall("1003") + "click Details\ngo TO\nenter 1002\nexpect TA = 7.00\n" +
                         "go TO\nenter 1001\nexpect TA = 6.88\n"  // unless it isn't given back
                         "click Sale\ngo TX:1\nenter N\nclick Details\ngo TO\nenter 1002\nexpect TA empty\n"),
            "");
}

// The customer's order number is a second way to name an invoice. It has to fill in TO and the
// prices just as if 1001 had been typed there.
TEST_F(corrections, a_memo_credits_the_invoice_that_is_picked_by_the_customers_order) {
  // The invoice has a typed price of 20.00 where a shovel otherwise costs Baker 25.00, so UP:1 =
  // 20.00 can come from nowhere but the invoice that was picked.
  EXPECT_EQ(company.play("open NV\nenter BAKER | PO-7 | 4 | SHOVEL\ngo UP:1\nenter 20.00\n" + filed +
                         "open ARMEMO\nenter BAKER\ngo BQ\ntype *\npress Enter\n"
                         "expect BQ = PO-7\nenter 1 | SHOVEL\nexpect UP:1 = 20.00\nclick Details\n"
                         "expect TO = 1001\n" +
                         filed),
            "");
}

// Minnesota gets its tax back, and not Iowa, also when the invoice goes elsewhere after all. Baker's own
// salesman is Dana.
TEST_F(corrections, a_memo_takes_off_the_tax_and_the_sale_where_the_invoice_has_them) {
  // The two invoices and the memo share this line, so what differs between them is the place of
  // delivery and the salesman.
  const std::string shovels = "go QO:1\nenter 4 | SHOVEL\n";
  // The memo names 1002 first and then 1001. The salesman has to change from DANA to ELI with it,
  // or the sale would be taken off the wrong one.
  ASSERT_EQ(
      company.play(
          "pass altered\npass memo | Y\nopen NV\nenter BAKER\ngo ST\nenter GREEN-YD\ngo SM\nenter ELI\n" +
          shovels + filed + "enter BAKER\n" + shovels + filed +
          "open ARMEMO\nenter BAKER\nclick Details\ngo TO\nenter 1002\nclick Sale\nexpect SM = DANA\n"
          "click Details\ngo TO\nenter 1001\nclick Sale\nexpect SM = ELI\n" +
          shovels + filed),
      "");
  // An account whose movements cancel has no entry, so a count of 0 means that the 6.88 which 1001
  // charged has been given back by 1003. Taxed like 1002, the memo would have left it standing
  // here.
  EXPECT_EQ(accounts().count("2110"), 0U);
  EXPECT_EQ(text_in(read(T_INVOICE, "1003").get(), nv::text::tax_name), "MN");
  // Without its ship-to, 1001 is taxed at Baker's own place. Memo 1003 isn't opened here, yet it
  // has to move along: if it stayed, it would give back Minnesota tax that nobody has charged any
  // more.
  ASSERT_EQ(
      company.play("pass | Y\nopen NV\n" + recall("1001") + "go ST\npress Ctrl+A Delete Enter\n" + filed),
      "");
  EXPECT_EQ(accounts().count("2110"), 0U);
  // The name of the tax is read from the filed memo and not from a screen, which shows that
  // correcting the invoice has rewritten the memo's record.
  EXPECT_EQ(text_in(read(T_INVOICE, "1003").get(), nv::text::tax_name), "IA-CEDAR");
}

// The rake was sold for 18.00. Greenway pays 17.50.
TEST_F(corrections, a_memo_credits_its_invoice_again_when_a_mistyped_customer_is_put_right) {
  // Baker would pay 20.00 for a rake by himself, so 18.00 on his return shows that the price is
  // the invoice's again. TO has to name 1001 again as well, though nobody has typed it a second
  // time.
  const std::string slip =
      "go NM\nenter GREEN\nexpect AM:1 = 17.50\ngo NM\nenter BAKER\nexpect AM:1 = 18.00\n"
      "click Details\nexpect TO = 1001\nclick Sale\n";
  // The slip is made twice, once on a new memo and once on the filed one. The second time the link
  // to 1001 has to come from what was filed.
  EXPECT_EQ(company.play("open NV\nenter BAKER | | 1 | RAKE\ngo UP:1\nenter 18\n" + filed +
                         "open ARMEMO\nenter BAKER\nclick Details\ngo TO\nenter 1001\nclick Sale\ngo QO:1\n"
                         "enter 1 | RAKE\n" +
                         slip + filed + recall("1002") + slip + filed),
            "");
  // 18.00 and 1.26 tax were charged, and the same has come back twice over without a cent of
  // difference.
  EXPECT_EQ(accounts(), figures{});
}

// By the rate, 300.00 would have had 21.00.
TEST_F(corrections, a_typed_tax_comes_back_part_by_part) {
  // This ends in the middle of a step: whoever uses it goes on with the quantity and the goods.
  const std::string memo = "enter BAKER\nclick Details\ngo TO\nenter 1001\nclick Sale\ngo QO:1\nenter ";
  // Three shovels at 30.00 come back and nine bags at 10.00 are charged, so the goods come to
  // 90.00 - 90.00 = 0. The tax must be worked out from the shovels alone, as a share of a total of
  // zero would be nothing.
  const std::string evenly_exchanged = "3 | SHOVEL | -9 | FEED\ngo UP:2\nenter 10\n";
  // The typed 12.00 is shared out by what comes back: 3 of 10 shovels bring 3.60 and the other 7
  // bring 8.40, together 12.00 again. On 1004 the tax was typed for feed, which has none by the
  // rate, and 3 of 10 bags still bring 3.60.
  EXPECT_EQ(company.play("open NV\nenter BAKER\ngo QO:1\nenter 10 | SHOVEL\ngo UP:1\nenter 30\ngo TA\n"
                         "enter 12\nexpect GT = 312.00\n" +
                         filed + "open ARMEMO\n" + memo + evenly_exchanged + "expect TA = 3.60\n" + filed +
                         memo + "7 | SHOVEL\nexpect TA = 8.40\n" + filed +
                         "open NV\nenter BAKER\ngo QO:1\nenter 10 | FEED\ngo TA\nenter 12\n" +
                         filed +  // it isn't taxed
                         "open ARMEMO\nenter BAKER\nclick Details\ngo TO\nenter 1004\nclick Sale\ngo QO:1\n"
                         "enter 3 | FEED\nexpect TA = 3.60\n"),
            "");
}

// Feed isn't taxed. What is credited there without having been sold there brings no tax back, either.
TEST_F(corrections, a_memo_for_an_invoice_without_tax_gives_none_back) {
  // The rake and the call-out come to 30.00, which is 2.10 at 7 %, until 1001 is named. A shovel
  // that is added after filing must bring no tax either: 20.00 + 10.00 + 25.00 stay 55.00. Once no
  // invoice is named, the rate applies again, and 7 % of 55.00 is 3.85.
  EXPECT_EQ(
      company.play("pass Credit is more | Y\npass Abandon | Y\nopen NV\nenter BAKER | | 1 | FEED\n" + filed +
                   "open ARMEMO\nenter BAKER | | 1 | RAKE\ngo DS:2\nenter Call-out | 10.00\n"
                   "expect TA = 2.10\nclick Details\ngo TO\nenter 1001\nexpect TA empty\n" +
                   filed + recall("1002") +
                   "click Sale\ngo QO:3\nenter 1 | SHOVEL\nexpect GT = 55.00\n"
                   "click Details\ngo TO\npress Home Shift+End Delete Enter\nexpect TA = 3.85"),
      "");
}

// A department that was taken from an invoice goes when that invoice does, and one that was typed
// stays. The steps below tell the two apart.
TEST_F(corrections, goods_come_back_to_the_department_that_has_sold_them_unless_another_is_typed) {
  // Both invoices are for Baker and sell the same mulch, so the department that is added to this
  // is what distinguishes them.
  const std::string sold = "enter BAKER\nclick Details\ngo GP\nenter ";
  // The department of 1001 has to vanish with another customer and with an emptied TO, where the
  // receivables account falls back from 1100.10 to 1100. On the filed memo it changes from .20 to
  // .10 with the invoice, in the sales account and in the receivables. Then .30 is typed, and
  // naming 1002 no longer replaces it.
  EXPECT_EQ(on_invoice(sold + ".10\nclick Sale\ngo QO:1\nenter 2 | MULCH\n" + filed + sold +
                       ".20\nclick Sale\ngo QO:1\nenter 2 | MULCH\n" + filed +
                       "press F9\nopen ARMEMO\nenter BAKER | | 1 | MULCH\nclick Details\ngo TO\nenter 1001\n"
                       "expect GP = .10\nclick Sale\ngo NM\nenter MILLER\nclick Details\nexpect GP empty\n"
                       "click Sale\ngo NM\nenter BAKER\nclick Details\ngo TO\nenter 1001\ngo TO\n"
                       "press Ctrl+A Delete Enter\nexpect GP empty\nexpect TN = 1100\ngo TO\nenter 1002\n"
                       "expect GP = .20\n" +
                       filed + recall("1003") +
                       "expect AC:1 = 4030.20\nexpect TN = 1100.20\nclick Details\ngo TO\nenter 1001\n"
                       "expect GP = .10\nexpect TN = 1100.10\nclick Sale\nexpect AC:1 = 4030.10\n"
                       "click Details\ngo GP\nenter .30\ngo TO\nenter 1002\nexpect GP = .30\n"),
            "");
}

// No department is set for the invoice as a whole here, so each line of the memo has to find its
// own.
TEST_F(corrections, goods_come_back_to_the_departments_of_their_lines) {
  // The memo has the rake first and the mulch second, the other way round than the invoice.
  // Matched by position, the rake would get 4030.20. The account for the cost takes the department
  // along: 5040.10 goes with 4040.10.
  EXPECT_EQ(
      on_invoice("enter BAKER | | 2 | MULCH | 3 | RAKE\ngo AC:1\nenter 4030.20\ngo AC:2\nenter 4040.10\n" +
                 filed + "press F9\nopen ARMEMO\nenter BAKER | | 1 | RAKE | 1 | MULCH\nclick Details\n" +
                 "go TO\nenter 1001\n" + filed + recall("1002") +
                 "expect AC:1 = 4040.10\nexpect HC:1 = 5040.10\nexpect AC:2 = 4030.20\n"),
      "");
}

// The item can't tell these lines apart, so what earlier memos have taken decides which one is
// next.
TEST_F(corrections, goods_of_one_item_come_back_to_the_department_of_each_line) {
  const std::string memo = "open ARMEMO\nenter BAKER | | 2 | MULCH\nclick Details\ngo TO\nenter 1001\n";
  EXPECT_EQ(on_invoice("enter BAKER | | 2 | MULCH | 2 | MULCH\ngo AC:1\nenter 4030.20\ngo AC:2\n"
                       "enter 4030.10\n" +
                       filed + "press F9\n" + memo + filed + recall("1002") + "expect AC:1 = 4030.20\n" +
                       "press F9\npress F9\n" + memo + filed + recall("1003") +
                       "expect AC:1 = 4030.10\nexpect HC:1 = 5030.10\n"),
            "");
}

// One line of a memo has one account, so it can't take goods back for two departments. The clerk
// is asked, and can split the line.
TEST_F(corrections, goods_of_two_departments_come_back_on_a_line_for_each) {
  // Here the line already stands for the second department, which has sold 3. Of 5 on it, 5 - 3 =
  // 2 belong to the other, and the answer N leaves the memo on the screen to be corrected.
  const std::string too_many_for_second =
      "press F10\n" + told("Of the 5 on line 1, 2 came from another department", "N") + "go QO:1\nenter 3\n";
  // At first the line goes to .10, which has sold 2, so 3 of the 5 are from elsewhere. With .20
  // typed it is 2 of them. The filed memo has to ask again when its 3 become 5, and accepts them
  // as 3 and 2 on separate lines.
  EXPECT_EQ(
      on_invoice(
          "enter BAKER | | 2 | MULCH | 3 | MULCH\ngo AC:1\nenter 4030.10\ngo AC:2\nenter 4030.20\n" + filed +
          "press F9\nopen ARMEMO\nenter BAKER | | 5 | MULCH\nclick Details\ngo TO\nenter 1001\n" +
          "press F10\n" + told("Of the 5 on line 1, 3 came from another department", "N") +
          "click Sale\ngo AC:1\nenter 4030.20\n" + too_many_for_second + filed + recall("1002") +
          "go QO:1\nenter 5\n" + too_many_for_second + "go QO:2\nenter 2 | MULCH\ngo AC:2\nenter 4030.10\n" +
          filed + recall("1002") + "expect AC:1 = 4030.20\nexpect AC:2 = 4030.10\n"),
      "");
}

// What a memo took over from an invoice must not pass for something typed just because it was
// filed in between.
TEST_F(corrections, a_filed_memo_leaves_the_departments_of_the_invoice_that_it_was_not_for) {
  // The text breaks off within the account, and the department is added where it is used.
  const std::string sale = "enter BAKER | | 2 | MULCH\ngo AC:1\nenter 4030.";
  // Renamed from 1001 to 1002, the filed memo changes from .20 to .10. With Miller as the customer
  // it names no invoice at first, so the account goes back to plain 4030 before 1004 brings .30.
  // The cost account has to follow to 5030.30.
  EXPECT_EQ(
      on_invoice(sale + "20\n" + filed + sale + "10\n" + filed +
                 "press F9\nopen ARMEMO\nenter BAKER | | 2 | MULCH\nclick Details\ngo TO\nenter 1001\n" +
                 filed + recall("1003") + "expect AC:1 = 4030.20\nclick Details\ngo TO\nenter 1002\n" +
                 filed + recall("1003") + "expect AC:1 = 4030.10\nexpect HC:1 = 5030.10\n" +
                 "press F9\npress F9\nopen NV\nenter MILLER | | 2 | MULCH\ngo AC:1\nenter 4030.30\n" + filed +
                 "press F9\nopen ARMEMO\n" + recall("1003") +
                 "go NM\nenter MILLER\nexpect AC:1 = 4030\nclick Details\ngo TO\nenter 1004\n" + filed +
                 recall("1003") + "expect AC:1 = 4030.30\nexpect HC:1 = 5030.30\n"),
      "");
}

TEST_F(corrections, an_invoice_that_names_a_memo_charges_what_that_gave_back) {
  // Here TO on an invoice holds the number of a memo, and not the other way round.
  const std::string names_memo = "click Details\ngo TO\nenter 1002\nclick Sale\n";
  ASSERT_EQ(
      on_invoice("enter BAKER | | 3 | MULCH\ngo UP:1\nenter 5.00\n" + filed +
                 "press F9\nopen ARMEMO\nenter BAKER | | 3 | MULCH\nclick Details\ngo TO\nenter 1001\n" +
                 filed + "press F9\nopen NV\nenter BAKER\n" + names_memo +
                 "go QO:1\nenter 3 | MULCH | 1 | MULCH\nexpect AM:1 = 15.00\nexpect AM:2 = 6.00\n"
                 "go QO:1\nenter 4\nexpect AM:1 = 24.00\npress F10\n" +
                 told("Of the 4 on line 1, 3 came back at", "N") + "go QO:1\nenter 3\nexpect AM:1 = 15.00\n" +
                 "click Details\ngo TO\npress Ctrl+A Delete Enter\nclick Sale\nexpect AM:1 = 18.00\n" +
                 names_memo + "expect AM:1 = 15.00\n" + filed),
      "");
  // Invoice 1001 and memo 1002 cancel each other. What is left is 1003 with 15.00 + 6.00 = 21.00,
  // and 7 % tax makes that 22.47.
  EXPECT_EQ(customers(), (figures{{"BAKER", 2247}}));

  // Invoice 1004 is filed at 6.00 a bag and names the memo only afterwards, so its price has to
  // drop to 15.00 for three even then. With 8 as the rate it differs from the memo, and the
  // question is answered with Y. Then a fourth bag goes on 1001, which keeps its own price of
  // 5.00.
  ASSERT_EQ(on_invoice("enter BAKER | | 3 | MULCH\n" + filed + recall("1004") + names_memo +
                       "expect AM:1 = 15.00\ngo XR\nenter 8\npress F10\n" +
                       told("Of the 3 on line 1, 3 came back at", "Y") + "expect NM empty\n" +
                       recall("1001") + "go QO:1\nenter 4\nexpect AM:1 = 20.00\n" + filed),
            "");
  // 1003 still stands at 22.47. 1004 has 15.00 and 8 % tax, which is 16.20, and the fourth bag on
  // 1001 adds 5.00 and 7 %, which is 5.35.
  EXPECT_EQ(customers(), (figures{{"BAKER", 2247 + 1620 + 535}}));

  // Voided, it has given back nothing.
  ASSERT_EQ(
      on_invoice("press F9\nopen ARMEMO\n" + recall("1002") + "press F8\n" + told("Document is paid", "Y") +
                 told("or delete", "V") + "press F9\nopen NV\nenter BAKER | | 1 | MULCH\n" + names_memo +
                 "press F10\n" + told("Memo 1002 is void", "N") + "expect AM:1 = 6.00\n"),
      "");
}

// The same three bags go out, come back, go out and come back once more. Each document names the
// one before it, and a link must neither block the next one nor get lost.
TEST_F(corrections, goods_that_are_charged_again_may_come_back_again) {
  // It ends on the screen for invoices, as the steps that follow it expect to be there.
  const auto credit = [](const std::string& number) {
    return "press F9\nopen ARMEMO\nenter BAKER | | 3 | MULCH\nclick Details\ngo TO\nenter " + number + "\n" +
           filed + "press F9\nopen NV\n";
  };
  // This opens 1003 and checks that it still names memo 1002. It is repeated after each change to
  // 1003 or to what is linked with it.
  const std::string shows_memo = recall("1003") + "click Details\nexpect TO = 1002\nclick Sale\n";
  // 1001 sells, 1002 takes back, 1003 charges again and 1004 credits that. In between 1003 gets
  // another salesman, then another description when 1004 already stands against it, and at last it
  // is voided and unvoided.
  EXPECT_EQ(on_invoice("enter BAKER | | 3 | MULCH\n" + filed + credit("1001") +
                       "enter BAKER | | 3 | MULCH\nclick Details\ngo TO\nenter 1002\n" + filed + shows_memo +
                       "go SM\nenter ELI\n" + filed + shows_memo + "press F9\nopen NV\n" + credit("1003") +
                       shows_memo + "go DS:1\nenter Bark\n" + filed + shows_memo + "press F8\n" +
                       told("Document is paid", "Y") + told("or delete", "V") + recall("1003") + undone("U") +
                       shows_memo),
            "");
  // Two charges and two credits over the same amount leave nothing owed, also after 1003 was void
  // for a while.
  EXPECT_EQ(customers(), (figures{}));
}

// Usually a memo that is linked with an invoice counts as paid on it. Here the link runs the other
// way: the invoice charges what the memo gave back, so the memo must not settle it.
TEST_F(corrections, a_memo_that_an_invoice_charges_again_never_pays_it) {
  // PD has to be empty while TO still names the memo, which is number 1001 here, since it was
  // filed first.
  const std::string is_open =
      recall("1002") + "expect PD empty\nclick Details\nexpect TO = 1001\nclick Sale\n";
  // Voiding and unvoiding the invoice builds its links anew, which is where the memo could slip in
  // as a payment.
  EXPECT_EQ(on_invoice("press F9\nopen ARMEMO\nenter BAKER | | 3 | MULCH\n" + filed +
                       "press F9\nopen NV\nenter BAKER | | 3 | MULCH\nclick Details\ngo TO\nenter 1001\n" +
                       filed + is_open + undone("V") + recall("1002") + undone("U") + is_open),
            "");
  EXPECT_EQ(company.check(), "");
}

// Three shovels have come back, of four for 25.00. Whoever makes that two, or 20.00, has the memo to correct.
TEST_F(corrections, an_invoice_that_sells_less_than_came_back_is_told) {
  // The question is the same whether the quantity or the price is wrong, as either way the invoice
  // no longer sells three at 25.00.
  const auto corrected = [](const std::string& steps, const std::string& answer) {
    return recall("1001") + steps + "press F10\n" + told("3 SHOVEL at 25.00 came back", answer);
  };
  // With 3 left on the invoice all that came back is still covered, so nothing is asked. With 2 it
  // is, and N leads back to the quantity. A price of 20.00 is accepted with Y, and after that a
  // new order number alone must not bring the question up again.
  EXPECT_EQ(
      company.play("open NV\nenter BAKER | | 4 | SHOVEL\n" + filed +
                   "press F9\nopen ARMEMO\nenter BAKER | | 3 | SHOVEL\nclick Details\ngo TO\nenter 1001\n" +
                   filed + "press F9\nopen NV\n" + recall("1001") + "go QO:1\nenter 3\n" + filed +
                   corrected("go QO:1\nenter 2\n", "N") + "expect at QO\nenter 3\n" + filed +
                   corrected("go UP:1\nenter 20.00\n", "Y") + "expect NM empty\n" + recall("1001") +
                   "go BQ\nenter P-7\n" + filed),
      "");
}

// The memo names Baker's invoice before its customer becomes Oaks, so the link has to be dropped
// on the way.
TEST_F(corrections, a_credit_leaves_the_invoice_of_its_former_customer_alone) {
  ASSERT_EQ(on_invoice(R"(
    enter BAKER | | 2 | RAKE
    press F10
    expect NV = 1002
    open ARMEMO
    enter BAKER | | -1 | RAKE
    press F10
    message charges the customer
    answer N
    expect at QO
    enter 1
    click Details
    go TO
    enter 1001
    go NM
    enter OAKS
    press F10
    expect NM empty)"),
            "");
  // Baker still owes two rakes at 20.00 with 7 % tax, 42.80. Oaks gets 18.00 and 1.26 tax, his own
  // price and not that of Baker's invoice.
  EXPECT_EQ(customers(), (figures{{"BAKER", 4280}, {"OAKS", -1926}}));
  // The balances alone wouldn't show a payment booked on the wrong invoice, so the invoice itself
  // is looked at.
  EXPECT_EQ(invoice_figure("1001", nv::fixed::paid), 0);
}

// There are two ways for a memo to charge: the word DRMEMO in its terms, or a quantity below zero.
// Both have to leave an open item.
TEST_F(corrections, a_memo_that_charges_is_owed_until_it_is_paid) {
  // DRMEMO is added to the terms that are there and doesn't replace them. The second memo has -1
  // rake, and is asked about first.
  ASSERT_EQ(company.play("open ARMEMO\nenter BAKER | | 1 | RAKE\ngo TR\nenter DRMEMO\n"
                         "expect TR = NET 30,DRMEMO\n" +
                         filed + "enter BAKER | | -1 | RAKE\npress F10\n" +
                         told("charges the customer", "Y") + "expect NM empty"),
            "");
  // The flag is read from the record of the memo, as the customer's balance doesn't tell which
  // document is open.
  const auto is_paid_up = [&](const char* memo) {
    return (invoice_figure(memo, nv::fixed::flags) & nv::flags::paid_up) != 0;
  };
  EXPECT_EQ(customers(), (figures{{"BAKER", 42'80}}));
  EXPECT_FALSE(is_paid_up("1001") || is_paid_up("1002"));
  // The first memo is 21.40 and gets 20.00, so 1.40 stays open. For the second no amount is typed,
  // which pays all of it.
  ASSERT_EQ(company.play("open CR\nenter BAKER | 1001 | 20.00\n" + filed + "enter BAKER | 1002\n" + filed),
            "");
  EXPECT_FALSE(is_paid_up("1001"));
  EXPECT_TRUE(is_paid_up("1002"));
}

// The state isn't settled once and for all: it has to change with the last memo that is needed,
// and change back when one is voided.
TEST_F(corrections, an_invoice_is_paid_in_the_journal_while_memos_cover_all_of_it) {
  // Each memo takes back two of the four rakes, so it takes both to cover the invoice.
  const std::string memo =
      "open ARMEMO\nenter BAKER | | 2 | RAKE\nclick Details\ngo TO\nenter 1001\n" + filed;
  const auto journal_says = [](const std::string& state) {
    return "open NV\ngo NV\nenter 1001\nexpect @ = Select:\npress Shift+F7\nexpect ST = " + state +
           "\npress F9 F9\n";
  };
  // After one memo half is still owed and the journal says Posted. The second makes it paid.
  // Voiding that one opens the half again, and the journal has to say so.
  ASSERT_EQ(on_invoice("pass Document is paid | Y\nenter BAKER | | 4 | RAKE\n" + filed + memo +
                       journal_says("Posted") + memo + journal_says("Posted, paid") +
                       "open ARMEMO\npress F2\nexpect @ = Select:\n" + undone("V") + journal_says("Posted")),
            "");
}

TEST_F(corrections, a_credit_gives_back_what_its_invoice_has_charged) {
  // Ten bags cost 5.00 each, one 6.00.
  ASSERT_EQ(on_invoice(R"(
    enter BAKER | | 10 | MULCH
    press F10
    open ARMEMO
    enter BAKER | | 2 | MULCH | 1 | MULCH
    expect UP:1 = 6.00
    go UP:2
    enter 3.00
    click Details
    go TO
    enter 1001
    click Sale
    expect UP:1 = 5.00
    expect UP:2 = 3.00
    go QO:1
    enter 4
    expect AM:1 = 20.00
    go QO:3
    enter 1 | MULCH
    expect UP:3 = 5.00
    press F10
    expect NM empty)"),
            "");
  // Back came 4 at 5.00, one at the typed 3.00 and one more at 5.00, together 28.00. The typed
  // price has to survive naming the invoice, or it would be 30.00. Sales stand on the credit side,
  // hence the sign.
  EXPECT_EQ(accounts()["4030"], -50'00 + 28'00);
}

// Both invoices sell rakes, one on 4060 and one on 4040, so the account shows which of them the
// memo follows.
TEST_F(corrections, a_credit_takes_off_the_account_on_which_its_goods_were_sold) {
  const auto names = [](const std::string& invoice, const std::string& account) {
    return "click Details\ngo TO\nenter " + invoice + "\nclick Sale\nexpect AC:1 = " + account + '\n';
  };
  // Once it is filed for 1002, the memo is turned over to 1001 and has to change its account. A
  // shovel was never sold there and gets its usual 4040. When the rake is typed again, it has to
  // find 4060 once more.
  ASSERT_EQ(
      on_invoice("enter BAKER | | 2 | RAKE\ngo AC:1\nenter 4060\n" + filed + "enter BAKER | | 1 | RAKE\n" +
                 filed + "open ARMEMO\nenter BAKER | | 1 | RAKE\n" + names("1001", "4060") +
                 names("1002", "4040") + filed + "press F2\n" + names("1001", "4060") +
                 "go IN:1\nenter SHOVEL\nexpect AC:1 = 4040\ngo IN:1\nenter RAKE\n" + filed),
      "");
  // Two rakes were sold here and one has come back, so 20.00 remain. On 4040 it is the rake of
  // 1002, which has not come back in the end.
  EXPECT_EQ(accounts().at("4060"), -20'00);
  EXPECT_EQ(accounts().at("4040"), -20'00);

  // That account was wrong, which comes out before the memo turns out to be for the other invoice.
  ASSERT_EQ(on_invoice(recall("1001") + "go AC:1\nenter 4010\n" + filed + "open ARMEMO\npress F2\n" +
                       names("1002", "4040") + "go AC:1\nenter 4070\n" + filed + "press F2\n" +
                       names("1001", "4070")),
            "");
}

// But for the line whose account was typed on the memo. It may have been void when its invoice was put right.
TEST_F(corrections, a_credit_follows_its_invoice_to_another_account_department_or_job) {
  // The two screens are opened anew each time, so that what is checked was read from the files and
  // isn't left over on a screen.
  const std::string memo = "open ARMEMO\n" + recall("1002"), invoice = "press F9\nopen NV\n" + recall("1001");
  // With true the memo is void while the invoice is corrected, so it has to catch up when it is
  // unvoided. With false it has to change along with the invoice.
  for (const bool is_void_meanwhile : {false, true}) {
    SCOPED_TRACE(is_void_meanwhile);
    const auto correct = [&](const std::string& steps) {
      const std::string corrected = invoice + steps + filed;
      return is_void_meanwhile ? memo + undone("V") + corrected + memo + undone("U") + memo
                               : corrected + memo;
    };
    // Each round needs a company of its own, as the numbers 1001 and 1002 are fixed in the steps.
    // Deriving from the fixture gives its helpers, too, and TestBody has to be defined since it is
    // pure virtual in testing::Test.
    struct : invoices {
      void TestBody() override {}
    } firm;
    EXPECT_EQ(firm.company.play(
                  "pass Document is paid | Y\nopen NV\nenter BAKER | | 2 | RAKE | 2 | MULCH | 2 | HOSE\n"
                  "go AC:1\nenter 4060\n" +
                  filed + "open ARMEMO\nenter BAKER | | 1 | RAKE | 1 | MULCH | 1 | HOSE\n" +
                  "click Details\ngo TO\nenter 1001\nclick Sale\ngo AC:3\nenter 4070\n" + filed +
                  correct("go AC:1\nenter 4010\ngo AC:2\nenter 4030.20+J100\ngo AC:3\nenter 4060\n") +
                  "expect AC:1 = 4010\nexpect AC:2 = 4030.20+J100\nexpect HC:2 = 5030.20+J100\nexpect AC:3 = "
                  "4070\n" +
                  correct("click Details\ngo GP\nenter .10\nclick Sale\ngo AC:2\nenter 4030.20\n") +
                  "expect AC:1 = 4010.10\nexpect AC:2 = 4030.20\nexpect TN = 1100.10\n"),
              "");
    // Two rakes were sold and one credited, all on 4010 by now. The key has no department, so
    // 4010.10 is counted here as well.
    EXPECT_EQ(firm.accounts().at("4010"), -20'00);
  }
}

// Hoses were sold for a job, and the rakes that have come back weren't.
TEST_F(corrections, a_credit_that_gets_another_item_leaves_the_job_and_department_of_the_wrong_one) {
  // The invoice has sold rakes, too, on plain 4040. The corrected line has to take its account
  // from there, and not keep the .20+J100 that came with the hose.
  EXPECT_EQ(on_invoice("enter BAKER | | 2 | RAKE | 2 | HOSE\ngo AC:2\nenter 4040.20+J100\n" + filed +
                       "open ARMEMO\nenter BAKER | | 1 | HOSE\nclick Details\ngo TO\nenter 1001\n" + filed +
                       recall("1002") + "click Sale\nexpect AC:1 = 4040.20+J100\ngo IN:1\nenter RAKE\n" +
                       filed + recall("1002") + "expect AC:1 = 4040\nexpect HC:1 = 5040\n"),
            "");
}

// On the screen for invoices, too, where the customer and his terms may be typed once more.
TEST_F(corrections, a_credit_that_names_its_invoice_first_is_for_whoever_had_that) {
  // Both ways run in the same company: the first uses up 1001 and 1002, so the second names 1003.
  // There the screen for invoices makes a credit, and typing the customer or the terms again must
  // not turn that into a sale.
  for (const std::string way :
       {"open ARMEMO\nclick Details\ngo TO\nenter 1001\nexpect NM = BAKER\nclick Sale\n",
        "open NV\nclick Details\ngo TO\nenter 1003\nclick Sale\ngo NM\nenter BAKER\ngo TR\nenter NET 30\n"}) {
    ASSERT_EQ(on_invoice("enter BAKER | | 2 | RAKE\n" + filed + way + "go QO:1\nenter 2 | RAKE\n" + filed),
              "");
    // This is checked after each way. Had the second one become a sale, Baker would owe four
    // rakes, 85.60.
    EXPECT_EQ(customers(), figures{});
  }
}

TEST_F(corrections, a_memo_whose_customer_is_typed_again_at_the_till_stays_one) {
  // The memo is raised from one rake to two at the till, under its own number: 1003 is still free
  // afterwards. Turned into a sale, it would have charged the rakes instead.
  ASSERT_EQ(
      on_invoice("enter BAKER | | 2 | RAKE\n" + filed + "press F9\nopen ARMEMO\nenter BAKER | | 1 | RAKE\n" +
                 filed + "press F9\nopen POS\ngo NV\nenter 1002\ngo NM\nenter BAKER\ngo QS:1\nenter 2\n" +
                 "press F10\nexpect NV = 1003\n"),
      "");
  EXPECT_EQ(customers(), figures{});
}

TEST_F(corrections, a_credit_for_a_whole_line_gives_back_its_cents) {
  const std::string memo = "open ARMEMO\nenter BAKER | | 3 | RAKE\n",
                    credits = "click Details\ngo TO\nenter 1001\nclick Sale\n";
  // 50.00 for three shows as 16.67 each, and 3 * 16.67 would be 50.01. All three have to bring the
  // 50.00 of the line, while two are worked out from the unit price and bring 33.34. Going back to
  // three has to find the 50.00 again.
  ASSERT_EQ(on_invoice("enter BAKER | | 3 | RAKE\ngo AM:1\nenter 50.00\nexpect UP:1 = 16.67\n" + filed +
                       memo + credits + "expect AM:1 = 50.00\ngo QO:1\nenter 2\nexpect AM:1 = 33.34\n" +
                       "go QO:1\nenter 3\nexpect AM:1 = 50.00\n" + filed),
            "");
  EXPECT_EQ(customers(), figures{});
}

TEST_F(corrections, a_credit_tells_two_lines_for_one_item_apart) {
  // The lines are 25.00 and 19.00. Each line of the memo has to use up another one: if both took
  // the first, 6.00 and its tax, 6.42, would be given back too much.
  ASSERT_EQ(
      on_invoice("enter BAKER | | 1 | SHOVEL | 1 | SHOVEL\ngo UP:2\nenter 19.00\n" + filed +
                 "open ARMEMO\nenter BAKER | | 1 | SHOVEL | 1 | SHOVEL\nclick Details\ngo TO\nenter 1001\n" +
                 filed),
      "");
  EXPECT_EQ(customers(), figures{});
}

// Five were 20.00 each, five 10.00, and five 10.00 without tax.
TEST_F(corrections, a_credit_for_more_than_one_line_had_is_asked_about) {
  const std::string memo =
      "open ARMEMO\nenter BAKER\nclick Details\ngo TO\nenter 1001\nclick Sale\ngo QO:1\n";
  ASSERT_EQ(on_invoice("enter BAKER | | 5 | SHOVEL | 5 | SHOVEL | 5 | SHOVEL\ngo UP:1\nenter 20.00\ngo UP:2\n"
                       "enter 10.00\ngo UP:3\nenter 10.00\ngo TX:3\nenter N\n" +
                       filed + memo + "enter 8 | SHOVEL\npress F10\n" +
                       told("Of the 8 on line 1, 3 had another price or tax", "N") +
                       "go QO:1\nenter 5\ngo QO:2\nenter 10 | SHOVEL\nexpect AM:2 = 100.00\npress F10\n" +
                       told("Of the 10 on line 2, 5 had another price or tax", "N") +
                       "go QO:2\nenter 5\ngo QO:3\nenter 5 | SHOVEL\n" + filed),
            "");
  EXPECT_EQ(customers(), figures{});
}

// It was answered when the memo was filed.
TEST_F(corrections, a_credit_is_asked_about_again_only_when_its_goods_change) {
  const std::string asked = "press F10\n" + told("Of the 8 on line 1, 3 had another price or tax", "Y");
  // A new order number leaves the goods alone, so the answer from before still holds. With 7
  // instead of 8 it is another question, as 7 - 5 = 2 are at the other price now.
  ASSERT_EQ(
      on_invoice("enter BAKER | | 5 | SHOVEL | 5 | SHOVEL\ngo UP:1\nenter 10.00\ngo UP:2\nenter 20.00\n" +
                 filed + "open ARMEMO\nenter BAKER\nclick Details\ngo TO\nenter 1001\nclick Sale\n" +
                 "go QO:1\nenter 8 | SHOVEL\n" + asked + "expect NM empty\n" + recall("1002") +
                 "go BQ\nenter PO-7\n" + filed + recall("1002") + "go QO:1\nenter 7\npress F10\n" +
                 told("Of the 7 on line 1, 2 had another price or tax", "Y") + "expect NM empty\n"),
      "");
}

// 8.99 and 8.9914 each: both were sold for 9.99 less a tenth.
TEST_F(corrections, a_credit_takes_rounded_prices_for_the_same) {
  // The setting is changed while the company is open and before anything is played, so that the
  // prices below have four decimals.
  company.open();
  ASSERT_TRUE(put_setting(company_slot, "UNIT PRICE DECIMALS", "4"));
  company.close();
  // 26.97 / 3 is 8.99, and 62.94 / 7 is 8.9914 when rounded. The 8 shovels need both lines, and a
  // plain comparison of the unit prices would ask about them. No question is expected here.
  ASSERT_EQ(on_invoice("enter BAKER | | 3 | SHOVEL | 7 | SHOVEL\ngo AM:1\nenter 26.97\ngo AM:2\nenter 62.94\n"
                       "expect UP:2 = 8.9914\n" +
                       filed + "open ARMEMO\nenter BAKER\nclick Details\ngo TO\nenter 1001\nclick Sale\n" +
                       "go QO:1\nenter 8 | SHOVEL\n" + filed),
            "");
}

// 10.00 and 0.70 tax for three rakes: one after the other gives back 3.33 and 0.23, the last 3.34 and 0.24.
TEST_F(corrections, credits_for_parts_of_a_line_give_back_all_of_it) {
  const std::string memo =
      "open ARMEMO\nenter BAKER | | 1 | RAKE\nclick Details\ngo TO\nenter 1001\n" + filed + "press F9\n";
  // With their tax the three memos are 3.56, 3.56 and 3.58, which is the 10.70 of the invoice.
  // Three times the same would leave two cents owed.
  ASSERT_EQ(on_invoice("enter BAKER | | 3 | RAKE\ngo AM:1\nenter 10.00\n" + filed + "press F9\n" + memo +
                       memo + memo),
            "");
  EXPECT_EQ(customers(), figures{});
  // The second memo is voided, and a new one takes its place. It is the last to be filed but has
  // to give back what is missing now, 3.56, and not the share of a third piece.
  ASSERT_EQ(company.play("open ARMEMO\n" + recall("1003") + "press F8\n" + told("Document is paid", "Y") +
                         told("or delete", "V") + "expect @ = Add:\npress F9\n" + memo),
            "");
  EXPECT_EQ(customers(), figures{});
}

// Three pounds are 12.39 there and 9.29 in the books, one is 4.13 and 3.10. Who credits them needn't know in
// which currency they were charged.
TEST_F(corrections, credits_in_another_currency_leave_nothing_in_the_books) {
  const std::string memo =
      "open ARMEMO\nenter MAPLE | | 1 | CLOVER\nclick Details\ngo TO\nenter 1001\nexpect FX = CAD\n" + filed +
      "press F9\n";
  // One rounded pound after the other would take 3 * 3.10 = 9.30 out of the books where 9.29 went
  // in. So one of the three memos has to differ by a cent at home, though all are 4.13 there.
  ASSERT_EQ(on_invoice("go FX\nenter CAD\ngo NM\nenter MAPLE | | 3 | CLOVER\n" + filed + "press F9\n" + memo),
            "");
  // The rate changes between the first memo and the others. They have to go on with that of the
  // invoice, or a difference would stay in the books.
  ASSERT_TRUE(put_exchange_rates(db, {{"CAD", 0, 900000}}));  // it was 0.75 when they were sold
  char tomorrow[20];
  date_day_to_mmddyyyy(today() + 1, tomorrow);
  // The last memo is moved to another day after filing, which is one more occasion to look up a
  // rate of that day by mistake.
  ASSERT_EQ(company.play(memo + memo + "open ARMEMO\npress F2\ngo DT\nenter " + tomorrow + "\n" + filed), "");
  EXPECT_EQ(customers(), figures{});
  EXPECT_EQ(accounts(), figures{});
  EXPECT_EQ(company.check(), "");
}

// A rake for 20.00 is 26.67 there. What the clerk has typed is told in the currency that it turns out to be.
TEST_F(corrections, a_credit_is_in_the_currency_of_the_invoice_that_it_names_in_the_end) {
  // At home it is 20.00 + 4.00, with 7 % tax 25.68. In Canadian dollars it is 26.67 + 4.00 =
  // 30.67, with tax 32.82. The rake is converted, and the typed 4.00 stays as it is.
  const std::string at_home = "go TO\nenter 1001\nexpect GT = 25.68\n",
                    there = "go TO\nenter 1002\nexpect GT = 32.82\n";
  // The clerk goes back and forth twice. If the typed price were converted on the way, the second
  // round would show other totals than the first.
  EXPECT_EQ(company.play("open NV\nenter BAKER | | 2 | RAKE\n" + filed +
                         "go FX\nenter CAD\ngo NM\nenter BAKER | | 2 | RAKE\n" + filed +
                         "open ARMEMO\nenter BAKER | | 1 | RAKE | 1 | GLOVES\ngo UP:2\nenter 4.00\n"
                         "click Details\n" +
                         at_home + there + at_home + there),
            "");
}

TEST_F(corrections, a_credit_above_its_invoice_is_asked_about) {
  const std::string memo = "open ARMEMO\nenter BAKER | | 1 | RAKE\nclick Details\ngo TO\nenter 1001\n",
                    question = "more than the invoice has charged";
  // Ten rakes against one are too many at once, and the second memo is too many because the first
  // has taken all there was. The question has to count what was credited before, not just the memo
  // on the screen.
  ASSERT_EQ(
      on_invoice("enter BAKER | | 1 | RAKE\n" + filed + "press F9\n" + memo +
                 "click Sale\ngo QO:1\nenter 10\npress F10\n" + told(question, "N") + "go QO:1\nenter 1\n" +
                 filed + "press F9\n" + memo + "press F10\n" + told(question, "Y") + "expect NM empty"),
      "");
  // One rake was charged and two were credited, as the second memo was agreed to with Y.
  EXPECT_EQ(customers(), (figures{{"BAKER", -21'40}}));
}

// 8 shovels are worth less than the invoice's 5 with its rakes. What was never sold there is agreed on.
TEST_F(corrections, a_credit_for_more_pieces_than_were_sold_is_asked_about) {
  const auto memo = [](const std::string& lines) {
    return "open ARMEMO\nenter BAKER | | " + lines + "\nclick Details\ngo TO\nenter 1001\n";
  };
  const std::string press = "press F10\n", sold = "has sold 5 SHOVEL";
  // 8 shovels are 200.00 and the invoice is far above that, so a look at the amounts wouldn't
  // notice. After 3 and 2 shovels all 5 are back, and one more makes 6. The hose was never sold
  // there and isn't asked about.
  ASSERT_EQ(
      on_invoice("enter BAKER | | 5 | SHOVEL | 20 | RAKE\n" + filed + "press F9\n" + memo("8 | SHOVEL") +
                 press + told(sold, "N") + "click Sale\ngo QO:1\nenter 3\n" + filed + "press F9\n" +
                 memo("2 | SHOVEL | 1 | HOSE") + filed + "press F9\n" + memo("1 | SHOVEL") + press +
                 told("With this memo 6 have come back", "Y") + "expect NM empty"),
      "");
}

TEST_F(corrections, a_credit_for_a_void_invoice_is_asked_about_and_counts_when_that_comes_back) {
  const std::string question = "Invoice 1001 is void";
  // N leaves the memo on the screen, and the next F10 has to ask again. Y files it though the
  // invoice charges nothing at the time.
  ASSERT_EQ(
      on_invoice("enter BAKER | | 2 | RAKE\n" + filed + recall("1001") + undone("V") + "press F9\n" +
                 "open ARMEMO\nenter BAKER | | 1 | RAKE\nclick Details\ngo TO\nenter 1001\npress F10\n" +
                 told(question, "N") + "press F10\n" + told(question, "Y") + "expect NM empty"),
      "");
  EXPECT_EQ(customers(), (figures{{"BAKER", -21'40}}));
  EXPECT_EQ(company.check(), "");
  // Unvoided, the invoice has to find the memo that was filed in the meantime: 21.40 are paid on
  // it, and TO shows 1002.
  ASSERT_EQ(on_invoice(recall("1001") + undone("U") + recall("1001") + "expect PD = 21.40\nexpect TO = 1002"),
            "");
  EXPECT_EQ(customers(), (figures{{"BAKER", 21'40}}));
}

// What else is changed on the invoice doesn't matter to the memo.
TEST_F(corrections, a_credit_is_asked_about_when_its_invoice_got_another_price_meanwhile) {
  const std::string invoice = "open NV\ngo NV\nenter 1001\n", question = "Invoice 1001 has been changed";
  // The first memo is on the screen while the invoice gets another description, and is filed
  // without a question. For the second the price changes from 20.00 to 15.00. N keeps it open, and
  // typing the item again fetches the new price. It is still asked once more before it is filed.
  ASSERT_EQ(on_invoice("enter BAKER | | 10 | RAKE\n" + filed +
                       "open ARMEMO\nenter BAKER | | 2 | RAKE\nclick Details\ngo TO\nenter 1001\n" + invoice +
                       "go DS:1\nenter , red\n" + filed + "press F9\n" + filed +
                       "enter BAKER | | 2 | RAKE\nclick Details\ngo TO\nenter 1001\n" + invoice +
                       "go UP:1\nenter 15\npress F10\n" + told("2 RAKE at 20.00 came back", "Y") +
                       "expect NM empty\npress F9\npress F10\n" + told(question, "N") +
                       "click Sale\ngo IN:1\nenter RAKE\nexpect UP:1 = 15.00\npress F10\n" +
                       told(question, "Y") + "expect NM empty"),
            "");
  // Ten rakes at 15.00 are 160.50 with tax. The first memo gave back two at 20.00, which is 42.80,
  // and the second two at 15.00, which is 32.10.
  EXPECT_EQ(customers(), (figures{{"BAKER", 160'50 - 42'80 - 32'10}}));
}

// Greenway's yard lies in Minnesota, at 6.875 %.
TEST_F(corrections,
       a_credit_is_asked_about_when_its_invoice_was_taxed_elsewhere_or_sold_by_another_meanwhile) {
  // The invoice is corrected on a second screen while the memo waits on the first, so the memo has
  // to notice that what it took over is out of date.
  const std::string invoice = "open NV\n" + recall("1001"),
                    asked = filed + "press F9\npress F10\n" + told("Invoice 1001 has been changed", "N") +
                            "go TO\nenter 1001\n";
  // The tax goes from 6.88 to 7.00 at first, then the salesman and the department change, and each
  // time the memo has to ask before it is filed with old figures.
  ASSERT_EQ(on_invoice("enter BAKER\ngo ST\nenter GREEN-YD\ngo QO:1\nenter 4 | SHOVEL\n" + filed +
                       "open ARMEMO\nenter BAKER | | 4 | SHOVEL\nclick Details\ngo TO\nenter 1001\n"
                       "expect TA = 6.88\n" +
                       invoice + "go ST\npress Ctrl+A Delete Enter\n" + asked + "expect TA = 7.00\n" +
                       invoice + "go SM\nenter ELI\nclick Details\ngo GP\nenter .10\n" + asked +
                       "expect GP = .10\nclick Sale\nexpect SM = ELI\n" + filed),
            "");
  EXPECT_EQ(accounts(), figures{});
}

// Two rakes at 20.00 came back when the invoice turns out to be at 15.00, and three to have come. Where the
// clerk has typed 18.00, or the invoice still sells some at 20.00, that stays.
TEST_F(corrections, a_credit_for_another_quantity_has_the_price_that_its_invoice_has_now) {
  // Each way has what the invoice also sells, what is typed on the memo, and the price that a
  // third rake should show.
  const std::tuple<const char*, const char*, const char*> ways[] = {
      {"", "", "15.00"}, {"", "go UP:1\nenter 18.00\n", "18.00"}, {" | 5 | RAKE", "", "20.00"}};
  std::string steps = "pass came back | Y\n";
  // Each round files an invoice and a memo, so it uses two numbers: 1001 and 1002, then 1003 and
  // 1004, then 1005 and 1006.
  int number = 1001;
  for (const auto& [also_sold, typed, price] : ways) {
    const std::string invoice = std::to_string(number++), memo = std::to_string(number++);
    // The first line of the invoice goes from 20.00 to 15.00 after the memo was filed. Changing 2
    // to 3 on the memo is what makes it look at the invoice again. In the last round a line of
    // five rakes is still at 20.00, so the memo can stay with that.
    steps += "open NV\nenter BAKER | | 10 | RAKE" + std::string(also_sold) + "\n" + filed +
             "close\nopen ARMEMO\nenter BAKER | | 2 | RAKE\n" + typed + "click Details\ngo TO\nenter " +
             invoice + "\n" + filed + "close\nopen NV\n" + recall(invoice) + "go UP:1\nenter 15\n" + filed +
             "close\nopen ARMEMO\n" + recall(memo) + "go QO:1\nenter 3\nexpect UP:1 = " + price + "\n" +
             filed + "close\n";
  }
  EXPECT_EQ(company.play(steps), "");
}

TEST_F(corrections, a_void_credit_is_asked_about_before_it_gives_back_another_price_than_its_invoice_has) {
  const std::string question = "has got other goods or prices";
  // While the memo is void, nobody is asked about it when the price changes, so unvoiding is the
  // moment to ask. After N the memo is still on the screen, shown by Select:, and after Y the
  // screen is ready for the next one.
  ASSERT_EQ(on_invoice("pass Document is paid | Y\nenter BAKER | | 10 | RAKE | 1 | HOSE\n" + filed +
                       "open ARMEMO\nenter BAKER | | 2 | RAKE\nclick Details\ngo TO\nenter 1001\n" + filed +
                       recall("1002") + undone("V") + "press F9\n" + recall("1001") + "go UP:1\nenter 15\n" +
                       filed + "open ARMEMO\n" + recall("1002") + undone("U") + told(question, "N") +
                       "expect @ = Select:\n" + undone("U") + told(question, "Y") + "expect @ = Add:\n"),
            "");
  // Ten rakes at 15.00 and a hose at 40.00 are 203.30 with tax. The memo gives back what it did
  // before, two at 20.00, and isn't recalculated.
  EXPECT_EQ(customers(), (figures{{"BAKER", 203'30 - 42'80}}));
  ASSERT_EQ(on_invoice("pass Document is paid | Y\nopen ARMEMO\n" + recall("1002") + undone("V") +
                       "press F9\n" + recall("1001") + "go UP:2\nenter 30\n" + filed + "open ARMEMO\n" +
                       recall("1002") + undone("U") + "expect @ = Add:\n"),
            "")
      << "the hose hasn't come back";
}

// The hose came back that the first department had sold, whatever is deleted or added above. Its carriage,
// which has no item, was on no line.
TEST_F(corrections, a_credit_stays_with_its_line_when_others_of_the_invoice_come_and_go) {
  // The hose that came back was sold on .10. The other hose line has .20, so a mix-up would show
  // in this account.
  const std::string as_sold = "open ARMEMO\n" + recall("1002") + "expect AC:1 = 4040.10\npress F9\nopen NV\n";
  ASSERT_EQ(on_invoice("enter BAKER | | 2 | RAKE | 2 | HOSE | 2 | HOSE\ngo AC:2\nenter 4040.10\ngo AC:3\n" +
                       std::string("enter 4040.20\n") + filed + "open ARMEMO\nenter BAKER | | 1 | HOSE\n" +
                       "go QO:2\nenter 1\ngo DS:2\nenter Carriage\ngo UP:2\nenter 5.00\n" +
                       "click Details\ngo TO\nenter 1001\n" + filed + as_sold + recall("1001") +
                       "go QO:1\npress Ctrl+Del\n" + filed + as_sold + recall("1001") +
                       "go QO:1\npress Ctrl+B\nenter 1 | RAKE\n" + filed + as_sold),
            "");
}

// Its invoice says gloves at first. The hoses weren't sold at 40.00, but at 10.55 and on another account. A
// rake came back at a price that was agreed: that is asked about only when the invoice sells none any more.
TEST_F(corrections, a_credit_for_misnamed_goods_fits_its_invoice_when_that_has_their_name) {
  // Once the invoice says hoses, the memo takes on their account 4060.10, and .10 for the cost.
  // Its price of 40.00 stays and is asked about. The rake keeps its 4040. A change of the
  // description asks nothing, and deleting the rake does, as one has come back.
  ASSERT_EQ(
      on_invoice("enter BAKER | | 14 | GLOVES | 2 | RAKE\ngo UP:1\nenter 10.55\ngo AC:1\nenter 4060.10\n" +
                 filed + "open ARMEMO\nenter BAKER | | 3 | HOSE | 1 | RAKE\ngo UP:2\nenter 15.00\n" +
                 "click Details\ngo TO\nenter 1001\n" + filed + "press F9\n" + recall("1001") +
                 "go IN:1\nenter HOSE\npress F10\n" + told("3 HOSE at 40.00 came back", "Y") +
                 "expect NM empty\nopen ARMEMO\n" + recall("1002") + "expect AC:1 = 4060.10\n" +
                 "expect AC:2 = 4040\nexpect HC:1 = 5040.10\npress F9\n" + recall("1001") +
                 "go DS:1\nenter , green\n" + filed + recall("1001") + "go QO:2\npress Ctrl+Del\n" +
                 "press F10\n" + told("The invoice doesn't sell so many now", "Y") + "expect NM empty"),
      "");
}

// Packets of seed cost 3.15 by the dozen, and 2.84 with the club's discount. Three are back, of a dozen that
// Baker seems to have bought; or of as many gloves.
TEST_F(corrections, a_credit_for_a_part_gives_back_the_price_for_all_when_a_wrong_name_is_put_right) {
  // The first text stops before the item and the second before what comes back, so the same steps
  // serve for seed and for gloves.
  const std::string sold = "pass must be applied again | Y\nenter BAKER | | 12 | ", memo = "open ARMEMO\n",
                    back = "\n" + filed + memo +
                           "click Details\ngo TO\nenter 1001\nclick Sale\ngo QO:1\nenter 3 | ";
  // The invoice goes to Oaks first, and the memo after it. Three packets have to come back at
  // 2.84, the price for the dozen that was sold with the discount, and not at one for three.
  EXPECT_EQ(
      on_invoice(sold + "VS101" + back + "VS101\n" + filed + "open NV\n" + recall("1001") +
                 "go NM\nenter OAKS\n" + filed + memo + recall("1002") +
                 "go NM\nenter OAKS\nclick Details\ngo TO\nenter 1001\nclick Sale\nexpect UP:1 = 2.84\n"),
      "");
  // A second company starts at number 1001 again, so the same steps fit.
  const sample_company other;
  // Here the item is wrong and the invoice still says gloves. The memo has to price the seed as
  // the twelve on that line would be, at 3.15.
  EXPECT_EQ(other.play("open NV\n" + sold + "GLOVES" + back + "GLOVES\n" + filed + recall("1002") +
                       "click Sale\ngo IN:1\nenter VS101\nexpect UP:1 = 3.15\n"),
            "");
}

// Rakes were sold at 2.05, untaxed, and not gloves. The memo is put right first.
TEST_F(corrections, a_credit_for_a_wrong_item_gives_back_what_was_charged_for_it) {
  // The memo says rakes while the invoice still says gloves, so it can't find its goods by their
  // name. It has to keep 2.05 and no tax from the line that it was for, and fit again once the
  // invoice is put right.
  ASSERT_EQ(on_invoice("enter BAKER | | 4 | GLOVES\ngo UP:1\nenter 2.05\ngo TX:1\nenter N\n" + filed +
                       "open ARMEMO\nenter BAKER | | 3 | GLOVES\nclick Details\ngo TO\nenter 1001\n" + filed +
                       recall("1002") + "click Sale\ngo IN:1\nenter RAKE\n" + filed + "open NV\n" +
                       recall("1001") + "go IN:1\nenter RAKE\n" + filed),
            "");
  // Four were charged and three came back at 2.05 each, so one is owed, without tax. At Baker's
  // usual 20.00 for a rake the memo would have given back far more than was charged.
  EXPECT_EQ(customers(), (figures{{"BAKER", 2'05}}));
}

// Rakes at 30.00 were called hoses, below gloves at 2.05 that haven't come back.
TEST_F(corrections, a_credit_for_a_wrong_item_gives_back_its_own_price_when_the_line_above_it_is_deleted) {
  EXPECT_EQ(on_invoice("enter BAKER | | 4 | GLOVES\ngo UP:1\nenter 2.05\ngo QO:2\nenter 3 | HOSE\ngo UP:2\n"
                       "enter 30.00\n" +
                       filed + "open ARMEMO\nenter BAKER | | 3 | GLOVES | 2 | HOSE\nclick Details\ngo TO\n" +
                       "enter 1001\n" + filed + recall("1002") +
                       "click Sale\ngo IN:1\npress Ctrl+Delete\ngo IN:1\nenter SHOVEL\ngo IN:1\nenter RAKE\n"
                       "expect UP:1 = 30.00\n"),
            "");
}

TEST_F(corrections, an_invoice_that_is_taxed_otherwise_asks_about_the_tax_that_came_back) {
  // The memo gave back 1.40 tax on its rake. The quantity and the price still fit when the invoice
  // is no longer taxed, so the tax has to be compared on its own.
  ASSERT_EQ(on_invoice("enter BAKER | | 2 | RAKE\n" + filed +
                       "open ARMEMO\nenter BAKER | | 1 | RAKE\nclick Details\ngo TO\nenter 1001\n" + filed +
                       "press F9\n" + recall("1001") + "go TX:1\nenter N\npress F10\n" +
                       told("RAKE came back with a credit memo", "Y") + "expect NM empty"),
            "");
}

TEST_F(corrections, a_credit_stays_with_its_customer_when_the_invoice_leaves_and_that_is_asked) {
  // The invoice leaves the customer for whom the memo was filed. It goes to Miller when that is
  // confirmed, and the memo isn't moved along.
  ASSERT_EQ(on_invoice("enter BAKER | | 1 | RAKE\n" + filed +
                       "open ARMEMO\nenter BAKER | | 1 | RAKE\nclick Details\ngo TO\nenter 1001\n" + filed +
                       "press F9\ngo NV\nenter 1001\ngo NM\nenter MILLER\npress F10\n" +
                       told("paid by a credit memo of BAKER", "Y") + "expect NM empty"),
            "");
  // Baker keeps his credit of 21.40 with no invoice against it, and Miller owes 18.50 for the rake
  // at his own price.
  EXPECT_EQ(customers(), (figures{{"BAKER", -21'40}, {"MILLER", 18'50}}));
}

TEST_F(corrections, a_credit_knows_what_its_invoice_gave_for_nothing_and_how_it_was_taxed) {
  // Two shovels at 25.00 are all that is taxed, and 5 % of 50.00 is 2.50. One of them brings 1.25
  // back. A price of zero has to count as a price: the rake is empty and not 20.00. When the
  // invoice is taken out of TO, the usual price and tax have to return.
  ASSERT_EQ(on_invoice(R"(
    enter BAKER | | 2 | SHOVEL | 1 | RAKE | 1 | GLOVES
    go UP:2
    enter 0                       # given away
    go TX:3
    enter N
    go XR
    enter 5.0
    expect TA = 2.50
    press F10
    open ARMEMO
    enter BAKER | | 1 | SHOVEL | 1 | RAKE | 1 | GLOVES
    click Details
    go TO
    enter 1001
    click Sale
    expect UP:1 = 25.00
    expect AM:2 empty
    expect TX:3 = N
    expect TA = 1.25
    click Details
    go TO
    press Delete Enter
    click Sale
    expect AM:2 = 20.00
    expect TX:3 = Y)"),
            "");
}

// 15.55 for three: at 5.18 each they would be 15.54.
TEST_F(corrections, a_typed_amount_comes_back_when_its_quantity_is_put_right_after_filing) {
  // The screens call the field for the amount of a line differently, so each is listed with its
  // own.
  const std::map<std::string, std::string> screens = {{"NV", "AM:1"}, {"KO", "XP:1"}};
  // An amount has to survive for an item, for a line that has no item, and in another currency.
  const char* const sold[] = {"go IN:1\nenter RAKE\n", "go DS:1\nenter Advice\n",
                              "go IN:1\nenter RAKE\ngo FX\nenter CAD\n"};
  for (const auto& [screen, amount] : screens)
    for (const std::string goods : sold) {
      const std::string comes_to = "expect " + amount + " = ";
      // Five at 5.18 are 25.90, and that is filed, so the record holds the new amount by then.
      // Back at three, the 15.55 that was typed first has to come out and not 3 * 5.18 = 15.54.
      EXPECT_EQ(
          company.play("open " + screen + "\nenter BAKER\ngo QO:1\nenter 3\n" + goods + "go " + amount +
                       "\nenter 15.55\n" + filed + "press F2\n" + comes_to + "15.55\ngo QO:1\nenter 5\n" +
                       comes_to + "25.90\n" + filed + "press F2\ngo QO:1\nenter 3\n" + comes_to + "15.55\n"),
          "")
          << goods;
    }
}

// A Canadian dollar was worth 75 cents, not 57: 5.78 stayed owed for hoses that had all come back. A memo
// that is void follows nothing.
TEST_F(corrections, a_memo_follows_the_exchange_rate_of_its_invoice_that_was_put_right) {
  const std::string memo = "open ARMEMO\n" + recall("1002");
  // The rate in the table doesn't change an invoice that is filed. So the currency is emptied and
  // typed again on 1001, which makes it take up the new rate.
  const auto rate_is = [](const std::string& rate) {
    return "open RATES\ngo RATE:2\npress Ctrl+A\nenter " + rate + "\npress F10\nopen NV\n" + recall("1001") +
           "go FX\npress Ctrl+A Delete Tab\ngo FX\nenter CAD\npress F10\n";
  };
  // Three hoses at 10.00 are 32.10 with tax, and that is 18.30 at 0.57 but 24.08 at 0.75, which
  // makes the 5.78. The invoice names the memo that lags behind. Filing the memo asks once and
  // takes over the rate, and after that it has nothing more to ask. Its price stays 10.00.
  ASSERT_EQ(company.play("open RATES\ngo CODE:3\nenter CAD | 12282026 | 0.57\npress F10\ntoday 12292026\n"
                         "open NV\ngo FX\nenter CAD\ngo NM\nenter BAKER | | 3 | HOSE\ngo UP:1\nenter 10\n" +
                         filed +
                         "open ARMEMO\nenter BAKER\nclick Details\ngo TO\nenter 1001\nclick Sale\ngo QO:1\n" +
                         "enter 3 | HOSE\n" + filed + rate_is("0.75") +
                         told("Memo 1002 has the former exchange rate") + "expect NM empty\n" + memo +
                         "press F10\n" + told("has another exchange rate now", "Y") + "expect NM empty\n" +
                         recall("1002") + "press F10\nexpect UP:1 = 10.00\n"),
            "");
  // Both documents are at 0.75 now, so neither the customer nor an account keeps a difference.
  EXPECT_EQ(customers(), figures{});
  EXPECT_EQ(accounts(), figures{});
  // The memo is void when the rate becomes 0.80. The invoice is filed without naming it, and F10
  // on the memo asks nothing, as a void memo has nothing in the books to bring into line.
  EXPECT_EQ(company.play("today 12292026\npass Document is paid | Y\npass has been paid\n" + memo +
                         undone("V") + "close\n" + rate_is("0.80") + "expect NM empty\n" + memo +
                         "press F10\nexpect UP:1 = 10.00\n"),
            "");
}
}

// Entering an invoice: its customer, terms and accounts, orders that are taken over, changes of mind.
#include "tests/fixtures/invoice_entry.h"

namespace {

// The customer ----------------------------------------------------------------------------------------------

TEST_F(invoice_entry, a_customer_brings_his_conditions_and_another_one_replaces_them) {
  EXPECT_EQ(on_invoice(R"(
    enter OAKS
    expect at BQ
    expect TR = NET 15
    expect SM = DANA
    expect XR = 7.0000
    enter | 2 | SHOVEL
    expect UP = 22.50
    expect GT = 48.15
    go NM
    enter LAKESIDE
    expect SM = ELI
    expect TC = 2110
    expect TA = 3.44              # 50.00 at 6.875 percent
    expect WG = 53.44
    go QO:2
    enter 1 | SHOVEL
    expect UP:2 = 25.00           # the first customer's discount is gone
    go NM
    enter MILLER
    expect ST = MILLER-S
    expect TC = 2100
    go QO:3
    enter 1 | SHOVEL
    expect PC:3 = B
    expect UP:3 = 23.00
    expect TX:3 = N
    go NM
    enter PIKE                    # nobody sells to him
    message may not charge
    answer
    expect SM empty
    expect ST empty)"),
            "");
}

// Lists are opened and left with Esc in three states: on an invoice that was brought back with F2,
// in its item field, and on an empty form. The prompt must still be "Select:" afterwards, since
// "Change:" would mean that the mere look had counted as a change. On the empty form F9 must lead
// straight to the menu without asking.
TEST_F(invoice_entry, a_list_that_is_left_without_a_choice_changes_nothing) {
  EXPECT_EQ(on_invoice(R"(
    enter LAKESIDE | | 1 | SHOVEL
    press F10
    expect NM empty
    press F2
    go NM
    press Ctrl+Down Esc
    go IN
    press Ctrl+Down Esc
    expect IN = SHOVEL
    expect @ = Select:            # others may change it
    press F6
    go NM
    press Ctrl+Down Esc F9        # nothing to abandon
    expect menu)"),
            "");
}

// ORDERED-BY-TELEPHONE-1 has 22 characters. After the message the field holds the first 20, so the
// number is cut, not refused.
TEST_F(invoice_entry, a_number_is_no_longer_than_what_tells_it_apart) {
  EXPECT_EQ(on_invoice(R"(
    go NV
    enter ORDERED-BY-TELEPHONE-1
    message A number has up to 20 characters
    answer
    expect NV = ORDERED-BY-TELEPHONE)"),
            "");
}

TEST_F(invoice_entry, the_tax_is_that_of_the_place_shipped_to) {
  // Baker gets two places of his own here. The first is proposed with the customer, the second has
  // to be chosen from the list.
  change(customer("BAKER"), {}, {{ar::value::ship_to, {named("CITY-PARK"), named("GREEN-YD")}}});
  // 4 x 25.00 = 100.00 makes the rate readable from the tax: 7.00 in the first place, and 6.875
  // rounded to 6.88 in the second. The tax account has to move to 2110 together with the rate.
  EXPECT_EQ(on_invoice(R"(
    enter BAKER | | 4 | SHOVEL
    expect ST = CITY-PARK
    expect TA = 7.00
    go ST
    press Ctrl+Down Down Enter
    expect ST = GREEN-YD
    expect TA = 6.88
    expect TC = 2110

    press F6                        # who has no places of his own gets the list of all names
    enter OAKS
    go ST
    press Ctrl+Down Enter
    expect ST = ABBOTT)"),
            "");
}

TEST_F(invoice_entry, a_tax_rate_of_0_that_is_typed_stays) {
  // A typed 0 must not be taken for an empty field. The return takes it over from invoice 1001, so
  // 1 rake stays at 20.00. It also outlasts filing, a new quantity and entering the customer
  // again: 6 x 20.00 = 120.00. When the field is emptied, the 7 percent of the place apply and the
  // total is 128.40.
  EXPECT_EQ(on_invoice(R"(
    enter BAKER | | 10 | RAKE
    go XR
    enter 0
    expect GT = 200.00
    press F10
    expect NM empty
    enter BAKER | | 1 | RAKE      # comes back
    click Details
    go TO
    enter 1001
    expect GT = 20.00
    press F10
    expect NM empty
    press F2
    click Sale
    go QO:1
    enter 6
    go NM
    enter BAKER
    expect GT = 120.00
    go XR
    press Delete Enter            # the place's again
    expect GT = 128.40)"),
            "");
  // With its one line marked N the invoice has no tax at any rate, so the amounts can't tell later
  // that a 0 was typed. The rate itself must have been kept: when the line becomes taxable after
  // F2, 20.00 stays 20.00 and doesn't become 21.40.
  EXPECT_EQ(on_invoice("enter BAKER | | 1 | RAKE\ngo TX:1\nenter N\ngo XR\nenter 0\npress F10\n"
                       "expect NM empty\npress F2\ngo TX:1\nenter Y\nexpect GT = 20.00\n"),
            "")
      << "no line was taxed";
}

// Wisconsin is listed at 0, until somebody types another rate. Listed without one, it has the company's.
TEST_F(invoice_entry, a_place_that_is_listed_without_tax_has_none) {
  // Both halves are needed: the fourth row of the tax table lists WI at 0, and Baker moves to WI,
  // so that his invoices below find that row.
  EXPECT_EQ(company.play("open TAXES\ngo TAX:4\nenter WI | WI | | | | 0 | 2100\npress F10\nexpect menu\n"
                         "open AR\nenter BAKER\ngo STATE\nenter WI\npress F10\nexpect @ = Filed. Add:\n"),
            "");
  // The listed 0 gives 200.00. A typed 6 gives 212.00 and is filed with the invoice, as 5 rakes at
  // 106.00 show after F2. Emptying the field leads back to the listed 0 and to 100.00, not to the
  // company's rate.
  EXPECT_EQ(on_invoice(R"(
    enter BAKER | | 10 | RAKE
    expect GT = 200.00
    go XR
    enter 6
    expect GT = 212.00
    press F10
    expect NM empty
    press F2
    go QO:1
    enter 5
    expect GT = 106.00
    go XR
    press Delete Enter
    expect GT = 100.00)"),
            "");
  // The table is opened a second time to see that the emptied rate was stored as empty. If it came
  // back as 0, the next step would find no tax.
  EXPECT_EQ(company.play("open TAXES\ngo RATE:4\npress Delete Enter\npress F10\nexpect menu\nopen TAXES\n"
                         "expect STATE:4 = WI\nexpect RATE:4 empty\npress F9\n"),
            "");
  // Now the company's 6 percent apply: 200.00 + 12.00. Just the row in the table has changed since
  // 200.00 was expected for the same entry.
  EXPECT_EQ(on_invoice("enter BAKER | | 10 | RAKE\nexpect GT = 212.00"), "");
}

// 100.00 at 7 percent, and at 8 from 2027 on, also for a copy. The rate that somebody has typed stays.
TEST_F(invoice_entry, the_tax_is_that_of_the_day) {
  // The row for 2027 is filed first, while the invoices are dated around the turn of the year.
  // Changing DT alone moves the tax from 7.00 to 8.00, but not once 2.0 has been typed. The
  // invoice filed on 12/27/2026 still shows 7.00 when it is opened on 01/05/2027, since opening
  // must not tax it anew. Its copy belongs to the new day: it has 8.00, and the 20.00 in cash
  // stays behind with the original.
  EXPECT_EQ(company.play(R"(
    open TAXES
    go TAX:4
    enter NEW | IA | Cedar Hollow | | 01012027 | 8.0 | 2100
    press F10
    expect menu
    today 12272026
    open NV
    enter BAKER | | 4 | SHOVEL
    expect TA = 7.00
    go DT
    enter 01052027
    expect TA = 8.00
    go XR
    enter 2.0
    go DT
    enter 12272026
    expect TA = 2.00
    press F6
    enter BAKER | | 4 | SHOVEL
    press F10
    expect NM empty
    press F9
    pass Abandon your changes | Y
    today 01052027
    open NV
    press F2
    expect TA = 7.00
    go DS:1
    enter Spade
    go CA
    enter 20.00
    press Alt+F10
    message Copy
    answer Y
    expect CA empty                      # he hasn't put down anything for this one
    expect TA = 8.00)"),
            "");
}

// Printed is the one-time name, where there is one.
TEST_F(invoice_entry, a_one_time_name_makes_way_for_a_customer) {
  // Entering CASH again keeps the one-time name, but a real customer takes its place and says so.
  // The name isn't forgotten with that: going back to CASH restores it, here even on an invoice
  // that was filed and opened again in between.
  EXPECT_EQ(on_invoice(R"(
    pass Cash Amount | N
    enter |
    expect NM = CASH
    go OO
    enter Walk-in
    go QO
    enter 1 | RAKE
    go NM
    enter CASH
    expect OO = Walk-in
    press F10
    expect NM empty
    go NV
    enter 1001
    go NM
    enter BAKER
    message BAKER takes the place of Walk-in
    expect OO empty
    go NM
    enter CASH
    expect OO = Walk-in)"),
            "");
}

// Else the tax would be that of another place.
TEST_F(invoice_entry, goes_where_it_would_have_gone_when_a_one_time_name_was_a_mistake) {
  // The text ends in "expect ST = " on purpose, so that the caller adds the place that should be
  // back. It types a one-time name, sees the place vanish, and empties the name again.
  const std::string mistyped =
      "go OO\nenter Wrong\nexpect ST empty\ngo OO\npress Ctrl+A Delete Enter\nexpect ST = ";
  // What comes back is the place that stood there before, whether Miller brought it (MILLER-S) or
  // it was typed (MILLER-N). A place that was emptied by hand stays empty when the cursor merely
  // passes through OO. The second script cuts off the " = " at the end of the text and puts "
  // empty" there, because Baker must not get the place that was typed for Miller.
  EXPECT_EQ(on_invoice("enter MILLER\n" + mistyped + "MILLER-S\ngo ST\nenter MILLER-N\n" + mistyped +
                       "MILLER-N\ngo ST\npress Ctrl+A Delete Enter\ngo OO\npress Enter\nexpect ST empty\n"),
            "");
  // Miller's own place isn't Baker's.
  EXPECT_EQ(on_invoice("pass takes the place\nenter MILLER\ngo ST\nenter MILLER-N\ngo OO\nenter Wrong\n"
                       "go NM\nenter BAKER\n" +
                       mistyped.substr(0, mistyped.rfind(" =")) + " empty\n"),
            "");
}

TEST_F(invoice_entry, who_has_no_account_or_may_not_use_it_pays_cash) {
  // Without an account the whole total counts as paid: 20.00 and 6 percent make 21.20 in both CA
  // and PD, and an emptied PD is proposed anew. With Baker the cash goes away and 21.40 stands on
  // account, now at 7 percent. Pike may not charge, so NET 30 falls back to CASH, while a card is
  // accepted and moves the money to 1050. A refused LAYAWAY must leave no trace in FL.
  EXPECT_EQ(on_invoice(R"(
    enter
    expect at OO
    enter Walk-in | | 1 | RAKE
    expect TR = CASH
    expect CA = 21.20
    expect WG empty
    expect PD = 21.20
    go PD
    press Ctrl+Delete Enter
    go UP:1
    expect PD = 21.20
    go NM
    enter BAKER
    expect CA empty
    expect WG = 21.40
    go NM
    enter PIKE
    message Customer may not charge on account.
    answer
    go TR
    enter NET 30
    expect TR = CASH
    go TR
    enter CC
    expect CC = 1050
    go TR
    enter LAYAWAY
    message Name must be a customer
    answer
    expect FL empty
    press F6
    enter |
    expect NM = CASH)"),
            "");
}

// What counts is that a value was typed, not that it differs from the customer's usual one. In the
// second script ELI, NET 30 and 2110 are typed for Oaks and then pass through Green, who has the
// same salesman and terms. They must still be there for Oaks after filing and F2. An emptied TC
// goes back to the usual 2100.
TEST_F(invoice_entry, what_was_typed_beside_a_wrong_customer_holds_for_the_right_one) {
  // 4 x 12.00 = 48.00, and with the typed 8.25 percent 51.96, which shows that the rate has
  // survived the change to Lakeside. Terms are the exception: Aldrich must pay at once, so his
  // CASH displaces the typed NET 15 and a message tells it. The amount of 51.96 is then proposed
  // again. On a credit memo NET 15,DRMEMO goes along to Baker.
  EXPECT_EQ(on_invoice(R"(
    enter MILLER | | 4 | SHARPEN
    go ST
    enter GREEN-YD
    go SM
    enter DANA
    go TR
    enter CASH
    go XR
    enter 8.25
    go NM
    enter LAKESIDE
    expect ST = GREEN-YD
    expect SM = DANA
    expect CA = 51.96
    go TR
    enter NET 15
    go NM
    enter ALDRICH                 # who must pay at once
    message brings his own terms: CASH, not NET 15
    answer
    expect CA = 51.96
    press F10
    expect NM empty
    press F9
    open ARMEMO
    enter OAKS | | 1 | RAKE
    go TR
    enter NET 15,DRMEMO
    go NM
    enter BAKER
    expect TR = NET 15,DRMEMO)"),
            "");
  // The wrong one has the same salesman and terms himself.
  EXPECT_EQ(on_invoice("enter OAKS | | 3 | RAKE\ngo SM\nenter ELI\ngo TR\nenter NET 30\ngo XR\nenter 5\n"
                       "go TC\nenter 2110\ngo NM\nenter GREEN\npress F10\nexpect NM empty\npress F2\n"
                       "go NM\nenter OAKS\nexpect SM = ELI\nexpect TR = NET 30\nexpect XR = 5.0000\n"
                       "expect TC = 2110\ngo TC\npress Ctrl+A Delete Enter\nexpect TC = 2100"),
            "");
}

// They are gone for good, also when another slip is put right after them.
TEST_F(invoice_entry, terms_rate_and_accounts_that_were_filed_wrong_and_are_emptied_stay_away) {
  // These are pieces of the script: four wrong values, the keys that empty one field, and the
  // usual values of Baker that must then stand there.
  const std::string wrong = "go TR\nenter NET 90\ngo XR\nenter 3\ngo TN\nenter 1110\ngo TC\nenter 2110\n",
                    empty = "press Ctrl+A Delete Enter\n",
                    right = "expect TR = NET 30\nexpect XR = 7.0000\nexpect TN = 1100\nexpect TC = 2100\n";
  // The wrong values are filed first, so that they could come back from the stored invoice. After
  // they are emptied, the script tries two detours that look up conditions again, another place
  // and back, then another customer and back. The usual values must hold after both, and the
  // invoice must still file.
  EXPECT_EQ(
      on_invoice("pass not accounts receivable\npass brings his own\nenter BAKER | | 3 | RAKE\n" + wrong +
                 "press F10\nexpect NM empty\npress F2\ngo TR\n" + empty + "go XR\n" + empty + "go TN\n" +
                 empty + "go TC\n" + empty + right + "go ST\nenter LAKESIDE\ngo ST\n" + empty +
                 "go NM\nenter OAKS\ngo NM\nenter BAKER\n" + right + "press F10\nexpect NM empty\n"),
      "");
}

TEST_F(invoice_entry, a_credit_memo_whose_tax_rate_is_emptied_has_that_of_its_sale) {
  // Three rates compete: the sale has 5, Baker 7, and 3 was typed. After emptying, 20.00 is taxed
  // at 1.00, the sale's rate. Baker's would give 1.40, so more would be credited than was charged.
  EXPECT_EQ(
      company.play("open NV\nenter BAKER | | 3 | RAKE\ngo XR\nenter 5\npress F10\nexpect NM empty\nclose\n"
                   "open ARMEMO\nenter BAKER | | 1 | RAKE\nclick Details\ngo TO\nenter 1001\ngo XR\nenter 3\n"
                   "go XR\npress Ctrl+A Delete Enter\nexpect XR = 5.0000\nexpect TA = 1.00"),
      "");
}

TEST_F(invoice_entry, what_an_order_says_comes_back_with_its_customer_and_goes_with_the_order) {
  // Order 2001 has a place and terms of its own, 2002 has neither. The order's NET 45 goes before
  // the typed NET 10 and returns with Baker after the detour to Green. With 2002 the values of
  // 2001 must go: the place is empty and the terms are his usual NET 30. ELI was typed on the
  // invoice itself and belongs to neither order, so he stays.
  EXPECT_EQ(company.play(R"(
    open KO
    enter BAKER | | 1 | RAKE
    go ST
    enter GREEN-YD
    go TR
    enter NET 45
    press F10
    enter BAKER | | 2 | RAKE
    press F10
    press F9
    open NV
    enter BAKER
    go TR
    enter NET 10
    go KO
    enter 2001
    expect TR = NET 45
    go SM
    enter ELI
    go NM
    enter GREEN
    go NM
    enter BAKER
    expect ST = GREEN-YD
    expect TR = NET 45
    go KO
    enter 2002
    expect ST empty
    expect TR = NET 30
    expect SM = ELI)"),
            "");
}

TEST_F(invoice_entry, cash_typed_after_card_terms_gave_way_lies_in_the_drawer) {
  // The account in CC follows what was paid, not the terms alone. Answer N keeps the payment by
  // card, and with it 1050. Answer Y zeroes it, and CC returns to 1010. The 20 typed after that
  // must be booked to 1010, or cash would be looked for at the card company.
  EXPECT_EQ(on_invoice(R"(
    enter BAKER | | 2 | SHOVEL
    go TR
    enter CC
    press F10
    expect NM empty
    press F2
    go TR
    enter NET 30
    message Zero
    answer N                      # the card has paid
    expect CC = 1050
    go TR
    enter NET 15
    message Zero
    answer Y
    expect CC = 1010
    go CA
    enter 20
    press F10
    expect NM empty)"),
            "");
}

TEST_F(invoice_entry, cash_that_was_typed_stays_when_the_terms_are_put_right) {
  // Typed and proposed cash are told apart. The typed 20.00 is zeroed only after a question, and N
  // keeps it. CASH then proposes the whole total, 50.00 + 3.50 = 53.50. As nobody typed that
  // amount, it vanishes with the next terms without a question.
  EXPECT_EQ(on_invoice(R"(
    enter BAKER | | 2 | SHOVEL
    go CA
    enter 20.00
    go TR
    enter NET 15
    message Zero
    answer N
    expect CA = 20.00
    go TR
    enter CASH
    expect CA = 53.50
    go TR
    enter NET 15                  # that was proposed
    expect CA empty)"),
            "");
}

TEST_F(invoice_entry, more_cash_than_the_total_goes_on_account_only_when_that_is_meant) {
  // The total is 53.50, so 535.00, a slip of the decimal point, is 481.50 too much, and 60.00 is
  // 6.50 too much. N must not file, and leads back to the amount. Once Y has been answered, a
  // later change to another field files without the same question.
  EXPECT_EQ(on_invoice(R"(
    enter BAKER | | 2 | SHOVEL
    go CA
    enter 535.00
    press F10
    message $481.50 more than the total
    answer N
    expect at CA
    enter 60.00
    press F10
    message $6.50 more than the total
    answer Y
    expect NM empty
    press F2
    go BQ
    enter X                       # that was told
    press F10
    expect NM empty)"),
            "");
}

TEST_F(invoice_entry, a_hold_is_passed_with_authority_and_a_limit_is_told_once) {
  // N clears the customer and keeps the cursor in his field; Y goes on with his terms. 40 x 20.00
  // with 6 percent are 848.00, which is over the limit together with the 2,185.50 he owes. The
  // second line raises the total to 820.00 x 1.06 = 869.20 without another message, as the script
  // expects none there.
  EXPECT_EQ(on_invoice(R"(
    enter DUNN
    message Are you authorized to proceed
    answer N
    expect NM empty
    expect at NM
    enter DUNN
    message hold on all activity
    answer Y
    expect TR = NET 30
    go QO
    enter 40 | RAKE               # 848.00 on top of 2,185.50
    message Customer exceeds credit limit. Redo as CASH sale
    answer
    enter 1 | RAKE
    expect GT = 869.20)"),
            "");
}

TEST_F(invoice_entry, the_supervisor_passes_holds_and_unusual_terms) {
  char hash[100];
  // It must stop the test here, because the buffer isn't initialized and would otherwise be stored
  // as it is.
  ASSERT_TRUE(hash_password("boss", hash, sizeof hash - 1));
  record_ptr settings(rconel(db, defaults::record));
  // The settings hold the hash, while the script below answers with the password itself. It has to
  // be written before the script runs, as its first customer already asks for the password.
  occ_put_text2(settings.get(), defaults::text::settings, defaults::settings::supervisor_password, hash);
  rcwrtd(db, settings);
  // Two wrong answers give up the customer, and he can then be entered anew. The same password
  // guards terms that differ from the usual: an empty answer leaves the former ones, NET 30 for
  // Dunn and CASH for Aldrich, and "boss" lets NET 10 through. Dunn's hold, once passed, is not
  // asked about again when his terms are changed.
  EXPECT_EQ(on_invoice(R"(
    enter DUNN
    message Enter supervisor password to proceed
    answer wrong
    message Enter supervisor password to proceed
    answer wrong
    expect NM empty
    enter DUNN
    message Enter supervisor password to proceed
    answer boss
    go TR
    enter CC
    message Enter supervisor password
    answer
    expect TR = NET 30
    go NM
    enter ALDRICH
    go TR
    enter NET 10
    message Enter supervisor password
    answer
    expect TR = CASH
    go TR
    enter NET 10
    message Enter supervisor password
    answer boss
    expect TR = NET 10)"),
            "");
}

TEST_F(invoice_entry, accounts_must_be_of_their_kind_and_go_through_the_mask) {
  // The mask puts its 5 in the third place and keeps the other digits where it has ? and *, so a
  // shovel's 4040 becomes 4050, and 1230 becomes 1250.
  change(customer("BAKER"), {{ar::text::account_mask, "??5*"}});
  // The two messages differ in weight. In TN the wrong kind is pointed out but 1020 stays, while
  // in CC 4040 is refused and the cursor doesn't leave until an account for cash in bank is
  // entered.
  EXPECT_EQ(on_invoice(R"(
    enter BAKER | | 1 | SHOVEL
    expect AC = 4050
    expect HC = 5050
    expect HI = 1250
    go TN
    enter 1020
    message Account is not accounts receivable
    answer
    expect TN = 1020
    go CC
    enter 4040
    message Account must be cash in bank
    answer
    expect at CC
    enter 1020
    expect CC = 1020
    expect at FX)"),
            "");
  // With 7 in the third place not every account exists. 4070 does, but for a missing one the
  // item's own account is kept, as an account made up by the mask couldn't be posted to.
  change(customer("BAKER"), {{ar::text::account_mask, "??7*"}});
  EXPECT_EQ(on_invoice(R"(
    enter BAKER | | 1 | SHOVEL
    expect AC = 4070
    expect HC = 5040              # there is no 5070
    expect HI = 1230)"),
            "");
}

TEST_F(invoice_entry, lines_go_to_the_accounts_of_another_customer_unless_one_was_typed) {
  change(customer("BAKER"), {{ar::text::account_mask, "??5*"}});
  const std::string
      lines = "enter BAKER\ngo QO:1\nenter 1 | SHOVEL\ngo QO:2\nenter 1 | RAKE\ngo AC:2\nenter 4010\n",
      wrong = "expect AC:1 = 4050\ngo NM\nenter MILLER\nexpect AC:1 = 4040\nexpect AC:2 = 4010\n",
      back = "go NM\nenter BAKER\nexpect AC:1 = 4050\nexpect AC:2 = 4010\n",
      filed = "press F10\nexpect NM empty\n";
  // The same change is made on a new invoice, on the stored one, on a new order and on the stored
  // one. What was typed must therefore be known after filing too. For the quotation it is Miller's
  // telephone number that must arrive.
  EXPECT_EQ(on_invoice(lines + wrong + "expect HI:1 = 1230\n" + back + filed + "go NV\nenter 1001\n" + wrong +
                       filed + "press F9\nopen KO\n" + lines + wrong + back + filed + "go KO\nenter 2001\n" +
                       wrong + filed + "press F9\nopen QUOTE\nenter BAKER\ngo QO:1\nenter 1 | SHOVEL\n" +
                       filed + "go QN\nenter Q301\ngo NM\nenter MILLER\nexpect PH = 3195550112"),
            "");
  // A part behind the point goes through the mask with its account: 4040.20 becomes 4050.20 for
  // Baker. The 4050 typed after that is just what his mask would propose, but it was typed, so
  // Miller gets it unchanged.
  EXPECT_EQ(on_invoice("enter MILLER\ngo QO:1\nenter 1 | SHOVEL\ngo AC:1\nenter 4040.20\ngo NM\nenter BAKER\n"
                       "expect AC:1 = 4050.20\ngo AC:1\nenter 4050\ngo NM\nenter MILLER\nexpect AC:1 = 4050"),
            "");
}

TEST_F(invoice_entry, an_account_typed_beside_a_text_stays_with_it) {
  // This time Baker has a sales account of his own instead of a mask. It is what a line without an
  // item can follow, since there is no item to supply an account.
  change(customer("BAKER"), {}, {{ar::value::sales_account, {account("4020")}}});
  const std::string lines =
      "enter MILLER\ngo DS:1\nenter Advice\ngo UP:1\nenter 5.00\ngo DS:2\nenter Seed\ngo UP:2\nenter 6.00\n"
      "go AC:2\nenter 4010\ngo NM\nenter BAKER\nexpect AC:1 = 4020\nexpect AC:2 = 4010\n"
      "go NM\nenter MILLER\nexpect AC:1 = 4040\nexpect AC:2 = 4010\n";
  EXPECT_EQ(on_invoice(lines + "press F10\nexpect NM empty\npress F9\nopen KO\n" + lines), "");
}

// Another one has been typed below it meanwhile.
TEST_F(invoice_entry, an_account_stays_when_a_job_is_added_to_a_text) {
  // The job is typed over the whole selected account, yet 4010 has to remain in front of it. The
  // second line is there to give the program a later typed account, which must not be taken for
  // the first line's. The cost parameter names the amount field, as a bill has UC where a sale has
  // UP.
  const auto lines = [](const std::string& head, const std::string& cost, const std::string& other) {
    return head + "go DS:1\nenter Advice\ngo " + cost +
           ":1\nenter 5.00\ngo AC:1\nenter 4010\ngo DS:2\nenter Rent\ngo " + cost +
           ":2\nenter 6.00\ngo AC:2\nenter " + other +
           "\ngo AC:1\npress Ctrl+A\nenter +J100\nexpect AC:1 = 4010+J100\npass Abandon | Y\npress F9\n";
  };
  EXPECT_EQ(company.play(lines("open NV\nenter BAKER\n", "UP", "4060") +
                         lines("open KO\nenter BAKER\n", "UP", "4060") +
                         lines("open BQ\nenter IRONWOOD\n", "UC", "6500")),
            "");
}

// Above it, 4010 was typed for a line of its own.
TEST_F(invoice_entry, a_job_typed_before_its_item_stays_beside_the_items_account) {
  const std::string lines =
      "\nenter BAKER\ngo AC:1\nenter 4010\ngo QO:1\nenter 1 | GLOVES\ngo AC:2\nenter +J100\n"
      "go QO:2\nenter 3 | SHOVEL\nexpect AC:2 = 4040+J100\npass Abandon | Y\npress F9\n";
  EXPECT_EQ(company.play("open NV" + lines + "open KO" + lines), "");
}

// A delivery is sold to 4070.
TEST_F(invoice_entry, a_typed_account_and_tax_mark_stay_when_the_price_code_is_put_right) {
  const std::string lines =
      "enter BAKER\ngo IN:1\nenter DELIVERY\ngo AC:1\nenter 4060\ngo IN:2\nenter SHOVEL\ngo TX:2\nenter N\n"
      "go PC:1\nenter B\ngo PC:1\nenter A\nexpect AC:1 = 4060\n"
      "go PC:2\nenter B\ngo PC:2\nenter A\nexpect AC:2 = 4040\nexpect TX:2 = N\n";
  EXPECT_EQ(on_invoice(lines + "press F10\nexpect NM empty\npress F9\nopen KO\n" + lines), "");
}

// Valley is exempt, Baker isn't.
TEST_F(invoice_entry, a_typed_tax_mark_holds_for_the_right_customer_though_it_is_usual_for_the_wrong_one) {
  // The Y typed for Baker is what he would have had anyway. It must be remembered as typed all the
  // same, or Valley's exemption would turn it into N.
  const std::string lines =
      "enter BAKER\ngo QO:1\nenter 2 | GLOVES\ngo TX:1\nenter Y\ngo NM\nenter VALLEY\nexpect TX:1 = Y\n";
  EXPECT_EQ(on_invoice(lines + "press F10\nexpect NM empty\npress F9\nopen KO\n" + lines), "");
}

TEST_F(invoice_entry, orders_layaways_and_anothers_quotation_go_to_his_accounts_too) {
  change(customer("BAKER"), {{ar::text::account_mask, "??5*"}});
  // The pieces are a line with a shovel, the filing, and the two accounts that Baker's mask makes
  // of the shovel's: 4050 and 5050.
  const std::string line = "\ngo QO:1\nenter 1 | SHOVEL\n", filed = "press F10\nexpect NM empty\n",
                    his = "expect AC:1 = 4050\nexpect HC:1 = 5050\n";
  // The ways by which lines reach an invoice are tried in turn: typed, opened again as a layaway,
  // taken from his own order, and taken from a quotation of Miller, who has no mask. Each time the
  // lines must show Baker's accounts. The 4060 typed on the stored layaway is an exception and has
  // to come back with F2.
  EXPECT_EQ(on_invoice("enter BAKER" + line + his + "go TR\nenter LAYAWAY\n" + filed + "go NV\nenter 1001\n" +
                       his + "go AC:1\nenter 4060\n" + filed +
                       "press F2\nexpect AC:1 = 4060\n"
                       "press F9\nopen KO\nenter BAKER" +
                       line + filed + "press F9\nopen QUOTE\nenter MILLER" + line + filed +
                       "press F9\nopen NV\ngo KO\nenter 2001\n" + his + "press F6\nenter BAKER\ngo KO\n" +
                       "enter Q301\nmessage Use anyway\nanswer Y\n" + his),
            "");
}

// Orders ----------------------------------------------------------------------------------------------------

TEST_F(invoice_entry, orders_and_quotations_are_taken_over) {
  using ot = ko::text;
  add(T_ORDER,
      {{ot::number, "500"},
       {ot::open, "2;0;3;1.5"},
       {ot::unit_price, "210000;;;13333"},
       {ot::description, ";;;Twine"},
       {ot::terms, "net 10"},
       {ot::ship_via, "Truck"},
       {ot::customers_order, "PO-7"},
       {ot::taxable, "N"}},
      {{ko::value::customer, {named("BAKER")}},
       {ko::value::item, {item("SHOVEL"), item("HOSE"), item("RAKE")}},
       {ko::value::line_account, {account("4070")}},
       {ko::value::ship_to, {named("GREEN-YD")}}},
      {{ko::fixed::date, date_text_to_day("03022020")}});
  // The quotation has the same number 500 on purpose, belongs to another customer and ran out in
  // 2001. Order and quotation can thus be told apart by /O and /Q alone.
  add(T_ORDER, {{ot::number, "500"}, {ot::open, "7"}, {ot::description, "Quoted"}, {ot::unit_price, "10000"}},
      {{ko::value::customer, {named("OAKS")}}},
      {{ko::fixed::flags, ko::flags::quoted}, {ko::fixed::cancel_date, date_text_to_day("01012001")}});
  EXPECT_EQ(on_invoice(R"(
    go KO
    enter 501
    message Order not found
    answer
    go KO
    type *
    press Enter
    expect KO = 500
    expect NM = BAKER
    expect TR = NET 10
    expect BQ = PO-7
    expect SV = Truck
    expect OD = 03/02/2020
    expect AM = 42.00
    expect AC = 4070
    expect UC = 15.0000
    expect DS:2 = Steel garden rake
    expect AM:2 = 60.00           # priced from the item
    expect AM:3 = 2.00
    expect AC:3 = 4040
    expect TA = 4.26              # 62.00 in Minnesota
    press F6
    enter GREEN
    go KO
    enter 500/O
    message Order does not belong to customer
    answer
    go KO
    type *
    message Customer has no open orders
    answer
    enter 500/Q
    message Quote does not belong to customer. Use anyway
    answer Y
    message This quote has expired
    answer
    expect AM = 7.00
    expect KO empty)"),
            "");
}

// Nobody has typed Oaks: he came with the wrong order.
TEST_F(invoice_entry, the_right_order_brings_its_customer) {
  EXPECT_EQ(company.play("open KO\nenter BAKER\ngo QO:1\nenter 3 | RAKE\npress F10\nexpect NM empty\n"
                         "enter OAKS\ngo QO:1\nenter 2 | HOSE\npress F10\nexpect NM empty\npress F9\n"
                         "open NV\ngo KO\nenter 2002\nexpect NM = OAKS\ngo KO\nenter 2001\n"
                         "expect NM = BAKER\nexpect IN:1 = RAKE\nexpect IN:2 empty\n"),
            "");
}
// So does the right invoice, to a credit memo and a receipt; not where somebody has typed him.
TEST_F(invoice_entry, the_right_invoice_brings_its_customer) {
  const std::string sold = "\ngo QO:1\nenter 3 | RAKE\npress F10\nexpect NM empty\n";
  // Invoice 1001 is Baker's and 1002 is Oaks's. On the credit memo and the receipt the customer
  // first comes with the wrong invoice and may be replaced by the right one. In the last part Oaks
  // was typed before the number, so the invoice is refused and he stays.
  EXPECT_EQ(company.play("pass Abandon | Y\nopen NV\nenter BAKER" + sold + "enter OAKS" + sold +
                         "press F9\nopen ARMEMO\nclick Details\ngo TO\nenter 1002\nexpect NM = OAKS\n"
                         "go TO\nenter 1001\nexpect NM = BAKER\nexpect TO = 1001\npress F9\n"
                         "open CR\ngo NV:1\nenter 1002\ngo NV:1\nenter 1001\nexpect NM = BAKER\n"
                         "press F6\nenter OAKS | 1002\ngo NV:1\nenter 1001\n"
                         "message Invoice 1001 belongs to another\nanswer\nexpect NM = OAKS\n"),
            "");
}

TEST_F(invoice_entry, a_customers_order_number_leads_to_its_invoice) {
  // N goes on with the new invoice in spite of the number used before. Y would leave for the old
  // one, so it first asks about what was entered, and N there must keep the 4. In the list the
  // invoice without such a number comes second, hence Down reaches 1002 and Enter alone 1001.
  EXPECT_EQ(on_invoice(R"(
    enter BAKER | PO-1 | 1 | RAKE
    press F10
    expect NV = 1002
    enter BAKER | | 1 | SHOVEL
    press F10
    enter BAKER | PO-1
    message Customer BQ number has been used.
    answer N
    go QO
    enter 4 | RAKE
    go BQ
    enter PO-1
    message Customer BQ number has been used.
    answer Y
    message Abandon your changes
    answer N
    expect QO:1 = 4
    press F6
    enter BAKER
    go BQ
    type *
    press Down Enter              # behind those that have such a number
    expect NV = 1002
    go BQ
    type *
    press Enter
    expect NV = 1001
    expect @ = Select:
    press Shift+F7
    expect screen TJ)"),
            "");
}

// Changes of mind -------------------------------------------------------------------------------------------

TEST_F(invoice_entry, a_list_that_is_closed_leaves_its_field_as_it_was) {
  // The * has already been typed over the value when the list opens, so Esc has to put the former
  // one back in each of the three fields. That the next number is 1002 shows that the invoice
  // could be filed with them.
  EXPECT_EQ(on_invoice(R"(
    enter BAKER | | 2 | RAKE
    go IN
    type *
    press Esc
    expect IN = RAKE
    go NM
    type *
    press Esc
    expect NM = BAKER
    go AC
    type *
    press Esc
    expect AC = 4040
    press F10
    expect NV = 1002)"),
            "");
}

TEST_F(invoice_entry, what_is_typed_counts_however_its_field_is_left) {
  // Keys and clicks that leave the form come while the field still holds unfinished input. N must
  // bring the user back with the input intact, so that Enter then takes it: 2 shovels at 50.00,
  // later 4 at 100.00. Filing takes it as well, as the stored 3 x 25.00 with 7 percent, 80.25,
  // proves.
  EXPECT_EQ(on_invoice(R"(
    enter BAKER | | 2 | RAKE
    go IN
    type SHOVEL
    press F9
    message Abandon your changes
    answer N
    press Enter
    expect AM = 50.00
    go AM
    press Ctrl+A Delete Shift+F3
    message Abandon your changes
    answer N
    press Enter
    expect AM = 50.00             # emptied, it is the usual one again
    go QO
    type 3
    click File F10                # the quantity counts although it wasn't left
    expect NV = 1002
    go NV
    enter 1001
    expect GT = 80.25
    go QO
    type 4
    press F3                      # it would be lost
    message Abandon your changes
    answer N
    press Enter
    expect AM = 100.00)"),
            "");
}

TEST_F(invoice_entry, a_stored_invoice_keeps_its_figures_until_one_is_typed) {
  // The typed tax of 1 makes 124.00 + 1.00 = 125.00. Passing through the fields with Tab and Enter
  // must not compute that anew, and the prompt stays "Select:". A new quantity does: one kit costs
  // 62.00, and with 7 percent 4.34 that is 66.34, so the typed tax is given up.
  EXPECT_EQ(on_invoice(R"(
    enter BAKER | | 2 | BEDKIT
    go TA
    enter 1
    go TR
    enter NET 5
    press F10
    go NV
    enter 1001
    press Tab x24 Enter x12
    expect @ = Select:
    expect TR = NET 5
    expect GT = 125.00
    go QO
    enter 1
    expect @ = Change:
    expect QS:2 = 10
    expect GT = 66.34
    press F10
    expect @ = Add:)"),
            "");
  // The stored invoice took 20 pieces of mulch, the changed one takes 10. Just the 10 may be
  // missing, so the first 20 must have been put back.
  EXPECT_EQ(on_hand(get::read(T_ITEM, item("MULCH")).get()), 990 * quantity_one);
  EXPECT_EQ(company.check(), "");
}

// An offer ends in days to come; a bill may have been due. What is typed with its year is taken as it is.
TEST_F(invoice_entry, a_day_without_its_year_is_the_nearest_to_the_one_that_stood_there_or_to_today) {
  // DT takes the result in day, EX that in day_ahead. EX counts on from the day that stood there:
  // after 12/20/2026, 0201 is in 2027, although that lies before today. DT goes on into the next
  // year for a few days, 0102 on 12/29/2026, but 0315 on that day stays in 2026. "12/" keeps the
  // day of the month, 05. In a year without February 29 the 28th is taken.
  static constexpr struct {
    const char *today, *before, *typed, *day, *day_ahead;
  } cases[] = {{"01052027", "01052027", "1228", "12282026", "12282027"},
               {"01052027", "01052027", "1001", "10012026", "10012027"},
               {"01052027", "01052027", "12/", "12052026", "12052027"},
               {"01052027", "01052027", "0301", "03012027", "03012027"},
               {"01052027", "01052027", "12282027", "12282027", "12282027"},
               {"12292026", "12292026", "0102", "01022027", "01022027"},
               {"12292026", "12292026", "0315", "03152026", "03152027"},
               {"12292026", "12292026", "03152026", "03152026", "03152026"},
               {"12292026", "12292026", "0915", "09152026", "09152027"},
               {"12292026", "05102026", "0115", "01152026", "01152027"},
               {"02052027", "12202026", "0201", "02012027", "02012027"},  // a document of last year
               {"12202026", "01102026", "1219", "12192026", "12192026"},
               {"12202027", "12202027", "0229", "02282027", "02292028"},
               {"12202028", "12202028", "0229", "02292028", "02282029"}};
  for (const auto& c : cases) {
    // The first entry, with its year, sets the day that stood there. Without it the second entry
    // would be measured against whatever the new form proposes.
    const auto type_into = [&](const std::string& field) {
      return "go " + field + "\nenter " + c.before + "\ngo " + field + "\nenter " + c.typed + "\nexpect " +
             field + " = ";
    };
    // The day must be set before the form is opened. Questions about the entries of the row before
    // are answered with Y, and the output after a failure names the row by its day and its input.
    EXPECT_EQ(company.play(std::string("pass Abandon your changes | Y\ntoday ") + c.today + "\nopen QUOTE\n" +
                           type_into("DT") + c.day + "\n" + type_into("EX") + c.day_ahead + "\n"),
              "")
        << c.today << " " << c.typed;
  }
  // Other screens follow with fields of their own. In SD on NV, 0315 on 12/29/2026 goes to 2027
  // while the field is new, but once 12/29/2026 stands there, 0915 is taken back to 2026. The tax
  // table looks both ways too: 0101 in April 2027 is January of that year, and 0401 at the end of
  // 2026 is the coming April.
  EXPECT_EQ(
      company.play(
          "pass Abandon | Y\ntoday 01052027\nopen VB\ngo DD\nenter 1228\nexpect DD = 12282026\n"
          "close\ntoday 12292026\nopen VB\ngo DD\nenter 12292026\ngo DD\nenter 0915\nexpect DD = 09152026\n"
          "close\nopen KO\ngo SD\nenter 0915\nexpect SD = 09152027\n"
          "close\nopen NV\nclick Details\ngo SD\nenter 0315\nexpect SD = 03152027\n"
          "go SD\nenter 12292026\ngo SD\nenter 0915\nexpect SD = 09152026\n"
          "close\ntoday 01052027\nopen KO\ngo SD\nenter 1228\nexpect SD = 12282026\n"
          "close\nopen NV\nclick Details\ngo SD\nenter 1015\nexpect SD = 10152026\n"
          "close\ntoday 04052027\nopen TAXES\ngo FROM:1\nenter 0101\nexpect FROM:1 = 01012027\n"
          "close\ntoday 12292026\nopen TAXES\ngo FROM:1\nenter 0401\nexpect FROM:1 = 04012027\n"),
      "");
}

// Neither in the System Defaults nor on the invoice. The cursor goes where it belongs.
TEST_F(invoice_entry, tells_which_account_is_missing) {
  // With the accounts gone from the defaults, F10 stops at the first one missing, tells it by name
  // and puts the cursor in its field. The next is told at the next F10, here first that of the
  // line, then that of the receivables. Accounts typed on the invoice are enough to file it.
  EXPECT_EQ(company.play(R"(
    open DEFAULTS
    go AC:1
    press Delete x9 Down Delete x9
    press F10
    expect menu
    open NV
    enter OAKS
    go AM:1
    enter 20.00
    press F10
    message The account for "Sales" is missing
    answer
    expect at AC:1
    enter 4010
    press F10
    message The account for "Accounts receivable" is missing
    answer
    expect at TN
    enter 1100
    press F10
    expect NM empty)"),
            "");
}

TEST_F(invoice_entry, five_hundred_lines_and_no_more) {
  std::string quantities, prices;
  // 499 lines are one less than the limit, so that exactly one can still be typed. The semicolon
  // at the end of the text must not count as another line.
  for (int n = 0; n < 499; ++n) quantities += "1;", prices += "10000;";
  add(T_ORDER, {{ko::text::number, "1"}, {ko::text::open, quantities}, {ko::text::unit_price, prices}},
      {{ko::value::customer, {named("MILLER")}}});
  EXPECT_EQ(on_invoice(R"(
    enter MILLER
    go KO
    enter 1 |
    press Ctrl+End
    enter 1 | RAKE | 1
    message Invoice can't have more than 500 lines
    answer
    expect at QO:500
    expect QO:501 empty
    expect SU = 517.50)"),
            "");
}

}

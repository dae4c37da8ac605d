// Receipts of a flower marketer, and what they were for, are put right when they have been shared out.
#include "bookkit/bookkit.h"
#include "bookkit/company.h"
#include "marketer.h"
#include "rightskit/rightskit.h"
#include "shares/shares.h"
#include "tables/defaults.h"
#include "tables/share.h"

namespace {

// The nursery's invoice is voided and typed again, then the receipt. What a void invoice has brought is the
// customer's.
TEST(receipts, that_are_typed_again_pay_nobody_twice) {
  // Play returns an empty string when the script ran through, with its expected messages and
  // values met, so each script is compared with "". The books start empty for this firm, which is
  // why the first documents can be named by fixed numbers: order QX100, purchase invoice 6001,
  // invoice 1001, receipt 5001, checks from 7001.
  marketer_books firm;
  std::string steps = sells_and_is_paid;
  // The steps are put in before the sale is billed, when purchase invoice 6001 exists already. It
  // is voided and made anew from purchase order QX100-01, so that the nursery's share has to be
  // found by way of the second one. If the sample script lost its "open NV", insert would throw
  // out_of_range and not test something else unnoticed.
  steps.insert(steps.find("open NV"),
               "open VB\ngo VB\nenter 6001\npress F8\nmessage Void or delete\nanswer V\nexpect NM empty\n"
               "go BQ\nenter QX100-01\npress F10\nexpect NM empty\nclose\n");
  // Receipt 5001 is shared out first, which writes 4 checks. Then it is deleted and a new one is
  // typed for the same invoice 1001. The new receipt has no checks of its own, so the 0 shows that
  // those of the deleted one are counted against the same sale.
  ASSERT_EQ(firm.company.play("station QX-1\n" + steps +
                              "expect NM empty\npress F12\nmessage 4 checks written\nanswer\n"
                              "go NO\nenter 5001\npress F8\nmessage Void or delete\nanswer D\n"
                              "expect NM empty\ngo NM\nenter GROVE\ngo NV:1\nenter 1001\npress F10\n"
                              "expect NM empty\npress F12\nmessage 0 checks written\nanswer\n"),
            "");
  // Amounts are whole cents, with the digit separator where the decimal point would be. The
  // nursery has 4 x 51.30 = 205.20 less 5 percent, 194.94. With 6.00 for the trucker and 3.00 for
  // the broker, 132.06 of the 336.00 are left to the marketer.
  EXPECT_EQ(firm.paid(),
            (figures{{"01", 194'94}, {"FASTLANE", 6'00}, {"BROKER", 3'00}, {"DESMOTEK", 132'06}}));
  // A second company is needed, as the invoice is voided here before anything was shared out.
  marketer_books voided;
  // The receipt is filed but F12 is not pressed until its invoice 1001 is void. The receipt itself
  // still stands, so the 0 comes from what it paid and not from the receipt being gone.
  EXPECT_EQ(voided.company.play("station QX-1\n" + std::string(sells_and_is_paid) +
                                "expect NM empty\nclose\nopen NV\ngo NV\nenter 1001\npress F8\n"
                                "message Document is paid\nanswer Y\nmessage Void or delete\nanswer V\n"
                                "expect NM empty\nclose\nopen CR\ngo NO\nenter 5001\npress F12\n"
                                "message 0 checks written\nanswer\n"),
            "");
}

// The rest of the first order came with what pays the second one. A clerk types two receipts instead of that:
// all have got their shares, though he has shortened the memo that told what the marketer's is for.
TEST(receipts, that_are_voided_and_divided_pay_nobody_twice) {
  // Pieces of script that recur below. The one for a receipt ends in "enter ", so an invoice
  // number must follow it, and the one for shares ends with F12, so the caller must add the
  // message that he expects.
  const std::string filed = "press F10\nexpect NM empty\n", shares = filed + "press F12\n",
                    bought =
                        "press F10\nexpect screen QXF_POPUP_1\npress F7\nmessage processed locally\nanswer\n"
                        "expect NM empty\n",
                    receipt = "go NM\nenter GROVE\ngo NV:1\nenter ";
  // Voided, a receipt stays on file, and deleted it doesn't. Both must lead to the same figures,
  // since in the second case the old checks can't be reached through the receipt.
  for (const std::string how : {"V", "D"}) {
    marketer_books firm;
    // The first order is billed as 3 cases on 1001 and 1 case on 1002, the second one on 1003.
    // Receipt 5001 pays 1001. Receipt 5002 pays 1003 and 1002, 336.00 + 84.00 = 420.00. After it
    // is gone, 5003 pays 1002 and 5004 pays 1003. F12 is pressed for 5004 first and then for 5003,
    // so that neither of the two may take the old checks for the other's and write new ones.
    EXPECT_EQ(
        firm.company.play(
            "station QX-1\npass contains backordered items\nopen KO\nenter GROVE | PO-1 | 4 | "
            "CASE-SUN\n" +
            bought + "enter GROVE | PO-2 | 4 | CASE-SUN\n" + bought +
            "close\nopen NV\nenter GROVE\ngo KO\nenter QX100\ngo QS:1\npress Home Shift+End\n"
            "enter 3\n" +
            filed + "enter GROVE\ngo KO\nenter QX100\n" + filed + "enter GROVE\ngo KO\nenter QX101\n" +
            filed + "close\nopen CR\n" + receipt + "1001\n" + shares + "message 2 checks written\nanswer\n" +
            receipt + "1003\ngo NV:2\nenter 1002\nexpect GT = 420.00\n" + shares +
            "message 2 checks written\nanswer\nclose\nopen CD\ngo NO\nenter 7004\ngo ME\n"
            "press Home Shift+End\nenter Receipt 5002 - DESMOTEK\n" +
            filed +
            "close\nopen CR\ngo NO\nenter 5002\npress F8\n"
            "message Void or delete\nanswer " +
            how + "\nexpect NM empty\n" + receipt + "1002\n" + filed + receipt + "1003\n" + shares +
            "message 0 checks written\nanswer\ngo NO\nenter 5003\npress F12\n"
            "message 0 checks written\nanswer\n"),
        "");
    // These orders have no freight and no broker, so there are two payees. The two sales bring
    // 672.00, the nursery has 2 x 194.94 = 389.88 of it, and the remaining 282.12 are the
    // marketer's.
    EXPECT_EQ(firm.paid(), (figures{{"01", 2 * 194'94}, {"DESMOTEK", 672'00 - 2 * 194'94}}));
  }
}

// A company that has paid its nurseries for years, without the table that tells where their checks are.
TEST(receipts, pay_nobody_twice_when_their_checks_must_be_found_anew) {
  // The usual sale is shared out first, so that there are real entries to lose.
  marketer_books firm;
  ASSERT_EQ(firm.company.play("station QX-1\n" + std::string(sells_and_is_paid) +
                              "expect NM empty\npress F12\nmessage 4 checks written\nanswer\n"),
            "");
  // Addresses are gathered before anything is deleted, so the table doesn't change while it is
  // being walked through.
  std::vector<mlDMA> entries;
  for_each_record(firm.db, share::table,
                  [&](const record_buffer* r) { entries.push_back(head_of(r)->address); });
  // Deletes the entries whose addresses were gathered: with true all of them, with false those
  // whose subject is not "*", which leaves the starred ones in the table. The list is never
  // emptied, so on the second call it has addresses from both walks. One may be listed twice or
  // have no record any more, and the test of r passes over it.
  const auto forget = [&](bool all) {
    for (const mlDMA at : entries)
      if (record_ptr r(rcredl(firm.db, at)); r && (all || text_in(r.get(), share::text::subject) != "*"))
        rcdel(firm.db, r);
  };
  // The starred entries stay, which makes this a table with gaps and not an empty one.
  forget(false);
  int faults = 0;
  // The callback runs once for each fault, and the function returns their number. Both are
  // compared with 5, so a fault that is counted but not told would be noticed.
  EXPECT_EQ(check_shares(firm.db, [&](const char*) { ++faults; }), 5);  // four checks and the invoice
  EXPECT_EQ(faults, 5);
  // Mending must run after the check, which only looks. Its result of 0 says that nothing is left
  // that it could not put right.
  EXPECT_EQ(mend_shares(firm.db, [](const char*) {}), 0);
  // The same steps are played twice, after the table was mended and after it was emptied. They
  // open the receipt and ask for shares that have all been paid.
  const char again[] = "open CR\ngo NO\nenter 5001\npress F12\nmessage 0 checks written\nanswer\n";
  EXPECT_EQ(firm.company.play(again), "");
  // Mending has written new entries, whose addresses the first walk can't have known.
  for_each_record(firm.db, share::table,
                  [&](const record_buffer* r) { entries.push_back(head_of(r)->address); });
  // Now the starred entries go as well, and mend_shares is not called again. Pressing F12 has to
  // find the old checks by itself, or it would write the 4 checks a second time.
  forget(true);
  EXPECT_EQ(firm.company.play(again), "");
  // The company's own check finds no fault afterwards, though nothing but F12 has been at the
  // emptied table.
  EXPECT_EQ(firm.company.check(), "");
}

// The clerk has forgotten the second invoice.
TEST(receipts, that_pay_more_when_they_are_corrected_pay_its_nurseries_too) {
  // The sample script up to where its receipt begins: ordered, bought and billed, but not paid.
  // The receipt is typed below, since it is opened again there.
  const std::string sale =
      std::string(sells_and_is_paid).substr(0, std::string(sells_and_is_paid).find("open CR"));
  // The second sale leads to invoice 1002, with the same goods and costs as the first.
  const std::string second = another_sale(sells_and_is_paid);
  marketer_books firm;
  // Receipt 5001 is first shared out for invoice 1001 alone. Then 1002 is put on its second row,
  // which raises the total from 336.00 to 672.00. The 4 checks that follow are for the second sale
  // only, and a further F12 must find nothing to pay.
  ASSERT_EQ(firm.company.play("station QX-1\n" + sale + second +
                              "open CR\ngo NM\nenter GROVE\ngo NV:1\nenter 1001\npress F10\nexpect NM empty\n"
                              "press F12\nmessage 4 checks written\nanswer\ngo NO\nenter 5001\ngo NV:2\n"
                              "enter 1002\nexpect GT = 672.00\npress F10\nexpect NM empty\n"
                              "press F12\nmessage 4 checks written\nanswer\n"
                              "press F12\nmessage 0 checks written\nanswer\n"),
            "");
  // Twice the figures of one sale: 2 x 194.94, 2 x 6.00, 2 x 3.00 and 2 x 132.06, together 672.00.
  EXPECT_EQ(firm.paid(),
            (figures{{"01", 389'88}, {"FASTLANE", 12'00}, {"BROKER", 6'00}, {"DESMOTEK", 264'12}}));
}

// He has drawn 132.06 before a clerk corrects what the nursery or the trucker is owed.
TEST(receipts, leave_the_marketer_less_when_others_turn_out_to_be_owed_more) {
  // Each way has the steps that correct a cost, the messages that F12 then brings in their order,
  // the number of checks written and what everybody has in the end. Both write 2 checks: one for
  // whoever is owed more, and one for the marketer in place of check 7004.
  const struct {
    const char *corrects, *tells, *checks;
    figures paid;
  } ways[] = {
      {"open VB\ngo VB\nenter 6001\ngo UP:1\npress Home Shift+End\nenter 56.30\npress F10\nexpect NM empty\n",
       "message match purchase order\nanswer\nmessage drawn $19.00 more than this receipt leaves him\nanswer "
       "Y\n"
       "message Create disbursement checks anyway\nanswer Y\n",
       "2",
       {{"01", 213'94}, {"FASTLANE", 6'00}, {"BROKER", 3'00}, {"DESMOTEK", 113'06}}},
      {"pass Send it again | N\nopen KO\ngo KO\nenter QX100\nclick Shipping\ngo #4:1\npress Home Shift+End\n"
       "enter 2.00\npress F10\nexpect NM empty\n",
       "message Void his check 7004 and write another\nanswer Y\n",
       "2",
       {{"01", 194'94}, {"FASTLANE", 8'00}, {"BROKER", 3'00}, {"DESMOTEK", 130'06}}}};
  // In the first way the case costs 56.30: 4 x 56.30 = 225.20 less 5 percent is 213.94, which is
  // 19.00 more, and the marketer's 132.06 fall to 113.06. In the second the freight is 2.00 a
  // case, 8.00 and not 6.00, and he is left with 130.06.
  for (const auto& [corrects, tells, checks, paid] : ways) {
    marketer_books firm;
    EXPECT_EQ(firm.company.play("station QX-1\n" + std::string(sells_and_is_paid) +
                                "expect NM empty\npress F12\nmessage 4 checks written\nanswer\nclose\n" +
                                corrects + "close\nopen CR\ngo NO\nenter 5001\npress F12\n" + tells +
                                "message " + checks + " checks written\nanswer\n"),
              "");
    // In both ways the payees' sums still come to 336.00. If the old check were not voided, the
    // marketer would stand here with both of his.
    EXPECT_EQ(firm.paid(), paid);
    EXPECT_EQ(firm.company.check(), "");
  }
}

// The order was paid in two parts: he has drawn his share with the second one, and the clerk goes back to the
// first.
TEST(receipts, leave_the_marketer_less_of_whichever_has_paid_him) {
  // Selling and paying are done once for each half, so they are put together from these pieces.
  // The one for shares closes the window, too, and its message is just "written", which fits
  // whatever number of checks there is.
  const std::string filed = "press F10\nexpect NM empty\n",
                    sells = "open NV\ngo NM\nenter GROVE\ngo KO\nenter QX100\n",
                    receipt = "open CR\ngo NM\nenter GROVE\ngo NV:1\nenter ",
                    shares = filed + "press F12\nmessage written\nanswer\nclose\n";
  marketer_books firm;
  ASSERT_EQ(firm.buy("enter GROVE | PO-900 | 4 | CASE-SUN"), "");
  // The first invoice takes 2 of the 4 cases and the second the rest. The price is raised after
  // both are paid, and F12 is pressed in receipt 5001, though check 7003 came with the other one.
  // So what he has drawn must be looked for in the whole order, and a last F12 must write nothing.
  EXPECT_EQ(
      firm.company.play("station QX-1\npass contains backordered items\npass match purchase order\n"
                        "pass The total of cash\npass Create disbursement | Y\n" +
                        sells + "go QS:1\nenter 2\n" + filed + "close\n" + receipt + "1001\n" + shares +
                        sells + filed + "close\n" + receipt + "1002\n" + shares +
                        "open VB\ngo VB\nenter 6001\ngo UP:1\npress Ctrl+A\nenter 56.30\n" + filed +
                        "close\nopen CR\ngo NO\nenter 5001\npress F12\n"
                        "message Void his check 7003 and write another\nanswer Y\n"
                        "message 2 checks written\nanswer\npress F12\nmessage 0 checks written\nanswer\n"),
      "");
  // The nursery has 4 x 56.30 less 5 percent, 213.94, and he has the rest of 336.00, which is
  // 122.06.
  EXPECT_EQ(firm.paid(), (figures{{"01", 213'94}, {"DESMOTEK", 336'00 - 213'94}}));
}

// The company's defaults have lost the account of his commission: he keeps the check that he has.
TEST(receipts, leave_the_marketer_his_check_until_another_one_is_filed) {
  marketer_books firm;
  ASSERT_EQ(firm.company.play("station QX-1\n" + std::string(sells_and_is_paid) +
                              "expect NM empty\npress F12\nmessage 4 checks written\nanswer\n"),
            "");
  // Kept from before the defaults are changed, to compare with what he has after the failed
  // attempt.
  const figures paid = firm.paid();
  // The account is taken away behind the program's back, in the record itself. It must be done
  // after the first checks were written, as the marketer's check could not have been filed without
  // it.
  record_ptr settings(rconel(firm.db, defaults::record));
  occ_put_value(settings.get(), defaults::value::accounts, defaults::accounts::purchase_cash, 0);
  ASSERT_TRUE(rcwrtd(firm.db, settings));
  // The freight rises from 6.00 to 8.00, so his check should be replaced. He agrees to have 7004
  // voided, but the new check can't be filed. The 1 check that is written is the trucker's, which
  // doesn't depend on that account.
  EXPECT_EQ(firm.company.play("station QX-1\npass Send it again | N\nopen KO\ngo KO\nenter QX100\n"
                              "click Shipping\ngo #4:1\npress Home Shift+End\nenter 2.00\npress F10\n"
                              "expect NM empty\nclose\nopen CR\ngo NO\nenter 5001\npress F12\n"
                              "message Void his check 7004 and write another\nanswer Y\n"
                              "message The check to DESMOTEK has not been filed\nanswer\n"
                              "message 1 check written\nanswer\n"),
            "");
  // The old check must not be voided before its successor is on file. In the other order he would
  // be left with neither, and this figure would be less than his 132.06.
  EXPECT_EQ(firm.paid().at("DESMOTEK"), paid.at("DESMOTEK"));
}

// The flowers were 5.00 a case cheaper than the nursery has got for them. When the receipt turns out to pay
// its next order, too, which costs as much, it gets so much less.
TEST(receipts, take_back_what_a_nursery_was_paid_too_much) {
  const std::string second = another_sale(sells_and_is_paid);
  marketer_books firm;
  // With 46.30 a case the nursery is owed 4 x 46.30 = 185.20 less 5 percent, 175.94, and has got
  // 194.94. The 19.00 are told but can't be taken back yet, as this receipt has nothing more to
  // pay it: 0 checks. Once invoice 1002 is on the receipt, they come off the nursery's share of
  // that.
  ASSERT_EQ(firm.company.play("station QX-1\npass match purchase order\npass Create disbursement | Y\n" +
                              std::string(sells_and_is_paid) +
                              "expect NM empty\npress F12\nmessage 4 checks written\nanswer\nclose\n"
                              "open VB\ngo VB\nenter 6001\ngo UP:1\npress Home Shift+End\nenter 46.30\n"
                              "press F10\nexpect NM empty\nclose\nopen CR\ngo NO\nenter 5001\npress F12\n"
                              "message 01 has got $19.00 more than it is owed now\nanswer\n"
                              "message 0 checks written\nanswer\nclose\n" +
                              second +
                              "open CR\ngo NO\nenter 5001\ngo NV:2\nenter 1002\npress F10\nexpect NM empty\n"
                              "press F12\nmessage 4 checks written\nanswer\n"
                              "press F12\nmessage 0 checks written\nanswer\n"),
            "");
  // The nursery has 194.94 + (175.94 - 19.00) = 351.88, which is 2 x 175.94. The marketer has
  // 302.12, the rest of 672.00, so the 19.00 have come to him with the second sale and not before.
  EXPECT_EQ(firm.paid(),
            (figures{{"01", 351'88}, {"FASTLANE", 12'00}, {"BROKER", 6'00}, {"DESMOTEK", 302'12}}));
  EXPECT_EQ(firm.company.check(), "");
}

// The freight was 4.00 less than the trucker has got for it, or somebody else has carried the flowers. When
// the receipt turns out to pay the next order, too, he gets so much less for that.
TEST(receipts, take_back_what_a_trucker_was_paid_too_much) {
  // In spite of its name, the second piece files nothing: it selects what a field holds and types
  // over it. F10 follows in the script below.
  const std::string second = another_sale(sells_and_is_paid), order = "open KO\ngo KO\nenter QX100\n",
                    filed = "press Home Shift+End\nenter ";
  // The first way changes the trucker's rate in column #4 and the second the broker's in column
  // #6. The latter leaves only 3 checks for the second sale, as the broker's 3.00 for it are used
  // up by the 3.00 that he has too much.
  const struct {
    std::string corrects;
    const char *excess, *checks;
    figures paid;
  } ways[] = {{"click Shipping\ngo #4:1\n" + filed + "0.50",
               "4.00",
               "4",
               {{"01", 389'88}, {"FASTLANE", 8'00}, {"BROKER", 6'00}, {"DESMOTEK", 268'12}}},
              {"click Shipping\ngo #6:1\n" + filed + "0",
               "3.00",
               "3",
               {{"01", 389'88}, {"FASTLANE", 12'00}, {"BROKER", 3'00}, {"DESMOTEK", 267'12}}}};
  for (const auto& [corrects, excess, checks, paid] : ways) {
    marketer_books firm;
    // First the excess is told and nobody gets a check. Then the second sale, typed with the usual
    // costs, goes on the same receipt. At 0.50 a case the freight is 2.00, the trucker has 4.00
    // too much, and of his next 6.00 he gets 2.00.
    ASSERT_EQ(
        firm.company.play("station QX-1\n" + std::string(sells_and_is_paid) +
                          "expect NM empty\npress F12\nmessage 4 checks written\nanswer\nclose\n"
                          "pass Send it again | N\n" +
                          order + corrects +
                          "\npress F10\nexpect NM empty\nclose\nopen CR\ngo NO\nenter 5001\n"
                          "press F12\nmessage has got $" +
                          excess +
                          " more than it is owed now\nanswer\nmessage 0 checks written\nanswer\n"
                          "close\n" +
                          second +
                          "open CR\ngo NO\nenter 5001\ngo NV:2\nenter 1002\npress F10\n"
                          "expect NM empty\npress F12\nmessage " +
                          checks + " checks written\nanswer\npress F12\nmessage 0 checks written\nanswer\n"),
        "");
    // What one payee gives back is the marketer's: 264.12 + 4.00 = 268.12 in the first way, 264.12
    // + 3.00 = 267.12 in the second.
    EXPECT_EQ(firm.paid(), paid);
    EXPECT_EQ(firm.company.check(), "");
  }
}

// The next order is paid by another receipt. Its freight of 6.00 is more than he has got too much, or as
// much. A nursery that carries its flowers itself gives it back once.
TEST(receipts, take_back_what_a_trucker_was_paid_too_much_for_an_order_of_another_one) {
  const std::string is_usual = sells_and_is_paid;
  // Insert works on a copy, so the usual script remains as it is for the other two ways. The steps
  // go in before those for shipping, and there the freight is typed as usual.
  const std::string by_nursery = std::string(is_usual).insert(
      is_usual.find("click Shipping"), "click Details\ngo SV\npress Home Shift+End\nenter CARVOSTA\n");
  // The last column has only those who are paid for flowers and freight; the others are worked out
  // below. Where the nursery carries, it has 194.94 + 6.00 = 200.94 from each order, and 2 x
  // 200.94 - 4.00 = 397.88.
  const std::tuple<std::string, std::string, std::string, figures> ways[] = {
      {is_usual, "0.50", "FASTLANE has got $4.00", {{"01", 389'88}, {"FASTLANE", 8'00}}},
      {is_usual, "0", "FASTLANE has got $6.00", {{"01", 389'88}, {"FASTLANE", 6'00}}},
      {by_nursery, "0.50", "01 has got $4.00", {{"01", 397'88}}}};
  for (const auto& [sale, freight, excess, carried] : ways) {
    marketer_books firm;
    // The excess belongs to receipt 5001 and is taken off in receipt 5002, which asks first. F12
    // is then pressed again in both of them. If only the new receipt knew of the deduction, the
    // old one would claim it again or pay it out.
    ASSERT_EQ(firm.company.play(
                  "station QX-1\npass Send it again | N\n" + sale +
                  "expect NM empty\npress F12\nmessage 4 checks written\nanswer\nclose\n"
                  "open KO\ngo KO\nenter QX100\nclick Shipping\ngo #4:1\npress Home Shift+End\nenter " +
                  freight + "\npress F10\nexpect NM empty\nclose\n" + another_sale(sale) +
                  "open CR\ngo NM\nenter GROVE\ngo NV:1\nenter 1002\npress F10\nexpect NM empty\n"
                  "press F12\nmessage " +
                  excess +
                  " too much for other orders\nanswer Y\nmessage 4 checks written\nanswer\n"
                  "press F12\nmessage 0 checks written\nanswer\n"
                  "go NO\nenter 5001\npress F12\nmessage 0 checks written\nanswer\n"),
              "");
    // The marketer's share is what the others leave of 672.00. With a freight of 0.50 that is
    // 672.00 - 6.00 - 389.88 - 8.00 = 268.12.
    figures paid = carried;
    paid["BROKER"] = 6'00;
    paid["DESMOTEK"] = 672'00 - 6'00;
    for (const auto& [who, cents] : carried) paid["DESMOTEK"] -= cents;
    EXPECT_EQ(firm.paid(), paid);
    EXPECT_EQ(firm.company.check(), "");
  }
}

// The same, when the next order, which costs as much as the first does now, is paid by another receipt.
TEST(receipts, take_back_what_a_nursery_was_paid_too_much_for_an_order_of_another_one) {
  marketer_books firm;
  // The price falls by 5.00 a case after the first receipt was shared out, and F12 is not pressed
  // there until the end. So it is receipt 5002 that has to find the 19.00 by itself, and 5001 has
  // to see afterwards that they are settled.
  ASSERT_EQ(firm.company.play("station QX-1\n" + std::string(sells_and_is_paid) +
                              "expect NM empty\npress F12\nmessage 4 checks written\nanswer\nclose\n"
                              "pass match purchase order\npass Create disbursement | Y\n"
                              "open VB\ngo VB\nenter 6001\ngo UP:1\npress Home Shift+End\nenter 46.30\n"
                              "press F10\nexpect NM empty\nclose\n" +
                              another_sale(sells_and_is_paid) +
                              "open CR\ngo NM\nenter GROVE\ngo NV:1\nenter 1002\npress F10\n"
                              "expect NM empty\npress F12\n"
                              "message 01 has got $19.00 too much for other orders\nanswer Y\n"
                              "message 4 checks written\nanswer\n"
                              "press F12\nmessage 0 checks written\nanswer\n"
                              "go NO\nenter 5001\npress F12\nmessage 0 checks written\nanswer\n"),
            "");
  // The same figures as when both orders are on one receipt, 194.94 + 156.94 = 351.88 for the
  // nursery: it must not matter which receipt takes the money back.
  EXPECT_EQ(firm.paid(),
            (figures{{"01", 351'88}, {"FASTLANE", 12'00}, {"BROKER", 6'00}, {"DESMOTEK", 302'12}}));
  EXPECT_EQ(firm.company.check(), "");
}

// 100.00 of the nursery's 205.20 go out first, and a clerk leaves the commission as it was. The marketer's
// check is from a month that has been closed since.
TEST(receipts, pay_the_rest_when_their_checks_were_lowered_or_are_from_another_period) {
  marketer_books firm;
  // Only the first row of check 7001 is lowered, from 205.20 to 100.00, and its commission of
  // 10.26 stays whole. F12 must make up what is missing, so that both checks together come to
  // 205.20 - 10.26 = 194.94.
  ASSERT_EQ(firm.company.play("station QX-1\n" + std::string(sells_and_is_paid) +
                              "expect NM empty\npress F12\nmessage 4 checks written\nanswer\nclose\n"
                              "open CD\ngo NO\nenter 7001\ngo AM:1\npress Home Shift+End\nenter 100.00\n"
                              "press F10\nexpect NM empty\nclose\nopen CR\ngo NO\nenter 5001\npress F12\n"
                              "message 1 check written\nanswer\n"),
            "");
  // The period now begins tomorrow, which puts the checks that were written today into a closed
  // one. This must come after the first script, or its own documents would be outside the period.
  ASSERT_TRUE(set_period(firm.db, static_cast<std::uint16_t>(today() + 1), 0));
  // The script moves its date to tomorrow before it opens the receipt, so the new checks are in
  // the current period. Only voiding 7004 touches the closed one, hence the second question. The 2
  // checks are 2.00 more for the trucker and a new one of 130.06 for the marketer.
  EXPECT_EQ(firm.company.play(
                "station QX-1\npass Send it again | N\nopen KO\ngo KO\nenter QX100\nclick Shipping\n"
                "go #4:1\npress Home Shift+End\nenter 2.00\npress F10\nexpect NM empty\nclose\n"
                "today TODAY+1\nopen CR\ngo NO\nenter 5001\npress F12\n"
                "message Void his check 7004 and write another\nanswer Y\n"
                "message outside current period - void anyway\nanswer Y\nmessage 2 checks written\nanswer\n"),
            "");
  // The nursery's 194.94 prove that its second check made up the lowered one exactly, and that the
  // later F12 left it alone.
  EXPECT_EQ(firm.paid(),
            (figures{{"01", 194'94}, {"FASTLANE", 8'00}, {"BROKER", 3'00}, {"DESMOTEK", 130'06}}));
}

// Dana may change nothing in a closed period, in which the marketer's check was written.
TEST(receipts, take_back_what_the_marketer_has_drawn_in_a_closed_period) {
  marketer_books firm;
  ASSERT_EQ(firm.company.play("station QX-1\n" + std::string(sells_and_is_paid) +
                              "expect NM empty\npress F12\nmessage 4 checks written\nanswer\nclose\n"),
            "");
  // All rights except these two bits, as a mask for the three entries below.
  constexpr std::uint32_t all = ~(may::own_salesman_only | may::special);
  // The order matters: the first user has to be signed on before the setting, the period and the
  // new user are written, and && stops at the first step that fails. With the period locked, a
  // void in the old one is no longer a matter of answering a question, as it is in the test above.
  ASSERT_TRUE(sign_on("ANNA", "secret") && put_setting(firm.db, "LOCK PERIOD", "Y") &&
              set_period(firm.db, static_cast<std::uint16_t>(today() + 1), 0) &&
              put_user({"DANA",
                        "",
                        {area::sales | area::orders | area::purchases},
                        {{area::sales, right_to::sales_orders, all},
                         {area::sales, right_to::receipts, all},
                         {area::purchases, right_to::checks, all}}},
                       "secret"));
  // The freight rises to 3.00 a case, 12.00 and not 6.00. Check 7004 can't be voided, so it stays,
  // and a check for less than 0 takes the 6.00 back in the current period. That one and the
  // trucker's 6.00 are the 2 checks. The last F12 shows that the negative check is counted, too.
  EXPECT_EQ(
      firm.company.play(
          "station QX-1\npass Send it again | N\nopen KO\ngo KO\nenter QX100\nclick Shipping\n"
          "go #4:1\npress Home Shift+End\nenter 3.00\npress F10\nexpect NM empty\n"
          "today TODAY+1\nopen CR\ngo NO\nenter 5001\npress F12\n"
          "message His check 7004 is from a closed period\nanswer Y\nmessage for less than 0\nanswer Y\n"
          "message 2 checks written\nanswer\npress F12\nmessage 0 checks written\nanswer\n",
          "DANA"),
      "");
  // He has 132.06 - 6.00 = 126.06, from two checks that both stand.
  EXPECT_EQ(firm.paid(),
            (figures{{"01", 194'94}, {"FASTLANE", 12'00}, {"BROKER", 3'00}, {"DESMOTEK", 126'06}}));
  EXPECT_EQ(firm.company.check(), "");
}

// What it has got by the old one stands on its account, also when the customer's number for the order was
// wrong.
TEST(receipts, pay_no_nursery_twice_whose_invoice_is_typed_again) {
  for (const char* way : {"V", "D"}) {
    marketer_books firm;
    // The void or deleted invoice is followed by another one for the same purchase order QX100-01.
    // Then BQ, which is the purchase order in the one window, is changed to PO-999 in the order's,
    // where it is the customer's number. Neither may hide from F12 that the nursery has been paid
    // for these flowers.
    ASSERT_EQ(firm.company.play("station QX-1\n" + std::string(sells_and_is_paid) +
                                "expect NM empty\npress F12\nmessage 4 checks written\nanswer\nclose\n"
                                "open VB\ngo VB\nenter 6001\npress F8\nmessage Document is paid\nanswer Y\n"
                                "message Void or delete\nanswer " +
                                way +
                                "\nexpect NM empty\ngo BQ\nenter QX100-01\npress F10\nexpect NM empty\n"
                                "close\npass Send it again | N\nopen KO\ngo KO\nenter QX100\ngo BQ\n"
                                "press Home Shift+End\nenter PO-999\npress F10\nexpect NM empty\nclose\n"
                                "open CR\ngo NO\nenter 5001\npress F12\n"
                                "message 0 checks written\nanswer\n"),
              "");
    EXPECT_EQ(firm.paid(),
              (figures{{"01", 194'94}, {"FASTLANE", 6'00}, {"BROKER", 3'00}, {"DESMOTEK", 132'06}}));
  }
}

// Half is billed and paid, and with it all that the nursery has billed for 4 cases, when the customer wants
// 6, or 3. The clerk agrees that the nursery's invoice is made anew. What it has got for the fourth case
// comes off its check for another order, once.
TEST(receipts, of_an_order_that_changes_between_them_pay_the_nursery_for_what_it_is_now) {
  const std::string filed = "press F10\nexpect NM empty\n",
                    sells = "open NV\ngo NM\nenter GROVE\ngo KO\nenter QX100\n",
                    receipt = "open CR\ngo NM\nenter GROVE\ngo NV:1\nenter ";
  // For each new quantity: what F12 tells at the second receipt, what it asks at the third, and
  // the nursery's share of this order. 6 x 51.30 = 307.80 less 5 percent is 292.41. 3 x 51.30 =
  // 153.90 less 5 percent is 146.205, here 146.21. One case less 5 percent is 48.735, told as
  // 48.74.
  const std::tuple<const char*, const char*, const char*, amount> changes[] = {
      {"6", "", "", 292'41},
      {"3", "message 01 has got $48.74 more than it is owed now\nanswer\n",
       "message 01 has got $48.74 too much for other orders\nanswer Y\n", 146'21}};
  for (const auto& [quantity, told, asked, paid] : changes) {
    marketer_books firm;
    ASSERT_EQ(firm.buy("enter GROVE | PO-900 | 4 | CASE-SUN"), "");
    // The first receipt brings 2 x 84.00 = 168.00, less than the nursery's 194.94, so the
    // questions about cash are answered in advance. Then the quantity is changed, the rest is
    // billed and paid by receipt 5002, and another sale by 5003. In the end F12 is pressed in all
    // three receipts again, and none may write a check.
    ASSERT_EQ(
        firm.company.play("station QX-1\npass contains backordered items\npass The total of cash\n"
                          "pass Create disbursement | Y\n" +
                          sells + "go QS:1\npress Home Shift+End\nenter 2\n" + filed + "close\n" + receipt +
                          "1001\n" + filed + "press F12\nmessage written\nanswer\nclose\n" +
                          "open KO\ngo KO\nenter QX100\ngo QO:1\npress Home Shift+End\nenter " + quantity +
                          "\npress F10\nmessage Send it again\nanswer Y\nexpect screen QXF_POPUP_1\n"
                          "press F7\nmessage processed locally\n"
                          "answer\nexpect NM empty\nclose\n" +
                          sells + filed + "close\n" + receipt + "1002\n" + filed + "press F12\n" + told +
                          "message written\nanswer\nclose\n" + another_sale(sells_and_is_paid) + receipt +
                          "1003\n" + filed + "press F12\n" + asked + "message written\nanswer\n" +
                          "press F12\nmessage 0 checks written\nanswer\n"
                          "go NO\nenter 5002\npress F12\nmessage 0 checks written\nanswer\n"
                          "go NO\nenter 5001\npress F12\nmessage 0 checks written\nanswer\n"),
        "");
    // Both orders count in full at their present quantities. The 194.94 are for the other sale,
    // which nobody has changed.
    EXPECT_EQ(firm.paid()["01"], paid + 194'94);
    EXPECT_EQ(firm.company.check(), "");
  }
}

// It was paid when all flowers turned out to come from another one, and the clerk voids its purchase invoice.
// What it has got, less the freight that it bore, comes off its check for the next order.
TEST(receipts, take_back_what_a_nursery_was_paid_for_an_order_that_another_one_fills) {
  const std::string shares = "press F12\nmessage written\nanswer\n", sale = sells_and_is_paid,
                    filed = "expect NM empty\n";
  // Without the additional steps the nursery doesn't bear the freight, with them it does and has
  // got less for the first order. Both must end with the same sum.
  for (const char* bears : {"", "click Nurseries\ngo #5:1\nenter 51.30\n"}) {
    marketer_books firm;
    // Flowers and invoice are taken from the nursery in two steps: the order gets number 02 in its
    // place, then purchase invoice 6001 is voided although it is paid. Receipt 5002 for the next
    // order takes the money back. Receipt 5001 is shared out again after that, since it now owes
    // the order's flowers to somebody else, and a further F12 there must write nothing.
    ASSERT_EQ(
        firm.company.play("station QX-1\npass Create disbursement | Y\npass more than it is owed now\n"
                          "pass The total of cash\npass and write another | Y\n" +
                          std::string(sale).insert(sale.find("click Shipping"), bears) + filed + shares +
                          "close\nopen KO\ngo KO\nenter QX100\nclick Nurseries\ngo NU:1\n"
                          "press Home Shift+End\nenter 02\nclick Order\npress F10\n"
                          "expect screen QXF_POPUP_1\npress F7\nmessage processed locally\nanswer\n"
                          "message QX100-01\nanswer\n" +
                          filed +
                          "close\nopen VB\ngo VB\nenter 6001\npress F8\nmessage Document is paid\n"
                          "answer Y\nmessage Void or delete\nanswer V\n" +
                          filed + "close\n" + another_sale(sells_and_is_paid) +
                          "open CR\ngo NM\nenter GROVE\ngo NV:1\nenter 1002\npress F10\n" + filed +
                          "press F12\nmessage too much for other orders\nanswer Y\nmessage written\nanswer\n"
                          "go NO\nenter 5001\n" +
                          shares + "press F12\nmessage 0 checks written\nanswer\n"),
        "");
    // That is one order's share, the second one's. Whatever the nursery got for the first has come
    // off again, and the text after the comparison says which of the two ways went wrong.
    EXPECT_EQ(firm.paid()["01"], 194'94) << bears;
    EXPECT_EQ(firm.company.check(), "");
  }
}

// An order comes and is paid in three parts, and one payment bounces. Only the marketer has checks of the
// later ones, and of a deleted receipt nothing else is left.
TEST(receipts, of_a_part_that_are_typed_again_pay_the_marketer_once) {
  const std::string filed = "press F10\nexpect NM empty\n", pays = "go NM\nenter GROVE\ngo NV:1\nenter ",
                    shares = filed + "press F12\nmessage written\nanswer\n";
  // Which receipt bounces, after which part that happens, and whether it is voided or deleted. The
  // first must not be greater than the second, as receipt and invoice have to exist by then.
  for (const auto& [bounces, after, way] : {std::tuple('1', '2', 'V'), {'2', '2', 'D'}, {'3', '3', 'D'}}) {
    marketer_books firm;
    ASSERT_EQ(firm.buy("enter GROVE | PO-900 | 6 | CASE-SUN"), "");
    // The script grows part by part and is played in one go, so a message that doesn't come shows
    // only at the end of the loop.
    std::string steps =
        "station QX-1\npass contains backordered items\npass The total of cash\n"
        "pass Create disbursement | Y\n";
    // The parts are characters because they are appended to "100" and "500" to make the numbers of
    // invoices and receipts.
    for (const char part : {'1', '2', '3'}) {
      steps += "open NV\ngo NM\nenter GROVE\ngo KO\nenter QX100\ngo QS:1\npress Home Shift+End\nenter 2\n" +
               filed + "close\nopen CR\n" + pays + "100" + part + "\n" + shares;
      // Until here receipt 500N pays invoice 100N. The receipt that is typed again takes a new
      // number, so this relation doesn't hold for later ones. The literal is made a string first,
      // because adding a character to a bare literal would only move the pointer.
      if (part == after)
        steps += std::string("go NO\nenter 500") + bounces + "\npress F8\nmessage Void or delete\nanswer " +
                 way + "\nexpect NM empty\n" + pays + "100" + bounces + "\n" + shares;
      steps += "close\n";
    }
    ASSERT_EQ(firm.company.play(steps), "");
    // 6 x 51.30 less 5 percent is 292.41 for the nursery. The three parts bring 3 x 168.00 =
    // 504.00, which leaves 211.59 for the marketer, no matter which payment was repeated.
    EXPECT_EQ(firm.paid(), (figures{{"01", 292'41}, {"DESMOTEK", 211'59}})) << bounces << way;
  }
}

// Freight of the nursery's own flowers, and the broker's share, turn out to be others after half of them was
// paid: the other half bears what is missing, or gets back what was too much, and the nursery gets as much as
// if it had been typed so at once. What trucker and broker have got too much is told.
TEST(receipts, of_an_order_whose_costs_are_corrected_between_two_parts_are_shared_out_like_one) {
  const std::string half = "press Home Shift+End\nenter 2\npress F10\nexpect NM empty\nclose\n",
                    pays = "press F10\nexpect NM empty\npress F12\nmessage checks written\nanswer\nclose\n",
                    sells = "open NV\ngo NM\nenter GROVE\ngo KO\nenter QX100\n",
                    receipt = "open CR\ngo NM\nenter GROVE\ngo NV:1\nenter ";
  // All that comes before the sale is billed, purchase invoice 6001 included. The halves are
  // billed and paid below.
  std::string order =
      std::string(sells_and_is_paid).substr(0, std::string(sells_and_is_paid).find("open NV"));
  // With this price in the order the nursery bears the costs, so a correction changes its own
  // share and not just the marketer's.
  order.insert(order.find("click Shipping"), "click Nurseries\ngo #5:1\nenter 51.30\n");
  // The usual costs are 1.50 and 0.75 a case. So the freight is doubled, or falls away, or both
  // costs fall away.
  for (const auto& [freight, share] : {std::pair("3.00", "0.75"), {"0", "0.75"}, {"0", "0"}}) {
    const std::string corrects = std::string("open KO\ngo KO\nenter QX100\nclick Shipping\n") +
                                 "go #4:1\npress Home Shift+End\nenter " + freight +
                                 "\ngo #6:1\npress Home Shift+End\nenter " + share +
                                 "\npress F10\nexpect NM empty\nclose\n";
    figures paid[2];
    // The same steps are played in two companies, with the correction after the first half was
    // paid or before anything was. The flag is also the index of the figures, so paid[1] is what
    // would have been right from the start.
    for (const bool at_once : {false, true}) {
      marketer_books firm;
      // Purchase invoice 6001 is cut to 2 cases, and a second one is made from the purchase order
      // for the other half, so both sides come in two parts. The correction has one of two places
      // in the script and is left out at the other.
      ASSERT_EQ(firm.company.play(
                    "station QX-1\npass contains backordered items\npass Send it again | N\n"
                    "pass has got $\n" +
                    order + (at_once ? corrects : "") + "open VB\ngo VB\nenter 6001\ngo QR:1\n" + half +
                    sells + "go QS:1\n" + half + receipt + "1001\n" + pays + (at_once ? "" : corrects) +
                    "open VB\ngo BQ\nenter QX100-01\npress F10\nexpect NM empty\nclose\n" + sells +
                    "press F10\nexpect NM empty\nclose\n" + receipt + "1002\n" + pays +
                    "open CR\ngo NO\nenter 5002\npress F12\nmessage 0 checks written\nanswer\n"),
                "");
      paid[at_once] = firm.paid();
      EXPECT_EQ(firm.company.check(), "");
    }
    // The nursery can always be evened out, as the second half still owes it something.
    EXPECT_EQ(paid[0]["01"], paid[1]["01"]) << freight << ' ' << share;
    // Where the freight is none, the trucker gets nothing if it was so at once, but keeps what the
    // first half had paid him if it was corrected later. The totals then can't agree, and only the
    // nursery's are compared.
    if (paid[1].contains("FASTLANE")) {
      EXPECT_EQ(paid[0], paid[1]);
    }
  }
}

// All is paid when the freight turns out to be none, or twice as much. The first check is lost, and written
// again.
TEST(receipts, settle_costs_that_are_corrected_after_the_nursery_was_paid) {
  std::string sale = sells_and_is_paid;
  sale.insert(sale.find("click Shipping"), "click Nurseries\ngo #5:1\nenter 51.30\n");
  // Opens the receipt anew each time and closes it again, so that what F12 writes depends on what
  // is filed and not on what the window still holds.
  const std::string shares_out =
      "open CR\ngo NO\nenter 5001\nexpect @ = Select:\npress F12\nmessage written\nanswer\nclose\n";
  const auto corrects = [](const std::string& freight) {
    return "open KO\ngo KO\nenter QX100\nclick Shipping\ngo #4:1\npress Home Shift+End\nenter " + freight +
           "\npress F10\nexpect NM empty\nclose\n";
  };
  const std::string begins =
      "station QX-1\npass Send it again | N\npass Void his check | Y\npass FASTLANE has got\n" + sale +
      "expect NM empty\nclose\n";
  // One company pays first and corrects the freight afterwards, the other has had no freight from
  // the beginning and shows what should come out.
  marketer_books later, always;
  // After the correction was settled, check 7001 is voided, and F12 must write it again together
  // with the correction. The last F12 must not add to that. Its message is "written" without a
  // number, so a surplus check would be noticed in the comparison below.
  ASSERT_EQ(later.company.play(begins + shares_out + corrects("0") + shares_out +
                               "open CD\ngo NO\nenter 7001\npress F8\nmessage Void or delete\nanswer V\n"
                               "expect NM empty\nclose\n" +
                               shares_out + shares_out),
            "");
  ASSERT_EQ(always.company.play(begins + corrects("0") + shares_out), "");
  // Only the nursery is compared: the trucker was paid in the first company and has nothing more
  // coming from which it could be taken.
  EXPECT_EQ(later.paid()["01"], always.paid()["01"]);
  // The freight comes back at 3.00 a case. The nursery bears it, so it is the one that has got too
  // much now, and this receipt has nothing left from which to take it. The marketer's check is
  // replaced, and the question is answered here because this script has no pass line for it.
  EXPECT_EQ(
      later.company.play("station QX-1\npass Send it again | N\n" + corrects("3.00") +
                         "open CR\ngo NO\nenter 5001\npress F12\nmessage 01 has got $11.90 more\nanswer\n"
                         "message Void his check\nanswer Y\nmessage written\nanswer\n"),
      "");
}

// Twice the freight is taken off what the nursery gets for its next order. Then its price rises: as long as
// the order doesn't tell so, the costs take all of that.
TEST(receipts, pay_a_nursery_that_has_borne_corrected_costs_what_it_is_owed_since) {
  std::string first = sells_and_is_paid;
  first.insert(first.find("click Shipping"), "click Nurseries\ngo #5:1\nenter 51.30\n");
  // Made from the changed script, so the nursery bears the costs of the second order, too.
  const std::string second = another_sale(first);
  // Later pieces are made of earlier ones, so they must stay in this order. The price is raised in
  // two places: in the nursery's invoice, and in the order, where it decides how much of the costs
  // the nursery bears.
  const std::string begins =
                        "station QX-1\npass Send it again | N\npass Void his check | Y\n"
                        "pass Create disbursement | Y\npass match purchase order\n" +
                        first + "expect NM empty\nclose\n",
                    order = "open KO\ngo KO\nenter QX100\n", filed = "\npress F10\nexpect NM empty\nclose\n",
                    freight = order + "click Shipping\ngo #4:1\npress Home Shift+End\nenter 3.00" + filed,
                    both = second + "open CR\ngo NO\nenter 5001\ngo NV:2\nenter 1002" + filed,
                    price = "open VB\ngo VB\nenter 6001\ngo UP:1\npress Home Shift+End\nenter 56.30" + filed,
                    own_price = order + "click Nurseries\ngo #5:1\npress Home Shift+End\nenter 56.30" + filed,
                    receipt = "open CR\ngo NO\nenter 5001\nexpect @ = Select:\npress F12\n",
                    shares_out = receipt + "message written\nanswer\nclose\n";
  marketer_books later, always;
  // Shared out after each stage: the plain sale, then the doubled freight with the second invoice
  // on the receipt, then the dearer invoice, then the order that agrees with it. Between the last
  // two the nursery counts as having 0.93 too much. This must go away once the order has the new
  // price as well, and not be taken off for good.
  EXPECT_EQ(later.company.play(begins + shares_out + freight + both + shares_out + price + receipt +
                               "message 01 has got $0.93 more\nanswer\nmessage written\nanswer\nclose\n" +
                               own_price + shares_out),
            "");
  // The same corrections without any F12 between them, then all shares at once.
  EXPECT_EQ(always.company.play(begins + freight + both + price + own_price + shares_out), "");
  // All payees are compared, not just the nursery, since the second invoice gives room to even out
  // everybody.
  EXPECT_EQ(later.paid(), always.paid());
}

// The first order's flowers were so bad that the customer takes 250.00 off with his next payment. That pays
// its nursery less than it owes now, or only another one: the rest comes off its check for the third order.
TEST(receipts, take_a_credit_memo_off_the_next_checks_of_its_grower) {
  const std::string filed = "press F10\nexpect NM empty\n", shares = filed + "press F12\n",
                    written = "message written\nanswer\nclose\n",
                    receipt = "open CR\ngo NM\nenter GROVE\ngo NV:1\nenter ";
  // Orders, buys and bills one line. The order's number is passed in, so the calls have to be made
  // in the sequence in which the program numbers its orders: QX100, QX101, QX102.
  const auto sells = [&](const std::string& order, const std::string& line) {
    return "open KO\nenter GROVE | PO-" + order + " | " + line +
           "\npress F10\nexpect screen QXF_POPUP_1\npress F7\nmessage processed locally\nanswer\n"
           "expect NM empty\nclose\nopen NV\ngo NM\nenter GROVE\ngo KO\nenter " +
           order + "\n" + filed + "close\n";
  };
  // The second order's line, what its receipt can't take back, and the totals. The memo costs the
  // nursery 250.00 less 5 percent, 237.50. If it has the second order as well, 237.50 - 194.94 =
  // 42.56 are left over; if carnations of nursery 02 are sold, all 237.50 are.
  const std::tuple<const char*, const char*, figures> ways[] = {
      {"4 | CASE-SUN", "42.56", {{"01", 347'32}, {"DESMOTEK", 410'68}}},
      {"30 | CARN-WHT", "237.50", {{"01", 194'94}, {"02", 85'50}, {"DESMOTEK", 481'56}}}};
  for (const auto& [second, left, paid] : ways) {
    marketer_books firm;
    // The memo takes number 1002 among the invoices, so the second sale is 1003 and the third
    // 1004. Receipt 5002 pays 1003 and the memo together. It tells what remains but can't collect
    // it, and the third receipt asks before it does.
    EXPECT_EQ(firm.company.play(
                  "station QX-1\n" + sells("QX100", "4 | CASE-SUN") + receipt + "1001\n" + shares + written +
                  "open ARMEMO\ngo NM\nenter GROVE | | CASE-SUN | 1 | 250.00\nclick Nurseries\ngo #0:1\n"
                  "enter 01\n" +
                  filed + "close\n" + sells("QX101", second) + receipt + "1003\ngo NV:2\nenter 1002\n" +
                  "pass The total of cash\npass Create disbursement | Y\n" + shares + "message 01 has got $" +
                  left + " more than it is owed now\nanswer\n" + written + sells("QX102", "4 | CASE-SUN") +
                  receipt + "1004\npass more than it is owed now\n" + shares + "message 01 has got $" + left +
                  " too much for other orders\nanswer Y\n" + written),
              "");
    // In the first way the nursery has 194.94 + 0 + (194.94 - 42.56) = 347.32. In the second the
    // third order's 194.94 are less than the 237.50, so that check is used up entirely and it
    // stays at the 194.94 of the first.
    EXPECT_EQ(firm.paid(), paid) << second;
  }
}

// The customer cancels after all have been paid: he gets his money back, and the order goes with its
// invoices. Whoever has got something of it, the marketer too, gets so much less of the next receipt. Where
// the order was deleted only to tidy up, all keep their shares.
TEST(receipts, take_back_what_was_paid_for_an_order_that_is_gone) {
  // The steps for voiding are the same in three windows and are used for receipt, invoice and
  // purchase invoice in turn. The receipt comes first, as it pays the invoice.
  const std::string second = another_sale(sells_and_is_paid),
                    voids = "press F8\nmessage Void or delete\nanswer V\nexpect NM empty\nclose\n",
                    cancels = "open CR\ngo NO\nenter 5001\n" + voids + "open NV\ngo NV\nenter 1001\n" +
                              voids + "open VB\ngo VB\nenter 6001\n" + voids;
  for (const bool is_cancelled : {true, false}) {
    marketer_books firm;
    // The order is deleted in both cases, so its absence can't be what decides. Only if the
    // documents are void, too, are the shares asked back, and then in full: 194.94, 6.00 and 3.00,
    // as much as the next sale would bring each of them.
    EXPECT_EQ(
        firm.company.play(
            "station QX-1\npass Document is paid | Y\n" + std::string(sells_and_is_paid) +
            "expect NM empty\npress F12\nmessage written\nanswer\nclose\nopen KO\ngo KO\nenter QX100\n"
            "press F8\nmessage Delete\nanswer D\nmessage QX100-01\nanswer\nexpect NM empty\nclose\n" +
            (is_cancelled ? cancels : "") + second +
            "open CR\ngo NM\nenter GROVE\ngo NV:1\nenter 1002\npress F10\nexpect NM empty\npress F12\n" +
            (is_cancelled ? "message 01 has got $194.94 too much for other orders\nanswer Y\n"
                            "message FASTLANE has got $6.00 too much for other orders\nanswer Y\n"
                            "message BROKER has got $3.00 too much for other orders\nanswer Y\n"
                          : "") +
            "message written\nanswer\npress F12\nmessage 0 checks written\nanswer\n"),
        "");
    // Cancelled, the first sale must leave no trace in the sums, and everybody has what one sale
    // brings. Otherwise both count.
    const int sales = is_cancelled ? 1 : 2;
    EXPECT_EQ(firm.paid(), (figures{{"01", sales * 194'94},
                                    {"FASTLANE", sales * 6'00},
                                    {"BROKER", sales * 3'00},
                                    {"DESMOTEK", sales * 132'06}}));
  }
}

// The memo was a mistake. The customer pays what it had taken off his invoice.
TEST(receipts, give_a_grower_back_what_a_voided_credit_memo_has_cost_it) {
  std::string steps = sells_and_is_paid;
  // The receipt's steps are cut off before the total that they expect, since it isn't the same
  // here: the memo makes it 316.00 at first, and 20.00 the second time. This has to be done before
  // the next statement cuts these steps away.
  const std::string pays =
      steps.substr(steps.find("open CR"), steps.find("expect GT") - steps.find("open CR")) +
      "press F10\nexpect NM empty\npress F12\nmessage written\nanswer\nclose\n";
  steps.resize(steps.find("open CR"));
  marketer_books firm;
  // The memo is set against invoice 1001 before that is paid. Its window stays open under the
  // receipt's, so after the receipt is closed the script goes on in it and voids memo 1002. The
  // second receipt then pays the 20.00 that are open again.
  ASSERT_EQ(firm.company.play("station QX-1\n" + steps +
                              "open ARMEMO\ngo NM\nenter GROVE | | CASE-SUN | 1 | 20.00\nclick Nurseries\n"
                              "go #0:1\nenter 01\nclick Details\ngo TO\nenter 1001\npress F10\n"
                              "expect NM empty\n" +
                              pays +
                              "go NV\nenter 1002\npress F8\nmessage Document is paid\nanswer Y\n"
                              "message Void or delete\nanswer V\n"
                              "expect NM empty\nclose\n" +
                              pays),
            "");
  // The figures of a sale without any memo. The nursery had 19.00 less from the first receipt,
  // 20.00 less 5 percent, and has got them from the second.
  EXPECT_EQ(firm.paid(),
            (figures{{"01", 194'94}, {"FASTLANE", 6'00}, {"BROKER", 3'00}, {"DESMOTEK", 132'06}}));
}

// Of the two growers a memo for carnations names the wrong one, until both have been paid.
TEST(receipts, give_a_grower_back_what_a_memo_for_another_has_cost_it) {
  // The memo is for 10 x 2.00 = 20.00 and ends before the grower's number, which the script adds
  // below. The first piece answers the window for the second grower's purchase order, as this
  // order goes to two of them.
  const std::string
      second_grower = "expect screen QXF_POPUP_1\npress F7\nmessage processed locally\nanswer\n",
      filed = "press F10\nexpect NM empty\n",
      memo = "open ARMEMO\ngo NM\nenter GROVE | | CARN-WHT | 10 | 2.00\nclick Nurseries\ngo #0:1\n",
      credits = "click Details\ngo TO\nenter 1001\n" + filed + "close\n",
      puts_right = "open ARMEMO\ngo NV\nenter 1002\nclick Nurseries\ngo #0:1\npress Ctrl+A\nenter 02\n" +
                   filed + "close\nopen CR\ngo NO\nenter 5001\npress F12\nmessage written\nanswer\nclose\n";
  const auto sells = [&](const std::string& order) {
    return "open NV\ngo NM\nenter GROVE\ngo KO\nenter " + order + "\n" + filed + "close\n";
  };
  const auto is_paid = [&](const std::string& invoice) {
    return "open CR\ngo NM\nenter GROVE\ngo NV:1\nenter " + invoice + "\n" + filed +
           "press F12\nmessage written\nanswer\nclose\n";
  };
  figures paid[2];
  // The flag is the index again: paid[false] has the memo right from the start, and paid[true] has
  // it put right after the first receipt.
  for (const bool is_mistyped : {false, true}) {
    marketer_books firm;
    // Both orders are bought before the script begins, so they are QX100 and QX101 in either
    // company.
    for (const char* order : {"PO-1", "PO-2"})
      ASSERT_EQ(
          firm.buy(std::string("enter GROVE | ") + order + " | 4 | CASE-SUN | 30 | CARN-WHT", second_grower),
          "");
    // When the memo is put right, F12 in receipt 5001 can pay the first grower what it had lost.
    // The second one has been paid too much by then and can only give it back with the next order,
    // so the comparison must wait for receipt 5002.
    EXPECT_EQ(firm.company.play(
                  "station QX-1\npass more than it is owed now\npass too much for other orders | Y\n"
                  "pass and write another | Y\n" +
                  sells("QX100") + memo + (is_mistyped ? "enter 01\n" : "enter 02\n") + credits +
                  is_paid("1001") + (is_mistyped ? puts_right : "") + sells("QX101") + is_paid("1003")),
              "");
    paid[is_mistyped] = firm.paid();
  }
  EXPECT_EQ(paid[true], paid[false]);
}

// A memo for 20.00 has come off its check for the second order when it turns out to be for 10.00, as the
// customer has paid, or for nothing.
TEST(receipts, give_a_grower_back_with_its_next_check_what_a_memo_has_cost_it) {
  const std::string filed = "press F10\nexpect NM empty\n";
  // Ends with F12, so each call is followed by the messages that are expected there. The last
  // parameter adds rows to the receipt before it is filed and may be empty.
  const auto sells = [&](const std::string& order, const std::string& invoice, const std::string& pays) {
    return "open KO\nenter GROVE | PO | 4 | CASE-SUN\npress F10\nexpect screen QXF_POPUP_1\npress F7\n"
           "expect NM empty\nclose\nopen NV\ngo NM\nenter GROVE\ngo KO\nenter " +
           order + "\n" + filed + "close\nopen CR\ngo NM\nenter GROVE\ngo NV:1\nenter " + invoice + "\n" +
           pays + filed + "press F12\n";
  };
  const std::string written = "message 2 checks written\nanswer\nclose\n";
  // How the memo is put right, what the second receipt pays besides its invoice, what the nursery
  // is to get back, and the totals. The memo has cost it 20.00 less 5 percent, 19.00. At 10.00 it
  // should have been 9.50, so 9.50 come back; void or deleted, all 19.00 do.
  const struct {
    std::string puts_right, pays, more;
    figures paid;
  } ways[] = {{"go UP:1\nenter 10.00\n" + filed,
               "go NV:2\nenter 1001\ngo AM:2\nenter -10.00\n",
               "9.50",
               {{"01", 575'32}, {"DESMOTEK", 422'68}}},
              {"press F8\nmessage Void or delete\nanswer V\nexpect NM empty\n",
               "",
               "19.00",
               {{"01", 584'82}, {"DESMOTEK", 423'18}}},
              {"press F8\nmessage Void or delete\nanswer D\nexpect NM empty\n",
               "",
               "19.00",
               {{"01", 584'82}, {"DESMOTEK", 423'18}}}};
  for (const auto& [puts_right, pays, more, paid] : ways) {
    marketer_books firm;
    // The memo is 1002, so the sales are 1001, 1003 and 1004. It is changed only after the second
    // receipt has taken it off, and no F12 is pressed there again. The third receipt must notice
    // that, ask, and add the difference to the nursery's check for its own order.
    EXPECT_EQ(firm.company.play(
                  "station QX-1\npass processed locally\npass has been used\npass Document is paid | Y\n"
                  "pass too much for other orders | Y\n" +
                  sells("QX100", "1001", "") + written +
                  "open ARMEMO\ngo NM\nenter GROVE | | CASE-SUN | 1 | 20.00\n"
                  "click Nurseries\ngo #0:1\nenter 01\nclick Details\ngo TO\nenter 1001\n" +
                  filed + "close\n" + sells("QX101", "1003", pays) + written +
                  "open ARMEMO\ngo NV\nenter 1002\nexpect @ = Select:\n" + puts_right + "close\n" +
                  sells("QX102", "1004", "") + "message Credit memos have cost 01 $" + more +
                  " more than they do now\nanswer Y\n" + written),
              "");
    // Three sales give the nursery 3 x 194.94 = 584.82, or 575.32 with the 9.50 that the smaller
    // memo still costs it. The marketer has the rest of what came in, 1008.00 - 10.00 - 575.32 =
    // 422.68 or 1008.00 - 584.82 = 423.18.
    EXPECT_EQ(firm.paid(), paid) << puts_right;
  }
}
}

// Orders of a marketer become invoices of his nursery.
#include "bookkit/bookkit.h"
#include "exchange/exchange.h"
#include "tables/ko.h"
#include "tables/name.h"
#include "tables/nv.h"
#include "tests/fixtures/reports.h"
#include "trade.h"

namespace {

// One line is deleted, one emptied, one gets another item: what was built for them goes.
TEST(conversion, of_a_changed_order_leaves_the_books_of_one_that_was_always_so) {
  // The same order is entered twice: in one company with mistakes that are put right after its
  // invoice was made, in the other as it ends up. Comparing the two needs no figures written down
  // here, and it shows whatever the correction has left behind.
  nursery_books changed, always;
  ASSERT_EQ(changed.convert("go NM\nenter DESMOTEK | | 2 | CASE-SUN | 1 | CASE-ROM | 6 | MEADOW | 2 | "
                            "CASE-SUN | 1 | CASE-ROM"),
            "");
  ASSERT_EQ(changed.convert("go KO\nenter 2001\ngo QO:4\nenter 0 |\ngo IN:3\nenter SUNRISE\n"
                            "go IN:1\npress Ctrl+Delete"),
            "");
  ASSERT_EQ(always.convert("go NM\nenter DESMOTEK | | 1 | CASE-ROM | 6 | SUNRISE | 1 | CASE-ROM"), "");
  EXPECT_EQ(changed.stock(), always.stock());
  EXPECT_EQ(changed.worth_of_stock(), always.worth_of_stock());
  EXPECT_EQ(changed.accounts(), always.accounts());
  // Each check answers with an empty text when it finds nothing, so the two joined are only empty
  // when both are.
  EXPECT_EQ(changed.company.check() + always.company.check(), "");
}

// A week later another 2 cases go out, built the day before, which turn out to be 3. And 3 more on that day,
// which are 4.
TEST(conversion, of_a_standing_order_makes_an_invoice_for_each_delivery) {
  // These pieces are joined into scripts. Those that end in "message " wait for the text that the
  // next piece begins with, so the order in which they are put together matters.
  const std::string next_week = "today TODAY+7\nopen KO\n",
                    converts = "\npress F11\nexpect @ = Select:\npress F12\n" + nursery_books::makes_invoice,
                    is_1002 = "has become invoice 1002\n", is_1003 = "has become invoice 1003\n",
                    another = "Is this another delivery\nanswer A\nmessage ",
                    put_right = "Is this another delivery\nanswer P\nmessage ";
  nursery_books standing, two;
  ASSERT_EQ(
      standing.convert("go NM\nenter DESMOTEK | PO-5 | 2 | CASE-SUN\nclick Details\ngo CY\nenter WEEKLY"),
      "");
  // The cases are prepared a day ahead without an invoice. The delivery of the next day has to use
  // these 2 and not build them again, or the stock would differ from that of the other company.
  ASSERT_EQ(
      standing.company.play("today TODAY+6\nopen KO\ngo KO\nenter 2001\nexpect @ = Select:\npress F12\n" +
                            nursery_books::no_steps + nursery_books::builds + "is prepared"),
      "");
  // Answer A makes a new invoice and P makes the latest one anew. So 1002 is made with 2 cases and
  // put right to 3, then 1003 is made with 3 and put right to 4. With the 2 of invoice 1001 that
  // makes 9 cases.
  ASSERT_EQ(standing.company.play(next_week + "go KO\nenter 2001" + converts + another + is_1002 +
                                  "go QO:1\nenter 3" + converts + put_right + is_1002 + "press F12\n" +
                                  nursery_books::makes_invoice + another + is_1003 + "go QO:1\nenter 4" +
                                  converts + put_right + is_1003),
            "");
  // Here the same 2, 3 and 4 cases are three orders of their own, none of which is ever corrected.
  ASSERT_EQ(two.convert("go NM\nenter DESMOTEK | PO-5 | 2 | CASE-SUN"), "");
  ASSERT_EQ(two.company.play(next_week + "go NM\nenter DESMOTEK | PO-6 | 3 | CASE-SUN" + converts + is_1002 +
                             "press F6\ngo NM\nenter DESMOTEK | PO-7 | 4 | CASE-SUN" + converts + is_1003),
            "");
  EXPECT_EQ(standing.accounts(), two.accounts());
  EXPECT_EQ(standing.stock(), two.stock());
  EXPECT_EQ(standing.company.check(), "");
}

// Two deliveries on one day. Whichever of them a clerk voids or deletes by hand, its cases don't stay in
// stock.
TEST(conversion, of_a_standing_order_takes_apart_what_was_built_for_an_invoice_that_goes) {
  const std::string standing =
                        "go NM\nenter DESMOTEK | PO-5 | 2 | CASE-SUN\nclick Details\ngo CY\nenter WEEKLY",
                    again = "open KO\ngo KO\nenter 2001\nexpect @ = Select:\npress F12\n" +
                            nursery_books::makes_invoice + "Is this another delivery\nanswer A\nmessage ";
  // The measure is a company with two deliveries that stand. The others make three and lose one,
  // so they must end up with the same.
  nursery_books two;
  ASSERT_EQ(two.convert(standing), "");
  ASSERT_EQ(two.company.play(again + "has become invoice 1002\n"), "");
  // The first delivery is voided, then the second, then the first is deleted instead. Voiding and
  // deleting are different answers to one question and both have to give back what was built. The
  // next invoice is 1003 each time, as no number is used again.
  for (const std::string goes : {"1001\npress F8\nmessage Void or delete\nanswer V",
                                 "1002\npress F8\nmessage Void or delete\nanswer V",
                                 "1001\npress F8\nmessage Void or delete\nanswer D"}) {
    nursery_books three;
    ASSERT_EQ(three.convert(standing), "");
    ASSERT_EQ(three.company.play(again + "has become invoice 1002\nclose\nopen NV\ngo NV\nenter " + goes +
                                 "\nexpect @ = Add:\nclose\n" + again + "has become invoice 1003\n"),
              "");
    // The case is printed along with a failure, since three of them share these lines.
    EXPECT_EQ(three.stock(), two.stock()) << goes;
    EXPECT_EQ(three.accounts(), two.accounts()) << goes;
  }
}

// The first delivery's invoice was voided by mistake, which somebody sees after the second delivery. Of an
// order that doesn't stand, the customer gets the same goods twice.
TEST(conversion, builds_what_an_invoice_has_sold_once_more_when_that_counts_again) {
  // The question about another delivery is not part of this text, because it is only asked while
  // an invoice of the order counts. Once 1001 is void, the conversion goes straight on to 1002.
  const std::string first = "go NM\nenter DESMOTEK | PO-5 | 2 | CASE-SUN",
                    standing = first + "\nclick Details\ngo CY\nenter WEEKLY",
                    again = "open KO\ngo KO\nenter 2001\nexpect @ = Select:\npress F12\n" +
                            nursery_books::makes_invoice,
                    is_1002 = "has become invoice 1002\nclose\n",
                    recalls = "open NV\ngo NV\nenter 1001\npress F8\nmessage ",
                    done = "\nexpect @ = Add:\nclose\n";
  nursery_books two;
  ASSERT_EQ(two.convert(standing), "");
  ASSERT_EQ(two.company.play(again + "Is this another delivery\nanswer A\nmessage " + is_1002), "");
  // Both orders end with invoices 1001 and 1002 of 2 cases each. Only the order that doesn't stand
  // brings a question when 1001 is taken up again, and it is answered with Y. The standing one has
  // an empty text there, so a question would stop its script.
  for (const auto& [order, question] :
       {std::pair(standing, ""), std::pair(first, "\nmessage waits for less\nanswer Y")}) {
    nursery_books firm;
    ASSERT_EQ(firm.convert(order), "");
    // The order of steps is the point: 1001 is voided, 1002 is made, and only then does 1001 count
    // again. Its cases were taken apart when it was voided, so they have to be built anew.
    EXPECT_EQ(firm.company.play(recalls + "Void or delete\nanswer V" + done + again + is_1002 + recalls +
                                "Un-void or delete\nanswer U" + question + done),
              "");
    EXPECT_EQ(firm.stock(), two.stock());
    EXPECT_EQ(firm.accounts(), two.accounts());
  }
}

// The first delivery's invoice gets another number before the second one.
TEST(conversion, of_a_standing_order_leaves_the_cases_of_an_invoice_that_has_got_another_number) {
  // Home and Shift+End select the old number, so that 1001X replaces it and isn't added to it. The
  // next delivery still gets 1002.
  const std::string standing =
                        "go NM\nenter DESMOTEK | PO-5 | 2 | CASE-SUN\nclick Details\ngo CY\nenter WEEKLY",
                    again = "open KO\ngo KO\nenter 2001\nexpect @ = Select:\npress F12\n" +
                            nursery_books::makes_invoice +
                            "Is this another delivery\nanswer A\nmessage has become invoice ",
                    renumbers =
                        "open NV\ngo NV\nenter 1001\nexpect @ = Select:\ngo NV\npress Home Shift+End\n"
                        "enter 1001X\npress F10\nexpect @ = Add:\nclose\n";
  // Only one of the companies renumbers its invoice. If the cases of 1001 were looked for by that
  // number alone, the second delivery could take them for cases without an invoice, and stock and
  // accounts would differ.
  nursery_books two, renumbered;
  ASSERT_EQ(two.convert(standing), "");
  ASSERT_EQ(two.company.play(again + "1002\n"), "");
  ASSERT_EQ(renumbered.convert(standing), "");
  ASSERT_EQ(renumbered.company.play(renumbers + again + "1002\n"), "");
  EXPECT_EQ(renumbered.stock(), two.stock());
  EXPECT_EQ(renumbered.accounts(), two.accounts());
}

// Answer P makes invoice 1001 anew without any change to the order. Doing that twice after the
// first conversion must leave the stock and the accounts as they were after one, or each
// correction would build 2 more cases.
TEST(conversion, of_a_standing_order_that_is_put_right_twice_builds_its_cases_once) {
  const std::string standing =
                        "go NM\nenter DESMOTEK | PO-5 | 2 | CASE-SUN\nclick Details\ngo CY\nenter WEEKLY",
                    again = "open KO\ngo KO\nenter 2001\nexpect @ = Select:\npress F12\n" +
                            nursery_books::makes_invoice +
                            "Is this another delivery\nanswer P\nmessage has become invoice 1001\nclose\n";
  nursery_books once, thrice;
  ASSERT_EQ(once.convert(standing), "");
  ASSERT_EQ(thrice.convert(standing), "");
  ASSERT_EQ(thrice.company.play(again + again), "");
  EXPECT_EQ(thrice.stock(), once.stock());
  EXPECT_EQ(thrice.accounts(), once.accounts());
}

// The order grows from 2 to 3 cases in a session whose day is 40 days on. The invoice is made
// anew, but what it posts keeps the day of the first one.
TEST(conversion, of_an_order_that_changes_a_month_later_leaves_the_sale_in_its_month) {
  nursery_books firm;
  ASSERT_EQ(firm.convert("go NM\nenter DESMOTEK | PO-5 | 2 | CASE-SUN"), "");
  ASSERT_EQ(firm.company.play("today TODAY+40\nopen KO\ngo KO\nenter 2001\ngo QO:1\nenter 3\npress F11\n"
                              "expect @ = Select:\npress F12\n" +
                              nursery_books::makes_invoice + "has become invoice 1001"),
            "");
  // Amounts are in cents: 3 cases at 84.00 are 252.00.
  EXPECT_EQ(firm.customers(), (figures{{"DESMOTEK", 252'00}}));
  // Every posting in the books is looked at, not just those of the invoice, so that one for
  // building the cases can't slip into the later month either.
  for (const mlDMA posted : firm.all(T_TJ))
    EXPECT_LE(day_in(read_of(firm.db, T_TJ, posted).get(), tj::fixed::date), today());
}

// An order for 12 cases is cut to 10 after its invoice was made, and compared with one that was
// for 10 from the start. Balances alone could agree while the cost was posted elsewhere, so the
// postings under the invoice's number are compared as well.
TEST(conversion, of_a_smaller_order_posts_what_its_goods_cost_with_its_invoice) {
  nursery_books changed, always;
  ASSERT_EQ(changed.convert("go NM\nenter DESMOTEK | | 12 | CASE-SUN"), "");
  ASSERT_EQ(changed.convert("go KO\nenter 2001\ngo QO:1\nenter 10"), "");
  ASSERT_EQ(always.convert("go NM\nenter DESMOTEK | | 10 | CASE-SUN"), "");
  EXPECT_EQ(changed.posted_by("1001"), always.posted_by("1001"));
  EXPECT_EQ(changed.stock(), always.stock());
  EXPECT_EQ(changed.accounts(), always.accounts());
}

// The second order's cases were made in part of bouquets that had cost less than those which the first one
// had taken by mistake.
TEST(conversion, of_a_changed_order_leaves_its_bouquets_to_a_later_one) {
  const std::string first = "go NM\nenter DESMOTEK | | 2 | ",
                    later = "go NM\nenter DESMOTEK | | 2.5 | CASE-SUN", is_1002 = "has become invoice 1002";
  nursery_books changed, always;
  // The first order takes 2 cases by mistake and the second 2.5 after it, so the second is built
  // from what the first has left. When the first one turns out to be for ROSE-RED, those bouquets
  // are free again.
  ASSERT_EQ(changed.convert(first + "CASE-SUN"), "");
  ASSERT_EQ(changed.convert(later, is_1002), "");
  ASSERT_EQ(changed.convert("go KO\nenter 2001\ngo IN:1\nenter ROSE-RED"), "");
  ASSERT_EQ(always.convert(first + "ROSE-RED"), "");
  ASSERT_EQ(always.convert(later, is_1002), "");
  // Nobody opens the second order again, yet the postings of its invoice have to change:
  // correcting the first one must reach the cost of what was built later.
  EXPECT_EQ(changed.posted_by("1002"), always.posted_by("1002"));
  EXPECT_EQ(changed.accounts(), always.accounts());
  EXPECT_EQ(changed.company.check(), "");
}

// ND on the order falls from 2 to 0 with the conversion. Filing the order with 3 afterwards
// doesn't touch the invoice, whose QS is still 2. It becomes 3 when Ctrl+F12 converts the order
// from the invoice's own screen.
TEST(conversion, shows_what_has_become_of_the_order_and_its_invoice) {
  const nursery_books firm;
  ASSERT_EQ(firm.convert("go NM\nenter DESMOTEK | PO-5 | 2 | CASE-SUN\nexpect ND = 2",
                         "has become invoice 1001\nexpect ND = 0"),
            "");
  EXPECT_EQ(firm.company.play("open KO\ngo KO\nenter 2001\ngo QO:1\nenter 3\npress F10\nexpect NM empty\n"
                              "open NV\ngo NV\nenter 1001\nexpect QS = 2\npress Ctrl+F12\n" +
                              nursery_books::makes_invoice + "has become invoice 1001\nexpect QS = 3"),
            "");
}

// Half a case is built as half a case: 2.5 at 84.00 are 210.00.
TEST(conversion, builds_as_much_of_a_case_as_it_bills) {
  nursery_books firm;
  ASSERT_EQ(firm.convert("go NM\nenter DESMOTEK | PO-5 | 2.5 | CASE-SUN"), "");
  EXPECT_EQ(firm.customers(), (figures{{"DESMOTEK", 210'00}}));
  const figures stock = firm.stock();
  // Neither the case nor its bouquet has an entry in stock, so as much was built as was sold.
  // Building 3 whole cases would leave half a one here.
  EXPECT_EQ(stock.count("CASE-SUN") + stock.count("SUNRISE"), 0u);
  // Quantities have four decimals, so this is 2.5 boxes, one for each case.
  EXPECT_EQ(stock.at("BOX-H"), -2'5000);
}

// The clerk's price of 80.00 makes 2 cases 160.00. Answering N keeps that invoice. Answering Y
// makes it anew from the order at 84.00, which is 168.00 and loses the clerk's price, and so it
// has to be asked.
TEST(conversion, leaves_an_invoice_that_a_clerk_has_corrected_as_it_is) {
  nursery_books firm;
  ASSERT_EQ(firm.convert("go NM\nenter DESMOTEK | PO-5 | 2 | CASE-SUN"), "");
  ASSERT_EQ(firm.company.play("open NV\ngo NV\nenter 1001\ngo UP:1\npress Home Shift+End\nenter 80.00\n"
                              "press F10\nexpect NM empty"),
            "");
  EXPECT_EQ(firm.convert("pass has been corrected | N\ngo KO\nenter 2001"), "");
  EXPECT_EQ(firm.customers(), (figures{{"DESMOTEK", 160'00}}));
  EXPECT_EQ(firm.convert("pass has been corrected | Y\ngo KO\nenter 2001"), "");
  EXPECT_EQ(firm.customers(), (figures{{"DESMOTEK", 168'00}}));
}

// A quantity of 0 on the only line voids the invoice instead of making an empty one. Stock,
// accounts and customers are then compared with no figures at all, so even what was built for the
// invoice has to be gone.
TEST(conversion, of_a_cancelled_order_leaves_nothing_in_the_books) {
  nursery_books firm;
  ASSERT_EQ(firm.convert("go NM\nenter DESMOTEK | PO-5 | 2 | CASE-SUN"), "");
  EXPECT_EQ(firm.convert("go KO\nenter 2001\ngo QO:1\nenter 0", "invoice 1001 is void now\nanswer"), "");
  EXPECT_EQ(firm.stock(), figures());
  EXPECT_EQ(firm.accounts(), figures());
  EXPECT_EQ(firm.customers(), figures());
}

// The order changes when the day of its first invoice lies in a closed period.
TEST(conversion, of_an_order_from_another_period_is_up_to_the_clerk) {
  nursery_books firm;
  ASSERT_EQ(firm.convert("go NM\nenter DESMOTEK | PO-5 | 2 | CASE-SUN"), "");
  // The period begins tomorrow, so today's invoice lies before it.
  ASSERT_TRUE(set_period(firm.db, static_cast<std::uint16_t>(today() + 1), 0));
  const figures stock = firm.stock();
  // N keeps the invoice and its stock, but the order itself is filed with 3. That is why the next
  // conversion enters no quantity and still comes to 3 times 84.00, or 252.00.
  EXPECT_EQ(firm.convert("go KO\nenter 2001\ngo QO:1\nenter 3",
                         "outside current period - delete anyway\nanswer N\nmessage 1001 stays as it was"),
            "");
  EXPECT_EQ(firm.stock(), stock);
  EXPECT_EQ(firm.convert("pass outside current period | Y\ngo KO\nenter 2001"), "");
  EXPECT_EQ(firm.customers(), (figures{{"DESMOTEK", 252'00}}));
}

TEST(conversion, of_a_changed_order_keeps_the_scans_of_boxes_that_hold_the_same) {
  nursery_books firm;
  ASSERT_EQ(firm.convert("go NM\nenter DESMOTEK | PO-5 | 1 | CASE-SUN | 1 | CASE-ROM"), "");
  // The scans are written straight into the record, as if both boxes had been packed, the first by
  // P11 and the second by P12.
  record_ptr invoice(rcredl(firm.db, get::find_exact(T_INVOICE, nv::index::number, "1001")));
  // The byte FF separates the boxes. The text is split after it because a hex escape takes in
  // every hex digit that follows, so a 2 right behind it would become part of the escape. The P of
  // P12 is no hex digit and needs no split.
  occ_put_text(invoice.get(), nv::text::boxes, 0,
               "1\xFF"
               "2");
  occ_put_text(invoice.get(), nv::text::packed, 0, ".\xFF.");
  occ_put_text(invoice.get(), nv::text::packer, 0, "P11\xFFP12");
  ASSERT_TRUE(rcwrtd(firm.db, invoice));
  ASSERT_EQ(firm.convert("go KO\nenter 2001\ngo IN:2\nenter CASE-SUN"), "");
  // The invoice is read again, as the record read above still has what it held before the
  // conversion. Box 1 holds the same and keeps its scan. Box 2 has changed from CASE-ROM to
  // CASE-SUN and loses it.
  const record_ptr anew = firm.read(T_INVOICE, "1001");
  EXPECT_STREQ(occ_text(anew.get(), nv::text::packer, 0), "P11");
  EXPECT_STREQ(occ_text(anew.get(), nv::text::packed, 0), ".");
}

// The order is corrected after its boxes were labelled and packed: the second one has to be packed anew.
TEST(labels, of_a_changed_order_keep_the_scans_of_boxes_that_hold_the_same) {
  nursery_books firm;
  // The labels are printed before the scans are put in and once more after the order has changed.
  // The second printing has to carry the scans over to the new boxes.
  const std::string prints =
      "open PRT202\ngo TEXT:1\nenter [ITEM]\ngo KIND\ntype O\ngo NUMBER\nenter 2001\n"
      "press F3\nwait 500\npress F9\n";
  ASSERT_TRUE(put_setting(firm.db, "PDF FOLDER", firm.company.folder.c_str()));
  ASSERT_EQ(firm.company.play("open KO\nenter DESMOTEK | PO-5 | 1 | CASE-SUN | 1 | CASE-ROM | 1 | CASE-SUN\n"
                              "press F10\nexpect NM empty\nclose\n" +
                              prints),
            "");
  record_ptr order(rcredl(firm.db, get::find_exact(T_ORDER, ko::index::number, "2001")));
  occ_put_text(order.get(), ko::text::boxes_2, 0, ".\xFF.\xFF.");
  ASSERT_TRUE(rcwrtd(firm.db, order));
  ASSERT_EQ(firm.company.play("open KO\ngo KO\nenter 2001\ngo IN:2\nenter CASE-SUN\npress F10\n"
                              "expect NM empty\nclose\n" +
                              prints),
            "");
  // The middle box holds something else now, so its place is empty. Both separators stay, or the
  // scan of the third box would pass to the second.
  EXPECT_STREQ(occ_text(firm.read(T_ORDER, "2001").get(), ko::text::boxes_2, 0), ".\xFF\xFF.");
}

// With this setting a shortage is told instead of being shipped. Converting the order again must
// not count the goods of its own invoice as missing. Of TULIP there are 120 in lots, so an order
// for 130 is told to be 10 short.
TEST(conversion, tells_when_there_is_less_than_was_ordered) {
  nursery_books firm;
  ASSERT_TRUE(put_setting(firm.db, "STOP NEGATIVE INVENTORY", "Y"));
  ASSERT_EQ(firm.convert("go NM\nenter DESMOTEK | PO-5 | 2 | CASE-SUN"), "");
  const figures stock = firm.stock();
  EXPECT_EQ(firm.convert("go KO\nenter 2001"), "") << "what its own invoice has taken is there";
  EXPECT_EQ(firm.stock(), stock);
  EXPECT_EQ(firm.convert("pass exceeds credit | Y\ngo KO\nenter 2001\ngo QO:2\nenter 90000 | ROSE-YEL",
                         "ships less than was ordered"),
            "");
  EXPECT_EQ(firm.convert("go NM\nenter DESMOTEK | PO-6 | 130 | TULIP", "The lots of TULIP have 10 less"), "");
}

// He owes as much as he may. Whether he gets the changed invoice is up to the clerk, as on its own screen;
// the one that stands is only gone when he does.
TEST(conversion, asks_what_an_invoice_depends_on) {
  nursery_books firm;
  ASSERT_EQ(firm.convert("go NM\nenter FARMSTND | PO-5 | 10 | CASE-SUN"), "");
  // The name record only says which record holds the customer's terms, and the credit limit stands
  // there. It is set after the first conversion, so that one goes through without a question.
  record_ptr terms(rcredl(firm.db, occ_value(firm.read(T_NAME, "FARMSTND").get(), name::value::customer, 1)));
  occ_put_text(terms.get(), ar::text::credit_limit, 0, "50000");
  ASSERT_TRUE(rcwrtd(firm.db, terms));
  const figures accounts = firm.accounts(), stock = firm.stock();
  // The old invoice must not be taken back before the clerk has answered. With N he still owes the
  // 920.00 of 1001.
  EXPECT_EQ(firm.convert("go KO\nenter 2001", "file anyway\nanswer N\nmessage 1001 stays as it was"), "");
  EXPECT_EQ(firm.customers(), (figures{{"FARMSTND", 920'00}}));
  EXPECT_EQ(firm.convert("pass file anyway | Y\ngo KO\nenter 2001"), "");
  // With Y the invoice replaces the old one. Accounts and stock are as before, and he owes 920.00
  // and not twice that.
  EXPECT_EQ(firm.accounts(), accounts);
  EXPECT_EQ(firm.stock(), stock);
  EXPECT_EQ(firm.customers(), (figures{{"FARMSTND", 920'00}}));
}

TEST(conversion, asks_whether_a_customer_on_hold_gets_his_invoice) {
  // The order is filed before the customer is put on hold, so the question comes from the
  // conversion and not from entering the order. Answering Y still makes the invoice.
  const nursery_books firm;
  ASSERT_EQ(firm.company.play("open KO\ngo NM\nenter FARMSTND | PO-5 | 2 | CASE-SUN\npress F10\n"
                              "expect NM empty\nclose\nopen AR\nenter FARMSTND\nclick Account\ngo HOLD\n"
                              "press F10\nexpect CODE empty\nclose\nopen KO\ngo KO\nenter 2001\npress F12\n" +
                              nursery_books::makes_invoice +
                              "has a hold on all activity\nanswer Y\nmessage has become invoice 1001"),
            "");
}

// Unlike an order that was converted before, this one has no invoice to fall back on. The cases
// are built for the invoice, so when the clerk refuses it, stock must show neither cases nor used
// flowers. The same order can be converted afterwards, and then 920.00 is owed.
TEST(conversion, builds_nothing_when_its_invoice_is_refused) {
  nursery_books firm;
  ASSERT_EQ(firm.company.play("open KO\nenter FARMSTND | PO-5 | 10 | CASE-SUN\npress F10\nexpect NM empty"),
            "");
  record_ptr terms(rcredl(firm.db, occ_value(firm.read(T_NAME, "FARMSTND").get(), name::value::customer, 1)));
  occ_put_text(terms.get(), ar::text::credit_limit, 0, "50000");
  ASSERT_TRUE(rcwrtd(firm.db, terms));
  EXPECT_EQ(firm.convert("go KO\nenter 2001", "file anyway\nanswer N\nmessage has not been filed"), "");
  EXPECT_EQ(firm.stock(), figures());
  EXPECT_EQ(firm.convert("pass file anyway | Y\ngo KO\nenter 2001"), "");
  EXPECT_EQ(firm.customers(), (figures{{"FARMSTND", 920'00}}));
}

// A memo for 8 roses, 74.00, is applied to invoice 1001. When the invoice is made anew with 3
// cases, the memo has to stay applied to it: 252.00 less 74.00 leaves 178.00 owed. An order cut to
// 0 would leave the memo without its invoice, so that is refused until the memo is void.
TEST(conversion, of_a_changed_order_keeps_what_was_credited) {
  nursery_books firm;
  ASSERT_EQ(firm.convert("go NM\nenter DESMOTEK | PO-5 | 2 | CASE-SUN"), "");
  ASSERT_EQ(
      firm.company.play("open ARMEMO\ngo NM\nenter DESMOTEK\ngo IN:1\nenter ROSE-RED | 8\nclick Details\n"
                        "go TO\nenter 1001\npress F10\nexpect NM empty"),
      "");
  EXPECT_EQ(firm.convert("go KO\nenter 2001\ngo QO:1\nenter 3"), "");
  EXPECT_EQ(firm.customers(), (figures{{"DESMOTEK", 3 * 84'00 - 74'00}}));
  EXPECT_EQ(firm.invoice_figure("1001", nv::fixed::paid), 74'00);
  EXPECT_EQ(firm.company.play("open ARMEMO\ngo NV\nenter 1002\nclick Details\nexpect TO = 1001"), "");
  EXPECT_EQ(firm.convert("go KO\nenter 2001\ngo QO:1\nenter 0", "void its credit memo first"), "");
}

// What another nursery ships stands on the order for information, mostly without a quantity.
TEST(conversion, bills_what_is_grown_here_wherever_that_stands_on_the_order) {
  nursery_books firm;
  ASSERT_EQ(firm.convert("go NM\nenter DESMOTEK | PO-5 | 0 | CARN-RED | 2 | CASE-SUN | 3 | CARN-WHT\n"
                         "click Nurseries\ngo NU:1\nenter FASTLANE\ngo NU:3\nenter FASTLANE\nclick Order"),
            "");
  EXPECT_EQ(firm.customers(), (figures{{"DESMOTEK", 168'00}}));
  // With nothing but a line of another nursery there is no invoice to make, and the clerk is told
  // so.
  EXPECT_EQ(firm.convert("go NM\nenter DESMOTEK | PO-6 | 0 | CARN-RED\nclick Nurseries\ngo NU:1\n"
                         "enter FASTLANE\nclick Order",
                         "nothing of ours to invoice on order 2002"),
            "");
}

// The farm stand hadn't ordered these roses.
TEST(conversion, of_an_order_that_has_the_right_customer_now_makes_its_invoice_anew) {
  const nursery_books firm;
  ASSERT_EQ(firm.convert("go NM\nenter FARMSTND\ngo QO:1\nenter 6 | ROSE-RED"), "");
  EXPECT_EQ(firm.convert("pass new customer, too | Y\npress F2\ngo NM\nenter DESMOTEK"), "");
  // The farm stand has no entry left, so its invoice is gone and not just copied. The other
  // customer owes 6 roses at 9.25, which is 55.50.
  EXPECT_EQ(firm.customers(), (figures{{"DESMOTEK", 55'50}}));
}

// Cut flowers are not built from anything. The message about the invoice has to follow the popup
// directly: a question about item labels in between would stop the script.
TEST(conversion, of_cut_flowers_alone_misses_no_item_labels) {
  EXPECT_EQ(
      sample_company("nursery").play("open KO\nenter DESMOTEK | PO-5 | 3 | ROSE-RED\npress F11\npress F12\n"
                                     "expect screen QXF_POPUP_2\npress F10\nmessage has become invoice 1001"),
      "");
}

// One customer gets them on the same invoice. Their boxes have the labels of whoever packs them.
TEST(conversion, labels_no_boxes_of_other_nurseries) {
  nursery_books firm;
  // The labels get a folder of their own, so that the one file found there afterwards is the one
  // just printed.
  const std::string papers = firm.company.folder / "papers";
  std::filesystem::create_directory(papers);
  ASSERT_TRUE(put_setting(firm.db, "PDF FOLDER", papers.c_str()));
  ASSERT_EQ(firm.company.play("open AR\nenter FARMSTND\ngo NAME\npress Home Shift+End\nenter Breskan Stores\n"
                              "press F10\nexpect CODE empty"),
            "");
  ASSERT_EQ(firm.convert("go NM\nenter FARMSTND | PO-5 | 2 | CASE-SUN | 3 | CASE-ROM\n"
                         "go ST\nenter FARMSTND\nclick Nurseries\ngo NU:2\nenter FASTLANE\nclick Order"),
            "");
  ASSERT_EQ(firm.company.play("open PRT202\ngo TEXT:1\nenter [ITEM] [BOX]/[BOXES]\ngo KIND\ntype I\ngo "
                              "NUMBER\nenter 1001\npress F3\nwait 500\npress F9\n"),
            "");
  const std::vector<std::string> files = files_in(papers);
  ASSERT_EQ(files.size(), 1u);
  // The 3 cases of FASTLANE get no label and aren't counted either: the total is 2 and not 5.
  EXPECT_EQ(squeezed(text_of_pdf(papers + "/" + files[0])), "CASE-SUN 1/2|#CASE-SUN 2/2|#");
}

TEST(conversion, is_done_by_one_station_at_a_time) {
  const nursery_books firm;
  ASSERT_EQ(firm.company.play("open KO\ngo NM\nenter DESMOTEK | PO-5 | 2 | CASE-SUN\npress F10"), "");
  // The turn for this order is held as long as this object lives, so it needs a name and has to
  // stand before the script is played.
  const station_turn other(firm.company.folder.string() + "/", "order 2001", 0);
  EXPECT_EQ(firm.company.play("open KO\ngo KO\nenter 2001\nexpect @ = Select:\npress F12\n"
                              "message Another station is converting this order"),
            "");
}

// Assorted roses leave the stock as those that there are, and tulips by their lots. The boxes keep the labels
// that the order has given them: one for each of its lines.
TEST(conversion, takes_assorted_flowers_from_stock_and_labels_them_as_they_were_ordered) {
  nursery_books firm;
  const std::string papers = firm.company.folder / "papers";
  std::filesystem::create_directory(papers);
  ASSERT_TRUE(put_setting(firm.db, "PDF FOLDER", papers.c_str()));
  ASSERT_EQ(firm.company.play("open INVENTORYAUX\nenter EMPTY | An empty shelf | P\ngo ITEM:1\nenter TULIP\n"
                              "press F10\nexpect CODE empty"),
            "");
  ASSERT_EQ(firm.convert("go NM\nenter DESMOTEK | PO-5 | 30 | ROSES | 5 | ROSE-RED | 20 | TULIP"), "");
  // The assorted roses become three lines, ROSE-RED is the fourth and the tulips are the fifth,
  // which names the lot that they come from.
  EXPECT_EQ(firm.company.play("open NV\ngo NV\nenter 1001\nexpect IN:5 = TULIP.T0601"), "");
  // The 30 assorted roses are 7 pink, 14 red and 9 yellow. The 5 red ones ordered by themselves
  // are added apart, to show where the 19 come from.
  EXPECT_EQ(firm.stock(), (figures{{"ROSE-PNK", -7'0000},
                                   {"ROSE-RED", -14'0000 - 5'0000},
                                   {"ROSE-YEL", -9'0000},
                                   {"TULIP", -20'0000}}));
  ASSERT_EQ(firm.company.play("open PRT202\ngo TEXT:1\nenter [ITEM] [BOX]/[BOXES]\ngo KIND\ntype I\ngo "
                              "NUMBER\nenter 1001\npress F3\nwait 500\npress F9\n"),
            "");
  const std::vector<std::string> files = files_in(papers);
  ASSERT_EQ(files.size(), 1u);
  // The invoice has five lines, but the labels follow the three of the order, so the roses are one
  // box called ROSES and not three.
  EXPECT_EQ(squeezed(text_of_pdf(papers + "/" + files[0])), "ROSES 1/3|#ROSE-RED 2/3|#TULIP 3/3|#");
}

}

// The till, worked by a cashier on the sample company, and what the books say afterwards.
#include <regex>
#include "bookkit/company.h"
#include "shop.h"
#include "tables/card_payment.h"
#include "tables/nv.h"
#include "tests/fixtures/dying_station.h"

namespace {

// An article of the sample company as the test needs it: the code is what a scanner would send,
// the price is in cents before tax, and taxed goods bear 7 percent.
struct item {
  const char *name, *code;
  amount price;
  bool taxed;
};
// The order matters. scan picks by index, sale takes back items[0] and items[1], and the two
// references below count on places 2 and 3. The names and prices must agree with the sample
// company, or the expected totals fail.
constexpr item items[] = {{"SHOVEL", "420000000372", 2500, true},
                          {"RAKE", "420000000747", 2000, true},
                          {"GLOVES", "420000001119", 500, true},
                          {"FEED", "420000002222", 1600, false}};
constexpr const item &gloves = items[2], &feed = items[3];

// The cashier's keys, and his own count of what they come to.
struct day {
  // One long script grows here, starting with the till opened once. The sums beside it are worked
  // out without asking the program, so that its books can be compared with them.
  std::string keys = "open POS\n";
  amount in_drawer = 0, by_cards = 0, tax = 0;
  // Units by item name. Goods taken back count negative.
  std::map<std::string, amount> sold;

  void add(const std::string& steps) { keys += steps + "\n"; }
  // Works out tax and total in cents, notes the tax, and has the script compare the total on the
  // screen. Division cuts toward zero, so half a dollar's worth of hundredths is added for a sale
  // and subtracted for a refund to round both alike: -5000 gives -35050 / 100 = -350. Goods
  // without tax go in the second argument.
  amount total_of(amount taxed, amount free) {
    const amount due = (taxed * 7 + (taxed < 0 ? -50 : 50)) / 100;
    tax += due;
    add("expect GT = " + money(taxed + free + due));
    return taxed + free + due;
  }
  // Scans three articles, with gloves in the middle. The remainder of n by 4 and the next digit in
  // base 4 choose the others, so the same article may come twice or three times: n = 10 gives
  // three gloves, 15.00 and 1.05 tax. n = 12 gives shovel, gloves and feed: 30.00 taxed, 16.00
  // free, 46.00 + 2.10 = 48.10.
  amount scan(int n) {
    amount sum[2] = {};
    for (const item* it : {&items[n % 4], &gloves, &items[n / 4 % 4]}) {
      add(std::string("enter ^") + it->code);
      // The flag serves as the index: sum[1] gathers the taxed goods and sum[0] the others.
      sum[it->taxed] += it->price;
      ++sold[it->name];
    }
    return total_of(sum[true], sum[false]);
  }
  // Sells one bag of feed at another price, which the supervisor must allow by password. Feed
  // bears no tax, so the total is the price itself.
  amount override_price(amount price) {
    add("enter FEED\ngo UP:1\nenter " + money(price) + "\nmessage supervisor password\nanswer boss");
    ++sold[feed.name];
    return total_of(0, price);
  }
  // Takes two pieces back by going from the item to the quantity before it. The total is negative,
  // for two shovels -50.00 - 3.50 = -53.50, and callers add it as it is.
  amount take_back(const item& it) {
    add(std::string("press Shift+Tab\nenter -2 | ") + it.name);
    sold[it.name] -= 2;
    return total_of(-2 * it.price, 0);
  }
  // Hands over 100.00 and expects the change. The drawer gains the total and not the bill, and the
  // total must not exceed 100.00; the dearest scan, two shovels and gloves, comes to 58.85.
  void pay_cash(amount total) {
    add("press F5\nenter 100.00\nexpect CD = " + money(10000 - total) + "\npress F10");
    in_drawer += total;
  }

  // Writes the keys for sale n and counts what it should leave behind. The last digit of n chooses
  // the way to pay, so 200 sales go through each way twenty times. Nothing is played here.
  void sale(int n) {
    switch (n % 10) {
      case 1:
        // A check lies in the drawer like cash, so it counts there although its way to pay is 1.
        in_drawer += scan(n);
        add("press F6\nexpect BY:1 = 1\npress F10");
        break;
      case 2:
      case 3:
        by_cards += scan(n);
        add("press F7");
        break;
      case 4:
        // Pays 7.00 in cash and the rest by card. For n = 4 the total is 53.50, so 46.50 go on the
        // card. The cheapest scan is 16.05, so something is left for the card.
        by_cards += scan(n) - 700;
        in_drawer += 700;
        add("press F5\nenter 7.00\npress F7");
        break;
      case 5: pay_cash(override_price(1200 + n)); break;
      case 6:
        // Of the numbers that end in 6, those like 6 and 26 give cash back for shovels, and those
        // like 16 and 36 refund rakes to the card. Both add a negative total.
        if (n % 20 == 6) {
          in_drawer += take_back(items[0]);
          add("press F10");
        } else {
          by_cards += take_back(items[1]);
          add("press Shift+F6");
        }
        break;
      case 7: {  // the card is refused, or the terminal gives no answer, or dies
        const char* const answers[] = {"DECLINED", "TIMEOUT", "ERROR"};
        // The price and the expected answer hang on the same n % 3, and must stay paired: 15.01 is
        // declined, 15.02 times out, 15.03 is an error. Sale 7 has 7 % 3 = 1, so it asks for 15.02
        // and expects TIMEOUT.
        const amount total = override_price(1501 + n % 3);
        add(std::string("press F7\nexpect AN:1 = ") + answers[n % 3] +
            "\npress F7 F10\nmessage The card was not accepted\nanswer");
        // The refused card has paid nothing, so the whole total goes to the drawer and none of it
        // to by_cards.
        pay_cash(total);
        break;
      }
      default: pay_cash(scan(n));
    }
    // Sale n is filed as 1001 + n, and the screen then offers the next number. A refused card or a
    // refund must neither skip a number nor use one twice.
    add("expect NV = " + std::to_string(1002 + n));
  }
};

TEST(till, ends_its_day_with_drawer_journal_stock_and_cards_in_agreement) {
  constexpr int sales = 200;
  shop s;
  std::map<std::string, amount> left;
  // The stock is read before the first sale, since the sample company doesn't start from zero and
  // just the difference can be foretold.
  for (const item& it : items) left[it.name] = s.stock(it.name);
  s.close();
  day d;
  for (int n = 0; n < sales; ++n) d.sale(n);
  // The loop above has merely written the script; here it is played in one go. An empty answer
  // means that all went as expected. The test stops otherwise, because the books of half a day
  // can't match the sums of a whole one.
  ASSERT_EQ(s.play(d.keys), "");
  EXPECT_EQ(s.check(), "");

  auto posted = s.posted();
  EXPECT_EQ(posted[drawer], d.in_drawer);
  EXPECT_EQ(posted[cards], d.by_cards);
  // Debits are positive in what is posted. The tax collected is owed to the state, a credit, hence
  // the sign.
  EXPECT_EQ(posted["2100"], -d.tax);
  // What was taken back has lowered the count sold, and subtracting it raises the stock expected.
  for (const item& it : items) EXPECT_EQ(s.stock(it.name), left[it.name] - d.sold[it.name]) << it.name;

  // Each approval of the terminal stands on exactly one invoice, and no other does.
  std::multiset<std::string> approved, recorded;
  const std::string log = s.log();
  // Finds the approvals in the log by their ACCEPT, so declined cards, timeouts and errors don't
  // match. The groups are amount, invoice and reference, and are put in the order invoice, amount,
  // reference to compare with the records below.
  const std::regex approval(R"(Card \w+ (\S+), invoice (\d+): ACCEPT (\w+))");
  for (std::sregex_iterator at(log.begin(), log.end(), approval), end; at != end; ++at)
    approved.insert(at->format("$2 $1 $3"));
  int invoices = 0;
  s.each(nv::table, [&](record_buffer* r) {
    ++invoices;
    // Rows of payment are numbered from 1. An invoice may have several, as when cash and card
    // share it, and those with way 2, the card, are gathered.
    for (int n = occ_count(r, nv::text::tendered); n > 0; --n)
      if (text_in(r, nv::text::paid_by, n) == "2")
        recorded.insert(text_in(r, nv::text::number) + " " + money(number_in(r, nv::text::tendered, n)) +
                        " " + text_in(r, nv::text::payment_reference, n));
  });
  EXPECT_EQ(invoices, sales);
  // Endings 2, 3 and 4 give 20 approvals each, and half of the 20 sales ending in 6 are refunds to
  // the card: 60 + 10 = 70. Without this count, a log and records that were both empty would
  // agree.
  EXPECT_EQ(approved.size(), 70u);
  // Multisets keep duplicates, so a charge approved twice but recorded once shows up as a
  // difference.
  EXPECT_EQ(approved, recorded);
}

TEST(till, leaves_to_be_delivered_what_an_invoice_still_owes) {
  // An empty customer field shows that the document was filed and a new one begun.
  const std::string filed = "press F10\nexpect NM empty\n";
  // Five hoses are ordered and three delivered. Changing the color at the till must leave both
  // quantities alone, though the till itself deals with what is handed over.
  EXPECT_EQ(
      shop().play(
          "pass backordered\npass Cash Amount | N\nopen NV\nenter OAKS\ngo QO:1\nenter 5 | HOSE\ngo QS:1\n"
          "enter 3\n" +
          filed + "open POS\npress F2\ngo DS:1\nenter , green\n" + filed +
          "open NV\npress F2\nexpect DS:1 = Rubber hose, 75 ft, green\nexpect QO:1 = 5\nexpect QS:1 = 3"),
      "");
}

// Feed costs Valley 14.25 a bag, and Greenway 15.00.
TEST(till, leaves_a_stored_sale_on_account_when_its_goods_or_its_customer_are_corrected) {
  shop s;
  ASSERT_EQ(s.play("open POS\nenter FEED\ngo NM\nenter GREEN\npress F12 F10 F2\ngo QS:1\nenter 2\n"
                   "expect WG = 30.00\ngo NM\nenter VALLEY\nexpect TEN:1 empty\npress F10\nexpect @ = Add:"),
            "");
  // Two bags at this customer's own 14.25. The sale was charged to another customer first, and
  // nothing of those 30.00 may remain in the account.
  EXPECT_EQ(s.posted()["1100"], 28'50);
  EXPECT_EQ(s.posted()[drawer], 0);
  ASSERT_EQ(
      s.play("open POS\nenter FEED\npress F10 F2\ngo NM\nenter GREEN\nmessage move it to A/R\nanswer Y\n"
             "expect WG = 15.00\npress F10\nexpect @ = Add:"),
      "");
  // 28.50 from before and one bag at 15.00. The second sale was paid in cash until the customer
  // was named.
  EXPECT_EQ(s.posted()["1100"], 43'50);
}

// Cards have paid no more than they did. The last row takes what the goods cost more, once its change is
// used up. A check that was mistyped as a card stays one when it has been put right.
TEST(till, keeps_the_ways_in_which_a_stored_sale_was_paid_when_its_goods_are_corrected) {
  shop s;
  // Files the sale, calls it back and stops in the middle of a step, so that the next string
  // begins with the new quantity.
  const std::string corrected = "press F10\nexpect @ = Add:\npress F2\ngo QS:1\nenter ";
  ASSERT_EQ(s.play("open POS\nenter FEED\ngo QS:1\nenter 5\ngo TEN:1\nenter 15.00\ngo BY:1\nenter 2\n"
                   "expect TEN:2 = 65.00\n" +
                   corrected +
                   "1\nexpect TEN:2 = 1.00\ngo QS:1\nenter 6\nexpect TEN:2 = 65.00\nexpect TEN:3 = 16.00\n" +
                   corrected + "5\npress F10\nexpect @ = Add:\n" +
                   "press F2\ngo BY:1\nenter 1\ngo QS:1\nenter 6\nexpect BY:1 = 1\nexpect TEN:2 = 81.00\n" +
                   "go TEN:2\nenter 100.00\nexpect CD = 19.00\ngo QS:1\nenter 5\nexpect CD = 0.00\n"),
            "");
  // The last changes are never filed, so the books still show five bags: 80.00, of which 15.00 by
  // card and 65.00 in cash.
  EXPECT_EQ(s.posted()[cards], 15'00);
  EXPECT_EQ(s.posted()[drawer], 65'00);
}

TEST(till, files_nothing_that_the_cashier_has_not_seen) {
  shop s;
  ASSERT_EQ(s.play(R"(open POS
press Shift+Tab
enter 3 # a quantity, and nothing else
press F10
enter FEED
press F11
message Abandon your changes
answer
go UP:1
type 1.00
press F7 # the card waits until the price is settled
message supervisor password
answer
go DP:1
enter 150
message more than 100 percent
answer
go UD:1
enter 500
message more than 100 percent
answer
press F5
type 10
press F10
expect at TEN:2
type 2
click Finish
expect TEN:3 = 4.00
expect NV = 1001
press F10
press Shift+Tab
enter -1 | RAKE
press F5
enter 30
expect TEN:1 = -21.40
press F10
enter FEED
press Up Ctrl+G # the line is copied
expect TEN:1 = 32.00
press Ctrl+Del F5 Ctrl+G
expect TEN:2 empty
press F7 F2 # paid by card, and taken back for cash
go QS:1
enter 0
press F10
expect NV = 1004)"),
            "");
  auto posted = s.posted();
  // Feed paid in parts, 10.00 + 2.00 + 4.00; a rake taken back for 20.00 and its tax of 1.40; and
  // cash handed out for the feed that had been paid by card.
  EXPECT_EQ(posted[drawer], 1600 - 2140 - 1600);
  // The card keeps its 16.00, because the money went back in cash and not to the card.
  EXPECT_EQ(posted[cards], 1600);
}

TEST(till, takes_the_next_number_unasked_when_its_own_has_gone_meanwhile) {
  // Played twice, this opens two tills that both show 1001. The upper one files first and takes
  // it; the other, still holding its 16.00, must then be filed as 1002 and offer 1003.
  const std::string ring_up = "open POS\nenter FEED\nexpect NV = 1001\n", pay = "press F10\nexpect NV = ";
  EXPECT_EQ(shop().play(ring_up + ring_up + pay + "1002\npress F9\nexpect GT = 16.00\n" + pay + "1003\n"),
            "");
}

TEST(till, knows_a_way_to_pay_by_its_word) {
  shop s;
  ASSERT_EQ(s.play("open POS\nenter FEED\ngo BY:1\nenter CC\nexpect BY:1 = 2\npress F10\nexpect NV = 1002"),
            "");
  EXPECT_EQ(s.posted()[cards], 1600);
  // A way to pay that is refused must leave the former one in place, along with the amount beside
  // it. That holds for an unknown number, a misspelled word and terms that a cash customer can't
  // have.
  EXPECT_EQ(s.play("open POS\nenter HOSE\ngo NM\nenter BAKER\ngo BY:1\nenter 1\nexpect TEN:1 = 42.80\n"
                   "go BY:1\nenter 7\nmessage There is no way to pay \"7\"\nanswer\nexpect BY:1 = 1\n"
                   "go BY:1\nenter CHEKC\nmessage There is no way to pay\nanswer\nexpect BY:1 = 1\n"
                   "expect TEN:1 = 42.80\ngo BY:1\nenter NET 30\nexpect WG = 42.80\n"
                   "expect TEN:1 empty\ngo NM\nenter CASH\ngo BY:1\nenter NET 30\n"
                   "message This is a CASH customer\nanswer\nexpect TEN:1 = 42.80\nexpect BY:1 = 0"),
            "");
}

// Who names himself late, or has an item corrected, buys what was scanned before as well.
TEST(till, what_is_scanned_next_takes_no_others_place) {
  // Rake replaces the gloves in row 2, yet the feed scanned next goes behind the shovel to row 4.
  // The mulch keeps row 5 even with quantity 0, so the delivery gets row 6.
  EXPECT_EQ(shop().play("open POS\nenter HOSE | GLOVES\ngo NM\nenter BAKER\nenter 420000000372\ngo IN:2\n"
                        "enter RAKE\nenter FEED\npress F12\nenter 20\nenter MULCH\ngo QS:5\nenter 0\nenter "
                        "DELIVERY\nexpect IN:1 = HOSE\n"
                        "expect IN:2 = RAKE\nexpect IN:3 = SHOVEL\nexpect IN:4 = FEED\nexpect IN:5 = "
                        "MULCH\nexpect IN:6 = DELIVERY"),
            "");
}

TEST(till, takes_no_scanned_item_for_money) {
  EXPECT_EQ(shop().play("open POS\nenter HOSE\npress F5\ntype 420000000372\npress F10\n"
                        "message too much money\nanswer\nexpect TEN:1 = 42.80\ngo NM\nenter BAKER\n"
                        "press F12\nenter 420000000372\nmessage too much money\nanswer\n"
                        "expect WG = 42.80\nenter 420000000372\nexpect IN:2 = SHOVEL"),
            "");
}

TEST(till, charges_what_is_added_to_a_sale_on_account) {
  // This string hides the item of the same name above. The gloves add 5.35 with tax: 42.80 becomes
  // 48.15, and with 10.00 put down 38.15 stay on account.
  const std::string gloves = "go IN:2\nenter GLOVES\n";
  EXPECT_EQ(shop().play("open POS\ngo NM\nenter BAKER\nenter HOSE\npress F12\n" + gloves +
                        "expect WG = 48.15\nexpect TEN:1 empty\npress F10\nexpect NM empty\ngo NM\n"
                        "enter BAKER\nenter HOSE\ngo TEN:1\nenter 10.00\ngo BY:1\nenter LAYAWAY\n" +
                        gloves + "expect TEN:1 = 10.00\nexpect WG = 38.15"),
            "");
}

// The next sale isn't meant: it is paid in cash again.
TEST(till, charges_what_comes_instead_of_a_deleted_line_on_account) {
  const std::string deleted =
      "enter BAKER\nenter HOSE\npress F12\ngo IN:1\npress Ctrl+Delete\nexpect GT = 0.00\n";
  EXPECT_EQ(shop().play("open POS\ngo NM\n" + deleted +
                        "go IN:1\nenter RAKE\nexpect WG = 21.40\nexpect TEN:1 empty\npress F10\n"
                        "expect NM empty\ngo NM\n" +
                        deleted +
                        "press F11\nexpect NM empty\ngo NM\nenter BAKER\nenter RAKE\nexpect TEN:1 = 21.40\n"
                        // Nor is what was put down forgotten.
                        "go TEN:1\nenter 10.00\npress F12\ngo IN:1\npress Ctrl+Delete\ngo IN:1\nenter HOSE\n"
                        "expect TEN:1 = 10.00\nexpect WG = 32.80"),
            "");
}

// 30.00 were put down for 64.20, and the rest charged. He leaves the hose: the rake is 21.40.
TEST(till, gives_change_once_for_what_was_put_down) {
  // The change is 30.00 - 21.40 = 8.60. Calling the sale back to correct a description must not
  // pay it out again, hence the 0.00 at the end.
  EXPECT_EQ(shop().play("open POS\ngo NM\nenter BAKER\nenter HOSE | RAKE\ngo TEN:1\nenter 30.00\npress F12\n"
                        "go IN:1\npress Ctrl+Delete\npress F12\nexpect WG empty\npress F10\nexpect NM empty\n"
                        "point Sale 1001: change $8.60\n"
                        "go NV\nenter 1001\ngo DS:1\nenter Red\npress F10\nexpect NM empty\n"
                        "point Sale 1001: $0.00\n"),
            "");
}

TEST(till, charges_only_a_customer_who_has_an_account) {
  shop s;
  ASSERT_EQ(s.play(R"(open POS
enter FEED
press F12
message This is a CASH customer
answer
expect TEN:1 = 16.00
go NM
enter BAKER
press F12
expect WG = 16.00
expect TEN:1 empty
go TEN:1
enter 6
expect WG = 10.00
expect TR = NET 30
go WG
enter 12
expect TEN:1 = 4.00
press F10 F2
expect WG = 12.00
press F7
expect NV = 1002)"),
            "");
  auto posted = s.posted();
  // Cash and account share the 16.00: charging 12.00 leaves 4.00 in cash. The card then pays the
  // 12.00 that were charged and doesn't touch the cash.
  EXPECT_EQ(posted[drawer], 400);
  EXPECT_EQ(posted[cards], 1200);
  EXPECT_EQ(s.check(), "");
}

TEST(till, shows_what_was_paid_for_a_sale_that_was_changed_as_an_invoice) {
  EXPECT_EQ(shop().play(R"(open POS
enter RAKE
go NM
enter BAKER
press F5
enter 50.00
press F10
open NV
press F2
go BQ
enter B-7                         # the 50.00 that he gave stay
press F11
expect TEN:1 = 50.00
go NV
go QO:1
enter 3
press F11
expect TEN:1 = 64.20
go TR
enter NET 30
message move it to A/R
answer Y
press F11
expect TEN:1 empty
expect WG = 64.20)"),
            "");

  // A new shop, as this sale was paid by card. Turning it into a charge is refused while the
  // card's 42.80 stand, and lesser goods later show up as money to give back.
  shop s;
  EXPECT_EQ(s.play(R"(open POS
enter HOSE
go NM
enter BAKER
press F7
expect IN:1 empty
open NV
press F2
go TR
enter NET 30
expect CA = 42.80
go CA
press Delete Enter
press F10
message Void or adjust the card payment
answer
press F6
press F2
go TR
enter CASH                        # it doesn't lie in the drawer for that
press F11
expect CC = 1050
go IN:1
enter RAKE                        # the card has paid 42.80
press F11
expect TEN:2 = -21.40
go NV
go QS:1
enter 0                           # nothing is sold after all
press F11
expect TEN:2 = -42.80)"),
            "");
  auto posted = s.posted();
  EXPECT_EQ(posted[cards], 4280);
  // Nothing is sold in the end. The card payment stays in the books, and the same amount leaves
  // the drawer, so the two cancel out.
  EXPECT_EQ(posted[drawer], -4280);
}

// Of rakes for 64.20 and mulch he has brought the rakes back. The mulch was typed by mistake.
TEST(till, keeps_the_cash_for_a_sale_that_is_corrected_after_a_memo) {
  EXPECT_EQ(
      shop().play("open POS\ngo NM\nenter BAKER\ngo QS:1\nenter 3 | RAKE | MULCH\npress F10\n"
                  "expect NV = 1002\nopen ARMEMO\nenter BAKER\nclick Details\ngo TO\nenter 1001\n"
                  "click Sale\ngo QO:1\nenter 3 | RAKE\npress F10\nexpect NM empty\nopen POS\n"
                  "go NV\nenter 1001\ngo QS:2\npress Ctrl+Delete\nexpect TEN:1 = 64.20\nexpect WG empty"),
      "");
}

// Of 21.40 he has paid 3.00 and brought all back. Another rake was forgotten: his account is charged for it,
// as on the screen for invoices.
TEST(till, charges_the_account_for_goods_that_are_added_when_nothing_is_owed_any_more) {
  // Two rakes are 42.80, less the 3.00 he paid: 39.80. The added rake must not be asked for in
  // cash.
  EXPECT_EQ(shop().play("open POS\ngo NM\nenter BAKER | RAKE\npress F12\ngo TEN:1\nenter 3.00\npress F10\n"
                        "expect NV = 1002\nopen ARMEMO\nenter BAKER\nclick Details\ngo TO\nenter 1001\n"
                        "click Sale\ngo QO:1\nenter 1 | RAKE\npress F10\nexpect NM empty\nopen POS\n"
                        "go NV\nenter 1001\ngo IN:2\nenter RAKE\nexpect TEN:1 = 3.00\nexpect WG = 39.80"),
            "");
}

// Of 42.80 he has put down 3.00, and brings a bill of 50.00 for the rest. Or he writes a check for that.
TEST(till, gives_change_on_the_rest_of_a_sale_that_was_paid_in_part) {
  EXPECT_EQ(shop().play("open POS\ngo NM\nenter BAKER\ngo QS:1\nenter 2 | RAKE\npress F12\ngo TEN:1\n"
                        "enter 3.00\npress F10\nexpect NV = 1002\ngo NV\nenter 1001\npress F6\n"
                        "expect BY:1 = 0\nexpect TEN:2 = 39.80\nexpect BY:2 = 1\npress F5\n"
                        "expect BY:2 = 0\nenter 50.00\nexpect CD = 10.20\npress F10\nexpect NV = 1002\n"),
            "");
}

// A rake was paid in cash. Who takes a hose as well pays that by card, whether the terminal is ours or not,
// or has it charged.
TEST(till, takes_what_is_added_to_a_paid_sale_in_another_way) {
  shop s;
  const std::string sale = "go NM\nenter BAKER\nenter RAKE\npress F10\nexpect NM empty\n";
  std::string steps =
      "today 12282026\nopen POS\n" + sale + sale + sale + "press F9\ntoday 01052027\nopen POS\n";
  int number = 1001;
  // The way to pay and the invoice number advance together: 1001 is paid at the terminal, 1002 has
  // its way typed in, 1003 is charged.
  for (const char* how : {"press F7", "go BY:2\nenter 2\npress F10", "press F12 F10"})
    steps += "go NV\nenter " + std::to_string(number++) + "\ngo QS:2\nenter 1 | HOSE\n" + how +
             "\nexpect NM empty\n";
  ASSERT_EQ(s.play(steps), "");
  EXPECT_EQ(s.posted()[drawer], 3 * 21'40);
  // With a date, the sums begin on that day. The rakes were paid in December, so the January
  // drawer must stay untouched by the additions.
  EXPECT_EQ(s.posted("01012027")[drawer], 0);
  EXPECT_EQ(s.posted("01012027")[cards], 2 * 42'80);
  EXPECT_EQ(s.posted()["1100"], 42'80);
  // The second was no card after all: the drawer had that money on the day when it came.
  ASSERT_EQ(
      s.play("today 01062027\nopen POS\ngo NV\nenter 1002\ngo BY:2\nenter 0\npress F10\nexpect NM empty"),
      "");
  EXPECT_EQ(s.posted()[drawer], 3 * 21'40 + 42'80);
  EXPECT_EQ(s.posted("01012027")[drawer], 42'80);
  // The correction is made on the 6th but belongs to the 5th, when the money came. Nothing may be
  // posted to the drawer of the later day.
  EXPECT_EQ(s.posted("01062027")[drawer], 0);
}

// 42.80 lie in the drawer, and without the town's tax he would have paid 42.40.
TEST(till, leaves_the_drawer_alone_when_the_office_names_who_has_paid) {
  shop s;
  ASSERT_EQ(s.play("pass may not charge\ntoday 12302026\nopen POS\ngo QS:1\nenter 2 | RAKE\npress F10\n"
                   "expect NM empty\npress F9\ntoday 01052027\nopen NV\ngo NV\nenter 1001\ngo NM\n"
                   "enter PIKE\nexpect WG = -0.40\npress F10\nexpect NM empty"),
            "");
  EXPECT_EQ(s.posted("01012027")[drawer], 0);
  EXPECT_EQ(s.posted()["1100"], -40);
  EXPECT_EQ(s.check(), "");
}

// 20.00 were paid in December, and the rest was charged. The office finds that somebody else has bought the
// hose for cash.
TEST(till, leaves_nothing_owed_when_the_office_makes_it_a_cash_sale) {
  shop s;
  ASSERT_EQ(s.play("today 12302026\nopen POS\ngo NM\nenter BAKER\nenter HOSE\ngo TEN:1\nenter 20.00\n"
                   "press F12 F10\nexpect NM empty\npress F9\ntoday 01052027\nopen NV\ngo NV\nenter 1001\n"
                   "go NM\nenter CASH\nexpect CA = 42.80\npress F10\nexpect NM empty"),
            "");
  EXPECT_EQ(s.posted()["1100"], 0);
  // Of 42.80, 20.00 were in the drawer by December, so January gets the other 22.80 and the
  // account is cleared.
  EXPECT_EQ(s.posted("01012027")[drawer], 22'80);
}

// Of the 50.00 that were paid on two hoses, 7.20 went back with one of them. He still owes the rake.
TEST(till, asks_for_all_that_is_owed_after_change_was_given) {
  // He gave 50.00 and got 7.20 back, so 42.80 paid for the hose. With the rake the sale is 64.20
  // and 21.40 are open; reckoning with the full 50.00 would ask for just 14.20.
  EXPECT_EQ(shop().play("open POS\ngo NM\nenter BAKER\ngo QS:1\nenter 2 | HOSE\ngo TEN:1\nenter 50.00\n"
                        "press F12\ngo QS:1\nenter 1\nexpect CD = 7.20\npress F10\nexpect NM empty\n"
                        "go NV\nenter 1001\ngo QS:2\nenter 1 | RAKE\npress F10\nexpect NM empty\n"
                        "go NV\nenter 1001\npress F5\nexpect TEN:2 = 21.40"),
            "");
}

// He has paid 30.00 on two hoses, and the office has found that it was one rake: 8.60 stand on his account.
TEST(till, leaves_on_the_account_what_was_paid_too_much_when_a_quantity_is_mistyped) {
  shop s;
  ASSERT_EQ(
      s.play("pass Document is paid | Y\nopen POS\ngo NM\nenter BAKER\ngo QS:1\nenter 2 | HOSE\ngo TEN:1\n"
             "enter 30.00\npress F12 F10\nexpect NM empty\npress F9\nopen NV\ngo NV\nenter 1001\n"
             "go QO:1\nenter 1 | RAKE\npress F10\nexpect NM empty\npress F9\nopen POS\ngo NV\n"
             "enter 1001\ngo QS:1\nenter 3\ngo QS:1\nenter 1\npress F10\nexpect NM empty"),
      "");
  EXPECT_EQ(s.posted()["1100"], -8'60);
  // Typing 3 and then 1 again must not turn the 8.60 into change: all 30.00 stay in the drawer.
  EXPECT_EQ(s.posted()[drawer], 30'00);
}

// Two rakes were paid by card, and one came back. The till had taken both for cash; then the sale is voided.
TEST(till, takes_a_refund_for_what_its_sale_was_paid_with_and_tells_what_is_given_back) {
  shop s;
  const std::string filed = "press F10\nexpect NM empty\n", sale = "go NV\nenter 1001\n";
  ASSERT_EQ(s.play("today 12302026\nopen POS\ngo QS:1\nenter 2 | RAKE\n" + filed + "today 12312026\n" + sale +
                   "go QS:1\nenter 1\n" + filed + "today 01052027\n" + sale + "go BY:1\nenter 2\n" + filed),
            "");
  EXPECT_EQ(s.posted()[drawer], 0);
  EXPECT_EQ(s.posted("12312026")[drawer], 0);
  EXPECT_EQ(s.posted()[cards], 21'40);
  // Purchase and refund both move from cash to card, each on its own day: 42.80 on the 30th and
  // -21.40 on the 31st. The refund must not move to January, when the correction was made.
  EXPECT_EQ(s.posted("12312026")[cards], -21'40);
  EXPECT_EQ(
      s.play("open POS\n" + sale + "press F8\nmessage Document is paid\nanswer Y\nmessage Void\nanswer V\n" +
             "point Sale 1001 undone: refund $21.40\n"),
      "");
}

// Other screens use the keys of "Check" and "Drawer" to begin anew and to search.
TEST(till, looks_up_an_item_whichever_way_it_is_paid) {
  // The item is typed without Enter, so F6 and F4 have to take it over before they do their own
  // work. The refused drawer must not lose it either.
  EXPECT_EQ(shop().play("pass Abandon | Y\nopen POS\ntype RAKE\npress F6\nexpect TEN:1 = 21.40\nexpect BY:1 "
                        "= 1\npress F10\n"
                        "expect NV = 1002\ntype HOSE\npress F4\nmessage There is no cash drawer\nanswer\n"
                        "expect QS:1 = 1\ngo NV\nenter 1001\ngo QS:1\npress Ctrl+A\ntype 3\npress F4\n"
                        "message There is no cash drawer\nanswer\nexpect AM:1 = 60.00\nexpect @ = Change:"),
            "");
}

TEST(till, tells_before_it_deletes_a_sale_that_a_drawer_was_counted_with) {
  EXPECT_EQ(
      shop().play("today 12302026\nopen POS\nenter HOSE\npress F10\nexpect NM empty\ntoday 01052027\n"
                  "go NV\nenter 1001\npress F8\nmessage Document is paid\nanswer Y\nmessage Void\nanswer D\n"
                  "message counted in the drawer of 12/30/26\nanswer N\nexpect NM = CASH"),
      "");
}

// Its amounts stand there without a sign.
TEST(till, takes_no_money_for_a_credit_memo) {
  shop s;
  EXPECT_EQ(s.play("open ARMEMO\nenter BAKER | | 1 | RAKE\npress F10\nexpect NM empty\npress F9\nopen POS\n"
                   "go NV\nenter 1001\nexpect GT = 21.40\npoint Credit memo\npress F5 F10\nexpect NM empty\n"
                   "point Sale 1001: refund $21.40\n"),
            "");
  // The memo shows 21.40 without a sign, but the money goes out, so the drawer has to fall.
  EXPECT_EQ(s.posted()[drawer], -21'40);
}

// 107.00, of which he has sent 57.00.
TEST(till, collects_only_what_is_still_open_of_an_invoice) {
  shop s;
  const std::string of_invoice = "expect NV = 1004\ngo NV\nenter ", open = "expect GT = 107.00\n";
  std::string steps;
  // Three like invoices, five rakes for 107.00 with 57.00 received, leave 50.00 open on each, to
  // be collected in different ways below.
  for (const char* number : {"1001", "1002", "1003"})
    steps +=
        "open NV\nenter BAKER\ngo QO:1\nenter 5 | RAKE\npress F10\nexpect NM empty\nopen CR\nenter BAKER\n"
        "go NV:1\nenter " +
        std::string(number) + "\ngo AM:1\nenter 57.00\npress F10\nexpect NM empty\nclose\nclose\n";
  ASSERT_EQ(
      s.play(steps + "open NV\n" + of_invoice + "1001\n" + open + "press Ctrl+F5\n" + of_invoice +
             "1001\nexpect DS:2 = Paid $50.00 TEST\nexpect PD = 107.00\ngo QO:1\nenter 6\npress F10\n" +
             of_invoice + "1001\nexpect PD = 107.00\npress Shift+F11\n" + of_invoice +
             "1001\nexpect CA = 71.40\nexpect PD = 128.40\npress F9\nopen POS\n" + of_invoice + "1002\n" +
             open + "press F7\n" + of_invoice + "1002\nexpect TEN = 50.00\ngo NV\nenter 1003\n" + open +
             "press F5\nexpect TEN = 50.00\nenter 60.00\nexpect WG = 57.00\ngo QS:1\nenter 6\nexpect TEN = "
             "71.40\n" +
             "expect WG = 57.00\n" +
             "press F10\nexpect NV = 1004\npress F9\n"
             // And one who puts down 20.00 in cash
             "open NV\nenter BAKER\ngo QO:1\nenter 5 | RAKE\ngo CA\nenter 20.00\npress Ctrl+F5\n"
             "expect NV = 1005\n"),
      "");
  auto posted = s.posted();
  // 1001 brings 50.00 and, with a sixth rake, 21.40 more; 1002 brings 50.00; the last invoice
  // brings 107.00 - 20.00 = 87.00.
  EXPECT_EQ(posted[cards], 7140 + 5000 + 8700);
  // 1003 with a sixth rake is 128.40, less the 57.00 received: 71.40 in cash. The 20.00 were put
  // down on the last invoice.
  EXPECT_EQ(posted[drawer], 7140 + 2000);
  EXPECT_EQ(s.check(), "");
}

TEST(till, names_the_charge_of_a_station_that_died_until_somebody_has_seen_to_it) {
  shop s;
  ASSERT_EQ(s.play("open POS\nenter FEED\npress F7\nexpect NV = 1002"), "");
  const int db = s.open();
  const mlDMA rake = get::find_exact(T_ITEM, 1, "RAKE");  // without which the sale can't be filed
  // Holding the rake's record stops the other station between the approval of its card and the
  // filing of its sale, which is where it has to die.
  ASSERT_TRUE(rcdlok(db, rake));
  dying_station station(s, "sign on ANNA secret\nopen POS\nenter RAKE\npress F7\nwait 60000\n");
  // Looks every 10 milliseconds whether a note of a card payment has got its reference, which
  // means that the charge was approved. Should the station end early, the check inside stops a
  // wait that would have no end.
  for (bool approved = false; !approved; usleep(10'000)) {
    ASSERT_TRUE(station.lives());
    for_each_record(db, card_payment::table, [&](const record_buffer* note) {
      approved = !text_in(note, card_payment::text::reference).empty();
    });
  }
  EXPECT_EQ(s.check(), "") << "its station is still at work";
  // The station must die before the record is released. In the other order it could still file its
  // sale, and no charge would be left without an invoice.
  station.die();
  rcdunlok(db, rake);

  // The question comes anew whenever the till is opened. Declining it, or giving no password after
  // a yes, settles nothing, so the check must still name the charge.
  const std::string asked = "open POS\nmessage PURCHASE $21.40, approved as TEST1\nanswer ";
  ASSERT_EQ(s.play(asked + "N\npress F9\n" + asked + "Y\nmessage supervisor password\nanswer"), "");
  EXPECT_NE(s.check().find("A card payment has no invoice: PURCHASE $21.40"), std::string::npos);
  // With the supervisor's password the charge is settled. The till is opened once more to show
  // that it no longer asks.
  ASSERT_EQ(s.play(asked + "Y\nmessage supervisor password\nanswer boss\npress F9\nopen POS\nenter"), "");
  EXPECT_EQ(s.check(), "");
}

}

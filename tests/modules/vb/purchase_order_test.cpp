// Purchase orders, and the invoices that receive them.
#include "tables/ap.h"
#include "tables/bq.h"
#include "tables/inventoryaux.h"
#include "tables/job.h"
#include "tables/memorize.h"
#include "tables/vb.h"
#include "tests/fixtures/invoices.h"

namespace {

using namespace std::string_literals;
using numbers = std::vector<std::string>;

// Each test plays scripts of keystrokes and expectations against the screens of one company.
// company.play gives back an empty text when a script went as expected, and the tests then read
// the records themselves to see what orders, items, stock and accounts hold. The helpers here
// either build script pieces to be joined with +, or read one record by its number. Scripts count
// on the numbering: the first order filed in a test is 3001 and the next 3002, and the first bill
// is 6001, so filing another document earlier shifts the numbers that follow.
struct purchase_order : invoice {
  // 250.00 of hoses, 870.00 of mowers and 30.00 for somebody who sets them up.
  const std::string ordered =
      "open BQ\nenter IRONWOOD | 10 | HOSE\ngo UC:1\nenter 25.00\ngo QO:2\nenter 3 | MOWER\ngo UC:2\nenter "
      "290.00\n"
      "go DS:3\nenter Setup | 30.00\nexpect GT = 1150.00\nexpect BQ = 3001\n" +
      filed;

  // Builds the script of a bill that takes in a given quantity on the first line of an order.
  // Other lines keep what the order brings, so an order for 10 hoses and 5 shovels received with
  // "4" gets 4 hoses and 5 shovels. The invoice number may be empty, for goods that come before
  // their bill.
  static std::string received(const char* order, const char* invoice, const char* quantity) {
    return "open VB\nenter IRONWOOD | "s + invoice + "\ngo BQ\nenter " + order + "\ngo QR:1\nenter " +
           quantity + "\n" + filed;
  }
  // Builds the script that finds a filed bill by its vendor's invoice number and undoes it with V.
  // Waiting for Select: first makes sure that the bill was found, and Add: at the end that the
  // screen is ready for the next document.
  static std::string gone(const char* invoice) {
    return "open VB\ngo VI\nenter "s + invoice + "\nexpect @ = Select:\n" + undone("V") + "expect @ = Add:\n";
  }
  // Follows the order addresses kept in the item's record and gives the number of each order, in
  // the order of that list. A closed order is expected to be missing here, and to come back when
  // it opens again.
  numbers listed_by(const char* item) const {
    const record_ptr r = read(T_ITEM, item);
    numbers found;
    // Occurrences count from 1, so the last one is included. With no orders the loop doesn't run
    // and the result equals numbers{}.
    for (int n = 1; n <= occ_count_values(r.get(), inventory::value::purchase_orders); ++n)
      found.push_back(
          text_in(read_of(db, T_BQ, occ_value(r.get(), inventory::value::purchase_orders, n)).get(), 1));
    return found;
  }
  // Gives what each line still waits for, as text. Lines that have come in full stay in the result
  // as "0", so the place in the vector is the line's place on the order: {"4", "0", "0"} has only
  // its first line open.
  numbers open_lines(const char* order) const {
    const record_ptr r = read(T_BQ, order);
    numbers open;
    for (int line = 1; line <= occ_count(r.get(), bq::text::open); ++line)
      open.push_back(text_in(r.get(), bq::text::open, line));
    return open;
  }
  // Gives the whole flags word. Compare it with == to rule out other flags, or mask it with & to
  // ask for one.
  std::int64_t flags_of(const char* order) const {
    return fixed_int(read(T_BQ, order).get(), bq::fixed::flags);
  }
  // Gives the value of an item's stock in hundredths. The item may be worth something before the
  // script, so take it before and after and compare the difference.
  amount worth(const char* item) const { return stock_value(read(T_ITEM, item).get()); }
};

}

TEST_F(purchase_order, keeps_the_cost_and_words_that_were_typed_before_the_item) {
  // The line exists with quantity, words and cost before any item is named. RAKE must fill in only
  // what is still missing: 3 at the typed 9.99 are 29.97, where the usual cost of 12.00 would make
  // 36.00.
  EXPECT_EQ(company.play("open BQ\nenter IRONWOOD\ngo QO:1\nenter 3\ngo DS:1\nenter Red rakes\ngo UC:1\n"
                         "enter 9.99\ngo IN:1\nenter RAKE\nexpect DS:1 = Red rakes\nexpect GT = 29.97\n"),
            "");
}

// The second text has taken the wrong account from the first.
TEST_F(purchase_order, takes_the_right_account_to_all_its_texts_when_the_bill_puts_it_right) {
  // AC:2 shows 5030 without having been typed. Since it was only taken over from the line above,
  // the bill must move it along when AC:1 becomes 6010.
  EXPECT_EQ(company.play("open BQ\nenter IRONWOOD\ngo DS:1\nenter Mending\ngo UC:1\nenter 100\ngo AC:1\n"
                         "enter 5030\ngo DS:2\nenter Painting\ngo UC:2\nenter 40\nexpect AC:2 = 5030\n" +
                         filed + "open VB\nenter IRONWOOD | 77\ngo BQ\nenter 3001\ngo AC:1\nenter 6010\n" +
                         "expect AC:2 = 6010\n" + filed),
            "");
}

// Rakes were deleted on the bill by mistake.
TEST_F(purchase_order, tells_its_bill_what_an_item_costs_that_is_typed_anew) {
  const std::string typed_anew =
      "go IN:1\npress Ctrl+Delete\ngo QO:2\nenter 5 | RAKE\nexpect UP:2 = 4.4000\n";
  // The steps are played on the new bill and again after filing. By then the hoses stand first, so
  // the second round deletes those and types more rakes below the rakes that are left. The shovel
  // at the end has its price typed before its item and keeps 7.00.
  EXPECT_EQ(
      company.play("pass contains backordered\nopen BQ\nenter IRONWOOD\ngo QO:1\nenter 5 | RAKE\n"
                   "go UC:1\nenter 4.40\ngo QO:2\nenter 2 | HOSE\n" +
                   filed + "open VB\nenter IRONWOOD | IW-1\ngo BQ\nenter 3001\n" + typed_anew + filed +
                   "press F2\n" + typed_anew +
                   "go QO:3\nenter 1\ngo UP:3\nenter 7.00\ngo IN:3\nenter SHOVEL\nexpect UP:3 = 7.0000\n"),
      "");
}

TEST_F(purchase_order, is_open_until_its_goods_have_come) {
  // The order is brought back with F2 and its quantity raised and lowered again before anything
  // has come. ND:1 must follow QO:1 both ways, to 12 and back to 10, or the receipts below would
  // start from a wrong remainder.
  ASSERT_EQ(company.play(ordered +
                         "press F2\nexpect ND:1 = 10\nexpect XC:2 = 870.00\nexpect GT = 1150.00\n"
                         "go QO:1\nenter 12\nexpect ND:1 = 12\ngo QO:1\nenter 10\n" +
                         filed),
            "");
  // Filing an order posts nothing to the accounts, yet the item already lists it.
  EXPECT_EQ(accounts(), figures{});
  EXPECT_EQ(listed_by("HOSE"), numbers{"3001"});

  // 100.00 of freight by weight: 6 * 12 and 3 * 72 pounds, and 2 for the setup.
  ASSERT_EQ(
      company.play(
          "open RECEIVER\nenter IRONWOOD\ngo BQ\ntype *\npress Enter\nexpect screen VB SERIAL\n"
          "enter M2001 TO M2003\npress F10\nexpect BQ = 3001\nexpect QR:4 = 1\nexpect IN:4 = MOWER.M2003\n"
          "go VI\nenter IW-1\ngo QR:1\nenter 6\nexpect AM:1 = 150.00\ngo FA\nenter 100.00\nclick Spread\n"
          "expect AD:1 = 24.82\nexpect AD:4 = 24.82\nexpect AD:5 = 0.72\nexpect WG = 1150.00\npress F10\n" +
          told("contains backordered") + "expect @ = Add:"),
      "");
  // The weights are 72 + 216 + 2 = 290. A share of 72 is 24.827, cut to 24.82, and the last line
  // takes what is left of the freight: 100.00 - 4 * 24.82 = 0.72. So 1230 gets 150.00 + 24.82,
  // 1240 gets 870.00 + 3 * 24.82 and 5040 gets 30.00 + 0.72, which together make the 1150.00 owed
  // in 2010.
  EXPECT_EQ(accounts(), (figures{{"1230", 174'82}, {"1240", 944'46}, {"2010", -1150'00}, {"5040", 30'72}}));
  EXPECT_EQ(stock(), (figures{{"HOSE", 6'0000}, {"MOWER", 3'0000}}));
  // The serial numbers have split the mowers into three lines on the bill, while the order still
  // has one. The three pieces must be added up against that one line.
  EXPECT_EQ(open_lines("3001"), (numbers{"4", "0", "0"}));
  // Compared as a whole, so that closed can't be set beside the two expected flags.
  EXPECT_EQ(flags_of("3001"), bq::flags::backordered | bq::flags::refiled);
  // Each serial number has its own record with a quantity of one, in four decimals.
  EXPECT_EQ(fixed_int(read(T_AUX, "M2002").get(), inventoryaux::fixed::quantity), 1'0000);

  // The second bill is offered only the remainder: 4 hoses, 10 less the 6 that came, and no
  // mowers. At 25.00 that makes 100.00.
  ASSERT_EQ(
      company.play("open VB\nenter IRONWOOD | IW-2\ngo BQ\nenter 3001\nexpect QR:1 = 4\nexpect QR:2 = 0\n"
                   "expect WG = 100.00\n" +
                   filed),
      "");
  EXPECT_EQ(open_lines("3001"), (numbers{"0", "0", "0"}));
  EXPECT_TRUE(flags_of("3001") & bq::flags::closed);
  EXPECT_EQ(listed_by("HOSE"), numbers{});

  // Undoing the second bill must take back just its own 4 hoses, open the order again and put it
  // back on the item's list. The 6 of the first bill still count.
  ASSERT_EQ(
      company.play("open VB\ngo VI\nenter IW-2\nexpect @ = Select:\n" + undone("V") + "expect @ = Add:"), "");
  EXPECT_EQ(open_lines("3001"), (numbers{"4", "0", "0"}));
  EXPECT_EQ(listed_by("HOSE"), numbers{"3001"});
  EXPECT_FALSE(flags_of("3001") & bq::flags::closed);
  // With the first bill undone as well nothing has come. This one is found by its own number,
  // 6001, and undone with D instead of V.
  ASSERT_EQ(company.play("open VB\ngo VB\nenter 6001\nexpect IN:2 = MOWER.M2001\n" + undone("D") +
                         "expect @ = Add:"),
            "");
  // Accounts and items that are back at nothing don't appear in the figures, so both must equal an
  // empty set.
  EXPECT_EQ(std::pair(accounts(), stock()), std::pair(figures{}, figures{}));
  EXPECT_EQ(open_lines("3001"), (numbers{"10", "3", "1"}));
  // The date of the last receipt must go as well when no receipt is left.
  EXPECT_EQ(fixed_int(read(T_BQ, "3001").get(), bq::fixed::last_receipt), 0);
}

TEST_F(purchase_order, that_is_cut_below_what_has_come_is_closed) {
  const std::string shown = "open BQ\npress F2\ngo QO:1\n";
  // 6 of 10 have come when the order is cut to 4. The remainder stops at 0 and doesn't become -2,
  // and an order with nothing left to wait for is closed and leaves the item's list.
  ASSERT_EQ(company.play("open BQ\nenter IRONWOOD | 10 | HOSE\ngo UC:1\nenter 25.00\n" + filed +
                         "open VB\nenter IRONWOOD | IW-1\ngo BQ\nenter 3001\ngo QR:1\nenter 6\npress F10\n" +
                         told("contains backordered") + "expect @ = Add:\n" + shown + "enter 4\n" + filed),
            "");
  EXPECT_EQ(open_lines("3001"), numbers{"0"});
  EXPECT_TRUE(flags_of("3001") & bq::flags::closed);
  EXPECT_EQ(listed_by("HOSE"), numbers{});
  // The 6 pieces are still remembered after the cut: raised to 9, the order waits for 9 - 6 = 3
  // and is open and listed again.
  ASSERT_EQ(company.play(shown + "enter 9\nexpect ND:1 = 3\n" + filed), "");
  EXPECT_FALSE(flags_of("3001") & bq::flags::closed);
  EXPECT_EQ(listed_by("HOSE"), numbers{"3001"});
}

// No cost of four decimals makes it: 30,000 for 0.0334 are 1,002.00.
TEST_F(purchase_order, comes_to_the_amount_that_was_typed) {
  const std::string order = "open BQ\ngo BQ\nenter 3001\n";
  // The typed 1000.00 has to be kept beside the rounded cost, since 0.0333 would make 999.00. It
  // is looked at after the order is read back, after it is filed again with only OB changed, and
  // on the bill, because each of these could work it out anew from the cost.
  ASSERT_EQ(company.play("open BQ\nenter IRONWOOD | 30000 | HOSE\ngo XC:1\nenter 1000.00\n" + filed + order +
                         "expect XC:1 = 1000.00\nexpect GT = 1000.00\nclick Details\ngo OB\nenter Hank\n"
                         "go OB\nenter Anna\nexpect OB = Anna\n" +
                         filed + order +
                         "expect GT = 1000.00\nopen VB\nenter IRONWOOD | IW-1\ngo BQ\nenter 3001\n"
                         "expect WG = 1000.00\n" +
                         filed),
            "");
  EXPECT_EQ(accounts(), (figures{{"1230", 1000'00}, {"2010", -1000'00}}));
  // The typed amount holds only for the quantity it was typed for. With 60000 pieces the rounded
  // cost counts: 60000 * 0.0334 = 2004.00.
  EXPECT_EQ(company.play(order + "go QO:1\nenter 60000\nexpect XC:1 = 2004.00\n" + filed + order +
                         "expect GT = 2004.00\n"),
            "");
}

// Nobody knows yet what it costs.
TEST_F(purchase_order, without_a_cost_makes_the_bill_that_its_item_would_make_there) {
  // The first bill gets its line from the order, and the second has the same item typed directly.
  // Both must end with the same price.
  ASSERT_EQ(company.play("open BQ\nenter IRONWOOD | 1 | MISC\n" + filed +
                         "open VB\nenter IRONWOOD | IW-1\ngo BQ\nenter 3001\n" + filed +
                         "enter IRONWOOD | IW-2 | 1 | MISC\n" + filed),
            "");
  // A set keeps equal prices once, so a single "0" proves it for both bills.
  std::set<std::string> prices;
  for (const mlDMA at : all(T_VB)) prices.insert(text_in(read_of(db, T_VB, at).get(), vb::text::unit_price));
  EXPECT_EQ(prices, std::set<std::string>{"0"});
}

// A hose usually costs 24.00, and a rake 12.00.
TEST_F(purchase_order, costs_what_was_agreed_when_mistyped_items_are_put_right) {
  // For a moment both lines say RAKE, so the item alone can't tell which cost belongs where. Each
  // line must come back to its own: 9.33 for the hoses, not 24.00, with 7 * 9.33 = 65.31, and 5.55
  // for the shovels.
  EXPECT_EQ(
      company.play("open BQ\nenter IRONWOOD | 7 | HOSE\ngo UC:1\nenter 9.33\ngo QO:2\nenter 3 | SHOVEL\n"
                   "go UC:2\nenter 5.55\n" +
                   filed +
                   "press F2\ngo IN:1\nenter RAKE\nexpect UC:1 = 9.3300\ngo IN:2\nenter RAKE\n"
                   "go IN:1\nenter HOSE\ngo IN:2\nenter SHOVEL\n"
                   "expect UC:1 = 9.3300\nexpect XC:1 = 65.31\nexpect UC:2 = 5.5500\n"),
      "");
}

TEST_F(purchase_order, keeps_what_was_typed_beside_a_wrong_vendor_or_item) {
  EXPECT_EQ(
      company.play("open BQ\nenter HOLLIS\ngo ST\nenter HOME\ngo QO:1\nenter 7 | HOSE\ngo DS:1\n"
                   "press Ctrl+A\nenter For the yard\ngo AC:1\nenter 5300\ngo QO:2\nenter 1 | DELIVERY\n" +
                   filed +
                   "press F2\ngo NM\nenter IRONWOOD\nexpect ST = HOME\ngo IN:1\nenter RAKE\n"
                   "expect DS:1 = For the yard\nexpect AC:1 = 5300\nexpect UC:1 = 12.0000\n"
                   "go IN:2\nenter GLOVES\nexpect DS:2 = Canvas gloves\nexpect AC:2 = 1230\n"
                   "go AC:2\nenter 1230.20\ngo IN:2\nenter MULCH\nexpect AC:2 = 1220.20\n"
                   "go IN:2\nenter DELIVERY\nexpect AC:2 = 5040.20\n"),
      "");
}

// A hose cost 24.00 when it was ordered.
TEST_F(purchase_order, brings_the_cost_of_the_right_item_also_when_the_wrong_one_has_another_by_now) {
  // The bill at 25.00 changes what a hose costs now, so the 24.00 on the order no longer matches
  // the item. That difference must not pass for a typed cost, or the rakes would keep 24.00
  // instead of getting 12.00.
  EXPECT_EQ(company.play("open BQ\nenter IRONWOOD | 10 | HOSE\n" + filed +
                         "open VB\nenter IRONWOOD | IW-1\ngo QO:1\nenter 1 | HOSE\ngo UP:1\nenter 25.00\n" +
                         filed + "open BQ\ngo BQ\nenter 3001\ngo IN:1\nenter RAKE\nexpect UC:1 = 12.0000\n"),
            "");
}

TEST_F(purchase_order, stays_with_a_job_that_is_named_alone) {
  // The job is written straight into its table, without a screen, so that the script can name it.
  record_ptr job(rcalc(db, get_global_record()->tables[T_JOB][db].number));
  occ_put_text(job.get(), job::text::number, 1, "BARN");
  rcwrtd(db, job);
  const std::string shown = "press F2\nexpect AC:1 = 5040+BARN\n";
  // Only +BARN is typed, and the line supplies 5040 in front of it. The same check runs before and
  // after the order is changed and filed again, since refiling must not drop the job.
  EXPECT_EQ(company.play("open BQ\nenter IRONWOOD\ngo DS:1\nenter Planks | 10.00\ngo AC:1\nenter +BARN\n" +
                         filed + shown + "go QO:1\nenter 6\n" + filed + shown),
            "");
}

TEST_F(purchase_order, may_cost_more_than_a_million_a_piece) {
  // An empty NM after F10 shows that the document was filed and the form cleared. The bill is then
  // given a price below a million, so that the large amount must make room for the smaller one.
  ASSERT_EQ(company.play("open BQ\nenter IRONWOOD\ngo DS:1\nenter Harvester | 1182137.43\n"
                         "expect GT = 1182137.43\npress F10\nexpect NM empty\nclose\n"
                         "open VB\nenter IRONWOOD | IW-1\ngo BQ\nenter 3001\nexpect WG = 1182137.43\n"
                         "go UP:1\nenter 182137.43\nexpect WG = 182137.43\npress F10\nexpect NM empty"),
            "");
}

// Gloves were ordered as hoses at 2.50, and have come.
TEST_F(purchase_order, with_a_wrong_item_tells_what_the_right_one_costs_on_its_bill) {
  // The order still says hoses, so a search for gloves on it finds nothing. The agreed 2.50 has to
  // be found through the line the bill came from: 10 * 2.50 = 25.00.
  EXPECT_EQ(company.play("open BQ\nenter IRONWOOD | 10 | HOSE\ngo UC:1\nenter 2.50\n" + filed +
                         "open VB\nenter IRONWOOD | IW-1\ngo BQ\nenter 3001\n" + filed +
                         "press F2\ngo IN:1\nenter GLOVES\nexpect WG = 25.00"),
            "");
}

// Rakes are ordered for the yard, and hoses twice by mistake: shovels are meant on the first line. The bill
// is put right before the order.
TEST_F(purchase_order, with_a_wrong_item_tells_what_else_was_agreed_for_the_right_one_on_its_bill) {
  EXPECT_EQ(
      company.play("open BQ\nenter IRONWOOD | 10 | HOSE\ngo AC:1\nenter 5040\ngo QO:2\n"
                   "enter 5 | RAKE\ngo UC:2\nenter 9.00\ngo QO:3\nenter 2 | SHOVEL\n" +
                   filed + "pass lies in the stock | Y\nopen VB\nenter IRONWOOD | IW-1\ngo BQ\nenter 3001\n" +
                   filed +
                   "press F2\ngo IN:1\nenter RAKE\nexpect AC:1 = 5040\nexpect UP:1 = 12.0000\n"
                   "go IN:3\nenter HOSE\nexpect AC:3 = 1230\ngo AC:3\nenter 5040\ngo IN:3\n"
                   "enter GLOVES\ngo IN:3\nenter SHOVEL\nexpect AC:3 = 5040\n"),
      "");
}

// Two clerks have unpacked the same boxes.
TEST_F(purchase_order, isnt_received_twice_unasked) {
  const std::string ten = "open VB\nenter IRONWOOD\ngo BQ\nenter 3001\nexpect QR:1 = 10\n";
  // Both bills are opened and offered ten hoses before either is filed. The second is filed, and
  // F9 leads back to the first, whose offer is out of date by then. Answering N to the warning
  // keeps it out of the books.
  ASSERT_EQ(company.play("open BQ\nenter IRONWOOD | 10 | HOSE\ngo UC:1\nenter 25.00\n" + filed + ten + ten +
                         filed + "press F9\nexpect NM = IRONWOOD\npress F10\n" +
                         told("Order 3001 has been completed since", "N") + "pass Abandon | Y\npress F9"),
            "");
  // Ten pieces, not twenty: the abandoned bill has left no trace in the stock.
  EXPECT_EQ(stock(), (figures{{"HOSE", 10 * quantity_one}}));
}

TEST_F(purchase_order, tells_whoever_enters_the_bill_for_goods_that_have_come_before) {
  // The goods are taken in without an invoice number, as the empty second argument shows. When the
  // bill for them arrives and names the same order, the clerk must hear that nothing is left to
  // receive.
  EXPECT_EQ(
      company.play("open BQ\nenter IRONWOOD | 10 | HOSE\n" + filed + "close\n" + received("3001", "", "10") +
                   "enter IRONWOOD | A-2\ngo BQ\nenter 3001\nmessage All of it has been received\n"),
      "");
}

TEST_F(purchase_order, that_was_deleted_meanwhile_isnt_received_unasked) {
  // The order is deleted from a second screen while the bill that names it is still open. Filing
  // must notice this, and after N the bill still shows its 10 pieces, so no typing is lost.
  EXPECT_EQ(
      company.play("open BQ\nenter IRONWOOD | 10 | HOSE\ngo UC:1\nenter 25.00\n" + filed +
                   "open VB\nenter IRONWOOD\ngo BQ\nenter 3001\nopen BQ\ngo BQ\nenter 3001\npress F8\n" +
                   told("elete", "D") + "press F9\npress F10\n" + told("Order 3001 has been deleted", "N") +
                   "expect QR:1 = 10\n"),
      "");
}

// The vendor has raised his price while his invoice was typed.
TEST_F(purchase_order, brings_what_it_says_now_when_it_is_named_again) {
  EXPECT_EQ(
      company.play("open BQ\nenter IRONWOOD | 10 | HOSE\ngo UC:1\nenter 25.00\n" + filed +
                   "open VB\nenter IRONWOOD\ngo BQ\nenter 3001\nopen BQ\ngo BQ\nenter 3001\ngo QO:1\n" +
                   "enter 12 | RAKE\ngo UC:1\nenter 26.00\n" + filed + "press F9\npress F10\n" +
                   told("Order 3001 has been changed", "N") +
                   "go BQ\nenter 3001\nexpect QR:1 = 12\nexpect IN:1 = RAKE\nexpect UP:1 = 26.0000\n" +
                   "go DS:2\nenter Carriage\ngo AM:2\nenter 5.00\n"  // is added to the bill
                   "open BQ\ngo BQ\nenter 3001\ngo IN:1\nenter HOSE\ngo UC:1\nenter 26.00\n" +
                   filed + "press F9\npress F10\n" + told("Order 3001 has been changed", "N") +
                   "go BQ\nenter 3001\nexpect IN:1 = HOSE\nexpect AM:2 = 5.00\nexpect AM:3 empty\n" + filed),
      "");
}

// 8 and 8 of 10 have come, then 1 and 8.
TEST_F(purchase_order, isnt_open_for_what_another_invoice_has_brought_too_many) {
  const std::string receive = "go BQ\nenter 3001\ngo QR:1\nenter 8\n" + filed,
                    first = "open VB\ngo VI\nenter IW-1\nexpect @ = Select:\n";
  // The last steps only rename the first bill to IW-3 and file it again. Its own 8 are taken off
  // and put back meanwhile, and the 6 too many from the other bill must not open the order or push
  // the remainder below 0.
  ASSERT_EQ(
      company.play("open BQ\nenter IRONWOOD | 10 | HOSE\ngo UC:1\nenter 25.00\n" + filed +
                   "pass contains backordered\nopen VB\nenter IRONWOOD | IW-1\n" + receive +
                   "open VB\nenter IRONWOOD | IW-2\n" + receive + first + "go VI\nenter IW-3\n" + filed),
      "");
  EXPECT_EQ(open_lines("3001"), numbers{"0"});
  EXPECT_TRUE(flags_of("3001") & bq::flags::closed);
  // With the first bill corrected to 1, 1 + 8 = 9 of 10 have come. The order waits for 1, not for
  // the 7 by which the bill was reduced.
  ASSERT_EQ(company.play("pass contains backordered\nopen VB\ngo VI\nenter IW-3\nexpect @ = Select:\n"
                         "go QR:1\nenter 1\n" +
                         filed),
            "");
  EXPECT_EQ(open_lines("3001"), numbers{"1"});
}

// Ten came twice. Of 8 and 8, the first goes back.
TEST_F(purchase_order, is_open_again_only_for_what_no_other_invoice_has_brought) {
  const std::string order = "open BQ\nenter IRONWOOD | 10 | HOSE\ngo UC:1\nenter 25.00\n" + filed;
  // Order 3001 got 10 and 10 and loses the first, so the other ten still fill it. Order 3002 got 8
  // and 8 and loses the first, which leaves 10 - 8 = 2 to come. Adding the undone quantity back to
  // the remainder would give 10 and 8.
  ASSERT_EQ(company.play("pass contains backordered\n" + order + order + received("3001", "A-1", "10") +
                         received("3001", "A-2", "10") + gone("A-1") + received("3002", "B-1", "8") +
                         received("3002", "B-2", "8") + gone("B-1")),
            "");
  EXPECT_EQ(open_lines("3001"), numbers{"0"});
  EXPECT_TRUE(flags_of("3001") & bq::flags::closed);
  EXPECT_EQ(open_lines("3002"), numbers{"2"});
  EXPECT_EQ(listed_by("HOSE"), numbers{"3002"});

  // What came too many counts when more is ordered.
  ASSERT_EQ(company.play(received("3001", "A-3", "3") +
                         "open BQ\ngo BQ\nenter 3001\ngo QO:1\nenter 15\nexpect ND:1 = 2\n" + filed),
            "");
  EXPECT_EQ(open_lines("3001"), numbers{"2"});
}

// What has gone back was bought elsewhere since.
TEST_F(purchase_order, is_received_twice_by_a_bill_that_comes_back_only_when_the_clerk_wants_that) {
  const std::string first = "open VB\ngo VI\nenter IW-1\nexpect @ = Select:\n";
  // The first restore fits, since 4 of 10 have come and 6 return. After IW-3 has brought the
  // missing 6 the same restore would bring them twice, so the program asks first, and N leaves the
  // bill undone on the screen.
  ASSERT_EQ(
      company.play("pass contains backordered\nopen BQ\nenter IRONWOOD | 10 | HOSE\ngo UC:1\nenter 25.00\n" +
                   filed + received("3001", "IW-1", "6") + gone("IW-1") + received("3001", "IW-2", "4") +
                   first + undone("U") + "expect @ = Add:\n" + gone("IW-1") + received("3001", "IW-3", "6") +
                   first + undone("U") + told("Order 3001 waits for less", "N") + "expect VI = IW-1\n"),
      "");
  EXPECT_EQ(stock(), (figures{{"HOSE", 10 * quantity_one}}));
}

TEST_F(purchase_order, waits_for_all_of_a_copied_line) {
  // Ctrl+G copies a line of which 4 of 10 have come. The copy must start with its whole 10 open
  // and not take over the 6. Later the 4 that go back belong to the first line alone.
  ASSERT_EQ(
      company.play("pass contains backordered\nopen BQ\nenter IRONWOOD | 10 | HOSE\ngo UC:1\nenter 25.00\n" +
                   filed + received("3001", "A-1", "4") +
                   "open BQ\ngo BQ\nenter 3001\ngo QO:1\npress Ctrl+G\nexpect QO:2 = 10\n" + filed),
      "");
  EXPECT_EQ(open_lines("3001"), (numbers{"6", "10"}));
  ASSERT_EQ(company.play(gone("A-1")), "");
  EXPECT_EQ(open_lines("3001"), (numbers{"10", "10"}));
}

// On the invoice the second of two kinds of hose is called otherwise, and so is the paint. The setup hasn't
// come; what is charged for handling wasn't ordered.
TEST_F(purchase_order, receives_what_has_another_description) {
  // Builds the steps that replace a line's words. The item has filled them in already, so they are
  // wiped with Backspace before the new ones are typed.
  const auto named = [](const char* line, const char* text) {
    return "go DS:"s + line + "\npress Backspace x30\nenter " + text + "\n";
  };
  ASSERT_EQ(
      company.play("pass contains backordered\nopen BQ\nenter IRONWOOD | 10 | HOSE\ngo UC:1\nenter 25.00\n" +
                   named("1", "Green") + "go QO:2\nenter 5 | HOSE\ngo UC:2\nenter 22.00\n" +
                   named("2", "Red") + "go DS:3\nenter Paint | 12.00\ngo DS:4\nenter Setup | 30.00\n" +
                   filed + "open VB\nenter IRONWOOD | IW-1\ngo BQ\nenter 3001\n" + named("2", "Crimson") +
                   named("3", "White paint") + "go QR:1\nenter 4\ngo QR:2\nenter 2\ngo QR:4\nenter 0\n" +
                   "go DS:5\nenter Handling | 5.00\n" + filed),
      "");
  // Matching by words would miss the crimson hoses and the white paint. By line it gives 10 - 4 =
  // 6, 5 - 2 = 3 and 0 for the paint, and 1 for the setup that was set to 0. The handling has no
  // line on the order and changes nothing there.
  EXPECT_EQ(open_lines("3001"), (numbers{"6", "3", "0", "1"}));
}

// 4 hoses have come when the buyer finds that he wanted gloves; then the invoice is put right, too.
TEST_F(purchase_order, of_the_wrong_item_waits_for_all_of_the_right_one) {
  const std::string order = "open BQ\ngo BQ\nenter 3001\ngo IN:1\nenter ",
                    invoice = "open VB\ngo VI\nenter IW-1\nexpect @ = Select:\n";
  // The 4 hoses count only while the order asks for hoses: ND:1 is 10 for gloves and 6 again for
  // hoses. Refiling the bill with another SV must not count its hoses against the gloves.
  ASSERT_EQ(company.play("pass contains backordered\nopen BQ\nenter IRONWOOD | 10 | HOSE\n" + filed +
                         received("3001", "IW-1", "4") + order +
                         "GLOVES\nexpect ND:1 = 10\ngo IN:1\nenter HOSE\nexpect ND:1 = 6\ngo IN:1\n"
                         "enter GLOVES\n" +
                         filed + invoice + "click Details\ngo SV\nenter TRUCK\n" + filed),
            "");
  EXPECT_EQ(open_lines("3001"), numbers{"10"});
  // Now the bill says gloves as well, and its 4 pieces fill the order: 10 - 4 = 6.
  ASSERT_EQ(company.play("pass contains backordered\n" + invoice + "go IN:1\nenter GLOVES\n" + filed), "");
  EXPECT_EQ(open_lines("3001"), numbers{"6"});
}

// Of an order for hoses gloves have come. Rakes came with them that nobody had ordered, and are wanted later.
TEST_F(purchase_order, waits_for_nothing_that_a_corrected_invoice_has_brought) {
  const std::string invoice = "open VB\ngo VI\nenter IW-1\nexpect @ = Select:\n",
                    order = "open BQ\ngo BQ\nenter 3001\n", pass = "pass contains backordered\n";
  // After the correction the bill brings gloves, which the order doesn't have yet, so all 10 hoses
  // are open again. The shovels stay received.
  ASSERT_EQ(company.play(pass + "open BQ\nenter IRONWOOD | 10 | HOSE | 5 | SHOVEL\n" + filed +
                         received("3001", "IW-1", "4") + invoice + "go IN:1\nenter GLOVES\ngo QR:3\n" +
                         "enter 2 | RAKE\n" + filed),
            "");
  EXPECT_EQ(open_lines("3001"), (numbers{"10", "0"}));
  // Changing the order afterwards must find the 4 gloves the bill has brought, though they were
  // filed before the order knew of them.
  ASSERT_EQ(company.play(pass + order + "go IN:1\nenter GLOVES\n" + filed), "");
  EXPECT_EQ(open_lines("3001"), (numbers{"6", "0"}));
  // The new rake line finds 2 rakes on the bill and starts with nothing open. The message tells
  // the clerk, who may still ask for 2 more by typing ND:3, and that figure must survive filing.
  ASSERT_EQ(company.play(pass + order + "go QO:3\nenter 2 | RAKE\n" + told("has brought 2 RAKE") +
                         "expect ND:3 = 0\ngo ND:3\nenter 2\n" + filed),
            "");
  EXPECT_EQ(open_lines("3001"), (numbers{"6", "0", "2"}));
  // Cut to the 4 gloves that came, and without the rakes, the order waits for nothing and leaves
  // the item's list.
  ASSERT_EQ(company.play(pass + order + "go QO:1\nenter 4\ngo QO:3\npress Ctrl+Delete\n" + filed), "");
  EXPECT_EQ(listed_by("GLOVES"), numbers{});
  // Undoing the bill returns 4 gloves and 5 shovels. Its rakes have no line on the order any more
  // and must not appear on another one.
  ASSERT_EQ(company.play(pass + gone("IW-1")), "");
  EXPECT_EQ(open_lines("3001"), (numbers{"4", "5"}));
  EXPECT_EQ(listed_by("GLOVES"), numbers{"3001"});
}

// The invoice is changed while its order is gone, before another order comes into that one's place in the
// file.
TEST_F(purchase_order, gets_nothing_back_from_an_invoice_that_was_another_ones) {
  const std::string order = "open BQ\nenter IRONWOOD | 10 | HOSE\n" + filed;
  // Order 3001 is deleted after its bill was filed, and the bill is then filed again, with a new
  // price, while the order it names doesn't exist.
  ASSERT_EQ(company.play("pass contains backordered\n" + order + order + received("3001", "IW-1", "4") +
                         received("3002", "IW-2", "3") + "open BQ\ngo BQ\nenter 3001\npress F8\n" +
                         told("Delete", "D") + "expect @ = Add:\nopen VB\ngo VI\nenter IW-1\n" +
                         "expect @ = Select:\ngo UP:1\nenter 25.00\n" + filed),
            "");
  record_ptr r;
  // Points the bill at the address of order 3002, as if that order had taken the freed place. The
  // record is fetched with its lock because it is written back below.
  for (const mlDMA at : all(T_VB))
    if (text_in(read_of(db, T_VB, at).get(), vb::text::number) == "6001") r = lock_of(db, T_VB, at);
  occ_put_value(r.get(), vb::value::order, 1, address_of(T_BQ, "3002"));
  rcwrtd(db, r);
  // The bill's address now leads to an order that it never filled. 3002 must keep 10 - 3 = 7 open
  // and not get the 4 hoses of the other order.
  ASSERT_EQ(company.play(gone("IW-1")), "");
  EXPECT_EQ(open_lines("3002"), numbers{"7"});
}

// The hoses were ordered at 25.00 and the rakes at 11.00; a shovel costs 15.00.
TEST_F(purchase_order, of_whose_goods_one_is_put_right_on_the_invoice_gives_each_its_own_cost) {
  // Ten pieces stay on the line while its item changes, so each amount shows which cost was used:
  // 150.00 for shovels at their usual 15.00, 110.00 for rakes and 250.00 for hoses as agreed on
  // the order, though the rakes were agreed on another line.
  ASSERT_EQ(
      company.play("pass contains backordered\nopen BQ\nenter IRONWOOD | 10 | HOSE\ngo UC:1\nenter 25.00\n"
                   "go QO:2\nenter 6 | RAKE\ngo UC:2\nenter 11.00\n" +
                   filed +
                   "open VB\nenter IRONWOOD | IW-1\ngo BQ\nenter 3001\ngo IN:1\nenter SHOVEL\n"
                   "expect AM:1 = 150.00\nexpect DS:1 = Long-handle shovel\ngo IN:1\nenter RAKE\n"
                   "expect AM:1 = 110.00\ngo IN:1\nenter HOSE\nexpect AM:1 = 250.00\n" +
                   filed),
      "");
  EXPECT_EQ(open_lines("3001"), (numbers{"0", "0"}));
}

// What the clerk has changed or added stays. Hoses are on the right order, too.
TEST_F(purchase_order, that_is_named_by_mistake_leaves_the_invoice_with_its_lines) {
  const std::string orders = "open BQ\nenter IRONWOOD | 10 | HOSE | 2 | SHOVEL | 1 | FEED\n" + filed +
                             "open BQ\nenter IRONWOOD | 7 | RAKE | 5 | HOSE\ngo UC:2\nenter 22.00\n" + filed,
                    wrong = "open VB\nenter IRONWOOD\ngo BQ\nenter 3001\nexpect WG = 280.00\n",
                    right = "go BQ\nenter 3002\n";
  EXPECT_EQ(company.play(orders + wrong + right + "expect WG = 194.00\nexpect IN:3 empty\n" + filed + wrong +
                         "go QR:1\nenter 9\n" + right + "expect IN:1 = RAKE\n" + wrong +
                         "go QO:4\nenter 1 | HOSE\n" + right + told("The lines stay as they are. 3002") +
                         "expect IN:4 = HOSE\n" + wrong + "go QO:4\nenter 3 | GLOVES\n" + right +
                         "expect IN:1 = RAKE\nexpect QO:3 = 3\nexpect IN:4 empty\n" + wrong +
                         "go BQ\nenter 3999\n" + told("Order not found") + right + "expect IN:1 = RAKE\n"),
            "");
  // The wrong order was named many times but only the first bill was filed, with the right one. So
  // nothing has come for 3001.
  EXPECT_EQ(open_lines("3001"), (numbers{"10", "2", "1"}));
  EXPECT_EQ(open_lines("3002"), (numbers{"0", "0"}));
}

// 8 rakes at 11.00 with 30.00 of freight, and for a while, also in the books, 10 hoses at 25.00 with that.
TEST_F(purchase_order, that_was_filed_by_mistake_leaves_the_invoice_with_its_lines_and_their_freight) {
  const std::string hoses = "expect WG = 280.00\n", rakes = "expect WG = 118.00\n";
  // The freight belongs to the bill and must survive each exchange: 250.00 + 30.00 for the hoses,
  // 88.00 + 30.00 for the rakes, and 4 * 25.00 + 30.00 = 130.00 after the correction.
  ASSERT_EQ(
      company.play("pass contains backordered\nopen BQ\nenter IRONWOOD | 10 | HOSE\ngo UC:1\n" +
                   "enter 25.00\n"s + filed + "enter HOLLIS | 8 | RAKE\ngo UC:1\nenter 11.00\n" + filed +
                   "open VB\nenter IRONWOOD | IW-1\ngo BQ\nenter 3001\ngo FA\nenter 30.00\n" +
                   "click Spread\n" + hoses + filed + "press F2\ngo NM\nenter HOLLIS\ngo BQ\nenter 3002\n" +
                   rakes + "go NM\nenter IRONWOOD\ngo BQ\nenter 3001\n" + hoses +
                   "go QR:1\nenter 4\nexpect WG = 130.00\n" + filed),
      "");
  EXPECT_EQ(open_lines("3001"), numbers{"6"});
  // This time the exchange is filed. The old order must get its 4 hoses back while the new one
  // takes its 8 rakes.
  ASSERT_EQ(company.play("open VB\npress F2\ngo NM\nenter HOLLIS\ngo BQ\nenter 3002\ngo QR:1\nenter 8\n" +
                         rakes + filed),
            "");
  EXPECT_EQ(open_lines("3001"), numbers{"10"});
  EXPECT_EQ(open_lines("3002"), numbers{"0"});
}

// Four hoses of five have come at 25.00. The right order waits for ten, and pays less.
TEST_F(purchase_order, that_is_put_right_on_a_filed_invoice_has_received_what_came) {
  const std::string as_it_came = "expect QR:1 = 4\nexpect IN:2 empty\nexpect WG = 100.00\n",
                    stay = told("The lines stay as they are. 3002");
  // The bill is filed already, so naming the other order must not touch its lines: 4 pieces at
  // 25.00 remain 100.00, not 96.00 at the other order's 24.00, and its rakes aren't brought in.
  // The order is switched back and forth to show that nothing drifts.
  ASSERT_EQ(
      company.play("pass contains backordered\nopen BQ\nenter IRONWOOD | 5 | HOSE\ngo UC:1\n" +
                   "enter 25.00\n"s + filed + "enter IRONWOOD | 10 | HOSE | 3 | RAKE\ngo UC:1\n" +
                   "enter 24.00\n" + filed + "open VB\nenter IRONWOOD | IW-1\ngo BQ\nenter 3001\n" +
                   "go QR:1\nenter 4\n" + filed + "press F2\ngo BQ\nenter 3002\n" + stay + as_it_came +
                   "go BQ\nenter 3001\n" + as_it_came + "go BQ\nenter 3002\n" + stay + as_it_came + filed),
      "");
  // Filing moves the 4 hoses from one order to the other: 5 are open again on the first, and 10 -
  // 4 = 6 on the second.
  EXPECT_EQ(open_lines("3001"), numbers{"5"});
  EXPECT_EQ(open_lines("3002"), (numbers{"6", "3"}));
}

// Nine hoses have come at 26.00, by rail, whichever order they were for. A mower's number goes with its
// order.
TEST_F(purchase_order, that_is_the_right_one_after_all_leaves_what_was_typed_for_the_wrong_one) {
  ASSERT_EQ(company.play(
                "pass contains backordered\nopen BQ\nenter IRONWOOD | 10 | HOSE | 8 | RAKE\n" + filed +
                "enter IRONWOOD | 1 | MOWER\n" + filed + "enter IRONWOOD | 5 | SHOVEL | 10 | HOSE\n" + filed +
                "open VB\nenter IRONWOOD | IW-1\ngo BQ\nenter 3002\nexpect screen VB SERIAL\nenter S1\n"
                "press F10\ngo BQ\nenter 3001\nexpect IN:1 = HOSE\ngo TR\nenter NET 15\ngo DD\n"
                "enter 01202027\ngo QR:1\nenter 9\ngo UP:1\nenter 26.00\nclick Details\ngo SV\n"
                "enter RAIL\ngo BQ\nenter 3003\nexpect SV = RAIL\nexpect TR = NET 15\n"
                "expect DD = 01/20/2027\nexpect QO:2 = 10\nexpect QR:2 = 9\nexpect AM:2 = 234.00\n"
                "expect WG = 309.00\n" +
                filed),
            "");
  EXPECT_EQ(open_lines("3001"), (numbers{"10", "8"}));
  EXPECT_EQ(open_lines("3003"), (numbers{"0", "1"}));
}

TEST_F(purchase_order, waits_again_for_what_goes_back) {
  // A negative quantity sends goods back, and the order then waits for them too: 10 - 3 + 5 = 12.
  // The remainder may thus exceed what was ordered, so it must not be capped at that.
  ASSERT_EQ(
      company.play("pass contains backordered\nopen BQ\nenter IRONWOOD | 10 | HOSE\ngo UC:1\nenter 25.00\n" +
                   filed + received("3001", "A-1", "3") + received("3001", "A-2", "-5")),
      "");
  EXPECT_EQ(open_lines("3001"), numbers{"12"});
  // Undoing works in any sequence: without the 3 received it is 15, and without the return it is
  // 10 again.
  ASSERT_EQ(company.play(gone("A-1")), "");
  EXPECT_EQ(open_lines("3001"), numbers{"15"});
  ASSERT_EQ(company.play(gone("A-2")), "");
  EXPECT_EQ(open_lines("3001"), numbers{"10"});
}

// The second invoice brings only the second line, as its first. Then a line is inserted above both.
TEST_F(purchase_order, with_an_item_twice_gets_each_line_back) {
  ASSERT_EQ(
      company.play(
          "pass contains backordered\nopen BQ\nenter IRONWOOD | 10 | HOSE\ngo UC:1\nenter 25.00\n"
          "go QO:2\nenter 5 | HOSE\ngo UC:2\nenter 22.00\n" +
          filed + "open VB\nenter IRONWOOD | IW-1\ngo BQ\nenter 3001\ngo QR:2\nenter 0\n" + filed +
          "open VB\nenter IRONWOOD | IW-2\ngo BQ\nenter 3001\ngo QO:1\npress Ctrl+Delete\nexpect QR:1 = 5\n" +
          filed),
      "");
  ASSERT_EQ(open_lines("3001"), (numbers{"0", "0"}));
  // The inserted rakes push both hose lines down. Neither the item nor the line number tells any
  // more where the 5 hoses belong, yet they must return to the line at 22.00, now the third.
  ASSERT_EQ(
      company.play("open BQ\npress F2\ngo QO:1\npress Ctrl+B\ngo QO:1\nenter 1 | RAKE\n" + filed +
                   "open VB\ngo VI\nenter IW-2\nexpect @ = Select:\n" + undone("V") + "expect @ = Add:"),
      "");
  EXPECT_EQ(open_lines("3001"), (numbers{"1", "0", "5"}));
}

// The second line is mistyped on the bill.
TEST_F(purchase_order, with_an_item_twice_costs_on_each_line_what_was_agreed_there) {
  // The line must find its own cost again by its place on the order: 5 * 22.00 = 110.00. Taking
  // the first hose line would give 125.00.
  EXPECT_EQ(company.play("open BQ\nenter IRONWOOD | 10 | HOSE\ngo UC:1\nenter 25.00\n"
                         "go QO:2\nenter 5 | HOSE\ngo UC:2\nenter 22.00\n" +
                         filed + "open VB\nenter IRONWOOD | IW-1\ngo BQ\nenter 3001\ngo IN:2\nenter RAKE\n" +
                         "go IN:2\nenter HOSE\nexpect AM:2 = 110.00"),
            "");
}

// Ten shovels cost 2.05 each, by agreement. Rakes were typed for the other four, which cost 15.00 as usual.
TEST_F(purchase_order, with_an_item_twice_costs_as_usual_on_the_line_that_is_put_right_after_its_bill) {
  const std::string shovels = "press F2\nexpect @ = Select:\ngo IN:2\nenter SHOVEL\n",
                    order = "open BQ\n" + shovels + "expect UC:2 = 15.0000\n" + filed,
                    bill = "open VB\n" + shovels + "expect UP:2 = 15.0000\n" + filed;
  // Either document may be put right first, and the result must not depend on which. Both rounds
  // run in the same company, so the second uses order 3002 and invoice IW-2.
  for (const auto& [number, put_right] : {std::pair{"1", order + bill}, {"2", bill + order}})
    EXPECT_EQ(
        company.play(
            "pass contains backordered\nopen BQ\nenter IRONWOOD | 10 | SHOVEL\ngo UC:1\nenter 2.05\ngo QO:2\n"
            "enter 4 | RAKE\n" +
            filed + "open VB\nenter IRONWOOD | IW-" + number + "\ngo BQ\nenter 300" + number + '\n' + filed +
            put_right),
        "");
}

// One more has come on the first line than was typed.
TEST_F(purchase_order, with_an_item_twice_waits_for_less_on_the_line_that_was_corrected) {
  // Only the first line is corrected, from 4 to 5, so it waits for 10 - 5 = 5. The other hose line
  // must keep 5 - 2 = 3, though it has the same item.
  ASSERT_EQ(
      company.play("pass contains backordered\nopen BQ\nenter IRONWOOD | 10 | HOSE\ngo UC:1\nenter 25.00\n"
                   "go QO:2\nenter 5 | HOSE\ngo UC:2\nenter 22.00\n" +
                   filed +
                   "open VB\nenter IRONWOOD | IW-1\ngo BQ\nenter 3001\ngo QR:1\nenter 4\n"
                   "go QR:2\nenter 2\n" +
                   filed + "open VB\ngo VI\nenter IW-1\nexpect @ = Select:\ngo QR:1\nenter 5\n" + filed),
      "");
  EXPECT_EQ(open_lines("3001"), (numbers{"5", "3"}));
}

TEST_F(purchase_order, doesnt_bring_a_serial_number_back_that_has_come_again) {
  // Hides the fixture's helper of that name within this test: these bills name no order and bring
  // one mower with a fixed serial number.
  const auto received = [](const char* number) {
    return "open VB\nenter IRONWOOD | "s + number +
           "\nenter 1 | MOWER\nexpect screen VB SERIAL\nenter M2001\npress F10\ngo UP:1\nenter 290.00\n" +
           filed;
  };
  const std::string first = "open VB\ngo VI\nenter IW-1\nexpect @ = Select:\n";
  // The serial number is free again once the first bill is undone, so the second may bring it.
  // Restoring the first would then put the same mower into the stock twice and has to be refused.
  ASSERT_EQ(
      company.play(received("IW-1") + first + undone("V") + "expect @ = Add:\n" + received("IW-2") + first +
                   "press F8\n" + told("or delete", "U") + told("M2001 already has a quantity")),
      "");
  EXPECT_EQ(fixed_int(read(T_AUX, "M2001").get(), inventoryaux::fixed::quantity), 1'0000);
}

// One piece comes into the stock then.
TEST_F(purchase_order, is_delivered_by_a_line_without_quantities) {
  // QO:1 is wiped, which empties QR:1 too. The line still costs 25.00, the price of one piece, and
  // is to count as one piece in stock and order alike.
  ASSERT_EQ(company.play("open BQ\nenter IRONWOOD | 3 | HOSE\ngo UC:1\nenter 25.00\n" + filed +
                         "open VB\nenter IRONWOOD | IW-1\ngo BQ\nenter 3001\ngo QO:1\npress Delete x5 Enter\n"
                         "expect QR:1 empty\nexpect AM:1 = 25.00\npress F10\n" +
                         told("contains backordered") + "expect @ = Add:"),
            "");
  EXPECT_EQ(stock(), (figures{{"HOSE", 1'0000}}));
  EXPECT_EQ(open_lines("3001"), numbers{"2"});
  // Undoing must use the same rule of one piece, or the order would stay at 2.
  ASSERT_EQ(company.play("open VB\npress F2\n" + undone("V") + "expect @ = Add:"), "");
  EXPECT_EQ(open_lines("3001"), numbers{"3"});
}

// Added up by hand from the script's documents: 180.82 and 100.00 for 10 hoses, 3 mowers at 290.00 with 24.82
// of freight each, the setup with 0.72, and pallets for 40.00. Ironwood's 1256.00 are paid less 25.12. The
// shovel has cost 15.00, and is sold for 22.00 and 1.32 of tax.
TEST_F(purchase_order, of_a_buyers_day_ends_with_the_figures_worked_out_beforehand) {
  // Taken before the script runs, since the checks at the end compare the change in value and not
  // the value itself.
  const amount hoses = worth("HOSE"), mowers = worth("MOWER");
  put_setting(db, "REPORT PREPAY", "Y");
  // If the script can't be opened the text is empty, and the figures below fail at the latest.
  std::ifstream in(source_folder() / "tests/scripts/sample_company/buyers_day.script");
  ASSERT_EQ(company.play(std::string(std::istreambuf_iterator(in), {})), "");
  // The figures add up to nothing, as both sides of the books must. 1010 holds 22.00 + 1.32 +
  // 50.00, and 1020 the payment of 1256.00 - 25.12. The discount lands in 5100, where it reduces
  // the 40.00 for the pallets.
  EXPECT_EQ(accounts(), (figures{{"1010", 73'32},
                                 {"1020", -1230'88},
                                 {"1230", 280'82 - 15'00},
                                 {"1240", 944'46},
                                 {"2010", -40'00},
                                 {"2100", -1'32},
                                 {"2300", -50'00},
                                 {"4040", -22'00},
                                 {"5040", 15'00},
                                 {"5050", 30'72},
                                 {"5100", 40'00 - 25'12}}));
  EXPECT_EQ(stock(), (figures{{"HOSE", 10'0000}, {"MOWER", 3'0000}, {"SHOVEL", -1'0000}}));
  // The value kept with the items must agree with the accounts: 280.82 for hoses, as in 1230
  // before the shovel goes out, and 944.46 for mowers, as in 1240.
  EXPECT_EQ(std::pair(worth("HOSE") - hoses, worth("MOWER") - mowers),
            std::pair(amount{280'82}, amount{944'46}));
  EXPECT_EQ(open_lines("3001"), (numbers{"0", "0", "0"}));
  EXPECT_TRUE(flags_of("3001") & bq::flags::closed);
  EXPECT_EQ(listed_by("HOSE"), numbers{});
}

TEST_F(purchase_order, comes_to_what_its_bill_will) {
  // 2 * 1.2345 is 2.469. The order has to round it to 2.47 as the bill does, both when typed and
  // when read back, or the two would differ by a cent.
  ASSERT_EQ(company.play("open BQ\nenter IRONWOOD | 2 | RAKE\ngo UC:1\nenter 1.2345\nexpect GT = 2.47\n" +
                         filed + "press F2\nexpect GT = 2.47\n" + filed +
                         "open VB\nenter IRONWOOD | IW-1\ngo BQ\nenter 3001\nexpect WG = 2.47"),
            "");
}

// The price was typed for what the original buys: another item on the copy has its own, and one that corrects
// the original has the typed one.
TEST_F(purchase_order, and_bill_have_an_own_price_for_other_goods_on_a_copied_line) {
  // The same steps serve order and bill, whose price fields have different names; $ stands for
  // that name until it is filled in.
  const std::string copied = "go $:1\nenter 20.00\ngo QO:1\npress Ctrl+G\ngo QO:2\nenter 2\n",
                    replaced =
                        "expect $:2 = 20.0000\ngo IN:2\nenter RAKE\nexpect $:2 = 12.0000\n"
                        "go IN:1\nenter GLOVES\nexpect $:1 = 20.0000\n";
  // Takes the steps by value, so the shared texts keep their $. The loop ends because the name put
  // in contains no $ itself.
  const auto with = [](const char* price, std::string steps) {
    for (std::size_t at; (at = steps.find('$')) != steps.npos;) steps.replace(at, 1, price);
    return steps;
  };
  // On the order the copy is changed before filing, and on the bill only after it was filed and
  // brought back. The copied line must be known as a copy in both cases: its rakes cost 12.00,
  // while gloves on the original keep 20.00.
  EXPECT_EQ(company.play("open BQ\nenter IRONWOOD | 3 | HOSE\n" + with("UC", copied + replaced) + filed +
                         "open VB\nenter IRONWOOD | IW-1 | 3 | HOSE\n" + with("UP", copied) + filed +
                         "press F2\n" + with("UP", replaced) + filed),
            "");
}

TEST_F(purchase_order, is_not_received_from_another_vendor) {
  // The vendor is changed after the order was named, so the check has to come when the bill is
  // filed. With the right vendor back the same bill must file without being typed anew.
  EXPECT_EQ(company.play("open BQ\nenter IRONWOOD | 10 | HOSE\n" + filed +
                         "open VB\ngo BQ\nenter 3001\ngo NM\nenter BADGER\npress F10\n" +
                         told("Order does not belong to vendor") + "go NM\nenter IRONWOOD\n" + filed),
            "");
}

// Hollis wasn't typed: he came with the wrong order.
TEST_F(purchase_order, that_is_the_right_one_brings_its_vendor) {
  // NM came from the order and wasn't typed, so the next order may replace it together with the
  // lines. The empty IN:2 shows that the rakes are gone.
  EXPECT_EQ(
      company.play("open BQ\nenter IRONWOOD | 10 | HOSE\n" + filed + "enter HOLLIS | 5 | RAKE\n" + filed +
                   "open VB\ngo BQ\nenter 3002\nexpect NM = HOLLIS\ngo BQ\nenter 3001\n"
                   "expect NM = IRONWOOD\nexpect IN:1 = HOSE\nexpect IN:2 empty\n"),
      "");
}

TEST_F(purchase_order, isnt_shipped_in_the_way_of_a_vendor_who_was_typed_by_mistake) {
  // Truck comes from the vendor's account and goes when a vendor without one is named. RAIL is
  // typed, so the next vendor must leave it alone.
  ASSERT_EQ(company.play(
                "open AP\nenter BADGER\nclick Account\ngo SHIPVIA\nenter Truck\ngo FREIGHT\nenter COLLECT\n"
                "press F10 F9\nopen BQ\nenter BADGER\nexpect SV = Truck\ngo NM\nenter IRONWOOD\n"
                "expect SV empty\ngo SV\nenter RAIL\ngo NM\nenter HOLLIS\nexpect SV = RAIL\n"),
            "");
}

TEST_F(purchase_order, is_paid_as_agreed_once_it_and_its_invoice_have_the_right_vendor) {
  // The order gets the new vendor first, because a bill isn't filed for an order of another
  // vendor. NET 60 was agreed on the order and must outlast the change on both documents.
  ASSERT_EQ(company.play("open BQ\nenter IRONWOOD | 10 | HOSE\ngo TR\nenter NET 60\n" + filed +
                         "open VB\nenter IRONWOOD | IW-1\ngo BQ\nenter 3001\nexpect TR = NET 60\n" + filed +
                         "open BQ\npress F2\ngo NM\nenter HOLLIS\n" + filed +
                         "open VB\npress F2\ngo NM\nenter HOLLIS\nexpect TR = NET 60\n" + filed),
            "");
}

// The template of an order that has come is still to come each time, and that of its invoice receives no
// order.
TEST_F(purchase_order, is_memorized_as_it_was_placed) {
  const std::string memorize = "press Ctrl+F10\nexpect screen MEMDOCSAVE\ntype ";
  // The template is taken before anything has come, and the order is then received in full. A
  // month later it must still make an order with 4 to come, dated that day and with CD empty,
  // instead of repeating the old state or date.
  ASSERT_EQ(company.play(
                "today 06152026\nopen BQ\nenter IRONWOOD | 4 | HOSE\nclick Details\ngo CD\nenter 06202026\n" +
                memorize + "A\npress F10\nexpect screen BQ\n" +
                "open VB\nenter IRONWOOD | IW-1\ngo BQ\nenter 3001\n" + filed +
                "today 07152026\nopen MEMORIZED\npress F10\nexpect screen BQ\nexpect ND:1 = 4\n" +
                "expect SD = 07152026\nexpect CD empty\n" + filed),
            "");
  EXPECT_EQ(open_lines("3001"), numbers{"0"});
  EXPECT_EQ(open_lines("3002"), numbers{"4"});
  // The template of a bill that named order 3001 must leave BQ and VI empty. Its 4 hoses still go
  // into the stock, which makes 8, but order 3002 keeps waiting for its own 4.
  ASSERT_EQ(
      company.play(
          "open VB\npress F2\n" + memorize +
          "B\npress F10\nexpect screen VB\nopen MEMORIZED\nexpect NA:2 = B\ngo NA:2\npress F10\n"
          "expect screen VB\nexpect NM = IRONWOOD\nexpect BQ empty\nexpect VI empty\nexpect QR:1 = 4\n" +
          filed),
      "");
  EXPECT_EQ(stock(), (figures{{"HOSE", 8'0000}}));
  EXPECT_EQ(open_lines("3002"), numbers{"4"});

  // No other document that may come into its place in the file is taken for the template.
  ASSERT_EQ(
      company.play("open BQ\ngo BQ\nenter 3001\nexpect @ = Select:\npress F8\n" + told("Delete this", "D")),
      "");
  // Counts the templates' links to documents. There were two templates, one from the order and one
  // from the bill; deleting the order must clear its link and leave the bill's.
  int templates = 0;
  for (const mlDMA at : all(T_MEMORIZE))
    templates += occ_count_values(read_of(db, T_MEMORIZE, at).get(), memorize::value::document);
  EXPECT_EQ(templates, 1);
}

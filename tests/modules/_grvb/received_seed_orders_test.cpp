// Purchase orders for seed: what comes of them, and what is still to come.
#include "seed_buyer.h"
#include "tests/fixtures/scale.h"

namespace {

// The order has two clover lines of 1000 and 500, and 1600 are received on the first. The 600 too
// many stay with that line as 1000 - 1600 = -600 and aren't taken from the second. So voiding the
// bill gives back 1600 and 500, and both lines wait for what they did at first.
TEST_F(seed_buyer, gives_an_order_back_just_what_was_taken_from_it) {
  // The receipt stops before it is filed, because filing brings up the question about the
  // quantity, which has to be answered in between.
  const std::string order = "open BQ\nenter BASIN | 1000 | CLV12 | 500 | CLV12\n" + filed + "press F9\n",
                    receipt =
                        "open VB\nenter BASIN | X-1\nclick Receiving\ngo BQ:1\nenter 3001\ngo IN:1\nenter "
                        "CLV12.C3\ngo IN:2\nenter CLV12.C3\ngo QR:1\nenter 1600\n";
  EXPECT_EQ(company.play(order + receipt +
                             "press F10\nmessage greater than on order 3001\nanswer\nexpect NM empty\n"
                             "press F9\n" +
                             order_awaits("1", "-600") + order_awaits("2", "0") +
                             "open VB\nenter BASIN | X-2\nclick Receiving\ngo BQ:1\nenter 3001\n"
                             "message Nothing is open on this order\nanswer\nexpect IN:1 empty\npress F9\n"
                             "message Abandon\nanswer Y\n" +
                             "open VB\ngo VB\nenter 6001\nexpect @ = Select:\n" + undone("V") + "press F9\n" +
                             order_awaits("1", "1000") + order_awaits("2", "500"),
                         "IRIS"),
            "");
  EXPECT_EQ(company.check(), "");
}

// The 500 pounds came from the order alone, as only a lot had been typed. With the order emptied
// they go too, and one pound at the usual price is left: 2.15, not 500 * 2.15 = 1075.00.
TEST_F(seed_buyer, pays_for_one_pound_where_only_a_wrong_order_had_said_more) {
  EXPECT_EQ(company.play("open BQ\nenter BASIN | 500 | ALF301\n" + filed +
                             "press F9\nopen VB\nenter BASIN | X-1\ngo IN:1\nenter ALF301.A26\n"
                             "click Receiving\ngo BQ:1\nenter 3001\nexpect QO:1 = 500\ngo BQ:1\n"
                             "press Ctrl+A Delete Enter\nexpect AM:1 = 2.15\n",
                         "IRIS"),
            "");
}

// Unlike a quantity that an order has brought, the 70 pounds of the copied bill were there before
// the order was named. They outlast both its naming and its emptying, and are then paid at the
// usual price of the new lot's variety: 70 * 2.15 = 150.50.
TEST_F(seed_buyer, keeps_the_quantity_of_a_copied_bill_when_an_order_is_named_there_by_mistake) {
  EXPECT_EQ(company.play("open BQ\nenter BASIN | 500 | ALF301\n" + filed +
                             "press F9\nopen VB\nenter BASIN | X-1\ngo QO:1\nenter 70 | CLV12.C3\n" + filed +
                             "press F2\nexpect @ = Select:\npress Alt+F10\nmessage Copy\nanswer Y\ngo IN:1\n"
                             "enter ALF301.A26\nclick Receiving\ngo BQ:1\nenter 3001\ngo BQ:1\n"
                             "press Ctrl+A Delete Enter\nexpect AM:1 = 150.50\n",
                         "IRIS"),
            "");
}

// 40 pounds at the list's 2.15, for which the order says 1.50.
TEST_F(seed_buyer, pays_for_a_line_that_was_added_later_without_an_order_that_was_named_there_by_mistake) {
  // While the order is named the line costs 40 * 1.50 = 60.00. Emptied, it must go back to 40 *
  // 2.15 = 86.00: the typed quantity stays, the order's price doesn't. The line is new on a bill
  // that was filed already, so there is no filed price to return to.
  EXPECT_EQ(company.play("open BQ\nenter BASIN | 500 | ALF301\ngo UC:1\nenter 1.50\n" + filed +
                             "press F9\nopen VB\nenter BASIN | X-1\ngo QO:1\nenter 70 | CLV12.C3\n" + filed +
                             "press F2\nexpect @ = Select:\ngo QO:2\nenter 40 | ALF301.A26\n"
                             "click Receiving\ngo BQ:2\nenter 3001\nexpect AM:2 = 60.00\ngo BQ:2\n"
                             "press Ctrl+A Delete Enter\nexpect AM:2 = 86.00\n",
                         "IRIS"),
            "");
}

// 10 pounds are to go back, and go in two parts: the order stays open until then. Of 2 that came too many 1
// goes back.
TEST_F(seed_buyer, sends_seed_back_on_an_order_part_by_part) {
  // The quantity carries its own minus sign, which also makes the bill's text: "-4" gives X-4.
  const auto sent = [](const char* quantity) {
    return std::string("open VB\nenter BASIN | X") + quantity +
           "\nclick Receiving\ngo BQ:1\nenter 3001\ngo QR:1\nenter " + quantity + "\n" + filed + "press F9\n";
  };
  // Looks at order 3001 only. After the first part the same field is expected to be empty.
  const std::string is_closed = "open BQ\ngo BQ\nenter 3001\nexpect FL = 1\npress F9\n";
  // On the first order -10 less -4 leaves -6, and less -6 leaves 0, which closes it. On the second
  // 12 came for 10. Its line is then 2 over, but that isn't open for a return: naming the order
  // for -1 only brings the message, and the bill can still be filed.
  EXPECT_EQ(
      company.play("open BQ\nenter BASIN | -10 | ALF301.A26\n" + filed + "enter BASIN | 10 | CLV12.C3\n" +
                       filed + "press F9\n" + sent("-4") + order_awaits("1", "-6") +
                       "open BQ\ngo BQ\nenter 3001\nexpect FL empty\npress F9\n" + sent("-6") +
                       order_awaits("1", "0") + is_closed +
                       "open VB\nenter BASIN | X-3\nclick Receiving\ngo BQ:1\nenter 3002\ngo QR:1\n"
                       "enter 12\npress F10\nmessage greater than on order\nanswer\nexpect NM empty\n"
                       "enter BASIN | X-5 | -1 | CLV12.C3\nclick Receiving\ngo BQ:1\nenter 3002\n"
                       "message Nothing is open on this order\nanswer\n" +
                       filed,
                   "IRIS"),
      "");
  EXPECT_EQ(company.check(), "");
}

// A ton each, though the variety comes in bags of 50 pounds: into a lot that is made for them, and into one
// of bags that was named before the order. No date gets lost that is none.
TEST_F(seed_buyer, receives_the_packages_that_were_ordered_whatever_their_lot_is_packed_in) {
  EXPECT_EQ(
      company.play(
          "pass add it now | Y\nopen BQ\nenter BASIN | 10 | ALF301\ngo UM:1\nenter U\ngo HP:1\n"
          "enter 2000LB TOTE:BIN7\ngo UC:1\nenter 4300\n" +
              filed + "press F9\nopen VB\nenter BASIN | X-1\n" +
              "click Receiving\ngo BQ:1\nenter 3001\ngo IN:1\nenter ALF301.K8\ngo IN:1\nenter ALF301.K9\n"
              "expect LOC:1 = BIN7\ngo QR:1\nenter 4\ngo RD\nenter 13452026\n"
              "message Date error\nanswer\npress F10\nmessage Date error\nanswer\n"
              "expect at RD\nenter 12302026\n" +
              filed +
              "enter BASIN | X-2\ngo QO:1\nenter 6 | ALF301.A26\ngo BQ:1\nenter 3001\n"
              "expect HP:1 = 2000LB TOTE\n" +
              filed + "press F9\n" + lot_costs("ALF301.K9", "4300.0000") +
              "open LOT\nenter ALF301.A26\nexpect ONHAND = 40500.0000\npress F9\n" + order_awaits("1", "0"),
          "IRIS"),
      "");
  EXPECT_EQ(company.check(), "");
}

// 1,000 pounds at 2.00. Another variety has its own price and place, and then the ordered one costs 2.15
// usually.
TEST_F(seed_buyer, pays_what_was_ordered_though_the_variety_was_mistyped) {
  // Clover brings its own place, WH1. When the lot is put right, package, place and price must
  // come from the order again: 900 * 2.00 = 1800.00, where the usual 2.15 would make 1935.00. The
  // 900 typed as received must outlast both changes.
  EXPECT_EQ(
      company.play("open BQ\nenter BASIN | 1000 | ALF301\ngo HP:1\nenter BULK:BIN7\ngo UC:1\nenter 2.00\n" +
                       filed +
                       "press F9\nopen VB\nenter BASIN | X-1\nclick Receiving\ngo BQ:1\nenter 3001\n"
                       "go QR:1\nenter 900\ngo IN:1\nenter CLV12.C3\nexpect LOC:1 = WH1\ngo IN:1\n"
                       "enter ALF301.A26\nexpect QR:1 = 900\nexpect HP:1 = BULK\nexpect LOC:1 = BIN7\n"
                       "click Invoice\nexpect UP:1 = 2.0000\nexpect AM:1 = 1800.00\n" +
                       filed,
                   "IRIS"),
      "");
  EXPECT_EQ(company.check(), "");
}

// Its price was another one, which went into the cost of the seed or didn't: the order waits for it no
// longer.
TEST_F(seed_buyer, closes_an_order_whose_freight_was_billed) {
  // The receipt ends just where the order's number belongs and the freight starts with a new line,
  // so the number has to be put between them.
  const std::string
      order = "open BQ\nenter BASIN | 600 | ALF301.A26 | 400 | CLV12.C3 | 1 | FRT\ngo UC:3\nenter 70\n",
      receipt = "press F9\nopen VB\nenter BASIN\nclick Receiving\ngo BQ:1\nenter ",
      freight = "\nclick Invoice\ngo UP:3\nenter 100\nmessage Apportion\nanswer ",
      is_closed = "\nclick Receiving\nexpect ND:3 = 0\nexpect FL = 1\npress F9\n";
  // The first bill keeps the freight of 100 as a line of its own. The second spreads it over 600
  // and 400 pounds, which gives 60.00 and 40.00 beneath each seed and leaves no freight line to
  // match the order's third. In both cases that line must await 0 and FL must be 1.
  EXPECT_EQ(
      company.play(order + filed + receipt + "3001" + freight + "N\n" + filed +
                       "press F9\nopen BQ\ngo BQ\nenter 3001" + is_closed + order + filed + receipt + "3002" +
                       freight + "Y\nexpect AM:2 = 60.00\nexpect AM:4 = 40.00\nexpect AM:5 empty\n" + filed +
                       "press F9\nopen BQ\ngo BQ\nenter 3002" + is_closed,
                   "IRIS"),
      "");
  EXPECT_EQ(company.check(), "");
}

// The clover isn't expected any more.
TEST_F(seed_buyer, closes_an_order_whose_last_line_was_closed) {
  // Only the alfalfa is brought to the bill, which the empty IN:2 shows. Filing it closes the
  // order, though none of the 400 pounds of clover has come.
  EXPECT_EQ(
      company.play("open BQ\nenter BASIN | 600 | ALF301.A26 | 400 | CLV12.C3\nclick Receiving\ngo LC:2\n"
                   "enter C\n" +
                       filed +
                       "press F9\nopen VB\nenter BASIN | X-1\nclick Receiving\ngo BQ:1\nenter 3001\n"
                       "expect IN:2 empty\n" +
                       filed + "press F9\nopen BQ\ngo BQ\nenter 3001\nexpect FL = 1\n",
                   "IRIS"),
      "");
}

// 600 pounds had come before the rest was closed. They were 590.
TEST_F(seed_buyer, has_got_what_came_before_its_line_was_closed) {
  // A closed line still has to keep its account. Corrected from 600 to 590 pounds the bill leaves
  // 1000 - 590 = 410, and not 400. Void and un-void take the 590 back and bring them again, so the
  // line must show 410 at the end as well.
  EXPECT_EQ(
      company.play("open BQ\nenter BASIN | 1000 | ALF301\n" + filed +
                       "press F9\nopen VB\nenter BASIN | X-1\nclick Receiving\ngo BQ:1\nenter 3001\n"
                       "go QR:1\nenter 600\ngo IN:1\nenter ALF301.A26\n" +
                       filed + "press F9\nopen BQ\ngo BQ\nenter 3001\nclick Receiving\ngo LC:1\nenter C\n" +
                       filed + "press F9\nopen VB\npress F2\nclick Receiving\ngo QR:1\nenter 590\n" + filed +
                       "press F9\nopen BQ\ngo BQ\nenter 3001\nexpect ND:1 = 410\n"
                       "press F9\nopen VB\npress F2\npress F8\nmessage Void\nanswer V\nexpect @ = Add:\n"
                       "press F2\npress F8\nmessage Un-void\nanswer U\nexpect @ = Add:\npress F9\nopen BQ\n"
                       "go BQ\nenter 3001\nexpect ND:1 = 410\n",
                   "IRIS"),
      "");
}

// Whichever was filed last.
TEST_F(seed_buyer, tells_on_which_day_the_last_seed_of_a_contract_came) {
  // Takes the whole comparison, as the day may also be "empty". It first leaves the screen that
  // the steps before it had open.
  const auto last_came = [](const std::string& day) {
    return "press F9\nopen GROWERCONTRACT\ngo BQ\nenter 3001\nexpect LI " + day + "\npress F9\n";
  };
  const std::string purchase = "open VB\ngo VB\nenter 6001\nexpect @ = Select:\n",
                    receiver = "open RECEIVER\ngo PN\nenter R701\nexpect @ = Select:\n";
  // The bill of 12/01 is filed after the receiver of 12/10, and the later day stays. Moved to
  // 12/12 the bill is the last, and voiding it brings 12/10 back. When the receiver is deleted
  // too, nothing has come and the day must be empty. So the day has to be found anew from what is
  // left, not just raised.
  EXPECT_EQ(company.play("pass add it now | Y\npass has come with receiver | N\n"
                         "open GROWERCONTRACT\nenter HOLM\ngo QO:1\nenter 1000 | WHT88\n" +
                             filed +
                             "press F9\nopen RECEIVER\nenter 3001 | WHT88.W3\nenter 10000 | 4000\ngo DA\n"
                             "enter 12102026\npress F10\nexpect GC empty\npress F9\n"
                             "open VB\nenter HOLM | X-1\ngo DT\nenter 12012026\nclick Receiving\ngo BQ:1\n"
                             "enter 3001\ngo IN:1\nenter WHT88.W3\ngo QR:1\nenter 100\n" +
                             filed + last_came("= 12102026") + purchase + "go DT\nenter 12122026\n" + filed +
                             last_came("= 12122026") + purchase + undone("V") + last_came("= 12102026") +
                             receiver + undone("D") + last_came("empty"),
                         "IRIS"),
            "");
}

// Nobody has typed Basin: he came with the wrong order.
TEST_F(seed_buyer, buys_from_the_vendor_of_the_right_order) {
  // The first order fills in the vendor and two lines. As nobody typed that vendor, the second
  // order may replace it without a question, with its terms. Its single line must also clear the
  // second one of the first order, hence the empty IN:2.
  EXPECT_EQ(company.play("open BQ\nenter BASIN | 1000 | ALF301 | 300 | BRM40\n" + filed +
                             "enter HOLM | 500 | CLV12\n" + filed +
                             "press F9\nopen VB\nclick Receiving\ngo BQ:1\nenter 3001\ngo BQ:1\nenter 3002\n"
                             "expect NM = HOLM\nexpect TR = NET 30\nexpect IN:1 = CLV12\nexpect IN:2 empty\n",
                         "IRIS"),
            "");
}

// 6000 pounds are 100 bushels.
TEST_F(seed_buyer, tells_how_loads_are_billed_when_all_of_their_contract_has_come) {
  // The receiver's 10000 less 4000 are those 6000 pounds, so nothing is left open on the contract.
  // The message must still tell the user to enter the lot, and not merely that nothing is open.
  EXPECT_EQ(company.play(
                "pass add it now | Y\nopen GROWERCONTRACT\nenter HOLM\ngo QO:1\nenter 100 | WHT88\n" + filed +
                    "press F9\nopen RECEIVER\nenter 3001 | WHT88.W3\nenter 10000 | 4000\n"
                    "press F10\nexpect GC empty\npress F9\nopen VB\nenter HOLM | X-1\n"
                    "click Receiving\ngo BQ:1\nenter 3001\nmessage enter its lot\nanswer\n",
                "IRIS"),
            "");
}

// 400 of 1000 pounds come first, with the bill for their test. The rest comes without.
TEST_F(seed_buyer, pays_once_for_what_was_ordered_without_a_quantity) {
  // The same steps serve both bills, so that only what was received before can make them differ.
  const std::string receive = "\nclick Receiving\ngo BQ:1\nenter 3001\ngo IN:1\nenter ALF301.A26\n";
  // The first bill comes to 400 * 2.15 + 45.00 = 905.00. The second gets the other 600 pounds for
  // 1290.00, without the test, which has no quantity to run out and would otherwise be billed
  // again. Naming the order once more on the first bill must not count that bill's own pounds as
  // gone.
  EXPECT_EQ(company.play("open BQ\nenter BASIN | 1000 | ALF301\ngo DS:2\nenter Germination test\ngo UC:2\n"
                         "enter 45.00\n" +
                             filed + "press F9\nopen VB\nenter BASIN | T-1" + receive +
                             "go QR:1\nenter 400\nexpect WG = 905.00\n" + filed + "enter BASIN | T-2" +
                             receive + "expect QR:1 = 600\nexpect WG = 1290.00\n" + filed +
                             // Named once more it brings nothing new.
                             "go VB\nenter 6001\ngo BQ:1\npress End Shift+Home\nenter 3001\n"
                             "expect QR:1 = 400\nexpect WG = 905.00\n",
                         "IRIS"),
            "");
  EXPECT_EQ(company.check(), "");
}

// The order lacked the clover that came. When it has that, its purchase is filed again.
TEST_F(seed_buyer, receives_on_an_order_what_was_added_to_it_afterwards) {
  // The clover is received with the 1000 pounds the order had for alfalfa, and none of its lines
  // takes them. Once it has a line for 1200, changing the bill's description and filing it again
  // is enough: 1200 - 1000 = 200 stay open there, and the alfalfa still awaits all of its 1000.
  EXPECT_EQ(company.play(
                "open BQ\nenter BASIN | 1000 | ALF301\n" + filed +
                    "press F9\nopen VB\nenter BASIN | X-1\nclick Receiving\ngo BQ:1\nenter 3001\n"
                    "go IN:1\nenter CLV12.C3\npress F10\nmessage not found on order 3001\nanswer\n"
                    "expect NM empty\npress F9\nopen BQ\ngo BQ\nenter 3001\ngo QO:2\nenter 1200 | CLV12\n" +
                    filed + "press F9\nopen VB\ngo VB\nenter 6001\ngo DS:1\nenter Clover\n" + filed +
                    "press F9\n" + order_awaits("1", "1000") + order_awaits("2", "200"),
                "IRIS"),
            "");
  EXPECT_EQ(company.check(), "");
}

// Two clerks have unpacked the same seed. The second one's further line doesn't make the first one newer.
// Brome is counted in pounds, soybeans in bags: 100 of them at 300.00.
TEST_F(seed_buyer, has_got_what_was_ordered_whichever_document_gets_the_right_variety_first) {
  // Serves orders and bills alike, since on both screens the number field has the name of the
  // screen.
  const auto put_right = [](const std::string& screen, const char* number) {
    return "open " + screen + "\ngo " + screen + "\nenter " + number +
           "\nexpect @ = Select:\ngo IN:1\nenter SOY24.24-01\n" + filed + "press F9\n";
  };
  // The order is made and received with the wrong variety, and 300 is typed as its price so that
  // it doesn't depend on any list.
  const auto received = [](const char* order) {
    return "open BQ\nenter BASIN | 100 | BRM40.B7\ngo UC:1\nenter 300\n" + filed +
           "press F9\nopen VB\nenter BASIN\nclick Receiving\ngo BQ:1\nenter " + order + "\n" + filed +
           "press F9\n";
  };
  const auto has_come = [](const char* order, const char* bill) {
    return std::string("open BQ\ngo BQ\nenter ") + order + "\nclick Receiving\nexpect ND:1 = 0\n" +
           "press F9\nopen VB\ngo VB\nenter " + bill + "\nexpect AM:1 = 30000.00\npress F9\n";
  };
  // The first pair corrects the order and then the bill, the second does it the other way round.
  // In between, the bill names a variety that its order lacks, which is why that message is
  // passed. Either way the order must await 0 and the bill stay at 100 * 300 = 30000.00.
  EXPECT_EQ(company.play("pass not found on order\n" + received("3001") + put_right("BQ", "3001") +
                             put_right("VB", "6001") + has_come("3001", "6001") + received("3002") +
                             put_right("VB", "6002") + put_right("BQ", "3002") + has_come("3002", "6002"),
                         "IRIS"),
            "");
  EXPECT_EQ(company.check(), "");
}

// Of 1,000 pounds at 2.00 that were booked into one lot, 400 lie in another. They cost 2.60 usually.
TEST_F(seed_buyer, receives_on_a_filed_bill_what_another_lot_leaves_of_the_order) {
  // The filed bill has taken all 1000 pounds. Lowering its first line to 600 must free 400 at
  // once, before it is filed again, or the second line would find nothing open. That line gets the
  // order's price: 400 * 2.00 = 800.00, where the usual one would make 1040.00.
  EXPECT_EQ(
      company.play("open BQ\nenter BASIN | 1000 | BRM40\ngo UC:1\nenter 2.00\n" + filed +
                       "press F9\nopen VB\nenter BASIN\nclick Receiving\ngo BQ:1\nenter 3001\n"
                       "go IN:1\nenter BRM40.B7\n" +
                       filed +
                       "press F2\nexpect @ = Select:\ngo QR:1\nenter 600\ngo QO:2\n"
                       "enter 400 | BRM40.B5\ngo BQ:2\nenter 3001\nclick Invoice\nexpect AM:2 = 800.00\n" +
                       filed + "press F9\n" + order_awaits("1", "0"),
                   "IRIS"),
      "");
}

// Two bills are open at the same time on one order. The second is filed first, so what the other
// one holds is out of date by the time it is filed.
TEST_F(seed_buyer, asks_before_an_order_is_received_twice) {
  // Neither ends with filing: the first stays open underneath while the second is opened over it.
  const std::string receive = "\nclick Receiving\ngo BQ:1\nenter 3001\ngo IN:1\nenter CLV12.C3\n",
                    first = "open VB\nenter BASIN | X-1" + receive,
                    second = "open VB\nenter BASIN | X-2" + receive;
  // The second bill takes the 1000 pounds of clover and 200 of alfalfa. Named once more on the
  // first one, the order offers 500 - 200 = 300. But its clover line still holds the same 1000
  // pounds, so filing asks, and No leaves the bill as it was typed. Abandoned, it takes nothing: 0
  // and 300 stay open.
  EXPECT_EQ(company.play("open BQ\nenter BASIN | 1000 | CLV12 | 500 | ALF301\n" + filed + "press F9\n" +
                             first + second + "go IN:2\nenter ALF301.A26\ngo QR:2\nenter 200\n" + filed +
                             "press F9\ngo BQ:3\nenter 3001\nexpect QR:3 = 300\ngo IN:2\nenter ALF301.A26\n"
                             "go IN:3\nenter ALF301.A26\npress F10\n"
                             "message Order 3001 has been changed, or used\nanswer N\nexpect QR:1 = 1000\n"
                             "press F9\nmessage Abandon\nanswer Y\n" +
                             order_awaits("1", "0") + order_awaits("2", "300"),
                         "IRIS"),
            "");
}

// The quantity isn't touched in either case: a new price alone must bring the question, and so
// must another variety at the same price.
TEST_F(seed_buyer, asks_when_an_order_got_another_price_or_seed_while_it_was_received) {
  // After the first No the order is named again, which brings the new price of 1.60 and makes the
  // bill current. For the second question 1.60 is typed again with the alfalfa, so that only the
  // seed has changed since then.
  EXPECT_EQ(company.play("open BQ\nenter BASIN | 500 | CLV12\ngo UC:1\nenter 1.50\n" + filed +
                             "open VB\nenter BASIN | X-1\nclick Receiving\ngo BQ:1\nenter 3001\ngo IN:1\n"
                             "enter CLV12.C3\nopen BQ\ngo BQ\nenter 3001\ngo UC:1\nenter 1.60\n" +
                             filed +
                             "press F9\npress F10\nmessage Order 3001 has been changed\nanswer N\n"
                             "go BQ:1\nenter 3001\nclick Invoice\nexpect UP:1 = 1.6000\nopen BQ\ngo BQ\n"
                             "enter 3001\ngo IN:1\nenter ALF301\ngo UC:1\nenter 1.60\n" +
                             filed + "press F9\npress F10\nmessage Order 3001 has been changed\nanswer N\n",
                         "IRIS"),
            "");
}

// 200 pounds too many have come from the start. Another bill has brought 400 while the first one was voided.
TEST_F(seed_buyer, asks_before_a_bill_comes_back_whose_order_others_have_received) {
  const auto receive = [](const std::string& number, const std::string& line, const std::string& quantity) {
    return "open VB\nenter BASIN | " + number + "\nclick Receiving\ngo BQ:1\nenter 3001\ngo IN:1\n" + line +
           "\ngo QR:1\nenter " + quantity + "\n" + filed + "press F9\n";
  };
  // Stops at the answer and doesn't expect the bill to be gone, because a question follows where
  // the order waits for less.
  const std::string unvoid = "press F8\nmessage or delete\nanswer U\n",
                    first = "open VB\ngo VB\nenter 6001\n";
  // With no other bill there, the 1200 pounds may be voided and brought back unasked, although
  // only 1000 were ordered. After the second bill 1000 - 400 = 600 are open, and 1200 would be too
  // many. No must leave the first bill void and on the screen, and the order at 600.
  EXPECT_EQ(company.play("pass greater than on order\nopen BQ\nenter BASIN | 1000 | CLV12\n" + filed +
                             "press F9\n" + receive("X-1", "enter CLV12.C3", "1200") + first + undone("V") +
                             first + undone("U") + first + undone("V") + "press F9\n" +
                             receive("X-2", "enter CLV12.C3", "400") + first + unvoid +
                             "message Order 3001 waits for less\nanswer N\nexpect VB = 6001\npress F9\n" +
                             order_awaits("1", "600"),
                         "IRIS"),
            "");
  EXPECT_EQ(company.check(), "");
}

// 600 of 1000 pounds have come, 12 bags. Meant were bags all the while, and 20 of them.
TEST_F(seed_buyer, tells_what_is_still_to_come_in_another_unit) {
  // What has come is turned into the new unit, while the ordered number stays as typed until it is
  // changed. So the line first awaits 1000 - 12 = 988 bags, and with 20 ordered it awaits 20 - 12
  // = 8.
  EXPECT_EQ(
      company.play("open BQ\nenter BASIN | 1000 | ALF301\n" + filed +
                       "press F9\nopen VB\nenter BASIN | X-1\nclick Receiving\ngo BQ:1\nenter 3001\ngo QR:1\n"
                       "enter 600\ngo IN:1\nenter ALF301.A26\n" +
                       filed +
                       "press F9\nopen BQ\ngo BQ\nenter 3001\ngo UM:1\nenter U\nexpect ND:1 = 988\ngo QO:1\n"
                       "enter 20\n" +
                       filed + "press F9\n" + order_awaits("1", "8"),
                   "IRIS"),
      "");
}

// A line that has the variety already becomes that of the order, and isn't bought twice. Clover isn't on it.
TEST_F(seed_buyer, finds_the_order_for_a_line_that_was_typed_before_it) {
  // The alfalfa keeps its lot, place and 6000 pounds and takes the order's price: 6000 * 2.10 =
  // 12600.00, and the clover adds 18.50. On the clover line the order has nothing to offer, but
  // the line stays as it is and can be filed after the message. Only the alfalfa counts: 10000 -
  // 6000 = 4000.
  EXPECT_EQ(
      company.play(
          "open BQ\nenter BASIN | 10000 | ALF301\ngo UC:1\nenter 2.10\n" + filed + "press F9\n" +
              "open VB\nenter BASIN | X-1 | 6000 | ALF301.A26 | 10 | CLV12.C3\nclick Receiving\ngo BQ:1\n"
              "enter 3001\nexpect IN:1 = ALF301.A26\nexpect LOC:1 = WH1\nexpect QR:1 = 6000\n"
              "expect WG = 12618.50\ngo BQ:2\n"
              "enter 3001\nmessage Nothing is open on this order\nanswer\nexpect IN:2 = CLV12.C3\n"
              "press F10\n"
              "message not found on order 3001\nanswer\nexpect NM empty\npress F9\n" +
              order_awaits("1", "4000"),
          "IRIS"),
      "");
  EXPECT_EQ(company.check(), "");
}

// 600 of 1000 pounds were typed already when the right order was named, after a mistyped number. A line whose
// lot has been told is no mistake: the other one stays then.
TEST_F(seed_buyer, takes_the_lines_of_the_right_order_in_place_of_a_wrong_one) {
  // An unknown number changes nothing, and BQ:2 shows 3001 again. The right order then replaces
  // both lines, with its own 500 pounds and not the 600 typed for the wrong one, and the ship-to
  // of the first order goes too. Once a lot is told for the clover, that line is kept and the
  // first order's lines come after it, while the corn without a lot gives way.
  EXPECT_EQ(
      company.play("open BQ\nenter BASIN | 1000 | ALF301 | 300 | SWG5.S1\nclick Details\ngo ST\nenter HOLM\n"
                   "click Order\n" +
                       filed + "enter BASIN | 500 | CLV12 | 20 | CRN4210\ngo DS:3\nenter Hauling\n" + filed +
                       "press F9\nopen VB\nenter BASIN | W-1\nclick Receiving\ngo BQ:1\nenter 3001\n"
                       "expect IN:1 = ALF301\ngo QR:1\nenter 600\ngo BQ:2\nenter 3999\n"
                       "message Order not found\nanswer\nexpect BQ:2 = 3001\nenter 3002\n"
                       "expect IN:1 = CLV12\nexpect QR:1 = 500\nexpect IN:2 = CRN4210\nexpect IN:3 empty\n"
                       "click Details\nexpect ST empty\nclick Receiving\ngo IN:1\nenter CLV12.C3\ngo BQ:2\n"
                       "enter 3001\nexpect IN:1 = CLV12.C3\nexpect IN:2 = ALF301\nexpect IN:3 = SWG5.S1\n",
                   "IRIS"),
      "");
}

// 1000 pounds of alfalfa and 300 of clover have come for 2655.00, with a test for 45.00. They were meant for
// the second order, which waits for more and pays less. The clover goes along, until somebody
// says that it was the first one's after all.
TEST_F(seed_buyer, keeps_what_has_come_when_the_order_of_a_filed_invoice_is_put_right) {
  // The test has a price but no quantity, on the line after the two kinds of seed.
  const auto order = [](const char* lines, const char* price) {
    return std::string("enter BASIN | ") + lines + "\ngo UC:1\nenter " + price +
           "\ngo DS:3\nenter Germination test\ngo UC:3\nenter 45.00\n" + filed;
  };
  const auto awaits = [](const char* number, const char* alfalfa, const char* clover) {
    return std::string("open BQ\ngo BQ\nenter ") + number + "\nclick Receiving\nexpect ND:1 = " + alfalfa +
           "\nexpect ND:2 = " + clover + "\npress F9\n";
  };
  // Checked after every change of the order. The 2700.00 are 1000 * 2.10 = 2100.00 for alfalfa,
  // 555.00 for clover and 45.00 for the test. With the second order's 2.00 the total would be
  // 100.00 less.
  const std::string show = "go VB\nenter 6001\nexpect @ = Select:\nclick Receiving\n",
                    as_it_came =
                        "expect QR:1 = 1000\nexpect IN:1 = ALF301.A26\nexpect QR:2 = 300\n"
                        "expect IN:2 = CLV12.C3\nexpect IN:4 empty\nexpect WG = 2700.00\n";
  EXPECT_EQ(
      company.play(
          "open BQ\n" + order("1000 | ALF301 | 300 | CLV12", "2.10") +
              order("3000 | ALF301 | 800 | CLV12", "2.00") +
              "press F9\nopen VB\nenter BASIN | W-1\nclick Receiving\ngo BQ:1\nenter 3001\n"
              "go IN:1\nenter ALF301.A26\ngo IN:2\nenter CLV12.C3\n" +
              filed + show + as_it_came +
              "go BQ:1\npress End Shift+Home Delete Enter\nexpect BQ:1 empty\ngo BQ:1\n"
              "enter 3002\nmessage The lines stay as they are. 3002\nanswer\n"
              "expect BQ:2 = 3002\nexpect BQ:3 = 3002\n" +
              as_it_came + filed + awaits("3001", "1000", "300") + awaits("3002", "2000", "500") + show +
              "pass The lines stay\ngo BQ:2\npress End Shift+Home\nenter 3001\nexpect BQ:1 = 3001\ngo BQ:1\n"
              "press End Shift+Home\nenter 3002\nexpect BQ:2 = 3001\n" +
              as_it_came + filed + "press F9\n" + awaits("3001", "1000", "0") + awaits("3002", "2000", "800"),
          "IRIS"),
      "");
  EXPECT_EQ(company.check(), "");
}

// The freight came with the seed, which the right order wants without any: the wrong one still waits for
// both.
TEST_F(seed_buyer, leaves_freight_with_its_seed_when_the_order_of_a_filed_invoice_is_put_right) {
  // Naming the second order for the seed takes the freight along, though that order has no such
  // line. So filing tells that it wasn't found, and files it all the same. The first order gets
  // back both the 600 pounds and its 1 freight, as nothing on the bill belongs to it any longer.
  EXPECT_EQ(company.play("open BQ\nenter BASIN | 600 | ALF301 | 1 | FRT\ngo UC:2\nenter 70\n" + filed +
                             "enter BASIN | 600 | ALF301\n" + filed +
                             "press F9\nopen VB\nenter BASIN | W-1\nclick Receiving\ngo BQ:1\nenter 3001\n"
                             "go IN:1\nenter ALF301.A26\n" +
                             filed +
                             "go VB\nenter 6001\nexpect @ = Select:\nclick Receiving\ngo BQ:1\n"
                             "press End Shift+Home\nenter 3002\nmessage The lines stay\nanswer\n"
                             "expect BQ:2 = 3002\npress F10\nmessage not found on order 3002\nanswer\n"
                             "expect NM empty\npress F9\n" +
                             order_awaits("1", "600") + order_awaits("2", "1"),
                         "IRIS"),
            "");
  EXPECT_EQ(company.check(), "");
}

// 1000 pounds of brome have come, not of alfalfa, and on the order that has it cheaper.
TEST_F(seed_buyer, keeps_what_has_come_when_variety_and_order_of_a_filed_invoice_are_put_right) {
  // The 1000 pounds received stay, although the second order would offer 3000. But the price
  // follows the order this time, as the filed one was for another variety: 1000 * 2.00 = 2000.00.
  // No message is expected, and the first order awaits its 1000 again.
  EXPECT_EQ(company.play("open BQ\nenter BASIN | 1000 | ALF301\n" + filed +
                             "enter BASIN | 3000 | BRM40\ngo UC:1\nenter 2.00\n" + filed +
                             "press F9\nopen VB\nenter BASIN | W-1\nclick Receiving\ngo BQ:1\nenter 3001\n"
                             "go IN:1\nenter ALF301.A26\n" +
                             filed +
                             "go VB\nenter 6001\nexpect @ = Select:\nclick Receiving\ngo IN:1\n"
                             "enter BRM40.B7\ngo BQ:1\npress End Shift+Home\nenter 3002\n"
                             "expect QR:1 = 1000\nexpect IN:1 = BRM40.B7\nexpect WG = 2000.00\n" +
                             filed + "press F9\n" + order_awaits("1", "1000"),
                         "IRIS"),
            "");
  EXPECT_EQ(company.check(), "");
}

// Nobody has received clover on an order for switchgrass.
TEST_F(seed_buyer, takes_the_lines_of_the_right_order_on_a_filed_invoice_when_it_has_other_seed) {
  // With no seed in common there is nothing to keep, so the filed line is replaced as on a new
  // bill: 500 pounds of switchgrass, and nothing beneath it. Filing must still give the 1000
  // pounds of clover back to the first order.
  EXPECT_EQ(company.play(
                "open BQ\nenter BASIN | 1000 | CLV12.C3\n" + filed + "enter BASIN | 500 | SWG5.S1\n" + filed +
                    "press F9\nopen VB\nenter BASIN | W-1\nclick Receiving\ngo BQ:1\nenter 3001\n" + filed +
                    "go VB\nenter 6001\nexpect @ = Select:\nclick Receiving\ngo BQ:1\n"
                    "press End Shift+Home\nenter 3002\nexpect IN:1 = SWG5.S1\nexpect QR:1 = 500\n"
                    "expect IN:2 empty\n" +
                    filed + "press F9\n" + order_awaits("1", "1000"),
                "IRIS"),
            "");
  EXPECT_EQ(company.check(), "");
}

// 700 pounds have come, at 2.07, by barge. Both orders say something else.
TEST_F(seed_buyer, tells_the_right_order_and_vendor_what_was_typed_for_the_wrong_ones) {
  // Both orders name the same buyer, so the one shown on the bill can come from either.
  const auto order = [](const char* line) {
    return std::string("enter BASIN | ") + line + "\nclick Details\ngo OB\nenter Iris\nclick Order\n" + filed;
  };
  // The ship-to was typed before the vendor was put right and must outlast that. Quantity, price
  // and carrier were typed while the first order was named and must outlast the change to the
  // second: QO:1 shows its 800 ordered, but 700 are received for 700 * 2.07 = 1449.00. The first
  // order is left with its whole 1000.
  EXPECT_EQ(
      company.play("open BQ\n" + order("1000 | ALF301") + order("800 | ALF301") +
                       "press F9\nopen VB\nenter HOLM | X-1\nclick Details\ngo ST\nenter RUSK-E\ngo NM\n"
                       "enter BASIN\nexpect ST = RUSK-E\nclick Receiving\ngo BQ:1\nenter 3001\ngo IN:1\n"
                       "enter ALF301.A26\ngo QR:1\nenter 700\nclick Invoice\ngo UP:1\nenter 2.07\n"
                       "click Details\nexpect OB = Iris\ngo SV\nenter BARGE\nclick Receiving\ngo BQ:1\n"
                       "enter 3002\nexpect QO:1 = 800\nexpect QR:1 = 700\nexpect WG = 1449.00\n"
                       "click Details\nexpect SV = BARGE\n" +
                       filed + "press F9\n" + order_awaits("1", "1000"),
                   "IRIS"),
      "");
  EXPECT_EQ(company.check(), "");
}

// Two lines of different orders are marked. F1 and F5 show what stands behind a line.
TEST_F(seed_buyer, picks_what_has_come_from_the_vendors_open_orders) {
  const std::string order = "open BQ\nenter BASIN | 1000 | ALF301 | 500 | CLV12\n" + filed +
                            "enter BASIN | 77 | BRM40\n" + filed + "press F9\n";
  // The list shows the open lines of both orders in a row: alfalfa, clover, brome. Down and Space
  // takes just the clover. Then Space, twice Down and Space mark the first and the third, and the
  // cursor must stand on the next free line, BQ:3. In the end the first order awaits 0 of alfalfa
  // and still 500 of clover, which the emptied form of X-0 hasn't taken.
  EXPECT_EQ(company.play(
                order +
                    "open VB\nenter COATWELL\nmessage Hold for\nanswer Y\nclick Receiving\ngo BQ:1\n"
                    "type *\nmessage Vendor has no open orders\nanswer\npress F6\n"
                    "enter BASIN | X-0\nclick Receiving\ngo BQ:1\ntype *\npress Down Space Enter\n"
                    "expect IN:1 = CLV12\nexpect IN:2 empty\npress F6\nexpect NM empty\n"
                    "enter BASIN | X-1\nclick Receiving\ngo BQ:1\ntype *\npress Space Down Down Space Enter\n"
                    "expect IN:1 = ALF301\nexpect QR:2 = 77\nexpect at BQ:3\ngo BQ:2\npress F1\n"
                    "expect screen BQ\nexpect IN:1 = BRM40\npress F9\ngo IN:2\nenter BRM40.B7\ngo IN:2\n"
                    "press F5\nmessage On Hand: 15,300 Lb\npress Esc\ngo IN:2\npress F1\n"
                    "expect screen LOT\nexpect CODE = B7\npress F9\ngo IN:1\nenter ALF301.A26\n" +
                    filed + "press F9\n" + order_awaits("1", "0") + order_awaits("2", "500"),
                "IRIS"),
            "");
  EXPECT_EQ(company.check(), "");
}

// 700 pounds for 1,749.99 in all, which no price makes. The corn costs the same per bag as if it had never
// been told in pounds.
TEST_F(seed_buyer, has_the_totals_and_costs_of_a_filed_order_to_the_cent) {
  // 1749.99 / 700 is 2.5000 to four decimals, which would make 1750.00, so the typed total has to
  // be kept beside the price. It holds for the whole 700 pounds only: 600 cost 600 * 2.5000 =
  // 1500.00, and back at 700 the amount must be 1749.99 again.
  EXPECT_EQ(company.play("open BQ\nenter BASIN\ngo QO:1\nenter 700 | ALF301.A27\ngo XC:1\nenter 1749.99\n"
                         "go QO:2\nenter 100 | CRN4210.4210-R\ngo UM:2\nenter L\nclick Receiving\ngo PL:2\n"
                         "press F10\nexpect NM empty\ngo BQ\nenter 3001\nexpect @ = Select:\n"
                         "click Order\nexpect XC:1 = 1749.99\ngo UM:2\nenter U\nexpect UC:2 = 124.4594\n"
                         "pass Abandon | Y\npress F9\nopen VB\nenter BASIN | T-1\nclick Receiving\ngo BQ:1\n"
                         "enter 3001\nclick Invoice\nexpect AM:1 = 1749.99\ngo QO:1\nenter 600\n"
                         "expect AM:1 = 1500.00\ngo QO:1\nenter 700\nexpect AM:1 = 1749.99\n"),
            "");
}

// The vendor was typed this time, so an order of somebody else has to be confirmed, and its
// vendor's hold as well. Yes to both takes the lines but leaves Basin as the vendor.
TEST_F(seed_buyer, asks_before_it_takes_the_order_of_another_vendor_or_one_on_hold) {
  // Two rates are filed for alfalfa, so the program asks which to use, and 2 stands for the
  // second, 3.0. The tax gets a line of its own, DS:3, after the lines that came from the two
  // orders.
  EXPECT_EQ(
      company.play("open COMMISSION\nenter ALFALFA | 2.5[2160] | ALFALFA | 3.0\npress F10\nexpect menu\n"
                   "open BQ\nenter BASIN | 1000 | ALF301\n" +
                       filed + "enter COATWELL | 50 | INOC4\n" + filed +
                       "press F9\nopen VB\nenter BASIN | H-1\nclick Receiving\ngo BQ:1\nenter 3002\n"
                       "message Contract belongs to Coatwell Seed Treatments\nanswer Y\n"
                       "message Vendor has a hold on all activity\nanswer Y\nexpect NM = BASIN\n"
                       "expect IN:1 = INOC4\ngo BQ:2\nenter 3001\nmessage Calculate commission tax\n"
                       "answer 2\nexpect DS:3 = ALFALFA commission tax @ 3.0%\nexpect WG = 2280.50\n",
                   "IRIS"),
      "");
}

// What was received on the first vendor's order is open there again, until that one turns out to be right.
TEST_F(seed_buyer, asks_whether_the_order_stays_when_the_vendor_is_corrected) {
  // No drops the order from the lines but keeps the 1000 pounds, and once filed the order awaits
  // them all again. On the second bill the vendor is changed and changed back before filing. There
  // the order must return to both lines by itself, as the filed bill closes it, which takes 300 of
  // clover and 200 of brome.
  EXPECT_EQ(
      company.play("open BQ\nenter BASIN | 1000 | CLV12\n" + filed +
                       "press F9\nopen VB\nenter BASIN | V-1\nclick Receiving\ngo BQ:1\nenter 3001\n"
                       "go IN:1\nenter CLV12.C3\n" +
                       filed +
                       "go VB\nenter 6001\nexpect @ = Select:\ngo NM\nenter HOLM\n"
                       "message Contract belongs to Basin\nanswer N\nclick Receiving\nexpect BQ:1 empty\n"
                       "expect QR:1 = 1000\n" +
                       filed + "press F9\nopen BQ\ngo BQ\nenter 3001\nclick Receiving\nexpect ND:1 = 1000\n" +
                       "press F6\nenter BASIN | 300 | CLV12 | 200 | BRM40\n" + filed +
                       "press F9\nopen VB\nenter BASIN | V-2\nclick Receiving\ngo BQ:1\nenter 3002\n"
                       "go IN:1\nenter CLV12.C3\ngo IN:2\nenter BRM40.B7\ngo NM\nenter HOLM\n"
                       "message Contract belongs to Basin\nanswer N\ngo NM\nenter BASIN\n"
                       "click Receiving\nexpect BQ:2 = 3002\n" +
                       filed + "press F9\nopen BQ\ngo BQ\nenter 3002\nexpect FL = 1\n",
                   "IRIS"),
      "");
  EXPECT_EQ(company.check(), "");
}

// 100 pounds for 250.00; by the bag of 50 pounds they would be 100 bags. Voided, nothing is expected any
// more.
TEST_F(seed_buyer, orders_at_a_cost_worked_out_from_the_amount) {
  // The price is worked out from the amount, 250.00 / 100 = 2.5000, and follows the unit: a bag of
  // 50 costs 125.0000, so 100 bags and the pallets make 12530.00. With the copy there are two
  // orders of 100 bags. After the first is voided only the other counts, 100 * 50 = 5,000 pounds,
  // and not 10,000.
  EXPECT_EQ(
      company.play("open BQ\nenter BASIN | 100 | CLV12\ngo XC:1\nenter 250.00\nexpect UC:1 = 2.5000\n"
                   "go QO:2\nenter 2\ngo DS:2\nenter Pallets\ngo XC:2\nenter 30.00\nexpect GT = 280.00\n"
                   "go UM:1\nenter U\nexpect UC:1 = 125.0000\nexpect GT = 12530.00\n" +
                       filed +
                       "press Shift+F3\npress Enter\nexpect BQ = 3001\npress Alt+F10\nmessage Copy\n"
                       "answer Y\nexpect BQ = 3002\n" +
                       filed + "go BQ\nenter 3001\n" + undone("V") +
                       "press F9\nopen VB\nenter BASIN | V-1\ngo IN:1\nenter CLV12.C3\ngo IN:1\npress F5\n"
                       "message Expected: 5,000 Lb\n",
                   "IRIS"),
      "");
  EXPECT_EQ(company.check(), "");
}

// 80 pounds were billed at 2.40 though they were ordered for 2.10, and others have come before: that part of
// the bill brings none.
TEST_F(seed_buyer, keeps_what_was_typed_when_an_order_is_named_whether_or_not_it_is_the_right_one) {
  // 80 * 2.40 = 192.00 and the typed 500.00 make 692.00. At the order's 2.10 it would be 668.00.
  const std::string as_typed = "expect QR:1 = 80\nexpect WG = 692.00\nexpect QR:2 = 1\nexpect UM:2 = L\n";
  // The order is named on each line, emptied on the first and named again there, and the same
  // figures must show after every step. The second line, with 7 at LC:2, takes nothing from the
  // order although its QR is 1: 1000 - 80 leaves 920, and not 919.
  EXPECT_EQ(
      company.play(
          "open BQ\nenter BASIN | 1000 | ALF301\ngo UC:1\nenter 2.10\n" + filed +
              "press F9\nopen VB\nenter BASIN | B-1\ngo QO:1\nenter 80 | ALF301.A26\n"
              "go UP:1\nenter 2.40\ngo QO:2\nenter 7 | ALF301.A26\ngo AM:2\nenter 500.00\n"
              "click Costs\ngo LC:2\nenter 7\nclick Receiving\ngo QR:2\nenter 1\ngo BQ:1\nenter 3001\n" +
              as_typed + "go BQ:2\nenter 3001\n" + as_typed + "go BQ:1\npress Ctrl+A Backspace Enter\n" +
              as_typed + "go BQ:1\nenter 3001\n" + filed + "press F9\n" + order_awaits("1", "920"),
          "IRIS"),
      "");
}

// 100 bushels at 6.60 are 6,000 of the 60,000 pounds that were ordered, also when another order was named by
// mistake.
TEST_F(seed_buyer, receives_the_typed_bushels_of_an_order_in_pounds) {
  // The amount is the typed one, 100 * 6.60 = 660.00. At the order's 0.10 the 6000 pounds would
  // cost 600.00.
  const std::string right = "go BQ:1\nenter 3001\nexpect QR:1 = 6000\nexpect WG = 660.00\n";
  // The order in bushels turns the line back into 100, and the first one must make 6000 of it
  // again, not 100 pounds. That is why the same check stands before and after the slip. At the end
  // 60000 - 6000 = 54000 are open.
  EXPECT_EQ(company.play("pass add it now | Y\nopen BQ\nenter BASIN | 60000\ngo UM:1\nenter L\ngo IN:1\n"
                         "enter WHT88\ngo UC:1\nenter 0.10\n" +
                             filed + "enter BASIN | 10 | WHT88\ngo UC:1\nenter 6.00\n" + filed +
                             "press F9\nopen VB\nenter BASIN | B-1\ngo QO:1\nenter 100 | WHT88.W3\ngo UP:1\n"
                             "enter 6.60\nclick Receiving\n" +
                             right + "go BQ:1\nenter 3002\nexpect QR:1 = 100\n" + right + filed +
                             "press F9\n" + order_awaits("1", "54000"),
                         "IRIS"),
            "");
}

// They cost 2.15 usually, and 1.70 only on an order that had nothing to do with them. Freight has no usual
// price.
TEST_F(seed_buyer, pays_the_usual_price_again_when_a_wrong_order_is_emptied) {
  // With the order on both lines the bill has 80 * 1.70 = 136.00 for seed and 2 * 40 = 80.00 for
  // freight.
  const std::string slip = "enter 3001\nexpect WG = 216.00\n", emptied = "press Ctrl+A Backspace Enter\n";
  // Emptying the seed line changes that line only: 80 * 2.15 = 172.00 and the freight's 80.00 make
  // 252.00. Emptying the freight line takes its price away without putting another in its place,
  // so 172.00 remain.
  EXPECT_EQ(company.play("open BQ\nenter BASIN | 1000 | ALF301\ngo UC:1\nenter 1.70\ngo QO:2\nenter 2 | FRT\n"
                         "go UC:2\nenter 40\n" +
                             filed +
                             "press F9\nopen VB\nenter BASIN | B-1\ngo QO:1\nenter 80 | ALF301.A26\n"
                             "go QO:2\nenter 2 | FRT\nclick Receiving\ngo BQ:1\nenter 3001\ngo BQ:2\n" +
                             slip + "go BQ:1\n" + emptied + "expect WG = 252.00\ngo BQ:2\n" + emptied +
                             "expect WG = 172.00\n",
                         "IRIS"),
            "");
}

// The first order has that lot by now, too, from an earlier bill.
TEST_F(seed_buyer, receives_the_lot_that_was_typed_when_its_order_is_put_right) {
  // Must be set before anything is played, so that orders are split by lot from the first bill on.
  ASSERT_TRUE(put_setting(company.open(), "SPLITBQLINE", "Y"));
  const std::string order = "enter BASIN | 1000 | ALF301\n" + filed;
  // The first bill brings 400 pounds of A26 on order 3001. The second names that order by mistake
  // and then 3002, and must keep its typed lot and 300 pounds through both. So 3001 is charged
  // with the first bill only: 1000 - 400 = 600.
  EXPECT_EQ(company.play("open BQ\n" + order + order +
                             "press F9\nopen VB\nenter BASIN | X-1 | 400 | ALF301.A26\nclick Receiving\n"
                             "go BQ:1\nenter 3001\n" +
                             filed +
                             "enter BASIN | X-2 | 300 | ALF301.A26\ngo BQ:1\nenter 3001\ngo BQ:1\n"
                             "enter 3002\nexpect IN:1 = ALF301.A26\nexpect QR:1 = 300\n" +
                             filed + "press F9\n" + order_awaits("1", "600"),
                         "IRIS"),
            "");
  EXPECT_EQ(company.check(), "");
}

// The alfalfa came in another lot than was typed first. For 333 pounds of clover 700.00 were agreed in all.
TEST_F(seed_buyer, splits_an_order_by_the_lots_that_have_come_after_all) {
  ASSERT_TRUE(put_setting(company.open(), "SPLITBQLINE", "Y"));
  // Ends before the quantity, which each use puts after it. The total must be the same whether or
  // not the order is split: 4000 * 2.15 = 8600.00, and 700.00 for clover.
  const std::string order = "open BQ\ngo BQ\nenter 3001\nexpect GT = 9300.00\nexpect QO:1 = ";
  EXPECT_EQ(company.play(
                "open BQ\nenter BASIN | 4000 | ALF301 | 333 | CLV12\ngo XC:2\nenter 700.00\n" + filed +
                    "press F9\nopen VB\nenter BASIN | X-1\nclick Receiving\ngo BQ:1\nenter 3001\n"
                    "go QR:1\nenter 1000\ngo IN:1\nenter ALF301.A26\ngo QR:2\nenter 0\n" +
                    filed + "go VB\nenter 6001\ngo IN:1\nenter ALF301.A25\n" + filed + "press F9\n" + order +
                    "3000\nexpect IN:2 = ALF301.A25\nexpect IN:3 = CLV12\nexpect XC:3 = 700.00\n"
                    "press F9\nopen VB\ngo VB\nenter 6001\n" +
                    undone("V") + "press F9\n" + order +
                    "4000\nexpect IN:2 = CLV12\nexpect XC:2 = 700.00\nexpect IN:3 empty\n",
                "IRIS"),
            "");
  EXPECT_EQ(company.check(), "");
}

// 300 of 1000 pounds have come. Whoever has forgotten to name the order does so on the filed bill.
TEST_F(seed_buyer, has_received_what_was_typed_before_its_order_was_named) {
  // The filed line takes the first of two lines with the same variety, and the other 500 pounds
  // must not be added to a bill that has its seed. On the next bill 2 bags become 100 pounds, the
  // unit of the order. So 1000 - 300 - 100 = 600 are open on the first line and all 500 on the
  // second.
  EXPECT_EQ(company.play("open BQ\nenter BASIN | 1000 | ALF301 | 500 | ALF301\n" + filed +
                             "press F9\nopen VB\nenter BASIN | X-1 | 300 | ALF301.A26\n" + filed +
                             "go VB\nenter 6001\nexpect @ = Select:\nclick Receiving\ngo BQ:1\nenter 3001\n"
                             "expect QR:1 = 300\nexpect IN:1 = ALF301.A26\nexpect IN:2 empty\n" +
                             filed +
                             "enter BASIN | X-2 | 2 | ALF301.A26\ngo UM:1\nenter U\nclick Receiving\n"
                             "go BQ:1\nenter 3001\nexpect QR:1 = 100\nexpect UM:1 = L\n" +
                             filed + "press F9\n" + order_awaits("1", "600") + order_awaits("2", "500"),
                         "IRIS"),
            "");
  EXPECT_EQ(company.check(), "");
}

// Nobody has said yet that just one has come of the 70.
TEST_F(seed_buyer, receives_all_that_was_ordered_when_only_the_lot_was_typed_before) {
  // The lot alone sets the quantity to 1, which nobody typed, so the order's 70 may replace it.
  // The typed lot stays and no second line appears. A quantity that was typed is kept instead, as
  // the 300 pounds further down show.
  EXPECT_EQ(company.play("open BQ\nenter BASIN | 70 | ALF301\n" + filed +
                             "press F9\nopen VB\nenter BASIN | X-1\nclick Receiving\ngo IN:1\n"
                             "enter ALF301.A26\nexpect QR:1 = 1\ngo BQ:1\nenter 3001\nexpect QR:1 = 70\n"
                             "expect IN:1 = ALF301.A26\nexpect IN:2 empty\n" +
                             filed + "press F9\n" + order_awaits("1", "0"),
                         "IRIS"),
            "");
  // Also when 300 pounds were counted and nothing else told: those of the order's only line.
  EXPECT_EQ(company.play("open BQ\nenter BASIN | 1000 | ALF301.A26\n" + filed +
                             "press F9\nopen VB\nenter BASIN | X-2 | 300\nclick Receiving\ngo BQ:1\n"
                             "enter 3002\nexpect QR:1 = 300\nexpect IN:2 empty\n" +
                             filed + "press F9",
                         "IRIS"),
            "");
  EXPECT_EQ(company.check(), "");
}

// 400 of 1000 pounds of pure live seed have come in a lot, and go back. They are 1000 still.
TEST_F(seed_buyer, awaits_as_much_pure_live_seed_as_was_ordered_before_its_lot_was_known) {
  // Set before the order is made, because the lot's line has to be split off when the first bill
  // is filed.
  ASSERT_TRUE(put_setting(company.open(), "SPLITBQLINE", "Y"));
  const std::string receive = "\nclick Receiving\ngo BQ:1\nenter 3001\n";
  EXPECT_EQ(company.play(
                "open BQ\nenter BASIN | 1000 | SWG5\nclick Receiving\ngo PL:1\n" + filed + "press F9\n" +
                    "open VB\nenter BASIN | X-1" + receive + "go IN:1\nenter SWG5.S1\ngo QR:1\nenter 400\n" +
                    filed + "press F2\n" + undone("V") + "enter BASIN | X-2" + receive +
                    "expect QR:1 = 1000\nexpect IN:2 empty\ngo QR:1\nenter 300\ngo IN:1\nenter SWG5.S1\n" +
                    filed + "press F9\n" + order_awaits("1", "700") + order_awaits("2", "0"),
                "IRIS"),
            "");
  EXPECT_EQ(company.check(), "");
}

}

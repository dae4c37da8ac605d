// Orders that are paid in advance, and what is put away when they are done with.
#include <gtest/gtest.h>
#include <unistd.h>
#include <future>
#include "cardpay/open_payments.h"
#include "get/common.h"
#include "rightskit/rightskit.h"
#include "seriesdefs/seriesdefs.h"
#include "tables/defaults.h"
#include "tables/gl.h"
#include "tests/fixtures/session.h"

namespace {

// Each test plays a script at the order screen of a fresh sample company, where an order is paid
// in advance by card, check or cash and F7 makes the receipt. The scripts begin with the shared
// steps in order, which leave an unfiled order open at its payments, and go on from there. What
// play returns is empty when every step went as written. Settings and users are put into the
// company before the script starts, and card charges left without a receipt are read from it
// afterwards.
struct paid_orders : testing::Test {
  sample_company company{"seed"};

  void SetUp() override {
    const int db = company.open();
    ASSERT_TRUE(put_setting(db, "CC TERMINAL", "TEST"));  // refuses 25.01
    company.close();
  }
};

// The day is fixed, because later steps compare with it. The order is for 2,410.00, and the last
// line ends with a break so that a test can add its own steps directly.
constexpr char order[] =
    "today 06152027\npass Calculate a discount | N\n"
    "open KO\nenter LINDEN | | 10 | CRN4210\nclick Payments\n";

// The first card has its receipt though the second is refused. The rest is paid by check and in cash.
TEST_F(paid_orders, get_a_receipt_for_whatever_was_charged) {
  // 125.00, 25.01 and 30.00 make 180.01. The first card gets receipt 5001 and leaves the total, so
  // 55.01 remain to be paid. Then the 25.01 is typed again as cash, which no terminal can refuse,
  // and goes with the check on receipt 5002. Once that one is voided, the order has only the
  // 125.00 again.
  ASSERT_EQ(
      company.play(std::string(order) +
                   "press F7\nmessage Pay Amount can't be zero\nanswer\n"
                   "go CC1\nenter 125.00 | 25.01 | 30.00\nexpect CCP = 180.01\npress F7\n"
                   "message The payment was declined because DECLINED\nanswer\n"
                   "expect CCT = 125.00\nexpect CC1 empty\nexpect CC2 = 25.01\nexpect CCP = 55.01\n"
                   "go CC2\nenter 0 | 30.00 | 25.01 | 4711\npress F7\nexpect CCT = 180.01\n"
                   "expect CCP empty\npress F9\n"
                   "open CR\ngo NO\nenter 5001\nexpect GT = 125.00\nexpect AC:1 = 2300\nexpect BK = 1010\n"
                   "go NO\nenter 5002\nexpect DS:1 = Check#: 4711\nexpect DS:2 = Cash Payment: 4711\n"
                   "press F8\nmessage or delete\nanswer V\nexpect @ = Add:\npress F9\n"
                   "open KO\ngo ON\nenter 26001\nclick Payments\nexpect CCT = 125.00\nexpect CCR:2 empty"),
      "");
  EXPECT_EQ(company.check(), "");
}

// The receipt is voided while the order is still open on the screen. On the way back to its
// payments the order has to look at the receipt again, or it would go on showing 50.00 that nobody
// has paid.
TEST_F(paid_orders, are_no_longer_paid_when_their_receipt_is_voided_beside_them) {
  EXPECT_EQ(
      company.play(std::string(order) +
                   "go CC4\nenter 50.00\npress F7\nexpect CCT = 50.00\nopen CR\npress F2\n"
                   "expect GT = 50.00\npress F8\nmessage or delete\nanswer V\nexpect @ = Add:\npress F9\n"
                   "click Order\nclick Payments\nexpect CCT empty\nexpect CCR:1 empty\n"),
      "");
}

// F10 files the order without it, and would have dropped the money unseen.
TEST_F(paid_orders, are_not_filed_without_a_receipt_unasked) {
  // After N the amount is still there and F7 can make its receipt. The second F10 then files
  // without asking, since no money is left without one.
  EXPECT_EQ(company.play(std::string(order) +
                         "go CC4\nenter 50.00\npress F10\nmessage 50.00 was typed as paid in advance\n"
                         "answer N\nexpect at CC1\nexpect CC4 = 50.00\npress F7\nexpect CCT = 50.00\n"
                         "click Order\ngo OQ:1\nenter 12\npress F10\nexpect NA empty"),
            "");
  // Once, when nothing else speaks against the order.
  EXPECT_EQ(company.play("pass Calculate a discount | N\npass Redo as CASH\nopen KO\n"
                         "enter OTTO\ngo OQ:1\nenter 70 | CRN4210.4210-F\nclick Payments\ngo CC4\n"
                         "enter 50.00\npress F10\nmessage credit limit - file anyway\nanswer N\npress F10\n"
                         "message credit limit - file anyway\nanswer Y\n"
                         "message 50.00 was typed as paid in advance\nanswer Y\nexpect NA empty"),
            "");
}

// Nobody knows whether the card was charged: it isn't charged again, and the note stays for whoever looks.
TEST_F(paid_orders, charge_no_card_twice_when_the_terminal_breaks_off) {
  // The amount is cleared although no receipt was made. That is what stops a second charge: the
  // next F7 finds nothing to pay.
  ASSERT_EQ(
      company.play(std::string(order) + "go CC1\nenter 125.04\npress F7\nmessage An error occured\nanswer\n"
                                        "message hasn't told whether the card was charged\nanswer\n"
                                        "expect CC1 empty\nexpect CCP empty\nexpect CCR:1 empty\n"
                                        "press F7\nmessage Pay Amount can't be zero\nanswer"),
      "");
  const std::vector<stray_payment> strays = stray_card_payments(company.open());
  ASSERT_EQ(strays.size(), 1U);
  EXPECT_NE(strays[0].description.find("$125.04, answer unknown"), std::string::npos)
      << strays[0].description;
}

// The account that it is posted to is deleted by another station after the first card was charged.
TEST_F(paid_orders, charge_no_card_twice_when_the_receipt_is_refused) {
  // This thread plays the other station, with the company open while the script runs on a thread
  // of its own.
  const int db = company.open();
  const std::filesystem::path charged = company.folder / "charged.png";
  // It has to be launch::async. A deferred task would only begin at desk.get(), and the loop below
  // would wait in vain for the picture.
  auto desk = std::async(std::launch::async, [&] {
    return company.play(std::string(order) +
                        "go CC1\nenter 125.00 | 25.01\npress F7\nmessage The payment was declined\n"
                        "screenshot " +
                        charged.string() +
                        "\nwait 2000\nanswer\n"
                        "message no longer on file\nanswer\n"
                        "message The card is charged, but its receipt was not filed\nanswer\n"
                        "expect CC1 empty\nexpect CC2 = 25.01\nexpect CCP = 25.01\nexpect CCR:1 empty\n"
                        "go CC2\nenter 0\npress F7\nmessage Pay Amount can't be zero\nanswer");
  });
  // The picture is the signal that the first card is charged and the second refused. It is waited
  // for up to 30 seconds, 3000 times 10 ms. The script then rests for 2000 ms, in which the
  // account has to be deleted.
  for (int n = 0; n < 3000 && !std::filesystem::exists(charged); ++n) usleep(10'000);
  EXPECT_TRUE(TestLock(db, get::find_exact(T_SEED_ORDER, 1, "26001"), 0, nullptr, 0, nullptr))
      << "nobody else begins to change the order meanwhile";
  const mlDMA prepayments = get::find_exact(T_GL, gl::index::number, "2300");
  // The receipt for the 125.00 isn't filed yet, and this is the account it would be posted to.
  EXPECT_TRUE(rcdel(db, rcredl(db, prepayments)));
  // This waits until the script has ended, so the note about the charge has been written before it
  // is looked for.
  EXPECT_EQ(desk.get(), "");
  const std::vector<stray_payment> strays = stray_card_payments(db);
  ASSERT_EQ(strays.size(), 1U);
  EXPECT_NE(strays[0].description.find("$125.00, card *, approved as TEST1"), std::string::npos)
      << strays[0].description;
}

// He takes orders, but no money.
TEST_F(paid_orders, get_no_receipt_from_a_clerk_who_may_file_none) {
  company.open();
  // The administrator has to be there and signed on before another user is put in.
  ASSERT_TRUE(create_administrator("ANNA", "secret") && sign_on("ANNA", "secret"));
  // Orders are the only right given; there is none for receipts.
  const user_right orders{area::sales, right_to::sales_orders,
                          may::open | may::file | may::edit | may::refile};
  ASSERT_TRUE(put_user({"KIM", "", {area::sales | area::inventory, area::seed}, {orders}, true}, "secret"));
  company.close();
  EXPECT_EQ(
      company.play(std::string(order) + "go CC4\nenter 100.00\npress F7\nmessage You don't have the right\n"
                                        "answer\nexpect CCR:1 empty\nexpect CCP = 100.00",
                   "KIM"),
      "");
}

// It was renumbered since somebody chose it.
TEST_F(paid_orders, charge_no_card_without_an_account_for_it) {
  const int db = company.open();
  ASSERT_TRUE(put_module_setting(db, "cr", "cc", 2, nullptr, "98765"));
  company.close();
  // The account is looked for before the terminal is asked. As nothing was charged, the amount
  // stays in its field, unlike after an unknown answer.
  EXPECT_EQ(
      company.play(std::string(order) + "go CC1\nenter 125.00\npress F7\nmessage no account 98765\nanswer\n"
                                        "expect CC1 = 125.00\nexpect CCR:1 empty"),
      "");
  EXPECT_EQ(company.check(), "");
}

// Money from cards may wait on another account until the bank has it.
TEST_F(paid_orders, tell_once_that_a_card_goes_to_no_bank) {
  const int db = company.open();
  ASSERT_TRUE(put_module_setting(db, "cr", "cc", 2, nullptr, "5300"));
  company.close();
  // This is only told, not asked: after it the payment goes on and the receipt is made.
  EXPECT_EQ(company.play(std::string(order) + "go CC1\nenter 125.00\npress F7\nmessage not cash in bank\n"
                                              "answer\nexpect CCT = 125.00"),
            "");
}

// The account is changed in the defaults first, in the same session. After N nothing is posted:
// the 50.00 is still typed and the order isn't filed.
TEST_F(paid_orders, ask_before_money_goes_to_an_account_of_the_stock) {
  EXPECT_EQ(company.play("open DEFAULTS\ngo AC:7\nexpect PURPOSE:7 = Customers' prepayments\nenter 1210\n"
                         "press F10\n" +
                         std::string(order) +
                         "go CC4\nenter 50.00\npress F7\n"
                         "message 1210 is worth what the stock is\nanswer N\n"
                         "expect CC4 = 50.00\nexpect CCT empty\nexpect @ = Add:"),
            "");
}

// An order that an open one draws from stays, and so do those that aren't closed.
TEST_F(paid_orders, are_put_away_when_they_are_closed) {
  // Order 26001 is filed as closed and 26002 stays open. The purge refuses a day after today,
  // 06152027, and with today itself it deletes one document. Afterwards 26001 is unknown and would
  // be added as new, while 26002 is still found.
  ASSERT_EQ(
      company.play(
          std::string(order) +
          "go CC4\nenter 100.00\npress F7\nexpect CCT = 100.00\ngo FL\nenter 1\npress F10\n"
          "expect ON = 26002\nclick Order\ngo NA\nenter LINDEN | | 5 | BRM40\npress F10\nexpect ON = 26003\n"
          "press F9\n"
          "open PURGE\nenter 12312037\npress F10\nmessage This day is still to come\nanswer\nexpect at DAY\n"
          "enter 06152027\npress F10\nmessage carried forward\nanswer\n"
          "message Delete 1 closed order and 0 contracts\nanswer Y\nmessage 1 document was deleted\nanswer\n"
          "press F9\nopen KO\ngo ON\nenter 26001\nexpect @ = Add:\ngo ON\nenter 26002\nexpect @ = Select:"),
      "");
  EXPECT_EQ(company.check(), "");
}

// The key that takes a receipt off its list mustn't take a line off the order. So the total of
// 2,410.00 is compared twice, on the screen and again when the order is read back from the file.
TEST_F(paid_orders, keep_their_lines_when_a_receipt_is_taken_off_the_list) {
  EXPECT_EQ(company.play(std::string(order) +
                         "go CC4\nenter 100.00\npress F7\nexpect CCT = 100.00\ngo CCR:1\npress Ctrl+Delete\n"
                         "expect CCR:1 empty\nexpect CCT empty\nexpect PD empty\nexpect GT = 2,410.00\npress "
                         "F10\nexpect NA empty\n"
                         "go ON\nenter 26001\nexpect @ = Select:\nexpect GT = 2,410.00\nexpect CCT empty\n"),
            "");
  EXPECT_EQ(company.check(), "");
}

// It went off the order, and 100.00 that were paid with it.
TEST_F(paid_orders, keep_a_receipt_over_which_a_wrong_number_is_typed) {
  EXPECT_EQ(
      company.play(std::string(order) +
                   "go CC4\nenter 100.00\npress F7\nexpect CCT = 100.00\ngo CCR:1\nenter 5010\n"
                   "message There is no such receipt.\nanswer\nexpect CCR:1 = 5001\nexpect PD = 100.00"),
      "");
}

// The copy is a new order. If it took the receipt along, the same 100.00 would count as paid on
// two orders.
TEST_F(paid_orders, leave_their_money_to_themselves_when_they_are_copied) {
  EXPECT_EQ(company.play("pass Copy | Y\n" + std::string(order) +
                         "go CC4\nenter 100.00\npress F7\nexpect CCT = 100.00\npress Alt+F10\n"
                         "expect @ = Add:\nexpect CCA:1 empty\nexpect CCT empty\n"),
            "");
}

// The receipt isn't moved to the other customer; the clerk is told whose it is.
TEST_F(paid_orders, tell_whose_receipt_they_have_when_their_customer_is_corrected) {
  EXPECT_EQ(
      company.play(std::string(order) +
                   "go CC4\nenter 100.00\npress F7\nexpect CCT = 100.00\nclick Order\ngo NA\nenter OTTO\n"
                   "message CR# 5001 belongs to LINDEN\nanswer"),
      "");
}

// Rusk owes 12,875.50 from before.
TEST_F(paid_orders, stay_paid_in_advance_when_the_customer_of_their_receipt_is_corrected) {
  // Money from a customer who owes something could go against that debt. This receipt belongs to
  // an order, so it has to stay on 2300.
  EXPECT_EQ(company.play(std::string(order) +
                         "go CC4\nenter 100.00\npress F7\nexpect CCT = 100.00\nopen CR\npress F2\n"
                         "go NM\nenter RUSK\nexpect AC:1 = 2300\n"),
            "");
}

TEST_F(paid_orders, ask_about_the_day_of_their_receipt_where_it_can_be_answered) {
  const int db = company.open();
  record_ptr r(rconel(db, defaults::record));
  // The period begins on 07012027, after the day of the order, so the receipt's day falls outside
  // it.
  occ_put_text(r.get(), defaults::text::settings, defaults::settings::period_begin, "07012027");
  rcwrtd(db, r);
  company.close();
  // The question has to come up at the order screen when F7 is pressed, and with Y the receipt is
  // made there.
  EXPECT_EQ(
      company.play(
          std::string(order) +
          "go CC4\nenter 100.00\npress F7\nmessage outside current period\nanswer Y\nexpect CCT = 100.00"),
      "");
}

}

// Seed documents are filed while the clerk types on: here somebody has locked a lot that they need.
#include <gtest/gtest.h>

#include <future>

#include "modules/document/records.h"
#include "rightskit/rightskit.h"
#include "tables/gl.h"
#include "tables/seed_order.h"
#include "tables/seed_purchase.h"
#include "tests/fixtures/dying_station.h"

namespace {

// The tests share one pattern. The test locks a lot, a second thread plays the clerk's script, and
// a document that needs the lot can't finish its filing. A picture tells when the script has
// reached the point in question; then the test looks at the records or changes them, lets the lot
// go and takes the result of the script.
struct held_up : testing::Test {
  sample_company company{"seed"};
  // Members are built in the order they are declared, so company has to stay above db.
  int db = company.open();

  mlDMA find(table_slot table, int index, const char* number) const {
    return index_cursor(db, get_global_record()->tables[table][db].index[index]).is(number).first();
  }
  // The lock lasts as long as the returned pointer holds the record. A test ends the hold-up with
  // reset.
  record_ptr lock_lot(const char* number) const { return record_ptr(rcredl(db, find(T_LOT, 1, number))); }
  // A script tells by a picture how far it has come.
  std::string mark(const char* name) const { return "screenshot " + (company.folder / name).string() + "\n"; }
  // Looks every 10 ms, 3000 times, so it waits about 30 seconds. After that it returns without a
  // word, and the test goes on to its expectations.
  void await(const char* name) const {
    for (int n = 0; n < 3000 && !std::filesystem::exists(company.folder / name); ++n) usleep(10'000);
  }
  // Tells what is still open on the first line of an order. It is an empty text as long as the
  // order hasn't been filed, and the first test counts on that.
  std::string ordered(const char* number) const {
    const record_ptr order = read_of(db, T_SEED_ORDER, find(T_SEED_ORDER, seed_order::index::number, number));
    return text_in(order.get(), seed_order::text::open, 1);
  }
};
const std::string at_the_desk = "pass Calculate a discount | N\nopen KO\n";

TEST_F(held_up, the_next_order_can_be_typed_and_waits_only_when_it_is_filed) {
  record_ptr lot = lock_lot("A26");
  ASSERT_TRUE(lot);
  // play returns only when its script is done, so it needs a thread of its own while this one
  // holds the lock. The lot must be let go before desk.get(), or each would wait for the other.
  // Leaving early would do the same, as the future's destructor waits, too, and runs before that
  // of lot.
  auto desk = std::async(std::launch::async, [&] {
    return company.play(
        at_the_desk + "enter LINDEN | | 10 | ALF301.A26\npress F10\nexpect ON = 26002\nexpect IN:1 empty\n" +
        "pass The previous record is still filing\nenter LINDEN | | 5 | CLV12.C3\n" + mark("typed.png") +
        "press F10\nexpect ON = 26003\ngo ON\nenter 26001\nexpect OQ:1 = 10");
  });
  await("typed.png");
  // The picture is taken before F10 is pressed on the second order. The pause lets it get there,
  // so that both orders are waiting when the records are looked at.
  sleep(2);
  EXPECT_EQ(ordered("26001") + ordered("26002"), "");
  lot.reset();
  EXPECT_EQ(desk.get(), "");
  EXPECT_EQ(ordered("26001"), "10");
  EXPECT_EQ(ordered("26002"), "5");
  EXPECT_EQ(company.check(), "");
}

// A blend tells later ones of the same lot what they have found there.
TEST_F(held_up, what_is_typed_into_a_document_that_the_filing_changes_stays) {
  const std::string
      blend = "go IF:1\nenter ALF301.A26 | 1000\ngo IT:1\nenter PLOT1.F1\npress F10\nexpect DE empty\n",
      at_the_mill =
          "pass add it now | Y\npass has been used\npass Quantity on Hand\npass Split this line | N\n"
          "pass used at its former cost\npass taken at another cost\nopen BLEND\n";
  // Files B801 and B802 from the same lot. The correction of B801 to 900 then has to change B802
  // as well, while the clerk is typing 700 into it.
  ASSERT_EQ(company.play(at_the_mill + blend + blend), "");
  record_ptr lot = lock_lot("A26");
  ASSERT_TRUE(lot);
  auto mill = std::async(std::launch::async, [&] {
    return company.play(at_the_mill + "pass still filing\ngo PN\nenter B801\nexpect @ = Select:\ngo QF:1\n" +
                        "enter 900\npress F10\nexpect DE empty\ngo PN\nenter B802\nexpect @ = Select:\n" +
                        mark("shown.png") + "go QF:1\nenter 700\npress F10\nexpect DE empty\ngo PN\n" +
                        "enter B802\nexpect QF:1 = 700\n");
  });
  await("shown.png");
  // Gives the script time to type the 700 while B801 is still held up, so that its filing ends
  // under a changed form.
  sleep(2);
  lot.reset();
  EXPECT_EQ(mill.get(), "");
  EXPECT_EQ(company.check(), "");
}

// On the next order, or on an invoice that was open beside it.
TEST_F(held_up, an_order_is_found_by_whoever_names_it_at_once) {
  // begun is played before the order form is opened, and field leads to the place where the order
  // is named. The picture comes just before the number is entered. The short pause then lets Enter
  // fall while the order is still being filed.
  const auto names = [&](const std::string& begun, const std::string& order, const std::string& field) {
    record_ptr lot = lock_lot("A26");
    const std::string typed = order + ".png";
    auto desk = std::async(std::launch::async, [&] {
      return company.play(begun + at_the_desk +
                          "enter LINDEN | | 10 | ALF301.A26\npress F10\nexpect IN:1 empty\n" + field +
                          mark(typed.c_str()) + "enter " + order + "\nexpect IN:1 = ALF301.A26\n");
    });
    await(typed.c_str());
    usleep(300'000);
    lot.reset();
    EXPECT_EQ(desk.get(), "");
  };
  names("", "26001", "enter LINDEN\nclick Shipping\ngo CS:1\n");
  names("open NV\nenter LINDEN\nclick Shipping\ngo KO:1\n", "26002",
        "open NV\nenter LINDEN\nclick Shipping\ngo KO:1\n");
}

TEST_F(held_up, the_next_order_takes_lines_from_another_one_meanwhile) {
  const std::string clover = "enter LINDEN\ngo FL\nenter 3\ngo OQ:1\nenter 5 | CLV12.C3\npress F10\n";
  ASSERT_EQ(company.play(at_the_desk + clover + "expect ON = 26002"), "");
  // Order 26001 has only clover and doesn't need this lot. Its lines must come to the next order
  // while 26002 is still waiting, so the picture is taken after they are there and before the lock
  // goes.
  record_ptr lot = lock_lot("A26");
  auto desk = std::async(std::launch::async, [&] {
    return company.play(at_the_desk + "enter LINDEN | | 10 | ALF301.A26\npress F10\nexpect IN:1 empty\n" +
                        "enter LINDEN\nclick Shipping\ngo CS:1\nenter 26001\nexpect IN:1 = CLV12.C3\n" +
                        mark("taken.png") + "pass Abandon | Y\n");
  });
  await("taken.png");
  lot.reset();
  EXPECT_EQ(desk.get(), "");
}

// On the next order, and on an invoice beside it.
TEST_F(held_up, an_order_that_was_just_corrected_is_taken_over_as_it_is_now) {
  ASSERT_EQ(
      company.play(at_the_desk + "enter LINDEN\ngo FL\nenter 3\ngo OQ:1\nenter 5 | CLV12.C3\npress F10\n" +
                   "expect ON = 26002"),
      "");
  record_ptr lot = lock_lot("A26");
  // The new line with ALF301.A26 is what holds up the correction of 26001. Whoever names the order
  // meanwhile must get the new price of 77 with the clover, not the one that was filed before.
  auto desk = std::async(std::launch::async, [&] {
    return company.play(at_the_desk + "pass refile anyway | Y\npass is still filing\npass Abandon | Y\n" +
                        "go ON\nenter 26001\ngo UP:1\nenter 77\ngo OQ:2\nenter 10 | ALF301.A26\n" +
                        "press F10\nexpect IN:1 empty\nenter LINDEN\nclick Shipping\nwait 1000\ngo CS:1\n" +
                        mark("corrected.png") +
                        "enter 26001\nexpect IN:1 = CLV12.C3\nexpect UP:1 = 77.0000\n");
  });
  await("corrected.png");
  sleep(1);
  lot.reset();
  EXPECT_EQ(desk.get(), "");
  lot = lock_lot("A26");
  // get() has emptied the old future, so assigning a new one here doesn't wait for anything.
  desk = std::async(std::launch::async, [&] {
    return company.play(at_the_desk + "pass refile anyway | Y\npass is still filing\n" +
                        "go ON\nenter 26001\ngo UP:1\nenter 88\ngo OQ:2\nenter 11\npress F10\n" +
                        "expect IN:1 empty\nopen NV\nenter LINDEN\nclick Shipping\ngo KO:1\n" +
                        mark("invoice.png") + "enter 26001\nexpect IN:1 = CLV12.C3\nexpect UP:1 = 88.0000\n");
  });
  await("invoice.png");
  sleep(3);
  lot.reset();
  EXPECT_EQ(desk.get(), "");
}

// Who has its order is the clerk himself.
TEST_F(held_up, an_invoice_is_corrected_right_after_its_order) {
  ASSERT_EQ(company.play(at_the_desk +
                         "enter LINDEN\ngo FL\nenter 3\ngo OQ:1\nenter 5 | CLV12.C3\npress F10\n"
                         "expect ON = 26002\npress F9\nopen NV\nenter LINDEN\nclick Shipping\ngo KO:1\n"
                         "enter 26001\nclick Sale\ngo QS:1\nenter 2\npress F10\nexpect NV = 1002"),
            "");
  record_ptr lot = lock_lot("A26");
  // Order 26001 is still being filed with its new line when invoice 1001, which took 2 of its
  // first line, is corrected to 3. That filing has to wait for the order and then go through.
  auto desk = std::async(std::launch::async, [&] {
    return company.play(at_the_desk + "go ON\nenter 26001\ngo OQ:2\nenter 10 | ALF301.A26\npress F10\n" +
                        "expect IN:1 empty\nopen NV\ngo NV\nenter 1001\ngo QS:1\nenter 3\n" +
                        mark("corrected.png") + "pass is still filing\npress F10\nexpect NV = 1002");
  });
  await("corrected.png");
  sleep(3);
  lot.reset();
  EXPECT_EQ(desk.get(), "");
  // 5 were ordered and the invoice now takes 3, so 2 are open. With the 2 that it took at first,
  // there would be 3.
  EXPECT_EQ(ordered("26001"), "2");
  EXPECT_EQ(company.check(), "");
}

TEST_F(held_up, the_number_that_is_being_typed_stays_when_the_filing_ends) {
  record_ptr lot = lock_lot("A26");
  ASSERT_TRUE(lot);
  auto desk = std::async(std::launch::async, [&] {
    // Only "260" is in the field when the lot is let go, and the filing ends during the wait. The
    // "01" must still join it to 26001, so the end of a filing may not put a number of its own
    // there.
    return company.play(at_the_desk + "enter LINDEN | | 10 | ALF301.A26\npress F10\nexpect ON = 26002\n" +
                        "go ON\ntype 260\n" + mark("typed.png") +
                        "wait 1000\ntype 01\npress Enter\nexpect OQ:1 = 10");
  });
  await("typed.png");
  lot.reset();
  EXPECT_EQ(desk.get(), "");
}

// The account of its line is deleted meanwhile: first of a new purchase, then of the same one that is
// changed.
TEST_F(held_up, what_can_not_be_filed_comes_back_as_it_was_typed) {
  mlDMA accounts[2];
  for (int n = 0; n < 2; ++n) {
    record_ptr account(rcalc(db, get_global_record()->tables[T_GL][db].number));
    occ_put_text(account.get(), gl::text::number, 1, n ? "1299" : "1298");
    put_fixed_int(account.get(), gl::fixed::flags, gl::flags::inventory);
    accounts[n] = rcwrtd(db, account);
  }
  // Builds the part of the script that both rounds share. The form is empty after F10, then the
  // failure is told and the document is back with its account and its mode. With account 1200 it
  // can be filed, and the next number is 6002 both times, so the failure has used up none.
  const auto fails_with = [&](const std::string& account, const char* left, const char* mode) {
    return "click Costs\ngo AC:1\nenter " + account + "\npress F10\nexpect VI empty\n" + mark(left) +
           "message no longer on file\nanswer\nmessage Document 6001 has not been filed\nanswer\n" +
           "expect VI = X-1\nexpect AC:1 = " + account + "\nexpect @ = " + mode +
           "\ngo AC:1\nenter 1200\npress F10\nexpect VI empty\nexpect VB = 6002\n";
  };
  record_ptr lot = lock_lot("4210-F");
  ASSERT_TRUE(lot);
  auto desk = std::async(std::launch::async, [&] {
    return company.play("open VB\nenter BASIN | X-1 | 100 | CRN4210.4210-F\n" +
                        fails_with("1298", "new.png", "Add:") + mark("filed.png") +
                        "wait 1000\ngo VB\nenter 6001\ngo QR:1\nenter 120\n" +
                        fails_with("1299", "changed.png", "Change:"));
  });
  // The account has to go while the lot still holds up the filing. If the lock went first, the
  // purchase could be filed before its account is missing.
  const auto delete_account = [&](const char* when, mlDMA account) {
    await(when);
    EXPECT_TRUE(rcdel(db, rcredl(db, account)));
    lot.reset();
  };
  delete_account("new.png", accounts[0]);
  await("filed.png");
  // The script waits a second after this picture, which is the time to lock the lot again before
  // the purchase is changed.
  lot = lock_lot("4210-F");
  delete_account("changed.png", accounts[1]);
  EXPECT_EQ(desk.get(), "");
  const record_ptr purchase = read_of(db, T_VB, find(T_VB, seed_purchase::index::number, "6001"));
  EXPECT_EQ(text_in(purchase.get(), seed_purchase::text::received), "120");
  EXPECT_EQ(company.check(), "");
}

TEST_F(held_up, a_station_that_dies_meanwhile_leaves_no_order_that_is_only_a_number) {
  ASSERT_EQ(company.play(""), "");
  record_ptr lot = lock_lot("A26");
  ASSERT_TRUE(lot);
  // The long wait at the end keeps the station from finishing by itself, so that it is still there
  // to die with its order half filed.
  dying_station station(company, "sign on ANNA secret\n" + at_the_desk +
                                     "enter LINDEN | | 10 | ALF301.A26\npress F10\nexpect ON = 26002\n" +
                                     mark("left.png") + "wait 100000\n");
  await("left.png");
  EXPECT_TRUE(station.lives());
  station.die();
  lot.reset();
  // Not even an empty record may be left in the file of orders. The number must be free again as
  // well, which the script below sees by getting 26001.
  EXPECT_FALSE(mlfirst(db, get_global_record()->tables[T_SEED_ORDER][db].number));
  EXPECT_EQ(company.play("pass Filing broke off\n" + at_the_desk + "expect ON = 26001"), "");
  EXPECT_EQ(company.check(), "");
}

}

// Purchase invoices: what they do to stock, accounts and orders, and that undoing them restores all of it.
#include "bookkit/bookkit.h"
#include "forex/forex.h"
#include "jobcost/charges.h"
#include "modules/document/told_costs.h"
#include "purchase.h"
#include "tables/inventoryaux.h"
#include "tables/job.h"

namespace {

// Plays typed input to the screens with company.play, where an empty result means that the script
// went through, and compares accounts, stock and records afterwards. accounts() and stock() hold
// changes, which count_from_now() starts afresh: debits are positive, credits negative, and what
// is back at zero drops out, so figures{} means that all is undone. Money is in cents (250'00),
// quantities and unit costs have four decimals (25'0000). Scripts of one test build on each other:
// F2 brings up the newest bill, and undone() voids it with V, restores it with U and deletes it
// with D.
TEST_F(purchase, brings_goods_into_the_stock_at_what_they_have_cost) {
  const amount before = worth("HOSE");
  // 10 hoses at 25.00 make 250.00. What the screen shows has to be expected before the bill is
  // filed, since filing empties the screen for the next one.
  ASSERT_EQ(
      company.play(
          hoses + "expect AM:1 = 250.00\nexpect AC:1 = 1230\nexpect WG = 250.00\nexpect VB = 6001\n" + filed),
      "");
  EXPECT_EQ(accounts(), (figures{{"1230", 250'00}, {"2010", -250'00}}));
  EXPECT_EQ(stock(), (figures{{"HOSE", 10'0000}}));
  EXPECT_EQ(worth("HOSE") - before, 250'00);
  EXPECT_EQ(fixed_int(read(T_ITEM, "HOSE").get(), inventory::fixed::standard_cost), 25'0000);

  // The bill is found by its total, and filed again with nothing but SV changed. That has to
  // replace what it had posted: posted on top of it, 1230 would stand at 500.00.
  ASSERT_EQ(company.play("open VB\ngo WG\npress F4\n" + told("Search for", "250.00") +
                         "press F2\nexpect @ = Select:\nexpect VI = IW-1\nexpect AM:1 = 250.00\n"
                         "expect UP:1 = 25.0000\nexpect IN:1 = HOSE\nclick Details\ngo SV\nenter TRUCK\n" +
                         filed),
            "");
  EXPECT_EQ(accounts(), (figures{{"1230", 250'00}, {"2010", -250'00}}));
  EXPECT_EQ(worth("HOSE") - before, 250'00);

  // A voided bill leaves neither a posting nor a quantity, and the goods that were there before
  // are worth what they were.
  ASSERT_EQ(company.play("open VB\npress F2\n" + undone("V") + "expect @ = Add:"), "");
  EXPECT_EQ(std::pair(accounts(), stock()), std::pair(figures{}, figures{}));
  EXPECT_EQ(worth("HOSE"), before);
  // A restored bill can be corrected like any other. 4 instead of 10 make 4 x 25.00 = 100.00, and
  // the 100.00 and the 4 hoses below are all that may be left of it.
  ASSERT_EQ(company.play("open VB\npress F2\n" + undone("U") +
                         "expect @ = Add:\npress F2\ngo QR:1\nenter 4\n"
                         "expect AM:1 = 100.00\n" +
                         filed),
            "");
  EXPECT_EQ(accounts(), (figures{{"1230", 100'00}, {"2010", -100'00}}));
  EXPECT_EQ(stock(), (figures{{"HOSE", 4'0000}}));
  ASSERT_EQ(company.play("open VB\npress F2\n" + undone("D") + "expect @ = Add:"), "");
  EXPECT_EQ(std::pair(accounts(), stock()), std::pair(figures{}, figures{}));
  EXPECT_EQ(worth("HOSE"), before);
}

// What goes back is what the same bill has brought free of charge: the stock loses nothing by it.
TEST_F(purchase, of_free_goods_and_of_returns_posts_what_the_stock_changes_by) {
  const amount before = worth("RAKE");
  // Ten rakes come for nothing and two go back at 11.00, so the vendor owes 22.00. The stock gains
  // 8 rakes but no value, as the two that leave are of those that cost nothing. The 22.00 can't be
  // taken from 1230 then, and are credited to 5040.
  ASSERT_EQ(company.play("open VB\nenter IRONWOOD | IW-2 | 10 | RAKE\ngo UP:1\nenter 0\ngo AM:1\nenter 0\n"
                         "go QO:2\nenter -2 | RAKE\ngo UP:2\nenter 11.00\nexpect WG = -22.00\n" +
                         filed),
            "");
  EXPECT_EQ(accounts(), (figures{{"2010", 22'00}, {"5040", -22'00}}));
  EXPECT_EQ(stock(), (figures{{"RAKE", 8'0000}}));
  EXPECT_EQ(worth("RAKE"), before);
  // The line still names 1230, though nothing of it was posted there. Voiding has to go by what
  // was posted, not by the account that the line shows.
  ASSERT_EQ(company.play("open VB\npress F2\nexpect AC:1 = 1230\n" + undone("V")), "");
  EXPECT_EQ(std::pair(accounts(), worth("RAKE")), std::pair(figures{}, before));
}

// The next sale takes the older goods first, whatever became of their bill meanwhile.
TEST_F(purchase, that_is_corrected_brings_nothing_newer) {
  const std::string older = "go VB\nenter 6001\nexpect @ = Select:\n";
  // The entries of stock_of stand in the order in which they are used up, so the last one is the
  // newest.
  const auto newest = [this] { return get::stock_of(read(T_ITEM, "HOSE").get()).back().cost; };
  ASSERT_EQ(
      company.play(hoses + filed + "open VB\nenter IRONWOOD | IW-2 | 10 | HOSE\ngo UP:1\nenter 30.00\n" +
                   filed + older + undone("V") + "expect @ = Add:\n" + older + undone("U")),
      "");
  EXPECT_EQ(newest(), 30'0000);
  // The correction changes the older entry from 25.00 to 26.00 where it stands. If it were taken
  // out and added at the end, the newest cost would be 26.00, and a sale would reach the 30.00 too
  // early.
  ASSERT_EQ(company.play("open VB\n" + older + "go UP:1\nenter 26.00\n" + filed), "");
  EXPECT_EQ(newest(), 30'0000);
  // Of its ten 5 are gone when they turn out to have cost 25.00. A cent of that stays with the others.
  ASSERT_EQ(
      company.play("open IC\nenter 55 | HOSE\ngo AC:2\nenter 5300\n" + filed + "open VB\n" + older +
                   "go UP:1\nenter 25.00\n" + filed + "open IC\nenter 5 | HOSE\nexpect CR:1 = 125.01\n"),
      "");
}

// Whatever it was typed for first.
TEST_F(purchase, that_was_of_another_item_or_a_return_stands_among_those_of_its_time) {
  const std::string older = "go VB\nenter 6001\nexpect @ = Select:\n",
                    newer = "open VB\nenter IRONWOOD | IW-2 | 10 | HOSE\ngo UP:1\nenter 30.00\n" + filed;
  const auto newest = [this] { return get::stock_of(read(T_ITEM, "HOSE").get()).back().cost; };
  // 6001 brings rakes first and becomes a bill for hoses after IW-2 has brought some. Its hoses
  // have no entry of their own to go back to, yet they must stand before those at 30.00.
  ASSERT_EQ(company.play("open VB\nenter IRONWOOD | IW-1 | 10 | RAKE\ngo UP:1\nenter 25.00\n" + filed +
                         newer + older + "go IN:1\nenter HOSE\ngo UP:1\nenter 25.00\n" + filed),
            "");
  EXPECT_EQ(newest(), 30'0000);
  // As a return of ten, the bill brings no goods that could keep its place in the stock. When the
  // quantity is turned round again, its place has to be found from the bill.
  ASSERT_EQ(company.play("open VB\n" + older + "go QO:1\nenter -10\n" + filed + older +
                         "go QO:1\nenter 10\n" + filed),
            "");
  EXPECT_EQ(newest(), 30'0000);
  // So does one from before bills kept when they were filed.
  record_ptr bill = lock_of(db, T_VB, head_of(read_bill("6001").get())->address);
  // With arrived emptied, the bill no longer tells when it came. It must be written back before
  // the next script reads it, and its correction to 26.00 still has to go in front of the 30.00.
  occ_put_text(bill.get(), vb::text::arrived, 0, "");
  rcwrtd(db, bill);
  ASSERT_EQ(company.play("open VB\n" + older + "go UP:1\nenter 26.00\n" + filed), "");
  EXPECT_EQ(newest(), 30'0000);
}

// Prices may go by it.
TEST_F(purchase, that_is_undone_or_was_of_another_item_leaves_the_cost_that_was_known) {
  const auto cost = [this](const char* item) {
    return fixed_int(read(T_ITEM, item).get(), inventory::fixed::standard_cost);
  };
  record_ptr priced = lock_of(db, T_ITEM, address_of(T_ITEM, "HOSE"));  // always from its cost
  put_fixed_int(priced.get(), inventory::fixed::cost, -1);
  // This makes the price follow the cost. It is a share of the price and no surcharge on the cost:
  // a cost of 24.00 gives 24.00 / (1 - 0.40) = 40.00 below, where a surcharge would give 33.60.
  occ_put_text2(priced.get(), inventory::text::markup, 1, "4000");
  rcwrtd(db, priced);
  const std::string shown = "open VB\npress F2\nexpect @ = Select:\n";
  // Both lines tell a cost for the hose, first 240.00 and then 30.00. Voiding the bill must go
  // back past both to the 24.00 from before it, and not stop at the 240.00 of its own first line.
  ASSERT_EQ(company.play("open VB\nenter IRONWOOD | IW-1 | 3 | HOSE\ngo UP:1\nenter 240.00\ngo QO:2\n"
                         "enter 2 | HOSE\ngo UP:2\nenter 30.00\n" +
                         filed + shown + undone("V")),
            "");
  EXPECT_EQ(cost("HOSE"), 24'0000);
  EXPECT_EQ(number_in(read(T_ITEM, "HOSE").get(), inventory::text::price), 40'0000);
  // When the bill comes back, its last line for the item tells the cost again, as it did at first.
  ASSERT_EQ(company.play(shown + undone("U")), "");
  EXPECT_EQ(cost("HOSE"), 30'0000);
  // Neither line is for hoses any more, so their cost falls back to 24.00. GD103 is bought by a
  // unit of twelve: 36.00 for that unit make a cost of 3.00 each, and 48.00 below make 4.00.
  ASSERT_EQ(company.play(shown + "go IN:2\nenter RAKE\ngo IN:1\nenter GD103\ngo UP:1\nenter 36.00\n" + filed),
            "");
  EXPECT_EQ(cost("HOSE"), 24'0000);
  EXPECT_EQ(cost("GD103"), 3'0000);
  // The older one had brought less than it says.
  const std::string older = "go VB\nenter 6001\nexpect @ = Select:\n";
  ASSERT_EQ(company.play("open VB\nenter IRONWOOD | IW-2 | 1 | GD103\ngo UP:1\nenter 48.00\n" + filed +
                         older + "go QO:1\nenter 2\n" + filed),
            "");
  EXPECT_EQ(cost("GD103"), 4'0000);
  // The newer bill has told 4.00 since, so deleting the older one must not bring back what was
  // known before that one.
  ASSERT_EQ(company.play("open VB\n" + older + undone("D")), "");
  EXPECT_EQ(cost("GD103"), 4'0000);
  // Who told a cost that is gone no longer keeps others from telling theirs.
  const auto told_by = [this](const char* item) {
    return occ_value(read(T_ITEM, item).get(), inventory::value::cost_told_by, 1);
  };
  const mlDMA second = told_by("GD103");
  // IW-3 tells the same 48.00 as IW-2, so the cost alone wouldn't show whether it was withdrawn.
  // Hence the look at who told it: once IW-3 is for rakes, that has to be IW-2 again.
  ASSERT_EQ(company.play("open VB\nenter IRONWOOD | IW-3 | 1 | GD103\ngo UP:1\nenter 48.00\n" + filed +
                         shown + "go IN:1\nenter RAKE\n" + filed),
            "");
  EXPECT_EQ(told_by("GD103"), second);
  // Nobody else has told a cost for the rake, so no address may stay behind when the bill is gone.
  ASSERT_EQ(company.play(shown + undone("D")), "");
  EXPECT_EQ(told_by("RAKE"), 0);
}

// What the later one would bring back is wrong by then.
TEST_F(purchase, that_is_undone_before_a_later_one_leaves_no_cost_to_that) {
  const auto cost = [this] { return fixed_int(read(T_ITEM, "HOSE").get(), inventory::fixed::standard_cost); };
  // The price serves as the vendor's number too. That gives each bill a number of its own and lets
  // later scripts find it by its price.
  const auto priced = [](const std::string& price) {
    return "open VB\nenter IRONWOOD | " + price + " | 1 | HOSE\ngo UP:1\nenter " + price + "\n" + filed;
  };
  const std::string older = "open VB\ngo VB\nenter 6001\nexpect @ = Select:\n",
                    newer = "open VB\ngo VB\nenter 6002\nexpect @ = Select:\n";
  // When 6002 was filed, the cost before it was 240.00. That price is now corrected to 25.00 on
  // the older bill. The known cost stays at 30.00, as the later bill told it, but voiding 6002 has
  // to give 25.00 and not the 240.00.
  ASSERT_EQ(company.play(priced("240.00") + priced("30.00") + older + "go UP:1\nenter 25.00\n" + filed), "");
  EXPECT_EQ(cost(), 30'0000);
  ASSERT_EQ(company.play(newer + undone("V")), "");
  EXPECT_EQ(cost(), 25'0000);
  // The older bill is away and back again while the later one stands. What the later one gives
  // back must follow both steps, so voiding it ends at 25.00 once more.
  ASSERT_EQ(
      company.play(newer + undone("U") + older + undone("V") + older + undone("U") + newer + undone("V")),
      "");
  EXPECT_EQ(cost(), 25'0000);
  // Here the older bill is deleted first. Nothing is left of its 25.00, so deleting the later one
  // goes back to 24.00, the cost from before them both.
  ASSERT_EQ(company.play(newer + undone("U") + older + undone("D") + newer + undone("D")), "");
  EXPECT_EQ(cost(), 24'0000);

  // Two lines told it, and one of them was wrong.
  ASSERT_EQ(
      company.play("open VB\nenter IRONWOOD | TWO | 1 | HOSE\ngo UP:1\nenter 40.00\ngo QO:2\nenter 1 | HOSE\n"
                   "go UP:2\nenter 30.00\n" +
                   filed + "press F2\nexpect @ = Select:\ngo IN:1\nenter RAKE\n" + filed),
      "");
  EXPECT_EQ(cost(), 30'0000);
  // The line for 40.00 was changed to rakes before, so the remaining one must not give back those
  // 40.00 when the bill is deleted.
  ASSERT_EQ(company.play("open VB\npress F2\nexpect @ = Select:\n" + undone("D")), "");
  EXPECT_EQ(cost(), 24'0000);

  // Who has confirmed it has done so again when he comes back. An older bill on which the item was wrong
  // doesn't tell what it costs now, until the later one is gone.
  const std::string wrong = "open VB\nenter IRONWOOD | OLD | 1 | RAKE\n" + filed,
                    last = "open VB\npress F2\nexpect @ = Select:\n";
  // The bill for 24.00 tells the cost that was known anyway, and still counts as having told it
  // after it was voided and restored. So OLD, which was entered before it, can't set 21.00 when
  // its rake becomes a hose.
  ASSERT_EQ(company.play(
                wrong + priced("24.00") + last + undone("V") + last + undone("U") +
                "open VB\ngo VI\nenter OLD\nexpect @ = Select:\ngo IN:1\nenter HOSE\ngo UP:1\nenter 21.00\n" +
                filed),
            "");
  EXPECT_EQ(cost(), 24'0000);
  // F2 brings up the bill for 24.00, which was entered last, though OLD was filed after it. With
  // that one deleted, OLD is the latest bill that names a cost for hoses, and its 21.00 hold.
  ASSERT_EQ(company.play(last + undone("D")), "");
  EXPECT_EQ(cost(), 21'0000);

  // Nor does it when somebody has typed a cost since.
  ASSERT_EQ(company.play("open VB\nenter IRONWOOD | OLDER | 1 | RAKE\n" + filed +
                         "open INVENTORY\nenter HOSE\ngo COST\nenter 50.00\npress F10 F9\n"
                         "open VB\ngo VI\nenter OLDER\nexpect @ = Select:\ngo IN:1\nenter HOSE\ngo UP:1\n"
                         "enter 22.00\n" +
                         filed),
            "");
  EXPECT_EQ(cost(), 50'0000);

  // The one before it was voided as well, when it comes back.
  const auto bill = [](const std::string& number) {
    return "open VB\ngo VI\nenter " + number + "\nexpect @ = Select:\n";
  };
  // 32.00 follows 31.00 and is voided before it. When 32.00 comes back, 31.00 is gone, and 33.00
  // has stood all the while. Deleting 33.00 must then lead to the 32.00 of the restored bill,
  // neither to the voided 31.00 nor to a cost from before them.
  ASSERT_EQ(
      company.play(priced("31.00") + priced("32.00") + priced("33.00") + bill("32.00") + undone("V") +
                   bill("31.00") + undone("V") + bill("32.00") + undone("U") + bill("33.00") + undone("D")),
      "");
  EXPECT_EQ(cost(), 32'0000);

  // Somebody is at the later bill while the one before it is deleted.
  ASSERT_EQ(company.play(priced("34.00") + priced("35.00")), "");
  // The lock stands for somebody who has the bill for 35.00 open, the one that told the cost last.
  // It is given up before that bill is deleted itself. Even so, deleting it must lead to 32.00,
  // and not to the 34.00 of the bill that went in the meantime.
  record_ptr edited = lock_of(db, T_VB, teller_of(read(T_ITEM, "HOSE").get()));
  ASSERT_EQ(company.play(bill("34.00") + undone("D")), "");
  edited.reset();
  ASSERT_EQ(company.play(bill("35.00") + undone("D")), "");
  EXPECT_EQ(cost(), 32'0000);

  // Returns had left it a negative one.
  record_ptr returned = lock_of(db, T_ITEM, address_of(T_ITEM, "HOSE"));
  // That is -0.9075 for a hose. It has to come back as it was after both bills are deleted, so a
  // cost below zero must not be taken for one that is not known.
  put_fixed_int(returned.get(), inventory::fixed::standard_cost, -9075);
  rcwrtd(db, returned);
  ASSERT_EQ(company.play(priced("36.00") + priced("37.00") + bill("36.00") + undone("D") + bill("37.00") +
                         undone("D")),
            "");
  EXPECT_EQ(cost(), -9075);
}

// Nine of ten rakes are sold at 100.00 each, and have cost 1.00.
TEST_F(purchase, that_gets_cheaper_makes_the_goods_cheaper_that_are_sold) {
  // This sells the rakes that were there before, so that the stock is empty. Then the worth of the
  // rakes, which is a total, and the change on 1230 are the same figure, and figures_are can
  // compare both with rest.
  ASSERT_EQ(company.play("open NV\nenter CASH | | 100 | RAKE\n" + filed), "");
  count_from_now();
  const auto figures_are = [&](amount rest, amount sold) {
    EXPECT_EQ(worth("RAKE"), rest);
    EXPECT_EQ(accounts()["1230"], rest);
    EXPECT_EQ(accounts()["5040"], sold);
  };
  const std::string shown = "open VB\npress F2\n";
  ASSERT_EQ(
      company.play("open VB\nenter IRONWOOD | IW-1 | 10 | RAKE\ngo UP:1\nenter 100.00\n" + filed +
                   "open NV\nenter CASH | | 9 | RAKE\n" + filed + shown + "go UP:1\nenter 1.00\n" + filed),
      "");
  // At 100.00 each, nine rakes had gone to the cost of sales with 900.00. At 1.00 that is 9.00,
  // and the one that is left is worth 1.00.
  figures_are(1'00, 9'00);
  ASSERT_EQ(company.play(shown + "expect AM:1 = 10.00\ngo VI\nenter IW-2\n" + filed), "");
  figures_are(1'00, 9'00);
  // Without the bill, nine rakes are sold that aren't there. They count at 12.00, the cost known
  // before it: 9 x 12.00 = 108.00 that the stock is short of and the sales have cost.
  ASSERT_EQ(company.play(shown + undone("V") + "expect @ = Add:"), "");
  figures_are(-108'00, 108'00);  // as if it had never come
  // With the bill restored, the tenth rake is sold as well. All ten have cost 1.00, and nothing
  // may stay behind in the stock.
  ASSERT_EQ(company.play(shown + undone("U") + "expect @ = Add:\nopen NV\nenter CASH | | 1 | RAKE\n" + filed),
            "");
  figures_are(0, 10'00);
}

// Of ten rakes at 25.00, five were sold in a year that is closed. What they have cost more belongs to the day
// on which that turned out, and stays there.
TEST_F(purchase, whose_price_is_corrected_after_its_year_is_closed_leaves_that_years_cost_of_sales) {
  // Each script starts with its date and opens its screen anew. The pass line answers the question
  // about dates outside the current period, which may come up once the year is closed.
  const auto day = [](const std::string& date, const std::string& screen = "VB") {
    return "pass outside current period | Y\ntoday " + date + "\nopen " + screen + "\n";
  };
  ASSERT_EQ(
      company.play(day("12152026") + "enter IRONWOOD | IW-1 | 10 | RAKE\ngo UP:1\nenter 25.00\n" + filed +
                   "open NV\nenter CASH | | 100 | RAKE\n" + filed + "enter CASH | | 5 | RAKE\n" + filed),
      "");
  // From here on 2026 is closed. The correction below is made in January, and its 5 x 5.00 for the
  // rakes already sold must be posted on that day.
  set_period(db, date_text_to_day("01012027"), 0);
  const std::string again = "press F2\nexpect @ = Select:\ngo UP:1\nenter ";
  ASSERT_EQ(company.play(day("01052027") + again + "30.00\n" + filed), "");
  ASSERT_EQ(get::stock_of(read(T_ITEM, "RAKE").get()).size(), 1u);  // five, and none that is short
  // On the same day the price goes from 30.00 to 82.00 and on to 28.00. The sale's journal gets
  // one credit for that day: 5 x 52.00 less 5 x 54.00, which is -10.00. The January entry of 25.00
  // stays as it is.
  ASSERT_EQ(company.play(day("02052027") + again + "82.00\n" + filed + again + "28.00\n" + filed +
                         "open NV\npress F2\nexpect @ = Select:\npress Shift+F7\nexpect screen TJ\n"
                         "expect DL:5 = 12/15/2026\nexpect DL:6 = 01/05/2027\nexpect DR:6 = 25.00\n"
                         "expect DL:8 = 02/05/2027\nexpect CR:8 = 10.00"),
            "");
  // Without the bill the five sold rakes are short at 12.00. Their cost falls from 28.00 to 12.00,
  // so 5 x 16.00 are taken back on this day, and posted again on the next when the bill is
  // restored.
  ASSERT_EQ(company.play(day("02062027") + "press F2\n" + undone("V") + "expect @ = Add:"), "");
  EXPECT_EQ(worth("RAKE"), -5 * 12'00);  // as if the bill had never come
  ASSERT_EQ(company.play(day("02072027") + "press F2\n" + undone("U") + "expect @ = Add:"), "");
  // After the first 100 rakes at 12.00, the entries for the other five come to 125.00 + 25.00 -
  // 10.00 - 80.00 + 80.00 = 140.00, which is 5 x 28.00, the price that was right in the end.
  const std::map<std::uint16_t, amount> costs{{date_text_to_day("12152026"), 100 * 12'00 + 5 * 25'00},
                                              {date_text_to_day("01052027"), 5 * 5'00},
                                              {date_text_to_day("02052027"), -5 * 2'00},
                                              {date_text_to_day("02062027"), -5 * 16'00},
                                              {date_text_to_day("02072027"), 5 * 16'00}};
  EXPECT_EQ(costs_by_day(tj::kind::sales_invoice), costs);
  for (const char* date : {"01032027", "12152026"})  // the first by mistake
    ASSERT_EQ(
        company.play(day("02082027") + "press F2\nexpect @ = Select:\ngo DT\nenter " + date + "\n" + filed),
        "");
  // Filing the sale again with another text must not gather its later costs on its own day. The
  // map has to stay the same, day by day.
  ASSERT_EQ(
      company.play(day("02092027", "NV") + "press F2\nexpect @ = Select:\ngo DS:1\nenter Rakes\n" + filed),
      "");
  EXPECT_EQ(costs_by_day(tj::kind::sales_invoice), costs);
  // The corrections stand in the journal of the sale. The bill's own journal has no line on 5040,
  // and the five rakes that are left are worth 28.00 each.
  EXPECT_TRUE(costs_by_day().empty());
  EXPECT_EQ(worth("RAKE"), 5 * 28'00);
}

// Nobody has closed last year: what was sold then costs that year what it has cost.
TEST_F(purchase, whose_price_is_corrected_while_last_year_is_open_corrects_that_years_cost_of_sales) {
  // No set_period here, so December can still be posted to. 100 of the 110 rakes sold are old ones
  // at 12.00, and ten come from the bill. Its price falls from 260.00 to 26.00 in January, and the
  // sale ends up with 1,200.00 + 260.00, all on its own day.
  ASSERT_EQ(
      company.play("today 12152026\nopen VB\nenter IRONWOOD | IW-1 | 10 | RAKE\ngo UP:1\nenter 260.00\n" +
                   filed + "open NV\nenter CASH | | 110 | RAKE\n" + filed +
                   "today 01052027\nopen VB\npress F2\ngo UP:1\nenter 26.00\n" + filed),
      "");
  const std::map<std::uint16_t, amount> costs{{date_text_to_day("12152026"), 100 * 12'00 + 10 * 26'00}};
  EXPECT_EQ(costs_by_day(tj::kind::sales_invoice), costs);
  EXPECT_TRUE(costs_by_day().empty());
}

// The books are those of goods that came first, whatever the sale was booked at.
TEST_F(purchase, of_goods_that_were_sold_before_leaves_the_rest_at_what_they_have_cost) {
  ASSERT_EQ(company.play("open NV\nenter CASH | | 110 | RAKE\n" + filed), "");  // 10 at 12.00 too many
  count_from_now();
  const std::string bill = "open VB\nenter IRONWOOD | IW-1 | 12 | RAKE\ngo UP:1\nenter 2.00\n",
                    again = "open VB\npress F2\n";
  const auto figures_are = [&](amount rest, amount sold) {
    EXPECT_EQ(std::pair(worth("RAKE"), accounts()["5040"]), std::pair(rest, sold));
  };
  // Ten of the twelve rakes make up for those sold too early. These had been booked at 120.00 and
  // cost 20.00, so the cost of sales falls by 100.00, and two rakes at 2.00 are left.
  ASSERT_EQ(company.play(bill + filed), "");
  figures_are(4'00, -100'00);
  // At 30.00 the two that are left are worth 60.00, and the ten have cost 300.00, which is 180.00
  // more than the 120.00 they were booked at.
  ASSERT_EQ(company.play(again + "go UP:1\nenter 30.00\n" + filed), "");
  figures_are(60'00, 180'00);
  ASSERT_EQ(company.play(again + "go QO:1\nenter 10\n" + filed), "");
  figures_are(0, 180'00);
  // The ten are short again and booked at 12.00, as before the bill came.
  ASSERT_EQ(company.play(again + undone("V") + "expect @ = Add:"), "");
  figures_are(-120'00, 0);
  // The same goods come by a stock adjustment: twelve for 24.00 in all, so 2.00 each. The outcome
  // must be that of the bill at 2.00.
  ASSERT_EQ(
      company.play("open IC\ngo QU:1\nenter 12 | RAKE\ngo DR:1\nenter 24.00\ngo AC:2\nenter 5300\n" + filed),
      "");
  figures_are(4'00, -100'00);
  // The sale was of another item, and of fewer.
  const std::string sale = "open NV\npress F2\nexpect @ = Select:\n";
  // Once the sale is for shovels, no rake is sold any more. The 100 old ones at 12.00 and twelve
  // at 2.00 make 1,224.00.
  ASSERT_EQ(company.play(sale + "go IN:1\nenter SHOVEL\n" + filed + sale + "go QO:1\nenter 1\n" + filed), "");
  EXPECT_EQ(worth("RAKE"), 1'224'00);
}

// An item that is taken off again, one that is put right beside an order, an amount that is taken away, a
// line of which nothing has come after all, and a kit.
TEST_F(purchase, in_which_the_clerk_changes_her_mind_brings_into_the_stock_what_it_posts_there) {
  const amount before = worth_of_stock();
  ASSERT_EQ(company.play(R"(
    pass backordered
    open BQ
    enter IRONWOOD | 10 | HOSE
    go QO:1
    press Delete x3 Enter
    expect ND:1 = 1
    press F10
    open VB
    enter IRONWOOD | IW-1
    go BQ
    enter 3001
    go QO:2
    enter 4 | FEED
    go IN:2
    enter MULK
    press Esc
    message add it now
    answer N
    enter MULCH
    expect DS:2 = Bark mulch, 3 cu ft
    expect AM:2 = 12.00
    expect AC:2 = 1220
    go AM:2
    press Delete x6 Enter
    expect AM:2 = 12.00
    go QO:3
    enter 6 | FEED
    go IN:3
    press Delete x5 Enter
    expect AM:3 = 60.00
    expect AC:3 = 5040
    go QO:4
    enter 2 | BEDKIT
    go UP:4
    enter 33.00
    go QO:5
    enter 1 | SHOVEL
    go AD:5
    enter 8.00
    go QR:5
    enter 0
    press F10
    expect NM empty)"),
            "");
  // Two kits at 33.00 are 66.00, of which 60.00 are mulch on 1220 and 6.00 gloves on 1230. The
  // hose adds 24.00. 5040 takes the 60.00 of the line without an item and the 8.00 of the shovel
  // that hasn't come. Together they make the 170.00 owed.
  EXPECT_EQ(
      accounts(),
      (figures{{"1220", 12'00 + 60'00}, {"1230", 24'00 + 6'00}, {"2010", -170'00}, {"5040", 60'00 + 8'00}}));
  // The kits bring 20 of the 24 bags of mulch. The goods are worth 72.00 + 30.00 = 102.00, which
  // is what 1220 and 1230 have taken.
  EXPECT_EQ(stock(), (figures{{"GLOVES", 2'0000}, {"HOSE", 1'0000}, {"MULCH", 24'0000}}));
  EXPECT_EQ(worth_of_stock() - before, 102'00);
  // Where a job that buys it would have its cost: no longer with that of feed
  EXPECT_EQ(name_of(T_GL, occ_value(read(T_VB, "IW-1").get(), vb::value::job_cost_account, 3)), "5040");
  // The kit's gloves go as they came, whatever others cost by now.
  ASSERT_EQ(company.play("open VB\nenter IRONWOOD | IW-2 | 1 | GLOVES\ngo UP:1\nenter 20.00\n" + filed +
                         "go VI\nenter IW-1\nexpect @ = Select:\n" + undone("V") + "expect @ = Add:"),
            "");
  // The kit's two pairs of gloves leave at 3.00 each. The pair bought since for 20.00 remains with
  // its whole cost.
  EXPECT_EQ(accounts(), (figures{{"1230", 20'00}, {"2010", -20'00}}));
  EXPECT_EQ(std::pair(stock(), worth_of_stock()), std::pair(figures{{"GLOVES", 1'0000}}, before + 20'00));
}

// The shovels weigh 45 lb together beside the 48 lb of hoses, so the hoses bear 50.00 x 48 / 93 =
// 25.806, cut to 25.80, and the last line with a weight takes the rest, 24.20. The note in between
// bears nothing. Freight typed after that and not spread stays on the bill as a whole.
TEST_F(purchase, shares_out_its_freight_by_weight) {
  // 4 hoses of 12 lb and 2 mowers of 72 lb; what isn't spread is an expense.
  ASSERT_EQ(
      company.play("open VB\nenter IRONWOOD | IW-3 | 4 | HOSE\ngo UP:1\nenter 25.00\ngo DS:2\nenter Note\n"
                   "go QO:3\nenter 10 | SHOVEL\ngo UP:3\nenter 15.00\n"
                   "go FA\nenter 50.00\nclick Spread\nexpect AD:1 = 25.80\nexpect AD:2 empty\n"
                   "expect AD:3 = 24.20\nexpect FA empty\nexpect AM:1 = 125.80\nexpect UP:1 = 25.0000\n"
                   "go FA\nenter 7.00\nexpect WG = 307.00\n" +
                   filed),
      "");
  // The freight that was spread is part of the goods' cost: 125.80 + 174.20 = 300.00. The 7.00 go
  // to 5200.
  EXPECT_EQ(accounts(), (figures{{"1230", 300'00}, {"2010", -307'00}, {"5200", 7'00}}));
  // To the cent: the last of many lines would bear what is lost on the others.
  EXPECT_EQ(company.play("open VB\nenter IRONWOOD | IW-4 | 1 | HOSE | 1 | HOSE | 1 | HOSE\ngo FA\n"
                         "enter 5000.00\nclick Spread\nexpect AD:1 = 1666.66\nexpect AD:3 = 1666.68\n"),
            "");
}

TEST_F(purchase, keeps_its_freight_whole_whatever_becomes_of_its_lines) {
  const std::string second_goes = "go QO:2\npress Ctrl+Delete\n";
  ASSERT_EQ(company.play("open VB\nenter IRONWOOD | IW-3 | 4 | HOSE\ngo UP:1\nenter 20.00\ngo QO:2\n"
                         "enter 2 | SHOVEL\ngo UP:2\nenter 10.00\ngo FA\nenter 30.00\nclick Spread\n"
                         "go QO:1\npress Ctrl+G\nexpect AD:2 empty\nexpect WG = 210.00\n" +
                         second_goes + filed + "press F2\n" + second_goes +
                         "expect AD:1 = 30.00\nexpect WG = 110.00\n" + filed),
            "");
  EXPECT_EQ(accounts(), (figures{{"1230", 110'00}, {"2010", -110'00}}));
  // Another item, no item and no quantity each leave the 30.00 where they are: 4 x 5.00 + 30.00 =
  // 50.00, then 30.00 alone. When the last line goes, there is none left to bear them, and they
  // return to FA.
  ASSERT_EQ(
      company.play("open VB\npress F2\ngo IN:1\nenter RAKE\ngo UP:1\nenter 5.00\nexpect WG = 50.00\n"
                   "go IN:1\npress Delete Enter\nexpect WG = 50.00\ngo QR:1\nenter 0\nexpect WG = 30.00\n"
                   "go QO:1\npress Ctrl+Delete\nexpect FA = 30.00\nexpect WG = 30.00"),
      "");
}

// No price of 4 decimals makes these amounts. 10.00 of the freight are typed first.
TEST_F(purchase, keeps_the_amount_of_its_goods_when_freight_is_added) {
  // 1234.56 for 10000 hoses is 0.123456 each and 0.40 is 0.00004, so an amount worked out again
  // from a rounded price would be another one. Spreading gives 25.00 to each line, and the 10.00
  // typed before are not added to that.
  ASSERT_EQ(company.play("open VB\nenter IRONWOOD | IW-5 | 10000 | HOSE\ngo AM:1\nenter 1234.56\n"
                         "go QO:2\nenter 10000 | HOSE\ngo AM:2\nenter 0.40\n"
                         "go AD:1\nenter 10.00\nexpect AM:1 = 1244.56\n"
                         "go FA\nenter 50.00\nclick Spread\nexpect AM:1 = 1259.56\nexpect AM:2 = 25.40\n" +
                         filed),
            "");
  EXPECT_EQ(accounts(), (figures{{"1230", 1284'96}, {"2010", -1284'96}}));
}

TEST_F(purchase, takes_what_is_scanned_for_an_item_and_no_quantity) {
  // The code arrives where other scripts type the quantity, as in 10 | HOSE. It has to be taken
  // for the item, with 1 as its quantity.
  EXPECT_EQ(
      company.play("open VB\nenter IRONWOOD | IW-1 | ^420000000747\nexpect IN:1 = RAKE\nexpect QR:1 = 1"),
      "");
}

// Not even when the vendor is named last. What was voided may be entered again.
TEST_F(purchase, takes_no_bill_a_second_time) {
  // The goods are typed before the vendor and the number, so the question comes up on a bill that
  // has lines already.
  const std::string again = "go QO:1\nenter 5 | HOSE\ngo NM\nenter IRONWOOD\ngo VI\nenter IW-1\n" +
                            told("IW-1 has been entered already", "N");
  // The answer N has three outcomes. On a new bill, VI is emptied and waits for another number. On
  // a stored one, the old number IW-2 returns. Where no vendor is named yet, or the earlier bill
  // is voided, IW-1 stays. Once IW-1 has been filed anew, the voided bill can't be restored beside
  // it.
  ASSERT_EQ(company.play(
                hoses + filed + "enter IRONWOOD | IW-1\n" + told("IW-1 has been entered already") +
                "expect @ = Select:\npress F6\n" + again + "expect VI empty\nexpect at VI\nenter IW-2\n" +
                filed + "go VI\nenter IW-2\nexpect @ = Select:\ngo DS:1\nenter Hoses\ngo VI\nenter IW-1\n" +
                told("IW-1 has been entered already", "N") + "expect VI = IW-2\n" + filed +
                "go QO:1\nenter 5 | HOSE\ngo VI\nenter IW-1\n" + told("IW-1 has been entered already", "N") +
                "expect VI = IW-1\ngo NM\n" + "enter IRONWOOD\n" +
                told("IW-1 has been entered already", "Y") + "expect @ = Select:\nexpect VB = 6001\n" +
                undone("V") + again + "expect VI = IW-1\n" + filed + "go VB\nenter 6001\npress F8\n" +
                told("or delete", "U") + told("IW-1 has been entered already") + "press F6\n"),
            "");
  // Five hoses of IW-2 and five of the second IW-1. The ten of the first bill are out, since it
  // stays voided.
  EXPECT_EQ(stock(), (figures{{"HOSE", 10'0000}}));
}

TEST_F(purchase, is_found_in_a_list_by_each_of_its_numbers) {
  // IW-2 is filed first and so has the lower number of our own. The same keys pick the second row
  // of each list: by the vendor's numbers that is IW-2, by ours IW-1. The two lists must therefore
  // be sorted differently.
  ASSERT_EQ(company.play("open VB\nenter IRONWOOD | IW-2 | 1 | HOSE\n" + filed +
                         "enter IRONWOOD | IW-1 | 2 | HOSE\n" + filed +
                         "go VI\ntype *\npress Down Enter\nexpect @ = Select:\nexpect VI = IW-2\npress F6\n"
                         "go VB\ntype *\npress Down Enter\nexpect @ = Select:\nexpect VI = IW-1\n" +
                         filed + "enter BADGER\ntype *\n" + told("There are no such invoices") +
                         "expect VI empty\npass Abandon | Y\npress F9"),
            "");
}

// The index of numbers takes their first 20 characters.
TEST_F(purchase, tells_long_serial_numbers_apart) {
  // Both numbers begin with the same 20 characters and differ in the last one, so a search by the
  // index finds either. Only a comparison of the whole number tells which is meant, and each must
  // end up with a quantity of 1.
  ASSERT_EQ(company.play("open VB\nenter IRONWOOD | IW-6 | 2 | MOWER\nexpect screen VB SERIAL\n"
                         "enter SN-12345678901234567890-A | SN-12345678901234567890-B\npress F10\n"
                         "go UP:1\nenter 290.00\n" +
                         filed + "press F2\nexpect IN:2 = MOWER.SN-12345678901234567890-B\n"),
            "");
  EXPECT_EQ(fixed_int(read(T_AUX, "SN-12345678901234567890-A").get(), inventoryaux::fixed::quantity), 1'0000);
}

// Keys hold 20 characters.
TEST_F(purchase, tells_long_numbers_of_a_vendor_apart) {
  // The first 20 characters end with the hyphen after DEPARTMENT, and the two numbers differ in
  // the 25th. The quantities of 2 and 3 show which bill was found, both on VB and when a check is
  // to pay 20.00 and 30.00.
  const std::string numbers = "INV-2026-DEPARTMENT-0000";
  EXPECT_EQ(
      company.play("open VB\nenter IRONWOOD | " + numbers + "1 | 2 | SHOVEL\ngo UP:1\nenter 10.00\n" + filed +
                   "enter IRONWOOD | " + numbers + "2 | 3 | SHOVEL\ngo UP:1\nenter 10.00\n" + filed +
                   "go VI\nenter " + numbers + "2\nexpect QR:1 = 3\nexpect @ = Select:\npress F9\n" +
                   "open CD\nenter IRONWOOD\ngo NV:1\nenter " + numbers + "1\nexpect AM:1 = 20.00\n" +
                   "go NV:2\nenter " + numbers + "2\nexpect AM:2 = 30.00\npass Abandon | Y\npress F9"),
      "");
}

TEST_F(purchase, brings_no_serial_number_a_second_time) {
  // Alt+F10 files the bill and proposes a copy, which must be refused because S1 and S2 are in the
  // stock by then. The bill that brought them can still be filed again: its own serial numbers
  // must not count against it.
  ASSERT_EQ(
      company.play("open VB\nenter IRONWOOD | IW-7 | 2 | MOWER\nexpect screen VB SERIAL\nenter S1 TO S2\n"
                   "press F10\ngo UP:1\nenter 290.00\npress Alt+F10\n" +
                   told("Copy this", "Y") + "expect VI empty\npress F10\n" + told("already has a quantity") +
                   "pass Abandon | Y\npress F9\nexpect menu\nopen VB\npress F2\ngo VI\nenter IW-8\n" + filed),
      "");
  EXPECT_EQ(stock(), (figures{{"MOWER", 2'0000}}));
}

TEST_F(purchase, gets_numbers_later_with_f5) {
  // Leaving the serial screen keeps the line with its 3 mowers, and F5 asks again. N5 TO N4 runs
  // backwards and is refused, so N1, N2 and N7 are taken, each on a line of its own at 290.00.
  // Feed gets a lot instead, which is one number for all 4 bags.
  ASSERT_EQ(company.play(R"(
    open VB
    enter IRONWOOD | IW-1 | 3 | MOWER
    expect screen VB SERIAL
    press F9
    message You entered only 0 Serial
    answer
    go UP:1
    enter 290.00
    go IN:1
    press F5
    expect screen VB SERIAL
    expect UP = 290.0000
    enter N1,N2 | N5 TO N4 | N7
    press F10
    message Range error
    answer
    expect IN:3 = MOWER.N7
    expect AM:3 = 290.00
    go QO:4
    enter 4 | FEED
    go IN:4
    press F5
    click LOT
    go NUM:1
    enter F-2027
    press F10
    message Carefully check invoice quantities
    answer
    expect IN:4 = FEED.F-2027
    go QR:4
    enter 4
)" + filed),
            "");
  EXPECT_EQ(stock(), (figures{{"FEED", 4'0000}, {"MOWER", 3'0000}}));
  EXPECT_EQ(fixed_int(read(T_AUX, "F-2027").get(), inventoryaux::fixed::quantity), 4'0000);
}

// Three for 1000.00, and 30.00 of freight: they aren't billed at 999.99, nor does the first bear all freight.
TEST_F(purchase, comes_to_the_same_when_its_pieces_get_numbers) {
  // 1030.00 over three lines is 343.33 each with a cent left over, and the last line takes that.
  // AM includes the line's share of the freight.
  ASSERT_EQ(company.play("open VB\nenter IRONWOOD | IW-1 | 3 | MOWER\nexpect screen VB SERIAL\npress F9\n" +
                         told("You entered only 0") +
                         "go AM:1\nenter 1000.00\ngo FA\nenter 30.00\npress F7\ngo IN:1\npress F5\n"
                         "expect screen VB SERIAL\nenter N1 TO N3\npress F10\nexpect WG = 1030.00\n"
                         "expect AM:1 = 343.33\nexpect AM:2 = 343.33\nexpect AM:3 = 343.34\n" +
                         filed),
            "");
}

TEST_F(purchase, brings_several_items_to_one_place) {
  // BIN7 is named for feed first and for mulch next. It has to hold both, so that the mulch can be
  // taken out of it alone.
  const std::string to_bin =
      "press F5\nclick LOC\ngo NUM:1\nenter BIN7\npress F10\n" + told("Carefully check");
  ASSERT_EQ(company.play("open VB\nenter IRONWOOD | IW-1 | 1 | FEED\ngo IN:1\n" + to_bin +
                         "go QO:2\nenter 1 | MULCH\ngo IN:2\n" + to_bin + filed +
                         "open IC\nenter 1 | MULCH.BIN7\ngo AC:2\nenter 5300\n" + filed),
            "");
  EXPECT_EQ(stock(), (figures{{"FEED", 1'0000}}));
}

// Else the stock had -4 and twice 4 bags of it, and their cost went to the cost of sales.
TEST_F(purchase, of_a_place_that_turns_out_to_be_a_lot_is_taken_back_whole) {
  const auto named = [](const std::string& kind) {
    return "go IN:1\npress F5\nclick " + kind + "\ngo NUM:1\nenter B3\npress F10\n" +
           told("Carefully check") + "go QO:1\nenter 4\n";
  };
  const amount before = worth("FEED");
  // B3 is a place when the bill is filed and a lot when it is corrected. The correction has to
  // take back the 4 bags under the kind they were filed with, and voiding and restoring go by the
  // new one.
  ASSERT_EQ(
      company.play("open VB\nenter IRONWOOD | IW-1 | 4 | FEED\n" + named("LOC") + filed + "press F2\n" +
                   named("LOT") + "expect DS:1 = All-stock feed, 50 lb, Lot: B3\n" + filed + "press F2\n" +
                   undone("V") + "expect @ = Add:\npress F2\n" + undone("U") + "expect @ = Add:\n"),
      "");
  // 4 bags at 10.00, once, and nothing on 5040.
  EXPECT_EQ(accounts(), (figures{{"1210", 40'00}, {"2010", -40'00}}));
  EXPECT_EQ(worth("FEED") - before, 40'00);
}

// What was posted to no centre, the freight and what is owed, goes to those of the lines, to the cent.
TEST_F(purchase, of_several_departments_is_owed_by_each) {
  ASSERT_TRUE(put_setting(db, "MODULES", "4294967295,0"));  // with area::first_centre_postings
  // Adds up the bill's journal by account and centre, which form one key such as 2010.10.
  // accounts() is not enough here, as the test is about how one account is divided among centres.
  const auto posted = [this] {
    const record_ptr journal = read_of(db, T_TJ, occ_value(read_bill("6001").get(), vb::value::journal, 1));
    const auto number = [&](int value, int line) {
      return text_in(read_of(db, T_GL, occ_value(journal.get(), value, line)).get(), 1);
    };
    figures sums;
    for (int line = occ_count(journal.get(), tj::text::amount); line; --line)
      add(sums, number(tj::value::account, line) + number(tj::value::centre_1, line),
          number_in(journal.get(), tj::text::amount, line));
    return sums;
  };
  // Lines of 100.00 for each of two centres share the freight of 20.01 evenly, and the odd cent
  // goes to .10. What is owed follows them: 100.00 + 10.01 and 100.00 + 10.00, so that each centre
  // balances.
  ASSERT_EQ(
      company.play("open VB\nenter IRONWOOD | IW-4\ngo DS:1\nenter Paint | 60.00\ngo AC:1\nenter 5100.10\n"
                   "go DS:2\nenter Brushes | 40.00\ngo AC:2\nenter 5100.10\n"
                   "go DS:3\nenter Gravel | 100.00\ngo AC:3\nenter 5100.20\ngo FA\nenter 20.01\n" +
                   filed),
      "");
  EXPECT_EQ(posted(), (figures{{"2010.10", -110'01},
                               {"2010.20", -110'00},
                               {"5100.10", 100'00},
                               {"5100.20", 100'00},
                               {"5200.10", 10'01},
                               {"5200.20", 10'00}}));
  // Now the freight names a centre itself, so it is no longer divided. That centre owes the 20.01,
  // and the others just their lines.
  ASSERT_EQ(company.play("open VB\npress F2\ngo FC\nenter 5200.30\n" + filed), "");
  EXPECT_EQ(posted(), (figures{{"2010.10", -100'00},
                               {"2010.20", -100'00},
                               {"2010.30", -20'01},
                               {"5100.10", 100'00},
                               {"5100.20", 100'00},
                               {"5200.30", 20'01}}));
}

TEST_F(purchase, goes_to_another_department_with_its_accounts) {
  const std::string department = "click Details\ngo PC\nenter ", lines = "click Goods\n";
  // A change of PC takes the accounts along that had followed it: 5040 and 2010 go from .10 to
  // .20. The 5100.30 that the clerk typed stays, also on the copy, which goes back to .10.
  EXPECT_EQ(
      company.play("open VB\nenter IRONWOOD | IW-4\n" + department + ".10\n" + lines +
                   "go DS:1\nenter Paint | 60.00\ngo DS:2\nenter Gravel | 40.00\ngo AC:2\nenter 5100.30\n" +
                   filed + "open VB\npress F2\nexpect AC:1 = 5040.10\nexpect PC = .10\n" + department +
                   ".20\n" + lines + filed +
                   "open VB\npress F2\nexpect AC:1 = 5040.20\nexpect AC:2 = 5100.30\nexpect TN = 2010.20\n"
                   "press Alt+F10\n" +
                   told("Copy", "Y") + "go VI\nenter IW-5\n" + department + ".10\n" + lines + filed +
                   "open VB\npress F2\nexpect AC:1 = 5040.10\nexpect AC:2 = 5100.30\nexpect TN = 2010.10\n"),
      "");
  // This makes 6002, the copy, a bill that has stored no centre. The screen has to show .10 all
  // the same.
  record_ptr older = lock_of(db, T_VB, head_of(read_bill("6002").get())->address);
  occ_put_value(older.get(), vb::value::centres, 0, 0);
  occ_put_text(older.get(), vb::text::arrived, 0, "");
  rcwrtd(db, older);
  EXPECT_EQ(company.play("open VB\npress F2\nexpect PC = .10\n"), "");
}

TEST_F(purchase, that_one_department_owes_is_still_booked_to_none_when_it_comes_back) {
  // The centre stands in TN alone. Voiding and restoring must not take it for the bill's
  // department, or PC would be filled and 5040 would become 5040.10 or the like.
  EXPECT_EQ(
      company.play("open VB\nenter IRONWOOD | IW-4\ngo DS:1\nenter Paint | 60.00\ngo TN\nenter 2010.20\n" +
                   filed + "press F2\n" + undone("V") + "expect @ = Add:\npress F2\n" + undone("U") +
                   "expect @ = Add:\npress F2\nexpect PC empty\nexpect AC:1 = 5040\nexpect TN = 2010.20\n"),
      "");
}

// Else the account of the stock and what lies there would part ways, and nobody would know where.
TEST_F(purchase, without_goods_is_asked_about_on_the_account_of_the_stock) {
  const std::string paint = "open VB\nenter IRONWOOD | IW-9\ngo DS:1\nenter Paint | 60.00\ngo AC:1\n";
  // N leads back to the account and Y files the bill as it is. Once confirmed, the hoses on 6310
  // can be filed again without a question. 1240 is accepted for a hose straight away, and the text
  // in the line below still gets 5040, not the account above it.
  EXPECT_EQ(
      company.play(paint + "enter 1230\npress F10\n" + told("no goods come or go", "N") +
                   "expect at AC\nenter 6310\n" + filed + hoses + "go AC:1\nenter 6310\npress F10\n" +
                   told("6310 isn't an account of that", "Y") +
                   "expect NM empty\npress F2\nclick Details\ngo SV\nenter TRUCK\n" + filed +
                   "enter IRONWOOD | IW-7 | 1 | HOSE\ngo AC:1\nenter 1240\ngo DS:2\nenter Twine | 5.00\n"
                   "expect AC:2 = 5040\n" +
                   filed),
      "");
}

TEST_F(purchase, names_an_unknown_item_wherever_its_line_has_gone) {
  for (const char* screen : {"VB", "BQ"})
    EXPECT_EQ(company.play("open "s + screen + "\nenter IRONWOOD\ngo QO:1\nenter 3 | HOZE\npress Esc\n" +
                           told("add it now", "N") + "press Ctrl+B Esc\n" + told("add it now", "N") +
                           "go QO:1\nenter 1 | HOSE\npress F10\n" + told("Inventory error") +
                           "expect at IN:2\npress Ctrl+Delete\nexpect IN:2 empty\n"
                           "pass Abandon | Y\npress F9\nexpect menu"),
              "")
        << screen;
}

TEST_F(purchase, of_a_vendor_on_hold_is_paid_when_somebody_has_authorized_it) {
  const std::string hold = told("Hold for", "Y");
  ASSERT_EQ(company.play("open VB\nenter NORTHLAND\n" + hold +
                         "enter NP-1\ngo DS:1\nenter Pallets | 40.00\n" + filed),
            "");
  EXPECT_TRUE(figure_of("6001", vb::fixed::flags) & vb::flags::on_hold);
  const std::string pay = "open CD\nenter NORTHLAND | NP-1\n";
  ASSERT_EQ(company.play(pay + told("on hold") + "pass Abandon | Y\npress F9\nexpect menu"), "");
  // Going to AP is enough to authorize the bill, and AB shows who did. Before that the check was
  // refused, now it pays the whole 40.00.
  ASSERT_EQ(company.play("open VB\npress F2\ngo AP\nexpect AB = ANNA\n" + filed + pay +
                         "expect GT = 40.00\n" + filed + "open VB\npress F2\nexpect PD = 40.00\n"),
            "");
  // The bill credits 2010 and the check debits it with the same 40.00, so that account drops out.
  EXPECT_EQ(accounts(), (figures{{"1020", -40'00}, {"5100", 40'00}}));
  EXPECT_TRUE(figure_of("6001", vb::fixed::flags) & vb::flags::paid_up);
}

TEST_F(purchase, by_a_clerk_leaves_authorizing_and_orders_to_others) {
  ASSERT_TRUE(put_user({"MARCO",
                        "",
                        {area::purchases | area::inventory},
                        {{area::purchases, right_to::purchase_invoices, may::open | may::file},
                         {area::purchases, right_to::purchase_orders, may::open | may::file}}},
                       "secret"));
  // There are two ways to authorize, AP and the letter U in FL. Both are refused, and AB has to
  // stay empty after each.
  EXPECT_EQ(company.play("open VB\nenter NORTHLAND\n" + told("Hold for", "Y") + "go AP\n" +
                             told("You don't have authority to authorize payments") +
                             "expect AP empty\nexpect AB empty\nclick Details\ngo FL\nenter U\n" +
                             told("You don't have authority to change this flag") +
                             "expect AB empty\npass Abandon | Y\npress F9\nexpect menu\nopen BQ\n" +
                             told("You don't have the right to use this part of the system.") + "expect menu",
                         "MARCO"),
            "");
  const std::string refused = "go AP\n" + told("You don't have authority to authorize payments");
  EXPECT_EQ(company.play("open VB\nenter HOLLIS | A-1\ngo DS:1\nenter Pallets | 40.00\n" + filed +
                             "press F2\n" + refused + "press F9\nexpect menu",
                         "MARCO"),
            "")
      << "nothing has changed, so nobody asks about that";
}

TEST_F(purchase, in_cash_is_paid_when_it_is_filed) {
  // This vendor's bills go to 2020, and PD is filled before filing. No check follows, yet the bill
  // counts as paid up.
  ASSERT_EQ(company.play("open VB\nenter QUICKWAY | QW-1\ngo DS:1\nenter Parcel | 12.50\nexpect TN = 2020\n"
                         "expect PD = 12.50\n" +
                         filed),
            "");
  EXPECT_EQ(accounts(), (figures{{"2020", -12'50}, {"5200", 12'50}}));
  EXPECT_TRUE(figure_of("6001", vb::fixed::flags) & vb::flags::paid_up);
}

TEST_F(purchase, that_is_stored_goes_by_another_vendors_terms_until_the_first_is_put_back) {
  // The other vendor brings his terms and clears ST. When the first one is named again, his terms,
  // ST and TN must all be back, as if the vendor had never been changed.
  ASSERT_EQ(
      company.play("open VB\nenter HOLLIS | H-1 | 10 | HOSE\ngo DT\nenter 12012026\n" + filed +
                   "press F2\ngo NM\nenter BADGER\nexpect TR = NET 30\nexpect ST empty\n"
                   "go NM\nenter HOLLIS\nexpect TR = 2%10,NET 30\nexpect ST = HOLLIS-LB\nexpect TN = 2010\n"),
      "");
}

// Which waits for eight more.
TEST_F(purchase, is_copied_without_its_order) {
  // Alt+F10 files the bill first, which takes 4 of the 12 shovels off the order. The copy brings 4
  // more that belong to no order, so 8 are still due. If it had kept the order, 4 would be.
  EXPECT_EQ(company.play("open BQ\nenter IRONWOOD\ngo QO:1\nenter 12 | SHOVEL\n" + filed +
                         "open VB\nenter IRONWOOD | IW-1\ngo BQ\nenter 3001\ngo QR:1\nenter 4\n"
                         "pass contains backordered\npress Alt+F10\n" +
                         told("Copy this", "Y") + "expect BQ empty\nexpect QO:1 = 4\ngo VI\nenter IW-2\n" +
                         filed + "open BQ\ngo BQ\nenter 3001\nexpect ND:1 = 8\n"),
            "");
}

// Also on a line that is still blank: the text that follows isn't booked to what was typed there.
TEST_F(purchase, is_booked_as_usual_where_the_clerk_empties_an_account) {
  const std::string typed = "\npress Ctrl+A\nenter 6310\n", emptied = "\npress Ctrl+A Delete Tab\n";
  // The script ends in the middle of an expectation, and the caller adds the account that should
  // return: 1230 for the goods, 5200 for the freight.
  const auto taken_away = [&](const std::string& label) {
    return "go " + label + typed + "go " + label + emptied + "expect " + label + " = ";
  };
  EXPECT_EQ(company.play("open VB\nenter BADGER | BC-1 | 2 | RAKE\n" + taken_away("AC:1") + "1230\ngo FA\n" +
                         "enter 5.00\n" + taken_away("FC") + "5200\ngo TN" + emptied + "expect TN = 2010\n" +
                         "go AC:2" + typed + "go AC:2" + emptied +
                         "go DS:2\nenter Paper | 30.00\nexpect AC:2 = 5040\n"),
            "");
}

// A service of 31.00 was paid with 62.00.
TEST_F(purchase, that_is_filed_costs_its_amount_when_somebody_tells_how_many_it_is_for) {
  // The parameter names the field of the amount, which is AM on a bill and XC on an order. A
  // quantity typed later explains the 31.00 and doesn't multiply them, and taking it away again
  // changes nothing either.
  const auto mistyped = [](const std::string& amount) {
    return "go DS:1\nenter Repair\ngo " + amount + ":1\nenter 31.00\n" + filed +
           "press F2\nexpect @ = Select:\ngo QO:1\nenter 2\nexpect " + amount +
           ":1 = 31.00\ngo QO:1\npress Ctrl+A Delete Tab\nexpect " + amount + ":1 = 31.00\n";
  };
  EXPECT_EQ(company.play("pass Abandon | Y\nopen VB\nenter IRONWOOD | IW-1\n" + mistyped("AM") +
                         "press F6\nopen BQ\nenter IRONWOOD\n" + mistyped("XC")),
            "");
}

// The account was that of the text alone, whatever the clerk has tried in between.
TEST_F(purchase, of_what_turns_out_to_be_goods_is_booked_to_the_stock) {
  // The clerk has typed 6310 for the text. In goes_on she tries to leave while the item is half
  // typed and then goes on. In unknown she names an item that doesn't exist first. Either way RAKE
  // has to replace 6310 by 1230.
  const std::string text =
                        "open VB\nenter IRONWOOD | IW-1\ngo DS:1\nenter Tools\ngo AM:1\nenter 30.00\n"
                        "go AC:1\npress Ctrl+A\nenter 6310\ngo IN:1\n",
                    goes_on = "RAKE\npress F9\n" + told("Abandon", "N") + "press Enter\n",
                    unknown = "HOSS\npress Enter Esc\n" + told("add it now", "N") + "enter RAKE\n";
  for (const std::string& typed : {goes_on, unknown})
    EXPECT_EQ(company.play(text + "type " + typed + "expect AC:1 = 1230\n"), "");
}

// Nobody asks for that part any more.
TEST_F(purchase, that_the_clerk_calls_paid_tells_her_that_no_check_has_paid_it) {
  const std::string told_so = told("Computed Paid Amount is $0.00");
  // The message is a notice: the typed 50.00 stand, and are still there after filing, though no
  // check accounts for them.
  ASSERT_EQ(company.play(hoses + "go PD\nenter 50.00\n" + told_so + "expect PD = 50.00\n" + filed +
                         "press F2\nexpect PD = 50.00\n"),
            "");
}

// A Canadian dollar is worth 0.75.
TEST_F(purchase, in_a_foreign_currency_stands_as_the_vendor_has_it) {
  const std::string shown = "open VB\npress F2\nexpect @ = Select:\nexpect FX = CAD\n";
  // The screen keeps the vendor's figures: 3 x 33.33 + 7 x 1.01 + 10.01 = 117.07. They must read
  // the same when the bill is shown again, and not be worked back from the rounded dollars in the
  // books.
  ASSERT_EQ(company.play("open VB\ngo FX\nenter CAD\ngo NM\nenter IRONWOOD | IW-1 | 3 | HOSE\ngo UP:1\n"
                         "enter 33.33\ngo QO:2\nenter 7 | MULCH\ngo UP:2\nenter 1.01\ngo FA\nenter 10.01\n"
                         "expect WG = 117.07\n" +
                         filed + "expect FX empty\n" + shown +
                         "expect UP:1 = 33.3300\nexpect AM:1 = 99.99\nexpect AM:2 = 7.07\nexpect FA = 10.01\n"
                         "expect WG = 117.07\ngo VI\nenter IW-2\n" +
                         filed),
            "");
  // Each figure is converted and rounded by itself: 99.99 x 0.75 = 74.99, 7.07 x 0.75 = 5.30 and
  // 10.01 x 0.75 = 7.51. Their sum, 87.80, is what is owed, so the journal balances to the cent.
  const figures booked = {{"1230", 74'99}, {"1220", 5'30}, {"5200", 7'51}, {"2010", -87'80}};
  EXPECT_EQ(accounts(), booked);
  // One bag is 1.01 x 0.75 = 0.76 in the books. The next bill is in dollars again and proposes the
  // hose at what it cost there: 33.33 x 0.75 = 25.00.
  ASSERT_EQ(company.play(shown +
                         "expect WG = 117.07\ngo QR:2\nenter 1\nexpect AM:2 = 1.01\n"
                         "expect WG = 111.01\n" +
                         filed + "enter IRONWOOD | IW-3 | 1 | HOSE\nexpect AM:1 = 25.00\n"),
            "");
  EXPECT_EQ(accounts(), (figures{{"1230", 74'99}, {"1220", 76}, {"5200", 7'51}, {"2010", -83'26}}));

  // The rate of its day is put right: the bill is booked at its own.
  std::vector<exchange_rate> rates = exchange_rates(db);
  // Rates are in millionths, so this is 0.80.
  for (exchange_rate& r : rates) r.rate = 800000;
  ASSERT_TRUE(put_exchange_rates(db, rates));
  // The bill keeps the 0.75 it was filed with: 2.02 x 0.75 = 1.52, where 0.80 would give 1.62.
  ASSERT_EQ(company.play(shown + "expect WG = 111.01\ngo QR:2\nenter 2\nexpect AM:2 = 2.02\n" + filed +
                         shown + "expect WG = 112.02\ngo VI\nenter IW-4\n" + filed),
            "");
  EXPECT_EQ(accounts(), (figures{{"1230", 74'99}, {"1220", 1'52}, {"5200", 7'51}, {"2010", -84'02}}));

  // On another day a check has paid as much as before, at the rate of that day. So it has when another figure
  // was put right first.
  ASSERT_EQ(
      company.play("open CD\nenter IRONWOOD\ngo NV:1\nenter IW-4\ngo AM:1\nenter 12.00\n" + filed + shown +
                   "expect PD = 16.00\ngo DT\nenter 12012026\n" + filed + shown + "expect PD = 15.00\n"),
      "");
  // Each rate holds from its day on, and day 0 stands for the beginning. So 0.75 holds until the
  // end of November and 0.80 from December 1.
  ASSERT_TRUE(put_exchange_rates(db, {{"CAD", 0, 750000}, {"CAD", date_text_to_day("12012026"), 800000}}));
  ASSERT_EQ(company.play(shown + "go UP:2\nenter 1.02\ngo DT\nenter 11302026\n" + filed), "");
  // The check has paid 12.00 in dollars, and that is what the record holds. The screen turns it
  // into 16.00 at 0.75 and 15.00 at 0.80, but no change of date or price may touch the 12.00
  // themselves.
  EXPECT_EQ(figure_of("6001", vb::fixed::paid), 12'00);

  // 6.18 of them are worth 4.64, and those 6.19.
  ASSERT_EQ(company.play("open VB\ngo FX\nenter CAD\ngo NM\nenter IRONWOOD | IW-5 | 8 | HOSE\ngo DT\n"
                         "enter 11302026\ngo UP:1\nenter 50.06\ngo AD:1\nenter 6.18\n" +
                         filed + shown + "expect AD:1 = 6.18\ngo UP:1\nenter 24.72\nexpect AM:1 = 203.94\n"),
            "");

  // The vendor's price holds on another day, also when the item was mistyped meanwhile.
  EXPECT_EQ(company.play("open VB\ngo FX\nenter CAD\ngo NM\nenter IRONWOOD | IW-6 | 8 | HOSE\ngo UP:1\n"
                         "enter 50.06\ngo IN:1\nenter RAKE\ngo DT\nenter 11302026\ngo IN:1\nenter HOSE\n"
                         "expect UP:1 = 50.0600\n"),
            "");
}

// The currency stands below the lines, and is named when those are typed. Only the mulch's price was
// proposed.
TEST_F(purchase, has_the_vendors_figures_in_whatever_currency_it_turns_out_to_be) {
  // The typed prices, 33.33 and 10.00, stay as they are in any currency. The mulch was proposed at
  // 21.00 dollars for seven, so it becomes 19.09 euros and then 21.00 / 0.75 = 28.00 Canadian
  // dollars.
  ASSERT_EQ(
      company.play("open VB\nenter IRONWOOD | IW-1 | 3 | HOSE\ngo UP:1\nenter 33.33\ngo AD:1\nenter 2.00\n"
                   "go QO:2\nenter 7 | MULCH\ngo QO:3\nenter 7\ngo DS:3\nenter Nails\ngo AM:3\n"
                   "enter 10.00\ngo FA\nenter 10.01\ngo FX\nenter EUR\nexpect AM:2 = 19.09\n" +
                   filed +
                   "press F2\ngo FX\nenter CAD\nexpect UP:1 = 33.3300\nexpect AM:1 = 101.99\n"
                   "expect AM:2 = 28.00\nexpect AM:3 = 10.00\nexpect WG = 150.00\n" +
                   filed),
      "");
  // 101.99 x 0.75 = 76.49 with the 2.00 of freight on that line. The mulch is back at its 21.00,
  // and the five amounts add up to zero.
  EXPECT_EQ(accounts(),
            (figures{{"1230", 76'49}, {"1220", 21'00}, {"5040", 7'50}, {"5200", 7'51}, {"2010", -112'50}}));
}

TEST_F(purchase, that_gets_a_newer_item_later_proposes_what_that_costs_by_now) {
  // NEWSAW has no cost yet when IW-1 is filed, and IW-2 brings it at 7.00. F2 pressed twice goes
  // back to IW-1, and its new line must find that 7.00.
  EXPECT_EQ(
      company.play("open INVENTORY\nenter NEWSAW\npress F10 F9\nopen VB\nenter IRONWOOD | IW-1 | 3 | HOSE\n" +
                   filed + "enter IRONWOOD | IW-2 | 5 | NEWSAW\ngo UP:1\nenter 7.00\n" + filed +
                   "press F2 F2\nexpect VI = IW-1\ngo QO:2\nenter 5 | NEWSAW\nexpect UP:2 = 7.0000\n"),
      "");
}

// 9 pairs at 3.00 are 24.55 euros. Back from those, they would be 36.01 Canadian dollars.
TEST_F(purchase, comes_to_what_the_usual_price_makes_in_the_right_currency) {
  // The amount has to be worked out from the usual price again: 27.00 / 0.75 = 36.00, not from the
  // rounded euros on the screen.
  EXPECT_EQ(company.play("open VB\ngo FX\nenter EUR\ngo NM\nenter IRONWOOD | IW-1 | 9 | GLOVES\n" + filed +
                         "press F2\ngo FX\nenter CAD\nexpect AM:1 = 36.00\n"),
            "");
}

TEST_F(purchase, for_a_job_is_its_work_in_progress) {
  record_ptr job(rcalc(db, get_global_record()->tables[T_JOB][db].number));
  occ_put_text(job.get(), job::text::number, 1, "BARN");
  const mlDMA address = rcwrtd(db, job);
  // Counts the bills that the job lists. A bill that is filed twice must still be there once, and
  // a deleted one not at all.
  const auto bills = [&] {
    return occ_count_values(read_of(db, T_JOB, address).get(), job::value::purchase_invoices);
  };
  ASSERT_TRUE(put_setting(db, "WIP G/L", "1300"));
  const std::string shown = "open VB\ngo VB\nenter 6001\nexpect @ = Select:\n";
  // 80.00 / (1 - 0.20) = 100.00 is what the customer pays. The account typed with the job gives
  // way to 1300 from the setting when the bill is filed.
  ASSERT_EQ(
      company.play("open VB\nenter IRONWOOD | IW-9\ngo DS:1\nenter Beams | 80.00\ngo AC:1\nenter 5100+BARN\n"
                   "click Jobs\ngo JAM:1\ntype 20.00\npress Enter\nexpect JAM:1 = 100.00\n" +
                   filed + shown + "expect AC:1 = 1300+BARN\ngo VI\nenter IW-10\n" + filed),
      "");
  EXPECT_EQ(accounts(), (figures{{"1300", 80'00}, {"2010", -80'00}}));
  EXPECT_EQ(bills(), 1);
  // A quarter of what the customer pays is earned: 100 Canadian dollars cost 75.00.
  ASSERT_EQ(company.play("pass Abandon | Y\nopen VB\ngo FX\nenter CAD\ngo NM\nenter IRONWOOD\ngo DS:1\n"
                         "enter Beams | 100.00\nclick Jobs\ngo JAM:1\ntype 25.00\npress Enter\n"
                         "expect JAM:1 = 100.00\nclick Goods\ngo QO:1\nenter -1\nclick Jobs\ngo JAM:1\n"
                         "type -90.00\npress Enter\nexpect JAM:1 = -90.00\n"
                         "go JAM:1\npress Delete x9 Enter\nexpect JAM:1 empty\n"),
            "");

  // A job typed without an account is added to the usual one.
  EXPECT_EQ(company.play("open VB\nenter IRONWOOD | IW-12\ngo DS:1\nenter Beams\ngo AC:1\nenter +BARN\n"
                         "go AM:1\nenter 80.00\nexpect AC:1 = 5040+BARN\n"),
            "");
  job = lock_of(db, T_JOB, address);
  put_fixed_int(job.get(), job::fixed::flags, job::flags::closed);
  rcwrtd(db, job);
  // A closed job refuses any further change to its bill, even a new number, but the bill can still
  // be deleted. That has to clear the postings and the entry in the job too.
  ASSERT_EQ(
      company.play(shown + "go VI\nenter IW-11\npress F10\n" + told("Job BARN is closed or voided") +
                   "pass Abandon | Y\npress F9\nexpect menu\n" + shown + undone("D") + "expect @ = Add:"),
      "");
  EXPECT_EQ(std::pair(accounts(), bills()), std::pair(figures{}, 0));
}

// They come into the stock, and the job has to take them from there.
TEST_F(purchase, of_goods_asks_before_it_leaves_out_their_job) {
  EXPECT_EQ(
      company.play(hoses + "go AC:1\nenter +J100\npress F10\n" + told("This isn't charged to job J100", "N") +
                   "expect at AC:1\npress F10\n" + told("This isn't charged to job J100", "Y") +
                   "expect @ = Add:\npress F2\n" + "expect AC:1 = 1230\n" + filed),
      "");
}
}

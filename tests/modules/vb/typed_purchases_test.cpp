// Purchase invoices that were typed with a slip, and are put right.
#include "bookkit/bookkit.h"
#include "jobcost/charges.h"
#include "purchase.h"
#include "tables/defaults.h"
#include "tables/inventoryaux.h"

namespace {

// The 40.00 on the bill being corrected mustn't become the hose's usual cost for its own second
// line. Once filed, the bill has made 40.00 the newest price, so the lookup has to pass over it
// and find the 24.00 from before.
TEST_F(purchase, costs_what_the_item_did_before_it_when_that_is_put_right) {
  EXPECT_EQ(company.play("open VB\nenter IRONWOOD | IW-1 | 12 | HOSE\ngo UP:1\nenter 40.00\ngo QO:2\n"
                         "enter 3 | GLOVES\n" +
                         filed + "press F2\ngo IN:2\nenter HOSE\nexpect UP:2 = 24.0000\n"),
            "");
}

// At standard cost, five rakes went at the 120.00 of a bill that was meant to say 12.00, and two came back. A
// kit costs what its components have.
TEST_F(purchase, that_was_mistyped_leaves_no_variance_of_what_was_sold_at_its_cost) {
  // The costing method goes into the settings record before the first script is played, so that
  // the bill and the sales after it are all costed the same way.
  record_ptr settings(rconel(db, defaults::record));
  occ_put_text(settings.get(), defaults::text::settings, defaults::settings::costing, "4");
  rcwrtd(db, settings);
  const std::string again = "open VB\npress F2\nexpect @ = Select:\n";
  // Five rakes are sold and two come back, which leaves three out at the bill's price. The starter
  // set is sold last and takes its own parts from stock.
  ASSERT_EQ(company.play("open VB\nenter IRONWOOD | IW-1 | 10 | RAKE\ngo UP:1\nenter 120.00\n" + filed +
                         "open NV\nenter BAKER | | 5 | RAKE\n" + filed + "enter BAKER | | -2 | RAKE\n" +
                         filed + "enter BAKER | | 1 | STARTER\n" + filed),
            "");
  const figures mistyped = accounts();
  // Three rakes at 120.00 and one set at 33.00 (shovel 15.00, rake 12.00, two gloves at 3.00) make
  // 393.00.
  EXPECT_EQ(mistyped.at("5040"), 3 * 120'00 + 33'00);
  // Each of the three went out 108.00 above the 12.00 that a rake costs otherwise, so the variance
  // account is credited with 324.00 in all.
  EXPECT_EQ(mistyped.at("5300"), -3 * 108'00);
  ASSERT_EQ(company.play(again + "go UP:1\nenter 12.00\n" + filed), "");
  EXPECT_EQ(accounts().at("5040"), 3 * 12'00 + 33'00);
  // The account has to be gone from the figures, not merely changed: with the bill at 12.00 there
  // is no difference left to book. The cost of sales falls to 36.00 and 33.00.
  EXPECT_FALSE(accounts().contains("5300"));
  // While the bill stands at 12.00 the first sale is filed with six rakes and again with five.
  // Then the bill gets its wrong price back. If either step left a remainder behind, the accounts
  // would differ from the figures kept at the start.
  ASSERT_EQ(company.play("open NV\n" + recall("1001") + "go QO:1\nenter 6\n" + filed + recall("1001") +
                         "go QO:1\nenter 5\n" + filed + again + "go UP:1\nenter 120.00\n" + filed),
            "");
  EXPECT_EQ(accounts(), mistyped);
}

// Sales that went below zero stock were costed at a stand-by price of 12.00. A bill dated before
// them supplies those goods, oldest shortage first, and the difference in cost is booked on the
// day of each sale as long as its period is open.
TEST_F(purchase, typed_late_leaves_the_stock_of_its_day_whole_whatever_was_sold_later) {
  const auto sale = [](const std::string& day, const char* count) {
    return "today " + day + "\nopen NV\nenter CASH | | " + count + " | RAKE\n" + filed;
  };
  // No "today" is played here, so the bill is typed on whatever day the script has reached. Only
  // its date, 20 December, lies before both sales.
  const auto bill = [](const std::string& number, const char* count) {
    return "open VB\nenter IRONWOOD | " + number + " | " + count +
           " | RAKE\ngo UP:1\nenter 30.00\ngo DT\nenter 12202026\n" + filed;
  };
  const std::uint16_t december = date_text_to_day("12282026"), january = date_text_to_day("01052027");
  ASSERT_EQ(company.play(sale("12282026", "105") + sale("01052027", "10") + "today 01062027\n" +
                         bill("IW-1", "12")),
            "");  // 5 and 10 too many, at 12.00
  // The 12 rakes cover the 5 short in December and 7 of the 10 short in January. At 30.00 in place
  // of 12.00 each adds 18.00: 5 make 90.00 and 7 make 126.00.
  EXPECT_EQ(costs_by_day(), (std::map<std::uint16_t, amount>{{december, 90'00}, {january, 126'00}}));
  ASSERT_EQ(company.play(bill("IW-2", "5")), "");
  // Five more cover the last 3 of January, which adds 54.00 to 126.00. December was whole already
  // and must not move.
  EXPECT_EQ(costs_by_day(), (std::map<std::uint16_t, amount>{{december, 90'00}, {january, 180'00}}));
  // Two of the second bill's five rakes are left over, at 30.00 each.
  EXPECT_EQ(worth("RAKE"), 60'00);
  ASSERT_EQ(company.play("today 01072027\nopen VB\npress F2\nexpect @ = Select:\n" + undone("V") +
                         "expect @ = Add:"),
            "");
  // Voiding the second bill takes its 54.00 off January again, on the day of the sale and not on 7
  // January, when it was voided.
  EXPECT_EQ(costs_by_day(), (std::map<std::uint16_t, amount>{{december, 90'00}, {january, 126'00}}));
  // From here on January lies outside the current period. The same three rakes are covered once
  // more, but their 54.00 has to go to 2 February, the day of typing, and the January figure stays
  // as it was. The bill still carries its December date, hence the answer to the message about the
  // period.
  set_period(db, date_text_to_day("02012027"), 0);
  ASSERT_EQ(company.play("today 02022027\npass outside current period | Y\n" + bill("IW-3", "5")), "");
  EXPECT_EQ(costs_by_day(),
            (std::map<std::uint16_t, amount>{
                {december, 90'00}, {january, 126'00}, {date_text_to_day("02022027"), 54'00}}));
}

// The second time another sale was short with it, on the next day.
TEST_F(purchase, typed_late_finds_the_sale_that_was_filed_today) {
  const auto sale = [](const std::string& day, const char* count) {
    return "today TODAY+" + day + "\nopen NV\nenter CASH | | " + count + " | RAKE\n" + filed;
  };
  // The price also serves as the end of the bill number, so two bills with different prices never
  // clash as duplicates. Each is typed a day before the sales it has to cover.
  const auto bill = [](const char* count, const std::string& price) {
    return "today TODAY-1\nopen VB\nenter IRONWOOD | IW-" + price + " | " + count +
           " | RAKE\ngo UP:1\nenter " + price + "\n" + filed;
  };
  const std::uint16_t now = today(), next = static_cast<std::uint16_t>(now + 1);
  // With 100 rakes in the yard, 105 sold leave 5 short. They were costed at 12.00 and are now
  // covered at 30.00, so today gains 5 times 18.00.
  ASSERT_EQ(company.play(sale("0", "105") + bill("5", "30.00")), "");  // sold at 12.00
  EXPECT_EQ(costs_by_day(), (std::map<std::uint16_t, amount>{{now, 90'00}}));
  // Now 5 are short today and 10 tomorrow, both costed at the last price, 30.00. Fifteen at 48.00
  // again cost 18.00 more each: 90.00 is added to today's 90.00, and tomorrow gets 180.00.
  ASSERT_EQ(company.play(sale("0", "5") + sale("1", "10") + bill("15", "48.00")), "");  // at 30.00
  EXPECT_EQ(costs_by_day(), (std::map<std::uint16_t, amount>{{now, 180'00}, {next, 180'00}}));
}

// 6 hoses of 12 lb and 8 rakes of 1: 27.00 and 3.00. Who has shared it out himself is left alone.
TEST_F(purchase, shares_out_its_freight_anew_when_a_wrong_item_or_quantity_is_put_right) {
  const std::string wrong =
                        "pass Computed Paid\nopen VB\nenter IRONWOOD | IW-3 | 6 | HOSE | 80 | SHOVEL\n"
                        "go FA\nenter 30.00\npress F7\n",
                    right = "go QO:2\nenter 8\ngo IN:2\nenter RAKE\n";
  // The hoses weigh 72 lb and the rakes 8, so each pound bears 0.375 of the 30.00. Goods of 144.00
  // and 96.00 with that freight make 270.00. Once 20.00 is typed into a share, a changed quantity
  // must no longer move either share.
  ASSERT_EQ(company.play(wrong + filed + "press F2\n" + right + "expect AD:1 = 27.00\nexpect AD:2 = 3.00\n" +
                         "expect WG = 270.00\ngo AD:1\nenter 20.00\ngo QR:2\nenter 7\n"
                         "expect AD:1 = 20.00\nexpect AD:2 = 3.00\n"),
            "");
  // 5 pairs of gloves are too light to bear any of 1.00 beside 12 hoses.
  EXPECT_EQ(
      company.play(
          "pass Abandon | Y\npass Computed Paid\nopen VB\nenter IRONWOOD | IW-4 | 5 | GLOVES | 12 | HOSE\n"
          "go AD:2\nenter 1.00\n" +
          filed +
          "press F2\ngo QO:2\nenter 1\nexpect AD:2 = 1.00\n"
          "expect AD:1 empty\ngo IN:2\npress Ctrl+Delete\nexpect AD:1 empty\nexpect FA empty\n"),
      "");
}

// All are rakes.
TEST_F(purchase, shares_out_its_freight_anew_when_a_forgotten_line_is_added) {
  // Six rakes share 100.00, which gives 16.66 and 33.33 when cut to the cent. The last line takes
  // what is left, 50.01, so that the shares add up to the freight exactly.
  const std::string two_lines =
                        "enter IRONWOOD | IW-5 | 1 | RAKE | 2 | RAKE\ngo FA\nenter 100.00\npress F7\n",
                    shares = "expect AD:1 = 16.66\nexpect AD:2 = 33.33\nexpect AD:3 = 50.01\n";
  // The line is added twice, before filing and after. The first time its quantity comes before its
  // item, the second time after it, and the shares have to come out the same either way.
  EXPECT_EQ(company.play("pass Abandon | Y\npass Computed Paid\nopen VB\n" + two_lines +
                         "go QO:3\nenter 3 | RAKE\n" + shares + "press F6\n" + two_lines + filed +
                         "press F2\ngo IN:3\nenter RAKE\ngo QO:3\nenter 3\n" + shares),
            "");
}

// Two clerks have the same bill on their desks.
TEST_F(purchase, takes_no_bill_that_was_filed_while_it_was_typed) {
  const std::string bill = "open VB\nenter IRONWOOD | IW-1 | 10 | HOSE\n";
  // Both screens have accepted IW-1 before either is filed, so a look for duplicates while the
  // number is typed can't find the other bill. It has to be made again on filing, and the refused
  // clerk is put back at the number with his lines intact.
  ASSERT_EQ(company.play("pass Assigning 6002\n" + bill + bill + filed + "press F9\npress F10\n" +
                         "message IW-1 has been entered already\nanswer\nexpect at VI\nenter IW-2\n" + filed),
            "");
  // Quantities carry four decimals, so this is 20 hoses: ten from each bill, and none from the
  // attempt that was refused.
  EXPECT_EQ(stock(), (figures{{"HOSE", 20'0000}}));
}

TEST_F(purchase, names_each_piece_when_more_have_come_than_were_typed) {
  // A serial number stands for one piece, so its line can't grow to two. More pieces come in by
  // typing their numbers, which spreads them over lines of their own. The rule holds for S1 while
  // the bill is new and for S2 after it was filed.
  ASSERT_EQ(company.play("open VB\nenter IRONWOOD | IW-7 | 1 | MOWER\nexpect screen VB SERIAL\nenter S1\n"
                         "press F10\ngo UP:1\nenter 290.00\ngo QO:1\nenter 2\npress F10\n" +
                         told("S1 is only one piece") +
                         "go IN:1\npress F5\nenter S1,S2\npress F10\nexpect IN:2 = MOWER.S2\n" + filed +
                         "press F2\ngo QO:2\nenter 3\npress F10\n" + told("S2 is only one piece") +
                         "go QO:2\nenter 1\n" + filed),
            "");
  EXPECT_EQ(stock(), (figures{{"MOWER", 2'0000}}));
}

TEST_F(purchase, sends_back_the_pieces_whose_serial_numbers_are_typed) {
  const std::string mowers = " | MOWER\nexpect screen VB SERIAL\n",
                    price = "press F10\ngo UP:1\nenter 290.00\n";
  // S9 never came in, so it can't go back, and the message names it. The return goes on with S1
  // alone, and minus one at 290.00 gives -290.00.
  ASSERT_EQ(
      company.play("open VB\nenter IRONWOOD | IW-7 | 2" + mowers + "enter S1 TO S2\n" + price + filed +
                   "enter IRONWOOD | IW-8 | -1" + mowers + "enter S9,S1\npress F10\n" +
                   told("S9 has no quantity") + "go UP:1\nenter 290.00\nexpect AM:1 = -290.00\n" + filed),
      "");
  EXPECT_EQ(stock(), (figures{{"MOWER", 1'0000}}));
  // The piece that went back is counted under its own number too: S1 is at zero, so the one mower
  // left in stock is S2.
  EXPECT_EQ(fixed_int(read(T_AUX, "S1").get(), inventoryaux::fixed::quantity), 0);
  // Voiding the return puts S1 back into stock, where it can be sold. While that sale stands the
  // return can't be brought back, since the piece isn't there to send. After the sale is voided
  // the same step succeeds.
  EXPECT_EQ(company.play("open VB\npress F2\n" + undone("V") + "expect @ = Add:\nopen NV\n" +
                         "enter MILLER | | 1 | MOWER.S1\n" + filed + "open VB\npress F2\n" + undone("U") +
                         told("S1 has no quantity") + "close\nopen NV\npress F2\n" + undone("V") +
                         "open VB\npress F2\n" + undone("U") + "expect @ = Add:"),
            "");

  // There were three of them. The stored invoice has brought S2 itself.
  EXPECT_EQ(company.play("open VB\ngo VB\nenter 6001\ngo QO:2\nenter 2\ngo IN:2\npress F5\nenter S2 TO S3\n"
                         "press F10\nexpect IN:2 = MOWER.S2\nexpect IN:3 = MOWER.S3\n" +
                         filed),
            "");
}

TEST_F(purchase, has_only_centers_that_the_accounts_typed_before_them_allow) {
  // Account 6310 is first limited to center .10. The account has to be on the line before the
  // center is typed, or there would be nothing to hold .20 against.
  EXPECT_EQ(
      company.play("open GL\ngo CODE\nenter 6310\ngo CENTERS:1\nenter .10\npress F10\nexpect CODE empty\n"
                   "close\nopen VB\nenter IRONWOOD | IW-4\ngo DS:1\nenter Paint | 60.00\ngo AC:1\n"
                   "enter 6310\nclick Details\ngo PC\nenter .20\n" +
                   told("6310: Profit center may not be used") + "enter .10\n" + filed),
      "");
  // The figures are kept by account without its center, so the .10 doesn't show in the key.
  EXPECT_EQ(accounts(), (figures{{"2010", -60'00}, {"6310", 60'00}}));
}

TEST_F(purchase, puts_the_texts_below_right_with_a_mistyped_account) {
  EXPECT_EQ(company.play("open VB\nenter IRONWOOD | IW-4\ngo DS:1\nenter Paint | 60.00\ngo AC:1\nenter 6310\n"
                         "go DS:2\nenter Twine | 5.00\nexpect AC:2 = 6310\ngo AC:1\nenter 5060\n"
                         "expect AC:2 = 5060\ngo AC:1\npress Ctrl+A Delete Enter\nexpect AC:2 = 5040"),
            "");
}

// Filed as paid in cash, and due on that day
TEST_F(purchase, is_due_by_the_usual_terms_when_wrong_ones_are_emptied_before_its_vendor_is_put_right) {
  // The due day that was filed, 20 January, came from the cash terms and wasn't typed. It must be
  // worked out anew: 30 days later is 19 February. Going by way of another vendor shows that the
  // emptied terms don't stick to the bill.
  EXPECT_EQ(company.play(
                "today 01202026\npass CASH purchase | Y\nopen VB\nenter IRONWOOD | IW-4 | 1 | HOSE\ngo TR\n"
                "enter CASH\n" +
                filed +
                "press F2\ngo TR\npress Ctrl+A Delete Enter\n"
                "go NM\nenter OLDMILL\ngo NM\nenter IRONWOOD\nexpect TR = 2%10,NET 30\n"
                "expect DD = 02/19/2026"),
            "");
}

// As if it had been typed before the bill was filed
TEST_F(purchase, books_a_text_that_is_added_later_to_the_account_typed_above_it) {
  EXPECT_EQ(
      company.play("open VB\nenter IRONWOOD | IW-4\ngo DS:1\nenter Paint | 60.00\ngo AC:1\nenter 6310\n" +
                   filed +
                   "press F9\nopen VB\npress F2\ngo DS:2\nenter Twine | 5.00\n"
                   "expect AC:2 = 6310"),
      "");
}

TEST_F(purchase, refuses_what_is_wrong) {
  // Each pair holds the keys that lead to a mistake and a part of the message expected for it. The
  // steps start on an empty purchase screen, so they name a vendor themselves where the mistake
  // needs one.
  const std::pair<const char*, const char*> mistakes[] = {
      {"go DS:1\nenter Repair | 10.00\npress F10\n", "Name error"},
      {"enter IRONWOOD\ngo BQ\nenter 999\n", "Order not found"},
      {"enter IRONWOOD\nclick Details\ngo FL\nenter 0\n", "You must use F8 to void a document"},
      {"enter IRONWOOD\ngo TN\nenter 1010\n", "Account type must be ACCOUNTS PAYABLE"},
      {"enter IRONWOOD | I1 | 5 | HOSE\ngo UP:1\nenter -25.00\npress F10\n", "goods for less than 0"},
  };
  // Each case abandons its bill and has to arrive at the menu, so that one refusal can't disturb
  // the next. The suffix on the first literal makes a string of it, since two plain literals and
  // pointers can't be added.
  for (const auto& [steps, why] : mistakes)
    EXPECT_EQ(company.play("open VB\n"s + steps + told(why) + "pass Abandon | Y\npress F9\nexpect menu"), "")
        << why;
  EXPECT_EQ(accounts(), figures{});
}

// Cash terms lead to account 1020 even though the vendor's record names 2010. A customer in his
// place pays at once as well, but the vendor's own delivery place has to go.
TEST_F(purchase, from_a_customer_keeps_nothing_of_the_vendor_that_was_typed_before) {
  ASSERT_EQ(
      company.play("open AP\nenter HOLLIS\nclick Account\ngo TERMS\npress End Shift+Home Delete\n"
                   "enter CASH\ngo ACCOUNT\nenter 2010\npress F10 F9\n"
                   "open VB\nenter HOLLIS\nexpect TN = 1020\ngo ST\nenter HOLLIS-LB\ngo NM\nenter PIKE\n"
                   "expect TR = CASH\nexpect TN = 1020\nexpect ST empty\n"),
      "");
  // Also when the invoice was filed under that vendor: nobody but vendors is owed anything. Another place
  // than his own was told by the clerk.
  ASSERT_EQ(company.play("open VB\nenter BADGER | B-1 | 10 | HOSE\ngo ST\nenter HOLLIS-LB\n" + filed +
                         "press F2\nenter IRONWOOD\nexpect ST = HOLLIS-LB\nexpect TR = 2%10,NET 30\n"
                         "expect TN = 2010\n" +
                         filed +
                         "press F2\nenter PIKE\nexpect TR = CASH\nexpect TN = 1020\n"
                         "press F10\nmessage This is a CASH purchase invoice\nanswer Y\nexpect @ = Add:\n"),
            "");
  // The same bill of ten hoses at 24.00 was filed for three names in turn. Only the last may show:
  // nothing is left on 2010, and the whole 240.00 is paid from 1020.
  EXPECT_EQ(accounts(), (figures{{"1020", -240'00}, {"1230", 240'00}}));
}

TEST_F(purchase, keeps_typed_terms_and_their_day_when_the_vendor_is_put_right) {
  // This ends in the middle of a step: the caller appends the terms right after "enter ". B-1 is
  // filed more than once in this test, hence the prepared answer to the message about duplicates.
  const std::string bill =
                        "pass Abandon | Y\npass entered already | N\npass Computed Paid | Y\nopen VB\n"
                        "enter BADGER | B-1 | 10 | HOSE\ngo DT\n"
                        "enter 12012026\ngo TR\nenter ",
                    right = "go NM\nenter HOLLIS\nexpect ST = HOLLIS-LB\n";
  // The second round files the bill and brings it back before the vendor is changed, so what was
  // typed must be known from the stored bill too. NET 15 from 1 December gives the 16th. The 20th,
  // once typed, outlasts a change of vendor.
  for (const std::string& stored : {""s, filed + "press F2\n"})
    ASSERT_EQ(company.play(bill + "NET 15\n" + stored + right + "expect TR = NET 15\nexpect TN = 2010\n" +
                           "expect DD = 12/16/2026\ngo DD\nenter 12202026\ngo NM\nenter BADGER\n"
                           "expect DD = 12/20/2026\nexpect TR = NET 15\n"),
              "");
  // Who is no vendor pays at once, whatever was agreed on.
  ASSERT_EQ(company.play(bill + "CASH\n" + right + "expect TR = CASH\nexpect TN = 1020\ngo TR\n" +
                         "enter NET 15\ngo NM\nenter PIKE\nexpect TN = 1020\n" + right +
                         "expect TR = NET 15\nexpect TN = 2010\n"),
            "");
}

TEST_F(purchase, is_due_by_its_terms_unless_the_clerk_has_typed_another_day) {
  // A typed due day stays when the bill's date moves. Emptying it hands the day back to the terms:
  // 30 days from 2 December are 1 January, and from the 3rd 2 January. Emptied terms likewise
  // return to the vendor's NET 30 and take the due day with them.
  ASSERT_EQ(
      company.play(
          "open VB\nenter BADGER\ngo DT\nenter 12012026\nexpect DD = 12/31/2026\ngo DD\n"
          "enter 12152026\ngo DT\nenter 12022026\nexpect DD = 12/15/2026\n"
          "go DD\npress Delete Tab\nexpect DD = 01/01/2027\ngo DT\nenter 12032026\nexpect DD = 01/02/2027\n"
          "go TR\nenter NET 15\ngo TR\npress Ctrl+A Delete Tab\nexpect TR = NET 30\nexpect DD = "
          "01/02/2027\n"),
      "");
  // A vendor whose record names none has those of the company.
  ASSERT_EQ(
      company.play("open AP\nenter POWER | City Power\npress F10\nexpect CODE empty\nopen VB\nenter POWER\n"
                   "go DT\nenter 12012026\nexpect TR = NET 30\nexpect DD = 12/31/2026\n"),
      "");
}

TEST_F(purchase, is_booked_to_the_accounts_of_its_vendor_also_when_he_is_put_right_last) {
  ASSERT_EQ(company.play(
                "open VB\nenter PRAIRIE | P-1\ngo DS:1\nenter Twine | 30.00\ngo DS:2\nenter Rent | 7.00\n"
                "go AC:2\nenter 5200\nclick Details\ngo PC\nenter .10\nclick Goods\ngo NM\nenter TRICOUNTY\n"
                "expect AC:1 = 5020\nexpect AC:2 = 5200\n" +
                filed),
            "");
  EXPECT_EQ(accounts(), (figures{{"2010", -37'00}, {"5020", 30'00}, {"5200", 7'00}}));
  ASSERT_EQ(company.play("open VB\npress F2\ngo NM\nenter IRONWOOD\nexpect AC:1 = 5040.10\n" + filed), "");
  EXPECT_EQ(accounts(), (figures{{"2010", -37'00}, {"5040", 30'00}, {"5200", 7'00}}));
}

// A rake costs 12.00 anyway: the price was typed all the same. What nobody has typed goes with the wrong
// item.
TEST_F(purchase, keeps_what_was_typed_beside_a_wrong_item_also_when_it_was_filed) {
  const std::string from_ironwood = "open VB\nenter IRONWOOD | ", correct = filed + "press F2\ngo IN:1\n";
  // The typed 12.00 equals what a rake costs, so comparing the two can't tell whether it was
  // typed. That has to be remembered, also through filing. On IW-2 nothing was typed, so text and
  // price change to those of the gloves.
  EXPECT_EQ(company.play(from_ironwood +
                         "IW-1 | 7 | HOSE\ngo UP:1\nenter 12.00\ngo DS:1\npress Ctrl+A\n"
                         "enter Green\ngo IN:1\nenter HOSE\nexpect DS:1 = Green\ngo IN:1\nenter RAKE\n"
                         "expect UP:1 = 12.0000\n" +
                         correct +
                         "enter GLOVES\nexpect DS:1 = Green\n"
                         "expect UP:1 = 12.0000\npress F9\nmessage Abandon\nanswer Y\n" +
                         from_ironwood + "IW-2 | 7 | RAKE\n" + correct +
                         "enter GLOVES\nexpect DS:1 = Canvas gloves\nexpect UP:1 = 3.0000\n"),
            "");
}

// Seven cost 70.00 in all, so eight cost 80.00, whatever they are; also while the bill is shown in another
// currency than his.
TEST_F(purchase, keeps_the_price_that_follows_from_a_typed_amount) {
  // The amount fixes a price of 10.00, which counts as typed from then on: it survives two changes
  // of item, and the way into another currency and back doesn't alter it.
  EXPECT_EQ(company.play("open VB\nenter IRONWOOD | IW-1 | 7 | RAKE\ngo AM:1\nenter 70.00\ngo QO:1\nenter 8\n"
                         "go IN:1\nenter HOSE\nexpect AM:1 = 80.00\ngo FX\nenter CAD\ngo IN:1\nenter GLOVES\n"
                         "go FX\npress Ctrl+A Delete Enter\nexpect AM:1 = 80.00\n"),
            "");
}

// A rake costs 12.00, and 13.00 on the order. 0 is free.
TEST_F(purchase, costs_as_usual_when_its_price_is_emptied) {
  const std::string emptied = "press Ctrl+A Delete Enter\n";
  // Emptying brings back the nearest source: the order's 13.00 where the line came from one, and
  // otherwise the usual cost. A typed 0 is a price, not an emptied field. In the last step the
  // amount includes the 5.00 of freight, so 24.00 comes back as 29.00.
  EXPECT_EQ(company.play(
                "open BQ\nenter IRONWOOD\ngo QO:1\nenter 2 | RAKE\ngo XC:1\nenter 42.00\ngo XC:1\n" +
                emptied + "expect XC:1 = 24.00\ngo UC:1\nenter 14.00\ngo UC:1\n" + emptied +
                "expect UC:1 = 12.0000\ngo UC:1\nenter 13.00\ngo XC:1\n" + emptied + "expect XC:1 = 26.00\n" +
                filed + "open VB\nenter IRONWOOD | IW-1\ngo BQ\nenter 3001\ngo UP:1\nenter 14.00\ngo UP:1\n" +
                emptied + "expect at AM:1\nexpect AM:1 = 26.00\ngo UP:1\nenter 0\nexpect AM:1 empty\n" +
                "go QO:2\nenter 1 | HOSE\ngo UP:2\n" + emptied +
                "expect AM:2 = 24.00\ngo AM:2\nenter 42.00\ngo AM:2\n" + emptied + "expect AM:2 = 24.00\n" +
                "go AM:2\nenter 42.00\ngo AD:2\nenter 5.00\ngo AM:2\n" + emptied + "expect AM:2 = 29.00\n"),
            "");
}

// A price gives way to an amount, and the amount of a service to a price.
TEST_F(purchase, has_a_typed_figure_again_when_the_one_that_was_mistyped_beside_it_is_emptied) {
  const auto mistyped = [](const std::string& price, const std::string& amount) {
    const std::string emptied = "press Ctrl+A Delete Tab\n";
    return "go QO:1\nenter 2 | RAKE\ngo " + price + ":1\nenter 12.10\ngo " + amount + ":1\nenter 44.00\ngo " +
           amount + ":1\n" + emptied + "expect " + amount + ":1 = 24.20\ngo " + amount +
           ":2\nenter 31.00\ngo " + price + ":2\nenter 5.00\ngo " + price + ":2\n" + emptied + "expect " +
           amount + ":2 = 31.00\n";
  };
  EXPECT_EQ(company.play("open VB\nenter IRONWOOD | IW-1\n" + mistyped("UP", "AM") +
                         "open BQ\nenter IRONWOOD\n" + mistyped("UC", "XC") + "open NV\nenter MILLER\n" +
                         mistyped("UP", "AM") + "open KO\nenter MILLER\n" + mistyped("UP", "XP")),
            "");
}

// 70.00 was for seven, and had made their price.
TEST_F(purchase, costs_as_usual_when_an_amount_is_emptied_after_its_quantity_was_put_right) {
  // The price of 10.00 existed only through the typed 70.00. When the amount is emptied that price
  // goes with it, and ten rakes cost the usual 12.00 each.
  EXPECT_EQ(
      company.play("open VB\nenter IRONWOOD | IW-1 | 7 | RAKE\ngo AM:1\nenter 70.00\ngo QO:1\nenter 10\n"
                   "expect AM:1 = 100.00\ngo AM:1\npress Ctrl+A Delete Enter\nexpect AM:1 = 120.00\n"),
      "");
}

// Also when other lines were typed since.
TEST_F(purchase, is_booked_as_typed_when_an_item_that_was_named_on_the_wrong_line_is_emptied) {
  const auto booked = [](const char* amount) {
    const auto line = [&](const char* number, const char* words, const char* account) {
      return std::string("go DS:") + number + "\nenter " + words + "\ngo " + amount + ':' + number +
             "\nenter 31.00\ngo AC:" + number + "\npress Ctrl+A\nenter " + account + '\n';
    };
    return line("1", "Paper", "6100") + line("2", "Repair", "6310") +
           "go IN:1\nenter HOSE\nexpect AC:1 = 1230\ngo IN:1\npress Ctrl+A Delete Tab\nexpect AC:1 = 6100\n";
  };
  EXPECT_EQ(company.play("open VB\nenter IRONWOOD | IW-1\n" + booked("AM") + "open BQ\nenter IRONWOOD\n" +
                         booked("XC")),
            "");
}

// Nobody has bought pegs before, and this bill itself tells no usual cost.
TEST_F(purchase, costs_nothing_yet_when_the_amount_of_new_goods_is_emptied) {
  // Filing the bill makes 13.13 for two the only known cost of a peg. If the lookup didn't leave
  // this bill out, the emptied amount would come straight back.
  EXPECT_EQ(company.play("open INVENTORY\nenter PEG\npress F10 F9\nopen VB\nenter IRONWOOD | IW-1 | 2 | PEG\n"
                         "go AM:1\nenter 13.13\n" +
                         filed + "press F2\ngo AM:1\npress Ctrl+A Delete Tab\nexpect AM:1 empty\n"),
            "");
}

TEST_F(purchase, is_owed_on_its_vendors_own_account_when_its_terms_are_put_right) {
  // Cash terms move the bill to 1020. On the way back the account has to be read from the vendor's
  // record again, as 2015 is his own.
  EXPECT_EQ(
      company.play("open GL\nenter 2015\ngo NAME\nenter Fences\ngo PAYABLE\npress F10\nexpect CODE empty\n"
                   "close\nopen AP\nenter BADGER\nclick Account\ngo ACCOUNT\nenter 2015\npress F10\n"
                   "expect CODE empty\nclose\nopen VB\nenter BADGER\ngo TR\nenter CASH\n"
                   "expect TN = 1020\ngo TR\nenter NET 30\nexpect TN = 2015\n"),
      "");
}

// What was emptied is nobody's: it goes along with the wrong vendor or item.
TEST_F(purchase, has_the_right_ones_terms_and_cost_after_the_clerk_has_emptied_them) {
  const std::string emptied = "press Ctrl+A Delete Enter\n";
  // Emptied terms and prices no longer count as typed. The next vendor therefore brings his terms,
  // and two hoses come at their usual 24.00 each.
  EXPECT_EQ(company.play("open VB\nenter BADGER | BC-1\ngo TR\nenter NET 15\ngo TR\n" + emptied +
                         "go NM\nenter IRONWOOD\nexpect TR = 2%10,NET 30\ngo QO:1\nenter 2 | RAKE\n"
                         "go UP:1\nenter 14.00\ngo UP:1\n" +
                         emptied + "go IN:1\nenter HOSE\nexpect AM:1 = 48.00\n"),
            "");
}

// The bill tells what all of them cost. As long as nobody has typed how many, one stands there.
TEST_F(purchase, costs_the_amount_that_was_typed_before_its_quantity) {
  const std::string stakes = "go DS:1\nenter Stakes\n", three = "go QO:1\nenter 3\n";
  // An amount typed before any quantity is the total and stays 50.00 for three or six. On the line
  // from the order a quantity of ten stood there already, so 120.00 means 12.00 each, and four
  // received come to 48.00.
  EXPECT_EQ(
      company.play("open BQ\nenter IRONWOOD\n" + stakes + "go XC:1\nenter 33.00\n" + three +
                   "expect UC:1 = 11.0000\nexpect XC:1 = 33.00\ngo QO:1\nenter 10\n" + filed +
                   "open VB\nenter IRONWOOD | IW-1\n" + stakes + "go AM:1\nenter 50.00\n" + three +
                   "expect AM:1 = 50.00\ngo QO:1\npress Ctrl+A Delete Tab\nexpect AM:1 = 50.00\n" + three +
                   "go QO:1\nenter 6\nexpect AM:1 = 50.00\npress F6\n"
                   "enter IRONWOOD | IW-1\ngo BQ\nenter 3001\ngo AM:1\nenter 120.00\ngo QR:1\nenter 4\n"
                   "expect AM:1 = 48.00\n"),
      "");
}

TEST_F(purchase, that_is_billed_before_the_goods_come_still_costs_the_typed_amount_then) {
  // With nothing received there is no received quantity to divide 70.00 by. The amount has to be
  // kept with the seven that were ordered until they come.
  EXPECT_EQ(
      company.play("open VB\nenter IRONWOOD | IW-1 | 7 | RAKE\ngo QR:1\nenter 0\ngo AM:1\nenter 70.00\n" +
                   filed + "press F2\ngo QR:1\nenter 7\nexpect AM:1 = 70.00\n"),
      "");
}

// 700 for 1000.00 in all cost no round price each.
TEST_F(purchase, costs_the_typed_amount_again_when_a_mistyped_quantity_is_put_right) {
  const std::string stored = filed + "press F2\n";
  // A price rounded to four decimals would be 1.4286, and 700 of those come to 1000.02. The total
  // has to be worked out from the typed amount and its quantity, also after filing. The steps end
  // with the bill brought back, so the caller can go on typing.
  const auto rakes = [&](const std::string& amount) {
    const std::string comes_to = "expect " + amount + " = ";
    return "go QO:1\nenter 700 | RAKE\ngo " + amount + "\nenter 1000.00\ngo QO:1\nenter 70\n" + comes_to +
           "100.00\n" + stored + "go QO:1\nenter 700\n" + comes_to + "1000.00\n" + stored;
  };
  EXPECT_EQ(company.play("open VB\nenter IRONWOOD | IW-1\n" + rakes("AM:1") + "go QR:1\nenter 7\n" + stored +
                         "go QR:1\nenter 700\nexpect AM:1 = 1000.00\n"),
            "");
  EXPECT_EQ(company.play("open BQ\nenter IRONWOOD\n" + rakes("XC:1") + "expect XC:1 = 1000.00\n"), "");
}

// A hose usually costs 24.00. 7000 for 9333.00 cost no round price each, whatever they are.
TEST_F(purchase, costs_what_the_bill_says_when_a_mistyped_item_is_put_right) {
  const std::string mistyped = "go IN:1\nenter RAKE\nexpect AM:1 = 9333.00\ngo IN:1\nenter HOSE\n",
                    unknown = "go IN:1\nenter HOSS\npress Esc\n" + told("add it now", "N") + "enter HOSE\n";
  // At 1.3333 each, 7000 would come to 9333.10, so the typed total itself has to survive the
  // change of item, the refusal to add an unknown one, and filing. After 1.50 is typed that price
  // takes over and stays in its turn.
  EXPECT_EQ(company.play("open VB\nenter IRONWOOD | IW-1 | 7000 | HOSE\ngo AM:1\nenter 9333.00\n" + mistyped +
                         "expect AM:1 = 9333.00\n" + unknown + "expect AM:1 = 9333.00\n" + filed +
                         "press F2\n" + mistyped +
                         "expect AM:1 = 9333.00\ngo IN:1\nenter RAKE\ngo UP:1\nenter 1.50\ngo IN:1\n"
                         "enter HOSE\nexpect UP:1 = 1.5000\ngo IN:1\nenter GLOVES\nexpect UP:1 = 1.5000\n"
                         "go FX\nenter CAD\ngo IN:1\nenter HOSE\nexpect UP:1 = 1.5000\n"),
            "");
}

// Nobody has told a price, but the yard has the goods.
TEST_F(purchase, of_a_mistyped_item_costs_what_the_right_one_does_and_stays_in_its_department) {
  const std::string right = "go IN:1\nenter RAKE\nexpect UP:1 = 12.0000\nexpect AC:1 = 1230.20\n";
  // The price wasn't typed and changes with the item, but the account was and stays. Both are
  // checked before and after filing.
  ASSERT_EQ(company.play("open VB\nenter IRONWOOD | IW-1 | 10 | HOSE\ngo AC:1\nenter 1230.20\n" + right +
                         "go IN:1\nenter HOSE\n" + filed + "press F2\n" + right + filed),
            "");
  EXPECT_EQ(accounts(), (figures{{"1230", 120'00}, {"2010", -120'00}}));
  // The typed account stays even where it is the same as the one the hose brings by itself, so
  // comparing the two can't decide whether it was typed.
  for (const std::string account : {"1230", "1240"})  // the hose's own, and another
    EXPECT_EQ(company.play("open VB\nenter IRONWOOD | IW-2 | 10 | HOSE\ngo AC:1\nenter " + account +
                           "\ngo IN:1\nenter MULCH\nexpect AC:1 = " + account + "\n"),
              "");
  EXPECT_EQ(company.play("open VB\nenter IRONWOOD | IW-2\nclick Details\ngo PC\nenter .10\nclick Goods\n"
                         "go QO:1\nenter 10 | HOSE\ngo AC:1\npress Ctrl+A\nenter 1230\n" +
                         filed + "press F2\ngo IN:1\nenter MULCH\nexpect AC:1 = 1230.10\n"),
            "");
}

TEST_F(purchase, of_a_service_costs_what_its_order_says_when_another_price_or_amount_is_emptied) {
  std::string mistakes;
  // The order has one sharpening at 31.00, so 40 typed as price or as amount gives the same 40.00.
  // Emptying either column has to lead back to the order.
  for (const std::string column : {"AM", "UP"})
    mistakes += "go " + column + ":1\npress Ctrl+A\nenter 40\nexpect AM:1 = 40.00\ngo " + column +
                ":1\npress Ctrl+A Delete Tab\nexpect AM:1 = 31.00\n";
  EXPECT_EQ(company.play("open BQ\nenter IRONWOOD\ngo DS:1\nenter Sharpening\ngo UC:1\nenter 31\n" + filed +
                         "open VB\nenter IRONWOOD | IW-1\ngo BQ\nenter 3001\n" + mistakes),
            "");
}

// The margin stays with its line, also when the one above it is deleted, also when that has been billed.
TEST_F(purchase, bills_a_job_the_typed_margin_of_what_a_line_costs_by_now) {
  const std::string shown = "open VB\ngo VB\nenter 6001\nexpect @ = Select:\n";
  // The 25 is a margin in percent of the selling price: 1.11 / 0.75 is 1.48, and later 80.19 /
  // 0.75 is 106.92. The 5+ adds 5.00 to the cost, and 200 is a fixed amount that a new cost
  // doesn't move. After the first line is deleted, each of them must be found one line higher.
  ASSERT_EQ(company.play(
                "open VB\nenter IRONWOOD | IW-9\ngo DS:1\nenter Nails | 1.00\ngo DS:2\nenter Beams | 1.11\n"
                "go DS:3\nenter Planks | 50.00\ngo DS:4\nenter Rent | 40.00\nclick Jobs\n"
                "go JAM:2\nenter 25\nexpect JAM:2 = 1.48\ngo JAM:3\ntype 5+\nexpect JAM:3 = 55.00\n"
                "go JAM:4\nenter 200\nclick Goods\ngo DS:1\npress Ctrl+Delete\n"
                "go UP:1\nenter 80.19\nexpect JAM:1 = 106.92\n" +
                filed + shown +
                "go UP:1\nenter 30.00\ngo UP:2\nenter 60.00\ngo UP:3\nenter 70.00\n"
                "expect JAM:1 = 40.00\nexpect JAM:2 = 65.00\nexpect JAM:3 = 200.00\n" +
                filed),
            "");
  // The address of a name record serves as the invoice that the charge is billed on.
  const mlDMA bill = get::find_exact(T_VB, vb::index::number, "6001"),
              invoice = address_of(T_NAME, "IRONWOOD");
  ASSERT_TRUE(bill_charges(db, {{bill, 1}}, invoice, "12012026"));
  EXPECT_EQ(company.play(shown + "go UP:1\nenter 60.00\ngo UP:2\nenter 10.00\nexpect JAM:1 = 80.00\n"
                                 "expect JAM:2 = 15.00\npass Abandon | Y\npress F9\nexpect menu\n"),
            "");
  // The charge is released with the same bill and invoice that it was billed with.
  release_charges(db, bill, invoice);
}

}

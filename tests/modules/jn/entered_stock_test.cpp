// Journal entries that change the stock, or take goods for jobs.
#include "bookkit/bookkit.h"
#include "journal_entry.h"
#include "tables/jn.h"
#include "tables/job.h"
#include "tests/fixtures/own_screens.h"
#include "tests/fixtures/printed_papers.h"

namespace {

TEST_F(journal_entry, takes_no_mower_that_is_sold) {
  // M1003 leaves with the NV document first, so the entry is stopped when it's filed, and not
  // before. With M1002 in its place the same entry goes through.
  ASSERT_EQ(
      company.play("open NV\nenter MILLER | | 1 | MOWER.M1003\n" + filed +
                   "open INVJOB\nenter 1 | MOWER.M1003 | 1230+J100\npress F10\n" +
                   told("M1003 has no quantity") + "go IN:1\npress Ctrl+A\nenter MOWER.M1002\n" + filed),
      "");
  // One mower went with the NV document and one with the entry. The refused attempt has moved
  // nothing.
  EXPECT_EQ(stock(), (figures{{"MOWER", -2 * quantity_one}}));
}

// What comes back from a customer, or is found, is worth that.
TEST_F(journal_entry, asks_what_the_first_stock_of_an_item_has_cost) {
  // Answering N leads back to UP, so the entry can't be filed until a cost is there: 10 x 5 =
  // 50.00. Once the filed entry is put right, the 6 is what HOE costs on other screens. At the end
  // a typed 0 is taken as a cost, without the question that an empty one raises.
  EXPECT_EQ(
      company.play("open INVENTORY\nenter HOE | Hoe\npress F10\nexpect CODE empty\npress F9\nopen IC\n"
                   "enter | 10 | HOE\nexpect at UP\npress F10\nmessage HOE has no cost yet\nanswer N\n"
                   "expect at UP\nenter 5 | | | 5300\nexpect DR:1 = 50.00\n" +
                   filed + newest +
                   "expect UC empty\ngo UP:1\nenter 6\ngo QU:3\nenter 1 | GLOVES\ngo UP:3\nenter 9\ngo AC:4\n"
                   "enter 5300\n" +
                   filed +
                   "open NV\nenter MILLER | | -1 | HOE\nexpect UC:1 = 6.0000\npass Abandon | Y\npress F6\n"
                   "open IC\nenter | 1 | HOE\nexpect DR:1 = 6.00\ngo UP:1\nenter 0\n" +
                   filed),
      "");
  // The 9 typed for GLOVES in the same entry hasn't replaced this.
  EXPECT_EQ(fixed_int(read(T_ITEM, "GLOVES").get(), inventory::fixed::standard_cost), 3'0000);  // it had one
}

TEST_F(journal_entry, that_takes_more_than_its_lot_has_tells_that) {
  const std::string lacks = told("Insufficient quantity of Lot/Location");
  // Up to 60 can be taken. When the filed entry is changed, its own 60 count as still there: 59
  // and then going on raise no message, while 61 is one too many again.
  EXPECT_EQ(
      company.play("open IC\nenter 70 | CORN.L102\n" + lacks + "go QO:1\nenter 60\ngo AC:2\nenter 5300\n" +
                   filed + newest + "go QO:1\nenter 59\nenter\ngo QO:1\nenter 61\n" + lacks),
      "");
}

TEST_F(journal_entry, that_was_voided_takes_no_mower_that_was_sold_meanwhile) {
  // Both kinds of entry go through the same steps, each with a mower of its own, because the one
  // sold in the first turn is gone for the second.
  for (const std::string entry : {"open IC\nenter 1 | MOWER.M1001\ngo AC:2\nenter 5300\n",
                                  "open INVJOB\nenter 1 | MOWER.M1002 | 1230+J100\n"}) {
    // The screen is the first line with its line break, and the mower the 11 characters from MOWER
    // on, such as MOWER.M1001. What follows its first 6 characters, M1001, is how the message
    // names it.
    const std::string screen = entry.substr(0, entry.find('\n') + 1),
                      mower = entry.substr(entry.find("MOWER"), 11),
                      voided = screen + newest + undone("V") + "expect @ = Add:\n",
                      again = screen + newest + undone("U");
    // The first round of voiding and bringing back succeeds, which shows that the refusal at the
    // end comes from the sale alone.
    EXPECT_EQ(company.play(entry + filed + voided + again + "expect @ = Add:\n" + voided +
                           "open NV\nenter MILLER | | 1 | " + mower + "\n" + filed + again +
                           told(mower.substr(6) + " has no quantity")),
              "");
  }
  // Both are the sold ones. The two entries have stayed voided and take nothing.
  EXPECT_EQ(stock(), (figures{{"MOWER", -2 * quantity_one}}));
}

// Its bill may be typed later.
TEST_F(journal_entry, that_took_a_mower_which_never_was_in_stock_is_voided_and_brought_back) {
  // X99 is set up as a serial number, but nothing has brought it in. Its missing quantity must not
  // stop the entry from coming back, unlike that of a mower which someone else has taken
  // meanwhile.
  EXPECT_EQ(
      company.play("open INVENTORYAUX\nenter X99 | Mower | Serial\ngo ITEM:1\nenter MOWER\npress F10 F9\n"
                   "open IC\nenter 1 | MOWER.X99\ngo AC:2\nenter 5300\n" +
                   filed + newest + undone("V") + "expect @ = Add:\n" + newest + undone("U") +
                   "expect @ = Add:\n"),
      "");
  EXPECT_EQ(stock(), (figures{{"MOWER", -quantity_one}}));
}

TEST_F(journal_entry, posts_nothing_for_an_item_that_was_taken_off_again) {
  // With both items DR:3 would be 3 x 22.00 + 2 x 12.00 = 90.00. Taking off the hoses has to empty
  // the account and the credit of their line too, and leaves 2 x 12.00 = 24.00.
  ASSERT_EQ(
      company.play("open IC\nenter 3 | HOSE | 2 | RAKE\ngo AC:3\nenter 5300\ngo IN:1\npress Delete x6 Enter\n"
                   "expect AC:1 empty\nexpect CR:1 empty\nexpect DR:3 = 24.00\npress F10\nexpect @ = Add:\n"),
      "");
  EXPECT_EQ(accounts(), (figures{{"1230", -24'00}, {"5300", 24'00}}));
  EXPECT_EQ(stock(), (figures{{"RAKE", -2 * quantity_one}}));
}

TEST_F(journal_entry, that_gets_a_newer_item_later_proposes_what_that_costs_by_now) {
  // The entry is older than both the item and its bill. Even so the line proposes the billed 7.00,
  // as cost is looked up when the item is typed and not as of the entry's filing.
  EXPECT_EQ(company.play("open IC\ngo QU:1\nenter 5 | RAKE\ngo AC:2\nenter 5300\n" + filed +
                         "press F9\nopen INVENTORY\nenter NEWSAW\npress F10 F9\n"
                         "open VB\nenter IRONWOOD | IW-2 | 5 | NEWSAW\ngo UP:1\nenter 7.00\n" +
                         filed + "press F9\nopen IC\n" + newest +
                         "go QU:1\nenter 5 | NEWSAW\nexpect UP:1 = 7.0000\n"),
            "");
}

TEST_F(journal_entry, moves_stock_that_is_worth_what_it_posts) {
  // Taken before anything is filed; the figures below are differences from it.
  const amount first = worth("HOSE");  // 10 at 22.00, 40 at 24.00
  // Ten at 22.00 and two at 24.00 make 268.00, or 22.3333 each. Twelve times that is 267.9996,
  // which is cut to 267.99.
  ASSERT_EQ(company.play("open IC\nenter 12 | HOSE\nexpect CR:1 = 267.99\nenter | | 5300\n" + filed), "");
  EXPECT_EQ(accounts(), (figures{{"1230", -267'99}, {"5300", 267'99}}));
  EXPECT_EQ(stock(), (figures{{"HOSE", -12 * quantity_one}}));
  EXPECT_EQ(worth("HOSE"), first - 267'99);
  // Filing with only a comment changed must not cost the goods anew. UP is now worked back from
  // the posted amount: 267.99 / 12 = 22.3325. Then a smaller credit is typed than the goods have
  // cost.
  ASSERT_EQ(company.play("open IC\n" + newest + "go CM\nenter Torn\npress F10\nexpect @ = Add:\n" + newest +
                         "expect QO:1 = 12\nexpect UP:1 = 22.3325\ngo CR:1\npress Delete x9\nenter 200.00\n"
                         "expect DR:2 = 200.00\n" +
                         filed),
            "");
  // The stock gives up the full 10 x 22.00 + 2 x 24.00, whatever was typed for the line.
  EXPECT_EQ(worth("HOSE"), first - 268'00) << "the others are worth what they have cost";
  // The typed 200.00 goes to 5300 and the other 68.00 to 5040, so that 1230 moves by as much as
  // the stock's worth.
  EXPECT_EQ(accounts(), (figures{{"1230", -268'00}, {"5040", 68'00}, {"5300", 200'00}}));
  // Voiding takes back the 68.00 on 5040 along with the rest, though no line of the entry names
  // that account.
  ASSERT_EQ(company.play("open IC\n" + newest + undone("V") + "expect @ = Add:"), "");
  EXPECT_EQ(worth("HOSE"), first);
  EXPECT_EQ(stock(), figures{});
  EXPECT_EQ(accounts(), figures{});

  // Goods that came in first stay the older ones when their entry is put right.
  const auto found = [](const std::string& cost) {
    return "open IC\npress Enter\nenter 2 | HOSE\ngo UP:1\nenter " + cost + "\ngo AC:2\nenter 5300\n" + filed;
  };
  // Two entries bring in two hoses each, at 30.00 and then 31.00. F2 twice leads to the older one,
  // as its 60.00 proves, which is filed again with a comment.
  ASSERT_EQ(company.play(found("30.00") + found("31.00") +
                         "open IC\npress F2 x2\nexpect DR:1 = 60.00\ngo CM\n"
                         "enter Counted\n" +
                         filed),
            "");
  // The last of the stock has to be from the second entry still. If filing again counted as a new
  // arrival, 30.00 would stand here.
  EXPECT_EQ(get::stock_of(read(T_ITEM, "HOSE").get()).back().cost, 31'0000);
  // Emptied on all entries, so that none of them can be put in order by that text when the older
  // one is filed once more.
  for (const mlDMA entry : all(T_JN)) {  // as from before they kept when they were filed
    record_ptr r = lock_of(db, T_JN, entry);
    occ_put_text(r.get(), jn::text::arrived, 0, "");
    rcwrtd(db, r);
  }
  // The same correction as before, now without a kept arrival; the order has to come out the same.
  ASSERT_EQ(company.play("open IC\npress F2 x2\nexpect DR:1 = 60.00\ngo CM\nenter Again\n" + filed), "");
  EXPECT_EQ(get::stock_of(read(T_ITEM, "HOSE").get()).back().cost, 31'0000);
}

// Ten bags of mulch and a pair of gloves: on an invoice they would stand on lines of their own.
TEST_F(journal_entry, takes_a_package_apart) {
  // Both parts are added up, because the kit posts one amount for them together.
  const amount before = worth("MULCH") + worth("GLOVES");
  ASSERT_EQ(company.play("open IC\nenter 2 | BEDKIT | | | 5300\n" + filed), "");
  // Quantities have four decimals: two kits are 20 bags of mulch and 2 pairs of gloves.
  EXPECT_EQ(stock(), (figures{{"MULCH", -20'0000}, {"GLOVES", -2'0000}}));
  EXPECT_EQ(worth("MULCH") + worth("GLOVES"), before - accounts()["5300"]);
}

// A shovel, a rake and two pairs of gloves: 15.00, 12.00 and 6.00. A set that was found for less says nothing
// of the others.
TEST_F(journal_entry, takes_in_sets_for_what_their_parts_cost) {
  const std::string takes_in = "go QU:1\nenter 7 | STARTER\n";
  // One set costs 33.00 by its parts and seven 231.00. The first seven are filed at 10.00 each,
  // and the next seven still propose 231.00.
  ASSERT_EQ(company.play("open IC\n" + takes_in +
                         "expect DR:1 = 231.00\ngo UP:1\nenter 10.00\ngo AC:2\nenter 5300\n" + filed +
                         takes_in + "expect DR:1 = 231.00"),
            "");
}

// Of 12 hoses 10 have cost 22.00 each.
TEST_F(journal_entry, costs_for_fewer_goods_what_those_have_cost_that_it_keeps) {
  const amount first = worth("HOSE");
  // Seven of the 12 are kept, and these are the ones at 22.00: 7 x 22.00 = 154.00. At the average
  // of all 12 it would be 156.33. The debit on the other line follows.
  ASSERT_EQ(
      company.play("open IC\nenter 12 | HOSE\nenter | | 5300\n" + filed + newest +
                   "go QO:1\npress Delete x9\nenter 7\nexpect CR:1 = 154.00\nexpect DR:2 = 154.00\n" + filed),
      "");
  EXPECT_EQ(worth("HOSE"), first - 154'00);
  EXPECT_EQ(accounts(), (figures{{"1230", -154'00}, {"5300", 154'00}}));
  // Voiding has to put the hoses at 22.00 back in front, so the next one taken costs that again.
  ASSERT_EQ(company.play("open IC\n" + newest + undone("V") +
                         "expect @ = Add:\nenter 1 | HOSE\nexpect CR:1 = 22.00"),
            "");
}

TEST_F(journal_entry, costs_on_two_lines_what_it_would_on_one) {
  const amount first = worth("HOSE");
  // Seven take 7 x 22.00, so the second line gets 3 x 22.00 + 2 x 24.00 = 114.00. After the filing
  // the lines still share the same ten: with 8 the second is 66.00 + 120.00 = 186.00, and once the
  // first has only 5 it's 110.00 + 72.00 = 182.00.
  ASSERT_EQ(company.play("open IC\nenter 7 | HOSE | 5 | HOSE\nexpect CR:1 = 154.00\nexpect CR:2 = 114.00\n"
                         "go AC:3\nenter 5300\npress F11\nexpect @ = Select:\ngo QO:2\npress Delete x9\n"
                         "enter 8\nexpect CR:2 = 186.00\ngo QO:1\npress Delete x9\nenter 5\n"
                         "expect CR:1 = 110.00\nexpect CR:2 = 182.00\nexpect DR:3 = 292.00\n" +
                         filed),
            "");
  EXPECT_EQ(worth("HOSE"), first - 110'00 - 182'00);
}

TEST_F(journal_entry, values_goods_by_what_a_kit_and_goods_that_come_in_leave_above) {
  // A kit has a hose in it. Behind ten hoses that one costs 24.00, behind five 22.00, and so the
  // kit goes from 57.00 to 55.00.
  EXPECT_EQ(company.play("open INVJOB\nenter 10 | HOSE | 1230+J100 | 1 | YARDKIT | 1230+J100\n"
                         "expect CR:2 = 57.00\ngo QO:1\nenter 5\nexpect CR:2 = 55.00\n"),
            "");
  // Eight are gone, so the third line gets 2 x 22.00 + 3 x 24.00 = 116.00. The hose that comes in
  // between doesn't give it a third one at 22.00, which would make 114.00.
  EXPECT_EQ(company.play("open IC\nenter 8 | HOSE\ngo QU:2\nenter 1 | HOSE\ngo QO:3\nenter 5 | HOSE\n"
                         "expect CR:3 = 116.00\n"),
            "");
}

// Ten have cost 22.00 each. Whoever is the first to take them out gets those.
TEST_F(journal_entry, values_goods_again_when_a_line_above_is_put_right) {
  // Gloves leave all ten cheap hoses to the second line: 10 x 22.00 + 10 x 24.00 = 460.00.
  const std::string two_lines =
      "enter 10 | GLOVES | 1230+J100 | 20 | HOSE | 1230+J100\nexpect CR:2 = 460.00\n";
  // With hoses above, all 20 on the second line cost 24.00, or 480.00. An unknown item that is
  // turned down must not leave the old claim on the ten behind. Once the first line is deleted,
  // the second moves up and is worth 460.00 again.
  EXPECT_EQ(company.play("open INVJOB\n" + two_lines +
                         "go IN:1\nenter HOSE\nexpect CR:1 = 220.00\nexpect CR:2 = 480.00\n"
                         "go IN:1\nenter HOSS\npress Esc\n" +
                         told("add it now", "N") +
                         "enter GLOVES\nexpect CR:2 = 460.00\ngo IN:1\nenter HOSE\nexpect CR:2 = 480.00\n"
                         "go QO:1\npress Ctrl+Delete\nexpect CR:1 = 460.00\n"),
            "");
  // A typed unit cost isn't valued again: 20 x 25.00 stays 500.00 although the line above now
  // takes the ten.
  EXPECT_EQ(company.play("open INVJOB\n" + two_lines +
                         "go UP:2\nenter 25.00\ngo IN:1\nenter HOSE\nexpect CR:2 = 500.00\n"),
            "");
}

TEST_F(journal_entry, shares_out_what_it_has_had_when_a_filed_item_is_put_right) {
  const amount first = worth("HOSE");
  // The filed first line had the ten at 22.00. When it turns into gloves, these pass on to the
  // second line within the same entry: 220.00 + 240.00 = 460.00.
  ASSERT_EQ(company.play("open INVJOB\nenter 10 | HOSE | 1230+J100 | 20 | HOSE | 1230+J100\n"
                         "expect CR:2 = 480.00\n" +
                         filed + newest + "go IN:1\nenter GLOVES\nexpect CR:2 = 460.00\n" + filed),
            "");
  EXPECT_EQ(worth("HOSE"), first - 460'00);
}

// Ten have cost 22.00 each. A yard kit has one of them.
TEST_F(journal_entry, leaves_to_hoses_what_a_filed_kit_above_has_too_many) {
  // Five kits leave five at 22.00, so 12 hoses are 110.00 + 168.00 = 278.00, which comes to 277.99
  // by way of the unit cost. Three kits leave seven: 154.00 + 120.00 gives 273.99. With no kits
  // all ten are there, and it's 267.99.
  ASSERT_EQ(company.play("open INVJOB\nenter 5 | YARDKIT | 1230+J100 | 12 | HOSE | 1230+J100\n" + filed +
                         newest + "expect CR:2 = 277.99\ngo QO:1\nenter 3\nexpect CR:2 = 273.99\n" + filed +
                         newest + "go QO:1\npress Ctrl+Delete\nexpect CR:1 = 267.99\n" + filed),
            "");
  EXPECT_EQ(accounts(), (figures{{"1230", -267'99}, {"1250", 267'99}}));
}

// The ten at 22.00 are gone then.
TEST_F(journal_entry, takes_goods_at_what_they_cost_by_now_when_it_is_copied) {
  // The original takes ten at 22.00 and puts six back, so 132.00 returns and 88.00 is left for
  // 5300. The copy values everything anew at 24.00: 240.00, 144.00 and 96.00. The six brought back
  // at 22.00 aren't what it takes first.
  EXPECT_EQ(
      company.play("open IC\nenter 10 | HOSE\ngo QU:2\nenter 6 | HOSE\ngo AC:3\nenter 5300\n"
                   "expect DR:2 = 132.00\nexpect DR:3 = 88.00\npress Alt+F10\n" +
                   told("Copy this record", "Y") +
                   "expect @ = Add:\nexpect CR:1 = 240.00\nexpect DR:2 = 144.00\nexpect DR:3 = 96.00\n"),
      "");
}

// Rakes cost 12.00. Nobody types the 10.00 again.
TEST_F(journal_entry, keeps_a_cost_that_was_typed_for_the_original_when_a_copy_is_unvoided) {
  const amount first = worth("RAKE");
  // Goes to the copy by its number, which both the voiding and the bringing back need.
  const std::string copy = "go NO\nenter 8502\nexpect @ = Select:\n";
  ASSERT_EQ(company.play("open IC\ngo QU:1\nenter 20 | RAKE\ngo UP:1\nenter 10.00\ngo AC:2\nenter 5300\n"
                         "press Alt+F10\n" +
                         told("Copy this record", "Y") + "expect @ = Add:\n" + filed + copy + undone("V") +
                         "expect @ = Add:\n" + copy + undone("U") + "expect @ = Add:\n"),
            "");
  // Original and copy are worth 20 x 10.00 each. Had the copy come back at 12.00, it would add
  // 240.00.
  EXPECT_EQ(worth("RAKE"), first + 2 * 200'00);
}

// Ten have cost 22.00 each, and the others 24.00.
TEST_F(journal_entry, moves_goods_to_another_place_at_what_they_have_cost) {
  // Twenty that leave cost 460.00, or 23.00 each, and what arrives shares that: 5 x 23.00 and 15 x
  // 23.00. With only ten leaving each costs 22.00. An eleventh that arrives has left no other
  // place and is valued at 24.00 by itself.
  ASSERT_EQ(
      company.play("open IC\nenter 20 | HOSE\ngo QU:2\nenter 5 | HOSE\nexpect DR:2 = 115.00\n"
                   "go QU:3\nenter 15 | HOSE\nexpect DR:3 = 345.00\ngo QO:1\nenter 10\ngo QU:3\nenter 5\n"
                   "expect DR:2 = 110.00\nexpect DR:3 = 110.00\ngo QU:4\nenter 1 | HOSE\n"
                   "expect DR:4 = 24.00\ngo AC:5\nenter 5300\n" +
                   filed),
      "");
  // What moved cancels out, 220.00 against twice 110.00. Only the extra hose is posted.
  EXPECT_EQ(accounts(), (figures{{"1230", 24'00}, {"5300", -24'00}}));
}

// Ten have cost 22.00 each. Five are in the kits, until these turn out to have been shovels.
TEST_F(journal_entry, moves_goods_at_costs_that_follow_a_kit_above) {
  // Behind five kits eight hoses cost 5 x 22.00 + 3 x 24.00 = 182.00. With shovels above they cost
  // 8 x 22.00 = 176.00. The line on which they arrive has to follow both times, also after filing.
  EXPECT_EQ(
      company.play("open IC\nenter 5 | YARDKIT | 8 | HOSE\ngo QU:3\nenter 8 | HOSE\n"
                   "expect CR:2 = 182.00\nexpect DR:3 = 182.00\ngo AC:4\nenter 5300\n" +
                   filed + newest + "go IN:1\nenter SHOVEL\nexpect CR:2 = 176.00\nexpect DR:3 = 176.00\n"),
      "");
}

TEST_F(journal_entry, values_goods_as_usual_once_they_come_from_no_other_place) {
  // While five hoses leave, those that arrive cost the same 22.00 each. When the first line
  // becomes rakes or is deleted, there is nothing to follow, and they go back to 24.00 each,
  // 120.00.
  EXPECT_EQ(company.play("open IC\nenter 5 | HOSE\ngo QU:2\nenter 5 | HOSE\nexpect DR:2 = 110.00\ngo IN:1\n"
                         "enter RAKE\nexpect DR:2 = 120.00\ngo IN:1\nenter HOSE\nexpect DR:2 = 110.00\n"
                         "go QO:1\npress Ctrl+Delete\nexpect DR:1 = 120.00\n"),
            "");
}

TEST_F(journal_entry, keeps_a_cost_that_is_typed_for_goods_on_the_move) {
  // Only the line without a typed cost follows those that leave: at 12 they cost 22.3333 each, so
  // two are 44.66. The typed 20.00 holds for any quantity, 4 x 20.00 = 80.00, until it's emptied;
  // then four are 89.33.
  EXPECT_EQ(company.play("open IC\nenter 5 | HOSE\ngo QU:2\nenter 3 | HOSE\ngo UP:2\nenter 20.00\n"
                         "go QU:3\nenter 2 | HOSE\nexpect DR:2 = 60.00\nexpect DR:3 = 44.00\n"
                         "go QO:1\npress Delete x9\nenter 12\nexpect DR:2 = 60.00\nexpect DR:3 = 44.66\n"
                         "go QU:2\npress Delete x9\nenter 4\nexpect DR:2 = 80.00\n"
                         "go UP:2\npress Ctrl+A Delete Tab\nexpect DR:2 = 89.33\n"),
            "");
}

// What was typed for those that leave is taken off again in the end.
TEST_F(journal_entry, moves_goods_at_the_cost_that_is_typed_for_those_that_leave) {
  // Either figure of the leaving line sets the cost of those that arrive: 20.00 gives 3 x 20.00,
  // and a credit of 105.00 for five is 21.00 each, so 63.00. With both emptied they're back at
  // 22.00.
  EXPECT_EQ(company.play("open IC\nenter 5 | HOSE\ngo QU:2\nenter 3 | HOSE\ngo UP:1\nenter 20.00\n"
                         "expect DR:2 = 60.00\ngo CR:1\nenter 105.00\nexpect DR:2 = 63.00\n"
                         "go CR:1\npress Ctrl+A Delete Tab\ngo UP:1\npress Ctrl+A Delete Tab\n"
                         "expect CR:1 = 110.00\nexpect DR:2 = 66.00\n"),
            "");
}

TEST_F(journal_entry, keeps_a_cost_that_is_typed_for_goods_in_the_wrong_column) {
  // The typed 11.50 belongs to the line and not to its column. It holds when the quantity moves to
  // QU, 34.50, and back to QO, 23.00.
  EXPECT_EQ(
      company.play("open IC\nenter 3 | RAKE\ngo UP:1\nenter 11.50\ngo QU:1\nenter 3\nexpect DR:1 = 34.50\n"
                   "go QO:1\nenter 2\nexpect CR:1 = 23.00\n"),
      "");
}

// Two rakes were thrown away. They didn't come in for nothing, nor were they worth it.
TEST_F(journal_entry, moves_goods_as_usual_when_their_figures_are_emptied) {
  // The Tab leaves the field, so that its emptying takes effect before anything is expected.
  const std::string emptied = "press Ctrl+A Delete Tab\n",
                    as_before = "expect QO:1 = 2\nexpect CR:1 = 24.00\n";
  // An emptied cost or credit is proposed again, 2 x 12.00. A typed 0 is a figure and stays. An
  // emptied quantity becomes 1 in the same column, and an emptied account the item's 1230 again.
  EXPECT_EQ(company.play("open IC\nenter 2 | RAKE\ngo UP:1\n" + emptied + as_before + "go CR:1\n" + emptied +
                         as_before + "go CR:1\nenter 0\nexpect UP:1 empty\ngo UP:1\nenter 11.00\ngo QO:1\n" +
                         emptied + "expect QU:1 empty\nexpect QO:1 = 1\ngo AC:1\n" + emptied +
                         "expect AC:1 = 1230\n"),
            "");
}

// Two rakes are billed at 37.00, unless that itself is taken away.
TEST_F(journal_entry, bills_and_describes_goods_for_a_job_as_usual_when_what_was_mistyped_is_emptied) {
  const std::string emptied = "press Ctrl+A Delete Tab\n", billed = "go JAM:1\n";
  // Emptying a typed bill brings back the proposed 37.00. Emptying that proposal leaves nothing,
  // so it takes two steps to bill no amount at all. A description is proposed again in the same
  // way.
  EXPECT_EQ(
      company.play("open INVJOB\nenter 2 | RAKE | +J100\nexpect JAM:1 = 37.00\ngo DS:1\nenter Blue\n"
                   "go DS:1\n" +
                   emptied + "expect DS:1 = Steel garden rake\nclick Billing\n" + billed + "enter 25\n" +
                   billed + emptied + "expect JAM:1 = 37.00\n" + billed + emptied + "expect JAM:1 empty\n"),
      "");
}

TEST_F(journal_entry, has_an_own_cost_for_other_goods_on_a_copied_line) {
  // The second line shares the typed 5.00 while it has hoses, 2 x 5.00. A rake there costs its own
  // 12.00, as the 5.00 was meant for hoses.
  EXPECT_EQ(company.play("open IC\ngo QU:1\nenter 3 | HOSE\ngo UP:1\nenter 5.00\ngo QU:1\npress Ctrl+G\n"
                         "go QU:2\nenter 2\nexpect DR:2 = 10.00\ngo IN:2\nenter RAKE\nexpect DR:2 = 24.00\n"),
            "");
}

// It has become the item's own. As many hoses go out of the stock, where they have cost 22.00.
TEST_F(journal_entry, keeps_a_typed_cost_that_it_has_set_when_goods_go_out_later) {
  // By now the typed 3.01 equals what the item itself costs, so it can't be told from a proposal
  // by comparing the two. Taken for a proposal, it would follow the five that leave and become
  // 110.00 instead of 15.05.
  EXPECT_EQ(company.play("open IC\ngo UC\nenter Y\ngo QU:1\nenter 5 | HOSE\ngo UP:1\nenter 3.01\n"
                         "go AC:2\nenter 5300\n" +
                         filed + newest +
                         "go QO:1\npress Ctrl+B\ngo QO:1\nenter 5 | HOSE\n"
                         "expect CR:1 = 110.00\nexpect DR:2 = 15.05\n"),
            "");
}

// One of them posts 0.04.
TEST_F(journal_entry, keeps_a_unit_cost_of_less_than_a_cent_when_its_quantity_is_put_right) {
  // The unit cost has to be kept with its four decimals: 5000 x 0.0375 = 187.50. Worked back from
  // the posted 0.04 it would be 200.00.
  EXPECT_EQ(company.play("open IC\nenter | 1 | GLOVES\ngo UP:1\nenter 0.0375\ngo AC:2\nenter 5300\n" + filed +
                         newest + "go QU:1\nenter 5000\nexpect DR:1 = 187.50\n"),
            "");
}

TEST_F(journal_entry, is_found_by_what_has_come_in_or_gone_out) {
  // Both entries have a quantity of 3, one out and one in, so only the column that is searched can
  // tell them apart.
  const std::string goods = "open IC\nenter 3 | HOSE | | | 5300\n" + filed +
                            "press Enter\nenter 3 | RAKE\ngo AC:2\nenter 5300\n" + filed;
  EXPECT_EQ(company.play(goods + "go QU:1\ntype 3\npress F4 F3\nexpect IN:1 = RAKE\npress F6\n"
                                 "go QO:1\ntype 3\npress F4 F3\nexpect IN:1 = HOSE"),
            "");
}

TEST_F(journal_entry, can_set_what_an_item_costs_and_what_a_job_is_charged) {
  ASSERT_EQ(company.play(
                "open IC\npress Enter\nenter 2 | RAKE\ngo UP:1\nenter 13.00\nexpect DR:1 = 26.00\ngo QU:1\n"
                "enter 3\nexpect DR:1 = 39.00\ngo UC\nenter Y\n"
                "go AC:2\nenter 5300\n" +
                filed),
            "");
  EXPECT_EQ(fixed_int(read(T_ITEM, "RAKE").get(), inventory::fixed::standard_cost), 13'0000);
  // Three rakes at the typed 13.00, as the quantity was changed after the cost.
  EXPECT_EQ(accounts(), (figures{{"1230", 39'00}, {"5300", -39'00}}));
  // Does the steps on the newest entry and returns what the rake costs afterwards. Each call
  // builds on what the calls before have filed, so their order matters.
  const auto cost_after = [this](const std::string& steps) {
    EXPECT_EQ(company.play("open IC\n" + newest + steps), "");
    return fixed_int(read(T_ITEM, "RAKE").get(), inventory::fixed::standard_cost);
  };
  // Adds a second item to the entry. Both have to be set by it, and the rake must not lose its
  // 13.00.
  EXPECT_EQ(cost_after("expect UC = Y\ngo QU:3\nenter 1 | HOSE\ngo UP:3\nenter 23.00\ngo AC:4\nenter 5300\n" +
                       filed),
            13'0000);
  EXPECT_EQ(fixed_int(read(T_ITEM, "HOSE").get(), inventory::fixed::standard_cost),
            23'0000);                                          // forgotten first
  // Without the Y the entry has no say any more, and the rake falls back to the 12.00 it had
  // before.
  EXPECT_EQ(cost_after("go UC\nenter N\n" + filed), 12'0000);  // it was a mistake
  EXPECT_EQ(cost_after("go UC\nenter Y\n" + filed), 13'0000);
  EXPECT_EQ(cost_after(undone("V") + "expect @ = Add:\n"), 12'0000);
  EXPECT_EQ(cost_after(undone("U") + "expect @ = Add:\n"), 13'0000);
  // A later bill that is undone, too, doesn't bring it back.
  ASSERT_EQ(company.play("open VB\nenter IRONWOOD | IW-1 | 1 | RAKE\ngo UP:1\nenter 15.00\n" + filed), "");
  // The bill is newer than the entry. Filing the entry again doesn't make it the latest, so 15.00
  // stays.
  EXPECT_EQ(cost_after("go CM\nenter Counted again\n" + filed), 15'0000);
  // The 15.00 is the bill's, so voiding the entry takes nothing away.
  EXPECT_EQ(cost_after(undone("V") + "expect @ = Add:\n"), 15'0000);
  ASSERT_EQ(company.play("open VB\npress F2\nexpect @ = Select:\n" + undone("D")), "");
  // The bill is deleted and the entry still voided. With neither of them left the 12.00 from
  // before has to be found again.
  EXPECT_EQ(fixed_int(read(T_ITEM, "RAKE").get(), inventory::fixed::standard_cost), 12'0000);
  // Whoever had told it before is gone when it comes back.
  ASSERT_EQ(company.play("open VB\nenter IRONWOOD | IW-2 | 1 | RAKE\ngo UP:1\nenter 15.00\n" + filed +
                         "open IC\npress Enter\nenter 2 | RAKE\ngo UP:1\nenter 13.00\ngo UC\nenter Y\n"
                         "go AC:2\nenter 5300\n" +
                         filed + "open IC\n" + newest + undone("V") +
                         "open VB\npress F2\nexpect @ = Select:\n" + undone("D")),
            "");
  // When the entry was filed, the 15.00 of a bill came before it. That bill is deleted while the
  // entry is voided, and bringing the entry back sets 13.00 all the same.
  EXPECT_EQ(cost_after(undone("U") + "expect @ = Add:\n"), 13'0000);
  // The entry was of another item, and a bill has come since.
  ASSERT_EQ(company.play("open IC\npress Enter\nenter 2 | HOSE\ngo UP:1\nenter 11.00\ngo UC\nenter Y\n"
                         "go AC:2\nenter 5300\n" +
                         filed + "open VB\nenter IRONWOOD | IW-4 | 1 | RAKE\ngo UP:1\nenter 16.00\n" + filed),
            "");
  // The entry turns to rakes only now but keeps its place before the bill, so the later 16.00
  // holds.
  EXPECT_EQ(cost_after("go IN:1\nenter RAKE\ngo UP:1\nenter 11.00\n" + filed), 16'0000);
  // A bill was of another item.
  ASSERT_EQ(company.play(
                "open VB\nenter IRONWOOD | IW-3 | 1 | HOSE\n" + filed +
                "open VB\npress F2\nexpect @ = Select:\ngo IN:1\nenter RAKE\ngo UP:1\nenter 14.00\n" + filed),
            "");
  // A bill that is changed to rakes sets their cost as if it had been for them from the start.
  EXPECT_EQ(fixed_int(read(T_ITEM, "RAKE").get(), inventory::fixed::standard_cost), 14'0000);
  // The job is for a customer of the second price.
  EXPECT_EQ(company.play(
                "open INVJOB\nenter 2 | VS101\nexpect JAM:1 = 6.98\nenter 1200+J100\n"
                "expect JAM:1 = 6.50\ngo QO:1\nenter 4\nexpect JAM:1 = 13.00\n"
                "click Billing\ngo JAM:1\nenter 50\nclick Entry\ngo CR:1\nenter 20\nexpect JAM:1 = 40.00\n"
                "click Billing\ngo JAM:1\npress Delete x9\ntype 3*\nclick Entry\ngo CR:1\nenter 30\n"
                "expect JAM:1 = 90.00\n"
                "click Billing\ngo JAM:1\nenter 150\nclick Entry\ngo QO:1\nenter 3\nexpect JAM:1 = 150.00\n"
                "go IN:1\nenter RAKE\nexpect JAM:1 = 150.00\ngo IN:1\nenter VS101\nexpect JAM:1 = 150.00\n"
                "click Billing\ngo JAM:1\nenter 99.99\n" +
                told("Bill 99.99 instead", "Y") + "expect JAM:1 = 99.99\nclick Entry\ngo QO:2\n" +
                "enter 2 | RAKE\ngo UP:2\nenter 11.73\ngo QO:2\nenter 3\nexpect CR:2 = 35.19\n"),
            "");
}

// What nobody has typed follows the stock.
TEST_F(journal_entry, keeps_a_cost_that_was_typed_for_goods_of_a_job_when_it_was_filed) {
  // The typed 11.73 is kept with the filed line and multiplied: 35.19 for three, 46.92 for four.
  // The bill follows the quantity too, 4 x 18.50. The hoses had no typed cost, so three cost 66.00
  // by the stock until 21.00 is typed.
  EXPECT_EQ(company.play("open INVJOB\nenter 2 | RAKE | 1230+J100\ngo UP:1\nenter 11.73\n" + filed + newest +
                         "go QO:1\nenter 3\nexpect CR:1 = 35.19\ngo QO:1\nenter 4\nexpect CR:1 = 46.92\n" +
                         "expect JAM:1 = 74.00\npress F6\nenter 2 | HOSE | 1230+J100\n" + filed + newest +
                         "go QO:1\nenter 3\nexpect CR:1 = 66.00\ngo UP:1\nenter 21.00\ngo QO:1\nenter 2\n" +
                         "expect CR:1 = 42.00\n"),
            "");
}

// Of 220 rakes 120 came later, for 13.00 each and not 12.00.
TEST_F(journal_entry, shows_what_goods_of_a_job_have_cost_that_came_later_when_their_quantity_is_put_right) {
  // A hundred were there at 12.00, and the missing 120 are covered by the bill at 13.00: 1,200.00
  // + 1,560.00 = 2,760.00.
  ASSERT_EQ(company.play("pass Insufficient | Y\nopen INVJOB\nenter 220 | RAKE | 1230+J100\n" + filed +
                         "open VB\nenter IRONWOOD | IW-1 | 150 | RAKE\ngo UP:1\nenter 13.00\n" + filed),
            "");
  // Ten fewer come off the dearer ones: 1,200.00 + 110 x 13.00.
  const std::string now = "expect CR:1 = 2,630.00\n";
  EXPECT_EQ(company.play("open INVJOB\n" + newest + "expect CR:1 = 2,760.00\ngo QO:1\nenter 210\n" + now +
                         filed + newest + now),
            "");
  // The account has to agree with what the screen shows, and not keep the amount of the first
  // filing.
  EXPECT_EQ(accounts()["1250"], 2630'00);
}

// Two items were mistyped. What is typed again afterwards counts, not what stood there first.
TEST_F(journal_entry, has_typed_costs_and_bills_again_when_its_items_are_put_right) {
  // Both lines pass through hoses and return to their own items, one after the other, so a typed
  // figure must come back to its own line.
  const std::string mistyped =
      "go IN:1\nenter HOSE\ngo IN:2\nenter HOSE\ngo IN:1\nenter RAKE\ngo IN:2\nenter GLOVES\n";
  // The 11.73 returns with the rakes, 23.46. Once 12.00 is typed, the same detour has to bring
  // back 24.00 and not the older figure. The bills stay throughout.
  EXPECT_EQ(
      company.play(
          "open INVJOB\nenter 2 | RAKE | 1230+J100\ngo UP:1\nenter 11.73\ngo QO:2\n"
          "enter 3 | GLOVES | 1230+J100\nclick Billing\ngo JAM:1\nenter 111.00\ngo JAM:2\nenter 122.00\n"
          "click Entry\n" +
          mistyped +
          "expect CR:1 = 23.46\nexpect JAM:1 = 111.00\nexpect JAM:2 = 122.00\n"
          "go UP:1\nenter 12.00\n" +
          mistyped + "expect CR:1 = 24.00\n"),
      "");
  // The same for goods that come in: 2 x 11.73 and 3 x 4.44. In the play after it the whole amount
  // has to be kept, since 1234.56 / 7000 is 0.1764 at four decimals, and that would make 1234.80.
  EXPECT_EQ(company.play("open IC\ngo QU:1\nenter 2 | RAKE\ngo UP:1\nenter 11.73\ngo QU:2\nenter 3 | GLOVES\n"
                         "go UP:2\nenter 4.44\n" +
                         mistyped + "expect DR:1 = 23.46\nexpect DR:2 = 13.32\n"),
            "");
  // The unit cost of what was typed as a whole is rounded.
  EXPECT_EQ(
      company.play("open IC\ngo QU:1\nenter 7000 | RAKE\ngo DR:1\nenter 1234.56\ngo AC:2\nenter 5300\n" +
                   filed + newest + "go IN:1\nenter HOSE\ngo IN:1\nenter RAKE\nexpect DR:1 = 1234.56\n"),
      "");
}

TEST_F(journal_entry, keeps_what_was_typed_beside_an_item_that_was_mistyped) {
  // An item that doesn't exist is turned down without being added, and then the right one is typed
  // in its place.
  const std::string unknown = "go IN:1\nenter HOSS\npress Esc\n" + told("add it now", "N") + "enter RAKE\n",
                    typed =
                        "expect AC:1 = 1230.20+J100\nexpect DS:1 = For the barn\nexpect CR:1 = 55.00\n"
                        "expect JCS:1 = 5060\nexpect JSA:1 = 4040\n";
  // Only the item's own part of the account follows it, 1220 to 1230, while .20 and J100 stay. The
  // credit is 5 x 11.00. The second round starts from the filed entry, where the typed figures
  // have to be read back first.
  EXPECT_EQ(company.play("open INVJOB\nenter 4 | MULCH | 1220.20+J100\ngo DS:1\npress Ctrl+A\n"
                         "enter For the barn\ngo UP:1\nenter 11.00\nclick Billing\ngo JCS:1\nenter 5060\n"
                         "click Entry\ngo QO:1\nenter 5\n" +
                         unknown + typed + "go IN:1\nenter MULCH\n" + filed + newest +
                         "go IN:1\nenter RAKE\n" + typed),
            "");
}

TEST_F(journal_entry, sets_costs_again_where_the_companys_screen_proposes_that) {
  // Makes Y the proposal of the screen, so no step here types it. The correction to 14.00 has to
  // set the cost again as if it had been typed.
  change_field(db, "IC", "UC", "UC", "Y");
  ASSERT_EQ(company.play("open IC\npress Enter\nenter 2 | RAKE\ngo UP:1\nenter 13.00\ngo AC:2\nenter 5300\n" +
                         filed + "open IC\n" + newest +
                         "expect UC = Y\ngo UP:1\npress Delete x9\nenter 14.00\n" + filed),
            "");
  EXPECT_EQ(fixed_int(read(T_ITEM, "RAKE").get(), inventory::fixed::standard_cost), 14'0000);
}

// Of the stock's account too: its goods are worth what it posts. A company may have such a screen of its own.
TEST_F(journal_entry, of_balances_can_move_the_stock_of_the_account) {
  change_field(db, "IC", "UC", "BB", "X");
  // The debit typed on this screen is a new balance and not a movement, so it has to start from
  // the balance on file.
  const amount before = fixed_int(read(T_GL, "1230").get(), gl::fixed::balance), hoses = worth("HOSE");
  // Puts a point before the last two digits of the cents: 123456 becomes 1234.56. That needs a
  // positive balance of at least 1.00.
  const auto counted = [&](amount balance) {
    const std::string cents = std::to_string(balance);
    return "open IC\nenter 2 | HOSE\ngo DR:1\nenter " + cents.substr(0, cents.size() - 2) + "." +
           cents.substr(cents.size() - 2) + "\ngo AC:2\nenter 3020\n";
  };
  // A balance 10.00 higher would be a debit while two hoses go out, so the entry is refused and
  // nothing is filed.
  EXPECT_EQ(company.play(counted(before + 10'00) + "press F10\n" + told("What comes in is a debit") +
                         told("has not been filed") + "pass Abandon | Y\npress F9\nexpect menu"),
            "");
  // Two hoses have cost 2 x 22.00, so a balance 44.00 lower is just what their leaving posts.
  ASSERT_EQ(company.play(counted(before - 44'00) + filed), "");
  EXPECT_EQ(accounts(), (figures{{"1230", -44'00}, {"3020", 44'00}}));
  EXPECT_EQ(worth("HOSE"), hoses - 44'00);
}

// It adds a difference to what the line costs: here none was typed.
TEST_F(journal_entry, keeps_what_a_filed_line_bills_when_plus_is_all_that_is_typed) {
  // The 100.00 is the cost of 80 together with the 20 that was entered. It has to be worked out
  // from the filed line, which stays open.
  EXPECT_EQ(
      company.play(
          "open INVJOB\nenter 2 | RAKE | 1230+J100\ngo CR:1\nenter 80\nclick Billing\ngo JAM:1\nenter 20\n" +
          filed + newest + "click Billing\ngo JAM:1\ntype +\nexpect JAM:1 = 100.00\nexpect @ = Select:\n"),
      "");
}

TEST_F(journal_entry, takes_stock_for_jobs_as_their_work_in_progress) {
  const mlDMA shed = add_job("SHED"), fence = add_job("FENCE");
  {
    // FENCE gets an account of its own, so its goods can be told from those of SHED by where
    // they're posted.
    record_ptr job = lock_of(db, T_JOB, fence);
    occ_put_value(job.get(), job::value::wip_account, 1, address_of(T_GL, "5300"));
    rcwrtd(db, job);
  }
  const std::string taken =
      "open INVJOB\nenter 2 | SHOVEL | 1230+SHED | 3 | RAKE | 1230+FENCE | 1 | GLOVES | 1230+SHED\n";
  // Two shovels, three rakes and a pair of gloves cost 30.00 + 36.00 + 3.00 = 69.00. The bill on
  // the third line is emptied, and the entry can still be filed.
  ASSERT_EQ(company.play(taken +
                         "expect TC = 69.00\nexpect JAM:1 = 50.00\nclick Billing\ngo JAM:3\n"
                         "press Delete x9 Enter\nexpect JAM:3 empty\n" +
                         filed),
            "");
  // SHED has 30.00 + 3.00 on 1250, and FENCE its 36.00 on 5300.
  EXPECT_EQ(accounts(), (figures{{"1230", -69'00}, {"1250", 33'00}, {"5300", 36'00}}));
  const auto entries_of = [&](mlDMA job) {
    return occ_count_values(read_of(db, T_JOB, job).get(), job::value::entries);
  };
  // Two lines are for SHED, but the job names the entry once.
  EXPECT_EQ(entries_of(shed), 1);
  EXPECT_EQ(entries_of(fence), 1);
  // Moving the rakes to SHED has to take their 36.00 off 5300 and the entry off FENCE, which no
  // line names any more.
  ASSERT_EQ(
      company.play("open INVJOB\n" + newest + "expect AC:2 = 1230+FENCE\ngo AC:2\nenter 1230+SHED\n" + filed),
      "");
  EXPECT_EQ(accounts(), (figures{{"1230", -69'00}, {"1250", 69'00}}));
  EXPECT_EQ(entries_of(fence), 0);
  // Writes straight to the job's record, past the screens, to break and mend what the check looks
  // at.
  const auto link = [&](mlDMA entry) {
    record_ptr job = lock_of(db, T_JOB, shed);
    occ_put_value(job.get(), job::value::entries, 1, entry);
    rcwrtd(db, job);
  };
  link(0);
  EXPECT_NE(company.check().find("Job SHED and stock entry 8801 don't name each other"), std::string::npos);
  // Mended before the deletion, so that the count of 0 below is the deletion's own doing.
  link(address_of(T_JN, "8801"));
  ASSERT_EQ(company.play("open INVJOB\n" + newest + undone("D") + "expect @ = Add:"), "");
  EXPECT_EQ(entries_of(shed), 0);
  EXPECT_EQ(stock(), figures{});
  EXPECT_EQ(accounts(), figures{});
}

}

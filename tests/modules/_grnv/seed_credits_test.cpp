// Seed that comes back, on a sample company: each invoice gives back what it has charged.
#include "seed_counter.h"

namespace {

// The lot's next seed was dearer than what was sold before.
TEST_F(seed_counter, credits_bring_seed_back_for_what_it_has_cost) {
  // Documents are numbered in one series from 1001, whichever screen files them. The invoice is
  // therefore 1001 here, and the three memos that name it take the numbers after it.
  const std::string filed = "press F10\nexpect NA empty\n",
                    named = "click Details\ngo TO\nenter 1001\nclick Sale\n";
  // The three credits, 10 + 0.7 + 14.5, make up exactly the 25.2 pounds of the invoice, so account
  // 5020 can only come out empty if they take out what the sale has put in. The bill for 10000
  // pounds is filed between the sale and the first credit. If a credit took the cost of the lot as
  // it stands on its own day, the dearer seed would leave a rest in that account.
  EXPECT_EQ(
      play("pass Prebuy\npass has been paid | Y\npass credit limit | Y\nopen NV\nenter RUSK\ngo QO:1\n"
           "enter 25.2 | ALF301.A26\n" +
           filed + "press F9\nopen VB\nenter BASIN | B-1 | 10000 | ALF301.A26\npress F10\nexpect NM empty\n" +
           "press F9\nopen ARMEMO\nenter RUSK\n" + named + "go QO:1\nenter -10 | ALF301.A26\n" + filed +
           "enter RUSK\n" + named + "go QO:1\nenter -0.7 | ALF301.A26\n" + filed + "enter RUSK\n" + named +
           "go QO:1\nenter -14.5 | ALF301.A26\n" + filed +
           "press F9\nopen GL\nenter 5020\nexpect BALANCE empty\n"),
      "");
  // Asked last, when the invoice, the bill and the three memos are filed.
  EXPECT_EQ(company.check(), "");
}

// 30 pounds of clover cost less than what was sold, but only 10 of them were.
TEST_F(seed_counter, asks_before_more_comes_back_than_was_sold) {
  const std::string filed = "press F10\nexpect NA empty\n";
  // The 100 pounds of brome make the invoice dearer than the credit, so the question can only come
  // from the quantity of the lot, not from the amount. Answering N keeps the memo on the screen
  // unfiled. The same line is then cut to -10, exactly what was sold, and has to be filed without
  // a question.
  EXPECT_EQ(
      play("open NV\nenter LINDEN\ngo QO:1\nenter 10 | CLV12.C3\ngo QO:2\nenter 100 | BRM40.B7\n" + filed +
           "press F9\nopen ARMEMO\nenter LINDEN\nclick Details\ngo TO\nenter 1001\nclick Sale\n"
           "go QO:1\nenter -30 | CLV12.C3\npress F10\nmessage has sold 10 CLV12.C3\nanswer N\n"
           "go QO:1\nenter -10\n" +
           filed),
      "");
}

// Such messages would end the script.
TEST_F(seed_counter, calls_no_credit_paid_that_nobody_has_used) {
  const std::string filed = "press F10\nexpect NA empty\n";
  // No invoice is filed first, so the memo itself is 1001. It is filed with -10, reopened and
  // raised to -12. A step starting with pass names a message that may come up. Only Prebuy and the
  // discount question of play() are named here, so a message about a paid credit has nothing to
  // let it through.
  EXPECT_EQ(play("pass Prebuy\nopen ARMEMO\nenter RUSK\ngo QO:1\nenter -10 | ALF301.A26\n" + filed +
                 "go NV\nenter 1001\ngo QO:1\nenter -12\n" + filed),
            "");
}

// The rest was paid in cash when the receipt turned out to be somebody else's.
TEST_F(seed_counter, leaves_owed_what_a_voided_receipt_had_paid_of_a_cash_sale) {
  // Unlike most fragments of this name, this one also closes the screen. The steps after it can
  // therefore open another screen, or the same one afresh, without pressing F9. The fragment
  // beside it brings invoice 1001 back on a new screen.
  const std::string filed = "press F10\nexpect @ = Add:\nclose\n", sale = "open NV\ngo NV\nenter 1001\n";
  // The order matters: the receipt pays 20.00, then the invoice is turned into a cash sale, and
  // only then is the receipt voided. The invoice is filed once more after that, with nothing but
  // PR changed, before WG is read. So the 20.00 must still be owed after a later filing of the
  // cash sale, and not count as paid along with the rest.
  EXPECT_EQ(play("pass Prebuy\nopen NV\nenter RUSK\ngo QO:1\nenter 100 | ALF301.A26\n" + filed +
                 "open CR\nenter RUSK | 1001\ngo AM:1\nenter 20.00\n" + filed + sale + "go TE\nenter CASH\n" +
                 filed + "open CR\npress F2 F8\nmessage Void or delete\nanswer V\nexpect @ = Add:\nclose\n" +
                 sale + "go PR\nenter P-1\n" + filed + sale + "expect WG = 20.00\n"),
            "");
}

// A Canadian dollar is worth 0.80 by then.
TEST_F(seed_counter, credits_what_was_charged_whichever_day_is_typed) {
  // Brome costs 3.58, and 3.58 / 0.75 = 4.7733 in Canadian dollars. At the new rate it would be
  // 3.58 / 0.80 = 4.4750, so this one number tells which rate was used.
  const std::string brome = " | BRM40.B7\nexpect UP:1 = 4.7733\n";
  // The new rate is entered beforehand, but holds only from a later day than the one the script
  // starts on. The invoice still gets 0.75. The price on the memo is read twice, before and after
  // a day beyond the change is typed in DT, because typing the day must not fetch the rate again.
  // The memo is not filed.
  EXPECT_EQ(
      play("today 03012027\nopen RATES\ngo CODE:2\nenter CAD | 03152027 | 0.80\npress F10\npress F9\n"
           "open NV\nenter LINDEN\ngo FX\nenter CAD\ngo QO:1\nenter 100" +
           brome + "press F10\nexpect NA empty\npress F9\nopen ARMEMO\nclick Details\ngo TO\nenter 1001\n" +
           "click Sale\ngo QO:1\nenter -7" + brome + "go DT\nenter 03202027\nexpect UP:1 = 4.7733\n"),
      "");
}

// It was worth 0.75 all the time, not 0.57.
TEST_F(seed_counter, credits_at_the_exchange_rate_of_the_invoice_that_was_put_right) {
  // The price is typed over, so 4.00 stays the amount in Canadian dollars whatever the rate is.
  // Only its worth in the books changes, from 2.28 at 0.57 to 3.00 at 0.75.
  const std::string filed = "press F10\nexpect NA empty\n",
                    line = " | BRM40.B7\ngo UP:1\npress Ctrl+A\nenter 4.00\n";
  // Mending the rate table does not touch filed documents. The invoice takes the new rate when its
  // currency is deleted and entered again, and filing it then names memo 1002 as still having the
  // old one. Filing that memo asks in turn, and Y lets it take the rate of the invoice. The last
  // filing of the memo expects no message, which shows that the new rate was kept.
  EXPECT_EQ(
      play("pass below cost\npass has been paid\ntoday 03022027\nopen RATES\ngo CODE:2\nenter CAD | 03012027 "
           "| 0.57\npress F10\n"
           "press F9\nopen NV\nenter LINDEN\ngo FX\nenter CAD\ngo QO:1\nenter 100" +
           line + filed + "press F9\nopen ARMEMO\nclick Details\ngo TO\nenter 1001\nclick Sale\ngo QO:1\n" +
           "enter -100 | BRM40.B7\n" + filed + "press F9\nopen RATES\ngo RATE:2\npress Ctrl+A\nenter 0.75\n" +
           "press F10\npress F9\nopen NV\ngo NV\nenter 1001\ngo FX\npress Ctrl+A Delete Tab\ngo FX\n" +
           "enter CAD\npress F10\nmessage Memo 1002 has the former exchange rate\nanswer\nexpect NA empty\n" +
           "go NV\nenter 1002\npress F10\nmessage has another exchange rate now\nanswer Y\n" +
           "expect NA empty\ngo NV\nenter 1002\n" + filed),
      "");
}

// Pine pays 255.00 for each of 100 bags, Linden 241.00.
TEST_F(seed_counter, credits_what_the_right_customer_was_charged) {
  // Naming the invoice is a fragment of its own because it is done twice: on the new memo, and
  // again on the filed one after its customer was changed.
  const std::string filed = "press F10\nexpect NA empty\n", corn = " | CRN4210.4210-F\n",
                    named = "click Details\ngo TO\nenter 1001\nclick Sale\n";
  // The invoice is moved from Pine to Linden first, and the memo after it, so that both have the
  // same customer when 1001 is named again. The price on the memo must then go from 255.00 to
  // 241.00, although the memo was filed with the former. Reopening a credited invoice and a used
  // memo brings up messages, which the pass steps let through.
  EXPECT_EQ(play("pass ORGANIC\npass has been paid\npass applied again | Y\npass came back | Y\nopen "
                 "NV\nenter PINE\ngo QO:1\n"
                 "enter 100" +
                 corn + filed + "press F9\nopen ARMEMO\n" + named + "go QO:1\nenter -20" + corn +
                 "expect UP:1 = 255.0000\n" + filed + "press F9\nopen NV\ngo NV\nenter 1001\ngo NA\n" +
                 "enter LINDEN\n" + filed + "press F9\nopen ARMEMO\ngo NV\nenter 1002\ngo NA\n" +
                 "enter LINDEN\n" + named + "expect UP:1 = 241.0000\n"),
            "");
}

// 10 pounds were sold before dearer seed came, and 10 afterwards. A filed memo named the later invoice first.
TEST_F(seed_counter, credits_bring_seed_back_for_what_it_has_cost_on_the_right_invoice) {
  // Played twice, this gives invoices 1001 and 1002 with the same customer, lot and quantity. Only
  // the number that the memo names can tell them apart.
  const std::string filed = "press F10\nexpect NA empty\n", sold =
                                                                "open NV\nenter RUSK\ngo QO:1\n"
                                                                "enter 10 | ALF301.A26\n" +
                                                                filed + "press F9\n";
  // The bill at 9.00 stands between the two sales, so the 10 pounds of 1001 have the old cost of
  // 2.05 and those of 1002 do not. F11 leaves the filed memo on the screen, where the invoice is
  // changed from 1002 to 1001 and filed again. The cost has to be worked out anew at that point,
  // not kept from the first filing. End and Shift+Home select the old number, so that typing
  // replaces it.
  EXPECT_EQ(play("pass Prebuy\npass has been paid | Y\npass credit limit | Y\n" + sold +
                 "open VB\nenter BASIN | B-1 | 10000 | ALF301.A26\ngo UP:1\nenter 9.00\npress F10\n"
                 "expect NM empty\npress F9\n" +
                 sold +
                 "open ARMEMO\nenter RUSK\nclick Details\ngo TO\nenter 1002\nclick Sale\ngo QO:1\n"
                 "enter -10 | ALF301.A26\npress F11\nexpect @ = Select:\nclick Details\ngo TO\n"
                 "press End Shift+Home\nenter 1001\npress F11\nexpect @ = Select:\nclick Costs\n"
                 "expect UC:1 = 2.0500\n"),
            "");
  EXPECT_EQ(company.check(), "");
}

// All 100 pounds have gone from WH2.
TEST_F(seed_counter, brings_seed_back_to_where_it_was_sold_from) {
  // The sale has emptied the lot, so no stock is left that could tell where the seed belongs. The
  // memo types no place either. WH2 can only come from the invoice, and half of the 100 pounds,
  // 50, must show up there.
  EXPECT_EQ(play("open NV\nenter LINDEN\ngo QO:1\nenter 100 | BIGBLUE.N1\npress F10\nexpect NA empty\n"
                 "press F9\nopen ARMEMO\nenter LINDEN\nclick Details\ngo TO\nenter 1001\nclick Sale\n"
                 "go QO:1\nenter -50 | BIGBLUE.N1\npress F10\nexpect NA empty\npress F9\nopen LOT\n"
                 "enter BIGBLUE.N1\nclick Stock\nexpect STOCKAT:1 = 50LB BAG:WH2\n"),
            "");
}

// 10 bags were for Rusk, who owes 38.50 for each, and 20 for Linden, who owes 35.00. They come back on one
// line.
TEST_F(seed_counter, owes_nothing_for_traits_when_seed_of_several_lines_has_come_back) {
  // The fee on the one line is the average of the two owed: (10 × 38.50 + 20 × 35.00) / 30 =
  // 1,085.00 / 30 = 36.1667. Multiplied by 30 bags it rounds back to 1,085.00, and account 5400
  // comes out empty. Either fee alone would leave a rest, 1,155.00 or 1,050.00 against 1,085.00.
  // The customer of the second line is set under Shipping, in EU:2.
  EXPECT_EQ(
      play("pass Prebuy\nopen NV\nenter RUSK\ngo QO:1\nenter 10 | CRN4210.4210-F | 20 | CRN4210.4210-F\n"
           "go UP:1\nenter 200\nclick Shipping\ngo EU:2\nenter LINDEN\npress F10\nexpect NA empty\n"
           "press F9\nopen ARMEMO\nenter RUSK\nclick Details\ngo TO\nenter 1001\nclick Sale\ngo QO:1\n"
           "enter -30 | CRN4210.4210-F\nexpect TFP:1 = 36.1667\npress F10\nexpect NA empty\npress F9\n"
           "open GL\nenter 5400\nexpect BALANCE empty\n"),
      "");
}

// 50 pounds were sold at 3.79 and 50 at 2.00. Ten of the first have come back for 2.00, and were taken for
// clover before. What comes next was on the line that is still whole.
TEST_F(seed_counter, knows_what_has_come_back_when_its_variety_is_put_right) {
  // The fragment stops right after the word enter, so each use goes on with its own quantity and
  // lot.
  const std::string filed = "press F10\nexpect NA empty\n",
                    credit = "enter PINE\nclick Details\ngo TO\nenter 1001\nclick Sale\ngo QO:1\nenter ";
  // The first memo is typed as clover and becomes alfalfa before it is filed. Its price of 2.00 is
  // that of the second alfalfa line, yet its ten pounds count against the first, which leaves 40
  // there and 50 on the second. The next 50 therefore match the second line: 50 × 2.00 = 100.00.
  // Were the ten taken off the second line, the first would look whole and give 50 × 3.79 =
  // 189.50.
  EXPECT_EQ(play("pass Prebuy\npass ORGANIC\npass below cost\nopen NV\nenter PINE\ngo QO:1\n"
                 "enter 50 | ALF301.A26\ngo QO:2\nenter 50 | ALF301.A26\ngo UP:2\nenter 2.00\ngo QO:3\n"
                 "enter 50 | CLV12.C3\n" +
                 filed + credit + "-10 | CLV12.C3\ngo UP:1\nenter 2.00\ngo IN:1\nenter ALF301.A26\n" + filed +
                 credit + "-50 | ALF301.A26\nexpect AM:1 = -100.00\n"),
            "");
}

// The owner of the trait gets 42.00 a bag by now, but 38.50 is what he was to have for those that come back.
TEST_F(seed_counter, owes_less_for_a_trait_by_what_was_owed_for_the_seed_that_comes_back) {
  EXPECT_EQ(
      play("pass Customer has Prebuy\nopen NV\nenter RUSK\ngo QO:1\nenter 10 | CRN4210.4210-F\n"
           "press F10\nexpect NA empty\npress F9\nopen INVENTORY\nenter CRN4210\nclick Fees\n"
           "go TRAIT:1\npress Enter\npress Home Shift+End\nenter PLAINS=42.00\npress F10\nexpect @ = Filed. "
           "Add:\npress F9\nopen "
           "NV\n"
           "enter RUSK\ngo QO:1\nenter -2 | CRN4210.4210-F\nexpect TFP:1 = 42.0000\nclick Details\ngo TO\n"
           "enter 1001\nexpect TFP:1 = 38.5000\nclick Sale\ngo IN:2\nenter CRN4210.4210-F\ngo QO:2\n"
           "enter -1\nexpect TFP:2 = 38.5000\ngo UM:2\nenter L\nexpect TFP:2 = 0.7604\n"),
      "");
}

// 30.3 pounds at 33.33, less 5 %, are 959.40. Line by line they would be 959.41.
TEST_F(seed_counter, gives_back_for_three_lots_what_one_would_have_cost) {
  // The number is that of the invoice this round files. A round files an invoice and a memo, so
  // the second round starts at 1003.
  const auto sell_and_credit = [](const std::string& currency, const std::string& number) {
    // F9 closes the screen after filing, because what follows opens another one.
    const std::string filed = "press F10\nexpect NA empty\npress F9\n";
    return "open NV\n" + currency +
           "go NA\nenter LINDEN\ngo QO:1\nenter 10.1 | ALF301.A26 | 10.1 | ALF301.A27 | 10.1 | ALF301.A27\n"
           "go UP:1\nenter 33.33\ngo UP:2\nenter 33.33\ngo UP:3\nenter 33.33\nclick Fees\n"
           "go DS:1\nenter 5\ngo DS:2\nenter 5\ngo DS:3\nenter 5\n"
           "click Shipping\ngo +-:2\nenter +\ngo +-:3\nenter +\nexpect GT = 959.40\n" +
           filed + "open ARMEMO\n" + currency + "go NA\nenter LINDEN\nclick Details\ngo TO\nenter " + number +
           "\nclick Sale\ngo QO:1\nenter -10.1 | ALF301.A26 | -10.1 | ALF301.A27 | -10.1 | ALF301.A27\n"
           "expect GT = -959.40\n" +
           filed + "open GL\nenter 4900\nexpect BALANCE empty\npress F9\n";
  };
  // The same round is played in US dollars, then in Canadian ones. The first has to leave account
  // 4900 empty, or its rest would spoil what the second reads there.
  EXPECT_EQ(play(sell_and_credit("", "1001") + sell_and_credit("go FX\nenter CAD\n", "1003")), "");
}

// 60 bags were sold for 255.00 each less 10 %, and 20 of them come back. Alone they would cost 268.00.
TEST_F(seed_counter, credits_what_the_invoice_has_charged) {
  EXPECT_EQ(
      play(
          "pass Prebuy\npass Calculate a discount | N\nopen NV\nenter RUSK\ngo QO:1\n"
          "enter 60 | CRN4210.4210-F\nclick Fees\ngo DS:1\nenter 10\npress F10\nexpect NA empty\nenter RUSK\n"
          "click Details\ngo TO\nenter 1001\nclick Sale\ngo IN:1\nenter CRN4210.4210-F\ngo QO:1\nenter -20\n"
          "expect GT = -4,590.00\n"
          "click Details\ngo TO\npress Delete Enter\nexpect TO empty\nclick Sale\ngo QO:2\nenter -5 | "
          "CRN4210.4210-R\n"
          "expect UP:2 = 268.0000\nclick Details\ngo TO\nenter 1001\nexpect UP:2 = 255.0000\n"
          "pass Abandon | Y\nopen ARMEMO\nclick Details\ngo TO\nenter 1001\nexpect NA = RUSK\n"),
      "");
}

// Three bags for 1,000.00 and 55.00 tax come back one by one: for 333.33 and 18.33, and the last for what is
// left.
TEST_F(seed_counter, credits_for_parts_of_a_line_give_back_all_of_it) {
  // Otto's fragment leaves the memo unfiled so that its total can be read first, while Rusk's
  // files at once. Rusk's invoice is 1006 because Otto's has used 1001 and his four memos 1002 to
  // 1005.
  const std::string filed = "press F10\nexpect NA empty\n", bag = "go QO:1\nenter -1 | CRN4210.4210-F\n",
                    otto = "enter OTTO\nclick Details\ngo TO\nenter 1001\nclick Sale\n" + bag,
                    rusk = "enter RUSK\nclick Details\ngo TO\nenter 1006\nclick Sale\n" + bag + filed,
                    last = "expect GT = -351.68\n" + filed,
                    recalled = "go NV\nenter 1004\nexpect @ = Select:\n",
                    sold = "\ngo QO:1\nenter 3 | CRN4210.4210-F\ngo AM:1\nenter 1000.00\n";
  // Two bags give back 333.33 + 18.33 = 351.66 each, so 1,055.00 - 703.32 = 351.68 is left for the
  // third. That memo is recalled, set to -2 and back to -1, and must not count its own filed
  // amount as given back already. It is then voided, and a new memo gets the same 351.68. For Rusk
  // the price and the discount have a spare cent each, 333.34 less 33.34, so the last bag is
  // 300.00 like the others.
  EXPECT_EQ(
      play("pass Prebuy\npass has been paid\npass Document is paid | Y\nopen NV\nenter OTTO" + sold +
           "expect GT = 1,055.00\n" + filed + "press F9\nopen ARMEMO\n" + otto + "expect GT = -351.66\n" +
           filed + otto + filed + otto + last + recalled + "go QO:1\nenter -2\ngo QO:1\nenter -1\n" + last +
           recalled + "press F8\nmessage or delete\nanswer V\nexpect @ = Add:\n" + otto + last +
           "press F9\nopen NV\ngo NV\nenter 1001\nexpect PD = 1,055.00\npress F6\n"
           // Less 10 %, each comes back for 300.00.
           "enter RUSK" +
           sold + "click Fees\ngo DS:1\nenter 10\nexpect GT = 900.00\n" + filed + "press F9\nopen ARMEMO\n" +
           rusk + rusk + rusk +
           "press F9\nopen NV\ngo NV\nenter 1006\nexpect PD = 900.00\n"
           "press F9\nopen GL\nenter 4900\nexpect BALANCE empty\n"),
      "");
  // Asked after one memo was voided and another filed in its place.
  EXPECT_EQ(company.check(), "");
}

// 3 pounds of a mix for 100.00, and 3 bags for 333.33 each less 5 %, which is a line of its own: 50.00.
TEST_F(seed_counter, credits_for_parts_of_a_mix_and_of_a_discount_give_back_all_of_it) {
  const std::string filed = "press F10\nexpect NA empty\n",
                    mix =
                        "enter LINDEN\nclick Details\ngo TO\nenter 1001\nclick Sale\ngo IN:1\nenter PASTMIX\n"
                        "go QO:2\nenter -.5 | ALF301.A26 | -.5 | BRM40.B7\n" +
                        filed,
                    bag =
                        "enter RUSK\nclick Details\ngo TO\nenter 1002\nclick Sale\ngo QO:1\n"
                        "enter -1 | CRN4210.4210-F\n";
  // This goes to company.play() directly, since the helper would answer N to the discount question
  // and no discount line would come about. 3 × 333.33 = 999.99, and 5 % of it is 50.00. The three
  // bags give back 16.67, 16.67 and 16.66, which is 50.00 again; a third 16.67 would be a cent too
  // much. PD on both invoices must reach the full amount, 100.00 and 949.99.
  EXPECT_EQ(
      company.play("pass Prebuy\nopen NV\nenter LINDEN\ngo IN:1\nenter PASTMIX\ngo QO:2\n"
                   "enter 1.5 | ALF301.A26 | 1.5 | BRM40.B7\ngo AM:1\nenter 100.00\n" +
                   filed +
                   "enter RUSK\ngo QO:1\nenter 3 | CRN4210.4210-F\nmessage Calculate a discount\nanswer Y\n"
                   "press Enter\npress Escape\ngo UP:1\nenter 333.33\nexpect AM:2 = -50.00\n" +
                   filed + "press F9\nopen ARMEMO\n" + mix + mix + mix + bag + "expect AM:2 = 16.67\n" +
                   filed + bag + filed + bag + "expect AM:2 = 16.66\n" + filed +
                   "press F9\nopen NV\ngo NV\nenter 1001\n"
                   "expect PD = 100.00\ngo NV\nenter 1002\nexpect GT = 949.99\nexpect PD = 949.99\n"),
      "");
  EXPECT_EQ(company.check(), "");
}

// 72 pounds for 414.00 less 13.79. The halves come back for 207.00 less 6.89, and less 6.90.
TEST_F(seed_counter, credits_for_parts_of_a_mix_give_back_the_whole_of_its_discount) {
  // The expected total is cut off before its last digit, which the caller adds: 1 for the first
  // half, 0 for the second.
  const std::string half =
      "enter LINDEN\nclick Details\ngo TO\nenter 1001\nclick Sale\ngo IN:1\nenter PASTMIX\n"
      "go QO:2\nenter -6 | SWG5.S1 | -30 | BRM40.B7\nexpect GT = -200.1";
  // 3.33 % of 414.00 is 13.79, and of 207.00 it is 6.89. Two equal halves would give back 13.78,
  // so the second memo has to take 6.90 and comes to 200.10 instead of 200.11. Account 4900 is
  // empty only if that cent is found.
  EXPECT_EQ(
      play("open NV\nenter LINDEN\ngo IN:1\nenter PASTMIX\ngo QO:2\nenter 12 | SWG5.S1 | 60 | BRM40.B7\n"
           "go UP:1\nenter 5.75\nclick Fees\ngo DS:1\nenter 3.33\nexpect GT = 400.21\npress F10\n"
           "expect NA empty\npress F9\nopen ARMEMO\n" +
           half + "1\npress F10\nexpect NA empty\n" + half +
           "0\npress F10\nexpect NA empty\npress F9\nopen GL\nenter 4900\nexpect BALANCE empty\n"),
      "");
}

// 1,055.00 there are 791.25 in the books; converted one by one, the three credits would be 791.27.
TEST_F(seed_counter, credits_in_another_currency_leave_nothing_in_the_books) {
  // Every memo sets the currency before the customer, like the invoice it names.
  const std::string filed = "press F10\nexpect NA empty\n", otto = "go FX\nenter CAD\ngo NA\nenter OTTO\n",
                    bag =
                        "click Details\ngo TO\nenter 1001\nclick Sale\ngo QO:1\nenter -1 | CRN4210.4210-F\n" +
                        filed;
  // At 0.75 a bag is 250.00 and its tax 13.75, together 263.75. The last bag, with 333.34 and
  // 18.34, would convert to 250.01 and 13.76, which makes the 791.27. It has to be booked with
  // what is left of 791.25 instead, 263.75, while the customer is still credited with the full
  // 1,055.00 in his own currency.
  EXPECT_EQ(play("pass Prebuy\npass has been paid\nopen NV\n" + otto +
                 "go QO:1\nenter 3 | CRN4210.4210-F\ngo AM:1\nenter 1000.00\nexpect GT = 1,055.00\n" + filed +
                 "press F9\nopen ARMEMO\n" + otto + bag + "enter OTTO\n" + bag + "enter OTTO\n" + bag +
                 "press F9\nopen NV\ngo NV\nenter 1001\nexpect PD = 1,055.00\n"),
            "");
  EXPECT_EQ(company.check(), "");
}

// Otto paid no tax on the clover and the freight, 7 % VAT on the beans, and no tax at all on the second
// invoice.
TEST_F(seed_counter, gives_back_the_tax_that_was_charged) {
  // Freight has no lot, only the text typed in DE:3, which is the same on the invoice and on the
  // memo.
  const std::string filed = "press F10\nexpect NA empty\n", soy = "go QO:1\nenter 18 | SOY24.24-01\n",
                    back = "go QO:1\nenter -18 | SOY24.24-01\n", named = "click Details\ngo TO\nenter ",
                    freight = "go DE:3\nenter Freight\ngo UP:3\nenter 20\n";
  // The first memo names its invoice before it has lines, and the second after its line is typed;
  // both ways have to bring the tax over. On the first, N for clover and freight and the 7 % for
  // the beans are expected without being typed. The second invoice had its tax set to 0 by hand,
  // so its memo must not work out one from the rate. Anything else would leave a rest in account
  // 2100.
  EXPECT_EQ(
      play("pass Calculate a discount | N\nopen NV\nenter OTTO\n" + soy +
           "go QO:2\nenter 10 | CLV12.C3\ngo TA:2\nenter N\n" + freight +
           "go TA:3\nenter N\nclick Fees\ngo VR:1\nenter 7\n" + filed + "enter OTTO\n" + soy +
           "go TM\nenter 0\n" + filed + "press F9\nopen ARMEMO\nenter OTTO\n" + named + "1001\nclick Sale\n" +
           "go IN:1\nenter SOY24.24-01\ngo QO:1\nenter -18\ngo QO:2\nenter -10 | CLV12.C3\nexpect TA:2 = "
           "N\ngo QO:3\nenter -1\n" +
           freight + "expect TA:3 = N\nclick Fees\nexpect VX:1 = Y\nexpect VR:1 = 7.0000\n" + filed +
           "enter OTTO\n" + back + named + "1002\n" + filed + "press F9\nopen GL\nenter 2100\n" +
           "expect BALANCE empty\n"),
      "");
  EXPECT_EQ(company.check(), "");
}

// 15.80 of what was sold come back, with 5.5 % tax or without.
TEST_F(seed_counter, gives_tax_back_as_the_line_is_marked_when_a_filed_memo_is_put_right) {
  // The memo goes through this three times, twice as a filed one that is recalled. After such a
  // filing the screen is ready to add again.
  const std::string filed = "press F10\nexpect @ = Add:\n", again = "go NV\nenter 1002\nexpect @ = Select:\n";
  // Five pounds are 15.80, and 5.5 % of that is 0.87. The memo is first filed without tax, though
  // the invoice charged it, so the mark on the line decides. It has to work both ways on the filed
  // memo: Y brings the 0.87, and N takes it away again.
  EXPECT_EQ(
      play("pass has been paid\nopen NV\nenter LINDEN\ngo QO:1\nenter 50 | ALF301.A27\n" + filed +
           "press F9\nopen ARMEMO\nenter LINDEN\nclick Details\ngo TO\nenter 1001\nclick Sale\ngo QO:1\n"
           "enter -5 | ALF301.A27\ngo TA:1\nenter N\n" +
           filed + again + "go TA:1\nenter Y\nexpect TM = -0.87\n" + filed + again +
           "go TA:1\nenter N\nexpect TM = 0.00\n"),
      "");
}

// 300.00 of seed: the tax may be above the highest rate, or below the value added tax of 21.00. Linden is
// exempt.
TEST_F(seed_counter, gives_back_a_typed_tax_part_by_part) {
  const std::string filed = "press F10\nexpect NA empty\n", seed = " | ALF301.A26\n";
  // One round sells 10 pounds for 300.00 with a typed tax and brings them back as 3 and 7. The vat
  // steps may be empty. The part is what the first memo has to show, 3/10 of the typed tax.
  const auto sell_and_return = [&](const std::string& number, const std::string& customer,
                                   const std::string& vat, const std::string& tax, const std::string& part) {
    // It ends where the quantity is due, so that the same text serves for -3 and for -7.
    const std::string memo =
        "enter " + customer + "\nclick Details\ngo TO\nenter " + number + "\nclick Sale\ngo QO:1\nenter ";
    // The price and the VAT are entered before TM, so the typed tax comes last and replaces what
    // was worked out. Only the first memo's tax is read on the screen. The second is proved by
    // account 2100, which must be empty after each round, also because the next one starts from
    // it.
    return "open NV\nenter " + customer + "\ngo QO:1\nenter 10" + seed + "go UP:1\nenter 30\n" + vat +
           "go TM\nenter " + tax + "\nexpect at TG\n" + filed + "press F9\nopen ARMEMO\n" + memo + "-3" +
           seed + "expect TM = -" + part + "\n" + filed + memo + "-7" + seed + filed +
           "press F9\nopen GL\nenter 2100\nexpect BALANCE empty\npress F9\n";
  };
  // A round files one invoice and two memos, so the invoices are 1001, 1004, 1007 and 1010. Of the
  // typed taxes, 240 is far above what a rate would give, 12 is charged to exempt Linden as well,
  // and 10 stands against a VAT of 7 % of 300.00, which is 21.00. The rounds must stay in this
  // order, as the numbers are written out.
  EXPECT_EQ(play(sell_and_return("1001", "OTTO", "", "12", "3.60") +
                 sell_and_return("1004", "OTTO", "", "240", "72.00") +
                 sell_and_return("1007", "LINDEN", "", "12", "3.60") +
                 sell_and_return("1010", "OTTO", "click Fees\ngo VR:1\nenter 7\nclick Sale\n", "10", "3.00")),
            "");
  EXPECT_EQ(company.check(), "");
}

// The customer was told 10.00, not the 21.00 of the rate.
TEST_F(seed_counter, gives_back_a_typed_tax_in_a_foreign_currency) {
  const std::string filed = "press F10\nexpect NA empty\npress F9\n",
                    head = "go FX\nenter CAD\ngo NA\nenter OTTO\n",
                    memo = "open ARMEMO\n" + head +
                           "click Details\ngo TO\nenter 1001\nclick Sale\ngo QO:1\nenter ";
  // 10.00 for 10 pounds gives 3.00 for three and 7.00 for seven. By the rate these would be 6.30
  // and 14.70. The credits have to match what was typed in Canadian dollars and also empty account
  // 2100, where the amounts are converted.
  EXPECT_EQ(
      play("open NV\n" + head +
           "go QO:1\nenter 10 | ALF301.A26\ngo UP:1\nenter 30\nclick Fees\ngo VR:1\n"
           "enter 7\nclick Sale\ngo TM\nenter 10\n" +
           filed + memo + "-3 | ALF301.A26\nexpect TM = -3.00\n" + filed + memo +
           "-7 | ALF301.A26\nexpect TM = -7.00\n" + filed + "open GL\nenter 2100\nexpect BALANCE empty\n"),
      "");
  EXPECT_EQ(company.check(), "");
}

// By its rate, 24.36 have 1.71 of VAT. 10.15 and 14.21, which come back, have 1.70.
TEST_F(seed_counter, gives_back_the_last_cent_of_the_vat) {
  const std::string filed = "press F10\nexpect NA empty\n",
                    memo = "enter OTTO\nclick Details\ngo TO\nenter 1001\nclick Sale\ngo QO:1\nenter ";
  // 7 % of 10.15 is 0.71 and of 14.21 is 0.99, together 1.70. The invoice has 1.7052, rounded to
  // 1.71. The second memo returns the last of the clover, so it has to give back 1.00, not 0.99.
  EXPECT_EQ(play("pass Calculate a discount | N\nopen NV\nenter OTTO\ngo QO:1\nenter 12 | CLV12.C3\n"
                 "go UP:1\nenter 2.03\nclick Fees\ngo VR:1\nenter 7\n" +
                 filed + "press F9\nopen ARMEMO\n" + memo + "-5 | CLV12.C3\n" + filed + memo +
                 "-7 | CLV12.C3\n" + filed + "press F9\nopen GL\nenter 2100\nexpect BALANCE empty\n"),
            "");
  EXPECT_EQ(company.check(), "");
}

// There the customer is told both taxes together, and the books have them apart.
TEST_F(seed_counter, gives_back_the_last_cent_of_both_taxes_in_another_currency) {
  const std::string filed = "press F10\nexpect NA empty\n", otto = "go FX\nenter CAD\ngo NA\nenter OTTO\n",
                    memo = otto + "click Details\ngo TO\nenter 1001\nclick Sale\ngo QO:1\nenter ";
  // The clover, 24.36, has 7 % VAT, and the beans, 36.84, have Otto's usual 5.5 %. That is 1.7052
  // and 2.0262: rounded together 3.73, rounded apart 3.74. Parts of 5 and 7 pounds and the
  // conversion add more rounding, and account 2100 must still end empty.
  EXPECT_EQ(
      play("pass Calculate a discount | N\npass below cost\nopen NV\n" + otto +
           "go QO:1\nenter 12 | CLV12.C3\ngo UP:1\nenter 2.03\ngo QO:2\nenter 12 | SOY24.24-01\n"
           "go UP:2\nenter 3.07\nclick Fees\ngo VR:1\nenter 7\n" +
           filed + "press F9\nopen ARMEMO\n" + memo + "-5 | CLV12.C3\ngo QO:2\nenter -5 | SOY24.24-01\n" +
           filed + memo + "-7 | CLV12.C3\ngo QO:2\nenter -7 | SOY24.24-01\n" + filed +
           "press F9\nopen GL\nenter 2100\nexpect BALANCE empty\n"),
      "");
  EXPECT_EQ(company.check(), "");
}

// Otto paid tax on five bags of the corn, and not on the other eight.
TEST_F(seed_counter, gives_back_the_tax_of_those_lines_that_had_what_comes_back) {
  // It starts with F9 because a screen is still open both times: first that of the invoice, then
  // the memo's own.
  const std::string memo = "press F9\nopen ARMEMO\n";
  // Eight bags fit the untaxed line and five the taxed one, so the mark follows the quantity as it
  // is retyped. Thirteen need both lines, and one memo line cannot have two marks, so filing asks;
  // N leaves it open to be mended. When the filed memo is recalled, its own five bags are free
  // again. It can then be changed to eight without tax, and five with tax on a line below.
  EXPECT_EQ(play("pass Calculate a discount | N\npass has been paid\nopen NV\nenter OTTO\ngo QO:1\n"
                 "enter 5 | CRN4210.4210-F\ngo QO:2\nenter 8 | CRN4210.4210-F\ngo TA:2\nenter N\npress F10\n"
                 "expect NA empty\n" +
                 memo +
                 "enter OTTO\nclick Details\ngo TO\nenter 1001\nclick Sale\ngo IN:1\nenter CRN4210.4210-F\n"
                 "go QO:1\nenter -8\nexpect TA:1 = N\ngo QO:1\nenter -13\npress F10\n"
                 "message Of the 13 on line 1, 8 had another tax\nanswer N\ngo QO:1\nenter -5\n"
                 "expect TA:1 = Y\npress F10\nexpect NA empty\n" +
                 memo +
                 "go NV\nenter 1002\ngo QO:1\nenter -8\nexpect TA:1 = N\ngo QO:2\nenter -5 | CRN4210.4210-F\n"
                 "expect TA:2 = Y\npress F10\nexpect @ = Add:\npress F9\nopen GL\nenter 2100\n"
                 "expect BALANCE empty\n"),
            "");
  EXPECT_EQ(company.check(), "");
}

// Five bags of the corn had 7 % VAT, the other eight 4 %.
TEST_F(seed_counter, gives_back_the_vat_of_those_lines_that_had_what_comes_back) {
  // The quantity picks the rate as long as nobody has typed one: five bags bring 7 %, eight bring
  // 4 %, and thirteen raise the question. Then 3 is typed over the 4, and going back to five must
  // leave it alone. A typed rate is stronger than that of the invoice. The memo is not filed.
  EXPECT_EQ(play("pass Calculate a discount | N\nopen NV\nenter OTTO\ngo QO:1\nenter 5 | CRN4210.4210-F\n"
                 "go QO:2\nenter 8 | CRN4210.4210-F\nclick Fees\ngo VR:1\nenter 7\ngo VR:2\nenter 4\n"
                 "press F10\nexpect NA empty\npress F9\nopen ARMEMO\nenter OTTO\nclick Details\ngo TO\n"
                 "enter 1001\nclick Sale\ngo QO:1\nenter -8 | CRN4210.4210-F\ngo QO:1\nenter -5\n"
                 "click Fees\nexpect VR:1 = 7.0000\nclick Sale\ngo QO:1\nenter -13\npress F10\n"
                 "message Of the 13 on line 1, 8 had another tax\nanswer N\ngo QO:1\nenter -8\n"
                 "click Fees\nexpect VR:1 = 4.0000\ngo VR:1\nenter 3\nclick Sale\ngo QO:1\nenter -5\n"
                 "click Fees\nexpect VR:1 = 3.0000\n"),
            "");
}

// 32 pounds were sold for 5.00, and 52 in a mix for 3.58.
TEST_F(seed_counter, gives_back_for_seed_of_a_mix_what_it_was_charged_there) {
  EXPECT_EQ(play("open NV\nenter LINDEN\ngo QO:1\nenter 32 | BRM40.B7\ngo UP:1\nenter 5\ngo IN:2\n"
                 "enter PASTMIX\ngo QO:3\nenter 41 | ALF301.A27 | 52 | BRM40.B7\npress F10\n"
                 "expect NA empty\npress F9\nopen ARMEMO\nenter LINDEN\nclick Details\ngo TO\nenter 1001\n"
                 "click Sale\ngo IN:1\nenter PASTMIX\ngo QO:2\nenter -1 | ALF301.A27 | -10 | BRM40.B7\n"
                 "expect UP:3 = 3.5800\ngo QO:4\npress Enter\ngo DE:4\nenter Brome alone\ngo QO:5\n"
                 "enter -32 | BRM40.B7\nexpect UP:5 = 5.0000\n"),
            "");
}

// 3 for 30.00 and 2 for 20.00. One is back, and then 3, of both lines: when the first memo was to say 2, one
// of each is left.
TEST_F(seed_counter, gives_back_what_is_left_of_several_lines_when_an_earlier_memo_is_corrected) {
  const std::string filed = "press F10\nexpect NA empty\n",
                    memo = "enter LINDEN\nclick Details\ngo TO\nenter 1001\nclick Sale\ngo QO:1\nenter ";
  // After one at 30.00 has come back, the next three are two at 30.00 and one at 20.00, which is
  // 80.00. When the first memo is recalled, the second still holds its three of the five. Two are
  // left for the first memo, one at 30.00 and one at 20.00, so 50.00. Two at 30.00 would give back
  // one of them twice.
  EXPECT_EQ(play("pass has been paid\nopen NV\nenter LINDEN\ngo QO:1\nenter 3 | WHT88.W2 | 2 | WHT88.W2\ngo "
                 "UP:1\nenter 30\ngo UP:2\n"
                 "enter 20\n" +
                 filed + "press F9\nopen ARMEMO\n" + memo + "-1 | WHT88.W2\n" + filed + memo +
                 "-3 | WHT88.W2\nexpect AM:1 = -80.00\n" + filed +
                 "go NV\nenter 1002\ngo QO:1\nenter -2\nexpect AM:1 = -50.00\n"),
            "");
}

// The invoice that was named first has sold the brome alone, for 29.97 less a discount.
TEST_F(seed_counter, credits_a_mix_for_what_the_right_invoice_charged) {
  const std::string filed = "press F10\nexpect NA empty\n", named = "click Details\ngo TO\nenter ";
  // Both invoices have the same brome lot, so a price picked up from 1001 could stick to the
  // component when 1002 is named. The mix must come to 25 × 3.16 + 15 × 3.58 = 79.00 + 53.70 =
  // 132.70, with nothing left of the 29.97 or of the 12.35 % discount.
  EXPECT_EQ(play("open NV\nenter LINDEN\ngo QO:1\nenter 36 | BRM40.B7\ngo UP:1\nenter 29.97\nclick Fees\n"
                 "go DS:1\nenter 12.35\n" +
                 filed + "enter LINDEN\ngo IN:1\nenter PASTMIX\ngo QO:2\n" +
                 "enter 25 | ALF301.A27 | 15 | BRM40.B7\n" + filed + "press F9\nopen ARMEMO\nenter LINDEN\n" +
                 named + "1001\nclick Sale\ngo IN:1\n" +
                 "enter PASTMIX\ngo QO:2\nenter -25 | ALF301.A27 | -15 | BRM40.B7\n" + named +
                 "1002\nclick Sale\nexpect AM:1 = -132.70\n"),
            "");
}

// 750.02 less 92.63 there. One by one, the three credits would be 750.03 less 92.64.
TEST_F(seed_counter, credits_in_another_currency_leave_no_cent_between_sales_and_discounts) {
  const std::string otto = "go FX\nenter CAD\ngo NA\nenter OTTO\n",
                    bag = otto +
                          "click Details\ngo TO\nenter 1001\nclick Sale\ngo QO:1\n"
                          "enter -1 | CRN4210.4210-F\npress F10\nexpect NA empty\n";
  // 1,000.03 at 0.75 is 750.02, but 333.34 is 250.01, and three of those are 750.03. The discount
  // would be off by a cent as well, and both errors cancel: 750.02 - 92.63 and 750.03 - 92.64 are
  // each 657.39. Totals would show nothing, so the accounts are looked at. The last memo is filed
  // once more with only PR changed, which must not lose the correction.
  EXPECT_EQ(
      play("pass Prebuy\npass has been paid\nopen NV\n" + otto +
           "go QO:1\nenter 3 | CRN4210.4210-F\ngo AM:1\nenter 1000.03\nclick Fees\ngo DS:1\n"
           "enter 12.35\npress F10\nexpect NA empty\npress F9\nopen ARMEMO\n" +
           bag + bag + bag + "go NV\nenter 1004\ngo PR\nenter X\npress F10\nexpect NA empty\npress F9\n" +
           "open GL\nenter 4900\nexpect BALANCE empty\npress F6\nenter 4030\nexpect BALANCE empty\n"),
      "");
  EXPECT_EQ(company.check(), "");
}

// The last 2 of 9 pounds bring the cent that is left of their discount, and keep it when the first memo is
// voided and comes back.
TEST_F(seed_counter, credits_in_another_currency_keep_the_discount_that_they_gave_back) {
  // The undo fragment ends before the answer, so V voids memo 1002 and U brings it back.
  const std::string rusk = "go FX\nenter CAD\ngo NA\nenter RUSK\n",
                    memo = rusk + "click Details\ngo TO\nenter 1001\nclick Sale\ngo QO:1\nenter ",
                    filed = "press F10\nexpect NA empty\n",
                    undo = "go NV\nenter 1002\nexpect @ = Select:\npress F8\nmessage or delete\nanswer ";
  // 5 % of 1,409.76 is 70.49. Seven pounds give back 54.82 of it and leave 15.67, while two single
  // pounds at 7.83 would make 15.66. The second memo has two lines and must place that cent.
  // Voiding the first memo and bringing it back must not make the second share the discount out
  // anew, or account 4900 would not be empty.
  EXPECT_EQ(play("pass Prebuy\npass has been paid\npass Document is paid | Y\nopen NV\n" + rusk +
                 "go QO:1\nenter 9 | ALF301.A27\ngo UP:1\nenter 156.64\nclick Fees\ngo DS:1\nenter 5\n" +
                 filed + "press F9\nopen ARMEMO\n" + memo + "-7 | ALF301.A27\n" + filed + memo +
                 "-1 | ALF301.A27 | -1 | ALF301.A27\n" + filed + undo + "V\nexpect @ = Add:\n" + undo +
                 "U\nexpect @ = Add:\npress F9\nopen GL\nenter 4900\nexpect BALANCE empty\n"),
            "");
}

// Bags of one invoice were 200.00, of the other 220.00 less 5 %. Without any invoice they are 241.00.
TEST_F(seed_counter, credits_what_the_right_invoice_has_charged_when_another_was_named_first) {
  const std::string sold = "enter LINDEN\ngo QO:1\nenter 10 | CRN4210.4210-F\ngo UP:1\n",
                    filed = "press F10\nexpect NA empty\n", named = "click Details\ngo TO\nenter ";
  // Two bags are 2 × 200.00 = 400.00 from the first invoice, and 2 × 220.00 less 5 % = 418.00 from
  // the second. With the number deleted they are 2 × 241.00 = 482.00. Going back to 1001 at the
  // end shows that no discount of the second invoice stays behind.
  EXPECT_EQ(
      play("pass has been paid\nopen NV\n" + sold + "enter 200\n" + filed + sold +
           "enter 220\nclick Fees\ngo DS:1\nenter 5\n" + filed + "press F9\nopen ARMEMO\nenter LINDEN\n" +
           named + "1001\nclick Sale\ngo QO:1\nenter -2 | CRN4210.4210-F\nexpect GT = -400.00\n" + named +
           "1002\nexpect GT = -418.00\ngo TO\npress Delete Enter\nexpect GT = -482.00\n" + named +
           "1001\nexpect GT = -400.00\n"),
      "");
}

// 10 bags were sold with 5 % off, and 20 with 10 %. What was typed on the memo stays.
TEST_F(seed_counter, credits_the_discount_of_the_line_that_comes_back) {
  // At 241.00 a bag, ten less 5 % are 2,289.50 and twenty less 10 % are 4,338.00, so the quantity
  // picks the line and its discount. After 20 is typed in DS:1, going back to ten gives 2,410.00
  // less 20 % = 1,928.00. The 5 % of the matching line must not replace it.
  EXPECT_EQ(
      play("open NV\nenter LINDEN\ngo QO:1\nenter 10 | CRN4210.4210-F | 20 | CRN4210.4210-F\n"
           "click Fees\ngo DS:1\nenter 5\ngo DS:2\nenter 10\npress F10\nexpect NA empty\nopen ARMEMO\n"
           "enter LINDEN\nclick Details\ngo TO\nenter 1001\nclick Sale\ngo QO:1\n"
           "enter -10 | CRN4210.4210-F\nexpect GT = -2,289.50\ngo QO:1\nenter -20\nexpect GT = -4,338.00\n"
           "click Fees\ngo DS:1\nenter 20\nclick Sale\ngo QO:1\nenter -10\nexpect GT = -1,928.00\n"),
      "");
}

// 30 bags of one lot were sold on two lines: 10 for 268.00 less 5 %, and 20 for 200.00. Each comes back for
// its own price, and more than one of them has for what both have charged.
TEST_F(seed_counter, credits_each_line_of_a_lot_with_its_own_price) {
  const std::string memo = "enter RUSK\nclick Details\ngo TO\nenter 1001\nclick Sale\n";
  EXPECT_EQ(company.play("pass Prebuy\nopen NV\nenter RUSK\ngo QO:1\n"
                         "enter 10 | CRN4210.4210-F\nmessage Calculate a discount\nanswer Y\npress Enter\n"
                         "press Escape\ngo QO:3\nenter 20 | CRN4210.4210-F\nmessage Calculate a discount\n"
                         "answer N\ngo UP:3\nenter 200\ngo UP:1\nenter 268\nexpect GT = 6,546.00\npress F10\n"
                         "expect NA empty\n" +
                         memo +
                         "go QO:1\nenter -20 | CRN4210.4210-F\nexpect GT = -4,000.00\ngo IN:2\n"
                         "enter CRN4210.4210-F\ngo QO:2\nenter -10\nexpect AM:3 = 134.00\n"
                         "expect GT = -6,546.00\npress F6\n" +
                         memo +
                         "go QO:1\nenter -30 | CRN4210.4210-F\nexpect GT = -6,546.00\ngo QO:1\nenter -10\n"
                         "expect GT = -2,546.00\ngo QO:1\nenter -20\nexpect GT = -4,000.00\n"),
            "");
}

// 35 pounds were sold with 10 % off, and 21 for the full price. Once 28 come back on the first line, 8 more
// can only be of the second.
TEST_F(seed_counter, credits_follow_what_is_left_when_a_line_above_is_mended) {
  EXPECT_EQ(play("open NV\nenter LINDEN\ngo QO:1\nenter 35 | SWG5.S1 | 21 | SWG5.S1\nclick Fees\ngo DS:1\n"
                 "enter 10\npress F10\nexpect NA empty\npress F9\nopen ARMEMO\nenter LINDEN\nclick Details\n"
                 "go TO\nenter 1001\nclick Sale\ngo QO:1\nenter -1 | SWG5.S1 | -8 | SWG5.S1\n"
                 "expect GT = -78.97\ngo QO:1\nenter -28\nexpect GT = -323.70\n"),
            "");
}

// 10 bags were sold with 5 % off, and 20 with 10 %. Whoever brings 25 of them back on one line, and then the
// last 5, leaves nothing in the account of discounts.
TEST_F(seed_counter, credits_for_several_lines_give_back_the_discounts_of_each) {
  const std::string memo = "enter LINDEN\nclick Details\ngo TO\nenter 1001\nclick Sale\ngo QO:1\nenter -";
  // 25 bags take the whole first line and 15 of the second: 2,289.50 + 3,253.50 = 5,543.00. The
  // last five are of the second, 1,205.00 less 10 % = 1,084.50. The discounts given back are
  // 482.00 and 120.50, which is the 602.50 of the invoice. One average rate for the memo line
  // would have to be split by the same parts to get there.
  EXPECT_EQ(play("open NV\nenter LINDEN\ngo QO:1\nenter 10 | CRN4210.4210-F | 20 | CRN4210.4210-F\n"
                 "click Fees\ngo DS:1\nenter 5\ngo DS:2\nenter 10\npress F10\nexpect NA empty\npress F9\n"
                 "open ARMEMO\n" +
                 memo + "25 | CRN4210.4210-F\nexpect GT = -5,543.00\npress F10\nexpect NA empty\n" + memo +
                 "5 | CRN4210.4210-F\nexpect GT = -1,084.50\npress F10\nexpect NA empty\npress F9\n"
                 "open GL\nenter 4900\nexpect BALANCE empty\npress F6\nenter 4030\nexpect BALANCE empty\n"),
            "");
  EXPECT_EQ(company.check(), "");
}

// The last 7 had none, but the conversion of the others has left a cent among the discounts.
TEST_F(seed_counter, credits_in_another_currency_leave_no_cent_among_the_discounts) {
  const std::string linden = "enter LINDEN\ngo FX\nenter CAD\n", filed = "press F10\nexpect NA empty\n",
                    memo = linden + "click Details\ngo TO\nenter 1001\nclick Sale\ngo QO:1\nenter -",
                    corn = " | CRN4210.4210-F\n";
  // The 13 bags of the first memo are exactly the lines with 10 % and 33.33 % off, so the second
  // memo has only the 7 at 142.11 left. It has no discount of its own to carry a cent, and yet it
  // is the last that can clear the account.
  EXPECT_EQ(play("pass has been paid\npass below cost\nopen NV\n" + linden + "go QO:1\nenter 10" + corn +
                 "go UP:1\nenter 73.11\ngo QO:2\nenter 3" + corn + "go QO:3\nenter 7" + corn +
                 "go UP:3\nenter 142.11\nclick Fees\ngo DS:1\nenter 10\ngo DS:2\nenter 33.33\n" + filed +
                 "press F9\nopen ARMEMO\n" + memo + "13" + corn + filed + memo + "7" + corn + filed +
                 "press F9\nopen GL\nenter 4900\nexpect BALANCE empty\npress F6\nenter 4010\n"
                 "expect BALANCE empty\n"),
            "");
  EXPECT_EQ(company.check(), "");
}

// Likewise where the first 10 had a line for early payment below them: 3 of these come back with the others.
TEST_F(seed_counter, credits_for_several_lines_give_back_the_discount_lines_of_each) {
  // The question is answered differently for each of the two lines, so its fragment ends before
  // the answer.
  const std::string filed = "press F10\nexpect NA empty\n",
                    memo = "enter LINDEN\nclick Details\ngo TO\nenter 1001\nclick Sale\ngo QO:1\nenter -",
                    corn = " | CRN4210.4210-F\n", question = "message Calculate a discount\nanswer ";
  // The discount question is passed with N only after the invoice is filed, since Y is needed on
  // it. On the memos the discount line can therefore only come from the invoice. Seven bags are
  // 1,687.00 less 84.35 = 1,602.65. The other 23 are three of the first line, 723.00 less 36.15,
  // and twenty less 7.5 %, 4,458.50, together 5,145.35.
  EXPECT_EQ(company.play("pass has been paid\nopen NV\nenter LINDEN\ngo QO:1\nenter 10" +
                         corn + question + "Y\npress Enter\npress Escape\ngo QO:3\nenter 20" + corn +
                         question + "N\nclick Fees\ngo DS:3\nenter 7.5\nexpect GT = 6,748.00\n" + filed +
                         "press F9\npass Calculate a discount | N\nopen ARMEMO\n" + memo + "7" + corn +
                         "expect GT = -1,602.65\n" + filed + memo + "23" + corn +
                         "expect AM:2 = 36.15\nexpect GT = -5,145.35\n" + filed +
                         "press F9\nopen GL\nenter 4900\nexpect BALANCE empty\npress F6\nenter 4010\n"
                         "expect BALANCE empty\n"),
            "");
  EXPECT_EQ(company.check(), "");
}

// Corn had 5 percent off, soybeans nothing. The price was typed beside the wrong one.
TEST_F(seed_counter, credits_take_the_discount_line_of_the_right_seed_off_a_typed_price) {
  // Five at the typed 200.00 are 1,000.00, and the beans had no discount. When the seed is changed
  // to corn, the typed price stays, but the 5 % of the corn line is now due: 1,000.00 - 50.00 =
  // 950.00. The rate has to be applied to the typed price, not to what the invoice charged.
  EXPECT_EQ(company.play("open NV\nenter LINDEN\ngo QO:1\nenter 10 | CRN4210.4210-F\n"
                         "message Calculate a discount\nanswer Y\npress Enter\npress Escape\ngo QO:3\n"
                         "enter 10 | SOY24.24-01\nmessage Calculate a discount\nanswer N\npress F10\n"
                         "expect NA empty\npress F9\nopen ARMEMO\nenter LINDEN\nclick Details\ngo TO\n"
                         "enter 1001\nclick Sale\ngo QO:1\nenter -5 | SOY24.24-01\ngo UP:1\nenter 200\n"
                         "expect GT = -1,000.00\ngo IN:1\nenter CRN4210.4210-F\nexpect GT = -950.00\n"),
            "");
}

// Neither in another currency, also when the first memo is corrected, or voided for a while.
TEST_F(seed_counter, credits_for_several_lines_in_another_currency_give_back_the_discounts_of_each) {
  // The undo steps build on the fragment that recalls memo 1002, and stop before the answer.
  const std::string linden = "enter LINDEN\ngo FX\nenter CAD\n", filed = "press F10\nexpect NA empty\n",
                    memo = linden + "click Details\ngo TO\nenter 1001\nclick Sale\ngo QO:1\nenter -",
                    first = "go NV\nenter 1002\nexpect @ = Select:\n",
                    undo = first + "press F8\nmessage or delete\nanswer ";
  // The memos of 25 and 5 bags split the second line, so its 33.33 % is converted in two parts.
  // Memo 1002 is then filed again with only PR changed, voided and brought back, while the later
  // memo stays filed. None of that may change how the discounts were shared between the two.
  EXPECT_EQ(play("pass has been paid\npass Document is paid | Y\nopen NV\n" + linden +
                 "go QO:1\nenter 10 | CRN4210.4210-F | 20 | CRN4210.4210-F\n"
                 "click Fees\ngo DS:1\nenter 5\ngo DS:2\nenter 33.33\n" +
                 filed + "press F9\nopen ARMEMO\n" + memo + "25 | CRN4210.4210-F\n" + filed + memo +
                 "5 | CRN4210.4210-F\n" + filed + first + "go PR\nenter PO-1\n" + filed + undo +
                 "V\nexpect @ = Add:\n" + undo +
                 "U\nexpect @ = Add:\npress F9\nopen GL\nenter 4900\nexpect BALANCE empty\npress F6\n"
                 "enter 4010\nexpect BALANCE empty\n"),
            "");
  EXPECT_EQ(company.check(), "");
}

// 10 pounds for 5.00 and 20 for 3.00. When 2 of the first and 9 of the others have come back, 8 are the rest
// of the first.
TEST_F(seed_counter, credits_know_on_which_line_others_have_been_sold) {
  // The pounds and the credit are passed as text, because the total is compared as it is shown,
  // with two decimals.
  const auto memo = [](const char* pounds, const char* credit) {
    // One of the two texts beside a + must be a std::string, as C++ does not join plain character
    // pointers.
    return "enter LINDEN\nclick Details\ngo TO\nenter 1001\nclick Sale\ngo QO:1\nenter -" +
           std::string(pounds) + " | CLV12.C3\nexpect GT = -" + credit + "\npress F10\nexpect NA empty\n";
  };
  // Two pounds come off the first line at 5.00 and leave 8 there. Nine no longer fit into these,
  // so they are of the second line, 9 × 3.00 = 27.00. Eight then match the rest of the first, 8 ×
  // 5.00 = 40.00. The order of the memos matters: if the nine had been counted against the first
  // line, the last credit would be wrong.
  EXPECT_EQ(play("open NV\nenter LINDEN\ngo QO:1\nenter 10 | CLV12.C3 | 20 | CLV12.C3\ngo UP:1\nenter 5\n"
                 "go UP:2\nenter 3\nexpect GT = 110.00\npress F10\nexpect NA empty\npress F9\nopen ARMEMO\n" +
                 memo("2", "10.00") + memo("9", "27.00") + memo("8", "40.00")),
            "");
}

// 59 pounds of the mix were sold for 8.50 each less 10 %; its components would cost 210.12.
TEST_F(seed_counter, credits_a_mix_with_the_price_that_was_typed_for_it) {
  const std::string mix = "go QO:2\nenter -11 | ALF301.A26 | -48 | BRM40.B7\n",
                    named = "click Details\ngo TO\nenter 1001\n";
  // 59 × 8.50 = 501.50 less 50.15 is 451.35. The first memo names the invoice before the mix is
  // typed. F6 drops it, and the second is typed without an invoice, so it shows the 210.12 of the
  // components until 1001 is named. Both orders have to end at the same total.
  EXPECT_EQ(play("pass Abandon | Y\nopen NV\nenter LINDEN\ngo IN:1\nenter PASTMIX\ngo QO:2\n"
                 "enter 11 | ALF301.A26 | 48 | BRM40.B7\ngo UP:1\nenter 8.50\nclick Fees\ngo DS:1\nenter "
                 "10\npress F10\nexpect NA empty\n"
                 "enter LINDEN\n" +
                 named + "click Sale\ngo IN:1\nenter PASTMIX\n" + mix +
                 "expect GT = -451.35\npress F6\nenter LINDEN\ngo IN:1\nenter PASTMIX\n" + mix +
                 "expect GT = -210.12\n" + named + "expect GT = -451.35\n"),
            "");
}

// 60 bags that come back are worth 255.00 each, also where only some have come yet; 10 are worth 268.00,
// whatever was typed there first.
TEST_F(seed_counter, takes_seed_back_for_what_it_is_sold_for) {
  EXPECT_EQ(play("pass ORGANIC\nopen NV\nenter PINE\ngo QO:1\nenter 60 | CRN4210.4210-F\n"
                 "expect UP:1 = 255.0000\ngo QO:1\nenter -10\nexpect GT = -2,680.00\ngo QO:2\nenter -60 | "
                 "CRN4210.4210-R\ngo QS:2\nenter -5\nexpect GT = -3,825.00\n"),
            "");
}

// The VAT of a mix is typed as an amount, 161.45 on top of 1,614.00, and no rate is given. When
// the whole mix comes back, that amount has to come back with it, though nothing is typed under
// Fees on the memo.
TEST_F(seed_counter, gives_the_value_added_tax_of_a_mix_back) {
  // It stops before the first quantity, so it serves for the sale and, with a minus sign, for the
  // return.
  const std::string mix = "go IN:1\nenter PASTMIX\ngo QO:2\nenter ";
  EXPECT_EQ(
      play("pass ORGANIC\npass Prebuy\nopen NV\nenter LINDEN\n" + mix +
           "300 | ALF301.A26 | 200 | CLV12.C3\nclick Fees\ngo VT:1\nenter 161.45\nexpect GT = 1,775.45\n"
           "press F10\nexpect NA empty\nenter LINDEN\nclick Details\ngo TO\nenter 1001\nclick Sale\n" +
           mix + "-300 | ALF301.A26 | -200 | CLV12.C3\nexpect GT = -1,775.45\n"),
      "");
}

}

// Seed orders that draw from contracts, or come from quotations.
#include "seed_desk.h"

namespace {

// It was left with the contract's price, 310.00 for 384.00, and none of that was drawn.
TEST_F(seed_desk, keeps_to_its_contract_when_another_is_mistyped) {
  // 100 pounds at the 3.10 typed on the contract make 310.00, and at the list's 3.84 they make
  // 384.00. The number 2600X is refused, so the line must show 26001 again and keep 310.00. Only
  // emptying the field brings the list price back. The adjacent literals join into one script, so
  // a step without its \n would run into the next one.
  EXPECT_EQ(
      company.play("pass below cost\npass Prebuy\nopen KO\nenter RUSK\ngo FL\nenter 3\n"
                   "go OQ:1\nenter 500 | BRM40.B7\ngo UP:1\nenter 3.10\npress F10\nexpect NA empty\n"
                   "enter RUSK | | 100 | BRM40.B7\nclick Shipping\ngo CS:1\nenter 26001\ngo CS:1\n"
                   "enter 2600X\nmessage Order not found\nanswer\nexpect CS:1 = 26001\nexpect GT = 310.00\n"
                   "go CS:1\npress Delete Tab\nexpect GT = 384.00"),
      "");
}

// Both lines are bromegrass, the first at 5.00 a pound. The order had 4.00 for it, from the second.
TEST_F(seed_desk, costs_what_its_own_line_of_the_contract_says_when_the_seed_of_both_is_put_right) {
  // Both documents get the same correction through this one string, the contract first. After that
  // the contract has two lines with the same seed, so the seed alone no longer tells which of them
  // the order's first line came from.
  const std::string filed = "press F10\nexpect NA empty\n",
                    right = "go IN:1\nenter BRM40.B7\nexpect UP:1 = 5.0000\n";
  // The order takes 5 pounds at 5.00 and 10 at 4.00, so 25.00 and 40.00 make 65.00. If the first
  // line were priced from the contract's second line, the total would be 60.00.
  EXPECT_EQ(
      company.play("pass below cost\nopen KO\nenter LINDEN\ngo FL\nenter 3\ngo OQ:1\nenter 5 | CLV12.C3\n"
                   "go UP:1\nenter 5\ngo OQ:2\nenter 20 | BRM40.B7\ngo UP:2\nenter 4\n" +
                   filed + "enter LINDEN\nclick Shipping\ngo CS:1\nenter 26001\nclick Order\ngo OQ:2\n" +
                   "press Ctrl+A\nenter 10\n" + filed + "go ON\nenter 26001\n" + right + filed +
                   "go ON\nenter 26002\n" + right + "expect GT = 65.00\n" + filed),
      "");
}

// A contract lends its terms to an order that was filed without one. When it is taken off again,
// the order must go back to what it was filed with, and not to what the contract or the list would
// say.
TEST_F(seed_desk, leaves_a_filed_order_as_it_was_when_a_contract_is_named_there_by_mistake) {
  // The contract has NET 15, the order a typed price of 20.00 and Linden's own NET 30. While 26001
  // is named the terms read NET 15. Without it 10 times 20.00 are 200.00 again, and the terms NET
  // 30. F2 brings the order back right after it was filed, so this runs on a filed order and not
  // on a new one.
  EXPECT_EQ(company.play("open KO\nenter LINDEN\ngo FL\nenter 3\ngo OQ:1\nenter 100 | WHT88\ngo TE\n"
                         "enter NET 15\npress F10\nexpect NA empty\nenter LINDEN\ngo OQ:1\nenter 10 | WHT88\n"
                         "go UP:1\nenter 20\npress F10\nexpect @ = Add:\npress F2\nexpect @ = Select:\n"
                         "click Shipping\ngo CS:1\nenter 26001\nexpect TE = NET 15\ngo CS:1\n"
                         "press Delete Enter\nexpect GT = 200.00\nexpect TE = NET 30\n"),
            "");
}

// The corn that was typed gave way to all the soybeans of the wrong contract. Whoever has ordered all that
// the right one had can come back to it.
TEST_F(seed_desk, keeps_the_seed_that_was_typed_when_a_contract_without_it_is_named) {
  // The first string stops after "enter " so that quantity and seed can follow. The last one
  // starts with \n because it ends the number typed before it, and stops after "expect " so that
  // order and invoice can each name their own field.
  const std::string contract = "enter LINDEN\ngo FL\nenter 3\ngo OQ:1\nenter ",
                    filed = "press F10\nexpect NA empty\n",
                    typed = "\nmessage No CRN4210 is open\nanswer\nexpect ";
  // The contracts are 26001 with 26 of corn, 26002 with 50 of soybeans and 26003 with 30 of corn.
  // The order draws all 26 of the first, which then has nothing open but what this order itself
  // holds, and that must be enough to come back to it. 26003 was only named in passing and still
  // shows 30 afterwards. The invoice at the end meets the same refusal and keeps both its order
  // and the 5 that were typed.
  EXPECT_EQ(
      company.play("pass Calculate | N\nopen KO\n" + contract + "26 | CRN4210\n" + filed +
                   contract + "50 | SOY24\n" + filed + contract + "30 | CRN4210\n" + filed +
                   "enter LINDEN | | 26 | CRN4210\nclick Shipping\ngo CS:1\nenter 26001\ngo CS:1\n"
                   "enter 26002" +
                   typed + "CS:1 = 26001\nexpect OQ:1 = 26\n" + filed +
                   "go ON\nenter 26004\nclick Shipping\ngo CS:1\nenter 26003\ngo CS:1\nenter 26001\n"
                   "expect CS:1 = 26001\nexpect QO:1 = 26\n" +
                   filed +
                   "go ON\nenter 26003\nexpect QO:1 = 30\npress F9\nopen NV\nenter LINDEN\n"
                   "click Shipping\ngo QS:1\nenter 5\ngo IN:1\nenter CRN4210.4210-F\ngo KO:1\nenter 26003\n"
                   "go KO:1\nenter 26002" +
                   typed + "KO:1 = 26003\nexpect QS:1 = 5\n"),
      "");
}

// A colleague has put the variety of its order right before.
TEST_F(seed_desk, has_given_what_was_ordered_when_its_variety_is_put_right) {
  // The same correction is made on the order and then on the contract, each opened by its number.
  // Between the two filings they disagree about the variety, and that is the state this test is
  // about.
  const std::string filed = "press F10\nexpect NA empty\n", right = "go IN:1\nenter BRM40\n",
                    contract = "go ON\nenter 26001\n", order = "go ON\nenter 26002\n";
  // 30 of 100 are ordered. Once the contract has the new variety too, its line must show 70, so
  // the 30 may not get lost while the varieties differ. Voiding the order gives back those 30 and
  // no more, which makes 100 again.
  EXPECT_EQ(company.play("pass greater than contract\nopen KO\nenter LINDEN\ngo FL\nenter 3\ngo OQ:1\n"
                         "enter 100 | CLV12\n" +
                         filed + "enter LINDEN\nclick Shipping\ngo CS:1\nenter 26001\nclick Order\n" +
                         "go OQ:1\nenter 30\n" + filed + order + right + filed + contract + right +
                         "expect QO:1 = 70\n" + filed + order + "press F8\nmessage or delete\nanswer V\n" +
                         "expect @ = Add:\n" + contract + "expect QO:1 = 100\n"),
            "");
}

// Corn was typed on the order for soybeans, or a wrong lot of alfalfa, and shipped so. Either document may be
// put right first, or the invoice be voided for a new one.
TEST_F(seed_desk, has_given_the_right_seed_whichever_document_behind_it_is_put_right_first) {
  // Each of these closes the screen before it with F9, so they can be joined in whatever order a
  // case below needs. The invoice is opened by its own number, 1001, and the order by 26002.
  const std::string filed = "press F10\nexpect NA empty\n", order = "press F9\nopen KO\ngo ON\nenter 26002\n",
                    invoice = "press F9\nopen NV\ngo NV\nenter 1001\nexpect @ = Select:\n",
                    voided = "press F8\nmessage or delete\nanswer V\nexpect @ = Add:\n";
  // The wrong seed comes first, the right one second. The corn and the soybeans differ in variety,
  // while the two lots of alfalfa share theirs, so comparing varieties is not enough to find the
  // right line of the contract.
  constexpr std::pair<const char*, const char*> seeds[] = {{"CRN4210.4210-F", "SOY24.24-01"},
                                                           {"ALF301.A26", "ALF301.A27"}};
  for (const auto& [wrong, right_one] : seeds) {
    // This depends on the pair and is therefore built anew in each round. The whole field is
    // selected before typing, so that the new seed replaces the old one. The conversion to
    // std::string is needed because two plain character pointers cannot be joined with a plus
    // sign.
    const std::string right = "go IN:1\npress End Shift+Home\nenter " + std::string(right_one) + "\n" + filed;
    // The three cases are order before invoice, invoice before order, and a corrected order whose
    // invoice is voided. The strings belong to the braced list, which lives as long as the loop,
    // so holding them by reference is sound.
    for (const std::string& steps : {order + right + invoice + right, invoice + right + order + right,
                                     order + right + invoice + voided}) {
      // The steps count on the numbers 26001, 26002 and 1001, which a company gives out only once.
      // A fresh one for each case keeps the six runs from shifting one another's numbers.
      sample_company firm{"seed"};
      EXPECT_EQ(
          firm.play("pass Calculate | N\npass Prebuy\npass greater than order\nopen KO\nenter LINDEN\ngo "
                    "FL\nenter 3\ngo OQ:1\nenter 100 | " +
                    std::string(wrong) + "\ngo OQ:2\nenter 100 | " + right_one + "\n" + filed +
                    "enter LINDEN\nclick Shipping\ngo CS:1\nenter 26001\nclick Order\ngo IN:2\n" +
                    "press Ctrl+Delete\ngo OQ:1\nenter 10\n" + filed +
                    "press F9\nopen NV\nclick Shipping\ngo KO:1\nenter 26002\nclick Sale\n" + filed + steps +
                    "press F9\nopen KO\ngo ON\nenter 26001\nexpect QO:1 = 100\nexpect QO:2 = 90\n"),
          "");
    }
  }
}

// 10 pounds of clover were sold as 9.117 of pure live seed. 102.2579 pounds of the contract's 100 were open.
TEST_F(seed_desk, gives_a_contract_no_more_back_than_it_had_when_pure_live_seed_is_put_right) {
  // The contract is only looked at after the corrected order has been filed, so this string has to
  // stand between the new seed and the step that opens 26001.
  const std::string filed = "press F10\nexpect NA empty\n";
  // The clover is taken off the order after it was invoiced, and bromegrass, the seed of the
  // contract's second line, is put in its place. That line was made out for 100 pounds, so 100 is
  // the most that may ever be open on it, however the amounts in bulk and in pure live seed are
  // converted.
  EXPECT_EQ(
      company.play("pass Calculate | N\nopen KO\nenter LINDEN\ngo FL\nenter 3\ngo OQ:1\n"
                   "enter 100 | CLV12.C3\ngo OQ:2\nenter 100 | BRM40.B7\n" +
                   filed + "enter LINDEN\nclick Shipping\ngo CS:1\nenter 26001\nclick Order\ngo IN:2\n" +
                   "press Ctrl+Delete\ngo OQ:1\nenter 10\nclick Seed\ngo PL:1\nenter Y\n" + filed +
                   "press F9\nopen NV\nclick Shipping\ngo KO:1\nenter 26002\nclick Sale\n" + filed +
                   "press F9\nopen KO\ngo ON\nenter 26002\ngo IN:1\npress End Shift+Home\n"
                   "enter BRM40.B7\n" +
                   filed + "go ON\nenter 26001\nexpect QO:2 = 100\n"),
      "");
}

// All 500 pounds were ordered, and shipped. Ten bags are 500 pounds.
TEST_F(seed_desk, draws_from_a_contract_what_was_typed_before_it) {
  // It ends right before the total, which differs from case to case. The order itself names no
  // seed before this, so the seed can only come from the contract.
  const std::string from_contract = "click Shipping\ngo CS:1\nenter 26001\nexpect GT = ";
  // 100 pounds at 3.84 are 384.00. Ten bags are 500 pounds, and those cost 1,920.00. Both orders
  // are given up with F6 instead of being filed, so all 500 pounds are still open for the next
  // step. The invoice then names the contract directly and has to keep the 100 that was typed, not
  // ship all of it.
  EXPECT_EQ(company.play("pass Prebuy\npass Abandon | Y\nopen KO\nenter RUSK\ngo FL\n"
                         "enter 3\ngo OQ:1\nenter 500 | BRM40\npress F10\nexpect NA empty\nenter RUSK\n"
                         "go OQ:1\nenter 100\n" +
                         from_contract +
                         "384.00\npress F6\nenter RUSK\ngo OQ:1\nenter 10\ngo UM:1\n"
                         "enter U\n" +
                         from_contract +
                         "1,920.00\npress F6 F9\nopen NV\nenter RUSK\n"
                         "click Shipping\ngo QS:1\nenter 100\ngo KO:1\nenter 26001\nexpect QS:1 = 100\n"
                         "expect GT = 384.00\n"),
            "");
}

// One contract is voided, another is Rusk's: the order stays under its own.
TEST_F(seed_desk, asks_before_it_takes_a_contract_that_cannot_be_meant) {
  // The second string stops before the number, because four different attempts to name a contract
  // follow.
  const std::string filed = "press F10\nexpect NA empty\n", named = "click Shipping\ngo CS:1\nenter ";
  // It only builds text. Which number a contract gets is decided by its place in the finished
  // script, so the order of the calls below matters: Linden has 26001, Rusk 26002, and Linden
  // again 26003.
  const auto contract_of = [&](const std::string& customer) {
    return "enter " + customer + "\ngo FL\nenter 3\ngo OQ:1\nenter 50 | CRN4210\n" + filed;
  };
  // The order, 26004, draws 20 of the 50 from 26001. Both questions are answered with N, after
  // which the line must name 26001 again. The order is filed a second time then, and 30 open shows
  // that the 20 were neither given back nor drawn twice.
  EXPECT_EQ(company.play("pass Prebuy\npass Calculate | N\nopen KO\n" +
                         contract_of("LINDEN") + contract_of("RUSK") + contract_of("LINDEN") +
                         "go ON\nenter 26003\npress F8\nmessage or delete\nanswer V\nexpect NA empty\n"
                         "enter LINDEN\ngo OQ:1\nenter 20 | CRN4210\n" +
                         named + "26001\n" + filed + "go ON\nenter 26004\n" + named +
                         "26002\nmessage belongs to\nanswer N\nexpect CS:1 = 26001\n" + named +
                         "26003\nmessage Order is voided\nanswer N\nexpect CS:1 = 26001\n" + filed +
                         "go ON\nenter 26001\nexpect QO:1 = 30\n"),
            "");
}

// An order takes its currency from the contract it is tied to. A correction must take the wrong
// currency away again, and a contract on a later line must not change the one the order already
// has.
TEST_F(seed_desk, takes_the_currency_of_the_right_contract) {
  // It starts after the customer's name and ends by typing that name for whatever comes next. This
  // is how one string can be repeated three times and still leave an order for Linden begun.
  const std::string contract =
      "go FL\nenter 3\ngo OQ:1\nenter 10 | CRN4210.4210-F\npress F10\nexpect NA empty\n"
      "enter LINDEN\n";
  EXPECT_EQ(company.play(
                "pass Calculate | N\nopen KO\ngo FX\nenter CAD\ngo NA\nenter LINDEN\n" +
                contract + contract + contract +
                "click Shipping\ngo CS:1\nenter 26001\nexpect FX = CAD\ngo CS:1\nenter 26002\n"
                "expect FX empty\ngo CS:2\nenter 26003\ngo CS:2\nenter 26001\nexpect FX empty\n"
                "click Order\nexpect UP:1 = 241.0000\nexpect UP:2 = 241.0000\npress F6\n"
                "enter LINDEN\nclick Shipping\ngo CS:1\nenter 26001\nexpect FX = CAD\ngo CS:1\n"
                "press Home Shift+End Delete Enter\nexpect FX empty\nclick Order\nexpect UP:1 = 241.0000\n"),
            "");
}

// The corn was from a contract in Canadian dollars, and the soybeans are from another one, for 55.50.
TEST_F(seed_desk, leaves_a_wrong_contracts_currency_when_other_lines_stay) {
  const std::string both =
                        "enter LINDEN\nclick Shipping\ngo CS:1\nenter 26001\ngo CS:2\nenter 26002\n"
                        "expect FX = CAD\nexpect UP:2 = 74.0000\n",
                    contract = "enter LINDEN\ngo FL\nenter 3\ngo OQ:1\nenter 10 | ";
  EXPECT_EQ(company.play(
                "pass Calculate | N\npass Abandon | Y\nopen KO\ngo FX\nenter CAD\ngo NA\n" +
                contract + "CRN4210\npress F10\nexpect NA empty\n" + contract +
                "SOY24\npress F10\nexpect NA empty\n" + both +
                "go CS:1\npress Home Shift+End Delete Enter\nexpect FX empty\nexpect UP:2 = 55.5000\n"
                "press F6\n" +
                both + "go OQ:1\npress Ctrl+Delete\nexpect FX empty\nexpect UP:1 = 55.5000\n"),
            "");
}

// 300 pounds for 20 acres. Half of them is ordered first, and of the rest what 5 acres need.
TEST_F(seed_desk, sows_the_rest_of_a_contract_on_the_acres_that_are_left) {
  // It files what is on the screen before it starts the next order, so it serves both after the
  // contract and after the first order. The description is cut off at the bracket because the
  // acres differ.
  const std::string order =
      "press F10\nexpect NA empty\nenter PINE\nclick Shipping\ngo CS:1\nenter 26001\n"
      "click Order\nexpect DE:1 = PASTURE MIX, Dryland (";
  // 10 and 5 pounds an acre make 15, and on 20 acres 300. After 150 of them are ordered the rest
  // is enough for 10 acres. On 5 acres 50 of alfalfa and 25 of bromegrass are needed, 75 in all.
  // With the alfalfa set to 40 the mix must follow its parts and come to 65.
  EXPECT_EQ(
      company.play("pass ORGANIC\nopen KO\nenter PINE\ngo FL\nenter 3\ngo IN:1\nenter PASTMIX\ngo OQ:2\n"
                   "enter 10 | ALF301.A26 | 5 | BRM40.B7\nclick Details\ngo AC\nenter 20\n"
                   "message Multiply\nanswer Y\n" +
                   order + "20 acres)\ngo OQ:1\nenter 150\n" + order +
                   "10 acres)\nclick Details\ngo AC\nenter 5\nmessage Multiply\nanswer Y\nclick Order\n"
                   "expect OQ:1 = 75\ngo OQ:2\nenter 40\nexpect OQ:1 = 65\n"),
      "");
}

// The second order was a mistake.
TEST_F(seed_desk, leaves_a_quotation_answered_that_was_taken_twice) {
  // It is played twice, which makes two orders, 26001 and 26002, of 10 each from the same
  // quotation.
  const std::string taken =
      "enter LINDEN\nclick Shipping\ngo CS:1\nenter Q401\nclick Order\ngo OQ:1\nenter 10\npress F10\n"
      "expect NA empty\n";
  // After one order is deleted the other still answers the quotation, so its mark 1 must stay
  // beside the 5. Only when the second is gone too may the quotation be open again, with 5 alone.
  // Clearing the mark at the first deletion would offer something that has already been bought.
  EXPECT_EQ(company.play("pass still has quantities\nopen QUOTE\nenter LINDEN\ngo OQ:1\nenter 40 | CLV12\n"
                         "press F10\nexpect NA empty\npress F9\nopen KO\n" +
                         taken + taken +
                         "go ON\nenter 26002\npress F8\nmessage or delete\nanswer D\nexpect @ = Add:\n"
                         "go ON\nenter Q401\nexpect FL = 1,5\ngo ON\nenter 26001\npress F8\n"
                         "message or delete\nanswer D\nexpect @ = Add:\ngo ON\nenter Q401\nexpect FL = 5\n"),
            "");
}

// 30 of 100 bags, and then of 80 others. By then 10 were delivered.
TEST_F(seed_desk, leaves_the_quantity_that_was_typed_when_its_contract_is_corrected) {
  // Both strings stop where a value has to follow: the quantity and seed of a contract, and the
  // number of the one to change to.
  const std::string contract = "enter LINDEN\ngo FL\nenter 3\ngo OQ:1\nenter ",
                    corrected = "click Shipping\ngo CS:1\nenter ";
  // As long as nothing was typed, the quantity goes with the contract, so changing from 26001 to
  // 26002 makes it 80. The typed 30 then stays through two more changes. After 10 were delivered
  // 20 are open, and the last change must leave both figures alone instead of opening all 30
  // again.
  EXPECT_EQ(company.play(
                "pass Calculate a discount | N\nopen KO\n" + contract +
                "100 | SOY24\npress F10\nexpect NA empty\n" + contract +
                "80 | SOY24\npress F10\nexpect NA empty\nenter LINDEN\ngo FL\nenter 3\n" + corrected +
                "26001\n" + corrected + "26002\nexpect OQ:1 = 80\ngo OQ:1\nenter 30\n" + corrected +
                "26001\nexpect OQ:1 = 30\ngo IN:1\nenter SOY24.24-01\npress F10\nexpect NA empty\npress F9\n"
                "open NV\nenter LINDEN\nclick Shipping\ngo KO:1\nenter 26003\nclick Sale\ngo QS:1\nenter 10\n"
                "press F10\nexpect NA empty\npress F9\nopen KO\ngo ON\nenter 26003\nexpect QO:1 = 20\n" +
                corrected + "26002\nexpect OQ:1 = 30\nexpect QO:1 = 20\n"),
            "");
}

// 10.00 was agreed for the alfalfa, whichever contract that is from.
TEST_F(seed_desk, takes_all_of_the_right_contract_and_keeps_the_price_that_was_typed) {
  // The contracts get their numbers in the order in which they are filed, so the first one made
  // from these pieces is 26001, the wrong one, and the second is 26002.
  const std::string contract = "enter LINDEN\ngo FL\nenter 3\ngo OQ:1\nenter ",
                    filed = "press F10\nexpect NA empty\n";
  // The wrong contract has 50 of alfalfa and 30 of soybeans, the right one 20 of alfalfa and 40 of
  // clover. The quantity was not typed and becomes 20, while the typed 10.00 remains. The clover
  // takes the place of the soybeans, and the empty third line shows that nothing of 26001 was left
  // behind.
  EXPECT_EQ(
      company.play("pass Calculate a discount | N\nopen KO\n" + contract +
                   "50 | ALF301 | 30 | SOY24\n" + filed + contract + "20 | ALF301 | 40 | CLV12.C3\n" + filed +
                   "enter LINDEN\nclick Shipping\ngo CS:1\nenter 26001\nclick Order\ngo UP:1\n"
                   "press End Shift+Home\nenter 10\nclick Shipping\ngo CS:1\npress End Shift+Home\n"
                   "enter 26002\nclick Order\nexpect OQ:1 = 20\nexpect UP:1 = 10.0000\n"
                   "expect IN:2 = CLV12.C3\nexpect OQ:2 = 40\nexpect IN:3 empty\n" +
                   filed),
      "");
}

// A price was typed on the wrong quotation's second line, so that stays when the first is put right.
TEST_F(seed_desk, takes_the_right_quotation_once_however_many_lines_were_of_a_wrong_one) {
  // The correction begins with \n because it is appended to steps that lack one. It selects the
  // whole field first, so that Q402 replaces Q401 instead of being added to it.
  const std::string quoted = "enter OTTO\ngo OQ:1\nenter ", filed = "press F10\nexpect NA empty\n",
                    correct = "\npress End Shift+Home\nenter Q402\n";
  EXPECT_EQ(
      company.play(
          "pass Calculate a discount | N\npass stay as they are\nopen QUOTE\n" + quoted +
          "30 | CRN4210 | 100 | ALF301\n" + filed + quoted + "20 | CRN4210 | 10 | SOY24\n" + filed +
          "press F9\nopen KO\nenter OTTO\nclick Shipping\ngo CS:1\nenter Q401\nclick Order\n"
          "go UP:2\npress End Shift+Home\nenter 3.20\nclick Shipping\ngo CS:1" +
          correct + "expect IN:3 = ALF301\ngo CS:3" + correct +
          "message No ALF301 is open on this order\nanswer\nexpect CS:3 = Q401\nexpect IN:4 empty\n"),
      "");
}

// 4 of 10 bags were delivered before anybody said that they belong to a contract for 100 of any lot.
TEST_F(seed_desk, puts_an_order_under_a_contract_that_has_been_shipped_in_part) {
  // The same string starts both the contract and the order that is tied to it later. They differ
  // only in that the second one names a lot.
  const std::string ordered = "enter LINDEN\ngo FL\nenter 3\ngo OQ:1\nenter ",
                    filed = "press F10\nexpect NA empty\n";
  // Of the 10 bags 4 are delivered, so 6 are open on the order before and after it is tied. The
  // contract must be charged with all 10 and not only with those 6, which leaves 90. The lot stays
  // as well, though the contract names just the variety.
  EXPECT_EQ(company.play("pass Calculate a discount | N\nopen KO\n" + ordered +
                         "100 | SOY24\n" + filed + ordered + "10 | SOY24.24-01\n" + filed +
                         "press F9\nopen NV\nenter LINDEN\nclick Shipping\ngo KO:1\nenter 26002\n"
                         "click Sale\ngo QS:1\nenter 4\n" +
                         filed +
                         "press F9\nopen KO\ngo ON\nenter 26002\nclick Shipping\ngo CS:1\nenter 26001\n"
                         "expect OQ:1 = 10\nexpect QO:1 = 6\nexpect IN:1 = SOY24.24-01\n" +
                         filed + "go ON\nenter 26001\nexpect QO:1 = 90"),
            "");
}

// 300 pounds of pure live seed, of contracts that are in bulk: 3.48 are 3.7609 for them.
TEST_F(seed_desk, leaves_the_measure_that_was_typed_when_its_contract_is_corrected) {
  // The two contracts differ only in their quantity, so a change from one to the other should make
  // no difference to an order whose quantity was typed.
  const std::string contract = "enter LINDEN\ngo FL\nenter 3\ngo OQ:1\nenter ",
                    tied_to = "click Shipping\ngo CS:1\nenter ";
  // The 300 stays as typed, and the price has to be converted for it again under the second
  // contract. 300 times the 3.7609 on the screen would be 1,128.27. The expected 1,128.28
  // therefore holds only if the total is not worked out from the rounded price.
  EXPECT_EQ(company.play("open KO\n" + contract + "1000 | ALF301.A26\npress F10\nexpect NA empty\n" +
                         contract + "800 | ALF301.A26\npress F10\nexpect NA empty\nenter LINDEN\n" + tied_to +
                         "26001\nclick Seed\ngo PL:1\ngo OQ:1\nenter 300\n" + tied_to +
                         "26002\nexpect OQ:1 = 300\nclick Order\nexpect UP:1 = 3.7609\nexpect GT = 1,128.28"),
            "");
}

// An empty line stands between the corn and the soybeans.
TEST_F(seed_desk, closes_a_contract_that_has_nothing_open_any_more) {
  // Both open quantities are set to 0 by hand, without a delivery. The empty second line must not
  // pass for something still open, or the contract would not get its 1. The marks are read after
  // it is opened again, as filing is what sets them.
  EXPECT_EQ(
      company.play("pass Calculate a discount | N\npass altered this record | Y\n"
                   "open KO\nenter LINDEN\ngo FL\nenter 3\ngo OQ:1\nenter 10 | CRN4210\ngo OQ:3\n"
                   "enter 10 | SOY24\npress F10\nexpect NA empty\ngo ON\nenter 26001\nclick Shipping\n"
                   "go QO:1\nenter 0\ngo QO:3\nenter 0\npress F10\nexpect NA empty\ngo ON\nenter 26001\n"
                   "expect FL = 1,2,3\n"),
      "");
}

// The soybeans aren't wanted any more, and the corn is delivered. Then they are wanted after all.
TEST_F(seed_desk, closes_a_contract_whose_last_line_was_closed) {
  EXPECT_EQ(
      company.play("pass Calculate a discount | N\npass altered this record | Y\n"
                   "open KO\nenter LINDEN\ngo FL\nenter 3\ngo OQ:1\nenter 10 | CRN4210.4210-F | 10 | SOY24\n"
                   "click Shipping\ngo LC:2\nenter C\npress F10\nexpect NA empty\npress F9\n"
                   "open NV\nenter LINDEN\nclick Shipping\ngo KO:1\nenter 26001\npress F10\nexpect NA empty\n"
                   "press F9\nopen KO\ngo ON\nenter 26001\nexpect FL = 1,3\nclick Shipping\ngo LC:2\n"
                   "press Delete Enter F10\nexpect NA empty\ngo ON\nenter 26001\nexpect FL = 2,3\n"),
      "");
}

// The customer has got 30 of 40 bags and wants no more. They were 25, and then none. The contract has the
// rest.
TEST_F(seed_desk, leaves_the_rest_of_a_closed_line_to_its_contract) {
  // It leaves the screen that is open and looks the contract up afresh, so it has to come after
  // the filing of whatever changed. The number that is expected follows it.
  const std::string contract_has = "press F9\nopen KO\ngo ON\nenter 26001\nexpect QO:1 = ",
                    filed = "press F10\nexpect NA empty\n";
  // Once the line is closed, the contract is charged only with what was delivered: 100 less 30 are
  // 70. Changing the closed line from 40 to 38 must not move that. An invoice for 25 makes it 75,
  // and a voided one 100, since the order's own quantity counts for nothing any more.
  EXPECT_EQ(
      company.play(
          "pass Calculate a discount | N\npass altered this record | Y\nopen KO\nenter "
          "LINDEN\n"
          "go FL\nenter 3\ngo OQ:1\nenter 100 | CRN4210.4210-F\n" +
          filed + "enter LINDEN\ngo FL\nenter 7\nclick Shipping\ngo CS:1\nenter 26001\ngo OQ:1\nenter 40\n" +
          filed + "press F9\nopen NV\nenter LINDEN\nclick Shipping\ngo KO:1\nenter 26002\nclick Sale\n" +
          "go QO:1\nenter 30\n" + filed +
          "press F9\nopen KO\ngo ON\nenter 26002\nclick Shipping\ngo LC:1\nenter C\n" + filed + contract_has +
          "70\ngo ON\nenter 26002\ngo OQ:1\nenter 38\n" + filed + contract_has +
          "70\npress F9\nopen NV\ngo NV\nenter 1001\nexpect @ = Select:\ngo QO:1\nenter 25\n" + filed +
          contract_has +
          "75\npress F9\nopen NV\ngo NV\nenter 1001\npress F8\nmessage Void\nanswer V\nexpect @ = Add:\n" +
          contract_has + "100\n"),
      "");
}

// 700 pounds are 13.825 bags, however they were ordered.
TEST_F(seed_desk, takes_as_much_from_a_contract_in_two_steps_as_in_one) {
  // The order is for 300.5 pounds first, and is raised to 700 after one delivery. The contract
  // counts in bags, so both steps are converted. Whatever was drawn at first, the end must be the
  // same as for 700 at once: 500 less 13.825 are 486.175.
  EXPECT_EQ(
      company.play("pass Calculate a discount | N\nopen KO\nenter LINDEN\ngo FL\nenter 3\n"
                   "go OQ:1\nenter 500 | CRN4210.4210-F\npress F10\nexpect NA empty\nenter LINDEN | P1\n"
                   "go FL\nenter 3\nclick Shipping\ngo CS:1\nenter 26001\nclick Order\ngo UM:1\nenter L\n"
                   "go OQ:1\nenter 300.5\npress F10\nexpect NA empty\npress F9\nopen NV\nenter LINDEN\n"
                   "click Shipping\ngo KO:1\nenter 26002\nclick Sale\ngo QS:1\nenter 1\npress F10\n"
                   "expect NA empty\npress F9\nopen KO\ngo ON\nenter 26002\ngo OQ:1\nenter 700\npress F10\n"
                   "expect NA empty\ngo ON\nenter 26001\nexpect QO:1 = 486.175\n"),
      "");
}

// A contract for 100 flats and 50 rounds. 30 of any and 20 rounds were typed.
TEST_F(seed_desk, takes_no_more_from_a_contract_than_was_typed) {
  EXPECT_EQ(
      company.play("pass Calculate a discount | N\nopen KO\nenter LINDEN\ngo FL\nenter 3\n"
                   "go OQ:1\nenter 100 | CRN4210.4210-F | 50 | CRN4210.4210-R\npress F10\nexpect NA empty\n"
                   "enter LINDEN | | 30 | CRN4210 | 20 | CRN4210.4210-R\nclick Shipping\ngo CS:2\n"
                   "enter 26001\ngo CS:1\nenter 26001\nexpect OQ:1 = 30\nexpect OQ:2 = 20\n"
                   "expect IN:2 = CRN4210.4210-R\nexpect IN:3 empty\npress F10\nexpect NA empty\n"
                   "go ON\nenter 26001\nexpect QO:1 = 70\nexpect QO:2 = 30"),
      "");
}

// Rusk pays 248.00 by his contract for CRN4210, else 268.00; Linden 241.00.
TEST_F(seed_desk, takes_a_line_off_a_sales_contract_that_it_does_not_belong_to) {
  // Each of these checks as well as types: the first makes sure that the contract's terms have
  // come, the second that its number has gone without anybody deleting it.
  const std::string tied = "click Shipping\ngo CC:1\nenter SC-101\nclick Order\nexpect TE = NET 60\n",
                    untied = "click Shipping\nexpect CC:1 empty\nclick Order\n";
  // 10 bags at 248.00 would be 2,480.00, and at Rusk's usual 268.00 they are 2,680.00. The
  // contract is taken off in three ways: by hand, by another variety, and by another customer. At
  // the end the order has been filed with it, and there the number has to return by itself when
  // Rusk is typed again.
  EXPECT_EQ(
      company.play("pass Prebuy\npass Calculate a discount | N\nopen KO\n"
                   "enter RUSK | | 10 | CRN4210\n" +
                   tied +
                   "expect UP:1 = 248.0000\nclick Shipping\ngo CC:1\npress Home Shift+End Delete Enter\n"
                   "click Order\nexpect UP:1 = 268.0000\nexpect GT = 2,680.00\nexpect TE = 5%30,NET 60\n" +
                   tied + "go IN:1\nenter CRN5518\n" + untied + "go IN:1\nenter CRN4210\n" + tied +
                   "go NA\nenter LINDEN\n" + untied +
                   "expect UP:1 = 241.0000\nexpect TE = NET 30\n"
                   "go NA\nenter RUSK\n" +
                   tied +
                   "press F10\nexpect NA empty\ngo ON\nenter 26001\n"
                   "go NA\nenter LINDEN\n" +
                   untied + "go NA\nenter RUSK\nclick Shipping\nexpect CC:1 = SC-101"),
      "");
}

// SC-102 was the wrong one for the same corn. What he pays was typed after that.
TEST_F(seed_desk, keeps_the_price_that_was_typed_when_the_sales_contract_is_put_right) {
  // SC-102 is made for the same customer and variety as SC-101, so that nothing but the price
  // differs. Its 250.00 would give way to 248.00 with the right contract, but 245.00 was typed by
  // then, and that must outlast the change.
  EXPECT_EQ(
      company.play(
          "pass Prebuy\npass Calculate a discount | N\nopen SALES CONTRACT\nenter SC-102\n"
          "go CUSTOMER\nenter RUSK\ngo VARIETY\nenter CRN4210\ngo UNIT\nenter U\ngo PRICE\nenter 250.00\n"
          "press F10\nexpect CODE empty\npress F9\nopen KO\nenter RUSK | | 10 | CRN4210\n"
          "click Shipping\ngo CC:1\nenter SC-102\nclick Order\nexpect UP:1 = 250.0000\ngo UP:1\n"
          "enter 245.00\nclick Shipping\ngo CC:1\npress End Shift+Home\nenter SC-101\n"
          "click Order\nexpect UP:1 = 245.0000\n"),
      "");
}

// The wrong one has brought Sandhill and his switchgrass, also when it is emptied first. What somebody has
// typed stays, and so does a contract when the next number is none.
TEST_F(seed_desk, takes_customer_and_variety_of_the_right_sales_contract) {
  // The first expects an empty field, while the second selects what is there before it types, and
  // so works both over SC-102 and in a field that was emptied.
  const std::string wrong = "click Shipping\ngo CC:1\nenter SC-102\n",
                    right = "click Shipping\ngo CC:1\npress End Shift+Home\nenter SC-101\n";
  // The mistyped SC-1O1 has a letter O in it, so it isn't found and SC-102 stays. On the first two
  // orders the customer and the variety came from SC-102, so SC-101 may replace them, while the
  // typed 10 stays: 10 times 248.00 are 2,480.00. On the third they were typed beforehand, and the
  // same change must ask and leave Sandhill and SWG5 as they are.
  EXPECT_EQ(
      company.play(
          "pass Prebuy\npass requires Purchase\npass Delivery Ticket\npass Calculate a discount | N\nopen "
          "KO\n" +
          wrong +
          "expect NA = SANDHILL\nclick Order\ngo OQ:1\nenter 10\nclick Shipping\ngo CC:1\n"
          "press End Shift+Home\nenter SC-1O1\nmessage Contract not found\nanswer\nexpect CC:1 = SC-102\n" +
          right +
          "expect NA = RUSK\nexpect CC:1 = SC-101\nclick Order\nexpect IN:1 = CRN4210\nexpect UM:1 = U\n"
          "expect OQ:1 = 10\nexpect GT = 2,480.00\nexpect TE = NET 60\npress F10\nexpect NA empty\n" +
          wrong + "go CC:1\npress Ctrl+A Backspace Enter\nexpect CC:1 empty\n" + right +
          "expect NA = RUSK\nclick Order\nexpect IN:1 = CRN4210\nexpect UP:1 = 248.0000\npress F6\n"
          "enter SANDHILL | | 10 | SWG5\n" +
          wrong + right +
          "message Contract belongs to Rusk\nanswer Y\nmessage different variety\nanswer\n"
          "expect NA = SANDHILL\nexpect IN:1 = SWG5\n"),
      "");
}

// Only what a wrong variety or customer has cost the line comes back with the right one.
TEST_F(seed_desk, leaves_a_corrected_order_under_its_sales_contract_unless_that_was_taken_off) {
  // The first time it is the wrong variety that takes SC-101 off, so the right one brings it back,
  // and with it 10 times 248.00. The second time the clerk deletes the number himself. Changing
  // the customer and changing him back must then not restore it.
  EXPECT_EQ(
      company.play("pass Prebuy\npass Calculate a discount | N\nopen KO\n"
                   "enter RUSK | | 10 | CRN4210\nclick Shipping\ngo CC:1\nenter SC-101\npress F10\n"
                   "expect NA empty\ngo ON\nenter 26001\ngo IN:1\nenter CRN5518\nclick Shipping\n"
                   "expect CC:1 empty\nclick Order\ngo IN:1\nenter CRN4210\nexpect GT = 2,480.00\n"
                   "click Shipping\nexpect CC:1 = SC-101\ngo CC:1\npress Home Shift+End Delete Enter\n"
                   "click Order\ngo NA\nenter LINDEN\ngo NA\nenter RUSK\nclick Shipping\nexpect CC:1 empty"),
      "");
}

// 5 % off 268.00 are 13.40, and off the 248.00 of a sales contract 12.40.
TEST_F(seed_desk, takes_a_share_off_the_price_of_a_sales_contract) {
  // The share is chosen before the contract is named, so its amount has to be worked out anew with
  // each change of price. 10 times 235.60 are 2,356.00, and without the contract 10 times 254.60
  // are 2,546.00. Keeping the first 13.40 under the contract would give 2,346.00.
  EXPECT_EQ(
      company.play("pass Prebuy\nopen KO\nenter RUSK | | 10 | CRN4210\n"
                   "message Calculate a discount\nanswer Y\npress Enter Escape\nclick Shipping\ngo CC:1\n"
                   "enter SC-101\nexpect GT = 2,356.00\ngo CC:1\npress Home Shift+End Delete Enter\n"
                   "expect GT = 2,546.00"),
      "");
}

// 248.00 was agreed for a bag of 80,000 seeds.
TEST_F(seed_desk, charges_half_of_a_contracts_price_for_lots_in_half_bags) {
  // The lot's package is changed to 40M BAG before the order, so a bag of it holds half of what
  // the price was agreed for. 10 of them at 124.00 make 1,240.00, while the contract's price left
  // as it is would charge 2,480.00.
  EXPECT_EQ(
      company.play("pass Prebuy\npass Calculate a discount | N\nopen LOT\nenter CRN4210.H1\ngo PACKAGE\n"
                   "enter 40M BAG\npress F10\npress F9\nopen KO\nenter RUSK\ngo OQ:1\n"
                   "enter 10 | CRN4210.H1\nclick Shipping\ngo CC:1\nenter SC-101\nexpect GT = 1,240.00"),
      "");
}

// 100 bags for 55.50 less 0.75 and 2.19, and 80 for 55.50 less 2.22.
TEST_F(seed_desk, takes_the_discounts_of_the_right_contract) {
  // The pieces end where quantity, seed or number follow. The discount is chosen between the first
  // two of them, because the question comes as soon as the soybeans are typed.
  const std::string contract = "enter LINDEN\ngo FL\nenter 3\ngo OQ:1\nenter ",
                    filed = "press Enter\npress F10\nexpect NA empty\n",
                    tied_to = "click Shipping\ngo CS:1\nenter ";
  EXPECT_EQ(
      company.play("open KO\n" + contract +
                   "100 | SOY24\nmessage Calculate a discount\nanswer Y\npress Down Enter\n" + filed +
                   contract + "80 | SOY24\nmessage Calculate a discount\nanswer Y\npress Enter Escape\n" +
                   filed + "enter LINDEN\n" + tied_to + "26001\nexpect GT = 5,256.00\n" + tied_to +
                   "26002\nexpect GT = 4,262.40\nexpect CS:3 empty\ngo OQ:1\nenter 30\n" + tied_to +
                   "26001\nexpect GT = 1,576.80\npress F10\nexpect NA empty\ngo ON\nenter 26001\n"
                   "expect QO:3 = 70\npress F6\nenter LINDEN | | 30 | SOY24\n"
                   "message Calculate a discount\nanswer N\n" +
                   tied_to + "26002\nexpect GT = 1,598.40\n"),
      "");
}

// A wrong contract may have brought seed, an order number of the customer and an address. Where
// the right one has nothing to put in their place, they must be cleared and not just left.
TEST_F(seed_desk, keeps_nothing_of_a_contract_that_was_the_wrong_one) {
  // It files one document and begins the next with the name alone. The line is left unfinished, so
  // that a number of the customer's can follow on it, or a \n if there is none.
  const std::string filed = "press F10\nexpect NA empty\nenter LINDEN";
  // Only the wrong contract names RUSK in ST, so the empty field at the end can't come from
  // overwriting. The two lines of the right contract replace the single one of corn, and P-RIGHT
  // stands where P-WRONG would have been brought.
  EXPECT_EQ(
      company.play("pass Calculate a discount | N\nopen KO\nenter LINDEN | P-WRONG\n"
                   "go FL\nenter 3\ngo ST\nenter RUSK\ngo OQ:1\nenter 50 | CRN4210\n" +
                   filed + " | P-RIGHT\ngo FL\nenter 3\ngo OQ:1\nenter 70 | SOY24 | 40 | ALF301\n" + filed +
                   "\nclick Shipping\ngo CS:1\nenter 26001\nexpect ST = RUSK\ngo CS:1\nenter 26002\n"
                   "expect IN:1 = SOY24\nexpect IN:2 = ALF301\nexpect IN:3 empty\nexpect CP = P-RIGHT\n"
                   "expect ST empty"),
      "");
}

// Otto pays tax, and owes for 15 days. Linden pays none, and owes for 30.
TEST_F(seed_desk, keeps_nothing_of_a_contract_that_is_taken_off_a_new_order) {
  // While the contract is named, its price of 200.00 and its NET 30 apply to Otto as well, but the
  // tax remains his own matter. When it is taken off, the list's 241.00 and his NET 15 must come,
  // and not the terms of Linden. The 10 bags were typed and stay.
  EXPECT_EQ(
      company.play("pass Calculate a discount | N\npass Order belongs to | Y\nopen KO\n"
                   "enter LINDEN\ngo FL\nenter 3\ngo OQ:1\nenter 50 | CRN4210.4210-F\ngo UP:1\nenter 200\n"
                   "press F10\nexpect NA empty\nenter OTTO | | 10 | CRN4210.4210-F\nclick Shipping\ngo CS:1\n"
                   "enter 26001\nclick Order\nexpect UP:1 = 200.0000\nexpect TX:1 = Y\nexpect TE = NET 30\n"
                   "click Shipping\ngo CS:1\npress Home Shift+End Delete Enter\nclick Order\n"
                   "expect UP:1 = 241.0000\nexpect TE = NET 15\nexpect OQ:1 = 10"),
      "");
}

// The wrong contract says the same, or comes before what he types.
TEST_F(seed_desk, leaves_what_the_clerk_typed_whatever_contract_was_the_wrong_one) {
  // The same typed entries go into the first contract and later into the orders. That is on
  // purpose: a program that only compared the values could not tell what was typed from what the
  // contract brought.
  const std::string corn = "go FL\nenter 3\ngo OQ:1\nenter 50 | CRN4210\npress F10\nexpect NA empty\n",
                    wrong = "click Shipping\ngo CS:1\nenter 26001\n",
                    typed = "click Order\ngo TE\nenter NET 45\ngo CP\nenter PO-7\ngo ST\nenter RUSK\n",
                    stays = "expect TE = NET 45\nexpect CP = PO-7\nexpect ST = RUSK\n";
  // 26001 has the typed terms, number and address, and 26002 has none of them. The first order
  // types them before the contract is named and taken off, the second types them after the wrong
  // one and then changes to 26002. In both they have to stay, though each time they equal what the
  // wrong contract says.
  EXPECT_EQ(company.play("pass Calculate a discount | N\npass Abandon | Y\nopen KO\n"
                         "enter LINDEN\n" +
                         typed + corn + "enter LINDEN\n" + corn + "enter LINDEN\n" + typed + wrong +
                         "go CS:1\npress Home Shift+End Delete Enter\n" + stays + "press F6\nenter LINDEN\n" +
                         wrong + typed + "click Shipping\ngo CS:1\nenter 26002\n" + stays),
            "");
  // A copy says what the original does. A customer who is typed again brings his own terms again.
  const std::string off = "go CS:1\npress Home Shift+End Delete Enter\n";
  // This goes on in the same company, where 26001 and 26002 are contracts, so the order is 26003
  // and its copy 26004. On the copy NET 60 counts as its own and returns when the contract with
  // NET 45 is taken off. Once Linden is typed again, NET 30 takes its place and is what returns
  // the next time.
  EXPECT_EQ(
      company.play("pass Abandon | Y\npass Copy this | Y\npass Calculate | N\nopen KO\n"
                   "enter LINDEN\ngo TE\nenter NET 60\ngo OQ:1\nenter 5 | CRN4210\npress F10\n"
                   "expect NA empty\ngo ON\nenter 26003\npress Alt+F10\nexpect ON = 26004\n" +
                   wrong + "expect TE = NET 45\n" + off + "expect TE = NET 60\ngo NA\nenter LINDEN\n" +
                   wrong + off + "expect TE = NET 30\n"),
      "");
}

// Correcting the variety of a filed order moves it from one line of its contract to another. The
// price must come from the new line, and the quantity has to be given back to the old one.
TEST_F(seed_desk, sells_the_right_variety_as_agreed_where_a_wrong_one_was_taken_from_the_contract) {
  EXPECT_EQ(
      company.play(
          "pass Calculate a discount | N\nopen KO\nenter LINDEN\ngo FL\nenter 3\n"
          "go OQ:1\nenter 80 | CLV12.C3 | 50 | CRN4210.4210-F\ngo UP:2\nenter 200\npress F10\n"
          "expect NA empty\nenter LINDEN | | 7 | CLV12.C3\nclick Shipping\ngo CS:1\nenter 26001\npress F10\n"
          "expect NA empty\ngo ON\nenter 26002\nclick Order\ngo IN:1\nenter CRN4210.4210-F\n"
          "expect UP:1 = 200.0000\nexpect OQ:1 = 7\npress F10\nexpect NA empty\ngo ON\nenter 26001\n"
          "click Shipping\nexpect QO:1 = 80\nexpect QO:2 = 43"),
      "");
}

// Otto may owe 15,000.00, and Linden buy 90 bags of CRN5518. What they take from their contracts was theirs
// before.
TEST_F(seed_desk, counts_what_comes_from_a_contract_only_once) {
  // The last string names 26001 and files the order, so it fits only the first contract made here.
  // The second script has to name its own, 26003.
  const std::string contract = "pass Calculate a discount | N\nopen KO\nenter ",
                    draws = "press F10\nexpect NA empty\nenter ",
                    all = "click Shipping\ngo CS:1\nenter 26001\npress F10\nexpect NA empty\n";
  // 50 bags at 241.00 are 12,050.00, which Otto may owe. If the order were added to the contract
  // it draws from, that would be 24,100.00 and more than his limit, so no question about credit is
  // expected here.
  EXPECT_EQ(company.play(contract + "OTTO\ngo FL\nenter 3\ngo OQ:1\nenter 50 | CRN4210.4210-F\n" + draws +
                         "OTTO\n" + all),
            "");
  // 40 of the 90 bags are in the contract already. An order that draws them may therefore go up to
  // 90, and is stopped at 91. Filing it with 50 warns that this exceeds the contract, and keeps it
  // on the screen. Its own 50 must not be counted against it afterwards: 85 is still accepted, and
  // 91 is refused again.
  EXPECT_EQ(
      company.play(contract + "LINDEN\ngo FL\nenter 3\ngo OQ:1\nenter 40 | CRN5518\n" + draws +
                   "LINDEN\nclick Shipping\ngo CS:1\nenter 26003\ngo OQ:1\nenter 90\ngo OQ:1\nenter 91\n"
                   "message will exceed allocation\nanswer\ngo OQ:1\nenter 50\npress F11\n"
                   "message Quantity of CRN5518 on order greater than contract\nanswer\nexpect @ = Select:\n"
                   "go OQ:1\nenter 85\ngo OQ:1\nenter 91\nmessage will exceed allocation\nanswer"),
      "");
}

// 40 bags of a contract are 9,640.00 of the 15,000.00 that Otto may owe, and 30 others 7,230.00.
TEST_F(seed_desk, asks_when_more_is_bought_than_a_contract_has) {
  // The 30 bags stand on a line of their own, tied to no contract, so they come on top of the 40.
  // 9,640.00 and 7,230.00 are 16,870.00, which is over the limit, and the question must appear.
  EXPECT_EQ(
      company.play("pass Calculate a discount | N\npass Redo as CASH\nopen KO\nenter OTTO\n"
                   "go FL\nenter 3\ngo OQ:1\nenter 40 | CRN4210\npress F10\nexpect NA empty\nenter OTTO\n"
                   "click Shipping\ngo CS:1\nenter 26001\ngo OQ:2\nenter 30 | CRN4210.4210-F\npress F10\n"
                   "message credit limit - file anyway\nanswer N"),
      "");
}

// Rusk is Nora's, and Sam mostly orders for him. The first quotation was Walt's, for Jim.
TEST_F(seed_desk, leaves_an_order_to_whom_its_quotation_names) {
  // The last string breaks off at the second comment line, where either the quotation's own remark
  // or nothing is expected. The customer's comment has to come first in both cases.
  const std::string corn = "go OQ:1\nenter 10 | CRN4210.4210-F\npress F10\nexpect NA empty\n",
                    walts = "expect SA = WALT\nexpect OB = Jim\n",
                    comments = "expect CO:1 = &Call first\nexpect CO:2 ";
  // The buyer and the comment are entered for Rusk only after both quotations are filed, so what
  // they show on the order can't have been stored with Q402. Changing between the quotations must
  // exchange the names each time. Another customer takes them away, Rusk typed again brings back
  // those of Q401, and the invoice made from the order has them as well.
  EXPECT_EQ(
      company.play(
          "pass Prebuy\npass ORGANIC\npass belongs | Y\npass Calculate | N\nopen QUOTE\ngo "
          "NA\nenter RUSK\n"
          "go SA\nenter WALT\nclick Details\ngo OB\nenter Jim\ngo CO:1\nenter Gate 2\nclick Order\n" +
          corn + "go NA\nenter RUSK\n" + corn +
          "press F9\nopen AR\nenter RUSK\nclick Account\ngo BUYER\nenter Sam\ngo COMMENTS:1\nenter "
          "&Call first\npress F10\n"
          "expect @ = Filed. Add:\npress F9\nopen KO\nclick Shipping\ngo CS:1\nenter Q401\n" +
          walts + comments + "= Gate 2\ngo CS:1\nenter Q402\nexpect SA = NORA\nexpect OB = Sam\n" + comments +
          "empty\ngo CS:1\nenter Q401\n" + walts + comments +
          "= Gate 2\ngo NA\nenter PINE\nexpect SA = NORA\ngo NA\nenter RUSK\n" + walts +
          "press F10\nexpect NA empty\npress F9\nopen NV\nclick Shipping\ngo KO:1\nenter 26001\n" + walts),
      "");
}

// Its invoice doesn't need it: that can still be changed and voided.
TEST_F(seed_desk, puts_an_order_away_that_was_shipped_and_its_contract) {
  // The order is delivered in full and the contract is marked, so both can go: one order and one
  // contract are the 2 documents in the message. The invoice stays and no longer names an order.
  // Changing its 10 bags to 12 and voiding it then have to work without anything to give the
  // quantity back to.
  EXPECT_EQ(
      company.play(
          "pass Prebuy\npass Calculate a discount | N\npass carried forward\n"
          "today 03012027\nopen SALES CONTRACT\nenter SC-1\ngo CUSTOMER\nenter RUSK\ngo DATE\n"
          "enter 01152027\ngo VARIETY\nenter SOY24\ngo QUANTITY\nenter 100\ngo UNIT\nenter U\ngo "
          "PRICE\nenter 62\n"
          "click May be put away\npress F10\nexpect CODE empty\n"
          "press F9\nopen KO\nenter RUSK\ngo OQ:1\nenter 10 | SOY24.24-01\nclick Shipping\ngo CC:1\n"
          "enter SC-1\npress F10\nexpect NA empty\n"
          "press F9\nopen NV\nenter RUSK\nclick Shipping\ngo KO:1\nenter 26001\npress F10\nexpect NA empty\n"
          "press F9\nopen PURGE\nenter 03012027\npress F10\n"
          "message Delete 1 closed order and 1 contract\nanswer Y\nmessage 2 documents were deleted\nanswer\n"
          "press F9\nopen NV\ngo NV\nenter 1001\nexpect KO:1 empty\nclick Sale\ngo QO:1\nenter 12\n"
          "press F10\nexpect NA empty\ngo NV\nenter 1001\npress F8\nmessage or delete\nanswer V\n"
          "expect @ = Add:\n"),
      "");
  // The script shows only that the screens accepted the change and the void. Whether the stock and
  // the journal still agree, now that the order and the contract behind them are gone, is seen by
  // checking the whole company.
  EXPECT_EQ(company.check(), "");
}

// Its trait is sold under the agreement of the contract, whichever lot is shipped.
TEST_F(seed_desk, keeps_the_trait_agreement_of_a_contract_when_the_lot_is_named) {
  // The contract has a number typed by hand, 8001, and names the corn without a lot. Typing the
  // lot on the order replaces the seed of that line, and this must not reset VALLEY, which came
  // with the contract.
  EXPECT_EQ(
      company.play(
          "pass Calculate a discount | N\nopen KO\ngo ON\nenter 8001\ngo NA\nenter OTTO\n"
          "go FL\nenter 3\ngo OQ:1\nenter 45 | CRN4210\nclick Fees\ngo ZO:1\nenter VALLEY\npress F10\n"
          "expect NA empty\ngo NA\nenter OTTO\nclick Shipping\ngo CS:1\nenter 8001\nclick Order\ngo IN:1\n"
          "enter CRN4210.4210-F\nclick Fees\nexpect ZO:1 = VALLEY\n"),
      "");
}

// A salesman brought by a contract has to go with it. As the customer has none, nothing else would
// overwrite the old name, and one that was left behind would show.
TEST_F(seed_desk, takes_the_salesman_of_a_contract_where_the_customer_has_none) {
  // Both contracts are for the same customer, seed and quantity, so only the salesman tells them
  // apart. It starts and ends on an empty contract screen, which lets the calls follow one
  // another.
  const auto contract = [](const std::string& number, const std::string& salesman) {
    return "enter " + number + "\ngo CUSTOMER\nenter RUSK\ngo SALESMAN\nenter " + salesman +
           "\ngo VARIETY\nenter SOY24\ngo QUANTITY\nenter 100\npress F10\nexpect CODE empty\n";
  };
  // Rusk's own salesman is deleted first, or his name could stand for the contract's. SC-1 then
  // brings NORA, SC-2 must replace her with WALT, and without a contract the field has to be empty
  // again.
  EXPECT_EQ(company.play("pass Prebuy\npass Calculate | N\nopen AR\nenter RUSK\nclick Account\ngo SALESMAN\n"
                         "press Home Shift+End Delete\npress F10\nexpect CODE empty\nopen SALES CONTRACT\n" +
                         contract("SC-1", "NORA") + contract("SC-2", "WALT") +
                         "open KO\nenter RUSK\ngo OQ:1\nenter 10 | SOY24.24-01\nclick Shipping\ngo CC:1\n"
                         "enter SC-1\nexpect SA = NORA\ngo CC:1\nenter SC-2\nexpect SA = WALT\ngo CC:1\n"
                         "press Home Shift+End Delete Enter\nexpect SA empty"),
            "");
}

// Looking at the list and leaving it is no choice, so the number that was there must come back
// with its price. The same price also has to return when a price or an amount typed over it is
// deleted.
TEST_F(seed_desk, keeps_the_contract_when_the_list_of_contracts_is_closed) {
  // 10 bags at the agreed 55.00 are 550.00. Rusk is given a discount of 5 beforehand so that a
  // mistake would show: 5 % off would make it 522.50. The star opens the list over the number, and
  // Esc closes it without choosing.
  EXPECT_EQ(company.play("pass Prebuy\npass Calculate | N\npass carried forward\n"
                         "open AR\nenter RUSK\nclick Account\ngo DISCOUNT\nenter 5\npress F10\n"
                         "expect CODE empty\npress F9\n"
                         "open SALES CONTRACT\nenter SC-1\ngo CUSTOMER\nenter RUSK\ngo VARIETY\n"
                         "enter SOY24\ngo QUANTITY\nenter 100\ngo UNIT\nenter U\ngo PRICE\nenter 55\n"
                         "press F10\nexpect CODE empty\npress F9\nopen KO\nenter RUSK\ngo OQ:1\n"
                         "enter 10 | SOY24.24-01\nclick Shipping\ngo CC:1\nenter SC-1\n"
                         "go CC:1\ntype *\npress Esc\nexpect CC:1 = SC-1\nclick Order\n"
                         "expect UP:1 = 55.0000\n"
                         // Also where another price was typed by mistake: the list says 62
                         "go UP:1\nenter 99\ngo UP:1\npress Ctrl+A Backspace Enter\n"
                         "expect UP:1 = 55.0000\nexpect GT = 550.00\n"
                         // His own discount is for the list's prices
                         "go AM:1\nenter 990\ngo AM:1\npress Ctrl+A Backspace Enter\nexpect GT = 550.00\n"),
            "");
}

// Quotations and orders can both be opened by number, yet paging on the screen of quotations may
// show only quotations. An order that is asked for by its number there has to open on its own
// screen.
TEST_F(seed_desk, keeps_orders_off_the_screen_of_quotations) {
  // There is one quotation, for Linden, and one order, for Rusk. The first F3 finds the quotation,
  // and the second must report the end instead of showing the order. Different customers make it
  // plain which of the two is on the screen.
  EXPECT_EQ(
      company.play("pass Prebuy\npass Calculate a discount | N\nopen QUOTE\n"
                   "enter LINDEN\ngo OQ:1\nenter 3 | CRN4210\npress F10\nexpect NA empty\npress F9\n"
                   "open KO\nenter RUSK\ngo OQ:1\nenter 5 | CRN4210\npress F10\nexpect NA empty\n"
                   "press F9\nopen QUOTE\npress F3\nexpect NA = LINDEN\npress F3\nmessage At end of file\n"
                   "answer\ngo ON\nenter 26001\nexpect screen KO\nexpect NA = RUSK"),
      "");
}

// The number to call is filled in only while the document is a quotation. It follows the customer,
// and disappears when the document becomes an order again, unless it was typed.
TEST_F(seed_desk, tells_on_a_quotation_where_the_customer_can_be_reached) {
  // The 5 in FL brings the customer's number, a change of customer exchanges it, and deleting the
  // 5 clears it. The last number is typed and belongs to neither of the two. F11 files and leaves
  // the document on the screen, where that number must still stand.
  EXPECT_EQ(company.play("open KO\nenter LINDEN | | 5 | BRM40\nexpect QP empty\ngo FL\nenter 5\n"
                         "expect QP = 4025550183\ngo NA\nenter OTTO\nexpect QP = 4025550138\n"
                         "go FL\npress Home Shift+End Delete Enter\nexpect QP empty\ngo FL\nenter 5\n"
                         "click Details\ngo QP\nenter 4025550199\npress F11\nexpect @ = Select:\n"
                         "expect QP = 4025550199"),
            "");
}

// A copy takes over what its original says, except the day on which the offer ends. That day may
// have passed already, and the new quotation would be expired from the start.
TEST_F(seed_desk, offers_the_copy_of_an_expired_quotation_anew) {
  // The clock is moved past the last day between filing and copying, with the screen closed in
  // between. Q401 is checked first to show that it still has its day, so the empty field on Q402
  // is the copy's doing.
  EXPECT_EQ(company.play("today 12012026\nopen QUOTE\nenter LINDEN | | 5 | BRM40\nclick Details\ngo QE\n"
                         "enter 12102026\npress F10\nexpect NA empty\npress F9\ntoday 12152026\nopen QUOTE\n"
                         "go ON\nenter Q401\nexpect QE = 12102026\npress Alt+F10\nmessage Copy this record\n"
                         "answer Y\nexpect ON = Q402\nexpect QE empty"),
            "");
}

// Both kinds are filed from the same screen right after each other, so the number has to depend on
// the 5 in FL at the time of filing, and not on the screen.
TEST_F(seed_desk, numbers_quotations_apart_however_fast_they_are_typed) {
  // The quotation is filed first and the order second. If the quotation had used up an order's
  // number, the next one offered would be 26003. 26002 shows that only the order was counted.
  EXPECT_EQ(company.play("open KO\nenter LINDEN | | 5 | BRM40\ngo FL\nenter 5\npress F10\nexpect NA empty\n"
                         "enter LINDEN | | 5 | BRM40\npress F10\nexpect NA empty\nexpect ON = 26002"),
            "");
}

}

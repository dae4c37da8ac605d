// Seed that is blended, on a sample company.
#include "blender.h"
#include "bookkit/bookkit.h"
#include "tests/fixtures/clerks/seed.h"

namespace {

// 1000 pounds for 20 acres.
TEST_F(blender, tells_each_lot_how_much_of_the_whole_blend_an_acre_takes) {
  // Only pounds and acres of the whole blend count: 600 and 400 make 1000, and 1000 over 20 acres
  // is 50. Both lots therefore show a RATE of 50 L, although one got 700 pounds and the other 300.
  // The quantities are typed before the acres, so N at the Multiply message is needed to keep them
  // as they are.
  EXPECT_EQ(company.play("pass add it now | Y\nopen BLEND\ngo IF:1\nenter ALF301.A26 | 600 | CLV12.C3 | 400\n"
                         "go AC\nenter 20\nmessage Multiply\nanswer N\ngo IT:1\n"
                         "enter ALF301.X1 | 700 | ALF301.X2 | 300\n" +
                         filed +
                         "press F9\nopen LOT\nenter ALF301.X1\nexpect RATE = 50 L\n"
                         "go CODE\nenter ALF301.X2\nexpect RATE = 50 L\n"),
            "");
}

// 1000 pounds lie there, of which the books know 100, and then 1900. Or there are 100, as the books have it,
// and then none. Of the alfalfa a pound has 9 seeds of dock, however much was found of it.
TEST_F(blender, is_told_to_count_again_when_a_blend_changes_that_was_counted_on_the_same_day) {
  // Each case gives the finished lot, what is typed as its count, the steps that change the filed
  // blend afterwards, and the weeds the lot must show in the end. The second case takes the whole
  // blend back, so nothing is left to be expected there.
  const struct {
    const char *lot, *counted, *change, *weeds;
  } cases[] = {{"PLOT1.T1", "1000", "go QF:1\nenter 1000\npress F10\n", "9"},
               {"PLOT1.T2", "100", "press F8\nmessage or delete\nanswer V\n", ""}};
  // Both cases run in one company, whose first blend gets the number B801. The second case
  // therefore has to ask for B802, and a further case needs no number of its own as long as each
  // files exactly one blend.
  int number = 801;
  for (const auto& c : cases) {
    const std::string lot = c.lot;
    // The order matters: the blend is filed with 100 pounds, the lot is counted, and only then is
    // the blend changed. In the first case the change from 100 to 1000 adds 900 to the 1000 that
    // were counted, which gives 1900. The last step expects the screen to be ready for a new
    // blend, so the change has gone through and wasn't just refused.
    EXPECT_EQ(company.play(
                  "pass add it now | Y\nopen BLEND\ngo IF:1\nenter ALF301.A26 | 100\ngo IT:1\nenter " + lot +
                  "\n" + filed + "press F9\nopen LOT\nenter " + lot + "\nclick Stock\ngo COUNTED\nenter " +
                  c.counted + "\npress F11\npress F9\nopen BLEND\ngo PN\nenter B" + std::to_string(number++) +
                  "\n" + c.change + "message was counted on\nanswer\nexpect @ = Add:\n"),
              "");
    // Read from the stored lot after the script has ended, so it shows what was filed and not what
    // a screen still held. The lot's name is printed on failure because both cases share this
    // line.
    EXPECT_EQ(read_lot(c.lot)[6], c.weeds) << c.lot;
  }
}

// 500 pounds, less what the others get of them.
TEST_F(blender, takes_a_component_that_has_only_a_share_so_far) {
  EXPECT_EQ(company.play(R"(pass prohibited
open BLEND
go IF:1
enter ALF301.A26 | 500
go IF:2
enter CLV12.C3
go PF:2
enter 25
expect QF:2 = 125
go IF:3
enter BRM40.B7
go PF:3
enter 10
expect QF:3 = 50
go PF:1
enter 65
expect QF:1 = 325
expect QF:2 = 125
expect QT:1 = 500
expect PT:1 = 100.00)"),
            "");
}

// Three components of 500, 300 and 200 pounds.
TEST_F(blender, lets_the_rest_of_a_blend_follow_what_is_typed) {
  // A share typed for the first line keeps its 500 pounds, so the whole becomes 500 / 0.6 =
  // 833.33, of which 30 % are 250 and 20 % are 166.6667. Together that is 110 %, until the second
  // share is put down to 20. With LP marked the shares hold instead: 50 pounds at 20 % make 250 in
  // all. At the end, a new unit keeps the number 150, while a smaller package keeps the weight, so
  // 150 bags of 50 pounds become 300 of 25.
  EXPECT_EQ(company.play(R"(open BLEND
go IF:1
enter ALF301.A26 | 500
enter CLV12.C3 | 300
enter BRM40.B7
message prohibited
answer
go QF:3
enter 200
expect PF:1 = 50.00
expect PF:3 = 20.00
go PF:1
enter 60
expect QF:1 = 500
expect QF:2 = 250
expect QF:3 = 166.6667
expect QT:1 = 916.6667
expect PT:1 = 110.00
go PF:2
enter 20
expect QF:1 = 500
expect QF:2 = 166.6667
expect PT:1 = 100.00
go LP
type X
go QT:1
enter 25000
expect QF:1 = 15000
go QF:2
enter 50
message Split
answer N
expect QF:1 = 150
expect QF:3 = 50
expect QT:1 = 250
go U1:1
enter U
expect UF:1 = 102.5000
expect QF:1 = 150
expect at FP:1
enter 25LB BAG
expect QF:1 = 300
expect UF:1 = 51.2500)"),
            "");
}

// 2, 2 and 3 parts of 1000 pounds, and then their lots. Of the bags each holds what is packed in its size.
TEST_F(blender, makes_as_much_as_was_told_and_packs_each_part_in_its_own_bags) {
  // The bag item has to be filed first with 25LB in HOLDS, since that is how the blend tells which
  // part goes into it. The parts make 3.5 in all, so the first is 1000 / 3.5 = 285.7143. The total
  // must still be 1000 after each species has been replaced by a lot. Then 600 pounds fill 12 bags
  // of 50, and 400 fill 16 bags of 25.
  EXPECT_EQ(company.play(R"(pass add it now | Y
pass prohibited
open INVENTORY
enter BAG25
go NAME
enter Woven, 25 lb
go SPECIE
enter BAGS
click Details
go CLASSES
enter NSD,PAK
go HOLDS
enter 25LB
press F10
press F9
open BLEND
go FL
enter 3
go IF:1
enter ALF301 | 1 | CLV12 | 1 | BRM40 | 1.5
go LP
type X
go QT:1
enter 1000
expect QF:1 = 285.7143
go IF:1
enter ALF301.A26
press Enter
enter CLV12.C3
press Enter
enter BRM40.B7
press Enter
expect QT:1 = 1000
enter BAG50.24
press Enter
enter BAG25
go IT:1
enter PLOT1.S1 | 600
go TP:1
enter 50LB BAG
go IT:2
enter PLOT1.S2 | 400
go TP:2
enter 25LB BAG
click Packaging
expect QF:4 = 12
expect QF:5 = 16)"),
            "");
}

// Alfalfa, and brome later. Only the first blend's description is corrected.
TEST_F(blender, leaves_what_later_blends_have_told_when_no_seed_is_corrected) {
  // Ends just before the component, so that each use adds its own lot and pounds. It opens the
  // blend screen itself because the steps that finish a blend close it again.
  const std::string blend =
      "pass add it now | Y\npass Quantity on Hand\npass prohibited\nopen BLEND\ngo IF:1\nenter ";
  const std::string finished = "\ngo IT:1\nenter PLOT1.W1\npress F10\nexpect IF:1 empty\npress F9\n";
  // Both blends go into the same lot, the alfalfa first. This has to succeed before anything is
  // compared, since a lot that was never filled would look unchanged as well.
  ASSERT_EQ(company.play(blend + "ALF301.A26 | 1000" + finished + blend + "BRM40.B7 | 500" + finished), "");
  // The whole record is kept after the second blend, so that the comparison below notices a change
  // in whatever the lot has been told, not just in its stock.
  const std::vector<std::string> told = read_lot("PLOT1.W1");
  // B801 is the earlier blend. Filing it again mustn't write its own alfalfa over what the brome
  // blend has since told the lot.
  ASSERT_EQ(
      company.play("open BLEND\ngo PN\nenter B801\nexpect @ = Select:\ngo DE\nenter Deer plots\n" + filed),
      "");
  EXPECT_EQ(read_lot("PLOT1.W1"), told);
}

// A cost that was told holds for the right lot, also when the blend has been filed with the wrong one. Told
// by the pound, it is 60 times as much by the bushel.
TEST_F(blender, keeps_a_told_cost_when_a_filed_component_is_corrected) {
  // The wrong lot is filed at 2.25 a pound, shown as 2.25 x 60 = 135.00 by the bushel and turned
  // back to pounds. After the blend is called up again and the lot corrected, 2.2500 must still
  // stand there. The usual cost of ALF301.A26 is 2.05, so a cost looked up anew would show at
  // once.
  EXPECT_EQ(
      company.play("pass add it now | Y\npass at another cost\nopen BLEND\ngo IF:1\n"
                   "enter ALF301.A27 | 600\ngo UF:1\nenter 2.25\ngo U1:1\nenter B\nexpect UF:1 = 135.0000\n"
                   "go U1:1\nenter L\ngo IT:1\nenter PLOT1.W7\npress F10\n"
                   "expect IF:1 empty\npress F2\ngo IF:1\nenter ALF301.A26\nexpect UF:1 = 2.2500\n"
                   "press F10\n"),
      "");
  EXPECT_EQ(company.check(), "");
}

// Steps that type a wrong value, empty the field again and expect the usual value back. The text
// ends with a line break, so several of them can be strung together. The field must be on the page
// that is open, so callers click the right page first.
static std::string mistyped(const std::string& field, const std::string& wrong, const std::string& usual) {
  return "go " + field + "\nenter " + wrong + "\n" + emptied(field) + "expect " + field + " = " + usual +
         "\n";
}

// Clover came into the lot before some of it was blended with brome, though its date was mistyped.
TEST_F(blender, finds_the_same_seed_in_a_lot_when_its_date_is_put_right) {
  // Three blends whose order matters: alfalfa and clover go into one lot, and then some of that
  // lot is blended with brome. The argument is a set of steps put into the clover blend alone; an
  // empty one leaves its date as it is.
  const auto day = [](const std::string& date) {
    return on_the_tenth + "pass used at its former cost\npass Split this line | N\n" +
           blend("ALF301.A27 | 600", "PLOT1.W1") + blend("CLV12.C3 | 400", "PLOT1.W1", date) +
           blend("PLOT1.W1 | 500 | BRM40.B7 | 100", "PLOT1.V2");
  };
  // This company never had a wrong date. What its lots are told is the measure for the corrected
  // ones below.
  ASSERT_EQ(company.play(day("")), "");
  // One wrong date lies after the day on which the lot was used and one before it, since a mistake
  // in either direction could change the order in which the seed seems to have come.
  for (const char* wrong : {"15", "05"}) {
    // A new company for each wrong date starts with the same stock and numbers, so the clover
    // blend is B802 each time and nothing is left from the previous round.
    sample_company corrected("seed");
    ASSERT_EQ(corrected.play(day("go DA\nenter " + in_january(wrong)) +
                             "open BLEND\ngo PN\nenter B802\nexpect @ = Select:\n"
                             "go DA\nenter " +
                             in_january("10") + "press F10\nexpect IF:1 empty\n"),
              "");
    // Corrected and never mistaken must come to the same, whatever the blends were worth in
    // between. The wrong day is printed because both rounds fail on this line.
    EXPECT_EQ(told(corrected), told(company)) << wrong;
  }
}

// Clover alone makes no alfalfa, nor does it come in its bags.
TEST_F(blender, makes_what_is_left_when_the_first_component_is_deleted) {
  // Two bags of 50 pounds and 10 pounds of clover are 110 pounds, or 2.2 such bags. The finished
  // item, its unit and its quantity were all taken from the first component, so all three have to
  // follow when clover becomes the first: CLV12, pounds and 10.
  EXPECT_EQ(
      company.play("open BLEND\ngo IF:1\nenter ALF301.A26\ngo U1:1\nenter U\ngo QF:1\nenter 2\ngo IF:2\n"
                   "enter CLV12.C3\ngo QF:2\nenter 10\nexpect IT:1 = ALF301\nexpect QT:1 = 2.2\ngo IF:1\n"
                   "press Ctrl+Delete\nexpect IT:1 = CLV12\nexpect U2:1 = L\nexpect QT:1 = 10\n"),
      "");
  // What two lots got in bags stays in bags.
  EXPECT_EQ(
      company.play("pass add it now | Y\nopen BLEND\ngo IF:1\nenter ALF301.A26\ngo U1:1\nenter U\ngo QF:1\n"
                   "enter 2\ngo IF:2\nenter CLV12.C3 | 10\ngo IT:1\nenter PLOT1.F1 | 3\ngo IT:2\n"
                   "enter PLOT1.F2 | 1.4\ngo IF:1\npress Ctrl+Delete\nexpect QT:2 = 1.4\nexpect U2:1 = U\n"
                   "expect U2:2 = U\n"),
      "");
}

// 600 and 400 pounds of 1000, which were 1100.
TEST_F(blender, leaves_what_each_of_two_lots_got_when_a_component_is_corrected) {
  // The lots keep 600 and 400, so only their shares and costs move: 600 of 1100 is 54.55 %, and
  // 1100 pounds at 2.05 spread over the 1000 that came out cost 2.2550 each. In the second half a
  // typed 990 must also outlast a change of unit in a component.
  EXPECT_EQ(company.play("pass add it now | Y\nopen BLEND\ngo IF:1\nenter ALF301.A26 | 1000\ngo IT:1\n"
                         "enter PLOT1.F1 | 600\ngo IT:2\nenter PLOT1.F2 | 400\n" +
                         filed +
                         "go PN\nenter B801\nexpect @ = Select:\ngo QF:1\nenter 1100\nexpect QT:1 = 600\n"
                         "expect QT:2 = 400\nexpect PT:1 = 54.55\nexpect UT:2 = 2.2550\n"
                         // A lot of which somebody has told how much it got isn't all that there is.
                         "press F6\ngo IF:1\nenter ALF301.A26 | 1000\n"
                         "enter ALF301.A25 | 50\ngo QT:1\nenter 990\ngo U1:2\nenter K\nexpect QT:1 = 990\n"),
            "");
}

// 400 pounds would come out of 300.
TEST_F(blender, drops_no_component_for_want_of_its_name) {
  // The second line has a quantity but no variety. Filing must stop at that line and put the
  // cursor there, for if the line were dropped without a word, the finished lot would get pounds
  // that came from nowhere.
  EXPECT_EQ(company.play("pass add it now | Y\nopen BLEND\ngo IF:1\nenter ALF301.A26 | 300\ngo QF:2\n"
                         "enter 100\ngo IT:1\nenter PLOT1.F1\npress F10\nmessage Variety must be specified\n"
                         "answer\nexpect at IF:2\n"),
            "");
}

TEST_F(blender, leaves_a_component_where_it_lies_when_it_is_typed_again) {
  EXPECT_EQ(company.play("open BLEND\ngo IF:1\nenter CLV12.C3 | 40\nexpect FLO:1 = WH1\ngo IF:1\n"
                         "enter CLV12.C3\nexpect FLO:1 = WH1\n"),
            "");
}

// Lot A26 lies in WH1, WH2 and WH3, A27 only in WH2.
TEST_F(blender, takes_the_right_lot_from_where_it_lies) {
  // A place that was typed holds as long as the new lot lies there too. WH3 gives way to WH2
  // because ALF301.A27 isn't in WH3. WH2, typed for the clover, then stays for ALF301.A26, which
  // lies there as well, instead of going back to its usual place.
  EXPECT_EQ(company.play("open BLEND\ngo IF:1\nenter ALF301.A26 | 40\ngo FLO:1\nenter WH3\ngo IF:1\n"
                         "enter ALF301.A27\nexpect FLO:1 = WH2\ngo IF:1\nenter CLV12.C3\ngo FLO:1\n"
                         "enter WH2\ngo IF:1\nenter ALF301.A26\nexpect FLO:1 = WH2\n"),
            "");
}

// Twenty bags of 25 pounds out of the lot that comes in 50 pounds, treated for 25.00, into another new lot.
TEST_F(blender, keeps_what_was_told_while_a_wrong_lot_or_item_stood_there) {
  // Expected twice: right after the lot is changed in a new blend, and again when it is changed
  // back in the filed one. Both ways of correcting must keep the package and the count.
  const std::string held = "expect FP:1 = 25LB BAG\nexpect QF:1 = 20\n";
  // Each wrong entry is replaced after something has been typed beside it. The 20 bags of 25
  // pounds stay with the other lot, the 25.00 passes from FRT to TREAT, and WH7 from one finished
  // lot to the next. After filing, the 91 typed on the Analysis page must likewise outlast the
  // change of lot.
  EXPECT_EQ(company.play("pass add it now | Y\npass at another cost\nopen BLEND\ngo IF:1\n"
                         "enter ALF301.A25 | 20\ngo U1:1\nenter U | 25LB BAG\ngo QF:1\nenter 20\ngo IF:1\n"
                         "enter ALF301.A26\n" +
                         held +
                         "go IF:2\nenter FRT | 1\ngo UF:2\nenter 25\ngo IF:2\nenter TREAT\n"
                         "expect UF:2 = 25.0000\ngo IT:1\nenter PLOT1.X2\ngo TLO:1\nenter WH7\ngo IT:1\n"
                         "enter PLOT1.X1\nexpect TLO:1 = WH7\n" +
                         filed +
                         "go PN\nenter B801\nexpect @ = Select:\nclick Analysis\ngo RF:1\nenter 91\n"
                         "click Blend\ngo IF:1\nenter ALF301.A25\nexpect RF:1 = 91.00\nexpect NF:1 = 8.30\n" +
                         held),
            "");
}

// 300 bags go in, but it comes out in bulk, whatever it is.
TEST_F(blender, keeps_the_unit_that_was_told_when_the_finished_seed_was_the_wrong_one) {
  // 300 bags of 50 pounds are 15000 pounds. Pounds were typed for the finished seed while a clover
  // lot stood there by mistake, so naming the right lot mustn't bring back the bags in which the
  // component was counted.
  EXPECT_EQ(
      company.play("pass already has a Quantity\npass exceed | Y\nopen BLEND\ngo IF:1\n"
                   "enter ALF301.A26 | 300\ngo U1:1\nenter U\ngo IT:1\nenter CLV12.C1\ngo U2:1\nenter L\n"
                   "expect QT:1 = 15000\ngo IT:1\nenter PLOT1.P1\nexpect U2:1 = L\n"
                   "expect QT:1 = 15000\n"),
      "");
}

// Only the first one was brought to another place, when both stood there.
TEST_F(blender, leaves_a_further_finished_lot_where_it_lies_when_its_quantity_is_put_right) {
  // The second lot has an empty place when the first is moved to WH2. Neither a new quantity nor a
  // new name for that second lot may copy WH2 to it. A line that is added afterwards has nothing
  // of its own yet and does take WH2.
  EXPECT_EQ(company.play("pass add it now | Y\nopen BLEND\ngo IF:1\nenter CLV12.C3 | 400\ngo IT:1\n"
                         "enter PLOT1.X1 | 200\ngo IT:2\nenter PLOT1.X2 | 180\nexpect TLO:2 empty\n"
                         "go TLO:1\nenter WH2\ngo QT:2\nenter 150\nexpect TLO:2 empty\ngo IT:2\n"
                         "enter PLOT1.X3\nexpect TLO:2 empty\ngo IT:3\nenter PLOT1.X4\nexpect TLO:3 = WH2\n"),
            "");
}

// A bag was meant, not seed: it has nothing pure in it. What isn't told by pure live seed like the line above
// it stays so when its variety is put right.
TEST_F(blender, counts_no_bag_as_pure_live_seed) {
  // A new line takes the mark in FS from the line above. The bag loses it, and gets it back when a
  // seed lot takes its place, because nobody had removed it. After Backspace somebody has, so the
  // next variety must not bring the mark back.
  EXPECT_EQ(
      company.play("open BLEND\ngo IF:1\nenter CLV12.C3 | 40\ngo FS:1\ntype X\ngo IF:2\nenter ALF301.A25\n"
                   "expect FS:2 = X\ngo IF:2\nenter BAG50.24\nexpect FS:2 empty\ngo IF:2\n"
                   "enter ALF301.A25\nexpect FS:2 = X\ngo FS:2\npress Backspace\ngo IF:2\n"
                   "enter INDIAN.G1\nexpect FS:2 empty\n"),
      "");
}

// Of ALF301.A27 that is 2.0514 for a pound of bulk, or 2.2501 back.
TEST_F(blender, shows_a_cost_for_pure_live_seed_as_it_was_told) {
  EXPECT_EQ(company.play("pass add it now | Y\npass taken at another cost\nopen BLEND\ngo IF:1\n"
                         "enter ALF301.A27\ngo FS:1\ngo QF:1\nenter 500\ngo UF:1\nenter 2.25\ngo IT:1\n"
                         "enter PLOT1.Z1\n" +
                         filed + "go PN\nenter B801\nexpect UF:1 = 2.2500\n"),
            "");
}

// 600 pounds at 2.25 went in, before they were counted as pure live seed and their lot was corrected.
TEST_F(blender, takes_as_much_of_the_right_lot_however_it_is_counted) {
  // Of ALF301.A27 a share of 0.60536 counts, so 600 pounds become 363.216 and 2.25 becomes 3.7168;
  // the worth stays 1350. For ALF301.A26 the share is 0.92535, which gives 555.21 and 2.4315. Both
  // are worked out from the 600 pounds and 2.25 that were typed, not from the rounded figures, so
  // removing the mark brings exactly these back.
  EXPECT_EQ(company.play("pass Split this line | N\nopen BLEND\ngo IF:1\nenter ALF301.A27 | 600\ngo UF:1\n"
                         "enter 2.25\ngo FS:1\ntype X\nexpect QF:1 = 363.216\nexpect UF:1 = 3.7168\ngo IF:1\n"
                         "enter ALF301.A26\nexpect QF:1 = 555.21\nexpect UF:1 = 2.4315\n"
                         "go FS:1\npress Backspace\nexpect QF:1 = 600\nexpect UF:1 = 2.2500\n"
                         // Told as pure live seed it is as much of that.
                         "go FS:1\ntype X\ngo QF:1\nenter 100\ngo IF:1\nenter ALF301.A27\n"
                         "expect QF:1 = 100\n"),
            "");
}

// 600 pounds of the right lot went in, of which 98 % are pure and 93 % of these alive.
TEST_F(blender, takes_what_was_weighed_however_pure_it_turns_out_to_be) {
  // 600 x 0.98 x 0.93 is 546.84. The 98 was typed on the Analysis page and so goes over to the
  // right lot; with the 99.50 that ALF301.A26 usually has it would be 555.21. The finished
  // quantity is the weight itself and stays 600.
  EXPECT_EQ(company.play("open BLEND\ngo IF:1\nenter ALF301.A25 | 600\ngo FS:1\ntype X\nclick Analysis\n"
                         "go RF:1\nenter 98\nclick Blend\ngo IF:1\nenter ALF301.A26\n"
                         "expect QF:1 = 546.84\nexpect QT:1 = 600\n"),
            "");
}

// 95 % and 5 % of 200 bags, whichever is told first. How many come of them in the end changes nothing of what
// went in.
TEST_F(blender, shares_out_the_quantity_that_is_told_first) {
  // Before any quantity is known, the finished 200 bags give the components theirs: 190 and 10.
  // Once these are known, 198 only lowers the yield to 99 %. The second run tells the same things
  // in another order and must end alike. In the filed blend 300 counts as a correction and gives
  // 270 and 30, while 295 after it leaves the 270 alone.
  EXPECT_EQ(
      company.play(
          "pass add it now | Y\nopen BLEND\ngo IF:1\nenter CRN4210.4210-F\ngo PF:1\nenter 95\ngo IF:2\n"
          "enter CRN4210.4210-R\ngo PF:2\nenter 5\ngo IT:1\nenter CRN4210.M1 | 200\nexpect QF:1 = 190\n"
          "expect QF:2 = 10\nexpect RT:1 = 99.80\ngo QT:1\nenter 198\nexpect QF:1 = 190\nexpect PT:1 = "
          "99.00\n"
          "press F6\npass Abandon | Y\ngo IF:1\nenter CRN4210.4210-F\ngo IT:1\nenter CRN4210.M1 | 200\n"
          "go PF:1\nenter 95\ngo IF:2\nenter CRN4210.4210-R\ngo PF:2\nenter 5\nexpect QF:1 = 190\n"
          "expect QF:2 = 10\nexpect QT:1 = 200\nexpect PT:1 = 100.00\nexpect RT:1 = 99.80\n"
          "go PF:1\nenter 90\ngo PF:2\nenter 10\nexpect QF:1 = 180\nexpect QF:2 = 20\nexpect QT:1 = 200\n" +
          filed +
          // 300 were meant. Five bags less are what was lost.
          "press F2\nexpect @ = Select:\ngo QT:1\nenter 300\nexpect QF:1 = 270\nexpect QF:2 = 30\ngo QT:1\n"
          "enter 295\nexpect QF:1 = 270\n"),
      "");
}

// Bags of 80,000 seeds, of which a pound has 1580, 1490 or, in the new lot, 1600.
TEST_F(blender, makes_as_many_bags_or_bushels_as_go_in) {
  // Ten bags weigh 800,000 / 1580 = 506.3291 pounds and five weigh 400,000 / 1490 = 268.4564,
  // together 774.7855, which is 15.4957 bags of 50 pounds. Between bags told by seeds no weight is
  // needed: 15 of 80,000 are 30 of 40,000 at half the cost. Wheat and rye are added as bushels,
  // too, so the share is 10 / 15 = 66.67 %, not the 68.18 % it would be by weight.
  EXPECT_EQ(company.play("pass add it now | Y\nopen BLEND\ngo IF:1\nenter CRN4210.4210-F | 10\n"
                         "enter CRN4210.4210-R | 5\nexpect PF:1 = 66.67\ngo IT:1\nenter CRN4210.M1\n"
                         "expect QT:1 = 15\nexpect PT:1 = 100.00\nexpect UT:1 = 115.0000\n"
                         // What comes out in pounds weighs what went in.
                         "go U2:1\nenter L\nexpect QT:1 = 774.7855\ngo U2:1\nenter U\nexpect QT:1 = 15\n"
                         "go TP:1\nenter 50LB BAG\nexpect QT:1 = 15.4957\ngo TP:1\nenter 40M BAG\n"
                         "expect QT:1 = 30\nexpect UT:1 = 57.5000\ngo TP:1\nenter 80M BAG\n"
                         "expect QT:1 = 15\n" +
                         filed +
                         "press F9\nopen LOT\nenter CRN4210.M1\nexpect ONHAND = 15.0000\n"
                         // A bushel of rye has 56 pounds, one of wheat 60.
                         "press F9\nopen BLEND\ngo IF:1\nenter WHT88.W2 | 10 | RYE7.R9 | 5\ngo IT:1\n"
                         "enter WHT88.M1\nexpect PF:1 = 66.67\nexpect QT:1 = 15\n"),
            "");
  EXPECT_EQ(company.check(), "");
}

// Bushels were typed first.
TEST_F(blender, keeps_a_new_lot_in_the_unit_of_its_line_when_that_is_put_right) {
  // The finished line first took bushels from the component and then had pounds typed over them.
  // The new lot must be filed with the latter: 600 bushels would have been 36,000 pounds.
  EXPECT_EQ(
      company.play("pass add it now | Y\nopen BLEND\ngo IF:1\nenter ALF301.A26 | 600\ngo U1:1\nenter B\n"
                   "go IT:1\nenter PLOT1.F1\ngo U1:1\nenter L\ngo U2:1\nenter L\n" +
                   filed + "press F9\nopen LOT\nenter PLOT1.F1\nexpect UNIT = L\nexpect ONHAND = 600.0000\n"),
      "");
  EXPECT_EQ(company.check(), "");
}

// Ten bushels were filed for ten pounds. Once others have taken some of a lot, it stays as it is counted.
TEST_F(blender, keeps_a_filled_lot_in_the_right_unit_until_others_have_taken_seed) {
  // Both the component and the finished lot get the same unit. There is no line break at the end,
  // so whoever uses it adds one.
  const auto unit = [](const std::string& typed) {
    return "go U1:1\nenter " + typed + "\ngo U2:1\nenter " + typed;
  };
  const auto find = [](const std::string& number) { return "go PN\nenter " + number + '\n'; };
  // The expected unit ends the line, so further expectations may be passed along with it after a
  // line break, as is done for the first lot below.
  const auto lot = [](const std::string& number, const std::string& told) {
    return "open LOT\nenter PLOT1." + number + "\nexpect UNIT = " + told + "\npress F9\n";
  };
  std::string steps = "pass add it now | Y\npass more of PLOT1.F2 than has come\nopen BLEND\n";
  // The blends are given the names of their lots as numbers, so that each can be found again below
  // by the same name. Both are filed with ten bushels.
  for (const std::string number : {"F1", "F2"})
    steps += find(number) + "go IF:1\nenter ALF301.A26 | 10\n" + unit("B") + "\ngo IT:1\nenter PLOT1." +
             number + '\n' + filed;
  // One bushel is taken out of the second lot before it is corrected. Nothing else differs between
  // the two, so this alone must account for what happens to their units.
  steps += "go IF:1\nenter PLOT1.F2 | 1\ngo IT:1\nenter PLOT1.F3\n" + filed;
  for (const std::string number : {"F1", "F2"})
    steps += find(number) + "expect @ = Select:\n" + unit("L") + '\n' + filed;
  // The first lot turns to pounds, with 10 on hand at 2.05 each. The second stays in bushels
  // because another blend has counted on them; ten pounds are also less than the bushel already
  // taken, hence the message that is passed over above.
  EXPECT_EQ(company.play(steps + "press F9\n" +
                         lot("F1", "L\nexpect ONHAND = 10.0000\nexpect COST = 2.0500") + lot("F2", "B")),
            "");
  EXPECT_EQ(company.check(), "");
}

// 700 and 300 pounds of the blend would have been as many bushels.
TEST_F(blender, counts_all_finished_lots_in_the_right_unit_when_one_was_mistyped) {
  const std::string lots = "go IT:1\nenter PLOT1.F1 | 700 | PLOT1.F2 | 300\n",
                    right = "expect U2:1 = L\nexpect U2:2 = L\nexpect PT:1 = 70.00\nexpect PT:2 = 30.00\n";
  // The mistake is made in two ways: first in the component, from which both finished lines took
  // their bushels, and then in the first finished line, which the second one followed. Correcting
  // it where it was made must put both lines right and keep 700 and 300 as they were typed.
  EXPECT_EQ(company.play("pass add it now | Y\nopen BLEND\ngo IF:1\nenter ALF301.A26 | 1000\ngo U1:1\n"
                         "enter B\n" +
                         lots + "expect U2:2 = B\ngo U1:1\nenter L\n" + right + filed +
                         "go IF:1\nenter ALF301.A26 | 1000\ngo IT:1\nenter PLOT1.F3 | 700\ngo U2:1\nenter B\n"
                         "go IT:2\nenter PLOT1.F4 | 300\ngo U2:1\nenter L\n" +
                         right + filed + "press F9\nopen LOT\nenter PLOT1.F4\nexpect UNIT = L\n"),
            "");
}

// 460 pounds fill ten bags, and a thousand twenty. Somebody has counted 22 of them.
TEST_F(blender, takes_as_many_bags_as_the_right_quantity_fills) {
  // Bags are rounded up: 460 / 50 is 9.2 and needs ten. The number follows the quantity only until
  // somebody types one. At 1200 pounds 24 would be needed, but the 22 that were counted stay.
  EXPECT_EQ(company.play("pass prohibited\nopen BLEND\ngo IF:1\n"
                         "enter ALF301.A26 | 60 | CLV12.C3 | 400 | BAG50.24\nclick Packaging\n"
                         "expect QF:3 = 10\ngo QF:1\nenter 600\nexpect QF:3 = 20\ngo QF:3\nenter 22\n"
                         "go QF:1\nenter 800\nexpect QF:3 = 22\n"),
            "");
}

// 980 pounds were weighed. Of 700 and 400 pounds more must have come out than that.
TEST_F(blender, makes_what_was_weighed_when_a_component_turns_out_to_be_more) {
  // 980 of 1000 pounds is a yield of 98 %. When 1100 go in, the finished quantity follows them for
  // the time being, but the 980 isn't forgotten: it is back as soon as the component is put right
  // again.
  EXPECT_EQ(company.play("pass prohibited\npass Split this line | N\nopen BLEND\ngo IF:1\n"
                         "enter ALF301.A26 | 60 | CLV12.C3 | 400\ngo QT:1\nenter 980\ngo QF:1\nenter "
                         "600\nexpect QT:1 = 980\nexpect PT:1 = 98.00\n"
                         "go QF:1\nenter 700\nexpect QT:1 = 1100\ngo QF:1\nenter 600\nexpect QT:1 = 980\n"),
            "");
}

// Rye comes by the bushel, alfalfa doesn't.
TEST_F(blender, makes_what_the_right_first_component_is) {
  // What was only taken from the rye follows the new first component, namely the item and the
  // unit, while the number 470 stays. A finished item that was typed stays as well, but its unit
  // still follows, also on a second line: 300 of 470 is 63.83 %.
  EXPECT_EQ(
      company.play("pass prohibited\nopen BLEND\ngo IF:1\nenter RYE7.R9 | 470\nexpect IT:1 = RYE7\n"
                   "go IF:1\nenter ALF301.A25\nexpect IT:1 = ALF301\nexpect QT:1 = 470\nexpect U2:1 = L\n"
                   "expect UT:1 = 1.6000\npress F6\ngo IF:1\nenter RYE7.R9 | 470\ngo IT:1\n"
                   "enter PLOT1\ngo IF:1\nenter ALF301.A25\nexpect IT:1 = PLOT1\nexpect U2:1 = L\n"
                   "press F6\ngo IF:1\nenter RYE7.R9 | 470\ngo IT:1\nenter PLOT1 | 300 | PLOT1 | 170\n"
                   "expect U2:2 = B\ngo IF:1\nenter ALF301.A25\nexpect PT:1 = 63.83\nexpect U2:2 = L\n"),
      "");
}

TEST_F(blender, tells_that_a_filed_blend_keeps_its_lines_whatever_it_is_called) {
  // A blend filed with FL 5 under a name can later be called up by typing that name, and then
  // brings its lines along. The two made here have different species, so it shows whose lines
  // stand on the screen.
  const auto is_template = [](const std::string& name, const std::string& lines) {
    return "go FL\nenter 5\ngo BN\nenter " + name + "\ngo IF:1\nenter " + lines + "\ngo IT:1\nenter PLOT1\n" +
           filed;
  };
  // What must happen whenever a filed blend is given the name of such a stored one: a message, the
  // new name accepted, and the blend's own lot still in the first line instead of the brome.
  const std::string told =
      "message lines stay as they are. QUAIL\nanswer\nexpect BN = QUAIL\n"
      "expect IF:1 = ALF301.A26\n";
  // The name is reached by typing it and by picking it from the list that * opens; both ways must
  // end alike. SMITH belongs to no stored blend, so it is simply accepted without a message.
  EXPECT_EQ(
      company.play("pass Blend Name\npass prohibited\npass add it now | Y\nopen BLEND\n" +
                   is_template("DEER", "ALF301 | 60") + is_template("QUAIL", "BRM40 | 30") +
                   "go BN\nenter DEER\ngo IF:1\nenter ALF301.A26\ngo IT:1\nenter PLOT1.Z1\npress F11\n"
                   "expect @ = Select:\ngo BN\nenter DEER, SMITH\nexpect BN = DEER, SMITH\ngo BN\n"
                   "enter QUAIL\n" +
                   told + "go BN\nenter SMITH\nexpect BN = SMITH\ngo BN\ntype *\npress Down Enter\n" + told),
      "");
}

TEST_F(blender, follows_another_package_and_no_other_place) {
  // Moving the seed to another place mustn't be taken for a change of package, so quantity and
  // cost stay. A package half the size doubles 60 bags to 120 and halves 102.50 to 51.25, which
  // leaves the worth at 6150. The old size has to be remembered while the field is empty, or there
  // would be nothing to convert from.
  EXPECT_EQ(company.play("pass prohibited\nopen BLEND\ngo IF:1\nenter ALF301.A26 | 60\ngo U1:1\nenter U\n"
                         "expect UF:1 = 102.5000\ngo FLO:1\nenter WH2\ngo FLO:1\nenter WH3\n"
                         "expect QF:1 = 60\nexpect UF:1 = 102.5000\n"
                         // Half as large a bag, also when the wrong one was emptied before
                         "go FP:1\npress Ctrl+A Delete Enter\ngo FP:1\nenter 25LB\nexpect QF:1 = 120\n"
                         "expect UF:1 = 51.2500\nexpect PT:1 = 100.00\n"),
            "");
}

TEST_F(blender, follows_when_a_line_is_deleted_or_copied_and_keeps_thirds_whole) {
  // Kept shares must be exact thirds: with the 33.33 that is shown, 1000 pounds in one line would
  // make 999.9 or so in another. Without the clover, 2000 pounds remain in halves. Copying the
  // finished line of 3000 doubles the whole to 6000, so each component goes up to 2000, and
  // deleting the copy brings back 1000. The bag at the end gets no share at all.
  EXPECT_EQ(company.play(R"(pass prohibited
open BLEND
go IF:1
enter ALF301.A26 | 100
go IF:2
enter CLV12.C3 | 100
go IF:3
enter BRM40.B7 | 100
go LP
type X
go QF:2
enter 1000
expect QF:1 = 1000
go IT:1
enter PLOT1 | 3000
expect QF:1 = 1000
go IF:2
press Ctrl+Delete
expect IF:2 = BRM40.B7
expect PF:1 = 50.00
expect QT:1 = 2000
expect UT:1 = 2.2650
go QF:2
press Ctrl+R
expect QF:3 = 1000
expect QT:1 = 3000
expect PF:1 = 33.33
go IT:1
press Ctrl+R
expect QF:1 = 2000
go IT:1
press Ctrl+Delete
expect QF:1 = 1000
go IF:3
enter BAG50.24
expect PF:3 empty
expect PF:1 = 50.00)"),
            "");
}

TEST_F(blender, keeps_shares_that_are_told_before_any_quantity) {
  // Shares have to be filed even where no quantity goes with them. When the name brings them back,
  // 600 pounds at 60 % make a whole of 1000 and 400 for the other line. From then on quantities
  // lead: 600 typed in the second line makes both shares 50 %.
  EXPECT_EQ(
      company.play("open BLEND\ngo FL\nenter 5\ngo BN\nenter DEER\ngo IF:1\nenter ALF301\ngo IF:2\n"
                   "enter CLV12\ngo PF:1\nenter 60\ngo PF:2\nenter 40\ngo IT:1\nenter PLOT1\n" +
                   filed +
                   "go BN\nenter DEER\ngo IF:1\nenter ALF301.A26\nexpect PF:1 = 60.00\ngo QF:1\nenter 600\n"
                   "expect QF:2 = 400\nexpect QT:1 = 1000\ngo QF:2\nenter 600\nexpect PF:1 = 50.00\n"),
      "");
}

TEST_F(blender, makes_as_much_as_was_told_when_its_unit_is_put_right) {
  // 1000 bags of 25 pounds are 25,000 pounds, of which 60 % are 15,000. When the unit becomes
  // pounds the typed number 1000 stays, and the components are worked out again from it, so that
  // 600 go in.
  EXPECT_EQ(company.play("pass add it now | Y\nopen BLEND\ngo IF:1\nenter ALF301.A26\ngo PF:1\nenter 60\n"
                         "go IF:2\nenter CLV12.C3\ngo PF:2\nenter 40\ngo IT:1\nenter PLOT1.D1\ngo U2:1\n"
                         "enter U | 25LB BAG\ngo QT:1\nenter 1000\nexpect QF:1 = 15000\ngo U2:1\nenter L\n"
                         "expect QT:1 = 1000\nexpect QF:1 = 600\n"),
            "");
}

// It is less than 0.01 % of the blend.
TEST_F(blender, leaves_the_others_alone_when_a_little_is_added_to_kept_shares) {
  // Half a pound of 20000.5 is 0.0025 %, which is shown as 0.00. With LP marked a typed quantity
  // otherwise settles the whole by its share, as 50 pounds at 20 % do above. A share this small
  // can't be used for that and mustn't move the other lines.
  EXPECT_EQ(company.play("pass prohibited\nopen BLEND\ngo IF:1\nenter ALF301.A26 | 12000 | BRM40.B7 | 8000\n"
                         "go LP\ntype X\ngo IF:3\nenter CLV12.C3 | 0.5\n"
                         "expect QF:1 = 12000\nexpect QF:2 = 8000\nexpect QT:1 = 20000.5\n"),
            "");
}

TEST_F(blender, follows_when_acres_or_the_customer_are_corrected) {
  // The first time, the quantities are taken as amounts for one acre: 2.5 x 4 is 10 and 1 x 4 is
  // 4. After that only the ratio of new to old acres counts, so 40 for 4 makes ten times as much
  // and 20 for 40 half. An N leaves the quantities but still accepts the acres, so the last step
  // halves 50 to 25.
  EXPECT_EQ(
      company.play("open BLEND\ngo AC\nenter 3\n"  // of nothing yet
                   "go IF:1\nenter ALF301.A26 | 2.5\nenter CLV12.C3 | 1\ngo AC\nenter 4\n"
                   "message Multiply\nanswer Y\nexpect QF:1 = 10\nexpect QT:1 = 14\ngo AC\nenter 40\n"
                   "message Multiply\nanswer Y\nexpect QF:1 = 100\nexpect QF:2 = 40\nexpect QT:1 = 140\n"
                   "go NA\nenter SANDHILL\nexpect ST = KS\ngo NA\nenter RUSK\nexpect ST = NE\n"
                   "go FL\nenter 3\ngo IT:1\nenter PLOT1\npress F11\nexpect @ = Select:\ngo AC\nenter 20\n"
                   "message Multiply\nanswer Y\nexpect QF:1 = 50\nexpect QF:2 = 20\n"
                   // It was for 40 acres, after all
                   "go AC\nenter 40\nmessage Multiply\nanswer N\ngo AC\nenter 20\nmessage Multiply\n"
                   "answer Y\nexpect QF:1 = 25\n"),
      "");
}

// Its postings would go, though it posts nothing from now on.
TEST_F(blender, asks_before_a_blend_of_a_closed_month_becomes_unfinished) {
  ASSERT_EQ(company.play(one_blend), "");
  // Moves the period to 2040, so the date of the blend filed just before lies outside it. The
  // company is closed again before the next script is played.
  ASSERT_TRUE(set_period(company.open(), date_text_to_day("01012040"), 0));
  company.close();
  // Only FL is changed. The blend is an ordinary filed one until then, so the question has to be
  // asked because of what it posted before, even though the date itself isn't touched.
  EXPECT_EQ(company.play("open BLEND\ngo PN\nenter B801\ngo FL\nenter 3\npress F10\n"
                         "message Original document date is outside current period\nanswer N\n"),
            "");
}

TEST_F(blender, takes_date_and_customer_from_a_sales_order_and_tells_times_of_day) {
  // Two orders are needed, one for each customer, to tell what came from an order from what was
  // typed. A customer taken from an order goes when the order is emptied, but RUSK, typed by hand,
  // outlasts a change of order, though the date still follows. Emptying RUSK brings in the
  // customer of the order. As for times, 930 to 1330 is read as A930 to P130, four hours.
  EXPECT_EQ(company.play("pass Customer has Prebuy\npass Calculate a discount | N\npass Abandon | Y\n"
                         "open KO\nenter LINDEN\ngo SD\nenter 01152027\ngo OQ\nenter 100 | CRN4210\n"
                         "press F10\nexpect NA empty\nenter RUSK\ngo OQ\nenter 100 | CRN4210\n"
                         "press F10\nexpect NA empty\npress F9\n"
                         "open BLEND\ngo KO\nenter 26002\nexpect NA = RUSK\n"
                         "go KO\nenter 9999\nmessage Sales order not found\nanswer\n"
                         "go KO\npress Ctrl+A\nenter 26001\nexpect NA = LINDEN\nexpect SH = 01152027\n"
                         // The blend is for no order, and for nobody
                         "go KO\npress Ctrl+A Backspace Enter\nexpect NA empty\nexpect SH empty\n"
                         "press F9\nopen PROCESS\nclick Work\ngo KO\nenter 26001\nexpect NA = LINDEN\n"
                         "go KO\npress Ctrl+A Backspace Enter\nexpect NA empty\npress F9\nopen BLEND\n"
                         // A customer who was typed isn't the wrong order's
                         "go NA\nenter RUSK\ngo KO\nenter 26002\ngo KO\npress Ctrl+A\n"
                         "enter 26001\nexpect NA = RUSK\nexpect ST = NE\nexpect SH = 01152027\n"
                         "go NA\npress Ctrl+A Backspace Enter\nexpect NA = LINDEN\n"
                         "click Work\ngo STM:1\nenter 930 | 1330\nexpect STM:1 = A930\nexpect ETM:1 = P130\n"
                         "expect ELT:1 = 4.00\ngo DN:1\nenter 430\nexpect ELT:1 empty\ngo STM:2\nenter "
                         "999\nmessage no time of day\nanswer\n"),
            "");
}

// Six hundred pounds loose and eight bags of fifty. The lot is tested once, and its weeds are counted once.
TEST_F(blender, fills_one_lot_with_bags_and_in_bulk) {
  const std::string steps =
                        "pass add it now | Y\npass Quantity on Hand\npass prohibited\npass exceeds 3 | Y\n",
                    find = "open BLEND\ngo PN\nenter B801\nexpect @ = Select:\n";
  // Leaves the blend screen first and the lot screen last, so it fits between two steps that open
  // the blend again. The empty second PURE and GERM matter most: two finished lines fill the lot,
  // but it must have only one test.
  const auto lot_has = [](const char* stock) {
    return std::string("press F9\nopen LOT\nenter PLOT1.Z9\nexpect ONHAND = ") + stock +
           "\nexpect COST = 2.2650\nexpect PURE:2 empty\nexpect GERM:2 empty\nexpect WEEDQTY:1 = 18\npress "
           "F9\n";
  };
  // Eight bags of 50 are 400 of the 1000 pounds, or 40 %, and one costs 50 x 2.2650 = 113.25.
  // Filing the blend again with another description must leave stock, cost and weeds as they were
  // and not add them a second time. Voiding it takes away the stock, the test and the weeds
  // together.
  EXPECT_EQ(company.play(steps +
                         "open BLEND\ngo IF:1\nenter ALF301.A26 | 500 | BRM40.B7 | 500\n"
                         "go IT:1\nenter PLOT1.Z9 | 600 | PLOT1.Z9 | 400\ngo U2:2\nenter U\nenter 50LB BAG\n"
                         "go QT:2\nenter 8\nexpect PT:2 = 40.00\nexpect UT:2 = 113.2500\n" +
                         filed + lot_has("1000.0000") + find + "go DE\nenter Again\n" + filed +
                         lot_has("1000.0000") + find + undone("V") +
                         "press F9\nopen LOT\nenter PLOT1.Z9\nexpect ONHAND empty\nexpect PURE:1 empty\n"
                         "expect WEEDQTY:1 empty\n"),
            "");
  EXPECT_EQ(company.check(), "");
}

TEST_F(blender, finishes_a_sheet_later_in_other_bags) {
  // Here the 40 bags were worked out from 1000 pounds and not typed, so twice the size makes 20.
  // Emptying FL turns the sheet into a finished blend, and only then is the lot looked at: it
  // counts pounds, so 20 bags at 102.50 are 1000 pounds at 2.05.
  EXPECT_EQ(
      company.play("pass add it now | Y\nopen BLEND\ngo FL\nenter 3\ngo IF:1\nenter ALF301.A26 | 1000\n"
                   "go IT:1\nenter PLOT1.U1\ngo U2:1\nenter U\nenter 25LB BAG\nexpect QT:1 = 40\n" +
                   filed +
                   "go PN\nenter B801\nexpect QT:1 = 40\ngo TP:1\npress Ctrl+A\nenter 50LB BAG\n"
                   "expect QT:1 = 20\ngo FL\npress Backspace\npress Enter\nexpect UT:1 = 102.5000\n" +
                   filed +
                   "press F9\nopen LOT\nenter PLOT1.U1\nexpect ONHAND = 1000.0000\nexpect COST = 2.0500\n"),
      "");
  EXPECT_EQ(company.check(), "");
}

// 20 bags of 50 pounds of alfalfa become 40 of a blend that comes in 25 pounds.
TEST_F(blender, fills_the_bags_of_the_finished_lot) {
  // The component's package of 50 pounds isn't passed on, because the lot made has 25 pounds as
  // its own. 1000 / 25 gives 40 bags at 25 x 1.60 = 40.00. When the component turns out to be in
  // pounds, the finished package still has to be the one of its lot.
  EXPECT_EQ(
      company.play(
          "pass add it now | Y\nopen BLEND\ngo IF:1\nenter ALF301.A25 | 1000\ngo U1:1\nenter U | 50LB BAG\n"
          "expect QF:1 = 20\ngo IT:1\nenter PLOT1.F1\nexpect QT:1 = 40\nexpect UT:1 = 40.0000\n"
          // They were pounds, after all.
          "go U1:1\nenter L\ngo QF:1\nenter 1000\nexpect TP:1 = 25LB BAG\n"),
      "");
}

TEST_F(blender, packs_as_many_bags_as_were_counted_when_their_size_is_put_right) {
  // Someone typed the 40 here, so it stays when the size is corrected and the yield changes
  // instead: 40 x 50 is 200 % of 1000 pounds, and 40 x 25 is 100 %. A number that was worked out
  // would have become 80.
  EXPECT_EQ(company.play("open BLEND\ngo IF:1\nenter ALF301.A25 | 1000\ngo IT:1\nenter PLOT1\ngo U2:1\n"
                         "enter U | 50LB BAG\ngo QT:1\nenter 40\nexpect PT:1 = 200.00\ngo TP:1\n"
                         "press Ctrl+A\nenter 25LB BAG\nexpect QT:1 = 40\nexpect PT:1 = 100.00\n"),
            "");
}

TEST_F(blender, enters_a_planned_blend_in_the_journal_on_the_day_of_its_start) {
  const std::string day = in_january("05");
  // The blend's own date is emptied on purpose, so that the journal has only the day of the start
  // to go by. The day already ends with a line break, which is why nothing separates it from the
  // next step.
  EXPECT_EQ(
      company.play("open BLEND\ngo FL\nenter 3\ngo SD\nenter " + day + "go DA\npress Ctrl+A Delete Enter\n" +
                   "go IF:1\nenter ALF301 | 1000\ngo IT:1\nenter PLOT1\npress F11\nexpect @ = Select:\n"
                   "press Shift+F7\nexpect DT = " +
                   day),
      "");
}

// They are changed here all the same.
TEST_F(blender, shows_blends_among_processing_sheets_to_one_firm) {
  become("DALVERSTONE");
  // The blend made second is called up on the PROCESS screen, where its corrected quantity of 120
  // must show. Deleting it there is refused with a message, while the same blend was changed and
  // filed on the blend screen just before.
  EXPECT_EQ(company.play(
                one_blend + "go IF:1\nenter ALF301.A25 | 100 | ALF301.A26 | 100\ngo IT:1\nenter ALF301.F2\n" +
                filed + "go PN\nenter B802\nexpect @ = Select:\nexpect MB = B\ngo QF:1\nenter 120\n" + filed +
                "press F9\nopen PROCESS\ngo PN\nenter B802\nexpect @ = Select:\nexpect QF:1 = 120\npress F8\n"
                "message with the process screen\nanswer\ngo PN\nenter B801\nexpect IF:1 = ALF301.A26\n"),
            "");
}

// Each station blends, changes, voids and deletes by chance, all out of two lots into a third, by one bill.
// Without these blends lots and bill are what they were.
TEST_F(blender, leaves_lots_as_they_were_when_three_stations_have_taken_all_back) {
  // The bill that the stations work by is filed beforehand. Its first attempt without a name is
  // refused, which the script answers before going on.
  ASSERT_EQ(
      company.play("open BLEND\ngo FL\nenter B\nmessage Blend Name\nanswer\ngo IF:1\nenter ALF301 | 5000\n"
                   "go IF:2\nenter CLV12 | 5000\ngo IT:1\nenter PLOT1\n" +
                   filed),
      "");
  work_and_take_all_back(company, seed_blending);
  const auto lot_is = [](const char* lot, const char* stock, const char* cost) {
    return std::string("open LOT\nenter ") + lot + "\nexpect ONHAND = " + stock + "\nexpect COST = " + cost +
           "\npress F9\n";
  };
  // Stock, cost and the quantities of the bill are all compared with their first values. A cost
  // that had been averaged in and not taken out exactly would show here even if the pounds were
  // right.
  EXPECT_EQ(
      company.play(lot_is("ALF301.A26", "28500.0000", "2.0500") + lot_is("PLOT1.P1", "1875.0000", "1.2400") +
                   "open BLEND\ngo PN\nenter B801\nexpect QF:1 = 5000\nexpect QF:2 = 5000\n"),
      "");
  EXPECT_EQ(company.check(), "");
}

TEST_F(blender, lets_each_finished_lot_cost_the_same_when_it_is_another_one) {
  EXPECT_EQ(company.play("pass add it now | Y\nopen BLEND\ngo IF:1\nenter ALF301.A26 | 1000\ngo IT:1\n"
                         "enter PLOT1.X2 | 600\ngo IT:2\nenter CLV12.X3 | 400\ngo IT:2\nenter ALF301.X5\n"
                         "expect UT:2 = 2.0500\n"),
            "");
}

// The lot costs 1.6906 a pound, rounded.
TEST_F(blender, costs_the_same_by_pure_live_seed_when_the_lot_is_named_last) {
  EXPECT_EQ(company.play("pass add it now | Y\npass prohibited\npass was taken at\nopen BLEND\ngo IF:1\n"
                         "enter ALF301.A27 | 500 | BIGBLUE.N2 | 200\ngo UF:1\nenter 2.25\ngo IT:1\n"
                         "enter PLOT1.X1\n" +
                         filed +
                         "go IF:1\nenter BRM40.B7\ngo FS:1\ngo IF:1\nenter ALF301.A27\n"
                         "expect UF:1 = 2.7927\n"),
            "");
}

// 600 pounds are worth 979.00, whatever costs were typed by mistake.
TEST_F(blender, finds_costs_again_that_are_deleted) {
  // The usual costs make 500 x 1.60 + 100 x 1.79 = 979, and 979 / 600 is 1.6317. The 3.00 typed
  // for the component must be gone from the finished cost as well, and the 4.00 typed for that
  // must give way to the calculated one once it is deleted.
  EXPECT_EQ(company.play("pass add it now | Y\nopen BLEND\ngo IF:1\nenter ALF301.A25 | 500 | CLV12.C3 | 100\n"
                         "go IT:1\nenter PLOT1.X1\ngo UF:1\nenter 3.00\ngo UF:1\npress Delete Enter\n"
                         "expect UF:1 = 1.6000\ngo UT:1\nenter 4.00\ngo UT:1\npress Delete Enter\n"
                         "expect UT:1 = 1.6317\n"),
            "");
}

TEST_F(blender, keeps_the_cost_that_was_told_for_its_lot_when_a_component_is_put_right) {
  EXPECT_EQ(company.play("pass add it now | Y\nopen BLEND\ngo IF:1\nenter CLV12.C3 | 300 | BIGBLUE.N2 | 200\n"
                         "go IT:1\nenter PLOT1.X1\ngo UT:1\nenter 5.00\ngo IF:2\nenter INDIAN.G1\n"
                         "expect UT:1 = 5.0000\n"),
            "");
}

// 100 pounds were blended before dearer seed came into their lot. With the finished quantity, or for more
// acres, more of that goes in.
TEST_F(blender, takes_more_at_what_it_costs_by_then) {
  // Moves seed into ALF301.N1 through a processing sheet, which changes the stock and the average
  // cost of that lot between two visits to the blend.
  const auto moved = [](const char* lot, const char* types, const char* pounds) {
    return std::string("open PROCESS\nenter ") + types + "\ngo IF:1\nenter " + lot + " | " + pounds +
           "\ngo IT:1\nenter ALF301.N1\ngo QT:1\nenter " + pounds + "\n" + filed + "press F9\n";
  };
  const std::string find = "go PN\nenter B801\nexpect @ = Select:\n";
  // At first 200 pounds at 1.60 lie in the lot and 100 are blended. Then 900 dearer ones come, at
  // 1.708. The blend keeps its first 100 at 1.60 and takes 900 more: 160 + 1537.20 over 1000 is
  // 1.6972. With as much clover at 1.79 the finished seed costs 1.7436. More acres must lead to
  // the same figures as a larger finished quantity.
  EXPECT_EQ(company.play("pass add it now | Y\n" + moved("ALF301.A25", "H", "200") +
                         "open BLEND\ngo IF:1\nenter ALF301.N1 | 100 | CLV12.C3 | 100\ngo IT:1\n"
                         "enter PLOT1.F1\ngo LP\n" +
                         filed + "press F9\n" + moved("ALF301.A27", "H,K", "900") + "open BLEND\n" + find +
                         "go QT:1\nenter 2000\nexpect QF:1 = 1000\nexpect UF:1 = 1.6972\n"
                         "expect UT:1 = 1.7436\npress F6\n" +
                         find +
                         "go AC\nenter 10\nmessage Multiply quantities\nanswer Y\nexpect QF:1 = 1000\n"
                         "expect UF:1 = 1.6972\nexpect UT:1 = 1.7436\n"),
            "");
}

// The first lot has enough for 10 acres, not for 20. What somebody has added is multiplied, and so is a
// species whose lots he has changed; the others aren't his.
TEST_F(blender, selects_lots_anew_for_other_acres_unless_somebody_has_changed_them) {
  // Calls up the stored mixture for some acres and has the lots selected. None of the scripts
  // below files its blend, so each finds the same stock as the one before.
  const auto mix_for = [](const char* acres) {
    return std::string("open BLEND\ngo BN\nenter PRAIRIE\nmessage How many acres\nanswer ") + acres +
           "\nmessage select lots\nanswer Y\nmessage grass seeds\nanswer\n";
  };
  const std::string for_20 = "go AC\nenter 20\nmessage Multiply\nanswer Y\n",
                    lots =
                        "expect IF:2 = BIGBLUE.N1\nexpect QF:2 = 56\nexpect IF:3 = BIGBLUE.N2\n"
                        "expect QF:3 = 7.358\n",
                    all = "expect QT:1 = 20\n";
  // What is selected for 20 acres from the start is the measure for the next script, which gets
  // there from 10. Merely doubling the lines for 10 acres would take more from BIGBLUE.N1 than
  // there is and never reach BIGBLUE.N2.
  EXPECT_EQ(company.play(mix_for("20") + lots + all), "");
  EXPECT_EQ(company.play(mix_for("10") + for_20 + lots + all), "");
  EXPECT_EQ(company.play(mix_for("10") + "go IF:4\nenter CLV12.C3 | 5\n" + for_20 + lots +
                         "expect IF:5 = CLV12.C3\nexpect QF:5 = 10\n"),
            "");
  // A quantity typed for the bluestem makes that species his own: 40 is doubled to 80, and no
  // second lot is added, so CONEFL stays in the third line.
  EXPECT_EQ(company.play(mix_for("10") + "go QF:2\nenter 40\n" + for_20 +
                         "expect QF:2 = 80\nexpect IF:3 = CONEFL\n"),
            "");
  // A line he has deleted must not come back with the new selection, though the other species are
  // still selected anew.
  EXPECT_EQ(
      company.play(mix_for("10") + "go IF:3\npress Ctrl+Delete\n" + for_20 + lots + "expect IF:4 empty\n"),
      "");
  EXPECT_EQ(company.play(mix_for("10") + "go IF:1\nenter CLV12.C3\n" + for_20 + lots +
                         "expect IF:1 = CLV12.C3\nexpect IF:4 = CONEFL\n"),
            "");
  // The 5 pounds he added are doubled to 10 and come out of the same lot. Of its 56 only 46 are
  // left for the selection, so BIGBLUE.N2 has to give 17.358 instead of 7.358; both together are
  // still 63.358.
  EXPECT_EQ(company.play(mix_for("10") + "go IF:4\nenter BIGBLUE.N1 | 5\n" + for_20 +
                         "expect IF:2 = BIGBLUE.N1\nexpect QF:2 = 46\nexpect QF:3 = 17.358\n"
                         "expect IF:5 = BIGBLUE.N1\nexpect QF:5 = 10\n"),
            "");
}

// 100 pounds of the bluestem lie there, 56 of them alive. What a filed blend has taken is there for it.
TEST_F(blender, warns_when_a_lot_has_too_little) {
  // The message about too little stock depends on this setting, so it is put in place, and the
  // company closed again, before any script is played.
  ASSERT_TRUE(put_setting(company.open(), "NEG", "Y"));
  company.close();
  const std::string too_little = "message Lot has insufficient quantity\nanswer\n",
                    multiplied = "message Multiply\nanswer Y\n";
  // The bluestem needs 3.1679 an acre: 63.358 for 20 acres is more than 56, while 47.5185 for 15
  // fits. It fits only if the 31.679 that this blend has already filed count as available to it;
  // otherwise just 24.321 would be left.
  EXPECT_EQ(company.play("pass add it now | Y\nopen BLEND\ngo BN\nenter PRAIRIE\nmessage How many acres\n"
                         "answer 10\nmessage select lots\nanswer Y\nmessage grass seeds\nanswer\n"
                         "expect FLO:2 = WH2\ngo IF:3\npress Ctrl+Delete\ngo IT:1\nenter PLOT1.P9\n" +
                         filed + "go PN\nenter B801\nexpect @ = Select:\ngo AC\nenter 20\n" + multiplied +
                         too_little + "go AC\nenter 15\n" + multiplied + "expect QF:2 = 47.5185\n" + filed),
            "");
  // This goes on from the blend filed above. Of the 56 about 8.48 are left, which is some 15
  // pounds as they are weighed, so 30 are too many and 10 aren't. The second line names the same
  // lot, so what the first one takes has to be counted along with it.
  EXPECT_EQ(company.play("pass add it now | Y\nopen PROCESS\nenter H\ngo IF:1\nenter BIGBLUE.N1 | 30\n" +
                         too_little + "go QF:1\nenter 10\ngo IF:2\nenter BIGBLUE.N1\n" + too_little),
            "");
  EXPECT_EQ(company.check(), "");
}

TEST_F(blender, has_the_usual_again_where_a_wrong_entry_was_emptied) {
  const std::string two =
      "open BLEND\ngo IF:1\nenter ALF301.A26 | 100\nenter CLV12.C3 | 50\ngo IT:1\nenter PLOT1.P1\n";
  // Values from the lot, from the package and from calculation are each overwritten and emptied in
  // turn. The 2.50 is different: it was typed on purpose, so changing FL and back mustn't touch
  // it, and only emptying the cost itself brings 2.0500. At the end a line without a name but with
  // 20 pounds stops the filing until its quantity is emptied too, and the brome's stock is
  // untouched.
  EXPECT_EQ(company.play("pass Quantity on Hand\npass prohibited\n" + two + mistyped("FLO:1", "WH3", "WH1") +
                         mistyped("FP:1", "25LB BAG", "50LB BAG") + mistyped("U1:1", "B", "L") +
                         "click Analysis\n" + mistyped("GF:2", "50", "92.00") +
                         mistyped("RF:1", "50", "99.50") + mistyped("GT:1", "50", "92.67") +
                         mistyped("2T:1", "50", "8.66") + "click Blend\n" + mistyped("PF:2", "35", "33.33") +
                         "expect QF:1 = 100\nexpect QF:2 = 50\n" + "go UF:1\nenter 2.50\ngo FL\nenter 3\n" +
                         emptied("FL") + "expect UF:1 = 2.5000\n" + emptied("UF:1") +
                         "expect UF:1 = 2.0500\n" + "click Accounts\n" + mistyped("G1:1", "5200", "5300") +
                         // Brome that was named by mistake doesn't go in
                         "click Blend\ngo IF:3\nenter BRM40.B7 | 20\ngo IF:3\npress Ctrl+A Backspace Enter\n"
                         "press F10\nmessage Variety must be specified\nanswer\n" +
                         emptied("QF:3") + "expect QT:1 = 150\n" + filed +
                         "press F9\nopen LOT\nenter BRM40.B7\nexpect ONHAND = 14200.0000\n"),
            "");
}

// 70 pounds are 60 % of it: so they stay when a share is put right later, or the other one.
TEST_F(blender, keeps_the_quantity_that_was_told_beside_a_share) {
  // The 70 pounds are the fixed point, and the whole follows from them and their share: 70 / 0.6
  // is 116.6667, of which 40 % are 46.6667. With a share of 50 % the whole is 140, and 40 % of
  // that are 56.
  EXPECT_EQ(company.play("pass Quantity on Hand\npass prohibited\nopen BLEND\ngo IF:1\nenter BRM40.B7 | "
                         "70\ngo IF:2\nenter INDIAN.G1\n"
                         "go PF:1\nenter 60\ngo PF:2\nenter 25\ngo IT:1\nenter PLOT1.P1\ngo PF:2\nenter 40\n"
                         "expect QF:1 = 70\nexpect QF:2 = 46.6667\ngo IT:1\ngo PF:1\nenter 50\n"
                         "expect QF:1 = 70\nexpect QF:2 = 56\n"),
            "");
}

// Shares and the finished quantity alone tell what goes in, whichever comes first. A slip isn't a loss.
TEST_F(blender, takes_the_right_quantity_in_place_of_a_slip) {
  // The shares are typed before the second component even has a name, and 1500 must still give it
  // 600. A finished quantity of 150 after 1500 changes what went in, whereas 198 after 200 or 295
  // after 300 in the test with the bags counts as a loss. Whoever changes how the two are told
  // apart has to keep all of these.
  EXPECT_EQ(company.play("pass Quantity on Hand\nopen BLEND\ngo IF:1\nenter ALF301.A26\ngo PF:1\nenter 60\n"
                         "go PF:2\nenter 40\ngo IT:1\nenter PLOT1.P1 | 1500\ngo IF:2\nenter CLV12.C3\n"
                         "expect QF:1 = 900\nexpect QF:2 = 600\ngo QT:1\nenter 150\nexpect QF:1 = 90\n"
                         "expect QF:2 = 60\nexpect PT:1 = 100.00\n"),
            "");
}

}

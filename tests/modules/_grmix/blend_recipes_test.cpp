// Blends by a template, a bill of materials or a mix.
#include "blender.h"
#include "tables/gl.h"

namespace {

// 60 pounds of clover, and 40 of pure live alfalfa: of whichever lot.
TEST_F(blender, keeps_the_quantities_of_a_template_when_a_lot_is_put_right) {
  // The 54.7032 is 60 pounds times the clover lot's 0.91172 of pure live seed. Trading ALF301.A27
  // for A26 must leave the 40 as it is, since a template says how much live seed it wants and not
  // how much of a lot. The share goes by gross weight: 58.12 % fits 60 of about 103.23 pounds,
  // while 54.7032 of 94.7032 would be 57.76 %.
  EXPECT_EQ(
      company.play("open BLEND\ngo FL\nenter 5\ngo IF:1\nenter CLV12.C3 | 60\ngo FS:1\ntype X\ngo IF:2\n"
                   "enter ALF301.A27 | 40\ngo IF:2\nenter ALF301.A26\nexpect QF:1 = 54.7032\n"
                   "expect QF:2 = 40\nexpect PF:1 = 58.12\n"),
      "");
}

// Whoever names the lot for it changes nothing about that.
TEST_F(blender, takes_as_much_pure_live_seed_as_a_bill_of_materials_tells) {
  // The bill names a variety without a lot, so its 600 can't be turned into gross pounds when it
  // is filed. The X in FS:1 has to come back with the bill. Without it the lot named afterwards
  // would make 600 gross pounds of it.
  EXPECT_EQ(company.play(
                "pass Split this line | N\npass Blend Name\nopen BLEND\ngo FL\nenter B\ngo IF:1\nenter "
                "ALF301\ngo FS:1\n"
                "type X\ngo QF:1\nenter 600\ngo IT:1\nenter PLOT1\n" +
                filed + "go BM\nenter B801\nexpect FS:1 = X\ngo IF:1\nenter ALF301.A27\nexpect QF:1 = 600\n"),
            "");
}

TEST_F(blender, offers_templates_bills_and_what_there_is_of_a_component) {
  // The template and the bill get the same lines, so that they differ in FL and in what names
  // them, DEER or RUSK. The template is filed first and gets B801, the bill B802.
  const std::string finished = "enter ALF301 | 60 | CLV12 | 40\ngo IT:1\nenter PLOT1\n" + filed;
  // Both kinds are numbered in one series, but BM must keep them apart. B801 in full is refused as
  // no bill, the list begins with B802, and the mere beginning B8 finds B802 although B801 would
  // come first.
  EXPECT_EQ(company.play("pass Blend Name\nopen BLEND\ngo FL\nenter 5\ngo BN\nenter DEER\ngo IF:1\n" +
                         finished + "go FL\nenter B\ngo NA\nenter RUSK\ngo IF:1\n" + finished +
                         "go BN\ntype *\npress Enter\nexpect BN = DEER\nexpect IF:2 = CLV12\npress F6\n"
                         "go BM\ntype *\npress Enter\nexpect BM = B802\nexpect NA = RUSK\nexpect QF:2 = 40\n"
                         "go BM\nenter B801\nmessage isn't a Bill of Materials\nanswer\ngo BM\nenter B8\n"
                         "expect BM = B802\ngo IF:1\npress F5\nmessage Available: 61,250 Lb\n"),
            "");
}

// Lines that somebody has typed, or given a lot, stay.
TEST_F(blender, brings_the_lines_of_another_bill_in_place_of_the_wrong_ones) {
  // Acres multiply what the bill says: 600 by 2 is 1200. The unknown B9 must leave the sheet
  // usable, and B802 then begins at its own 300, not at twice that, so that 3 acres make 900. Once
  // BRM40 has got the lot B7, B801 still goes into BM but brings no lines.
  EXPECT_EQ(company.play(
                "pass Blend Name\npass prohibited\npass Multiply | Y\nopen BLEND\ngo FL\nenter B\ngo IF:1\n"
                "enter ALF301 | 600 | CLV12 | 400\ngo IT:1\nenter PLOT1\n" +
                filed + "go FL\nenter B\ngo IF:1\nenter BRM40 | 300\ngo IT:1\nenter PLOT1\n" + filed +
                "go BM\nenter B801\nexpect IF:2 = CLV12\ngo AC\nenter 2\nexpect QF:1 = 1200\n"
                "go BM\nenter B9\nmessage record not found\nanswer\n"
                "go BM\nenter B802\nexpect IF:1 = BRM40\nexpect IF:2 empty\nexpect QT:1 = 300\n"
                "go AC\nenter 3\nexpect QF:1 = 900\ngo IF:1\nenter BRM40.B7\ngo BM\nenter B801\n"
                "message lines stay as they are. B801\nanswer\nexpect BM = B801\nexpect IF:1 = BRM40.B7\n"),
            "");
}

TEST_F(blender, begins_anew_with_another_template_in_place_of_the_wrong_one) {
  // Files one template and leaves an empty sheet, so that calls can be strung together. The
  // description is derived from the name, which shows later whose description was brought.
  const auto is_template = [](const std::string& name, const std::string& lines) {
    return "go FL\nenter 5\ngo BN\nenter " + name + "\ngo DE\nenter For " + name + "\ngo IF:1\nenter " +
           lines + "\ngo IT:1\nenter PLOT1\n" + filed;
  };
  // Naming the same template again, even as "deer,", must not fetch its lines anew, or the 70
  // typed over the 60 would be lost. Another name does replace them, and the description with
  // them. The finished lot T9 was typed by hand and outlasts both templates, while its quantity
  // follows the lines at 25 pounds an acre: 30 pounds are 1.2, and 100 are 4.
  EXPECT_EQ(
      company.play("pass Blend Name\npass prohibited\nopen BLEND\n" +
                   is_template("DEER", "ALF301 | 60 | CLV12 | 40") + is_template("QUAIL", "BRM40 | 30") +
                   "go BN\nenter DEER\nexpect IF:2 = CLV12\ngo QF:1\nenter 70\ngo BN\nenter deer,\n"
                   "expect QF:1 = 70\ngo BN\nenter QUAIL\nexpect IF:1 = BRM40\n"
                   "expect IF:2 empty\nexpect DE = For QUAIL, from blend template B802\n"
                   "go IF:1\nenter BRM40.B7\ngo BN\nenter DEER\nmessage lines stay as they are. DEER\n"
                   "answer\nexpect IF:1 = BRM40.B7\n"
                   // Also for a lot that was named first
                   "press F6\ngo IT:1\nenter PLOT1.T9\nmessage add it now\nanswer Y\ngo BN\n"
                   "enter QUAIL\nexpect IF:1 = BRM40\nexpect QF:1 = 30\nexpect IT:1 = PLOT1.T9\n"
                   "expect QT:1 = 1.2\ngo BN\nenter DEER\nexpect IF:2 = CLV12\nexpect IT:1 = PLOT1.T9\n"
                   "expect QT:1 = 4\nexpect U2:1 = A\n"),
      "");
}

// The first bill was the wrong one, and so was the customer whom it brought.
TEST_F(blender, lists_the_bills_of_others_and_keeps_the_right_one_when_another_is_refused) {
  // One line of 600 pounds for each customer, so that a single blend of that weight uses up the
  // whole bill.
  const auto bill_for = [](const std::string& whom, const std::string& seed) {
    return "go FL\nenter B\ngo NA\nenter " + whom + "\ngo IF:1\nenter " + seed +
           " | 600\ngo IT:1\nenter PLOT1\n" + filed;
  };
  // The list must offer LINDEN's bill although RUSK is on the sheet. SANDHILL then fits neither
  // bill, and the answer N has to put B802 back into BM instead of leaving B801 or nothing. The
  // end proves where the blend was booked: B802 opens with QF:1 empty, because its 600 pounds are
  // done.
  EXPECT_EQ(company.play("pass Blend Name\npass prohibited\npass Current balance\npass add it now | Y\n"
                         "open BLEND\n" +
                         bill_for("RUSK", "ALF301") + bill_for("LINDEN", "BRM40") +
                         "go BM\nenter B801\nexpect NA = RUSK\ngo BM\ntype *\npress Down Enter\n"
                         "expect BM = B802\nexpect NA = LINDEN\ngo NA\nenter SANDHILL\ngo BM\nenter B801\n"
                         "message Use anyway\nanswer N\nexpect BM = B802\ngo IF:1\nenter BRM40.B7\ngo IT:1\n"
                         "enter PLOT1.H1\n" +
                         filed + "go PN\nenter B802\nexpect @ = Select:\nexpect QF:1 empty\n"),
            "");
}

TEST_F(blender, files_no_blend_without_the_bill_order_or_customer_that_was_mistyped) {
  // F10 on a mistyped number brings the message two times, and both must be answered before the
  // script can go on.
  const std::string twice = "message not found\nanswer\nmessage not found\nanswer\n",
                    cleared = "press Ctrl+A Delete Enter\n";
  // After each refusal the wrong entry is still in its field, to be put right. Clearing one field
  // before the next is mistyped makes sure that each refusal comes from its own field. The last
  // filing succeeds, so nothing but those entries stood in the way.
  EXPECT_EQ(company.play("open BLEND\ngo IF:1\nenter ALF301.A26 | 60\ngo IT:1\nenter ALF301.A25\n"
                         "message already has\nanswer\ngo BM\ntype B999\npress F10\n" +
                         twice + "expect BM = B999\ngo BM\n" + cleared + "go KO\ntype 99999\npress F10\n" +
                         twice + "expect KO = 99999\ngo KO\n" + cleared + "go NA\ntype ZQXW\npress F10\n" +
                         "message add it now\nanswer N\nmessage Name error\nanswer\nexpect NA = ZQXW\n" +
                         "go NA\n" + cleared + filed),
            "");
}

// The stored blend was made by no bill, after all.
TEST_F(blender, forgets_whom_and_what_a_bill_has_brought_when_that_is_taken_off) {
  // F11 stores the blend and the script goes on with the same sheet, so BM is emptied on a blend
  // that exists already. Nobody typed anything into CO, yet it has to become empty too, as do the
  // customer and the description that came with B801.
  EXPECT_EQ(company.play("pass Blend Name\npass prohibited\npass add it now | Y\nopen BLEND\ngo FL\nenter B\n"
                         "go NA\nenter RUSK\ngo DE\nenter Spring\ngo IF:1\nenter ALF301 | 600\ngo IT:1\n"
                         "enter PLOT1\n" +
                         filed +
                         "go BM\nenter B801\nexpect NA = RUSK\nexpect DE = Spring\ngo IF:1\n"
                         "enter ALF301.A26\ngo IT:1\nenter PLOT1.Q7\npress F11\nexpect @ = Select:\ngo BM\n"
                         "press Ctrl+A Delete Enter\nexpect NA empty\nexpect CO empty\nexpect DE empty\n"),
            "");
}

TEST_F(blender, takes_all_comments_of_a_template_and_books_its_goods_where_they_are_now) {
  // The account of ALF301 is changed to 1220 after the template was filed. The template must
  // therefore ask the inventory when it is called up: an account kept from the day of filing would
  // still say 1210, as the clover's does. Both lines of comments have to come, not just the first.
  EXPECT_EQ(company.play("pass Blend Name\npass stays on the former account | Y\n"
                         "open BLEND\ngo FL\nenter 5\ngo BN\nenter DEER\nclick Work\ngo CO\n"
                         "type Clover last\npress Down\ntype No dust\nclick Blend\ngo IF:1\n"
                         "enter ALF301 | 60 | CLV12 | 40\ngo IT:1\nenter PLOT1\n" +
                         filed +
                         "press F9\nopen INVENTORY\nenter ALF301\nclick Details\ngo STOCKACCT\nenter 1220\n"
                         "press F10\nexpect @ = Filed. Add:\npress F9\nopen BLEND\nenter DEER\n"
                         "expect G2:1 = 1220\nexpect G2:2 = 1210\nexpect CO:1 = Clover last\n"
                         "expect CO:2 = No dust\n"),
            "");
}

// Half and half, and a blend has taken alfalfa alone off the bill.
TEST_F(blender, begins_with_the_shares_of_what_is_left_on_a_bill) {
  // Of 500 and 500 pounds the first blend takes 250 of alfalfa. That leaves 250 and 500, and the
  // shares go by these 750: 250 / 750 is 33.33 % and 500 / 750 is 66.67 %. Shares of the bill as
  // it was written would give 50 each. The second blend takes what is left.
  EXPECT_EQ(
      company.play("pass Blend Name\npass add it now | Y\nopen BLEND\ngo FL\nenter B\ngo IF:1\n"
                   "enter ALF301 | 500 | CLV12 | 500\ngo IT:1\nenter PLOT1\n" +
                   filed + "go IF:1\nenter ALF301.A26 | 250\ngo BM\nenter B801\ngo IT:1\nenter PLOT1.H1\n" +
                   filed +
                   "go BM\nenter B801\nexpect QF:1 = 250\nexpect QF:2 = 500\nexpect PF:1 = 33.33\n"
                   "expect PF:2 = 66.67\nexpect PT:1 = 100.00\ngo IF:1\nenter ALF301.A26\ngo IF:2\n"
                   "enter CLV12.C3\ngo IT:1\nenter PLOT1.H2\n" +
                   filed),
      "");
  // Asked between the scripts as well, so that a difference can be laid to the steps before it.
  EXPECT_EQ(company.check(), "") << "nothing is left on the bill";
  // It is told in ounces from now on.
  EXPECT_EQ(company.play(
                "pass add it now | Y\nopen BLEND\ngo PN\nenter B801\nexpect @ = Select:\ngo U1:1\nenter O\n" +
                filed + "go PN\nenter B803\nexpect @ = Select:\n" + undone("V") +
                "go PN\nenter B801\nexpect QF:1 = 4000\nexpect QF:2 = 500\nexpect QT:1 = 12000\n"
                // More than that
                "press F6\ngo IF:1\nenter ALF301.A26 | 1000\ngo BM\nenter B801\ngo IT:1\n"
                "enter PLOT1.H3\n" +
                filed +
                // Behind a number that none has
                "go PN\nenter B8015\npress F3\nmessage Abandon\nanswer Y\nexpect PN = B802\npress F9\n"
                "open INVENTORY\nenter PLOT1\nexpect TO = 125.0000\nexpect RE empty\n"),
            "");
  // The undoing and a blend of 1000 pounds where 250 were left have to pass the same check.
  EXPECT_EQ(company.check(), "");
}

// Two lines of clover, 54.7032 and 40 pounds of pure live seed; two of alfalfa, of which 800 pounds are done.
TEST_F(blender, adds_up_what_a_template_or_bill_names_twice) {
  // Lines of one component are joined before anything is taken off. For the template that leaves
  // one line, 54.7032 + 40 = 94.7032. For the bill, the alfalfa before and after the clover makes
  // 1000, less 800 is 200, and it stands in the first place with the clover second. Taking the 800
  // off each line, or off the first alone, would go wrong, as either has just 500.
  EXPECT_EQ(
      company.play(
          "pass Blend Name\npass add it now | Y\nopen BLEND\ngo FL\nenter 5\ngo BN\nenter DEER\ngo IF:1\n"
          "enter CLV12.C3 | 60\ngo FS:1\ntype X\ngo IF:2\nenter CLV12.C3 | 40\ngo IT:1\nenter PLOT1\n" +
          filed + "go BN\nenter DEER\nexpect QF:1 = 94.7032\nexpect IF:2 empty\npress F6\n" +
          "go FL\nenter B\ngo IF:1\nenter ALF301 | 500 | CLV12 | 100 | ALF301 | 500\ngo IT:1\n"
          "enter PLOT1\n" +
          filed + "go IF:1\nenter ALF301.A26 | 800\ngo BM\nenter B802\ngo IT:1\nenter PLOT1.H1\n" + filed +
          "go BM\nenter B802\nexpect QF:1 = 200\nexpect QF:2 = 100\n"),
      "");
}

// 1000 pounds in thirds, by two halves: of 166.6666 pounds 166.6667 are taken.
TEST_F(blender, leaves_nothing_on_a_bill_that_is_done) {
  // Used two times unchanged. It names a lot for each of the three components and leaves the
  // quantities to the bill and to the 500 in QT:1.
  const std::string
      half =
          "go BM\nenter B801\ngo LP\ntype X\ngo QT:1\nenter 500\ngo IF:1\nenter ALF301.A26\n"
          "press Enter\nenter CLV12.C3\npress Enter\nenter BRM40.B7\ngo IT:1\nenter PLOT1.H1\n" +
          filed,
      bill = "go PN\nenter B801\nexpect @ = Select:\n",
      all = "expect QF:1 empty\nexpect QF:2 empty\nexpect QF:3 empty\nexpect QT:1 empty\n";
  // A third of 1000 is 333.3333. The first half takes 166.6667 and leaves 166.6666, so the second
  // takes 0.0001 too much. The bill must show that as empty, neither as a tiny rest nor as less
  // than nothing. Undoing B803, the second half, must bring back a plain 500.
  EXPECT_EQ(company.play("pass add it now | Y\npass Quantity on Hand\npass prohibited\n"
                         "pass can't have a Blend Name\nopen BLEND\ngo FL\nenter B\ngo IF:1\n"
                         "enter ALF301 | 1 | CLV12 | 1 | BRM40 | 1\ngo LP\ntype X\ngo IT:1\nenter PLOT1\n"
                         "go QT:1\nenter 1000\n" +
                         filed + half + half + bill + all + "go PN\nenter B803\nexpect @ = Select:\n" +
                         undone("V") + bill + "expect QT:1 = 500\n"),
            "");
}

// What it has moved is no longer what is still to do.
TEST_F(blender, leaves_a_bill_alone_that_was_blended_itself) {
  // B802 takes 300 of the bill's 1000, which leaves 700. Emptying FL and filing makes B801 a blend
  // of its own, with those 700 pounds. When B802 is lowered to 200 afterwards, the 100 pounds it
  // gives up must not be added to B801, which would then say 800.
  EXPECT_EQ(company.play(
                "pass Blend Name\npass add it now | Y\npass Split | N\nopen BLEND\ngo FL\nenter B\ngo IF:1\n"
                "enter CLV12.C3 | 1000\ngo IT:1\nenter PLOT1.Q1\n" +
                filed + "go IF:1\nenter CLV12.C3 | 300\ngo BM\nenter B801\ngo IT:1\nenter PLOT1.Q2\n" +
                filed + "go PN\nenter B801\nexpect QF:1 = 700\ngo FL\npress Backspace\npress Enter\n" +
                filed + "go PN\nenter B802\ngo QF:1\nenter 200\n" + filed +
                "go PN\nenter B801\nexpect QF:1 = 700\npress F10\nexpect @ = Add:\n"),
            "");
}

TEST_F(blender, names_the_template_among_the_comments_for_one_firm) {
  // The setting is written before the script opens BLEND, so that the sheet finds it there.
  become("FENLOW");
  // Elsewhere the origin is put into the description, as in "For QUAIL, from blend template B802".
  // For this firm it goes into the comments and the description stays empty.
  EXPECT_EQ(
      company.play("open BLEND\ngo FL\nenter 5\ngo BN\nenter DEER\ngo IF:1\nenter ALF301 | 60\n"
                   "go IT:1\nenter PLOT1\n" +
                   filed + "go BN\nenter DEER\nexpect CO = From blend template B801\nexpect DE empty\n"),
      "");
}

// A mix that is only made to order has no stock that would tell what it was worth.
TEST_F(blender, books_a_changed_sheet_of_a_mix_without_stock_as_before) {
  // Reads the balance in whole cents, so that it can be compared exactly. It opens and closes the
  // company itself and thus can be called before and after a script.
  const auto worth_of_inventory = [&] {
    const int db = company.open();
    const mlDMA account = index_cursor(db, gl::table, gl::index::number).is("1210").first();
    // The number is copied out while the temporary record_ptr holds the record. Both are done with
    // at the end of this statement, before the company is closed.
    const std::int64_t cents = fixed_int(record_ptr(rcred(db, account)).get(), gl::fixed::balance);
    company.close();
    return cents;
  };
  const std::int64_t before = worth_of_inventory();
  // An ASSERT, because the balance below says nothing if the script has stopped halfway. The sheet
  // is filed, called up again and filed with another description.
  ASSERT_EQ(company.play("open BLEND\ngo IF:1\nenter ALF301.A26 | 100\ngo IT:1\nenter PASTMIX\npress F10\n"
                         "message lot number\nanswer Z1\nexpect DE empty\ngo PN\nenter B801\n"
                         "expect @ = Select:\ngo DE\nenter For Rusk\n" +
                         filed),
            "");
  // 20500 cents are the 100 pounds of alfalfa at 2.05 each. They must be taken off once: a second
  // filing that didn't find the former worth could book them anew or book another amount.
  EXPECT_EQ(worth_of_inventory(), before - 20500);
}

// 30 grass seeds a square foot on 40 acres, out of lots at their own costs. The variety is sown at 25 pounds
// an acre and counted by the acre; this mix has less.
TEST_F(blender, works_out_a_mix_for_so_many_acres) {
  // The weight goes with the acres: 179.224 x 7.3 / 40 is 32.7084. Going back to 40 must give
  // 179.224 again; working from the rounded 32.7084 would give 179.2241. After a line is deleted
  // the shares still have to make 100.00. As this mix isn't sown at the variety's rate, the
  // finished lot is told in L and not in A.
  EXPECT_EQ(company.play(
                "pass add it now | Y\nopen BLEND\ngo BN\nenter PRAIRIE\nmessage How many acres\nanswer 40\n"
                "message select lots\nanswer Y\nmessage 30.00 grass seeds per sqFt\nanswer\n"
                "expect IF:1 = INDIAN.G1\nexpect QF:1 = 179.224\nexpect UF:1 = 9.0241\ngo AC\nenter 7.3\n"
                "message Multiply\nanswer Y\nexpect QF:1 = 32.7084\ngo AC\nenter 40\nmessage Multiply\n"
                "answer Y\nexpect QF:1 = 179.224\ngo IF:4\n"
                "press Ctrl+Delete\ngo IT:1\nenter PLOT1.P9\nexpect U2:1 = L\nexpect PT:1 = 100.00\n" +
                filed),
            "");
  EXPECT_EQ(company.check(), "");
  // Undoing has to reverse several lots at their different costs, so the check is made before it
  // and after it.
  EXPECT_EQ(company.play("open BLEND\ngo PN\nenter B801\nexpect @ = Select:\n" + undone("V")), "");
  EXPECT_EQ(company.check(), "");
}

// The poorest lots go first, but none that can't be sold: the user is told which. What was on hold may be
// released.
TEST_F(blender, takes_no_seed_into_a_mix_that_cant_be_sold) {
  // N1 is stopped and must be left out by name in the message. N2 is both on hold and released,
  // and the release counts, so it takes N1's place on the second line.
  EXPECT_EQ(
      company.play(
          "open LOT\nenter BIGBLUE.N1\ngo STOPSALE\ntype X\npress F10\nexpect CODE empty\n"
          "enter BIGBLUE.N2\ngo HOLD\ntype X\ngo RELEASED\ntype X\npress F10\n"
          "expect CODE empty\npress F9\nopen BLEND\ngo BN\nenter PRAIRIE\nmessage How many acres\nanswer 40\n"
          "message select lots\nanswer Y\nmessage left out for their status: BIGBLUE.N1\n"
          "answer\nexpect IF:2 = BIGBLUE.N2\n"),
      "");
}

// Only 56 pounds are left of the first lot.
TEST_F(blender, takes_no_lot_for_two_species_of_a_mix) {
  // The stream is a temporary and closes at the end of the statement, so the file is complete
  // before the script reads it. Both entries name the same grass and so compete for the same lots.
  std::ofstream(company.folder / "two.mix")
      << "[NUMBEROFGRASSES]\n2\n[GRASSSEEDS/SQFT]\n20\n[GRASSES]\n"
         "BIG BLUESTEM,165000,0,50,,11.50\nBIG BLUESTEM,165000,0,50,,11.60\n";
  EXPECT_EQ(company.play("open BLEND\ngo BN\nenter TWO\nmessage How many acres\nanswer 100\n"
                         "message select lots\nanswer Y\nmessage 20.00 grass\nanswer\n"
                         "expect IF:1 = BIGBLUE.N1\nexpect QF:1 = 56\nexpect IF:2 = BIGBLUE.N2\n"
                         "expect IF:3 = BIGBLUE.N2\n"),
            "");
}

// Two species on 40 acres were meant, not one.
TEST_F(blender, works_out_another_mix_in_place_of_the_wrong_one) {
  // The description belongs to the head, which the mix TWO does without. So it can be seen whether
  // "Lawn" goes away with the mix that brought it.
  const std::string head = "[DESCRIPTION]\nLawn\n[GRASSSEEDS/SQFT]\n20\n[NUMBEROFGRASSES]\n",
                    one = "[GRASSES]\nINDIANGRASS,175000,0,100,,9.25\n";
  std::ofstream(company.folder / "one.mix") << head + "1\n" + one;
  std::ofstream(company.folder / "two.mix")
      << "[GRASSSEEDS/SQFT]\n20\n[NUMBEROFGRASSES]\n2\n" + one + "BIG BLUESTEM,165000,20,50,,11.50\n";
  const std::string worked_out = "message select lots\nanswer Y\nmessage 20.00 grass\nanswer\n";
  // The acres are asked for once. TWO is worked out for the same 40 without the question, which
  // QT:1 confirms. A lot typed by hand, BIGBLUE.N2, then protects the lines from being replaced by
  // ONE.
  EXPECT_EQ(company.play("open BLEND\ngo BN\nenter ONE\nmessage How many acres\nanswer 40\n" + worked_out +
                         "expect DE = Lawn\nexpect IF:2 empty\ngo BN\nenter TWO\n" + worked_out +
                         "expect DE empty\nexpect IF:2 = BIGBLUE.N1\nexpect QT:1 = 40\ngo IF:2\n"
                         "enter BIGBLUE.N2\ngo BN\nenter ONE\nmessage lines stay as they are\nanswer\n"
                         "expect IF:2 = BIGBLUE.N2\n"),
            "");
}

TEST_F(blender, tells_which_line_of_a_mix_it_cant_use_and_leaves_the_sheet_as_it_was) {
  const std::string good = "[NUMBEROFGRASSES]\n1\n[GRASSSEEDS/SQFT]\n20\n[GRASSES]\n";
  const std::pair<std::string, const char*> files[] = {
      {good + "INDIANGRASS,many,0,100,,9.25\n", "Line 6 of the mix BAD"},
      {good + "INDIANGRASS,175000,60,20,,9.25\n", "Line 6 of the mix BAD"},
      {good + "INDIANGRASS,175000,0,100,,9.25\n[GRASSSEEDS/SQFT]\ndense\n", "Line 8 of the mix BAD"},
      {good + "+MOON GRASS,175000,0,100,,9.25\n", "Can't find MOON GRASS"}};
  for (const auto& [text, told] : files) {
    // Opening the stream empties the file, so nothing of the former case is left in it.
    std::ofstream(company.folder / "bad.mix") << text;
    // The third file fails after a usable grass was read. That one must not reach the sheet
    // either, so the description typed before has to stay and the lines have to be empty.
    EXPECT_EQ(company.play("open BLEND\ngo DE\nenter Mine\ngo BN\nenter BAD\nmessage " + std::string(told) +
                           "\nanswer\nexpect DE = Mine\nexpect IF:1 empty\nexpect QT:1 empty\n"),
              "");
  }
}

// 200 and 100 pounds are still to be blended. So they are when a share or the acres were a mistake.
TEST_F(blender, blends_what_a_bill_says_again_where_a_wrong_entry_was_emptied) {
  const std::string as_told = "expect QF:1 = 200\nexpect QF:2 = 100\nexpect QT:1 = 300\n";
  // An emptied field goes back to the bill and not to the figure before: 1000 becomes 100 again,
  // and under 7 acres 100 x 7 = 700. Emptying the acres and the share as well restores everything.
  // Splitting 200 into 150 and 50 makes a line the bill doesn't know, so emptying its quantity
  // leaves it empty, and the total is 150 + 100 = 250.
  EXPECT_EQ(
      company.play("pass Quantity on Hand\npass Blend Name\nopen BLEND\ngo FL\nenter B\ngo IF:1\n"
                   "enter ALF301 | 200\n"
                   "enter CLV12 | 100\ngo IT:1\nenter PLOT1\n" +
                   filed + "go BM\nenter B801\ngo PF:2\nenter 35\nexpect QF:1 = 190.4857\n" +
                   emptied("PF:2") + as_told + "go QF:2\nenter 1000\nexpect QT:1 = 1200\n" + emptied("QF:2") +
                   as_told + "go QF:2\nenter 1000\ngo AC\nenter 7\nmessage Multiply\n" +
                   "answer Y\nexpect QF:1 = 1400\nexpect QF:2 = 7000\n" + emptied("QF:2") +
                   "expect QF:2 = 700\ngo PF:2\nenter 35\n" + emptied("AC") + emptied("PF:2") + as_told +
                   "go QF:1\nenter 150\nmessage Split this line\nanswer Y\nexpect QF:2 = 50\n" +
                   emptied("QF:2") + "expect QF:2 empty\nexpect QT:1 = 250\n"),
      "");
}

// 200 pounds of a lot that is 89.47 % pure live seed are 178.932 of that.
TEST_F(blender, blends_what_a_bill_says_also_when_that_is_told_in_pure_live_seed_meanwhile) {
  // The 1000 typed in gross pounds turns into 1000 x 0.89466 = 894.66 when FS:1 is clicked.
  // Emptying it must convert the bill's 200 in the same way, to 178.932, instead of showing 200 as
  // live seed. The total stays in gross pounds, 200 + 100.
  EXPECT_EQ(company.play("pass Quantity on Hand\npass Blend Name\nopen BLEND\ngo FL\nenter B\ngo IF:1\n"
                         "enter ALF301 | 200\nenter CLV12 | 100\ngo IT:1\nenter PLOT1\n" +
                         filed + "go BM\nenter B801\ngo IF:1\nenter ALF301.A25\ngo QF:1\nenter 1000\n" +
                         "click FS:1\nexpect QF:1 = 894.66\n" + emptied("QF:1") +
                         "expect QF:1 = 178.932\nexpect QT:1 = 300\n"),
            "");
}

}

// Quotations and sales orders as clerks enter them: what they list, and what invoices leave open of them.
#include "orders.h"

using namespace std::string_literals;

namespace {

// Else it would be taxed as if the goods stayed at the customer's place.
TEST_F(orders, are_not_filed_for_a_place_that_nobody_knows_nor_are_quotations_or_invoices) {
  // XQZY is no name on file. Once ST is emptied the same order is filed, so it was the place alone
  // that held it back.
  for (const char* screen : {"QUOTE", "KO", "NV"})
    EXPECT_EQ(company.play("pass add it now | N\nopen "s + screen +
                           "\ngo NM\nenter BAKER\ngo QO:1\nenter 1 | SHOVEL\ngo ST\nenter XQZY\n"
                           "press F10\nmessage Name error\nanswer\nexpect at ST\n"
                           "press Delete Enter F10\nexpect ST empty\nexpect QO:1 empty\n"),
              "");
}

// Another station may delete them while they stand on the screen. An order would wait for goods that nobody
// knows, and for whom nobody could tell.
TEST_F(orders, are_not_filed_with_an_item_or_a_name_deleted_meanwhile_nor_are_quotations_or_purchase_orders) {
  // Works on a second screen opened over the unfinished paper. F9 goes back to that paper, and F10
  // then tries to file it with the record gone.
  const auto deleted = [](const std::string& screen, const std::string& number) {
    return "open " + screen + "\nenter " + number + "\npress F8\n" + told("Delete", "Y") + "press F9 F10\n" +
           told(number + " is no longer on file") + told("not been filed");
  };
  const std::tuple<const char*, const char*, const char*> kinds[] = {
      {"QUOTE", "AR", "OAKS"}, {"KO", "AR", "BIRCH"}, {"BQ", "AP", "CLAYVALLEY"}};
  // BOOTS is made anew for each kind, because the script before has deleted it. Putting RAKE in
  // its place leaves the deleted name as the one reason for the second refusal.
  for (const auto& [screen, names, name] : kinds)
    EXPECT_EQ(
        company.play("open INVENTORY\nenter BOOTS | Rubber boots\npress F10\nexpect CODE empty\npress F9\n"
                     "open "s +
                     screen + "\ngo NM\nenter " + name + "\ngo QO:1\nenter 2 | BOOTS\n" +
                     deleted("INVENTORY", "BOOTS") + "go IN:1\nenter RAKE\n" + deleted(names, name)),
        "");
  // Quotations are kept in T_ORDER too, so two tables cover the three kinds.
  EXPECT_TRUE(all(T_ORDER).empty() && all(T_BQ).empty());
}

// One that was filed again stands behind the others in the customer's index.
TEST_F(orders, and_quotations_are_listed_by_number) {
  // Files two papers and then the first of them once more with a quantity of 2, which makes the
  // older number the one filed last.
  const auto file = [](const char* screen, const char* first) {
    const std::string one = "enter BAKER\ngo QO:1\nenter 1 | SHOVEL\npress F10\nexpect NM empty\n";
    return "open "s + screen + "\n" + one + one + "go " + first +
           "\ngo QO:1\nenter 2\npress F10\nexpect NM empty\npress F9\n";
  };
  // Enter on the star takes the head of the list. The quotation is told by its quantity: Q301 has
  // 2 by now, Q302 still 1.
  EXPECT_EQ(
      company.play("pass Abandon | Y\n" + file("KO", "KO\nenter 2001") + file("QUOTE", "QN\nenter Q301") +
                   "open NV\nenter BAKER\ngo KO\ntype *\npress Enter\nexpect KO = 2001\npress F9\n"
                   "open KO\nenter BAKER\ngo QT\ntype *\npress Enter\nexpect QO:1 = 2\n"),
      "");
}

TEST_F(orders, are_open_until_all_is_invoiced) {
  using numbers = std::vector<std::string>;
  // Two shovels at 25.00 and ten hoses at 40.00 are 450.00, and 7 % tax makes it 481.50.
  const std::string taken =
      "open KO\nenter BAKER | PO-7 | 2 | SHOVEL | 10 | HOSE\nexpect GT = 481.50\n" + filed;
  // Four of ten hoses have come, so 6 are open. Raising the order to 12 must add to the rest and
  // not start it afresh: 12 less 4 is 8.
  const std::string mend =
      "open KO\ngo KO\nenter 2001\nexpect ND:2 = 6\ngo QO:2\nenter 12\nexpect ND:2 = 8\n" + filed;
  ASSERT_EQ(company.play(taken + "open NV\ngo KO\nenter 2001\ngo QS:2\nenter 4\npress F10\n" +
                         told("contains backordered") + mend),
            "");
  // The two shovels and the four hoses that were shipped are 50.00 + 160.00, and the tax is 14.70.
  // What is on backorder isn't charged yet.
  EXPECT_EQ(accounts()["1100"], 22470);  // 210.00 and 7 %
  EXPECT_EQ(open_orders_of("HOSE"), numbers{"2001"});
  // Compared as a whole, so that a completed flag beside these two would fail as well.
  EXPECT_EQ(flags_of("2001"), ko::flags::backordered | ko::flags::refiled);

  const std::string wanted = "open KO\ngo KO\nenter 2001\ngo QO:2\nenter ";  // no more than there came
  // Four wanted and four come: lowering the quantity completes the order without another invoice,
  // and takes it off the list of the item.
  ASSERT_EQ(company.play(wanted + "4\n" + filed), "");
  EXPECT_EQ(open_orders_of("HOSE"), numbers{});
  EXPECT_EQ(flags_of("2001"), ko::flags::completed | ko::flags::refiled);
  // Opens it again for the invoice below, with 8 hoses to come.
  ASSERT_EQ(company.play(wanted + "12\n" + filed), "");

  ASSERT_EQ(company.play("open NV\ngo KO\nenter 2001\nexpect QS = 8\nexpect IN:2 empty\n" + filed), "");
  EXPECT_EQ(open_orders_of("HOSE"), numbers{});
  EXPECT_TRUE(flags_of("2001") & ko::flags::completed);

  // More of it is ordered: it is open again. A copy begins with nothing shipped.
  ASSERT_EQ(company.play("open KO\ngo BQ\ntype PO-7\npress F4 F3\ngo QO:1\nenter 3\npress Alt+F10\n" +
                         told("Copy this record", "Y") + "expect KO = 2002\nexpect ND:2 = 12\n" + filed),
            "");
  // Alt+F10 has filed 2001 with its third shovel before the copy began. It now waits for one
  // shovel, and 2002 for three.
  EXPECT_FALSE(flags_of("2001") & ko::flags::completed);
  EXPECT_EQ(open_orders_of("SHOVEL"), (numbers{"2002", "2001"}));
  ASSERT_EQ(company.play("open KO\ngo KO\nenter 2001\npress F8\n" + told("Delete", "D") + "expect @ = Add:"),
            "");
  // Deleting an order must also take it off the list that the item keeps, or the item would point
  // to a record that is gone.
  EXPECT_EQ(open_orders_of("SHOVEL"), numbers{"2002"});
}

TEST_F(orders, tell_what_their_invoices_that_stand_have_left_open_and_when_the_last_one_came) {
  // Days are written month first, so 01102026 is the tenth of January.
  const auto invoiced = [](const char* day, const char* quantity) {
    return "open NV\ngo KO\nenter 2001\ngo DT\nenter "s + day + "\ngo QS:1\nenter " + quantity + "\n" + filed;
  };
  // Changes an invoice and then recalls the order, so that the figures expected next are those on
  // file and not what a screen still shows.
  const auto changed = [](const char* number, const std::string& steps) {
    return "open NV\ngo NV\nenter "s + number + "\n" + steps +
           "expect NM empty\nopen KO\ngo KO\nenter 2001\n";
  };
  // LI follows the date on the invoices and not the order of filing: 1002 was filed last but is
  // five days older than 1001. Void 1001 and 01052026 is the latest, date it 01032026 and 1002
  // still leads, delete 1002 and 01032026 is left. FL is 4 while a standing invoice names more
  // than it ships; with 4 ordered and 4 shipped on 1001 it is empty.
  ASSERT_EQ(
      company.play("pass contains backordered\nopen KO\nenter BAKER | PO-7 | 10 | HOSE\n" + filed +
                   invoiced("01102026", "4") + invoiced("01052026", "2") + changed("1001", undone("V")) +
                   "expect LI = 01052026\nexpect FL = 4\n" + changed("1001", undone("U")) +
                   "expect LI = 01102026\n" + changed("1001", "enter 01032026\npress F10\n") +
                   "expect LI = 01052026\n" + changed("1002", undone("D")) + "expect LI = 01032026\n" +
                   changed("1001", "go QO:1\nenter 4\npress F10\n") + "expect FL empty\n" +
                   changed("1001", "go QO:1\nenter 6\ngo QS:1\nenter 4\npress F10\n") + "expect FL = 4\n" +
                   changed("1001", undone("V")) + "expect LI empty\nexpect FL empty\n"),
      "");
}

// The mower that was ordered has been sold to somebody else.
TEST_F(orders, are_complete_when_another_piece_was_delivered) {
  // M1001 has gone to GREEN, so the invoice gets M1003 in its place. That piece has to count for
  // the line that still names M1001, or the order would wait for ever for a mower that was sold.
  ASSERT_EQ(company.play("open KO\nenter MILLER\ngo QO:1\nenter 1 | MOWER.M1001 | 1 | MOWER.M1002\n" + filed +
                         "press F9\nopen NV\nenter GREEN | | 1 | MOWER.M1001\n" + filed +
                         "go KO\nenter 2001\npress F10\n" + told("M1001 isn't available") +
                         "go IN:1\npress Ctrl+A\nenter MOWER.M1003\n" + filed),
            "");
  EXPECT_TRUE(flags_of("2001") & ko::flags::completed);
  EXPECT_EQ(open_orders_of("MOWER"), std::vector<std::string>{});
}

// The goods of a voided invoice have come with another one since.
TEST_F(orders, are_delivered_twice_by_an_invoice_that_comes_back_only_when_the_clerk_wants_that) {
  const auto invoiced = [](const char* quantity) {
    return "open NV\ngo KO\nenter 2001\ngo QS:1\nenter "s + quantity + "\n" + filed;
  };
  const std::string first = "open NV\ngo NV\nenter 1001\n", order = "open KO\ngo KO\nenter 2001\n";
  // Ten are ordered. With 1001 voided and 4 on 1002, 6 are open, just what 1001 brings, so it
  // comes back unasked and leaves 0. Voided again, with 1 more on 1003, 5 are open and 6 would
  // come: now the clerk is asked. N leaves the invoice void and the rest at 5. Y brings it back,
  // and the rest stops at 0 instead of falling to -1.
  ASSERT_EQ(company.play("pass contains backordered\nopen KO\nenter BAKER | PO-7 | 10 | HOSE\n" + filed +
                         invoiced("6") + first + undone("V") + invoiced("4") + first + undone("U") + order +
                         "expect ND:1 = 0\n" + first + undone("V") + invoiced("1") + first + undone("U") +
                         told("Order 2001 waits for less", "N") + "expect NV = 1001\n" + order +
                         "expect ND:1 = 5\n" + first + undone("U") + told("Order 2001 waits for less", "Y") +
                         "expect @ = Add:\n" + order + "expect ND:1 = 0\n"),
            "");
}

// Twelve have come of ten. That is no news when the second invoice was only voided by mistake.
TEST_F(orders, that_got_too_much_get_it_again_unasked_unless_more_has_come_since) {
  const auto invoiced = [](const char* quantity) {
    return "open NV\ngo KO\nenter 2001\ngo QS:1\nenter "s + quantity + "\n" + filed;
  };
  const std::string second = "open NV\ngo NV\nenter 1002\n";
  // Voiding 1002 leaves 4 open, and it comes back with its 6 unasked, as this only restores what
  // was there. After one more hose on 1003 just 3 are open, fewer than when it was voided, and the
  // question is put.
  ASSERT_EQ(company.play("pass contains backordered\nopen KO\nenter BAKER | PO-7 | 10 | HOSE\n" + filed +
                         invoiced("6") + invoiced("6") + second + undone("V") + second + undone("U") +
                         "expect @ = Add:\n" + second + undone("V") + invoiced("1") + second + undone("U") +
                         told("Order 2001 waits for less", "N") + "expect NV = 1002\n"),
            "");
}

// The first invoice has left a rest on backorder, the second hasn't brought all of it, the third has.
TEST_F(orders, are_on_backorder_as_long_as_an_invoice_that_stands_has_left_a_rest) {
  // Sets the quantity ordered on the invoice as well as the one shipped. The difference is the
  // rest which that invoice leaves on backorder.
  const auto invoiced = [](const char* ordered, const char* shipped) {
    return "open NV\ngo KO\nenter 2001\ngo QO:1\nenter "s + ordered + "\ngo QS:1\nenter " + shipped + "\n" +
           filed;
  };
  const auto changed = [](const char* number, const char* how) {
    return "open NV\ngo NV\nenter "s + number + "\n" + undone(how) + "open KO\ngo KO\nenter 2001\n";
  };
  // 1001 names 10 and ships 4, and so leaves a rest of 6; 1002 and 1003 ship all they name.
  // Together they bring the ten, and FL is 1. Without 1003 four are open and the rest of 1001
  // counts again. Without 1001 too, eight are open, but no standing invoice has left a rest, so FL
  // is empty.
  ASSERT_EQ(company.play("pass contains backordered\nopen KO\nenter BAKER | PO-7 | 10 | HOSE\n" + filed +
                         invoiced("10", "4") + invoiced("2", "2") + invoiced("4", "4") +
                         "open KO\ngo KO\nenter 2001\nexpect FL = 1\n" + changed("1003", "V") +
                         "expect FL = 4\n" + changed("1001", "V") + "expect FL empty\n" +
                         changed("1001", "U") + "expect FL = 4\n" + changed("1002", "D") + "expect FL = 4\n"),
            "");
  // 6 are open again. The short invoice is mended: it names only what has come.
  ASSERT_EQ(company.play("pass contains backordered\n" + invoiced("1", "1") +
                         "open NV\ngo NV\nenter 1001\ngo QO:1\nenter 4\n" + filed +
                         "open KO\ngo KO\nenter 2001\nexpect FL empty\n"),
            "");
}

TEST_F(orders, keep_the_rest_of_each_line_when_an_invoice_is_filed_again_as_it_was) {
  const std::string taken = "open NV\ngo KO\nenter 2001\n", order = "open KO\ngo KO\nenter 2001\n",
                    rests = order + "expect ND:1 = 7\nexpect ND:2 = 0\n";
  // Both lines are for the same item, so the shipped rakes have to be shared out between them.
  // With 1001 voided the 8 of 1002 stand alone: 5 fill the second line and 3 go to the first,
  // which leaves 7 and 0. Counting again from the top would give 2 and 5. Filing 1002 with nothing
  // but a new PO number must not cause that.
  ASSERT_EQ(company.play("pass contains backordered\nopen KO\nenter BAKER | | 10 | RAKE | 5 | RAKE\n" +
                         filed + taken + "go QS:2\nenter 2\n" + filed + taken + "go QS:1\nenter 8\n" + filed +
                         "open NV\n" + recall("1001") + undone("V") + rests + "open NV\n" + recall("1002") +
                         "go BQ\nenter PO-8\n" + filed + rests),
            "");
}

TEST_F(orders, and_quotations_are_used_by_two_stations_only_when_the_second_wants_that) {
  // Takes the same paper on two screens, one over the other. The upper one is filed and closed
  // with F9. The lower one still shows the paper as it was, and must ask before it uses it a
  // second time. N keeps what is typed there.
  const auto by_two = [](const std::string& taken, const std::string& name) {
    return taken + taken + filed + "press F9\nexpect QO:1 = 2\npress F10\n" +
           told(name + " has been completed since", "N") + "expect QO:1 = 2\npress F9\n" +
           told("Abandon", "Y") + "expect menu\n";
  };
  ASSERT_EQ(company.play("open QUOTE\nenter BAKER\ngo QO:1\nenter 2 | SHOVEL\n" + filed + "press F9\n" +
                         by_two("open KO\ngo QT\nenter Q301\nexpect QO:1 = 2\n", "Quote Q301") +
                         by_two("open NV\ngo KO\nenter 2001\nexpect QO:1 = 2\n", "Order 2001")),
            "");
  // Two shovels with tax, 50.00 + 3.50, once: the second invoice was abandoned and has booked
  // nothing. The apostrophe sets off the cents.
  EXPECT_EQ(customers(), (figures{{"BAKER", 53'50}}));
}

TEST_F(orders, that_got_more_lines_since_they_were_shown_take_figures_for_the_others) {
  const std::string order = "open KO\ngo KO\nenter 2001\n", more = "go QO:2\nenter 2 | SHOVEL\n";
  EXPECT_EQ(company.play("open KO\nenter BAKER | | 5 | RAKE\n" + filed + order + order + order + more +
                         filed + "press F9\ngo QO:1\nenter 6\nexpect IN:2 = SHOVEL\n" + filed +
                         "press F9\ngo QO:2\nenter 3\n" + told("Another user has just changed this") +
                         "expect QO:2 = 2\nexpect QO:1 = 6"),
            "");
}

// What was typed for the rake isn't meant for the hose that stands in its line by now, and who deletes the
// hose doesn't delete the shovel.
TEST_F(orders, that_were_changed_since_they_were_shown_take_no_figure_that_was_meant_for_other_goods) {
  const std::string order = "open KO\ngo KO\nenter 2001\n", look = told("Another user has just changed this");
  EXPECT_EQ(company.play("open KO\nenter BAKER | | 2 | RAKE | 5 | HOSE | 5 | SHOVEL\n" + filed + order +
                         order + order + order + "go QO:1\npress Ctrl+Delete\n" + filed +
                         "press F9\nexpect IN:1 = RAKE\ngo QO:1\nenter 3\n" + look +
                         "expect QO:1 = 5\npress F9\nexpect IN:1 = RAKE\ngo QO:2\npress F8\n" + look +
                         "expect @ = Select:\npress F9\nexpect IN:1 = RAKE\ngo QO:2\npress Ctrl+Delete\n" +
                         look + "expect IN:2 = SHOVEL\ngo QO:1\nenter 6\n" + filed +
                         "go KO\nenter 2001\nexpect QO:1 = 6\nexpect IN:1 = HOSE\nexpect IN:2 = SHOVEL"),
            "");
}

TEST_F(orders, that_were_changed_meanwhile_bring_what_they_say_now_when_they_are_named_again) {
  EXPECT_EQ(
      company.play("open KO\nenter BAKER | | 2 | SHOVEL\n" + filed + "open NV\ngo KO\nenter 2001\n" +
                   "open KO\ngo KO\nenter 2001\ngo QO:1\nenter 3 | RAKE\ngo UP:1\nenter 20\n" + filed +
                   "press F9\npress F10\n" + told("Order 2001 has been changed", "N") +
                   "go KO\nenter 2001\nexpect QO:1 = 3\nexpect IN:1 = RAKE\nexpect UP:1 = 20.00\npress F10\n"
                   "expect NM empty\n"),
      "");
}

// Both seeds cost the same. What the clerk has typed stays; a note for the packers is none of his business.
TEST_F(orders, that_got_other_goods_or_another_place_meanwhile_are_not_invoiced_unasked) {
  // Within this test the string hides the asked() of the fixture.
  const std::string order = "open KO\ngo KO\nenter 2001\n", back = filed + "press F9\npress F10\n",
                    asked = told("Order 2001 has been changed", "N") + "go KO\nenter 2001\n";
  EXPECT_EQ(company.play("pass contains backordered\nopen KO\nenter MILLER | | 10 | VS101\n" + filed +
                         "open NV\ngo KO\nenter 2001\n" + order + "go IN:1\nenter VS102\n" + back + asked +
                         "expect IN:1 = VS102\ngo QO:1\nenter 7\n" + order +
                         "go ST\nenter MILLER-N\ngo BQ\nenter PO-7\n" + back + asked +
                         "expect ST = MILLER-N\nexpect BQ = PO-7\nexpect QO:1 = 7\n" + order +
                         "go SD\nenter 12312030\n" + back + asked + order +
                         "click Details\ngo TN\nenter In paper bags\n" + back + "expect NM empty"),
            "");
}

// The clerk has added what the delivery costs. Where he has given a line another item, he is told that it
// stays.
TEST_F(orders, that_were_changed_meanwhile_leave_what_a_clerk_has_added_to_their_invoice) {
  const std::string order = "open KO\ngo KO\nenter 2001\n", asked = filed + "press F9\npress F10\n" +
                                                                    told("Order 2001 has been changed", "N") +
                                                                    "go KO\nenter 2001\n";
  EXPECT_EQ(company.play("open KO\nenter BAKER | | 10 | VS101 | 4 | RAKE\n" + filed +
                         "open NV\ngo KO\nenter 2001\ngo QO:3\nenter 1 | DELIVERY\n" + order +
                         "go IN:1\nenter VS102\ngo IN:2\npress Ctrl+Delete\n" + asked +
                         "expect IN:1 = VS102\nexpect IN:2 = DELIVERY\nexpect IN:3 empty\ngo IN:1\n"
                         "enter HOSE\n" +
                         order + "go QO:1\nenter 12\n" + asked + told("The lines stay as they are") +
                         "expect QO:1 = 10\nexpect IN:1 = HOSE\n"),
            "");
}

TEST_F(orders, ask_before_they_leave_their_invoices_to_another_customer) {
  const std::string to_miller = "open KO\ngo KO\nenter 2001\ngo NM\nenter MILLER\npress F10\n",
                    asked = "invoiced to BAKER";
  // N goes back to NM with MILLER still in it, so the next F10 asks the same again. After Y the
  // invoice is moved to MILLER too, and no question is expected then.
  ASSERT_EQ(
      company.play("open KO\nenter BAKER | PO-7 | 4 | HOSE\n" + filed + "open NV\ngo KO\nenter 2001\n" +
                   filed + to_miller + told(asked, "N") + "expect at NM\npress F10\n" + told(asked, "Y") +
                   "expect @ = Add:\nopen NV\ngo NV\nenter 1001\ngo NM\n" + "enter MILLER\n" + filed),
      "");
  // The whole balance has followed the invoice; nothing is left with the first customer.
  EXPECT_EQ(customers().count("BAKER"), 0u);
}

// RAKE is 15.00 on the order, and 17.50 at level C.
TEST_F(orders, give_way_to_a_price_level_on_their_invoice_also_when_a_price_is_mistyped_there) {
  // Emptying the mistyped 5 must lead back to the level chosen on the invoice: ten at 17.50 are
  // 175.00. Falling back on the order would give 150.00.
  EXPECT_EQ(company.play("open KO\nenter BAKER | PO-7 | 10 | RAKE\ngo UP:1\nenter 15\npress F10\n"
                         "expect @ = Add:\npress F9\nopen NV\nenter BAKER\ngo KO\nenter 2001\ngo PC:1\n"
                         "enter C\ngo UP:1\nenter 5\ngo UP:1\npress Delete Tab\nexpect AM:1 = 175.00\n"),
            "");
}

// The customer doesn't want the rest. Mending the invoice of what he got doesn't open the order again.
TEST_F(orders, closed_by_hand_stay_closed_when_an_invoice_is_mended) {
  ASSERT_EQ(company.play("open KO\nenter BAKER | PO-7 | 10 | HOSE\n" + filed +
                         "open NV\ngo KO\nenter 2001\ngo QS:1\nenter 4\npress F10\n" +
                         told("contains backordered") +
                         "open KO\ngo KO\nenter 2001\nclick Details\ngo FL\nenter 1\n" + filed),
            "");
  ASSERT_TRUE(flags_of("2001") & ko::flags::completed);
  // The rest goes on being counted on a closed order, but the item must not list it. HOSE is the
  // one line there, so the first open quantity tells all.
  const auto expect_closed_with = [&](const char* rest) {
    EXPECT_TRUE(flags_of("2001") & ko::flags::completed);
    EXPECT_EQ(open_orders_of("HOSE"), std::vector<std::string>{});
    EXPECT_EQ(text_in(read(T_ORDER, "2001").get(), ko::text::open), rest);
  };
  const std::string invoice = "open NV\ngo NV\nenter 1001\n";
  // Ten less 5 is 5. Voiding, un-voiding and mending move that figure up and down, and the order
  // stays closed throughout.
  ASSERT_EQ(company.play(invoice + "go QS:1\nenter 5\n" + filed), "");
  expect_closed_with("5");
  ASSERT_EQ(company.play(invoice + undone("V") + "expect @ = Add:"), "");
  expect_closed_with("10");
  ASSERT_EQ(company.play(invoice + undone("U") + "expect @ = Add:"), "");
  expect_closed_with("5");
  // This time the invoice brings all ten and would complete the order by itself. Voiding it
  // afterwards must not take away the mark that was set by hand.
  ASSERT_EQ(company.play(invoice + "go QS:1\nenter 10\n" + filed), "");
  expect_closed_with("0");
  ASSERT_EQ(company.play(invoice + undone("V") + "expect @ = Add:"), "");
  expect_closed_with("10");
}

TEST_F(orders, leave_a_quotation_open_that_was_reopened_and_tell_it_when_they_are_made_from_another) {
  const auto quoted = [](const char* item) {
    return "open QUOTE\nenter BAKER | 1 | "s + item + "\ngo EX\nenter 12312030\n" + filed;
  };
  // The three Backspaces take away the three characters of 1,5.
  const auto reopened = [](const char* quotation) {
    return "open QUOTE\ngo QN\nenter "s + quotation +
           "\nexpect FL = 1,5\nclick Details\ngo FL\npress Backspace x3 Enter\nexpect FL empty\n" + filed;
  };
  // A quotation keeps a reference to what was made from it. The count shows whether filing that
  // paper again has added a second one or dropped the first.
  const auto made_from = [&](const char* quotation) {
    const record_ptr r = read(T_ORDER, quotation);
    return occ_count_values(r.get(), ko::value::quotation);
  };
  // Q301 becomes an order and Q302 goes straight into an invoice, so both ways are covered. After
  // the reopening each of the two papers gets a new PO number, a change that has nothing to do
  // with its quotation and must not close it again.
  ASSERT_EQ(company.play(quoted("HOSE") + quoted("RAKE") + quoted("SHOVEL") +
                         "open KO\ngo QT\nenter Q301\nexpect CD empty\n" + filed +
                         "open NV\ngo KO\nenter Q302\n" + filed + reopened("Q301") + reopened("Q302") +
                         "open KO\ngo KO\nenter 2001\ngo BQ\nenter PO-1\n" + filed +
                         "open NV\ngo NV\nenter 1001\ngo BQ\nenter PO-2\n" + filed),
            "");
  for (const char* quotation : {"Q301", "Q302"}) {
    EXPECT_FALSE(flags_of(quotation) & ko::flags::completed) << quotation;
    EXPECT_EQ(made_from(quotation), 1);
  }
  // Giving the invoice another quotation moves the reference: Q302 loses it and Q303 gets it.
  ASSERT_EQ(company.play("open NV\ngo NV\nenter 1001\ngo KO\nenter Q303\n" + filed), "");
  EXPECT_EQ(made_from("Q302"), 0);
  EXPECT_EQ(made_from("Q303"), 1);
}

// Else a clerk who puts a wrong quotation right would have both orders shipped.
TEST_F(orders, tell_that_another_quotation_makes_another_order) {
  // Order 2001 is on the screen when the other quotation is named. It stays on file with its hose,
  // and the rake goes on under the next number.
  EXPECT_EQ(company.play("open QUOTE\nenter BAKER | 1 | HOSE\n" + filed + "enter BAKER | 1 | RAKE\n" + filed +
                         "open KO\ngo QT\nenter Q301\n" + filed + "go KO\nenter 2001\ngo QT\nenter Q302\n" +
                         "message Order 2001 stays\nanswer\nexpect KO = 2002\nexpect IN:1 = RAKE\n"),
            "");
}

// What he would pay with, and where it would have gone, was the other customer's affair.
TEST_F(orders, of_one_customer_serve_as_a_pattern_for_the_goods_of_another) {
  // The goods come over at 92.00 for the four, while tax and terms are those of BAKER: 7 % is
  // 6.44, which makes 98.44.
  ASSERT_EQ(company.play("open QUOTE\nenter MILLER\ngo QO:1\nenter 4 | SHOVEL\n" + filed +
                         "open NV\nenter BAKER\ngo KO\nenter Q301\n" + told("Use anyway", "Y") +
                         "expect ST empty\nexpect TR = NET 30\nexpect GT = 98.44\n"),
            "");
}

TEST_F(orders, of_another_salesman_stay_closed_to_a_user_who_is_limited) {
  ASSERT_TRUE(create_administrator("ANNA", "secret") && sign_on("ANNA", "secret"));
  ASSERT_TRUE(put_setting(db, "LSV", "Y"));
  // The last of these rights limits the others to the papers of her own salesman, whom put_user()
  // below names by the address of DANA.
  constexpr std::uint32_t rights = may::open | may::file | may::edit | may::own_salesman_only;
  ASSERT_TRUE(
      put_user({"DANA",
                "",
                {area::sales | area::orders | area::inventory},
                {{area::sales, right_to::sales_orders, rights}, {area::sales, right_to::quotations, rights}},
                true,
                address_of(T_NAME, "DANA")},
               "secret"));
  // Filed in this order, MILLER gets 2002 and Q301, the two numbers that are refused below.
  const auto taken = [](const char* screen, const char* customer) {
    return "open "s + screen + "\nenter " + customer + "\ngo QO:1\nenter 1 | HOSE\n" + filed;
  };
  ASSERT_EQ(company.play(taken("KO", "BAKER") + taken("KO", "MILLER") + taken("KO", "OAKS") +
                         taken("QUOTE", "MILLER") + taken("QUOTE", "BAKER")),
            "");
  // F3 goes from 2001 on to the order of OAKS and passes over 2002 between them, so leafing
  // through the file doesn't show a closed order either. The second argument has the script played
  // as DANA.
  EXPECT_EQ(
      company.play("open KO\ngo KO\nenter 2002\n" + told("belongs to another") +
                       "expect NM empty\ngo KO\nenter 2001\nexpect NM = BAKER\npress F3\nexpect NM = OAKS\n"
                       "open QUOTE\ngo QN\nenter Q301\n" +
                       told("belongs to another") + "expect NM empty\ngo QN\nenter Q302\nexpect NM = BAKER",
                   "DANA"),
      "");
}

TEST_F(orders, and_other_sales_have_the_usual_again_where_the_clerk_empties_a_field) {
  const std::string empty = "press Ctrl+A\npress Delete Enter\n";
  // Twelve rakes at 20.00 are 240.00 and their tax at 7 % is 16.80, so the emptied amount has to
  // bring back the usual price and not keep the 300 typed before. On the quotation a price of
  // 20.00 and a cost of 12.00 give the 40.00 in PP. The accounts and terms come back in the same
  // way.
  EXPECT_EQ(company.play("pass Abandon | Y\nopen KO\nenter BAKER | | 12 | RAKE\ngo ND:1\n" + empty +
                         "expect ND:1 = 12\ngo XP:1\nenter 300\ngo XP:1\n" + empty +
                         "expect XP:1 = 240.00\ngo TX:1\n" + empty +
                         "expect TX:1 = Y\nexpect SX = 16.80\ngo AC:1\n" + empty +
                         "expect AC:1 = 4040\ngo TA\n" + empty + "expect TA = 1100\ngo TR\n" + empty +
                         "expect TR = NET 30\nclose\n"
                         "open QUOTE\nenter BAKER | 12 | RAKE\ngo PP:1\n" +
                         empty + "expect UP:1 = 20.0000\ngo UC:1\n" + empty +
                         "expect UC:1 = 12.0000\nexpect PP:1 = 40.00\nclose\n"
                         "open NV\nenter BAKER | | 12 | RAKE\ngo AM:1\nenter 300\ngo AM:1\n" +
                         empty + "expect AM:1 = 240.00\ngo AC:1\n" + empty + "expect AC:1 = 4040\ngo TN\n" +
                         empty + "expect TN = 1100\ngo TR\n" + empty + "expect TR = NET 30\ngo TC\n" + empty +
                         "expect TC = 2100\n"),
            "");
}

// It was quoted at its own cost of 20.00, which some bill has booked as a purchase.
TEST_F(orders, take_nothing_from_the_stock_for_work) {
  ASSERT_EQ(
      company.play("open QUOTE\nenter BAKER\ngo DS:1\nenter Digging\ngo UP:1\nenter 30\ngo UC:1\nenter 20\n" +
                   filed + "open KO\nenter BAKER\ngo QT\nenter Q301\n" + filed +
                   "open NV\nenter BAKER\ngo KO\nenter 2001\n" + filed),
      "");
  // The cost of 20.00 goes from 5100 to 5040, and no stock account is touched. The sale is 30.00
  // with 2.10 tax, and the five figures add up to zero.
  EXPECT_EQ(accounts(),
            (figures{{"1100", 32'10}, {"2100", -2'10}, {"4040", -30'00}, {"5040", 20'00}, {"5100", -20'00}}));
}

TEST_F(orders, take_nothing_from_the_stock_for_a_quoted_item_that_becomes_work) {
  ASSERT_EQ(company.play("open QUOTE\nenter BAKER | 2 | SHOVEL\n" + filed +
                         "open KO\nenter BAKER\ngo QT\nenter Q301\ngo IN:1\npress Ctrl+A Delete Enter\n"
                         "go DS:1\nenter Digging\n" +
                         filed + "open NV\nenter BAKER\ngo KO\nenter 2001\n" + filed),
            "");
  // No cost is booked at all: if that of the two shovels had stayed on the line, there would be
  // two more accounts here.
  EXPECT_EQ(accounts(), (figures{{"1100", 53'50}, {"2100", -3'50}, {"4040", -50'00}}));
}

// Somebody who isn't in the files is quoted, and what he orders is found by the number he gave.
TEST_F(orders, and_quotations_are_for_people_who_come_once) {
  // A customer and the name typed into OO displace each other. Choosing MILLER empties OO and
  // brings his terms and no tax; emptying NM again must bring back NET 30 and a tax, and leave
  // nothing of his in ST or SM. The PO number A-1, used a second time, leads back to order 2001
  // with its address. The remarks after # belong to the script.
  ASSERT_EQ(company.play(R"(
    open QUOTE
    go OO
    enter Ada Hill | 4 Mill Lane
    go NM
    enter MILLER
    expect OO:2 empty
    expect PH = 3195550112
    press F6
    go OO
    enter Ada Hill | 4 Mill Lane
    go QO
    enter 2 | HOSE
    press F10
    expect @ = Add:
    open KO
    go QT
    enter Q301
    expect OO = Ada Hill
    go BQ
    enter A-1
    press F10
    expect @ = Add:
    go BQ
    enter A-1
    message has been used
    answer Y
    expect KO = 2001
    expect OO:2 = 4 Mill Lane
    press F6
    enter BAKER
    go NM
    press Delete Tab              # it isn't for him after all
    go OO
    enter Ada Hill
    go QO
    enter 1 | RAKE
    go NM
    enter MILLER                  # who pays no tax
    expect SX = 0.00
    expect TR = 2%10,NET 30
    expect OO empty
    go NM
    press Delete Tab
    go OO
    enter Ada Hill
    expect SX = 1.20
    expect TR = NET 30
    expect ST empty
    expect SM empty
    press F10
    expect OO empty
    open NV
    go KO
    enter 2001
    expect OO = Ada Hill
    expect OO:2 = 4 Mill Lane)"),
            "");
}

// Its first delivery has been invoiced when the clerk sees that he forgot to say so, and then that he was
// right.
TEST_F(orders, wait_for_more_once_they_are_standing_ones_and_not_when_that_was_a_mistake) {
  // Hides the filed of the fixtures. Standing only selects what CY holds; the steps added to it
  // below type over that or delete it.
  const std::string filed = "press F10\nexpect NM empty\n", shown = filed + "go KO\nenter 2001\n",
                    standing = "click Details\ngo CY\npress Home Shift+End\n";
  // All 5 have been invoiced. WEEKLY makes the order wait for 5 again, and emptying CY gives 0:
  // the delivery must still be known from the invoice, although the order didn't count it in
  // between.
  EXPECT_EQ(
      company.play("open KO\ngo NM\nenter BAKER\ngo QO:1\nenter 5 | SHOVEL\n" + filed +
                   "open NV\ngo KO\nenter 2001\n" + filed + "close\ngo KO\nenter 2001\nexpect ND:1 = 0\n" +
                   standing + "enter WEEKLY\n" + shown + "expect ND:1 = 5\n" + standing +
                   "press Delete Enter\n" + shown + "expect ND:1 = 0\n"),
      "");
  EXPECT_TRUE(flags_of("2001") & ko::flags::completed);
}

// As when the first order was deleted, and the second has come into its place in the file.
TEST_F(orders, get_nothing_from_the_invoice_of_another) {
  const std::string taken = "open KO\nenter BAKER\ngo QO:1\nenter 10 | HOSE\n" + filed,
                    invoiced = "open NV\ngo KO\nenter 2001\ngo QS:1\nenter 4\n" + filed,
                    invoice = "open NV\ngo NV\nenter 1001\n";
  ASSERT_EQ(company.play("pass contains backordered\n" + taken + taken + invoiced +
                         "open NV\ngo KO\nenter 2002\ngo QS:1\nenter 1\n" + filed),
            "");
  // Writes straight into the file, past the screens: invoice 1001 keeps the number of order 2001
  // but points to the record of 2002.
  record_ptr r = lock_of(db, T_INVOICE, address_of(T_INVOICE, "1001"));
  occ_put_value(r.get(), nv::value::order, 1, address_of(T_ORDER, "2002"));
  rcwrtd(db, r);
  ASSERT_EQ(
      company.play(invoice + "go QS:1\nenter 3\n" + filed + invoice + undone("V") + "expect @ = Add:\n"), "");
  // Ten less the 1 of its own invoice 1002. Neither the change of 1001 from 4 to 3 nor its voiding
  // may alter that.
  EXPECT_EQ(text_in(read(T_ORDER, "2002").get(), ko::text::open), "9");
}

// He looks for a document that this screen doesn't show, or goes on with his own.
TEST_F(orders, and_quotations_are_not_lost_to_the_number_of_another) {
  // After N the field shows 2001 again, so the changed quantity is filed under its own number and
  // doesn't overwrite 2002. On the quotation screen an order's number is refused, and the
  // unfinished quotation keeps its number and its line.
  EXPECT_EQ(company.play("open KO\nenter BAKER | PO-1 | 1 | HOSE\n" + filed +
                         "enter BAKER | PO-2 | 1 | RAKE\n" + filed +
                         "go KO\nenter 2001\ngo QO:1\nenter 3\ngo KO\nenter 2002\n"
                         "message Abandon\nanswer N\nexpect KO = 2001\n" +
                         filed +
                         "open QUOTE\nenter BAKER\ngo QO:1\nenter 2 | SHOVEL\ngo QN\nenter 2001\n"
                         "message That is a Sales Order number\nanswer\nexpect QN = Q301\nexpect QO:1 = 2\n"),
            "");
}

// The salesman's part of a working day. Its figures were worked out by hand from library/company.
TEST_F(orders, go_from_the_quotation_to_the_last_invoice) {
  // Comes before the script, since papers are printed as they are filed.
  print_when_filed("567");
  ASSERT_TRUE(put_setting(db, "ALLOW ORDER SUMMARY", "Y"));
  // Prices are cut off and not rounded: a cost of 22.3333 at 25 % is 29.777 and gives 29.77.
  // Freight bears no tax, so the 6 % are of 906.24, and 946.24 + 54.37 is 1,000.61. The mower adds
  // 370.00 and 22.20, which gives 1,392.81. Hiding the detail and showing it again must leave the
  // total alone.
  ASSERT_EQ(company.play(R"(
    open QUOTE
    enter GREEN | 100 | MULCH                   # his own price, 4.25
    message Using Special Price
    enter 12 | HOSE | 2 | BEDKIT
    expect UC:2 = 22.3333                       # ten at 22.00, two at 24.00
    expect PP:2 = 36.19
    go PP:2
    enter 25
    expect UP:2 = 29.7700
    expect PP:3 = 46.77                         # ten mulch and gloves, 33.00, for 62.00
    go PP:4
    enter 50                                    # paid for with the kit
    expect UP:4 empty
    go QO:6
    press F12
    expect screen INVOICEWEIGHT
    enter 40
    expect SU = 946.24                          # 425.00 + 357.24 + 124.00 + freight
    expect WG = 54.37                           # 6 %
    expect TP = 32.99                           # costs 300.00 + 268.00 + 66.00
    press Alt+F10
    message Copy this record
    answer Y
    expect QN = Q302
    press F10
    press Shift+F10
    expect screen QUOTE
    go NM
    type GREEN
    press F4 F3
    expect QN = Q301
    press F3
    expect QN = Q302
    expect FL = 5
    press F10                                   # it was only looked at
    expect @ = Add:
    press F9

    open KO
    enter GREEN
    go QT
    type *
    type Q301
    press Enter
    expect QT = Q301
    expect KO = 2001
    expect GT = 1,000.61
    go QO:1
    enter 2500
    message exceeds credit limit                # 10,000.00
    answer
    go QO:1
    enter 100
    click Code
    message Hide order detail
    answer Y
    message How many items does the 1st group represent
    answer 1
    expect GT = 1,000.61
    click Code
    message Show order detail
    answer Y
    expect GT = 1,000.61
    go QO:7
    enter 1 | MOWER                             # 370.00
    expect at QO:8
    expect GT = 1,392.81
    go BQ
    enter G-88
    press Ctrl+F10
    expect screen MEMDOCSAVE
    enter Spring beds
    press F10
    expect screen KO
    expect KO = 2002
    go BQ
    enter G-88
    message has been used
    answer Y
    expect KO = 2001
    press F10                                   # prints nothing again
    expect @ = Add:
    press F9

    today 06152026
    open MEMORIZED
    press F10
    expect screen KO
    expect KO = 2002
    expect SD = 06152026                        # as on any new order
    expect GT = 1,392.81
    press F9)"),
            "");
  // Papers that were filed again unchanged must add nothing to these four.
  EXPECT_EQ(printed.count(), 4u);
  const std::string printed_forms = printed.text();
  for (const char* part : {"Quotation", "Quote no. Q302", "Freight 1 40.00 40.00", "Total $1,000.61",
                           "Order Acknowledgement", "Total $1,392.81", "Picking List"})
    EXPECT_NE(printed_forms.find(part), printed_forms.npos) << part << "\n" << printed_forms;

  // Another clerk ships a part of it, and the quotation goes.
  ASSERT_EQ(company.play(R"(
    open NV
    go KO
    enter 2001
    press Enter                                 # the first of the mowers
    expect IN:7 = MOWER.M1001
    go QS:1
    enter 60
    go QS:2
    enter 4
    press F10
    message contains backordered
    answer
    expect NM empty
    open QUOTE
    go QN
    enter 2001
    message That is a Sales Order number
    answer
    go QN
    enter Q301
    click Orders
    expect KO = KO:2001
    press F8
    message Delete
    answer D
    expect @ = Add:
    open KO
    go KO
    enter 2001
    expect QT empty
    expect ND:2 = 8)"),
            "");
  // In cents, without tax, the tax and both together: 40 at 4.25 are 170.00 and 8 at 29.77 are
  // 238.16, which makes 408.16, and the tax on it is 24.49.
  EXPECT_EQ(asked("get_ko_total"), "40816,2449,43265");  // 40 mulch and 8 hoses, 6 %
  // The whole order and not its rest, in ten-thousandths: 1,316.24 and the unrounded tax of
  // 76.5744 are 1,392.8144.
  EXPECT_EQ(asked("ko_total_price"), "13928144");
}

}

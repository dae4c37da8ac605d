// Quotations and sales orders as clerks enter them: what they list, and what invoices leave open of them.
#include "corekit/corekit.h"
#include "exports.h"
#include "tests/fixtures/invoices.h"
#include "tests/fixtures/printed_papers.h"

namespace {

using namespace std::string_literals;

struct orders : invoices {
  // The orders that an item lists, by number.
  std::vector<std::string> open_orders_of(const char* item) const {
    const record_ptr r = read(T_ITEM, item);
    std::vector<std::string> numbers;
    for (int n = 1; n <= occ_count_values(r.get(), inventory::value::orders); ++n)
      numbers.push_back(
          text_in(read_of(db, T_ORDER, occ_value(r.get(), inventory::value::orders, n)).get(), 1));
    return numbers;
  }
  std::int64_t flags_of(const char* number) const {
    return fixed_int(read(T_ORDER, number).get(), ko::fixed::flags);
  }

  // What other modules ask of an order.
  std::string asked(const char* what, const char* number = "2001") const {
    load_modules((build_folder() / "modules").c_str());
    current_pws()->handover = address_of(T_ORDER, number);
    EXPECT_EQ(call_export("ko", what, ""), 0);
    return current_pws()->request_text;
  }

  const printed_papers printed{company};
  void print_when_filed(const char* letters) const {
    ASSERT_TRUE(create_administrator("ANNA", "secret") && sign_on("ANNA", "secret"));
    ASSERT_TRUE(printed.begin(db, letters));
  }
};

// Else it would be taxed as if the goods stayed at the customer's place.
TEST_F(orders, are_not_filed_for_a_place_that_nobody_knows_nor_are_quotations_or_invoices) {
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
  const auto deleted = [](const std::string& screen, const std::string& number) {
    return "open " + screen + "\nenter " + number + "\npress F8\n" + told("Delete", "Y") + "press F9 F10\n" +
           told(number + " is no longer on file") + told("not been filed");
  };
  const std::tuple<const char*, const char*, const char*> kinds[] = {
      {"QUOTE", "AR", "OAKS"}, {"KO", "AR", "BIRCH"}, {"BQ", "AP", "CLAYVALLEY"}};
  for (const auto& [screen, names, name] : kinds)
    EXPECT_EQ(
        company.play("open INVENTORY\nenter BOOTS | Rubber boots\npress F10\nexpect CODE empty\npress F9\n"
                     "open "s +
                     screen + "\ngo NM\nenter " + name + "\ngo QO:1\nenter 2 | BOOTS\n" +
                     deleted("INVENTORY", "BOOTS") + "go IN:1\nenter RAKE\n" + deleted(names, name)),
        "");
  EXPECT_TRUE(all(T_ORDER).empty() && all(T_BQ).empty());
}

// What was offered would stay open, to be ordered again.
TEST_F(orders, are_not_filed_with_a_mistyped_quotation) {
  EXPECT_EQ(company.play("open KO\nenter BAKER\ngo QO:1\nenter 1 | SHOVEL\ngo QT\nenter Q310\n"
                         "message Quote not found\nanswer\npress F10\nmessage Which quote\nanswer\n"
                         "expect at QT\npress Delete Enter F10\nexpect NM empty\n"),
            "");
}

// One that was filed again stands behind the others in the customer's index.
TEST_F(orders, and_quotations_are_listed_by_number) {
  const auto file = [](const char* screen, const char* first) {
    const std::string one = "enter BAKER\ngo QO:1\nenter 1 | SHOVEL\npress F10\nexpect NM empty\n";
    return "open "s + screen + "\n" + one + one + "go " + first +
           "\ngo QO:1\nenter 2\npress F10\nexpect NM empty\npress F9\n";
  };
  EXPECT_EQ(
      company.play("pass Abandon | Y\n" + file("KO", "KO\nenter 2001") + file("QUOTE", "QN\nenter Q301") +
                   "open NV\nenter BAKER\ngo KO\ntype *\npress Enter\nexpect KO = 2001\npress F9\n"
                   "open KO\nenter BAKER\ngo QT\ntype *\npress Enter\nexpect QO:1 = 2\n"),
      "");
}

TEST_F(orders, are_open_until_all_is_invoiced) {
  using numbers = std::vector<std::string>;
  const std::string taken =
      "open KO\nenter BAKER | PO-7 | 2 | SHOVEL | 10 | HOSE\nexpect GT = 481.50\n" + filed;
  const std::string mend =
      "open KO\ngo KO\nenter 2001\nexpect ND:2 = 6\ngo QO:2\nenter 12\nexpect ND:2 = 8\n" + filed;
  ASSERT_EQ(company.play(taken + "open NV\ngo KO\nenter 2001\ngo QS:2\nenter 4\npress F10\n" +
                         told("contains backordered") + mend),
            "");
  EXPECT_EQ(accounts()["1100"], 22470);  // 210.00 and 7 %
  EXPECT_EQ(open_orders_of("HOSE"), numbers{"2001"});
  EXPECT_EQ(flags_of("2001"), ko::flags::backordered | ko::flags::refiled);

  const std::string wanted = "open KO\ngo KO\nenter 2001\ngo QO:2\nenter ";  // no more than there came
  ASSERT_EQ(company.play(wanted + "4\n" + filed), "");
  EXPECT_EQ(open_orders_of("HOSE"), numbers{});
  EXPECT_EQ(flags_of("2001"), ko::flags::completed | ko::flags::refiled);
  ASSERT_EQ(company.play(wanted + "12\n" + filed), "");

  ASSERT_EQ(company.play("open NV\ngo KO\nenter 2001\nexpect QS = 8\nexpect IN:2 empty\n" + filed), "");
  EXPECT_EQ(open_orders_of("HOSE"), numbers{});
  EXPECT_TRUE(flags_of("2001") & ko::flags::completed);

  // More of it is ordered: it is open again. A copy begins with nothing shipped.
  ASSERT_EQ(company.play("open KO\ngo BQ\ntype PO-7\npress F4 F3\ngo QO:1\nenter 3\npress Alt+F10\n" +
                         told("Copy this record", "Y") + "expect KO = 2002\nexpect ND:2 = 12\npress F10\n" +
                         told("Ship date error") + "expect at SD\nenter 12312026\n" + filed),
            "");
  EXPECT_FALSE(flags_of("2001") & ko::flags::completed);
  EXPECT_EQ(open_orders_of("SHOVEL"), (numbers{"2002", "2001"}));
  ASSERT_EQ(company.play("open KO\ngo KO\nenter 2001\npress F8\n" + told("Delete", "D") + "expect @ = Add:"),
            "");
  EXPECT_EQ(open_orders_of("SHOVEL"), numbers{"2002"});
}

TEST_F(orders, are_quoted_without_tax_on_what_is_never_taxed) {
  EXPECT_EQ(company.play("open QUOTE\nenter BAKER | 2 | FEED | 1 | HOSE\nexpect TX:1 = N\nexpect TX:2 = Y\n"),
            "");
}

TEST_F(orders, and_quotations_go_on_below_their_lines_when_the_customer_is_corrected) {
  for (const auto& [screen, onto_lines] : {std::pair{"KO", " | | "}, {"QUOTE", " | "}})
    EXPECT_EQ(
        company.play("open "s + screen + "\nenter BAKER" + onto_lines + "2 | FEED\ngo NM\nenter MILLER" +
                     onto_lines + "1 | HOSE\nexpect IN:1 = FEED\nexpect IN:2 = HOSE\n"),
        "")
        << screen;
}

TEST_F(orders, tell_what_their_invoices_that_stand_have_left_open_and_when_the_last_one_came) {
  const auto invoiced = [](const char* day, const char* quantity) {
    return "open NV\ngo KO\nenter 2001\ngo DT\nenter "s + day + "\ngo QS:1\nenter " + quantity + "\n" + filed;
  };
  const auto changed = [](const char* number, const std::string& steps) {
    return "open NV\ngo NV\nenter "s + number + "\n" + steps +
           "expect NM empty\nopen KO\ngo KO\nenter 2001\n";
  };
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
  ASSERT_EQ(company.play("pass contains backordered\nopen KO\nenter BAKER | PO-7 | 10 | HOSE\n" + filed +
                         invoiced("6") + invoiced("6") + second + undone("V") + second + undone("U") +
                         "expect @ = Add:\n" + second + undone("V") + invoiced("1") + second + undone("U") +
                         told("Order 2001 waits for less", "N") + "expect NV = 1002\n"),
            "");
}

// The first invoice has left a rest on backorder, the second hasn't brought all of it, the third has.
TEST_F(orders, are_on_backorder_as_long_as_an_invoice_that_stands_has_left_a_rest) {
  const auto invoiced = [](const char* ordered, const char* shipped) {
    return "open NV\ngo KO\nenter 2001\ngo QO:1\nenter "s + ordered + "\ngo QS:1\nenter " + shipped + "\n" +
           filed;
  };
  const auto changed = [](const char* number, const char* how) {
    return "open NV\ngo NV\nenter "s + number + "\n" + undone(how) + "open KO\ngo KO\nenter 2001\n";
  };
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
                    rests = order + "expect ND:1 = 5\nexpect ND:2 = 2\n";
  ASSERT_EQ(company.play("pass contains backordered\nopen KO\nenter BAKER | | 10 | RAKE | 5 | RAKE\n" +
                         filed + taken + "go QS:2\nenter 2\n" + filed + taken + "go QS:1\nenter 8\n" + filed +
                         "open NV\n" + recall("1001") + undone("V") + rests + "open NV\n" + recall("1002") +
                         "go BQ\nenter PO-8\n" + filed + rests),
            "");
}

TEST_F(orders, and_quotations_are_used_by_two_stations_only_when_the_second_wants_that) {
  const auto by_two = [](const std::string& taken, const std::string& name) {
    return taken + taken + filed + "press F9\nexpect QO:1 = 2\npress F10\n" +
           told(name + " has been completed since", "N") + "expect QO:1 = 2\npress F9\n" +
           told("Abandon", "Y") + "expect menu\n";
  };
  ASSERT_EQ(company.play("open QUOTE\nenter BAKER\ngo QO:1\nenter 2 | SHOVEL\n" + filed + "press F9\n" +
                         by_two("open KO\ngo QT\nenter Q301\nexpect QO:1 = 2\n", "Quote Q301") +
                         by_two("open NV\ngo KO\nenter 2001\nexpect QO:1 = 2\n", "Order 2001")),
            "");
  EXPECT_EQ(customers(), (figures{{"BAKER", 53'50}}));
}

// A wrong item and a wrong text were shipped, and corrected on the invoice first.
TEST_F(orders, wait_for_nothing_that_a_corrected_invoice_has_brought) {
  const std::string corrected = "go IN:1\nenter RAKE\ngo DS:2\nenter Mending\n" + filed,
                    shown = "open KO\ngo KO\nenter 2001\n";
  EXPECT_EQ(
      company.play(
          "pass contains backordered\npass refile | Y\nopen KO\nenter BAKER | | 2 | HOSE\ngo QO:2\nenter 1\n"
          "go DS:2\nenter Repair\ngo UP:2\nenter 50\ngo QO:3\nenter 5 | SHOVEL\n" +
          filed + "open NV\ngo KO\nenter 2001\ngo QS:3\nenter 3\n" + filed + "go NV\nenter 1001\n" +
          corrected + shown + corrected + shown +
          "expect ND:1 = 0\nexpect ND:2 = 0\nexpect ND:3 = 2\nopen NV\ngo NV\nenter 1001\npress F8\n" +
          told("Void or delete", "V") + "expect @ = Add:\n" + shown +
          "expect ND:1 = 2\nexpect ND:2 = 1\nexpect ND:3 = 5\n"),
      "");
}

TEST_F(orders, that_got_another_price_or_were_deleted_meanwhile_are_not_invoiced_unasked) {
  const std::string order = "open KO\ngo KO\nenter 2001\n", back = "press F9\npress F10\n";
  EXPECT_EQ(
      company.play("open KO\nenter BAKER | | 2 | SHOVEL\n" + filed + "open NV\ngo KO\nenter 2001\n" + order +
                   "go UP:1\nenter 20\n" + filed + back + told("Order 2001 has been changed", "N") + order +
                   "press F8\n" + told("elete", "D") + "expect NM empty\n" + back +
                   told("2001 has been deleted", "N") + "press F10\n" + told("2001 has been deleted", "Y") +
                   "expect NM empty\n"),
      "");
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
                   "open KO\ngo KO\nenter 2001\ngo QO:1\nenter 3\ngo UP:1\nenter 20\n" + filed +
                   "press F9\npress F10\n" + told("Order 2001 has been changed", "N") +
                   "go KO\nenter 2001\nexpect QO:1 = 3\nexpect UP:1 = 20.00\npress F10\nexpect NM empty\n"),
      "");
}

// 4 packages have gone with 45 bags of mulch, when 12 are wanted instead of 10.
TEST_F(orders, of_a_kit_wait_for_what_is_left_of_its_components) {
  ASSERT_EQ(company.play("open KO\nenter BAKER | PO-7 | 10 | BEDKIT\n" + filed +
                         "open NV\ngo KO\nenter 2001\ngo QS:1\nenter 4\ngo QS:2\nenter 45\npress F10\n" +
                         told("contains backordered") +
                         "open KO\ngo KO\nenter 2001\ngo QO:1\nenter 12\nexpect ND:1 = 8\nexpect ND:2 = 75\n"
                         "expect ND:3 = 8\ngo QO:1\npress Ctrl+G\nexpect ND:2 = 75\nexpect ND:4 = 12\n"
                         "expect ND:5 = 120\nexpect GT = 1592.16\n" +
                         filed),
            "");
  ASSERT_EQ(company.play("open NV\ngo NV\nenter 1001\n" + undone("V") +
                         "open KO\ngo KO\nenter 2001\nexpect ND:1 = 12\nexpect ND:2 = 120\nexpect ND:4 = 12\n"
                         "expect ND:5 = 120\n"),
            "");
}

// 3 bags of mulch have gone ahead of 11 packages, which have 10 each.
TEST_F(orders, of_a_kit_ship_whole_kits_after_some_of_a_component) {
  const std::string invoice = "open NV\nenter BAKER\ngo KO\nenter 2001\n";
  EXPECT_EQ(company.play("pass backordered\nopen KO\nenter BAKER | | 11 | BEDKIT\n" + filed + invoice +
                         "go QS:1\nenter 0\ngo QS:2\nenter 3\n" + filed + invoice +
                         "expect QS:2 = 107\ngo QS:1\nenter 2\nexpect QS:2 = 20\nexpect QS:3 = 2\n"
                         "go QS:1\nenter 11\nexpect QS:2 = 107\ngo QO:1\nenter 3\nexpect QS:2 = 30\n"
                         "go QO:1\nenter 11\nexpect QS:2 = 107\ngo QS:1\nenter 2\n" +
                         filed + "press F2\ngo QS:1\nenter 4\nexpect QS:2 = 40\n" + filed + invoice +
                         "expect QS:1 = 7\nexpect QS:2 = 67\n" + filed + recall("1002") +
                         "go QS:1\nenter 5\nexpect QS:2 = 50\npress F6\n"
                         "open KO\nenter BAKER | | 3 | BEDKIT | 2 | BEDKIT\n" +
                         filed +
                         "open NV\nenter BAKER\ngo KO\nenter 2002\ngo QS:1\nenter 0\ngo QS:4\nenter 0\n"
                         "go QS:5\nenter 3\n" +
                         filed +
                         "enter BAKER\ngo KO\nenter 2002\nexpect QS:5 = 17\n"
                         "go QS:4\nenter 1\nexpect QS:5 = 10\n"),
            "");
}

// What a package brings isn't for who waits for loose mulch: the order said that all had come.
TEST_F(orders, of_loose_goods_beside_a_kit_wait_for_them_when_too_many_kits_have_gone) {
  const std::string invoice = "open NV\nenter BAKER\ngo KO\nenter ", order = "open KO\ngo KO\nenter ";
  EXPECT_EQ(
      company.play("pass backordered\nopen KO\nenter BAKER | | 10 | MULCH | 3 | BEDKIT\n" + filed + invoice +
                   "2001\ngo QS:1\nenter 0\ngo QS:2\nenter 1\n" + filed + "press F2\ngo QS:2\nenter 5\n" +
                   filed + order + "2001\nexpect ND:1 = 10\nexpect ND:2 = 0\nexpect ND:3 = 0\nclose\n" +
                   "open KO\nenter BAKER | | 10 | MULCH\n" + filed + invoice +
                   "2002\ngo QS:1\nenter 4\ngo QO:2\nenter 1 | BEDKIT\n" + filed + order +
                   "2002\nexpect ND:1 = 6\n"),
      "");
}

TEST_F(orders, of_a_kit_have_had_its_components_that_are_priced_by_themselves_on_the_invoice) {
  EXPECT_EQ(company.play("pass backordered\nopen KO\nenter BAKER | | 10 | MULCH | 3 | BEDKIT\n" + filed +
                         "open NV\nenter BAKER\ngo KO\nenter 2001\ngo IN:3\nenter MULCH\n" +
                         told("Price the components too", "Y") + filed +
                         "open KO\ngo KO\nenter 2001\nexpect ND:1 = 0\nexpect ND:3 = 0\n"),
            "");
}

// The clerk takes hoses for the kit, and thinks better of it.
TEST_F(orders, of_a_kit_that_is_put_back_wait_for_what_they_did) {
  ASSERT_EQ(company.play("pass contains backordered\nopen KO\nenter BAKER | PO-7 | 4 | BEDKIT\n" + filed +
                         "open NV\ngo KO\nenter 2001\ngo QS:1\nenter 1\n" + filed +
                         "open KO\ngo KO\nenter 2001\ngo IN:1\nenter HOSE\nexpect ND:1 = 4\n"
                         "expect IN:2 empty\ngo IN:1\nenter BEDKIT\nexpect ND:1 = 3\nexpect ND:2 = 30\n"
                         "expect ND:3 = 3\n" +
                         filed + "open NV\ngo NV\nenter 1001\n" + undone("V") +
                         "expect @ = Add:\nopen KO\ngo KO\nenter 2001\nexpect ND:1 = 4\nexpect ND:2 = 40\n"
                         "expect ND:3 = 4\n"),
            "");
}

TEST_F(orders, ask_before_they_leave_their_invoices_to_another_customer) {
  const std::string to_miller = "open KO\ngo KO\nenter 2001\ngo NM\nenter MILLER\npress F10\n",
                    asked = "invoiced to BAKER";
  ASSERT_EQ(
      company.play("open KO\nenter BAKER | PO-7 | 4 | HOSE\n" + filed + "open NV\ngo KO\nenter 2001\n" +
                   filed + to_miller + told(asked, "N") + "expect at NM\npress F10\n" + told(asked, "Y") +
                   "expect @ = Add:\nopen NV\ngo NV\nenter 1001\ngo NM\n" + "enter MILLER\n" + filed),
      "");
  EXPECT_EQ(customers().count("BAKER"), 0u);
}

TEST_F(orders, take_a_price_where_an_invoice_does_and_tell_what_exceeds_them) {
  EXPECT_EQ(company.play("open KO\nenter BAKER | PO-7 | 2\ngo DS:1\nenter Planting\nexpect at UP:1\n"
                         "enter 30.00\nexpect XP:1 = 60.00\ngo ND:1\nenter 3\n" +
                         told("More is to be shipped than was ordered") + "expect ND:1 = 3\n"),
            "");
  EXPECT_EQ(
      company.play("pass contains backordered\nopen KO\nenter BAKER | PO-8 | 5 | HOSE\n" + filed +
                   "open NV\ngo KO\nenter 2001\ngo QS:1\nenter 3\n" + filed +
                   "open KO\ngo KO\nenter 2001\ngo ND:1\nenter 1\ngo ND:1\nenter 2\ngo ND:1\nenter 3\n" +
                   told("More is to be shipped than was ordered")),
      "");
}

TEST_F(orders, keep_what_is_to_be_shipped_when_a_mistyped_quantity_is_put_right) {
  EXPECT_EQ(company.play("open KO\nenter BAKER | PO-7 | 25 | HOSE\ngo ND:1\nenter 2\ngo QO:1\nenter 3\n"
                         "expect ND:1 = 2\ngo QO:1\nenter 1\nexpect ND:1 = 1\npress F11\nexpect @ = Select:\n"
                         "go QO:2\nenter 25 | RAKE\ngo ND:2\nenter 2\ngo QO:2\nenter 3\nexpect ND:2 = 2\n"),
            "");
}

TEST_F(orders, have_work_done_whose_quantity_was_mistyped_and_emptied) {
  EXPECT_EQ(company.play("open KO\nenter BAKER | PO-7\ngo DS:1\nenter Work\ngo QO:1\nenter 20\ngo QO:1\n"
                         "press Delete Enter\ngo XP:1\nenter 31\npress F10\nexpect @ = Add:\npress F9\n"
                         "open NV\nenter BAKER\ngo KO\nenter 2001\nexpect AM:1 = 31.00\n"),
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
  const auto expect_closed_with = [&](const char* rest) {
    EXPECT_TRUE(flags_of("2001") & ko::flags::completed);
    EXPECT_EQ(open_orders_of("HOSE"), std::vector<std::string>{});
    EXPECT_EQ(text_in(read(T_ORDER, "2001").get(), ko::text::open), rest);
  };
  const std::string invoice = "open NV\ngo NV\nenter 1001\n";
  ASSERT_EQ(company.play(invoice + "go QS:1\nenter 5\n" + filed), "");
  expect_closed_with("5");
  ASSERT_EQ(company.play(invoice + undone("V") + "expect @ = Add:"), "");
  expect_closed_with("10");
  ASSERT_EQ(company.play(invoice + undone("U") + "expect @ = Add:"), "");
  expect_closed_with("5");
  ASSERT_EQ(company.play(invoice + "go QS:1\nenter 10\n" + filed), "");
  expect_closed_with("0");
  ASSERT_EQ(company.play(invoice + undone("V") + "expect @ = Add:"), "");
  expect_closed_with("10");
}

TEST_F(orders, leave_a_quotation_open_that_was_reopened_and_tell_it_when_they_are_made_from_another) {
  const auto quoted = [](const char* item) {
    return "open QUOTE\nenter BAKER | 1 | "s + item + "\ngo EX\nenter 12312030\n" + filed;
  };
  const auto reopened = [](const char* quotation) {
    return "open QUOTE\ngo QN\nenter "s + quotation +
           "\nexpect FL = 1,5\nclick Details\ngo FL\npress Backspace x3 Enter\nexpect FL empty\n" + filed;
  };
  const auto made_from = [&](const char* quotation) {
    const record_ptr r = read(T_ORDER, quotation);
    return occ_count_values(r.get(), ko::value::quotation);
  };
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
  ASSERT_EQ(company.play("open NV\ngo NV\nenter 1001\ngo KO\nenter Q303\n" + filed), "");
  EXPECT_EQ(made_from("Q302"), 0);
  EXPECT_EQ(made_from("Q303"), 1);
}

// 55 percent make 26.66 of a rake. The price was typed before, or since.
TEST_F(orders, are_quoted_at_the_typed_price_when_a_margin_that_was_mistyped_beside_it_is_emptied) {
  const std::string price = "go UP:1\nenter 19.00\n", margin = "go PP:1\nenter 55\nexpect UP:1 = 26.6600\n",
                    emptied = "go PP:1\npress Ctrl+A Delete Tab\nexpect LP:1 = 19.00\npress F6\n",
                    rake = "enter MILLER | 1 | RAKE\n";
  EXPECT_EQ(company.play("pass Abandon | Y\nopen QUOTE\n" + rake + price + margin + emptied + rake + margin +
                         price + emptied),
            "");
}

// Else a clerk who puts a wrong quotation right would have both orders shipped.
TEST_F(orders, tell_that_another_quotation_makes_another_order) {
  EXPECT_EQ(company.play("open QUOTE\nenter BAKER | 1 | HOSE\n" + filed + "enter BAKER | 1 | RAKE\n" + filed +
                         "open KO\ngo QT\nenter Q301\n" + filed + "go KO\nenter 2001\ngo QT\nenter Q302\n" +
                         "message Order 2001 stays\nanswer\nexpect KO = 2002\nexpect IN:1 = RAKE\n"),
            "");
}

// Work that isn't in the files, typed without a quantity: it is billed with the goods, once. A quantity
// that was typed before the order doesn't keep its lines away.
TEST_F(orders, and_quotations_bring_all_that_they_charge_onto_the_invoice) {
  const std::string lines =
      "go QO:1\nenter 2 | HOSE\ngo DS:2\nenter Advice\ngo UP:2\nenter 20.00\nexpect QO:2 = 1\n";
  ASSERT_EQ(
      company.play("pass contains backordered\nopen KO\nenter BAKER | PO-1\n" + lines + filed +
                   "open QUOTE\nenter BAKER\n" + lines + "go EX\nenter 12312030\n" + filed +
                   "open NV\ngo QO:1\nenter 3\ngo KO\nenter 2001\ngo QS:1\nenter 1\nexpect GT = 64.20\n" +
                   filed + "open NV\ngo KO\nenter 2001\nexpect GT = 42.80\n" + filed +
                   "open NV\ngo KO\nenter Q301\nexpect GT = 107.00\n" + filed),
      "");
  EXPECT_TRUE(flags_of("2001") & ko::flags::completed);

  // A kit that costs what its components do: 65.00 for three, and 21.67 for one
  record_ptr kit = lock_of(db, T_ITEM, address_of(T_ITEM, "BEDKIT"));
  occ_put_text(kit.get(), inventory::text::price, 0, "");
  rcwrtd(db, kit);
  EXPECT_EQ(company.play("open KO\nenter BAKER\ngo QO:1\nenter 3 | BEDKIT\ngo QO:2\nenter 10\n"
                         "expect UP:1 = 21.67\nexpect XP:1 = 65.01\ngo QO:4\nenter 3 | HOSE\ngo XP:4\n"
                         "enter 20.00\nexpect UP:4 = 6.66\nexpect XP:4 = 20.00\nexpect GT = 90.96\n" +
                         filed +
                         "go KO\nenter 2002\nexpect UP:4 = 6.66\nexpect XP:4 = 20.00\nexpect GT = 90.96\n"
                         "open NV\ngo KO\nenter 2002\nexpect AM:4 = 20.00\nexpect GT = 90.96\n" +
                         filed +
                         // Offered at 21.6667, which the order shows cut off. More mulch still costs more.
                         "open QUOTE\nenter BAKER\ngo QO:1\nenter 3 | BEDKIT\ngo QO:2\nenter 10\n" + filed +
                         "open KO\ngo QT\nenter Q302\nexpect XP:1 = 65.00\ngo QO:2\nenter 20\n"
                         "expect XP:1 = 114.99\n"),
            "");
}

// However many are ordered in the end, until another price is agreed on.
TEST_F(orders, of_a_quoted_kit_cost_what_was_offered) {
  const std::string corrected =
      "go QO:1\nenter 13\nexpect XP:1 = 952.66\ngo QO:1\nenter 14\nexpect XP:1 = 1,025.95\n";
  EXPECT_EQ(company.play("open QUOTE\nenter BAKER\ngo QO:1\nenter 14 | BEDKIT\ngo UP:1\nenter 73.2819\n" +
                         filed + "open KO\ngo QT\nenter Q301\nexpect XP:1 = 1,025.95\n" + corrected + filed +
                         "go KO\nenter 2001\n" + corrected + "go UP:1\nenter 73.28\n" + filed +
                         "go KO\nenter 2001\ngo QO:1\nenter 13\nexpect XP:1 = 952.64\n"),
            "");
}

TEST_F(orders, keep_what_was_typed_before_their_quotation) {
  EXPECT_EQ(company.play(
                "open QUOTE\ngo OO\nenter Jane Roe\ngo QO:1\nenter 10 | SHOVEL\ngo UP:1\nenter 22\n" + filed +
                "open KO\nenter GREEN | PO-7\ngo FX\nenter CAD\ngo QT\nenter Q301\n"
                "expect NM = GREEN\nexpect BQ = PO-7\nexpect UP:1 = 29.33\nexpect XP:1 = 293.30\n"),
            "");
}

// They would else cost nothing on the order, and 110.00 on its invoice.
TEST_F(orders, charge_all_components_that_are_to_be_priced_too) {
  EXPECT_EQ(company.play(
                "open KO\nenter BAKER\ngo QO:1\nenter 2 | BEDKIT\ngo QO:2\npress Ctrl+B\nenter 3 | HOSE\n" +
                told("Price the components too", "Y") +
                "expect XP:2 = 120.00\nexpect XP:3 = 100.00\nexpect XP:4 = 10.00\nexpect SU = 354.00\n" +
                filed + "open NV\ngo KO\nenter 2001\nexpect SU = 354.00\n"),
            "");
}

// A component that was free is charged as if it had been sold by itself.
TEST_F(orders, book_a_price_typed_for_a_component_as_its_item_says) {
  record_ptr gloves = lock_of(db, T_ITEM, address_of(T_ITEM, "GLOVES"));
  put_flags(gloves.get(), inventory::fixed::flags, inventory::flags::never_taxed, true);
  rcwrtd(db, gloves);
  EXPECT_EQ(company.play("open KO\nenter BAKER\ngo QO:1\nenter 2 | BEDKIT\ngo UP:2\nenter 5.00\n"
                         "expect AC:2 = 4030\nexpect TX:2 = Y\ngo UP:3\nenter 4.00\nexpect TX:3 = N\n"),
            "");
}

// Their prices have more decimals than an invoice shows, or were cut off where an amount was typed. Parts add
// up to the whole, however often a quantity is corrected.
TEST_F(orders, and_quotations_cost_to_the_cent_what_was_agreed_on) {
  const std::string kit =
      "open KO\nenter BAKER | | 3 | BEDKIT\ngo XP:1\nenter 100.00\n" + filed +
      "open NV\ngo KO\nenter 2003\ngo QS:1\nenter 2\nexpect AM:1 = 66.67\ngo QO:1\nenter 3\n"
      "expect AM:1 = 100.00\ngo QS:1\nenter 2\n" +
      filed + "open NV\ngo NV\nenter 1004\ngo QS:1\nenter 1\nexpect AM:1 = 33.33\ngo QS:1\nenter 2\n" +
      "expect AM:1 = 66.67\ngo UP:1\nenter 33.34\n" + filed +
      "go NV\nenter 1004\ngo QS:1\nenter 3\nexpect AM:1 = 100.02\n";  // a price of the clerk's own
  const std::string halves = "open KO\nenter BAKER | | 1 | HOSE\ngo UP:1\nenter 333.33\n" + filed +
                             "open NV\ngo KO\nenter 2004\ngo QS:1\nenter .5\nexpect AM:1 = 166.67\n" + filed +
                             "open NV\ngo KO\nenter 2004\nexpect AM:1 = 166.66\n" + filed;
  const std::string part =
      "open NV\ngo KO\nenter 2001\nexpect AM:1 = 555.55\ngo QS:1\nenter 90\nexpect AM:1 = 500.00\n"
      "go QS:1\nenter 100\nexpect AM:1 = 555.55\ngo QO:1\nenter 40\nexpect AM:1 = 222.22\n";
  ASSERT_EQ(company.play("pass contains backordered\npass credit limit | Y\nopen KO\nenter BAKER\n"
                         "go QO:1\nenter 100 | HOSE\ngo XP:1\nenter 555.55\nexpect UP:1 = 5.55\n" +
                         filed + part + filed + "open NV\ngo KO\nenter 2001\nexpect AM:1 = 333.33\n" + filed +
                         "open QUOTE\nenter BAKER\ngo QO:1\nenter 300 | HOSE\ngo UP:1\n"
                         "enter 6.6667\ngo EX\nenter 12312030\nexpect LP:1 = 2,000.01\n" +
                         filed + "open KO\ngo QT\nenter Q301\nexpect XP:1 = 2,000.01\n" + filed +
                         "open NV\ngo KO\nenter 2002\nexpect AM:1 = 2,000.01\n" + filed + kit +
                         "press F9\nmessage Abandon\nanswer Y\n" + halves),
            "");
}

// The record holds the company's own currency, 75 cents for a Canadian dollar, and what the customer was
// told.
TEST_F(orders, keep_their_currency_for_their_invoices_too) {
  print_when_filed("5");
  const std::string agreed = "expect FX = CAD\nexpect UP:1 = 10.01\nexpect SU = 195.37\n";
  ASSERT_EQ(company.play("open KO\ngo FX\nenter CAD\ngo NM\nenter BAKER\ngo QO:1\nenter 3 | HOSE\ngo UP:1\n"
                         "enter 10.01\ngo QO:2\nenter 2 | BEDKIT\nexpect XP:1 = 30.03\nexpect GT = 209.05\n" +
                         filed + "expect FX empty\nenter BAKER\ngo QO:1\nenter 1 | RAKE\n" + filed),
            "");
  const std::string form = printed.text();
  for (const char* part : {"Currency CAD", "3 10.01 30.03", "Total CAD 209.05"})
    EXPECT_NE(form.find(part), form.npos) << part << "\n" << form;
  const auto prices = [&] {
    return std::string(occ_text(read(T_ORDER, "2001").get(), ko::text::unit_price, 0));
  };
  const std::string before = prices();
  EXPECT_EQ(asked("get_ko_total"), "14653,1026,15679");  // what the invoice will charge
  ASSERT_EQ(company.play("open KO\ngo KO\nenter 2001\n" + agreed + "go BQ\nenter PO-1\n" + filed +
                         "open NV\nenter BAKER\ngo KO\nenter 2001\n" + agreed +
                         "go KO\nenter 2002\nexpect FX empty\nexpect GT = 21.40\ngo KO\nenter 2001\n" +
                         agreed + filed + "expect FX empty\n"),
            "");
  EXPECT_EQ(prices(), before);
  EXPECT_EQ(accounts()["1100"], 15679);
}

TEST_F(orders, and_quotations_follow_a_customer_a_day_and_a_quantity_that_were_typed_too_late) {
  const std::string lines = "go QO:1\nenter 4 | SHOVEL | 1 | MULCH\ngo NM\n";  // 23.00 and 5.50 for a farm
  ASSERT_EQ(
      company.play("pass Abandon | Y\nopen TAXES\ngo TAX:4\nenter NEW | IA | Cedar Hollow | | 01012027 | 8.0 "
                   "| 2100\npress F10\n"
                   "expect menu\ntoday 12272026\nopen KO\nenter MILLER\n" +
                   lines + "expect GT = 97.50\nenter BAKER\nexpect TX:1 = Y\nexpect GT = 113.42\ngo DT\n" +
                   "enter 01052027\nexpect GT = 114.48\ngo PC:2\nenter A\ngo QO:2\nenter 10\n" +
                   "expect UP:2 = 5.00\nclose\nopen QUOTE\nenter MILLER\n" + lines +
                   "enter BAKER\nexpect TX:1 = Y\ngo NM\nenter MILLER\nexpect TX:1 = N\n"
                   "go UC:1\nenter 9\ngo QO:1\nenter 5\nexpect UC:1 = 9.0000\n"),
      "");
}

// What he would pay with, and where it would have gone, was the other customer's affair.
TEST_F(orders, of_one_customer_serve_as_a_pattern_for_the_goods_of_another) {
  ASSERT_EQ(company.play("open QUOTE\nenter MILLER\ngo QO:1\nenter 4 | SHOVEL\n" + filed +
                         "open NV\nenter BAKER\ngo KO\nenter Q301\n" + told("Use anyway", "Y") +
                         "expect ST empty\nexpect TR = NET 30\nexpect GT = 98.44\n"),
            "");
}

TEST_F(orders, of_another_salesman_stay_closed_to_a_user_who_is_limited) {
  ASSERT_TRUE(create_administrator("ANNA", "secret") && sign_on("ANNA", "secret"));
  ASSERT_TRUE(put_setting(db, "LSV", "Y"));
  constexpr std::uint32_t rights = may::open | may::file | may::edit | may::own_salesman_only;
  ASSERT_TRUE(
      put_user({"DANA",
                "",
                {area::sales | area::orders | area::inventory},
                {{area::sales, right_to::sales_orders, rights}, {area::sales, right_to::quotations, rights}},
                true,
                address_of(T_NAME, "DANA")},
               "secret"));
  const auto taken = [](const char* screen, const char* customer) {
    return "open "s + screen + "\nenter " + customer + "\ngo QO:1\nenter 1 | HOSE\n" + filed;
  };
  ASSERT_EQ(company.play(taken("KO", "BAKER") + taken("KO", "MILLER") + taken("KO", "OAKS") +
                         taken("QUOTE", "MILLER") + taken("QUOTE", "BAKER")),
            "");
  EXPECT_EQ(
      company.play("open KO\ngo KO\nenter 2002\n" + told("belongs to another") +
                       "expect NM empty\ngo KO\nenter 2001\nexpect NM = BAKER\npress F3\nexpect NM = OAKS\n"
                       "open QUOTE\ngo QN\nenter Q301\n" +
                       told("belongs to another") + "expect NM empty\ngo QN\nenter Q302\nexpect NM = BAKER",
                   "DANA"),
      "");
}

// The class of prices is that of whom the copy is for: 18.50 instead of 20.00.
TEST_F(orders, that_are_copied_for_another_customer_sell_him_other_items_at_his_prices) {
  EXPECT_EQ(company.play("open KO\nenter BAKER\ngo QO:1\nenter 2 | SHOVEL\npress Alt+F10\n" +
                         told("Copy this record", "Y") +
                         "go NM\nenter MILLER\ngo IN:1\nenter RAKE\nexpect UP:1 = 18.50\n"),
            "");
}

// A hose is 40.00 in the list, but was offered at 13.3333.
TEST_F(orders, cost_what_was_agreed_when_a_mistyped_item_is_put_right) {
  const std::string put_right = "go IN:1\nenter RAKE\nexpect UP:1 = 20.00\ngo IN:1\nenter HOSE\n";
  EXPECT_EQ(
      company.play("open QUOTE\nenter BAKER | 7 | HOSE\ngo UP:1\nenter 13.3333\n" + filed +
                   "open KO\nenter BAKER\ngo QT\nenter Q301\n" + put_right + "expect XP:1 = 93.33\n" + filed +
                   "go KO\nenter 2001\n" + put_right + "expect XP:1 = 93.33\n" + filed +
                   "go KO\nenter 2001\ngo IN:1\nenter RAKE\n" + filed +
                   "go KO\nenter 2001\ngo IN:1\nenter HOSE\nexpect XP:1 = 93.33\n" + filed +
                   "open NV\nenter BAKER\ngo KO\nenter 2001\n" + put_right +
                   "expect UP:1 = 13.33\nexpect AM:1 = 93.33\n" + filed +
                   "open QUOTE\ngo QN\nenter Q301\n"
                   "go IN:1\nenter RAKE\nexpect UP:1 = 13.3333\ngo IN:1\nenter HOSE\nexpect LP:1 = 93.33\n"),
      "");
}

// A bag of mulch costs 6.00, and 5.00 from ten on. The rake at 0.50 has moved down, and 40 others cost 18.50.
TEST_F(orders, and_quotations_sell_goods_on_one_line_at_no_price_of_another) {
  EXPECT_EQ(
      company.play("open QUOTE\nenter BAKER | 40 | MULCH | 2.5 | SHOVEL\n" + filed +
                   "go QN\nenter Q301\ngo IN:1\nenter HOSE\ngo IN:2\nenter MULCH\nexpect UP:2 = 6.0000\n" +
                   filed + "open KO\nenter MILLER | | 1 | FEED | 1 | RAKE\ngo UP:2\nenter 0.50\n" + filed +
                   "go KO\nenter 2001\ngo QO:1\npress Ctrl+G\ngo QO:2\nenter 40 | RAKE\n"
                   "expect UP:2 = 18.50\nexpect UP:3 = 0.50\n"),
      "");
}

TEST_F(orders, and_other_sales_have_the_usual_again_where_the_clerk_empties_a_field) {
  const std::string empty = "press Ctrl+A\npress Delete Enter\n";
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

// Three loads of gravel for 15.00. 1110 is no account for what customers owe.
TEST_F(orders, and_invoices_lose_a_mistyped_account_or_tax_that_is_emptied) {
  const std::string empty = "press Ctrl+A\npress Delete Enter\n",
                    gravel =
                        "enter BAKER\ngo QO:1\nenter 3\ngo DS:1\nenter Gravel\ngo UP:1\nenter 5\ngo AC:1\n"
                        "enter 4060\ngo AC:1\n" +
                        empty + "expect AC:1 = 4040\n";
  EXPECT_EQ(
      company.play("pass not an A/R\npass not accounts receivable\npass Abandon | Y\nopen KO\n" + gravel +
                   "go TA\nenter 1110\ngo TA\n" + empty + "expect TA = 1100\nclose\nopen NV\n" + gravel +
                   "go TN\nenter 1110\ngo TN\n" + empty + "expect TN = 1100\ngo TA\nenter 9\ngo TA\n" +
                   empty + "expect TA = 1.05\ngo TA\nenter 0\nexpect GT = 15.00\n" +
                   "go AC:1\nenter 4040.10\ngo QO:2\nenter 1 | RAKE\ngo AC:2\nenter 4060\ngo AC:2\n" + empty +
                   "expect AC:2 = 4040.10"),
      "");
}

// Gravel was booked to the department of the rakes, and so were the hoses.
TEST_F(orders, and_invoices_put_the_lines_below_right_with_a_mistyped_account) {
  for (const char* screen : {"KO", "NV"})
    EXPECT_EQ(
        company.play("pass Abandon | Y\nopen " + std::string(screen) +
                     "\nenter BAKER | | 3 | RAKE\ngo AC:1\nenter 4070.20\ngo QO:2\nenter 2 | HOSE\n"
                     "go QO:3\nenter 1\ngo DS:3\nenter Gravel\ngo UP:3\nenter 5\nexpect AC:2 = 4040.20\n"
                     "expect AC:3 = 4070.20\ngo AC:1\nenter 4060.10\nexpect AC:2 = 4040.10\n"
                     "expect AC:3 = 4060.10\n" +
                     filed +
                     "press F2\ngo AC:1\npress Ctrl+A Delete Enter\nexpect AC:1 = 4040\nexpect AC:2 = 4040\n"
                     "expect AC:3 = 4040\nclose"),
        "");
}

// The hoses are added another day.
TEST_F(orders, and_invoices_sell_what_is_added_later_in_the_department_typed_above_it) {
  for (const char* screen : {"KO", "NV"})
    EXPECT_EQ(company.play("pass Abandon | Y\nopen " + std::string(screen) +
                           "\nenter BAKER | | 3 | RAKE\ngo AC:1\nenter 4070.20\n" + filed + "close\nopen " +
                           screen +
                           "\npress F2\ngo QO:2\nenter 2 | HOSE\n"
                           "expect AC:2 = 4040.20\nclose"),
              "");
}

// What an order says is usual on its invoice. Maple is exempt.
TEST_F(orders, tell_the_terms_accounts_and_tax_that_are_emptied_on_their_invoice) {
  const std::string empty = "press Ctrl+A Delete Enter\n";
  EXPECT_EQ(
      company.play("pass not an A/R\npass not accounts receivable\npass brings his own\nopen KO\n"
                   "enter MAPLE | | 3 | RAKE\ngo AC:1\nenter 4070.20\ngo QO:2\nenter 2 | HOSE\ngo TX:2\n"
                   "enter Y\ngo TR\nenter NET 45\ngo TA\nenter 1110\n" +
                   filed + "open NV\ngo KO\nenter 2001\ngo AC:2\nenter 4060\ngo AC:2\n" + empty +
                   "expect AC:2 = 4040.20\ngo TX:2\nenter N\ngo TX:2\n" + empty + "expect TX:2 = Y\ngo TR\n" +
                   "enter NET 90\ngo TR\n" + empty + "expect TR = NET 45\ngo TN\nenter 1100\ngo TN\n" +
                   empty + "expect TN = 1110"),
      "");
}

// Baker's certificate came when he had ordered, and ended with the year. Rakes whose mark was typed are taxed
// all the same.
TEST_F(orders, and_quotations_are_taxed_as_their_customer_is_by_now) {
  const std::string rakes = "enter BAKER\ngo QO:1\nenter 2 | RAKE\n";
  EXPECT_EQ(company.play(
                "pass Abandon | Y\nopen QUOTE\n" + rakes + filed + "press F9\nopen KO\n" + rakes + filed +
                "press F9\nopen AR\ngo CODE\nenter BAKER\nclick Account\ngo EXEMPT\nenter Church\n"
                "press F10\nexpect CODE empty\npress F9\nopen KO\ngo QT\nenter Q301\nexpect TX:1 = N\n"
                "press F6\n" +
                rakes + "go TX:1\nenter Y\n" + filed +
                "press F9\nopen NV\ngo KO\nenter 2001\nexpect TX:1 = N\nexpect TA empty\npress F6\n"
                "go KO\nenter 2002\nexpect TX:1 = Y\npress F9\nopen AR\ngo CODE\nenter BAKER\nclick Account\n"
                "go UNTIL\nenter 12312026\npress F10\nexpect CODE empty\npress F9\nopen QUOTE\n" +
                rakes + "expect TX:1 = Y\ngo DT\nenter 12302026\nexpect TX:1 = N\n"),
            "");
}

// Green owes on 1100.20.
TEST_F(orders, and_invoices_from_a_quotation_are_owed_on_the_customers_own_account) {
  EXPECT_EQ(company.play("pass Abandon | Y\nopen AR\ngo CODE\nenter GREEN\nclick Account\ngo ACCOUNT\n"
                         "enter 1100.20\npress F10\nexpect CODE empty\npress F9\nopen QUOTE\n"
                         "enter GREEN\ngo QO:1\nenter 2 | RAKE\n" +
                         filed +
                         "press F9\nopen NV\ngo KO\nenter Q301\nexpect TN = 1100.20\nclose\nopen KO\n"
                         "go QT\nenter Q301\nexpect TA = 1100.20"),
            "");
  EXPECT_EQ(company.play("pass Cash Amount | Y\nopen NV\nenter GREEN | | 1 | RAKE\ngo TR\nenter CASH\n" +
                         filed + "press F2\ngo TR\npress Ctrl+A Delete Enter\nexpect TN = 1100.20"),
            "");
}

// 1110 was filed. Another slip that is put right after it doesn't bring it back.
TEST_F(orders, that_were_filed_with_a_wrong_account_lose_it_for_good_when_it_is_emptied) {
  EXPECT_EQ(company.play("pass not an A/R\npass brings his own\nopen KO\nenter BAKER | | 3 | RAKE\ngo TA\n"
                         "enter 1110\n" +
                         filed +
                         "press F2\ngo TA\npress Ctrl+A Delete Enter\ngo NM\nenter OAKS\ngo NM\n"
                         "enter BAKER\nexpect TA = 1100"),
            "");
}

TEST_F(orders, charge_an_amount_that_was_typed_before_the_quantity_once) {
  const std::string emptied = "\ngo QO:1\npress Ctrl+A Delete Tab\nexpect SU = 30.00\n";
  EXPECT_EQ(company.play("open KO\nenter BAKER\ngo XP:1\nenter 30\ngo QO:1\nenter 3\nexpect SU = 30.00" +
                         emptied + "open NV\nenter BAKER\ngo AM:1\nenter 30\ngo QO:1\nenter 3" + emptied),
            "");
}

// Maple is exempt, and Baker isn't.
TEST_F(orders, that_tax_an_exempt_customer_do_so_when_their_invoice_is_put_right) {
  EXPECT_EQ(
      company.play("open KO\nenter MAPLE | | 3 | RAKE\ngo TX:1\nenter Y\n" + filed +
                   "open NV\ngo KO\nenter 2001\ngo PC:1\nenter A\nexpect UP:1 = 20.00\nexpect TX:1 = Y\n"
                   "go NM\nenter BAKER\ngo NM\nenter MAPLE\nexpect TX:1 = Y"),
      "");
}

// Which lot it comes from shows when it is ordered.
TEST_F(orders, are_quoted_at_the_cost_of_the_first_lot_whatever_the_quantity) {
  EXPECT_EQ(company.play("open QUOTE\nenter BAKER | 1 | CORN\nexpect UC:1 = 185.0000\ngo QO:1\nenter 12\n"
                         "expect UC:1 = 185.0000"),
            "");
}

TEST_F(orders, have_what_was_typed_before_a_key_that_does_nothing_there) {
  EXPECT_EQ(company.play("open KO\nenter BAKER\ngo QO:1\nenter 2 | HOSE\ngo IN:1\ntype RAKE\npress Shift+F5\n"
                         "press F10\nexpect NM empty\npress F2\nexpect IN:1 = RAKE\nexpect SU = 40.00"),
            "");
}

// Clover at 3.10.
TEST_F(orders, keep_a_typed_price_code_when_item_and_customer_are_put_right) {
  EXPECT_EQ(company.play("open KO\nenter BAKER | | 3 | FEED\ngo PC:1\nenter C\ngo IN:1\nenter CLOVER\n"
                         "go NM\nenter MILLER\nexpect PC:1 = C\nexpect UP:1 = 3.10"),
            "");
}

// Three rakes at 18.00, not at the list's 20.00.
TEST_F(orders, tell_what_their_invoice_costs_when_a_price_is_emptied_there) {
  EXPECT_EQ(company.play("open KO\nenter BAKER | | 3 | RAKE\ngo UP:1\nenter 18\n" + filed +
                         "open NV\ngo KO\nenter 2001\ngo UP:1\nenter 17\ngo UP:1\npress Delete Enter\n"
                         "expect SU = 54.00"),
            "");
}

// 33.33 is what one of 3 hoses costs then. A line above them is deleted, and another one inserted, between
// the mistyped quantity and the right one.
TEST_F(orders, and_invoices_charge_the_typed_cents_again_when_a_quantity_is_put_right) {
  const std::string put_right =
      "go QO:2\nenter 5\nexpect UP:2 = 33.33\ngo QO:1\npress Ctrl+Delete\ngo QO:1\nenter 7\ngo QO:1\n"
      "press Ctrl+B\ngo QO:2\nenter 3\nexpect UP:2 = 33.33\n";
  const std::string lines = "go QO:1\nenter 1 | RAKE\ngo QO:2\nenter 3 | HOSE\n";
  EXPECT_EQ(company.play("pass Abandon | Y\nopen KO\nenter BAKER\n" + lines + "go XP:2\nenter 100.00\n" +
                         put_right + "expect XP:2 = 100.00\nclose\nopen NV\nenter BAKER\n" + lines +
                         "go AM:2\nenter 100.00\n" + put_right + "expect AM:2 = 100.00\n"),
            "");
}

TEST_F(orders, and_quotations_keep_what_was_typed_into_their_head_when_the_customer_is_put_right) {
  EXPECT_EQ(company.play(
                "pass Abandon | Y\nopen KO\ngo NM\nenter BAKER\ngo ST\nenter CITY-PARK\ngo TR\nenter NET 15\n"
                "go NM\nenter MILLER\nexpect ST = CITY-PARK\nexpect TR = NET 15\n"
                "pass add it now | N\npass must be a customer\ngo NM\nenter XQZY\ngo NM\nenter GREEN\n"
                "expect ST = CITY-PARK\nexpect TR = NET 15\ngo NM\nenter PIKE\n"
                "message CASH sale\nanswer\nmessage brings his own terms: CASH, not NET 15\nanswer\nclose\n"
                "open QUOTE\ngo NM\nenter BAKER\nclick Details\ngo TR\nenter NET 15\n"
                "press Ctrl+PgUp\ngo NM\nenter MILLER\nclick Details\nexpect TR = NET 15\n"),
            "");
}

// 30 % of the price remain behind a hose's cost of 22.00, and a shovel's of 15.00. Nobody knows what a
// delivery costs.
TEST_F(orders, and_other_sales_keep_what_was_typed_for_a_wrong_item) {
  const std::string typed =
                        "pass Abandon | Y\ngo QO:1\nenter 3 | HOSE\ngo UP:1\nenter 15.00\ngo TX:1\nenter N\n",
                    put_right = "go IN:1\nenter RAKE\nexpect TX:1 = N\nexpect UP:1 = 15.00";
  EXPECT_EQ(company.play("open KO\n" + typed + "go AC:1\nenter 4070\n" + put_right +
                         "\nexpect AC:1 = 4070\ngo IN:1\nenter BEDKIT\nexpect SU = 45.00\nclose\n" +
                         "open NV\nenter BAKER\n" + typed + "click Costs\ngo HC:1\nenter 5300\nclick Sale\n" +
                         put_right + "\nclick Costs\nexpect HC:1 = 5300\nclose\nopen QUOTE\n" + typed +
                         put_right + "00\n"),
            "");
  EXPECT_EQ(company.play("open QUOTE\nenter BAKER | 1 | HOSE\ngo PP:1\nenter 30\nexpect UP:1 = 31.4200\n"
                         "go IN:1\nenter DELIVERY\nexpect UP:1 = 25.0000\n"
                         "go IN:1\nenter SHOVEL\nexpect UP:1 = 21.4200\n"
                         "go UP:1\nenter 20\ngo IN:1\nenter HOSE\nexpect UP:1 = 20.0000\n" +
                         filed + "enter BAKER | 1 | HOSE\ngo PP:1\nenter 20\nexpect UP:1 = 27.5000\n" +
                         filed + "press F2\ngo IN:1\nenter SHOVEL\nexpect UP:1 = 18.7500\n"),
            "");
}

// Ten hoses are there at 22.00, and more at 24.00.
TEST_F(orders, are_quoted_with_the_typed_margin_when_a_mistyped_quantity_is_put_right) {
  EXPECT_EQ(company.play("open QUOTE\nenter BAKER | 50 | HOSE\ngo PP:1\nenter 30\nexpect UP:1 = 33.7100\n" +
                         filed + "press F2\ngo QO:1\nenter 5\nexpect UP:1 = 31.4200\n"),
            "");
}

// Shovels at 4.40 were filed for rakes.
TEST_F(orders, and_other_sales_keep_what_was_typed_for_a_wrong_item_when_they_are_filed) {
  const std::string typed =
      "enter BAKER\ngo QO:1\nenter 3 | RAKE\ngo UP:1\nenter 4.40\ngo TX:1\nenter N\n"
      "go DS:1\npress Home Shift+End\nenter As agreed\n" +
      filed +
      "press F2\ngo IN:1\nenter SHOVEL\nexpect TX:1 = N\n"
      "expect DS:1 = As agreed\nexpect UP:1 = 4.40";
  EXPECT_EQ(company.play("open KO\n" + typed + "\n" + filed + "close\nopen NV\n" + typed + "\n" + filed +
                         "close\nopen QUOTE\n" + typed + "00\n" + filed),
            "");
}

// The invoices are also filed with the wrong item, one of them at a price of its own.
TEST_F(orders, and_their_invoices_tax_describe_and_book_a_mistyped_line_as_agreed) {
  const std::string mistyped = "go IN:1\nenter SHOVEL\nexpect TX:1 = Y\n",
                    put_right = "go IN:1\nenter RAKE\nexpect TX:1 = N\nexpect DS:1 = As agreed\n",
                    invoice = "open NV\nenter BAKER\ngo KO\nenter 2001\n",
                    once_filed = filed + "press F2\n" + put_right + "expect AC:1 = 4060\nexpect GT = ";
  EXPECT_EQ(company.play("open QUOTE\nenter BAKER | 3 | RAKE\ngo UP:1\nenter 4.40\ngo TX:1\nenter N\n"
                         "go DS:1\npress Home Shift+End\nenter As agreed\n" +
                         filed + "open KO\nenter BAKER\ngo QT\nenter Q301\n" + mistyped + put_right +
                         "go AC:1\nenter 4060\n" + filed + "pass backordered\n" + invoice +
                         "go QS:1\nenter 1\n" + mistyped + "go UP:1\nenter 5.00\n" + once_filed + "5.00\n" +
                         filed + invoice + mistyped + once_filed + "8.80\n" + filed),
            "");
}

// From 10 bags of mulch on, Oaks pays 4.50 and Miller 5.00. For 3 he pays 5.50.
TEST_F(orders, delivered_in_parts_cost_what_the_right_customer_pays_for_all) {
  const std::string part = "open NV\nenter OAKS\ngo KO\nenter 2001\n";
  EXPECT_EQ(
      company.play("pass backordered\nopen KO\nenter OAKS | | 12 | MULCH | 3 | MULCH\n" + filed + part +
                   "go QS:1\nenter 7\n" + filed + part + "expect UP:1 = 4.50\n" + filed +
                   "open KO\npress F2\ngo NM\nenter MILLER\npress F10\n" +
                   told("has been invoiced to OAKS", "Y") + "expect @ = Add:\nopen NV\n" + recall("1002") +
                   "go NM\nenter MILLER\nexpect UP:1 = 5.00\nexpect UP:2 empty\n" + filed + recall("1001") +
                   "go NM\nenter MILLER\nexpect UP:1 = 5.00\nexpect UP:2 = 5.50\n" + filed),
      "");
}

// A package costs 62.00 in the list.
TEST_F(orders, of_a_kit_cost_what_was_agreed_when_it_was_mistyped_on_the_invoice) {
  EXPECT_EQ(company.play("pass backordered\nopen KO\nenter BAKER | | 3 | BEDKIT\ngo UP:1\nenter 61.00\n" +
                         filed + "open NV\nenter BAKER\ngo KO\nenter 2001\ngo IN:1\nenter GLOVES\n" + filed +
                         "press F2\ngo IN:1\nenter BEDKIT\nexpect SU = 183.00\n" + filed),
            "");
}

// An account that came from the line above gives way to the item's own, and so does what was typed for the
// original of a copied line.
TEST_F(orders, and_invoices_sell_another_item_on_purpose_as_if_it_were_typed_at_once) {
  const std::string lines =
      "go QO:1\nenter 1 | HOSE\ngo UP:1\nenter 15.00\ngo AC:1\nenter 4060\ngo DS:2\nenter Advice\ngo UP:2\n"
      "enter 5.00\nexpect AC:2 = 4060\ngo IN:2\nenter RAKE\nexpect AC:2 = 4040\n"
      "go QO:1\npress Ctrl+G\ngo IN:2\nenter RAKE\nexpect UP:2 = 20.00\nexpect AC:2 = 4040\n"
      "go IN:1\nenter RAKE\nexpect UP:1 = 15.00\nexpect AC:1 = 4060\n";
  EXPECT_EQ(company.play("pass Abandon | Y\nopen KO\nenter BAKER\n" + lines +
                         "close\nopen NV\nenter BAKER\n" + lines),
            "");
}

// What is quoted by its cost and margin alone is invoiced, too.
TEST_F(orders, from_quotations_have_a_quantity_of_whatever_costs_something) {
  EXPECT_EQ(company.play("open QUOTE\nenter BAKER\ngo DS:1\nenter Custom work\ngo UC:1\nenter 30\ngo PP:1\n"
                         "enter 25\n" +
                         filed + "close\nopen NV\nenter BAKER\ngo KO\nenter Q301\nexpect AM:1 = 40.00\n"),
            "");
}

// It was quoted at its own cost of 20.00, which some bill has booked as a purchase.
TEST_F(orders, take_nothing_from_the_stock_for_work) {
  ASSERT_EQ(
      company.play("open QUOTE\nenter BAKER\ngo DS:1\nenter Digging\ngo UP:1\nenter 30\ngo UC:1\nenter 20\n" +
                   filed + "open KO\nenter BAKER\ngo QT\nenter Q301\n" + filed +
                   "open NV\nenter BAKER\ngo KO\nenter 2001\n" + filed),
      "");
  EXPECT_EQ(accounts(),
            (figures{{"1100", 32'10}, {"2100", -2'10}, {"4040", -30'00}, {"5040", 20'00}, {"5100", -20'00}}));
}

TEST_F(orders, take_nothing_from_the_stock_for_a_quoted_item_that_becomes_work) {
  ASSERT_EQ(company.play("open QUOTE\nenter BAKER | 2 | SHOVEL\n" + filed +
                         "open KO\nenter BAKER\ngo QT\nenter Q301\ngo IN:1\npress Ctrl+A Delete Enter\n"
                         "go DS:1\nenter Digging\n" +
                         filed + "open NV\nenter BAKER\ngo KO\nenter 2001\n" + filed),
            "");
  EXPECT_EQ(accounts(), (figures{{"1100", 53'50}, {"2100", -3'50}, {"4040", -50'00}}));
}

// Two hoses on one order, each agreed at its own price; and an invoice that nobody has ordered.
TEST_F(orders, cost_on_each_line_what_was_agreed_there) {
  const std::string put_right = "go IN:2\nenter RAKE\nexpect UP:2 = 13.33\ngo IN:2\nenter HOSE\n",
                    two = "enter BAKER\ngo QO:1\nenter 1 | HOSE\ngo QO:2\nenter 7 | HOSE\n";
  EXPECT_EQ(
      company.play("open KO\n" + two + "go UP:1\nenter 30.00\ngo XP:2\nenter 93.33\n" + filed +
                   "go KO\nenter 2001\n" + put_right + "expect XP:2 = 93.33\nclose\nmessage Abandon\n" +
                   "answer Y\nopen NV\n" + two + "go UP:1\nenter 30.00\ngo AM:2\nenter 93.33\n" + filed +
                   "press F2\n" + put_right + "expect AM:2 = 93.33\nexpect UP:2 = 13.33\n" + filed),
      "");
  EXPECT_EQ(company.play("open KO\nenter BAKER\ngo QO:1\nenter 1 | RAKE | 1 | HOSE\ngo UP:2\nenter 30.00\n" +
                         filed + "go KO\nenter 2002\ngo IN:1\nenter HOSE\nexpect UP:1 = 40.00\n"),
            "");
  EXPECT_EQ(company.check(), "");
}

// PIKE pays cash only, DUNN is on hold, and BAKER's orders need his number. Those of yesterday are to go out
// then, too.
TEST_F(orders, keep_to_what_was_agreed_with_the_customer) {
  for (const auto& [who, cash_only] : {std::pair{"BAKER", 0U}, {"PIKE", ar::status::no_charges}}) {
    record_ptr r = lock_of(db, T_CUSTOMER, occ_value(read(T_NAME, who).get(), name::value::customer, 1));
    put_fixed_int(r.get(), ar::fixed::status, ar::status::order_number_required | cash_only);
    ASSERT_TRUE(rcwrtd(db, r));
  }
  ASSERT_EQ(company.play(R"(
    open KO
    enter IRONWOOD
    message Name must be a customer
    answer
    expect at NM
    enter PIKE
    message may not charge on account
    answer
    expect TR = CASH
    go DT
    enter 05032026
    go QO
    enter 1 | RAKE
    press F10
    expect NM empty
    expect DT = 05032026
    expect SD = 05032026
    go NM
    enter DUNN
    message hold on all activity
    answer N
    expect at NM
    enter DUNN
    message hold on all activity
    answer Y
    go QO
    enter 400 | RAKE
    message Customer exceeds credit limit. Redo as CASH sale
    answer
    press F10
    message Customer exceeds credit limit - file anyway
    answer N
    go QO
    enter 1
    go NM
    enter BAKER
    press F10
    message Customer requires a purchase order
    answer
    expect at BQ
    enter B-17
    press F10
    expect NM empty)"),
            "");
  EXPECT_EQ(text_in(read(T_ORDER, "2002").get(), ko::text::customers_order), "B-17");
}

// Somebody who isn't in the files is quoted, and what he orders is found by the number he gave.
TEST_F(orders, and_quotations_are_for_people_who_come_once) {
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
  const std::string filed = "press F10\nexpect NM empty\n", shown = filed + "go KO\nenter 2001\n",
                    standing = "click Details\ngo CY\npress Home Shift+End\n";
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
  record_ptr r = lock_of(db, T_INVOICE, address_of(T_INVOICE, "1001"));
  occ_put_value(r.get(), nv::value::order, 1, address_of(T_ORDER, "2002"));
  rcwrtd(db, r);
  ASSERT_EQ(
      company.play(invoice + "go QS:1\nenter 3\n" + filed + invoice + undone("V") + "expect @ = Add:\n"), "");
  EXPECT_EQ(text_in(read(T_ORDER, "2002").get(), ko::text::open), "9");
}

TEST_F(orders, are_folded_by_groups_that_blank_lines_part) {
  ASSERT_TRUE(create_administrator("ANNA", "secret") && sign_on("ANNA", "secret"));
  ASSERT_TRUE(put_setting(db, "ALLOW ORDER SUMMARY", "Y"));
  EXPECT_EQ(company.play(R"(
    open KO
    enter BAKER
    go QO:2
    enter 6 | HOSE
    go QO:5
    enter 2 | RAKE
    expect GT = 299.60
    click Code
    message Hide order detail
    answer Y
    message does the 1st group
    answer 2
    message does the 2nd group
    answer 1
    expect QO:3 = 2
    expect DS:3 = 3 ea HOSE
    expect UP:3 = 120.00
    expect DS:7 = 2 ea RAKE
    expect GT = 299.60
    go QO:2
    enter 8                       # a hidden line counts in the sum
    expect DS:3 = 4 ea HOSE
    expect XP:3 = 320.00
    expect XP:4 = -320.00
    expect GT = 385.20
    enter RAKE
    expect DS:3 = 4 ea RAKE
    expect XP:4 = -160.00
    go IN:2
    enter VS101
    go IN:2
    enter VS102                   # costs the same
    expect DS:3 = 4 pkt VS102
    go DS:3
    press End Shift+Home
    enter Seed for the school
    go IN:2
    enter HOSE
    expect DS:3 = Seed for the school
    go QO:2
    enter 6
    expect GT = 299.60
    go XP:2
    enter 200.05                  # 33.34 each, and a cent
    expect XP:3 = 200.05
    go UP:2
    enter 40.00
    click Code
    message Show order detail
    answer Y
    expect IN:2 = HOSE
    expect IN:5 = RAKE
    expect GT = 299.60)"),
            "");
}

TEST_F(orders, that_are_folded_hide_what_is_put_among_their_lines) {
  ASSERT_TRUE(create_administrator("ANNA", "secret") && sign_on("ANNA", "secret"));
  ASSERT_TRUE(put_setting(db, "ALLOW ORDER SUMMARY", "Y"));
  for (const auto& [screen, amounts, onto_lines] :
       {std::tuple{"KO", "XP:", "\ngo QO:1\nenter "}, {"NV", "AM:", " | | "}})
    EXPECT_EQ(
        company.play("open "s + screen + "\nenter BAKER" + onto_lines +
                     "6 | HOSE | 4 | GLOVES\nclick Code\nmessage Hide\nanswer Y\nmessage represent\n"
                     "answer 2\ngo QO:1\npress Ctrl+G\nexpect " +
                     amounts +
                     "4 = 500.00\ngo QO:2\n"
                     "press Ctrl+B\ngo QO:2\nenter 1 | RAKE\nexpect " +
                     amounts +
                     "5 = 520.00\n"
                     "expect +-:2 = H,-\ngo QO:2\npress Ctrl+B Ctrl+B\ngo QO:3\nenter 1 | RAKE\nexpect " +
                     amounts + "7 = 540.00\ngo QO:7\npress Ctrl+Delete\nexpect +-:1 empty\n"),
        "")
        << screen;
}

// Four of the six hoses come first. The summary of the rest tells two of them.
TEST_F(orders, that_are_folded_charge_each_part_once) {
  ASSERT_TRUE(create_administrator("ANNA", "secret") && sign_on("ANNA", "secret"));
  ASSERT_TRUE(put_setting(db, "ALLOW ORDER SUMMARY", "Y"));
  const std::string from_order = "pass contains backordered\nopen NV\ngo KO\nenter 2001\n",
                    shown = "press F9\nopen KO\ngo KO\nenter 2001\n";
  EXPECT_EQ(company.play("open KO\nenter BAKER\ngo QO:1\nenter 6 | HOSE | 4 | GLOVES\nclick Code\n"
                         "message Hide order detail\nanswer Y\nmessage represent\nanswer 2\n" +
                         filed + "press F9\n" + from_order + "go QS:1\nenter 4\nexpect GT = 192.60\n" +
                         filed + shown + "expect ND:3 = 2\nexpect XP:3 = 260.00\ngo QO:2\nenter 6\n" +
                         "expect XP:3 = 270.00\ngo QO:2\nenter 4\npress F10\npress F9\n" + from_order +
                         "expect DS:2 = 1 ea HOSE\nexpect GT = 85.60\n" + filed + shown +
                         "expect ND:3 = 0\nexpect FL = 1,2\n"),
            "");
  EXPECT_EQ(customers(), (figures{{"BAKER", 278'20}}));
}

// He looks for a document that this screen doesn't show, or goes on with his own.
TEST_F(orders, and_quotations_are_not_lost_to_the_number_of_another) {
  EXPECT_EQ(company.play("open KO\nenter BAKER | PO-1 | 1 | HOSE\n" + filed +
                         "enter BAKER | PO-2 | 1 | RAKE\n" + filed +
                         "go KO\nenter 2001\ngo QO:1\nenter 3\ngo KO\nenter 2002\n"
                         "message Abandon\nanswer N\nexpect KO = 2001\n" +
                         filed +
                         "open QUOTE\nenter BAKER\ngo QO:1\nenter 2 | SHOVEL\ngo QN\nenter 2001\n"
                         "message That is a Sales Order number\nanswer\nexpect QN = Q301\nexpect QO:1 = 2\n"),
            "");
}

TEST_F(orders, and_quotations_charge_a_margin_on_a_component_with_its_kit) {
  record_ptr kit = lock_of(db, T_ITEM, address_of(T_ITEM, "BEDKIT"));
  occ_put_text(kit.get(), inventory::text::price, 0, "");
  rcwrtd(db, kit);
  EXPECT_EQ(company.play("open QUOTE\nenter BAKER\ngo QO:1\nenter 2 | BEDKIT\nexpect UP:1 = 55.0000\n"
                         "go PP:2\nenter 50\nexpect UP:2 empty\nexpect UP:1 = 65.0000\nexpect SU = 130.00\n"),
            "");  // ten mulch at 6.00 instead of 5.00
}

// The first package has its own price, and the gloves are charged besides. The second costs what its parts
// do: twenty bags of mulch at 5.00 and gloves for 23.00.
TEST_F(orders, charge_the_amount_that_is_typed_for_a_component) {
  EXPECT_EQ(company.play("open KO\nenter BAKER | | 2 | BEDKIT\ngo XP:3\nenter 22.95\nexpect XP:3 = 22.95\n"
                         "expect SU = 146.95\n"),
            "");
  record_ptr kit = lock_of(db, T_ITEM, address_of(T_ITEM, "BEDKIT"));
  occ_put_text(kit.get(), inventory::text::price, 0, "");
  rcwrtd(db, kit);
  EXPECT_EQ(company.play("open KO\nenter BAKER | | 2 | BEDKIT\nexpect SU = 110.00\ngo XP:3\nenter 23.00\n"
                         "expect XP:3 empty\nexpect SU = 123.00\n"),
            "");
}

// The salesman's part of a working day. Its figures were worked out by hand from library/company.
TEST_F(orders, go_from_the_quotation_to_the_last_invoice) {
  print_when_filed("567");
  ASSERT_TRUE(put_setting(db, "ALLOW ORDER SUMMARY", "Y"));
  ASSERT_EQ(company.play(R"(
    open QUOTE
    enter GREEN | 100 | MULCH                   # his own price, 4.25
    message Using Special Price
    answer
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

    open MEMORIZED
    press F10
    expect screen KO
    expect KO = 2002
    expect SD empty
    expect GT = 1,392.81
    press F9)"),
            "");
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
  EXPECT_EQ(asked("get_ko_total"), "40816,2449,43265");  // 40 mulch and 8 hoses, 6 %
  EXPECT_EQ(asked("ko_total_price"), "13928144");
}

}

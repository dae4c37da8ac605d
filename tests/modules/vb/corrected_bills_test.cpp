// A bill, a sale or a change of stock that was mistyped and is put right leaves the books as if it had been
// right at once, whatever has become of its goods meanwhile.
#include "bookkit/bookkit.h"
#include "bookkit/company.h"
#include "jobcost/charges.h"
#include "tests/fixtures/costed_firm.h"

namespace {

std::string line(const std::string& count, const std::string& item, const std::string& price) {
  return "go QO:1\nenter " + count + " | " + item + "\ngo UP:1\nenter " + price + "\n" + filed;
}
std::string buy(const std::string& count, const std::string& item, const std::string& price) {
  return "open VB\nenter IRONWOOD\n" + line(count, item, price);
}
std::string sell(const std::string& count, const std::string& item, const std::string& customer = "CASH") {
  return "open NV\nenter " + customer + " | | " + count + " | " + item + "\n" + filed;
}
std::string change_stock(const std::string& field, const std::string& count, const char* sets_cost = "N",
                         const std::string& item = "RAKE") {
  return "open IC\ngo UC\nenter " + std::string(sets_cost) + "\ngo " + field + ":1\nenter " + count + " | " +
         item + "\ngo AC:2\nenter 5300\n" + filed;
}

// On account, and two of them come back.
std::string credit(const std::string& item) {
  return "open ARMEMO\nenter BAKER | | 2 | " + item + "\nclick Details\ngo TO\nenter 1001\n" + filed;
}
std::string sell_and_credit(const std::string& item) { return sell("5", item, "BAKER") + credit(item); }
const std::string sell_at_typed_cost =
    "open NV\nenter CASH | | 7 | RAKE\nclick Costs\ngo UC:1\nenter 5.00\n" + filed;
const std::string bring_at_typed_cost =
    "open IC\ngo QU:1\nenter 20 | RAKE\ngo UP:1\nenter 10.00\ngo AC:2\nenter 5300\n" + filed;
const std::string yard =
    "open INVENTORYAUX\nenter YARD | Behind the shop | Place\ngo ITEM:1\nenter RAKE\npress F10 F9\n";
const std::string carry_to_yard =
    "open IC\ngo QO:1\nenter 20 | RAKE\ngo QU:2\nenter 20 | RAKE.YARD\n" + filed;
const std::string carry_too_many =
    "open IC\ngo QO:1\nenter 130 | RAKE\ngo QU:2\nenter 130 | RAKE.YARD\n" + filed;
const std::string carry_from_empty_yard =
    "open IC\ngo QO:1\nenter 130 | RAKE.YARD\ngo QU:2\nenter 130 | RAKE\n" + filed;
const std::string carry_all_but_two =
    "open IC\ngo QU:1\nenter 5 | RAKE.YARD\ngo QO:2\nenter 20 | RAKE\ngo QU:3\nenter 13 | RAKE.YARD\n"
    "go AC:4\nenter 5300\n" +
    filed;
const std::string take_at_typed_cost =
    "open IC\ngo QO:1\nenter 20 | RAKE\ngo UP:1\nenter 16.00\ngo AC:2\nenter 5300\n" + filed;
const std::string take_for_job = "open INVJOB\nenter 200 | RAKE | 1230+J100\n" + filed;

// More than a few, and of goods in many stock entries.
std::string many_documents() {
  std::string all;
  for (int n = 0; n < 8; ++n) all += buy("2", "RAKE", "1" + std::to_string(n) + ".37") + sell("3", "RAKE");
  return all + carry_to_yard + sell("-2", "RAKE") + sell("170", "RAKE");
}

struct mistake {
  const char* costing;
  std::string before, count, item, price;  // of the first bill, as it was meant
  std::string wrong_count, wrong_price, meanwhile;
};

// A hundred rakes lie there at first.
const mistake mistakes[] = {
    {oldest_first, "", "23", "RAKE", "26.00", "23", "20.50", sell("-2", "RAKE") + change_stock("QU", "3")},
    {oldest_first, "", "23", "RAKE", "26.00", "23", "20.50", sell("-2", "RAKE") + sell("200", "RAKE")},
    {oldest_first, "", "3", "STARTER", "33.00", "3", "66.00", sell("200", "RAKE")},
    {oldest_first, "", "23", "RAKE", "26.00", "23", "20.50", change_stock("QO", "200")},
    {oldest_first, sell("100", "RAKE"), "50", "RAKE", "10.00", "5", "10.00",
     buy("100", "RAKE", "20.00") + sell("70", "RAKE") + take_for_job},
    {oldest_first, sell("130", "RAKE"), "23", "RAKE", "26.00", "3", "20.50", sell("7", "RAKE")},
    {newest_first, "", "33", "RAKE", "18.80", "4", "18.80", sell("20", "RAKE")},
    {newest_first, "", "7", "RAKE", "9.00", "7", "19.00",
     sell("130", "RAKE") + sell("20", "RAKE") + bring_at_typed_cost},
    {newest_first, "", "23", "RAKE", "26.00", "23", "20.50",
     sell_and_credit("RAKE") + change_stock("QO", "3") + take_for_job},
    {average, "", "23", "RAKE", "26.00", "23", "20.50",
     sell_and_credit("RAKE") + sell("-1", "STARTER") + change_stock("QU", "20", "Y") + sell("-5", "RAKE")},
    {average, "", "23", "RAKE", "26.00", "23", "20.50",
     sell_and_credit("STARTER") + buy("10", "RAKE", "30.00") + sell("7", "RAKE") + sell("-2", "RAKE") +
         sell("1", "STARTER") + change_stock("QO", "3")},
    {average, "", "5", "RAKE", "10.00", "5", "2.05",
     sell("-2", "STARTER") + buy("1", "GLOVES", "11.37") + sell_at_typed_cost + sell("3", "RAKE")},
    // Two of the five sets come back at two fifths of their cost, to the cent.
    {average, "", "50", "RAKE", "14.037", "50", "1.40", sell_and_credit("YARDKIT")},
    {oldest_first, sell("100", "RAKE"), "23", "RAKE", "26.00", "23", "2.05",
     sell("2", "STARTER") + change_stock("QU", "3", "N", "STARTER") + sell_at_typed_cost},
    {standard, "", "23", "RAKE", "26.00", "23", "20.50",
     sell_and_credit("RAKE") + sell("200", "RAKE") + sell("-2", "RAKE")},
    {standard, "", "23", "RAKE", "26.00", "23", "20.50",
     change_stock("QU", "3") + change_stock("QO", "200") + take_for_job},
    // What was only carried elsewhere is worth what it has cost there, too.
    {newest_first, yard, "50", "RAKE", "17.00", "50", "1.70", carry_to_yard + sell("60", "RAKE")},
    {newest_first, yard, "50", "RAKE", "17.00", "50", "1.70", carry_all_but_two + sell("60", "RAKE")},
    {set_by_hand, yard, "35", "RAKE", "1.90", "2", "1.90", carry_too_many},
    // The goods that are left on average bear nothing of a cost that was typed for others.
    {average, "", "50", "RAKE", "17.00", "50", "1.70", take_at_typed_cost + sell("60", "RAKE")},
    {average, yard, "50", "RAKE", "17.00", "50", "1.70", many_documents()},
};

struct mistyped_sale {
  const char* costing;
  std::string before, customer, count, item;  // as it was meant
  std::string wrong_count, wrong_item, meanwhile;
};
const mistyped_sale mistyped_sales[] = {
    {newest_first, "", "CASH", "60", "RAKE", "130", "RAKE",
     buy("23", "RAKE", "26.00") + change_stock("QO", "60")},
    {oldest_first, buy("23", "RAKE", "26.00"), "CASH", "5", "RAKE", "100", "RAKE", sell("10", "RAKE")},
    {average, "", "CASH", "60", "STARTER", "60", "GLOVES", buy("7", "RAKE", "9.00")},
    {average, buy("3", "RAKE", "9.00"), "CASH", "130", "RAKE", "40", "RAKE", sell("-2", "RAKE")},
    {average, "", "CASH", "1", "GLOVES", "180", "GLOVES", buy("130", "GLOVES", "26.00")},
    {newest_first, change_stock("QO", "70"), "CASH", "130", "RAKE", "130", "GLOVES",
     buy("60", "RAKE", "20.00")},
    {oldest_first, change_stock("QO", "98") + buy("23", "RAKE", "26.00"), "BAKER", "5", "RAKE", "7", "RAKE",
     credit("RAKE")},
    // What lay in the shop made up for rakes that the yard was short of, and still does.
    {standard, yard + carry_from_empty_yard + bring_at_typed_cost, "CASH", "60", "RAKE", "130", "RAKE", ""},
    {newest_first, yard, "CASH", "130", "RAKE", "1", "RAKE",
     buy("60", "RAKE.YARD", "9.00") + sell("130", "RAKE")},
    // Cents that later sales have left with the goods aren't those of the first.
    {standard, buy("20", "RAKE", "12.91"), "CASH", "2", "RAKE", "2", "RAKE", sell("1", "RAKE")},
    // Nor do those of a second one that was typed as returned stay with the variances.
    {standard, buy("20", "RAKE", "12.91"), "CASH", "-1", "RAKE", "-2", "RAKE", ""},
};

struct mistyped_entry {
  const char* costing;
  std::string before, field, count, cost;  // as it was meant
  std::string wrong_count, wrong_cost, meanwhile;
};
const mistyped_entry mistyped_entries[] = {
    {oldest_first, buy("23", "RAKE", "26.00"), "QO", "90", "", "9", "", sell("30", "RAKE")},
    {newest_first, "", "QU", "20", "26.00", "20", "2.60", sell_and_credit("RAKE") + sell("30", "RAKE")},
    {oldest_first, sell("100", "RAKE"), "QU", "20", "26.00", "50", "10.40", sell("30", "RAKE")},
    {oldest_first, "", "QU", "20", "", "40", "", buy("20", "RAKE", "26.00")},
    {oldest_first, yard, "QO", "9", "", "90", "", buy("50", "RAKE", "17.00") + carry_to_yard},
    {average, "", "QU", "20", "24.00", "20", "2.40", sell("30", "RAKE") + sell("2", "STARTER")},
    {average, "", "QU", "20", "24.00", "20", "2.40",
     change_stock("QO", "60", "N", "STARTER") + bring_at_typed_cost + sell("30", "RAKE")},
    {standard, "", "QO", "130", "", "4", "",
     buy("1", "RAKE", "9.00") + change_stock("QU", "3", "N", "STARTER") + sell("2", "STARTER")},
    // What is short costs its standard, whatever lies in the yard.
    {set_by_hand, yard + buy("60", "RAKE.YARD", "26.00"), "QO", "60", "", "130", "", sell("60", "RAKE")},
};
// What the cost of sales has for each profit center.
figures costs_by_centre(const costed_firm& firm) {
  figures costs;
  for (const mlDMA at : firm.all(T_TJ)) {
    const record_ptr journal = read_of(firm.db, T_TJ, at);
    for (int n = occ_count(journal.get(), tj::text::amount); n; --n)
      if (firm.name_of(T_GL, occ_value(journal.get(), tj::value::account, n)) == "5040")
        add(costs, firm.name_of(T_GL, occ_value(journal.get(), tj::value::centre_1, n)),
            number_in(journal.get(), tj::text::amount, n));
  }
  return costs;
}

std::string entry_lines(const mistyped_entry& m, const std::string& count, const std::string& cost) {
  return "go " + m.field + ":1\nenter " + count + " | RAKE\n" +
         (cost.empty() ? "" : "go UP:1\nenter " + cost + "\n") + "go AC:2\nenter 5300\n" + filed;
}
}

TEST(a_mistyped_bill, that_is_put_right_leaves_what_a_right_one_would) {
  for (int n = 0; const mistake& m : mistakes) {
    SCOPED_TRACE(n++);
    const std::string right = m.before + buy(m.count, m.item, m.price) + m.meanwhile,
                      wrong = m.before + buy(m.wrong_count, m.item, m.wrong_price) + m.meanwhile;
    EXPECT_EQ(after(m.costing, wrong + "open VB\ngo VB\nenter 6001\nexpect @ = Select:\n" +
                                   line(m.count, m.item, m.price)),
              after(m.costing, right));
  }
}

// What was sold before goes on costing what it did by the former one. An item may have got a rule of its own.
TEST(a_mistyped_bill, leaves_what_a_right_one_would_when_the_company_has_changed_its_costing_method_since) {
  const std::string average_rakes =
      "open INVENTORY\nenter RAKE\nclick Prices\ngo COSTING\nenter A\npress F10 F9\n";
  const struct {
    const char *then, *now;
    std::string own_rule;
  } changes[] = {{oldest_first, newest_first}, {newest_first, average},
                 {average, standard},          {standard, oldest_first},
                 {average, set_by_hand},       {oldest_first, oldest_first, average_rakes}};
  for (const auto& c : changes) {
    const auto books = [&](const char* price, const std::string& correction) {
      costed_firm firm;
      firm.after(c.then, buy("20", "RAKE", price) + sell("7", "RAKE"));
      return firm.after(c.now, c.own_rule + sell("5", "RAKE") + correction).accounts;
    };
    EXPECT_EQ(books("260.00", "open VB\ngo VB\nenter 6001\n" + line("20", "RAKE", "26.00")),
              books("26.00", ""))
        << c.then << ' ' << c.now;
  }
}

// Until somebody types another, the standard that is set by hand is what the last bill before has told.
TEST(a_mistyped_bill, leaves_what_a_right_one_would_when_standards_were_set_by_hand_for_a_while) {
  const std::string new_standard = "open INVENTORY\nenter RAKE\ngo COST\nenter 15.00\npress F10 F9\n";
  const auto books = [&](const char* price, const std::string& correction) {
    costed_firm firm;
    firm.after(oldest_first, buy("20", "RAKE", price));
    firm.after(set_by_hand, sell("5", "RAKE") + new_standard + sell("7", "RAKE"));
    return firm.after(newest_first, buy("3", "RAKE", "9.00") + sell("4", "RAKE") + correction).accounts;
  };
  EXPECT_EQ(books("260.00", "open VB\ngo VB\nenter 6001\n" + line("20", "RAKE", "26.00")),
            books("26.00", ""));
}

// Prices may go by that.
TEST(a_mistyped_bill, leaves_what_items_are_said_to_cost_as_a_right_one_would) {
  costed_firm firm;
  const auto cost_of = [&](const char* item) {
    return fixed_int(firm.read(T_ITEM, item).get(), inventory::fixed::standard_cost);
  };
  const auto corrected = [](const char* price) {
    return "open VB\ngo VB\nenter 6001\n" + line("20", "RAKE", price);
  };
  firm.after(oldest_first,
             sell("100", "RAKE") + buy("20", "RAKE", "260.00") + sell("2", "STARTER") + corrected("26.00"));
  EXPECT_EQ(cost_of("STARTER"), 47'0000);

  firm.after(oldest_first, buy("20", "RAKE", "27.00"));
  firm.after(set_by_hand, corrected("25.00"));
  EXPECT_EQ(cost_of("RAKE"), 27'0000) << "the last bill has told that";
}

// Who has sold rakes from the yard since had others, as none lay there.
TEST(a_mistyped_bill, whose_place_is_put_right_leaves_what_a_right_one_would) {
  for (const char* costing : {oldest_first, newest_first})
    EXPECT_EQ(after(costing, yard + buy("5", "RAKE", "17.00") + sell("3", "RAKE.YARD") +
                                 "open VB\ngo VB\nenter 6001\n" + line("5", "RAKE.YARD", "17.00")),
              after(costing, yard + buy("5", "RAKE.YARD", "17.00") + sell("3", "RAKE.YARD")));
}

// They went from the yard to the shop, though the books had none in the yard, and only 100 in all.
TEST(a_bill, is_all_in_the_stock_after_others_were_carried_from_an_empty_place) {
  EXPECT_EQ(after(average, yard + carry_from_empty_yard + buy("10", "RAKE", "11.37")).accounts,
            (figures{{"1230", 113'70}, {"2010", -113'70}}));
}

TEST(a_mistyped_sale, that_is_put_right_leaves_what_a_right_one_would) {
  for (int n = 0; const mistyped_sale& m : mistyped_sales) {
    SCOPED_TRACE(n++);
    const std::string right = m.before + sell(m.count, m.item, m.customer) + m.meanwhile,
                      wrong = m.before + sell(m.wrong_count, m.wrong_item, m.customer) + m.meanwhile;
    EXPECT_EQ(after(m.costing, wrong + "open NV\n" + recall("1001") + "go QO:1\nenter " + m.count + " | " +
                                   m.item + "\n" + filed),
              after(m.costing, right));
  }
}

TEST(a_mistyped_change_of_stock, that_is_put_right_leaves_what_a_right_one_would) {
  for (int n = 0; const mistyped_entry& m : mistyped_entries) {
    SCOPED_TRACE(n++);
    const std::string right = entry_lines(m, m.count, m.cost),
                      wrong = entry_lines(m, m.wrong_count, m.wrong_cost),
                      shown = "open IC\ngo NO\nenter 8501\nexpect @ = Select:\n";
    EXPECT_EQ(after(m.costing, m.before + "open IC\n" + wrong + m.meanwhile + shown + right + shown +
                                   undone("V") + shown + undone("U")),
              after(m.costing, m.before + "open IC\n" + right + m.meanwhile));
  }
}

// It costs what it would if it had been typed behind them.
TEST(a_change_of_stock, that_is_typed_while_others_sell_the_same_goods_takes_what_these_have_left) {
  const std::string before = yard + buy("50", "RAKE", "20.00"), meanwhile = sell("70", "RAKE");
  for (const std::string typed : {"open INVJOB\nenter 60 | RAKE | 1230+J100\n",
                                  "open IC\ngo QO:1\nenter 60 | RAKE\ngo QU:2\nenter 60 | RAKE.YARD\n"})
    EXPECT_EQ(after(oldest_first, before + typed + meanwhile + "close\n" + filed),
              after(oldest_first, before + meanwhile + typed + filed));
}

// The yard was short of 20 of the rakes that came back from there.
TEST(a_change_of_stock, that_was_void_for_a_while_leaves_what_it_had) {
  const std::string carried = yard + buy("10", "RAKE", "9.45") +
                              "open IC\ngo QO:1\nenter 60 | RAKE\ngo QU:2\nenter 60 | RAKE.YARD\n" + filed +
                              carry_from_empty_yard,
                    found = "open IC\ngo NO\nenter 8501\nexpect @ = Select:\n",
                    end = "expect @ = Add:\npress F9\n";
  EXPECT_EQ(after(newest_first, carried + found + undone("V") + end + found + undone("U") + end),
            after(newest_first, carried));
}

// The bill has told the standard by which the entry goes, and both were void at a time.
TEST(a_change_of_stock, that_was_void_for_a_while_goes_by_the_standard_that_came_back_meanwhile) {
  const std::string bill = "open VB\ngo VB\nenter 6001\nexpect @ = Select:\n",
                    entry = "open IC\ngo NO\nenter 8501\nexpect @ = Select:\n",
                    end = "expect @ = Add:\npress F9\n";
  const auto books = [&](const std::string& corrections) {
    costed_firm firm;
    firm.after(oldest_first, buy("20", "RAKE", "26.00"));
    return firm.after(set_by_hand, yard + carry_to_yard + corrections).accounts;
  };
  EXPECT_EQ(books(bill + undone("V") + end + entry + undone("V") + end + bill + undone("U") + end + entry +
                  undone("U") + end),
            books(""));
}

// What was found is said to cost 99.00, and the sale that follows costs the standard.
TEST(a_change_of_stock, that_has_set_a_cost_by_mistake_leaves_later_sales_at_the_one_before) {
  const auto found = [](const char* sets_cost) {
    return "open IC\ngo UC\nenter " + std::string(sets_cost) +
           "\ngo QU:1\nenter 4 | RAKE\ngo UP:1\nenter 99.00\ngo AC:2\nenter 5300\n" + filed;
  };
  const std::string sale = sell("3", "RAKE", "BAKER"),
                    entry = "open IC\ngo NO\nenter 8501\nexpect @ = Select:\n";
  EXPECT_EQ(after(standard, found("Y") + sale + entry + "go UC\nenter N\n" + filed),
            after(standard, found("N") + sale));
}

// Those in the shop have cost 12.00, and the bill makes 26.00 the standard.
TEST(goods_that_go_at_a_standard, are_worth_what_they_have_cost_where_they_are_carried_to_or_come_back) {
  EXPECT_EQ(after(standard, yard + buy("20", "RAKE", "26.00") + carry_to_yard).accounts,
            (figures{{"1230", 520'00}, {"2010", -520'00}}));
  const std::string counted =
      "open IC\ngo QU:1\nenter 12 | RAKE.YARD\ngo QO:2\nenter 10 | RAKE\ngo AC:3\n"
      "enter 5300\n" +
      filed;  // two more than were carried
  EXPECT_EQ(after(standard, yard + buy("20", "RAKE", "26.00") + counted).accounts,
            (figures{{"1230", 572'00}, {"2010", -520'00}, {"5300", -52'00}}));
  const std::string bill = yard + buy("20", "RAKE.YARD", "26.00");
  EXPECT_EQ(after(standard, bill + sell_and_credit("RAKE.YARD")),
            after(standard, bill + sell("3", "RAKE.YARD", "BAKER")));
}

// Its shovels stay as they were, though sets take rakes and shovels along: it is still known to have changed
// what these cost when a sale goes back that is older than the company's average costs.
TEST(a_mistyped_bill, that_was_put_right_for_one_item_is_still_known_to_have_brought_the_other) {
  const std::string bill = "open VB\ngo VB\nenter 6002\nexpect @ = Select:\ngo IN:1\nenter ",
                    end = "expect @ = Add:\npress F9\n";
  const auto two_items = [](const char* shovels) {
    return "open VB\nenter IRONWOOD\ngo QO:1\nenter 20 | RAKE\ngo UP:1\nenter 13.37\ngo QO:2\nenter 15 | "
           "SHOVEL\ngo UP:2\nenter " +
           std::string(shovels) + "\n" + filed;
  };
  const auto sale = [&](const char* number, const char* letter) {
    return "open NV\n" + recall(number) + undone(letter) + end;
  };
  const std::string sets = "open NV\nenter BAKER | | 4 | RAKE | 3 | SHOVEL | 2 | STARTER\n" + filed,
                    shovels_into_gloves =
                        "open IC\ngo QO:1\nenter 4 | SHOVEL\ngo QU:2\nenter 4 | GLOVES\n"
                        "go AC:3\nenter 5300\n" +
                        filed,
                    a_set_back =
                        "open ARMEMO\nenter BAKER | | 1 | STARTER | 1 | RAKE\nclick Details\ngo TO\n"
                        "enter 1002\n" +
                        filed;
  const auto books = [&](const std::string& corrections) {
    costed_firm firm;
    firm.after(oldest_first, yard + sell("3", "SHOVEL", "BAKER") + two_items("17.10"));
    return firm.after(average, sets + two_items("18.20") + shovels_into_gloves + a_set_back + corrections);
  };
  EXPECT_EQ(books(sale("1002", "V") + bill + "RAKE.YARD\n" + filed + sale("1002", "U") + bill + "RAKE\n" +
                  filed + sale("1001", "V") + sale("1001", "U")),
            books(""));
}

// It had two pairs of gloves when it was sold, and has three now.
TEST(a_set, that_has_other_parts_by_now_is_put_right_and_comes_back_with_those_that_it_had) {
  const std::string other_parts =
                        "open INVENTORY\nenter STARTER\nclick Kit\ngo PARTQTY:3\nenter 3\npress F10 F9\n",
                    bill = "open VB\ngo VB\nenter 6001\nexpect @ = Select:\ngo UP:1\nenter 13.37\n" + filed,
                    sale = "open NV\n" + recall("1001") + "go QO:1\nenter 5\n" + filed;
  EXPECT_EQ(
      after(average, buy("20", "RAKE", "133.70") + sell("8", "STARTER", "BAKER") + other_parts + bill + sale),
      after(average, buy("20", "RAKE", "13.37") + sell("5", "STARTER", "BAKER") + other_parts));
  EXPECT_EQ(after(oldest_first, sell("5", "STARTER", "BAKER") + other_parts + credit("STARTER")),
            after(oldest_first, sell("3", "STARTER", "BAKER") + other_parts));
}

// Its rake was one of the dear ones. Prices may go by what its card says. One that is still to be delivered
// has cost nothing yet.
TEST(a_set, whose_last_sale_is_taken_back_costs_what_the_one_before_did) {
  const std::string back_order = "open NV\nenter BAKER | | 1 | STARTER\ngo QS:1\nenter 0\n" + filed;
  const std::string undelivered = "go QS:1\nenter 0\n" + filed;
  for (const std::string& taken_back : {undone("D"), undone("V"), undelivered}) {
    costed_firm firm;
    const auto card = [&] {
      return fixed_int(firm.read(T_ITEM, "STARTER").get(), inventory::fixed::standard_cost);
    };
    firm.after(oldest_first, sell("2", "STARTER") + sell("98", "RAKE") + buy("5", "RAKE", "20.00") +
                                 back_order + sell("1", "STARTER", "BAKER"));
    EXPECT_EQ(card(), 41'0000);
    firm.after(oldest_first, "open NV\n" + recall("1004") + taken_back + "expect @ = Add:\n");
    EXPECT_EQ(card(), 33'0000) << taken_back;
  }
}

TEST(a_set, costs_what_the_last_one_did_when_an_earlier_sale_is_put_right_to_it) {
  costed_firm firm;
  firm.after(oldest_first, sell("2", "RAKE", "BAKER") + buy("5", "STARTER", "40.00") + "open NV\n" +
                               recall("1001") + "go IN:1\nenter STARTER\n" + filed);
  EXPECT_EQ(fixed_int(firm.read(T_ITEM, "STARTER").get(), inventory::fixed::standard_cost), 40'0000);
}

// Two sets were found, and should have been twenty. One was bought since.
TEST(a_set, costs_what_the_last_one_did_when_an_entry_before_its_sales_is_put_right) {
  const auto found = [](const char* count) {
    return "go QU:1\nenter " + std::string(count) +
           " | STARTER\ngo UP:1\nenter 26.00\ngo AC:2\nenter 5300\n" + filed;
  };
  const std::string since = buy("1", "STARTER", "11.37") + sell("60", "STARTER") + sell("60", "STARTER"),
                    entry = "open IC\ngo NO\nenter 8501\nexpect @ = Select:\n";
  const auto card = [](const std::string& steps) {
    costed_firm firm;
    firm.after(newest_first, steps);
    return fixed_int(firm.read(T_ITEM, "STARTER").get(), inventory::fixed::standard_cost);
  };
  EXPECT_EQ(card("open IC\n" + found("2") + since + entry + found("20")),
            card("open IC\n" + found("20") + since));
}

// The first goods are those of the sale, also when the job's entry stood on somebody's screen meanwhile.
TEST(a_mistyped_sale, that_is_put_right_while_a_later_entry_is_changed_leaves_what_a_right_one_would) {
  const std::string before = buy("50", "RAKE", "20.00") + sell("10", "RAKE", "BAKER") +
                             "open INVJOB\nenter 130 | RAKE | 1230+J100\n" + filed,
                    entry = "open INVJOB\ngo NO\nenter 8801\nexpect @ = Select:\ngo QO:1\nenter 20\n",
                    sale = "open NV\n" + recall("1001") + "go QO:1\nenter 95\n" + filed;
  for (const char* const costing : {oldest_first, newest_first})
    EXPECT_EQ(after(costing, before + entry + sale + "close\n" + filed),
              after(costing, before + sale + entry + filed));
  // Also when that is abandoned, and nobody moves rakes any more.
  for (const char* const costing : {oldest_first, newest_first})
    EXPECT_EQ(after(costing,
                    before + entry + sale + "close\npress F9\n" + told("Abandon", "Y") + "expect @ = Add:\n"),
              after(costing, before + sale));
}

// Three of the bill's rakes went back to the vendor, and ten were carried. While somebody changes that entry,
// the sale before the bill is void for a while: older rakes make up for the carried ones then.
TEST(a_sale, that_was_void_while_a_later_entry_was_changed_costs_what_it_did_once_that_was_void_too) {
  const auto void_for_a_while = [](const std::string& found) {
    const std::string end = "expect @ = Add:\npress F9\n";
    return found + undone("V") + end + found + undone("U") + end;
  };
  const std::string entry = "open IC\ngo NO\nenter 8501\nexpect @ = Select:\n",
                    changed = entry + "go DS:1\nenter Carried\n",
                    abandoned = "press F9\n" + told("Abandon", "Y") + "close\n",
                    before = yard + sell("4", "RAKE", "BAKER") + buy("20", "RAKE", "13.37") +
                             buy("-3", "RAKE", "13.00") +
                             "open IC\ngo QO:1\nenter 10 | RAKE\ngo QU:2\nenter 10 | RAKE.YARD\n" + filed +
                             sell("6", "RAKE", "MILLER");
  const auto books = [&](const std::string& corrections) {
    costed_firm firm;
    firm.after(oldest_first, buy("5", "RAKE", "14.00"));
    return firm.after(newest_first, before + corrections);
  };
  EXPECT_EQ(
      books(changed + void_for_a_while("open NV\n" + recall("1001")) + abandoned + void_for_a_while(entry)),
      books(""));
}

// A service in it has a cost, but was never in the stock.
TEST(a_set_that_goes_out, takes_what_its_goods_were_worth_off_the_stocks_account) {
  const std::string to_job = "open INVJOB\nenter 3 | STARTER | 1230+J100\n" + filed,
                    sale = sell("5", "STARTER", "BAKER"),
                    fewer = "open NV\n" + recall("1001") + "go QO:1\nenter 3\n" + filed,
                    cheaper =
                        "open VB\ngo VB\nenter 6001\nexpect @ = Select:\ngo UP:1\nenter 13.37\n" + filed;
  for (const char* const costing : {oldest_first, average, standard})
    for (const std::string& steps : {to_job, sale + fewer + cheaper, sale + credit("STARTER") + fewer}) {
      costed_firm firm;
      record_ptr service = lock_of(firm.db, T_ITEM, head_of(firm.read(T_ITEM, "GLOVES").get())->address);
      put_fixed_int(service.get(), inventory::fixed::flags, inventory::flags::no_stock);
      rcwrtd(firm.db, service);
      const outcome all = firm.after(costing, buy("7", "RAKE", "133.70") + steps);
      amount worth = 0;
      for (const auto& [item, cents] : all.worth) worth += cents;
      EXPECT_EQ(all.accounts.at("1230"), worth) << costing << steps;
    }
}

// Six pairs of the second line were sold in December, which is closed by then.
TEST(a_mistyped_bill, of_a_closed_year_gives_its_sales_the_goods_of_the_same_line_again) {
  const outcome all = after(newest_first,
                            "today 12302026\nopen VB\nenter IRONWOOD | A-1 | 6 | GLOVES | 6 | GLOVES\n"
                            "go UP:1\nenter 24.50\ngo UP:2\nenter 3.00\n" +
                                filed + sell("6", "GLOVES") +
                                "today 01022027\nopen PERIOD\nenter 01012027\npress F10\n"
                                "pass outside current period | Y\nopen VB\npress F2\ngo QO:2\nenter 40\n" +
                                filed);
  EXPECT_EQ(all.accounts.at("5040"), 6 * 3'00);
}

// One line of the sale is for .10, and one for .20, where the dear rakes have gone. Later a rake comes off
// it.
TEST(a_mistyped_bill, of_a_closed_year_gives_each_profit_center_its_cost) {
  const auto costs = [](const std::string& price, const std::string& corrected) {
    costed_firm firm;
    firm.after(oldest_first, "today 12302026\n" + buy("20", "RAKE", price) +
                                 "open NV\nenter BAKER | | 60 | RAKE | 55 | RAKE\ngo AC:1\nenter 4040.10\n"
                                 "go AC:2\nenter 4040.20\n" +
                                 filed + corrected);
    return costs_by_centre(firm);
  };
  const std::string in_january =
                        "today 01022027\nopen PERIOD\nenter 01012027\npress F10\n"
                        "pass outside current period | Y\n",
                    cheaper =
                        "open VB\ngo VB\nenter 6001\nexpect @ = Select:\ngo UP:1\nenter 11.00\n" + filed,
                    fewer = "open NV\ngo NV\nenter 1001\nexpect @ = Select:\ngo QO:2\nenter 54\n" + filed;
  EXPECT_EQ(costs("110.00", in_january + cheaper), costs("11.00", ""));
  EXPECT_EQ(costs("110.00", in_january + cheaper + fewer), costs("11.00", fewer));
}

// A hundred rakes lie there at 12.00, and the bill for the others comes when all are sold.
TEST(goods_that_were_sold_before_their_bill_came, cost_the_profit_center_of_their_sale) {
  const auto sale = [](const char* centre) {
    return "open NV\nenter BAKER | | 60 | RAKE | 80 | RAKE\ngo AC:1\nenter 4040.10\ngo AC:2\nenter 4040." +
           std::string(centre) + "\n" + filed;
  };
  const auto costs = [](const std::string& steps) {
    costed_firm firm;
    firm.after(oldest_first, steps);
    return costs_by_centre(firm);
  };
  const std::string bill = buy("50", "RAKE", "15.00"),
                    other_centre = "open NV\n" + recall("1001") + "go AC:2\nenter 4040.20\n" + filed,
                    other_price =
                        "open VB\ngo VB\nenter 6001\nexpect @ = Select:\ngo UP:1\nenter 15.00\n" + filed;
  const figures right = costs(bill + sale("20"));
  EXPECT_EQ(costs(sale("20") + bill), right);
  EXPECT_EQ(costs(sale("30") + bill + other_centre), right);
  EXPECT_EQ(costs(sale("20") + buy("50", "RAKE", "1.50") + other_price), right);
}

// Both sales were short of rakes, and the three that came are those of the first.
TEST(goods_that_were_sold_before_their_bill_came,
     cost_the_first_sale_what_they_did_also_when_the_next_is_void) {
  const auto sale = [](const char* centre) {
    return "open NV\nenter BAKER | | 130 | RAKE\ngo AC:1\nenter 4040." + std::string(centre) + "\n" + filed;
  };
  const auto costs = [](const std::string& steps) {
    costed_firm firm;
    firm.after(average, steps);
    return costs_by_centre(firm);
  };
  const std::string bill = buy("3", "RAKE", "26.00"), next = "open NV\n" + recall("1002"),
                    end = "expect @ = Add:\npress F9\n";
  EXPECT_EQ(costs(sale("10") + sale("20") + bill + next + undone("V") + end), costs(sale("10") + bill));
  const std::string job = "open INVJOB\nenter 130 | RAKE | 1230+J100\n" + filed,
                    entry = "open INVJOB\ngo NO\nenter 8801\nexpect @ = Select:\n";
  EXPECT_EQ(costs(sale("10") + job + bill + entry + undone("V") + end + entry + undone("U") + end),
            costs(sale("10") + job + bill));
}

// The same for a job. Whatever is put right afterwards, on either, it has what the goods have cost.
TEST(goods_that_were_taken_for_a_job_before_their_bill_came, cost_the_job_what_they_did) {
  const auto books = [](const std::string& steps) {
    costed_firm firm;
    firm.after(oldest_first, steps);
    charge_totals job;
    for_each_charging(firm.db, firm.read(T_JOB, "J100").get(),
                      [&](const charging_document& d) { job.add(d); });
    return std::tuple(firm.accounts(), job.cost, job.worth);
  };
  const auto taken = [](const char* count) {
    return "open INVJOB\nenter " + std::string(count) +
           " | RAKE | 1230+J100\nclick Billing\ngo JAM:1\nenter 20.00\n" + filed;
  };
  const std::string bill = buy("50", "RAKE", "15.00"),
                    entry = "open INVJOB\ngo NO\nenter 8801\nexpect @ = Select:\n",
                    stored_bill = "open VB\ngo VB\nenter 6001\nexpect @ = Select:\n",
                    voided = undone("V") + "expect @ = Add:\npress F9\n";
  const auto right = books(bill + taken("120"));
  EXPECT_EQ(std::get<1>(right), 1'500'00);
  EXPECT_EQ(books(taken("120") + bill), right);
  EXPECT_EQ(books(taken("120") + bill + entry + "expect CR:1 = 1,500.00\ngo CM\nenter Barn\n" + filed), right)
      << "the entry shows what the job bears";
  EXPECT_EQ(books(taken("120") + buy("50", "RAKE", "1.50") + stored_bill + "go UP:1\nenter 15.00\n" + filed),
            right);
  EXPECT_EQ(books(taken("110") + bill + entry + "go QO:1\nenter 120\n" + filed), right);
  EXPECT_EQ(books(taken("120") + bill + stored_bill + voided), books(taken("120")));
  EXPECT_EQ(books(taken("60") + taken("60") + bill + entry + voided), books(bill + taken("60")));
}

TEST(goods_that_were_taken_for_a_job_before_their_bill_came, leave_no_center_what_the_job_bears) {
  costed_firm firm;
  firm.after(oldest_first, "open INVJOB\nenter 130 | RAKE | 1230+J100\n" + filed +
                               buy("50", "RAKE", "15.00") +
                               "open INVJOB\ngo NO\nenter 8801\nexpect @ = Select:\ngo AC:1\n"
                               "enter 1230.10+J100\n" +
                               filed);
  EXPECT_EQ(costs_by_centre(firm), figures{});
}

// A sale and then a job were short of ten rakes each: the ten that come first are the sale's.
TEST(goods_that_were_taken_for_a_job_before_their_bill_came, cost_it_nothing_that_came_for_an_earlier_sale) {
  const auto job_cost = [](const std::string& steps) {
    costed_firm firm;
    firm.after(oldest_first, "open NV\nenter BAKER | | 110 | RAKE\n" + filed +
                                 "open INVJOB\nenter 10 | RAKE | 1230+J100\n" + filed + steps);
    charge_totals job;
    for_each_charging(firm.db, firm.read(T_JOB, "J100").get(),
                      [&](const charging_document& d) { job.add(d); });
    return job.cost;
  };
  const std::string next = buy("10", "RAKE", "13.00"),
                    other_price =
                        "open VB\ngo VB\nenter 6001\nexpect @ = Select:\ngo UP:1\nenter 15.00\n" + filed;
  EXPECT_EQ(job_cost(buy("10", "RAKE", "15.00")), 120'00);
  EXPECT_EQ(job_cost(buy("10", "RAKE", "15.00") + next), 130'00);
  EXPECT_EQ(job_cost(buy("10", "RAKE", "1.50") + next + other_price), 130'00);
}

// A hundred rakes at 12.00 and the others at 12.01 have cost 12.0066 each, and three cents more.
TEST(goods_that_empty_a_stock_bought_at_two_costs, cost_to_the_cent_whoever_has_taken_them) {
  for (const char* costing : {oldest_first, average}) {
    const auto costs = [costing](const std::string& steps) {
      costed_firm firm;
      firm.after(costing, buy("201", "RAKE", "12.01") + steps);
      charge_totals job;
      for_each_charging(firm.db, firm.read(T_JOB, "J100").get(),
                        [&](const charging_document& d) { job.add(d); });
      return std::pair(costs_by_centre(firm), job.cost);
    };
    const std::string sale = "open NV\nenter BAKER | | 301 | RAKE\ngo AC:1\nenter 4040.10\n" + filed,
                      other_centre = "open NV\n" + recall("1001") + "go AC:1\nenter 4040.20\n" + filed,
                      job = "open INVJOB\nenter 301 | RAKE | 1230.10+J100\n" + filed,
                      entry = "open INVJOB\ngo NO\nenter 8801\nexpect @ = Select:\n";
    EXPECT_EQ(costs(sale), std::pair(figures{{".10", 3'614'01}}, amount{0}));
    EXPECT_EQ(costs(sale + other_centre), std::pair(figures{{".20", 3'614'01}}, amount{0}));
    const auto of_job = std::pair(figures{}, amount{3'614'01});
    EXPECT_EQ(costs(job), of_job);
    EXPECT_EQ(costs(job + entry + "go CM\nenter Barn\n" + filed), of_job);
  }
}

// The first entry leaves a cent with the seven rakes that remain.
TEST(goods_that_were_taken_for_a_job_at_a_typed_cost, leave_the_others_their_cent_when_they_come_back) {
  const std::string first =
                        buy("10", "RAKE", "15.00") + "open INVJOB\nenter 103 | RAKE | 1230+J100\n" + filed,
                    typed =
                        "open INVJOB\nenter 2 | RAKE | 1230+J100\ngo UP:1\nenter 5.00\n"
                        "go QO:2\nenter 3 | RAKE | 1230+J100\n" +
                        filed,
                    deleted =
                        "open INVJOB\ngo NO\nenter 8802\nexpect @ = Select:\ngo QO:1\n"
                        "press Ctrl+Delete\n" +
                        filed;
  EXPECT_EQ(after(oldest_first, first + typed + deleted).accounts,
            after(oldest_first, first + "open INVJOB\nenter 3 | RAKE | 1230+J100\n" + filed).accounts);
}

// And for what the firm has used itself.
TEST(goods_that_were_used_before_their_bill_came, cost_the_account_to_which_they_went) {
  const auto used = [](const char* account) {
    return "open IC\ngo QO:1\nenter 120 | RAKE\ngo AC:2\nenter " + std::string(account) + "\n" + filed;
  };
  const std::string bill = buy("50", "RAKE", "15.00"),
                    other_account = "open IC\ngo NO\nenter 8501\nexpect @ = Select:\ngo AC:2\nenter 6310\n";
  const figures right = after(oldest_first, bill + used("6310")).accounts;
  EXPECT_EQ(after(oldest_first, used("6310") + bill).accounts, right);
  EXPECT_EQ(after(oldest_first, used("5300") + bill + other_account + filed).accounts, right);
}

// Half of 20.00. A job pays no price, and bears what its goods have cost.
TEST(goods_that_cost_a_part_of_their_price, still_do_when_an_earlier_bill_is_put_right) {
  const std::string
      half =
          "open INVENTORY\nenter RAKE\nclick Prices\ngo COSTPCT\nenter 50\npress F10\nexpect CODE "
          "empty\n",
      used = sell("3", "RAKE") + take_for_job;
  const outcome right = after(oldest_first, half + buy("200", "RAKE", "15.00") + used);
  EXPECT_EQ(right.accounts.at("5040"), 3 * 10'00);
  EXPECT_EQ(right.accounts.at("1250"), 97 * 12'00 + 103 * 15'00);
  EXPECT_EQ(after(oldest_first, half + buy("200", "RAKE", "51.00") + used +
                                    "open VB\ngo VB\nenter 6001\nexpect @ = Select:\ngo UP:1\nenter 15.00\n" +
                                    filed),
            right);
}

// December's statements are printed. What its bill turns out to say in January is January's.
TEST(goods_that_were_taken_for_a_job_before_their_bill_came, cost_it_no_more_in_a_closed_year) {
  const auto work_in_progress = [](const std::string& corrected) {
    costed_firm firm;
    firm.after(oldest_first, "today 12302026\nopen INVJOB\nenter 120 | RAKE | 1230+J100\n" + filed +
                                 buy("50", "RAKE", "13.00") + corrected);
    std::map<bool, amount> posted;  // by whether it is January's
    for (const mlDMA at : firm.all(T_TJ)) {
      const record_ptr journal = read_of(firm.db, T_TJ, at);
      for (int n = occ_count(journal.get(), tj::text::amount); n; --n)
        if (firm.name_of(T_GL, occ_value(journal.get(), tj::value::account, n)) == "1250")
          posted[day_in(journal.get(), tj::fixed::date) > date_text_to_day("12312026")] +=
              number_in(journal.get(), tj::text::amount, n);
    }
    return posted;
  };
  using by_year = std::map<bool, amount>;
  EXPECT_EQ(work_in_progress(""), (by_year{{false, 1'460'00}}));
  EXPECT_EQ(work_in_progress("today 01022027\nopen PERIOD\nenter 01012027\npress F10\n"
                             "pass outside current period | Y\nopen VB\npress F2\ngo UP:1\nenter 15.00\n" +
                             filed),
            (by_year{{false, 1'460'00}, {true, 40'00}}));
}

// Three rakes went out at a typed value and five came in: the two that were found had the bill's cost.
TEST(a_mistyped_bill, leaves_an_entry_balanced_that_brings_more_than_it_takes_at_a_typed_value) {
  after(oldest_first,
        buy("10", "RAKE", "12.00") +
            "open IC\ngo QO:1\nenter 3 | RAKE\ngo UP:1\nenter 20.00\ngo QO:2\nenter 8 | GLOVES\n"
            "go QU:3\nenter 5 | RAKE\n" +
            filed + "open VB\ngo VB\nenter 6001\nexpect @ = Select:\ngo UP:1\nenter 14.00\n" + filed);
}

// A colleague has their sale on his screen meanwhile, and before he is done with it another one opens a sale
// of gloves. Rakes and gloves have gone out together in sets since.
TEST(a_mistyped_bill, reaches_a_sale_that_was_open_though_one_of_other_goods_is_open_by_then) {
  const auto books = [](const std::string& price, bool is_put_right) {
    costed_firm firm;
    const auto sale = [&](const char* number) {
      return lock_of(firm.db, T_INVOICE, firm.address_of(T_INVOICE, number));
    };
    const outcome all = firm.after(average, buy("60", "RAKE", price) + sell("120", "RAKE", "BAKER") +
                                                sell("5", "GLOVES", "BAKER") + sell("3", "STARTER", "BAKER"));
    if (!is_put_right) return all.accounts;
    record_ptr of_rakes = sale("1001");
    const std::string bill = "open VB\ngo VB\nenter 6001\nexpect @ = Select:\n";
    EXPECT_EQ(firm.company.play(bill + "go UP:1\nenter 26.00\n" + filed), "");
    const record_ptr of_gloves = sale("1002");
    of_rakes.reset();
    EXPECT_EQ(firm.company.play("open NV\n" + recall("1001") + "go DS:1\nenter Rakes\n" + filed), "");
    return firm.accounts();
  };
  EXPECT_EQ(books("260.00", true), books("26.00", false));
}

// Half of the rakes had cost 14.00 then, the others 12.00. The dear ones came later, and can't go back.
TEST(a_mistyped_sale, of_a_closed_month_costs_the_average_of_then) {
  const auto on = [](const char* day, const std::string& steps) {
    return steps.substr(0, steps.rfind(filed)) + "go DT\nenter " + day + "\n" + filed;
  };
  costed_firm firm;
  firm.after(average, on("12052026", buy("100", "RAKE", "14.00")) + on("12052026", sell("4", "RAKE")) +
                          on("12052026", buy("100", "RAKE", "40.00")));
  set_period(firm.db, date_text_to_day("12152026"), date_text_to_day("01312027"));
  const outcome all = firm.after(
      average, "pass outside current period | Y\nopen NV\n" + recall("1001") + "go QO:1\nenter 5\n" + filed);
  EXPECT_EQ(all.accounts.at("5040"), 5 * 13'00);
}

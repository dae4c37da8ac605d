// Kits that are bought: each component costs its share.
#include "get/costing.h"
#include "purchase.h"
#include "tables/defaults.h"

namespace {

TEST_F(purchase, of_a_kit_in_a_kit_costs_each_component_its_share) {
  struct component {
    const char* item;
    amount share, worth_before;
    std::string stock_before;
  };
  const auto stock_text = [this](const char* item) {
    return std::string(occ_text(read(T_ITEM, item).get(), inventory::text::stock, 0));
  };
  std::vector<component> components = {
      {"HOSE", 72'00}, {"SHOVEL", 45'00}, {"RAKE", 36'00}, {"GLOVES", 18'00}};
  for (component& c : components) {
    c.worth_before = worth(c.item);
    c.stock_before = stock_text(c.item);
  }
  ASSERT_EQ(company.play("open VB\nenter IRONWOOD | IW-1 | 3 | YARDKIT\ngo UP:1\nenter 57.00\n" + filed), "");
  for (const component& c : components) EXPECT_EQ(worth(c.item) - c.worth_before, c.share) << c.item;
  ASSERT_EQ(company.play("open VB\npress F2\n" + undone("V") + "expect @ = Add:"), "");
  for (const component& c : components) EXPECT_EQ(stock_text(c.item), c.stock_before) << c.item;
}

// Whatever its components have come to cost with other kits since.
TEST_F(purchase, of_a_kit_shares_its_cost_as_before_when_it_comes_back) {
  const auto parts = [this] {
    figures all;
    for (const char* item : {"HOSE", "SHOVEL", "RAKE", "GLOVES", "MULCH"}) all[item] = worth(item);
    return all;
  };
  const std::string first = "open VB\ngo VB\nenter 6001\nexpect @ = Select:\n";
  ASSERT_EQ(company.play("open VB\nenter IRONWOOD | IW-1 | 3 | YARDKIT\ngo UP:1\nenter 57.31\n" + filed +
                         "open VB\nenter IRONWOOD | IW-2 | 1 | BEDKIT\ngo UP:1\nenter 99.00\n" + filed),
            "");
  const figures before = parts();
  ASSERT_EQ(
      company.play(first + undone("V") + "expect @ = Add:\n" + first + undone("U") + "expect @ = Add:\n"),
      "");
  EXPECT_EQ(parts(), before);
  ASSERT_EQ(company.play(first + "go QO:1\nenter 4\n" + filed + first + "go QO:1\nenter 3\n" + filed), "");
  EXPECT_EQ(parts(), before);
}

// A bed at a tenth of its price made the gloves of the next set cheap, too.
TEST_F(purchase, of_a_kit_shares_its_cost_by_what_its_components_cost_themselves) {
  const auto bought = [](const char* number, const char* kit, const char* price) {
    return std::string("open VB\nenter IRONWOOD | ") + number + " | 1 | " + kit + "\ngo UP:1\nenter " +
           price + "\n" + filed;
  };
  ASSERT_EQ(company.play(bought("IW-1", "BEDKIT", "3.30")), "");
  const amount shovel = worth("SHOVEL"), rake = worth("RAKE"), gloves = worth("GLOVES");
  ASSERT_EQ(company.play(bought("IW-2", "STARTER", "66.00")), "");  // 15.00, 12.00 and two at 3.00 make 33.00
  EXPECT_EQ(worth("SHOVEL") - shovel, 30'00);
  EXPECT_EQ(worth("RAKE") - rake, 24'00);
  EXPECT_EQ(worth("GLOVES") - gloves, 12'00);
}

// Ten rakes at 1.20 made the one in the set below them cheap, too. Shovels that were bought since count for
// later sets.
TEST_F(purchase, of_a_kit_shares_its_cost_anew_when_a_component_above_it_was_mistyped) {
  const char* const items[] = {"SHOVEL", "RAKE", "GLOVES"};
  std::vector<amount> before;
  for (const char* item : items) before.push_back(worth(item));
  const auto gained = [&] {
    std::vector<amount> all;
    for (int n = 0; const char* item : items) all.push_back(worth(item) - before[n++]);
    return all;
  };
  const std::string first = "open VB\ngo VB\nenter 6001\nexpect @ = Select:\n";
  ASSERT_EQ(
      company.play("open VB\nenter IRONWOOD | IW-1 | 10 | RAKE\ngo UP:1\nenter 1.20\n"
                   "go QO:2\nenter 1 | STARTER\ngo UP:2\nenter 33.00\n" +
                   filed + "open VB\nenter IRONWOOD | IW-2 | 1 | SHOVEL\ngo UP:1\nenter 30.00\n" + filed),
      "");
  const std::vector<amount> mistyped = gained(), right{15'00 + 30'00, 120'00 + 12'00, 6'00};
  ASSERT_EQ(company.play(first + "go UP:1\nenter 12.00\n" + filed), "");
  EXPECT_EQ(gained(), right);
  ASSERT_EQ(company.play(first + undone("V") + "expect @ = Add:\n" + first + undone("U") + "expect @ = Add:"),
            "");
  EXPECT_EQ(gained(), right);
  ASSERT_EQ(company.play(first + "go UP:1\nenter 1.20\n" + filed), "");
  EXPECT_EQ(gained(), mistyped);
}

// A starter set of 33.00, and a yard kit that has one and a hose. The shovel on the first bill was meant to
// be a set, which costs nothing more because shovels were dear there.
TEST_F(purchase, of_a_kit_that_nobody_has_had_yet_costs_what_its_components_do) {
  EXPECT_EQ(company.play("open BQ\nenter IRONWOOD | 1 | STARTER | 1 | YARDKIT\nexpect UC:1 = 33.0000\n"
                         "expect UC:2 = 57.0000\npress F9\nmessage Abandon\nanswer Y\n"
                         "open VB\nenter IRONWOOD | IW-1 | 1 | SHOVEL\ngo UP:1\nenter 40.00\n" +
                         filed +
                         "press F2\nexpect @ = Select:\ngo UP:1\npress Home Shift+End Delete Enter\ngo IN:1\n"
                         "enter STARTER\nexpect UP:1 = 33.0000\n"),
            "");
}

// A yard kit for 56.76 was meant to be the starter set that it holds, whose share is 32.86.
TEST_F(purchase, of_a_kit_says_nothing_of_what_a_kit_in_it_costs) {
  EXPECT_EQ(company.play("open VB\nenter IRONWOOD | IW-1 | 1 | YARDKIT\ngo UP:1\nenter 56.76\n" + filed +
                         "press F2\nexpect @ = Select:\ngo UP:1\npress Home Shift+End Delete Enter\ngo IN:1\n"
                         "enter STARTER\nexpect UP:1 = 33.0000\n"),
            "");
}

// Ten cents can't be shared out well.
TEST_F(purchase, of_a_kit_shares_its_cost_anew_when_that_was_mistyped) {
  const std::pair<const char*, amount> shares[] = {{"SHOVEL", 15'00}, {"RAKE", 12'00}, {"GLOVES", 6'00}};
  std::vector<amount> expected;
  for (const auto& [item, share] : shares) expected.push_back(worth(item) + share);
  ASSERT_EQ(company.play("open VB\nenter IRONWOOD | IW-1 | 1 | STARTER\ngo UP:1\nenter 0.10\n" + filed +
                         "press F2\nexpect @ = Select:\ngo UP:1\nenter 33.00\n" + filed),
            "");
  for (int n = 0; const auto& [item, share] : shares) EXPECT_EQ(worth(item), expected[n++]) << item;
}

// Three sets go back for nothing, and their freight isn't theirs: it says nothing of what a set costs. Nor
// does one without freight.
TEST_F(purchase, of_a_kit_that_goes_back_at_our_own_expense_is_a_cost_of_sales) {
  const auto cost = [this] {
    return fixed_int(read(T_ITEM, "STARTER").get(), inventory::fixed::standard_cost);
  };
  ASSERT_EQ(company.play("open VB\nenter IRONWOOD | IW-1 | 1 | STARTER\ngo UP:1\nenter 33.00\n" + filed), "");
  count_from_now();
  ASSERT_EQ(company.play("open VB\nenter IRONWOOD | IW-2 | -3 | STARTER\ngo UP:1\nenter 0\ngo AM:1\nenter 0\n"
                         "go AD:1\nenter 3.33\nexpect WG = 3.33\n" +
                         filed),
            "");
  EXPECT_EQ(accounts(), (figures{{"1230", -99'00}, {"2010", -3'33}, {"5040", 102'33}}));
  EXPECT_EQ(cost(), 33'0000);
  ASSERT_EQ(company.play("open VB\nenter IRONWOOD | IW-3 | -1 | STARTER\ngo UP:1\nenter 0\n" + filed), "");
  EXPECT_EQ(cost(), 33'0000);
}

// The set was mistyped as a rake for 120.00. What rakes cost on a line below says nothing of it.
TEST_F(purchase, of_a_kit_that_was_mistyped_as_a_component_shares_its_cost_as_before) {
  const amount before = worth("GLOVES");
  ASSERT_EQ(
      company.play("open VB\nenter IRONWOOD | IW-1 | 1 | RAKE | 1 | RAKE\ngo UP:1\nenter 120.00\ngo "
                   "UP:2\nenter 1.20\n" +
                   filed + "press F2\nexpect @ = Select:\ngo IN:1\nenter STARTER\ngo UP:1\nenter 33.00\n" +
                   filed),
      "");
  EXPECT_EQ(worth("GLOVES") - before, 6'00);
}

// Gloves at 30.00 in place of 3.00 have drawn the cost of the next kits to them, those of a bed package away
// from its own account. One of those rakes and gloves is sold.
TEST_F(purchase, of_a_kit_shares_its_cost_anew_when_an_earlier_bill_was_mistyped) {
  const figures right{{"1220", 60'00}, {"1230", 30'00 + 6'00 + 33'00}, {"2010", -129'00}};
  const auto bought = [](const char* count, const char* item, const char* price) {
    return "open VB\nenter IRONWOOD | "s + item + " | " + count + " | " + item + "\ngo UP:1\nenter " + price +
           "\n" + filed;
  };
  const auto corrected = [](const char* price) {
    return "open VB\ngo VB\nenter 6001\nexpect @ = Select:\ngo UP:1\nenter " + std::string(price) + "\n" +
           filed;
  };
  ASSERT_EQ(company.play(bought("10", "GLOVES", "30.00") + bought("1", "BEDKIT", "66.00") +
                         bought("1", "STARTER", "33.00") + corrected("5.00") + corrected("4.00") +
                         corrected("3.00")),
            "");
  EXPECT_EQ(accounts(), right);
  const record_ptr journal = journal_of(read_bill("6002").get());
  EXPECT_EQ(occ_count(journal.get(), tj::text::amount), 4);  // none for each correction
}

// The newest goods are sold first: those of the kit.
TEST_F(purchase, of_a_kit_that_is_corrected_leaves_older_goods_where_its_own_were_sold) {
  record_ptr settings(rconel(db, defaults::record));
  occ_put_text(settings.get(), defaults::text::settings, defaults::settings::costing, "2");
  rcwrtd(db, settings);
  const amount before = worth("RAKE");
  ASSERT_EQ(company.play("open VB\nenter IRONWOOD | IW-1 | 3 | STARTER\ngo UP:1\nenter 33.00\n" + filed +
                         "open NV\nenter CASH | | 3 | RAKE\n" + filed +
                         "open VB\npress F2\nexpect @ = Select:\ngo UP:1\nenter 66.00\n" + filed),
            "");
  EXPECT_EQ(worth("RAKE"), before);
}

// Two were sold between the bills, for 33.00 of parts.
TEST_F(purchase, of_a_kit_that_is_deleted_leaves_it_at_what_its_parts_cost) {
  const auto bill = [](const char* price) {
    return "open VB\nenter IRONWOOD | | 12 | STARTER\ngo UP:1\nenter " + std::string(price) + "\n" + filed;
  };
  get::choose_costing(db, 3);  // average
  const std::string deleted = "open VB\npress F2\nexpect @ = Select:\n" + undone("D") + "expect @ = Add:\n";
  ASSERT_EQ(company.play(bill("93.85") + "open NV\nenter CASH | | 2 | STARTER\n" + filed + bill("61.17") +
                         deleted + deleted),
            "");
  EXPECT_EQ(fixed_int(read(T_ITEM, "STARTER").get(), inventory::fixed::standard_cost), 33'0000);
}
}

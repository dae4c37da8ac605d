// What goods cost that come back, or were there before an invoice was put right.
#include "bookkit/bookkit.h"
#include "corrections.h"
#include "tables/defaults.h"

namespace {

struct costing : corrections, testing::WithParamInterface<const char*> {};

void choose_costing(int db, const char* costing) {
  record_ptr settings(rconel(db, defaults::record));
  occ_put_text(settings.get(), defaults::text::settings, defaults::settings::costing, costing);
  rcwrtd(db, settings);
}

// Shovels have become dearer since. Meant were a sale, a return of shovels, and one more; then another one on
// an invoice that takes one back, and three on one that sells one.
TEST_F(corrections, move_goods_at_the_cost_of_the_day_when_the_invoice_was_filed) {
  choose_costing(db, "4");
  ASSERT_EQ(on_invoice("enter BAKER | | -5 | SHOVEL\n" + filed + "enter BAKER | | -5 | RAKE\n" + filed +
                       "enter BAKER | | 1 | SHOVEL\n" + filed + "enter BAKER | | -1 | SHOVEL\n" + filed +
                       "enter BAKER | | 1 | SHOVEL | 3 | RAKE\n" + filed +
                       "open VB\ngo NM\nenter OLDMILL | X7\ngo QO:1\nenter 10 | SHOVEL\ngo UP:1\nenter 30\n" +
                       filed + "close\n" + recall("1001") + "go QO:1\nenter 5\n" + filed + recall("1002") +
                       "go IN:1\nenter SHOVEL\n" + filed + recall("1003") + "go QO:1\nenter -1\n" + filed +
                       recall("1004") + "go QO:2\nenter -1 | SHOVEL\n" + filed + recall("1005") +
                       "go IN:2\nenter SHOVEL\n" + filed),
            "");
  EXPECT_EQ(accounts().at("5040"), 75'00 - 75'00 - 15'00 - 30'00 + 60'00);
}

// 100 shovels had cost 15.00, as those did that come back. Sold at 30.00, the rest is a variance.
TEST_F(corrections, at_standard_cost_keep_the_account_of_the_stock_at_what_that_has_cost) {
  choose_costing(db, "4");
  const amount before = worth_of_stock();
  ASSERT_EQ(on_invoice("open VB\ngo NM\nenter OLDMILL | X7\ngo QO:1\nenter 10 | SHOVEL\ngo UP:1\nenter 30\n" +
                       filed + "close\nenter BAKER | | 4 | SHOVEL\n" + filed +
                       "enter BAKER | | -2 | SHOVEL\n" + filed),
            "");
  EXPECT_EQ(accounts().at("5040"), 2 * 30'00);
  EXPECT_EQ(accounts().at("5300"), -2 * 15'00);
  ASSERT_EQ(on_invoice("pass credit limit | Y\npass more than\nenter BAKER | | 108 | SHOVEL\n" + filed), "");
  EXPECT_EQ(accounts().at("5040"), 110 * 30'00);
  EXPECT_EQ(accounts().at("5300"), -100 * 15'00);
  EXPECT_EQ(accounts().at("1230"), worth_of_stock() - before);
}

TEST_P(costing, of_a_memo_stays_when_its_quantity_is_corrected) {
  choose_costing(db, GetParam());
  ASSERT_EQ(on_invoice("enter BAKER | | 5 | SHOVEL\n" + filed +
                       "open ARMEMO\nenter BAKER | | 2 | SHOVEL\nclick Details\ngo TO\nenter 1001\n" + filed +
                       "open VB\ngo NM\nenter OLDMILL | X7\ngo QO:1\nenter 10 | SHOVEL\ngo UP:1\nenter 30\n" +
                       filed + "open ARMEMO\n" + recall("1002") + "go QO:1\nenter 3\n" + filed),
            "");
  EXPECT_EQ(accounts().at("5040"), 75'00 - 45'00);
}

INSTANTIATE_TEST_SUITE_P(standard_and_average, costing, testing::Values("4", "3"));

// 100 rakes had cost 12.00. Dearer ones have come since: the gloves were two of them, and one was forgotten,
// as was a starter set, which has another.
struct former_stock : costing {};

TEST_P(former_stock, is_what_a_corrected_invoice_sells) {
  choose_costing(db, GetParam());
  ASSERT_EQ(
      on_invoice("enter BAKER | | 2 | SHOVEL | 1 | GLOVES\n" + filed +
                 "open VB\nenter IRONWOOD | IW-1 | 100 | RAKE\ngo UP:1\nenter 16.00\n" + filed + "close\n" +
                 recall("1001") + "go QO:2\nenter 2 | RAKE | 1 | RAKE | 1 | STARTER\n" + filed),
      "");
  EXPECT_EQ(accounts().at("5040"), 3 * 15'00 + 4 * 12'00 + 2 * 3'00);
  EXPECT_EQ(accounts().at("1230"), 1600'00 - 99'00);
  ASSERT_EQ(on_invoice(recall("1001") + undone("V")), "");
  EXPECT_EQ(accounts(), (figures{{"1230", 1600'00}, {"2010", -1600'00}}));
}

INSTANTIATE_TEST_SUITE_P(newest_first_and_average, former_stock, testing::Values("2", "3"));

// The first ten hoses cost 22.00, the others more.
TEST_F(corrections, a_memo_that_names_another_invoice_brings_goods_back_at_the_cost_there) {
  EXPECT_EQ(
      company.play("open NV\nenter BAKER | | 10 | HOSE\n" + filed + "enter BAKER | | 1 | HOSE\n" + filed +
                   "press F9\nopen ARMEMO\nenter BAKER\nclick Details\ngo TO\nenter 1002\nclick Sale\n"
                   "go QO:1\nenter 1 | HOSE\n" +
                   filed + "go NV\nenter 1003\nclick Details\ngo TO\nenter 1001\n" + filed),
      "");
  EXPECT_EQ(accounts()["5040"], 9 * 22'00 + 24'00);
  EXPECT_EQ(company.check(), "");
}

// Nobody had a hose on the other invoice, or none is named: they come back at 24.00, as they cost now.
TEST_F(corrections, a_memo_that_was_not_for_an_invoice_leaves_its_costs) {
  const std::string begins =
                        "go NM\nenter BAKER\nclick Details\ngo TO\nenter 1001\nclick Sale\ngo QO:1\n"
                        "enter 1 | HOSE\n" +
                        filed,
                    put_right = "click Details\ngo TO\npress Ctrl+A Delete\n";
  EXPECT_EQ(company.play("open NV\nenter BAKER | | 10 | HOSE\n" + filed +
                         "enter BAKER\ngo DS:1\nenter Call-out | 100.00\n" + filed +
                         "press F9\nopen ARMEMO\n" + begins + recall("1003") + put_right + "enter 1002\n" +
                         filed + begins + recall("1004") + put_right + "press Enter\n" + filed),
            "");
  EXPECT_EQ(accounts()["5040"], 10 * 22'00 - 2 * 24'00);
}

static std::string hoses_credited(const std::string& count) {
  return "open ARMEMO\nenter BAKER | | " + count + " | HOSE\nclick Details\ngo TO\nenter 1001\n" + filed +
         "press F9\n";
}

// Ten hoses have cost 22.00 each. Those that are there when they come back have cost 24.00.
TEST_F(corrections, goods_that_are_credited_cost_what_they_did_when_they_were_sold) {
  ASSERT_EQ(on_invoice("enter BAKER | | 11 | HOSE\n" + filed + "press F9\n" + hoses_credited("3") +
                       hoses_credited("1") + hoses_credited("7")),
            "");
  EXPECT_EQ(accounts(), figures{});
}

static std::string hoses_bought(const std::string& count, const std::string& price) {
  return "press F9\nopen VB\ngo NM\nenter OLDMILL | X7\ngo QO:1\nenter " + count +
         " | HOSE\ngo UP:1\nenter " + price + "\n" + filed + "press F9\n";
}

// Fourteen of 64 hoses came after they were sold, and have cost 30.00 each.
TEST_F(corrections, goods_that_were_sold_before_they_came_are_credited_at_what_they_cost_then) {
  ASSERT_EQ(on_invoice("pass exceeds credit limit | Y\nenter BAKER | | 64 | HOSE\n" + filed +
                       hoses_bought("20", "30.00") + hoses_credited("20") + hoses_credited("44")),
            "");
  EXPECT_EQ(accounts(), (figures{{"1230", 600'00}, {"2010", -600'00}}));
}

// The bill for twenty of the 70 hoses said 32.00 when they were sold, and 39.00 in the end. The day of the
// sale is still open, or isn't.
struct corrected_bill : corrections, testing::WithParamInterface<std::tuple<bool, const char*>> {};

TEST_P(corrected_bill, leaves_nothing_in_the_cost_of_sales_when_all_is_credited) {
  const auto [is_between, first_open_day] = GetParam();
  set_period(db, date_text_to_day(first_open_day), 0);
  const std::string corrected = "open VB\npress F2\ngo UP:1\nenter 39.00\n" + filed + "press F9\n",
                    first = hoses_credited("35");
  ASSERT_EQ(company.play("today 12302026\npass exceeds credit limit | Y\npass outside current period | Y\n" +
                         hoses_bought("20", "32.00") + "open NV\nenter BAKER | | 70 | HOSE\n" + filed +
                         "press F9\ntoday 01022027\n" + (is_between ? first + corrected : corrected + first) +
                         hoses_credited("35")),
            "");
  EXPECT_EQ(accounts(), (figures{{"1230", 780'00}, {"2010", -780'00}}));
}

INSTANTIATE_TEST_SUITE_P(before_and_between_the_memos, corrected_bill,
                         testing::Combine(testing::Bool(), testing::Values("12302026", "01012027")));

// Ten of 60 hoses had to come yet, at 24.00 each, when all came back at what the 60 had cost on average. What
// that leaves in the cost of sales goes with the next sale: 50 have cost 1180.00, and 60 more 1800.00.
TEST_F(corrections, goods_that_are_credited_before_they_came_cost_what_was_paid_once_they_are_sold) {
  ASSERT_EQ(on_invoice("pass exceeds credit limit | Y\nenter BAKER | | 60 | HOSE\n" + filed + "press F9\n" +
                       hoses_credited("60") + hoses_bought("60", "30.00") +
                       "open NV\nenter BAKER | | 110 | HOSE\n" + filed),
            "");
  EXPECT_EQ(accounts().at("5040"), 2980'00);
}

// Ten of 60 hoses came later, and cost 32.00: all cost 25.00 each when they come back.
TEST_F(corrections, a_bill_that_is_unvoided_brings_the_goods_of_the_same_sale_again) {
  const auto bill = [](const char* letter) {
    return "open VB\npress F2\npress F8\n" + told("or delete", letter) + "expect @ = Add:\npress F9\n";
  };
  ASSERT_EQ(on_invoice("pass exceeds credit limit | Y\nenter BAKER | | 60 | HOSE\n" + filed +
                       hoses_bought("20", "32.00") + hoses_credited("60") + bill("V") + bill("U")),
            "");
  EXPECT_EQ(accounts(), (figures{{"1230", 640'00}, {"2010", -640'00}}));
}

// Twenty rakes of 120 sets came later, and cost 20.00 and not 12.00.
TEST_F(corrections, kits_that_are_credited_bring_each_component_at_what_it_has_cost) {
  ASSERT_EQ(on_invoice("pass exceeds credit limit | Y\nenter BAKER | | 120 | STARTER\n" + filed +
                       "press F9\nopen VB\ngo NM\nenter OLDMILL | X7\ngo QO:1\nenter 50 | RAKE\n"
                       "go UP:1\nenter 20.00\n" +
                       filed +
                       "press F9\nopen ARMEMO\nenter BAKER | | 120 | STARTER\nclick Details\ngo TO\n"
                       "enter 1001\n" +
                       filed + "press F9\nopen ARMEMO\n" + recall("1002") +
                       "go QO:1\nenter 30\npress F10\nexpect @ = Add:\n" + recall("1002") +
                       "go QO:1\nenter 120\n" + filed),
            "");
  EXPECT_EQ(accounts(), (figures{{"1230", 1000'00}, {"2010", -1000'00}}));
  EXPECT_EQ(stock_value(read(T_ITEM, "RAKE").get()), 100 * 12'00 + 50 * 20'00);
}

// The sets hold starter sets. Ten of their hoses came later, and cost 48.00.
TEST_F(corrections, kits_within_kits_that_are_credited_bring_what_their_components_have_cost) {
  ASSERT_EQ(on_invoice("pass exceeds credit limit | Y\nenter BAKER | | 60 | YARDKIT\n" + filed +
                       hoses_bought("10", "48.00") + "open ARMEMO\nenter BAKER | | 60 | YARDKIT\n" +
                       "click Details\ngo TO\nenter 1001\n" + filed),
            "");
  EXPECT_EQ(stock_value(read(T_ITEM, "RAKE").get()), 100 * 12'00);
}

// All 51 have cost 1202.01, one by one 23.5688.
TEST_F(corrections, all_there_was_of_an_item_comes_back_at_the_cent) {
  ASSERT_EQ(on_invoice("pass exceeds credit limit | Y\n" + hoses_bought("1", "22.01") +
                       "open NV\nenter BAKER | | 51 | HOSE\n" + filed + "press F9\n" + hoses_credited("51")),
            "");
  EXPECT_EQ(accounts(), (figures{{"1230", 22'01}, {"2010", -22'01}}));
}

// Four decimals of a unit cost can't tell the cents of 5,051 hoses, which have cost 4180.60.
TEST_F(corrections, many_pieces_come_back_at_the_cent) {
  ASSERT_EQ(on_invoice("pass exceeds credit limit | Y\n" + hoses_bought("5001", "0.60") +
                       "open NV\nenter BAKER | | 5051 | HOSE\n" + filed + "press F9\n" +
                       hoses_credited("2000") + hoses_credited("3051") + "open ARMEMO\n" + recall("1002") +
                       "go QO:1\nenter 1999\npress F10\nexpect @ = Add:\n" + recall("1002") +
                       "go QO:1\nenter 2000\n" + filed),
            "");
  EXPECT_EQ(accounts(), (figures{{"1230", 3000'60}, {"2010", -3000'60}}));
  EXPECT_EQ(company.check(), "");
}

TEST_F(corrections, a_kit_costs_what_leaves_the_stock_for_it) {
  record_ptr listed = lock_of(db, T_ITEM, address_of(T_ITEM, "BEDKIT"));
  put_fixed_int(listed.get(), inventory::fixed::standard_cost, 33 * one);
  rcwrtd(db, listed);
  ASSERT_EQ(on_invoice(R"(
    enter MILLER | | 1 | STARTER
    expect UC = 33.0000
    enter 20 | YARDKIT            # ten hoses at 22.00, ten at 24.00
    expect UC:2 = 56.0000
    enter 1 | BEDKIT
    message Kit has a cost which will NOT be used
    press F10
    expect NV = 1002)"),
            "");
  figures moved = accounts();
  EXPECT_EQ(moved["1230"], -(3300 + 112000 + 300));
  EXPECT_EQ(moved["1220"], -3000);
}

TEST_F(corrections, components_follow_their_kit) {
  ASSERT_EQ(on_invoice(R"(
    enter MILLER | | 3
    go QS
    enter 1 | BEDKIT
    expect QO:2 = 30
    expect QS:2 = 10
    go QO:2
    press Ctrl+B                  # an empty line doesn't part them
    go QO
    enter 2
    expect QS:3 = 20
    go UP
    enter 60
    go QO
    press Ctrl+G
    expect IN:4 = BEDKIT
    expect GT = 240.00
    press F10
    expect NV = 1002)"),
            "");
  EXPECT_EQ(stock(), (figures{{"GLOVES", -4 * one}, {"MULCH", -40 * one}}));
}

// With a price of its own it is sold whole, without one as its components.
TEST_F(corrections, a_kit_in_a_kit_takes_its_goods_from_stock) {
  const auto put_price = [this](const char* kit, const char* price) {
    record_ptr r = lock_of(db, T_ITEM, address_of(T_ITEM, kit));
    put_flags(r.get(), inventory::fixed::flags, inventory::flags::open_kit, true);
    occ_put_text(r.get(), inventory::text::price, 0, price);
    occ_put_value(r.get(), inventory::value::components, 1,
                  address_of(T_ITEM, *kit == 'Y' ? "BEDKIT" : "MULCH"));
    rcwrtd(db, r);
  };
  put_price("YARDKIT", "0");
  ASSERT_EQ(on_invoice(R"(
    enter MILLER | | 15 | YARDKIT
    expect AM:2 = 930.00
    expect IN:3 = HOSE            # ten at 22.00, five at 24.00
    press F10
    enter MILLER | | 1 | YARDKIT
    go QO
    press Ctrl+Delete             # a kit that stands alone is opened
    expect IN:2 = MULCH
    expect SU = 99.00
    press F10
    expect NV = 1003)"),
            "");
  put_price("BEDKIT", "");
  ASSERT_EQ(on_invoice(R"(
    enter MILLER | | 2 | YARDKIT
    expect QS:2 = 20
    expect IN:4 = HOSE
    press F10
    expect NV = 1004)"),
            "");
  EXPECT_EQ(stock(), (figures{{"GLOVES", -18 * one}, {"HOSE", -18 * one}, {"MULCH", -180 * one}}));
}

// It stands on two screens at once.
TEST_F(corrections, a_serial_number_is_sold_by_one_invoice) {
  const std::string sale = "open NV\nenter MILLER | | 1 | MOWER.M1001\n", no = told("M1001 isn't available");
  ASSERT_EQ(company.play(sale + sale + filed + "press F9\nexpect IN:1 = MOWER.M1001\npress F10\n" + no +
                         "go IN:1\npress End Backspace x12\nenter MOWER.M1002\npress F10\n" +
                         told("has been used") +
                         "expect NM empty\ngo NV\nenter 1001\ngo UP:1\nenter 400.00\n" + filed),
            "");
  EXPECT_EQ(stock(), (figures{{"MOWER", -2 * one}}));
  // What has come back stays so while another has it. What was never sold can't come back.
  ASSERT_EQ(
      company.play("open ARMEMO\nenter MILLER | | 1 | MOWER.M1003\n" + told("M1003 is in stock") +
                   "press End Backspace x12\nenter MOWER.M1002\n" + filed +
                   "open NV\nenter GREEN | | 1 | MOWER.M1002\n" + filed + "open ARMEMO\npress F2 F8\n" +
                   told("or delete", "V") + told("M1002 isn't available") + told("Nothing was changed")),
      "");
  EXPECT_EQ(stock(), (figures{{"MOWER", -2 * one}}));
}

TEST_F(corrections, a_serial_number_is_sold_once_and_others_are_scanned) {
  ASSERT_EQ(on_invoice(R"(
    enter MILLER | | 1 | MOWER.M1001 | 1 | MOWER.M1001
    message M1001 is only one piece
    answer
    press Ctrl+Delete
    go QO
    enter 2
    message M1001 is only one piece
    answer
    press F10
    message M1001 is only one piece
    answer
    press F5 End Enter
    expect screen NVSERIAL
    enter M1004
    press Esc
    expect screen NV
    expect IN = MOWER.M1001
    press F5 End Enter
    expect screen NVSERIAL
    expect UP = 380.00
    enter ^M1003 | m1003
    message M1003 isn't available
    answer
    enter M1002 | M1004
    message M1004 is more than the line sells
    answer
    press Enter
    expect screen NV
    expect IN = MOWER.M1003
    expect IN:2 = MOWER.M1002
    go QO:3
    enter 2 | CHAINSAW
    press Space
    enter C3003                   # the row that is found counts beside the marked one
    expect IN:3 = CHAINSAW.C3001
    expect IN:4 = CHAINSAW.C3003
    enter 2 | TILLER
    press End Enter
    expect screen NVSERIAL
    enter T2002 | T2001 |
    expect screen NV
    expect at QO:7
    press F10
    expect NV = 1002)"),
            "");
  EXPECT_EQ(stock(), (figures{{"CHAINSAW", -2 * one}, {"MOWER", -2 * one}, {"TILLER", -2 * one}}));
}

}

// Mistakes and second thoughts while an invoice is entered: what is shown in the end is what the books get.
#include "bookkit/bookkit.h"
#include "forex/forex.h"
#include "tables/defaults.h"
#include "tests/fixtures/invoices.h"

namespace {

constexpr amount one = quantity_one;

struct corrections : invoices {
  std::string on_invoice(const std::string& steps) { return company.play("open NV\n" + steps); }
};

TEST_F(corrections, typing_mistakes_never_part_the_amounts_from_the_goods) {
  ASSERT_EQ(on_invoice(R"(
    enter BAKER | | 5 | SHOVL
    press Esc
    message add it now
    answer N
    expect at IN
    expect IN = SHOVL
    enter SHOVEL | 1 | RAKE
    expect QS:2 = 1
    go QS
    press Delete Enter            # none is shipped, and none charged
    expect SU = 20.00
    press F11
    expect @ = Select:
    go QS
    enter 2                       # the line had no amount, and so no account in the journal
    go QS:2
    press Ctrl+R
    expect IN:3 = RAKE
    expect GT = 96.30
    press F10
    expect @ = Add:)"),
            "");
  EXPECT_EQ(stock(), (figures{{"RAKE", -2 * one}, {"SHOVEL", -2 * one}}));
  EXPECT_EQ(accounts(),
            (figures{{"1100", 9630}, {"1230", -5400}, {"2100", -630}, {"4040", -9000}, {"5040", 5400}}));
}

TEST_F(corrections, a_discount_of_the_till_outlasts_another_quantity) {
  ASSERT_EQ(company.play(
                "open POS\nenter RAKE\ngo NM\nenter OAKS\nexpect AM:1 = 18.00\npress F10\nclose\nopen NV\n" +
                std::string("go NV\nenter 1001\ngo QO:1\nenter 2\nexpect AM:1 = 36.00\ngo QS:1\nenter 3\n"
                            "expect AM:1 = 54.00")),
            "");
}

TEST_F(corrections, an_unknown_item_is_named_wherever_its_line_has_gone) {
  EXPECT_EQ(on_invoice("enter BAKER | | 3 | SHOVL\npress Esc\n" + told("add it now", "N") +
                       "press Ctrl+B Esc\n" + told("add it now", "N") +
                       "go QO\nenter 1 | SHOVEL\npress F10\n" + told("Inventory error") + "expect at IN:2"),
            "");
}

// Ten hoses were bought at 22.00 and forty at 24.00. What was taken at one cost isn't posted at another.
TEST_F(corrections, an_item_that_is_typed_again_keeps_its_cost) {
  ASSERT_EQ(on_invoice("enter BAKER | | 2 | HOSE\n" + filed + "enter GREEN | | 8 | HOSE\n" + filed +
                       recall("1001") + "go IN:1\nenter RAKE\ngo IN:1\nenter HOSE\n" + filed),
            "");
  EXPECT_EQ(accounts().at("1230"), -220'00);
  EXPECT_EQ(accounts().at("5040"), 220'00);
}

TEST_F(corrections, a_return_that_was_meant_as_a_sale_costs_what_it_takes) {
  ASSERT_EQ(on_invoice("enter BAKER | | -2 | HOSE\n" + filed + recall("1001") + "go QO:1\nenter 2\n" + filed),
            "");
  EXPECT_EQ(accounts().at("5040"), 44'00);
}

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

struct costing : corrections, testing::WithParamInterface<const char*> {};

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

// Its line has moved up to where a return stood. The voided sale has left it the cheaper hoses.
TEST_F(corrections, a_line_keeps_its_cost_when_a_return_above_it_is_deleted) {
  ASSERT_EQ(on_invoice("enter GREEN | | 10 | HOSE\n" + filed + "enter BAKER | | -1 | RAKE | 4 | HOSE\n" +
                       filed + recall("1001") + "press F8\nmessage or delete\nanswer V\nexpect @ = Add:\n" +
                       recall("1002") + "go QO:1\npress Ctrl+Delete\n" + filed),
            "");
  EXPECT_EQ(accounts().at("5040"), 88'00);
}

TEST_F(corrections, a_typed_cost_goes_with_its_item) {
  ASSERT_EQ(
      on_invoice("enter GREEN | | 2 | RAKE\nclick Costs\ngo UC:1\nenter 30\nclick Sale\ngo PC:1\n"
                 "press Home Shift+End\nenter B\nexpect UP:1 = 18.50\nclick Costs\nexpect UC:1 = 30.0000\n"
                 "go NV\ngo IN:1\nenter HOSE\ngo NV\ngo QO:1\nenter 20\n" +
                 filed),
      "");
  EXPECT_EQ(accounts().at("5040"), 460'00);
}

TEST_F(corrections, the_tax_follows_the_customer_into_the_lines_that_stand) {
  EXPECT_EQ(on_invoice(R"(
    enter BAKER | | 2 | SHOVEL | 1 | FEED | 2 | | Call-out | 10
    expect TA = 4.90
    go NM
    enter MILLER
    expect GT = 81.00             # at his prices
    go NM
    enter BAKER
    expect TX:2 = N
    expect TA = 4.90)"),
            "");
}

// The first invoice went to Minnesota.
TEST_F(corrections, a_memo_gives_the_tax_back_at_the_rate_of_the_invoice_that_it_names_after_all) {
  EXPECT_EQ(company.play("open NV\nenter BAKER\ngo ST\nenter GREEN-YD\ngo QO:1\nenter 4 | SHOVEL\n" + filed +
                         "enter BAKER | | 4 | SHOVEL\n" + filed +
                         "open ARMEMO\nenter BAKER | | 4 | SHOVEL\nclick Details\ngo TO\nenter 1001\n"
                         "expect TA = 6.88\n" +
                         filed + recall("1003") + "click Details\ngo TO\nenter 1002\nexpect TA = 7.00\n" +
                         "go TO\nenter 1001\nexpect TA = 6.88\n"  // unless it isn't given back
                         "click Sale\ngo TX:1\nenter N\nclick Details\ngo TO\nenter 1002\nexpect TA empty\n"),
            "");
}

// Minnesota gets its tax back, and not Iowa, also when the invoice goes elsewhere after all. Baker's own
// salesman is Dana.
TEST_F(corrections, a_memo_takes_off_the_tax_and_the_sale_where_the_invoice_has_them) {
  const std::string shovels = "go QO:1\nenter 4 | SHOVEL\n";
  ASSERT_EQ(
      company.play(
          "pass altered\npass memo | Y\nopen NV\nenter BAKER\ngo ST\nenter GREEN-YD\ngo SM\nenter ELI\n" +
          shovels + filed + "enter BAKER\n" + shovels + filed +
          "open ARMEMO\nenter BAKER\nclick Details\ngo TO\nenter 1002\nclick Sale\nexpect SM = DANA\n"
          "click Details\ngo TO\nenter 1001\nclick Sale\nexpect SM = ELI\n" +
          shovels + filed),
      "");
  EXPECT_EQ(accounts().count("2110"), 0U);
  EXPECT_EQ(text_in(read(T_INVOICE, "1003").get(), nv::text::tax_name), "MN");
  ASSERT_EQ(
      company.play("pass | Y\nopen NV\n" + recall("1001") + "go ST\npress Ctrl+A Delete Enter\n" + filed),
      "");
  EXPECT_EQ(accounts().count("2110"), 0U);
  EXPECT_EQ(text_in(read(T_INVOICE, "1003").get(), nv::text::tax_name), "IA-CEDAR");
}

// Baker has had rakes for 15.00 until 17 January. A typed price stays, and so does an order's on its invoice.
TEST_F(corrections, a_filed_sale_has_the_prices_of_its_right_date) {
  const std::string rakes = "enter BAKER\ngo QO:1\nenter 2 | RAKE\n", right = "go DT\nenter 01152027\n";
  EXPECT_EQ(company.play(
                "pass Abandon | Y\nopen AR\nenter BAKER\nclick Prices\ngo ITEM:1\nenter RAKE\n"
                "go RULEPRICE:1\nenter 15\ngo TO:1\nenter 01172027\npress F10\nexpect CODE empty\npress F9\n"
                "today 01182027\nopen KO\n" +
                rakes + filed + "press F2\n" + right +
                "expect UP:1 = 15.00\n"
                "go DT\nenter 01182027\nexpect UP:1 = 20.00\npress F6\npress F9\nopen NV\n" +
                rakes + filed + recall("1001") + right + "expect GT = 32.10\n" + filed + rakes +
                "go UP:1\nenter 20\n" + filed + recall("1002") + right +
                "expect UP:1 = 20.00\npress F6\n"
                "go KO\nenter 2001\n" +
                filed + recall("1003") + right + "expect UP:1 = 20.00\n"),
            "");
}

TEST_F(corrections, a_service_costs_what_its_order_says_when_another_price_or_amount_is_emptied) {
  std::string mistakes;
  for (const std::string column : {"AM", "UP"})
    mistakes += "go " + column + ":1\npress Ctrl+A\nenter 40\nexpect AM:1 = 40.00\ngo " + column +
                ":1\npress Ctrl+A Delete Tab\nexpect AM:1 = 31.00\n";
  EXPECT_EQ(company.play("open KO\nenter BAKER\ngo DS:1\nenter Sharpening\ngo UP:1\nenter 31\n" + filed +
                         "press F9\nopen NV\nenter BAKER\ngo KO\nenter 2001\n" + mistakes),
            "");
}

// Baker has had rakes by code C until 17 January. His other goods never were.
TEST_F(corrections, a_customers_price_code_for_an_item_is_that_items_and_that_days) {
  const std::string rakes = "enter BAKER\ngo QO:1\nenter 2 | RAKE\n", on_15th = "go DT\nenter 01152027\n",
                    shovel = "go IN:1\nenter SHOVEL\nexpect UP:1 = 25.00\n";
  EXPECT_EQ(
      company.play("pass Abandon | Y\npass Using Special\nopen AR\nenter BAKER\nclick Prices\n"
                   "go ITEM:1\nenter RAKE\ngo RULECODE:1\nenter C\ngo TO:1\nenter 01172027\npress F10\n"
                   "expect CODE empty\npress F9\ntoday 01182027\nopen NV\n" +
                   rakes + filed + recall("1001") + on_15th + "expect UP:1 = 17.50\n" + filed +
                   recall("1001") + "go QO:2\nenter 1 | SHOVEL\nexpect UP:2 = 25.00\ngo DT\n" +
                   "enter 01182027\nexpect UP:1 = 20.00\npress F6\n" + rakes + "go PC:1\nenter B\n" + filed +
                   recall("1002") + on_15th + "expect UP:1 = 18.50\npress F6\nopen KO\n" + rakes + on_15th +
                   filed + "open NV\nenter BAKER\ngo KO\nenter 2001\nexpect UP:1 = 17.50\n" + filed +
                   recall("1003") + "go QO:2\nenter 1 | SHOVEL\nexpect UP:2 = 25.00\n" + shovel +
                   "press F6\n" + rakes + on_15th + "go IN:1\npress Ctrl+A Delete Enter\n" + shovel),
      "");
}

// The rake was sold for 18.00. Greenway pays 17.50.
TEST_F(corrections, a_memo_credits_its_invoice_again_when_a_mistyped_customer_is_put_right) {
  const std::string slip =
      "go NM\nenter GREEN\nexpect AM:1 = 17.50\ngo NM\nenter BAKER\nexpect AM:1 = 18.00\n"
      "click Details\nexpect TO = 1001\nclick Sale\n";
  EXPECT_EQ(company.play("open NV\nenter BAKER | | 1 | RAKE\ngo UP:1\nenter 18\n" + filed +
                         "open ARMEMO\nenter BAKER\nclick Details\ngo TO\nenter 1001\nclick Sale\ngo QO:1\n"
                         "enter 1 | RAKE\n" +
                         slip + filed + recall("1002") + slip + filed),
            "");
  EXPECT_EQ(accounts(), figures{});
}

// The shovels cost 100.00. The tax is 7 percent, and 8 from 2027 on. What was typed stays, and so does what
// was paid at once.
TEST_F(corrections, a_filed_invoice_is_taxed_by_its_right_date) {
  const std::string shovels = "enter BAKER | | 4 | SHOVEL\n", right = "go DT\nenter 12302026\n";
  EXPECT_EQ(
      company.play("pass Abandon | Y\nopen TAXES\ngo TAX:4\n"
                   "enter NEW | IA | Cedar Hollow | | 01012027 | 8.0 | 2100\npress F10\nexpect menu\n"
                   "today 01022027\nopen NV\n" +
                   shovels + filed + recall("1001") + "expect TA = 8.00\n" + right +
                   "expect TA = 7.00\ngo DT\nenter 01032027\nexpect TA = 8.00\npress F6\n" + shovels +
                   "go XR\nenter 2\n" + filed + recall("1002") + right + "expect TA = 2.00\npress F6\n" +
                   shovels + "go TR\nenter CASH\n" + filed + recall("1003") + right + "expect TA = 8.00\n"),
      "");
}

// By the rate, 300.00 would have had 21.00.
TEST_F(corrections, a_typed_tax_comes_back_part_by_part) {
  const std::string memo = "enter BAKER\nclick Details\ngo TO\nenter 1001\nclick Sale\ngo QO:1\nenter ";
  const std::string evenly_exchanged = "3 | SHOVEL | -9 | FEED\ngo UP:2\nenter 10\n";
  EXPECT_EQ(company.play("open NV\nenter BAKER\ngo QO:1\nenter 10 | SHOVEL\ngo UP:1\nenter 30\ngo TA\n"
                         "enter 12\nexpect GT = 312.00\n" +
                         filed + "open ARMEMO\n" + memo + evenly_exchanged + "expect TA = 3.60\n" + filed +
                         memo + "7 | SHOVEL\nexpect TA = 8.40\n" + filed +
                         "open NV\nenter BAKER\ngo QO:1\nenter 10 | FEED\ngo TA\nenter 12\n" +
                         filed +  // it isn't taxed
                         "open ARMEMO\nenter BAKER\nclick Details\ngo TO\nenter 1004\nclick Sale\ngo QO:1\n"
                         "enter 3 | FEED\nexpect TA = 3.60\n"),
            "");
}

// Feed isn't taxed. What is credited there without having been sold there brings no tax back, either.
TEST_F(corrections, a_memo_for_an_invoice_without_tax_gives_none_back) {
  EXPECT_EQ(
      company.play("pass Credit is more | Y\npass Abandon | Y\nopen NV\nenter BAKER | | 1 | FEED\n" + filed +
                   "open ARMEMO\nenter BAKER | | 1 | RAKE\ngo DS:2\nenter Call-out | 10.00\n"
                   "expect TA = 2.10\nclick Details\ngo TO\nenter 1001\nexpect TA empty\n" +
                   filed + recall("1002") +
                   "click Sale\ngo QO:3\nenter 1 | SHOVEL\nexpect GT = 55.00\n"
                   "click Details\ngo TO\npress Home Shift+End Delete Enter\nexpect TA = 3.85"),
      "");
}

// Mulch costs 5.00 from ten bags on, and the second customer 4.25. What was typed stays.
TEST_F(corrections, the_right_customer_pays_his_own_prices) {
  const std::string
      lines =
          "enter LAKESIDE\ngo QO:1\nenter 10 | MULCH | 3 | FEED | 1 | RAKE\ngo UP:3\nenter 12.00\n"
          "go NM\nenter GREEN\nexpect UP:1 = 4.25\nexpect PC:1 = C\nexpect UP:2 = 15.00\n"
          "expect UP:3 = 12.00\n",
      back = "go NM\nenter LAKESIDE\nexpect UP:1 = 5.00\nexpect PC:1 = A\n";
  EXPECT_EQ(on_invoice("pass Abandon | Y\n" + lines + "expect SU = 99.50\n" + back + "close\nopen KO\n" +
                       lines + back),
            "");
  EXPECT_EQ(
      on_invoice("enter LAKESIDE\ngo QO:1\nenter 10 | MULCH | 1 | FEED\npress Alt+F10\n" + told("Copy", "Y") +
                 "go IN:2\nenter RAKE\ngo QO:3\nenter 1 | RAKE\ngo NM\nenter GREEN\n"
                 "expect UP:2 = 17.50\nexpect UP:3 = 17.50\n"
                 "expect UP:1 = 5.00\n"  // as the original says
                 "go NM\nenter LAKESIDE\ngo QO:1\nenter 50\nexpect UP:1 = 4.50\ngo NM\nenter GREEN\n"
                 "expect UP:1 = 4.25\n"),
      "");
  const std::string as_usual =
      "enter LAKESIDE\ngo QO:1\nenter 10 | MULCH | 1 | RAKE\ngo UP:1\nenter 5.00\ngo TX:2\nenter N\n"
      "go NM\nenter MILLER\nexpect UP:1 = 5.00\ngo NM\nenter GREEN\nexpect UP:1 = 5.00\n"
      "expect TX:1 = Y\nexpect TX:2 = N\ngo NM\nenter LAKESIDE\ngo QO:1\nenter 50\nexpect UP:1 = 5.00\n";
  EXPECT_EQ(on_invoice("pass Abandon | Y\n" + as_usual + "close\nopen KO\n" + as_usual), "");
  record_ptr kit = lock_of(db, T_ITEM, address_of(T_ITEM, "BEDKIT"));
  occ_put_text(kit.get(), inventory::text::price, 0, "");  // costs what is in it
  rcwrtd(db, kit);
  EXPECT_EQ(on_invoice("enter LAKESIDE\ngo QO:1\nenter 1 | BEDKIT\ngo UP:1\nenter 70.00\ngo NM\nenter GREEN\n"
                       "expect UP:1 = 70.00\ngo NM\n"),
            "");
}

// Mulch is 6.00 for the first customer and 5.50 for the second.
TEST_F(corrections, the_right_customer_pays_his_own_price_for_another_item) {
  for (const auto& [screen, number] : {std::pair{"NV", "NV\nenter 1001"}, {"KO", "KO\nenter 2001"}})
    EXPECT_EQ(
        company.play("open " + std::string(screen) + "\nenter BAKER | | 4 | SHOVEL | 2 | HOSE\n" + filed +
                     "go " + number + "\nexpect @ = Select:\ngo NM\nenter MILLER\nexpect UP:1 = 23.00\n" +
                     "go IN:1\nenter MULCH\nexpect UP:1 = 5.50\nexpect PC:1 = B\nexpect UP:2 = 37.00\n"),
        "");
}

// A hose has another price by now. The second sale was paid in cash; of the third, that was a mistake, too.
TEST_F(corrections, another_customer_pays_what_the_list_no_longer_tells_and_what_was_paid_at_once) {
  const std::string sold = "enter BAKER | | 4 | SHOVEL | 2 | HOSE\n";
  ASSERT_EQ(
      on_invoice(sold + filed + sold + "go TR\nenter CASH\n" + filed + "enter CASH | | 4 | SHOVEL\n" + filed),
      "");
  record_ptr hose = lock_of(db, T_ITEM, address_of(T_ITEM, "HOSE"));
  occ_put_text(hose.get(), inventory::text::price, 1, "410000");
  rcwrtd(db, hose);
  EXPECT_EQ(
      on_invoice(recall("1001") + "go NM\nenter MILLER\nexpect UP:1 = 23.00\nexpect UP:2 = 40.00\n" + filed +
                 recall("1002") + "go NM\nenter MILLER\nexpect UP:1 = 25.00\n" + filed + recall("1003") +
                 "go NM\nenter MILLER\n" + told("Zero", "Y") + "expect UP:1 = 23.00\n"),
      "");
}

// On the first invoice he has left a deposit. The second sale was charged to his account at the till, with
// three dollars off the rake.
TEST_F(corrections, another_customer_pays_his_own_prices_where_something_was_left_open) {
  EXPECT_EQ(on_invoice("enter BAKER | | 4 | SHOVEL\ngo CA\nenter 20.00\n" + filed + recall("1001") +
                       "go NM\nenter MILLER\nexpect UP:1 = 23.00\nexpect WG = 72.00\n" + filed +
                       "pass supervisor\nclose\nopen POS\nenter SHOVEL | RAKE\ngo NM\nenter OAKS\ngo UD:2\n"
                       "enter 3.00\npress F12\n" +
                       filed + "go NV\nenter 1002\ngo NM\nenter MILLER\nexpect WG = 38.50\n" + filed),
            "");
  EXPECT_EQ(customers(), (figures{{"MILLER", 110'50}}));
}

TEST_F(corrections, a_stored_quotation_costs_what_its_quantity_does) {
  EXPECT_EQ(company.play("open QUOTE\nenter LAKESIDE\ngo QO:1\nenter 4 | HOSE\n" + filed +
                         "press F2\nexpect UC:1 = 22.0000\ngo QO:1\nenter 16\nexpect UC:1 = 22.7500\n"),
            "");
}

TEST_F(corrections, a_line_that_is_added_later_belongs_to_the_department_of_the_invoice) {
  EXPECT_EQ(
      on_invoice("enter BAKER\nclick Details\ngo GP\nenter .10\nclick Sale\ngo QO:1\nenter 2 | MULCH\n" +
                 filed + recall("1001") + "go QO:2\nenter 1 | RAKE\n" + filed + recall("1001") +
                 "expect AC:2 = 4040.10\nclick Details\nexpect GP = .10\ngo GP\nenter .20\nclick Sale\n"
                 "expect AC:1 = 4030.20\nexpect AC:2 = 4040.20\nexpect TN = 1100.20\n" +
                 filed + recall("1001") + "press Alt+F10\n" + told("Copy", "Y") +
                 "click Details\ngo GP\nenter .10\nclick Sale\n" + filed + recall("1002") +
                 "expect AC:1 = 4030.10\nexpect AC:2 = 4040.10\nexpect TN = 1100.10\n"),
      "");
}

TEST_F(corrections, an_invoice_from_before_the_company_had_departments_belongs_to_none) {
  EXPECT_EQ(on_invoice("enter BAKER | | 2 | RAKE\n" + filed +
                       "close\nopen SETTINGS\ngo VALUE:23\nexpect KEYWORD:23 = DEFAULT CENTRE\nenter .10\n"
                       "press F10\nexpect menu\n" +
                       "open NV\n" + recall("1001") + "go QO:1\nenter 3\n" + filed +
                       "enter BAKER | | 1 | RAKE\n" + filed + recall("1001") +
                       "expect AC:1 = 4040\nexpect TN = 1100\n" + recall("1002") + "expect AC:1 = 4040.10\n"),
            "");
}

// Rakes are always sold in .20, and hoses where the invoice is.
TEST_F(corrections, goods_with_a_department_stay_there_when_that_of_the_invoice_is_put_right) {
  record_ptr rake = lock_of(db, T_ITEM, address_of(T_ITEM, "RAKE"));
  occ_put_value(rake.get(), inventory::value::accounts, inventory::accounts::sales_centre,
                address_of(T_GL, ".20"));
  rcwrtd(db, rake);
  EXPECT_EQ(on_invoice("enter BAKER\nclick Details\ngo GP\nenter .20\nclick Sale\ngo QO:1\n"
                       "enter 2 | RAKE | 1 | HOSE\n" +
                       filed + recall("1001") +
                       "click Details\ngo GP\nenter .10\nclick Sale\n"
                       "expect AC:1 = 4040.20\nexpect AC:2 = 4040.10"),
            "");
}

TEST_F(corrections, goods_come_back_to_the_department_that_has_sold_them_unless_another_is_typed) {
  const std::string sold = "enter BAKER\nclick Details\ngo GP\nenter ";
  EXPECT_EQ(on_invoice(sold + ".10\nclick Sale\ngo QO:1\nenter 2 | MULCH\n" + filed + sold +
                       ".20\nclick Sale\ngo QO:1\nenter 2 | MULCH\n" + filed +
                       "press F9\nopen ARMEMO\nenter BAKER | | 1 | MULCH\nclick Details\ngo TO\nenter 1001\n"
                       "expect GP = .10\nclick Sale\ngo NM\nenter MILLER\nclick Details\nexpect GP empty\n"
                       "click Sale\ngo NM\nenter BAKER\nclick Details\ngo TO\nenter 1001\ngo TO\n"
                       "press Ctrl+A Delete Enter\nexpect GP empty\nexpect TN = 1100\ngo TO\nenter 1002\n"
                       "expect GP = .20\n" +
                       filed + recall("1003") +
                       "expect AC:1 = 4030.20\nexpect TN = 1100.20\nclick Details\ngo TO\nenter 1001\n"
                       "expect GP = .10\nexpect TN = 1100.10\nclick Sale\nexpect AC:1 = 4030.10\n"
                       "click Details\ngo GP\nenter .30\ngo TO\nenter 1002\nexpect GP = .30\n"),
            "");
}

TEST_F(corrections, goods_come_back_to_the_departments_of_their_lines) {
  EXPECT_EQ(
      on_invoice("enter BAKER | | 2 | MULCH | 3 | RAKE\ngo AC:1\nenter 4030.20\ngo AC:2\nenter 4040.10\n" +
                 filed + "press F9\nopen ARMEMO\nenter BAKER | | 1 | RAKE | 1 | MULCH\nclick Details\n" +
                 "go TO\nenter 1001\n" + filed + recall("1002") +
                 "expect AC:1 = 4040.10\nexpect HC:1 = 5040.10\nexpect AC:2 = 4030.20\n"),
      "");
}

TEST_F(corrections, goods_of_one_item_come_back_to_the_department_of_each_line) {
  const std::string memo = "open ARMEMO\nenter BAKER | | 2 | MULCH\nclick Details\ngo TO\nenter 1001\n";
  EXPECT_EQ(on_invoice("enter BAKER | | 2 | MULCH | 2 | MULCH\ngo AC:1\nenter 4030.20\ngo AC:2\n"
                       "enter 4030.10\n" +
                       filed + "press F9\n" + memo + filed + recall("1002") + "expect AC:1 = 4030.20\n" +
                       "press F9\npress F9\n" + memo + filed + recall("1003") +
                       "expect AC:1 = 4030.10\nexpect HC:1 = 5030.10\n"),
            "");
}

TEST_F(corrections, goods_of_two_departments_come_back_on_a_line_for_each) {
  const std::string too_many_for_second =
      "press F10\n" + told("Of the 5 on line 1, 2 came from another department", "N") + "go QO:1\nenter 3\n";
  EXPECT_EQ(
      on_invoice(
          "enter BAKER | | 2 | MULCH | 3 | MULCH\ngo AC:1\nenter 4030.10\ngo AC:2\nenter 4030.20\n" + filed +
          "press F9\nopen ARMEMO\nenter BAKER | | 5 | MULCH\nclick Details\ngo TO\nenter 1001\n" +
          "press F10\n" + told("Of the 5 on line 1, 3 came from another department", "N") +
          "click Sale\ngo AC:1\nenter 4030.20\n" + too_many_for_second + filed + recall("1002") +
          "go QO:1\nenter 5\n" + too_many_for_second + "go QO:2\nenter 2 | MULCH\ngo AC:2\nenter 4030.10\n" +
          filed + recall("1002") + "expect AC:1 = 4030.20\nexpect AC:2 = 4030.10\n"),
      "");
}

TEST_F(corrections, a_filed_memo_leaves_the_departments_of_the_invoice_that_it_was_not_for) {
  const std::string sale = "enter BAKER | | 2 | MULCH\ngo AC:1\nenter 4030.";
  EXPECT_EQ(
      on_invoice(sale + "20\n" + filed + sale + "10\n" + filed +
                 "press F9\nopen ARMEMO\nenter BAKER | | 2 | MULCH\nclick Details\ngo TO\nenter 1001\n" +
                 filed + recall("1003") + "expect AC:1 = 4030.20\nclick Details\ngo TO\nenter 1002\n" +
                 filed + recall("1003") + "expect AC:1 = 4030.10\nexpect HC:1 = 5030.10\n" +
                 "press F9\npress F9\nopen NV\nenter MILLER | | 2 | MULCH\ngo AC:1\nenter 4030.30\n" + filed +
                 "press F9\nopen ARMEMO\n" + recall("1003") +
                 "go NM\nenter MILLER\nexpect AC:1 = 4030\nclick Details\ngo TO\nenter 1004\n" + filed +
                 recall("1003") + "expect AC:1 = 4030.30\nexpect HC:1 = 5030.30\n"),
      "");
}

TEST_F(corrections, an_invoice_that_names_a_memo_charges_what_that_gave_back) {
  const std::string names_memo = "click Details\ngo TO\nenter 1002\nclick Sale\n";
  ASSERT_EQ(
      on_invoice("enter BAKER | | 3 | MULCH\ngo UP:1\nenter 5.00\n" + filed +
                 "press F9\nopen ARMEMO\nenter BAKER | | 3 | MULCH\nclick Details\ngo TO\nenter 1001\n" +
                 filed + "press F9\nopen NV\nenter BAKER\n" + names_memo +
                 "go QO:1\nenter 3 | MULCH | 1 | MULCH\nexpect AM:1 = 15.00\nexpect AM:2 = 6.00\n"
                 "go QO:1\nenter 4\nexpect AM:1 = 24.00\npress F10\n" +
                 told("Of the 4 on line 1, 3 came back at", "N") + "go QO:1\nenter 3\nexpect AM:1 = 15.00\n" +
                 "click Details\ngo TO\npress Ctrl+A Delete Enter\nclick Sale\nexpect AM:1 = 18.00\n" +
                 names_memo + "expect AM:1 = 15.00\n" + filed),
      "");
  EXPECT_EQ(customers(), (figures{{"BAKER", 2247}}));

  ASSERT_EQ(on_invoice("enter BAKER | | 3 | MULCH\n" + filed + recall("1004") + names_memo +
                       "expect AM:1 = 15.00\ngo XR\nenter 8\npress F10\n" +
                       told("Of the 3 on line 1, 3 came back at", "Y") + "expect NM empty\n" +
                       recall("1001") + "go QO:1\nenter 4\nexpect AM:1 = 20.00\n" + filed),
            "");
  EXPECT_EQ(customers(), (figures{{"BAKER", 2247 + 1620 + 535}}));

  // Voided, it has given back nothing.
  ASSERT_EQ(
      on_invoice("press F9\nopen ARMEMO\n" + recall("1002") + "press F8\n" + told("Document is paid", "Y") +
                 told("or delete", "V") + "press F9\nopen NV\nenter BAKER | | 1 | MULCH\n" + names_memo +
                 "press F10\n" + told("Memo 1002 is void", "N") + "expect AM:1 = 6.00\n"),
      "");
}

TEST_F(corrections, goods_that_are_charged_again_may_come_back_again) {
  const auto credit = [](const std::string& number) {
    return "press F9\nopen ARMEMO\nenter BAKER | | 3 | MULCH\nclick Details\ngo TO\nenter " + number + "\n" +
           filed + "press F9\nopen NV\n";
  };
  const std::string shows_memo = recall("1003") + "click Details\nexpect TO = 1002\nclick Sale\n";
  EXPECT_EQ(on_invoice("enter BAKER | | 3 | MULCH\n" + filed + credit("1001") +
                       "enter BAKER | | 3 | MULCH\nclick Details\ngo TO\nenter 1002\n" + filed + shows_memo +
                       "go SM\nenter ELI\n" + filed + shows_memo + "press F9\nopen NV\n" + credit("1003") +
                       shows_memo + "go DS:1\nenter Bark\n" + filed + shows_memo + "press F8\n" +
                       told("Document is paid", "Y") + told("or delete", "V") + recall("1003") + undone("U") +
                       shows_memo),
            "");
  EXPECT_EQ(customers(), (figures{}));
}

TEST_F(corrections, a_memo_that_an_invoice_charges_again_never_pays_it) {
  const std::string is_open =
      recall("1002") + "expect PD empty\nclick Details\nexpect TO = 1001\nclick Sale\n";
  EXPECT_EQ(on_invoice("press F9\nopen ARMEMO\nenter BAKER | | 3 | MULCH\n" + filed +
                       "press F9\nopen NV\nenter BAKER | | 3 | MULCH\nclick Details\ngo TO\nenter 1001\n" +
                       filed + is_open + undone("V") + recall("1002") + undone("U") + is_open),
            "");
  EXPECT_EQ(company.check(), "");
}

TEST_F(corrections, what_was_typed_on_a_filed_document_outlasts_a_wrong_name) {
  const struct {
    const char *screen, *right, *wrong, *field, *filed, *typed;
  } cases[] = {{"NV", "MILLER", "BAKER", "SM", "DANA", "ELI"},
               {"NV", "MILLER", "BAKER", "TR", "NET 30", "NET 60"},
               {"KO", "MILLER", "BAKER", "ST", "CITY-PARK", "GREEN-YD"},
               {"VB", "IRONWOOD", "HOLLIS", "TR", "NET 10", "NET 60"}};
  for (const auto& c : cases) {
    const auto name = [&](const char* text) { return std::string("go NM\nenter ") + text + '\n'; };
    const std::string field = std::string("go ") + c.field + "\npress Ctrl+A\nenter ";
    EXPECT_EQ(
        company.play("pass Using Special Price\nopen " + std::string(c.screen) + '\n' + name(c.right) +
                     field + c.filed + "\ngo QO:1\nenter 1 | RAKE\n" + filed + "press F2\n" + field +
                     c.typed + '\n' + name(c.wrong) + name(c.right) + "expect " + c.field + " = " + c.typed),
        "")
        << c.screen << c.field;
  }
}

TEST_F(corrections, a_stored_document_goes_to_its_new_customer_and_is_taxed_there) {
  const std::string to_miller = "enter MILLER\ngo ST\nenter MILLER-N\ngo QO:1\nenter 2 | SHOVEL\n" + filed;
  ASSERT_EQ(
      company.play("open NV\n" + to_miller + recall("1001") + R"(go NM
enter LAKESIDE
expect ST empty
expect TC = 2110
expect TA = 3.44                # 6.875 % of 50.00, which he pays
go NM
enter MILLER
expect ST = MILLER-N            # as it was
expect TC = 2100
expect TA empty
go NM
enter BAKER
expect ST empty
expect SM = DANA
expect TA = 3.50
)" + filed + "press F9\nopen KO\n" +
                   to_miller + "go KO\nenter 2001\ngo NM\nenter LAKESIDE\nexpect ST empty\n" +
                   "expect SX = 3.44\ngo NM\nenter MILLER\nexpect ST = MILLER-N\nexpect TR = 2%10,NET 30"),
      "");
  EXPECT_EQ(accounts()["2100"], -3'50);
}

TEST_F(corrections, a_wrong_order_takes_its_lines_with_it) {
  ASSERT_EQ(company.play(R"(open KO
    enter BAKER | | 10 | RAKE | 2 | GLOVES
    go ST
    enter GREEN-YD
    go SM
    enter ELI
    press F10
    enter BAKER | | 4 | HOSE
    go SM
    press Delete Enter
    press F10
    press F9
    open NV
    go KO
    enter 2001
    expect ST = GREEN-YD
    expect SM = ELI
    go AC:2
    enter 4060+J100
    go KO
    enter 2002
    expect ST empty
    expect SM = DANA
    expect IN:1 = HOSE
    expect AC:1 = 4040
    expect IN:2 empty
    expect GT = 171.20
    go NV
    go QO:1
    enter 3                       # as many as are there
    go KO
    enter 2010
    message Order not found
    answer
    press F10
    message Which order of the customer is delivered
    answer
    expect at KO
    enter 2001
    expect IN:1 = RAKE
    expect QO:1 = 10
    go QO:3
    enter 1 | RAKE                # this one is the clerk's own
    go UP:3
    enter 17.00
    go KO
    enter 2002
    expect at BQ
    expect IN:1 = HOSE
    expect IN:2 = RAKE
    expect UP:2 = 17.00
    expect AC:2 = 4040
    expect IN:3 empty
    expect GT = 189.39)"),
            "");
}

TEST_F(corrections, a_filed_invoice_brings_what_the_right_order_says) {
  ASSERT_EQ(company.play("open KO\nenter BAKER | | 10 | RAKE\n" + filed + "enter BAKER | | 4 | HOSE\n" +
                         filed + "press F9\nopen NV\ngo KO\nenter 2001\n" + filed + recall("1001") +
                         R"(go KO
    enter 2002
    expect IN:1 = HOSE
    expect QO:1 = 4
    expect IN:2 empty
    go KO
    enter 2001                    # the right one after all
    message This sales order has been completed
    answer
    expect IN:1 = RAKE
    expect QO:1 = 10
    go KO
    enter 2002
)" + filed + "go KO\nenter 2001\nexpect QO:1 = 10\n"),
            "");
  EXPECT_EQ(stock(), (figures{{"HOSE", -4 * one}}));
}

TEST_F(corrections, what_was_added_to_a_wrong_order_stays_with_the_right_one) {
  const std::string added = "go QO:3\nenter 2 | GLOVES\ngo DS:4\nenter Delivery | 15.00\n";
  ASSERT_EQ(company.play("open KO\nenter BAKER | | 10 | RAKE | 4 | SHOVEL\n" + filed +
                         "enter BAKER | | 4 | HOSE | 3 | RAKE\n" + filed +
                         "press F9\nopen NV\ngo KO\nenter 2001\n" + added + filed + recall("1001") +
                         "go KO\nenter 2002\n" + filed),
            "");
  struct : invoices {
    void TestBody() override {}
  } always;
  ASSERT_EQ(always.company.play("open KO\nenter BAKER | | 10 | RAKE | 4 | SHOVEL\n" + filed +
                                "enter BAKER | | 4 | HOSE | 3 | RAKE\n" + filed +
                                "press F9\nopen NV\ngo KO\nenter 2002\n" + added + filed),
            "");
  EXPECT_EQ(accounts(), always.accounts());
  EXPECT_EQ(stock(), always.stock());
  EXPECT_EQ(company.check(), "");
}

// The first one's goods went to Minnesota.
TEST_F(corrections, a_filed_invoice_ships_to_where_the_right_order_says) {
  EXPECT_EQ(
      company.play("open KO\nenter BAKER | | 5 | SHOVEL\ngo BQ\nenter PO-1\ngo ST\nenter GREEN-YD\n" + filed +
                   "enter BAKER | | 5 | SHOVEL\n" + filed +
                   "press F9\nopen NV\ngo KO\nenter 2001\nexpect GT = 133.59\n" + filed + recall("1001") +
                   "go KO\nenter 2002\nexpect ST empty\nexpect BQ empty\nexpect GT = 133.75\n" + filed),
      "");
}

// Fifty bags cost 4.50 each, twenty would cost 5.00.
TEST_F(corrections, a_part_of_an_order_costs_what_was_agreed) {
  EXPECT_EQ(company.play("open KO\nenter BAKER | | 50 | MULCH\n" + filed +
                         "press F9\nopen NV\ngo KO\nenter 2001\ngo QO:1\nenter 20\nexpect AM:1 = 90.00\n"),
            "");
}

// Three shovels have come back, of four for 25.00. Whoever makes that two, or 20.00, has the memo to correct.
TEST_F(corrections, an_invoice_that_sells_less_than_came_back_is_told) {
  const auto corrected = [](const std::string& steps, const std::string& answer) {
    return recall("1001") + steps + "press F10\n" + told("3 SHOVEL at 25.00 came back", answer);
  };
  EXPECT_EQ(
      company.play("open NV\nenter BAKER | | 4 | SHOVEL\n" + filed +
                   "press F9\nopen ARMEMO\nenter BAKER | | 3 | SHOVEL\nclick Details\ngo TO\nenter 1001\n" +
                   filed + "press F9\nopen NV\n" + recall("1001") + "go QO:1\nenter 3\n" + filed +
                   corrected("go QO:1\nenter 2\n", "N") + "expect at QO\nenter 3\n" + filed +
                   corrected("go UP:1\nenter 20.00\n", "Y") + "expect NM empty\n" + recall("1001") +
                   "go BQ\nenter P-7\n" + filed),
      "");
}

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

TEST_F(corrections, a_credit_leaves_the_invoice_of_its_former_customer_alone) {
  ASSERT_EQ(on_invoice(R"(
    enter BAKER | | 2 | RAKE
    press F10
    expect NV = 1002
    open ARMEMO
    enter BAKER | | -1 | RAKE
    press F10
    message charges the customer
    answer N
    expect at QO
    enter 1
    click Details
    go TO
    enter 1001
    go NM
    enter OAKS
    press F10
    expect NM empty)"),
            "");
  EXPECT_EQ(customers(), (figures{{"BAKER", 4280}, {"OAKS", -1926}}));
  EXPECT_EQ(invoice_figure("1001", nv::fixed::paid), 0);
}

TEST_F(corrections, an_invoice_that_names_another_by_mistake_is_one_again) {
  EXPECT_EQ(on_invoice("enter BAKER | | 2 | RAKE\n" + filed +
                       "enter BAKER | | 1 | RAKE\nclick Details\ngo TO\nenter 1001\n"
                       "expect TR = NET 30,CRMEMO\ngo TR\nenter NET 10\nexpect TR = NET 10,CRMEMO\n"
                       "go TO\npress Delete Tab\nexpect TR = NET 10\n"
                       "expect FL empty\n" +
                       filed),
            "");
  EXPECT_EQ(customers(), (figures{{"BAKER", 6420}}));
}

TEST_F(corrections, goods_are_not_sold_for_less_than_0_unasked) {
  EXPECT_EQ(on_invoice("enter BAKER | | 5 | RAKE\ngo UP:1\nenter -20.00\npress F10\n" +
                       told("goods for less than 0", "N") + "expect at QO\nenter -5\ngo UP:1\nenter 20.00\n" +
                       filed),
            "");
  EXPECT_EQ(stock(), (figures{{"RAKE", 5 * one}}));
}

TEST_F(corrections, a_memo_that_charges_is_owed_until_it_is_paid) {
  ASSERT_EQ(company.play("open ARMEMO\nenter BAKER | | 1 | RAKE\ngo TR\nenter NET 30,DRMEMO\n" + filed +
                         "enter BAKER | | -1 | RAKE\npress F10\n" + told("charges the customer", "Y") +
                         "expect NM empty"),
            "");
  const auto is_paid_up = [&](const char* memo) {
    return (invoice_figure(memo, nv::fixed::flags) & nv::flags::paid_up) != 0;
  };
  EXPECT_EQ(customers(), (figures{{"BAKER", 42'80}}));
  EXPECT_FALSE(is_paid_up("1001") || is_paid_up("1002"));
  ASSERT_EQ(company.play("open CR\nenter BAKER | 1001 | 20.00\n" + filed + "enter BAKER | 1002\n" + filed),
            "");
  EXPECT_FALSE(is_paid_up("1001"));
  EXPECT_TRUE(is_paid_up("1002"));
}

TEST_F(corrections, a_credit_gives_back_what_its_invoice_has_charged) {
  // Ten bags cost 5.00 each, one 6.00.
  ASSERT_EQ(on_invoice(R"(
    enter BAKER | | 10 | MULCH
    press F10
    open ARMEMO
    enter BAKER | | 2 | MULCH | 1 | MULCH
    expect UP:1 = 6.00
    go UP:2
    enter 3.00
    click Details
    go TO
    enter 1001
    click Sale
    expect UP:1 = 5.00
    expect UP:2 = 3.00
    go QO:1
    enter 4
    expect AM:1 = 20.00
    go QO:3
    enter 1 | MULCH
    expect UP:3 = 5.00
    press F10
    expect NM empty)"),
            "");
  EXPECT_EQ(accounts()["4030"], -50'00 + 28'00);
}

TEST_F(corrections, a_credit_takes_off_the_account_on_which_its_goods_were_sold) {
  const auto names = [](const std::string& invoice, const std::string& account) {
    return "click Details\ngo TO\nenter " + invoice + "\nclick Sale\nexpect AC:1 = " + account + '\n';
  };
  ASSERT_EQ(
      on_invoice("enter BAKER | | 2 | RAKE\ngo AC:1\nenter 4060\n" + filed + "enter BAKER | | 1 | RAKE\n" +
                 filed + "open ARMEMO\nenter BAKER | | 1 | RAKE\n" + names("1001", "4060") +
                 names("1002", "4040") + filed + "press F2\n" + names("1001", "4060") +
                 "go IN:1\nenter SHOVEL\nexpect AC:1 = 4040\ngo IN:1\nenter RAKE\n" + filed),
      "");
  EXPECT_EQ(accounts().at("4060"), -20'00);
  EXPECT_EQ(accounts().at("4040"), -20'00);

  // That account was wrong, which comes out before the memo turns out to be for the other invoice.
  ASSERT_EQ(on_invoice(recall("1001") + "go AC:1\nenter 4010\n" + filed + "open ARMEMO\npress F2\n" +
                       names("1002", "4040") + "go AC:1\nenter 4070\n" + filed + "press F2\n" +
                       names("1001", "4070")),
            "");
}

// But for the line whose account was typed on the memo. It may have been void when its invoice was put right.
TEST_F(corrections, a_credit_follows_its_invoice_to_another_account_department_or_job) {
  const std::string memo = "open ARMEMO\n" + recall("1002"), invoice = "press F9\nopen NV\n" + recall("1001");
  for (const bool is_void_meanwhile : {false, true}) {
    SCOPED_TRACE(is_void_meanwhile);
    const auto correct = [&](const std::string& steps) {
      const std::string corrected = invoice + steps + filed;
      return is_void_meanwhile ? memo + undone("V") + corrected + memo + undone("U") + memo
                               : corrected + memo;
    };
    struct : invoices {
      void TestBody() override {}
    } firm;
    EXPECT_EQ(firm.company.play(
                  "pass Document is paid | Y\nopen NV\nenter BAKER | | 2 | RAKE | 2 | MULCH | 2 | HOSE\n"
                  "go AC:1\nenter 4060\n" +
                  filed + "open ARMEMO\nenter BAKER | | 1 | RAKE | 1 | MULCH | 1 | HOSE\n" +
                  "click Details\ngo TO\nenter 1001\nclick Sale\ngo AC:3\nenter 4070\n" + filed +
                  correct("go AC:1\nenter 4010\ngo AC:2\nenter 4030.20+J100\ngo AC:3\nenter 4060\n") +
                  "expect AC:1 = 4010\nexpect AC:2 = 4030.20+J100\nexpect HC:2 = 5030.20+J100\nexpect AC:3 = "
                  "4070\n" +
                  correct("click Details\ngo GP\nenter .10\nclick Sale\ngo AC:2\nenter 4030.20\n") +
                  "expect AC:1 = 4010.10\nexpect AC:2 = 4030.20\nexpect TN = 1100.10\n"),
              "");
    EXPECT_EQ(firm.accounts().at("4010"), -20'00);
  }
}

// Hoses were sold for a job, and the rakes that have come back weren't.
TEST_F(corrections, a_credit_that_gets_another_item_leaves_the_job_and_department_of_the_wrong_one) {
  EXPECT_EQ(on_invoice("enter BAKER | | 2 | RAKE | 2 | HOSE\ngo AC:2\nenter 4040.20+J100\n" + filed +
                       "open ARMEMO\nenter BAKER | | 1 | HOSE\nclick Details\ngo TO\nenter 1001\n" + filed +
                       recall("1002") + "click Sale\nexpect AC:1 = 4040.20+J100\ngo IN:1\nenter RAKE\n" +
                       filed + recall("1002") + "expect AC:1 = 4040\nexpect HC:1 = 5040\n"),
            "");
}

// On the screen for invoices, too, where the customer and his terms may be typed once more.
TEST_F(corrections, a_credit_that_names_its_invoice_first_is_for_whoever_had_that) {
  for (const std::string way :
       {"open ARMEMO\nclick Details\ngo TO\nenter 1001\nexpect NM = BAKER\nclick Sale\n",
        "open NV\nclick Details\ngo TO\nenter 1003\nclick Sale\ngo NM\nenter BAKER\ngo TR\nenter NET 30\n"}) {
    ASSERT_EQ(on_invoice("enter BAKER | | 2 | RAKE\n" + filed + way + "go QO:1\nenter 2 | RAKE\n" + filed),
              "");
    EXPECT_EQ(customers(), figures{});
  }
}

TEST_F(corrections, a_memo_whose_customer_is_typed_again_at_the_till_stays_one) {
  ASSERT_EQ(
      on_invoice("enter BAKER | | 2 | RAKE\n" + filed + "press F9\nopen ARMEMO\nenter BAKER | | 1 | RAKE\n" +
                 filed + "press F9\nopen POS\ngo NV\nenter 1002\ngo NM\nenter BAKER\ngo QS:1\nenter 2\n" +
                 "press F10\nexpect NV = 1003\n"),
      "");
  EXPECT_EQ(customers(), figures{});
}

TEST_F(corrections, a_credit_for_a_whole_line_gives_back_its_cents) {
  const std::string memo = "open ARMEMO\nenter BAKER | | 3 | RAKE\n",
                    credits = "click Details\ngo TO\nenter 1001\nclick Sale\n";
  ASSERT_EQ(on_invoice("enter BAKER | | 3 | RAKE\ngo AM:1\nenter 50.00\nexpect UP:1 = 16.67\n" + filed +
                       memo + credits + "expect AM:1 = 50.00\ngo QO:1\nenter 2\nexpect AM:1 = 33.34\n" +
                       "go QO:1\nenter 3\nexpect AM:1 = 50.00\n" + filed),
            "");
  EXPECT_EQ(customers(), figures{});
}

TEST_F(corrections, a_credit_tells_two_lines_for_one_item_apart) {
  ASSERT_EQ(
      on_invoice("enter BAKER | | 1 | SHOVEL | 1 | SHOVEL\ngo UP:2\nenter 19.00\n" + filed +
                 "open ARMEMO\nenter BAKER | | 1 | SHOVEL | 1 | SHOVEL\nclick Details\ngo TO\nenter 1001\n" +
                 filed),
      "");
  EXPECT_EQ(customers(), figures{});
}

// Five were 20.00 each, five 10.00, and five 10.00 without tax.
TEST_F(corrections, a_credit_for_more_than_one_line_had_is_asked_about) {
  const std::string memo =
      "open ARMEMO\nenter BAKER\nclick Details\ngo TO\nenter 1001\nclick Sale\ngo QO:1\n";
  ASSERT_EQ(on_invoice("enter BAKER | | 5 | SHOVEL | 5 | SHOVEL | 5 | SHOVEL\ngo UP:1\nenter 20.00\ngo UP:2\n"
                       "enter 10.00\ngo UP:3\nenter 10.00\ngo TX:3\nenter N\n" +
                       filed + memo + "enter 8 | SHOVEL\npress F10\n" +
                       told("Of the 8 on line 1, 3 had another price or tax", "N") +
                       "go QO:1\nenter 5\ngo QO:2\nenter 10 | SHOVEL\nexpect AM:2 = 100.00\npress F10\n" +
                       told("Of the 10 on line 2, 5 had another price or tax", "N") +
                       "go QO:2\nenter 5\ngo QO:3\nenter 5 | SHOVEL\n" + filed),
            "");
  EXPECT_EQ(customers(), figures{});
}

// It was answered when the memo was filed.
TEST_F(corrections, a_credit_is_asked_about_again_only_when_its_goods_change) {
  const std::string asked = "press F10\n" + told("Of the 8 on line 1, 3 had another price or tax", "Y");
  ASSERT_EQ(
      on_invoice("enter BAKER | | 5 | SHOVEL | 5 | SHOVEL\ngo UP:1\nenter 10.00\ngo UP:2\nenter 20.00\n" +
                 filed + "open ARMEMO\nenter BAKER\nclick Details\ngo TO\nenter 1001\nclick Sale\n" +
                 "go QO:1\nenter 8 | SHOVEL\n" + asked + "expect NM empty\n" + recall("1002") +
                 "go BQ\nenter PO-7\n" + filed + recall("1002") + "go QO:1\nenter 7\npress F10\n" +
                 told("Of the 7 on line 1, 2 had another price or tax", "Y") + "expect NM empty\n"),
      "");
}

// 8.99 and 8.9914 each: both were sold for 9.99 less a tenth.
TEST_F(corrections, a_credit_takes_rounded_prices_for_the_same) {
  company.open();
  ASSERT_TRUE(put_setting(company_slot, "UNIT PRICE DECIMALS", "4"));
  company.close();
  ASSERT_EQ(on_invoice("enter BAKER | | 3 | SHOVEL | 7 | SHOVEL\ngo AM:1\nenter 26.97\ngo AM:2\nenter 62.94\n"
                       "expect UP:2 = 8.9914\n" +
                       filed + "open ARMEMO\nenter BAKER\nclick Details\ngo TO\nenter 1001\nclick Sale\n" +
                       "go QO:1\nenter 8 | SHOVEL\n" + filed),
            "");
}

// 10.00 and 0.70 tax for three rakes: one after the other gives back 3.33 and 0.23, the last 3.34 and 0.24.
TEST_F(corrections, credits_for_parts_of_a_line_give_back_all_of_it) {
  const std::string memo =
      "open ARMEMO\nenter BAKER | | 1 | RAKE\nclick Details\ngo TO\nenter 1001\n" + filed + "press F9\n";
  ASSERT_EQ(on_invoice("enter BAKER | | 3 | RAKE\ngo AM:1\nenter 10.00\n" + filed + "press F9\n" + memo +
                       memo + memo),
            "");
  EXPECT_EQ(customers(), figures{});
  ASSERT_EQ(company.play("open ARMEMO\n" + recall("1003") + "press F8\n" + told("Document is paid", "Y") +
                         told("or delete", "V") + "expect @ = Add:\npress F9\n" + memo),
            "");
  EXPECT_EQ(customers(), figures{});
}

static std::string hoses_bought(const std::string& count, const std::string& price) {
  return "press F9\nopen VB\ngo NM\nenter OLDMILL | X7\ngo QO:1\nenter " + count +
         " | HOSE\ngo UP:1\nenter " + price + "\n" + filed + "press F9\n";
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

// Fourteen of 64 hoses came after they were sold, and have cost 30.00 each.
TEST_F(corrections, goods_that_were_sold_before_they_came_are_credited_at_what_they_cost_then) {
  ASSERT_EQ(on_invoice("pass exceeds credit limit | Y\nenter BAKER | | 64 | HOSE\n" + filed +
                       hoses_bought("20", "30.00") + hoses_credited("20") + hoses_credited("44")),
            "");
  EXPECT_EQ(accounts(), (figures{{"1230", 600'00}, {"2010", -600'00}}));
}

// The bill for twenty of the 70 hoses said 32.00 when they were sold, and 39.00 in the end.
struct corrected_bill : corrections, testing::WithParamInterface<bool> {};
TEST_P(corrected_bill, leaves_nothing_in_the_cost_of_sales_when_all_is_credited) {
  const std::string corrected = "open VB\npress F2\ngo UP:1\nenter 39.00\n" + filed + "press F9\n",
                    first = hoses_credited("35");
  ASSERT_EQ(company.play("pass exceeds credit limit | Y\n" + hoses_bought("20", "32.00") +
                         "open NV\nenter BAKER | | 70 | HOSE\n" + filed + "press F9\n" +
                         (GetParam() ? first + corrected : corrected + first) + hoses_credited("35")),
            "");
  EXPECT_EQ(accounts(), (figures{{"1230", 780'00}, {"2010", -780'00}}));
}
INSTANTIATE_TEST_SUITE_P(before_and_between_the_memos, corrected_bill, testing::Bool());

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

// Three pounds are 12.39 there and 9.29 in the books, one is 4.13 and 3.10.
TEST_F(corrections, credits_in_another_currency_leave_nothing_in_the_books) {
  const std::string memo =
      "open ARMEMO\ngo FX\nenter CAD\ngo NM\nenter MAPLE | | 1 | CLOVER\n"
      "click Details\ngo TO\nenter 1001\n" +
      filed + "press F9\n";
  ASSERT_EQ(on_invoice("go FX\nenter CAD\ngo NM\nenter MAPLE | | 3 | CLOVER\n" + filed + "press F9\n" + memo),
            "");
  ASSERT_TRUE(put_exchange_rates(db, {{"CAD", 0, 900000}}));  // it was 0.75 when they were sold
  char tomorrow[20];
  date_day_to_mmddyyyy(today() + 1, tomorrow);
  ASSERT_EQ(company.play(memo + memo + "open ARMEMO\npress F2\ngo DT\nenter " + tomorrow + "\n" + filed), "");
  EXPECT_EQ(customers(), figures{});
  EXPECT_EQ(accounts(), figures{});
  EXPECT_EQ(company.check(), "");
}

// Another currency, typed by mistake, would have charged 10.33 for 12.39.
TEST_F(corrections, of_a_mistyped_currency_leave_the_rate_at_which_the_invoice_was_booked) {
  ASSERT_EQ(on_invoice("go FX\nenter CAD\ngo NM\nenter MAPLE | | 3 | CLOVER\n" + filed), "");
  ASSERT_TRUE(put_exchange_rates(db, {{"CAD", 0, 900000}, {"EUR", 0, 1100000}}));
  ASSERT_EQ(company.play("open NV\npress F2\nexpect @ = Select:\ngo FX\nenter EUR\ngo FX\nenter CAD\n"
                         "expect GT = 12.39\n" +
                         filed),
            "");
  EXPECT_EQ(customers(), (figures{{"MAPLE", 9'29}}));
  EXPECT_EQ(company.check(), "");
}

// Beyond the stock the cost on the screen counts: 12.00, which was 20.00 there on the wrong day.
TEST_F(corrections, of_a_date_leave_the_cost_of_goods_that_are_sold_in_another_currency) {
  ASSERT_TRUE(put_exchange_rates(db, {{"CAD", 0, 600000}, {"CAD", date_text_to_day("01012027"), 750000}}));
  EXPECT_EQ(on_invoice("go DT\nenter 12312026\ngo FX\nenter CAD\ngo NM\nenter BAKER | | 1 | RAKE\ngo DT\n"
                       "enter 01012027\nclick Costs\nexpect UC:1 = 16.0000\n"),
            "");
}

TEST_F(corrections, a_credit_above_its_invoice_is_asked_about) {
  const std::string memo = "open ARMEMO\nenter BAKER | | 1 | RAKE\nclick Details\ngo TO\nenter 1001\n",
                    question = "more than the invoice has charged";
  ASSERT_EQ(
      on_invoice("enter BAKER | | 1 | RAKE\n" + filed + "press F9\n" + memo +
                 "click Sale\ngo QO:1\nenter 10\npress F10\n" + told(question, "N") + "go QO:1\nenter 1\n" +
                 filed + "press F9\n" + memo + "press F10\n" + told(question, "Y") + "expect NM empty"),
      "");
  EXPECT_EQ(customers(), (figures{{"BAKER", -21'40}}));
}

TEST_F(corrections, a_credit_for_a_void_invoice_is_asked_about_and_counts_when_that_comes_back) {
  const std::string question = "Invoice 1001 is void";
  ASSERT_EQ(
      on_invoice("enter BAKER | | 2 | RAKE\n" + filed + recall("1001") + undone("V") + "press F9\n" +
                 "open ARMEMO\nenter BAKER | | 1 | RAKE\nclick Details\ngo TO\nenter 1001\npress F10\n" +
                 told(question, "N") + "press F10\n" + told(question, "Y") + "expect NM empty"),
      "");
  EXPECT_EQ(customers(), (figures{{"BAKER", -21'40}}));
  EXPECT_EQ(company.check(), "");
  ASSERT_EQ(on_invoice(recall("1001") + undone("U") + recall("1001") + "expect PD = 21.40\nexpect TO = 1002"),
            "");
  EXPECT_EQ(customers(), (figures{{"BAKER", 21'40}}));
}

// What else is changed on the invoice doesn't matter to the memo.
TEST_F(corrections, a_credit_is_asked_about_when_its_invoice_got_another_price_meanwhile) {
  const std::string invoice = "open NV\ngo NV\nenter 1001\n", question = "Invoice 1001 has been changed";
  ASSERT_EQ(on_invoice("enter BAKER | | 10 | RAKE\n" + filed +
                       "open ARMEMO\nenter BAKER | | 2 | RAKE\nclick Details\ngo TO\nenter 1001\n" + invoice +
                       "go DS:1\nenter , red\n" + filed + "press F9\n" + filed +
                       "enter BAKER | | 2 | RAKE\nclick Details\ngo TO\nenter 1001\n" + invoice +
                       "go UP:1\nenter 15\npress F10\n" + told("2 RAKE at 20.00 came back", "Y") +
                       "expect NM empty\npress F9\npress F10\n" + told(question, "N") +
                       "click Sale\ngo IN:1\nenter RAKE\nexpect UP:1 = 15.00\npress F10\n" +
                       told(question, "Y") + "expect NM empty"),
            "");
  EXPECT_EQ(customers(), (figures{{"BAKER", 160'50 - 42'80 - 32'10}}));
}

TEST_F(corrections, a_void_credit_is_asked_about_before_it_gives_back_another_price_than_its_invoice_has) {
  const std::string question = "has got other goods or prices";
  ASSERT_EQ(on_invoice("pass Document is paid | Y\nenter BAKER | | 10 | RAKE | 1 | HOSE\n" + filed +
                       "open ARMEMO\nenter BAKER | | 2 | RAKE\nclick Details\ngo TO\nenter 1001\n" + filed +
                       recall("1002") + undone("V") + "press F9\n" + recall("1001") + "go UP:1\nenter 15\n" +
                       filed + "open ARMEMO\n" + recall("1002") + undone("U") + told(question, "N") +
                       "expect @ = Select:\n" + undone("U") + told(question, "Y") + "expect @ = Add:\n"),
            "");
  EXPECT_EQ(customers(), (figures{{"BAKER", 203'30 - 42'80}}));
  ASSERT_EQ(on_invoice("pass Document is paid | Y\nopen ARMEMO\n" + recall("1002") + undone("V") +
                       "press F9\n" + recall("1001") + "go UP:2\nenter 30\n" + filed + "open ARMEMO\n" +
                       recall("1002") + undone("U") + "expect @ = Add:\n"),
            "")
      << "the hose hasn't come back";
}

// The hose came back that the first department had sold, whatever is deleted or added above. Its carriage,
// which has no item, was on no line.
TEST_F(corrections, a_credit_stays_with_its_line_when_others_of_the_invoice_come_and_go) {
  const std::string as_sold = "open ARMEMO\n" + recall("1002") + "expect AC:1 = 4040.10\npress F9\nopen NV\n";
  ASSERT_EQ(on_invoice("enter BAKER | | 2 | RAKE | 2 | HOSE | 2 | HOSE\ngo AC:2\nenter 4040.10\ngo AC:3\n" +
                       std::string("enter 4040.20\n") + filed + "open ARMEMO\nenter BAKER | | 1 | HOSE\n" +
                       "go QO:2\nenter 1\ngo DS:2\nenter Carriage\ngo UP:2\nenter 5.00\n" +
                       "click Details\ngo TO\nenter 1001\n" + filed + as_sold + recall("1001") +
                       "go QO:1\npress Ctrl+Del\n" + filed + as_sold + recall("1001") +
                       "go QO:1\npress Ctrl+B\nenter 1 | RAKE\n" + filed + as_sold),
            "");
}

// Its invoice says gloves at first. The hoses weren't sold at 40.00, but at 10.55 and on another account. A
// rake came back at a price that was agreed: that is asked about only when the invoice sells none any more.
TEST_F(corrections, a_credit_for_misnamed_goods_fits_its_invoice_when_that_has_their_name) {
  ASSERT_EQ(
      on_invoice("enter BAKER | | 14 | GLOVES | 2 | RAKE\ngo UP:1\nenter 10.55\ngo AC:1\nenter 4060.10\n" +
                 filed + "open ARMEMO\nenter BAKER | | 3 | HOSE | 1 | RAKE\ngo UP:2\nenter 15.00\n" +
                 "click Details\ngo TO\nenter 1001\n" + filed + "press F9\n" + recall("1001") +
                 "go IN:1\nenter HOSE\npress F10\n" + told("3 HOSE at 40.00 came back", "Y") +
                 "expect NM empty\nopen ARMEMO\n" + recall("1002") + "expect AC:1 = 4060.10\n" +
                 "expect AC:2 = 4040\nexpect HC:1 = 5040.10\npress F9\n" + recall("1001") +
                 "go DS:1\nenter , green\n" + filed + recall("1001") + "go QO:2\npress Ctrl+Del\n" +
                 "press F10\n" + told("The invoice doesn't sell so many now", "Y") + "expect NM empty"),
      "");
}

TEST_F(corrections, an_invoice_that_is_taxed_otherwise_asks_about_the_tax_that_came_back) {
  ASSERT_EQ(on_invoice("enter BAKER | | 2 | RAKE\n" + filed +
                       "open ARMEMO\nenter BAKER | | 1 | RAKE\nclick Details\ngo TO\nenter 1001\n" + filed +
                       "press F9\n" + recall("1001") + "go TX:1\nenter N\npress F10\n" +
                       told("RAKE came back with a credit memo", "Y") + "expect NM empty"),
            "");
}

TEST_F(corrections, a_credit_stays_with_its_customer_when_the_invoice_leaves_and_that_is_asked) {
  ASSERT_EQ(on_invoice("enter BAKER | | 1 | RAKE\n" + filed +
                       "open ARMEMO\nenter BAKER | | 1 | RAKE\nclick Details\ngo TO\nenter 1001\n" + filed +
                       "press F9\ngo NV\nenter 1001\ngo NM\nenter MILLER\npress F10\n" +
                       told("paid by a credit memo of BAKER", "Y") + "expect NM empty"),
            "");
  EXPECT_EQ(customers(), (figures{{"BAKER", -21'40}, {"MILLER", 18'50}}));
}

TEST_F(corrections, what_the_till_has_given_away_stays_free) {
  ASSERT_EQ(company.play("open POS\npass supervisor password\nenter RAKE\ngo DP:1\nenter 100\npress F10\n"
                         "expect NV = 1002\nclose\nopen NV\ngo NV\nenter 1001\ngo DS:1\nenter Garden rake\n"
                         "expect AM:1 empty\ngo QO:1\nenter 2\nexpect AM:1 empty\ngo UP:1\nenter 5.00\n"
                         "expect AM:1 = 10.00"),
            "");
}

TEST_F(corrections, a_credit_knows_what_its_invoice_gave_for_nothing_and_how_it_was_taxed) {
  ASSERT_EQ(on_invoice(R"(
    enter BAKER | | 2 | SHOVEL | 1 | RAKE | 1 | GLOVES
    go UP:2
    enter 0                       # given away
    go TX:3
    enter N
    go XR
    enter 5.0
    expect TA = 2.50
    press F10
    open ARMEMO
    enter BAKER | | 1 | SHOVEL | 1 | RAKE | 1 | GLOVES
    click Details
    go TO
    enter 1001
    click Sale
    expect UP:1 = 25.00
    expect AM:2 empty
    expect TX:3 = N
    expect TA = 1.25
    click Details
    go TO
    press Delete Enter
    click Sale
    expect AM:2 = 20.00
    expect TX:3 = Y)"),
            "");
}

// 100.00 for three: no price makes that.
TEST_F(corrections, a_typed_amount_stays_to_the_cent) {
  record_ptr kit = lock_of(db, T_ITEM, address_of(T_ITEM, "BEDKIT"));  // 55.00 by its components
  occ_put_text(kit.get(), inventory::text::price, 0, "");
  rcwrtd(db, kit);
  EXPECT_EQ(on_invoice("enter BAKER\n"
                       "go QO:1\nenter 3 | HOSE\ngo AM:1\nenter 100.00\ngo QS:1\nenter 3\n"
                       "expect AM:1 = 100.00\n"
                       "go QO:2\nenter 3 | BEDKIT\ngo AM:2\nenter 100.00\ngo QS:2\nenter 3\n"
                       "expect AM:2 = 100.00\ngo QO:3\nenter 36\nexpect AM:2 = 100.00\ngo UP:3\n"
                       "enter 4.00\nexpect UP:2 = 53.00\n"),
            "");
  const std::string fewer = "go QO:2\nenter 18\nexpect AM:1 = 80.00\n";  // of what a kit for 40.00 has
  EXPECT_EQ(company.play("open NV\nenter BAKER | | 2 | BEDKIT\ngo UP:1\nenter 40.00\n" + filed +
                         "go NV\nenter 1001\n" + fewer + "go UP:2\nenter 5.00\nexpect AM:1 = 100.00\n"),
            "");
  EXPECT_EQ(company.play("open KO\nenter BAKER | | 3 | MOWER\ngo XP:1\nenter 1000.00\n" + filed +
                         "open NV\ngo KO\nenter 2001\npress Space Down Space Down Space Enter\n"
                         "expect QS:3 = 1\nexpect SU = 1,000.00\nexpect AM:2 = 333.34\n"),
            "");
}

// 15.55 for three: at 5.18 each they would be 15.54.
TEST_F(corrections, a_typed_amount_comes_back_when_its_quantity_is_put_right_after_filing) {
  const std::map<std::string, std::string> screens = {{"NV", "AM:1"}, {"KO", "XP:1"}};
  const char* const sold[] = {"go IN:1\nenter RAKE\n", "go DS:1\nenter Advice\n",
                              "go IN:1\nenter RAKE\ngo FX\nenter CAD\n"};
  for (const auto& [screen, amount] : screens)
    for (const std::string goods : sold) {
      const std::string comes_to = "expect " + amount + " = ";
      EXPECT_EQ(
          company.play("open " + screen + "\nenter BAKER\ngo QO:1\nenter 3\n" + goods + "go " + amount +
                       "\nenter 15.55\n" + filed + "press F2\n" + comes_to + "15.55\ngo QO:1\nenter 5\n" +
                       comes_to + "25.90\n" + filed + "press F2\ngo QO:1\nenter 3\n" + comes_to + "15.55\n"),
          "")
          << goods;
    }
}

// Half a hose for 16.37 is taxed with 1.15 there. At home those are 18.01 and 1.27, not 18.00 and 1.26.
TEST_F(corrections, sums_are_those_of_the_currency_that_was_chosen_last) {
  ASSERT_EQ(
      company.play("open NV\nenter OAKS\ngo FX\nenter CAD\ngo QO:1\nenter 0.5 | HOSE\ngo FX\nenter EUR\n" +
                   filed),
      "");
  EXPECT_EQ(accounts()["2100"], -1'27);
  EXPECT_EQ(accounts()["1100"], 19'28);
}

// 20.00 by a receipt, and 26.75 for goods that came back.
TEST_F(corrections, an_invoice_knows_again_what_is_paid_when_a_mistyped_amount_is_emptied) {
  EXPECT_EQ(
      on_invoice("enter BAKER | | 2 | SHOVEL\n" + filed +
                 "press F9\nopen CR\nenter BAKER | 1001\ngo AM:1\nenter 20.00\n" + filed +
                 "press F9\nopen ARMEMO\nenter BAKER | | 1 | SHOVEL\nclick Details\ngo TO\n"
                 "enter 1001\n" +
                 filed + "press F9\nopen NV\n" + recall("1001") + "expect PD = 46.75\ngo PD\nenter 30.00\n" +
                 told("Computed Paid Amount is $46.75.") + "expect PD = 30.00\n" + filed + recall("1001") +
                 "expect PD = 30.00\ngo PD\npress Ctrl+A Delete Enter\nexpect PD = 46.75\n" + filed),
      "");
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

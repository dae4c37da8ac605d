// What was agreed on quotations and sales orders is what their invoices charge.
#include "orders.h"

namespace {

TEST_F(orders, are_quoted_without_tax_on_what_is_never_taxed) {
  EXPECT_EQ(company.play("open QUOTE\nenter BAKER | 2 | FEED | 1 | HOSE\nexpect TX:1 = N\nexpect TX:2 = Y\n"),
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

// The class of prices is that of whom the copy is for: 23.00 instead of 25.00, and 18.50 instead of 20.00.
TEST_F(orders, that_are_copied_for_another_customer_have_his_prices) {
  EXPECT_EQ(company.play("open KO\nenter BAKER\ngo QO:1\nenter 2 | SHOVEL\npress Alt+F10\n" +
                         told("Copy this record", "Y") +
                         "go NM\nenter MILLER\nexpect UP:1 = 23.00\ngo IN:1\nenter RAKE\n" +
                         "expect UP:1 = 18.50\n"),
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

// Which lot it comes from shows when it is ordered.
TEST_F(orders, are_quoted_at_the_cost_of_the_first_lot_whatever_the_quantity) {
  EXPECT_EQ(company.play("open QUOTE\nenter BAKER | 1 | CORN\nexpect UC:1 = 185.0000\ngo QO:1\nenter 12\n"
                         "expect UC:1 = 185.0000"),
            "");
}

// What is quoted by its cost and margin alone is invoiced, too.
TEST_F(orders, from_quotations_have_a_quantity_of_whatever_costs_something) {
  EXPECT_EQ(company.play("open QUOTE\nenter BAKER\ngo DS:1\nenter Custom work\ngo UC:1\nenter 30\ngo PP:1\n"
                         "enter 25\n" +
                         filed + "close\nopen NV\nenter BAKER\ngo KO\nenter Q301\nexpect AM:1 = 40.00\n"),
            "");
  EXPECT_EQ(company.play("open QUOTE\nenter BAKER\ngo DS:1\nenter Custom work\ngo PP:1\nenter 25\ngo UC:1\n"
                         "enter 30\nexpect UP:1 = 40.0000\ngo DS:2\nenter More work\ngo PP:2\nenter 25\n"
                         "go UP:2\nenter 40\nexpect UC:2 = 30.0000\nexpect PP:2 = 25.00"),
            "")
      << "the margin before the cost, or before the price";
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
                         filed + "go KO\nenter 2002\ngo IN:1\nenter HOSE\nexpect UP:1 = 40.00\npress F6\n" +
                         "enter BAKER\ngo QO:1\nenter 12 | RAKE | 12 | RAKE\ngo UP:1\nenter 19.99\n" + filed +
                         "close\nopen NV\ngo KO\nenter 2003\ngo QS:2\nenter 8\nexpect AM:2 = 160.00\n"),
            "");
  EXPECT_EQ(company.check(), "");
}

// A rake and two kinds of hose are offered, and no rake is ordered.
TEST_F(orders, cost_what_was_offered_for_the_line_whose_item_is_put_right) {
  EXPECT_EQ(company.play("open QUOTE\nenter BAKER | 1 | RAKE | 2 | HOSE | 7 | HOSE\ngo UP:2\nenter 30.00\n"
                         "go UP:3\nenter 13.00\n" +
                         filed +
                         "open KO\ngo QT\nenter Q301\ngo IN:1\npress Ctrl+Delete\ngo IN:2\n"
                         "enter SHOVEL\n" +
                         filed + "press F2\ngo IN:2\nenter HOSE\nexpect UP:2 = 13.00"),
            "");
}

// The hoses were deleted by mistake, on the new order or invoice, and on the filed one. A third one
// costs 40.00.
TEST_F(orders, and_invoices_cost_what_was_offered_for_an_item_that_is_typed_anew) {
  const std::string typed_anew = "go IN:2\npress Ctrl+Delete\ngo QO:2\nenter 2 | HOSE\nexpect UP:2 = 30.00\n";
  for (const std::string take : {"open KO\ngo QT\nenter Q301\n", "open NV\ngo KO\nenter Q302\n"})
    EXPECT_EQ(company.play("open QUOTE\nenter BAKER | 1 | RAKE | 2 | HOSE\ngo UP:2\nenter 30.00\n" + filed +
                           take + typed_anew + filed + "press F2\n" + typed_anew +
                           "go QO:3\nenter 1 | HOSE\nexpect UP:3 = 40.00\n"),
              "");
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

}

// Mistakes on quotations, sales orders and their invoices that are put right.
#include "orders.h"

using namespace std::string_literals;

namespace {

// What was offered would stay open, to be ordered again.
TEST_F(orders, are_not_filed_with_a_mistyped_quotation) {
  EXPECT_EQ(company.play("open KO\nenter BAKER\ngo QO:1\nenter 1 | SHOVEL\ngo QT\nenter Q310\n"
                         "message Quote not found\nanswer\npress F10\nmessage Which quote\nanswer\n"
                         "expect at QT\npress Delete Enter F10\nexpect NM empty\n"),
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

// 4 and 5 were shipped before 3 and 2 turned out to be right, and then only the 3. The invoice is made anew.
TEST_F(orders, wait_for_all_of_a_line_beside_which_the_same_goods_were_taken_off) {
  const std::string shown = "open KO\ngo KO\nenter 2001\n";
  EXPECT_EQ(company.play("open KO\nenter BAKER\ngo QO:1\nenter 4 | RAKE | 5 | RAKE | 1 | HOSE\n" + filed +
                         "open NV\nenter BAKER\ngo KO\nenter 2001\n" + filed + shown + "go QO:1\nenter 3\n" +
                         filed + shown + "go QO:2\nenter 2\n" + filed + shown +
                         "go IN:2\npress Ctrl+Delete\n" + filed + "open NV\n" + recall("1001") + undone("D") +
                         "expect @ = Add:\nenter BAKER\ngo KO\nenter 2001\n"
                         "expect QS:1 = 3\nexpect IN:2 = HOSE\n"),
            "");
}

// Of 5 that were shipped 1 was right. 4 too many had served a new line as well, until that was taken off.
TEST_F(orders, wait_for_no_more_than_was_ordered_when_a_new_line_is_taken_off) {
  const std::string shown = "open KO\ngo KO\nenter 2001\n";
  EXPECT_EQ(company.play("open KO\nenter BAKER\ngo QO:1\nenter 5 | RAKE | 1 | HOSE\n" + filed +
                         "open NV\nenter BAKER\ngo KO\nenter 2001\n" + filed + shown +
                         "go QO:3\nenter 1 | RAKE\ngo QO:1\nenter 1\n" + filed + shown +
                         "go IN:3\npress Ctrl+Delete\n" + filed + "open NV\n" + recall("1001") + undone("D") +
                         "expect @ = Add:\nenter BAKER\ngo KO\nenter 2001\nexpect QS:1 = 1\n"),
            "");
  EXPECT_EQ(company.check(), "");
}

// One hose is to go at first, of however many.
TEST_F(orders, ship_what_was_typed_on_a_new_line_though_another_one_was_shipped) {
  EXPECT_EQ(company.play("pass backorder\nopen KO\nenter BAKER\ngo QO:1\nenter 5 | RAKE\n" + filed +
                         "open NV\nenter BAKER\ngo KO\nenter 2001\ngo QS:1\nenter 2\n" + filed +
                         "open KO\ngo KO\nenter 2001\ngo QO:2\nenter 3 | HOSE\ngo ND:2\nenter 1\n" + filed +
                         "go KO\nenter 2001\ngo QO:2\nenter 5\nexpect ND:1 = 3\nexpect ND:2 = 1\n"),
            "");
}

// 4 rakes at 20.00 and 5 at 18.00 are ordered. What isn't on the first invoice is charged as agreed, whatever
// the others have cost there.
TEST_F(orders, charge_for_what_is_left_of_each_line_what_was_agreed_there) {
  const std::string first = "go IN:1\npress Ctrl+Delete\n";  // line
  std::string steps = "pass contains backordered\n";
  int number = 2001;
  for (const auto& [changed, rest] : {std::pair{first, "80.00"},
                                      {"go UP:1\nenter 18\ngo QS:2\nenter 0\n"s, "90.00"},
                                      {first + "go UP:1\nenter 20\ngo QS:1\nenter 2\n", "134.00"}}) {
    const std::string invoice = "enter BAKER\ngo KO\nenter " + std::to_string(number++) + "\n";
    steps += "open KO\nenter BAKER\ngo QO:1\nenter 4 | RAKE | 5 | RAKE\ngo UP:2\nenter 18\n" + filed +
             "close\nopen NV\n" + invoice + changed + filed + invoice + "expect SU = " + rest + "\n" + filed +
             "close\n";
  }
  EXPECT_EQ(company.play(steps), "");
}

// 5 rakes at 18.00 were shipped, and 4 at 20.00 not yet, when invoices listed the lines of their order that
// had got something, and orders kept no list. It turns out that 2 were shipped. A slip on the way changes no
// price.
TEST_F(orders, of_an_older_company_charge_what_was_agreed_for_each_line) {
  const std::string invoice = "open NV\nenter BAKER\ngo KO\nenter 2001\n";
  ASSERT_EQ(
      company.play("pass contains backordered\nopen KO\nenter BAKER\ngo QO:1\nenter 4 | RAKE | 5 | RAKE\n"
                   "go UP:2\nenter 18\n" +
                   filed + invoice + "go QS:1\nenter 0\n" + filed),
      "");
  record_ptr order = lock_of(db, T_ORDER, address_of(T_ORDER, "2001")),
             stored = lock_of(db, T_INVOICE, address_of(T_INVOICE, "1001"));
  occ_put_text(order.get(), ko::text::come, 0, "");
  occ_put_text(stored.get(), nv::text::order_line, 0, text_in(order.get(), ko::text::line_id, 2).c_str());
  occ_put_text(stored.get(), nv::text::order_quantity, 0, "5");
  rcwrtd(db, order);
  rcwrtd(db, stored);
  EXPECT_EQ(company.play("pass contains backordered\nopen NV\n" + recall("1001") +
                         "go IN:2\nenter HOSE\nexpect UP:2 = 18.00\ngo IN:2\nenter RAKE\n" +
                         "go QS:2\nenter 2\n" + filed + invoice + "expect SU = 134.00\n"),
            "");
}

// Gloves were shipped and became rakes by mistake, and then the order got another customer.
TEST_F(orders, wait_for_nothing_again_when_a_shipped_item_is_back) {
  const std::string shown = "go KO\nenter 2001\n";
  EXPECT_EQ(company.play("pass has been invoiced to | Y\nopen KO\nenter BAKER\ngo QO:1\nenter 2 | GLOVES\n" +
                         filed + "open NV\ngo KO\nenter 2001\n" + filed + "close\n" + shown +
                         "go IN:1\nenter RAKE\n" + filed + shown + "expect ND:1 = 2\ngo NM\nenter MILLER\n" +
                         filed + shown + "go IN:1\nenter GLOVES\n" + filed + shown + "expect ND:1 = 0\n"),
            "");
}

// The hose has been shipped. The customer wants fewer rakes on either line, and then none of the first.
TEST_F(orders, wait_for_what_the_clerk_has_typed_when_another_line_is_taken_off) {
  const std::string shown = "open KO\ngo KO\nenter 2001\n";
  EXPECT_EQ(company.play("pass contains backordered\nopen KO\nenter BAKER\ngo QO:1\nenter 1 | HOSE | 10 | "
                         "RAKE | 5 | RAKE\n" +
                         filed + "open NV\nenter BAKER\ngo KO\nenter 2001\ngo IN:2\npress Ctrl+Delete x2\n" +
                         filed + shown + "go ND:2\nenter 6\ngo ND:3\nenter 3\n" + filed + shown +
                         "go IN:2\npress Ctrl+Delete\n" + filed + shown + "expect ND:2 = 3\n"),
            "");
}

// Of 10 rakes the customer wants 3 more at first. Those of the line above were the same ones, written twice.
TEST_F(orders, wait_for_what_the_clerk_has_typed_when_a_line_is_taken_off_that_was_shipped) {
  const std::string shown = "open KO\ngo KO\nenter 2001\n", typed = "go ND:2\nenter 3\n";
  EXPECT_EQ(company.play("pass contains backordered\nopen KO\nenter BAKER\ngo QO:1\n"
                         "enter 4 | RAKE | 10 | RAKE\n" +
                         filed + "open NV\nenter BAKER\ngo KO\nenter 2001\ngo QS:2\nenter 0\n" + filed +
                         shown + typed + filed + shown + "go IN:1\npress Ctrl+Delete\n" + filed + shown +
                         "expect ND:1 = 3\n"),
            "");
}

TEST_F(orders, that_turn_out_not_to_be_standing_have_got_all_that_was_invoiced) {
  const std::string shown = "open KO\ngo KO\nenter 2001\nclick Details\ngo CY\n",
                    four = "enter BAKER\ngo KO\nenter 2001\ngo QS:1\nenter 4\n" + filed;
  EXPECT_EQ(
      company.play("pass contains backordered\nopen KO\nenter BAKER\ngo QO:1\nenter 10 | RAKE\n" + filed +
                   shown + "enter WEEKLY\n" + filed + "open NV\n" + four + four + shown +
                   "press Home Shift+End Delete Enter\n" + filed + shown + "click Order\nexpect ND:1 = 2\n"),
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

// 55 percent make 26.66 of a rake. The price was typed before, or since.
TEST_F(orders, are_quoted_at_the_typed_price_when_a_margin_that_was_mistyped_beside_it_is_emptied) {
  const std::string price = "go UP:1\nenter 19.00\n", margin = "go PP:1\nenter 55\nexpect UP:1 = 26.6600\n",
                    emptied = "go PP:1\npress Ctrl+A Delete Tab\nexpect LP:1 = 19.00\npress F6\n",
                    rake = "enter MILLER | 1 | RAKE\n";
  EXPECT_EQ(company.play("pass Abandon | Y\nopen QUOTE\n" + rake + price + margin + emptied + rake + margin +
                         price + emptied),
            "");
}

TEST_F(orders, keep_what_was_typed_before_their_quotation) {
  EXPECT_EQ(company.play(
                "open QUOTE\ngo OO\nenter Jane Roe\ngo QO:1\nenter 10 | SHOVEL\ngo UP:1\nenter 22\n" + filed +
                "open KO\nenter GREEN | PO-7\ngo FX\nenter CAD\ngo QT\nenter Q301\n"
                "expect NM = GREEN\nexpect BQ = PO-7\nexpect UP:1 = 29.33\nexpect XP:1 = 293.30\n"),
            "");
}

// The clerk has forgotten the currency, and puts that right on the order, its invoice and its credit memo.
TEST_F(orders, cost_as_agreed_when_their_currency_is_put_right_there_and_on_their_invoice) {
  const std::string currency = "go FX\nenter CAD\nexpect UP:1 = 10.01\n";
  EXPECT_EQ(company.play("open KO\nenter BAKER | | 3 | HOSE\ngo UP:1\nenter 10.01\n" + filed +
                         "open NV\ngo KO\nenter 2001\nexpect AM:1 = 30.03\n" + filed +
                         "open ARMEMO\nenter BAKER\nclick Details\ngo TO\nenter 1001\nclick Sale\ngo QO:1\n"
                         "enter 2 | HOSE\nexpect UP:1 = 10.01\n" +
                         filed + "open KO\ngo KO\nenter 2001\n" + currency + filed +
                         "open NV\ngo NV\nenter 1001\n" + currency + "expect AM:1 = 30.03\npress F10\n" +
                         told("came back with a credit memo", "Y") + "expect @ = Add:\n" +
                         "open ARMEMO\ngo NV\nenter 1002\n" + currency + "expect AM:1 = 20.02\n" + filed),
            "");
}

// They were 16.68 Canadian dollars on the invoice.
TEST_F(orders, cost_what_was_typed_when_their_currency_customer_and_item_are_put_right) {
  const std::string right =
      "go FX\nenter CAD\ngo NM\nenter BAKER\ngo IN:1\nenter RAKE\nexpect UP:1 = 11.37\n";
  EXPECT_EQ(
      company.play("pass need the new | Y\nopen KO\ngo FX\nenter EUR\ngo NM\nenter GREEN\ngo QO:1\nenter 5 | "
                   "HOSE\ngo UP:1\n"
                   "enter 11.37\n" +
                   filed + "open NV\ngo KO\nenter 2001\n" + filed + "open KO\ngo KO\nenter 2001\n" + right +
                   filed + "open NV\n" + recall("1001") + right + "expect AM:1 = 56.85\n" + filed),
      "");
}

// 25.00 are 33.33 Canadian dollars, and 31.25 on the day from which one is worth 80 cents.
TEST_F(orders, are_worth_the_same_on_an_invoice_in_another_currency_whose_date_is_put_right) {
  EXPECT_EQ(company.play("open RATES\ngo CODE:3\nenter CAD | 12282026 | 0.80\npress F10\ntoday 12262026\n"
                         "open KO\nenter BAKER | | 4 | SHOVEL\n" +
                         filed + "open NV\ngo FX\nenter CAD\ngo KO\nenter 2001\nexpect UP:1 = 33.33\n" +
                         "go DT\nenter 12282026\nexpect UP:1 = 31.25\nexpect AM:1 = 125.00\n" + filed),
            "");
}

// The second text has taken the wrong account from the first.
TEST_F(orders, have_texts_on_the_account_that_is_put_right_on_their_invoice) {
  EXPECT_EQ(
      company.play("open KO\nenter BAKER\ngo QO:1\nenter 1\ngo DS:1\nenter Mending\ngo UP:1\nenter 100\n"
                   "go AC:1\nenter 4060\ngo QO:2\nenter 1\ngo DS:2\nenter Painting\ngo UP:2\nenter 40\n"
                   "expect AC:2 = 4060\n" +
                   filed + "open NV\ngo KO\nenter 2001\ngo AC:1\nenter 4070\nexpect AC:2 = 4070\n" + filed),
      "");
}

// A Canadian dollar was worth 75 cents, not 57: four shovels were billed at 43.86 each.
TEST_F(orders, and_invoices_go_by_a_rate_that_was_put_right_when_their_currency_is_emptied_and_typed_again) {
  const std::string line =
                        "go FX\nenter CAD\ngo NM\nenter BAKER | | 4 | SHOVEL\nexpect UP:1 = 43.86\n" + filed,
                    anew =
                        "expect UP:1 = 43.86\ngo FX\npress Ctrl+A Delete Tab\ngo FX\nenter CAD\n"
                        "expect UP:1 = 33.33\n" +
                        filed;
  ASSERT_EQ(
      company.play("open RATES\ngo CODE:3\nenter CAD | 12282026 | 0.57\npress F10\ntoday 12292026\n"
                   "open KO\n" +
                   line + "open NV\n" + line + "open RATES\ngo RATE:2\npress Ctrl+A\nenter 0.75\n" +
                   "press F10\nopen KO\ngo KO\nenter 2001\n" + anew + "open NV\ngo NV\nenter 1001\n" + anew),
      "");
  EXPECT_EQ(accounts()["4040"], -99'99);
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

// A hose is 40.00 in the list, but was offered at 13.3333.
TEST_F(orders, cost_what_was_agreed_when_a_mistyped_item_is_put_right) {
  const std::string put_right = "go IN:1\nenter RAKE\nexpect UP:1 = 20.00\ngo IN:1\nenter HOSE\n";
  EXPECT_EQ(
      company.play("open QUOTE\nenter BAKER | 7 | HOSE\ngo UP:1\nenter 13.3333\n" + filed +
                   "open KO\nenter BAKER\ngo QT\nenter Q301\n" + put_right + "expect XP:1 = 93.33\n" + filed +
                   "go KO\nenter 2001\ngo IN:1\nenter RAKE\nexpect UP:1 = 13.33\n" + filed +
                   "go KO\nenter 2001\ngo IN:1\nenter HOSE\nexpect XP:1 = 93.33\n" + filed +
                   "open NV\nenter BAKER\ngo KO\nenter 2001\n" + put_right +
                   "expect UP:1 = 13.33\nexpect AM:1 = 93.33\n" + filed +
                   "open QUOTE\ngo QN\nenter Q301\n"
                   "go IN:1\nenter RAKE\nexpect UP:1 = 13.3333\ngo IN:1\nenter HOSE\nexpect LP:1 = 93.33\n"),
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

// Shovels went in place of hoses, and the customer wants three more. Then it turns out that none went.
TEST_F(orders, wait_for_all_of_a_line_that_is_added_for_what_has_gone_in_place_of_others) {
  const std::string shown = "go KO\nenter 2001\n";
  EXPECT_EQ(
      company.play("pass contains backordered\nopen KO\nenter BAKER | | 2 | HOSE\n" + filed +
                   "open NV\ngo KO\nenter 2001\ngo IN:1\nenter SHOVEL\n" + filed + "close\n" + shown +
                   "expect ND:1 = 2\ngo QO:2\nenter 3 | SHOVEL\n" + filed + shown +
                   "expect ND:2 = 3\ngo QO:1\nenter 1\n" + filed + shown + "expect ND:2 = 3\nopen NV\n" +
                   recall("1001") + undone("V") + "open KO\n" + shown + "expect ND:2 = 3\nopen NV\n" +
                   recall("1001") + undone("U") + "open KO\n" + shown + "expect ND:2 = 3\n"),
      "");
}

// The hoses were forgotten there, and added to the invoice first. He wants two more.
TEST_F(orders, wait_for_nothing_that_was_forgotten_there_and_has_come_with_an_invoice) {
  const std::string shown = "open KO\ngo KO\nenter 2001\n";
  EXPECT_EQ(company.play("pass contains backordered\nopen KO\nenter BAKER | | 2 | RAKE\n" + filed +
                         "open NV\ngo KO\nenter 2001\ngo QO:2\nenter 3 | HOSE\n" + filed + shown +
                         "go QO:2\nenter 3 | HOSE\n" + told("has brought 3 HOSE") + "expect ND:2 = 0\n" +
                         filed + shown + "expect ND:2 = 0\ngo QO:2\nenter 5\n" + filed + shown +
                         "expect ND:2 = 2\nopen NV\n" + recall("1001") + undone("V") + "open KO\npress F2\n" +
                         "expect ND:1 = 2\nexpect ND:2 = 5\n"),
            "");
}

// Rakes at 4.40 are ordered, and invoiced. Shovels were meant.
TEST_F(orders, with_a_wrong_item_tell_what_was_meant_for_the_right_one_on_their_invoice) {
  EXPECT_EQ(company.play("open KO\nenter BAKER | | 3 | RAKE\ngo UP:1\nenter 4.40\ngo TX:1\nenter N\n"
                         "go AC:1\nenter 4060\ngo DS:1\npress Home Shift+End\nenter As agreed\n" +
                         filed +
                         "open NV\ngo KO\nenter 2001\ngo IN:1\nenter SHOVEL\n"
                         "message The order has RAKE at 4.40\nexpect UP:1 = 25.00\ngo IN:1\nenter RAKE\n" +
                         filed +
                         "press F2\ngo IN:1\nenter SHOVEL\nexpect UP:1 = 4.40\nexpect TX:1 = N\n"
                         "expect AC:1 = 4060\nexpect DS:1 = As agreed\n"),
            "");
}

// Rakes were meant at 4.40, and hoses at their price in the list.
TEST_F(orders, on_which_two_items_were_mixed_up_tell_their_invoice_what_was_meant_for_each) {
  EXPECT_EQ(company.play("open KO\nenter BAKER | | 5 | HOSE\ngo UP:1\nenter 4.40\ngo QO:2\nenter 3 | RAKE\n" +
                         filed + "open NV\ngo KO\nenter 2001\n" + filed +
                         "press F2\ngo IN:1\nenter RAKE\ngo IN:2\nenter HOSE\nexpect UP:1 = 4.40\n"
                         "expect UP:2 = 40.00\n"),
            "");
}

// The rakes were taken off the invoice, and gloves typed in their place by mistake.
TEST_F(orders, tell_a_filed_invoice_what_an_item_costs_that_is_put_right_beside_an_added_line) {
  EXPECT_EQ(company.play("pass contains backordered\nopen KO\nenter BAKER | | 5 | RAKE\ngo UP:1\nenter "
                         "4.40\ngo QO:2\nenter 3 | HOSE\n" +
                         filed + "open NV\ngo KO\nenter 2001\ngo QO:3\nenter 1 | DELIVERY\ngo IN:1\n" +
                         "press Ctrl+Delete\ngo QO:3\nenter 5 | GLOVES\n" + filed +
                         "press F2\ngo IN:3\nenter RAKE\nexpect UP:3 = 4.40\n"),
            "");
}

// Rakes were deleted on the invoice by mistake, and hoses forgotten on the order. One more rake than was
// ordered costs 20.00, as in the list.
TEST_F(orders, tell_their_invoice_what_an_item_costs_that_is_typed_anew) {
  const std::string typed_anew =
      "go IN:1\npress Ctrl+Delete\ngo QO:2\nenter 5 | RAKE\nexpect UP:2 = 4.40\nexpect AM:2 = 22.00\n"
      "expect TX:2 = N\n";
  EXPECT_EQ(
      company.play("pass contains backordered\nopen KO\nenter BAKER | | 5 | RAKE\ngo UP:1\nenter "
                   "4.40\ngo TX:1\nenter N\ngo QO:2\nenter 2 | RAKE\ngo UP:2\nenter 3.30\n" +
                   filed + "open NV\ngo KO\nenter 2001\n" + typed_anew + filed + "press F2\n" +
                   "go QO:3\nenter 1 | RAKE\nexpect UP:3 = 20.00\ngo IN:3\npress Ctrl+Delete\n" +
                   "go IN:2\npress Ctrl+Delete\ngo QO:2\nenter 5 | RAKE\nexpect UP:2 = 4.40\n" + filed +
                   "open KO\ngo KO\nenter 2001\ngo QO:3\nenter 3 | HOSE\ngo UP:3\nenter 35.00\n" + filed +
                   "open NV\n" + recall("1001") + "go QO:3\nenter 3 | HOSE\nexpect UP:3 = 35.00\n"),
      "");
}

// What was typed beside the rakes, too. 3.33 a piece is a cent less than was agreed for all.
TEST_F(orders, with_a_wrong_item_tell_what_was_agreed_for_the_right_one_on_their_invoice) {
  EXPECT_EQ(company.play("open KO\nenter BAKER | | 3 | RAKE\ngo XP:1\nenter 10\ngo TX:1\nenter N\ngo AC:1\n"
                         "enter 4060\n" +
                         filed + "open NV\ngo KO\nenter 2001\n" + filed +
                         "press F2\ngo IN:1\nenter SHOVEL\nexpect AC:1 = 4060\nexpect GT = 10.00\n"),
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

// Miller isn't taxed, Baker is: but for the rakes, as was typed on the order. Shovels were meant.
TEST_F(orders, are_taxed_as_was_typed_for_a_wrong_customer_or_item_on_their_invoice) {
  EXPECT_EQ(company.play("open KO\nenter MILLER | | 3 | RAKE | 2 | HOSE\ngo TX:1\nenter N\n" + filed +
                         "open NV\ngo KO\nenter 2001\n" + filed +
                         "press F2\ngo IN:1\nenter SHOVEL\ngo NM\nenter BAKER\nexpect TX:1 = N\n"
                         "expect TX:2 = Y\nexpect TA = 5.60\ngo IN:1\nenter HOSE\nexpect TA = 5.60\n"),
            "");
}

// From 10 bags of mulch on, Oaks pays 4.50 and Miller 5.00. For 3 he pays 5.50.
TEST_F(orders, delivered_in_parts_go_where_they_did_at_what_the_right_customer_pays_for_all) {
  const std::string part = "open NV\nenter OAKS\ngo KO\nenter 2001\n";
  EXPECT_EQ(
      company.play("pass backordered\nopen KO\nenter OAKS | | 12 | MULCH | 3 | MULCH\n"
                   "go ST\nenter CITY-PARK\n" +
                   filed + part + "go QS:1\nenter 7\n" + filed + part + "expect UP:1 = 4.50\n" + filed +
                   "open KO\npress F2\ngo NM\nenter MILLER\npress F10\n" +
                   told("has been invoiced to OAKS", "Y") + "expect @ = Add:\nopen NV\n" + recall("1002") +
                   "go NM\nenter MILLER\nexpect UP:1 = 5.00\nexpect UP:2 empty\n" + filed + recall("1001") +
                   "go NM\nenter MILLER\nexpect UP:1 = 5.00\nexpect UP:2 = 5.50\nexpect ST = CITY-PARK\n" +
                   filed),
      "");
}

// Q301 was typed for Q302. Once something is typed on the order, it isn't replaced without a question.
TEST_F(orders, take_the_right_quotation_in_place_of_a_wrong_one) {
  EXPECT_EQ(
      company.play("open QUOTE\nenter BAKER | 2 | RAKE\n" + filed + "enter BAKER | 5 | HOSE\n" + filed +
                   "open KO\ngo QT\nenter Q301\ngo QT\nenter Q302\nexpect IN:1 = HOSE\ngo QO:1\nenter 4\n" +
                   "go QT\nenter Q301\n" + told("Abandon your changes", "N") +
                   "expect QT = Q302\nexpect QO:1 = 4\n"),
      "");
}

// Miller is exempt, but this rake isn't for the farm.
TEST_F(orders, that_are_corrected_are_taxed_on_their_invoice_as_their_quotation_says) {
  EXPECT_EQ(company.play("open QUOTE\nenter MILLER | 3 | RAKE\ngo TX:1\nenter Y\n" + filed +
                         "open KO\ngo QT\nenter Q301\n" + filed + "press F2\ngo QO:1\nenter 2\n" + filed +
                         "open NV\ngo KO\nenter 2001\nexpect TX:1 = Y\n"),
            "");
}

// Green was typed for Miller, an exempt farm. A price level and a tax were agreed.
TEST_F(orders, and_their_invoices_cost_what_was_agreed_when_both_get_the_right_customer) {
  EXPECT_EQ(
      company.play("open KO\nenter GREEN | | 2 | HOSE\ngo PC:1\nenter C\ngo QO:2\nenter 1 | CLOVER\n"
                   "go TX:2\nenter Y\ngo TR\nenter NET 15\n" +
                   filed + "open NV\ngo KO\nenter 2001\n" + filed + "open KO\npress F2\ngo NM\n" +
                   "enter MILLER\npress F10\n" + told("has been invoiced to GREEN", "Y") +
                   "expect @ = Add:\nopen NV\npress F2\ngo NM\nenter MILLER\nexpect PC:1 = C\n" +
                   "expect UP:1 = 35.00\ngo PC:1\nenter A\ngo PC:1\npress Delete Enter\nexpect PC:1 = C\n"
                   "expect UP:1 = 35.00\nexpect TX:2 = Y\nexpect TR = NET 15\n" +
                   filed),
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

}

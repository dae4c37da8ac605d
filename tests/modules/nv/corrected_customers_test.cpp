// Invoices whose customer, order, department or date was a mistake.
#include "bookkit/bookkit.h"
#include "corrections.h"

namespace {

TEST_F(corrections, the_tax_follows_the_customer_into_the_lines_that_stand) {
  // Two shovels at 25.00 and the call-out for 20.00 are taxed, 7 percent of 70.00, and the feed is
  // not. The second customer pays no tax: 46.00, 15.00 and 20.00 make 81.00. Back at the first
  // one, the feed has to be free of tax again, and the other lines taxed.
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

// Baker has had rakes for 15.00 until 17 January. A typed price stays, and so does an order's on its invoice.
TEST_F(corrections, a_filed_sale_has_the_prices_of_its_right_date) {
  const std::string rakes = "enter BAKER\ngo QO:1\nenter 2 | RAKE\n", right = "go DT\nenter 01152027\n";
  // The order is tried on both dates and then left with F6, so 2001 keeps its 20.00 for the third
  // invoice. On the first invoice two rakes at 15.00 and 7 percent tax make 32.10. On the second,
  // 20.00 is typed although the list says the same: it must still count as typed and not fall to
  // 15.00.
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
  // The quantity is one, so price and amount are the same figure, and either can be typed over and
  // emptied. The service is no item of the list, so the 31.00 can only come from order 2001.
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
  // A rake is 20.00 by his usual code, 18.50 by code B and 17.50 by code C. The shovel is there to
  // show that code C doesn't spread: it costs 25.00 on a new line, in place of a rake, and on a
  // line that was emptied first.
  const std::string rakes = "enter BAKER\ngo QO:1\nenter 2 | RAKE\n", on_15th = "go DT\nenter 01152027\n",
                    shovel = "go IN:1\nenter SHOVEL\nexpect UP:1 = 25.00\n";
  // The first invoice goes to 17.50 on the 15th and back to 20.00 on the 18th. On the second, code
  // B was typed, so the earlier date leaves it at 18.50. The order is dated the 15th, and its
  // invoice of the 18th takes over the 17.50 that was agreed.
  EXPECT_EQ(
      company.play("pass Abandon | Y\nopen AR\nenter BAKER\nclick Prices\n"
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

// The shovels cost 100.00. The tax is 7 percent, and 8 from 2027 on. What was typed stays, and so does what
// was paid at once.
TEST_F(corrections, a_filed_invoice_is_taxed_by_its_right_date) {
  const std::string shovels = "enter BAKER | | 4 | SHOVEL\n", right = "go DT\nenter 12302026\n";
  // The new rate holds from 1 January, so the first invoice goes from 8.00 to 7.00 in December and
  // back to 8.00 on 3 January. On the second, the 2 typed in XR gives 2.00 on the earlier date as
  // well. The third was settled in cash with 8.00 of tax in it, and keeps that.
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

// Mulch costs 5.00 from ten bags on, and the second customer 4.25. What was typed stays.
TEST_F(corrections, the_right_customer_pays_his_own_prices) {
  // The price of 12.00 for the rake is typed, the other two come from the list. For GREEN ten
  // mulch at 4.25, three feed at 15.00 and the rake make 99.50.
  const std::string
      lines =
          "enter LAKESIDE\ngo QO:1\nenter 10 | MULCH | 3 | FEED | 1 | RAKE\ngo UP:3\nenter 12.00\n"
          "go NM\nenter GREEN\nexpect UP:1 = 4.25\nexpect PC:1 = C\nexpect UP:2 = 15.00\n"
          "expect UP:3 = 12.00\n",
      back = "go NM\nenter LAKESIDE\nexpect UP:1 = 5.00\nexpect PC:1 = A\n";
  // The same steps run on an invoice and on an order, as both have to price their lines alike. The
  // sum is looked at on the invoice only.
  EXPECT_EQ(on_invoice("pass Abandon | Y\n" + lines + "expect SU = 99.50\n" + back + "close\nopen KO\n" +
                       lines + back),
            "");
  // On a copy, one line gets another item and one is added, and both rakes must cost the new
  // customer 17.50. The mulch line came over with 5.00, which mustn't pass for a typed price.
  // Fifty bags bring the first customer down to 4.50, and the second still pays his 4.25.
  EXPECT_EQ(
      on_invoice("enter LAKESIDE\ngo QO:1\nenter 10 | MULCH | 1 | FEED\npress Alt+F10\n" + told("Copy", "Y") +
                 "go IN:2\nenter RAKE\ngo QO:3\nenter 1 | RAKE\ngo NM\nenter GREEN\n"
                 "expect UP:2 = 17.50\nexpect UP:3 = 17.50\n"
                 "expect UP:1 = 4.25\n"  // also where the original says 5.00
                 "go NM\nenter LAKESIDE\ngo QO:1\nenter 50\nexpect UP:1 = 4.50\ngo NM\nenter GREEN\n"
                 "expect UP:1 = 4.25\n"),
      "");
  // The typed 5.00 is just what the list says for ten bags, so comparing it with the list can't
  // tell that it was typed. It must stay for each customer, and also for fifty bags, which would
  // otherwise cost 4.50. Likewise the typed N outlasts a customer without tax, while the line
  // above it becomes taxed again.
  const std::string as_usual =
      "enter LAKESIDE\ngo QO:1\nenter 10 | MULCH | 1 | RAKE\ngo UP:1\nenter 5.00\ngo TX:2\nenter N\n"
      "go NM\nenter MILLER\nexpect UP:1 = 5.00\ngo NM\nenter GREEN\nexpect UP:1 = 5.00\n"
      "expect TX:1 = Y\nexpect TX:2 = N\ngo NM\nenter LAKESIDE\ngo QO:1\nenter 50\nexpect UP:1 = 5.00\n";
  EXPECT_EQ(on_invoice("pass Abandon | Y\n" + as_usual + "close\nopen KO\n" + as_usual), "");
  record_ptr kit = lock_of(db, T_ITEM, address_of(T_ITEM, "BEDKIT"));
  occ_put_text(kit.get(), inventory::text::price, 0, "");  // costs what is in it
  rcwrtd(db, kit);
  // With no price of its own the kit is priced by its contents, so there is no list price to hold
  // the typed 70.00 against. It has to stay all the same.
  EXPECT_EQ(on_invoice("enter LAKESIDE\ngo QO:1\nenter 1 | BEDKIT\ngo UP:1\nenter 70.00\ngo NM\nenter GREEN\n"
                       "expect UP:1 = 70.00\ngo NM\n"),
            "");
}

// Mulch is 6.00 for the first customer and 5.50 for the second.
TEST_F(corrections, the_right_customer_pays_his_own_price_for_another_item) {
  // The second text of each pair goes on after a "go": it names the screen's number field and then
  // enters the number of the document just filed. The new item must take the price and code B of
  // the customer now on the document, 5.50 and not 6.00, and leave the hose at his 37.00.
  for (const auto& [screen, number] : {std::pair{"NV", "NV\nenter 1001"}, {"KO", "KO\nenter 2001"}})
    EXPECT_EQ(
        company.play("open " + std::string(screen) + "\nenter BAKER | | 4 | SHOVEL | 2 | HOSE\n" + filed +
                     "go " + number + "\nexpect @ = Select:\ngo NM\nenter MILLER\nexpect UP:1 = 23.00\n" +
                     "go IN:1\nenter MULCH\nexpect UP:1 = 5.50\nexpect PC:1 = B\nexpect UP:2 = 37.00\n"),
        "");
}

// A hose has another price by now. The second sale was paid in cash, and what is added to it has the price of
// the right customer; of the third, cash was a mistake, too.
TEST_F(corrections, another_customer_pays_what_the_list_no_longer_tells_and_what_was_paid_at_once) {
  const std::string sold = "enter BAKER | | 4 | SHOVEL | 2 | HOSE\n";
  ASSERT_EQ(
      on_invoice(sold + filed + sold + "go TR\nenter CASH\n" + filed + "enter CASH | | 4 | SHOVEL\n" + filed),
      "");
  // Changed only after the sales were filed, so that the 40.00 on them is no longer found in the
  // list.
  record_ptr hose = lock_of(db, T_ITEM, address_of(T_ITEM, "HOSE"));
  occ_put_text(hose.get(), inventory::text::price, 1, "410000");
  rcwrtd(db, hose);
  // The shovels fall to 23.00, but the hose keeps its 40.00 instead of going to 37.00, as it can't
  // be told from an agreed price any more. The cash sale keeps 25.00 for what was paid, and only
  // the mulch added later costs 5.50. On the third, the question about "Zero" is answered with Y,
  // and the shovels are priced anew at 23.00.
  EXPECT_EQ(
      on_invoice(recall("1001") + "go NM\nenter MILLER\nexpect UP:1 = 23.00\nexpect UP:2 = 40.00\n" + filed +
                 recall("1002") + "go NM\nenter MILLER\nexpect UP:1 = 25.00\n" + filed + recall("1002") +
                 "go QO:3\nenter 1 | MULCH\nexpect UP:3 = 5.50\npress F6\n" + recall("1003") +
                 "go NM\nenter MILLER\n" + told("Zero", "Y") + "expect UP:1 = 23.00\n"),
      "");
}

// On the first invoice he has left a deposit. The second sale was charged to his account at the till, with
// three dollars off the rake.
TEST_F(corrections, another_customer_pays_his_own_prices_where_something_was_left_open) {
  // Four shovels at 23.00 less the deposit of 20.00 leave 72.00. On the second sale a shovel at
  // 23.00 and a rake at 18.50, less the three dollars, leave 38.50: the discount stays while the
  // prices change.
  EXPECT_EQ(on_invoice("enter BAKER | | 4 | SHOVEL\ngo CA\nenter 20.00\n" + filed + recall("1001") +
                       "go NM\nenter MILLER\nexpect UP:1 = 23.00\nexpect WG = 72.00\n" + filed +
                       "pass supervisor\nclose\nopen POS\nenter SHOVEL | RAKE\ngo NM\nenter OAKS\ngo UD:2\n"
                       "enter 3.00\npress F12\n" +
                       filed + "go NV\nenter 1002\ngo NM\nenter MILLER\nexpect WG = 38.50\n" + filed),
            "");
  // The two open sums, 72.00 and 38.50. Nobody else may be listed, so nothing is left behind with
  // BAKER or OAKS.
  EXPECT_EQ(customers(), (figures{{"MILLER", 110'50}}));
}

TEST_F(corrections, a_line_that_is_added_later_belongs_to_the_department_of_the_invoice) {
  // The rake is added after filing and still gets .10. A change of department then moves the old
  // line, the new one and the receivable account together, so that no invoice is split between
  // two. A copy may be moved back to .10 as well.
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
  // KEYWORD:23 is looked at before anything is typed, so that a shifted list of settings fails
  // here and doesn't change another one. Refiling the first invoice with three rakes must leave
  // 4040 and 1100 bare, while the next new invoice gets .10.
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
  // Set before anything is sold, so the item's own department is known when the line is first
  // written.
  record_ptr rake = lock_of(db, T_ITEM, address_of(T_ITEM, "RAKE"));
  occ_put_value(rake.get(), inventory::value::accounts, inventory::accounts::sales_centre,
                address_of(T_GL, ".20"));
  rcwrtd(db, rake);
  // At first the invoice is in .20 too, so both lines show the same department and the account
  // alone doesn't tell which of them is bound to it. After the change to .10 only the hose may
  // move.
  EXPECT_EQ(on_invoice("enter BAKER\nclick Details\ngo GP\nenter .20\nclick Sale\ngo QO:1\n"
                       "enter 2 | RAKE | 1 | HOSE\n" +
                       filed + recall("1001") +
                       "click Details\ngo GP\nenter .10\nclick Sale\n"
                       "expect AC:1 = 4040.20\nexpect AC:2 = 4040.10"),
            "");
}

TEST_F(corrections, what_was_typed_on_a_filed_document_outlasts_a_wrong_name) {
  // The member filed is the value the document is stored with, typed the one put in its place
  // afterwards. Going back to the right name could bring back the stored value or the name's usual
  // one, and neither is wanted.
  const struct {
    const char *screen, *right, *wrong, *field, *filed, *typed;
  } cases[] = {{"NV", "MILLER", "BAKER", "SM", "DANA", "ELI"},
               {"NV", "MILLER", "BAKER", "TR", "NET 30", "NET 60"},
               {"KO", "MILLER", "BAKER", "ST", "CITY-PARK", "GREEN-YD"},
               {"VB", "IRONWOOD", "HOLLIS", "TR", "NET 10", "NET 60"}};
  for (const auto& c : cases) {
    const auto name = [&](const char* text) { return std::string("go NM\nenter ") + text + '\n'; };
    const std::string field = std::string("go ") + c.field + "\npress Ctrl+A\nenter ";
    // Here the bare filed is the fixture's script text for filing, not the member of the case.
    // Ctrl+A comes before each value so that it replaces what the name has filled in.
    EXPECT_EQ(company.play("open " + std::string(c.screen) + '\n' + name(c.right) + field + c.filed +
                           "\ngo QO:1\nenter 1 | RAKE\n" + filed + "press F2\n" + field + c.typed + '\n' +
                           name(c.wrong) + name(c.right) + "expect " + c.field + " = " + c.typed),
              "")
        << c.screen << c.field;
  }
}

TEST_F(corrections, a_stored_document_goes_to_its_new_customer_and_is_taxed_there) {
  const std::string to_miller = "enter MILLER\ngo ST\nenter MILLER-N\ngo QO:1\nenter 2 | SHOVEL\n" + filed;
  // The tax is 3.4375 for LAKESIDE, rounded to 3.44, and 7 percent of 50.00 for BAKER. An address
  // belongs to its customer, so it goes with him and returns with him. The invoice is filed for
  // BAKER; the order is only looked at.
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
  // The invoice was first filed without tax, so the 3.50 can only come from filing it again. It is
  // a credit, hence negative.
  EXPECT_EQ(accounts()["2100"], -3'50);
}

// Order and invoice are for Green. Either may be put right first.
TEST_F(corrections, a_customer_who_was_wrong_on_the_order_can_be_put_right_on_its_invoice) {
  const std::string right = "go NM\nenter GREEN\n";
  // Answered with N, the invoice isn't filed and the cursor stands at its order; with Y it is
  // filed. The order is then corrected in its turn and asks about its invoice. At the end the
  // invoice takes another change and must be filed without any question, as the two agree.
  ASSERT_EQ(
      company.play("open KO\nenter BAKER | | 2 | RAKE\n" + filed +
                   "close\nopen NV\nenter BAKER\ngo KO\nenter 2001\n" + filed + recall("1001") + right +
                   "press F10\n" + told("It needs the new customer, too", "N") + "expect at KO\npress F10\n" +
                   told("It needs the new customer, too", "Y") + "expect NM empty\nclose\nopen KO\ngo KO\n" +
                   "enter 2001\n" + right + "press F10\n" + told("need the new customer, too", "Y") +
                   "expect NM empty\nclose\nopen NV\n" + recall("1001") + "go BQ\nenter P-7\n" + filed),
      "");
  // No entry at all may be left for the wrong customer, so what he owed has gone over as a whole.
  EXPECT_EQ(customers().count("BAKER"), 0U);
  EXPECT_GT(customers()["GREEN"], 0);
}

TEST_F(corrections, a_wrong_order_takes_its_lines_with_it) {
  // What belongs to the order leaves with it: its lines, the account typed on one of them, the 3
  // typed over a quantity, its address and its salesman. The clerk's own third line stays and
  // moves up to second place, since order 2002 has one line only. Four hoses at 40.00 with 7
  // percent make 171.20, and with the rake at 17.00 they make 189.39.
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
  // Invoice 1001 itself has completed order 2001, so going back to it brings the message, but must
  // also bring the ten rakes again. Once the invoice is filed on 2002, the first order has to be
  // open for all ten.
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
  // The rakes of the first filing are back in stock; only the four hoses have left it.
  EXPECT_EQ(stock(), (figures{{"HOSE", -4 * one}}));
}

TEST_F(corrections, what_was_added_to_a_wrong_order_stays_with_the_right_one) {
  const std::string added = "go QO:3\nenter 2 | GLOVES\ngo DS:4\nenter Delivery | 15.00\n";
  ASSERT_EQ(company.play("open KO\nenter BAKER | | 10 | RAKE | 4 | SHOVEL\n" + filed +
                         "enter BAKER | | 4 | HOSE | 3 | RAKE\n" + filed +
                         "press F9\nopen NV\ngo KO\nenter 2001\n" + added + filed + recall("1001") +
                         "go KO\nenter 2002\n" + filed),
            "");
  // A second firm, in which the invoice was on the right order from the start. TestBody is pure
  // virtual in gtest and needs a body before the fixture can be made by hand. SetUp isn't called
  // for such an object, so whatever it needs has to be done by its constructor.
  struct : invoices {
    void TestBody() override {}
  } always;
  ASSERT_EQ(always.company.play("open KO\nenter BAKER | | 10 | RAKE | 4 | SHOVEL\n" + filed +
                                "enter BAKER | | 4 | HOSE | 3 | RAKE\n" + filed +
                                "press F9\nopen NV\ngo KO\nenter 2002\n" + added + filed),
            "");
  // The corrected books are held against those of the second firm, so no figures need to be worked
  // out here.
  EXPECT_EQ(accounts(), always.accounts());
  EXPECT_EQ(stock(), always.stock());
  EXPECT_EQ(company.check(), "");
}

// The first one's goods went to Minnesota.
TEST_F(corrections, a_filed_invoice_ships_to_where_the_right_order_says) {
  // Five shovels are 125.00. At 6.875 percent that makes 133.59, and at the customer's own 7
  // percent 133.75, so the total shows which address the tax went by. The empty ST and BQ show
  // that nothing of the first order is left.
  EXPECT_EQ(
      company.play("open KO\nenter BAKER | | 5 | SHOVEL\ngo BQ\nenter PO-1\ngo ST\nenter GREEN-YD\n" + filed +
                   "enter BAKER | | 5 | SHOVEL\n" + filed +
                   "press F9\nopen NV\ngo KO\nenter 2001\nexpect GT = 133.59\n" + filed + recall("1001") +
                   "go KO\nenter 2002\nexpect ST empty\nexpect BQ empty\nexpect GT = 133.75\n" + filed),
      "");
}

// Fifty bags cost 4.50 each, twenty would cost 5.00.
TEST_F(corrections, a_part_of_an_order_costs_what_was_agreed) {
  // Twenty at the agreed 4.50 are 90.00; priced anew by their quantity they would come to 100.00.
  EXPECT_EQ(company.play("open KO\nenter BAKER | | 50 | MULCH\n" + filed +
                         "press F9\nopen NV\ngo KO\nenter 2001\ngo QO:1\nenter 20\nexpect AM:1 = 90.00\n"),
            "");
}

}

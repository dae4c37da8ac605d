// Reports that clerks make of orders, stock and pay come to what the books say.
#include "designer_day.h"

namespace {

// The figures to compare with are read from the ledger's own records, so nothing here has to
// follow the sample company's stock. The script makes a report of items with their worth, broken
// by account number, and DETAIL S prints the subtotals without the items. play has to return an
// empty string before the report is read. Accounts 1200, 1210 and 1230 need records and balances
// above zero.
TEST(designer_day, the_stock_is_reported_by_its_accounts) {
  sample_company company;
  ASSERT_EQ(company.play(std::string(R"(open RG REPORT
enter Stock | worth
message File does not exist
answer Y
go DETAIL
enter S
click Body
go BDATA:1
enter NUMBER OF INVENTORY
go BDATA:2
enter ON HAND VALUE OF INVENTORY | WORTH
click Subtotals
go SBREAK:1
enter NUMBER OF GL
go SDATA:1
enter NUMBER OF GL
go SDATA:2
enter WORTH
press Shift+F10
)") + to_file),
            "");
  const std::string report = words_in_report(company);
  const int db = company.open();
  for (const char* number : {"1200", "1210", "1230"}) {
    const record_ptr account(rcred(db, index_cursor(db, gl::table, gl::index::number).is(number).first()));
    const std::string balance = std::to_string(fixed_int(account.get(), gl::fixed::balance));
    // Six characters are passed over: the line break, the four digits of the account and the blank
    // behind them. An account number of another length would need another offset.
    std::string digits =
        report.substr(std::min(report.find("\n" + std::string(number) + " ") + 6, report.size()));
    digits.resize(digits.find('\n'));
    // Commas and the point go, so that 1,234.50 becomes 123450 and compares with the whole number
    // in the record. A minus would go as well, while to_string keeps it, so a negative balance
    // couldn't match. The mask with 0xFF keeps a negative char out of isdigit, which takes no such
    // values.
    std::erase_if(digits, [](char c) { return !std::isdigit(c & 0xFF); });
    EXPECT_EQ(digits, balance) << report;
  }
}

// Each line beside its own account. Beside the amounts of all postings stand theirs.
TEST(designer_day, lines_are_reported_by_their_accounts) {
  const sample_company company;
  ASSERT_EQ(company.play(R"(open VB
enter IRONWOOD | IW-1 | 1 | RAKE
go UP:1
enter 11.00
go QO:2
enter 2 | FEED
go UP:2
enter 10.00
go DS:3
enter Electricity | 40.00
go AC:3
enter 6100
press F10
expect @ = Add:
press F9
)"),
            "");
  // The two reports differ in their name and third column, so this makes either of them on the
  // same company. It returns a string, and ASSERT_EQ can't stand in a function that returns a
  // value, hence EXPECT_EQ.
  const auto report = [&](const std::string& name, const std::string& amount) {
    EXPECT_EQ(company.play(new_report(name + " | " + name) +
                           "enter NUMBER OF VB\ngo BDATA:2\nenter NUMBER OF GL\ngo BDATA:3\nenter " + amount +
                           "\npress Shift+F10\n" + to_file),
              "");
    return words_in_report(company);
  };
  EXPECT_EQ(report("lines", "AMOUNT OF VB"),
            "Number Number Amount\n6001 1230 11.00\n1210 20.00\n6100 40.00\n");
  // The fourth posting is the other side of the bill: 11.00 + 20.00 + 40.00 = 71.00, with a minus.
  // It belongs to no line, which is why the report of lines ends without account 2010.
  EXPECT_EQ(report("postings", "AMOUNT OF TJ"),
            "Number Number Amount\n6001 1230 11.00\n1210 20.00\n6100 40.00\n2010 -71.00\n");
}

// A clerk who takes the wrong field first, and names the vendor himself.
TEST(designer_day, purchases_are_reported_by_vendor) {
  const sample_company company;
  ASSERT_EQ(company.play(std::string(R"(open VB
enter IRONWOOD | IW-1 | 10 | HOSE
go UP:1
enter 25.00
go QO:2
enter 2 | RAKE
go UP:2
enter 11.00
press F10
expect @ = Add:
enter NORTHLAND
message Hold for
answer Y
enter NP-1
go DS:1
enter Pallets | 40.00
press F10
expect @ = Add:
enter IRONWOOD | IW-2
go DS:1
enter Wrong | 99.00
press F10
expect @ = Add:
press F2
)") + undone("V") + "press F9\nexpect menu"),
            "");
  // TOTAL OF VB is typed over, and the column has to take name and mask from the new field.
  // Further down OWE is refused because the total is called OWED, plain words are put in quotes,
  // and a text joined to an amount is refused while one joined to a name is taken.
  ASSERT_EQ(company.play(new_report("Purchases | purch") + R"(
enter TOTAL OF VB
go BDATA:1
press End Shift+Home
enter VENDOR OF VB
expect BDATA:1 = VENDOR OF VB->NAME OF NAME
expect BMASK:1 = /----------------------------/
go BDATA:2
enter TOTAL OF VB | owed
go BDATA:3
enter AMOUNT OF VB | lines
go BDATA:4
enter DESCRIPTION OF VB
click Subtotals
go SKIND
enter 2
go SDATA:1
enter OWE
message neither a field nor a total
answer
go SDATA:1
press End Shift+Home
enter OWED
expect SMASK:1 = <<a0>>#,###,###^##
go SDATA:2
enter LINES
go SDATA:3
enter sum of all vendors
expect SDATA:3 = "sum of all vendors"
go SDATA:4
enter "Sum: " + OWED
message Words and figures or dates don't join
answer
go SDATA:4
press End Shift+Home
enter "Last: " + VENDOR OF VB
expect SDATA:4 = "Last: " + VENDOR OF VB->NAME OF NAME
go SDATA:4
press Ctrl+Delete
click Select
expect FDATA:1 = VOIDED OF VB
go SORT:1
enter VENDOR OF VB
press Shift+F10
)" + to_file),
            "");
  const std::string report = words_in_report(company);
  // Ironwood's bill has lines of 250.00 and 22.00, and its total of 272.00 stands beside the first
  // one. Counted for both lines it would give 584.00 below; it counts once, so both columns end
  // with 272.00 + 40.00 = 312.00. The undone bill of 99.00 is in neither.
  EXPECT_EQ(report,
            "Vendor Total Amount Description\n"
            "Ironwood Tool Works 272.00 250.00 Rubber hose, 75 ft\n"
            "22.00 Steel garden rake\n"
            "Northland Pallet 40.00 40.00 Pallets\n"
            "312.00 312.00 sum of all vendors\n");
}

// The gloves had cost 3.00 each. Their standard cost is another one by now.
TEST(designer_day, margins_are_those_of_the_books) {
  const sample_company company;
  // The invoice is filed before the item's cost is raised to 9.00. In this order the report can
  // tell the cost kept with the sale, 7 x 3.00 = 21.00, from 7 x 9.00 = 63.00.
  ASSERT_EQ(company.play(std::string(R"(open NV
enter BAKER | | 7 | GLOVES | 1 | DELIVERY
press F10
expect NM empty
press F9
open INVENTORY
enter GLOVES
go COST
enter 9.00
press F10
expect CODE empty
press F9
)" + new_report("Margins | margins") +
                                     R"(
enter AMOUNT OF NV | SALES
go BDATA:2
enter COST OF NV | COSTS
go BDATA:3
enter SALES - COSTS | MARGIN
press Shift+F10
)") + to_file),
            "");
  const std::string report = words_in_report(company);
  EXPECT_EQ(report, "Amount Cost Margin\n35.00 21.00 14.00\n25.00 0.00 25.00\n");
}

// 100 rakes had cost 12.00 each. Ten more were sold before they came, and ten when they lay there, at 15.00.
// When December was closed, they turned out to be 16.00.
TEST(designer_day, goods_that_were_sold_before_their_bill_cost_what_that_says) {
  const sample_company company;
  // The order of the steps matters: a sale of 110 with 100 in stock, the bill for 50 at 15.00, a
  // sale of 10, the new period, and after that the price of 16.00. The two pass lines at the top
  // let the messages about stock and period go by.
  ASSERT_EQ(company.play(std::string(R"(pass Insufficient
pass outside current period | Y
today 12302026
open NV
enter CASH | | 110 | RAKE
press F10
expect NM empty
press F9
open VB
enter IRONWOOD | I-1 | 50 | RAKE
go UP:1
enter 15.00
press F10
expect NM empty
press F9
open NV
enter CASH | | 10 | RAKE
press F10
expect NM empty
press F9
open PERIOD
enter 01012027
press F10
today 01052027
open VB
press F2
go UP:1
enter 16.00
press F10
expect NM empty
press F9
)" + new_report("Margins | margins") +
                                     R"(
enter AMOUNT OF NV
go BDATA:2
enter COST OF NV
press Shift+F10
)") + to_file),
            "");
  // The first sale costs 100 x 12.00 + 10 x 16.00 = 1,360.00 and the second 10 x 16.00 = 160.00.
  // If the new price didn't reach the sales, there would be 1,350.00 and 150.00.
  EXPECT_EQ(words_in_report(company), "Amount Cost\n2,200.00 1,360.00\n200.00 160.00\n");
}

// A lot's unit cost may be that of a package: 1,000 pounds for 2.15 are 107.50 for 50.
TEST(designer_day, lots_of_seed_are_worth_what_the_books_say) {
  const sample_company company("seed");
  ASSERT_EQ(company.play(std::string(R"(open LOT
enter ALF301.A20
go COSTUNIT
enter 50LB
press F10
expect CODE empty
press F9
open VB
pass Prebuy
enter BASIN | B-1 | 1000 | ALF301.A20
press F10
expect NM empty
press F9
)" + new_report("Lots | lots") + R"(
enter UNIT COST OF LOT
go BDATA:2
enter ON HAND VALUE OF LOT
click Select
go FDATA:1
enter NUMBER OF LOT
go FTARGET:1
enter A20
press Shift+F10
)") + to_file),
            "");
  // 1,000 pounds at 2.15 are worth 2,150.00. Multiplying the pounds by the 107.50 beside them
  // would give 107,500.00, fifty times too much.
  EXPECT_EQ(words_in_report(company), "Unit cost On hand\nvalue\n107.5000 2,150.00\n");
}

// The order has two lines.
TEST(designer_day, purchase_orders_of_seed_are_added_up_by_vendor) {
  const sample_company company("seed");
  ASSERT_EQ(company.play("open BQ\nenter BASIN | 1000 | CLV12 | 500 | ALF301\ngo UC:1\nenter 2.00\n"
                         "go UC:2\nenter 3.00\npress F10\nexpect NM empty\npress F9\n" +
                         new_report("On order | onorder") + R"(
enter NAME OF NAME
go BDATA:2
enter AMOUNT OF BQ | SUM
click Subtotals
go SBREAK:1
enter NAME OF NAME
go SDATA:1
enter NAME OF NAME
go SDATA:2
enter SUM
click Report
go DETAIL
enter Totals only
press Shift+F10
)" + to_file),
            "");
  const std::string report = words_in_report(company);
  EXPECT_TRUE(report.ends_with("\nBasin Hybrid Genetics 3,500.00\n")) << report;
}

// 40 pounds at 2.85, told in another currency. 30 of them are delivered when the order is filed once more.
TEST(designer_day, an_order_of_seed_comes_to_what_was_ordered) {
  const sample_company company("seed");
  // The order is filed, 30 pounds are shipped against it by its number 26001, and then it is
  // opened and filed again. That last filing is where the 10 pounds still open could take the
  // place of the 40 ordered: 28.50 instead of 114.00.
  ASSERT_EQ(company.play(std::string(R"(open KO
go FX
enter CAD
go NA
enter LINDEN
go FL
enter 3
go OQ:1
enter 40 | CLV12
press F10
expect NA empty
press F9
open NV
enter LINDEN
click Shipping
go KO:1
enter 26001
click Sale
go IN:1
enter CLV12.C3
go QS:1
enter 30
press F10
expect NA empty
press F9
open KO
go ON
enter 26001
go DE:1
enter Certified
press F10
expect NA empty
press F9
)" + new_report("Orders | orders") + R"(
enter SUBTOTAL OF KO
press Shift+F10
)") + to_file),
            "");
  EXPECT_TRUE(words_in_report(company).ends_with("114.00\n")) << words_in_report(company);
}

// 50 pounds on the second line of an invoice, and two bags on the first one of the next.
TEST(designer_day, seed_that_is_sold_in_bags_and_pounds_adds_up) {
  const sample_company company("seed");
  ASSERT_EQ(company.play(std::string(R"(open NV
pass Prebuy
enter OTTO
go QO:1
enter 100 | CLV12.C3 | 50 | ALF301.A27
press F10
expect NA empty
enter OTTO
go QO:1
enter 2 | ALF301.A27
go UM:1
enter U
press F10
expect NA empty
press F9
)" + new_report("Seed sold | sold") + R"(
enter SHIPPED OF NV
go BDATA:2
enter QUANTITY OF NV | SOLD
click Subtotals
go SBREAK:1
enter NUMBER OF INVENTORY
go SDATA:1
enter SOLD
press Shift+F10
)") + to_file),
            "");
  const std::string report = words_in_report(company);
  // Two bags are 100 pounds, and with the 50 pounds of the other invoice they make the subtotal of
  // 150.0000. Quantities are summed in pounds, as 50 + 2 would be 52. The group of the other seed
  // comes later and isn't compared.
  EXPECT_TRUE(report.starts_with("Shipped Quantity\n50.00 50.0000\n2.00 100.0000\n150.0000\n")) << report;
}

// Half of it came back, and was taken off the invoice.
TEST(designer_day, open_invoices_come_to_what_the_customer_owes) {
  const sample_company company("seed");
  ASSERT_EQ(company.play(std::string(R"(pass Prebuy
pass Document is paid | Y
open NV
enter RUSK
go QO:1
enter 100 | ALF301.A26
press F10
expect NA empty
press F9
open ARMEMO
enter RUSK
go QO:1
enter -50 | ALF301.A26
click Details
go TO
enter 1001
press F10
expect NA empty
press F9
)" + new_report("Open invoices | open") +
                                     R"(
enter TOTAL OF NV
go BDATA:2
enter OWED OF NV
press Shift+F10
)") + to_file),
            "");
  // 100 pounds come to 345.00, and the memo for 50 of them to 172.50. The invoice is left with
  // 345.00 - 172.50 and the memo with 0.00, so the credit isn't counted twice in what is owed.
  EXPECT_EQ(words_in_report(company), "Total Owed\n345.00 172.50\n-172.50 0.00\n");
}

// 50 pounds of 200 were shipped, and that is what was ordered. Thirty of another seed come back.
TEST(designer_day, nothing_is_open_where_more_has_gone_than_is_ordered_by_now) {
  const sample_company company("seed");
  const std::string filed = "press F10\nexpect NA empty\n";
  ASSERT_EQ(
      company.play("pass Prebuy\nopen KO\nenter RUSK\ngo OQ:1\nenter 200 | ALF301.A26\n" +
                   filed + "enter RUSK\ngo OQ:1\nenter 70 | ALF301.A26 | -30 | CLV12.C3\n" + filed +
                   "press F9\nopen NV\nenter RUSK\nclick Shipping\ngo KO:1\nenter 26001\nclick Sale\n"
                   "go QS:1\nenter 50\n" +
                   filed + "press F9\nopen KO\ngo ON\nenter 26001\ngo OQ:1\nenter 50\n" + filed +
                   "press F9\n" + new_report("Open orders | open") +
                   "enter OPEN OF KO\ngo BDATA:2\nenter OPEN QUANTITY OF KO\npress Shift+F10\n" + to_file),
      "");
  // 50 ordered by now less 50 shipped leaves 0.00, where the 200 of the first filing would leave
  // 150.00. The seed that comes back stays at -30.00: an open quantity may be negative when the
  // order itself is.
  EXPECT_EQ(words_in_report(company), "Open Open\nquantity\n0.00 0.0000\n70.00 70.0000\n-30.00 -30.0000\n");
}

// What is on order of each item. In an order it may stand on several lines, below those of others.
TEST(designer_day, items_tell_their_own_lines_of_open_orders) {
  const sample_company company;
  const std::string filed = "\npress F10\nexpect @ = Add:\n";
  ASSERT_EQ(company.play("open KO\nenter BAKER | | 1 | RAKE | 3 | HOSE | 5 | HOSE" + filed +
                         "enter BAKER | | 7 | HOSE" + filed +
                         "close\nopen BQ\nenter IRONWOOD | 9 | RAKE | 20 | HOSE" + filed + "close\n" +
                         new_report("To order | toorder") + R"(
enter NUMBER OF INVENTORY
go BDATA:2
enter ORDERS OF INVENTORY->OPEN OF KO
go BDATA:3
enter PURCHASE ORDERS OF INVENTORY->OPEN OF BQ
go BDATA:4
enter ORDERS OF INVENTORY->UNIT PRICE OF KO
press Shift+F10
)" + to_file),
            "");
  const std::string report = words_in_report(company);
  // The two orders have a row each: 7.00 from the second, then 3 + 5 = 8.00 from the first. There
  // is one purchase order, so its 20.00 stands in the first row and the next shows 0.00. The unit
  // price isn't added for the two lines.
  EXPECT_NE(report.find("\nHOSE 7.00 20.00 40.0000\n8.00 0.00 40.0000\n"), report.npos) << report;
  EXPECT_NE(report.find("\nRAKE 1.00 9.00 20.0000\n"), report.npos) << report;
}

TEST(designer_day, quotations_are_no_orders) {
  const sample_company company;
  ASSERT_EQ(
      company.play("open QUOTE\nenter BAKER\ngo QO:1\nenter 1\ngo IN:1\nenter SHOVEL\npress F10\nexpect NM "
                   "empty\nclose\n"
                   "open KO\nenter BAKER | | 1 | RAKE\npress F10\nexpect NM empty\nclose\n" +
                   new_report("Orders | orders") + "enter SUBTOTAL OF KO\npress Shift+F10\n" + to_file),
      "");
  EXPECT_EQ(report_in(company), "Subtotal\n20.00\n");
}

TEST(designer_day, pay_is_reported_as_an_amount_however_many_decimals_rates_have) {
  const sample_company company;
  const std::string columns = "enter CODE OF EMP\ngo BDATA:2\nenter HOURLY RATE OF EMP\npress Shift+F10\n";
  ASSERT_EQ(company.play(new_report("Pay | pay") + columns + to_file), "");
  const std::string report = report_in(company);
  EXPECT_NE(report.find(" 20.0000\n"), std::string::npos) << report;
}

// Dana had 200.00 paid before, which is taxed, and gets 50.00 back, which isn't; 5 % goes into her 401(k).
// From Marco's pay no federal tax is withheld, but it is reported, less the tenth that goes into his; his
// meals are free of Social Security alone. Petra pays none of that; her parking is free of all taxes. June
// has earned 50.00, less than her cafeteria plan takes, and gets 200.00 back.
TEST(designer_day, the_report_of_payroll_taxes_tells_the_wages_that_they_count) {
  const sample_company company;
  // Deductions and exemptions are set before the paychecks are filed, since these are reckoned
  // from them. For June, the answer N to the question about the rate of an hour makes 50.00 her
  // pay for the whole check.
  ASSERT_EQ(
      company.play("open EMP\nenter MARCO\nclick Taxes\nclick NOFEDERAL\nclick Deductions\ngo DEDTYPE:3\n"
                   "enter B | 401(k) | 10%\ngo DEDTYPE:4\nenter B | Meals | 20\nclick Accounts\n"
                   "go DEDFLAGS:3\nenter A | D | 2240\ngo DEDFLAGS:4\nenter 2 | | 2240\n"
                   "press F10\nexpect CODE empty\nenter PETRA\nclick Taxes\nclick NOFC\n"
                   "click Deductions\ngo DEDTYPE:1\nenter B | Parking | 100\nclick Accounts\ngo DEDFLAGS:1\n"
                   "enter 0 | | 2240\npress F10\nexpect CODE empty\n"
                   "close\ntoday 06152026\nopen PY\nenter DANA\ngo UN:4\nenter | 200.00 | B\ngo UN:5\n"
                   "enter | 50.00 | 8\npress F10\nexpect @ = Add:\nenter MARCO\npress F10\n"
                   "expect @ = Add:\nenter PETRA\npress F10\nexpect @ = Add:\nenter JUNE\ngo RT:1\n"
                   "press Home Delete x9\nenter 50.00\nmessage rate of an hour\nanswer N\ngo UN:4\n"
                   "enter | 200.00 | 8\npress F10\nexpect @ = Add:\nclose\ntoday 07012026\n"
                   "open RG REPORT\nenter Payroll taxes | PAYTAX\npress Shift+F10\n" +
                   std::string(to_file)),
      "");
  const std::string report = words_in_report(company);
  // Of 2,500.00 the 50.00 paid back isn't wages, and the earlier 200.00 is: 2,650.00, of which 6.2
  // percent are 164.30 and 1.45 percent 38.43. Federal wages are less by 5 percent of 2,500.00,
  // 125.00, and come to 2,525.00.
  EXPECT_NE(report.find("Dana Whitcomb DANA 2,500.00 2,525.00 0.00 2,650.00 164.30 2,650.00 38.43"),
            std::string::npos)
      << report;
  // A tenth of 1,720.00 goes into the 401(k) and leaves 1,548.00. The meals of 20.00 come off for
  // Social Security, which leaves 1,700.00 and 105.40 of tax.
  EXPECT_NE(report.find(" 1,720.00 1,548.00 0.00 1,700.00 105.40"), std::string::npos) << report;
  EXPECT_NE(report.find(" 0.00 0.00 1,320.00 19.14"), std::string::npos) << report;
  // Her 50.00 and the 200.00 paid back make 250.00. The plan takes more than the 50.00 that could
  // be taxed, and the wages stop at 0.00 instead of going below it.
  EXPECT_NE(report.find("June Okafor JUNE 250.00 0.00 0.00 0.00"), std::string::npos) << report;
}

// Marco works in Nebraska, where a town takes 2 percent.
TEST(designer_day, the_report_of_payroll_taxes_can_be_that_of_one_state) {
  const sample_company company;
  // The stream is a temporary that closes at the end of this statement, so the tax file is
  // complete before play starts and the paychecks are reckoned.
  std::ofstream(company.folder / "company.taxes/NE.tax")
      << "valid 2026-01-01 2026-12-31\nkind NV\nrate 5\nkind LI\nrate 2\n";
  ASSERT_EQ(company.play("open EMP\nenter MARCO\nclick Pay\ngo TAXSTATE\npress Home Shift+End\nenter NE\n"
                         "press F10\nexpect CODE empty\nclose\ntoday 06152026\nopen PY\nenter DANA\n"
                         "press F10\nexpect @ = Add:\nenter MARCO\npress F10\nexpect @ = Add:\nclose\n"
                         "today 07012026\nopen NAME\npress Shift+F1\nenter run paytax\n"
                         "expect screen RG_REPORT\npress Enter x2\ntype NE\npress F2\n" +
                         std::string(to_file)),
            "");
  const std::string report = words_in_report(company);
  EXPECT_EQ(report.find("Dana"), report.npos) << report;
  EXPECT_NE(report.find("Everybody 1,720.00"), report.npos) << report;
  EXPECT_NE(report.find(" 86.00 34.40 "), report.npos) << report;
}

// A ticket of 8 hours, and beside it 2 more and a day of vacation.
TEST(designer_day, hours_of_a_paycheck_are_also_those_of_its_time_ticket) {
  const sample_company company;
  ASSERT_EQ(company.play("today 06152026\nopen TIMETICKET\nenter WADE | 06012026 | 06142026\n"
                         "enter 06012026 | 6010 | | | 8\npress F10\nexpect @ = Add:\nclose\n"
                         "open PY\nenter WADE\ngo UN:3\nenter 2 | 26.00\ngo UN:4\nenter 8 | 26.00 | 5\n"
                         "press F10\nexpect @ = Add:\nclose\n" +
                         new_report("Hours | hours") +
                         "enter NUMBER OF PY\ngo BDATA:2\nenter HOURS OF PY\n"
                         "press Shift+F10\n" +
                         to_file),
            "");
  const std::string report = report_in(company);
  // The ticket's 8 hours and the 2 beside it make 10.00. The 8 of vacation aren't among them, or
  // it would be 18.00.
  EXPECT_TRUE(report.ends_with(" 10.00\n")) << report;
}

// Their records keep what makes the totals: quantities and prices, invoices and discounts.
TEST(designer_day, orders_and_payments_have_totals) {
  const sample_company company;
  // 700 MULCH are given an amount of 2,999.99. At 4.28 they would come to 2,996.00 and at 4.29 to
  // 3,003.00, so the report has to take the amount that was kept instead of multiplying. The order
  // in CAD for 100.00 is reported as 75.00.
  ASSERT_EQ(company.play(std::string(some_invoices) + R"(
open KO
enter MILLER | | 3 | HOSE | 1.5 | MULCH
press F10
expect NM empty
enter MILLER | | 700 | MULCH
go XP:1
enter 2999.99                   # which no price of two decimals makes
press F10
expect NM empty
go FX
enter CAD
go NM
enter BAKER | | 7 | HOSE
go XP:1
enter 100.00
press F10
expect NM empty
press F9
open CR
enter MILLER
go NV:1
enter 1002
go DI:1
enter 2
press F10
expect NM empty
press F9)"),
            "");
  for (const auto& [columns, last_line] :
       {std::pair{"SUBTOTAL OF KO\ngo BDATA:2\nenter AMOUNT OF KO",
                  "119.25 111.00\n8.25\n2,999.99 2,999.99\n75.00 75.00\n"},
        {"TOTAL OF CR\ngo BDATA:2\nenter APPLIED OF CR", "548.80 560.00\n"}}) {
    // to_string takes the first character as a number, 49 for '1' and 53 for '5', so the reports
    // are called totals49 and totals53. Two entries that begin with the same character would share
    // a name.
    ASSERT_EQ(company.play(new_report("Totals | totals" + std::to_string(*last_line)) + "enter " + columns +
                           "\npress Shift+F10\n" + to_file),
              "");
    const std::string report = words_in_report(company);
    EXPECT_TRUE(report.ends_with(last_line)) << report;
  }
}

// Baker has two invoices, Miller one. All of them are open.
TEST(designer_day, a_balance_beside_each_invoice_of_its_customer_is_added_up_once) {
  const sample_company company;
  ASSERT_EQ(company.play(std::string(some_invoices) + "\n" + new_report("Owed | owed") + R"(
enter NUMBER OF NV
go BDATA:2
enter BALANCE OF AR | SUM
go BDATA:3
enter OWED OF NV | OPEN
go BDATA:4
enter SUM - OPEN | REST
go BDATA:5
enter BALANCE OF AR - OWED OF NV | LEFT
go BDATA:6
enter 2 * (BALANCE OF AR + OWED OF NV) | TWICE
go BDATA:7
enter 2 * LEFT + OPEN | MIXED
click Subtotals
go SKIND
enter 2
go SDATA:1
enter SUM
go SDATA:2
enter REST
go SDATA:3
enter LEFT
go SDATA:4
enter TWICE
go SDATA:4
press Down
enter MIXED
press Shift+F10
)" + to_file),
            "");
  const std::string report = words_in_report(company);
  EXPECT_NE(report.find("\n900 149.80 96.30 53.50 53.50 492.20 203.30\n"), std::string::npos) << report;
  // Baker's 149.80 and Miller's 560.00 make 709.80; with Baker's balance taken for both his
  // invoices it would be 859.60. The invoices come to 709.80 as well, so the differences end at
  // 0.00, TWICE at 2 x 1,419.60 and MIXED at 2 x 0.00 + 709.80.
  EXPECT_TRUE(report.ends_with("\n709.80 0.00 0.00 2,839.20 709.80\n")) << report;
}

// The cost belongs to the job and stands beside both lines of the ticket, while the hours belong
// to the lines. The last row must therefore keep 130.00, not 260.00, and add 3.00 + 1.00.
TEST(designer_day, what_a_job_has_cost_is_added_up_once_beside_its_hours) {
  const sample_company company;
  ASSERT_EQ(company.play(std::string(R"(open JOB
enter J1 | Shed
press F10
expect @ = Add:
press F9
open TIMETICKET
enter WADE | 06012026 | 06142026
enter 06012026 | 6010+J1 | | | 3
enter 06022026 | 6010+J1 | | | 1
press F10
expect @ = Add:
press F9
)" + new_report("Jobs | jobs") + R"(
enter COST OF JOB | COST
go BDATA:2
enter HOURS OF TIMETICKET | HOURS
click Subtotals
go SKIND
enter 2
go SDATA:1
enter COST
go SDATA:2
enter HOURS
press Shift+F10
)") + to_file),
            "");
  EXPECT_EQ(words_in_report(company), "Cost Hours\n130.00 3.00\n130.00 1.00\n130.00 4.00\n");
}

// Two invoices sell 1 and 3 hoses, so the item has two rows with the same 46.0000 on hand. The
// last row adds the sales to 4.00 and repeats the stock, where a plain sum would show 92.0000 and
// 2,184.00.
TEST(designer_day, the_stock_beside_each_sale_of_an_item_is_added_up_once) {
  const sample_company company;
  ASSERT_EQ(company.play(std::string(R"(open NV
enter BAKER | | 1 | HOSE
press F10
expect NM empty
enter MILLER | | 3 | HOSE
press F10
expect NM empty
press F9
)" + new_report("Turnover | turnover") +
                                     R"(
enter SHIPPED OF NV | SOLD
go BDATA:2
enter ON HAND OF INVENTORY | LEFT
go BDATA:3
enter ON HAND VALUE OF INVENTORY | WORTH
click Subtotals
go SKIND
enter 2
go SDATA:1
enter SOLD
go SDATA:2
enter LEFT
go SDATA:3
enter WORTH
click Select
go SORT:1
enter NUMBER OF INVENTORY
go FDATA:3
enter NUMBER OF INVENTORY
go FOPER:3
enter =
go FTARGET:3
enter HOSE
press Shift+F10
)") + to_file),
            "");
  EXPECT_EQ(words_in_report(company),
            "Shipped On hand On hand\nvalue\n1.00 46.0000 1,092.00\n3.00 46.0000 1,092.00\n"
            "4.00 46.0000 1,092.00\n");
}

}

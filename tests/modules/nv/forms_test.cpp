// What customers get: invoices, orders and receipts, filed on the sample company's screens and read back from
// the PDF that they print to. PAPERS_KEPT names a folder for those, to look at them.
#include <future>

#include "bookkit/bookkit.h"
#include "scriptcomp/scriptcomp.h"
#include "tables/ko.h"
#include "tables/py.h"
#include "tests/fixtures/invoices.h"
#include "tests/fixtures/printed_papers.h"

namespace {

// Endings for a script that files an invoice. The empty NM shows that the screen went on to a
// fresh record. Where the filing also prints, the script first has to see NV again, so a test
// doesn't read the paper while printing still holds the screen.
const std::string filed = "press F10\nexpect NM empty\n",
                  filed_and_printed = "press F10\nexpect screen NV\nexpect NM empty\n";

// A test plays a script on the company's screens, where an empty result means that the script went
// through, and then searches the text of the paper. In that text "|" stands for the end of a line
// and "#" for the end of a page. Expected pieces often stop short, as "Paid -4" does, where the
// rest of a figure isn't what the test is about.
struct forms : invoice {
  // It is built from the company of the base class, which is constructed before this member.
  const printed_papers printed{company};

  // The base comes first, as begin works on the db that the base provides.
  void SetUp() override {
    invoice::SetUp();
    ASSERT_TRUE(printed.begin(db));
  }
  // Prints through PRT115, whose fields are given in the form of a script, parted by "|": first
  // and last number, then the kind of paper. A script that fails is told by EXPECT and not by
  // ASSERT, since ASSERT returns without a value and this method has to return one. The text is
  // returned even then, so the caller's own checks may fail as well.
  std::string print(const std::string& fields, const std::string& user = "ANNA") const {
    EXPECT_EQ(company.play("open PRT115\nenter " + fields + "\npress F3 F9\nexpect menu", user), "");
    return printed.text();
  }
};

TEST_F(forms, an_invoice_prints_when_it_is_filed) {
  // PIM holds one character for each kind of paper that prints on filing: with "8" invoices do,
  // and further down "3" brings purchase orders and "38" allows both. It has to be set before the
  // script files anything.
  ASSERT_TRUE(put_setting(db, "PIM", "8"));
  // 2 shovels at 25.00, 12.5 of clover at 3.50 and a kit at 62.00 make 155.75; 7 % of it is
  // 10.9025, told as 10.90, and the total is 166.65. The second invoice is a cash sale and ends
  // with nothing due. The third has its tax typed over with 0.55, which must reach the paper
  // instead of a computed tax.
  ASSERT_EQ(
      company.play("open NV\nenter BAKER | PO-7 | 2 | SHOVEL | 12.5 | CLOVER | 1 | BEDKIT\n" +
                   filed_and_printed + "enter PIKE\nmessage CASH sale\nanswer\ngo QO:1\nenter 1 | HOSE\n" +
                   filed_and_printed + "enter MILLER | | 1 | RAKE\ngo TA\nenter 0.55\n" + filed_and_printed),
      "");
  expect_in(
      printed.text(),
      {"Cedar Hollow Farm & Garden Invoice", "120 Depot St Invoice no. 1001", "Ruth Baker|412 Elm St", "PO-7",
       "SHOVEL Long-handle shovel 2 2 25.00 50.00|", "12.5 12.5 3.50 43.75|", "62.00 62.00|",
       "Canvas gloves 1 1|", "Subtotal 155.75", "Sales tax 7% 10.90", "Please pay by", "Total $166.65",
       "page 1|#", "Invoice no. 1002", "Paid -4", "Balance due $0.00", "Invoice no. 1003", "Sales tax 0.55"});
}

TEST_F(forms, what_fails_in_printing_is_told_and_the_invoice_stays_filed) {
  // This stored program takes the place of the form. It shows one window as it starts and another
  // at its third entry, which leads to the label print, so the test meets a message at both
  // stages.
  ASSERT_TRUE(put_setting(db, "PIM", "8") && store_program(db, "prt115", "", R"(
    msg_window("At the start"): screen(entries): screen(1, 1, 0L, "PRT115"): end
    entries:
    goto done
    goto done
    goto print
    print:
    msg_window("Out of paper")
    done:)"));
  const std::string stands = "\nwait 100\nexpect menu\nanswer\n";  // no window but the main one shows it
  // Invoice 1001 is filed before the windows come up. That NV offers 1002 afterwards shows that
  // the number was used although the printing told of trouble.
  EXPECT_EQ(company.play("open NV\nenter BAKER | | 1 | RAKE\npress F10\nmessage At the start" + stands +
                         "message Out of paper" + stands + "expect screen NV\nexpect NV = 1002"),
            "");
}

TEST_F(forms, a_report_of_the_designer_takes_the_place_of_the_form_and_has_that_invoice_alone) {
  ASSERT_TRUE(put_setting(db, "PIM", "8"));
  // The two passes answer questions that the designer may ask. The second play opens the same
  // report again, and then they matter for a report that exists already.
  const std::string report =
                        "pass File does not exist | Y\npass Everybody would print this | Y\n"
                        "open RG REPORT\nenter Our form | PRT115\n",
                    columns =
                        "click Body\ngo BDATA:1\n"
                        "enter NUMBER OF NV\ngo BDATA:2\nenter NAME OF NAME\n",
                    sorted = "click Select\ngo SORT:1\nenter NAME OF NAME\n",
                    into_menu = "press Ctrl+F10\npress F9\nexpect menu\n";
  const std::string baker = "open NV\nenter BAKER | | 1 | RAKE\n" + filed_and_printed,
                    miller = "enter MILLER | | 1 | RAKE\n" + filed_and_printed;
  // Two invoices are filed in one go, and each must come out as a page of its own with one row.
  // Had the report kept its own selection, the second page would list 1001 as well.
  ASSERT_EQ(company.play(report + columns + into_menu + baker + miller), "");
  EXPECT_EQ(printed.text(), "Invoice Name|1001 Ruth Baker|#Invoice Name|1002 Miller Farms|#");
  // Now the report has a sort order too, which must not widen the selection: Ruth Baker also has
  // invoice 1001, and that one may not come back. As the text is compared whole, the pages of the
  // play before may not show up in it either.
  ASSERT_EQ(company.play(report + sorted + into_menu + baker), "");
  EXPECT_EQ(printed.text(), "Invoice Name|1003 Ruth Baker|#");
}

TEST_F(forms, a_long_invoice_carries_on_and_nothing_is_cut_off) {
  std::string lines, long_text = "Hose";
  for (int n = 0; n < 12; ++n) long_text += " with part" + std::to_string(n);
  for (int n = 1; n <= 45; ++n) lines += "enter 1 | DELIVERY\n";
  // All 45 lines are entered with the item's own description; then Shift+End selects that of the
  // last line, so the long text replaces it. The item code of that line stays, which is why 45
  // codes are counted below.
  ASSERT_EQ(company.play("open NV\nenter MILLER | A-very-long-order-no1\n" + lines +
                         "go DS:45\npress Shift+End\nenter " + long_text + " {x}\n" + filed),
            "");
  const std::string text = print("1001");
  expect_in(text,
            {"A-VERY-LONG-ORDER-NO1", "Continued on the next page", "page 1|#", "Invoice no. 1001",
             "Description", "DELIVERY", "Hose with part0", "part5", "part11 {x}", "Subtotal", "page 2|#"});
  // First and last place are the same, so the note stands there once: on page 1, and not on the
  // last page. Had it been missing, both would be npos and equal too, but expect_in has already
  // looked for it.
  EXPECT_EQ(text.find("Continued"), text.rfind("Continued"));
  int printed_lines = 0;
  // The search goes on one character behind the last hit and ends at npos. It begins at 1, which
  // loses nothing, since the heading of the invoice comes before the first line.
  for (std::size_t at = 0; (at = text.find("DELIVERY", at + 1)) != text.npos;) ++printed_lines;
  EXPECT_EQ(printed_lines, 45);

  // A spreadsheet has no pages, and each line a row, however long its description is.
  const std::string file = (printed.folder / "long.csv").string();
  // The way to the file leads through the preview. End and Shift+Home select the name that is
  // offered, so that the path replaces it and isn't added to it.
  ASSERT_EQ(
      company.play("open PRT115\nenter 1001\npress F2\nexpect screen PREVIEW\npress F10\n"
                   "expect screen PRINTTOEXCEL\ngo CSV\ntype Y\ngo OPEN\ntype N\ngo NAME\n"
                   "press End Shift+Home\nenter " +
                   file + "\nexpect screen PREVIEW\npress F9\nexpect screen PRT115\npress F9\nexpect menu"),
      "");
  std::ifstream csv(file);
  int rows = 0, whole = 0;
  for (std::string row; std::getline(csv, row);) {
    // A comparison adds 1 or 0. As getline splits at line ends, a description that was broken over
    // two rows would not be found whole, and the quote after {x} shows that it ends there.
    rows += row.starts_with("\"DELIVERY\"");
    whole += row.find(long_text + " {x}\"") != row.npos;
  }
  EXPECT_EQ(rows, 45);
  EXPECT_EQ(whole, 1);
}

// The numbers are chosen so that order as text and order as numbers differ: as text 10000 stands
// between 1000 and 1001, and 999 comes after all of them. The range 999 to 1001 must give three
// papers and leave 10000 out.
TEST_F(forms, a_range_goes_by_number_with_memos_and_void_invoices_told_as_such) {
  const std::string rake = "go NM\nenter BAKER | | 1 | RAKE\n" + filed;
  // Invoice 1000 is called up again and voided with V, so it stays on file and still prints,
  // marked VOID. The memo takes number 1001 in the same range; its rake of 20.00 and 7 % tax give
  // the credit of 21.40.
  ASSERT_EQ(company.play("open NV\ngo NV\nenter 999\n" + rake + "go NV\nenter 10000\n" + rake +
                         "go NV\nenter 1000\n" + rake +
                         "go NV\nenter 1000\nexpect @ = Select:\npress F8\nmessage elete\nanswer V\nexpect "
                         "NM empty\npress F9\n"
                         "open ARMEMO\ngo NV\nenter 1001\n" +
                         rake),
            "");
  const std::string text = print("999 | 1001");
  expect_in(text, {"no. 999", "#", "VOID", "no. 1000", "#", "Credit Memo", "no. 1001", "1 1 20.00 20.00",
                   "Total credit $21.40"});
  EXPECT_EQ(text.find("10000"), text.npos);
  // The same invoice as a picking list, and below as a packing list. The picking list shows what
  // to take from the shelf and no price, hence the search for 20.00.
  const std::string others = print("999 | 999 | PA");
  expect_in(others,
            {"Picking List", "RAKE Steel garden rake 1 1 ea", "PICKED BY", "#", "Ruth Baker", "Invoice 999"});
  EXPECT_EQ(others.find("20.00"), others.npos);
  expect_in(print("999 | 999 | I | 2"), {"Packing List", "RAKE Steel garden rake 1 1 ea", "RECEIVED IN"});
}

TEST_F(forms, in_a_text_file_a_long_quantity_stands_beside_the_description) {
  // The text typed at DS:1 is added to the item's description, which then needs a second line.
  // 112.3456 keeps its four decimals in both quantity columns, and the amount of 561.728 is
  // rounded to 561.73.
  ASSERT_EQ(company.play("open NV\nenter BAKER | | 112.3456 | GLOVES\ngo DS:1\nenter , to harvest\n" +
                         filed_and_printed +
                         "press F9\nopen PRT115\nenter 1001\npress F7\nexpect screen PRINTTOFILE\npress F10\n"
                         "expect screen PRT115"),
            "");
  const std::string file = squeezed(contents(company.folder / "Documents/REPORT.TXT"));
  EXPECT_NE(file.find("Canvas gloves, to 112.3456 112.3456 5.00 561.73|harvest|"), file.npos) << file;
}

// 100.02 is 75.02 at home, which would be 100.03 again.
TEST_F(forms, an_invoice_keeps_its_currency_and_its_figures_in_it) {
  // The second invoice is entered with "usd", the home currency, and its FX field turns out empty:
  // home currency is kept as no currency at all.
  ASSERT_EQ(company.play("open NV\ngo FX\nenter CAD\ngo NM\nenter MAPLE | | 3 | CLOVER | 1 | RAKE\n"
                         "go UP:2\nenter 100.02\ngo CA\nenter 10.02\npress Ctrl+F5\n" +
                         told("own currency") + filed +
                         "go NM\nenter BAKER | | 1 | RAKE\ngo FX\nenter usd\nexpect FX empty\n" + filed),
            "");
  // The balances are taken before 1001 is called up and filed again with nothing changed but BQ.
  // Posting it anew must give the same figures, which a conversion there and back could move by a
  // cent.
  const figures posted = accounts();
  // Going on to 1002 and back shows that currency and figures follow the record on the screen and
  // aren't left over from the one before. 12.39 and 100.02 make 112.41; less the 10.02 paid,
  // 102.39 is due.
  ASSERT_EQ(company.play("open NV\n" + recall("1001") +
                         "expect FX = CAD\nexpect AM:2 = 100.02\nexpect GT = 112.41\npress F3\n"
                         "expect NV = 1002\nexpect FX empty\nexpect GT = 21.40\npress F2\nexpect FX = CAD\n"
                         "go BQ\nenter X\n" +
                         filed),
            "");
  EXPECT_EQ(accounts(), posted);
  const std::string text = print("1001");
  expect_in(text, {"Currency CAD", "3 3 4.13 12.39", "1 1 100.02 100.02", "Total 112.41", "Paid -10.02",
                   "Balance due CAD 102.39"});
  // A paper in another currency may not bear a dollar sign anywhere, not even at a total.
  EXPECT_EQ(text.find('$'), text.npos);
}

// The till works in home currency. What is changed there is converted at the invoice's own rate.
TEST_F(forms, an_invoice_that_is_changed_at_the_till_keeps_its_currency) {
  // The till shows 26.79 for the invoice, and 32.98 once there are 5 of clover. Back on NV, 32.98
  // divided by the rate of 0.75 is 43.97, which is also the sum of the two lines, 20.64 and 23.33.
  ASSERT_EQ(company.play("open NV\ngo FX\nenter CAD\ngo NM\nenter MAPLE | | 3 | CLOVER | 1 | RAKE\n" + filed +
                         "press F9\nopen POS\ngo NV\nenter 1001\nexpect GT = 26.79\ngo QS:1\nenter 5\n"
                         "expect GT = 32.98\npress F10\nexpect NM empty\npress F9\nopen NV\n" +
                         recall("1001") +
                         "expect FX = CAD\nexpect AM:1 = 20.64\nexpect AM:2 = 23.33\nexpect GT = 43.97\n"
                         "expect WG = 43.97\n"),
            "");
}

TEST_F(forms, discounts_due_dates_and_refunds_are_told) {
  // Invoice 1004 is filed in home currency first. Then CAD is chosen on an empty screen before the
  // invoice is called up, and the paper tells it in CAD: the price of 24.67 is 18.50 at home, and
  // half of 18.50 is 9.25, or 12.33.
  const std::string told_in_another_currency =
      "press F9\nopen NV\nenter MILLER | | 0.5 | RAKE\n" + filed +
      "press F9\nopen NV\ngo FX\nenter CAD\ngo NV\nenter 1004\nmessage Abandon\nanswer Y\n"
      "expect @ = Select:\ngo BQ\nenter PO-1\n" +
      filed;
  // Four papers are made in a row, 1001 to 1004, and printed as one range. At the till 4 shovels
  // at 25.00 less 10.00 are 90.00. The memo's 42.80 less the 40.00 that were refunded leave a
  // credit of 2.80.
  ASSERT_EQ(company.play("open POS\npress Shift+Tab\nenter 4 | SHOVEL\ngo DP:1\nenter 10\npress F5\n"
                         "enter 100.00\npress F10\nexpect NV = 1002\npress F9\n"
                         "open NV\nenter MILLER | | 300 | GLOVES\npass stock\ngo AM:1\nenter 1000.00\n"
                         "click Details\ngo DD\nenter 07042031\n" +
                         filed + "press F9\nopen ARMEMO\nenter BAKER | | 2 | RAKE\ngo CA\nenter 40.00\n" +
                         filed + told_in_another_currency),
            "");
  const std::string text = print("1001 | 1004");
  expect_in(text, {"4 4 25.00 90.00|Less a discount of 10.00", "300 300 3.33 1,000.00|", "pay by 07/04/2031",
                   "Returned", "Total credit 42.80", "Refunded -40.00", "Credit left $2.80",
                   "0.5 0.5 24.67 12.33"});
  // One discount is told and no more. The gloves cost 1,000.00 for 300, so their price prints as
  // 3.33; 300 times that is 999.00, and this difference from rounding may not pass for a discount
  // or a surcharge.
  EXPECT_EQ(text.find("discount"), text.rfind("discount"));
}

TEST_F(forms, what_a_customer_has_paid_too_much_is_left_to_him) {
  // The total is 21.40 and 30.00 are paid, so the screen asks before it files. The paper then
  // speaks of 8.60 of credit left and doesn't ask for payment.
  ASSERT_EQ(company.play("open NV\nenter BAKER | | 1 | RAKE\ngo CA\nenter 30.00\npress F10\n"
                         "message more than the total\nanswer Y\nexpect NM empty\n"),
            "");
  const std::string text = print("1001");
  expect_in(text, {"Total 21.40", "Thank you", "Paid -30.00", "Credit left $8.60"});
  EXPECT_EQ(text.find("Please pay"), text.npos);
}

// A program without a screen runs in that of its caller.
TEST_F(forms, a_program_neither_reads_secret_fields_nor_changes_a_modules_screen) {
  // The program tries to write BQ and GT and then to read NM and the card number. NM is shown, but
  // the full stop follows it at once, so the card number came back empty; BQ and GT are as before.
  ASSERT_TRUE(store_program(db, "spy", "", R"(
    fdput(0L, $prompt BQ of nv$, 1, "MINE"): put_prompt($prompt GT of nv$, "1")
    msg_window("Seen " + $$prompt NM of nv$ of screen$ + $$prompt CCN of nv$ of screen$ + "."))"));
  EXPECT_EQ(company.play(shovels +
                         "click Payment\ngo CCN\nenter 4111111111111111\npress Shift+F1\nenter run spy\n" +
                         told("Seen BAKER.") + "expect BQ empty\nexpect GT = 53.50"),
            "");
}

TEST_F(forms, hidden_lines_count_with_the_line_above) {
  ASSERT_EQ(company.play("open NV\nenter MILLER | | 1 | SHOVEL | 1 | RAKE | 1 | HOSE\n" + filed), "");
  record_ptr invoice = lock_of(db, T_INVOICE, address_of(T_INVOICE, "1001"));
  // Occurrence 0 means the whole field, with \xFF between the lines: the shovel is marked "+", the
  // rake "-", and the hose has no mark. The escape ends at "-", as that is no hexadecimal digit; a
  // letter from A to F there would become part of it.
  occ_put_text(invoice.get(), nv::text::kit_mark, 0, "+\xFF-");
  rcwrtd(db, invoice);
  const std::string text = print("1001");
  // The rake isn't listed, but its price is part of the 41.50 at the shovel, so the lines still
  // add up to the subtotal of 78.50. The packing list shows all three, since all three are in the
  // parcel.
  expect_in(text, {"shovel 1 1 41.50|HOSE", "Subtotal 78.50"});
  expect_in(print("1001 | | I | 2"), {"SHOVEL", "RAKE", "HOSE"});
}

TEST_F(forms, nobody_picks_a_discount) {
  // The second line has a quantity but no item, and an amount of -3.00 for 2, which gives a price
  // of -1.50. The invoice lists it like goods; the picking list must leave it out.
  ASSERT_EQ(
      company.play("open NV\nenter MILLER | | 2 | SHOVEL | 2\ngo DS:2\nenter Early pay | | -3.00\n" + filed),
      "");
  expect_in(print("1001"), {"Early pay 2 2 -1.50 -3.00"});
  const std::string list = print("1001 | | P");
  expect_in(list, {"SHOVEL", "PICKED BY"});
  EXPECT_EQ(list.find("Early pay"), list.npos);
}

TEST_F(forms, rights_hold_for_printing_too) {
  ASSERT_EQ(
      company.play("open NV\nenter BAKER | | 1 | RAKE\n" + filed + "enter MILLER | | 1 | RAKE\n" + filed),
      "");
  // DANA may open invoices, but those of her own customers alone. MARCO has no right to sales at
  // all.
  ASSERT_TRUE(put_user({"DANA",
                        "",
                        {area::sales},
                        {{area::sales, right_to::sales_invoices, may::open | may::own_salesman_only}}},
                       "secret"));
  ASSERT_TRUE(put_user({"MARCO", "", {area::inventory}}, "secret"));
  record_ptr dana = lock_of(db, T_NAME, address_of(T_NAME, "DANA"));
  // Her own name record gets one more search name, and it is written back before she prints.
  occ_insert(dana.get(), name::text::search_names, 2, "Dana");
  rcwrtd(db, dana);
  // She asks for both invoices. The one that isn't hers is left out without a message, for print
  // expects to come back to the menu with nothing to answer.
  const std::string text = print("1001 | 1002", "DANA");
  expect_in(text, {"Ruth Baker"});
  EXPECT_EQ(text.find("Miller"), text.npos);
  EXPECT_EQ(company.play("open PRT115\nmessage right\nanswer\nexpect menu", "MARCO"), "");
}

TEST_F(forms, the_order_prints_with_what_is_still_to_come) {
  // Writes an order straight into the table, without the order screen, so that a test can have
  // states such as a closed order with goods outstanding. The quantity ordered is 5 throughout;
  // what is open, the flags and the standing interval vary. The result of the write goes back to
  // the caller, who asserts it.
  const auto file_order = [&](const char* number, const char* open, int flags, const char* standing = "") {
    record_ptr order(rcalc(db, get_global_record()->tables[T_ORDER][db].number));
    // The first pair has to be spelled out: the compiler takes the element type from it, and the
    // bare braces after it are converted to that type. The price is stored without a point and
    // with four decimals, so 199950 is 19.995.
    for (const auto& [field, text] : {std::pair{ko::text::number, number},
                                      {ko::text::ordered, "5"},
                                      {ko::text::open, open},
                                      {ko::text::description, "Rake"},
                                      {ko::text::unit_price, "199950"},
                                      {ko::text::standing, standing}})
      occ_put_text(order.get(), field, 1, text);
    occ_put_value(order.get(), ko::value::customer, 1, address_of(T_NAME, "BAKER"));
    occ_put_value(order.get(), ko::value::item, 1, address_of(T_ITEM, "RAKE"));
    put_fixed_int(order.get(), ko::fixed::date, date_text_to_day("12012026"));
    put_fixed_int(order.get(), ko::fixed::flags, flags);
    return rcwrtd(db, order);
  };
  ASSERT_TRUE(file_order("500", "5", 0) && file_order("501", "3", ko::flags::completed) &&
              file_order("502", "5", 0, "30") && put_setting(db, "PIM", "9A"));
  // Of 5 rakes 2 are shipped, which leaves 3 to come, and the screen tells of the backorder. The
  // order prints along with the picking list, and its amount is that of all 5: 99.975, rounded to
  // 99.98.
  ASSERT_EQ(company.play("open NV\ngo KO\nenter 500\nexpect QO:1 = 5\ngo QS:1\nenter 2\npress F10\nmessage "
                         "backordered\nanswer\nexpect screen NV\nexpect NM empty"),
            "");
  expect_in(printed.text(), {"Sales Order", "no. 500", "12/01/2026", "RAKE Rake 5 2 3 19.995 99.98",
                             "Total before tax $99.98", "#", "Picking List", "RAKE Rake 5 2 3 ea"});
  // Printed from PRT155 with STATE left alone, the same order shows the 5 that were ordered,
  // without columns for what was shipped.
  ASSERT_EQ(company.play("open PRT155\nenter 500\npress F3 F9\nexpect menu"), "");
  expect_in(printed.text(), {"Sales Order", "RAKE Rake 5 19.995 99.98"});
  // One more than is to come
  ASSERT_EQ(company.play("open NV\ngo KO\nenter 500\nexpect QO:1 = 3\ngo QS:1\nenter 4\npress F10\n"
                         "expect screen NV\nexpect NM empty"),
            "");
  expect_in(printed.text(), {"Sales Order", "RAKE Rake 5 6 0 19.995 99.98"});
  // One closed with a rest, and a standing order, which is always still to come
  ASSERT_EQ(company.play("open PRT155\nenter 501 | 502\ngo STATE\nenter I\npress F3 F9\nexpect menu"), "");
  expect_in(printed.text(), {"Sales Order", "Ordered Shipped To come", "RAKE Rake 5 2 0 19.995 99.98", "#",
                             "Sales Order", "Ordered Price", "RAKE Rake 5 19.995 99.98"});
}

TEST_F(forms, purchases_print_when_they_are_filed) {
  ASSERT_TRUE(put_setting(db, "PIM", "34"));
  // The invoice takes its lines from order 3001, so it shows that number, and 240.00 with 6.00 of
  // freight make 246.00. The second one is billed as 2 times 10.10 in CAD; its total is told at
  // home, 20.20 times 0.75 or 15.15, with the billed amount beside it.
  ASSERT_EQ(company.play("open BQ\nenter IRONWOOD | 10 | HOSE\nclick Details\ngo CO\nenter Ring at the gate\n"
                         "press F10\nexpect screen BQ\nexpect NM empty\n"
                         "open VB\nenter IRONWOOD | IW-7\ngo BQ\nenter 3001\ngo FA\nenter 6.00\npress F10\n"
                         "expect screen VB\nexpect NM empty\n"
                         "go FX\nenter CAD\ngo NM\nenter IRONWOOD | IW-8\ngo QO:1\nenter 2 | HOSE\n"
                         "go UP:1\nenter 10.10\npress F10\nexpect NM empty"),
            "");
  expect_in(
      printed.text(),
      {"Purchase Order", "Order no. 3001", "Ironwood Tool Works", "HOSE Rubber hose, 75 ft 10 24.00 240.00",
       "Total $240.00", "COMMENTS|Ring at the gate", "#", "Purchase Invoice", "Control no. 6001", "IW-7",
       "PURCHASE ORDER", "3001", "HOSE Rubber hose, 75 ft 10 24.00 240.00 1230", "Freight 6.00",
       "Total $246.00", "#", "IW-8", "Total $15.15", "Billed in CAD 20.20"});
}

// The vendor is paid at a lockbox, and nothing is to be sent there.
TEST_F(forms, a_purchase_order_names_the_place_of_the_goods) {
  ASSERT_TRUE(put_setting(db, "PIM", "3"));
  ASSERT_EQ(
      company.play("open BQ\nenter HOLLIS | 1 | HOSE\nexpect ST = HOLLIS-LB\npress F10\nexpect NM empty\n"),
      "");
  // Vendor and company stand side by side on one line, so the goods go to the company, while ST on
  // the screen keeps the lockbox.
  expect_in(printed.text(), {"SHIP TO", "Hollis Hose & Fitting Cedar Hollow Farm & Garden"});
}

TEST_F(forms, an_order_that_is_filed_to_be_copied_prints_but_no_such_invoice) {
  // Both kinds of paper are switched on, so a missing invoice can't be due to the setting.
  ASSERT_TRUE(put_setting(db, "PIM", "38"));
  // Alt+F10 files the record and leaves a copy on the screen, still to be added. F6 clears that
  // copy, so that F9 can leave the screen.
  const std::string copied =
      "press Alt+F10\nmessage Copy this record\nanswer Y\nexpect @ = Add:\npress F6 F9\nexpect menu\n";
  ASSERT_EQ(company.play("open BQ\nenter IRONWOOD | 1 | HOSE\n" + copied +
                         "open NV\nenter BAKER | | 1 | RAKE\n" + copied),
            "");
  const std::string text = printed.text();
  expect_in(text, {"Order no. 3001"});
  EXPECT_EQ(text.find("Invoice"), text.npos) << text;
}

TEST_F(forms, nobody_who_is_paid_in_cash_gets_a_check_for_it) {
  ASSERT_TRUE(put_setting(db, "PIM", "2"));
  // The day is fixed, as pay periods and the figures for the year depend on it. What prints for
  // him is marked as not negotiable.
  ASSERT_EQ(company.play("today 06152026\nopen PY\nenter GUS\npress F10\nexpect NM empty\n"), "");
  expect_in(printed.text(), {"NOT NEGOTIABLE", "Gus Pedersen"});
}

TEST_F(forms, a_salary_is_no_rate_of_an_hour) {
  ASSERT_TRUE(put_setting(db, "PIM", "2"));
  ASSERT_EQ(company.play("today 06152026\nopen PY\nenter ELI\npress F10\nexpect NM empty\n"), "");
  // The hours are told, but between them and the amount there is no rate, which an hourly wage
  // would have.
  expect_in(printed.text(), {"Salary 80.00 2,100.00|Gross pay 2,100.00"});
}

// Of 1,540.00 he gets 1 percent more.
TEST_F(forms, a_credit_paid_with_the_wages_is_told_alike_for_the_check_and_the_year) {
  std::filesystem::create_directories(company.folder / "company.taxes");
  // The stream is a temporary and closes at the end of the statement, so the table is complete on
  // disk before the script starts. Its dates have to cover the day that the script sets.
  std::ofstream(company.folder / "company.taxes/FED.tax") << "valid 2026-01-01 2026-12-31\nkind EI\nrate 1\n";
  ASSERT_TRUE(put_setting(db, "PIM", "2"));
  ASSERT_EQ(company.play("open EMP\nenter OMAR\nclick Taxes\nclick GETSEI\npress F10\nexpect CODE empty\n"
                         "close\ntoday 06152026\nopen PY\nenter OMAR\npress F10\nexpect NM empty\n"),
            "");
  // 1 percent of 1,540.00 is 15.40. It stands with a minus among the deductions, as it adds to the
  // pay, and the sign must be the same in the column of the check and in that of the year.
  expect_in(printed.text(), {"Credit paid with the wages -15.40 -15.40"});
}

TEST_F(forms, paychecks_print_when_they_are_filed) {
  ASSERT_TRUE(put_setting(db, "PIM", "2"));
  const std::string paid =
      "today 06152026\nopen PY\nenter MARCO\npress F10\nexpect screen PY\nexpect NM empty\n";
  // After filing, the check is called up again and FL shows that it was printed. Then it is voided
  // and printed once more, and this second paper must say that it is not negotiable.
  ASSERT_EQ(
      company.play(
          paid +
          "press F2\nexpect FL = 3\npress F8\nmessage Void or delete\nanswer V\nexpect @ = Add:\npress F9\n"
          "open PRT106\nenter 9001\npress F3 F9\nexpect menu"),
      "");
  // 1,720.00 less 10 % of what 44,720 a year leave above 32,200, and 3.8 % of 18,720; and 50.00 of his loan.
  expect_in(printed.text(),
            {"9001", "One Thousand Four Hundred Sixty-", "$1,46", "Marco Reyes|78 Main St",
             "Regular 80.00 21.50 1,720.00", "Gross pay 1,720.00 1,720.00", "Social Security 106.64 106.64",
             "Tool loan 50.00 50.00", "Net pay 1,46", "#", "NOT NEGOTIABLE"});

  // Looking at a check doesn't print it; the preview may.
  ASSERT_TRUE(put_setting(db, "PIM", ""));
  const std::string sent = "message Page(s)\nanswer\nexpect @L = Report Done\n";
  // Two ways out of the preview: printing to a file leaves FL empty, so the check still counts as
  // not printed, while printing on paper sets it.
  EXPECT_EQ(company.play(paid +
                         "press F2\nexpect FL empty\npress F9\nopen PRT106\nenter 9002\npress F2\n"
                         "expect screen PREVIEW\npress F4\nexpect screen PRINTTOFILE\npress F10\n" +
                         sent +
                         "press F9 F9\nopen PY\npress F2\nexpect FL empty\npress F9\n"
                         "open PRT106\nenter 9002\npress F2\nexpect screen PREVIEW\npress F3\n" +
                         sent + "press F9 F9\nopen PY\npress F2\nexpect FL = 3\npress F9\nexpect menu"),
            "");

  // Who prints a check that a colleague is changing hears of it, and doesn't wait for him.
  ASSERT_EQ(company.play("pass Employee already paid\n" + paid), "");
  // The test itself holds the check for editing, in the part of the colleague. The script has to
  // get through while this lock stands, and the lock is let go before the next step takes the same
  // check.
  record_buffer* editing = nullptr;
  ASSERT_EQ(TestLock(db, address_of(T_PY, "9003"), lock_mode::edit, nullptr, 0, &editing), 0);
  EXPECT_EQ(
      company.play("open PRT106\nenter 9003\npress F3\nmessage Check 9003 was printed as it is filed, but "
                   "ANNA is changing it\nanswer\npress F9\nexpect menu"),
      "");
  rcdmp(editing);

  // Nor does the paper count that comes from a preview which is older than the check by now.
  std::future<std::string> printing = std::async(std::launch::async, [&] {
    return company.play(
        "open PRT106\nenter 9003\npress F2\nexpect screen PREVIEW\nscreenshot seen.png\nwait 2000\n"
        "press F3\nmessage Page(s)\nanswer\nmessage Check 9003 was printed as it was before "
        "somebody changed it\nanswer\npress F9 F9\nexpect menu");
  });
  constexpr std::chrono::milliseconds pause(10);
  // wait_for is also the pause between two looks at the folder. The loop ends as well when the
  // script is over, so one that fails before its screenshot doesn't keep the test waiting forever.
  while (!std::filesystem::exists(company.folder / "seen.png") &&
         printing.wait_for(pause) == std::future_status::timeout)
    continue;
  record_ptr check = lock_of(db, T_PY, address_of(T_PY, "9003"));
  occ_put_text(check.get(), py::text::memo, 1, "Advance");
  ASSERT_TRUE(rcwrtd(db, check));
  EXPECT_EQ(printing.get(), "");
  // The paper showed the check without the memo, so the check as it is now may not be marked as
  // printed.
  EXPECT_FALSE(fixed_int(read(T_PY, "9003").get(), py::fixed::flags) & py::flags::printed);
}

// A mechanic's time ticket has a line for each job of each day. Its stub may take no form of the next check.
TEST_F(forms, paychecks_tell_the_net_pay_however_many_lines_the_time_ticket_has) {
  // Builds the script for one period: a time ticket of 44 lines with 1.5 hours each, then the
  // paycheck. With described set, each line gets a text of its own; without it, the lines are
  // alike and the stub can add them up.
  const auto pay = [&](const char* day, const char* period, bool described) {
    std::string steps =
        "today " + std::string(day) + "\npass O/T line | N\nopen TIMETICKET\nenter WADE | " + period + "\n";
    for (int n = 1; n <= 44; ++n) {
      const std::string line = std::to_string(n);
      steps += "go DT:" + line + "\npress Enter\ngo UN:" + line + "\nenter 1.5\n";
      // End and Shift+Home select the description that is there, so the new one replaces it.
      if (described) steps += "go DS:" + line + "\npress End Shift+Home\nenter Job " + line + "\n";
    }
    return steps +
           "press F10\nexpect @ = Add:\npress F9\nopen PY\nenter WADE\npress F10\nexpect NM empty\n"
           "press F9\n";
  };
  ASSERT_EQ(company.play(pay("06152026", "06012026 | 06142026", false) +
                         pay("06292026", "06152026 | 06282026", true) +
                         "open PRT106\nenter 9001 | 9002\npress F3 F9\nexpect menu"),
            "");
  const std::string text = printed.text();
  // 44 times 1.5 are 66.00 hours, at 26.00 they make 1,716.00. The first stub tells this in one
  // line, the second lists jobs of 39.00 each. Its right column is the year so far, twice 1,716.00
  // and twice 1,493.23.
  expect_in(text, {"Shop labor 66.00 26.00 1,716.00|", "Gross pay 1,716.00", "Net pay 1,493.23", "#",
                   "Job 1 1.50 26.00 39.00", "Job 44 1.50 26.00 39.00", "Gross pay 1,716.00 3,432.00",
                   "Net pay 1,493.23 2,986.46"});
  // Two page ends for two checks: the second one keeps to one sheet in spite of its 44 jobs.
  EXPECT_EQ(std::ranges::count(text, '#'), 2) << text;

  // A file has no sheet to end on, and a line for each row.
  ASSERT_EQ(company.play("open PRT106\nenter 9002\npress F7\nexpect screen PRINTTOFILE\npress F10\n"
                         "expect screen PRT106\npress F9\nexpect menu"),
            "");
  const std::string file = squeezed(contents(company.folder / "Documents/REPORT.TXT"));
  expect_in(file, {"Job 43 1.50 26.00 39.00", "Job 44 1.50 26.00 39.00", "Net pay 1,493.23 2,986.46"});
}

TEST_F(forms, the_till_prints_its_receipts) {
  ASSERT_TRUE(put_setting(db, "PIM", "8"));
  std::filesystem::create_directories(company.folder / "quorvald");
  // The settings of the till have to be on disk before POS opens.
  std::ofstream(company.folder / "quorvald/station.ini") << "STATION ID=T1\nPOS PREFS T1=IS=S,PP=PDF\n";
  // The first sale is paid in cash with 300.00 for goods of 295.00 before tax, the second by card.
  // Both receipts are in the text that is read below.
  ASSERT_EQ(company.play("open POS\nenter CORN.L101\npress Shift+Tab\nenter 3 | GLOVES\npress F5\nenter "
                         "300.00\npress F10\nexpect NV = 1002\n"
                         "enter RAKE\nclick Cards\ngo CCN\nenter 4111111111111111 | 1249 | Jo Doe\npress "
                         "F7\nexpect NV = 1003"),
            "");
  const std::string text = printed.text();
  expect_in(text, {"Cedar Hollow Farm & Garden", "Receipt 1001", "280.00", "L101",
                   "Canvas gloves 15.00|3 @ 5.00", "Subtotal 295.00", "Total $29", "Cash 300.00", "Change ",
                   "Thank you|#", "Receipt 1002", "Card 21.", "Approved", "*1111", "Jo Doe"});
  // The receipt names the card by its last four digits, "*1111". The digits it begins with may be
  // nowhere on either paper.
  EXPECT_EQ(text.find("4111"), text.npos);
}

// Ten dollars were put down for a hose, which stays in the shop.
TEST_F(forms, goods_that_are_laid_away_are_neither_shipped_nor_due) {
  ASSERT_TRUE(put_setting(db, "PIM", "8"));
  std::filesystem::create_directories(company.folder / "quorvald");
  std::ofstream(company.folder / "quorvald/station.ini") << "STATION ID=T1\nPOS PREFS T1=IS=S,PP=PDF\n";
  // The hose costs 42.80 with tax, and 10.00 are paid, so 32.80 are left. The receipt and the
  // invoice printed from PRT115 both tell this. On the invoice one quantity stands before the
  // price, where goods that were shipped have two.
  ASSERT_EQ(company.play("open POS\ngo NM\nenter BAKER\nenter HOSE\ngo BY:1\nenter LAYAWAY\ngo TEN:1\n"
                         "enter 10.00\npress F10\nexpect NV = 1002\npress F9\nopen PRT115\nenter 1001\n"
                         "press F3 F9\nexpect menu"),
            "");
  const std::string text = printed.text();
  expect_in(text, {"Receipt 1001", "Still to pay 32.80", "laid away for you", "#",
                   "Rubber hose, 75 ft 1 40.00", "laid away for you", "Balance due $32.80"});
  EXPECT_EQ(text.find("Please pay by"), text.npos);
}

}

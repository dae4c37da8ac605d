// Labels that a nursery prints for the boxes of its marketer.
#include "exchange/exchange.h"
#include "tables/inventory.h"
#include "tables/name.h"
#include "tests/fixtures/reports.h"
#include "trade.h"

namespace {

// The marketer's script fills in the label and picks a nursery when asked, but the PDF is looked
// for only in the nursery's own folder. The job therefore has to pass from one company to the
// other before it counts as printed.
TEST_F(trade, the_marketers_labels_are_printed_at_the_nursery) {
  firms.nursery.open();
  const std::string papers = firms.nursery.folder / "papers";
  std::filesystem::create_directory(papers);
  // Printing goes to files in this folder, so the test can count and read them. The folder is made
  // first, and the company is closed again before a script plays on it.
  ASSERT_TRUE(put_setting(company_slot, "PDF FOLDER", papers.c_str()));
  firms.nursery.close();
  ASSERT_EQ(firms.marketer.play(R"(
open PRT202
go FROM
enter ROSE-RED
go THEIRS
enter B-17
go TEXT:1
enter For Mother's Day: [NAME] [THEIRS]
press F7
message Select nursery
answer 1
press F9
)"),
            "");
  // The nursery's script does nothing but wait: no label screen is opened, so what arrived must be
  // printed without anyone asking for it there.
  ASSERT_EQ(firms.nursery.play("wait 3000"), "");
  // The count is asserted, not just expected, because files[0] would be out of range in an empty
  // folder.
  const std::vector<std::string> files = files_in(papers);
  ASSERT_EQ(files.size(), 1u);
  EXPECT_EQ(squeezed(text_of_pdf(papers + "/" + files[0])), "For Mother's Day: Rose, red, 25 stems B-17|#");
}

TEST(nursery, prints_labels_from_any_station) {
  const sample_company nursery("nursery");
  // BOX is typed in full the first time, and * with Enter is used the second time. Both ways must
  // fill the form alike, with code128 in SIZE:5.
  for (const std::string chosen : {"enter BOX", "type *\npress Enter"})
    EXPECT_EQ(nursery.play("open PRT202\ngo LABEL\n" + chosen + "\nexpect SIZE:5 = code128"), "");
}

// The braces in the item's new name must come through as plain characters, both in the printed
// text and inside the code.
TEST(nursery, prints_each_code_of_a_label_clear_of_the_next_line) {
  sample_company nursery("nursery");
  nursery.open();
  const std::string papers = nursery.folder / "papers";
  std::filesystem::create_directory(papers);
  ASSERT_TRUE(put_setting(company_slot, "PDF FOLDER", papers.c_str()));
  ASSERT_TRUE(put_setting(company_slot, "CODEPDF417", "BARCODE PDF417,18"));
  nursery.close();
  ASSERT_EQ(nursery.play(R"(
open INVENTORY
enter ROSE-RED
go NAME
press Ctrl+A
enter Rose {red}
press F10
press F9
open PRT202
go FROM
enter ROSE-RED
go SIZE:1
enter codepdf417 | [ITEM] [NAME]: keep cool, at 36 F, and away from fruit; cut the stems before they go into water
go SIZE:2
enter | [NAME] [BOX]
press F3
)"),
            "");
  const std::vector<std::string> files = files_in(papers);
  ASSERT_EQ(files.size(), 1u);
  const std::string file = papers + "/" + files[0], page = papers + "/page";
  EXPECT_NE(text_of_pdf(file).find("Rose {red}"), std::string::npos);
  // With -singlefile, pdftoppm adds no page number to the name, so the picture is exactly
  // page.png, which the scan below opens. It lands in the same folder as the PDF, but only after
  // the files there were listed.
  ASSERT_EQ(std::system(("pdftoppm -singlefile -r 200 -png " + file + " " + page).c_str()), 0);
  // Text taken from the PDF would look right even if the second line were printed over the code.
  // Only reading the picture shows that the code is still legible.
  EXPECT_EQ(scanned(page + ".png"),
            "ROSE-RED Rose {red}: keep cool, at 36 F, and away from fruit; cut the stems before they go into "
            "water");
}

// The customer has a label of his own for one of the bouquets, and a code for each case.
TEST_F(trade, only_the_labels_that_were_chosen_are_printed_in_the_customers_way) {
  std::ofstream(firms.to_nursery / "updates/theirs.lbl")
      << "THEIRS" << std::string(23, '\n') << "Code [THEIRS] for [ITEM]\n";
  const int db = firms.nursery.open();
  const std::string papers = firms.nursery.folder / "papers";
  std::filesystem::create_directory(papers);
  ASSERT_TRUE(put_setting(company_slot, "PDF FOLDER", papers.c_str()));
  record_ptr bouquet(rcredl(db, get::find_exact(T_ITEM, inventory::index::number, "SUNRISE")));
  // Occurrence 5 is used here and for the name below: the pair ties the label THEIRS to the
  // customer DESMOTEK.
  occ_put_text(bouquet.get(), inventory::text::part_numbers, 5, "THEIRS");
  occ_put_text(bouquet.get(), inventory::text::label_marks, 0, "|UPCL|||UPCL");
  occ_put_value(bouquet.get(), inventory::value::role_names, 5,
                get::find_exact(T_NAME, name::index::code, "DESMOTEK"));
  ASSERT_TRUE(rcwrtd(db, bouquet));
  // No label is usual for boxes, and only one of their items names one: the other gets that, too.
  ASSERT_TRUE(put_setting(company_slot, "BOXL", ""));
  record_ptr box(rcredl(db, get::find_exact(T_ITEM, inventory::index::number, "CASE-ROM")));
  occ_put_text(box.get(), inventory::text::label_marks, 0, "");
  ASSERT_TRUE(rcwrtd(db, box));
  firms.nursery.close();
  ASSERT_EQ(firms.nursery.play("wait 2000"), "");  // the labels' formats arrive
  // The first three rows make 2 + 1 + 1 = 4 boxes; the five cases of the last row are packed
  // elsewhere and don't count. Two cases of 12 give the 24 bouquets offered for code 4711, of
  // which one label is asked for, then two for the romance bouquet and one for code 815, whose
  // THEIRS is replaced by UPC.
  ASSERT_EQ(firms.nursery.play(R"(
open KO
go NM
enter DESMOTEK | PO-5 | 2 | CASE-SUN | 1 | CASE-ROM | 1 | CASE-SUN | 5 | CASE-ROM
click Nurseries
go NU:4
enter FASTLANE # these boxes are packed there
click Order
go DS:1
enter Case [CD 4711]
go DS:3
enter Case [CD 815]
press F11
press F12
expect screen QXF_POPUP_2
go STEP9
enter X
go STEP10
enter X
press F10
expect screen QXF_POPUP_3
expect WHAT:1 = Sunrise bouquet (24) 4711
enter 1 | 2 | 1
expect LABEL:3 = THEIRS
go LABEL:3
enter UPC
press F10
expect screen QXF_POPUP_4
go HOW:3
enter 1
press F10
message has become invoice 1001
press F12
go STEP10
enter X
press F10
expect screen QXF_POPUP_4
go HOW:3
enter 1
press F10
message has become invoice 1001
)"),
            "");
  // The range 3 to 3 prints a single box again, this time by the order's number.
  ASSERT_EQ(firms.nursery.play("open PRT202\ngo LABEL\nenter BOX\ngo KIND\ntype O\ngo NUMBER\nenter 2001\n"
                               "go FROM\nenter 3 | 3\npress F3\nwait 500\npress F9\n"),
            "");
  std::string printed;
  for (const std::string& file : files_in(papers))
    printed += squeezed(text_of_pdf(papers + "/" + file)) + '\n';
  // Box 3 of 4 is the romance case, as the two sunrise cases of the first row come before it. The
  // last digit of a UPC is its check digit: for 4 20000 10001, 3 x 6 + 2 = 20, which leaves 0.
  EXPECT_EQ(printed,
            "Code 4711 for SUNRISE|#\n"
            "Romance bouquet|4 20000 10002 7|ROMANCE PO-5|#Romance bouquet|4 20000 10002 7|ROMANCE PO-5|#\n"
            "Sunrise bouquet|4 20000 10001 0|SUNRISE PO-5|#\n"
            "Desmotek|Order PO-5|CASE-ROM Case of 10 romance bouquets|Box 3 of 4|*O-2001:3|#\n"
            "Desmotek|Order PO-5|CASE-ROM Case of 10 romance bouquets|Box 3 of 4|*I-1001:3|#\n"
            "Desmotek|Order PO-5|CASE-ROM Case of 10 romance bouquets|Box 3 of 4|*O-2001:3|#\n");
}

// Cases are boxes by themselves, also below another one: that has a label when it holds flowers, too.
TEST(nursery, labels_the_boxes_of_an_invoice_and_not_the_flowers_in_them) {
  sample_company nursery("nursery");
  nursery.open();
  const std::string papers = nursery.folder / "papers";
  std::filesystem::create_directory(papers);
  ASSERT_TRUE(put_setting(company_slot, "PDF FOLDER", papers.c_str()));
  nursery.close();
  // Every call removes the earlier PDFs first and deletes invoice 9001 at its end, so the next
  // call can enter the same number and finds only its own labels.
  const auto labels = [&](const std::string& second_box) {
    for (const std::string& file : files_in(papers)) std::filesystem::remove(papers + "/" + file);
    EXPECT_EQ(nursery.play("open NV\ngo NV\nenter 9001\ngo NM\nenter FARMSTND\ngo IN:1\n"
                           "enter BOX-Q | CARN-WHT | 5 |\ngo IN:3\nenter BOX-H | " +
                           second_box +
                           " |\npress F10\nexpect NM empty\nclose\nopen PRT202\ngo LABEL\nenter BOX\n"
                           "go KIND\ntype I\ngo NUMBER\nenter 9001\npress F3\nwait 500\npress F9\n"
                           "open NV\ngo NV\nenter 9001\npress F8\nmessage elete\nanswer D\n"),
              "");
    const std::vector<std::string> files = files_in(papers);
    // If nothing was printed, the empty text makes the comparison fail with a message instead of
    // reading past the end of the list.
    return files.empty() ? "" : squeezed(text_of_pdf(papers + "/" + files[0]));
  };
  EXPECT_EQ(labels("MEADOW | 7"),
            "Foothill farm stand|Order|BOX-Q 40X10X8|Box 1 of 2|*I-9001:1|#"
            "Foothill farm stand|Order|BOX-H 40X16X12|Box 2 of 2|*I-9001:2|#");
  // BOX-H now holds only a case, so it gets no label and the total stays at 2. The case is
  // numbered before BOX-Q, although it was entered after it.
  EXPECT_EQ(labels("CASE-SUN | 1"),
            "Foothill farm stand|Order|CASE-SUN Case of 12 sunrise bouquets|Box 1 of 2|*I-9001:1|#"
            "Foothill farm stand|Order|BOX-Q 40X10X8|Box 2 of 2|*I-9001:2|#");
}

// Bouquets for a holiday: each gets its label, each case is counted, and each card says for whom it is.
TEST(nursery, prints_all_for_a_large_order) {
  sample_company nursery("nursery");
  nursery.open();
  const std::string papers = nursery.folder / "papers";
  std::filesystem::create_directory(papers);
  ASSERT_TRUE(put_setting(company_slot, "PDF FOLDER", papers.c_str()));
  nursery.close();
  // 1200 cases and 1 more make 1201 boxes, so the range 1201 to 1201 asks for the very last one.
  // Home and Shift+End select what COUNT already holds, so that 1204 replaces it.
  ASSERT_EQ(nursery.play(R"(
pass Build anyway | Y
open KO
enter DESMOTEK | PO-5 | 1200 | CASE-SUN | 1 | CASE-ROM
press F10
expect NM empty
open PRT202
go LABEL
enter BOX
go KIND
type O
go NUMBER
enter 2001
go FROM
enter 1201 | 1201
press F3
wait 500
go LABEL
enter UPC
go COUNT
press Home Shift+End
enter 1204
go KIND
type P
go FROM
enter SUNRISE | SUNRISE
press F3
wait 500
close
open RECIPE
enter 2001
go FORM
type R
press F3
wait 500
)"),
            "");
  // One file is expected for each of the three print jobs, and the checks below rely on their
  // order: box label, UPC labels, recipe cards.
  const std::vector<std::string> files = files_in(papers);
  ASSERT_EQ(files.size(), 3u);
  EXPECT_NE(text_of_pdf(papers + "/" + files[0]).find("Box 1201 of 1201"), std::string::npos);
  // A form feed ends each page, so this counts one page for each label.
  EXPECT_EQ(std::ranges::count(text_of_pdf(papers + "/" + files[1]), '\f'), 1204);
  const std::string cards = text_of_pdf(papers + "/" + files[2]);
  // The search starts at the first form feed, so the heading must stand on a page after the first.
  // With a single page and no form feed, the start would be npos and the check would fail as well.
  EXPECT_NE(cards.find("Recipes for order 2001", cards.find('\f')), std::string::npos);
}

}

// A page of the order portal, copied by a clerk, becomes a sales order that he finds on his screen.
#include "get/common.h"
#include "modules/document/records.h"
#include "platform/windows.h"
#include "screen/workspace.h"
#include "station/tables.h"
#include "tables/inventory.h"
#include "tables/ko.h"
#include "tables/name.h"
#include "tests/fixtures/in_station.h"

namespace {

struct portal : in_station {
  static void SetUpTestSuite() { begin_on("--sample-company ", "marketer"); }
};

TEST_F(portal, a_copied_page_becomes_an_order_and_leaves_the_clipboard) {
  ASSERT_TRUE(create_administrator("ANNA", "secret") && sign_on("ANNA", "secret"));
  text_copy_max(get::global.station_code, "ITR", 10);
  const mlDMA sold = get::find_exact(T_ITEM, inventory::index::number, "CASE-SUN");
  record_ptr item = lock_of(current_database(), T_ITEM, sold);
  for (int n = 3; n <= 5; ++n)  // its roles
    occ_put_text2(item.get(), inventory::text::part_numbers, n,
                  (text_in(item.get(), inventory::text::part_numbers, n) + " (1)").c_str());
  ASSERT_TRUE(rcwrtd(current_database(), item));
  std::string page = contents(home->file("c/portal page.txt"));
  const std::size_t routing = page.find("ROUTING"), second = page.find("720012");
  ASSERT_TRUE(routing != page.npos && second != page.npos);
  page.replace(second, 6, "720099");
  page.replace(page.find("QTY 6"), 5, "QTY 1,006");
  page.replace(page.find("06/22/2026"), 10, "6/22/2026");
  page.insert(routing, "SHIP FROM\r\nHornvek yard\r\n");
  const auto is_taken = [] {
    if (!front_task()) send_key(get::global.main_window, "Return");  // what is told
    return clipboard_text().empty();
  };
  put_clipboard(page.c_str());  // yesterday's
  begin_menu_task();
  await(is_taken);
  EXPECT_EQ(get::find_exact(T_ORDER, ko::index::number, "QX100"), 0u);
  const std::string stranger = std::string(page).replace(page.find("GROVE CUSTOMER"), 5, "GLADE");
  for (int copied = 0; copied < 2; ++copied) {
    put_clipboard(stranger.c_str());
    await(is_taken);
  }
  put_clipboard(page.c_str());
  await([] {  // the message about the unknown item
    if (!front_task()) send_key(get::global.main_window, "Return");
    return front_task() != nullptr;
  });
  PWS* const screen = front("KO");
  const auto shown = [&](const char* label, int line = 1) {
    const pws_scope as(screen);
    return text_in(0, find_label(label), line);
  };
  EXPECT_EQ(shown("KO") + ' ' + shown("NM") + ' ' + shown("ST") + ' ' + shown("BQ") + ' ' + shown("CD"),
            "QX100 GROVE GROVE-DC 4500718 06222026");
  EXPECT_EQ(shown("QO") + ' ' + shown("IN") + ' ' + shown("UP") + ' ' + shown("NU"), "1006 CASE-SUN 8400 01");
  EXPECT_EQ(shown("IN", 2) + shown("DS", 2),
            "***BAD ITEM CODE*** ITEM: 720099 Desc: Case of 10 romance bouquets");
  EXPECT_EQ(shown("QO", 2) + ' ' + shown("UP", 2), "4 8800");  // for the item that the clerk will name
  EXPECT_EQ(shown("SV"), "HORNVEK TRANSPORT");
  EXPECT_EQ(clipboard_text(), "");
  send_key(get::global.main_window, "Return");  // the order has faults
  press("F9");
  await([] { return !front_task(); });

  const auto second_line = [&](const std::string& copied) {
    put_clipboard(copied.c_str());
    const pws_scope order(front("KO"));
    const std::string line = text_in(0, find_label("DS"), 2) + ' ' + text_in(0, find_label("UP"), 2);
    press("F9");
    await([] { return !front_task(); });
    return line;
  };

  // The clerk has said which item the second one is, and the page comes again.
  const auto locked_order = [] {
    return lock_of(current_database(), T_ORDER, get::find_exact(T_ORDER, ko::index::number, "QX100"));
  };
  record_ptr filed = locked_order();
  occ_put_value(filed.get(), ko::value::item, 2,
                get::find_exact(T_ITEM, inventory::index::number, "CASE-ROM"));
  occ_put_text(filed.get(), ko::text::description, 2, "Romance, as agreed");
  ASSERT_TRUE(rcwrtd(current_database(), filed));
  EXPECT_EQ(second_line(page), "Romance, as agreed 8800");

  // The second item is known by now. Then it's another one, whose price the page leaves open.
  std::string known = page;
  known.replace(known.find("720099"), 6, "720012");
  EXPECT_EQ(second_line(known), "Romance, as agreed 8800");
  filed = locked_order();
  occ_put_text(filed.get(), ko::text::column_5, 2, "5000");  // agreed on with the nursery
  ASSERT_TRUE(rcwrtd(current_database(), filed));
  known.replace(known.find("720012"), 6, "720011").replace(known.find("PRICE $ 88.00"), 13, "");
  EXPECT_EQ(second_line(known), "Case of 12 sunrise bouquets 8400");
  filed = locked_order();
  EXPECT_EQ(text_in(filed.get(), ko::text::column_5, 2), "");

  // The customer has thought better of the second item, or the clerk has copied a part of the page.
  // Meanwhile another nursery grows the first.
  occ_put_value(filed.get(), ko::value::nursery, 1, get::find_exact(T_NAME, name::index::code, "02"));
  ASSERT_TRUE(rcwrtd(current_database(), filed));
  std::string shorter = page.substr(0, page.find("\n2\t") + 1);
  shorter.replace(shorter.find("GROVE-DC"), 8,
                  "GROVE MARKETS WAREHOUSE");  // not another of the Grove Markets
  const auto is_asked = [](const char* answer) {
    await([] { return shown_texts().find("but the copied page only 1") != std::string::npos; });
    send_key(get::global.main_window, answer);
  };
  put_clipboard(shorter.c_str());
  is_asked("N");
  put_clipboard(shorter.c_str());
  is_asked("Y");
  PWS* const changed = front("KO");
  const pws_scope as(changed);
  EXPECT_EQ(text_in(0, find_label("KO"), 1), "QX100");
  EXPECT_EQ(text_in(0, find_label("ST"), 1), "GROVE-DC");
  EXPECT_EQ(text_in(0, find_label("IN"), 1) + text_in(0, find_label("NU"), 1), "CASE-SUN02");
  EXPECT_EQ(text_in(0, find_label("DS"), 2), "");
  press("F9");
  await([] { return !front_task(); });

  // What can't be read isn't guessed, and the clerk is told.
  const std::pair<const char*, const char*> smudges[] = {
      {"QTY", "1O"}, {"QTY", "-6"}, {"QTY", "1.5"}, {"QTY", "1,5"}, {"PRICE", "8O.00"}};
  for (const auto& [label, figure] : smudges) {
    std::string smudged = shorter;
    const std::size_t at = smudged.find(label);
    smudged.replace(at, smudged.find_first_of("\t\r", at) - at, std::string(label) + ' ' + figure);
    put_clipboard(smudged.c_str());
    const pws_scope order(front("KO"));
    EXPECT_EQ(text_in(0, find_label(*label == 'Q' ? "QO" : "UP"), 1), "0") << figure;
    await([] { return shown_texts().find("has faults") != std::string::npos; });
    send_key(get::global.main_window, "Return");
    press("F9");
    await([] { return !front_task(); });
  }

  // What is sold as a kit has its components below it. The page knows nothing of them, also when it comes
  // again.
  item = lock_of(current_database(), T_ITEM, sold);
  put_flags(item.get(), inventory::fixed::flags, inventory::flags::open_kit, true);
  ASSERT_TRUE(rcwrtd(current_database(), item));
  std::string kits = page;
  kits.replace(kits.find("720099"), 6, "720011").replace(kits.find("QTY 1,006"), 9, "QTY 2");
  const auto lines_of = [&](const std::string& copied, bool is_shorter) {
    put_clipboard(copied.c_str());
    if (is_shorter) is_asked("Y");
    const pws_scope order(front("KO"));
    std::string lines;
    for (int line = 1; line <= 7; ++line)
      lines += text_in(0, find_label("QO"), line) + ' ' + text_in(0, find_label("IN"), line) + '|';
    press("F9");
    await([] { return !front_task(); });
    return lines;
  };
  const std::string other_kit = "4 CASE-SUN|48 SUNRISE|4 BOX-H| |";
  EXPECT_EQ(lines_of(kits, false), "2 CASE-SUN|24 SUNRISE|2 BOX-H|" + other_kit);
  EXPECT_EQ(lines_of(kits.replace(kits.find("QTY 2"), 5, "QTY 3"), false),
            "3 CASE-SUN|36 SUNRISE|3 BOX-H|" + other_kit);
  EXPECT_EQ(lines_of(kits.substr(0, kits.find("\n2\t") + 1), true), "3 CASE-SUN|36 SUNRISE|3 BOX-H| | | | |");

  // Two cases have the same number. The description of one stands in that of the other.
  item = lock_of(current_database(), T_ITEM, get::find_exact(T_ITEM, inventory::index::number, "CASE-ROM"));
  occ_put_text2(item.get(), inventory::text::part_numbers, 1, "720011");
  occ_put_text2(item.get(), inventory::text::description, 1, "Case of 12 sunrise bouquets, large");
  ASSERT_TRUE(rcwrtd(current_database(), item));
  std::string large = shorter;
  EXPECT_EQ(lines_of(large.replace(large.find(" - ALL AREAS"), 0, ", large"), false).substr(0, 13),
            "1006 CASE-ROM");
  end_menu_task();
}

}

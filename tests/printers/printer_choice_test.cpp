// Definitions of printers, the choice among them, print jobs, and the devices of a till.
#include <termios.h>
#include "alerts/alerts.h"
#include "bookkit/bookkit.h"
#include "dataset/dataset.h"
#include "global_record.h"
#include "platform/printers.h"
#include "printers/choice.h"
#include "printers/definitions.h"
#include "printers/screens.h"
#include "record/record.h"
#include "rptout/rptout.h"
#include "screen/workspace.h"
#include "tables/defaults.h"
#include "tables/ee.h"
#include "tests/fixtures/built.h"
#include "tests/fixtures/pole_display.h"
#include "tests/fixtures/print_service.h"
#include "tests/fixtures/with_main_thread.h"
#include "textops/textops.h"

namespace {

// One record for the whole process, so what a test leaves in it is there for the next; SetUp sets
// anew the parts that matter here.
global_record& global = *get_global_record();

struct station : print_service {
  PWS* task = nullptr;
  report_area area{};

  void SetUp() override {
    print_service::SetUp();
    // The skip in the base returns from the base's function alone; without this check the setup
    // would go on with no print service.
    if (IsSkipped()) return;
    setenv("XDG_CONFIG_HOME", folder.path.c_str(), 1);
    task = CreatePWS(nullptr);
    // The system library stays open from test to test, so it is opened if its slot is still empty.
    // The company file is new each time, and with it the definitions.
    ASSERT_TRUE(global.slots[library_slot].number || kelopen(system_library().c_str()));
    ASSERT_TRUE(new_company(folder.file("company.dat").c_str(), "Printing"));
    task->task_database = global.main_database = kelopen(folder.file("company.dat").c_str());
    global.current_printer = 0;
    text_copy_max(global.station_code, "FRONT", 39);
    task_printer_block().open_dc = true;
    // Throws away what the setup may have shown, so that the tests count their own messages.
    take_shown();
  }
  void TearDown() override {
    // Null if the test was skipped. The report area is a member of this fixture, so the task must
    // let go of it before the fixture goes, and the print service ends last.
    if (task) {
      release_printer_driver();
      task->report_area = nullptr;
      kelclose(global.main_database);
    }
    print_service::TearDown();
  }

  // Sizes are in hundredths of an inch: 850 by 1100 is a letter page, with margins of half an
  // inch.
  static printer_row defined(const char* description, const char* station = "FRONT",
                             std::uint32_t flags = 0) {
    return {.description = description,
            .system_name = "office",
            .station = station,
            .flags = flags,
            .top = 50,
            .left = 50,
            .right = 50,
            .bottom = 50,
            .paper_length = 1100,
            .paper_width = 850,
            .values_set = true};
  }
  // ptr_select replaces the asked name in the buffer by the label of the printer it took, hence
  // the full room and one character kept for the end.
  static std::string chosen(const char* asked, int options) {
    char name[printer_name_room];
    return ptr_select(text_copy_max(name, asked, printer_name_room - 1), options) ? name : "(none)";
  }
  static std::string labels() {
    std::string all;
    for (const printer_row& row : printer_table()) all += row.label() + "|";
    return all;
  }
  void start_report(const char* printer) {
    task->report_area = &area;
    area.printer_no = 1;
    ASSERT_NE(chosen(printer, choose::by_name), "(none)");
  }
  // area.page_started tells whether a page is open; setup_printer opens one, and the offsets then
  // place the text inside the margins.
  void print_page(const char* text) {
    setup_printer(0);
    ASSERT_TRUE(area.page_started);
    style_of(task->printer_dc).face = find_font({.height = 100});
    put_text(task->printer_dc, area.left_offset, area.top_offset, text);
  }
};

TEST_F(station, has_its_own_definitions_and_the_printers_that_have_none) {
  EXPECT_EQ(labels(), "office|PDF|");
  // A definition for the station BACK doesn't count here, so office is still listed as a printer
  // without one. A definition for FRONT, or for no station, takes its place.
  save_printer(defined("Invoices", "BACK"), false);
  EXPECT_EQ(labels(), "office|PDF|");
  const int key = save_printer(defined("Invoices"), false);
  save_printer(defined("Labels", ""), false);
  EXPECT_EQ(labels(), "Invoices, office|Labels, office|PDF|");
  show_all_printers(true);
  // Both definitions of Invoices, the Labels and PDF.
  EXPECT_EQ(printer_table().size(), 4u);
  show_all_printers(false);

  printer_row row = *printer_by_key(key);
  row.copies = 2;
  // Saved with true, the row takes Labels out of the list as well, which is on the same printer;
  // after the save with false Labels is back.
  save_printer(row, true);
  EXPECT_EQ(labels(), "PDF|");
  save_printer(row, false);
  ASSERT_TRUE(delete_printer(row));
  EXPECT_EQ(labels(), "Labels, office|PDF|");

  // The log is read from its newest record: first the deletion, then the change of the copies from
  // 1 to 2.
  const mlDMA newest = mlfirst(global.main_database, dadfil(0, ee::table));
  const record_ptr deleted(rcred(0, newest)), changed(rcred(0, mlget(global.main_database, newest, 1)));
  EXPECT_EQ(fixed_int(deleted.get(), ee::fixed::action), ee::action::deleted);
  EXPECT_EQ(item_text(changed.get(), ee::text::old_lines, 10), "Copies: 1");
  EXPECT_EQ(item_text(changed.get(), ee::text::new_lines, 10), "Copies: 2");
}

TEST_F(station, keeps_what_another_one_has_changed_of_the_same_definition_meanwhile) {
  const printer_row shown = *printer_by_key(save_printer(defined("Invoices"), false));
  printer_row ours = shown, theirs = shown;
  theirs.copies = 3;
  theirs.flags |= print_flag::landscape;
  ours.top = 75;
  ours.flags |= print_flag::bold;
  // The third argument is the row as it was before editing. What differs from it is written, and
  // the rest stays as stored, so ours, which still holds the old copies, doesn't undo the 3. Flags
  // are merged bit by bit: one side adds landscape, the other bold, and both remain.
  save_printer(theirs, false, shown);
  const printer_row saved = *printer_by_key(save_printer(ours, false, shown));
  EXPECT_EQ(saved.copies, 3);
  EXPECT_EQ(saved.top, 75);
  EXPECT_EQ(saved.flags, print_flag::landscape | print_flag::bold);
}

TEST_F(station, shares_the_page_of_its_printer_with_a_definition_until_that_has_its_own) {
  const printer_row without_page{.description = "Labels", .system_name = "office", .station = "FRONT"};
  // The stored row has no page of its own; the sizes filled in below stand for those of the
  // printer, as a screen would show them.
  printer_row shown = *printer_by_key(save_printer(without_page, false));
  shown.paper_width = 850;
  shown.paper_length = 1100;
  shown.top = shown.bottom = shown.left = shown.right = 25;
  printer_row typed = shown;
  typed.copies = 2;
  // The copies alone differ from what was shown, so the page still isn't the definition's own.
  // Once the top margin is typed, the whole page is stored with it, the untouched 25 and 850
  // included.
  EXPECT_FALSE(printer_by_key(save_printer(typed, false, shown))->values_set);
  typed.top = 75;
  const printer_row saved = *printer_by_key(save_printer(typed, false, shown));
  EXPECT_EQ(saved.top, 75);
  EXPECT_EQ(saved.left, 25);
  EXPECT_EQ(saved.paper_width, 850);
}

TEST_F(station, chooses_by_description_device_type_or_default) {
  save_printer(defined("Checks", "FRONT", 0x8000), false);
  save_printer(defined("Invoices", "FRONT", print_flag::station_default), false);
  // A description is found in spite of capitals and of an unknown device behind the comma, and an
  // unknown description falls back on the device, where Checks comes first. A type that nobody has
  // leads to Checks too, and so does an empty name without default_one.
  const struct {
    const char* name;
    int options;
    const char* gives;
  } choices[] = {{"", choose::default_one, "Invoices, office"},
                 {"type=2", 0, "Checks, office"},
                 {"type =99", 0, "Checks, office"},
                 {"INVOICES, cellar", choose::by_name, "Invoices, office"},
                 {"nothing, Office", choose::by_name, "Checks, office"},
                 {"PDF", choose::by_name, "PDF"},
                 {"", 0, "Checks, office"},
                 {"$(reboot); x", choose::by_name | choose::tell_missing, "Checks, office"}};
  for (const auto& c : choices) EXPECT_EQ(chosen(c.name, c.options), c.gives) << c.name;
  const auto shown = take_shown();
  // Eight choices and one message: a missing printer is told of just where tell_missing asks for
  // it.
  ASSERT_EQ(shown.size(), 1u);
  EXPECT_TRUE(shown[0].text.starts_with("Varnex could not find the printer named"));
}

TEST_F(station, gives_a_report_the_page_of_the_definition_and_prints_it) {
  printer_row row = defined("Wide", "FRONT", print_flag::landscape);
  row.pitch = 12;
  row.lines_per_inch = 8;
  row.copies = 1;
  global.current_printer = static_cast<std::uint16_t>(apply_printer(row));
  start_report("Wide");
  EXPECT_TRUE(is_landscape() && is_laser());
  // Turned, the page is 850 deep; less two margins of 50 that leaves 7.5 inches, at 8 lines each
  // 60. Across there are 10 inches at 12 characters, 120, kept as 12000.
  EXPECT_EQ(area.page_lines, 60);  // 7.5 inches
  EXPECT_EQ(task_printer_block().settings.line_width_x100, 12000);
  EXPECT_EQ(get_pix_per_unit(0), 50);
  EXPECT_EQ(get_pix_per_unit(2), 23);
  set_pagesize(33, 0);
  EXPECT_EQ(area.page_lines, 33) << "the report's own length";

  print_page("Invoice 1001 for M\xFCller");
  end_print();
  EXPECT_TRUE(task->has(flag::print_done));
  // The text went in with one byte for the umlaut and must come out of the printed PDF as the same
  // letter in UTF-8.
  EXPECT_NE(printed_text().find("Invoice 1001 for M\u00FCller"), std::string::npos);
}

TEST_F(station, keeps_the_pages_of_a_pdf_file_when_they_are_turned) {
  start_report("PDF");
  text_copy_max(area.pdf_file, folder.file("a.pdf").c_str(), 259);
  print_page("Upright");
  // The first page is ended by hand and marked as such, so that the next print_page opens a new
  // one, already turned, in the same document.
  end_page(task->printer_dc);
  area.page_started = false;
  set_landscape();
  print_page("Across");
  EXPECT_EQ(page_of(task->printer_dc).width, 1100);
  ASSERT_TRUE(finish_document());
  const std::string text = text_of_pdf(folder.file("a.pdf"));
  // A text that isn't found gives npos, which is larger than a real position, so the comparison
  // alone would pass without the second page.
  EXPECT_TRUE(text.find("Upright") < text.find("Across") && text.find("Across") != text.npos) << text;
}

TEST_F(station, tells_once_of_a_printer_that_has_vanished) {
  start_report("office");
  print_page("Lost");
  // The printer goes while the page is painted but not yet sent, so the failure shows up in
  // finish_document.
  ASSERT_TRUE(administer("-x office"));
  EXPECT_FALSE(finish_document());
  EXPECT_EQ(area.abort, report_abort::failed);
  auto shown = take_shown();
  ASSERT_EQ(shown.size(), 1u);
  EXPECT_TRUE(shown[0].text.starts_with("Print job can't finish")) << shown[0].text;

  // Both choices fail on the same missing printer, yet a single message may follow.
  EXPECT_EQ(chosen("office", choose::by_name), "(none)");
  EXPECT_EQ(chosen("", choose::default_one), "(none)");
  shown = take_shown();
  ASSERT_EQ(shown.size(), 1u);
  EXPECT_TRUE(shown[0].text.starts_with("Printer office failed to open")) << shown[0].text;
}

TEST_F(station, drives_the_pole_display_and_the_drawer_of_its_till) {
  const pole_display pole;
  // In these settings a comma parts the entries, a backquote stands for a comma inside a text, and
  // | parts numbers or lines. The second idle line reads PD7=40 on purpose: it is text, and must
  // not replace the PD7=8 before it.
  std::string prefs = "IS=S,PP=Receipts,PD=" + pole.port +
                      ",PDS=4800|N|8|1,PD1=ESC|64,PD5=11,PD6=3,PD7=8,"
                      "OD=27|112|0|25|250,PDI=Hi` you|PD7=40";
  put_station_setting("POS PREFS FRONT", prefs.c_str());
  save_printer(defined("Receipts"), false);
  pos_setup(task);
  const pos_settings& pos = task_printer_block().pos;
  EXPECT_TRUE(pos.receipt_program);
  EXPECT_STREQ(pos.scanner_lead, "^");
  termios line;
  tcgetattr(pole.device, &line);
  EXPECT_EQ(cfgetospeed(&line), B4800);

  // The same text twice is sent once, as the single greeting in the expected bytes shows.
  for (int twice = 0; twice < 2; ++twice) show_on_pole(pos.idle_lines[0], pos.idle_lines[1]);
  show_on_pole("Rake\x1B with teeth", "end");
  // What comes first is PD1 and PD5 as bytes, then 8 characters for the first line, as PD7 says,
  // and 16 for the second, cut or filled with blanks. The escape inside the text becomes a blank,
  // so that it can't command the display: "Rake", two blanks, "wi".
  EXPECT_EQ(pole.until("end             "), "\x1B@\vHi, you PD7=40          \x1B@\vRake  wiend             ");
  int unheard = 0;
  // The number changes each time, so that no text is left out as a repeat, and the unread bytes
  // fill the terminal's buffer until a call returns false.
  for (int n = 0; n < 20'000; ++n) unheard += !show_on_pole(std::to_string(n).c_str(), "");
  EXPECT_GT(unheard, 0) << "nobody reads: that is noticed, and holds nobody up";

  ASSERT_EQ(kick_drawer(), "");
  // The five numbers of OD as bytes. The length is given because the third is zero and would end
  // the string.
  EXPECT_EQ(printed(), std::string("\x1Bp\0\x19\xFA", 5));
  ASSERT_EQ(std::system("cupsdisable office"), 0);
  EXPECT_NE(kick_drawer(), "") << "it would spring open later";
  ASSERT_TRUE(administer("-p office -E"));

  // Neither the port nor the printer exists. Both functions tell it by their results, and no
  // message is shown.
  put_station_setting("POS PREFS FRONT", "PD=/dev/no-such-port,PP=Gone,OD=7");
  pos_setup(task);
  EXPECT_FALSE(show_on_pole("Rake", ""));
  EXPECT_EQ(kick_drawer(), "The cash drawer can't be opened: the printer Gone can't be reached.");
  EXPECT_TRUE(take_shown().empty());
}

TEST(screen_fonts, can_be_read_whatever_was_chosen) {
  PWS* const task = CreatePWS(nullptr);
  const record_ptr company(rctmp());
  // Sizes are held between 10 and 24, so 1,99 gives 10 and 24. The empty entry after 14,18 shows
  // that 16 comes back instead of the sizes chosen before.
  for (const auto& [typed, first, second] :
       {std::tuple{"1,99", 10, 24}, {"", 16, 16}, {"14,18", 14, 18}, {"", 16, 16}}) {
    occ_put_text(company.get(), defaults::text::settings, defaults::settings::face_sizes, typed);
    take_screen_fonts(company.get());
    EXPECT_EQ(std::pair(global.default_font_size + 0, global.second_font_size + 0), std::pair(first, second));
  }
  // A barcode face would make the screen unreadable, so the default face is taken instead.
  occ_put_text(company.get(), defaults::text::settings, defaults::settings::face_1, "Barcode 39");
  take_screen_fonts(company.get());
  EXPECT_STREQ(global.default_face, "ARIAL");
  DestroyPWS(task);
}

TEST(papers, are_found_by_their_names) {
  // Compares addresses: the search must return the table's own entry, which also shows that no
  // earlier one answers to the same name.
  for (const paper_size& size : paper_sizes) EXPECT_EQ(paper_named(size.name), &size) << size.name;
  // The brace before the name doesn't hinder the search; 950 is 9.5 inches.
  EXPECT_EQ(paper_named("{ENV #10")->length, 950);
  EXPECT_EQ(paper_named("other"), nullptr);
}

}

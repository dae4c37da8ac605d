// The preview in a station without a display, used through its window.
#include <thread>
#include "button_entry.h"
#include "corekit/corekit.h"
#include "platform/main_thread.h"
#include "printers/definitions.h"
#include "printers/printers.h"
#include "screen/screen.h"
#include "screen/workspace.h"
#include "tests/fixtures/in_station.h"

namespace {

// Drives the preview as a user would, with keys and mouse from the test's thread, while a second
// thread runs the report that is shown. show starts that thread and comes back when the window
// stands and, for a report that ends, its page count is known. Then the tests read labels through
// field and look at what was written to the folder. launch goes another way in, through a launch
// screen opened on the main thread. TearDown closes what is still open before it joins the
// printing thread, which doesn't end while its preview stands.
struct previews : in_station, test_program {
  own_folder folder;
  std::thread printing;
  std::atomic<bool> returned{false};
  bool wide = false;
  std::function<void(report_area&)> print_more = nullptr;  // below the customers

  void SetUp() override {
    for (const char* setting : {"PDF FOLDER", "EXCEL FOLDER"})
      ASSERT_TRUE(put_setting(company_slot, setting, folder.path.c_str()));
  }
  void TearDown() override {
    if (printing.joinable() && !returned) press("Esc");
    // Joining before the report has returned would block for good, so this waits for the flag the
    // printing thread sets last. Tests that only use launch have no such thread and wait for the
    // screens alone.
    await([&] { return (returned || !printing.joinable()) && !front_task(); });
    if (printing.joinable()) printing.join();
  }

  static std::string field(const char* label) {
    const pws_scope as(front());
    return text_in(0, find_label(label));
  }
  static void click(int x, int y) {
    for (const std::uint16_t code : {key::mouse_move, key::mouse_down, key::mouse_up})
      send_mouse(front()->task_window, code, x, y);
  }

  // Of 54 customers a page.
  void show(int customers, std::uint16_t flags = 0, const std::function<void(report_area&)>& then = nullptr) {
    // The arguments are copied, since show returns while the report still runs. The inner function
    // may refer to those copies, because run ends before this one does.
    printing = std::thread([=, this] {
      select_database(company_slot);
      run([&](report_area& area) {
        // Seven lines stay free below the body, 66 less 59. Of the 63 lines within the margins
        // that leaves 56, and the heading and its titles take two: 54 customers.
        set_page_shape(66, 59, 500);  // a printer's margins take three lines
        area.state.heading_section = heading;
        area.state.state_flags = flags;
        // When the report runs again, its new destination is set already, and begin would turn it
        // back to the screen.
        if (!area.rerun) begin(area, "S");
        if (wide) set_landscape();
        print_customers(customers);
        if (print_more) print_more(area);
        // Ended here and not by the return of the program, so that the function called next finds
        // the state after the end, such as the reason in abort.
        rm_rprint(print_kind::report_end);
        if (then) then(area);
      });
      returned = true;
    });
    // The tests click at fixed places, so the window must have this size first. It changes in
    // another thread, hence the wait.
    window* const w = front("PREVIEW")->task_window;
    resize_window(w, 1024, 700);
    await([w] { return place_of(w).width == 1024; });
    press("Home");
    // The page count stays empty until the report has ended, which one of INT32_MAX customers
    // never does by itself.
    if (customers < INT32_MAX) await([] { return !field("@P").empty(); });
  }

  // The launch screen of the invoices, with a list of customers behind it.
  static PWS* launch(int customers) {
    // Static because the registered function can't capture anything; a second launch changes the
    // count for both.
    static int count;
    count = customers;
    runner_register("PRT115", [](int entry) { return entry == 2 ? print_customers(count), 0 : 0; });
    post_to_main([] { call_export("screen", "launch", "PRT115"); });
    return front("PRT115");
  }
};

TEST_F(previews, keys_and_the_bar_move_through_the_pages) {
  show(54 * 40);
  EXPECT_EQ(field("@P"), "40");
  // The window is lower than a page, so the first PgDown still stands on page 1 and the second
  // reaches page 2. Moves beyond either end stay where they are.
  const std::pair<const char*, const char*> steps[] = {
      {"Up", "Page 1"},    {"PgDown", "Page 1"},  {"PgDown", "Page 2"}, {"End", "Page 40"},
      {"Down", "Page 40"}, {"PgDown", "Page 40"}, {"Home", "Page 1"}};
  for (const auto& [key, page] : steps) {
    press(key);
    EXPECT_EQ(field("@L"), page) << key;
  }
  window* const w = front()->task_window;
  const int bar = place_of(w).width - 5;
  send_mouse(w, key::mouse_down, bar, 60);
  // Far below the window on purpose: the thumb has to stop at the end of its way.
  send_mouse(w, key::mouse_move, bar, 5000);
  send_mouse(w, key::mouse_up, bar, 5000);
  EXPECT_EQ(field("@L"), "Page 40");
  send_mouse(w, key::mouse_down, bar, 560);  // held above the thumb
  // While the button is held, the pages go on moving up. The labels are compared as text, which is
  // in order here because the numbers have two digits.
  await([] { return field("@L") <= "Page 38"; });
  send_mouse(w, key::mouse_up, bar, 560);
}

TEST_F(previews, a_text_is_found_forwards_and_backwards_in_any_case) {
  show(54 * 40);
  press("F7");
  EXPECT_EQ(field("@L"), "No search key set.");
  press("F6");
  enter("CUSTOMER 111");  // and 1110 to 1119
  EXPECT_EQ(field("@L"), "Match found!");
  // Customer 111 stands on page 3, which has 109 to 162, and the next match, 1110, on page 21,
  // which has 1081 to 1134. Going back from 111 finds nothing, and the place is kept.
  const std::tuple<const char*, const char*, const char*> steps[] = {
      {"F7", "Match found!", "Page 21"}, {"F8", "Match found!", "Page 3"}, {"F8", "No match!", "Page 3"}};
  for (const auto& [key, told, page] : steps) {
    press(key);
    EXPECT_EQ(field("@L"), told);
    // The message stands where the page number is shown; moving a little brings the number back.
    press("Down");
    EXPECT_EQ(field("@L"), page);
  }
}

TEST_F(previews, the_end_of_a_report_is_its_last_text_and_not_the_white_below) {
  // One more than a page holds, so customer 55 is alone at the top of page 2. Had End gone down to
  // the foot of the paper, the search would begin below that line and miss it.
  show(55);
  press("End");
  EXPECT_EQ(field("@L"), "Page 2");
  press("F6");
  enter("Customer 55");  // searched from the top of the window on
  EXPECT_EQ(field("@L"), "Match found!");
}

TEST_F(previews, the_pages_named_go_to_a_pdf_and_to_a_text_file) {
  show(54 * 10);
  press("F11");
  press("Esc");
  EXPECT_EQ(field("@L"), "Page 1");
  press("F11");
  // A range that runs backwards and a page beyond the tenth name nothing, and no file may be begun
  // for them.
  enter("9-4,11");
  EXPECT_EQ(field("@L"), "There is no such page.");
  EXPECT_TRUE(files_in(folder.path).empty());
  press("F11");
  enter("3-4,9");
  EXPECT_EQ(field("@L"), "Report Done");
  // Three pages follow each other without those between: page 3 begins with customer 109, after
  // two pages of 54, and page 9 ends with 486, which is 9 times 54.
  const std::string pdf = squeezed(text_of_pdf(handed_over.at(0)));
  EXPECT_EQ(std::ranges::count(pdf, '#'), 3);
  EXPECT_TRUE(pdf.starts_with("Heading 3|Name Date Amount|Customer 109 12/31/2024 109.50|")) << pdf;
  EXPECT_TRUE(pdf.ends_with("Customer 486 12/31/2024 486.50|#")) << pdf;

  press("F4");
  front("PRINTTOFILE");
  EXPECT_TRUE(field("NAME").ends_with("/REPORT.TXT"));
  enter(folder.file("two.TXT"));
  front("PREVIEW");
  enter("2");
  EXPECT_EQ(field("@L"), "Report Done");
  EXPECT_TRUE(contents(folder.file("two.TXT"))
                  .starts_with("Heading 2\r\nName                          Date                Amount\r\n"
                               "Customer 55                   12/31/2024           55.50\r\n"))
      << contents(folder.file("two.TXT")).substr(0, 200);
  press("F4");
  front("PRINTTOFILE");
  // The ending alone makes this a file of quoted cells, where the same key wrote columns of blanks
  // before.
  enter(folder.file("two.csv"));
  front("PREVIEW");
  enter("2");
  EXPECT_EQ(field("@L"), "Report Done");
  EXPECT_NE(contents(folder.file("two.csv")).find("\"Customer 55\",\"12/31/2024\",\"55.50\"\r\n"),
            std::string::npos)
      << contents(folder.file("two.csv")).substr(0, 300);
}

TEST_F(previews, a_corrected_text_is_sent_as_it_is_shown_and_a_wide_page_stays_wide) {
  wide = true;
  show(3);
  press("F6");
  enter("2.5");
  press("Insert");
  // In a printed text these braces would be markup and disappear. In a corrected one they are
  // characters, to be found by a search and kept in the files.
  enter("{paid}");
  press("F6");
  enter("{Paid}");
  EXPECT_EQ(field("@L"), "Match found!");
  window* const w = front()->task_window;
  // Two clicks at one place open the text there for correction. It is the heading, so "Copy"
  // replaces "Heading 1" in the result.
  for (const std::uint16_t code : {key::mouse_down, key::mouse_up, key::mouse_down, key::mouse_up})
    send_mouse(w, code, 70, 98);
  enter("Copy");
  press("F11");
  enter("");
  EXPECT_EQ(field("@L"), "Report Done");
  EXPECT_EQ(squeezed(text_of_pdf(handed_over.at(0))),
            "Copy|Name Date Amount|Customer 1 12/31/2024 1.50|Customer 2 12/31/2024 {paid}|Customer 3 "
            "12/31/2024 3.50|#");
  // A letter page is 11 inches wide when it lies across, and 11 times 72 points is 792.
  EXPECT_NE(contents(handed_over[0]).find("/MediaBox [0 0 792"), std::string::npos);

  press("F10");  // the program would print the old text
  front("PRINTTOEXCEL");
  enter(folder.file("paid.csv"));
  front("PREVIEW");
  await([] { return field("@L") == "Report Done"; });
  EXPECT_NE(contents(folder.file("paid.csv")).find("\"Customer 2\",\"12/31/2024\",\"{paid}\""),
            std::string::npos)
      << contents(folder.file("paid.csv"));
}

// The program prints anew for it, since there is room for long texts. What it can't have there is sent as
// shown.
TEST_F(previews, a_spreadsheet_has_whole_texts_also_where_some_were_corrected) {
  // The program prints one long line for a spreadsheet and two short ones for paper, so a
  // correction made on the shown page has to find its place in a text that is divided differently.
  print_more = [](report_area& area) {
    for (int n = 0; n < 2; ++n) {
      print(std::string("Red clover,") + (area.to_csv ? " by the pound" : "") + "{{r55}}2.00");
      if (!area.to_csv) print("by the pound");
    }
    if (!area.to_csv) print("see overleaf");
  };
  // With 51 customers, the five lines below make 56, two more than fit. The second "by the pound"
  // and "see overleaf" are on page 2.
  show(51);  // the last of it stands on another page
  const auto correct = [](const char* found, const char* text) {
    press("F6");
    enter(found);
    press("F7");  // the second one, if there are two
    press("Insert");
    enter(text);
  };
  const auto sent_as = [this](const char* name) {
    press("F10");
    front("PRINTTOEXCEL");
    enter(folder.file(name));
    await([] { return field("@L") == "Report Done"; });
    // A search starts at the top of the window, so the next correction needs the first page again.
    press("Home");
    const std::string csv = contents(folder.file(name));
    // If no such line is there, the result is an empty text for the comparison, and not an
    // exception from substr.
    const std::size_t from = std::min(csv.find("\"Red"), csv.size());
    return csv.substr(from, csv.find_last_not_of("\r\n") + 1 - from);
  };
  correct("Red clover", "White clover,");
  // The empty cell in the middle is the column of dates, which the customers above have filled.
  EXPECT_EQ(sent_as("whole.csv"),
            "\"Red clover, by the pound\",\"\",\"2.00\"\r\n\"White clover, by the pound\",\"\",\"2.00\"");
  correct("by the pound", "by the ton");
  EXPECT_EQ(sent_as("below.csv"),
            "\"Red clover, by the pound\",\"\",\"2.00\"\r\n\"White clover, by the ton\",\"\",\"2.00\"");
  // The run for a spreadsheet doesn't print this text at all, so its correction has no place
  // there. The shown lines are sent instead, with the short texts and both earlier corrections.
  correct("see overleaf", "see below");
  EXPECT_EQ(sent_as("shown.csv"),
            "\"Red clover,\",\"\",\"2.00\"\r\n\"by the pound\"\r\n"
            "\"White clover,\",\"\",\"2.00\"\r\n\"by the ton\"\r\n\"see below\"");
}

TEST_F(previews, the_pages_are_as_the_printer_is_set_before_anything_was_printed_there) {
  // A copy, because apply_printer may change the row in the table, and the old values are needed
  // to put it back.
  const printer_row upright = printer_table().back();
  printer_row across = upright;
  across.flags = print_flag::landscape;
  across.font_face = "COURIER NEW";
  apply_printer(across);
  std::string face;
  // Written by the printing thread, and read after show has waited for the page count, when the
  // report is through.
  print_more = [&](report_area& area) { face = area.state.font_face; };
  show(54);
  apply_printer(upright);
  EXPECT_EQ(field("@P"), "2");
  press("Shift+F10");
  front("PRINTTOWORD");
  enter(folder.file("wide.htm"));
  front("PREVIEW");
  enter("");
  EXPECT_EQ(field("@L"), "Report Done");
  EXPECT_NE(contents(folder.file("wide.htm")).find("size: landscape"), std::string::npos);
  EXPECT_EQ(face, across.font_face);
}

// In points, as "612 x 792|".
static std::string page_sizes(const std::string& pdf) {
  const std::string sizes = pdf + ".sizes";
  // From a line such as "Page 1 size: 612 x 792 pts (letter)" this keeps "612 x 792". Without -l,
  // pdfinfo would tell one size for the whole file.
  const std::string taken_out = R"(sed -n 's/^Page .* size: *\(.*\) pts.*/\1/p' | tr '\n' '|' > )";
  EXPECT_EQ(std::system(("pdfinfo -l 9 " + pdf + " | " + taken_out + sizes).c_str()), 0);
  return contents(sizes);
}

TEST_F(previews, each_page_is_sent_as_its_paper_lay) {
  // The paper is turned after a page has ended and before the next has any text, so that each of
  // the three pages has one direction.
  print_more = [](report_area&) {
    rm_rprint(print_kind::page_end);
    set_landscape();
    print_customers(2);
    rm_rprint(print_kind::page_end);
    reset_landscape();
    print_customers(3);
  };
  show(1);
  EXPECT_EQ(field("@P"), "3");
  press("F11");
  enter("");
  EXPECT_EQ(field("@L"), "Report Done");
  EXPECT_EQ(page_sizes(handed_over.at(0)), "612 x 792|792 x 612|612 x 792|");
}

TEST_F(previews, the_report_runs_again_for_a_spreadsheet) {
  show(54 * 3);
  press("F10");
  front("PRINTTOEXCEL");
  for (const char* letter : {"a", ".", "c", "s", "v"}) send_text(front()->task_window, letter);
  press("Tab");
  EXPECT_EQ(field("CSV"), "Y");
  press("Alt+C");
  // The printing task does one thing at a time. It's free again when it has turned back to the preview.
  await([preview = front("PREVIEW")] { return preview->parent_pws.load()->child_pws == preview; });
  press("F10");
  front("PRINTTOEXCEL");
  for (const char* key : {"Tab", "Tab", "Space"}) press(key);
  EXPECT_EQ(field("NAME"), folder.file("varnex_excel_00001.csv"));
  press("Alt+P");
  await([] { return !handed_over.empty(); });
  const std::string csv = contents(handed_over[0]);
  // The last "Heading" is also the first, right behind the opening quote: the headings of pages 2
  // and 3 must not stand among the rows.
  EXPECT_EQ(csv.rfind("Heading"), 1u);
  EXPECT_NE(csv.find("\"Customer 162\",\"12/31/2024\",\"162.50\"\r\n"), std::string::npos);
  front("PREVIEW");
  await([] { return field("@L") == "Report Done"; });
  press("End");
  EXPECT_EQ(field("@L"), "Page 3");
}

// As long as neither is written: later the first one's name serves again.
TEST_F(previews, spreadsheets_that_are_made_at_once_get_names_of_their_own) {
  // This new file keeps its name from being used, so the first question proposes number 2. The
  // second report must get 3, although nothing was written under 2 yet.
  std::ofstream(folder.file("varnex_excel_00001.xlsx")) << "just handed over, and not yet open";
  show(3);
  press("F10");
  PWS* const asked = front("PRINTTOEXCEL");
  EXPECT_EQ(field("NAME"), folder.file("varnex_excel_00002.xlsx"));
  PWS* const other = launch(3);
  press("F2");
  front("PREVIEW");
  press("F10");
  // Both questions have the same screen name, so the task has to differ too, or the first one
  // would be taken for the second.
  await([=] { return front_task() != asked && !std::strcmp(front()->screen_name, "PRINTTOEXCEL"); });
  EXPECT_EQ(field("NAME"), folder.file("varnex_excel_00003.xlsx"));
  press("Alt+C");
  front("PREVIEW");
  press("F9");
  await([=] { return front_task() == other; });
  press("F9");
  front("PRINTTOEXCEL");
  press("Alt+C");
  front("PREVIEW");
  // Cancelling both leaves nothing of the names held for them; the file made at the start remains.
  await([this] { return files_in(folder.path).size() == 1; });
}

TEST_F(previews, a_file_gets_its_ending_and_the_user_hears_when_it_is_there) {
  text_copy_max(get_global_record()->base_folder, folder.file("").c_str(), 99);
  std::ofstream(folder.file("copy.TXT")) << "earlier";
  show(5);
  press("F4");
  front("PRINTTOFILE");
  EXPECT_EQ(field("STATUS"), "New file will be created");
  take_shown();
  for (const char* letter : {"c", "o", "p", "y"}) send_text(front()->task_window, letter);
  // Refusing leaves the name as typed, so Tab asks again; agreeing puts the full name with its
  // ending into the field.
  for (const auto& [answer, name] : {std::pair{"n", "copy"}, {"y", "copy.TXT"}}) {
    press("Tab");
    front();
    EXPECT_EQ(shown_texts(), "This file exists and will be overwritten\nGo on?");
    send_text(front()->task_window, answer);
    EXPECT_EQ(field("NAME"), name);
  }
  const box place = place_of(front()->task_window);
  click(place.width / 2, 55);  // the name
  click(place.width / 2, 80);  // the box below it: neither is Enter
  front("PRINTTOFILE");
  press("Esc");
  front("PREVIEW");
  EXPECT_EQ(contents(folder.file("copy.TXT")), "earlier");
  *get_global_record()->base_folder = 0;
}

TEST_F(previews, a_document_that_nothing_opens_may_be_saved_elsewhere) {
  ASSERT_TRUE(put_setting(company_slot, "EXCEL TO FILE", "Y"));
  show(5);
  // Set after show, because run has put in functions that report success.
  report_desktop.open_file = [](const char*) { return false; };
  press("Shift+F10");
  front("PRINTTOWORD");
  enter(folder.file("first.htm"));
  front("PREVIEW");
  enter("");
  front("CHOOSEFILE");
  enter(folder.file("moved.HTM"));
  front("PREVIEW");
  EXPECT_EQ(files_in(folder.path), std::vector<std::string>{"moved.HTM"});
}

TEST_F(previews, a_document_may_forbid_to_be_sent) {
  show(5, report_flag::no_redirection);
  take_shown();
  press("Shift+F10");
  front();
  EXPECT_EQ(shown_texts(), "This document can't be redirected.");
  press("Return");
  EXPECT_EQ(field("@L"), "Page 1");
}

TEST_F(previews, a_link_is_followed_and_remembered) {
  show(5);
  const report_area* area = front()->report_area;
  // Both clicks hit the line of customer 2, but this one is right of the name, where there is no
  // link.
  click(500, 160);
  front();
  EXPECT_EQ(area->visited_count, 0);
  click(120, 160);
  front();
  EXPECT_TRUE(area->was_visited(2)) << area->visited[0];
}

TEST_F(previews, it_shows_a_report_that_goes_on_and_stops_it) {
  std::atomic<int> why{0};
  show(INT32_MAX, 0, [&](report_area& area) { why = area.abort; });
  EXPECT_EQ(field("@P"), "");
  press("F9");
  await([&] { return returned.load(); });
  EXPECT_EQ(why, report_abort::left);
}

TEST_F(previews, a_launch_screen_shows_progress_and_its_button_cancels) {
  PWS* const task = launch(INT32_MAX);
  for (const bool by_mouse : {true, false}) {
    // Otherwise the second round would see the page number of the first and press the button
    // before its own report runs.
    task->report_area->page_no = 0;
    press("F3");
    await([&] { return task->report_area->page_no > 1; });
    // cancel_button is a field number counted from first_button, and zero when no report runs.
    const prompt_descriptor at = task->buttons[task->report_area->cancel_button - first_button]->box;
    if (by_mouse)
      for (const std::uint16_t code : {key::mouse_down, key::mouse_up})
        send_mouse(task->task_window, code, at.x + 9, at.y + 9);
    else
      send_text(task->task_window, "c");
    EXPECT_EQ(field("@L"), "Report Terminated");
    EXPECT_FALSE(task->report_area->cancel_button);
    EXPECT_TRUE(files_in(folder.path).empty());
  }
  press("F9");
}

TEST_F(previews, other_function_keys_are_those_of_the_launch_screen) {
  char* const masks = launch(5)->screen_lists.masks;
  const std::string quit = std::to_string(event_mask::key(key::f9)),
                    other = std::to_string(event_mask::key(key::f1 + 13));
  ASSERT_TRUE(std::strstr(masks, quit.c_str())) << masks;
  // The masks are numbers in a text. The new number is written over the old one in place, so it
  // must have as many digits.
  other.copy(std::strstr(masks, quit.c_str()), quit.size());  // F14 quits it now
  press("F2");
  front("PREVIEW");
  await([] { return field("@P") == "1"; });
  get_global_record()->preview_keys = 1;
  press("F14");
  await([] { return !front_task(); });
  get_global_record()->preview_keys = 0;
}

}

// Reports from the print statement to their files, which programs of others read back.
#include <fcntl.h>
#include <sys/resource.h>
#include <sys/stat.h>
#include "bookkit/bookkit.h"
#include "key_codes.h"
#include "platform/devices.h"
#include "platform/programs.h"
#include "printers/printers.h"
#include "rptout/outputs.h"
#include "rptout/preview.h"
#include "rptout/run.h"
#include "tests/fixtures/reports.h"
#include "tests/fixtures/with_main_thread.h"

namespace {

using names = std::vector<std::string>;

// Prints small reports to files in a folder of its own and checks them by reading them back, as
// text or through the PDF tools and an office program. text_of runs a program on very short pages
// and returns the file; first_line_of does so for a single statement. A program that returns
// without ending its report has it ended by the runner, so the file is complete after run.
struct reports : books, test_program {
  own_folder folder;

  void SetUp() override {
    // Names a print service that isn't there, so that the printers of the machine have no part in
    // the results.
    setenv("CUPS_SERVER", folder.file("nobody").c_str(), 1);
    books::SetUp();
    for (const char* setting : {"PDF FOLDER", "EXCEL FOLDER", "WORD FOLDER"})
      ASSERT_TRUE(put_setting(db, setting, folder.path.c_str()));
  }

  // The text file of a report on pages of six lines, four of them the body.
  std::string text_of(const std::function<void(report_area&)>& print_all) {
    run([&](report_area& area) {
      // Set before begin, because the destination takes its page size from the program's.
      set_page_shape(6, 4, 80);
      begin(area, "F;" + folder.file("report.txt"));
      print_all(area);
    });
    return contents(folder.file("report.txt"));
  }
  std::string first_line_of(const print_statement& statement) {
    const std::string text = text_of([&](report_area& area) {
      area.state.centre_col = 10;
      rm_rprint(statement);
    });
    return text.substr(0, text.find('\r'));
  }
};

// Pages -----------------------------------------------------------------------------------------------------

TEST_F(reports, sections_run_around_each_page_and_no_total_falls_off_the_last) {
  // Page 2 has one line of text. The final section runs after its footer, so Total 1 takes the
  // room left below Footer 2, and the other two go to a third page with a heading of its own.
  const std::string text = text_of([](report_area& area) {
    area.state.heading_section = heading;
    area.state.footer_section = footer;
    area.state.final_section = last;
    for (const char* line : {"one", "two"}) print(line);
    rm_rprint({.text = "three", .place = print_place::column, .column = 7});
  });
  EXPECT_EQ(squeezed(text),
            "Heading 1|Name Date Amount|one|two|Footer 1|Heading 2|Name Date Amount|three|Footer 2|Total 1|"
            "Heading 3|Name Date Amount|Total 2|Total 3|");
  EXPECT_NE(text.find("\n       three\r"), std::string::npos);
  // Three pages of six lines: a page that isn't full is filled up with empty lines.
  EXPECT_EQ(std::ranges::count(text, '\n'), 18);
}

TEST_F(reports, statements_stay_name_their_line_and_end_their_page) {
  const std::string text = text_of([](report_area& area) {
    rm_rprint({.text = "a", .stays = true});
    clearline();
    print("b");
    rm_rprint({.text = "low", .place = print_place::line_and_column, .line = 5, .column = 2});
    rm_rprint({.text = "lost", .place = print_place::line_and_column, .line = 6});
    rm_rprint({.text = "cleared", .stays = true});
    clearline();
    area.state.column = 0;
    print("c");
    rm_rprint(print_kind::page_end);
    // The page is empty by now, and ending it again adds no blank page to the file.
    rm_rprint(print_kind::page_end);
    print("rejected");
    // The page is left out of the file, yet the next one is number 3 with a single page before it.
    RejectPage(1);
    rm_rprint(print_kind::page_end);
    print(std::to_string(area.state.report_page));
    print("^^^^ a customer's note");
    // Nothing comes after this, neither the text below nor the empty lines that would fill the
    // page.
    end_here();
    print("behind the end");
  });
  EXPECT_EQ(text, "ab\r\nc\r\n\r\n\r\n\r\n  low\r\n3\r\n^^^^ a customer's note\r\n");
}

TEST_F(reports, markup_becomes_columns_in_a_text_file) {
  // r9 puts the last character at column 9, d6 the decimal point at column 6, and cn10 the middle
  // at column 10. Of "one two three" six characters would be "one tw", and a word isn't cut, so
  // "one" remains. "Widget 12" has passed column 7 already, so the 5 follows after one blank. With
  // r4 and r9, 1.50 moves one place to the left, so that a blank stands before 22.75, which still
  // ends at column 9.
  const std::pair<const char*, const char*> cases[] = {
      {"{{x2,a0,c=rgb(1,2,3)}}ab{{cn10}}mid", "  ab     mid"},
      {"{{r9}}  1.50", "      1.50"},
      {"{{d6}}12.5", "    12.5"},
      {"a{{h2}}b{{7}}c", "a  b   c"},
      {"{{x1,l6}}one two three", " one"},
      {"{{hl40,2,3}}{{dd=NV,4711}}{1001} Anna [[new]]", "1001 Anna [[new]]"},
      {"Widget 12{{x7}}5", "Widget 12 5"},
      {"{{r4}}1.50{{r8}}22.75", "1.50 22.75"},
      {"{{r4}}1.50{{r9}}22.75{{r14}}133.10", "1.50 22.75 133.10"},
      {"{<1}M\xFCller", "Müller"}};
  for (const auto& [marked, plain] : cases) EXPECT_EQ(first_line_of({.text = marked}), plain) << marked;
  // The braces and outer blanks don't count: four characters around column 10 begin at column 8.
  EXPECT_EQ(first_line_of({.text = " {four} ", .place = print_place::centred}), "        four");
  EXPECT_EQ(first_line_of({.text = "abcdef", .fixed_length = 3}), "abc");
}

TEST_F(reports, records_of_fixed_length_keep_their_blanks) {
  const std::string text = text_of([](report_area& area) {
    area.state.state_flags = report_flag::keep_blanks | report_flag::caret_is_blank;
    print("a^b");
    end_here();
  });
  // The record is filled up to the page width, 3 characters and 77 blanks, and has no line end.
  EXPECT_EQ(text, "a b" + std::string(77, ' '));
}

TEST_F(reports, a_line_that_is_too_long_is_told_once) {
  const std::string text = text_of([](report_area&) {
    print(std::string(90, 'x'));
    print(std::string(90, 'y'));
  });
  // Each line is cut at the 80 characters of the page, but the message comes for the first one
  // alone.
  EXPECT_EQ(squeezed(text), std::string(80, 'x') + "|" + std::string(80, 'y') + "|");
  EXPECT_EQ(shown_texts(), "Report line too long for page buffer!");
}

TEST_F(reports, the_page_takes_its_size_in_lines_or_hundredths) {
  run([](report_area& area) {
    set_page_shape(66, 60, 100);
    begin(area, "S");
    const struct {
      int length, width, lines, characters;
    } cases[] = {{50, 200, 50, 200}, {4000, 8000, 40, 200}, {33000, 0, 19, 200}, {15000, 500000, 100, 4000}};
    for (const auto& c : cases) {
      std::int32_t lines, characters;
      set_pagesize(c.length, c.width);
      get_pagesize(&lines, &characters);
      EXPECT_EQ(std::pair(lines, characters), std::pair(c.lines, c.characters)) << c.length;
      // The six lines between body and page end, 66 less 60, are kept at whatever length the page
      // gets.
      EXPECT_EQ(area.state.page_length - area.state.body_end, 6);
    }
    set_orig_pagesize();
    // Back to the length the program asked for, and not to the one within a printer's margins.
    EXPECT_EQ(area.page_lines, 66);
    EXPECT_EQ(len_text(""), 0);
    EXPECT_EQ(len_text("{{hl10}}"), 1000);
  });
}

TEST_F(reports, a_text_file_has_its_programs_pages_whatever_was_shown_before) {
  run([&](report_area& area) {
    set_page_shape(66, 60, 100);
    begin(area, "S");
    EXPECT_EQ(area.page_lines, 63) << "the margins of a printer take three";
    // The second begin has to start from the program's 66 lines again; from the 63 left by the
    // first, the file would have pages that are too short.
    begin(area, "F;" + folder.file("a.txt"));
    EXPECT_EQ(area.page_lines, 66);
  });
}

// Destinations ----------------------------------------------------------------------------------------------

TEST_F(reports, the_user_is_asked_only_where_there_is_a_choice) {
  // answer is the key for the question, or null where none may be asked. A letter of 0 stands for
  // a refused choice, which sets abort.
  const struct {
    const char *text, *answer;
    std::uint16_t flags;
    char letter;
  } cases[] = {{"0", "S", 0, 'S'},       {"ps", "P", 0, 'P'},
               {"PS", "\x1B", 0, 0},     {"PS", nullptr, report_flag::not_on_screen, 'P'},
               {"0X", nullptr, 0, 'S'},  {"DS", nullptr, 0, 'P'},
               {"S?F", nullptr, 0, 'S'}, {"P;PDF, Samsung", nullptr, 0, 'P'},
               {"P;PDF, S", "S", 0, 'S'}};
  for (const auto& c : cases)
    run([&](report_area& area) {
      area.state.state_flags = c.flags;
      // The answer must be ready before rpt_setup, which doesn't return until its question is
      // answered.
      if (c.answer) answer_next(c.answer);
      rpt_setup(c.text);
      EXPECT_EQ(area.dest_letter, c.letter) << c.text;
      EXPECT_EQ(shown_texts(), c.answer ? " Send Report To:" : "") << c.text;
      EXPECT_EQ(is_printer_selected(), c.letter == 'P') << c.text;
      EXPECT_EQ(area.abort, !c.letter) << c.text;
    });
}

TEST_F(reports, a_pdf_has_every_line_of_every_page_and_its_copies) {
  run([](report_area& area) {
    set_page_shape(66, 66, 500);
    area.state.heading_section = heading;
    begin(area, "A");
    set_copies(2);
    // The line stays open, so the name printed next goes on behind it: "Dear Mrs Müller".
    rm_rprint({.text = "Dear ", .stays = true});
    print("Mrs M\xFCller");
    print_customers(70);
  });
  ASSERT_EQ(handed_over, names{folder.file("varnex_pdf_00001.pdf")});
  const std::string text = squeezed(text_of_pdf(handed_over[0]));
  EXPECT_TRUE(text.starts_with("Heading 1|Name Date Amount|Dear Mrs Müller|Customer 1 12/31/2024 1.50|"))
      << text;
  // 70 customers with the greeting and the heading need two pages, and two copies make four.
  EXPECT_EQ(std::ranges::count(text, '#'), 4);
  // The copies come page by page: both of page 1 stand before the first of page 2.
  EXPECT_LT(text.rfind("Heading 1"), text.find("Heading 2"));
  for (int n = 1; n <= 70; ++n)
    EXPECT_NE(text.find("Customer " + std::to_string(n) + " 12/31/2024 " + std::to_string(n) + ".50|"),
              text.npos);
}

TEST_F(reports, a_page_that_is_too_wide_is_fitted_wherever_its_widest_line_stands) {
  // The text at the far right comes last in one line and first in the other, so the width can't be
  // taken from the end of a line alone.
  for (const char* line : {"left{{r131}}far right", "{{r131}}far right{{x0}}left"})
    for (const bool asked : {true, false}) {
      run([&](report_area& area) {
        set_fit_to_page(asked);
        begin(area, "A");
        print_customers(20);
        print(line);
        // The report is ended while the setting still holds, since it outlasts the report and is
        // taken back in the next line.
        rm_rprint(print_kind::report_end);
        set_fit_to_page(0);
      });
      const std::string text = squeezed(text_of_pdf(handed_over.at(0)));
      EXPECT_EQ(text.find("left far right") != std::string::npos, asked);  // else all keeps its place
    }
}

// In points from the paper's edge, as "xMin" or "yMin".
double place_in_pdf(const std::string& file, const char* edge, const std::string& word) {
  // pdftotext writes each word with its box to an HTML file beside the PDF.
  EXPECT_EQ(std::system(("pdftotext -bbox " + file).c_str()), 0);
  const std::string words = contents(file.substr(0, file.size() - 3) + "html");
  // Finds the word, then goes back to the nearest edge before it. The 6 skips the five characters
  // of "xMin=" and the opening quote.
  return std::stod(words.substr(words.rfind(edge, words.find(">" + word + "<")) + 6));
}

TEST_F(reports, a_page_that_is_too_long_shrinks_unless_its_form_may_be_printed_already) {
  double places[2];
  for (const bool on_form : {false, true}) {
    run([&](report_area& area) {
      begin(area, "A;" + folder.file("a.pdf"));
      set_page_shape(80, 80, 500);
      rm_rprint({.text = "Payee", .place = print_place::line_and_column, .line = 40});
      rm_rprint({.text = "Last", .place = print_place::line_and_column, .line = 79});
      // Asking to be told about the paper marks a page that may be a printed form, such as a
      // check. Its texts have to meet the form, so it isn't shrunk.
      if (on_form) once_on_paper([] {});
    });
    places[on_form] = place_in_pdf(folder.file("a.pdf"), "yMin=", "Payee");
  }
  EXPECT_LT(places[false] + 72, places[true]);
}

TEST_F(reports, positions_may_count_inches_or_millimetres) {
  // Both lines mean five inches, as 127 millimetres are 5 times 25.4. In the text file that is
  // column 50, ten characters an inch, and in the PDF 360 points.
  const std::pair<std::uint16_t, const char*> cases[] = {{report_flag::inches, "{{x0}}A{{x5}}B"},
                                                         {report_flag::metric, "{{x0}}A{{x127}}B"}};
  for (const auto& [unit, line] : cases) {
    for (const std::string& to : {"A;" + folder.file("a.pdf"), "F;" + folder.file("a.txt")})
      run([&](report_area& area) {
        area.state.state_flags = unit;
        begin(area, to);
        print(line);
      });
    EXPECT_EQ(contents(folder.file("a.txt")).find('B'), 50u);
    const auto points = [&](const char* word) { return place_in_pdf(folder.file("a.pdf"), "xMin=", word); };
    EXPECT_NEAR(points("B") - points("A"), 5 * 72, 0.3) << line;
  }
}

TEST_F(reports, a_pdf_takes_the_first_name_that_is_old_and_goes_into_a_mail) {
  // The first file is 8 hours old and keeps its name; the second is 30 hours old, so its name is
  // used again and its content replaced.
  for (const auto& [name, hours] : {std::pair{"varnex_pdf_00001.pdf", 8}, {"varnex_pdf_00002.pdf", 30}}) {
    std::ofstream(folder.file(name)) << "earlier";
    std::filesystem::last_write_time(
        folder.file(name), std::filesystem::file_time_type::clock::now() - std::chrono::hours(hours));
  }
  run([](report_area& area) {
    begin(area, "E");
    print("Mailed");
    // Ending a page makes the report take its file, so that the check below finds it held while
    // printing goes on.
    rm_rprint(print_kind::page_end);
    EXPECT_TRUE(is_open_elsewhere(area.pdf_file));  // no other station takes the name now
    rm_rprint(print_kind::report_end);
    EXPECT_FALSE(area.to_email || area.to_pdf || area.destination_named);
  });
  EXPECT_EQ(handed_over, names{"Varnex Report: " + folder.file("varnex_pdf_00002.pdf")});
  EXPECT_EQ(contents(folder.file("varnex_pdf_00001.pdf")), "earlier");
  EXPECT_EQ(squeezed(text_of_pdf(folder.file("varnex_pdf_00002.pdf"))), "Mailed|#");
}

TEST_F(reports, an_office_program_reads_workbook_csv_and_document) {
  if (!installed("soffice")) GTEST_SKIP() << "there is no office program";
  for (const char* file : {"X;a.xlsx", "X;b.csv", "W;c.htm"})
    run([&](report_area& area) {
      area.state.heading_section = heading;
      if (*file == 'X') area.state.footer_section = footer;
      begin(area, std::string(file, 2) + folder.file(file + 2));
      print("M\xFCller \"&\" <Sons>{{x30}}12/31/2024{{r55}}1,234.5");
      // This ends the page in the middle of the rows. Neither the footer nor the heading of page 2
      // may come between them in a spreadsheet, so the expected text goes straight on to "=1+1".
      if (*file == 'X') rm_rprint(print_kind::page_end);
      // The text begins like a formula and has to stay text, and the minus behind the figure has
      // to become its sign.
      print("=1+1{{r55}}3.14159-");
      print("007{{r55}}7");
      // 51 lines more, which with the five before them must still fit on one page of the document.
      for (int n = 5; n < 56 && *file == 'W'; ++n) print("more");
      // What is printed from here on goes to a sheet of its own in the workbook, hence the '#'
      // before "Sum" below.
      area.to_summary = true;
      if (area.to_spreadsheet && !area.to_csv) print("{{x20}}Sum{{r30}}-$1,238.36{{r40}}0042");
    });
  // A profile inside the folder keeps the office program apart from the settings of the user and
  // from one that runs already.
  const std::string convert = "cd " + folder.path + " && soffice -env:UserInstallation=file://" +
                              folder.file("office") + " --headless --convert-to pdf >/dev/null 2>&1 ";
  for (const char* files : {"a.xlsx c.htm", "--infilter=CSV:44,34,76 b.csv"})
    ASSERT_EQ(std::system((convert + files).c_str()), 0);
  const auto shows = [&](const char* name, const std::string& cells) {
    const std::string text = squeezed(text_of_pdf(folder.file(name)));
    EXPECT_NE(text.find("Heading 1|Name Date Amount|Müller \"&\" <Sons> " + cells), text.npos) << text;
  };
  shows("a.pdf", "12/31/2024 1234.50|=1+1 -3.141590|007 7|#Sum -$1238.36 0042|");
  shows("b.pdf", "12/31/24 1234.5|'=1+1 -3.14159|7 7|");
  shows("c.pdf", "12/31/2024 1,234.5|=1+1 3.14159-|007 7|more|");
  EXPECT_TRUE(squeezed(text_of_pdf(folder.file("c.pdf"))).ends_with("more|more|#"));
  EXPECT_EQ(std::ranges::count(squeezed(text_of_pdf(folder.file("c.pdf"))), '#'), 1);
  // The file itself keeps the zeros of "007"; they are lost when the office program reads it as a
  // number.
  EXPECT_NE(contents(folder.file("b.csv")).find("\"007\",\"\",\"7\"\r\n"), std::string::npos);
}

TEST_F(reports, sums_in_bold_are_so_in_spreadsheets_and_documents) {
  for (const char* file : {"X;a.xlsx", "W;b.html"})
    run([&](report_area& area) {
      begin(area, std::string(file, 2) + folder.file(file + 2));
      print("Rose{{r30}}1.25{{x40}}open");
      print("{{a0}}All{{a=}}{{r30}}{{a0}}1.25{{a=}}{{x40}}paid");
    });
  ASSERT_EQ(std::system(("cd " + folder.path + " && soffice -env:UserInstallation=file://" +
                         folder.file("office") + " --headless --convert-to html a.xlsx >/dev/null 2>&1")
                            .c_str()),
            0);
  for (const char* file : {"a.html", "b.html"}) {
    const std::string page = contents(folder.file(file));
    std::string cells;
    // One letter for each cell, 'b' where it holds bold text. Two rows of three cells give
    // "---bb-": the sum and its amount are bold, and the last cell is not, as the markup was ended
    // before it.
    for (std::size_t at = page.find("<td"); at != page.npos; at = page.find("<td", at + 1))
      cells += page.substr(at, page.find("</td>", at) - at).find("<b>") == page.npos ? '-' : 'b';
    EXPECT_EQ(cells, "---bb-") << page;
  }
}

TEST_F(reports, headings_make_no_columns_of_a_spreadsheet) {
  run([&](report_area& area) {
    begin(area, "X;" + folder.file("a.xlsx"));
    area.state.centre_col = 30;
    for (const char* title : {"Anna's shop", "January 1 to January 31"})
      rm_rprint({.text = title, .place = print_place::centred});
    print("Sales{{x20}}of all{{r70}}Page 1");
    print("Period{{x27}}May 1{{x38}}May 31");
    // Says that the rows so far are headings. Their texts at columns 27 and 38 would make more
    // columns, but the figures below decide, so there are three.
    area.run->heading_lines = 4;
    print("Rose{{r40}}3{{r55}}1.25");
  });
  ASSERT_EQ(std::system(("cd " + folder.path + " && soffice -env:UserInstallation=file://" +
                         folder.file("office") + " --headless --convert-to csv a.xlsx >/dev/null 2>&1")
                            .c_str()),
            0);
  EXPECT_EQ(
      contents(folder.file("a.csv")),
      "Anna's shop,,\nJanuary 1 to January 31,,\nSales,of all,Page 1\nPeriod,May 1,May 31\nRose,3,1.25\n");
}

TEST_F(reports, a_heading_of_two_lines_stands_in_the_column_of_its_figures) {
  run([&](report_area& area) {
    begin(area, "X;" + folder.file("b.csv"));
    print("{{r20}}Beginning");
    print("{{x0}}Name{{r20}}of year{{r31}}Debits");
    // Both lines count as heading. "Beginning" stands alone in the first, and an empty cell must
    // keep it above the figures of its column.
    area.run->heading_lines = 2;
    print("{{x0}}Cash{{r20}}48,250.00{{r31}}1,017,953.40");
  });
  const std::string file = contents(folder.file("b.csv"));
  EXPECT_TRUE(file.starts_with("\"\",\"Beginning\"\r\n")) << file;
}

TEST_F(reports, records_give_a_csv_file_its_columns) {
  run([&](report_area& area) {
    begin(area, "X;" + folder.file("b.csv"));
    print("Name{{x31}}Balance");
    area.run->heading_lines = 1;
    // The amounts begin at columns 39 and 35 but both end at 42, so they are one column, below a
    // heading that begins at 31.
    for (const char* line : {"Rose{{x39}}7.00", "Aster{{x35}}1,234.56", "Printed by{{x34}}Iris"}) print(line);
  });
  const std::string file = contents(folder.file("b.csv"));
  EXPECT_TRUE(file.starts_with("\"Name\",\"Balance\"\r\n\"Rose\",\"7.00\"\r\n\"Aster\",\"1,234.56\"\r\n"))
      << file.substr(0, 200);
}

TEST_F(reports, names_share_a_column_with_the_short_word_above_them) {
  run([&](report_area& area) {
    begin(area, "X;" + folder.file("b.csv"));
    // "Cash" ends at column 3, before "Drawer" begins at 6. "Current assets" reaches over both,
    // which makes them one column.
    for (const char* line : {"Cash", "{{x3}}Current assets", "{{x6}}Drawer{{r39}}7.00"}) print(line);
  });
  const std::string file = contents(folder.file("b.csv"));
  EXPECT_TRUE(file.starts_with("\"Cash\"\r\n\"Current assets\"\r\n\"Drawer\",\"7.00\"\r\n")) << file;
}

TEST_F(reports, figures_stand_below_their_heading_beside_a_column_without_any) {
  for (const char* name : {"a.xlsx", "a.csv"})
    run([&](report_area& area) {
      begin(area, "X;" + folder.file(name));
      print("Name{{x20}}Number{{x30}}Balance");
      area.run->heading_lines = 1;
      // The figures end at column 50, clear of both headings. They belong to the last one, and
      // "Number" keeps its empty cells.
      for (const char* line : {"Rose{{r50}}125.50", "Aster{{r50}}7.25"}) print(line);
    });
  // The result goes to a folder of its own, because a.csv beside the workbook is the report's own
  // file and would be replaced.
  ASSERT_EQ(
      std::system(("cd " + folder.path + " && soffice -env:UserInstallation=file://" + folder.file("office") +
                   " --headless --convert-to csv:\"Text - txt - csv (StarCalc)\":44,34,76,1,,0,false,true "
                   "--outdir book a.xlsx >/dev/null 2>&1")
                      .c_str()),
      0);
  EXPECT_EQ(contents(folder.file("book/a.csv")), "Name,Number,Balance\nRose,,125.50\nAster,,7.25\n");
  EXPECT_TRUE(contents(folder.file("a.csv"))
                  .starts_with("\"Name\",\"Number\",\"Balance\"\r\n\"Rose\",\"\",\"125.50\"\r\n"))
      << contents(folder.file("a.csv"));
}

TEST_F(reports, an_export_is_separated_already) {
  run([&](report_area& area) {
    // The program has put in the quotes and commas itself, so the line is written as it is, and
    // the file ends in .csv although .xlsx was asked for.
    area.state.state_flags |= report_flag::plain_text;
    begin(area, "X;" + folder.file("b.xlsx"));
    print("\"Rose\",\"1,250.00\"");
  });
  EXPECT_TRUE(contents(folder.file("b.csv")).starts_with("\"Rose\",\"1,250.00\"\r\n"))
      << contents(folder.file("b.csv"));
}

// Programs of the desktop -----------------------------------------------------------------------------------

// The only programs on the path note their arguments, and end as they are told.
struct on_desktop : reports {
  // Keeps the functions that start real programs, which run replaces before the body begins.
  static inline const desktop_programs real = report_desktop;
  own_folder programs;
  const std::string path = std::getenv("PATH");

  void SetUp() override {
    reports::SetUp();
    // The window library reads its platform when it first starts, so one report is made before the
    // variables below name a display that doesn't exist. It also uses up the first PDF name.
    run([](report_area& area) {
      begin(area, "A");
      print("The window system is up from here on");
    });
    setenv("PATH", programs.path.c_str(), 1);
    setenv("DISPLAY", ":nobody", 1);
    unsetenv("QT_QPA_PLATFORM");
  }
  void TearDown() override {
    setenv("PATH", path.c_str(), 1);
    unsetenv("DISPLAY");
    setenv("QT_QPA_PLATFORM", "offscreen", 1);
    reports::TearDown();
  }
  void install(const char* name, int status = 0) {
    // The script writes its name and arguments with a bar behind each, so that one split at a
    // blank would show as two. It needs nothing from the path, since printf is built into the
    // shell.
    std::ofstream(programs.file(name)) << "#!/bin/sh\nprintf '%s|' " << name << " \"$@\" >"
                                       << programs.file("started") << "\nexit " << status << '\n';
    chmod(programs.file(name).c_str(), 0700);
  }
  void send(const std::string& destination) {
    // Emptied first, or the wait in started_by would end at once with the note of the program
    // before.
    std::ofstream(programs.file("started"));
    run([&](report_area& area) {
      // Put back inside the body, because run sets the noting functions before it starts the
      // program.
      report_desktop = real;
      begin(area, destination);
      print("text");
    });
  }
  std::string started_by(const std::string& destination) {
    send(destination);
    // The program runs beside this one, so its note may come late. If it never comes, the result
    // is empty and the comparison fails.
    for (int tries = 0; tries < 1000 && contents(programs.file("started")).empty(); ++tries) thread_sleep(10);
    return contents(programs.file("started"));
  }
};

TEST_F(on_desktop, a_file_goes_to_its_program_as_one_argument) {
  for (const char* name : {"soffice", "xdg-open", "xdg-email", "own"}) install(name);
  // Blanks, quotes and signs that a shell would act on; the name has to come back whole between
  // two bars.
  const std::string odd = folder.file("a $(b) `c`; 'd' & \"e\""), simple = folder.file("a b");
  EXPECT_EQ(started_by("X;" + simple), "soffice|--calc|" + simple + ".xlsx|");
  EXPECT_EQ(started_by("W;" + odd), "soffice|--writer|" + odd + ".HTM|");
  EXPECT_EQ(started_by("A;" + odd), "xdg-open|" + odd + "|");
  EXPECT_EQ(started_by("E"),
            "xdg-email|--utf8|--subject|Varnex Report|--body|Quorvald Varnex Report: |--attach|" +
                folder.file("varnex_pdf_00002.pdf|"));
  // A program named in the settings goes before the office program, and gets the file alone,
  // without --calc.
  ASSERT_TRUE(put_setting(db, "EXCEL PATH", programs.file("own").c_str()));
  EXPECT_EQ(started_by("X;" + simple), "own|" + simple + ".xlsx|");
  put_station_setting("EXCEL PATH", "");
  EXPECT_EQ(shown_texts(), "");
}

TEST_F(on_desktop, a_program_that_lacks_is_told_and_the_file_stays) {
  const std::pair<std::string, const char*> cases[] = {
      {"X;" + folder.file("a"), "install a spreadsheet program"},
      {"W;" + folder.file("a"), "install a word processor"},
      {"A;" + folder.file("a.pdf"), "install a PDF viewer"},
      {"E", "No mail program"}};
  for (const auto& [to, told] : cases) {
    send(to);
    const auto shown = take_shown();
    ASSERT_EQ(shown.size(), 1u) << to;
    EXPECT_NE(shown[0].text.find(told), std::string::npos) << shown[0].text;
    EXPECT_NE(shown[0].text.find("The report is in " + folder.path), std::string::npos) << shown[0].text;
  }
  // The PDF made in SetUp and one file for each of the four cases: none is removed because nothing
  // could open it.
  EXPECT_EQ(files_in(folder.path).size(), 5u);

  install("gives-up", 3);
  // It ends at once with status 3, which counts as not started.
  EXPECT_FALSE(start_for_user("gives-up", {}, 20000, [] { return false; }));
  const std::uint32_t before = clock_ms();
  // The last function says that the user goes on working, which ends the wait long before the
  // 20000 or the five seconds of sleep. The full path is needed because PATH holds the test's
  // folder alone.
  EXPECT_TRUE(start_for_user("/bin/sleep", {"5"}, 20000, [] { return true; }));  // the user types on
  EXPECT_LT(clock_ms() - before, 4000u);
}

// Cancelling, and failures ----------------------------------------------------------------------------------

TEST_F(reports, a_cancelled_report_leaves_nothing_and_spares_the_file_before) {
  std::ofstream(folder.file("kept.txt")) << "earlier";
  for (const std::string& to :
       names{"A", "F;" + folder.file("kept.txt"), "X;" + folder.file("a"), "W;" + folder.file("a")})
    for (const int printed : {0, 200})
      run([&](report_area& area) {
        begin(area, to);
        print_customers(printed);
        // Sets the key as if Esc had been pressed. The endless print below then stops by itself
        // when the report notices it.
        current_pws()->pressed_keys |= pressed_key::esc;
        print_customers(INT32_MAX);
        rm_rprint(print_kind::report_end);
        EXPECT_EQ(area.abort, report_abort::cancelled);
        EXPECT_EQ(area.report_status, 0);
        // Checked before the program returns: the end of the report has removed what was begun by
        // then.
        EXPECT_EQ(files_in(folder.path), names{"kept.txt"}) << to;
        EXPECT_EQ(handed_over, names{});
      });
  EXPECT_EQ(contents(folder.file("kept.txt")), "earlier");
}

TEST_F(reports, an_empty_one_takes_the_place_of_an_earlier_one) {
  for (const auto& [to, begins] :
       {std::pair{"F;a.txt", ""}, {"X;a.csv", ""}, {"X;a.xlsx", "PK"}, {"W;a.htm", "<!DOCTYPE html>"}}) {
    const std::string file = folder.file(to + 2);
    std::ofstream(file) << "yesterday's";
    run([&](report_area& area) {
      begin(area, std::string(to, 2) + file);
      rm_rprint(print_kind::report_end);
    });
    // Where nothing is expected, up to 99 characters are compared, since comparing none would be
    // true for yesterday's text as well.
    EXPECT_EQ(contents(file).substr(0, *begins ? std::strlen(begins) : 99), begins) << to;
    EXPECT_EQ(handed_over, names{}) << "there is nothing to look at";
  }
}

TEST_F(reports, what_cannot_be_written_is_told_once) {
  // Held open until the end of the test, so that the report finds the file in use.
  std::ofstream open_file(folder.file("open.txt"));
  // The marker an office program leaves beside a file while it is open there.
  std::ofstream(folder.file("marked.xlsx")), std::ofstream(folder.file(".~lock.marked.xlsx#"));
  // A pipe without a reader; the report has to give up and not wait for one.
  ASSERT_EQ(mkfifo(folder.file("pipe").c_str(), 0600), 0);
  const names before = files_in(folder.path);
  const std::pair<std::string, const char*> cases[] = {
      {"F;" + folder.file("no/folder.txt"), "File path or directory error."},
      {"A;" + folder.file("no/folder.pdf"), "File path or directory error."},
      {"F;" + folder.file("open.txt"), "is open in another program"},
      {"X;" + folder.file("marked.xlsx"), "is open in another program"},
      {"F;" + folder.file("pipe"), "Nothing is listening there"},
      {"F;/dev/full", "No space left on device"},
      {"F;LPT9", "could not be written to LPT9"}};
  for (const auto& [to, told] : cases)
    run([&](report_area& area) {
      // Not begin, which would fail the test where the destination is refused at once.
      rpt_setup(to.c_str());
      print_customers(200);
      rm_rprint(print_kind::report_end);
      const auto shown = take_shown();
      // The customers printed after the failure must not bring up the message again.
      ASSERT_EQ(shown.size(), 1u) << to;
      EXPECT_NE(shown[0].text.find(told), std::string::npos) << shown[0].text;
      EXPECT_EQ(area.abort, report_abort::failed);
    });
  EXPECT_EQ(files_in(folder.path), before);
}

TEST_F(reports, never_replace_the_data_of_a_company) {
  const std::string closed = folder.file("closed.txt"), link = folder.file("link.txt"),
                    secrets = folder.file("firm.secrets");
  // A company that isn't in use now has to be recognised as well, and so has one that is reached
  // through a link.
  ASSERT_TRUE(make_database(closed.c_str()));
  std::filesystem::create_symlink(file, link);
  std::ofstream(secrets) << "KEY=1";
  for (const std::string& to : {"F;" + file, "F;" + link, "F;" + closed, "A;" + closed, "F;" + secrets}) {
    const std::uintmax_t size = std::filesystem::file_size(to.substr(2));
    run([&](report_area& area) {
      rpt_setup(to.c_str());
      print_customers(5);
      rm_rprint(print_kind::report_end);
      EXPECT_NE(shown_texts().find("holds data of the company"), std::string::npos) << to;
      EXPECT_TRUE(area.abort);
    });
    // For the link this is the size of the file it points to, so writing through it would show.
    EXPECT_EQ(std::filesystem::file_size(to.substr(2)), size) << to;
  }
}

TEST_F(reports, a_full_disk_ends_the_report_with_one_message_and_no_file) {
  rlimit before;
  getrlimit(RLIMIT_FSIZE, &before);
  // Writing beyond the limit would end the whole process by this signal; ignored, it makes the
  // write fail with an error.
  std::signal(SIGXFSZ, SIG_IGN);
  // 2000 lines exceed the limit while pages are still being printed. 40 lines stay on one page of
  // 100, so their failure comes when the file is written at the end.
  const std::tuple<std::string, int, const char*> cases[] = {
      {"F;" + folder.file("a.txt"), 2000, "Disk full spooling"},
      {"F;" + folder.file("a.txt"), 40, "could not be written"},
      {"X;" + folder.file("a.xlsx"), 40, "could not be written"},
      {"A", 1, "Print job can't finish"}};
  for (const auto& [to, lines, told] : cases)
    run([&](report_area& area) {
      set_page_shape(100, 100, 500);
      // With blanks kept, 40 lines of 500 characters are 20000, well above the limit of 4000
      // bytes.
      area.state.state_flags = lines == 40 ? report_flag::keep_blanks : 0;
      begin(area, to);
      // The upper bound stays as it was, or the old limit couldn't be set again.
      const rlimit small{4000, before.rlim_max};
      setrlimit(RLIMIT_FSIZE, &small);
      print_customers(lines);
      rm_rprint(print_kind::report_end);
      // Taken back before anything is checked, so that the output of the tests isn't limited.
      setrlimit(RLIMIT_FSIZE, &before);
      const auto shown = take_shown();
      ASSERT_EQ(shown.size(), 1u) << to;
      EXPECT_NE(shown[0].text.find(told), std::string::npos) << shown[0].text;
      EXPECT_EQ(files_in(folder.path), names{});
    });
}

TEST_F(reports, a_name_with_odd_characters_is_only_a_name) {
  run([&](report_area& area) {
    begin(area, "W;" + folder.file("-a $(touch b) `c`, 'M\xFCller' & \"d\""));
    print("text");
  });
  // One file and no "b" beside it: nothing in the name was run as a command. Its FC byte has
  // become UTF-8, and the ending was added.
  EXPECT_EQ(files_in(folder.path), names{"-a $(touch b) `c`, 'Müller' & \"d\".HTM"});
  EXPECT_EQ(handed_over.size(), 1u);
}

// What fits on paper may be wider in plain characters. All lines move apart then, so that columns stay
// columns.
TEST(text_files, of_a_preview_keep_their_texts_apart) {
  const report_page page{.look = {.page_lines = 3, .line_width = 200, .font_size = 10},
                         .lines = {"{{x0}}Item{{z}}{{x0,r20}}Sold",
                                   "{{x0,r20}}12{{z}}{{x5}}Clover, by the lb", "{{x5}}Rake{{z}}{{x0,r20}}3"}};
  // From column 5 the 17 characters of "Clover, by the lb" reach column 21, over the 12 that ends
  // at 20. So the columns move apart on each line: 5 becomes 6 and 20 becomes 25.
  EXPECT_EQ(as_text(page, spread_for(page, 100)),
            "Item                  Sold\r\n      Clover, by the lb 12\r\n      Rake               3\r\n");
  report_page narrow = page;
  // Without that long text nothing collides, and the spread stays at 100, which moves nothing.
  narrow.lines.erase(narrow.lines.begin() + 1);
  EXPECT_EQ(spread_for(narrow, 100), 100);
}

TEST(page_lists, name_pages_and_ranges_that_there_are) {
  // With nine pages, a range that goes beyond the last is cut there, even where its number is too
  // large for an int. Page 0, page 12, a letter, a range backwards, a missing comma and a wrong
  // separator name nothing, and neither does an empty list.
  const std::pair<const char*, std::vector<int>> cases[] = {{"3-5,9", {3, 4, 5, 9}},
                                                            {" 2 , 8 - 99999999999", {2, 8, 9}},
                                                            {"(all)", {1, 2, 3, 4, 5, 6, 7, 8, 9}},
                                                            {"12,0,x,5-3,1 3,2-4;6", {}},
                                                            {"", {}}};
  for (const auto& [list, pages] : cases) EXPECT_EQ(pages_named(list, 9), pages) << list;
}

}

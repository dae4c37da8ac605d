// Programs as users and modules start them, in a station without a display: launch screens, print keys, ends.
#include <random>
#include "keyin/key_queue.h"
#include "keyin/keyin.h"
#include "printers/printers.h"
#include "screen/screen.h"
#include "screen/workspace.h"
#include "scriptcomp/scriptcomp.h"
#include "stepper/stepper.h"
#include "tests/fixtures/in_station.h"
#include "tests/fixtures/zex_programs.h"

namespace {

// Atomic because programs set it while the test waits for it to change.
std::atomic<int> reached;  // by the program
// Initialised before main, so that programs can call reach and is_across from the first test on.
// The plus turns each lambda into a plain function pointer.
const bool bound = zex_bind(
                       "reach", +[](int n) { reached = n; }) &&
                   zex_bind(
                       "is_across", +[] { return is_landscape() ? 1 : 2; });

// Starts programs from the station's task and drives them by keys. The company, its user and its
// invoices are made once and shared by the tests, while the folder for printed files is new for
// each test, so files can be counted there. A test that changes something global, such as the
// date, has to put it back.
struct launching : in_station {
  static constexpr int db = company_slot;
  own_folder folder;

  // Hides the function of the base class, so it has to call that itself. The amounts are in cents.
  // The generated report relies on them: Bert's invoice has two lines, 100.00 and 25.50, Anna's
  // has one of 1,234.56, and the one for a cent is dated a day after the report's last date.
  static void SetUpTestSuite() {
    in_station::SetUpTestSuite();
    ASSERT_TRUE(create_administrator("ANNA", "secret") && sign_on("ANNA", "secret"));
    const mlDMA anna = put_name(db, "ANNA", "Anna Ash"), bert = put_name(db, "BERT", "Bert Birch");
    put_invoice(db, "1001", bert, date_text_to_day("01152026"), {10000, 2550});
    put_invoice(db, "1002", anna, date_text_to_day("02152026"), {123456});
    put_invoice(db, "1003", anna, date_text_to_day("01012027"), {1});
  }
  void SetUp() override {
    ASSERT_TRUE(put_setting(db, "PDF FOLDER", folder.path.c_str()));
    reached = 0;
  }
  // Waits until the last program has gone, then fails on a text that the test hasn't taken. Tests
  // that provoke messages therefore end with take_shown.
  void TearDown() override {
    await([] { return !front_task(); });
    EXPECT_EQ(shown_texts(), "");
  }

  static std::string field(int prompt) {
    // Fields are read from the current task, so the program's task is made current for as long as
    // this takes.
    const pws_scope as(front());
    return text_in(0, prompt);
  }
  static std::string status() {
    const pws_scope as(front());
    return text_in(0, find_label("@L"));
  }

  static int start(const std::string& name) {
    // The request may carry options behind the name, as start_with passes them.
    text_copy_list(current_pws()->request_text, name.c_str(), 99);
    current_pws()->popup_word = 1;
    return start_program();
  }
  // A program whose print entry is `body`.
  static void start_with(const std::string& body, const char* options = "") {
    // The entries are a table of jumps, counted from one: the third is for printing, and that's
    // where the body goes. The line after screen() runs when the screen has closed, so 9999 tells
    // that the program came to its regular end.
    ASSERT_TRUE(store_program(db, "mine", "",
                              "screen(entries)\nscreen(1,1,0L,\"RG_REPORT\")\nreach(9999)\nend\n"
                              "entries:\ngoto none\ngoto none\ngoto print\nnone:\nreturn\nprint:\n" +
                                  body));
    ASSERT_TRUE(start(std::string("Mine") + options));
  }

  // As a module does: it names the destination, and types the printer's key.
  std::string printed_by_caller() {
    const std::string file = folder.file("report.txt");
    // A file from an earlier call must not pass for this one's. If nothing is printed there is
    // none, and the result is empty.
    std::filesystem::remove(file);
    PWS* const task = front();
    {
      const pws_scope as(task);
      rpt_setup(("F;" + file).c_str());
    }
    // Lowered before the key goes out; otherwise the wait below would end at once on the flag of
    // the printing before.
    task->lower(flag::print_done);
    press("F3");
    await([&] { return task->has(flag::print_done); });
    return squeezed(contents(file));
  }
};

// The same report as C++ functions and as zex text. The body of a page has three lines and the
// heading takes one of them, so two numbers fit: No.1 and No.2 follow Page 1, and No.3 goes to
// Page 2.
TEST_F(launching, a_built_in_program_and_one_in_zex_print_the_same) {
  runner_register(
      "Prt155",
      [](int entry) {
        if (entry == program_entry_number::screen_starts) {
          // The shape and the heading are set as the screen starts, before the first line is
          // printed.
          set_page_shape(4, 3, 80);
          current_pws()->report_area->state.heading_section = first_section;
        }
        for (int n = 1; entry == program_entry_number::print && n <= 3; ++n)
          rm_rprint({.text = (current_pws()->filed_number[0] + std::to_string(n)).c_str(),
                     .place = print_place::column,
                     .column = 5});
        reached = entry;
        return 0;
      },
      [](int) {
        test_program::print("Page " + std::to_string(current_pws()->report_area->state.report_page));
      });
  ASSERT_TRUE(store_program(db, "twin", "", R"(
    word n
    pagelength(4): bodylength(3): pagewidth(80): header(heading): screen(entries)
    screen(1, 1, 0L, "PRT155")
    reach(9999)
    end
    entries:
    goto done
    goto done
    goto print
    print:
    for n = 1 to 3: ??[5]"~#", filed_number(1), n: next
    done:
    return
    heading:
    ??"Page ~", _PAGE)"));
  // Set in the task that starts the programs. They read it from their own, so the start has to
  // hand it on.
  text_copy_max(current_pws()->filed_number[0], "No.", 99);
  for (const char* name : {"prt155", "twin"}) {
    ASSERT_TRUE(start(name));
    EXPECT_STREQ(front()->screen_name, "PRT155");
    EXPECT_EQ(printed_by_caller(), "Page 1|No.1|No.2|Page 2|No.3|") << name;
    press("F9");
    await([] { return reached == program_entry_number::screen_ends && !front_task(); });
  }
}

TEST_F(launching, what_cannot_start_leaves_no_task) {
  // Compared with the pointer after both failures. Neither a name that doesn't exist nor a text
  // whose endwhile has no while may leave a child behind.
  const PWS* const child = current_pws()->child_pws;
  // Keeps the error messages from being shown, which the check in TearDown would count.
  const flag_scope unseen(current_pws(), flag::quiet);
  EXPECT_FALSE(start("nothing"));
  ASSERT_TRUE(store_program(db, "faulty", "", "screen(1,1,0L,\"RG_REPORT\")\nendwhile"));
  EXPECT_FALSE(start("faulty"));
  EXPECT_EQ(current_pws()->child_pws, child);
}

TEST_F(launching, an_end_before_the_screen_closes_it) {
  ASSERT_TRUE(store_program(db, "refuses", "", "reach(1): if 1 end\nscreen(1,1,0L,\"RG_REPORT\")\nreach(2)"));
  ASSERT_TRUE(start("refuses"));
  // The screen never opens, so there's none to wait for at the front; the child itself is watched.
  // That reached is still 1 shows that the line after the screen didn't run.
  await([] { return current_pws()->child_pws.load()->has(flag::ended); });
  EXPECT_EQ(reached, 1);
}

TEST_F(launching, a_generated_report_makes_its_screen_and_prints_by_it) {
  std::ofstream(home->file("c/BYCUST.R$G")) << generated_report;
  ASSERT_TRUE(start("bycust"));
  // What the fields hold by themselves: from the first to the last customer, up to the end of
  // 2026. So invoice 1003 of 01/01/2027 is left out below.
  EXPECT_EQ(field(33) + field(34) + field(35), "(FIRST)(LAST)12312026");
  // Customers come in order of their names. The number below a line counts the lines of its
  // customer: 1 for Anna, then 1 and 2 for Bert. Bert's 100.00 and 25.50 make 125.50, and with
  // Anna's 1,234.56 the total is 1,360.06.
  EXPECT_EQ(
      printed_by_caller(),
      "Page 1|Number Date|1002 02/15/2026 Line 1,234.56|1|Anna Ash 1,234.56|1001 01/15/2026 Line 100.00|1|"
      "1001 01/15/2026 Line 25.50|2|Bert Birch 125.50|All 1,360.06|");
  enter("2000");
  // F3 may come only when the screen has taken the entry, which the status tells.
  await([] { return status() == "From 2000"; });
  EXPECT_EQ(printed_by_caller(), "");
  EXPECT_EQ(status(), "Nothing to print");
  press("F9");
}

TEST_F(launching, the_sample_prints_no_page_when_its_filter_lets_nothing_pass) {
  std::string text = std::string(sample_head) + sample_body;
  // The 14 is the length of the label with its line break, so the prompt becomes the first that
  // the sample builds.
  text.insert(
      text.find("build_screen:\n") + 14,
      R"(put_scr_pmt(-33,"225","292","99","25","Holds","225","432","99","25","~","","","","0","","X","","",""))"
      "\n");
  ASSERT_TRUE(store_program(db, "sample", "", text) && start("sample"));
  press("F3");
  // The status is the sign that the printing is over. Only after it do the files in the folder
  // tell anything.
  await([] { return status() == "Nothing to print"; });
  EXPECT_EQ(files_in(folder.path).size(), 0u);
  press("F9");
}

// The program reports the day after today. If the date was 100 at its start, it reports 101. The
// date then moves on to 101, and the run for the spreadsheet must still report 101, not 102.
TEST_F(launching, a_report_has_one_day_though_midnight_comes_before_its_end) {
  auto& today = get_global_record()->today;
  const std::uint16_t day = today;
  // With this option the preview opens without a press of F3.
  start_with("??\"A line\": reach(jdate(\"TODAY+1\"))", "\xFE-L");
  front("PREVIEW");
  ++today;
  press("F10");  // the program runs once more
  front("PRINTTOEXCEL");
  // Cleared here so that the wait below sees a new run and not the number of an earlier one.
  reached = 0;
  press("F10");
  await([] { return reached && !std::strcmp(front()->screen_name, "PREVIEW"); });
  EXPECT_EQ(reached, day + 1);
  press("F9");
  front("RG_REPORT");
  press("F9");
  // The date belongs to the whole process; later tests would otherwise run on the wrong day.
  today = day;
}

TEST_F(launching, a_program_sets_the_copies_of_its_pages_and_where_they_begin) {
  start_with("ini_report(): set_copies(2): set_printer_margins(300, 200): ??\"Copied\"");
  PWS* const task = front();
  press("F3");
  await([&] { return task->has(flag::print_done); });
  const std::vector<std::string> files = files_in(folder.path);
  ASSERT_EQ(files.size(), 1u);
  // Both copies are in the one file, one after the other.
  EXPECT_EQ(squeezed(text_of_pdf(folder.file(files[0].c_str()))), "Copied|#Copied|#");
  press("F9");
}

// The first program turns the paper and ends. Were this kept for the next, is_across would report
// 1 instead of 2. Neither has a screen, and reached is read right after the starts, without a
// wait.
TEST_F(launching, a_program_without_a_screen_turns_the_paper_back_for_the_next) {
  ASSERT_TRUE(store_program(db, "across", "", "ptr_set_string(\"LANDSCAPE\"): ??\"Wide\""));
  ASSERT_TRUE(store_program(db, "upright", "", "??\"Narrow\": reach(is_across())"));
  ASSERT_TRUE(start("across") && start("upright"));
  EXPECT_EQ(reached, 2);
}

TEST_F(launching, the_preview_opens_at_once_and_runs_the_program_again_for_a_spreadsheet) {
  // The variable outlives a run of the print entry, so it counts the runs: 1 for the preview, 2
  // when the spreadsheet has made the program print again.
  start_with("word runs\nruns = runs + 1: ??\"A line\"\n_DONE = 1: formfeed(1): reach(runs)", "\xFE-L");
  front("PREVIEW");
  ASSERT_TRUE(put_setting(db, "EXCEL FOLDER", folder.path.c_str()));
  press("F10");
  front("PRINTTOEXCEL");
  press("F10");
  await([] { return reached == 2 && !std::strcmp(front()->screen_name, "PREVIEW"); });
  // The spreadsheet is the one file; the preview itself has left none in the same folder.
  EXPECT_EQ(files_in(folder.path).size(), 1u);
  press("F9");
  front("RG_REPORT");
  press("F9");
}

TEST_F(launching, the_user_gets_out_of_endless_loops) {
  // Each loop is caught in another state: reckoning, printing, waiting for an answer to its own
  // message or to an error, and showing a second screen. In the last three something else is in
  // front, which has to be answered or closed as well.
  const struct {
    const char* again;
    std::vector<const char*> keys;  // more than one: each goes to what waits
  } loops[] = {{"", {"Esc"}},
               {"??\"A line\"", {"F9"}},
               {"msg_window(\"Again\")", {"Esc", "Esc"}},
               {"dadfil(0, \"NOTHING\")", {"Esc", "Esc"}},
               {"screen(1, 1, 0L, \"SAMPLE\")", {"Ctrl+Pause", "F9"}}};
  for (const auto& loop : loops) {
    start_with(std::string("while 1: reach(1): ") + loop.again + ": endwhile");
    PWS* const task = front();
    press("F3");
    // The loop sets 1 before it does what the case is about, so the keys can't come before it
    // runs.
    await([] { return reached == 1; });
    for (const char* key : loop.keys) {
      // The second screen opens after reached has been set; a key sent earlier would miss it.
      if (std::strstr(loop.again, "SAMPLE")) front("SAMPLE");
      // A single key goes to the program's own window. Where there are several, the front window
      // is looked up anew for each, since the key before may have closed one.
      send_key(loop.keys.size() > 1 ? front()->task_window.load() : task->task_window.load(), key);
    }
    await([&] { return task->has(flag::print_done); });
    EXPECT_EQ(files_in(folder.path).size(), 0u) << loop.again;
    press("F9");
    // Being stopped ends the printing, not the program: its screen still closes by F9 and the line
    // after it runs.
    await([] { return reached == 9999 && !front_task(); });
  }
  take_shown();
}

TEST_F(launching, a_program_that_the_menu_or_a_module_has_started_can_be_cancelled_too) {
  ASSERT_TRUE(store_program(db, "bare", "", "while 1: reach(1): endwhile"));
  // Raised just for the start, which has to return although the program never ends. It's lowered
  // before the assertion, because a failure there leaves the test and would keep it raised for the
  // others.
  get_global_record()->global_flags |= state_bit::menu_running;
  const int started = start("bare");
  get_global_record()->global_flags &= ~state_bit::menu_running;
  ASSERT_TRUE(started);
  await([] { return reached == 1; });
  send_key(front_task()->task_window, "Esc");
  await([] { return !front_task(); });

  reached = 0;
  start_with("while 1: reach(1): endwhile");
  PWS* const task = front();
  // The key comes as from a module, not through a window, and puts the task in script mode. Esc
  // must stop the loop even so.
  put_auto_spec_key(task, key::f3);
  await([] { return reached == 1; });
  ASSERT_TRUE(task->script_mode);  // ctrlc hears nothing now
  send_key(task->task_window, "Esc");
  await([&] { return task->has(flag::print_done); });
  press("F9");
  await([] { return reached == 9999 && !front_task(); });
  take_shown();
}

// ZEX_FUZZ_SCREENS asks for so many, and for others each time.
TEST_F(launching, no_prompt_that_a_program_asks_for_breaks_its_screen) {
  const char* const more = std::getenv("ZEX_FUZZ_SCREENS");
  // Without the variable the seed is fixed, so the same 25 screens come in each run and a failure
  // can be repeated.
  std::mt19937 dice(more ? std::random_device()() : 1);
  const auto any_text = [&]() -> std::string {
    const char* const texts[] = {"",
                                 "0",
                                 "1",
                                 "25",
                                 "300",
                                 "-7",
                                 "99999",
                                 "~",
                                 "##/##/####",
                                 ">###.##",
                                 "@",
                                 "{{s999}}{x",
                                 "0123456789ABCDEFGHIJKLMNOPQRSTUV"};
    // Four times in five a text from the list, otherwise a number. Combining two draws by & leaves
    // fewer bits set than a single draw would.
    return dice() % 5 ? texts[dice() % std::size(texts)] : std::to_string(dice() & dice());
  };
  for (int screens = more ? std::atoi(more) : 25; screens--;) {
    std::string text = "screen(entries)\nscreen(1,1,0L,\"RG_REPORT\")\nend\nentries:\ngoto build\nbuild:\n";
    // Three prompts to a screen: 33, one of 34 to 36, and -37 or, one time in four, -510. The
    // field is then filled under the number without its sign.
    for (const int prompt : {33, 34 + static_cast<int>(dice() % 3), dice() % 4 ? -37 : -510}) {
      text += "put_scr_pmt(" + std::to_string(prompt);
      for (int n = 0; n < 19; ++n) text += ",\"" + any_text() + "\"";
      text += ")\nfdput(0L," + std::to_string(std::abs(prompt)) + ",1,\"" + any_text() + "\")\n";
    }
    ASSERT_TRUE(store_program(db, "odd", "", text) && start("odd"));
    PWS* const task = current_pws()->child_pws;
    // The program may end during the loop, and its flags are read after that, so the task is held
    // until the round is over.
    const in_use kept(task);
    // Seven keys from the list, then F9 up to 33 times, because one F9 may not be enough to leave
    // a screen. Each is put only when the task waits for keys or has ended.
    for (int n = 0; n < 40; ++n) {
      await([&] { return task->has(flag::ended) || waits_for_keys(task); });
      constexpr std::uint16_t keys[] = {'1', key::enter, key::down, 'a', key::tab, key::up, key::enter};
      if (!task->has(flag::ended)) put_key(task, {n < std::ssize(keys) ? keys[n] : std::uint16_t{key::f9}});
    }
    ASSERT_TRUE(task->has(flag::ended)) << text;
    ASSERT_EQ(shown_texts().find("fault in itself"), std::string::npos) << text;
  }
}

TEST_F(launching, the_stepper_shows_each_line_before_it_runs) {
  std::ofstream(folder.file("steps.R$G")) << "reach(1)\n\nreach(2 * 1)\nreach(3)\nreach(4)";
  for (const auto& [last, result] : {std::pair{"Q", 1}, {"C", 4}}) {
    for (const char* answer : {"", last}) answer_next(answer);
    text_copy_max(current_pws()->request_text, folder.file("steps.S$G").c_str(), 99);
    debug_program();
    EXPECT_EQ(reached, result);
    const std::vector<shown_text> shown = take_shown();
    ASSERT_EQ(shown.size(), 2u);
    EXPECT_TRUE(shown[1].text.starts_with("Line 3: reach(2 \xD7 1)")) << shown[1].text;
  }
}

}

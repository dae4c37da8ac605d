// The report language: what programs compute and read, what they can't, and that each comes to an end.
#include <fstream>
#include <random>
#include <thread>
#include "keyin/keyin.h"
#include "pws.h"
#include "rptout/rptout.h"
#include "runner/runner.h"
#include "scriptcomp/scriptcomp.h"
#include "scriptcomp/tokens.h"
#include "scripttypes/scripttypes.h"
#include "tables/defaults.h"
#include "tables/emp.h"
#include "tables/tj.h"
#include "tests/fixtures/reported_books.h"

namespace {

// Programs report through this one text, as say() adds to it. run() clears it, so results of two
// programs can't mix.
std::string said;
void say(const std::string& text) { said += (said.empty() ? "" : " ") + text; }
// The variable exists for the sake of its initialiser, which makes say known to the compiler of
// programs before the first test runs.
const bool bound = zex_bind("say", say);

using program = std::unique_ptr<zex_program, decltype(&zex_free)>;
program compiled(const std::string& text, std::string* error = nullptr) {
  // The buffer is zeroed and its last byte is withheld from the compiler, so the cause ends
  // properly even if it fills the whole room.
  char cause[300] = "";
  program p(zex_compile(text.c_str(), cause, sizeof cause - 1), zex_free);
  if (error) *error = cause;
  return p;
}

// What it has said, or why it doesn't compile.
std::string run(const std::string& text) {
  said.clear();
  // A cancelled program leaves its mark here, and the next one would stop at once if it weren't
  // taken back.
  make_report_area()->abort = 0;
  // On success the cause is empty and leaves said empty for the program to fill. On failure the
  // cause itself is what run() returns.
  if (const program p = compiled(text, &said)) zex_run_main(p.get());
  return said;
}

struct example {
  const char *text, *result;
};
// Puts the same text before and behind each example. Lines in before count, so an error in an
// example is told with a line that includes them.
void expect_all(std::initializer_list<example> examples, const std::string& before = "",
                const char* behind = "") {
  for (const example& e : examples) EXPECT_EQ(run(before + e.text + behind), e.result) << e.text;
}

struct zex : reported_books {};

TEST_F(zex, expressions) {
  // What the less obvious ones pin down: 8 / 3 is 2 between whole numbers; + binds more tightly
  // than <<, and << more tightly than |, so 268435456 | 4 comes out; # before a value means not; a
  // negative end of a substring counts from the back, so "abcdef"[2,-2] is "bcde"; word() keeps 16
  // bits, 70000 - 65536 = 4464; the smallest number divided by -1 must give itself and not bring
  // the process down.
  expect_all(
      {{"1 + 2 * 3 - 8 / 3", "5"},
       {"7 / 2.0", "3.5"},
       {"0.1 + 0.2", "0.3"},
       {"5 / 0 + 5 % 0", "0"},
       {"1L<<28 | 1 << 1 + 1", "268435460"},
       {"6 & 62 = 0", "0"},
       {"#0 + #5", "1"},
       {"1 = 2 or 2 == 2 AND 3 # 4", "1"},
       {"(-9223372036854775807 - 1) / -1", "-9223372036854775808"},
       {"\"a\" + chr(34) + \"b\"\"\" + chr(\"cd\") + chr(0)", "a\"b\"c"},
       {"\"12.5x\" + 1", "13.5"},
       {"\"10\" > 9 and \"10\" < \"9\" and \"a  \" = \"a\" and chr(\"\") = chr(0)", "1"},
       {"\"abcdef\"[2,-2] + \"abcdef\"[5;9] + \"\"[1,-2] + \"abc\"[-1,-1]", "bcdeefc"},
       {"str(word(70000)) + \" \" + str(unsigned(-1)) + \" \" + str(lword(1.15 * 100))", "4464 65535 115"},
       {"instr(\"abc\", \"c\") * 100 + instr(\"abc\", \"x\") * 10 + instr(\"\", \"\")", "301"},
       {"len(ltrim(rtrim(\"  a b \"))) + max(1, 7, 3)", "10"},
       {"stodt(jdate(\"12/31/2026\") + 1)", "01012027"},
       {"jdate(\"12312026\") > \"1/5/2026\" and jdate(\"12312026\") < \"01012027\"", "1"},
       {"which1(2,\"a\",\"b\") + which2(0,\"c\") + whichn(7,1,\"x\",7,\"d\") + whichbit(6,\"x\",\"e\") + "
        "nonblank(\" \",\"f\") + which1(3,\"x\")",
        "bcdef"}},
      "say(", ")");
}

TEST_F(zex, statements) {
  // An else belongs to the nearest if. A goto may leave a for loop for good, and the loop starts
  // afresh next time. A section without return runs on into the next one, which gives "1 2 3".
  // Declarations may follow their use, and repeated ones are merged to the larger size: a has
  // three elements of 5 characters, and sizeof adds the end. "and" and "or" skip what no longer
  // matters. In using, 0L ends the values, and masks left over print as blanks.
  expect_all(
      {{"if 0 say(1): say(2) else say(3): say(4)", "3 4"},
       {"if 1 then if 0 say(1) else say(2) else say(3)", "2"},
       {"i = 2: if i == 1 say(1) else &\n if i == 2 say(2) else &\n  say(3)", "2"},
       {"if 1 AND&\n  0 say(1) else say(2) ! a comment &\nsay(\"a!&\n  b\")", "2 a!b"},
       {"for i = 1 to 9 step 2\nif i = 3 continue\nif i = 7 break\nsay(i)\nnext i", "1 5"},
       {"for i = 2 to 1: say(i): next: for i = 2 to 1 step -1: say(i): next", "2 1"},
       {"for i = 32766 to 32767: say(i): next", "32766 32767"},
       {"while k < 2\nk = k + 1\nfor i = 1 to 5\ngoto on\nnext\non:\nsay(k)\nendwhile", "1 2"},
       {"call a: say(3): end\na:\nsay(1)\nb:\nsay(2): return", "1 2 3"},
       {"a(2) = \"x\": say(a(1) + a(2) + a(3)): say(sizeof(a(1)))\nstring a(2)[5]\nstring a(3)[4]", "x 6"},
       {"i = \"\": big = 1L << 40: say(i): say(big)\nlword big", "0 1099511627776"},
       {"if 0 and say(1) or 1 or say(2) say(3)", "3"},
       {"for i = 1 to 3\nhold_changed(-1)\nif i = 1 s = \"Marlow\"\nif i = 2 s = \"MARLOW\"\n"
        "if i = 3 s = \"Elkford\"\nsay(changed(s))\nnext",
        "0 0 1"},
       {"using(99, \"##^## ' /  / ' /--/ ~! \\# ###\", s, 1234.6, jdate(\"01022026\"), \"abcdef\", \"z\", "
        "0L): say(s)",
        "12.35 01/02/26 abcd z! #    "},
       {"using(99, \"|' /  / '|\", s, 0, 0L): say(s)", "|        |"}},
      "word i, k\nstring s[10]\n");
}

TEST_F(zex, errors_tell_line_and_cause) {
  // A statement continued with & is counted by the lines it really occupies. An open while is told
  // with the line where it begins, as the end of the program would help nobody to find it.
  expect_all({{"\nx = 1", "line 2: X isn't declared"},
              {"say(1 &\n + (2)", "line 2: \")\" is expected, not the end of the line"},
              {"say(1))", "line 1: the end of the statement is expected, not \")\""},
              {"say(\"a)", "line 1: a closing quote is missing"},
              {"while 1\n\nnext", "line 3: next without for"},
              {"\nwhile 1\nsay(1)", "line 2: while without endwhile"},
              {"goto nowhere", "line 1: there is no section NOWHERE"},
              {"a:\na:", "line 2: there are two sections A"},
              {"word a\nstring a", "line 2: A is declared as something else already"},
              {"len(1, 2)", "line 1: LEN takes 1 argument"},
              {"system(\"ls\")", "line 1: there is no function SYSTEM"},
              {"say($COLOUR OF NV$)", "line 1: there is no field COLOUR OF NV"},
              {"say($NUMBER OF NV->NAME OF NAME$)", "line 1: no relation leads to NAME OF NAME"},
              {"say($NUMBER OF NOTHING$)", "line 1: there is no file NOTHING"}});
}

TEST_F(zex, faults_at_run_time_are_told_once) {
  // Both 3 and 4 lie outside a(2), and absent is called twice, but each fault is told once. The
  // program goes on with 0 in place of the missing result: 2 + 0, then 0.
  EXPECT_EQ(
      run("word a(2), i, absent()\nfor i = 2 to 4: a(i) = i: next\nsay(a(2) + absent())\nsay(absent())"),
      "2 0");
  EXPECT_EQ(shown_texts(),
            "Program, line 2: A has no element 3Program, line 3: the function ABSENT isn't there");
  // Endless calls end the program, unlike the faults above: say(1) isn't reached. The text
  // expected below holds only the newest message, since shown_texts() hands over just what has
  // come since it was last asked.
  EXPECT_EQ(run("again:\ncall again\nsay(1)"), "");
  EXPECT_EQ(shown_texts(), "Program, line 2: calls lie too deep within one another");
}

TEST_F(zex, bound_functions_change_variables) {
  // The parameter types decide how arguments arrive: pointers get the program's own variables,
  // whose new contents the program sees afterwards, and a double gets a converted value. The plus
  // turns the lambda into the plain function pointer that carries these types. 3 / 2 is 1.5, and
  // half of 1L << 40 is 549755813888.
  zex_bind(
      "halve", +[](char* text, std::int64_t* number, double factor) {
        std::strcat(text, "!");
        *number /= 2;
        return factor / 2;
      });
  EXPECT_EQ(run("string s\ndoubleint n\ns = \"a\": n = 1L << 40: say(halve(s, n, 3)): say(s + str(n))"),
            "1.5 a!549755813888");
  // A constant has no place to write to, which is noticed when compiling, before anything runs.
  EXPECT_EQ(run("halve(\"a\", 1, 1)"), "line 1: argument 1 of HALVE must be a variable");
}

TEST_F(zex, references) {
  expect_all(
      {{"$NUMBER OF NV$ + $description(2) of nv$", "1001Line 2"},
       {"$SHIPPED OF NV$ * 3", "4.5"},
       {"$AMOUNT((2*2)-2) OF NV$ + $TOTAL OF NV$", "15100"},
       {"len($DESCRIPTION(-1) OF NV$)", "13"},
       {"$DESCRIPTION(3) OF NV$ + str($AMOUNT(3) OF NV$) + $NAME OF NAME$", "0"},
       {"eor($DESCRIPTION(2) OF NV$) * 10 + eor($DESCRIPTION(3) OF NV$)", "1"},
       {"$JOURNAL OF NV$->$NAME OF TJ->CODE OF NAME$", "BERT"},
       {"$JOURNAL OF NV->CODE OF NAME$", ""},
       {"stodt($DATE OF NV$)", "01152026"},
       {"CUSTOMER OF NV = find_name(\"bert\") and find_dma($CUSTOMER OF NV->NAME OF NAME$) = CUSTOMER OF NV",
        "1"},
       {"get_file_id(dma(open_select(NAME), CUSTOMER OF NV)) = dadfil(_DBAPL, \"NAME\") and $CODE OF NAME$ = "
        "\"BERT\"",
        "1"},
       {"$FIELD SHIP VIA OF NV$ * 100 + $INDEX CUSTOMERS_ORDER OF NV$ * 10 + $RELATION ORDER OF NV$", "323"},
       {"$SETTINGS(18) OF SYSTEM$", "Test"}},
      "select(open_select(NV))\nsay(", ")");
}

TEST_F(zex, selections) {
  // Walks NV by number and breaks where the condition in end holds, with _KEY as the key just
  // reached. At last select(0) is tried, and as no "?" is expected anywhere, a handle of 0 must
  // yield nothing.
  const auto numbers = [](const std::string& start, const std::string& end = "0") {
    return run("word h\nh = open_select(NV by NUMBER)\n" + start + "\nwhile select(h)\nif " + end +
               " break\nsay($NUMBER OF NV$)\nendwhile\nif select(0) say(\"?\")");
  };
  EXPECT_EQ(numbers("restart(h)"), "1001 1002 1003");
  EXPECT_EQ(numbers("restart(h): reverse(h)"), "1003 1002 1001");
  // The blank within the number makes no difference to where the walk starts.
  EXPECT_EQ(numbers("restart(h >= str(\"10 02\"))"), "1002 1003");
  EXPECT_EQ(numbers("restart(h >= \"(first)\")", "str(_KEY[1;14]) > str(\"1002\")"), "1001 1002");
  // Neither "(LAST)" nor an empty text is a limit: no key counts as greater, so reports whose end
  // was left open read up to the last record.
  EXPECT_EQ(numbers("", "str(_KEY[1;14]) > str(\"(LAST)\") or _KEY[1;14] > \"\""), "1001 1002 1003");
  EXPECT_EQ(numbers("close_select(h)"), "");

  // The same with dates, which are compared as day numbers. The walk starts in February, so the
  // record of January is left out.
  const auto days = [](const std::string& end) {
    return run(
        "word h\nh = open_select(TJ by DATE)\nrestart(h >= jdate(\"02012026\"))\nwhile select(h)\n"
        "if unsigned(_KEY[1;14]) > jdate(\"" +
        end + "\") break\nsay(stodt(unsigned(_KEY[1;14])))\nendwhile");
  };
  EXPECT_EQ(days("02152026"), "02152026");
  for (const char* open : {"(LAST)", "(ALL)"}) EXPECT_EQ(days(open), "02152026 03152026");
  // The codes differ only in their 15th character, one more than _KEY[1;14] names. The comparison
  // must still stop before the third, so it can't simply cut the key to 14.
  for (const char* code : {"GARDEN-CENTRE-1", "GARDEN-CENTRE-2", "GARDEN-CENTRE-3"}) put_name(db, code, code);
  EXPECT_EQ(run("word h\nh = open_select(NAME by CODE)\nrestart(h >= \"GARDEN-CENTRE-1\")\nwhile select(h)\n"
                "if str(_KEY[1;14]) > str(\"GARDEN-CENTRE-2\") break\nsay($CODE OF NAME$)\nendwhile"),
            "GARDEN-CENTRE-1 GARDEN-CENTRE-2");

  // Journal records that belong to no document, as opening balances do.
  EXPECT_EQ(run("word h\nh = open_select(TJ)\nwhile select(h)\nsay($AMOUNT(1) OF TJ$)\nendwhile"),
            "-10000 -123456 500");
}

TEST_F(zex, temporary_index) {
  // A call of tmpidx that begins with 0L lays down type and size of the key. Later calls add an
  // entry each: the value to sort by, then the address of the record, with 0L as the end of the
  // list. Handle h walks the records to fill the index, and t reads them back in its order.
  const auto sorted = [](const std::string& type, const std::string& by,
                         const std::string& start = "restart(t)") {
    return run("word h, t\ndoubleint at\nh = open_select(NV): t = open_select(NV by temp)\ntmpidx(0L, " +
               type + ",8, 0L)\nwhile 1\nat = select(h): if at = 0 break\ntmpidx(&" + by +
               ",8, &at,8, 0L)\nendwhile\n" + start + "\nwhile select(t): say($NUMBER OF NV$): endwhile");
  };
  EXPECT_EQ(sorted("_DOUBLEINT", "$TOTAL OF NV$"), "1003 1001 1002");
  // Divided by a million, the totals lie between -1 and 1, so keys cut to whole numbers would all
  // be equal. The minus sign turns the order round.
  EXPECT_EQ(sorted("_DOUBLE", "(-$TOTAL OF NV$ / 1000000.0)"), "1002 1001 1003");
  // The names differ only after 24 equal characters, though the key is declared with 8. 1001 and
  // 1002 have the same customer and keep the order in which they were added.
  EXPECT_EQ(sorted("_STRING", "(\"The same long beginning \" + $CUSTOMER OF NV->NAME OF NAME$)"),
            "1003 1001 1002");
  EXPECT_EQ(sorted("_DOUBLEINT", "$TOTAL OF NV$", "reverse(t)"), "1002 1001 1003");
  // 1003 has a total of -5.00 and lies before the start.
  EXPECT_EQ(sorted("_DOUBLEINT", "$TOTAL OF NV$", "restart(t >= 0)"), "1001 1002");
}

TEST_F(zex, other_companies) {
  const std::string name = "other" + std::to_string(getpid()), path = temporary_folder() + name + ".dat";
  // The other company is made, filled and closed again, so the program itself has to open it, by
  // its mere name without folder and extension.
  ASSERT_TRUE(new_company(path.c_str(), "Other"));
  const int other = kelopen(path.c_str());
  put_invoice(other, "1002A", put_name(other, "CARL", "Carl"), 1, {1});
  kelclose(other);
  // Section add runs once for each company and puts the records of both into one index, each with
  // the number of its database. When they are read back, the customer must be looked up in the
  // company the record came from. 1002A belongs to CARL and sorts between 1002 and 1003.
  EXPECT_EQ(run("word h, t\ndoubleint at\nt = open_select(NV by temp)\ntmpidx(0L, _STRING,14, _DBNUM,2, "
                "0L)\ncall add\n"
                "if #open_database(\"" +
                name +
                "\",\"0\") end\ncall add\n"
                "while select(t): say($CUSTOMER OF NV->CODE OF NAME$): endwhile\nend\n"
                "add:\nh = open_select(NV)\nwhile 1\nat = select(h): if at = 0 return\n"
                "tmpidx(&$NUMBER OF NV$,14, &_DATABASE_ID,2, &at,8, 0L)\nendwhile"),
            "BERT BERT CARL ANNA");
  // When the program has ended, the company of before is the current one again, and the one it
  // opened is closed.
  EXPECT_EQ(current_database(), db);
  EXPECT_EQ(find_database(path.c_str()), 0);
  disk_remove(path.c_str());
}

TEST_F(zex, sample_report) {
  const program p = compiled(std::string(sample_head) + sample_body);
  // The main part only opens the screen and then waits. Printing starts from an entry of the
  // program, as when somebody confirms the screen.
  ASSERT_EQ(zex_run_main(p.get()), zex_result::waits_for_screen);
  EXPECT_STREQ(zex_screen_name(p.get()), "RG_REPORT");
  // A sum follows the records of each customer: 125.50 + 1,234.56 = 1,360.06.
  EXPECT_EQ(printed_by(p.get()),
            "1001                                    125.50\n"
            "1002                                  1,234.56\n"
            "bert Birch                            1,360.06\n"
            "1003                                     -5.00\n"
            "Anna Ash                                 -5.00\n");
  EXPECT_EQ(zex_run_entry(p.get(), 4), zex_result::returned);
  // Run again after printing, the main part comes to its end instead of waiting for the screen
  // once more.
  EXPECT_EQ(zex_run_main(p.get()), zex_result::ended);
}

// As the designer writes an export: neither 256.00 nor a leading blank is the end of the lines.
TEST_F(zex, an_export_has_all_lines_of_a_record) {
  // The amounts are chosen for the loop's test of chr(item) against chr(0). 25600 is 100 x 256, so
  // its lowest byte is 0. 32 is the code of a blank, and a text of blanks equals an empty one.
  // Taken literally, either would end the lines too early, and so would the blank that begins the
  // second description.
  record_buffer* r = rcredl(db, put_invoice(db, "1004", anna, date_text_to_day("04012026"), {25600, 32, 7}));
  occ_put_text2(r, nv::text::description, 2, " Set in");
  rcwrtd(db, r);
  std::string text = R"zex(pagelength(66): bodylength(66): pagewidth(4000): screen(screen)
    word sel_handle
    string exp1_str[250],exp2_str[1000]
    _ENVIRONMENT = (1<<10)
    sel_handle = open_select(NV)
    screen(1|64,1,0L,"RG_REPORT")
    end
    screen:
    goto run_report
    run_report:
    ini_report()
    restart(sel_handle >= "1004")
    select(sel_handle)
    ??str(chr(34));
    using(sizeof(exp1_str)-1,"' /  /   '",exp1_str,str($DATE OF NV$),0L)
    ??exp1_str;)zex";
  // Adds one column of the export per pass. The program joins the lines with semicolons, and
  // exp2_str[1,-2] drops the last of them. It empties exp2_str at the end, or the next column
  // would begin with this one's values.
  for (const auto& [column, mask] : {std::pair{"AMOUNT", "#####^##"}, {"DESCRIPTION", "~"}}) {
    const std::string item = std::string("$") + column + "(MULT1) OF NV$";
    text += "\n??str(chr(34))+\",\"+chr(34);\nfor MULT1 = 1 to 32200\nif chr(" + item +
            ") = chr(0) break\nusing(sizeof(exp1_str)-1,\"" + mask + "\",exp1_str,str(" + item + R"zex(),0L)
      exp1_str = ltrim(rtrim(exp1_str))
      exp2_str = exp2_str + exp1_str + ";"
      next
      exp2_str = exp2_str[1,-2]
      ??exp2_str;
      exp2_str = "")zex";
  }
  const program p = compiled(text + "\n??str(chr(34));\nlinefeed(1)\n_DONE = 1\nformfeed(1)\nreturn", &said);
  ASSERT_TRUE(p) << said;
  zex_run_main(p.get());
  EXPECT_EQ(printed_by(p.get(), 0), "\"04/01/2026\",\"256.00;0.32;0.07\",\"Line 1;Set in;Line 3\"\n");
  EXPECT_EQ(run("_SUBFIELD = 3\n_SUBFIELD = (_SUBFIELD + 1) / 2\nsay(_SUBFIELD)"), "3");
}

TEST_F(zex, wrapped_text_loses_nothing_in_its_field) {
  // Claims to have opened the file, so that no other program is started on the desktop.
  report_desktop.open_file = [](const char*) { return true; };
  rpt_setup(("A;" + printed_file).c_str());
  // Breaks off a line at a time until nothing is left. The bar after each makes blanks at the end
  // of a line visible.
  const auto lines = [](const std::string& device, const std::string& text) {
    return run("string line, rest\nrest = " + text + "\nwhile rest # \"\": say(linebreakxc(" + device +
               ", rest, 6, line, rest) + \"|\"): endwhile");
  };
  EXPECT_EQ(lines("2", "\"ill ill WWWWWW\""), "ill| ill| WWWW| WW|");
  EXPECT_EQ(lines("0", "\"ill ill\" + chr(13) + chr(13) + \"a\""), "ill ill|  | a|");
  // A number with a sign or a decimal point is replaced by asterisks when it is too wide, because
  // a part of it would read as another amount. Plain digits may go on in the next line on device
  // 2, but not on device -2. Device 3 breaks even a number with a decimal point.
  EXPECT_EQ(lines("2", "\"-98765.50\""), "******|");
  EXPECT_EQ(lines("2", "\"987.65\""), "987.65|");
  EXPECT_EQ(lines("2", "\"3195550100\""), "319555| 0100|");
  EXPECT_EQ(lines("-2", "\"3195550100\""), "******|");
  EXPECT_EQ(lines("-2", "\"319555\""), "319555|");
  EXPECT_EQ(lines("3", "\"4210.01\""), "4210.0| 1|");
}

TEST_F(zex, brackets_hide_what_a_program_says_and_not_what_it_prints) {
  // What stands in double brackets or double braces of a mask isn't printed, but a ~ in there
  // still uses up its value: the 7 is gone, and the second ~ gets the next text. Brackets within a
  // value are data and come out as they are.
  const program p = compiled(R"zex(screen(screen)
    screen:
    goto run_report
    run_report:
    ini_report()
    ??"Oats[[ ~ hidden]], ~", 7, "[[old crop]]"
    ??"[[hidden]]all, {{a0}}{~}", "{new} crop"
    _DONE = 1
    formfeed(1)
    return)zex");
  zex_run_main(p.get());
  EXPECT_EQ(printed_by(p.get(), 0), "Oats, [[old crop]]\nall, {new} crop\n");
}

// Confinement ----------------------------------------------------------------------------------------------

TEST_F(zex, secrets_and_other_files_are_out_of_reach) {
  // A value is stored first, because otherwise the search for "hash" further down would find
  // nothing in any case and prove nothing.
  record_buffer* settings = rconel(db, defaults::record);
  occ_put_text(settings, defaults::text::settings, defaults::settings::supervisor_password, "hash");
  rcwrtd(db, settings);
  expect_all({{"$PASSWORD OF USERS$", "line 1: there is no field PASSWORD OF USERS"},
              {"$CARD_TOKENS OF NAME$", "line 1: there is no field CARD_TOKENS OF NAME"},
              {"$69 OF NAME$", "line 1: there is no field 69 OF NAME"},
              {"$$FIELD CODE OF NAME$ OF NAME$", "line 1: there is no field  OF NAME"},
              {"instr($SETTINGS(44) OF SYSTEM$ + $SETTINGS(-1) OF SYSTEM$, \"hash\")", "0"},
              {"str(dma(open_select(NV), 4711)) + $NUMBER OF NV$ + str(get_file_id(-8))", "47110"},
              {"dma(open_select(NV), find_name(\"ANNA\")) and $NUMBER OF NV$ = \"\"", "1"}},
             "say(", ")");

  load_modules(modules_folder().c_str());
  EXPECT_EQ(run("say(call_export(\"nv\", \"delet\", \"\")): say(call_export(\"runner\", \"basic\", \"5\"))"),
            "1 0");

  // A file that is neither a program nor a company must be left alone: it can't be read as a
  // program, launch says nothing from it, and open_database gives 0. Its 21 bytes are still there
  // afterwards.
  std::ofstream(printed_file) << "say(\"a private file\")";
  std::string text;
  EXPECT_FALSE(read_program_file(printed_file.c_str(), &text));
  EXPECT_EQ(run("launch(\"" + printed_file + "\", 1, 1): say(open_database(\"" + printed_file + "\"))"), "0");
  EXPECT_EQ(shown_texts().find("private"), std::string::npos);
  EXPECT_EQ(std::filesystem::file_size(printed_file), 21u);

  // An empty file that merely has the extension of a company must not be turned into one, so its
  // size stays 0.
  const std::string empty = file + std::filesystem::path(file).extension().string();
  std::ofstream{empty};
  EXPECT_EQ(run("say(open_database(\"" + empty + "\"))"), "0");
  EXPECT_NE(shown_texts().find("is no company"), std::string::npos);
  EXPECT_EQ(std::filesystem::file_size(empty), 0u);
  std::filesystem::remove(empty);
}

// Whoever has no right to payroll gets at it neither by its table, by a link, nor through another company.
TEST_F(zex, pay_and_other_companies_are_read_with_the_rights_of_the_user) {
  // One figure, 420000, stands for everything that is to be kept from others. It is the salary,
  // the amount of the paycheck, and what the fourth program says when it gets into the other
  // company, so a single search finds it by whichever way it came out.
  record_buffer* employee = rcalc(db, dadfil(db, emp::table));
  occ_put_text(employee, emp::text::code, 1, "ANNA");
  put_fixed_int(employee, emp::fixed::salary, 420000);
  const mlDMA pay = rcwrtd(db, employee);
  record_ptr name(rcredl(db, anna));
  // Links the name to the employee, for the program that reaches the salary through NAME.
  occ_put_value(name.get(), name::value::employee, 1, pay);
  ASSERT_TRUE(rcwrtd(db, name));

  record_buffer* paycheck = rcalc(db, dadfil(db, tj::table));
  occ_put_text(paycheck, tj::text::amount, 1, "420000");
  put_fixed_int(paycheck, tj::fixed::kind, tj::kind::paycheck);
  occ_put_value(paycheck, tj::value::name, 1, anna);
  ASSERT_TRUE(rcwrtd(db, paycheck));

  const std::string beside = "other" + std::to_string(getpid()), path = temporary_folder() + beside + ".dat";
  ASSERT_TRUE(new_company(path.c_str(), "Other"));
  const std::string programs[] = {
      "word h\nh = open_select(EMP)\nif select(h) # 0 say($SALARY OF EMP$)",
      "word h\nh = open_select(NAME)\nif select(h) # 0 say($EMPLOYEE OF NAME->SALARY OF EMP$)",
      "word h\nh = open_select(TJ by KIND)\nrestart(h >= 3)\nif select(h) # 0 say($AMOUNT OF TJ$)",
      "if #open_database(\"" + beside + "\") say(\"refused\") else say(\"420000\")"};
  ASSERT_TRUE(create_administrator("ANNA", "secret") && sign_on("ANNA", "secret"));
  // With full rights every way must lead to the figure. Otherwise the later refusals might only
  // mean that a program doesn't work.
  for (const std::string& program : programs) EXPECT_EQ(run(program), "420000") << program;

  kelclose(company_slot);
  // Until now the other company had no users, and ANNA could open it. With BOSS as its
  // administrator it has some, and she isn't among them. Only one company can be in the slot, so
  // each is closed before the next is opened.
  ASSERT_TRUE(open_books(path) && create_administrator("BOSS", "secret"));
  kelclose(company_slot);
  ASSERT_TRUE(open_books(file) && sign_on("ANNA", "secret"));
  EXPECT_EQ(run(programs[3]), "refused");
  // CARL may sign on to this company but has only the area of sales.
  ASSERT_TRUE(put_user({.name = "CARL", .areas = {area::sales}}, "secret") && sign_on("CARL", "secret"));
  for (const std::string& program : programs)
    EXPECT_EQ(run(program).find("420000"), std::string::npos) << program;
  EXPECT_NE(shown_texts().find("no right to see this part of the payroll"), std::string::npos);
  disk_remove(path.c_str());
}

TEST_F(zex, every_loop_can_be_cancelled) {
  // Static, because a lambda that captures something couldn't be bound as a plain function.
  static std::atomic<bool> running;
  zex_bind(
      "runs", +[] {
        running = true;
        wake(&running);
      });
  // Doubling 14 times gives 16,384 characters. Each instr then looks for 8,000 of them and a "b"
  // that isn't there. With 3,000 such statements in a row, a program that looked for the key only
  // at jumps would react far too late.
  std::string slow = "string s\nword i\ns = \"a\"\nfor i = 1 to 14: s = s + s: next\nwhile 1\n";
  for (int n = 0; n < 3000; ++n) slow += "i = instr(s, s[1;8000] + \"b\")\n";  // between two jumps
  slow += "endwhile";
  for (const char* endless :
       {"while 1: endwhile", "a:\ngoto a", "word i\nfor i = 1 to 2 step 0: next",
        "while 1: pause(99999999): endwhile",
        "word h\nh = open_select(NV)\nwhile 1: restart(h): select(h): endwhile", slow.c_str()}) {
    running = false;
    // Presses the key only after the program has called runs(), so the loop itself is cancelled
    // and not the compiling. The task is fetched on the test's thread, since the program runs
    // there and looks for the key there.
    std::thread user([task = current_pws()] {
      wait_until(&running, [] { return running.load(); });
      task->pressed_keys |= pressed_key::ctrl_break;
    });
    make_report_area()->abort = 0;
    EXPECT_EQ(zex_run_main(compiled(std::string("runs()\n") + endless).get()), zex_result::stopped)
        << endless;
    EXPECT_EQ(make_report_area()->abort, report_abort::cancelled);
    // Joined before the key is taken back. A press that came later would cancel the next program.
    user.join();
    reset_ctrlc();
  }
}

TEST_F(zex, a_missing_or_faulty_program_is_told) {
  // Storing accepts the faulty program. Its error is told when somebody starts it, with the name
  // of the program before the line.
  ASSERT_TRUE(store_program(db, "faulty", "", "\nendwhile"));
  run("launch(\"nothing\", 1, 1)");
  EXPECT_EQ(shown_texts(), "Program not found: nothing");
  run("launch(\"faulty\", 1, 1)");
  EXPECT_EQ(shown_texts(), "Program faulty, line 2: endwhile without while");
}

TEST_F(zex, a_program_that_starts_itself_is_stopped) {
  ASSERT_TRUE(store_program(db, "again", "", "launch(\"again\", 1, 1)"));
  // Each start waits for the next, so without a limit they would pile up until the stack is used
  // up.
  run("launch(\"again\", 1, 1)");
  EXPECT_NE(shown_texts().find("programs lie too deep"), std::string::npos);
}

TEST_F(zex, a_program_cannot_open_screens_without_end) {
  ASSERT_TRUE(store_program(db, "other", "", "say(1)"));
  // With 0 as the last argument the programs don't lie within one another, so the depth doesn't
  // limit them, but the number of screens does. Ten are started, and the refusal of the next also
  // ends the endless loop.
  EXPECT_EQ(run("while 1: launch(\"other\", 1, 0): endwhile"), "1 1 1 1 1 1 1 1 1 1");
  EXPECT_NE(shown_texts().find("too many screens"), std::string::npos);
}

TEST_F(zex, large_texts_are_refused_or_work) {
  std::string kept = "string s\n";
  for (int n = 0; n < 2000; ++n) kept += "old(s + \"" + std::to_string(n) + "\", 0)\n";
  EXPECT_EQ(run(kept), "line 1002: OLD and CHANGED have too many values to keep");
  EXPECT_EQ(run(std::string(2'000'000, ':')), "line 1: the program is too long");
  const auto times = [](const std::string& part, int count) {
    std::string all;
    while (count--) all += part;
    return all;
  };
  // Compiling such an expression goes one level deeper with each bracket, so there must be a limit
  // before the stack ends.
  EXPECT_EQ(run("say(" + times("(", 50000)), "line 1: this expression has too many brackets");
  EXPECT_EQ(run("say(" + times("$", 50000)), "line 1: this expression has too many brackets");
  EXPECT_EQ(run("say(1" + times("+1", 50000) + ")"), "line 1: this expression is too long");
  // A long chain of else and if is no deep nesting and has to work.
  EXPECT_EQ(run(times("if 0 say(0) else &\n", 5000) + "say(1)"), "1");
  EXPECT_EQ(run("string a(32000)"), "line 1: the variables take too much room");
  // 99 doublings would go beyond any memory. The text stops growing at 32,000 characters, and the
  // program goes on.
  EXPECT_EQ(run("string s\nword i\ns = \"x\"\nfor i = 1 to 99: s = s + s: next: say(len(s))"), "32000");
  take_shown();
}

// Programs with words dropped, doubled and exchanged, with numbers at their limits and with stray bytes. What
// compiles is run, and prints. TEST_SECONDS lets it go on for longer, each time with other programs.
struct mutator {
  std::mt19937 dice;
  std::vector<std::vector<std::string>> seeds;
  std::vector<std::string> words[3];  // numbers, texts, all others

  // The same start of the dice gives the same programs again. n must not be 0.
  std::size_t below(std::size_t n) { return dice() % n; }
  static int kind_of(const std::string& word) { return std::isdigit(word[0]) ? 0 : word[0] == '"' ? 1 : 2; }

  void add_seed(const std::string& text) {
    auto& seed = seeds.emplace_back();
    // Takes a program apart into words that next() can exchange. Ends of lines become words of
    // their own, and texts get back the quotes that the reader of tokens has removed.
    for (const token& t : read_tokens(text)) {
      seed.push_back(t.ends_line() ? "\n" : t.kind == token::text ? '"' + t.word + '"' : t.word);
      words[kind_of(seed.back())].push_back(seed.back());
    }
  }

  // Makes an expression out of limits, texts of the seeds, substrings and operators. depth falls
  // with each level, so it ends; at 0 a single value is left.
  std::string value(int depth) {
    static const char* const limits[] = {"0",
                                         "(-1)",
                                         "32767",
                                         "65536",
                                         "(-2147483648)",
                                         "9223372036854775807",
                                         "0.001",
                                         "\"\"",
                                         "_KEY",
                                         "\"{{\"",
                                         "\"(LAST)\"",
                                         "chr(255)",
                                         "(9999999999999999999.0*9999999999999999999.0)"};
    if (!depth || below(2))
      return below(2) ? limits[below(std::size(limits))] : words[1][below(words[1].size())];
    if (below(2)) return value(0) + "[" + value(depth - 1) + ",;"[below(2)] + value(0) + "]";
    return "(" + value(depth - 1) + "+-*/%&|<=#"[below(10)] + value(depth - 1) + ")";
  }

  std::string next() {
    std::vector<std::string> all = seeds[below(seeds.size())];
    // Two of three programs are changed gently: only numbers and texts are exchanged, up to 30
    // times, so most still compile and reach the run time. The others get one to three rough
    // changes, which mainly try the compiler.
    const bool gently = below(3);
    for (std::size_t changes = 1 + below(gently ? 30 : 3); changes--;) {
      std::size_t at = below(all.size());
      while (gently && kind_of(all[at]) == 2) at = below(all.size());
      // Left as they are: the number in the name of a prompt field, and numbers in brackets after
      // a name with an underscore, such as the size in exp1_str[250]. With anything else there,
      // hardly a program would compile. The first two words are skipped because the test looks two
      // words back.
      if (gently && (at < 2 || all[at - 1] == "PROMPT" ||
                     (kind_of(all[at]) == 0 && all[at - 1].find_first_of("([") == 0 &&
                      all[at - 2].find('_') != std::string::npos)))
        continue;
      // Roughly, a word is dropped, replaced or put before another, or one stray byte goes into
      // it. The byte is 1 to 255 but not 0, which would end the program's text for the compiler.
      if (gently)
        all[at] = value(2);
      else if (below(4))
        all[at] = below(2) ? "" : words[2][below(words[2].size())] + (below(2) ? " " + all[at] : "");
      else
        all[at].insert(below(all[at].size() + 1), 1, static_cast<char>(1 + below(255)));
      // An empty word would have no place for a later change and no first character to judge it
      // by.
      if (all[at].empty()) all[at] = " ";
    }
    std::string text;
    for (const std::string& word : all) text += word + " ";
    return text;
  }
};

// Calls what the other seeds don't use, so that changed arguments get there too. What stands
// behind "if 0" is compiled but doesn't run, until a change makes the condition true.
constexpr const char* all_functions = R"zex(
word h, t, i
doubleint a, b
string s, r
header(top): footer(top): finish(top)
h = open_select(TJ by GL): t = open_select(NV by temp): restart(h >= 1): reverse(h): select(h): dma(1, 1)
h = open_select(NAME by 2): restart(h >= "A"): a = select(h): s = _KEY[1;3]: if _KEY > 1 s = double(_KEY)
tmpidx(0, _FLOAT,4, _DBNUM,2, 0): tmpidx(&1,1, &1,1, &a,8, 0): restart(t >= 1): select(t): tmpidx(0, 0): s = _KEY
pagelength(9): bodylength(5): pagewidth(80): _ENVIRONMENT = 0: _MARGIN = 1: _CENTER = 9: _PAGE = 1: _DATABASE_ID = 1
set_pagesize(20, 80): get_pagesize(a, b): set_report_font("x", 9, "y"): get_report_font(s, i): get_pg_env_font(s)
_PAGELENGTH = 9: _BODYLENGTH = 5: _PAGEWIDTH = 80: _ROW = 1: _COLUMN = 1: lock_title("t", 1): set_fit_to_page(1)
for i = 1 to 12: ??[1]"#,###^## ' /  / ' /--/ ~", 1, 2, "a", "b";: ??[2,]"c": linefeed(1): clearline(): next
linebreakxc(1, "a b c", 1, s, r): using(9, "$$##.##-", s, 1, 0): len_text("a"): get_hotspot_ex(s, 1, "NV", 1, 1, 1)
s = which1(1, "a") + whichbit(1, "a") + stodt(1) + chr(1) + str(day_due("NET 30", 1)) + $DESCRIPTION(1) OF NV$
a = find_ar("ANNA") + may_see(4, 9, 1) + get_file_id(1) + eor($ITEM(1) OF NV$): pause(0): ptr_set_string("")
fdput(0, 1, 1, "a"): repaint(1): put_prompt(1, "a"): DupCoupledZEX(1): set_orig_pagesize(): formfeed(1)
end
top:
??"top": if 0 formfeed(1)
if 0 ini_report()
if 0 set_pagesize(30, 90)
if 0 _DONE = 1: formfeed(1)
return
)zex";

void run_as_report(zex_program* p, const std::string& destination) {
  // Sets up state, page and destination anew, and afterwards ends the job and forgets the report.
  // What a damaged program leaves behind would otherwise show up in the next one, and a failure
  // couldn't be traced to its text.
  report_area& area = *make_report_area();
  area.state = {};
  set_page_shape(66, 56, 500);
  rpt_setup(destination.c_str());
  if (zex_run_main(p) == zex_result::waits_for_screen)
    for (const int entry : {0, 1, 2, 3}) zex_run_entry(p, entry);
  rm_rprint(print_kind::job_end);
  end_print();
  forget_report();
}

TEST_F(zex, no_text_crashes_compiler_or_run_time) {
  report_desktop.open_file = [](const char*) { return true; };
  // With the rights of an administrator the programs aren't turned away early and get deeper into
  // the run time.
  ASSERT_TRUE(create_administrator("ANNA", "secret") && sign_on("ANNA", "secret"));
  const char* const longer = std::getenv("TEST_SECONDS");
  // Without TEST_SECONDS the dice begin at 1, so a failure comes back with the same program. With
  // it each run has other ones.
  mutator make{std::mt19937(longer ? std::random_device()() : 1)};
  std::string form;
  ASSERT_TRUE(read_stored_program(library_slot, "prt115", &form));
  // Each seed must compile before it is changed. all_functions is in the list twice and so is
  // chosen twice as often.
  for (const std::string& seed : {std::string(sample_head) + sample_body, std::string(generated_report), form,
                                  std::string(all_functions), std::string(all_functions)}) {
    std::string error;
    ASSERT_TRUE(compiled(seed, &error)) << error;
    make.add_seed(seed);
  }
  text_copy_max(current_pws()->filed_number[0], "1001", 99);
  const std::uint32_t began = clock_ms();
  int tried = 0, ran = 0;
  for (; longer ? clock_ms() - began < 1000u * std::atoi(longer) : tried < 1500; ++tried) {
    const std::string text = make.next();
    if (longer) std::ofstream(file + ".zex") << text;  // stays when it crashes
    std::string error;
    const program p = compiled(text, &error);
    // Whatever is refused must be refused with a line and a cause. No program and no message would
    // be a fault of the compiler.
    ASSERT_TRUE(p || error.starts_with("line ")) << text;
    if (!p) continue;
    ++ran;
    // Changed loops are often endless. The limit ends them without counting as a failure.
    zex_limit_steps(p.get(), 3000);
    run_as_report(p.get(), (make.below(8) ? "F;" : "A;") + printed_file);
    ASSERT_EQ(shown_texts().find("fault in itself"), std::string::npos) << text;
  }
  disk_remove((file + ".zex").c_str());
  // If fewer than a fifth ran, the changes would be too rough, and the run time would go almost
  // untried although nothing fails.
  EXPECT_GT(ran, tried / 5);
  std::printf("%d programs, %d of them ran\n", tried, ran);
}

// For the designer -----------------------------------------------------------------------------------------

TEST_F(zex, types_for_the_designer) {
  // Gives type and size of a statement's result as "9/20", with "no " before it if the statement
  // doesn't compile.
  const auto type = [](const char* statement) {
    const int compiles = script_compile(temporary_slot, statement);
    std::uint16_t code, size;
    script_last_type(&code, &size);
    return (compiles ? "" : "no ") + std::to_string(code) + "/" + std::to_string(size);
  };
  script_reset(2);
  // Declarations last from one statement to the next until script_release(). Unlike in a program,
  // x may be declared again with another type, and then counts as the new one. An assignment has
  // the type of the value: 1.5 * 2 gives 8/8, though y is 3/2.
  for (const example& e : std::initializer_list<example>{{"x", "no 0/0"},
                                                         {"word x, y(3)", "3/2"},
                                                         {"string x[20]", "9/20"},
                                                         {"x", "9/20"},
                                                         {"y(1) = 1.5 * 2", "8/8"},
                                                         {"y(1) > 2", "3/2"},
                                                         {"1L", "5/4"},
                                                         {"$NUMBER OF NV$", "9/0"},
                                                         {"$SHIP_DATE OF NV$ + 30", "4/2"},
                                                         {"$PAID OF NV$ / 2", "6/8"},
                                                         {"$ITEM(MULTI) OF NV$", "11/4"},
                                                         {"_KEY[1;14]", "10/0"}})
    EXPECT_EQ(type(e.text), e.result) << e.text;
  script_release();
  EXPECT_EQ(shown_texts(), "");
  // Without such an object a faulty statement fails silently, as the very first one above did.
  // While it exists, the cause is shown.
  const script_trial trial;
  EXPECT_EQ(type("x"), "no 0/0");
  EXPECT_EQ(shown_texts(), "X isn't declared");

  // Names are found in any case of letters, with or without the dollar signs. What doesn't exist
  // has the number 0, so the sum of the two below is 0.
  EXPECT_EQ(script_item_number(db, "$Prompt 05 of rg_report$"), 37);
  EXPECT_EQ(script_item_number(db, "PROMPT TO OF PRT115"), 34);
  EXPECT_EQ(script_item_number(db, "INDEX GL OF TJ"), 4);
  EXPECT_EQ(script_item_number(db, "INDEX 9 OF TJ") + script_item_number(db, "RELATION NUMBER OF NV"), 0);
  // The closing dollar is the 18th character. The one within quotes and the pair around B don't
  // count. An opening bracket without its partner gives 0.
  EXPECT_EQ(script_match_pair("$A(\"$\", $B$) OF C$ + 1"), 18);
  EXPECT_EQ(script_match_pair("(a(b)"), 0);
}

TEST_F(zex, a_saved_report_replaces_its_entry_unless_it_is_faulty) {
  const std::string path = temporary_folder() + "mine" + std::to_string(getpid()) + ".R$G";
  // Hands over the file as the designer does, by its path in request_text, and has it stored by
  // script_reset(1). The file is removed before the launch, so whatever runs then comes from the
  // stored entry.
  const auto save = [&](const char* text) {
    std::ofstream(path) << text;
    text_copy_max(current_pws()->request_text, path.c_str(), 99);
    get_global_record()->run_word = 0;
    script_reset(1);
    std::filesystem::remove(path);
    return run("launch(\"MINE" + std::to_string(getpid()) + "\", 1, 1)");
  };
  EXPECT_EQ(save("{CODE    } say(1)\r\n"), "1");
  EXPECT_EQ(save("say(2)"), "2");
  // The faulty text isn't stored, so the report saved before still runs and says 2. That saving
  // failed shows in run_word and in the message, which ends with the faulty line itself.
  EXPECT_EQ(save("\nsay(x)"), "2");
  EXPECT_EQ(get_global_record()->run_word, 2u);
  EXPECT_TRUE(shown_texts().ends_with("line 2: X isn't declared\nsay(x)"));
}

}

// Journal entries, and what they refuse.
#include "journal_entry.h"
#include "bookkit/bookkit.h"
#include "tables/defaults.h"
#include "tables/jn.h"
#include "tests/fixtures/own_screens.h"
#include "tests/fixtures/printed_papers.h"

namespace {

// The constants are built in the order they stand in, so nameless and electricity must stay ahead
// of bill. The bill is left on the screen unfiled: each test adds its own steps and then files it,
// refuses it or copies it.
const std::string nameless = "pass made up of vendors | Y\n",
                  electricity = "enter 6100 | 82.15 | Electricity | 2010\npress Enter x2\n",
                  bill = nameless + "open JN\n" + electricity;

// One entry goes through its whole life here, and the steps depend on each other: every play finds
// the entry again through newest, so no other entry may be filed in between.
TEST_F(journal_entry, is_filed_changed_voided_and_taken_back_by_a_reversing_date) {
  // The number is taken before the first filing, because the last check wants exactly this count
  // back once the entry is deleted.
  const int before = journal_records();
  char next_week[12];
  date_day_to_mmddyyyy(today() + 7, next_week);
  ASSERT_EQ(company.play(bill + "go RE\nenter " + next_week + "\n" + filed), "");
  EXPECT_EQ(accounts(), figures{});  // the bill, and its reversal
  EXPECT_EQ(journal_records(), before + 2);
  // The ten Delete presses clear the reversing date, and with it the reversal stops counting. The
  // debit goes from 82.15 to 90.00, and the 0 in CR:1 makes the second line follow with 90.00.
  ASSERT_EQ(company.play("open JN\n" + newest +
                         "expect DS:2 = Electricity\nexpect CR:2 = 82.15\ngo RE\n"
                         "press Delete x10\ngo DR:1\nenter 90.00\n"
                         "go CR:1\nenter 0\nexpect DR:1 = 90.00\nexpect CR:2 = 90.00\n" +
                         filed),
            "");
  // Amounts are whole cents and a credit is negative, so 90'00 is a debit of 90.00 and -90'00 the
  // credit that balances it.
  EXPECT_EQ(accounts(), (figures{{"6100", 90'00}, {"2010", -90'00}}));
  ASSERT_EQ(company.play("open JN\n" + newest + undone("V") + "expect @ = Add:"), "");
  EXPECT_EQ(accounts(), figures{});
  ASSERT_EQ(company.play("open JN\n" + newest + undone("U") + "expect @ = Add:"), "");
  EXPECT_EQ(accounts(), (figures{{"6100", 90'00}, {"2010", -90'00}}));
  // The entry is filed once more unchanged before it is deleted. If that posted its amounts a
  // second time, 90.00 would be left over in the figures below.
  ASSERT_EQ(company.play("open JN\n" + newest + filed + newest + undone("D") + "expect @ = Add:"), "");
  EXPECT_EQ(accounts(), figures{});
  // The count had risen by two for the bill and its reversal. Being back at the old number shows
  // that neither of them left a record behind.
  EXPECT_EQ(journal_records(), before);
}

TEST_F(journal_entry, is_balanced_with_a_copied_line) {
  EXPECT_EQ(
      company.play(
          "open JN\nenter 6100 | 25.00 | Paper | 1020\ngo AC:1\npress Ctrl+G\nexpect CR:3 = 50.00\n" + filed),
      "");
}

TEST_F(journal_entry, takes_an_amount_below_0_to_the_other_side) {
  ASSERT_EQ(company.play("open JN\nenter 6100 | -25.00 | Paid back | 1020\nexpect CR:1 = 25.00\n"
                         "expect DS:1 = Paid back\nexpect DR:2 = 25.00\n" +
                         filed),
            "");
  EXPECT_EQ(accounts(), (figures{{"1020", 25'00}, {"6100", -25'00}}));
}

TEST_F(journal_entry, has_its_figures_back_when_one_is_emptied_that_was_mistyped) {
  // Tab is part of the emptying, since the figure is worked out again when the field is left.
  const std::string emptied = "press Ctrl+A Delete Tab\n",
                    two_lines = "open JN\nenter 6100 | 30.00 | Power | 1020\n";
  EXPECT_EQ(
      company.play(two_lines + "go CR:2\nenter 9.00\nexpect CR:3 = 21.00\ngo CR:2\n" + emptied +
                   "expect CR:2 = 30.00\nexpect CR:3 empty\ngo CR:1\nenter 9.00\ngo CR:1\n" + emptied +
                   "expect DR:1 = 30.00\nexpect CR:2 = 30.00\n" + filed +
                   "open IC\nenter 3 | RAKE\ngo QU:1\nenter 5\ngo QU:1\n" + emptied +
                   "expect QO:1 = 3\nexpect CR:1 = 36.00\ngo UP:1\nenter 11.00\ngo CR:1\nenter 70.00\n" +
                   "go CR:1\n" + emptied + "expect CR:1 = 33.00\n"),
      "");
}

TEST_F(journal_entry, has_its_account_back_when_a_mistyped_one_is_taken_back) {
  // The offer to add the unknown account is answered with N, which leaves the cursor in the field
  // with the account still open to correction.
  const std::string unknown = "9999\npress Enter\n" + told("add it now", "N") + "expect at AC:1\n";
  // The unknown account is typed twice on purpose of the check: what comes back must be 6100, the
  // last account that was accepted, and not the 9999 refused just before. The amount beside it has
  // to survive as well.
  ASSERT_EQ(company.play(bill + "go AC:1\ntype " + unknown + "type " + unknown +
                         "type 7\npress Ctrl+Z x2 Enter\nexpect AC:1 = 6100\nexpect DR:1 = 82.15\n" + filed),
            "");
  EXPECT_EQ(accounts(), (figures{{"6100", 82'15}, {"2010", -82'15}}));
}

// The fourth of the pasted amounts has no account.
TEST_F(journal_entry, is_balanced_on_its_last_account_again_when_a_paste_is_taken_back) {
  EXPECT_EQ(
      company.play("open JN\ngo DR:1\nenter 10.00\ngo DR:2\nenter 20.00\ngo DR:3\nenter 30.00\ngo DR:4\n"
                   "enter 40.00\ngo DR:1\npress Home Shift+Down x3 Shift+End Ctrl+C F6\n"
                   "go AC:1\nenter 6100 | 5.00\ngo AC:2\nenter 6110 | 7.00\ngo AC:3\nenter 1020\n"
                   "expect CR:3 = 12.00\ngo DR:1\npress Ctrl+V\nexpect CR:5 = 100.00\npress Ctrl+Z\n"
                   "expect DR:2 = 7.00\nexpect CR:3 = 12.00\nexpect CR:4 empty"),
      "");
}

// A screen that was left open has the new day; only a date that was typed is kept for the next entries, also
// when they begin as copies, or one was put right, voided or given up meanwhile. Where the date of the last
// one was wrong, the next have the right one. The copy of an older one is of today.
TEST_F(journal_entry, is_of_the_day_on_which_it_is_entered) {
  // The string copied ends in an unfinished expectation; the date that a copy should have is added
  // behind it.
  const std::string paid = "enter 6100 | 1.00 | Paid | 1020\n" + filed,
                    copied = "press Alt+F10\n" + told("Copy this", "Y") + "expect DT = ";
  // The day moves on twice while JN stays open, and the blank entry follows to 06/17. From the
  // typed 06/01 on, the date holds through a correction, a void and an entry given up with F6.
  // Changing the last entry to 06/02 and back to 06/01 takes the next date along each time. At the
  // end, a copy of the entry on the screen keeps 06/01, while a copy of the one fetched with F2
  // gets 06/17.
  EXPECT_EQ(company.play("today 06152026\nopen JN\ntoday 06162026\n" + paid +
                         "expect DT = 06162026\ntoday 06172026\npress F2\ngo DS:1\nenter Heating\n" + filed +
                         "expect DT = 06172026\ntype 61\nexpect DT = 06172026\n"
                         "press Backspace x2\ngo DT\nenter 06012026\ngo AC\n" +
                         paid + "expect DT = 06012026\npress F2\ngo DS:1\nenter Rent\n" + filed +
                         "expect DT = 06012026\npress F2\ngo DT\nenter 06022026\n" + filed +
                         "expect DT = 06022026\npress F2\ngo DT\nenter 06012026\n" + filed +
                         "expect DT = 06012026\npress F2\n" + undone("V") +
                         "expect DT = 06012026\ntype 61\npress F6\nexpect DT = 06012026\n"
                         "enter 6100 | 1.00 | Paid | 1020\n" +
                         copied + "06012026\npress F6 F2\n" + copied + "06172026"),
            "");
}

TEST_F(journal_entry, needs_no_amounts_as_a_comment_or_a_pattern) {
  // A line with only a description can be filed, and accounts without amounts can be memorized
  // with Ctrl+F10. Filing an account without amounts is a different matter: refuses_what_is_wrong
  // expects an error for that.
  EXPECT_EQ(company.play("open JN\ngo DS:1\nenter Audited up to here\n" + filed +
                         "enter 6100\ngo AC:2\nenter 2010\npress Ctrl+F10\nexpect screen MEMDOCSAVE\n"
                         "type Electricity\npress F10\nexpect screen JN"),
            "");
}

// A rent, and electricity whose amount comes each time.
TEST_F(journal_entry, tells_that_a_job_is_not_charged_when_it_is_memorized_and_not_each_time_it_is_used) {
  // The empty rent leaves the debit without an amount, the other one fills it, and both must bring
  // the message when memorized. The amount also goes into the template's name, A or A50.00. When
  // the template is used and filed with 71.30, the script has no step for a message, as none
  // should come.
  for (const std::string rent : {"", "50.00"})
    EXPECT_EQ(
        company.play("open JN\nenter 6100+J100\ngo DR:1\nenter " + rent +
                     "\ngo AC:2\nenter 1020\npress Ctrl+F10\nmessage isn't charged to job J100\nanswer Y\n"
                     "expect screen MEMDOCSAVE\ntype A" +
                     rent +
                     "\npress F10\nexpect screen JN\nclose\n"
                     "open MEMORIZED\npress F10\nexpect screen JN\nexpect AC:1 = 6100+J100\n"
                     "go DR:1\nenter 71.30\ngo CR:2\nenter 71.30\n" +
                     filed),
        "");
}

// Its rent is due as it stands; once something is typed, leaving it is asked about.
TEST_F(journal_entry, made_from_a_template_is_filed_as_it_stands_or_left_without_a_question) {
  // Each use opens the template anew and checks that its balancing line came along with 50.00.
  const std::string again = "open MEMORIZED\npress F10\nexpect screen JN\nexpect CR:2 = 50.00\n";
  // The template is used three times: left with F9, filed with F10, and left after a description
  // was typed. Only the third has a step that answers a question about abandoning.
  EXPECT_EQ(company.play("open JN\nenter 6100\ngo DR:1\nenter 50.00\ngo AC:2\nenter 1020\npress Ctrl+F10\n"
                         "expect screen MEMDOCSAVE\ntype Rent\npress F10\nexpect screen JN\nclose\n" +
                         again + "press F9\nexpect screen MEMORIZED\nclose\n" + again +
                         "press F10\nexpect CR:2 empty\nclose\nclose\n" + again +
                         "go DS:1\nenter June\npress F9\n" + told("Abandon your changes", "Y") +
                         "expect screen MEMORIZED"),
            "");
}

TEST_F(journal_entry, refuses_what_is_wrong) {
  // Two refusals follow each other here. The date of 2020 lies before the bill's own date, which
  // is told at once; F10 then brings the second message, the one the table below names.
  const std::string bill_reversed =
      bill + "go RE\nenter 01152020\n" + told("Reversing date must be after date") + "press F10\n";
  // The steps of each row have to end with the key that brings the message, because the loop puts
  // the expected text directly behind them. A message that comes earlier, as with DELIVERY, must
  // be answered within the row.
  const std::pair<std::string, const char*> mistakes[] = {
      {"open JN\nenter 6100 | 10.00 | Paper\npress F10\n", "G/L account must be specified"},
      {"open JN\nenter 6100\npress F10\n", "The entry has no amounts"},
      {"open IC\ngo QU:1\nenter 5\npress F10\n", "The entry has no amounts"},
      {"open JN\ngo DR:1\nenter 10.00\npress F10\n", "Account error"},
      {"open JN\ngo FL\nenter 0\n", "You must use F8"},
      {"open IC\nenter 2 | RAKE | | 5300\ngo CR:1\npress Delete x9\ngo DR:1\nenter 24.00\npress F10\n",
       "What comes in is a debit"},
      {"open IC\ngo QU:1\nenter 1\ngo IN:1\nenter MOWER.M1002\ngo AC:2\nenter 5300\npress F10\n",
       "M1002 already has a quantity"},
      {"open IC\nenter 2 | MOWER.M1002\ngo AC:2\nenter 5300\npress F10\n", "M1002 is only one piece"},
      {"open IC\nenter 1 | DELIVERY\n" + told("no goods will be moved") +
           "go CR:1\nenter 25.00\ngo AC:2\nenter 5300\npress F10\n",
       "This isn't kept in stock: name the account"},
      {"open INVJOB\nenter 2 | RAKE\npress F10\n", "Job must be specified"},
      {"open INVJOB\nenter -2\n", "Quantity can't be negative"},
      {bill_reversed, "Reversing date is outside current period"},
  };
  // The last row is refused for lying outside the current period, so the period is set before any
  // row is played.
  set_period(db, today(), 0);
  // Every row ends by abandoning the entry and returning to the menu, so that the next one can
  // open its own screen. The expected message is printed with a failure to tell which row it was.
  for (const auto& [steps, why] : mistakes)
    EXPECT_EQ(company.play(steps + told(why) + "pass Abandon | Y\npress F9\nexpect menu"), "") << why;
  // One look after the loop is enough for all rows: anything posted by a refused entry would still
  // show up in the figures.
  EXPECT_EQ(accounts(), figures{});
}

TEST_F(journal_entry, whose_first_description_is_put_right_tells_that_on_the_lines_below_too) {
  EXPECT_EQ(company.play("open IC\nenter 3 | GLOVES\ngo AC:2\nenter 5300\n" + filed + newest +
                         "expect DS:2 = Canvas gloves\ngo IN:1\nenter RAKE\nexpect DS:2 = Steel garden rake\n"
                         "go DS:1\npress Ctrl+A\nenter Torn\nexpect DS:2 = Torn\n"),
            "");
}

TEST_F(journal_entry, takes_for_a_copied_line_what_the_first_one_leaves) {
  EXPECT_EQ(company.play("open INVJOB\nenter 10 | HOSE | 1230+J100 | 5 | HOSE | 1230+J100\n"
                         "expect CR:1 = 220.00\nexpect CR:2 = 120.00\n"
                         "go QO:1\npress Ctrl+G\nexpect CR:2 = 240.00\nexpect CR:3 = 120.00\n"
                         "expect TC = 580.00\n"),
            "");
  // Here twelve hoses come in below three that go out. Copying the outgoing line lowers the value
  // of the incoming one from 282.00 to 276.00, so lines below a copy are valued again. The last
  // line is what remains: 276.00 less six hoses at 22.00, or 132.00, gives 144.00.
  EXPECT_EQ(company.play("open IC\nenter 3 | HOSE\ngo QU:2\nenter 12 | HOSE\ngo AC:3\nenter 5300\n"
                         "expect DR:2 = 282.00\ngo QO:1\npress Ctrl+G\nexpect DR:3 = 276.00\n"
                         "expect CR:4 = 144.00\n"),
            "");
}

TEST_F(journal_entry, of_balances_posts_what_the_accounts_lack) {
  // 400.00 should be there. The account for balance offsets takes the difference.
  const std::string counted = "open JN\nenter 1010 | 387.50 | Counted\ngo BB\ngo AC:2\nenter 3020\ngo CR:2\n";
  // While it is entered, the screen balances with the full 387.50 that was counted. Only the filed
  // entry holds the difference, 387.50 - 400.00 = -12.50.
  ASSERT_EQ(company.play(counted + "expect CR:2 = 387.50\n" + filed), "");
  EXPECT_EQ(accounts(), (figures{{"1010", -12'50}, {"3020", 12'50}}));
  // Read back, the entry shows the 12.50 that was posted. Changing only its comment and filing it
  // must not take these amounts for new balances, so the figures below are the same as above.
  ASSERT_EQ(
      company.play("open JN\n" + newest +
                   "expect CR:1 = 12.50\nexpect DR:2 = 12.50\nexpect AC:3 empty\ngo CM\nenter X\n" + filed),
      "");
  EXPECT_EQ(accounts(), (figures{{"1010", -12'50}, {"3020", 12'50}}));
}

// The amounts that it shows then were posted: they are no balances.
TEST_F(journal_entry, that_has_closed_accounts_closes_them_again_after_a_late_correction) {
  ASSERT_EQ(company.play("open JN\nenter 1010 | 20.00 | Sold this year | 4010\n" + filed), "");
  // The balance is read after the sale of 20.00 was filed, so it includes that. It is negated
  // because 4010 stands in credit and closing it takes a debit.
  const std::string sold = std::to_string(-fixed_int(read(T_GL, "4010").get(), gl::fixed::balance));
  // The late 5.00 is filed after the closing entry, so F2 is pressed twice to get back to that
  // one. The first tick of BB empties the amounts, the second brings the posted ones back, and the
  // third leaves the entry to work out the balance afresh when it is filed.
  ASSERT_EQ(company.play("open JN\ngo BB\ngo AC:1\nenter 4010\ngo AC:2\nenter 3020\ngo FL\nenter 3\n" +
                         filed + "enter 1010 | 5.00 | Forgotten | 4010\n" + filed +
                         "press F2 F2\ngo BB\nexpect DR:1 empty\n"
                         "go BB\nexpect DR:1 = " +
                         sold + "\ngo BB\n" + filed),
            "");
  // Zero means that the late 5.00 was closed too; with the old amount posted again, it would have
  // stayed on the account.
  EXPECT_EQ(fixed_int(read(T_GL, "4010").get(), gl::fixed::balance), 0);
}

// Amounts leave the screen when that is ticked again: the firm would have no cash and no land.
TEST_F(journal_entry, of_balances_asks_before_it_empties_an_account) {
  // After BB is ticked again both accounts stand without an amount. The questions come one at a
  // time in the order of the lines, and N puts the cursor on the debit that is missing. Filing
  // succeeds only when both have been given.
  ASSERT_EQ(company.play("open JN\ngo BB\ngo AC:1\nenter 1010 | 300.00 | Counted\ngo AC:2\nenter 1510\n"
                         "go DR:2\nenter 500.00\ngo AC:3\nenter 3020\n" +
                         filed + newest + "go BB\nexpect DR:1 empty\nexpect CR:1 empty\npress F10\n" +
                         told("1010 has no balance here", "N") + "expect at DR:1\nenter 310.00\npress F10\n" +
                         told("1510 has no balance here", "N") + "expect at DR:2\nenter 500.00\n" + filed),
            "");
  // The balances themselves are read here, not the changes: an entry of balances has to leave each
  // account at exactly the amount typed, whatever was on it before.
  EXPECT_EQ(fixed_int(read(T_GL, "1010").get(), gl::fixed::balance), 310'00);
  EXPECT_EQ(fixed_int(read(T_GL, "1510").get(), gl::fixed::balance), 500'00);
}

// Statements would count this year's closing entry otherwise.
TEST_F(journal_entry, that_closes_a_year_is_copied_as_such) {
  // The flag is looked at twice, on the fresh copy and again after that was filed and read back,
  // so it has to be stored and not merely shown.
  EXPECT_EQ(company.play(bill + "go FL\nenter 3\npress Alt+F10\n" + told("Copy this record", "Y") +
                         "expect FL = 3\n" + filed + newest + "expect FL = 3"),
            "");
}

TEST_F(journal_entry, has_one_profit_center_for_all_its_accounts) {
  // The refused .10.20 leaves the cursor in PC. Once .10 is accepted, an account typed without a
  // center gets it added: 6310 becomes 6310.10.
  EXPECT_EQ(
      company.play("open JN\ngo PC\nenter .10.20\n" + told("Only one profit center fits here") +
                   "expect at PC\npress Ctrl+A\nenter .10\ngo AC:1\nenter 6310\nexpect AC:1 = 6310.10\n"),
      "");
}

TEST_F(journal_entry, stays_in_its_profit_center_when_an_account_is_put_right) {
  EXPECT_EQ(company.play(nameless + "open JN\ngo PC\nenter .10\ngo AC:1\n" + electricity + filed + newest +
                         "expect PC = .10\ngo AC:1\nenter 6110\nexpect AC:1 = 6110.10\ngo PC\npress Ctrl+A\n"
                         "enter .20\nexpect AC:1 = 6110.20\nexpect AC:2 = 2010.20\n"),
            "");
}

TEST_F(journal_entry, goes_only_to_a_profit_center_that_its_accounts_allow) {
  EXPECT_EQ(
      company.play("open GL\ngo CODE\nenter 6310\ngo CENTERS:1\nenter .10\npress F10\nexpect CODE empty\n"
                   "close\nopen JN\ngo PC\nenter .10\ngo AC:1\nenter 6310 | 30.00 | Paper | 1010\n" +
                   filed + newest + "go PC\npress Ctrl+A\nenter .20\n" +
                   told("6310.20: Profit center may not be used") + "expect AC:2 = 1010.10\n"),
      "");
}

TEST_F(journal_entry, keeps_its_profit_center_beside_an_account_of_another) {
  // A center typed with the account wins over the entry's, so 6310.20 stands beside 1010.10. An
  // account that replaces it without a center gets the entry's .10, not the .20 of the account it
  // replaced.
  EXPECT_EQ(
      company.play("open JN\ngo PC\nenter .10\ngo AC:1\nenter 6310.20 | 30.00 | Paper | 1010\n" + filed +
                   newest + "expect AC:2 = 1010.10\ngo AC:1\nenter 6320\nexpect AC:1 = 6320.10\n"),
      "");
}

TEST_F(journal_entry, of_balances_closes_an_account_for_each_department) {
  // The figures below count on exactly 1,063.30 lying on 6310 without a center, so what is lacking
  // is posted first. Where nothing lacks, there are no steps to play.
  ASSERT_EQ(company.play(post_1063_30_to_6310()), "");  // without a profit center
  // The costs put 30.00 on .10 and 50.00 on .20 and are filed again before each round, since the
  // round before has closed them. The other string starts an entry that closes .10 alone.
  const std::string costs =
                        "open JN\nenter 6310.10 | 30.00 | Paper | 6310.20\ngo DR:2\nenter 50.00\n"
                        "go AC:3\nenter 1010\n" +
                        filed,
                    one = "go BB\ngo AC:1\nenter 6310.10\n";
  // First 1,063.30 + 50.00 = 1,113.30 lies beside .10; with .20 named too, 1,063.30 is left and is
  // accepted. In the second round 6310 without a center brings in .20 as a line of its own, and
  // the offset is 30.00 + 1,063.30 + 50.00 = 1,143.30. In the third, only the new 50.00 is beside
  // it.
  EXPECT_EQ(
      company.play(costs + one + "press F10\n" + told("6310 has 1,113.30 beside", "N") +
                   "go AC:2\nenter 6310.20\ngo AC:3\nenter 3020.10\ngo AC:4\nenter 3020.20\npress F10\n" +
                   told("6310 has 1,063.30 beside", "Y") + "expect @ = Add:\n" + newest +
                   "expect CR:1 = 30.00\nexpect CR:2 = 50.00\nexpect DR:3 = 30.00\nexpect DR:4 = 50.00\n" +
                   costs + one + "go AC:2\nenter 6310\n" + filed + newest +
                   "expect CR:1 = 30.00\nexpect CR:2 = 1,063.30\nexpect AC:3 = 6310.20\nexpect CR:3 = 50.00\n"
                   "expect DR:4 = 1,143.30\n" +
                   costs + one + "press F10\n" + told("6310 has 50.00 beside", "Y") + "expect @ = Add:\n" +
                   newest + "expect CR:1 = 30.00"),
      "");
}

// Of the store, .10, and of the repair shop within it. The offset of each goes to its own line.
TEST_F(journal_entry, of_balances_closes_an_account_for_each_center_within_a_department) {
  ASSERT_EQ(company.play(post_1063_30_to_6310()), "");
  EXPECT_EQ(company.play("open JN\nenter 6310.10.30 | 30.00 | Paper | 6310.10\ngo DR:2\nenter 50.00\n"
                         "go AC:3\nenter 1010\n" +
                         filed +
                         "go BB\ngo AC:1\nenter 6310.10.30\ngo AC:2\nenter 6310.10\ngo AC:3\nenter 6310\n"
                         "go AC:4\nenter 3020.10.30\ngo AC:5\nenter 3020\ngo AC:6\nenter 3020.20\n" +
                         filed + newest +
                         "expect CR:1 = 30.00\nexpect CR:2 = 50.00\nexpect CR:3 = 1,063.30\n"
                         "expect DR:4 = 30.00\nexpect DR:5 = 1,113.30\nexpect DR:6 empty\n"
                         // A second time nothing is left, also where a center is taken off the entry.
                         "go BB\ngo AC:1\npress Ctrl+Delete\n" +
                         filed + newest +
                         "expect CR:1 = 50.00\nexpect CR:2 = 1,063.30\n"
                         "expect AC:6 = 6310.10.30\nexpect CR:6 = 30.00"),
            "");
}

TEST_F(journal_entry, asks_whose_balance_it_changes) {
  // The N declines to post without a customer and leads to the name field. The entry can be filed
  // once KRAMER is entered there.
  ASSERT_EQ(company.play("open JN\nenter 1100 | 50.00 | Repairs | 4060\npress F10\n" +
                         told("made up of customers", "N") + "expect at NM\nenter KRAMER\n" + filed),
            "");
  EXPECT_EQ(customers(), (figures{{"KRAMER", 50'00}}));
}

// A new firm enters what each of its customers owes.
TEST_F(journal_entry, of_balances_with_a_name_is_about_what_he_owes) {
  const std::string owes =
      "open JN\ngo NM\nenter KRAMER\ngo BB\ngo AC:1\nenter 1100 | 1500.00 | Opening | 3020\n";
  // The same balance is filed twice. The first time posts 1,500.00 - 1,240.00 = 260.00; the second
  // finds nothing lacking, so the figures below hold 260.00 once.
  ASSERT_EQ(company.play(owes + filed + owes + filed), "");
  EXPECT_EQ(customers(), (figures{{"KRAMER", 260'00}}));  // of 1,240.00
  EXPECT_EQ(accounts(), (figures{{"1100", 260'00}, {"3020", -260'00}}));

  // Who is no customer, an accountant perhaps, has told the balance of the whole account.
  std::string total = std::to_string(fixed_int(read(T_GL, "1100").get(), gl::fixed::balance) + 10'00);
  // The total is in cents and gets its decimal point before the last two digits, as it would be
  // typed: 123456 becomes 1234.56. It lies 10.00 above the present balance, so that is what should
  // be posted.
  total.insert(total.size() - 2, ".");
  // Without a new starting point the 260.00 from above would still be part of the next figures.
  count_from_now();
  // IRONWOOD has no balance as a customer, so the amount is compared with the whole account after
  // the question is answered with Y. Taken as his own balance, it would post the full total
  // instead of 10.00.
  ASSERT_EQ(company.play("open JN\ngo NM\nenter IRONWOOD\ngo BB\ngo AC:1\nenter 1100 | " + total +
                         " | Audit | 3020\npress F10\n" + told("IRONWOOD has none", "Y") + "expect NM empty"),
            "");
  EXPECT_EQ(accounts(), (figures{{"1100", 10'00}, {"3020", -10'00}}));
  // One that stands already is no question.
  EXPECT_EQ(company.play("open JN\ngo BB\ngo AC:1\nenter 1100 | " + total + " | All | 3020\n" + filed), "");
}

// What is typed behind its account goes beside it, not into the first line.
TEST_F(journal_entry, has_a_last_line) {
  put_setting(db, "FIRM CODE", "KESTOVARN");
  std::string lines;
  // This makes 998 lines of 1.00. With the bank line the file has 999 lines, which leaves room for
  // exactly one more.
  for (int n = 1; n < 999; ++n) lines += "\t031526\t6100\t1.00\tWater\n";
  // The bank line is 1.00 short of the 998.00 above it, which brings the message that the entry is
  // out of balance.
  write("long.txt", lines + "\t031526\t1020\t-997.00\tBank\n");
  EXPECT_EQ(company.play(
                "open JN\ngo IMP\nenter long.txt\nmessage out of balance\nanswer\ngo AC:1\npress Ctrl+End\n"
                "enter 6500\n" +
                told("This is the last line allowed") +
                "type -5.00\npress Enter\ntype Bank\npress Enter\nexpect CR:1000 = 5.00\n"
                "type 6100\npress Enter\n" +
                told("Journal entry can't have more than 1,000 lines") + "expect DS:1 = Water\n"),
            "");
}

// The lines differ in form on purpose of the import test: dates with slashes, with two and with
// four digits for the year, an amount padded with spaces, and a name in small letters. WATER and
// water must still come together as one entry.
const std::string two_entries =
    "WATER\t03/15/15\t6100\t                40.10\tWater\nwater\t031515\t2010\t-40.10\tWater\n"
    "KEYSTONE\t03162015\t6210.10\t-5\tRefund\nKEYSTONE\t03162015\t1020\t5.00\tRefund\n";

// Entries of a file come one by one; what is wrong in it is told, and can't be filed.
TEST_F(journal_entry, is_imported_from_a_file) {
  put_setting(db, "FIRM CODE", "KESTOVARN");
  write("two.txt", two_entries);
  // Filing the first entry brings the second onto the screen by itself, so the import field is
  // used only once.
  ASSERT_EQ(
      company.play(
          "open JN\ngo IMP\nenter two.txt\nexpect NM = WATER\nexpect DT = 03152015\nexpect CR:2 = 40.10\n"
          "press F10\nexpect NM = KEYSTONE\nexpect DT = 03162015\nexpect AC:1 = 6210.10\nexpect CR:1 = "
          "5.00\n" +
          filed),
      "");
  // The figures are kept by account without its center: what went to 6210.10 is found under 6210.
  EXPECT_EQ(accounts(), (figures{{"6100", 40'10}, {"2010", -40'10}, {"6210", -5'00}, {"1020", 5'00}}));
  // Three lines were typed before the import, and the empty AC:3 shows that none of them is left
  // among the two imported. F6 skips an entry and asks whether to go on with the file; after the
  // second there is nothing more to show.
  ASSERT_EQ(company.play("open JN\nenter 6500 | 1.00 | x | 6900 | 2.00 | x | 6400\ngo IMP\nenter "
                         "two.txt\nexpect AC:3 empty\n"
                         "press F6\n" +
                         told("Continue processing import file", "Y") +
                         "expect NM = KEYSTONE\npress F6\nexpect NM empty\n"
                         "go IMP\nenter /another/folder/two.txt\n" +
                         told("Import file not found")),
            "");
  write("days.txt", "\t033126\t6100\t1.00\n\t040126\t1020\t-1.00\n");
  ASSERT_EQ(company.play("open JN\ngo IMP\nenter days.txt\n" +
                         told("Line 2 is of 04/01/26: the whole entry gets the date of its first line") +
                         "expect DT = 03312026\npass Abandon | Y\npress F9\nexpect menu"),
            "");
  const std::pair<const char*, const char*> faults[] = {
      {"A\t031526\t6100\t1.00\nA\t031526\t1020\t-1.0x\n", "Line 2: -1.0x is no amount"},
      {"\t031526\t6100\t99999999999999999999\n\t031526\t1020\t-99999999999999999999\n",
       "Line 1: 99999999999999999999 is no amount"},
      {"\t031526\t6100\t1.00\n\t031526\t1999\t-1.00\n", "Line 2: G/L 1999 was not found"},
      {"\t031526\t6100\t1.00\n\t131526\t1020\t-1.00\n", "Line 2: 131526 is no date"},
      {"\t031526\t6100.99\t1.00\n\t031526\t1020\t-1.00\n", "Line 1: G/L 6100.99 was not found"},
      {"\t031526\t6100\t1.00\n\t031526\t1020\t-1.01\n", "begins in line 1 is out of balance by 0.01-"},
      {"A\t031526\t6100\t1.00\nA\t031526\t1020\t-1.00\n\t\t\n\nA\t031526\t6100\t5.00\n",
       "Line 3 is empty and ends the import: line 5"},
  };
  count_from_now();
  // Every case overwrites the same file. After the fault is told, F10 has to bring a message again
  // instead of filing, and the entry is then abandoned.
  for (const auto& [lines, why] : faults) {
    write("bad.txt", lines);
    EXPECT_EQ(company.play("open JN\ngo IMP\nenter bad.txt\n" + told(why) +
                           "press F10\nmessage \nanswer\n"
                           "pass Abandon | Y\npress F9\nexpect menu"),
              "");
  }
  write("bad.txt", "\t031526\t6100\t4x.00\n\t031526\t1020\t-4.00\n");
  // An import with a fault can be filed after all once the amount is corrected by hand, but F10
  // first asks for a confirmation that this was done.
  ASSERT_EQ(company.play("open JN\ngo IMP\nenter bad.txt\n" + told("4x.00 is no amount") +
                         "go DR:1\nenter 4.00\npress F10\n" + told("Have you put them right", "Y") +
                         "expect AC:1 empty"),
            "");
  EXPECT_EQ(accounts(), (figures{{"6100", 4'00}, {"1020", -4'00}}));
  count_from_now();
  // The firm code goes with another layout of the file: here the account stands in the fifth
  // column and the amount before the date.
  put_setting(db, "FIRM CODE", "OMBRATELL");
  // The two lines of 6100 become one: 10.00 - 12.50 = -2.50, under the first description. The line
  // of 9999 has an amount of 0 and drops out without a message, although that account is unknown
  // elsewhere in these tests. The file is also found without its ending.
  write("by_account.txt",
        "\t.10\t.20\t\t6100\t10.00\t031526\t\t\tWater\n\t.20\t.10\t\t6100\t-12.50\t031526\t\t\tBack\n"
        "\t\t\t\t9999\t0\t031526\n\t\t\t\t1020\t2.50\t031526\t\t\tBank\n");
  ASSERT_EQ(company.play("open JN\ngo IMP\nenter by_account\nexpect CR:1 = 2.50\nexpect DS:1 = Water\n"
                         "expect DR:2 = 2.50\nexpect AC:3 empty\nexpect TD = 2.50\n" +
                         filed),
            "");
  EXPECT_EQ(accounts(), (figures{{"6100", -2'50}, {"1020", 2'50}}));
}

// The script tells what is done; the figures were added up by hand from it.
TEST_F(journal_entry, makes_a_bookkeepers_day) {
  const printed_papers printed(company);
  ASSERT_TRUE(printed.begin(db));
  add_job("SHED");
  add_job("FENCE");
  put_setting(db, "FIRM CODE", "KESTOVARN");
  write("bank.txt", two_entries);
  // The 400.00 are filed before the company is copied, so that both companies have them as cash.
  ASSERT_EQ(company.play("today 01022015\nopen JN\nenter 1010 | 400.00 | Float | 3020\n" + filed), "");
  // The order matters: the name is set to Marlow Branch, the file is copied with it, and only then
  // does the open company get its own name back. The statements need to tell the two apart.
  put_default_text(db, defaults::settings::company, "Marlow Branch");
  std::filesystem::copy(company.file, company.folder / "branch.dat");
  put_default_text(db, defaults::settings::company, "Cedar Hollow");
  // Counting starts after the float, so the figures below hold only what the script itself posts.
  count_from_now();

  std::ifstream script(source_folder() / "tests/scripts/sample_company/bookkeepers_day.script");
  ASSERT_EQ(company.play({std::istreambuf_iterator(script), {}}), "");
  // The figures add up to zero, as debits and credits must, so a change in the script alters at
  // least two of them. The 441.10 on 6100 include the 40.10 for water from bank.txt, and the -5.00
  // on 6210 is the refund there.
  EXPECT_EQ(accounts(), (figures{{"1010", -12'50},
                                 {"1020", 5'00 - 25'00},
                                 {"1050", 20'00},
                                 {"1230", -179'00},
                                 {"1250", 90'00},
                                 {"2010", -441'10 - 35'00},
                                 {"3020", -7'50},
                                 {"5300", 89'00},
                                 {"6100", 441'10},
                                 {"6210", -5'00},
                                 {"6310", 60'00}}));
  // Quantities have four decimals: -3'0000 means that three pieces went out.
  EXPECT_EQ(stock(),
            (figures{{"SHOVEL", -3'0000}, {"HOSE", -2'0000}, {"RAKE", -5'0000}, {"GLOVES", -10'0000}}));

  const std::string statements = printed.text();
  // This array hides the function of the same name for the rest of the test. Its rows must keep
  // the order in which they are printed. They agree with the figures above: 89.00 + 441.10 - 5.00
  // + 60.00 = 585.10 is the loss, and 298.50 + 400.00 = 698.50 the assets of both companies.
  const char* const told[] = {
      "Account This month Year to date % of sales Planned Above plan",  // the one with the plan
      "Total utilities -11.50 441.10 0.00 400.00 41.10",
      "Store 0.00 -5.00",
      "Total expenses 48.50 496.10",
      "Net income -137.50 -585.10 0.00 -400.00 -185.10",
      "Office supplies 25.00 25.00",  // what was paid
      "Net income -102.50 -550.10",
      "Cedar Hollow, Marlow Branch",  // both companies
      "Cash in drawer 387.50",
      "Total current assets, Cedar Hollow 298.50",
      "Marlow Branch 400.00",
      "Total assets 698.50",
      "Total liabilities 476.10",
      "Earnings to date -585.10",
      "Total liabilities and equity 698.50"};
  // Each search starts where the last one found its text, which checks the order as well. A text
  // that is missing ends the test at once, and the whole printout is shown with it.
  for (std::size_t at = 0; const char* figure : told)
    ASSERT_NE(at = statements.find(figure, at), statements.npos) << figure << "\n" << statements;
}

TEST_F(journal_entry, has_the_number_that_was_typed_where_the_company_wants_that) {
  put_setting(db, "TYPE JOURNAL NUMBERS", "Y");
  // ACC-1 is filed as a closing entry, and 77 after it. The second use of ACC-1 keeps what was
  // typed but can't be filed. IC still proposes a number, 8501, and entering ACC-1 there does not
  // bring up the entry made in JN.
  ASSERT_EQ(
      company.play(
          nameless + "open JN\nexpect NO empty\n" + electricity + "press F10\n" +
          told("Blank control number is not allowed") +
          "go NO\nenter ACC-1\ngo FL\nenter 3\npress F10\n"
          "expect NO empty\n" +
          electricity + "go NO\ntype 77\npress Tab\npress F10\nexpect NO empty\n" + electricity +
          "go NO\nenter ACC-1\n" + told("Abandon", "N") + "press F10\n" +
          told("Document number has been used") +
          "pass Abandon | Y\npress F9\nopen IC\nexpect NO = 8501\ngo NO\nenter ACC-1\nexpect AC:1 empty"),
      "");
  // The flag is read from the stored record. It also shows that the refused entry did not replace
  // the first one, as FL was entered only for that.
  EXPECT_TRUE(fixed_int(read(T_JN, "ACC-1").get(), jn::fixed::flags) & jn::flags::closing);
}

}

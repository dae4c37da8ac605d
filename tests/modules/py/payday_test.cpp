// Paychecks, through a year's end.
#include "payday.h"
#include "payroll/paycheck.h"
#include "tables/timeticket.h"
#include "tests/fixtures/print_service.h"

namespace {

TEST_F(payday, checks_come_out_to_the_cent_and_go_back_to_the_cent) {
  // Dana: 5 % into her 401(k), so both income taxes count 2,327.50; her credits leave no federal tax.
  EXPECT_EQ(checked(company.play(june + R"(open PY
enter DANA
expect NP = 2,089.62
expect GW = 2,450.00
go ED
enter 06132026
press F10
expect @ = Add:
expect ED = 06132026
enter MARCO
go UN:4
enter | 100.00 | 7
enter | |
go UN:5
enter 8.00 | 21.50 | 5
expect GW = 1,992.00
expect NP = 1,676.57
go GA:2
enter 6030 | 500.00
expect GP:1 = 1,492.00
press F10
expect @ = Add:)")),
            "");
  EXPECT_EQ(total("DANA", emp::fixed::gross), 245000);
  EXPECT_EQ(total("DANA", emp::fixed::health), 21000);
  EXPECT_EQ(text_in(employee("DANA").get(), emp::text::vacation_balance), "6707") << "80 hours / 26";
  EXPECT_EQ(text_in(employee("MARCO").get(), emp::text::vacation_balance), "1907") << "8 hours are taken";
  EXPECT_EQ(text_in(employee("MARCO").get(), emp::text::deduction_taken, 1), "5000");

  EXPECT_EQ(checked(company.play(june + R"(open PY
press F2
expect NM = MARCO
press F8
message Void or delete
answer V
expect @ = Add:
press F2
press F11
message Un-void or delete
answer U
expect @ = Select:
expect NP = 1,676.57
press F8
message Void or delete
answer D
expect @ = Add:
press F3
expect NM = DANA
press F11
click Details
go GB
enter .10
go MO
enter For June
press F10
expect @ = Add:)")),
            "");
  EXPECT_EQ(total("MARCO", emp::fixed::gross), 0);
  EXPECT_EQ(total("MARCO", emp::fixed::last_check), 0);
  EXPECT_EQ(text_in(employee("MARCO").get(), emp::text::vacation_balance), "2400");
  EXPECT_EQ(total("DANA", emp::fixed::net), 208962) << "filed again unchanged";
  const std::string note = "Record " + std::to_string(head_of(employee("DANA").get())->address) + ": 2026";
  EXPECT_NE(contents(company.folder / "quorvald/kelmar.log").find(note), note.npos);
  EXPECT_EQ(centres_of("D101"), std::set<std::string>{".10"});
  EXPECT_EQ(checked(company.play(june + "open PY\npress F2\nclick Details\ngo GB\nenter .20\n"
                                        "press F10\nexpect @ = Add:")),
            "");
  EXPECT_EQ(centres_of("D101"), std::set<std::string>{".20"}) << "it was the wrong one";
}

// On Monday the checks of Friday are written. A look at one of them, or a wrong name, doesn't change that;
// who has typed a wrong date corrects it once.
TEST_F(payday, goes_on_with_the_dates_of_the_check_before) {
  const std::string same = "expect @ = Add:\nexpect DT = 06122026\nexpect ED = 06072026\n";
  EXPECT_EQ(
      company.play(june +
                   "open PY\nenter MARCO\ngo DT\nenter 06122026\ngo ED\nenter 06072026\n"
                   "press F10\n" +
                   same + "press F2\nexpect @ = Select:\npress F6\n" + same + "enter ELI\npress F6\n" + same +
                   "press F2\ngo DT\npress Home Delete x12\nenter 06112026\nmessage Recompute\nanswer Y\n"
                   "press F10\nexpect @ = Add:\nexpect DT = 06112026\nexpect ED = 06072026\n"),
      "");
}

// Until somebody types it, a period ends today at the latest, and not behind the day of the check.
TEST_F(payday, the_end_of_the_period_goes_back_with_the_date) {
  EXPECT_EQ(company.play(R"(today 01082027
open PY
enter MARCO
go DT
enter 12312026
expect ED = 12312026
go DT
enter 01122027
expect ED = 01082027
go ED
enter 01072027
go DT
enter 12312026
expect ED = 01072027
go ED
press Home Shift+End Delete Enter
expect ED = 12312026)"),
            "");
}

// Marco belongs to the yard. Whoever empties that wants no department.
TEST_F(payday, a_department_typed_by_mistake_is_the_usual_again_when_it_is_emptied) {
  const std::string emptied = "go DP\npress Home Shift+End Delete Enter\n";
  EXPECT_EQ(company.play(june + "open PY\nenter MARCO\nclick Details\ngo DP\npress Home Shift+End\n" +
                         "enter SHOP\n" + emptied + "expect DP = YARD\n" + emptied + "expect DP empty\n"),
            "");
}

// His last days, or a bonus, are paid by whoever was given that right.
TEST_F(payday, an_employee_who_has_left_is_paid_by_whoever_may) {
  const std::string petra = "open USERS\nenter petra", filed = "press F10\nexpect @ = PETRA is filed.\n";
  ASSERT_EQ(
      company.play(june +
                   "open PY\nenter MARCO\nclick Details\ngo TE\npress F10\n"
                   "message Terminate now\nanswer Y\nexpect @ = Add:\npress F9\n" +
                   petra + " | | secret | secret\nclick Rights\nclick OPEN:18\nclick FILE:18\n" + filed),
      "");
  const std::string check = "today 06302026\nopen PY\nenter MARCO\nmessage Employee is terminated\nanswer\n";
  EXPECT_EQ(company.play(check + "expect UN:1 empty\n", "PETRA"), "");
  ASSERT_EQ(company.play(petra + "\nclick Rights\nclick SPECIAL:18\n" + filed), "");
  EXPECT_EQ(company.play(check + "expect UN:1 = 80.00\npress F10\nexpect @ = Add:\n", "PETRA"), "");
}

// It was only a final check by mistake: Marco is still employed.
TEST_F(payday, an_employee_stays_when_his_last_check_is_taken_back) {
  const std::string last = june +
                           "open PY\nenter MARCO\nclick Details\ngo TE\npress F10\n"
                           "message Terminate now\nanswer Y\nexpect @ = Add:\n";
  EXPECT_EQ(checked(company.play(last)), "");
  EXPECT_EQ(total("MARCO", emp::fixed::terminated), date_text_to_day("06152026"));
  EXPECT_EQ(checked(company.play(june + "open PY\npress F2 F8\nmessage Void or delete\nanswer V\n"
                                        "expect @ = Add:\n")),
            "");
  EXPECT_EQ(total("MARCO", emp::fixed::terminated), 0);
  EXPECT_EQ(checked(company.play(june + "open PY\npress F2 F8\nmessage Un-void or delete\nanswer U\n"
                                        "expect @ = Add:\nenter MARCO\nmessage already paid\nanswer\n"
                                        "message Employee is terminated\nanswer\n")),
            "");
  EXPECT_EQ(total("MARCO", emp::fixed::terminated), date_text_to_day("06152026"));
  const std::string changed = june + "open PY\npress F2\nclick Details\ngo ";
  EXPECT_EQ(checked(company.play(changed + "TE\npress F10\nexpect @ = Add:\n")), "");
  EXPECT_EQ(total("MARCO", emp::fixed::terminated), 0);

  // He really leaves, and comes back in July.
  const std::string again = "message already paid\nanswer\n";
  EXPECT_EQ(checked(company.play(std::string(last).insert(last.find("click"), again))), "");
  {
    const int db = company.open();
    record_ptr marco(rcredl(db, head_of(employee("MARCO").get())->address));
    put_fixed_int(marco.get(), emp::fixed::rehired, date_text_to_day("07012026"));
    ASSERT_TRUE(rcwrtd(db, marco));
  }
  EXPECT_EQ(checked(company.play(changed + "MO\nenter The last one\npress F10\nexpect @ = Add:\n")), "");
  EXPECT_EQ(total("MARCO", emp::fixed::rehired), date_text_to_day("07012026"));
}

// Dana's 401(k) and her vacation come from her record: a line of them stays, without an amount.
TEST_F(payday, what_the_record_brings_can_be_taken_off_one_check) {
  EXPECT_EQ(checked(company.play(june + R"(open PY
enter DANA
expect NP = 2,089.62
go UN:2
press Ctrl+Delete
click Taxes
go BT:1
press Ctrl+Delete
expect NP = 2,207.47
go FC:1
press Home Delete x9
enter 62.00
expect FC:2 = 62.00
expect NP = 2,297.37
click Details
click Checks
message Enter Check No.
answer 9100
press F10
expect @ = Add:
enter ELI
expect NO = 9100
press F10
expect @ = Add:
press Shift+F3 Down Enter
expect NM = DANA
expect NP = 2,297.37
)")),
            "");
}

// Marco was ill for a day, and gets a bonus. Petra's vacation is among her 80 hours, and Eli's salary pays
// his. Tess has worked overtime beside all her usual hours.
TEST_F(payday, who_forgets_a_rate_or_kind_of_pay_is_told_that_the_line_pays_nothing) {
  EXPECT_EQ(company.play(june + R"(open PY
enter MARCO
go UN:1
enter 72
go UN:4
enter 8 | | 4
press F10
message 8.00 hours have no rate and pay nothing - file anyway
answer N
go RT:4
enter 21.50
expect GW = 1,720.00
go RT:5
enter 100.00
press F10
message A rate was typed without hours, and pays nothing - file anyway
answer N
go CD:5
enter 7
expect GW = 1,820.00
press F10
expect @ = Add:
enter PETRA
go UN:3
enter 8 | | 5
press F10
expect @ = Add:
enter ELI
go UN:2
enter 8 | | 5
press F10
expect @ = Add:
enter TESS
go UN:3
enter 3 | | 1
press F10
message 3.00 hours have no rate and pay nothing - file anyway
answer N
)"),
            "");
}

// Nobody has left yet, and whoever looks for such a check has changed nothing.
TEST_F(payday, the_copy_of_a_paycheck_is_of_today) {
  EXPECT_EQ(checked(company.play(R"(today 06012026
open PY
enter MARCO
press F10
expect @ = Add:
close
today 06152026
open PY
press F2
expect ED = 06012026
press Alt+F10
message Copy this record
answer Y
expect ED = 06152026
press F6
open EMP
enter MARCO
click Pay
go TAXSTATE
press Home Shift+End
enter NE
go PERIOD
press Home Shift+End
enter W
press F10
message no payroll tax table for NE
answer Y
expect CODE empty
close
press F2 Alt+F10
message Copy this record
answer Y
message The copy is taxed for IA
answer
message paid at other times by now
answer
press F6
click Details
go TE
press Y
press F4
press F2
message no more matches
answer
press F6
press F2
expect NM = MARCO)")),
            "");
}

// Eli's salary of 2,100.00 is for 80 hours.
TEST_F(payday, a_wage_code_or_kind_that_was_wrong_leaves_nothing_behind) {
  EXPECT_EQ(company.play(june + R"(open PY
enter MARCO
go WC:2
enter LOADER
expect RT:2 = 33.75
go WC:1
enter LOADER
expect GW = 1,800.00
go WC:1
press Home Delete x9 Enter
expect UD:1 = Regular
expect GW = 1,720.00
press F6
enter ELI
go CD:1
press Home Delete Enter
expect RT:1 = 26.25
expect GW = 2,100.00
go CD:1
enter 0
expect RT:1 = 2,100.00
expect GW = 2,100.00
go RT:1
press Home Delete x9
enter 1800.00
go CD:1
enter 9
expect RT:1 = 22.50
go UN:1
enter 76
go CD:1
press Home Delete
enter 0
expect GW = 1,800.00
go CD:1
press Home Delete
enter 9
expect UD:1 = Other)"),
            "");
}

// Marco's 80 hours were no salary: neither at his own 21.50, also once it is filed, nor at 23.00.
TEST_F(payday, hours_that_were_called_a_salary_by_mistake_keep_their_rate) {
  const std::string salary = "go CD:1\nenter 0\nexpect GW = ", hours = "go CD:1\npress Home Delete Enter\n";
  EXPECT_EQ(checked(company.play(
                june + "pass Recompute | Y\npass Check amount | Y\nopen PY\nenter MARCO\n" + salary +
                "21.50\n" + hours + "expect GW = 1,720.00\ngo RT:1\npress Home Delete x9\nenter 23.00\n" +
                salary + "23.00\n" + hours + "expect GW = 1,840.00\npress F6\nenter MARCO\n" + salary +
                "21.50\npress F10\nexpect @ = Add:\npress F2\n" + hours +
                "expect GW = 1,720.00\npress F10\nexpect @ = Add:\n")),
            "");
  // Eli's eight hours at 15.00 beside his salary.
  EXPECT_EQ(
      checked(company.play(june + "pass Recompute | Y\nopen PY\nenter ELI\ngo UN:2\nenter 8.00 | 15.00 | "
                                  "0\nexpect GW = 2,115.00\npress F10\nexpect @ = Add:\npress F2\ngo "
                                  "CD:2\nenter 9\nexpect GW = 2,220.00\npress F10\nexpect @ = Add:\n")),
      "");
}

TEST_F(payday, a_typed_salary_that_was_filed_as_sick_hours_is_a_whole_one_again) {
  EXPECT_EQ(checked(company.play(june + R"(pass Recompute | Y
pass Checks this month | Y
open PY
enter ELI
go RT:1
press End Shift+Home
enter 2,000.00
go CD:1
enter 4
press F10
expect @ = Add:
press F2
go CD:1
enter 0
expect GW = 2,000.00
press F10
expect @ = Add:
)")),
            "");
}

// Whoever sees on the check that a rate or a W-4 is wrong, and puts it right on the employee's record, means
// this check too. What was typed there stays.
TEST_F(payday, a_check_on_the_screen_follows_a_record_that_is_put_right) {
  EXPECT_EQ(
      checked(company.play(june + "open PY\nenter DANA\ngo UN:3\nenter | 150.00 | 7\nclick Taxes\n" +
                           retyped("BT:1", "99.00") + "open EMP\nenter DANA\nclick Pay\n" +
                           retyped("SALARY", "2,500.00") + retyped("FEDERAL", "S") +
                           "press F10\nexpect CODE empty\nclose\nexpect screen PY\npress F10\n"
                           "message The employee's record or the System Defaults have been changed\nanswer\n"
                           "expect BT:1 = 99.00\nexpect GW = 2,650.00\nexpect FI:1 = 53.04\n"
                           "press F10\nexpect @ = Add:\n")),
      "");
}

// June has 80 hours, a cafeteria plan and a health plan, and earns vacation. Where something else was typed
// by mistake, the check is the same again.
TEST_F(payday, a_cell_that_is_emptied_is_as_the_employees_record_has_it) {
  play_on_both([](const std::string& screen) {
    const bool alone = screen == "PY";
    const auto page = [&](const char* one, const char* other) {
      return std::string("click ") + (alone ? one : other) + "\n";
    };
    const auto emptied = [](const std::string& cell, const std::string& wrong, const std::string& usual) {
      return retyped(cell, wrong) + "go " + cell + "\npress Home Shift+End Delete Enter\nexpect " + cell +
             " = " + usual + "\n";
    };
    return "JUNE\npass No payroll tax table\npass set status\nexpect NP = 1,933.77\n" +
           emptied("UN:1", "8", "80.00") + emptied("CD:2", "9", "5") + emptied("UN:2", "8.00", "-307") +
           emptied("NA", "1020", "1030") + page("Pay", "Accounts") + emptied("GA:1", "6030", "6010") +
           page("Taxes", "Deductions") + emptied("PC:1", "A", "12345B") + emptied("BA:1", "2200", "2240") +
           "click Employer\n" + emptied("EG:1", "6020", "6030") + emptied("W22:1", "X", "DD") +
           (alone ? "click Details\n" + emptied("ST", "NE", "IA") + emptied("PE", "W", "B") : "") +
           "expect NP = 1,933.77\nclick Pay\n" + retyped("UN:2", "-4.00") + emptied("CD:2", "7", "5") +
           "expect UN:2 = -4.00\n";
  });
}

// Dana is paid 30.00 for each of her 80 hours, and not 30.00 in all. No: that was meant for somebody else.
TEST_F(payday, who_types_the_rate_of_an_hour_over_a_salary_is_asked) {
  play_on_both([](const std::string&) {
    return "DANA\ngo RT:1\npress Home Shift+End\nenter 30.00\nmessage are these hours\nanswer Y\n"
           "expect GW = 2,400.00\ngo RT:1\npress Home Shift+End Delete Enter\nexpect GW = 2,450.00\n";
  });
}

// Eli's salary stands on his time ticket, or was deleted: eight hours at 20.00 aren't one.
TEST_F(payday, hours_that_were_called_sick_by_mistake_become_no_salary) {
  const std::string extra = "go UN:1\nenter 8 | 20.00 | 4\ngo CD:1\npress Home Shift+End Delete Enter\n";
  EXPECT_EQ(
      company.play(june + "pass already paid\nopen PY\nenter ELI\ngo UN:1\npress Ctrl+Delete\n" + extra +
                   "expect GP:1 = 160.00\npress F6\nclose\nopen TIMETICKET\n" +
                   "enter ELI | 06012026 | 06122026\nenter 06012026 | | | | 8\npress F10\n" +
                   "expect @ = Add:\nclose\nopen PY\nenter ELI\npress F10\nexpect @ = Add:\n" +
                   "press F2\nexpect @ = Select:\npass Recompute | Y\n" + extra + "expect GP:1 = 160.00\n"),
      "");
}

// Eli's salary is 2,100.00 for 80 hours. SPRAY pays 25.75 for each of them.
TEST_F(payday, a_salary_is_whole_again_when_all_that_was_typed_over_it_is_emptied) {
  const auto emptied = [](const std::string& cell) {
    return "go " + cell + "\npress Home Shift+End Delete Enter\n";
  };
  const std::string eli = "pass are these hours | Y\n" + june + "open PY\nenter ELI\n",
                    by_hour = retyped("RT:1", "18.00"), away = retyped("CD:1", "5"),
                    spray = "go WC:1\nenter SPRAY\n", whole = "expect GW = 2,100.00\n";
  EXPECT_EQ(company.play(eli + spray + "expect GW = 2,060.00\n" + emptied("WC:1") + whole + away + spray +
                         emptied("CD:1") + "expect GW = 2,060.00\n" + emptied("WC:1") + whole),
            "");
  EXPECT_EQ(company.play(eli + by_hour + away + emptied("CD:1") + "expect GW = 1,440.00\n" +
                         retyped("UN:1", "72") + emptied("UN:1") + emptied("RT:1") + whole + away +
                         retyped("UN:1", "72") + by_hour + emptied("UN:1") + emptied("RT:1") + whole),
            "");
  EXPECT_EQ(company.play(eli + retyped("UN:1", "40") + away + "expect RT:1 = 52.50\n" +
                         retyped("UN:1", "80") + "expect RT:1 = 26.25\n" + whole),
            "");
  EXPECT_EQ(company.play(june + "open PY\nenter WADE\n" + away + retyped("UN:1", "72") + emptied("UN:1") +
                         "expect UN:1 = 0.00\n"),
            "")
      << "a vacation without hours would be paid once";
}

// A rate of 25.00 was typed before a wrong wage code. It gives way to the right one, too.
TEST_F(payday, a_typed_rate_comes_back_with_the_wage_code_that_was_wrong) {
  EXPECT_EQ(
      company.play(june + "open PY\nenter PETRA\n" + retyped("RT:1", "25.00") + retyped("WC:1", "LOADER") +
                   "go WC:1\npress Home Shift+End Delete Enter\nexpect RT:1 = 25.00\n" +
                   retyped("WC:1", "LOADER") + retyped("WC:1", "SPRAY") + "expect RT:1 = 25.75\n"),
      "");
}

// LOADER pays Petra 22.50 an hour, and half more for overtime, in whichever order the two are typed. What was
// typed over that holds when the code turns out to be SPRAY.
TEST_F(payday, a_wage_code_pays_by_the_kind_of_pay_and_leaves_what_was_typed_over_it) {
  const std::string begun = "pass Abandon | Y\n" + june + "open PY\nenter PETRA\ngo UN:3\nenter 4\n",
                    loader = "go WC:3\nenter LOADER\n", overtime = "go CD:3\nenter 1\n";
  for (const std::string& both : {loader + overtime, overtime + loader})
    EXPECT_EQ(company.play(begun + both + "expect RT:3 = 33.75\n"), "");
  EXPECT_EQ(company.play(begun + loader + retyped("RT:3", "24.00") +
                         "go UD:3\npress Home Shift+End\nenter Night\n" + retyped("WC:3", "SPRAY") +
                         "expect RT:3 = 24.00\nexpect UD:3 = Night\n" + overtime +
                         "expect RT:3 = 24.00\nexpect UD:3 = Night\n"),
            "");
}

// Petra gets 17.75 an hour. A rate that was typed is that of the line, whatever it is called.
TEST_F(payday, pays_hours_half_more_that_are_called_overtime) {
  const std::string overtime = "go CD:1\nenter 1\n", regular = "go CD:1\npress Home Shift+End Delete Enter\n",
                    paid = "expect RT:1 = 26.63\n";
  play_on_both([&](const std::string& screen) {
    const std::string with_wrong_code =
        "go WC:1\nenter LOADER\nexpect RT:1 = 33.75\n"
        "go WC:1\npress Home Shift+End Delete Enter\n" +
        paid;
    return "PETRA\n" + overtime + paid + (screen == "PY" ? with_wrong_code : "") + regular +
           "expect RT:1 = 17.75\n" + retyped("RT:1", "19.00") + overtime + "expect RT:1 = 19.00\n";
  });
  EXPECT_EQ(company.play("pass already paid\npass Recompute | Y\npass Abandon | Y\n" + june +
                         "open PY\nenter PETRA\npress F10\nexpect @ = Add:\nclose\nopen EMP\nenter PETRA\n"
                         "click Pay\n" +
                         retyped("RATE", "20.00") +
                         "press F10\nexpect CODE empty\nclose\nopen PY\npress F2\nexpect @ = Select:\n" +
                         overtime + paid + regular + "expect RT:1 = 17.75\n"),
            "");
}

// Since a raise, too, and whether or not the amounts are to follow.
TEST_F(payday, what_is_emptied_on_a_stored_check_is_as_it_was_filed) {
  const auto emptied = [](const std::string& cell) {
    return retyped(cell.c_str(), "12.50") + "go " + cell + "\npress Home Shift+End Delete Enter\n";
  };
  for (const std::string follows : {"N", "Y"})
    EXPECT_EQ(
        company.play("pass Recompute | " + follows + "\npass Abandon | Y\npass Quit anyway | Y\n" + june +
                     (follows == "N" ? "open PY\nenter MARCO\npress F10\nexpect @ = Add:\nclose\n"
                                       "open EMP\nenter MARCO\nclick Pay\n" +
                                           retyped("RATE", "25.00") + "press F10\nexpect CODE empty\nclose\n"
                                     : "") +
                     "open PY\npress F2\nexpect @ = Select:\n" + emptied("RT:1") + "expect RT:1 = 21.50\n" +
                     emptied("UN:3") + "expect UN:3 = -307\nclick Taxes\n" + emptied("FC:1") +
                     "expect FC:1 = 106.64\nexpect FC:2 = 106.64\n" + emptied("FI:1") +
                     "expect FI:1 = 48.15\n" + emptied("OD:1") + "expect OD:1 = 50.00\npress F9\n"),
        "")
        << follows;
}

// Dana may have 66 hours of vacation, and has 64. The check that brings the last 2 was for half the hours,
// which turns out after she has taken 8.
TEST_F(payday, a_corrected_check_earns_the_leave_that_there_was_room_for_then) {
  const auto paid = [](const std::string& day, const std::string& steps) {
    return "today " + day + "\nopen PY\nenter DANA\n" + steps + "press F10\nexpect @ = Add:\nclose\n";
  };
  EXPECT_EQ(
      company.play("open EMP\nenter DANA\nclick Deductions\ngo DEDLIMIT:3\nenter 66\npress F10\nclose\n" +
                   paid("06052026", "expect UN:2 = -2.00\n") +
                   paid("06192026", "expect UN:2 empty\ngo UN:2\nenter 8\ngo CD:2\nenter 5\n") +
                   "open PY\ngo NO\nenter D101\nexpect @ = Select:\ngo UN:1\nenter 40\n" +
                   "message Recompute\nanswer Y\nexpect UN:2 = -1.53\npress F10\nexpect @ = Add:\n"),
      "");
  EXPECT_EQ(text_in(employee("DANA").get(), emp::text::vacation_balance), "5753");
  EXPECT_EQ(company.check(), "");
}

// 3 % of 1,960.00 go into her 401(k), which leaves 49,431.20 a year: 3,751.74 federal and 1,384.39 state tax.
TEST_F(payday, a_new_employee_is_paid_as_her_record_says) {
  EXPECT_EQ(checked(company.play(june + R"(open EMP
enter NORA | Nora Vance
click Pay
go PERIOD
enter B | 80 | 22.00
go TAXSTATE
enter IO | S | S
go WAGES
enter 6010
click Taxes
go FEDADJ
enter 5
click Deductions
enter B | 401(k) | 3%
go DEDTYPE:2
enter A | Boots | 40 | 100.00
go DEDTYPE:3
enter H | Health plan | 120
go DEDTYPE:4
enter V | Vacation | HOURS/40
click Accounts
go DEDFLAGS:1
enter A | D | 2240
go DEDCODE:3
enter DD | 2240 | 6030
click Wage codes
enter NIGHT | Night shift | 25.00
press F10
message To which account is this owed
answer
expect at DEDOWED:2
enter 1310
press F10
message Boots is taken again each year
answer N
expect at DEDGOOD:2
click DEDGOOD:2
press F10
message no payroll tax table for IO
answer N
expect at TAXSTATE
enter IA
press F10
message 5 will always be withheld
answer N
expect at FEDADJ
enter +5
press F10
expect CODE empty
press F9
open PY
enter NORA
go UN:4
enter 8 | | | NIGHT
expect GW = 1,960.00
expect NP = 1,508.71
press F10
expect @ = Add:)")),
            "");
  EXPECT_EQ(text_in(employee("NORA").get(), emp::text::year_end_code, 0), "D") << "what the W-2 needs";
  EXPECT_EQ(total("NORA", emp::fixed::health), 12000);
}

// By the week he would pay 74.04 more of federal tax, and no batch for two weeks would have him.
TEST_F(payday, who_isnt_told_to_be_paid_otherwise_is_paid_as_often_as_most) {
  EXPECT_EQ(company.play(june + R"(open EMP
enter NED | Ned Olson
click Pay
go HOURS
enter 80 | 20.00
press F10
expect CODE empty
close
open PY
enter NED
expect FI:1 = 108.15
press F10
expect @ = Add:
close
today 06292026
open PYBATCH
expect OPE = B
press F4
expect CN = 10
)"),
            "");
}

// 48 hours at 4.35 with 50.00 of tips are 89.20 below the 7.25 an hour that the firm owes.
TEST_F(payday, wages_below_the_minimum_are_made_up_for_as_far_as_tips_dont) {
  EXPECT_EQ(checked(company.play(june + R"(open EMP
enter TESS
click Pay
go RATE
press Home Delete x9
enter 4.35
click Deductions
enter W | Minimum wage | MAX(REGHOURS*7.25-REGULAR, 0)
press F10
expect CODE empty
close
open PY
enter TESS
expect RT:3 = 139.20
go UN:4
enter | 50.00 | B
expect RT:3 = 89.20
expect GW = 298.00
press F10
expect @ = Add:
press F2
go RT:4
press Home Delete x9
enter 80.00
message Recompute
answer Y
expect RT:3 = 59.20
press F10
expect @ = Add:)")),
            "");
  EXPECT_EQ(total("TESS", emp::fixed::prepaid), 8000);
}

// Once as it stands, and once computed anew.
TEST_F(payday, a_check_of_the_batch_is_filed_again_without_a_change_of_figures) {
  EXPECT_EQ(checked(company.play(june + "open PYBATCH\npress F4\npress F10\nmessage File now\nanswer YES\n"
                                        "message numbers were assigned\nanswer\nexpect CN empty")),
            "");
  const auto standing = [&] {
    std::vector<amount> all;
    for (const char* code : {"DANA", "ELI"})
      for (const fixed_place place : {emp::fixed::gross, emp::fixed::net, emp::fixed::federal_tax,
                                      emp::fixed::state_tax, emp::fixed::checks_this_month})
        all.push_back(total(code, place));
    return all;
  };
  const std::vector<amount> before = standing();
  EXPECT_EQ(checked(company.play(june + R"(open PY
go NO
enter D101
expect NM = DANA
click Details
go MO
enter Seen
press F10
expect @ = Add:
go NO
enter 9001
expect NM = ELI
click Pay
go UN:1
press Delete x9
enter 80
message Recompute
answer Y
press F10
expect @ = Add:)")),
            "");
  EXPECT_EQ(standing(), before);
}

// Wade's 40 hours at 26.00. His usual lines pay nothing beside them, and may go.
// Twenty-one dollars were agreed for these hours: overtime is half more, unless something else is typed.
TEST_F(payday, pays_overtime_by_the_rate_that_is_typed_for_regular_hours) {
  play_on_both([](const std::string&) {
    return "LUCY\n" + retyped("RT:1", "21") + "expect RT:2 = 31.50\n" + retyped("RT:2", "40") +
           retyped("RT:1", "22") + "expect RT:2 = 40.00\n";
  });
}

TEST_F(payday, a_time_ticket_is_paid_by_one_check_at_a_time) {
  const int db = company.open();
  record_ptr ticket(rcalc(db, dadfil(db, timeticket::table)));
  occ_put_value(ticket.get(), timeticket::value::employee, 1,
                occ_value(employee("WADE").get(), emp::value::name, 1));
  occ_put_text(ticket.get(), timeticket::text::hours, 1, "4000");
  occ_put_text(ticket.get(), timeticket::text::rate, 1, "2600");
  ASSERT_TRUE(rcwrtd(db, ticket));
  EXPECT_EQ(checked(company.play(june + R"(open PY
enter WADE
expect WG = 1,040.00
press Ctrl+Delete x2
expect GW = 1,040.00
press F10
expect @ = Add:
press F2
press F8
message Void or delete
answer V
message Reopen the timeticket
answer Y
expect @ = Add:
enter WADE
expect WG = 1,040.00
click Details
go GB
enter .10
press F10
expect @ = Add:
press F2
go MO
enter Filed once more
press F10
expect @ = Add:
go NO
enter 9001
expect NM = WADE
press F8
message Un-void or delete
answer U
message paid by another paycheck since
answer
expect @ = Select:)")),
            "");
  EXPECT_EQ(total("WADE", emp::fixed::gross), 104000);
  EXPECT_FALSE(centres_of("9002").contains(""));
}

}

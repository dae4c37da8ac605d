// What is deducted from a paycheck, and whether that stays when something beside it is put right.
#include "payday.h"

namespace {

// The replacement has taken the rest of Marco's loan.
TEST_F(payday, a_check_that_stands_again_or_has_typed_amounts_tells_which_deductions_go_over_their_limits) {
  const std::string pays = "enter MARCO\nexpect OD:1 = 50.00\npress F10\nexpect @ = Add:\n";
  EXPECT_EQ(checked(company.play(june + R"(open EMP
enter MARCO
click Deductions
go DEDLIMIT:1
enter 50.00
press F10
expect CODE empty
close
open PY
enter MARCO
click Taxes
go OD:1
enter 60.00
press F10
message more than the limit for Tool loan
answer
expect @ = Add:
press F3 F8
message Void or delete
answer D
expect @ = Add:
)" + pays + "press F3 F8\nmessage Void or delete\nanswer V\nexpect @ = Add:\n" +
                                 pays + R"(press F3 F11
message Un-void or delete
answer U
message more than the limit for Tool loan
answer
expect @ = Select:
)")),
            "");
}

// His loan is paid off. Of the next deduction, on the same line, 30.00 would never have been taken.
TEST_F(payday, a_line_that_gets_another_deduction_still_counts_what_it_has_taken) {
  EXPECT_EQ(checked(company.play(june + R"(open PY
enter MARCO
expect OD:1 = 50.00
press F10
expect @ = Add:
close
open EMP
enter MARCO
click Deductions
go DEDNAME:1
press Home Shift+End
enter Uniform
go DEDLIMIT:1
enter 30.00
press F10
message the limit is 80.00
answer N
expect at DEDLIMIT:1
enter 80.00
press F10
expect CODE empty
close
today 07152026
open PY
enter MARCO
expect OD:1 = 30.00
press F10
expect @ = Add:
close
open EMP
enter MARCO
click Deductions
go DEDNAME:1
press Home Shift+End
enter Uniforms
press F10
message With 80.00 to come
answer Y
expect CODE empty)")),
            "");
}

// Dana puts nothing into her 401(k) this time, and Marco's loan is paid back into another account.
TEST_F(payday, a_deduction_that_was_typed_stays_when_the_hours_are_corrected) {
  EXPECT_EQ(checked(company.play(june + R"(open PY
enter DANA
click Taxes
go BT:1
press Ctrl+Delete
click Pay
go RT:1
enter 2500.00
click Taxes
expect BT:1 = 0.00
press F6
enter MARCO
click Taxes
go OD:1
enter 20.00 | 2240 | LOAN
click Pay
go UN:1
enter 79
click Taxes
expect OD:1 = 20.00
expect OA:1 = 2240
expect W23:1 = LOAN
press F10
expect @ = Add:
press F2
expect @ = Select:
click Pay
go UN:1
enter 78
message Recompute
answer Y
click Taxes
expect OD:1 = 20.00
expect OA:1 = 2240
press F10
expect @ = Add:
enter MARCO
message already paid
answer
expect OD:1 = 50.00
expect OA:1 = 1310)")),
            "");
}

// 5 % of a bonus would go into Dana's 401(k).
TEST_F(payday, a_wage_line_that_is_taken_off_takes_its_deduction_along) {
  EXPECT_EQ(company.play(june + R"(open PY
enter DANA
go UN:3
enter | 1000.00 | 7
click Taxes
expect BT:1 = 172.50
click Pay
go UN:3
press Ctrl+Delete
click Taxes
expect BT:1 = 122.50)"),
            "");
}

TEST_F(payday, a_deduction_that_is_taken_off_leaves_the_lines_above_it_empty) {
  EXPECT_EQ(company.play(june + "open PY\nenter LUCY\nclick Taxes\ngo BT:4\nenter 12.00\ngo BT:4\n"
                                "press Ctrl+Delete\nexpect BT:1 empty\n"),
            "");
}

// A cafeteria plan is free of Social Security, a 401(k) isn't: 6.2 % of 1,720.00.
TEST_F(payday, a_plan_that_was_wrong_leaves_none_of_its_exemptions) {
  EXPECT_EQ(
      company.play(june + "pass locality\nopen PY\nenter MARCO\nclick Taxes\ngo BT:1\n"
                          "enter 100.00 | B | 2240\nexpect FC:1 = 100.44\ngo PC:1\npress End Backspace\n"
                          "enter A\nexpect PC:1 = 15A\nexpect FC:1 = 106.64"),
      "");
}

// A stored check keeps its taxes when its amounts aren't to be computed again: 200.00 in place of 122.50.
TEST_F(payday, a_deduction_typed_over_on_a_stored_check_counts_in_its_net_pay) {
  EXPECT_EQ(checked(company.play(june + R"(open PY
enter DANA
press F10
expect @ = Add:
go NO
enter D101
click Taxes
go BT:1
press Delete x9
enter 200
message Recompute
answer N
expect NP = 2,012.12
press F10
expect @ = Add:)")),
            "");
  EXPECT_EQ(total("DANA", emp::fixed::net), 201212);
}

// Marco's loan ends: what was taken from the check before stays taken. Dana's 5 % follow her wages, also when
// later checks take 6 %.
TEST_F(payday, corrected_hours_leave_deductions_alone_that_the_record_has_changed_since) {
  EXPECT_EQ(checked(company.play(june + R"(open PY
enter DANA
press F10
expect @ = Add:
enter MARCO
press F10
expect @ = Add:
open EMP
enter MARCO
click Deductions
go DEDFORM:1
press Home Delete x9
enter 0
press F10
expect CODE empty
enter DANA
click Deductions
go DEDFORM:1
press Home Delete x9
enter 6%
press F10
press F9
press F2
expect NM = MARCO
go UN:1
press Delete x9
enter 82
message Recompute
answer Y
click Taxes
expect OD:1 = 50.00
press F10
expect @ = Add:
go NO
enter D101
click Pay
go UN:3
press Enter
enter 100.00
message Recompute
answer Y
message deductions have been changed
answer Y
enter 7
click Taxes
expect BT:1 = 127.50
press F10
expect @ = Add:)")),
            "");
  EXPECT_EQ(text_in(employee("MARCO").get(), emp::text::deduction_taken, 1), "5000");
}

// Her 401(k) was entered as one after taxes, which is put right after payday.
TEST_F(payday, deductions_that_were_entered_wrongly_are_put_right_on_the_stored_check) {
  const auto with_kind = [](const std::string& kind) {
    return "open EMP\nenter DANA\nclick Deductions\ngo DEDTYPE:1\ntype " + kind +
           "\npress Enter F10\nexpect CODE empty\nclose\n";
  };
  const std::string corrected = "open PY\ngo NO\nenter D101\nexpect @ = Select:\n" + retyped("UN:1", "79") +
                                "message Recompute\nanswer Y\n";
  EXPECT_EQ(checked(company.play(
                june + "pass is taken again each year | Y\n" + with_kind("A") +
                "open PY\nenter DANA\npress F10\nexpect @ = Add:\nclose\n" + with_kind("B") + corrected +
                "message deductions have been changed\nanswer N\nclick Taxes\n"
                "expect BT:1 = 122.50\nexpect OD:1 empty\npress F10\nexpect @ = Add:\nclose\n" +
                corrected + "click Taxes\nexpect BT:1 = 122.50\n")),
            "");
}

// Her 401(k) was free of Social Security, too, and owed to another account. What was typed on the check
// stays.
TEST_F(payday, what_a_deduction_is_free_of_is_put_right_on_the_stored_check) {
  const auto with_terms = [](const std::string& terms) {
    return "open EMP\nenter DANA\nclick Accounts\ngo DEDFLAGS:1\npress Home Delete x9\nenter " + terms +
           "\npress F10\nexpect CODE empty\nclose\n";
  };
  EXPECT_EQ(checked(company.play(
                june + "pass free of all taxes | Y\n" + with_terms("0 | D | 2210") +
                "open PY\nenter DANA\nclick Taxes\nexpect FC:1 = 144.31\nclick Employer\n" +
                retyped("EC:1", "2230") + "press F10\nexpect @ = Add:\nclose\n" + with_terms("A | D | 2240") +
                "open PY\ngo NO\nenter D101\nexpect @ = Select:\n" + retyped("UN:1", "79") +
                "message Recompute\nanswer Y\nmessage deductions have been changed\nanswer N\n"
                "click Taxes\nexpect FC:1 = 151.90\nexpect PC:1 = A\nexpect BA:1 = 2240\n"
                "click Employer\nexpect EC:1 = 2230\npress F10\nexpect @ = Add:\n")),
            "");
}

// Omar's loan of 60.00 was entered as wages, and all of it for the first check. That leaves no wages behind,
// and room for the second check.
TEST_F(payday, a_deduction_that_was_entered_wrongly_leaves_nothing_behind_on_the_checks_since) {
  const auto loan = [](const std::string& kind, const std::string& amount) {
    return "open EMP\nenter OMAR\nclick Deductions\ngo DEDTYPE:1\ntype " + kind +
           "\npress Enter\ngo DEDNAME:1\nenter Loan | " + amount + " | 60\nclick Accounts\n" +
           retyped("DEDOWED:1", "1310") + retyped("DEDCOST:1", "6030") +
           "press F10\nexpect CODE empty\nclose\n";
  };
  const auto corrected = [](const std::string& number) {
    return "open PY\ngo NO\nenter " + number + "\nexpect @ = Select:\n" + retyped("UN:1", "80") +
           "expect GW = 1,540.00\nclick Taxes\nexpect OD:1 = 25.00\npress F10\nexpect @ = Add:\nclose\n";
  };
  const std::string paid = "open PY\nenter OMAR\npress F10\nexpect @ = Add:\nclose\n";
  EXPECT_EQ(checked(company.play(
                june + "pass Recompute | Y\npass deductions have been changed | N\npass already paid\n" +
                "pass is taken again each year | Y\n" + loan("W", "60") + paid + paid + loan("A", "25") +
                corrected("9001") + corrected("9002"))),
            "");
}

// His loan is taken from each check, and not from the month's second alone.
TEST_F(payday, a_deduction_that_was_missed_is_taken_from_the_stored_check) {
  const std::string on_file = "open EMP\nenter MARCO\nclick Deductions\n";
  EXPECT_EQ(checked(company.play(
                june + on_file + "go DEDCHECKS:1\nenter 2\npress F10\nexpect CODE empty\nclose\n" +
                "open PY\nenter MARCO\nexpect NP = 1,512.91\npress F10\nexpect @ = Add:\nclose\n" + on_file +
                "go DEDCHECKS:1\npress Home Delete Enter F10\nexpect CODE empty\nclose\n" +
                "open PY\ngo NO\nenter 9001\nexpect @ = Select:\n" + retyped("UN:1", "80") +
                "message Recompute\nanswer Y\nmessage deductions have been changed\nanswer N\n"
                "expect NP = 1,462.91\npress F10\nexpect @ = Add:\n")),
            "");
}

// The 200.00 were meant for another column. Dana's 401(k) is 122.50, and her salary 2,450.00. Only a 0 takes
// nothing.
TEST_F(payday, an_emptied_tax_deduction_or_rate_is_the_usual_one_again) {
  const auto emptied = [](const std::string& cell, const std::string& value, const std::string& usual) {
    const std::string at = "go " + cell + "\npress Home Shift+End ";
    return at + "\nenter " + value + "\n" + at + "Delete Enter\nexpect " + cell + " = " + usual + "\n";
  };
  play_on_both([&](const std::string& screen) {
    return "DANA\npass computed anew\n" + emptied("RT:1", "900.00", "2,450.00") + "click Taxes\n" +
           emptied("FC:1", "200.00", "151.90") +
           "go FC:1\npress Home Shift+End\nenter 0\nexpect FC:1 = 0.00\n" +
           (screen == "PY" ? "" : "click Deductions\n") + emptied("BT:1", "10.00", "122.50");
  });
}

// Also with F10 right behind it: the check would be filed with the 50.00.
TEST_F(payday, who_empties_a_usual_deduction_to_take_none_is_told_how) {
  const std::string told = "message Type 0 to take nothing\nanswer\nexpect at OD:1\nexpect OD:1 = 50.00\n";
  play_on_both([&](const std::string& screen) {
    return std::string("MARCO\nclick ") + (screen == "PY" ? "Taxes" : "Deductions") +
           "\ngo OD:1\npress Home Shift+End Delete F10\n" + told +
           "press Home Shift+End\nenter 0\nexpect OD:1 = 0.00\n";
  });
}

// Her 5 % were those of the old wages as long as the amounts weren't to follow the lines.
TEST_F(payday, amounts_that_follow_the_lines_after_all_follow_in_the_deductions_too) {
  EXPECT_EQ(company.play(june + R"(open PY
enter DANA
press F10
expect @ = Add:
go NO
enter D101
go UN:3
press Enter
enter 100.00
message Recompute
answer N
enter 7
press F10
expect @ = Add:
go NO
enter D101
message no longer match
answer
go RT:3
press Home Delete x9
enter 200.00
message Recompute
answer Y
click Taxes
expect BT:1 = 132.50)"),
            "");
}

TEST_F(payday, leaves_deductions_in_the_places_by_which_paychecks_know_them) {
  std::string steps = june +
                      "open PY\nenter MARCO\npress F10\nexpect @ = Add:\nclose\n"
                      "open EMP\nenter MARCO\nclick Deductions\ngo DEDNAME:1\n";
  for (const char* key : {"Ctrl+B", "Ctrl+G", "Ctrl+Delete"})
    steps += std::string("press ") + key + "\nmessage know this line by its place\nanswer\n";
  EXPECT_EQ(company.play(steps + "expect DEDNAME:1 = Tool loan\nexpect DEDNAME:2 = Vacation\n"), "");
}

// The copies of what Marco's record makes, 3.07 hours of vacation and 50.00 for his loan, were typed.
TEST_F(payday, pays_for_lines_that_are_copied) {
  EXPECT_EQ(company.play(june + R"(open PY
enter MARCO
go UN:3
press Ctrl+G
go UN:1
press Ctrl+G
expect GW = 3,440.00
expect UN:4 = -6.15
expect UN:5 = -3.07
go GA:1
press Ctrl+G
expect GP:2 = 0.00
click Taxes
go OD:1
press Ctrl+G
expect NP = 2,739.01
press F10
expect @ = Add:
close
open PYBATCH
enter 06292026
press F4
click L4:6
expect NM = MARCO
go UN:1
press Ctrl+G
expect GW = 3,440.00
press F5 Up Down
expect UN:2 = 80.00)"),
            "");
  EXPECT_EQ(total("MARCO", emp::fixed::gross), 3440'00);
}

TEST_F(payday, counts_a_deduction_whose_copy_was_taken_back) {
  EXPECT_EQ(company.play(june + "open PY\nenter MARCO\nclick Taxes\ngo OD:1\npress Ctrl+G Ctrl+Delete F10\n"
                                "expect @ = Add:\nclose\nopen EMP\nenter MARCO\nclick Deductions\n"
                                "expect DEDTAKEN:1 = 50.00"),
            "");
}

// Omar pays 40.00 for his health with the first check of each month. That of August was filed as a second one
// of July, beside other records.
TEST_F(payday, a_deduction_of_the_months_first_check_is_taken_when_its_date_is_put_right) {
  const auto check_of_july = [](const std::string& number) {
    return "open PY\nenter OMAR\n" + retyped("DT", "07102026") + retyped("NO", number) +
           "press F10\nexpect @ = Add:\nclose\n";
  };
  EXPECT_EQ(checked(company.play(R"(pass already paid
pass File anyway | Y
today 07102026
open EMP
enter OMAR
click Deductions
enter B | Health | 40
go DEDCHECKS:1
enter 1
click Accounts
go DEDOWED:1
enter 2240
press F10
expect CODE empty
close
)" + check_of_july("5133") + "today 08072026\nopen PY\nenter JUNE\npress F10\nexpect @ = Add:\nclose\n" +
                                 check_of_july("5153") + "open PY\ngo NO\nenter 5153\nexpect @ = Select:\n" +
                                 retyped("DT", "08072026") +
                                 "message Recompute\nanswer Y\nclick Taxes\nexpect BT:1 = 40.00\n" +
                                 "press F10\nexpect @ = Add:\n")),
            "");
}
}

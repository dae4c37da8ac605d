// Taxes and their limits, also when other checks of the year are put right.
#include "payday.h"
#include "payroll/paycheck.h"

namespace {

const std::string dana_moves_to_nebraska = R"(open EMP
enter DANA
click Pay
go TAXSTATE
press Home Shift+End
enter NE
press F10
expect CODE empty
close
)";

// A voided check was replaced, and then turns out to have been cashed: federal unemployment counts 7,000.00
// of the year, which its replacement has used up.
TEST_F(payday, a_check_that_stands_again_beside_its_replacement_can_be_brought_in_line_with_the_year) {
  const std::string pays =
      "enter DANA\ngo RT:1\nenter 8,000.00\nexpect FC:3 = 42.00\npress F10\nexpect @ = Add:\n";
  EXPECT_EQ(checked(company.play(june + "open PY\n" + pays + R"(press F3 F8
message Void or delete
answer V
expect @ = Add:
)" + pays + R"(press F3 F11
message Un-void or delete
answer U
message year's limits since: Federal unemployment
answer
expect @ = Select:
expect FC:3 = 42.00
press F6
enter DANA
message already paid
answer
message also settles taxes of earlier ones
answer
expect FC:3 = -42.00
press F6
press F3
expect @ = Select:
go UN:1
enter 81
message Recompute paycheck
answer Y
expect FC:3 empty
expect FC:1 = 496.00
press F10
expect @ = Add:)")),
            "");
  EXPECT_EQ(total("DANA", emp::fixed::fc3), 4200);
}

// Dana's first check had used up the 7,000.00 that federal unemployment counts. Without it 4,900.00 are paid.
TEST_F(payday, the_next_check_pays_the_taxes_that_a_voided_one_leaves) {
  EXPECT_EQ(checked(company.play(june + R"(pass Employee already paid
open PY
enter DANA
go RT:1
enter 8,000.00
expect FC:3 = 42.00
press F10
expect @ = Add:
enter DANA
expect FC:3 empty
press F10
expect @ = Add:
press F3 F8
message Void or delete
answer V
message counted this one toward the year's limits: Federal unemployment.
answer
expect @ = Add:
enter DANA
message also settles taxes of earlier ones
answer
expect FC:3 = 29.40
press F10
expect @ = Add:)")),
            "");
  EXPECT_EQ(total("DANA", emp::fixed::fc3), 2940);
}

// The firm has paid Dana before it enters what she earned in spring. Unemployment taxes were paid on that
// then: the next check gives back what her first one here has paid beyond the limits.
TEST_F(payday, taxes_of_earlier_months_that_are_entered_late_count_toward_the_year) {
  EXPECT_EQ(
      checked(company.play(
          june + "pass already paid\nopen PY\nenter DANA\nexpect FC:3 = 14.70\npress F10\nexpect @ = Add:\n" +
          "enter DANA\n" + retyped("DT", "03312026") + retyped("RT:1", "25,000.00") + R"(
click Taxes
expect FC:3 = 27.30
go FC:3
enter 42.00
go SU:2
enter 204.00
press F10
expect @ = Add:
enter DANA
message also settles taxes of earlier ones
answer
expect FC:3 = -14.70
expect SU:2 = -24.50
press F10
expect @ = Add:)")),
      "");
  EXPECT_EQ(total("DANA", emp::fixed::fc3), 4200);
  EXPECT_EQ(total("DANA", emp::fixed::su_employer), 20400);
}

// Medicare costs 0.9 percent more above 200,000.00. Dana's first check here has come to lie above that since.
TEST_F(payday, medicare_is_made_up_for_what_pay_that_is_entered_late_has_brought_above_its_sum) {
  EXPECT_EQ(
      checked(company.play(june + "pass already paid\nopen PY\nenter DANA\n" + retyped("RT:1", "36,000.00") +
                           "expect ME:1 = 522.00\npress F10\n" + "expect @ = Add:\nenter DANA\n" +
                           retyped("DT", "03312026") + retyped("RT:1", "200,000.00") + "click Taxes\n" +
                           retyped("FC:1", "11,439.00") + retyped("ME:1", "2,900.00") + R"(press F10
expect @ = Add:
enter DANA
message also settles taxes of earlier ones
answer
expect ME:1 = 381.58
press F10
expect @ = Add:
enter DANA
expect ME:1 = 57.58)")),
      "");
}

// Unemployment taxes of two quarters that the firm enters, the second one first, as it has paid them.
TEST_F(payday, taxes_of_earlier_quarters_count_toward_the_year_in_whichever_order_they_are_entered) {
  const auto quarter = [](const std::string& last_day, const std::string& federal, const std::string& state) {
    return "enter DANA\n" + retyped("DT", last_day) + retyped("RT:1", "12,000.00") + "click Taxes\n" +
           retyped("FC:3", federal) + retyped("SU:2", state) + "press F10\nexpect @ = Add:\n";
  };
  EXPECT_EQ(checked(company.play(june + "pass already paid\ntoday 07102026\nopen PY\n" +
                                 quarter("06302026", "0", "84.00") + quarter("03312026", "42.00", "120.00") +
                                 "enter DANA\n" + retyped("DT", "07102026") +
                                 "expect FC:3 empty\nexpect SU:2 empty\n" + "press F10\nexpect @ = Add:\n")),
            "");
  EXPECT_EQ(total("DANA", emp::fixed::fc3), 4200);
  EXPECT_EQ(total("DANA", emp::fixed::su_employer), 20400);
}

// Marco was paid 8 hours too many. Tax tables give nothing back by themselves.
TEST_F(payday, who_takes_wages_back_is_told_to_give_their_taxes_back) {
  EXPECT_EQ(checked(company.play(june + R"(pass already paid
open PY
enter MARCO
press F10
expect @ = Add:
enter MARCO
go UN:1
press Home Delete x9
enter -8
press F10
message takes wages back, but not the taxes
answer
message less than or equal to zero
answer N
click Taxes
go FC:1
enter -10.66
press F10
message less than or equal to zero
answer Y
expect @ = Add:)")),
            "");
  EXPECT_EQ(total("MARCO", emp::fixed::fc_tax), 10664 - 1066);
}

// Dana has moved to Nebraska and had 25,000.00 there. Iowa's limit is 20,400.00, and had none of that in
// June.
TEST_F(payday, a_check_from_before_a_move_is_corrected_with_the_taxes_of_that_state) {
  std::filesystem::create_directories(company.folder / "company.taxes");
  std::ofstream(company.folder / "company.taxes/NE.tax")
      << "valid 2026-01-01 2026-12-31\nkind NV\nyearly\nrate 5\nkind SU\nrate 0 3\nlimit 9000\n";
  EXPECT_EQ(checked(company.play(june + R"(open PY
enter DANA
expect SU:2 = 24.50
press F10
expect @ = Add:
close
)" + dana_moves_to_nebraska + R"(today 07152026
open PY
enter DANA
go RT:1
enter 25,000.00
expect SU:2 = 196.50
press F10
expect @ = Add:
press F2 F2
expect ST = IA
go RT:1
press Home Delete x9
enter 2,550.00
message Recompute paycheck
answer Y
expect SU:2 = 25.50
press F10
expect @ = Add:)")),
            "");
}

// Of Dana's 25,000.00 in Iowa, 20,400.00 counted there. Without the first 15,000.00 it is all of the others.
TEST_F(payday, what_a_voided_check_leaves_to_a_state_is_paid_by_another_one_from_before_the_move) {
  std::filesystem::create_directories(company.folder / "company.taxes");
  std::ofstream(company.folder / "company.taxes/NE.tax")
      << "valid 2026-01-01 2026-12-31\nkind NV\nyearly\nrate 5\nkind SU\nrate 0 3\nlimit 9000\n";
  EXPECT_EQ(checked(company.play("pass already paid\npass Recompute paycheck | Y\npass settles taxes\n" +
                                 june + "open PY\nenter DANA\n" + retyped("RT:1", "15,000.00") +
                                 "press F10\nexpect @ = Add:\nenter DANA\n" + retyped("RT:1", "10,000.00") +
                                 R"(expect SU:2 = 54.00
press F10
expect @ = Add:
close
)" + dana_moves_to_nebraska + R"(open PY
press F3 F8
message Void or delete
answer V
message Another paycheck of 2026 comes up next
answer
expect ST = IA
expect SU:2 = 100.00
press F10
expect @ = Add:
expect NM empty)")),
            "");
}

// Dana may have 66 hours of vacation, and had 64. Her next check has earned the last 2 in place of the void
// one.
TEST_F(payday, a_check_that_stands_again_tells_which_leave_goes_over_its_limit) {
  const std::string dana = "open PY\nenter DANA\nexpect UN:2 = -2.00\npress F10\nexpect @ = Add:\n";
  EXPECT_EQ(checked(company.play(
                "open EMP\nenter DANA\nclick Deductions\ngo DEDLIMIT:3\nenter 66\npress F10\nclose\n"
                "today 06052026\n" +
                dana +
                "press F2 F8\nmessage Void or delete\nanswer V\nclose\n"
                "today 06192026\n" +
                dana +
                "press F2 F2\nexpect NO = D101\npress F11\n"
                "message Un-void or delete\nanswer U\nmessage more than the limit for Vacation\nanswer\n"
                "expect @ = Select:\ngo UN:2\nenter 0\nmessage Recompute\nanswer Y\n"
                "press F10\nexpect @ = Add:\n")),
            "");
  EXPECT_EQ(text_in(employee("DANA").get(), emp::text::vacation_balance), "6600");
}

// What counts as free of Social Security is in the totals of his year.
TEST_F(payday, another_kind_of_pay_leaves_a_line_free_of_what_its_employee_is_free_of) {
  EXPECT_EQ(company.play(june + R"(open EMP
enter MARCO
click Taxes
click NOFC
click Wage codes
go WAGECODE:1
enter ILL | Sick pay
go WAGEFLAGS:1
enter 4
press F10
press F9
open PY
enter MARCO
expect CD:1 = E
go WC:1
enter ILL
expect CD:1 = 4E
go CD:1
press Home Delete x9
enter 5
expect CD:1 = 5E)"),
            "");
}

// Federal unemployment counts 7,000.00 a year, which Eli's four checks of 2,100.00 use up.
TEST_F(payday, a_corrected_check_keeps_its_part_of_a_yearly_limit) {
  std::string steps;
  for (const char* day : {"01152026", "02152026", "03152026", "04152026"})
    steps += "today " + std::string(day) + "\nopen PY\nenter ELI\npress F10\nexpect @ = Add:\npress F9\n";
  EXPECT_EQ(checked(company.play(steps + R"(open PY
go NO
enter 9001
go UN:1
press Home Delete x9
enter 79
message Recompute
answer Y
click Taxes
expect FC:3 = 12.60
press F10
expect @ = Add:)")),
            "");
  EXPECT_EQ(total("ELI", emp::fixed::fc3), 4200);
}

// Of 79 hours 46.00 are withheld from Marco while he files as married, 119.97 as single. Later it turns out
// that he was single all the time.
TEST_F(payday, a_check_from_before_a_new_w4_is_corrected_by_the_former_one_or_both_are) {
  const std::string corrected = R"(open PY
go NO
enter 9001
expect @ = Select:
go UN:1
press Home Delete x9
enter 79
message Recompute
answer Y
message withholding has been changed
answer )";
  EXPECT_EQ(checked(company.play(june + R"(open PY
enter MARCO
press F10
expect @ = Add:
close
open EMP
enter MARCO
click Pay
go FEDERAL
press Home Shift+End
enter S
press F10
expect CODE empty
close
)" + corrected + "Y\nexpect FI = 46.00\npress F10\nexpect @ = Add:\nclose\n" +
                                 corrected + "N\nexpect FI = 119.97\npress F10\nexpect @ = Add:\n")),
            "");
  EXPECT_EQ(total("MARCO", emp::fixed::federal_tax), 11997);
}

// Marco is paid every two weeks, and not weekly, as his record said by mistake.
TEST_F(payday, a_check_is_taxed_for_the_period_that_was_entered_wrongly_until_that_is_put_right) {
  const auto paid = [](const std::string& period) {
    return "open EMP\nenter MARCO\nclick Pay\ngo PERIOD\nenter " + period +
           "\npress F10\nexpect CODE empty\nclose\n";
  };
  const std::string corrected = "open PY\ngo NO\nenter 9001\nexpect @ = Select:\n" + retyped("UN:1", "79") +
                                "message Recompute\nanswer Y\n",
                    asked = "message paid at other times\nanswer ";
  EXPECT_EQ(
      checked(company.play(june + paid("Weekly") + "open PY\nenter MARCO\npress F10\nexpect @ = Add:\n" +
                           "close\n" + paid("Every two weeks") + corrected + asked +
                           "Y\nexpect FI = 119.97\npress F10\nexpect @ = Add:\nclose\n" + corrected + asked +
                           "N\nexpect FI = 46.00\npress F10\nexpect @ = Add:\nclose\n" + corrected +
                           "expect FI = 46.00\n")),
      "");
}

// Omar does owe Social Security, also on the check that was filed without it, and on the next, a copy of
// that.
TEST_F(payday, who_was_spared_a_tax_by_mistake_owes_it_on_the_stored_check_too) {
  const std::string ticked =
      "open EMP\nenter OMAR\nclick Taxes\nclick NOFC\npress F10\nexpect CODE empty\nclose\n";
  EXPECT_EQ(
      checked(company.play(june + ticked + "open PY\nenter OMAR\nclick Taxes\nexpect FC:1 empty\n" +
                           "press F10\nexpect @ = Add:\nclose\n" + ticked +
                           "open PY\npress F2 Alt+F10\nmessage Copy this record\nanswer Y\n" +
                           "expect FC:1 = 95.48\npress F6\n" + "go NO\nenter 9001\nexpect @ = Select:\n" +
                           retyped("UN:1", "80") +
                           "message Recompute\nanswer Y\nmessage withholding has been changed\nanswer N\n"
                           "click Taxes\nexpect FC:1 = 95.48\npress F10\nexpect @ = Add:\n")),
      "");
}

// Petra has owed no Social Security since Tuesday. On Monday's 64 hours it was 6.2 % of 1,136.00.
TEST_F(payday, who_owes_a_tax_no_longer_has_owed_it_on_a_check_that_is_put_right) {
  EXPECT_EQ(checked(company.play(june + R"(open PY
enter PETRA
press F10
expect @ = Add:
close
open EMP
enter PETRA
click Taxes
click NOFC
press F10
expect CODE empty
close
open PY
press F2
expect @ = Select:
go UN:1
enter 64
message Recompute
answer Y
message withholding has been changed
answer Y
click Taxes
expect FC:1 = 70.43
press F10
expect @ = Add:)")),
            "");
}

// The state's 50.00 were a mistake, the 200.00 weren't.
TEST_F(payday, typed_taxes_stay_when_one_beside_them_is_emptied) {
  const std::string empty = "press Home Shift+End Delete Enter\n";
  play_on_both([&](const std::string&) {
    return "MARCO\nclick Taxes\n" + retyped("FI:1", "200.00") + retyped("NV:1", "50.00") + "go NV:1\n" +
           empty + "expect NV:1 = 27.36\nexpect FI:1 = 200.00\n" + retyped("FC:1", "150.00") +
           "expect FC:2 = 150.00\ngo FC:2\n" + empty +
           "expect FC:2 = 106.64\nexpect FC:1 = 150.00\nclick Pay\n" + retyped("UN:1", "79") +
           "message computed anew: Federal income tax\nanswer\n";
  });
}

// Other hours have other taxes: the 200.00 don't go without a word, from a stored check either.
TEST_F(payday, a_typed_tax_that_is_computed_anew_is_told) {
  EXPECT_EQ(company.play(june + "open PY\nenter OMAR\nclick Taxes\n" + retyped("FI:1", "200.00") +
                         "expect NP = 1,182.67\nclick Pay\n" + retyped("UN:1", "79") +
                         "message computed anew: Federal income tax\nanswer\nexpect NP = 1,200.86\n" +
                         retyped("UN:1", "78") + "expect at RT:1\nclick Taxes\n" + retyped("FI:1", "200.00") +
                         R"(press F10
expect @ = Add:
press F2
expect @ = Select:
click Pay
go UN:1
enter 79
message Recompute
answer Y
message computed anew: Federal income tax
answer
expect NP = 1,200.86)"),
            "");
}

// 400 hours are 8,600.00, which leaves the other check nothing of the 7,000.00 that federal unemployment
// counts.
TEST_F(payday, a_check_on_another_screen_counts_for_the_limits_of_this_one) {
  EXPECT_EQ(checked(company.play(june + R"(pass has been used
open PY
enter MARCO
open PY
enter MARCO
press Delete x9
enter 400
press F10
expect @ = Add:
press F9
expect screen PY
press F10
message has just been paid
answer
press F10
expect NM empty)")),
            "");
  EXPECT_EQ(total("MARCO", emp::fixed::gross), 1032000);
  EXPECT_EQ(total("MARCO", emp::fixed::fc3), 4200);
}

TEST_F(payday, a_check_on_another_screen_counts_for_the_limits_of_one_that_is_put_right) {
  EXPECT_EQ(checked(company.play("pass Recompute | Y\npass already paid\n" + june +
                                 "open PY\nenter MARCO\npress F10\nexpect NM empty\npress F2\n"
                                 "expect GW = 1,720.00\n" +
                                 retyped("UN:1", "400") + "open PY\nenter MARCO\n" + retyped("UN:1", "400") +
                                 "press F10\nexpect @ = Add:\npress F9\nexpect screen PY\npress F10\n"
                                 "message has just been paid\nanswer\npress F10\nexpect NM empty")),
            "");
  EXPECT_EQ(total("MARCO", emp::fixed::fc3), 4200);
}

// While the question about the first check stands, a colleague puts the second one right: each pays 8,600.00
// then, and 7,000.00 of that count for federal unemployment.
TEST_F(payday, two_checks_that_are_put_right_at_once_share_the_limits) {
  const std::string put_right = "expect @ = Select:\n" + retyped("UN:1", "400") + "press F10\n",
                    printed = "message has been printed\n";
  EXPECT_EQ(checked(company.play("pass Recompute | Y\npass already paid\n" + june +
                                 "open PY\nenter MARCO\ngo FL\nenter 3\npress F10\nexpect @ = Add:\n"
                                 "enter MARCO\npress F10\nexpect @ = Add:\ngo NO\nenter 9001\n" +
                                 put_right + printed + "open PY\ngo NO\nenter 9002\n" + put_right +
                                 "expect @ = Add:\npress F9\nanswer Y\n"
                                 "message has just been paid\nanswer\nmessage has not been filed\nanswer\n"
                                 "press F10\nmessage has just been paid\nanswer\npress F10\n" +
                                 printed + "answer Y\nexpect @ = Add:\n")),
            "");
  EXPECT_EQ(total("MARCO", emp::fixed::fc3), 4200);
}

// Petra pays no Social Security. What is deducted from her 1,420.00 before taxes is free of the other ones.
TEST_F(payday, what_a_tax_doesnt_count_is_no_more_than_the_pay) {
  EXPECT_EQ(checked(company.play(june + R"(open EMP
enter PETRA
click Taxes
click NOFC
click Deductions
enter B | Parking | 100
click Accounts
go DEDOWED:1
enter 2240
press F10
message free of all taxes, also of Social Security
answer N
expect at DEDFLAGS:1
enter 0
press F10
expect CODE empty
close
open PY
enter PETRA
expect FC:1 empty
expect ME:1 = 19.14
press F10
expect @ = Add:
enter JUNE
go UN:1
press Ctrl+Delete
click Taxes
expect BT:1 = 85.00
press F10
message less than or equal to zero
answer Y
message no wages or salary
answer Y
expect @ = Add:)")),
            "");
  EXPECT_EQ(total("JUNE", emp::fixed::exempt_fc3), 0) << "the next check would owe it once more";
  EXPECT_EQ(total("PETRA", emp::fixed::exempt_fc), 142000);
  EXPECT_EQ(total("PETRA", emp::fixed::exempt_me), 10000);
}

// Marco's loan of 70.00 runs on.
TEST_F(payday, a_new_year_begins_with_new_totals) {
  EXPECT_EQ(checked(company.play("today 12312026\nopen EMP\nenter MARCO\nclick Deductions\ngo DEDLIMIT:1\n"
                                 "enter 70.00\npress F10\nexpect CODE empty\nclose\n"
                                 "open PY\nenter MARCO\nexpect OD:1 = 50.00\npress F10\nexpect @ = Add:")),
            "");
  enter_rates_of("2027");
  EXPECT_EQ(checked(company.play(R"(today 01022027
open EMP
enter GUS
click Pay
go LEFT
enter 1228
expect LEFT = 12282026
go LEFT
enter 12312027
expect LEFT = 12312027
go LEFT
enter 1130
expect LEFT = 11302027
press F10
expect CODE empty
close
open PY
message Employee YTD totals have not been reposted for 2027
answer
open EMP
enter MARCO
expect GROSS empty
expect TOTALOF:1 empty
click Last year
expect LASTOF:1 = Gross pay
expect LAST:1 = 1,720.00
close
open PAYMAINT
enter 2027
press F10
message totals are those of 2027
answer
open EMP
enter MARCO
click Last year
expect LAST:1 = 1,720.00
close
open PY
enter GUS
expect GW = 720.00
press F6
enter MARCO
expect OD:1 = 20.00
go ED
enter 1228
expect ED = 12282026
press F10
expect @ = Add:
press F2
press F10
expect @ = Add:
press F2
press F2
expect DT = 12312026
press F8
message Void or delete
answer V
expect @ = Add:
close
open EMP
enter MARCO
expect DEDTAKEN:1 = 20.00
click Last year
expect LAST:1 empty)")),
            "");
  EXPECT_EQ(total("MARCO", emp::fixed::gross), 172000) << "the check of December was another year's";
  EXPECT_EQ(payroll_year(company.open()), 2027);
}

// Dana's first check of 2026 had used up the 7,000.00 that federal unemployment counts, and 100,000.00 of the
// 184,500.00 for Social Security, which has 25,500.00 to catch up with: more than twice the last check.
TEST_F(payday, the_last_check_of_a_year_that_is_over_pays_the_taxes_that_a_voided_one_leaves) {
  enter_rates_of("2027");
  std::string paid;
  for (const auto& [day, salary] :
       {std::pair{"04152026", "100,000.00"}, {"05152026", "100,000.00"}, {"06152026", "10,000.00"}})
    paid += "enter DANA\n" + retyped("DT", day) + retyped("RT:1", salary) + "press F10\nexpect @ = Add:\n";
  EXPECT_EQ(checked(company.play("pass already paid\n" + june + "open PY\n" + paid + R"(close
today 01022027
open PAYMAINT
enter 2027
press F10
message totals are those of 2027
answer
open PY
enter DANA
press F10
expect @ = Add:
press F3
expect GW = 100,000.00
press F8
message Void or delete
answer V
message Another paycheck of 2026 comes up next
answer
message Recompute
answer Y
message also settles taxes of earlier ones
answer
expect GW = 10,000.00
expect FC:3 = 42.00
expect FC:1 = 1,581.00
press F10
expect @ = Add:
expect NM empty
press F3
expect GW = 100,000.00
press F8
message Un-void
answer U
message This one comes up again
answer
message Recompute
answer Y
expect FC:1 = 4,619.00
press F10
expect @ = Add:
expect NM empty)")),
            "");
}

// Of the 84,500.00 that the void check has left to Social Security, the last one of 1,000.00 makes up for
// 4,000.00. The key that files it and stays leads on, too; beside a copy, the clerk is told what to do.
TEST_F(payday, what_is_too_much_for_the_last_paycheck_of_a_year_is_left_to_the_one_before_it) {
  enter_rates_of("2027");
  std::string paid;
  for (const auto& [day, salary] :
       {std::pair{"04152026", "100,000.00"}, {"05152026", "100,000.00"}, {"06152026", "1,000.00"}})
    paid += "enter DANA\n" + retyped("DT", day) + retyped("RT:1", salary) + "press F10\nexpect @ = Add:\n";
  EXPECT_EQ(checked(company.play("pass already paid\npass Recompute paycheck | Y\npass settles taxes\n" +
                                 june + "open PY\n" + paid + R"(close
today 01022027
open PAYMAINT
enter 2027
press F10
message totals are those of 2027
answer
open PY
press F3
expect GW = 100,000.00
press F8
message Void or delete
answer V
message Another paycheck of 2026 comes up next
answer
expect GW = 1,000.00
expect FC:1 = 310.00
press Alt+F10
message Copy this record
answer Y
message Let the amounts of another paycheck of that year be recomputed
answer
expect @ = Add:
press F6 F2
expect GW = 1,000.00
)" + retyped("RT:1", "1,000.00") +
                                 R"(expect FC:1 = 310.00
press F11
message still open: Social Security
answer
expect GW = 100,000.00
expect FC:1 = 5,952.00
press F10
expect @ = Add:
expect NM empty)")),
            "");
}

// Dana's first check had used up the 7,000.00 that federal unemployment counts, and no other one of the year
// came after it was voided.
TEST_F(payday, whoever_begins_a_year_is_told_which_taxes_the_one_before_has_left_open) {
  enter_rates_of("2027");
  const std::string begins =
      "open PAYMAINT\nenter 2027\npress F10\nmessage totals are those of 2027\nanswer\n";
  EXPECT_EQ(checked(company.play("pass already paid\ntoday 12182026\nopen PY\nenter DANA\n" +
                                 retyped("RT:1", "8,000.00") + R"(press F10
expect @ = Add:
enter DANA
expect FC:3 empty
press F10
expect @ = Add:
press F3 F8
message Void or delete
answer V
message next paycheck of 2026 makes up for that
answer
close
today 01022027
)" + begins + R"(message DANA: Federal unemployment, paycheck D102
answer
open PY
press F2
expect GW = 2,450.00
)" + retyped("UN:1", "80") + R"(message Recompute
answer Y
expect FC:3 = 14.70
press F10
expect @ = Add:
close
)" + begins + "expect menu")),
            "");
}

// Iowa counts 20,400.00 of Dana's wages. After her first check there was voided, she has moved away.
TEST_F(payday, whoever_begins_a_year_is_told_which_taxes_are_open_in_a_state_that_somebody_has_left) {
  enter_rates_of("2026");
  std::ofstream(company.folder / "company.taxes/NE.tax") << "valid 2026-01-01 2026-12-31\nkind NV\nrate 5\n";
  EXPECT_EQ(
      checked(company.play(
          "pass already paid\npass settles taxes of earlier ones\ntoday 12182026\nopen PY\nenter DANA\n" +
          retyped("RT:1", "15,000.00") + "press F10\nexpect @ = Add:\nenter DANA\n" +
          retyped("RT:1", "10,000.00") + R"(expect SU:2 = 54.00
press F10
expect @ = Add:
press F3 F8
message Void or delete
answer V
message next paycheck of 2026 makes up for that
answer
)" + dana_moves_to_nebraska + R"(enter DANA
press F10
expect @ = Add:
close
today 01022027
open PAYMAINT
enter 2027
press F10
message totals are those of 2027
answer
message DANA: State unemployment, paycheck D102
answer
open PY
go NO
enter D102
expect @ = Select:
)" + retyped("UN:1", "80") +
          R"(message Recompute
answer Y
expect SU:2 = 100.00
press F10
expect @ = Add:
expect NM empty)")),
      "");
}

TEST_F(payday, a_clerk_who_pays_can_begin_the_year) {
  ASSERT_EQ(company.play("open USERS\nenter CLERK | | secret | secret\nclick BALANCES\nclick Rights\n"
                         "expect WORK:18 = Paychecks\ngo OPEN:18\npress F5 F10\nexpect @ = CLERK is filed."),
            "");
  EXPECT_EQ(company.play(june + "open PAYMAINT\npress F10\nmessage totals are those of 2026\nanswer\n"
                                "open PY\nenter MARCO\npress F10\nexpect @ = Add:\nexpect NM empty",
                         "CLERK"),
            "");
}

TEST_F(payday, the_formula_of_a_tax_may_ask_for_any_amount_of_the_check) {
  enter_rates_of("2026");
  std::ofstream(company.folder / "company.taxes" / "IA.tax", std::ios::app)
      << "\nkind LI\nformula SLOT(31)*1%\n";
  EXPECT_EQ(checked(company.play(june + "open PY\nenter ELI\nclick Taxes\nexpect LI:1 = 21.00")), "");
}

}

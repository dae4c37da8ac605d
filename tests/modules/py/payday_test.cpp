// The bookkeeper pays the staff of the sample company, through a year's end.
#include <gtest/gtest.h>

#include <set>

#include "payroll/paycheck.h"
#include "rightskit/rightskit.h"
#include "slotio/items.h"
#include "tables/gl.h"
#include "tables/timeticket.h"
#include "tables/tj.h"
#include "tests/fixtures/print_service.h"
#include "tests/fixtures/session.h"

namespace {

struct payday : testing::Test {
  sample_company company;
  const std::string june = "today 06152026\n";

  static std::string retyped(const std::string& field, const std::string& text) {
    return "go " + field + "\npress Home Delete x9\nenter " + text + "\n";
  }
  // On the screen of one paycheck, and on that of a batch. The steps begin with an employee's code.
  template <class Steps>
  void play_on_both(const Steps& steps) {
    for (const std::string screen : {"PY", "PYBATCH"})
      EXPECT_EQ(company.play("pass Quit anyway | Y\npass Abandon | Y\n" + june + "open " + screen +
                             "\ngo NM\nenter " + steps(screen) + "press F9\n"),
                "")
          << screen;
  }
  // What stands in the employee's record.
  record_ptr employee(const char* code) {
    const int db = company.open();
    return record_ptr(rcred(db, index_cursor(db, emp::table, emp::index::code).is(code).first()));
  }
  amount total(const char* code, fixed_place place) { return fixed_int(employee(code).get(), place); }
  // The numbers of the accounts, or profit centers, of its journal record; "" is a line without one.
  std::set<std::string> centres_of(const char* number) { return posted_to(number, tj::value::centre_1); }
  std::set<std::string> posted_to(const char* number, int field = tj::value::account) {
    const int db = company.open();
    const record_ptr check(rcred(db, index_cursor(db, py::table, py::index::number).is(number).first()));
    const record_ptr journal(rcred(db, occ_value(check.get(), py::value::journal, 1)));
    std::set<std::string> all;
    for (int line = occ_count(journal.get(), tj::text::amount); line; --line)
      all.insert(
          text_in(record_ptr(rcred(db, occ_value(journal.get(), field, line))).get(), gl::text::number));
    return all;
  }
  std::string checked(const std::string& said) {
    company.close();
    return said.empty() ? company.check() : said;
  }
  // The rates of 2026 hold for that year too.
  void enter_rates_of(const std::string& year) {
    std::filesystem::create_directories(company.folder / "company.taxes");
    for (const char* code : {"FED.tax", "IA.tax"}) {
      std::ifstream shipped(built("../taxes/") + code);
      std::string text((std::istreambuf_iterator<char>(shipped)), {});
      for (std::size_t at = 0; (at = text.find("2026-", at)) != std::string::npos; ++at)
        text.replace(at, 4, year);
      std::ofstream(company.folder / "company.taxes" / code) << text;
    }
  }
};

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

// Eli's check had been filed as Dana's, whose own one left out what that had used up of her limit.
TEST_F(payday, who_puts_a_name_right_is_told_that_the_wrong_ones_later_taxes_went_by_it) {
  EXPECT_EQ(checked(company.play(june + R"(pass Employee already paid
open PY
enter DANA
go RT:1
enter 8,000.00
press F10
expect @ = Add:
enter DANA
press F10
expect @ = Add:
press F3
expect @ = Select:
go NM
press End Shift+Home
enter ELI
message Recompute
answer Y
press F10
message counted this one toward the year's limits: Federal unemployment.
answer
expect @ = Add:
enter DANA
message also settles taxes of earlier ones)")),
            "");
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
expect ED = 01072027)"),
            "");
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
open EMP
enter DANA
click Pay
go TAXSTATE
press Home Shift+End
enter NE
press F10
expect CODE empty
close
today 07152026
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

// Marco was ill for a day. Petra's vacation is among her 80 hours, and Eli's salary pays his.
TEST_F(payday, who_forgets_the_rate_of_sick_hours_is_told_that_they_pay_nothing) {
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
)"),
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

// Marco's bonus of 100.00 was charged to benefits, and was a mistake. He earns 1,720.00 without it.
TEST_F(payday, a_wage_line_that_is_taken_off_takes_its_account_along) {
  const std::string takes_off = "click Pay\ngo UN:4\npress Ctrl+Delete\n";
  const std::string bonus = "enter MARCO\ngo UN:4\nenter | 100.00 | 7\ngo GA:2\nenter 6030 | 100.00\n";
  EXPECT_EQ(checked(company.play(june + "open PY\n" + bonus + takes_off +
                                 "expect GP:1 = 1,720.00\nexpect GA:2 empty\npress F6\n" + bonus +
                                 "press F10\nexpect @ = Add:\npress F2\nexpect @ = Select:\n" + takes_off +
                                 "message Recompute\nanswer Y\nexpect GP:1 = 1,720.00\nexpect GA:2 empty\n"
                                 "press F10\nexpect @ = Add:")),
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

// The check is in Marco's hands: what its hours come to now is another matter.
TEST_F(payday, a_stored_check_pays_the_same_when_its_wages_go_to_other_accounts) {
  EXPECT_EQ(checked(company.play(june + R"(open PY
enter MARCO
press F10
expect @ = Add:
press F2
go UN:1
press Home Delete x9
enter 90
message Recompute
answer N
go GA:2
enter 6030 | 500.00
expect GP:1 = 1,220.00
expect NP = 1,462.91
press F10
expect @ = Add:)")),
            "");
  EXPECT_EQ(total("MARCO", emp::fixed::net), 146291);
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

TEST_F(payday, a_deduction_that_is_taken_off_leaves_the_lines_above_it_empty) {
  EXPECT_EQ(company.play(june + "open PY\nenter LUCY\nclick Taxes\ngo BT:4\nenter 12.00\ngo BT:4\n"
                                "press Ctrl+Delete\nexpect BT:1 empty\n"),
            "");
}

TEST_F(payday, paychecks_can_share_the_numbers_and_the_account_of_other_checks) {
  EXPECT_EQ(checked(company.play(june + R"(open SETTINGS
go VALUE:25
press Down x15
expect KEYWORD:40 = SAM
enter Y
press F10
open PY
expect NO = 7001
click Details
click Checking account
message Enter Checking G/L
answer 1020.SHP
message There is no account 1020.SHP
answer
click Checking account
message Enter Checking G/L
answer 1000
message non-postable
answer
click Checking account
message Enter Checking G/L
answer 1020
click Checks
message Enter Check No.
answer 7700
press F6
enter MARCO
expect NO = 7700
expect NA = 1020
press F10
expect NO = 7701
pass a part of that | N
open CD
enter TRICOUNTY
go DS:1
enter Stamps | 1.00
expect NO = 7701
press F10
expect NO = 7702
close
enter PETRA
go NO
press Home Delete x9
enter 7701
press F10
message Disbursement number 7701 has been used
answer
expect NO = 7703)")),
            "");
}

// Six hours of the night shift went to center 30, though nights belong to center 20 by now. Its copy is a new
// one.
TEST_F(payday, a_wage_code_that_names_another_account_leaves_stored_checks_alone) {
  const auto nights_to = [](const std::string& account) {
    return "open EMP\nenter OMAR\nclick Wage codes\ngo WAGECODE:1\npress Home Delete x9\nenter NIGHT\ngo "
           "WAGEACCT:1\n"
           "press Home Delete x9\nenter " +
           account + "\npress F10\nexpect CODE empty\nclose\n";
  };
  EXPECT_EQ(checked(company.play("pass already paid\n" + june + nights_to("6010.30") +
                                 "open PY\nenter OMAR\ngo UN:3\nenter 6 | 24.50\ngo WC:3\nenter NIGHT\n"
                                 "expect GA:2 = 6010.30\npress F10\nexpect @ = Add:\nclose\n" +
                                 nights_to("6010.20") +
                                 "open PY\npress F2\nexpect @ = Select:\ngo UN:1\nenter 79\n"
                                 "message Recompute\nanswer Y\nexpect GA:2 = 6010.30\npress Alt+F10\n"
                                 "message Copy\nanswer Y\nexpect @ = Add:\nexpect GA:2 = 6010.20\n"
                                 "press F10\nexpect @ = Add:\n")),
            "");
}

// Only what a time ticket tells is charged to a job, and billed.
TEST_F(payday, who_charges_wages_to_a_job_is_told_that_it_doesnt_get_them) {
  EXPECT_EQ(company.play(june + "open PY\nenter PETRA\ngo GA:1\npress Home Delete x9\nenter 6010+J100\n"
                                "message isn't charged to job J100\nanswer\ngo UN:1\nenter 79\n"
                                "expect GA:1 = 6010+J100\npress F10\nexpect @ = Add:\n"),
            "");
}

// 40.00 for boots are no wages of the yard where the company tells kinds of pay apart. A check keeps the
// account of its day.
TEST_F(payday, an_allowance_goes_to_the_account_that_the_record_names_for_it) {
  ASSERT_TRUE(put_setting(company.open(), "PY DISB DETAIL", "S"));
  EXPECT_EQ(checked(company.play(june + R"(open EMP
enter GUS
click Deductions
go DEDTYPE:1
enter W | Boots | 40
click Accounts
go DEDCOST:1
enter 6030
press F10
expect CODE empty
close
open PY
enter GUS
expect GP:1 = 720.00
expect GA:2 = 6030
expect GP:2 = 40.00
press F10
expect @ = Add:
close
open EMP
enter GUS
click Accounts
go DEDCOST:1
press Home Delete x9
enter 6020
press F10
expect CODE empty
close
open PY
press F2
expect @ = Select:
go UN:1
enter 39
message Recompute
answer Y
message deductions have been changed
answer Y
expect GA:2 = 6030
expect GP:2 = 40.00)")),
            "");
}

// The boots and the night shift were wages of the yard on payday, and have accounts of their own since.
TEST_F(payday, an_account_that_is_named_after_payday_bears_nothing_of_a_check_that_is_put_right) {
  const std::string corrected =
                        "open PY\npress F2\nexpect @ = Select:\ngo UN:1\npress Home Shift+End\nenter ",
                    filed = "press F10\nexpect @ = Add:\nclose\n",
                    kept = "press F10\nexpect CODE empty\nclose\n";
  EXPECT_EQ(checked(company.play(
                june +
                "open EMP\nenter GUS\nclick Deductions\ngo DEDTYPE:1\nenter W | Boots | 40\n"
                "click Wage codes\ngo WAGECODE:1\nenter NIGHT | Night shift | 20.00\n" +
                kept + "open PY\nenter GUS\ngo UN:4\nenter 6\ngo WC:4\nenter NIGHT\nexpect GP:1 = 880.00\n" +
                filed + "open EMP\nenter GUS\nclick Accounts\ngo DEDCOST:1\nenter 6030\nclick Wage codes\n" +
                "go WAGEACCT:1\nenter 6010.30\n" + kept + corrected +
                "39\nmessage Recompute\nanswer Y\nmessage deductions have been changed\nanswer Y\n"
                "expect GP:1 = 862.00\nexpect GA:2 empty\n" +
                filed)),
            "");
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

// Two hours of overtime at 32.25 go to an account of their own; what was paid before goes to none.
TEST_F(payday, an_account_bears_the_wage_line_beside_it) {
  EXPECT_EQ(checked(company.play(june + R"(open PY
enter MARCO
go UN:2
enter 2.00
go GA:2
enter 6030
expect GP:2 = 64.50
expect GP:1 = 1,720.00
press F6
enter MARCO
go UN:2
enter 2.00 | 32.25 | B
go GA:2
enter 6030
message Prepaid wages can't be disbursed on paycheck
answer
expect GP:2 = 0.00
expect GP:1 = 1,720.00
press F10
expect @ = Add:)")),
            "");
}

// Petra's 80 hours go to 6100, and her bonus to 6030 at last. Under her name stood what was Lucy's.
TEST_F(payday, each_wage_line_keeps_its_account_when_it_or_the_name_is_put_right) {
  put_setting(company.open(), "PY DISB DETAIL", "Y");
  const std::string retyped = "press Home Delete x9\n";
  const std::string bonus = "open PY\nenter PETRA\ngo RT:3\nenter 100.00 | 7\ngo GA:1\n" + retyped +
                            "enter 6100\nexpect GP:2 = 100.00\nexpect GA:2 = 6010\n";
  EXPECT_EQ(
      checked(company.play(june + bonus + "go GA:2\n" + retyped + "enter 6030\ngo RT:3\n" + retyped +
                           "enter 250.00\nexpect GP:1 = 1,420.00\nexpect GP:2 = 250.00\npress F6\nclose\n" +
                           bonus + "go NM\n" + retyped +
                           "enter LUCY\nexpect GA:1 = 6100\nexpect GP:2 = 100.00\nexpect GA:2 = 6010\n" +
                           "press F6\nenter PETRA\ngo GA:1\n" + retyped +
                           "enter 6010.30\ngo RT:3\nenter 100.00 | 7\nexpect GA:2 = 6010\n")),
      "");
}

// 40 hours at work and 40 of vacation come to 710.00 each, as two bonuses do to 100.00.
TEST_F(payday, a_wage_line_leaves_the_account_of_another_that_pays_as_much) {
  const std::string vacation = "open PY\nenter PETRA\n" + retyped("UN:1", "40") +
                               "go UN:3\nenter 40 | 17.75 | 5\ngo GA:2\nenter 6030\n" +
                               retyped("GP:2", "710.00");
  EXPECT_EQ(
      company.play(june + vacation + retyped("UN:1", "38") + "expect GP:1 = 674.50\nexpect GP:2 = 710.00\n"),
      "");
}

TEST_F(payday, two_bonuses_of_one_amount_keep_their_accounts_when_one_is_put_right_or_deleted) {
  put_setting(company.open(), "PY DISB DETAIL", "Y");
  const std::string bonuses = "enter PETRA\ngo RT:3\nenter 100.00 | 7\ngo RT:4\nenter 100.00 | 7\n" +
                              retyped("GA:2", "6030") + retyped("GA:3", "6100");
  EXPECT_EQ(
      company.play(june + "open PY\n" + bonuses + retyped("RT:3", "250.00") +
                   "expect GP:2 = 250.00\nexpect GP:3 = 100.00\npress F6\n" + bonuses +
                   retyped("RT:4", "250.00") + "expect GP:2 = 100.00\nexpect GP:3 = 250.00\npress F6\n" +
                   bonuses +
                   "go RT:4\npress Ctrl+Z\nexpect GA:2 = 6030\nexpect GP:2 = 100.00\nexpect GP:3 empty\n"),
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

// Four hours of Marco's overtime cost 129.00, six 193.50, and Petra's 159.78.
TEST_F(payday, an_account_goes_on_bearing_its_wage_line_when_that_is_corrected) {
  EXPECT_EQ(checked(company.play(june + R"(pass Recompute | Y
open PY
enter MARCO
go UN:2
enter 4.00
go GA:2
enter 6030
expect GP:2 = 129.00
go UN:2
press Home Delete x9
enter 6.00
expect GP:2 = 193.50
expect GP:1 = 1,720.00
go NM
press End Shift+Home
enter PETRA
expect GP:2 = 159.78
press F10
expect @ = Add:
press F2
go UN:2
press Home Delete x9
enter 2.00
expect GP:2 = 53.26
expect GP:1 = 1,420.00
press F10
expect @ = Add:)")),
            "");
}

// What a smaller amount leaves goes to the next account, and never more than a line has comes from it.
TEST_F(payday, wages_shared_out_by_hand_stay_so_when_the_hours_are_corrected) {
  EXPECT_EQ(checked(company.play(june + R"(open PY
enter MARCO
go GA:2
enter 6030 | 500.00
go GP:2
press Delete x9
enter 300
expect GP:3 = 200.00
go GP:1
press Delete x9
enter 1700
expect GP:3 = 0.00
expect GP:1 = 1,420.00
press F10
expect @ = Add:
press F2
go UN:1
press Delete x9
enter 82
message Recompute
answer Y
expect GP:2 = 300.00
expect GP:3 = 43.00
press F10
expect @ = Add:)")),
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

// Whoever sees on the check that a rate or a W-4 is wrong, and puts it right on the employee's record, means
// this check too. What was typed there stays.
TEST_F(payday, a_check_on_the_screen_follows_a_record_that_is_put_right) {
  EXPECT_EQ(checked(company.play(june + "open PY\nenter DANA\ngo UN:3\nenter | 150.00 | 7\nclick Taxes\n" +
                                 retyped("BT:1", "99.00") + "open EMP\nenter DANA\nclick Pay\n" +
                                 retyped("SALARY", "2,500.00") + retyped("FEDERAL", "S") +
                                 "press F10\nexpect CODE empty\nclose\nexpect screen PY\npress F10\n"
                                 "message The employee's record has been changed\nanswer\n"
                                 "expect BT:1 = 99.00\nexpect GW = 2,650.00\nexpect FI:1 = 53.04\n"
                                 "press F10\nexpect @ = Add:\n")),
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
    return "DANA\npass computed anew\n" + emptied("RT:1", "100.00", "2,450.00") + "click Taxes\n" +
           emptied("FC:1", "200.00", "151.90") +
           "go FC:1\npress Home Shift+End\nenter 0\nexpect FC:1 = 0.00\n" +
           (screen == "PY" ? "" : "click Deductions\n") + emptied("BT:1", "10.00", "122.50");
  });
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

// A rate of 25.00 was typed before a wrong wage code.
TEST_F(payday, a_typed_rate_comes_back_with_the_wage_code_that_was_wrong) {
  EXPECT_EQ(
      company.play(june + "open PY\nenter PETRA\n" + retyped("RT:1", "25.00") + retyped("WC:1", "LOADER") +
                   "go WC:1\npress Home Shift+End Delete Enter\nexpect RT:1 = 25.00\n"),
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

// Also with F10 right behind it: the check would be filed with the 50.00.
TEST_F(payday, who_empties_a_usual_deduction_to_take_none_is_told_how) {
  const std::string told = "message Type 0 to take nothing\nanswer\nexpect at OD:1\nexpect OD:1 = 50.00\n";
  play_on_both([&](const std::string& screen) {
    return std::string("MARCO\nclick ") + (screen == "PY" ? "Taxes" : "Deductions") +
           "\ngo OD:1\npress Home Shift+End Delete F10\n" + told +
           "press Home Shift+End\nenter 0\nexpect OD:1 = 0.00\n";
  });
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

// No field of the check shows to which account a tax went. The other tax goes where its table says, whatever
// the record names.
TEST_F(payday, a_wrong_account_of_a_tax_is_put_right_on_the_stored_check) {
  std::filesystem::create_directories(company.folder / "company.taxes");
  std::ofstream(company.folder / "company.taxes/IA.tax")
      << "valid 2026-01-01 2026-12-31\nkind OT1\nrate 1\naccount 1 2230\n";
  const auto with_account = [](const std::string& account) {
    return "open EMP\nenter OMAR\nclick Taxes\n" + retyped("TAXACCT:6", account) +
           retyped("TAXACCT:16", "2240") + "press F10\nexpect CODE empty\nclose\n";
  };
  const std::string filed = "press F10\nexpect @ = Add:\n",
                    asked = "message Accounts for the employee's taxes\n";
  const auto corrected = [](const char* hours) {
    return "go NO\nenter 9001\nexpect @ = Select:\n" + retyped("UN:1", hours) +
           "message Recompute\nanswer Y\n";
  };
  EXPECT_EQ(checked(company.play(june + with_account("2240") + "open PY\nenter OMAR\n" + filed + "close\n" +
                                 with_account("2210") + "open PY\n" + corrected("79") + asked + "answer Y\n" +
                                 filed)),
            "");
  EXPECT_TRUE(posted_to("9001").contains("2240"));
  EXPECT_EQ(checked(company.play("today 06292026\nopen PY\ngo NO\nenter 9001\nexpect @ = Select:\n"
                                 "press Alt+F10\nmessage Copy this record\nanswer Y\n" +
                                 filed)),
            "");
  EXPECT_FALSE(posted_to("9002").contains("2240")) << "the copy is of today";
  EXPECT_EQ(checked(company.play(june + "open PY\n" + corrected("78") + asked + "answer N\n" + filed +
                                 corrected("77") + filed)),
            "");
  EXPECT_FALSE(posted_to("9001").contains("2240"));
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

// Marco's check was Dana's: she gets her own pay, and his loan has nothing to do with her 401(k).
TEST_F(payday, a_check_under_a_wrong_name_becomes_that_of_another_employee) {
  EXPECT_EQ(checked(company.play(june + R"(open PY
go NA
press Home Delete x9
enter 1010
go NM
enter MARCO
expect NA = 1010
press F10
expect @ = Add:
press F2
go NM
press End Shift+Home
enter DANA
message Recompute
answer N
expect NM = MARCO
expect NP = 1,462.91
go NM
press End Shift+Home
enter DANA
message Recompute
answer Y
expect NP = 2,089.62
press F10
expect @ = Add:)")),
            "");
  EXPECT_EQ(total("MARCO", emp::fixed::gross), 0);
  EXPECT_EQ(text_in(employee("DANA").get(), emp::text::deduction_taken, 1), "12250");
}

// Tess leaves, and has worked in the shop this time. Her check was filed under Petra's name.
TEST_F(payday, details_typed_under_a_wrong_name_are_those_of_the_right_one) {
  const std::string typed = "open PY\nenter PETRA\nclick Details\ngo TE\nenter Y\ngo DP\nenter SHOP\n",
                    put_right =
                        "go NM\npress End Shift+Home\nenter TESS\nclick Details\n"
                        "expect TE = Y\nexpect DP = SHOP\nexpect PE = B\n";
  EXPECT_EQ(company.play(june + typed + put_right), "");
  EXPECT_EQ(checked(company.play(june + typed +
                                 "press F10\nmessage Final paycheck for Petra\nanswer Y\n"
                                 "expect @ = Add:\npress F2\npass Recompute | Y\n" +
                                 put_right +
                                 "press F10\nmessage Final paycheck for Tess\nanswer Y\nexpect @ = Add:")),
            "");
  EXPECT_EQ(total("PETRA", emp::fixed::terminated), 0);
  EXPECT_EQ(total("TESS", emp::fixed::terminated), date_text_to_day("06152026"));
}

// Dana puts only 8.50 into her 401(k) this time, and gets 7 hours of vacation. Marco has neither.
TEST_F(payday, typed_deductions_and_accruals_come_back_with_their_mistyped_employee) {
  const std::string mistyped = R"(go NM
press End Shift+Home
enter MARCO
message MARCO has no 401(k) on file: the 8.50 typed
answer
expect NP = 1,462.91
go NM
press End Shift+Home
enter DANA
expect UN:2 = -7.00
click Taxes
expect BT:1 = 8.50
click Pay
go RT:1
)";
  EXPECT_EQ(checked(company.play(june +
                                 "open PY\nenter DANA\ngo UN:2\nenter -7.00\nclick Taxes\ngo BT:1\n"
                                 "enter 8.50\n" +
                                 mistyped +
                                 "enter 2500.00\nclick Taxes\nexpect BT:1 = 8.50\n"
                                 "press F10\nexpect @ = Add:\npress F2\nexpect @ = Select:\n"
                                 "pass Recompute paycheck | Y\n" +
                                 mistyped + "press F10\nexpect @ = Add:")),
            "");
  EXPECT_EQ(text_in(employee("DANA").get(), emp::text::deduction_taken, 1), "850");
}

// June has a 401(k), too. The name is put right before or after the check is filed.
TEST_F(payday, an_amount_typed_over_a_wrong_ones_deduction_is_meant_for_the_right_ones) {
  ASSERT_EQ(company.play(june + R"(open EMP
enter JUNE
click Deductions
go DEDTYPE:4
enter B
go DEDNAME:4
enter 401(k)
go DEDFORM:4
enter 3%
click Accounts
go DEDFLAGS:4
enter A | D | 2240
press F10
expect CODE empty)"),
            "");
  for (const std::string filed : {"", "press F10\nexpect @ = Add:\npress F2\nexpect @ = Select:\n"})
    EXPECT_EQ(checked(company.play(june +
                                   "pass already paid | \npass Recompute paycheck | Y\n"
                                   "open PY\nenter DANA\nclick Taxes\ngo BT:1\nenter 8.50\n" +
                                   filed +
                                   "go NM\npress End Shift+Home\nenter JUNE\nclick Taxes\n"
                                   "expect BT:1 = 85.00\nexpect BT:2 = 8.50\npress F10\nexpect @ = Add:")),
              "");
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

// 76 hours, 8 sick ones and a bonus free of taxes. Eli has a salary, which pays for all but the bonus.
TEST_F(payday, hours_typed_under_a_wrong_name_are_paid_at_the_right_ones_rates) {
  const std::string typed = june +
                            "open PY\nenter MARCO\ngo UN:1\npress Home Delete x9\nenter 76.00\n"
                            "go UN:4\npress Home Delete x9\nenter 8.00 | 21.50 | 4\n"
                            "go UN:5\nenter | 100.00 | 7C\nexpect GW = 1,906.00\n"
                            "go NM\npress End Shift+Home\nenter ";
  EXPECT_EQ(company.play(typed + "PETRA\nexpect GW = 1,591.00\nexpect RT:3 = 17.75\nexpect CD:4 = 7C"), "");
  EXPECT_EQ(company.play(typed + "ELI\nexpect GW = 2,200.00\nexpect RT:2 = 100.00\nexpect RT:3 empty"), "");
  EXPECT_EQ(company.play(june + "open PY\nenter ELI\ngo UN:1\nenter 57\ngo NM\npress End Shift+Home\n"
                                "enter MARCO\nexpect UN:1 = 57.00\nexpect GW = 1,225.50"),
            "");
  EXPECT_EQ(company.play(june + "open PY\nenter WADE\ngo UN:1\nenter 76.00\nexpect CM:1 = REPAIR\n"
                                "go NM\npress End Shift+Home\nenter MARCO\nexpect GW = 1,634.00\n"
                                "expect CM:1 empty"),
            "");
  const std::string overtime =
      "open PY\nenter MARCO\ngo UN:2\npress Home Delete x9\nenter 3\n"
      "go NM\npress End Shift+Home\nenter ELI\n";
  EXPECT_EQ(company.play(june + overtime +
                         "message ELI has no hourly rate on file: the 3.00 hours\nanswer\n"
                         "expect GW = 2,100.00"),
            "");
  EXPECT_EQ(company.play(june +
                         "open PY\nenter MARCO\ngo UN:4\nenter 3 | 30.00 | 1\ngo NM\npress End Shift+Home\n"
                         "enter ELI\nexpect GW = 2,190.00"),
            "");
  EXPECT_EQ(company.play(june +
                         "open EMP\nenter ELI\nclick Pay\ngo RATE\nenter 20.00\npress F10\n"
                         "expect CODE empty\nclose\n" +
                         overtime + "expect GW = 2,190.00"),
            "");
}

// It was filed before typed cells were noted.
TEST_F(payday, an_older_check_is_paid_from_its_own_account_when_its_name_is_put_right) {
  ASSERT_EQ(company.play(june + "open PY\ngo NA\npress Home Delete x9\nenter 1010\ngo NM\nenter MARCO\n"
                                "press F10\nexpect @ = Add:"),
            "");
  const int db = company.open();
  const mlDMA address = index_cursor(db, py::table, py::index::number).first();
  record_ptr older(rcredl(db, address));
  ASSERT_NE(text_in(older.get(), py::text::head_typed), "");
  occ_put_text(older.get(), py::text::head_typed, 1, "");
  rcwrtd(db, older);
  company.close();
  EXPECT_EQ(company.play(june + "pass Recompute | Y\nopen PY\npress F2\ngo NM\npress End Shift+Home\n"
                                "enter PETRA\nexpect NA = 1010"),
            "");
}

// Marco usually has 80 hours at 21.50, and Lucy 64 at 20.00.
TEST_F(payday, hours_and_rates_typed_under_a_wrong_name_hold_also_when_they_are_its_usual_ones) {
  const std::string lucy = "go NM\npress End Shift+Home\nenter LUCY\n",
                    marco = june + "open PY\nenter MARCO\n",
                    typed = marco +
                            "go UN:1\npress Home Delete x9\nenter 80.00\n"
                            "go RT:1\npress Home Delete x9\nenter 21.50\n",
                    stays = "expect UN:1 = 80.00\nexpect RT:1 = 21.50",
                    filed = "press F10\nexpect @ = Add:\npass Recompute | Y\npress F2\n";
  EXPECT_EQ(company.play(marco + lucy + "expect UN:1 = 64.00\nexpect RT:1 = 20.00"), "");
  EXPECT_EQ(company.play(typed + lucy + stays), "");
  EXPECT_EQ(company.play(typed + filed + lucy + stays), "");
}

// Lucy's advance of 25.00 comes back, and some of her wages were those of the shop, though Marco's name was
// picked first. His loan is his own.
TEST_F(payday, a_check_under_a_wrong_name_keeps_its_typed_deductions_and_accounts) {
  const std::string lucy = "go NM\npress End Shift+Home\nenter LUCY\n",
                    kept =
                        "expect NA = 1020\nexpect GA:2 = 6030\nexpect GP:2 = 100.00\nexpect GP:1 = 1,180.00\n"
                        "click Taxes\nexpect OD:1 = 25.00\nexpect OA:1 = 1310\nexpect OD:2 empty\n";
  const std::string marco =
      june +
      "open PY\nenter MARCO\ngo NA\nenter 1020\ngo GA:2\nenter 6030 | 100.00\nclick Taxes\n"
      "go OD:2\nenter 25.00 | 1310\n";
  EXPECT_EQ(company.play(marco + "click Pay\n" + lucy + kept), "");
  EXPECT_EQ(company.play(marco + "press F10\nexpect @ = Add:\npress F2\npass Recompute | Y\n" + lucy + kept),
            "");
  EXPECT_EQ(company.play(june +
                         "open EMP\nenter LUCY\nclick Pay\ngo WAGES\nenter 5060\npress F10\n"
                         "expect CODE empty\nclose\npass already paid\nopen PY\nenter MARCO\n"
                         "click Details\ngo GB\nenter .10\npress F10\nexpect @ = Add:\npress F2\n"
                         "pass Recompute | Y\n" +
                         lucy + "expect GA:1 = 5060\n"),
            "")
      << "his wages were posted to a profit center";
}

// Petra worked two days in the yard, for a job. Marco's name was picked first, or nobody's.
TEST_F(payday, what_was_typed_into_the_head_under_a_wrong_name_holds_for_the_right_one) {
  const std::string head = "click Details\ngo DP\npress Home Shift+End\nenter YARD2 | J77\ngo TE\nenter Y\n",
                    petra = "go NM\npress End Shift+Home\nenter PETRA\n",
                    kept =
                        "click Details\nexpect DP = YARD2\nexpect JB = J77\nexpect TE = Y\nexpect PE = B\n";
  EXPECT_EQ(company.play(june + "open PY\nenter MARCO\n" + head + petra + kept), "");
  EXPECT_EQ(company.play(june + "open PY\ngo UN:1\nenter 16.00\ngo UN:2\nenter 5.00 | 20.00\n" + head +
                         petra + kept + "click Pay\nexpect GW = 384.00\nexpect RT:1 = 17.75"),
            "");
}

// While the name is empty, Marco's hours are corrected to 40: 860.00.
TEST_F(payday, hours_that_are_corrected_while_the_name_is_wrong_are_paid) {
  EXPECT_EQ(checked(company.play(june + R"(open PY
enter MARCO
go NM
press End Shift+Home Delete Enter
go UN:1
press Home Delete x9
enter 40.00
go NM
enter MARCO
expect GW = 860.00
press F10
expect @ = Add:)")),
            "");
  EXPECT_EQ(total("MARCO", emp::fixed::gross), 86000);
}

// One center bears Lucy's wages and her deliveries by her own record, whoever bears the rest.
TEST_F(payday, a_corrected_center_moves_only_what_went_to_the_wrong_one) {
  EXPECT_EQ(company.play(june + R"(pass already paid
pass Recompute | Y
open EMP
enter LUCY
click Pay
go WAGES
enter 5060.10
click Wage codes
go WAGECODE:1
enter DRV | Driving | 20.00
go WAGEACCT:1
enter 6030.10
press F10
expect CODE empty
close
open PY
enter LUCY
go UN:4
enter 2.00
go WC:4
enter DRV
click Details
go GB
enter .10
press F10
expect @ = Add:
press F2
click Details
go GB
enter .20
press F10
expect @ = Add:
press F2
expect GA:1 = 5060.10
expect GA:2 = 6030.10
expect NA = 1030.20
press Alt+F10
message Copy this record
answer Y
expect @ = Add:
click Details
go GB
enter .10
expect NA = 1030.10)"),
            "");
}

// Marco has got 23.00 an hour since the check was filed at his old 21.50. It was Petra's, who gets 17.75.
TEST_F(payday, a_stored_check_is_paid_at_the_right_ones_rates_though_the_wrong_one_got_a_raise) {
  EXPECT_EQ(checked(company.play(june + R"(open PY
enter MARCO
go UN:1
press Home Delete x9
enter 76.00
go UN:4
press Home Delete x9
enter 8.00 | 30.00
press F10
expect @ = Add:
open EMP
enter MARCO
click Pay
go RATE
press Home Delete x9
enter 23.00
press F10
expect CODE empty
close
press F2
go NM
press End Shift+Home
enter PETRA
message Recompute
answer Y
expect RT:1 = 17.75
expect RT:3 = 30.00
expect GW = 1,589.00
press F10
expect @ = Add:)")),
            "");
}

// Gus earns 18.00. For these hours 20.00 were agreed, and they were Petra's.
TEST_F(payday, a_rate_that_was_typed_stays_when_a_stored_check_goes_to_the_right_one) {
  EXPECT_EQ(checked(company.play(june + "open PY\nenter GUS\ngo UN:1\npress Home Delete x9\nenter 31.00\n"
                                        "go RT:1\npress Home Delete x9\nenter 20.00\npress F10\n"
                                        "expect @ = Add:\npress F2\ngo NM\npress End Shift+Home\n"
                                        "enter PETRA\nmessage Recompute\nanswer Y\nexpect GW = 620.00\n"
                                        "expect RT:2 = 26.63\npress F10\nexpect @ = Add:")),
            "");
  const std::string stored = "press F10\nexpect @ = Add:\npress F2\n", typed = "go RT:1\nenter 1585.50\n";
  for (const std::string& salary : {stored + typed, typed + stored})
    EXPECT_EQ(company.play(june + "pass already paid | \npass Recompute | Y\nopen PY\nenter JUNE\n" + salary +
                           "go NM\npress End Shift+Home\nenter ELI\nexpect GW = 1,585.50"),
              "")
        << salary;
  // Marco, who is paid by the hour, was a mistake.
  EXPECT_EQ(company.play(june + "pass already paid | \nopen PY\nenter JUNE\n" + typed +
                         "go NM\npress End Shift+Home\nenter MARCO\nexpect GW = 1,720.00\n"
                         "go NM\npress End Shift+Home\nenter JUNE\nexpect GW = 1,585.50"),
            "");
}

// 3 % of 1,960.00 go into her 401(k), which leaves 49,431.20 a year: 3,751.74 federal and 1,384.39 state tax.
TEST_F(payday, a_new_employee_is_paid_as_her_record_says) {
  EXPECT_EQ(checked(company.play(june + R"(open EMP
enter NORA | Nora Vance
click Pay
go PERIOD
enter B | 80 | 22.00
go TAXSTATE
enter IA | S | S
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

// Dana's first check of 2026 had used up the 7,000.00 that federal unemployment counts.
TEST_F(payday, the_last_check_of_a_year_that_is_over_pays_the_taxes_that_a_voided_one_leaves) {
  enter_rates_of("2027");
  EXPECT_EQ(checked(company.play("pass already paid\n" + june + "open PY\nenter DANA\n" +
                                 retyped("RT:1", "8,000.00") +
                                 R"(press F10
expect @ = Add:
enter DANA
press F10
expect @ = Add:
close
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
expect GW = 8,000.00
press F8
message Void or delete
answer V
message last paycheck of 2026 comes up next
answer
message Recompute
answer Y
expect GW = 2,450.00
expect FC:3 = 14.70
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

// Wade's 40 hours at 26.00. His usual lines pay nothing beside them, and may go.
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

TEST_F(payday, the_formula_of_a_tax_may_ask_for_any_amount_of_the_check) {
  enter_rates_of("2026");
  std::ofstream(company.folder / "company.taxes" / "IA.tax", std::ios::app)
      << "\nkind LI\nformula SLOT(31)*1%\n";
  EXPECT_EQ(checked(company.play(june + "open PY\nenter ELI\nclick Taxes\nexpect LI:1 = 21.00")), "");
}

}

// Which accounts, centers and jobs bear the wages of a paycheck.
#include "payday.h"
#include "payroll/paycheck.h"
#include "rightskit/rightskit.h"

namespace {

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
                    asked = "message Accounts for the employee's wages or taxes\n";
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

// Marco's wages went to benefits by mistake. What the clerk has charged elsewhere himself stays there.
TEST_F(payday, a_wrong_account_of_wages_is_put_right_on_the_stored_check) {
  const auto with_account = [](const std::string& account) {
    return "open EMP\nenter MARCO\nclick Pay\n" + retyped("WAGES", account) +
           "press F10\nexpect CODE empty\nclose\n";
  };
  const std::string filed = "press F10\nexpect @ = Add:\n",
                    asked = "message Accounts for the employee's wages or taxes\n";
  const auto corrected = [](const char* number, const char* hours) {
    return "go NO\nenter " + std::string(number) + "\nexpect @ = Select:\n" + retyped("UN:1", hours) +
           "message Recompute\nanswer Y\n";
  };
  EXPECT_EQ(
      checked(company.play(june + with_account("6030") + "open PY\nenter MARCO\nexpect GA:1 = 6030\n" +
                           filed + "enter MARCO\nmessage already paid\nanswer\n" + retyped("GA:1", "6020") +
                           filed + "close\n" + with_account("6010") + "open PY\n" + corrected("9001", "79") +
                           asked + "answer Y\nexpect GA:1 = 6030\npress F6\n" + corrected("9001", "79") +
                           asked + "answer N\nexpect GA:1 = 6010\n" + filed + corrected("9001", "78") +
                           filed + corrected("9002", "79") + "expect GA:1 = 6020\n" + filed)),
      "");
}
}

// Paychecks that were begun or filed under a wrong name.
#include "payday.h"
#include "payroll/paycheck.h"
#include "rightskit/rightskit.h"

namespace {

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
  EXPECT_EQ(
      company.play(june + "open PY\nenter MARCO\ngo UN:4\nenter 3 | 30.00 | 1\ngo NM\npress End Shift+Home\n"
                          "enter ELI\nexpect GW = 2,190.00"),
      "");
  EXPECT_EQ(company.play(june +
                         "open EMP\nenter ELI\nclick Pay\ngo RATE\nenter 20.00\npress F10\n"
                         "expect CODE empty\nclose\n" +
                         overtime + "expect GW = 2,190.00"),
            "");
}

// The employee was away all the time, or has sprayed for 25.75 an hour. Omar and Marco have 80 hours,
// Tess 48.
TEST_F(payday, usual_hours_that_were_called_otherwise_under_a_wrong_name_are_those_of_the_right_one) {
  const auto gross = [&](const std::string& wrong, const std::string& typed, const std::string& right,
                         const std::string& pay) {
    EXPECT_EQ(company.play("pass are these hours | Y\n" + june + "open PY\nenter " + wrong + "\n" + typed +
                           retyped("NM", right) + "expect GW = " + pay + "\n"),
              "")
        << wrong << ' ' << right;
  };
  const std::string away = retyped("CD:1", "5"), spray = "go WC:1\nenter SPRAY\n";
  gross("OMAR", away, "ELI", "2,100.00");
  gross("ELI", away, "DANA", "2,450.40");  // 30.63 an hour
  gross("ELI", away, "OMAR", "1,540.00");
  gross("MARCO", away, "TESS", "744.00");
  gross("OMAR", away + spray, "ELI", "2,060.00");
  gross("ELI", spray, "OMAR", "2,060.00");
  gross("ELI", retyped("RT:1", "18.00"), "OMAR", "1,440.00");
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

// Both were wrong on the filed check. Whoever had changed the account since has the filed one again.
TEST_F(payday, an_account_that_is_emptied_is_the_usual_one_also_when_its_center_was_put_right_before) {
  const auto emptied = [](const std::string& cell) {
    return "go " + cell + "\npress Home Shift+End Delete Enter\n";
  };
  EXPECT_EQ(company.play(
                "pass Recompute | Y\n" + june + "open PY\nenter MARCO\n" + retyped("GA:1", "5060") +
                "click Details\ngo GB\nenter .10\npress F10\nexpect @ = Add:\npress F2\n"
                "expect GA:1 = 5060.10\nclick Details\ngo GB\nenter .20\nexpect GA:1 = 5060.20\nclick Pay\n" +
                retyped("GA:1", "5040") + emptied("GA:1") + "expect GA:1 = 5060.20\n" + emptied("GA:1") +
                "expect GA:1 = 6010\n"),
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
                                        "expect RT:2 = 30.00\npress F10\nexpect @ = Add:")),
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

// Eli's record tells no hours: the batch offered 80 for his salary. Lucy works 64.
TEST_F(payday, a_wrong_ones_check_of_the_payroll_batch_pays_the_right_one_for_her_own_hours) {
  EXPECT_EQ(checked(company.play(june + R"(pass already paid
open EMP
enter ELI
click Pay
go HOURS
press Home Shift+End Delete Enter F10
expect CODE empty
close
open PYBATCH
press F4 F10
message File now
answer YES
message check numbers were assigned
answer
close
open PY
go NO
enter 9001
expect NM = ELI
expect UN:1 = 80.00
go NM
press End Shift+Home
enter LUCY
message Recompute
answer Y
expect GW = 1,280.00
press F10
expect @ = Add:)")),
            "");
}
}

// Time tickets: their hours, what they cost jobs, and the paychecks that pay them.
#include "time_ticket.h"
#include <future>
#include "bookkit/bookkit.h"
#include "payroll/paycheck.h"
#include "tables/emp.h"

namespace {

// An hour costs a job a quarter more than its wage: 260.00 and 68.25 the shed, 130.00 the fence.
TEST_F(time_ticket, moves_its_labor_into_jobs_and_is_paid_by_one_check) {
  ASSERT_EQ(company.play(two_days() + newest + kept), "");
  const figures labor{{"1255", 458'25}, {"6010", -370'50}, {"6040", -87'75}};
  EXPECT_EQ(accounts(), labor);
  EXPECT_EQ(tickets_of(shed), 1);
  EXPECT_EQ(tickets_of(fence), 1);
  const std::string found_by_job = new_ticket + "go GL:1\ntype +";
  ASSERT_EQ(company.play(found_by_job + "FENCE\npress F4 F3\nexpect TH = 17.50\n"), "");
  ASSERT_EQ(company.play(found_by_job + "BARN\npress F4 F3\n" + told("no more matches")), "");

  // It was only 3 hours on the fence. The entry stays the same one, and JN shows it.
  ASSERT_EQ(company.play(newest + "go UN:3\nenter 3\nexpect JCS:3 = 97.50\n" + kept +
                         "open JN\ngo NO\nenter 8001\nexpect DR:1 = 260.00\nexpect CR:2 = 208.00\n"
                         "expect CR:3 = 52.00\nexpect DS:1 = From timeticket dated:06/01/2026\n"),
            "");
  const figures corrected{{"1255", 425'75}, {"6010", -344'50}, {"6040", -81'25}};
  EXPECT_EQ(accounts(), corrected);

  // Beside the ticket's 448.50 a bonus of 100.00 and 8 hours of vacation. Social Security takes 46.90,
  // Medicare 10.97; he earns too little for income tax.
  ASSERT_EQ(company.play(june + R"(open PY
enter WADE
expect WG = 448.50
go UN:3
enter | 100.00 | 7
go UN:4
enter 8 | 26.00 | 5
expect GW = 756.50
expect NP = 698.63
press F10
expect @ = Add:
open TIMETICKET
press F2
expect CH = 9001
)"),
            "");
  EXPECT_EQ(open_ticket(db, address_of(T_NAME, "WADE")), 0u);
  EXPECT_EQ(accounts()["6010"], 756'50 - 344'50);
  EXPECT_EQ(company.check(), "");

  // The check is voided and its ticket open again; then the check stands after all.
  const std::string recalled = june + "open PY\npress F2\nexpect @ = Select:\npress F8\n";
  ASSERT_EQ(company.play(recalled + told("Void or delete", "V") + told("Reopen the timeticket", "Y") +
                         "expect @ = Add:\n"),
            "");
  EXPECT_EQ(accounts(), corrected);
  EXPECT_NE(open_ticket(db, address_of(T_NAME, "WADE")), 0u);
  ASSERT_EQ(company.play(recalled + told("Un-void or delete", "U") + "expect @ = Add:\n"), "");
  EXPECT_EQ(open_ticket(db, address_of(T_NAME, "WADE")), 0u);
  EXPECT_EQ(accounts()["6010"], 756'50 - 344'50);
}

TEST_F(time_ticket, isnt_changed_behind_the_back_of_its_paycheck) {
  ASSERT_EQ(company.play(two_days() + "open PY\nenter WADE\ngo FL\nenter 3\npress F10\nexpect @ = Add:\n"),
            "");
  ASSERT_EQ(company.play(newest + "go SD\ngo NM\ntype GUS\npress Enter\n" + told("is paid") + "press F6\n"),
            "");
  ASSERT_EQ(company.play(newest + "go UN:4\nenter 3\npress F10\n" + told("You MUST refile the paycheck") +
                         "expect @ = Add:\n"),
            "");
  const std::string stale = "Paycheck 9001's time ticket has been changed since";
  EXPECT_NE(company.check().find(stale), std::string::npos);
  ASSERT_EQ(company.play(june + "open PY\npress F2\n" + told("gross pay has changed") + "press F10\n" +
                         recomputed + "press F10\n" + told("has been printed", "Y") + "expect @ = Add:\n"),
            "");
  EXPECT_EQ(company.check(), "");
  ASSERT_EQ(company.play(newest + "press F8\n" + told("You MUST refile the paycheck") +
                         told("Delete this record", "Y") + "expect @ = Add:\n"),
            "");
  EXPECT_EQ(tickets_of(shed) + tickets_of(fence), 0);
  EXPECT_EQ(accounts()["1255"], 0);
  EXPECT_NE(company.check().find(stale), std::string::npos);
  ASSERT_EQ(company.play(june + "open PY\npress F2\n" + told("gross pay has changed") + "press F8\n" +
                         told("or delete", "D") + "expect @ = Add:\n"),
            "");
  EXPECT_EQ(accounts(), figures{});
}

// They were Wade's hours, and Gus was paid. On Wade's own check they would be paid once more to Gus.
TEST_F(time_ticket, goes_to_the_right_one_when_the_wrong_one_has_been_paid) {
  const std::string wade = "go NM\npress Home Shift+End\nenter WADE\n";
  EXPECT_EQ(company.play("pass BOTH a timeticket\n" + new_ticket + "enter GUS | 06012026 | 06142026\n" +
                         "enter 06012026 | 6010 | | | 8\n" + kept +
                         "close\nopen PY\nenter GUS\npress F10\nexpect @ = Add:\npress F2\n" +
                         "expect @ = Select:\n" + wade + told("Recompute", "Y") +
                         told("on a time ticket of Gus Pedersen") +
                         "press F6\npress F2\nexpect NM = GUS\npress F8\n" + told("Void or delete", "V") +
                         told("Reopen the timeticket", "Y") + "expect @ = Add:\nclose\n" + newest + wade +
                         kept + "close\nopen PY\nenter WADE\nexpect GW = 208.00\n"),
            "");
}

// Wade's 208.00 are wages of 6010 after all.
TEST_F(time_ticket, that_names_another_account_once_it_is_paid_takes_its_paycheck_along) {
  ASSERT_EQ(company.play(new_ticket + "enter WADE | 06012026 | 06142026\nenter 06012026 | 6100 | | | 8\n" +
                         kept + "open PY\nenter WADE\npress F10\nexpect @ = Add:\n"),
            "");
  ASSERT_EQ(company.play(newest + "go GL:1\npress Home Delete x9\nenter 6010\npress F10\n" +
                         told("You MUST refile the paycheck") + "expect @ = Add:\n"),
            "");
  EXPECT_NE(company.check().find("time ticket has been changed since"), std::string::npos);
  ASSERT_EQ(
      company.play(june + "open PY\npress F2\npress F10\n" + recomputed + "press F10\nexpect @ = Add:\n"),
      "");
  EXPECT_EQ(accounts()["6100"], 0);
  EXPECT_EQ(accounts()["6010"], 208'00);
  EXPECT_EQ(company.check(), "");
}

// Her salary stays, but an hour for each 26 is vacation.
TEST_F(time_ticket, has_its_paycheck_computed_anew_for_hours_that_cost_nothing) {
  ASSERT_EQ(
      company.play(new_ticket + "enter DANA | 06012026 | 06142026\nenter 06012026 | 6010 | | | 8\n" + kept +
                   "open PY\nenter DANA\nopen TIMETICKET\npress F2\nexpect @ = Select:\ngo UN:1\nenter 10\n" +
                   kept + "close\nexpect screen PY\npress F10\n" +
                   told("The time ticket has been changed. These are the new amounts") +
                   "press F10\nexpect @ = Add:\n"),
      "");
  EXPECT_EQ(text_in(read(T_EMPLOYEE, "DANA").get(), emp::text::vacation_balance), "6438");
  ASSERT_EQ(company.play(newest + "go UN:1\nenter 13\npress F10\n" + told("You MUST refile the paycheck") +
                         "expect @ = Add:\n"),
            "");
  EXPECT_NE(company.check(), "");
  ASSERT_EQ(company.play(june +
                         "open PY\ngo NO\nenter D101\nexpect @ = Select:\nclick Details\ngo MO\n"
                         "enter More hours\npress F10\n" +
                         recomputed + "press F10\nexpect @ = Add:\n"),
            "");
  EXPECT_EQ(company.check(), "");
  EXPECT_EQ(text_in(read(T_EMPLOYEE, "DANA").get(), emp::text::vacation_balance), "6450");
}

// Dana may have 64 hours of vacation, and has them. She takes 8, and earns 3.07 a check while there is room.
TEST_F(time_ticket, makes_room_for_new_vacation_one_check_later_unless_all_hours_accumulate) {
  const auto hours_after = [&](const std::string& day) {
    EXPECT_EQ(company.play("today " + day + "\nopen PY\nenter DANA\npress F10\nexpect @ = Add:\n"), "");
    return text_in(read(T_EMPLOYEE, "DANA").get(), emp::text::vacation_balance);
  };
  ASSERT_EQ(
      company.play("open EMP\nenter DANA\nclick Deductions\ngo DEDLIMIT:3\nenter 64\npress F10\nclose\n" +
                   new_ticket + "enter DANA | 06012026 | 06142026\nenter 06012026 | 6010 | | | 8\n" +
                   "go CD:1\nenter 5\n" + kept),
      "");
  EXPECT_EQ(hours_after("06192026"), "5600");
  put_setting(db, "ALL VACATION HOURS ACCUMULATE", "Y");
  EXPECT_EQ(company.play("today 07032026\nopen PY\nenter DANA\nexpect UN:2 = -3.07\npress F6\n"), "");
  put_setting(db, "ALL VACATION HOURS ACCUMULATE", "");
  EXPECT_EQ(hours_after("07032026"), "5600");
  EXPECT_EQ(hours_after("07172026"), "5907");
  EXPECT_EQ(company.check(), "");
}

// A voided check can't stand again when its ticket has other hours by now.
TEST_F(time_ticket, keeps_a_voided_check_void_once_it_has_changed) {
  const std::string of_check = june + "open PY\npress F2\nexpect @ = Select:\npress F8\n";
  ASSERT_EQ(company.play(two_days() + "open PY\nenter WADE\npress F10\nexpect @ = Add:\n"), "");
  ASSERT_EQ(company.play(of_check + told("or delete", "V") + told("Reopen the timeticket", "Y") +
                         "expect @ = Add:\n" + newest + "go UN:4\nenter 3\n" + kept + of_check +
                         told("or delete", "U") + told("has been changed since") + "expect @ = Select:\n"),
            "");
}

TEST_F(time_ticket, is_paid_by_one_of_two_stations) {
  ASSERT_EQ(company.play(two_days()), "");
  const std::string pay =
      june + "pass has been paid by another\npass has just been paid\npass already paid this period\n" +
      "pass has been used\npass has not been filed\npass less than or equal to zero | N\n"
      "pass Abandon | Y\nopen PY\nenter WADE\nexpect NM = WADE\nwait 1500\npress F10\npress F6\n";
  auto other = std::async(std::launch::async, [&] { return company.play(pay); });
  EXPECT_EQ(company.play(pay), "");
  EXPECT_EQ(other.get(), "");
  EXPECT_EQ(all(T_PY).size(), 1u);
}

// His check is on one screen while his ticket is corrected on another.
TEST_F(time_ticket, is_paid_as_it_is_when_the_check_is_filed) {
  ASSERT_EQ(company.play(two_days() + "open PY\nenter WADE\nexpect WG = 474.50\n" + newest +
                         "go UN:4\nenter 3\n" + kept + "press F9\nexpect screen PY\npress F10\n" +
                         told("The time ticket has been changed") +
                         "expect WG = 448.50\npress F10\nexpect @ = Add:\nexpect NM empty\n"),
            "");
  EXPECT_EQ(company.check(), "");
}

// It was filed under a wrong name, or twice.
TEST_F(time_ticket, isnt_paid_by_a_check_that_stands_open_when_it_turns_out_to_be_anothers) {
  const std::string paid = "open PY\nenter WADE\nexpect WG = 208.00\n" + newest,
                    none = "press F9\nexpect screen PY\npress F10\n" + told("These are the new amounts") +
                           "expect GW = 0.00\npress F6\nclose\n";
  EXPECT_EQ(company.play(new_ticket + "enter WADE | 06012026 | 06142026\nenter 06012026 | 6010 | | | 8\n" +
                         "go RT:1\npress Home Shift+End\nenter 26.00\n" + kept + paid +
                         "go NM\npress Home Shift+End\nenter GUS\nexpect RT:1 = 26.00\n" + kept + none +
                         newest + "go NM\npress Home Shift+End\nenter WADE\n" + kept + paid + "press F8\n" +
                         told("Delete this record", "Y") + "expect NM empty\n" + none),
            "");
}

TEST_F(time_ticket, refuses_closed_jobs_and_survives_what_bookkeepers_do_to_its_entry) {
  ASSERT_EQ(company.play(two_days()), "");
  set_job_flags(fence, job::flags::closed);
  ASSERT_EQ(company.play(newest + "go UN:4\nenter 3\npress F10\n" + told("Job FENCE is closed or voided") +
                         "expect at GL:3\npress F6\n"),
            "");
  set_job_flags(fence, 0);
  ASSERT_EQ(
      company.play(june + "open JN\npress F2\npress F8\n" + told("or delete", "D") + "expect @ = Add:\n"),
      "");
  EXPECT_EQ(accounts(), figures{});
  ASSERT_EQ(company.play(newest + "expect JN empty\ngo UN:4\nenter 3\n" + kept), "");
  EXPECT_EQ(accounts()["1255"], 458'25);
}

TEST_F(time_ticket, is_still_charged_to_an_account_that_is_put_right_in_the_employees_record) {
  EXPECT_EQ(company.play(new_ticket + "enter MARCO | 06012026 | 06142026\nenter 06012026 | | | | 8\n" + kept +
                         "close\nopen EMP\nenter MARCO\nclick Pay\ngo WAGES\nenter 6030\npress F10\n" +
                         told("time ticket is still charged to 6010") + "expect CODE empty\n"),
            "");
}

// The night shift belongs to another center. The next day is usual work again, as all of it is without the
// code.
TEST_F(time_ticket, goes_to_the_account_of_its_wage_code) {
  EXPECT_EQ(company.play("open EMP\nenter MARCO\nclick Wage codes\ngo WAGECODE:1\nenter NIGHT | Night shift\n"
                         "go WAGEACCT:1\nenter 6010.30\npress F10\nexpect CODE empty\nclose\n" +
                         new_ticket + "enter MARCO | 06012026 | 06142026\nenter 06012026 | | | | 10\n" +
                         told("Overtime", "Y") +
                         "go CW:1\nenter NIGHT\nexpect GL:1 = 6010.30\nexpect GL:2 = 6010.30\n"
                         "go DT:3\nenter 06022026 | | | | 8\nexpect GL:3 = 6010\n"
                         "go GL:1\npress Home Delete x9\nenter +SHED\nexpect GL:1 = 6010.30+SHED\n"
                         "go GL:1\npress Home Shift+End Delete Enter\nexpect GL:1 = 6010.30\n"
                         "go GL:1\npress Home Delete x9\nenter +SHED\n"
                         "go CW:1\npress Home Delete x9 Enter\nexpect GL:1 = 6010+SHED\n"),
            "");
  // A wrong job is put right on both days, each of which keeps its account.
  EXPECT_EQ(
      company.play(new_ticket + "enter MARCO | 06012026 | 06142026\nenter 06012026 | +SHED | | | 8\n"
                                "go CW:1\nenter NIGHT\ngo DT:2\nenter 06022026 | | | | 8\n"
                                "expect GL:2 = 6010+SHED\ngo GL:1\npress Home Shift+End\n"
                                "enter +FENCE\nexpect GL:1 = 6010.30+FENCE\nexpect GL:2 = 6010+FENCE\n"),
      "");
}

// Marco's hours were Wade's, but for a rate that was typed. Dana has a salary: her first line is that.
// Overtime that was split off follows its times, also when its hours were typed over.
TEST_F(time_ticket, follows_the_employee_and_the_times_that_are_corrected) {
  const auto whose = [](const char* code) {
    return std::string("go NM\npress Home Delete x9\nenter ") + code + "\n";
  };
  ASSERT_EQ(
      company.play(new_ticket + R"(enter MARCO | 06012026 | 06142026
enter 06012026 | | 8:00
type 5:30p
press Enter
message Overtime this date
answer Y
expect RT:2 = 32.25
enter 06022026 | | | | 8
go RT:3
enter 30.00
)" + whose("WADE") +
                   R"(expect RT:1 = 26.00
expect DS:1 = Shop labor
expect RT:2 = 39.00
expect RT:3 = 30.00
expect TW = 506.50
go TF:1
enter 8:30
message Overtime this date
answer Y
expect UN:2 = 1.00
expect TH = 17.00
)" + kept + newest +
                   whose("DANA") +
                   "expect RT:1 = 2,450.00\nexpect DS:1 empty\nexpect UN:1 = 9.00\nexpect RT:2 = 30.00\n" +
                   whose("MARCO") + "expect RT:1 = 21.50\npress F10\n" + told("Overtime this date", "Y") +
                   "expect @ = Add:\n" + newest + "expect RT:2 = 32.25\nexpect TW = 444.25\n" +
                   "go UN:2\nenter 3\ngo TF:1\nenter 8:00\n" + told("Overtime this date", "Y") +
                   "expect UN:2 = 1.50\nexpect TH = 17.50\n" + kept),
      "");
}

// Omar's name was picked by mistake, and has brought the hours that he has so far.
TEST_F(time_ticket, leaves_its_hours_to_its_employee_when_he_was_picked_by_mistake) {
  const std::string omars = "enter OMAR\nexpect UN:1 = 8.00\n";
  ASSERT_EQ(company.play(new_ticket + "enter OMAR | 06012026 | 06142026\nenter 06012026 | 6010 | | | 8\n" +
                         kept + omars + "go NM\npress Home Delete x9\nenter GUS\n" +
                         told("These are the hours of Omar Haddad", "N") +
                         "expect NM = GUS\nexpect at SD\nexpect UN:1 empty\n" +
                         "go DT:1\nenter 06022026 | 6010 | | | 5\nexpect TW = 90.00\n" + kept + omars),
            "");
  EXPECT_EQ(all(T_TICKET).size(), 2u);
}

// An hour in the shop was 75.00 when the ticket was filed. Ten hours on that day are two of overtime.
TEST_F(time_ticket, that_is_corrected_charges_its_hours_at_the_price_of_then) {
  EXPECT_EQ(company.play("pass Overtime this | Y\n" + new_ticket +
                         "enter WADE | 06012026 | 06142026\nenter 06012026 | +FENCE | | | 8\n" + kept +
                         "open INVENTORY\nenter REPAIR\nclick Prices\ngo PRICE:1\npress Home Shift+End\n"
                         "enter 80.00\npress F10\nclose\n" +
                         newest +
                         "go UN:1\nenter 7\nexpect JAM:1 = 525.00\ngo UN:1\npress Home Delete x9\nenter 10\n"
                         "expect JAM:1 = 600.00\nexpect JAM:2 = 150.00\ngo DT:3\n"
                         "enter 06022026 | | | | 1\nexpect JAM:3 = 80.00\n" +
                         kept),
            "");
}

// An hour of Wade's costs 32.50, and 39.00 since his burden was raised. Who empties the cost of then has it
// anew.
TEST_F(time_ticket, that_is_corrected_costs_its_job_the_burden_of_then) {
  const std::string empty = "press Home Shift+End Delete Enter\n";
  EXPECT_EQ(company.play(new_ticket + "enter WADE | 06012026 | 06142026\nenter 06012026 | +FENCE | | | 8\n" +
                         kept + "open EMP\nenter WADE\nclick Pay\ngo BURDEN\nenter *1.50\npress F10\n" +
                         told("empty Job cost there") + "expect CODE empty\nclose\n" + newest +
                         "go UN:1\nenter 4\nexpect JCS:1 = 130.00\ngo DT:2\nenter 06022026 | | | | 1\n" +
                         "expect JCS:2 = 39.00\nclick Jobs\ngo JCS:1\npress Home Shift+End\nenter 500.00\n" +
                         "go JCS:1\n" + empty + "expect JCS:1 = 130.00\ngo JCS:1\n" + empty +
                         "expect JCS:1 = 156.00\n" + kept),
            "");
}

// An hour of Wade's costs 32.50, and is billed with 75.00. Only a 0 gives it away.
TEST_F(time_ticket, costs_and_bills_the_usual_where_an_amount_or_the_work_is_emptied) {
  const std::string empty = "press Home Shift+End Delete Enter\n";
  EXPECT_EQ(company.play(new_ticket + "enter WADE | 06012026 | 06142026\nenter 06012026 | +SHED | | | 3\n" +
                         "click Jobs\ngo JAM:1\nenter 500.00\ngo JAM:1\n" + empty +
                         "expect JAM:1 = 225.00\ngo JCS:1\n" + empty + "expect JCS:1 = 97.50\n" + kept +
                         newest + "go UN:1\nenter 4\nclick Jobs\nexpect JCS:1 = 130.00\n" +
                         "expect JAM:1 = 300.00\ngo JAM:1\nenter 0\nexpect JAM:1 = 0.00\ngo JSG:1\n" + empty +
                         "expect JSG:1 = 4060\ngo WC:1\npress Home Shift+End\nenter ROOF\ngo WC:1\n" + empty +
                         "expect WC:1 = REPAIR\n"),
            "");
}

// Wade's own rate, account and work were typed all the same, and hold for Gus, whose wages go to 6100. On the
// second day only the job was named.
TEST_F(time_ticket, keeps_what_was_typed_also_when_the_wrong_one_has_it_on_file) {
  ASSERT_EQ(company.play("open EMP\nenter GUS\nclick Pay\ngo WAGES\npress Home Delete x9\nenter 6100\n"
                         "press F10\nexpect CODE empty\n"),
            "");
  for (const std::string& stored : {std::string(), kept + newest})
    EXPECT_EQ(company.play(new_ticket + "enter WADE | 06012026 | 06142026\nenter 06012026 | 6010 | | | 8\n" +
                           R"(go RT:1
press Home Delete x9
enter 26.00
click Jobs
go CA:1
press Home Delete x9
enter REPAIR
click Hours
go DT:2
enter 06022026 | +SHED | | | 8
)" + stored + R"(go NM
press Home Delete x9
enter GUS
expect RT:1 = 26.00
expect RT:2 = 26.00
expect GL:1 = 6010
expect GL:2 = 6100+SHED
click Jobs
expect CA:1 = REPAIR)"),
              "")
        << stored;
}

// Monday's ten hours were for the fence, and so were Tuesday's. Thursday's were for the shed: that was typed.
TEST_F(time_ticket, charges_the_right_job_with_all_days_that_had_the_wrong_one_from_the_first) {
  const std::string another = "\npress Home Delete x12\nenter ";
  for (const std::string account : {"6010", ""})
    for (const std::string& stored : {std::string(), kept + "enter WADE\nexpect @ = Change:\n"})
      EXPECT_EQ(company.play(new_ticket + "enter WADE | 06012026 | 06142026\nenter 06012026 | " + account +
                             "+SHED | | | 10\n" + told("Overtime this date", "Y") +
                             "go DT:3\nenter 06022026 | | | | 8\ngo DT:4\nenter 06032026 | | | | 8\n"
                             "go DT:5\nenter 06042026 | " +
                             account + "+SHED | | | 8\ngo GL:4" + another + account + "+FENCE\n" + stored +
                             "go GL:1" + another + account +
                             "+FENCE\nexpect GL:2 = 6010+FENCE\nexpect GL:3 = 6010+FENCE\n"
                             "expect GL:5 = 6010+SHED\ngo GL:4" +
                             another + account + "+SHED\nexpect GL:3 = 6010+FENCE\n" +
                             (stored.empty() ? "" : "press F8\n" + told("Delete this record", "Y"))),
                "")
          << account << stored;
}

TEST_F(time_ticket, goes_on_with_the_account_above_when_one_that_was_mistyped_is_emptied) {
  EXPECT_EQ(company.play("pass make O/T line | Y\n" + new_ticket + "enter WADE | 06012026 | 06142026\n" +
                         "enter 06012026 | 6040+SHED | | | 8\ngo DT:2\nenter 06022026 | 6010 | | | 10\n" +
                         "go GL:2\npress Home Shift+End Delete Enter\nexpect GL:2 = 6040+SHED\n" +
                         "expect GL:3 = 6040+SHED\n"),
            "");
}

// The first day is copied, or deleted, before anybody sees that its job was a wrong one.
TEST_F(time_ticket, charges_the_right_job_also_after_its_first_day_was_copied_or_deleted) {
  const std::string
      days = new_ticket + "enter WADE | 06012026 | 06142026\nenter 06012026 | ",
      more = "+SHED | | | 8\ngo DT:2\nenter 06022026 | | | | 8\ngo DT:3\nenter 06032026 | | | | 8\n",
      right = "go GL:1\npress Home Shift+End\nenter ";
  for (const std::string account : {"6010", ""}) {
    EXPECT_EQ(company.play(days + account + more + "go DT:1\npress Ctrl+G\n" + right + account +
                           "+FENCE\nexpect GL:2 = 6010+FENCE\nexpect GL:4 = 6010+FENCE\n"),
              "")
        << account;
    EXPECT_EQ(company.play(days + account + more + "go DT:1\npress Ctrl+Delete\n" + right + account +
                           "+FENCE\nexpect GL:2 = 6010+FENCE\nexpect GL:3 empty\n"),
              "")
        << account;
  }
}

// Only the day was typed when Eli turned out to be Wade, whose repairs are billed.
TEST_F(time_ticket, bills_the_work_of_the_right_one_in_a_line_that_was_just_begun) {
  EXPECT_EQ(company.play(new_ticket + "enter ELI | 06012026 | 06142026\nenter 06012026\ngo NM\nenter WADE\n"
                                      "go GL:1\nenter 6010+SHED\ngo UN:1\nenter 3\nclick Jobs\n"
                                      "expect CA:1 = REPAIR\nexpect JAM:1 = 225.00\n"),
            "");
}

// Tess's hours were Wade's, who does repairs as a rule. The overtime was for digging, too.
TEST_F(time_ticket, bills_overtime_with_the_work_of_its_day_when_a_wrong_name_is_put_right) {
  EXPECT_EQ(company.play("open INVENTORY\nenter DIG\ngo NAME\nenter Digging\ngo LABOR\npress F5\n"
                         "click Prices\ngo PRICE:1\nenter 50.00\npress F10\nexpect CODE empty\nclose\n" +
                         new_ticket + "enter TESS | 06012026 | 06142026\nenter 06012026 | +SHED | | | 10\n" +
                         told("Overtime this date", "Y") + "click Jobs\ngo CA:1\nenter DIG\n" +
                         "go NM\npress Home Shift+End\nenter WADE\nexpect JAM:1 = 400.00\n" +
                         "expect CA:2 = DIG\nexpect JAM:2 = 100.00\n"),
            "");
}

TEST_F(time_ticket, has_overtime_with_the_work_and_the_account_that_are_typed_for_its_day) {
  EXPECT_EQ(company.play(new_ticket + "enter WADE | 06012026 | 06142026\nenter 06012026 | +SHED | | | 10\n" +
                         told("Overtime this date", "Y") + "click Jobs\ngo JSG:1\npress Home Shift+End\n" +
                         "enter 4010\ngo WC:1\npress Home Shift+End\nenter ROOF\n" + kept + newest +
                         "click Jobs\nexpect JSG:2 = 4010\nexpect WC:2 = ROOF\n"),
            "");
}

// Eli has no usual work. His hours are all typed before somebody tells what he has done, and Tuesday's aren't
// billed after all.
TEST_F(time_ticket, bills_all_days_of_the_work_that_is_told_in_the_first_line) {
  EXPECT_EQ(company.play(new_ticket + "enter ELI | 06012026 | 06142026\nenter 06012026 | +SHED | | | 8\n" +
                         "go DT:2\nenter 06022026 | | | | 8\ngo DT:3\nenter 06032026 | | | | 4\n" +
                         "click Jobs\ngo CA:1\nenter REPAIR\nexpect JAM:1 = 600.00\n" +
                         "expect JAM:2 = 600.00\nexpect JAM:3 = 300.00\n" +
                         "go CA:2\npress Home Shift+End Delete Enter\nexpect JAM:2 empty\n" +
                         "expect JAM:1 = 600.00\nexpect JAM:3 = 300.00\n" + kept),
            "");
}

// Gus's ticket of a period that is over is opened again: in the line that it begins for today, nothing was
// done.
TEST_F(time_ticket, whose_work_is_put_right_is_filed_without_the_line_that_was_only_begun) {
  const std::string again = "enter GUS\nexpect DT:2 = 06152026\n";
  EXPECT_EQ(
      company.play(new_ticket + "enter GUS | 06012026 | 06142026\nenter 06012026 | | | | 8\n" + kept + again +
                   "click Jobs\ngo CA:1\nenter REPAIR\n" + kept + again + "expect RT:2 empty\n"),
      "");
}

// An hour of Wade's costs 32.50. What was typed for three of them isn't that of another day's, nor of
// overtime.
TEST_F(time_ticket, keeps_a_job_cost_that_was_typed_when_its_hours_are_corrected) {
  EXPECT_EQ(company.play(new_ticket + "enter WADE | 06012026 | 06142026\nenter 06012026 | +SHED | | | 3\n" +
                         "click Jobs\ngo JCS:1\nenter 95.00\n" + kept + newest +
                         "go UN:1\nenter 4\nclick Jobs\nexpect JCS:1 = 95.00\nclick Hours\n" +
                         "go UN:1\npress Ctrl+G\ngo DT:2\nenter 06022026\ngo UN:2\nenter 2\nclick Jobs\n" +
                         "expect JCS:1 = 95.00\nexpect JCS:2 = 65.00\nclick Hours\ngo UN:1\nenter 10\n" +
                         told("Overtime this date", "Y") + told("job cost that was typed") +
                         "click Jobs\nexpect JCS:1 = 260.00\nexpect JCS:2 = 91.00\ngo JCS:1\n" +
                         "press Home Shift+End\nenter 250.00\nclick Hours\ngo UN:1\nenter 8\n" +
                         "click Jobs\nexpect JCS:1 = 250.00\nexpect JCS:2 = 65.00\n"),
            "");
}

// A bonus has no hours. The wrong employee had got it, and 10.00 too little.
TEST_F(time_ticket, keeps_a_job_cost_that_was_typed_for_a_bonus) {
  EXPECT_EQ(company.play(new_ticket + "enter WADE | 06012026 | 06142026\nenter 06012026 | +SHED\ngo CD:1\n" +
                         "enter 7\ngo RT:1\nenter 100.00\nclick Jobs\ngo JCS:1\nenter 120.00\n" + kept +
                         newest + "go NM\nenter GUS\nclick Jobs\nexpect JCS:1 = 120.00\nclick Hours\n" +
                         "go RT:1\npress Ctrl+A\nenter 110.00\nclick Jobs\nexpect JCS:1 = 120.00\n"),
            "");
}

// Eight hours are a full day, and no more than that: Wade also gets 40.00 for his boots, and a bonus. Miles
// are no hours either, and are billed as agreed.
TEST_F(time_ticket, counts_no_hours_where_only_money_is_paid) {
  EXPECT_EQ(company.play(new_ticket + "enter WADE | 06012026 | 06142026\ngo DT:1\nenter 06012026\n" +
                         "go RT:1\nenter 40.00\ngo CD:1\nenter 8\ngo DT:2\nenter 06012026\n" +
                         "go RT:2\nenter 100.00\ngo CD:2\nenter 7\ngo DT:3\nenter 06012026\n" +
                         "go UN:3\nenter 8\nexpect TH = 8.00\nexpect TW = 348.00\n" + kept),
            "");
  EXPECT_EQ(
      company.play(new_ticket + "enter LUCY | 06012026 | 06142026\ngo DT:1\n" +
                   "enter 06012026 | 6010+SHED\ngo CD:1\nenter 8\ngo UN:1\nenter 150\ngo RT:1\n" +
                   "press Home Delete x9\nenter 0.50\nexpect TW = 75.00\nclick Jobs\n" +
                   "go CA:1\nenter REPAIR\nclick Hours\ngo DT:2\nenter 06022026\n" + "go UN:2\nenter 20\n" +
                   told("Doubletime this date", "N") + told("Overtime this date", "N") +
                   "click Jobs\nexpect JCS:1 = 75.00\nexpect JAM:1 empty\nexpect JAM:2 = 1,500.00\n"
                   "click Hours\ngo CD:2\nenter 8\nclick Jobs\nexpect JAM:2 empty\n"),
      "");
}

// Who has nothing but pieces may be paid his own rate for each: he is asked about once.
TEST_F(time_ticket, questions_pieces_that_are_paid_like_hours_until_they_were_paid_so) {
  const std::string pieces =
      "open TIMETICKET\nenter WADE | 06012026 | 06142026\nenter 06012026\ngo UN:1\n"
      "enter 8\ngo CD:1\nenter A\npress F10\n";
  EXPECT_EQ(company.play(june + pieces + told("A piece is paid like an hour", "Y") +
                         "expect @ = Add:\nopen PY\nenter WADE\npress F10\nexpect @ = Add:\n" + pieces +
                         "expect @ = Add:\n"),
            "");
}

// Two of Wade's hours were to be billed at 100.00, his two of overtime at 150.00. So are all four when none
// is overtime any more.
TEST_F(time_ticket, bills_jobs_what_was_agreed_however_the_hours_are_paid) {
  EXPECT_EQ(
      company.play(new_ticket + "enter WADE | 06012026 | 06142026\nenter 06012026 | 6010+SHED | | | 6\n" +
                   "enter 06012026 | | | | 4\n" + told("Overtime this date", "Y") +
                   "click Jobs\nexpect JAM:3 = 150.00\ngo JAM:2\nenter 100.00\nclick Hours\ngo UN:1\n" +
                   "press Home Delete x9\nenter 4\nexpect UN:2 = 4.00\nclick Jobs\n" +
                   "expect JAM:1 = 300.00\nexpect JAM:2 = 250.00\n"),
      "");
  // Marco's hours have no price. Nine were worked, for the same bill. Dana's come with her salary.
  EXPECT_EQ(
      company.play("pass make O/T line | Y\n" + new_ticket + "enter MARCO | 06012026 | 06142026\n" +
                   "enter 06012026 | 6010+SHED | | | 10\nclick Jobs\ngo JAM:1\nenter 400.00\n" +
                   "go JAM:2\nenter 100.00\nclick Hours\ngo UN:1\npress Home Delete x9\nenter 9\n" +
                   "expect UN:2 = 1.00\nclick Jobs\nexpect JAM:1 = 444.45\nexpect JAM:2 = 55.55\n" +
                   "go JAM:1\npress Home Shift+End Delete Enter\nexpect JAM:1 empty\nexpect JAM:2 empty\n" +
                   "press F6\nenter DANA | 06012026 | 06142026\ngo DT:1\nenter 06012026\nclick Jobs\n" +
                   "go CA:1\nenter REPAIR\nclick Hours\ngo CD:1\nenter 0\nexpect UN:1 = 80.00\n" +
                   "click Jobs\nexpect JAM:1 = 6,000.00\n"),
      "");
  // His travels had been entered as a bonus, his hours without their wage code. Her first line goes, and the
  // other one bears her salary.
  EXPECT_EQ(company.play(
                new_ticket + "enter WADE | 06012026 | 06142026\ngo DT:1\nenter 06012026 | 6010+SHED\n" +
                "go RT:1\nenter 200.00\ngo CD:1\nenter 7\nclick Jobs\ngo JAM:1\nenter 250.00\n" +
                "click Hours\ngo CD:1\npress Home Delete x9\nenter 8\nclick Jobs\nexpect JAM:1 = 250.00\n" +
                "click Hours\ngo DT:2\nenter 06022026 | | | | 8\nclick Jobs\ngo JAM:2\nenter 700.00\n" +
                "click Hours\ngo CW:2\nenter LOADER\nclick Jobs\nexpect JAM:2 = 700.00\n" +
                "press F6\nenter DANA | 06012026 | 06142026\ngo DT:1\nenter 06012026\ngo UN:1\nenter 8\n" +
                "go DT:2\nenter 06022026 | 6010+SHED | | | 8\nclick Jobs\ngo CA:2\nenter REPAIR\n" +
                "go JAM:2\nenter 500.00\nclick Hours\ngo UN:1\npress Ctrl+Delete\nexpect RT:1 = 2,450.00\n" +
                "click Jobs\nexpect JAM:1 = 500.00\n"),
            "");
}

// An hour of shop labor is billed at 75.00, whoever does it.
TEST_F(time_ticket, refuses_times_that_cant_be_and_lists_labor_and_wage_codes) {
  EXPECT_EQ(
      company.play(new_ticket + "enter WADE | 06012026 | 05142026\n" + told("can't be less than Start Date") +
                   "enter 06142026\nenter 07012026\n" + told("must be within the Period") +
                   "enter 06012026 | 6010 | 8 | 7\n" + told("later than Time From") + R"(enter 12
click Jobs
go UN:1
press Tab
expect at CA
enter REPIAR
)" + told("There is no labor item REPIAR") +
                   "enter RAKE\n" + told("Category must have type of LABOR") +
                   R"(expect CA:1 empty
enter *
expect CA:1 = REPAIR
expect WC:1 = REPAIR
expect JAM:1 = 300.00
click Hours
go CD:1
press Tab Ctrl+Down Enter
expect CW:1 = LOADER
go CD:1
press Tab
enter NOSUCH
)" + told("There is no wage code NOSUCH") +
                   kept + "press Shift+F3 Enter\nexpect @ = Select:\nexpect NM = WADE\n"),
      "");
}

// The last day was refused though the first one was wrong, June 1 because of the period, and 4 in the
// afternoon because of a start at 6.
TEST_F(time_ticket, lets_go_of_what_is_right_when_a_field_before_it_was_mistyped) {
  EXPECT_EQ(
      company.play(new_ticket + "enter WADE | 07012026 | 06142026\n" + told("less than Start Date") +
                   "go SD\npress Home Shift+End\nenter 06022026\ngo DT:1\nenter 06012026\n" +
                   told("within the Period") + "go SD\npress Home Shift+End\nenter 06012026\ngo GL:1\n" +
                   "enter 6010 | 18 | 16\n" + told("later than Time From") +
                   "press Shift+Tab\nexpect at TF\npress Home Shift+End\nenter 8\nexpect UN:1 = 8.00\n" +
                   "expect DS:1 = Shop labor\n" + kept),
      "");
}

// The second half of June was entered and paid first.
TEST_F(time_ticket, stands_in_the_order_of_its_period_among_those_of_its_employee) {
  const auto paid = [](const std::string& first, const std::string& last) {
    return "open TIMETICKET\nenter WADE | " + first + " | " + last + "\nenter " + first + " | | | | 8\n" +
           kept + "close\nopen PY\nenter WADE\npress F10\nexpect @ = Add:\nclose\n";
  };
  EXPECT_EQ(company.play("pass already paid\n" + june + paid("06152026", "06282026") +
                         paid("06012026", "06142026") +
                         "open TIMETICKET\npress F3\nexpect SD = 06012026\npress F3\nexpect SD = 06152026\n"
                         "press F2\nexpect SD = 06012026\n"),
            "");
}

// He isn't spared Social Security after all. The holiday that was entered free of all taxes stays so.
TEST_F(time_ticket, goes_by_the_taxes_that_its_employee_owes) {
  const std::string ticked =
      june + "open EMP\nenter WADE\nclick Taxes\nclick NOFC\npress F10\nexpect CODE empty\n";
  EXPECT_EQ(company.play(ticked + new_ticket +
                         "enter WADE | 06012026 | 06142026\n"
                         "enter 06012026 | 6010 | | | 8\nenter 06022026 | 6010 | | | 8\n"
                         "go CD:2\nenter 6C\nexpect CD:2 = 6CE\n" +
                         kept + ticked +
                         "open PY\nenter WADE\nexpect WG = 416.00\n"
                         "click Taxes\nexpect FC:1 = 12.90\n"),
            "");

  // The paycheck was filed while his record was wrong.
  EXPECT_EQ(company.play(ticked + "close\nopen PY\nenter WADE\npress F10\nexpect @ = Add:\nclose\n" + ticked +
                         "close\nopen PY\npress F2\nexpect @ = Select:\nclick Taxes\nexpect FC:1 empty\n"
                         "click Pay\ngo UN:1\nenter 1\n" +
                         told("Recompute", "Y") + told("withholding has been changed", "N") +
                         "expect GW = 442.00\nclick Taxes\nexpect FC:1 = 14.51\npress F10\nexpect @ = Add:\n"
                         "press F2\nexpect @ = Select:\nexpect FC:1 = 14.51\n"),
            "");
  EXPECT_EQ(company.check(), "");
}

// Since payday he owes no Social Security. He did on the day that turns out to have been vacation.
TEST_F(time_ticket, that_is_paid_goes_by_the_taxes_of_its_payday) {
  EXPECT_EQ(
      company.play(new_ticket + "enter WADE | 06012026 | 06142026\nenter 06012026 | | | | 8\n" + kept +
                   "close\nopen PY\nenter WADE\npress F10\nexpect @ = Add:\nclose\n" +
                   "open EMP\nenter WADE\nclick Taxes\nclick NOFC\npress F10\nexpect CODE empty\nclose\n" +
                   newest + "go CD:1\nenter 5\nexpect CD:1 = 5\n"),
      "");
}

// It is found again at once, though that of Wade stands behind it in the file.
TEST_F(time_ticket, comes_back_onto_the_screen_that_has_filed_it) {
  const std::string a_day = " | 06012026 | 06072026\nenter 06012026 | | | | 8\n" + kept;
  EXPECT_EQ(company.play(new_ticket + "enter GUS" + a_day + "enter WADE" + a_day + "enter TESS" + a_day +
                         "press F2\nexpect NM = TESS\npress F2\nexpect NM = GUS\npress F3 F3\n"
                         "expect NM = WADE\ngo UN:1\nenter 7\npress F10\nexpect @ = Add:\npress F2\n"
                         "expect NM = WADE\n"),
            "");
}

TEST_F(time_ticket, asks_for_the_end_of_a_day_that_was_only_begun) {
  EXPECT_EQ(company.play(new_ticket +
                         "enter MARCO | 06012026 | 06142026\nenter 06012026 | | 8 | 12\n"
                         "press Enter\ngo DT:2\nenter 06022026 | | 8\npress F10\n" +
                         told("Time error") + "expect at WG:2\nenter 11\npress Enter\n" + kept + newest +
                         "expect TH = 7.00\n"),
            "");
}

// Only what it posts to jobs is bound to the open period, under the first day of its own.
TEST_F(time_ticket, asks_before_it_posts_outside_the_open_period) {
  set_period(db, date_text_to_day("06012026"), 0);
  const std::string long_ago = new_ticket + "enter WADE | 06011998 | 06141998\nenter 06011998 | ";
  ASSERT_EQ(company.play(long_ago + "6010 | | | 8\n" + kept), "");
  ASSERT_EQ(company.play(newest + "go GL:1\nenter +SHED\npress F10\n" +
                         told("outside current period - file anyway", "Y") + "expect @ = Add:\n" + newest +
                         "press F8\n" + told("Delete this record", "Y") +
                         told("outside current period - delete anyway", "Y") + "expect @ = Add:\n"),
            "");
  EXPECT_EQ(accounts(), figures{});
}

// Overtime from ten hours on, times in hundredths, an hour that costs jobs 30.00 on the line's own account.
TEST_F(time_ticket, goes_by_the_settings_of_the_company) {
  for (const auto& [keyword, value] : std::map<const char*, const char*>{{"OVE", "1000/0/0"},
                                                                         {"TIMETICKET DECIMAL TIME", "Y"},
                                                                         {"BURDEN", "30"},
                                                                         {"LABORCHARGE", "45"},
                                                                         {"USEWIP", "N"}})
    ASSERT_TRUE(put_setting(db, keyword, value)) << keyword;
  ASSERT_EQ(company.play(new_ticket + R"(enter MARCO | 06012026 | 06142026
enter 06012026 | 6010+SHED | 8.25
type 5.50p
expect TF:1 = A815
expect UN:1 = 9.25
press Enter
expect JCS:1 = 277.49
expect JAM:1 = 416.25
expect TW = 198.87
)" + kept),
            "");
  EXPECT_EQ(accounts(), (figures{{"6010", 78'62}, {"6040", -78'62}}));
  ASSERT_TRUE(put_setting(db, "PAY_RATE_DECIMAL", "4"));
  ASSERT_EQ(company.play(newest + "expect RT:1 = 21.5000\nexpect TW = 198.87\n"), "");
}

}

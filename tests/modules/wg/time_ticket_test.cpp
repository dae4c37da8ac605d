// Time tickets of the sample company: their hours, what they cost jobs, and the paychecks that pay them.
#include <future>

#include "bookkit/bookkit.h"
#include "payroll/paycheck.h"
#include "tables/emp.h"
#include "tables/jn.h"
#include "tables/job.h"
#include "tables/timeticket.h"
#include "tests/fixtures/invoices.h"

namespace {

const std::string june = "today 06152026\n", new_ticket = june + "open TIMETICKET\n";
const std::string kept = "press F10\nexpect @ = Add:\nexpect NM empty\n";
const std::string recomputed = told("Recompute", "Y") + told("These are the new amounts");
const std::string newest = new_ticket + "press F2\nexpect @ = Select:\n";

struct time_ticket : invoice {
  const mlDMA shed = add_job("SHED"), fence = add_job("FENCE");

  // Wade earns 26.00 an hour. He works 9.5 hours on the shed, the next day 4 on the fence and 4 for the
  // store.
  std::string two_days() const {
    return new_ticket + R"(enter WADE | 06012026 | 06142026
enter 06012026 | 6010+SHED | 8:00
type 5:30p
expect UN:1 = 9.50
press Enter
message Overtime this date
answer Y
expect RT:2 = 39.00
expect GL:2 = 6010+SHED
expect at DT:3
enter 06022026 | +FENCE | 8 | 12
press Enter
expect GL:3 = 6010+FENCE
expect UN:3 = 4.00
enter | 6010 | | | 4
expect TH = 17.50
expect TW = 474.50
)" + kept;
  }
  int tickets_of(mlDMA job) const {
    return occ_count_values(read_of(db, T_JOB, job).get(), job::value::time_tickets);
  }
  void set_job_flags(mlDMA address, std::int64_t flags) const {
    record_ptr job = lock_of(db, T_JOB, address);
    put_fixed_int(job.get(), job::fixed::flags, flags);
    rcwrtd(db, job);
  }
};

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

// Two hours of other work pay Eli 24.00 each, beside his salary of 2,100.00. The clerk calls them a salary,
// is sure of it until payday, and then puts it right.
TEST_F(time_ticket, keeps_a_rate_that_was_typed_over_a_salary_for_whatever_the_line_is_called_then) {
  ASSERT_EQ(company.play(new_ticket + "enter ELI | 06012026 | 06142026\nenter 06012026 | 6010 | | | 2\n" +
                         "go RT:1\nenter 24.00\ngo CD:1\nenter 9\nexpect RT:1 = 24.00\ngo CD:1\nenter 0\n" +
                         kept + "open PY\nenter ELI\nexpect GW = 24.00\npress F10\nexpect @ = Add:\n"),
            "");
  EXPECT_EQ(company.play(newest + "go CD:1\nenter 9\nexpect TW = 48.00\npress F10\n" +
                         told("You MUST refile the paycheck") + "expect @ = Add:\n" + june +
                         "open PY\npress F2\n" + told("gross pay has changed") + "press F10\n" + recomputed +
                         "expect RT:1 = 2,100.00\nexpect GW = 2,148.00\npress F10\nexpect @ = Add:\n"),
            "");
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

// Dana's salary comes with her ticket, and not once more beside it. What a job is charged can be typed.
TEST_F(time_ticket, pays_a_salary_once_and_keeps_what_is_typed) {
  ASSERT_EQ(company.play(new_ticket + R"(enter DANA | 06012026 | 06142026
enter 06012026 | +SHED | | | 8
expect RT:1 = 2,450.00
click Jobs
go JAM:1
enter 500.00
go UN:1
press Enter
expect JAM:1 = 500.00
expect JCS:1 = 306.25
go DT:2
press Enter
go UN:2
enter 4
expect JCS:2 = 153.12
)" + kept + "open PY\nenter DANA\nexpect GW = 2,450.00\n"),
            "");
  EXPECT_EQ(accounts(), (figures{{"1255", 459'37}, {"6010", -367'50}, {"6040", -91'87}}))
      << "12 hours of 80, and a quarter more";
  std::string long_days = newest + "pass make O/T line | N\n";
  for (const char* day : {"1", "2", "3", "4"})
    long_days += std::string("go DT:") + day + "\nenter 060" + day + "2026\ngo UN:" + day + "\nenter 24\n";
  ASSERT_EQ(company.play(long_days + "click Jobs\nexpect JAM:1 = 500.00\n" + kept), "");
  EXPECT_EQ(accounts(), (figures{{"1255", 3'675'00}, {"6010", -2'450'00}, {"6040", -1'225'00}}))
      << "for 96 hours she gets no more than her salary";
  EXPECT_EQ(company.play(new_ticket + "enter MARCO\nenter\nenter\nenter | | | | 8\n" + kept +
                         "close\nopen PY\nenter MARCO\n" + told("BOTH a timeticket AND default hours") +
                         "expect GW = 1,892.00\npress F6\nenter MARCO\n" + told("BOTH a timeticket")),
            "");
}

// Whichever is typed first, and also when the ticket was begun under Marco's name, who is paid by the hour.
TEST_F(time_ticket, pays_a_salary_and_no_more_for_a_week_with_a_holiday_and_a_sick_day) {
  const std::string week = R"(
enter 06012026 | | | | 8
go DT:2
enter 06022026
go CD:2
enter 6
go UN:2
enter 8
go DT:3
enter 06032026
go UN:3
enter 8
go CD:3
enter 4
)";
  const std::string period = " | 06012026 | 06142026", dana = "expect TW = 2,450.00\nexpect TH = 24.00\n";
  EXPECT_EQ(company.play(new_ticket + "enter DANA" + period + week + dana +
                         "go CD:3\npress Home Delete x4\nenter\n" + dana + "press F6\nenter MARCO" + period +
                         week + "expect TW = 516.00\ngo NM\npress Home Delete x9\nenter DANA\n" + dana +
                         "go NM\npress Home Delete x9\nenter MARCO\nexpect TW = 516.00\n"),
            "");
}

// Monday was the holiday, whether that is typed at once or turns out later. When she was away all the time,
// the paycheck brings the salary.
TEST_F(time_ticket, pays_a_salary_once_when_the_first_day_is_a_holiday) {
  const std::string begun = new_ticket + "enter DANA | 06012026 | 06142026\ngo DT:1\nenter 06012026\n",
                    holiday = "go CD:1\npress Home Delete x4\nenter 6\n",
                    tuesday = "go DT:2\nenter 06022026 | | | | 8\n",
                    paid = "expect TW = 2,450.00\nexpect RT:1 empty\nexpect RT:2 = 2,450.00\n";
  EXPECT_EQ(company.play(begun + holiday + "go UN:1\nenter 8\n" + tuesday + paid + "press F6\n" + begun +
                         "go UN:1\nenter 8\n" + tuesday + holiday + paid +
                         "go CD:1\npress Home Delete x4\nenter\nexpect TW = 2,450.00\n" + holiday +
                         "go DT:2\npress Ctrl+Delete\nexpect TW empty\n" + kept +
                         "open PY\nenter DANA\nexpect GW = 2,450.00\npress F10\nexpect @ = Add:\n" + newest +
                         "go DT:2\nenter 06022026 | | | | 8\nexpect TW empty\npress F10\n" +
                         told("You MUST refile the paycheck") + "expect @ = Add:\nopen PY\npress F2 F10\n" +
                         recomputed + "expect GW = 2,450.00\npress F10\nexpect @ = Add:\n"),
            "")
      << "a day that is added then is paid by the salary on the paycheck";
}

// It turns out after payday that she was away on her only day.
TEST_F(time_ticket, leaves_its_salary_to_the_paycheck_when_no_line_bears_it_any_more) {
  EXPECT_EQ(company.play(new_ticket + "enter DANA | 06012026 | 06142026\nenter 06012026 | | | | 8\n" + kept +
                         "open PY\nenter DANA\nexpect WG = 2,450.00\npress F10\nexpect @ = Add:\n" + newest +
                         "go CD:1\npress Home Delete x4\nenter 6\npress F10\n" +
                         told("You MUST refile the paycheck") + "expect @ = Add:\nopen PY\npress F2\n" +
                         told("gross pay has changed") + "press F10\n" + recomputed +
                         "expect GW = 2,450.00\npress F10\nexpect @ = Add:\n"),
            "");
}

// Eli's paid ticket was another one's, and Dana's days turn out to be holidays. Both got a raise since they
// were paid: their checks stay those of 2,100.00 and 2,450.00.
TEST_F(time_ticket, leaves_the_salary_of_its_day_to_the_paycheck) {
  const auto paid = [](const std::string& who) {
    return new_ticket + "enter " + who + " | 06012026 | 06142026\nenter 06012026 | | | | 8\n" +
           "go DT:2\nenter 06022026 | | | | 8\n" + kept + "open PY\nenter " + who +
           "\npress F10\nexpect @ = Add:\nclose\n";
  };
  const auto refiled = [](const std::string& check, const std::string& gross) {
    return "open PY\ngo NO\nenter " + check + "\n" + told("gross pay has changed") + "press F10\n" +
           recomputed + "expect GW = " + gross + "\npress F10\nexpect @ = Add:\n";
  };
  const auto holiday = [](const std::string& line) {
    return "go CD:" + line + "\npress Home Delete x4\nenter 6\n";
  };
  const std::string must = told("You MUST refile the paycheck");
  const auto raise = [&](const char* who, amount salary) {
    record_ptr employee(rcredl(db, index_cursor(db, emp::table, emp::index::code).is(who).first()));
    put_fixed_int(employee.get(), emp::fixed::salary, salary);
    rcwrtd(db, employee);
  };
  ASSERT_EQ(company.play(paid("ELI")), "");
  raise("ELI", 2'300'00);
  ASSERT_EQ(company.play(newest + "press F8\n" + must + told("Delete this record", "Y") +
                         "expect @ = Add:\n" + refiled("9001", "2,100.00") + paid("DANA")),
            "");
  raise("DANA", 2'600'00);
  EXPECT_EQ(
      company.play(newest + holiday("1") + "expect RT:2 = 2,450.00\n" + holiday("2") +
                   "expect TW empty\npress F10\n" + must + "expect @ = Add:\n" + refiled("D101", "2,450.00")),
      "");
  EXPECT_EQ(company.check(), "");
}

// Eli's long first day was no vacation: it bears his salary again, and earns no overtime. So does a day that
// is typed above his others, and the second one has its overtime.
TEST_F(time_ticket, pays_a_salary_by_its_first_line_in_whichever_order_lines_and_kinds_are_typed) {
  const std::string begun = "pass make O/T line | Y\n" + new_ticket + "enter ELI | 06012026 | 06142026\n",
                    first = "go CD:1\npress Home Delete x4\nenter", again = kept + newest,
                    monday = "enter 06012026 | | | | 13\n", tuesday = "go DT:2\nenter 06022026 | | | | 10\n",
                    paid =
                        "expect RT:1 = 2,100.00\nexpect UN:1 = 13.00\nexpect RT:2 empty\n"
                        "expect UN:2 = 8.00\nexpect RT:3 = 39.38\nexpect TW = 2,178.76\npress F6\n";
  EXPECT_EQ(company.play(begun + "enter 06022026 | | | | 8\ngo DT:1\npress Ctrl+B\ngo DT:1\n" + monday +
                         "expect RT:1 = 2,100.00\nexpect UN:1 = 13.00\nexpect TW = 2,100.00\npress F6\n" +
                         begun + monday + tuesday + paid + begun + monday + tuesday + first + " 5\n" +
                         "expect RT:2 = 2,100.00\n" + first + "\n" + again + paid),
            "");
}

// Beside her salary Dana has 30.00 for each hour of the other lines, also for a holiday.
TEST_F(time_ticket, pays_salary_and_hours_alike_whenever_the_holiday_is_typed) {
  {
    record_ptr employee(rcredl(db, index_cursor(db, emp::table, emp::index::code).is("DANA").first()));
    put_fixed_int(employee.get(), emp::fixed::hourly_rate, 3000);
    rcwrtd(db, employee);
  }
  const std::string first = "go CD:1\npress Home Delete x4\nenter", paid = "expect TW = 2,690.00\n";
  EXPECT_EQ(company.play(new_ticket + "enter DANA | 06012026 | 06142026\nenter 06012026 | | | | 8\n" +
                         "go DT:2\nenter 06022026 | | | | 8\n" + paid + first + " 6\n" +
                         "expect RT:1 = 30.00\nexpect RT:2 = 2,450.00\n" + paid + first + "\n" + paid +
                         "go DT:2\npress Ctrl+Delete\nexpect TW = 2,450.00\n"),
            "");
}

// 22.50 an hour are 33.75 for overtime. Without the code he earns his own rate again, and Eli his salary.
TEST_F(time_ticket, pays_by_the_rate_of_its_wage_code) {
  EXPECT_EQ(
      company.play("open TIMETICKET\nenter MARCO\ngo DT:1\npress Enter\ngo UN:1\nenter 2\ngo CD:1\nenter 1\n"
                   "expect RT:1 = 32.25\ngo CW:1\nenter LOADER\nexpect RT:1 = 33.75\n"
                   "go CW:1\npress Home Delete x9 Enter\nexpect RT:1 = 32.25\nexpect DS:1 empty\n"
                   "press F6\nenter ELI\ngo DT:1\npress Enter\ngo UN:1\nenter 8\ngo CW:1\nenter SPRAY\n"
                   "expect TW = 206.00\ngo CW:1\npress Home Delete x9 Enter\nexpect TW = 2,100.00\n"
                   "press F6\nenter WADE\ngo DT:1\npress Enter\ngo UN:1\nenter 8\ngo CW:1\nenter LOADER\n"
                   "go CW:1\npress Home Delete x9 Enter\nexpect DS:1 = Shop labor\n"
                   "go RT:1\npress Home Shift+End\nenter 30.00\ngo CW:1\nenter LOADER\nexpect RT:1 = 22.50\n"
                   "go CW:1\npress Home Delete x9 Enter\nexpect RT:1 = 30.00\n"),
      "");
}

// The overtime of a day is the same work, also when that is told afterwards: it goes by the code, whoever did
// it.
TEST_F(time_ticket, pays_overtime_by_a_wage_code_that_is_typed_behind_it) {
  EXPECT_EQ(
      company.play(new_ticket + "enter PETRA | 06012026 | 06142026\nenter 06012026 | | | | 10\n" +
                   told("Overtime", "Y") +
                   "go CW:1\nenter SPRAY\nexpect RT:2 = 38.63\nexpect DS:2 = Applying sprays\n"
                   "go NM\npress Home Delete x9\nenter OMAR\nexpect RT:2 = 38.63\n"
                   "go RT:1\npress Home Delete x9\nenter 30.00\ngo NM\npress Home Delete x9\n"
                   "enter GUS\nexpect RT:2 = 45.00\nexpect DS:1 = Applying sprays\n"
                   "go DS:1\nenter Weeds\ngo NM\npress Home Delete x9\nenter OMAR\nexpect DS:2 = Weeds\n"
                   "go CW:1\npress Home Delete x9 Enter\nexpect RT:2 = 45.00\n"),
      "");
}

// What he gets for the night has a name, but no code. It is chosen all the same.
TEST_F(time_ticket, pays_by_the_rate_of_a_name_that_is_chosen) {
  EXPECT_EQ(company.play("open EMP\nenter MARCO\nclick Wage codes\ngo WAGENAME:1\nenter Night shift\n"
                         "go WAGERATE:1\nenter 30.00\npress F10\nexpect CODE empty\nclose\n" +
                         new_ticket +
                         "enter MARCO | 06012026 | 06142026\nenter 06012026 | | | | 8\ngo CW:1\n"
                         "press Ctrl+Down Enter\nexpect RT:1 = 30.00\nclose\n" +
                         told("Abandon", "Y") +
                         "open PY\nenter MARCO\ngo WC:1\npress Ctrl+Down Enter\nexpect RT:1 = 30.00\n"),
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
}

// A ticket of an older version doesn't tell which lines those are.
TEST_F(time_ticket, that_is_older_finds_the_overtime_of_its_times) {
  ASSERT_EQ(company.play(two_days()), "");
  record_ptr ticket = lock_of(db, T_TICKET, all(T_TICKET)[0]);
  occ_put_text(ticket.get(), timeticket::text::split_off, 0, "");
  rcwrtd(db, ticket);
  EXPECT_EQ(company.play(newest + "go TF:1\nenter 7:00\n" + told("Overtime this date", "Y") +
                         "expect UN:2 = 2.50\nexpect TH = 18.50\n" + kept),
            "");
}

// The next day is a copy of the first, and stands between that and its overtime. Then the first was another
// one.
TEST_F(time_ticket, corrects_the_overtime_of_a_day_whose_line_was_copied) {
  const std::string overtime = told("Overtime this date", "Y");
  EXPECT_EQ(
      company.play(new_ticket + "enter WADE | 06012026 | 06142026\nenter 06012026 | | 8:00\ntype 5:30p\n" +
                   "press Enter\n" + overtime +
                   "go DT:1\npress Ctrl+G\ngo DT:2\npress Home Delete x10\nenter 06022026\n"
                   "go WG:2\npress Home Delete x9\nenter 5:00p\n" +
                   overtime + "go WG:1\npress Home Delete x9\nenter 5:00p\n" + overtime +
                   "expect TH = 18.00\ngo DT:1\npress Home Delete x10\nenter 06032026\n"
                   "expect UN:1 = 9.00\nexpect DT:3 = 06022026\npress F10\n" +
                   overtime + "expect @ = Add:\nexpect NM empty\n"),
      "");
}

// Sixteen hours on one day, unless one of the lines goes again.
TEST_F(time_ticket, asks_for_the_overtime_of_a_day_that_was_copied_but_not_of_a_line_that_goes) {
  const std::string copied = " | 06012026 | 06142026\nenter 06012026 | | | | 8\ngo UN:1\npress Ctrl+G\n";
  EXPECT_EQ(
      company.play(new_ticket + "enter WADE" + copied + "go UN:1\npress Ctrl+Delete\nexpect TH = 8.00\n" +
                   kept + "enter PETRA" + copied + "press F10\n" + told("Doubletime this date", "Y") +
                   told("Overtime this date", "Y") + "expect @ = Add:\n"),
      "");
}

// Wade worked seven hours beside his half holiday, three of them as overtime. That was on the next day, and
// the holiday stays one of four hours. So do four hours of work beside eight others.
TEST_F(time_ticket, takes_overtime_to_another_day_though_the_line_above_has_as_many_hours) {
  EXPECT_EQ(
      company.play("pass make O/T line | Y\n" + new_ticket + "enter WADE | 06012026 | 06142026\ngo DT:1\n" +
                   "enter 06012026\ngo CD:1\nenter 6\ngo UN:1\nenter 4\ngo DT:2\nenter 06012026\n" +
                   "go UN:2\nenter 7\nexpect UN:2 = 4.00\nexpect UN:3 = 3.00\n" +
                   "go DT:2\npress Home Delete x9\nenter 06022026\n" +
                   "expect UN:1 = 4.00\nexpect UN:2 = 7.00\nexpect UN:3 empty\npress F6\n" + new_ticket +
                   "enter WADE | 06012026 | 06142026\nenter 06012026 | | | | 4\nenter 06012026 | | | | 8\n" +
                   "expect UN:3 = 4.00\ngo DT:2\npress Home Delete x9\nenter 06022026\n" +
                   "expect UN:1 = 4.00\nexpect UN:2 = 8.00\nexpect UN:3 empty\n"),
      "");
}

// Eli's first day was a mistake, and so were Petra's twelve hours: six of overtime are left to her.
TEST_F(time_ticket, loses_neither_salary_nor_overtime_with_a_line_that_goes) {
  EXPECT_EQ(company.play(new_ticket +
                         "enter ELI | 06012026 | 06142026\nenter 06012026 | | | | 8\ngo DT:2\n"
                         "enter 06022026 | | | | 8\nexpect RT:2 empty\ngo UN:1\n"
                         "press Ctrl+Delete\nexpect DT:1 = 06022026\nexpect TW = 2,100.00\n" +
                         kept),
            "");
  EXPECT_EQ(company.play("pass make O/T line | Y\n" + new_ticket +
                         "enter PETRA | 06012026 | 06142026\nenter 06012026 | | | | 12\ngo DT:3\n"
                         "enter 06012026\ngo CD:3\nenter 1\ngo UN:3\nenter 6\nexpect CD:3 = 2\ngo UN:1\n"
                         "press Ctrl+Delete\ngo UN:1\npress Ctrl+Delete\nexpect CD:1 = 1\n"
                         "expect TW = 159.78\n" +
                         kept),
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

TEST_F(time_ticket, offers_the_overtime_of_a_time_that_is_corrected_last) {
  EXPECT_EQ(company.play(new_ticket +
                         "enter MARCO | 06012026 | 06142026\nenter 06012026 | | 8:00 | 3:00p\n"
                         "go WG:1\npress Home Delete x9\nenter 5:30p\n" +
                         told("Overtime this date", "Y") + "expect UN:2 = 1.50\n" + kept),
            "");
  EXPECT_EQ(company.play(new_ticket +
                         "enter GUS | 06012026 | 06142026\nenter 06012026 | | 8 | 18\n"
                         "go DT:2\nenter 06022026 | | 8 | 15\npress F10\n" +
                         told("Overtime this date", "Y") + "expect @ = Add:\n" + newest +
                         "expect UN:1 = 8.00\nexpect UN:2 = 2.00\nexpect RT:2 = 27.00\nexpect UN:3 = 7.00\n"),
            "")
      << "his hours were never passed";
  EXPECT_EQ(company.play(new_ticket +
                         "enter PETRA | 06012026 | 06142026\nenter 06012026 | | 8 | 12\npress Enter\n"
                         "go DT:2\nenter 06022026 | | 8 | 18\ngo DT:1\npress Ctrl+Delete F10\n" +
                         told("Overtime this date", "Y") + "expect @ = Add:\n"),
            "")
      << "the line above was deleted";
}

static std::string week_of(const std::string& who) {
  std::string typed = new_ticket + "enter " + who + " | 06012026 | 06142026\n";
  for (int day = 1; day <= 5; ++day) typed += "enter 060" + std::to_string(day) + "2026 | | | | 8\n";
  return typed + "enter 06062026 | | | | 6\n" + told("Overtime this week", "Y");
}

// Wade's week was full on Friday, and his hours of the weekend were beyond it. But he went home early on
// Monday, and wasn't there on Tuesday.
TEST_F(time_ticket, has_regular_hours_again_when_another_day_of_its_week_gets_shorter) {
  EXPECT_EQ(company.play(week_of("WADE") +
                         "expect TW = 1,274.00\n"
                         "go UN:1\npress Home Delete x9\nenter 5\nexpect UN:6 = 3.00\nexpect RT:6 = 26.00\n"
                         "expect UN:7 = 3.00\nexpect RT:7 = 39.00\nexpect TW = 1,157.00\n"
                         "go DT:2\npress Ctrl+Delete\nexpect UN:5 = 6.00\nexpect RT:5 = 26.00\n"
                         "expect UN:6 empty\nexpect TW = 910.00\n" +
                         kept),
            "");
  EXPECT_EQ(company.play(week_of("GUS") +
                         "expect RT:6 = 27.00\ngo DT:1\npress Home Delete x9\nenter 06082026\n"
                         "expect UN:6 = 6.00\nexpect RT:6 = 18.00\nexpect TW = 828.00\n" +
                         kept),
            "")
      << "Monday's hours were those of the next Monday";
}

TEST_F(time_ticket, has_no_overtime_left_when_its_day_was_one_of_another_week) {
  EXPECT_EQ(company.play(week_of("GUS") +
                         "go UN:1\npress Home Delete x9\nenter 5\nexpect UN:7 = 3.00\nexpect TW = 801.00\n"
                         "go DT:6\npress Home Delete x9\nenter 06092026\nexpect UN:6 = 6.00\n"
                         "expect UN:7 empty\nexpect TW = 774.00\n" +
                         kept),
            "");
}

// Overtime stands above a day that is corrected or goes. Wade's Monday was entered too short at first, and
// his vacation of Saturday makes overtime of Friday's hours; on Gus's Monday two lines make the day; and of
// Marco's long Monday, half was Tuesday's work.
TEST_F(time_ticket, has_regular_hours_again_above_and_beside_those_that_are_corrected) {
  std::string week = new_ticket + "enter WADE | 06012026 | 06142026\nenter 06012026 | | | | 4\n";
  for (int day = 2; day <= 5; ++day) week += "enter 060" + std::to_string(day) + "2026 | | | | 8\n";
  week += "enter 06062026 | | | | 4\ngo CD:6\nenter 5\ngo UN:1\npress Home Delete x9\nenter 8\n" +
          told("Overtime this week", "Y") + "expect UN:6 = 4.00\nexpect RT:6 = 39.00\nexpect TW = 1,196.00\n";
  EXPECT_EQ(company.play(week +
                         "go UN:7\npress Home Delete x9\nenter 2\nexpect UN:5 = 6.00\n"
                         "expect UN:6 = 2.00\nexpect RT:6 = 39.00\nexpect TW = 1,118.00\n"
                         "go UN:7\npress Ctrl+Delete\nexpect UN:5 = 8.00\nexpect RT:5 = 26.00\n"
                         "expect UN:6 empty\nexpect TW = 1,040.00\n" +
                         kept),
            "");
  EXPECT_EQ(company.play(new_ticket +
                         "enter GUS | 06012026 | 06142026\nenter 06012026 | | | | 8\n"
                         "enter 06012026 | | | | 4\n" +
                         told("Overtime this date", "Y") +
                         "expect RT:2 = 27.00\ngo UN:1\npress Home Delete x9\nenter 6\n"
                         "expect UN:2 = 2.00\nexpect RT:2 = 18.00\nexpect UN:3 = 2.00\n"
                         "expect RT:3 = 27.00\nexpect TW = 198.00\n" +
                         kept),
            "");
  EXPECT_EQ(company.play(new_ticket + "enter MARCO | 06012026 | 06142026\nenter 06012026 | | | | 12\n" +
                         told("Overtime this date", "Y") +
                         "expect TW = 301.00\ngo DT:2\npress Home Delete x9\nenter 06022026\n"
                         "expect UN:2 = 4.00\nexpect RT:2 = 21.50\nexpect TW = 258.00\n" +
                         kept),
            "");
}

// Of 13 hours one counts double, until the day has 12. Then its second part turns out to be that of a day
// with 10.
TEST_F(time_ticket, counts_no_hour_double_of_a_day_that_gets_shorter_and_all_that_are_moved_to_one) {
  EXPECT_EQ(company.play(new_ticket +
                         "enter WADE | 06012026 | 06142026\nenter 06012026 | | | | 8\n"
                         "enter 06012026 | | | | 5\n" +
                         told("Doubletime this date", "Y") + told("Overtime this date", "Y") +
                         "expect TW = 416.00\ngo UN:1\npress Home Delete x9\nenter 7\nexpect TW = 364.00\n"),
            "");
  EXPECT_EQ(company.play(new_ticket + "enter GUS | 06012026 | 06142026\nenter 06012026 | | | | 10\n" +
                         told("Overtime this date", "Y") +
                         "enter 06022026 | | | | 4\nexpect TW = 270.00\ngo DT:1\npress Home Delete x9\n"
                         "enter 06022026\npress F10\n" +
                         told("Doubletime this date", "Y") + told("Overtime this date", "Y") +
                         "expect @ = Add:\nenter GUS\nexpect TW = 324.00\n"),
            "");
  EXPECT_EQ(company.play(new_ticket +
                         "enter PETRA | 06012026 | 06142026\ngo DT:1\nenter 06102026\ngo CD:1\nenter 1\n"
                         "go UN:1\nenter 13\n" +
                         told("Doubletime this date", "Y") +
                         "go DT:1\npress Home Delete x9\nenter 06012026\npress F10\n" +
                         told("Doubletime this date", "Y") + "expect @ = Add:\n"),
            "")
      << "all of it is overtime, and the day was one of the week before";
}

// Of Wade's eleven hours, five were those of the next day.
TEST_F(time_ticket, has_no_overtime_on_two_days_whose_hours_stood_on_one) {
  EXPECT_EQ(company.play(new_ticket +
                         "enter WADE | 06012026 | 06142026\nenter 06012026 | | | | 6\n"
                         "enter 06012026 | | | | 5\n" +
                         told("Overtime this date", "Y") +
                         "expect TW = 325.00\ngo DT:2\npress Home Delete x9\nenter 06022026\n"
                         "expect TW = 286.00\n" +
                         kept),
            "");
}

// Lucy's first eight hours were typed as overtime. Then there were fewer, or they were piecework, or none at
// all.
TEST_F(time_ticket, counts_no_hour_double_when_its_day_has_less_overtime) {
  const std::string day = "pass make O/T line | Y\n" + new_ticket +
                          "enter LUCY | 06012026 | 06142026\ngo DT:1\nenter 06012026\ngo CD:1\nenter 1\n"
                          "go UN:1\nenter 8\ngo DT:2\nenter 06012026 | | | | 7\nexpect CD:3 = 2\n";
  EXPECT_EQ(company.play(day +
                         "go UN:1\npress Home Delete x9\nenter 5\nexpect UN:2 = 7.00\n"
                         "expect TW = 290.00\npress F6\n" +
                         day + "go CD:1\npress Home Delete x4\nenter A\nexpect UN:2 = 7.00\npress F6\n" +
                         day + "go DT:1\npress Ctrl+Delete\nexpect UN:1 = 7.00\nexpect TW = 140.00\n"),
            "");
}

// Wade's ten hours were those of another day than his five, and only six.
TEST_F(time_ticket, takes_the_overtime_of_a_long_day_along_when_others_stay_on_that_date) {
  EXPECT_EQ(company.play("pass Doubletime | Y\npass Overtime | Y\n" + new_ticket +
                         "enter WADE | 06012026 | 06142026\nenter 06082026 | | 6:00 | 4:00p\n"
                         "enter 06082026 | | | | 5\nexpect TW = 520.00\n"
                         "go DT:1\npress Home Delete x9\nenter 06092026\ngo WG:1\npress Home Delete x9\n"
                         "enter 12:00p\nexpect TH = 11.00\nexpect TW = 286.00\n" +
                         kept),
            "");
}

// Rate and job of a long day were wrong. Then the period turns out to have begun on a Friday, so that no week
// is full, and on a Monday after all.
TEST_F(time_ticket, has_overtime_that_follows_its_line_and_its_period) {
  EXPECT_EQ(
      company.play(new_ticket + "enter WADE | 06012026 | 06142026\nenter 06012026 | 6010+SHED | | | 10\n" +
                   told("Overtime this date", "Y") +
                   "go RT:1\npress Home Delete x9\nenter 30.00\nexpect RT:2 = 45.00\n"
                   "go GL:1\npress Home Delete x12\nenter 6010+FENCE\nexpect GL:2 = 6010+FENCE\n" +
                   kept),
      "");
  const std::string again = "enter GUS\nexpect @ = Change:\n",
                    begins = again + "go SD\npress Home Delete x9\nenter ";
  EXPECT_EQ(company.play(week_of("GUS") + kept + begins + "05292026\nexpect RT:6 = 18.00\n" + kept + begins +
                         "06012026\npress F10\n" + told("Overtime this week", "Y") + "expect NM empty\n" +
                         again + "expect RT:6 = 27.00\nexpect TW = 882.00\n"),
            "");
}

// Hours that count double stay so when they are corrected.
TEST_F(time_ticket, splits_a_long_day_into_regular_hours_overtime_and_double_time) {
  EXPECT_EQ(company.play(new_ticket +
                         "enter WADE | 06012026 | 06142026\nenter 06012026 | | 6\ntype 7:00p\n"
                         "press Enter\n" +
                         told("Doubletime this date", "Y") + told("Overtime this date", "Y") +
                         "expect UN:1 = 8.00\nexpect UN:2 = 4.00\nexpect RT:2 = 39.00\n"
                         "expect UN:3 = 1.00\nexpect RT:3 = 52.00\nexpect TW = 416.00\n"
                         "go UN:3\npress Home Delete x9\nenter 2\nexpect CD:3 = 2\n" +
                         kept),
            "");
}

// Ten hours were typed for nine.
TEST_F(time_ticket, has_the_hours_that_are_typed_again_for_a_long_day) {
  EXPECT_EQ(company.play(new_ticket + "enter WADE | 06012026 | 06142026\nenter 06012026 | | | | 10\n" +
                         told("Overtime this date", "Y") + "expect UN:2 = 2.00\ngo UN:1\nenter 9\n" +
                         told("Overtime this date", "Y") + "expect UN:2 = 1.00\nexpect TH = 9.00\n" +
                         "go UN:1\nenter 3\nexpect TH = 3.00\n" + kept),
            "");
}

// Petra's 17.75 was no price of a piece: the line was begun under a wrong name, and as a wrong kind.
TEST_F(time_ticket, keeps_no_rate_of_a_wrong_name_in_a_line_of_the_wrong_kind) {
  EXPECT_EQ(company.play(new_ticket + "enter PETRA | 06012026 | 06142026\nenter 06012026 | | | | 8\ngo CD:1\n"
                                      "enter A\ngo NM\npress Home Delete x9\nenter WADE\ngo CD:1\n"
                                      "press Home Delete x4\nenter 4\nexpect RT:1 = 26.00\n"),
            "");
}

// Eli's hours were no vacation, nor his second day a bonus. Then it turns out that they are Marco's.
TEST_F(time_ticket, gives_a_salary_back_when_another_kind_of_pay_was_a_mistake) {
  const auto kind = [](const char* line, const char* letter) {
    return std::string("go CD:") + line + "\npress Home Delete x4\nenter " + letter + "\n";
  };
  EXPECT_EQ(company.play(new_ticket + "enter ELI | 06012026 | 06142026\nenter 06012026 | | | | 8\n" +
                         kind("1", "5") + "expect TW empty\n" + kind("1", "") + "expect TW = 2,100.00\n" +
                         kind("1", "6") + kind("1", "0") +
                         "expect TW = 2,100.00\ngo DT:2\nenter 06022026 | | | | 8\n" + kind("2", "7") +
                         "expect RT:2 = 26.25\n" + kind("2", "") + "expect RT:2 empty\n" + kind("2", "2") +
                         "expect RT:2 = 52.50\ngo NM\npress Home Delete x9\nenter MARCO\n"
                         "expect RT:1 = 21.50\nexpect RT:2 = 43.00\ngo NM\npress Home Delete x9\nenter ELI\n"
                         "expect RT:1 = 2,100.00\nexpect RT:2 = 52.50\n" +
                         kind("1", "D") +
                         "expect RT:1 = 26.25\ngo NM\npress Home Delete x9\nenter DANA\n"
                         "expect RT:1 = 30.63\n"),
            "")
      << "hours free of a tax are paid by the hour, whoever has a salary";
  EXPECT_EQ(
      company.play(new_ticket + "enter MARCO | 06012026 | 06142026\nenter 06012026 | | | | 8\ngo RT:1\n" +
                   "press Home Delete x9\nenter 30.00\n" + kind("1", "0") + "expect TW = 30.00\n" +
                   kind("1", "") + "expect TW = 240.00\n"),
      "")
      << "a typed rate of somebody without a salary";
  EXPECT_EQ(company.play(new_ticket + "enter ELI | 06012026 | 06142026\nenter 06012026 | | | | 8\ngo DT:2\n" +
                         "enter 06022026\n" + kind("2", "7") + "go RT:2\nenter 250.00\n" + kind("2", "0") +
                         kind("2", "7") + "expect RT:2 = 250.00\nexpect TW = 2,350.00\n"),
            "")
      << "a bonus beside a salary";
}

// The period is over when its hours are entered. A rate that is typed for an hour is that of the next ones,
// but a bonus isn't.
TEST_F(time_ticket, proposes_the_day_and_the_rate_of_the_next_line) {
  EXPECT_EQ(company.play(new_ticket + R"(enter MARCO | 06012026 | 06142026
press Enter
expect DT:1 = 06142026
enter | | | 8
go RT:1
press Home Delete x9
enter 30.00
go DT:2
enter 06022026 | | | | 8
expect RT:2 = 30.00
go RT:2
press Home Delete x9
enter 100.00 | 7
go DT:3
enter 06032026 | | 8 | 12
press Enter
expect RT:3 = 30.00
)" + kept +
                         "go TF:1\ntype 8\npress F4 F3\nexpect NM = MARCO\n"
                         "press F6\ngo FI\npress Space F4 F3\nexpect NM = MARCO\n"
                         "press F6\ngo UN:1\npress F4\n" +
                         told("Search for", ">9.00") + "press F3\n" + told("no more matches")),
            "");
  EXPECT_EQ(company.play(new_ticket +
                         "enter ELI | 12282025 | 01102026\nenter 1229\nexpect DT:1 = 12292025\n"
                         "enter | | | 8\n" +
                         kept +
                         "close\ntoday 12302026\nopen TIMETICKET\n"
                         "enter GUS | 12282026 | 0110\nexpect ED = 01102027\nenter 0105\n"
                         "expect DT:1 = 01052027\ngo DT:1\nenter 01052026\n" +
                         told("Date must be within") +
                         "close\nmessage Abandon\nanswer Y\n"
                         "today 01042027\npass have not been reposted\nopen TIMETICKET\n"
                         "enter GUS | 1228\nexpect SD = 12282026\n"),
            "")
      << "a period over the end of the year";
}

constexpr char two_days_one_at_30[] = R"(
go DT:1
enter 06012026 | | | | 8
go DT:2
enter 06022026 | | | | 8
go RT:2
press Home Delete x9
enter 30.00
)";

// 30.00 were typed in a line that is deleted, or gets a wage code: the next one has Marco's 21.50 again, and
// Wade's 26.00 when it turns out to be his.
TEST_F(time_ticket, forgets_a_typed_rate_that_is_in_no_line_any_more) {
  const auto next = [](const std::string& line) {
    return "go DT:" + line + "\nenter 06032026 | | | | 8\nexpect RT:" + line +
           " = 21.50\ngo NM\npress Home Delete x9\nenter WADE\nexpect RT:" + line + " = 26.00\n";
  };
  for (const std::string& gone :
       {"go UN:2\npress Ctrl+Delete\n" + next("2"), "go CW:2\nenter LOADER\n" + next("3")})
    EXPECT_EQ(company.play(new_ticket + "enter MARCO | 06012026 | 06142026" + two_days_one_at_30 + gone), "");
}

// Wade's hours were filed under the name of Marco, who has got a raise since.
TEST_F(time_ticket, pays_the_right_one_his_own_rate_though_the_wrong_one_got_a_raise) {
  ASSERT_EQ(company.play(new_ticket + "enter MARCO | 06012026 | 06142026" + two_days_one_at_30 + kept), "");
  {
    const mlDMA marco = index_cursor(db, emp::table, emp::index::code).is("MARCO").first();
    record_ptr employee(rcredl(db, marco));
    put_fixed_int(employee.get(), emp::fixed::hourly_rate, 2300);
    rcwrtd(db, employee);
  }
  EXPECT_EQ(company.play(newest + "go DT:3\nenter 06032026 | | | | 1\nexpect RT:3 = 21.50\n" + kept + newest +
                         "go NM\npress Home Delete x9\nenter WADE\n"
                         "expect RT:1 = 26.00\nexpect RT:2 = 30.00\nexpect RT:3 = 26.00\n" +
                         kept),
            "");
}

// 3.00 for 30.00, noticed when the ticket was filed. The bonus of as much stays.
TEST_F(time_ticket, whose_typed_rate_is_corrected_pays_the_lines_behind_it_so_too) {
  EXPECT_EQ(company.play(new_ticket + R"(enter MARCO | 06012026 | 06142026
go DT:1
enter 06012026 | | | | 8
go RT:1
press Home Delete x9
enter 3.00
go DT:2
enter 06022026 | | | | 8
expect RT:2 = 3.00
go DT:3
enter 06032026 | | | | 1
go CD:3
enter 7
go RT:3
press Home Delete x9
enter 3.00
)" + kept + R"(press F2
expect @ = Select:
go RT:1
press Home Delete x9
enter 30.00
expect RT:2 = 30.00
expect RT:3 = 3.00
go RT:2
press Home Delete x9
enter 21.50
go RT:1
press Home Delete x9
enter 25.00
expect RT:2 = 21.50)"),
            "");
}

// 16.00 are typed for the first day. The second one turns out to be no sick leave, or to be overtime.
TEST_F(time_ticket, pays_a_typed_rate_behind_it_whatever_kind_of_hours_was_typed_first) {
  const std::string second = new_ticket +
                             "enter MARCO | 06012026 | 06142026\nenter 06012026 | | | | 8\ngo RT:1\n" +
                             "press Home Delete x9\nenter 16.00\ngo DT:2\nenter 06022026\ngo CD:2\n";
  EXPECT_EQ(company.play(second + "enter 4\ngo UN:2\nenter 8\nexpect RT:2 = 21.50\ngo CD:2\n"
                                  "press Home Delete x4\npress Enter\nexpect RT:2 = 16.00\n"
                                  "go CD:2\nenter 5\nexpect RT:2 = 21.50"),
            "");
  EXPECT_EQ(company.play(second + "enter 1\ngo UN:2\nenter 8\nexpect RT:2 = 24.00"), "");
}

// June's salary pays for her second day, but for its overtime. At 30.00 an hour that is paid at 45.00.
TEST_F(time_ticket, pays_overtime_by_a_rate_that_is_typed_over_a_salaried_day) {
  EXPECT_EQ(company.play("pass Overtime this | Y\n" + new_ticket +
                         "enter JUNE | 06012026 | 06142026\nenter 06012026 | | | | 8\n"
                         "go DT:2\nenter 06022026 | | | | 10\nexpect RT:3 = 43.13\n"
                         "go RT:2\nenter 30.00\nexpect RT:3 = 45.00\n"
                         "go NM\npress Home Delete x9\nenter WADE\nexpect RT:3 = 45.00\n"),
            "");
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
                         "expect CODE empty\nclose\n" + newest +
                         "go UN:1\nenter 4\nexpect JCS:1 = 130.00\ngo DT:2\nenter 06022026 | | | | 1\n" +
                         "expect JCS:2 = 39.00\nclick Jobs\ngo JCS:1\npress Home Shift+End\nenter 500.00\n" +
                         "go JCS:1\n" + empty + "expect JCS:1 = 130.00\ngo JCS:1\n" + empty +
                         "expect JCS:1 = 156.00\n" + kept),
            "");
}

// An hour of Wade's costs 32.50, and is billed with 75.00. Only a 0 gives it away.
TEST_F(time_ticket, costs_and_bills_the_usual_where_an_amount_is_emptied) {
  const std::string empty = "press Home Shift+End Delete Enter\n";
  EXPECT_EQ(company.play(new_ticket + "enter WADE | 06012026 | 06142026\nenter 06012026 | +SHED | | | 3\n" +
                         "click Jobs\ngo JAM:1\nenter 500.00\ngo JAM:1\n" + empty +
                         "expect JAM:1 = 225.00\ngo JCS:1\n" + empty + "expect JCS:1 = 97.50\n" + kept +
                         newest + "go UN:1\nenter 4\nclick Jobs\nexpect JCS:1 = 130.00\n" +
                         "expect JAM:1 = 300.00\ngo JAM:1\nenter 0\nexpect JAM:1 = 0.00\ngo JSG:1\n" + empty +
                         "expect JSG:1 = 4060\n"),
            "");
}

// Nobody has typed the rates of these days. One that is emptied after a raise is that day's alone.
TEST_F(time_ticket, pays_the_other_days_as_before_a_raise_when_the_rate_of_one_is_emptied) {
  EXPECT_EQ(company.play(new_ticket +
                         "enter OMAR | 06012026 | 06142026\nenter 06012026 | | | | 8\n"
                         "go DT:2\nenter 06022026 | | | | 8\n" +
                         kept +
                         "open EMP\nenter OMAR\nclick Pay\ngo RATE\npress Home Shift+End\nenter 29.00\n"
                         "press F10\nexpect CODE empty\nclose\n" +
                         newest +
                         "go RT:1\npress Home Delete x9\npress Enter\n"
                         "expect RT:1 = 29.00\nexpect RT:2 = 19.25\n"),
            "");
}

// The second was forgotten. Later days of a period that goes on are paid at the new rate.
TEST_F(time_ticket, pays_a_day_that_is_added_after_a_raise_as_it_was_paid_then) {
  const std::string raised =
                        "open EMP\nenter OMAR\nclick Pay\ngo RATE\npress Home Shift+End\nenter 29.00\n"
                        "press F10\nexpect CODE empty\nclose\n",
                    found = "open TIMETICKET\npress F2\nexpect @ = Select:\n";
  EXPECT_EQ(company.play("today 06082026\nopen TIMETICKET\nenter OMAR | 06012026 | 06142026\n"
                         "enter 06012026 | | | | 8\ngo DT:2\nenter 06032026 | | | | 8\n" +
                         kept + raised + found +
                         "go DT:3\nenter 06022026 | | | | 8\nexpect RT:3 = 19.25\n"
                         "go DT:4\nenter 06082026 | | | | 8\nexpect RT:4 = 29.00\n" +
                         kept + "today 06152026\n" + found +
                         "go DT:5\nenter 06102026 | | | | 8\nexpect RT:5 = 29.00\n"),
            "");
}

// A rate or wage code that was a mistake is emptied, not replaced: what would have been there comes back.
TEST_F(time_ticket, pays_as_usual_again_when_what_was_typed_for_it_is_emptied) {
  const auto emptied = [](const std::string& field) {
    return "go " + field + "\npress Home Delete x9\npress Enter\n";
  };
  const std::string days =
      " | 06012026 | 06142026\nenter 06012026 | | | | 8\ngo DT:2\n"
      "enter 06022026 | | | | 10\n";
  EXPECT_EQ(
      company.play("pass Overtime this | Y\n" + new_ticket + "enter JUNE" + days + "go RT:2\nenter 30.00\n" +
                   emptied("RT:2") + "expect RT:3 = 43.13\n" + "go CW:2\nenter SPRAY\nexpect RT:3 = 38.63\n" +
                   emptied("CW:2") + "expect RT:2 empty\nexpect RT:3 = 43.13\ngo CW:3\nenter SPRAY\n" +
                   emptied("CW:3") + "expect RT:3 = 43.13\n" + emptied("RT:3") + emptied("RT:1") +
                   "expect TW = 2,386.26\n" + kept),
      "");
  EXPECT_EQ(
      company.play("pass Overtime this | Y\n" + new_ticket + "enter WADE" + days +
                   "go RT:1\npress Home Delete x9\nenter 25.00\ngo DT:4\nenter 06032026 | | | | 8\n" +
                   "expect RT:4 = 25.00\n" + emptied("RT:1") + "expect RT:4 = 26.00\n" + emptied("RT:3") +
                   "expect TW = 702.00\ngo NM\npress Home Delete x9\nenter LUCY\n" + "expect TW = 540.00\n"),
      "");
  const std::string with_rates = new_ticket +
                                 "enter OMAR | 06012026 | 06142026\nenter 06012026 | | | | 8\n"
                                 "go RT:1\npress Home Delete x9\nenter 21.00\ngo DT:2\n"
                                 "enter 06022026 | | | | 8\ngo RT:2\npress Home Delete x9\n"
                                 "enter 11.00\ngo DT:3\nenter 06032026 | | | | 8\n";
  EXPECT_EQ(company.play(with_rates + "expect RT:3 = 11.00\n" + emptied("RT:2") + "expect TW = 504.00\n"),
            "");
}

// The clerk makes June's second day from the first. Then she takes a third one off again.
TEST_F(time_ticket, pays_a_salary_once_when_its_day_is_copied) {
  EXPECT_EQ(company.play("pass Overtime this | Y\n" + new_ticket +
                         "enter JUNE | 06012026 | 06142026\nenter 06012026 | | | | 8\ngo DT:1\n"
                         "press Ctrl+G\ngo DT:2\npress Home Delete x9\nenter 06022026\nexpect UN:2 = 8.00\n"
                         "expect RT:2 empty\nexpect CD:2 empty\nexpect TW = 2,300.00\n"
                         "go UN:2\npress Home Delete x9\nenter 10\nexpect TW = 2,386.26\n"
                         "go DT:1\npress Ctrl+G\ngo DT:1\npress Ctrl+Delete\nexpect RT:1 = 2,300.00\n"
                         "expect TW = 2,386.26\n" +
                         kept),
            "");
}

// June has a salary, too, and had 10 hours on the second day: 2 of them are paid beside it, as overtime.
TEST_F(time_ticket, pays_overtime_beside_a_salary_when_it_was_typed_under_a_wrong_name) {
  const auto typed = [](const std::string& name) {
    return "pass Overtime this | Y\n" + new_ticket + "enter " + name +
           " | 06012026 | 06142026\nenter 06012026 | | | | 8\ngo DT:2\nenter 06022026 | | | | 10\n";
  };
  EXPECT_EQ(company.play(typed("JUNE") + "go NM\npress Home Delete x9\nenter ELI\n"
                                         "expect RT:2 empty\nexpect UN:3 = 2.00\nexpect RT:3 = 39.38"),
            "");
  EXPECT_EQ(company.play(typed("ELI") + "expect RT:2 empty\nexpect UN:3 = 2.00\nexpect RT:3 = 39.38"), "");
}

// Eli has a salary: a long holiday earns him no overtime, whatever was typed first. Nor does Marco's, but a
// long day at work does.
TEST_F(time_ticket, pays_the_same_in_whichever_order_employee_hours_and_kind_are_typed) {
  const auto begun = [](const std::string& name) {
    return "pass Overtime this | Y\n" + new_ticket + "enter " + name + " | 06012026 | 06142026\ngo DT:1\n" +
           "enter 06012026\n";
  };
  const std::string hours = "go UN:1\nenter 11\n", holiday = "go CD:1\npress Home Delete x4\nenter 6\n";
  const std::string again = kept + newest;
  const auto is_now = [](const std::string& name) {
    return "go NM\npress Home Delete x9\nenter " + name + "\n";
  };
  const std::string of_eli = "expect TW empty\nexpect UN:2 empty\npress F6\n";
  EXPECT_EQ(company.play(begun("ELI") + hours + holiday + of_eli + begun("ELI") + holiday + hours + of_eli +
                         begun("MARCO") + hours + holiday + is_now("ELI") + of_eli),
            "");
  EXPECT_EQ(company.play(begun("ELI") + hours + is_now("MARCO") + again + "expect TW = 268.75\n" + holiday +
                         "expect TW = 236.50\nexpect UN:1 = 11.00\n"),
            "")
      << "his overtime is offered when the ticket is filed";
  EXPECT_EQ(company.play(begun("WADE") + "go UN:1\nenter 8\ngo DT:2\nenter 06012026\ngo CD:2\nenter 5\n" +
                         "go UN:2\nenter 4\nexpect CD:2 = 1\ngo UN:1\npress Home Delete x9\nenter 4\n" +
                         "expect CD:2 = 5\nexpect TW = 208.00\n"),
            "")
      << "it is his work that was overtime";
  EXPECT_EQ(company.play(begun("ELI") + "go CD:1\nenter 0\ngo UN:1\nenter 80\n" + is_now("GUS") +
                         "press F10\n" + told("A day has 24 hours")),
            "")
      << "the hours of his salary were those of the whole period";
}

// Wade worked 13 hours, and was sick for 6 more. These stay sick leave, and 11 hours of work are above the
// limits.
TEST_F(time_ticket, takes_overtime_from_work_and_never_from_leave_in_whichever_order_they_are_typed) {
  const auto begun = [](const std::string& name) {
    return "pass make O/T line | Y\n" + new_ticket + "enter " + name +
           " | 06012026 | 06142026\ngo DT:1\nenter 06012026\n";
  };
  const std::string hours =
      "expect UN:1 = 2.00\nexpect UN:2 = 4.00\nexpect UN:3 = 7.00\n"
      "expect CD:4 = 4\nexpect UN:4 = 6.00\nexpect UN:5 empty\n";
  const std::string work = "go UN:1\nenter 13\n", next = "go DT:4\nenter 06012026\n";
  EXPECT_EQ(company.play(begun("WADE") + work + next + "go CD:4\nenter 4\ngo UN:4\nenter 6\n" + hours +
                         "expect TW = 728.00\npress F6\n" + begun("WADE") +
                         "go CD:1\nenter 4\ngo UN:1\nenter 6\ngo DT:2\nenter 06012026\ngo UN:2\nenter 13\n"
                         "expect CD:1 = 4\nexpect UN:1 = 6.00\nexpect TW = 728.00\npress F6\n"),
            "");
  EXPECT_EQ(company.play(begun("WADE") + "go CD:1\nenter A\n" + work +
                         "go DT:2\nenter 06012026\ngo CD:2\nenter 4\ngo UN:2\nenter 6\n"
                         "go CD:1\npress Home Delete x4\npress Enter\n" +
                         kept + newest + hours + "expect TW = 728.00\n"),
            "")
      << "his work had been entered as piecework";
  EXPECT_EQ(company.play(begun("GUS") + work + next + "go UN:4\nenter 6\ngo CD:4\npress Home Delete x4\n" +
                         "enter 4\n" + kept + new_ticket + "enter GUS\n" + hours + "expect TW = 504.00\n"),
            "")
      << "his sick leave had been entered as work";
  EXPECT_EQ(company.play(begun("PETRA") + "go CD:1\nenter 4\n" + work +
                         "go CD:1\npress Home Delete x4\nenter 1\n" + kept + newest +
                         "expect UN:1 = 12.00\nexpect CD:1 = 1\nexpect UN:2 = 1.00\nexpect CD:2 = 2\n"),
            "")
      << "her overtime had been entered as sick leave";
  EXPECT_EQ(
      company.play(
          begun("LUCY") + "go GL:1\nenter 6010+FENCE\ngo UN:1\nenter 6\n" + "go DT:2\nenter 06012026\n" +
          "go CD:2\nenter 5\ngo UN:2\nenter 7\nclick Jobs\nexpect JCS:1 = 25.00\n" +
          "click Hours\ngo CD:4\npress Home Delete x4\npress Enter\n" + kept + new_ticket +
          "enter LUCY\nexpect UN:1 = 6.00\nexpect UN:2 = 2.00\nexpect UN:3 = 4.00\nexpect CD:4 = 2\n" +
          "click Jobs\nexpect JCS:1 = 150.00\n"),
      "")
      << "her work had been entered as vacation, and the fence bore its overtime";
}

TEST_F(time_ticket, keeps_a_typed_rate_and_charge_when_it_was_begun_under_a_wrong_name) {
  EXPECT_EQ(company.play(new_ticket + "enter ELI | 06012026 | 06142026\ngo DT:1\nenter 06012026 | +SHED\n" +
                         "go UN:1\nenter 8\ngo RT:1\nenter 10.58\nclick Jobs\ngo CA:1\nenter REPAIR\n" +
                         "go JAM:1\nenter 174.14\ngo NM\nenter GUS\nexpect TW = 84.64\n" +
                         "expect JAM:1 = 174.14\nclick Hours\ngo UN:1\nenter 7\nexpect JAM:1 = 174.14\n" +
                         "click Jobs\ngo CA:1\nenter REPAIR\nexpect JAM:1 = 174.14\n" + kept + newest +
                         "go UN:1\nenter 6\nexpect JAM:1 = 174.14\nclick Jobs\ngo JAM:1\nenter 450.00\n" +
                         "click Hours\ngo UN:1\nenter 5\nexpect JAM:1 = 375.00\n"),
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

// June's 30.00 took the place of her salary, which pays her second day, too. All of it was Gus's work.
TEST_F(time_ticket, pays_all_days_by_the_hour_at_a_rate_that_was_typed_over_the_salary_of_a_wrong_one) {
  const std::string first = "enter 06012026 | | | | 8\ngo RT:1\npress Home Delete x9\nenter 30.00\n";
  EXPECT_EQ(company.play(new_ticket + "enter JUNE | 06012026 | 06142026\n" + first +
                         R"(go DT:2
enter 06022026 | | | | 8
expect RT:2 empty
go NM
press Home Delete x9
enter GUS
go DT:3
enter 06032026 | | | | 8
expect TW = 720.00)"),
            "");
  EXPECT_EQ(company.play(new_ticket + "enter JUNE | 06012026 | 06142026\n" + first + kept + newest +
                         "go DT:2\nenter 06022026 | | | | 8\n" + kept + newest +
                         "go DT:3\nenter 06032026 | | | | 8\ngo NM\npress Home Delete x9\nenter LUCY\n"
                         "expect RT:1 = 30.00\nexpect RT:2 = 20.00\nexpect RT:3 = 20.00\n"
                         "go DT:4\nenter 06042026 | | | | 8\nexpect RT:4 = 20.00\n"),
            "")
      << "days that are added to a filed ticket have her own rate";
  EXPECT_EQ(company.play(new_ticket + "enter ELI | 06012026 | 06142026\n" + first +
                         "go DT:2\nenter 06022026 | | | | 8\ngo CD:2\nenter 6\n"
                         "go NM\npress Home Delete x9\nenter GUS\nexpect RT:1 = 30.00\nexpect RT:2 = 18.00\n"),
            "")
      << "a holiday has his own rate";
}

// Only the day was typed when Eli turned out to be Wade, whose repairs are billed.
TEST_F(time_ticket, bills_the_work_of_the_right_one_in_a_line_that_was_just_begun) {
  EXPECT_EQ(company.play(new_ticket + "enter ELI | 06012026 | 06142026\nenter 06012026\ngo NM\nenter WADE\n"
                                      "go GL:1\nenter 6010+SHED\ngo UN:1\nenter 3\nclick Jobs\n"
                                      "expect CA:1 = REPAIR\nexpect JAM:1 = 225.00\n"),
            "");
}

// Gus has no rate of his own. A wrong kind of work, or a wrong name, leaves nothing behind; what was typed as
// the job's cost stays.
TEST_F(time_ticket, pays_what_the_work_costs_to_whoever_has_no_rate) {
  const auto work = [](const std::string& number, const std::string& cost) {
    return "enter " + number + "\ngo NAME\nenter Work\ngo LABOR\ngo COST\nenter " + cost + "\npress F10\n";
  };
  const std::string gus =
      "open EMP\nenter GUS\nclick Pay\ngo RATE\npress Delete x9\npress Tab\ngo LINECODE\n"
      "enter DIG\npress F10\nclose\n";
  ASSERT_EQ(company.play(june + "open INVENTORY\n" + work("DIG", "20.00") + work("WELD", "25.00") +
                         "close\n" + gus + "open TIMETICKET\nenter GUS | 06012026 | 06142026\n" +
                         "enter 06012026 | +SHED | | | 8\nexpect TW = 160.00\nclick Jobs\ngo CA:1\n" +
                         "enter WELD\nexpect TW = 200.00\ngo CA:1\nenter RAKE\n" +
                         told("Category must have type of LABOR") +
                         "go CA:1\nenter DIG\nexpect TW = 160.00\n" + "go JCS:1\nenter 301.00\n" + kept),
            "");
  EXPECT_EQ(
      company.play(newest + "click Jobs\ngo CA:1\nenter WELD\nexpect TW = 200.00\ngo CA:1\n" +
                   "press Home Shift+End Delete Enter\nexpect CA:1 = DIG\ngo CA:1\nenter WELD\n" +
                   "go CA:1\nenter DIG\n" + "go NM\nenter WADE\nexpect TW = 208.00\nexpect CA:1 = DIG\n" +
                   "expect JCS:1 = 301.00\n" + kept),
      "");
  EXPECT_EQ(accounts(), (figures{{"1255", 301'00}, {"6010", -208'00}, {"6040", -93'00}}));
  // Eli has no usual work, and goes on with that of the day before.
  const std::string empty = "go CA:2\npress Home Shift+End Delete Enter\n";
  EXPECT_EQ(company.play(new_ticket + "enter ELI | 06012026 | 06142026\nenter 06012026 | +SHED | | | 8\n" +
                         "click Jobs\ngo CA:1\nenter DIG\nclick Hours\ngo DT:2\n" +
                         "enter 06022026 | +SHED | | | 8\nclick Jobs\ngo CA:2\nenter WELD\n" + empty +
                         "expect CA:2 = DIG\n" + empty + "expect CA:2 empty\n"),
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
                         told("Overtime this date", "Y") +
                         "click Jobs\nexpect JCS:1 = 260.00\nexpect JCS:2 = 91.00\n"),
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

TEST_F(time_ticket, bills_overtime_as_usual_beside_what_was_typed_for_regular_hours) {
  const std::string again = "click Hours\ngo UN:1\npress Home Delete x9\nenter ";
  EXPECT_EQ(
      company.play("pass make O/T line | Y\n" + new_ticket + "enter WADE | 06012026 | 06142026\n" +
                   "enter 06012026 | 6010+SHED | | | 11\nclick Jobs\nexpect JAM:2 = 225.00\n" +
                   "go JAM:1\nenter 500.00\n" + again + "9\nclick Jobs\nexpect JAM:1 = 500.00\n" +
                   "expect JAM:2 = 75.00\n" + again + "8\nclick Jobs\nexpect JAM:1 = 500.00\n" +
                   "expect JAM:2 empty\n" + again + "6\n" +
                   "go DT:2\nenter 06022026 | 6010+SHED | | | 7\ngo DT:1\npress Ctrl+B\n" +
                   "enter 06032026 | 6010+SHED | | | 5\ngo DT:1\npress Ctrl+Delete\n" + again +
                   "14\nclick Jobs\nexpect JAM:1 = 500.00\nexpect JAM:2 = 300.00\nexpect JAM:3 = 150.00\n"),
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

// Wade's hours cost a job 2.00 more than he gets, and are billed at 75.00: a crate of apples isn't.
TEST_F(time_ticket, pays_the_pieces_of_a_day_in_a_row) {
  const std::string next = "press Enter\n";
  EXPECT_EQ(
      company.play("open EMP\nenter WADE\nclick Pay\ngo BURDEN\nenter +2.00\npress F10\n"
                   "expect CODE empty\nclose\n" +
                   new_ticket + "enter WADE | 06012026 | 06142026\nenter 06012026 | 6010+SHED\n" +
                   "go UN:1\nenter 55\n" + told("are these pieces", "Y") + "expect at RT:1\nenter 3.25\n" +
                   "go DT:2\n" + next + "enter | | | 120\nexpect at RT:2\ngo DT:3\n" + next +
                   "expect CD:3 = A\nenter | 8 | 12\npress Enter\nexpect RT:3 = 26.00\n" +
                   "go DT:3\npress Ctrl+B\nenter 06012026 | | | | 2\nexpect CD:3 = A\ngo RT:3\nenter 26\n" +
                   told("are these hours", "Y") + "expect CD:3 empty\n" +
                   "go DT:5\nenter 06022026 | | | | 8\nexpect RT:5 = 26.00\ngo DT:6\n" + next +
                   "go CD:6\nenter A\ngo UN:6\nenter 3\nexpect RT:6 = 26.00\npress F10\n" +
                   told("Piece-work without a rate pays nothing", "N") +
                   "expect at RT:2\nenter 2.00\npress F10\n" + told("A piece is paid like an hour", "N") +
                   "expect at RT:6\nenter 1.00\n" +
                   "expect TW = 785.75\nclick Jobs\nexpect JCS:1 = 178.75\nexpect JAM:1 empty\n" +
                   "expect JCS:5 = 224.00\nexpect JAM:5 = 600.00\n" + kept),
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

// Of a day's hours, 8 are regular, 4 overtime, and the others count double: 6 at first, then 5; and 1 of the
// 13 that stay without the holiday.
TEST_F(time_ticket, counts_a_day_anew_when_a_holiday_or_nothing_but_overtime_goes) {
  const std::string begun = "pass make O/T line | Y\n" + new_ticket +
                            "enter WADE | 06012026 | 06142026\ngo DT:1\nenter 06012026\n",
                    next = "enter 06012026\n";
  EXPECT_EQ(company.play(begun + "go UN:1\nenter 9\ngo DT:3\n" + next + "go UN:3\nenter 9\n" +
                         "expect TW = 676.00\ngo UN:1\npress Home Delete x9\nenter 8\nexpect TW = 624.00\n"),
            "");
  EXPECT_EQ(company.play(begun + "go UN:1\nenter 2\ngo DT:2\n" + next +
                         "go CD:2\nenter 6\ngo UN:2\nenter 9\n" + "go DT:3\n" + next + "go UN:3\nenter 11\n" +
                         kept + newest + "go UN:2\npress Ctrl+Delete\n" + "expect TW = 416.00\n"),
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
  EXPECT_EQ(company.play("pass make O/T line | Y\n" + new_ticket + "enter MARCO | 06012026 | 06142026\n" +
                         "enter 06012026 | 6010+SHED | | | 10\nclick Jobs\ngo JAM:1\nenter 400.00\n" +
                         "go JAM:2\nenter 100.00\nclick Hours\ngo UN:1\npress Home Delete x9\nenter 9\n" +
                         "expect UN:2 = 1.00\nclick Jobs\nexpect JAM:1 = 444.45\nexpect JAM:2 = 55.55\n" +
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

// Eli is paid 35.00 an hour beside his salary. His second day was called a salary by mistake.
TEST_F(time_ticket, pays_an_hour_by_its_rate_again_that_was_called_a_second_salary) {
  EXPECT_EQ(
      company.play("open EMP\nenter ELI\nclick Pay\ngo RATE\nenter 35.00\npress F10\nexpect CODE empty\n" +
                   new_ticket + "enter ELI | 06012026 | 06142026\nenter 06012026 | | | | 8\n" +
                   "enter 06022026 | | | | 8\nexpect TW = 2,380.00\ngo CD:2\nenter 0\ngo CD:2\n" +
                   "press Delete\npress Enter\nexpect RT:2 = 35.00\nexpect TW = 2,380.00\n"),
      "");
}

// Wade has none. The last two of his ten hours stay overtime at 39.00.
TEST_F(time_ticket, pays_overtime_as_before_when_it_was_called_a_salary_by_mistake) {
  EXPECT_EQ(company.play("pass Overtime this | Y\n" + new_ticket + "enter WADE | 06012026 | 06142026\n" +
                         "enter 06012026 | | | | 10\ngo CD:2\npress Delete\nenter 0\ngo CD:2\n" +
                         "press Delete\nenter 1\nexpect RT:2 = 39.00\nexpect TW = 286.00\n" +
                         "go NM\npress Home Delete x9\nenter JUNE\ngo CD:1\npress Delete\nenter 0\n" +
                         "expect RT:1 = 2,300.00\n"),
            "");
}

// Wade's ten hours were no pieces: they are billed at 75.00 each.
TEST_F(time_ticket, bills_a_long_day_by_its_hours_when_they_were_called_pieces_by_mistake) {
  EXPECT_EQ(company.play("pass Overtime this | Y\n" + new_ticket + "enter WADE | 06012026 | 06142026\n" +
                         "enter 06012026 | 6010+SHED | | | 10\ngo CD:1\nenter A\ngo CD:1\npress Delete\n" +
                         "press Enter\nclick Jobs\nexpect JAM:1 = 750.00\n"),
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
enter RAKE
)" + told("Category must have type of LABOR") +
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

// At which rate a time ticket pays, and whose salary it bears.
#include "payroll/paycheck.h"
#include "tables/emp.h"
#include "time_ticket.h"

namespace {

// Two hours of other work pay Eli 24.00 each, beside his salary of 2,100.00. The clerk calls them a salary,
// is sure of it until payday, and then puts it right.
TEST_F(time_ticket, keeps_a_rate_that_was_typed_over_a_salary_for_whatever_the_line_is_called_then) {
  ASSERT_EQ(company.play(new_ticket + "enter ELI | 06012026 | 06142026\nenter 06012026 | 6010 | | | 2\n" +
                         "go RT:1\nenter 24.00\n" + told("are these hours", "N") +
                         "go CD:1\nenter 9\nexpect RT:1 = 24.00\ngo CD:1\nenter 0\n" + kept +
                         "open PY\nenter ELI\nexpect GW = 24.00\npress F10\nexpect @ = Add:\n"),
            "");
  EXPECT_EQ(company.play(newest + "go CD:1\nenter 9\nexpect TW = 48.00\npress F10\n" +
                         told("You MUST refile the paycheck") + "expect @ = Add:\n" + june +
                         "open PY\npress F2\n" + told("gross pay has changed") + "press F10\n" + recomputed +
                         "expect RT:1 = 2,100.00\nexpect GW = 2,148.00\npress F10\nexpect @ = Add:\n"),
            "");
  EXPECT_EQ(company.check(), "");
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
  // Four hours more are paid. That rate isn't for the days behind them.
  EXPECT_EQ(company.play(new_ticket + "enter DANA" + period +
                         "\nenter 06012026 | | | | 8\nenter 06022026 | | | | 4\ngo RT:2\nenter 28.50\n"
                         "go DT:3\nenter 06032026 | | | | 8\ngo CD:3\nenter 6\nexpect RT:3 empty\n"
                         "go DT:4\nenter 06042026\ngo CD:4\nenter 4\ngo UN:4\nenter 8\n"
                         "expect RT:4 empty\nexpect TW = 2,564.00\n"),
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

// Dana's first day got the rate of an hour, and was called vacation: both were mistakes, or only the second.
// Days that were typed below the rate had it, too.
TEST_F(time_ticket, pays_a_first_day_as_before_that_got_a_wrong_rate_and_a_wrong_kind) {
  const std::string first = new_ticket + "enter DANA | 06012026 | 06142026\nenter 06012026 | | | | 8\n",
                    others = "go DT:2\nenter 06022026 | | | | 8\ngo DT:3\nenter 06032026 | | | | 8\n",
                    rate = "go RT:1\npress Home Shift+End\nenter 30.00\n" + told("are these hours", "Y"),
                    away = "go CD:1\nenter 5\n", at_work = "go CD:1\npress Home Shift+End Delete Enter\n",
                    no_rate = "go RT:1\npress Home Shift+End Delete Enter\n",
                    salaried = "expect RT:1 = 2,450.00\nexpect RT:2 empty\nexpect TW = 2,450.00\npress F6\n";
  EXPECT_EQ(company.play(first + others + rate + away + at_work + "expect TW = 2,690.00\n" + no_rate +
                         salaried + first + others + rate + away + no_rate + at_work + salaried + first +
                         rate + others + away + at_work + "expect TW = 720.00\n" + no_rate + salaried),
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
                   "expect TW = 206.00\ngo DT:2\npress Enter\ngo UN:2\nenter 8\nexpect RT:2 = 2,100.00\n"
                   "go CW:1\npress Home Delete x9 Enter\nexpect RT:1 = 2,100.00\nexpect TW = 2,100.00\n"
                   "press F6\nenter WADE\ngo DT:1\npress Enter\ngo UN:1\nenter 8\ngo CW:1\nenter LOADER\n"
                   "go CW:1\npress Home Delete x9 Enter\nexpect DS:1 = Shop labor\n"
                   "go RT:1\npress Home Shift+End\nenter 30.00\ngo CW:1\nenter LOADER\nexpect RT:1 = 22.50\n"
                   "go CW:1\npress Home Delete x9 Enter\nexpect RT:1 = 30.00\n"
                   "go CW:1\nenter LOADER\ngo RT:1\npress Home Shift+End\nenter 24.00\ngo DS:1\n"
                   "press Home Shift+End\nenter Night\ngo CW:1\npress Home Shift+End\nenter SPRAY\n"
                   "expect RT:1 = 24.00\nexpect DS:1 = Night\ngo DS:1\npress Home Shift+End Delete Enter\n"
                   "expect DS:1 = Applying sprays\n"
                   "press F6\nenter WADE\ngo DT:1\npress Enter\ngo UN:1\nenter 8\ngo CW:1\nenter LOADER\n"
                   "go CW:1\npress Home Shift+End\nenter SPRAY\nexpect RT:1 = 25.75\n"),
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

// 16.00 are typed for the first day. The second one turns out to be no sick leave, or to be overtime. A
// vacation that is paid so, too, was a holiday.
TEST_F(time_ticket, pays_a_typed_rate_behind_it_whatever_kind_of_hours_was_typed_first) {
  const std::string second = new_ticket +
                             "enter MARCO | 06012026 | 06142026\nenter 06012026 | | | | 8\ngo RT:1\n" +
                             "press Home Delete x9\nenter 16.00\ngo DT:2\nenter 06022026\ngo CD:2\n";
  EXPECT_EQ(company.play(second + "enter 4\ngo UN:2\nenter 8\nexpect RT:2 = 21.50\ngo CD:2\n"
                                  "press Home Delete x4\npress Enter\nexpect RT:2 = 16.00\n"
                                  "go CD:2\nenter 5\nexpect RT:2 = 21.50\n"
                                  "go RT:2\nenter 16.00\ngo CD:2\nenter 6\nexpect RT:2 = 16.00"),
            "");
  EXPECT_EQ(company.play(second + "enter 1\ngo UN:2\nenter 8\nexpect RT:2 = 24.00"), "");
}

// Nobody has typed the rates of these days. One that is emptied after a raise is that day's alone.
TEST_F(time_ticket, pays_the_other_days_as_before_a_raise_when_the_rate_of_one_is_emptied) {
  EXPECT_EQ(company.play(new_ticket +
                         "enter OMAR | 06012026 | 06142026\nenter 06012026 | | | | 8\n"
                         "go DT:2\nenter 06022026 | | | | 8\n"
                         "go DT:3\nenter 06032026 | | | | 8\ngo CD:3\nenter 4\n" +
                         kept +
                         "open EMP\nenter OMAR\nclick Pay\ngo RATE\npress Home Shift+End\nenter 29.00\n"
                         "press F10\n" +
                         told("open time ticket still pays 19.25") + "expect CODE empty\nclose\n" + newest +
                         "go RT:1\npress Home Delete x9\npress Enter\n"
                         "expect RT:1 = 29.00\nexpect RT:2 = 19.25\n"),
            "");
  // The former rate was a mistake, and he was sick on the third day.
  EXPECT_EQ(company.play(newest + "go RT:1\npress Home Shift+End\nenter 29.00\nexpect RT:2 = 29.00\n"
                                  "expect RT:3 = 29.00\n"),
            "");
}

TEST_F(time_ticket, charges_jobs_what_the_hours_of_a_salary_come_to_that_is_put_right) {
  EXPECT_EQ(company.play(new_ticket +
                         "enter DANA | 06012026 | 06142026\nenter 06012026 | | | | 8\n"
                         "go DT:2\nenter 06022026 | 6010+SHED | | | 8\nclick Jobs\nexpect JCS:2 = 306.25\n" +
                         kept +
                         "open EMP\nenter DANA\nclick Pay\ngo SALARY\npress Home Shift+End\nenter 4000.00\n"
                         "press F10\n" +
                         told("open time ticket still pays") + "expect CODE empty\nclose\n" + newest +
                         "go RT:1\npress Home Shift+End\nenter 4000.00\nclick Jobs\nexpect JCS:2 = 500.00\n"),
            "");
}

// The second was forgotten, and the third had a wage code by mistake. Later days of a period that goes on are
// paid at the new rate.
TEST_F(time_ticket, pays_a_day_that_is_added_or_put_right_after_a_raise_as_it_was_paid_then) {
  const std::string raised =
                        "open EMP\nenter OMAR\nclick Pay\ngo RATE\npress Home Shift+End\nenter 29.00\n"
                        "press F10\n" +
                        told("open time ticket still pays") + "expect CODE empty\nclose\n",
                    found = "open TIMETICKET\npress F2\nexpect @ = Select:\n";
  EXPECT_EQ(company.play("today 06082026\nopen TIMETICKET\nenter OMAR | 06012026 | 06142026\n"
                         "enter 06012026 | | | | 8\ngo DT:2\nenter 06032026 | | | | 8\n"
                         "go CW:2\nenter SPRAY\n" +
                         kept + raised + found +
                         "go CW:2\npress Home Shift+End Delete Enter\nexpect RT:2 = 19.25\n" +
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
  EXPECT_EQ(company.play(new_ticket + "enter ELI | 06012026 | 06142026\nenter 06012026 | | | | 8\ngo RT:1\n" +
                         "press Home Shift+End\nenter 17.00\n" + told("are these hours", "Y") +
                         "go DT:2\nenter 06022026 | | | | 8\n" + kept + newest + "expect TW = 272.00\n" +
                         emptied("RT:1") + "expect TW = 2,100.00\n"),
            "");
  EXPECT_EQ(company.play(
                new_ticket + "enter WADE | 06012026 | 06142026\nenter 06012026 | | | | 8\ngo RT:1\n" +
                "press Home Shift+End\nenter 30.00\ngo CW:1\nenter LOADER\ngo DT:2\n" +
                "enter 06022026 | | | | 8\nexpect TW = 388.00\n" + emptied("CW:1") + "expect TW = 480.00\n"),
            "");
  const std::string with_rates = new_ticket +
                                 "enter OMAR | 06012026 | 06142026\nenter 06012026 | | | | 8\n"
                                 "go RT:1\npress Home Delete x9\nenter 21.00\ngo DT:2\n"
                                 "enter 06022026 | | | | 8\ngo RT:2\npress Home Delete x9\n"
                                 "enter 11.00\ngo DT:3\nenter 06032026 | | | | 8\n";
  EXPECT_EQ(company.play(with_rates + "expect RT:3 = 11.00\n" + emptied("RT:2") + "expect TW = 504.00\n"),
            "");
  // SPRAY pays Marco 25.75. The 40.00 were for the second day, and an hour at 18.00 is no overtime.
  EXPECT_EQ(company.play(new_ticket + "enter MARCO" + days + told("Overtime this date", "N") +
                         "go RT:1\nenter 40.00\ngo RT:2\nenter 40.00\n" + emptied("RT:1") +
                         "expect RT:1 = 21.50\nexpect RT:2 = 40.00\ngo CW:1\nenter SPRAY\n" +
                         "go RT:1\nenter 30.00\n" + emptied("RT:1") + "expect RT:1 = 25.75\n" +
                         "go CD:2\nenter 1\ngo RT:2\nenter 18.00\n" + emptied("CD:2") +
                         "expect RT:2 = 18.00\ngo CD:2\nenter 1\nexpect RT:2 = 18.00\n"),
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

TEST_F(time_ticket, keeps_a_typed_rate_and_charge_when_it_was_begun_under_a_wrong_name) {
  EXPECT_EQ(company.play(new_ticket + "enter ELI | 06012026 | 06142026\ngo DT:1\nenter 06012026 | +SHED\n" +
                         "go UN:1\nenter 8\ngo RT:1\nenter 10.58\n" + told("are these hours", "Y") +
                         "click Jobs\ngo CA:1\nenter REPAIR\n" +
                         "go JAM:1\nenter 174.14\ngo NM\nenter GUS\nexpect TW = 84.64\n" +
                         "expect JAM:1 = 174.14\nclick Hours\ngo UN:1\nenter 7\nexpect JAM:1 = 174.14\n" +
                         "click Jobs\ngo CA:1\nenter REPAIR\nexpect JAM:1 = 174.14\n" + kept + newest +
                         "go UN:1\nenter 6\nexpect JAM:1 = 174.14\nclick Jobs\ngo JAM:1\nenter 450.00\n" +
                         "click Hours\ngo UN:1\nenter 5\nexpect JAM:1 = 375.00\n"),
            "");
}

// June's 30.00 took the place of her salary, which pays her second day, too. All of it was Gus's work.
TEST_F(time_ticket, pays_all_days_by_the_hour_at_a_rate_that_was_typed_over_the_salary_of_a_wrong_one) {
  const std::string first =
      "enter 06012026 | | | | 8\ngo RT:1\npress Home Delete x9\nenter 30.00\n" + told("are these hours", "Y");
  EXPECT_EQ(company.play(new_ticket + "enter JUNE | 06012026 | 06142026\n" + first +
                         R"(go DT:2
enter 06022026 | | | | 8
expect RT:2 = 30.00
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
  EXPECT_EQ(
      company.play(new_ticket + "enter ELI | 06012026 | 06142026\n" + first +
                   "go DT:2\nenter 06022026 | | | | 8\ngo CD:2\nenter 6\n"
                   "go NM\npress Home Delete x9\nenter GUS\nexpect RT:1 = 30.00\nexpect RT:2 = 18.00\n"),
      "")
      << "a holiday has his own rate";
  EXPECT_EQ(company.play(new_ticket + "enter ELI | 06012026 | 06142026\nenter 06012026 | | | | 8\ngo RT:1\n" +
                         "press Home Shift+End\nenter 2000.00\ngo NM\npress Home Delete x9\nenter GUS\n" +
                         "expect TW = 144.00\n"),
            "")
      << "another salary isn't for whoever has none";
}

// Monday was no sick day, so it bears Dana's salary. The 30.00 that was typed over that on Tuesday is for
// Tuesday's hours. Nor was Marco's second day a holiday: his 22.50 holds for the third one, too.
TEST_F(time_ticket, keeps_a_typed_rate_for_hours_at_work_when_a_day_was_called_otherwise_by_mistake) {
  const std::string begun = " | 06012026 | 06142026\ngo DT:1\nenter 06012026\ngo UN:1\nenter 8\n",
                    second = "go DT:2\nenter 06022026\ngo UN:2\nenter 8\n",
                    rate = "go RT:2\npress Home Shift+End\nenter ";
  const auto kind = [](const char* line, const char* letter) {
    return std::string("go CD:") + line + "\npress Home Shift+End Delete\nenter " + letter + "\n";
  };
  EXPECT_EQ(company.play(new_ticket + "enter DANA" + begun + kind("1", "5") + second + rate + "30.00\n" +
                         told("are these hours", "Y") + "expect TW = 240.00\n" + kind("1", "") +
                         "expect TW = 2,690.00\n"),
            "");
  EXPECT_EQ(company.play(new_ticket + "enter MARCO" + begun + second + kind("2", "6") + rate + "22.50\n" +
                         "go DT:3\nenter 06032026\ngo UN:3\nenter 8\nexpect RT:3 = 21.50\n" + kind("2", "") +
                         "expect RT:3 = 22.50\n" + kind("2", "6") + "expect RT:3 = 21.50\n"),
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
  EXPECT_EQ(company.play(new_ticket + "enter ELI | 06012026 | 06142026\nenter 06012026 | +SHED | | | 8\n" +
                         "click Jobs\ngo CA:1\nenter DIG\nclick Hours\ngo DT:2\n" +
                         "enter 06022026 | | | | 8\ngo DT:3\nenter 06032026 | | | | 8\nclick Jobs\n" +
                         "go CA:2\nenter WELD\nexpect CA:3 = DIG\ngo CA:1\nenter REPAIR\n" +
                         "expect CA:2 = WELD\nexpect CA:3 = REPAIR\n" + kept + newest +
                         "click Jobs\ngo CA:1\nenter DIG\nexpect CA:2 = WELD\nexpect CA:3 = DIG\n"),
            "")
      << "also behind a day of other work, and once it is filed";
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

// Eli is paid 35.00 an hour beside his salary. His second day was called a salary by mistake.
TEST_F(time_ticket, pays_an_hour_by_its_rate_again_that_was_called_a_second_salary) {
  EXPECT_EQ(
      company.play("open EMP\nenter ELI\nclick Pay\ngo RATE\nenter 35.00\npress F10\nexpect CODE empty\n" +
                   new_ticket + "enter ELI | 06012026 | 06142026\nenter 06012026 | | | | 8\n" +
                   "enter 06022026 | | | | 8\nexpect TW = 2,380.00\ngo CD:2\nenter 0\ngo CD:2\n" +
                   "press Delete\npress Enter\nexpect RT:2 = 35.00\nexpect TW = 2,380.00\n"),
      "");
}

// The night shift has no rate of its own. Petra's SPRAY has one, and her 30.00 are for the days behind.
TEST_F(time_ticket, pays_each_day_by_the_rate_of_its_employee_or_the_one_that_was_typed_above) {
  const std::string first = " | 06012026 | 06142026\nenter 06012026 | | | | 8\n",
                    second = "go DT:2\nenter 06022026 | | | | 8\n", days = first + second,
                    again = "\npress Home Shift+End\nenter ";
  ASSERT_EQ(company.play("open EMP\nenter TESS\nclick Wage codes\ngo WAGECODE:1\nenter NIGHT | Night shift\n"
                         "press F10\nexpect CODE empty\n"),
            "");
  EXPECT_EQ(company.play(new_ticket + "enter TESS" + days + "go CW:2\nenter NIGHT\ngo NM" + again +
                         "WADE\nexpect RT:2 = 26.00\n"),
            "");
  EXPECT_EQ(company.play(new_ticket + "enter TESS" + first + "go RT:1" + again + "3.00\n" + second +
                         "go CW:2\nenter NIGHT\nexpect RT:2 = 3.00\ngo RT:1" + again +
                         "30.00\nexpect RT:2 = 30.00\n"),
            "");
  EXPECT_EQ(company.play(new_ticket + "enter PETRA" + days + "go CW:1\nenter SPRAY\ngo RT:2" + again +
                         "30.00\ngo CW:1\npress Home Shift+End Delete Enter\nexpect RT:1 = 17.75\n" +
                         "go DT:3\nenter 06032026 | | | | 8\nexpect RT:3 = 30.00\n"),
            "");
}

// Eli is paid by the hour this time. The wage code of his first day, or what that was called, was a mistake,
// and is emptied when the second one stands there.
TEST_F(time_ticket, pays_the_days_behind_a_mistake_by_the_rate_that_was_typed_above) {
  for (const std::string mistake : {"CW:1\nenter SPRAY\n", "CD:1\nenter 4\n"})
    EXPECT_EQ(
        company.play(new_ticket +
                     "enter ELI | 06012026 | 06142026\nenter 06012026 | | | | 6\ngo RT:1\n"
                     "press Home Shift+End\nenter 30.00\n" +
                     told("rate of an hour", "Y") + "go " + mistake +
                     "go DT:2\nenter 06022026 | | | | 8\nexpect RT:2 = 2,100.00\ngo " + mistake.substr(0, 5) +
                     "press Home Shift+End Delete Enter\n" + "expect RT:2 = 30.00\nexpect TW = 420.00\n"),
        "")
        << mistake;
}
}

// The overtime of time tickets, whatever is put right about their days.
#include "tables/timeticket.h"
#include "time_ticket.h"

namespace {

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

// Eli's first day was a mistake, and so were Petra's twelve hours, four of them overtime: the six that were
// typed as such are left to her. Wade's five hours stood there twice.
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
                         "press Ctrl+Delete\nexpect CD:1 = 1\nexpect TW = 159.78\n" +
                         kept +
                         "enter WADE | 06012026 | 06142026\nenter 06012026 | | | | 5\n"
                         "enter 06012026 | | | | 5\nexpect TW = 286.00\ngo UN:2\npress Ctrl+Delete\n"
                         "expect UN:2 empty\nexpect TW = 130.00\ngo UN:1\npress Home Delete x9\nenter 10\n"
                         "go UN:1\npress Ctrl+G\nexpect UN:3 = 2.00\ngo UN:2\npress Ctrl+Delete\n"
                         "expect UN:1 = 8.00\nexpect UN:2 = 2.00\nexpect TW = 286.00\n" +
                         kept),
            "");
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

// June's salary pays for her second day, but for its overtime. At 30.00 an hour that is paid at 45.00.
TEST_F(time_ticket, pays_overtime_by_a_rate_that_is_typed_over_a_salaried_day) {
  EXPECT_EQ(company.play("pass Overtime this | Y\n" + new_ticket +
                         "enter JUNE | 06012026 | 06142026\nenter 06012026 | | | | 8\n"
                         "go DT:2\nenter 06022026 | | | | 10\nexpect RT:3 = 43.13\n"
                         "go RT:2\nenter 30.00\nexpect RT:3 = 45.00\n"
                         "go NM\npress Home Delete x9\nenter WADE\nexpect RT:3 = 45.00\n"),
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

}

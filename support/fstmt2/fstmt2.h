// What goes around a statement: the forms that every company begins with, and the days, companies and centres
// for which one is printed (fstmt1/fstmt1.h builds it).
#pragma once
#include <string>
#include "mem_block.h"

// Balance sheet, income statement, trial balance. Only a company without any form gets them.
bool add_standard_forms(int database);
// The user chooses one of those that begin with what he has typed, if there are several. 0: none.
mlDMA pick_form(std::string typed = "");

// The days of a form's columns when the statement's last day is this one: of the month (M), of the year as it
// is set in the System Defaults (Y, or nothing), or of the same a year earlier (LM, LY). Q1 to Q4 and M1 to
// M12 are the quarters and months of that year, up to the last day.
struct column_days {
  std::uint16_t first, last;
};
column_days days_of_period(const char* period, std::uint16_t last, std::uint16_t year_end);
std::uint16_t first_of_year(std::uint16_t day);             // of the one that this day is in
std::uint16_t months_later(std::uint16_t day, int months);  // the 31st may become the 30th

// Begins a statement of this form as of this day, with the days of its columns. `centres` is a selection;
// empty: as the form says.
void ask_statement(std::uint64_t form, std::uint16_t last_day, const std::string& centres);

// What is planned for an account, or one of its centres ("6010.10"), month by month from that day on. In
// whole dollars, credits below 0. One amount stands for all months.
bool put_budget(const std::string& name, const std::string& account, const std::vector<std::string>& months,
                std::uint16_t first_day);

void statement_done();  // told when a statement's storage was released; nothing hangs on it

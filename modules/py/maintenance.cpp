// "Payroll Maintenance": the employees' totals of a year, made anew from its checks. Each year begins with
// it.
#include "alerts/alerts.h"
#include "bookkit/bookkit.h"
#include "keyin/keyin.h"
#include "py.h"
#include "rightskit/rightskit.h"
#include "screen/screen.h"

int start_maintenance() {
  PWS* task = current_pws();
  if (!user_has_module(area::payroll) || !user_has_right(area::payroll, right_to::paychecks, may::refile)) {
    return popscreen();
  }
  char date[12] = "";
  labelled("YEAR").put(date_day_to_mmddyyyy(today(), date) + 4);
  const int year = payroll_year(task->task_database);
  labelled("NOW").put(year ? std::to_string(year) : "none yet");
  return 0;
}

// Nobody is paid by the limits of the year before any more: what they have left open would stay so.
static void tell_open_taxes(int db, int year) {
  const std::string taxes = taxes_open_after(db, year);
  if (taxes.empty()) return;
  const std::string told = "By the limits of " + std::to_string(year) + ", taxes are still open:\r" + taxes +
                           "Let the amounts of these paychecks be recomputed, and file them.";
  show_alert(alert::plain, told.c_str());
}

int repost_totals() {
  constexpr int first = 1980, last = 2078;
  const int db = current_pws()->task_database;
  const int year = static_cast<int>(labelled("YEAR").number());
  if (year < first || year > last) {
    show_alert(alert::plain, "Enter the year with four digits.");
    labelled("YEAR").go();
    return 0;
  }
  if (!repost_payroll(db, year)) {
    show_alert(alert::refusal, "Nothing was changed.");
    return 0;
  }
  labelled("NOW").put(std::to_string(year));
  show_alert(alert::plain, ("Employee YTD totals are those of " + std::to_string(year) + " now.").c_str());
  tell_open_taxes(db, year - 1);
  return popscreen();
}

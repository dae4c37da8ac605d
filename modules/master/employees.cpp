#include "employees.h"

#include "alerts/alerts.h"
#include "dataset/dataset.h"
#include "get/common.h"
#include "modules/cards/cards.h"
#include "modules/document/fields.h"
#include "payroll/paycheck.h"
#include "record/record.h"
#include "screen/screen.h"
#include "slotio/slotio.h"
#include "tables/defaults.h"
#include "textops/textops.h"
#include "wagelevy/wagelevy.h"

namespace {

std::string in_dollars(amount cents) { return get::trimmed(get::pictured("#,###,###^##", cents)); }

struct doubt {
  const char* label = "";
  std::string question = "";  // "": there is none
  int line = 1;
};

std::string cell(card& c, const char* label, std::size_t line) {
  return line < c[label].size() ? c[label][line] : "";
}

std::string name_of(card& now, std::size_t line) {
  const std::string name = cell(now, "DEDNAME", line);
  return name.empty() ? "this deduction" : name;
}

// What a line has taken counts for its limit also when it is given to another deduction: below that it would
// take nothing. The new name may only be a better one.
doubt about_reached_limit(card& before, card& now, std::size_t line) {
  const std::string name = cell(now, "DEDNAME", line), type = cell(now, "DEDTYPE", line);
  const amount limit = text_to_int64(cell(now, "DEDLIMIT", line).c_str()),
               taken = text_to_int64(cell(before, "DEDTAKEN", line).c_str());
  const bool is_leave = type == "V" || type == "S";
  if (name.empty() || name == cell(before, "DEDNAME", line) || is_leave || !limit || limit > taken) return {};
  return {"DEDLIMIT", in_dollars(taken) + " were taken on this line before, and count. With " +
                          in_dollars(limit) + " to come\rthe limit is " + in_dollars(taken + limit)};
}

// Nothing under "Free of" stands for all taxes. Of a 401(k), Social Security would go unpaid for months.
doubt about_taxes(card& before, card& now, std::size_t line) {
  const auto is_free = [&](card& c) {
    return cell(c, "DEDTYPE", line) == "B" && cell(c, "DEDFLAGS", line).empty();
  };
  if (!is_free(now) || is_free(before)) return {};
  return {"DEDFLAGS", "With nothing under Free of, " + name_of(now, line) +
                          "\ris free of all taxes, also of Social Security"};
}

// What is owed once is mostly taken after taxes: in January it would be taken once more.
doubt about_next_year(card& before, card& now, std::size_t line) {
  const auto begins_anew = [&](card& c) {
    return cell(c, "DEDTYPE", line) == "A" && !cell(c, "DEDLIMIT", line).empty() &&
           cell(c, "DEDGOOD", line).empty();
  };
  if (!begins_anew(now) || begins_anew(before)) return {};
  return {"DEDGOOD",
          "Up to its limit, " + name_of(now, line) + " is taken again each year.\rFor a loan, tick For good"};
}

// Whoever wants 25.00 more to be withheld, and forgets the plus, would pay 25.00 and no more.
doubt about_adjustment(card& before, card& now, const char* label) {
  const std::string typed = cell(now, label, 0);
  const bool is_amount =
      typed.find_first_not_of("0123456789.") == typed.npos && typed.find_first_of("123456789") != typed.npos;
  if (!is_amount || typed == cell(before, label, 0)) return {};
  return {label, typed + " will always be withheld, whatever the wages are.\rTo withhold " + typed +
                     " more than usual, type +" + typed};
}

// A mistyped one would only be told on pay day.
doubt about_state(card& before, card& now) {
  const std::string state = cell(now, "TAXSTATE", 0);
  if (state.empty() || state == cell(before, "TAXSTATE", 0) ||
      std::ranges::count(tax_table_codes(current_database()), state))
    return {};
  return {"TAXSTATE", "There is no payroll tax table for " + state + " yet. Without one he can't be paid"};
}

std::vector<doubt> doubts_about(card& before, card& now) {
  std::vector<doubt> all;
  const auto add = [&](doubt d, std::size_t line = 0) {
    d.line = static_cast<int>(line) + 1;
    if (!d.question.empty()) all.push_back(std::move(d));
  };
  for (std::size_t line = 0; line < now["DEDTYPE"].size(); ++line)
    for (const auto about : {about_reached_limit, about_taxes, about_next_year})
      add(about(before, now, line), line);
  add(about_state(before, now));
  for (const char* label : {"FEDADJ", "STATEADJ", "LOCALADJ"}) add(about_adjustment(before, now, label));
  return all;
}

// Files the employee as a trial, which leaves nothing behind.
bool can_be_filed(const card& before, const card& now) {
  const int db = current_database();
  bool filed = false;
  all_or_nothing(db, [&] {
    filed = file_card(db, before, now).address != 0;
    return false;
  });
  return filed;
}

// Days that were worked before a raise are paid as they were filed. Where the former rate was a mistake, they
// are to be put right. "": there are none.
std::string about_former_rate(card& before, card& now, const std::vector<wage_line>& lines) {
  constexpr struct {
    const char* label;
    std::uint32_t kind;
    amount in_rate, in_cent;  // units of the field
  } pays[] = {{"RATE", 0, 1, price_units_in_cent}, {"SALARY", pay_kind::salary, price_units_in_cent, 1}};
  for (const auto& pay : pays) {
    const amount was = text_to_int64(cell(before, pay.label, 0).c_str()),
                 is = text_to_int64(cell(now, pay.label, 0).c_str());
    const auto has_former = [&](const wage_line& line) {  // also on a day that he was away
      return (line.kind & pay_kind::salary) == pay.kind && line.rate == was * pay.in_rate;
    };
    if (was && is && was != is && std::ranges::any_of(lines, has_former))
      return "The employee's open time ticket still pays " + in_dollars(was / pay.in_cent) +
             ".\rIf that was wrong, type " + in_dollars(is / pay.in_cent) +
             " there, on the first day that has it.";
  }
  return "";
}

// Likewise of his own wage codes.
std::string about_former_codes(card& before, card& now, const std::vector<wage_line>& lines) {
  for (std::size_t n = 0; n < now["WAGECODE"].size(); ++n) {
    const std::string code = cell(now, "WAGECODE", n), was = cell(before, "WAGERATE", n);
    const bool has_other = code == cell(before, "WAGECODE", n) && was != cell(now, "WAGERATE", n);
    const auto has_former = [&](const wage_line& line) {
      return line.wage_code == code && line.rate == text_to_int64(was.c_str());
    };
    if (has_other && !code.empty() && std::ranges::any_of(lines, has_former))
      return note_of_former_rate("The employee's open time ticket pays", code);
  }
  return "";
}

// Where his record names none, the company's.
std::string account_of_wages(card& c) {
  if (const std::string own = cell(c, "WAGES", 0); !own.empty()) return own;
  const record_ptr company(rcone(current_database(), defaults::record));
  const auto part = [&](int n) { return occ_value(company.get(), defaults::value::accounts, n); };
  return account_text({part(defaults::accounts::wages), {part(defaults::accounts::wages + 1)}});
}

// Likewise. Hours on jobs are charged to these, whatever the account.
std::string about_former_account(card& before, card& now, const std::vector<wage_line>& lines) {
  const std::string was = account_of_wages(before), is = account_of_wages(now);
  const auto has_former = [&](const wage_line& line) { return account_text(line.account) == was; };
  if (was == is || std::ranges::none_of(lines, has_former)) return "";
  return "The employee's open time ticket is still charged to " + was + ".\rIf that was wrong, type " + is +
         " there, on each of its days.";
}

// Likewise, of what its jobs were charged.
std::string about_former_charges(card& before, card& now, const std::vector<wage_line>& lines) {
  constexpr std::pair<const char*, const char*> charges[] = {{"BURDEN", "Job cost"}, {"CHARGE", "To bill"}};
  std::string columns;
  for (const auto& [label, column] : charges)
    if (cell(before, label, 0) != cell(now, label, 0))
      columns += (columns.empty() ? "" : " and ") + std::string(column);
  const auto is_for_job = [](const wage_line& line) { return line.account.job != 0; };
  if (columns.empty() || std::ranges::none_of(lines, is_for_job)) return "";
  return "Jobs are still charged as before for the employee's open time ticket.\rIf that was wrong, empty " +
         columns + " there, on each of its lines.";
}

bool is_meant(const doubt& d) {
  if (ask_yes_no(message::caution, (d.question + ". File anyway").c_str()) == 1) return true;
  go_to(find_label(d.label), d.line);
  return false;
}

// Else whoever is paid twice a month would be taxed as if he earned that every week.
bool tells_how_often_he_is_paid(card& now) {
  const record_ptr company(rcone(current_database(), defaults::record));
  const std::string usual =
      text_in(company.get(), defaults::text::settings, defaults::settings::pay_frequency);
  if (!usual.empty() || !cell(now, "PERIOD", 0).empty()) return true;
  refuse_card({0, "How often is he paid? His taxes go by that.", "PERIOD"});
  return false;
}
}

bool is_paid_as_meant(card& now) {
  if (std::string(now.kind->screen) != "EMP") return true;
  if (!tells_how_often_he_is_paid(now)) return false;
  card before = read_card(current_database(), *now.kind, now.address);
  const std::vector<doubt> doubts = doubts_about(before, now);
  const int db = current_database();
  const std::vector<wage_line> days = lines_of_ticket(db, open_ticket(db, now.address));
  std::vector<std::string> notes{about_former_rate(before, now, days), about_former_codes(before, now, days),
                                 about_former_account(before, now, days),
                                 about_former_charges(before, now, days)};
  std::erase(notes, "");
  // What filing refuses is told first: else the user would have to answer once more after that.
  if ((doubts.empty() && notes.empty()) || !can_be_filed(before, now)) return true;
  if (!std::ranges::all_of(doubts, is_meant)) return false;
  for (const std::string& note : notes) show_alert(alert::plain, note.c_str());
  return true;
}

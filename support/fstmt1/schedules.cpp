// Budgets: accounts name schedules, which have an amount for each of their periods. A column takes of each
// period as much as lies in its days.
#include "journal.h"
#include "tables/schedule.h"

namespace {

struct schedule_reader {
  statement& s;
  const form_column& column;
  int company, db;
  std::string name;
  std::set<std::pair<int, mlDMA>> centres;  // of the column
  int begins = 0;                           // the first schedule that counts; 0: none yet

  // The centre that a schedule line of the account is for, "" when it's for none.
  std::string centre_of(const record_buffer* account, int line) const {
    const record_ptr centre(rcred(db, occ_value(account, gl::value::schedule_centre, line)));
    if (centre) return text_in(centre.get(), gl::text::number);
    return text_in(account, gl::text::schedule_code, line);
  }

  bool is_listed(const std::set<std::pair<int, mlDMA>>& list, const std::string& code) const {
    if (list.empty()) return true;
    return !code.empty() && std::any_of(list.begin(), list.end(), [&](const auto& one) {
      const centre_entry* const c = one.first == company ? s.centre(company, one.second) : nullptr;
      return c && !text_match_wild(code.c_str(), c->code.c_str());
    });
  }

  bool is_balance() const { return column.type & column_letter::balance; }

  // In cents. What several columns have of a period adds up to the whole of it.
  amount planned(const record_buffer* schedule, int first) const {
    amount sum = 0;
    for (int n = 1, count = occ_count(schedule, schedule::text::first_day); n <= count; ++n) {
      const int from = day_in(schedule, schedule::text::first_day, n),
                to = day_in(schedule, schedule::text::last_day, n);
      if (!from || to < from) continue;
      const amount period = number_in(schedule, schedule::text::amount_after, n) -
                            number_in(schedule, schedule::text::amount_before, n);
      const auto until = [&](int day) {
        return rounded_product(period * money_one, std::clamp(day, from - 1, to) - from + 1, to - from + 1);
      };
      sum += until(std::max<int>(column.days.last, first - 1)) - until(first - 1);
    }
    return sum;
  }

  void add(const account_entry& a, const std::vector<int>& targets, const std::vector<int>& headings) {
    const record_ptr account(rcred(db, a.address));
    for (int n = 1, count = occ_count_values(account.get(), gl::value::schedule); n <= count; ++n) {
      const int from = day_in(account.get(), gl::text::schedule_from, n),
                to = day_in(account.get(), gl::text::schedule_to, n);
      if (from > column.days.last || to < column.days.first) continue;
      if (is_balance() && name.empty() && to < column.days.last) continue;
      const std::string centre = centre_of(account.get(), n);
      if (!is_listed(s.selected, centre) || !is_listed(centres, centre)) continue;
      const record_ptr schedule(rcred(db, occ_value(account.get(), gl::value::schedule, n)));
      const std::string own_name = text_in(schedule.get(), schedule::text::name);
      if (name.empty()) name = own_name;
      if (!schedule || text_compare_nocase(own_name.c_str(), name.c_str())) continue;
      if (!begins) begins = from;
      // A balance has all that was planned since the plan began, whichever period its column is for.
      const amount cents = planned(schedule.get(), is_balance() ? from : column.days.first);
      const auto is_for = [&](mlDMA one) {
        return one == no_centre ? centre.empty() : is_listed({{company, one}}, centre);
      };
      for_lines_with(s, targets, is_for, [&](int line) { s.sums[column.amounts][line] += cents; });
      for_lines_with(s, headings, is_for, [&](int line) { s.of_parts[column.amounts][line] += cents; });
    }
  }
};

}

bool add_schedules(statement& s, journal_progress& progress) {
  for (const form_column& c : s.columns) {
    if (c.amounts < 0 || !(c.type & column_letter::schedule)) continue;
    for (int company = 1; company < std::ssize(s.companies); ++company) {
      if (!c.companies[company]) continue;
      const lines_by_account targets = lines_of_accounts(s, company);
      lines_by_account headings = headings_with_centres(s, company);
      schedule_reader r{s, c, company, s.companies[company].db, s.text(form_text::schedule, 1)};
      if (!c.centres.empty()) r.centres = centres_of(s, c.centres);
      for (const account_entry& a : s.accounts) {
        const auto lines = targets.find(a.address);
        if (a.company != company || lines == targets.end()) continue;
        if (!progress.goes_on()) return false;
        r.add(a, lines->second, headings[a.address]);
      }
      // The plan of a balance goes on from what the accounts had when it began.
      if (r.is_balance() && r.begins && !add_balances(s, company, c, r.begins, progress)) return false;
    }
  }
  return true;
}

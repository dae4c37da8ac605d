// Time tickets against what else tells of them: their entries in the journal, their jobs, their paychecks.
#include <set>

#include "bookkit/company.h"
#include "inside.h"
#include "labour.h"
#include "pws.h"
#include "tables/jn.h"
#include "tables/job.h"
#include "tables/name.h"
#include "tables/timeticket.h"
#include "tables/tj.h"

namespace {

using pairs = std::set<std::pair<mlDMA, mlDMA>>;

// One run over one database. It keeps only a reference to the caller's function, so it must not
// outlive the call of check_tickets.
struct ticket_check {
  int db;
  const std::function<void(const char*)>& tell;
  int faults = 0;

  std::string name_of(mlDMA address) const {
    const record_ptr ticket(rcred(db, address));
    const record_ptr who(rcred(db, occ_value(ticket.get(), timeticket::value::employee, 1)));
    char day[12] = "";
    date_day_to_mmddyyyy(static_cast<std::uint16_t>(fixed_int(ticket.get(), timeticket::fixed::first_day)),
                         day);
    return "the time ticket of " + text_in(who.get(), name::text::code) + " from " + day;
  }
  void fault(const std::string& text) {
    tell(text.c_str());
    ++faults;
  }

  // What a bookkeeper has changed on the journal's own screen is his.
  bool posts(const record_buffer* entry, const std::vector<job_labour>& labour) const {
    constexpr auto by_hand = jn::flags::refiled | jn::flags::voided;
    // Entries that were filed again or voided by hand pass without any comparison.
    if (fixed_int(entry, jn::fixed::flags) & by_hand) return true;
    const record_ptr journal(rcred(db, occ_value(entry, jn::value::journal, 1)));
    // The amounts are rebuilt in the order in which add_lines posts them and compared one by one,
    // so a missing, extra or moved posting also counts as different.
    std::vector<amount> wanted, posted;
    for (int n = 1; n <= occ_count(journal.get(), tj::text::amount); ++n)
      posted.push_back(number_in(journal.get(), tj::text::amount, n));
    for (const job_labour& line : labour) {
      // The wages are the second of each three postings: index 1 for the first line, 4 for the
      // next. For a salary the posted amount is taken as right, since the employee's record may
      // tell another salary by now. Posted 30000, -20000, -10000 with a cost of 30000 passes; only
      // cost and burden are really tested there. The size test guards a journal that is too short.
      const std::size_t at = wanted.size() + 1;
      const amount wages = line.by_salary && at < posted.size() ? -posted[at] : line.wages;
      wanted.insert(wanted.end(), {line.cost, -wages, wages - line.cost});
    }
    return wanted == posted;
  }

  void check_entries() {
    std::set<mlDMA> named;
    for_each_record(db, timeticket::table, [&](const record_buffer* ticket) {
      const mlDMA itself = head_of(ticket)->address,
                  address = occ_value(ticket, timeticket::value::labour_entry, 1);
      // Collected for the second pass below, which can tell only after all tickets were read which
      // entries nobody names.
      named.insert(address);
      const record_ptr entry(address ? rcred(db, address) : nullptr);
      // An address that leads to no entry of this ticket is no fault: a bookkeeper may have
      // deleted the entry, and the place may have been used again.
      const bool is_own = entry && occ_value(entry.get(), jn::value::time_ticket, 1) == itself;
      if (is_own && !posts(entry.get(), labour_of_ticket(ticket)))
        fault("Journal entry " + text_in(entry.get(), jn::text::number) + " isn't the labor of " +
              name_of(itself));
      if (!address && !labour_of_ticket(ticket).empty())
        fault("The labor of " + name_of(itself) + " isn't in the journal");
    });
    for_each_record(db, jn::table, [&](const record_buffer* entry) {
      const mlDMA ticket = occ_value(entry, jn::value::time_ticket, 1);
      if (ticket && !named.contains(head_of(entry)->address))
        fault("Journal entry " + text_in(entry, jn::text::number) + " is the labor of no time ticket");
    });
  }

  void check_jobs() {
    pairs by_tickets, by_jobs, one_sided;
    for_each_record(db, timeticket::table, [&](const record_buffer* ticket) {
      // Jobs that can't be read are left out. Being a set, it holds one pair for a job that stands
      // on several lines.
      for (int n = occ_count_values(ticket, timeticket::value::job); n; --n)
        if (const mlDMA job = occ_value(ticket, timeticket::value::job, n); record_ptr(rcred(db, job)))
          by_tickets.emplace(head_of(ticket)->address, job);
    });
    for_each_record(db, job::table, [&](const record_buffer* job) {
      for (int n = occ_count_values(job, job::value::time_tickets); n; --n)
        if (const mlDMA ticket = occ_value(job, job::value::time_tickets, n))
          by_jobs.emplace(ticket, head_of(job)->address);
    });
    // What stands in just one of the sets is a link that the other side lacks. The algorithm needs
    // sorted input, which std::set gives.
    std::ranges::set_symmetric_difference(by_tickets, by_jobs, std::inserter(one_sided, one_sided.end()));
    for (const auto& [ticket, job] : one_sided)
      fault("Job " + text_in(record_ptr(rcred(db, job)).get(), job::text::number) + " and " +
            name_of(ticket) + " don't name each other");
  }

  void check_paychecks() {
    for_each_record(db, py::table, [&](const record_buffer* stored) {
      // Leaves only this record; the walk goes on with the next check.
      if (fixed_int(stored, py::fixed::flags) & py::flags::voided) return;
      const mlDMA address = occ_value(stored, py::value::time_ticket, 1);
      const std::string check = "Paycheck " + text_in(stored, py::text::number);
      const record_ptr ticket(address ? rcred(db, address) : nullptr),
          journal(rcred(db, occ_value(stored, py::value::journal, 1)));
      // Both must hold: the ticket is marked as paid, and it names this check as the one that paid
      // it.
      const bool is_paid =
          fixed_int(ticket.get(), timeticket::fixed::flags) & timeticket::flags::paid &&
          occ_value(ticket.get(), timeticket::value::paycheck, 1) == head_of(stored)->address;
      // At most one fault for each check: its pay is compared only when the link is right, or when
      // it has no ticket at all.
      if (address && !is_paid)
        fault(check + " and " + name_of(address) + " don't name each other");
      else if (!pays_what_it_did(db, stored, journal.get()))
        fault(check + "'s time ticket has been changed since. File the check again.");
    });
  }
};

}

int check_tickets(int db, const std::function<void(const char* fault)>& tell) {
  // Without a table of time tickets nothing is looked at, not even the paychecks, and the answer
  // is 0 faults.
  if (!has_table(db, timeticket::table)) return 0;
  const flag_scope quiet(current_pws(), flag::quiet);
  ticket_check check{db, tell};
  check.check_entries();
  check.check_jobs();
  check.check_paychecks();
  return check.faults;
}

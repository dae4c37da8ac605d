// What must hold before a ticket is filed or deleted, and the change itself.
#include <set>

#include "alerts/alerts.h"
#include "alerts/choices.h"
#include "bookkit/bookkit.h"
#include "jobcost/charges.h"
#include "modules/document/journal.h"
#include "screen/screen.h"
#include "tables/jn.h"
#include "tables/job.h"
#include "tables/py.h"
#include "tables/tj.h"
#include "wg.h"

namespace {

// Both marks for decimals together, so that flags_of can clear whichever one was set before it
// sets the one that holds now.
constexpr std::uint32_t rate_flags =
    timeticket::flags::rates_have_3_decimals | timeticket::flags::rates_have_4_decimals;

// Lines -----------------------------------------------------------------------------------------------------

int last_line(const wg_block& b, record_buffer* copy) {
  // The longest of three columns decides: with hours in 3 lines, rates in 2 and dates in 5 this
  // gives 5.
  return std::max({b.at.hours.in(copy).lines(), b.at.rate.in(copy).lines(), b.at.date.in(copy).lines()});
}

// A start without an end, or the other way round, gives no hours: unless they are typed, the work goes
// unpaid.
bool lacks_time(const wg_block& b, int line) {
  const wage_line l = line_on_screen(b, line);
  // The two differ only when exactly one of the times is empty. Hours or pay that stand in the
  // line all the same make up for the missing time.
  return b.at.from.empty(line) != b.at.to.empty(line) && !l.hours && !l.pay();
}

// Enter begins the next line by itself; nothing was done in it. Nor was it in one that is blank.
void drop_unused_lines(const wg_block& b) {
  const column hours(0, b.at.hours), rates(0, b.at.rate);
  bool is_last = true;
  for (int line = last_line(b, nullptr); line; --line) {
    // Half a time counts as use. Otherwise the line would vanish here, and lines_accepted could
    // not ask for the other half.
    const bool is_used = hours.number(line) || rates.number(line) || lacks_time(b, line);
    if (!is_used && (is_last || is_blank(b, line)))
      DeleteCoupledLine(cursor_scope(b.at.date).task, line);
    else
      is_last = false;
  }
}

bool job_accepts(const wg_block& b, mlDMA address, int line) {
  constexpr auto over = job::flags::closed | job::flags::voided;
  const record_ptr job = read_of(b.database, T_JOB, address);
  if (!job) return refuse_filing("Account error", b.at.account, line);
  // Either of the two flags is enough to refuse the job.
  if (fixed_int(job.get(), job::fixed::flags) & over) {
    const std::string why = "Job " + text_in(job.get(), job::text::number) +
                            " is closed or voided. You can't file or change this timeslip";
    return refuse_filing(why.c_str(), b.at.account, line);
  }
  // The account of labor in progress matters only to a company that uses one; without that
  // setting, the job is accepted here.
  return !b.accounts.uses_wip || labour_in_progress(job.get(), b.accounts).account ||
         refuse_filing("The setting WIP LABOR G/L names no account of labor in progress", b.at.account, line);
}

bool lines_accepted(const wg_block& b) {
  const ticket_fields& at = b.at;
  const std::uint16_t first = at.first_day.day(), last = at.last_day.day();
  const column dates(0, at.date), from(0, at.from), to(0, at.to);
  // Starts with 0, so a line without a job is not looked up. Each job is checked once, at the
  // first line that names it, and a refusal points to that line.
  std::set<mlDMA> accepted{0};
  for (int line = 1; line <= last_line(b, nullptr); ++line) {
    // Equal times are refused as well, and so is work past midnight: 22:00 to 6:00 would have to
    // be typed as two lines. Hours that were typed beside the times don't help.
    if (!from[line].empty() && !to[line].empty() &&
        time_text_to_minutes(to[line].c_str()) <= time_text_to_minutes(from[line].c_str()))
      return refuse_filing("Time error", at.to, line);
    if (lacks_time(b, line)) return refuse_filing("Time error", from[line].empty() ? at.from : at.to, line);
    const std::uint16_t day = date_text_to_day(dates[line].c_str());
    // A date that gives no day is refused like one outside the ticket's days; the first and the
    // last day themselves are allowed. check_ticket has made sure before that these two are in
    // order.
    if (!day || day < first || day > last) return refuse_filing("Date error", at.date, line);
    const mlDMA job = at.account.behind(composite_account::parts - 1).link(line);
    if (accepted.insert(job).second && !job_accepts(b, job, line)) return false;
  }
  return true;
}

// Jobs ------------------------------------------------------------------------------------------------------

std::set<mlDMA> jobs_of(const record_buffer* ticket) {
  std::set<mlDMA> jobs;
  for (int n = occ_count_values(ticket, timeticket::value::job); n; --n)
    jobs.insert(occ_value(ticket, timeticket::value::job, n));
  // Lines without a job give 0, which is no record to lock or to link.
  jobs.erase(0);
  return jobs;
}

bool name_jobs(int db, mlDMA ticket, const std::set<mlDMA>& before, const std::set<mlDMA>& now) {
  constexpr int tickets = job::value::time_tickets;
  std::set<mlDMA> all = before;
  all.insert(now.begin(), now.end());
  // Brings the jobs' own lists of tickets in line with the change. From jobs A and B to B and C, A
  // loses this ticket, C gets it and B is not even locked. The first failure ends the loop and
  // makes the whole result false.
  return std::ranges::all_of(all, [&](mlDMA address) {
    if (before.contains(address) && now.contains(address)) return true;
    record_ptr job = lock_of(db, T_JOB, address);
    // A job that can't be had is no obstacle when it was only to lose the ticket, but it is when
    // the ticket names it now.
    if (!job) return !now.contains(address);
    const bool changed = now.contains(address) ? add_link(job.get(), tickets, ticket)
                                               : remove_link(job.get(), tickets, ticket);
    // A job whose list was right already is not written.
    return !changed || rcwrtd(db, job);
  });
}

// The record ------------------------------------------------------------------------------------------------

void put_accounts(const filing& f) {
  using value = timeticket::value;
  const wg_block& b = ticket_of(f.notes);
  record_buffer *ticket = f.record.get(), *screen = f.screen.get();
  const worker who(b, occ_value(ticket, value::employee, 1));
  for (int line = 1; line <= last_line(b, screen); ++line) {
    composite_account a = b.at.account.in(screen).account(line);
    // A line that names no account gets the one that follows from the employee, with its own job
    // kept. So the stored line has it even where the screen shows none.
    if (!a.account) a = who.account_with(a.job);
    put_account_in_pairs(ticket, ticket_accounts, line, a);
    if (const mlDMA invoice = b.at.billed.in(screen).link(line))
      occ_put_value(ticket, value::billing_invoice, line, invoice);
  }
}

std::uint32_t flags_of(const filing& f) {
  using flags = timeticket::flags;
  const wg_block& b = ticket_of(f.notes);
  record_buffer* screen = f.screen.get();
  const std::uint32_t typed = flags_from_text(b.at.flags.in(screen).text().c_str());
  const auto stored = static_cast<std::uint32_t>(fixed_int(f.old_record.get(), timeticket::fixed::flags));
  const std::uint32_t decimals = b.rules.rate_decimals == 3   ? flags::rates_have_3_decimals
                                 : b.rules.rate_decimals == 4 ? flags::rates_have_4_decimals
                                                              : 0;
  const std::uint32_t last = b.at.is_final.in(screen).text() == "Y" ? flags::final_paycheck : 0;
  // Each bit has one source. Whether the ticket is paid comes from the old record, so typed flags
  // can neither set nor clear it; the decimals come from the company's present rules, and the
  // final paycheck from its own field. What remains is taken as typed.
  return (typed & ~(flags::paid | rate_flags | flags::final_paycheck)) | (stored & flags::paid) | decimals |
         last;
}

bool has_paycheck(const record_buffer* ticket) {
  // Both are needed: a ticket that is marked paid but names no paycheck has none to refile.
  return fixed_int(ticket, timeticket::fixed::flags) & timeticket::flags::paid &&
         occ_value(ticket, timeticket::value::paycheck, 1);
}

bool has_labour(const wg_block& b) {
  const field job = b.at.account.behind(composite_account::parts - 1);
  for (int line = last_line(b, nullptr); line; --line)
    if (job.link(line) && b.at.cost.number(line)) return true;
  return false;
}

std::uint16_t day_of_entry(const wg_block& b) {
  // Follows the ticket to its labour entry and that to its journal. 0 means that no day was found,
  // and prepare_ticket then skips its questions about the original date.
  if (!b.working_record) return 0;
  const record_ptr entry = read_of(b.database, T_JN, labour_entry_of(b.database, b.working_record));
  const record_ptr journal = read_of(b.database, T_TJ, occ_value(entry.get(), jn::value::journal, 1));
  return journal ? day_in(journal.get(), tj::fixed::date) : 0;
}

// Some are paid by the piece alone, and their own rate is that of one: his last ticket tells.
bool earns_rate_by_piece(const wg_block& b, const worker& who) {
  index_cursor tickets(b.database, timeticket::table, timeticket::index::employee);
  const record_ptr last = read_of(b.database, T_TICKET, tickets.is(b.at.employee.link()).is(1).last());
  return std::ranges::any_of(lines_of_ticket(last.get()), [&](const wage_line& l) {
    // Rates are compared as they are shown, so decimals that nobody sees make no difference.
    return l.kind & pay_kind::piecework && shown_rate(b.rules, l.rate) == shown_rate(b.rules, who.hourly);
  });
}

// Only a salary pays pieces that have no price, and hardly anybody earns as much by a piece as by an hour.
bool pieces_have_rates(const wg_block& b) {
  const worker who(b);
  if (who.salary) return true;
  const int lines = b.at.hours.lines();
  // Plain hours of work on the same ticket settle that his own rate is one for hours. Only without
  // them is his last ticket read.
  bool has_hours = false;
  for (int line = 1; line <= lines; ++line)
    has_hours |= b.at.hours.number(line) && !(kind_of(b.at, line) & pay_kind::any);
  const bool may_earn_so = !has_hours && earns_rate_by_piece(b, who);
  for (int line = 1; line <= lines; ++line) {
    // Stops at the first doubtful line, puts the cursor there and asks once; that answer stands
    // for the whole ticket. With an hourly rate of 18 and plain hours beside them, pieces at 18
    // raise the question, and pieces at 2 don't.
    if (!b.at.hours.number(line) || !(kind_of(b.at, line) & pay_kind::piecework)) continue;
    const bool is_unpaid = b.at.rate.empty(line);
    if (!is_unpaid && (may_earn_so || !is_paid_as_hour(b, who, line))) continue;
    b.at.rate.go(line);
    return ask_yes_no(message::caution, is_unpaid ? "Piece-work without a rate pays nothing - file anyway"
                                                  : "A piece is paid like an hour - file anyway") == 1;
  }
  return true;
}
}

// Questions -------------------------------------------------------------------------------------------------

bool check_ticket(document_block& base) {
  wg_block& b = ticket_of(base);
  if (ck_required()) return refuse_filing(nullptr);
  // Must come before lines_accepted, which would refuse the line that Enter began if it has no
  // date.
  drop_unused_lines(b);
  put_totals(b);
  if (is_refused(b.account_refused, "Account error")) return false;
  if (b.name_refused || !b.at.employee.link()) return refuse_filing("Name error", b.at.employee);
  if (b.at.last_day.day() < b.at.first_day.day()) return refuse_filing("Date error", b.at.last_day);
  if (!lines_accepted(b)) return false;
  for (int line = last_line(b, nullptr); line; --line) {
    // A question mark stands for overtime that is still to be offered. It is taken away before the
    // question, so a filing that is given up later on doesn't leave it behind.
    if (b.at.split_off.text(line) != "?") continue;
    if (is_no_day(b, line)) return refuse_filing("A day has 24 hours", b.at.hours, line);
    b.at.split_off.put("", line);
    offer_overtime(b, worker(b), line);
  }
  // Overtime may have changed the lines since the first count.
  put_totals(b);
  keep_burden(b);
  return pieces_have_rates(b);
}

// Its labour stands in the journal under the first day of the period.
bool prepare_ticket(document_block& base, deed what) {
  const wg_block& b = ticket_of(base);
  const char* verb = what == deed::file ? "file" : "delete";
  const std::uint16_t posted = day_of_entry(b);
  // Up to three days matter. Filing asks about the day that is typed now, if there is labour to
  // post. If the labour was posted under another day, that one is asked about too, whether the
  // ticket is filed or deleted. Moved from March 30 to April 2 with April as the period, only the
  // old date raises a question.
  if (what == deed::file && has_labour(b) && outside_period(b.at.first_day.day()) &&
      !period_allows(b, "Document date is outside current period", verb, alert::plain))
    return false;
  if (posted && posted != b.at.first_day.day() && outside_period(posted) &&
      !period_allows(b, "Original document date is outside current period", verb, alert::plain))
    return false;
  // When the day hasn't changed, the question above is passed over, so a deletion needs this one.
  if (what == deed::remove && posted == b.at.first_day.day() && outside_period(posted) &&
      !period_allows(b, "Date is outside current period", verb, alert::plain))
    return false;
  // Only a reminder: the ticket is filed all the same.
  if (what == deed::file && has_paycheck(b.working_record))
    show_alert(alert::refusal, "You MUST refile the paycheck\nafter altering the timeticket");
  return true;
}

bool confirm_delete(document_block& b) {
  if (has_paycheck(b.working_record))
    show_alert(alert::refusal, "You MUST refile the paycheck\nafter deleting the timeticket");
  return ask_yes_no(message::loses_work, "Delete this record");
}

std::vector<mlDMA> linked_records(const document_block& base) {
  const wg_block& b = ticket_of(base);
  // A set, since several lines may name one job. It takes the jobs that are stored as well as
  // those on the screen, for name_jobs writes to both when a line moves from one job to another.
  std::set<mlDMA> all = jobs_of(b.working_record);
  std::ranges::copy(invoices_billing(b.working_record), std::inserter(all, all.end()));
  const field job = b.at.account.behind(composite_account::parts - 1);
  for (int line = b.at.account.lines(); line; --line) all.insert(job.link(line));
  all.insert(occ_value(b.working_record, timeticket::value::paycheck, 1));
  if (b.working_record) all.insert(labour_entry_of(b.database, b.working_record));
  all.erase(0);
  return {all.begin(), all.end()};
}

// The change ------------------------------------------------------------------------------------------------

bool store_ticket(filing& f) {
  const wg_block& b = ticket_of(f.notes);
  record_buffer* ticket = f.record.get();
  // Has to be first: the steps below compare and post the new record, which needs its accounts by
  // then.
  put_accounts(f);
  const worker who(b);
  const auto is_agreed = [&](int line) { return has_agreed_charge(b, who, line); };
  // Refuses while the journal and the jobs are still untouched.
  if (!keeps_billing(ticket, f.old_record.get(), nullptr, is_agreed)) return false;
  store_flags(f, flags_of(f));
  // The old labour leaves the journal before the new is posted, and its number is handed on to
  // post_labour. A new ticket has nothing to take back and hands on an empty one.
  const std::string number = f.refiling() ? take_back_labour(b.database, f.old_record.get()) : "";
  // Each step runs only if the one before it went well, and a single failure makes the filing
  // fail.
  return post_labour(b.database, ticket, b.accounts, number) &&
         name_jobs(b.database, f.address, jobs_of(f.old_record.get()), jobs_of(ticket)) &&
         renew_billed_costs(b.database, ticket, f.old_record.get());
}

// A paycheck that has paid it stands, and pays what it did; but it can't name what is gone.
bool unpost_ticket(filing& f, undo what) {
  // When a ticket is filed again, store_ticket itself takes back the old labour and compares the
  // old jobs with the new, so nothing is undone here.
  if (what == undo::refile) return true;
  const int db = f.notes.database;
  const record_buffer* ticket = f.old_record.get();
  // Asked before anything is changed.
  if (!may_take_back(ticket)) return false;
  take_back_labour(db, ticket);
  if (record_ptr check = lock_of(db, T_PY, occ_value(ticket, timeticket::value::paycheck, 1));
      check && occ_value(check.get(), py::value::time_ticket, 1) == f.address) {
    occ_put_value(check.get(), py::value::time_ticket, 1, 0);
    if (!rcwrtd(db, check)) return false;
  }
  // With no jobs left to name it, each job of the old record loses its link to the ticket.
  return name_jobs(db, f.address, jobs_of(ticket), {});
}

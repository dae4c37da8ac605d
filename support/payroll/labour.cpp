// The journal entry of a time ticket.
#include "labour.h"

#include "alerts/alerts.h"
#include "bookkit/bookkit.h"
#include "get/get.h"
#include "global_record.h"
#include "inside.h"
#include "postings/postings.h"
#include "rightskit/rightskit.h"
#include "seriesdefs/seriesdefs.h"
#include "tables/jn.h"
#include "tables/job.h"
#include "tables/name.h"
#include "tables/timeticket.h"
#include "tables/tj.h"

// The accounts ----------------------------------------------------------------------------------------------

static composite_account account_set(const record_buffer* company,
                                     std::initializer_list<const char*> keywords) {
  // Tries the keywords in the order given and stops at the first setting that has any text, so a
  // setting that exists but is empty falls through to the next one. When none has text the result
  // has account 0, which is what callers test for.
  composite_account a;
  char number[100] = "";
  for (const char* keyword : keywords)
    if (get_setting(company, 0, keyword, number) && *number) {
      defaccount(number, &a);
      break;
    }
  return a;
}

static composite_account progress_set(const record_buffer* company, bool of_labour) {
  // Labor has settings of its own, and only where they are empty does it share those of work in
  // progress as a whole.
  return of_labour ? account_set(company, {"WIP LABOR G/L", "WIP LABOR GL", "WIP G/L", "WIP GL"})
                   : account_set(company, {"WIP G/L", "WIP GL"});
}

mlDMA account_of_progress(const record_buffer* company, bool of_labour) {
  return progress_set(company, of_labour).account;
}

labour_accounts read_labour_accounts(const record_buffer* company) {
  char answer[100] = "";
  labour_accounts accounts;
  // Work in progress is used unless the company says otherwise: a missing setting or an empty
  // answer counts as yes, and only an answer that begins with N or n turns it off.
  accounts.uses_wip = !get_setting(company, 0, "USEWIP", answer) || *text_upper(answer) != 'N';
  accounts.in_progress = progress_set(company, true);
  accounts.overhead = account_set(company, {"OVERHEAD G/L", "OVERHEAD GL"});
  constexpr int usual = defaults::accounts::cost_of_sales;
  // Without a setting the burden goes to the company's usual account for cost of sales; the value
  // right behind it in the record is taken as its first centre.
  if (!accounts.overhead.account)
    accounts.overhead = {occ_value(company, defaults::value::accounts, usual),
                         {occ_value(company, defaults::value::accounts, usual + 1)}};
  return accounts;
}

composite_account labour_in_progress(const record_buffer* job, const labour_accounts& accounts) {
  // Only the bare account is carried over, be it the job's own or the company's: centres that the
  // setting names are dropped here.
  const mlDMA own = occ_value(job, job::value::labour_account, 1);
  return own ? composite_account{own} : composite_account{accounts.in_progress.account};
}

// The lines -------------------------------------------------------------------------------------------------

// A salary is paid once, in one line of the ticket. Of that, a job bears the hours that it has had, in
// whichever lines they stand.
static bool is_of_salary(const wage_line& line) {
  // Without a rate, regular time and sick, vacation or holiday time count as salary, while
  // overtime or a bonus does not. Bits above pay_kind::any, the exemptions, play no part.
  return line.kind & pay_kind::salary || (!line.rate && !(line.kind & pay_kind::any & ~pay_kind::away));
}

static record_ptr employee_of(const record_buffer* ticket) {
  // Two steps: the ticket's employee value leads to a name record, and that one to the employee's
  // own record with salary and hours.
  const record_ptr name(rcred(ticket->database, occ_value(ticket, timeticket::value::employee, 1)));
  return record_ptr(rcred(ticket->database, occ_value(name.get(), name::value::employee, 1)));
}

amount wages_for_job(const record_buffer* ticket, const wage_line& line) {
  // A line paid by the hour, or one without hours, has nothing to share out and costs its own pay.
  if (!is_of_salary(line) || !line.hours) return line.pay();
  const record_ptr employee = employee_of(ticket);
  const amount usual = fixed_int(employee.get(), emp::fixed::standard_hours);
  const amount salary = line.rate ? line.pay() : fixed_int(employee.get(), emp::fixed::salary);
  // With a salary of 100000 cents and 4000 usual hundredths of an hour, 1000 on the job bear
  // 25000, and 5000 would bear 125000 but are held at 100000. Without usual hours there is nothing
  // to divide by, so the line's pay stands.
  return usual ? std::min(scaled_product(salary, line.hours, usual), salary) : line.pay();
}

// Whoever works more than his usual hours still gets one salary. Jobs charged above it relieve the overhead.
static void share_salary(std::vector<job_labour>& all, amount salary) {
  for (job_labour& line : all) {
    if (!line.by_salary) continue;
    // Lines are served in the order of the ticket. Of a salary of 100000, two lines of 60000 get
    // 60000 and 40000, and a third gets 0. Lines paid by the hour neither take from it nor are
    // cut.
    line.wages = std::min(line.wages, salary);
    salary -= line.wages;
  }
}

std::vector<job_labour> labour_of_ticket(const record_buffer* ticket) {
  std::vector<job_labour> all;
  int n = 0;
  amount salary = 0;  // as the ticket pays it
  for (const wage_line& line : lines_of_ticket(ticket)) {
    // The count goes up for each line, before any is skipped, since costs and jobs are found by
    // the line's position in the ticket.
    const amount cost = number_in(ticket, timeticket::text::job_cost, ++n);
    const mlDMA job = occ_value(ticket, timeticket::value::job, n);
    const bool by_salary = is_of_salary(line);
    // Summed before lines without a job are left out, because the salary line itself often names
    // none.
    if (line.kind & pay_kind::salary) salary += line.pay();
    if (!job || !cost) continue;
    amount wages = wages_for_job(ticket, line);
    // A part of the salary stays between 0 and the line's cost, whichever sign that has, so the
    // overhead posting never turns round. What is cut off here stays in the salary for the lines
    // behind it.
    if (by_salary) wages = std::clamp(wages, std::min<amount>(cost, 0), std::max<amount>(cost, 0));
    all.push_back({job, line.account, cost, wages, by_salary});
  }
  if (!salary) salary = fixed_int(employee_of(ticket).get(), emp::fixed::salary);
  // A salary below 0 would pull each line's wages below 0 with it, hence the floor.
  share_salary(all, std::max<amount>(salary, 0));
  return all;
}

// The entry -------------------------------------------------------------------------------------------------

namespace {

struct entry_lines {
  record_buffer* entry;
  std::vector<posting_line> lines = {};

  void add(const composite_account& a, amount debit) {
    // The posting and its number in the journal entry are made together, so that line n of the one
    // is line n of the other.
    lines.push_back({debit, a.account, {a.centres[0], a.centres[1], a.centres[2], a.centres[3]}});
    const int n = static_cast<int>(lines.size());
    put_number_in(entry, jn::text::line_posting, n, n);
  }
};

// Of the journal's series, or the first behind it that no entry has.
std::string free_number(int db) {
  char number[100];
  text_copy_max(number, number_unseen(db, "jn", "no", get_global_record()->station_code).c_str(),
                sizeof number - 1);
  index_cursor entries(db, jn::table, jn::index::number);
  // Steps on from the proposed number while some entry already has it. Nothing is used up yet:
  // post_labour tells the series only once the entry is written. "" means that the number can't be
  // counted on.
  while (entries.is(number).first())
    if (!next_number_text(number)) return "";
  return number;
}

std::string description_of(const record_buffer* ticket) {
  std::string date = text_in(ticket, timeticket::text::date, 1);
  // The later slash goes in first, or it would shift the place of the other: 011524 becomes
  // 0115/24, then 01/15/24.
  if (date.size() > 4) date.insert(4, "/").insert(2, "/");
  return "From timeticket dated:" + date;
}

bool tell(const char* why) {
  show_alert(alert::plain, why);
  return false;
}

bool add_lines(int db, const std::vector<job_labour>& labour, const labour_accounts& accounts,
               const std::string& description, entry_lines& to) {
  for (const job_labour& line : labour) {
    const record_ptr job(rcred(db, line.job));
    const composite_account bears =
        accounts.uses_wip ? labour_in_progress(job.get(), accounts) : line.account;
    if (!bears.account) return tell("The setting WIP LABOR G/L names no account of labor in progress");
    if (!line.account.account) return tell("A line of the time ticket has no account for its wages");
    if (!accounts.overhead.account) return tell("The setting OVERHEAD G/L names no account");
    // Each line gives three postings that add up to 0: cost 3000 and wages 2000 give 3000, -2000
    // and -1000. The check in labour_check.cpp counts on this order. The description is put on the
    // debit alone, so it must follow the first add directly.
    to.add(bears, line.cost);
    occ_put_text2(to.entry, jn::text::description, static_cast<int>(to.lines.size()), description.c_str());
    to.add(line.account, -line.wages);
    to.add(accounts.overhead, line.wages - line.cost);
  }
  return true;
}

}

bool post_labour(int db, record_buffer* ticket, const labour_accounts& accounts, const std::string& kept) {
  const std::vector<job_labour> labour = labour_of_ticket(ticket);
  // Cleared first, so that a ticket that no longer costs any job names no entry. The new address
  // goes in only after entry and journal are written.
  occ_put_value(ticket, timeticket::value::labour_entry, 1, 0);
  if (labour.empty()) return true;
  const std::string number = kept.empty() ? free_number(db) : kept;
  if (number.empty()) return tell("The journal entries have no next number");

  const auto& tables = get_global_record()->tables;
  record_ptr entry(rcalc(db, tables[T_JN][db].number));
  occ_put_text2(entry.get(), jn::text::number, 1, number.c_str());
  occ_put_value(entry.get(), jn::value::time_ticket, 1, head_of(ticket)->address);
  // Written before it has any lines, because the journal names the entry by its address. The
  // second write below adds the lines and the journal's address.
  const mlDMA address = rcwrt(db, entry.get());
  entry_lines to{entry.get()};
  if (!address || !add_lines(db, labour, accounts, description_of(ticket), to)) return false;
  // The block has no count of its lines, so this one marks the end. It bypasses add, which would
  // number it in the entry.
  to.lines.push_back({0, end_of_postings});
  const posting_block block{
      .account = occ_value(ticket, timeticket::value::employee, 1),
      .document = address,
      .kind = tj::flags::normal,
      .day = static_cast<std::uint16_t>(fixed_int(ticket, timeticket::fixed::first_day)),
      .source = tj::kind::entry,
      .lines = to.lines.data(),
      .previous = nullptr};
  const mlDMA journal = tj_create(db, tables[T_TJ][db].number, &block);
  occ_put_value(entry.get(), jn::value::journal, 1, journal);
  if (!journal || !rcwrtd(db, entry)) return false;
  occ_put_value(ticket, timeticket::value::labour_entry, 1, address);
  // A kept number was taken from the series when it was first filed, so only a new one moves the
  // series on.
  if (kept.empty()) series_filed(db, "jn", "no", 0, get_global_record()->station_code, number.c_str());
  return true;
}

// In the place of one that was deleted another record may stand by now.
mlDMA labour_entry_of(int db, const record_buffer* ticket) {
  const mlDMA address = occ_value(ticket, timeticket::value::labour_entry, 1);
  const record_ptr entry(address ? rcredf(db, address, get_global_record()->tables[T_JN][db].number)
                                 : nullptr);
  // The entry counts only if it names this very ticket in return; otherwise the ticket is treated
  // as having none, and take_back_labour leaves that record alone.
  return entry && occ_value(entry.get(), jn::value::time_ticket, 1) == head_of(ticket)->address ? address : 0;
}

std::string take_back_labour(int db, const record_buffer* ticket) {
  record_ptr entry(rcredl(db, labour_entry_of(db, ticket)));
  if (!entry) return "";
  // Number and journal addresses stand only in the entry, so they are read and the journals
  // deleted before the entry goes. The number goes back to post_labour, which files the new entry
  // under it.
  const std::string number = text_in(entry.get(), jn::text::number);
  for (int n = occ_count_values(entry.get(), jn::value::journal); n; --n)
    if (record_buffer* journal = rcredl(db, occ_value(entry.get(), jn::value::journal, n)))
      tj_delete(db, journal);
  rcdel(db, entry);
  return number;
}

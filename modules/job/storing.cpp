// What must hold before a job is filed or deleted, and its record.
#include "alerts/alerts.h"
#include "alerts/choices.h"
#include "bookkit/bookkit.h"
#include "job.h"
#include "screen/screen.h"

namespace {

using value = job::value;
using fixed = job::fixed;

// show_amounts and store_job both run through this table, so a pair added here is shown and filed
// alike.
constexpr std::pair<field job_fields::*, fixed_place> amounts[] = {
    {&job_fields::estimate, fixed::estimate}, {&job_fields::contract, fixed::contract},
    {&job_fields::changes, fixed::ca},        {&job_fields::invested, fixed::iv},
    {&job_fields::retained, fixed::re},       {&job_fields::cost, fixed::cost},
    {&job_fields::billed, fixed::billed},     {&job_fields::percent_done, fixed::pc},
};

std::uint32_t flags_on_screen(const job_block& b, record_buffer* copy = nullptr) {
  return flags_from_text(b.at.flags.in(copy).text().c_str());
}

bool sub_jobs_accepted(const job_block& b) {
  if (!(flags_on_screen(b) & job::flags::class_job)) return true;
  for (int line = 1; line <= b.at.sub_job.lines(); ++line)
    if (const record_ptr sub = read_of(b.database, T_JOB, b.at.sub_job.link(line));
        sub && !is_class(sub.get()))
      return refuse_filing("This is a class. All sub-jobs must also be classes.", b.at.sub_job, line);
  return true;
}

void store_accounts(const filing& f) {
  const job_block& b = job_of(f.notes);
  const auto put = [&](int value, field at, int n = 1) {
    const mlDMA account = at.in(f.screen.get()).link();
    if (account) occ_put_value(f.record.get(), value, n, account);
    return account;
  };
  put(value::wip_account, b.at.wip_account);
  put(value::labour_account, b.at.labour_account);
  // The condition does the storing and ends at the first empty centre; centres after a gap aren't
  // stored.
  for (int n = 0; n < 4 && put(value::accounts, b.at.centres.behind(n), n + 1); ++n) {
  }
}

}

void show_amounts(const job_block& b) {
  for (const auto& [at, place] : amounts) (b.at.*at).put_amount(fixed_int(b.working_record, place));
}

bool has_activity(int db, mlDMA job) {
  bool found = false;
  // The job itself and what lies below it are looked through, so a job without entries counts as
  // active if one of its sub-jobs has some.
  for_each_in_tree(db, job, [&](const record_buffer* r) {
    for (const int list : {value::time_tickets, value::entries, value::purchase_invoices,
                           value::purchase_orders, value::invoices})
      found |= occ_count_values(r, list) > 0;
  });
  return found;
}

static bool asks_to_delete_copies(const job_block& b) {
  std::string numbers;
  for (const mlDMA copy : unused_copies(b, b.working_record, 0))
    numbers += (numbers.empty() ? "" : ", ") + get::number_of(T_JOB, copy);
  // Without such copies nothing is asked and the answer is no.
  return !numbers.empty() &&
         ask_yes_no(
             message::caution,
             ("Made from a class for this job, and no longer named on it: " + numbers + "\rDelete").c_str());
}

bool check_job(document_block& base) {
  job_block& b = job_of(base);
  if (ck_required()) return refuse_filing(nullptr);
  if (is_refused(b.account_refused, "?Account error")) return false;
  if (b.number_refused || b.at.number.empty()) return refuse_filing("?Job number error", b.at.number);
  if (is_refused(b.name_refused, "?Name error")) return false;
  // Both must be closed for this refusal. An open job being closed now, or a closed one being
  // re-opened, differs between record and screen and passes.
  if (is_closed(b.working_record) && flags_on_screen(b) & job::flags::closed)
    return refuse_filing("Job is closed. Re-open to edit.", b.at.flags);
  if (flags_on_screen(b) & job::flags::closed && has_open_sub_jobs(b))  // one was named since
    return refuse_filing(open_sub_jobs, b.at.flags);
  if (!sub_jobs_accepted(b)) return false;
  // Asked last, after everything here that could refuse the filing. link_tree acts on the answer.
  b.deletes_copies = asks_to_delete_copies(b);
  return true;
}

std::vector<mlDMA> linked_jobs(const document_block& base) {
  const job_block& b = job_of(base);
  std::vector<mlDMA> all;
  // Screen and stored record are both read, since a job just taken off is named only in the record
  // and a new one only on the screen.
  for (const field f : {b.at.master, b.at.sub_job}) add_links(all, 0, f);
  for (const int list : {value::master, value::sub_jobs}) add_links(all, b.working_record, list);
  std::ranges::copy(priced_for_owner(b), std::back_inserter(all));
  return all;
}

bool store_job(filing& f) {
  const job_block& b = job_of(f.notes);
  record_buffer* r = f.record.get();
  // is_class and link_tree ask the record about its class, so the flags have to be in it before
  // them.
  store_flags(f, flags_on_screen(b, f.screen.get()));
  for (const auto& [at, place] : amounts)
    if (const amount shown = (b.at.*at).in(f.screen.get()).number()) put_fixed_int(r, place, shown);
  store_accounts(f);
  store_schedule(f);
  // A class is filed without days. A job made from it takes bd, sd and cd from the job it's made
  // for, in from_class::begin.
  if (is_class(r))
    for (const fixed_place day : {fixed::bd, fixed::sd, fixed::cd, fixed::pd}) put_fixed_int(r, day, 0);
  // Taken before link_tree, which may change customers; afterwards the record no longer tells whom
  // a job had.
  const job_owners before = owners_in_tree(b, f.screen.get());
  return link_tree(f) && price_for_owners(f, before);
}

// What the books have in progress for the jobs that go stays there: no invoice can take it out any more.
static bool costs_may_stay(const job_block& b) {
  amount in_progress = 0;
  const auto add = [&](const record_buffer* job) {
    // With the sub-jobs staying, only the job itself counts, though the walk still goes through
    // the whole tree.
    if (!b.deletes_sub_jobs && head_of(job)->address != b.doc_address) return;
    for_each_charging(b.database, job, [&](const charging_document& d) {
      for (const job_charge& line : d.lines)
        if (!line.invoice) in_progress += cost_of_charge(b.database, {line.document, line.line}).booked;
    });
  };
  for_each_in_tree(b.database, b.doc_address, add);
  // A sum of 0 asks nothing, also when charges cancel out, such as 300 and -300.
  return !in_progress ||
         ask_yes_no(message::caution, (in_dollars(in_progress) +
                                       " of its costs aren't billed. They stay in the books as they are,\r"
                                       "until their documents name another job. Delete all the same")
                                          .c_str());
}

static bool confirm_sub_jobs(job_block& b) {
  if (!occ_count_values(b.working_record, value::sub_jobs)) return true;
  // Yes takes the sub-jobs along. No leads to a second question: yes there deletes the job alone,
  // no gives up the deletion.
  b.deletes_sub_jobs = ask_yes_no(message::loses_work, "This job has sub-jobs. Delete all sub-jobs too");
  return b.deletes_sub_jobs || ask_yes_no(message::loses_work, "Continue deleting the job");
}

bool confirm_delete(document_block& base) {
  job_block& b = job_of(base);
  // A deletion broken off earlier may have left this set.
  b.deletes_sub_jobs = false;
  const bool active = has_activity(b.database, b.doc_address);
  if (!ask_yes_no(
          message::loses_work | (active ? message::caution : message::plain),
          active ? "This job has activity and should not be deleted! Delete anyway" : "Delete this record"))
    return false;
  // The order counts: costs_may_stay reads deletes_sub_jobs, which confirm_sub_jobs has just set.
  return confirm_sub_jobs(b) && costs_may_stay(b);
}

bool unpost_job(filing& f, undo why) {
  const job_block& b = job_of(f.notes);
  // Filing again undoes nothing here; link_tree works out from the old record which master and
  // sub-jobs have to go.
  if (why == undo::refile) return true;
  const job_owners before = owners_in_tree(b, 0);  // sub-jobs that stay have their own customers again
  return unlink_tree(f, b.deletes_sub_jobs) && price_for_owners(f, before);
}

// Masters and sub-jobs, which name each other, and the jobs that are made from a class.
//
// The rule: nobody is above himself, a class has only classes below it, and a job has its master's customer.
// The customer that it had before comes back when it leaves that master: it may have got there by mistake.
#include "alerts/alerts.h"
#include "bookkit/bookkit.h"
#include "job.h"
#include "tables/ar.h"
#include "tables/ee.h"
#include "tables/name.h"

namespace {

using value = job::value;
using fixed = job::fixed;
constexpr char all_classes[] = "This job is a class. All sub-jobs must also be classes";

bool refuse(const char* why) {
  show_alert(alert::refusal, why);
  return false;
}

mlDMA master_of(const record_buffer* job) { return occ_value(job, value::master, 1); }

// Another customer brings his terms. A master without one leaves the job its own.
void put_owner(record_buffer* job, mlDMA owner) {
  // With the same customer the terms aren't touched, so those that were changed on the job stay.
  if (!owner || owner_of(job) == owner) return;
  occ_put_value(job, value::owner, 1, owner);
  occ_put_text(job, job::text::terms, 0, terms_of_owner(job->database, owner).c_str());
}

// before: whom the master had until now. A job that has another one, or gets this master only now, has its
// own.
void put_masters_owner(record_buffer* job, mlDMA owner, mlDMA before) {
  // Say the master changes from customer A to C. A job that had A got it from the master, so
  // nothing is noted; one that had B gets B noted as its own before C replaces it. A job without a
  // customer has nothing to note.
  const mlDMA had = owner_of(job);
  if (owner && had && had != before) occ_put_value(job, value::own_owner, 1, had);
  put_owner(job, owner);
}

// The master's side -----------------------------------------------------------------------------------------

bool leave_master(int db, mlDMA address, mlDMA job) {
  record_ptr master = lock_of(db, T_JOB, address);
  return !master || !remove_link(master.get(), value::sub_jobs, job) || rcwrtd(db, master);
}

bool join_master(const filing& f, mlDMA address) {
  const int db = f.notes.database;
  if (!address) return true;
  // is_above counts the job itself too, so this also catches a job named as its own master.
  if (is_above(db, f.address, address))
    return refuse("You can't reference this job. Select a different job number");
  record_ptr master = lock_of(db, T_JOB, address);
  if (!master) return true;
  const bool own_class = is_class(f.record.get()), its_class = is_class(master.get());
  if (its_class && !own_class) return refuse(all_classes);
  if (own_class && !its_class) return refuse("A class can only belong to another class");
  const mlDMA owner = own_class ? 0 : owner_of(master.get()), typed = owner_of(f.record.get());
  if (owner && typed && owner != typed) tell_of_masters_owner(db, owner);
  put_masters_owner(f.record.get(), owner, owner);
  occ_put_value(f.record.get(), value::master, 1, address);
  return !add_link(master.get(), value::sub_jobs, f.address) || rcwrtd(db, master);
}

// The customer holds for all that lies below.
bool give_owner(int db, mlDMA address, mlDMA owner, mlDMA before, std::set<mlDMA>& seen) {
  // A job met twice counts as done, which ends the walk where sub-jobs form a ring.
  if (!seen.insert(address).second) return true;
  record_ptr job = lock_of(db, T_JOB, address);
  const mlDMA had = owner_of(job.get());
  // Where the job has the right customer and had it from this master, the walk stops, since
  // nothing below it changes. Were it new to the master with the same customer, it would go on, to
  // note that customer as its own.
  if (!job || is_class(job.get()) || (had == owner && had == before)) return true;
  put_masters_owner(job.get(), owner, before);
  // Those below are measured by what this job had, not by what the top had: for them this job is
  // the master.
  for (int n = occ_count_values(job.get(), value::sub_jobs); n; --n)
    if (!give_owner(db, occ_value(job.get(), value::sub_jobs, n), owner, had, seen)) return false;
  return rcwrtd(db, job);
}

// Jobs from classes -----------------------------------------------------------------------------------------

struct from_class {
  const filing& f;
  std::set<mlDMA> path = {};  // a class that contains itself is copied once

  void begin(record_buffer* job, const record_buffer* pattern, const std::string& number,
             mlDMA master) const {
    // The whole pattern is copied first; then the lists that belong to the class itself are
    // emptied. Left in, they would make the new job claim the class's sub-jobs and documents.
    rccpy(record_ref(const_cast<record_buffer*>(pattern)), job);
    occ_put_text(job, job::text::number, 0, number.c_str());
    for (const int list : {value::time_tickets, value::entries, value::purchase_invoices,
                           value::purchase_orders, value::invoices, value::sub_jobs, value::own_owner})
      occ_put_value(job, list, 0, 0);
    occ_put_value(job, value::job_class, 1, head_of(pattern)->address);
    occ_put_value(job, value::master, 1, master);
    put_owner(job, owner_of(f.record.get()));
    price_estimate(job_of(f.notes), job, owner_of(pattern));
    for (const fixed_place day : {fixed::bd, fixed::sd, fixed::cd})
      if (const std::int64_t set = fixed_int(f.record.get(), day)) put_fixed_int(job, day, set);
    // The copied class flag has to go, or the job would be a class itself.
    put_fixed_int(job, fixed::flags, 0);
  }

  // Gives its address; 0 after a message.
  mlDMA copy(const record_buffer* pattern, mlDMA master, const std::string& masters_number) {
    const int db = f.notes.database;
    // For job 12 the search starts at "12-1"; a job below that one starts at "12-1-1".
    const std::string number = first_free_number(T_JOB, masters_number + "-1");
    if (number.empty()) {
      refuse("?Job number error");
      return 0;
    }
    const mlDMA own_class = head_of(pattern)->address;
    path.insert(own_class);
    record_ptr job(rcalc(db, head_of(pattern)->file));
    begin(job.get(), pattern, number, master);
    // Written before its sub-jobs are made, since they need its address as their master. The
    // second write below adds their links.
    const mlDMA address = rcwrt(db, job.get());
    if (!address) return 0;
    for (int n = 1, next = 0; n <= occ_count_values(pattern, value::sub_jobs); ++n) {
      const record_ptr below = read_of(db, T_JOB, occ_value(pattern, value::sub_jobs, n));
      // path holds just the classes from the top down to this one, so a class met inside itself is
      // skipped, while the same class may still be copied twice side by side.
      if (!below || !is_class(below.get()) || path.contains(head_of(below.get())->address)) continue;
      const mlDMA made = copy(below.get(), address, number);
      if (!made) return 0;
      occ_put_value(job.get(), value::sub_jobs, ++next, made);
    }
    path.erase(own_class);
    return rcwrtd(db, job);
  }
};

// The sub-jobs' side ----------------------------------------------------------------------------------------

std::vector<mlDMA> sub_jobs_of(const record_buffer* job) {
  std::vector<mlDMA> all;
  for (int n = 1; n <= occ_count_values(job, value::sub_jobs); ++n)
    if (const mlDMA sub = occ_value(job, value::sub_jobs, n)) all.push_back(sub);
  return all;
}

bool release_sub_job(int db, mlDMA address, mlDMA master) {
  record_ptr sub = lock_of(db, T_JOB, address);
  if (!sub || master_of(sub.get()) != master) return true;
  const mlDMA had = owner_of(sub.get()), own = occ_value(sub.get(), value::own_owner, 1);
  occ_put_value(sub.get(), value::master, 1, 0);
  occ_put_value(sub.get(), value::own_owner, 1, 0);
  put_owner(sub.get(), own);
  // Gathered before the write. Those below follow only if the job gets its own customer back: one
  // that had A from the master and B of its own gives B to them, and a customer of theirs other
  // than A is noted.
  const std::vector<mlDMA> below = sub_jobs_of(sub.get());
  if (!rcwrtd(db, sub)) return false;
  std::set<mlDMA> seen{address};
  return !own || std::ranges::all_of(below, [&](mlDMA job) { return give_owner(db, job, own, had, seen); });
}

// Gives the address that the job names: for a class, that of the job made from it. 0 after a message.
mlDMA take_sub_job(const filing& f, mlDMA address) {
  const int db = f.notes.database;
  record_ptr sub = lock_of(db, T_JOB, address);
  const bool own_class = is_class(f.record.get());
  if (is_class(sub.get()) && !own_class)
    return from_class{f}.copy(sub.get(), f.address, text_in(f.record.get(), job::text::number));
  if (own_class && !is_class(sub.get())) return refuse(all_classes);
  const mlDMA other = master_of(sub.get());
  if (other != f.address && read_of(db, T_JOB, other))
    return refuse("This is already a sub-job of another job");
  if (address == f.address) return refuse("This job can't be a sub-job to itself");
  if (is_above(db, address, master_of(f.record.get()))) return refuse("This job is one of our master jobs");
  if (other != f.address) {
    occ_put_value(sub.get(), value::master, 1, f.address);
    if (!rcwrt(db, sub.get())) return 0;
  }
  // give_owner locks this record again, so the lock has to be let go first.
  sub.reset();
  // The job being filed counts as seen, so a ring can't make the walk write its stored record
  // while f holds it.
  std::set<mlDMA> seen{f.address};
  // A sub-job that was here already is measured by the customer this job had when last filed. For
  // a new one before is 0, so whatever customer it brings is noted as its own.
  const mlDMA owner = owner_of(f.record.get()),
              before = other == f.address ? owner_of(f.old_record.get()) : 0;
  return own_class || !owner || give_owner(db, address, owner, before, seen) ? address : 0;
}

bool delete_tree(int db, mlDMA address, mlDMA master) {
  record_ptr job = lock_of(db, T_JOB, address);
  if (!job) return true;
  if (is_class(job.get())) {
    // A class isn't deleted with the tree, only released; release_sub_job locks it again, hence
    // the reset.
    job.reset();
    return release_sub_job(db, address, master);
  }
  if (master_of(job.get()) != master) return true;
  // From the bottom up: if something below can't be deleted, this job stays.
  for (const mlDMA sub : sub_jobs_of(job.get()))
    if (!delete_tree(db, sub, address)) return false;
  log_change(job.get(), nullptr, "JOB", ee::action::deleted);
  return rcdel(db, job);
}

}

mlDMA owner_of(const record_buffer* job) { return occ_value(job, value::owner, 1); }

void tell_of_masters_owner(int db, mlDMA owner) {
  const std::string code = text_in(read_of(db, T_NAME, owner).get(), name::text::code);
  show_alert(alert::plain, ("Its customer is that of the master job: " + code).c_str());
}

std::string terms_of_owner(int db, mlDMA owner) {
  const record_ptr who = read_of(db, T_NAME, owner);
  return text_in(read_of(db, T_CUSTOMER, occ_value(who.get(), name::value::customer, 1)).get(),
                 ar::text::terms);
}

bool is_above(int db, mlDMA above, mlDMA job) {
  std::set<mlDMA> seen;
  // Climbs from job itself to the top, where the master is 0. seen ends the climb if masters form
  // a ring.
  while (job && seen.insert(job).second) {
    if (job == above) return true;
    job = master_of(read_of(db, T_JOB, job).get());
  }
  return false;
}

std::vector<mlDMA> unused_copies(const job_block& b, const record_buffer* stored, record_handle screen) {
  std::vector<mlDMA> named, copies;
  add_links(named, screen, b.at.sub_job);
  for (const mlDMA sub : sub_jobs_of(stored)) {
    const record_ptr job = read_of(b.database, T_JOB, sub);
    // Three things let a copy go: it was made from a class and isn't one, no line names it, and
    // its tree has no activity.
    const bool is_copy = !is_class(job.get()) && occ_value(job.get(), value::job_class, 1);
    if (is_copy && !std::ranges::count(named, sub) && !has_activity(b.database, sub)) copies.push_back(sub);
  }
  return copies;
}

bool link_tree(filing& f) {
  const job_block& b = job_of(f.notes);
  const int db = b.database;
  const mlDMA before = master_of(f.old_record.get()), master = b.at.master.in(f.screen.get()).link();
  if (before != master && !leave_master(db, before, f.address)) return false;
  // This goes in before join_master, which may note another customer over it.
  occ_put_value(f.record.get(), value::own_owner, 1, b.own_owner);
  if (!join_master(f, master)) return false;

  std::vector<mlDMA> now;
  const field shown = b.at.sub_job.in(f.screen.get());
  for (int line = 1; line <= occ_count_values(f.screen.get(), shown); ++line)
    if (const mlDMA sub = shown.link(line); read_of(db, T_JOB, sub) && !std::ranges::count(now, sub))
      now.push_back(sub);
  std::vector<mlDMA> copies;
  if (b.deletes_copies) copies = unused_copies(b, f.old_record.get(), f.screen.get());
  for (const mlDMA gone : sub_jobs_of(f.old_record.get())) {
    if (std::ranges::count(now, gone)) continue;
    const bool goes = std::ranges::count(copies, gone);
    if (!(goes ? delete_tree(db, gone, f.address) : release_sub_job(db, gone, f.address))) return false;
  }
  int line = 0;
  for (const mlDMA sub : now) {
    const mlDMA taken = take_sub_job(f, sub);
    if (!taken) return false;
    // taken differs from sub where a class was named below a job: the address of the copy is
    // stored.
    occ_put_value(f.record.get(), value::sub_jobs, ++line, taken);
  }
  return true;
}

bool unlink_tree(filing& f, bool with_sub_jobs) {
  const int db = f.notes.database;
  if (!leave_master(db, master_of(f.old_record.get()), f.address)) return false;
  // all_of stops at the first failure and leaves the remaining sub-jobs untouched.
  return std::ranges::all_of(sub_jobs_of(f.old_record.get()), [&](mlDMA sub) {
    return with_sub_jobs ? delete_tree(db, sub, f.address) : release_sub_job(db, sub, f.address);
  });
}

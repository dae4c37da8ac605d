// Jobs against each other, and against the invoices that have billed their charges.
#include <map>
#include <set>

#include "bookkit/company.h"
#include "charges.h"
#include "pws.h"
#include "slotio/items.h"
#include "tables/jn.h"
#include "tables/job.h"
#include "tables/nv.h"
#include "tables/timeticket.h"
#include "tables/vb.h"

namespace {

using pairs = std::set<std::pair<mlDMA, mlDMA>>;

// Holds the database, the caller's function and the count of faults for one run. Both checks
// gather what each side of a link says of the other and tell where the two differ; neither changes
// a record.
struct job_check {
  int db;
  const std::function<void(const char*)>& tell;
  int faults = 0;

  // Text 1 is read whatever table the address belongs to, as jobs, invoices and charging documents
  // are all named through here.
  std::string number_of(mlDMA address) const { return text_in(record_ptr(rcred(db, address)).get(), 1); }
  void fault(const std::string& text) {
    tell(text.c_str());
    ++faults;
  }
  static bool is_class(const record_buffer* job) {
    return fixed_int(job, job::fixed::flags) & job::flags::class_job;
  }

  // Stops at the first fault, so this tells at most one for a class. A sub-job that can't be read
  // is passed over: check_tree finds that pair one-sided.
  void check_class(const record_buffer* job) {
    const std::string name = "Class " + text_in(job, job::text::number);
    for (const fixed_place day : {job::fixed::bd, job::fixed::sd, job::fixed::cd, job::fixed::pd})
      if (fixed_int(job, day)) return fault(name + " has a date");
    for (int n = occ_count_values(job, job::value::sub_jobs); n; --n)
      if (const record_ptr sub(rcred(db, occ_value(job, job::value::sub_jobs, n)));
          sub && !is_class(sub.get()))
        return fault(name + " has a sub-job that is no class");
  }

  // Climbs by the first master of each job. An address met twice ends the climb, so it can't run
  // forever, and a job that hangs below a circle is reported like those in it.
  bool goes_in_a_circle(const record_buffer* job) const {
    std::set<mlDMA> seen{head_of(job)->address};
    for (mlDMA above = occ_value(job, job::value::master, 1); above;
         above = occ_value(record_ptr(rcred(db, above)).get(), job::value::master, 1))
      if (!seen.insert(above).second) return true;
    return false;
  }

  void check_tree() {
    pairs by_masters, by_subs, one_sided;
    for_each_record(db, job::table, [&](const record_buffer* job) {
      const mlDMA address = head_of(job)->address;
      if (is_class(job)) check_class(job);
      if (goes_in_a_circle(job)) fault("Job " + text_in(job, job::text::number) + " is above itself");
      if (const mlDMA master = occ_value(job, job::value::master, 1)) by_subs.emplace(master, address);
      for (int n = occ_count_values(job, job::value::sub_jobs); n; --n)
        if (const mlDMA sub = occ_value(job, job::value::sub_jobs, n)) by_masters.emplace(address, sub);
    });
    // Both sets hold (master, sub), sorted as this call needs. If job 5 lists 8 but 8 names no
    // master, {5, 8} is in by_masters alone and makes one fault.
    std::ranges::set_symmetric_difference(by_masters, by_subs, std::inserter(one_sided, one_sided.end()));
    for (const auto& [master, sub] : one_sided)
      fault("Job " + number_of(master) + " and sub-job " + number_of(sub) + " don't name each other");
  }

  // How many lines of a document an invoice has billed. They may have moved since.
  using billed_lines = std::map<std::pair<mlDMA, mlDMA>, int>;

  // `invoices` is the place of the invoice value in that table. A line without an invoice is not
  // counted.
  void add_charges(const char* table, int invoices, billed_lines& all) const {
    for_each_record(db, table, [&](const record_buffer* r) {
      for (int line = occ_count_values(r, invoices); line; --line)
        if (const mlDMA invoice = occ_value(r, invoices, line)) ++all[{head_of(r)->address, invoice}];
    });
  }

  void check_billing() {
    billed_lines by_charges, by_invoices;
    add_charges(timeticket::table, timeticket::value::billing_invoice, by_charges);
    add_charges(jn::table, jn::value::billing_invoice, by_charges);
    add_charges(vb::table, vb::value::billing_invoice, by_charges);
    pairs listed, made;
    for_each_record(db, nv::table, [&](const record_buffer* r) {
      const mlDMA job = occ_count_values(r, nv::value::billed) ? job_billed_with(r)
                                                               : occ_value(r, nv::value::job, 1),
                  address = head_of(r)->address;
      // A voided invoice enters neither collection, so a job or charge that still names it comes
      // out as a fault.
      if (!job || fixed_int(r, nv::fixed::flags) & nv::flags::voided) return;
      // A deleted job has no list left to name the invoice, so the pair would always be one-sided.
      // Deleted documents are left out below for the same reason.
      if (record_ptr(rcred(db, job))) made.emplace(job, address);
      for (int n = occ_count_values(r, nv::value::billed); n; --n)
        if (const mlDMA document = occ_value(r, nv::value::billed, n); record_ptr(rcred(db, document)))
          ++by_invoices[{document, address}];
    });
    for_each_record(db, job::table, [&](const record_buffer* job) {
      for (int n = occ_count_values(job, job::value::invoices); n; --n)
        if (const mlDMA invoice = occ_value(job, job::value::invoices, n))
          listed.emplace(head_of(job)->address, invoice);
    });
    billed_lines all = by_charges;
    // Adds only the keys that charges lack. The counts are compared in the two maps themselves,
    // where a missing key gives 0: if three lines name an invoice that lists their document twice,
    // 2 stands against 3.
    all.insert(by_invoices.begin(), by_invoices.end());
    for (const auto& [line, count] : all)
      if (by_charges[line] != by_invoices[line])
        fault("Invoice " + number_of(line.second) + " bills " + std::to_string(by_invoices[line]) +
              " lines of " + number_of(line.first) + ", where " + std::to_string(by_charges[line]) +
              " name it");
    pairs one_sided;
    std::ranges::set_symmetric_difference(listed, made, std::inserter(one_sided, one_sided.end()));
    for (const auto& [job, invoice] : one_sided)
      fault("Job " + number_of(job) + " and invoice " + number_of(invoice) + " don't name each other");
  }
};

}

// Returns how many faults were told, and 0 where there is no job table.
int check_jobs(int db, const std::function<void(const char* fault)>& tell) {
  if (!has_table(db, job::table)) return 0;
  const flag_scope quiet(current_pws(), flag::quiet);
  job_check check{db, tell};
  check.check_tree();
  check.check_billing();
  return check.faults;
}

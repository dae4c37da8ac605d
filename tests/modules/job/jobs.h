// Jobs of the sample company.
#pragma once
#include "jobcost/charges.h"
#include "scriptcomp/bindings.h"
#include "scriptcomp/scriptcomp.h"
#include "tests/fixtures/clerks/jobs.h"

// Supplies what tests of jobs share: pieces of script that are joined into one string and played,
// and a fixture that reads back from the database what the steps have stored. The date comes
// first, so that what is entered doesn't depend on the day of the run.
inline const std::string june = "today 06152026\n", open_job = june + "open JOB\n";
inline const std::string kept = "press F10\nexpect @ = Add:\nexpect TI empty\n";
inline std::string job(const std::string& number) {
  return "go TI\ngo NU\nenter " + number + "\nexpect @ = Select:\n";
}
inline std::string on_nv(const std::string& number) { return june + "open NV\n" + recall(number); }

// Both sets of figures are in cents with credits negative, and each must add up to zero: 348.00 +
// 130.00 - 104.00 - 26.00 - 48.00 - 300.00.
struct jobs : invoice {
  record_ptr read_job(const std::string& number) const { return read(T_JOB, number); }
  // The job holds its master as an address, not a number, hence the second read.
  std::string master_of(const std::string& number) const {
    return text_in(read_of(db, T_JOB, occ_value(read_job(number).get(), job::value::master, 1)).get(), 1);
  }
  // A script that can't be opened yields the date line alone, without an error here.
  std::string day() const {
    std::ifstream in(source_folder() / "tests/scripts/sample_company/job_day.script");
    return june + std::string(std::istreambuf_iterator<char>(in), {});
  }
  // Adds up the lines of the charging documents of each record visited in the job's tree, not of
  // the job alone.
  amount billed(const std::string& number) const {
    amount all = 0;
    for_each_in_tree(db, address_of(T_JOB, number), [&](const record_buffer* r) {
      for_each_charging(db, r, [&](const charging_document& d) {
        for (const job_charge& line : d.lines) all += line.billed;
      });
    });
    return all;
  }
  // What the script has entered: wages, stock and gravel lie in the work in progress, or are sold.
  const figures charged{{"1250", 348'00}, {"1255", 130'00}, {"6010", -104'00},
                        {"6040", -26'00}, {"1230", -48'00}, {"2010", -300'00}},
      sold{{"1100", 850'00},  {"4040", -650'00}, {"4060", -200'00}, {"5040", 348'00}, {"5060", 130'00},
           {"6010", -104'00}, {"6040", -26'00},  {"1230", -48'00},  {"2010", -300'00}};
};

// Time tickets of the sample company.
#pragma once
#include "tables/job.h"
#include "tests/fixtures/invoices.h"

inline const std::string june = "today 06152026\n", new_ticket = june + "open TIMETICKET\n";
inline const std::string kept = "press F10\nexpect @ = Add:\nexpect NM empty\n";
inline const std::string recomputed = told("Recompute", "Y") + told("These are the new amounts");
inline const std::string newest = new_ticket + "press F2\nexpect @ = Select:\n";

struct time_ticket : invoice {
  const mlDMA shed = add_job("SHED"), fence = add_job("FENCE");

  // Wade earns 26.00 an hour. He works 9.5 hours on the shed, the next day 4 on the fence and 4 for the
  // store.
  std::string two_days() const {
    return new_ticket + R"(enter WADE | 06012026 | 06142026
enter 06012026 | 6010+SHED | 8:00
type 5:30p
expect UN:1 = 9.50
press Enter
message Overtime this date
answer Y
expect RT:2 = 39.00
expect GL:2 = 6010+SHED
expect at DT:3
enter 06022026 | +FENCE | 8 | 12
press Enter
expect GL:3 = 6010+FENCE
expect UN:3 = 4.00
enter | 6010 | | | 4
expect TH = 17.50
expect TW = 474.50
)" + kept;
  }
  int tickets_of(mlDMA job) const {
    return occ_count_values(read_of(db, T_JOB, job).get(), job::value::time_tickets);
  }
  void set_job_flags(mlDMA address, std::int64_t flags) const {
    record_ptr job = lock_of(db, T_JOB, address);
    put_fixed_int(job.get(), job::fixed::flags, flags);
    rcwrtd(db, job);
  }
};

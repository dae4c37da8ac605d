// What report programs learn of jobs. A job's record keeps only what its screen showed when it was filed.
#include "charges.h"
#include "dataset/dataset.h"
#include "scriptcomp/bindings.h"

namespace {

charge_totals totals_of(std::int64_t job) {
  charge_totals all;
  if (const record_ptr r(rcred(current_database(), static_cast<mlDMA>(job))); r) {
    all.add(r.get());
    for_each_charging(current_database(), r.get(), [&](const charging_document& d) { all.add(d); });
    all.add_invoices(current_database());
  }
  return all;
}

std::int64_t cost(std::int64_t job) { return totals_of(job).cost; }
std::int64_t to_bill(std::int64_t job) { return totals_of(job).worth; }
std::int64_t billed(std::int64_t job) { return totals_of(job).billed; }

[[maybe_unused]] const bool bound[] = {
    zex_bind("job_cost", cost),
    zex_bind("job_to_bill", to_bill),
    zex_bind("job_billed", billed),
};

}

// When a job turns out to be for another customer, he pays his own prices: in its estimate, and for goods
// that it was charged, as long as no invoice has billed them. What somebody has typed stays.
#include "job.h"
#include "modules/document/typed.h"
#include "modules/selling/job_price.h"
#include "tables/jn.h"
#include "tables/tj.h"

namespace {

// The job and its sub-jobs, which have the same customer.
void for_each_stock_entry(const job_block& b, mlDMA job,
                          const std::function<void(const charging_document&)>& look) {
  for_each_in_tree(b.database, job, [&](const record_buffer* r) {
    for_each_charging(b.database, r, [&](const charging_document& d) {
      if (d.kind == charge_kind::stock) look(d);
    });
  });
}

// The job's own estimate has followed on the screen.
bool price_sub_jobs(const filing& f, mlDMA before) {
  const job_block& b = job_of(f.notes);
  bool done = true;
  for_each_in_tree(b.database, f.address, [&](const record_buffer* sub) {
    const mlDMA address = head_of(sub)->address;
    if (!done || address == f.address || !occ_count(sub, job::text::unit_price)) return;
    record_ptr now = lock_of(b.database, T_JOB, address);
    price_estimate(b, now.get(), before);
    done = rcwrtd(b.database, now);
  });
  return done;
}

bool price_goods(const job_block& b, const charging_document& entry, mlDMA before, mlDMA owner) {
  using text = jn::text;
  record_ptr r = lock_of(b.database, T_JN, head_of(entry.record.get())->address);
  const std::uint16_t day = day_in(entry.journal.get(), tj::fixed::date);
  bool is_other = false;
  for (const job_charge& charge : entry.lines) {
    const int line = charge.line;
    const record_ptr item = read_of(b.database, T_ITEM, occ_value(r.get(), jn::value::item, line));
    if (!item || charge.invoice || !text_in(r.get(), text::job_margin, line).empty()) continue;
    const amount taken = std::abs(number_in(r.get(), text::quantity, line)),
                 now = job_price_of_all(b, item, owner, day, taken);
    if (number_in(r.get(), text::job_amount, line) != job_price_of_all(b, item, before, day, taken)) continue;
    put_number_in(r.get(), text::job_amount, line, now);
    is_other = true;
  }
  return !is_other || rcwrtd(b.database, r);
}

}

void price_estimate(const job_block& b, record_buffer* r, mlDMA owner_before) {
  const column prices(r, job::text::unit_price), quantities(r, job::text::quantity);
  for (int line = 1; line <= prices.lines(); ++line) {
    const record_ptr item = read_of(b.database, T_ITEM, occ_value(r, job::value::item, line));
    const amount quantity = quantities.quantity(line, quantity_one);
    const bool is_typed = tells_typed(text_in(r, job::text::estimate_typed, line), "UP");
    if (item && !is_typed && prices.number(line) == usual_price(b, item, owner_before, quantity))
      put_number_in(r, job::text::unit_price, line, usual_price(b, item, owner_of(r), quantity));
  }
}

std::vector<mlDMA> priced_for_owner(const job_block& b) {
  std::vector<mlDMA> entries;
  if (b.doc_address && b.at.owner.link() != owner_of(b.working_record))
    for_each_stock_entry(b, b.doc_address, [&](const charging_document& d) {
      entries.push_back(head_of(d.record.get())->address);
    });
  return entries;
}

bool price_for_owner(const filing& f) {
  const job_block& b = job_of(f.notes);
  const mlDMA before = owner_of(f.old_record.get()), owner = owner_of(f.record.get());
  if (!f.old_record || !owner || owner == before) return true;
  bool done = price_sub_jobs(f, before);
  for_each_stock_entry(b, f.address,
                       [&](const charging_document& d) { done = done && price_goods(b, d, before, owner); });
  return done;
}

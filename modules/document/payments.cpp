#include "payments.h"

#include "get/journals.h"
#include "records.h"
#include "tables/cd.h"
#include "tables/cr.h"
#include "tables/tj.h"

static_assert(cd::value::paid == cr::value::paid && cd::text::applied == cr::text::applied &&
              cd::flags::voided == cr::flags::voided);

amount release_payments(const filing& f) {
  const int db = f.notes.database;
  const bool is_purchase = f.notes.kind->table == T_VB;
  const table_slot table = is_purchase ? T_CD : T_CR;
  const record_ptr journal = read_of(db, T_TJ, occ_value(f.old_record.get(), 1, 1));
  std::vector<mlDMA> payments;
  get::for_each_journal(is_purchase ? tj::kind::disbursement : tj::kind::receipt,
                        occ_value(journal.get(), tj::value::name, 1), [&](const record_ptr& posted) {
                          const mlDMA address = occ_value(posted.get(), tj::value::document, 1);
                          const record_ptr payment = read_of(db, table, address);
                          if (payment && occ_locate_value(payment.get(), cr::value::paid, f.address))
                            payments.push_back(address);
                        });
  amount released = 0;
  for (const mlDMA address : payments) {
    record_ptr payment = lock_of(db, table, address);
    if (!payment) continue;
    const bool stands = !(fixed_int(payment.get(), cr::fixed::flags) & cr::flags::voided);
    while (const int line = occ_locate_value(payment.get(), cr::value::paid, f.address)) {
      if (stands) released += number_in(payment.get(), cr::text::applied, line);
      occ_put_value(payment.get(), cr::value::paid, line, 0);
    }
    rcwrtd(db, payment);
  }
  return released;
}

#include "payments.h"

#include "alerts/alerts.h"
#include "get/journals.h"
#include "journal.h"
#include "postings/postings.h"
#include "records.h"
#include "tables/cd.h"
#include "tables/cr.h"
#include "tables/tj.h"

static_assert(cd::value::paid == cr::value::paid && cd::text::applied == cr::text::applied &&
              cd::text::line_posting == cr::text::line_posting && cd::flags::voided == cr::flags::voided);

static table_slot payments_table(const filing& f) { return f.notes.kind->table == T_VB ? T_CD : T_CR; }

static std::vector<mlDMA> payments_of(const filing& f) {
  const int db = f.notes.database;
  const table_slot table = payments_table(f);
  const record_ptr journal = read_of(db, T_TJ, occ_value(f.old_record.get(), 1, 1));
  std::vector<mlDMA> payments;
  get::for_each_journal(table == T_CD ? tj::kind::disbursement : tj::kind::receipt,
                        occ_value(journal.get(), tj::value::name, 1), [&](const record_ptr& posted) {
                          const mlDMA address = occ_value(posted.get(), tj::value::document, 1);
                          const record_ptr payment = read_of(db, table, address);
                          if (payment && occ_locate_value(payment.get(), cr::value::paid, f.address))
                            payments.push_back(address);
                        });
  return payments;
}

amount release_payments(const filing& f) {
  const int db = f.notes.database;
  amount released = 0;
  for (const mlDMA address : payments_of(f)) {
    record_ptr payment = lock_of(db, payments_table(f), address);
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

// The whole filing is undone.
static void refuse_to_move(const record_buffer* payment) {
  show_alert(alert::plain, ("Its account can't change: payment " + text_in(payment, cr::text::number) +
                            " is outside the current period.")
                               .c_str());
  all_or_nothing(payment->database, [] { return false; });
}

void move_payments(const filing& f, int posting, field account) {
  const int db = f.notes.database;
  const record_ptr posted = read_of(db, T_TJ, occ_value(f.old_record.get(), 1, 1));
  const auto owed = static_cast<int>(number_in(f.old_record.get(), posting));
  const mlDMA from = owed ? occ_value(posted.get(), tj::value::account, owed) : 0,
              to = account.in(f.screen.get()).link();
  if (!from || !to || from == to) return;
  for (const mlDMA address : payments_of(f)) {
    const record_ptr payment = read_of(db, payments_table(f), address),
                     journal = lock_of(db, T_TJ, occ_value(payment.get(), cr::value::journal, 1));
    const bool counts = !(fixed_int(journal.get(), tj::fixed::flags) & tj::flags::voided);
    for (int line = occ_count_values(payment.get(), cr::value::paid); line > 0; --line) {
      const auto paid = static_cast<int>(number_in(payment.get(), cr::text::line_posting, line));
      if (occ_value(payment.get(), cr::value::paid, line) != f.address || !paid ||
          occ_value(journal.get(), tj::value::account, paid) != from)
        continue;
      if (counts && keeps_to_period(f.notes) && outside_period(day_in(journal.get(), tj::fixed::date)))
        return refuse_to_move(payment.get());
      occ_put_value(journal.get(), tj::value::account, paid, to);
    }
    if (counts)
      tj_write(db, journal.get());
    else
      rcwrt(db, journal.get());
  }
}

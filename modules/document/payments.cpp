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

static composite_account account_on(const record_buffer* journal, int line) {
  composite_account a;
  if (line) trnaccount(journal, line, &a, nullptr, 0);
  return a;
}

void move_payments(const filing& f, int posting, const journal_entry& now) {
  const int db = f.notes.database;
  if (!f.old_record) return;
  const record_ptr posted = read_of(db, T_TJ, occ_value(f.old_record.get(), 1, 1));
  const auto owed_line = static_cast<std::size_t>(number_in(f.record.get(), posting));
  if (!owed_line || owed_line > now.lines.size()) return;
  const posting_line& owed = now.lines[owed_line - 1];
  const composite_account from = account_on(posted.get(), static_cast<int>(number_in(f.old_record.get(), posting))),
                          to{owed.account, {owed.part[0], owed.part[1], owed.part[2], owed.part[3]}, owed.job};
  if (!from.account || !to.account || from == to) return;
  for (const mlDMA address : payments_of(f)) {
    const record_ptr payment = read_of(db, payments_table(f), address),
                     journal = lock_of(db, T_TJ, occ_value(payment.get(), cr::value::journal, 1));
    const bool counts = !(fixed_int(journal.get(), tj::fixed::flags) & tj::flags::voided);
    for (int line = occ_count_values(payment.get(), cr::value::paid); line > 0; --line) {
      const auto paid = static_cast<int>(number_in(payment.get(), cr::text::line_posting, line));
      if (occ_value(payment.get(), cr::value::paid, line) != f.address || !paid ||
          account_on(journal.get(), paid) != from)
        continue;
      if (counts && keeps_to_period(f.notes) && outside_period(day_in(journal.get(), tj::fixed::date)))
        return refuse_to_move(payment.get());
      for (int n = 0; n < to.parts; ++n) occ_put_value(journal.get(), tj::value::account + n, paid, to[n]);
    }
    if (counts)
      tj_write(db, journal.get());
    else
      rcwrt(db, journal.get());
  }
}

// Bills of jobs for customers who buy for cash. They used to count as paid from their second filing on, though
// nobody had paid: the money stands on the customer's account, as before.
#include "bookkit/company.h"
#include "charges.h"
#include "postings/postings.h"
#include "pws.h"
#include "slotio/items.h"
#include "tables/defaults.h"
#include "tables/gl.h"
#include "tables/nv.h"
#include "tables/tj.h"

namespace {

std::string number_of(int db, mlDMA invoice) {
  return text_in(record_ptr(rcred(db, invoice)).get(), nv::text::number);
}

bool counts_as_paid(const record_buffer* invoice, const record_buffer* journal) {
  constexpr mlDMA chosen_by_hand = 1;
  const auto cash = static_cast<int>(number_in(invoice, nv::text::cash_posting));
  if (!cash || !occ_value(invoice, nv::value::job, 1) ||
      fixed_int(invoice, nv::fixed::flags) & nv::flags::voided || !number_in(journal, tj::text::amount, cash))
    return false;
  const int db = invoice->database;
  const mlDMA account = occ_value(journal, tj::value::account, cash) & ~chosen_by_hand,
              of_cards = occ_value(record_ptr(rcone(db, defaults::record)).get(), defaults::value::accounts,
                                   defaults::accounts::sales_cash_2);
  return account != of_cards &&
         fixed_int(record_ptr(rcred(db, account)).get(), gl::fixed::flags) & gl::flags::receivable;
}

std::vector<mlDMA> bills_that_count_as_paid(int db) {
  std::vector<mlDMA> bills;
  for_each_record(db, nv::table, [&](const record_buffer* r) {
    if (counts_as_paid(r, record_ptr(rcred(db, occ_value(r, nv::value::journal, 1))).get()))
      bills.push_back(head_of(r)->address);
  });
  return bills;
}

// What a receipt had brought before was charged on a line of its own.
bool charge_again(int db, mlDMA address) {
  record_ptr invoice(rcredl(db, address));
  const record_ptr journal(rcredl(db, occ_value(invoice.get(), nv::value::journal, 1)));
  if (!journal || !counts_as_paid(invoice.get(), journal.get())) return false;
  const auto cash = static_cast<int>(number_in(invoice.get(), nv::text::cash_posting)),
             charge = static_cast<int>(number_in(invoice.get(), nv::text::account_posting));
  const amount owed = number_in(journal.get(), tj::text::amount, cash);
  if (charge) {
    put_number_in(journal.get(), tj::text::amount, charge,
                  number_in(journal.get(), tj::text::amount, charge) + owed);
    put_number_in(journal.get(), tj::text::amount, cash, 0);
  } else {
    put_number_in(invoice.get(), nv::text::account_posting, 1, cash);
  }
  for (const int text : {nv::text::cash_posting, nv::text::foreign_cash}) occ_put_text(invoice.get(), text, 0, "");
  occ_put_text(invoice.get(), nv::text::terms, 0, "DUE ON RECEIPT");
  put_fixed_int(invoice.get(), nv::fixed::paid, fixed_int(invoice.get(), nv::fixed::paid) - owed);
  put_fixed_int(invoice.get(), nv::fixed::flags,
                fixed_int(invoice.get(), nv::fixed::flags) & ~nv::flags::paid_up);
  put_fixed_int(journal.get(), tj::fixed::flags,
                fixed_int(journal.get(), tj::fixed::flags) & ~tj::flags::paid);
  return tj_write(db, journal.get()) && rcwrtd(db, invoice);
}

}

int check_job_bills(int db, const std::function<void(const char* fault)>& tell) {
  const flag_scope quiet(current_pws(), flag::quiet);
  const std::vector<mlDMA> bills = bills_that_count_as_paid(db);
  for (const mlDMA bill : bills)
    tell(("Invoice " + number_of(db, bill) + " bills a job and counts as paid, though nobody has paid it").c_str());
  return static_cast<int>(bills.size());
}

int mend_job_bills(int db, const std::function<void(const char* fault)>& tell) {
  const flag_scope quiet(current_pws(), flag::quiet);
  for (const mlDMA bill : bills_that_count_as_paid(db))
    if (all_or_nothing(db, [&] { return charge_again(db, bill); }))
      tell(("Invoice " + number_of(db, bill) + " is owed again").c_str());
  return check_job_bills(db, tell);
}

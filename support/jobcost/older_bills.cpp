// Bills of jobs for customers who buy for cash. They used to count as paid from their second filing on,
// though nobody had paid: the money stands on the customer's account, as before.
#include "bookkit/bookkit.h"
#include "bookkit/company.h"
#include "charges.h"
#include "postings/postings.h"
#include "pws.h"
#include "slotio/items.h"
#include "tables/ar.h"
#include "tables/defaults.h"
#include "tables/name.h"
#include "tables/nv.h"
#include "tables/tj.h"

namespace {

std::string number_of(int db, mlDMA invoice) {
  return text_in(record_ptr(rcred(db, invoice)).get(), nv::text::number);
}

// The lowest bit of the value is a mark and no part of the address: 4097 and 4096 are the same
// account. It must go before accounts are compared.
mlDMA account_at(const record_buffer* journal, int posting) {
  constexpr mlDMA chosen_by_hand = 1;
  return occ_value(journal, tj::value::account, posting) & ~chosen_by_hand;
}

bool has_terms_of_cash(const record_buffer* invoice) {
  char packed[100];
  std::string code = text_in(invoice, nv::text::terms);
  // Without a text the terms number is spelled out, so that both forms go through the same parser.
  if (code.empty())
    code = packed_terms_text(static_cast<std::uint32_t>(fixed_int(invoice, nv::fixed::terms_number)), packed);
  terms_block terms{};
  terms_text(terms_mode::read, code.c_str(), &terms, nullptr, 0);
  return terms.flags & (terms_flag::cash | terms_flag::credit_card) &&
         !(terms.flags & terms_flag::credit_memo);
}

// Where jobs have charged their bills. Any other account has got what was paid in truth.
bool is_charged_account(const record_buffer* journal, mlDMA account) {
  const int db = journal->database;
  // The customer is found through the first name on the journal, not through the invoice.
  const record_ptr usual(rcone(db, defaults::record)), who(rcred(db, occ_value(journal, tj::value::name, 1))),
      customer(rcred(db, occ_value(who.get(), name::value::customer, 1)));
  const auto of_company = [&](int place) { return occ_value(usual.get(), defaults::value::accounts, place); };
  // The accounts for cash sales are ruled out first, so one of them is refused even if it is also
  // the customer's own account.
  return account && account != of_company(defaults::accounts::sales_cash) &&
         account != of_company(defaults::accounts::sales_cash_2) &&
         (account == of_company(defaults::accounts::receivable) ||
          account == occ_value(customer.get(), ar::value::account, 1));
}

bool counts_as_paid(const record_buffer* invoice, const record_buffer* journal) {
  constexpr std::int64_t others = nv::flags::voided | nv::flags::credit_memo | nv::flags::debit_memo;
  // Both are numbers of postings in the journal, kept as text; 0 means there is none.
  const auto cash = static_cast<int>(number_in(invoice, nv::text::cash_posting)),
             charge = static_cast<int>(number_in(invoice, nv::text::account_posting));
  if (!journal || !cash || !occ_value(invoice, nv::value::job, 1) ||
      fixed_int(invoice, nv::fixed::flags) & others || number_in(journal, tj::text::amount, cash) <= 0)
    return false;
  const mlDMA account = account_at(journal, cash);
  // An amount charged on a posting of its own must be on the same account, or charge_again would
  // move money between accounts when it joins the two.
  const bool stays_there =
      !charge || !number_in(journal, tj::text::amount, charge) || account_at(journal, charge) == account;
  return stays_there && has_terms_of_cash(invoice) && is_charged_account(journal, account);
}

// Addresses are gathered first, so mend_job_bills changes records only after the walk is over.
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
  // The records have been read anew since the list was made, so the bill is tested again before it
  // is changed.
  if (!journal || !counts_as_paid(invoice.get(), journal.get())) return false;
  const auto cash = static_cast<int>(number_in(invoice.get(), nv::text::cash_posting)),
             charge = static_cast<int>(number_in(invoice.get(), nv::text::account_posting));
  const amount owed = number_in(journal.get(), tj::text::amount, cash);
  // With 300 charged and 200 as cash, the postings become 500 and 0, and the account's total
  // stays. Otherwise the cash posting itself is named as the charge, and the journal's amounts
  // stay as they are.
  if (charge && number_in(journal.get(), tj::text::amount, charge)) {
    put_number_in(journal.get(), tj::text::amount, charge,
                  number_in(journal.get(), tj::text::amount, charge) + owed);
    put_number_in(journal.get(), tj::text::amount, cash, 0);
  } else {
    put_number_in(invoice.get(), nv::text::account_posting, 1, cash);
  }
  // With no cash posting left, counts_as_paid says no, so a second run passes this bill over.
  for (const int text : {nv::text::cash_posting, nv::text::foreign_cash})
    occ_put_text(invoice.get(), text, 0, "");
  occ_put_text(invoice.get(), nv::text::terms, 0, "DUE ON RECEIPT");
  // Only this amount comes off; anything else that was paid stays.
  put_fixed_int(invoice.get(), nv::fixed::paid, fixed_int(invoice.get(), nv::fixed::paid) - owed);
  put_fixed_int(invoice.get(), nv::fixed::flags,
                fixed_int(invoice.get(), nv::fixed::flags) & ~nv::flags::paid_up);
  put_fixed_int(journal.get(), tj::fixed::flags,
                fixed_int(journal.get(), tj::fixed::flags) & ~tj::flags::paid);
  // The invoice is written only if the journal was. Either failure gives false, which tells
  // all_or_nothing that the pair isn't complete.
  return tj_write(db, journal.get()) && rcwrtd(db, invoice);
}

}

int check_job_bills(int db, const std::function<void(const char* fault)>& tell) {
  const flag_scope quiet(current_pws(), flag::quiet);
  const std::vector<mlDMA> bills = bills_that_count_as_paid(db);
  for (const mlDMA bill : bills)
    tell(("Invoice " + number_of(db, bill) + " bills a job and counts as paid, though nobody has paid it")
             .c_str());
  return static_cast<int>(bills.size());
}

// Each bill is a unit of its own, so one that fails doesn't stop the others. The result comes from
// a fresh search: it counts, and tells, the bills that still count as paid.
int mend_job_bills(int db, const std::function<void(const char* fault)>& tell) {
  const flag_scope quiet(current_pws(), flag::quiet);
  for (const mlDMA bill : bills_that_count_as_paid(db))
    if (all_or_nothing(db, [&] { return charge_again(db, bill); }))
      tell(("Invoice " + number_of(db, bill) + " is owed again").c_str());
  return check_job_bills(db, tell);
}

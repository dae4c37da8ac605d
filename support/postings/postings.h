// The transaction journal: what a document has done to the accounts, and their balances.
//
//   posting_line lines[] = {{10700, receivable}, {-10000, sales}, {-700, tax}, {0, end_of_postings}};
//   posting_block block{customer, invoice, tj::flags::normal, day, tj::kind::sales_invoice, 0, lines};
//   occ_put_value(record, 1, 1, tj_create(db, tj_table, &block));
//
// A document keeps the address of its journal record as the first value of its field 1, those of reversing
// ones behind it. Its life:
//
//   filed again   tj_create with the old record as `previous` (a tj_take_back before it does no harm)
//   voided        tj_void; the address it gives goes behind the first
//   un-voided     tj_delete of the later ones, then filed again
//   deleted       tj_delete of all
//
// Each call writes the journal record and the balances of accounts, customers and vendors together or not at
// all (all_or_nothing). It locks these records itself, for a moment: callers hold none of them. Journal
// records that are handed in were read with their lock. Failures are reported.
#pragma once
#include "composite_account.h"
#include "mem_block.h"
#include "record/check.h"

constexpr std::uint64_t end_of_postings = ~std::uint64_t{0};

struct posting_line {
  std::int64_t amount;    // cents: a debit above 0, a credit below
  std::uint64_t account;  // end_of_postings ends the table
  std::uint64_t part[4];  // profit and cost centres
  std::uint64_t job;
};
static_assert(sizeof(posting_line) == 56);
inline posting_line posting_to(const composite_account& a, std::int64_t debit) {
  return {debit, a.account, {a.centres[0], a.centres[1], a.centres[2], a.centres[3]}, a.job};
}
inline composite_account account_of(const posting_line& p) {
  return {p.account, {p.part[0], p.part[1], p.part[2], p.part[3]}, p.job};
}

struct posting_block {
  std::uint64_t account;   // the name: customer, vendor, employee, grower
  std::uint64_t document;  // its own address
  std::uint16_t kind;      // tj::flags; with `voided` the lines are kept but don't count
  std::uint16_t day;
  std::uint16_t source;  // tj::kind
  std::uint16_t reserved = 0;
  const posting_line* lines;
  record_buffer* previous;  // the document's earlier journal record, or null; it is freed in every case
};

// The line of the journal record that a document's field names. 0: none. It has no account and no amount.
int posting_in(const record_buffer* document, int field, int line = 1);
composite_account posted_account(const record_buffer* tj, int posting);
std::int64_t posted_amount(const record_buffer* tj, int posting);

// Gives the record's address, that of `previous` when there is one; 0 after a failure. Line n of the table is
// line n of the record, also without an amount or an account. Whether they add up to 0 is the caller's care.
std::uint64_t tj_create(int database, int tj_file, const posting_block* block);

// Neither the record nor the reversing one, whose address this gives, counts from now on.
std::uint64_t tj_void(int database, record_buffer* tj);

// These three give false after a failure, and the books are as they were.
bool tj_delete(int database, record_buffer* tj);               // frees the buffer in every case
bool tj_take_back(int database, record_buffer* tj);  // it counts no longer
bool tj_write(int database, record_buffer* tj);                // it counts, with the lines of the buffer

// The balance with which a name begins as a customer (gl::flags::receivable) or vendor (payable): it may have
// been posted to before it was one.
std::int64_t posted_to_name(int database, std::uint64_t name, std::uint32_t account_flag);

// For `kelmar --check` and `--mend`: balances that are out of step with the journal, and journal records
// whose debits aren't their credits. Mending sets the balances by the journal. Both give the faults that
// there are afterwards.
int check_ledger(int database, const tell_fault&);
int mend_ledger(int database, const tell_fault&);

// The task's block
char* tj_state();  // 100 bytes
void tj_begin(int database);
void ini_G_postings();

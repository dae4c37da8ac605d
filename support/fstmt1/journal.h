// The journal, as statements read it.
#pragma once
#include <unordered_map>
#include "inside.h"

struct posting {
  amount cents = 0;
  mlDMA account = 0;
  mlDMA centres[4] = {};
};
struct ledger_entry {
  mlDMA address = 0, document = 0;
  std::uint16_t day = 0, kind = 0, flags = 0;
  std::vector<posting> postings;
};
void read_entry(const record_buffer*, ledger_entry& out);

// What a long run shows, and whether the user wants it to end. Cheap enough for each record.
struct journal_progress {
  bool goes_on();
  std::int64_t read = 0;
  bool silent = false;  // while other stations wait
  bool stopped = false;
  std::uint32_t shown_at = 0;  // clock_ms
};

// Calls `each` for the entries of these days, until it gives false. False when the user has stopped it.
bool read_days(int db, int first, int last, journal_progress&,
               const std::function<bool(const ledger_entry&)>& each);
int first_day_of(int db);  // 0: the journal is empty
int last_day_of(int db);

// The share of an invoice that was paid within some days, in cents, posting by posting: they add up to 0.
struct cash_basis {
  int db;
  bool counts_itself(const ledger_entry&) const;  // other documents count whole
  // Invoices with payments in these days, or paid at once.
  std::set<mlDMA> settled_by(const ledger_entry&) const;  // their journal records
  std::vector<amount> paid_part(const ledger_entry& invoice, int first, int last) const;
  std::vector<amount> paid_until(const ledger_entry& invoice, int last) const;
};

// Line entries by account.
using lines_by_account = std::unordered_map<mlDMA, std::vector<int>>;
lines_by_account lines_of_accounts(const statement&, int company);
// Other lines, of a heading account and some centres, that the account is a part of.
lines_by_account headings_with_centres(const statement&, int company);

// Gives those lines of an account in which something counts that `names` centres: the whole account's, those
// of the centres, and the sum behind these, which has it once however many of them are named.
void for_lines_with(const statement& s, const std::vector<int>& lines, const auto& names, const auto& give) {
  bool is_named = false;
  for (const int n : lines) {
    const mlDMA centre = s.lines[n].centre;
    const bool is_sum = centre == all_centres, counts = is_sum ? is_named : !centre || names(centre);
    is_named = centre && !is_sum && (is_named || counts);
    if (counts) give(n);
  }
}

// Adds what a column's accounts had on this day.
bool add_balances(statement&, int company, const form_column&, int last, journal_progress&);

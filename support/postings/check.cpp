// Holds the balances against the journal.
#include "bookkit/company.h"
#include "ledger.h"
#include "postings.h"
#include "pws.h"
#include "record/check.h"
#include "slotio/items.h"
#include "tables/gl.h"
#include "tables/name.h"
#include "tables/tj.h"

namespace {

std::string money(amount cents) {
  char text[32];
  return num_text_scale_down(int64_to_text(cents, text, sizeof text - 1), money_decimals, sizeof text - 1);
}

struct wrong_balance {
  std::string whose;
  // What holds the balance: the account, or the customer or vendor record that a name links to,
  // not the name itself.
  mlDMA record;
  const partner_kind* partner;  // null: an account
  // Equal when only the shown balance of an account is off.
  amount is, should_be;
};

struct findings {
  std::vector<std::string> records;  // of the journal: nobody but a bookkeeper can mend these
  std::vector<wrong_balance> balances;
};

std::string journal_record_name(int db, const record_buffer* r) {
  const flag_scope quiet(current_pws(), flag::quiet);
  char date[12] = "00000000", name[160];
  date_day_to_mmddyyyy(static_cast<std::uint16_t>(fixed_int(r, tj::fixed::date)), date);
  // If the document can't be read, the name ends with the date.
  const record_ptr document(rcred(db, occ_value(r, tj::value::document, 1)));
  const std::string of = document ? std::string(" for ") + dadname(db, head_of(document.get())->file, false) +
                                        " " + text_in(document.get(), 1)
                                  : "";
  std::snprintf(name, sizeof name, "Journal record %llu of %.2s/%.2s/%.4s%.80s",
                static_cast<unsigned long long>(head_of(r)->address), date, date + 2, date + 4, of.c_str());
  return name;
}

// Good for one run: the sums only grow. Accounts are keyed by their record's address, because that
// is what a posting holds.
struct ledger_survey {
  int db;
  struct account {
    std::string number;
    std::int64_t flags;
    amount balance, shown, posted = 0;
  };
  std::map<mlDMA, account> accounts;
  // One map for each entry of partner_kinds, in the same order, keyed by the address of the name.
  std::map<mlDMA, amount> posted_to_names[std::size(partner_kinds)];
  findings found;

  void add_up(const record_buffer* r) {
    amount sum = 0, homeless = 0;
    for_each_posting(r, [&](mlDMA address, amount a) {
      sum += a;
      // Absolute amounts, so that a debit and a credit without an account don't cancel out: 500
      // and -500 make 1000.
      const auto at = accounts.find(address);
      const bool is_there = at != accounts.end();
      // A center by itself is in no trial balance.
      if (!is_there || at->second.flags & gl::flags::centre) homeless += std::abs(a);
      if (!is_there) return;
      // Also for a center, whose own balance is compared like that of other accounts.
      at->second.posted += a;
      for (std::size_t kind = 0; kind < std::size(partner_kinds); ++kind)
        if (at->second.flags & partner_kinds[kind].account_flag)
          posted_to_names[kind][occ_value(r, tj::value::name, 1)] += a;
    });
    if (sum)
      found.records.push_back(journal_record_name(db, r) + ": debits and credits differ by " + money(sum));
    if (homeless)
      found.records.push_back(journal_record_name(db, r) + ": " + money(homeless) +
                              " are posted to no account");
  }

  void compare_partners(const record_buffer* person) {
    for (std::size_t n = 0; n < std::size(partner_kinds); ++n) {
      const partner_kind& kind = partner_kinds[n];
      const record_ptr partner(rcred(db, occ_value(person, kind.link, 1)));
      // A name without postings gets 0 here, so that a balance nobody posted is found as well.
      const amount is = fixed_int(partner.get(), kind.balance),
                   posted = posted_to_names[n][head_of(person)->address];
      // A name without a record of this kind has no balance to compare, as in move_partner.
      if (partner && is != posted)
        found.balances.push_back({kind.word + (" " + text_in(person, name::text::code)),
                                  head_of(partner.get())->address, &kind, is, posted});
    }
  }

  // The order matters: add_up looks its accounts up, so they are loaded before the journal is
  // read, and balances can be compared only when all of the journal is summed.
  void run() {
    for_each_record(db, gl::table, [&](const record_buffer* r) {
      accounts[head_of(r)->address] = {text_in(r, gl::text::number), fixed_int(r, gl::fixed::flags),
                                       fixed_int(r, gl::fixed::balance),
                                       fixed_int(r, gl::fixed::shown_balance)};
    });
    for_each_record(db, tj::table, [&](const record_buffer* r) {
      if (counts(r)) add_up(r);
    });
    for (const auto& [address, a] : accounts)
      if (a.balance != a.posted || a.shown != a.posted)
        found.balances.push_back({"account " + a.number, address, nullptr, a.balance, a.posted});
    for_each_record(db, name::table, [&](const record_buffer* r) { compare_partners(r); });
  }
};

// The books of one moment: stations that want to post wait meanwhile.
findings survey_ledger(int db) {
  ledger_survey survey{db};
  // Without a table of accounts there is nothing to find. A survey that fails becomes a finding
  // itself, so that the count isn't 0.
  if (has_table(db, gl::table) && !look_undisturbed(db, [&] { survey.run(); }))
    survey.found.records.push_back("The journal can't be checked.");
  return survey.found;
}

// By the difference, which stays the same whatever has been posted since.
bool correct(int db, const wrong_balance& wrong) {
  record_ptr r(rcredl(db, wrong.record));
  if (!r) return false;
  // If a balance is 500 and should be 700, 200 is added; when 50 were posted since the survey, 550
  // becomes 750, which is right. A difference of 0 has its use too: add_to_account then copies the
  // balance to the shown one.
  const amount by = wrong.should_be - wrong.is;
  if (wrong.partner)
    put_fixed_int(r.get(), wrong.partner->balance, fixed_int(r.get(), wrong.partner->balance) + by);
  else
    add_to_account(r.get(), by);
  // False leaves the balance out of the messages of mend_ledger; its closing check looks at it
  // again.
  return rcwrtd(db, r);
}

}

int check_ledger(int database, const tell_fault& tell) {
  const findings found = survey_ledger(database);
  for (const std::string& fault : found.records) tell(fault.c_str());
  for (const wrong_balance& b : found.balances)
    tell((b.is == b.should_be ? "Lists show another balance of " + b.whose + " than " + money(b.is)
                              : "The balance of " + b.whose + " is " + money(b.is) + ", the journal gives " +
                                    money(b.should_be))
             .c_str());
  // Both kinds count, also the journal records that mend_ledger leaves alone.
  return static_cast<int>(found.records.size() + found.balances.size());
}

int mend_ledger(int database, const tell_fault& tell) {
  if (!has_table(database, gl::table)) return 0;
  // A lock for the whole mending, on a key made from the accounts' file. Two menders with the same
  // findings would both add the difference: 500 would go to 700 and then to 900.
  const std::uint64_t one_mender = chain_key(dadfil(database, gl::table));
  // Who doesn't get the lock changes nothing and only reports.
  if (!rcdlok(database, one_mender)) return check_ledger(database, tell);
  // The survey is made under the lock, so it sees what an earlier mender has set. The loop keeps
  // the whole temporary alive, though it names only its balances.
  for (const wrong_balance& b : survey_ledger(database).balances)
    if (correct(database, b))
      tell(("The balance of " + b.whose + " was set from " + money(b.is) + " to " + money(b.should_be))
               .c_str());
  rcdunlok(database, one_mender);
  // A new survey, so that the result counts what is still wrong and not what was mended.
  return check_ledger(database, tell);
}

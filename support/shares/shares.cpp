/*
 * Keeps entries in the share table that tell what a check or an invoice is for, so that checks are
 * found by order, receipt, credit memo or payee, and invoices by their order. When a document has
 * changed, note_shares renews the entries that depend on it and then notes the subjects concerned,
 * which changed_subjects lists and forget_changes removes. The same table thus holds entries of
 * documents, notes of changes, and the entry "*" that tells that it is complete. make_shares fills
 * it from the checks and invoices that are there and writes "*" last; check_shares compares it
 * with them, and mend_shares fills it again.
 */
#include "shares.h"

#include <utility>

#include "bookkit/bookkit.h"
#include "bookkit/company.h"
#include "pws.h"
#include "record/keeping.h"
#include "slotio/items.h"
#include "tables/bq.h"
#include "tables/cd.h"
#include "tables/cr.h"
#include "tables/gl.h"
#include "tables/ko.h"
#include "tables/nv.h"
#include "tables/share.h"
#include "tables/tj.h"
#include "tables/vb.h"

// Descriptions ----------------------------------------------------------------------------------------------

std::string known_by(const std::string& description) {
  // Line freight keeps its beginning and its order, and loses what stands between. The last
  // mention counts, as in order_in, which reads the result.
  if (const std::size_t order = description.rfind(its_order_begins);
      order != description.npos && description.starts_with(line_freight_begins))
    return line_freight_begins + description.substr(order);
  // Other descriptions are cut down to the part from the order up to the customers. One that lacks
  // either mark stays whole.
  const std::size_t begin = description.find(order_begins), end = description.find(customers_begins);
  if (begin == description.npos || end == description.npos) return description;
  return description.substr(begin, end - begin);
}

// Takes both forms that known_by leaves: the order at the beginning, or behind the last mention of
// one. Without either the result is "", which callers take for no order.
std::string order_in(const std::string& line) {
  if (line.starts_with(order_begins)) return line.substr(order_begins.size());
  const std::size_t at = line.rfind(its_order_begins);
  return at == line.npos ? "" : line.substr(at + its_order_begins.size());
}

// An order goes first. A credit without one is its own subject, and add_subjects builds the same
// text from a credit memo's number, so the two must stay alike.
std::string subject_of(const std::string& known) {
  const std::string order = order_in(known);
  return order.empty() && known.starts_with(credit_begins) ? known : order;
}

std::string receipt_in(const std::string& memo) {
  // Both marks are needed: a memo that merely begins alike names no receipt, and entry_for_check
  // then gives its check no subjects.
  const std::size_t end = memo.find(memo_goes_on);
  if (!memo.starts_with(memo_begins) || end == memo.npos) return "";
  return memo.substr(memo_begins.size(), end - memo_begins.size());
}

// A list "12, 15,,12" gives "12" and "15": blanks are trimmed, and empty or repeated ones fall
// away.
std::set<std::string> orders_in(const std::string& memo) {
  std::set<std::string> orders;
  const std::string all = order_in(memo);
  for (std::size_t from = 0; from < all.size();) {
    const std::size_t comma = std::min(all.find(',', from), all.size());
    if (const std::string order = trimmed(all.substr(from, comma - from)); !order.empty())
      orders.insert(order);
    // Behind the last order comma is the length of the text, so this steps past the end and the
    // loop stops.
    from = comma + 1;
  }
  return orders;
}

// Entries ---------------------------------------------------------------------------------------------------

namespace {

using text = share::text;
using value = share::value;

constexpr int number_field = 1;  // of each document that is looked up here

record_ptr read(int db, mlDMA address) { return record_ptr(rcred(db, address)); }
std::string number_of(int db, mlDMA address) { return text_in(read(db, address).get(), number_field); }
bool is_voided(const record_buffer* r, fixed_place flags) { return fixed_int(r, flags) & cd::flags::voided; }
// is_voided tests the bit of checks on records of other tables too, which holds only while they
// share it.
static_assert(cd::flags::voided == vb::flags::voided && cd::flags::voided == nv::flags::voided);

// Notes of changes and the entry "*" bear no document and are passed over, so they never turn up
// as a check or an invoice.
std::vector<mlDMA> documents_at(int db, index_cursor& entries) {
  std::vector<mlDMA> all;
  for (mlDMA at = entries.first(); at; at = entries.next())
    if (const mlDMA document = occ_value(read(db, at).get(), value::document, 1)) all.push_back(document);
  return all;
}

mlDMA entry_of(int db, mlDMA document) {
  return index_cursor(db, share::table, share::index::document).is(document).first();
}

// What the entry of a document must tell.
struct entry {
  // Checks fill the subjects and the payee, invoices the order. The order is a record's address,
  // while subjects are texts, since memos and descriptions name orders by number.
  std::set<std::string> subjects;
  mlDMA order = 0, payee = 0;

  bool is_empty() const { return subjects.empty() && !order && !payee; }
  bool is_in(const record_buffer* r) const {
    // Subjects that stand there beyond the wanted ones are no difference, because keep_entry
    // leaves old ones in place. Nor is a payee that stands there when none is wanted; the order
    // must match exactly.
    std::set<std::string> there;
    for (int n = occ_count(r, text::subject); n > 0; --n) there.insert(text_in(r, text::subject, n));
    return std::ranges::includes(there, subjects) && order == occ_value(r, value::order, 1) &&
           (!payee || payee == occ_value(r, value::payee, 1));
  }
};

// A line is on account when it is posted to a payable account and pays no bill that still stands.
// Voiding a bill therefore turns its line into money on account, which is why keep_entries looks
// at the checks of a changed bill.
bool has_money_on_account(int db, const record_buffer* check, const record_buffer* journal) {
  for (int line = occ_count(check, cd::text::applied); line > 0; --line) {
    const int posting = static_cast<int>(number_in(check, cd::text::line_posting, line));
    if (!posting || text_in(check, cd::text::description, line).starts_with(more_begins)) continue;
    const record_ptr invoice = read(db, occ_value(check, cd::value::paid, line));
    if (invoice && !is_voided(invoice.get(), vb::fixed::flags)) continue;
    const record_ptr account = read(db, occ_value(journal, tj::value::account, posting));
    if (account && fixed_int(account.get(), gl::fixed::flags) & gl::flags::payable) return true;
  }
  return false;
}

entry entry_for_check(int db, const record_buffer* check) {
  entry e;
  // An empty entry makes keep_entry delete the one that stands, so a voided or missing check is no
  // longer found.
  if (!check || is_voided(check, cd::fixed::flags)) return e;
  const record_ptr journal = read(db, occ_value(check, cd::value::journal, 1));
  // Comes before the memo is looked at: a check without a receipt may still have money on account,
  // and is then found by its payee alone.
  if (has_money_on_account(db, check, journal.get())) e.payee = occ_value(journal.get(), tj::value::name, 1);
  const std::string memo = text_in(check, cd::text::memo), receipt = receipt_in(memo);
  if (receipt.empty()) return e;
  // The subjects are gathered from the memo's orders, the receipt itself, what the lines are for,
  // and the orders that the receipt has paid by now.
  e.subjects = orders_in(memo);
  e.subjects.insert(memo_begins + receipt);
  for (int line = occ_count(check, cd::text::description); line > 0; --line)
    e.subjects.insert(subject_of(known_by(text_in(check, cd::text::description, line))));
  e.subjects.merge(orders_paid_by(
      read(db, index_cursor(db, cr::table, cr::index::number).is(receipt.c_str()).first()).get()));
  // Lines without an order or a credit have added "", which would join unrelated checks under one
  // subject.
  e.subjects.erase("");
  return e;
}

entry entry_for_invoice(const record_buffer* invoice) {
  return {{}, invoice ? occ_value(invoice, nv::value::order, 1) : 0, 0};
}

bool keep_entry(int db, mlDMA document, const entry& e) {
  record_ptr r(rcredl(db, entry_of(db, document)));
  // A document with nothing to tell has no entry. One that never had any is done already.
  if (e.is_empty()) return !r || rcdel(db, r);
  if (r && e.is_in(r.get())) return true;
  if (!r) r.reset(rcalc(db, dadfil(db, share::table)));
  occ_put_value(r.get(), value::document, 1, document);
  occ_put_value(r.get(), value::order, 1, e.order);
  occ_put_value(r.get(), value::payee, 1, e.payee);
  // A receipt may be gone by now, or pay other orders: then only its checks still know those.
  std::set<std::string> subjects = e.subjects;
  for (int n = occ_count(r.get(), text::subject); n > 0; --n)
    subjects.insert(text_in(r.get(), text::subject, n));
  int n = 0;
  for (const std::string& subject : subjects) occ_put_text2(r.get(), text::subject, ++n, subject.c_str());
  return rcwrtd(db, r) != 0;
}

// Reads the check afresh, so a check that is gone loses its entry.
bool keep_check(int db, mlDMA check) {
  return keep_entry(db, check, entry_for_check(db, read(db, check).get()));
}

// What a change concerns ------------------------------------------------------------------------------------

struct tables {
  int order, bought, bill, invoice, receipt, check;
  explicit tables(int db)
      : order(company_table(db, T_ORDER, ko::table)),
        bought(company_table(db, T_BQ, bq::table)),
        bill(company_table(db, T_VB, vb::table)),
        invoice(company_table(db, T_INVOICE, nv::table)),
        receipt(company_table(db, T_CR, cr::table)),
        check(company_table(db, T_CD, cd::table)) {}
};

// "1234-2" belongs to order "1234". A number without a dash stays whole.
std::string order_of_purchase(const std::string& number) { return number.substr(0, number.rfind('-')); }
std::string order_of_bill(int db, const record_buffer* bill) {
  return order_of_purchase(number_of(db, occ_value(bill, vb::value::order, 1)));
}

// Collects the subjects under which checks may be concerned by this document, spelt as
// entry_for_check spells them; with another spelling note_change would find no checks and note
// nothing.
void add_subjects(int db, const record_buffer* r, const tables& t, std::set<std::string>& all) {
  const int table = r ? head_of(r)->file : 0;
  if (!table) return;
  if (table == t.order) all.insert(text_in(r, ko::text::number));
  if (table == t.bought) all.insert(order_of_purchase(text_in(r, bq::text::number)));
  if (table == t.bill) all.insert(order_of_bill(db, r));
  if (table == t.invoice) {
    all.insert(number_of(db, occ_value(r, nv::value::order, 1)));
    for (int n = occ_count_values(r, nv::value::receipts); n > 0; --n)
      all.insert(memo_begins + number_of(db, occ_value(r, nv::value::receipts, n)));
    if (fixed_int(r, nv::fixed::flags) & nv::flags::credit_memo) {
      all.insert(credit_begins + text_in(r, nv::text::number));
      // A credit memo also concerns what the credited invoice does: its order and its receipts.
      add_subjects(db, read(db, occ_value(r, nv::value::credited, 1)).get(), t, all);
    }
  }
  if (table == t.receipt) {
    all.insert(memo_begins + text_in(r, cr::text::number));
    all.merge(orders_paid_by(r));
  }
  if (table == t.check) {
    all.merge(entry_for_check(db, r).subjects);
    // The orders of the bills paid are added here alone: the check's own entry knows them only if
    // its memo, lines or receipt name them.
    for (int n = occ_count_values(r, cd::value::paid); n > 0; --n)
      all.insert(order_of_bill(db, read(db, occ_value(r, cd::value::paid, n)).get()));
  }
}

// The entries of the document itself, and of the checks that depend on it.
bool keep_entries(int db, mlDMA document, const record_buffer* r, const record_buffer* now, const tables& t) {
  // `r` is the version that says which checks to look at, `now` the one that entries are made
  // from, null when the document is gone. note_shares calls this for the old and the new version,
  // so checks of a receipt that an invoice has lost are renewed too.
  const int table = head_of(r)->file;
  if (table == t.check) return keep_entry(db, document, entry_for_check(db, now));
  if (table == t.invoice && !keep_entry(db, document, entry_for_invoice(now))) return false;
  std::vector<mlDMA> checks;
  const auto add_those_of = [&](const std::string& receipt) {
    std::ranges::copy(checks_for(db, memo_begins + receipt), std::back_inserter(checks));
  };
  if (table == t.receipt) add_those_of(text_in(r, cr::text::number));
  if (table == t.invoice)  // it may be for another order now
    for (int n = occ_count_values(r, nv::value::receipts); n > 0; --n)
      add_those_of(number_of(db, occ_value(r, nv::value::receipts, n)));
  if (table == t.bill)
    for (int n = occ_count_values(r, vb::value::checks); n > 0; --n)
      checks.push_back(occ_value(r, vb::value::checks, n));
  return std::ranges::all_of(checks, [db](mlDMA check) { return keep_check(db, check); });
}

bool note_change(int db, const std::string& subject) {
  // A subject for which no check is known has had nothing paid, so a change to it needs no note.
  // The entries must be up to date before this is asked.
  if (subject.empty() || checks_for(db, subject).empty()) return true;
  record_ptr r(rcalc(db, dadfil(db, share::table)));
  occ_put_text2(r.get(), text::changed, 1, subject.c_str());
  return rcwrtd(db, r) != 0;
}

// Making it -------------------------------------------------------------------------------------------------

constexpr char all_noted[] = "*";  // the subject of the entry that tells so

bool is_complete(int db) {
  // The table is tested first, so that the index isn't opened without it.
  return has_table(db, share::table) &&
         index_cursor(db, share::table, share::index::subject).is(all_noted).first();
}

std::vector<mlDMA> all_of(int db, const char* table) {
  std::vector<mlDMA> all;
  if (has_table(db, table))
    for (mlDMA at = mlfirst(db, dadfil(db, table)); at; at = mlget(db, at, 1)) all.push_back(at);
  return all;
}

// Others work meanwhile, and note what they file.
bool in_parts(int db, const std::vector<mlDMA>& all, const std::function<bool(mlDMA)>& each,
              const std::function<void(std::size_t done)>& tell) {
  // Each part is a change of its own, so others wait for 200 documents at most: 450 are done as
  // 200, 200 and 50, with word of the progress after 200 and 400.
  constexpr std::size_t part = 200;
  constexpr std::uint16_t tasks_end = 3;
  for (std::size_t from = 0; from < all.size(); from += part) {
    // Stopping leaves the table without "*", so the next make_shares begins again. Entries already
    // made pass is_in there and aren't written twice.
    if (get_global_record()->shutdown_state == tasks_end) return false;  // the next station goes on with it
    if (from) tell(from);
    if (!all_or_nothing(db, [&] {
          return std::all_of(all.begin() + from, all.begin() + std::min(from + part, all.size()), each);
        }))
      return false;
  }
  return true;
}

// Somebody may have got too much before anybody noted changes. What is older than a year is let go.
bool note_last_year(int db, const std::vector<mlDMA>& checks) {
  constexpr int year = 366;
  std::set<std::string> subjects;
  for (const mlDMA check : checks)
    if (const record_ptr r = read(db, check);
        r && fixed_int(read(db, occ_value(r.get(), cd::value::journal, 1)).get(), tj::fixed::date) + year >=
                 today())
      subjects.merge(entry_for_check(db, r.get()).subjects);
  return all_or_nothing(db, [&] {
    return std::ranges::all_of(subjects, [db](const std::string& s) { return note_change(db, s); });
  });
}

bool tell_completeness(int db) {
  // mend_shares fills a table that is already complete, which must not get a second "*".
  return is_complete(db) || all_or_nothing(db, [db] {
           record_ptr r(rcalc(db, dadfil(db, share::table)));
           occ_put_text2(r.get(), text::subject, 1, all_noted);
           return rcwrtd(db, r) != 0;
         });
}

bool fill(int db, const std::function<void(int percent)>& tell = nullptr) {
  const std::vector<mlDMA> checks = all_of(db, cd::table), invoices = all_of(db, nv::table);
  const auto keep_one = [db](mlDMA check) { return keep_check(db, check); };
  const auto keep_invoice = [db](mlDMA at) {
    return keep_entry(db, at, entry_for_invoice(read(db, at).get()));
  };
  int told = 0;
  const auto tell_done = [&](std::size_t done) {
    // With 300 checks and 700 invoices, 200 checks are 20 percent, and 200 invoices more make (300
    // + 200) / 1000, or 50. in_parts tells nothing before its first part is done, so the sum isn't
    // 0 here.
    const int percent = static_cast<int>(100 * done / (checks.size() + invoices.size()));
    // A percentage that was told last isn't told again.
    if (!tell || percent == std::exchange(told, percent)) return;
    // Callers work with messages turned off; they are let through just for this call.
    const flag_scope heard(current_pws(), flag::quiet, false);
    tell(percent);
  };
  if (!in_parts(db, checks, keep_one, tell_done)) return false;
  if (!in_parts(db, invoices, keep_invoice, [&](std::size_t n) { tell_done(checks.size() + n); }))
    return false;
  // The order matters: note_change finds checks through the entries made above, and "*" must come
  // last, since make_shares does nothing more once it is there.
  return note_last_year(db, checks) && tell_completeness(db);
}
}

std::set<std::string> orders_paid_by(const record_buffer* receipt) {
  std::set<std::string> orders;
  const flag_scope quiet(current_pws(), flag::quiet);
  // Without a receipt there are no orders. Invoices that can't be read are skipped, and one
  // without an order adds "", which is taken out below.
  for (int line = receipt ? occ_count_values(receipt, cr::value::paid) : 0; line > 0; --line)
    if (const record_ptr invoice = read(receipt->database, occ_value(receipt, cr::value::paid, line)))
      orders.insert(number_of(receipt->database, occ_value(invoice.get(), nv::value::order, 1)));
  orders.erase("");
  return orders;
}

// `before` is null for a new document. On false some entries may have been written already, so the
// caller has to take the whole change back.
bool note_shares(int db, mlDMA document, const record_buffer* before) {
  if (!floral_mode() || !has_table(db, share::table)) return true;
  const flag_scope quiet(current_pws(), flag::quiet);
  const tables t(db);
  const record_ptr now = read(db, document);
  std::set<std::string> changed;
  // Both versions count: a check that moves from order 12 to 15 concerns both. Its entry keeps 12
  // beside 15, so note_change still finds it under either.
  for (const record_buffer* r : {before, static_cast<const record_buffer*>(now.get())}) {
    if (!r) continue;
    if (!keep_entries(db, document, r, now.get(), t)) return false;
    add_subjects(db, r, t, changed);
  }
  // Notes come after the loop, when the entries of both versions are in place; the set keeps a
  // subject that both share from being noted twice.
  return std::ranges::all_of(changed, [db](const std::string& s) { return note_change(db, s); });
}

bool make_shares(int db, const std::function<void(int percent)>& tell) {
  if (is_complete(db)) return true;
  const flag_scope quiet(current_pws(), flag::quiet);
  return dadfil(db, share::table) && in_one_run([&] { return fill(db, tell); });
}

int check_shares(int db, const tell_fault& tell) {
  const flag_scope quiet(current_pws(), flag::quiet);
  // A table that isn't complete would report documents that simply haven't had their turn, so it
  // counts as without faults.
  if (!is_complete(db)) return 0;
  int faults = 0;
  index_cursor entries(db, share::table, share::index::document);
  const auto compare = [&](const char* table, const char* kind, const auto& entry_for) {
    for_each_record(db, table, [&](const record_buffer* r) {
      const entry e = entry_for(r);
      // Looks only for what is missing. An entry that tells more than its document does, or
      // belongs to one with nothing to tell, is no fault.
      if (e.is_empty() || e.is_in(read(db, entries.is(head_of(r)->address).first()).get())) return;
      ++faults;
      tell((kind + text_in(r, number_field) + " isn't found by what it is for").c_str());
    });
  };
  compare(cd::table, "Check ", [db](const record_buffer* r) { return entry_for_check(db, r); });
  compare(nv::table, "Invoice ", entry_for_invoice);
  return faults;
}

int mend_shares(int db, const tell_fault& tell) {
  const int faults = check_shares(db, tell);
  const flag_scope quiet(current_pws(), flag::quiet);
  // The result is what remains: 0 when there was nothing to mend or the filling has succeeded,
  // else the number found before.
  return faults && !fill(db) ? faults : 0;
}

std::vector<mlDMA> checks_for(int db, const std::string& subject) {
  index_cursor entries(db, share::table, share::index::subject);
  return documents_at(db, entries.is(subject.c_str()));
}
std::vector<mlDMA> checks_on_account(int db, mlDMA payee) {
  index_cursor entries(db, share::table, share::index::payee);
  return documents_at(db, entries.is(payee));
}
std::vector<mlDMA> invoices_for(int db, mlDMA order) {
  index_cursor entries(db, share::table, share::index::order);
  return documents_at(db, entries.is(order));
}

// May name orders that the check's receipt no longer pays, as keep_entry doesn't drop them.
std::set<std::string> subjects_noted_for(int db, mlDMA check) {
  std::set<std::string> all;
  const record_ptr r = read(db, entry_of(db, check));
  for (int n = r ? occ_count(r.get(), text::subject) : 0; n > 0; --n)
    all.insert(text_in(r.get(), text::subject, n));
  return all;
}

// A subject may have been noted several times, and each note comes with its address, which is what
// forget_changes takes.
std::multimap<std::string, mlDMA> changed_subjects(int db) {
  std::multimap<std::string, mlDMA> all;
  index_cursor entries(db, share::table, share::index::changed);
  for (mlDMA at = entries.all().first(); at; at = entries.next())
    all.emplace(text_in(read(db, at).get(), text::changed), at);
  return all;
}

// Deletes just the notes it is given, so one that was added since the list was read stays for the
// next time. A note that is already gone counts as forgotten.
bool forget_changes(int db, const std::vector<mlDMA>& entries) {
  return entries.empty() || all_or_nothing(db, [&] {
           return std::ranges::all_of(entries, [db](mlDMA at) {
             record_ptr r(rcredl(db, at));
             return !r || rcdel(db, r);
           });
         });
}

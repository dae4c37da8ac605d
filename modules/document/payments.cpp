/*
 * Shares out checks and receipts among the departments that owe an invoice, and keeps them in step
 * when that invoice moves to another account or lets its payments go. An invoice's posted lines
 * are read into `departments`, which then goes from payment line to payment line and gathers what
 * each department has paid. The resulting shares are kept in the payment's record and posted
 * behind the lines of its entry. To change a payment, its entry is locked and stripped of the old
 * shares, its lines are changed, and the new shares are added before it is posted again. The
 * questions put to the clerk before filing are here too.
 */
#include "payments.h"

#include <set>
#include <utility>

#include "alerts/alerts.h"
#include "get/journals.h"
#include "journal.h"
#include "lines.h"
#include "postings/parted.h"
#include "postings/postings.h"
#include "records.h"
#include "rightskit/rightskit.h"
#include "tables/cd.h"
#include "tables/cr.h"
#include "tables/name.h"
#include "tables/nv.h"
#include "tables/tj.h"
#include "tables/vb.h"

// Checks and receipts are both read through the names of `cr` below. Should one of these fields
// move in one table alone, the build stops here.
static_assert(cd::value::paid == cr::value::paid && cd::text::applied == cr::text::applied &&
              cd::text::line_posting == cr::text::line_posting && cd::flags::voided == cr::flags::voided &&
              cd::text::share == cr::text::share && cd::text::share_line == cr::text::share_line &&
              cd::value::share_centre == cr::value::share_centre);

// A bill is paid by checks, and an invoice by receipts.
static table_slot payments_table(const filing& f) { return f.notes.kind->table == T_VB ? T_CD : T_CR; }

// Goes through the journals of the name that the invoice had before this filing, since its
// payments were posted under that one. The addresses are gathered first, and callers lock and
// change the payments after the walk is over.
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

// Departments -----------------------------------------------------------------------------------------------

namespace {

bool is_void(const record_buffer* payment) {
  return fixed_int(payment, cr::fixed::flags) & cr::flags::voided;
}

// An invoice that was posted to no centre may be shared out among departments: each owes its own part.
struct departments {
  amount total = 0;                    // above 0: it is to be paid
  std::map<mlDMA, amount> parts = {};  // by centre
  amount paid = 0;                     // by payments that have been shared out
  std::map<mlDMA, amount> given = {};  // each department's part of that
  // Without parts there is nothing to share out, so the totals don't matter then. With parts, the
  // total matters as well, because each share is a proportion of it.
  bool owe_the_same(const departments& d) const {
    return parts == d.parts && (parts.empty() || total == d.total);
  }
};

// `lines`: those from the one that is owed on.
departments departments_in(std::span<const posting_line> lines, table_slot payments) {
  departments d;
  // When the owed line itself names a centre, that one owes it all, and there is nothing to share
  // out.
  if (lines.empty() || lines[0].part[0]) return d;
  // A bill is owed with a credit, which is below 0, and an invoice with a debit. Turning the sign
  // for bills makes both totals positive: a bill posted at -100 has a total of 100.
  const int side = payments == T_CD ? -1 : 1;
  d.total = side * lines[0].amount;
  for (const posting_line& line : lines)
    if (line.part[0] && line.account == lines[0].account) d.parts[line.part[0]] += side * line.amount;
  return d;
}

// Posting numbers count from 1, so the highest one is also how many lines the document's own part
// of the entry has. 0 means that it names none.
std::size_t last_posting_in(const record_buffer* document, std::initializer_list<int> fields) {
  std::size_t last = 0;
  for (const int field : fields) {
    const column numbers(document, field);
    for (int n = numbers.lines(); n; --n) last = std::max<std::size_t>(last, numbers.number(n));
  }
  return last;
}

// What departments get stands behind the lines that the payment's record names, and changes no account.
std::vector<posting_line> own_lines(const record_buffer* payment, std::vector<posting_line> lines) {
  const std::size_t last = last_posting_in(payment, {cr::text::line_posting, cr::text::discount_posting,
                                                     cr::text::receipt_posting, cr::text::bank_posting});
  // Lines behind the last named one are shares only if they come to 0 on each account, like -60 on
  // no centre with 40 and 20 on two departments. If one account doesn't, they all belong to the
  // entry itself and must stay.
  std::map<mlDMA, amount> behind;
  for (std::size_t n = last; n < lines.size(); ++n) behind[lines[n].account] += lines[n].amount;
  const bool shares = std::ranges::all_of(behind, [](const auto& sum) { return !sum.second; });
  if (shares && last < lines.size()) lines.resize(last);
  return lines;
}

// Who has paid all has paid each department's whole part; what is paid beyond that belongs to none.
bool pays_all(amount paid, amount total) {
  // Both must have the same sign, so a refund doesn't settle an invoice. With a total of 0,
  // whatever is paid pays all, which keeps part_of from dividing by that 0.
  return paid && (!total || ((paid < 0) == (total < 0) && std::abs(paid) >= std::abs(total)));
}
// Of a part of 120 in a total of 200, a payment of 50 covers 30. A payment of 250 covers the 120
// and no more.
amount part_of(amount paid, amount part, amount total) {
  return pays_all(paid, total) ? part : rounded_product(paid, part, total);
}

// Without the credit memos that are taken off the invoice.
departments departments_on(const record_buffer* invoice, table_slot payments) {
  // The lines are read from the owed one on, as departments_in takes its account and total from
  // the first.
  const int owed = payments == T_CD ? vb::text::account_posting : nv::text::account_posting;
  return departments_in(postings_in(journal_of(invoice).get(), number_in(invoice, owed)), payments);
}

// What a department pays with one line of a payment. The payment's record keeps these.
struct share {
  int line;
  mlDMA centre;
  amount paid;
};

// Older payments have their shares only in the journal, which adds up those of all lines. What rounding
// leaves belongs to the first line.
std::vector<share> posted_shares(const record_buffer* payment) {
  // Works the shares out again from each line's applied amount and its invoice's parts, and takes
  // them off the sums in the journal. What is then left over is rounding.
  const std::vector<posting_line> posted = postings_in(journal_of(payment).get());
  const std::size_t own = own_lines(payment, posted).size();
  if (own == posted.size()) return {};
  const bool bill = belongs_to(payment, T_CD);
  std::map<std::pair<mlDMA, mlDMA>, amount> left;  // by account and centre
  // Checks debit what is owed and receipts credit it, so the sign is turned for receipts to count
  // both as amounts paid.
  for (const posting_line& l : std::span(posted).subspan(own))
    if (l.part[0]) left[{l.account, l.part[0]}] += bill ? l.amount : -l.amount;
  std::vector<share> shares;
  std::map<mlDMA, int> first_line;  // by account
  const column owed(payment, cr::text::line_posting), applied(payment, cr::text::applied);
  // Counting down leaves the lowest line of each account in `first_line`.
  for (int line = occ_count_values(payment, cr::value::paid); line; --line) {
    const auto n = static_cast<std::size_t>(owed.number(line));
    const mlDMA address = occ_value(payment, cr::value::paid, line);
    // A line posted to a department has no shares behind it, and one without an invoice or a
    // posting has no parts to work with.
    if (!address || !n || n > own || posted[n - 1].part[0]) continue;
    const record_ptr invoice = read_of(payment->database, bill ? T_VB : T_INVOICE, address);
    const departments d = departments_on(invoice.get(), bill ? T_CD : T_CR);
    if (!d.parts.empty()) first_line[posted[n - 1].account] = line;
    for (const auto& [centre, part] : d.parts) {
      shares.push_back({line, centre, part_of(applied.number(line), part, d.total)});
      left[{posted[n - 1].account, centre}] -= shares.back().paid;
    }
  }
  // Bank and discount accounts are among these sums too. They have no entry in `first_line` unless
  // an owed line stands on the same account, and are passed over.
  for (const auto& [where, rest] : left)
    if (const auto line = first_line.find(where.first); rest && line != first_line.end())
      shares.push_back({line->second, where.second, rest});
  return shares;
}

// The three lists run side by side: entry n of each makes one share. If the record has kept none,
// the journal is asked.
std::vector<share> shares_in(const record_buffer* payment) {
  const column paid(payment, cr::text::share), lines(payment, cr::text::share_line);
  if (!paid.lines()) return posted_shares(payment);
  std::vector<share> shares;
  for (int n = 1; n <= paid.lines(); ++n)
    shares.push_back(
        {static_cast<int>(lines.number(n)), occ_value(payment, cr::value::share_centre, n), paid.number(n)});
  return shares;
}

void put_shares(record_buffer* payment, const std::vector<share>& shares) {
  column paid, lines;
  // The old centres go first, while the two columns start out empty, so nothing of a longer former
  // list is left behind.
  occ_put_value(payment, cr::value::share_centre, 0, 0);
  for (int n = 1; const share& s : shares) {
    paid.put_number(n, s.paid);
    lines.put_number(n, s.line);
    occ_put_value(payment, cr::value::share_centre, n++, s.centre);
  }
  paid.put_into(payment, cr::text::share);
  lines.put_into(payment, cr::text::share_line);
}

}

// Both records must agree: the invoice lists the memo, and the memo is a credit memo whose first
// credited invoice is this one. The list alone doesn't prove that it takes something off.
std::vector<record_ptr> memos_on(const record_buffer* invoice) {
  std::vector<record_ptr> memos;
  for (int n = occ_count_values(invoice, nv::value::credited); n; --n) {
    record_ptr memo = read_of(invoice->database, T_INVOICE, occ_value(invoice, nv::value::credited, n));
    if (fixed_int(memo.get(), nv::fixed::flags) & nv::flags::credit_memo &&
        occ_value(memo.get(), nv::value::credited, 1) == head_of(invoice)->address)
      memos.push_back(std::move(memo));
  }
  return memos;
}

namespace {

// What credit memos have taken off the invoice, nobody pays.
void take_memos_off(const record_buffer* invoice, departments& d) {
  // A memo that isn't posted, or whose journal is voided, takes nothing off.
  for (const record_ptr& memo : memos_on(invoice)) {
    const record_ptr journal = journal_of(memo.get());
    if (!journal || fixed_int(journal.get(), tj::fixed::flags) & tj::flags::voided) continue;
    const departments taken =
        departments_in(postings_in(journal.get(), number_in(memo.get(), nv::text::account_posting)), T_CR);
    // The memo's owed line is a credit, so its total is below 0 and adding it lowers the
    // invoice's: 100 and -30 leave 70. A department that only the memo names gets a part below 0.
    d.total += taken.total;
    for (const auto& [centre, part] : taken.parts) d.parts[centre] += part;
  }
}

// The same invoice may stand on several lines of a payment, and each of them counts with its own
// shares.
void count_paid(const record_buffer* payment, mlDMA invoice, departments& d) {
  const std::vector<share> shares = shares_in(payment);
  for (int line = occ_count_values(payment, cr::value::paid); line; --line) {
    if (occ_value(payment, cr::value::paid, line) != invoice) continue;
    d.paid += number_in(payment, cr::text::applied, line);
    for (const share& s : shares)
      if (s.line == line) d.given[s.centre] += s.paid;
  }
}

// With what all payments but this one have paid.
departments departments_of(const record_buffer* payment, mlDMA address) {
  const int db = payment->database;
  const bool bill = belongs_to(payment, T_CD);
  const table_slot payments = bill ? T_CD : T_CR;
  const record_ptr invoice = read_of(db, bill ? T_VB : T_INVOICE, address);
  departments d = departments_on(invoice.get(), payments);
  // Without departments nobody asks for the rest, so the other payments needn't be read.
  if (d.parts.empty()) return d;
  if (!bill) take_memos_off(invoice.get(), d);
  const int list = bill ? vb::value::checks : nv::value::receipts;
  // This payment is left out because its lines are added one by one in shares_of_line; counted
  // here as well, they would be paid twice. Void payments have paid nothing.
  for (int n = occ_count_values(invoice.get(), list); n; --n)
    if (const mlDMA other = occ_value(invoice.get(), list, n); other != head_of(payment)->address)
      if (const record_ptr r = read_of(db, payments, other); r && !is_void(r.get()))
        count_paid(r.get(), address, d);
  return d;
}

// A line that is `posted` to a department pays for that one alone. Else each department that owes the invoice
// gets what it should have paid by now, less what other payments have given it: whichever of them is voided
// and replaced, together they come to its part, to the cent.
std::vector<share> shares_of_line(const record_buffer* payment, int line, const posting_line& posted,
                                  departments& d) {
  std::vector<share> shares;
  const amount applied = number_in(payment, cr::text::applied, line);
  // `d` is changed here and must be handed on to the next line or payment of the same invoice,
  // which takes up where this one ends.
  d.paid += applied;
  if (const mlDMA own = posted.part[0]) {
    d.given[own] += applied;
    // What is posted to one department is counted as given in any case, but noted as a share only
    // where departments have shares.
    if (applied && departments_have_shares()) shares.push_back({line, own, applied});
    return shares;
  }
  // When all is paid, the ratio of 1 to 1 gives each department its whole part, so no rounding is
  // left open by the last payment.
  parted by_now = pays_all(d.paid, d.total) ? parted{1, 1} : parted{d.paid, d.total};
  for (const auto& [centre, part] : d.parts) {
    // With parts of 60 and 40, a first payment of 50 gives 30 and 20. A second of 50 pays all: 60
    // less 30 and 40 less 20. Had rounding given the first department 29 before, it would now get
    // 31.
    const amount now = by_now.next(part), paid = now - std::exchange(d.given[centre], now);
    if (paid) shares.push_back({line, centre, paid});
  }
  return shares;
}

// Expects the entry to hold the payment's own lines already and no shares, as it adds new ones to
// them.
void post_shares(const record_buffer* payment, const std::vector<share>& shares, journal_entry& e) {
  const column owed(payment, cr::text::line_posting), discounts(payment, cr::text::discount_posting),
      banks(payment, cr::text::bank_posting), applied(payment, cr::text::applied);
  // A posting number of 0 or beyond the entry gives an empty line, whose account 0 the loop below
  // can test.
  const auto posted = [&](amount n) {
    return n > 0 && n <= std::ssize(e.lines) ? e.lines[n - 1] : posting_line{};
  };
  // Lines that name no bank posting of their own went through the one for the whole receipt.
  const amount main_bank = number_in(payment, cr::text::receipt_posting);
  std::map<std::pair<mlDMA, mlDMA>, amount> sums;  // by account and centre
  // Kept from share to share of a line, so that the parts of its discount are rounded as one
  // series and not each for itself.
  std::map<int, parted> granted;                   // discounts, by line
  for (const auto& [line, centre, share] : shares) {
    const posting_line paid = posted(owed.number(line)), discount = posted(discounts.number(line)),
                       bank = posted(banks[line].empty() ? main_bank : banks.number(line));
    // A share can't be posted against a line that belongs to another department.
    if (!paid.account || (paid.part[0] && paid.part[0] != centre)) continue;
    // The owed line of a check has the sign of the applied amount, and that of a receipt the
    // opposite one. The share takes the sign of the line.
    const amount gross = paid.amount == applied.number(line) ? share : -share,
                 given = granted.try_emplace(line, discount.amount, paid.amount).first->second.next(gross);
    // Only what stands on no centre is shared out, for each of the three accounts by itself. A
    // check has 100 owed, -2 discount and -98 bank: a department with half of it gets 50, -1 and
    // -49, which come to 0.
    if (!paid.part[0]) sums[{paid.account, centre}] += gross;
    if (!discount.part[0]) sums[{discount.account, centre}] += given;
    if (!bank.part[0]) sums[{bank.account, centre}] -= gross + given;
  }
  centre_shares all{e};
  for (const auto& [where, debit] : sums) all.give(where.first, where.second, debit);
  // Comes after the last give, when the sums of all departments are in.
  all.take_from_none();
}
}

void share_out_payment(record_buffer* payment, journal_entry& e) {
  // One entry for each invoice, filled at its first line and used by the later ones, so that two
  // lines for the same invoice don't both start from the beginning.
  std::map<mlDMA, departments> owing;
  std::vector<share> shares;
  const column postings(payment, cr::text::line_posting);
  for (int line = 1; line <= postings.lines(); ++line) {
    const amount n = postings.number(line);
    // A line that has no posting has nothing to share out. The others need their posted line in
    // `e`, so the entry must be complete before this is called.
    if (!n) continue;
    const mlDMA invoice = occ_value(payment, cr::value::paid, line);
    if (invoice && !owing.contains(invoice)) owing[invoice] = departments_of(payment, invoice);
    std::ranges::copy(shares_of_line(payment, line, e.lines[n - 1], owing[invoice]),
                      std::back_inserter(shares));
  }
  // The record and the entry get the same list. A later change reads it back from the record,
  // where it still says which line each share belongs to.
  put_shares(payment, shares);
  post_shares(payment, shares, e);
}

// An invoice's payments -------------------------------------------------------------------------------------

// The whole filing is undone.
static void refuse_to_move(const record_buffer* payment) {
  // Credit memos pass through here as well, and they are known by their table.
  const char* const kind = belongs_to(payment, T_INVOICE) ? "credit memo " : "payment ";
  show_alert(alert::plain, ("Its account can't change: " + (kind + text_in(payment, cr::text::number)) +
                            " is outside the current period.")
                               .c_str());
  all_or_nothing(payment->database, [] { return false; });
}

// Voided entries may always move, as may all of them when the filing doesn't keep to the period.
// Otherwise the day must be inside it. On false the filing has been undone already, so callers
// must stop at once.
static bool may_move(const filing& f, const record_buffer* payment, const posting_head& head) {
  if (head.kind & tj::flags::voided || !keeps_to_period(f.notes) || !outside_period(head.day)) return true;
  refuse_to_move(payment);
  return false;
}

// The entry of a payment, to be posted anew.
struct payment_entry {
  // `stored` is the entry as it is posted, with its shares, and `now` the same without them, ready
  // for new ones. The members are built in the order of their declaration, and each needs those
  // before it.
  explicit payment_entry(const record_buffer* payment)
      : journal(lock_of(payment->database, T_TJ, occ_value(payment, cr::value::journal, 1))),
        stored(postings_in(journal.get())),
        now{.usual = {}, .lines = own_lines(payment, stored)},
        head(head_of_entry(journal.get())) {}

  // Stays locked while the entry is worked on, until renew_entry hands it over to be posted.
  record_ptr journal;
  std::vector<posting_line> stored;
  journal_entry now;
  posting_head head;
};

// False: the payment is in a closed period, in which nothing may change.
static bool renew_entry(const filing& f, record_buffer* payment, payment_entry& e,
                        const std::vector<share>& shares) {
  // The shares go into the payment's record even if the entry stays the same, so the caller has to
  // write that record afterwards.
  put_shares(payment, shares);
  post_shares(payment, shares, e.now);
  // An entry that doesn't change is not posted, and so a closed period doesn't stand in the way.
  if (same_lines(e.stored, e.now.lines)) return true;
  return may_move(f, payment, e.head) &&
         post_entry(f.notes.database, head_of(payment)->address, e.now, e.head, e.journal.release());
}

// Those of other invoices.
static std::vector<share> shares_without(const record_buffer* payment, mlDMA invoice) {
  // Finds the invoice by the share's line. So it must be called while the payment still names the
  // invoice there; afterwards its shares would be taken for those of another.
  std::vector<share> shares = shares_in(payment);
  std::erase_if(shares,
                [&](const share& s) { return occ_value(payment, cr::value::paid, s.line) == invoice; });
  return shares;
}

// What a payment has paid where the invoice was owed before, `from`, stands where that is owed now, and each
// department that owes it now has paid its part.
static bool move_payment(const filing& f, mlDMA address, const posting_line& from, const posting_line& to,
                         departments& owing) {
  record_ptr payment = lock_of(f.notes.database, payments_table(f), address);
  if (!payment) return false;
  payment_entry e(payment.get());
  std::vector<share> shares = shares_without(payment.get(), f.address);
  // A void payment is shared out for its own sake, on a copy: what it says must not count as paid
  // when the next payment gets its shares.
  departments of_void = owing;
  departments& d = is_void(payment.get()) ? of_void : owing;
  const column postings(payment.get(), cr::text::line_posting);
  for (int line = 1; line <= occ_count_values(payment.get(), cr::value::paid); ++line) {
    const auto n = static_cast<std::size_t>(postings.number(line));
    if (occ_value(payment.get(), cr::value::paid, line) != f.address || !n || n > e.now.lines.size())
      continue;
    // Account and centre come from where the invoice is owed now, but the amount stays what this
    // line has paid.
    posting_line moved = to;
    moved.amount = e.now.lines[n - 1].amount;
    // A line that stands elsewhere, say because its account was changed by hand, is left there.
    // Its shares are still worked out anew.
    if (stands_there(e.now.lines[n - 1], from)) e.now.lines[n - 1] = moved;
    std::ranges::copy(shares_of_line(payment.get(), line, e.now.lines[n - 1], d), std::back_inserter(shares));
  }
  // The record is written only after its entry went through.
  return renew_entry(f, payment.get(), e, shares) && rcwrtd(f.notes.database, payment);
}

// The lines behind those that the memo's record names share out what was posted to no department.
static std::size_t last_own_line(const record_buffer* memo) {
  // Gives the number of lines that are the memo's own; the shares begin right behind them.
  return last_posting_in(memo, {nv::text::sales_posting, nv::text::cost_posting, nv::text::stock_posting,
                                nv::text::tax_posting, nv::text::account_posting, nv::text::cash_posting});
}

// Each department that has sold is owed what balances its sales, tax and cash.
static void share_out_memo(const record_buffer* memo, mlDMA receivable, journal_entry& e) {
  // The centres on sales lines are the departments that have sold. The accounts of cost and stock
  // are noted because those lines balance each other and have no part in what is owed.
  std::set<mlDMA> sellers, of_goods;
  for (const int field : {nv::text::sales_posting, nv::text::cost_posting, nv::text::stock_posting}) {
    const column numbers(memo, field);
    for (int line = numbers.lines(); line; --line)
      if (const auto n = static_cast<std::size_t>(numbers.number(line)); n && n <= e.lines.size())
        field == nv::text::sales_posting ? sellers.insert(e.lines[n - 1].part[0])
                                         : of_goods.insert(e.lines[n - 1].account);
  }
  // Centre 0 is no department: what was sold for none stays undivided.
  sellers.erase(0);
  std::map<mlDMA, amount> owed;
  // With 100 sales and 7 tax posted to a department, -107 is its part of what is owed, and its
  // lines come to 0.
  for (const posting_line& line : e.lines)
    if (sellers.contains(line.part[0]) && !of_goods.contains(line.account)) owed[line.part[0]] -= line.amount;
  centre_shares shares{e};
  for (const auto& [centre, part] : owed) shares.give(receivable, centre, part);
  shares.take_from_none();
}

// What a credit memo takes off the invoice is taken off the same account: of one department alone, or of all
// that have sold when the invoice is `shared` too.
static bool move_memo(const filing& f, const record_buffer* memo, const posting_line& from,
                      const posting_line& to, bool shared) {
  const int db = f.notes.database;
  const auto n = static_cast<std::size_t>(number_in(memo, nv::text::account_posting));
  record_ptr journal = lock_of(db, T_TJ, occ_value(memo, nv::value::journal, 1));
  journal_entry e{.lines = postings_in(journal.get())};
  // The memo may stand on another account than the invoice did. Then it is none of this move's
  // business, which is no failure.
  if (!n || n > e.lines.size() || !stands_there(e.lines[n - 1], from)) return true;
  const posting_head head = head_of_entry(journal.get());
  if (!may_move(f, memo, head)) return false;
  // Only shares on the old account are taken out, and only behind the memo's own lines. Those on
  // other accounts still hold, and own lines must keep their places, as the record knows them by
  // number.
  const auto shares = e.lines.begin() + static_cast<std::ptrdiff_t>(last_own_line(memo));
  e.lines.erase(std::remove_if(shares, e.lines.end(),
                               [&](const posting_line& line) { return line.account == from.account; }),
                e.lines.end());
  // The memo keeps its amount and takes over just the place of the invoice.
  const amount credited = e.lines[n - 1].amount;
  e.lines[n - 1] = to;
  e.lines[n - 1].amount = credited;
  // Must follow the removal above: old shares on the same account would otherwise be counted in
  // what each department is owed.
  if (shared) share_out_memo(memo, to.account, e);
  return post_entry(db, head_of(memo)->address, e, head, journal.release());
}

// Asks when the name of a paid document is changed, since its payments stay with the former one.
// Without payments, or with the same name, there is nothing to ask. A no refuses the filing.
bool may_leave_payments(const document_block& b, int payments, mlDMA name) {
  const mlDMA payer = occ_value(b.stored_tj, tj::value::name, 1);
  if (!occ_value(b.working_record, payments, 1) || payer == name) return true;
  const std::string code = text_in(read_of(b.database, T_NAME, payer).get(), name::text::code);
  const std::string question = "This is paid by " + code + ". The payment will stay on that account,\xFE" +
                               "and must be applied again - file anyway";
  return ask_yes_no(message::caution, question.c_str()) || refuse_filing(nullptr);
}

// What this document has used itself doesn't count. `where`: the cell that is typed anew if the clerk says
// no.
static bool has_paid_in_advance(const document_block& b, mlDMA customer, amount used, const char* verb,
                                field where = {}, int line = 1) {
  if (used <= 0) return true;
  // An account that is overdrawn has nothing left, not less than nothing, in the question too.
  const amount left = std::max<amount>(get::paid_in_advance(customer, b.doc_address), 0);
  if (used <= left) return true;
  const std::string code = text_in(read_of(b.database, T_NAME, customer).get(), name::text::code),
                    sum = get::trimmed(get::pictured("###,###,###^##", left)),
                    question = "Of what " + code + " has paid in advance only " + sum + " is left - " + verb +
                               " anyway";
  return ask_yes_no(message::caution, question.c_str()) || refuse_filing(nullptr, where, line);
}

// Adds up the lines on accounts for prepayments, and asks if the customer hasn't so much left.
// `sign` says which way an amount uses the deposit: with 1, a line of -50 uses 50.
bool may_use_deposit(const document_block& b, mlDMA customer, field account, field line_amount, int sign) {
  amount used = 0;
  int last = 0;
  for (int line = line_amount.lines(); line > 0; --line) {
    if (!get::is_for_prepayments(account.link(line))) continue;
    used -= sign * in_home_currency(b, line_amount.number(line));
    // The question leads back to the last of these lines if the clerk says no.
    last = std::max(last, line);
  }
  const bool was_his = occ_value(b.stored_tj, tj::value::name, 1) == customer;
  // What the stored document has used is his already. Filing it again with as much or less needs
  // no question, even if nothing is left.
  if (was_his && used <= get::used_in_advance(b.stored_tj)) return true;
  return has_paid_in_advance(b, customer, used, "file", line_amount, last);
}

bool may_use_deposit_again(const document_block& b) {
  // A voided document has given its deposit back, and it may have been used elsewhere since, so
  // the full amount is asked for again.
  return has_paid_in_advance(b, occ_value(b.stored_tj, tj::value::name, 1), get::used_in_advance(b.stored_tj),
                             "unvoid");
}

bool may_undo_paid(const document_block& b, bool is_paid_up, fixed_place paid, int payments) {
  // A paid amount alone isn't enough: there must also be a payment in the list that could be taken
  // off.
  const bool is_paid_in_part = fixed_int(b.working_record, paid) && occ_value(b.working_record, payments, 1);
  return !(is_paid_up || is_paid_in_part) ||
         ask_yes_no(message::caution, "Document is paid. You should un-pay it first. Continue");
}

void tell_computed_paid(amount computed) {
  const std::string sum = get::trimmed(get::pictured("#,###,###,###^##", computed));
  show_alert(alert::plain, ("Computed Paid Amount is $" + sum + ".").c_str());
}

// A discount was for paying that invoice. What is left on account is the money that has come.
static void take_discount_back(record_buffer* payment, int line, journal_entry& e) {
  // With 100 owed, a discount of -2 and -98 from the bank, the owed line becomes 98 and the
  // discount 0, so the entry still balances.
  const auto owed = static_cast<std::size_t>(number_in(payment, cr::text::line_posting, line)),
             discount = static_cast<std::size_t>(number_in(payment, cr::text::discount_posting, line));
  if (!owed || !discount || std::max(owed, discount) > e.lines.size()) return;
  amount& paid = e.lines[owed - 1].amount;
  // The discount's line stays in the entry with 0. Removing it would shift the numbers by which
  // the record knows the lines behind it.
  paid += std::exchange(e.lines[discount - 1].amount, 0);
  // Receipts are posted below 0, but applied amounts are kept with the sign of a payment.
  put_number_in(payment, cr::text::applied, line, belongs_to(payment, T_CD) ? paid : -paid);
  occ_put_text(payment, cr::text::discount, line, "");
}

static void tell_discount_stays(const record_buffer* payment, int line, const journal_entry& posted) {
  // Changes nothing, but tells the clerk what is left to do. A void payment, or a line without a
  // discount, needs no word.
  const auto n = static_cast<std::size_t>(number_in(payment, cr::text::discount_posting, line));
  const amount discount = n && n <= posted.lines.size() ? std::abs(posted.lines[n - 1].amount) : 0;
  if (!discount || is_void(payment)) return;
  show_alert(alert::plain,
             ((belongs_to(payment, T_CD) ? "Check " : "Receipt ") + text_in(payment, cr::text::number) +
              " is outside the current period and stays as it is.\nIts discount of " +
              get::trimmed(get::pictured("#,###,###,###^##", discount)) +
              " was for this document: post it back by hand.")
                 .c_str());
}

amount release_payments(const filing& f) {
  const int db = f.notes.database;
  // Who changes an invoice of another period was asked, and may change its payments there.
  const bool may_change_past = outside_period(day_in(f.journal.get(), tj::fixed::date));
  // Sums what the payments that aren't void had applied to the invoice, for the caller.
  amount released = 0;
  for (const mlDMA address : payments_of(f)) {
    record_ptr payment = lock_of(db, payments_table(f), address);
    if (!payment) continue;
    payment_entry e(payment.get());
    const bool is_closed = !may_change_past && outside_period(e.head.day);  // its entry stays as it is
    // Read before the loop below, which takes the invoice off the lines by which its shares are
    // known.
    std::vector<share> shares = shares_without(payment.get(), f.address);
    departments none;  // owe the line any longer
    // The invoice may be on several lines. Each round sets one of them to 0, so that the next
    // search finds another and the loop ends.
    while (const int line = occ_locate_value(payment.get(), cr::value::paid, f.address)) {
      // Must be added before the discount is taken back, which lowers the applied amount: the
      // invoice was relieved of both.
      if (!is_void(payment.get())) released += number_in(payment.get(), cr::text::applied, line);
      occ_put_value(payment.get(), cr::value::paid, line, 0);
      if (is_closed)
        tell_discount_stays(payment.get(), line, e.now);
      else
        take_discount_back(payment.get(), line, e.now);
      // As `none` has no parts, a line posted to no centre gets no shares any more. One that is
      // posted to a department still pays for that one.
      const auto n = static_cast<std::size_t>(number_in(payment.get(), cr::text::line_posting, line));
      if (n && n <= e.now.lines.size())
        std::ranges::copy(shares_of_line(payment.get(), line, e.now.lines[n - 1], none),
                          std::back_inserter(shares));
    }
    // In a closed period the entry and its shares stay, but the payment's record is written all
    // the same, without the invoice.
    if (!is_closed) renew_entry(f, payment.get(), e, shares);
    rcwrtd(db, payment);
  }
  return released;
}

void move_payments(const filing& f, int posting, const journal_entry& now) {
  // The number of the owed line in the entry, from 1. A new document has no old record and so no
  // payments to move.
  const amount owed = number_in(f.record.get(), posting);
  if (!f.old_record || owed < 1 || owed > std::ssize(now.lines)) return;
  const std::vector<posting_line> before =
      postings_in(journal_of(f.old_record.get()).get(), number_in(f.old_record.get(), posting));
  const std::span after = std::span(now.lines).subspan(owed - 1);
  const table_slot payments = payments_table(f);
  departments owing = departments_in(after, payments);
  // Nothing is to be done if either side has no account, or if the invoice is owed in the same
  // place by the same departments in the same parts.
  if (before.empty() || !before[0].account || !after[0].account ||
      (stands_there(before[0], after[0]) && departments_in(before, payments).owe_the_same(owing)))
    return;
  if (payments == T_CR) {
    // Memos follow only when the place itself has changed. They go before the payments, and the
    // first that can't move ends it all.
    if (!stands_there(before[0], after[0]))
      for (const record_ptr& memo : memos_on(f.record.get()))
        if (!move_memo(f, memo.get(), before[0], after[0], !owing.parts.empty())) return;
    // Read after the memos have moved, so that their new shares count in what the departments
    // still owe.
    take_memos_off(f.record.get(), owing);
  }
  // `owing` goes from one payment to the next and gathers what has been paid, so that together
  // they come to each department's part.
  for (const mlDMA address : payments_of(f))
    if (!move_payment(f, address, before[0], after[0], owing)) return;
}

// For when the place stays and the shares alone are to be worked out again: the payments are moved
// from the owed line to that same line. False means that one of them couldn't be changed, and the
// rest are then not tried.
bool share_payments_anew(const filing& f, int posting) {
  const std::vector<posting_line> owed =
      postings_in(journal_of(f.record.get()).get(), number_in(f.record.get(), posting));
  departments owing = departments_in(owed, payments_table(f));
  // Also covers an invoice without posted lines, so that `owed` has a first line below.
  if (owing.parts.empty()) return true;
  take_memos_off(f.record.get(), owing);
  return std::ranges::all_of(
      payments_of(f), [&](mlDMA address) { return move_payment(f, address, owed[0], owed[0], owing); });
}

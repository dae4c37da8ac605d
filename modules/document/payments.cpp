#include "payments.h"

#include "alerts/alerts.h"
#include "get/journals.h"
#include "journal.h"
#include "postings/postings.h"
#include "records.h"
#include "tables/cd.h"
#include "tables/cr.h"
#include "tables/nv.h"
#include "tables/tj.h"
#include "tables/vb.h"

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

// Departments
// ------------------------------------------------------------------------------------------------

namespace {

// An invoice that was posted to no centre may be shared out among departments: each owes its own part.
struct departments {
  amount total = 0;
  std::map<mlDMA, amount> parts = {};  // by centre
  amount paid = 0;                     // with the payment that is shared out next
  bool owe_the_same(const departments& d) const {
    return parts == d.parts && (parts.empty() || total == d.total);
  }
};
using invoice_departments = std::map<mlDMA, departments>;

// `lines`: those from the one that is owed on.
departments departments_in(std::span<const posting_line> lines, amount paid = 0) {
  departments d;
  if (lines.empty() || lines[0].part[0]) return d;
  d.total = lines[0].amount;
  d.paid = paid;
  for (const posting_line& line : lines)
    if (line.part[0] && line.account == lines[0].account) d.parts[line.part[0]] += line.amount;
  return d;
}

std::vector<posting_line> lines_of(const record_buffer* journal, amount first = 1) {
  std::vector<posting_line> lines;
  const column amounts(journal, tj::text::amount);
  for (int n = static_cast<int>(first); n && n <= amounts.lines(); ++n) {
    composite_account a;
    trnaccount(journal, n, &a, nullptr, 0);
    lines.push_back(
        {amounts.number(n), a.account, {a.centres[0], a.centres[1], a.centres[2], a.centres[3]}, a.job});
  }
  return lines;
}

departments departments_of(int db, table_slot payments, mlDMA address) {
  const bool bill = payments == T_CD;
  const record_ptr invoice = read_of(db, bill ? T_VB : T_INVOICE, address);
  const amount owed = number_in(invoice.get(), bill ? vb::text::account_posting : nv::text::account_posting);
  return departments_in(lines_of(journal_of(invoice.get()).get(), owed),
                        fixed_int(invoice.get(), bill ? vb::fixed::paid : nv::fixed::paid));
}

// What departments get stands behind the lines that the payment's record names, and changes no account.
std::vector<posting_line> own_lines(const record_buffer* payment, std::vector<posting_line> lines) {
  std::size_t last = 0;
  for (const int field : {cr::text::line_posting, cr::text::discount_posting, cr::text::receipt_posting,
                          cr::text::bank_posting}) {
    const column numbers(payment, field);
    for (int n = numbers.lines(); n; --n) last = std::max<std::size_t>(last, numbers.number(n));
  }
  std::map<mlDMA, amount> behind;
  for (std::size_t n = last; n < lines.size(); ++n) behind[lines[n].account] += lines[n].amount;
  const bool shares = std::ranges::all_of(behind, [](const auto& sum) { return !sum.second; });
  if (shares && last < lines.size()) lines.resize(last);
  return lines;
}

// All payments of an invoice together give each department its part to the cent. When one of them is voided and
// another comes instead, a cent may stay between two departments; no account's balance changes by that.
void share_out(int db, const record_buffer* payment, journal_entry& e, invoice_departments& known) {
  const table_slot table = belongs_to(payment, T_CD) ? T_CD : T_CR;
  const column owed(payment, cr::text::line_posting), discounts(payment, cr::text::discount_posting),
      banks(payment, cr::text::bank_posting), applied(payment, cr::text::applied);
  const auto posted = [&](amount n) {
    return n > 0 && n <= std::ssize(e.lines) ? e.lines[n - 1] : posting_line{};
  };
  const amount main_bank = number_in(payment, cr::text::receipt_posting);
  std::map<std::pair<mlDMA, mlDMA>, amount> shares;  // by account and centre
  for (int line = occ_count_values(payment, cr::value::paid); line; --line) {
    const mlDMA invoice = occ_value(payment, cr::value::paid, line);
    const posting_line paid = posted(owed.number(line)), discount = posted(discounts.number(line)),
                       bank = posted(banks[line].empty() ? main_bank : banks.number(line));
    if (!invoice || !paid.account || paid.part[0]) continue;
    if (!known.contains(invoice)) known[invoice] = departments_of(db, table, invoice);
    departments& d = known[invoice];
    const amount before = d.paid - applied.number(line);
    for (const auto& [centre, part] : d.parts) {
      const auto up_to = [&, &part = part](amount sum) { return scaled_product(sum, part, d.total); };
      const amount share = up_to(d.paid) - up_to(before),
                   gross = paid.amount == applied.number(line) ? share : -share,
                   given = paid.amount ? scaled_product(discount.amount, gross, paid.amount) : 0;
      shares[{paid.account, centre}] += gross;
      if (!discount.part[0]) shares[{discount.account, centre}] += given;
      if (!bank.part[0]) shares[{bank.account, centre}] -= gross + given;
    }
    d.paid = before;
  }
  centre_shares all{e};
  for (const auto& [where, debit] : shares) all.give(where.first, where.second, debit);
  all.take_from_none();
}

bool stands_there(const posting_line& a, const posting_line& b) {
  return a.account == b.account && std::ranges::equal(a.part, b.part) && a.job == b.job;
}
bool same_lines(const std::vector<posting_line>& a, const std::vector<posting_line>& b) {
  return std::ranges::equal(a, b, [](const posting_line& x, const posting_line& y) {
    return x.amount == y.amount && stands_there(x, y);
  });
}

posting_head head_of_entry(const record_buffer* journal) {
  return {.name = occ_value(journal, tj::value::name, 1),
          .kind = static_cast<std::uint16_t>(fixed_int(journal, tj::fixed::flags) & ~tj::flags::exported),
          .day = day_in(journal, tj::fixed::date),
          .source = static_cast<std::uint16_t>(fixed_int(journal, tj::fixed::kind))};
}

}

void share_out_payment(int db, const record_buffer* payment, journal_entry& e) {
  invoice_departments known;
  share_out(db, payment, e, known);
}

// An invoice's payments
// --------------------------------------------------------------------------------------

// The whole filing is undone.
static void refuse_to_move(const record_buffer* payment) {
  const char* const kind = belongs_to(payment, T_INVOICE) ? "credit memo " : "payment ";
  show_alert(alert::plain, ("Its account can't change: " + (kind + text_in(payment, cr::text::number)) +
                            " is outside the current period.")
                               .c_str());
  all_or_nothing(payment->database, [] { return false; });
}

static bool may_move(const filing& f, const record_buffer* payment, const posting_head& head) {
  if (head.kind & tj::flags::voided || !keeps_to_period(f.notes) || !outside_period(head.day)) return true;
  refuse_to_move(payment);
  return false;
}

// What it has paid where the invoice was owed before, `from`, stands where that is owed now. False: it is in
// a closed period, in which nothing may change.
static bool renew_entry(const filing& f, const record_buffer* payment, invoice_departments& known,
                        const posting_line* from = nullptr, const posting_line* to = nullptr) {
  const int db = f.notes.database;
  record_ptr journal = lock_of(db, T_TJ, occ_value(payment, cr::value::journal, 1));
  const std::vector<posting_line> stored = lines_of(journal.get());
  journal_entry e{.lines = own_lines(payment, stored)};
  const column postings(payment, cr::text::line_posting);
  for (int line = occ_count_values(payment, cr::value::paid); line > 0 && from; --line) {
    const auto n = static_cast<std::size_t>(postings.number(line));
    if (occ_value(payment, cr::value::paid, line) != f.address || !n || n > e.lines.size()) continue;
    posting_line moved = *to;
    moved.amount = e.lines[n - 1].amount;
    if (stands_there(e.lines[n - 1], *from)) e.lines[n - 1] = moved;
  }
  share_out(db, payment, e, known);
  if (same_lines(stored, e.lines)) return true;
  const posting_head head = head_of_entry(journal.get());
  if (from && !may_move(f, payment, head)) return false;
  return post_entry(db, head_of(payment)->address, e, head, journal.release());
}

// What a credit memo takes off the invoice is taken off the same account. One that was shared out among
// departments stays.
static bool move_memo(const filing& f, mlDMA address, const posting_line& from, const posting_line& to) {
  const int db = f.notes.database;
  const record_ptr memo = read_of(db, T_INVOICE, address);
  const auto n = static_cast<std::size_t>(number_in(memo.get(), nv::text::account_posting));
  record_ptr journal = lock_of(db, T_TJ, occ_value(memo.get(), nv::value::journal, 1));
  journal_entry e{.lines = lines_of(journal.get())};
  if (!n || n > e.lines.size() || !stands_there(e.lines[n - 1], from) ||
      !departments_in(std::span(e.lines).subspan(n - 1)).parts.empty())
    return true;
  const posting_head head = head_of_entry(journal.get());
  if (!may_move(f, memo.get(), head)) return false;
  posting_line moved = to;
  moved.amount = e.lines[n - 1].amount;
  e.lines[n - 1] = moved;
  return post_entry(db, address, e, head, journal.release());
}

amount release_payments(const filing& f) {
  const int db = f.notes.database;
  amount released = 0;
  invoice_departments known;
  for (const mlDMA address : payments_of(f)) {
    record_ptr payment = lock_of(db, payments_table(f), address);
    if (!payment) continue;
    const bool stands = !(fixed_int(payment.get(), cr::fixed::flags) & cr::flags::voided);
    while (const int line = occ_locate_value(payment.get(), cr::value::paid, f.address)) {
      if (stands) released += number_in(payment.get(), cr::text::applied, line);
      occ_put_value(payment.get(), cr::value::paid, line, 0);
    }
    renew_entry(f, payment.get(), known);
    rcwrtd(db, payment);
  }
  return released;
}

void move_payments(const filing& f, int posting, const journal_entry& now) {
  const int db = f.notes.database;
  const amount owed = number_in(f.record.get(), posting);
  if (!f.old_record || owed < 1 || owed > std::ssize(now.lines)) return;
  const std::vector<posting_line> before =
      lines_of(journal_of(f.old_record.get()).get(), number_in(f.old_record.get(), posting));
  const std::span after = std::span(now.lines).subspan(owed - 1);
  const auto paid = payments_table(f) == T_CD ? vb::fixed::paid : nv::fixed::paid;
  invoice_departments known{{f.address, departments_in(after, fixed_int(f.record.get(), paid))}};
  if (before.empty() || !before[0].account || !after[0].account ||
      (stands_there(before[0], after[0]) && departments_in(before).owe_the_same(known[f.address])))
    return;
  for (const mlDMA address : payments_of(f))
    if (!renew_entry(f, read_of(db, payments_table(f), address).get(), known, &before[0], &after[0])) return;
  const int memos = payments_table(f) == T_CR ? occ_count_values(f.record.get(), nv::value::credited) : 0;
  for (int n = 1; n <= memos && !stands_there(before[0], after[0]); ++n)
    if (!move_memo(f, occ_value(f.record.get(), nv::value::credited, n), before[0], after[0])) return;
}

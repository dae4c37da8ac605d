// On the cash basis an invoice counts as far as it was paid. Its receivable or payable line becomes what the
// payments have taken off it, the cash that was paid at once stands as it is, and all other lines share what
// that comes to. So each invoice still adds up to 0, and what nobody owes any longer leaves no balance. A
// purchase that was paid from a bank account, and what a customer puts down, are cash on their own day. So is
// what the till has taken later for what was on account, by journal records behind the invoice's own.
#include <map>
#include <span>
#include "journal.h"
#include "postings/parted.h"
#include "tables/cd.h"
#include "tables/cr.h"
#include "tables/nv.h"
#include "tables/tj.h"
#include "tables/vb.h"

namespace {

static_assert(cr::fixed::flags.field == cd::fixed::flags.field && cr::flags::voided == cd::flags::voided &&
              cr::value::paid == cd::value::paid && cr::text::line_posting == cd::text::line_posting &&
              cr::text::share == cd::text::share && cr::text::share_line == cd::text::share_line &&
              cr::value::share_centre == cd::value::share_centre && cr::text::applied == cd::text::applied);

bool is_payment(const ledger_entry& e) {
  return e.kind == tj::kind::disbursement || e.kind == tj::kind::receipt;
}
bool is_invoice(const ledger_entry& e) {
  return e.kind == tj::kind::sales_invoice || e.kind == tj::kind::purchase_invoice;
}

// What payments have taken off an invoice, and what each department has paid of that.
struct paid_off {
  amount all = 0;
  std::map<mlDMA, amount> by_centre = {};
};

// With what a payment has posted for this invoice, if it counts by the last day.
void add_payment(int db, mlDMA payment, mlDMA invoice, int last, paid_off& paid) {
  const record_ptr r(rcred(db, payment));
  if (!r || fixed_int(r.get(), cr::fixed::flags) & cr::flags::voided) return;
  const record_ptr journal(rcred(db, occ_value(r.get(), cr::value::journal, 1)));
  const auto day = static_cast<std::uint16_t>(fixed_int(journal.get(), tj::fixed::date));
  if (!journal || fixed_int(journal.get(), tj::fixed::flags) & tj::flags::voided || day > last) return;
  // Several lines may pay the same invoice.
  for (int line = occ_count_values(r.get(), cr::value::paid); line > 0; --line) {
    if (occ_value(r.get(), cr::value::paid, line) != invoice) continue;
    const auto posting = static_cast<int>(number_in(r.get(), cr::text::line_posting, line));
    const amount posted = posting > 0 ? number_in(journal.get(), tj::text::amount, posting) : 0;
    paid.all -= posted;
    const int sign = posted == number_in(r.get(), cr::text::applied, line) ? -1 : 1;
    for (int n = occ_count_values(r.get(), cr::value::share_centre); n > 0; --n)
      if (number_in(r.get(), cr::text::share_line, n) == line)
        paid.by_centre[occ_value(r.get(), cr::value::share_centre, n)] +=
            sign * number_in(r.get(), cr::text::share, n);
  }
}

bool is_flagged(int db, mlDMA account, std::int64_t flag) {
  return fixed_int(record_ptr(rcred(db, account)).get(), gl::fixed::flags) & flag;
}

// What cards have paid of a sale is moved on from the drawer, by the two lines behind it: that is cash as
// well. -1: there is nothing.
int place_of_cards(const ledger_entry& e, int cash) {
  if (cash < 0 || cash + 2 >= std::ssize(e.postings)) return -1;
  const posting &drawer = e.postings[cash], &card = e.postings[cash + 1], &back = e.postings[cash + 2];
  const bool moves =
      back.account == drawer.account && card.account != drawer.account && back.cents == -card.cents;
  return moves ? cash + 1 : -1;
}

// What was paid for a layaway, or a sale that is voided or cut to nothing, can't be shared among its lines.
bool sells_nothing(const record_buffer* invoice) {
  if (fixed_int(invoice, nv::fixed::flags) & (nv::flags::as_ordered | nv::flags::voided)) return true;
  const record_ptr journal(rcred(invoice->database, occ_value(invoice, nv::value::journal, 1)));
  amount total = 0;
  for (const int field : {nv::text::account_posting, nv::text::cash_posting})
    if (const auto n = static_cast<int>(number_in(invoice, field)))
      total += number_in(journal.get(), tj::text::amount, n);
  return !total;
}

// What the till has taken behind the last day for what was on account. Its journal records name the customer;
// those for the cost of goods don't.
struct taken_later {
  amount all = 0, by_cards = 0;
};
taken_later taken_after(const record_buffer* sale, int last) {
  taken_later taken;
  for (int n = occ_count(sale, nv::text::later_paid); n > 0; --n) {
    if (number_in(sale, nv::text::later_day, n) <= last) continue;
    const amount paid = number_in(sale, nv::text::later_paid, n);
    taken.all += paid;
    if (text_in(sale, nv::text::later_by_card, n) == "Y") taken.by_cards += paid;
  }
  return taken;
}

// Behind the foot, the last of the invoice's `own` lines for money, departments may get their parts of those.
// What each has paid its own lines share; where payments don't tell, as older ones, it goes by what it owed.
void share_among_lines(const ledger_entry& e, std::span<const int> own, const paid_off& by_payments,
                       parted others, std::vector<amount>& part) {
  const int foot = std::ranges::max(own), owed = own[0];
  std::map<mlDMA, parted> wholes;  // by account
  for (const int n : own) {
    if (n < 0) continue;
    parted& whole = wholes[e.postings[n].account];
    whole.sum += part[n];
    whole.whole += e.postings[n].cents;
  }
  const auto paid_by = [&](mlDMA centre) {
    const auto own_part = by_payments.by_centre.find(centre);
    return own_part == by_payments.by_centre.end() ? 0 : own_part->second;
  };
  std::map<mlDMA, amount> moved;
  amount told = 0;
  for (int n = foot + 1; n < std::ssize(part); ++n) {
    const posting& p = e.postings[n];
    moved[p.account] += p.cents;
    if (owed >= 0 && p.account == e.postings[owed].account) told += paid_by(p.centres[0]);
  }
  std::erase_if(wholes, [&](const auto& w) { return moved[w.first] || !w.second.whole; });
  const bool is_told = told && told == by_payments.all;

  std::map<mlDMA, parted> departments;
  for (int n = foot + 1; n < std::ssize(part); ++n) {
    const posting& p = e.postings[n];
    const mlDMA centre = p.centres[0];
    const auto whole = wholes.find(p.account);
    if (whole == wholes.end()) continue;
    const bool of_owed = is_told && p.account == e.postings[owed].account;
    part[n] = !of_owed ? whole->second.next(p.cents) : centre ? paid_by(centre) : -told;
    if (!centre) continue;
    departments[centre].sum += part[n];
    departments[centre].whole += p.cents;
  }
  std::erase_if(departments, [](const auto& d) { return !d.second.whole; });
  parted rest = others;
  for (const auto& [centre, d] : departments) {
    rest.sum -= d.sum;
    rest.whole -= d.whole;
  }
  if (rest.whole) others = rest;  // else the lines of no department come to 0
  for (int n = 0; n < std::ssize(part); ++n) {
    const posting& p = e.postings[n];
    if (std::ranges::count(own, n) || (n > foot && wholes.contains(p.account))) continue;
    const auto department = departments.find(p.centres[0]);
    part[n] = (department == departments.end() ? others : department->second).next(p.cents);
  }
}
}

bool cash_basis::counts_itself(const ledger_entry& e) const {
  if (!is_invoice(e)) return true;
  const record_ptr invoice(rcred(db, e.document));
  const bool sale = e.kind == tj::kind::sales_invoice;
  if (occ_value(invoice.get(), nv::value::journal, 1) != e.address)
    return !sale || !occ_value(record_ptr(rcred(db, e.address)).get(), tj::value::name, 1) ||
           sells_nothing(invoice.get());
  const std::int64_t owed =
      number_in(invoice.get(), sale ? nv::text::account_posting : vb::text::account_posting);
  if (owed <= 0 || owed > std::ssize(e.postings)) return false;
  const mlDMA account = e.postings[owed - 1].account;  // older cash sales name the drawer's here
  return sale ? is_flagged(db, account, gl::flags::cash) : !is_flagged(db, account, gl::flags::payable);
}

std::set<mlDMA> cash_basis::settled_by(const ledger_entry& e) const {
  std::set<mlDMA> found;
  if (e.kind == tj::kind::sales_invoice && e.flags & tj::flags::second && !counts_itself(e))
    found.insert(occ_value(record_ptr(rcred(db, e.document)).get(), nv::value::journal, 1));
  if (!is_payment(e)) return found;
  const record_ptr payment(rcred(db, e.document));
  for (int n = occ_count_values(payment.get(), cr::value::paid); n > 0; --n) {
    const record_ptr paid(rcred(db, occ_value(payment.get(), cr::value::paid, n)));
    if (const mlDMA journal = occ_value(paid.get(), nv::value::journal, 1)) found.insert(journal);
  }
  return found;
}

// What several months have of an invoice adds up to what the year has, to the cent.
std::vector<amount> cash_basis::paid_part(const ledger_entry& e, int first, int last) const {
  std::vector<amount> part = paid_until(e, last);
  const std::vector<amount> before = paid_until(e, first - 1);
  for (std::size_t n = 0; n < part.size(); ++n) part[n] -= before[n];
  return part;
}

std::vector<amount> cash_basis::paid_until(const ledger_entry& e, int last) const {
  const bool sale = e.kind == tj::kind::sales_invoice, in_days = e.day <= last;
  const record_ptr invoice(rcred(db, e.document));
  std::vector<amount> part(e.postings.size());
  if (e.flags & tj::flags::second) return part;  // the invoice's own record tells
  const auto place_of = [&](int field) {
    const std::int64_t n = number_in(invoice.get(), field);
    return n > 0 && n <= std::ssize(part) ? static_cast<int>(n) - 1 : -1;
  };
  const int owed = place_of(sale ? nv::text::account_posting : vb::text::account_posting),
            cash = sale ? place_of(nv::text::cash_posting) : -1;
  const amount total = (owed < 0 ? 0 : e.postings[owed].cents) + (cash < 0 ? 0 : e.postings[cash].cents);
  if (!total) {
    for (std::size_t n = 0; in_days && n < part.size(); ++n) part[n] = e.postings[n].cents;
    return part;
  }
  const int payments = sale ? nv::value::receipts : vb::value::checks;
  paid_off by_payments;
  for (int n = owed < 0 ? 0 : occ_count_values(invoice.get(), payments); n > 0; --n)
    add_payment(db, occ_value(invoice.get(), payments, n), e.document, last, by_payments);
  if (owed >= 0) part[owed] = by_payments.all;
  const taken_later later = sale ? taken_after(invoice.get(), last) : taken_later{};
  if (cash >= 0 && in_days) part[cash] = e.postings[cash].cents - later.all;
  const int cards = place_of_cards(e, cash);
  if (in_days && cards >= 0) {
    part[cards] = e.postings[cards].cents - later.by_cards;
    part[cards + 1] = -part[cards];
  }
  const amount paid = (owed < 0 ? 0 : part[owed]) + (cash < 0 ? 0 : part[cash]);
  const int own[] = {owed, cash, cards, cards < 0 ? -1 : cards + 1};
  share_among_lines(e, own, by_payments, parted{paid, total}, part);
  return part;
}

// On which day an invoice's money came.
//
// The rule: the invoice's journal record has all that was paid, on the invoice's own day. What the till has
// taken or given back on a later one, when that day's drawer was counted already, is moved there by journal
// records behind it. So is what was put down for a layaway that is fetched, and dated, later.
#include "life.h"
#include "modules/document/journal.h"
#include "tables/tj.h"
#include "till.h"

namespace {

std::uint16_t day_of(const filing& f) { return invoice_of(f.notes).at.date.in(f.screen.get()).day(); }

bool is_layaway(const record_buffer* invoice) {
  return fixed_int(invoice, nv::fixed::flags) & nv::flags::as_ordered;
}

struct later_payment {
  std::uint16_t day;
  amount paid;
  bool by_card;
};

std::vector<later_payment> payments_in(const record_buffer* invoice) {
  const column paid(invoice, nv::text::later_paid), days(invoice, nv::text::later_day),
      cards(invoice, nv::text::later_by_card);
  std::vector<later_payment> payments;
  for (int n = 1; n <= paid.lines(); ++n)
    payments.push_back({static_cast<std::uint16_t>(days.number(n)), paid.number(n), cards[n] == "Y"});
  return payments;
}

void put_payments(record_buffer* invoice, const std::vector<later_payment>& payments) {
  column paid, days, cards;
  for (int n = 1; const later_payment& p : payments) {
    paid.put_number(n, p.paid);
    days.put_number(n, p.day);
    cards.put(n++, p.by_card ? "Y" : "N");
  }
  paid.put_into(invoice, nv::text::later_paid);
  days.put_into(invoice, nv::text::later_day);
  cards.put_into(invoice, nv::text::later_by_card);
}

amount paid_by_cards(record_buffer* invoice) {
  till_fields rows{};
  rows.tendered = field{nv::text::tendered}.in(invoice);
  rows.paid_by = field{nv::text::paid_by}.in(invoice);
  rows.payment_result = field{nv::text::payment_result}.in(invoice);
  return paid_by_cards(rows);
}

void add_payment(std::vector<later_payment>& payments, const later_payment& p) {
  if (!p.paid) return;
  if (payments.empty() || payments.back().day != p.day || payments.back().by_card != p.by_card)
    payments.push_back({p.day, 0, p.by_card});
  payments.back().paid += p.paid;
}

// Of goods that are fetched now.
void keep_deposit(const filing& f, std::uint16_t day, std::vector<later_payment>& payments) {
  const std::uint16_t put_down = day_in(f.journal.get(), tj::fixed::date);
  if (!is_layaway(f.old_record.get()) || is_layaway(f.record.get()) || put_down >= day) return;
  amount deposit = posted_amount(f.old_record.get(), f.journal.get(), nv::text::cash_posting);
  for (const later_payment& p : payments) deposit -= p.paid;
  if (deposit) payments.insert(payments.begin(), {put_down, deposit, false});
}

// What the till takes or gives back now. Less cash for the same goods was never paid: it moves to the
// account.
amount moves_now(const filing& f, amount cash, amount total) {
  const nv_block& m = invoice_of(f.notes);
  if (today() <= day_of(f) || !(m.at_till || m.paying_by_card)) return 0;
  return cash > 0 ? cash : std::max(cash, std::min<amount>(total, 0));
}

// All other corrections are those of the invoice's own day. What was not paid after all comes off the last
// payment first. Of a refund, all is below 0.
std::vector<later_payment> later_payments(const filing& f, const invoice_amounts& a) {
  std::vector<later_payment> payments = payments_in(f.old_record.get());
  if (!f.old_record) return payments;
  keep_deposit(f, day_of(f), payments);
  const int sign = a.cash + a.on_account < 0 ? -1 : 1;
  const auto more = [&](amount now, int posting) {
    return sign * (now - posted_amount(f.old_record.get(), f.journal.get(), posting));
  };
  const amount cash = more(a.cash, nv::text::cash_posting),
               now = moves_now(f, cash, cash + more(a.on_account, nv::text::account_posting));
  amount unpaid = now - cash;
  for (auto p = payments.rbegin(); unpaid > 0 && p != payments.rend(); ++p) {
    const amount off = std::clamp<amount>(sign * p->paid, 0, unpaid);
    p->paid -= sign * off;
    unpaid -= off;
  }
  std::erase_if(payments, [](const later_payment& p) { return !p.paid; });
  const amount by_cards =
      std::clamp(sign * (paid_by_cards(f.record.get()) - paid_by_cards(f.old_record.get())),
                 std::min<amount>(now, 0), std::max<amount>(now, 0));
  add_payment(payments, {today(), sign * by_cards, true});
  add_payment(payments, {today(), sign * (now - by_cards), false});
  return payments;
}

// On account of what he owes, or has paid in advance.
bool post_money(const filing& f, const composite_account& other, amount paid, std::uint16_t day, bool by_card,
                std::uint16_t kind) {
  const nv_block& m = invoice_of(f.notes);
  journal_entry e{.usual = usual_centres(f), .lines = {}};
  const int links = occ_count_values(f.record.get(), nv::value::journal);
  e.add(e.completed(by_card && m.card_account.account ? m.card_account
                                                      : m.own.cash_account.in(f.screen.get()).account()),
        paid);
  e.add(e.completed(other), -paid);
  const mlDMA journal = post_sale(f, e, kind | tj::flags::second, day, nullptr);
  occ_put_value(f.record.get(), nv::value::journal, links + 1, journal);
  return journal;
}

composite_account receivable_of(const filing& f) {
  const nv_block& m = invoice_of(f.notes);
  const composite_account shown = m.at.receivable_account.in(f.screen.get()).account();
  if (shown.account) return shown;
  return m.customers_ar_account.account ? m.customers_ar_account : m.default_ar_account;
}

}

void note_later_payments(const filing& f, const invoice_amounts& a) {
  put_payments(f.record.get(), later_payments(f, a));
}

// Of a layaway only the money that was put down counts, until the goods are fetched: he has paid it in
// advance.
bool post_later_payments(const filing& f, const invoice_amounts& a, std::uint16_t kind) {
  const composite_account in_advance = invoice_of(f.notes).receipts_account, owed = receivable_of(f);
  const std::uint16_t day = day_of(f);
  const bool layaway = is_layaway(f.record.get());
  if (layaway && !post_money(f, in_advance, a.cash, day, false, kind)) return false;
  return std::ranges::all_of(payments_in(f.record.get()), [&](const later_payment& p) {
    const composite_account& other = layaway || p.day < day ? in_advance : owed;
    return post_money(f, other, -p.paid, day, p.by_card, kind) &&
           post_money(f, other, p.paid, p.day, p.by_card, kind);
  });
}

#include "payment_days.h"

#include <utility>

#include "alerts/alerts.h"
#include "get/get.h"
#include "modules/document/finding.h"
#include "modules/document/records.h"
#include "modules/selling/credits.h"
#include "postings/parted.h"
#include "tables/nv.h"
#include "tables/seed_invoice.h"
#include "tables/tj.h"
#include "till.h"

namespace {

using text = nv::text;
using of_seed = seed_invoice::text;
static_assert(text::cash_posting == of_seed::cash_posting &&
              text::account_posting == of_seed::account_posting);
static_assert(text::tendered == of_seed::tendered && text::paid_by == of_seed::paid_by);
static_assert(text::later_paid == of_seed::later_paid && text::later_day == of_seed::later_day &&
              text::later_by_card == of_seed::later_by_card);

struct later_payment {
  std::uint16_t day;
  amount paid;
  bool by_card;
};

std::vector<later_payment> payments_in(const record_buffer* invoice) {
  const column paid(invoice, text::later_paid), days(invoice, text::later_day),
      cards(invoice, text::later_by_card);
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
  paid.put_into(invoice, text::later_paid);
  days.put_into(invoice, text::later_day);
  cards.put_into(invoice, text::later_by_card);
}

till_fields rows_of(record_buffer* invoice, std::uint16_t payment_result) {
  till_fields rows{};
  rows.tendered = field{text::tendered}.in(invoice);
  rows.paid_by = field{text::paid_by}.in(invoice);
  rows.payment_result = field{payment_result}.in(invoice);
  return rows;
}

// A card payment that the terminal has voided is taken off by a last row of its own. The invoice has it until
// it is void, too.
amount paid_by_cards(record_buffer* invoice, std::uint16_t payment_result) {
  const till_fields rows = rows_of(invoice, payment_result);
  const int last = settled_rows(rows);
  const amount voided = last && !charged_by_terminal(rows) ? -rows.tendered.number(last) : 0;
  return paid_by_cards(rows) + voided;
}

// Of the stored version. An invoice without rows tells it by the account that has the money.
amount paid_by_cards_before(const filing& f, const money_of_sale& s) {
  if (occ_count(f.old_record.get(), text::tendered))
    return paid_by_cards(f.old_record.get(), s.payment_result);
  const int posting = posting_in(f.old_record.get(), text::cash_posting);
  const mlDMA account = posted_account(f.journal.get(), posting).account;
  const bool is_theirs = account && account == s.cards.account;
  return is_theirs ? posted_amount(f.old_record.get(), f.journal.get(), text::cash_posting) : 0;
}

// Where cards have paid all that is left, theirs is the account that the invoice names.
void find_drawer(money_of_sale& s, const record_ptr& invoice) {
  if (s.drawer.account == s.cards.account && occ_count(invoice.get(), text::tendered))
    s.drawer = s.usual_drawer;
}

void add_payment(std::vector<later_payment>& payments, const later_payment& p) {
  if (!p.paid) return;
  if (payments.empty() || payments.back().day != p.day || payments.back().by_card != p.by_card)
    payments.push_back({p.day, 0, p.by_card});
  payments.back().paid += p.paid;
}

// The rows stand in the order in which they were paid. So what was taken for cash, and had come by card, is
// put right on its own day. Refunds have come off the rows, which then tell nothing about the days.
void take_kinds_from_rows(std::vector<later_payment>& payments, const till_fields& rows,
                          const money_of_sale& s) {
  const int last = tender_rows(rows);
  amount on_own_day = s.cash, least = 0;
  for (const later_payment& p : payments) {
    on_own_day -= p.paid;
    least = std::min(least, p.paid);
  }
  for (int row = 1; row <= last; ++row) least = std::min(least, rows.tendered.number(row));
  if (least < 0 || on_own_day < 0 || tendered(rows) < s.cash) return;

  const auto own =
      std::ranges::find_if(payments, [&](const later_payment& p) { return p.day >= s.head.day; });
  payments.insert(own, {s.head.day, on_own_day, false});
  std::vector<later_payment> right;
  int row = 1;
  amount left = rows.tendered.number(row);
  for (later_payment& p : payments)
    while (p.paid) {
      while (!left) left = rows.tendered.number(++row);
      const amount part = std::min(p.paid, left);
      add_payment(right, {p.day, part, is_paid_by_card(rows, row)});
      p.paid -= part;
      left -= part;
    }
  std::erase_if(right, [&](const later_payment& p) { return p.day == s.head.day; });
  payments = std::move(right);
}

// All was taken for cash, and had come by card, or the other way round. Refunds, which the rows don't show,
// were of the same kind.
void put_kind_right(std::vector<later_payment>& payments, amount paid, amount by_cards_before,
                    amount by_cards) {
  const bool were_cards = by_cards_before, changes = by_cards_before + by_cards == paid;
  const auto is_as_before = [&](const later_payment& p) { return p.by_card == were_cards; };
  if (!changes || (by_cards && by_cards_before) || !std::ranges::all_of(payments, is_as_before)) return;
  for (later_payment& p : payments) p.by_card = !were_cards;
}

// Of goods that are fetched now.
void keep_deposit(const filing& f, const money_of_sale& s, std::vector<later_payment>& payments) {
  const std::uint16_t put_down = day_in(f.journal.get(), tj::fixed::date);
  if (!s.was_layaway || s.is_layaway || put_down >= s.head.day) return;
  later_payment by_card{put_down, paid_by_cards_before(f, s), true},
      in_cash{put_down, posted_amount(f.old_record.get(), f.journal.get(), text::cash_posting) - by_card.paid,
              false};
  for (const later_payment& p : payments) (p.by_card ? by_card : in_cash).paid -= p.paid;
  for (const later_payment& deposit : {by_card, in_cash})
    if (deposit.paid) payments.insert(payments.begin(), deposit);
}

// Also when the office corrects or voids what was sold at the till. Older sales tell that by their rows.
bool moves_money(const filing& f, const money_of_sale& s) {
  return s.takes_money || s.was_sold_at_till || occ_count(f.old_record.get(), text::tendered);
}

// What the till takes or gives back is money of today; all other corrections are those of the invoice's own
// day. Less cash of which more is owed was never paid: that comes off the last payment first, whichever day
// it was on. All of a refund is below 0.
std::vector<later_payment> later_payments(const filing& f, const money_of_sale& s) {
  std::vector<later_payment> payments = payments_in(f.old_record.get());
  if (!f.old_record) return payments;
  keep_deposit(f, s, payments);
  const auto posted = [&](int posting) {
    return posted_amount(f.old_record.get(), f.journal.get(), posting);
  };
  const sale_money before{posted(text::cash_posting), posted(text::account_posting)};
  const int sign = s.cash + s.on_account < 0 ? -1 : 1;
  const amount handed_over = changes_hands(before, {s.cash, s.on_account}),
               now = today() > s.head.day && moves_money(f, s) ? sign * handed_over : 0;
  amount never_paid = sign * (handed_over - (s.cash - before.cash)), on_own_day = before.cash;
  for (const later_payment& p : payments) on_own_day -= p.paid;
  const auto first_later =
      std::ranges::find_if(payments, [&](const later_payment& p) { return p.day >= s.head.day; });
  const auto own = payments.insert(first_later, {s.head.day, on_own_day, false});
  const bool was_none = never_paid > 0 && never_paid == sign * before.cash;  // nor was any given back
  for (auto p = payments.rbegin(); (was_none || never_paid > 0) && p != payments.rend(); ++p) {
    const amount off = was_none ? sign * p->paid : std::clamp<amount>(sign * p->paid, 0, never_paid);
    p->paid -= sign * off;
    never_paid -= off;
  }
  payments.erase(own);
  std::erase_if(payments, [](const later_payment& p) { return !p.paid; });
  const amount cards_before = paid_by_cards_before(f, s),
               cards_now = paid_by_cards(f.record.get(), s.payment_result),
               more_by_cards = cards_now - cards_before,
               by_cards =
                   std::clamp(sign * more_by_cards, std::min<amount>(now, 0), std::max<amount>(now, 0));
  if (s.cash && s.cash == before.cash) put_kind_right(payments, s.cash, cards_before, cards_now);
  add_payment(payments, {today(), sign * by_cards, true});
  add_payment(payments, {today(), sign * (now - by_cards), false});
  const bool was_taken_otherwise = by_cards != sign * more_by_cards;
  if (was_taken_otherwise && !payments.empty())
    take_kinds_from_rows(payments, rows_of(f.record.get(), s.payment_result), s);
  return payments;
}

// Each payment is parted by what the departments have charged: so it doesn't matter how much is paid by now.
std::vector<department_part> departments_in(const record_buffer* invoice, record_buffer* journal,
                                            const money_of_sale& s) {
  std::vector<department_part> all;
  const int posting = posting_in(invoice, text::account_posting);
  const mlDMA owed = posting ? occ_value(journal, tj::value::account, posting) : 0;
  const column amounts(journal, tj::text::amount);
  for (int line = 1; line <= amounts.lines(); ++line) {
    composite_account a = posted_account(journal, line);
    const mlDMA account = std::exchange(a.account, 0);
    if (!account || (account != s.drawer.account && account != s.cards.account && account != owed)) continue;
    const auto same = std::ranges::find(all, a, &department_part::department);
    (same != all.end() ? *same : all.emplace_back(a, 0)).charged += amounts.number(line);
  }
  std::erase_if(all, [](const department_part& d) { return !d.charged; });
  return all;
}

// All that was paid until then, and what of it didn't come by card. Departments have their parts of both
// sums, so these don't depend on the order of the payments. The cards have the difference: of 20.00, a
// department may have 13.34 instead of 13.33 until all is paid, since parts that are rounded one by one
// needn't add up.
struct money_so_far {
  amount paid = 0, in_drawer = 0;
};

// On account of what he owes, or has paid in advance.
bool post_money(const filing& f, const money_of_sale& s, const composite_account& other, money_so_far from,
                money_so_far to, std::uint16_t day) {
  journal_entry e{.usual = s.usual, .lines = {}};
  const int links = occ_count_values(f.record.get(), journal_links);
  const auto add = [&](amount paid, amount in_drawer) {
    if (in_drawer) e.add(e.completed(s.drawer), in_drawer);
    if (paid != in_drawer) e.add(e.completed(s.cards), paid - in_drawer);
    if (paid) e.add(e.completed(other), -paid);
  };
  amount whole = 0;
  for (const department_part& d : s.departments) whole += d.charged;
  parted paid_before{from.paid, whole}, paid_after{to.paid, whole}, drawer_before{from.in_drawer, whole},
      drawer_after{to.in_drawer, whole};
  for (const department_part& d : s.departments) {
    e.usual = d.department;
    if (whole)
      add(paid_after.next(d.charged) - paid_before.next(d.charged),
          drawer_after.next(d.charged) - drawer_before.next(d.charged));
  }
  if (!whole) add(to.paid - from.paid, to.in_drawer - from.in_drawer);
  posting_head head = s.head;
  head.kind |= tj::flags::second;
  head.day = day;
  const mlDMA journal = post_entry(f, e, head, nullptr);
  occ_put_value(f.record.get(), journal_links, links + 1, journal);
  return journal;
}

bool has_cards_apart(const money_of_sale& s) {
  return s.cards.account && s.cards.account != s.drawer.account;
}

// From the invoice's own day to that of each payment. `all`: what there is after the last one.
bool post_payments(const filing& f, const money_of_sale& s, const std::vector<later_payment>& payments,
                   money_so_far all) {
  const std::uint16_t day = s.head.day;
  const auto in_drawer = [&](const later_payment& p) { return p.by_card && has_cards_apart(s) ? 0 : p.paid; };
  for (const later_payment& p : payments) {
    all.paid -= p.paid;
    all.in_drawer -= in_drawer(p);
  }
  return std::ranges::all_of(payments, [&](const later_payment& p) {
    const composite_account& other = s.is_layaway || p.day < day ? s.in_advance : s.owed;
    const money_so_far before = std::exchange(all, {all.paid + p.paid, all.in_drawer + in_drawer(p)});
    return post_money(f, s, other, all, before, day) && post_money(f, s, other, before, all, p.day);
  });
}
}

void note_later_payments(const filing& f, money_of_sale& s) {
  find_drawer(s, f.record);
  put_payments(f.record.get(), later_payments(f, s));
  s.departments = departments_in(f.old_record.get(), f.journal.get(), s);
}

bool may_delete_counted(const document_block& b) {
  const record_buffer* const sale = b.working_record;
  if (!occ_count(sale, text::tendered)) return true;
  const std::vector<later_payment> payments = payments_in(sale);
  const std::uint16_t own_day = day_in(b.stored_tj, tj::fixed::date);
  amount on_own_day = posted_amount(sale, b.stored_tj, text::cash_posting);
  for (const later_payment& p : payments) on_own_day -= p.paid;
  const std::uint16_t counted = on_own_day ? own_day : payments.empty() ? today() : payments[0].day;
  const std::string question = "Its money was counted in the drawer of " + short_date(counted) +
                               ", which will lack that.\xFE" + "Delete it all the same";
  return counted >= today() || ask_yes_no(message::caution, question.c_str());
}

// Of a layaway only the money that was put down counts, until the goods are fetched: he has paid it in
// advance.
bool post_later_payments(const filing& f, money_of_sale s) {
  if (s.cash) s.departments = departments_in(f.record.get(), journal_of(f.record.get()).get(), s);
  const amount by_cards = s.cash && has_cards_apart(s) ? paid_by_cards(f.record.get(), s.payment_result) : 0;
  const money_so_far all{s.cash, s.cash - by_cards};
  if (s.is_layaway && !post_money(f, s, s.in_advance, {}, all, s.head.day)) return false;
  return post_payments(f, s, payments_in(f.record.get()), all);
}

// The invoice's own journal record no longer has the money, so what comes back today is moved there as well.
bool post_refund_of_voided(const filing& f, money_of_sale s) {
  const record_buffer *invoice = f.old_record.get(), *journal = f.journal.get();
  const int posting = posting_in(invoice, text::cash_posting);
  s.head = {.name = occ_value(journal, tj::value::name, 1),
            .kind = tj::flags::normal,
            .day = day_in(journal, tj::fixed::date),
            .source = tj::kind::sales_invoice};
  s.cash = posted_amount(invoice, journal, text::cash_posting);
  std::vector<later_payment> payments = payments_in(invoice);
  if ((!s.cash && payments.empty()) || !moves_money(f, s)) return true;
  s.drawer = posting ? posted_account(journal, posting) : s.usual_drawer;
  find_drawer(s, f.old_record);
  s.departments = departments_in(invoice, f.journal.get(), s);
  s.owed = s.in_advance;
  if (today() > s.head.day) {  // else only what was put down before the goods were fetched has another day
    const amount by_cards = paid_by_cards(f.old_record.get(), s.payment_result);
    add_payment(payments, {today(), -by_cards, true});
    add_payment(payments, {today(), by_cards - s.cash, false});
  }
  return post_payments(f, s, payments, {});
}

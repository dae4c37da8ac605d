// An invoice in the books: the seed that leaves the lots, and its journal record.
//
// The rule: a line costs what its lot gives up, unless somebody has typed another cost; then the lot gives up
// that. Either way cost of sales and the inventory account get the same cents. Seed that a line has taken
// before keeps its cost, and what comes back on a credit memo costs what it did when it was sold.
//
// A lot that is sold out is worth nothing. What a typed cost would leave there is a variance of the line that
// takes the last of it, and goes the line's way: back into the lot when the sale is taken back.
#include <cmath>
#include <optional>
#include <span>
#include "grkit/line_worth.h"
#include "grkit/lot_moves.h"
#include "grkit/packages.h"
#include "modules/document/payments.h"
#include "modules/till/payment_days.h"
#include "seedstock/allocation_use.h"
#include "seedstock/lot_entries.h"
#include "seedstock/when_filed.h"
#include "slotio/typed_marks.h"
#include "storing.h"
#include "tables/seed_order.h"
#include "tables/tj.h"

using text = seed_invoice::text;
using value = seed_invoice::value;

namespace {

// The lots --------------------------------------------------------------------------------------------------

bool has_typed_cost(const record_buffer* invoice, int n) {
  return tells_typed(text_in(invoice, text::lines_typed, n), "UC");
}

lot_move stored_move_of(const record_buffer* invoice, int n) {
  lot_move m = stored_move(occ_value(invoice, value::variety, n), occ_value(invoice, value::lot, n),
                           text_in(invoice, text::moved, n));
  m.at_typed_cost = has_typed_cost(invoice, n);
  return m;
}

// The stored version, as long as what it has moved hasn't been given back.
const record_buffer* standing_version(const filing& f) {
  return stored_version_stands(f) ? f.old_record.get() : nullptr;
}

std::vector<lot_move> moves_of(const record_buffer* invoice) {
  std::vector<lot_move> moves;
  for (int n = 1; n <= (invoice ? occ_count(invoice, text::moved) : 0); ++n)
    if (!text_in(invoice, text::moved, n).empty()) moves.push_back(stored_move_of(invoice, n));
  return moves;
}

// The stored line that this one continues: of the same lot or variety. 0: there is none.
int former_line(const record_buffer* stored, const record_buffer* now, int n) {
  const std::string number = text_in(now, text::line_number, n);
  int line = stored ? occ_count(stored, text::line_number) : 0;
  while (line && text_in(stored, text::line_number, line) != number) --line;
  const bool same_goods = line && occ_value(stored, value::lot, line) == occ_value(now, value::lot, n) &&
                          occ_value(stored, value::variety, line) == occ_value(now, value::variety, n);
  return same_goods ? line : 0;
}

// What a quantity comes to at the cost that stands on the line, as the lot loses or gains it.
amount at_lines_cost(const record_buffer* invoice, int n) {
  return -rounded_product(shipped_quantity(invoice, n), number_in(invoice, text::unit_cost, n),
                          units_in_cent);
}

// The cost on the line has 4 decimals: it is the lot's own when it says the same as that, rounded.
bool says_the_same(const record_buffer* invoice, int n, amount cents) {
  const amount quantity = shipped_quantity(invoice, n), cost = number_in(invoice, text::unit_cost, n);
  return text_in(invoice, text::unit_cost, n).empty() || !quantity ||
         std::abs(cost - rounded_product(-cents, units_in_cent, quantity)) <= 1;
}

// As the screen offers it. Cents don't show that for a few pounds: each category of the lot's costs is
// rounded.
bool is_lots_cost(const record_buffer* invoice, int n, const seed_goods& goods, amount moved) {
  const double of_unit =
      unit_cost_of(goods) * static_cast<double>(moved) / -static_cast<double>(shipped_quantity(invoice, n));
  return std::abs(number_in(invoice, text::unit_cost, n) - std::llround(of_unit * quantity_one)) <= 1;
}

mlDMA journal_of(const filing& f) { return f.journal ? head_of(f.journal.get())->address : 0; }

// Of the credited invoice and its other memos.
std::vector<lot_move> moves_credited(const filing& f) {
  const invoice_block& m = invoice_of(f.notes);
  const record_ptr sale = read_of(m.database, T_SEED_INVOICE, m.at.credited.in(f.screen.get()).link());
  if (!sale || is_memo(sale.get())) return {};
  std::vector<lot_move> all = moves_of(sale.get());
  for (const record_ptr& memo : other_memos(m, sale.get()))
    for (lot_move& move : moves_of(memo.get())) all.push_back(std::move(move));
  return all;
}

bool is_of_same_lot(const lot_move& a, const lot_move& b) {
  return a.lot == b.lot && (a.lot || a.variety == b.variety);
}

// What lines have done to the lot of one of them.
struct moved_together {
  moved_together(std::span<const lot_move> moves, const lot_move& of) {
    for (const lot_move& m : moves) {
      if (!is_of_same_lot(m, of)) continue;
      quantity += m.quantity;
      add(cents, m.cents);
      sells_out |= m.quantity < 0 && m.late.is_any();
      at_typed_cost |= m.at_typed_cost;
    }
  }
  amount quantity = 0;
  cost_split cents = {};
  bool sells_out = false, at_typed_cost = false;
};

// Seed that comes back in parts is rounded each time. The last part brings all that is still out of the lot,
// and the cents that this has cost.
struct still_out {
  still_out(const lot_move& back, std::span<const lot_move> credited, std::span<const lot_move> above) {
    for (const std::span<const lot_move> moves : {credited, above})
      for (const lot_move& m : moves) {
        if (!is_of_same_lot(m, back)) continue;
        quantity -= m.quantity;
        add(cents, posted_cents(m), -1);
        add(rest, m.cents, -1);
        ++roundings;
      }
    add(rest, cents, -1);
    if (credited.empty() || back.quantity <= 0) quantity = 0;
  }
  void settle_quantity(lot_move& back) const {
    if (quantity > 0 && std::abs(quantity - back.quantity) <= roundings) back.quantity = quantity;
  }
  // It costs what it did when it was sold. Nothing: the invoice hasn't sold so much, or before its cost was
  // known.
  std::optional<cost_split> cost_of(const lot_move& back) const {
    if (quantity <= 0 || back.quantity > quantity || !total(cents)) return {};
    return share_of(cents, back);
  }
  void settle_cents(lot_move& back) const {
    for (int c = 0; c < cost_category::count && quantity > 0 && back.quantity == quantity; ++c)
      if (std::abs(cents[c] - back.cents[c]) <= roundings) back.cents[c] = cents[c];
  }
  // What its typed cost would have left in the lot, unless somebody tells another one for what comes back.
  void return_rest(lot_move& back) const {
    const std::optional<cost_split> when_sold = cost_of(back);
    if (!when_sold || !total(rest) || std::abs(total(*when_sold) - total(back.cents)) > roundings) return;
    const cost_split share = share_of(rest, back);
    add(back.cents, share);
    back.late = {back.quantity, -total(share)};
  }

 private:
  cost_split share_of(const cost_split& all, const lot_move& back) const {
    cost_split share;
    for (int c = 0; c < cost_category::count; ++c)
      share[c] = rounded_product(all[c], back.quantity, quantity);
    return share;
  }

  amount quantity = 0, roundings = 0;
  cost_split cents = {};  // that its lines have cost
  cost_split rest = {};   // that has left the lot beside them
};

// A line that stays as it was filed keeps its cost, also when the invoice was voided meanwhile. But what
// comes back from another invoice than was named before has cost what it did there.
bool keep_cost(const filing& f, int n, lot_move& m) {
  const record_buffer *const filed = f.old_record.get(), *const invoice = f.record.get();
  const mlDMA credited = invoice_of(f.notes).at.credited.in(f.screen.get()).link();
  const bool credits_another = is_memo(filed) && occ_value(filed, value::credited, 1) != credited;
  const int before = credits_another ? 0 : former_line(filed, invoice, n);
  if (!before || text_in(filed, text::unit_cost, before) != text_in(invoice, text::unit_cost, n))
    return false;
  const lot_move former = stored_move_of(filed, before);
  if (former.quantity == m.quantity) m.cents = posted_cents(former);
  return former.quantity == m.quantity;
}

seed_unit unit_on(const record_buffer* invoice, int n) {
  return {text_in(invoice, text::unit, n), SeparateHowpak(text_in(invoice, text::package, n)).package};
}

// As the lot counts it.
bool find_quantity(const filing& f, int n, const seed_goods& goods, lot_move& m) {
  const record_buffer *const stored = standing_version(f), *const invoice = f.record.get();
  const seed_unit unit = unit_on(invoice, n);
  m.quantity = -shipped_quantity(invoice, n);
  const int before = former_line(stored, invoice, n);
  const bool stays =
      before && is_in_lots_packages({-shipped_quantity(stored, before), unit_on(stored, before),
                                     stored_move_of(stored, before).quantity},
                                    unit, goods);
  return stays || to_lot_uom(&m.quantity, unit, goods);
}

// The filed line at what its lot has cost. When that was sold out, its lines share that.
lot_move at_lots_cost(std::span<const lot_move> filed, lot_move line) {
  const moved_together all(filed, line);
  if (all.sells_out && all.quantity)
    for (int c = 0; c < cost_category::count; ++c)
      line.cents[c] = rounded_product(all.cents[c], line.quantity, all.quantity);
  return line;
}

// The line says what it did, and a bushel, or a thousand seeds, turned out to be more or less than that: its
// cost was that of the former weight.
bool is_weighed_anew(const filing& f, int n, const lot_move& m) {
  const record_buffer *const stored = standing_version(f), *const now = f.record.get();
  const int before = former_line(stored, now, n);
  return before && !m.at_typed_cost && stored_move_of(stored, before).quantity != m.quantity &&
         shipped_quantity(stored, before) == shipped_quantity(now, n) &&
         text_in(stored, text::unit, before) == text_in(now, text::unit, n) &&
         text_in(stored, text::unit_cost, before) == text_in(now, text::unit_cost, n);
}

// What a line costs unless a clerk types it: what it did before. Other seed, that for which he has typed
// another cost until now, and what is weighed anew costs what it would have when the invoice was filed first.
// `standing`: what the lines of the stored version have moved.
cost_split usual_cost(const filing& f, std::span<const lot_move> standing, const seed_goods& goods, int n,
                      const lot_move& m) {
  const record_buffer* const stored = standing_version(f);
  const int before = former_line(stored, f.record.get(), n);
  if (!before || has_typed_cost(stored, before) || is_weighed_anew(f, n, m))
    return costs_when_filed(f.notes.database, goods, stored ? journal_of(f) : 0, standing)
        .worth_of_part(m.quantity);
  const lot_move former = at_lots_cost(standing, stored_move_of(stored, before));
  return worth_of(goods, m.quantity, &former);
}

void put_cost(const filing& f, std::span<const lot_move> standing, const seed_goods& goods, int n,
              const still_out& out, lot_move& m) {
  record_buffer* const invoice = f.record.get();
  m.cents = usual_cost(f, standing, goods, n, m);
  const std::optional<cost_split> when_sold = out.cost_of(m);
  const auto stands = [&](const cost_split& cents) {
    return says_the_same(invoice, n, total(cents)) || at_lines_cost(invoice, n) == total(cents);
  };
  const bool is_lots_now = !m.at_typed_cost && stands(worth_of(goods, m.quantity));
  const bool is_typed = !stands(m.cents) && !is_lots_now && !is_weighed_anew(f, n, m) &&
                        !(when_sold && (stands(*when_sold) || is_lots_cost(invoice, n, goods, m.quantity)));
  if (is_typed)
    m.cents = split_cents(at_lines_cost(invoice, n), goods);
  else if (when_sold)
    m.cents = *when_sold;
  const bool is_told = is_typed || stands(m.cents);
  if ((!is_told || text_in(invoice, text::unit_cost, n).empty()) && shipped_quantity(invoice, n))
    put_number_in(invoice, text::unit_cost, n,
                  rounded_product(-total(m.cents), units_in_cent, shipped_quantity(invoice, n)));
}

// Several lines may take the last of a lot. Each is rounded, so one of them takes what that would leave
// there.
void take_rest(const seed_goods& goods, std::span<const lot_move> stored, std::span<const lot_move> above,
               lot_move& last) {
  amount stock = stock_of(goods) + last.quantity, roundings = 1;
  cost_split worth = worth_of_stock(goods);
  add(worth, last.cents);
  for (const auto& [moves, sign] : {std::pair{stored, -1}, std::pair{above, 1}})
    for (const lot_move& m : moves) {
      if (!is_of_same_lot(m, last)) continue;
      stock += sign * m.quantity;
      add(worth, m.cents, sign);
      ++roundings;
    }
  for (int c = 0; c < cost_category::count && last.quantity < 0 && !stock; ++c)
    if (std::abs(worth[c]) <= roundings) last.cents[c] -= worth[c];
}

// What a typed cost would leave in a lot that the invoice has sold out, or oversold. `former`: the lines as
// they were filed last, `standing`: those of them that haven't been given back.
void settle_sold_lots(const filing& f, goods_at_hand& known, std::span<const lot_move> former,
                      std::span<const lot_move> standing, std::vector<lot_move>& now) {
  for (auto last = now.begin(); last != now.end(); ++last) {
    const bool is_last = last->quantity < 0 && std::none_of(last + 1, now.end(), [&](const lot_move& m) {
                           return m.quantity < 0 && is_of_same_lot(m, *last);
                         });
    if (!is_last) continue;
    const seed_goods& goods = known[last->lot ? last->lot : last->variety];
    const moved_together taken(now, *last);
    const bool was_typed = taken.at_typed_cost || moved_together(former, *last).at_typed_cost;
    const lot_costs there =
        costs_when_filed(f.notes.database, goods, was_typed ? journal_of(f) : 0, standing);
    const amount left = there.stock + taken.quantity;
    if (left == 0 || (left < 0 && was_typed)) settle_sold_out(there, taken.quantity, taken.cents, *last);
  }
}

moving_document document_of(const filing& f, std::uint16_t day) {
  return {f.address, text_in(f.record.get(), text::number), day};
}

// Allocations -----------------------------------------------------------------------------------------------

std::vector<allocation_use> uses_of(const record_buffer* invoice, std::uint32_t letters, mlDMA customer,
                                    std::uint16_t day) {
  std::vector<allocation_use> uses;
  if (letters & (invoice_flag::moves_nothing | invoice_flag::voided)) return uses;
  for (int n = 1; n <= occ_count_values(invoice, value::variety); ++n)
    if (const mlDMA variety = occ_value(invoice, value::variety, n))
      uses.push_back(
          {customer,
           day,
           variety,
           static_cast<double>(shipped_quantity(invoice, n)) / quantity_one,
           {text_in(invoice, text::unit, n), SeparateHowpak(text_in(invoice, text::package, n)).package}});
  return uses;
}

std::vector<allocation_use> stored_uses(const filing& f) {
  if (!stored_version_stands(f)) return {};
  const record_buffer* const invoice = f.old_record.get();
  return uses_of(invoice, letters_of(invoice), occ_value(f.journal.get(), tj::value::name, 1),
                 day_in(f.journal.get(), tj::fixed::date));
}

}

bool move_goods(filing& f, std::uint32_t letters) {
  const invoice_block& m = invoice_of(f.notes);
  record_buffer* const invoice = f.record.get();
  const std::uint16_t day = m.at.date.in(f.screen.get()).day();
  const record_buffer* const stored = standing_version(f);
  const std::vector<lot_move> credited = moves_credited(f), before = moves_of(stored);
  std::vector<lot_move> moves;
  std::vector<int> lines;
  goods_at_hand known(m.database);
  for (int n = 1; n <= occ_count_values(invoice, value::variety); ++n) {
    lot_move move{occ_value(invoice, value::variety, n), occ_value(invoice, value::lot, n)};
    if (!move.variety || letters & invoice_flag::moves_nothing) continue;
    const seed_goods& goods = known[move.lot ? move.lot : move.variety];
    if (!goods || goods.has_class("NDP,OSM")) continue;
    move.at_typed_cost = has_typed_cost(invoice, n);
    move.place = text_in(invoice, text::package, n);
    if (!find_quantity(f, n, goods, move)) return false;
    if (!move.quantity) continue;
    const still_out out(move, credited, moves);
    out.settle_quantity(move);
    // Seed without a cost may have got one while its invoice was voided.
    const bool keeps_cost = keep_cost(f, n, move) && (stored || total(move.cents));
    if (!keeps_cost) put_cost(f, before, goods, n, out, move);
    if (!keeps_cost || !stored) take_rest(goods, before, moves, move);
    out.settle_cents(move);
    out.return_rest(move);
    moves.push_back(move);
    lines.push_back(n);
  }
  const std::vector<lot_move> former = moves_of(f.old_record.get());
  settle_sold_lots(f, known, former, before, moves);
  const refiled_moves refiled{moved_by::sale, f.address, journal_of(f), former, before, moves, day};
  if (!post_lot_move(m.database, document_of(f, day), before, moves) ||
      (f.old_record && !explain_corrections(m.database, refiled)))
    return false;
  if (f.old_record)
    tell_of_followers(m.database, refiled);
  else
    tell_of_counts(m.database, refiled);
  column moved;
  for (std::size_t n = 0; n < moves.size(); ++n) moved.put(lines[n], moves[n].as_text());
  moved.put_into(invoice, text::moved);
  return count_allocations(m.database, stored_uses(f),
                           uses_of(invoice, letters, m.at.customer.in(f.screen.get()).link(), day));
}

bool return_goods(const filing& f) {
  std::vector<lot_move> none;
  const std::vector<lot_move> before = moves_of(standing_version(f));
  const std::uint16_t day = day_in(f.journal.get(), tj::fixed::date);
  const refiled_moves undone{moved_by::sale, f.address, 0, before, before, none, day};
  if (!post_lot_move(f.notes.database, document_of(f, day), before, none) ||
      !explain_corrections(f.notes.database, undone))
    return false;
  tell_of_followers(f.notes.database, undone);
  return count_allocations(f.notes.database, stored_uses(f), {});
}

// The entry -------------------------------------------------------------------------------------------------

namespace {

struct entry : journal_entry {
  explicit entry(const filing& filed) : f(filed), m(invoice_of(filed.notes)) {
    usual = usual_parts(centres_in(m.own.centres.in(f.screen.get())), f.journal.get());
  }
  composite_account account(field at, int line = 1) const {
    return completed(at.in(f.screen.get()).account(line));
  }
  amount number(field at, int line = 1) const { return at.in(f.screen.get()).number(line); }
  // The invoice's field keeps the line's number.
  void post(int posting, int line, const composite_account& a, amount debit) {
    put_number_in(f.record.get(), posting, line, add(a, debit));
    rest -= debit;
  }

  const filing& f;
  const invoice_block& m;
  amount rest = 0;  // that would balance it
};

void add_sales(entry& e) {
  const record_buffer* const invoice = e.f.record.get();
  const column amounts(e.f.screen.get(), e.m.at.amount);
  const std::vector<int> mixes = mixes_of(e.m, e.f.screen.get());
  const int last = std::max(amounts.lines(), occ_count_values(e.f.screen.get(), e.m.at.account));
  for (int n = 1; n <= last; ++n) {
    const composite_account a = e.account(e.m.at.account, n);
    const bool is_component = n <= std::ssize(mixes) && mixes[n - 1];
    if (a.account || amounts.number(n))
      e.post(text::sales_posting, n, a, is_component ? 0 : -amounts.number(n));
    const amount fee =
        full_worth(shipped_quantity(invoice, n), e.number(e.m.own.fee, n), e.number(e.m.own.exact_fee, n));
    const composite_account income = e.account(e.m.own.fee_income, n),
                            expense = e.account(e.m.own.fee_expense, n);
    if (!fee || !income.account || !expense.account) continue;  // a fee without accounts is only shown
    e.post(text::freight_income_posting, n, income, -fee);
    e.post(text::freight_expense_posting, n, expense, fee);
  }
}

// Services, and lines without an item, cost what was typed. What was sold before its cost is known names the
// accounts to which that will go.
void add_costs(entry& e, std::uint32_t letters) {
  const record_buffer* const invoice = e.f.record.get();
  if (letters & invoice_flag::moves_nothing) return;
  goods_at_hand known(e.m.database);
  for (int n = 1; n <= std::max(occ_count(invoice, text::moved), occ_count(invoice, text::unit_cost)); ++n) {
    const std::string moved = text_in(invoice, text::moved, n);
    const mlDMA variety = occ_value(invoice, value::variety, n);
    if (moved.empty() && variety && !known[variety].has_class("NDP")) continue;
    const lot_move move = stored_move_of(invoice, n);
    const amount cost = -(moved.empty() ? at_lines_cost(invoice, n) : posted_by(move));
    if (!cost && moved.empty()) continue;
    const composite_account costs = e.account(e.m.own.cost_account, n),
                            stock = e.account(e.m.own.stock_account, n);
    const mlDMA lot = occ_value(invoice, value::lot, n);
    const seed_goods& goods = known[lot ? lot : variety];
    e.post(text::cost_posting, n, costs.account ? costs : e.completed(cost_account_of(e.m, goods)), cost);
    e.post(text::stock_posting, n, stock.account ? stock : e.completed(stock_account_of(e.m, goods)),
           -cost - move.late.cents);
    if (move.late.cents)
      e.post(text::rest_posting, n, e.completed(variance_account(e.m.database)), move.late.cents);
  }
}

void add_tax(entry& e) {
  record_buffer* const screen = e.f.screen.get();
  const column taxed(screen, e.m.at.is_vat), of_lines(screen, e.m.at.vat);
  amount lines_tax = 0;
  for (int n = 1; n <= of_lines.lines(); ++n)
    if (taxed[n].starts_with('Y')) lines_tax += of_lines.number(n);
  if (lines_tax) e.post(text::line_tax_posting, 1, e.completed(e.m.line_tax_account), -lines_tax);
  const amount tax = e.number(e.m.at.tax) - lines_tax;
  if (tax) e.post(text::tax_posting, 1, e.account(e.m.own.tax_account), -tax);
}

// What is charged is what the screen says; the cash is what is left.
money_of_sale add_money(entry& e, const posting_head& head) {
  const amount discounts = discounts_of(e.m, e.f.screen.get());
  if (discounts) e.post(text::discount_posting, 1, e.completed(e.m.discount_account), discounts);
  const amount charge = e.number(e.m.own.on_account);
  const composite_account shown = e.account(e.m.at.receivable_account),
                          owed = shown.account ? shown : e.completed(e.m.receivable_account);
  if (charge) e.post(text::account_posting, 1, owed, charge);
  const amount paid = e.rest;
  const composite_account drawer = e.account(e.m.own.cash_account);
  if (paid) e.post(text::cash_posting, 1, drawer, paid);
  if (paid || e.m.at_till) post_card_share(e, e.m.own, e.f.screen.get(), paid, drawer, e.m.card_account);
  return {.head = head,
          .usual = e.usual,
          .drawer = drawer,
          .cards = e.m.card_account,
          .owed = owed,
          .in_advance = e.m.prepaid_account,
          .usual_drawer = e.completed(e.m.cash_account),
          .cash = paid,
          .on_account = charge,
          .takes_money = e.m.opened_at_till || e.m.paying_by_card,
          .was_sold_at_till = (letters_of(e.f.old_record.get()) & invoice_flag::at_till) != 0,
          .payment_result = text::payment_result};
}
}

bool post_invoice(filing& f, std::uint32_t letters) {
  const invoice_block& m = invoice_of(f.notes);
  const record_ptr former_journal = journal_of(f.old_record.get());
  entry e(f);
  add_sales(e);
  add_costs(e, letters);
  add_tax(e);
  std::uint16_t kind = tj::flags::normal;
  if (letters & invoice_flag::paid_up) kind |= tj::flags::paid;
  if (letters & invoice_flag::not_posted) kind |= tj::flags::voided;
  const posting_head head{.name = m.at.customer.in(f.screen.get()).link(),
                          .kind = kind,
                          .day = m.at.date.in(f.screen.get()).day(),
                          .source = tj::kind::sales_invoice};
  money_of_sale money = add_money(e, head);
  move_payments(f, text::account_posting, e);
  note_later_payments(f, money);
  const mlDMA journal = post_entry(f, e, head, f.journal.release());
  occ_put_value(f.record.get(), value::journal, 1, journal);
  return journal && post_later_payments(f, money) && move_memos(f, former_journal.get());
}

bool post_refund(filing& f) {
  const invoice_block& m = invoice_of(f.notes);
  return post_refund_of_voided(
      f, {.cards = m.card_account,
          .in_advance = m.prepaid_account.account ? m.prepaid_account : m.receivable_account,
          .usual_drawer = m.cash_account,
          .takes_money = m.opened_at_till || m.paying_by_card,
          .was_sold_at_till = (letters_of(f.old_record.get()) & invoice_flag::at_till) != 0,
          .payment_result = text::payment_result});
}

// What comes back, and for what the credited invoice has charged it.
//
// An invoice may have sold a lot on several lines, at different prices. What comes back was on the line that
// has just as much left, else on the first that has enough. More than any of them has comes from all, one
// after the other, for what they have charged together, less what their discounts have come to. What other
// memos, and the lines above, have taken back before is no longer there.
#include "credited_lines.h"

#include <algorithm>
#include <cmath>
#include <map>
#include "grkit/line_worth.h"
#include "grkit/packages.h"
#include "orders.h"

using text = seed_invoice::text;
using value = seed_invoice::value;

// By the unit of the line on which the item comes back.
static amount price_of_discount(const record_buffer* sale, int item, int discount, amount price_now) {
  const auto price_on = [&](int n) {
    const amount agreed = number_in(sale, text::pure_price, n);
    return exact_price(agreed ? agreed : number_in(sale, text::unit_price, n),
                       number_in(sale, text::exact_price, n));
  };
  return rounded_product(price_on(discount), price_now, price_on(item));
}

std::vector<sold_part> sold_before(const seed_sale_block& m, int line) {
  const record_ptr sale = credited_sale(m);
  return sale ? sold_on(m, sale.get(), line) : std::vector<sold_part>();
}

// On one of its lines.
static sold_for charged_on(const seed_sale_block& m, int line, const record_buffer* sale, int from) {
  sold_for one{.price = price_in_invoice(m, line, sale, from),
               .discount = number_in(sale, text::discount, from),
               .was_given_away = !number_in(sale, text::unit_price, from)};
  for (const int n : discounts_below(sale, from))
    one.discounts.push_back(
        {text_in(sale, text::description, n), price_of_discount(sale, from, n, one.price), n});
  return one;
}

// Of all these lines together, for a unit. A rate has few decimals: what it misses is told with the line. In
// another currency that is all that it says.
static sold_for charged_together(amount in_full, amount less_discounts, bool is_told) {
  constexpr amount all = 10000;
  const amount off = in_full - less_discounts, rate = in_full ? rounded_product(off, all, in_full) : 0;
  if (!is_told || !rate || rate >= all) return {.price = less_discounts};
  return {.price = in_full, .discount = rate, .off = off};
}

// What the discount lines of some of them come to on a unit of all.
static std::vector<charged_discount> discounts_together(std::span<const std::pair<sold_for, double>> charged,
                                                        double quantity) {
  std::vector<charged_discount> all;
  std::map<std::string, double> sums;
  for (const auto& [one, its_quantity] : charged)
    for (const charged_discount& d : one.discounts) {
      if (!sums.contains(d.name)) all.push_back(d);
      sums[d.name] += static_cast<double>(d.price) * its_quantity;
    }
  for (charged_discount& d : all) d.price = std::llround(sums[d.name] / quantity);
  return all;
}

// The clerk puts a filed memo right before its invoice, which still names the wrong seed: the price that was
// typed there is meant for the right one.
static sold_for charged_for_misnamed(const seed_sale_block& m, const record_buffer* sale, int line) {
  const record_buffer* const memo = m.doc_address ? m.working_record : nullptr;
  const mlDMA wrong = occ_value(memo, value::variety, line);
  const int from = wrong && wrong != m.at.item.link(line) ? line_credited(sale, memo, line) : 0;
  const std::string typed = text_in(sale, text::lines_typed, from);
  const bool is_typed_there = from && (tells_typed(typed, "UP") || tells_typed(typed, "AM")),
             has_its_unit = text_in(sale, text::unit, from) == m.at.unit.text(line);
  return is_typed_there && has_its_unit ? charged_on(m, line, sale, from) : sold_for{};
}

sold_for charged_before(const seed_sale_block& m, int line) {
  const record_ptr sale = credited_sale(m);
  if (!sale) return {};
  const std::vector<sold_part> parts = sold_on(m, sale.get(), line);
  if (parts.empty()) return charged_for_misnamed(m, sale.get(), line);
  constexpr double whole = 10000;  // of a discount
  std::vector<std::pair<sold_for, double>> charged;
  double sum = 0, in_full = 0, quantity = 0;
  for (const sold_part& part : parts) {
    const sold_for one = charged_on(m, line, sale.get(), part.line);
    const double price = static_cast<double>(one.price) * part.quantity;
    sum += price * (1 - static_cast<double>(one.discount) / whole);
    in_full += price;
    quantity += part.quantity;
    charged.emplace_back(one, part.quantity);
  }
  charged[0].first.lines = noted(sale.get(), parts);
  const sold_for& first = charged[0].first;
  const auto is_as_first = [&](const std::pair<sold_for, double>& other) {
    const sold_for& one = other.first;
    return one.price == first.price && one.discount == first.discount &&
           std::ranges::equal(one.discounts, first.discounts, {}, &charged_discount::price,
                              &charged_discount::price);
  };
  if (quantity == 0 || std::ranges::all_of(charged, is_as_first)) return first;
  const bool is_told =
      !current_pws()->has(flag::foreign_currency) || in_its_currency(sale.get(), seed_figures);
  sold_for together =
      charged_together(std::llround(in_full / quantity), std::llround(sum / quantity), is_told);
  together.discounts = discounts_together(charged, quantity);
  together.lines = first.lines;
  return together;
}

void note_credited_line(const seed_sale_block& m, int line) {
  const bool comes_back = m.at.credited.link() && m.at.item.link(line) && m.at.shipped.quantity(line) < 0;
  m.at.credited_lines.put(comes_back ? charged_before(m, line).lines : "", line);
}

// Prices that were converted into another unit differ by a little.
bool is_same(amount price, amount charged) {
  constexpr amount rounding = 1'000'000;
  return std::abs(price - charged) <= std::abs(charged) / rounding;
}

bool has_price(const seed_sale_block& m, int line, const sold_for& charged) {
  return charged.was_given_away ? is_given_away(m, line)
                                : charged.price && is_same(exact_price(m, line), charged.price);
}

// The discount lines below it are those of the line on which it was sold.
static bool has_discounts_of(const seed_sale_block& m, int line, const sold_for& charged) {
  amount off = 0, charged_off = 0;
  for (int n = last_discount(m, line); n > line; --n) off += exact_price(m, n);
  for (const charged_discount& d : charged.discounts) charged_off += d.price;
  return is_same(off, charged_off);
}

sold_for was_charged(const seed_sale_block& m, int line, field changed, const std::string& before) {
  if (!m.at.credited.link() || !m.at.item.link(line)) return {};
  const std::string now = changed.text(line);
  changed.put(before, line);
  const sold_for charged = m.at.shipped.quantity(line) < 0 ? charged_before(m, line) : sold_for{};
  changed.put(now, line);
  return has_price(m, line, charged) ? charged : sold_for{};
}

void charge_back_anew(seed_sale_block& m, int line, const sold_for& before) {
  const sold_for charged = before ? charged_before(m, line) : sold_for{};
  if (!charged) return;
  m.at.credited_lines.put(charged.lines, line);
  const amount discount = m.at.discount.number(line);
  const bool was_typed = discount != before.discount;
  if (!was_typed) m.at.discount.put_number(charged.discount, line);
  if (has_price(m, line, charged) && has_discounts_of(m, line, charged)) return;
  drop_discounts(m, line);
  clear_money(m, m.at.price, line);
  price_lines(m, line);
  m.at.discount.put_number(was_typed ? discount : charged.discount, line);
  take_discounts_back(m, line);
}

int take_discounts_back(const seed_sale_block& m, int line) {
  int last = last_discount(m, line);
  const record_ptr sale = credited_sale(m);
  if (last != line || !sale) return last;
  const sold_for charged = charged_before(m, line);
  if (!charged.price || m.at.price.empty(line)) return last;
  const record_ptr journal = journal_of(sale.get());
  for (const charged_discount& d : charged.discounts) {
    insert_discount(m, line, ++last, d.name, d.price, account_on(sale.get(), journal.get(), d.line));
    put_money(m, m.at.amount, worth_of_part(m, last, m.at.amount.number(last)), last);
    m.at.taxable.put(text_in(sale.get(), text::taxable, d.line), last);
  }
  if (!has_price(m, line, charged)) follow_price(m, line, charged.price);  // another one was typed
  return last;
}

// Of the invoice's lines that say this and name no seed. 0: there is none.
int line_saying(const record_buffer* sale, const std::string& words) {
  const column descriptions(sale, text::description);
  int line = words.empty() ? 0 : descriptions.lines();
  while (line && (occ_value(sale, value::variety, line) ||
                  text_compare_nocase(descriptions[line].c_str(), words.c_str())))
    --line;
  return line;
}

int line_credited(const record_buffer* sale, const record_buffer* memo, int line) {
  const mlDMA variety = occ_value(memo, value::variety, line), lot = occ_value(memo, value::lot, line);
  if (!variety) return line_saying(sale, text_in(memo, text::description, line));
  const std::string note = text_in(memo, text::credited_lines, line), number = note.substr(0, note.find(':'));
  int found = 0;
  for (int n = occ_count_values(sale, value::variety); n; --n) {
    if (occ_value(sale, value::variety, n) != variety) continue;
    if (!number.empty() && text_in(sale, text::line_number, n) == number) return n;
    if (occ_value(sale, value::lot, n) == lot) found = n;
  }
  return found;
}

// In the lot's unit, less its discount. A mix is charged instead of its components.
static charged_goods charged_for(mlDMA variety, mlDMA lot, double quantity, const seed_unit& unit,
                                 amount worth, amount discount, amount tax_rate) {
  const double in_lots_unit = in_own_unit(seed_goods(lot ? lot : variety), quantity, unit);
  return {get::number_of(T_ITEM, variety) + (lot ? '.' + get::number_of(T_LOT, lot) : ""),
          std::llround(in_lots_unit * quantity_one), worth - discount_on(worth, discount), tax_rate};
}

static std::vector<charged_goods> goods_on(const filed_sale& sale) {
  const record_buffer* const r = sale.record;
  std::vector<charged_goods> goods;
  for (int line = occ_count_values(r, value::variety); line; --line)
    goods.push_back(
        charged_for(occ_value(r, value::variety, line), occ_value(r, value::lot, line),
                    sale.sign * num_text_to_double(occ_text(r, text::shipped, line)),
                    {text_in(r, text::unit, line), SeparateHowpak(text_in(r, text::package, line)).package},
                    sale.charged(line), number_in(r, text::discount, line),
                    text_in(r, text::taxable, line).starts_with('Y') ? stored_tax_rate(r) : 0));
  return goods;
}

// What comes back has quantities below 0 there.
static std::vector<charged_goods> goods_on_screen(const seed_sale_block& m, bool foreign) {
  const int sign = credits_sale(m) ? -1 : 1;
  std::vector<charged_goods> goods;
  for (int line = last_line(m); line; --line) {
    const amount worth = sign * m.at.amount.number(line);
    goods.push_back(charged_for(m.at.item.link(line), m.at.lot().link(line),
                                sign * bulk_quantity(m, goods_of(m, line), line), unit_of(m, line),
                                foreign ? worth : in_home_currency(m, worth), m.at.discount.number(line),
                                m.at.taxable.text(line).starts_with('Y') ? m.at.tax_rate.number() : 0));
  }
  return goods;
}

// In the currency in which the sale shows them.
static goods_reader goods_beside(const seed_sale_block& m, const record_buffer* sale) {
  const bool foreign = in_its_currency(sale, seed_figures);
  return [&m, foreign](const record_buffer* r) {
    return r ? goods_on({r, seed_figures, foreign}) : goods_on_screen(m, foreign);
  };
}

bool may_credit(const seed_sale_block& m) {
  const record_ptr sale = credited_sale(m);
  return !sale || may_credit(m, sale.get(), seed_figures, -m.at.total.number(), goods_beside(m, sale.get()));
}

bool memos_still_fit(const seed_sale_block& m) {
  return memos_still_fit(m, m.at.customer.link(), goods_beside(m, m.working_record), m.at.shipped);
}

// What comes back, and for what the credited invoice has charged it.
//
// An invoice may have sold a lot on several lines, at different prices. What comes back was on the line that
// has just as much left, else on the first that has enough. More than any of them has comes from all, one
// after the other, for what they have charged together, less what their discounts have come to. What other
// memos, and the lines above, have taken back before is no longer there.
#include "credited.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <sstream>
#include "grkit/line_worth.h"
#include "grkit/packages.h"
#include "orders.h"
#include "postings/postings.h"
#include "sums.h"
#include "tables/tj.h"
#include "tables/variety.h"

using text = seed_invoice::text;
using value = seed_invoice::value;

namespace {

double in_own_unit(const seed_goods& goods, double quantity, const seed_unit& unit) {
  const quiet_units quiet;
  return ToLotUOMf(&quantity, unit, goods) ? quantity : 0;
}

// Of a filed invoice, as sold_lines has them on the screen.
bool is_component(const record_buffer* invoice, int line) {
  const auto goods = [&](int n) {
    return seed_goods(occ_value(invoice, value::variety, n), invoice->database);
  };
  for (int n = line; n; --n) {
    const seed_goods variety = goods(n);
    if (!variety || variety.has_class("NSD,NDP")) return false;
    if (variety.has_class("OSM")) return n < line;
  }
  return false;
}

struct sold_lines_of {
  sold_lines_of(const seed_sale_block& m, const record_buffer* sale, int line)
      : variety(m.at.item.link(line)),
        lot(m.at.lot().link(line)),
        goods(goods_of(m, line)),
        mixes(sold_lines(m).mixes()),
        in_mix(is_in_mix(line)) {
    read(sale);
  }
  const mlDMA variety, lot;
  const seed_goods goods;
  const std::vector<int> mixes;  // on the screen
  const bool in_mix;
  bool sold_both_ways = false;  // alone and in a mix, where it has another price: each comes back as it went
  std::vector<sold_part> left = {};

  bool is_in_mix(int line) const { return line <= std::ssize(mixes) && mixes[line - 1]; }
  bool is_on_screen(const seed_sale_block& m, int n) const {
    return m.at.item.link(n) == variety && m.at.lot().link(n) == lot &&
           (!sold_both_ways || is_in_mix(n) == in_mix);
  }

  double quantity_on(const record_buffer* invoice, int n) const {
    const double shipped = num_text_to_double(occ_text(invoice, text::shipped, n));
    return in_own_unit(
        goods, shipped,
        {text_in(invoice, text::unit, n), SeparateHowpak(text_in(invoice, text::package, n)).package});
  }
  bool is_on(const record_buffer* invoice, int n) const {
    return occ_value(invoice, value::variety, n) == variety && occ_value(invoice, value::lot, n) == lot &&
           (!sold_both_ways || is_component(invoice, n) == in_mix);
  }

  // Where it hasn't sold that lot, another one of the variety has come back as this.
  void read(const record_buffer* sale) {
    std::vector<sold_part> of_variety;
    for (int n = 1; n <= occ_count_values(sale, value::variety); ++n) {
      if (occ_value(sale, value::variety, n) != variety) continue;
      of_variety.push_back({n, quantity_on(sale, n)});
      if (is_on(sale, n)) left.push_back(of_variety.back());
    }
    if (left.empty()) left = of_variety;
    if (left.size() < 2) return;
    const auto is_other = [&](const sold_part& s) { return is_component(sale, s.line) != in_mix; };
    const auto others = std::ranges::count_if(left, is_other);
    sold_both_ways = others && others < std::ssize(left);
    if (sold_both_ways) std::erase_if(left, is_other);
  }

  // What a memo has brought back was on a line that has charged what it gives back. For those that don't say.
  bool take_as_charged(const record_buffer* sale, const record_buffer* memo, int at, double quantity) {
    const auto price_on = [this](const record_buffer* r, int n) {
      return static_cast<double>(number_in(r, text::unit_price, n)) *
             num_text_to_double(occ_text(r, text::shipped, n)) / quantity_on(r, n);
    };
    const double price = price_on(memo, at);
    const auto from = std::ranges::find_if(left, [&](const sold_part& s) {
      constexpr double rounding = 0.001, decimals = 10000;
      return s.quantity > quantity - rounding &&
             number_in(sale, text::discount, s.line) == number_in(memo, text::discount, at) &&
             std::fabs(price_on(sale, s.line) - price) <= std::fabs(price) / decimals;
    });
    if (from == left.end()) return false;
    from->quantity -= quantity;
    return true;
  }

  // As they were noted when that much came back. None: it was another quantity, or they have less left by
  // now.
  std::vector<sold_part> take_noted(const record_buffer* sale, const std::string& note, double quantity) {
    constexpr double rounding = 0.001;
    std::vector<sold_part> noted;
    std::istringstream parts(note);
    for (std::string number, part; std::getline(parts, number, ':') && parts >> part; parts >> std::ws) {
      const auto from = std::ranges::find_if(
          left, [&](const sold_part& s) { return text_in(sale, text::line_number, s.line) == number; });
      const double back = num_text_to_double(part.c_str());
      if (from == left.end() || from->quantity < back - rounding) return {};
      noted.push_back({from->line, back});
      quantity -= back;
    }
    if (std::fabs(quantity) > rounding) return {};
    for (const sold_part& part : noted)
      std::ranges::find(left, part.line, &sold_part::line)->quantity -= part.quantity;
    return noted;
  }

  std::vector<sold_part> take(double quantity) {
    constexpr double rounding = 0.001;
    const auto has = [&](auto fits) { return std::ranges::find_if(left, fits); };
    auto from = has([&](const sold_part& s) { return std::fabs(s.quantity - quantity) < rounding; });
    if (from == left.end()) from = has([&](const sold_part& s) { return s.quantity > quantity; });
    if (from != left.end()) {
      from->quantity -= quantity;
      return {{from->line, quantity}};
    }
    std::vector<sold_part> taken;
    for (sold_part& s : left) {
      const double part = std::min(s.quantity, quantity);
      if (part < rounding) continue;
      taken.push_back({s.line, part});
      s.quantity -= part;
      quantity -= part;
    }
    if (taken.empty() && !left.empty()) taken.push_back({left[0].line, quantity});
    return taken;
  }
};

// The lines of the invoice that lower the price of the one above them: by their number, or where an order has
// brought them, by their name.
std::vector<int> discounts_below(const record_buffer* sale, int item) {
  const record_ptr variety = read_of(sale->database, T_ITEM, occ_value(sale, value::variety, item));
  const std::vector<std::string> names = column(variety.get(), variety::text::discount_name).texts;
  const auto belongs = [&](int n) {
    const std::string group = text_in(sale, text::gr, n), name = text_in(sale, text::description, n);
    if (occ_value(sale, value::variety, n)) return false;
    return group.empty() ? !name.empty() && std::ranges::count(names, name) > 0
                         : group == text_in(sale, text::gr, item);
  };
  std::vector<int> lines;
  for (int n = item + 1; belongs(n); ++n) lines.push_back(n);
  return lines;
}

record_ptr credited_sale(const seed_sale_block& m) {
  record_ptr sale = read_of(m.database, T_SEED_INVOICE, m.at.credited.link());
  return sale && !is_memo(sale.get()) ? std::move(sale) : nullptr;
}

// "2:5 3:1.5": five units of the lot of the invoice's line with the number 2, and one and a half of another
// one.
std::string noted(const record_buffer* sale, std::span<const sold_part> parts) {
  std::string note;
  for (const sold_part& part : parts) {
    const std::string number = text_in(sale, text::line_number, part.line);
    if (number.empty()) return "";
    note +=
        (note.empty() ? "" : " ") + number + ":" + quantity_text(std::llround(part.quantity * quantity_one));
  }
  return note;
}

// Which of its lines had what comes back on this one.
std::vector<sold_part> sold_on(const seed_sale_block& m, const record_buffer* sale, int line) {
  sold_lines_of sold(m, sale, line);
  if (sold.left.size() < 2) return sold.left;
  std::vector<double> from_several;
  for (const record_ptr& memo : other_memos(m, sale))
    for (int at = 1; at <= occ_count_values(memo.get(), value::variety); ++at) {
      const double back = sold.is_on(memo.get(), at) ? -sold.quantity_on(memo.get(), at) : 0;
      if (back > 0 && sold.take_noted(sale, text_in(memo.get(), text::credited_lines, at), back).empty() &&
          !sold.take_as_charged(sale, memo.get(), at, back))
        from_several.push_back(back);
    }
  for (const double back : from_several) sold.take(back);
  for (int at = 1;; ++at) {
    if (!sold.is_on_screen(m, at)) continue;
    const double back =
        std::max(-in_own_unit(sold.goods, bulk_quantity(m, sold.goods, at), unit_of(m, at)), 0.0);
    std::vector<sold_part> parts = sold.take_noted(sale, m.at.credited_lines.text(at), back);
    if (parts.empty() && (at == line || back > 0)) parts = sold.take(back);
    if (at == line) return parts;
  }
}

// Without the department, where that was the one of the whole invoice: a memo has its own in its head.
composite_account account_on(const record_buffer* sale, const record_buffer* journal, int line) {
  composite_account a = posted_account(journal, posting_in(sale, text::sales_posting, line)),
                    head = centres_in(sale, value::centres);
  if (!head.centres[0]) head.centres[0] = get_global_record()->default_centre;
  if (std::ranges::equal(a.centres, head.centres)) std::ranges::fill(a.centres, 0);
  return a;
}

// By the unit of the line on which the item comes back.
amount price_of_discount(const record_buffer* sale, int item, int discount, amount price_now) {
  const auto price_on = [&](int n) {
    const amount agreed = number_in(sale, text::pure_price, n);
    return exact_price(agreed ? agreed : number_in(sale, text::unit_price, n),
                       number_in(sale, text::exact_price, n));
  };
  return rounded_product(price_on(discount), price_now, price_on(item));
}

}

std::vector<sold_part> sold_before(const seed_sale_block& m, int line) {
  const record_ptr sale = credited_sale(m);
  return sale ? sold_on(m, sale.get(), line) : std::vector<sold_part>();
}

// On one of its lines.
static sold_for charged_on(const seed_sale_block& m, int line, const record_buffer* sale, int from) {
  sold_for one{price_in_invoice(m, line, sale, from), number_in(sale, text::discount, from)};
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
  if (!is_told || !rate || rate >= all) return {less_discounts};
  return {in_full, rate, off};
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

sold_for charged_before(const seed_sale_block& m, int line) {
  const record_ptr sale = credited_sale(m);
  if (!sale) return {};
  const std::vector<sold_part> parts = sold_on(m, sale.get(), line);
  if (parts.empty()) return {};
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
  const bool comes_back = m.at.credited.link() && m.at.shipped.quantity(line) < 0;
  m.at.credited_lines.put(comes_back ? charged_before(m, line).lines : "", line);
}

// Prices that were converted into another unit differ by a little.
static bool is_same(amount price, amount charged) {
  constexpr amount rounding = 1'000'000;
  return std::abs(price - charged) <= std::abs(charged) / rounding;
}

static bool has_price(const seed_sale_block& m, int line, amount charged) {
  return charged && is_same(exact_price(m, line), charged);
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
  return has_price(m, line, charged.price) ? charged : sold_for{};
}

void charge_back_anew(seed_sale_block& m, int line, const sold_for& before) {
  const sold_for charged = before.price ? charged_before(m, line) : sold_for{};
  if (!charged.price) return;
  m.at.credited_lines.put(charged.lines, line);
  const amount discount = m.at.discount.number(line);
  const bool was_typed = discount != before.discount;
  if (!was_typed) m.at.discount.put_number(charged.discount, line);
  if (has_price(m, line, charged.price) && has_discounts_of(m, line, charged)) return;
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
  if (!has_price(m, line, charged.price)) return last;  // another one was typed
  const record_ptr journal = journal_of(sale.get());
  for (const charged_discount& d : charged.discounts) {
    insert_discount(m, line, ++last, d.name, d.price, account_on(sale.get(), journal.get(), d.line));
    put_money(m, m.at.amount, worth_of_part(m, last, m.at.amount.number(last)), last);
    m.at.taxable.put(text_in(sale.get(), text::taxable, d.line), last);
  }
  return last;
}

namespace {

// What comes back on a line: seed, a mix, or one of the discounts that lowered it.
struct returned {
  int item;              // the line of the seed
  std::string discount;  // its name; "": the seed itself
};

returned returned_on(const seed_sale_block& m, int line) {
  int item = line;
  while (item > 1 && !m.at.item.link(item)) --item;
  if (item == line || last_discount(m, item) < line) return {line, ""};
  return {item, m.at.description.text(line)};
}

// Seed that comes back without discount lines brings the cents that are left of those of other lines.
enum class told { alone, with_discounts };

amount charged_for(const filed_sale& filed, int item, const returned& what, told how) {
  amount sum = what.discount.empty() ? filed.less_discount(item) : 0;
  if (what.discount.empty() && how == told::alone) return sum;
  for (const int n : discounts_below(filed.record, item))
    if (how == told::with_discounts || text_in(filed.record, text::description, n) == what.discount)
      sum += filed.less_discount(n);
  return sum;
}

// On the screen, above the line that is being reckoned.
amount charged_above(const seed_sale_block& m, int line, int item, const returned& what, told how) {
  amount sum = 0;
  for (int n = item, last = last_discount(m, item); n <= std::min(last, line - 1); ++n) {
    const bool belongs = n == item ? what.discount.empty()
                                   : how == told::with_discounts || m.at.description.text(n) == what.discount;
    if (belongs) sum += less_discount(m, n, m.at.amount.number(n));
  }
  return sum;
}

bool costs_as_charged(const seed_sale_block& m, int line, const returned& what, const sold_for& charged) {
  const amount now = exact_price(m, line);
  if (what.discount.empty()) {
    const bool is_mix =
        goods_of(m, line).has_class("OSM");  // its price is worked out anew from its components
    return m.at.discount.number(line) == charged.discount &&
           (has_price(m, line, charged.price) || (is_mix && std::abs(now - charged.price) <= exact_units));
  }
  return std::ranges::any_of(charged.discounts, [&](const charged_discount& d) {
    return d.name == what.discount && is_same(now, d.price);
  });
}

// What the customer still has of goods that were sold to him, once the line has brought its part back.
struct rest_of_sale {
  double quantity = 0;
  amount worth = 0, worth_in_full = 0;  // with and without its discount
  amount cents = 0;                     // that rounding can have cost

  void add(double more, amount charged, amount in_full) {
    quantity += more;
    worth += charged;
    worth_in_full += in_full;
    ++cents;
  }
};

rest_of_sale left_of_sale(const seed_sale_block& m, int line, const record_buffer* sale,
                          const sold_lines_of& sold, const returned& what, told how, bool foreign) {
  rest_of_sale rest;
  const auto add_filed = [&](const record_buffer* r) {
    const filed_sale filed(r, seed_figures, foreign);
    for (int n = 1; n <= occ_count_values(r, value::variety); ++n)
      if (sold.is_on(r, n))
        rest.add(sold.quantity_on(r, n), filed.sign * charged_for(filed, n, what, how),
                 filed.sign * filed.charged(n));
  };
  add_filed(sale);
  for (const record_ptr& memo : other_memos(m, sale)) add_filed(memo.get());
  for (int n = 1; n <= what.item; ++n)
    if (sold.is_on_screen(m, n))
      rest.add(in_own_unit(sold.goods, bulk_quantity(m, sold.goods, n), unit_of(m, n)),
               charged_above(m, line, n, what, how), n < line ? m.at.amount.number(n) : 0);
  return rest;
}
}

static amount worth_coming_back(const seed_sale_block& m, int line, amount by_price) {
  constexpr double rounding = 0.001;
  constexpr amount all = 10000;  // of a discount
  const record_ptr record = m.at.credited.link() ? credited_sale(m) : nullptr;
  const bool foreign = record && in_its_currency(record.get(), seed_figures);
  if (!record || (!foreign && current_pws()->has(flag::foreign_currency))) return by_price;
  const returned what = returned_on(m, line);
  const amount discount = m.at.discount.number(line);
  if (!m.at.item.link(what.item) || discount >= all) return by_price;
  const sold_for charged = charged_before(m, what.item);
  if (!costs_as_charged(m, line, what, charged)) return by_price;
  const told how = charged.discounts.empty() ? told::with_discounts : told::alone;
  const auto tell = [&](amount worth, amount off) {
    m.at.told_discount.put("", line);
    if (less_discount(m, line, worth) != worth - off)
      m.at.told_discount.put(told_discount(worth, discount, off), line);
    return worth;
  };
  const bool was_on_several = charged.off && what.discount.empty();
  const amount off_together =
      full_worth(m.at.shipped.quantity(line), rounded_quotient(charged.off, exact_units), charged.off);

  const sold_lines_of sold(m, record.get(), what.item);
  const rest_of_sale rest = left_of_sale(m, line, record.get(), sold, what, how, foreign);
  if (std::fabs(rest.quantity) > rounding) return was_on_several ? tell(by_price, off_together) : by_price;
  int parts = 1;  // of a mix, which is worth what they are
  if (sold.goods.has_class("OSM"))
    for (sold_lines lines(m); lines.is_component(line + parts);) ++parts;
  const auto is_near = [rounding = rest.cents * parts](amount a, amount b) {
    return std::abs(a - b) <= rounding;
  };
  const amount in_full = -rest.worth_in_full, off = rest.worth - rest.worth_in_full,
               expected = was_on_several ? off_together : discount_on(in_full, discount);
  if (discount && is_near(in_full, by_price) && is_near(off, expected)) return tell(in_full, off);
  if (was_on_several)
    return tell(by_price, is_near(by_price + rest.worth, expected) ? by_price + rest.worth : expected);
  const amount whole = -rounded_product(rest.worth, all, all - discount);
  return is_near(whole, by_price) ? whole : by_price;
}

amount worth_of_part(const seed_sale_block& m, int line, amount by_price) {
  const bool comes_back = m.at.shipped.quantity(line) < 0;
  return comes_back ? worth_coming_back(m, line, by_price) : worth_shipped(m, line, by_price);
}

namespace {

enum class taxes { of_lines, all };

// By the rates, unless the last of what was taxed comes back: then what is left. `foreign`: `taxed` is as the
// customer was told, and so are all taxes together. Those of the lines are always as the books have them.
amount rest_of_tax(const seed_sale_block& m, const record_buffer* sale, bool foreign, taxes which,
                   amount taxed, amount by_rates) {
  amount open = taxed, left = 0, cents = 0;  // that rounding can have cost
  const auto count = [&](const record_buffer* r) {
    const filed_sale filed(r, seed_figures, foreign);
    for (int line = column(r, text::line_tax).lines(); line; --line) {
      if (!number_in(r, text::line_tax, line)) continue;
      open += filed.sign * filed.less_discount(line);
      ++cents;
    }
    left += filed.sign * (which == taxes::all ? filed.tax() : filed.line_tax_in_books());
    if (which == taxes::of_lines) return;
    open += filed.sign * filed.taxable();
    ++cents;
  };
  count(sale);
  for (const record_ptr& memo : other_memos(m, sale)) count(memo.get());
  return !open && std::abs(left + by_rates) <= cents ? -left : by_rates;
}

// In the sale's currency: where its tax was typed, the part comes back that this was above or below its
// rates.
amount typed_beyond_rates(const seed_sale_block& m, const record_buffer* sale, const coming_back& back) {
  const amount rate = m.at.tax_rate.number();
  if (std::abs(rate - stored_tax_rate(sale)) >= per_stored_rate) return 0;
  const filed_sale sold(sale, seed_figures, true);
  const amount taxable = sold.taxable(), whole = taxable ? taxable : sold.untaxed_total();
  amount by_rates = rounded_product(taxable, rate, rate_one);
  for (int line = column(sale, text::line_taxed).lines(); line; --line)
    if (text_in(sale, text::line_taxed, line).starts_with('Y'))
      by_rates +=
          rounded_product(sold.less_discount(line), number_in(sale, text::line_tax_rate, line), rate_one);
  return whole ? rounded_product(sold.tax() - by_rates, taxable ? back.taxable : back.all, whole) : 0;
}
}

amount taxes_coming_back(const seed_sale_block& m, const coming_back& back, amount by_rate, amount with_vat,
                         amount vat) {
  const bool brings_back = std::min({back.taxable, back.all, with_vat}) < 0;  // other seed may go out for it
  const record_ptr sale = brings_back ? credited_sale(m) : nullptr;
  // In its own currency it tells both taxes together.
  if (sale && number_in(sale.get(), text::line_tax_posting) && current_pws()->has(flag::foreign_currency))
    return in_its_currency(sale.get(), seed_figures)
               ? rest_of_tax(m, sale.get(), true, taxes::all, back.taxable + with_vat,
                             by_rate + vat + typed_beyond_rates(m, sale.get(), back))
               : by_rate + vat;
  if (!sale) return by_rate + vat;
  return vat - tax_given_back(m, sale.get(), seed_figures, m.at.tax_rate.number(), {-back.taxable, -back.all},
                              -by_rate);
}

amount vat_coming_back(const seed_sale_block& m, amount with_vat, amount by_rates) {
  const record_ptr sale =
      by_rates < 0 && !current_pws()->has(flag::foreign_currency) ? credited_sale(m) : nullptr;
  return sale ? rest_of_tax(m, sale.get(), false, taxes::of_lines, with_vat, by_rates) : by_rates;
}

// Of the invoice's lines that say this and name no seed. 0: there is none.
static int line_saying(const record_buffer* sale, const std::string& words) {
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

// The first of its lines that had what comes back on this one. 0: none had.
static int line_before(const seed_sale_block& m, const record_buffer* sale, int line) {
  if (!m.at.item.link(line)) return line_saying(sale, m.at.description.text(line));
  const std::vector<sold_part> parts = sold_on(m, sale, line);
  return parts.empty() ? 0 : parts[0].line;
}

static record_ptr sale_coming_back(const seed_sale_block& m, int line) {
  const bool goes_out = m.at.item.link(line) && m.at.shipped.quantity(line) > 0;
  return m.at.credited.link() && !goes_out ? credited_sale(m) : nullptr;
}

std::optional<std::string> tax_mark_before(const seed_sale_block& m, int line) {
  const record_ptr sale = sale_coming_back(m, line);
  if (!sale) return {};
  if (const int from = line_before(m, sale.get(), line))
    return text_in(sale.get(), text::taxable, from).starts_with('Y') ? "Y" : "N";
  const filed_sale sold(sale.get(), seed_figures, false);
  return !sold.taxable() && !sold.tax() ? std::optional<std::string>("N") : std::nullopt;
}

composite_account account_before(const seed_sale_block& m, int line) {
  const record_ptr sale = sale_coming_back(m, line);
  const int from = sale ? line_before(m, sale.get(), line) : 0;
  return from ? account_on(sale.get(), journal_of(sale.get()).get(), from) : composite_account{};
}

namespace {

struct vat_marks {
  bool is_taxed = false;
  amount rate = 0;
  bool operator==(const vat_marks&) const = default;
};
vat_marks vat_on(const record_buffer* sale, int line) {
  const bool is_taxed = text_in(sale, text::line_taxed, line).starts_with('Y');
  return {is_taxed, is_taxed ? number_in(sale, text::line_tax_rate, line) : 0};
}

}

amount taxed_otherwise(const seed_sale_block& m, int line) {
  const amount back = m.at.item.link(line) ? -m.at.shipped.quantity(line) : 0;
  const record_ptr sale = back > 0 ? credited_sale(m) : nullptr;
  const std::vector<sold_part> parts = sale ? sold_on(m, sale.get(), line) : std::vector<sold_part>();
  const bool has_sales_tax = m.at.tax_rate.number();
  const auto taxes_on = [&](int sold) {
    return std::pair(has_sales_tax && text_in(sale.get(), text::taxable, sold).starts_with('Y'),
                     vat_on(sale.get(), sold));
  };
  double all = 0, others = 0;
  for (const sold_part& part : parts) {
    all += part.quantity;
    if (taxes_on(part.line) != taxes_on(parts[0].line)) others += part.quantity;
  }
  return others > 0 ? std::llround(static_cast<double>(back) * others / all) : 0;
}

void take_vat_back(const seed_sale_block& m, int line) {
  for (const field f : {m.at.is_vat, m.at.vat_rate, m.at.vat})
    if (is_typed(f, line)) return;
  const record_ptr sale =
      m.at.item.link(line) && m.at.shipped.quantity(line) < 0 ? credited_sale(m) : nullptr;
  const std::vector<sold_part> parts = sale ? sold_on(m, sale.get(), line) : std::vector<sold_part>();
  if (parts.empty()) return;
  m.at.is_vat.put(text_in(sale.get(), text::line_taxed, parts[0].line), line);
  m.at.vat_rate.put(text_in(sale.get(), text::line_tax_rate, parts[0].line), line);
}

std::optional<amount> tax_rate_before(const seed_sale_block& m) {
  const record_ptr sale = credited_sale(m);
  return sale ? std::optional(stored_tax_rate(sale.get())) : std::nullopt;
}

composite_account tax_account_before(const seed_sale_block& m, const composite_account& otherwise) {
  return account_of_sale(credited_sale(m).get(), text::tax_posting, otherwise);
}

std::string tax_name_before(const seed_sale_block& m) {
  return text_in(credited_sale(m).get(), text::tax_name);
}

bool may_credit(const seed_sale_block& m) {
  const record_ptr sale = credited_sale(m);
  return !sale || may_credit(m, sale.get(), seed_figures, -m.at.total.number());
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

bool memos_still_fit(const seed_sale_block& m) {
  const bool foreign = in_its_currency(m.working_record, seed_figures);
  const auto on_screen = [&] {
    std::vector<charged_goods> goods;
    for (int line = last_line(m); line; --line) {
      const amount worth = m.at.amount.number(line);
      goods.push_back(charged_for(m.at.item.link(line), m.at.lot().link(line),
                                  bulk_quantity(m, goods_of(m, line), line), unit_of(m, line),
                                  foreign ? worth : in_home_currency(m, worth), m.at.discount.number(line),
                                  m.at.taxable.text(line).starts_with('Y') ? m.at.tax_rate.number() : 0));
    }
    return goods;
  };
  return memos_still_fit(
      m, m.at.customer.link(),
      [&](const record_buffer* r) {
        return r ? goods_on({r, seed_figures, foreign}) : on_screen();
      },
      m.at.shipped);
}

namespace {

// Of an item, until all has come back.
struct open_worth {
  amount told = 0;      // as the customer was told, less discounts
  amount in_books = 0;  // likewise
  amount in_full = 0;   // in the books, without the discounts: these have an account of their own
  int parts = 0;
};

// Converted one by one, what the parts were worth and their discounts can miss by the same cent, which would
// stay between the two accounts.
void give_discounts_back_at_home(const filing& f, const record_buffer* sale) {
  const auto& m = static_cast<const seed_sale_block&>(f.notes);
  record_buffer *const home = f.screen.get(), *const told = f.typed.get();
  if (!told || text_in(sale, text::currency) != text_in(told, m.common.currency)) return;
  std::map<mlDMA, open_worth> of_goods;
  const auto count_filed = [&](const record_buffer* r) {
    const filed_sale in_foreign(r, seed_figures, true), in_books(r, seed_figures, false);
    for (int line = column(r, text::sales_posting).lines(); line; --line) {
      open_worth& left = of_goods[occ_value(r, value::variety, line)];
      left.told += in_foreign.sign * in_foreign.less_discount(line);
      left.in_books += in_books.sign * in_books.less_discount(line);
      left.in_full += in_books.sign * in_books.charged(line);
      ++left.parts;
    }
  };
  count_filed(sale);
  for (const record_ptr& memo : other_memos(m, sale)) count_filed(memo.get());

  const field amounts = m.at.amount.in(home), discounts = m.at.told_discount.in(home);
  sold_lines lines(m, told);
  amount above = 0, foreign_above = 0;
  for (int line = 1; line <= amounts.lines(); ++line) {
    const bool goes_on = lines.goes_on(line);
    const amount worth = amounts.number(line), foreign = m.at.amount.in(told).number(line),
                 rate = m.at.discount.in(home).number(line),
                 home_by_rate = discount_on_part(above, goes_on, worth, rate),
                 by_rate = discount_on_part(foreign_above, goes_on, foreign, rate),
                 foreign_off = discount_as_told(discounts.text(line), foreign, rate, by_rate),
                 off = foreign_off == by_rate
                           ? discount_as_told(discounts.text(line), worth, rate, home_by_rate)
                           : rounded_product(worth, foreign_off, foreign);
    open_worth& left = of_goods[m.at.item.in(home).link(line)];
    left.told += foreign - foreign_off;
    left.in_books += worth - off;
    left.in_full += worth;
    ++left.parts;
    const auto missing = [&](amount open) { return !left.told && std::abs(open) <= left.parts ? open : 0; };
    const amount full = missing(left.in_full), less = missing(left.in_books);
    if (foreign_off == by_rate && !full && !less) continue;
    amounts.put_number(worth - full, line);
    discounts.put(told_discount(worth - full, rate, off - full + less) + ';' +
                      told_discount(foreign, rate, foreign_off),
                  line);
    left.in_full -= full;
    left.in_books -= less;
  }
}

// Of the tax, the books have that of the lines apart.
void give_vat_back_at_home(const filing& f, const record_buffer* sale, amount with_vat) {
  const auto& m = static_cast<const seed_sale_block&>(f.notes);
  if (!f.typed || text_in(sale, text::currency) != text_in(f.typed.get(), m.common.currency)) return;
  const field vat = m.at.vat.in(f.screen.get());
  amount sum = 0;
  int last = 0;
  for (int line = 1; line <= vat.lines(); ++line) {
    if (!vat.number(line)) continue;
    sum += vat.number(line);
    last = line;
  }
  if (!last) return;
  const amount missing = rest_of_tax(m, sale, true, taxes::of_lines, with_vat, sum) - sum;
  if (!missing) return;
  vat.put_number(vat.number(last) + missing, last);
  put_number_in(f.record.get(), text::line_tax, last, vat.number(last));
}
}

void give_back_at_home(const filing& f, bool takes_discounts, amount with_vat) {
  const auto& m = static_cast<const seed_sale_block&>(f.notes);
  const record_ptr sale = read_of(m.database, T_SEED_INVOICE, m.at.credited.in(f.screen.get()).link());
  if (!sale || is_memo(sale.get())) return;
  give_back_at_home(f, sale.get(), seed_figures,
                    {m.at.item, m.at.amount, takes_discounts ? m.at.discount : field{}, m.at.tax});
  if (takes_discounts) give_discounts_back_at_home(f, sale.get());
  give_vat_back_at_home(f, sale.get(), with_vat);
}

// Taxes that come back with their goods, and what an invoice has posted of them at home.
#include "credited_lines.h"

#include <algorithm>
#include <cmath>
#include <map>
#include "grkit/line_worth.h"
#include "postings/postings.h"

using text = seed_invoice::text;
using value = seed_invoice::value;

namespace {

// Picks what `rest_of_tax` adds up: with `of_lines` only the taxes of single lines, with `all`
// also the one on the invoice's taxable total.
enum class taxes { of_lines, all };

// By the rates, unless the last of what was taxed comes back: then what is left. `foreign`: `taxed` is as the
// customer was told, and so are all taxes together. Those of the lines are always as the books have them.
amount rest_of_tax(const seed_sale_block& m, const record_buffer* sale, bool foreign, taxes which,
                   amount taxed, amount by_rates) {
  amount open = taxed, left = 0, cents = 0;  // that rounding can have cost
  // Run on the sale and on its other memos, this leaves in `open` what of the taxed worth the
  // customer still has once the present memo is through, and in `left` the tax still held for it.
  // At 7.3 percent a sale of 1000 had 73. Two memos of 333 took 24 each, so for the last 334 the
  // rate gives 24 but 25 are left. `open` is 0, the difference of 1 is within the 3 cents, and -25
  // is returned.
  const auto count = [&](const record_buffer* r) {
    const filed_sale filed(r, seed_figures, foreign);
    for (int line = column(r, text::line_tax).lines(); line; --line) {
      if (!number_in(r, text::line_tax, line)) continue;
      open += filed.sign * filed.less_discount(line);
      ++cents;
    }
    left += filed.sign * (which == taxes::all ? filed.tax() : filed.line_tax_in_books());
    // The taxable total of the invoice belongs to the other tax. Added here, it would keep `open`
    // from reaching 0 when all that the lines taxed is back.
    if (which == taxes::of_lines) return;
    open += filed.sign * filed.taxable();
    ++cents;
  };
  count(sale);
  for (const record_ptr& memo : other_memos(m, sale)) count(memo.get());
  // A larger gap than rounding explains means that the tax wasn't reckoned by these rates, so the
  // one by the rates stands.
  return !open && std::abs(left + by_rates) <= cents ? -left : by_rates;
}

// In the sale's currency: where its tax was typed, the part comes back that this was above or below its
// rates.
amount typed_beyond_rates(const seed_sale_block& m, const record_buffer* sale, const coming_back& back) {
  const amount rate = m.at.tax_rate.number();
  // With another rate on the memo than the sale had, what was typed on the sale can't be told from
  // the change of rate, and nothing is added.
  if (std::abs(rate - stored_tax_rate(sale)) >= per_stored_rate) return 0;
  const filed_sale sold(sale, seed_figures, true);
  // Where nothing was taxable, the typed tax is spread over the whole untaxed total instead, and
  // `back.all` is measured against that.
  const amount taxable = sold.taxable(), whole = taxable ? taxable : sold.untaxed_total();
  amount by_rates = rounded_product(taxable, rate, rate_one);
  for (int line = column(sale, text::line_taxed).lines(); line; --line)
    if (text_in(sale, text::line_taxed, line).starts_with('Y'))
      by_rates +=
          rounded_product(sold.less_discount(line), number_in(sale, text::line_tax_rate, line), rate_one);
  // A sale with 10000 taxable at 5 percent has 500 by its rate. If 530 was typed and -4000 comes
  // back, the share is 30 * -4000 / 10000 = -12.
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
  // `tax_given_back` is handed worths and tax with their signs turned, as sums to be given, so its
  // result is subtracted. The tax of the lines is added as it came in.
  return vat - tax_given_back(m, sale.get(), seed_figures, m.at.tax_rate.number(), {-back.taxable, -back.all},
                              -by_rate);
}

// Only for a memo in the company's own currency: in another one `taxes_coming_back` settles both
// taxes in one sum, and a second correction here would count the same cents twice.
amount vat_coming_back(const seed_sale_block& m, amount with_vat, amount by_rates) {
  const record_ptr sale =
      by_rates < 0 && !current_pws()->has(flag::foreign_currency) ? credited_sale(m) : nullptr;
  return sale ? rest_of_tax(m, sale.get(), false, taxes::of_lines, with_vat, by_rates) : by_rates;
}

// The first of its lines that had what comes back on this one. 0: none had.
static int line_before(const seed_sale_block& m, const record_buffer* sale, int line) {
  // A line without an item has no variety or lot to look for, so its description has to lead to
  // the line of the sale.
  if (!m.at.item.link(line)) return line_saying(sale, m.at.description.text(line));
  const std::vector<sold_part> parts = sold_on(m, sale, line);
  return parts.empty() ? 0 : parts[0].line;
}

// Null for seed that goes out on the memo in exchange: it is taxed and posted as a new sale. A
// line without an item counts as coming back whatever its quantity.
static record_ptr sale_coming_back(const seed_sale_block& m, int line) {
  const bool goes_out = m.at.item.link(line) && m.at.shipped.quantity(line) > 0;
  return m.at.credited.link() && !goes_out ? credited_sale(m) : nullptr;
}

// Empty means that the sale doesn't settle it and the caller has to choose. Where no line matches,
// "N" is still certain if the whole sale had neither a taxable total nor a tax.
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
  // The journal is a temporary that lives until `account_on` has returned, so nothing that points
  // into it may be kept. An empty account means that no line of the sale was found.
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
  // The rate of an untaxed line is dropped, so that two untaxed lines compare equal even if a rate
  // is still written on one of them.
  return {is_taxed, is_taxed ? number_in(sale, text::line_tax_rate, line) : 0};
}

}

// How much of the line's quantity was sold under other taxes than its first part, in the units of
// the screen. With 400 coming back from parts of 30 and 10, of which the second was taxed
// otherwise, it is 400 * 10 / 40 = 100. 0: all of it was taxed alike, or nothing comes back.
amount taxed_otherwise(const seed_sale_block& m, int line) {
  const amount back = m.at.item.link(line) ? -m.at.shipped.quantity(line) : 0;
  const record_ptr sale = back > 0 ? credited_sale(m) : nullptr;
  const std::vector<sold_part> parts = sale ? sold_on(m, sale.get(), line) : std::vector<sold_part>();
  // A memo without a sales tax rate has no use for the marks of that tax, so lines that differ
  // only in them count as alike.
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

// One typed field of the three is enough to leave them all alone. Otherwise mark and rate are
// those of the first part, the same one that `taxed_otherwise` measures the others against.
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

// Empty and 0 are different answers: there is no sale to go by, or the sale had a rate of 0.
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

namespace {

// Of an item, until all has come back.
struct open_worth {
  amount told = 0;      // as the customer was told, less discounts
  amount in_books = 0;  // likewise
  amount in_full = 0;   // in the books, without the discounts: these have an account of their own
  // Each part was rounded once, so this is also the number of cents by which the sums may miss.
  int parts = 0;
};

// Converted one by one, what the parts were worth and their discounts can miss by the same cent, which would
// stay between the two accounts.
void give_discounts_back_at_home(const filing& f, const record_buffer* sale) {
  const auto& m = static_cast<const seed_sale_block&>(f.notes);
  record_buffer *const home = f.screen.get(), *const told = f.typed.get();
  if (!told || text_in(sale, text::currency) != text_in(told, m.common.currency)) return;
  std::map<mlDMA, open_worth> of_goods;
  // Each record is read in both currencies, because only the sum in the customer's own can tell
  // that all is back: converted sums may miss zero by some cents.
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
    // A discount that isn't the one by the rate is carried over in proportion: with 55 off 1000 in
    // the document's currency, a worth of 1200 at home gets 1200 * 55 / 1000 = 66 off.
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
    // Nothing is missing until the customer's own sum is exactly 0. A remainder above one cent for
    // each part isn't rounding, and is left where it is.
    const auto missing = [&](amount open) { return !left.told && std::abs(open) <= left.parts ? open : 0; };
    const amount full = missing(left.in_full), less = missing(left.in_books);
    if (foreign_off == by_rate && !full && !less) continue;
    amounts.put_number(worth - full, line);
    // The discount takes both corrections, so that worth and discount each close their own
    // account. With -500 less -50, `full` 1 and `less` 0, they become -501 and -51, and the net
    // stays -450. The text has the home figures first, then those of the document.
    discounts.put(told_discount(worth - full, rate, off - full + less) + ';' +
                      told_discount(foreign, rate, foreign_off),
                  line);
    // Taken off at once, or a further line of the same variety would bring the same cents again.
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
  // The worth is compared in the document's currency, but the taxes summed are those in the books,
  // as `sum` is.
  const amount missing = rest_of_tax(m, sale, true, taxes::of_lines, with_vat, sum) - sum;
  if (!missing) return;
  vat.put_number(vat.number(last) + missing, last);
  // The record gets the figure that has just been put on the screen, so this has to come after it:
  // both must have the same tax for the line.
  put_number_in(f.record.get(), text::line_tax, last, vat.number(last));
}
}

void give_back_at_home(const filing& f, bool takes_discounts, amount with_vat) {
  const auto& m = static_cast<const seed_sale_block&>(f.notes);
  const record_ptr sale = read_of(m.database, T_SEED_INVOICE, m.at.credited.in(f.screen.get()).link());
  // Without a sale, or where a memo is named, there is nothing to measure the rest against, and
  // the converted figures stay.
  if (!sale || is_memo(sale.get())) return;
  give_back_at_home(f, sale.get(), seed_figures,
                    {m.at.item, m.at.amount, takes_discounts ? m.at.discount : field{}, m.at.tax});
  if (takes_discounts) give_discounts_back_at_home(f, sale.get());
  give_vat_back_at_home(f, sale.get(), with_vat);
}

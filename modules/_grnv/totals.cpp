// What an invoice comes to. The screen, the till and the journal go by these figures.
//
// A line's amount is set when its price or quantity changes, and is what the books get. Discounts stay apart.
// A mix has the amount, and its components have none.
#include <algorithm>
#include "grnv.h"
#include "levycalc/levycalc.h"
#include "modules/document/told_figures.h"
#include "modules/seed_sales/credited.h"
#include "modules/seed_sales/orders.h"
#include "modules/seed_sales/sums.h"
#include "modules/selling/credits.h"
#include "modules/selling/selling.h"
#include "rightskit/rightskit.h"

bool takes_discounts(const invoice_block& m) { return !(m.terms.flags & terms_flag::discounts_not_apart); }

namespace {

// Whatever is no component any more has an amount of its own.
void follow_grouping(invoice_block& m, sold_lines& lines) {
  if (!lines.settle_regrouped(m.mixes_summed)) return;
  const std::vector<int> mixes = lines.mixes();
  for (int line = 1; line <= lines.count; ++line)
    if (!mixes[line - 1] && !lines.is_mix(line) && m.at.price.number(line) && m.at.amount.empty(line))
      renew_line(m, line);
}

struct sums {
  amount lines = 0, discounts = 0, taxable = 0, vat = 0, with_vat = 0;
  double pounds = 0;
};

// `above`: see discount_on_part
amount discount_on_line(const invoice_block& m, sold_lines& lines, int line, amount worth, amount& above) {
  const amount rate = lines.discounts.number(line);
  return discount_as_told(
      lines.told_discounts[line], worth, rate,
      discount_on_part(above, !m.rounds_each_discount && lines.goes_on(line), worth, rate));
}

// A typed amount tells the rate, and stays: on a large line several amounts have the same rate.
amount vat_on(const sold_lines& lines, int line, amount worth) {
  const field vat = lines.m.at.vat, rate = lines.m.at.vat_rate, is_taxed = lines.m.at.is_vat;
  const amount shown = vat.number(line), told = worth ? rounded_product(shown, rate_one, worth) : 0;
  const bool is_just_typed =
      vat.is_current() && current_pws()->curline == line && was_edited() && !vat.empty(line);
  if (is_just_typed) keep_twin(lines.m, vat, line);
  if (is_just_typed || is_typed(vat, line)) {
    rate.put_amount(std::clamp<amount>(told, 0, highest_tax_rate), line);
    is_taxed.put(told > 0 ? "Y" : "N", line);
  }
  const bool stays = told && told == rate.number(line) && is_taxed.text(line).starts_with('Y');
  return stays ? shown : put_vat(lines, line, worth);
}

sums sums_of(const invoice_block& m, sold_lines& lines) {
  sums all;
  const column amounts(0, m.at.amount);
  const std::vector<int> mixes = lines.mixes();
  const bool has_vat = m.at.is_vat.lines() || m.at.vat.lines();
  amount above = 0;
  int last_with_vat = 0;
  for (int line = 1; line <= lines.count; ++line) {
    const double weight = lines.weigh(line);
    if (mixes[line - 1]) {
      if (!amounts[line].empty()) clear_money(m, m.at.amount, line);
      continue;
    }
    const amount worth = amounts.number(line),
                 off = lines.takes_discounts ? discount_on_line(m, lines, line, worth, above) : 0;
    all.pounds += weight;
    all.lines += worth;
    all.discounts += off;
    if (lines.taxable[line].starts_with('Y')) all.taxable += worth - off;
    const amount vat = has_vat ? vat_on(lines, line, worth - off) : 0;
    if (!vat) continue;
    all.vat += vat;
    all.with_vat += worth - off;
    last_with_vat = line;
  }
  if (const amount missing = vat_coming_back(m, all.with_vat, all.vat) - all.vat) {
    put_money(m, m.at.vat, m.at.vat.number(last_with_vat) + missing, last_with_vat);
    all.vat += missing;
  }
  lines.put_weights();
  return all;
}

// A typed tax tells the rate, which holds as soon as something else is taxed. The tax may be more than the
// highest rate gives, and less than the value added tax alone.
amount tax_on(invoice_block& m, const sums& all) {
  const amount worth = all.lines - all.discounts;
  const bool may_be_on_all = !all.taxable && credits_sale(m);  // see tax_given_back
  const invoice_block::taxed_worth taxed{all.vat + all.taxable, may_be_on_all ? worth : 0};
  if (m.at.tax.is_current() || !m.typed_for) m.typed_for = taxed;
  if (m.typed_for != taxed) m.tax_typed = false;
  if (!m.tax_typed) {
    const amount by_rate = rounded_product(all.taxable, m.at.tax_rate.number(), rate_one);
    return taxes_coming_back(m, {all.taxable, worth}, by_rate, all.with_vat, all.vat);
  }
  const amount typed = m.at.tax.number();
  if (m.at.tax.is_current() && was_edited() && all.taxable) {
    const amount rate = rounded_product(typed - all.vat, rate_one, all.taxable);
    m.at.tax_rate.put_number(std::clamp<amount>(rate, 0, highest_tax_rate));
  }
  return typed;
}

// What isn't paid at once goes to the customer's account.
void split_total(invoice_block& m, amount total) {
  if (m.terms.flags & terms_flag::paid_at_once) {
    const amount received = paid_before(m);  // while it was on account: the drawer gets the rest
    put_money_or_none(m, m.own.on_account, received);
    put_money(m, m.own.cash, total - received);
  } else if (m.own.on_account.is_current() && !m.own.on_account.empty()) {
    put_money(m, m.own.cash, total - m.own.on_account.number());
  } else {
    if (m.own.on_account.is_current()) clear_money(m, m.own.cash);  // emptied, it is all of it again
    put_money(m, m.own.on_account, total - m.own.cash.number());
  }
  put_money(m, m.own.paid, m.own.cash.number() + in_document_currency(m, m.prior_paid));
}

}

void keep_tax(invoice_block& m) {
  m.tax_typed = true;
  m.typed_for.reset();
}

// Some companies have the letter K as the usual text of the flags.
static void follow_usual_flags(invoice_block& m) {
  if (m.at_till || m.doc_address || !(typed_letters(m) & invoice_flag::at_till)) return;
  m.at_till = true;
  if (!m.at.salesman.link()) put_name(m.at.salesman, user_salesman());
}

void add_up_invoice(document_block& b) {
  invoice_block& m = invoice_of(b);
  follow_usual_flags(m);
  sold_lines lines(m);
  lines.takes_discounts = takes_discounts(m);
  const bool is_shown_only = m.doc_address && !m.stored_loaded;
  const int head = lines.changed_mix(m);
  if (is_shown_only) {
    m.mixes_summed = lines.grouping();
  } else {
    if (head) {
      put_money_or_none(m, m.at.amount, lines.settle_mix(head), head);
      name_acres_taken(m, head);
    }
    follow_grouping(m, lines);
  }
  lines.note_agreed(m);
  const sums all = sums_of(m, lines);
  m.summed = sum_of_lines(m);
  m.with_vat = all.with_vat;
  const amount tax = tax_on(m, all), total = all.lines - all.discounts + tax;
  if (!m.tax_typed) put_money(m, m.at.tax, tax);
  put_money(m, m.own.subtotal, all.lines - all.discounts);
  put_money(m, m.at.total, total);
  m.at.pounds.put(pounds_text(all.pounds));
  if (m.opened_at_till)
    settle_till(m);
  else
    split_total(m, total);
  if (!is_shown_only) warn_of_cost(m);
}

void change_currency_of_invoice(invoice_block& m, const std::function<void()>& choose) {
  const bool has_typed_tax = m.tax_typed && is_typed(m.at.tax);
  told_figures told;
  told.note(m.own.cash);
  if (has_typed_tax) told.note(m.at.tax);
  if (!change_currency(m, choose)) return;
  told.put(m);
  m.tax_typed = false;
  if (has_typed_tax) keep_tax(m);
  add_up_invoice(m);
}

int currency_field() {
  invoice_block& m = current_invoice();
  if (may_change(m)) change_currency_of_invoice(m, select_typed_currency);
  return 0;
}

amount discounts_of(const invoice_block& m, record_handle screen) {
  if (!takes_discounts(m)) return 0;
  sold_lines lines(m, screen);
  const int last = std::max(lines.discounts.lines(), lines.told_discounts.lines());
  const std::vector<int> mixes = last ? lines.mixes() : std::vector<int>();
  amount sum = 0, above = 0;
  for (int line = 1; line <= last; ++line)
    if (line > std::ssize(mixes) || !mixes[line - 1])
      sum += discount_on_line(m, lines, line, lines.amounts.number(line), above);
  return sum;
}

std::vector<int> mixes_of(const invoice_block& m, record_handle screen) {
  return sold_lines(m, screen).mixes();
}

#include "currency.h"

#include <utility>
#include "forex/forex.h"

static field currency_field(const document_block& m) {
  return {static_cast<std::uint16_t>(m.common.currency)};
}

// Home units for a foreign one; 0: there is no rate.
static amount rate_of(int database, std::uint16_t day, const std::string& currency) {
  amount rate = rate_one;
  return fx_convert(database, day, currency.c_str(), &rate, 0, fx::to_home) ? rate : 0;
}

// The figures of an invoice that is shown as the books have it, but for what the user has changed there: that
// is converted at the invoice's own rate. What is paid in full stays so.
static void convert_changes(const filing& f, const foreign_invoice& i) {
  record_buffer *screen = f.screen.get(), *invoice = f.record.get();
  const record_buffer* before = f.old_record.get();
  const amount rate = std::max<amount>(number_in(before, i.kept.exchange_rate), 1);
  const auto foreign = [rate](amount home) { return rounded_product(home, rate_one, rate); };
  const auto same = [&](int field, int line) {
    return text_in(invoice, field, line) == text_in(before, field, line);
  };

  column prices(screen, i.price), amounts(screen, i.line_amount);
  amount total = 0;
  for (int line = 1; line <= std::max(prices.lines(), amounts.lines()); ++line) {
    const bool kept = same(i.kept.shipped, line) && same(i.kept.unit_price, line) &&
                      occ_value(invoice, i.kept.item, line) == occ_value(before, i.kept.item, line);
    if (!prices[line].empty())
      prices.put(line, kept ? text_in(before, i.kept.price, line)
                            : std::to_string(foreign(prices.number(line) * i.price_unit)));
    if (!amounts[line].empty())
      amounts.put(
          line, kept ? text_in(before, i.kept.amount, line) : std::to_string(foreign(amounts.number(line))));
    total += amounts.number(line);
  }
  prices.put_into(invoice, i.kept.price);
  amounts.put_into(invoice, i.kept.amount);
  const amount tax = foreign(i.tax.in(screen).number()), cash = i.cash.in(screen).number();
  put_number_in(invoice, i.kept.tax, 1, tax);
  put_number_in(invoice, i.kept.cash, 1, cash == i.total.in(screen).number() ? total + tax : foreign(cash));
}

// Shown as the books have it (at the till, or after its day's rate was altered), it is still an invoice in
// the currency that the customer was told.
static void keep_currency(const filing& f, const foreign_invoice& i, bool same_totals) {
  record_buffer* invoice = f.record.get();
  const record_buffer* before = f.old_record.get();
  if (!text_length(occ_text(before, i.kept.currency, 1))) return;
  for (const int field :
       {i.kept.currency, i.kept.exchange_rate, i.kept.price, i.kept.amount, i.kept.tax, i.kept.cash})
    occ_put_text(invoice, field, 0, occ_text(before, field, 0));
  const auto same = [&](int field) { return column(invoice, field).texts == column(before, field).texts; };
  if (!same_totals || !same(i.kept.shipped) || !same(i.kept.unit_price)) convert_changes(f, i);
}

void store_currency(const filing& f, const foreign_invoice& i, bool in_stored_currency, bool same_totals) {
  const document_block& m = f.notes;
  record_buffer *typed = f.typed.get(), *invoice = f.record.get();
  if (!typed && !in_stored_currency) keep_currency(f, i, same_totals);
  if (!typed) return;
  const std::string currency = currency_field(m).in(typed).text();
  occ_put_text(invoice, i.kept.currency, 0, currency.c_str());
  put_number_in(invoice, i.kept.exchange_rate, 1, rate_of(m.database, i.date.in(typed).day(), currency));
  column prices(typed, i.price);
  for (int line = 1; line <= prices.lines(); ++line)
    if (!prices[line].empty()) prices.put_number(line, prices.number(line) * i.price_unit);
  prices.put_into(invoice, i.kept.price);
  column(typed, i.line_amount).put_into(invoice, i.kept.amount);
  put_number_in(invoice, i.kept.tax, 1, i.tax.in(typed).number());
  put_number_in(invoice, i.kept.cash, 1, i.cash.in(typed).number());
}

static void change_currency(const document_block& m, const std::string& currency) {
  fx_to_home();
  fx_select(currency.c_str());
  currency_field(m).put(currency);
  fx_to_document();
}

// The twins keep the home amounts, so that filing it again changes nothing in the books.
static void show_foreign_figures(const document_block& m, const foreign_invoice& i) {
  const record_buffer* invoice = m.working_record;
  const column amounts(invoice, i.kept.amount);
  column prices(invoice, i.kept.price);
  for (int line = 1; line <= prices.lines(); ++line)
    if (!prices[line].empty()) prices.put_number(line, rounded_quotient(prices.number(line), i.price_unit));
  prices.put_into(0, i.price);
  amounts.put_into(0, i.line_amount);
  i.tax.put_amount(number_in(invoice, i.kept.tax));
  i.cash.put_amount(number_in(invoice, i.kept.cash));
}

// When the rate of its day has been altered since, the two sets of figures no longer belong together, and it
// is shown as the books have it.
bool show_currency(document_block& m, const foreign_invoice& i, bool& in_stored_currency) {
  const std::string currency = text_in(m.working_record, i.kept.currency);
  const bool foreign =
      m.common.currency && !currency.empty() &&
      rate_of(m.database, i.date.day(), currency) == number_in(m.working_record, i.kept.exchange_rate);
  if (!std::exchange(in_stored_currency, foreign) && !foreign) return false;
  change_currency(m, foreign ? currency : "");
  if (foreign) show_foreign_figures(m, i);
  return true;
}

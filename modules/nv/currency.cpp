// Invoices in a foreign currency. The books get home amounts, and converting those back may miss a cent of
// what was agreed: so the invoice also keeps the figures as they stood on the screen, for its forms and for
// whoever looks at it again.
#include <utility>
#include "forex/forex.h"
#include "life.h"
#include "lines.h"
#include "tables/nv.h"

static field currency_field(const nv_block& m) { return {static_cast<std::uint16_t>(m.common.currency)}; }

// Home units for a foreign one; 0: there is no rate.
static amount rate_of(int database, std::uint16_t day, const std::string& currency) {
  amount rate = rate_one;
  return fx_convert(database, day, currency.c_str(), &rate, 0, fx::to_home) ? rate : 0;
}

// The figures of an invoice that is shown as the books have it, but for what the user has changed there: that
// is converted at the invoice's own rate. What is paid in full stays so.
static void convert_changes(const filing& f) {
  const nv_block& m = invoice_of(f.notes);
  record_buffer *screen = f.screen.get(), *invoice = f.record.get();
  const record_buffer* before = f.old_record.get();
  const amount rate = std::max<amount>(number_in(before, nv::text::exchange_rate), 1);
  const auto foreign = [rate](amount home) { return rounded_product(home, rate_one, rate); };
  const auto same = [&](int field, int line) {
    return text_in(invoice, field, line) == text_in(before, field, line);
  };

  column prices(screen, m.at.price), amounts(screen, m.at.line_amount);
  amount total = 0;
  for (int line = 1; line <= std::max(prices.lines(), amounts.lines()); ++line) {
    const bool kept = same(nv::text::shipped, line) && same(nv::text::unit_price, line) &&
                      occ_value(invoice, nv::value::item, line) == occ_value(before, nv::value::item, line);
    if (!prices[line].empty())
      prices.put(line, kept ? text_in(before, nv::text::foreign_price, line)
                            : std::to_string(foreign(price_in_record(m, prices.number(line)))));
    if (!amounts[line].empty())
      amounts.put(line, kept ? text_in(before, nv::text::foreign_amount, line)
                             : std::to_string(foreign(amounts.number(line))));
    total += amounts.number(line);
  }
  prices.put_into(invoice, nv::text::foreign_price);
  amounts.put_into(invoice, nv::text::foreign_amount);
  const amount tax = foreign(m.at.tax.in(screen).number()), cash = m.own.cash.in(screen).number();
  put_number_in(invoice, nv::text::foreign_tax, 1, tax);
  put_number_in(invoice, nv::text::foreign_cash, 1,
                cash == m.at.total.in(screen).number() ? total + tax : foreign(cash));
}

// Shown as the books have it (at the till, or after its day's rate was altered), it is still an invoice in
// the currency that the customer was told.
static void keep_currency(const filing& f, bool same_totals) {
  record_buffer* invoice = f.record.get();
  const record_buffer* before = f.old_record.get();
  if (!text_length(occ_text(before, nv::text::currency, 1))) return;
  for (const int field : {nv::text::currency, nv::text::exchange_rate, nv::text::foreign_price,
                          nv::text::foreign_amount, nv::text::foreign_tax, nv::text::foreign_cash})
    occ_put_text(invoice, field, 0, occ_text(before, field, 0));
  const auto same = [&](int field) { return column(invoice, field).texts == column(before, field).texts; };
  if (!same_totals || !same(nv::text::shipped) || !same(nv::text::unit_price)) convert_changes(f);
}

void store_currency(const filing& f, bool same_totals) {
  const nv_block& m = invoice_of(f.notes);
  record_buffer *typed = f.typed.get(), *invoice = f.record.get();
  if (!typed && !m.in_stored_currency) keep_currency(f, same_totals);
  if (!typed) return;
  const std::string currency = currency_field(m).in(typed).text();
  occ_put_text(invoice, nv::text::currency, 0, currency.c_str());
  put_number_in(invoice, nv::text::exchange_rate, 1,
                rate_of(m.database, m.at.date.in(typed).day(), currency));
  column prices(typed, m.at.price);
  for (int line = 1; line <= prices.lines(); ++line)
    if (!prices[line].empty()) prices.put_number(line, price_in_record(m, prices.number(line)));
  prices.put_into(invoice, nv::text::foreign_price);
  column(typed, m.at.line_amount).put_into(invoice, nv::text::foreign_amount);
  put_number_in(invoice, nv::text::foreign_tax, 1, m.at.tax.in(typed).number());
  put_number_in(invoice, nv::text::foreign_cash, 1, m.own.cash.in(typed).number());
}

static void change_currency(const nv_block& m, const std::string& currency) {
  fx_to_home();
  fx_select(currency.c_str());
  currency_field(m).put(currency);
  fx_to_document();
}

// The twins keep the home amounts, so that filing it again changes nothing in the books.
static void show_foreign_figures(const nv_block& m) {
  const record_buffer* invoice = m.working_record;
  const column amounts(invoice, nv::text::foreign_amount);
  column prices(invoice, nv::text::foreign_price);
  for (int line = 1; line <= prices.lines(); ++line)
    if (!prices[line].empty()) prices.put_number(line, price_on_screen(m, prices.number(line)));
  prices.put_into(0, m.at.price);
  amounts.put_into(0, m.at.line_amount);
  m.at.tax.put_amount(number_in(invoice, nv::text::foreign_tax));
  m.own.cash.put_amount(number_in(invoice, nv::text::foreign_cash));
}

// When the rate of its day has been altered since, the two sets of figures no longer belong together, and it
// is shown as the books have it.
void show_currency(document_block& b) {
  nv_block& m = invoice_of(b);
  const std::string currency = text_in(m.working_record, nv::text::currency);
  const bool foreign =
      m.common.currency && !currency.empty() &&
      rate_of(m.database, m.at.date.day(), currency) == number_in(m.working_record, nv::text::exchange_rate);
  if (!std::exchange(m.in_stored_currency, foreign) && !foreign) return;
  change_currency(m, foreign ? currency : "");
  if (foreign) show_foreign_figures(m);
  calculate_totals(m, totals::tax_as_it_stands);
}

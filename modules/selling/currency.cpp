/*
 * Keeps a second set of figures in an invoice, in the currency it was agreed in, beside the home
 * amounts for the books. On filing, store_currency takes them from the typed screen; where the
 * invoice was shown in home amounts instead, the stored version's figures are carried over and
 * changed ones converted. On showing, show_currency first switches the screen to that currency at
 * the invoice's own rate, then puts the figures there. currency_figures says where the fields are,
 * which lets the same code serve different kinds of document.
 */
#include "currency.h"

#include "bookkit/bookkit.h"
#include "forex/forex.h"
#include "modules/document/records.h"
#include "tables/ko.h"
#include "tables/nv.h"
#include "tables/seed_invoice.h"

// Behind the currency.
namespace behind {
// Distances from the currency field. Code adds them to `at.currency`, and keep_currency counts
// through the whole run, so the tables must have these fields side by side in this order.
enum : int { rate = 1, prices, amounts, tax, cash };
}
using standard = nv::text;
using seed = seed_invoice::text;
using order = ko::text;
// A field inserted within one of these runs shifts its end and stops the build here. Orders are
// compared up to the tax, where their run ends.
static_assert(standard::exchange_rate == standard::currency + behind::rate &&
              standard::foreign_cash == standard::currency + behind::cash &&
              seed::exchange_rate == seed::currency + behind::rate &&
              seed::foreign_cash == seed::currency + behind::cash &&
              order::exchange_rate == order::currency + behind::rate &&
              order::foreign_tax == order::currency + behind::tax);

static field date_field(const document_block& m) { return {static_cast<std::uint16_t>(m.common.date)}; }
static field currency_field(const document_block& m) {
  return {static_cast<std::uint16_t>(m.common.currency)};
}

// Home units for a foreign one; 0: there is no rate.
static amount rate_of(int database, std::uint16_t day, const std::string& currency) {
  // One foreign unit goes in, written as rate_one, so the result is the rate in that same scale:
  // at 1.25 it is 1.25 times rate_one.
  amount rate = rate_one;
  return fx_convert(database, day, currency.c_str(), &rate, fx::to_home) ? rate : 0;
}

// The figures of an invoice that is shown as the books have it, but for what the user has changed there: that
// is converted at the invoice's own rate. What is paid in full stays so.
static void convert_changes(const filing& f, const currency_figures& at) {
  record_buffer *screen = f.screen.get(), *invoice = f.record.get();
  const record_buffer* before = f.old_record.get();
  // At least 1, since `foreign` divides by it.
  const amount rate = std::max<amount>(number_in(before, at.currency + behind::rate), 1);
  const auto foreign = [rate](amount home) { return rounded_product(home, rate_one, rate); };
  const auto same = [&](int field, int line) {
    return text_in(invoice, field, line) == text_in(before, field, line);
  };

  column prices(screen, at.price), amounts(screen, at.line_amount);
  amount total = 0;
  for (int line = 1; line <= std::max(prices.lines(), amounts.lines()); ++line) {
    // An untouched line gets its former foreign figures back as they were, because converting its
    // home amounts could miss them by a cent.
    const bool kept = same(at.shipped, line) && same(at.unit_price, line) &&
                      occ_value(invoice, at.item, line) == occ_value(before, at.item, line);
    if (!prices[line].empty())
      prices.put(line, kept ? text_in(before, at.currency + behind::prices, line)
                            : std::to_string(foreign(prices.number(line) * at.price_units)));
    if (!amounts[line].empty())
      amounts.put(line, kept ? text_in(before, at.currency + behind::amounts, line)
                             : std::to_string(foreign(amounts.number(line))));
    // Read after the put above, so this adds up foreign amounts, not home ones.
    total += amounts.number(line);
  }
  prices.put_into(invoice, at.currency + behind::prices);
  amounts.put_into(invoice, at.currency + behind::amounts);
  // Cash that equals the home total becomes the sum of the foreign parts. Three untaxed lines of
  // 1.00 at a rate of 3 give 0.33 each, so 0.99 is paid; converting 3.00 would give 1.00, a cent
  // too much.
  const amount tax = foreign(at.tax.in(screen).number()), cash = at.cash.in(screen).number();
  put_number_in(invoice, at.currency + behind::tax, 1, tax);
  if (at.cash)
    put_number_in(invoice, at.currency + behind::cash, 1,
                  cash == at.total.in(screen).number() ? total + tax : foreign(cash));
}

// Shown as the books have it, at the till, it is still an invoice in the currency that the customer was told.
static void keep_currency(const filing& f, const currency_figures& at, bool same_totals) {
  record_buffer* invoice = f.record.get();
  const record_buffer* before = f.old_record.get();
  if (!text_length(occ_text(before, at.currency, 1))) return;
  const int last = at.currency + (at.cash ? behind::cash : behind::tax);
  for (int field = at.currency; field <= last; ++field)
    occ_put_text(invoice, field, 0, occ_text(before, field, 0));
  const auto same = [&](int field) { return column(invoice, field).texts == column(before, field).texts; };
  if (!same_totals || !same(at.shipped) || !same(at.unit_price)) convert_changes(f, at);
}

void store_currency(const filing& f, const currency_figures& at, bool is_shown_so, bool same_totals) {
  const document_block& m = f.notes;
  record_buffer *typed = f.typed.get(), *invoice = f.record.get();
  if (!typed && !is_shown_so) keep_currency(f, at, same_totals);
  if (!typed) return;
  const std::string currency = currency_field(m).in(typed).text();
  occ_put_text(invoice, at.currency, 0, currency.c_str());
  const amount kept = fx_kept_rate(typed, date_field(m), currency.c_str());
  put_number_in(invoice, at.currency + behind::rate, 1,
                kept ? kept : rate_of(m.database, date_field(m).in(typed).day(), currency));
  column prices(typed, at.price);
  // With 100 price_units, a screen price of 12 is stored as 1200. Empty lines stay empty instead
  // of turning into 0.
  for (int line = 1; line <= prices.lines(); ++line)
    if (!prices[line].empty()) prices.put_number(line, prices.number(line) * at.price_units);
  prices.put_into(invoice, at.currency + behind::prices);
  column(typed, at.line_amount).put_into(invoice, at.currency + behind::amounts);
  put_number_in(invoice, at.currency + behind::tax, 1, at.tax.in(typed).number());
  if (at.cash) put_number_in(invoice, at.currency + behind::cash, 1, at.cash.in(typed).number());
}

// `rate`: 0 is that of the document's day.
static void change_currency(const document_block& m, const std::string& currency, amount rate = 0) {
  fx_to_home();
  fx_select(currency.c_str());
  if (rate) fx_keep_rate(rate);
  currency_field(m).put(currency);
  fx_to_document();
}

void take_currency(const document_block& m, const std::string& former, const std::string& currency) {
  const field shown = currency_field(m);
  // If the first order was in EUR and the next is in USD, a field that still says EUR follows; one
  // where the clerk has put GBP stays.
  const bool is_free = shown && (shown.empty() || shown.text() == former);
  if (!is_free || shown.text() == currency) return;
  // Home currency, the empty text, needs no rate. A foreign one without a rate on the document's
  // day is not taken.
  if (currency.empty() || rate_of(m.database, date_field(m).day(), currency)) change_currency(m, currency);
}

// The twins keep the home amounts, so that filing it again changes nothing in the books.
static void show_foreign_figures(const document_block& m, const currency_figures& at) {
  const record_buffer* invoice = m.working_record;
  const column amounts(invoice, at.currency + behind::amounts);
  column prices(invoice, at.currency + behind::prices);
  // Rounded because convert_changes may have stored a price finer than the screen shows: with 100
  // price_units, 1234 appears as 12.
  for (int line = 1; line <= prices.lines(); ++line)
    if (!prices[line].empty()) prices.put_number(line, rounded_quotient(prices.number(line), at.price_units));
  prices.put_into(0, at.price);
  amounts.put_into(0, at.line_amount);
  at.tax.put_amount(number_in(invoice, at.currency + behind::tax));
  at.cash.put_amount(number_in(invoice, at.currency + behind::cash));
}

// The rate of its day may have been altered since: the two sets of figures belong together at its own.
bool show_currency(document_block& m, const currency_figures& at, bool was_shown_so) {
  const std::string currency = text_in(m.working_record, at.currency);
  const amount rate = number_in(m.working_record, at.currency + behind::rate);
  const bool foreign =
      m.common.currency && !currency.empty() && rate && rate_of(m.database, date_field(m).day(), currency);
  if (!was_shown_so && !foreign) return false;
  // Also reached when only the former document was foreign: the empty currency then takes the
  // screen back to home amounts.
  change_currency(m, foreign ? currency : "", foreign ? rate : 0);
  if (foreign) show_foreign_figures(m, at);
  return foreign;
}

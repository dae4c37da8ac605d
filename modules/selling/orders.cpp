// What an order or a quotation comes to, from its record or from the screen, and how one is found.
#include "orders.h"

#include <cmath>

#include "alerts/alerts.h"
#include "bookkit/order_worth.h"
#include "get/journals.h"
#include "levycalc/levycalc.h"
#include "modules/document/finding.h"
#include "modules/document/open_orders.h"
#include "tables/ar.h"
#include "tables/defaults.h"
#include "tables/ko.h"
#include "tables/nv.h"
#include "tables/tj.h"

// Figures ---------------------------------------------------------------------------------------------------

static amount worth_by_price(const order_lines& lines, int line, amount typed = 0) {
  return ordered_worth(lines.prices.number(line), lines.quantities.quantity(line, quantity_one), typed);
}

// Asks for the worth with the typed amount and without it, and keeps the amount only where the two
// differ. Other lines stay blank and follow their price and quantity.
static void take_amounts(order_lines& lines, const column& amounts) {
  for (int line = 1; line <= amounts.lines(); ++line)
    if (worth_by_price(lines, line, amounts.number(line)) != worth_by_price(lines, line))
      lines.amounts.put(line, amounts[line]);
}

// Prices and amounts must be in one currency, since take_amounts compares them; so `told` switches
// both columns together.
static order_lines read_lines(const record_buffer* order, bool told) {
  using text = ko::text;
  order_lines lines{column(order, text::ordered),
                    column(order, told ? text::foreign_price : text::unit_price),
                    column(order, text::taxable),
                    {}};
  take_amounts(lines, column(order, told ? text::foreign_amount : text::line_amount));
  return lines;
}
order_lines lines_of(const record_buffer* order) { return read_lines(order, false); }
order_lines told_lines_of(const record_buffer* order) {
  return read_lines(order, number_in(order, ko::text::exchange_rate) != 0);
}

void take_part(order_lines& lines, int line, const std::string& quantity, amount before) {
  // Read before the quantity is overwritten below: worth_until still needs the whole quantity that
  // the typed amount stands for.
  const amount whole = lines.quantities.quantity(line, quantity_one), typed = lines.amounts.number(line);
  const auto worth_until = [&](amount shipped) {
    return typed && whole ? rounded_product(typed, shipped, whole)
                          : ordered_worth(lines.prices.number(line), shipped);
  };
  lines.quantities.put(line, quantity);
  // The part costs the difference of two running totals, so the next part makes up for the
  // rounding of this one. With 10.00 typed for 3, the totals are 3.33, 6.67 and 10.00, and single
  // units cost 3.33, 3.34 and 3.33.
  const amount part = lines.quantities.quantity(line, quantity_one),
               worth = worth_until(before + part) - worth_until(before);
  // A typed amount was that of the whole line and must be replaced. Without one, the worth is put
  // down only where price times part misses it through rounding.
  if (typed || worth != worth_by_price(lines, line)) lines.amounts.put_number(line, worth);
}

amount shipped_before(const record_buffer* order, int line) {
  const column ordered(order, ko::text::ordered), open(order, ko::text::open);
  return std::max<amount>(ordered.quantity(line) - open.quantity(line), 0);
}

order_lines lines_on_screen(const sale_block& m) {
  const sale_fields& at = m.at;
  order_lines lines{column(0, at.ordered), column(0, at.price), column(0, at.taxable), {}};
  // Prices must be as in the record before take_amounts compares them with the amounts. Empty ones
  // stay empty and don't become 0.
  for (int line = 1; line <= lines.prices.lines(); ++line)
    if (!lines.prices[line].empty())
      lines.prices.put_number(line, price_in_record(m, lines.prices.number(line)));
  take_amounts(lines, column(0, at.line_amount));
  return lines;
}

amount worth_of(const order_lines& lines, int line) {
  const amount typed = lines.amounts.number(line);
  // An amount of 0 counts as not typed, so the price decides.
  return typed ? typed : worth_by_price(lines, line);
}

order_sums add_up(const order_lines& lines, amount tax_rate, bool blank_is_taxed) {
  order_sums sums;
  amount taxable = 0;
  for (int line = 1; line <= lines.prices.lines(); ++line) {
    const amount worth = worth_of(lines, line);
    const std::string& taxed = lines.taxable[line];
    sums.subtotal += worth;
    if (taxed.empty() ? blank_is_taxed : taxed != "N") taxable += worth;
  }
  // Taxed as one sum: two lines of 0.30 at 8 % make 0.048, so 0.05, where rounding each line would
  // make 0.02 twice.
  sums.tax = rounded_product(taxable, tax_rate, rate_one);
  sums.total = sums.subtotal + sums.tax;
  return sums;
}

bool is_quotation(const record_buffer* order) {
  return fixed_int(order, ko::fixed::flags) & ko::flags::quoted;
}

// Where and when the goods go, who has sold them, how they are paid for, and what the customer calls the
// order.
static std::size_t state_of_head(const record_buffer* order) {
  if (!order) return 0;
  // The separators keep neighbours apart: without them 1 and 23 would read like 12 and 3, and a
  // change could go unnoticed.
  std::string state = std::to_string(fixed_int(order, ko::fixed::ship_date)) + ' ' +
                      std::to_string(fixed_int(order, ko::fixed::cancel_date)) + ' ';
  for (const int name : {ko::value::ship_to, ko::value::salesman})
    state += std::to_string(occ_value(order, name, 1)) + ' ';
  for (const int text :
       {ko::text::customers_order, ko::text::one_time_name, ko::text::ship_via, ko::text::terms})
    state += std::string(occ_text(order, text, 0)) + '\n';
  // std::hash promises equal results only within one run of the program, so this value is for
  // comparing in memory, not for filing.
  return std::hash<std::string>()(state);
}

void note_order(sale_block& m, const record_buffer* order) {
  m.order_state = state_of_order(sales_orders, order);
  m.order_head = state_of_head(order);
}

bool order_is_as_noted(sale_block& m, field order) {
  if (m.doc_address || !order.link()) return true;
  const record_ptr now = read_of(m.database, T_ORDER, order.link());
  if (!now) return order_is_as_noted(m.order_state, 0, order.text());
  const std::string name =
      (is_quotation(now.get()) ? "Quote " : "Order ") + text_in(now.get(), ko::text::number);
  const std::size_t lines = state_of_order(sales_orders, now.get()), head = state_of_head(now.get());
  // A noted state of 0 can't count as changed lines; the head is compared all the same.
  const bool have_lines_changed = m.order_state && m.order_state != lines;
  if (!have_lines_changed) return order_is_as_noted(m.order_head, head, name);
  if (!order_is_as_noted(m.order_state, lines, name)) return false;
  // Once changed lines have passed, the present head counts as noted too, so that it isn't raised
  // separately the next time.
  m.order_head = head;
  return true;
}

// A customer may have thousands.
void for_each_invoice_of(const record_buffer* order, int day,
                         const std::function<void(const record_buffer*, const record_buffer*)>& take) {
  constexpr int year = 366;
  // Journals are found by customer, so the invoice's own link has to tell whether it is of this
  // order.
  const auto take_own = [&](const record_ptr& journal) {
    if (fixed_int(journal.get(), tj::fixed::flags) & tj::flags::second) return;
    const record_ptr invoice =
        read_of(order->database, T_INVOICE, occ_value(journal.get(), tj::value::document, 1));
    if (invoice && occ_value(invoice.get(), nv::value::order, 1) == head_of(order)->address &&
        !(fixed_int(invoice.get(), nv::fixed::flags) & nv::flags::voided))
      take(journal.get(), invoice.get());
  };
  // Starts a year before the earlier of `day` and the order's date: with the order on day 20000
  // and `day` 19990, at 19624. It never starts below 0.
  get::for_each_journal(tj::kind::sales_invoice, occ_value(order, ko::value::customer, 1), take_own,
                        std::max(std::min<int>(day, day_in(order, ko::fixed::date)) - year, 0));
}

void leave_quotation(const filing& f, mlDMA address) {
  if (!belongs_to(record_ptr(rcred(f.notes.database, address)).get(), T_ORDER)) return;
  record_ptr quotation = lock_of(f.notes.database, T_ORDER, address);
  if (!quotation || !remove_link(quotation.get(), ko::value::quotation, f.address)) return;
  // Several documents may link to one quotation. With two, leaving one keeps it completed; it
  // opens again when the last link goes.
  const bool is_open_again = !occ_count_values(quotation.get(), ko::value::quotation);
  if (is_open_again) put_flags(quotation.get(), ko::fixed::flags, ko::flags::completed, false);
  rcwrtd(f.notes.database, quotation);
}

amount quoted_rate(const record_buffer* customer, amount companys_rate) {
  const amount own = number_in(customer, ar::text::tax_rate);
  return own ? own : companys_rate;
}

static amount rate_of_quotation(const record_buffer* quotation) {
  const record_ptr who = get::read(T_NAME, occ_value(quotation, ko::value::customer, 1)),
                   company(rcone(quotation->database, defaults::record));
  return quoted_rate(customer_record(who.get()).get(),
                     number_in(company.get(), defaults::text::settings, defaults::settings::tax_rate));
}

amount tax_rate_of(const record_buffer* order) {
  if (is_quotation(order)) return rate_of_quotation(order);
  const double rate = sales_tax_rate(order->database, occ_value(order, ko::value::customer, 1),
                                     occ_value(order, ko::value::ship_to, 1), day_in(order, ko::fixed::date),
                                     nullptr, nullptr, nullptr, 0);
  // Rounded, not cast: a rate such as 0.07 has no exact double, and a product just under the whole
  // number would lose a unit.
  return std::llround(rate * rate_one);
}

// The customer owes what he was told, whatever the home price makes of it.
static order_sums sums_at_home(const record_buffer* order, const order_lines& told) {
  // Taxed in the currency of the lines, before any conversion. A blank tax mark means taxed on a
  // quotation, untaxed on an order.
  order_sums sums = add_up(told, tax_rate_of(order), is_quotation(order));
  if (const amount rate = number_in(order, ko::text::exchange_rate)) {
    for (amount* sum : {&sums.subtotal, &sums.tax}) *sum = rounded_product(*sum, rate, rate_one);
    // Added again, not converted, so that the three figures agree. At a rate of 1.4, 0.11 and 0.01
    // become 0.15 and 0.01, together 0.16; converting 0.12 would give 0.17.
    sums.total = sums.subtotal + sums.tax;
  }
  return sums;
}

order_sums total_of(const record_buffer* order) { return sums_at_home(order, told_lines_of(order)); }

order_sums rest_of(const record_buffer* order) {
  order_lines lines = told_lines_of(order);
  const column open(order, ko::text::open);
  // Goes by the longer column, so that a line missing from the open ones has its turn too instead
  // of keeping the ordered quantity. shipped_before reads the record, so lines already cut don't
  // disturb it.
  for (int line = std::max(open.lines(), lines.quantities.lines()); line > 0; --line)
    take_part(lines, line, open[line], shipped_before(order, line));
  return sums_at_home(order, lines);
}

// Finding one -----------------------------------------------------------------------------------------------

static bool fits(bool quoted, wanted kind) {
  return kind == wanted::any || quoted == (kind == wanted::quotations);
}

bool has_expired(const document_block& b, const record_buffer* order) {
  const std::uint16_t last_day = day_in(order, ko::fixed::cancel_date);
  // The last day itself still counts, and a day of 0 sets no limit.
  return is_quotation(order) && last_day && last_day < b.today_day;
}

mlDMA find_order(const std::string& number, wanted kind) {
  // An order and a quotation may share a number, so the run goes on past records of the wrong
  // kind. The first that fits wins.
  for (key_run run(T_ORDER, ko::index::number, number); const mlDMA address = run.next();)
    if (const record_ptr r = get::read(T_ORDER, address); r && fits(is_quotation(r.get()), kind))
      return address;
  show_alert(alert::plain, kind == wanted::quotations ? "Quote not found" : "Order not found");
  return 0;
}

pick_run open_orders_of(mlDMA customer, wanted kind) {
  const int by = customer ? ko::index::customer : ko::index::number;
  pick_run open{.index = get::index_in(T_ORDER, by), .number = customer};
  // Decides by the flags inside the index key, without reading the record. Both indexes must
  // therefore carry them in the same segment. The captures are copies because the function
  // outlives this call.
  open.takes_key = [kind, index = open.index](const std::uint8_t* key) {
    constexpr int flags_segment = 2;
    const std::uint64_t flags = get::number_in_key(index, key, flags_segment);
    return !(flags & (ko::flags::completed | ko::flags::voided)) && fits(flags & ko::flags::quoted, kind);
  };
  return open;
}

const customers_numbers orders_by_customers_number{
    .table = T_ORDER,
    .index = ko::index::customers_order,
    .number_index = ko::index::number,
    .title = "Order No.",
    .description = ko::text::description,
    .listed =
        [](const record_buffer* order, mlDMA customer) {
          // Two customers may use the same number for their orders, so the customer is compared as
          // well.
          return occ_value(order, ko::value::customer, 1) == customer &&
                 !(fixed_int(order, ko::fixed::flags) & ko::flags::completed);
        },
    .day = [](const record_buffer* order) { return day_in(order, ko::fixed::date); },
    .balance = [](const record_buffer* order) { return total_of(order).subtotal; },
    .all_of = [](const sale_block&, mlDMA customer) { return open_orders_of(customer, wanted::orders); },
};

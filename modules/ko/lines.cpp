// The lines of an order, and what they add up to.
#include <utility>

#include "bookkit/bookkit.h"
#include "ko.h"
#include "modules/document/open_orders.h"
#include "tables/inventory.h"
#include "tables/ko.h"

static bool is_for_cash(const ko_block& m) {
  terms_block terms;
  terms_text(terms_mode::read, m.at.terms.text().c_str(), &terms, nullptr, 0);
  return terms.flags & terms_flag::cash;
}

// This runs at each adding up, and credit_warned keeps the alert from coming again. A limit of 0
// means none. The limit may be reached but not passed: with a limit of 1,000 and a balance of 900,
// an order of 100 is silent and one of 101 warns.
static void warn_of_credit_limit(ko_block& m) {
  constexpr std::uint32_t stop_sign = 16;
  // An order that has an address stays silent until stored_loaded is set, a new one until its
  // customer has a link.
  const bool is_entered = m.stored_loaded || (!m.doc_address && m.at.customer.link());
  if (!is_entered || m.credit_warned || !m.credit_limit || current_pws()->has(flag::no_warnings)) return;
  // The total is converted first, to be added to a balance in the home currency. The terms are
  // parsed last, only for an order that passes the limit.
  if (m.customer_balance + in_home_currency(m, m.at.total.number()) <= m.credit_limit || is_for_cash(m))
    return;
  m.credit_warned = true;
  show_alert(stop_sign, "Customer exceeds credit limit. Redo as CASH sale");
}

void add_up_order(document_block& b) {
  ko_block& m = order_of(b);
  add_up_screen(m);
  warn_of_credit_limit(m);
}

currency_figures figures_of(const ko_block& m) {
  return {m.at.price,      m.at.line_amount,       m.at.tax,          {},
          m.at.total,      ko::text::currency,     ko::text::ordered, ko::text::unit_price,
          ko::value::item, units_in_shown_price(m)};
}

// A program that works on orders counts in the company's currency.
void show_in_its_currency(document_block& b) {
  ko_block& m = order_of(b);
  if (current_pws()->has(flag::driven)) return;
  // The former state is kept because a change either way needs a new sum, into the stored currency
  // or out of it.
  const bool was_shown_so = m.in_stored_currency;
  m.in_stored_currency = show_currency(m, figures_of(m), was_shown_so);
  if (was_shown_so || m.in_stored_currency) add_up_order(m);
}

// Brings the offered line to the quantity that was filed and compares what both are worth. If they
// are equal, the filed price was still the quotation's share, and charge_as_offered may charge a
// new quantity the same way.
static bool was_filed_as_offered(const ko_block& m, order_lines offered, int from, int line) {
  take_part(offered, from, text_in(m.working_record, ko::text::ordered, line), 0);
  return worth_of(lines_of(m.working_record), line) == worth_of(offered, from);
}

// The quotation's price may have more decimals than the order shows. As long as nobody types another one, any
// quantity costs its share of what was offered.
static void charge_as_offered(ko_block& m, int line) {
  const agreed price = how_agreed(m.at.price, line);
  const bool is_new = price == agreed::by_document;
  if ((!is_new && !m.doc_address) || current_pws()->has(flag::foreign_currency)) return;
  const record_ptr quotation = get::read(T_ORDER, m.own.quotation.link());
  if (!quotation) return;
  order_lines offered = lines_of(quotation.get());
  // The first line that fits ends the search. If none does, the price stays as settle_order_line
  // left it.
  for (const int from : lines_agreed_for(m, line, quotation.get(), offered)) {
    if (!is_new && !was_filed_as_offered(m, offered, from, line)) continue;
    take_part(offered, from, m.at.ordered.text(line), 0);
    return charge_as_agreed(m, offered, from, line);
  }
}

// The quotation's price goes in after the line is settled and before the totals. A nested call
// finds line_busy already true, puts it back as true and leaves the adding up to the outermost
// call.
static void settle_as_offered(sale_block& m, int line) {
  const bool busy = std::exchange(m.line_busy, true);
  settle_order_line(m, line);
  charge_as_offered(order_of(m), line);
  m.line_busy = busy;
  if (!busy) m.sale->totals(m);
}

const sale_kind order_sale{
    .prices = order_figures,
    .column_accounts_of_item = true,
    .charged = &sale_fields::ordered,
    .none_shows_one = true,
    .settle = settle_as_offered,
    .totals = [](sale_block& m) { add_up_order(m); },
    .made_from = [](const sale_block& m) { return static_cast<const ko_block&>(m).own.quotation; },
};

int inventory_field() {
  ko_block& m = order_block();
  const int line = current_pws()->curline;
  if (current_pws()->reqevent == field_event::delete_line) {
    follow_column(m);
    return 0;
  }
  if (!may_use_items(m) || !item_typed(m, line)) return 0;
  const sale_fields& at = m.at;
  // Both are read before take_item, which may put another item on the line. The link is compared
  // with the former one again below.
  const mlDMA former = at.item.link(line), mistyped = former_item(m, line);
  amount quantity = at.ordered.quantity(line, quantity_one);
  const found_item found = look_up_item(m, 0, quantity, line);
  if (found.item && found.address != former && delivered_of(shown_order_of(m), line))
    at.shipped.put(at.ordered.text(line), line);  // nothing has come of this one, nor of its components
  const int next = found.item ? take_item(m, found, line) : 0;
  const mlDMA meant = !mistyped && agreed_with_customer(m) ? refused_item : mistyped;  // typed anew
  if (found.item && charge_agreed_item(m, meant, m.own.quotation.link(), line)) add_up_order(m);
  if (at.item.link(line) != former) follow_item(shown_order_of(m), line);
  sum_up_hidden_lines(m);
  if (found.item) place_cursor(m, found.item, line, next);
  return 0;
}

// An order knows no pallets: what is on them is chosen when it is shipped.
int pallet_tag() {
  // An empty cell passes. Anything else is refused and emptied, and the cursor goes back to the
  // same line.
  const ko_block& m = order_block();
  const field tags = m.at.columns[0];
  const int line = current_pws()->curline;
  if (tags.empty(line)) return 0;
  show_alert(alert::refusal, "Pallet doesn't contain this item");
  tags.put("", line);
  tags.go(line);
  return 0;
}

// From the record onto the screen: what the description's fields don't copy.
#include <bit>
#include <cmath>
#include "grkit/prices.h"
#include "modules/seed_sales/orders.h"
#include "modules/seed_sales/seed_units.h"
#include "modules/seed_sales/typed_head.h"
#include "storing.h"
#include "tables/name.h"

using text = seed_order::text;
using value = seed_order::value;

static void show_accounts(const order_block& m, const record_buffer* order) {
  m.at.receivable_account.put_account(account_in(order, value::account));
  // Kept across the loop, so that lines with the same account can share its text.
  account_texts known;
  for (int line = last_line(m); line; --line)
    if (const composite_account a = account_on(order, line); a.account) known.put(m.at.account, a, line);
}

// Showing and storing both take the columns from here, so they convert the same figures.
currency_figures figures_of(const order_block& m) {
  return {m.at.price,     m.at.amount, m.at.tax,         {},             m.at.total,
          text::currency, text::open,  text::unit_price, value::variety, 1};
}

void show_in_its_currency(document_block& b) {
  order_block& m = order_of(b);
  if (m.counts_at_home) return;
  // The former state is needed because leaving the stored currency changes the figures as much as
  // entering it does.
  const bool was_shown_so = m.in_stored_currency;
  m.in_stored_currency = show_currency(m, figures_of(m), was_shown_so);
  if (was_shown_so || m.in_stored_currency) add_up_order(m);
}

std::string show_order(document_block& b) {
  order_block& m = order_of(b);
  const record_buffer* order = m.working_record;
  forget_customer(m);
  m.may_have_others_orders = false;
  m.emptied_acres = number_in(order, seed_order::text::emptied_acres);
  m.left_contracts->clear();
  forget_former_document(m);
  if (const record_ptr who = get::read(T_NAME, m.at.customer.link())) show_customer(m, who.get());
  note_freight(m);
  find_exemption(m);
  // The record holds the rate as the bits of a float in an integer field. `complete_order` writes
  // it the same way, so both have to change together.
  const auto rate =
      std::bit_cast<float>(static_cast<std::int32_t>(fixed_int(order, seed_order::fixed::tax_rate)));
  m.tax_rate = std::llround(static_cast<double>(rate) * rate_one);
  m.at.tax_rate.put_number(m.tax_rate);
  note_tax(m);
  show_packing(order, text::package, m.at.package, m.at.location);
  show_accounts(m, order);
  note_filed_head(m);
  show_seed_counts(order, text::seed_count, m.at.seed_count);
  show_lines_as_sold(m, order, of_orders);
  // `store_excess` files a delivery beyond the order as a negative open quantity. The clerk sees 0
  // for it, unless the record counts the line as open.
  for (int line = last_line(m); line; --line)
    if (m.at.shipped.quantity(line) < 0 && !open_on_order(order, line)) m.at.shipped.put("0", line);
  const column traits(0, m.at.trait), treatments(0, m.at.treatment), coatings(0, m.at.coating);
  // Fees depend on these three columns, so lines with none of them are passed over.
  for (int line = last_line(m); line; --line)
    if (!(traits[line] + treatments[line] + coatings[line]).empty()) put_fees(m, line);
  FindCashReceipts();
  show_kind(m);
  add_up_order(m);
  constexpr std::size_t longest_caption = 80;
  // The caption is cut before the bracket is added, so a long address can't swallow it.
  return ("Sales Ord (" + m.at.number.text() + ", " + m.at.address.text()).substr(0, longest_caption) + ")";
}

// The sales orders that an invoice ships. It draws from them as an order draws from a contract, so both do it
// in the same way (seedstock/order_links.h): the invoice's lines are handed over as those of an order.
//
// From an order with code 3 goes what is shipped; any other is done with its first invoice, and gives all
// that was ordered.
#include "seedstock/order_links.h"
#include "storing.h"
#include "tables/seed_order.h"

using text = seed_invoice::text;
using value = seed_invoice::value;

namespace {

constexpr std::uint32_t takes_nothing = invoice_flag::not_posted | invoice_flag::code_a;

bool gives_what_is_shipped(int db, mlDMA order) {
  return list_shares_item(occ_text(read_of(db, T_SEED_ORDER, order).get(), seed_order::text::status, 1), "3");
}

// What the line wants, as typed; a stored one has what it took.
std::string wanted_quantity(int db, const record_buffer* invoice, int n) {
  const std::string taken = text_in(invoice, text::taken, n);
  if (!taken.empty()) return quantity_text(served_in(taken).quantity);
  const int field =
      gives_what_is_shipped(db, occ_value(invoice, value::order, n)) ? text::shipped : text::ordered;
  const std::string typed = text_in(invoice, field, n);
  if (typed.empty()) return text_in(invoice, text::unit_price, n).empty() ? "0" : "1";
  return quantity_text(num_text_to_double(typed.c_str()));
}

record_ptr as_order(int db, const record_buffer* invoice, std::uint32_t letters) {
  using order = seed_order::text;
  constexpr std::pair<int, int> texts[] = {
      {text::description, order::description}, {text::unit, order::unit},
      {text::package, order::package},         {text::order_line, order::source_line},
      {text::line_number, order::line_number}, {text::taken, order::drawn},
      {text::is_pls, order::is_pls},           {text::pls_share, order::pls_share}};
  record_ptr r(rctmp());
  r->database = db;
  if (letters & (takes_nothing | invoice_flag::voided)) occ_put_text2(r.get(), order::status, 1, "0");
  for (int n = 1; n <= occ_count_values(invoice, value::order); ++n) {
    const mlDMA source = occ_value(invoice, value::order, n);
    if (!source) continue;
    occ_put_value(r.get(), seed_order::value::source, n, source);
    occ_put_value(r.get(), seed_order::value::variety, n, occ_value(invoice, value::variety, n));
    occ_put_value(r.get(), seed_order::value::lot, n, occ_value(invoice, value::lot, n));
    for (const auto& [from, to] : texts) occ_put_text2(r.get(), to, n, occ_text(invoice, from, n));
    occ_put_text2(r.get(), order::open, n, wanted_quantity(db, invoice, n).c_str());
  }
  return r;
}

record_ptr stored_order(const filing& f) {
  const record_buffer* const stored = stored_version_stands(f) ? f.old_record.get() : nullptr;
  return stored ? as_order(f.notes.database, stored, letters_of(stored)) : nullptr;
}

shipment shipment_of(const filing& f) {
  const invoice_block& m = invoice_of(f.notes);
  const std::uint16_t shipped_on = m.at.ship_date.in(f.screen.get()).day();
  return {.day = shipped_on ? shipped_on : m.at.date.in(f.screen.get()).day(),
          .reopens = m.reopens_orders,
          .is_back = f.unvoiding};
}

}

bool ship_orders(filing& f, std::uint32_t letters) {
  record_buffer* const invoice = f.record.get();
  const record_ptr now = as_order(f.notes.database, invoice, letters);
  if (!ship_from_orders(f.notes.database, f.address, stored_order(f).get(), now.get(), shipment_of(f)))
    return false;
  occ_put_text(invoice, text::taken, 0, occ_text(now.get(), seed_order::text::drawn, 0));
  if (fixed_int(invoice, seed_invoice::fixed::order_date)) return true;
  for (int n = 1; n <= occ_count_values(invoice, value::order); ++n)
    if (const record_ptr order =
            read_of(f.notes.database, T_SEED_ORDER, occ_value(invoice, value::order, n))) {
      put_fixed_int(invoice, seed_invoice::fixed::order_date,
                    fixed_int(order.get(), seed_order::fixed::date));
      break;
    }
  return true;
}

bool return_to_orders(const filing& f) {
  return ship_from_orders(f.notes.database, f.address, stored_order(f).get(), nullptr, {});
}

// `standing`: the numbers of filed lines that keep what they have shipped of it.
static record_ptr given_back(const invoice_block& m, record_ptr order,
                             const std::set<std::string>& standing) {
  const record_buffer* const invoice = m.doc_address ? m.working_record : nullptr;
  const mlDMA address = head_of(order.get())->address;
  if (!occ_locate_value(invoice, value::order, address)) return order;
  const record_ptr given_up = as_order(m.database, invoice, letters_of(invoice));
  for (int n = occ_count_values(invoice, value::order); n; --n)
    if (standing.contains(text_in(invoice, text::line_number, n)))
      occ_put_value(given_up.get(), seed_order::value::source, n, 0);
  record_ptr without = order_without(m.database, address, given_up.get());
  return without ? std::move(without) : std::move(order);
}

record_ptr order_before(const invoice_block& m, record_ptr order) {
  return given_back(m, std::move(order), {});
}

// What a filed line has of it is there for the next, as soon as the line has left it.
record_ptr order_at_hand(const invoice_block& m, record_ptr order) {
  std::set<std::string> standing;
  for (int line = last_line(m); line; --line)
    if (m.at.source.link(line) == head_of(order.get())->address)
      standing.insert(m.own.line_number.text(line));
  return given_back(m, std::move(order), standing);
}

bool leaves_closed_orders(const filing& f, std::uint32_t letters) {
  const int db = f.notes.database;
  return has_closed_rest(db, stored_order(f).get(), as_order(db, f.record.get(), letters).get());
}

bool may_ship_again(const invoice_block& m) {
  const record_buffer* const invoice = m.working_record;
  const record_ptr now = as_order(m.database, invoice, letters_of(invoice) & ~invoice_flag::voided);
  return std::ranges::all_of(orders_served_since(m.database, now.get()), [](const std::string& order) {
    return delivers_too_much_again("Order " + order);
  });
}

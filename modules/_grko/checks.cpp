// What an order must be to be filed, and what the user is asked before.
#include "alerts/alerts.h"
#include "bookkit/company.h"
#include "firms.h"
#include "grkit/prices.h"
#include "grko.h"
#include "modules/seed_sales/orders.h"
#include "modules/seed_sales/seed_units.h"
#include "modules/seed_sales/sums.h"
#include "modules/selling/selling.h"
#include "screen/screen.h"
#include "storing.h"
#include "tables/name.h"
#include "tables/seed_customer.h"

namespace {

// The ship-to party comes first. The field is tested again for each party, so the customer's
// warehouse is used only where the ship-to party gave none, and one that is there already stays.
void fill_warehouse(const order_block& m) {
  for (const mlDMA party : {m.at.ship_to.link(), m.at.customer.link()})
    if (m.at.warehouse.empty())
      m.at.warehouse.put(text_in(customer_record(party).get(), seed_customer::text::warehouse));
}

// An order that comes to no more than before isn't asked about again.
bool within_credit(order_block& m) {
  // A limit of 0 means that there is none to keep.
  if (!m.credit_limit || is_firm("DRUMBAL")) return true;
  filing draft = draft_filing(m);
  complete_order(draft);
  const record_buffer* stored = m.working_record;
  const amount others = GetOpenSalesOrderBalance(m.at.customer.link(), m.doc_address),
               now = open_worth_of_lots(draft.record.get()), before = open_worth_of_lots(stored);
  m.balance = fixed_int(customer_record(m.at.customer.link()).get(), seed_customer::fixed::balance);
  const bool same_customer = occ_value(stored, seed_order::value::customer, 1) == m.at.customer.link();
  // With a limit of 10000, a balance of 6000 and 3000 in `others`, an order now worth 1500 comes
  // to 10500, which is over. If its stored version was worth 1500 or more for the same customer,
  // it passes all the same; if it was worth 1200, it goes on to the tests below.
  if (m.balance + others + now <= m.credit_limit || (same_customer && now <= before)) return true;
  // What was taken may have no lot, and then isn't in `now`.
  const amount all = in_home_currency(m, sum_of_lines(m));
  // Only for a new order. What it takes from open orders is in `others` already, so that comes off
  // before the whole order is added. With a limit of 8000, 2000 + 5000 - 3000 + 3000 = 7000
  // passes, though a `now` of 3000 gave 10000 above.
  if (!m.doc_address && m.balance + others - taken_from_open_orders(m, others) + all <= m.credit_limit)
    return true;
  // The supervisor is asked only after the user has said yes.
  return ask_yes_no(message::caution, "Sale will exceed customer's credit limit - file anyway") &&
         (!m.asks_supervisor_for_credit || ask_supervisor());
}
}

// Its line was filed for the same names. Their licence may have run out since.
static bool was_filed_so(const order_block& m, int line) {
  using value = seed_order::value;
  const record_buffer* const stored = m.doc_address ? m.working_record : nullptr;
  // The line is looked up by its own number, as its place on the order may have changed since. A
  // new order has no stored version: `was` is 0, and the answer is no.
  const int was = stored ? numbered_line_of(stored, std::atoi(m.own.line_number.text(line).c_str())) : 0;
  return was && occ_value(stored, value::variety, was) == m.at.item.link(line) &&
         occ_value(stored, value::end_user, was) == m.at.end_user.link(line) &&
         occ_value(stored, value::ship_to, 1) == m.at.ship_to.link() &&
         occ_value(stored, value::customer, 1) == m.at.customer.link();
}

bool check_order(document_block& b) {
  order_block& m = order_of(b);
  if (m.name_refused.where || !m.at.customer.link()) return refuse_filing("Name error", m.at.customer);
  if (!names_known({m.at.ship_to, m.at.salesman, m.at.end_user, labelled("BR")})) return false;
  if (!lines_accepted(m, m.account_refused, m.item_refused)) return false;
  if (m.at.number.empty()) return refuse_filing("Order number error", m.at.number);
  if (m.void_stamp) return refuse_filing("Can't alter voided document");
  if (const field wrong = wrong_date(m)) return refuse_filing("Date error", wrong);
  if (m.needs_order_number && m.at.customers_order.empty())
    return refuse_filing("Customer requires purchase order", m.at.customers_order);
  if (!tax_rate_fits(m.at.tax_rate) || !can_be_alive(m.at.pls_share) || !can_be_taken_off(m.at.discount))
    return false;
  const bool is_quotation = flags_from_text(m.own.status.text().c_str()) & status::quotation;
  if (!quantities_are_for_seed(m, is_quotation ? "quotation" : "order")) return false;
  // This writes into the order, so it comes before within_credit makes its draft from it.
  fill_warehouse(m);
  if (!within_credit(m) || !order_fits_allocations(m)) return refuse_filing(nullptr);
  for (int line = 1; line <= last_line(m); ++line) {
    // The order of the tests matters: may_still_buy is reached only for a line of this class whose
    // names differ from the filed ones.
    if (goods_of(m, line).has_class("ATH") && !was_filed_so(m, line) && !may_still_buy(m, line))
      return refuse_filing(nullptr, m.at.item, line);
    if (refuses_place(m, line)) return refuse_filing(nullptr, m.at.location, line);
  }
  return !ck_required() || refuse_filing(nullptr);
}

// Where a contract has too little of a variety, another one of its specie may do.
bool ask_about_order(document_block& b, deed d) {
  order_block& m = order_of(b);
  if (d == deed::file && !(takes_orders_of_others(m) && orders_are_as_noted(m) && may_leave_unpaid(m)))
    return false;
  *m.answers = {};
  m.typed_over.forget();
  // For any other deed than filing this becomes false without a question.
  m.remakes_pallets = d == deed::file && asks_for_pallets();
  if (d == deed::file) {
    filing draft = draft_filing(b);
    complete_order(draft);
    ask_about_sources(b.database, draft.old_record.get(), draft.record.get(), *m.answers,
                      shipped_before_corrected(draft));
  } else if (d == deed::unvoid) {
    // The stored record stays as it is: the voided flag is taken off a copy, and the two are
    // compared as the old and the new state.
    const record_ptr again(rctmp());
    rccpy(b.working_record, again.get());
    char codes[64];
    const std::uint32_t flags = flags_from_text(occ_text(again.get(), seed_order::text::status, 1));
    occ_put_text2(again.get(), seed_order::text::status, 1, flags_to_text(flags & ~status::voided, codes));
    ask_about_sources(b.database, b.working_record, again.get(), *m.answers);
  }
  return true;
}

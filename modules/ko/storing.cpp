// What an order must be to be filed, and what filing it does to its goods and to its quotation.
#include "bookkit/bookkit.h"
#include "ko.h"
#include "modules/document/open_orders.h"
#include "modules/document/order_lines.h"
#include "modules/document/typed.h"
#include "screen/screen.h"
#include "tables/ar.h"
#include "tables/ko.h"

// The invoices of the order are to the wrong customer, too.
static bool may_leave_invoices(const ko_block& m) {
  // The question comes only if the filed order had a customer, the screen now has another, and a
  // day of invoicing is on record.
  const record_buffer* before = m.working_record;
  const mlDMA customer = occ_value(before, ko::value::customer, 1);
  if (!customer || customer == m.at.customer.link() || !day_in(before, ko::fixed::last_invoiced)) return true;
  const std::string question = "This order has been invoiced to " + get::number_of(T_NAME, customer) +
                               ". Its invoices\xFE" + "need the new customer, too - file anyway";
  return ask_yes_no(message::caution, question.c_str()) || refuse_filing(nullptr, m.at.customer);
}

// As it is now: others sell to him, too.
static amount balance_of_customer(const ko_block& m) {
  // The warning in add_up_order goes by the balance held in the block, while this one is read from
  // the customer's record at filing.
  return fixed_int(customer_record(m.at.customer.link()).get(), ar::fixed::balance);
}

// The first test that fails ends the check, so their order decides which message the user sees.
// The question about invoices comes last, when no other test here can refuse the order.
bool check_order(document_block& b) {
  const ko_block& m = order_of(b);
  if (ck_required()) return refuse_filing(nullptr);
  // A one-time customer has a name but no number, so he needs no link. A number that was typed and
  // has no link is refused below.
  const bool is_one_time = m.at.customer.empty() && !m.at.one_time_name.empty();
  if (!is_one_time && (m.name_refused.where || !m.at.customer.link()))
    return refuse_filing("Name error", m.at.customer);
  if (!names_known({m.at.ship_to, m.at.salesman})) return false;
  if (!m.own.quotation.link() && !m.own.quotation.empty())  // a number that was refused
    return refuse_filing("Which quote of the customer is ordered?", m.own.quotation);
  if (!lines_accepted(m, m.account_refused, m.item_refused)) return false;
  if (m.at.number.empty()) return refuse_filing("Order number error", m.at.number);
  if (!m.own.ship_date.day()) return refuse_filing("Ship date error", m.own.ship_date);
  // Without a limit the balance is not read, and without an excess nothing is asked. With a limit
  // of 5,000 and a balance of 4,600, an order of 500 makes 5,100 and asks; one of 400 does not.
  if (m.credit_limit && balance_of_customer(m) + in_home_currency(m, m.at.total.number()) > m.credit_limit &&
      !ask_yes_no(message::caution, "?Customer exceeds credit limit - file anyway"))
    return refuse_filing(nullptr);
  if (m.needs_order_number && m.at.customers_order.empty())
    return refuse_filing("Customer requires a purchase order", m.at.customers_order);
  return may_leave_invoices(m);
}

// The flags are the user's, but for what the open quantities tell.
static std::uint32_t flags_of(const filing& f, const ko_block& m) {
  const record_buffer *order = f.record.get(), *before = f.old_record.get();
  // The quoted bit is cleared whatever the field says, so an order is not filed with it.
  std::uint32_t flags = flags_from_text(m.at.flags.in(f.screen.get()).text().c_str()) & ~ko::flags::quoted;
  if (text_in(order, ko::text::interval).starts_with('E')) flags |= ko::flags::repeated;
  return f.refiling() ? completed_or_reopened(sales_orders, order, before, flags) | ko::flags::refiled
                      : flags;
}

// Quotations ------------------------------------------------------------------------------------------------

static void accept_quotation(const filing& f, mlDMA address) {
  record_ptr quotation = lock_of(f.notes.database, T_ORDER, address);
  if (!quotation) return;
  if (!add_link(quotation.get(), ko::value::quotation, f.address)) return;  // reopened since, it stays open
  // A quotation that stays open is not marked completed, but it is still written below, for the
  // sake of its new link.
  if (!(fixed_int(quotation.get(), ko::fixed::flags) & ko::flags::stays_open))
    put_flags(quotation.get(), ko::fixed::flags, ko::flags::completed, true);
  rcwrtd(f.notes.database, quotation);
}

// Gives the quotation on the screen and the one in the working record, which differ once the user
// has changed it. Zeros are left out; if both are the same, it is listed twice.
std::vector<mlDMA> quotation_of(const document_block& b) {
  std::vector<mlDMA> linked;
  for (const mlDMA quotation :
       {order_of(b).own.quotation.link(), occ_value(b.working_record, ko::value::quotation, 1)})
    if (quotation) linked.push_back(quotation);
  return linked;
}

// What was typed on a line of the quotation was typed for this order, where that has it, too.
static void keep_marks_of_quotation(const filing& f, const ko_block& m, const record_buffer* quotation) {
  record_buffer* order = f.record.get();
  const open_lines offered(sales_orders, quotation);
  for (int line = 1, last = occ_count_values(order, ko::value::item); line <= last; ++line) {
    // A result of 0 means that no line of the quotation belongs to this one. The item is compared
    // too, since another may have been put on the line.
    const int from = offered.line_numbered(number_in(order, ko::text::quotation_line, line));
    if (!from || offered.goods[from].item != occ_value(order, ko::value::item, line)) continue;
    const std::string typed = text_in(quotation, ko::text::lines_typed, from);
    std::string own = text_in(order, ko::text::lines_typed, line);
    // A mark is taken over only if the order's line lacks it and its text still equals the
    // quotation's. If UP is marked there and the price is the same here, own gets that mark with
    // the screen's text, after a comma if it already holds one for DS.
    for (const auto& [column, label, text] : {std::tuple{m.at.description, "DS", ko::text::description},
                                              {m.at.price_code, "PC", ko::text::price_code},
                                              {m.at.price, "UP", ko::text::unit_price},
                                              {m.at.taxable, "TX", ko::text::taxable}})
      if (tells_typed(typed, label) && !tells_typed(own, label) &&
          text_in(order, text, line) == text_in(quotation, text, from))
        own += (own.empty() ? "" : ",") + marks_of(label, column.in(f.screen.get()).text(line));
    occ_put_text(order, ko::text::lines_typed, line, own.c_str());
  }
}

// The change ------------------------------------------------------------------------------------------------

bool store_sales_order(filing& f) {
  constexpr char any_number[] = "-1";
  const ko_block& m = order_of(f.notes);
  record_buffer* order = f.record.get();
  // The order must be stored first, since the later steps work on its record. Settling what is
  // open comes before flags_of, which goes by the open quantities, and the flags then decide
  // whether the order is listed as open.
  store_order(f, m);
  store_currency(f, figures_of(m), m.in_stored_currency, false);
  settle_open(sales_orders, order, f.old_record.get());
  if (text_in(order, ko::text::invoices_left).empty())
    occ_put_text(order, ko::text::invoices_left, 0, any_number);
  const std::uint32_t flags = flags_of(f, m);
  store_flags(f, flags);
  if (!(flags & ko::flags::completed)) list_as_open(sales_orders, order, true);
  if (const mlDMA quotation = occ_value(order, ko::value::quotation, 1)) {
    if (!f.refiling()) keep_marks_of_quotation(f, m, get::read(T_ORDER, quotation).get());
    accept_quotation(f, quotation);
  }
  return true;
}

// Takes back what store_sales_order did outside the order's own record: its place among the open
// orders and its tie to the quotation. If it is refiled with the same quotation on the screen,
// that tie is left alone.
bool unpost_order(filing& f, undo why) {
  list_as_open(sales_orders, f.old_record.get(), false);
  const mlDMA quotation = occ_value(f.old_record.get(), ko::value::quotation, 1);
  const bool stays =
      why == undo::refile && order_of(f.notes).own.quotation.in(f.screen.get()).link() == quotation;
  if (!stays) leave_quotation(f, quotation);
  return true;
}

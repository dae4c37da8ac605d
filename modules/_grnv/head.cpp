// The head of an invoice: its dates, the customer and the other names, and the flag letters.
#include <ranges>
#include "alerts/alerts.h"
#include "bookkit/company.h"
#include "get/boxes.h"
#include "grnv.h"
#include "levycalc/levycalc.h"
#include "modules/document/centres.h"
#include "modules/seed_sales/credited.h"
#include "modules/seed_sales/orders.h"
#include "modules/seed_sales/sums.h"
#include "modules/seed_sales/typed_head.h"
#include "modules/selling/credits.h"
#include "modules/selling/currency.h"
#include "modules/selling/selling.h"
#include "rightskit/rightskit.h"
#include "tables/defaults.h"
#include "tables/emp.h"
#include "tables/name.h"
#include "tables/seed_customer.h"
#include "tables/tj.h"
#include "tables/variety.h"

using customer_text = seed_customer::text;
using customer_value = seed_customer::value;

// Dates -----------------------------------------------------------------------------------------------------

static std::string due_by_terms(const invoice_block& m) {
  // One buffer serves both ways: the invoice's date goes in as text, cut to the 11 characters that
  // fit, and what stands there after the terms have been applied is returned.
  char day[12];
  due_date(&m.terms, text_copy_max(day, m.at.date.text().c_str(), sizeof day - 1));
  return day;
}

// It overwrites the due day without asking whether somebody typed it. Whoever must keep a typed
// one sees to that: `date_field` asks `is_typed` first, and `take_terms_of_order` puts it back
// afterwards.
void renew_due_day(const invoice_block& m) { m.own.due_date.put(due_by_terms(m)); }

void take_terms_of_order(invoice_block& m, const std::string& code) {
  // Taken before `take_terms`, which renews the due day; caught any later, the typed one would be
  // gone.
  const typed_cells his({m.own.due_date});
  take_terms(m, code);
  his.put();
}

// What was paid at once has cost what it did, with its tax.
static bool is_paid_at_once(const invoice_block& m) {
  // `doc_address` is 0 until the invoice is filed, so a new one gets false here whatever its terms
  // are, and goes on following prices and rates.
  return m.doc_address && m.terms.flags & terms_flag::paid_at_once;
}

// A filed invoice is taxed by its right date, too.
static bool keeps_filed_tax(const invoice_block& m) {
  // `follow_day` asks this when the new date is on the screen already. If rate and exemption are
  // what that day gives anyway, there is nothing to renew, and what was typed about the tax is
  // left alone.
  const tax_of_day before{m.places_rate, m.is_exempt};
  return m.doc_address &&
         (is_paid_at_once(m) ||
          before == sales_tax_on(m.at.date.day(), m.database, m.at.customer.link(), m.at.ship_to.link()));
}

void follow_day(invoice_block& m) {
  // Rates that differ by less than 10 in the last decimal count as the same. A difference of 9 is
  // what storing has rounded off; one of 10 or more means that somebody has typed another rate,
  // which then stays.
  constexpr amount stored_to = 10;  // records have a decimal less
  // `take_tax` below brings the new rate, so the old one is kept here for two comparisons: with
  // the rate on the screen, and with the one that comes.
  const amount before = m.places_rate;
  follow_rate(m);
  const bool has_new_prices = !is_paid_at_once(m) && follow_rate_of_orders(m);
  // Filed tax stays as it is. The totals are added up only if orders have brought other prices, so
  // that a mere change of date leaves the figures of the invoice untouched.
  if (keeps_filed_tax(m)) {
    if (has_new_prices) add_up_invoice(m);
    return;
  }
  if (std::abs(m.at.tax_rate.number() - before) < stored_to) {
    m.agreed_tax = {};
    m.tax_rate = 0;  // it is looked up
    take_tax(m, m.is_exempt);
    // A tax amount that was typed outlives the new day as long as the rate is the same; under
    // another rate it would no longer fit.
    if (std::abs(m.places_rate - before) >= stored_to) m.tax_typed = false;
  }
  add_up_invoice(m);
}

int date_field() {
  invoice_block& m = current_invoice();
  // Permission is asked only for an edit. Passing through unedited goes on, because an empty due
  // day is filled in even then.
  if (!m.screen || is_abandoned() || (was_edited() && !may_change(m))) return 0;
  if (m.own.due_date.is_current()) {
    if (!was_edited()) return 0;
    if (m.own.due_date.empty())
      renew_due_day(m);
    else
      show_alert(alert::plain, "Consider adjusting the sales terms to match the due date");
    return 0;
  }
  date_entered(m);
  // Editing the date moves a due day that came from the terms, but not a typed one. An empty due
  // day is filled on every pass, edited or not.
  if ((was_edited() && !is_typed(m.own.due_date)) || m.own.due_date.empty()) renew_due_day(m);
  if (was_edited()) follow_day(m);
  // For this firm the ship date is copied from the invoice date each time the field is left, so a
  // ship date that was typed before gives way.
  if (is_firm("R&Z")) m.at.ship_date.put(m.at.date.text());
  return 0;
}

// What the customer brings ----------------------------------------------------------------------------------

static void put_centres(const invoice_block& m, composite_account a) {
  a.account = a.job = 0;
  // Whoever comes first wins: a centre that is there already is never replaced. So callers put the
  // customer's before the salesman's, and must clear the old one if another is to follow.
  if (!a.centres[0] || m.own.centres.link()) return;
  m.own.centres.put(account_text(a));
  // The first and the last part of the account are left out. If `parts` were 6, a[1] to a[4] would
  // go behind links 0 to 3, while `clear_centres` empties 0 to 4.
  for (int n = 1; n < a.parts - 1; ++n) m.own.centres.behind(n - 1).put_link(a[n]);
}

// That his wages are booked to, where the company wants its department on his invoices.
static composite_account salesmans_account(const invoice_block& m) {
  // With the setting off the account is all zeros, which `put_centres` passes over. Otherwise the
  // way leads from the salesman's name to his employee record, and from there to the wage account.
  if (!setting_is_on("DEFAULTPCFROMSALESMAN", -1)) return {};
  const record_ptr salesman = get::read(T_NAME, m.at.salesman.link()),
                   employee = get::read(T_EMPLOYEE, occ_value(salesman.get(), name::value::employee, 1));
  return account_in(employee.get(), emp::value::wage_account);
}

static void clear_centres(const invoice_block& m) {
  if (is_typed(m.own.centres)) return;
  m.own.centres.put("");
  for (int n = 0; n < composite_account::parts - 1; ++n) m.own.centres.behind(n).put_link(0);
}

// The department of a customer who was named by mistake.
static void forget_centres(const invoice_block& m) {
  // Only a centre that the customer or the salesman would have brought is cleared, and only on a
  // new invoice. It has to run while `customers_account` is still that of the customer who leaves.
  const mlDMA centre = m.own.centres.link();
  if (!m.doc_address && centre &&
      (centre == m.customers_account.centres[0] || centre == salesmans_account(m).centres[0]))
    clear_centres(m);
}

// Comments that begin with "^", behind whatever other marks, are for his invoices.
column comments_for_invoices(const record_buffer* customer) {
  column marked;
  for (const std::string& comment : column(customer, customer_text::comments).texts) {
    // "~?^Keep dry" gives "Keep dry", since "^" is the first character that isn't another mark.
    // "Keep ^ dry" is passed over, and so is a comment that is empty or has nothing but other
    // marks.
    const std::size_t mark = comment.find_first_not_of("~?&|:>");
    if (mark != comment.npos && comment[mark] == '^')
      marked.put(marked.lines() + 1, comment.substr(mark + 1));
  }
  return marked;
}

void take_tax(invoice_block& m, bool was_exempt) {
  // The place's tax name is written first, and one from `tax_name_before` replaces it if there is
  // any. `was_exempt` has to be the state before the change: `enter_customer` hands in that of the
  // former customer, others the present one.
  const composite_account of_place = take_tax_rate(m, m.tax_name, sizeof m.tax_name - 1);
  if (const std::string name = tax_name_before(m); !name.empty())
    text_copy_max(m.tax_name, name.c_str(), sizeof m.tax_name - 1);
  if (!is_typed(m.own.tax_account))
    m.own.tax_account.put_account(tax_account_before(m, of_place.account ? of_place : m.tax_account));
  follow_exemption(m, was_exempt);
}

// Another customer or place: what the tax was is no longer right.
static void forget_tax(invoice_block& m) {
  // A rate of 0 makes the next `take_tax` look it up. This must come before that call, and does
  // not renew anything by itself.
  m.tax_rate = 0;
  m.tax_typed = false;
}

void ship_to(invoice_block& m, mlDMA place) {
  if (!place || place == m.at.ship_to.link()) return;
  // The agreements are noted under the old names; after `put_name` nobody could tell which of them
  // came from those names and have to go. The totals are left to the caller.
  const column agreed = agreements_by_names(m);
  put_name(m.at.ship_to, place);
  follow_names(m, agreed);
  forget_tax(m);
  take_tax(m, m.is_exempt);
}

void leave_place(invoice_block& m, mlDMA place) {
  if (!place || place != m.at.ship_to.link()) return;
  m.at.ship_to.clear();
  // First the customer's own places are offered again, then one that was typed before comes back
  // over them. The tax comes last, since it goes by the place that is left in the end.
  list_ship_tos(m, customer_record(m.at.customer.link()).get(), true);
  if (typed_into(m, m.at.ship_to)) take_back(m, m.at.ship_to);
  forget_tax(m);
  take_tax(m, m.is_exempt);
}

composite_account receivable_of(const invoice_block& m, const record_buffer* customer) {
  composite_account owed = account_in(customer, customer_value::account);
  // Each part is filled by itself, so the result can be a mixture: a customer with account 1210
  // but no centre, in a company with account 1200 and centre 3, gives 1210 with centre 3.
  for (int n = 0; n < owed.parts; ++n)
    if (!owed[n]) owed[n] = m.receivable_account[n];
  return owed;
}

void leave_ship_via(const invoice_block& m, const std::string& wrong) {
  // If the field says something else by now, it no longer comes from the wrong order and stays.
  // Otherwise what was typed comes first, then the customer's way, then the company's.
  if (m.at.ship_via.text() != wrong) return;
  if (typed_into(m, m.at.ship_via)) return take_back(m, m.at.ship_via);
  const record_ptr customer = customer_record(m.at.customer.link());
  const std::string via = text_in(customer.get(), customer_text::ship_via);
  m.at.ship_via.put(via.empty() ? company_text(m, defaults::settings::ship_via) : via);
}

// A stored invoice keeps what it says, unless it is for another customer now.
static void fill_head(invoice_block& m, const record_buffer* customer, bool is_another) {
  // Terms have a condition of their own: a filed invoice gets them only where it has none, even if
  // it goes to another customer. The names below change with the customer.
  if (!m.doc_address || m.at.terms.empty())
    take_terms(m,
               agreed_terms(keep_typed(m, m.at.terms) ? m.at.terms.text() : "", terms_code_of(m, customer)));
  if (!m.doc_address || is_another) {
    const mlDMA salesman = occ_value(customer, customer_value::salesman, 1);
    const std::string via = text_in(customer, customer_text::ship_via);
    // A customer without a salesman or a way of shipping doesn't empty those fields; what stood
    // there before remains.
    if (!keep_typed(m, m.at.salesman) && salesman) put_name(m.at.salesman, salesman);
    if (!keep_typed(m, m.at.ship_via) && !via.empty()) m.at.ship_via.put(via);
    forget_replaced_conditions(m);
    const std::string by = text_in(customer, customer_text::ordered_by);
    if (!by.empty() && !is_typed(m.at.ordered_by)) m.at.ordered_by.put(by);
    if (!is_typed(m.at.receivable_account)) m.at.receivable_account.put_account(receivable_of(m, customer));
  }
  put_centres(m, m.customers_account);
  // This reads the salesman from the screen, so it must follow the lines that put him there. It
  // has an effect only if the customer brought no centre.
  put_centres(m, salesmans_account(m));
  if (!m.at.comments.lines()) comments_for_invoices(customer).put_into(0, m.at.comments);
}

void put_customers_comments(const invoice_block& m, char mark) {
  if (m.at.comments.lines()) return;
  const record_ptr customer = customer_record(m.at.customer.link());
  if (!customer) return;
  column taken;
  // Here the mark has to be the very first character: with '^', "~^Keep dry" is not taken, though
  // `comments_for_invoices` would take it.
  for (const std::string& comment : column(customer.get(), customer_text::comments).texts)
    if (!mark || comment.starts_with(mark)) taken.put(taken.lines() + 1, mark ? comment.substr(1) : comment);
  if (taken.lines()) taken.put_into(0, m.at.comments);
}

void forget_customer(invoice_block& m) {
  // The usual cost accounts go through this mask. A `lines_of_invoice` must therefore be built
  // before this call, while the former customer's accounts can still be recognized.
  forget_conditions(m);
  *m.cost_mask = 0;
}

void show_customer(invoice_block& m, const record_buffer* customers_name, bool is_another) {
  const record_ptr customer = customer_record(customers_name);
  m.at.address.put(address_line(customers_name));
  if (m.opened_at_till) name_in_box(m.own, customers_name);
  take_conditions(m, customer.get());
  text_copy_max(m.cost_mask, occ_text(customer.get(), customer_text::cost_mask, 1), sizeof m.cost_mask - 1);
  list_ship_tos(m, customer.get(), is_another);
}

// The customer's field --------------------------------------------------------------------------------------

// Whoever isn't a customer, or may not charge, pays at once. False: the company sells nothing for cash.
static bool sell_for_cash(invoice_block& m, const char* otherwise) {
  m.credit_limit = m.balance = 0;
  if (m.allows_cash_sales) {
    // Terms that are cash terms already stay, so a code of that kind that somebody chose isn't
    // replaced by "CASH". Limit and balance are zero by now, also where the sale is refused.
    if (!(m.terms.flags & terms_flag::cash)) take_terms(m, "CASH");
    return true;
  }
  show_alert(alert::refusal, otherwise);
  refuse(m.name_refused, m.at.customer);
  return false;
}

void follow_names(invoice_block& m, const column& agreed_before) {
  // Only lines that have lost their agreement get new fees; on the others a fee stays as it is.
  for (const int line : drop_agreements(m, agreed_before)) renew_fees(m, line);
}

namespace {

// Accounts of a filed invoice show the centres of its head.
composite_account posted_centres(const invoice_block& m) {
  return m.doc_address ? centres_in(m.own.centres) : composite_account{};
}

// What another customer changes on the lines. Accounts that weren't the usual ones stay: on a copied invoice
// nothing tells who has typed them.
struct lines_of_invoice {
  explicit lines_of_invoice(invoice_block& invoice)
      : m(invoice), lines(m, posted_centres(m)), agreed(agreements_by_names(m)) {
    // The snapshot has to be made before the customer changes, and `follow` is called after. It
    // keeps line numbers, so no line may be inserted or removed in between.
    for (int line = last_line(m); line; --line) {
      if (is_usual(m.own.cost_account, cost_account_of, line)) at_usual_cost.push_back(line);
      if (is_usual(m.own.stock_account, stock_account_of, line)) in_usual_stock.push_back(line);
    }
  }
  void follow() const {
    // A filed invoice with 50.00 in cash and nothing on account counts as paid. With 30.00 in cash
    // and 20.00 on account it doesn't, and its lines follow the new customer.
    const bool is_paid = m.doc_address && m.own.cash.number() && !m.own.on_account.number();
    lines.follow(is_paid);  // what was paid at once has cost that
    for (const int line : at_usual_cost)
      m.own.cost_account.put_account(cost_account_of(m, goods_of(m, line)), line);
    for (const int line : in_usual_stock)
      m.own.stock_account.put_account(stock_account_of(m, goods_of(m, line)), line);
    follow_names(m, agreed);
  }

 private:
  template <class account_of_goods>
  bool is_usual(field account, const account_of_goods& usual, int line) const {
    return account.link(line) && !is_typed(account, line) &&
           is_posted_to(account.account(line), usual(m, goods_of(m, line)), posted_centres(m));
  }
  invoice_block& m;
  const lines_of_customer lines;
  const column agreed;
  std::vector<int> at_usual_cost, in_usual_stock;
};

}

static void drop_customer(invoice_block& m) {
  // Exemption and lines are noted first, since everything after this takes away what they are
  // judged by. The lines follow at the very end, when there is no customer left.
  const bool was_exempt = m.is_exempt;
  const lines_of_invoice lines(m);
  forget_customer(m);
  leave_ship_to(m);
  m.at.customer.clear();
  follow_exemption(m, was_exempt);  // a filed invoice says how he was taxed
  m.at.address.put("");
  lines.follow();
}

// Whoever sells at the place that the seed goes to has the invoice, too, unless somebody else was typed, or
// has sold it already on its order.
static void ship_to_chosen(invoice_block& m, mlDMA former) {
  const record_ptr place = take_place(m, former);
  const bool is_sold = m.at.salesman.link() && !orders_on(m).empty();
  if (const mlDMA salesman = salesman_of(place.get()); salesman && !is_sold && !is_typed(m.at.salesman)) {
    put_name(m.at.salesman, salesman);
    // Noting him as typed keeps him from being replaced by the customer's salesman the next time
    // that the head is filled.
    note_typed(m, m.at.salesman);
  }
  if (place && m.at.terms.empty()) take_terms(m, terms_code_of(m, place.get()));
  forget_tax(m);
  take_tax(m, m.is_exempt);
  add_up_invoice(m);
}

bool enter_customer(invoice_block& m, mlDMA address) {
  const record_ptr name = get::read(T_NAME, address), customer = customer_record(name.get());
  // The field still holds the former customer here. What he brought can be told apart only now, so
  // it is forgotten before the new one is put.
  if (m.at.customer.link() != address) {
    forget_centres(m);
    forget_what_he_brought(m);
  }
  if (customer && !is_welcome(m, customer.get())) {
    // A refused customer leaves the field empty; the one who stood there before doesn't come back.
    drop_customer(m);
    m.at.customer.go();
    return false;
  }
  if (m.shows_prepayments) FindPrepayReceipts(current_pws(), address);
  // These notes are taken before `put_customer`, which would make `is_another` false for
  // everybody. The typed terms are kept for filed invoices only; on a new one they remain empty
  // and the steps below pass them over.
  const bool is_another = m.at.customer.link() != address, was_exempt = m.is_exempt;
  const std::string typed_terms = m.doc_address ? m.at.terms.text() : "";
  const bool has_typed_terms = m.doc_address && is_typed(m.at.terms);
  const typed_cells his({m.own.due_date});
  const lines_of_invoice lines(m);
  forget_customer(m);
  put_customer(m, address);
  const bool place_stays = is_another && m.at.ship_to.link();
  show_customer(m, name.get(), is_another);
  if (is_another) forget_tax(m);
  if (customer) fill_head(m, customer.get(), is_another);
  // This has to wait for the new cost mask from `show_customer` and for the new customer's
  // accounts, because the usual accounts are worked out from them.
  if (is_another) lines.follow();
  // A filed invoice was given to somebody else on the screen and now returns to the customer it is
  // stored for. It shows again what was stored, instead of taking his present defaults or the
  // terms of orders.
  const bool comes_back = m.doc_address && address == occ_value(m.stored_tj, tj::value::name, 1);
  if (is_another && comes_back) {
    show_stored(m, {m.at.ship_to, m.at.salesman, m.at.ship_via});
    const std::string terms = has_typed_terms ? typed_terms : stored_terms(m);
    if (!terms.empty() && !is_emptied(m.at.terms)) take_terms(m, terms);
  }
  take_tax(m, was_exempt);
  if (place_stays) ship_to_chosen(m, 0);
  if (is_another && !(m.terms.flags & terms_flag::paid_at_once)) his.put();
  if ((is_another || !m.doc_address) && !comes_back) {  // he has brought his own
    follow_orders(m);
    if (!typed_terms.empty() && typed_terms != m.at.terms.text()) take_terms_of_order(m, typed_terms);
  }
  const bool may_charge = customer && tell_notes(customer.get()),
             pays_at_once = customer && m.terms.flags & terms_flag::paid_at_once,
             is_cash_sale = !m.doc_address && m.terms.flags & terms_flag::cash;
  // A new invoice with cash terms goes through `sell_for_cash` even if the customer may charge, so
  // a company without cash sales refuses it. A filed one passes if he may charge or its terms are
  // paid at once.
  const bool accepted =
      (!is_cash_sale && (may_charge || pays_at_once)) ||
      sell_for_cash(m, customer ? "Sales to CASH customers not allowed" : "Name must be a customer");
  add_up_invoice(m);
  // It needs the new total, tax included, and so comes after adding up.
  if (is_another && !comes_back) owe_beyond_paid(m);
  for (const int line : is_another ? lines_to_allocate(m) : std::vector<int>())
    tell_invoice_allocation(m, line);
  return accepted;
}

// Whoever has no record owes nothing: he pays at once, with the tax of the company's own place.
static void sell_to_nobody(invoice_block& m) {
  // Both calls look at the customer who is still in the field, so they come before `drop_customer`
  // clears it. Where the company has no cash sales, the terms stay and nothing is refused here.
  forget_centres(m);
  forget_what_he_brought(m);
  drop_customer(m);
  forget_tax(m);
  take_tax(m, m.is_exempt);
  if (m.allows_cash_sales) take_terms(m, "CASH");
  add_up_invoice(m);
}

static void customer_left(invoice_block& m) {
  repeat_last_customer();
  const bool listed = star_typed();
  // Leaving the field unedited does nothing, unless a name was refused there: that one is looked
  // up again, so nobody gets past it by simply going on.
  if (!was_edited() && !listed && !m.name_refused.where) return;
  if (m.at.customer.empty() && !listed) {
    sell_to_nobody(m);
    if (moves_on()) m.own.one_time_name.go();
    return;
  }
  const mlDMA found = getnam(look_up::empty_ok, name_kind::customer);
  if (!found && listed) return take_star_back(m);
  if (!found) return refuse(m.name_refused, m.at.customer);
  current_pws()->lower(flag::jump);
  enter_customer(m, found);
}

// The other names -------------------------------------------------------------------------------------------

int name_field() {
  invoice_block& m = current_invoice();
  // Prompt and line are kept from the start, and the steps after `take_other_name` go by them,
  // wherever the cursor is then.
  const field chosen{current_pws()->curprompt};
  const int line = current_pws()->curline;
  if (!m.screen) return 0;
  if (is_abandoned()) {
    if (m.at.customer.is_current()) note_abandoned(m.name_refused);
    return 0;
  }
  if (!may_change(m)) return 0;
  const weeds_by_state weeds(m);
  if (m.at.customer.is_current()) {
    customer_left(m);
    return 0;
  }
  if (m.own.one_time_name.is_current()) {
    if (was_edited() && m.at.customer.empty()) sell_to_nobody(m);
    return 0;
  }
  const column agreed = agreements_by_names(m);
  // Place and centre are read before the new name is taken. Afterwards the salesman's account
  // would already be that of the new one, and his predecessor's centre would look like somebody
  // else's.
  const mlDMA former = m.at.ship_to.link(), salesmans_centre = salesmans_account(m).centres[0];
  if (!take_other_name(m)) return 0;
  follow_names(m, agreed);
  if (chosen == m.at.ship_to) ship_to_chosen(m, former);
  if (chosen == m.at.salesman) {
    // The centre came from the former salesman, so it goes. The customer's has the first chance to
    // take its place, and the new salesman's the second.
    if (!m.doc_address && salesmans_centre && salesmans_centre == m.own.centres.link()) {
      clear_centres(m);
      put_centres(m, m.customers_account);
    }
    put_centres(m, salesmans_account(m));
  }
  if (chosen == m.at.end_user) renew_agreement(m, line);
  return 0;
}

// The addresses of both sides, for forms that print them from the invoice.
static void fill_block(field block, const record_buffer* who) {
  // A block that has lines already is left alone. The lead goes before a part only if something
  // precedes it: "Ames", "IA" and "50010" give "Ames, IA 50010", and without the city "IA 50010".
  if (!who || block.lines()) return;
  std::string place = text_in(who, name::text::city);
  for (const auto& [part, lead] : {std::pair{text_in(who, name::text::state), ", "},
                                   {get::postal_code_of(who), " "},
                                   {text_in(who, name::text::country), ", "}})
    if (!part.empty()) place += (place.empty() ? "" : lead) + part;
  int line = 0;
  for (const std::string& part : {text_in(who, name::text::name), text_in(who, name::text::address), place})
    if (!part.empty()) block.put(part, ++line);
}

int fill_name_blocks() {
  const invoice_block& m = current_invoice();
  if (!m.screen) return 0;
  fill_block(m.own.customers_block, get::read(T_NAME, m.at.customer.link()).get());
  const std::string own_name = company_text(m, defaults::settings::own_name);
  fill_block(m.own.own_block, get::read(T_NAME, get::find_exact(T_NAME, name::index::code, own_name)).get());
  return 0;
}

// Flags -----------------------------------------------------------------------------------------------------

std::uint32_t typed_letters(const invoice_block& m, record_handle screen) {
  return flags_from_text(text_in(screen, m.own.flags).c_str());
}

int flag_field() {
  invoice_block& m = current_invoice();
  const int line = current_pws()->curline;
  if (!m.screen || is_abandoned() || !was_edited() || !may_change(m)) return 0;
  if (m.at.combined.is_current()) {
    if (line == 1 && list_shares_item(m.at.combined.text().c_str(), "+")) {
      show_alert(alert::error, "Can't use combine symbol on line 1");
      m.at.combined.put("");
      m.at.combined.go();
    }
    if (!m.at.amount.empty(line)) renew_line(m, line);
    add_up_invoice(m);
    return 0;
  }
  constexpr std::pair<std::uint32_t, const char*> made_elsewhere[] = {
      {invoice_flag::voided, "You must use F8 to void a document"},
      {invoice_flag::credit_memo, "You must use Invc to CR field to make credit invoice"}};
  // Only letters that the record doesn't have yet are refused. With 0x1 typed and 0 stored, the
  // test gives 0x1 and the letter is taken out; with 0x1 stored it gives 0, and a voided invoice
  // keeps its letter.
  const auto stored = static_cast<std::uint32_t>(fixed_int(m.working_record, seed_invoice::fixed::flags));
  std::uint32_t letters = typed_letters(m);
  for (const auto& [bit, why] : made_elsewhere)
    if (letters & ~stored & bit) {
      show_alert(alert::refusal, why);
      letters &= ~bit;
    }
  char text[64];
  m.own.flags.put(flags_to_text(letters, text));
  m.at_till = m.opened_at_till || letters & invoice_flag::at_till;
  add_up_invoice(m);
  return 0;
}

charged_lines lines_as_charged(const invoice_block& m) {
  charged_lines lines;
  // Without a credited invoice the loop starts at 0 and the map stays empty. So the link must
  // still be there when this is called.
  for (int line = m.at.credited.link() ? last_line(m) : 0; line; --line)
    if (const sold_for charged = was_charged(m, line, m.at.shipped, m.at.shipped.text(line)))
      lines[line] = charged;
  return lines;
}

// Seed that costs what the list says, too, if it was typed before. `of_former`: what another invoice has
// charged, which was named by mistake.
static void take_back_for_what_was_charged(invoice_block& m, const charged_lines& of_former) {
  // The mixes are noted before any price is cleared, as their parts make up their price, and
  // settled once all parts have theirs again.
  const std::vector<int> mixes = mixes_at_parts(m);  // by their parts as they are, with their discounts
  std::vector<int> lines = lines_at_list(m);
  // Of the lines at list price only those with a negative quantity are seed that comes back. Lines
  // that the former invoice had priced are added below, whatever their quantity.
  std::erase_if(lines, [&](int line) { return m.at.shipped.quantity(line) >= 0; });
  for (const auto& [line, charged] : of_former) {
    if (!std::ranges::count(lines, line)) lines.push_back(line);
    // Only a discount equal to the one charged there is taken to come from that invoice; another
    // one stays.
    if (m.at.discount.number(line) == charged.discount) m.at.discount.put("", line);
  }
  std::ranges::sort(lines);
  std::vector<amount> before;
  for (const int line : lines) {
    // `before` runs parallel to `lines`, which is sorted by now and must not change until the next
    // loop is done. Each price is kept with all its decimals, for seed that no list has.
    before.push_back(exact_price(m, line));
    clear_money(m, m.at.price, line);
  }
  follow_list(m, lines);
  for (std::size_t n = 0; n < lines.size(); ++n) {
    if (m.at.price.empty(lines[n])) put_exact_price(m, before[n], lines[n]);  // no list has one
    renew_line(m, lines[n]);
  }
  settle_mixes(m, mixes);
  // From the bottom up, so that the numbers still to come hold good if discounts are dropped or
  // added below a line.
  for (const int line : std::views::reverse(lines)) {
    if (of_former.contains(line)) {
      drop_discounts(m, line);
      if (!charged_before(m, line)) take_customers_discount(m, line);
      renew_fees(m, line);
    }
    take_discounts_back(m, line);
  }
  for (int line = 1; line <= last_line(m); ++line) {
    note_credited_line(m, line);
    take_fee_back(m, line);
  }
  add_up_invoice(m);
}

// But for discounts, which belong to a line of seed.
usual_lines lines_as_usual(const invoice_block& m) {
  usual_lines usual;
  for (int line = last_line(m); line; --line) {
    if (!m.at.item.link(line) && !m.at.group.empty(line)) continue;
    const field mark = m.at.taxable, account = m.at.account;
    // The mark is compared with what is usual now, and `keep_as_usual` works it out anew later. In
    // between the credited invoice may change, but the line numbers must not.
    if (!mark.empty(line) && mark.text(line) == usual_tax_mark(m, line)) usual.taxed.push_back(line);
    if (account.link(line) && !is_typed(account, line) &&
        is_posted_to(account.account(line), usual_account(m, line, m.customers_account), posted_centres(m)))
      usual.posted.push_back(line);
  }
  return usual;
}

void keep_as_usual(const invoice_block& m, const usual_lines& usual) {
  for (const int line : usual.taxed) m.at.taxable.put(usual_tax_mark(m, line), line);
  for (const int line : usual.posted)
    m.at.account.put_account(usual_account(m, line, m.customers_account), line);
}

static composite_account usual_department(const invoice_block& m) {
  composite_account a{0, {get::global.default_centre}};
  // The default centre comes first, then the customer's, then the salesman's. Only the centre is
  // wanted, so account and job are cleared.
  if (!a.centres[0]) a = m.customers_account;
  if (!a.centres[0]) a = salesmans_account(m);
  a.account = a.job = 0;
  return a;
}

// What comes back goes to the department that has sold it, unless another one was typed.
static void follow_department(const invoice_block& m, const record_buffer* credited) {
  if (is_typed(m.own.centres)) return;
  composite_account to = centres_in(credited, seed_invoice::value::centres);
  if (!to.centres[0]) to = usual_department(m);
  // On a filed invoice the accounts show the head's centres and are handed over to change with it;
  // a new one hands over none.
  change_centres(m.own.centres, to, m.doc_address ? posted_accounts(m) : std::vector<posting_field>());
}

// Whoever has sold what comes back loses that again, and it is taken off the account that owes it.
// `credited`: null where none is any more.
static void follow_seller(const invoice_block& m, const record_buffer* credited) {
  const record_ptr customer = customer_record(m.at.customer.link());
  if (!is_typed(m.at.salesman))
    put_name(m.at.salesman,
             credited ? occ_value(credited, seed_invoice::value::salesman, 1) : salesman_of(customer.get()));
  if (!is_typed(m.at.receivable_account))
    m.at.receivable_account.put_account(
        account_of_sale(credited, seed_invoice::text::account_posting, receivable_of(m, customer.get())));
}

// A memo to nobody yet is for whoever had the invoice. False: he can't be.
static bool takes_customer_of(invoice_block& m, const record_buffer* credited, const record_buffer* wrong) {
  const mlDMA owner = credited ? customer_of(credited) : 0, customer = m.at.customer.link();
  const bool is_open =
      customer ? goes_with_wrong(m, m.at.customer, customer_of(wrong)) : m.own.one_time_name.empty();
  // True also means that there was nothing to do: no owner, the same one, or a customer who isn't
  // to be replaced. That last case is reported at the end of `credited_field`.
  return !owner || owner == customer || !is_open || enter_customer(m, owner);
}

// The invoice that is credited. It takes back what it has charged: this one becomes a memo.
int credited_field() {
  invoice_block& m = current_invoice();
  if (!m.screen || is_abandoned() || !was_edited() || !may_change(m)) return 0;
  const std::string typed = get::trimmed(m.at.credited.text());
  const mlDMA address =
      typed.empty() ? 0 : get::find_exact(T_SEED_INVOICE, seed_invoice::index::number, typed);
  const record_ptr credited = read_of(m.database, T_SEED_INVOICE, address);
  const record_ptr former = read_of(m.database, T_SEED_INVOICE, m.at.credited.link());
  if (!takes_customer_of(m, credited.get(), former.get())) return 0;
  // Asked only now, because the step before may have entered the owner as the customer.
  const bool is_his = credited && customer_of(credited.get()) == m.at.customer.link();
  change_currency_of_invoice(m, [&] {
    take_currency(m, text_in(former.get(), seed_invoice::text::currency),
                  text_in(is_his ? credited.get() : nullptr, seed_invoice::text::currency));
  });
  // What was charged, the rate and the usual lines are all judged by the former credited invoice.
  // They must be noted before its link is set to 0 below.
  const charged_lines of_former = lines_as_charged(m);
  const bool has_usual_rate = std::abs(m.at.tax_rate.number() - usual_tax_rate(m)) < per_stored_rate;
  const usual_lines as_usual = lines_as_usual(m);
  m.at.credited.put_link(0);
  for (int line = m.at.credited_lines.lines(); line; --line) m.at.credited_lines.put("", line);
  const std::uint32_t letters = typed_letters(m);
  char text[64];
  if (is_his) {
    // A debit memo stays one: 0x100 is within the memo bits 0x120, so no credit letter is added.
    if (!(letters & invoice_flag::memo))
      m.own.flags.put(flags_to_text(letters | invoice_flag::credit_memo, text));
    m.at.credited.put_link(address);
    m.credited = state_of_credited(m, m.at.credited, seed_invoice::value::centres);
  } else if (typed.empty() && !is_memo(m.working_record)) {
    // The letter goes only if the number was emptied and the record isn't stored as a memo. A
    // number that wasn't found leaves it.
    m.own.flags.put(flags_to_text(letters & ~invoice_flag::credit_memo, text));
  }
  if (is_his || former) follow_seller(m, is_his ? credited.get() : nullptr);
  follow_department(m, is_his ? credited.get() : nullptr);
  if (has_usual_rate) {
    m.tax_rate = 0;
    take_tax(m, m.is_exempt);
  }
  keep_as_usual(m, as_usual);
  for (int line = m.at.item.lines(); line; --line) take_vat_back(m, line);
  // Prices are gone through when there is an invoice to credit or a former one had set some.
  // Otherwise the totals are enough.
  if (is_his || !of_former.empty())
    take_back_for_what_was_charged(m, of_former);
  else
    add_up_invoice(m);
  if (is_his || typed.empty()) return 0;
  return credited ? show_alert(alert::plain, "Invoice doesn't belong to customer")
                  : show_alert(alert::refusal, "Invoice not found");
}

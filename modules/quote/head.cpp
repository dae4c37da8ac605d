// Whom a quotation is for.
#include "levycalc/levycalc.h"
#include "modules/document/typed.h"
#include "modules/selling/accounts.h"
#include "quote.h"
#include "screen/screen.h"
#include "tables/ar.h"
#include "tables/defaults.h"
#include "tables/ko.h"
#include "tables/name.h"

// A quotation goes by the first character of a price code.
void forget_customer(quote_block& m) {
  forget_conditions(m);
  // Writing a zero at index 1 ends the text after its first character, which stays as
  // forget_conditions left it.
  m.default_price_code[1] = 0;
  m.default_taxable = 'Y';
  m.tax_rate = m.default_tax_rate;
  // With the refusal gone, name_field no longer takes up an unedited name again, and
  // check_quotation asks only for a link.
  m.name_refused = {};
}

// His exemption may have ended by then.
static void take_exemption(quote_block& m) {
  const tax_of_day tax = sales_tax_on(m.at.date.day(), m.database, m.at.customer.link(), m.at.ship_to.link());
  m.default_taxable = tax.is_exempt ? 'N' : 'Y';
}

// The price code is cut after take_conditions, so that one character remains whatever length that
// call leaves. The exemption comes last and sets default_taxable for the day and the ship-to that
// are on the screen.
static void take_customer(quote_block& m, const record_buffer* customers_name,
                          const record_buffer* customer) {
  m.at.address.put(address_line(customers_name));
  take_conditions(m, customer);
  m.default_price_code[1] = 0;
  m.tax_rate = quoted_rate(customer, m.default_tax_rate);
  take_exemption(m);
}

void show_customer(quote_block& m, const record_buffer* customers_name) {
  take_customer(m, customers_name, customer_record(customers_name).get());
  // A phone number that is already there stays, so showing a filed quotation doesn't replace its
  // own number with the customer's present one.
  if (m.own.phone.empty()) m.own.phone.put(text_in(customers_name, name::text::phones));
}

static void enter_customer(quote_block& m, mlDMA address) {
  const record_ptr customers_name = get::read(T_NAME, address),
                   customer = customer_record(customers_name.get());
  // What the quotation had before is gathered here, because forget_customer sets default_taxable
  // to Y and put_customer changes the link. follow_exemption, renew_prices, renew_accounts and
  // tell_new_terms need the old state further down.
  const char taxable_before = m.default_taxable;
  const head his = head_for(m, occ_value(m.working_record, ko::value::customer, 1), address);
  const std::string terms = typed_terms(m);
  const std::vector<int> listed = his == head::stays ? std::vector<int>() : filed_at_list(m);
  const std::vector<typed_account> typed = typed_accounts(m, m.at.customer.link());
  if (his != head::stays && !is_typed(m.own.phone))
    m.own.phone.put(text_in(customers_name.get(), name::text::phones));
  if (!customer) empty_order_head(m);
  forget_customer(m);
  // Without a customer record the link goes to 0 and the name is kept in name_refused. name_field
  // then tries it again even if it wasn't edited, and check_quotation refuses to file while there
  // is no one-time name either. Prices, accounts and totals are still renewed, since they rested
  // on the customer before.
  if (!customer) {
    follow_exemption(m, taxable_before);
    m.name_refused = {m.at.customer, 1};
    m.at.customer.put_link(0);
    m.at.address.put("");
    renew_prices(m, listed);
    renew_accounts(m, typed);
    return add_up_quotation(m);
  }
  put_customer(m, address);
  take_customer(m, customers_name.get(), customer.get());
  renew_prices(m, listed);
  if (his != head::stays) renew_accounts(m, typed);
  follow_exemption(m, taxable_before);
  if (his == head::is_back) show_head_again(m, customer.get());
  if (his == head::is_new) {
    fill_order_head(m, customer.get());
    m.at.receivable_account.put_account(company_account(m, defaults::accounts::receivable));
  }
  add_up_quotation(m);
  tell_new_terms(m, terms);
}

int name_field() {
  quote_block& m = quotation_block();
  const bool in_name = m.at.customer.is_current(), listed = star_typed();
  if (is_abandoned()) {
    if (in_name) note_abandoned(m.name_refused);
    return 0;
  }
  const bool was_refused = in_name && m.name_refused.where;
  // A refused name counts as if it had just been typed, so leaving the field once more looks it up
  // again.
  if ((!was_edited() && !listed && !was_refused) || !may_change(m)) return 0;
  const field chosen{current_pws()->curprompt};
  const mlDMA found =
      getnam(look_up::empty_ok | (in_name ? 2 : 0), in_name ? name_kind::customer : name_kind::any);
  // A star that led to no choice is taken back, and the name that was there stays in force.
  if (listed && !found) {
    take_star_back(m);
    return 0;
  }
  current_pws()->lower(flag::jump);
  if (in_name)
    enter_customer(m, found);
  else
    chosen.put_link(found);
  return 0;
}

int date_field() {
  quote_block& m = quotation_block();
  date_entered(m);
  if (!was_edited()) return 0;
  // An exemption depends on the day. The old value is read first so that follow_exemption can tell
  // whether the new date has changed anything, and the totals come last, after the prices of that
  // day.
  const char taxable_before = m.default_taxable;
  if (m.at.customer.link()) take_exemption(m);
  follow_exemption(m, taxable_before);
  follow_list_of_day(m);
  add_up_quotation(m);
  return 0;
}

// Only orders have one, so that is where they open.
int customers_number() {
  quote_block& m = quotation_block();
  customers_numbers of = orders_by_customers_number;
  // The order's address is put into handover before the screen opens, since the call itself
  // carries no address.
  of.open = [](sale_block& b, mlDMA order) {
    b.at.customers_order.put("");
    current_pws()->handover = order;
    screen(opened::by_name, 1, 0, "KO");
  };
  customers_order_field(m, of);
  return 0;
}

// The customer's field, and what an invoice takes from him: terms, tax, salesman, ship-to, prices, accounts.
#include <utility>

#include "levycalc/levycalc.h"
#include "life.h"
#include "lines.h"
#include "modules/document/typed.h"
#include "modules/selling/accounts.h"
#include "modules/selling/orders.h"
#include "rightskit/rightskit.h"
#include "screen/screen.h"
#include "tables/ar.h"
#include "tables/defaults.h"
#include "tables/ko.h"
#include "tables/name.h"
#include "tables/nv.h"
#include "tables/tj.h"
#include "till.h"

namespace {

constexpr char cash_code[] = "CASH";
constexpr int payment_page = 3;

// Tax -------------------------------------------------------------------------------------------------------

struct taxation {
  explicit taxation(const nv_block& m) : rate(m.tax_rate), taxable(m.default_taxable) {}
  bool operator==(const taxation&) const = default;
  amount rate;
  char taxable;
};

// A typed tax stays as long as the lines are taxed as before.
void total_again(nv_block& m, const taxation& former, bool has_new_prices = false) {
  const taxation now(m);
  if (!last_line(m)) return;
  follow_exemption(m, former.taxable);
  if (m.at_till) return enter_tender(m);
  const bool same = now == former && !has_new_prices;
  calculate_totals(m, same ? totals::tax_as_it_stands : totals::tax_from_rate);
}

// What he brings --------------------------------------------------------------------------------------------

// The account that a line of the stored invoice's journal record has.
void show_posted_account(const nv_block& m, field account, int posting_field) {
  const composite_account a = posted_account(m.stored_tj, posting_in(m.working_record, posting_field));
  if (a.account && !is_typed(account) && !is_emptied(account)) account.put_account(a);
}

// Somebody has typed 0 for the stored invoice, or its place had no tax then. Older ones may lack the rate
// where no line was taxed.
void keep_typed_zero(nv_block& m, const record_buffer* invoice) {
  const column taxable(invoice, nv::text::taxable);
  const bool tells_rate =
      std::ranges::count(taxable.texts, "Y") || !text_in(invoice, nv::text::arrived).empty();
  if (stored_tax_rate(invoice) || !tells_rate) return;
  m.at.tax_rate.put_number(m.tax_rate = 0);
}

// The stored invoice had a wrong date, and on the right one its place has another rate, or the customer's
// exemption has ended. A rate that wasn't the place's was typed, and stays.
bool has_another_days_tax(const nv_block& m) {
  constexpr amount stored_to = 10;  // records have a decimal less
  const auto tax_on = [&m](std::uint16_t day) {
    return sales_tax_on(day, m.database, m.at.customer.link(), m.at.ship_to.link());
  };
  const tax_of_day stored = tax_on(day_in(m.stored_tj, tj::fixed::date));
  return std::abs(stored.rate - stored_tax_rate(m.working_record)) < stored_to &&
         stored != tax_on(m.at.date.day());
}

// A memo is taxed as the invoice that it names.
bool is_taxed_as_stored(const nv_block& m) {
  return m.doc_address && !has_another_days_tax(m) &&
         m.at.customer.link() == occ_value(m.stored_tj, tj::value::name, 1) &&
         m.at.ship_to.link() == occ_value(m.working_record, nv::value::ship_to, 1) &&
         (!has_memo_terms(m) || m.own.credited.link() == occ_value(m.working_record, nv::value::credited, 1));
}

// At the till he gets the better of his own discount and that of his terms for cash.
amount till_discount(const nv_block& m, const record_buffer* customer) {
  constexpr amount units_in_percent = 100;  // that field has 2 decimals of a percent
  const amount for_cash = m.terms.flags & terms_flag::cash ? m.terms.discount : 0;
  return std::max(for_cash, number_in(customer, ar::text::discount)) / units_in_percent;
}

// His discount is in the prices, but for the till: there it comes off the lines, as one does that is typed.
void take_his_conditions(nv_block& m, const record_buffer* customer) {
  take_conditions(m, customer);
  if (is_sold_at_till(m)) m.name_rate = 0;
}

// `costs_the_same`: what was paid for it. True: the lines come to something else.
bool fill_till_discount(nv_block& m, const record_buffer* customer, bool costs_the_same) {
  m.customers_discount = till_discount(m, customer);
  if (has_own_discount(m)) return false;
  m.own.discount.put_amount(m.customers_discount);
  if (!costs_the_same) return charge_lines(m);
  tell_amounts_as_they_stand(m);
  return false;
}

// Holds -----------------------------------------------------------------------------------------------------

bool passes_hold(const nv_block& m) {
  constexpr int attempts = 2;
  if (!supervisor_password_set(m.database))
    return ask_yes_no(message::important | message::caution,
                      "This customer has a hold on all activity!\xFE"
                      "Are you authorized to proceed");
  for (int attempt = 0; attempt < attempts; ++attempt) {
    char typed[100] = "";
    ask_text(message::masked,
             "This customer has a hold on all activity!\xFE"
             "Enter supervisor password to proceed: ",
             0, 0, typed, "", sizeof typed - 1);
    const bool answered = *typed, right = check_supervisor_password(m.database, typed);
    explicit_bzero(typed, sizeof typed);
    if (right || !answered) return right;
    show_notice(" \xFE    Incorrect Password    \xFE ", 0, 0, 1);
  }
  return false;
}

bool till_is_authorized() {
  return ask_yes_no(message::important | message::caution,
                    "?Authorization must be obtained to process this sale.\xFE"
                    "Have you received authorization?");
}

// The fields ------------------------------------------------------------------------------------------------

// Whoever has no account, or may not use it, pays at once.
void sell_for_cash(nv_block& m, const std::string& typed) {
  take_terms(m, agreed_terms(typed, cash_code));
  m.credit_limit = 0;
  m.cash_terms_forced = cash_terms::forced;
}

void take_customers_terms(nv_block& m, const record_buffer* customer, const std::string& typed) {
  if (fixed_int(customer, ar::fixed::status) & ar::status::no_charges) {
    show_alert(message::important | alert::refusal,
               "Customer may not charge on account.\nThis will be a CASH sale.");
    return sell_for_cash(m, typed);
  }
  const std::string his = terms_code_of(m, customer);
  terms_block own{};
  terms_text(terms_mode::read, his.c_str(), &own, nullptr, 0);
  take_terms(m, agreed_terms(typed, his));
  if (!(own.flags & terms_flag::cash)) return;
  m.credit_limit = 0;
  if (!m.doc_address) m.cash_terms_forced = cash_terms::of_customer;
}

// He is put right again: the invoice is paid as it was, whatever his own terms are, or as the clerk has
// typed.
void take_stored_terms(nv_block& m, const record_buffer* customer, const std::string& typed) {
  const bool may_charge = !(fixed_int(customer, ar::fixed::status) & ar::status::no_charges);
  const std::string untyped = is_emptied(m.at.terms) ? usual_terms(m) : stored_terms(m);
  take_terms(m, typed.empty() || !may_charge ? untyped : typed);
  show_posted_account(m, m.own.cash_account, nv::text::cash_posting);
  if (!may_charge) m.cash_terms_forced = cash_terms::forced;
}

// The one name that all sales without a customer share. It is made when it is first needed.
mlDMA cash_name(const nv_block& m) {
  if (const mlDMA found = get::find_exact(T_NAME, name::index::code, cash_code)) return found;
  record_ptr r(rcalc(m.database, get::table_number(T_NAME)));
  if (!r) return 0;
  occ_put_text(r.get(), name::text::code, 1, cash_code);
  occ_put_text(r.get(), name::text::name, 1, "CASH SALE");
  occ_put_text(r.get(), name::text::search_names, 1, cash_code);
  show_message(message::error, "Adding a CASH SALE name record...", 0, 0, "", "");
  return rcwrtd(m.database, r);
}

// Beside a one-time name the invoice can still be filed, as a cash sale.
void refuse_customer(nv_block& m) {
  const std::string typed = m.at.customer.text();
  if (m.at.one_time_name.empty())
    refuse(m.name_refused, m.at.customer);
  else
    enter_customer(m, 0);
  m.at.customer.put_linked(typed, 0);
  m.at.address.put("");
  m.at.customer.go();
}

void customer_left(nv_block& m) {
  PWS* task = current_pws();
  const sale_fields& at = m.at;
  if (*task->edit_text || task->reqevent == field_event::exit_char) {
    const bool listed = star_typed();
    if (at.customer.link() && !was_edited() && !listed && !m.name_refused.where) return;
    const mlDMA found =
        getnam(look_up::empty_ok | 2 | (m.at_till ? look_up::no_box : 0), name_kind::customer);
    if (!get::read(T_NAME, found)) return listed ? take_star_back(m) : refuse_customer(m);
    task->lower(flag::jump);

    enter_customer(m, found);
  } else if (m.at_till || screen_page(0) == payment_page) {
    enter_cash_sale(m);
  } else {
    if (was_edited() || moves_on()) enter_customer(m, 0);
    if (moves_on()) at.one_time_name.go();
  }
}

// A one-time name was a mistake: the goods go where they would have gone.
void put_ship_to_back(const nv_block& m) {
  const field at = m.at.ship_to;
  const mlDMA named = take_back(at, 1) ? get::find_exact(T_NAME, name::index::code, at.text()) : 0,
              usual = occ_value(customer_record(m.at.customer.link()).get(), ar::value::ship_to, 1);
  put_name(at, named ? named : usual);
}

void ship_to_left(nv_block& m) {
  const taxation former(m);
  if (m.at.one_time_name.is_current()) {
    if (m.at.one_time_name.empty()) {
      if (m.at.customer.empty()) return enter_cash_sale(m);
      if (!was_edited() || !m.at.ship_to.empty()) return;
      put_ship_to_back(m);
    } else {
      if (m.at.customer.empty() && m.cash_terms_forced != cash_terms::forced) enter_customer(m, 0);
      if (!m.at.ship_to.link()) return;
      give_way(m.at.ship_to, m.at.one_time_name, 1);
      m.at.ship_to.clear();
    }
  } else {
    const field chosen{current_pws()->curprompt};
    const int line = std::max<int>(current_pws()->curline, 1);  // also who ships it, at floral firms
    const bool listed = star_typed();
    const mlDMA found = getnam(look_up::empty_ok, name_kind::any);
    if (listed && !found) return take_star_back(m);
    chosen.put_link(found, line);
    if (chosen != m.at.ship_to) return;
  }
  look_up_tax(m);
  total_again(m, former);
}

}

composite_account usual_receivable(const nv_block& m) {
  const record_ptr credited = credited_sale(m);
  if (const composite_account owed = account_of_sale(credited.get(), nv::text::account_posting, {});
      owed.account)
    return owed;
  const record_ptr order = agreed_with_customer(m);
  const mlDMA agreed = is_quotation(order.get()) ? 0 : occ_value(order.get(), ko::value::account, 1);
  if (agreed) return {agreed, {occ_value(order.get(), ko::value::account, 2)}};
  composite_account receivable = m.customers_ar_account;
  for (int n = 0; n < receivable.parts; ++n)
    if (!receivable[n]) receivable[n] = m.ar_account[n];
  return receivable;
}

// Whoever sold what comes back loses that again.
mlDMA usual_salesman(const nv_block& m, const record_buffer* customer) {
  if (const record_ptr credited = credited_sale(m)) return occ_value(credited.get(), nv::value::salesman, 1);
  const mlDMA his = occ_value(customer, ar::value::salesman, 1);
  return his ? his : user_salesman();
}

void fill_head(nv_block& m, const record_buffer* customer) {
  const sale_fields& at = m.at;
  const typed_cells typed({at.ship_to, at.salesman, at.ship_via, at.receivable_account});
  const std::string via = text_in(customer, ar::text::ship_via);
  put_name(at.ship_to, occ_value(customer, ar::value::ship_to, 1));
  put_name(at.salesman, usual_salesman(m, customer));
  at.ship_via.put(via.empty() ? company_text(m, defaults::settings::ship_via) : via);
  at.receivable_account.put_account(usual_receivable(m));
  typed.put();
}

void take_discount_into_prices(nv_block& m) {
  m.name_rate = number_in(customer_record(m.at.customer.link()).get(), ar::text::discount);
}

void enter_cash_sale(nv_block& m) { enter_customer(m, cash_name(m)); }

// What is credited on an invoice without tax brings none back, whether it was sold there or not.
static void look_up_exemption(nv_block& m) {
  m.default_taxable = m.tax_exempt_code || credits_untaxed_sale(m) ? 'N' : 'Y';
}

void look_up_tax(nv_block& m) {
  const typed_cells typed({m.at.tax_rate, m.own.tax_account});
  const bool stays = is_taxed_as_stored(m);
  const record_ptr credited = credited_sale(m);
  const record_buffer* taxed_before = stays && !is_emptied(m.at.tax_rate) ? m.working_record : credited.get();
  m.tax_rate_override = stored_tax_rate(taxed_before);
  const composite_account of_place = take_tax_rate(m);
  if (const std::string name = text_in(credited.get(), nv::text::tax_name); !name.empty())
    text_copy_max(m.tax_name_text, name.c_str(), sizeof m.tax_name_text - 1);
  keep_typed_zero(m, taxed_before);
  m.own.vat_code.put(m.tax_name_text);
  look_up_exemption(m);
  m.own.tax_account.put_account(
      account_of_sale(credited.get(), nv::text::tax_posting, of_place.account ? of_place : m.tax_account));
  if (stays) show_posted_account(m, m.own.tax_account, nv::text::tax_posting);
  typed.put();
  if (typed.has(m.at.tax_rate)) m.tax_rate = m.at.tax_rate.number();
}

// What was paid at once has cost what it did, with its tax.
static bool is_paid_at_once(const nv_block& m) {
  return m.doc_address && (m.at_till || m.terms.flags & terms_flag::paid_at_once);
}

void tax_as_on_day(nv_block& m) {
  const taxation former(m);
  look_up_tax(m);
  total_again(m, former);
}

void follow_day(nv_block& m) {
  if (!is_paid_at_once(m) && m.at.customer.link()) tax_as_on_day(m);
}

void day_typed(nv_block& m) {
  keep_home_money(m, m.at.cost);  // the day may have another rate
  if (is_paid_at_once(m)) return;
  const bool has_new_prices = follow_list_of_day(m);
  if (has_new_prices && m.at_till)
    enter_tender(m);
  else if (has_new_prices)
    calculate_totals(m, totals::tax_from_rate);
  follow_day(m);
}

void show_name_box(const nv_block& m, const record_buffer* r) {
  name_in_box(m.own, r);
  terms_in_box(m.own, m.at.terms.text(), m.tax_rate);
}

void forget_customer(nv_block& m) {
  forget_conditions(m);
  begin_with_last_account(m);
  m.cash_terms_forced = cash_terms::free;
  m.default_taxable = 'Y';
  m.credit_memo_terms = m.debit_memo_terms = false;
  m.tax_rate = m.places_rate = m.default_tax_rate;
  m.tax_rate_override = m.tax_exempt_code = *m.tax_name_text = 0;
  m.prior_payment = m.customers_discount = 0;
  m.credited_of_former = 0;
  m.paid_typed = m.is_memo_by_name = false;
  m.name_refused = m.account_refused = m.item_refused = {};
}

// A mistyped customer is put right: the memo credits what it did.
static void credit_again(nv_block& m) {
  const record_ptr sale = read_of(m.database, T_INVOICE, m.credited_of_former);
  if (!sale || !has_memo_terms(m) || customer_of(sale.get()) != m.at.customer.link()) return;
  m.own.credited.put(text_in(sale.get(), nv::text::number));
  credit_sale(m, m.credited_of_former);
}

// The memo is another customer's, who has had another invoice.
static void leave_credited_sale(nv_block& m) {
  if (m.own.credited.link()) m.credited_of_former = m.own.credited.link();
  put_credited(m, 0);
  m.own.credited.clear();
}

static void show_his_head(nv_block& m, const record_buffer* customer, head his,
                          const std::string& kept_terms) {
  if (his != head::stays) fill_head(m, customer);
  if (his == head::is_back) {
    show_stored(m, {m.at.one_time_name, m.at.ship_to, m.at.salesman, m.at.ship_via});
    show_posted_account(m, m.at.receivable_account, nv::text::account_posting);
  }
  if (!m.at_till) list_names(m.at.ship_to, customer, ar::value::ship_to, true);
  if (!customer)
    sell_for_cash(m, kept_terms);
  else if (his == head::is_back)
    take_stored_terms(m, customer, kept_terms);
  else
    take_customers_terms(m, customer, kept_terms);
}

bool enter_customer(nv_block& m, mlDMA address) {
  const record_ptr customers_name = get::read(T_NAME, address),
                   customer = customer_record(customers_name.get());
  const taxation former(m);
  const bool is_another = address != m.at.customer.link();
  // Filed on his own screen just now, he stands in the field before anything of him is shown.
  const bool is_from_file = !is_another && m.at.address.empty();
  const std::string terms = is_from_file || m.at_till ? "" : typed_terms(m),
                    kept_terms = m.is_memo_by_name ? "" : terms;
  std::vector<int> listed = is_another ? filed_at_list(m) : std::vector<int>();
  if (m.credit_memo_terms && is_another) leave_credited_sale(m);
  const std::vector<typed_account> typed =
      is_another ? typed_accounts(m, m.at.customer.link()) : std::vector<typed_account>{};
  const head his = head_for(m, occ_value(m.stored_tj, tj::value::name, 1), address);
  const bool takes_discount = is_sold_at_till(m) && his != head::stays;
  put_customer(m, address);
  m.name_refused = {};
  m.at.address.put(address_line(customers_name.get()));
  forget_conditions(m);
  m.cash_terms_forced = cash_terms::free;

  const bool on_hold = fixed_int(customer.get(), ar::fixed::status) & ar::status::on_hold;
  if (on_hold && m.at_till && !till_is_authorized()) m.at.customer.go();
  if (on_hold && !passes_hold(m)) {
    clear_document(m);
    current_pws()->lower(flag::changed);
    m.at.customer.go();
    return false;
  }
  if (customer && m.report_prepay) FindPrepayReceipts(current_pws(), address);
  take_his_conditions(m, customer.get());
  show_his_head(m, customer.get(), his, kept_terms);
  const bool is_paid = m.own.cash.number() && !m.own.on_account.number();
  if (is_paid) listed.clear();  // what was paid at once has cost that
  bool has_new_prices = is_another && renew_prices(m, listed);
  if (is_another) renew_accounts(m, typed);
  look_up_tax(m);
  if (his == head::is_new) tell_order_again(m);
  if (takes_discount) has_new_prices |= fill_till_discount(m, customer.get(), is_paid && !m.at_till);
  if (m.at_till) show_name_box(m, customers_name.get());
  total_again(m, former, has_new_prices);
  if (m.doc_address && his == head::is_new && !is_paid) {
    sell_as_agreed(m, listed);
    charge_share_of_order(m, listed);
    calculate_totals(m, totals::tax_from_rate);
  }
  if (is_another) credit_again(m);
  if (his == head::is_new) owe_beyond_paid(m);
  if constexpr (build.by_box) number_boxes(m);
  tell_new_terms(m, terms);
  return true;
}

void show_customer(nv_block& m, const record_buffer* customers_name) {
  m.at.address.put(address_line(customers_name));
  const record_ptr customer = customer_record(customers_name);
  take_his_conditions(m, customer.get());
  const std::string typed = text_in(m.working_record, nv::text::sale_discount);
  if (is_sold_at_till(m)) m.customers_discount = till_discount(m, customer.get());
  if (!m.at_till) list_names(m.at.ship_to, customer.get(), ar::value::ship_to, false);
  m.own.discount.put_amount(typed.empty() ? m.customers_discount : text_to_int64(typed.c_str()));
  if (!typed.empty()) mark_agreed(m.own.discount, 1);
  if (!customer || fixed_int(customer.get(), ar::fixed::status) & ar::status::no_charges)
    m.cash_terms_forced = cash_terms::forced;
  take_tax_rate(m);
  keep_typed_zero(m, m.working_record);
  look_up_exemption(m);
}

void start_scan(nv_block& m) {
  document_edited(m);
  if (m.doc_address && !m.stored_loaded) return;
  if (m.at.customer.empty()) enter_cash_sale(m);
  m.scan_pending = true;
  m.at.item.go(last_line(m) + 1);
}

int name_field() {
  nv_block& m = invoice_block();
  const bool scans = scanner_lead_typed(), in_name = m.at.customer.is_current();
  if (is_abandoned()) {
    if (in_name) note_abandoned(m.name_refused);
    return 0;
  }
  if (!may_change(m) && !scans) return 0;
  if ((!scans || was_edited()) && in_name) customer_left(m);
  if ((!scans || was_edited()) && !in_name) ship_to_left(m);
  if (scans && !current_pws()->has(flag::jump)) start_scan(m);
  return 0;
}

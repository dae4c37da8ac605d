// The head of an order: its customer and what he brings, and the quotation that it is made from.
#include "alerts/choices.h"
#include "get/row_list.h"
#include "ko.h"
#include "modules/document/finding.h"
#include "modules/document/order_lines.h"
#include "modules/document/told_figures.h"
#include "modules/document/typed.h"
#include "modules/selling/accounts.h"
#include "rightskit/rightskit.h"
#include "tables/ar.h"
#include "tables/defaults.h"
#include "tables/gl.h"
#include "tables/ko.h"
#include "tables/name.h"

namespace {

// The customer ----------------------------------------------------------------------------------------------

void put_receivable_account(const ko_block& m) {
  // The customer's own A/R account has the last word and replaces whatever stands in the cell.
  // Without one, the company's account, or the last one typed, goes in only when the cell holds no
  // link, so an account that is already there survives. A caller that wants it replaced has to
  // empty the cell first.
  if (m.customers_ar_account.account)
    m.at.receivable_account.put_account(m.customers_ar_account);
  else if (!m.at.receivable_account.link())
    m.at.receivable_account.put_account(m.receivable_account);
}

// Whoever pays at once needs no number to find his order by when the bill comes.
void take_order_conditions(ko_block& m, const record_buffer* customer) {
  take_conditions(m, customer);
  if (pays_cash_only(customer)) m.needs_order_number = false;
}

// The cell is emptied because put_receivable_account would otherwise keep the former customer's
// account when the new one has none of his own. What was typed is taken up before that and put
// back last, so that it prevails over the account found here.
void renew_receivable_account(const ko_block& m) {
  const typed_cells typed({m.at.receivable_account});
  m.at.receivable_account.put_account({});
  put_receivable_account(m);
  typed.put();
}

// Called only for a head that is new to its customer. CASH is put after fill_order_head, so that
// it outlasts any terms filled in there.
void fill_head(ko_block& m, const record_buffer* customer) {
  fill_order_head(m, customer);
  if (pays_cash_only(customer)) {
    show_alert(message::important | alert::refusal,
               "Customer may not charge on account.\nThis will be a CASH sale.");
    put_terms(m, "CASH");
  }
}

// Of the customer, the place and the day that stand there now.
void tax_again(ko_block& m, char taxable_before) {
  take_tax_rate(m);
  follow_exemption(m, taxable_before);
  add_up_order(m);
}

// Lines and typed accounts are gathered while the customer's link still stands, because
// typed_accounts asks by that link and put_link(0) takes it away. refuse comes last and is handed
// name_refused; a refusal noted there makes customer_left look at the field again even when
// nothing was edited.
void refuse_customer(ko_block& m) {
  const bool had_another = empty_order_head(m);
  const std::vector<int> listed = filed_at_list(m);
  const std::vector<typed_account> typed = typed_accounts(m, m.at.customer.link());
  m.at.customer.put_link(0);
  m.at.address.put("");
  forget_conditions(m);
  renew_prices(m, listed);
  renew_accounts(m, typed);
  if (had_another) m.at.receivable_account.put_account(m.receivable_account);
  tax_again(m, m.default_taxable);
  refuse(m.name_refused, m.at.customer);
}

void enter_customer(ko_block& m, mlDMA address) {
  const record_ptr customers_name = get::read(T_NAME, address),
                   customer = customer_record(customers_name.get());
  // An address of 0, or a name that is no customer, ends here. The alert is left out when the cell
  // is empty, so that clearing the customer passes without a message.
  if (!customer) {
    if (!m.at.customer.empty()) show_alert(alert::refusal, "Name must be a customer");
    return refuse_customer(m);
  }
  if (!passes_hold(m, customer.get())) return refuse_customer(m);
  m.name_refused = {};
  // head_for weighs the new customer against the one in the working record, and its answer sets
  // how much is renewed: stays keeps accounts and head, is_new fills the head from the customer,
  // is_back shows the head again. This, the terms and the typed accounts are all read before
  // put_customer replaces the link they belong to.
  const head his = head_for(m, occ_value(m.working_record, ko::value::customer, 1), address);
  const std::string terms = typed_terms(m);
  const std::vector<int> listed = his == head::stays ? std::vector<int>() : filed_at_list(m);
  const std::vector<typed_account> typed = typed_accounts(m, m.at.customer.link());
  put_customer(m, address);
  forget_conditions(m);
  take_order_conditions(m, customer.get());
  renew_prices(m, listed);
  if (his != head::stays) renew_accounts(m, typed);
  m.at.address.put(address_line(customers_name.get()));
  if (his != head::stays) renew_receivable_account(m);
  if (his == head::is_new) fill_head(m, customer.get());
  if (his == head::is_back) show_head_again(m, customer.get());
  list_names(m.at.ship_to, customer.get(), ar::value::ship_to, true);
  tax_again(m, m.default_taxable);
  // A stored order that gets a new customer. sell_as_agreed works on the lines after tax_again has
  // added them up, so the totals are made once more.
  if (m.doc_address && his == head::is_new) {
    sell_as_agreed(m, listed);
    add_up_order(m);
  }
  tell_new_terms(m, terms);
}

void customer_left(ko_block& m) {
  PWS* task = current_pws();
  const bool listed = star_typed();
  // A customer who stands there unedited is left alone, unless a star asks for the list or an
  // earlier refusal is still noted; then he is looked up again.
  if (m.at.customer.link() && !was_edited() && !listed && !m.name_refused.where) return;
  if (!was_edited() && !listed && m.at.customer.empty()) return;
  const mlDMA found = getnam(look_up::empty_ok | 2, name_kind::customer);
  if (!found && listed) return take_star_back(m);
  task->lower(flag::jump);
  enter_customer(m, get::status_has(lookup_bit::other_kind) ? 0 : found);
}

// Quotations ------------------------------------------------------------------------------------------------

mlDMA pick_quotation(const ko_block& m) {
  using namespace get::shown_as;
  get::row_list list(
      "Open quotations", "",
      {{"Quote No.", 100, get::shown_as::key}, {"Date", 70, visible | centred | date}, {"Description", 330}});
  const auto add_row = [&](const record_buffer* r, std::vector<pick_row>& rows) {
    const std::string expired = has_expired(m, r) ? " {{c=ired}}(expired)" : "";
    rows.push_back({.value = head_of(r)->address,
                    .cells = {text_in(r, ko::text::number), short_date(day_in(r, ko::fixed::date)),
                              text_in(r, ko::text::description) + expired}});
  };
  return choose_sorted_or_tell(list,
                               {current_database(),
                                {open_orders_of(m.at.customer.link(), wanted::quotations)},
                                add_row,
                                {get::index_in(T_ORDER, ko::index::number)}},
                               "Customer has no open quotes");
}

// What a wrong quotation has brought is nobody's work.
bool has_own_lines(const ko_block& m) {
  const field typed = labelled("@TYL");
  int line = last_line(m);
  while (line && !m.at.order_line.empty(line) && typed.empty(line)) --line;
  return line;
}

// The quotation's lines and terms become a new order, under the number and dates that stand on the screen.
// What was offered to a newcomer is ordered by the customer whom the clerk has typed.
void take_quotation(ko_block& m, mlDMA address) {
  const mlDMA former = m.own.quotation.link();
  m.own.quotation.put("");
  if ((m.stored_loaded || (!m.doc_address && has_own_lines(m))) &&
      !ask_yes_no(message::caution | message::loses_work, "Abandon your changes")) {
    m.own.quotation.put_linked(get::number_of(T_ORDER, former), former);
    return;
  }
  if (m.doc_address) {
    show_alert(alert::plain,
               ("This becomes a new order.\rOrder " + m.at.number.text() + " stays as it was.").c_str());
    blank_document(m);
  }
  const record_ptr quotation = get::read(T_ORDER, address);
  if (fixed_int(quotation.get(), ko::fixed::flags) & ko::flags::completed)
    show_alert(alert::plain, "This quote has been completed");
  if (has_expired(m, quotation.get())) show_alert(alert::plain, "Quote has expired. You may still use it");
  // Read before begin_from, which fills the screen from the quotation. The ship date goes back in
  // any case, the customer's order number only where the quotation brought none, and the typed
  // customer is entered only when the quotation has no customer.
  const std::string ship_date = m.own.ship_date.text(), his_number = m.at.customers_order.text();
  const mlDMA typed_customer = m.at.customer.link();
  if (!begin_from(m, address)) return;
  renew_receivable_account(m);                                           // a quotation has the company's
  labelled("@TYH").put(text_in(quotation.get(), ko::text::head_typed));  // there it was typed for this order
  m.own.ship_date.put(ship_date);
  if (m.at.customers_order.empty()) m.at.customers_order.put(his_number);
  labelled("CD").put("");  // until when the offer stood says nothing about when the customer cancels
  m.line_busy = true;
  for (int line = last_line(m); line; --line) {
    m.at.order_line.put(number_of_line(sales_orders, quotation.get(), line), line);
    keep_untaxed(m, line);
    if (m.at.item.link(line)) labelled("UC").put("", line);  // goods cost what they do when they are shipped
    if (current_pws()->has(flag::foreign_currency))
      settle_order_line(m, line);  // only the price is converted
  }
  m.line_busy = false;
  m.own.quotation.put_linked(text_in(quotation.get(), ko::text::number), address);
  follow_exemption_since(m, quotation.get());
  add_up_order(m);
  // Notes the quotation as it was read here; when the order is filed, the prepare step in life.cpp
  // asks order_is_as_noted about it.
  note_order(m, quotation.get());
  current_pws()->lower(flag::changed);
  const record_ptr customer = customer_record(m.at.customer.link());
  if (customer && !passes_hold(m, customer.get())) return refuse_customer(m);
  if (!customer && typed_customer) enter_customer(m, typed_customer);
  m.at.customers_order.go();
}

}

// Unlike enter_customer, this renews no prices, terms or accounts, so a stored order keeps those
// it was filed with.
void show_customer(ko_block& m, const record_buffer* customers_name) {
  const record_ptr customer = customer_record(customers_name);
  m.at.address.put(address_line(customers_name));
  take_order_conditions(m, customer.get());
  list_names(m.at.ship_to, customer.get(), ar::value::ship_to, false);
}

// The fields ------------------------------------------------------------------------------------------------

int name_field() {
  ko_block& m = order_block();
  if (is_abandoned()) {
    if (m.at.customer.is_current()) note_abandoned(m.name_refused);
    return 0;
  }
  if (!may_change(m)) return 0;
  if (m.at.customer.is_current()) {
    customer_left(m);
    return 0;
  }
  const field chosen{current_pws()->curprompt};
  const int line = std::max<int>(current_pws()->curline, 1);
  const bool listed = star_typed();
  if (!was_edited() && !listed) return 0;
  const mlDMA found = getnam(look_up::empty_ok, name_kind::any);
  if (listed && !found) {
    take_star_back(m);
    return 0;
  }
  chosen.put_link(found, line);
  if (chosen == m.at.ship_to) tax_again(m, m.default_taxable);
  return 0;
}

int date_field() {
  ko_block& m = order_block();
  date_entered(m);
  if (!was_edited()) return 0;
  follow_list_of_day(m);
  tax_again(m, m.default_taxable);
  return 0;
}

int quotation_field() {
  ko_block& m = order_block();
  const std::string typed = typed_with_star();
  if (is_abandoned() || (!was_edited() && !typed.ends_with('*'))) return 0;
  const bool listed = typed.ends_with('*');
  // A star at the end asks for the list, so both "*" and "12*" open it; "12" alone is looked up,
  // and an empty cell gives 0. A 0 without a star then clears the link, while leaving the list
  // without a choice takes the star back.
  const mlDMA quotation = listed          ? pick_quotation(m)
                          : typed.empty() ? 0
                                          : find_order(typed, wanted::quotations);
  if (quotation)
    take_quotation(m, quotation);
  else if (listed)
    take_star_back(m);
  else
    m.own.quotation.put_link(0);
  return 0;
}

int currency_field() {
  ko_block& m = order_block();
  if (change_currency(m, select_typed_currency)) add_up_order(m);
  return 0;
}

// What is typed stands for the lines and orders that follow too.
int account_field() {
  ko_block& m = order_block();
  const field f{current_pws()->curprompt};
  const int line = current_pws()->curline;
  const bool in_line = f == m.at.sales_account;
  composite_account a;
  if (!look_up_account(m, m.account_refused, look_up::empty_ok, a)) return 0;
  const auto kind = fixed_int(get::read(T_GL, a.account).get(), gl::fixed::flags);
  if (!in_line && a.account && !(kind & gl::flags::receivable))
    show_alert(alert::plain, "That account is not an A/R account.\nAn Account Receivable should be used.");
  if (in_line) {
    if (a.account) m.default_line_account = m.last_line_account = a;
    if (line_account_typed(m, a, line)) add_up_order(m);
    return 0;
  }
  // An emptied cell brings back the company's account as the default. put_parts must clear the
  // cell before put_receivable_account runs, since that fills in the default only where no account
  // stands.
  m.receivable_account = a.account ? a : company_account(m, defaults::accounts::receivable);
  f.put_parts(a, line);
  if (!a.account) put_receivable_account(m);
  return 0;
}

int terms_field() {
  ko_block& m = order_block();
  if (is_abandoned() || !was_edited() || !may_change(m)) return 0;
  put_terms(m, m.at.terms.empty() ? usual_terms(m) : m.at.terms.text());
  put_receivable_account(m);
  return 0;
}

// "Every month" makes it an order that repeats.
int interval_field() {
  ko_block& m = order_block();
  if (!was_edited() || !may_change(m)) return 0;
  if (!m.own.interval.text().starts_with('E')) return 0;
  char letters[64];
  // The letters in the cell become bits, the repeated bit is added, and the bits go back as
  // letters, so the other flags are kept.
  const std::uint32_t flags = flags_from_text(m.at.flags.text().c_str()) | ko::flags::repeated;
  m.at.flags.put(flags_to_text(flags, letters));
  return 0;
}

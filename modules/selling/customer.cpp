// What a customer brings to a sale: prices, accounts, terms and tax.
#include <cmath>

#include "accounts.h"
#include "alerts/alerts.h"
#include "bills.h"
#include "bookkit/bookkit.h"
#include "levycalc/levycalc.h"
#include "modules/document/records.h"
#include "modules/document/terms.h"
#include "modules/document/typed.h"
#include "rightskit/rightskit.h"
#include "selling.h"
#include "tables/ar.h"
#include "tables/defaults.h"
#include "tables/gl.h"
#include "tables/name.h"

// Expects a record of T_NAME, not of T_CUSTOMER: the link to the customer is read from the name.
record_ptr customer_record(const record_buffer* customers_name) {
  return get::read(T_CUSTOMER, occ_value(customers_name, name::value::customer, 1));
}

// The temporary name record lives until the end of this full expression, long enough for the
// customer to be read through it.
record_ptr customer_record(mlDMA name) { return customer_record(get::read(T_NAME, name).get()); }

// A line counts if it is marked "Y" and has a note in `typed` that doesn't list "TX". "Y" with an
// empty note proves nothing, and "Y" with "TX" was the clerk's own choice.
bool was_taxed_when_ordered(const column& tax_marks, const column& typed) {
  for (int line = 1; line <= tax_marks.lines(); ++line)
    if (tax_marks[line] == "Y" && !typed[line].empty() && !tells_typed(typed[line], "TX")) return true;
  return false;
}

// Of the one whom the user's new documents name, or of one who lists the user among his search names.
bool is_own_salesmans(const record_buffer* document, int salesman) {
  const mlDMA address = occ_value(document, salesman, 1);
  // Without the test for 0, a document that names no salesman would match a user who has none
  // either.
  if (address && address == user_salesman()) return true;
  const record_ptr name = get::read(T_NAME, address);
  return std::ranges::any_of(column(name.get(), name::text::search_names).texts, [](const std::string& user) {
    return !text_compare_nocase(user.c_str(), get::global.user_name);
  });
}

// Compares the place with those of the customer still in the field, so it has to run before
// another one is put there. A place that isn't among his stays marked as typed.
void forget_own_place(const sale_block& m) {
  const record_ptr his = customer_record(m.at.customer.link());
  if (occ_locate_value(his.get(), ar::value::ship_to, m.at.ship_to.link())) forget_typed(m.at.ship_to);
  forget_given_up(m.at.ship_to);
}

// Documents are printed for the one-time name where there is one. Only the name that all cash sales share
// says less than that.
void put_customer(const sale_block& m, mlDMA address) {
  // The one-time name is copied now, because the field is emptied before the notice quotes it.
  const std::string code = text_in(get::read(T_NAME, address).get(), name::text::code),
                    one_time = m.at.one_time_name.text();
  constexpr int all_lines = 0;  // the address stands below the name
  const bool takes_its_place =
      !one_time.empty() && address && address != m.at.customer.link() && code != "CASH";
  if (takes_its_place) m.at.one_time_name.put("", all_lines);
  // Has to come before put_name, as forget_own_place looks up the former customer through this
  // field.
  if (address != m.at.customer.link()) forget_own_place(m);
  put_name(m.at.customer, address);
  if (takes_its_place)
    show_notice((code + " takes the place of " + one_time).c_str(), 0, 0, notice_kind::brief);
}

// The account that was typed last is usual for the next document, too. Its job isn't: that was one
// customer's.
void begin_with_last_account(sale_block& m) {
  // Cleared before the copy, so that neither account carries the job on.
  m.default_line_account.job = 0;
  m.usual_line_account = m.default_line_account;
}

// Goes before take_conditions when the customer changes: that leaves the price code and receivable
// account alone where the new customer has none, and the former one's would remain.
void forget_conditions(sale_block& m) {
  m.customers_ar_account = m.last_line_account = {};
  *m.account_mask = 0;
  text_copy_max(m.default_price_code, company_text(m, defaults::settings::price_code).c_str(),
                sizeof m.default_price_code - 1);
  m.name_rate = m.credit_limit = m.customer_balance = 0;
  m.name_link = 0;
  m.needs_order_number = m.credit_warned = false;
  forget_agreed_with_customer(m);
  forget_names(m.at.ship_to);
}

// A customer's own sales account is taken whole. If he has just a department, say 7, the default
// line account is used with department 7 and no job. With neither, last_line_account stays empty.
void take_sales_accounts(sale_block& m, const record_buffer* customer) {
  text_copy_max(m.account_mask, occ_text(customer, ar::text::account_mask, 1), sizeof m.account_mask - 1);
  m.last_line_account = {};
  const composite_account sales = account_in(customer, ar::value::sales_account);
  if (sales.account)
    m.last_line_account = sales;
  else if (sales.centres[0])
    m.last_line_account = {m.default_line_account.account, {sales.centres[0]}};
}

void take_conditions(sale_block& m, const record_buffer* customer) {
  if (const std::string code = text_in(customer, ar::text::price_code); !code.empty())
    text_copy_max(m.default_price_code, code.c_str(), sizeof m.default_price_code - 1);
  take_sales_accounts(m, customer);
  m.name_rate = number_in(customer, ar::text::discount);
  m.name_link = occ_value(customer, ar::value::stock_mark, 1);
  m.customer_balance = fixed_int(customer, ar::fixed::balance);
  m.credit_limit = number_in(customer, ar::text::credit_limit);
  m.needs_order_number = fixed_int(customer, ar::fixed::status) & ar::status::order_number_required;
  // The department comes from the second occurrence of this field, not the first. Without a
  // receivable account nothing is set here.
  if (const mlDMA receivable = occ_value(customer, ar::value::account, 1))
    m.customers_ar_account = {receivable, {occ_value(customer, ar::value::first_centre, 2)}};
}

// Compares with the customer still on the screen, so ask before putting the new one there. With 5
// stored and 8 shown, 8 gives `stays`, 5 gives `is_back` and 9 gives `is_new`. Without a
// doc_address it is `is_new` whoever is chosen.
head head_for(const sale_block& m, mlDMA stored, mlDMA customer) {
  if (!m.doc_address) return head::is_new;
  if (customer == m.at.customer.link()) return head::stays;
  return customer == stored ? head::is_back : head::is_new;
}

std::string terms_code_of(const document_block& m, const record_buffer* customer) {
  const std::string code = terms_in(customer, ar::text::terms, ar::fixed::terms_number);
  return code.empty() ? company_text(m, defaults::settings::sales_terms) : code;
}

// The customer's terms, or the company's where he has none, hold only if he may charge and they
// don't ask for payment at once. Otherwise the bill is due on receipt.
std::string terms_of_bill(const document_block& m, const record_buffer* customer, bool may_charge) {
  const std::string code = terms_code_of(m, customer);
  terms_block terms{};
  terms_text(terms_mode::read, code.c_str(), &terms, nullptr, 0);
  return may_charge && !(terms.flags & terms_flag::paid_at_once) ? code : "DUE ON RECEIPT";
}

bool names_known(std::initializer_list<field> all) {
  // A name that was typed but has no link is unknown. Empty lines pass, fields that the document
  // lacks are skipped, and the first unknown name ends the search.
  for (const field names : all)
    for (int line = 1; names && line <= names.lines(); ++line)
      if (!names.empty(line) && !names.link(line)) return refuse_filing("Name error", names, line);
  return true;
}

bool pays_cash_only(const record_buffer* customer) {
  return fixed_int(customer, ar::fixed::status) & ar::status::no_charges;
}

// A sale for cash, or a memo, would become another document unseen.
void tell_new_terms(const sale_block& m, const std::string& former) {
  // `former` must be read before the customer's terms are put in the field. Where no terms stood
  // there, nothing was replaced and nobody is told.
  const std::string now = m.at.terms.text();
  if (former.empty() || now == former) return;
  show_alert(alert::warning | alert::stops_keys,
             ("The customer brings his own terms: " + now + ", not " + former + ".").c_str());
}

bool passes_hold(const document_block& b, const record_buffer* customer) {
  if (!(fixed_int(customer, ar::fixed::status) & ar::status::on_hold)) return true;
  bool authorized;
  {
    // Quiet just for the check of the right. The braces end that before the question or the
    // refusal below, which the clerk has to see.
    const flag_scope quiet(current_pws(), flag::quiet);
    authorized = user_has_right(b.screen->area, b.screen->function, may::edit);
  }
  if (authorized)
    return ask_yes_no(message::important | message::caution,
                      "?Customer has a hold on all activity.\xFE"
                      "Are you authorized to proceed?");
  show_alert(message::important | alert::refusal,
             "Customer has a hold on all activity.\nYou are not authorized to proceed.");
  return false;
}

// Customer, place and date must be in their fields by now, as the rate is looked up by them. The
// same call fills in the exemption code, which decides default_taxable, and the account that is
// returned.
composite_account take_tax_rate(sale_block& m) {
  composite_account account;
  const double rate =
      sales_tax_rate(m.database, m.at.customer.link(), m.at.ship_to.link(), m.at.date.day(), &account,
                     &m.tax_exempt_code, m.tax_name_text, sizeof m.tax_name_text - 1);
  // Rounded rather than cut, since a rate such as 0.0825 has no exact binary form and could lose
  // its last unit. places_rate keeps the looked-up rate even while an override, if not 0, is in
  // force.
  m.places_rate = std::llround(rate * rate_one);
  m.tax_rate = m.tax_rate_override ? m.tax_rate_override : m.places_rate;
  m.at.tax_rate.put_number(m.tax_rate);
  m.default_taxable = m.tax_exempt_code ? 'N' : 'Y';
  return account;
}

bool tax_rate_fits(field rate) {
  return (rate.number() >= 0 && rate.number() <= highest_tax_rate) || refuse_filing("Tax rate error", rate);
}

// Accounts --------------------------------------------------------------------------------------------------

// '?' keeps a character of the number, '*' all that follow; any other takes its place.
static std::string through_mask(const std::string& number, const char* mask) {
  std::string result;
  for (std::size_t n = 0; mask[n]; ++n) {
    // The `min` matters for a number shorter than the mask: substr throws if it starts beyond the
    // end.
    if (mask[n] == '*') return result + number.substr(std::min(n, number.size()));
    if (mask[n] != '?' || n < number.size()) result += mask[n] == '?' ? number[n] : mask[n];
  }
  return result;
}

composite_account masked_account(composite_account a, const char* mask) {
  if (!*mask || !a.account) return a;
  const std::string number = through_mask(get::number_of(T_GL, a.account), mask);
  // If no account has the masked number, the original one stays. Departments and job are left
  // alone in either case.
  if (const mlDMA found = get::find_exact(T_GL, gl::index::number, number)) a.account = found;
  return a;
}

// A wrong receivable account brings a warning and still passes; a wrong cash account is refused.
// No account at all passes both.
bool fits_foot(mlDMA account, bool is_receivable, bool is_cash) {
  const auto type = fixed_int(get::read(T_GL, account).get(), gl::fixed::flags);
  if (account && is_receivable && !(type & gl::flags::receivable))
    show_alert(message::important, "Account is not accounts receivable");
  if (!account || !is_cash || type & gl::flags::cash) return true;
  show_alert(message::important | alert::refusal, "Account must be cash in bank");
  return false;
}

void put_line_account(const sale_block& m, field column, composite_account a, int line) {
  // `a` is a copy, so the caller's account stays unmasked. Without an account the text is emptied,
  // and the parts are put all the same.
  a = masked_account(a, m.account_mask);
  column.put(a.account ? account_text(a) : "", line);
  column.put_parts(a, line);
}

// The vendor's field, and what a purchase takes from him: terms, remit-to and accounts.
#include "alerts/alerts.h"
#include "bookkit/company.h"
#include "modules/buying/labels.h"
#include "modules/document/terms.h"
#include "modules/document/typed.h"
#include "tables/ap.h"
#include "tables/bq.h"
#include "tables/defaults.h"
#include "tables/gl.h"
#include "tables/name.h"
#include "tables/tj.h"

constexpr std::uint32_t paid_at_once = terms_flag::cash | terms_flag::credit_card;

// When the screen opens -------------------------------------------------------------------------------------

// What purchases are credited to, until the clerk names others.
static void take_credited_accounts(purchase_block& m) {
  m.payable_account = company_account(m, defaults::accounts::payable);
  m.cash_account = company_account(m, defaults::accounts::purchase_cash);
  m.card_account = company_account(m, defaults::accounts::purchase_card);
}

void start_purchase(purchase_block& m) {
  find_fields(m.at, purchase_labels);
  take_credited_accounts(m);
  m.inventory_account = company_account(m, defaults::accounts::inventory);
}

void forget_vendor(purchase_block& m) {
  if (seed_mode()) m.payable_account = company_account(m, defaults::accounts::payable);
  m.vendors_payable = m.vendors_purchases = {};
  m.line_account = company_account(m, defaults::accounts::purchases);
  m.on_account = false;
  m.name_refused = m.account_refused = m.item_refused = {};
  m.typed_over = {};
  *m.typed_terms = 0;
  forget_names(m.at.remit_to);
  take_purchase_terms(m, company_text(m, defaults::settings::purchase_terms));
}

// The vendor ------------------------------------------------------------------------------------------------

record_ptr vendor_record(mlDMA name) {
  return get::read(T_VENDOR, occ_value(get::read(T_NAME, name).get(), name::value::vendor, 1));
}

bool is_retained(const purchase_block& m) {
  const std::string text = in_capitals(m.at.description.text());
  return seed_mode() && (text == "RETAINS" || text.starts_with("RETAINS PAYABLE"));
}

bool needs_approval(const record_buffer* vendor) {
  return list_shares_item(occ_text(vendor, ap::text::options, 1), "A");
}

static bool is_inactive(const record_buffer* vendor) {
  return list_shares_item(occ_text(vendor, ap::text::options, 1), "0");
}

// What a program enters is held without a question: the clerk who pays it learns of it.
static bool accepts_hold(const purchase_block& m, const record_buffer* vendor) {
  return !m.is_invoice || !needs_approval(vendor) || current_pws()->has(flag::driven) ||
         ask_yes_no(message::important | message::caution,
                    "?All invoices for this vendor will be flagged 'Hold for\xFE"
                    "authorization'. Continue with this vendor");
}

static std::int64_t type_of(mlDMA account) {
  return fixed_int(get::read(T_GL, account).get(), gl::fixed::flags);
}
static bool is_payable(mlDMA account) { return type_of(account) & gl::flags::payable; }

// The company's account has the centres that the vendor's own leaves open.
static composite_account completed(const composite_account& own, composite_account a) {
  for (int n = 0; n < a.parts && own.account; ++n)
    if (own[n]) a[n] = own[n];
  return a;
}

// His own payable account counts on an invoice that isn't paid at once. Seed firms may name one for cash.
static composite_account account_to_credit(purchase_block& m, const record_buffer* vendor) {
  const composite_account& usual = header_default(m);
  const std::uint32_t at_once = terms_flag::credit_card | (seed_mode() ? 0 : terms_flag::cash);
  if (!m.is_invoice || m.terms.flags & at_once) return usual;
  return completed(account_in(vendor, ap::value::account), usual);
}

// As the terms call for it.
static void credit_usual_account(purchase_block& m) {
  const bool at_once = m.terms.flags & paid_at_once;
  m.at.header_account.put_account(at_once ? header_default(m)
                                          : account_to_credit(m, vendor_record(m.at.vendor.link()).get()));
}

static composite_account usual_purchases(const purchase_block& m) {
  return m.vendors_purchases.account ? m.vendors_purchases
                                     : company_account(m, defaults::accounts::purchases);
}

static void take_vendors_payable(purchase_block& m, const record_buffer* vendor) {
  const composite_account own = account_in(vendor, ap::value::account);
  m.vendors_payable = m.is_invoice && seed_mode() && is_payable(own.account)
                          ? completed(own, m.payable_account)
                          : composite_account{};
}

// What is bought from the next vendor isn't booked to the last one's accounts.
static void take_accounts(purchase_block& m, const record_buffer* vendor) {
  if (m.vendors_purchases.account && m.line_account == m.vendors_purchases)
    m.line_account = company_account(m, defaults::accounts::purchases);
  m.vendors_purchases = account_in(vendor, ap::value::purchase_account);
  if (m.vendors_purchases.account) m.line_account = m.vendors_purchases;
  take_vendors_payable(m, vendor);
}

// Seed firms are only told about it.
static void tell_wrong_type(const purchase_block& m, mlDMA account) {
  const auto type = type_of(account);
  const bool cash = m.terms.flags & terms_flag::cash;
  if (!account || !m.is_invoice || !seed_mode() || type & (cash ? gl::flags::cash : gl::flags::payable)) return;
  if (cash)
    show_alert(message::important, "A/P G/L Account type should be CASH");
  else if (!is_retained(m))
    show_alert(message::important, "A/P G/L Account type must be ACCOUNTS PAYABLE");
}

// In seed firms it is where the vendor delivers to: a bill leaves the choice among several to the clerk. On
// orders of floral firms it is the customer's place or their own, never one of the vendor's.
static void propose_remit_to(const purchase_block& m, const record_buffer* vendor) {
  const bool is_for_goods = seed_mode() || !m.is_invoice;
  if (m.at.remit_to.link() && (is_for_goods || is_typed(m.at.remit_to))) return;
  const bool is_left_to_clerk =
      m.is_invoice ? seed_mode() && occ_value(vendor, ap::value::remit_to, 2) : floral_mode();
  put_name(m.at.remit_to, is_left_to_clerk ? 0 : occ_value(vendor, ap::value::remit_to, 1));
}

static std::string terms_of(const purchase_block& m, const record_buffer* vendor) {
  const std::string code = terms_in(vendor, ap::text::terms, ap::fixed::terms_number);
  return code.empty() ? company_text(m, defaults::settings::purchase_terms) : code;
}

static void take_conditions(purchase_block& m, const record_buffer* vendor) {
  take_purchase_terms(m, terms_of(m, vendor));
  const bool has_typed_way =
      is_typed(m.at.ship_via) ||
      (!m.at.ship_via.empty() &&
       !get::same_text(m.at.ship_via.text(), company_text(m, defaults::settings::ship_via)));
  if (const std::string via = text_in(vendor, ap::text::ship_via); !via.empty() && !has_typed_way)
    m.at.ship_via.put(via);
  if (m.at.freight_terms.empty()) m.at.freight_terms.put(text_in(vendor, ap::text::pr));
  propose_remit_to(m, vendor);
  m.at.header_account.put_account(account_to_credit(m, vendor));
  tell_wrong_type(m, account_in(vendor, ap::value::account).account);
}

void show_vendor(purchase_block& m, mlDMA name) {
  const record_ptr who = get::read(T_NAME, name), vendor = vendor_record(name);
  m.at.vendor.put_linked(get::text_in(who, name::text::code), who ? name : 0);
  m.at.address.put(address_line(who.get()));
  m.on_account = vendor != nullptr;
  m.name_refused = who ? refusal{} : refusal{m.at.vendor, 1};
  list_names(m.at.remit_to, vendor.get(), ap::value::remit_to, false);
  take_accounts(m, vendor.get());
}

static mlDMA stored_vendor(const purchase_block& m) {
  return m.stored_tj ? occ_value(m.stored_tj, tj::value::name, 1)
                     : occ_value(m.working_record, bq::value::vendor, 1);
}

// Another vendor was named by mistake, and the first one is put back.
static void show_conditions_again(purchase_block& m) {
  show_stored(m, {m.at.terms, m.at.ship_via, m.at.freight_terms, m.at.remit_to});
  if (const std::string terms = m.at.terms.text(); !terms.empty()) take_purchase_terms(m, terms);
  if (!is_emptied(m.at.terms)) show_stored(m, {m.at.due_date});
}

std::string typed_terms(const purchase_block& m) {
  return *m.typed_terms || !is_typed(m.at.terms) ? m.typed_terms : m.at.terms.text();
}

// The last vendor's places are nothing to the next one, nor how he ships, unless the clerk has typed that.
static void forget_shipping(const purchase_block& m) {
  const record_ptr former = vendor_record(m.at.vendor.link());
  if (occ_locate_value(former.get(), ap::value::remit_to, m.at.remit_to.link())) put_name(m.at.remit_to, 0);
  const auto is_his = [&](field f, int text) {
    return !f.empty() && !is_typed(f) && get::same_text(f.text(), get::text_in(former, text));
  };
  if (is_his(m.at.ship_via, ap::text::ship_via))
    m.at.ship_via.put(m.is_invoice || seed_mode() ? company_text(m, defaults::settings::ship_via) : "");
  if (is_his(m.at.freight_terms, ap::text::pr)) m.at.freight_terms.put("");
}

// Lines that were typed before the vendor was put right, and have got their account by themselves. They keep
// the department that the clerk, or the bill's head, has given them.
static void rebook_lines(const purchase_block& m, composite_account before) {
  composite_account now = usual_purchases(m);
  if (now == before) return;
  for (composite_account* a : {&before, &now})
    if (!a->job) a->job = opening_job();
  for (int line = last_line(m); line; --line) {
    composite_account a = m.at.account.account(line);
    if (m.at.item.link(line) || a.account != before.account) continue;
    for (int n = 0; n < a.parts; ++n)
      if (a[n] == before[n]) a[n] = now[n];
    m.at.account.put_account(a, line);
  }
}

// An order is placed with vendors alone. An invoice from anybody else is paid at once.
bool enter_vendor(purchase_block& m, mlDMA name) {
  const record_ptr vendor = vendor_record(name);
  const bool accepted = get::read(T_NAME, name) && (vendor || (m.is_invoice && !m.only_vendors));
  if (vendor && m.is_invoice && !m.doc_address && is_inactive(vendor.get())) {
    show_alert(alert::refusal, "Vendor is inactive");
    m.at.vendor.put_linked("", 0);
    refuse(m.name_refused, m.at.vendor);
    return false;
  }
  if (!accepted)
    show_alert(alert::refusal, m.is_invoice ? "Name must be a vendor" : "?Name must be a vendor");
  if (!accepted || (!m.doc_address && !accepts_hold(m, vendor.get()))) {
    refuse(m.name_refused, m.at.vendor);
    return false;
  }
  const bool is_another = m.at.vendor.link() != name;
  const composite_account usual = usual_purchases(m);
  const std::string terms = typed_terms(m), due_date = has_typed_due_date(m) ? m.at.due_date.text() : "";
  const typed_cells his({m.at.header_account});
  const std::uint32_t way = m.terms.flags & paid_at_once;
  if (is_another) forget_shipping(m);
  show_vendor(m, name);
  rebook_lines(m, usual);
  if (m.doc_address && !is_another) return true;
  if (vendor) {
    take_conditions(m, vendor.get());
  } else {
    take_purchase_terms(m, "CASH");
    m.at.header_account.put_account(header_default(m));
    propose_remit_to(m, nullptr);
  }
  renew_due_date(m);
  if (m.doc_address && name == stored_vendor(m)) show_conditions_again(m);
  keep_typed_terms(m, terms, due_date);
  if ((m.terms.flags & paid_at_once) == way) his.put();
  return true;
}

int vendor_field(purchase_block& m) {
  const field f{current_pws()->curprompt};
  const bool is_vendor = f == m.at.vendor, listed = star_typed();
  if (is_abandoned()) {
    if (is_vendor) note_abandoned(m.name_refused);
    return 0;
  }
  if (!may_change(m)) return 0;
  if (f.link() && !was_edited() && !listed && !m.name_refused.where) return 0;
  const mlDMA found = getnam(look_up::empty_ok, is_vendor ? name_kind::vendor : name_kind::any);
  if (!found && listed) {
    take_star_back(m);
  } else if (!is_vendor) {
    f.put_link(found);
  } else if (found) {
    current_pws()->lower(flag::jump);
    enter_vendor(m, found);
  } else {
    f.put_link(0);
    refuse(m.name_refused, f);
  }
  return 0;
}

// Terms -----------------------------------------------------------------------------------------------------

composite_account& header_default(purchase_block& m) {
  if (m.terms.flags & terms_flag::credit_card) return m.card_account;
  if (m.terms.flags & terms_flag::cash) return m.cash_account;
  return m.vendors_payable.account ? m.vendors_payable : m.payable_account;
}

// Another account is credited when it is to be paid in another way, not because it is due later.
void take_purchase_terms(purchase_block& m, const std::string& code) {
  const std::uint32_t before = m.terms.flags & paid_at_once;
  char description[100] = "";
  terms_text(terms_mode::read, code.c_str(), &m.terms, description, sizeof description);
  m.at.terms.put(text_upper(description));
  *m.typed_terms = 0;
  if (m.at.header_account.link() && (m.terms.flags & paid_at_once) == before) return;
  credit_usual_account(m);
}

static std::string due_by_terms(const purchase_block& m, const std::string& date) {
  char day[12];
  due_date(&m.terms, text_copy_max(day, date.c_str(), sizeof day - 1));
  return day;
}

static std::string due_by_terms(const purchase_block& m) {
  const field begin = m.at.terms_begin.empty() ? m.at.date : m.at.terms_begin;
  return due_by_terms(m, begin.text());
}

void renew_due_date(const purchase_block& m) { m.at.due_date.put(due_by_terms(m)); }

bool has_typed_due_date(const purchase_block& m) {
  return !m.at.due_date.empty() && m.at.due_date.day() != date_text_to_day(due_by_terms(m).c_str());
}

void follow_date(const purchase_block& m) {
  const bool was_typed =
      m.at.due_date.day() != date_text_to_day(due_by_terms(m, current_pws()->before_text).c_str());
  if (m.at.due_date.empty() || (was_edited() && !was_typed)) renew_due_date(m);
}

// Who is no vendor can't be owed anything: he is paid in cash or by card.
static void take_typed_terms(purchase_block& m, const std::string& typed) {
  take_purchase_terms(m, typed);
  const bool must_be_cash = m.is_invoice && !m.on_account && m.at.vendor.link();
  if (must_be_cash && !(m.terms.flags & terms_flag::credit_card)) take_purchase_terms(m, "CASH," + typed);
  text_copy_max(m.typed_terms, typed.c_str(), sizeof m.typed_terms - 1);
}

void keep_typed_terms(purchase_block& m, const std::string& terms, const std::string& due_date) {
  const std::string his = m.at.terms.text();
  if (!terms.empty()) take_typed_terms(m, terms);
  if (m.at.terms.text() != his) renew_due_date(m);
  if (!due_date.empty()) m.at.due_date.put(due_date);
}

// Without any the bill would be due at once.
static void take_usual_terms(purchase_block& m) {
  const record_ptr vendor = vendor_record(m.at.vendor.link());
  if (vendor)
    take_purchase_terms(m, terms_of(m, vendor.get()));
  else
    take_purchase_terms(m, m.at.vendor.link() ? "CASH" : company_text(m, defaults::settings::purchase_terms));
}

int purchase_terms_field(purchase_block& m) {
  if (!may_change(m)) return 0;
  if (m.at.terms.empty() && was_edited()) {
    take_usual_terms(m);
    return 0;
  }
  const std::string typed_before = m.typed_terms;
  take_typed_terms(m, m.at.terms.text());
  if (!was_edited()) text_copy_max(m.typed_terms, typed_before.c_str(), sizeof m.typed_terms - 1);
  return 0;
}

// Accounts --------------------------------------------------------------------------------------------------

// What follows without an item isn't booked to the stock, as some goods before it were.
static bool is_of_stock(const purchase_block& m, mlDMA account) {
  return account == m.inventory_account.account || type_of(account) & gl::flags::inventory;
}

// A credit card's account may be of any type.
static bool is_of_right_type(const purchase_block& m, mlDMA account) {
  const auto type = type_of(account);
  const bool cash = m.terms.flags & terms_flag::cash;
  if (!account || m.terms.flags & terms_flag::credit_card ||
      type & (cash ? gl::flags::cash : gl::flags::payable) || is_retained(m))
    return true;
  if (cash && seed_mode()) {
    show_alert(message::important, "Account type should be CASH");
    return true;
  }
  show_alert(message::important,
             cash ? "Account type must be CASH" : "Account type must be ACCOUNTS PAYABLE");
  return false;
}

// Texts below have the account that was typed on the line, while that stands there. When it was wrong, they
// follow the right one.
static std::vector<int> texts_that_followed(const purchase_block& m, int line) {
  const field column = m.at.account;
  std::vector<int> lines;
  if (!column.is_current() || !was_typed(column, line)) return lines;
  for (int below = line + 1, last = last_line(m); below <= last && !is_typed(column, below); ++below)
    if (!m.at.item.link(below) && column.account(below) == column.account(line)) lines.push_back(below);
  return lines;
}

static void renew_accounts(const purchase_block& m, const std::vector<int>& lines) {
  for (const int line : lines) {
    m.at.account.put_account({}, line);
    put_default_account(m, line);
  }
}

void take_account_above(purchase_block& m, int line) {
  const field column = m.at.account;
  do line = account_typed_above(column, line);
  while (line && is_of_stock(m, column.link(line)));
  if (line) m.line_account = column.account(line);
}

// The last one that was typed holds for what follows, but not where the clerk takes it away.
bool put_usual_account(purchase_block& m) {
  const field f{current_pws()->curprompt};
  const int line = current_pws()->curline;
  const bool is_emptied = goes_on_edited() && f.empty(line);
  const bool is_usual = f == m.at.header_account || f == m.at.account || f == m.bill.freight_account;
  if (!is_emptied || !is_usual || !may_change(m)) return false;
  m.account_refused = {};
  const std::vector<int> followed = texts_that_followed(m, line);
  f.put_account({}, line);
  if (f == m.at.header_account) {
    take_credited_accounts(m);
    take_vendors_payable(m, vendor_record(m.at.vendor.link()).get());
    credit_usual_account(m);
  } else if (f == m.bill.freight_account) {
    f.put_account(company_account(m, defaults::accounts::freight));
  } else {
    m.line_account = usual_purchases(m);
    take_account_above(m, line);
    if (!is_blank(m, line)) put_default_account(m, line);
    renew_accounts(m, followed);
  }
  return true;
}

int purchase_account_field(purchase_block& m, const composite_account& usual) {
  const field f{current_pws()->curprompt};
  const int line = current_pws()->curline;
  const bool in_header = f == m.at.header_account;
  composite_account a;
  if (!look_up_account(m, m.account_refused, in_header ? 0 : look_up::empty_ok, a, usual)) return 0;
  if (in_header && !is_of_right_type(m, a.account)) {
    refuse(m.account_refused, f, line);
    return 0;
  }
  const mlDMA before = f.link(line);
  const std::vector<int> followed = texts_that_followed(m, line);
  f.put_parts(a, line);
  const bool is_job_alone = f == m.at.account && !a.account && a != composite_account{};
  if (is_job_alone && before && !m.at.item.link(line)) {  // a text keeps the account that it has got
    composite_account now = a;
    now.account = before;
    f.put_account(now, line);
  }
  if (f == m.at.account && a != composite_account{} && !is_blank(m, line)) put_default_account(m, line);
  if (in_header && a.account) header_default(m) = a;
  if (f == m.at.account && a.account && !is_of_stock(m, a.account)) {
    m.line_account = a;
    renew_accounts(m, followed);
  }
  return 0;
}

// How a sale is paid: the tender rows, what goes to the customer's account, the change, and the drawer.
#include <string.h>
#include "alerts/alerts.h"
#include "cardpay/cardpay.h"
#include "dataset/dataset.h"
#include "key_codes.h"
#include "keyin/keyin_block.h"
#include "screen/screen.h"
#include "tables/ar.h"
#include "tables/defaults.h"
#include "tables/name.h"
#include "till.h"

namespace {

constexpr int terms_line = 6;  // of the box with the customer's name

constexpr struct {
  const char *type, *terms, *name;
  bool by_card;
} pay_types[] = {{pay_type::cash, "CASH", "Cash", false},
                 {pay_type::check, "CHECK", "Check", false},
                 {pay_type::card, "CC", "Card", true},
                 {pay_type::debit_card, "DC", "Debit card", true},
                 {pay_type::gift_card, "GC", "Gift card", true}};

bool is_card(const std::string& type) {
  return std::any_of(std::begin(pay_types), std::end(pay_types),
                     [&](auto& t) { return t.by_card && type == t.type; });
}

std::string terms_of(const std::string& type) {
  for (const auto& t : pay_types)
    if (type == t.type) return t.terms;
  return type.empty() ? "CASH" : type;
}

amount tendered(const nv_fields& at) { return tendered_in(at, 1, tender_rows(at)); }

void remove_open_rows(const nv_fields& at) {
  for (int row = tender_rows(at); row > settled_rows(at); --row) remove_tender_row(at, row);
}

// Terms
// ------------------------------------------------------------------------------------------------------

// The terms on which the customer buys without paying. "": he doesn't.
std::string account_terms(const nv_block& m) {
  const record_ptr who(rcred(m.database, m.at.customer.link()));
  const record_ptr customer(rcred(m.database, occ_value(who.get(), name::value::customer, 1)));
  if (!customer || fixed_int(customer.get(), ar::fixed::status) & ar::status::no_charges) return "";
  std::string code = text_in(customer.get(), ar::text::terms);
  if (code.empty())
    code = text_in(m.system_defaults, defaults::text::settings, defaults::settings::sales_terms);
  terms_block terms{};
  terms_text(terms_mode::read, code.c_str(), &terms, nullptr, 0);
  return terms.flags & terms_flag::paid_at_once ? "" : code;
}

bool may_charge(const nv_block& m) {
  if (!account_terms(m).empty()) return true;
  show_alert(alert::plain, "This is a CASH customer");
  return false;
}

// A sale that is paid in several ways has the terms of its last row.
void show_terms(nv_block& m) {
  const sale_fields& at = m.at;
  std::string code = m.own.on_account.number()
                         ? account_terms(m)
                         : terms_of(m.own.paid_by.text(std::max(tender_rows(m.own), 1)));
  constexpr std::pair<std::uint32_t, const char*> kinds[] = {{terms_flag::credit_memo, ",CRMEMO"},
                                                             {terms_flag::debit_memo, ",DRMEMO"},
                                                             {terms_flag::repair, ",REPAIR"},
                                                             {terms_flag::layaway, ",LAYAWAY"}};
  for (const auto& [flag, word] : kinds)  // a stored invoice stays what it is
    if (m.doc_address && m.terms.flags & flag) code += word;
  const std::string text = read_terms(m, code);
  at.terms.put(unpaid_line(m) ? text + ";PRE-AUTH" : text);
  m.own.name_box.put("Terms: " + text, terms_line);
}

// The drawer's account, unless cards pay for everything. One that the user has chosen stays.
void show_accounts(const nv_block& m) {
  const sale_fields& at = m.at;
  const composite_account now = m.own.cash_account.account();
  const amount cards = paid_by_cards(m.own);
  const bool only_cards = cards && cards == m.own.cash.number() && m.card_account.account;
  if (!now.account || now == m.cash_account || now == m.card_account)
    m.own.cash_account.put_account(only_cards ? m.card_account : m.cash_account);
  if (m.own.on_account.number() && !at.receivable_account.link())
    at.receivable_account.put_account(m.customers_ar_account.account ? m.customers_ar_account
                                                                     : m.default_ar_account);
}

// The rows
// ---------------------------------------------------------------------------------------------------

// What the rows lack of the total goes into the last one, or behind it when that is the one just typed.
void cover_total(const nv_block& m, int typed_row) {
  const sale_fields& at = m.at;
  const amount total = at.total.number(), lacking = total - m.own.on_account.number() - tendered(m.own);
  if (total >= 0 ? lacking <= 0 : lacking >= 0) return;
  const int last = tender_rows(m.own);
  if (last > std::max(typed_row, settled_rows(m.own)))
    m.own.tendered.put_number(m.own.tendered.number(last) + lacking, last);
  else
    put_tender_row(m.own, last + 1, lacking, pay_type::cash);
}

// Takes an amount off the open rows, the last one first, down to a row that stays.
void take_off_rows(const nv_fields& at, amount off, int kept_row) {
  for (int row = tender_rows(at); row > std::max(kept_row, settled_rows(at)) && off > 0; --row) {
    const amount held = at.tendered.number(row);
    if (held > off)
      at.tendered.put_number(held - off, row);
    else
      remove_tender_row(at, row);
    off -= held;
  }
}

// What is paid out needs no minus sign, and is never more than is owed.
void turn_into_refund(const nv_fields& at, amount total, int row) {
  const amount owed = std::min<amount>(total - tendered_in(at, 1, row - 1), 0);
  at.tendered.put_amount(std::max(-std::abs(at.tendered.number(row)), owed), row);
  while (tender_rows(at) > row) remove_tender_row(at, tender_rows(at));
}

void tender_typed(nv_block& m, int row) {
  const sale_fields& at = m.at;
  if (at.total.number() < 0) turn_into_refund(m.own, at.total.number(), row);
  if (!m.own.tendered.number(row)) remove_tender_row(m.own, row--);
  for (int n = tender_rows(m.own); n > settled_rows(m.own); --n) {  // rows that the cursor has skipped
    if (!m.own.tendered.empty(n)) continue;
    remove_tender_row(m.own, n);
    if (n <= row) --row;
  }
  if (row && m.own.paid_by.empty(row)) m.own.paid_by.put(pay_type::cash, row);
  const amount total = at.total.number();
  take_off_rows(m.own, tendered(m.own) - total, row);
  const amount rest = total - tendered(m.own);
  // Nothing tendered means the account; so does the rest of a sale that is partly on it already.
  const bool charged =
      !tender_rows(m.own) ? total && may_charge(m) : m.own.on_account.number() && (total > 0) == (rest > 0);
  m.own.on_account.put_amount(charged ? rest : 0);
  cover_total(m, row);
}

void type_chosen(nv_block& m, int row) {
  m.own.payment_result.put("", row);
  if (m.own.paid_by.empty(row) && !m.own.tendered.empty(row)) m.own.paid_by.put(pay_type::cash, row);
  if (!m.own.tendered.empty(row)) return;
  m.own.tendered.put_amount(m.own.on_account.number(), row);
  tender_typed(m, row);
}

// The buttons: how the open amount is paid.
void choose_payment(nv_block& m, const std::string& how) {
  const sale_fields& at = m.at;
  if (how == "ACCOUNT" && !may_charge(m)) return;
  if (how == "ACCOUNT") {
    if (tender_rows(m.own) > settled_rows(m.own)) remove_tender_row(m.own, tender_rows(m.own));
    m.own.on_account.put_amount(at.total.number() - tendered(m.own));
    return m.own.on_account.go();
  }
  m.own.on_account.put("");
  cover_total(m, 0);
  const int last = tender_rows(m.own);
  if (last > settled_rows(m.own))
    put_tender_row(m.own, last, m.own.tendered.number(last),
                   how == "CHECK" ? pay_type::check : pay_type::cash);
  m.own.tendered.go(std::max(last, 1));
}

// Rows are made by what is still to be paid, never by hand.
bool makes_row(int event) {
  return event == field_event::insert_line || event == field_event::copy_line ||
         event == field_event::copy_text || event == field_event::join_lines;
}

bool leaves_to_finish() {
  const PWS* task = current_pws();
  return task->reqevent == field_event::special_key
             ? task->input.exit_key == key::f10
             : task->keyin_block->by_mouse && task->lasthot == labelled("FINISH");
}

// An amount that is too small isn't filed before the cashier has seen the row with the rest.
void show_rest(const nv_block& m) {
  const int last = tender_rows(m.own);
  tell_cashier(m, money_text(m.own.tendered.number(last)) + " is still to be paid");
  m.own.tendered.go(last);
}

void keep_row(nv_block& m, int row) {
  PWS* const task = current_pws();
  if (task->has(flag::changed))
    (m.own.tendered.is_current() ? m.own.tendered : m.own.paid_by).put(task->before_text, row);
  task->reqevent = 0;
  show_alert(alert::plain, "This has been paid already. Void or adjust the card payment.");
}

}

int tender_rows(const nv_fields& at) {
  int row = std::max(at.tendered.lines(), at.payment_result.lines());
  while (row && at.tendered.empty(row) && at.payment_result.empty(row)) --row;
  return row;
}

bool is_approved(const nv_fields& at, int row) {
  return !text_compare_nocase(at.payment_result.text(row).c_str(), "ACCEPT");
}

int settled_rows(const nv_fields& at) {
  int row = tender_rows(at);
  while (row && !is_approved(at, row)) --row;
  return row;
}

amount tendered_in(const nv_fields& at, int first_row, int last_row) {
  amount sum = 0;
  for (int row = first_row; row <= last_row; ++row) sum += at.tendered.number(row);
  return sum;
}

amount paid_by_cards(const nv_fields& at) {
  amount sum = 0;
  for (int row = tender_rows(at); row > 0; --row)
    if (is_card(at.paid_by.text(row))) sum += at.tendered.number(row);
  return sum;
}

void put_tender_row(const nv_fields& at, int row, amount paid, const std::string& type,
                    const std::string& result, const std::string& reference) {
  at.tendered.put_number(paid, row);
  at.paid_by.put(type, row);
  at.payment_result.put(result, row);
  at.payment_reference.put(reference, row);
}

void remove_tender_row(const nv_fields& at, int row) {
  for (const field f : {at.tendered, at.paid_by, at.payment_result, at.payment_reference})
    if (f) occ_delete(0, f, row);
}

void list_pay_types(const nv_block& m) {
  for (const auto& t : pay_types)
    droplist_add(&t == pay_types ? drop_list::first : drop_list::entry,
                 (std::string(t.type) + "; - {" + t.name + "}").c_str(), m.own.paid_by);
}

void settle_tender(nv_block& m) {
  const sale_fields& at = m.at;
  const amount paid = at.total.number() - m.own.on_account.number(), change = tendered(m.own) - paid;
  m.own.cash.put_amount(paid);
  m.own.change_due.put(change ? std::to_string(change) : "000");
  m.tendered_total = at.total.number();
  m.tendered_customer = at.customer.link();
  show_terms(m);
  show_accounts(m);
  calculate_totals(m, totals::tax_as_it_stands);
}

// What goes to the account is the till's to say, not the totals'.
static void add_up(nv_block& m, totals how) {
  const amount charged = m.own.on_account.number();
  m.own.on_account.put("");
  calculate_totals(m, how);
  m.own.on_account.put_amount(charged);
}

void add_up_paid_sale(nv_block& m) {
  add_up(m, totals::tax_as_it_stands);
  settle_tender(m);
}

// A new total begins the tendering anew, in the way that was chosen.
void enter_tender(nv_block& m) {
  const sale_fields& at = m.at;
  add_up(m, totals::tax_from_rate);
  if (at.total.number() != m.tendered_total || at.customer.link() != m.tendered_customer) {
    m.own.on_account.put("");
    const int first_open = settled_rows(m.own) + 1;
    const bool chosen = first_open == 1 && !m.own.paid_by.empty() && m.own.payment_result.empty();
    const std::string type = chosen ? m.own.paid_by.text() : pay_type::cash;
    remove_open_rows(m.own);
    if (const amount open = at.total.number() - tendered(m.own))
      put_tender_row(m.own, first_open, open, type);
  }
  settle_tender(m);
}

void charge_to_account(nv_block& m) {
  const sale_fields& at = m.at;
  const amount open = at.total.number() - tendered_in(m.own, 1, settled_rows(m.own));
  amount charged =
      std::clamp(m.own.on_account.number(), std::min<amount>(open, 0), std::max<amount>(open, 0));
  if (charged && !may_charge(m)) charged = 0;
  m.own.on_account.put_amount(charged);
  if (open < 0)
    remove_open_rows(m.own);
  else if (charged)
    take_off_rows(m.own, tendered(m.own) + charged - at.total.number(), 0);
  cover_total(m, 0);
  settle_tender(m);
}

int by_field() {
  nv_block& m = invoice_block();
  PWS* const task = current_pws();
  const std::string button = task->request_text;
  const int row = task->curline;
  const bool removes = task->reqevent == field_event::delete_line;
  const bool adds = task->reqevent == field_event::exit_char &&
                    (task->input.exit_key == '+' || task->input.exit_key == '-');
  if (makes_row(task->reqevent)) task->reqevent = 0;
  pole_totals(m);
  if (scanner_lead_typed()) {
    start_scan(m);
    return 0;
  }
  if (!last_line(m) && !button.empty()) return 0;
  if (button.empty() && !removes && !adds && !task->has(flag::changed)) return 0;
  if (!document_edited(m)) return 0;
  drop_untouched_lines(m);
  if (button.empty() && row <= settled_rows(m.own)) {
    keep_row(m, row);
    return 0;
  }

  if (!button.empty()) {
    choose_payment(m, button);
  } else if (m.own.paid_by.is_current() && !removes) {
    type_chosen(m, row);
  } else {
    if (removes) task->reqevent = 0;  // the row goes here, before the others take up what it held
    m.own.tendered.put_amount(removes ? 0 : m.own.tendered.number(row) + (adds ? m.own.change.number() : 0),
                              row);
    tender_typed(m, row);
    if (row < tender_rows(m.own) && leaves_to_finish()) show_rest(m);
  }
  settle_tender(m);
  return 0;
}

void forget_card_data(const nv_fields& at) {
  std::string number = at.card_number.text();
  number.resize(std::max<std::size_t>(number.size(), 5));
  at.card_number.put(mask_card_number(number.data(), 5));
  at.card_expiry.put("");
  at.card_code.put("");
  PWS* const task = current_pws();
  if (!at.card_number.is_current() && !at.card_expiry.is_current() && !at.card_code.is_current()) return;
  for (char* text : {task->edit_text, task->before_text}) {
    explicit_bzero(text, std::strlen(text));
    text_copy_max(text, occ_text(0, task->curprompt, 1), 5);
  }
}

// The rule of the till: what the journal gets as paid was handed over, and no card number reaches a record.
bool check_payments(nv_block& m) {
  const sale_fields& at = m.at;
  if (m.paying_by_card) return true;
  forget_card_data(m.own);
  if (!m.at_till) return true;
  if (at.total.number() != m.tendered_total || at.customer.link() != m.tendered_customer) enter_tender(m);
  for (int row = tender_rows(m.own); row > settled_rows(m.own); --row)
    if (!m.own.payment_result.empty(row))
      return refuse_filing("The card was not accepted. Try again, or choose another way to pay.",
                           m.own.paid_by, row);
  settle_tender(m);
  return true;
}

// The screen is blank for the next customer at once, so the change stays in sight beside its title.
static bool file_at_till(nv_block& m, bool (*file)(document_block&)) {
  const sale_fields& at = m.at;
  const amount change = m.own.change_due.number();
  const bool needs_drawer = m.own.cash.number() != paid_by_cards(m.own) || m.own.cash_back.number();
  const amount total = at.total.number();
  const std::string told = change > 0  ? "change " + money_text(change)
                           : total < 0 ? "refund " + money_text(-total)
                                       : money_text(total);
  if (!file(m)) return false;
  tell_cashier(m, "Sale " + std::string(current_pws()->filed_number[0]) + ": " + told);
  if (needs_drawer) open_drawer_for_sale(m);
  return true;
}

bool file_paid_sale(nv_block& m) { return m.at_till ? file_at_till(m, file_checked) : file_checked(m); }

bool is_sent_back() {
  const PWS* task = current_pws();
  const bool key_or_button =
      task->reqevent == field_event::special_key || task->reqevent == field_event::release;
  return key_or_button && task->has(flag::jump);
}

int finish_sale() {
  nv_block& m = invoice_block();
  if (is_sent_back()) return 0;
  if (m.doc_address && !m.changed) {
    blank_document(m);
    return 0;
  }
  drop_untouched_lines(m);
  return (last_line(m) || m.doc_address) && file_at_till(m, file_document);
}

// Its key lies beside the one that finishes the sale.
int clear_sale() {
  nv_block& m = invoice_block();
  if (m.changed && last_line(m) && !ask_yes_no(message::caution, "Abandon your changes")) {
    current_pws()->raise(flag::jump);
    return 0;
  }
  tell_cashier(m, "");
  clear_document(m);
  return 0;
}

// Where the money goes: the fields of the accounts, and the terms.
#include "alerts/alerts.h"
#include "jobcost/charges.h"
#include "life.h"
#include "modules/document/centres.h"
#include "modules/selling/accounts.h"
#include "modules/selling/orders.h"
#include "tables/defaults.h"
#include "tables/gl.h"
#include "tables/inventory.h"
#include "tables/nv.h"
#include "tables/tj.h"
#include "till.h"

// Accounts --------------------------------------------------------------------------------------------------

static bool fits_field(nv_block& m, field f, const composite_account& a) {
  const auto kind = fixed_int(get::read(T_GL, a.account).get(), gl::fixed::flags);
  if (!a.account) return true;
  if (f == m.at.sales_account && !(kind & gl::flags::receivable))
    m.last_line_account = m.default_line_account = a;
  return fits_foot(a.account, f == m.at.receivable_account, f == m.own.cash_account);
}

// What was billed for a job stays there, whichever other one is typed.
static bool keep_job_billed(const nv_block& m, composite_account& a, int line) {
  const field billed = labelled("JBL");
  if (!a.job || !occ_value(m.working_record, nv::value::job, 1)) return false;
  const charge_line charge{billed ? billed.link(line) : 0,
                           billed ? static_cast<int>(billed.number(line)) : 0};
  const mlDMA job = jobs_of_bill(m.database, m.working_record).of(charge, a.job);
  if (job == a.job) return false;
  a.job = job;
  show_alert(alert::plain,
             ("This is billed for job " + get::number_of(T_JOB, job) + ", and stays there.").c_str());
  return true;
}

std::vector<posting_field> posted_accounts(nv_block& m) {
  const std::vector<int> own = lines_in_own_centres(m);
  return {{m.at.sales_account, own}, {m.at.cost_account, own}, {m.at.stock_account, own},
          m.own.tax_account,         m.own.cash_account,       m.at.receivable_account};
}

// The field of an account was emptied: it has the usual one again, whatever was mistyped there.
static void put_usual_account(nv_block& m, field f, int line) {
  if (f == m.at.cost_account || f == m.at.stock_account) cost_account_emptied(m, f, line);
  if (f == m.own.tax_account) {
    m.tax_account = company_account(m, defaults::accounts::sales_tax);
    look_up_tax(m);
  }
  if (f == m.at.receivable_account) {
    m.ar_account = m.default_ar_account;
    f.put_account(usual_receivable(m));
  }
  if (f == m.own.cash_account) f.put_account(paid_account(m.terms, m.cash_account, m.card_account));
}

int account_field() {
  nv_block& m = invoice_block();
  const field f{current_pws()->curprompt};
  const int line = current_pws()->curline;
  const std::uint32_t how =
      look_up::empty_ok | (f == m.own.centres ? std::uint32_t{account_look_up::only_centres} : 0);
  composite_account a;
  if (!look_up_account(m, m.account_refused, how, a, centres_in(m.own.centres))) return 0;
  if (!fits_field(m, f, a)) {
    refuse(m.account_refused, f, line);
    return 0;
  }
  if (f == m.own.centres) {
    if (!take_typed_centres(m, m.account_refused, f, a, posted_accounts(m))) return 0;
  } else if (f == m.at.sales_account) {
    if (keep_job_billed(m, a, line)) f.put(account_text(a), line);
    if (line_account_typed(m, a, line)) calculate_totals(m, totals::tax_from_rate);
  } else {
    f.put_parts(a, line);
  }
  if (a == composite_account{}) {
    put_usual_account(m, f, line);
    return 0;
  }
  if (f == m.own.tax_account) m.tax_account = a;
  if (f == m.at.receivable_account) m.ar_account = a;
  return 0;
}

// Terms -----------------------------------------------------------------------------------------------------

std::string read_terms(nv_block& m, const std::string& code) {
  char description[100];
  terms_text(terms_mode::read, code.c_str(), &m.terms, description, sizeof description);
  return text_upper(description);
}

static bool is_paid_with_sale(const terms_block& terms) { return terms.flags & terms_flag::paid_at_once; }

// Three of the invoice's flags say what its terms are, and nothing else.
static void mark_document(nv_block& m) {
  m.credit_memo_terms = m.terms.flags & terms_flag::credit_memo;
  m.debit_memo_terms = !m.credit_memo_terms && m.terms.flags & terms_flag::debit_memo;
  std::uint32_t flags = flags_from_text(m.at.flags.text().c_str());
  flags &= ~(nv::flags::credit_memo | nv::flags::debit_memo | nv::flags::as_ordered);
  if (m.credit_memo_terms) flags |= nv::flags::credit_memo;
  if (m.debit_memo_terms) flags |= nv::flags::debit_memo;
  if (m.terms.flags & terms_flag::layaway) flags |= nv::flags::as_ordered;
  char letters[64];
  m.at.flags.put(flags_to_text(flags, letters));
}

// What a card has paid stays paid.
static void move_cash_to_account(nv_block& m, bool was_cash_sale) {
  if (tendered_in(m.own, 1, settled_rows(m.own)) || !may_owe_cash(m, m.own, was_cash_sale)) return;
  if (m.paid_typed) {  // it includes the cash
    const amount cash = in_home_currency(m, m.own.cash.number()),
                 rest = std::max<amount>(std::abs(m.prior_payment) - cash, 0);
    m.prior_payment = m.prior_payment < 0 ? -rest : rest;
  }
  clear_money(m, m.own.cash);
  if (m.at_till && m.stored_loaded) charge_all(m.agreed);
}

// A repair is a credit memo.
void take_terms(nv_block& m, const std::string& code) {
  const bool was_paid = is_paid_with_sale(m.terms);
  std::string description = read_terms(m, code);
  if (m.terms.flags & terms_flag::repair) description = read_terms(m, description + ",CRMEMO");
  m.at.terms.put(description);
  keep_memo_terms(m);
  mark_document(m);
  if (!is_paid_with_sale(m.terms) && (was_paid || m.at.terms.is_current())) move_cash_to_account(m, was_paid);
  put_account_by_terms(m.own, m.terms, m.cash_account, m.card_account);
}

// Whoever must pay cash may also pay by card. For all others a card that no terminal has approved, and
// leaving the customer's own cash terms, need the supervisor.
static std::string allowed_terms(const nv_block& m, const std::string& typed) {
  const PWS* task = current_pws();
  if (is_abandoned()) return typed;  // invoices with these terms are looked for
  const std::string for_cash = "CASH," + typed;
  terms_block wanted;
  terms_text(terms_mode::read, typed.c_str(), &wanted, nullptr, 0);
  const bool by_card = wanted.flags & terms_flag::paid_at_once & ~terms_flag::cash;
  if (m.cash_terms_forced == cash_terms::forced) return for_cash;
  if (by_card && (task->has(flag::card_terms) || !m.at.terms.is_current())) return typed;
  if (by_card) return ask_supervisor() ? typed : task->before_text;
  const bool leaves_cash =
      m.cash_terms_forced == cash_terms::of_customer && !(wanted.flags & terms_flag::cash);
  return leaves_cash && !ask_supervisor() ? for_cash : typed;
}

void count_deposit_as_cash(nv_block& m) {
  while (const int row = row_of_layaway(m)) {
    m.own.paid_by.put(pay_type::cash, row);
    if (row <= m.agreed.rows) text_copy_max(m.agreed.row[row - 1].type, pay_type::cash, 1);
  }
}

// Goods that were laid away are sold on the day when they are fetched, and what is still open is taxed as on
// that day. A day that was typed stays. What was put down for them has paid for a sale then.
void follow_fetching(nv_block& m) {
  if (!(fixed_int(m.working_record, nv::fixed::flags) & nv::flags::as_ordered)) return;
  const std::uint16_t put_down = day_in(m.stored_tj, tj::fixed::date);
  const bool fetched = !(m.terms.flags & terms_flag::layaway);
  if (m.at.date.day() == (fetched ? put_down : m.today_day))
    m.at.date.put_day(fetched ? m.today_day : put_down);
  if (fetched) count_deposit_as_cash(m);
  if (posted_amount(m.working_record, m.stored_tj, nv::text::account_posting)) tax_as_on_day(m);
}

// Whoever has made a credit memo of an invoice by mistake gets that back.
static void offer_invoice(nv_block& m) {
  terms_block typed;
  terms_text(terms_mode::read, m.at.terms.text().c_str(), &typed, nullptr, 0);
  if (m.screen->mode != invoice_screen::memos || !was_edited() || !is_credit_memo(m.working_record) ||
      named_sale(m) || typed.flags & (terms_flag::credit_memo | terms_flag::debit_memo | terms_flag::repair))
    return;
  m.is_no_memo = ask_yes_no(message::caution,
                            "These are the terms of an invoice.\xFE"
                            "Charge the customer with it instead of crediting him");
}

// A debit memo is owed as long as the customer's invoices, unless other terms stand beside the word.
static std::string complete_terms(const nv_block& m) {
  const std::string typed = m.at.terms.text();
  if (!was_edited()) return typed;
  if (typed.empty()) return usual_terms(m);
  const bool lacks_days = !is_abandoned() && m.at.customer.link() && terms_in_words(typed) == "DRMEMO";
  return lacks_days ? usual_terms(m) + "," + typed : typed;
}

int terms_field() {
  nv_block& m = invoice_block();
  if (!may_change(m)) return 0;
  offer_invoice(m);
  const std::string typed = complete_terms(m), allowed = allowed_terms(m, typed);
  take_terms(m, allowed);
  const bool are_refused = terms_in_words(allowed) != terms_in_words(typed);
  if (are_refused) current_pws()->lower(flag::changed);  // what stands there now isn't what he has typed
  if (!named_sale(m)) m.is_memo_by_name = false;
  follow_fetching(m);
  if (m.terms.flags & terms_flag::layaway && m.cash_terms_forced != cash_terms::free) {
    show_alert(alert::refusal, "Name must be a customer");
    take_terms(m, "CASH");
  }
  if (!m.at_till && last_line(m)) calculate_totals(m, totals::tax_as_it_stands);
  return 0;
}

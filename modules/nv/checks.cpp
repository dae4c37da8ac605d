// What an invoice must be to be filed, and the two fields that guard its flags.
#include "alerts/alerts.h"
#include "forex/forex.h"
#include "life.h"
#include "lines.h"
#include "modules/document/centres.h"
#include "modules/document/payments.h"
#include "modules/document/stock_accounts.h"
#include "modules/document/typed.h"
#include "modules/selling/accounts.h"
#include "rightskit/rightskit.h"
#include "screen/screen.h"
#include "tables/ar.h"
#include "tables/defaults.h"
#include "tables/inventory.h"
#include "tables/ko.h"
#include "tables/name.h"
#include "tables/nv.h"
#include "tables/tj.h"
#include "till.h"

namespace {

constexpr char void_by_key[] = "You must use F8 to void a document";
constexpr char not_his_invoice[] = "Invoice doesn't belong to customer";

std::int64_t stored_flags(const nv_block& m) { return fixed_int(m.working_record, nv::fixed::flags); }

void show_flags(const nv_block& m, std::uint32_t flags) {
  char letters[64];
  m.at.flags.put(flags_to_text(flags, letters));
}

bool fields_accepted(const nv_block& m) {
  if (ck_required()) return refuse_filing(nullptr);
  if (is_refused(m.name_refused, "Name error")) return false;
  if (m.at.one_time_name.empty() && !m.at.customer.link()) return refuse_filing("Name error", m.at.customer);
  if (!names_known({m.at.ship_to, m.at.salesman})) return false;
  if (!lines_accepted(m, m.account_refused, m.item_refused)) return false;
  if (m.at.number.empty()) return refuse_filing("Invoice number error", m.at.number);
  if (!m.at.date.day()) return refuse_filing("Date error", m.at.date);
  return tax_rate_fits(m.at.tax_rate);
}

// No amount goes into the books without an account.
bool accounts_given(const nv_block& m) {
  const column amounts(0, m.at.line_amount);
  for (int line = 1; line <= amounts.lines(); ++line)
    if (amounts.number(line) && !m.at.sales_account.link(line))
      return refuse_without_account(defaults::accounts::sales, m.at.sales_account, line);
  const struct {
    field sum, account;
    int usual;
  } foot[] = {{m.at.tax, m.own.tax_account, defaults::accounts::sales_tax},
              {m.own.on_account, m.at.receivable_account, defaults::accounts::receivable},
              {m.own.cash, m.own.cash_account, defaults::accounts::sales_cash}};
  for (const auto& [sum, account, usual] : foot)
    if (sum.number() && !account.link()) return refuse_without_account(usual, account);
  return true;
}

// Who types another account for the stock of a line, or sells from one, is asked: the stock would no longer
// be worth what its accounts are.
bool stock_agrees(const nv_block& m) {
  for (int line = 1, last = last_line(m); line <= last; ++line) {
    const mlDMA item = m.at.item.link(line);
    const field stock = m.at.stock_account, sales = m.at.sales_account, cost = m.at.cost_account;
    const bool has_cost = item ? m.at.shipped.quantity(line) : m.at.cost.number(line);
    if (item && has_cost && is_typed(stock, line) &&
        misses_stock(m, item, stock, line, nv::text::stock_posting))
      return may_miss_stock(item, stock, line);
    const auto is_of_stock = [&](field account, int posting) {  // it may have been typed on the order
      return (is_typed(account, line) || m.own.order.link()) &&
             sells_into_stock(m, item, account, line, posting);
    };
    if (m.at.line_amount.number(line) && is_of_stock(sales, nv::text::sales_posting))
      return may_sell_into_stock(sales, line);
    if (has_cost && is_of_stock(cost, nv::text::cost_posting)) return may_sell_into_stock(cost, line);
  }
  return true;
}

// As it is now, for others sell to him too, and without what this invoice has charged before.
amount balance_without_it(const nv_block& m) {
  const record_ptr who = read_of(m.database, T_NAME, m.at.customer.link());
  const record_ptr customer = read_of(m.database, T_CUSTOMER, occ_value(who.get(), name::value::customer, 1));
  const amount balance = fixed_int(customer.get(), ar::fixed::balance);
  const bool counts = occ_value(m.stored_tj, tj::value::name, 1) == m.at.customer.link() &&
                      !(fixed_int(m.stored_tj, tj::fixed::flags) & tj::flags::voided);
  return balance - (counts ? posted_amount(m.working_record, m.stored_tj, nv::text::account_posting) : 0);
}

// What charges nothing, a cash sale or a credit, is allowed whatever he owes.
bool within_credit_limit(const nv_block& m) {
  amount charged = has_memo_terms(m) ? -m.own.on_account.number() : m.own.on_account.number();
  if (!m.credit_limit || charged <= 0) return true;
  PWS* task = current_pws();
  if (task->has(flag::foreign_currency))
    fx_convert(m.database, m.at.date.day(), nullptr, &charged, fx::to_home);
  if (balance_without_it(m) + charged < m.credit_limit) return true;
  bool may_exceed;
  {
    const flag_scope quiet(task, flag::quiet);
    may_exceed = user_has_right(area::sales, right_to::customers, may::special);
  }
  if (!may_exceed) return refuse_filing("Customer exceeds credit limit. Redo as {CASH} sale");
  return ask_yes_no(message::caution, "Customer exceeds credit limit - file anyway") ||
         refuse_filing(nullptr);
}

// A number that was refused still stands in the field: the order that was meant would stay open. A wrong
// customer is mostly that of the order, too: whichever of the two is put right first, the other one follows.
bool order_is_his(const nv_block& m) {
  if (!m.own.order.link() && !m.own.order.empty())
    return refuse_filing("Which order of the customer is delivered?", m.own.order);
  const record_ptr order = read_of(m.database, T_ORDER, m.own.order.link());
  const mlDMA customer = occ_value(order.get(), ko::value::customer, 1);
  if (!order || customer == m.at.customer.link()) return true;
  const bool was_for_both = m.doc_address && customer == occ_value(m.stored_tj, tj::value::name, 1) &&
                            m.own.order.link() == occ_value(m.working_record, nv::value::order, 1);
  if (!was_for_both) return refuse_filing("Sales order doesn't belong to customer", m.own.order);
  const std::string question = "Sales order " + m.own.order.text() + " is for " +
                               get::number_of(T_NAME, customer) + ".\xFE" +
                               "It needs the new customer, too - file anyway";
  return ask_yes_no(message::caution, question.c_str()) || refuse_filing(nullptr, m.own.order);
}

// Whoever means to take goods back would give more of them away. What isn't kept in stock may be a discount.
bool goods_are_worth_something(const nv_block& m) {
  for (int line = last_line(m); m.changed && !has_memo_terms(m) && line > 0; --line) {
    const bool sells = m.at.price.number(line) < 0 && m.at.shipped.quantity(line, quantity_one) > 0;
    const record_ptr item = get::read(T_ITEM, sells ? m.at.item.link(line) : 0);
    if (!item || !is_kept_in_stock(item.get())) continue;
    const std::string question = "Line " + std::to_string(line) +
                                 " sells goods for less than 0. To take them back,\xFE" +
                                 "enter a quantity below 0 - file anyway";
    return ask_yes_no(message::caution, question.c_str()) || refuse_filing(nullptr, m.at.ordered, line);
  }
  return true;
}

bool has_any_price(const record_buffer* item) {
  using text = inventory::text;
  return occ_count(item, text::price) || occ_count(item, text::markup) ||
         !text_in(item, text::cost_markup).empty() || !text_in(item, text::promotion_price).empty();
}

// The clerk has agreed to that with the invoice that was copied, or has typed 0 on the order.
bool was_free_before(const nv_block& m, int line) {
  if (how_agreed(m.at.price, line) != agreed::by_document) return false;
  const record_ptr order = get::read(T_ORDER, m.own.order.link());
  for (int from = occ_count_values(order.get(), ko::value::item); from > 0; --from)
    if (occ_value(order.get(), ko::value::item, from) == m.at.item.link(line) &&
        !tells_typed(text_in(order.get(), ko::text::lines_typed, from), "UP"))
      return false;
  return true;
}

// Among other lines nobody would notice that a new item, which nobody has priced yet, is given away, or comes
// back for nothing. A typed 0 does so without a word, and so does a memo that names its invoice: it gives
// back what its invoice has charged.
bool goods_are_priced(const nv_block& m) {
  if (!m.changed || m.doc_address || m.own.credited.link() || current_pws()->has(flag::driven)) return true;
  for (int line = 1, last = last_line(m); line <= last; ++line) {
    const bool is_free = !m.at.line_amount.number(line) && m.at.shipped.quantity(line) &&
                         !is_typed(m.at.price, line) && !is_typed(m.at.line_amount, line) &&
                         !is_component(m, line);
    const record_ptr item = get::read(T_ITEM, is_free ? m.at.item.link(line) : 0);
    if (!item || !is_kept_in_stock(item.get()) || has_any_price(item.get()) || was_free_before(m, line))
      continue;
    return may_be_unpriced(m.at.item, m.at.price, line, m.at.shipped.quantity(line) * sign_of(m) < 0);
  }
  return true;
}

// Quantities of what comes back are entered without a minus. A repair may charge.
bool gives_back(const nv_block& m) {
  return !has_memo_terms(m) || m.at.total.number() >= 0 || m.terms.flags & terms_flag::repair ||
         ask_yes_no(message::caution, "This credit memo charges the customer - file anyway") ||
         refuse_filing(nullptr, m.at.ordered);
}

struct part_of_line {
  amount quantity;
  const char* why;  // it differs from the rest
};

bool may_differ(const nv_block& m, const std::function<part_of_line(int line)>& differing) {
  for (int line = last_line(m); line; --line) {
    if (!m.at.line_amount.number(line)) continue;
    const part_of_line part = differing(line);
    if (!part.quantity) continue;
    const std::string question = "Of the " + quantity_text(m.at.shipped.quantity(line, quantity_one)) +
                                 " on line " + std::to_string(line) + ", " + quantity_text(part.quantity) +
                                 part.why + " - file anyway";
    if (!ask_yes_no(message::caution, question.c_str())) return refuse_filing(nullptr, m.at.ordered, line);
  }
  return true;
}

// A line has one price, and one department.
bool comes_back_as_charged(const nv_block& m) {
  const std::vector<amount> by_others = sold_by_others(m);
  return may_differ(m, [&](int line) {
    const amount at_other_price = charged_otherwise(m, line);
    return at_other_price
               ? part_of_line{at_other_price,
                              " had another price or tax.\xFEThat part needs a line of its own"}
               : part_of_line{by_others[line],
                              " came from another department.\xFEThat part needs a line of its own"};
  });
}

bool is_charged_again_as_given_back(const nv_block& m) {
  return may_differ(m, [&](int line) {
    return part_of_line{charged_again_otherwise(m, line), " came back at another\xFEprice or tax"};
  });
}

// Whoever corrects what a job has taken puts the goods back into stock, and may name them here once more.
bool comes_back_once(const nv_block& m) {
  for (int line = last_line(m); line; --line) {
    const amount back = put_back_already(m, line);
    if (back <= 0) continue;
    const std::string question = "Of the goods on line " + std::to_string(line) + ", " + quantity_text(back) +
                                 " came back from the job already.\xFE" + "Take them into stock once more";
    if (!ask_yes_no(message::caution, question.c_str())) return refuse_filing(nullptr, m.at.item, line);
  }
  return true;
}

// The customer may have been changed after the invoice was named.
bool credited_is_his(nv_block& m) {
  if (!credited_is_on_file(m, m.own.credited)) return false;
  take_rate_of_credited(m, credited_sale(m).get(), nv::text::currency, m.at.cost);
  if (!m.own.credited.link()) return true;
  if (!credited_sale(m))
    return credited_is_as_noted(m, m.own.credited, nv::value::centres, m.credited) &&
           is_charged_again_as_given_back(m);
  if (occ_value(m.working_record, nv::value::receipts, 1))
    return refuse_filing("The memo is taken off a receipt. Void that first.", m.own.credited);
  if (customer_of(credited_sale(m).get()) != m.at.customer.link())
    return refuse_filing(not_his_invoice, m.own.credited);
  return credited_is_as_noted(m, m.own.credited, nv::value::centres, m.credited) &&
         comes_back_as_charged(m) && comes_back_once(m) && may_credit(m);
}

// Others may have sold some since the lines were typed.
bool goods_are_there(nv_block& m) {
  const int lacking = keep_to_stock(m);
  return !lacking || refuse_filing(nullptr, m.at.shipped, lacking);
}

mlDMA invoice_numbered(const nv_block& m, const char* typed) {
  const index_handle index = get_global_record()->tables[T_INVOICE][m.database].index[nv::index::number];
  std::uint8_t key[most_key_bytes + 8] = {};
  return index && put_key_text(key, index, 1, typed) ? ixexac(m.database, index, key) : 0;
}

void make_credit_memo(nv_block& m) {
  show_flags(m, flags_from_text(m.at.flags.text().c_str()) | nv::flags::credit_memo);
  m.credit_memo_terms = true;
  m.debit_memo_terms = false;
  if (has_memo_terms(m)) return;
  m.is_memo_by_name = true;
  m.receivable_of_sale = m.at.receivable_account.account();
  m.terms.flags = (m.terms.flags | terms_flag::credit_memo) & ~terms_flag::debit_memo;
  char description[100];
  terms_text(terms_mode::describe, "", &m.terms, description, sizeof description);
  m.at.terms.put(description);
}

}

// F10 from the quantity of a category: its price was never left.
static void share_out_untold(nv_block& m) {
  m.line_busy = true;
  const bool shared = share_out_categories(m, true);
  m.line_busy = false;
  if (!shared) return;
  calculate_totals(m, totals::tax_from_rate);
  number_boxes(m);
}

bool check_invoice(document_block& b) {
  nv_block& m = invoice_of(b);
  keep_memo_terms(m);
  if constexpr (build.by_box) {
    share_out_untold(m);
    name_growers_of_credited(m);
  }
  if (!check_payments(m) || !fields_accepted(m)) return false;
  if (stored_flags(m) & nv::flags::voided) return refuse_filing("Can't alter voided document");
  if (!within_credit_limit(m) || !order_is_his(m) || !goods_are_worth_something(m) || !goods_are_priced(m) ||
      !gives_back(m) || !credited_is_his(m) || !memos_still_fit(m))
    return false;
  if (flags_from_text(m.at.flags.text().c_str()) & nv::flags::voided)
    return refuse_filing(void_by_key, m.at.flags);
  if (m.needs_order_number && m.at.customers_order && m.at.customers_order.empty())
    return refuse_filing("Customer requires purchase order", m.at.customers_order);
  if (!accounts_given(m) || !stock_agrees(m) || !marks_are_named(m) || !serials_are_single(m) ||
      !goods_are_there(m) || !certificates_suffice(m) ||
      !may_leave_payments(m, nv::value::receipts, m.at.customer.link()) ||
      !may_leave_memos(m, m.at.customer.link()) ||
      !may_use_deposit(m, m.at.customer.link(), m.at.sales_account, m.at.line_amount, sign_of(m)) ||
      !may_overpay(m))
    return false;
  put_costs_of_credited(m);
  if (!may_change_exported(m)) return false;
  tell_memos_at_former_rate(m, nv::text::currency);
  return true;
}

bool may_undo_invoice(document_block& b) {
  return may_undo_card_sale(b, invoice_of(b).own) && may_undo_paid_sale(b);
}

std::vector<mlDMA> linked_documents(const document_block& b) {
  const nv_block& m = invoice_of(b);
  std::vector<mlDMA> linked{m.own.order.link(), m.own.credited.link(),
                            occ_value(credited_sale(m).get(), nv::value::job, 1),
                            occ_value(m.working_record, nv::value::order, 1)};
  for (const int list : {nv::value::credited, nv::value::billed, nv::value::receipts, nv::value::job})
    add_links(linked, m.working_record, list);
  return linked;
}

composite_account department_of(const record_buffer* invoice) {
  return invoice ? centres_in(invoice, nv::value::centres) : companys_centre();
}

static void leave_parts_of(const nv_block& m, const credited_parts& sold_for, int line) {
  const composite_account usual = centres_in(m.own.centres);
  for (const field at : {m.at.sales_account, m.at.cost_account, m.at.stock_account}) {
    const composite_account shown = at.account(line);
    composite_account a = shown;
    const mlDMA item = m.at.item.link(line);
    for (const credited_parts::posting& p : sold_for.posted) {
      if (p.item != item || p.to.account != shown.account) continue;
      if (p.to.centres[0] && std::ranges::equal(shown.centres, p.to.centres))
        std::ranges::copy(usual.centres, a.centres);
      if (a.job == p.to.job) a.job = 0;
    }
    if (a.job == sold_for.job_of_all) a.job = 0;
    if (!(a == shown)) at.put_account(a, line);
  }
}

void leave_credited_line(const nv_block& m, int line) {
  const record_ptr sale = m.doc_address ? credited_sale(m) : nullptr;
  if (sale && m.at.item.link(line)) leave_parts_of(m, credited_parts(m, sale.get()), line);
}

// What comes back goes to the account and the department that have sold it, unless others were typed, and is
// given back in the currency in which it was charged.
void put_credited(nv_block& m, mlDMA address) {
  const record_ptr former = read_of(m.database, T_INVOICE, m.own.credited.link()),
                   now = read_of(m.database, T_INVOICE, address);
  const record_ptr credited = credited_sale(m);
  const credited_parts sold_for(m, credited.get());
  for (int line = last_line(m); line; --line) leave_parts_of(m, sold_for, line);
  const std::vector<typed_account> typed = typed_accounts(m, m.at.customer.link());
  change_currency_of_invoice(m, [&] {
    take_currency(m, text_in(former.get(), nv::text::currency), text_in(now.get(), nv::text::currency));
  });
  m.own.credited.put_link(address);
  renew_accounts(m, typed);
  const bool is_same = former && address == head_of(former.get())->address;  // it may have moved since
  if (!m.own.centres ||
      (is_same ? is_typed(m.own.centres) : !(centres_in(m.own.centres) == department_of(former.get()))))
    return;
  change_centres(m.own.centres, department_of(now.get()), posted_accounts(m));
}

// The one whose number was typed. 0, after a message: it can't be credited here.
static mlDMA invoice_to_credit(const nv_block& m) {
  const char* typed = current_pws()->edit_text;
  if (!*typed) return 0;
  const mlDMA address = invoice_numbered(m, typed);
  const record_ptr invoice = read_of(m.database, T_INVOICE, address);
  if (invoice && customer_of(invoice.get()) == m.at.customer.link()) return address;
  if (invoice)
    show_alert(alert::plain, not_his_invoice);
  else
    show_alert(alert::refusal, "Invoice not found");
  return 0;
}

// A new document that names no invoice any more, and is a memo only by having named one.
static void make_sale_again(nv_block& m) {
  if (m.doc_address || !m.is_memo_by_name || !has_memo_terms(m)) return;
  char terms[100];
  text_copy_max(terms, m.at.terms.text().c_str(), sizeof terms - 1);
  list_remove_items(terms, "CRMEMO");
  take_terms(m, terms);
  m.at.receivable_account.put_account(m.receivable_of_sale);
  m.is_memo_by_name = false;
}

static void name_credited(nv_block& m, mlDMA address) {
  put_credited(m, address);
  if (m.own.credited.empty()) make_sale_again(m);
  if (!address) return;
  const record_ptr credited = read_of(m.database, T_INVOICE, address);
  if (!(fixed_int(credited.get(), nv::fixed::flags) & nv::flags::credit_memo)) make_credit_memo(m);
  m.credited = state_of_credited(m, m.own.credited, nv::value::centres);
  m.at.receivable_account.put_account(
      account_of_sale(credited.get(), nv::text::account_posting, m.at.receivable_account.account()));
}

// A memo to nobody yet is for whoever had the invoice. False: he is on hold, the memo is gone.
static bool take_customer_of_credited(nv_block& m) {
  const record_ptr wrong = read_of(m.database, T_INVOICE, m.own.credited.link());
  const bool came_with_wrong = wrong && goes_with_wrong(m, m.at.customer, customer_of(wrong.get()));
  if (!came_with_wrong && (m.at.customer.link() || !m.at.one_time_name.empty())) return true;
  const std::string typed = m.own.credited.text();
  const record_ptr credited = read_of(m.database, T_INVOICE, invoice_numbered(m, typed.c_str()));
  const mlDMA customer = credited ? customer_of(credited.get()) : 0;
  if (customer && customer != m.at.customer.link() && !enter_customer(m, customer)) return false;
  m.own.credited.put(typed);
  return true;
}

// An older memo doesn't tell what was typed on its lines.
static bool has_nobodys_price(const nv_block& m, int line) {
  const std::vector<field> typed = typed_beside(m.at.price, line);
  const auto makes_price = [&m](field f) {
    return f == m.at.price || f == m.at.line_amount || f == m.at.price_code;
  };
  return !typed.empty() && std::ranges::none_of(typed, makes_price);
}

// Prices and marks that were typed stay. The tax is given back at the rate of the invoice, too.
void credit_sale(nv_block& m, mlDMA invoice) {
  const auto listed = [&](int line) { return list_price(m, line, ordered_quantity(m, line)); };
  const bool usual_tax = has_usual_tax(m);
  std::vector<int> as_listed, as_taxed;
  for (int line = last_line(m); line; --line) {
    if (m.at.item.link(line) && (m.at.price.number(line) == listed(line) || has_nobodys_price(m, line)))
      as_listed.push_back(line);
    if (is_taxed_as_usual(m, line)) as_taxed.push_back(line);
  }
  const bool was_credit = static_cast<bool>(credited_sale(m));
  name_credited(m, invoice);
  if ((was_credit || credited_sale(m)) && !is_typed(m.at.salesman))
    put_name(m.at.salesman, usual_salesman(m, customer_record(m.at.customer.link()).get()));
  forget_costs_of_credited(m);
  const amount rate = m.tax_rate;
  look_up_tax(m);
  bool changed = usual_tax || m.tax_rate != rate;
  for (const int line : as_taxed) {
    changed |= !is_taxed_as_usual(m, line);
    mark_taxed(m, line);
  }
  for (const int line : as_listed) {
    if (how_agreed(m.at.price_code, line) == agreed::with_former_customer)
      m.at.price_code.put_linked(m.default_price_code, 0, line);
    const amount before = m.at.line_amount.number(line);
    const auto charged = charged_on_credited(m, line);
    const bool comes_back_whole = charged && charged->quantity == m.at.shipped.quantity(line, quantity_one);
    if (m.at.price.number(line) == listed(line) && !comes_back_whole) continue;
    put_money_or_none(m, m.at.price, listed(line), line);
    clear_money(m, m.at.line_amount, line);
    calculate_line(m, line);
    changed |= m.at.line_amount.number(line) != before;
  }
  if (changed) calculate_totals(m, totals::tax_from_rate);  // a typed tax stays otherwise
}

int credit_invoice() {
  nv_block& m = invoice_block();
  if (is_abandoned() || !current_pws()->has(flag::changed) || !document_edited(m) ||
      !take_customer_of_credited(m))
    return 0;
  m.credited_of_former = 0;
  credit_sale(m, invoice_to_credit(m));
  return 0;
}

// The letters from before the first edit are kept: filing sees by them what the user has taken away.
int flag_field() {
  nv_block& m = invoice_block();
  const PWS* task = current_pws();
  if (is_abandoned() || !task->has(flag::changed) || !document_edited(m)) return 0;
  if (const field kept = m.at.receivable_account.behind(1); kept.empty()) kept.put(task->before_text);
  const std::uint32_t typed = flags_from_text(task->edit_text);
  const auto added = typed & ~stored_flags(m) & ~flags_from_text(task->before_text);
  if (added & nv::flags::voided) {
    show_alert(alert::plain, void_by_key);
    show_flags(m, typed & ~nv::flags::voided);
  } else if (added & nv::flags::credit_memo) {
    show_alert(alert::plain, "You must use Invc to CR field to make credit invoice");
    show_flags(m, typed & ~nv::flags::credit_memo);
  }
  return 0;
}

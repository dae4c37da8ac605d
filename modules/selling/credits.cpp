/*
 * Ties credit memos to the invoices they credit, and keeps what an invoice counts as paid in step
 * with them. Before a document is filed, the stored figures of the invoice and of its other memos
 * are set against the screen, and the clerk is asked where they no longer agree. When it is
 * stored, voided or filed again, the links in both records are changed together with the paid
 * amount and its marks. Amounts come from the journal or, for a sale in the screen's currency,
 * from the figures the customer was told, with signs turned so that both kinds of document can be
 * added up.
 */
#include "credits.h"

#include <algorithm>
#include <map>
#include <set>
#include "alerts/alerts.h"
#include "forex/forex.h"
#include "get/common.h"
#include "grkit/line_worth.h"
#include "modules/document/lines.h"
#include "modules/document/open_orders.h"
#include "modules/document/payments.h"
#include "tables/cr.h"
#include "tables/name.h"
#include "tables/nv.h"
#include "tables/seed_invoice.h"
#include "tables/tj.h"

// The functions below read records through the constants of nv, whichever of the two layouts a
// record has. That holds only while these positions agree, so a field that is newly read from both
// belongs in this list. Two pairs differ in name alone: variety with item, and no_stock with
// as_ordered.
static_assert(seed_invoice::value::credited == nv::value::credited &&
              seed_invoice::value::charged_again == nv::value::charged_again &&
              seed_invoice::value::variety == nv::value::item &&
              seed_invoice::value::receipts == nv::value::receipts &&
              seed_invoice::text::number == nv::text::number &&
              seed_invoice::text::unit_price == nv::text::unit_price &&
              seed_invoice::text::account_posting == nv::text::account_posting &&
              seed_invoice::text::cash_posting == nv::text::cash_posting &&
              seed_invoice::text::sales_posting == nv::text::sales_posting &&
              seed_invoice::text::tax_posting == nv::text::tax_posting &&
              seed_invoice::text::taxable == nv::text::taxable &&
              seed_invoice::fixed::tax_rate.field == nv::fixed::tax_rate.field &&
              seed_invoice::fixed::paid.field == nv::fixed::paid.field &&
              seed_invoice::fixed::flags.field == nv::fixed::flags.field &&
              seed_invoice::flags::voided == nv::flags::voided &&
              seed_invoice::flags::paid_up == nv::flags::paid_up &&
              seed_invoice::flags::credit_memo == nv::flags::credit_memo &&
              seed_invoice::flags::no_stock == nv::flags::as_ordered &&
              seed_invoice::flags::debit_memo == nv::flags::debit_memo);

constexpr std::int64_t memo_flags = nv::flags::credit_memo | nv::flags::debit_memo;

// True for a debit memo as well. Only is_credit_memo decides the sign of an amount, so a debit
// memo counts like an invoice there.
bool is_memo(const record_buffer* invoice) { return fixed_int(invoice, nv::fixed::flags) & memo_flags; }

bool is_credit_memo(const record_buffer* invoice) {
  return fixed_int(invoice, nv::fixed::flags) & nv::flags::credit_memo;
}

// The record keeps the rate in coarser steps than the screen works with. Whoever compares a typed
// rate with this one has to let a difference below per_stored_rate pass as equal.
amount stored_tax_rate(const record_buffer* invoice) {
  return fixed_int(invoice, nv::fixed::tax_rate) * per_stored_rate;
}

// Takes the account from the journal and not from the invoice, whose field merely tells which
// posting it is. `otherwise` stands in where that posting names no account.
composite_account account_of_sale(const record_buffer* sale, int posting,
                                  const composite_account& otherwise) {
  const composite_account posted = posted_account(journal_of(sale).get(), posting_in(sale, posting));
  return posted.account ? posted : otherwise;
}

// The invoice record isn't asked for its customer: the name is in its journal, which is fetched at
// each call.
mlDMA customer_of(const record_buffer* invoice) {
  return occ_value(journal_of(invoice).get(), tj::value::name, 1);
}

amount posted_amount(const record_buffer* invoice, const record_buffer* journal, int posting_field) {
  return posted_amount(journal, posting_in(invoice, posting_field));
}

// What was charged is split between the customer's account and cash, so either posting alone can
// fall short of the total. An invoice has it above zero and a credit memo below, the other way
// round than the postings of sales and tax.
amount posted_total(const record_buffer* invoice, const record_buffer* journal) {
  return posted_amount(invoice, journal, nv::text::account_posting) +
         posted_amount(invoice, journal, nv::text::cash_posting);
}

// What memos give back --------------------------------------------------------------------------------------

bool in_its_currency(const record_buffer* sale, const filed_figures& figures) {
  // Without foreign currency this is false, and callers then go by the home amounts of the
  // journal.
  const PWS* task = current_pws();
  return task->has(flag::foreign_currency) && text_in(sale, figures.currency) == task->fx_code;
}

// Finds out how the discounts of this record were rounded. Lines marked "+" may share one discount
// with the line above, or each may have been rounded alone. The sum is tried the first way; if it
// misses the posted discount, rounds_each_discount is set and goes_on answers no from then on.
filed_sale::filed_sale(const record_buffer* r, const filed_figures& figures, bool in_foreign)
    : record(r),
      journal(journal_of(r)),
      sign(is_credit_memo(r) ? -1 : 1),
      foreign(false),
      of_kind(figures),
      takes_discounts(figures.discount && posted_amount(r, journal.get(), figures.discount_posting)) {
  if (takes_discounts && std::ranges::count(column(r, figures.goes_on).texts, "+")) {
    amount in_full = 0;
    for (int line = column(r, nv::text::sales_posting).lines(); line; --line) in_full += charged(line);
    const amount posted = sign * posted_amount(r, journal.get(), figures.discount_posting);
    rounds_each_discount = in_full - untaxed_total() != posted;
  }
  // Set last, because the trial above compares with a posting in home money, and charged() would
  // give the foreign amounts if this were already true.
  foreign = in_foreign;
}

// Gives what a line charges before discount, above zero for invoice and credit memo alike. An
// invoice line of 100.00 is posted as -100.00 and has sign 1; a credit memo posts it as 100.00 and
// has sign -1: both give 100.00. The foreign column is found by its distance from the currency
// field, which has to be the same in each layout that uses this.
amount filed_sale::charged(int line) const {
  constexpr int amounts = nv::text::foreign_amount - nv::text::currency;
  const int posting = posting_in(record, nv::text::sales_posting, line);
  if (!posting) return 0;
  return foreign ? (of_kind.credits_below_0 ? sign : 1) * number_in(record, of_kind.currency + amounts, line)
                 : -sign * posted_amount(journal.get(), posting);
}

bool filed_sale::goes_on(int line) const {
  const auto same = [&](int field) {
    return text_in(record, field, line) == text_in(record, field, line - 1);
  };
  return of_kind.goes_on && !rounds_each_discount && line > 1 &&
         list_shares_item(occ_text(record, of_kind.goes_on, line), "+") &&
         occ_value(record, nv::value::item, line) == occ_value(record, nv::value::item, line - 1) &&
         same(nv::text::unit_price) && same(of_kind.discount) && same(seed_invoice::text::unit) &&
         same(seed_invoice::text::is_pls);
}

amount filed_sale::less_discount(int line) const {
  const amount worth = charged(line);
  if (!takes_discounts) return worth;
  amount above = 0;
  for (int n = line; goes_on(n); --n) above += charged(n - 1);
  const amount rate = number_in(record, of_kind.discount, line),
               by_rate = discount_on_part(above, true, worth, rate);
  // discount_as_told gets worth and discount with the sign of the document, below zero for a
  // credit memo, and its answer is turned back by the same sign.
  if (!of_kind.told_discount) return worth - by_rate;
  return worth - sign * discount_as_told(text_in(record, of_kind.told_discount, line), sign * worth, rate,
                                         sign * by_rate);
}

// Sums after discount, as tax is charged on what is left. An invoice can have tax and still give 0
// here, if none of its lines is marked; tax_given_back treats that case apart.
amount filed_sale::taxable() const {
  const column taxed(record, nv::text::taxable);
  amount sum = 0;
  for (int line = 1; line <= taxed.lines(); ++line)
    if (taxed[line].starts_with('Y')) sum += less_discount(line);
  return sum;
}

amount filed_sale::untaxed_total() const {
  amount sum = 0;
  for (int line = column(record, nv::text::sales_posting).lines(); line; --line) sum += less_discount(line);
  return sum;
}

amount filed_sale::tax() const {
  constexpr int tax = nv::text::foreign_tax - nv::text::currency;
  return foreign ? (of_kind.credits_below_0 ? sign : 1) * number_in(record, of_kind.currency + tax)
                 : -sign * posted_amount(record, journal.get(), nv::text::tax_posting);
}

// Comes from the journal even when the sale is read in foreign currency. It is home money, so it
// must not be added to a tax() that is foreign.
amount filed_sale::line_tax_in_books() const {
  return of_kind.line_tax_posting ? -sign * posted_amount(record, journal.get(), of_kind.line_tax_posting)
                                  : 0;
}

// The journal has the total in home money only, so a foreign one is put together from lines and
// tax.
amount filed_sale::total() const {
  return foreign ? untaxed_total() + tax() : sign * posted_total(record, journal.get());
}

// Leaves out the document on the screen. Callers take its figures from there, and its stored
// version would count the same goods twice.
std::vector<record_ptr> other_memos(const document_block& b, const record_buffer* sale) {
  std::vector<record_ptr> memos = memos_on(sale);
  std::erase_if(memos, [&](const record_ptr& memo) { return head_of(memo.get())->address == b.doc_address; });
  return memos;
}

// Gives the tax a memo brings back, so that all memos together return what the invoice has charged
// and not a cent more or less. `by_rate` is the plain calculation. It stands where the clerk has
// typed another rate, where the currencies differ and the amounts can't be compared, or where
// nothing taxable comes back.
amount tax_given_back(const document_block& b, const record_buffer* sale, const filed_figures& figures,
                      amount rate, const coming_back& back, amount by_rate) {
  if (std::abs(rate - stored_tax_rate(sale)) >= per_stored_rate) return by_rate;
  const bool foreign = in_its_currency(sale, figures);
  if (!foreign && current_pws()->has(flag::foreign_currency)) return by_rate;
  const filed_sale sold(sale, figures, foreign);
  const amount tax = sold.tax();
  // Tax on an invoice without a taxable line is taken as charged on everything, and then the memos
  // are measured by all their lines, too.
  const bool is_on_all = tax && !sold.taxable();
  const auto taxed_on = [&](const filed_sale& s) { return is_on_all ? s.untaxed_total() : s.taxable(); };
  const amount taxed = taxed_on(sold), taxable = is_on_all ? back.all : back.taxable;
  if (taxable <= 0) return by_rate;
  const std::vector<record_ptr> others = other_memos(b, sale);
  // Tax that doesn't follow from the rate is shared out by amount instead. With 7.00 on 100.00, a
  // memo for 25.00 gets 1.75.
  const bool was_typed = taxed && tax != rounded_product(taxed, rate, rate_one);
  const amount share = was_typed ? rounded_product(tax, taxable, taxed) : by_rate;
  amount open = taxed - taxable, left = tax;
  for (const record_ptr& r : others) {
    const filed_sale memo(r.get(), figures, foreign);
    open -= taxed_on(memo);
    left -= memo.tax();
  }
  const auto cents = static_cast<amount>(others.size());  // that rounding can have cost
  // The memo that brings back the last of it gets the remaining tax. At 7%, an invoice of 3.15 has
  // tax of 0.22, and two memos of 1.05 gave back 0.07 each; the third gets 0.08 instead of 0.07.
  // With other memos, a larger gap than a cent for each of them isn't rounding, and the ordinary
  // share is given.
  return !open && (others.empty() || std::abs(left - share) <= cents) ? left : share;
}

constexpr amount quantity_rounding = quantity_one / 1000;  // of another unit

// What the invoice doesn't sell at all was agreed on otherwise, such as goods given in exchange. "": nothing.
static std::string more_than_sold(const document_block& b, const record_buffer* sale,
                                  const goods_reader& goods_on) {
  // goods_on(nullptr) reads the screen, any other argument a stored record. Lines are added up by
  // name, so goods that are split over several lines are compared as one.
  std::map<std::string, amount> sold, back;
  for (const charged_goods& line : goods_on(sale)) sold[line.name] += line.quantity;
  for (const charged_goods& line : goods_on(nullptr)) back[line.name] += line.quantity;
  std::erase_if(back, [&](const auto& goods) {
    return goods.first.empty() || goods.second <= 0 || sold[goods.first] <= 0;
  });
  // The allowance grows by a thousandth with each memo. If 10 were sold, 4 and 4 have come back
  // and this memo has 3, then 11 is more than 10.003 and the clerk is asked.
  amount rounding = quantity_rounding;
  for (const record_ptr& memo : other_memos(b, back.empty() ? nullptr : sale)) {
    rounding += quantity_rounding;
    for (const charged_goods& line : goods_on(memo.get()))
      if (const auto own = back.find(line.name); own != back.end()) own->second += line.quantity;
  }
  for (const auto& [name, quantity] : back)
    if (quantity > sold[name] + rounding)
      return "The invoice has sold " + quantity_text(sold[name]) + ' ' + name + ".\xFE" + "With this memo " +
             quantity_text(quantity) + " have come back - file anyway";
  return "";
}

// Asks one question at most: the amount comes first, and quantities are looked at only when that
// fits. Everything is reckoned in the sale's currency if the screen has the same, else in home
// money, for which `total` is converted.
bool may_credit(const document_block& b, const record_buffer* sale, const filed_figures& figures,
                amount total, const goods_reader& goods_on) {
  const bool foreign = in_its_currency(sale, figures);
  const filed_sale sold(sale, figures, foreign);
  amount left = sold.total() - (foreign ? total : in_home_currency(b, total));
  for (const record_ptr& r : other_memos(b, sale)) left -= filed_sale(r.get(), figures, foreign).total();
  const bool is_converted = current_pws()->has(flag::foreign_currency);
  // Each line of the invoice may have lost a cent. With 5 lines, a credit that is 5 cents too high
  // passes and one of 6 is asked about. Without foreign currency there is no such allowance.
  const int cents = is_converted ? column(sale, nv::text::sales_posting).lines() : 0;  // lost by rounding
  const std::string question = left < -cents ? "Credit is more than the invoice has charged - file anyway"
                                             : more_than_sold(b, sale, goods_on);
  return question.empty() || ask_yes_no(message::caution, question.c_str()) || refuse_filing(nullptr);
}

// So many of each, by what one was charged at, in cents.
using sold_at_price = std::map<std::pair<std::string, amount>, amount>;

// The price is worked out from the amount charged, so a discount is in it: 3 for 10.00 are kept at
// 3.33. Lines without a quantity have to be left out, as it is the divisor.
static sold_at_price at_prices(const std::vector<charged_goods>& lines) {
  sold_at_price all;
  for (const charged_goods& line : lines)
    if (!line.name.empty() && line.quantity)
      all[{line.name, rounded_product(line.charged, quantity_one, line.quantity)}] += line.quantity;
  return all;
}

static amount quantity_of(const sold_at_price& sold, const std::string& name) {
  amount sum = 0;
  for (const auto& [goods, quantity] : sold)
    if (goods.first == name) sum += quantity;
  return sum;
}

// One line at that rate is enough, even if others sell the same goods at another.
static bool sells_at_tax_of(const std::vector<charged_goods>& lines, const charged_goods& goods) {
  return std::ranges::any_of(lines, [&](const charged_goods& line) {
    return !line.name.empty() && line.name == goods.name &&
           std::abs(line.tax_rate - goods.tax_rate) < per_stored_rate;
  });
}

// The counterpart of may_credit, for a changed invoice: it has to go on selling what its memos
// have brought back. It compares three states: what came back, the invoice as filed and the
// invoice on the screen. A new document or a memo has no filed invoice to compare with. Memos of
// another customer than the one on the screen are passed over.
bool memos_still_fit(const document_block& b, mlDMA customer, const goods_reader& goods_on, field quantity) {
  const record_buffer* const filed = b.doc_address && !is_memo(b.working_record) ? b.working_record : nullptr;
  std::vector<charged_goods> back;
  for (const record_ptr& memo : other_memos(b, filed))
    if (customer_of(memo.get()) == customer)
      std::ranges::copy(goods_on(memo.get()), std::back_inserter(back));
  if (back.empty()) return true;
  const std::vector<charged_goods> before = goods_on(filed), now = goods_on(nullptr);
  const auto ask = [&](const std::string& what, const char* differs) {
    const std::string question =
        what + " came back with a credit memo.\xFEThe invoice " + differs + " now - file anyway";
    return ask_yes_no(message::caution, question.c_str()) || refuse_filing(nullptr, quantity);
  };
  const sold_at_price came_back = at_prices(back);
  sold_at_price sold_before = at_prices(before), sold = at_prices(now);
  for (const auto& [goods, quantity_back] : came_back) {
    const amount had = quantity_of(sold_before, goods.first), has = quantity_of(sold, goods.first);
    // The clerk has agreed on another price for what came back, or the invoice has had a wrong name for it.
    const bool was_agreed = had && !sold_before[goods], was_misnamed = !had;
    // The lesser of what came back and what the invoice had is the measure, so a shortage that was
    // there before isn't asked about again. If 5 came back at 10.00 and 8 were sold at that,
    // selling 4 now brings the question. If the filed invoice had only 3, keeping 3 passes.
    const amount were = was_misnamed ? has : was_agreed ? had : sold_before[goods];
    if ((was_agreed ? has : sold[goods]) + quantity_rounding < std::min(quantity_back, were))
      return ask(quantity_text(quantity_back) + ' ' + goods.first + " at " +
                     get::trimmed(get::pictured("###,###^##", goods.second)),
                 was_agreed ? "doesn't sell so many" : "doesn't sell so many at that price");
  }
  for (const charged_goods& goods : back) {
    // Asks only if this edit has changed the tax: goods that were taxed otherwise before already
    // differed from the memo. Goods the invoice had under no such name are checked against the
    // memo at once.
    const bool was_taxed_so = sells_at_tax_of(before, goods) || !quantity_of(sold_before, goods.name);
    if (was_taxed_so && quantity_of(sold, goods.name) && !sells_at_tax_of(now, goods))
      return ask(goods.name, "taxes it otherwise");
  }
  return true;
}

bool credited_is_on_file(const document_block& b, field credited) {
  if (!credited.link())
    return credited.empty() || refuse_filing("Which invoice of the customer is credited?", credited);
  // An address alone doesn't prove that it is still the same invoice. The number in the record is
  // compared with the one on the screen, without regard to case or blanks at the ends.
  const auto number_of = [](const std::string& typed) { return in_capitals(get::trimmed(typed)); };
  const record_ptr invoice = read_of(b.database, b.kind->table, credited.link());
  return number_of(text_in(invoice.get(), nv::text::number)) == number_of(credited.text()) ||
         refuse_filing("The invoice is no longer on file.", credited);
}

// Boils down what a memo takes over from its invoice to one number, so that a change in the
// meantime shows. Payments and other memos aren't part of it. The hash is good for the running
// program only and must not be stored, as another run may give a different one for the same text.
// 0 stands for no invoice, and for a memo.
static std::size_t state_of_credited(const record_buffer* sale, int centres) {
  if (!sale || is_memo(sale)) return 0;
  std::string state = occ_text(sale, nv::text::unit_price, 0) + std::string(" ") +
                      occ_text(sale, nv::text::taxable, 0) + ' ' + std::to_string(stored_tax_rate(sale)) +
                      ' ' + std::to_string(occ_value(sale, nv::value::salesman, 1));
  for (const int value : {centres, nv::value::item})
    for (int n = occ_count_values(sale, value); n; --n)
      state += ' ' + std::to_string(occ_value(sale, value, n));
  return std::hash<std::string>()(state);
}

std::size_t state_of_credited(const document_block& b, field credited, int centres) {
  return state_of_credited(read_of(b.database, b.kind->table, credited.link()).get(), centres);
}

bool credited_is_as_noted(const document_block& b, field credited, int centres, std::size_t& noted) {
  const record_ptr sale = read_of(b.database, b.kind->table, credited.link());
  // The question about a void document comes only when the clerk names another one than is stored.
  // Filing a memo again doesn't repeat it.
  const bool is_named_anew = credited.link() != occ_value(b.working_record, nv::value::credited, 1),
             is_voided = fixed_int(sale.get(), nv::fixed::flags) & nv::flags::voided;
  const std::string name = (is_memo(sale.get()) ? "Memo " : "Invoice ") + credited.text(),
                    void_question = name + " is void, and " +
                                    (is_memo(sale.get()) ? "gives nothing back" : "charges nothing") +
                                    " - file anyway";
  if (is_named_anew && is_voided && !ask_yes_no(message::caution, void_question.c_str()))
    return refuse_filing(nullptr, credited);
  // Only a new document is compared with the noted state; one that is on file already passes.
  return b.doc_address || order_is_as_noted(noted, state_of_credited(b, credited, centres), name);
}

// Goes with store_credits, which lets go of the memos when the customer of an invoice changes.
// Here the clerk hears of it first, while filing can still be refused.
bool may_leave_memos(const document_block& b, mlDMA customer) {
  const record_buffer* stored = b.working_record;
  const mlDMA former = occ_value(b.stored_tj, tj::value::name, 1);
  if (!stored || is_memo(stored) || former == customer || other_memos(b, stored).empty()) return true;
  const std::string code = text_in(read_of(b.database, T_NAME, former).get(), name::text::code);
  const std::string question = "This is paid by a credit memo of " + code +
                               ". It will stay on that account,\xFE"
                               "and must be applied again - file anyway";
  return ask_yes_no(message::caution, question.c_str()) || refuse_filing(nullptr);
}

namespace {

// What nobody has given back yet, as the customer was told and as the books have it.
struct open_figure {
  amount told = 0, booked = 0;
  int parts = 0;

  // An invoice adds and its memos take off. Say 30.00 was told and booked as 27.43, and three
  // memos of 10.00 were booked at 9.14 each: told is 0, booked is 0.01 and parts is 4, so a cent
  // is missing.
  void add(amount so_told, amount so_booked) {
    told += so_told;
    booked += so_booked;
    ++parts;
  }
  // Each part may have lost a cent. More is another day's rate.
  amount missing() const { return !told && std::abs(booked) <= parts ? booked : 0; }
};

struct open_figures {
  // Reads the record twice, as told and as booked, because the two are rounded apart. Goods are
  // kept by item and not by line, since a memo needn't have the lines of its invoice in the same
  // places.
  void add(const record_buffer* r, const filed_figures& figures) {
    const filed_sale told(r, figures, true), booked(r, figures, false);
    for (int line = column(r, nv::text::sales_posting).lines(); line; --line)
      of_goods[occ_value(r, nv::value::item, line)].add(told.sign * told.less_discount(line),
                                                        booked.sign * booked.less_discount(line));
    of_tax.add(told.sign * told.tax(), booked.sign * (booked.tax() + booked.line_tax_in_books()));
  }
  std::map<mlDMA, open_figure> of_goods;
  open_figure of_tax;
};

}

// It stands behind the currency. 0: the record is in another one than the screen.
static amount stored_rate(const record_buffer* sale, int currency) {
  return in_its_currency(sale, {.currency = currency}) ? number_in(sale, currency + 1) : 0;
}

// Both must have a rate in the screen's currency. A new document has no filed rate that could be a
// former one.
static bool has_former_rate(const document_block& b, const record_buffer* sale, int currency) {
  const amount rate = stored_rate(sale, currency), filed = stored_rate(b.working_record, currency);
  return b.doc_address && rate && filed && rate != filed;
}

// True only if the clerk agrees and the document can be edited. A void memo keeps its rate.
bool follow_rate_of_credited(document_block& b, const record_buffer* sale, int currency) {
  const bool is_voided = fixed_int(b.working_record, nv::fixed::flags) & nv::flags::voided;
  if (!sale || is_voided || !has_former_rate(b, sale, currency)) return false;
  const std::string question = "Invoice " + text_in(sale, nv::text::number) +
                               " has another exchange rate now.\xFE" + "Credit it at that";
  return ask_yes_no(message::caution, question.c_str()) && document_edited(b);
}

void tell_memos_at_former_rate(const document_block& b, int currency) {
  const amount filed = stored_rate(b.doc_address ? b.working_record : nullptr, currency);
  if (!filed) return;
  // Converting exactly one unit gives the rate of the invoice's date itself, which can be compared
  // with the stored ones.
  amount rate = rate_one;
  fx_convert(b.database, day_in(0, b.common.date), nullptr, &rate, fx::to_home);
  if (rate == filed) return;
  for (const record_ptr& memo : other_memos(b, b.working_record)) {
    if (const amount its = stored_rate(memo.get(), currency); !its || its == rate) continue;
    const std::string told = "Memo " + text_in(memo.get(), nv::text::number) +
                             " has the former exchange rate.\xFE" + "File that again, too.";
    show_alert(message::important, told.c_str());
  }
}

void take_rate_of_credited(const document_block& b, const record_buffer* sale, int currency,
                           field unit_costs) {
  if (!current_pws()->has(flag::foreign_currency)) return;
  // The filed amounts stay as they are only if the memo credits the same invoice as before, a rate
  // is kept for its date, and that of the invoice hasn't changed since.
  const auto is_as_stored = [&] {
    return head_of(sale)->address == occ_value(b.working_record, nv::value::credited, 1) &&
           fx_kept_rate(0, b.common.date, current_pws()->fx_code) && !has_former_rate(b, sale, currency);
  };
  if (b.doc_address && (!sale || is_as_stored())) return;
  // The invoice's rate is put in place before keep_home_money deals with the unit costs.
  fx_keep_rate(stored_rate(sale, currency));
  keep_home_money(b, unit_costs);
}

// Shifts cents in the home amounts of a memo, so that goods which came back completely leave
// nothing in the books. The amounts the customer is told stay untouched. There is nothing to do
// without a typed screen in the invoice's currency.
void give_back_at_home(const filing& f, const record_buffer* sale, const filed_figures& figures,
                       const memo_fields& at) {
  record_buffer *const home = f.screen.get(), *const told = f.typed.get();
  if (!told || !sale || text_in(sale, figures.currency) != text_in(told, f.notes.common.currency)) return;
  // Makes what this memo brings back negative, whether the screen shows credits below zero or
  // above, so that it takes off from what is open.
  const int sign = figures.credits_below_0 ? 1 : -1;
  open_figures open;
  open.add(sale, figures);
  for (const record_ptr& memo : other_memos(f.notes, sale)) open.add(memo.get(), figures);

  const auto less_discount = [&](record_buffer* screen, int line) {
    constexpr amount all = 10000;
    const amount worth = at.line_amount.in(screen).number(line);
    return sign * (worth - rounded_product(worth, at.discount.in(screen).number(line), all));
  };
  for (int line = 1; line <= at.line_amount.in(told).lines(); ++line) {
    if (at.line_amount.in(told).empty(line)) continue;
    open_figure& left = open.of_goods[at.item.in(told).link(line)];
    left.add(less_discount(told, line), less_discount(home, line));
    const field amounts = at.line_amount.in(home);
    const amount missing = left.missing(), wanted = less_discount(home, line) - missing;
    // The amount is moved cent by cent, because after a rounded discount one cent more doesn't
    // always change the net by one. The loop is limited for the case that the wanted figure can't
    // be reached. If a line of 9.14 without discount misses a cent, it becomes 9.15.
    for (int cents = 0; missing && less_discount(home, line) != wanted && cents <= 2 * left.parts; ++cents)
      amounts.put_number(amounts.number(line) - (missing > 0 ? sign : -sign), line);
    // Settled now, so a later line of the same item doesn't make up for it again.
    left.booked -= missing;
  }
  open.of_tax.add(sign * at.tax.in(told).number(), sign * at.tax.in(home).number());
  if (const amount missing = open.of_tax.missing())
    at.tax.in(home).put_number(at.tax.in(home).number() - sign * missing);
}

namespace {

// The same field serves both sides: a credit memo has its invoice as the first value, and an
// invoice has a list of its memos.
constexpr int links = nv::value::credited;

amount total_of(const record_buffer* r) { return posted_total(r, journal_of(r).get()); }

// The memo whose goods an invoice charges again, though it was none of its own. Those name the invoice, and
// are taken off it. A void invoice had to let go of them, so it notes this one.
mlDMA charged_again(const record_buffer* invoice) {
  if (fixed_int(invoice, nv::fixed::flags) & nv::flags::voided)
    return occ_value(invoice, nv::value::charged_again, 1);
  // A memo of its own has this invoice as its first link. One that has another there, or none, is
  // the one that is charged again. The list ends at the first empty value.
  for (int n = 1; const mlDMA address = occ_value(invoice, links, n); ++n) {
    const record_ptr memo = read_of(invoice->database, T_INVOICE, address);
    if (is_memo(memo.get()) && occ_value(memo.get(), links, 1) != head_of(invoice)->address) return address;
  }
  return 0;
}

// Only what went to the customer's account pays the invoice; what was handed back in cash doesn't.
// The posting of a credit is below zero, so -50.00 gives 50.00.
amount credit_of(const record_buffer* memo, const record_buffer* journal) {
  if (fixed_int(memo, nv::fixed::flags) & nv::flags::as_ordered) return 0;
  return -posted_amount(memo, journal, nv::text::account_posting);
}

void add_to_paid(record_buffer* invoice, amount credit) {
  const amount paid = fixed_int(invoice, nv::fixed::paid) + credit, total = total_of(invoice);
  put_fixed_int(invoice, nv::fixed::paid, paid);
  if (credit > 0 && paid > total) put_flags(invoice, nv::fixed::flags, nv::flags::paid_up, true);
  // Nothing paid clears the mark whatever the total is. For an invoice that comes to 0, comparing
  // alone would leave it.
  if (credit < 0 && (!paid || paid < total)) put_flags(invoice, nv::fixed::flags, nv::flags::paid_up, false);
}

// The journal tells whether all of it is paid.
bool write_credited(record_ptr& invoice) {
  const int db = invoice->database;
  // The journal is written first, and if that fails the invoice isn't written either.
  if (record_ptr journal = lock_of(db, T_TJ, occ_value(invoice.get(), journal_links, 1))) {
    const amount paid = fixed_int(invoice.get(), nv::fixed::paid);
    const bool is_covered = paid && paid >= posted_total(invoice.get(), journal.get());
    put_flags(journal.get(), tj::fixed::flags, tj::flags::paid, is_covered);
    if (!rcwrtd(db, journal)) return false;
  }
  return rcwrtd(db, invoice);
}

// From the memo's side --------------------------------------------------------------------------------------

void apply_credit(const filing& f, const crediting& c) {
  // Nothing is linked or paid if the named document is a memo itself or belongs to another
  // customer. Otherwise both records must name each other, since take_credit_back and
  // release_memos go by these links.
  record_ptr invoice = lock_of(f.notes.database, T_INVOICE, c.named);
  if (!invoice || is_memo(invoice.get()) || customer_of(invoice.get()) != c.customer) return;
  occ_put_value(f.record.get(), links, 1, c.named);
  const bool in_front = !charged_again(invoice.get());  // the field "Invc to CR" shows the first
  add_link(invoice.get(), links, f.address, in_front);
  add_to_paid(invoice.get(), c.credit);
  write_credited(invoice);
}

void take_credit_back(const filing& f) {
  const record_buffer* memo = f.old_record.get();
  record_ptr invoice = lock_of(f.notes.database, T_INVOICE, occ_value(memo, links, 1));
  // If the invoice doesn't name this memo any more, nothing of it is in the paid amount, and that
  // must stay as it is. What is taken off is the credit of the old record, as that is what was
  // added.
  if (!invoice || !remove_link(invoice.get(), links, f.address)) return;
  add_to_paid(invoice.get(), -credit_of(memo, f.journal.get()));
  write_credited(invoice);
}

// From the invoice's side -----------------------------------------------------------------------------------

// Gives what they have credited.
amount release_memos(const filing& f) {
  amount credits = 0;
  for (int n = occ_count_values(f.old_record.get(), links); n; --n) {
    record_ptr memo = lock_of(f.notes.database, T_INVOICE, occ_value(f.old_record.get(), links, n));
    // The memo that is charged again doesn't name this invoice, so it is passed over here and its
    // credit isn't counted.
    if (!is_memo(memo.get()) || !remove_link(memo.get(), links, f.address)) continue;
    credits += credit_of(memo.get(), journal_of(memo.get()).get());
    rcwrtd(f.notes.database, memo);
  }
  return credits;
}

// Un-voided, it gets back those that are still free. One that is void by now only names it again, and credits
// it when it is un-voided itself. Gives what they credit now.
amount keep_memos(const filing& f, mlDMA customer) {
  const mlDMA not_its_own = charged_again(f.old_record.get());
  amount regained = 0;
  for (int n = 1; const mlDMA address = occ_value(f.old_record.get(), links, n); ++n) {
    record_ptr memo = lock_of(f.notes.database, T_INVOICE, address);
    const std::int64_t flags = fixed_int(memo.get(), nv::fixed::flags);
    if (!(flags & memo_flags) || occ_value(memo.get(), nv::value::receipts, 1)) continue;
    const mlDMA its_invoice = occ_value(memo.get(), links, 1);
    // Its own are those that name this invoice and aren't void. Free ones count only while
    // un-voiding: they name no invoice by now and aren't the memo that is charged again. One with
    // a receipt has been passed over above.
    const bool is_void = flags & nv::flags::voided, is_own = its_invoice == f.address && !is_void,
               is_free = f.unvoiding && !its_invoice && address != not_its_own;
    if ((!is_own && !is_free) || customer_of(memo.get()) != customer) continue;
    if (!is_void) add_link(f.record.get(), links, address);
    // The credit of its own memos is in the paid amount already. Adding it to what is regained
    // would count it twice.
    if (is_own) continue;
    add_link(memo.get(), links, f.address);
    if (!is_void) regained += credit_of(memo.get(), journal_of(memo.get()).get());
    rcwrtd(f.notes.database, memo);
  }
  return regained;
}

// Where the invoice charges no memo's goods again, the field shows the first of its own.
bool shows_own_memo(const record_buffer* stored, mlDMA named) {
  return occ_locate_value(stored, links, named) && named != charged_again(stored);
}
}

// Brings the links up to date for a document that is being stored. The memos an invoice had are
// dealt with first, changing `paid`; then comes what the clerk has named in the field.
void store_credits(const filing& f, const crediting& c, amount& paid) {
  const record_buffer* before = f.old_record.get();
  const bool was_invoice = before && !is_memo(before),
             shows_own = was_invoice && shows_own_memo(before, c.named);
  if (was_invoice && !c.is_memo && customer_of(before) == c.customer)
    paid += keep_memos(f, c.customer);
  else if (was_invoice)
    paid -= release_memos(f);

  // If the field merely shows the first of the invoice's own memos, it must not be linked as one
  // whose goods are charged again.
  if (!c.named || c.named == f.address || shows_own) return;
  if (c.is_credit) {
    apply_credit(f, c);
    return;
  }
  const record_ptr named = read_of(f.notes.database, T_INVOICE, c.named);
  const bool is_charged_again = is_memo(named.get()) && customer_of(named.get()) == c.customer;
  // Here only the link is kept, and no paid amount changes: a memo that isn't a credit names its
  // document, or an invoice names the memo whose goods it charges again.
  if (c.is_memo || is_charged_again) add_link(f.record.get(), links, c.named, true);
}

void take_credits_back(const filing& f, undo why) {
  // Noted before release_memos takes the links apart, because charged_again can't find the memo by
  // them in a void invoice.
  if (why == undo::void_it && !is_memo(f.old_record.get()))
    occ_put_value(f.record.get(), nv::value::charged_again, 1, charged_again(f.old_record.get()));
  if (is_memo(f.old_record.get()))
    take_credit_back(f);
  else if (why != undo::refile)
    add_to_paid(f.record.get(), -release_memos(f));
}

// Links stored memos to an invoice that is on file. One of another customer is skipped and isn't a
// failure. The invoice is written once at the end, when it has all links and credits.
bool apply_memos(const std::vector<record_ptr>& memos, mlDMA address) {
  if (memos.empty()) return true;
  const int db = memos[0]->database;
  record_ptr invoice = lock_of(db, T_INVOICE, address);
  if (!invoice) return false;
  for (const record_ptr& stored : memos) {
    record_ptr memo = lock_of(db, T_INVOICE, head_of(stored.get())->address);
    if (!memo) return false;
    if (customer_of(memo.get()) != customer_of(invoice.get())) continue;
    add_link(memo.get(), links, address, true);
    add_link(invoice.get(), links, head_of(memo.get())->address);
    add_to_paid(invoice.get(), credit_of(memo.get(), journal_of(memo.get()).get()));
    if (!rcwrtd(db, memo)) return false;
  }
  return write_credited(invoice);
}

// Works out the paid amount anew from the memos and receipts themselves, without looking at the
// one the invoice keeps.
amount paid_by_others(const record_buffer* invoice) {
  if (!invoice) return 0;
  amount paid = 0;
  for (const record_ptr& memo : memos_on(invoice))
    paid += credit_of(memo.get(), journal_of(memo.get()).get());
  std::set<mlDMA> receipts;  // one that pays several parts of the invoice may be named as often
  // A receipt with lines of 40.00 and 60.00 for this invoice may be named twice. Read once, its
  // lines give 100.00; read for each naming, they would give 200.00.
  for (int n = occ_count_values(invoice, nv::value::receipts); n; --n)
    receipts.insert(occ_value(invoice, nv::value::receipts, n));
  for (const mlDMA address : receipts) {
    const record_ptr receipt = read_of(invoice->database, T_CR, address);
    if (!receipt || fixed_int(receipt.get(), cr::fixed::flags) & cr::flags::voided) continue;
    for (int line = occ_count_values(receipt.get(), cr::value::paid); line; --line)
      if (occ_value(receipt.get(), cr::value::paid, line) == head_of(invoice)->address)
        paid += number_in(receipt.get(), cr::text::applied, line);
  }
  return paid;
}

// A credit is marked as paid from the start, since nobody is asked for its money. So is an invoice that comes
// to nothing, as one of which nothing is shipped yet.
bool is_paid_sale(const document_block& b) {
  const record_buffer* stored = b.working_record;
  // The mark counts as a payment only if there is a paid amount or a linked document behind it.
  const bool is_only_marked = !fixed_int(stored, nv::fixed::paid) && !occ_value(stored, links, 1);
  return fixed_int(stored, nv::fixed::flags) & nv::flags::paid_up && !is_only_marked;
}

bool may_undo_paid_sale(const document_block& b) {
  return may_undo_paid(b, is_paid_sale(b), nv::fixed::paid, nv::value::receipts);
}

// What a customer has paid belongs in part to the nurseries that grew his flowers, to the trucker and to the
// broker; the rest is the marketer's commission. Each of them gets a check, drawn on the account that takes
// the receipts, and together they come to the receipt.
//
// Each check names the receipt and the payee in its memo. So a second run writes only what the first one has
// not come to, or what a corrected receipt pays beside. Customers also pay in parts: what the checks of
// another receipt have paid isn't paid again.
#include <map>
#include <set>

#include "alerts/alerts.h"
#include "alerts/texts.h"
#include "bookkit/bookkit.h"
#include "driver.h"
#include "get/common.h"
#include "get/get.h"
#include "get/journals.h"
#include "hooks.h"
#include "keyin/keyin.h"
#include "modules/document/records.h"
#include "modules/selling/orders.h"
#include "orders.h"
#include "partners.h"
#include "tables/bq.h"
#include "tables/cd.h"
#include "tables/cr.h"
#include "tables/defaults.h"
#include "tables/ko.h"
#include "tables/name.h"
#include "tables/nv.h"
#include "tables/tj.h"
#include "tables/vb.h"

namespace {

// Checks ----------------------------------------------------------------------------------------------------

constexpr std::string_view order_begins = "QX Order: ", customers_begins = ", Customer BQ: ",
                           costs_begin = "Costs corrected, BQ: ", more_begins = "Paid for more, BQ: ",
                           line_freight_begins = "Line item freight", its_order_begins = ", BQ: ";

// By which a check's line is found again: the order's region and the customer's number for it may have been
// corrected since, and more cases have come.
std::string known_by(const std::string& description) {
  if (const std::size_t order = description.rfind(its_order_begins);
      order != description.npos && description.starts_with(line_freight_begins))
    return std::string(line_freight_begins) + description.substr(order);
  const std::size_t begin = description.find(order_begins), end = description.find(customers_begins);
  if (begin == description.npos || end == description.npos) return description;
  return description.substr(begin, end - begin);
}

// What the nurseries give back of an order, or bear.
bool is_taken_back(const std::string& description) {
  return description.starts_with(costs_begin) || description.starts_with(more_begins) ||
         description.starts_with(line_freight_begins);
}

struct check_line {
  std::string invoice;  // a purchase invoice, or
  int account = 0;      // one of the company's (defaults::accounts), or
  mlDMA owed_on = 0;    // that of a former purchase invoice
  std::string order;    // the sales order that the invoice is for
  std::string description;
  amount cents = 0;
  bool is_paid = false;  // by another check: it only counts for what the receipt is made of
  amount discount = 0;   // the order's own commission, 100 is 1 %

  // What the marketer's commission is taken of.
  amount gross() const { return description.starts_with(costs_begin) ? 0 : cents; }
  amount net() const { return cents - rounded_product(cents, discount, 100'00); }
};
struct check {
  std::string payee;  // a code
  std::vector<check_line> lines;
  bool takes_back = false;  // what he was paid too much for other orders

  amount total(bool with_paid = true, amount (check_line::*worth)() const = &check_line::net) const {
    amount sum = 0;
    for (const check_line& l : lines) sum += with_paid || !l.is_paid ? (l.*worth)() : 0;
    return sum;
  }
};

// What a nursery has got by invoices that a clerk has voided or deleted since, to type them again: by account
// and description.
using sums_on_account = std::map<mlDMA, std::map<std::string, amount>>;

struct payment_plan {
  std::string receipt, customer;
  std::vector<mlDMA> orders;      // that it pays
  amount received = 0, rate = 0;  // of the commission, 100 is 1 %
  std::vector<check> nurseries, others;
  amount commission = 0;
  std::vector<std::string> voided;  // the marketer's checks that give way to a new one
  bool has_errors = false, tells_errors = true;
  std::map<mlDMA, sums_on_account> on_account;  // by nursery
  std::multimap<mlDMA, mlDMA> invoices;         // by order, those that stand; see billed_for()

  // Settings and lines may write his code in small letters.
  check& for_payee(std::vector<check>& all, const std::string& named) {
    const mlDMA who = find_name(named);
    const std::string payee = who ? get::number_of(T_NAME, who) : named;
    const auto found = std::ranges::find(all, payee, &check::payee);
    return found != all.end() ? *found : all.emplace_back(check{payee});
  }
  void report(const std::string& what) {
    has_errors = true;
    if (tells_errors) show_alert(alert::error, ("ERROR: " + what).c_str());
  }
  amount total() const {
    amount sum = 0;
    for (const auto* all : {&nurseries, &others})
      for (const check& c : *all) sum += c.total();
    return sum;
  }
  amount unpaid() const {  // a check can't be negative
    amount sum = 0;
    for (const auto* all : {&nurseries, &others})
      for (const check& c : *all) sum += std::max<amount>(c.total(false), 0);
    return sum;
  }
};

constexpr std::string_view memo_begins = "Receipt ", memo_goes_on = " - ";
std::string memo_of(const std::string& receipt, const std::string& payee) {
  return std::string(memo_begins) + receipt + std::string(memo_goes_on) + payee;
}

amount posted_in(const record_buffer* payment, int posting) {
  const record_ptr journal = get::read(T_TJ, occ_value(payment, cr::value::journal, 1));
  return std::abs(number_in(journal.get(), tj::text::amount, posting));
}
amount discount_in(const record_buffer* receipt, int line) {
  const int posting = static_cast<int>(number_in(receipt, cr::text::discount_posting, line));
  return posting ? posted_in(receipt, posting) : 0;
}

// All that this has written, by receipt.
struct written_checks {
  using key = std::pair<std::string, std::string>;  // payee (today's code) and description
  struct share {
    amount total = 0;
    std::map<key, amount> lines;
    std::map<std::string, std::vector<std::string>> numbers;  // by payee
  };
  std::map<std::string, share> by_receipt;
  std::map<key, std::pair<amount, amount>> of_all;  // what they have paid by such a line, and the discount
  std::map<std::string, std::set<std::string>> payees;           // by description, who has got such a line
  std::map<std::string, std::map<mlDMA, std::string>> invoices;  // by payee, with the line that paid them

  written_checks() {
    index_cursor checks(current_database(), get::index_in(T_CD, cd::index::number));
    for (mlDMA at = checks.all().first(); at; at = checks.next())
      if (const record_ptr r = get::read(T_CD, at);
          r && !(fixed_int(r.get(), cd::fixed::flags) & cd::flags::voided))
        add(r.get(), text_in(r.get(), cd::text::memo));
  }
  amount sum_of(const std::string& receipt, const std::string& payee, const std::string& line) const {
    const auto own = by_receipt.find(receipt);
    if (own == by_receipt.end()) return 0;
    const auto found = own->second.lines.find({payee, line});
    return found == own->second.lines.end() ? 0 : found->second;
  }
  // What the receipt's checks to a nursery have kept back as commission beyond `rate` of what they pay: a
  // clerk has lowered the amount, and left that line as it was.
  amount commission_beyond(const std::string& receipt, const std::string& payee, const std::string& line,
                           amount rate) const {
    const amount taken = -sum_of(receipt, payee, line);
    if (taken <= 0) return 0;
    amount paid = taken;
    for (const auto& [of, cents] : by_receipt.at(receipt).lines)
      if (of.first == payee && !of.second.starts_with(costs_begin)) paid += cents;  // as in gross()
    return std::max<amount>(taken - scaled_product(paid, rate, 10000), 0);
  }
  const std::map<mlDMA, std::string>& invoices_of(const std::string& payee) const {
    static const std::map<mlDMA, std::string> none;
    const auto found = invoices.find(payee);
    return found == invoices.end() ? none : found->second;
  }
  // What all checks to him have paid by such a line, and the discount on that.
  std::pair<amount, amount> paid_less(const std::string& payee, const std::string& line) const {
    const auto found = of_all.find({payee, known_by(line)});
    return found == of_all.end() ? std::pair<amount, amount>() : found->second;
  }
  // By receipt, not this one, whose checks to him have that line.
  std::map<std::string, amount> paid_by_others(const std::string& payee, const std::string& line,
                                               const std::string& not_this) const {
    std::map<std::string, amount> all;
    for (const auto& [receipt, share] : by_receipt)
      if (const auto found = share.lines.find({payee, known_by(line)});
          receipt != not_this && found != share.lines.end())
        all[receipt] = found->second;
    return all;
  }

 private:
  void add(const record_buffer* check, const std::string& memo) {
    const std::size_t end = memo.find(memo_goes_on);
    if (!memo.starts_with(memo_begins) || end == memo.npos) return;
    const record_ptr journal = get::read(T_TJ, occ_value(check, cd::value::journal, 1));
    const std::string payee = get::number_of(T_NAME, occ_value(journal.get(), tj::value::name, 1));
    share& s = by_receipt[memo.substr(memo_begins.size(), end - memo_begins.size())];
    s.total += posted_in(check, static_cast<int>(number_in(check, cd::text::payment_posting)));
    s.numbers[payee].push_back(text_in(check, cd::text::number));
    const column lines(check, cd::text::description);
    for (int n = 1; n <= lines.lines(); ++n) {
      const std::pair line(payee, known_by(lines[n]));
      auto& [paid, less] = of_all[line];
      paid += number_in(check, cd::text::applied, n);
      s.lines[line] += number_in(check, cd::text::applied, n);
      payees[line.second].insert(payee);
      if (const mlDMA invoice = occ_value(check, cd::value::paid, n))
        invoices[payee].try_emplace(invoice, line.second);
      if (const auto discount = static_cast<int>(number_in(check, cd::text::discount_posting, n)))
        less -= number_in(journal.get(), tj::text::amount, discount);
    }
  }
};

std::string company_account(int place) {
  const record_ptr settings(rcone(current_database(), defaults::record));
  return account_text({occ_value(settings.get(), defaults::value::accounts, place)});
}

void fill_check(driven_screen& cd, const payment_plan& p, const check& c) {
  cd.put("NM", c.payee);
  cd.put("BK", company_account(defaults::accounts::sales_cash));
  cd.put("ME", memo_of(p.receipt, c.payee));
  int line = 0;
  for (const check_line& l : c.lines) {
    if (!l.cents || l.is_paid) continue;
    ++line;
    if (!l.invoice.empty()) cd.put("NV", l.invoice, line);
    cd.put("DS", l.description, line);
    cd.put("AM", std::to_string(l.cents), line);
    if (l.discount) cd.put("DI", std::to_string(l.discount), line);
    if (l.account) cd.put("AC", company_account(l.account), line);
    if (l.owed_on) cd.put("AC", account_text({l.owed_on}), line);
  }
}

// One that takes the place of others voids them in the same change: nobody is left without. "": it is filed.
std::string write_check(const payment_plan& p, const check& c, const std::vector<std::string>& voided) {
  driven_screen cd("CD", "payment");
  const auto fill = [&] {
    for (const std::string& number : voided)
      if (!cd.put("NO", number) || !cd.remove('V')) return false;
    fill_check(cd, p, c);
    return true;
  };
  return cd.file(fill) ? "" : cd.why();
}

// "": all are void.
std::string void_checks(const std::vector<std::string>& numbers) {
  if (numbers.empty()) return "";
  driven_screen cd("CD", "payment");
  for (const std::string& number : numbers)
    if (!cd.put("NO", number) || !cd.remove_asking('V'))
      return "Check " + number + " has not been voided.\n" + cd.why();
  return "";
}

// What the receipt's orders come to -------------------------------------------------------------------------

std::string region_of(const record_buffer* order) {
  constexpr std::pair<const char*, const char*> regions[] = {
      {"BOSTON", "MVE "}, {"CHICAGO", "MVM "}, {"MERRIVALE", "MVW "}};
  const record_ptr ship_to = get::read(T_NAME, occ_value(order, ko::value::ship_to, 1));
  for (const auto& [word, prefix] : regions)
    if (get::holds(text_in(ship_to.get(), name::text::name), word)) return prefix;
  return "";
}

std::string order_text(const record_buffer* order) {
  return region_of(order) + std::string(order_begins) + text_in(order, ko::text::number) +
         std::string(customers_begins) + text_in(order, ko::text::customers_order);
}

amount total_of_invoice(const record_buffer* invoice) {
  const record_ptr journal = get::read(T_TJ, occ_value(invoice, vb::value::journal, 1));
  const int posting = static_cast<int>(number_in(invoice, vb::text::account_posting));
  return std::abs(number_in(journal.get(), tj::text::amount, posting));
}

// What has come of a purchase order, or is still to come, at its prices.
struct bought_worth {
  amount received = 0, open = 0;
};
bought_worth worth_of(const record_buffer* order) {
  bought_worth sum;
  for (int line = 1, last = occ_count(order, bq::text::unit_cost); line <= last; ++line) {
    const amount cost = number_in(order, bq::text::unit_cost, line),
                 ordered = quantity_of(occ_text(order, bq::text::ordered, line)),
                 open = quantity_of(occ_text(order, bq::text::open, line));
    sum.received += rounded_quotient(scaled_product(ordered - open, cost, quantity_one), 100);
    sum.open += rounded_quotient(scaled_product(std::max<amount>(open, 0), cost, quantity_one), 100);
  }
  return sum;
}

mlDMA account_at(const record_ptr& journal, amount posting) {
  composite_account a;
  if (journal && posting) trnaccount(journal.get(), static_cast<int>(posting), &a, nullptr, 0);
  return a.account;
}

sums_on_account payments_on_account(mlDMA nursery) {
  sums_on_account all;
  get::for_each_journal(tj::kind::disbursement, nursery, [&](const record_ptr& posted) {
    const record_ptr payment = get::read(T_CD, occ_value(posted.get(), tj::value::document, 1));
    if (!payment || fixed_int(payment.get(), cd::fixed::flags) & cd::flags::voided) return;
    for (int line = occ_count(payment.get(), cd::text::applied); line > 0; --line)
      if (const std::string description = text_in(payment.get(), cd::text::description, line);
          !description.starts_with(more_begins) &&
          !stands(get::read(T_VB, occ_value(payment.get(), cd::value::paid, line)).get()))
        all[account_at(posted, number_in(payment.get(), cd::text::line_posting, line))]
           [known_by(description)] += number_in(payment.get(), cd::text::applied, line);
  });
  return all;
}

sums_on_account& on_account_with(payment_plan& p, mlDMA nursery) {
  const auto [known, is_new] = p.on_account.try_emplace(nursery);
  if (is_new) known->second = payments_on_account(nursery);  // there may be years of checks
  return known->second;
}

// Of what it has got for the order. The clerk may have taken some of it off the new invoice.
amount left_on_account(const std::map<std::string, amount>& sums, const std::string& description) {
  amount for_order = 0, for_all = 0;
  for (const auto& [paid_for, cents] : sums) {
    for_all += cents;
    if (paid_for == description) for_order = cents;
  }
  return std::max<amount>(std::min(for_order, for_all), 0);
}

// `on_account`: what is left of that which he has for the order. Where its price has fallen since it was
// paid, he gets less beside.
void pay_invoice(payment_plan& p, const std::string& payee, const record_buffer* order,
                 const record_buffer* invoice, amount& on_account) {
  const amount owed = total_of_invoice(invoice),
               paid_on_it = std::abs(fixed_int(invoice, vb::fixed::paid)),  // also by hand
      taken = std::clamp<amount>(owed - paid_on_it, 0, on_account), paid = paid_on_it + taken;
  on_account -= taken;
  for (const auto& [cents, is_paid] : {std::pair(paid, true), std::pair(owed - paid, false)})
    if (cents)
      p.for_payee(p.nurseries, payee)
          .lines.push_back({.invoice = text_in(invoice, vb::text::number),
                            .order = text_in(order, ko::text::number),
                            .description = order_text(order),
                            .cents = cents,
                            .is_paid = is_paid});
}

void take_more_back(payment_plan& p, const std::string& payee, const record_buffer* order, mlDMA owed_on,
                    amount cents) {
  p.for_payee(p.nurseries, payee)
      .lines.push_back({.owed_on = owed_on,
                        .description = std::string(more_begins) + text_in(order, ko::text::number),
                        .cents = -cents});
}

constexpr amount tolerated = 10;

// Flowers may come in parts, each with an invoice. Where these don't add up to what has come, one was entered
// twice: the first one counts.
void pay_nursery(payment_plan& p, const record_buffer* order, mlDMA nursery) {
  const record_ptr who = get::read(T_NAME, nursery);
  const partner to{nursery, text_in(who.get(), name::text::code), text_in(who.get(), name::text::name)};
  const std::string number = text_in(order, ko::text::number) + "-" + to.code;
  const mlDMA bought = purchase_order_to(nursery, text_in(order, ko::text::number));
  if (!bought) return p.report(text_in(order, ko::text::number) + "\nNursery BQ is missing for " + to.name);
  std::vector<record_ptr> invoices;
  for (const mlDMA at : invoices_of(bought)) invoices.push_back(get::read(T_VB, at));
  if (invoices.empty()) return p.report(to.name + "\nPurchase invoice missing for\npurchase order " + number);
  const auto number_at = [&](int n) { return text_in(invoices[n].get(), vb::text::number); };
  const amount came = worth_of(get::read(T_BQ, bought).get()).received;
  const auto add_up = [&] {
    amount owed = 0;
    for (const record_ptr& invoice : invoices) owed += total_of_invoice(invoice.get());
    return std::abs(owed - came) < std::ssize(invoices);  // each is rounded by itself
  };
  if (invoices.size() > 1 && !add_up()) {
    p.report("Two purchase invoices for BQ " + number + "\nVB: " + number_at(0) + "\nVB: " + number_at(1));
    invoices.resize(1);
  }
  if (!add_up())
    p.report(to.name + "\nPurchase invoice " + number_at(0) + "\nAmount doesn't match purchase order.");
  const mlDMA owed_on =
      account_at(journal_of(invoices[0].get()), number_in(invoices[0].get(), vb::text::account_posting));
  amount on_account = left_on_account(on_account_with(p, nursery)[owed_on], known_by(order_text(order)));
  for (const record_ptr& invoice : invoices) pay_invoice(p, to.code, order, invoice.get(), on_account);
  take_more_back(p, to.code, order, owed_on, on_account);  // an invoice was paid, and typed again with less
}

// Its flowers come from others after all: a clerk has taken back the invoices that were paid.
void take_all_back(payment_plan& p, const record_buffer* order, mlDMA nursery, const std::string& payee) {
  for (const auto& [owed_on, sums] : on_account_with(p, nursery))
    if (const amount more = left_on_account(sums, known_by(order_text(order))); more)
      take_more_back(p, payee, order, owed_on, more);
}

// Freight and the broker's share stand on the order's lines, for one of each.
amount sum_of_lines(const record_buffer* order, int field) {
  amount sum = 0;
  for (int line = 1, last = occ_count(order, field); line <= last; ++line)
    sum += rounded_product(number_in(order, field, line),
                           quantity_of(occ_text(order, ko::text::ordered, line)), quantity_one);
  return sum;
}

// What the order has been billed with so far, whichever receipts pay that, and whoever the invoices are to
// now.
struct billed {
  struct share {
    amount freight = 0, cases = 0;
  };
  std::map<std::string, share> growers;  // whose lines bear freight, by today's code
  amount discount = 0;                   // that the customer has taken

  void add(const record_buffer* invoice) {
    for (int line = 1, last = occ_count(invoice, nv::text::column_4); line <= last; ++line) {
      const mlDMA grower = find_name(text_in(invoice, nv::text::column_0, line));
      const amount freight = number_in(invoice, nv::text::column_4, line);
      if (!freight || !grower) continue;
      share& s = growers[get::number_of(T_NAME, grower)];
      s.freight += freight;
      s.cases += quantity_of(occ_text(invoice, nv::text::shipped, line));
    }
    for (int n = occ_count_values(invoice, nv::value::receipts); n > 0; --n) {
      const record_ptr receipt = get::read(T_CR, occ_value(invoice, nv::value::receipts, n));
      if (!receipt || fixed_int(receipt.get(), cr::fixed::flags) & cr::flags::voided) continue;
      for (int line = occ_count_values(receipt.get(), cr::value::paid); line > 0; --line)
        if (occ_value(receipt.get(), cr::value::paid, line) == head_of(invoice)->address)
          discount += discount_in(receipt.get(), line);
    }
  }
};

std::multimap<mlDMA, mlDMA> invoices_by_order() {
  constexpr std::uint32_t apart = nv::flags::voided | nv::flags::credit_memo;  // for these see take_credit()
  std::multimap<mlDMA, mlDMA> all;
  index_cursor invoices(current_database(), get::index_in(T_INVOICE, nv::index::number));
  for (mlDMA at = invoices.all().first(); at; at = invoices.next())
    if (const record_ptr r = get::read(T_INVOICE, at); r && !(fixed_int(r.get(), nv::fixed::flags) & apart))
      if (const mlDMA order = occ_value(r.get(), nv::value::order, 1)) all.emplace(order, at);
  return all;
}

template <typename F>
void for_each_billing(payment_plan& p, mlDMA order, const F& f) {
  if (p.invoices.empty()) p.invoices = invoices_by_order();
  const auto [first, last] = p.invoices.equal_range(order);
  for (auto at = first; at != last; ++at)
    if (const record_ptr invoice = get::read(T_INVOICE, at->second); invoice) f(invoice.get());
}

billed billed_for(payment_plan& p, const record_buffer* order) {
  billed sale;
  for_each_billing(p, head_of(order)->address, [&](const record_buffer* invoice) { sale.add(invoice); });
  return sale;
}

void take_line_freight(payment_plan& p, const billed& sale, const std::string& order) {
  for (const auto& [grower, s] : sale.growers)
    p.for_payee(p.nurseries, grower)
        .lines.push_back({.account = defaults::accounts::freight,
                          .description = std::string(line_freight_begins) + ", " + quantity_text(s.cases) +
                                         " Cases" + std::string(its_order_begins) + order,
                          .cents = -s.freight});
}

// "": nobody gets the freight, or `is_missing`.
std::string trucker_of(const record_buffer* order, bool& is_missing) {
  const std::string ship_via = get::upper(trimmed(text_in(order, ko::text::ship_via)));
  const bool is_own = ship_via.find("OWN TRUCK") != ship_via.npos;
  const std::string code = is_own ? "" : get::number_of(T_NAME, find_search_name(ship_via.substr(0, 10)));
  is_missing = !is_own && code.empty();
  return code;
}
std::string trucker_of(payment_plan& p, const record_buffer* order) {
  bool is_missing = false;
  const std::string code = trucker_of(order, is_missing);
  if (is_missing)
    p.report(text_in(order, ko::text::number) + "\nThere is freight, but no trucker " +
             get::upper(trimmed(text_in(order, ko::text::ship_via))));
  return code;
}

std::string broker_of(payment_plan& p, const record_buffer* order) {
  const mlDMA broker = find_name(get::setting("BROKER ID"));
  if (!broker)
    p.report(text_in(order, ko::text::number) + "\nThere is a commission, but no broker (BROKER ID)");
  return get::number_of(T_NAME, broker);
}

// To a tenth of a percent; 100 is 1 %.
amount discount_rate(amount discount, amount of) {
  constexpr amount tenth = 10, whole = 100'00;
  return std::clamp<amount>(rounded_quotient(discount * whole / tenth, of) * tenth, 0, whole);
}

// The costs may have been corrected since something was paid. The rest bears what that has borne too little,
// or less; what is left then is settled beside it.
void bear_costs(check& c, const std::string& order, amount rate, amount paid, amount borne) {
  constexpr amount whole = 100'00;
  const amount too_much = borne - rounded_product(paid, rate, whole);
  const bool is_corrected = paid >= 0 && std::abs(too_much) > tolerated + paid / 1000;  // the rates' rounding
  amount open = 0, back = is_corrected ? too_much : 0, rate_of_rest = rate;
  for (const check_line& l : c.lines) open += l.order == order && !l.is_paid ? l.cents : 0;
  if (back && open > 0) {
    const amount rest = rounded_product(open, rate, whole) - back;
    rate_of_rest = discount_rate(rest, open);
    back = std::clamp<amount>(rest, 0, open) - rest;
  }
  for (check_line& l : c.lines)
    if (l.order == order)
      l.discount = l.is_paid && is_corrected && paid ? discount_rate(borne, paid) : rate_of_rest;
  c.lines.push_back({.account = defaults::accounts::purchases,
                     .description = std::string(costs_begin) + order,
                     .cents = back});
}

// Where an order names the nurseries' own prices, freight, broker and the customer's discount come out of
// them: each invoice is paid less that share, to a tenth of a percent. `to_come` is what the nurseries
// haven't delivered yet, and bears its part then. Freight that the sales invoices have on their lines is
// taken from its growers by itself instead.
void share_costs(payment_plan& p, const written_checks& written, const record_buffer* order, amount to_come) {
  const std::string number = text_in(order, ko::text::number);
  const amount own_prices = sum_of_lines(order, ko::text::column_5);
  const billed sale = own_prices ? billed_for(p, order) : billed();
  const amount freight = sum_of_lines(order, ko::text::column_4),
               costs = sum_of_lines(order, ko::text::column_6) + sale.discount;
  amount owed = to_come;
  for (const check& c : p.nurseries)
    for (const check_line& l : c.lines) owed += l.order == number ? l.cents : 0;
  const bool has_costs = own_prices && own_prices - costs - freight < owed;
  const bool by_line = has_costs && !sale.growers.empty();
  if (by_line) take_line_freight(p, sale, number);
  const amount net = own_prices - costs - (by_line ? 0 : freight);
  const amount rate = has_costs ? discount_rate(owed - net, owed) : 0;
  for (check& c : p.nurseries) {
    auto [paid, borne] = written.paid_less(c.payee, order_text(order));
    for (const check_line& l : c.lines)
      if (l.description == std::string(more_begins) + number) paid += l.cents;
    bear_costs(c, number, rate, paid, borne);
  }
}

constexpr std::string_view freight_begins = "Freight Charges, BQ: ", share_begins = "Broker Commission, BQ: ";

// What the order owes him. Whoever has got that before has a line, too: another trucker may have carried the
// flowers after all, or nobody.
void pay_other(payment_plan& p, const written_checks& written, const std::string& payee,
               const check_line& line) {
  const auto before = written.payees.find(line.description);
  std::set<std::string> all = before == written.payees.end() ? std::set<std::string>() : before->second;
  if (line.cents) all.insert(payee);
  for (const std::string& who : all) {
    check_line& own = p.for_payee(p.others, who).lines.emplace_back(line);
    if (who != payee) own.cents = 0;
  }
}

void pay_order(payment_plan& p, const written_checks& written, const record_buffer* order) {
  std::vector<mlDMA> nurseries;
  for (int line = 1, last = occ_count_values(order, ko::value::item); line <= last; ++line)
    if (const mlDMA who = occ_value(order, ko::value::nursery, line);
        who && std::ranges::find(nurseries, who) == nurseries.end())
      nurseries.push_back(who);
  const std::string number = text_in(order, ko::text::number);
  amount to_come = 0;
  for (const mlDMA who : nurseries) {
    pay_nursery(p, order, who);
    if (const record_ptr bought = get::read(T_BQ, purchase_order_to(who, number)); bought)
      to_come += worth_of(bought.get()).open;
  }
  if (const auto paid = written.payees.find(known_by(order_text(order))); paid != written.payees.end())
    for (const std::string& payee : paid->second)
      if (const mlDMA who = find_name(payee); who && std::ranges::find(nurseries, who) == nurseries.end())
        take_all_back(p, order, who, payee);
  share_costs(p, written, order, to_come);
  const amount freight = sum_of_lines(order, ko::text::column_4),
               share = sum_of_lines(order, ko::text::column_6);
  const std::string trucker = freight ? trucker_of(p, order) : "", broker = share ? broker_of(p, order) : "";
  pay_other(p, written, trucker,
            {.account = defaults::accounts::freight,
             .description = std::string(freight_begins) + number,
             .cents = trucker.empty() ? 0 : freight});
  pay_other(p, written, broker,
            {.account = defaults::accounts::purchases,
             .description = std::string(share_begins) + number,
             .cents = share});
}

constexpr std::string_view credit_begins = "Credit taken on ";

// A credit memo's lines name the nursery whose flowers were bad.
void take_credit(payment_plan& p, const record_buffer* memo) {
  const record_ptr journal = get::read(T_TJ, occ_value(memo, nv::value::journal, 1));
  for (int line = 1, last = occ_count(memo, nv::text::sales_posting); line <= last; ++line) {
    const int posting = static_cast<int>(number_in(memo, nv::text::sales_posting, line));
    const amount cents = posting ? std::abs(number_in(journal.get(), tj::text::amount, posting)) : 0;
    if (!cents) continue;
    const std::string nursery = text_in(memo, nv::text::column_0, line);
    if (!find_name(nursery))
      return p.report("Credit Memo " + text_in(memo, nv::text::number) + " is missing a Nursery ID");
    p.for_payee(p.nurseries, nursery)
        .lines.push_back({.account = defaults::accounts::purchases,
                          .description = std::string(credit_begins) + text_in(memo, nv::text::number),
                          .cents = -cents});
  }
}

amount rate_for(const std::string& customer) {
  constexpr amount usual = 500;
  for (const std::string& keyword : {customer + "commission", std::string("defaultcommission")})
    if (const std::string rate = get::setting(keyword.c_str()); !rate.empty())
      return std::atoll(rate.c_str());
  return usual;
}

// By description; lines that name no invoice are known by that.
using paid_lines = std::map<std::string, amount>;

// Leaves of the check's lines what they come to beyond what was paid: freight or a credit memo was corrected
// since. Where that was too much, he gets less beside.
void leave_out_paid(check& c, const paid_lines& paid) {
  std::map<std::string, check_line> open;
  std::erase_if(c.lines, [&](const check_line& l) {
    const auto had = paid.find(l.description);
    if (had == paid.end() || (!l.invoice.empty() && !l.is_paid)) return false;
    if (!l.invoice.empty()) return true;
    check_line rest = l;
    rest.cents = -had->second;
    open.try_emplace(l.description, rest).first->second.cents += l.cents;
    return true;
  });
  for (const auto& [text, rest] : open) c.lines.push_back(rest);
}

// The receipt's own checks tell by their lines what they have paid, and invoices by themselves.
void mark_written(payment_plan& p, const written_checks& written) {
  const auto own = written.by_receipt.find(p.receipt);
  if (own == written.by_receipt.end()) return;
  for (auto* all : {&p.nurseries, &p.others})
    for (check& c : *all) {
      paid_lines paid;
      for (const check_line& l : c.lines)
        if (const auto had = own->second.lines.find({c.payee, known_by(l.description)});
            l.invoice.empty() && had != own->second.lines.end())
          paid[l.description] = had->second;
      leave_out_paid(c, paid);
      for (const auto& [text, cents] : paid)
        c.lines.push_back({.description = text, .cents = cents, .is_paid = true});
    }
}

// The commission stays with the marketer: it is taken off each nursery's check, and put into his own.
void take_commissions(payment_plan& p, const written_checks& written) {
  const std::string text = "Desmotek commission at " + get::trimmed(get::pictured("##^##%", p.rate));
  for (check& c : p.nurseries) {
    const amount all = scaled_product(c.total(true, &check_line::gross), p.rate, 10000);
    amount unpaid = scaled_product(c.total(false, &check_line::gross), p.rate, 10000);
    if (unpaid > 0)
      unpaid = std::max<amount>(unpaid - written.commission_beyond(p.receipt, c.payee, text, p.rate), 0);
    p.commission += std::max<amount>(all, 0);  // who owes more than he gets has no check
    c.lines.push_back({.account = defaults::accounts::sales, .description = text, .cents = -unpaid});
    c.lines.push_back({.cents = unpaid - all, .is_paid = true});
  }
}

// A check can't be negative: what a nursery's credit memos come to beyond its flowers stays owed.
void leave_out_debtors(payment_plan& p) {
  for (check& c : p.nurseries) {
    const bool has_credits = std::ranges::any_of(
        c.lines, [](const check_line& l) { return l.description.starts_with(credit_begins); });
    if (c.total() >= 0 || !has_credits) continue;
    p.report(c.payee + "\nIts credit memos exceed what it gets by $" +
             get::trimmed(get::pictured("###,###^##", -c.total())));
    c.lines.clear();
  }
}

// What somebody was paid too much, and no check of this receipt can take back.
void tell_of_excess(payment_plan& p) {
  for (auto* all : {&p.nurseries, &p.others})
    for (check& c : *all) {
      if (const amount excess = -c.total(false); excess > tolerated)
        show_alert(alert::plain, (c.payee + " has got $" + get::trimmed(get::pictured("###,###^##", excess)) +
                                  " more than it is owed now.\nThe next check to it can take that off.")
                                     .c_str());
      if (c.total() < 0) c.lines.clear();  // by another receipt: this one has nothing of that
    }
}

// What he has got too much by such a line of his checks, as its order stands now; below 0: too little.
amount excess_of(const std::string& payee, const std::string& line, amount paid) {
  const bool is_freight = line.starts_with(freight_begins);
  if (!is_freight && !line.starts_with(share_begins)) return 0;
  const std::string number = line.substr((is_freight ? freight_begins : share_begins).size());
  const record_ptr order = get::read(T_ORDER, get::find_exact(T_ORDER, ko::index::number, number));
  if (!order) return 0;
  const amount owed = sum_of_lines(order.get(), is_freight ? ko::text::column_4 : ko::text::column_6);
  bool is_missing = false;
  const bool is_his = !is_freight || !owed || trucker_of(order.get(), is_missing) == payee;
  return is_missing ? 0 : paid - (is_his ? owed : 0);
}

// He gets less now, if the user agrees, but no less than nothing.
void take_off(check& c, amount excess, amount shown, const std::vector<check_line>& lines) {
  const amount open = c.total(false);
  if (excess <= tolerated || open <= 0) return;
  const std::string question = c.payee + " has got $" + get::trimmed(get::pictured("###,###^##", shown)) +
                               " too much for other orders.\nTake that off this check";
  if (!ask_yes_no(message::plain, with_backslashes(question).c_str())) return;
  c.takes_back = true;
  amount left = std::min(excess, open);
  for (check_line l : lines) {
    l.cents = std::max(l.cents, -left);
    left += l.cents;
    c.lines.push_back(l);
  }
}

// What one check to a nursery would take off for an order, beyond what it pays for its flowers.
std::vector<check_line> left_to_take_back(const written_checks& written, const check& c) {
  amount open = 0;
  std::vector<check_line> lines;
  for (check_line l : c.lines) {
    if (l.invoice.empty()) l.cents -= written.paid_less(c.payee, l.description).first;
    if (l.cents > 0 && !l.is_paid) open += l.net();
    if (l.cents < 0 && l.invoice.empty()) lines.push_back(l);
  }
  for (check_line& l : lines) {
    const amount borne = std::min(open, -l.cents);
    l.cents += borne;
    open -= borne;
  }
  std::erase_if(lines, [](const check_line& l) { return !l.cents; });
  return lines;
}

// By nursery, of orders that have changed since it was paid for them, or whose last costs weren't known: the
// customer took a discount on a later invoice, for instance. Orders with errors are left to a receipt that
// pays them.
std::map<std::string, std::vector<check_line>> taken_back_of_other_orders(const payment_plan& p,
                                                                          const written_checks& written) {
  constexpr int year = 366;
  std::map<std::string, std::vector<check_line>> all;
  payment_plan other = p;
  other.tells_errors = false;
  for (const auto& [line, payees] : written.payees) {
    if (!line.starts_with(order_begins) ||
        std::ranges::none_of(p.nurseries, [&](const check& c) { return payees.contains(c.payee); }))
      continue;
    const mlDMA at = get::find_exact(T_ORDER, ko::index::number, line.substr(order_begins.size()));
    const record_ptr order = get::read(T_ORDER, at);
    if (!order || std::ranges::find(p.orders, at) != p.orders.end() ||
        day_in(order.get(), ko::fixed::date) + year < today())
      continue;
    other.has_errors = false;
    other.nurseries.clear();
    pay_order(other, written, order.get());
    if (other.has_errors) continue;
    for (const check& c : other.nurseries)
      if (payees.contains(c.payee))
        std::ranges::move(left_to_take_back(written, c), std::back_inserter(all[c.payee]));
  }
  return all;
}

// Flowers of other orders turned out to be cheaper after the nursery had got their price, less commission, or
// to be fewer, or to bear more costs.
void take_prices_back(payment_plan& p, const written_checks& written) {
  const auto others = taken_back_of_other_orders(p, written);
  for (check& c : p.nurseries) {
    const auto is_of_receipt = [&, all = c.lines](const std::string& line) {
      return std::ranges::any_of(all, [&](const check_line& l) { return known_by(l.description) == line; });
    };
    amount excess = 0;
    std::vector<check_line> lines;
    std::set<std::string> taken;
    for (const auto& [address, line] : written.invoices_of(c.payee)) {
      const record_ptr invoice = get::read(T_VB, address);
      if (!stands(invoice.get()) || is_of_receipt(line)) continue;
      const amount more =
          std::abs(fixed_int(invoice.get(), vb::fixed::paid)) - total_of_invoice(invoice.get());
      const auto [paid, borne] = written.paid_less(c.payee, line);
      const amount discount = paid > 0 ? discount_rate(borne, paid) : 0;
      excess += more;
      if (more > 0)
        lines.push_back({.invoice = text_in(invoice.get(), vb::text::number),
                         .description = line,
                         .cents = -more,
                         .discount = discount});
      if (const amount back = written.sum_of(p.receipt, c.payee, line); back < 0 && taken.insert(line).second)
        c.lines.push_back({.description = line, .cents = back, .is_paid = true, .discount = discount});
    }
    amount commissioned = excess;
    if (const auto own = others.find(c.payee); own != others.end())
      for (const check_line& l : own->second) {
        excess -= l.cents;
        commissioned -= l.gross();
        lines.push_back(l);
      }
    if (const auto own = written.by_receipt.find(p.receipt); own != written.by_receipt.end())
      for (const auto& [of, cents] : own->second.lines)
        if (of.first == c.payee && cents < 0 && is_taken_back(of.second) && !is_of_receipt(of.second))
          c.lines.push_back({.description = of.second, .cents = cents, .is_paid = true});
    take_off(c, excess, excess - scaled_product(commissioned, p.rate, 10000), lines);
  }
}

// Freight or commission of other orders was lowered after the trucker or broker had got it: he gets less now.
void take_excess_back(payment_plan& p, const written_checks& written) {
  for (check& c : p.others) {
    const auto is_of_receipt = [&](const std::string& line) {
      return std::ranges::find(c.lines, line, &check_line::description) != c.lines.end();
    };
    amount excess = 0;
    std::vector<check_line> all;
    for (const auto& [line, payees] : written.payees) {
      if (!payees.contains(c.payee) || is_of_receipt(line)) continue;
      const amount more = excess_of(c.payee, line, written.paid_less(c.payee, line).first);
      excess += more;
      const int account =
          line.starts_with(freight_begins) ? defaults::accounts::freight : defaults::accounts::purchases;
      if (more > 0) all.push_back({.account = account, .description = line, .cents = -more});
      // What this receipt has taken back before is the marketer's.
      if (const amount taken = written.sum_of(p.receipt, c.payee, line); taken < 0)
        c.lines.push_back({.description = line, .cents = taken, .is_paid = true});
    }
    take_off(c, excess, excess, all);
  }
}

// He has drawn his share, and since then a nursery or trucker is owed more.
bool gives_way(payment_plan& p, const written_checks& written, const std::string& marketer, amount too_much) {
  const std::vector<std::string>& his = written.by_receipt.at(p.receipt).numbers.at(marketer);
  std::string numbers;
  for (const std::string& number : his) numbers += (numbers.empty() ? "" : ", ") + number;
  const std::string question =
      marketer + " has drawn $" + get::trimmed(get::pictured("###,###^##", too_much)) +
      " more than this receipt leaves him now.\nVoid his check " + numbers + " and write another?";
  if (!ask_yes_no(message::caution, with_backslashes(question).c_str())) return false;
  p.voided = his;
  return true;
}

// The marketer's own. Of a receipt that has been shared out before he draws what his check lacks, and no more
// than the other checks leave.
void settle_rest(payment_plan& p, const written_checks& written) {
  constexpr char commission_text[] = "Desmotek commission", extra_text[] = "Desmotek extra from broker sale";
  const std::string payee = own_code();
  amount had_commission = written.sum_of(p.receipt, payee, commission_text),
         had = had_commission + written.sum_of(p.receipt, payee, extra_text);
  amount rest = p.received - p.total() - p.commission, commission = p.commission,
         extra = rest > tolerated ? rest : 0;
  if (const auto own = written.by_receipt.find(p.receipt); own != written.by_receipt.end()) {
    const amount others = p.unpaid();
    amount left = p.received - own->second.total - others;
    if (left < -tolerated && left + had >= -tolerated && gives_way(p, written, payee, -left)) {
      left += had;
      had = had_commission = 0;
    }
    const amount lacks = std::min(commission + extra - had, left);
    if (others) rest = std::min(rest, left);
    commission = lacks > tolerated ? std::clamp<amount>(commission - had_commission, 0, lacks) : 0;
    extra = lacks > tolerated ? lacks - commission : 0;
  }
  if (rest < -tolerated)
    p.report("The total of cash disbursement checks differs\nfrom the cash receipt amount by $" +
             get::trimmed(get::pictured("###,###^##", -rest)));
  for (const auto& [text, cents] : {std::pair(commission_text, commission), std::pair(extra_text, extra)})
    if (cents)
      p.for_payee(p.others, payee)
          .lines.push_back(
              {.account = defaults::accounts::purchase_cash, .description = text, .cents = cents});
}

// What has paid a voided one belongs to the customer again.
record_ptr standing_invoice(mlDMA address) {
  record_ptr r = get::read(T_INVOICE, address);
  return r && !(fixed_int(r.get(), nv::fixed::flags) & nv::flags::voided) ? std::move(r) : nullptr;
}

// For the invoice, or for all; what else came with the receipt, as a prepayment, still belongs to the
// customer.
amount received_with(const record_buffer* receipt, mlDMA invoice = 0) {
  amount sum = 0;
  if (fixed_int(receipt, cr::fixed::flags) & cr::flags::voided) return sum;
  for (int line = occ_count_values(receipt, cr::value::paid); line > 0; --line) {
    const mlDMA paid = occ_value(receipt, cr::value::paid, line);
    if (invoice ? paid != invoice : !standing_invoice(paid)) continue;
    sum += number_in(receipt, cr::text::applied, line) - discount_in(receipt, line);
  }
  return sum;
}

// What came for the invoice with receipts that haven't been shared out.
amount received_before(const written_checks& written, const record_buffer* invoice, mlDMA receipt) {
  amount sum = 0;
  for (int n = occ_count_values(invoice, nv::value::receipts); n > 0; --n) {
    const record_ptr other = get::read(T_CR, occ_value(invoice, nv::value::receipts, n));
    if (!other || head_of(other.get())->address == receipt ||
        written.by_receipt.contains(text_in(other.get(), cr::text::number)))
      continue;
    sum += received_with(other.get(), head_of(invoice)->address);
  }
  return sum;
}

// Those that pay the same invoices, and what else is paid with them.
void add_connected(std::set<mlDMA>& receipts, mlDMA from) {
  for (std::vector<mlDMA> open{from}; !open.empty();) {
    const record_ptr receipt = get::read(T_CR, open.back());
    open.pop_back();
    if (!receipt || !receipts.insert(head_of(receipt.get())->address).second) continue;
    for (int line = occ_count_values(receipt.get(), cr::value::paid); line > 0; --line) {
      const record_ptr invoice = get::read(T_INVOICE, occ_value(receipt.get(), cr::value::paid, line));
      for (int n = occ_count_values(invoice.get(), nv::value::receipts); n > 0; --n)
        open.push_back(occ_value(invoice.get(), nv::value::receipts, n));
    }
  }
}

// A memo that was voided or deleted since takes nothing off its grower: he gets back what his checks lacked.
void give_credits_back(payment_plan& p, const written_checks& written, mlDMA receipt) {
  std::set<mlDMA> receipts;
  add_connected(receipts, receipt);
  std::set<std::pair<std::string, std::string>> taken;  // by payee and description
  for (const mlDMA at : receipts)
    if (const auto share = written.by_receipt.find(get::number_of(T_CR, at));
        share != written.by_receipt.end())
      for (const auto& [line, cents] : share->second.lines)
        if (line.second.starts_with(credit_begins)) taken.insert(line);
  for (const auto& [payee, text] : taken)
    if (!standing_invoice(get::find_exact(T_INVOICE, nv::index::number, text.substr(credit_begins.size()))))
      p.for_payee(p.nurseries, payee)
          .lines.push_back({.account = defaults::accounts::purchases, .description = text});
}

// What is left of the other receipts, or was paid beyond them, belongs to this one. Of a receipt that was
// deleted since, or has another number, only the checks are there.
void leave_out_what_others_paid(payment_plan& p, const written_checks& written) {
  const auto find = [](const std::string& number) {
    return get::find_exact(T_CR, cr::index::number, number);
  };
  std::set<mlDMA> receipts;
  std::set<std::string> gone;
  const record_ptr own = get::read(T_CR, find(p.receipt));
  add_connected(receipts, find(p.receipt));
  amount not_shared = 0;  // that came for other invoices of the orders
  std::set<mlDMA> billings;
  for (const mlDMA order : p.orders)
    for_each_billing(p, order, [&](const record_buffer* invoice) {
      billings.insert(head_of(invoice)->address);
      if (!occ_locate_value(own.get(), cr::value::paid, head_of(invoice)->address))
        not_shared += received_before(written, invoice, head_of(own.get())->address);
      for (int n = occ_count_values(invoice, nv::value::receipts); n > 0; --n)
        add_connected(receipts, occ_value(invoice, nv::value::receipts, n));
    });
  // No invoice names a voided one any more, and perhaps only the marketer has a check of it.
  for (const auto& [number, share] : written.by_receipt)
    if (const record_ptr r = get::read(T_CR, find(number));
        r && fixed_int(r.get(), cr::fixed::flags) & cr::flags::voided)
      for (int line = occ_count_values(r.get(), cr::value::paid); line > 0; --line)
        if (billings.contains(occ_value(r.get(), cr::value::paid, line)))
          receipts.insert(head_of(r.get())->address);
  for (auto* all : {&p.nurseries, &p.others})
    for (check& c : *all) {
      paid_lines paid;
      for (const check_line& l : c.lines) {
        if ((!l.invoice.empty() && !l.is_paid) || paid.contains(l.description)) continue;
        for (const auto& [by, cents] : written.paid_by_others(c.payee, l.description, p.receipt)) {
          // What was only taken back there. An invoice tells by itself what is left paid on it.
          if (cents < 0 && !l.invoice.empty()) continue;
          paid[l.description] += cents;
          // With flowers of another order: what that one's receipts come to is its own affair.
          if (cents < 0 && (all == &p.others || is_taken_back(l.description))) continue;
          if (const mlDMA other = find(by))
            add_connected(receipts, other);
          else
            gone.insert(by);
        }
      }
      leave_out_paid(c, paid);
    }
  for (const std::string& number : gone) p.received -= written.by_receipt.at(number).total;
  amount left = 0;
  for (const mlDMA at : receipts)
    if (const record_ptr r = get::read(T_CR, at); r && at != find(p.receipt))
      if (const auto shared = written.by_receipt.find(text_in(r.get(), cr::text::number));
          shared != written.by_receipt.end()) {
        const amount came = received_with(r.get());
        (came ? left : p.received) += came - shared->second.total;
      }
  // Receipts of which nobody has got anything bear first what others have paid beyond their own.
  p.received += left < 0 ? std::min<amount>(left + not_shared, 0) : left;
}

payment_plan plan_for(const record_buffer* receipt, const written_checks& written) {
  payment_plan p{.receipt = text_in(receipt, cr::text::number)};
  const record_ptr journal = get::read(T_TJ, occ_value(receipt, cr::value::journal, 1));
  p.received = received_with(receipt);
  p.customer = get::number_of(T_NAME, occ_value(journal.get(), tj::value::name, 1));
  p.rate = rate_for(p.customer);
  for (int line = 1, last = occ_count_values(receipt, cr::value::paid); line <= last; ++line) {
    const mlDMA paid = occ_value(receipt, cr::value::paid, line);
    const record_ptr invoice = standing_invoice(paid);
    if (!invoice || occ_locate_value(receipt, cr::value::paid, paid) != line) continue;  // by two checks
    if (fixed_int(invoice.get(), nv::fixed::flags) & nv::flags::credit_memo) {
      take_credit(p, invoice.get());
      continue;
    }
    p.received += received_before(written, invoice.get(), head_of(receipt)->address);
    for (int n = occ_count_values(invoice.get(), nv::value::credited); n > 0; --n)
      if (const record_ptr memo = standing_invoice(occ_value(invoice.get(), nv::value::credited, n)); memo)
        take_credit(p, memo.get());
    const mlDMA order = occ_value(invoice.get(), nv::value::order, 1);
    if (std::ranges::find(p.orders, order) != p.orders.end()) continue;
    p.orders.push_back(order);
    if (const record_ptr r = get::read(T_ORDER, order); r) pay_order(p, written, r.get());
  }
  give_credits_back(p, written, head_of(receipt)->address);
  leave_out_what_others_paid(p, written);
  mark_written(p, written);
  take_prices_back(p, written);
  take_commissions(p, written);
  leave_out_debtors(p);
  tell_of_excess(p);
  take_excess_back(p, written);
  settle_rest(p, written);
  return p;
}

// A blank one stands for that which was filed last. "": what is on the screen isn't filed.
std::string receipt_at_hand() {
  const std::string mode = labelled("@").text();
  if (mode.starts_with("Select")) return labelled("NO").text();
  return mode.starts_with("Add") && labelled("NM").empty() ? current_pws()->filed_number[0] : "";
}

}

int pay_on_receipt() {
  const record_ptr receipt = get::read(T_CR, get::find_exact(T_CR, cr::index::number, receipt_at_hand()));
  if (!receipt) {
    show_alert(alert::plain, "File the receipt first");
    return 0;
  }
  if (fixed_int(receipt.get(), cr::fixed::flags) & cr::flags::voided) {
    show_alert(alert::plain, "This receipt is void");
    return 0;
  }
  const station_turn turn(company_folder(), "paying nurseries", 0);  // else they would be paid twice
  if (!turn) {
    show_alert(alert::plain, "Another station is paying nurseries just now.");
    return 0;
  }
  const written_checks earlier;
  const payment_plan p = plan_for(receipt.get(), earlier);
  if (p.has_errors && !ask_yes_no(message::caution,
                                  "The reported errors should be corrected first.\n"
                                  "Create disbursement checks anyway?"))
    return 0;
  show_notice("Processing Nursery Payments", 0, 0, notice_kind::stays);
  int written = 0;
  std::string trouble;
  std::vector<std::string> voided = p.voided;
  for (const auto* all : {&p.nurseries, &p.others})
    for (const check& c : *all) {
      const amount total = c.total(false);
      if (!trouble.empty() || total < 0 || (!total && !c.takes_back) || c.payee.empty()) continue;
      const bool is_marketers = c.payee == own_code();
      trouble = write_check(p, c, is_marketers ? std::exchange(voided, {}) : std::vector<std::string>());
      if (trouble.empty())
        ++written;
      else
        trouble = "The check to " + c.payee + " has not been filed.\n" + trouble;
    }
  if (trouble.empty()) trouble = void_checks(voided);  // he gets no other
  unhelp();
  if (!trouble.empty()) show_alert(alert::error, trouble.c_str());
  show_alert(alert::plain,
             (std::to_string(written) + (written == 1 ? " check" : " checks") + " written").c_str());
  return 0;
}

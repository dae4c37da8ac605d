// What a customer has paid belongs in part to the nurseries that grew his flowers, to the trucker and to the
// broker; the rest is the marketer's commission. Each of them gets a check, drawn on the account that takes
// the receipts.
//
// One rule tells how much: what he is due of an order as it stands now, less what he has been given of it by
// whichever check. So a second run writes nothing, and a part that comes later, a corrected price or a
// receipt that is typed again only what has changed. What somebody has got too much comes off his next check,
// also for another order. The marketer is due whatever the others leave of all receipts that belong together.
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
                           line_freight_begins = "Line item freight",
                           its_order_begins = ", BQ: ", freight_begins = "Freight Charges, BQ: ",
                           share_begins = "Broker Commission, BQ: ", credit_begins = "Credit taken on ",
                           commission_begins = "Desmotek commission at ",
                           marketers_commission = "Desmotek commission",
                           marketers_extra = "Desmotek extra from broker sale";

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

// The number of the order that a line known so is for; "": for none.
std::string order_in(const std::string& line) {
  if (line.starts_with(order_begins)) return line.substr(order_begins.size());
  const std::size_t at = line.rfind(its_order_begins);
  return at == line.npos ? "" : line.substr(at + its_order_begins.size());
}

struct check_line {
  std::string invoice;  // a purchase invoice, or
  int account = 0;      // one of the company's (defaults::accounts), or
  mlDMA owed_on = 0;    // that of a former purchase invoice
  std::string order;    // the sales order that the invoice is for
  std::string description;
  amount cents = 0;
  bool is_paid = false;  // it only counts for what the order comes to
  amount discount = 0;   // the order's own commission, 100 is 1 %

  // What the marketer's commission is taken of.
  amount gross() const { return description.starts_with(costs_begin) ? 0 : cents; }
  amount net() const { return cents - rounded_product(cents, discount, 100'00); }
};
struct check {
  std::string payee;  // a code
  std::vector<check_line> lines;
  bool takes_back = false;  // what he was paid too much: it is written even when nothing is left

  amount total(amount (check_line::*worth)() const = &check_line::net) const {
    amount sum = 0;
    for (const check_line& l : lines) sum += (l.*worth)();
    return sum;
  }
};

// What a nursery has got by invoices that a clerk has voided or deleted since, to type them again: by account
// and description.
using sums_on_account = std::map<mlDMA, std::map<std::string, amount>>;

struct payment_plan {
  std::string receipt;
  std::vector<mlDMA> orders;  // that it pays
  amount rate = 0;            // of the commission, 100 is 1 %
  std::vector<check> nurseries, others;
  std::vector<std::string> voided;  // the marketer's checks that give way to a new one
  bool has_errors = false, tells_errors = true;
  bool is_uncertain = false;                    // what somebody is due of an order
  std::map<mlDMA, sums_on_account> on_account;  // by nursery
  std::multimap<mlDMA, mlDMA> invoices;         // by order, those that stand; see for_each_billing()
  std::vector<mlDMA> memos;                     // that customers got, likewise
  std::set<mlDMA> taken_memos;                  // off their growers

  // Settings and lines may write his code in small letters.
  check& for_payee(std::vector<check>& all, const std::string& named) {
    const mlDMA who = find_name(named);
    const std::string payee = who ? get::number_of(T_NAME, who) : named;
    const auto found = std::ranges::find(all, payee, &check::payee);
    return found != all.end() ? *found : all.emplace_back(check{payee});
  }
  void report(const std::string& what, bool makes_uncertain = true) {
    has_errors = true;
    is_uncertain |= makes_uncertain;
    if (tells_errors) show_alert(alert::error, ("ERROR: " + what).c_str());
  }
  amount total() const {
    amount sum = 0;
    for (const auto* all : {&nurseries, &others})
      for (const check& c : *all) sum += c.total();
    return sum;
  }
};

constexpr std::string_view memo_begins = "Receipt ", memo_goes_on = " - ";
std::string memo_of(const payment_plan& p, const std::string& payee) {
  std::string memo = std::string(memo_begins) + p.receipt + std::string(memo_goes_on) + payee;
  // His lines don't tell what they are for.
  if (payee == own_code() && !p.orders.empty())
    memo += std::string(its_order_begins) + get::number_of(T_ORDER, p.orders[0]);
  return memo;
}

amount posted_in(const record_buffer* payment, int posting) {
  const record_ptr journal = get::read(T_TJ, occ_value(payment, cr::value::journal, 1));
  return std::abs(number_in(journal.get(), tj::text::amount, posting));
}
amount discount_in(const record_buffer* receipt, int line) {
  const int posting = static_cast<int>(number_in(receipt, cr::text::discount_posting, line));
  return posting ? posted_in(receipt, posting) : 0;
}

// What everybody has been given of what was received.
struct written_checks {
  using key = std::pair<std::string, std::string>;  // payee (today's code) and what its line is known by
  struct share {                                    // of a receipt
    amount total = 0;
    std::map<key, amount> lines;
    std::map<std::string, std::vector<std::string>> numbers;  // by payee
    std::set<std::string> orders;                             // that it was for
  };
  struct given {
    amount cents = 0, discount = 0;
    int last_day = 0;
  };
  std::map<std::string, share> by_receipt;
  std::map<std::string, std::map<std::string, given>> by_line;  // then by payee
  std::map<std::string, std::set<std::string>> receipts;        // by order
  std::map<std::string, amount> by_hand;                        // what nurseries got beside, by order

  written_checks() {
    index_cursor checks(current_database(), get::index_in(T_CD, cd::index::number));
    for (mlDMA at = checks.all().first(); at; at = checks.next())
      if (const record_ptr r = get::read(T_CD, at);
          r && !(fixed_int(r.get(), cd::fixed::flags) & cd::flags::voided))
        add(r.get(), text_in(r.get(), cd::text::memo));
    for (auto& [receipt, share] : by_receipt) {
      if (share.orders.empty())
        share.orders = orders_paid_by(receipt);  // only the marketer has a check of it
      for (const std::string& order : share.orders) receipts[order].insert(receipt);
    }
  }
  given given_by(const std::string& line, const std::string& payee) const {
    const auto all = by_line.find(known_by(line));
    if (all == by_line.end()) return {};
    const auto his = all->second.find(payee);
    return his == all->second.end() ? given() : his->second;
  }
  std::vector<std::string> payees_of(const std::string& line) const {
    std::vector<std::string> payees;
    if (const auto all = by_line.find(line); all != by_line.end())
      for (const auto& [payee, sum] : all->second) payees.push_back(payee);
    return payees;
  }
  // What the receipt's checks to a nursery have kept back as commission beyond `rate` of what they pay: a
  // clerk has lowered the amount, and left that line as it was.
  amount commission_beyond(const std::string& receipt, const std::string& payee, const std::string& line,
                           amount rate) const {
    const auto own = by_receipt.find(receipt);
    if (own == by_receipt.end()) return 0;
    amount taken = 0, paid = 0;
    for (const auto& [of, cents] : own->second.lines)
      if (of.first == payee && of.second == line)
        taken -= cents;
      else if (of.first == payee && !of.second.starts_with(costs_begin))  // as in gross()
        paid += cents;
    return taken > 0 ? std::max<amount>(taken - scaled_product(paid, rate, 10000), 0) : 0;
  }

 private:
  static std::set<std::string> orders_paid_by(const std::string& receipt) {
    std::set<std::string> orders;
    const record_ptr r = get::read(T_CR, get::find_exact(T_CR, cr::index::number, receipt));
    for (int line = occ_count_values(r.get(), cr::value::paid); line > 0; --line)
      if (const record_ptr invoice = get::read(T_INVOICE, occ_value(r.get(), cr::value::paid, line)); invoice)
        orders.insert(get::number_of(T_ORDER, occ_value(invoice.get(), nv::value::order, 1)));
    orders.erase("");
    return orders;
  }
  void add(const record_buffer* check, const std::string& memo) {
    const std::size_t end = memo.find(memo_goes_on);
    const record_ptr journal = get::read(T_TJ, occ_value(check, cd::value::journal, 1));
    amount total = posted_in(check, static_cast<int>(number_in(check, cd::text::payment_posting)));
    if (!memo.starts_with(memo_begins) || end == memo.npos) return add_by_hand(check, total);
    const std::string payee = get::number_of(T_NAME, occ_value(journal.get(), tj::value::name, 1)),
                      receipt = memo.substr(memo_begins.size(), end - memo_begins.size());
    share& s = by_receipt[receipt];
    s.total += total;
    s.numbers[payee].push_back(text_in(check, cd::text::number));
    if (const std::string order = order_in(memo); !order.empty()) s.orders.insert(order);
    const column lines(check, cd::text::description);
    for (int n = 1; n <= lines.lines(); ++n) {
      const std::string line = known_by(lines[n]), order = order_in(line);
      const amount cents = number_in(check, cd::text::applied, n);
      given& sum = by_line[line][payee];
      sum.cents += cents;
      sum.last_day = std::max<int>(sum.last_day, day_in(journal.get(), tj::fixed::date));
      s.lines[{payee, line}] += cents;
      if (cents > 0 && !order.empty()) s.orders.insert(order);
      if (const auto discount = static_cast<int>(number_in(check, cd::text::discount_posting, n)))
        sum.discount -= number_in(journal.get(), tj::text::amount, discount);
    }
  }
  void add_by_hand(const record_buffer* check, amount total) {
    for (int n = occ_count_values(check, cd::value::paid); n > 0 && total > 0; --n) {
      const record_ptr invoice = get::read(T_VB, occ_value(check, cd::value::paid, n));
      const std::string bought = get::number_of(T_BQ, occ_value(invoice.get(), vb::value::order, 1));
      if (const std::size_t code = bought.rfind('-'); code != bought.npos) {
        const amount cents = std::min(number_in(check, cd::text::applied, n), total);
        by_hand[bought.substr(0, code)] += cents;
        total -= cents;
      }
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
  cd.put("ME", memo_of(p, c.payee));
  int line = 0;
  for (const check_line& l : c.lines) {
    if (!l.cents) continue;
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

void take_more_back(payment_plan& p, const std::string& payee, const std::string& order, mlDMA owed_on,
                    amount cents) {
  p.for_payee(p.nurseries, payee)
      .lines.push_back(
          {.owed_on = owed_on, .description = std::string(more_begins) + order, .cents = -cents});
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
    p.report(to.name + "\nPurchase invoice " + number_at(0) + "\nAmount doesn't match purchase order.",
             false);
  const mlDMA owed_on =
      account_at(journal_of(invoices[0].get()), number_in(invoices[0].get(), vb::text::account_posting));
  amount on_account = left_on_account(on_account_with(p, nursery)[owed_on], known_by(order_text(order)));
  for (const record_ptr& invoice : invoices) pay_invoice(p, to.code, order, invoice.get(), on_account);
  take_more_back(p, to.code, text_in(order, ko::text::number), owed_on,
                 on_account);  // an invoice was paid, and typed again with less
}

// Its flowers come from others after all, or the order is gone: a clerk has taken back the invoices that were
// paid.
void take_all_back(payment_plan& p, const written_checks& written, const std::string& order,
                   const std::vector<mlDMA>& nurseries) {
  const std::string line = std::string(order_begins) + order;
  for (const std::string& payee : written.payees_of(line))
    if (const mlDMA who = find_name(payee); who && std::ranges::find(nurseries, who) == nurseries.end())
      for (const auto& [owed_on, sums] : on_account_with(p, who))
        if (const amount more = left_on_account(sums, line); more)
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

void read_invoices(payment_plan& p) {
  index_cursor invoices(current_database(), get::index_in(T_INVOICE, nv::index::number));
  for (mlDMA at = invoices.all().first(); at; at = invoices.next()) {
    const record_ptr r = get::read(T_INVOICE, at);
    const std::int64_t flags = fixed_int(r.get(), nv::fixed::flags);
    if (!r || flags & nv::flags::voided) continue;
    if (flags & nv::flags::credit_memo)
      p.memos.push_back(at);
    else if (const mlDMA order = occ_value(r.get(), nv::value::order, 1))
      p.invoices.emplace(order, at);
  }
}

template <typename F>
void for_each_billing(payment_plan& p, mlDMA order, const F& f) {
  if (p.invoices.empty()) read_invoices(p);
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

// "": nobody gets the freight.
std::string trucker_of(payment_plan& p, const record_buffer* order) {
  const std::string ship_via = get::upper(trimmed(text_in(order, ko::text::ship_via)));
  if (ship_via.find("OWN TRUCK") != ship_via.npos) return "";
  const std::string code = get::number_of(T_NAME, find_search_name(ship_via.substr(0, 10)));
  if (code.empty())
    p.report(text_in(order, ko::text::number) + "\nThere is freight, but no trucker " + ship_via);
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
    auto [paid, borne, day] = written.given_by(order_text(order), c.payee);
    for (const check_line& l : c.lines)
      if (l.description == std::string(more_begins) + number) paid += l.cents;
    bear_costs(c, number, rate, paid, borne);
  }
}

// What has paid a voided one belongs to the customer again.
record_ptr standing_invoice(mlDMA address) {
  record_ptr r = get::read(T_INVOICE, address);
  return r && !(fixed_int(r.get(), nv::fixed::flags) & nv::flags::voided) ? std::move(r) : nullptr;
}

// A credit memo's lines name the nursery whose flowers were bad.
void take_credit(payment_plan& p, const record_buffer* memo) {
  if (!p.taken_memos.insert(head_of(memo)->address).second) return;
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

void take_credits(payment_plan& p, const record_buffer* invoice) {
  for (int n = occ_count_values(invoice, nv::value::credited); n > 0; --n)
    if (const record_ptr memo = standing_invoice(occ_value(invoice, nv::value::credited, n)); memo)
      take_credit(p, memo.get());
}

// A share of the order belongs to another one now, or to nobody: whoever has got it is due nothing.
void name_former_payees(payment_plan& p, const written_checks& written, const std::string& order) {
  const std::string line_freight = std::string(line_freight_begins) + std::string(its_order_begins);
  const std::tuple<std::vector<check>&, int, std::string_view> kinds[] = {
      {p.nurseries, defaults::accounts::freight, line_freight},
      {p.others, defaults::accounts::freight, freight_begins},
      {p.others, defaults::accounts::purchases, share_begins}};
  for (const auto& [checks, account, begins] : kinds) {
    const std::string line = std::string(begins) + order;
    for (const std::string& payee : written.payees_of(line))
      p.for_payee(checks, payee).lines.push_back({.account = account, .description = line});
  }
}

// What everybody is due of the order.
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
  take_all_back(p, written, number, nurseries);
  share_costs(p, written, order, to_come);
  for_each_billing(p, head_of(order)->address,
                   [&](const record_buffer* invoice) { take_credits(p, invoice); });
  const amount freight = sum_of_lines(order, ko::text::column_4),
               share = sum_of_lines(order, ko::text::column_6);
  if (const std::string trucker = freight ? trucker_of(p, order) : ""; !trucker.empty())
    p.for_payee(p.others, trucker)
        .lines.push_back({.account = defaults::accounts::freight,
                          .description = std::string(freight_begins) + number,
                          .cents = freight});
  if (share)  // an unknown broker's stays where it is
    p.for_payee(p.others, broker_of(p, order))
        .lines.push_back({.account = defaults::accounts::purchases,
                          .description = std::string(share_begins) + number,
                          .cents = share});
  name_former_payees(p, written, number);
}

amount rate_for(const std::string& customer) {
  constexpr amount usual = 500;
  for (const std::string& keyword : {customer + "commission", std::string("defaultcommission")})
    if (const std::string rate = get::setting(keyword.c_str()); !rate.empty())
      return std::atoll(rate.c_str());
  return usual;
}

// What is open of all that they are due. Of invoices these tell by themselves, else it is what all checks
// lack.
void leave_open(payment_plan& p, const written_checks& written) {
  for (auto* all : {&p.nurseries, &p.others})
    for (check& c : *all) {
      std::vector<check_line> open;
      for (const check_line& l : c.lines) {
        if (l.is_paid) continue;
        const auto same = std::ranges::find_if(open, [&](const check_line& o) {
          return l.invoice.empty() && o.invoice.empty() && known_by(o.description) == known_by(l.description);
        });
        if (same != open.end()) {
          same->cents += l.cents;
          continue;
        }
        open.push_back(l);
        if (l.invoice.empty()) open.back().cents -= written.given_by(l.description, c.payee).cents;
      }
      std::erase_if(open, [](const check_line& l) { return !l.cents; });
      c.lines = open;
    }
}

// The commission stays with the marketer: it is taken off each nursery's check, and put into his own.
void take_commissions(payment_plan& p, const written_checks& written) {
  const std::string text = std::string(commission_begins) + get::trimmed(get::pictured("##^##%", p.rate));
  for (check& c : p.nurseries) {
    amount cents = scaled_product(c.total(&check_line::gross), p.rate, 10000);
    if (cents > 0)
      cents = std::max<amount>(cents - written.commission_beyond(p.receipt, c.payee, text, p.rate), 0);
    c.lines.push_back({.account = defaults::accounts::sales, .description = text, .cents = -cents});
  }
}

// Less the commission that the marketer keeps of it.
amount paid_out(const check& c, amount rate) {
  return c.total() - scaled_product(c.total(&check_line::gross), rate, 10000);
}

// He gets less now, if the user agrees.
void take_off(check& c, const std::vector<check_line>& lines, amount rate) {
  const check back{.payee = c.payee, .lines = lines};
  if (-back.total() <= tolerated || c.total() <= 0) return;
  const std::string question = c.payee + " has got $" +
                               get::trimmed(get::pictured("###,###^##", -paid_out(back, rate))) +
                               " too much for other orders.\nTake that off this check";
  if (!ask_yes_no(message::plain, with_backslashes(question).c_str())) return;
  c.takes_back = true;
  c.lines.insert(c.lines.end(), lines.begin(), lines.end());
}

// A check can't be negative: what somebody owes beyond what he gets now comes off his next one.
void leave_excess(check& c, amount rate) {
  const amount excess = -paid_out(c, rate);
  if (excess <= 0) return;
  if (excess > tolerated)
    show_alert(alert::plain, (c.payee + " has got $" + get::trimmed(get::pictured("###,###^##", excess)) +
                              " more than it is owed now.\nThe next check to it can take that off.")
                                 .c_str());
  c.takes_back = std::ranges::any_of(c.lines, [](const check_line& l) { return l.cents > 0; });
  if (!c.takes_back) return c.lines.clear();
  for (auto l = c.lines.rbegin(); l != c.lines.rend(); ++l)
    while (l->cents < 0 && paid_out(c, rate) < 0)  // the commission gets less with each cent
      l->cents = std::min<amount>(l->cents - paid_out(c, rate), 0);
}

// What one check would take off for an order, beyond what it pays for it.
std::vector<check_line> excess_in(const check& c) {
  amount open = 0;
  std::vector<check_line> lines;
  for (const check_line& l : c.lines)
    if (l.cents > 0)
      open += l.net();
    else
      lines.push_back(l);
  for (check_line& l : lines) {
    const amount borne = std::min(open, -l.cents);
    l.cents += borne;
    open -= borne;
  }
  std::erase_if(lines, [](const check_line& l) { return !l.cents; });
  return lines;
}

// Other orders may have changed since somebody was paid for them: flowers turned out to be fewer, cheaper or
// bad, or another one has carried them. Where it isn't certain what he is due, that is left to a receipt that
// pays the order.
void take_back_for_other_orders(payment_plan& p, const written_checks& written) {
  constexpr int year = 366;
  std::map<std::string, std::vector<check_line>> excess;  // by payee
  std::set<std::string> payees, orders;
  for (const auto* all : {&p.nurseries, &p.others})
    for (const check& c : *all) payees.insert(c.payee);
  for (const auto& [line, given] : written.by_line)
    for (const auto& [payee, sum] : given)
      if (sum.last_day + year >= today() && payees.contains(payee)) orders.insert(order_in(line));
  orders.erase("");
  payment_plan other = p;
  other.tells_errors = other.is_uncertain = false;
  other.nurseries.clear();
  other.others.clear();
  const auto add_excess = [&] {
    leave_open(other, written);
    for (auto* all : {&other.nurseries, &other.others}) {
      for (const check& c : *all)
        if (!other.is_uncertain) std::ranges::move(excess_in(c), std::back_inserter(excess[c.payee]));
      all->clear();
    }
    other.is_uncertain = false;
  };
  for (const std::string& number : orders) {
    const mlDMA at = get::find_exact(T_ORDER, ko::index::number, number);
    if (std::ranges::find(p.orders, at) != p.orders.end()) continue;
    if (const record_ptr order = get::read(T_ORDER, at); order)
      pay_order(other, written, order.get());
    else
      take_all_back(other, written, number, {});
    add_excess();
  }
  for (const mlDMA at : other.memos) {  // that came with a receipt, and name no invoice
    const record_ptr memo = get::read(T_INVOICE, at),
                     receipt = get::read(T_CR, occ_value(memo.get(), nv::value::receipts, 1));
    if (written.by_receipt.contains(text_in(receipt.get(), cr::text::number)) &&
        day_in(journal_of(memo.get()).get(), tj::fixed::date) + year >= today())
      take_credit(other, memo.get());
  }
  add_excess();
  for (check& c : p.nurseries) take_off(c, excess[c.payee], p.rate);
  for (check& c : p.others) take_off(c, excess[c.payee], 0);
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

// Receipts belong together when they pay the same orders, or when their checks do: those of one that was
// voided or deleted are borne by that which takes its place.
struct shared_receipts {
  std::set<std::string> numbers;  // this one, and those that have been shared out
  amount left = 0;                // of what they have brought
};
shared_receipts together_with(payment_plan& p, const written_checks& written) {
  shared_receipts all;
  std::set<mlDMA> orders;
  std::vector<std::string> open{p.receipt};
  const auto add_order = [&](mlDMA order) {
    if (!order || !orders.insert(order).second) return;
    const std::string number = get::number_of(T_ORDER, order);
    if (const auto by = written.receipts.find(number); by != written.receipts.end())
      open.insert(open.end(), by->second.begin(), by->second.end());
    if (const auto by = written.by_hand.find(number); by != written.by_hand.end()) all.left -= by->second;
    for_each_billing(p, order, [&](const record_buffer* invoice) {
      std::set<mlDMA> receipts;  // one may pay it twice
      for (int n = occ_count_values(invoice, nv::value::receipts); n > 0; --n)
        receipts.insert(occ_value(invoice, nv::value::receipts, n));
      for (const mlDMA at : receipts) {
        const record_ptr receipt = get::read(T_CR, at);
        const std::string its_number = text_in(receipt.get(), cr::text::number);
        if (its_number == p.receipt || written.by_receipt.contains(its_number))
          open.push_back(its_number);
        else if (receipt)
          all.left += received_with(receipt.get(), head_of(invoice)->address);
      }
    });
  };
  while (!open.empty()) {
    const std::string number = open.back();
    open.pop_back();
    if (!all.numbers.insert(number).second) continue;
    if (const auto share = written.by_receipt.find(number); share != written.by_receipt.end()) {
      all.left -= share->second.total;
      for (const std::string& order : share->second.orders)
        add_order(get::find_exact(T_ORDER, ko::index::number, order));
    }
    const record_ptr receipt = get::read(T_CR, get::find_exact(T_CR, cr::index::number, number));
    if (!receipt) continue;
    all.left += received_with(receipt.get());
    for (int line = occ_count_values(receipt.get(), cr::value::paid); line > 0; --line)
      if (const record_ptr invoice = get::read(T_INVOICE, occ_value(receipt.get(), cr::value::paid, line));
          invoice)
        add_order(occ_value(invoice.get(), nv::value::order, 1));
  }
  return all;
}

// A memo that was voided or deleted since takes nothing off its grower: he gets back what his checks lacked.
void give_credits_back(payment_plan& p, const written_checks& written, const shared_receipts& together) {
  for (const std::string& number : together.numbers)
    if (const auto share = written.by_receipt.find(number); share != written.by_receipt.end())
      for (const auto& [line, cents] : share->second.lines)
        if (line.second.starts_with(credit_begins) &&
            !standing_invoice(
                get::find_exact(T_INVOICE, nv::index::number, line.second.substr(credit_begins.size()))))
          p.for_payee(p.nurseries, line.first)
              .lines.push_back({.account = defaults::accounts::purchases, .description = line.second});
}

// He has drawn his share, and since then a nursery or trucker is owed more.
bool gives_way(payment_plan& p, const std::vector<std::string>& his, amount too_much) {
  std::string numbers;
  for (const std::string& number : his) numbers += (numbers.empty() ? "" : ", ") + number;
  const std::string question =
      own_code() + " has drawn $" + get::trimmed(get::pictured("###,###^##", too_much)) +
      " more than this receipt leaves him now.\nVoid his check " + numbers + " and write another?";
  if (!ask_yes_no(message::caution, with_backslashes(question).c_str())) return false;
  p.voided = his;
  return true;
}

struct marketers_share {
  amount commission = 0, extra = 0;

  amount total() const { return commission + extra; }
  void add(const std::string& line, amount cents) {
    if (line == marketers_commission) commission += cents;
    if (line == marketers_extra) extra += cents;
  }
};

// The marketer's own: the commission on all checks to nurseries, and whatever is left beside.
void pay_marketer(payment_plan& p, const written_checks& written, const shared_receipts& together) {
  const std::string payee = own_code();
  marketers_share had, with_this;  // of all receipts, and of this one
  amount commission = 0;
  for (const check& c : p.nurseries)
    for (const check_line& l : c.lines)
      commission -= l.description.starts_with(commission_begins) ? l.cents : 0;
  for (const std::string& number : together.numbers)
    if (const auto share = written.by_receipt.find(number); share != written.by_receipt.end())
      for (const auto& [line, cents] : share->second.lines) {
        if (line.second.starts_with(commission_begins)) commission -= cents;
        if (line.first != payee) continue;
        had.add(line.second, cents);
        if (number == p.receipt) with_this.add(line.second, cents);
      }
  const amount rest = together.left - p.total() + had.total() - commission,
               due = commission + (rest > tolerated ? rest : 0), too_much = had.total() - due;
  amount lacking = -rest;
  if (too_much > tolerated && too_much <= with_this.total() &&
      gives_way(p, written.by_receipt.at(p.receipt).numbers.at(payee), too_much)) {
    had.commission -= with_this.commission;
    had.extra -= with_this.extra;
  } else {
    lacking = std::max(lacking, too_much);
  }
  if (lacking > tolerated)
    p.report("The total of cash disbursement checks differs\nfrom the cash receipt amount by $" +
             get::trimmed(get::pictured("###,###^##", lacking)));
  const amount lacks = due - had.total();
  if (lacks <= tolerated) return;
  commission = std::clamp<amount>(commission - had.commission, 0, lacks);
  for (const auto& [text, cents] :
       {std::pair(marketers_commission, commission), std::pair(marketers_extra, lacks - commission)})
    if (cents)
      p.for_payee(p.others, payee)
          .lines.push_back({.account = defaults::accounts::purchase_cash,
                            .description = std::string(text),
                            .cents = cents});
}

payment_plan plan_for(const record_buffer* receipt, const written_checks& written) {
  payment_plan p{.receipt = text_in(receipt, cr::text::number)};
  const record_ptr journal = get::read(T_TJ, occ_value(receipt, cr::value::journal, 1));
  p.rate = rate_for(get::number_of(T_NAME, occ_value(journal.get(), tj::value::name, 1)));
  for (int line = 1, last = occ_count_values(receipt, cr::value::paid); line <= last; ++line) {
    const mlDMA paid = occ_value(receipt, cr::value::paid, line);
    const record_ptr invoice = standing_invoice(paid);
    if (!invoice || occ_locate_value(receipt, cr::value::paid, paid) != line) continue;  // by two checks
    const mlDMA at = occ_value(invoice.get(), nv::value::order, 1);
    const record_ptr order = get::read(T_ORDER, at);
    if (fixed_int(invoice.get(), nv::fixed::flags) & nv::flags::credit_memo) {
      take_credit(p, invoice.get());
    } else if (!order) {
      if (at)
        p.report("Invoice " + text_in(invoice.get(), nv::text::number) + "\nIts sales order is missing.");
      take_credits(p, invoice.get());
    } else if (std::ranges::find(p.orders, at) == p.orders.end()) {
      p.orders.push_back(at);
      pay_order(p, written, order.get());
    }
  }
  const shared_receipts together = together_with(p, written);
  give_credits_back(p, written, together);
  leave_open(p, written);
  take_back_for_other_orders(p, written);
  for (check& c : p.nurseries) leave_excess(c, p.rate);
  for (check& c : p.others) leave_excess(c, 0);
  take_commissions(p, written);
  pay_marketer(p, written, together);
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
      const amount total = c.total();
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

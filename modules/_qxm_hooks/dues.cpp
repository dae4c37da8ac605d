// What everybody is due of an order as it stands now.
#include "get/common.h"
#include "get/get.h"
#include "modules/document/payments.h"
#include "modules/selling/orders.h"
#include "orders.h"
#include "partners.h"
#include "paying.h"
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

const std::string freight_begins = "Freight Charges, BQ: ", share_begins = "Broker Commission, BQ: ";

// Checks name the region of a chain whose stores have got the flowers.
std::string region_of(const record_buffer* order) {
  constexpr std::pair<const char*, const char*> regions[] = {
      {"BOSTON", "MVE "}, {"CHICAGO", "MVM "}, {"MERRIVALE", "MVW "}};
  const record_ptr ship_to = get::read(T_NAME, occ_value(order, ko::value::ship_to, 1));
  for (const auto& [word, prefix] : regions)
    if (get::holds(text_in(ship_to.get(), name::text::name), word)) return prefix;
  return "";
}

std::string order_text(const record_buffer* order) {
  return region_of(order) + order_begins + text_in(order, ko::text::number) + customers_begins +
         text_in(order, ko::text::customers_order);
}

amount total_of_invoice(const record_buffer* invoice) {
  const record_ptr journal = get::read(T_TJ, occ_value(invoice, vb::value::journal, 1));
  return std::abs(posted_amount(journal.get(), posting_in(invoice, vb::text::account_posting)));
}

// What has come of a purchase order, or is still to come, at its prices.
struct bought_worth {
  amount received = 0, open = 0;
};
amount worth_at(amount cost, amount quantity) {
  return rounded_quotient(scaled_product(quantity, cost, quantity_one), price_units_in_cent);
}
bought_worth worth_of(const record_buffer* order) {
  bought_worth sum;
  for (int line = 1, last = occ_count(order, bq::text::unit_cost); line <= last; ++line) {
    const amount cost = number_in(order, bq::text::unit_cost, line),
                 ordered = quantity_of(occ_text(order, bq::text::ordered, line)),
                 open = quantity_of(occ_text(order, bq::text::open, line));
    sum.received += worth_at(cost, ordered - open);
    sum.open += worth_at(cost, std::max<amount>(open, 0));
  }
  return sum;
}

sums_on_account payments_on_account(mlDMA nursery) {
  sums_on_account all;
  for (const mlDMA at : checks_on_account(current_database(), nursery)) {
    const record_ptr payment = get::read(T_CD, at), posted = journal_of(payment.get());
    if (!payment || fixed_int(payment.get(), cd::fixed::flags) & cd::flags::voided) continue;
    for (int line = occ_count(payment.get(), cd::text::applied); line > 0; --line) {
      const std::string description = text_in(payment.get(), cd::text::description, line);
      if (description.starts_with(more_begins) ||
          stands(get::read(T_VB, occ_value(payment.get(), cd::value::paid, line)).get()))
        continue;
      const int posting = posting_in(payment.get(), cd::text::line_posting, line);
      all[posted_account(posted.get(), posting).account][known_by(description)] +=
          number_in(payment.get(), cd::text::applied, line);
    }
  }
  return all;
}

sums_on_account& on_account_with(payment_plan& p, mlDMA nursery) {
  const auto [known, is_new] = p.on_account.try_emplace(nursery);
  if (is_new) known->second = payments_on_account(nursery);
  return known->second;
}

// What the nursery was paid for the order on invoices that don't stand any more. The clerk may have used some
// of it for others.
amount left_on_account(const std::map<std::string, amount>& sums, const std::string& description) {
  amount for_order = 0, for_all = 0;
  for (const auto& [paid_for, cents] : sums) {
    for_all += cents;
    if (paid_for == description) for_order = cents;
  }
  return std::max<amount>(std::min(for_order, for_all), 0);
}

// What the nursery has on account for the order pays its invoice first, and `on_account` keeps the rest.
// Where the invoice asks for less by now than was paid, the difference is taken back.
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
      .lines.push_back({.owed_on = owed_on, .description = more_begins + order, .cents = -cents});
}

// The purchase order may have a cost from somebody's bill that was put right since. This is for a nursery
// whose invoices agree with the order: whoever has typed other prices there knows them.
void tell_mistaken_costs(payment_plan& p, const partner& nursery, const record_buffer* purchase) {
  for (int line = 1, last = occ_count_values(purchase, bq::value::item); line <= last; ++line)
    if (cost_put_right(purchase, line))
      p.report(nursery.name + "\nPurchase order " + text_in(purchase, bq::text::number) + ": " +
                   get::number_of(T_ITEM, occ_value(purchase, bq::value::item, line)) +
                   "\nIts cost was a mistake that has been put right since.\nFile the sales order once more.",
               false);
}

bool agree(const std::vector<record_ptr>& invoices, amount came) {
  amount owed = 0;
  for (const record_ptr& invoice : invoices) owed += total_of_invoice(invoice.get());
  return std::abs(owed - came) < std::ssize(invoices);  // each is rounded by itself
}

// Flowers may come in parts, each with an invoice. Where these don't add up to what has come, one was entered
// twice: the first one counts. None: the clerk is told what is missing.
std::vector<record_ptr> invoices_to_pay(payment_plan& p, const std::string& order, const partner& nursery) {
  const mlDMA bought = purchase_order_to(nursery.address, order);
  if (!bought) {
    p.report(order + "\nNursery BQ is missing for " + nursery.name);
    return {};
  }
  const std::string number = order + "-" + nursery.code;
  std::vector<record_ptr> invoices;
  for (const mlDMA at : invoices_of(bought)) invoices.push_back(get::read(T_VB, at));
  if (invoices.empty()) {
    p.report(nursery.name + "\nPurchase invoice missing for\npurchase order " + number);
    return {};
  }
  const auto number_at = [&](int n) { return text_in(invoices[n].get(), vb::text::number); };
  const record_ptr purchase = get::read(T_BQ, bought);
  const amount came = worth_of(purchase.get()).received;
  if (invoices.size() > 1 && !agree(invoices, came)) {
    p.report("Two purchase invoices for BQ " + number + "\nVB: " + number_at(0) + "\nVB: " + number_at(1));
    invoices.resize(1);
  }
  if (agree(invoices, came))
    tell_mistaken_costs(p, nursery, purchase.get());
  else
    p.report(nursery.name + "\nPurchase invoice " + number_at(0) + "\nAmount doesn't match purchase order.",
             false);
  return invoices;
}

// What is left on account then was paid on an invoice that has been typed again with less.
void pay_nursery(payment_plan& p, const record_buffer* order, mlDMA nursery) {
  const record_ptr who = get::read(T_NAME, nursery);
  const partner to{.address = nursery,
                   .code = text_in(who.get(), name::text::code),
                   .name = text_in(who.get(), name::text::name),
                   .site = {}};
  const std::string number = text_in(order, ko::text::number);
  const std::vector<record_ptr> invoices = invoices_to_pay(p, number, to);
  if (invoices.empty()) return;
  const record_buffer* const first = invoices[0].get();
  const mlDMA owed_on =
      posted_account(journal_of(first).get(), posting_in(first, vb::text::account_posting)).account;
  amount on_account = left_on_account(on_account_with(p, nursery)[owed_on], known_by(order_text(order)));
  for (const record_ptr& invoice : invoices) pay_invoice(p, to.code, order, invoice.get(), on_account);
  take_more_back(p, to.code, number, owed_on, on_account);
}

// Its flowers come from others after all, or the order is gone: a clerk has taken back the invoices that were
// paid.
void take_all_back(payment_plan& p, written_checks& written, const std::string& order,
                   const std::vector<mlDMA>& nurseries) {
  const std::string line = order_begins + order;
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

// What the nurseries' goods come to at the order's own prices, and at those of the purchase orders where it
// names none. 0: it names none at all.
amount gross_of(const record_buffer* order) {
  amount sum = sum_of_lines(order, ko::text::column_5);
  if (!sum) return 0;
  struct purchase {
    record_ptr record;
    int counted = 0;  // lines
  };
  std::map<mlDMA, purchase> purchases;  // by nursery
  for (int line = 1, last = occ_count_values(order, ko::value::item); line <= last; ++line) {
    const mlDMA item = occ_value(order, ko::value::item, line),
                nursery = occ_value(order, ko::value::nursery, line);
    if (!item || !nursery) continue;
    const auto [at, is_new] = purchases.try_emplace(nursery);
    purchase& its = at->second;
    if (is_new) its.record = get::read(T_BQ, purchase_order_to(nursery, text_in(order, ko::text::number)));
    const int all = occ_count_values(its.record.get(), bq::value::item);
    int n = its.counted + 1;
    while (n <= all && occ_value(its.record.get(), bq::value::item, n) != item) ++n;
    if (n > all) continue;
    its.counted = n;
    if (!number_in(order, ko::text::column_5, line))
      sum += worth_at(number_in(its.record.get(), bq::text::unit_cost, n),
                      quantity_of(occ_text(order, ko::text::ordered, line)));
  }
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

billed billed_for(const record_buffer* order) {
  billed sale;
  for_each_billing(head_of(order)->address, [&](const record_buffer* invoice) { sale.add(invoice); });
  return sale;
}

void take_line_freight(payment_plan& p, const billed& sale, const std::string& order) {
  for (const auto& [grower, s] : sale.growers)
    p.for_payee(p.nurseries, grower)
        .lines.push_back({.account = defaults::accounts::freight,
                          .description = line_freight_begins + ", " + quantity_text(s.cases) + " Cases" +
                                         its_order_begins + order,
                          .cents = -s.freight});
}

// "": nobody gets the freight.
std::string trucker_of(payment_plan& p, const record_buffer* order) {
  const std::string ship_via = get::upper(trimmed(text_in(order, ko::text::ship_via)));
  if (ship_via.find("OWN TRUCK") != ship_via.npos) return "";
  const std::string code = get::number_of(T_NAME, find_trucker(ship_via));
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

void bear_costs(payment_plan& p, written_checks& written, const std::string& order, amount rate) {
  for (check& c : p.nurseries) {
    auto [paid, borne] = written.given_by(order_begins + order, c.payee);
    for (const check_line& l : c.lines)
      if (l.description == more_begins + order) paid += l.cents;
    bear_costs(c, order, rate, paid, borne);
  }
}

// Where an order names the nurseries' own prices, freight, broker and the customer's discount come out of
// them: each invoice is paid less that share, to a tenth of a percent. `to_come` is what the nurseries
// haven't delivered yet, and bears its part then. Freight that the sales invoices have on their lines is
// taken from its growers by itself instead.
void share_costs(payment_plan& p, written_checks& written, const record_buffer* order, amount to_come) {
  const std::string number = text_in(order, ko::text::number);
  const amount gross = gross_of(order);
  const billed sale = gross ? billed_for(order) : billed();
  const amount freight = sum_of_lines(order, ko::text::column_4),
               costs = sum_of_lines(order, ko::text::column_6) + sale.discount;
  amount owed = to_come;
  for (const check& c : p.nurseries)
    for (const check_line& l : c.lines) owed += l.order == number ? l.cents : 0;
  const bool has_costs = gross && gross - costs - freight < owed;
  const bool by_line = has_costs && !sale.growers.empty();
  if (by_line) take_line_freight(p, sale, number);
  const amount net = gross - costs - (by_line ? 0 : freight);
  bear_costs(p, written, number, has_costs ? discount_rate(owed - net, owed) : 0);
}

// A share of the order belongs to another one now, or to nobody: whoever has got it is due nothing.
void name_former_payees(payment_plan& p, written_checks& written, const std::string& order) {
  const std::string line_freight = line_freight_begins + its_order_begins;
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

// Whoever has deleted an order only to tidy up leaves the invoice that was paid.
bool is_still_paid(written_checks& written, const std::string& order) {
  return std::ranges::any_of(written.receipts_for(order), [](const std::string& number) {
    const record_ptr receipt = get::read(T_CR, get::find_exact(T_CR, cr::index::number, number));
    for (int line = occ_count_values(receipt.get(), cr::value::paid); line > 0; --line)
      if (const record_ptr invoice = standing_invoice(occ_value(receipt.get(), cr::value::paid, line));
          invoice)
        if (const mlDMA at = occ_value(invoice.get(), nv::value::order, 1); at && !get::read(T_ORDER, at))
          return true;
    return false;
  });
}
}

std::set<std::string> orders_on_account(payment_plan& p, const std::string& nursery) {
  std::set<std::string> orders;
  for (const auto& [account, sums] : on_account_with(p, find_name(nursery)))
    for (const auto& [description, cents] : sums)
      if (cents) orders.insert(order_in(description));
  orders.erase("");
  return orders;
}

// What has paid a voided one belongs to the customer again.
record_ptr standing_invoice(mlDMA address) {
  record_ptr r = get::read(T_INVOICE, address);
  return r && !(fixed_int(r.get(), nv::fixed::flags) & nv::flags::voided) ? std::move(r) : nullptr;
}

void for_each_billing(mlDMA order, const std::function<void(const record_buffer*)>& f) {
  std::map<std::string, record_ptr> by_number;
  for (const mlDMA at : invoices_for(current_database(), order))
    if (record_ptr r = standing_invoice(at); r && occ_value(r.get(), nv::value::order, 1) == order &&
                                             !(fixed_int(r.get(), nv::fixed::flags) & nv::flags::credit_memo))
      by_number[get::upper(text_in(r.get(), nv::text::number))] = std::move(r);
  for (const auto& [number, invoice] : by_number) f(invoice.get());
}

// A credit memo's lines name the nursery whose flowers were bad.
void take_credit(payment_plan& p, const record_buffer* memo) {
  if (!p.taken_memos.insert(head_of(memo)->address).second) return;
  const record_ptr journal = get::read(T_TJ, occ_value(memo, nv::value::journal, 1));
  for (int line = 1, last = occ_count(memo, nv::text::sales_posting); line <= last; ++line) {
    const amount cents =
        std::abs(posted_amount(journal.get(), posting_in(memo, nv::text::sales_posting, line)));
    if (!cents) continue;
    const std::string nursery = text_in(memo, nv::text::column_0, line);
    if (!find_name(nursery))
      return p.report("Credit Memo " + text_in(memo, nv::text::number) + " is missing a Nursery ID");
    p.for_payee(p.nurseries, nursery)
        .lines.push_back({.account = defaults::accounts::purchases,
                          .description = credit_begins + text_in(memo, nv::text::number),
                          .cents = -cents});
  }
}

void take_credits(payment_plan& p, const record_buffer* invoice) {
  for (const record_ptr& memo : memos_on(invoice))
    if (!(fixed_int(memo.get(), nv::fixed::flags) & nv::flags::voided)) take_credit(p, memo.get());
}

// What everybody is due of the order.
void pay_order(payment_plan& p, written_checks& written, const record_buffer* order) {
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
  for_each_billing(head_of(order)->address, [&](const record_buffer* invoice) { take_credits(p, invoice); });
  const amount freight = sum_of_lines(order, ko::text::column_4),
               share = sum_of_lines(order, ko::text::column_6);
  if (const std::string trucker = freight ? trucker_of(p, order) : ""; !trucker.empty())
    p.for_payee(p.others, trucker)
        .lines.push_back({.account = defaults::accounts::freight,
                          .description = freight_begins + number,
                          .cents = freight});
  if (share)  // an unknown broker's stays where it is
    p.for_payee(p.others, broker_of(p, order))
        .lines.push_back(
            {.account = defaults::accounts::purchases, .description = share_begins + number, .cents = share});
  name_former_payees(p, written, number);
}

// The customer has cancelled it: nobody is due anything.
void take_order_back(payment_plan& p, written_checks& written, const std::string& order) {
  take_all_back(p, written, order, {});
  if (is_still_paid(written, order)) return;
  bear_costs(p, written, order, 0);
  name_former_payees(p, written, order);
}

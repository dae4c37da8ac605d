// What everybody has been given, as the checks tell it that stand.
#include "get/common.h"
#include "get/get.h"
#include "paying.h"
#include "tables/bq.h"
#include "tables/cd.h"
#include "tables/cr.h"
#include "tables/ko.h"
#include "tables/nv.h"
#include "tables/tj.h"
#include "tables/vb.h"

std::string known_by(const std::string& description) {
  if (const std::size_t order = description.rfind(its_order_begins);
      order != description.npos && description.starts_with(line_freight_begins))
    return line_freight_begins + description.substr(order);
  const std::size_t begin = description.find(order_begins), end = description.find(customers_begins);
  if (begin == description.npos || end == description.npos) return description;
  return description.substr(begin, end - begin);
}

std::string order_in(const std::string& line) {
  if (line.starts_with(order_begins)) return line.substr(order_begins.size());
  const std::size_t at = line.rfind(its_order_begins);
  return at == line.npos ? "" : line.substr(at + its_order_begins.size());
}

amount discount_in(const record_buffer* receipt, int line) {
  const int posting = static_cast<int>(number_in(receipt, cr::text::discount_posting, line));
  if (!posting) return 0;
  const record_ptr journal = get::read(T_TJ, occ_value(receipt, cr::value::journal, 1));
  return std::abs(number_in(journal.get(), tj::text::amount, posting));
}

static std::set<std::string> orders_paid_by(const record_buffer* receipt) {
  std::set<std::string> orders;
  for (int line = occ_count_values(receipt, cr::value::paid); line > 0; --line)
    if (const record_ptr invoice = get::read(T_INVOICE, occ_value(receipt, cr::value::paid, line)); invoice)
      orders.insert(get::number_of(T_ORDER, occ_value(invoice.get(), nv::value::order, 1)));
  orders.erase("");
  return orders;
}

written_checks::written_checks() {
  index_cursor checks(current_database(), get::index_in(T_CD, cd::index::number));
  for (mlDMA at = checks.all().first(); at; at = checks.next())
    if (const record_ptr r = get::read(T_CD, at);
        r && !(fixed_int(r.get(), cd::fixed::flags) & cd::flags::voided))
      add(r.get(), text_in(r.get(), cd::text::memo));
  for (auto& [receipt, share] : by_receipt) {
    // The marketer alone may have been paid for an order, and his check doesn't tell. The invoices of a
    // voided receipt don't know it any more.
    const record_ptr r = get::read(T_CR, get::find_exact(T_CR, cr::index::number, receipt));
    if (share.orders.empty() || fixed_int(r.get(), cr::fixed::flags) & cr::flags::voided)
      share.orders.merge(orders_paid_by(r.get()));
    for (const std::string& order : share.orders) receipts[order].insert(receipt);
  }
}

written_checks::given written_checks::given_by(const std::string& line, const std::string& payee) const {
  const auto all = by_line.find(known_by(line));
  if (all == by_line.end()) return {};
  const auto his = all->second.find(payee);
  return his == all->second.end() ? given() : his->second;
}

std::vector<std::string> written_checks::payees_of(const std::string& line) const {
  std::vector<std::string> payees;
  if (const auto all = by_line.find(line); all != by_line.end())
    for (const auto& [payee, sum] : all->second) payees.push_back(payee);
  return payees;
}

amount written_checks::commission_beyond(const std::string& receipt, const std::string& payee,
                                         const std::string& line, amount rate) const {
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

void written_checks::add(const record_buffer* check, const std::string& memo) {
  const std::size_t end = memo.find(memo_goes_on);
  const record_ptr journal = get::read(T_TJ, occ_value(check, cd::value::journal, 1));
  const int posting = static_cast<int>(number_in(check, cd::text::payment_posting));
  const amount total = std::abs(number_in(journal.get(), tj::text::amount, posting));
  if (!memo.starts_with(memo_begins) || end == memo.npos) return add_by_hand(check, total);
  const mlDMA who = occ_value(journal.get(), tj::value::name, 1);
  const auto [code, is_new] = codes.try_emplace(who);
  if (is_new) code->second = get::number_of(T_NAME, who);
  const std::string &payee = code->second,
                    receipt = memo.substr(memo_begins.size(), end - memo_begins.size());
  share& s = by_receipt[receipt];
  s.total += total;
  s.numbers[payee].push_back(text_in(check, cd::text::number));
  for (const std::string& order : get::split(order_in(memo), ','))
    if (!order.empty()) s.orders.insert(trimmed(order));
  const column lines(check, cd::text::description);
  for (int n = 1; n <= lines.lines(); ++n) {
    const std::string line = known_by(lines[n]), order = order_in(line);
    const amount cents = number_in(check, cd::text::applied, n);
    given& sum = by_line[line][payee];
    sum.cents += cents;
    sum.last_day = std::max<int>(sum.last_day, day_in(journal.get(), tj::fixed::date));
    s.lines[{payee, line}] += cents;
    if (cents && !order.empty()) s.orders.insert(order);
    if (const auto discount = static_cast<int>(number_in(check, cd::text::discount_posting, n)))
      sum.discount -= number_in(journal.get(), tj::text::amount, discount);
  }
}

void written_checks::add_by_hand(const record_buffer* check, amount total) {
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

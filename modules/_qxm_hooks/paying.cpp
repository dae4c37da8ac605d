// What a customer has paid belongs in part to the nurseries that grew his flowers, to the trucker and to the
// broker; the rest is the marketer's commission. Each of them gets a check, drawn on the account that takes
// the receipts.
//
// One rule tells how much: what he is due of an order as it stands now, less what he has been given of it by
// whichever check. So a second run writes nothing, and a part that comes later, a corrected price or a
// receipt that is typed again only what has changed. What somebody has got too much comes off his next check,
// also for another order. The marketer is due whatever the others leave of all receipts that belong together.
#include "paying.h"
#include "alerts/alerts.h"
#include "alerts/texts.h"
#include "bookkit/bookkit.h"
#include "bookkit/period.h"
#include "driver.h"
#include "get/common.h"
#include "get/get.h"
#include "hooks.h"
#include "keyin/keyin.h"
#include "modules/document/records.h"
#include "orders.h"
#include "partners.h"
#include "postings/postings.h"
#include "tables/cd.h"
#include "tables/cr.h"
#include "tables/defaults.h"
#include "tables/gl.h"
#include "tables/ko.h"
#include "tables/nv.h"
#include "tables/tj.h"

namespace {

const std::string commission_begins = "Desmotek commission at ", marketers_commission = "Desmotek commission",
                  marketers_extra = "Desmotek extra from broker sale";

// Writing checks --------------------------------------------------------------------------------------------

// The marketer's lines don't tell what they are for: his memo names the orders that no other check does, as
// far as it has room.
std::string orders_of_marketer(const payment_plan& p) {
  constexpr std::size_t room = 24;
  std::set<std::string> named;
  for (const auto* all : {&p.nurseries, &p.others})
    for (const check& c : *all)
      for (const check_line& l : c.lines)
        if (l.cents && c.total() > 0) named.insert(order_in(known_by(l.description)));
  std::string orders;
  for (const mlDMA at : p.orders)
    if (const std::string number = get::number_of(T_ORDER, at);
        !named.contains(number) && (orders.empty() || orders.size() + number.size() < room))
      orders += (orders.empty() ? "" : ", ") + number;
  return orders.empty() && !p.orders.empty() ? get::number_of(T_ORDER, p.orders[0]) : orders;
}

std::string memo_of(const payment_plan& p, const std::string& payee) {
  const std::string orders = payee == own_code() ? orders_of_marketer(p) : "";
  return memo_begins + p.receipt + memo_goes_on + payee + (orders.empty() ? "" : its_order_begins + orders);
}

std::string company_account(int place) {
  const record_ptr settings(rcone(current_database(), defaults::record));
  return account_text({occ_value(settings.get(), defaults::value::accounts, place)});
}

// False: the invoice can't be paid, as while it is on hold.
bool fill_check(driven_screen& cd, const payment_plan& p, const check& c) {
  cd.put("NM", c.payee);
  cd.put("BK", company_account(defaults::accounts::sales_cash));
  cd.put("ME", memo_of(p, c.payee));
  int line = 0;
  for (const check_line& l : c.lines) {
    if (!l.cents) continue;
    ++line;
    if (!l.invoice.empty() && !cd.put("NV", l.invoice, line)) return false;
    cd.put("DS", l.description, line);
    // Before the amount: for a line without an account, that looks through all that the payee ever got.
    if (l.account) cd.put("AC", company_account(l.account), line);
    if (l.owed_on) cd.put("AC", account_text({l.owed_on}), line);
    cd.put("AM", std::to_string(l.cents), line);
    // The marketer's shares count what was received in full: no terms of an invoice take more off.
    if (l.discount || !l.invoice.empty()) cd.put("DI", l.discount ? std::to_string(l.discount) : "", line);
  }
  return true;
}

// One that takes the place of others voids them in the same change: nobody is left without. "": it is filed.
std::string write_check(const payment_plan& p, const check& c, const std::vector<std::string>& voided,
                        bool* opens) {
  driven_screen cd("CD", "payment");
  *opens = static_cast<bool>(cd);
  const auto fill = [&] {
    for (const std::string& number : voided)
      if (!cd.put("NO", number) || !cd.remove('V')) return false;
    return fill_check(cd, p, c);
  };
  return cd.file(fill) ? "" : cd.why();
}

// "": all are void.
std::string void_checks(const std::vector<std::string>& numbers) {
  if (numbers.empty()) return "";
  driven_screen cd("CD", "payment");
  for (const std::string& number : numbers)
    if (!cd.put("NO", number) || !cd.remove('V'))
      return "Check " + number + " has not been voided.\n" + cd.why();
  return "";
}

// What is open ----------------------------------------------------------------------------------------------

amount rate_for(const std::string& customer) {
  constexpr amount usual = 500;
  for (const std::string& keyword : {customer + "commission", std::string("defaultcommission")}) {
    const std::string rate = get::setting(keyword.c_str());
    const bool is_percentage = rate.find_first_of(".%") != rate.npos;  // "7.5 %", where others write 750
    if (is_percentage) return in_hundredths(rate.substr(0, rate.find_first_not_of("0123456789.")));
    if (!rate.empty()) return std::atoll(rate.c_str());
  }
  return usual;
}

// What is open of all that they are due. Of invoices these tell by themselves, else it is what all checks
// lack.
void leave_open(payment_plan& p, written_checks& written) {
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
void take_commissions(payment_plan& p, written_checks& written) {
  const std::string text = commission_begins + get::trimmed(get::pictured("##^##%", p.rate));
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

std::string with_commas(const std::set<std::string>& numbers) {
  std::string all;
  for (const std::string& number : numbers) all += (all.empty() ? "" : ", ") + number;
  return all;
}

// "QX100, memo 1002"
std::string subjects_of(const std::vector<check_line>& lines) {
  std::set<std::string> all;
  for (const check_line& l : lines) {
    const bool is_credit = l.description.starts_with(credit_begins);
    all.insert(is_credit ? "memo " + l.description.substr(credit_begins.size())
                         : order_in(known_by(l.description)));
  }
  all.erase("");
  return with_commas(all);
}

// He gets less now, if the user agrees.
void take_off(check& c, const std::vector<check_line>& lines, amount rate) {
  const check back{.payee = c.payee, .lines = lines};
  if (-paid_out(back, rate) <= tolerated) return;
  const std::string question =
      c.payee + " has got $" + get::trimmed(get::pictured("###,###^##", -paid_out(back, rate))) +
      " too much for other orders: " + subjects_of(lines) + ".\nTake that off this check";
  if (!ask_yes_no(message::plain, with_backslashes(question).c_str())) return;
  c.takes_back = true;
  c.lines.insert(c.lines.end(), lines.begin(), lines.end());
}

// A memo has cost him more than it does now that a clerk has put it right, or voided it.
void add_credits(check& c, const std::vector<check_line>& lines, amount rate) {
  const amount lacking = paid_out({.payee = c.payee, .lines = lines}, rate);
  if (lacking <= tolerated) return;
  const std::string question = "Credit memos have cost " + c.payee + " $" +
                               get::trimmed(get::pictured("###,###^##", lacking)) +
                               " more than they do now: " + subjects_of(lines) + ".\nAdd that to this check";
  if (ask_yes_no(message::plain, with_backslashes(question).c_str()))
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

// What one check would take off for an order, beyond what it pays for it. Of a bill that the costs have eaten
// whole, the marketer still gets his commission.
std::vector<check_line> excess_in(const check& c) {
  amount open = 0;
  std::vector<check_line> lines;
  for (const check_line& l : c.lines)
    if (l.net() > 0)
      open += l.net();
    else
      lines.push_back(l);
  for (check_line& l : lines) {
    const amount borne = std::min(open, std::max<amount>(-l.cents, 0));
    l.cents += borne;
    open -= borne;
  }
  std::erase_if(lines, [](const check_line& l) { return !l.cents; });
  return lines;
}

mlDMA memo_in(const std::string& line) {
  const bool is_credit = line.starts_with(credit_begins);
  return is_credit ? get::find_exact(T_INVOICE, nv::index::number, line.substr(credit_begins.size())) : 0;
}

// What a line of a check is for, or what the flowers were sold for that a memo takes back.
std::string order_behind(const std::string& line) {
  const record_ptr memo = get::read(T_INVOICE, memo_in(line)),
                   sale = get::read(T_INVOICE, occ_value(memo.get(), nv::value::credited, 1));
  return sale ? get::number_of(T_ORDER, occ_value(sale.get(), nv::value::order, 1)) : order_in(line);
}

// A memo that was voided or deleted since, or names another grower now, takes nothing off this one: he gets
// back what his checks lacked.
void give_credits_back(payment_plan& p, const std::set<written_checks::key>& credits) {
  for (const auto& [payee, line] : credits) {
    const record_ptr memo = standing_invoice(memo_in(line));
    const column growers(memo.get(), nv::text::column_0);
    const bool takes_off = std::ranges::any_of(growers.texts, [&, of = payee](const std::string& grower) {
      return get::number_of(T_NAME, find_name(grower)) == of;
    });
    if (!takes_off && p.freed_credits.emplace(payee, line).second)
      p.for_payee(p.nurseries, payee)
          .lines.push_back({.account = defaults::accounts::purchases, .description = line});
  }
}

// All that have borne the memo.
void add_credit(std::set<written_checks::key>& credits, written_checks& written, const std::string& line) {
  for (const std::string& payee : written.payees_of(line)) credits.insert({payee, line});
}

// What memos have cost him too much.
std::vector<check_line> credits_in(const check& c) {
  std::vector<check_line> lines = c.lines;
  std::erase_if(lines, [](const check_line& l) { return !l.description.starts_with(credit_begins); });
  const check back{.payee = c.payee, .lines = lines};
  return back.total() > 0 ? lines : std::vector<check_line>();
}

// Memos that came with a receipt, and name no invoice.
std::set<mlDMA> memos_with(const std::string& receipt) {
  std::set<mlDMA> memos;
  const record_ptr r = get::read(T_CR, get::find_exact(T_CR, cr::index::number, receipt));
  for (int line = occ_count_values(r.get(), cr::value::paid); line > 0; --line)
    if (const record_ptr paid = standing_invoice(occ_value(r.get(), cr::value::paid, line));
        paid && fixed_int(paid.get(), nv::fixed::flags) & nv::flags::credit_memo)
      memos.insert(head_of(paid.get())->address);
  return memos;
}

// Orders and memos that a change is about.
struct changed {
  std::set<std::string> orders;
  std::set<mlDMA> memos;

  changed(written_checks& written, const std::string& subject) {
    if (subject.starts_with(memo_begins)) {
      const std::string receipt = subject.substr(memo_begins.size());
      if (const auto* share = written.of_receipt(receipt); share) orders = share->orders;
      memos = memos_with(receipt);
    } else if (subject.starts_with(credit_begins)) {
      memos.insert(get::find_exact(T_INVOICE, nv::index::number, subject.substr(credit_begins.size())));
    } else {
      orders.insert(subject);
    }
  }
};

// Other orders may have changed since somebody was paid for them: flowers turned out to be fewer, cheaper or
// bad, or another one has carried them. Where it isn't certain what he is due, that is left to a receipt that
// pays the order, or to the document that makes it certain.
struct other_orders {
  other_orders(payment_plan& of, written_checks& all) : p(of), written(all), one{of} {
    one.tells_errors = one.is_uncertain = false;
    one.nurseries.clear();
    one.others.clear();
    for (const auto* checks : {&p.nurseries, &p.others})
      for (const check& c : *checks) payees.insert(c.payee);
  }
  bool look_at(const std::string& order);
  void take_credit_of(mlDMA memo);
  bool settle_one(bool counts);
  bool is_borne(const std::string& credit) const;

  payment_plan& p;
  written_checks& written;
  payment_plan one;  // for the order that is looked at
  std::set<std::string> payees, changed_credits;
  std::map<std::string, bool> looked_at;                    // which are settled
  std::map<const check*, std::vector<check_line>> excess;   // by the check that it comes off
  std::map<const check*, std::vector<check_line>> credits;  // that come back with it
  bool is_open = false;                                     // somebody is still due some of the last one

 private:
  static constexpr int year = 366;
  bool is_paid_up = false;  // by the customer
  const check* next_check(const std::string& payee, bool to_nursery) const;
  void look_at_credits(const std::string& order);
};

// A nursery may be the trucker as well: that of the same kind, where he gets one.
const check* other_orders::next_check(const std::string& payee, bool to_nursery) const {
  for (const auto* all : {to_nursery ? &p.nurseries : &p.others, to_nursery ? &p.others : &p.nurseries})
    for (const check& c : *all)
      if (c.payee == payee && c.total() > 0) return &c;
  return nullptr;
}

// Nobody has got too much for it, or bears more than was credited. `counts`: that is settled with his next
// check, else it is only looked.
bool other_orders::settle_one(bool counts) {
  leave_open(one, written);
  bool settled = true;
  is_open = false;
  for (auto* all : {&one.nurseries, &one.others}) {
    for (const check& c : *all) {
      if (one.is_uncertain) continue;
      const std::vector<check_line> lines = excess_in(c);
      const bool bears_too_much = is_paid_up && lines.empty() && !credits_in(c).empty();
      settled &= lines.empty() && !bears_too_much;
      is_open |= !c.lines.empty();
      if (!counts) continue;
      const check* next = next_check(c.payee, all == &one.nurseries);
      std::ranges::copy(lines, std::back_inserter(excess[next]));
      if (bears_too_much) std::ranges::copy(credits_in(c), std::back_inserter(credits[next]));
    }
    all->clear();
  }
  one.is_uncertain = false;
  return settled;
}

// A memo that is gone doesn't tell whose it was: that of an order for which the same grower was paid.
void other_orders::look_at_credits(const std::string& number) {
  is_paid_up = true;
  for_each_billing(get::find_exact(T_ORDER, ko::index::number, number), [&](const record_buffer* invoice) {
    is_paid_up &= (fixed_int(journal_of(invoice).get(), tj::fixed::flags) & tj::flags::paid) != 0;
  });
  std::set<written_checks::key> credits;
  for (const std::string& line : changed_credits)
    if (is_paid_up && (!memo_in(line) || order_behind(line) == number)) add_credit(credits, written, line);
  std::erase_if(credits, [&](const written_checks::key& credit) {
    return !written.given_by(order_begins + number, credit.first).cents;
  });
  give_credits_back(one, credits);
}

// Its growers have borne what the memo says now.
bool other_orders::is_borne(const std::string& line) const {
  payment_plan now{.tells_errors = false};
  if (const record_ptr memo = standing_invoice(memo_in(line)); memo) take_credit(now, memo.get());
  std::set<written_checks::key> credits;
  add_credit(credits, written, line);
  give_credits_back(now, credits);
  leave_open(now, written);
  return std::ranges::all_of(now.nurseries, [](const check& c) { return c.lines.empty(); });
}

// Gives whether it is settled.
bool other_orders::look_at(const std::string& number) {
  const auto [known, is_new] = looked_at.try_emplace(number);
  if (!is_new) return known->second;
  const mlDMA at = get::find_exact(T_ORDER, ko::index::number, number);
  if (std::ranges::find(p.orders, at) != p.orders.end()) return false;
  if (const record_ptr order = get::read(T_ORDER, at); order)
    pay_order(one, written, order.get());
  else
    take_order_back(one, written, number);
  look_at_credits(number);
  known->second = settle_one(written.has_paid(payees, number, today() - year));
  is_paid_up = false;
  return known->second;
}

void other_orders::take_credit_of(mlDMA at) {
  const record_ptr memo = standing_invoice(at),
                   receipt = get::read(T_CR, occ_value(memo.get(), nv::value::receipts, 1));
  if (receipt && written.of_receipt(text_in(receipt.get(), cr::text::number)) &&
      day_in(journal_of(memo.get()).get(), tj::fixed::date) + year >= today())
    take_credit(one, memo.get());
}

void take_back_for_other_orders(payment_plan& p, written_checks& written) {
  other_orders others(p, written);
  std::set<mlDMA> memos;
  std::vector<mlDMA> settled, with_memos;  // changes
  const std::multimap<std::string, mlDMA> changes = changed_subjects(current_database());
  for (const auto& [subject, entry] : changes)
    if (subject.starts_with(credit_begins)) others.changed_credits.insert(subject);
  for (const auto& [subject, entry] : changes) {
    const changed c(written, subject);
    memos.insert(c.memos.begin(), c.memos.end());
    bool all = !others.changed_credits.contains(subject) || others.is_borne(subject);
    for (const std::string& order : c.orders) all &= others.look_at(order);
    if (all) (c.memos.empty() ? settled : with_memos).push_back(entry);
  }
  for (const check& c : p.nurseries)
    for (const std::string& order : orders_on_account(p, c.payee)) others.look_at(order);
  for (const mlDMA memo : memos) others.take_credit_of(memo);
  if (others.settle_one(true) && !others.is_open)
    settled.insert(settled.end(), with_memos.begin(), with_memos.end());
  forget_changes(current_database(), settled);
  for (check& c : p.nurseries) {
    take_off(c, others.excess[&c], p.rate);
    add_credits(c, others.credits[&c], p.rate);
  }
  for (check& c : p.others) take_off(c, others.excess[&c], 0);
}

// What the bank has kept of it, or what a foreign currency has gained meanwhile, is the marketer's affair.
bool is_no_customers(const record_buffer* receipt, int line) {
  constexpr std::int64_t customers = gl::flags::receivable | gl::flags::prepayment | gl::flags::prepayment_2;
  const int posting = posting_in(receipt, cr::text::line_posting, line);
  const record_ptr account =
      get::read(T_GL, posting ? occ_value(journal_of(receipt).get(), tj::value::account, posting) : 0);
  return account && !(fixed_int(account.get(), gl::fixed::flags) & customers);
}

// For the invoice, or for all; what else came with the receipt, as a prepayment, still belongs to the
// customer.
amount received_with(const record_buffer* receipt, mlDMA invoice = 0) {
  amount sum = 0;
  if (fixed_int(receipt, cr::fixed::flags) & cr::flags::voided) return sum;
  for (int line = occ_count(receipt, cr::text::applied); line > 0; --line) {
    const mlDMA paid = occ_value(receipt, cr::value::paid, line);
    const bool counts = invoice ? paid == invoice
                        : paid  ? standing_invoice(paid) != nullptr
                                : is_no_customers(receipt, line);
    if (!counts) continue;
    sum += number_in(receipt, cr::text::applied, line) - discount_in(receipt, line);
  }
  return sum;
}

// Receipts belong together when they pay the same orders, or when their checks do: those of one that was
// voided or deleted are borne by that which takes its place, or whose checks take back what these have paid.
struct shared_receipts {
  std::set<std::string> numbers;  // this one, and those that have been shared out
  amount left = 0;                // of what they have brought
};
shared_receipts together_with(payment_plan& p, written_checks& written) {
  shared_receipts all;
  std::set<std::string> orders;
  std::vector<std::string> open{p.receipt};
  const auto add_order = [&](const std::string& number) {
    if (number.empty() || !orders.insert(number).second) return;
    std::ranges::copy(written.receipts_for(number), std::back_inserter(open));
    all.left -= written.by_hand_for(number);
    const mlDMA order = get::find_exact(T_ORDER, ko::index::number, number);
    for_each_billing(order, [&](const record_buffer* invoice) {
      std::set<mlDMA> receipts;  // one may pay it twice
      for (int n = occ_count_values(invoice, nv::value::receipts); n > 0; --n)
        receipts.insert(occ_value(invoice, nv::value::receipts, n));
      for (const mlDMA at : receipts) {
        const record_ptr receipt = get::read(T_CR, at);
        const std::string its_number = text_in(receipt.get(), cr::text::number);
        if (its_number == p.receipt || written.of_receipt(its_number))
          open.push_back(its_number);
        else if (receipt)
          all.left += received_with(receipt.get(), head_of(invoice)->address);
      }
    });
  };
  for (const auto* checks : {&p.nurseries, &p.others})
    for (const check& c : *checks)
      for (const check_line& l : c.lines) {
        if (!l.cents) continue;
        add_order(order_behind(known_by(l.description)));
        if (l.description.starts_with(credit_begins))
          std::ranges::copy(written.receipts_with(l.description), std::back_inserter(open));
      }
  while (!open.empty()) {
    const std::string number = open.back();
    open.pop_back();
    if (!all.numbers.insert(number).second) continue;
    if (const auto* share = written.of_receipt(number); share) {
      all.left -= share->total;
      for (const std::string& order : share->orders) add_order(order);
    }
    const record_ptr receipt = get::read(T_CR, get::find_exact(T_CR, cr::index::number, number));
    if (!receipt) continue;
    all.left += received_with(receipt.get());
    for (int line = occ_count_values(receipt.get(), cr::value::paid); line > 0; --line)
      if (const record_ptr invoice = get::read(T_INVOICE, occ_value(receipt.get(), cr::value::paid, line));
          invoice)
        add_order(get::number_of(T_ORDER, occ_value(invoice.get(), nv::value::order, 1)));
  }
  return all;
}

// He has drawn his share, and since then a nursery or trucker is owed more. His check gives way to another;
// one of a closed period stays, and what was too much goes back with a check for less than 0.
enum class gives { nothing, check, difference };
gives gives_way(payment_plan& p, const std::vector<std::string>& his, amount too_much) {
  std::string numbers;
  bool is_closed = false;
  for (const std::string& number : his) {
    numbers += (numbers.empty() ? "" : ", ") + number;
    const record_ptr check = get::read(T_CD, get::find_exact(T_CD, cd::index::number, number));
    is_closed |= is_closed_to_user(day_in(journal_of(check.get()).get(), tj::fixed::date));
  }
  const std::string question =
      own_code() + " has drawn $" + get::trimmed(get::pictured("###,###^##", too_much)) +
      " more than this receipt leaves him now.\n" +
      (is_closed ? "His check " + numbers + " is from a closed period. Take that back with one of today?"
                 : "Void his check " + numbers + " and write another?");
  if (!ask_yes_no(message::caution, with_backslashes(question).c_str())) return gives::nothing;
  if (is_closed) return gives::difference;
  p.voided = his;
  return gives::check;
}

struct marketers_share {
  amount commission = 0, extra = 0;

  amount total() const { return commission + extra; }
  void add(const std::string& line, amount cents) {
    if (line == marketers_commission) commission += cents;
    if (line == marketers_extra) extra += cents;
  }
};

// It was entered for another invoice at first, and shared out for that.
std::string shared_for_others(const payment_plan& p, written_checks& written) {
  const auto* share = written.of_receipt(p.receipt);
  if (!share) return "";
  std::set<std::string> orders, checks;
  for (const auto& [line, cents] : share->lines) {
    const std::string order = order_in(line.second);
    const mlDMA at = get::find_exact(T_ORDER, ko::index::number, order);
    if (cents > 0 && !order.empty() && std::ranges::find(p.orders, at) == p.orders.end())
      orders.insert(order);
  }
  if (orders.empty()) return "";
  for (const auto& [payee, numbers] : share->numbers) checks.insert(numbers.begin(), numbers.end());
  return with_backslashes("\nIts checks " + with_commas(checks) + " were written for " +
                          with_commas(orders)) +
         ", which it doesn't pay.\nIf they haven't gone out, void them, then press F12 again.";
}

// The marketer's own: the commission on all checks to nurseries, and whatever is left beside.
void pay_marketer(payment_plan& p, written_checks& written) {
  const std::string payee = own_code();
  const shared_receipts together = together_with(p, written);
  marketers_share had;
  std::map<std::string, marketers_share> with;  // each receipt
  amount commission = 0;
  for (const check& c : p.nurseries)
    for (const check_line& l : c.lines)
      commission -= l.description.starts_with(commission_begins) ? l.cents : 0;
  for (const std::string& number : together.numbers)
    if (const auto* share = written.of_receipt(number); share)
      for (const auto& [line, cents] : share->lines) {
        if (line.second.starts_with(commission_begins)) commission -= cents;
        if (line.first != payee) continue;
        had.add(line.second, cents);
        with[number].add(line.second, cents);
      }
  const amount rest = together.left - p.total() + had.total() - commission,
               due = commission + (rest > tolerated ? rest : 0), too_much = had.total() - due;
  // Of an order that is paid in parts, he has mostly drawn his share with another one.
  auto drawn = with.find(p.receipt);
  if (drawn == with.end() || too_much > drawn->second.total())
    drawn = std::ranges::find_if(with, [&](const auto& his) { return too_much <= his.second.total(); });
  const gives back = too_much > tolerated && drawn != with.end()
                         ? gives_way(p, written.of_receipt(drawn->first)->numbers.at(payee), too_much)
                         : gives::nothing;
  if (back == gives::check) {
    had.commission -= drawn->second.commission;
    had.extra -= drawn->second.extra;
  }
  const amount lacking = back == gives::nothing ? std::max(-rest, too_much) : -rest;
  if (lacking > tolerated)
    p.report("The total of cash disbursement checks differs\nfrom the cash receipt amount by $" +
             get::trimmed(get::pictured("###,###^##", lacking)) + shared_for_others(p, written));
  const amount lacks = due - had.total();
  if (lacks <= tolerated && back != gives::difference) return;
  commission =
      std::clamp(commission - had.commission, std::min<amount>(lacks, 0), std::max<amount>(lacks, 0));
  for (const auto& [text, cents] :
       {std::pair(marketers_commission, commission), std::pair(marketers_extra, lacks - commission)})
    if (cents)
      p.for_payee(p.others, payee)
          .lines.push_back({.account = defaults::accounts::purchase_cash,
                            .description = std::string(text),
                            .cents = cents});
}

payment_plan plan_for(const record_buffer* receipt, written_checks& written) {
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
  std::set<written_checks::key> credits;
  for (const std::string& number : together_with(p, written).numbers)
    if (const auto* share = written.of_receipt(number); share)
      for (const auto& [line, cents] : share->lines)
        if (line.second.starts_with(credit_begins)) credits.insert(line);
  for (const mlDMA memo : p.taken_memos)  // another receipt may have borne them
    add_credit(credits, written, credit_begins + get::number_of(T_INVOICE, memo));
  give_credits_back(p, credits);
  leave_open(p, written);
  take_back_for_other_orders(p, written);
  for (check& c : p.nurseries) leave_excess(c, p.rate);
  for (check& c : p.others) leave_excess(c, 0);
  take_commissions(p, written);
  pay_marketer(p, written);
  return p;
}

// Gives how many were filed; `trouble` tells of those that couldn't be. Nobody waits for somebody else's,
// whose invoice may be on hold.
int write_checks(const payment_plan& p, std::string& trouble) {
  int written = 0;
  bool opens = true;
  std::vector<std::string> voided = p.voided;
  for (const auto* all : {&p.nurseries, &p.others})
    for (const check& c : *all) {
      const amount total = c.total();
      const bool is_marketers = c.payee == own_code(), is_due = is_marketers ? total != 0 : total > 0;
      if (!(is_due || (!total && c.takes_back)) || c.payee.empty()) continue;
      const std::string why =
          write_check(p, c, is_marketers ? std::exchange(voided, {}) : std::vector<std::string>(), &opens);
      if (why.empty())
        ++written;
      else
        trouble +=
            (trouble.empty() ? "" : "\n") + ("The check to " + c.payee + " has not been filed.\n" + why);
      if (!opens) return written;
    }
  if (const std::string why = void_checks(voided); !why.empty())  // he gets no other
    trouble += (trouble.empty() ? "" : "\n") + why;
  return written;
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
  show_notice("Processing Nursery Payments", 0, 0, notice_kind::stays);
  const auto tell = [](int percent) {
    show_notice(
        ("Looking through all earlier payments, this once: " + std::to_string(percent) + " %").c_str(), 0, 0,
        notice_kind::stays);
  };
  if (!make_shares(current_database(), tell)) {
    unhelp();
    return 0;
  }
  written_checks earlier;
  const payment_plan p = plan_for(receipt.get(), earlier);
  if (p.has_errors && !ask_yes_no(message::caution,
                                  "The reported errors should be corrected first.\n"
                                  "Create disbursement checks anyway?")) {
    unhelp();
    return 0;
  }
  std::string trouble;
  const int written = write_checks(p, trouble);
  unhelp();
  if (!trouble.empty()) show_alert(alert::error, trouble.c_str());
  show_alert(alert::plain,
             (std::to_string(written) + (written == 1 ? " check" : " checks") + " written").c_str());
  return 0;
}

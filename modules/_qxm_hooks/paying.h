// How a receipt is shared out: what is due to whom, what he has been given, and the checks that make up for
// the rest. dues.cpp reads the orders, given.cpp the checks, and paying.cpp settles the two.
#pragma once
#include <functional>
#include <map>
#include <set>

#include "alerts/alerts.h"
#include "get/common.h"
#include "modules/document/records.h"
#include "partners.h"
#include "shares/shares.h"

// Checks that are to be written -----------------------------------------------------------------------------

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
  std::set<mlDMA> taken_memos;                  // off their growers
  std::set<std::pair<std::string, std::string>> freed_credits;  // that growers get back: payee and line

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

constexpr amount tolerated = 10;

// What everybody has been given of what was received (given.cpp) --------------------------------------------

// Read as far as somebody asks for them: there are years of checks.
struct written_checks {
  using key = std::pair<std::string, std::string>;  // payee (today's code) and what its line is known by
  struct share {                                    // of a receipt
    amount total = 0;
    std::map<key, amount> lines;
    std::map<std::string, std::vector<std::string>> numbers;  // by payee
    std::set<std::string> orders;                             // that it was for
    bool is_read = false;
  };
  struct given {
    amount cents = 0, discount = 0;
  };

  const share* of_receipt(const std::string& number);  // null: it hasn't been shared out
  std::set<std::string> receipts_for(const std::string& order);
  std::set<std::string> receipts_with(const std::string& credit);  // whose checks have that line
  amount by_hand_for(const std::string& order);  // what nurseries got beside
  given given_by(const std::string& line, const std::string& payee);
  std::vector<std::string> payees_of(const std::string& line);
  // Whether one of them has got something for the order since that day.
  bool has_paid(const std::set<std::string>& payees, const std::string& order, int since);
  // What the receipt's checks to a nursery have kept back as commission beyond `rate` of what they pay: a
  // clerk has lowered the amount, and left that line as it was.
  amount commission_beyond(const std::string& receipt, const std::string& payee, const std::string& line,
                           amount rate);

 private:
  std::map<std::string, share> by_receipt;
  std::map<std::string, std::map<std::string, given>> by_line;  // then by payee
  std::map<std::string, std::map<std::string, int>> last_days;  // by order and payee
  std::map<mlDMA, amount> by_hand;                              // by the order to the nursery
  std::map<mlDMA, std::string> codes;
  std::set<std::string> read_subjects;
  std::set<mlDMA> read_checks;
  void read(const std::string& subject);
  void read_check(mlDMA);
  void add(const record_buffer* check, const std::string& receipt);
  void add_by_hand(const record_buffer* check);
};
amount discount_in(const record_buffer* receipt, int line);

// What everybody is due (dues.cpp) --------------------------------------------------------------------------

void pay_order(payment_plan&, written_checks&, const record_buffer* order);
void take_order_back(payment_plan&, written_checks&, const std::string& order);  // which is gone
void take_credit(payment_plan&, const record_buffer* memo);      // off the growers on its lines
void take_credits(payment_plan&, const record_buffer* invoice);  // of all its memos
std::set<std::string> orders_on_account(payment_plan&, const std::string& nursery);  // paid, but not billed
record_ptr standing_invoice(mlDMA address);  // what has paid a voided one belongs to the customer again
// The invoices that stand.
void for_each_billing(mlDMA order, const std::function<void(const record_buffer* invoice)>&);

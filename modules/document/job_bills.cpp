// The amount that a job is billed for a line, and how it follows from the cost.
#include "job_bills.h"

#include "alerts/alerts.h"
#include "get/common.h"

namespace {

constexpr amount whole = 100 * money_one;  // percent
constexpr char itself = '=';

// The margin is a part of the price, not of the cost: 75.00 at 25 percent gives 75.00 * 100 / 75 =
// 100.00. Neither a divisor of 0 nor a margin of 100 may get here; way_told turns both into the
// amount itself.
amount bill_for(amount cost, char how, amount typed) {
  switch (how) {
    case '+': return cost + typed;
    case '*': return rounded_product(cost, typed, money_one);
    case '/': return rounded_product(cost, money_one, typed);
    case itself: return typed;
    default: return rounded_product(cost, whole, whole - typed);
  }
}

// A negative figure is still a margin where the cost isn't negative: 40.00 at -25 percent gives
// 32.00. With a cost of -40.00, -25.00 is the amount.
char way_told(amount cost, char key, amount typed) {
  if (key == '+' || key == '*') return key;
  if (key == '/') return typed ? key : itself;
  return typed < whole && (typed >= 0 || cost >= 0) ? '%' : itself;
}

std::string in_figures(amount value) { return get::trimmed(get::pictured("###,###,###^##-", value)); }

// Whoever bills 99.99 for goods of 24.00 doesn't mean the margin, by which they would be 240,000.00.
bool is_meant_itself(amount cost, amount typed) {
  // At 90 percent the price is ten times the cost; only figures above that are asked about.
  constexpr amount rarely_passed = 90 * money_one;
  if (typed <= rarely_passed || !cost || current_pws()->script_mode) return false;
  const std::string question = "With a margin of " + in_figures(typed) +
                               " percent the customer of the job pays " +
                               in_figures(bill_for(cost, '%', typed)) + " for this line.\xFE" + "Bill " +
                               in_figures(typed) + " instead";
  return ask_yes_no(message::plain, question.c_str());
}
}

void job_bill_typed(const job_bill& at, amount cost, int line) {
  const PWS* task = current_pws();
  const char key = task->reqevent == field_event::exit_char ? static_cast<char>(task->input.exit_key) : '\0';
  // An empty field left with + is no removal: it becomes "+0", which bills the cost and follows
  // it. Without such a key it becomes "=0".
  const bool taken_away = at.amount.empty(line) && !key;
  const amount typed = at.amount.number(line);
  char how = taken_away ? itself : way_told(cost, key, typed);
  if (how == '%' && is_meant_itself(cost, typed)) how = itself;
  at.told.put(how + std::to_string(typed), line);
  at.amount.put_amount(bill_for(cost, how, typed), line);
}

bool follows_cost(const std::string& told) { return !told.empty() && told[0] != itself; }

// Needs at least the key in `told`, since the figure is read from the second character on.
amount bill_as_told(const std::string& told, amount cost) {
  return bill_for(cost, told[0], text_to_int64(told.c_str() + 1));
}

// Works from the told figure, not from the last amount, so rounding doesn't add up over several
// changes: "%2500" gives 100.00 for 75.00 and 120.00 for 90.00.
void renew_job_bill(const job_bill& at, amount cost, int line) {
  if (follows_cost(at.told.text(line))) put_job_bill(at, at.told.text(line), cost, line);
}

void put_job_bill(const job_bill& at, const std::string& told, amount cost, int line) {
  at.told.put(told, line);
  at.amount.put_amount(bill_as_told(told, cost), line);
}

void ask_for_price_of_copy(const job_bill& at, int copy) {
  const amount agreed = at.amount.number(copy);
  if (!agreed || follows_cost(at.told.text(copy)) || current_pws()->script_mode) return;
  const std::string question = "The customer of the job pays " + in_figures(agreed) + " for this line.\xFE" +
                               "And as much again for its copy";
  if (ask_yes_no(message::plain, question.c_str())) return;
  at.amount.put("", copy);
  // With "=" in front follows_cost is false, so renew_job_bill leaves the emptied amount alone.
  at.told.put(itself + std::string("0"), copy);  // nor does it follow from its goods
}

// The amount that a job is billed for a line, and how it follows from the cost.
#include "job_bills.h"

#include "alerts/alerts.h"
#include "get/common.h"

namespace {

constexpr amount whole = 100 * money_one;  // percent
constexpr char itself = '=';

amount bill_for(amount cost, char how, amount typed) {
  switch (how) {
    case '+': return cost + typed;
    case '*': return rounded_product(cost, typed, money_one);
    case '/': return rounded_product(cost, money_one, typed);
    case itself: return typed;
    default: return rounded_product(cost, whole, whole - typed);
  }
}

char way_told(amount cost, char key, amount typed) {
  if (key == '+' || key == '*') return key;
  if (key == '/') return typed ? key : itself;
  return typed < whole && (typed >= 0 || cost >= 0) ? '%' : itself;
}

}

void job_bill_typed(const job_bill& at, amount cost, int line) {
  const PWS* task = current_pws();
  const char key = task->reqevent == field_event::exit_char ? static_cast<char>(task->input.exit_key) : '\0';
  const bool taken_away = at.amount.empty(line) && !key;
  const amount typed = at.amount.number(line);
  const char how = taken_away ? itself : way_told(cost, key, typed);
  at.told.put(how + std::to_string(typed), line);
  at.amount.put_amount(bill_for(cost, how, typed), line);
}

bool follows_cost(field told, int line) { return !told.empty(line) && told.text(line)[0] != itself; }

void renew_job_bill(const job_bill& at, amount cost, int line) {
  if (!follows_cost(at.told, line)) return;
  const std::string told = at.told.text(line);
  at.amount.put_amount(bill_for(cost, told[0], text_to_int64(told.c_str() + 1)), line);
}

void ask_for_price_of_copy(const job_bill& at, int copy) {
  const amount agreed = at.amount.number(copy);
  if (!agreed || follows_cost(at.told, copy) || current_pws()->script_mode) return;
  const std::string question = "The customer of the job pays " +
                               get::trimmed(get::pictured("###,###,###^##-", agreed)) +
                               " for this line.\xFE" + "And as much again for its copy";
  if (ask_yes_no(message::plain, question.c_str())) return;
  at.amount.put("", copy);
  at.told.put(itself + std::string("0"), copy);  // nor does it follow from its goods
}

// The amount that a job is billed for a line, and how it follows from the cost.
#include "job_bills.h"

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

// A sum or a difference is for the whole line, and is divided with it.
bool is_factor(char how) { return how != itself && how != '+'; }

// Or a part of it. Older bills have left only their date.
bool was_billed(const job_bill& at, int line) {
  return !at.billed.empty(line) || !at.billed_quantity.empty(line);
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
  const std::string told = at.told.text(line);
  if (told.empty() || !at.billed.empty(line)) return;
  at.amount.put_amount(bill_for(cost, told[0], text_to_int64(told.c_str() + 1)), line);
}

void divide_job_bill(const job_bill& at, amount before, amount now, int line) {
  if (!was_billed(at, line) || at.amount.empty(line) || !before || !now) return;
  const amount part = rounded_product(at.amount.number(line), now, before);
  at.amount.put_amount(part, line);
  const std::string told = at.told.text(line);
  if (!told.empty() && !is_factor(told[0])) at.told.put(itself + std::to_string(part), line);
}

void divide_job_cost(const job_bill& at, amount before, amount now, int line) {
  if (!at.billed.empty(line)) {
    const amount most = std::abs(at.billed_quantity.empty(line) ? before : at.billed_quantity.number(line));
    before = std::clamp(before, -most, most);
    now = std::clamp(now, -most, most);
  }
  const std::string told = at.told.text(line);
  if (told.empty() || !is_factor(told[0])) return divide_job_bill(at, before, now, line);
  if (was_billed(at, line) && before != now)
    at.amount.put_amount(bill_for(now, told[0], text_to_int64(told.c_str() + 1)), line);
}

// The screen PRICES: four price lines of many varieties, typed, computed by formulas, or copied down.
#include <cmath>
#include <optional>
#include <sstream>
#include "alerts/alerts.h"
#include "grkit/packages.h"
#include "grstk.h"
#include "many.h"
#include "tables/variety.h"
#include "wagelevy/formulas.h"

namespace {

constexpr int price_columns = 4;
// What the prices were when they were listed stands hidden beside them: only what differs is written. So does
// what a formula has made of each, and of what.
constexpr const char* list[] = {"NUMBER", "SPECIE", "NAME", "UNIT", "P1", "P2", "P3", "P4",
                                "W1",     "W2",     "W3",   "W4",   "M1", "M2", "M3", "M4"};
constexpr const char *prices[] = {"P1", "P2", "P3", "P4"}, *listed[] = {"W1", "W2", "W3", "W4"},
                     *made[] = {"M1", "M2", "M3", "M4"}, *formulas[] = {"F1", "F2", "F3", "F4"};

int column_of(std::span<const char* const> labels, int prompt) {
  for (std::size_t n = 0; n < labels.size(); ++n)
    if (find_label(labels[n]) == prompt) return static_cast<int>(n);
  return -1;
}

int lines_listed() { return occ_count_values(0, labelled("NUMBER")); }

std::string unit_text(const record_buffer* r) {
  const std::string package = text_in(r, variety::text::second_package);
  return variety_unit(r) + (package.empty() ? "" : " - " + package);
}

// Formulas -------------------------------------------------------------------------------------------------

// What the formula of its column has made a price of. Nothing: it was listed so, or typed since.
std::optional<amount> made_of(int column, int line) {
  amount result = 0, before = 0;
  std::istringstream told(labelled(made[column]).text(line));
  const bool is_made = told >> result >> before && result == labelled(prices[column]).number(line);
  return is_made ? std::optional(before) : std::nullopt;
}

// Whoever puts a formula right means the prices that stood there before the wrong one.
amount price_before_formula(int column, int line) {
  return made_of(column, line).value_or(labelled(prices[column]).number(line));
}

// False: it can't be read, or gives what no price can be.
bool compute(const std::string& formula, int column, int line, amount* price) {
  std::array<formula_name, price_columns> names;
  for (int n = 0; n < price_columns; ++n) {
    const amount of = n == column ? price_before_formula(n, line) : labelled(prices[n]).number(line);
    names[n] = {prices[n], static_cast<double>(of) / quantity_one};
  }
  const formula_answer answer = evaluate(formula, {.names = names});
  constexpr double most = 1e9;
  if (!answer.why.empty() || !std::isfinite(answer.value) || std::fabs(answer.value) > most) return false;
  *price = std::llround(answer.value * quantity_one);
  return true;
}

void put_made(int column, int line, amount price) {
  const amount before = price_before_formula(column, line);
  labelled(prices[column]).put_amount(price, line);
  labelled(made[column]).put(std::to_string(price) + ' ' + std::to_string(before), line);
}

// What was worked out from a price further left follows it.
void follow_price(int column, int line) {
  for (int next = column + 1; next < price_columns; ++next) {
    const std::string formula = labelled(formulas[next]).text();
    amount price = 0;
    if (formula.find(prices[column]) == formula.npos || !made_of(next, line) ||
        !compute(formula, next, line, &price))
      continue;
    put_made(next, line, price);
    follow_price(next, line);
  }
}

void recalculate(const std::string& formula, int column) {
  std::vector<amount> computed;
  for (int line = 1; line <= lines_listed(); ++line) {
    computed.push_back(0);
    if (compute(formula, column, line, &computed.back())) continue;
    show_alert(alert::plain, "This formula can't be worked out. The prices stay as they are.");
    return;
  }
  for (int line = 1; line <= lines_listed(); ++line) {
    put_made(column, line, computed[static_cast<std::size_t>(line - 1)]);
    follow_price(column, line);
  }
  many().changed = true;
}

// Filing ---------------------------------------------------------------------------------------------------

// Those that were so much below it still are.
void follow_first_price(record_buffer* r, amount before) {
  using text = variety::text;
  const amount now = number_in(r, text::price);
  for (int n = now ? occ_count(r, text::price_percentage) : 0; n > 1; --n)
    if (const amount percent = number_in(r, text::price_percentage, n);
        percent && number_in(r, text::price, n) == price_below(before, percent))
      occ_put_text2(r, text::price, n, std::to_string(price_below(now, percent)).c_str());
}

// Without a first price there is none; of the others a zero leaves what is stored.
bool put_prices(record_buffer* r, int line) {
  bool changed = false;
  const amount first = number_in(r, variety::text::price);
  for (int n = 0; n < price_columns; ++n) {
    const std::string now = labelled(prices[n]).text(line), before = labelled(listed[n]).text(line);
    const amount price = labelled(prices[n]).number(line);
    if (now == before || (n > 0 && !price)) continue;
    occ_put_text2(r, variety::text::price, n + 1, price ? std::to_string(price).c_str() : "");
    if (!n) follow_first_price(r, first);
    changed = true;
  }
  return changed;
}

}

int SelectPrices() {
  if (!may_leave_list(many().changed)) return 0;
  const variety_selection wanted;
  list_varieties(
      list, [&](const record_buffer* r) { return wanted.has(r); },
      [](const record_buffer* r) {
        card_lines cells = {unit_text(r)};
        for (int twice = 0; twice < 2; ++twice)
          for (int n = 1; n <= price_columns; ++n) cells.push_back(text_in(r, variety::text::price, n));
        return cells;
      });
  many().changed = false;
  return 0;
}

int RecalcPrices() {
  PWS* task = current_pws();
  const std::string typed = trimmed(task->edit_text);
  if (const int column = column_of(formulas, task->curprompt); column >= 0) {
    if (!task->has(flag::changed)) return 0;
    if (typed.empty())
      recalculate(prices[column], column);  // one that was typed for another column is taken back
    else if (ask_yes_no(message::plain, "Recalc this column") == 1)
      recalculate(typed, column);
    return 0;
  }
  const int column = column_of(prices, task->curprompt), key = task->input.exit_key;
  if (column < 0 || (key != '=' && key != '+')) return 0;
  const field at = labelled(prices[column]);
  const int line = std::max<int>(task->curline, 1),
            last = key == '=' ? lines_listed() : std::min(line + 1, lines_listed());
  const std::string price = at.text(line);
  for (int n = line + 1; n <= last; ++n) {
    at.put(price, n);
    follow_price(column, n);
  }
  at.go(key == '+' ? last : line);
  many().changed = true;
  return 0;
}

int SortPrices() {
  sort_by_heading(list, many().order);
  return 0;
}

int FilePrices() {
  if (ck_required()) return 0;
  if (ask_yes_no(message::plain, "Save all prices") == 1) change_varieties(labelled("NUMBER"), put_prices);
  return find_anew(list);
}

// What only selects or computes is nothing to lose.
int ChangedPrices() {
  constexpr const char* asks[] = {"DESCR", "CLASSES", "PKG", "TRAITS", "FROM", "F1", "F2", "F3", "F4"};
  if (const int column = column_of(prices, current_pws()->curprompt); column >= 0)
    follow_price(column, std::max<int>(current_pws()->curline, 1));
  if (column_of(asks, current_pws()->curprompt) < 0) many().changed = true;
  return 0;
}

int ExitPrices() {
  if (may_leave_list(many().changed)) return popscreen();
  current_pws()->reqevent = field_event::none;
  return 0;
}

// A column may reckon with others, which it names by their totals: MARGIN * 100 / SALES.
#include "amounts.h"
#include "generator.h"
#include "scriptcomp/scriptcomp.h"
#include "textops/textops.h"

using namespace report_field;
constexpr auto npos = std::string::npos;

// SALES - COSTS reckons with totals alone.
static bool names_only_totals(const report_definition& d, data_words words, const std::string& text) {
  translate(words, text);
  const auto is_named = [&](const std::string& name) { return names_variable(text, name); };
  return words.files.empty() && !is_program_name(trimmed(text)) &&
         std::ranges::any_of(names_of_totals(d), is_named);
}

// "IF VOIDED OF NV = 0 DATA = TOTAL OF NV ELSE DATA = 0" within a formula, where a comparison is 1 or 0.
// Empty: it decides in another way.
static std::string as_factor(const std::string& statement) {
  const std::size_t data = find_assigned_data(statement, 0), other = find_outside(statement, " ELSE ");
  if (!in_capitals(statement).starts_with("IF ") || data == npos || find_outside(statement, ":") != npos)
    return "";
  const std::string asked = "((" + trimmed(statement.substr(3, data - 3)) + ") # 0)",
                    chosen = asked + " * (" + assigned_text(statement) + ")";
  if (other == npos) return chosen;
  const std::string otherwise = assigned_text(statement.substr(other));
  return otherwise.empty() ? "" : chosen + " + (1 - " + asked + ") * (" + otherwise + ")";
}

using column_values = std::vector<std::pair<std::string, std::string>>;  // by the names of their totals

static std::string with_all_columns(std::string text, const column_values& values) {
  for (const auto& [name, value] : values) text = with_variable(text, name, value);
  return text;
}

// "/ 100" of "SALES / 100"
static std::string numbers_in(const std::string& term) {
  std::string numbers;
  for (const std::string& factor :
       parts_of(term.substr(std::min(term.find_first_not_of("+- "), term.size())), "*/"))
    if (factor.find_first_not_of("0123456789.*/ ") == npos) numbers += trimmed(factor);
  return numbers;
}

// Columns stand for their values in the row: MARGIN * 100 / SALES, (SALES - COSTS) * RATE OF PY. But added to
// data of the record, or compared with it, a total is what the rows above have come to: SALES + TOTAL OF NV
// is a running sum.
static std::string with_columns_of_row(std::string text, const column_values& values) {
  if (text.find('$') == npos) return with_all_columns(text, values);
  std::string all;
  if (const std::vector<std::string> terms = parts_of(text, "+-<>=#"); terms.size() > 1) {
    for (const std::string& term : terms) {
      const auto is_added_alike = [&](const std::string& other) {  // SALES / 100 + TOTAL OF NV / 100
        return other.find('$') != npos && numbers_in(other) == numbers_in(term);
      };
      const bool is_running = term.find('$') == npos && (parts_of(term, "*/").size() == 1 ||
                                                         std::ranges::any_of(terms, is_added_alike));
      all += is_running ? term : with_columns_of_row(term, values);
    }
    return all;
  }
  if (const std::vector<std::string> factors = parts_of(text, "*/"); factors.size() > 1) {
    for (const std::string& factor : factors) all += with_columns_of_row(factor, values);
    return all;
  }
  const std::size_t bracket = find_outside(text, "(") + 1;
  const int length = bracket ? script_match_pair(&text[bracket - 1]) : 0;
  if (length < 2) return text;
  const std::string inner = text.substr(bracket, length - 2);
  return text.replace(bracket, inner.size(), with_columns_of_row(inner, values));
}

// IF MARGIN > 10 AND DATE OF NV > 30 DATA = SALES
static std::string with_columns_in_statement(const std::string& statement, const column_values& values) {
  const auto settle = [&](const std::string& text) { return with_columns_of_row(text, values); };
  const std::string text = with_values(statement, settle);
  const std::size_t data = find_assigned_data(text, 0);
  if (!in_capitals(text).starts_with("IF ") || data == npos || find_outside(text, ":") != npos) return text;
  std::string asked;
  for (std::size_t from = 0; from < data;) {
    const std::size_t end =
        std::min({find_outside(text, " AND ", from + 1), find_outside(text, " OR ", from + 1), data});
    asked += settle(text.substr(from, end - from));
    from = end;
  }
  return asked + text.substr(data);
}

static std::string value_in_row(const report_definition& d, const data_words& words, int n,
                                std::vector<int> asking = {}) {
  const std::string& text = d.text(translation, n);
  column_values values;
  asking.push_back(n);
  for (int of = 1; of <= d.lines(total); ++of) {
    const std::string name = trimmed(d.text(total, of));
    if (!is_program_name(name) || std::ranges::count(asking, of) || !names_variable(text, name)) continue;
    std::string value = value_in_row(d, words, of, asking);
    if (is_statement(value)) value = as_factor(value);
    if (!value.empty()) values.emplace_back(name, "(" + value + ")");
  }
  if (values.empty() || is_program_name(trimmed(text))) return text;
  if (names_only_totals(d, words, d.text(data, n))) return with_all_columns(text, values);
  return is_statement(text) ? with_columns_in_statement(text, values) : with_columns_of_row(text, values);
}

void take_values_of_row(report_definition& d, const data_words& words) {
  const report_definition told = d;
  for (int n = 1; n <= d.lines(translation); ++n) d.put(translation, n, value_in_row(told, words, n));
}

// A column that isn't divided, and prints with the decimals that its data has.
static bool stands_for_its_data(const report_definition& d, const data_words& words, int n) {
  report_definition fitted = d;
  fit_products(words, fitted);
  return find_outside(d.text(data, n), "/") == npos && fitted.text(translation, n) == d.text(translation, n);
}

// 2 * CREDIT + SALES, where CREDIT is BALANCE OF AR - TOTAL OF NV, becomes what it stands for: the balance of
// a customer counts once in the column's total only where the column itself names it.
void write_out_linked_columns(report_definition& d, const data_words& words) {
  const auto is_linked = [&](const std::string& name) {
    return !linked_amount(words, d, name, name).empty();
  };
  for (int n = 1; n <= d.lines(total); ++n) {
    const std::string text = d.text(translation, n),
                      whole = is_statement(text) ? text : value_in_row(d, words, n);
    if (whole == text || std::ranges::none_of(references_in(whole), is_linked)) continue;
    report_definition told = d;  // with the words of its user in place of what they were translated to
    bool is_plain = true;
    for (int of = 1; of <= d.lines(data); ++of) {
      const std::string name = trimmed(d.text(total, of));
      const bool is_named = of != n && is_program_name(name) && names_variable(text, name);
      is_plain = is_plain && (!is_named || stands_for_its_data(d, words, of));
      told.put(translation, of, mark_references(words, d.text(data, of)));
    }
    if (!is_plain) continue;
    d.put(data, n, value_in_row(told, words, n));
    d.put(translation, n, whole);
  }
}

int count_of_total(const report_definition& d, const std::string& name) {
  if (!is_program_name(name)) return 0;
  const auto is_it = [&](const std::string& told) { return in_capitals(trimmed(told)) == in_capitals(name); };
  std::ptrdiff_t count = std::ranges::count_if(d.items[total], is_it);
  for (const subtotal_page& page : d.pages) count += std::ranges::count_if(page.items[item_total], is_it);
  return static_cast<int>(count);
}

// "SALES - COSTS": totals of one column each, and nothing else.
static bool is_sum_of_totals(const report_definition& d, std::string text) {
  if (text.find_first_of("+-") == npos) return false;
  for (const std::string& name : d.items[total])
    if (count_of_total(d, trimmed(name)) == 1) text = with_variable(text, trimmed(name), "");
  return text.find_first_not_of("+-() ") == npos;
}

// What a column SALES - COSTS comes to is the difference of their totals. The rows may add up to something
// else: the customer's balance stands beside each of his invoices, but counts once.
void reckon_with_totals(report_definition& d) {
  constexpr int deepest = 4;  // a column of columns
  for (int depth = 0; depth < deepest; ++depth)
    for (int n = 1; n <= d.lines(total); ++n) {
      const std::string name = trimmed(d.text(total, n)), &formula = d.text(translation, n);
      if (count_of_total(d, name) != 1 || names_variable(formula, name) || !is_sum_of_totals(d, formula))
        continue;
      for (subtotal_page& page : d.pages)
        for (const int field : {break_translation, target_translation, item_translation, item_data})
          for (std::string& text : page.items[field]) text = with_variable(text, name, "(" + formula + ")");
    }
}

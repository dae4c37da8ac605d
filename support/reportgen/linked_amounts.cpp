// Amounts and stocks of other records: the balance of the customer beside each of his invoices, what is on
// hand of an item beside each of its sales. They stand in each row, but a total counts them once.
#include "amounts.h"
#include "generator.h"
#include "scriptcomp/scriptcomp.h"
#include "textops/textops.h"

using namespace report_field;

static bool names_worth_or_stock(const data_words& words, const report_definition& d,
                                 const std::string& text) {
  return std::ranges::any_of(references_in(text), [&](const std::string& data) {
    const std::string shape = shape_of_data(words, d, data);  // see library/reports/columns.txt
    return shape == "#,###,###^##" || shape == "#,###,###^####";
  });
}

// What IF and comparisons choose from.
static std::string values_in(const std::string& translation) {
  std::string values;
  const auto take = [&](const std::string& value) {
    values += value + " ";
    return value;
  };
  if (is_statement(translation)) with_values(translation, take);
  return without_comparisons(values.empty() ? translation : values);
}

// Data that leads to the record, where the text tells of that alone: its amount, or a tenth of it. Empty: it
// doesn't.
std::string linked_amount(const data_words& words, const report_definition& d, const std::string& data,
                          const std::string& translation) {
  const std::string values = values_in(translation);
  const std::vector<std::string> named = references_in(values);
  const auto record_of = [](const std::string& name) { return name.substr(0, name.rfind("->") + 1); };
  const bool is_linked = std::ranges::all_of(named, [&](const std::string& name) {
    const std::string record = record_of(name);
    return !record.empty() && record == record_of(named[0]) && !holds_lines(name.substr(record.size()));
  });
  const auto is_named_column = [&](const std::string& name) { return names_variable(values, name); };
  // QTY * BALANCE OF AR is something else in each row.
  const bool has_column = std::ranges::any_of(names_of_totals(d), is_named_column);
  // What a job has cost is reckoned, and names no amount in the program.
  const std::string told = values_in(mark_references(words, data));
  const bool tells_amount = names_worth_or_stock(words, d, told) || names_worth_or_stock(words, d, values);
  return is_linked && !named.empty() && tells_amount && !has_column ? named[0] : "";
}

namespace {
struct term {
  char sign;
  std::string told, text;  // as the user has it, and translated
};
}

// What stands in the brackets of "* (BALANCE OF AR + TOTAL OF NV)"; empty: it is no such factor.
static std::string sum_in(const std::string& factor) {
  const std::string text = trimmed(factor.starts_with('*') ? factor.substr(1) : factor);
  if (!text.starts_with('(') || script_match_pair(text.c_str()) != std::ssize(text)) return "";
  const std::string sum = text.substr(1, text.size() - 2);
  return parts_of(sum, "+-").size() > 1 && !compares(sum) ? sum : "";
}

// Those of the text as the user has it, for each of its translation.
static std::vector<std::string> parts_told(const std::string& told, const std::vector<std::string>& parts,
                                           const char* signs) {
  std::vector<std::string> all = parts_of(told, signs);
  return all.size() == parts.size() ? all : parts;
}

// 3 * (BALANCE OF AR - OWED OF NV) is 3 * BALANCE OF AR less 3 * OWED OF NV.
static std::vector<term> terms_of(const std::string& whole_told, const std::string& whole) {
  const std::vector<std::string> parts = parts_of(whole, "+-"), told = parts_told(whole_told, parts, "+-");
  std::vector<term> all;
  for (std::size_t k = 0; k < parts.size(); ++k) {
    const std::size_t behind_sign = k ? 1 : 0;
    const term one{k ? parts[k][0] : '+', told[k].substr(behind_sign), parts[k].substr(behind_sign)};
    std::vector<std::string> factors = parts_of(one.text, "*/"),
                             factors_told = parts_told(one.told, factors, "*/");
    std::size_t n = 0;
    while (n < factors.size() && (sum_in(factors[n]).empty() || sum_in(factors_told[n]).empty())) ++n;
    if (n == factors.size()) {
      all.push_back(one);
      continue;
    }
    const std::string times = n ? "* " : "";
    for (const term& inner : terms_of(sum_in(factors_told[n]), sum_in(factors[n]))) {
      factors_told[n] = times + inner.told;
      factors[n] = times + inner.text;
      all.push_back({inner.sign == one.sign ? '+' : '-', joined(factors_told, ' '), joined(factors, ' ')});
    }
  }
  return all;
}

// BALANCE OF AR - OWED OF NV: each of the two has a total of its own, in a column that isn't printed.
void part_linked_amounts(const data_words& words, report_definition& d) {
  for (int n = d.lines(total); n; --n) {
    const std::string name = trimmed(d.text(total, n)), whole = d.text(translation, n);
    const std::vector<term> terms = terms_of(mark_references(words, d.text(data, n)), whole);
    const bool is_alike =
        without_comparisons(whole) == whole && !linked_amount(words, d, d.text(data, n), whole).empty();
    if (count_of_total(d, name) != 1 || is_statement(whole) || compares(whole) || terms.size() < 2 ||
        is_alike)
      continue;
    std::string all, rest, rest_told;
    const auto add_total = [&](const std::string& data_text, const std::string& text) {
      report_definition one = d;  // the term as it counts within the whole column
      one.put(translation, n, text);
      fit_products(words, one);
      keep_fractions(one);
      const int column = d.lines_between(report_field::column, heading_justify) + 1;
      const std::string own = name + "__" + std::to_string(column);
      d.put(data, column, data_text);
      d.put(total, column, own);
      for (const int field : {translation, variable}) d.put(field, column, one.text(field, n));
      d.add(declarations, "double " + own);
      return own;
    };
    const auto is_linked = [&](const term& t) { return !linked_amount(words, d, t.told, t.text).empty(); };
    if (std::ranges::none_of(terms, is_linked)) continue;
    for (const term& t : terms)
      if (is_linked(t)) {
        all += t.sign + add_total(t.told, t.text);
      } else {
        rest += (rest.empty() ? "0 " : "") + (t.sign + t.text);
        rest_told += (rest_told.empty() ? "0 " : "") + (t.sign + t.told);
      }
    if (!rest.empty()) all += "+" + add_total(rest_told, rest);
    for (subtotal_page& page : d.pages)
      for (const int field : {break_translation, target_translation, item_translation})
        for (std::string& text : page.items[field]) text = with_variable(text, name, "(0" + all + ")");
  }
}

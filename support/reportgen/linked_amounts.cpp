// Amounts and stocks of other records: the balance of the customer beside each of his invoices, what is on hand
// of an item beside each of its sales. They stand in each row, but a total counts them once.
#include "generator.h"
#include "scriptcomp/scriptcomp.h"
#include "textops/textops.h"

using namespace report_field;

static bool names_worth_or_stock(const data_words& words, const report_definition& d, const std::string& text) {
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
  // What a job has cost is reckoned, and names no amount in the program.
  const std::string told = values_in(mark_references(words, data));
  const bool tells_amount = names_worth_or_stock(words, d, told) || names_worth_or_stock(words, d, values);
  return is_linked && !named.empty() && tells_amount ? named[0] : "";
}

// BALANCE OF AR - OWED OF NV: each of the two has a total of its own, in a column that isn't printed.
void part_linked_amounts(const data_words& words, report_definition& d) {
  for (int n = d.lines(total); n; --n) {
    const std::string name = trimmed(d.text(total, n)), whole = d.text(translation, n);
    const std::vector<std::string> terms = parts_of(whole, "+-");
    const bool is_alike =
        without_comparisons(whole) == whole && !linked_amount(words, d, d.text(data, n), whole).empty();
    if (count_of_total(d, name) != 1 || is_statement(whole) || compares(whole) || terms.size() < 2 ||
        is_alike)
      continue;
    std::vector<std::string> told = parts_of(mark_references(words, d.text(data, n)), "+-");
    if (told.size() != terms.size()) told = terms;
    std::string all, rest, rest_told;
    const auto add_total = [&](const std::string& data_text, const std::string& text) {
      const int column = d.lines_between(report_field::column, heading_justify) + 1;
      const std::string own = name + "__" + std::to_string(column);
      d.put(data, column, data_text);
      d.put(translation, column, text);
      d.put(total, column, own);
      for (const int field : {variable, mask}) d.put(field, column, d.text(field, n));
      d.add(declarations, "double " + own);
      return own;
    };
    for (std::size_t k = 0; k < terms.size(); ++k) {
      const std::size_t behind_sign = k ? 1 : 0;
      const std::string sign = k ? terms[k].substr(0, 1) : "+", term = terms[k].substr(behind_sign),
                        term_told = told[k].substr(behind_sign);
      if (!linked_amount(words, d, term_told, term).empty()) {
        all += sign + add_total(term_told, term);
      } else {
        rest += (rest.empty() ? "0 " : "") + sign + term;
        rest_told += (rest_told.empty() ? "0 " : "") + sign + term_told;
      }
    }
    if (all.empty()) continue;
    if (!rest.empty()) all += "+" + add_total(rest_told, rest);
    for (subtotal_page& page : d.pages)
      for (const int field : {break_translation, target_translation, item_translation})
        for (std::string& text : page.items[field]) text = with_variable(text, name, "(0" + all + ")");
  }
}

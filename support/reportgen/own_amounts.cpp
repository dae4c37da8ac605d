// An invoice's own amounts in a column that has a value for each of its lines: TOTAL OF NV - COST OF NV.
//
// The column adds these values up. So what is told of the invoice alone counts beside one line only: its
// total, also multiplied, divided or chosen with IF. Where the IF asks about a line, as for feed, that is the
// first line that fits. What is reckoned with data of a line belongs to that line:
// TAX OF NV * AMOUNT OF NV / TOTAL OF NV is its share of the tax.
#include <cstring>
#include "amounts.h"
#include "generator.h"
#include "references.h"
#include "scriptcomp/scriptcomp.h"
#include "textops/textops.h"

std::vector<std::string> parts_of(const std::string& text, const char* signs) {
  std::vector<std::string> parts(1);
  char before = '+';  // the minus of "2 * -5" joins nothing
  for (std::size_t at = 0; at < text.size();) {
    const char c = text[at];
    const std::size_t length = std::strchr("([$\"", c) ? std::max(script_match_pair(&text[at]), 1) : 1;
    if (std::strchr(signs, c) && !std::strchr("+-*/", before)) parts.emplace_back();
    parts.back() += text.substr(at, length);
    if (c != ' ') before = c;
    at += length;
  }
  return parts;
}

std::vector<std::string> references_in(const std::string& translation) {
  std::vector<std::string> all;
  for (std::size_t at = 0; (at = translation.find('$', at)) != translation.npos; at += all.back().size())
    all.push_back(translation.substr(at, std::max(script_match_pair(&translation[at]), 1)));
  return all;
}

constexpr const char* of_money = "#,###,###^##";

bool generator::is_money(const std::string& reference) const {
  return shape_of_data({lookup, database, file}, d, reference) == of_money;
}

// A paycheck's gross pay is taken from a list, and names no amount.
void generator::read_own_amounts() {
  for (const data_entry* e : lookup.fields_of(file)) {
    if (e->mask != of_money || e->multiple || e->translation.empty()) continue;
    data_words words{lookup, database, file};
    const std::string text = translate(words, "$" + e->field + " OF " + e->file + "$").text;
    if (!text.empty()) reckoned_amounts.push_back(text);
  }
}

bool generator::tells_own_amount(const std::string& told) const {
  const auto is_named = [&](const std::string& amount) { return told.find(amount) != told.npos; };
  return !holds_lines(told) &&
         (std::ranges::any_of(references_in(told), [&](const std::string& data) { return is_money(data); }) ||
          std::ranges::any_of(reckoned_amounts, is_named));
}

std::string counted_on_first_line(const std::string& name, const std::string& record) {
  return "first_time(" + quoted(name) + "," + record + ",MULT1)";
}

std::string generator::with_own_amounts(const std::string& told, const std::string& factor) const {
  const auto settle = [&](const std::string& value) { return with_own_in_sum(value, factor); };
  return is_statement(told) ? with_values(told, settle) : settle(told);
}

// A factor for one part of the data. Another part may count the same invoice beside another line.
static std::string for_part(std::string factor, std::size_t part) {
  const std::size_t behind_name = factor.find("\",");
  return behind_name == factor.npos ? factor : factor.insert(behind_name, "/" + std::to_string(part));
}

std::string generator::with_own_in_sum(const std::string& told, const std::string& factor) const {
  if (compares(told)) return told;
  const std::vector<std::string> terms = parts_of(told, "+-");
  const bool is_of_record =
      std::ranges::any_of(terms, [&](const std::string& term) { return tells_own_amount(term); });
  std::string sum;
  for (std::size_t n = 0; n < terms.size(); ++n) {
    const std::string& term = terms[n];
    const std::size_t behind_sign = n ? 1 : 0;
    const std::string value = term.substr(behind_sign);
    const bool is_number = text_is_number(trimmed(value).c_str());
    const bool counts_once = tells_own_amount(value) || (is_of_record && is_number);
    sum += term.substr(0, behind_sign);
    sum += counts_once ? " " + factor + " * (" + trimmed(value) + ") "
                       : with_own_in_product(value, for_part(factor, n + 1));
  }
  return sum;
}

// (CATEGORY OF INVENTORY = "FEED")
static bool chooses_lines(const std::string& part) {
  const std::string text = trimmed(part);
  const std::size_t bracket = std::min(text.find_first_not_of("- "), text.size());
  return holds_lines(text) && text[bracket] == '(' &&
         bracket + script_match_pair(&text[bracket]) == text.size() &&
         compares(text.substr(bracket + 1, text.size() - bracket - 2));
}

// (CATEGORY OF INVENTORY = "FEED") * TOTAL OF NV chooses lines as IF does: the first that fits has the total.
// Empty: nothing is chosen.
std::string generator::with_own_in_choice(const std::string& told, const std::string& factor) const {
  std::string tests, tests_hold, chosen;
  for (const std::string& part : parts_of(told, "*/")) {
    const std::string value = part.starts_with('*') ? part.substr(1) : part;
    if (chooses_lines(value)) {
      tests += trimmed(value) + " * ";
      tests_hold += trimmed(value) + " and ";
    } else {
      chosen += chosen.empty() ? value : part;
    }
  }
  if (tests.empty() || trimmed(chosen).empty() || chosen.starts_with('/')) return "";
  const std::string counted = with_own_in_sum(chosen, "(" + tests_hold + factor + ")");
  return counted == chosen ? "" : " " + tests + "(" + trimmed(counted) + ") ";
}

// (TOTAL OF NV - COST OF NV) * 5 / 100: the sum in brackets is all that is told of lines there.
std::string generator::with_own_in_product(const std::string& told, const std::string& factor) const {
  if (const std::string choice = with_own_in_choice(told, factor); !choice.empty()) return choice;
  const std::vector<std::string> factors = parts_of(told, "*/");
  if (std::ranges::count_if(factors, holds_lines) != 1) return told;
  std::string product;
  for (const std::string& part : factors) {
    const std::size_t bracket = std::min(part.find('('), part.size()), end = part.find_last_of(')');
    const std::string before = trimmed(part.substr(0, bracket));
    const bool is_sum = before.find_first_not_of("-*") == before.npos || before.ends_with("rounded");
    const bool is_whole = bracket + script_match_pair(&part[bracket]) == end + 1;
    product += holds_lines(part) && is_sum && is_whole
                   ? part.substr(0, bracket + 1) +
                         with_own_in_sum(part.substr(bracket + 1, end - bracket - 1), factor) +
                         part.substr(end)
                   : part;
  }
  return product;
}

// How data is printed, unless its user wants it otherwise: the mask, the title and the side.
#include <array>
#include "proposals.h"
#include "reportgen/amounts.h"
#include "reportgen/generator.h"
#include "textops/textops.h"

using namespace report_field;

// Spreadsheets write #,##0.00 for #,###.##. Here the zeros would stand behind each figure: 2000.00 for
// 199.90.
std::string without_zeros(std::string shape) {
  const auto is_digit = [&](std::size_t at) { return at < shape.size() && std::isdigit(shape[at] & 0xFF); };
  for (std::size_t at = 0, end; at < shape.size(); at = end + 1) {
    end = std::min(shape.find_first_not_of("#0,.^", at), shape.size());
    const auto from = shape.begin() + at, to = shape.begin() + end;
    const bool is_figure = std::find(from, to, '#') != to || end - at == shape.size();
    if (is_figure && !is_digit(at - 1) && !is_digit(end)) std::replace(from, to, '0', '#');
  }
  return shape;
}

// SHIPPED OF NV * UNIT PRICE OF NV is neither what was shipped nor a price.
static bool multiplies_data(const std::string& text) {
  const std::size_t times = find_outside(text, "*"), first = text.find(" OF ");
  const bool has_other_signs = std::ranges::any_of(
      std::array{"/", "+", " - "}, [&](const char* sign) { return find_outside(text, sign) != text.npos; });
  return times != text.npos && first < times && text.find(" OF ", times) != text.npos && !has_other_signs;
}

// A quotient has fractions, and so has what is multiplied by 0.5.
std::string reckoned_shape(const report_definition& d, const std::string& text, bool of_totals) {
  const bool has_fractions = find_outside(text, "/") != text.npos || find_outside(text, ".") != text.npos;
  const std::string shape = shape_of_product(words_here(state()), d, text, of_totals || has_fractions);
  const std::size_t point = shape.find('^');
  const std::size_t decimals = point == shape.npos ? 0 : shape.size() - point - 1;
  // Hours times rate are an amount of money. So is stock times cost, with eight decimals.
  const bool is_worth = decimals > 4 || (decimals > 2 && multiplies_data(in_capitals(text)));
  return is_worth && text.find('/') == text.npos ? "#,###,###^##" : shape;
}

// CITY OF NAME + ", " + STATE OF NAME is longer than a city.
static bool is_made_text(const translated& t) {
  return !t.type && !t.mask.empty() && type_of(state().database, t.text) == a_text;
}

// Of a date's month, stodt(DATE OF NV)[1;2], a date's mask would show nothing.
bool is_part_of_date(const translated& t) { return t.mask.starts_with("' /") && is_made_text(t); }

// The quarter of a date, (stodt(DATE OF NV)[1;2] + 2) / 3, isn't a day either.
static bool is_reckoned_from_date(const translated& t) {
  return t.mask.starts_with("' /") && find_outside(t.text, "stodt(") != t.text.npos;
}

// "IF VOIDED OF NV = 0 DATA = TOTAL OF NV" shows a total.
static std::string shown_value(const std::string& told) {
  const std::string assigned = assigned_text(told);
  return assigned.empty() ? told : assigned;
}

std::string usual_mask(const report_definition& d, const std::string& told) {
  if (told.empty() || rule_in(told).length) return "";
  if (is_title_bar(told)) return title_bar;
  const std::string text = shown_value(told);
  if (const std::string shape = reckoned_shape(d, text, false); !shape.empty()) return shape;
  data_words words = words_here(state());
  const translated t = translate(words, text);
  if (is_made_text(t)) return any_text;
  if (is_reckoned_from_date(t)) return "####";
  if (!t.mask.empty()) return t.mask;
  if (text.starts_with('"')) return any_text;
  if (text.find_first_not_of("0123456789") == std::string::npos) return "#,###";  // 1 counts the records
  if (const int prompt = asked_prompt(text)) return shape_of_asked(d.text(field_mask, prompt));
  if (in_capitals(text).find("DATE") != std::string::npos) return "' /  /   '";
  const std::string of_totals = shape_of_data(words, d, text);
  return of_totals.empty() ? "#,###,###.##" : of_totals;
}

static std::string as_words(std::string name) {  // NET_SALES: "Net sales"
  for (std::size_t n = 1; n < name.size(); ++n)
    name[n] = name[n] == '_' ? ' ' : static_cast<char>(std::tolower(name[n] & 0xFF));
  return name;
}

// CUSTOMER OF KO->NAME OF NAME is a customer: his salesman's name may stand beside him. "": it's no such
// name.
static std::string whose_name(const std::string& text) {
  const std::string path = in_capitals(text), whose = path.substr(0, path.find(" OF "));
  const std::size_t last = path.rfind("->");
  const bool is_name = last != path.npos && path.substr(last).starts_with("->NAME OF ") &&
                       whose.find_first_not_of("ABCDEFGHIJKLMNOPQRSTUVWXYZ_ ") == whose.npos;
  return is_name ? as_words(whose) : "";
}

// (TODAY OF SYSTEM - DATE OF NV > 30) * TOTAL OF NV is headed like TOTAL OF NV: what is compared only
// chooses, as behind IF. Where such a column is added up, it's headed by the name of that sum, since others
// like it may stand beside it: OCTOBER, NOVEMBER. So is what is reckoned from other sums.
std::string usual_title(const report_definition& d, const report_fields& in, int n) {
  const std::string told = in.text(data, n), text = shown_value(told), shown = without_comparisons(text);
  if (told.empty() || rule_in(told).length) return "";
  const std::string name_of_sum = as_words(in.text(total, n));
  if (shown != told && !name_of_sum.empty()) return name_of_sum;
  if (multiplies_data(in_capitals(shown))) return "Value";
  if (const std::string whose = whose_name(shown); !whose.empty()) return whose;
  data_words words = words_here(state());
  const translated t = translate(words, shown);
  const bool is_time =
      t.mask.starts_with("' /") && !compares(shown) && !reckoned_shape(d, shown, false).empty();
  if (is_time) return "Days";
  const std::string title = t.title.empty() ? translate(words, text).title : t.title;
  return title.empty() ? name_of_sum : title;
}

std::string usual_side(const std::string& shape) {
  const bool is_figure =
      shape.find('^') != shape.npos || shape.find(".#") != shape.npos || shape.starts_with("#,###");
  return is_figure ? "R" : "";
}

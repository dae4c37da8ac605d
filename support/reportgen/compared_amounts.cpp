// Numbers beside data in a formula: "TOTAL OF NV > 500.00" and "AMOUNT OF NV - 5" mean amounts. Factors stay
// as they are.
#include <cstring>
#include "amounts.h"
#include "generator.h"
#include "picformat/picformat.h"
#include "scriptcomp/bindings.h"
#include "scriptcomp/scriptcomp.h"
#include "textops/textops.h"

using namespace report_field;

// What begins there: a quoted text, "$TOTAL OF NV$", a word or a sign.
static std::size_t length_of_item(const std::string& text, std::size_t at) {
  if (text[at] == '$' || text[at] == '"') return std::max(script_match_pair(text.c_str() + at), 1);
  std::size_t end = at;
  while (end < text.size() && (std::isalnum(text[end] & 0xFF) || text[end] == '_')) ++end;
  return std::max<std::size_t>(end - at, 1);
}

// "1,000.00" behind a comparison. What is added may be followed by the next value: "max(TOTAL - 5,100)".
static std::size_t behind_amount(const std::string& text, std::size_t from, bool takes_commas) {
  const auto behind_digits = [&](std::size_t at) {
    return std::min(text.find_first_not_of("0123456789.", at), text.size());
  };
  constexpr std::size_t thousands = 3;
  std::size_t end = behind_digits(from);
  while (takes_commas && end > from && end < text.size() && text[end] == ',' &&
         behind_digits(end + 1) - (end + 1) >= thousands)
    end = behind_digits(end + 1);
  return end;
}

// The number behind a sign that compares or adds; without one the two are the same.
struct amount_place {
  std::size_t from, end;
};

static amount_place amount_behind(const std::string& text, std::size_t at) {
  constexpr amount_place none{0, 0};
  const std::size_t sign = text.find_first_not_of(' ', at);
  if (sign == std::string::npos || !std::strchr("<>=#+-", text[sign])) return none;
  const bool compares = text[sign] != '+' && text[sign] != '-';
  const std::size_t from = text.find_first_not_of(compares ? "<>=# " : " ", compares ? sign : sign + 1);
  if (from == std::string::npos) return none;
  const std::size_t digits = from + (compares && text[from] == '-');
  const std::size_t end = behind_amount(text, digits, compares);
  return end == digits ? none : amount_place{from, end};
}

static bool is_factor_sign(const std::string& text, std::size_t at) {
  return at != std::string::npos && (text[at] == '*' || text[at] == '/');
}

// "2 * TAX OF NV" and "TAX OF NV / 2" have the decimals of the tax; times a quantity it has others.
static bool is_part_of_product(const std::string& text, std::size_t from) {
  constexpr const char* digits = "0123456789.";
  const std::size_t sign = from ? text.find_last_not_of(' ', from - 1) : std::string::npos;
  if (!is_factor_sign(text, sign)) return false;
  const std::size_t end = sign ? text.find_last_not_of(' ', sign - 1) : std::string::npos;
  if (end == std::string::npos) return true;
  const std::size_t before = text.find_last_not_of(digits, end);
  if (before == end || before == std::string::npos) return before == end;
  return !std::strchr(" (,=<>+-", text[before]) || is_factor_sign(text, text.find_last_not_of(' ', before));
}

// "/ 2 * 3" behind an amount. One that is a scale, such as 100, is told.
static std::size_t behind_factors(const std::string& text, std::size_t at, bool* has_scale) {
  for (;;) {
    const std::size_t sign = text.find_first_not_of(' ', at);
    if (!is_factor_sign(text, sign)) return at;
    const std::size_t from = std::min(text.find_first_not_of(' ', sign + 1), text.size());
    const std::size_t end = std::min(text.find_first_not_of("0123456789.", from), text.size());
    if (end == from) return at;
    *has_scale |= is_scale(text.substr(from, end - from));
    at = end;
  }
}

// "10.00 + TOTAL OF NV", "IF 10.00 < TOTAL OF NV"
static amount_place amount_before(const std::string& text, std::size_t at) {
  constexpr amount_place none{0, 0};
  const auto last_before = [&](std::size_t end, const char* skipped) {
    return end ? text.find_last_not_of(skipped, end - 1) : std::string::npos;
  };
  const std::size_t sign = last_before(at, " ");
  if (sign == std::string::npos || !std::strchr("<>=#+-", text[sign])) return none;
  const std::size_t last = last_before(sign, " <>=#");
  if (last == std::string::npos) return none;
  const std::size_t from = last_before(last + 1, "0123456789.") + 1;
  const bool is_number = from <= last && (!from || std::strchr(" (,<>=#+-", text[from - 1]));
  return is_number && !is_factor_sign(text, last_before(from, " ")) ? amount_place{from, last + 1} : none;
}

// max(TOTAL OF NV, TAX OF NV) is an amount like any other: where its name begins. Npos: that bracket is of
// another function; of none, it is the bracket itself.
static std::size_t begin_of_bracket(const std::string& text, std::size_t open) {
  constexpr std::size_t length = std::string_view("MAX").size();
  if (!open || !std::isalnum(text[open - 1] & 0xFF)) return open;
  const bool is_word = open == length || (open > length && !std::isalnum(text[open - length - 1] & 0xFF));
  return is_word && in_capitals(text.substr(open - length, length)) == "MAX" ? open - length
                                                                             : std::string::npos;
}

// (TOTAL OF NV + TAX OF NV) - 1.00: where the bracket ends that begins with a sum of amounts; npos: none does
// here, or it compares, and is 1 or 0. Behind the amount may stand a number: max(TOTAL OF NV, 50.00) + 1.00.
static std::size_t behind_sum(const std::string& text, std::size_t at) {
  std::size_t close = text.find_first_not_of(' ', at);
  while (close != std::string::npos && text[close] == ',')
    close = text.find_first_not_of("0123456789. ", close + 1);
  if (close == std::string::npos || text[close] != ')') return std::string::npos;
  int depth = 1;
  for (std::size_t open = close; open--;) {
    const bool compares = depth == 1 && std::strchr("<>=#", text[open]);
    if (compares || text[open] == '"') break;
    depth += text[open] == ')' ? 1 : text[open] == '(' ? -1 : 0;
    if (depth) continue;
    const std::size_t begin = begin_of_bracket(text, open);
    return begin == std::string::npos || is_part_of_product(text, begin) ? std::string::npos : close + 1;
  }
  return std::string::npos;
}

// 100.00 - (TOTAL OF NV + TAX OF NV): where the bracket begins whose first amount stands there; npos: none
// does here, or it compares, or is multiplied.
static std::size_t begin_of_sum(const std::string& text, std::size_t at) {
  const std::size_t open = at ? text.find_last_not_of(' ', at - 1) : std::string::npos;
  const std::size_t begin =
      open == std::string::npos || text[open] != '(' ? std::string::npos : begin_of_bracket(text, open);
  if (begin == std::string::npos) return begin;
  const std::size_t length = std::max(script_match_pair(&text[open]), 2);
  const bool is_multiplied =
      is_part_of_product(text, begin) || is_factor_sign(text, text.find_first_not_of(' ', open + length));
  return is_multiplied || compares(text.substr(open + 1, length - 2)) ? std::string::npos : begin;
}

// What stands between the brackets and commas of "max(...)".
static std::vector<amount_place> alternatives(const std::string& text, std::size_t bracket) {
  const std::size_t last = bracket + std::max(script_match_pair(text.c_str() + bracket), 2) - 1;
  std::vector<amount_place> all{{bracket + 1, last}};
  for (std::size_t at = bracket + 1; at < last;) {
    const bool is_group = text[at] == '(';
    if (text[at] == ',') {
      all.back().end = at;
      all.push_back({at + 1, last});
    }
    at += is_group ? std::max(script_match_pair(text.c_str() + at), 1) : length_of_item(text, at);
  }
  return all;
}

// The shape of amounts: "$TOTAL OF NV$", a total, or a term such as "2 * $TAX OF NV$".
static std::string shape_of_term(const data_words& words, const std::string& term) {
  if (length_of_item(term, 0) != term.size()) {
    const int decimals = decimals_told(words, {}, term);
    return decimals > 0 ? shape_with(decimals) : "";
  }
  data_words quiet = words;
  const auto of_total = words.total_shapes.find(in_capitals(term));
  if (of_total != words.total_shapes.end()) return of_total->second;
  return term[0] == '$' ? translate(quiet, term).mask : "";
}

// max(TOTAL OF NV - PAID OF NV, 10.00) chooses between amounts that are alike.
static void change_alternatives(const data_words& words, std::string& text, const amount_change& change) {
  for (std::size_t at = 0; (at = find_outside(in_capitals(text), "MAX(", at)) != std::string::npos;) {
    at += std::strlen("MAX");
    const std::vector<amount_place> all = alternatives(text, at);
    std::string shape;
    for (const amount_place& a : all) {
      const std::vector<std::string> terms = parts_of(trimmed(text.substr(a.from, a.end - a.from)), "+-");
      const std::string first = trimmed(terms[0]),
                        of_first = first.empty() ? "" : shape_of_term(words, first);
      const bool is_time = terms.size() > 1 && is_date_shape(of_first);
      if (!of_first.empty() && !is_time) shape = of_first;
    }
    for (auto a = all.rbegin(); a != all.rend(); ++a) {
      const std::string told = trimmed(text.substr(a->from, a->end - a->from));
      if (text_is_number(told.c_str()) && told.find_first_of("123456789") != std::string::npos)
        text.replace(text.find(told, a->from), told.size(), change(told, shape));
    }
  }
}

// Each number that data or a total is compared with, or that is added to it, as `change` makes it; but for
// factors: "> 1.5 * TAX OF NV".
static std::string change_compared(const data_words& words, const std::string& marked,
                                   const amount_change& change) {
  std::string text = marked;
  change_alternatives(words, text, change);
  for (std::size_t at = 0; at < text.size();) {
    const std::size_t from = at;
    const std::string item = text.substr(at, length_of_item(text, at));
    at += item.size();
    const auto of_total = words.total_shapes.find(in_capitals(item));
    if ((item[0] != '$' && of_total == words.total_shapes.end()) || is_part_of_product(text, from)) continue;
    data_words quiet = words;
    const std::string shape = item[0] == '$' ? translate(quiet, item).mask : of_total->second;
    const auto change_at = [&](amount_place a) {
      const std::string amount = text.substr(a.from, a.end - a.from);
      const bool is_zero = amount.find_first_of("123456789") == std::string::npos;
      const std::string changed = is_zero ? amount : change(amount, shape);
      text.replace(a.from, a.end - a.from, changed);
      return a.from + changed.size();
    };
    bool has_scale = false;
    at = behind_factors(text, at, &has_scale);
    const bool is_term = !has_scale && !is_factor_sign(text, text.find_first_not_of(' ', at));
    for (std::size_t first = from; is_term && first != std::string::npos; first = begin_of_sum(text, first)) {
      const amount_place a = amount_before(text, first);
      if (!a.end) continue;
      const std::size_t longer = change_at(a) - a.end;
      at += longer;
      first += longer;
    }
    while (!has_scale) {
      for (amount_place a; (a = amount_behind(text, at)).end; at = a.end) {
        if (is_factor_sign(text, text.find_first_not_of(' ', a.end))) break;
        a.end = change_at(a);
      }
      const std::size_t behind = behind_sum(text, at);
      if (behind == std::string::npos) break;
      at = behind_factors(text, behind, &has_scale);
    }
  }
  return text;
}

std::string with_amounts_compared(const data_words& words, const std::string& marked) {
  if (marked.find('.') == std::string::npos) return marked;
  return change_compared(words, marked, amount_for_program);
}

// The "$" around what names data stay out of a text that has none.
std::string with_amounts_changed(const data_words& words, const std::string& text,
                                 const amount_change& change) {
  if (text.find_first_of("<>=#+-,") == std::string::npos) return text;
  const std::string marked = mark_references(words, text);
  std::string changed = change_compared(words, marked, change);
  if (changed == marked) return text;
  if (text.find('$') == std::string::npos) std::erase(changed, '$');
  return changed;
}

std::string with_amounts_typed(const data_words& words, const std::string& text) {
  return with_amounts_changed(words, text, amount_as_typed);
}

std::string with_days_quoted(const std::string& text) {
  std::string all;
  for (std::size_t at = 0, end; at < text.size(); at = end) {
    const bool is_number = std::isdigit(text[at] & 0xFF);
    end = is_number ? std::min(text.find_first_not_of("0123456789./", at), text.size())
                    : at + length_of_item(text, at);
    const std::string item = text.substr(at, end - at);
    all += is_number && std::ranges::count(item, '/') == 2 ? quoted(item) : item;
  }
  return all;
}

std::string fault_of_compared_days(const data_words& words, const std::string& text) {
  const std::string marked = mark_references(words, text);
  std::string fault;
  for (std::size_t at = 0; fault.empty() && (at = marked.find('$', at)) != marked.npos;) {
    const std::string reference = marked.substr(at, length_of_item(marked, at)),
                      before = trimmed(marked.substr(0, at));
    const bool is_subtracted = before.ends_with('-');  // between two days lies a number of them
    at += reference.size();
    const std::size_t sign = std::min(marked.find_first_not_of(' ', at), marked.size()),
                      from = std::min(marked.find_first_not_of("<>=# ", sign), marked.size()),
                      end = marked.find_first_not_of("0123456789/", from);
    data_words quiet = words;
    if (!is_subtracted && marked.substr(sign, from - sign).find_first_of("<>=#") != marked.npos)
      fault = value_fault(marked.substr(from, end - from), translate(quiet, reference).mask);
  }
  return fault;
}

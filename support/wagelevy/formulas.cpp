/*
 * Evaluates a formula while reading it, by recursive descent. comparison calls sum, sum calls
 * product and product calls term, so the tighter operators are reckoned first; term returns to
 * comparison for brackets and arguments. All of them consume the same `left`. The first fault
 * empties it, which ends the reading at every level, and evaluate then gives only the reason.
 */
#include "formulas.h"
#include <charconv>
#include <cmath>
#include "platform/code_page.h"

namespace {

constexpr int deepest = 40;  // brackets within brackets
// Also bounds what `depth` doesn't count: each minus sign in a row calls term once more.
constexpr std::size_t longest = 400;

// Reads and reckons in one pass. After a fault it gives 0 and reads on to no harm.
struct reader {
  std::string_view left;
  const formula_scope& scope;
  formula_answer answer;
  int depth = 0;
  bool counts = true;  // false in the branch that an IF doesn't take

  // Keeps the first reason, as later ones only follow from it. With `left` empty no sign can be
  // taken, so all loops end.
  double fault(const std::string& why) {
    if (answer.why.empty()) answer.why = why;
    left = {};
    return 0;
  }

  void skip_blanks() {
    while (!left.empty() && left[0] == ' ') left.remove_prefix(1);
  }
  bool take(std::string_view sign) {
    skip_blanks();
    if (!left.starts_with(sign)) return false;
    left.remove_prefix(sign.size());
    return true;
  }
  void expect(const char* sign) {
    if (!take(sign)) fault("\"" + std::string(sign) + "\" is missing");
  }

  // Fixed format knows no exponent: of "1E5" it reads 1 and leaves "E5". A percent sign divides by
  // 100, so 6% is 0.06 anywhere in a formula.
  double number() {
    double value = 0;
    const auto [end, failed] =
        std::from_chars(left.data(), left.data() + left.size(), value, std::chars_format::fixed);
    if (failed != std::errc()) return fault("a number can't be read");
    left.remove_prefix(end - left.data());
    return take("%") ? value / 100 : value;
  }

  std::string name() {
    std::string word;
    while (!left.empty() && (std::isalnum(left[0]) || left[0] == '_')) {
      word += static_cast<char>(upper_case[left[0]]);
      left.remove_prefix(1);
    }
    return word;
  }

  // Both branches are evaluated, for that is the only way to read past them. `counts` keeps the
  // untaken one from setting vacation or calling a slot; joined with `counted`, it stays false for
  // an IF inside an untaken branch.
  double choice() {
    const bool counted = counts;
    const bool holds = comparison() != 0;
    expect(",");
    counts = counted && holds;
    const double yes = comparison();
    expect(",");
    counts = counted && !holds;
    const double no = comparison();
    counts = counted;
    return holds ? yes : no;
  }

  double call(const std::string& function) {
    if (function == "IF") return choice();
    const double a = comparison();
    if (function == "VACATION") {
      answer.vacation |= counts;
      return a;
    }
    if (function == "SLOT" && scope.slots) return counts ? scope.slots(static_cast<int>(a)) : 0;
    if (function != "MIN" && function != "MAX" && function != "ROUND")
      return fault(function + " is no function");
    expect(",");
    const double b = comparison();
    if (function == "MIN") return std::min(a, b);
    if (function == "MAX") return std::max(a, b);
    // Rounds to a multiple of b: ROUND(12.37, 0.25) is 49.48 quarters, so 49, so 12.25. A b of 0
    // leaves a unchanged.
    return b ? std::round(a / b) * b : a;
  }

  double term() {
    if (take("-")) return -term();
    if (take("(")) {
      const double inner = comparison();
      expect(")");
      return inner;
    }
    if (left.empty()) return fault("it ends too early");
    if (std::isdigit(left[0]) || left[0] == '.') return number();
    const std::string word = name();
    if (word.empty()) return fault("\"" + std::string(left.substr(0, 1)) + "\" has no meaning");
    if (take("(")) {
      const double result = call(word);
      expect(")");
      return result;
    }
    // `word` is in capitals, so names in the scope must be too.
    for (const formula_name& known : scope.names)
      if (word == known.name) return known.value;
    return fault(word + " is unknown");
  }

  double product() {
    double value = term();
    for (;;) {
      if (take("*")) {
        value *= term();
      } else if (take("/")) {
        const double by = term();
        // Division by 0 gives 0, not a fault.
        value = by ? value / by : 0;
      } else {
        return value;
      }
    }
  }

  double sum() {
    // The loop reckons from the left: 10-4-3 is 3.
    double value = product();
    for (;;) {
      if (take("+")) {
        value += product();
      } else if (take("-")) {
        value -= product();
      } else {
        return value;
      }
    }
  }

  double comparison() {
    // Function arguments and the parts of an IF come through here as well and count as brackets.
    if (++depth > deepest) return fault("it has too many brackets");
    double value = sum();
    // The longer signs are tried first, or "<" would match the start of "<=" and leave "=" behind.
    // The result is 1 or 0, and only one comparison is read: in 1<2<3 the second "<" is a fault.
    if (take("<=")) {
      value = value <= sum();
    } else if (take(">=")) {
      value = value >= sum();
    } else if (take("<>")) {
      value = value != sum();
    } else if (take("<")) {
      value = value < sum();
    } else if (take(">")) {
      value = value > sum();
    } else if (take("=")) {
      value = value == sum();
    }
    --depth;
    return value;
  }
};

// True for "5%" or "2.5 %", but not for "5%+1", where the percentage is a plain 0.05.
bool is_mere_percentage(std::string_view formula) {
  const std::size_t end = formula.find_last_not_of(' ');
  return end != formula.npos && formula[end] == '%' &&
         formula.substr(0, end).find_first_not_of("0123456789. ") == formula.npos;
}

}

formula_answer evaluate(std::string_view formula, const formula_scope& scope) {
  reader r{formula, scope};
  if (formula.size() > longest) r.fault("it is too long");
  r.answer.value = r.comparison();
  r.skip_blanks();
  // After a fault `left` is empty, so this reports only text that a readable formula leaves over.
  if (!r.left.empty()) r.fault("\"" + std::string(r.left.substr(0, 1)) + "\" isn't expected");
  if (is_mere_percentage(formula)) r.answer.value *= scope.whole;
  if (!std::isfinite(r.answer.value)) r.fault("its result is too large");
  // A fresh answer, so that no value or vacation mark from a half-read formula gets out.
  if (!r.answer.why.empty()) return {.why = r.answer.why};
  return r.answer;
}

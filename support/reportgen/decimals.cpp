// How many decimals a formula comes to. Amounts are whole numbers for a program, with two decimals, four or
// more: what is added, compared or printed together must have as many.
#include <cmath>
#include <cstring>
#include <utility>
#include "amounts.h"
#include "generator.h"
#include "picformat/picformat.h"
#include "scriptcomp/bindings.h"
#include "scriptcomp/scriptcomp.h"
#include "textops/textops.h"

using namespace report_field;

// Counts the '#' directly behind '^', up to another character or the end: "##,###^##" has its '^'
// at 6 and ends at 9, so 9 - 6 - 1 = 2. A mask with '.' for its point counts as 0, like one
// without a point.
int decimals_of(const std::string& shape) {
  const std::size_t point = shape.find('^');
  if (point == std::string::npos) return 0;
  return static_cast<int>(std::min(shape.find_first_not_of('#', point + 1), shape.size()) - point - 1);
}

// The reverse of decimals_of: 4 gives "#,###,###^####". With 0 a bare '^' would stay at the end,
// so the callers here make sure of more than 0 first.
std::string shape_with(int decimals) { return "#,###,###^" + std::string(decimals, '#'); }

// Tells a number that moves the point, such as 100 or 0.01, from one that counts something, such
// as 6. It goes by size alone, so 365 passes as well; text that is no number becomes 0 and fails.
bool is_scale(const std::string& factor) {
  const double number = text_is_number(factor.c_str()) ? std::atof(factor.c_str()) : 0;
  return number >= 100 || (number > 0 && number <= 0.01);
}

// Discounts, tests of seed, tax rates: the masks that their columns have. Amounts are wider.
static bool is_percentage(const std::string& shape) { return shape == "##,###^##" || shape == "##^###"; }

// Position of the first comparison sign outside brackets, quoted words and references, or npos. In
// "(A > B) * C" the sign stands at depth 1, so nothing is found.
static std::size_t find_comparison(const std::string& text) {
  int depth = 0;
  for (std::size_t n = 0; n < text.size(); ++n) {
    const bool opens_words = text[n] == '"' || text[n] == '$';
    // Jumps to the closing character, less one because the loop adds it. An opening character
    // without a partner gives 0 and is read like any other.
    if (const int length = opens_words ? script_match_pair(text.c_str() + n) : 0) {
      n += length - 1;
      continue;
    }
    depth += (text[n] == '(') - (text[n] == ')');
    // A sign right behind '-' is passed over, so the '>' of "->" is no comparison.
    if (!depth && std::strchr("<>=#", text[n]) && (!n || text[n - 1] != '-')) return n;
  }
  return std::string::npos;
}

bool compares(const std::string& text) { return find_comparison(text) != std::string::npos; }

std::string without_comparisons(std::string text) {
  // After erasing, the position stays, because the rest has moved up to it. Otherwise it goes one
  // character on, into the brackets, so that nested pairs are looked at as well: "(A > B) * C"
  // becomes " * C".
  for (std::size_t at = 0; (at = text.find('(', at)) != std::string::npos;) {
    const int length = script_match_pair(text.c_str() + at);
    if (length > 2 && compares(text.substr(at + 1, length - 2)))
      text.erase(at, length);
    else
      ++at;
  }
  return text;
}

namespace {

// A product has the decimals of both factors, a quotient what the dividend has more than the divisor: stock
// with four, times costs with four, has eight. -1: there is no telling. Between two days lies a number of
// them.
struct reckoned {
  // The text is read once from left to right: sum() calls product(), that calls factor(), and
  // brackets lead back to sum(). Each returns decimals and leaves at behind what it has read; the
  // flags below collect what a single number can't tell. Callers must call sum() first and look at
  // next() and the flags afterwards.
  const data_words& words;
  const report_definition& d;
  std::string text;
  std::size_t at = 0;
  // How many columns have been entered on the way here; factor() enters no more beyond its limit.
  int depth = 0;
  bool multiplies = false;
  int sign = 1, days = 0, days_left = 0;  // how many days are named, and are left after subtracting
  bool has_time = false;        // TODAY OF SYSTEM - DATE OF NV is a number, and names no day any more
  bool has_own_scale = false;   // AMOUNT * 10000 / TOTAL: its user has thought of the decimals
  bool is_in_units = false;     // TOTAL OF NV / 100, in whole dollars: he took them away
  bool has_percentage = false;  // AMOUNT * DISCOUNT / 100, as AMOUNT * 6 / 100, has no scale
  // Each has a position in text as it was given. They are only noted while reading, since
  // inserting them would shift at; with_terms_alike puts them in.
  std::vector<std::pair<std::size_t, std::string>> missing = {};  // factors that make the terms of sums alike

  // Skips blanks and shows the next character without taking it, 0 at the end. Anything but 0
  // after the outermost sum() means that part of the text was not understood.
  char next() {
    at = std::min(text.find_first_not_of(' ', at), text.size());
    return at < text.size() ? text[at] : 0;
  }
  std::string take(std::size_t length) {
    const std::string taken = text.substr(at, length);
    at += taken.size();
    return taken;
  }
  int sum();
  int product();
  int factor();
  int in_brackets();
  int largest();
  int column(int n);
  bool keeps_scale(const std::string& shape) const {
    return has_own_scale || (is_in_units && shape.find('^') == std::string::npos);
  }
  // A day counts in days, and with its sign in days_left, and has no decimals. Another mask
  // without '#' holds text, with which there is no reckoning: -1.
  int of_shape(const std::string& shape) {
    const bool is_day = shape.starts_with("' /");
    days += is_day;
    days_left += is_day * sign;
    has_percentage |= is_percentage(shape);
    return !is_day && shape.find('#') == std::string::npos ? -1 : decimals_of(shape);
  }
};

// A comparison is 1 or 0, whatever it compares: (TODAY OF SYSTEM - DATE OF NV > 30) * TOTAL OF NV is an
// amount.
int reckoned::in_brackets() {
  const int length = script_match_pair(text.c_str() + at);
  if (length > 2 && compares(text.substr(at + 1, length - 2))) {
    at += length;
    multiplies = true;  // its decimals are its own
    return 0;
  }
  ++at;
  // Set aside because sum() leaves unlike terms alone once the flag is set, and the terms in these
  // brackets must be judged by themselves. Afterwards it holds if it was set outside or inside.
  const bool scaled_outside = std::exchange(has_own_scale, false);  // (AMOUNT - COST) * 100 / AMOUNT
  const int inner = sum();
  has_own_scale |= scaled_outside;
  if (next() != ')') return -1;
  ++at;
  return inner;
}

// max(CREDIT LIMIT OF AR - BALANCE OF AR, 0) chooses between amounts that are alike, or become so.
int reckoned::largest() {
  struct amount_told {
    std::size_t from, end;
    int decimals;
  };
  // At least 2, so that an unclosed bracket doesn't make the length below negative.
  const int length = std::max(script_match_pair(text.c_str() + at), 2);
  std::vector<amount_told> all;
  std::size_t from = at + 1;
  int most = -1;
  bool has_number = false;
  for (const std::string& part : parts_of(text.substr(from, length - 2), ",")) {
    // A part after the first brings its comma along: begin leaves it out, while from counts it, to
    // stay in step with the text.
    const std::size_t begin = from + part.starts_with(',');
    from += part.size();
    reckoned r{words, d, text.substr(begin, from - begin), 0, depth};
    // 0 is the same with any number of decimals. Another number is remembered, because once the
    // amounts differ it is unclear which of them it was typed for.
    if (text_is_number(trimmed(r.text).c_str())) {
      has_number |= r.text.find_first_of("123456789") != std::string::npos;
      continue;
    }
    const int decimals = r.sum();
    if (decimals < 0 || r.next() || r.days || r.has_own_scale) return -1;
    // The positions were found in the part alone and are moved to where the part begins in the
    // whole text.
    for (const auto& [end, factor] : r.missing) missing.emplace_back(begin + end, factor);
    multiplies |= r.multiplies;
    all.push_back({begin, from, decimals});
    most = std::max(most, decimals);
  }
  for (const amount_told& a : all) {
    if (a.decimals == most) continue;
    if (has_number) return -1;
    // With A of two decimals and B of four, max(A, B) is to become max((A) * 100, B). The brackets
    // let the factor apply to all of a sum such as A + C.
    missing.emplace_back(a.from, "(");
    missing.emplace_back(a.end, ") * 1" + std::string(most - a.decimals, '0'));
  }
  at += length;
  return most;
}

int reckoned::factor() {
  const char c = next();
  if (c == '(') return in_brackets();
  if (c == '-') {
    ++at;
    return factor();
  }
  if (c == '$') {
    const int length = script_match_pair(text.c_str() + at);
    // translate gets a copy, as it may not change the words, which are const here.
    data_words quiet = words;
    return length ? of_shape(translate(quiet, take(length)).mask) : -1;
  }
  const std::size_t end = std::min(text.find_first_of(" ()*/+-%<>=#&|[\"$,", at), text.size());
  const std::string word = in_capitals(take(end - at));
  // A typed number counts as having no decimals, even 2.5: it scales an amount without adding
  // digits to it.
  if (!word.empty() && word.find_first_not_of("0123456789.") == std::string::npos) return 0;
  if (word == "OLD" && next() == '(') return in_brackets();
  if (word == "MAX" && next() == '(') return largest();
  constexpr int deepest = 4;
  // A total's name stands for its column's formula, which is reckoned in turn. Columns can name
  // each other, so the limit on depth also ends a circle; the result is then -1.
  for (int n = 1; n <= d.lines(total) && depth < deepest; ++n)
    if (!word.empty() && in_capitals(trimmed(d.text(total, n))) == word) return column(n);
  return -1;
}

// AMOUNT * 100 / TOTAL is 79.68, and has no decimals of its own: those of its mask are to come. But whoever
// multiplies by 10000 has thought of them.
static int decimals_lacking(const data_words& words, const report_definition& d, const std::string& told,
                            const std::string& shape, int depth) {
  // Only quotients lose decimals to their divisor. Assignments are left to decimals_of_choice.
  if (find_outside(told, "/") == std::string::npos || !assigned_text(told).empty()) return 0;
  reckoned r{words, d, mark_references(words, told), 0, depth};
  const int decimals = r.sum();
  const bool is_known = decimals >= 0 && !r.next() && !r.days && !r.keeps_scale(shape);
  // With two decimals in both, AMOUNT * 100 / TOTAL comes to 2 + 0 - 2 = 0; a mask "##^##" then
  // lacks 2. A mask with fewer than the formula lacks none.
  return is_known ? std::max(decimals_of(shape) - decimals, 0) : 0;
}

// What "IF ... DATA = TOTAL OF NV ELSE DATA = 5" chooses from.
static std::vector<std::string> values_of(const std::string& statement) {
  std::vector<std::string> all;
  // with_values is made for replacing; here each value is handed back as it was and the resulting
  // text dropped, since only the list is wanted.
  with_values(statement, [&](const std::string& value) { return all.emplace_back(value); });
  return all;
}

// All of them get the decimals of the mask, or as many as the most exact one has. -1: there is no telling.
static int decimals_of_choice(const data_words& words, const report_definition& d, const std::string& told,
                              const std::string& shape, int depth) {
  // Stays -1 if the statement has no values. A single value that can't be told makes the whole
  // choice unknown, since the others couldn't be matched to it.
  int most = -1;
  for (const std::string& value : values_of(mark_references(words, told))) {
    reckoned r{words, d, value, 0, depth};
    const int decimals = r.sum();
    if (decimals < 0 || r.next() || r.days || r.keeps_scale(shape)) return -1;
    most = std::max(most, decimals);
  }
  return most >= 0 && shape.find('^') != std::string::npos ? decimals_of(shape) : most;
}

// As the program counts it: see fit_products. Whoever has thought of the decimals himself has those of his
// mask: TOTAL OF NV / 100 as "#,###" is whole dollars, in sums of the column, too.
int reckoned::column(int n) {
  // This makes a reader of its own for column n, so the text of the calling one plays no part.
  // What it finds about days is handed on below.
  const std::string &told = d.text(data, n), assigned = assigned_text(told);
  reckoned r{words, d, mark_references(words, assigned.empty() ? told : assigned), 0, depth + 1};
  const int decimals = r.sum();
  const std::string& shape = d.text(mask, n);
  if (const int chosen = assigned.empty() ? -1 : decimals_of_choice(words, d, told, shape, depth + 1);
      chosen >= 0)
    return chosen;
  if (decimals_lacking(words, d, told, shape, depth + 1) || r.keeps_scale(shape)) return decimals_of(shape);
  if (r.next()) return -1;
  // These are the formulas whose translation fit_products brings to the mask: stock times cost
  // reckons as 8, but under a mask with "^##" the column holds 2.
  const bool is_fitted = decimals >= 0 && !r.days && assigned.empty() && (r.multiplies || !decimals) &&
                         shape.find('^') != std::string::npos;
  days += r.days;
  // A day in a column that is subtracted counts against the one before it, just as if it were
  // named directly.
  days_left += sign * r.days_left;
  return is_fitted ? decimals_of(shape) : decimals;
}

int reckoned::product() {
  next();
  const std::size_t begin = at;
  // Whether 100 belongs to a percentage is decided within one product; a discount in an earlier
  // term must not count. The earlier finding is added again at the end.
  const bool percentage_before = std::exchange(has_percentage, false);
  constexpr int times = 1, over = -1;
  bool has_number = false, divides_by_data = false;
  int taken_away = 0;  // decimals, by numbers such as 100
  is_in_units = false;
  const auto take_factor = [&](int side) {
    next();
    const std::size_t from = at;
    const int decimals = factor();
    const std::string told = trimmed(text.substr(from, at - from));
    const bool is_number = text_is_number(told.c_str()) != 0;
    // The 100 that follows a percentage or a plain number, as in AMOUNT * 6 / 100, completes the
    // rate and takes no decimals from the amount.
    const bool takes_percent = told == "100" && (has_percentage || has_number);
    if (is_scale(told) && !takes_percent)
      taken_away -= side * static_cast<int>(std::lround(std::log10(std::atof(told.c_str()))));
    has_number |= is_number && !is_scale(told);
    divides_by_data |= !is_number && side == over;
    return decimals;
  };
  int decimals = take_factor(times);
  // Kept apart from decimals, because three less four is -1 too and would otherwise look like a
  // factor that can't be told.
  bool is_known = decimals >= 0;
  while (is_known && (next() == '*' || next() == '/')) {
    const int side = take(1) == "*" ? times : over;
    const int other = take_factor(side);
    multiplies = true;
    is_known = other >= 0;
    decimals += side * other;
  }
  constexpr int of_percent = 2;
  // AMOUNT * 100 / TOTAL gives 2, a plain percentage; AMOUNT * 10000 / TOTAL gives 4, and the two
  // beyond are its user's own decimals.
  has_own_scale |= divides_by_data && -taken_away > of_percent;
  constexpr int of_thousand = 3;  // ACRES / 1000 are thousands of them, whatever their decimals
  // TOTAL OF NV with two decimals, divided by 100, loses exactly the two it has. Divided by 10000
  // it would be something else, and isn't counted as whole units.
  const bool takes_decimals = taken_away > 0 && taken_away != of_thousand && taken_away == decimals;
  is_in_units = taken_away ? takes_decimals : is_in_units && !divides_by_data;
  has_percentage |= percentage_before;
  if (is_known && decimals >= 0) return decimals;
  if (!is_known || has_own_scale) return -1;
  constexpr int cents = 2;  // what the stock is worth, by its quantity
  // Two decimals divided by four come to -2, so "10000 * " goes in front, which is -2 + 4 = 2. It
  // stands before the dividend so that no digits are lost in the division.
  missing.emplace_back(begin, "1" + std::string(cents - decimals, '0') + " * ");
  return cents;
}

int reckoned::sum() {
  struct term {
    std::size_t end;
    int decimals;
    bool is_number, is_in_units;
  };
  std::vector<term> terms;
  // Brackets come back here while an outer sum is under way, so its days and sign are set aside
  // and joined with the inner ones below.
  const int days_before = std::exchange(days, 0), left_before = std::exchange(days_left, 0),
            sign_before = std::exchange(sign, 1);
  const auto take_term = [&] {
    next();
    const std::size_t from = at;
    const int decimals = product();
    const std::string told = trimmed(text.substr(from, at - from));
    // The end without trailing blanks, since a factor may be inserted right behind the term.
    terms.push_back({from + told.size(), decimals, text_is_number(told.c_str()) != 0, is_in_units});
    return decimals;
  };
  int decimals = take_term();
  while (decimals >= 0 && (next() == '+' || next() == '-')) {
    sign = take(1) == "-" ? -1 : 1;
    const int other = take_term();
    decimals = other < 0 ? -1 : std::max(decimals, other);
  }
  // As many days subtracted as added leave a number of days. In TODAY - (DATE + 30) the brackets
  // count one day, the minus outside turns it into -1, and 1 - 1 = 0 with two days named; a single
  // day stays a day.
  const bool is_time = days > 1 && !days_left;
  has_time |= is_time;
  days = days_before + (is_time ? 0 : days);
  days_left = left_before + sign_before * days_left;
  sign = sign_before;
  // A number may join terms in whole units, but a single amount that still has its decimals makes
  // the sum an ordinary one.
  is_in_units = std::ranges::any_of(terms, &term::is_in_units) &&
                std::ranges::all_of(terms, [](const term& t) { return t.is_in_units || t.is_number; });
  // A typed number alone doesn't make an unmultiplied sum mixed. Once something is multiplied, or
  // another term differs, it gets its factor like the rest: beside eight decimals, 5 becomes 5 *
  // 100000000.
  const bool is_mixed = std::ranges::any_of(
      terms, [&](const term& t) { return t.decimals != decimals && (!t.is_number || multiplies); });
  if (decimals > 0 && is_mixed && !has_own_scale && !is_in_units)
    for (const term& t : terms)
      if (t.decimals < decimals)
        missing.emplace_back(t.end, " * 1" + std::string(decimals - t.decimals, '0'));
  return decimals;
}

}

std::string shape_of_product(const data_words& words, const report_definition& d, const std::string& text,
                             bool has_fractions) {
  if (compares(text) && assigned_text(text).empty()) return "#,###";  // 1 or 0
  reckoned r{words, d, mark_references(words, text)};
  const int decimals = r.sum();
  // An empty answer means that this formula gets no mask from here: it can't be told, names a day,
  // or multiplies nothing.
  if (decimals < 0 || r.next()) return "";
  if (r.has_time && !r.multiplies) return "#,###";
  if (r.days || !r.multiplies) return "";
  if (decimals) return shape_with(decimals);
  return has_fractions ? "#,###,###.##" : "#,###,###";
}

// The translation of a choice, each value with the same decimals.
static std::string with_choice_alike(const data_words& words, const report_definition& d,
                                     const std::string& told, const std::string& shape,
                                     const std::string& translated) {
  const int wanted = decimals_of_choice(words, d, told, shape, 0);
  if (wanted < 0) return translated;
  const std::vector<std::string> values = values_of(mark_references(words, told));
  // The values as told and as translated are walked side by side, so both texts must have the same
  // number of them in the same order.
  auto value = values.begin();
  return with_values(translated, [&](const std::string& text) {
    const std::string& as_told = *value++;
    // Negative if the value has more decimals than wanted: eight against two gives -6 and so a
    // division by 1000000.
    const int further = wanted - reckoned{words, d, as_told}.sum();
    // A single datum that already fits stays untouched. A formula is wrapped even with the factor
    // 1, so that with_fractions and the rounding reach it.
    if (!further && parts_of(as_told, "+-*/").size() == 1) return text;
    const std::string scale = "1" + std::string(std::abs(further), '0');
    const std::string exact = with_fractions("(" + text + (further < 0 ? ") / " : ") * ") + scale);
    return shape.find(".#") == std::string::npos ? "rounded(" + exact + ")" : exact;
  });
}

// Stock times cost has eight decimals. Printed with two, 660.00 would be 660,000,000.00.
void fit_products(const data_words& words, report_definition& d) {
  // To be run once for each set of translations: it decides by data and mask, which it doesn't
  // change, so a second run would put the same factors around the text again.
  for (int n = 1; n <= d.lines(translation); ++n) {
    if (!assigned_text(d.text(data, n)).empty()) {
      d.put(translation, n,
            with_choice_alike(words, d, d.text(data, n), d.text(mask, n), d.text(translation, n)));
      continue;
    }
    const std::string &text = d.text(translation, n), &shape = d.text(mask, n);
    const int missing = decimals_lacking(words, d, d.text(data, n), shape, 0);
    if (missing && !text.empty()) {
      d.put(translation, n, "(" + text + ") * 1" + std::string(missing, '0'));
      continue;
    }
    reckoned r{words, d, mark_references(words, d.text(data, n))};
    // Positive if the formula has more decimals than its mask shows. Without '^' in the mask, or
    // with decimals that come from a datum and not from multiplying, the translation stays as it
    // is.
    const int decimals = r.sum(), further = decimals - decimals_of(shape);
    if (text.empty() || shape.find('^') == std::string::npos || r.next() || r.days ||
        (decimals && !r.multiplies) || r.has_own_scale || decimals < 0 || !further)
      continue;
    if (further < 0) {  // 1,234.56 / 1000 is 1.235, and not 1.230
      d.put(translation, n, "(" + text + ") * 1" + std::string(-further, '0'));
      continue;
    }
    // Eight decimals under a mask with two: further is 6, and the value is divided by 1000000.0
    // and rounded.
    d.put(translation, n, "rounded((" + text + ") / 1" + std::string(further, '0') + ".0)");
    d.put(variable, n, "6");
  }
  // Heads and subtotals get only their choices matched and the missing decimals of quotients
  // added. For other data, data_as_printed sets the point when printing.
  const auto fit_items = [&](report_fields& in, int data_field, int mask_field, int translation_field) {
    for (int n = 1; n <= in.lines(data_field); ++n) {
      const std::string &text = in.text(translation_field, n), &told = in.text(data_field, n),
                        &shape = in.text(mask_field, n);
      if (!assigned_text(told).empty()) {
        in.put(translation_field, n, with_choice_alike(words, d, told, shape, text));
        continue;
      }
      const int missing = decimals_lacking(words, d, told, shape, 0);
      if (missing && !text.empty())
        in.put(translation_field, n, "(" + text + ") * 1" + std::string(missing, '0'));
    }
  };
  fit_items(d, head_data, head_mask, head_translation);
  for (subtotal_page& page : d.pages) fit_items(page, item_data, item_mask, item_translation);
}

// Brings both sides of a comparison to the decimals of the more exact one. False means that they
// weren't matched; left and right may then still have their references marked, so a caller who
// needs the old text must keep it.
bool make_sides_alike(const data_words& words, const report_definition& d, std::string& left,
                      std::string& right) {
  struct side {
    std::string& text;
    int decimals = -1;  // of data; a number has none
  } sides[] = {{left}, {right}};
  int most = -1;
  for (side& s : sides) {
    s.text = mark_references(words, s.text);
    if (text_is_number(s.text.c_str())) continue;
    reckoned r{words, d, s.text};
    s.decimals = r.sum();
    if (s.decimals < 0 || r.next() || r.days || r.has_own_scale || r.is_in_units) return false;
    most = std::max(most, s.decimals);
  }
  const std::string test = left + " > " + right;
  const bool is_counted = with_amounts_typed(words, test) != test;  // TOTAL OF NV > 2000, as programs have it
  // Two typed numbers have nothing to be matched to, and where with_amounts_typed changes the
  // test, a second factor here would count twice.
  if (most < 0 || is_counted) return false;
  for (side& s : sides)
    if (s.decimals < 0) {  // without its point, which would make an amount of it
      const std::size_t point = s.text.find('.');
      const int behind = point == std::string::npos ? 0 : static_cast<int>(s.text.size() - point - 1);
      // Against two decimals, 2.5 becomes 25 and then 250. 2.125 has one digit too many and
      // becomes 2125 / 10.0, which keeps it.
      std::erase(s.text, '.');
      s.text += std::string(std::max(most - behind, 0), '0');
      if (behind > most) s.text += " / 1" + std::string(behind - most, '0') + ".0";
    } else {
      s.text = with_fractions(with_terms_alike(words, d, s.text));
      if (s.decimals < most) s.text = "(" + s.text + ") * 1" + std::string(most - s.decimals, '0');
    }
  return true;
}

static std::string with_sides_alike(const data_words& words, const report_definition& d,
                                    const std::string& test) {
  const std::size_t at = find_comparison(test),
                    from = std::min(test.find_first_not_of("<>=# ", at), test.size());
  // Checked before at is used for cutting; the line above copes with npos and gives the end of the
  // text.
  if (at == std::string::npos) return test;
  std::string left = trimmed(test.substr(0, at)), right = trimmed(test.substr(from));
  if (!make_sides_alike(words, d, left, right)) return test;
  return left + " " + trimmed(test.substr(at, from - at)) + " " + right;
}

// All comparisons of a condition, or in the brackets of a formula.
static std::string with_comparisons_alike(const data_words& words, const report_definition& d,
                                          const std::string& text) {
  std::string all, test;
  const auto end_test = [&] {
    const std::string alike = with_sides_alike(words, d, trimmed(test));
    // A test that wasn't changed goes back with its blanks, so the text stays the same and callers
    // can tell by comparing.
    all += alike == trimmed(test) ? test : alike;
    test.clear();
  };
  for (std::size_t at = 0, length; at < text.size(); at += length) {
    const char c = text[at];
    // Brackets, words and references are taken as one piece, so an AND inside them doesn't end the
    // test. At least 1, or an unclosed one would stop the loop from moving on.
    length = std::strchr("($\"", c) ? std::max(script_match_pair(&text[at]), 1) : 1;
    const std::string ahead = in_capitals(text.substr(at, std::strlen(" AND ")));
    if (ahead == " AND " || ahead.starts_with(" OR ")) {
      end_test();
      length = ahead == " AND " ? std::strlen(" AND ") : std::strlen(" OR ");
      all += text.substr(at, length);
    } else if (c == '(' && length > 2) {
      test += "(" + with_comparisons_alike(words, d, text.substr(at + 1, length - 2)) + ")";
    } else {
      test += text.substr(at, length);
    }
  }
  end_test();
  return all;
}

// In "IF ... DATA = ... ELSE DATA = ..." the condition and each value.
static std::string with_statement_alike(const data_words& words, const report_definition& d,
                                        const std::string& statement) {
  const std::string text =
      with_values(statement, [&](const std::string& value) { return with_terms_alike(words, d, value); });
  // Looked for after the values were replaced, since their factors may have moved every position
  // behind them.
  const std::size_t chosen = find_assigned_data(text, 0), behind_if = std::strlen("IF ");
  const bool has_one_condition = in_capitals(text).starts_with("IF ") && chosen != std::string::npos &&
                                 find_outside(text, ":") == std::string::npos;
  // With a ':' outside, or without "IF " in front, what lies before the first assignment can't be
  // taken for one condition, and only the values are changed.
  if (!has_one_condition) return text;
  const std::string asked = mark_references(words, trimmed(text.substr(behind_if, chosen - behind_if)));
  return "IF " + with_comparisons_alike(words, d, asked) + " " + text.substr(chosen);
}

std::string with_terms_alike(const data_words& words, const report_definition& d, const std::string& told) {
  if (is_statement(told)) return with_statement_alike(words, d, told);
  // If no comparison changed, the text goes on as it was told, without marked references.
  const std::string marked = mark_references(words, told), alike = with_comparisons_alike(words, d, marked),
                    text = alike == marked ? told : alike;
  reckoned r{words, d, mark_references(words, text)};
  if (r.sum() < 0 || r.next() || r.days || r.missing.empty()) return text;
  // Inserted from the back, so that the positions before stay right. At the same position the
  // lower string goes in last and stands first: " * 100" comes before ") * 100", inside the
  // brackets, as it must.
  std::ranges::sort(r.missing, std::greater());
  for (const auto& [end, factor] : r.missing) r.text.insert(end, factor);
  return r.text;
}

int decimals_reckoned(const data_words& words, const report_definition& d, const std::string& text) {
  return reckoned{words, d, mark_references(words, text)}.sum();
}

// Stricter than decimals_reckoned: numbers, days, text left unread and formulas with a scale of
// their own give -1, so a result of 0 or more can be used for matching.
int decimals_told(const data_words& words, const report_definition& d, const std::string& text) {
  if (text_is_number(text.c_str())) return -1;
  reckoned r{words, d, mark_references(words, text)};
  const int decimals = r.sum();
  return r.next() || r.days || r.has_own_scale || r.is_in_units ? -1 : decimals;
}

std::string as_exact_as(const data_words& words, const report_definition& d, const std::string& text,
                        const std::string& other, const std::string& value) {
  const int own = decimals_told(words, d, text), wanted = decimals_told(words, d, other);
  // Values are only ever made more exact: 2 against 4 gives a factor of 100. If the other can't be
  // told, wanted is -1 and the value stays.
  if (own < 0 || own >= wanted) return value;
  return "(" + value + ") * 1" + std::string(wanted - own, '0');
}

static std::string with_decimals(const reckoned& r, int decimals, const std::string& shape,
                                 const std::string& value) {
  const std::vector<mask_field> fields = fields_of(shape);
  // Whole numbers need shifting as well if the mask has a '^', which would otherwise set a point
  // into 10 and print 0.10.
  const bool is_shifted = decimals > 0 || (!decimals && shape.find('^') != std::string::npos);  // 10 is 10.00
  if (!is_shifted || r.days || r.keeps_scale(shape) || fields.size() != 1) return value;
  const std::string field = shape.substr(fields[0].at, fields[0].length);
  const std::size_t point = field.find_first_of("^.");
  const bool is_text = field.find('#') == std::string::npos;  // "~"
  const int shown = is_text                      ? decimals
                    : point == std::string::npos ? 0
                                                 : static_cast<int>(field.size() - point - 1);
  // The mask sets the point itself if it has '^' and as many decimals. Four decimals under "##.##"
  // instead give in_decimals(value,4,2).
  if (!is_text && shown == decimals && field[point] == '^') return value;
  return "in_decimals(" + value + "," + std::to_string(decimals) + "," + std::to_string(shown) + ")";
}

bool is_figure(const data_words& words, const report_definition& d, int n) {
  reckoned r{words, d, mark_references(words, d.text(data, n))};
  return r.column(n) >= 0 && !r.days;
}

bool is_code(const data_words& words, const report_definition& d, int n) {
  const std::string text = mark_references(words, d.text(data, n));
  // The reference must reach to the end of the text; a formula that merely begins with one is no
  // code.
  if (!text.starts_with('$') || static_cast<std::size_t>(script_match_pair(text.c_str())) != text.size())
    return false;
  data_words quiet = words;
  const std::string shape = translate(quiet, text).mask;
  return !shape.empty() && shape.find('#') == std::string::npos;
}

std::string column_as_printed(const data_words& words, const report_definition& d, int n,
                              const std::string& value) {
  reckoned r{words, d, mark_references(words, d.text(data, n))};
  const int decimals = r.column(n);
  return with_decimals(r, decimals, d.text(mask, n), value);
}

std::string data_as_printed(const data_words& words, const report_definition& d, const std::string& text,
                            const std::string& shape, const std::string& value) {
  const std::string assigned = assigned_text(text);
  reckoned r{words, d, mark_references(words, assigned.empty() ? text : assigned)};
  const int decimals = r.sum();
  // The reader serves only for its days and scale here, while the decimals are those that
  // with_choice_alike gave all the values.
  if (!assigned.empty()) return with_decimals(r, decimals_of_choice(words, d, text, shape, 0), shape, value);
  if (decimals_lacking(words, d, text, shape, 0)) return value;  // see fit_products
  return with_decimals(r, r.next() ? -1 : decimals, shape, value);
}

// What isn't there stays empty.
static std::string in_decimals(const std::string& value, int from, int to) {
  char text[100];
  text_copy_max(text, value.c_str(), 60);
  if (!text_is_number(text)) return value;
  // From 0 to 2 decimals, 10 is first made 1000, and the last step sets its point: 10.00. Fewer
  // decimals take the way through the point, down by from and up by to.
  num_text_scale_up(text, std::max(to - from, 0), sizeof text - 1);  // half of 7.01 is 350.5 cents
  if (to < from) {
    num_text_scale_down(text, from, sizeof text - 1);
    num_text_scale_up(text, to, sizeof text - 1);
  }
  return to > 0 ? num_text_scale_down(text, to, sizeof text - 1) : text;
}

// A lot that wasn't tested has no germination of 0.00.
static std::string value_if(std::int64_t is_told, const std::string& value) { return is_told ? value : ""; }

// Formulas call these two by name, so the names must match the text that with_decimals writes. The
// array itself isn't read; its initialization does the binding.
[[maybe_unused]] static const bool bound[] = {zex_bind("in_decimals", in_decimals),
                                              zex_bind("value_if", value_if)};

std::string shape_of_data(const data_words& words, const report_definition& d, const std::string& text) {
  const std::string told = without_comparisons(text);
  for (const char* sign : {" > ", " < "})
    if (find_outside(told, sign) != std::string::npos) return "";  // 1 or 0
  // A product is asked first, because the mask of a single datum would have too few decimals for
  // it. With a division outside brackets the mask goes first.
  if (find_outside(text, "*") != std::string::npos && find_outside(text, "/") == std::string::npos)
    if (const int decimals = decimals_told(words, d, text); decimals > 0) return shape_with(decimals);
  data_words quiet = words;
  if (const std::string shape = translate(quiet, text).mask; !shape.empty()) return shape;
  for (int n = 1; n <= d.lines(total); ++n)
    if (const std::string name = trimmed(d.text(total, n));
        is_program_name(name) && names_variable(text, name)) {
      const int decimals = decimals_told(words, d, text);
      const std::string shape = decimals > 0 ? shape_with(decimals) : translate(quiet, d.text(data, n)).mask;
      // A mask without '#', as a day has, doesn't suit a total.
      return shape.find('#') == shape.npos ? "#,###" : shape;  // of days, too, there's a number
    }
  const int decimals = decimals_told(words, d, text);  // max(TOTAL OF NV, TAX OF NV)
  return decimals > 0 ? shape_with(decimals) : "";
}

std::string shape_of_typed(const data_words& words, const report_definition& d, const std::string& compared) {
  reckoned r{words, d, mark_references(words, compared)};
  const int decimals = r.sum();
  // Amounts divided by amounts with as many decimals come to 0, so a number typed beside them is
  // meant as it stands, as with a number of days.
  const bool is_ratio = !decimals && find_outside(compared, "/") != std::string::npos,
             is_time = !decimals && r.has_time;
  const bool means_what_it_says = is_ratio || is_time || r.has_own_scale || r.is_in_units;
  if (r.next()) return shape_of_data(words, d, compared);
  if (means_what_it_says) return "#,###";
  // (TODAY OF SYSTEM - DATE OF NV) * TOTAL OF NV has the two decimals of its total; going by its
  // first data would give the mask of a day.
  const bool is_interest = r.has_time && decimals > 0;  // an amount, though its first data is a day
  return is_interest ? shape_with(decimals) : shape_of_data(words, d, compared);
}

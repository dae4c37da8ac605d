// Amounts are whole numbers for a program, and typed with their point: beside an invoice's total 50.00 means
// 5000.
#include <cmath>
#include <cstring>
#include <utility>
#include "generator.h"
#include "picformat/picformat.h"
#include "references.h"
#include "scriptcomp/bindings.h"
#include "scriptcomp/scriptcomp.h"
#include "textops/textops.h"

using namespace report_field;

// Counts the # that stand directly behind the ^ of a mask: "#,###^##" has 2, and "#,###" has none.
// A mask with a point instead of the ^ gives 0 as well.
static int decimals_of(const std::string& shape) {
  // A ^ at the very end of the mask leaves nothing to find behind it; the size of the shape then
  // stands in for npos, and the count is 0.
  const std::size_t point = shape.find('^');
  if (point == std::string::npos) return 0;
  return static_cast<int>(std::min(shape.find_first_not_of('#', point + 1), shape.size()) - point - 1);
}

// Builds a mask from which decimals_of reads the same count again: 4 gives "#,###,###^####".
// Callers pass more than 0, as 0 would leave a bare ^ at the end.
static std::string shape_with(int decimals) { return "#,###,###^" + std::string(decimals, '#'); }

// The mask must be one for numbers, and the text must have at least one digit, so a lone "-" or a
// word is left as it is by those who ask.
static bool is_typed_amount(const std::string& text, const std::string& shape) {
  return shape.find('#') != std::string::npos && text.find_first_of("0123456789") != std::string::npos &&
         text.find_first_not_of("-0123456789.,") == std::string::npos;
}

static bool is_date(const std::string& shape) { return shape.starts_with("' /"); }

// "12/29" or "2026" would be a number, and come before all days. 0 asks whether there is one at all, and
// 46387 is a day as programs count them.
static bool is_part_of_day(const std::string& text) {
  // Five digits without strokes pass as a counted day, so 46387 is no part of a date, while 2026
  // and 12/29 are.
  const bool has_strokes = text.find('/') != std::string::npos, is_counted = text.size() == 5;
  return !text.empty() && text != "0" && (has_strokes || !is_counted) &&
         text.find_first_not_of("0123456789/") == std::string::npos;
}

// Gives the message for the user, or an empty text if there is nothing to tell. The kind of test
// follows from the mask of the data that the value is compared with.
std::string value_fault(const std::string& text, const std::string& shape) {
  // More than two characters, so that a pair of quotes with nothing between them isn't looked up
  // as a date.
  const bool is_literal = text.size() > 2 && text.starts_with('"') && text.ends_with('"');
  const std::string value = is_literal ? text.substr(1, text.size() - 2) : text;
  if (is_date(shape) && is_literal && !date_keyword_to_day(value.c_str())) return "Date error: " + value;
  // The text is tested with its quotes, which is why a quoted date passes here. A whole date
  // without them is told as a fault like a part of one, so a formula has to go through
  // with_days_quoted before.
  if (is_date(shape) && is_part_of_day(text)) return "Date error: " + value + ". Write it as 12/31/2026.";
  // 1,000.00 passes, and 12,50 doesn't: its comma was meant as a point, and erasing it would make
  // 1250 of it.
  if (is_typed_amount(value, shape) && !commas_part_thousands(value))
    return "Decimals stand behind a point, not behind a comma: " + value;
  return "";
}

// "/ 100", "* 0.01": that may take away the decimals which a program's amounts have.
static bool is_scale(const std::string& factor) {
  // What is no number becomes 0, and 0 is no scale. Neither are 10 and 0.1, which lie between the
  // two limits.
  const double number = text_is_number(factor.c_str()) ? std::atof(factor.c_str()) : 0;
  return number >= 100 || (number > 0 && number <= 0.01);
}

// Discounts, tests of seed, tax rates: the masks that their columns have. Amounts are wider.
static bool is_percentage(const std::string& shape) { return shape == "##,###^##" || shape == "##^###"; }

// Finds the first sign that compares outside of brackets, quotes and names. Brackets count as
// closed units here: "(A > 1) * B" compares nothing itself, its bracket does.
static std::size_t find_comparison(const std::string& text) {
  int depth = 0;
  for (std::size_t n = 0; n < text.size(); ++n) {
    const bool opens_words = text[n] == '"' || text[n] == '$';
    // A quoted text or a name between two $ is jumped over whole, because a sign within it means
    // nothing. The loop adds the last step itself, hence one less. A pair that doesn't close has
    // length 0 and is read character by character.
    if (const int length = opens_words ? script_match_pair(text.c_str() + n) : 0) {
      n += length - 1;
      continue;
    }
    depth += (text[n] == '(') - (text[n] == ')');
    // A sign right behind a minus is passed over, so the > of "->" isn't taken for a comparison.
    if (!depth && std::strchr("<>=#", text[n]) && (!n || text[n - 1] != '-')) return n;
  }
  return std::string::npos;
}

bool compares(const std::string& text) { return find_comparison(text) != std::string::npos; }

// Erases the brackets that are 1 or 0, so that what remains tells which data give a formula its
// shape.
std::string without_comparisons(std::string text) {
  // After an erasure `at` stays, since the following text has moved there. A bracket that compares
  // nothing itself is entered instead, because a comparison may stand deeper inside.
  for (std::size_t at = 0; (at = text.find('(', at)) != std::string::npos;) {
    const int length = script_match_pair(text.c_str() + at);
    if (length > 2 && compares(text.substr(at + 1, length - 2)))
      text.erase(at, length);
    else
      ++at;
  }
  return text;
}

// STOCK OF LOT / 100: data, a total or a sum of them, and nothing else but numbers.
static bool is_part_of_data(const data_words& words, const report_definition& d, const std::string& told,
                            const std::string& shape) {
  // These characters are what may remain beside names: digits, a point, and signs that multiply or
  // divide. Plus and minus are left out.
  constexpr const char* of_numbers = "0123456789.*/ ";
  std::string text = mark_references(words, told), numbers = text;
  for (const std::string& name : names_of_totals(d)) {
    // In `numbers` the totals vanish, which shows whether anything but totals and numbers is
    // there. In `text` they become references, so that they are counted like data further down.
    numbers = with_variable(numbers, name, "");
    text = with_variable(text, name, "$" + name + "$");
  }
  if (shape.find('^') == std::string::npos) return false;
  if (numbers.find_first_not_of(of_numbers) == std::string::npos) return true;  // SHARE * 100 / SALES
  int data_factors = 0;
  // Each factor is tried alone, with its names taken out. One with data may keep signs of a sum or
  // brackets, but no stroke and no digit; one without data may be numbers and nothing else.
  for (std::string factor : parts_of(text, "*/")) {
    const std::vector<std::string> named = references_in(factor);
    for (const std::string& data : named) factor.erase(factor.find(data), data.size());
    data_factors += !named.empty();
    if (factor.find_first_not_of(named.empty() ? of_numbers : "*+-() ") != std::string::npos) return false;
  }
  // Exactly one factor may hold data: STOCK OF LOT / 100 has one, but stock times cost has two.
  // More than one term outside of brackets is refused too, as a scale at the end would belong to
  // the last term alone.
  return data_factors == 1 && parts_of(text, "+-").size() == 1;
}

namespace {

// A product has the decimals of both factors, a quotient what the dividend has more than the divisor: stock
// with four, times costs with four, has eight. -1: there is no telling. Between two days lies a number of
// them.
struct reckoned {
  // Reads `text` once from left to right: sum calls product, product calls factor, and factor
  // calls sum again for a bracket, all of them moving `at`. Each reading needs a fresh object.
  // Whoever calls sum must also ask next(): if it isn't 0, some of the text wasn't understood, and
  // the result says nothing about the whole. `words` and `d` are held by reference and have to
  // outlive it.
  const data_words& words;
  const report_definition& d;
  std::string text;
  std::size_t at = 0;
  // Counts how many totals deep the reading is, so that totals which name each other come to an
  // end; see `deepest`.
  int depth = 0;
  // Set by a product or quotient and by a comparison in brackets. It tells a formula that has
  // decimals of its own from plain data, whose mask already fits.
  bool multiplies = false;
  int sign = 1, days = 0, days_left = 0;  // how many days are named, and are left after subtracting
  bool has_time = false;       // TODAY OF SYSTEM - DATE OF NV is a number, and names no day any more
  bool has_own_scale = false;  // AMOUNT * 10000 / TOTAL: its user has thought of the decimals
  bool is_in_units = false;    // TOTAL OF NV / 100, in whole dollars: he took them away
  bool has_percentage = false;            // AMOUNT * DISCOUNT / 100, as AMOUNT * 6 / 100, has no scale
  // The places are offsets in `text` as it stands, without the insertions, so they must be put in
  // from the last to the first, as with_terms_alike does. The decimals that sum returns presume
  // that this is done.
  std::vector<std::pair<std::size_t, std::string>> missing = {};  // factors that make the terms of sums alike

  // Moves over spaces but doesn't take the character it returns; 0 means the end of the text.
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
  // True where the decimals are the user's own affair, and must not be fitted to the mask. Whole
  // units count just with a mask that has no ^: with "#,###^##" he still wants cents.
  bool keeps_scale(const std::string& shape) const {
    return has_own_scale || (is_in_units && shape.find('^') == std::string::npos);
  }
  // Notes what the mask of a name says about days and percentages, and returns its decimals. A day
  // has 0 but is counted in `days`, so that callers can refuse it; a text, without any #, gives
  // -1.
  int of_shape(const std::string& shape) {
    const bool is_day = shape.starts_with("' /");
    days += is_day;
    // The sign of the term decides: TODAY OF SYSTEM adds one, - DATE OF NV takes one away, and 0
    // left of two days is a span of time.
    days_left += is_day * sign;
    has_percentage |= is_percentage(shape);
    return !is_day && shape.find('#') == std::string::npos ? -1 : decimals_of(shape);
  }
};

// A comparison is 1 or 0, whatever it compares: (TODAY OF SYSTEM - DATE OF NV > 30) * TOTAL OF NV is an
// amount.
int reckoned::in_brackets() {
  // Expects `at` on the opening bracket, and leaves it behind the closing one unless the result is
  // -1.
  const int length = script_match_pair(text.c_str() + at);
  if (length > 2 && compares(text.substr(at + 1, length - 2))) {
    at += length;
    multiplies = true;  // its decimals are its own
    return 0;
  }
  ++at;
  // What was multiplied in front of the bracket must not count for the terms within it, or sum
  // would take their decimals for settled and not make them alike. Afterwards either one counts.
  const bool scaled_outside = std::exchange(has_own_scale, false);  // (AMOUNT - COST) * 100 / AMOUNT
  const int inner = sum();
  has_own_scale |= scaled_outside;
  // sum stops at the first thing it doesn't know. If that isn't the closing bracket, the content
  // was not understood.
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
  // At least 2, the brackets themselves, so that length - 2 can't become negative where the
  // bracket isn't closed.
  const int length = std::max(script_match_pair(text.c_str() + at), 2);
  std::vector<amount_told> all;
  std::size_t from = at + 1;
  int most = -1;
  bool has_number = false;
  for (const std::string& part : parts_of(text.substr(from, length - 2), ",")) {
    // A part keeps the comma in front of it. `begin` steps over that comma, while `from` moves on
    // by the whole part and so marks where it ends.
    const std::size_t begin = from + part.starts_with(',');
    from += part.size();
    // Each alternative is read by a reader of its own, with places that count from the start of
    // the alternative; `begin` is added to them below.
    reckoned r{words, d, text.substr(begin, from - begin), 0, depth};
    // A typed number has no decimals to compare. Zero is the same in any scale, so only a number
    // with another digit is remembered as one that could be misread.
    if (text_is_number(trimmed(r.text).c_str())) {
      has_number |= r.text.find_first_of("123456789") != std::string::npos;
      continue;
    }
    const int decimals = r.sum();
    // Days, own scales and text left over make the alternatives incomparable, and the whole max
    // has no telling then.
    if (decimals < 0 || r.next() || r.days || r.has_own_scale) return -1;
    for (const auto& [end, factor] : r.missing) missing.emplace_back(begin + end, factor);
    multiplies |= r.multiplies;
    all.push_back({begin, from, decimals});
    most = std::max(most, decimals);
  }
  for (const amount_told& a : all) {
    if (a.decimals == most) continue;
    // With alternatives of 2 and 4 decimals a number such as 5000 could be meant in either, so
    // nothing is scaled.
    if (has_number) return -1;
    // Beside one of four decimals, an alternative A of two becomes (A) * 100. The brackets keep
    // the factor from reaching just the last term of A.
    missing.emplace_back(a.from, "(");
    missing.emplace_back(a.end, ") * 1" + std::string(most - a.decimals, '0'));
  }
  // If there were nothing but numbers, `most` is still -1 here, and there is no telling.
  at += length;
  return most;
}

// Takes one factor and returns its decimals, or -1 for a word that is neither a number, a function
// known here nor a total.
int reckoned::factor() {
  const char c = next();
  if (c == '(') return in_brackets();
  if (c == '-') {
    ++at;
    return factor();
  }
  if (c == '$') {
    const int length = script_match_pair(text.c_str() + at);
    // translate wants words that it may change, and the ones here are const, so it gets a copy;
    // just the mask is used.
    data_words quiet = words;
    return length ? of_shape(translate(quiet, take(length)).mask) : -1;
  }
  const std::size_t end = std::min(text.find_first_of(" ()*/+-%<>=#&|[\"$,", at), text.size());
  const std::string word = in_capitals(take(end - at));
  // Even 1.5 has none: it scales the value but doesn't move the point of the amount it is
  // multiplied by.
  if (!word.empty() && word.find_first_not_of("0123456789.") == std::string::npos) return 0;
  // A bracket with this word in front has the decimals of its content.
  if (word == "OLD" && next() == '(') return in_brackets();
  if (word == "MAX" && next() == '(') return largest();
  constexpr int deepest = 4;
  // A total is named in a formula without $. Its column is read in turn, one level deeper, and at
  // four levels the search stops: a total whose own formula names it would otherwise never end.
  for (int n = 1; n <= d.lines(total) && depth < deepest; ++n)
    if (!word.empty() && in_capitals(trimmed(d.text(total, n))) == word) return column(n);
  return -1;
}

// AMOUNT * 100 / TOTAL is 79.68, and has no decimals of its own: those of its mask are to come. But whoever
// multiplies by 10000 has thought of them.
static int decimals_lacking(const data_words& words, const report_definition& d, const std::string& told,
                            const std::string& shape, int depth) {
  // Without a quotient nothing is lost, and the values of an assignment are fitted one by one in
  // with_choice_alike.
  if (find_outside(told, "/") == std::string::npos || !assigned_text(told).empty()) return 0;
  reckoned r{words, d, mark_references(words, told), 0, depth};
  const int decimals = r.sum();
  const bool is_known = decimals >= 0 && !r.next() && !r.days && !r.keeps_scale(shape);
  // An amount with 2 decimals times 100, divided by a total with 2, has 2 + 0 - 2 = 0. A mask
  // "##,###^##" then lacks 2, and the callers multiply by 100. More decimals than the mask has
  // aren't lacking, and give 0.
  return is_known ? std::max(decimals_of(shape) - decimals, 0) : 0;
}

// What "IF ... DATA = TOTAL OF NV ELSE DATA = 5" chooses from.
static std::vector<std::string> values_of(const std::string& statement) {
  std::vector<std::string> all;
  // with_values is used just to visit the values: the text that it returns is dropped, and each
  // value replaces itself.
  with_values(statement, [&](const std::string& value) { return all.emplace_back(value); });
  return all;
}

// All of them get the decimals of the mask, or as many as the most exact one has. -1: there is no telling.
static int decimals_of_choice(const data_words& words, const report_definition& d, const std::string& told,
                              const std::string& shape, int depth) {
  int most = -1;
  for (const std::string& value : values_of(mark_references(words, told))) {
    reckoned r{words, d, value, 0, depth};
    const int decimals = r.sum();
    // One value that can't be told spoils the choice, since the others would have nothing to be
    // made alike to.
    if (decimals < 0 || r.next() || r.days || r.keeps_scale(shape)) return -1;
    most = std::max(most, decimals);
  }
  // With values of 4 and 2 decimals the mask "#,###^##" gives 2, and "#,###" gives 4. A choice
  // without values stays at -1.
  return most >= 0 && shape.find('^') != std::string::npos ? decimals_of(shape) : most;
}

// As the program counts it: see fit_products. Whoever has thought of the decimals himself has those of his
// mask: TOTAL OF NV / 100 as "#,###" is whole dollars, in sums of the column, too.
int reckoned::column(int n) {
  const std::string &told = d.text(data, n), assigned = assigned_text(told);
  // One level deeper than the reader that asks, so that the limit in factor holds over several
  // columns.
  reckoned r{words, d, mark_references(words, assigned.empty() ? told : assigned), 0, depth + 1};
  const int decimals = r.sum();
  const std::string& shape = d.text(mask, n);
  // A choice comes first, because with_choice_alike gives its values this number of decimals,
  // whatever each had before.
  if (const int chosen = assigned.empty() ? -1 : decimals_of_choice(words, d, told, shape, depth + 1);
      chosen >= 0)
    return chosen;
  // Where fit_products multiplies the missing decimals in, or the user has done so himself, the
  // column holds what its mask says and not what its formula yields.
  if (decimals_lacking(words, d, told, shape, depth + 1) || r.keeps_scale(shape)) return decimals_of(shape);
  if (r.next()) return -1;
  // A product with 8 decimals under "#,###^##" is rounded to 2 by fit_products, and so counts as 2
  // for the formulas that name the column. Plain data with decimals are not rewritten, and keep
  // their own.
  const bool is_fitted = decimals >= 0 && !r.days && assigned.empty() && (r.multiplies || !decimals) &&
                         shape.find('^') != std::string::npos;
  // The days of the column count as days of the asking formula, so the difference of two date
  // columns is a span of time as well.
  days += r.days;
  days_left += sign * r.days_left;
  return is_fitted ? decimals_of(shape) : decimals;
}

// Reads factors up to a sign that neither multiplies nor divides. It returns their decimals and
// settles for this term whether the user has scaled it himself.
int reckoned::product() {
  next();
  const std::size_t begin = at;
  // A percentage in an earlier term must not make a 100 in this one a matter of percent. The old
  // value is put back at the end, for whoever asks about the whole formula.
  const bool percentage_before = std::exchange(has_percentage, false);
  constexpr int times = 1, over = -1;
  bool has_number = false, divides_by_data = false;
  // Positive when the user makes the number smaller: / 100 and * 0.01 both give 2, and * 100 gives
  // -2.
  int taken_away = 0;  // decimals, by numbers such as 100
  is_in_units = false;
  const auto take_factor = [&](int side) {
    next();
    const std::size_t from = at;
    const int decimals = factor();
    const std::string told = trimmed(text.substr(from, at - from));
    const bool is_number = text_is_number(told.c_str()) != 0;
    // In AMOUNT * 6 / 100 the 6 has been noted as a number by the time the 100 comes, so the 100
    // turns percent into a share and takes no decimals away. This must be asked before has_number
    // is updated.
    const bool takes_percent = told == "100" && (has_percentage || has_number);
    if (is_scale(told) && !takes_percent)
      taken_away -= side * static_cast<int>(std::lround(std::log10(std::atof(told.c_str()))));
    has_number |= is_number && !is_scale(told);
    divides_by_data |= !is_number && side == over;
    return decimals;
  };
  int decimals = take_factor(times);
  bool is_known = decimals >= 0;
  while (is_known && (next() == '*' || next() == '/')) {
    const int side = take(1) == "*" ? times : over;
    const int other = take_factor(side);
    multiplies = true;
    is_known = other >= 0;
    // Stock with 4 decimals times cost with 4 has 8, and an amount of 2 divided by one of 2 has 0.
    decimals += side * other;
  }
  constexpr int of_percent = 2;
  // AMOUNT * 10000 / TOTAL has -4 taken away, which is more than the 2 that a percentage needs:
  // the other 2 are decimals the user added. With * 100 this stays false, and decimals_lacking
  // adds them.
  has_own_scale |= divides_by_data && -taken_away > of_percent;
  constexpr int of_thousand = 3;  // ACRES / 1000 are thousands of them, whatever their decimals
  // The number has to take away exactly the decimals that the data have: an amount with 2, divided
  // by 100, is in whole dollars, but one with 4 is not.
  const bool takes_decimals = taken_away > 0 && taken_away != of_thousand && taken_away == decimals;
  // With no scale in this term, a bracket that was in whole units hands that on, unless the term
  // is divided by data.
  is_in_units = taken_away ? takes_decimals : is_in_units && !divides_by_data;
  has_percentage |= percentage_before;
  // Below 0 is possible here for a known term: 2 decimals divided by 4 give -2. That must not be
  // returned, as callers would read it as no telling.
  if (is_known && decimals >= 0) return decimals;
  if (!is_known || has_own_scale) return -1;
  constexpr int cents = 2;  // what the stock is worth, by its quantity
  // For those -2 the term gets "10000 * " in front, which makes 2 of them. It stands in front so
  // that the multiplication comes before the division, which could otherwise drop the small
  // digits.
  missing.emplace_back(begin, "1" + std::string(cents - decimals, '0') + " * ");
  return cents;
}

// Reads terms up to a sign that doesn't add or subtract, and returns the decimals of the most
// exact one. Terms with fewer get a note in `missing`, with which they become alike.
int reckoned::sum() {
  struct term {
    std::size_t end;
    int decimals;
    bool is_number, is_in_units;
  };
  std::vector<term> terms;
  // Days are counted afresh for this sum, and the outer count is put back below. Otherwise a day
  // in front of a bracket would be mixed with those inside it.
  const int days_before = std::exchange(days, 0), left_before = std::exchange(days_left, 0),
            sign_before = std::exchange(sign, 1);
  const auto take_term = [&] {
    next();
    const std::size_t from = at;
    const int decimals = product();
    const std::string told = trimmed(text.substr(from, at - from));
    // The end is taken without trailing spaces, so that a factor put in there follows the term
    // directly.
    terms.push_back({from + told.size(), decimals, text_is_number(told.c_str()) != 0, is_in_units});
    return decimals;
  };
  int decimals = take_term();
  while (decimals >= 0 && (next() == '+' || next() == '-')) {
    sign = take(1) == "-" ? -1 : 1;
    const int other = take_term();
    // A term that can't be told ends the loop, and makes the whole sum -1.
    decimals = other < 0 ? -1 : std::max(decimals, other);
  }
  // TODAY OF SYSTEM - DATE OF NV names 2 days and has 1 - 1 = 0 left. A day plus or minus a number
  // has one left, and remains a day.
  const bool is_time = days > 1 && !days_left;
  has_time |= is_time;
  days = days_before + (is_time ? 0 : days);
  // A bracket behind a minus turns its days around, which is why the inner count is multiplied by
  // the sign in front of it.
  days_left = left_before + sign_before * days_left;
  sign = sign_before;
  // One term in whole dollars isn't enough: beside another in cents the sum is mixed. Numbers may
  // stand beside it, as they take the unit of the rest.
  is_in_units = std::ranges::any_of(terms, &term::is_in_units) &&
                std::ranges::all_of(terms, [](const term& t) { return t.is_in_units || t.is_number; });
  // A plain number next to plain data is left alone, as programs mean cents by it. Once something
  // is multiplied, the number has to be brought to the scale of the product too.
  const bool is_mixed = std::ranges::any_of(
      terms, [&](const term& t) { return t.decimals != decimals && (!t.is_number || multiplies); });
  if (decimals > 0 && is_mixed && !has_own_scale && !is_in_units)
    for (const term& t : terms)
      if (t.decimals < decimals)
        missing.emplace_back(t.end, " * 1" + std::string(decimals - t.decimals, '0'));
  return decimals;
}

}

// The mask for a formula whose data don't give one. Empty means that this function has nothing to
// say: the text wasn't understood, it is a day, or nothing in it is multiplied.
std::string shape_of_product(const data_words& words, const report_definition& d, const std::string& text,
                             bool has_fractions) {
  if (compares(text) && assigned_text(text).empty()) return "#,###";  // 1 or 0
  reckoned r{words, d, mark_references(words, text)};
  const int decimals = r.sum();
  if (decimals < 0 || r.next()) return "";
  // This comes before the test for products, since a span of days multiplies nothing and still
  // needs a mask for a number.
  if (r.has_time && !r.multiplies) return "#,###";
  if (r.days || !r.multiplies) return "";
  if (decimals) return shape_with(decimals);
  return has_fractions ? "#,###,###.##" : "#,###,###";
}

// The translation of a choice, each value with the same decimals.
static std::string with_choice_alike(const data_words& words, const report_definition& d,
                                     const std::string& told, const std::string& shape,
                                     const std::string& translated) {
  // The translation is returned as it was where the choice can't be told, so that no single value
  // is scaled alone.
  const int wanted = decimals_of_choice(words, d, told, shape, 0);
  if (wanted < 0) return translated;
  const std::vector<std::string> values = values_of(mark_references(words, told));
  auto value = values.begin();
  return with_values(translated, [&](const std::string& text) {
    // The told values and the translated ones are walked in step. This needs both texts to hold
    // the same values in the same order.
    const std::string& as_told = *value++;
    const int further = wanted - reckoned{words, d, as_told}.sum();
    // A single term that has the right decimals stays as it is. A formula of several parts goes on
    // even then, with a scale of 1, because a quotient or percentage in it still has to be
    // rounded.
    if (!further && parts_of(as_told, "+-*/").size() == 1) return text;
    const std::string scale = "1" + std::string(std::abs(further), '0');
    // Wanted 2 and told 4 gives -2, so the value is divided by 100; wanted 2 and told 0 multiplies
    // it by 100.
    const std::string exact = with_fractions("(" + text + (further < 0 ? ") / " : ") * ") + scale);
    return shape.find(".#") == std::string::npos ? "rounded(" + exact + ")" : exact;
  });
}

// Stock times cost has eight decimals. Printed with two, 660.00 would be 660,000,000.00.
void fit_products(const data_words& words, report_definition& d) {
  for (int n = 1; n <= d.lines(translation); ++n) {
    if (!assigned_text(d.text(data, n)).empty()) {
      d.put(translation, n,
            with_choice_alike(words, d, d.text(data, n), d.text(mask, n), d.text(translation, n)));
      continue;
    }
    const std::string &text = d.text(translation, n), &shape = d.text(mask, n);
    // A quotient with too few decimals comes first: it must be multiplied before the general case
    // looks at it.
    const int missing = decimals_lacking(words, d, d.text(data, n), shape, 0);
    if (missing && !text.empty()) {
      d.put(translation, n, "(" + text + ") * 1" + std::string(missing, '0'));
      continue;
    }
    reckoned r{words, d, mark_references(words, d.text(data, n))};
    const int decimals = r.sum(), further = decimals - decimals_of(shape);
    // Left alone are plain data with decimals, days, what has its user's scale, a mask without ^,
    // and whatever already fits.
    if (text.empty() || shape.find('^') == std::string::npos || r.next() || r.days ||
        (decimals && !r.multiplies) || r.has_own_scale || decimals < 0 || !further)
      continue;
    if (further < 0) {  // 1,234.56 / 1000 is 1.235, and not 1.230
      d.put(translation, n, "(" + text + ") * 1" + std::string(-further, '0'));
      continue;
    }
    // Stock times cost has 8 decimals, and a mask with 2 leaves 6 too many: the product is divided
    // by 1000000 and rounded.
    d.put(translation, n, "rounded((" + text + ") / 1" + std::string(further, '0') + ".0)");
    d.put(variable, n, "6");
  }
  // Headings and subtotals get their choices and quotients fitted, but products aren't rounded
  // here. Totals named in them are looked up in the report `d`, also for a page.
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

// Brings both sides of a comparison to the same decimals and returns true, or returns false if
// that isn't possible or not needed. The sides may have got their $ by then even if it is false,
// so a caller should fall back on its own text, as with_sides_alike does.
bool make_sides_alike(const data_words& words, const report_definition& d, std::string& left,
                      std::string& right) {
  struct side {
    std::string& text;
    int decimals = -1;  // of data; a number has none
  } sides[] = {{left}, {right}};
  int most = -1;
  for (side& s : sides) {
    s.text = mark_references(words, s.text);
    // A number keeps -1 for now: its scale depends on the data on the other side, which may come
    // second.
    if (text_is_number(s.text.c_str())) continue;
    reckoned r{words, d, s.text};
    s.decimals = r.sum();
    if (s.decimals < 0 || r.next() || r.days || r.has_own_scale || r.is_in_units) return false;
    most = std::max(most, s.decimals);
  }
  const std::string test = left + " > " + right;
  // If typing the amounts anew would change the test, its number has no point and is already in
  // cents. Scaling it once more would make a hundred times as much of it.
  const bool is_counted = with_amounts_typed(words, test) != test;  // TOTAL OF NV > 2000, as programs have it
  // Two numbers leave `most` at -1, and there is nothing to fit.
  if (most < 0 || is_counted) return false;
  for (side& s : sides)
    if (s.decimals < 0) {  // without its point, which would make an amount of it
      // 20.50 beside data with 4 decimals: 2 stand behind the point, so 2050 gets two zeros and
      // becomes 205000. With 3 behind the point and data of 2, 1.234 becomes 1234 / 10.0.
      const std::size_t point = s.text.find('.');
      const int behind = point == std::string::npos ? 0 : static_cast<int>(s.text.size() - point - 1);
      std::erase(s.text, '.');
      s.text += std::string(std::max(most - behind, 0), '0');
      if (behind > most) s.text += " / 1" + std::string(behind - most, '0') + ".0";
    } else {
      // The terms within the side are made alike first, because the factor added next counts on
      // one scale for the whole side.
      s.text = with_fractions(with_terms_alike(words, d, s.text));
      if (s.decimals < most) s.text = "(" + s.text + ") * 1" + std::string(most - s.decimals, '0');
    }
  return true;
}

// Parts the test at its sign, which may have two characters, such as >= or <>, and puts it
// together again. A test that stays as it is comes back letter for letter.
static std::string with_sides_alike(const data_words& words, const report_definition& d,
                                    const std::string& test) {
  const std::size_t at = find_comparison(test),
                    from = std::min(test.find_first_not_of("<>=# ", at), test.size());
  if (at == std::string::npos) return test;
  std::string left = trimmed(test.substr(0, at)), right = trimmed(test.substr(from));
  if (!make_sides_alike(words, d, left, right)) return test;
  return left + " " + trimmed(test.substr(at, from - at)) + " " + right;
}

// All comparisons of a condition, or in the brackets of a formula.
static std::string with_comparisons_alike(const data_words& words, const report_definition& d,
                                          const std::string& text) {
  // Collects one test at a time up to the next AND or OR, and calls itself for what stands in
  // brackets, where a formula may compare too.
  std::string all, test;
  const auto end_test = [&] {
    const std::string alike = with_sides_alike(words, d, trimmed(test));
    all += alike == trimmed(test) ? test : alike;
    test.clear();
  };
  for (std::size_t at = 0, length; at < text.size(); at += length) {
    const char c = text[at];
    // Names and quoted texts are taken whole, so an AND within a name doesn't part a test.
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
  const std::size_t chosen = find_assigned_data(text, 0), behind_if = std::strlen("IF ");
  // With a colon there may be further conditions, which this simple cut at the first assigned DATA
  // wouldn't find, so just the values are made alike.
  const bool has_one_condition = in_capitals(text).starts_with("IF ") && chosen != std::string::npos &&
                                 find_outside(text, ":") == std::string::npos;
  if (!has_one_condition) return text;
  const std::string asked = mark_references(words, trimmed(text.substr(behind_if, chosen - behind_if)));
  return "IF " + with_comparisons_alike(words, d, asked) + " " + text.substr(chosen);
}

std::string with_terms_alike(const data_words& words, const report_definition& d, const std::string& told) {
  if (is_statement(told)) return with_statement_alike(words, d, told);
  // The told text is kept where no comparison changed, so that it comes back without the marks of
  // its references.
  const std::string marked = mark_references(words, told), alike = with_comparisons_alike(words, d, marked),
                    text = alike == marked ? told : alike;
  reckoned r{words, d, mark_references(words, text)};
  if (r.sum() < 0 || r.next() || r.days || r.missing.empty()) return text;
  // From the last place to the first, so that earlier offsets stay right. At the same place the
  // order of the texts matters: "(" sorts below "100 * " and is put in later, thus in front of it.
  std::ranges::sort(r.missing, std::greater());
  for (const auto& [end, factor] : r.missing) r.text.insert(end, factor);
  return r.text;
}

// -1: there's no telling, or it is a number that was typed.
static int decimals_told(const data_words& words, const report_definition& d, const std::string& text) {
  if (text_is_number(text.c_str())) return -1;
  reckoned r{words, d, mark_references(words, text)};
  const int decimals = r.sum();
  return r.next() || r.days || r.has_own_scale || r.is_in_units ? -1 : decimals;
}

std::string as_exact_as(const data_words& words, const report_definition& d, const std::string& text,
                        const std::string& other, const std::string& value) {
  const int own = decimals_told(words, d, text), wanted = decimals_told(words, d, other);
  // Raises the less exact value and leaves the other: 2 decimals beside 4 give (value) * 100. To
  // fit both, ask once for each side.
  if (own < 0 || own >= wanted) return value;
  return "(" + value + ") * 1" + std::string(wanted - own, '0');
}

static std::string with_decimals(const reckoned& r, int decimals, const std::string& shape,
                                 const std::string& value) {
  const std::vector<mask_field> fields = fields_of(shape);
  const bool is_shifted = decimals > 0 || (!decimals && shape.find('^') != std::string::npos);  // 10 is 10.00
  // A mask with several fields, or with none, has no single place for the point, so the value
  // stays as it is.
  if (!is_shifted || r.days || r.keeps_scale(shape) || fields.size() != 1) return value;
  const std::string field = shape.substr(fields[0].at, fields[0].length);
  const std::size_t point = field.find_first_of("^.");
  const bool is_text = field.find('#') == std::string::npos;  // "~"
  const int shown = is_text                      ? decimals
                    : point == std::string::npos ? 0
                                                 : static_cast<int>(field.size() - point - 1);
  // The mask puts the point in itself if it shows as many decimals as the value has. A value with
  // 8 under "#,###^##" becomes in_decimals(value,8,2).
  if (!is_text && shown == decimals && field[point] == '^') return value;
  return "in_decimals(" + value + "," + std::to_string(decimals) + "," + std::to_string(shown) + ")";
}

bool is_figure(const data_words& words, const report_definition& d, int n) {
  reckoned r{words, d, mark_references(words, d.text(data, n))};
  return r.column(n) >= 0 && !r.days;
}

bool is_code(const data_words& words, const report_definition& d, int n) {
  const std::string text = mark_references(words, d.text(data, n));
  // The reference has to be the whole text: with anything behind it, this is a formula and no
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
  if (!assigned.empty()) return with_decimals(r, decimals_of_choice(words, d, text, shape, 0), shape, value);
  // The translation already has the decimals of its mask by then, and shifting it here would do it
  // twice.
  if (decimals_lacking(words, d, text, shape, 0)) return value;  // see fit_products
  return with_decimals(r, r.next() ? -1 : decimals, shape, value);
}

// What isn't there stays empty.
static std::string in_decimals(const std::string& value, int from, int to) {
  char text[100];
  // At most 60 characters of 100 are filled, which leaves room for the zeros and the point.
  text_copy_max(text, value.c_str(), 60);
  if (!text_is_number(text)) return value;
  // From 2 to 4 decimals, 701 becomes 70100 and then 7.0100.
  num_text_scale_up(text, std::max(to - from, 0), sizeof text - 1);  // half of 7.01 is 350.5 cents
  if (to < from) {
    num_text_scale_down(text, from, sizeof text - 1);
    num_text_scale_up(text, to, sizeof text - 1);
  }
  return to > 0 ? num_text_scale_down(text, to, sizeof text - 1) : text;
}

// A lot that wasn't tested has no germination of 0.00.
static std::string value_if(std::int64_t is_told, const std::string& value) { return is_told ? value : ""; }

// Binding happens while the program starts, for its effect alone. The name must stay the one that
// with_decimals writes into its formulas.
[[maybe_unused]] static const bool bound[] = {zex_bind("in_decimals", in_decimals),
                                              zex_bind("value_if", value_if)};

std::string shape_of_data(const data_words& words, const report_definition& d, const std::string& text) {
  const std::string told = without_comparisons(text);
  for (const char* sign : {" > ", " < "})
    if (find_outside(told, sign) != std::string::npos) return "";  // 1 or 0
  // A product is asked first, since the mask of its first data would show too few decimals. A
  // quotient is left to the mask.
  if (find_outside(text, "*") != std::string::npos && find_outside(text, "/") == std::string::npos)
    if (const int decimals = decimals_told(words, d, text); decimals > 0) return shape_with(decimals);
  data_words quiet = words;
  if (const std::string shape = translate(quiet, text).mask; !shape.empty()) return shape;
  for (int n = 1; n <= d.lines(total); ++n)
    if (const std::string name = trimmed(d.text(total, n));
        is_program_name(name) && names_variable(text, name)) {
      const int decimals = decimals_told(words, d, text);
      const std::string shape = decimals > 0 ? shape_with(decimals) : translate(quiet, d.text(data, n)).mask;
      return shape.find('#') == shape.npos ? "#,###" : shape;  // of days, too, there's a number
    }
  const int decimals = decimals_told(words, d, text);  // max(TOTAL OF NV, TAX OF NV)
  return decimals > 0 ? shape_with(decimals) : "";
}

std::string shape_of_typed(const data_words& words, const report_definition& d, const std::string& compared) {
  reckoned r{words, d, mark_references(words, compared)};
  const int decimals = r.sum();
  // A typed number beside a ratio or a span of days is meant as it stands, so it gets a mask
  // without decimals and isn't scaled.
  const bool is_ratio = !decimals && find_outside(compared, "/") != std::string::npos,
             is_time = !decimals && r.has_time;
  const bool means_what_it_says = is_ratio || is_time || r.has_own_scale || r.is_in_units;
  if (r.next()) return shape_of_data(words, d, compared);
  if (means_what_it_says) return "#,###";
  const bool is_interest = r.has_time && decimals > 0;  // an amount, though its first data is a day
  return is_interest ? shape_with(decimals) : shape_of_data(words, d, compared);
}

std::string amount_for_program(const std::string& text, const std::string& shape) {
  // Without a point the text is taken to be in a program's form already: 50.00 becomes 5000, and
  // 5000 stays.
  const bool is_decimal = text.find('.') != std::string::npos && text_is_number(text.c_str());
  if (!is_decimal || !decimals_of(shape)) return text;
  char scaled[40];
  text_copy_max(scaled, text.c_str(), 30);
  return num_text_scale_up(scaled, decimals_of(shape), sizeof scaled - 1);
}

void know_totals(data_words& words, const report_definition& d) {
  // emplace keeps the first shape of a name, so a total of the report goes before one of a
  // subtotal page that is called the same.
  const auto know = [&](const report_fields& in, int name_field, int data_field) {
    for (int n = 1; n <= in.lines(name_field); ++n)
      if (const std::string name = in_capitals(trimmed(in.text(name_field, n))); is_program_name(name))
        words.total_shapes.emplace(name, shape_of_data(words, d, in.text(data_field, n)));
  };
  know(d, total, data);
  for (const subtotal_page& page : d.pages) know(page, item_total, item_data);
}

// What begins there: a quoted text, "$TOTAL OF NV$", a word or a sign.
static std::size_t length_of_item(const std::string& text, std::size_t at) {
  // At least 1, even for a pair that doesn't close, so that loops which step by this length come
  // to an end.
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
  // A comma belongs to the number if three or more digits follow: 1,000.00 is read to its end, and
  // 5,10 just to the 5.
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
  // An end of 0 says that there is no amount. A real one can't end there, as a sign stands before
  // it.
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
  // In "2 * $TAX OF NV$" nothing but a number precedes the sign, which is no product of amounts. A
  // name or bracket there makes it one.
  if (before == end || before == std::string::npos) return before == end;
  // A number that is itself a factor, as in quantity * 2 * tax, or the tail of a name, doesn't
  // count as plain.
  return !std::strchr(" (,=<>+-", text[before]) || is_factor_sign(text, text.find_last_not_of(' ', before));
}
// Steps over "* 2" and "/ 2" up to a factor that is no number, and notes whether one of them was a
// scale such as 100.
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
  // If the text begins with the digits, nothing is found before them; npos + 1 wraps to 0, which
  // is the right start.
  const std::size_t from = last_before(last + 1, "0123456789.") + 1;
  const bool is_number = from <= last && (!from || std::strchr(" (,<>=#+-", text[from - 1]));
  return is_number && !is_factor_sign(text, last_before(from, " ")) ? amount_place{from, last + 1} : none;
}

// max(TOTAL OF NV, TAX OF NV) is an amount like any other: where its name begins. Npos: that bracket is of
// another function; of none, it is the bracket itself.
static std::size_t begin_of_bracket(const std::string& text, std::size_t open) {
  constexpr std::size_t length = std::string_view("MAX").size();
  if (!open || !std::isalnum(text[open - 1] & 0xFF)) return open;
  // The letters before MAX are checked, so that a longer name ending in it is no match.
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
  // Goes back from the closing bracket to its partner. A comparison directly inside, or a quote,
  // ends the search without a result.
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
  // At least 2, so that the length of the content can't wrap below zero.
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
    // Brackets inside are jumped over, so their commas don't part the outer alternatives.
    at += is_group ? std::max(script_match_pair(text.c_str() + at), 1) : length_of_item(text, at);
  }
  return all;
}

// The shape of amounts: "$TOTAL OF NV$", a total, or a term such as "2 * $TAX OF NV$".
static std::string shape_of_term(const data_words& words, const std::string& term) {
  if (length_of_item(term, 0) != term.size()) {
    // An empty report is passed, so totals within a longer term aren't known here, just data.
    const int decimals = decimals_told(words, {}, term);
    return decimals > 0 ? shape_with(decimals) : "";
  }
  data_words quiet = words;
  const auto of_total = words.total_shapes.find(in_capitals(term));
  if (of_total != words.total_shapes.end()) return of_total->second;
  return term[0] == '$' ? translate(quiet, term).mask : "";
}

// max(TOTAL OF NV - PAID OF NV, 10.00) chooses between amounts that are alike.
template <class Change>
static void change_alternatives(const data_words& words, std::string& text, const Change& change) {
  for (std::size_t at = 0; (at = find_outside(in_capitals(text), "MAX(", at)) != std::string::npos;) {
    at += std::strlen("MAX");
    const std::vector<amount_place> all = alternatives(text, at);
    std::string shape;
    for (const amount_place& a : all) {
      const std::vector<std::string> terms = parts_of(trimmed(text.substr(a.from, a.end - a.from)), "+-");
      const std::string first = trimmed(terms[0]),
                        of_first = first.empty() ? "" : shape_of_term(words, first);
      // A day from which something is subtracted gives a number of days, whose amounts must not be
      // read as dates.
      const bool is_time = terms.size() > 1 && is_date(of_first);
      if (!of_first.empty() && !is_time) shape = of_first;
    }
    // From the last alternative to the first, because a replacement moves everything behind it.
    for (auto a = all.rbegin(); a != all.rend(); ++a) {
      const std::string told = trimmed(text.substr(a->from, a->end - a->from));
      if (text_is_number(told.c_str()) && told.find_first_of("123456789") != std::string::npos)
        text.replace(text.find(told, a->from), told.size(), change(told, shape));
    }
  }
}

// Each number that data or a total is compared with, or that is added to it, as `change` makes it; but for
// factors: "> 1.5 * TAX OF NV".
template <class Change>
static std::string change_compared(const data_words& words, const std::string& marked, const Change& change) {
  std::string text = marked;
  change_alternatives(words, text, change);
  for (std::size_t at = 0; at < text.size();) {
    const std::size_t from = at;
    const std::string item = text.substr(at, length_of_item(text, at));
    at += item.size();
    const auto of_total = words.total_shapes.find(in_capitals(item));
    // Looks for data and totals, and changes numbers just around those. One that is multiplied by
    // other data has a scale that its mask doesn't tell.
    if ((item[0] != '$' && of_total == words.total_shapes.end()) || is_part_of_product(text, from)) continue;
    data_words quiet = words;
    const std::string shape = item[0] == '$' ? translate(quiet, item).mask : of_total->second;
    const auto change_at = [&](amount_place a) {
      const std::string amount = text.substr(a.from, a.end - a.from);
      // Zero is the same in either form, and keeps the way it was written.
      const bool is_zero = amount.find_first_of("123456789") == std::string::npos;
      const std::string changed = is_zero ? amount : change(amount, shape);
      text.replace(a.from, a.end - a.from, changed);
      return a.from + changed.size();
    };
    bool has_scale = false;
    at = behind_factors(text, at, &has_scale);
    const bool is_term = !has_scale && !is_factor_sign(text, text.find_first_not_of(' ', at));
    // Begins at the name itself and goes outward, bracket by bracket, to find numbers such as the
    // 100.00 in 100.00 - (TOTAL OF NV + TAX OF NV).
    for (std::size_t first = from; is_term && first != std::string::npos; first = begin_of_sum(text, first)) {
      const amount_place a = amount_before(text, first);
      if (!a.end) continue;
      // The new amount may be shorter, as 5000 is than 50.00. The unsigned difference then wraps,
      // and adding it wraps back to the right place.
      const std::size_t longer = change_at(a) - a.end;
      at += longer;
      first += longer;
    }
    while (!has_scale) {
      for (amount_place a; (a = amount_behind(text, at)).end; at = a.end) {
        // In "+ 2 * $TAX OF NV$" the 2 is a factor, and not an amount that is added.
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
template <class Change>
static std::string change_in_words(const data_words& words, const std::string& text, const Change& change) {
  if (text.find_first_of("<>=#+-,") == std::string::npos) return text;
  const std::string marked = mark_references(words, text);
  std::string changed = change_compared(words, marked, change);
  // Without a change the text goes back as it came, not in its marked form.
  if (changed == marked) return text;
  if (text.find('$') == std::string::npos) std::erase(changed, '$');
  return changed;
}

std::string with_amounts_typed(const data_words& words, const std::string& text) {
  return change_in_words(words, text, amount_as_typed);
}

std::string with_days_quoted(const std::string& text) {
  std::string all;
  for (std::size_t at = 0, end; at < text.size(); at = end) {
    const bool is_number = std::isdigit(text[at] & 0xFF);
    end = is_number ? std::min(text.find_first_not_of("0123456789./", at), text.size())
                    : at + length_of_item(text, at);
    const std::string item = text.substr(at, end - at);
    // Two strokes make a date of the item: 12/31/2026 gets its quotes, and 100/12 remains a
    // division.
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
    // A quoted date gives an empty text here, and so no fault. The first fault found ends the
    // loop.
    if (!is_subtracted && marked.substr(sign, from - sign).find_first_of("<>=#") != marked.npos)
      fault = value_fault(marked.substr(from, end - from), translate(quiet, reference).mask);
  }
  return fault;
}

// Behind its point.
static int decimals_typed(const std::string& mask) {
  // Masks of prompts have a point where those of columns have ^, so decimals_of can't count them.
  const std::size_t point = mask.rfind('.');
  return point == std::string::npos ? 0 : static_cast<int>(std::count(mask.begin() + point, mask.end(), '#'));
}

std::string default_for_prompt(const std::string& text, const std::string& mask) {
  return amount_for_program(text, "^" + std::string(decimals_typed(mask), '#'));
}

int asked_prompt(const std::string& text) {
  const std::string words = in_capitals(trimmed(text));
  // "3 OF SCREEN" gives 3. Without a number in front it is 0, which callers take for no prompt.
  const std::size_t digits = words.find_first_not_of("0123456789");
  const bool is_asked = digits && digits != std::string::npos && trimmed(words.substr(digits)) == "OF SCREEN";
  return is_asked ? std::atoi(words.c_str()) : 0;
}

// A prompt that takes any text gets "$1,200.00" as people write it: as a number that would be 0, or 1 without
// the sign.
static std::string typed_amount(const std::string& typed) {
  std::string amount = trimmed(typed);
  if (amount.starts_with('$')) amount.erase(0, 1);
  if (commas_part_thousands(amount)) std::erase(amount, ',');
  return amount;
}

[[maybe_unused]] static const bool typed_amount_bound = zex_bind("typed_amount", typed_amount);

std::string amount_from_prompt(const report_definition& d, const std::string& text,
                               const std::string& translation, const std::string& shape) {
  const std::string& mask = d.text(field_mask, asked_prompt(text));
  // A prompt of any text has 0 decimals, so under "#,###^##" what was typed is multiplied by 100.
  // One with more decimals than the shape is divided.
  const int missing = decimals_of(shape) - decimals_typed(mask);
  if (mask.empty() || !missing) return translation;
  const std::string scale = "1" + std::string(std::abs(missing), '0');
  const bool is_text = mask.find('#') == std::string::npos;
  const std::string typed = is_text ? "typed_amount(" + translation + ")" : translation;
  return typed + (missing > 0 ? " * " + scale : " / " + scale + ".0");
}

std::string shape_of_asked(const std::string& mask) {
  // The shape must begin as is_date expects, or a typed day would be treated as a text.
  if (mask.find('/') != std::string::npos) return "' /  /   '";
  const int decimals = decimals_typed(mask);
  return decimals ? shape_with(decimals) : "~";
}

void print_asked_as_typed(report_definition& d) {
  const auto settle = [&](report_fields& in, int data_field, int mask_field) {
    // Just a mask of "~" is replaced, so one that was chosen for the column stays.
    for (int n = 1; n <= in.lines(data_field); ++n)
      if (const int prompt = asked_prompt(in.text(data_field, n)); prompt && in.text(mask_field, n) == "~")
        in.put(mask_field, n, shape_of_asked(d.text(field_mask, prompt)));
  };
  settle(d, head_data, head_mask);
  settle(d, data, mask);
  for (subtotal_page& page : d.pages) settle(page, item_data, item_mask);
}

// Dates are typed without strokes everywhere else.
static std::string day_as_typed(const std::string& text) {
  const bool is_whole =
      (text.size() == 6 || text.size() == 8) && text.find_first_not_of("0123456789") == std::string::npos;
  const std::uint16_t day = is_whole ? date_text_to_day(text.c_str()) : 0;
  // Day 0 means that the digits are no date, and the text is kept; 12312026 becomes 12/31/2026.
  if (!day) return text;
  char date[20];
  const std::string digits = date_day_to_mmddyyyy(day, date);
  return digits.substr(0, 2) + "/" + digits.substr(2, 2) + "/" + digits.substr(4);
}

std::string amount_as_typed(const std::string& text, const std::string& shape) {
  if (is_date(shape)) return day_as_typed(text);
  if (!is_typed_amount(text, shape) || !commas_part_thousands(text)) return text;
  std::string amount = text;
  std::erase(amount, ',');
  // Here 2,000 was typed and means 2000.00, whereas amount_with_point reads 2000 as cents and
  // makes 20.00 of it.
  if (!decimals_of(shape) || amount.find('.') != std::string::npos) return amount;
  return amount + "." + std::string(decimals_of(shape), '0');
}

static std::string amount_with_point(const std::string& told, const std::string& shape) {
  const int decimals = decimals_of(shape);
  if (!decimals || told.find_first_not_of("-0123456789") != std::string::npos) return told;
  char amount[40];
  text_copy_max(amount, told.c_str(), 30);
  return num_text_scale_down(amount, decimals, sizeof amount - 1);
}

// Up to version 11, "0.95" was how a margin of 95 percent was told.
static void show_point(const data_words& words, const report_definition& d, report_fields& in, int data_field,
                       int target_field) {
  const bool is_old = program_version(joined(d.items[listing], '\n')) < 12;
  for (int n = 1; n <= in.lines(target_field); ++n) {
    const std::string &compared = in.text(data_field, n), &target = in.text(target_field, n);
    if (target.empty()) continue;
    // An old 0.95 becomes 95 first. Beside a ratio, shape_of_typed has no decimals, so it stays
    // 95.
    const std::string told = is_old ? amount_for_program(target, shape_of_data(words, d, compared)) : target;
    in.put(target_field, n, amount_with_point(told, shape_of_typed(words, d, compared)));
  }
}

// "IF TOTAL OF NV > 50000 DATA = 1"
static void show_points_within(const data_words& words, report_fields& in) {
  for (const int field : {head_data, data, filter_data, break_data, item_data})
    for (std::string& text : in.items[field]) text = change_in_words(words, text, amount_with_point);
}

// Up to version 30, UNIT PRICE OF NV / 100 as "#,###^##" was the price itself: its user had taken away the
// two decimals that the mask hasn't.
static std::string without_scale(const data_words& words, const report_definition& d, const std::string& text,
                                 const std::string& shape) {
  const std::size_t sign = text.find_last_of("*/");
  if (sign == std::string::npos || !is_part_of_data(words, d, text, shape)) return text;
  const std::string factor = trimmed(text.substr(sign + 1)), scaled = trimmed(text.substr(0, sign));
  reckoned r{words, d, mark_references(words, scaled)};
  // A price with 4 decimals under a mask of 2 gives -2, and / 100 is 0.01, or 10 to the power of
  // -2: the scale did just what the mask does now, and is dropped.
  const int more = decimals_of(shape) - r.sum();
  const double number = text[sign] == '*' ? std::atof(factor.c_str()) : 1 / std::atof(factor.c_str());
  // Compared with a tolerance, because 0.01 has no exact binary form.
  return is_scale(factor) && std::abs(number / std::pow(10, more) - 1) < 1e-9 ? scaled : text;
}

static void drop_scales(const data_words& words, report_definition& d) {
  // A copy is asked, so that a column which names another is judged by the formula as it was told,
  // and not by one rewritten a moment ago.
  const report_definition told = d;
  const auto drop = [&](report_fields& in, int data_field, int mask_field) {
    for (int n = 1; n <= in.lines(data_field); ++n)
      in.put(data_field, n, without_scale(words, told, in.text(data_field, n), in.text(mask_field, n)));
  };
  drop(d, data, mask);
  for (subtotal_page& page : d.pages) drop(page, item_data, item_mask);
}

void show_amounts_with_point(report_definition& d, const data_lookup& lookup, int database) {
  const std::string file = data_lookup::plain(d.text(auto_select));
  data_words words{lookup, database, file};
  if (program_version(joined(d.items[listing], '\n')) < 31) drop_scales(words, d);
  // After the scales are dropped, since the shapes of the totals come from those formulas, and
  // before the points are shown, which look them up.
  know_totals(words, d);
  show_point(words, d, d, filter_data, filter_target);
  show_points_within(words, d);
  for (subtotal_page& page : d.pages) {
    show_point(words, d, page, break_data, target_data);
    show_points_within(words, page);
  }
}

/*
 * Turns the text of a tax table into sets of days, the kinds in them and the figures of those
 * kinds. read_tax_table cuts the text into lines and hands them one by one to read_line, which
 * finds the first word in line_kinds and calls the function listed there. These functions share a
 * `reading`: they add to the newest set or to the newest rule in it, so the order of the lines
 * decides where a figure belongs. An error travels back as text in `why`; the first one ends the
 * reading and is kept in the table with the number of its line.
 */
#include "tables.h"
#include "platform/code_page.h"
#include "textops/textops.h"

namespace {

using words = std::vector<std::string>;

// The flag ties a kind to its table: true only in the one with federal_code, false only in the
// others. read_kind compares the two.
constexpr struct {
  const char* code;
  std::uint16_t kind;
  bool federal;
} kinds[] = {
    {"FI", tax_kind::federal, true}, {"EI", tax_kind::credit, true}, {"FC", tax_kind::fc, true},
    {"ME", tax_kind::me, true},      {"FC3", tax_kind::fc3, true},   {"NV", tax_kind::state, false},
    {"SD", tax_kind::sd, false},     {"SU", tax_kind::su, false},    {"OT1", tax_kind::ot1, false},
    {"OT2", tax_kind::ot2, false},   {"LI", tax_kind::local, false},
};

// One text as far as it has been read.
struct reading {
  tax_table& table;
  std::string why;  // this line can't be read

  // Both take the last element and need one to be there; read_line makes sure of that before it
  // calls a function that uses them.
  tax_set& set() { return table.sets.back(); }
  tax_rule& rule() { return set().rules.back(); }

  // Gives a whole number in the smallest unit, without going through floating point: with four
  // decimals "6.2" becomes "6" and "2000", thus 62000. More decimals than allowed, a sign, or
  // nothing before the point is an error, and 0 comes back with `why` set.
  std::int64_t number(const std::string& word, int decimals) {
    // Counts the digits with the decimals filled up, so that stoll can't overflow.
    constexpr std::size_t longest = 13;
    const std::size_t point = std::min(word.find('.'), word.size());
    std::string digits = word.substr(0, point), behind = word.substr(std::min(point + 1, word.size()));
    behind.resize(std::max<std::size_t>(behind.size(), decimals), '0');
    const bool fits = behind.size() == static_cast<std::size_t>(decimals);
    digits += behind;
    if (fits && point && digits.size() <= longest && digits.find_first_not_of("0123456789") == digits.npos)
      return std::stoll(digits);
    why = "\"" + word + "\" is no " + (decimals == money_decimals ? "amount" : "percentage");
    return 0;
  }
  std::int64_t money(const std::string& word) { return number(word, money_decimals); }
  std::int64_t percent(const std::string& word) { return number(word, percent_decimals); }

  std::string codes(const std::string& word) {
    if (word != "*" && word.find_first_not_of("ABCDEFGHIJKLMNOPQRSTUVWXYZ,") != word.npos)
      why = "\"" + word + "\" is no filing code";
    return word;
  }

  // The parts are put together as month, day, year: "12312026". The day is then written out again
  // and compared, so that a date which the conversion would take for another one is refused.
  std::uint16_t day(const std::string& word) {  // 2026-12-31
    char again[12] = "";
    const std::string text = word.size() == 10 ? word.substr(5, 2) + word.substr(8) + word.substr(0, 4) : "";
    const std::uint16_t day = date_text_to_day(text.c_str());
    if (!day || text != date_day_to_mmddyyyy(day, again)) why = "\"" + word + "\" is no date like 2026-12-31";
    return day;
  }
};

// The lines ---------------------------------------------------------------------------------------------

void read_valid(reading& r, const words& w) {
  // Both days belong to the set, so one that ends on 2026-12-31 and one that begins on 2027-01-01
  // don't overlap. The order of the sets in the text is free.
  const std::uint16_t from = r.day(w[0]), to = r.day(w[1]);
  if (r.why.empty() && from > to) r.why = "the first day comes after the last";
  for (const tax_set& other : r.table.sets)
    if (r.why.empty() && from <= other.to && to >= other.from)
      r.why = "these days have rates already, from line " + std::to_string(other.line) + " on";
  // Added even after an error: read_tax_table sees by the new set that it has to note the line.
  r.table.sets.push_back({from, to});
}

void read_kind(reading& r, const words& w) {
  const auto* known =
      std::find_if(std::begin(kinds), std::end(kinds), [&](auto& k) { return w[0] == k.code; });
  if (known == std::end(kinds)) {
    r.why = "there is no kind \"" + w[0] + "\"";
    return;
  }
  if (known->federal != (r.table.code == federal_code)) r.why = w[0] + " doesn't belong into this table";
  // A kind may stand once in a set, as rule_for takes the first one it finds.
  for (const tax_rule& other : r.set().rules)
    if (other.kind == known->kind) r.why = "this kind is there already";
  r.set().rules.push_back({known->kind});
}

void read_limit(reading& r, const words& w) { r.rule().limit = r.money(w[0]); }
void read_yearly(reading& r, const words&) { r.rule().yearly = true; }
void read_reduce(reading& r, const words& w) {
  r.rule().reductions.push_back({r.codes(w[0]), r.money(w[1])});
}
void read_allowance(reading& r, const words& w) {
  r.rule().allowances.push_back({r.codes(w[0]), r.money(w[1])});
}
void read_credit(reading& r, const words& w) { r.rule().credits.push_back({r.codes(w[0]), r.money(w[1])}); }
void read_bracket(reading& r, const words& w) {
  r.rule().brackets.push_back({r.codes(w[0]), r.money(w[1]), r.money(w[2]), r.percent(w[3])});
}
// With one number the employer's rate is 0.
void read_rate(reading& r, const words& w) {
  r.rule().rates = {r.percent(w[0]), w.size() > 1 ? r.percent(w[1]) : 0};
}
void read_above(reading& r, const words& w) { r.rule().above.push_back({r.money(w[0]), r.percent(w[1])}); }
void read_round(reading& r, const words& w) {
  r.rule().multiple = r.money(w[0]);
  // The multiple becomes a divisor when the tax is rounded.
  if (r.why.empty() && !r.rule().multiple) r.why = "nothing can be rounded to 0";
}

// Evaluates the formula once as a trial, with 0 for its slots, and throws the value away. Only the
// error counts, so that a mistake shows when the table is read and not first at a paycheck.
std::string formula_in(reading& r, const words& w) {
  const tax_formula_names names = {};
  const formula_answer read = evaluate(w[0], {names.all(), 0, [](int) { return 0.; }});
  if (!read.why.empty()) r.why = read.why;
  return w[0];
}

void read_formula(reading& r, const words& w) { r.rule().formula = formula_in(r, w); }
void read_formula_2(reading& r, const words& w) { r.rule().employer_formula = formula_in(r, w); }

// "account 1 2310" puts "2310" into accounts[0]. Whether such an account exists isn't asked here;
// compute_tax does that.
void read_account(reading& r, const words& w) {
  const bool has_accounts = r.rule().kind == tax_kind::ot1 || r.rule().kind == tax_kind::ot2;
  if (!has_accounts) r.why = "only OT1 and OT2 have accounts here";
  if (w[0].find_first_not_of("123") == w[0].npos && w[0].size() == 1) {
    r.rule().accounts[w[0][0] - '1'] = w[1];
  } else {
    r.why = "the account's number is 1, 2 or 3";
  }
}

// The words are in capitals because read_line compares them with a line it has put into capitals.
// `form` is the example shown when the number of words is wrong.
constexpr struct {
  const char* word;
  std::size_t least, most;  // words behind it
  void (*read)(reading&, const words&);
  const char* form;
} line_kinds[] = {
    {"VALID", 2, 2, read_valid, "valid 2026-01-01 2026-12-31"},
    {"KIND", 1, 1, read_kind, "kind FI"},
    {"LIMIT", 1, 1, read_limit, "limit 184500"},
    {"YEARLY", 0, 0, read_yearly, "yearly"},
    {"REDUCE", 2, 2, read_reduce, "reduce M 12900"},
    {"ALLOWANCE", 2, 2, read_allowance, "allowance M 4300"},
    {"BRACKET", 4, 4, read_bracket, "bracket S 7500 0 10"},
    {"RATE", 1, 2, read_rate, "rate 6.2 6.2"},
    {"ABOVE", 2, 2, read_above, "above 200000 0.9"},
    {"CREDIT", 2, 2, read_credit, "credit * 40"},
    {"FORMULA", 1, 1, read_formula, "formula TAXABLE*2%"},
    {"FORMULA_2", 1, 1, read_formula_2, "formula_2 TAXABLE*2%"},
    {"ROUND", 1, 1, read_round, "round 1"},
    {"ACCOUNT", 2, 2, read_account, "account 1 2310"},
};

// Parts at blanks only; read_line has turned tabs into blanks before.
words words_of(const std::string& text) {
  words all;
  for (std::size_t at = 0; (at = text.find_first_not_of(' ', at)) != text.npos;) {
    const std::size_t end = std::min(text.find(' ', at), text.size());
    all.push_back(text.substr(at, end - at));
    at = end;
  }
  return all;
}

void read_line(reading& r, const std::string& line) {
  std::string text = line.substr(0, line.find(';'));
  for (char& c : text) c = c == '\t' || c == '\r' ? ' ' : static_cast<char>(upper_case[c]);
  words w = words_of(text);
  if (w.empty()) return;
  const std::string first = w[0];
  const auto* known =
      std::find_if(std::begin(line_kinds), std::end(line_kinds), [&](auto& k) { return first == k.word; });
  if (known == std::end(line_kinds)) {
    r.why = "\"" + first + "\" is no word of a tax table";
    return;
  }
  w.erase(w.begin());
  const bool is_formula = known->read == read_formula || known->read == read_formula_2;
  // A formula may contain blanks, so the whole rest of the line becomes its one word. A line
  // without a formula stays empty and fails the count below.
  if (is_formula && !w.empty()) w = {text.substr(text.find(first) + first.size())};
  if (w.size() < known->least || w.size() > known->most) {
    // The order of these tests matters: r.set() may be called only once there is a set, and the
    // functions behind may use r.rule() only once that set has a kind. A new "valid" begins
    // without kinds, so it needs its own "kind" line again.
    r.why = std::string("it is written like \"") + known->form + "\"";
  } else if (known->read != read_valid && r.table.sets.empty()) {
    r.why = "a line \"valid\" with the days must come first";
  } else if (known->read != read_valid && known->read != read_kind && r.set().rules.empty()) {
    r.why = "a line \"kind\" must come first";
  } else {
    known->read(r, w);
  }
}

}

// A line break at the end adds no empty line, while empty lines in between are kept, since line
// numbers are counted from this list. Empty text gives no lines.
std::vector<std::string> lines_in(const std::string& text) {
  std::vector<std::string> lines;
  for (std::size_t at = 0; at < text.size();) {
    const std::size_t end = std::min(text.find('\n', at), text.size());
    lines.push_back(text.substr(at, end - at));
    if (lines.back().ends_with('\r')) lines.back().pop_back();
    at = end + 1;
  }
  return lines;
}

tax_table read_tax_table(const std::string& code, const std::string& text) {
  tax_table table{code};
  int line = 0;
  for (const std::string& each : lines_in(text)) {
    const std::size_t sets = table.sets.size();
    // A new one for each line, so `why` starts empty.
    reading r{table};
    ++line;
    read_line(r, each);
    if (table.sets.size() > sets) table.sets.back().line = line;
    if (r.why.empty()) continue;
    table.fault = {line, r.why};
    break;
  }
  return table;
}

// Stricter than reading alone: a text that is empty or holds only comments reads without a fault,
// but has no sets and is refused here.
tax_text_fault tax_text_checked(const std::string& code, const std::string& text) {
  tax_text_fault fault = read_tax_table(code, text).fault;
  if (!fault.line && read_tax_table(code, text).sets.empty()) fault = {1, "it has no line \"valid\" yet"};
  return fault;
}

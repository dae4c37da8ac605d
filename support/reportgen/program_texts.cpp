// Texts of a program: literals, statements, and the names in them.
#include <cctype>
#include "generator.h"
#include "scriptcomp/scriptcomp.h"
#include "scripttypes/scripttypes.h"
#include "textops/textops.h"

constexpr auto npos = std::string::npos;

// A quote is doubled and each of the five control signs becomes a blank, so the literal stays on
// one line: 5" pipe turns into "5"" pipe".
std::string quoted(const std::string& text) {
  std::string literal = "\"";
  for (const char c : text) {
    const bool control = c == '\r' || c == '\n' || c == 0 || c == 4 || c == '\xFF';
    literal += control ? ' ' : c;
    if (c == '"') literal += c;
  }
  return literal + '"';
}

// script_last_type is given no expression: it tells of what was compiled last. So nothing else may
// be compiled between the two calls.
int type_of(int database, const std::string& expression) {
  std::uint16_t type = 0, size = 0;
  script_compile(database, expression.c_str());
  script_last_type(&type, &size);
  return type;
}

// The closing bracket isn't asked for, so "(MULTI+1)" counts as well. "(MULT1" is what
// rewrite_multi_refs makes of "(MULTI".
bool holds_lines(const std::string& translation) {
  const std::string upper = in_capitals(translation);
  return upper.find("(MULTI") != npos || upper.find("(MULT1") != npos;
}

// The search minds upper and lower case, so it finds the spelling that launch_field writes.
// Without the start or the end of such a field the answer is empty.
std::string asked_field(const std::string& translation) {
  const std::size_t from = translation.find("$$prompt ");
  constexpr std::string_view end = " of screen$";
  const std::size_t to = from == npos ? npos : translation.find(end, from);
  return to == npos ? "" : translation.substr(from, to + end.size() - from);
}

// Two digits at least: 5 gives "05", 12 stays "12". asked_field looks for this same wording.
std::string launch_field(int n) {
  return std::string("$$prompt ") + (n < 10 ? "0" : "") + std::to_string(n) + " of rg_report$ of screen$";
}

// A reference may hold others in its brackets: $AMOUNT($LINE(MULTI) OF A$) OF B$.
std::string rewrite_multi_refs(const std::string& translation) {
  std::string text = translation;
  std::vector<int> references;  // that are open: the brackets in each
  bool in_quotes = false;
  for (std::size_t at = 0; at < text.size(); ++at) {
    const char c = text[at];
    // Quotes count outside of references only; within one they leave the state alone.
    if (c == '"' && references.empty()) in_quotes = !in_quotes;
    if (in_quotes) continue;
    // A "$" closes the innermost reference if no bracket is open in it, and otherwise begins
    // another. In the example above, the second "$" comes with one bracket open, so it opens
    // $LINE.
    if (c == '$' && !references.empty() && !references.back())
      references.pop_back();
    else if (c == '$')
      references.push_back(0);
    if (references.empty()) continue;
    // One sign takes the place of another, so the length and all later positions stay. A "(MULTI"
    // outside of references isn't touched.
    if (in_capitals(text.substr(at, 6)) == "(MULTI") text[at + 5] = '1';
    references.back() += (c == '(') - (c == ')');
  }
  return text;
}

// Statements -----------------------------------------------------------------------------------------------

bool is_word_char(char c) {
  // std::isalnum is undefined for negative values, hence the unsigned copy.
  const unsigned char u = c;
  return std::isalnum(u) || c == '_' || (u >= 128 && u <= 154) || (u >= 160 && u <= 165) ||
         (u >= 224 && u <= 239);
}

// "DATA" that stands alone, before "=" or " =". npos: there is none from there on.
std::size_t find_assigned_data(const std::string& text, std::size_t from) {
  for (std::size_t at = from; (at = find_outside(text, "DATA", at)) != npos; ++at) {
    const std::size_t behind = at + 4;
    const bool alone =
        (!at || !is_word_char(text[at - 1])) && (behind == text.size() || !is_word_char(text[behind]));
    const std::size_t sign = text.find_first_not_of(' ', behind);
    // "DATA == 5" compares and is passed over, as is DATA within a longer word such as DATA_1.
    if (alone && sign != npos && text[sign] == '=' && text[sign + 1] != '=') return at;
  }
  return npos;
}

bool is_statement(const std::string& translation) {
  return in_capitals(translation).starts_with("IF ") || find_outside(translation, " IF ") != npos ||
         find_outside(translation, ":IF ") != npos || find_assigned_data(translation, 0) != npos;
}

// Goes on behind the inserted name, so a variable whose name holds DATA isn't found again. In
// "DATA = 1 : X = DATA" the first one is replaced; the second is read, not assigned, and stays.
std::string with_data_as(const std::string& variable, const std::string& statement) {
  std::string text = statement;
  for (std::size_t at = 0; (at = find_assigned_data(text, at)) != npos; at += variable.size())
    text.replace(at, 4, variable);
  return text;
}

// A ":" or " ELSE " within quotes or a reference doesn't end the value. npos is the largest
// number, so std::min drops what isn't found.
static std::size_t end_of_value(const std::string& statement, std::size_t from) {
  return std::min(
      {find_outside(statement, " ELSE ", from), find_outside(statement, ":", from), statement.size()});
}

// The first assignment decides: "DATA = 5 ELSE DATA = 6" gives "5".
std::string assigned_text(const std::string& statement) {
  const std::size_t data = find_assigned_data(statement, 0);
  if (data == npos) return "";
  const std::size_t from = statement.find('=', data) + 1;
  return trimmed(statement.substr(from, end_of_value(statement, from) - from));
}

std::string with_values(std::string statement, const std::function<std::string(const std::string&)>& other) {
  for (std::size_t at = 0; (at = find_assigned_data(statement, at)) != npos;) {
    const std::size_t from = statement.find('=', at) + 1, length = end_of_value(statement, from) - from;
    const std::string value = " " + other(trimmed(statement.substr(from, length)));
    statement.replace(from, length, value);
    // Behind the new value, so that an assignment within what `other` returned isn't taken for one
    // of the statement.
    at = from + value.size();
  }
  return statement;
}

// Puts another name in its place and looks whether the text has changed, so the rules for a name
// that stands alone are kept in with_variable.
bool names_variable(const std::string& text, const std::string& name) {
  return with_variable(text, name, name + "_") != text;
}

std::string with_variable(const std::string& text, const std::string& name, const std::string& other) {
  std::string all = text;
  // A position found in the capitals is used in the text itself, which holds as long as
  // in_capitals keeps the length.
  for (std::size_t at = 0; (at = find_outside(in_capitals(all), in_capitals(name), at)) != npos;) {
    const std::size_t behind = at + name.size();
    const bool alone =
        (!at || !is_word_char(all[at - 1])) && (behind == all.size() || !is_word_char(all[behind]));
    if (alone) all.replace(at, name.size(), other);
    // Past the whole replacement, as `other` may hold the name again: X replaced by "X + 1" would
    // go on forever.
    at += alone ? other.size() : 1;
  }
  return all;
}

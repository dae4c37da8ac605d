// Numbers are typed in one of two ways, as the company likes it.
//
//   12.5         as on paper: digits before the point push one another on, those behind it are replaced
//   1 2 5 0      as on a calculator: digits come in from the right
//
// Both give the text 1250, since a number always has all its decimals and no point.
#include "field.h"
#include "global_record.h"

namespace {

struct number {
  std::string sign;  // "-", or another mark that the field allows
  std::string whole, decimals;
  bool behind_point = false;
  int at = 0;  // the caret, in the digits on its side of the point

  int signs() const { return static_cast<int>(sign.size()); }
  std::string& side() { return behind_point ? decimals : whole; }
  bool is_zero() const { return (whole + decimals).find_first_not_of('0') == std::string::npos; }
  // Only zeros are left, and no digit that is typed next would stand before any of them.
  bool is_used_up() const {
    return is_zero() && at >= static_cast<int>((behind_point ? decimals : whole).size());
  }
};

bool by_point(const editing& e) {
  return decimals_of(e.in, e.picture) && (e.typed_point || !get_global_record()->implied_decimals);
}

number read_number(const editing& e) {
  const std::size_t decimals = decimals_of(e.in, e.picture);
  number n;
  n.sign.assign(e.in.text, has_sign(e.in.text));
  n.whole = e.in.text + n.signs();
  n.at = std::max(e.caret() - n.signs(), 0);
  if (n.whole.empty() && by_point(e)) {
    n.decimals.assign(decimals, '0');
    return n;
  }
  if (n.whole.size() < decimals) {
    n.at += static_cast<int>(decimals - n.whole.size());
    n.whole.insert(0, decimals - n.whole.size(), '0');
  }
  if (!by_point(e)) return n;
  n.decimals = n.whole.substr(n.whole.size() - decimals);
  n.whole.erase(n.whole.size() - decimals);
  const int point = static_cast<int>(n.whole.size());
  n.behind_point = n.at > point || (n.at == point && e.behind_point);
  if (n.behind_point) n.at -= point;
  return n;
}

// More digits than the field has room for are shown as they are typed, and refused when it's left: without
// the last one, a million would be a hundred thousand.
bool write_number(editing& e, const number& n) {
  constexpr int most_digits = 17;
  const std::string text = n.sign + n.whole + n.decimals;
  if (static_cast<int>(text.size()) > std::max(e.picture.capacity, most_digits)) return false;
  std::memcpy(e.in.text, text.c_str(), text.size() + 1);
  e.put_caret(n.signs() + n.at + (n.behind_point ? static_cast<int>(n.whole.size()) : 0));
  e.behind_point = n.behind_point;
  if (text.empty()) e.typed_point = false;
  return true;
}

// As many digits as there are decimals, and no further zeros before them. Those behind the caret stay until
// the field is left: whoever takes the 1 out of 1005 and types 2 means 2005.
void even_out(const editing& e, number* n, bool leaving = false) {
  const int least = by_point(e) ? 0 : std::max(decimals_of(e.in, e.picture), 1);
  while ((n->at || leaving) && static_cast<int>(n->whole.size()) > least && n->whole[0] == '0') {
    n->whole.erase(0, 1);
    if (n->at && !n->behind_point) --n->at;
  }
  while (static_cast<int>(n->whole.size()) < least) {
    n->whole.insert(0, 1, '0');
    ++n->at;
  }
}

// Beside the minus: what the field names among its characters, or has a first place for.
bool is_sign(const editing& e, char c) {
  if (is_digit(c) || c == '.' || c == ' ') return false;
  if (c == '-' || (e.in.allowed_chars && *e.in.allowed_chars)) return true;
  const wants* const end = e.picture.places + e.picture.length;
  const wants* first = std::find_if(e.picture.places, end, [](wants w) { return w > wants::fill; });
  return first != end && (*first == wants::any || (*first == wants::letter && std::isalpha(c)));
}

// "12.5" must not become 125 where there are no decimals: behind its point only zeros can be typed.
int type_behind_whole_number(editing& e, char c) {
  if (e.behind_point) return c == '0' ? outcome::done : outcome::full;
  if (e.caret() < e.length()) return outcome::refused;
  e.behind_point = true;
  return outcome::typed;
}

// As on a calculator: 12.5 is 12.50 and not 1.25, though 1250 would do. False: its digits weren't just typed.
bool take_typed_point(editing& e, number* n) {
  if ((e.first_key && *e.in.text) || e.caret() < e.length()) return false;
  e.typed_point = true;
  n->whole.erase(0, n->whole.find_first_not_of('0'));
  n->decimals.assign(decimals_of(e.in, e.picture), '0');
  return true;
}

}

int type_digit(editing& e, char c) {
  if (!decimals_of(e.in, e.picture) && (c == '.' || (e.behind_point && is_digit(c))))
    return type_behind_whole_number(e, c);
  number n = read_number(e);
  if (e.first_key && n.is_zero() && !is_sign(e, c)) {
    n.behind_point = false;
    n.at = static_cast<int>(n.whole.size());
  }
  if (is_sign(e, c)) {
    n.sign.assign(n.sign[0] != c, c);
  } else if (c == '.') {
    if (n.behind_point || (!by_point(e) && !take_typed_point(e, &n))) return outcome::refused;
    n.behind_point = true;
    n.at = 0;
  } else if (!is_digit(c)) {
    return outcome::refused;
  } else if (n.behind_point) {
    if (n.at >= static_cast<int>(n.decimals.size())) return outcome::full;
    n.decimals[n.at++] = c;
  } else {
    n.whole.replace(n.at++, e.task->overwrite, 1, c);
    even_out(e, &n);
  }
  return write_number(e, n) ? outcome::typed : outcome::full;
}

// What is left without a digit other than zeros is an empty field. A sign takes a key of its own.
int erase_digit(editing& e, bool before_caret) {
  if (before_caret && e.behind_point && !decimals_of(e.in, e.picture)) {
    e.behind_point = false;
    return field_event::caret_moved;
  }
  if (!e.in.text[0]) return outcome::refused;
  number n = read_number(e);
  const bool at_start = before_caret && !n.at, was_zero = n.is_zero();
  if (at_start && n.behind_point) {  // the point itself stays
    n.behind_point = false;
    n.at = static_cast<int>(n.whole.size());
    write_number(e, n);
    return field_event::caret_moved;
  }
  const bool at_sign = n.signs() && (at_start || (!before_caret && !e.caret()));
  if (!before_caret && !at_sign && !n.behind_point && !n.decimals.empty() &&
      n.at == static_cast<int>(n.whole.size())) {
    n.behind_point = true;
    n.at = 0;
  }
  const int at = n.at - before_caret;
  if (at_sign) {
    n.sign.clear();
  } else if (at_start || at >= static_cast<int>(n.side().size())) {
    if (!at_start || !n.is_zero()) return outcome::refused;
  } else if (n.behind_point) {
    // The next digit takes the place of this one. Delete, pressed again, goes on over those that are gone.
    const std::size_t taken = before_caret ? at : n.decimals.find_first_not_of('0', at);
    if (taken < n.decimals.size()) n.decimals[taken] = '0';
    n.at = at;
  } else {
    n.whole.erase(at, 1);
    n.at = at;
    even_out(e, &n);
  }
  const bool nothing_left = n.is_used_up() || (was_zero && !before_caret && n.behind_point);
  if (nothing_left && (n.sign.empty() || was_zero)) n = {};
  write_number(e, n);
  return field_event::changed;
}

// A part of a number goes, and what is left keeps its value: decimals become zeros.
void erase_digits(editing& e, int from, int to) {
  number n = read_number(e);
  const int length = e.length(), whole = static_cast<int>(n.whole.size());
  const int shift =
      whole + static_cast<int>(n.decimals.size()) - length;  // less the sign, plus filling zeros
  const bool all = !from && to >= length;
  if (from < n.signs()) n.sign.clear();
  from = std::max(from + shift, 0);
  to = std::max(to + shift, 0);
  for (int at = std::max(from, whole); at < to; ++at) n.decimals[at - whole] = '0';
  n.behind_point = by_point(e) && to > whole && from >= whole;
  n.at = n.behind_point ? from - whole : std::min(from, whole);
  n.whole.erase(std::min(from, whole), std::min(to, whole) - std::min(from, whole));
  even_out(e, &n);
  if (all || (n.is_used_up() && n.sign.empty())) n = {};
  write_number(e, n);
}

bool fits(const editing& e) {
  return static_cast<int>(std::strlen(e.in.text + has_sign(e.in.text))) <= e.picture.capacity;
}

std::string largest_number(const editing& e) {
  std::string largest;
  for (int n = 0; n < e.picture.length; ++n)
    if (e.picture.places[n] == wants::digit)
      largest += '9';
    else if (std::strchr(",.", e.picture.shape[n]))
      largest += e.picture.shape[n];
  return largest;
}

void tidy_number(editing& e) {
  if (!*e.in.text) return;
  number n = read_number(e);
  if (n.sign == "-" && n.is_zero()) n.sign.clear();
  even_out(e, &n, true);
  write_number(e, n);
}

// Written by others ----------------------------------------------------------------------------------------

// "1,234": a comma anywhere else is somebody's decimal point.
static bool drop_commas(std::string* whole) {
  if (whole->find(',') == std::string::npos) return true;
  const std::size_t size = whole->size();
  if (size % 4 == 0 || whole->starts_with('0')) return false;
  for (std::size_t n = 0; n < size; ++n)
    if (((*whole)[n] == ',') != ((size - n) % 4 == 0)) return false;
  std::erase(*whole, ',');
  return true;
}

bool read_written_number(const editing& e, std::string_view written, std::string* text) {
  constexpr const char* of_digits = "0123456789.,";
  const std::size_t from = std::min(written.find_first_of(of_digits), written.size());
  const std::size_t to = std::min(written.find_first_not_of(of_digits, from), written.size());
  std::string around = std::string(written.substr(0, from)).append(written.substr(to));
  std::erase_if(around, [](char c) { return std::strchr(" \t\xA0$%\x80\xA3\xA5", c); });
  const bool negative = around == "-" || around == "()";
  if (!negative && !around.empty() && around != "+") return false;
  text->clear();
  if (from == to) return true;  // spreadsheets show a dash for nothing

  const std::string_view digits = written.substr(from, to - from);
  const std::size_t point = std::min(digits.find('.'), digits.size()),
                    decimals = decimals_of(e.in, e.picture);
  std::string whole(digits.substr(0, point)), part(digits.substr(std::min(point + 1, digits.size())));
  if (!drop_commas(&whole) || part.find_first_of(".,") != std::string::npos || digits == ".") return false;
  if (takes_figure(e)) {  // with its point, as it would be typed
    *text = part.empty() ? whole : whole + '.' + part;
  } else {
    if (part.find_first_not_of('0', decimals) != std::string::npos) return false;
    part.resize(decimals, '0');
    whole.erase(0, whole.find_first_not_of('0'));
    *text = whole + part;
  }
  if (text->find_first_not_of("0.") == std::string::npos)
    text->assign(std::max<std::size_t>(decimals, 1), '0');
  else if (negative)
    text->insert(0, 1, '-');
  return can_hold(e.in, e.picture, *text);
}

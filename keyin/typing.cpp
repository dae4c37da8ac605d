// What a typed character does to the text. Nothing changes when it is refused.
#include "field.h"
#include "global_record.h"
#include "key_codes.h"
#include "markup.h"
#include "platform/code_page.h"
#include "textops/textops.h"

static global_record& global = *get_global_record();

namespace {

void insert_at(editing& e, int at, const char* what, int count) {
  char* const text = e.in.text;
  std::memmove(text + at + count, text + at, std::strlen(text + at) + 1);
  std::memcpy(text + at, what, count);
}

void remove_at(editing& e, int at, int count = 1) {
  char* const text = e.in.text;
  std::memmove(text + at, text + at + count, std::strlen(text + at + count) + 1);
}

// Windows-1252 has letters from 0xC0 on, and a few before them.
bool is_letter(char c) {
  if ((c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z')) return true;
  return (c >= 0xC0 && c != 0xD7 && c != 0xF7) || std::strchr("\x8A\x8C\x8E\x9A\x9C\x9E\x9F", c);
}

char in_small(char c) {
  const int small = c + 0x20;
  return small <= 0xFF && upper_case[small] == c ? static_cast<char>(small) : c;
}

// Capitals -------------------------------------------------------------------------------------------------

bool begins_word(const editing& e) { return !e.caret() || std::strchr(" ,.;:", e.in.text[e.caret() - 1]); }

bool begins_sentence(const editing& e) {
  int at = e.caret();
  while (at && (e.in.text[at - 1] == ' ' || e.in.text[at - 1] == '\t')) --at;
  return at && at < e.caret() && std::strchr(".!?", e.in.text[at - 1]);
}

char with_capitals(const editing& e, char c) {
  const std::uint32_t flags = e.in.field_flags;
  if (flags & field_flag::answer) return upper_case[c == '1' ? 'Y' : c == '0' ? 'N' : c];
  if (flags & field_flag::upper_case) return upper_case[c];
  if (global.plain_typing || !is_letter(c)) return c;
  const bool shift = e.task->last_key_shift & shift_state::shift;
  if (flags & field_flag::word_capitals && begins_word(e)) return shift ? in_small(c) : upper_case[c];
  if (flags & field_flag::sentence_capitals && begins_sentence(e)) return upper_case[c];
  return c;
}

// Dates, times and accounts --------------------------------------------------------------------------------

// Whoever types 1/2/26 doesn't mean the 26th of December: a stroke closes the month or the day.
bool closes_part_of_date(const editing& e) {
  const int length = e.length();
  return length && length <= 4 && e.caret() == length && std::all_of(e.in.text, e.in.text + length, is_digit);
}

int close_part_of_date(editing& e) {
  if (e.length() % 2) insert_at(e, e.length() - 1, "0", 1);
  e.put_caret(e.length());
  text_copy_max(e.block.closed_parts, e.in.text, sizeof e.block.closed_parts - 1);
  return field_event::changed;
}

// "P1230": the half of the day goes before the digits, and away when it's typed again.
int type_half_of_day(editing& e, char half) {
  char* const text = e.in.text;
  if (*text == half) {
    remove_at(e, 0);
    e.put_caret(std::max(e.caret() - 1, 0));
  } else {
    const bool other = *text == 'A' || *text == 'P';
    if (other)
      *text = half;
    else if (e.length() >= e.picture.capacity)
      return outcome::full;
    else {
      insert_at(e, 0, &half, 1);
      e.put_caret(e.caret() + 1);
    }
  }
  e.task->raise(flag::changed);
  return std::strpbrk(text, "0123456789") ? field_event::enter : outcome::typed;
}

// "9:" is nine o'clock; the minutes are typed over its zeros. A time has no seconds, which would replace
// them.
int type_colon(editing& e) {
  if (e.behind_point) return outcome::refused;
  char* const text = e.in.text;
  const int half = *text == 'A' || *text == 'P';
  int minutes = e.length();
  if (minutes - half > 2 && e.caret() < minutes) {
    minutes -= 2;
  } else {
    if (minutes + 2 > e.picture.capacity) return outcome::refused;
    insert_at(e, minutes, "00", 2);
    for (; text[half] == '0' && minutes > half; --minutes) remove_at(e, half);
  }
  e.put_caret(minutes);
  e.behind_point = true;
  return field_event::changed;
}

// From one part of a composed account to the next.
bool step_to_next_part(editing& e) {
  const char* const next = std::strpbrk(e.in.text + e.caret(), "+.");
  if (next) e.put_caret(static_cast<int>(next + 1 - e.in.text));
  return next;
}

}

// Any character --------------------------------------------------------------------------------------------

int letter_at(const editing& e, int at) {
  return e.picture.free_text ? static_cast<int>(skip_markup(e.in.text, e.in.text + at) - e.in.text) : at;
}

static wants wanted_at(const editing& e, int at) {
  for (int n = 0; n < e.picture.length; ++n)
    if (e.picture.places[n] > wants::fill && !at--) return e.picture.places[n];
  return wants::any;
}

static bool admits(wants place, char c) {
  if (place == wants::digit) return is_digit(c) || c == '-' || c == '.';
  return place != wants::letter || is_letter(c);
}

// "(555) 123-4567" brings along what its picture shows anyway.
bool is_stroke(const editing& e, char c) {
  const field_picture& p = e.picture;
  if (p.free_text || std::isalnum(c) || (c == ':' && e.in.field_flags2 & field_flag2::time)) return false;
  if (c == ' ') return std::find(p.places, p.places + p.length, wants::any) == p.places + p.length;
  for (int n = 0; n < p.length; ++n)
    if (p.places[n] <= wants::fill && p.shape[n] == c) return true;
  return false;
}

// Many type a telephone number as 555-123-4567 or 555.123.4567, whatever strokes the field shows.
static bool is_passed_over(const editing& e, char c) {
  if (e.in.field_flags & field_flag::date || wanted_at(e, e.caret()) != wants::digit) return false;
  return is_stroke(e, c) || (c == '.' && is_stroke(e, '-'));
}

static int put_character(editing& e, char c) {
  int at = e.caret();
  const int length = e.length(), letter = letter_at(e, at);
  if (!admits(wanted_at(e, at), c)) return outcome::refused;
  if (e.behind_point && at >= length) return outcome::full;
  if (letter < length && (e.task->overwrite || e.behind_point))
    e.in.text[at = letter] = c;
  else if (length >= e.picture.capacity)
    return outcome::full;
  else
    insert_at(e, at, &c, 1);
  e.put_caret(at + 1);
  return outcome::typed;
}

// Quantities are free texts.
bool takes_figure(const editing& e) {
  const char* const allowed = e.in.allowed_chars;
  return e.picture.free_text && allowed && std::strchr(allowed, '.') &&
         !allowed[std::strspn(allowed, "0123456789.-")];
}

// What stands behind a second point would count for nothing.
static bool is_second_point(const editing& e, char c) {
  if (c != '.' || !takes_figure(e)) return false;
  const char* const point = std::strchr(e.in.text, '.');
  return point && !(e.task->overwrite && point == e.in.text + e.caret());
}

// "5-" is how many write what comes back.
void put_minus_in_front(editing& e) {
  char* const text = e.in.text;
  const std::size_t last = std::strspn(text, "0123456789.");
  if (!last || std::strcmp(text + last, "-") || !takes_figure(e)) return;
  text[last] = 0;
  insert_at(e, 0, "-", 1);
}

static int type_into(editing& e, char c) {
  if (is_second_point(e, c)) return outcome::refused;
  const inp_vals& in = e.in;
  if (in.field_flags & field_flag::answer) {
    c = with_capitals(e, c);
    if (!std::strchr("YNQA", c)) return outcome::refused;
    if (in.text[0]) {
      in.text[0] = 0;
      e.put_caret(0);
    }
    return put_character(e, c);
  }
  if (in.field_flags & field_flag::date && std::strchr("/-.", c))
    return closes_part_of_date(e) ? close_part_of_date(e) : outcome::refused;
  if (in.field_flags2 & field_flag2::time) {
    const char half = c == '+' || c == '-' ? 'P' : upper_case[c];  // the number pad has no letters
    if (half == 'A' || half == 'P') return type_half_of_day(e, half);
    if (c == ':' || c == ';' || c == '.') return type_colon(e);
  } else if (is_number(in, e.picture)) {
    return type_digit(e, c);
  }
  if (in.field_flags2 & field_flag2::accounts && (c == '+' || c == '.') && step_to_next_part(e))
    return field_event::caret_moved;
  return is_passed_over(e, c) ? outcome::done : put_character(e, with_capitals(e, c));
}

void erase_range(editing& e, int from, int to) {
  to = std::min(to, e.length());
  if (from >= to) return;
  if (is_number(e.in, e.picture)) return erase_digits(e, from, to);
  remove_at(e, from, to - from);
  e.put_caret(from);
  e.behind_point = false;
}

int type_at_caret(editing& e, char c) {
  if (c < ' ' || c == 0x7F || c >= 0xFD) return outcome::refused;  // they would separate items
  const char* const allowed = e.in.allowed_chars;
  if (allowed && *allowed && !std::strchr(allowed, c) && !std::strchr(allowed, with_capitals(e, c)))
    return outcome::refused;
  return type_into(e, c);
}

// A selection gives way to the character, unless that is refused.
int type_character(editing& e, char c) {
  text_range range;
  if (!selected_range(e.task, &range)) return type_at_caret(e, c);
  line_draft draft(e);
  draft.erase(range);
  int result = outcome::refused;
  draft.change(line_of(e.task, e.in), [&](editing& line) { return result = type_at_caret(line, c); });
  if (result != outcome::refused && result != outcome::full && result != outcome::done) draft.make();
  return result;
}

int erase(editing& e, bool before_caret) {
  if (delete_selection(e)) return field_event::changed;
  if (is_number(e.in, e.picture)) return erase_digit(e, before_caret);
  if (before_caret && !e.caret()) return outcome::refused;
  const int at = before_caret ? place_before(e, e.caret()) : e.caret(), letter = letter_at(e, at);
  if (letter >= e.length()) return outcome::refused;
  if (before_caret && e.task->overwrite && letter + 1 < e.length())
    e.in.text[letter] = ' ';
  else
    remove_at(e, letter);
  e.put_caret(at);
  e.behind_point = false;
  return field_event::changed;
}

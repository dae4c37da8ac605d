#include "field.h"

static bool ends(char c) { return !c || c == 0xFF; }

// A block of markup is one literal, whatever characters it holds.
static int markup_length(const char* text) {
  if (text[0] != '{' || text[1] != '{') return 0;
  const char* end = std::strstr(text + 2, "}}");
  return end ? static_cast<int>(end + 2 - text) : 0;
}

void read_picture(const inp_vals& in, field_picture* p) {
  const char* from = in.picture ? in.picture : "";
  p->length = p->capacity = p->decimals = 0;
  p->free_text = p->right_aligned = false;
  p->digits_only = true;
  if (*from == '>') {
    p->right_aligned = true;
    ++from;
  }

  const auto add = [p](wants what, char shape) {
    p->shape[p->length] = shape;
    p->places[p->length++] = what;
    if (what <= wants::fill) return;
    ++p->capacity;
    if (what != wants::digit) p->digits_only = false;
  };
  int point = -1;  // digits before it
  while (!ends(*from) && p->length < longest_text - 1) {
    if (const int markup = markup_length(from)) {
      for (int n = 0; n < markup && p->length < longest_text - 1; ++n) add(wants::literal, *from++);
      continue;
    }
    const char c = *from++;
    if (c == '~') {
      p->free_text = true;
      break;
    }
    if (c == '#')
      add(wants::digit, '0');
    else if (c == '@')
      add(wants::letter, ' ');
    else if (c == '*')
      add(wants::any, 'X');
    else if ((c == '\\' || c == '|') && !ends(*from))
      add(c == '|' ? wants::fill : wants::literal, *from++);
    else {
      if (c == '.' && *from == '#') point = p->capacity;
      add(wants::literal, c);
    }
  }
  p->shape[p->length] = 0;
  if (!p->length) p->free_text = true;
  if (p->free_text) {
    p->capacity = longest_text;
    p->right_aligned = p->digits_only = false;
  } else if (p->right_aligned && point >= 0) {
    p->decimals = p->capacity - point;
  }
  if (!p->capacity) p->digits_only = false;
}

int decimals_of(const inp_vals& in, const field_picture& p) {
  if (in.field_flags & field_flag::numeric) {
    for (int n = 1; n <= 5; ++n)
      if (in.field_flags & field_flag::one_decimal << (n - 1)) return n;
    if (in.field_flags2 & field_flag2::six_decimals) return 6;
  }
  return p.decimals;
}

bool is_number(const inp_vals& in, const field_picture& p) {
  if (in.field_flags2 & field_flag2::time) return false;
  return in.field_flags & field_flag::numeric || (p.right_aligned && p.digits_only);
}

bool can_hold(const inp_vals& in, const field_picture& p, const std::string& figure) {
  const char* const allowed = in.allowed_chars;
  return static_cast<int>(figure.size()) - (figure[0] == '-') <= p.capacity &&
         (!allowed || !*allowed || figure.find_first_not_of(allowed) == std::string::npos);
}

// Laying out -----------------------------------------------------------------------------------------------

static char shown_character(const inp_vals& in, char c) {
  if (!(in.field_flags & field_flag::hidden_text)) return c;
  return in.field_flags & field_flag::stars ? '*' : ' ';
}

static char literal_at(const inp_vals& in, const field_picture& p, int place) {
  if (p.places[place] == wants::literal) return p.shape[place];
  return in.fill_char ? static_cast<char>(in.fill_char) : ' ';
}

// From the left, or a free text from its first visible character on.
static void lay_out_left(const inp_vals& in, const field_picture& p, const char* text, int length,
                         shown_field* out) {
  int to = 0, next = 0;
  const auto put_next = [&] {
    out->place[next] = static_cast<std::uint16_t>(to);
    out->text[to++] = shown_character(in, text[next++]);
  };
  bool placed_end = false;
  for (int n = 0; n < p.length; ++n) {
    if (p.places[n] <= wants::fill) {
      out->text[to++] = literal_at(in, p, n);
    } else if (next < length) {
      put_next();
    } else {
      if (!placed_end) {
        out->place[length] = static_cast<std::uint16_t>(to);
        placed_end = true;
      }
      out->text[to++] = in.show_template ? p.shape[n] : ' ';
    }
  }
  if (p.free_text)
    for (; next < std::min<int>(in.first_visible - 1, length); ++next)
      out->place[next] = static_cast<std::uint16_t>(to);
  while (next < length) put_next();  // also what a picture has no place for: a cut number or date is another
  if (!placed_end) out->place[length] = static_cast<std::uint16_t>(to);
  out->text[to] = 0;
}

// The sign of a number, or the mark that stands in its place.
static int sign_of(const field_picture& p, const char* text, int length) {
  return length && (*text == '-' || ((p.decimals || p.digits_only) && has_sign(text)));
}

// From the right. Commas show only between digits, the point only with decimals, and then behind a 0
// at least.
static void lay_out_right(const inp_vals& in, const field_picture& p, const char* text, int length,
                          shown_field* out) {
  int lead = 0;
  while (lead < p.length && p.places[lead] <= wants::fill) ++lead;
  const int sign = sign_of(p, text, length);
  char reversed[2 * longest_text + 4];
  std::uint16_t place[longest_text + 2] = {};
  int to = 0, next = length;
  bool begun = false;
  for (int n = p.length - 1; n >= lead; --n) {
    if (p.places[n] > wants::fill) {
      if (!begun) {
        place[length] = static_cast<std::uint16_t>(to);
        begun = true;
      }
      if (!next && in.show_template) reversed[to++] = p.shape[n];
      if (!next) continue;
      reversed[to++] = shown_character(in, text[--next]);
      place[next] = static_cast<std::uint16_t>(to);
    } else if (in.show_template) {
      reversed[to++] = literal_at(in, p, n);
    } else if (!begun || next > sign || (p.shape[n] == '.' && length - next == p.decimals && next == sign)) {
      reversed[to++] = literal_at(in, p, n);
      const bool below_one = begun && next == sign && length > sign;
      if (below_one && n > lead && p.places[n - 1] == wants::digit) reversed[to++] = shown_character(in, '0');
    }
  }
  while (next) {
    reversed[to++] = shown_character(in, text[--next]);
    place[next] = static_cast<std::uint16_t>(to);
  }

  bool plain = true;  // nothing on the left but markup
  for (int n = 0; n < lead;) {
    const int markup = markup_length(p.shape + n);
    if (!markup && p.shape[n] != ' ') plain = false;
    n += std::max(markup, 1);
  }
  for (int n = 0; n < lead; ++n) out->text[n] = literal_at(in, p, n);
  std::reverse_copy(reversed, reversed + to, out->text + lead);
  out->text[lead + to] = 0;
  for (int n = 0; n <= length; ++n) out->place[n] = static_cast<std::uint16_t>(lead + to - place[n]);
  out->right_from = plain ? 0 : lead;
}

static void lay_out_text(const inp_vals& in, const field_picture& p, const char* text, int length,
                         shown_field* out) {
  char padded[longest_text + 2];
  out->length = length;
  out->right_from = -1;
  if (!p.right_aligned) return lay_out_left(in, p, text, length, out);

  const int sign = sign_of(p, text, length), zeros = length > sign ? p.decimals - (length - sign) : 0;
  if (zeros <= 0) return lay_out_right(in, p, text, length, out);
  std::memcpy(padded, text, sign);
  std::memset(padded + sign, '0', zeros);
  std::memcpy(padded + sign + zeros, text + sign, length - sign);
  lay_out_right(in, p, padded, length + zeros, out);
  if (sign) out->place[1] = out->place[1 + zeros];
  for (int n = sign; n <= length; ++n) out->place[n] = out->place[n + zeros];
}

// "A930" is half past nine: whoever reads it sees "9:30a".
static void lay_out_time(const inp_vals& in, const field_picture& p, const char* text, int length,
                         shown_field* out) {
  lay_out_text(in, p, text + 1, length - 1, out);
  const std::size_t end = std::strlen(out->text);
  out->text[end] = *text == 'A' ? 'a' : 'p';
  out->text[end + 1] = 0;
  for (int n = length; n; --n) out->place[n] = out->place[n - 1];
  out->place[length] = static_cast<std::uint16_t>(end + 1);
  out->length = length;
}

// Markup before a number or a date takes none of the picture's places.
void lay_out(const inp_vals& in, const field_picture& p, shown_field* out) {
  const char* text = in.text ? in.text : "";
  int length = 0, markup = 0;
  while (length < longest_text && !ends(text[length])) ++length;
  const bool is_time = in.field_flags2 & field_flag2::time && p.right_aligned;
  if (is_time && (*text == 'A' || *text == 'P')) return lay_out_time(in, p, text, length, out);
  if (p.digits_only && !(in.field_flags & field_flag::hidden_text))
    for (int block; (block = markup_length(text + markup)) && markup + block <= length;) markup += block;
  lay_out_text(in, p, text + markup, length - markup, out);
  if (!markup) return;

  const int at = std::max(out->right_from, 0);
  std::memmove(out->text + at + markup, out->text + at, std::strlen(out->text + at) + 1);
  std::memcpy(out->text + at, text, markup);
  for (int n = length; n >= 0; --n)
    out->place[n] = static_cast<std::uint16_t>(markup + (n < markup ? at : out->place[n - markup]));
  out->length = length;
}

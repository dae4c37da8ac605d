// Pictures filled with values.
#include "picformat/picformat.h"
#include "textops/item.h"
#include "textops/textops.h"

namespace {
// Letters between two quotes tell put_next that they enclose words, not places.
bool is_letter(char c) { return any_case::of(c) >= 'A' && any_case::of(c) <= 'Z'; }

// A formatter serves one picture, since fill moves out_ away at the end. put_next picks the field
// by the characters at p; the put_ methods append to out_ and give the place to go on from.
class formatter {
 public:
  formatter(std::size_t max, std::initializer_list<const char*> given)
      : max_(max), next_(given.begin()), last_(given.end()) {}
  // next_ and last_ stay null here, so put_next finds them equal and takes '!' as plain text.
  formatter(std::size_t max, const std::function<std::string(std::string_view)>& asked, text_fields texts)
      : max_(max), asked_(&asked), texts_(texts) {}

  std::string fill(const char* picture) {
    picture_ = picture;
    // The limit is tested between fields, so the last one can run past max_; the callers of fill
    // cut the result.
    const char* p = picture;
    while (*p && out_.size() < max_) p = put_next(p);
    return std::move(out_);
  }

 private:
  std::string_view value(const char* from, const char* to) {
    // The view points into answer_, which the next call overwrites: use up one value before asking
    // for another.
    if (asked_) return answer_ = (*asked_)({from, to});
    return next_ == last_ ? std::string_view() : item_of(*next_++);
  }

  // Each takes what it knows at `p` and gives the first character behind it.
  const char* put_next(const char* p) {
    // Markup is tested first, so that a '#' or a quote within it isn't taken for a field.
    if (*p == '{' && p[1] == '{')
      if (const char* end = std::strstr(p, "}}")) return put_plain(p, end + 2);
    if (*p == '\\' && p[1]) return put_plain(p + 1, p + 2);
    const bool after_word = p != picture_ && std::isalnum(static_cast<unsigned char>(p[-1]));
    if (*p != '.' || !after_word)  // "No.###" has no decimals
      if (const char* end = run_end(p[0] == '$' && p[1] == '$' ? p + 2 : p)) return put_number(p, end);
    // A quote without a partner, or with letters before the partner as in 'net', is plain text.
    if (*p == '\'' || *p == '`')
      if (const char* end = std::strchr(p + 1, *p); end && std::none_of(p, end, is_letter))
        return put_places(p, end + 1);
    // "//" is a field of width 2; a row of dashes without its closing '/' is plain text.
    if (*p == '/' && (p[1] == '/' || p[1] == '-'))
      if (const char* end = p + 1 + std::strspn(p + 1, "-"); *end == '/') return put_text_field(p, end + 1);
    if (*p == '~' || (*p == '!' && next_ != last_)) {
      out_ += value(p, p + 1);
      return p + 1;
    }
    return put_plain(p, p + 1);
  }

  const char* put_plain(const char* from, const char* to) {
    out_.append(from, to);
    return to;
  }

  const char* put_text_field(const char* from, const char* to) {
    const std::size_t width = to - from;
    const std::string_view text = value(from, to);
    out_ += texts_ == text_fields::cut ? text.substr(0, width) : text;
    // Without min the unsigned difference would wrap when a whole text is wider than its field.
    out_.append(width - std::min(text.size(), width), ' ');
    return to;
  }

  // Digits go to the right, so that a telephone number without its area code fits; texts to the left.
  const char* put_places(const char* from, const char* to) {
    const auto is_place = [=](const char* p) { return p == from || p == to - 1 || *p == ' '; };
    std::size_t places = 0;
    for (const char* p = from; p < to; p++) places += is_place(p);
    std::string_view text = value(from, to).substr(0, places);
    if (asked_ && text.empty()) {  // a report shows no "/  /" where there is no date
      out_.append(to - from, ' ');
      return to;
    }
    // The picture ' /  / ' has 8 characters and 6 places, so 12345 gets one blank and gives "
    // 1/23/45". Without other characters between the places even digits stay on the left.
    const bool digits =
        static_cast<std::size_t>(to - from) > places && std::all_of(text.begin(), text.end(), is_digit);
    std::size_t blanks = digits ? places - text.size() : 0;
    for (const char* p = from; p < to; p++) {
      if (!is_place(p)) {
        out_ += *p;
      } else if (blanks || text.empty()) {
        out_ += ' ';
        if (blanks) blanks--;
      } else {
        out_ += text.front();
        text.remove_prefix(1);
      }
    }
    return to;
  }

  // The end of a run of digit places that starts at `p`, null when there is none. Commas and a point belong
  // to it only between places; a sentence may end behind a number.
  static const char* run_end(const char* p) {
    const char* end = nullptr;
    bool point = false, digits = false;
    for (;; p++) {
      if (*p == '#' || *p == '*') {
        digits |= *p == '#';
        end = p + 1;
      } else if (!point && (*p == '^' || *p == '.')) {
        point = true;
      } else if (point || *p != ',' || !end) {
        // Asterisks alone are no number: the run needs at least one '#'.
        return digits ? end : nullptr;
      }
    }
  }

  const char* put_number(const char* from, const char* to) {
    // In "###-####" the '-' stands between two numbers and is no sign.
    const bool dollar = *from == '$', sign_behind = *to == '-' && to[1] != '#';
    const std::string_view run(from + 2 * dollar, to);
    const std::size_t width = to - from;
    const std::string_view given = value(from, to);
    std::string number(given);
    bool negative = false;
    if (text_is_number(number.c_str())) {
      number = shown_number(number.c_str(), run, &negative);
      if (dollar) number.insert(0, "$");
      if (negative && !sign_behind) number.insert(0, "-");
      // In "###,###" 1234567 first becomes 1,234,567, 9 characters for 7 places, and fits again
      // without commas.
      if (number.size() > width) std::erase(number, ',');
      if (number.size() + out_.size() > max_) number.assign(width, '*');
    } else {
      // A value that is no number is cut to the width and stands on the right.
      number.resize(std::min(number.size(), width));
    }
    // Unused places on the left, with the '*' that the picture has there.
    for (std::size_t i = 0; i + number.size() < width; i++) {
      // "***^##" with 5 gives "**0.05". A comma turns into '*' only directly behind one, and an
      // empty value gets blanks.
      const bool star = !given.empty() && (from[i] == '*' || (from[i] == ',' && i && from[i - 1] == '*'));
      out_ += star ? '*' : ' ';
    }
    out_ += number;
    if (!sign_behind) return to;
    // The place of the sign is filled for positive numbers too, so that columns stay aligned.
    out_ += negative ? '-' : ' ';
    return to + 1;
  }

  // The digits as the run shows them, with its commas and decimals, without the sign.
  static std::string shown_number(const char* given, std::string_view run, bool* negative) {
    char text[100];
    text_trim(text_copy_max(text, given, 60));
    const std::size_t point = run.find_first_of("^.");
    std::size_t decimals = 0;
    if (point != run.npos) {
      decimals = run.size() - point - 1;
      // With '^' a text of digits and signs counts as scaled already: 1234 is 12.34. Any other,
      // such as 12.5, is scaled to 1250 first.
      const bool fixed = run[point] == '^' && text[std::strspn(text, "-0123456789")] == 0;
      if (!fixed) num_text_scale_up(text, static_cast<int>(decimals), 90);
    } else if (const char* own_point = std::strchr(text, '.')) {
      decimals = std::strspn(own_point + 1, "0123456789");  // a picture without decimals drops none
    }
    std::string digits = text;
    *negative = digits.starts_with('-') || digits.ends_with('-');
    std::erase_if(digits, [](char c) { return !is_digit(c); });
    // With two decimals 5 becomes 05; otherwise the subtraction below would wrap.
    if (digits.size() < decimals) digits.insert(0, decimals - digits.size(), '0');

    const std::string places = digits.substr(digits.size() - decimals);
    digits.resize(digits.size() - decimals);
    // For zeros alone the search gives npos, and min turns that into the whole text.
    digits.erase(0, std::min(digits.find_first_not_of('0'), digits.size()));
    // A run that begins with its point shows no 0 before it: 5 in "^##" gives ".05".
    if (digits.empty() && point != 0) digits = "0";
    if (run.find(',') != run.npos)
      for (std::size_t at = digits.size(); at > 3; at -= 3) digits.insert(at - 3, 1, ',');
    return decimals ? digits + "." + places : digits;
  }

  // Kept so that put_next knows whether there is a character before p to look at.
  const char* picture_ = nullptr;
  std::string out_;
  std::size_t max_;
  const char* const* next_ = nullptr;
  const char* const* last_ = nullptr;
  // Null when the values came as a list; put_places also decides by it whether an empty date keeps
  // its slashes.
  const std::function<std::string(std::string_view)>* asked_ = nullptr;
  text_fields texts_ = text_fields::cut;
  std::string answer_;
};
}

char* format_picture(int max, const char* picture, char* out, std::initializer_list<const char*> values) {
  // A negative max would become a huge size in the formatter; nothing is written to `out` then,
  // not even an end.
  if (max < 0) return out;
  return text_copy_list(out, formatter(max, values).fill(text_or_empty(picture)).c_str(), max);
}

std::string fill_mask(const char* mask, std::size_t max,
                      const std::function<std::string(std::string_view)>& value_for, text_fields texts) {
  return formatter(max, value_for, texts).fill(mask).substr(0, max);
}

// Every comma must lie a multiple of 4 before the point, or before the end if there is none: 5 - 1
// = 4 in 1,250.00, but 5 - 2 = 3 in 12,50. A comma in front or behind the point fails; an amount
// without commas passes.
bool commas_part_thousands(const std::string& amount) {
  const std::size_t point = std::min(amount.find('.'), amount.size());
  for (std::size_t at = 0; at < amount.size(); ++at)
    if (amount[at] == ',' && (!at || at > point || (point - at) % 4)) return false;
  return true;
}

/*
 * Turns a typed selection into items and tests keys against them. read_selection cuts the text at
 * its commas and reads each part, and what its brackets leave out, by the same steps; selects_key
 * then takes a key when some item matches it and that item's exclusions don't. Comparisons go
 * character by character, so a key must look as as_key would make it. Centres use the same items
 * under comparison rules of their own.
 */
#include "selections.h"
#include <cstring>
#include "bookkit/bookkit.h"
#include "textops/textops.h"

std::string as_key(std::string_view text) {
  std::string key;
  for (const char c : text)
    if (c != ' ') key += key_char(c);
  text_upper(key.data());
  return key;
}

// Position of " TO ", in any letter case.
static std::size_t find_to(std::string_view item) {
  // Blanks must stand on both sides and something must follow, so "4000TO4999" is one code. `| 32`
  // makes a capital letter small.
  for (std::size_t n = 1; n + 3 < item.size(); ++n)
    if (item[n - 1] == ' ' && (item[n] | 32) == 't' && (item[n + 1] | 32) == 'o' && item[n + 2] == ' ')
      return n;
  return item.npos;
}

static selected_item read_item(std::string_view text) {
  selected_item item;
  const std::size_t to = find_to(text);
  item.from = as_key(text.substr(0, to));
  if (to != text.npos) {
    item.to = as_key(text.substr(to + 2));
    item.form = selected_item::range;
  } else if (item.from.find_first_of("*?") != item.from.npos) {
    item.form = selected_item::pattern;
  }
  return item;
}

// The parts between commas, but not those in angle brackets.
static std::vector<std::string_view> parted(std::string_view text) {
  std::vector<std::string_view> parts;
  std::size_t from = 0;
  bool in_brackets = false;
  // n runs one past the end so that the last part is taken too; empty text gives one empty part.
  for (std::size_t n = 0; n <= text.size(); ++n) {
    if (n < text.size() && text[n] != ',') {
      // The first '>' closes, however many '<' came before it: "A<B,C>,D" gives "A<B,C>" and "D".
      in_brackets = text[n] == '<' || (in_brackets && text[n] != '>');
    } else if (n == text.size() || !in_brackets) {
      parts.push_back(text.substr(from, n - from));
      from = n + 1;
    }
  }
  return parts;
}

selection read_selection(const std::string& text) {
  selection items;
  for (const std::string_view part : parted(text)) {
    const std::size_t bracket = part.find('<');
    selected_item item = read_item(part.substr(0, bracket));
    if (bracket != part.npos) {
      std::string_view excluded = part.substr(bracket + 1);
      excluded = excluded.substr(0, excluded.find('>'));
      for (const std::string_view one : parted(excluded))
        if (const selected_item e = read_item(one); !e.from.empty()) item.excluded.push_back(e);
      // Exclusions alone mean everything else: "<4500>" becomes the pattern "*" without 4500.
      if (item.from.empty() && item.to.empty()) item = {selected_item::pattern, "*", "", item.excluded};
    }
    // Blank parts are dropped, so blank text gives an empty selection, which selects nothing.
    if (!item.from.empty() || !item.to.empty()) items.push_back(item);
  }
  return items;
}

void cut_codes(selection& items, std::size_t length) {
  for (selected_item& item : items) {
    // A pattern stays one when its wildcard is cut off: at length 4, "4710*" becomes "4710" and
    // still matches the key 4710.
    item.from = item.from.substr(0, length);
    item.to = item.to.substr(0, length);
    cut_codes(item.excluded, length);
  }
}

bool matches_pattern(const std::string& pattern, const std::string& key) {
  for (std::size_t n = 0; n < pattern.size(); ++n) {
    if (pattern[n] == '*') return true;
    // "5?10" takes 5110, but neither 511 nor 51100.
    if (n >= key.size() || (pattern[n] != '?' && pattern[n] != key[n])) return false;
  }
  return pattern.size() == key.size();
}

bool in_range(const selected_item& item, const std::string& key) {
  // In "4000 TO 49" the key 4999 is included, since only its first two characters meet the upper
  // bound. An empty bound compares as equal and leaves its side open.
  return key.compare(0, item.from.size(), item.from) >= 0 && key.compare(0, item.to.size(), item.to) <= 0;
}

static bool matches(const selected_item& item, const std::string& key) {
  if (item.form == selected_item::range) return in_range(item, key);
  return item.form == selected_item::pattern ? matches_pattern(item.from, key) : item.from == key;
}

bool is_excluded(const selected_item& from, const std::string& key) {
  return std::any_of(from.excluded.begin(), from.excluded.end(),
                     [&](const selected_item& e) { return matches(e, key); });
}

bool selects_key(const selection& items, const std::string& key) {
  return std::any_of(items.begin(), items.end(), [&](const selected_item& item) {
    // Exclusions hold for their own item only: "4000 TO 4999<4500>, 4500" still selects 4500.
    return matches(item, key) && !is_excluded(item, key);
  });
}

// Centres ---------------------------------------------------------------------------------------------------

static std::string with_dot(const std::string& code) {
  return code.empty() || code[0] == '.' || code[0] == '*' || code[0] == '?' ? code : "." + code;
}
static std::string without_wildcards(const std::string& code) {
  return code.substr(0, code.find_first_of("*?"));
}

// The bounds of a range are compared whole, and '*' stands for any stretch.
static bool matches_centre(const selected_item& item, const std::string& key) {
  if (item.form != selected_item::range) return !text_match_wild(with_dot(item.from).c_str(), key.c_str());
  // Unlike in in_range, .195 lies beyond an upper bound of .19.
  return key >= with_dot(without_wildcards(item.from)) && key <= with_dot(without_wildcards(item.to));
}

bool selects_centre(const selection& items, const std::string& key) {
  return std::any_of(items.begin(), items.end(), [&](const selected_item& item) {
    return matches_centre(item, key) && std::none_of(item.excluded.begin(), item.excluded.end(),
                                                     [&](const auto& e) { return matches_centre(e, key); });
  });
}

// Flags of accounts -----------------------------------------------------------------------------------------

std::vector<flag_condition> read_conditions(const std::string& text) {
  constexpr std::size_t most = 10;
  std::vector<flag_condition> all;
  for (std::size_t from = 0; from < text.size() && all.size() < most;) {
    const std::size_t end = std::min(text.find(',', from), text.size());
    const std::string one = text.substr(from, end - from);
    const std::size_t sign = one.find('<');
    all.push_back({flags_from_text(one.substr(0, sign).c_str()),
                   sign == one.npos ? 0 : flags_from_text(one.c_str() + sign + 1)});
    from = end + 1;
  }
  return all;
}

// Without conditions every account passes. With 3 required and 4 forbidden, flags 11 pass, while 1
// lacks a flag and 7 has the forbidden one.
bool passes(const std::vector<flag_condition>& conditions, std::uint32_t flags) {
  return conditions.empty() ||
         std::any_of(conditions.begin(), conditions.end(), [&](const flag_condition& c) {
           return (flags & c.required) == c.required && !(flags & c.forbidden);
         });
}

// Selections of accounts and centres as users write them: "4000 TO 4999<4500 TO 4599,47*>, 5?10, 6900".
//
// Items stand between commas. Each is a range, a pattern ('*' is any rest, '?' any one character) or a code;
// what stands in its angle brackets is left out again.
#pragma once
#include <string>
#include <string_view>
#include <vector>

struct selected_item {
  enum forms : std::uint8_t { code, pattern, range } form = code;
  std::string from, to;  // capitals without blanks, as keys have them
  std::vector<selected_item> excluded;
};
using selection = std::vector<selected_item>;

selection read_selection(const std::string& text);
std::string as_key(std::string_view text);
void cut_codes(selection&, std::size_t length);  // as an index does that keeps only so much of each

bool matches_pattern(const std::string& pattern,
                     const std::string& key);                 // the pattern's end is the key's end
bool in_range(const selected_item&, const std::string& key);  // compared only as far as each bound is long
bool is_excluded(const selected_item& from, const std::string& key);
bool selects_key(const selection&, const std::string& key);

// Whether a centre is selected. A code without its dot will do.
bool selects_centre(const selection&, const std::string& key);

// "USED<DORMANT": an account passes when, for one of the conditions, it has all flags before the '<' and none
// of those behind it.
struct flag_condition {
  std::uint32_t required = 0, forbidden = 0;
};
std::vector<flag_condition> read_conditions(const std::string& text);
bool passes(const std::vector<flag_condition>&, std::uint32_t flags);

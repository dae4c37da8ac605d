/*
 * Takes apart and puts together texts of the form "package:location;codes" that say how seed is
 * packed, and counts how many packages a quantity fills. One spelling for comparing comes from
 * norm_package, a size in numbers from read_package. For a count, to_packages and to_packagesf
 * first let count_packages find the figures of a single package and the unrounded number of them,
 * then round that number their own way and have for_all scale the figures up. No state is kept
 * between calls: each result depends on the texts, the goods and the unit conversions asked for.
 */
#include "packages.h"

#include <cmath>
#include "slotio/items.h"
#include "tables/lot.h"
#include "tables/variety.h"

namespace {
constexpr char metric_ton[] = "MT";  // only packages are counted so

bool is_digit(char c) { return c >= '0' && c <= '9'; }
bool is_letter(char c) { return (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z') || c == '#'; }
bool begins_number(char c) { return is_digit(c) || c == '.'; }

// Counts parts from 1 and trims them. A part that isn't there is "", the same as an empty one, so
// callers test only for empty.
std::string part(const std::string& text, char separator, int n) {
  std::size_t from = 0;
  while (--n && from != std::string::npos) {
    from = text.find(separator, from);
    if (from != std::string::npos) ++from;
  }
  if (from == std::string::npos) return "";
  return trimmed(text.substr(from, text.find(separator, from) - from));
}

// Cuts the leading run of these characters off the text itself and returns it; the readers below
// work their way through a text by calling this in turn.
std::string take_while(std::string& text, const char* characters) {
  const std::size_t end = std::min(text.find_first_not_of(characters), text.size());
  std::string taken = text.substr(0, end);
  text.erase(0, end);
  return taken;
}

void skip_blanks(std::string& text) { take_while(text, " "); }

double number_of(std::string text) {
  std::erase(text, ',');
  return num_text_to_double(text.c_str());
}

// The unit behind a number: LB of "LBS", "LB BAG" and "LBBAG". Any other word says what seed is packed in,
// and the lot's own unit is meant: a tub isn't a ton, nor a small bag one seed.
std::string named_unit(const std::string& text) {
  // '#' counts as a letter here, so "#" reaches the test for pounds. That test takes any beginning
  // of POUNDS, "P" as well as "POUND".
  std::string word = text.substr(0, std::ranges::find_if_not(text, is_letter) - text.begin());
  if (word.starts_with('#') || (!word.empty() && std::string("POUNDS").starts_with(word))) return "L";
  for (const char* container : {"BAG", "BAGS", "BOX", "BULK", "PAIL", "SACK", "TOTE"})
    if (word.ends_with(container)) word.erase(word.rfind(container));
  return names_unit(word) || word == metric_ton ? word : "";
}

// "4/25LB", "4X25LB": takes the "4/" off. 0: it holds single ones.
double take_count(std::string& text) {
  std::size_t at = text.find('/');
  if (at == std::string::npos) at = text.find('X');
  // A digit or point must follow the separator, and only a number may stand before it. So the X of
  // "BOX" is no count, and the text is left uncut.
  if (at == std::string::npos || at == 0 || at + 1 >= text.size() || !begins_number(text[at + 1])) return 0;
  const std::string before = trimmed(text.substr(0, at));
  if (before.find_first_not_of("0123456789.,") != std::string::npos) return 0;
  text.erase(0, at + 1);
  return number_of(before);
}

// The 8 ounces of "LB8OZ". Other units there say something else.
void take_second_amount(package_size& p, std::string rest) {
  rest.erase(0, 1);
  if (!rest.empty() && is_letter(rest[0])) rest.erase(0, 1);
  skip_blanks(rest);
  const double more = number_of(take_while(rest, "0123456789."));
  skip_blanks(rest);
  if (more == 0 || rest.empty() || (rest[0] != 'O' && rest[0] != 'G')) return;
  p.more = more;
  p.more_unit = rest[0];
  // With "50LB8OZ" the quantity becomes 50.5, in the first unit. The 8 and its unit are kept as
  // well, so that described can take them out again and show both amounts.
  p.quantity += more * units_in({std::string(1, rest[0])}, {p.unit}).value_or(0);
}

// The standard word of a unit that stands right behind a number.
std::string unit_in_short(const std::string& word) {
  constexpr std::pair<const char*, const char*> words[] = {
      {"L", "LB"}, {"LBS", "LB"}, {"#", "LB"}, {"O", "OZ"},  {"OZS", "OZ"},
      {"K", "KG"}, {"KGS", "KG"}, {"G", "GM"}, {"GR", "GM"}, {"GMS", "GM"}};
  for (const auto& [typed, kept] : words)
    if (word == typed) return kept;
  return word;
}

// Blanks and commas that say nothing, and one spelling for each unit.
std::string in_short(const std::string& text) {
  std::string out;
  for (std::size_t at = 0; at < text.size(); ++at) {
    const char c = text[at], before = out.empty() ? '\0' : out.back(),
               next = at + 1 < text.size() ? text[at + 1] : '\0';
    // Looks at what has been put out already, not at the typed text, so a run of blanks shrinks to
    // one or none: "50  LBS BAG" becomes "50LB BAG".
    if (c == ' ' && (!before || before == ' ' || before == '/' || is_digit(before) || next == '/')) continue;
    if (c == ',' && is_digit(before) && is_digit(next)) continue;
    if (!is_letter(c) || !is_digit(before)) {
      out += c;
      continue;
    }
    std::size_t end = at;
    while (end < text.size() && is_letter(text[end])) ++end;
    // Letters between two numbers, like the X of "4X25LB" or the L of "50L8OZ", stay as typed;
    // only a word that no digit follows gets its standard spelling.
    const bool whole = end == text.size() || !is_digit(text[end]);
    const std::string word = text.substr(at, end - at);
    out += whole ? unit_in_short(word) : word;
    at = end - 1;
  }
  return trimmed(out);
}

// The number behind a code: EC4 is 4.
double code_value(const std::string& codes, const char* code, double if_missing) {
  std::size_t at = codes.find(code);
  if (at == std::string::npos) return if_missing;
  at = codes.find_first_of("0123456789.", at);
  return at == std::string::npos
             ? if_missing
             : number_of(codes.substr(at, codes.find_first_not_of("0123456789.", at) - at));
}

std::string without_zeros(double number) {
  char text[60];
  return num_text_trim_zeros(num_double_to_text(number, text, sizeof text - 1));
}

// Up to 4 decimals count: a rounding error isn't another package.
double rounded_up(double number) { return std::ceil(std::round(number * quantity_one) / quantity_one); }

// Needs the quantity as read_package left it, with the second amount still in it. A package typed
// without a number is described without the implied 1.
std::string described(const package_size& p, const std::string& unit, bool implied_one, const char* blank) {
  const double first =
      p.quantity - (p.more_unit ? p.more * units_in({std::string(1, p.more_unit)}, {p.unit}).value_or(0) : 0);
  std::string text = implied_one ? "" : without_zeros(first) + blank;
  text += unit;
  if (p.more_unit) text += blank + without_zeros(p.more) + blank + uomtoa(std::string(1, p.more_unit));
  return text;
}

struct counted {
  package_count count;
  double exact = 0;  // packages, before they are made whole
};

// Figures for one package, and how many the quantity fills. The package is that of the unit, else
// the second one, else the goods' own; with none at all each unit counts as a package. The caller
// must still round and call for_all.
counted count_packages(double quantity, const seed_unit& unit, const seed_goods& of,
                       const std::string& second, double pls, const char* blank) {
  std::string text = package_meant(unit.package.empty() ? second : unit.package, of);
  if (text.empty()) text = own_package(of);
  package_count c;
  if (quantity == 0) return {c};
  if (text.empty())
    return {{.packages = quantity, .per_case = 1, .cases = 1, .package_quantity = quantity}, quantity};
  text = in_capitals(text);
  const std::string codes = part(text, ';', 2);
  text = part(part(text, ':', 1), ';', 1);
  // A bare number, "50", is a size in the goods' own unit.
  if (text.find_first_not_of("0123456789./") == std::string::npos) text += of.unit();

  const package_size p = read_package(text);
  const std::string package_unit = p.unit.empty() ? of.unit() : p.unit;
  // A quantity that can't be converted comes to 0 packages.
  const double exact = quantity * units_in({unit.unit, text}, {"E", text}, of, {.pls = pls}).value_or(0);
  c.per_pallet = code_value(codes, "EP", 0);
  c.extra = code_value(codes, "EV", 0);
  c.unit = p.unit.empty() ? "" : uomtoa(p.unit);
  c.description = described(p, c.unit, !begins_number(text[0]), blank);
  c.package_quantity = p.quantity;
  const quiet_units quiet;
  // The description is made before this, from the size as typed. A package in any other unit, such
  // as a number of seeds, is converted to pounds here, since its quantity stands in for the weight
  // when no EW code gives one.
  if (c.unit != "Lb" && c.unit != "Kg" && c.unit != "Gm" && c.unit != "Oz")
    c.package_quantity *= units_in({package_unit}, {"L"}, of).value_or(0);
  c.weight = code_value(codes, "EW", c.package_quantity);
  // This cuts the text, so it comes after everything that needs it whole. A count in the text goes
  // before the EC code: "4/25LB" has 4 to the case whatever EC says.
  const double counted = take_count(text);
  c.per_case = counted != 0 ? counted : code_value(codes, "EC", 1);
  return {c, exact};
}

// Weight and extra come in per package and go out for all of them, so this may run only once on a
// count.
void for_all(package_count& c, double packages) {
  c.packages = packages;
  c.weight *= packages;
  c.extra *= packages;
  c.cases = packages / (c.per_case != 0 ? c.per_case : 1);
  c.pallets = c.per_pallet != 0 ? packages / c.per_pallet : 0;
}

// As many as went out with the same quantity.
package_count taken_back(package_count c) {
  // Subtracting from 0 keeps an empty figure at 0, where a plain minus would make it -0. What
  // holds for one package, like per_case, keeps its sign.
  for (double* part : {&c.packages, &c.cases, &c.pallets, &c.weight, &c.extra}) *part = 0 - *part;
  return c;
}
}

bool is_unit_word(std::string word) {
  std::erase(word, '.');
  word = in_capitals(word);
  for (const char* unit :
       {"L", "LB", "LBS", "#", "O",  "OZ", "OZS", "K",   "KG", "KGS", "G", "GM", "GR", "S", "SD", "M",
        "X", "C",  "Z",   "U", "UN", "E",  "EA",  "EAS", "B",  "BU",  "A", "AC", "H",  "T", "MT"})
    if (word == unit) return true;
  return false;
}

packing SeparateHowpak(const std::string& stored) {
  packing p{part(stored, ':', 1), part(stored, ':', 2)};
  const std::string codes = part(p.location, ';', 2);
  // Codes typed behind the location belong to the package: "BAG:WH2;EC4" gives "BAG;EC4" and
  // "WH2". Where the package has codes of its own, those behind the location are dropped.
  if (!codes.empty() && part(p.package, ';', 2).empty()) p.package = part(p.package, ';', 1) + ";" + codes;
  p.location = part(p.location, ';', 1);
  return p;
}

// The reverse of SeparateHowpak: codes go last, behind the location. A colon is written only when
// there is a location, and posting::take relies on that to tell whether a line names a place.
std::string CombineHowpak(const std::string& package, const std::string& location) {
  std::string codes = part(package, ';', 2), text = part(package, ';', 1);
  if (codes.empty()) codes = part(location, ';', 2);
  if (const std::string place = part(location, ';', 1); !place.empty()) text += ":" + place;
  return codes.empty() ? text : text + ";" + codes;
}

// The location keeps its capitals as typed; same_package ignores case when it compares.
std::string norm_package(const std::string& typed) {
  const packing p = SeparateHowpak(typed);
  const std::string codes = in_capitals(part(p.package, ';', 2));
  return CombineHowpak(in_short(in_capitals(part(p.package, ';', 1))) + (codes.empty() ? "" : ";" + codes),
                       p.location);
}

bool same_package(const std::string& a, const std::string& b) {
  return !text_compare_nocase(norm_package(a).c_str(), norm_package(b).c_str());
}

package_words ParseHowpak(const std::string& typed) {
  package_words w;
  w.location = in_capitals(part(typed, ':', 2));
  std::string text = part(typed, ':', 1);
  w.codes = part(text, ';', 2);
  text = part(text, ';', 1);
  w.quantity = take_while(text, "0123456789.-/");
  if (w.quantity.ends_with('-')) w.quantity.pop_back();
  // Leading zeros go, so "050" is "50", and a lone "0" is no quantity at all.
  w.quantity.erase(0, std::min(w.quantity.find_first_not_of('0'), w.quantity.size()));
  skip_blanks(text);
  // A unit must stand as a word of its own: "LB BAG" gives unit and package, "LBBAG" is all
  // package. Only "#" may have the package right behind it.
  const std::string word = text.starts_with('#') ? "#" : text.substr(0, text.find(' '));
  if (is_unit_word(word)) {
    w.unit = word;
    text.erase(0, word.size());
  }
  w.package = trimmed(text);
  return w;
}

// "BAG" typed for goods whose own package is "50LB BAG" means that one, size included. Typed codes
// replace the own ones, and the own location is left out. Anything with a number or unit, or
// another word, is returned as typed.
std::string package_meant(const std::string& typed, const seed_goods& of) {
  if (typed.empty() || begins_number(typed[0])) return typed;
  const std::string own = own_package(of);
  const package_words named = ParseHowpak(typed), whole = ParseHowpak(own);
  const bool is_own = named.unit.empty() && !named.package.empty() &&
                      !text_compare_nocase(named.package.c_str(), whole.package.c_str());
  if (!is_own) return typed;
  const std::string codes = named.codes.empty() ? whole.codes : named.codes;
  return part(part(own, ':', 1), ';', 1) + (codes.empty() ? "" : ";" + codes);
}

package_size read_package(const std::string& typed) {
  package_size p;
  std::string text = in_capitals(part(part(typed, ':', 1), ';', 1));
  text = trimmed(text_replace_char(text.data(), '-', ' '));
  if (const std::size_t at = text.find("PLS"); at != std::string::npos) {
    p.is_pls = true;
    text.erase(at, 3);
    text = trimmed(text);
  }
  if (text.empty()) return p;
  if (const double count = take_count(text); count != 0) p.count = count;
  skip_blanks(text);
  // Without a number it is one of the unit: "LB" is 1 LB.
  p.quantity = begins_number(text[0]) ? number_of(take_while(text, "0123456789.,")) : 1;
  skip_blanks(text);
  p.unit = named_unit(text);
  // Must come before the second amount is read, which is converted into the unit that stands here:
  // 2MT is 2000 KG by then.
  if (p.unit == metric_ton) {
    p.quantity *= 1000;
    p.unit = "KG";
  }
  if (!p.unit.empty() && !p.unit.starts_with('E') && !p.unit.starts_with('U')) take_second_amount(p, text);
  return p;
}

package_size read_rate(std::string text) {
  const std::string number = trimmed(take_while(text, "0123456789.,/ "));
  // A fraction is worked out before read_package sees it, which would take the 1 of "1/2LB" for a
  // count of 2LB packages.
  if (number.find('/') == std::string::npos) return read_package(number + text);
  const std::size_t blank = number.rfind(' ');  // of "2 1/2LB"
  const double whole = blank == std::string::npos ? 0 : number_of(number.substr(0, blank));
  return read_package(without_zeros(whole + number_of(number.substr(blank + 1))) + text);
}

// A started package counts as a whole one, cases only when full, pallets when started: 50 packages
// at 4 a case and 40 a pallet are 12 cases and 2 pallets. Negative quantities are counted as
// positive and turned round, so a return rounds to as many packages as its sale did.
package_count to_packages(double quantity, const seed_unit& unit, const seed_goods& of,
                          const std::string& second, double pls) {
  if (quantity < 0) return taken_back(to_packages(-quantity, unit, of, second, pls));
  auto [c, exact] = count_packages(quantity, unit, of, second, pls, " ");
  for_all(c, rounded_up(exact));
  c.cases = std::floor(c.cases);
  c.pallets = std::ceil(c.pallets);
  return c;
}

// Differs from to_packages in its rounding: cases keep their fraction and pallets go to the
// nearest, so the same 50 packages are 12.5 cases and 1 pallet. A smaller excess starts a new
// package too: 3.00001 gives 4 here, but 3 there. The description has no blanks.
package_count to_packagesf(double quantity, const seed_unit& unit, const seed_goods& of,
                           const std::string& second, double pls) {
  if (quantity < 0) return taken_back(to_packagesf(-quantity, unit, of, second, pls));
  auto [c, exact] = count_packages(quantity, unit, of, second, pls, "");
  for_all(c, std::trunc(exact + 0.999999));
  c.pallets = std::trunc(c.pallets + 0.5);
  return c;
}

std::string seedcount_store(const std::string& typed) {
  std::string text = typed;
  std::erase_if(text, [](char c) { return c == ' ' || c == ','; });
  return seedcount_show(text);
}

std::string seedcount_show(const std::string& stored) {
  std::string text = trimmed(stored);
  // A first byte with its high bit set isn't plain ASCII, so such a value is passed on without
  // being treated as a number.
  if (text.empty() || text[0] & 0x80) return text;
  return num_text_trim_zeros(text.data());
}

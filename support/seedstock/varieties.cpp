/*
 * Turns records of varieties and lots into what a user is shown of them: a description, a lot's
 * class, a refusal because of weeds, and the treatments on offer. Settings decide how the
 * description is put together. Treatments take two steps: GetTreatmentList fetches the list as
 * text, and BuildTreatmentDropBox applies its rules to a variety and looks up the codes they
 * allow.
 */
#include "varieties.h"

#include <algorithm>
#include "alerts/alerts.h"
#include "global_record.h"
#include "rightskit/rightskit.h"
#include "seriesdefs/seriesdefs.h"
#include "slotio/items.h"
#include "tables/lot.h"
#include "tables/name.h"
#include "tables/variety.h"
#include "task_flags.h"

namespace {
// A setting that isn't found doesn't count as off, so the description shows that part by default.
bool is_off(const char* keyword) {
  char value[100] = "";
  return get_setting(nullptr, 0, keyword, value) && (*value == 'N' || *value == 'n');
}

// Blanks, and a comma that an empty part has left at the start or end.
std::string tidied(std::string text) {
  text = trimmed(text);
  if (text.starts_with(',')) text.erase(0, 1);
  if (text.ends_with(',')) text.pop_back();
  return trimmed(text);
}

// Empty parts are kept, as their places have a meaning: "A||B" gives three. An empty text gives
// one empty part.
std::vector<std::string> parts_of(const std::string& text, char separator) {
  std::vector<std::string> parts(1);
  for (const char c : text) {
    if (c == separator)
      parts.emplace_back();
    else
      parts.back() += c;
  }
  return parts;
}

bool same(const std::string& a, const std::string& b) { return !text_compare_nocase(a.c_str(), b.c_str()); }

// The first five parts of a rule.
bool fits(const std::vector<std::string>& rule, const record_buffer* variety) {
  constexpr int fields[] = {variety::text::specie, variety::text::category, variety::text::number,
                            variety::text::variety_name};
  for (std::size_t n = 0; n < std::size(fields); ++n) {
    // The first part has to match even when it is empty; the others fit any variety then. The rule
    // must have at least five parts.
    const bool fits_any = n > 0 && rule[n].empty();
    if (!fits_any && !same(rule[n], text_in(variety, fields[n]))) return false;
  }
  return rule[4].empty() || list_shares_item(occ_text(variety, variety::text::classes, 1), rule[4].c_str());
}
}

std::string SeedBuildDescription(const record_buffer* variety) {
  const std::string category = is_off("SHOWCATEGORY") ? "" : text_in(variety, variety::text::category),
                    specie = is_off("SHOWSPECIE") ? "" : text_in(variety, variety::text::specie),
                    name = text_in(variety, variety::text::variety_name);
  const bool category_last = setting_is_on("CATEGORYLAST");
  // "Hybrid Corn, X1" by default, "Corn, Hybrid, X1" with CATEGORYLAST, "X1 Hybrid Corn" with
  // VARIETYFIRST, and "X1 Corn Hybrid" with both.
  if (setting_is_on("VARIETYFIRST"))
    return tidied(name + " " + (category_last ? specie + " " + category : category + " " + specie));
  return tidied(category_last ? specie + ", " + category + ", " + name
                              : category + " " + specie + ", " + name);
}

std::string seed_class_of(const seed_goods& lot) {
  // The order counts: of several codes in a lot's status, the first in this table gives the word.
  constexpr std::pair<const char*, const char*> classes[] = {
      {"FOU", "Foundation"},  {"BRE", "Breeder"},    {"STK", "Seedstock"}, {"CRT", "Certified"},
      {"UNC", "Uncertified"}, {"REG", "Registered"}, {"SOD", "Sod"}};
  const std::string status = lot.is_lot() ? lot.text(lot::text::status) : "";
  for (const auto& [code, word] : classes)
    if (list_shares_item(status.c_str(), code)) return word;
  return "";
}

bool CheckProhibited(mlDMA lot, mlDMA customer) {
  const record_ptr r(lot ? rcred(0, lot) : nullptr), person(customer ? rcred(0, customer) : nullptr);
  const std::string state = text_in(person.get(), name::text::state);
  std::string weeds;
  const int lines = occ_count(r.get(), lot::text::weed);
  for (int n = 1; n <= lines; ++n) {
    const std::string where = text_in(r.get(), lot::text::weed_state, n);
    // If the customer's state isn't known, a weed that is prohibited in any state counts.
    if (text_in(r.get(), lot::text::weed_limit, n).starts_with('P') && (state.empty() || state == where))
      weeds += "\r" + text_in(r.get(), lot::text::weed, n) + "," + where;
  }
  if (weeds.empty()) return false;
  show_alert(alert::refusal, ("Lot contains the following weed(s), prohibited in..." + weeds).c_str());
  current_pws()->raise(flag::jump);
  return true;
}

std::string GetTreatmentList(int database) {
  char list[5000] = "";
  get_module_list(database, "KO", "TR", 0, get_global_record()->station_code, list, sizeof list - 1);
  // Leaves one separator between the lines, the one at which BuildTreatmentDropBox splits them.
  return text_replace_char(list, '\xFF', '\xFE');
}

std::vector<std::string> BuildTreatmentDropBox(const record_buffer* variety, const std::string& list) {
  std::vector<std::string> allowed, offered;
  // The rules come first and the codes after the ";end" line. Another line with a semicolon
  // doesn't switch back.
  bool in_codes = false;
  for (const std::string& line : parts_of(list, '\xFE')) {
    if (line.starts_with(';')) {
      in_codes |= line.starts_with(";end");
      continue;
    }
    std::vector<std::string> parts = parts_of(line, '|');
    // Short lines are filled up with empty parts, since fits() reads the fifth and the loop below
    // the sixth.
    parts.resize(std::max<std::size_t>(parts.size(), 6));
    if (in_codes) {
      // Offered in the order of the code lines, not in that of the rules.
      if (std::ranges::count(allowed, parts[0])) offered.push_back(parts[1]);
    } else if (variety && fits(parts, variety)) {
      for (const std::string& code : parts_of(parts[5], ',')) {
        // Erased in either case, so a code allowed twice is held once, and a later rule can take
        // back an earlier one: "A,B" and then "-A" leave B.
        std::erase(allowed, trimmed(code.starts_with('-') ? code.substr(1) : code));
        if (!code.starts_with('-') && !trimmed(code).empty()) allowed.push_back(trimmed(code));
      }
    }
  }
  return offered;
}

// Which fields of a launch screen ask for a customer, an account or another record: the screen looks it up.
#include <algorithm>
#include "generator.h"
#include "references.h"
#include "textops/textops.h"

using namespace report_field;
constexpr auto npos = std::string::npos;

namespace {

// What is compared with a field of the launch screen.
struct comparison {
  std::string data, sign, value;
};

std::vector<comparison> comparisons_of(const report_definition& d) {
  std::vector<comparison> all;
  for (int n = 1; n <= d.lines(filter_target_translation); ++n)
    all.push_back(
        {d.text(filter_translation, n), d.text(filter_operator, n), d.text(filter_target_translation, n)});
  const named_index by = index_of_text(d.text(select_index));
  const std::string data = "$" + by.index + " OF " + (by.file.empty() ? d.text(auto_select) : by.file) + "$";
  all.push_back({data, ">=", d.text(from_translation)});
  all.push_back({data, "<=", d.text(to_translation)});
  return all;
}

// Whose name it is in "$CUSTOMER OF NV->NAME OF NAME$": the screen that shows him.
std::string screen_of_name(const std::string& data) {
  constexpr struct {
    const char *part, *screen;
  } partners[] = {{"CUSTOMER OF", "AR"}, {" OF AR->", "AR"},     {"VENDOR OF", "AP"}, {" OF AP->", "AP"},
                  {" OF VB->", "AP"},    {"EMPLOYEE OF", "EMP"}, {" OF EMP->", "EMP"}};
  const auto found = std::ranges::find_if(partners, [&](const auto& p) { return data.find(p.part) != npos; });
  return found == std::end(partners) ? "NAME" : found->screen;
}

// As get.look_up_selection is told. Empty: any text may be meant, or only part of one.
std::string record_in(const comparison& c) {
  constexpr struct {
    const char *finder, *screen;
  } finders[] = {
      {"find_gl(", "GL"}, {"find_inv(", "INVENTORY"}, {"find_name(", "NAME"}, {"find_emp(", "EMP"}};
  for (const auto& f : finders)
    if (c.value.starts_with(f.finder)) return f.screen;

  const std::string data = in_capitals(c.data);
  const bool is_single = data.starts_with('$') && data.find('$', 1) == data.size() - 1;
  if (!is_single || c.value != asked_field(c.value) || c.sign.find('$') != npos) return "";
  const std::size_t last_step = data.rfind("->");
  const std::string field = data.substr(last_step == npos ? 1 : last_step + 2);
  const std::string range = c.sign.find_first_of("<>") == npos ? "" : " RANGE";
  if (field == "CODE OF NAME$") return screen_of_name(data) + range;
  if (field == "NAME OF NAME$") return screen_of_name(data) + " NAME" + range;
  if (field.starts_with("NAME") && field.ends_with(" OF GL$")) return "GL NAME" + range;
  for (const char* screen : {"GL", "JOB", "INVENTORY"})
    if (field == "NUMBER OF " + std::string(screen) + "$") return screen + range;
  return "";
}

}

std::string asked_record(const report_definition& d, const std::string& field) {
  std::string record;
  for (const comparison& c : comparisons_of(d)) {
    if (asked_field(c.value) != field) continue;
    const std::string here = record_in(c);
    if (here.empty() || (!record.empty() && here != record)) return "";
    record = here;
  }
  return record;
}

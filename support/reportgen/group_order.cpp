// Groups within groups: which one lies deeper, and the order of the records in which each stays together.
#include "generator.h"
#include "references.h"
#include "scriptcomp/scriptcomp.h"
#include "textops/textops.h"

using namespace report_field;
constexpr auto npos = std::string::npos;

std::string changing_data(const std::string& test) {
  constexpr std::size_t bracket = 7;
  const std::string upper = in_capitals(test);
  const bool is_change =
      upper.starts_with("CHANGED(") && bracket + script_match_pair(upper.c_str() + bracket) == upper.size();
  return is_change ? test.substr(bracket + 1, test.size() - bracket - 2) : "";
}

bool asks_for_change(const std::string& test) { return !changing_data(test).empty(); }

// $CUSTOMER OF NV->NAME OF NAME$ and $CUSTOMER OF NV->CODE OF NAME$ are.
static bool is_of_same_record(const std::string& test, const std::string& sorted) {
  const std::size_t last_step = sorted.rfind("->");
  if (last_step == npos) return false;
  const std::string record = sorted.substr(0, last_step + 2);
  const std::size_t at = test.find(record);
  if (at == npos) return false;
  const std::size_t field = at + record.size();
  return test.find('$', field) < test.find("->", field);
}

// Of the groups that follow one line of the sort order, a year has quarters, these have months, and months
// days.
enum : int { by_year = 1, by_part, by_month, by_all_of_it };

static int fineness_of(const std::string& group, const std::string& sorted) {
  if (group == sorted) return by_all_of_it;
  const std::string as_day = "STODT(" + sorted + ")";
  return group == as_day + "[5;4]" ? by_year : group == as_day + "[1;2]" ? by_month : by_part;
}

// How deep a group lies within others, by the line of the sort order that it follows: CHANGED(NAME OF NAME),
// or CHANGED(stodt(DATE OF NV)[1;2]), the month, within which the day itself lies. Sorted by their codes,
// customers are sorted for a group by their names, too. 0: there's no telling.
int depth_of(const report_definition& d, const std::string& test) {
  const std::string group = in_capitals(changing_data(test));
  int depth = 0;
  for (int n = 1; n <= d.lines(sort_translation) && !group.empty(); ++n) {
    const std::string sorted = in_capitals(d.text(sort_translation, n));
    const bool is_part = sorted.find('$') != npos && group.find(sorted) != npos;
    if (group != sorted && !is_part && !is_of_same_record(group, sorted)) continue;
    depth = (n - 1) * by_all_of_it + fineness_of(group, sorted);
    if (group == sorted) break;
  }
  return depth;
}

static int line_at_depth(int depth) { return (depth + by_all_of_it - 1) / by_all_of_it; }

// What groups go by that follow only part of the sorted data, as the month of a date. Empty when one follows
// all of it, or none lies deeper: then each is together as it is.
static std::vector<std::string> parts_with_inner_groups(const report_definition& d, int line) {
  const std::string sorted = in_capitals(d.text(sort_translation, line));
  std::vector<std::string> parts;
  bool has_inner = false;
  for (const subtotal_page& page : d.pages)
    for (const std::string& test : page.items[break_translation]) {
      const std::string group = changing_data(test);
      if (in_capitals(group) == sorted) return {};
      if (in_capitals(group).find(sorted) == npos)
        has_inner |= line_at_depth(depth_of(d, test)) > line;
      else if (!std::ranges::count(parts, group))
        parts.push_back(group);
    }
  return has_inner ? parts : std::vector<std::string>();
}

static int line_of_innermost_group(const report_definition& d) {
  int deepest = 0;
  for (const subtotal_page& page : d.pages)
    for (const std::string& test : page.items[break_translation])
      deepest = std::max(deepest, depth_of(d, test));
  return line_at_depth(deepest);
}

// Sorted by day and customer, a report by month and customer would have him again for each day. It goes by
// month and customer, and only then by day.
void keep_groups_together(report_definition& d, int database) {
  std::vector<std::pair<std::string, std::string>> order, behind_groups;
  const int innermost = line_of_innermost_group(d);
  for (int n = 1; n <= d.lines(sort_translation); ++n) {
    const std::string &told = d.text(sort_data, n), &sorted = d.text(sort_translation, n);
    const std::vector<std::string> parts =
        sorted.starts_with('$') ? parts_with_inner_groups(d, n) : std::vector<std::string>();
    const std::string as_day = "stodt(" + sorted + ")";
    const bool is_date = std::ranges::any_of(
        parts, [&](const std::string& part) { return find_outside(part, as_day) != npos; });
    if (is_date) order.emplace_back(told, as_day + "[5;4]");  // January comes behind last year's December
    for (const std::string& part : parts) order.emplace_back(told, part);
    (parts.empty() ? order : behind_groups).emplace_back(told, sorted);
    if (n == innermost) order.insert(order.end(), behind_groups.begin(), behind_groups.end());
  }
  if (behind_groups.empty()) return;
  for (const int field : {sort_data, sort_translation}) d.items[field].clear();
  for (const auto& [told, sorted] : order) {
    d.add(sort_data, told);
    d.add(sort_translation, sorted);
  }
  set_segment_types(d, database);
}

// The screen PLANNED: what is to be sold of each variety in a year, and the entries that it is made up of.
#include <functional>
#include "alerts/alerts.h"
#include "grstk.h"
#include "tables/variety.h"

namespace {

// What was planned when the list was filled stands hidden in WAS: only what differs is written.
constexpr const char* list[] = {"NUMBER", "SPECIE", "NAME", "PLAN1", "PLAN2", "PLAN3", "ENTRIES", "WAS"};
constexpr const char* plans[] = {"PLAN1", "PLAN2", "PLAN3"};
constexpr const char* entry_columns[] = {"AMOUNT", "FOR", "NOTE"};
// In the order of `plans`, and beside each other in the record.
constexpr int plan_fields[] = {variety::text::plan_1, variety::text::plan_2, variety::text::plan_3};
constexpr char next_entry = '\xFE', next_part = '\xFD';

std::string token(const std::string& text, char separator, int n) {
  char part[500];
  return text_get_token(text.c_str(), separator, n, part, sizeof part - 1);
}

// Entries --------------------------------------------------------------------------------------------------

// Those of one variety stand in a list of their own, and packed beside the variety.
void show_entries(int line) {
  many().shown = line ? labelled("NUMBER").link(line) : 0;
  const std::string packed = line ? labelled("ENTRIES").text(line) : "";
  std::array<card_lines, 3> columns;
  for (int n = 1; !token(packed, next_entry, n).empty(); ++n)
    for (int part = 0; part < 3; ++part)
      columns[part].push_back(token(token(packed, next_entry, n), next_part, part + 1));
  for (int part = 0; part < 3; ++part) put_lines(0, labelled(entry_columns[part]), columns[part]);
  labelled("ENTRIESOF").put(line ? labelled("NUMBER").text(line) : "");
}

// Wherever the variety stands in the list by now. One that was deleted there isn't filed.
void keep_entries() {
  const int line = many().shown ? occ_locate_value(0, labelled("NUMBER"), many().shown) : 0;
  if (!line) return;
  std::string packed;
  std::array<card_lines, 3> columns;
  std::size_t lines = 0;
  for (int part = 0; part < 3; ++part) {
    columns[part] = lines_of(0, labelled(entry_columns[part]));
    lines = std::max(lines, columns[part].size());
  }
  for (std::size_t n = 0; n < lines; ++n) {
    std::string entry;
    for (card_lines& column : columns)
      entry += (&column == columns.data() ? "" : "\xFD") + (n < column.size() ? column[n] : "");
    if (entry.find_first_not_of(next_part) == entry.npos) continue;
    packed += (packed.empty() ? "" : "\xFE") + entry;
  }
  labelled("ENTRIES").put(packed, line);
}

std::string entries_in(const record_buffer* r, const std::string& year) {
  std::string packed;
  const int entries = occ_count(r, variety::text::entry_year);
  for (int n = 1; n <= entries; ++n) {
    if (text_in(r, variety::text::entry_year, n) != year) continue;
    const auto planned = static_cast<amount>(occ_value(r, variety::value::entry_amount, n));
    packed += (packed.empty() ? "" : "\xFE") + std::to_string(planned) + next_part +
              text_in(r, variety::text::entry_text_1, n) + next_part +
              text_in(r, variety::text::entry_text_2, n);
  }
  return packed;
}

// A year's plan --------------------------------------------------------------------------------------------

int place_of_year(const record_buffer* r, const std::string& year) {
  int found = 0;
  for (int n = 1, years = occ_count(r, variety::text::plan_year); n <= years; ++n)
    if (text_in(r, variety::text::plan_year, n).substr(0, 4) == year) found = n;
  return found;
}

// The three quantities and the entries, as WAS has them.
std::array<std::string, 4> listed_parts(int line) {
  std::array<std::string, 4> parts;
  std::string rest = labelled("WAS").text(line);
  for (int n = 0; n < 3; ++n) {
    const std::size_t end = std::min(rest.find('|'), rest.size());
    parts[n] = rest.substr(0, end);
    rest.erase(0, end + 1);
  }
  parts[3] = rest;
  return parts;
}

// Lists of which the lines belong together, rebuilt without those whose first text `goes`.
struct parallel_lists {
  std::vector<card_lines> columns;
  parallel_lists(const record_buffer* r, std::initializer_list<int> fields,
                 const std::function<bool(const std::string&)>& goes) {
    const int lines = occ_count(r, *fields.begin());
    for (const int field : fields) {
      columns.emplace_back();
      for (int n = 1; n <= lines; ++n)
        if (!goes(text_in(r, *fields.begin(), n))) columns.back().push_back(text_in(r, field, n));
    }
  }
};

// What was left as it was listed may have been changed by another station meanwhile, and stays so. False:
// all of it.
bool put_plan(record_buffer* r, const std::string& year, int line) {
  using columns = variety::text;
  const std::initializer_list<int> fields = {columns::plan_year, columns::plan_1, columns::plan_2,
                                             columns::plan_3};
  std::array<std::string, 4> now = {year};
  const std::array<std::string, 4> listed = listed_parts(line);
  const int stored = place_of_year(r, year);
  bool changed = false;
  for (int n = 0; n < 3; ++n) {
    now[n + 1] = labelled(plans[n]).text(line);
    if (now[n + 1] != listed[n])
      changed = true;
    else
      now[n + 1] = stored ? text_in(r, plan_fields[n], stored) : "";
  }
  if (!changed) return false;
  parallel_lists all(r, fields, [&](const std::string& of) { return of.substr(0, 4) == year; });
  const bool is_planned = !(now[1] + now[2] + now[3]).empty();
  std::size_t n = 0;
  for (const int field : fields) {
    if (is_planned) all.columns[n].push_back(now[n]);
    put_lines(r, field, all.columns[n++]);
  }
  return true;
}

bool put_entries(record_buffer* r, const std::string& year, int line) {
  const std::string packed = labelled("ENTRIES").text(line);
  if (packed == listed_parts(line)[3]) return false;
  using columns = variety::text;
  const std::initializer_list<int> fields = {columns::entry_year, columns::entry_text_1,
                                             columns::entry_text_2};
  std::vector<mlDMA> amounts;
  for (int n = 1, entries = occ_count(r, columns::entry_year); n <= entries; ++n)
    if (text_in(r, columns::entry_year, n) != year)
      amounts.push_back(occ_value(r, variety::value::entry_amount, n));
  parallel_lists all(r, fields, [&](const std::string& of) { return of == year; });
  for (int n = 1; !token(packed, next_entry, n).empty(); ++n) {
    const std::string entry = token(packed, next_entry, n);
    amounts.push_back(static_cast<mlDMA>(text_to_int64(token(entry, next_part, 1).c_str())));
    all.columns[0].push_back(year);
    for (int part = 1; part <= 2; ++part) all.columns[part].push_back(token(entry, next_part, part + 1));
  }
  std::size_t n = 0;
  for (const int field : fields) put_lines(r, field, all.columns[n++]);
  occ_put_value(r, variety::value::entry_amount, 0, 0);
  int at = 0;
  for (const mlDMA amount : amounts) occ_put_value(r, variety::value::entry_amount, ++at, amount);
  return true;
}
}

// Varieties that keep stock, with what was planned of them for the year.
int FillPlanned() {
  const std::string year = labelled("YEAR").text();
  const bool is_year = year.size() == 4 && year.find_first_not_of("0123456789") == year.npos;
  if (!is_year) show_alert(alert::plain, "Enter a 4 digit year");
  if (!is_year || !may_leave_list(many().changed)) {
    labelled("YEAR").put(many().year);  // the list is still that year's
    labelled("YEAR").go();
    return stop_funcs();
  }
  text_copy_max(many().year, year.c_str(), sizeof many().year - 1);
  list_varieties(
      list,
      [](const record_buffer* r) {
        return !list_shares_item(occ_text(r, variety::text::classes, 1), "NOP,NDP");
      },
      [&year](const record_buffer* r) {
        const int at = place_of_year(r, year);
        card_lines cells;
        std::string was;
        for (const int field : plan_fields) {
          cells.push_back(at ? text_in(r, field, at) : "");
          was += cells.back() + '|';
        }
        cells.push_back(entries_in(r, year));
        cells.push_back(was + cells.back());
        return cells;
      });
  show_entries(0);
  many().changed = false;
  labelled("PLAN1").go();
  return stop_funcs();  // the year is no change
}

// The entries follow the cursor from variety to variety.
int FollowPlanned() {
  const PWS* task = current_pws();
  const int line = std::max<int>(task->curline, 1);
  const bool in_list =
      std::ranges::any_of(plans, [&](const char* label) { return labelled(label).is_current(); });
  const mlDMA variety = labelled("NUMBER").link(line);
  if (!in_list || !variety || variety == many().shown) return 0;
  keep_entries();
  show_entries(line);
  return 0;
}

int PlannedChanged() {
  if (!labelled("YEAR").is_current()) many().changed = true;
  return 0;
}

int SortLines() {
  keep_entries();
  return sort_by_heading(list, many().order) ? FollowPlanned() : 0;
}

int FilePlanned() {
  if (ck_required()) return 0;
  keep_entries();
  const std::string year = many().year;
  change_varieties(labelled("NUMBER"), [&year](record_buffer* r, int line) {
    const bool is_planned_anew = put_plan(r, year, line);
    return put_entries(r, year, line) || is_planned_anew;
  });
  return popscreen();
}

/*
 * Steps through the index keys that share a first segment, and lets the user pick from lists of
 * records. A key_run is given its starting key first; next then moves it on until the first
 * segment changes, and the other readers look at the key it stands on. The choosers share the
 * task's pick list, whose marks choose_lines still reads after the list has closed.
 */
#include "finding.h"

#include <utility>

#include "keyin/keyin.h"
#include "lines.h"
#include "records.h"

key_run::key_run(table_slot table, int number)
    : index(get::index_in(table, number)), compared(index ? key_bytes(index_of(index).segments[0]) : 0) {}

key_run::key_run(table_slot table, int number, const std::string& first) : key_run(table, number) {
  start_at(1, first);
}

key_run::key_run(table_slot table, int number, std::uint64_t first) : key_run(table, number) {
  if (index) put_key_number(text(), index, 1, first);
}

// A later segment moves only the beginning of the run: next compares the first segment alone.
void key_run::start_at(int segment, const std::string& from) {
  if (index) put_key_text(text(), index, segment, from.c_str());
}

mlDMA key_run::next() {
  if (!index) return 0;
  // The step overwrites the key, so its first segment is copied beforehand. Once a key begins
  // otherwise, the cleared index keeps the run ended.
  const std::string first(text(), compared);
  const mlDMA found = ixstep(current_database(), index, key, std::exchange(started, true));
  if (found && !first.compare(0, compared, text(), compared)) return found;
  index = nullptr;
  return 0;
}

// Writes the wanted text into a copy of the key and looks whether a byte changed, so both are
// compared in the index's own form.
bool key_run::holds(int segment, const std::string& wanted) const {
  char other[sizeof key];
  std::memcpy(other, key, sizeof key);
  put_key_text(other, index, segment, wanted.c_str());
  return !std::memcmp(other, key, sizeof key);
}

mlDMA choose_or_tell(get::row_list& list, const pick_source& from, const char* none) {
  const mlDMA chosen = list.choose(from);
  if (!list.count() && !ctrlc()) show_alert(alert::plain, none);
  return chosen;
}

mlDMA choose_sorted_or_tell(get::row_list& list, const pick_source& from, const char* none) {
  if (!from.runs[0].number) return choose_or_tell(list, from, none);  // of all, by an index that is in order
  constexpr int most_sorted = 200;  // a list of thousands opens at once, in the index's order
  // The one row beyond the limit tells a full list from a longer one: 200 rows are sorted, 201 are
  // not.
  std::vector<pick_row> rows = all_rows(from, most_sorted + 1);
  if (std::ssize(rows) > most_sorted) return choose_or_tell(list, from, none);
  std::ranges::stable_sort(rows, {}, [](const pick_row& row) { return row.cells[0]; });
  for (pick_row& row : rows) list.add(row.value, std::move(row.cells));
  const mlDMA chosen = list.choose();
  if (!list.count() && !ctrlc()) show_alert(alert::plain, none);
  return chosen;
}

// For a list whose first column takes marks: the marked rows, or the one that was chosen. Empty: nothing was
// chosen. Each mark that is set or taken away ends the list; it opens again.
static std::vector<std::uint64_t> choose_several(get::row_list& list) {
  pick_list& shown = current_pws()->pick_list;
  for (std::vector<std::uint64_t> marked;;) {
    shown.options[1] |= pick_flag::rows_may_be_marked;
    const std::uint64_t chosen = list.choose();
    // The number of marks tells why the list ended: from none to one, a mark was set and the list
    // reopens; one before and one after is a choice.
    const std::size_t before = std::exchange(marked, {}).size();
    for (const pick_row& row : shown.rows)
      if (row.marked) marked.push_back(row.value);
    if (!chosen) return {};
    if (marked.size() != before) continue;
    if (marked.empty()) marked.push_back(chosen);
    return marked;
  }
}

std::vector<offered_line> choose_lines(get::row_list& list, const std::vector<offered_line>& offered) {
  std::vector<offered_line> chosen;
  for (const std::uint64_t row : choose_several(list)) chosen.push_back(offered[row - 1]);
  const bool is_marked = std::ranges::any_of(current_pws()->pick_list.rows, &pick_row::marked);
  if (chosen.size() == 1 && !is_marked) chosen[0].line = 0;
  return chosen;
}

std::string shown_goods(const record_buffer* document, int description) {
  int line = 1;
  std::string text = text_in(document, description);
  while (text.starts_with(box_title)) text = text_in(document, description, ++line);
  return text;
}

std::string short_date(std::int64_t day) {
  char text[12];
  return day ? get::pictured("' /  / '", date_day_to_mmddyy(static_cast<std::uint16_t>(day), text)) : "";
}

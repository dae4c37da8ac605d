#include "row_list.h"

#include "dataset/dataset.h"
#include "keyin/keyin.h"

namespace get {

row_list::row_list(const char* heading, const char* kind, const std::vector<column>& columns)
    : task(current_pws()), list(task->pick_list), shown_at(clock_ms()) {
  constexpr int rows_at_once = 22;
  print_end_hook();
  std::destroy_at(&list);
  std::construct_at(&list);
  list.flags = pick_flag::filling;
  list.height = rows_at_once;
  for (const column& c : columns) {
    list.titles[list.column_count] = c.title;
    list.widths[list.column_count] = c.width;
    list.formats[list.column_count++] = c.format;
  }
  text_copy_max(list.heading, heading, sizeof list.heading - 1);
  text_copy_max(task->directory_kind, kind, sizeof task->directory_kind - 1);
  reset_ctrlc();
}

// The first rows come at once; the others in batches, so that the list's thread is left to paint.
bool row_list::is_time_to_show() const {
  constexpr std::uint32_t first_ms = 3, next_ms = 15;
  constexpr std::size_t first_rows = 100;
  if (held.empty()) return false;
  return clock_ms() - shown_at >= (open ? next_ms : first_ms) || (!open && held.size() >= first_rows);
}

mlDMA row_list::next(key_walk& walk) {
  while (!stopped()) {
    if (is_time_to_show()) show_held();
    const mlDMA at = walk.next();
    if (!at) interrupted = walk.search.started && ctrlc();
    if (!at || !listed.contains(at)) return at;
  }
  return 0;
}

void row_list::add(std::uint64_t value, std::vector<std::string> cells, const marks& further) {
  cells.resize(list.column_count);
  held.push_back({value, {further.serial, further.lot, further.location}, std::move(cells)});
  listed.insert(value);
  ++rows;
}

// An outside caller gets the rows without a window.
void row_list::show_held() {
  if (!open && !task->has(flag::directory_mode)) unhelp();
  open = true;
  for (pick_row& row : held) {
    if (task->has(flag::directory_mode)) {
      list.rows.push_back(std::move(row));
      continue;
    }
    list.row_value = row.value;
    std::copy_n(row.more_values, std::size(row.more_values), list.more_values);
    for (int n = 0; n < list.column_count; ++n) list.texts[n] = row.cells[n].c_str();
    picklist_show(&list);
  }
  std::fill(std::begin(list.texts), std::end(list.texts), nullptr);
  held.clear();
  shown_at = clock_ms();
}

std::uint64_t row_list::choose() {
  if (rows) show_held();
  list.flags |= pick_flag::complete;
  list.row_value = 0;
  if (rows && !task->has(flag::directory_mode)) picklist_choose(&list);
  return chosen();
}

std::uint64_t row_list::choose(const pick_source& from) {
  if (task->has(flag::directory_mode)) {
    list.rows = all_rows(from);
  } else {
    unhelp();
    picklist_walk(&list, from);
  }
  return chosen();
}

std::uint64_t row_list::chosen() {
  list.state = 0;
  *task->directory_kind = 0;
  global.lookup_status() &= ~lookup_bit::one_record;
  if (list.row_value) set_status(lookup_bit::one_record);
  return list.row_value;
}

}

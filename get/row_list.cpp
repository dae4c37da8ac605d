/*
 * Offers rows to the user and hands back the value of the chosen one, or 0. The list belongs to
 * the current task and a row_list only refers to it, so a new row_list discards the rows of the
 * one before. In directory mode the rows stay in the list and no window opens.
 */
#include "row_list.h"

#include "alerts/alerts.h"
#include "dataset/dataset.h"
#include "keyin/keyin.h"

namespace get {

row_list::row_list(const char* heading, const char* kind, const std::vector<column>& columns)
    : task(current_pws()), list(task->pick_list) {
  constexpr int rows_at_once = 22;
  print_end_hook();
  // The loop below counts on from column_count, so the list has to start afresh.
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

void row_list::add(std::uint64_t value, std::vector<std::string> cells, const marks& further) {
  // A short row is padded with empty cells and a long one cut, to one cell per column.
  cells.resize(list.column_count);
  list.rows.push_back({value, {further.serial, further.lot, further.location}, std::move(cells)});
}

// An outside caller gets the rows without a window.
std::uint64_t row_list::choose() {
  list.row_value = 0;
  if (count() && !task->has(flag::directory_mode)) {
    unhelp();
    picklist_choose(&list);
  }
  list.flags |= pick_flag::complete;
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

std::uint64_t row_list::choose_widening(
    pick_source from, std::string key,
    const std::function<std::vector<pick_run>(const std::string&)>& runs_for) {
  for (;; shorten(key)) {
    from.runs = runs_for(key);
    // The last key is offered even if it has no rows, so the list may still come up empty.
    if (key[0] == '*' || is_widest(key) || has_rows(from) || ctrlc()) return choose(from);
  }
}

// A list button types a star.
void row_list::tell_if_empty() const {
  const std::string_view typed = task->edit_text;
  // An empty text passes the first test too; it counts only if the last key was a star.
  const bool wants_all =
      typed.find_first_not_of('*') == typed.npos && (!typed.empty() || task->last_key == '*');
  if (wants_all && !count() && !ctrlc() && !task->has(flag::directory_mode) && !task->has(flag::driven))
    show_alert(alert::refusal, "There is nothing to choose from yet.");
}

std::uint64_t row_list::chosen() {
  list.state = 0;
  *task->directory_kind = 0;
  // Cleared first, or the bit of an earlier look-up would outlast a choice of nothing.
  global.lookup_status() &= ~lookup_bit::one_record;
  if (list.row_value) set_status(lookup_bit::one_record);
  return list.row_value;
}

}

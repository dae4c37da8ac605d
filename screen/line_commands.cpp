// Lines that the user deletes, inserts, joins and copies: in all columns of a list at once.
#include <utility>
#include "interpreter.h"
#include "screen.h"
#include "slotio/slotio.h"

namespace {

template <class Each>
void each_column(const PWS* task, const Each& each) {
  for (int n = first_column(task, task->curprompt); n < behind_list(task, task->curprompt); ++n)
    if (!is_scroll_bar(*task->entry(n))) each(n);
}

std::string text_of(int column, int line) {
  const char* text = occ_text(0, column, line);
  return {text, std::strcspn(text, "\xFF")};
}

// Texts and values stand in columns of their own, of different lengths.
void insert_line(int column, int line, const char* text, std::uint64_t value) {
  if (line <= occ_count(0, column))
    occ_insert(0, column, line, text);
  else
    occ_put_text2(0, column, line, text);
  if (line <= occ_count_values(0, column))
    occ_insert_value(0, column, line, value);
  else if (value)
    occ_put_value(0, column, line, value);
}

// Behind the last line the cursor goes up. Not to an empty one among the others: the same key once more would
// take the line above.
void delete_line(PWS* task) {
  const int line = task->curline;
  each_column(task, [line](int n) {
    if (line <= occ_count(0, n)) occ_delete(0, n, line);
    if (line <= occ_count_values(0, n)) occ_delete_value(0, n, line);
  });
  if (line > 1 && line > filled_lines(task, task->curprompt)) --task->curline;
  task->raise(flag::jump);
}

void join_with_next(PWS* task) {
  const int n = task->curprompt, line = task->curline;
  if (task->entry(n)->group_head) return;
  const std::string first = text_of(n, line), whole = first + text_of(n, line + 1);
  task->caret_column = static_cast<std::uint16_t>(first.size() + 1);
  task->raise(flag::text_replaced);
  if (line >= occ_count(0, n) || whole.size() > 2048) return;
  occ_put_text2(0, n, line, whole.c_str());
  occ_delete(0, n, line + 1);
  if (line < occ_count_values(0, n)) occ_delete_value(0, n, line + 1);
}

// A text of several lines parts at the caret.
void split_line(PWS* task) {
  const int n = task->curprompt, line = task->curline;
  const std::string text = text_of(n, line);
  const std::size_t at = std::min<std::size_t>(std::max<int>(task->caret_column, 1) - 1, text.size());
  insert_line(n, at ? line + 1 : line, at ? text.substr(at).c_str() : "", 0);
  if (!at) return;
  occ_put_text2(0, n, line, text.substr(0, at).c_str());
  task->raise(flag::text_replaced);
}

void copy_line(int column, int line) {
  insert_line(column, line + 1, text_of(column, line).c_str(), occ_value(0, column, line));
}

bool has_room(const PWS* task) {
  const int limit = task->entry(first_column(task, task->curprompt))->line_limit;
  return limit <= 0 || filled_lines(task, task->curprompt) < limit;
}

}

bool change_lines(PWS* task, int event) {
  if (!task->entry(task->curprompt)) return false;
  const prompt_entry& p = *task->entry(task->curprompt);
  // A field of one line has no place for a second.
  if (!task->work_record || (!is_list(p) && event != field_event::delete_line)) return false;
  const bool adds =
      event == field_event::insert_line || event == field_event::copy_line || event == field_event::copy_text;
  if (adds && !has_room(task)) return true;
  switch (event) {
    case field_event::delete_line: delete_line(task); break;
    case field_event::insert_line:
      if (p.group_head)
        each_column(task, [&](int n) { insert_line(n, task->curline, "", 0); });
      else
        split_line(task);
      task->raise(flag::jump);
      break;
    case field_event::join_lines: join_with_next(task); break;
    case field_event::copy_line:
      each_column(task, [&](int n) { copy_line(n, task->curline); });
      task->raise(flag::jump);
      break;
    case field_event::copy_text:
      copy_line(task->curprompt, task->curline);
      task->raise(flag::jump);
      break;
    default: return false;
  }
  task->same_group = 0;
  each_column(task, [&](int n) { mark_repaint(task, n); });
  if (is_list(p)) task->raise(flag::enter_again);
  return true;
}

// What is selected: from one place to another of the same prompt, over the lines of a list.
#include <utility>

#include "corekit/corekit.h"
#include "field.h"
#include "prompt_entry.h"
#include "screen/screen.h"
#include "slotio/items.h"
#include "slotio/slotio.h"
#include "textops/textops.h"

int line_of(const PWS* task, const inp_vals& in) {
  const int line =
      in.rows > 1 && in.row > 0 ? std::max<int>(task->window_start, 1) + in.row - 1 : task->curline;
  return std::max(line, 1);
}

bool has_cells(const PWS* task) {
  const prompt_entry* entry = task->entry(task->curprompt);
  return entry && entry->group_head &&
         entry->flags & (field_flag::numeric | field_flag::date | field_flag::select_on_entry);
}

bool selected_range(const PWS* task, text_range* range) {
  if (!task->sel_start || !task->sel_end || task->dragprompt != task->curprompt) return false;
  *range = {task->sel_first_line, task->sel_last_line, task->sel_start - 1, task->sel_end - 1};
  if (range->first_line > range->last_line ||
      (range->first_line == range->last_line && range->from > range->to)) {
    std::swap(range->first_line, range->last_line);
    std::swap(range->from, range->to);
  }
  if (range->first_line != range->last_line && has_cells(task)) {
    range->from = 0;
    range->to = longest_text;
  }
  return range->first_line != range->last_line || range->from != range->to;
}

bool all_selected(const editing& e) {
  text_range range;
  return selected_range(e.task, &range) && !range.from && range.to >= e.length();
}

void select_text(editing& e, int from, int to) {
  PWS* const task = e.task;
  task->dragprompt = task->curprompt;
  task->sel_first_line = task->sel_last_line = static_cast<std::uint16_t>(line_of(task, e.in));
  task->sel_start = static_cast<std::uint16_t>(from + 1);
  task->sel_end = static_cast<std::uint16_t>(to + 1);
}

void extend_selection(editing& e) {
  PWS* const task = e.task;
  if (!task->sel_start || task->dragprompt != task->curprompt) return;
  task->sel_end = e.in.caret;
  task->sel_last_line = static_cast<std::uint16_t>(line_of(task, e.in));
}

void drop_selection(PWS* task) {
  task->sel_start = task->sel_end = task->sel_first_line = task->sel_last_line = 0;
  task->dragprompt = 0;
  task->dragging = 0;
}

std::string text_of_line(const editing& e, int line) {
  if (line == line_of(e.task, e.in)) return e.in.text;
  const char* text = occ_text(0, e.task->curprompt, line);
  return std::string(text, std::strcspn(text, "\xFF"));
}

// What is selected of a line: from, to.
static std::pair<std::size_t, std::size_t> part_of_line(const text_range& range, int line,
                                                        std::size_t length) {
  const std::size_t from = line == range.first_line ? std::min<std::size_t>(range.from, length) : 0;
  const std::size_t to = line == range.last_line ? std::min<std::size_t>(range.to, length) : length;
  return {from, std::max(from, to)};
}

// A number goes with its point: elsewhere nobody knows how many of its digits are decimals.
static std::string with_point(const editing& e, const std::string& whole, std::size_t from, std::size_t to) {
  const std::size_t decimals = decimals_of(e.in, e.picture);
  const std::size_t sign = has_sign(whole.c_str()), digits = std::min(whole.size() - sign, decimals);
  const std::size_t point = whole.size() - digits;
  std::string part = whole.substr(from, to - from);
  if (from <= point && to > point) part.insert(point - from, '.' + std::string(decimals - digits, '0'));
  return part;
}

// Of a date, a time or a telephone number the picture has the strokes.
static std::string with_strokes(const editing& e, std::string whole) {
  inp_vals in = e.in;
  in.text = whole.data();
  shown_field shown;
  lay_out(in, e.picture, &shown);
  return shown.text;
}

// What a letter or a spreadsheet takes for the same date or amount.
static std::string as_shown(const editing& e, const std::string& whole, std::size_t from, std::size_t to) {
  if (is_number(e.in, e.picture)) return with_point(e, whole, from, to);
  const bool is_complete = e.picture.right_aligned || static_cast<int>(whole.size()) == e.picture.capacity;
  if (e.picture.free_text || whole.empty() || from || to < whole.size() || !is_complete)
    return whole.substr(from, to - from);
  return with_strokes(e, whole);
}

std::string text_to_copy(const editing& e) {
  text_range range;
  std::string text;
  if (!selected_range(e.task, &range)) return as_shown(e, e.in.text, 0, e.length()) + "\r\n";
  for (int line = range.first_line; line <= range.last_line; ++line) {
    const std::string whole = text_of_line(e, line);
    const auto [from, to] = part_of_line(range, line, whole.size());
    text += as_shown(e, whole, from, to);
    if (line != range.last_line || (to > from && to == whole.size())) text += "\r\n";
  }
  return text;
}

bool has_lines(const editing& e) {
  const std::uint32_t flags = e.in.field_flags;
  return flags & field_flag::column && !(flags & field_flag::no_changes) &&
         e.in.field_flags2 & field_flag2::lines;
}

int most_lines(const editing& e) {
  const prompt_entry* entry = e.task->entry(e.task->curprompt);
  return entry && entry->line_limit > 0 ? entry->line_limit : INT16_MAX;
}

// The values beside the texts move with them.
void open_line_below(editing& e, int line, const char* text) {
  const int field = e.task->curprompt;
  const std::string above = text_of_line(e, line);
  if (occ_count_values(0, field) > line) occ_insert_value_after(0, field, line, 0);
  occ_put_text2(0, field, line,
                above.empty() ? " " : above.c_str());  // an empty text past the end isn't stored
  occ_insert_after(0, field, line, text);
  occ_put_text2(0, field, line, above.c_str());
}

// Lines of a text -------------------------------------------------------------------------------------------

bool selects_lines_of_text(const editing& e, text_range* range) {
  return has_lines(e) && selected_range(e.task, range) && range->first_line != range->last_line;
}

void show_all_lines(const editing& e) {
  prompt(prompt_op::data | prompt_op::current_look, e.task->curprompt);
}

// The screen goes to another line, and keeps what is stored there.
int go_to_place(editing& e, text_place to) {
  PWS* const task = e.task;
  const int current = line_of(task, e.in);
  text_copy_max(e.in.text, text_in(0, task->curprompt, to.line).c_str(), longest_text);
  e.put_caret(to.caret);
  drop_selection(task);
  task->raise(flag::changed);
  show_all_lines(e);
  if (to.line == current) return field_event::changed;
  task->curline = static_cast<std::int16_t>(to.line);
  task->caret_column = e.in.caret;
  for (const task_flag f : {flag::jump, flag::text_replaced, flag::skip_store}) task->raise(f);
  return to.line < current ? field_event::up : field_event::down;
}

// What is left of the first line and of the last one becomes a single line, if there is room.
int erase_lines_of_text(editing& e, const text_range& range) {
  const int field = e.task->curprompt;
  const std::string first = text_of_line(e, range.first_line).substr(0, range.from),
                    last = text_of_line(e, range.last_line);
  const std::string whole = first + last.substr(std::min<std::size_t>(range.to, last.size()));
  if (whole.size() > longest_text) return outcome::full;
  occ_put_text2(0, field, range.first_line, whole.c_str());
  for (int line = range.last_line; line > range.first_line; --line) {
    occ_delete(0, field, line);
    if (occ_count_values(0, field) >= line) occ_delete_value(0, field, line);
  }
  return go_to_place(e, {range.first_line, static_cast<int>(first.size())});
}

// Lines that lose their whole text stay, empty: the other columns of the list have theirs.
void line_draft::erase(const text_range& range) {
  for (int line = range.first_line; line <= range.last_line; ++line)
    change(line, [&](editing& changed) {
      const auto [from, to] = part_of_line(range, line, changed.length());
      erase_range(changed, static_cast<int>(from), static_cast<int>(to));
      return true;
    });
}

bool delete_selection(editing& e) {
  text_range range;
  if (!selected_range(e.task, &range)) return false;
  line_draft draft(e);
  draft.erase(range);
  draft.make();
  return true;
}

// With the button held the caret goes with the mouse, and the selection from where it was pressed.
void follow_drag(PWS* task, inp_vals& in) {
  if (!task->buttondown || !task->drag_flag || task->dragprompt != task->curprompt || in.measuring ||
      !in.text || !task->has(flag::mouse_paint) || line_of(task, in) != task->curline || !task->keyin_block)
    return;
  editing e{task, in, *task->keyin_block, {}};
  read_picture(in, &e.picture);
  if (const int pressed_at = std::exchange(e.block.pressed_at, 0))
    select_text(e, pressed_at - 1, pressed_at - 1);
  place_caret_near(e, task->mousex);
  extend_selection(e);
  task->input.caret = task->caret_column = in.caret;
}

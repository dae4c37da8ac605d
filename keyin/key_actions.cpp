// What each key does in a field: a table, and the functions that it names.
#include "corekit/corekit.h"
#include "field.h"
#include "key_source.h"
#include "keyin.h"
#include "markup.h"
#include "platform/windows.h"
#include "screen/screen.h"
#include "slotio/items.h"
#include "slotio/slotio.h"
#include "textops/textops.h"

namespace {

// Moving the caret -----------------------------------------------------------------------------------------

int moved(editing& e) {
  extend_selection(e);
  if (e.task->report_moves) {
    e.task->caret_moved = true;
    e.task->caret_column = e.in.caret;
  }
  return field_event::caret_moved;
}

void drop_without_shift(const editing& e) {
  if (!(e.task->last_key_shift & shift_state::shift)) drop_selection(e.task);
}

// Between the whole part and the decimals of a number the caret stands twice: before and behind the point.
bool at_point(const editing& e) {
  const int decimals = e.picture.decimals;
  return decimals && is_number(e.in, e.picture) && e.caret() == e.length() - decimals;
}

// One character on. Commands and hidden parts take no room, and the caret never stands within them.
int place_behind(const editing& e, int at) {
  const int letter = letter_at(e, at);
  return letter < e.length() ? letter_at(e, letter + 1) : letter;
}

}

int place_before(const editing& e, int at) {
  if (!std::strpbrk(e.in.text, "{[")) return std::max(at - 1, 0);
  int before = 0;  // markup can only be read from the left
  for (int next = 0; next < at; next = place_behind(e, before)) before = next;
  return before;
}

namespace {

int left(editing& e) {
  drop_without_shift(e);
  if (at_point(e) && e.behind_point) {
    e.behind_point = false;
    return moved(e);
  }
  if (!e.caret()) return e.task->sel_start ? outcome::done : field_event::previous;
  e.put_caret(place_before(e, e.caret()));
  e.behind_point = false;
  if (at_point(e)) e.behind_point = true;
  return moved(e);
}

int right(editing& e) {
  drop_without_shift(e);
  if (at_point(e) && !e.behind_point) {
    e.behind_point = true;
    return moved(e);
  }
  if (e.caret() >= e.length()) return e.task->sel_start ? outcome::done : field_event::next;
  e.put_caret(place_behind(e, e.caret()));
  e.behind_point = false;
  return moved(e);
}

int home(editing& e) {
  if (e.task->home_is_top) return field_event::top;
  drop_without_shift(e);
  e.put_caret(0);
  e.behind_point = false;
  return moved(e);
}

int end(editing& e) {
  if (e.task->home_is_top) return field_event::bottom;
  drop_without_shift(e);
  e.put_caret(e.length());
  return moved(e);
}

bool between_words(char c) { return std::strchr(" ,.:;", c); }  // also at the end

bool is_in_word(const editing& e, int at) { return !between_words(e.in.text[letter_at(e, at)]); }

int word_left(editing& e) {
  if (e.block.calculating || !e.caret()) return left(e);
  drop_without_shift(e);
  int start = 0;
  for (int at = 0, before = false; at < e.caret(); at = place_behind(e, at)) {
    const bool in_word = is_in_word(e, at);
    if (in_word && !before) start = at;
    before = in_word;
  }
  e.put_caret(start);
  return moved(e);
}

int word_right(editing& e) {
  if (e.block.calculating || e.caret() >= e.length()) return right(e);
  drop_without_shift(e);
  int at = e.caret();
  while (is_in_word(e, at)) at = place_behind(e, at);
  while (at < e.length() && !is_in_word(e, at)) at = place_behind(e, at);
  e.put_caret(at);
  return moved(e);
}

int go_below(const editing& e, int event) {
  e.task->goto_prompt = e.task->curprompt;
  e.task->goto_line = static_cast<std::uint16_t>(line_of(e.task, e.in) + 1);
  return event;
}

// An empty line leads out of a list, but not out of the middle of a text.
int down(editing& e) {
  const bool among_text = has_lines(e) && line_of(e.task, e.in) < occ_count(0, e.task->curprompt);
  return among_text ? go_below(e, field_event::down) : +field_event::down;
}

int last_line(const editing& e) { return std::max(occ_count(0, e.task->curprompt), 1); }

// The screen then moves on to the line.
void extend_over_lines(editing& e, int lines) {
  PWS* const task = e.task;
  if (!task->sel_start) select_text(e, e.caret(), e.caret());
  task->sel_last_line = static_cast<std::uint16_t>(std::clamp(task->sel_last_line + lines, 1, last_line(e)));
  task->sel_end = e.in.caret;
}

// A selection doesn't lead out of its list.
int select_up(editing& e) {
  if (e.in.rows > 1 && line_of(e.task, e.in) == 1) return outcome::done;
  extend_over_lines(e, -1);
  return field_event::up;
}

int select_down(editing& e) {
  if (e.in.rows > 1 && line_of(e.task, e.in) >= last_line(e)) return outcome::done;
  extend_over_lines(e, 1);
  return down(e);
}

int page(editing& e, int direction) {
  if (e.task->has(flag::page_keys))
    return direction < 0 ? field_event::previous_page : field_event::next_page;
  extend_over_lines(e, direction * std::max<int>(e.in.rows, 1));
  return direction < 0 ? field_event::page_up : field_event::page_down;
}

int select_page_up(editing& e) { return page(e, -1); }
int select_page_down(editing& e) { return page(e, 1); }

// Lines of a text that goes over a list --------------------------------------------------------------------

// Who has come from another field and goes on at once, as with Enter through a filed order, changes nothing.
bool only_passes(const editing& e) {
  return e.first_key && !e.block.clicked_here && e.task->last_prompt != e.task->curprompt;
}

int enter(editing& e) {
  if (has_lines(e) && only_passes(e)) return field_event::next;
  PWS* const task = e.task;
  const int line = line_of(task, e.in), lines = std::max(occ_count(0, task->curprompt), line);
  const bool behind_text = !*e.in.text && line == lines;
  if (!has_lines(e) || behind_text || lines >= most_lines(e)) return field_event::enter;
  const std::string rest = e.in.text + e.caret();
  e.in.text[e.caret()] = 0;
  open_line_below(e, line, rest.c_str());
  task->raise(flag::changed);
  show_all_lines(e);
  return go_below(e, field_event::enter);
}

// The next line goes on behind `line`.
int join(editing& e, int line) {
  const int end = static_cast<int>(text_of_line(e, line).size());
  return erase_lines_of_text(e, {.first_line = line, .last_line = line + 1, .from = end, .to = 0});
}

int delete_left(editing& e) {
  text_range range;
  if (selects_lines_of_text(e, &range)) return erase_lines_of_text(e, range);
  const int line = line_of(e.task, e.in);
  if (has_lines(e) && !e.caret() && line > 1 && !selected_range(e.task, &range)) return join(e, line - 1);
  return erase(e, true);
}

int delete_right(editing& e) {
  text_range range;
  if (selects_lines_of_text(e, &range)) return erase_lines_of_text(e, range);
  const int line = line_of(e.task, e.in);
  if (has_lines(e) && e.caret() == e.length() && !selected_range(e.task, &range) &&
      line < occ_count(0, e.task->curprompt))
    return join(e, line);
  if (is_number(e.in, e.picture)) e.task->overwrite = false;  // what is typed next belongs in the gap
  return erase(e, false);
}

int delete_to_end(editing& e) {
  if (e.block.calculating) return delete_right(e);
  if (!e.in.text[e.caret()]) return outcome::refused;
  drop_selection(e.task);
  erase_range(e, e.caret(), e.length());
  return field_event::changed;
}

// What was typed goes first, and what stood there comes back, on all lines of a paste; the whole line only
// when nothing was typed. Of a text that goes over lines none goes: who has just joined two of them wants
// both back.
int take_back(editing& e) {
  PWS* const task = e.task;
  const bool typed = &e.in == &task->input && task->has(flag::changed);
  if (!typed && !e.block.before_refused.any && knows_former_lines(e)) return take_lines_back(e);
  if (!typed && !e.block.before_refused.any)
    return has_lines(e) && *e.in.text ? +outcome::refused : +field_event::delete_line;
  const std::string before = typed ? text_before(task) : e.block.before_refused.text;
  if (!typed) e.block.before_refused.any = false;
  text_copy_max(e.in.text, before.c_str(), longest_text);
  e.put_caret(e.length());
  e.behind_point = e.typed_point = false;
  e.block.forget_refused();
  *e.block.closed_parts = 0;
  select_text(e, 0, e.length());
  // What was refused stands in the record, and nothing is known there any more of what is back now.
  const bool was_refused = text_in(0, task->curprompt, line_of(task, e.in)) != before;
  task->set(flag::changed, was_refused);
  return field_event::caret_moved;
}

// Clipboard and modes --------------------------------------------------------------------------------------

int cut(editing& e) {
  if (copy(e) == outcome::refused) return outcome::refused;
  if (e.in.field_flags & field_flag::no_changes) return outcome::done;
  text_range range;
  if (selects_lines_of_text(e, &range)) return erase_lines_of_text(e, range);
  return delete_selection(e) ? field_event::changed : outcome::done;
}

// The key comes once more when the cursor is where the lines were.
int replace_lines_of_text(editing& e, const text_range& range, int key) {
  const int event = erase_lines_of_text(e, range);
  if (event != outcome::full) put_auto_spec_key(e.task, key);
  return event;
}

// Put off, it goes to the field that has the cursor when this one has been left.
int insert_clipboard(editing& e) {
  if (e.task->defer_paste.exchange(false)) {
    put_auto_spec_key(e.task, 'V' - '@');
    return field_event::esc;
  }
  text_range range;
  if (selects_lines_of_text(e, &range)) return replace_lines_of_text(e, range, 'V' - '@');
  text_place behind;
  const int result = paste(e, clipboard_mode::insert, &behind);
  return result == field_event::changed && behind.line ? go_to_place(e, behind) : result;
}

int change_mode(editing& e) {
  e.task->overwrite = !e.task->overwrite;
  beep(1);
  drop_selection(e.task);
  return field_event::caret_moved;
}

int select_all(editing& e) {
  select_text(e, 0, e.length());
  e.put_caret(e.length());
  return moved(e);
}

int find(editing& e) {
  e.in.exit_key = 'F' - '@';
  return field_event::find;
}

int report_moves(editing& e) {
  e.task->report_moves = !e.task->report_moves;
  return outcome::done;
}

// Buttons and pages ----------------------------------------------------------------------------------------

int page_key(editing& e, int event) {
  if (e.task->lbxprompt) return field_event::esc;
  e.task->raise(flag::page_keys);
  return event;
}
int alt_left(editing& e) { return page_key(e, field_event::alt_left); }
int alt_right(editing& e) { return page_key(e, field_event::alt_right); }
int alt_up(editing& e) { return page_key(e, field_event::alt_up); }
int alt_down(editing& e) { return page_key(e, field_event::alt_down); }

int next_page(editing& e) {
  e.task->raise(flag::page_keys);
  return field_event::next_page;
}
int previous_page(editing& e) {
  e.task->raise(flag::page_keys);
  return field_event::previous_page;
}

int open_list(editing& e) {
  PWS* const task = e.task;
  if (!(e.in.field_flags & field_flag::list_button)) return alt_down(e);
  task->lbxprompt = task->curprompt;
  task->lbxline = static_cast<std::uint16_t>(task->curline);
  paint_lbx_button(1, task->curprompt, task->curline);
  return field_event::open_list;
}

// The table ------------------------------------------------------------------------------------------------

struct key_action {
  std::uint16_t key;
  int event;  // when there is no function
  int (*act)(editing&);
  bool changes = false;  // not in a field that is only looked at
};

constexpr std::uint16_t ctrl(char letter) { return static_cast<std::uint16_t>(letter - '@'); }

constexpr key_action key_actions[] = {
    {key::left, 0, left},
    {key::right, 0, right},
    {key::up, field_event::up, nullptr},
    {key::down, 0, down},
    {key::home, 0, home},
    {key::end, 0, end},
    {key::page_up, field_event::page_up, nullptr},
    {key::page_down, field_event::page_down, nullptr},
    {key::del, 0, delete_right, true},
    {key::shift_up, 0, select_up},
    {key::shift_down, 0, select_down},
    {key::shift_tab, field_event::previous, nullptr},
    {key::shift_page_up, 0, select_page_up},
    {key::shift_page_down, 0, select_page_down},
    {key::shift_backspace, 0, delete_left, true},
    {key::ctrl_left, 0, word_left},
    {key::ctrl_right, 0, word_right},
    {key::ctrl_down, 0, open_list},
    {key::ctrl_tab, 0, next_page},
    {key::ctrl_home, field_event::top, nullptr},
    {key::ctrl_end, field_event::bottom, nullptr},
    {key::ctrl_page_up, 0, previous_page},
    {key::ctrl_page_down, 0, next_page},
    {key::ctrl_insert, 0, report_moves},
    {key::ctrl_del, field_event::delete_line, nullptr, true},
    {key::alt_left, 0, alt_left},
    {key::alt_right, 0, alt_right},
    {key::alt_up, 0, alt_up},
    {key::alt_down, 0, alt_down},
    {key::redisplay, field_event::caret_moved, nullptr},
    {key::refresh, field_event::refresh, nullptr},
    {ctrl('A'), 0, select_all},
    {ctrl('B'), field_event::insert_line, nullptr, true},
    {ctrl('C'), 0, copy},
    {ctrl('D'), 0, delete_right, true},
    {ctrl('F'), 0, find},
    {ctrl('G'), field_event::copy_line, nullptr, true},
    {key::backspace, 0, delete_left, true},
    {key::tab, field_event::next, nullptr},
    {key::enter, 0, enter},
    {ctrl('O'), field_event::join_lines, nullptr, true},
    {ctrl('Q'), 0, change_mode},
    {ctrl('R'), field_event::copy_text, nullptr, true},
    {ctrl('V'), 0, insert_clipboard, true},
    {ctrl('X'), 0, cut},
    {ctrl('Y'), 0, delete_to_end, true},
    {ctrl('Z'), 0, take_back, true},
    {key::esc, field_event::esc, nullptr},
};

// A field's own pairs of characters: what is typed, and what it counts as.
int paired(const char* pairs, int key) {
  if (!pairs || key > 0xFF) return key;
  for (; *pairs && *pairs < 0x80 && pairs[1]; pairs += 2)
    if (*pairs == key) return pairs[1];
  return key;
}

}

int act_on_key(editing& e, int key) {
  inp_vals& in = e.in;
  PWS* const task = e.task;
  task->list_scroll = false;
  key = paired(in.key_pairs, key);
  const bool locked = in.field_flags & field_flag::no_changes;
  if (key < 0x100 && in.exit_chars && key && std::strchr(in.exit_chars, key)) {
    if (key == '*' && (e.first_key || all_selected(e))) {
      task->star_exit = true;
      if (!locked) {
        in.text[0] = 0;
        e.put_caret(0);
        task->raise(flag::changed);
      }
    }
    drop_selection(task);
    in.exit_key = static_cast<std::int16_t>(key);
    return field_event::exit_char;
  }
  if (key == key::f1) return field_event::help;
  if (key > key::f1 && key < key::shift_left) {
    in.exit_key = static_cast<std::int16_t>(key);
    return field_event::special_key;
  }
  for (const key_action& a : key_actions)
    if (a.key == key) return a.changes && locked ? outcome::refused : a.act ? a.act(e) : a.event;
  if (locked || key > 0xFF) return outcome::refused;
  text_range range;
  if (key >= ' ' && selects_lines_of_text(e, &range)) return replace_lines_of_text(e, range, key);
  return type_character(e, static_cast<char>(key));
}

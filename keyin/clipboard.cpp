// Texts between fields and other programs, line by line over a list.
//
// What is pasted arrives whole or not at all: with a digit left out it would be another figure.
#include "alerts/texts.h"
#include "field.h"
#include "keyin.h"
#include "platform/windows.h"
#include "screen/screen.h"
#include "slotio/slotio.h"
#include "textops/textops.h"

// Requests to the main thread: no drawing lock is held meanwhile.
static std::string text_on_clipboard(PWS* task) {
  dc_yield rest(task->dc_lock);
  return clipboard_text();
}

static std::vector<std::string> lines_of(const std::string& text) {
  std::vector<std::string> lines(1);
  for (const char c : text) {
    if (c == '\n')
      lines.emplace_back();
    else if ((c >= ' ' || c == '\t') && c != 0x7F && c < 0xFD)
      lines.back() += c;
  }
  if (lines.size() > 1 && lines.back().empty()) lines.pop_back();
  return lines;
}

// One line that was taken out of a text stays a line where it is pasted. The clipboard can't tell it from a
// name that was copied from a field, so it is known by its hash. 0: something else was copied last.
static std::atomic<std::uint32_t> line_copied;

static std::uint32_t line_alone_in(const std::vector<std::string>& lines) {
  return lines.size() == 1 ? text_hash(lines[0].c_str()) : 0;
}

// Hidden texts stay where they are.
int copy(editing& e) {
  if (e.in.field_flags & field_flag::hidden_text || is_guarded(e.task, e.in)) return outcome::refused;
  const std::string text = text_to_copy(e);
  text_range range;
  line_copied = selects_lines_of_text(e, &range) ? line_alone_in(lines_of(text)) : 0;
  dc_yield rest(e.task->dc_lock);
  put_clipboard(text.c_str());
  return outcome::done;
}

// Pieces ---------------------------------------------------------------------------------------------------

// A number, a quantity or a date takes the place of the field's, wherever the caret stands.
static bool takes_whole(const editing& e) {
  return e.in.field_flags & field_flag::date || is_number(e.in, e.picture) || takes_figure(e);
}

// "1/5" gets its year when the field is left, as if it was typed.
static bool read_day(const editing& e, const std::string& piece, std::string* text) {
  const bool has_year = std::ranges::count(piece, '/') != 1;
  const char* const leap_year = "/2028";
  if (!read_written_date(piece + (has_year ? "" : leap_year), e.picture.capacity, text)) return false;
  if (!has_year) text->resize(4);
  return true;
}

static bool put_whole(editing& e, const std::string& piece) {
  std::string text;
  if (!(e.in.field_flags & field_flag::date ? read_day(e, piece, &text)
                                            : read_written_number(e, piece, &text)))
    return false;
  std::strcpy(e.in.text, text.c_str());
  e.put_caret(e.length());
  e.behind_point = false;
  return true;
}

// "4:30 PM" and "16:30:00", as spreadsheets show a time, are typed as 4:30P and 16:30.
static std::string time_to_type(std::string piece) {
  std::erase_if(piece, [](char c) { return std::strchr(" \t\xA0", c); });
  for (const char* half : {"AM", "PM"})
    if (in_capitals(piece).ends_with(half)) piece.pop_back();
  const std::size_t seconds = piece.find(":00", piece.find(':') + 1);
  return seconds == std::string::npos ? piece : piece.erase(seconds, 3);
}

static bool takes_anything(const editing& e) {
  return e.picture.free_text && !e.picture.length && !(e.in.allowed_chars && *e.in.allowed_chars) &&
         !(e.in.field_flags & (field_flag::answer | field_flag::upper_case)) &&
         !(e.in.field_flags2 & field_flag2::time);
}

// What goes into a picture goes there as if it were typed.
static bool put_piece(editing& e, std::string piece) {
  if (takes_whole(e)) return put_whole(e, piece);
  if (e.in.field_flags2 & field_flag2::time) piece = time_to_type(piece);
  if (takes_anything(e)) {
    std::string text = e.in.text;
    if (text.size() + piece.size() > longest_text) return false;
    std::strcpy(e.in.text, text.insert(e.caret(), piece).c_str());
    e.put_caret(e.caret() + static_cast<int>(piece.size()));
    return true;
  }
  return std::all_of(piece.begin(), piece.end(), [&](char c) {
    if (c == '\t') c = ' ';
    const int result = is_stroke(e, c) ? outcome::done : type_at_caret(e, c);
    return result != outcome::refused && result != outcome::full;
  });
}

// Lines ----------------------------------------------------------------------------------------------------

// Which of several lines it was can't be seen.
static void tell_refused_line(const editing& e, int line, const std::string& text) {
  tell(e.task, "?Nothing was pasted: \"" + without_markup(text) + "\", line " + std::to_string(line) +
                   " of it, can't stand here");
}

// From `first` down, each from the same column on. Only the last one may keep what stood there.
static bool put_over(line_draft& draft, const std::vector<std::string>& lines, int first, int column,
                     bool keep_rest) {
  const int count = static_cast<int>(lines.size());
  if (count > 1 && first + count - 1 > most_lines(draft.e)) {
    tell(draft.e.task, "?Nothing was pasted: there is room for " +
                           std::to_string(most_lines(draft.e) - first + 1) + " more lines");
    return false;
  }
  for (int n = 0; n < count; ++n) {
    const bool put = draft.change(first + n, [&](editing& line) {
      line.put_caret(std::min(column, line.length()));
      if (!keep_rest || n + 1 < count) line.in.text[line.caret()] = 0;
      return put_piece(line, lines[n]);
    });
    if (!put && count > 1) tell_refused_line(draft.e, n + 1, lines[n]);
    if (!put) return false;
  }
  draft.make();
  return true;
}

// In a text that goes over a list they are new lines, and what stood behind the caret goes on behind the
// last.
static bool put_between(line_draft& draft, std::vector<std::string> lines, bool keep_rest,
                        text_place* behind) {
  editing& e = draft.e;
  const int first = line_of(e.task, e.in), count = static_cast<int>(lines.size());
  if (std::max(occ_count(0, e.task->curprompt), first) + count - 1 > most_lines(e)) return false;
  int rest = 0;
  const bool put = draft.change(first, [&](editing& line) {
    if (keep_rest) rest = line.length() - line.caret();
    if (keep_rest) lines.back() += line.in.text + line.caret();
    line.in.text[line.caret()] = 0;
    return put_piece(line, lines[0]);
  });
  if (!put) return false;
  for (int n = 1; n < count; ++n) {
    line_draft trial(e);
    if (!trial.change(first + 1, [&](editing& line) {
          *line.in.text = 0;
          return put_piece(line, lines[n]);
        }))
      return false;
    lines[n] = trial.lines[first + 1];
  }
  draft.make();
  for (int n = 1; n < count; ++n) open_line_below(e, first + n - 1, lines[n].c_str());
  if (behind) *behind = {first + count - 1, static_cast<int>(lines.back().size()) - rest};
  did_it_change();
  return true;
}

static void join_all(std::vector<std::string>* lines) {
  while (lines->size() > 1 && lines->back().empty()) lines->pop_back();
  for (std::size_t n = 1; n < lines->size(); ++n) (*lines)[0] += ' ' + (*lines)[n];
  lines->resize(1);
}

// False: there are several cells of a spreadsheet beside one another. As one text they would be found by the
// first word: the quantity behind an item would be lost.
static bool take_cells(std::vector<std::string>* lines) {
  if (lines->size() == 1 && lines->front().find('\t') == std::string::npos) return true;  // perhaps a word
  for (std::string& line : *lines) {
    line.erase(line.find_last_not_of(" \t") + 1);
    line.erase(0, line.find_first_not_of(" \t"));
  }
  return std::ranges::none_of(*lines, [](const std::string& line) { return line.find('\t') != line.npos; });
}

int paste(editing& e, int mode, text_place* behind) {
  const std::string text = text_on_clipboard(e.task);
  if (text.empty()) return outcome::done;
  std::vector<std::string> lines = lines_of(text);
  if (has_cells(e.task) && !take_cells(&lines)) {
    tell(e.task, "?Nothing was pasted: copy one column at a time");
    return outcome::refused;
  }
  if (e.in.rows < 2 && !(e.in.field_flags & field_flag::column)) join_all(&lines);
  const int current = line_of(e.task, e.in);
  line_draft draft(e);
  text_range range{current, current, e.caret(), e.caret()};
  if (selected_range(e.task, &range))
    draft.erase(range);
  else
    range = {current, current, e.caret(), e.caret()};

  bool keep_rest = mode != clipboard_mode::replace_rest, put;
  const bool are_lines = lines.size() > 1 || (line_copied && line_alone_in(lines) == line_copied);
  if (has_lines(e) && are_lines && text.ends_with('\n')) {
    const std::string kept = draft.lines.contains(current) ? draft.lines[current] : e.in.text;
    const bool has_rest = keep_rest && draft.caret < static_cast<int>(kept.size());
    if (has_rest) lines.emplace_back();  // whole lines stay apart from it
  }
  if (has_lines(e) && lines.size() > 1) {
    put = put_between(draft, lines, keep_rest, behind);
  } else {
    const bool all_of_line = !range.from && range.to >= e.length() && range.first_line == range.last_line;
    const bool whole = all_of_line || (lines.size() > 1 && has_cells(e.task));
    put = put_over(draft, lines, range.first_line, whole ? 0 : range.from, keep_rest && !whole);
  }
  if (!put) return outcome::refused;
  if (lines.size() > 1 && !e.block.walking)
    prompt(prompt_op::data | prompt_op::current_look, e.task->curprompt);
  return field_event::changed;
}

// For programs ---------------------------------------------------------------------------------------------

// In the field that is being edited, or, from a function of the screen, in the one that has just been left.
static void change_field(inp_vals* in, const std::function<bool(editing&)>& change) {
  PWS* const task = current_pws();
  if (!in->text) return;
  if (!task->keyin_block) ini_G_keyin();
  const lock_scope hold(task->dc_lock);
  editing* const running = running_edit();
  if (running && &running->in == in) {
    if (change(*running)) {
      task->raise(flag::changed);
      show_edited(*running);
    }
    return;
  }
  editing e{task, *in, *task->keyin_block, {}};
  read_picture(*in, &e.picture);
  e.put_caret(std::clamp(in->caret - 1, 0, e.length()));
  if (!change(e) || in != &task->input || !task->work_record) return;
  occ_put_text2(0, task->curprompt, line_of(task, *in), in->text);
  task->caret_column = in->caret;
  task->raise(flag::changed);
  prompt(prompt_op::data | prompt_op::current_look, task->curprompt);
}

void copy_to_clipboard(inp_vals* in, int mode) {
  change_field(in, [mode](editing& e) {
    if (mode != clipboard_mode::erase && copy(e) == outcome::refused) return false;
    return mode != clipboard_mode::copy && delete_selection(e);
  });
}

void copy_from_clipboard(int mode) {
  change_field(running_edit() ? &running_edit()->in : &current_pws()->input, [mode](editing& e) {
    const int result = paste(e, mode);
    if (result == outcome::refused) ring_bell();
    return result == field_event::changed;
  });
}

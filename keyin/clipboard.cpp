// Texts between fields and other programs, line by line over a list.
#include "field.h"
#include "keyin.h"
#include "platform/windows.h"
#include "prompt_entry.h"
#include "screen/screen.h"
#include "slotio/slotio.h"

// Requests to the main thread: no drawing lock is held meanwhile.
static std::string text_on_clipboard(PWS* task) {
  dc_yield rest(task->dc_lock);
  return clipboard_text();
}

// Without a selection the whole field, as a line of its own. Hidden texts stay where they are.
int copy(editing& e) {
  constexpr std::uint32_t secret = field_flag::hidden_text | field_flag::stars;
  if ((e.in.field_flags & secret) == secret) return outcome::refused;
  std::string text = selected_text(e);
  if (text.empty()) text = std::string(e.in.text) + "\r\n";
  dc_yield rest(e.task->dc_lock);
  put_clipboard(text.c_str());
  return outcome::done;
}

static std::vector<std::string> lines_of(const std::string& text) {
  std::vector<std::string> lines(1);
  for (const char c : text) {
    if (c == '\n')
      lines.emplace_back();
    else if (c != '\r' && c < 0xFD)
      lines.back() += c;
  }
  if (lines.size() > 1 && lines.back().empty()) lines.pop_back();
  return lines;
}

// What goes into a picture goes there as if it were typed: "1,234.50" keeps its value.
static void put_piece(editing& e, const std::string& piece) {
  const bool plain = e.picture.free_text && !is_number(e.in, e.picture) && !e.in.field_flags2 &&
                     !(e.in.allowed_chars && *e.in.allowed_chars) &&
                     !(e.in.field_flags & (field_flag::answer | field_flag::upper_case));
  if (!plain) {
    for (const char c : piece) {
      type_character(e, c);
      e.first_key = false;
    }
    return;
  }
  std::string text = e.in.text;
  const std::size_t room = longest_text - std::min<std::size_t>(text.size(), longest_text);
  text.insert(e.caret(), piece, 0, room);
  std::memcpy(e.in.text, text.c_str(), text.size() + 1);
  e.put_caret(e.caret() + static_cast<int>(std::min(piece.size(), room)));
}

// Further lines go into the lines below, from the same column on.
static void paste_below(editing& e, const std::vector<std::string>& lines, int column) {
  const int first = line_of(e.task, e.in);
  const prompt_entry* entry = e.task->entry(e.task->curprompt);
  const int limit = entry && entry->line_limit > 0 ? entry->line_limit : 0x7FFF;
  for (int n = 1; n < static_cast<int>(lines.size()) && first + n <= limit; ++n)
    change_line(e, first + n, [&](editing& below) {
      below.put_caret(std::min(column, below.length()));
      put_piece(below, lines[n]);
    });
}

// Mode 2 replaces the rest of each line.
int paste(editing& e, int mode) {
  const std::string text = text_on_clipboard(e.task);
  if (text.empty()) return outcome::done;
  std::vector<std::string> lines = lines_of(text);
  const bool list = e.in.rows > 1 || e.in.field_flags & field_flag::column;
  if (!list && lines.size() > 1) {
    for (std::size_t n = 1; n < lines.size(); ++n) lines[0] += ' ' + lines[n];
    lines.resize(1);
  }
  delete_selection(e);
  const int column = e.caret();
  if (mode == 2 || lines.size() > 1) e.in.text[column] = 0;
  put_piece(e, lines[0]);
  if (lines.size() > 1) {
    did_it_change();
    occ_put_text2(0, e.task->curprompt, line_of(e.task, e.in), e.in.text);
    paste_below(e, lines, column);
    prompt(0x2004, e.task->curprompt);
  }
  return field_event::changed;
}

// For programs: the same in a context of theirs, or in the field that the user is in.
static editing edit_of(inp_vals* in) {
  PWS* const task = current_pws();
  if (!task->keyin_block) ini_G_keyin();
  editing e{task, *in, *task->keyin_block, {}};
  read_picture(*in, &e.picture);
  e.put_caret(std::clamp(in->caret - 1, 0, static_cast<int>(std::strlen(in->text))));
  return e;
}

void copy_to_clipboard(inp_vals* in, int mode) {
  if (!in->text) return;
  editing e = edit_of(in);
  if (mode < 2) copy(e);
  if (mode) delete_selection(e);
}

void copy_from_clipboard(int mode) {
  inp_vals& in = current_pws()->input;
  if (!in.text) return;
  editing e = edit_of(&in);
  paste(e, mode);
}

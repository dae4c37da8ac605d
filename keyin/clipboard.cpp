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

// Hidden texts stay where they are.
int copy(editing& e) {
  constexpr std::uint32_t secret = field_flag::hidden_text | field_flag::stars;
  if ((e.in.field_flags & secret) == secret) return outcome::refused;
  const std::string text = text_to_copy(e);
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

// "$1,234.5" takes the place of the field's number and keeps its value, however the company types them.
// Further decimals are cut, as when they are typed. False: it is no number, or has too many digits.
static bool put_number(editing& e, const std::string& piece) {
  std::string digits;
  std::copy_if(piece.begin(), piece.end(), std::back_inserter(digits),
               [](char c) { return !std::strchr(" \t,$%()+-\x80\xA3", c); });
  const std::size_t point = std::min(digits.find('.'), digits.size());
  digits.erase(point, 1);
  if (digits.find_first_not_of("0123456789") != std::string::npos) return false;
  const std::size_t decimals = decimals_of(e.in, e.picture);
  if (!digits.empty()) digits.resize(point + decimals, '0');
  while (digits.size() > std::max<std::size_t>(decimals, 1) && digits[0] == '0') digits.erase(0, 1);
  if (!digits.empty() && piece.find_first_of("-(") != std::string::npos) digits.insert(0, 1, '-');
  if (static_cast<int>(digits.size()) > e.picture.capacity) return false;
  std::memcpy(e.in.text, digits.c_str(), digits.size() + 1);
  e.put_caret(e.length());
  return true;
}

static bool takes_numbers(const editing& e) {
  return is_number(e.in, e.picture) && !(e.in.field_flags2 & field_flag2::time);
}

// What goes into a picture goes there as if it were typed.
static void put_piece(editing& e, const std::string& piece) {
  if (takes_numbers(e)) {
    if (!put_number(e, piece)) ring_bell();
    return;
  }
  const bool plain = e.picture.free_text && !(e.in.field_flags2 & ~field_flag2::lines) &&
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

static int most_lines(const editing& e) {
  const prompt_entry* entry = e.task->entry(e.task->curprompt);
  return entry && entry->line_limit > 0 ? entry->line_limit : 0x7FFF;
}

// Further lines go into the lines below, from the same column on. Only the last one keeps what stood there.
static void paste_below(editing& e, const std::vector<std::string>& lines, int column, bool keep_rest) {
  const int first = line_of(e.task, e.in), count = static_cast<int>(lines.size());
  for (int n = 1; n < count && first + n <= most_lines(e); ++n)
    change_line(e, first + n, [&](editing& below) {
      below.put_caret(std::min(column, below.length()));
      if (!takes_numbers(e) && (!keep_rest || n + 1 < count)) below.in.text[below.caret()] = 0;
      put_piece(below, lines[n]);
    });
}

// In a text that goes over a list they are new lines, and `rest` goes on behind the last.
static void insert_below(editing& e, const std::vector<std::string>& lines, const std::string& rest) {
  const int first = line_of(e.task, e.in), count = static_cast<int>(lines.size());
  for (int n = 1; n < count; ++n) {
    open_line_below(e, first + n - 1, "");
    change_line(e, first + n, [&](editing& below) {
      below.put_caret(0);
      put_piece(below, n + 1 < count ? lines[n] : lines[n] + rest);
    });
  }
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
  const int added = static_cast<int>(lines.size()) - 1;
  if (has_lines(e) && added && occ_count(0, e.task->curprompt) + added > most_lines(e)) return outcome::full;
  if (takes_numbers(e))
    drop_selection(e.task);
  else
    delete_selection(e);
  const int column = e.caret();
  const std::string rest = mode == 2 ? "" : e.in.text + column;
  if (!takes_numbers(e) && (mode == 2 || added)) e.in.text[column] = 0;
  put_piece(e, lines[0]);
  if (added) {
    did_it_change();
    occ_put_text2(0, e.task->curprompt, line_of(e.task, e.in), e.in.text);
    if (has_lines(e))
      insert_below(e, lines, rest);
    else
      paste_below(e, lines, column, mode != 2);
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

// Lays the text of a statement into the lines of the page.
//
// For paper, the preview and cells a line keeps its markup: each text stands behind its position and before a
// "{{z}}", so that none changes the look of another. Text files and plain text have characters at columns.
#include <utility>
#include "alerts/alerts.h"
#include "easel.h"
#include "keyin/markup.h"
#include "outputs.h"
#include "pieces.h"
#include "platform/printers.h"
#include "run.h"
#include "screen/screen.h"

// Renders the text in measuring mode on a context kept per thread, and gives its width in dots at
// measuring_dots to the inch. It borrows the calling task's workspace, so the scales, font and
// colour that rendering changes are saved first and put back at the end.
int printed_width(report_area& area, const char* text) {
  static thread_local const context_ptr ruler(create_context(0, 0));
  PWS* const task = current_pws();
  const lock_scope hold(task->dc_lock);
  const flag_scope as_printed(task, flag::printer_metrics), quiet(task, flag::measuring),
      units(task, flag::report_units), of_report(task, flag::report_sizes);
  const std::uint32_t across = task->printer_x_scale, down = task->printer_y_scale;
  const chosen_font letters = task->current_font;
  const colour ink = task->cur_text_colour;
  std::uint16_t chars_per_inch, lines_per_inch, size;
  char face[32];
  get_cpi_lpi(&chars_per_inch, &lines_per_inch);
  get_report_font(face, &size);
  set_resolution(ruler.get(), measuring_dots);
  set_report_scales(task, area.state.state_flags, measuring_dots, chars_per_inch, lines_per_inch);

  // The size is held in a byte: without the limit 300 would wrap to 44.
  const prompt_descriptor place{.font_size = static_cast<std::uint8_t>(std::min<int>(size, 255)),
                                .font = static_cast<std::uint8_t>(add_font(face))};
  inp_vals field{.prompt_desc = &place, .measuring = true, .dc = ruler.get()};
  const int width = render_markup(&field, text, {});
  task->printer_x_scale = across;
  task->printer_y_scale = down;
  task->current_font = letters;
  task->cur_text_colour = ink;
  return width;
}

namespace {

constexpr std::size_t most_lines = 2000;  // of a page whose lines aren't its measure
constexpr std::size_t longest_marked = 32000;

// 1250 gives "{{x12.50}}". The sign is written apart because -50 / 100 is 0 and would lose it: -50
// gives "{{x-0.50}}".
std::string position_item(int hundredths) {
  char item[24];
  std::snprintf(item, sizeof item, "{{x%s%d.%02d}}", hundredths < 0 ? "-" : "", std::abs(hundredths) / 100,
                std::abs(hundredths) % 100);
  return hundredths ? item : "{{x0}}";
}

// Codes for a printer's own language, "{<1}": a page that is drawn has no use for them.
void drop_control_items(std::string& text) {
  // After an erase the search goes on at the same place, so codes that stand side by side are all
  // found.
  for (std::size_t at = 0; (at = text.find("{<", at)) != std::string::npos;)
    if (at + 3 < text.size() && std::isxdigit(text[at + 2]) && text[at + 3] == '}')
      text.erase(at, 4);
    else
      at += 2;
}

int shown_length(const std::string& text) {
  int length = 0;
  for (const text_piece& piece : pieces_of(text)) length += static_cast<int>(piece.text.size());
  return length;
}

// Of a centred text: in hundredths of what positions count in.
int centred_start(report_area& area, const std::string& text) {
  // Half the width is turned from dots into position units. At 10 characters per inch a text two
  // inches wide takes 20 columns; centred on 40 without a margin it starts at 4000 - 1000 = 3000,
  // column 30.
  const print_state& state = area.state;
  const int width = printed_width(area, text.c_str());
  const int units_x100 = state.state_flags & report_flag::inches   ? 100
                         : state.state_flags & report_flag::metric ? 2540
                                                                   : area.chars_per_inch * 100;
  return (state.centre_col + state.margin) * 100 -
         static_cast<int>(std::int64_t{width} * units_x100 / measuring_dots / 2);
}

// Null for a line outside the page, and callers then lay nothing. Lines are added as they are
// needed, which may move the others: don't keep the pointer across another call.
std::string* line_at(report_area& area, int line) {
  const bool any_line = area.state.state_flags & report_flag::units_down;
  if (line < 0 || line >= static_cast<int>(any_line ? most_lines : area.page_lines)) return nullptr;
  std::vector<std::string>& lines = area.run->lines;
  if (line >= std::ssize(lines)) lines.resize(line + 1);
  return &lines[line];
}

void tell_too_long(report_area& area) {
  if (!std::exchange(area.long_line_warned, true))
    show_alert(alert::plain, "Report line too long for page buffer!");
}

// One statement may reach several lines, since each piece brings its own line and column. Pieces
// that fall outside the page are left out. The margin is added only after placing, as the column
// comes without it.
void lay_in_file(report_area& area, const std::string& text, int line, int column) {
  const character_grid grid =
      grid_of(area.state.state_flags, area.state.font_size, area.chars_per_inch, area.lines_per_inch);
  for (placed_text& piece : place_pieces(pieces_of(text), grid, column, line)) {
    piece.column += area.state.margin;
    if (std::string* target = line_at(area, piece.line))
      put_plain(*target, piece, area.line_width, area.state.state_flags & report_flag::keep_blanks);
  }
}

// Plain text goes over what is there.
void lay_plain(report_area& area, std::string text, std::string& line, std::size_t column) {
  // The markup is taken out within the buffer, so the string's length has to be brought into line
  // afterwards.
  strip_markup(text.data());
  text.resize(std::strlen(text.c_str()));
  if (line.size() < column + text.size()) line.resize(column + text.size(), ' ');
  // Only as many characters as the text has are replaced: "xy" at column 2 turns "ABCDEF" into
  // "ABxyEF".
  line.replace(column, text.size(), text);
  line.resize(std::min<std::size_t>(line.size(), area.line_width));
}

void lay_marked(report_area& area, std::string text, std::string& line) {
  const bool resets = !(area.state.state_flags & (report_flag::plain_text | report_flag::bare_first_column));
  if (resets && !text.empty() && !text.ends_with("{{x0}}")) text += "{{z}}";
  // A text that doesn't fit is left out whole, and the line stays as it was.
  if (line.size() + text.size() > longest_marked) return tell_too_long(area);
  line.resize(without_trailing_blanks(line).size());
  if (line.empty() && area.to_summary && area.to_spreadsheet) line = summary_mark;
  line += text;
}

// The next text goes on behind this one. `marked`: it may have markup, which takes no room.
void stay_behind(report_area& area, const std::string& text, int line, int column, bool marked,
                 bool follows) {
  print_state& state = area.state;
  const std::string* const target = marked ? nullptr : line_at(area, line);
  // Columns count without the margin: a line of 25 characters with a margin of 5 leaves the column
  // at 20. Marked lines can't be measured by their length, so there the shown characters are added
  // to the start.
  const int end = target ? static_cast<int>(without_trailing_blanks(*target).size()) - state.margin
                         : column + shown_length(text);
  state.column = static_cast<std::int16_t>(std::clamp(end, 0, INT16_MAX));
  state.line = static_cast<std::uint16_t>(std::max(line, 0));
  area.run->follows = {};
  // lay_statement compares the next statement with this place, so it is taken from the column
  // after clamping. An empty text that followed nothing leaves no place to follow.
  if (!text.empty() || follows) area.run->follows = {line, state.column};
}
}

// Finds the line and column, cuts the text to the room there, and hands it to lay_in_file,
// lay_plain or lay_marked according to the output. Then the current place moves, even if nothing
// could be laid.
void lay_statement(report_area& area, const print_statement& s, std::string text) {
  print_state& state = area.state;
  const bool names_line = s.place == print_place::line_and_column || s.place == print_place::centred_on_line;
  const bool centred = s.place == print_place::centred || s.place == print_place::centred_on_line;
  const bool in_file = area.to_file && !area.to_table && (!area.to_csv || area.text_only);
  // Neither in_file nor marked holds for text-only output that doesn't go to a file: that is laid
  // plain.
  const bool marked = !in_file && (!area.text_only || area.to_file);
  const int line = names_line ? s.line : state.line;
  int column = s.place == print_place::current ? state.column : s.column;
  drop_control_items(text);
  // Control codes are gone by now, so they don't count towards the fixed length.
  if (s.fixed_length > 0 && std::ssize(text) > s.fixed_length) text.resize(s.fixed_length);
  if (centred) {
    text = std::string(without_outer_blanks(text));
    // By character count: 10 characters centred on 40 start at 35. Drawn pages may replace this
    // with a measured start below.
    column = std::max(state.centre_col - shown_length(text) / 2, 0);
  }

  // With a width of 132 and a start of 130 two characters fit. A start at or beyond the width
  // leaves no room, and nothing is laid.
  const int start = state.margin + column,
            width = !in_file && (area.to_spreadsheet || area.to_csv) ? static_cast<int>(longest_marked)
                                                                     : area.line_width,
            room = width - std::max(start, 0);
  std::string* const target = room > 0 ? line_at(area, line) : nullptr;
  if (target && std::ssize(text) > room) {
    text.resize(room);
    tell_too_long(area);
  }
  if (s.ends_report) area.run->end_line = line;
  // A text that goes on exactly where the last one stopped gets no position, so it joins on where
  // that one really ends, whatever its letters' widths.
  const bool follows =
      s.place == print_place::current && line == area.run->follows.line && column == area.run->follows.column;
  const bool bare =
      !start && s.place == print_place::current && state.state_flags & report_flag::bare_first_column;
  if (target && in_file) {
    lay_in_file(area, text, line, column);
  } else if (target && !marked) {
    lay_plain(area, text, *target, std::max(start, 0));
  } else if (target && !text.empty()) {
    const bool measured = centred && !area.to_file && !s.fixed_length;
    std::string place =
        follows || bare ? "" : position_item(measured ? centred_start(area, text) : start * 100);
    // The centre goes inside the item, before its closing "}}". A centred text is never at the
    // current place, so it has always been given an item.
    if (centred)
      place.insert(place.size() - 2, centre_item + std::to_string(state.margin + state.centre_col));
    lay_marked(area, place + text, *target);
  }

  area.page_blank = false;
  if (s.stays) return stay_behind(area, text, line, column, marked, follows);
  state.column = 0;
  state.line += !names_line;
  area.run->follows = {};
}

/*
 * Reads the markup in report lines and lays their texts out as plain characters. read_line is the
 * core: it walks a line, gathers in a wishes what the blocks in double braces ask for, and reports
 * pieces and shown characters to its callbacks; pieces_of, readable_text and stretches_of differ
 * in what they keep of that. has_command looks through the blocks alone. For plain output
 * place_pieces gives the pieces their columns and lines, and put_plain writes a placed piece into
 * a line of text.
 */
#include "pieces.h"

#include "picformat/picformat.h"
#include "platform/braces.h"
#include "platform/code_page.h"
#include "rptout.h"

constexpr auto npos = std::string_view::npos;

std::string_view without_trailing_blanks(std::string_view text) {
  return text.substr(0, text.find_last_not_of(' ') + 1);
}

std::string_view without_outer_blanks(std::string_view text) {
  text = without_trailing_blanks(text);
  return text.substr(std::min(text.find_first_not_of(' '), text.size()));
}

// Works in place, as the writing end never runs ahead of the reading end. A block without its
// closing braces drops the rest of the text. "{{B}}a {b}" becomes "a b", while a brace behind a
// backslash stays, and so does the backslash.
void strip_markup(char* text) {
  char* to = text;
  for (const char* at = text; *at; ++at) {
    const bool escaped = to > text && to[-1] == '\\';
    if (at[0] == '{' && at[1] == '{' && !escaped) {
      at = std::strstr(at, "}}");
      if (!at++) break;
    } else if (escaped || (*at != '{' && *at != '}')) {
      *to++ = *at;
    }
  }
  *to = 0;
}

// Commands --------------------------------------------------------------------------------------------------

namespace {

struct command {
  std::string name;  // its letters, in capitals; empty for a bare number
  std::string_view value;
};

// Gives 1.5 as 150 and -.25 as -25; 12.345 is cut to 1234, since unit has run down to 0 by the
// third decimal. The whole part stops at 30000, so a long number cannot overflow. No digits give
// 0.
int hundredths(std::string_view number) {
  constexpr int largest = 30000;
  const bool minus = number.starts_with('-');
  std::size_t at = minus || number.starts_with('+');
  const auto digit = [&] { return at < number.size() && number[at] >= '0' && number[at] <= '9'; };
  int value = 0;
  for (; digit(); ++at) value = std::min(value * 10 + number[at] - '0', largest);
  value *= 100;
  if (at < number.size() && number[at++] == '.')
    for (int unit = 10; unit && digit(); unit /= 10, ++at) value += (number[at] - '0') * unit;
  return minus ? -value : value;
}

// Takes the first one off a block. Commas in brackets belong to a colour.
command next_command(std::string_view& block) {
  std::size_t end = block.find(',');
  // In "BC(1,2,3),X5" the first comma lies behind the opening bracket, so the search starts again
  // at the closing one and the command ends before X5.
  if (const std::size_t bracket = block.find('('); bracket < end)
    end = block.find(',', block.find(')', bracket));
  std::string_view item = without_outer_blanks(block.substr(0, end));
  // Without the npos case end + 1 would be 0, nothing would be taken off, and the loops that empty
  // the block would not end.
  block.remove_prefix(end == npos ? block.size() : end + 1);
  command c;
  for (; !item.empty() && upper_case[item[0]] >= 'A' && upper_case[item[0]] <= 'Z'; item.remove_prefix(1))
    c.name += static_cast<char>(upper_case[item[0]]);
  c.value = item.substr(std::min(item.find_first_not_of("= "), item.size()));
  // What has neither letters nor a number, an empty item too, gets a name that no command has, so
  // that read_block does not count it as a bare number.
  if (c.name.empty() && c.value.find_first_of("0123456789.-+") != 0) c.name = "_";
  return c;
}

// What one block, or several in a row, ask of the text behind them.
struct wishes {
  text_piece next;
  bool link = false;
  // Bold alone begins no piece; it waits until a command places or limits the next text.
  bool begins_piece() const { return next.how != placing::follows || next.line >= 0 || next.limit; }
};

void place(text_piece& piece, placing how, int at) {
  if (how == placing::further && piece.how != placing::follows)
    piece.at += at;
  else {
    piece.how = how;
    piece.at = at;
  }
}

// "0" is bold, "+0" adds that to what there is, "-0" takes it away.
bool is_bold(std::string_view style, bool before) {
  const bool names_it = style.find('0') != npos;
  if (style.starts_with('-')) return before && !names_it;
  return names_it || (before && style.starts_with('+'));
}

void read_block(std::string_view block, wishes& w) {
  static constexpr std::pair<std::string_view, placing> places[] = {
      {"X", placing::begins},  {"H", placing::further}, {"CN", placing::centred},
      {"K", placing::centred}, {"D", placing::point},   {"R", placing::ends}};
  static constexpr std::string_view with_numbers[] = {"HL", "VL", "HT",  "VT", "TL", "TT", "BX",
                                                      "BT", "DD", "DDX", "MI", "SQ", "FI"};
  bool numbers_taken = false, picture = false;
  int bare = 0;
  while (!block.empty()) {
    const command c = next_command(block);
    if (c.name.empty()) {
      // Numbers behind commands such as HL belong to them. Elsewhere the first bare number is the
      // column and the second the line: "5,3" gives 500 and 300.
      if (numbers_taken) continue;
      if (++bare == 2)
        w.next.line = std::max(hundredths(c.value), 0);
      else
        place(w.next, placing::begins, hundredths(c.value));
      continue;
    }
    numbers_taken = std::ranges::count(with_numbers, c.name);
    picture |= c.name == "B";
    w.link |= c.name == "DD" || c.name == "DDX" || c.name == "HOT";
    if (c.name == "DD" && c.value.size() == 2 && upper_case[c.value[0]] == 'D' &&
        upper_case[c.value[1]] == 'O')
      return;  // the rest is the link's command
    if (c.name == "Y") w.next.line = std::max(hundredths(c.value), 0);
    if (c.name == "A") w.next.bold = is_bold(c.value, w.next.bold);
    if (c.name == "L") w.next.limit = std::max(hundredths(c.value) / 100, 0);
    for (const auto& [name, how] : places)
      if (c.name == name && !(picture && how == placing::point)) place(w.next, how, hundredths(c.value));
  }
}

// Goes through a line: `begun` for each piece that commands begin, `shown` for each character with its place.
template <class Begun, class Shown>
void read_line(std::string_view line, const Begun& begun, const Shown& shown) {
  wishes w;
  bool in_link = false;
  for (std::size_t at = 0, end; at < line.size(); ++at) {
    const char c = line[at];
    const bool escaped = at && line[at - 1] == '\\', twice = at + 1 < line.size() && line[at + 1] == c;
    if (c == '{' && twice && !escaped && (end = line.find("}}", at + 2)) != npos) {
      const std::string_view block = line.substr(at + 2, end - at - 2);
      if (!block.starts_with("dd")) w.next.limit = 0;  // was that of an empty text
      read_block(block, w);
      at = end + 1;
    } else if (c == ';' && in_link && !escaped) {  // what the link leads to
      // Stops one short of the closing brace, so that the next round sees it and ends the link.
      at = std::min(line.find('}', at), line.size()) - 1;
    } else if ((c == '{' || c == '}') && !escaped) {
      in_link = c == '{' && w.link;
      w.link = false;
    } else {
      // Told only now, at a shown character, so that several blocks in a row make one piece and
      // blocks with no text behind them make none. Bold carries over to what follows.
      if (w.begins_piece()) {
        begun(w.next);
        w.next = {.bold = w.next.bold};
      }
      shown(c, at);
    }
  }
}

}

std::vector<text_piece> pieces_of(std::string_view line) {
  std::vector<text_piece> pieces;
  read_line(
      line, [&](const text_piece& piece) { pieces.push_back(piece); },
      [&](char c, std::size_t) { (pieces.empty() ? pieces.emplace_back() : pieces.back()).text += c; });
  return pieces;
}

std::vector<std::string> statements_of(const std::string& line) {
  constexpr std::string_view next_statement = "{{z}}{{x";
  std::vector<std::string> all;
  for (std::size_t at = 0, end; at < line.size(); at = end) {
    end = line.find(next_statement, at);
    // The cut falls before {{x, so {{z}} stays with the statement it ends: "a{{z}}{{x1}}b" gives
    // "a{{z}}" and "{{x1}}b".
    end = end == std::string::npos ? line.size() : line.find("{{x", end);
    all.push_back(line.substr(at, end - at));
  }
  return all;
}

std::string readable_text(std::string_view line, std::vector<int>* places) {
  std::string text;
  const auto add = [&](char c, std::size_t at) {
    text += shown_as(c);
    if (places) places->push_back(static_cast<int>(at));
  };
  read_line(
      line,
      [&](const text_piece&) {
        // A blank parts two pieces unless one is there already. It gets a place too, one past the
        // character before it, so that text and places stay in step.
        if (!text.empty() && text.back() != ' ') add(' ', places ? places->back() + 1 : 0);
      },
      add);
  return text;
}

// The views point into the line, which must outlive them. A character right behind the last
// stretch lengthens it; one beyond skipped markup begins a new one.
std::vector<std::string_view> stretches_of(std::string_view line) {
  std::vector<std::string_view> all;
  read_line(
      line, [](const text_piece&) {},
      [&](char, std::size_t at) {
        if (all.empty() || all.back().data() + all.back().size() != &line[at])
          all.push_back(line.substr(at, 0));
        all.back() = {all.back().data(), all.back().size() + 1};
      });
  for (std::string_view& stretch : all) stretch = without_outer_blanks(stretch);
  std::erase(all, "");
  return all;
}

template <class Wanted>
static bool has_command(std::string_view line, const Wanted& wanted) {
  for (std::size_t at = 0, end; (at = line.find("{{", at)) != npos && (end = line.find("}}", at)) != npos;
       at = end)
    for (std::string_view block = line.substr(at + 2, end - at - 2); !block.empty();)
      if (wanted(next_command(block))) return true;
  return false;
}

bool chooses_letters(std::string_view line) {
  return has_command(line, [](const command& c) {
    return !c.value.empty() && (c.name == "F" || c.name == "S" || c.name == "BC");
  });
}

bool draws_under(std::string_view line) {
  return has_command(line, [](const command& c) {
    return c.name == "HT" || c.name == "VT" || c.name == "BT" || c.name == "TT";
  });
}

// Plain characters ------------------------------------------------------------------------------------------

static int start_of(text_piece& piece, int position, int column, bool followed) {
  if (piece.how == placing::ends) piece.text.erase(0, piece.text.find_first_not_of(' '));
  const int length = static_cast<int>(piece.text.size());
  switch (piece.how) {
    case placing::follows: return column;
    case placing::begins: return position;
    case placing::further: return column + position;
    case placing::centred: return std::max(std::max(position, 0) - (length + followed) / 2, 0);
    case placing::point:
      return position - static_cast<int>(std::min<std::size_t>(piece.text.find('.'), length));
    case placing::ends: return position + !followed - length;
  }
  return column;
}

std::vector<placed_text> place_pieces(std::vector<text_piece> pieces, const character_grid& grid, int column,
                                      int line) {
  std::vector<placed_text> placed;
  for (text_piece& piece : pieces) {
    if (piece.limit && static_cast<int>(piece.text.size()) > piece.limit)
      piece.text.resize(std::strlen(first_line(piece.text.data(), piece.limit, 1)));
    // A first piece that begins at 0 stays in the column that the caller gave.
    const bool as_it_stands = placed.empty() && piece.how == placing::begins && !piece.at;
    const int position = grid.column_at(piece.at);
    if (!as_it_stands) column = start_of(piece, position, column, &piece != &pieces.back());
    if (piece.line >= 0) line = piece.line * grid.lines / (grid.per_down * 100);
    placed.push_back({std::move(piece.text), column, line, piece.how, piece.bold});
    column += static_cast<int>(placed.back().text.size());
  }
  return placed;
}

void put_plain(std::string& line, const placed_text& piece, std::size_t width, bool fixed_length) {
  std::string_view text = piece.text;
  int column = piece.column;
  for (; column < 0 && text.starts_with(' '); ++column) text.remove_prefix(1);
  std::size_t at = std::max(column, 0);
  text = without_trailing_blanks(text);
  if (text.empty() || at >= width) return;
  // Leading blanks move the start instead of being written, so they do not count as taking up room
  // on the line.
  at += text.find_first_not_of(' ');
  text = without_outer_blanks(text);
  // A figure moves right until a blank parts it from what stands before: behind "Total", one due
  // in column 5 goes to 6. With fixed_length this shift is left out.
  const bool figure = !fixed_length && (piece.how == placing::ends || piece.how == placing::point);
  while (figure && at && at <= line.size() && line[at - 1] != ' ') ++at;
  // A place that is taken sends the text behind everything on the line: "xy" due in column 3 of
  // "abcdef" goes to column 7, after one blank.
  if (line.find_first_not_of(' ', at) < at + text.size()) at = without_trailing_blanks(line).size() + 1;
  if (at >= width) return;
  text = text.substr(0, width - at);
  if (line.size() < at + text.size()) line.resize(at + text.size(), ' ');
  line.replace(at, text.size(), text);
}

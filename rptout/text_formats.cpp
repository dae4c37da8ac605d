// Pages as plain text, as csv and as a web page for word processors.
#include "outputs.h"
#include "report_area.h"
#include "textops/textops.h"

character_grid grid_of(std::uint16_t flags, int font_size, int chars_per_inch, int lines_per_inch) {
  if (flags & report_flag::inches) return {chars_per_inch, 1, lines_per_inch, 1, false};
  if (flags & report_flag::metric) return {chars_per_inch * 10, 254, lines_per_inch * 10, 254, false};
  return {std::max(font_size, 12), 12, 1};
}

character_grid grid_of(const page_look& look) {
  return grid_of(look.flags, look.font_size, look.chars_per_inch, look.lines_per_inch);
}

// Every line of the page stands in a file, also the blank ones; behind the report's last line none does.
static int lines_in_file(const report_page& page) {
  const int filled = static_cast<int>(page.lines.size());
  return page.look.ends_report ? filled : std::max<int>(page.look.page_lines, filled);
}

static std::string_view line_of(const report_page& page, int n) {
  return n < std::ssize(page.lines) ? std::string_view(page.lines[n]) : std::string_view();
}

// Text ------------------------------------------------------------------------------------------------------

// `spread` is how far apart the columns stand, in percent.
static std::vector<placed_text> texts_of(const std::string& line, const page_look& look, int spread) {
  character_grid grid = grid_of(look);
  grid.columns *= spread;
  grid.per *= 100;
  std::vector<placed_text> all;
  for (const std::string& statement : statements_of(line))
    std::ranges::move(place_pieces(pieces_of(statement), grid, 0, 0), std::back_inserter(all));
  return all;
}

static bool keeps_apart(std::vector<placed_text> texts) {
  for (placed_text& t : texts) {
    const std::size_t blanks = t.text.find_first_not_of(' ');
    if (blanks != std::string::npos) t.column += static_cast<int>(blanks);
    t.text = without_outer_blanks(t.text);
  }
  std::erase_if(texts, [](const placed_text& t) { return t.text.empty(); });
  std::ranges::stable_sort(texts, {}, &placed_text::column);
  for (std::size_t n = 1; n < texts.size(); ++n) {
    const int gap = texts[n].column - texts[n - 1].column - static_cast<int>(texts[n - 1].text.size());
    if (gap < 0 || (!gap && texts[n].how != placing::follows)) return false;
  }
  return true;
}

int spread_for(const report_page& page, int spread) {
  constexpr int step = 5, most = 160;
  if (page.look.flags & (report_flag::keep_blanks | report_flag::plain_text)) return spread;
  for (const std::string& line : page.lines) {
    int wanted = spread;
    while (wanted <= most && !keeps_apart(texts_of(line, page.look, wanted))) wanted += step;
    if (wanted <= most) spread = wanted;
  }
  return spread;
}

// Lines that were laid out for the file are plain already; those of a preview still have their markup. Of an
// export all are plain, and what looks like markup is data.
std::string as_text(const report_page& page, int spread) {
  const bool fixed_length = page.look.flags & report_flag::keep_blanks,
             is_data = page.look.flags & report_flag::plain_text;
  std::string all;
  for (int n = 0; n < lines_in_file(page); ++n) {
    std::string line(line_of(page, n));
    if (!is_data && line.find('{') != std::string::npos) {
      const std::vector<placed_text> texts = texts_of(line, page.look, spread);
      line.clear();
      for (const placed_text& piece : texts) put_plain(line, piece, INT16_MAX, fixed_length);
    }
    if (fixed_length && line.size() < page.look.line_width) line.resize(page.look.line_width, ' ');
    all += line + "\r\n";
  }
  if (fixed_length && page.look.ends_report && !all.empty()) all.resize(all.size() - 2);
  return all;
}

// Cells -----------------------------------------------------------------------------------------------------

namespace {

struct cell {
  std::string text;
  column_span span;
  placing how;
  bool bold = false;
  std::size_t column = 0;
};

// What limits a text on paper counts in a document, too (`cuts`), but not in a cell of a spreadsheet.
std::vector<cell> cells_of(std::string_view line, const page_look& look, bool cuts) {
  std::vector<cell> cells;
  std::vector<text_piece> pieces = pieces_of(line);
  for (text_piece& piece : pieces) piece.limit *= cuts;
  for (const placed_text& piece : place_pieces(std::move(pieces), grid_of(look), 0, 0)) {
    const std::string_view text = without_outer_blanks(piece.text);
    if (text.empty()) continue;
    const int from = piece.column + static_cast<int>(text.data() - piece.text.data());
    cells.push_back({std::string(text), {from, from + static_cast<int>(text.size())}, piece.how, piece.bold});
  }
  const auto anchor = [](const cell& c) { return c.how == placing::ends ? c.span.to : c.span.from; };
  std::ranges::stable_sort(cells, {}, anchor);
  return cells;
}

// Narrow letters let a text reach further, counted in characters, than it does on paper: what tells its
// column is the character by which it was placed. The last text of a line ends one further to the right than
// others with the same place.
int anchor_of(const cell& c) {
  switch (c.how) {
    case placing::ends: return std::max(c.span.to - 2, c.span.from);
    case placing::point: return c.span.to - 1;
    case placing::centred: return (c.span.from + c.span.to) / 2;
    default: return c.span.from;
  }
}

int distance(const column_span& column, int at) {
  return std::max({column.from - at, at - column.to + 1, 0});
}

bool overlap(const column_span& a, const column_span& b) { return a.from < b.to && b.from < a.to; }

// Each column has the heading that is nearest to it. What is left over stands above records that are empty
// there, and gets a column of its own.
void add_empty_columns(std::vector<column_span>& columns, std::vector<cell> headings) {
  for (const column_span& column : columns) {
    const auto away = [&](const cell& c) { return distance(column, anchor_of(c)); };
    if (!headings.empty()) headings.erase(std::ranges::min_element(headings, {}, away));
  }
  for (const cell& c : headings) {
    const auto at = std::ranges::upper_bound(columns, c.span.from, {}, &column_span::from);
    if (at != columns.begin()) (at - 1)->to = std::min((at - 1)->to, c.span.from);
    columns.insert(at, c.span);
  }
}

// The record with the most cells gives the columns, since the words of a heading may begin in front of the
// figures below. Other lines of the body widen them, and add those that it leaves empty; so does the heading.
std::vector<column_span> learn_columns(const report_page& page, bool cuts) {
  std::vector<std::vector<cell>> lines;
  for (const std::string& line : page.lines) lines.push_back(cells_of(line, page.look, cuts));
  std::vector<column_span> columns;
  if (lines.empty()) return columns;
  const auto has_fewer = [](const auto& a, const auto& b) { return a.size() < b.size(); };
  const auto records = lines.begin() + std::min<std::ptrdiff_t>(page.look.heading_lines, std::ssize(lines));
  if (const auto fullest = std::max_element(records, lines.end(), has_fewer); fullest != lines.end())
    for (const cell& c : *fullest) {
      const int from = columns.empty() ? c.span.from : std::max(c.span.from, columns.back().from + 1);
      if (!columns.empty()) columns.back().to = std::min(columns.back().to, from);
      columns.push_back({from, std::max(c.span.to, from + 1)});
    }
  const auto take = [&](const cell& c, bool adds) {
    const auto met = [&](const column_span& column) { return overlap(column, c.span); };
    const auto count = std::ranges::count_if(columns, met);
    if (const auto at = std::ranges::find_if(columns, met); count == 1)
      *at = {std::min(at->from, c.span.from), std::max(at->to, c.span.to)};
    else if (!count && adds)
      columns.insert(std::ranges::upper_bound(columns, c.span.from, {}, &column_span::from), c.span);
  };
  for (const bool adds : {false, true})
    for (auto line = records; line != lines.end(); ++line)
      for (const cell& c : *line) take(c, adds);
  // Titles stand above the headings of the columns.
  const auto headings = std::max_element(std::reverse_iterator(records), lines.rend(), has_fewer);
  if (headings != lines.rend()) add_empty_columns(columns, *headings);
  return columns;
}

// Each cell goes to the nearest column right of the cell before; two never share one.
std::vector<cell> cells_in_columns(std::string_view line, const page_look& look, bool cuts,
                                   const std::vector<column_span>& columns) {
  std::vector<cell> cells = cells_of(line, look, cuts);
  std::size_t next = 0;
  for (cell& c : cells) {
    c.column = next;
    for (std::size_t n = next + 1; n < columns.size(); ++n)
      if (distance(columns[n], anchor_of(c)) < distance(columns[c.column], anchor_of(c))) c.column = n;
    next = c.column + 1;
  }
  return cells;
}

// A spreadsheet program would work such a text out, and a name may hold anything.
bool passes_for_formula(const std::string& text) {
  if (!std::strchr("=+-@", text[0]) || text_is_number(text.c_str())) return false;
  return text[0] == '=' || std::ranges::any_of(text, [](char c) { return std::isalpha(c); });
}

std::string quoted_cell(const std::string& text) {
  std::string quoted = passes_for_formula(text) ? "\"'" : "\"";
  for (const char c : text) quoted.append(c == '"' ? 2 : 1, c);
  return quoted + '"';
}

std::string marked_up(const cell& c) {
  std::string out;
  for (const char letter : c.text)
    out += letter == '<' ? "&lt;" : letter == '>' ? "&gt;" : letter == '&' ? "&amp;" : std::string(1, letter);
  return c.bold ? "<b>" + out + "</b>" : out;
}

// A text runs on over the empty columns that it reaches into, as it does on paper. A title stands in the
// middle of all.
std::string web_row(const std::vector<cell>& cells, const std::vector<column_span>& columns) {
  if (cells.size() == 1 && cells[0].how == placing::centred)
    return "<tr><td align=\"center\" colspan=\"" + std::to_string(columns.size()) + "\">" +
           marked_up(cells[0]) + "</td></tr>\n";
  std::string row = "<tr>";
  std::size_t next = 0;
  for (const cell& c : cells) {
    const std::size_t limit = &c == &cells.back() ? columns.size() : (&c + 1)->column;
    const bool right = c.how == placing::ends || c.how == placing::point;
    std::size_t first = c.column, end = first + 1;
    while (first > next && first <= columns.size() && columns[first - 1].to > c.span.from) --first;
    while (!right && end < std::min(limit, columns.size()) && columns[end].from < c.span.to) ++end;
    for (; next < first; ++next) row += "<td></td>";
    row += right ? "<td align=\"right\"" : c.how == placing::centred ? "<td align=\"center\"" : "<td";
    if (end - first > 1) row += " colspan=\"" + std::to_string(end - first) + '"';
    row += '>' + marked_up(c) + "</td>";
    next = end;
  }
  return row + (cells.empty() ? "<td>&nbsp;</td></tr>\n" : "</tr>\n");
}

}

std::string as_csv(const report_page& page, std::vector<column_span>& columns) {
  if (page.look.flags & report_flag::plain_text) return as_text(page, 100);  // an export is separated already
  if (columns.empty()) columns = learn_columns(page, false);
  std::string all;
  for (int n = 0; n < lines_in_file(page); ++n) {
    std::size_t next = 0;
    for (const cell& c : cells_in_columns(line_of(page, n), page.look, false, columns))
      for (; next <= c.column; ++next)
        all += (next ? "," : "") + (next < c.column ? "\"\"" : quoted_cell(c.text));
    all += "\r\n";
  }
  return all;
}

std::string head_of_web_page(bool across) {
  return std::string(
             "<!DOCTYPE html>\n<html>\n<head>\n<meta charset=\"utf-8\">\n"
             "<title>Varnex Report</title>\n<style>\n@page { margin: 0.5in") +
         (across ? "; size: landscape" : "") +
         " }\ntd { font-family: Arial, sans-serif; white-space: nowrap; padding: 0 3pt }\n"
         "body, td, p { margin: 0; margin-bottom: 0in; font-size: 9pt; "
         "line-height: 100% }\n</style>\n</head>\n<body>\n";
}

// Each page is a table, and begins a page of the document. Word processors set rows apart unless they are
// told the space below a paragraph by itself; then a page wouldn't fit on one.
std::string as_web_page(const report_page& page, std::vector<column_span>& columns, bool first) {
  if (columns.empty()) columns = learn_columns(page, true);
  std::string all = first ? head_of_web_page(page.look.landscape)
                          : "<p style=\"page-break-before: always; font-size: 1pt\"></p>\n";
  all += "<table width=\"100%\" cellspacing=\"0\" cellpadding=\"0\">\n";
  for (const std::string& line : page.lines)
    all += web_row(cells_in_columns(line, page.look, true, columns), columns);
  return all + "</table>\n";
}

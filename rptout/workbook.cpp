// A report as a workbook. Each place at which the report puts texts of one kind is a column; numbers and
// dates go into their cells as such.
#include <xlsxwriter.h>
#include <bitset>
#include <utility>

#include "outputs.h"
#include "platform/braces.h"
#include "platform/code_page.h"
#include "textops/textops.h"

namespace {

enum cell_kind { left, centred, right, kinds };
constexpr int most_columns = 100, widest_told = 40, widest_grown = 25, date_width = 11;

struct column {
  int position;
  cell_kind kind;
  int width;
  int place = 0;                       // on the sheet
  cell_kind shown = kind;              // as the texts that it stands over
  bool in_body = false;                // else only headings have texts there
  std::bitset<most_columns> beside{};  // the columns with texts in the same lines

  int distance(int from) const {
    const int begins = kind == right ? position - width : position;
    return std::max({begins - from, from - begins - width, 0});
  }
};

struct cell_formats {
  lxw_format *texts[kinds] = {}, *dates[kinds] = {}, *numbers[4] = {}, *dollars = nullptr;
};

struct sheet {
  const char* name;
  const cell_formats* formats;  // plain ones, and in bold
  lxw_worksheet* cells = nullptr;
  std::vector<column> columns;
  column title{0, left, 0};  // none of its own: titles run on from the first cell
  character_grid grid;
  int title_rows = 0;
  lxw_row_t row = 0;  // the next one
};

// The second sheet is there only when the report has lines for it.
struct workbook {
  lxw_workbook* book = nullptr;
  cell_formats formats[2];
  sheet sheets[2] = {{"Main Report", formats}, {"Totals & Summary", formats}};
};

bool is_date(std::string_view text) {
  return text.size() >= 8 && text.size() <= 10 && text[2] == '/' && text[5] == '/';
}

// Calls `use` with each text of a line, without blanks around it, and its column, which is entered when it's
// new. Beyond the last column that there may be, a text goes to the nearest. A centred one that has its line
// to itself is a title.
template <class Use>
void for_cells(sheet& s, const std::string& line, const Use& use) {
  int behind = 0;
  std::vector<text_piece> pieces = pieces_of(line);
  const auto is_blank = [](const text_piece& piece) { return without_outer_blanks(piece.text).empty(); };
  const auto first = std::ranges::find_if_not(pieces, is_blank);
  if (first != pieces.end() && first->how == placing::centred &&
      std::all_of(first + 1, pieces.end(), is_blank)) {
    first->text = without_outer_blanks(first->text);
    first->limit = 0;
    use(s.title, *first);
    return;
  }
  for (text_piece& piece : pieces) {
    const cell_kind kind = piece.how == placing::centred                               ? centred
                           : piece.how == placing::ends || piece.how == placing::point ? right
                                                                                       : left;
    const bool relative = piece.how == placing::follows || piece.how == placing::further;
    const int position =
        (relative ? behind : 0) + (s.grid.of_characters ? piece.at / 100 : s.grid.column_at(piece.at));
    behind = position + (kind == left ? static_cast<int>(piece.text.size()) : 0);
    piece.text = kind == left ? without_trailing_blanks(piece.text) : without_outer_blanks(piece.text);
    if (piece.text.empty()) continue;
    const auto away = [&](const column& c) { return std::abs(c.position - position); };
    auto found =
        std::ranges::find_if(s.columns, [&](const column& c) { return c.kind == kind && away(c) <= 1; });
    if (found == s.columns.end() && s.columns.size() < most_columns)
      found = s.columns.insert(found, {position, kind, 0});
    if (found == s.columns.end()) found = std::ranges::min_element(s.columns, {}, away);
    use(*found, piece);
  }
}

void widen(column& c, const text_piece& piece) {
  const int needed = is_date(without_outer_blanks(piece.text))
                         ? date_width
                         : std::min<int>(piece.text.size() + 1, widest_grown);
  c.width = std::max({c.width, needed, std::min(piece.limit, widest_told)});
}

void add_formats(lxw_workbook* book, cell_formats& formats, bool bold) {
  static constexpr std::uint8_t sides[kinds] = {LXW_ALIGN_LEFT, LXW_ALIGN_CENTER, LXW_ALIGN_RIGHT};
  static constexpr const char* decimals[] = {"0", "0.00", "0.0000", "0.000000"};
  const auto add = [&](cell_kind kind, const char* number) {
    lxw_format* const format = workbook_add_format(book);
    if (bold) format_set_bold(format);
    format_set_align(format, sides[kind]);
    if (number) format_set_num_format(format, number);
    return format;
  };
  for (const cell_kind kind : {left, centred, right}) {
    formats.texts[kind] = add(kind, nullptr);
    formats.dates[kind] = add(kind, "mm/dd/yyyy");
  }
  for (int n = 0; n < 4; ++n) formats.numbers[n] = add(right, decimals[n]);
  formats.dollars = add(right, "\"$\"0.00");
}

// The nearest columns of two texts may stand the other way round: of a period the last day came first.
void keep_in_order(const sheet& s, std::vector<int>& over) {
  const auto is_turned = [&](int left, int right) {
    return over[left] >= 0 && over[right] >= 0 && s.columns[left].beside[right] &&
           s.columns[left].position < s.columns[right].position &&
           s.columns[over[left]].position > s.columns[over[right]].position;
  };
  for (bool again = true; std::exchange(again, false);)
    for (int left = 0; left < std::ssize(over); ++left)
      for (int right = 0; right < std::ssize(over); ++right)
        if (is_turned(left, right)) {
          std::swap(over[left], over[right]);
          again = true;
        }
}

// What only headings have stands over a column that is free there, the nearest ones first, and makes none of
// its own. Gives that column for each; -1: it stays one.
std::vector<int> columns_under_headings(sheet& s) {
  struct way {
    int length, heading, column;
  };
  std::vector<way> ways;
  for (int n = 0; n < std::ssize(s.columns); ++n)
    for (int k = 0; k < std::ssize(s.columns); ++k)
      if (!s.columns[n].in_body && s.columns[k].in_body)
        ways.push_back({s.columns[k].distance(s.columns[n].position), n, k});
  std::ranges::stable_sort(ways, {}, &way::length);
  std::vector<int> over(s.columns.size(), -1);
  for (const way& w : ways) {
    column& below = s.columns[w.column];
    if (over[w.heading] >= 0 || below.beside[w.heading]) continue;
    over[w.heading] = w.column;
    below.beside |= s.columns[w.heading].beside;
  }
  keep_in_order(s, over);
  for (std::size_t n = 0; n < over.size(); ++n)
    if (over[n] >= 0) s.columns[over[n]].width = std::max(s.columns[over[n]].width, s.columns[n].width);
  return over;
}

bool lay_out_sheet(workbook& w, sheet& s) {
  s.cells = workbook_add_worksheet(w.book, s.name);
  if (!s.cells) return false;
  std::vector<column*> order;
  const auto over = columns_under_headings(s);
  for (column& c : s.columns)
    if (over[&c - s.columns.data()] < 0) order.push_back(&c);
  std::ranges::stable_sort(order, {}, &column::position);
  for (lxw_col_t place = 0; place < order.size(); ++place) {
    column& c = *order[place];
    c.place = place;
    worksheet_set_column(s.cells, place, place, c.width, s.formats[0].texts[c.kind]);
  }
  for (std::size_t n = 0; n < over.size(); ++n)
    if (over[n] >= 0) {
      s.columns[n].place = s.columns[over[n]].place;
      s.columns[n].shown = s.columns[over[n]].kind;
    }
  if (s.title_rows) worksheet_freeze_panes(s.cells, s.title_rows, 0);
  return true;
}

// More digits than a spreadsheet keeps stay a text, and so does what begins with zeros: it names something.
bool is_amount(const std::string& text) {
  constexpr int most_digits = 15;
  const bool is_name = text.size() > 1 && text[0] == '0' && std::isdigit(text[1]);
  return !is_name && text_is_number(text.c_str()) && text.find('/') == std::string::npos &&
         std::ranges::count_if(text, [](char c) { return std::isdigit(c); }) <= most_digits;
}

// "-$1,234.50" as the number that it is. "": it's none, or has no such sign.
std::string without_dollar_sign(std::string text) {
  const std::size_t at = text.starts_with("-$");
  if (at >= text.size() || text[at] != '$') return "";
  text.erase(at, 1);
  const bool in_cents = text.size() > 3 && text[text.size() - 3] == '.';
  return in_cents && is_amount(text) ? text : "";
}

lxw_error write_cell(sheet& s, lxw_row_t row, const column& in, const text_piece& piece) {
  const cell_formats& formats = s.formats[piece.bold];
  const lxw_col_t place = static_cast<lxw_col_t>(in.place);
  const cell_kind kind = in.shown;
  std::string text = piece.text;
  if (const std::string date(without_outer_blanks(text)); is_date(date)) {
    if (const int day = date_text_to_day(date.c_str()))
      return worksheet_write_number(s.cells, row, place, day, formats.dates[kind]);
    if (date.find_first_not_of(" /0") == std::string::npos) return LXW_NO_ERROR;
  }
  std::string number = text;
  std::erase(number, ' ');
  if (const std::string dollars = without_dollar_sign(number); kind == right && !dollars.empty())
    return worksheet_write_number(s.cells, row, place, num_text_to_double(dollars.c_str()), formats.dollars);
  if (kind == right && is_amount(number)) {
    const std::size_t point = number.find('.');
    const std::size_t digits =
        point == std::string::npos ? 0 : std::strspn(number.c_str() + point + 1, "0123456789");
    return worksheet_write_number(s.cells, row, place, num_text_to_double(number.c_str()),
                                  formats.numbers[std::min<std::size_t>((digits + 1) / 2, 3)]);
  }
  std::ranges::replace(text, '\xFE', ',');
  std::ranges::transform(text, text.begin(), shown_as);
  return worksheet_write_string(s.cells, row, place, to_utf8(text).c_str(), formats.texts[kind]);
}

// A line gives a row. A text whose cell is taken goes to the row below, so that none is lost.
bool write_line(sheet& s, const std::string& line) {
  std::vector<int> taken;
  bool written = true;
  for_cells(s, line, [&](const column& c, const text_piece& piece) {
    if (std::ranges::count(taken, c.place)) {
      ++s.row;
      taken.clear();
    }
    taken.push_back(c.place);
    written &= write_cell(s, s.row, c, piece) == LXW_NO_ERROR;
  });
  s.row += !taken.empty();
  return written;
}

template <class Use>
bool for_lines(output_job& job, workbook& w, const Use& use) {
  report_page page;
  for (int number = 0; number < job.pages->pages; ++number) {
    if (job.stop) return false;
    if (!job.pages->read(number, page)) return fail_output(job, errno);
    for (int n = 0; n < std::ssize(page.lines); ++n) {
      sheet& s = w.sheets[page.lines[n].starts_with(summary_mark)];
      s.grid = grid_of(page.look);
      if (!use(s, page.lines[n], n < page.look.heading_lines)) return false;
    }
  }
  return true;
}

// The rows wait in a temporary file and are copied to another. The library doesn't look whether those writes
// succeed, and would pack half a sheet.
bool has_room(const sheet& s) {
  constexpr int other_parts = 1 << 20;
  if (!s.cells) return true;
  std::FILE* const rows = s.cells->optimize_tmpfile;
  return rows && !std::fflush(rows) && !std::ferror(rows) &&
         disk_free_space(P_tmpdir) > std::ftell(rows) + other_parts;
}

void drop(workbook& w) {
  for (const sheet& s : w.sheets)
    if (s.cells && s.cells->optimize_tmpfile) std::fclose(s.cells->optimize_tmpfile);
  lxw_workbook_free(w.book);
}

bool measure_line(sheet& s, const std::string& line, bool in_heading) {
  const bool body_begun = std::ranges::any_of(s.columns, &column::in_body);
  bool any = false;
  std::bitset<most_columns> filled;
  for_cells(s, line, [&](column& c, const text_piece& piece) {
    widen(c, piece);
    c.in_body |= !in_heading;
    any = true;
    if (&c != &s.title) filled.set(&c - s.columns.data());
  });
  for (std::size_t n = 0; n < s.columns.size(); ++n)
    if (filled[n]) s.columns[n].beside |= filled;
  s.title_rows += any && in_heading && !body_begun;
  return true;
}

bool fill(output_job& job, workbook& w) {
  for (const bool bold : {false, true}) add_formats(w.book, w.formats[bold], bold);
  for (sheet& s : w.sheets)
    if ((&s == w.sheets || !s.columns.empty() || s.title.width) && !lay_out_sheet(w, s))
      return fail_output(job, errno);
  const bool written = for_lines(job, w, [&](sheet& s, const std::string& line, bool) {
    if (write_line(s, line)) return true;
    job.failure = "The report has more lines than a spreadsheet takes.\rSend it to a csv file instead.";
    return false;
  });
  return written && (std::ranges::all_of(w.sheets, has_room) || fail_output(job, ENOSPC));
}

}

bool write_workbook(output_job& job) {
  workbook w;
  if (!for_lines(job, w, measure_line)) return false;
  lxw_workbook_options options{.constant_memory = LXW_TRUE};
  w.book = workbook_new_opt(host_path(job.draft.c_str()).c_str(), &options);
  if (!w.book) return fail_output(job, ENOMEM);
  if (!fill(job, w)) {
    drop(w);
    return false;
  }
  return workbook_close(w.book) == LXW_NO_ERROR || fail_output(job, errno ? errno : EIO);
}

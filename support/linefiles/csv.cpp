#include "csv.h"

#include <utility>

#include "platform/code_page.h"
#include "textops/textops.h"

namespace {

constexpr char mark[] = "\xEF\xBB\xBF";  // of UTF-8

void skip_mark(std::istream& in) {
  for (const char* c = mark; *c; ++c) {
    if (in.peek() != static_cast<unsigned char>(*c)) break;
    in.get();
  }
}

// Up to the quote that ends it; two of them stand for one. A line end in it is a blank.
void read_quoted(std::istream& in, csv_row& row, std::string& cell, int& line_ends) {
  for (int c; (c = in.get()) != EOF;) {
    if (c == '"' && in.peek() != '"') return;
    if (c == '"') in.get();
    if (c == '\n') ++line_ends;
    cell += c == '\n' || c == '\r' ? ' ' : static_cast<char>(c);
  }
  row.whole = false;
}

// The cells of one line of the file, or of several when a quoted cell holds line ends.
int read_row(std::istream& in, csv_row& row) {
  int lines = 0;
  std::string cell;
  const auto end_cell = [&] { row.cells.push_back(trimmed(from_utf8(std::exchange(cell, "")))); };
  for (;;) {
    const int c = in.get();
    if (c == '"' && trimmed(cell).empty()) {
      cell.clear();
      read_quoted(in, row, cell, lines);
    } else if (c == ',') {
      end_cell();
    } else if (c == '\n' || c == EOF) {
      end_cell();
      return lines + (c == '\n');
    } else if (c != '\r') {
      cell += static_cast<char>(c);
    }
  }
}

}

bool read_csv_row(std::istream& in, csv_row& row) {
  if (!row.line) {
    row.line = 1;
    skip_mark(in);
  }
  for (int next = row.line + std::exchange(row.lines, 0);;) {
    if (in.peek() == EOF) return false;
    row = {.line = next};
    row.lines = read_row(in, row);
    next += row.lines;
    if (std::ranges::any_of(row.cells, [](const std::string& cell) { return !cell.empty(); })) return true;
  }
}

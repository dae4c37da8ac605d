// Comma-separated files as spreadsheets write them: cells in quotes, which may hold commas and line ends, and
// UTF-8 with its mark or without.
#pragma once
#include <istream>

struct csv_row {
  int line = 0, lines = 0;         // of the file: on which it begins, from 1, and how many it takes
  std::vector<std::string> cells;  // without blanks around them
  bool whole = true;               // false: the file ends inside a quoted cell
};
// The next row behind the one given, which is a new one at first. Empty ones are passed over. False: the end.
bool read_csv_row(std::istream&, csv_row&);

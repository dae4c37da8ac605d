// Makes a header of constants from each table's text.
//
//   table_constants OUT TEXTS [FAMILY...]      writes OUT/tables/NAME.h for TEXTS/NAME.table
//
// A FAMILY is the folder of a kind of companies that lays out some of the tables anew.
// A header that stays the same isn't touched, so that only what uses a changed table is built again.
#include <filesystem>
#include <fstream>
#include <set>
#include <sstream>
#include "table_text.h"

namespace {
// Each step replaces or extends the one before: a text's width takes the place of the kind's
// meaning, a target the place of both, and "lines" and the column's own note are put around that.
// A text of up to 30 characters with lines and the note "names" gives "// lines, up to 30
// characters: names".
std::string note_of(const table_column& column) {
  const bool is_text = column.where == table_column::text;
  std::string note = column.kind->meaning;
  if (is_text && column.width) note = "up to " + std::to_string(column.width) + " characters";
  if (is_text && note == "date") note = "MMDDYYYY";
  if (!column.target.empty()) note = "-> " + column.target;
  if (column.lines) note = note.empty() ? "lines" : "lines, " + note;
  if (!column.note.empty()) note += (note.empty() ? "" : ": ") + column.note;
  return note.empty() ? "" : "  // " + note;
}

void write_columns(std::ostream& out, const table_text& table, table_column::section where,
                   const char* name) {
  // The struct opens at the first column of the section, so that a section without columns leaves
  // no empty struct in the header.
  bool any = false;
  for (const table_column& column : table.columns) {
    if (column.where != where) continue;
    if (!any) out << "\n  struct " << name << " {\n";
    any = true;
    if (where == table_column::fixed)
      out << "    static constexpr fixed_place " << column.name << "{" << column.field << ", " << column.width
          << ", " << (column.kind->is_signed ? "true" : "false") << "};";
    else
      out << "    static constexpr int " << column.name << " = " << column.field << ";";
    out << note_of(column) << "\n";
  }
  if (any) out << "  };\n";
}

void write_items(std::ostream& out, const table_column& column) {
  // A std::string, so that characters are compared and not two pointers. The kind's meaning has to
  // stay "bits" in table_text.cpp, or the masks would come out as decimal ints.
  const bool bits = column.where == table_column::fixed && column.kind->meaning == std::string("bits");
  out << "\n  struct " << column.name << " {\n";
  for (const named_number& item : column.items) {
    out << "    static constexpr "
        << (!bits               ? "int "
            : column.width == 8 ? "std::uint64_t "
                                : "std::uint32_t ")
        << item.name << " = ";
    // Back to std::dec at once: the stream would stay hexadecimal, and the index numbers that
    // header_of writes later would come out wrong.
    if (bits)
      out << "0x" << std::hex << item.number << std::dec;
    else
      out << item.number;
    out << ";" << (item.note.empty() ? "" : "  // " + item.note) << "\n";
  }
  out << "  };\n";
}

std::string header_of(const table_text& table) {
  std::ostringstream out;
  std::istringstream description(table.note);
  // A description can have several lines, and each needs its own // or it would be read as code.
  for (std::string line; std::getline(description, line);) out << "// " << line << "\n";
  out << "// Made from " << table.file
      << ": change it there.\n#pragma once\n#include \"slotio/slotio.h\"\n\nstruct " << table.constants
      << " {\n";
  // A company may have a table under another number: only the data dictionary is table 1 everywhere.
  if (table.number == 1 || table.single)
    out << "  static constexpr int " << (table.single ? "record" : "table") << " = " << table.number << ";\n";
  else if (table.number)
    out << "  static constexpr char table[] = \"" << table.name << "\";  // for dadfil\n";
  write_columns(out, table, table_column::text, "text");
  write_columns(out, table, table_column::value, "value");
  write_columns(out, table, table_column::fixed, "fixed");
  // Each struct of items takes its column's name and stands beside text, value, fixed and index,
  // so no column may be called like one of these.
  for (const table_column& column : table.columns)
    if (!column.items.empty()) write_items(out, column);
  if (!table.indexes.empty()) out << "\n  struct index {\n";
  for (const table_index& index : table.indexes)
    out << "    static constexpr int " << index.name << " = " << index.number << ";"
        << (index.note.empty() ? "" : "  // " + index.note) << "\n";
  if (!table.indexes.empty()) out << "  };\n";
  out << "};\n";
  return out.str();
}

// True also when the file already holds the text, since nothing is left to do. The flush brings a
// failed write to light before the result is given.
bool write_if_changed(const std::filesystem::path& path, const std::string& text) {
  std::ifstream old(path, std::ios::binary);
  if (old && std::string(std::istreambuf_iterator<char>(old), {}) == text) return true;
  old.close();
  std::ofstream out(path, std::ios::binary);
  out << text;
  return out.flush().good();
}
}

int main(int count, char** arguments) {
  if (count < 3) {
    std::fputs("table_constants OUT TEXTS [FAMILY...]\n", stderr);
    return 2;
  }
  std::vector<table_text> tables;
  // Folders build on those before them: the first is read with no standard tables, the second
  // against the first's, a third against both.
  for (int n = 2; n < count; ++n) {
    std::vector<std::string> errors;
    const std::vector<table_text> more = read_table_texts(arguments[n], errors, tables);
    for (const std::string& error : errors) std::fprintf(stderr, "%s/%s\n", arguments[n], error.c_str());
    // An error in any folder ends the run before a header is written.
    if (!errors.empty()) return 1;
    tables.insert(tables.end(), more.begin(), more.end());
  }

  const std::filesystem::path folder = std::filesystem::path(arguments[1]) / "tables";
  std::error_code ignored;
  std::filesystem::create_directories(folder, ignored);
  std::set<std::string> made;
  for (const table_text& table : tables) {
    const std::string file = table.constants + ".h";
    made.insert(file);
    if (write_if_changed(folder / file, header_of(table))) continue;
    std::fprintf(stderr, "%s can't be written\n", (folder / file).c_str());
    return 1;
  }
  // Headers whose text is gone are removed, and so is any other file put here by hand. This comes
  // last, when "made" knows the headers of all folders.
  for (const auto& entry : std::filesystem::directory_iterator(folder, ignored))
    if (!made.count(entry.path().filename())) std::filesystem::remove(entry.path(), ignored);
  return 0;
}

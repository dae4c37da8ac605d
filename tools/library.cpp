// Writes the system library, from which companies take the definitions of their tables, and all screens and
// print programs are opened.
//
//   library TEXTS PICTURES MODULES FILE [STANDARD]
//
// TEXTS is a folder with tables, screens and reports; MODULES holds the modules that the screens name. The
// library of another family of companies has what differs from the STANDARD texts; it may lack any folder.
//
// The record manager itself writes the file, so it is always of the format that it reads.
#include <filesystem>
#include <fstream>
#include "alerts/alerts.h"
#include "exports.h"
#include "platform/code_page.h"
#include "record/record.h"
#include "screen/pictures.h"
#include "scriptcomp/scriptcomp.h"
#include "slotio/slotio.h"
#include "tables/dd.h"
#include "tables/rep_vars.h"
#include "tools/reports/report_columns.h"
#include "tools/screens/screen_text.h"
#include "tools/tables/table_text.h"

namespace {
std::string capitals(std::string name) {
  for (char& c : name)
    if (c >= 'a' && c <= 'z') c -= 'a' - 'A';
  return name;
}

// Item n of a list, which grows as needed.
std::string& item(std::vector<std::string>& list, int n) {
  if (static_cast<int>(list.size()) < n) list.resize(n);
  return list[n - 1];
}

void put_list(record_buffer* r, int field, const std::vector<std::string>& list) {
  std::string all;
  for (std::size_t n = 0; n < list.size(); n++) all += (n ? "\xFF" : "") + list[n];
  occ_put_text(r, field, 0, all.c_str());
}

// A field's name is its text's, or its value's where it has no text; all others are further names.
void put_columns(record_buffer* r, const table_text& table) {
  std::vector<std::string> names, types, targets, more;
  for (const bool values : {false, true})
    for (const table_column& column : table.columns) {
      if (column.secret || (column.where != table_column::text) != values) continue;
      const std::string name = capitals(column.name), type = std::to_string(type_for_reports(column)),
                        target = capitals(column.target);
      const bool relation = column.kind->type == type_relation;
      if (!values || (relation && item(names, column.field).empty())) {
        item(names, column.field) = name;
        item(types, column.field) = type;
        if (relation) item(targets, column.field) = target;
      } else {
        const int width = column.where == table_column::fixed ? column.width : 0;
        more.push_back(name + ":" + std::to_string(column.field) + ":" + std::to_string(width) + ":" + type +
                       ":" + target + (width && !column.kind->is_signed ? ":u" : ""));
      }
    }
  put_list(r, dd::text::fields, names);
  put_list(r, dd::text::types, types);
  put_list(r, dd::text::targets, targets);
  put_list(r, dd::text::more_fields, more);
}

void put_indexes(record_buffer* r, const table_text& table) {
  std::vector<std::string> segments, names;
  for (const table_index& index : table.indexes) {
    item(names, index.number) = capitals(index.name);
    std::string& all = item(segments, index.number);
    for (const index_segment& s : index.segments) {
      all += (all.empty() ? "" : ";") + std::to_string(static_cast<std::int16_t>(s.field)) + ":" +
             std::to_string(s.type) + ":" + std::to_string(s.length);
      if (*s.codes) all += std::string(":") + s.codes;
    }
  }
  put_list(r, dd::text::segments, segments);
  put_list(r, dd::text::indexes, names);
}

bool put_table(int db, const table_text& table) {
  record_buffer* r = rcalc(db, dd::table);
  if (!r) return false;
  put_fixed_int(r, dd::fixed::type, dd::type::table);
  put_fixed_int(r, dd::fixed::number, table.number);
  occ_put_text(r, dd::text::name, 1, capitals(table.name).c_str());
  put_columns(r, table);
  put_indexes(r, table);
  for (const table_index& index : table.indexes) {
    mem_block* made = ixbuild(db, table.number, r, index.number, table.name.c_str());
    if (!made) {
      rcdmp(r);
      return false;
    }
    rcdmp(made);
  }
  return rcwrtd(db, r) != 0;
}

bool put_screen_definition(int db, const screen_text& screen) {
  record_buffer* r = rcalc(db, dd::table);
  if (!r) return false;
  put_fixed_int(r, dd::fixed::type, dd::type::screen);
  put_fixed_int(r, dd::fixed::number, screen.number);
  put_screen(r, screen);
  return rcwrtd(db, r) != 0;
}

// NAME-2.png is the second form of the picture NAME. pictures.sh renders four pixels for each of the design.
bool put_picture_file(int db, const std::filesystem::path& file) {
  std::string name = file.stem();
  int type = 1;
  if (const std::size_t dash = name.find('-'); dash != std::string::npos) {
    type = std::atoi(name.c_str() + dash + 1);
    name.resize(dash);
  }
  std::ifstream bytes(file, std::ios::binary);
  return store_picture(db, name.c_str(), type, {std::istreambuf_iterator<char>(bytes), {}}, "", 4) != 0;
}

std::string text_in(const std::filesystem::path& file) {
  std::ifstream in(file, std::ios::binary);
  return from_utf8(std::string(std::istreambuf_iterator<char>(in), {}));
}

// Those of a family's own folder, library/seed/reports, come before those that all have.
std::filesystem::path sections_beside(const std::filesystem::path& program, const std::string& name) {
  const std::filesystem::path own = program.parent_path() / (name + ".sections");
  return exists(own) ? own : program.parent_path().parent_path().parent_path() / "reports" / own.filename();
}

// A line "! with NAME" puts the sections of NAME.sections behind the program.
std::string program_text(const std::filesystem::path& file) {
  constexpr std::string_view with = "\n! with ";
  std::string text = text_in(file);
  for (std::size_t at = 0; (at = text.find(with, at)) != text.npos;) {
    at += with.size();
    text += text_in(sections_beside(file, text.substr(at, text.find('\n', at) - at)));
  }
  return text;
}

bool compiles(const std::filesystem::path& file) {
  char error[300];
  zex_program* const program = zex_compile(program_text(file).c_str(), error, sizeof error - 1);
  if (!program) show_alert(alert::plain, (file.filename().string() + ", " + error).c_str());
  zex_free(program);
  return program;
}

using folder = std::filesystem::path;

std::vector<folder> files_in(const folder& where, const char* extension = "") {
  std::vector<folder> files;
  std::error_code missing;
  for (const auto& file : std::filesystem::directory_iterator(where, missing))
    if (!*extension || file.path().extension() == extension) files.push_back(file.path());
  return files;
}

bool put_tables(int db, const std::vector<table_text>& tables) {
  return std::ranges::all_of(tables, [&](const table_text& table) {
    return table.number <= dd::table || table.single || put_table(db, table);
  });
}

bool put_screens(int db, const std::vector<screen_text>& screens) {
  return std::ranges::all_of(screens, [&](const screen_text& s) { return put_screen_definition(db, s); });
}

// Programs of a family's library read the tables that all have, too. So they are tried where both are.
bool try_programs(std::vector<table_text> tables, const std::vector<table_text>& standard,
                  const std::vector<screen_text>& screens, const folder& reports,
                  const std::string& library) {
  for (const table_text& table : standard)
    if (!std::ranges::count(tables, table.number, &table_text::number)) tables.push_back(table);
  const std::string trial = folder(library).replace_extension(".trial");
  const bool good = make_filled_database(from_utf8(trial).c_str(), [&](int db) {
    return put_tables(db, tables) && put_screens(db, screens) &&
           std::ranges::all_of(files_in(reports, ".zex"), compiles);
  });
  std::filesystem::remove(trial);
  return good;
}

bool write_library(const std::vector<table_text>& tables, const std::vector<table_text>& standard,
                   const std::vector<screen_text>& screens, const folder& pictures, const folder& reports,
                   const char* path, std::vector<std::string>& errors) {
  return make_filled_database(from_utf8(path).c_str(), [&](int db) {
    if (!put_tables(db, tables) || !put_screens(db, screens)) return false;
    for (const folder& file : files_in(pictures))
      if (!put_picture_file(db, file)) return false;
    for (const folder& file : files_in(reports, ".zex"))
      if (!store_program(db, file.stem().c_str(), "", program_text(file))) return false;
    return put_report_columns(db, tables, standard, text_in(reports / "columns.txt"), errors);
  });
}
}

int main(int count, char** arguments) {
  if (count != 5 && count != 6) {
    std::fputs("library TEXTS PICTURES MODULES FILE [STANDARD]\n", stderr);
    return 2;
  }
  const folder texts = arguments[1];
  put_log_into("/dev/null");
  std::vector<std::string> errors;
  std::vector<table_text> standard;
  if (count == 6) standard = read_table_texts((folder(arguments[5]) / "tables").c_str(), errors);
  std::vector<table_text> tables;
  if (std::filesystem::exists(texts / "tables"))
    tables = read_table_texts((texts / "tables").c_str(), errors, standard);
  for (const table_text& table : standard)  // holds the columns of the others
    if (table.name == rep_vars::table) tables.push_back(table);
  load_modules(arguments[3]);
  std::vector<screen_text> screens = read_screen_texts((texts / "screens").c_str(), errors);
  if (errors.empty())
    for (screen_text& screen : screens) lay_out(screen, errors);
  const std::string library = std::filesystem::absolute(arguments[4]);
  if (errors.empty() && !try_programs(tables, standard, screens, texts / "reports", library))
    errors.push_back("its programs can't be compiled");
  if (errors.empty() &&
      !write_library(tables, standard, screens, arguments[2], texts / "reports", library.c_str(), errors))
    errors.push_back(library + " can't be written");
  for (const shown_text& shown : take_shown()) errors.push_back(shown.text);
  for (const std::string& error : errors) std::fprintf(stderr, "%s\n", error.c_str());
  return errors.empty() ? 0 : 1;
}

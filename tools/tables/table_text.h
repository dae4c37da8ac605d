// Reads the texts that define tables (library/tables/README.md tells how to write one).
//
//   std::vector<std::string> errors;
//   std::vector<table_text> all = read_table_texts("library/tables", errors);
//
// Errors name file, line and cause: "nv.table:12: field 5 has two texts, ordered and shipped". Texts with
// errors are in the result as far as they could be read. Needs none of the suite's libraries, since these are
// built with the constants that come from the texts.
//
// The folder of another family of companies may lay out standard tables anew, and refer to the others:
//
//   read_table_texts("library/seed/tables", errors, all);
#pragma once
#include "keytrees/keytrees.h"

// Types by which report programs know a column.
enum column_type {
  type_byte = 1,
  type_word,
  type_long,
  type_double_int,
  type_float,
  type_double,
  type_string = 8,
  type_date = 10,
  type_relation
};

// How a column is to be read.
struct column_kind {
  const char* name;
  const char* places;  // where it may stand: t, v, f for texts, values, fixed
  int width;           // bytes at a fixed place; 0: must be given
  const char* widths;  // that may be given there
  bool is_signed;
  int type;             // for report programs: of a text, of a value
  const char* meaning;  // for the constants' comments
};

struct named_number {
  std::string name, note;
  std::uint64_t number;
  int line;
};

struct table_column {
  enum section { text, value, fixed };
  section where;
  int field, line;
  std::string name, note;
  const column_kind* kind;
  int width;                        // of a text: its longest, 0 any length; at a fixed place: bytes
  bool lines, secret;               // one item a line; unknown to report programs
  std::string target;               // table that a record address leads to, "" any
  std::vector<named_number> items;  // bits of a fixed column, occurrences of another
};

struct table_index {
  int number, line;
  std::string name, note;
  std::vector<index_segment> segments;
};

struct table_text {
  std::string file, note, name, constants;
  int number, line;  // 0: records that lie in another table
  bool single;       // a one-of-a-kind record
  std::vector<table_column> columns;
  std::vector<table_index> indexes;
};

// Names as constants: small letters, "_" for blanks.
std::vector<table_text> read_table_texts(const char* folder, std::vector<std::string>& errors,
                                         const std::vector<table_text>& standard = {});

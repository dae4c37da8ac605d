// Data as users name it, "NAME OF NAME", and as programs do: "$CUSTOMER OF NV->NAME OF NAME$".
//
//   SHIP VIA OF NV                    a field of a file; "$" around it may be left out
//   CUSTOMER OF NV->NAME OF NAME      through a relation
//   SHIPPED(3) OF NV                  of line 3; without, a field that has lines stands for each in turn
//   5 OF SCREEN                       what the user has typed into prompt 5 of the launch screen
//   TOTAL OF NV - PAID OF NV          within any expression of the report language
//
// A report goes through one file, its select file. All others are reached through relations, which needn't be
// named: from invoices "NAME OF NAME" is the customer's.
#pragma once
#include "definition.h"
#include "lookup.h"
#include "record/record.h"

// Where a text is looked up, and what was found on the way.
struct data_words {
  const data_lookup& lookup;
  int database = 0;
  std::string select_file;               // what the report goes through; empty: not known yet
  bool select_file_given = false;        // by the user
  bool by_postings = false;              // AMOUNT OF TJ is named: accounts are those of all postings
  std::vector<std::string> totals = {};  // in capitals: their names come before those of fields
  std::map<std::string, std::string> total_shapes = {};  // see know_totals

  std::vector<std::string> messages;      // what is wrong, in words for the user
  std::vector<std::string> files;         // that were named, in order
  std::vector<std::string> declarations;  // that the translations need
  int unresolved = 0;                     // references that no relation reaches
  int first_lines = 0;                    // that would show only the first of a record's lines
  bool multiple = false;                  // one of them has lines
};

enum class translate_mode { plain, hot_spot, end_test, told_if };

struct translated {
  std::string text;
  int type = 0, size = 0;   // of a single field, as scripttypes.h tells types; 0: the compiler knows
  std::string mask, title;  // that go with the field
};
translated translate(data_words&, const std::string& text, translate_mode = translate_mode::plain);

// Its first step: "$" stands around what names data.
std::string mark_references(const data_words&, const std::string& text);

// "CUSTOMER OF NV", which is a record, becomes "CUSTOMER OF NV->NAME OF NAME"; all else stays as it is.
std::string with_field_behind(const data_lookup&, const std::string& text);

// Subtotals as they are meant. Behind a group its own data is printed, OLD(CITY OF NAME), and not that of the
// next one; above it that of the group that begins. What the report is sorted by ends a group when it
// changes.
void settle_subtotals(report_definition&, const data_lookup&);

// Program text that is 0 when the lines of what is named have come to their end. Empty: it has no lines.
std::string get_eof_test(const data_words&, const std::string& text);

// Program text that is 0 where a column that names nothing else has no value. Empty: it always has one.
std::string told_if(const data_words&, const std::string& text);
// "CITY OF NAME" of "OLD(CITY OF NAME)", as subtotals ask for it; any other text as it is.
std::string without_old(const std::string& text);

// The whole definition: all its translations, types and declarations, and the file that it goes through when
// the user has named none. Gives what is wrong; what can't be reached has an empty translation then.
std::vector<std::string> resolve_definition(report_definition&, const data_lookup&, int database);

// Of the whole report, in capitals. What a subtotal prints or asks for may be called like a field.
std::vector<std::string> names_of_totals(const report_definition&);

void set_segment_types(report_definition&, int database);  // of what the report is sorted by

// Makes the report's own variables and totals known to the compiler, and forgets those of the one before.
void declare_names(const report_definition&, int database);

// Whether a program names data of a file, outside of its texts.
bool reads_file(const std::vector<std::string>& program, const std::string& file);

// The select index must lead to the select file. Empty: it is sound.
std::string index_fault(const report_definition&, const data_lookup&, int database);
struct named_index {
  std::string file, index;  // the file is empty when only the index was named
};
named_index index_of_text(const std::string& text);  // "NAME, CODE" or "CODE OF NAME" or "CODE"
record_ptr open_index(int database, const named_index&);

// The name of a variable or total: a letter, then letters, digits and '_'.
bool is_program_name(const std::string&);

// "3 OF SCREEN" and "$prompt 03 of rg_report$" name a field of the launch screen by its place: `place_now`
// tells where that one stands when others were put in or taken out.
std::string with_launch_fields_moved(const std::string& text, const std::function<int(int)>& place_now);

// What stands between two "$", or two quotes, isn't searched.
std::size_t find_outside(const std::string& text, const std::string& what, std::size_t from = 0);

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

// Amounts that data is compared with. The shape, "#,###^##", is that of the data, and of a total's column.
std::string shape_of_data(const data_words&, const report_definition&, const std::string& text);
// The same for a number that is typed: a margin of 20 percent is 20, not 20.00, and behind "/ 100" it means
// what it says.
std::string shape_of_typed(const data_words&, const report_definition&, const std::string& compared);
// What a date is compared with must be one: else it's before all days, and the report shows everything. And
// an amount of 500,50 isn't 50050.
std::string value_fault(const std::string& text, const std::string& shape);  // empty: it is sound
std::string fault_of_compared_days(const data_words&, const std::string& text);  // "DATE OF NV >= 12/29"

// "DATE OF NV > 30", but for what stands in further brackets. "->" leads from file to file.
bool compares(const std::string& text);
std::string without_comparisons(std::string text);  // those in brackets: they only choose
// What is multiplied or divided has its own decimals, and the time between two days is a number; empty: it is
// neither, or there's no telling.
std::string shape_of_product(const data_words&, const report_definition&, const std::string& text,
                             bool has_fractions);
void fit_products(const data_words&, report_definition&);  // to the decimals with which they are printed
// AMOUNT OF NV - SHIPPED OF NV * COST OF INVENTORY takes ten thousandths from cents: those are multiplied. So
// is what cents divided by a quantity would lose.
std::string with_terms_alike(const data_words&, const report_definition&, const std::string& text);
// What a formula is compared with: in PROFIT * 100 / SALES > 20 stands 20, in TOTAL OF NV > 20.00 are 2000
// cents, and a price has more decimals than an amount. False: there is no telling, and both stay.
bool make_sides_alike(const data_words&, const report_definition&, std::string& left, std::string& right);
// The same between two that are compared: `value` is what the program has for `text`.
std::string as_exact_as(const data_words&, const report_definition&, const std::string& text,
                        const std::string& other, const std::string& value);
bool is_figure(const data_words&, const report_definition&, int column);  // not a code, text or date
bool is_code(const data_words&, const report_definition&, int column);    // or a text, whatever it looks like
// A program counts 1,234.56 as 123456. Printed as "#,###", or with other decimals than it has, it is the same
// amount all the same: `value` is what the program prints of a column, or of what was told as `text`.
std::string column_as_printed(const data_words&, const report_definition&, int column,
                              const std::string& value);
std::string data_as_printed(const data_words&, const report_definition&, const std::string& text,
                            const std::string& shape, const std::string& value);
std::string amount_as_typed(const std::string& text, const std::string& shape);  // "1,000" becomes "1000.00"
std::string amount_for_program(const std::string& text, const std::string& shape);  // and that 100000
std::string with_amounts_compared(const data_words&,
                                  const std::string& marked);  // "$TOTAL OF NV$ > 500.00", too
void know_totals(data_words&, const report_definition&);       // for amounts that they are compared with
// "IF TOTAL OF NV > 300 DATA = 1" asks for 300.00, and says so.
std::string with_amounts_typed(const data_words&, const std::string& text);
// In "(DATE OF NV >= 11/1/2026) * TOTAL OF NV" stands a day, and no division.
std::string with_days_quoted(const std::string& text);
int asked_prompt(const std::string& text);  // the number in "1 OF SCREEN"; 0: the text is something else
// The same for "1 OF SCREEN", whose prompt may take fewer decimals than the data has, or any text.
std::string amount_from_prompt(const report_definition&, const std::string& text,
                               const std::string& translation, const std::string& shape);
// How a value prints that is typed into a prompt with this mask, and all that the report prints of them: the
// launch screen may be made last.
std::string shape_of_asked(const std::string& mask);
void print_asked_as_typed(report_definition&);
// 100.00 as the default of a prompt that takes ">###.##", which holds 10000 then.
std::string default_for_prompt(const std::string& text, const std::string& mask);

// A file may hold "100000", as a program has it. On the screen that would read as another amount.
void show_amounts_with_point(report_definition&, const data_lookup&, int database);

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

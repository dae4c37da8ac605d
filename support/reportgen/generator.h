// The program of a report, in the report language (library/reports/README.md), made from its definition:
//
//   resolve_definition(d, lookup, database);            references.h
//   for (const std::string& statement : make_program(d, lookup, database)) ...
//
// make_code1 writes its head and the main loop, make_code2 what prints a record, make_code3 the filters,
// subtotals, heading and launch screen. A definition is written by users, and its texts may hold anything:
// what isn't meant as program text (data, freeform code, the functions of prompts) goes through `quoted`, or
// is taken only as a name, a number or one of the known words.
#pragma once
#include <functional>
#include "layout.h"
#include "lookup.h"
#include "references.h"

std::vector<std::string> make_program(const report_definition&, const data_lookup&, int database);

// Each program begins with it. Raise it with every change of what is made: reports that were filed before
// then get their new program when they start.
constexpr int generator_version = 62;
int program_version(const std::string& program);  // 0: it isn't the designer's

// The file of a report as the designer would write it today, when its program is older; else as it is, also
// where somebody has changed that by hand or no program can be made of it.
std::string with_current_program(const std::string& file, int database);

// A definition names its company, also where that is the only one. Copied to another company, or under a new
// name, such a report is one of the company that it lies in; others open theirs by name.
void name_own_company(report_definition&, int database);

// For the parts of the generator ---------------------------------------------------------------------------

std::string quoted(const std::string& text);  // as a literal
std::string kept_sum(const std::string& sum);  // the variable with what it was behind the last group
int type_of(int database, const std::string& expression);
constexpr int a_text = 9, a_link = 11;               // of its types: scripttypes.h
bool holds_lines(const std::string& translation);    // "(MULTI"
bool is_number_of_record(const std::string&);        // which sorts and compares by its value
std::vector<std::string> references_in(const std::string& translation);  // "$TOTAL OF NV$"
std::string rewrite_multi_refs(const std::string&);  // "(MULTI" in references becomes "(MULT1"
// The terms of a sum or the factors of a product, each with the sign in front of it. Brackets, quotes and
// references stay whole.
std::vector<std::string> parts_of(const std::string& text, const char* signs);
int count_of_total(const report_definition&, const std::string& name);  // what is added to it, in all pages
// Amounts of other records, such as the customer's balance beside each of his invoices: linked_amounts.cpp.
std::string linked_amount(const data_words&, const report_definition&, const std::string& data,
                          const std::string& translation);
void part_linked_amounts(const data_words&, report_definition&);
// What a record's own amounts are multiplied with: 1 on the first line that counts them, 0 on the others.
std::string counted_on_first_line(const std::string& name, const std::string& record);

// A record without lines is taken as one whose only line is empty: the test for their end asks from the
// second one on.
std::string from_second_line(const std::string& ended);

// The field of the launch screen that a value or the end of a range is asked on, as program text; empty:
// none. Whoever leaves it empty wants all records.
std::string asked_field(const std::string& translation);
// The record that such a field asks for, as put_launch_prompt is told; empty: none, or not the same
// everywhere.
std::string asked_record(const report_definition&, const std::string& field);
std::string launch_field(int n);  // the n-th one

// A data text that assigns DATA, or decides with IF, is a statement.
bool is_statement(const std::string& translation);
std::size_t find_assigned_data(const std::string& statement, std::size_t from);  // "DATA =", or npos
std::string with_data_as(const std::string& variable, const std::string& statement);
std::string assigned_text(const std::string& statement);  // what DATA gets first; empty: nothing
std::string with_values(std::string statement,            // all that it gets, as `other` has them
                        const std::function<std::string(const std::string&)>& other);

// Columns that reckon with others (row_values.cpp): these become what they stand for in the row, or in a total.
void reckon_with_totals(report_definition&);
void write_out_linked_columns(report_definition&, const data_words&);
void take_values_of_row(report_definition&, const data_words&);

bool is_word_char(char);
// Whole words outside of quotes and references.
bool names_variable(const std::string& text, const std::string& name);
std::string with_variable(const std::string& text, const std::string& name, const std::string& other);

std::string with_fractions(std::string expression);  // divides without losing the rest
void keep_fractions(report_definition&);             // in all that needs it

// "#,###^## of ~" in the heading of a page shows two values, each in its part of the mask.
struct heading_value {
  std::string data, translation, mask;
};
std::vector<heading_value> values_of_heading(const report_definition&, int line);

// What a launch prompt shows at first. Empty where an expression must give it when the report starts.
std::string launch_default(const std::string& translation);

// A total as one page counts it.
struct page_total {
  std::string name, variable;
  int page;
};

bool names_total(const subtotal_page&, const std::string& name);  // prints it, or asks for it
std::string changing_data(const std::string& test);  // of "CHANGED(...)"; empty: it is no such test
bool asks_for_change(const std::string& test);       // is one, and nothing more
// How deep a group lies within others, by the line of the sort order that it follows; 0: there's no telling.
int depth_of(const report_definition&, const std::string& test);
void keep_groups_together(report_definition&, int database);  // by the order of the records

struct condition_line {
  std::string test, link;  // link: AND, OR, or empty behind the last of a group
  std::string asked = {};  // the launch screen's field that has the value
};

struct generator {
  const report_definition& d;
  const data_lookup& lookup;
  const int database;
  const page_layout page;
  std::vector<std::string> lines;

  // What the definition says, for all three parts
  bool wraps = false, doubles = false, gray = false, has_filters = false, exports = false;
  char export_type = 'F';
  std::string detail;
  int footer_page = 0, finish_page = 0;
  std::vector<int> heading_pages;
  std::vector<std::string> old_values;  // statements that keep what a subtotal prints later
  bool several_companies = false, multiple = false, changes_asked = false, has_hot_spots = false;
  std::string file, index_file, index;  // the select file; where its order comes from
  std::string path;                     // from there to the select file, when they differ
  std::vector<std::string> reckoned_amounts;  // of the select file's records, as programs have them
  int first_segment = 0;
  bool has_subfield = false;  // the index tells the line of each entry
  bool repeats = false;       // it may have several entries for a record
  bool sorts = false;
  std::string lines_ended;  // where a sorted record comes once for each of its lines: the test for their end
  bool lines_by_range = false;  // and only with those that are within the range
  bool each_line() const { return !lines_ended.empty(); }
  bool sorts_lines() const { return each_line() || has_subfield; }  // the sort index tells which one
  std::vector<int> unlike_filters;                                  // those that no line of a record may fail
  std::string filtered_lines_ended;    // the test for the end of the lines of which one must pass the others
  std::vector<std::string> variables;  // of each body column
  std::vector<page_total> page_totals;
  int chosen_groups = 0;  // the subtotal whose groups are the report's rows, if not all of them; 0: none
  int hot_count = 0, head_values = 0, old_links = 0;

  // What the main loop has decided
  enum class filter_pass { none, lines, by_filters, by_segments } pass = filter_pass::none;
  bool prints_lines = false;  // print_multi_data is called

  void emit(const std::string& statement) { lines.push_back(statement); }
  void emit(std::initializer_list<std::string> statements) { lines.insert(lines.end(), statements); }
  void write_freeform_section(int section);
  void rg2_breakup_line(const std::string& condition);
  void write_condition(const std::vector<condition_line>&);
  int pages() const { return static_cast<int>(d.pages.size()); }
  const subtotal_page& page_of(int p) const { return d.pages[p - 1]; }
  bool has_header() const { return !exports; }
  int length() const;       // of a page, in rows
  int body_length() const;  // the last row above the foot

  void read_definition();
  void read_page_totals();
  void read_selection();
  void read_old_values();
  void plan_lines();
  void plan_filters();
  std::vector<std::pair<std::string, std::string>> data_of_filter(int n) const;
  std::string comparison(std::string a, const std::string& sign, std::string b) const;
  std::string test_of_filter(int n, const std::string& sign) const;
  std::string opposite_test(int filter) const;
  void test_unlike_lines();

  void make_code1();
  void declare();
  void declare_columns();
  std::vector<std::pair<std::string, std::string>> own_variables() const;  // types and names
  void test_rights();
  void open_selection();
  void begin_run();
  bool goes_by_account() const;
  void select_sorted();
  void make_sort_index();
  std::string open_range(const std::string& handle);
  void skip_repeated();
  void filter_sorted();
  void enter_sorted();
  void select_directly();
  void open_companies(const std::string& restart);
  void end_loop();
  std::vector<std::string> total_names() const;
  std::vector<std::string> sums_of(const std::string& name) const;  // all that count it
  std::string linked_amount(int column) const;
  std::string counts_once_for(int column) const;
  std::vector<std::string> counted_by(const std::string& sum) const;
  void reset_total(const std::string& variable);
  std::string end_of_lines(
      const std::vector<std::pair<std::string, std::string>>& data_and_translation) const;

  void make_code2();
  void emit_link(const std::string& variable, const std::string& address, const std::string& screen,
                 const std::string& its_company);
  // The record's own amounts times `factor`, among data of its lines: see own_amounts.cpp.
  std::string with_own_amounts(const std::string& told, const std::string& factor) const;
  std::string with_own_in_sum(const std::string& told, const std::string& factor) const;
  std::string with_own_in_choice(const std::string& told, const std::string& factor) const;
  std::string with_own_in_product(const std::string& told, const std::string& factor) const;
  void read_own_amounts();
  bool tells_own_amount(const std::string& told) const;
  // Prices aren't meant: each line may add the one of its item, and each paycheck the salary. They have other
  // masks.
  bool is_money(const std::string& reference) const;
  std::string value_in_line(int column) const;
  void begin_own_amounts();
  void write_values(bool only_lines);
  void add_to_totals(bool only_lines, bool of_footer);
  void add_to_sum(const std::string& sum, int column, const std::string& value);
  void print_body(const masked_line&, bool only_lines, int first_section);
  void print_further_line();
  std::string value_of(const masked_line::value_place&) const;
  std::string printed(int column, const std::string& value) const;
  void export_record();
  void begin_exported_lines(int column);
  void count_exported(int column);
  void count_exported_record();
  std::vector<int> totals_within(int column) const;

  void make_code3();
  void write_filters();
  void write_page_tests(bool headings);
  void keep_together(int rows, const std::string& when = "");  // else the next page begins
  void keep_heading_with_record(int p);
  void write_page(int p);
  std::string with_page_totals(std::string text, int page) const;
  std::string with_outer_groups(std::string test) const;
  std::vector<int> pages_by_depth(bool headings) const;
  int page_of_chosen_groups() const;
  bool counts_total(int page, const std::string& total) const;
  std::vector<std::string> sums_below_groups() const;
  void keep_sum(const std::string& sum);
  void leave_out_group();
  void end_unprinted_group(int page);
  void write_header();
  void write_launch_screen();
};

// Print statements: `place` stands behind "??".
void print_masked(generator&, const std::string& place, const std::string& mask,
                  const std::vector<std::string>& values);
void print_either(generator&, const std::string& place, const masked_line&,
                  const std::vector<std::string>& values);
void print_line(generator&, const std::string& place, const masked_line&,
                const std::vector<std::string>& values);
// Its long texts go on below.
struct wrapped_line {
  const masked_line& line;
  std::vector<std::string> values;
  std::string place, name;                      // the latter begins those of its variables
  std::function<std::string(int item)> device;  // as linebreakxc takes it
  std::function<void(int n)> write_section;     // of freeform code, in front of or behind a statement
};
void print_wrapped(generator&, const wrapped_line&);

// A compiled program, and all that it keeps while it runs.
//
// Statements are a flat list of instructions with jumps, so that a goto needs no unwinding. Their expressions
// are trees of limited depth, each node with the function that gives its value. Nothing that a program
// computes is ever taken for a pointer or used unchecked as a place: whatever compiles is safe to run.
#pragma once
#include <deque>
#include <map>
#include <optional>
#include <set>
#include <unordered_map>
#include "record/record.h"
#include "scriptcomp.h"

// With these, and those of variables and sorting, no program can fill the station's memory.
constexpr std::size_t longest_text = 32000, longest_program = 1 << 20;
constexpr std::size_t most_kept_values = 1000, most_tables = 200;

struct node;
using evaluator = zex_value (*)(zex_program&, const node&);

// Data -----------------------------------------------------------------------------------------------------

struct column {
  enum places : std::uint8_t { text, value, fixed, derived } place = text;
  int field = 0, width = 0;  // of a derived one: the text field that has as many lines
  zex_type type = zex_type::text;
  bool has_sign = true;
  zex_value (*derive)(zex_program&, const record_buffer*, int occurrence) = nullptr;
};

// One "column of table" of a reference. All but the last lead to the record of the next.
struct reference_step {
  static constexpr int screen = -1, settings = -2;
  int table;  // in zex_program::tables, or one of these
  column what;
  const node* occurrence = nullptr;
  const node* prompt = nullptr;  // of the screen: which
};
constexpr int longest_path = 8;

struct used_table {
  std::string name;
  int database = 0, number = 0;  // as last looked up
  record_ptr current;
};

struct sort_entry {
  std::string key;  // compares byte by byte
  mlDMA address;
  std::uint16_t subfield, database;
};

struct temporary_index {
  std::vector<int> segments;  // key_type
  std::vector<sort_entry> entries;
  std::map<std::pair<int, mlDMA>, int> places;  // of records whose lines are sorted: the first one met is 1
  std::size_t bytes = 0;
  bool sorted = true;
};
namespace key_type {
enum : int { word = 2, lword, doubleint, float32, float64, buffer, text, sub_number = 12, database = 13 };
}

struct selection {
  bool open = false;
  int table = 0, database = 0;
  record_ptr index;  // its handle; null: the temporary index
  std::uint8_t key[most_key_bytes + 8] = {};
  std::size_t position = 0;  // in the temporary index, or in `by_value`: behind the entry read last
  bool backwards = false, at_start = true, at_end = false;
  std::optional<zex_value> from;  // what restart has asked for
  std::string form_from, form_to;  // only documents with these numbers; empty: all records
  bool counts_digits = false;      // 999 comes before 1000
  struct element {
    std::string key;
    mlDMA address;
  };
  std::vector<element> by_value;  // the whole index in that order, since the walk began
};

// Code -----------------------------------------------------------------------------------------------------

struct node {
  evaluator evaluate = nullptr;
  zex_type type = zex_type::none;
  int size = 0;    // of a text: its declared capacity
  int number = 0;  // of the variable, slot, table, label or comparison
  int depth = 1;
  zex_value constant;  // also the name of a function
  std::vector<const node*> parts;
  std::vector<reference_step> path;
  std::shared_ptr<const zex_function> function;
};

struct variable {
  zex_type type;
  int count = 0;  // of an array
  int capacity = 0;
  int first = 0;  // of its cells
};

enum class op : std::uint8_t {
  evaluate,
  assign,
  jump,
  jump_unless,
  for_first,  // value, limit, step; jumps when there's nothing to do
  for_next,
  call,
  go_back,
  end,
  launch
};

struct instruction {
  op what;
  int line;
  const node *target = nullptr, *value = nullptr, *limit = nullptr, *step = nullptr;
  int to = 0;    // instruction
  int loop = 0;  // in zex_program::loops
};

// What OLD keeps and CHANGED compares, under the text of their argument.
struct kept_value {
  std::optional<zex_value> old;
  zex_value last;
  std::uint64_t asked_in = 0;  // zex_program::record_count; 0: not yet
  bool differs = false;
};

struct zex_program {
  std::deque<node> nodes;
  std::vector<instruction> code;
  std::vector<int> labels;  // their instructions
  std::vector<variable> variables;
  std::vector<used_table> tables;
  std::vector<std::string> lines;
  std::string screen_name;

  std::vector<zex_value> cells;
  struct loop_bounds {
    zex_value limit, step;
  };
  std::vector<loop_bounds> loops;
  int main_goes_on = 0, entry_table = -1;

  // The run
  int line = 0, runs = 0;  // within one another
  bool cancelled = false, halted = false, ended = false;
  int jumps = 0, looks_since_cancel = 0, escaped_before = 0, screens_left_open = 0;
  std::uint32_t looked_at = 0;  // for a cancel, by clock_ms
  std::int64_t steps_left = INT64_MAX;
  std::vector<int> faulty_lines;  // each is told once
  std::set<std::string> missing;  // and so is each function that nobody provides
  zex_watch (*watcher)(int, const char*) = nullptr;

  // Records
  std::deque<selection> selections;  // handle 1 first
  temporary_index sorted;
  std::map<std::string, std::unordered_map<std::uint64_t, int>> met;  // by FIRST_TIME, with the first line
  // Since KEEP_MET: under which of the name's parts, and which record
  std::map<std::string, std::vector<std::pair<std::string, std::uint64_t>>> met_lately;
  std::vector<std::pair<mlDMA, record_ptr>> linked;  // read since the last select
  record_ptr settings;
  struct table_right {
    int database, table;
    bool granted;
  };
  std::vector<table_right> table_rights;  // as far as they have been asked for
  int own_database = 0, database = 0;
  std::vector<int> other_databases;
  int last_handle = 0, subfield = 1;

  std::vector<kept_value> kept;
  std::uint64_t record_count = 1;
  bool counts_records_itself = false, all_changed = false;

  // The report
  int sections[3] = {};  // heading, footer, end
  bool printed = false, in_section = false;
};

// Values (values.cpp) --------------------------------------------------------------------------------------

inline zex_value value_of(zex_program& p, const node* n) { return n->evaluate(p, *n); }
inline std::int64_t whole_of(zex_program& p, const node* n) { return value_of(p, n).as_whole(); }
std::string text_of(zex_program&, const node*);
std::string as_data(std::string typed);  // its braces are letters, and begin no commands
std::string as_typed(std::string);       // and back, for whatever compares or looks up
int clamped(zex_program&, const node*, int least, int most);

bool is_true(const zex_value&);
bool is_text_type(zex_type);
int size_of(zex_type);
zex_value converted(zex_value, zex_type);  // into the type's range
std::uint16_t day_of(const zex_value&);    // a text is a date as typed, or a word such as TODAY
std::optional<std::uint16_t> day_number_in(
    const zex_value&);                            // a number, or the digits that str makes of one
std::string whole_text(double);                   // rounded
int compare(const zex_value&, const zex_value&);  // below 0: the first is less
std::string as_sorted(const std::string&);        // the temporary index knows no letter case
zex_value sum(const zex_value&, const zex_value&);

// Operators and variables (operators.cpp)
evaluator arithmetic_for(std::string_view sign);
namespace holds_when {  // a comparison's number
constexpr int less = 1, equal = 2, greater = 4;
}
zex_value constant(zex_program&, const node&);
zex_value read_variable(zex_program&, const node&);
zex_value read_system_variable(zex_program&, const node&);
zex_value negative(zex_program&, const node&);
zex_value logical_not(zex_program&, const node&);
zex_value logical_and(zex_program&, const node&);
zex_value logical_or(zex_program&, const node&);
zex_value joined(zex_program&, const node&);
zex_value comparison(zex_program&, const node&);
zex_value character_comparison(zex_program&, const node&);
zex_value date_comparison(zex_program&, const node&);
zex_value key_comparison(zex_program&, const node&);  // first part: the slice of _KEY
zex_value substring(zex_program&, const node&);       // number 1: the third part is a length
zex_value conversion(zex_program&, const node&);      // to the node's type
void assign(zex_program&, const node& target, zex_value);

struct system_variable {
  const char* name;
  zex_type type;
  zex_value (*read)(zex_program&);
  void (*write)(zex_program&, std::int64_t);  // null: it can't be changed
};
extern const std::vector<system_variable> system_variables;

// The run (machine.cpp) ------------------------------------------------------------------------------------

void fault(zex_program&, const std::string& cause);  // is told with its line, and passed over
void halt(zex_program&, const std::string& cause);
void look_for_cancel(zex_program&);
void cancel(zex_program&);
bool is_cancelled(const zex_program&);  // or the report has failed

// Functions ------------------------------------------------------------------------------------------------

// Those that look at how they are called, or take any number of arguments. All others are bound.
struct own_function {
  const char* name;
  zex_type result;
  int least, most;
  evaluator call;
};
constexpr int any_number = 1000;
extern const std::vector<own_function> value_functions, record_functions, report_functions, screen_functions;
std::shared_ptr<const zex_function> find_bound(const std::string& name);
zex_value call_bound(zex_program&, const node&);
zex_value call_missing(zex_program&, const node&);
zex_value old_value(zex_program&, const node&);    // number: in `kept`
zex_value has_changed(zex_program&, const node&);  // the same
zex_value set_changed(zex_program&, const node&);

// Records (definitions.cpp, references.cpp, selections.cpp) ------------------------------------------------

// Tables are looked for in `database`, then in the task's, then in all that are open.
record_ptr find_table(int database, const std::string& name);
std::string joined_by_underscores(std::string name);
std::optional<column> find_column(int database, const std::string& table, const std::string& name);
std::optional<column> find_invoice_column(const std::string& name);
std::optional<column> find_total_column(const std::string& table, const std::string& name);
// An index without a name is the one that a selection goes by unless it tells another.
int find_item(int database, const std::string& kind, const std::string& name, const std::string& owner);

int table_number(zex_program&, int table);                // in the current database; 0: it has none
const record_buffer* company_settings(zex_program&);      // without its passwords
const record_buffer* linked_record(zex_program&, mlDMA);  // good until the next reference is read
// Of the current database. Silent, but where the user may not see it; it outlives the task that reads it.
record_ptr read_record(zex_program&, mlDMA);
bool may_read(zex_program&,
              int table_number);  // false, after a fault: that is payroll, and not for this user
zex_value read_reference(zex_program&, const node&);
zex_value address_of_reference(zex_program&, const node&);
zex_value past_last_occurrence(zex_program&, const node&);

constexpr int by_temporary_index = -1;
zex_value open_selection(zex_program&, const node&);     // number: the table; constant: the index
zex_value restart_selection(zex_program&, const node&);  // parts: the handle, and where
std::string current_key(zex_program&);
int compare_key(zex_program&, const zex_value& other, std::size_t bytes);
bool change_database(zex_program&, int database);  // to one of the program's
void close_other_databases(zex_program&);

// Reports (printing.cpp) -----------------------------------------------------------------------------------

// Parts: row and column, each may be null; the text; its values. Number 1: the line goes on.
zex_value print_text(zex_program&, const node&);
constexpr const char* hook_names[] = {"HEADER", "FOOTER", "FINISH", "SCREEN"};
zex_value set_hook(zex_program&, const node&);  // number: the label; constant: which of them

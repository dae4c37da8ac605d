// A pick list over a table of any size. The caller tells in which indexes the rows are found, and the list
// reads those that the user comes to see: End, Home, the thumb and typing jump through the index.
//
//   pick_source from{.database = db, .runs = {{by_name, "SM*"}, {by_code, "SM*"}}, .finds_by = {by_code}};
//   from.rows = [](record_buffer* r, std::vector<pick_row>& rows) {
//     rows.push_back({head_of(r)->address, {}, {text_in(r, code), text_in(r, name)}});
//   };
//   if (picklist_walk(&list, from)) chosen = list.row_value;          its columns: pick_list.h
//
// The indexes are handles from ixopen (keytrees/keytrees.h). Of one that begins with a link, the run
// {.index = by_buyer, .number = buyer} has the records of that one alone.
//
// The functions are called on the caller's thread, in any order and more than once for a record: they change
// nothing and ask nothing. A row's value is its record's address. Rows of such a list can't be marked.
#pragma once
#include "pick_list.h"
#include "record/key_range.h"

// The records whose keys fit a pattern, in the order of the keys.
struct pick_run {
  index_handle index;  // null: none
  std::string pattern = "*";
  key_range::key_test takes_key;               // optional: spares reading the record
  std::function<bool(record_buffer*)> takes;   // optional
  const key_range::element* behind = nullptr;  // optional: it begins after this element of the index
  const key_range::element* before = nullptr;  // optional: it ends there
  std::uint64_t number = 0;  // in the keys' first segment, where that is no text: see key_range
  // A wider search: it counts only when the runs from number `from` to before `to` have no row.
  struct {
    int from, to;
  } instead_of{};
};

struct pick_source {
  int database = 0;            // its number, not 0
  std::vector<pick_run> runs;  // one behind the other; a record is listed where it is found first
  std::function<void(record_buffer*, std::vector<pick_row>&)> rows;  // adds the record's row, or several
  std::vector<index_handle> finds_by;  // where what the user types is looked for, in this order
};

// Shows the list, from the row with the value in row_value on, and waits for the choice. False: there's no
// row, or the user has stopped the search for the first one. Afterwards `rows` holds those that were read,
// and pick_flag::complete tells that these are all. A row whose record has been deleted meanwhile is no
// choice: row_value is 0.
bool picklist_walk(pick_list*, const pick_source&);

// Without a window. The first is false also after Esc or F9 (ctrlc).
bool has_rows(const pick_source&);
std::vector<pick_row> all_rows(const pick_source&, int most = INT32_MAX);

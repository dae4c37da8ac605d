// Screens that change many varieties at once: which ones are meant, their list, and how each is written.
#pragma once
#include <span>
#include "modules/document/fields.h"
#include "record/record.h"

// What the screen's fields DESCR, CLASSES, PKG and TRAITS ask for. All but PKG hold words: "," or " OR "
// stands between those of which one will do, " AND " between those that all must fit, and "!" or "#" before
// what mustn't be there: CORN AND !5518, SOYBEAN.
class variety_selection {
 public:
  variety_selection();  // from the screen
  bool has(const record_buffer* variety) const;

 private:
  using all_of = std::vector<std::string>;
  using any_of = std::vector<all_of>;
  static any_of read(const std::string& text);
  any_of words, classes, traits;
  std::string package;
};

// Those of a list, each read anew under its lock. False from `change`: it stays as it is. A hundred are one
// change of the database; where one of them can't be written, each is its own, and the user is told which
// stay.
void change_varieties(field records, const std::function<bool(record_buffer*, int line)>& change);

// A list whose headings sort it. The first column has the records as values.
struct list_order {
  int by[3];  // places in the list from 1, the leading one first; below 0: downwards. 0: none
};
// Number, specie and name of each variety, in the order of their numbers, and what `further` gives for the
// columns behind them.
void list_varieties(std::span<const char* const> columns,
                    const std::function<bool(const record_buffer*)>& takes,
                    const std::function<std::vector<std::string>(const record_buffer*)>& further = {});
bool sort_by_heading(std::span<const char* const> columns, list_order&);  // false: no heading was clicked
int find_anew(std::span<const char* const> columns);  // those that were found have been filed

bool may_leave_list(bool changed);  // asks

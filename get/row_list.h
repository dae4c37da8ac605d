// The list that a look-up offers. One over a table of any size is told by its indexes
// (dataset/pick_source.h):
//
//   row_list list("Names", "name", {{"ID No.", 100}, {"Name", 250}});
//   return list.choose({.database = db, .runs = {{by_name, "SM*"}}, .rows = add_name, .finds_by =
//   {by_code}});
//
// Another is filled row by row. It opens with its first rows, while the rest is still being searched for:
//
//   for (key_walk walk(T_JOB, 1, "SM*"); const mlDMA at = list.next(walk);) list.add(at, {id, name});
//   return list.choose();
#pragma once
#include <unordered_set>
#include "common.h"
#include "dataset/pick_source.h"
#include "stock_entries.h"

namespace get {

namespace shown_as {
using namespace pick_format;
constexpr std::uint32_t text = visible | left, picture = visible | centred, key = text | number,
                        figure = visible | on_point | number | money;
}

class row_list {
 public:
  struct column {
    const char* title;
    std::uint16_t width;
    std::uint32_t format = shown_as::text;
  };
  // `kind` names the tip of a row (hovertext); "" for none. Without a heading it has the screen's caption.
  row_list(const char* heading, const char* kind, const std::vector<column>&);
  row_list(const char* kind, const std::vector<column>& columns) : row_list("", kind, columns) {}

  mlDMA next(key_walk&);  // that isn't listed yet; 0 also when the user has stopped the search
  void add(std::uint64_t value, std::vector<std::string> cells, const marks& further = {});
  int count() const { return rows; }
  bool stopped() const { return interrupted || list.state & pick_state::stopped; }

  // Waits for the user; 0: he has chosen nothing, or there was nothing to choose from. Sets one_record.
  std::uint64_t choose();
  std::uint64_t choose(const pick_source&);
  marks further_values() const { return {list.more_values[0], list.more_values[1], list.more_values[2]}; }

 private:
  bool is_time_to_show() const;
  void show_held();
  std::uint64_t chosen();
  PWS* const task;
  pick_list& list;
  std::vector<pick_row> held;  // not yet handed to the list
  std::unordered_set<std::uint64_t> listed;
  std::uint32_t shown_at;
  int rows = 0;
  bool open = false, interrupted = false;
};

}

// The list that a look-up offers. One over a table of any size is told by its indexes
// (dataset/pick_source.h):
//
//   row_list list("Names", "name", {{"ID No.", 100}, {"Name", 250}});
//   return list.choose({.database = db, .runs = {{by_name, "SM*"}}, .rows = add_name, .finds_by =
//   {by_code}});
//
// Another is given its rows: a short one, or one whose rows may be marked.
//
//   for (const font& f : fonts) list.add(list.count() + 1, {f.name, f.style});
//   return list.choose();
#pragma once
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

  void add(std::uint64_t value, std::vector<std::string> cells, const marks& further = {});
  int count() const { return static_cast<int>(list.rows.size()); }

  // Waits for the user; 0: he has chosen nothing, or there was nothing to choose from. Sets one_record.
  std::uint64_t choose();
  std::uint64_t choose(const pick_source&);
  // The key is shortened until the runs that `runs_for` gives for it have a row.
  std::uint64_t choose_widening(pick_source, std::string key,
                                const std::function<std::vector<pick_run>(const std::string&)>& runs_for);
  // Behind a choice of which the caller says nothing: a list button that does nothing would seem broken.
  void tell_if_empty() const;
  marks further_values() const { return {list.more_values[0], list.more_values[1], list.more_values[2]}; }

 private:
  std::uint64_t chosen();
  PWS* const task;
  pick_list& list;
};

}

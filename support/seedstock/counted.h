// What the counts of a lot have found, or missed.
//
// The rule: what one count finds and a later one misses was never there, and what turns up again was never
// gone. It goes back at the cents at which it was posted, the last first, and nothing else of the lot costs
// more or less for it: whether a bill was typed late, corrected or voided, somebody had miscounted, or the
// seed had only changed places. What is found beyond that costs what the lot does.
//
// Before any seed has come with a document, a count finds nothing: it tells the lot's first stock.
//
// A bill of December, typed in January, makes the count of December 31 wrong on that day. The next count
// tells so, and what it takes back is posted on the day of the first: the stock of the year's end is right,
// too. Therefore a count remembers what it knew. Any other loss belongs to the day on which it was found.
#pragma once
#include <map>
#include <span>
#include <vector>
#include "recosting.h"

struct counted_seed {
  amount quantity = 0;
  cost_split cents = {};

  counted_seed& operator-=(const counted_seed&);
};

// What no later count has taken back so far.
class counted_so_far {
 public:
  counted_so_far() = default;
  explicit counted_so_far(std::span<const lot_line>);
  // Of what a count finds, or misses: the part that earlier ones have missed, or found.
  counted_seed take_back(amount found);
  void add(const counted_seed& beyond, std::size_t line = 0);

  struct part {
    counted_seed seed;
    std::size_t line;
  };
  std::vector<part> parts = {};  // the newest last
};
void tell_counts(std::span<lot_line>);  // which lines are such, and what of all of them stays

// Seed of which nobody has told where it lies may lie there, too.
bool has_moved_at(const lot_line&, const std::string& place);
// What had moved there when it was counted on that day, the counts included. Documents of the same day may
// have come before or after, unless the count was typed when that was over (`whole_day`).
amount moved_until_count(std::span<const lot_line>, const std::string& place, std::uint16_t day,
                         bool whole_day);
// Which part of what is found on `day` belongs to the days of earlier counts.
std::map<std::uint16_t, amount> found_late(std::span<const lot_line>, const std::string& place,
                                           std::uint16_t day, amount found);

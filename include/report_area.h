// What a task keeps about the report that it prints or shows.
#pragma once
#include <algorithm>
#include <cstdint>

struct report_area {
  // The links that the user has followed from the report on the screen; they are painted in another colour.
  std::uint16_t visited_count;
  std::uint64_t visited[2000];

  bool was_visited(std::uint64_t address) const {
    return std::find(visited, visited + visited_count, address) != visited + visited_count;
  }
};

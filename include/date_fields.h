// What becomes of a date that is typed without its year, among the flags of its prompt's second word. Without
// either it has the year of the date that stood there.
#pragma once
#include <cstdint>

namespace prompt_flag2 {
constexpr std::uint32_t nearest_year = 0x2000000;  // the nearest: in January "1228" is last December's
constexpr std::uint32_t lies_ahead = 0x1000000;    // it is to come: in December "0315" is next March's
}

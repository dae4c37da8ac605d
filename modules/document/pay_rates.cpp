#include "pay_rates.h"

#include "inp_vals.h"
#include "tables/screen.h"

void show_rate_decimals(field rate, int decimals) {
  constexpr std::uint64_t two = field_flag::two_decimals, three = field_flag::three_decimals,
                          four = field_flag::four_decimals;
  if (decimals == 2) return;
  const bool has_three = decimals == 3;
  redefine(rate, screen::text::picture, has_three ? ">#####.###" : ">####.####");
  const std::uint64_t flags = action(rate) & ~two;
  redefine(rate, screen::text::flags, std::to_string(flags | (has_three ? three : four)));
}

/*
 * Gives a field of pay rates the picture and the flag for its number of decimals, and redefines it
 * only when its flags say otherwise.
 */
#include "pay_rates.h"

#include "inp_vals.h"
#include "tables/screen.h"

void show_rate_decimals(field rate, int decimals) {
  struct look {
    std::uint64_t flag;
    const char* picture;
  };
  constexpr look looks[] = {{field_flag::two_decimals, ">#,###,###.##"},
                            {field_flag::three_decimals, ">#####.###"},
                            {field_flag::four_decimals, ">####.####"}};
  if (!rate) return;
  // 2 decimals are entry 0 and 4 are entry 2, so no other numbers may be passed.
  const look& wanted = looks[decimals - 2];
  const std::uint64_t flags = action(rate), others = flags & ~(looks[0].flag | looks[1].flag | looks[2].flag);
  if (flags == (others | wanted.flag)) return;
  redefine(rate, screen::text::picture, wanted.picture);
  redefine(rate, screen::text::flags, std::to_string(others | wanted.flag));
}

/*
 * Keeps a shared table of 256 colours, filled whole or slot by slot. plain_colour looks up a
 * colour there by its low byte if its top byte is 1, and otherwise just drops the top byte.
 */
#include "kelhue.h"

#include "global_record.h"

// Tasks read while another changes a colour.
static std::atomic<colour> table[256];

colour plain_colour(colour c) {
  return c >> 24 == 1 ? table[c & 0xFF].load(std::memory_order_relaxed) : c & 0xFFFFFF;
}

void palette_reset() {
  const colour* named = get_global_record()->palette;
  int n = 0;
  for (; n < tone::count; ++n) table[n] = named[n] & 0xFFFFFF;
  // Mix 215 gives 5, 5 and 5, so the last one is 255 in each part.
  for (int mix = 0; mix < 6 * 6 * 6; ++mix) table[n++] = rgb(mix / 36 * 51, mix / 6 % 6 * 51, mix % 6 * 51);
  for (unsigned gray = 28; n < 256; gray += 28) table[n++] = rgb(gray, gray, gray);
}

int palette_slot(int index, int red, int green, int blue) {
  if (index < 0 || index > 255) return 0;
  table[index] = rgb(red, green, blue);
  return 1;
}

std::uint8_t palette_from_colors(const std::uint32_t* colours, int count, std::uint8_t other) {
  for (int n = 0; n < std::min(count, 256); ++n)
    table[n] = rgb(colours[n] >> 16, colours[n] >> 8, colours[n]);
  return other == 1 ? 2 : 1;
}

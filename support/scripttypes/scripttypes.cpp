/*
 * Packs a type and its size into one atomic word, so that a reader never gets halves of two notes.
 */
#include "scripttypes.h"

static std::atomic<std::uint32_t> last{0};

void note_last_type(std::uint16_t type, std::uint16_t size) { last = std::uint32_t{type} << 16 | size; }

void script_last_type(std::uint16_t* type, std::uint16_t* size) {
  const std::uint32_t both = last;
  *type = static_cast<std::uint16_t>(both >> 16);
  *size = static_cast<std::uint16_t>(both);
}

#include "bookkit.h"
#include "global_record.h"

char* flags_to_text(std::uint32_t flags, char* out) {
  char* at = out;
  for (int bit = 0; bit < 32; ++bit) {
    if (!(flags >> bit & 1)) continue;
    if (at != out) *at++ = ',';
    *at++ = "0123456789ABCDEFGHIJKLMNOPQRSTUV"[bit];
  }
  *at = 0;
  return out;
}

int seed_mode() { return get_global_record()->seed_mode & 0x80; }

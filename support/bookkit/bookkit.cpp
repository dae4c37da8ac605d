#include "bookkit.h"
#include "global_record.h"
#include "screen/mouse.h"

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

std::uint32_t flags_from_text(const char* text) {
  std::uint32_t flags = 0;
  for (; text && *text && *text != 0xFF; ++text) {
    const char c = *text >= 'a' && *text <= 'z' ? *text - 32 : *text;
    if (c >= '0' && c <= '9') flags |= 1u << (c - '0');
    if (c >= 'A' && c <= 'V') flags |= 1u << (c - 'A' + 10);
  }
  return flags;
}

int seed_mode() { return get_global_record()->seed_mode & 0x80; }

int screen_page(int page) {
  PWS* const task = current_pws();
  if (page && task->has(flag::screen_shown))
    swap_page_3(page);
  else if (page)
    task->page_byte = static_cast<std::uint8_t>(page);
  return std::max<int>(task->page_byte, 1);
}

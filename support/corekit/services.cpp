/*
 * Small services that tasks call directly: a pause, the bell, number texts and questions about
 * databases. The pause serves events until its time is up. The database questions read the global
 * record and change nothing.
 */
#include "corekit.h"
#include "global_record.h"
#include "platform/main_thread.h"
#include "platform/windows.h"
#include "record/record.h"
#include "slotio/slotio.h"
#include "textops/textops.h"

void delay_ms(std::uint32_t ms) {
  const std::uint32_t start = clock_ms();
  // serve_events may come back early, so the time is measured anew. Unsigned subtraction survives
  // the clock's wrap: from 4294967290 to 10 is 16.
  for (std::uint32_t gone = 0; gone < ms; gone = clock_ms() - start)
    serve_events(static_cast<int>(ms - gone));
}

int beep(int kind) {
  if (kind != 9) ring_bell();
  return 0;
}

// 64-bit numbers and their texts ---------------------------------------------------------------------------

std::int64_t text_to_int64(const char* text) {
  while (*text == ' ' || *text == '\t') ++text;
  const bool negative = *text == '-';
  if (*text == '-' || *text == '+') ++text;
  std::int64_t v = 0;  // built below zero, which reaches one further
  // A number too large stops at the limit on its side.
  for (; *text >= '0' && *text <= '9'; ++text)
    if (__builtin_mul_overflow(v, 10, &v) || __builtin_sub_overflow(v, *text - '0', &v))
      return negative ? INT64_MIN : INT64_MAX;
  if (negative) return v;
  return v == INT64_MIN ? INT64_MAX : -v;
}

char* int64_to_text(std::int64_t v, char* out, int max) { return num_long_to_text(v, out, max); }

// Databases ------------------------------------------------------------------------------------------------

int next_database(int from) {
  for (int slot = std::max(from, 1); slot < database_slots; ++slot)
    if (slot != temporary_slot && get_global_record()->slots[slot].number) return slot;
  return 0;
}

bool network_up() {
  char path[260];
  text_copy_max(path, occ_text(get_global_record()->database_names, 1, company_slot), sizeof path - 1);
  // With no company file named there is nothing to miss, so it counts as up.
  return !*path || disk_exists(path);
}

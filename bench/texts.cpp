// How fast the text operations are that a posting run calls millions of times.
#include <initializer_list>

#include "figures.h"
#include "keytrees/keytrees.h"
#include "textops/textops.h"

namespace {

// Millions of calls a second on one core, the best of five runs.
template <class call>
void measure(const char* what, double goal, call run) {
  constexpr int calls = 2'000'000;
  double best = 0;
  for (int i = 0; i < 5; i++) {
    const double start = now_ms();
    for (int n = 0; n < calls; n++) run(n);
    // Calls per millisecond over 1000 are millions per second: 2,000,000 calls in 40 ms give 50.
    best = std::max(best, calls / (now_ms() - start) / 1000);
  }
  at_least(what, best, "M/s", goal);
}

std::uint64_t sum;  // keeps the results in use
}

int main() {
  char out[100];
  const char* names[] = {"Miller Seeds & Grain, Inc.", "Miller Seeds & Feed, Inc.", "Smith", "Ottumwa Co-op"};
  const char* amounts[] = {"12.5", "1250.75", "-3", "99999.99"};

  measure("copy a name", 50, [&](int n) { sum += text_copy_max(out, names[n & 3], 99)[0]; });
  // The two lowest bits of n choose one name and the next two the other, so sixteen calls go
  // through all pairs, equal ones included. n = 6 compares names 2 and 1.
  measure("compare two names", 50, [&](int n) { sum += text_compare(names[n & 3], names[n >> 2 & 3]); });
  measure("compare two names, any case", 40,
          [&](int n) { sum += text_compare_nocase(names[n & 3], names[n >> 2 & 3]); });
  measure("find a word in a name", 30, [&](int n) { sum += text_find_nocase(names[n & 3], "inc"); });
  // The 10 lifts -3 to 7, since converting a negative double to an unsigned type is undefined.
  measure("decimal text to number", 50,
          [&](int n) { sum += static_cast<std::uint64_t>(num_text_to_double(amounts[n & 3]) + 10); });
  // Each call starts from the original text again, so the figure includes the copying.
  measure("decimal text to fixed text", 20, [&](int n) {
    text_copy_max(out, amounts[n & 3], 99);
    sum += num_text_scale_up(out, 4, 99)[0];
  });
  measure("number to quantity text", 10,
          [&](int n) { sum += num_text_trim_zeros(num_double_to_text(n / 8.0, out, 99))[0]; });
  measure("day to date text and back", 20, [&](int n) {
    sum += date_text_to_day(date_day_to_mmddyyyy(static_cast<std::uint16_t>(40000 + n % 5000), out));
  });

  index_data index{};
  index.segments[0] = {1, segment_type::text, 30};
  index.segments[1] = {2, segment_type::date, 2};
  // 30 bytes of text and 2 of date. The handle merely points at index, which has to live as long
  // as the handle is used.
  index.key_length = 32;
  mem_block handle{};
  handle.data = reinterpret_cast<std::uint8_t*>(&index);
  prepare_key_order(&handle);
  // The zeros fill up the names and stand for the date, so the keys differ by name alone.
  char keys[4][40] = {};
  for (int i = 0; i < 4; i++) text_copy_max(keys[i], names[i], 30);
  measure("compare two index keys", 150,
          [&](int n) { sum += key_compare(keys[n & 3], keys[n >> 2 & 3], &handle); });

  print_worst();
  // The exit code depends on sum, so the compiler can't drop the calls whose results went into it.
  return sum == 1;
}

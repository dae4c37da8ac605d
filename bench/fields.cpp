// Reading and writing the fields of an invoice of 500 lines, as a posting run does.

#include "corekit/corekit.h"
#include "figures.h"
#include "pws.h"
#include "slotio/slotio.h"

static constexpr int lines = 500, columns = 24, first_column = 20;
static std::uint64_t used;  // what was read, so that no reading is left out

// With places, the cache lies at the start of the data and the record 96 bytes behind it; without,
// the cache is null and the record starts at once.
static record_buffer* new_invoice(bool with_places) {
  record_buffer* const r = mem_alloc(4096);
  r->cache = with_places ? r->data : nullptr;
  r->record = r->data + (with_places ? 96 : 0);
  *head_of(r) = {25, 0, 0, 1, 0, 24};
  // Every third field is empty: 3, 6 and so on up to 18.
  for (int f = 1; f < first_column; ++f) occ_put_text(r, f, 1, f % 3 ? "Header" : "");
  char text[20];
  for (int f = first_column; f < first_column + columns; ++f)
    for (int n = 1; n <= lines; ++n) {
      std::snprintf(text, sizeof text, "%d", n * 977 % (f % 2 ? 100 : 1000000));
      occ_put_text(r, f, n, text);
      occ_put_value(r, f, n, n);
    }
  return r;
}

// `calls`: field accesses in one run of `work`; the goal is in millions a second.
static void figure(const char* what, int calls, double goal, const std::function<void()>& work) {
  // The best of five rounds, each repeating `work` until 50 ms have passed. 2,000 runs of 500
  // calls in 50 ms make 20 million a second.
  double best = 0;
  for (int round = 0; round < 5; ++round) {
    int runs = 0;
    const double start = now_ms();
    double took = 0;
    for (; took < 50; ++runs) {
      work();
      took = now_ms() - start;
    }
    best = std::max(best, runs * static_cast<double>(calls) / took / 1000);
  }
  at_least(what, best, "M/s", goal);
}

int main() {
  record_buffer *const r = new_invoice(true), *const plain = new_invoice(false);
  // Adds only the first character of each text, so finding the text is measured and not its
  // length.
  const auto read_rows = [&](record_buffer* from, int count) {
    for (int n = 1; n <= lines; ++n)
      for (int f = first_column; f < first_column + count; ++f) used += *occ_text(from, f, n);
  };
  figure("texts of one column, line by line", lines, 20, [&] { read_rows(r, 1); });
  figure("texts of 8 columns, line by line", lines * 8, 20, [&] { read_rows(r, 8); });
  figure("texts of 24 columns, line by line", lines * 24, 10, [&] { read_rows(r, 24); });
  figure("values of 24 columns, line by line", lines * 24, 20, [&] {
    for (int n = 1; n <= lines; ++n)
      for (int f = first_column; f < first_column + columns; ++f) used += occ_value(r, f, n);
  });
  figure("texts before the lines, no places kept", first_column - 1, 20, [&] {
    for (int f = 1; f < first_column; ++f) used += *occ_text(plain, f, 1);
  });
  figure("fixed numbers", 100, 20, [&] {
    for (int n = 0; n < 100; ++n) used += fixed_int(r, -14, 2);
  });
  int turn = 0;
  figure("one column rewritten in place", lines, 20, [&] {
    // The two texts are equally long, so from the second run on no length changes. `turn`
    // alternates them, so each run writes something new.
    const char* text = ++turn % 2 ? "12345" : "54321";
    for (int n = 1; n <= lines; ++n) occ_put_text(r, first_column + 2, n, text);
  });
  figure("the last column rewritten, other lengths", lines, 5, [&] {
    // Six characters and one in turn, so every text changes its length in each run.
    const char* text = ++turn % 2 ? "123.45" : "7";
    for (int n = 1; n <= lines; ++n) occ_put_text(r, first_column + columns - 1, n, text);
  });
  print_worst();
  // Makes the result depend on `used`, so the compiler has to keep the readings.
  return used == 1;
}

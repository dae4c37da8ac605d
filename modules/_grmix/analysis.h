// What a lot tells of its seed, as blends find it, change it and put it back: tests, which stand in columns
// with the newest on top, and lists of weeds, other crops and components.
#pragma once
#include <span>
#include "grmix.h"

// Tests -----------------------------------------------------------------------------------------------------

extern const std::span<const int> germination_columns, purity_columns;
void insert_test(record_buffer* lot, std::span<const int> columns, int line);
void remove_test(record_buffer* lot, std::span<const int> columns, int line);
void put_part(record_buffer*, int column, int line, double part);  // 0.9 as "9000"
void put_exact(record_buffer*, int column, int line, std::initializer_list<double> parts);
seed_tests exact_tests_of(const seed_goods& lot);  // as blends have found them, before they were rounded
void put_mark(record_buffer* lot, int column);

// A test as it is recognized again: day, and its first figures
std::string germination_as_text(const record_buffer* lot, int line);
std::string purity_as_text(const record_buffer* lot, int line);
amount figure_in(const std::string& test, int n);  // the first is 1
using test_reader = std::string (*)(const record_buffer*, int line);

// Batches of one day give the same test.
enum class which : std::uint8_t { newest, oldest };
int line_of_test(const record_buffer* lot, const std::string& test, test_reader as_text,
                 std::span<const int> columns, which wanted = which::oldest);  // 0: none

// What a blend has given, with where that stood. A sheet keeps it in one line.
constexpr char typed_over[] = "typed over";
struct given_tests {
  std::string germination, purity;
  // When they were taken back: the next newer test, if any, or that somebody had typed over them
  std::string over_germination, over_purity;
  std::string under_germination, under_purity;  // the next older one then, or that there was none

  given_tests() = default;
  explicit given_tests(const std::string& kept);
  std::string as_text() const;
};
void take_tests_back(record_buffer* lot, given_tests&);
// Others may have tested the lot since that was done: the older test still tells where the blend's belongs.
// An older blend may have been taken up again before it: its test stands below.
void find_place_again(const record_buffer* lot, given_tests&, const given_tests& by_older_blend);

// Weeds, other crops, components ----------------------------------------------------------------------------

// Those of another lot come in with a share of their amounts; the same weed is told once.
struct found_list {
  int name, amount, exact;
  int further[2];  // weeds have the state and its rule
};
extern const std::span<const found_list> found_lists;
struct found_seed {
  std::string name, further[2];
  double amount;
};
void add_found(std::vector<found_seed>& all, const record_buffer* lot, const found_list&, double share);
void put_found(record_buffer* lot, const std::vector<found_seed>& all, const found_list&);

constexpr char is_blended[] = "BLN";  // among the codes of a lot's status

// In one line of a sheet. Of the status only that one code: users change the others every day.
std::string told_by(const record_buffer* lot);
void put_told(record_buffer* lot, std::string all);

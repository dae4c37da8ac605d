// Words in which the kinds of master records list their fields (master_field in masters.h).
#pragma once
#include "composite_account.h"
#include "fixed_amount.h"
#include "masters.h"

namespace master_words {

using field = master_field;
using fields = std::vector<field>;
// A percentage is a hundred times the rate, so the same digits have two decimals less: 825 is
// 0.0825 with four decimals and 8.25 percent with two.
constexpr int percent_of_rate = rate_decimals - 2, percent_of_price = quantity_decimals - 2;

// These makers set members by name, which must be in the order in which master_field declares
// them; what isn't named keeps its default.
inline field text(const char* label, int number, int decimals = 0) {
  return {.label = label, .form = field::text, .field = number, .decimals = decimals};
}
// One fixed occurrence of a field that has several, as the filing codes in allowances have.
inline field item(const char* label, int number, int n) {
  return {.label = label, .form = field::text, .field = number, .item = n};
}
inline field number(const char* label, fixed_place place, int decimals) {
  return {.label = label, .form = field::number, .place = place, .decimals = decimals};
}
inline field day(const char* label, fixed_place place) {
  return {.label = label, .form = field::day, .place = place};
}
inline field mark(const char* label, fixed_place place, std::int64_t bits) {
  return {.label = label, .form = field::mark, .place = place, .bits = bits};
}
// Shares the member bits with mark, but there it is a whole mask and here the first bit, from
// which the letters are counted.
inline field letter(const char* label, fixed_place place, std::uint32_t first_bit, const char* letters) {
  return {.label = label, .form = field::letter, .place = place, .bits = first_bit, .letters = letters};
}
inline field code(const char* label, int number, const char* letters) {
  return {.label = label, .form = field::code, .field = number, .letters = letters};
}
inline field link(const char* label, int number, table_slot target) {
  return {.label = label, .form = field::link, .field = number, .target = target};
}
inline field documents(const char* label, int number) {
  return {.label = label, .form = field::documents, .field = number, .lines = true, .shown = true};
}
inline field account(const char* label, int number, int first = 1, int parts = composite_account::parts) {
  return {.label = label, .form = field::account, .field = number, .item = first, .parts = parts};
}
// Its parts lie at one place of so many fields, not behind each other in one.
inline field account_across(const char* label, int number, int item, int parts = composite_account::parts) {
  // Built as an ordinary account first, so that the two differ in nothing but the direction in
  // which the parts are found.
  field f = account(label, number, item, parts);
  f.across = true;
  return f;
}
inline field derived(const char* label, int decimals, decltype(field::read) read,
                     decltype(field::write) write = nullptr) {
  // Without a function to write it back, a worked-out field can only be shown.
  return {.label = label,
          .form = field::derived,
          .read = read,
          .write = write,
          .decimals = decimals,
          .shown = !write};
}

// Takes the field by value and returns it changed, so these words can be nested, as in
// names_line(lines(text(...))). List 0 belongs to no numbered list.
inline field lines(field f, int list = 0) {
  f.lines = true;
  f.list = list;
  return f;
}
inline field names_line(field f) {
  f.names_line = true;
  return f;
}
// Captions have no writer, so derived makes them shown only.
inline field captions(const char* label, decltype(field::read) read) {
  field f = lines(derived(label, 0, read));
  f.caption = true;
  return f;
}
inline field shown(field f) {
  f.shown = true;
  return f;
}
// On each line an account, whose parts stand apart.
inline field accounts(const char* label, const account_columns& columns) {
  // Keeps the address of the columns and no copy, so they must outlive the field; a temporary
  // would leave it pointing at nothing.
  return {.label = label, .form = field::account, .columns = &columns, .lines = true};
}

// Zero becomes one empty line, not none, so the field is still there to type into.
inline card_lines amount_text(amount value) { return {value ? std::to_string(value) : ""}; }

}

// Customers, vendors and employees are names first.
std::vector<master_field> name_with(std::uint32_t dormant_flag, std::vector<master_field> part);
std::vector<master_field> employee_fields();

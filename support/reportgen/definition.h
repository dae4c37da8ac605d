// A report as its designer has laid it out: what it prints, how it sorts, what its launch screen asks. The
// report designer edits one on its screen; from here on it is plain data, without a screen:
//
//   report_definition d;
//   std::string told;
//   if (!read_definition(text_of_file, d, &told)) ...             definition_file.h: "line 12: ..."
//   resolve_definition(d, lookup, database);                      references.h: words become references
//   const std::vector<std::string> program = make_program(d, ...) generator.h
//
// Its fields are numbered as the prompts of the screen "RG REPORT". Each holds a line for every item.
#pragma once
#include <array>
#include <string>
#include <vector>
#include "mem_block.h"

// clang-format off
namespace report_field {
enum : int {
  kept_text = 3, mode = 4, shown_date = 5, shown_time = 6, title = 8, folder = 9, file = 10, author = 11,
  dot = 12, company = 13, version = 15, written = 16, revised = 17,
  page_width = 18, page_length = 19, footer_line = 20, printer_setup = 21, printer_exit = 22, module = 23,
  detail = 24, wrap = 25, double_space = 26, gray_bar = 27, exports = 28, export_type = 29,
  delimiter = 30, sub_delimiter = 31, comments = 32,
  // Each translation stands behind the words that it comes from.
  head_row = 34, head_column = 35, head_data = 36, head_translation = 37, head_mask = 38,
  column = 40, data = 41, translation = 42, variable = 43, hot_data = 44, total = 45, mask = 46, justify = 47,
  hot_spot = 48, heading = 49, heading_justify = 50,
  page = 52, page_shown = 53, stored_pages = 54, page_count = 55,
  controls = 62, break_data = 63, break_translation = 64, break_operator = 65, target_data = 66,
  target_translation = 67, break_link = 68,
  item_row = 70, item_column = 71, item_data = 72, item_translation = 73, item_hot_data = 74,
  item_total = 75, item_mask = 76, item_hot_spot = 77, item_justify = 78,
  select_file = 80, auto_select = 81, select_index = 82, from_data = 83, from_translation = 84,
  to_data = 85, to_translation = 86, sort_order = 87,
  sort_data = 88, sort_translation = 89, sort_type = 90, sort_size = 91,
  variable_type = 93, variable_name = 94,
  filter_data = 96, filter_translation = 97, filter_operator = 98, filter_target = 99,
  filter_target_translation = 100, filter_link = 101, declarations = 103,
  prompt_number = 104, label_row = 105, label_column = 106, label_width = 107, label_depth = 108, label = 109,
  field_row = 110, field_column = 111, field_width = 112, field_depth = 113, field_mask = 114,
  scroll_width = 115, label_look = 116, field_look = 117, codes = 118, code_bits = 119, allowed = 120,
  default_data = 121, default_translation = 122, prompt_code = 123,
  help_row = 125, help_column = 126, help = 127, code_section = 129, code = 130, listing = 132,
  count = 133
};
}
// clang-format on

struct report_fields {
  std::array<std::vector<std::string>, report_field::count> items;
  bool operator==(const report_fields&) const = default;

  const std::string& text(int field, int line = 1) const;  // "" where there is none
  int number(int field, int line = 1) const;
  int lines(int field) const { return static_cast<int>(items[field].size()); }
  int lines_between(int first, int last) const;             // of the longest of these fields
  bool is_empty(int field) const;                           // no line holds anything
  bool begins(int field, char letter, int line = 1) const;  // in either case
  void put(int field, int line, std::string);
  void add(int field, const std::string& item) { items[field].push_back(item); }
};

// One subtotal: on what it comes, and what it prints. It has the fields from `page` to `item_justify`.
using subtotal_page = report_fields;

struct report_definition : report_fields {
  std::vector<subtotal_page> pages;
  bool operator==(const report_definition&) const = default;
};

// The items of a field as one text, and back. An empty text has none.
std::string joined(const std::vector<std::string>&, char separator);
std::vector<std::string> parted(std::string_view, char separator);

// A page as the screen keeps those that it doesn't show: one item of the field `stored_pages`.
std::string packed_page(const subtotal_page&);
subtotal_page unpacked_page(std::string_view);
bool is_blank_page(const subtotal_page&);  // nothing on it is worth keeping

// What a subtotal is for, in its field `controls`, as flags_from_text reads it.
namespace page_control {
constexpr std::uint32_t footer = 2, finish = 4, line_before = 8, line_after = 0x10, page_before = 0x20,
                        page_after = 0x40, group_heading = 0x80, resets_all = 0x100;
}
std::uint32_t controls_of(const subtotal_page&);

// The attribute codes of launch prompts: "DTE, REQ" are the bits 192. A code counts wherever it stands.
std::uint32_t prompt_bits(const std::string& codes);
std::string prompt_codes(std::uint32_t bits);

// Where everything stands on a page, for the program that prints it and for the picture that the designer
// sees. Rows and columns count from 1; columns are as wide as a character.
//
//   const page_layout page = lay_out_page(definition);
//   page.body.text          {{x0}}'        '{{r45}}#,###,###^##
//   page.body.fields        what of it takes a value, and of which column
#pragma once
#include "definition.h"

// Texts with fields -----------------------------------------------------------------------------------------

// What takes a value in a mask: "#,###^##", "' /  /    '", "/----/", "~". They are found as report output
// finds them (picformat.h).
struct mask_field {
  std::size_t at, length;
  bool wraps;  // a text that goes on below: "/----/" or "~"
};
std::vector<mask_field> fields_of(const std::string& mask);

std::string as_markup(std::string text);      // "<<a0>>Total" is "{{a0}}Total", and plain again at its end
int printed_length(const std::string& mask);  // without markup
std::string without_style(const std::string& mask);  // "<<a0>>~" is "~" in bold

// A rule is written "LINE(20)", "SINGLELINE(20)" or "DOUBLELINE(20)", instead of a mask or as data.
struct ruled_line {
  int length = 0;  // 0: it is none
  bool twofold = false;
};
ruled_line rule_in(const std::string& text);

char justification(const std::string& told);  // L when nothing is

constexpr int room_of_a_text = 24;  // that goes on below, where no other column ends it

// A line that is put together from the masks of several items, each at its place.
struct masked_line {
  struct value_place {
    int item = 0;          // whose value it takes
    int width = 0;         // of a text that wraps, else 0
    bool link = false;     // takes the hot spot, not the value
    bool further = false;  // a second field of the same item, which stays empty
    std::size_t at = 0, length = 0;
    int room_beside = 0;  // what `text_for_wide` leaves of it; 0: all
    int most_digits = 0;  // of a figure that fits into `text`; 0: any
  };
  std::string text;
  std::string text_for_wide;        // in its place for wide figures, or behind short texts; may be empty
  std::vector<value_place> fields;  // in their order
  bool wraps() const;
};

struct masked_item {
  int item = 0, column = 1;
  char justify = 'L';
  std::string mask;
  ruled_line rule;
  int room = 0;  // up to the next item
  bool hot = false;
  bool has_value = true;
  bool of_subtotal = false;
};
void add_item(masked_line&, const masked_item&);

// The page --------------------------------------------------------------------------------------------------

struct header_item {
  int row, column;
  char alignment;  // A at its column; L, C or R of the page
  int line;        // in the definition
};

struct page_layout {
  std::vector<header_item> header;  // by row; without the title bar
  int title_row = 1, left_margin = 1;
  int last_header_row = 0, first_body_row = 1;
  int width = 80;
  std::vector<masked_item> columns;  // by place
  masked_line body;
  std::string titles[3];
  int title_count = 0;  // up to the last that isn't empty
};
page_layout lay_out_page(const report_definition&);

constexpr const char* title_bar = "TITLE BAR";
bool is_title_bar(const std::string& data);

// The items of a subtotal in the order in which they are printed; those without row and column come last and
// are none of them.
std::vector<int> order_subtotal_items(const subtotal_page&);
masked_item subtotal_item(const report_definition&, const subtotal_page&, int item);
// Items that stand side by side, in their order. A figure may be wider than its column: "#,###^##" would show
// 12345.67 without the comma. It takes what is free to its left, from a column on, and if need be the end of
// a text's room.
masked_line line_of(const std::vector<masked_item>&, int free_from);

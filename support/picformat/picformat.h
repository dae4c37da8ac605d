// Values through pictures such as "###,###^##", and long texts cut into lines.
//
// What a picture holds:
//
//   ###,###^##      a number; '^' where the point of a fixed text goes: "123456" gives "  1,234.56"
//   ##.####         a decimal text, aligned on its point: "8.25" gives " 8.2500"
//   $$#,###^##      the same with one '$' directly before the number
//   ***^##          '*' is a place for a digit that shows '*' when it isn't needed
//   ##^##-          the sign behind the number instead of before it
//   ' /  / '        places for characters, quotes included, with other characters between them: a date
//   /--------/      a text, as wide as this
//   ~               the whole text
//   !               the same for what may be missing, such as a unit
//   \#              the next character as it is; so are all others, and {{markup}}
#pragma once
#include <initializer_list>

// Fills the picture's fields with the values in order, each one item, and writes at most `max` characters. A
// field without a value stays blank and the result as wide as the picture: callers trim. A number too wide
// for its field loses its commas, then the result grows; where `max` has no room for it, '*' shows.
char* format_picture(int max, const char* picture, char* out, std::initializer_list<const char*> values);

// The same for the masks of report programs, in which '!' is no field: `value_for` is asked for each field.
// "/---/" cuts a text to its width, but not for a cell of a spreadsheet.
enum class text_fields { cut, whole };
std::string fill_mask(const char* mask, std::size_t max,
                      const std::function<std::string(std::string_view field)>& value_for,
                      text_fields = text_fields::cut);

// Of an amount as people type it. 1,250.00 is one; 12,50 isn't: without its comma it would be 1250.
bool commas_part_thousands(const std::string& amount);

// Takes the first line off the front of `text` into `line`, which needs as much room as the text. A line
// breaks at the last blank that fits, at a line end, or within a word that is longer than a line. Markup
// takes no room. Each call takes something, so that a loop until the text is empty ends.
char* cut_line(char* text, char* line, int width);

// The same, measured on the screen in a font.
char* cut_line_measured(char* text, char* line, int width, const char* face, int size);
char* cut_line_fitting(char* text, char* line, const std::function<bool(const char* beginning)>& fits);

// Leaves only the first line in `text`.
char* first_line(char* text, int width, int mode);

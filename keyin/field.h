// One field while it's shown or edited: its picture taken apart, and where each character of its text stands.
//
// Positions in a text count its characters from 0; those of inp_vals and of the selection from 1.
#pragma once
#include <map>
#include "inp_vals.h"
#include "keyin_block.h"
#include "pws.h"

constexpr int longest_text = 2048;

// The places of a picture (inp_vals.h).
enum class wants : std::uint8_t { literal, fill, any, digit, letter };

struct field_picture {
  char shape[longest_text + 2];  // literals as they stand, '0' for digits, 'X' for any, blanks for letters
  wants places[longest_text + 2];
  int length = 0;    // places, without those of a free text
  int capacity = 0;  // characters that the text may have
  int decimals = 0;
  bool free_text = false, right_aligned = false;
  bool digits_only = false;
};
void read_picture(const inp_vals&, field_picture*);

// What to paint. Where a part is aligned to the right, the rest stands on the left.
struct shown_field {
  char text[2 * longest_text + 4];
  std::uint16_t place[longest_text + 2];  // byte of `text` where each character stands, and behind the last
  int length = 0;                         // characters of the field's own text
  int right_from = -1;                    // from this byte on at the right edge; -1: nothing
};
void lay_out(const inp_vals&, const field_picture&, shown_field*);

// A number of a fixed count of decimals is typed like one on paper: "12.5" is 1250. Decimals of the field.
int decimals_of(const inp_vals&, const field_picture&);
bool is_number(const inp_vals&, const field_picture&);
bool can_hold(const inp_vals&, const field_picture&, const std::string& figure);  // that wasn't typed
inline bool is_digit(char c) { return c >= '0' && c <= '9'; }
inline bool has_sign(const char* number) { return *number && !is_digit(*number); }  // '-', or another mark

// What the editor knows of the field it works on.
struct editing {
  PWS* task;
  inp_vals& in;
  keyin_block& block;
  field_picture picture;
  bool first_key = true;      // of this entry
  bool behind_point = false;  // the caret stands behind the point of a number, not before it
  bool typed_point = false;   // also where the company's amounts need none

  int length() const { return static_cast<int>(std::strlen(in.text)); }
  int caret() const { return in.caret - 1; }
  void put_caret(int at) { in.caret = static_cast<std::uint16_t>(at + 1); }
};

// The caret's places in a text with markup, which takes none of them.
int letter_at(const editing&, int at);     // where the character stands that follows this place
int place_before(const editing&, int at);  // one character to the left

inline bool is_guarded(const PWS* task, const inp_vals& in) {  // the user isn't to see what it holds
  return in.field_flags2 & field_flag2::two_state && task->has(flag::hide_amounts);
}

// Painting. show_edited also keeps the caret inside the field and places it.
line_box box_of(const inp_vals&);
void show_field(PWS*, inp_vals&);
void show_edited(editing&);
void place_caret_near(editing&, int x);  // in pixels of the window

struct text_place {
  int line = 0, caret = 0;
};

// The selection goes from one place to another of the same prompt, over lines of a list.
struct text_range {
  int first_line, last_line;
  int from, to;  // in the first and in the last line; `to` isn't included
};
int line_of(const PWS*, const inp_vals&);  // the line of the list that a context shows
bool has_cells(const PWS*);                // a column of figures or codes: of several lines each counts whole
bool selected_range(const PWS*, text_range*);  // in the current prompt; false: nothing is selected
bool all_selected(const editing&);
void select_text(editing&, int from, int to);  // of the current line
void extend_selection(editing&);               // an open one, to the caret
void drop_selection(PWS*);
bool delete_selection(editing&);
std::string text_to_copy(const editing&);            // what is selected, else the whole text as a line
std::string text_of_line(const editing&, int line);  // of the list; the current one is being edited
bool has_lines(const editing&);                      // one text goes over the lines of the list
void show_all_lines(const editing&);
bool selects_lines_of_text(const editing&, text_range*);
int erase_lines_of_text(editing&, const text_range&);  // gives the field_event that takes the cursor along
int go_to_place(editing&, text_place);                 // in the text as it is stored; likewise
int most_lines(const editing&);
void open_line_below(editing&, int line, const char* text);
void follow_drag(PWS*, inp_vals&);  // the mouse selects

// Changes of several lines are drafted first, and made only when all of them can be (line_changes.cpp).
struct line_draft {
  explicit line_draft(editing& e)
      : e(e), caret(e.caret()), behind_point(e.behind_point), typed_point(e.typed_point) {}
  bool change(int line, const std::function<bool(editing&)>& how);  // gives what `how` gives
  void erase(const text_range&);
  void make();

  editing& e;
  std::map<int, std::string> lines;
  int caret;  // in the current line
  bool behind_point, typed_point;
};
int walk_on(editing&);  // in a list the cursor visits each of them. Not 0: the field_event that leads on
bool knows_former_lines(const editing&);  // the cursor and the column are as such a change has left them
int take_lines_back(editing&);
void forget_former_lines(const editing&);

// Keys. All give a field_event, or one of these.
namespace outcome {
constexpr int refused = 0, done = -1, full = -2, typed = 31;
}
int type_character(editing&, char c);  // in place of the selection
int type_at_caret(editing&, char c);
int type_digit(editing&, char c);        // of a number; also its sign and point
bool takes_figure(const editing&);       // a free text that holds one, such as a quantity
bool is_stroke(const editing&, char);    // which the picture shows anyway
void put_minus_in_front(editing&);       // of a figure that is left
int erase(editing&, bool before_caret);  // the selection, or a character
int erase_digit(editing&, bool before_caret);
void erase_range(editing&, int from, int to);
void erase_digits(editing&, int from, int to);
bool parts_thousands(const keyin_block&);  // the comma that was typed, if there was one
void tidy_number(editing&);  // that is left: no zeros in front, no minus before nothing
bool fits(const editing&);   // a number, whose sign takes no room
std::string largest_number(const editing&);
int act_on_key(editing&, int key);
int copy(editing&);
int paste(editing&, int mode, text_place* behind = nullptr);  // `behind` the last of several new lines
void tell(PWS*, const std::string& text);                     // until the cursor moves
editing*
running_edit();  // of the calling thread, while it waits for a key or runs a key's functions; or null

// What was typed of a date takes the rest from `reference`, the date that stood there before: "7" changes the
// month, "07" the day, "1231" both. False: there is no such day, and what was typed stays.
bool complete_date(char* text, int places, const char* reference, bool* has_year = nullptr);
bool is_day_alone(const PWS*, std::string_view typed);
bool contradicts_strokes(const PWS*, std::string_view date);  // typed in parts that make no such date
// That day, completed, in the year that is meant in such a field (prompt_flag2). False: it's there.
bool move_to_nearest_year(char* date, const char* typed, const char* before, std::uint32_t kind);

// What other programs write, as the text of a field: "$1,234.5", "(12.50)", "1/15/2026", "2026-01-15". False:
// it is none, or the field can't hold it as it is.
bool read_written_number(const editing&, std::string_view written, std::string* text);
bool read_written_date(std::string_view written, int places, std::string* text);

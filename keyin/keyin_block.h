// What the field input keeps for each task.
#pragma once
#include "task_blocks.h"

// The font that draws a kind of barcode, and its size as text. An empty size: the company prints none of that
// kind.
struct barcode_font {
  char size[4];
  char face[30];
};

enum barcode_kind {
  UPC_A,
  UPC_E,
  EAN_8,
  EAN_13,
  CODE_39,
  TWO_OF_FIVE,
  POSTNET,
  CODE_128,
  PDF417,
  BARCODE_COUNT
};

struct keyin_block {
  barcode_font barcode_fonts[BARCODE_COUNT];
  int barcode_fonts_of;  // one more than the number of the database whose settings named them, 0: not yet
                         // read
  bool tabs_as_tildes;   // tabs in a text show as '~'

  // Between the key source and the editor
  bool by_mouse;  // the last key came from the mouse; the context's action_code is set when it's one of ours
  bool stop_key_ahead;   // an Esc or F9 was typed before the functions of the last key began
  bool calculating;      // the calculator of a field is open, with these:
  char calculator_sign;  // that waits for the next number
  char before_calculation[1004];
  std::uint32_t step_began;    // clock_ms when the task's background work was started last
  std::uint32_t asking_since;  // clock_ms when all that was typed was done; 0: it isn't. Under key_lock

  // For screens that ask for it
  bool key_for_screen;  // the next key goes to the screen's functions for event 55, in exit_key, and no
                        // further
  struct {              // a switch that is thrown by dragging the mouse to the left, and back to the right
    bool used, on;
    bool moving;
    int last_x, sum;
    void (*thrown)(PWS*);
  } toggle;

  // The editor
  struct kept_edit {
    bool goes_on;                               // the next call goes on with the same edit, and with these:
    bool first_key, behind_point, typed_point;  // (field.h)
    std::uint16_t from, to;                     // the selection
    std::int16_t box_width;                     // for which the context's max_width holds
  } edit;
  bool lost_digit;                   // no room was left for one that was typed
  std::uint8_t behind_comma;         // one more than the digits typed since a comma; 0: there was none
  void forget_refused() { lost_digit = false, behind_comma = 0; }  // another text stands there
  struct {  // what stood here before a text that was refused and taken away
    bool any;
    char text[200];
  } before_refused;
  bool pressed;                      // the mouse led out of the field
  bool clicked_here;                 // since the field was entered
  bool clicked_away;                 // beside it, and nothing has been typed since
  std::uint32_t clicked_at;          // clock_ms
  std::uint8_t help_presses;         // of F1
  char date_without_year[10];        // what this edit has made of a date that was typed so
  char month_and_day[6];             // and what was typed; "" for the day alone
  char closed_parts[5];              // of a date: month, or month and day, before the last stroke typed
  bool walking;                      // through the lines of a list, for a paste (line_changes.cpp)
  std::uint16_t pressed_at;          // where the mouse was pressed: a selection begins there; 0: used up
  std::uint16_t vertical_prompt;     // the list through which Up and Down go, 0: none
  std::int16_t vertical_x;           // and where the caret was when they began
  std::uint16_t marked_prompt, marked_from, marked_to;  // lines painted with a selection
  char big_picture[600];                                // of a prompt that has grown
  char rest_before[1540];  // of a text that is too long for the task's before_text
};

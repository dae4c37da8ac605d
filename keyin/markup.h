// Marked-up texts: how one line of a prompt, a message or a report is drawn and measured.
//
//   {{x70,s14,c=blue}}Total{{r320}}1,234.50      commands in double braces take no room
//   Press {Enter} to file                        single braces: in the emphasis colour
//   Item[[ 4711]]                                double brackets hide what they hold
//
// A text is plain data: nobody prepares it first. Hidden parts are left out here, and blocks that follow one
// another act as one. What can't be read as markup is shown as it stands.
#pragma once
#include "inp_vals.h"

struct PWS;

// What else a line should show or tell. Positions count the bytes of the text as it's handed over, from 0.
struct line_marks {
  int selected_from = 0, selected_to = 0;  // drawn inverted, the last one not included
  int caret = -1;                          // asks where this character begins
  int pointer_x = -1;                      // asks which character's beginning is nearest
  int caret_x = -1, pointed_at = -1;       // the answers, in pixels of the window and as a position
};

// Draws one line into the box that get_display_xywd gives, or only measures it (inp_vals::measuring). Wanted
// of the context: dc, prompt_desc, colours. Gives where the text ends, counted from the left of the box; also
// in inp_vals::render_pos, and the height of its letters in inp_vals::text_height.
int render_markup(inp_vals*, const char* text, const line_box&, line_marks* = nullptr);

// The next place from `at` on where a caret may stand: behind commands, braces and hidden parts.
const char* skip_markup(const char* text, const char* at);

// Cuts hidden parts out of a text. Gives it back.
char* remove_hidden(char* text);

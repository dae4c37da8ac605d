// Marked-up texts: how one line of a prompt, a message or a report is drawn and measured.
//
//   {{x70,s14,c=blue}}Total{{r320}}1,234.50      commands in double braces take no room
//   Press {Enter} to file                        single braces: in the emphasis colour
//   Item[[ 4711]]                                double brackets hide what they hold
//
// Commands stand between commas, in small or capital letters. Lengths are pixels at 100 percent; on paper
// they are inches, or what the report counts in. A one-letter command takes '=' before a value that begins
// with a letter. What isn't told goes on from block to block.
//
//   x70  r320  cn200  d116   begins, ends or is centred there; the decimal point stands there
//   h10  v-4  y12            further right; lower or, below 0, higher; so much lower than the first line
//   70,14                    the same as x70,y14
//   l80                      cut to that width
//   f=times  s14  s+2  s-2   face and size; f= and s= give the prompt's own, and so do the next two
//   c=blue  _blue  c=rgb(0,90,170)
//   a01  a+0  a-0            0 bold, 1 underlined, 2 italic, 6 raised, 7 sunken, 8 and 9 deeper, A in its own
//                            colour; O on a ground, T without
//   z                        all as at first
//   o45                      sloped, in degrees
//   hl100,2  vl16,2          a line across or down, and its thickness; t128 behind it lets the ground through
//   bx60,14,1,1              a box; one of width 0 goes round the text behind it. ht, vt and bt lie on top
//   b=checkmark,w.16,d.16    a picture in inches; wp16,dp16 in pixels; fw,fd as large as the prompt
//   mi200  sq200,12  fi200,12   up to the next z: exactly so wide; smaller when too large; both exactly
//   bc=code128               the text up to the next brace as a barcode; bc=code128:face. With sq it gets
//                            smaller until it fits
//   dd=NV,4711  hot          the braces behind it are a link to a record, or a choice to click on
//
// A tab goes on to the next sixth column of average letters, CR LF begins a further line.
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
  int link = 0,
      link_begins = 0;  // which link of the line lies at pointer_x, from 1, and its brace's position
};

// Draws one line into the box that get_display_xywd gives, or only measures it (inp_vals::measuring). Wanted
// of the context: dc, prompt_desc, colours. Gives where the text ends, counted from the left of the box; also
// in inp_vals::render_pos, and the height of its letters in inp_vals::text_height.
int render_markup(inp_vals*, const char* text, const line_box&, line_marks* = nullptr);

// The next place from `at` on where a caret may stand: behind commands, braces and hidden parts.
const char* skip_markup(const char* text, const char* at);

// Cuts hidden parts out of a text. Gives it back.
char* remove_hidden(char* text);

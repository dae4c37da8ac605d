// Marked-up texts: how a line of a prompt, a message, a list or a report is drawn and measured. markup.md,
// beside this file, tells the whole language.
//
//   {{x70,s14,c=blue}}Total{{r320}}1,234.50      commands in double braces take no room
//   Press {Enter} to file                        single braces: in the emphasis colour
//   Item[[ 4711]]                                double brackets hide what they hold
//   {{b=checkmark,w.16,d.08}}                    a picture
//   {{dd=NV,4711}}{10023}                        a link to a record
//
// A module only puts such a text into a field, a message or a report line; to draw or measure one by itself
// it has print_text_xyz and measure_text (keyin.h). What follows is for the framework.
#pragma once
#include "inp_vals.h"
#include "platform/drawing.h"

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

// Draws a line outside of prompts, in a message box or a list: on any thread and context, whatever the task
// is at. It begins in the context's letters and ink, which count as size 16, and leaves them as they were. A
// box without depth only measures.
struct marked_look {
  int percent = 100;  // of places, lines and pictures
  colour emphasis = 0, link = 0;
  bool strong = false;      // what stands in braces is bold too
  bool keep_apart = false;  // a text that its place would put over the one before stands behind that
};
struct marked_extent {
  int width = 0, height = 0;  // to the furthest point; of the largest letters
  int end = 0;                // where a further text would begin
  struct link {
    int x, width;
    std::string leads_to;  // what follows ";dd=" in a hot choice
  };
  std::vector<link> links;
};
marked_extent draw_marked(device_context*, const char* text, box, const marked_look&);

// The next place from `at` on where a caret may stand: behind commands, braces and hidden parts.
const char* skip_markup(const char* text, const char* at);

// Cuts hidden parts out of a text. Gives it back.
char* remove_hidden(char* text);

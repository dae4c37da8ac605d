// The modes of the painters that screen.h declares, and the painters that few need. A prompt has two boxes,
// that of its label (patch) and that of its data (mask); how they look is told in box_look.h and colours.h.
//
//   task->curprompt = 7, task->curline = 1;
//   display_prompt(paint::label | paint::data);                      as it looks without the cursor
//   display_prompt(paint::label | paint::data | paint::current);     with it
//
// All paint on output_dc of the calling thread's task, under its dc_lock, and do nothing while it has none.
#pragma once
#include "inp_vals.h"
#include "platform/drawing.h"
#include "prompt_entry.h"

// Modes of display_prompt, scrndspl and scr_disply.
namespace paint {
constexpr int label = 1, data = 2;  // which boxes
constexpr int defaults = 4;         // empty data are filled from the definition first
// With the cursor in it. A list scrolls to curline, and the bar goes there. It stays lit until it is painted
// without this; a list until another prompt is painted with it.
constexpr int current = 8;
constexpr int lit = 0x800;   // the frame of `current` alone. Both together put the line out again
constexpr int enter = 0x10;  // painted, the prompt takes input
constexpr int any_current = current | enter | lit;
constexpr int numbers = 0x20, labels = 0x200;        // its number instead of its data; with both, its label
constexpr int hide = 0x80, show = 0x100;             // from now on
constexpr int enlarged = 0x400;                      // in its large form, if it has one and its text needs it
constexpr int one_line = 0x40, group_pass = 0x4000;  // both: of a list only curline
constexpr int lines_only = 0x8000;                   // a field's frame stays as it is

constexpr int bar_at_cursor = 0x1A00;  // for hi_lo_bar: at curprompt and curline

// DisplayPrompt takes label or data, any_current for the box's current_look, and these.
constexpr int second_ring = 4;         // inside a button's outline: the one that Enter presses
constexpr int frame_only = 0x1000;     // the inside is left to the field editor
constexpr int inner_ground = 0x2000;   // the inside is plain, whatever the frame is
constexpr int whole_ground = 0x80000;  // the frame's colour lies under the inside too
constexpr int button_shade = 0x20000, background_shade = 0x40000, veneer_shade = 0x100000;  // is shaded so
// With one_line, a box gets only its text and the list's button on that line.
}

// Paints all prompts of the page shown, or what of them lies in the task's repaint_rect (left, top, right,
// bottom; zeros: all). No list scrolls. The cursor's list stays lit, its field only under flag::keep_place.
// With one_line, lists show only the cursor's line anew, or the first. Gives how many prompts there are; 0:
// there's no screen, or it has ended. Modules call scrndspl, which also notes that nothing is left to paint.
int scr_disply(int mode);

// Paints what lay under something that was drawn into the window's picture. The four edges belong to it.
void paint_under_msg(int top, int bottom, int left, int right);
void display_patch_text(int prompt);  // the label as the definition has it now, inside its frame

// For the framework itself ---------------------------------------------------------------------------------

void shrink_big_prompt();  // the prompt that was enlarged gets its own size back, and what it covered shows
box list_button_at(const prompt_entry&, int line);  // the one that opens a list; width 0: it has none

// A prompt that has just been painted in order to be entered. It has its large size, and the bar stands on
// its line.
struct entered_prompt {
  int mode;
  const inp_vals& shown;  // its picture, box, colours and flags
  const char* text;       // what it shows
};
int enter_prompt(const entered_prompt&);  // lets the user type; 1

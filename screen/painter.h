// Painting prompts and screens, for the parts of the framework that need more than screen.h offers modules.
//
//   task->curprompt = 7, task->curline = 1;
//   display_prompt(paint::label | paint::data);                  as it looks without the cursor
//   display_prompt(paint::label | paint::data | paint::current | paint::enter);    and let the user type
//
// All of it works in the calling thread's task and holds the task's dc_lock.
#pragma once
#include "inp_vals.h"
#include "platform/drawing.h"
#include "prompt_entry.h"

// Modes of display_prompt, DisplayPrompt and scr_disply.
namespace paint {
constexpr int label = 1, data = 2, defaults = 4;  // defaults fill empty data
constexpr int current = 8;                        // with the cursor in it
constexpr int enter = 0x10;                       // painted, the prompt takes input
constexpr int numbers = 0x20, labels = 0x200;  // numbers of the prompts instead of data; both: their labels
constexpr int one_line = 0x40;                 // of a list; a box without its ground
constexpr int hide = 0x80, show = 0x100;
constexpr int enlarged = 0x400;
constexpr int lit = 0x800;            // as current, without the cursor
constexpr int frame_only = 0x1000;    // the field editor fills the box
constexpr int inner_ground = 0x2000;  // of a list
constexpr int group_pass = 0x4000;    // the caller goes through the list itself
constexpr int lines_only = 0x8000;
constexpr int any_current = current | enter | lit;

// Of boxes alone
constexpr int second_ring = 4, button_shade = 0x20000, background_shade = 0x40000, whole_ground = 0x80000,
              veneer_shade = 0x100000;
}

// Paints all prompts of the screen; makes its window first when there's none. Gives how many prompts there
// are, 0 when nothing was painted.
int scr_disply(int mode);

// The prompt that was enlarged gets its own size back, and what lay under it is painted.
void shrink_big_prompt();

// Paints what a closed message or popup had covered.
void paint_under_msg(int top, int bottom, int left, int right);
box list_button_at(const prompt_entry&, int line);  // the one that opens a list; width 0: it has none
void display_patch_text(int prompt);  // the label's text, without its box

// A prompt that has just been painted in order to be entered. It has its large size, and the bar stands on
// its line.
struct entered_prompt {
  int mode;
  const inp_vals& shown;   // its picture, box, colours and flags
  const char* text;        // what it shows
  bool takes_line_clicks;  // its functions want to hear of presses on its lines
};
int enter_prompt(const entered_prompt&);  // lets the user type; 1

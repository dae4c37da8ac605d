// Field input and display: a task's keys, the editor behind every prompt, marked-up texts, barcodes.
#pragma once
#include "colours.h"
#include "inp_vals.h"
#include "key_codes.h"
#include "mem_block.h"

struct PWS;
struct region;

// The field editor (inp_vals.h). It paints the field and, unless that is only shown, takes keys until one
// leads out of it. Only the field is painted. A task's first call makes its keyin_block.
void keyin(inp_vals*);

// Puts the task's own context aside with its text, and takes it back. A second one replaces the first.
void push_inp_vals();
void pop_inp_vals();

// Clipboard. Copies what is selected, else the whole text; mode 1 also deletes the selection, 2 only that.
// Pasting goes into the field that the user is in, line by line down a list; mode 2 replaces the rest of each
// line. What goes into a picture goes there as if it were typed; a number travels whole, with its point.
void copy_to_clipboard(inp_vals*, int mode);
void copy_from_clipboard(int mode);

// Keys (key_codes.h). getachar sleeps until the calling task has one. Long loops end when ctrlc gives
// something:
//
//   for (reset_ctrlc(); !ctrlc() && (at = ixstep(db, names, key, 1));) ...
int getachar(inp_vals*);   // the field that takes the key
int wait_for_key();        // passes over moves of the mouse; 0 at once while a program types
int check_for_key();       // without waiting; 0: there's none
void remove_keystrokes();  // that were typed ahead
int keyin_kbhit();         // the last character typed, once; 0: none
int is_spec_key();         // what was held down with the last key: 1 Shift, 2 Ctrl, 4 Alt
int ctrlc();               // not 0: F9, Esc or Ctrl+Break was pressed while the task worked
int F2F3F4();              // which of these three was, once
void reset_ctrlc();        // forgets what was pressed before
int jiggle_mouse();        // what lies under the mouse may be something else now

// Keys typed by programs, before those of the user. Null is the calling task. A text takes the place of what
// the field holds; key::go_to_prompt + n leaves it as Enter does and goes to prompt n. They return when the
// keys are taken, at most a second later, and at once in the task's own functions. A text holds characters
// only, Enter and Tab among them; all other keys go one by one.
void put_auto_data(PWS* target, const char* text);
void put_auto_spec_key(PWS* target, int key);
void put_auto_wait(PWS* target);                             // until all is taken
void remove_auto_spec_key(PWS* target, int key, int count);  // of those that aren't taken yet
int auto_mode_on();  // the station's key script types; request_text tells how fast

// Boxes over the screen (popup_record.h): help texts, and the messages of alerts.
int help();                     // of the current prompt; 0: it has none
int unhelp();                   // closes the box that stands, whichever it is
void rehelp();                  // does nothing: a box needs no repainting
void mousehelp();               // of what the mouse points at, until the next key
saved_area* savehelp();         // what the box covers; null: none stands
void restorehelp(saved_area*);  // paints that again, and frees it

// The caret of the task's window, and the mouse pointer over it. The editor sees to the caret of its field.
void ShowCaretKeyin(int show);     // 0 hides it
void SetCaretPosKeyin();           // to the task's caret_x and caret_y, caret_height high
void CreateCaretKeyin(int flags);  // the same, unless the flags have 0x8000
void SetCursorKeyin(int cursor);   // a mouse_shape (platform/windows.h)

// A text at a character cell of the window, cut or filled up to `width` characters.
void outcolor(int column, int row, const char* text, colour ink, colour paper, int width);

// Texts outside of prompts, marked up or plain (markup.h). Widths are pixels, or dots of the printer.
// measure_text knows a face by name or a font by number; size 0 and style 0 mean those of the current prompt,
// style bit 0x10000 asks for the height. The others take it all from a descriptor, which also says where to
// print. Mode 1 measures for the screen, 2 for the printer, 0 for what the task draws on.
int measure_text(int mode, const char* text, const char* face, int font, int size, std::uint32_t style);
int measure_text_xyz(int mode, const char* text, const prompt_descriptor*);
int print_text_xyz(const char* text, colour ink, colour paper, const prompt_descriptor*);  // its width
int print_text(const char* text, int x, int y);                                            // in size 12

void ini_G_keyin();  // makes the task's keyin_block, with its workspace

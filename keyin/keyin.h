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
//
// A module steers it through switches of its task, which stay until it clears them unless they say "once":
//
//   select_on_entry   once: the next field is entered with its text selected
//   leave_after_key   once, from a function for keys: the edit ends, with field_event::changed
//   defer_paste       once: Ctrl+V leaves the field as Esc does, and pastes into the next one
//   any_date          a date of eight digits is taken unchecked
//   auto_advance      a free text is left as by Tab when it has reached the edge of its field
//   leaves_on_moves   every arrow key ends the edit, with field_event::move
//   home_is_top       Home and End are field_event::top and bottom
//   report_moves      each move of the caret sets caret_moved and caret_column (Ctrl+Insert switches it)
//   pass_f1           F1 is a function key like the others, and shows no help
//   pass_esc          Esc leaves the field even when it has closed a box
//   overwrite         the user's choice, with Ctrl+Q
void keyin(inp_vals*);

// For the function of a field: its date was typed without the year, and has got the one that is meant.
bool is_date_without_year(const PWS*);

// Puts the task's own context aside with its text, and takes it back. A second one replaces the first.
void push_inp_vals();
void pop_inp_vals();

// Clipboard. Copies what is selected, else the whole text; a hidden text never. Pasting goes into the field
// that the user is in, line by line down a list, whose functions run for each line. What goes into a picture
// goes there as if it were typed; a number travels with its point. What a field can't hold as it is, such as
// 1.234 for two decimals or 12,5, is refused whole, with the bell.
namespace clipboard_mode {
constexpr int copy = 0, cut = 1, erase = 2;  // the last leaves the clipboard alone
constexpr int insert = 0, replace_rest = 2;  // of each line
}
void copy_to_clipboard(inp_vals*, int mode);
void copy_from_clipboard(int mode);

// Keys (key_codes.h). getachar sleeps until the calling task has one. Long loops end when ctrlc gives
// something:
//
//   for (reset_ctrlc(); !ctrlc() && (at = ixstep(db, names, key, 1));) ...
int getachar(inp_vals*);   // the field that takes the key; a zeroed one will do
int wait_for_key();        // passes over moves of the mouse. 0 at once while a program types: loops must end
int check_for_key();       // without waiting; 0: there's none
void remove_keystrokes();  // that were typed ahead
int keyin_kbhit();         // the last character typed, once; 0: none
int is_spec_key();         // what was held down with the last key: 1 Shift, 2 Ctrl, 4 Alt
int ctrlc();         // not 0: F9, Esc or Ctrl+Break was pressed since reset_ctrlc; 0 while a program types
int F2F3F4();        // which of these three was, once
void reset_ctrlc();  // forgets what was pressed before
int jiggle_mouse();  // what lies under the mouse may be something else now

// PWS::mouse_mode: which events of the mouse these serve themselves; the caller gets the others, with their
// place in mousex and mousey. A click on a button comes as the key or letter that it stands for. With
// PWS::deaf_while_pressed keys are dropped while the left button is down.
namespace mouse_use {
constexpr std::uint8_t all = 0, nothing = 1, buttons = 2;
}

// Keys typed by programs, before those of the user. Null is the calling task. A text takes the place of what
// the field holds; key::go_to_prompt + n leaves it as Enter does and goes to prompt n. They return when the
// keys are taken, at most a second later, and at once in the task's own functions. A text holds characters
// only, Enter and Tab among them; all other keys go one by one. The user's Esc drops what isn't taken yet.
//
// A function that works its own screen step by step runs on a thread beside it, every 100 ms, until it clears
// background_work or the user presses Esc. The user's keys wait meanwhile:
//
//   task->background_work = next_step;
//   put_auto_data(task, "");                // here it empties nothing
void put_auto_data(PWS* target, const char* text);
void put_auto_spec_key(PWS* target, int key);
void put_auto_wait(PWS* target);                             // until all is taken
void remove_auto_spec_key(PWS* target, int key, int count);  // of those that aren't taken yet
int auto_mode_on();  // the station's key script types (keyscript.h); request_text: 1/100 s between its keys

// Boxes over the screen (popup_record.h): help texts, and the messages of alerts.
int help();                     // of the current prompt; 0: it has none
int unhelp();                   // closes the box that stands, whichever it is, unless PWS::help_pinned
void rehelp();                  // does nothing: a box needs no repainting
void mousehelp();               // of what the mouse points at, until the next key
saved_area* savehelp();         // what the box covers; null: none stands
void restorehelp(saved_area*);  // paints that again, and frees it

// The caret of the task's window, and the mouse pointer over it. The editor sees to the caret of its field.
void ShowCaretKeyin(int show);     // 0 hides it
void SetCaretPosKeyin();           // to the task's caret_x and caret_y, caret_height high
void CreateCaretKeyin(int flags);  // the same, unless the flags have 0x8000
void SetCursorKeyin(int cursor);   // a mouse_shape (platform/windows.h)

int put_message(std::uint32_t flags, const char* text);  // as show_alert (alerts.h)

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

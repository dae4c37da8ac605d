// The screen framework: tasks that each run one screen, its prompts, their events, and all painting.
#pragma once
#include "colours.h"
#include "inp_vals.h"
#include "mem_block.h"
#include "pws.h"

struct picture_entry;
struct prompt_entry;
struct line_box;
struct button_request;

// Drawing tools. Each call makes its tool the task's current one; lines and boxes are painted with the
// current brush, texts with the current font. Nothing is given back.
//
//   want_font(nullptr, trans_color("DkBlue"), add_font("times"), font_style::bold, 18, 0);
//   put_text(task->output_dc, 20, 40, "Total");                    platform/drawing.h
pen* want_pen(colour, int width);  // width 0: fine upright lines, as the brush
brush* want_brush(colour);         // rgb(1, 1, 1) paints nothing; a negative colour is mixed with white
// `font` is a number from add_font, or one of font_number. The size is the height of a line: pixels that
// follow the window's zoom, points on the printer. Without a context it is for output_dc. A new metric_key
// above 0 has the task's text_rise measured anew. Gives the font's height; 0: there is nothing to draw on.
int want_font(device_context*, colour, int font, std::uint32_t style, int size, int metric_key);
namespace font_number {
// That of save_font; the current face; the current font, whatever size and style say; the user's face.
enum : std::uint8_t { kept = 252, another_size, as_it_is, standard };
}
namespace font_style {
constexpr std::uint32_t bold = 1, underline = 2, italic = 4, fixed_pitch = 0x8000 /* on the printer */,
                        without_zoom = 0x20000;
}
int add_font(const char* face);  // its number in this task, the same for the same face; 0 for a 65th
void save_font();                // keeps the current font and text colour until restore_font
int restore_font();
int save_current_pen(int restore);  // 0 keeps pen, brush and font; 1 makes them current again
void zap_current_pen();             // after somebody else has drawn
void get_font_info(char* face, std::uint32_t* style, std::uint16_t* size, colour* text);  // face: 40 bytes
font* set_outtrm_font();      // the window's current font becomes the terminal_font
void test_font_size();        // only sees to it that the thread has its workspace
void release_prompt_tools();  // when the screen has ended

// Colours. A text is a name of the palette ("DkBlue"), of a part of the current scheme ("ButtonText"), or
// "rgb(0,80,160)".
colour trans_color(const char* text);    // black when it says nothing
std::string color_name(colour);          // the text that gives this colour
colour rgb_adjust(colour, int percent);  // lighter, or darker below 0

// Colour schemes: 26 colours, stored under a name in a company's database. The main program calls load_looks
// before the first window and store_color_schemes for a new company.
void load_looks();
bool store_color_schemes(int db);
// For the calling task and those that open later; nothing is painted. Mode 1 writes the colours into the
// scheme screen's fields too. 1: there's no such scheme, and all stays as it is.
int set_system_colors(const char* scheme, int mode);
void color_scheme();  // the plain look, for a task without colours

// The scheme screen has a line for each colour: its name in field 10, its text in 11, a sample in 13.
void load_screen_features(record_buffer*, int field);  // writes the names
void load_current_colors();                            // and this the texts and samples
// Takes a line's colour (0: all, up to an empty one) from the screen, and paints it; or from a record with
// the names in field 1 and the texts in field 2.
void put_color(int element, record_buffer*);
int getcolor();  // after '*', or for a text with wildcards, the user picks a scheme's name. 1: none to pick

// Lines and boxes on output_dc, window or printer, in its pixels. The next paint of the screen covers them.
// A line is upright or level, lies right of or below its coordinate, and ends before its second point.
void draw_line(int thickness, int x1, int y1, int x2, int y2);  // in the current brush; slanted, a whole box
void v_3d_line(int kind, int x1, int y1, int x2, int y2);       // a dark and a light one; kind 1: light first
void h_3d_line(int kind, int x1, int y1, int x2, int y2);
// Opacity goes from 0, unseen, to 255. This line may be slanted.
void draw_line_transparent(int width, int x1, int y1, int x2, int y2, int opacity, colour);
void draw_rect_transparent(int x, int y, int width, int depth, int opacity, colour);
void zap_bitmap();  // no picture counts as lit any more; nothing is painted

// Pictures: stored ones by their name, or files. "/50" behind the name lets the ground shine through,
// "/t=red" leaves a colour out (pictures.h). One that isn't found paints nothing, without a message. A width
// or depth of 0 follows from the other; with both 0 it's as large as it is. Gives the width that it took.
int paint_bitmap(const char* name, int x, int y, int width, int depth, int options);
namespace picture_option {
constexpr int inches = 3;      // sizes are ten-thousandths of an inch, not pixels
constexpr int unzoomed = 4;    // whatever the window's size
constexpr int percent = 0x10;  // of its own size, where flag::centre_pictures puts it into the current prompt
}
// Its own size. Null and zeros: that is no picture.
picture_entry* bitmap_wd(const char* name, std::uint16_t* width, std::uint16_t* depth);
void scale_bitmap(picture_entry*, int width, int depth);  // makes that size now, not when it's first painted
void put_picture(int prompt, const char* name);  // into its place, as large as fits; "" none
void setup_bitmaps(record_buffer* definition);            // of all prompts
void pokebitmaparrays(record_buffer* definition);         // the place of the current prompt's
void display_bitmap(int prompt, int mode);      // 1 plain, 2 under the mouse, 3 current; with 0x1000 pressed
void display_wallpaper(int prompt, int flags);  // 0 behind the label, 1 the data, 8 over both; 4 read anew
// In pixels of the main window's frame; a background goes on the plain ground, a pixel larger each way.
int paint_frame_bitmap(const char* name, int x, int y, int width, int depth);
int paint_background_bitmap(const char* name, int x, int y, int width, int depth);

// Opening screens. Each runs in a task of its own, with a window, as a child of the calling one (child_pws).
// `screen` returns when the task has started; when it has closed again for popups opened by name, and with
// opened::waits. It leaves 0 in reqevent. A missing screen is told to the user. The company's database is
// searched before the system library. Further ways are asked for by flags (task_flags.h).
//
//   task->handover = address;                                         a record for the new screen, if any
//   screen(opened::by_name | opened::waits, 1, 0, "nv");              1: in all open databases
//   if (const std::uint64_t made = task->handover.exchange(0)) ...    what it has left for us
//
// The new screen finds the record in its own `handover`, and in saved_global_handover what it is for. It
// takes no key before its `start` and `open` functions have run. A popup answers with any number but 0:
//
//   current_pws()->parent_pws.load()->handover = cents;
//   return popscreen();
//
// With opened::functions_only it has no window, and `screen` returns when it waits for keys. The caller types
// into it (put_auto_data), or works it himself:
//
//   screen(opened::by_name | opened::functions_only, 1, 0, "ko");
//   if (const pws_scope as(task->child_pws); as.task && is_screen("KO")) {
//     call_export("ko", "order", "");
//     as.task->raise(flag::closed);
//   }
//
// A caller without a window that isn't flag::driven gets the definition into his own task instead.
namespace opened {
constexpr int by_name = 1, by_number = 2;
constexpr int by_address = 4;  // `number` is that of its record, in the first database
constexpr int program = 0x10;  // alone: `name` is another program and its arguments; no shell reads them
constexpr int functions_only = 0x20, waits = 0x80;
constexpr int same_report = 0x100;                 // it works on the caller's report_area
constexpr int beside = 0x200;                      // the caller goes on even when it is a popup
constexpr int plain_popup = 0x2000;                // a popup that offers a menu doesn't count as one
constexpr int as_menu = 0x400, as_popup = 0x4000;  // added by `screen`, in screen_mode
}
void screen(int mode, int all_databases, std::uint32_t number, const char* name);
// The same for report programs: it waits, and shares the report.
void screen_zex(int mode, int all_databases, std::uint32_t number, const char* name);
void launch(const char* name, int report, int wait);  // also print programs; returns at once without `wait`
int do_task();                                        // asks for the name of a screen
int ini_G_screen();                                   // `screen` calls it; 1: it had been called
void force_display(PWS*);                             // what the task has painted comes to its window
const char* get_screen_name(int which);  // 0 own, -1 the opener's, -2 that one's, 1 the child's; else ""
void scrnexec();                         // runs the screen that is loaded, until it ends
int popscreen();                         // the screen ends after the running function has returned

// Changes that a company made to a stored screen, by its name: done to the definition just loaded.
void load_screen_mods(const char* name);

// Areas kept under popups, the last one first. pop gives the number of those left, at least 1.
void push_ovl_screen(saved_area*);
int pop_ovl_screen();

// Prompts, by number from 1. Modules find theirs by label when the screen starts:
//
//   m->quantity = pmtlbl("QTY");        0 after a message: the screen has no such prompt
//   m->colour = find_label("COLOUR");   0 without one: the screen may do without it
//
// A prompt's lines are the items of its field in the screen's own record: occ_text(0, m->quantity, line).
int pmtlbl(const char* label);
int find_label(const char* label);
int pmtlbl_ext(int which, const char* label);  // pmtlbl on the own screen (0) or the opener's (-1)
int ck_whichpage(int prompt);  // a page that it stands on, if possible the current one; 0: all
void set_prompt_page(int prompt, int page);
int get_pmt_level(int prompt);     // overlay_top when its entry was made
int get_rowcol();                  // x of the current prompt's data
std::uint64_t action(int prompt);  // both words of flags, the first in the low half

// What the definition (a record: screen.table) says about prompts, once a module has changed it: of all
// prompts; with the screen's functions; of the current prompt alone. peek gives the current one's two boxes.
void nullscreenarrays(record_buffer* definition);
void loadscrfuncs(record_buffer* definition);
void pokescreenarrays(record_buffer* definition);
void peekscreenarrays(prompt_descriptor* patch, prompt_descriptor* mask);
void loadpmtfuncs(record_buffer* definition);  // the current prompt's functions, after curprompt has changed
char* null_pageline();

// Defaults: of prompt 0 for all empty ones, else for one whatever it holds. Storing takes only the first.
void load_defaults(int prompt);
void store_defaults(int prompt, const char* text);
int ck_required();  // first required prompt that is empty, where the cursor goes; 0: none
// One turn in this prompt, on the current line, from inside a function: the user or a script types, and the
// functions run for the key that ends it (in reqevent afterwards). The cursor is left there. Gives edit_text.
char* get_keyin(int prompt);

// Changes how a prompt looks or behaves, or paints it. Of the changes only hide and show paint by themselves:
//
//   prompt(prompt_op::display_only | prompt_op::normal, m->reason);
//   prompt(prompt_op::normal, m->total);                        again, after a change of its value
//   prompt(prompt_op::normal | prompt_op::data, m->total);      without its label
//   prompt(prompt_op::whole_screen, 0);
namespace prompt_op {
constexpr std::uint32_t whole_screen = 1, all_data = 2, current_look = 4, normal = 8;
constexpr std::uint32_t data = 0x2000, label = 0x10000;  // only this part
constexpr std::uint32_t with_group = 0x20;               // with its list, the bar on its line
constexpr std::uint32_t without_bar = 0x4000, group_pass = 0x400000, hot_look = 2;
constexpr std::uint32_t display_only = 0x40, editable = 0x80;
constexpr std::uint32_t only_by_jump = 0x400, by_steps = 0x800;         // how the cursor reaches it
constexpr std::uint32_t highlight = 0x100000, no_highlight = 0x200000;  // only together with a paint
constexpr std::uint32_t hide = 0x200, show = 0x1000000;
constexpr std::uint32_t known = 0x1016ECF;
}
void prompt(std::uint32_t operation, int prompt);
void show_prompt(int prompt);
void hide_prompt(int prompt);
int vanish(int prompt, int state);             // 1 hides, 0 and -1 show; lasts when the screen is loaded anew
void PutPatch(int prompt, const char* label);  // another caption, or words for a `text`; paints it
void put_tip(int prompt, int line, const char* text);  // for the next right click on that line
void VanishPrompt(int prompt);                         // paints what lies under it

// Painting. Most modules only change the screen's record and call redisplay, which shows what has changed;
// scrndspl paints everything. The others are for those that draw on a screen themselves (painter.h has
// modes).
void redisplay();
void scrndspl(int mode);  // 3, or 7 to fill empty prompts from their defaults
// The current one, at curline. 0: it has no data to show; 2: it is enlarged; else 1, also while it's hidden.
int display_prompt(int mode);
// A box alone, as its looks say (box_look.h), with a plain text or "". Prompt and line: whose it is, or 0.
void DisplayPrompt(std::uint32_t mode, const prompt_descriptor*, const colour_block*, const char* text,
                   int prompt, int line);
void hilite(int prompt, int line);  // marks a line of a list
void lolite(int prompt, int line);
// The task's one bar, across all columns of a list: at bar_prompt (the first column) and bar_line, or with
// paint::bar_at_cursor there. It goes with the cursor as soon as a prompt is entered.
void hi_lo_bar(int on, int mode);
void get_display_xywd(std::uint32_t look1, std::uint32_t look2, const prompt_descriptor*, int lines, int line,
                      line_box*);  // where a line of a prompt lies
void paint_lbx_button(int pressed, int prompt, int line);
int unhot_bitmap();
void prompt_color_attr(const char* text, PWS*);  // takes the tint that a text asks for: ",c=red,t=40"
void blankscreen();                              // with the next paint
void stop_painting();                            // until start_painting nothing changes on the screen
void start_painting();
void paint_invalid();           // does nothing: a window never loses its picture
int force_paint_invalid();      // paints all, with new prompts after flag::prompts_stale. 0: it has
void resize_repaint(int mode);  // the window has another size

// Moving the cursor. A function that wants it elsewhere sets curprompt and curline and raises flag::jump.
void to_last_prompt();     // back to where the user typed before
void swap_page(int page);  // from 1; the cursor goes to where it was on that page
void menu();               // to the menu entry whose letter was typed

// Lists. All columns show the same lines, from the top line on.
int get_topline(int prompt);
void put_topline(int prompt, int line);  // shows with the next redisplay
int stayfield();                         // bound to moves: the cursor stays inside the data
// Lines of the list that the current prompt belongs to, in all its columns.
void CreateCoupledLine(PWS*, int line);  // an empty one before it
void DeleteCoupledLine(PWS*, int line);
void DupCoupledLine(PWS*, int line);
void CreateCoupledZEX(int line);
void DupCoupledZEX(int line);

// Scroll bars. Positions go from 0 to the range; that of a list follows its lines by itself. -1 keeps what
// there is.
void set_scrollbar_range(int prompt, std::int32_t range);
void set_thumb_position(int prompt, std::int32_t position, std::int32_t range = -1);
std::int32_t get_thumb_position(int prompt);
std::int32_t get_thumb_range(int prompt);
void vert_scrollbar_block();  // bound to a list's bar: moves the list as the bar asks

// Buttons beside those of the definition (button_entry.h). Gives the handle of a new one, 0 when forty stand
// already; of a changed one its value.
int button(button_request*);
void kill_button(int handle);

// Events. event_list.h tells which come when, what a bound function sees and what it can do. A function may
// bring about further ones; where there is a result and no other is told, 0 says that the screen is closing.
//
//   task->reqevent = field_event::enter;
//   task->raise(flag::changed);
//   pmt_exec(m->item, line, 0);       as if the user had typed what that line holds; the cursor comes back
int pmt_exec(int prompt, int line, std::uint32_t flags);  // if it has one of these prompt_flags; 1: a button
int scr_exec(int event);                                  // the screen's functions for an event
int did_it_change();    // counts the text as changed and runs the screen's functions for the running event
int sreentryfnc(PWS*);  // those that are bound to "return", as when a screen opened from here has ended
bool binds_key(const event_lists&, unsigned code);  // a function runs for it, as for F1 or the list's button
int stop_funcs();       // no further function for the running event; 1
int idlefunc();         // for the key source, before it waits. Not 0: an idle function has more to do
int keypress_when();    // for the field editor, after a key. 0: nobody wants to know

// The "Task:" prompt: runs the screen, report or function whose name the user types. Zeros give its usual
// place (else in pixels at 100 percent) and type (pass_type of dispatch.h). 0: the screen is to end.
int jmpscreen(int y, int x, int width, int type);

// The mouse (mouse.h). What lies under it: a prompt, or a button from 1000 on; its line in the high half.
std::uint32_t is_hot_spot(std::uint16_t* part);
int standard_mouse(std::int16_t* hot, std::int16_t* line);  // does what its last event means

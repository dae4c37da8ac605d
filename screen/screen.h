// The screen framework: tasks that each run one screen, its prompts, their events, and all painting.
#pragma once
#include "colours.h"
#include "inp_vals.h"
#include "mem_block.h"
#include "pws.h"

struct prompt_entry;
struct line_box;
struct button_request;

// Drawing tools of the calling task
pen* want_pen(colour, int width);
brush* want_brush(colour);
int want_font(device_context*, colour, int font, std::uint32_t style, int size,
              int metric_key);  // its height
void zap_current_pen();
int save_current_pen(int restore);
int add_font(const char* face);
void save_font();
int restore_font();
font* set_outtrm_font();
void get_font_info(char* face, std::uint32_t* style, std::uint16_t* size, colour* text);
void release_prompt_tools();

// Colours
colour trans_color(const char* text);
colour rgb_adjust(colour, int percent);
std::string color_name(colour);
void color_scheme(int);
void load_current_colors();
void load_screen_features(record_buffer*, int field);
void put_color(int element, record_buffer*);
int getcolor();
int set_system_colors(const char* scheme, int mode);

// Lines and boxes
void draw_line(int thickness, int x1, int y1, int x2, int y2);
void v_3d_line(int kind, int x1, int y1, int x2, int y2);
void h_3d_line(int kind, int x1, int y1, int x2, int y2);
void draw_line_transparent(int width, int x1, int y1, int x2, int y2, int opacity, colour);
void draw_rect_transparent(int x, int y, int width, int depth, int opacity, colour);
void zap_bitmap();

// Pictures
picture_entry* bitmap_wd(const char* name, int kind, int type, std::uint16_t* width, std::uint16_t* depth);
int paint_bitmap(const char* name, int x, int y, int width, int depth, int options);
int paint_frame_bitmap(const char* name, int x, int y, int width, int depth);
int paint_background_bitmap(const char* name, int x, int y, int width, int depth);
void display_bitmap(int prompt, int mode);
void display_wallpaper(int prompt, int flags);
void setup_bitmaps(record_buffer* definition);
void pokebitmaparrays(record_buffer* definition);
void scale_bitmap(picture_entry*, int width, int depth);

// Opening screens
void screen(int mode, int all_databases, std::uint32_t number, const char* name);
void launch(const char* name, int report, int wait);
const char* get_screen_name(int which);
int popscreen();

// Prompts and their definition
int pmtlbl(const char* label);
int find_label(const char* label);
std::uint64_t action(int prompt);
void nullscreenarrays(record_buffer* definition);
void loadscrfuncs(record_buffer* definition);
void pokescreenarrays(record_buffer* definition);
void peekscreenarrays(prompt_descriptor* patch, prompt_descriptor* mask);
char* null_pageline();
void load_defaults(int prompt);
int ck_required();
int vanish(int prompt, int state);
char* get_keyin(int prompt);

// Painting
void prompt(std::uint32_t operation, int prompt);
int display_prompt(int mode);
void DisplayPrompt(std::uint32_t mode, const prompt_descriptor*, const colour_block*, const char* text,
                   int prompt, int line);
void redisplay();
void scrndspl(int mode);
void resize_repaint(int mode);
void hi_lo_bar(int on, int mode);
void lolite(int prompt, int line);
void get_display_xywd(std::uint32_t look1, std::uint32_t look2, const prompt_descriptor*, int lines, int line,
                      line_box*);
void paint_lbx_button(int pressed, int prompt, int line);
int unhot_bitmap();

// Lists, scroll bars and buttons
int stayfield();
int get_topline(int prompt);
void put_topline(int prompt, int line);
void CreateCoupledLine(PWS*, int line);
void DeleteCoupledLine(PWS*, int line);
void DupCoupledLine(PWS*, int line);
void set_scrollbar_range(int prompt, std::int32_t range);
void set_thumb_position(int prompt, std::int32_t position, std::int32_t range = -1);
std::int32_t get_thumb_position(int prompt);
std::int32_t get_thumb_range(int prompt);
int button(button_request*);
void kill_button(int handle);

// Events
int pmt_exec(int prompt, int line, std::uint32_t flags);
int scr_exec(int event);
int stop_funcs();
int keypress_when();
int did_it_change();
int jmpscreen(int y, int x, int width, int type);
std::uint32_t is_hot_spot(std::uint16_t* part);
int standard_mouse(std::int16_t* hot, std::int16_t* line);

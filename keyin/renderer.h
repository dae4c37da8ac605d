// The state of one line while it is drawn: shared by the files of the renderer.
#pragma once
#include "alerts/alerts.h"
#include "global_record.h"
#include "markup.h"
#include "platform/drawing.h"
#include "pws.h"
#include "screen/screen.h"

// A longer text is drawn up to here, as the editor shows it.
constexpr int longest_line = 2048;

constexpr int largest_letters = 400;

// What the letters of a context count as, where no prompt tells a size.
constexpr int usual_size = 16;

namespace style_bit {
constexpr std::uint32_t bold = 1, underline = 2, italic = 4, right = 0x10, centred = 0x20, raised = 0x40,
                        sunken = 0x80, deep = 0x100, deeper = 0x200, own_ink = 0x400, height = 0x10000;
}

struct letters {
  int face = 0, size = 0;
  std::uint32_t style = 0;
  colour ink = 0;
  bool opaque = false;
  char face_name[32] = {};  // outside of prompts, where faces get no number
};

struct line_rule {  // a line that waits to be drawn
  int length = 0, thickness = 0, transparency = 0;
};

struct frame_box {
  int width = 0, depth = 0, across = 0, down = 0;  // thickness of the edges that run across and down
  bool wanted = false, around_text = false;
};

struct named_picture {
  char name[260] = {}, suffix[20] = {};
  int width = 0, depth = 0;
  bool in_pixels = false, fill_width = false, fill_depth = false;
};

// How far letters are narrowed or widened to make a text fit, and what is spread over it then.
struct fitting {
  int width = 100;  // percent
  double height = 1;
  int extra = 0, blank_extra = 0, blanks = 0;
  bool on() const { return width != 100 || height != 1 || extra || blank_extra; }
};

enum class link_kind { none, fresh, visited };

struct line_state {
  PWS* task;
  inp_vals* field;
  device_context* dc;
  const line_box* box;
  line_marks* marks;
  const char *text, *end;
  const marked_look* look = nullptr;  // not a prompt's line: the task has no say in how it looks
  marked_extent* found = nullptr;
  font* usual_letters = nullptr;  // with a look: those that the context had
  int scale_x = 100, scale_y = 100;
  bool one_colour;  // the prompt's own for all characters
  bool on_paper, measuring;
  bool plain = false;    // no markup in it
  bool in_report = false;  // double brackets are text that somebody has typed
  bool nested = false;   // measured on behalf of another command: no fits, no boxes around texts
  bool one_row = false;  // measured only as far as it's aligned as one

  letters own, now;       // the prompt's, and those of the next characters
  int height = 0;         // of the letters
  int slope = 0;          // tenths of a degree
  bool low_rows = false;  // of a barcode that has many
  fitting fit;

  int left;          // what x counts from
  int x = 0;         // where the next characters begin
  int own_drop = 0;  // lower than the middle of the line, as the prompt says
  int drop = 0;      // and as the text says
  int top = 0;       // of the line, when a command gave it
  bool has_top = false, y_holds = false;
  int text_x = 0;          // where the prompt begins its texts
  int limit = 0;           // pixels that the next characters may take; 0 any, below 0 none are left
  int furthest = 0;        // that anything has reached
  bool row_begins = true;  // what comes next is centred or set right, where the prompt says so
  bool cut_front = false;
  int nearest = 1 << 30;           // from the pointer to a character's beginning
  int characters = 0, blanks = 0;  // drawn or measured so far

  line_rule rule_across, rule_down, last_rule;
  frame_box frame, last_frame;
  named_picture picture;

  int braces = 0;  // open ones
  colour ink_outside = 0;
  std::uint32_t style_inside = 0;  // what the braces have added
  link_kind next_link = link_kind::none;
  int links = 0;                     // met so far
  int link_x = 0;                    // where the last one began,
  const char* link_brace = nullptr;  // and in the text
  bool hot = false, was_hot = false, in_link = false;

  bool has(task_flag f) const { return !look && task->has(f); }
};

// The language (markup_groups.cpp, markup.cpp)
enum class group { end, block, brace, closing, tab, hidden, cut, backslash };
struct found_group {
  group kind;
  const char* at;
};
found_group next_group(const line_state&, const char* from);
const char* find_pair(const char* at, const char* end, const char* pair);
bool opens_block(const char* at, const char* end);
const char* end_of_commands(const char* block, const char* end);  // its first closing brace
const char* end_of_run(const line_state&, const char* from);      // the next "{{", or the end
int number_of(const char* value);
int decimal_of(const char* value, int places);         // 1.5 with 2 places is 150
const char* read_blocks(line_state&, const char* at);  // at "{{"; gives where the text goes on

// Drawing (renderer.cpp, shapes.cpp, segment.cpp, fitting.cpp)
int across(const line_state&, const char* value);  // a length in a text, as pixels or dots
int down(const line_state&, const char* value);
void choose_letters(line_state&);
struct text_extent {
  int width = 0, depth = 0, characters = 0, blanks = 0;
};
text_extent extent_between(const line_state&, const char* from, const char* to);
inline int width_between(const line_state& l, const char* from, const char* to) {
  return extent_between(l, from, to).width;
}
int end_of_column(const line_state&, const char* value);
int top_of_letters(const line_state&);
bool shapes_wait(const line_state&);
void draw_shapes(line_state&, const char* next);
void draw_stretch(line_state&, const char* from);
int draw_segment(line_state&, const char* text, int length, int x, int y);
void fit_text(line_state&, char how, int width, int height, const char* from);
font* fitted_face(const line_state&, const font* usual);
void calibrate_aspect(line_state&);

// One prompt while it's painted: shared by the files that paint prompts, lists and screens.
#pragma once
#include "box_look.h"
#include "painter.h"
#include "platform/drawing.h"
#include "pws.h"

colour mixed(colour, colour, int percent_of_first);

struct painted_prompt {
  painted_prompt(PWS*, int prompt, int mode);

  PWS* task;
  int number, mode;  // paint
  prompt_entry& entry;
  const char* name;  // by which modules find it

  bool is_list() const { return entry.lines_shown > 1; }
  bool in_current_look() const { return mode & paint::any_current; }
  bool display_only() const;
  bool is_report() const { return entry.flags2 & prompt_flag2::report; }
  bool is_big() const { return task->big_prompt == number; }
  const char* text(int usual, int big) const;  // from the definition, in the form that it has now
  bool on_wallpaper() const { return (entry.flags & prompt_flag::wallpaper) == prompt_flag::wallpaper; }
  bool named(char mark) const { return *name && *name != '\xFF' && (name[0] == mark || name[1] == mark); }
};

bool appears(const painted_prompt&);  // on the page shown, and not hidden
void fill_default(const painted_prompt&);
void paint_label(const painted_prompt&);
bool paint_data(const painted_prompt&);   // false: it has none
void paint_field(const painted_prompt&);  // of one line

// Lists (lists.cpp). All columns of a list show the same lines.
int top_line_of(const PWS*, const prompt_entry&);
void scroll_to_line(const painted_prompt&, int line);  // as far as needed; sets window_start
void paint_column(const painted_prompt&);
void put_out_line(const painted_prompt&, int line);     // and the bar goes, if it stands there
void follow_cursor(const painted_prompt&);              // into, within and out of lists

// Boxes (boxes.cpp, box_edges.cpp)
bool is_unseen(std::uint64_t look);
int edge_width(std::uint64_t look, int side);  // of all lines on that side

// The large form (big_prompts.cpp)
bool enlarge(const painted_prompt&);  // true: it has it now, or had it
void forget_big_prompt(PWS*);         // it gets its own size back; the caller paints

// Other prompts are painted around it.
struct beside_big_prompt {
  explicit beside_big_prompt(const painted_prompt&);
  clip_scope clip;
};

// What a line shows, as the field editor wants it.
struct shown_line {
  shown_line(const painted_prompt&, const colour_block&);
  void put(int line, int row);
  void put_text(const char*, int row);

  const painted_prompt& of;
  inp_vals field;
  char picture[600], text[2050];
};

colour_block data_colours(const painted_prompt&, int mode);  // with the cursor if the mode says so

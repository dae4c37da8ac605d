// Compiles the texts that define screens (library/screens/README.md tells how to write one).
//
//   std::vector<std::string> errors;
//   std::vector<screen_text> all = read_screen_texts("library/screens", errors);
//   for (screen_text& s : all) lay_out(s, errors);
//   put_screen(record, all[0]);                         the record that the screen framework reads
//
// Errors name file, line and cause: "nv.screen:12: there is no function nv.fil". The modules whose functions
// and labels a screen names must be registered (exports.h).
#pragma once
#include "mem_block.h"

struct screen_size {
  int width = 1024, depth = 700;  // of the window for which screens are laid out; others are scaled
};

constexpr int usual_letters = 16;  // their size
constexpr int image_gap = 6;       // around the picture on a button
constexpr int text_bold = 1, text_right = 0x10, text_centred = 0x20;

struct text_box {
  int x = 0, y = 0, width = 0, depth = 0;
  int frame_top = 0, frame_bottom = 0, frame_left = 0, frame_right = 0;
  std::uint64_t look = 0;
  int text_x = 0, text_style = 0;  // text_centred, text_right
  int right() const { return x + width; }
  int bottom() const { return y + depth; }
};

// A function bound to events.
struct bound_function {
  int module = 0, function = 0, argument = 0;
  std::string text;
  std::uint32_t mask = 0;
};

enum class prompt_kind { field, check_box, heading, text, picture, button, bar };

struct screen_prompt {
  int line = 0;  // of the text
  prompt_kind kind = prompt_kind::field;
  std::string caption, label, picture;
  std::uint64_t flags = 0;
  int characters = 0;                   // of a free text
  int lines = 1, limit = 0;             // shown; the most that can be entered
  int row = 0, column = 0;              // place in its grid, from 1; 0: the next free one
  int span = 1;                         // columns of the grid; 0: all that follow
  int behind = 0;                       // n-th value kept for the label before
  int size = usual_letters, style = 0;  // of what it holds; of its caption when it holds nothing
  bool grows = false;                   // wider while its text doesn't fit
  bool has_twin = false;                // an amount that may be in a foreign currency
  std::string image;
  int image_width = 0, image_depth = 0;
  std::string tip, help, default_text, allowed, ends, page;
  std::string keys, fill, face;
  std::string next;     // label of the field that follows it,
  int next_prompt = 0;  // and its number
  std::vector<bound_function> functions;
  int group = 0;  // number of the first column of its list
  text_box box, data, grown;
};

enum class block_kind { fields, lines, buttons, entries };

struct screen_block {
  block_kind kind;
  int line = 0;
  int columns = 1;              // of a grid of fields
  int lines = 0, limit = 0;     // of a list
  int from = 0;                 // number of its first prompt; 0: the next
  bool bare = false;            // a list without headings and rules
  bool beside = false;          // right of the block before it
  std::string under;            // label of the column under which it stands
  bool even = false;            // its fields are as wide as their columns
  bool at_right = false;        // ends at the window's right margin
  int page = 0, last_page = 0;  // 0: on all
  screen_prompt bar;            // of a list: its label, and the functions that move the lines instead of it
  std::vector<screen_prompt> prompts;
};

struct screen_text {
  std::string file, name;
  int number = 0, line = 0;
  bool popup = false, menu = false;
  bool standard = false;  // works on tables that seed companies lay out otherwise
  std::string start;  // label of the first prompt
  int start_line = 0;
  struct module_line {
    std::string name;
    int line;
  };
  std::vector<module_line> modules;
  std::string customized;  // modules of which it needs a firm's own build, parted by commas
  std::vector<bound_function> functions;
  std::vector<std::string> pages;  // their names
  std::vector<screen_block> blocks;

  // Made by lay_out
  std::vector<screen_prompt> prompts;  // prompt 1 first
  int first_prompt = 0;
  bool functions_leave = false;  // it ends only when one of them says so
};

// The five lists that stand for the functions in a definition.
struct event_texts {
  std::string modules, functions, arguments, argument_texts, masks;
};
event_texts texts_of(const std::vector<bound_function>&, char separator);

std::vector<screen_text> read_screen_texts(const char* folder, std::vector<std::string>& errors);
screen_text read_screen_text(const std::string& file, const std::string& text,
                             const std::vector<screen_text>& others, std::vector<std::string>& errors);
void lay_out(screen_text&, std::vector<std::string>& errors, screen_size = {});
void put_screen(record_buffer*, const screen_text&);

// How much room a prompt takes. Lengths are pixels of a window of the size for which screens are laid out.
#pragma once
#include "box_look.h"
#include "platform/drawing.h"
#include "screen_text.h"

namespace screen_sizes {

constexpr int margin = 12, block_gap = 12, caption_gap = 10, column_gap = 18;
constexpr int row_depth = 26, field_depth = 24, heading_depth = 24, line_depth = 21, button_depth = 28;
constexpr const char *heading_colour = "{{c=Blue}}", *mark_colour = "{{color,c=Blue,t=255}}";
constexpr const char* twin_label = "$$";  // forex.h
constexpr int button_gap = 8, check_size = 22, above_heading = 8;
// Around a field is room for the ring that it has when the cursor is in it; its text keeps away from both.
constexpr int frame = 2, padding = 4, list_button_frame = 20, bar_width = 16;

using box_look::edge, box_look::plain, box_look::raised, box_look::shaded;
constexpr std::uint64_t cell_look = edge(plain, side::left) | edge(plain, side::bottom),
                        heading_look = shaded | cell_look | edge(plain, side::top),
                        thumb_look = raised | shaded | box_look::twofold | box_look::no_outline;

const font_metrics& letters(int size = usual_letters, int style = 0);
int width_of(const std::string& text, const font_metrics& in = letters());

int own_width(const screen_prompt&);  // of its caption
int button_width(const screen_prompt&);
int data_width(const screen_prompt&);
int needed_width(const screen_prompt&);
int depth_of_line(const screen_prompt&);
int needed_depth(const screen_prompt&);
int rows_of(const screen_prompt&);
bool stands_with_fields(const screen_prompt&);
bool has_place(const screen_prompt&);

void put_button(screen_prompt&, int x, int y, int width);
void put_bar(screen_prompt&, int x, int y, int length, std::uint64_t direction);  // of bar_flag
void put_data(screen_prompt&, int x, int y, int width, int depth, std::uint64_t look);

}

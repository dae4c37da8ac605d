// One cell of a pick list, marked up or plain, in the letters that the context has; `format` is a
// pick_format.
#pragma once
#include "pick_list.h"
#include "platform/drawing.h"

inline bool is_figure(std::uint32_t format) { return format & (pick_format::right | pick_format::on_point); }

std::string cell_text(const std::string& cell);  // as it is read
int cell_width(device_context*, const std::string& cell, std::uint32_t format);
// A text that is too long ends in dots.
void paint_cell(device_context*, box, const std::string& cell, std::uint32_t format, colour ink);

// What rows are ordered by: numbers by their value, dates (month, day, year) from the year on.
std::pair<double, std::string> order_of(const std::string& cell, std::uint32_t format);

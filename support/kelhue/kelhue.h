// The 256 colours that texts and pictures name by a number. They stand for the palette that displays of old
// had: first the named colours, then an even choice of all others.
#pragma once
#include "colours.h"

// What a colour value shows: red, green and blue alone, of a numbered colour those that the table has.
colour plain_colour(colour);

void palette_reset();                                       // the standard table
int palette_slot(int index, int red, int green, int blue);  // changes one; numbers above 255 are ignored
// A picture brings its own colours, 0x00RRGGBB. Gives a mark that is neither 0 nor `other`, the mark of the
// picture shown beside it.
std::uint8_t palette_from_colors(const std::uint32_t* colours, int count, std::uint8_t other);

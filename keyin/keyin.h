// The field editor, keys and the measuring of texts.
#pragma once
#include <cstdint>

// Width in pixels of a text with markup; style 0x10000 gives the height. `mode`: 1 screen, 2 printer, 0 where
// the task's output goes. An empty face takes the font number, size 0 the current size.
int measure_text(int mode, const char* text, const char* face, int font, int size, std::uint32_t style);

// Fonts as the painter sees them: whole-pixel widths, and an image of each character made when it is first
// painted. Shared by all threads, and kept.
#pragma once
#include "context.h"

struct glyph {
  int left, top;  // from the pen's place on the base line; top counts upwards
  int width, depth;
  unsigned char cover[];  // 0 to 255, row after row
};

struct font {
  int family;  // place in the table of faces
  int height, width, escapement;
  bool bold, italic, underline, fixed_pitch;
  int percent_wide;
  font* next = nullptr;

  font_metrics metrics;
  double em, stretch;  // em in pixels; stretch is the width in parts of the natural one
  int underline_top, underline_depth;
  std::atomic<const glyph*> glyphs[256];
};

const glyph& glyph_of(const font&, unsigned char c);
const char* family_name(const font&);
unsigned glyph_number(const font&, unsigned char c);  // in the font's file
const font& standard_font();
int bars_of(const font&);  // the barcode face it is (bars.h), 0: letters

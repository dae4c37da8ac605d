// What the field input keeps for each task.
#pragma once
#include "task_blocks.h"

// The font that draws a kind of barcode, and its size as text. An empty size: the company prints none of that
// kind.
struct barcode_font {
  char size[4];
  char face[30];
};

enum barcode_kind {
  UPC_A,
  UPC_E,
  EAN_8,
  EAN_13,
  CODE_39,
  TWO_OF_FIVE,
  POSTNET,
  CODE_128,
  PDF417,
  BARCODE_COUNT
};

struct keyin_block {
  barcode_font barcode_fonts[BARCODE_COUNT];
  bool tabs_as_tildes;  // tabs in a text show as '~'
};

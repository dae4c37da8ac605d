// Faces whose characters are the bars of a barcode. They are drawn here, so that each bar is a whole number
// of dots on every device.
#pragma once
#include "platform/drawing.h"

struct font;

// The face's number among ours, 0: not one of ours.
int bar_face(const char* upper_case_name);
const char* name_of_bar_face(int face);
void measure_bars(int face, font&);
void paint_bars(device_context*, int face, const font&, int x, int y, const char* text, int length);

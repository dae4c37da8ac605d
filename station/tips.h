// The tip that appears when the mouse has rested on something for a moment. There is one mouse, and one tip.
// From any thread.
#pragma once
#include <string>

struct window;

void offer_tip(window*, int x, int y, int zoom, std::string text);  // lines end with '\n'
void withdraw_tip();

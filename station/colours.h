// The screen COLORS, and the colour scheme of the workstation.
#pragma once

void use_station_colours();  // for the calling task and all that open from now on

// Functions of the screen
int colours_start();
int colours_choose();
int colours_change();
int colours_use();
int colours_quit();

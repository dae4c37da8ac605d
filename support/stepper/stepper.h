// Going through a program line by line.
#pragma once
#include "scriptcomp/scriptcomp.h"

// Starts the program file that request_text names, and asks before each line. Of a ".S$G" file, which is one
// only while it's being written, the finished ".R$G" is taken.
void debug_program();

zex_watch ask_next_step(int line, const char* text);  // Enter steps, C continues, Q ends the program

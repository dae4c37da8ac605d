// Plug-ins: libraries that a program takes in while it runs.
#pragma once

void* open_plugin(const char* path);                // null when there's no such file, or it can't be taken in
void* find_symbol(void* plugin, const char* name);  // null: of the program and its own libraries

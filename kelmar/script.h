// Plays a session as a person would: keys, mouse, and looks at the screen (tests/scripts/README.md).
#pragma once

// Runs beside the main loop and ends the program. 0: all went as expected.
bool start_script(const char* file);  // false, after a message: it can't be read
int script_result();

// The functions of the screens PRINTTOFILE, PRINTTOEXCEL and PRINTTOWORD. The report reads their prompts by
// number: 3 the file, 4 whether to open it, 5 whether it is csv, 8 "Q" when the user has cancelled.
#pragma once

void load_disk_report();    // when the screen starts: the name that the report proposes
void check_dup_filename();  // completes the name, and tells whether there is such a file
void print_file_continue();
void print_file_quit();
void process_altkeys();  // Alt+P goes on, Alt+C cancels; without a key it names these letters

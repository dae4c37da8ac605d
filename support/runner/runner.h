// Print and report programs: found by name, started with their launch screen, run entry by entry.
//
//   text_copy_max(task->filed_number[0], number, 99);     the first and the last document of a form
//   text_copy_max(task->filed_number[1], number, 99);
//   text_copy_max(task->request_text, "prt115", 99);
//   task->popup_word = 1;                                 don't wait
//   if (start_program()) ...                              task->child_pws shows "PRT115": type F3, then F9
//
// A program is a text in ZEX (library/reports/README.md) or is built in. Names don't care for letter case.
// They are looked for among the built-in ones, as a file, in the open databases with the system library last,
// and as NAME.R$G beside the company's file.
#pragma once

struct report_area;

// Starts the program named in request_text. Its launch screen opens as a child task; with popup_word 0 the
// call returns when that has closed. A program without one (a till receipt) runs through in the calling task.
// 0, after a message: there is no such program, or it doesn't compile. No child task has started then.
// Behind the name: 0xFE and "-L" prints to the screen at once; "/D" steps through the program.
int start_program();

// What a launch screen binds: `runner.basic(2)` runs that entry of the screen's program, and gives its
// result. The name of the program that runs here prints it once more to the destination that is set up; any
// other name starts that program.
int basic();
namespace program_entry_number {
constexpr int screen_starts = 0, preset = 1, print = 2, screen_ends = 9999;
}

// The keys of a launch screen print to the screen (F2), the printer (F3) or a text file (F7), unless a caller
// has set up a destination of his own. Its buttons say it: `runner.print(S)`, D or F.
int print_to_named();

// Built-in programs. `print` is called with the destination set up, and the report is ended for it. Sections
// are what the print state names as heading, footer and end: first_section + a number of the program's own.
using program_entry = int (*)(int entry);
using program_section = void (*)(int section);
constexpr int first_section = 1000;
void runner_register(const char* name, program_entry entry, program_section section = nullptr);

// For report output. The calling task's report area with its print state; it is made when there is none, and
// goes with the task.
report_area* make_report_area();
void run_section();  // the one of the running program that the area's arg_next names

// For programs: sets up a destination, unless the report that is about to begin has one. False: cancelled.
bool need_destination(const char* destination);

void end_task_program();  // when a task's screen has ended, however it did

// Puts a text, with markup, into a prompt of the screen and shows it.
void show_progress(int prompt, const char* text);

// The ground floor: memory blocks, waits, calls by name and number, 64-bit number texts, and small services
// of a screen. Call traces are in trace_frame.h, the registry of exports in exports.h.
#pragma once
#include "colours.h"
#include "exports.h"
#include "mem_block.h"
#include "trace_frame.h"

struct device_context;

// Memory blocks (mem_block.h). A new one is zeroed and belongs to the calling thread's task, if any; null
// when memory is short or 10,000 are in use. Growing keeps the contents and moves the data. Freeing what is
// free already does nothing; a record takes its stored copy along and gives its lock back.
mem_block* mem_alloc(std::int32_t bytes);
bool mem_grow(mem_block* b, std::int32_t add);  // false: the block is as it was
void mem_free(mem_block* b);
void mem_free_all(PWS* owner);
extern std::atomic<void (*)(record_buffer*)> release_record_lock;  // set by the record manager

// Waits. The first two serve the windows meanwhile when the calling thread is theirs.
void delay_ms(std::uint32_t ms);      // a pause that the user sees

// Calls of what modules export, on the calling thread and for its task.
int exec_prompt_entry(PWS* p);  // what the event dispatcher has chosen; gives the export's result
int call_export(const char* module, const char* name, const char* argument);  // 0: it was found and has run

// Whole numbers and their texts.
std::int64_t text_to_int64(const char* text);                   // up to the first character that is no digit
char* int64_to_text(std::int64_t v, char* out, int max);        // '*' when it doesn't fit

int next_database(int from);  // the first open one at or after `from`, 0 when there is none
bool network_up();  // whether the company's file can be reached

// The calling task's screen, under its drawing lock.
int beep(int kind);  // 9 is silent
namespace area_op {
constexpr int keep = 0, put_back = 1, put_back_popup = 13, release = 17, release_thumb = 45;
}
// Keeping gives the area; every other operation ends it and gives null.
saved_area* screen_area(int op, saved_area* area, int top, int left, int width, int depth);
void fill_background(int x, int y, int width, int depth);
void text_position(int column, int row);  // in character cells
void text_out(const char* text);          // there, and the position moves behind it

// Lets the user choose a file. `path` comes in as the proposal and stays as it is when he chooses none.
// `extension` without its dot, "" for any.
namespace file_choice {
constexpr int in_folder = 1, existing = 2;  // the first: `path` names the folder to begin in
constexpr int to_write = 6;                 // he is asked before one is replaced
}
bool choose_file(int mode, const char* extension, char* path, int max);

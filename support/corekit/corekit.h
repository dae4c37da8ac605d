// The ground floor: memory blocks, trace frames, calls by name and number, waits, 64-bit number texts.
#pragma once
#include "exports.h"
#include "mem_block.h"
#include "trace_frame.h"

// The record manager sets it: releases the lock of a buffer that is being freed.
extern std::atomic<void (*)(record_buffer*)> release_record_lock;

int beep(int kind);
bool mem_grow(mem_block* b, std::int32_t add);
void mem_free(mem_block* b);
void mem_free_all(PWS* owner);
mem_block* mem_alloc(std::int32_t bytes);
void delay_ms(std::uint32_t ms);
saved_area* screen_area(int op, saved_area* area, int top, int left, int width, int depth);
int exec_prompt_entry(PWS* p);
void text_position(int column, int row);
void fill_background(int x, int y, int width, int depth);
void draw_dib(void* dc, const mem_block* pixels, int x, int y, int width, int depth,
              std::uint32_t transparent);
void text_out(const char* text);
void sleep_ms(std::uint32_t ms);
bool choose_file(int mode, const char* extension, char* path, int max);
int call_export(const char* module, const char* name, const char* argument);
std::int64_t text_to_int64(const char* text);
char* int64_to_text(std::int64_t v, char* out, int max);
std::int64_t div_int64(std::int64_t* v, std::int64_t divisor);
void interp_hook();
void lookup_done(int, int);
int next_database(const char* path, int from, int mode);
void wait_pumping(std::uint32_t ms);
void note_screen_use(int ended, const void* what);
bool network_up();

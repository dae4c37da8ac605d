// Sequential text files, line by line.
#pragma once
#include "mem_block.h"

int file_exists(const char* name);
int seq_open(const char* name);
int seq_read(int handle, char* line, int max);
int seq_close(int handle);
int seq_rewind(int handle);
void ini_G_linefiles();
record_buffer* xref_find(int database, std::uint64_t address, const char* kind);
int seq_find(int handle, const char* pattern);

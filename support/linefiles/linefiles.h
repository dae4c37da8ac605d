// Text files, read line by line: journal imports, price tables, mix files, labels, report forms.
//
// Lines end with CR LF, LF or CR; the last one needs no end. They are read as UTF-8 when the file begins with
// its mark or they can't be anything else, others as they are. Names are found as other file names are. No
// function shows a message.
#pragma once
#include "mem_block.h"

int file_exists(const char* name);  // a file, not a folder

// Opens for reading, also what other programs have open: a handle from 0 up, good in the whole process, or
// -1. A task's files are closed when it ends.
int seq_open(const char* name);

// The next line's length, -1 at the end of the file; an empty line is 0. What passes `max` characters is
// skipped: it never comes back as a line of its own.
int seq_read(int handle, char* line, int max);

int seq_close(int handle);  // a handle that isn't open does nothing

// The cross-reference record of a kind for another record, "COMPOSE" of a variety for instance. Unlocked; the
// caller frees it. Null when there is none.
record_buffer* xref_find(int database, std::uint64_t address, const char* kind);

void ini_G_linefiles();

// Sign-on, rights and named options.
#pragma once
#include "mem_block.h"

// The value of an option such as "PDF FOLDER", without the blanks around it; "" when it isn't set. `defaults`
// is the company's System Defaults, null: those of the task's current database. With scope 0 the user's own
// value comes first, with -1 only the company's counts. `out_max` is the room less the final zero. Not 0: it
// is set.
int get_setting(const record_buffer* defaults, int scope, const char* keyword, char* out,
                std::size_t out_max = 99);

void database_closed(int slot);  // forgets what is kept of that database

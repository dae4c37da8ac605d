// What a database's data dictionary holds by name: screens, tables, programs.
#pragma once
#include "record.h"

// `type` is one of dd::type. Letter case and outer blanks don't count. Null, without a message, when there is
// none or the database isn't open.
record_ptr find_in_directory(int db, const char* name, int type);

// The same to be written again, locked, or a new one when there is none. Null, after a message: it can't be had.
record_ptr entry_to_write(int db, const char* name, int type);

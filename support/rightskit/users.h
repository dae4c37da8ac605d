// For the files of this library.
#pragma once
#include "record/record.h"

record_ptr find_user(const char* name, bool to_change = false);  // null: there is none

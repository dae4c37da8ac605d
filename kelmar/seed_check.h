// For `kelmar --check` of a seed company.
#pragma once
#include "record/check.h"

// A variety's stock is that of its lots; lots hold what the standing documents have moved, and packages and
// locations no more. Open documents stand in the lists of what they commit, and lists name nothing else.
// Numbers are unique, and no document is only a number.
int check_seed(int db, const tell_fault&);

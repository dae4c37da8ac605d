// Between the screen and the record.
#pragma once
#include "grko.h"

void complete_order(filing&);  // what the description's fields don't copy; changes nothing but the record

// The journal as a name's documents stand in it.
#pragma once
#include "common.h"

namespace get {

// The journal records of one kind (tj::kind) that name a partner, by date.
void for_each_journal(int kind, mlDMA name, const std::function<void(const record_ptr&)>&, int first_day = 0);

}

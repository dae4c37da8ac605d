#include "rightskit.h"

void database_closed(int) {}  // rights and options are read each time

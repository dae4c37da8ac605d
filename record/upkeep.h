// For tools that look into a database file itself (format.md). Modules need none of this: record.h.
#pragma once
#include "mem_block.h"
#include "platform/files.h"

// The master list
DMA mlpdma(int db, mlDMA);  // where the record's data lies, 0: it has none
mlDMA dmamlp(int db, DMA);  // whose data lies, or last lay, there

// False after a message; check.h looks at everything.
bool test_freechains(int db);
bool same_size(int db);  // is the file as long as its header says

disk_file get_hdl_number(int db);  // the open file; no_file when the database is closed

// For tools that work on a database file itself (format.md). Modules need none of this: rcwrt and rcdel do it
// all, and in one change. Here each call is a change of its own, unless all_or_nothing joins them, and
// `kelmar --check` names what is left half done. A failure shows its message and gives 0.
#pragma once
#include "record.h"

// Space. Bytes are read and written with kelin and kelout.
DMA dbalc(int db, bool fresh, int size);  // fresh: never space that was used before
DMA bktalc(int db);                       // a zeroed block for an index
void rcfre(int db, DMA data);             // of a record, which begins with its length
bool test_freechains(int db);             // check.h looks at everything
bool same_size(int db);                   // is the file as long as its header says

// The master list. It counts the records of each table; their keys are the caller's business.
mlDMA mlalc(int db, const record_buffer*);  // an address in its table, without data; locked with keep_locked
DMA mlput(int db, DMA data, mlDMA, int size);
bool mlChangeFile(int db, mlDMA, int table);
bool mlfre(int db, mlDMA);
DMA mlpdma(int db, mlDMA);  // where the record's data lies, 0: it has none
mlDMA dmamlp(int db, DMA);  // whose data lies, or last lay, there
inline mlDMA get_ml_chain(int db, int table) { return mlfirst(db, table); }

// Puts an element into an index, and brings all levels of the tree up to date. With any other mode than
// key_inserted it replaces the first element that isn't below it, or the last. (bldkey: index_tree.h)
constexpr int key_inserted = 2;
bool putkey(int db, int mode, const std::uint8_t* element, index_handle);

// Byte ranges of the open file: by their position, or, with a wait, at the complement of a key. Whoever holds
// one keeps all others out.
disk_file get_hdl_number(int db);  // no_file when the database is closed
bool lock(disk_file, std::uint64_t at, std::uint64_t length);
bool unlock(disk_file, std::uint64_t at, std::uint64_t length);
bool LockWait(disk_file, std::uint64_t key, std::uint64_t length);
bool UnlockWait(disk_file, std::uint64_t key, std::uint64_t length);

// They do nothing: each station keeps pages of its own, and needs no cache that all share.
void server_report_data();

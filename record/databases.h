// What the record manager's own files ask about open databases and locks.
#pragma once
#include "index_tree.h"
#include "locks.h"
#include "pws.h"
#include "record.h"
#include "store.h"
#include "upkeep.h"

struct record_block {
  record_buffer* reused;  // of the next read that finds flag::reuse_buffer raised
};

inline bool is_granted(int by_rcdlok) { return by_rcdlok && by_rcdlok != lock_is_held; }

int database_number(int db);        // 0: the task's current one
const char* database_path(int db);  // for messages; "" when closed
bool is_library(const char* path);  // which is only read
const char* network_text();         // ends a message about a failed read or write
bool reopen_database(int db, disk_file& file);

// The pages of an open database (changes.cpp)
void open_store(int db, disk_file, bool shared, bool writable);
void clear_doubt(int db);       // what the device may lack is given to it again, before the first change
bool close_store(int db);       // false: the device hasn't kept everything
bool is_far(int db);            // on a network drive, where reading, writing and locking are requests
void never_write(int db);       // the file is damaged
bool has_lost_changes(int db);  // its newest ones are damaged
void tell_dropped();            // which changes broke off, once there is somebody to hear it
std::uint64_t sum_of_header(const file_header&);
file_header header_of_new_database();
void store_grew(int db);      // its file, within a change
void note_high_water(view&);  // as a change finds it: it never goes down

// Index handles (tables.cpp)
constexpr int table_definition = 2;  // type of a record in the data dictionary
void load_directories(int db);
void drop_tables(int db);
void forget_indexes(int db);  // of table_indexes: an undone change may have made them
// A look that failed, or saw two states, may have found none where there are some: writes would then enter no
// keys.
void confirm_indexes(int db, bool look_was_good);

// Whether a change of this thread found no room: its file couldn't grow, or an index got no block. The second
// forgets it.
bool is_out_of_room();
bool take_out_of_room();
void note_out_of_room();
void ask_for_room();  // notes it, and reports a text that asks the user to make some
// That text stands for all that has failed for want of room. Who was asked before hears that there still is
// none. False: the texts are about something else.
bool tells_of_room(held_alerts&, bool was_asked);

std::uint64_t kelexpand(int db, std::uint64_t allocated, std::uint64_t needed);
void report_no_room(const char* path);  // of a new database, with errno: nobody works in it yet

// Reading a whole database, telling what is wrong with it, and mending it. Other stations may go on reading
// meanwhile; what they want to write waits.
#pragma once
#include <optional>

#include "mem_block.h"

using tell_fault = std::function<void(const char* fault)>;

// How many faults there are. `lost`: so many of them are records of users' tables that can't be read.
int check_database(int db, const tell_fault&, int* lost = nullptr);

// For whoever holds records against each other: nobody changes any meanwhile. False: some can't be read. `look`
// writes nothing, so that it works for a company that can only be read, such as a kept copy.
bool look_undisturbed(int db, const std::function<void()>& look);
std::uint32_t failed_looks(int db);  // since it was opened: what they were for seemed to be missing

// Where there is no window to tell it in: hears once that another station keeps this one waiting.
extern void (*tell_waiting)(const char* text);
constexpr char books_are_held[] = "Another station is holding the books.";

// Builds damaged indexes anew, links again what a broken chain has lost, and collects the free space when
// that isn't sound. No record is ever dropped. Gives the faults that remain, after telling all that it does.
int mend_database(int db, const tell_fault&, int* lost = nullptr);

// Those stay faults until somebody gives them up: they are deleted then, and the indexes are built anew. A
// drive that can't be read now may be read tomorrow. So the file is copied first, and stays as it is when it
// can't be. Gives how many there were; none: it can't be done.
std::optional<int> give_up_lost_records(const char* path, const tell_fault&);

// A database whose newest changes or header are damaged can't be opened. These work on its file: the first
// tells how many faults there are, 0 when that isn't what is wrong. The second first keeps a copy of the
// file, then saves every change whose checksum holds, names what isn't saved, builds the header anew, and
// opens the database, which may need mend_database. 0: it can't be mended.
int check_journal(const char* path, const tell_fault&);
int mend_journal(const char* path, const tell_fault&);
bool keep_copy(const char* path, const tell_fault&);  // beside it; false after telling why not

// For mending: what lies where, and what is wrong.
constexpr int first_table_of_users = 2;  // behind the definitions
struct survey {
  struct area {
    DMA from, to;
    enum kind { element, record, single_record, index, journal, free_space } what;
  };
  struct table {
    std::string name;      // "table 12 (NV)"
    mlDMA definition = 0;  // of the data dictionary's own indexes 0
    bool broken = false;   // its chain
    std::vector<mlDMA> records, lost = {};  // the latter can't be read
    struct bad_index {
      int number;
      bool at_root;  // what stands there may be somebody else's
    };
    std::vector<bad_index> bad_indexes;
  };
  std::vector<std::string> faults;
  std::vector<table> tables;  // by number
  std::vector<area> areas;    // everything that has its place in the file, in order
  bool unreadable = false;    // records or index blocks
  bool free_space_broken = false;
};
struct view;
survey survey_database(view&);  // good for as long as nobody else can write

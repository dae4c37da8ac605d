// For the libraries that keep something in a company: its tables and one-of-a-kind records. They also serve
// programs that aren't a station, and so haven't got all tables at hand.
#pragma once
#include "global_record.h"
#include "record/record.h"

int database_or_current(int database);
int company_table(int database, table_slot, const char* name);  // its number

// An index of such a table, for a scope. `handle` is null when there is none.
struct company_index {
  company_index(int database, table_slot, const char* table, int number);
  index_handle handle = nullptr;

 private:
  record_ptr own;
};

// One-of-a-kind record n with its lock; made when it isn't there, also in a database that isn't the task's.
record_ptr lock_company_record(int database, int n);

bool lists_user(int database, mlDMA name);  // whoever is signed on stands among its search names

// "", "seed" or "floral": whose screens it has in place of the standard's.
std::string company_family(int database);
bool floral_mode();  // the floral family is installed: its bit lies beside that of seed_mode()

// Companies of seed firms have tables of the same names as others, laid out differently. What a company is,
// it is for good: both kinds are never open in one station.
bool is_seed_company(int database);
bool is_of_other_family(int database);  // than the company of this station

std::string company_folder(int database);  // where its file lies, with the last slash

// A file beside it, such as a price list, by the name that a user has typed. "": that leads elsewhere.
std::string file_beside_company(int database, const std::string& name);

// Where a picture or paper lies that a document or a screen names: where its whole path says, or else, since
// companies are moved with their files, in the first of these folders that has it. "": nowhere.
std::string find_named_file(const std::string& name, const std::vector<std::string>& folders);

// As a user names another company: whatever the name, its file is of the same kind as the company's own, and
// lies beside it unless told.
std::string company_file(int own_database, std::string name);

// For checks of a whole company. A table that it hasn't used yet stays away.
bool has_table(int db, const char* table);
void for_each_record(int db, const char* table, const std::function<void(const record_buffer*)>& each);

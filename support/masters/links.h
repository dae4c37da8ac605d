// What the files of this library share: records by their numbers.
#pragma once
#include "masters.h"
#include "record/record.h"

int table_number(int db, table_slot);
inline index_handle table_index(int db, table_slot slot, int n) {
  return get_global_record()->tables[slot][db].index[n];
}

std::span<const master_kind> standard_master_kinds();
std::span<const master_kind> seed_master_kinds();
std::span<const master_kind> floral_master_kinds();

// Every master record has its number in its first text and its first index.
constexpr int number_field = 1;
constexpr int item_link = 2;  // value in which serial numbers and lots name their item
std::vector<mlDMA> records_numbered(int db, table_slot, const std::string& number);

inline mlDMA address_on_file(const record_buffer* r) {  // 0: it is new
  return r->header->stored_position ? head_of(r)->address : 0;
}

// A name's flags say what it is, as its links do; lists go by them without reading the record.
void mark_kinds_of_name(record_buffer* name);

inline card_result refusal(std::string why, const char* label = "", int line = 1) {
  return {0, std::move(why), label, line};
}

// in_settings.cpp. The first two run inside the change that gives a record another number, the second as its
// last step, since no undoing reaches a file of texts: "", or why it can't be written.
bool renumber_in_settings(int db, table_slot, const std::string& former, const std::string& now);
std::string renumber_in_tax_tables(int db, table_slot, const std::string& former, const std::string& now);
std::string found_in_settings(int db, table_slot, const std::string& number);  // who names it; "": nobody

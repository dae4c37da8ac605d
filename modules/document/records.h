// Records as the hooks of a filing read and write them: by table, in whole columns, with lists of links.
#pragma once
#include "fields.h"
#include "global_record.h"
#include "record/record.h"

// Null for address 0, and for what isn't there.
inline record_ptr read_of(int db, table_slot table, mlDMA address) {
  return record_ptr(rcredf(db, address, get_global_record()->tables[table][db].number));
}
inline record_ptr lock_of(int db, table_slot table, mlDMA address) {
  return record_ptr(rcredlf(db, address, get_global_record()->tables[table][db].number));
}
// Of a document that hangs on it itself.
inline record_ptr journal_of(const record_buffer* document) {
  return document ? read_of(document->database, T_TJ, occ_value(document, 1, 1)) : nullptr;
}
inline bool belongs_to(const record_buffer* r, table_slot table) {
  return r && head_of(r)->file == get_global_record()->tables[table][r->database].number;
}

inline std::uint16_t day_in(const record_buffer* r, fixed_place place) {
  return static_cast<std::uint16_t>(fixed_int(r, place));
}
inline void put_flags(record_buffer* r, fixed_place place, std::int64_t bits, bool on) {
  put_fixed_int(r, place, on ? fixed_int(r, place) | bits : fixed_int(r, place) & ~bits);
}

// The texts of a field, taken out or put in at one go: a record finds line 500 only by passing the others.
// Lines count from 1; those behind the last are empty.
struct column {
  column() = default;
  column(record_handle, int field);  // field 0: none
  void put_into(record_handle, int field) const;

  int lines() const { return static_cast<int>(texts.size()); }
  const std::string& operator[](int line) const;
  amount number(int line) const { return text_to_int64((*this)[line].c_str()); }
  amount quantity(int line, amount if_empty = 0) const {
    return (*this)[line].empty() ? if_empty : quantity_of((*this)[line].c_str());
  }
  amount total() const {
    amount sum = 0;
    for (const std::string& text : texts) sum += text_to_int64(text.c_str());
    return sum;
  }
  void put(int line, std::string text);
  void put_number(int line, amount n) { put(line, std::to_string(n)); }

  std::vector<std::string> texts;
};

// Other documents name a line by the number in `field`: it keeps that, and no two have the same. New ones are
// above `last`. Gives the highest.
amount number_lines(record_buffer*, int field, int lines, amount last = 0);
// The same where others still know the number of a line that is deleted: no other line gets that. The field
// `highest` keeps the highest one.
void number_lines(const record_buffer* stored, record_buffer*, int field, int highest, int lines);

// The values of a field as a list of other records. True: it has changed.
bool add_link(record_buffer*, int field, mlDMA, bool in_front = false);  // unless it is there
bool remove_link(record_buffer*, int field, mlDMA);
void add_links(std::vector<mlDMA>& to, record_handle, int field);  // each once; field 0: none

struct key_lock {
  key_lock(int database, std::uint64_t locked) : db(database), key(locked), held(rcdlok(db, key)) {}
  ~key_lock() {
    if (held) rcdunlok(db, key);
  }
  key_lock(const key_lock&) = delete;
  int db;
  std::uint64_t key;
  bool held;
};
// While a number is given out nobody else makes records of the table.
struct table_lock : key_lock {
  table_lock(int database, table_slot table)
      : key_lock(database, chain_key(get_global_record()->tables[table][database].number)) {}
};

// What the files of this library share: records and indexes by their table, texts, and the steps that all
// look-ups take alike.
#pragma once
#include "alerts/alerts.h"
#include "get.h"
#include "global_record.h"
#include "lookup_block.h"
#include "record/record.h"
#include "slotio/items.h"
#include "textops/textops.h"

namespace get {

inline global_record& global = *get_global_record();
get_block& block();

// Records of the task's current database. Null without a message when there is none of that table.
int table_number(table_slot);
index_handle index_in(table_slot, int number);  // null: there is no such index
record_ptr read(table_slot, mlDMA);
std::string number_of(table_slot, mlDMA);                          // field 1 of the record, "" for none
mlDMA find_exact(table_slot, int index, const std::string& text);  // by the first segment of the key

// The next record whose key fits a pattern; 0 at the end.
struct key_walk {
  key_walk(table_slot, int index, const std::string& pattern);
  mlDMA next() { return search.index ? idxwld(db, &search) : 0; }
  bool key_is(const std::string& text) const;  // of the record found last
  int db;
  wildcard_search search;
};
std::uint64_t number_in_key(index_handle, const std::uint8_t* key, int segment);

// Texts
constexpr char line_break[] = "\xFE";
using ::text_in;
inline std::string text_in(const record_ptr& r, int field, int n = 1) { return text_in(r.get(), field, n); }
amount decimal_quantity(const char* text);  // "1.5" is 15000
using ::trimmed;
inline std::string upper(std::string text) { return in_capitals(std::move(text)); }
inline std::string cut(std::string text, std::size_t most) { return text.substr(0, most); }
inline std::string before(const std::string& text, char c) { return text.substr(0, text.find(c)); }
std::string behind(const std::string& text, char c);  // "" when it isn't there
std::vector<std::string> split(const std::string& text, char c);
bool same_text(const std::string& a, const std::string& b);    // in any letter case
bool holds(const std::string& text, const std::string& what);  // the same
std::string pictured(const char* picture, const std::string& value);
inline std::string pictured(const char* picture, amount v) { return pictured(picture, std::to_string(v)); }
std::string link_to(const std::string& words, const char* screen, mlDMA);  // in a box

// Not every scanner sends a sign ahead. Whoever looks for an item types less of its number.
inline bool looks_scanned(const std::string& typed) {
  constexpr std::size_t shortest = 8;
  return typed.size() >= shortest && typed.find_first_not_of("0123456789") == std::string::npos;
}

// Patterns. One that finds nothing is widened: SMITH, SMITH*, SMIT*, SMI* ...
inline bool has_wildcard(const std::string& text) { return text.find_first_of("*?") != std::string::npos; }
inline std::string with_star(const std::string& text) { return text.ends_with('*') ? text : text + '*'; }
inline bool is_widest(const std::string& key) { return key.empty() || key == "*" || key[1] == '*'; }
inline void shorten(std::string& key) { key.erase(key.size() - 2, 1); }

// Settings are read when they are needed, so that a change holds at once for all screens.
std::string setting(const char* keyword, int scope = 0);
inline bool setting_begins(const char* keyword, char letter, int scope = 0) {
  return in_capitals(setting(keyword, scope)).starts_with(letter);
}

// The status that a look-up leaves
inline bool status_has(std::uint64_t bits) { return global.lookup_status() & bits; }
inline void set_status(std::uint64_t bits) { global.lookup_status() |= bits; }
inline bool takes_any_text(std::uint32_t flags) { return (flags & look_up::any_text) == look_up::any_text; }

// The field
bool leaves_by_key(const PWS*);  // with a key that quits, browses or searches: nothing is looked up
inline bool escapes(const PWS* task) { return task->reqevent == field_event::esc; }
inline bool is_closing(const PWS* task) { return task->has(flag::closed) || task->has(flag::system_closing); }
bool star_typed(const PWS*, std::uint32_t flags);
void take_star(PWS*, const char* kept_starts = "");  // the key becomes part of the text, and counts as Enter
void take_star_back(PWS*);  // nothing was picked from the list: the field is as it was
void set_edit_text(PWS*, const std::string&);
void put_into_field(PWS*, const std::string&);
void end_look_up(PWS*, bool accepted);
bool is_selection_to_check(const PWS*);  // of a report screen
void close_box_of_empty_field(const PWS*);

// Other screens
bool may_ask_to_add(const PWS*);
bool wants_to_add(std::uint32_t flags, const char* question);
mlDMA add_record(PWS*, const char* screen);  // what the user has settled on there, 0 nothing
void open_for_field(PWS*, const char* screen, bool wait);
namespace opened_for {
constexpr std::uint64_t adding = 2, showing = 4;  // global_handover
}

}

// What the files of modules/document call of each other.
#pragma once
#include "document.h"
#include "fields.h"

// Flags of messages and questions
namespace told {
constexpr std::uint32_t plainly = 0x2000000, refusal = 0x44;
constexpr std::uint32_t yes_proposed = 0x100400, no_proposed = 0x420;
}

constexpr int voided_flag = 1;    // in every kind's flags
constexpr int journal_links = 1;  // the field whose values are a document's journal records
constexpr int number_index = 1;

inline field prompt_field(int prompt) { return {static_cast<std::uint16_t>(prompt)}; }
inline const table_entry& table_of(const document_block& b) {
  return get_global_record()->tables[b.kind->table][b.database];
}
inline bool is_voided(const document_block& b, const record_buffer* r) {
  return b.kind->journal && fixed_int(r, b.kind->flags) & voided_flag;
}
inline bool is_scripted() { return current_pws()->script_mode != 0; }

// life.cpp
bool has_right(const document_block&, std::uint32_t right);
const char* series_of(const document_block&);
void show_mode(const document_block&, const char* text);
void forget_stored(document_block&);  // with its lock; the screen stays
bool may_abandon(const document_block&);
void make_new_of_it(document_block&);  // the document on the screen becomes the start of another
void note_filed_number(const std::string&);
void show_void_stamp(document_block&, bool voided);
void to_first_lines();

// loading.cpp
bool hold_for_change(document_block&);  // of a stored one that is shown; false: it is shown anew
void put_on_screen(document_block&);    // working_record

// filing.cpp
// Outside the open period a day is refused with `what`, or asked about with "`what` - `deed` anyway".
bool outside_period(std::uint16_t day);
bool period_allows(const document_block&, const std::string& what, const char* deed, std::uint32_t flags);
bool linked_are_free(const document_block&);
void read_stored_version(filing&);
void log_stored_version(const filing&, std::uint32_t action);
bool delete_later_journals(const filing&);
void count_template_use(const filing&, int by, std::uint16_t day);

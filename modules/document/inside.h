// What the files of modules/document call of each other.
#pragma once
#include "bookkit/bookkit.h"
#include "codes.h"
#include "document.h"
#include "fields.h"
#include "journal.h"
#include "records.h"

constexpr int voided_flag = 1;  // in every kind's flags
constexpr int number_index = 1;

inline field prompt_field(int prompt) { return {static_cast<std::uint16_t>(prompt)}; }
inline const table_entry& table_of(const document_block& b) {
  return get_global_record()->tables[b.kind->table][b.database];
}
inline bool is_voidable(const document_block& b) { return b.kind->journal || b.kind->voidable; }
inline std::uint32_t flags_in(const document_block& b, const record_buffer* r) {
  if (b.kind->flag_text) return flags_in_codes(*b.kind, text_in(r, b.kind->flag_text));
  const std::int64_t above = b.kind->more_flags.width ? fixed_int(r, b.kind->more_flags) : 0;
  return static_cast<std::uint32_t>(fixed_int(r, b.kind->flags) | above << 16);
}
inline bool is_voided(const document_block& b, const record_buffer* r) {
  return is_voidable(b) && flags_in(b, r) & voided_flag;
}
inline bool posts_nothing(const document_block& b, std::uint32_t flags) { return flags & b.kind->unposted; }
inline bool is_scripted() { return current_pws()->script_mode != 0; }

// life.cpp
bool has_right(const document_block&, std::uint32_t right);
void show_mode(const document_block&, const char* text);
// A clerk who enters the documents of another day keeps that date, also when he puts one right meanwhile or
// begins anew. Today's doesn't outlast the day.
void note_day(document_block&);  // of a new one, or the last one, whose date may be right now
bool is_last_entered(const document_block&);
std::uint16_t day_of_next(const document_block&);  // 0: today
void renew_settings(document_block&);  // for what is filed now; the module takes them for the next document
void forget_stored(document_block&);  // with its lock; the screen stays
void end_change(document_block&);     // the same, and what has waited for that lock follows
bool is_sought(const document_block&);  // the text in the field, by "Find by"
bool wants_to_abandon(const char* question = nullptr);
bool may_abandon(const document_block&, const char* question = nullptr);  // asks that where there are changes
// The document on the screen becomes the start of another; with a template, as that is used. `day`: 0 today.
void make_new_of_it(document_block&, mlDMA memorized = 0, std::uint16_t day = 0);
void note_filed_number(const std::string&);
void show_void_stamp(document_block&, bool voided);
void to_first_lines();

// loading.cpp
bool hold_for_change(document_block&);  // of a stored one that is shown; false: it is shown anew
void let_go(document_block&);           // of one that was held, but hasn't changed: it is only shown again
void put_on_screen(document_block&);    // working_record

// typed.cpp
void note_typed_cell(bool is_filed);      // that the clerk has just typed into; the document may be filed
void note_copying(field item, int line);  // of the line, before Ctrl+G copies it
void drop_former_marks();  // of cells that say something else by now
void renew_marks();        // of a filed document that is shown: what he has typed, as the screen shows it

// numbers.cpp
mlDMA find_number(const document_block&, const char* number);  // the first that has it; 0: none
void follow_day(document_block&);                // the screen may have been open since yesterday
std::string next_number(const document_block&);  // of the series; "": there is none
void advance_series(const document_block&, const std::string& filed);
bool may_have_number(const document_block&, const std::string&);  // false after the module's words
// The typed number, or the first behind it that no other document has. "": it can't be filed, which is told.
std::string make_unique(const document_block&, const std::string& typed);

// browsing.cpp
// "Next" goes on behind the stored document with the number, or with the first behind one that none has.
void browse_from_number(document_block&, const char* number, bool is_stored);
void note_left(document_block&);  // without a number: "previous" brings it back onto the blank screen

// filing.cpp. file_checked is these four, and makes one change of the two in the middle: what
// reserve_document alone commits is a record that holds only a number.
filing begin_filing(document_block&);
bool write_filing(filing&);      // the two in the middle
bool reserve_document(filing&);  // under the table's lock: a unique number, the address, the series
bool post_document(filing&);
// Memorizes, prints, hands back, puts up what comes next.
void finish_filing(document_block&, mlDMA address, const std::string& number);
record_ptr copy_of_screen();
void go_on_with_blank(document_block&);
bool prints_anything(const document_block&);  // after filing, by the setting PIM

// The record on which the journal records of a document hang: its own, or its companion.
inline record_ptr entry_of(const document_block& b, const record_buffer* r) {
  return b.kind->entry ? read_of(b.database, T_JN, occ_value(r, b.kind->entry, 1)) : nullptr;
}
inline record_buffer* linking(const filing& f, const record_ptr& own) {
  return (f.entry ? f.entry : own).get();
}

bool linked_are_free(document_block&);
// Filing the stored document as it is on the screen would change nothing of a closed period
// (closed_days.cpp).
bool only_money_is_new(document_block&);
void read_stored_version(filing&);
// By somebody who has changed the stored document since it was read: what has been typed here leaves the
// screen, after a message.
bool is_taken_over(document_block&);
// After a change that wasn't made: the user sees why, and goes on with what he has typed.
bool tell_unchanged(document_block&, const std::string& mode, const char* what);
void log_stored_version(const filing&, std::uint32_t action);
bool delete_later_journals(const filing&);
void count_template_use(const filing&, int by, std::uint16_t day);

// Texts, numbers as texts, dates, times and comma lists. No state, no messages.
//
// A text ends at its NUL. An item also ends at the first 0xFF, so the address of one item inside a field can
// be passed as it is. Functions work on one item unless their line says "list"; when they change an item in
// place, the items behind it stay. A null text reads as empty, and source and target may overlap.
//
// `max` is the greatest length of the whole text: the buffer has max + 1 bytes and always gets its NUL.
// Functions with a target return it. Positions count from 1; 0 is "not found". Letters are Windows-1252.
//
// Comparisons give 0 for equal, above 0 when the first sorts BEFORE the second, below 0 when behind it: the
// reverse of strcmp.
#pragma once
#include "mem_block.h"

// Index keys, segment by segment; the record address behind a key isn't compared. Whoever makes a handle
// calls prepare_key_order once its segments and key length stand. A search that compares many elements calls
// index_of(handle).order.compare itself (key_order.h) and saves the call.
void prepare_key_order(mem_block* handle);
int key_compare(const void* a, const void* b, const mem_block* handle);

// Copying and measuring
char* text_copy_max(char* to, const char* from, int max);
char* text_append_max(char* to, const char* from, int max);
char* text_copy_list(char* to, const char* from, int max);  // separators included
int text_length(const char* text);
int text_length_list(const char* text);                           // separators counted
char* text_last_char(char* text);                                 // of an empty text: its end
char* text_fit(const char* text, int width, char* out, int max);  // cut or padded to exactly `width`
char* text_trim(char* text);
char* text_trim_left(char* text);
char* text_trim_right(char* text);
std::string trimmed(std::string text);  // text_trim and text_upper for a text that is to stay
std::string in_capitals(std::string text);

// Comparing. `n`: only so many characters; they agree when the key begins with what was typed.
int text_compare(const char* a, const char* b);
int text_compare_n(const char* a, const char* b, int n);
int text_compare_nocase(const char* a, const char* b);
int text_compare_n_nocase(const char* a, const char* b, int n);
std::uint32_t text_hash(const char* text);  // stored in files: never changes; 0 for an empty text

// '?' is one character, '*' any stretch. 0: the text matches. Else 1 or -1 when the pattern's start, up to
// its first wildcard, sorts before or behind the text, and 2 when the text begins with it but doesn't match.
int text_match_wild(const char* pattern, const char* text);

// Searching. An empty `what` is found at 1.
int text_find_char(const char* text, char c);
int text_find(const char* text, const char* what);
int text_find_nocase(const char* text, const char* what);
int record_holds_text(record_buffer* rec, const char* what);  // in any field

// Editing in place
char* text_upper(char* text);                             // list
char* text_replace_char(char* text, char from, char to);  // list
char* text_remove_char(char* text, char c);               // list
char* text_remove_at(char* text, int at);                 // one character; -1 is the last one
char key_char(char c);                                    // how a character stands in a text key

// The n-th part between separators.
char* text_get_token(const char* text, char separator, int n, char* out, int max);

int text_to_byte(const char* text);  // "27", "ESC" or "E", as printers' codes are written

// Numbers. A decimal text is what users type and reports print: "12.5", "1,234.50", "12.50-", "1/2". A fixed
// text has no point, its column implies the decimals: 12.5 is "1250" as money, "125000" as a quantity. What
// can't be read is 0. A number that doesn't fit shows as '*', for a cut one would be another number.
std::int64_t num_text_to_long(const char* text);  // up to the first '.' or ','
int num_text_to_short(const char* text);          // the same, -32768 to 65535
double num_text_to_double(const char* text);
int text_is_number(const char* text);
int num_text_compare(const char* a, const char* b);  // decimal texts by value
char* num_text_scale_up(char* text, int decimals,
                        int max);  // decimal to fixed text, rounded half away from 0
char* num_text_scale_down(char* text, int decimals, int max);  // fixed to decimal text: "1234", 2 is "12.34"
char* num_text_trim_zeros(char* text);                         // behind a point only
char* num_long_to_text(std::int64_t v, char* out, int max);
char* num_ulong_to_text(std::uint32_t v, char* out, int max);
char* num_double_to_text(double v, char* out, int max);                  // six decimals
char* num_double_to_whole_text(double v, char* out, int max);            // rounded half away from 0
char* num_amount_to_check_text(std::int64_t cents, char* out, int max);  // "One Hundred and 05/100"

// For the question whether a filed number continues its series: then the difference, unsigned, is small.
std::uint32_t num_docno_to_long(const char* text);

// Dates. A day number counts from 30 December 1899, as spreadsheets do; 0 is no date. Date texts are MMDDYY
// or MMDDYYYY, read with or without slashes.
std::uint16_t date_text_to_day(const char* text);
char* date_day_to_mmddyy(std::uint16_t day, char* out);
char* date_day_to_mmddyyyy(std::uint16_t day, char* out);

// "ENM" or "[ENM]": the end of the next month. Begin or End, Last This or Next, Month or Year; "TODAY"; with
// +n or -n days behind. A date text is read as one. `today`: 0 is that of the calendar.
std::uint16_t date_keyword_to_day(const char* text, std::uint16_t today = 0);

// Times of day in minutes; their texts are "0930a", "1200p".
std::uint16_t time_text_to_minutes(const char* text);
char* time_minutes_to_text(std::uint16_t minutes, char* out);

// Comma lists of codes: case and blanks round a code are ignored. Changes give non-zero when there was one.
int list_shares_item(const char* list, const char* items);
int list_add_item(char* list, int max, const char* items);  // those that lack, each whole or not at all
int list_remove_items(char* list, const char* items);

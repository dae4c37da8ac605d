// What all document modules share. A `size` is that of a buffer with its NUL, a `max` a number of characters.
// Where no database is named it is the task's.
#pragma once
#include "mem_block.h"

// Flag letters: "0" to "9" are bits 0 to 9, "A" to "V" bits 10 to 31. `out` takes 64 bytes.
char* flags_to_text(std::uint32_t flags, char* out);  // "0,5,A"
std::uint32_t flags_from_text(const char* text);      // also "05A"; other characters are passed over

// Numbers. "0099" becomes "0100", "A99" "A100", "A" "A1". 0, and the text as it was: it would grow past
// `max`.
int next_number_text(char* number, std::size_t max = 29);
void put_check_digit(char* number);  // into its last place, as on pallet tags
// As many digits as `low` has, `width` at most; never the same twice in a row.
char* random_number_text(char* out, int width, const char* low, const char* high);

// Terms: "2%10,NET 30", "CASH", "CC". Their description reads back to the same block.
struct terms_block {
  std::uint32_t discount;  // 6 decimals: 1000000 is all
  std::uint32_t discount_days;
  std::uint32_t net_days;
  std::uint32_t spare[5];
  std::uint32_t flags;  // terms_flag
  char words[60];       // what wasn't understood
};
namespace terms_flag {
constexpr std::uint32_t cash = 1, credit_card = 8, debit_card = 0x200000, gift_card = 0x2000000,
                        credit_memo = 0x200, debit_memo = 0x1000, repair = 0x800, layaway = 0x4000,
                        discounts_not_apart = 0x80000;
constexpr std::uint32_t paid_at_once = cash | credit_card | debit_card | gift_card;
}
namespace terms_mode {
constexpr int read = 0, describe = 1;  // the second takes the block as it stands
}
// `out` may be null, or the same as `code`. Not 0: the description isn't empty.
int terms_text(int mode, const char* code, terms_block* terms, char* out, std::size_t size);
char* packed_terms_text(std::uint32_t packed_terms, char* out);  // the code that an older record holds
void due_date(const terms_block* terms, char* date);             // from the document's, MMDDYYYY

// Days and times
std::uint16_t today();
std::uint16_t time_of_day();  // minutes
const char* time_text();      // "0230p", good until the thread's next call
int date_accepted(const char* date);

// The open period's first day and its last, 0 where none is set. Read anew each time.
std::uint16_t current_period(std::uint16_t* last = nullptr);

// System Defaults, by the places of tables/defaults.h. Writing asks for no right: that is the screen's part.
std::string default_text(int database, int place);                 // defaults::settings
bool put_default_text(int database, int place, const char* text);  // never the supervisor's password
bool put_default_account(int database, int place, std::uint64_t account, std::uint64_t centre = 0);
bool set_period(int database, std::uint16_t first, std::uint16_t last);

// The installation
int seed_mode();                              // not 0: the seed family is installed
int is_firm(const char* code);                // the setting FIRM CODE
void take_settings(record_buffer* settings);  // company_flags, from the System Defaults just read

// What is set for this workstation, in station.ini: "STATION ID", "DEFAULT PRINTER". `size` is that of `out`.
// Not 0: there is a value; it was written. An empty value removes the setting.
int get_station_setting(const char* key, char* out, std::size_t size);
int put_station_setting(const char* key, const char* value);  // 0, after a message: it can't be kept

// One reading of the scale at the station's "SCALE PORT" ("device,speed"): `weight` (20 bytes) with 4 implied
// decimals, `unit` (10 bytes) as the scale tells it. 0: none that is steady within two seconds.
int scale_weight(char* weight, char* unit);

// Records
std::uint16_t record_file(const record_buffer* record);
int record_is_kind(std::uint64_t address, const record_buffer* record, const char* kind);  // its table: "NV"
int user_may_access(std::uint64_t employee);  // for option_bit::own_employees_only

// The screen
int screen_page(int page);                                   // shows a page; 0 only gives the current one
bool is_screen(const char* name);                            // the task's own is called so
void do_link_command(const char* command);                   // opens the screen that a link names

// Questions. The letter chosen goes into `choice` and is given; Esc is 'Q'.
int ask_void_choice(char* choice);    // 'V' void, 'D' delete, 'Q' quit
int ask_unvoid_choice(char* choice);  // 'U' un-void, 'D', 'Q'
int ask_delete_choice(char* choice);  // 'D', 'Q'
// `first` and the items of `more`, each chosen by its letter of `keys`. Gives that as a text, "" after Esc.
const char* ask_choice(const char* title, int row, int column, const char* first, int width, int count,
                       const char* keys, const char* more);

// The supervisor's password, of each company. ask_supervisor grants without a question when there is none.
// Whoever asks with words of his own wipes what was typed.
int ask_supervisor();  // not 0: granted
int supervisor_password_set(int database);
int check_supervisor_password(int database, const char* typed);
int change_supervisor_password();  // asks for the new one; for administrators

// The change log, with whole copies. Filing again passes both versions; voiding, un-voiding and deleting the
// stored one and null, before they change it. `kind` is "NV", "TJ of NV"; `action` one of ee::action.
std::uint64_t log_change(record_buffer* old_version, record_buffer* new_version, const char* kind,
                         std::uint32_t action);
int list_changes(int database, std::uint64_t document, std::uint64_t* entries, int max);  // the newest first
// 0 the old version, 1 the new one, to be read and freed, never written. Null: there is no sound copy.
record_buffer* read_change(int database, std::uint64_t entry, int which);

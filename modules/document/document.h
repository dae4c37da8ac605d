// The life of a document, which is the same for invoices, orders, purchases and journal entries: a blank one,
// filing, finding and changing it, voiding, deleting. A module describes its kind once (`document`), begins
// its block with a document_block, and binds these functions to its screen. modules/README.md shows how.
//
//   state                 doc_address   stored_loaded   "@"
//   a new one             0             false           "Add:"
//   a stored one, shown   its own       false           "Select:"
//   ... being changed     its own       true            "Change:"    the task holds its lock
//
// Whatever a filing, a void or a delete writes is one change of the database: all of it, or nothing.
#pragma once
#include <span>

#include "finder/finder.h"
#include "fixed_amount.h"
#include "global_record.h"
#include "record/record.h"
#include "slotio/slotio.h"

struct document;
struct document_screen;
struct PWS;

constexpr int most_document_fields = 250, most_line_columns = 8, most_series = 5;

struct background_filing;

// What a screen knows of the document on it. It lies on the task's heap and begins zeroed.
struct document_block {
  std::uint32_t block_size, block_slot;  // of the module's whole block: own_block sets them
  const document* kind;
  const document_screen* screen;  // null: the module wasn't started on one of its screens
  int database;
  record_buffer* system_defaults;
  bool period_override, own_salesman_only;  // rights of the user

  mlDMA doc_address, tj_address;
  record_buffer *working_record, *stored_entry, *stored_tj;  // the stored version; null for a new one
  mlDMA memorized_source;                                    // the template that it was made from
  bool is_copy;                                              // a new one that began as another, or a template
  bool stored_loaded, changed;
  bool as_memorized;  // `changed`, but only by the template that was picked
  bool number_typed;  // the number isn't the series' offer
  bool void_stamp;
  bool memorize_key, stay_key, copy_key;  // what is wanted after the next filing
  bool refile_unasked;                    // a function has made the change, not the user
  bool lines_to_come;                     // a program may file the head first
  bool has_new_settings;                  // of the company, since `started`

  std::uint16_t today_day;
  char today_text[10];  // the date of new documents, MMDDYYYY
  std::uint16_t entered_day, entered_on;  // the date of the last one that was entered, and the day of that
  std::uint32_t entered_number;           // of that one, in short
  char bang_text[100];  // "!", carried from one document to the next
  seek_block seek;

  // For modules/document alone
  std::uint16_t prompts[most_document_fields];  // of kind->fields
  struct {
    int mode, bang, begun_day, begun_time, page, message, stamp, currency, number, date, flags, item;
    std::uint16_t line_columns[most_line_columns];
  } common;
  int number_text;  // the record's field
  int new_count;
  int edited_prompt;  // the only one so far; 0 none, -1 several
  // The name, item or account that was typed on a blank document to search by. It is looked up when its field
  // is left, but is nothing to be abandoned.
  struct {
    int prompt;
    std::uint32_t text;  // in short
  } sought;
  bool takes_any;     // `refuses` isn't asked
  std::uint32_t number_refresh_time;
  std::int64_t listed_from;  // disk_state of the company's file, when its documents were listed
  background_filing* background;
  char saved_filed_number[2][100];
  std::uint16_t saved_filed_state;
};

// Filing ----------------------------------------------------------------------------------------------------

// What the hooks of a filing work on. They run inside the change, perhaps twice, perhaps on a thread while
// the user types on: they read nothing but this, write nothing but records, and never ask. Their messages
// are shown afterwards.
struct filing {
  const document_block& notes;  // the module's block, or a copy of it
  record_ptr screen;            // a copy, in the home currency; null for a void and a delete
  bool foreign = false;         // it was converted
  mlDMA address = 0;
  record_ptr old_record;   // the stored version; null for a new document
  record_ptr journal;      // its journal record, locked: `store` hands it to tj_create as `previous`
  record_ptr entry;        // see document::entry: for `store` it has the number and nothing else
  record_ptr record;       // the new version: locked, with its address and the texts of `fields`
  bool unvoiding = false;  // old_record is voided: it has nothing to take back
  bool leaves = false;     // it is voided or deleted: its goods go back
  bool has_old_costs = false;  // `store` tells: others have moved its goods since their cost was proposed
  std::string number;
  record_ptr typed;  // the screen before it was converted, if it was

  bool refiling() const { return notes.doc_address != 0; }
};

enum class undo { refile, void_it, remove };
enum class deed { file, void_it, unvoid, remove };  // what the user is about to do

// The description -------------------------------------------------------------------------------------------

// Where numbers come from (seriesdefs.h): the first of a screen's series that has a next one. One with a
// `kind` numbers only documents of that kind: paychecks have {{"py", "no", 2}, {"py"}, {"cd"}}, where 2 is a
// direct deposit, which may fall back on the others.
struct document_series {
  const char* module;
  const char* key = nullptr;  // null: the document's series_key
  int kind = 0;
  const char* begins = "1";  // with which a new company's first document is numbered, unless another is typed
};

struct document_screen {
  const char* name;
  int mode;  // the module's own
  std::uint32_t modules, area;
  int opening, function;  // whose rights count: to open it, for all else
  const char* caption;    // of a blank document
  document_series series[most_series];
  std::uint32_t modules_2 = 0;  // of the second word of areas; 0: none is asked for
};

// What a search key on a prompt is compared with. `source` is a field of the record.
enum class found_by : std::uint8_t {
  nothing,
  text,           // any line of the source
  quantity,       // the same, as a number with its point
  price,          // stored with 4 decimals, shown with the prompt's
  each_text,      // line by line
  each_number,    // the same, of numbers that are stored as the prompt shows them
  date,           // `source` is a fixed field: 2 bytes
  fixed_amount,   // 8 bytes
  flags,          // letters
  journal_date,   // of the journal record
  journal_name,   // likewise
  posted_amount,  // of the journal's lines that the source's texts name: a debit ...
  posted_credit,  // ... or a credit, as the screen shows it
  posted_account,
  account,  // in the record itself, each with its first centre behind it; `second` tells how many, 0: all
  line_account,  // likewise one a line; the centres are in the field behind the source
  name,          // the source's values lead to names,
  document,      // one or more documents of the table in `second`,
  item,          // items, with their marks in `second`
  function,      // the module's `compare`
};

// What a prompt is to the record. Filing and showing copy what `text`, `links` and `day` name, and the
// module's hooks see to the rest. On a screen that lacks the prompt, what is stored stays as it is; so a row
// without a label is for what no prompt shows: {.links = vb::value::memos}.
struct document_field {
  const char* label = nullptr;
  int text = 0;  // the record's field that holds the prompt's lines as they are
  found_by search = found_by::nothing;
  int source = 0, second = 0;  // source 0: `text`
  int behind = 0;              // values in the prompts that follow, which belong to it
  bool not_copied = false;     // emptied, with its value, when the document becomes a new one
  int links = 0;               // the values that are the prompt's: records, shown by their first text
  fixed_place day{};           // its date. Without a label, any number
  int jobs = 0;                // of its lines' accounts: `found_by::account`
};

// A form that is printed after filing when the setting PIM has its letter.
struct document_print {
  char letter;  // 0: `letters` reads the setting
  const char* program;
  const char* number;             // label of the prompt with the number that it prints
  std::uint16_t keys[8] = {};     // typed into its screen before F3
  const char* at_till = nullptr;  // runs instead where the station prints receipts
  // Typed behind `keys`, where one run prints what several letters of the setting ask for. "": nothing.
  std::string (*letters)(const document_block&, const char* setting) = nullptr;
};

struct document_column {
  const char* title;
  std::uint16_t width;
  std::uint32_t format;  // pick_format
};

// Its lines, for lines.h. A line is blank when it has nothing in any of the columns.
struct document_lines {
  const char* whose;  // "Invoice": in messages
  const char* item;   // with the serial number, lot and location behind it
  const char* columns[most_line_columns];
  int goods[4];  // the record's values for these four, copied both ways; 0: the module's hooks see to them
  int most = 500;
  bool optional = false;     // the document may be filed without any
  table_slot marks = T_AUX;  // the table of those behind the item
};

// The index that browsing follows. One that several kinds share is entered behind a leading number:
// quotations are {ko::index::quotation, true, 1}.
struct browse_order {
  int index = 1;
  bool leads = false;
  std::uint64_t leading = 0;
};

struct document {
  const char *code, *version;  // "NV": also the table's name, and the kind in the change log
  std::span<const document_screen> screens;
  table_slot table;
  const char* series_key;
  // Labels. The number is among `fields`, and the key of index 1; null: it has none.
  const char *number, *date, *flag_letters;
  std::span<const document_field> fields;
  int first_own_column;      // the field of "#0"
  fixed_place flags;         // bit 0: voided
  fixed_place more_flags{};  // where there are more than 16, those above
  int flag_text = 0;         // in place of both: a text of codes, "3,F"
  const char* flag_word = "";  // may stand beside the letters: "3,NOAVG"
  int memorized;             // the value that leads to its template; 0: it can't be memorized
  bool journal;              // value 1 leads to its journal records; it can be voided, and the period counts
  bool voidable;             // without a journal too
  // The value that leads to a companion, a record of the table JN, where value 1 of the document's own record
  // has something else. The journal records hang on that. It is written and deleted with the document and has
  // its number, which is unique in both tables. `store` puts the link, and whatever else it tells, into
  // filing::entry. 0: the document has its journal records itself.
  int entry;
  std::uint32_t unposted;  // flags of one that isn't in the books yet: the period doesn't count
  bool (*is_paid)(const document_block&);  // whoever edits such an invoice is told
  // Somebody files it as it stands, but it was made from another document that has been put right since.
  // True: he wants it to follow, and the hook has changed it on the screen.
  bool (*follows_source)(document_block&);
  // Where filing takes long, the user goes on typing meanwhile (modules/README.md, "In the background").
  bool in_background;
  std::uint32_t refile_right, delete_right;
  std::span<const document_print> prints;
  std::span<const document_column> columns;  // of the list
  document_lines lines;
  browse_order browsing;
  const char* hands_back;  // label of what the screen that has asked for a document gets; null: its number

  // On the screen. Those from `refuses` on may be null, all but `store`.
  void (*started)(document_block&);      // the screen opens; no document is on it yet
  void (*blanked)(document_block&);      // a new document gets its defaults
  std::string (*show)(document_block&);  // what `fields` doesn't copy of working_record; gives the caption
  bool (*check)(document_block&);        // false, after telling why: it can't be filed
  std::vector<std::string> (*row)(const document_block&, record_buffer*);  // its cells in the list
  // Why this screen, or this user, doesn't get a stored one; null: they do.
  const char* (*refuses)(const document_block&, const record_buffer*, bool browsing);
  // The screen that shows this one, "RECEIVER", and opens when its number is typed here; null: this screen.
  const char* (*shown_on)(const document_block&, const record_buffer*);
  int (*compare)(document_block&, int prompt, record_buffer*);  // a seek_status
  // Its screen shows quantities and amounts with the other sign, and it is found by those. Null: never.
  bool (*turned)(const record_buffer*);
  void (*totals)(document_block&);    // before it is filed, and after converting it
  void (*copied)(document_block&);    // it has become a new one
  void (*day_changed)(document_block&);  // a blank one has today's date now: others follow from it
  bool (*may_undo)(document_block&);  // before the question: void or delete?
  void (*closing)(document_block&);
  void (*shown)(document_block&);  // a stored one stands on the screen, converted
  // Other documents that filing or undoing it will write. Whoever edits one is named beforehand.
  std::vector<mlDMA> (*linked)(const document_block&);

  // Numbers
  // Of a new document, in place of the series' next one. Null, or "": the series'.
  std::string (*makes_number)(const document_block&);
  const char* called;  // "Paycheck", where a used number is told; null: "Document"
  int (*series_kind)(const document_block&);
  // Why a used number is refused; null: the document gets the next one that is free.
  const char* (*refuses_used_number)(const document_block&);
  // What has it in another table, "Disbursement"; null: nothing, it is free.
  const char* (*number_taken)(const document_block&, const char* number);

  bool (*confirms_delete)(document_block&);  // the module's own question, where nothing can be voided
  // Everything is checked and the change comes next: the last questions, by a dry run where they depend on
  // what will be posted. The block keeps the answers. False: nothing happens.
  bool (*prepare)(document_block&, deed);

  // Its own words for questions that all kinds ask. Null: the usual ones. Who says No to its own about a copy
  // files nothing.
  bool f10_leads_on;      // to a blank one, also from one that was only looked at: that isn't printed
  bool copied_unprinted;  // whoever copies one while filing it wants only the copy on paper
  bool save_keys_stay;    // all of them keep the filed document on the screen, F10 leads to a blank one
  const char *asks_to_copy, *asks_to_quit_new, *asks_to_quit_changed;
  // For the change log: its readable lines, and under which name it stands there. Null: its code, and copies.
  const char* logged_as;
  std::vector<std::string> (*log_lines)(const document_block&, const record_buffer*);

  // Inside the change. False: nothing at all is written.
  bool (*unpost)(filing&, undo);  // takes back what old_record did; its journal records are seen to
  bool (*voided)(filing&);        // posts what stays in the books of a document that is voided; may be null
  bool (*store)(filing&);         // completes `record`, and posts it; the caller writes it
  bool (*costs_anew)(filing&);    // after all three: what its goods, and others', cost by now; may be null
};

// What a screen binds ---------------------------------------------------------------------------------------

// False: it isn't one of the module's screens, or the user may not open it.
bool open_document(document_block&, const document&);
void close_document(document_block*);  // asks before changes are lost; null: the module never started

void blank_document(document_block&);
bool document_edited(document_block&);  // locks a stored one. False: it can't be, and is shown as it was
bool cell_edited(document_block&);      // the same on "changed", and notes what was typed (typed.h)
void number_entered(document_block&);   // that of a stored one loads it
void date_entered(document_block&);
void refresh_number(document_block&);  // follows the series while others file
// For a new document whose number others are told before it is filed, as a card terminal is: no other station
// gets that number any more. False: there is none.
bool reserve_number(document_block&);
void repaint_void_stamp(document_block&);
void look_after_filing(document_block&);  // on "return", where documents are filed in the background

bool file_document(document_block&);  // true: it stands in the books as it was on the screen
bool save_key(document_block&);       // the same; the key may ask to memorize it, to copy it or to stay
void void_or_delete(document_block&);

enum class browse { next, previous, list };
void browse_documents(document_block&, browse);
void set_key(document_block&);  // the current prompt's text narrows what browsing finds
void clear_document(document_block&);
// Walks the documents that fit the search keys, of all kinds in the index that is browsed. Each is left in
// `handover`, 0 after the last; the argument 1 begins anew.
void hand_over_next(document_block&);
void show_journal(const document_block&);  // its journal record, on the screen TJ
void show_anew(document_block&);           // as it is by now, unless the user is changing it

// What a module calls ---------------------------------------------------------------------------------------

// The one at doc_address, for a change when stored_loaded is set. False: it couldn't be had that way.
bool load_document(document_block&);
bool show_document(document_block&, mlDMA);  // in place of whatever is on the screen, without a question
bool show_found(document_block&, mlDMA);     // for a field: asks before changes are lost
// These prompts hold again what `fields` copies there of the stored document.
void show_stored(const document_block&, std::initializer_list<int> prompts);
// The start of a new one, under the number and date of the screen, even where `refuses` turns the original
// away.
bool begin_from(document_block&, mlDMA original);

int compare_amounts(seek_block&, const std::vector<amount>&);  // for `compare`: any of them

// For `check`: puts the cursor there (0: it stays), tells why, and gives false.
bool refuse_filing(const char* why, int prompt = 0, int line = 1);
// Likewise, where an amount has no account. `usual`, of defaults::accounts, is the one that it mostly takes.
bool refuse_without_account(int usual, int prompt, int line = 1);
// Asks about something there that is probably a slip. No: the cursor goes there, too.
bool may_file_anyway(const std::string& question, int prompt, int line);
bool may_change_exported(const document_block&);  // what another system has taken over; asks
bool is_edited_elsewhere(int database, mlDMA);  // after telling by whom
// For documents that are made without a screen, under the table's lock (records.h): the number, or the first
// behind it that none of the table has. "": there is none.
std::string first_free_number(table_slot, const std::string& first);
// Of the document whose number is in the task's filed_number. `letters` are typed behind the form's keys.
bool run_print(const document_print&, const std::string& letters = "");

void store_flags(const filing&, std::uint32_t);  // for `store`: into `flags` and `more_flags`, or `flag_text`

// For a dry run in `prepare`: what `store` would be given if the screen was filed now. Its record is a
// temporary one, and nothing is locked.
filing draft_filing(document_block&);

// In two steps, for whoever has something to do between them that can't be taken back: a card's payment.
bool check_filing(document_block&);  // rights, checks, period, and every question
bool file_checked(document_block&);
bool may_void(document_block&);  // locks it
bool void_document(document_block&);

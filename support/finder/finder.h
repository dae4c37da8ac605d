// Search keys of a document screen: what the user has asked for, and whether a stored record is such a one.
// The module keeps a zeroed seek_block, offers the values of a record and is told how they compare:
//
//   keys_compare(seek, seek_mode::begin);
//   while (const int prompt = keys_group(seek)) {
//     seek->candidate_text = occ_text(record, field_of(prompt), 1);
//     if (seek_status::rejects(keys_compare(seek, seek_mode::text))) return false;
//   }
//
// The keys of one prompt are one test: the candidate must equal one of those without an operator, if there
// are such, and fulfil all others. So two keys make a range.
#pragma once
#include "mem_block.h"

constexpr int most_seek_keys = 51, longest_seek_text = 101;

// The operator typed in front of a key's text: < <= > >= = <>
namespace seek_kind {
constexpr std::uint16_t below = 1, at_most = 2, above = 3, at_least = 4, equal = 5, not_equal = 6,
                        operation = 0xF, pattern = 0x10;  // the text has * or ?
}
// What a key's text is. `of_prompt` are the bits that are taken from the prompt's first word of flags.
namespace seek_flag {
constexpr std::uint32_t date = 0x80, number = 0x400, decimals = 0x1F00000, of_prompt = 0x1F00480,
                        name = 0x2000000, letters = 0x4000000;
constexpr std::uint32_t account = 0x80, item = 0x400;  // of the high word
}
// Which member holds the candidate. Numbers and amounts may come as `candidate_text` instead.
namespace seek_mode {
constexpr int begin = 0, word = 2, number = 3, amount = 4, text = 8, flags16 = 14, flags32 = 15, address = 16,
              account = 17, list = 18;
}
// Callers go through the lines of a record while the status is above 0.
namespace seek_status {
constexpr int satisfied = 0, not_yet = 1, failed = -1;
constexpr int so_far = 2;     // nothing that is excluded was met yet
constexpr int untested = 10;  // for callers to begin with
constexpr bool rejects(int status) { return status == not_yet || status == failed; }
}

struct seek_key {
  std::uint16_t prompt;  // 0 ends the list; the keys of a prompt stand together
  std::uint16_t kind;
  std::uint32_t flags, flags_high;
  char text[104];             // without its operator
  std::uint64_t value[2];     // a number, or a record and its part: first centre (all ones: any), lot
  std::uint16_t value_width;  // 8: `value` counts; 0: the text
};

// Prompts that keys_take can test beside the user's own, and their fields in the record.
struct seek_map {
  int count;
  const std::uint16_t *prompts, *fields;
};

struct seek_block {
  std::uint16_t mode;                    // 0x20: browsing passes over every record
  std::uint16_t key_count;               // 0: every record matches
  seek_key keys[most_seek_keys + 1];     // from 1
  record_buffer* key_record;             // the module's (rctmp): field 1, item p is a text for prompt p
  std::uint16_t bang_prompt, at_prompt;  // "!" and "@"
  char browse_key[260];                  // the module's own position in its index

  std::uint16_t current_index, current_prompt, current_kind;  // set by keys_group and keys_next
  char* current_text;                                         // these four point into `keys`: keys_next
  std::uint64_t* current_value;
  std::uint16_t *current_width, *stored_kind;

  // The candidate; keys_group clears it.
  std::uint16_t candidate_word;  // 16: its text is a decimal one, "12.5"; 1: one of several amounts
  std::uint16_t text_kind;       // 0 one item, 1 a whole field, 2 one of several items
  const char* candidate_text;
  std::uint16_t candidate_word16;      // modes word and flags16
  std::uint32_t candidate_number;      // number (also a day) and flags32
  std::int64_t candidate_amount;       // amount
  std::uint64_t candidate_address[6];  // address: any of them; account: it, its first centre and its job
  bool met;                            // by an earlier line of the record

  const seek_map* map;  // optional
  std::uint16_t asked_prompt;
};

void keys_init(seek_block*);  // leaves key_record, the two prompts, browse_key and map
int keys_clear(seek_block*);  // gives the number of keys that there were
void keys_view(seek_block*);  // shows them

// Stores a key for the current prompt; an empty text forgets that prompt's keys. Names, accounts and items
// take the prompt's value as their record. 1: stored.
int keys_store(seek_block*, const char* text, std::uint32_t flags_low, std::uint32_t flags_high);

// The keys of a prompt: `next` 0 the first, 1 the following. `text_out` takes 102 bytes. 0: no more.
int keys_next(seek_block*, int prompt, int next, char* text_out);

// Testing a record. keys_group goes to the next prompt that has keys and gives it, 0 after the last; the
// others test that prompt's keys and give a seek_status.
std::uint16_t keys_group(seek_block*);
int keys_compare(seek_block*, int mode);
// Accounts. With `tj_field` 1 those of the record's journal record, at the lines that the texts of
// `line_field` name (0: all). With 0 the values of `line_field`, with their centres in the next field.
int keys_match_value(int database, seek_block*, record_buffer* record, int tj_field, int line_field);
// Items of any line, with their serial numbers or lots.
int keys_match_lines(int database, seek_block*, record_buffer* record, int item_field, int part_field);

// The user's own prompts "#0" to "#9", which lie in the record from `first_field` on.
namespace seek_take {
constexpr int ask = 1;  // for a text, where the prompt is empty; `status_out` gets its decimals. 1: is one
constexpr int prepare = 2;  // the key of keys_next. 0: it is no number
constexpr int compare = 3;  // `status_out` gets the status. 0: the prompt can't be tested
}
int keys_take(seek_block*, int mode, int prompt, char* text_out, std::int16_t* status_out, int first_field,
              record_buffer* record);

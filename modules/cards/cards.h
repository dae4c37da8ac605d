// The screens of master records: enter, find, step, change, copy, delete, and hand the record back to the
// field that asked. The screen's name says which kind it keeps, its labels which fields (masters/masters.h).
//
// Nothing is locked while a record stands on the screen. Filing reads it again under its lock, and writes
// only what the user has changed: other stations sell and count it meanwhile.
//
// The functions of namespace cards are exports as they stand. A module with more to show than the kind's
// fields tells it at the start:
//
//   constexpr card_screen inventory{.shown = show_figures, .fits = fits_keys};
//   int ini() { return open_cards(inventory); }
#pragma once
#include "masters/masters.h"

struct card_screen {
  // A record has been put up; of a new one `address` is 0. What is written into the screen's other fields now
  // doesn't count as the user's change.
  void (*shown)(mlDMA address) = nullptr;
  bool (*fits)(mlDMA) = nullptr;          // stepping passes over all others
  mlDMA (*pick)() = nullptr;              // its list of records; 0: none was chosen
  bool (*holds_more)() = nullptr;         // something else on the screen would be lost
  bool (*may_file)(card& now) = nullptr;  // the last questions. False: it isn't filed
  // The last word on a new record, whose number somebody else has taken meanwhile. False: that is refused.
  bool (*renumber)(card& now) = nullptr;
  void (*filed)(mlDMA) = nullptr;  // it stands on file
  void (*copied)() = nullptr;      // the record on the screen has become the beginning of a new one
};

// What such a screen knows of its record.
constexpr std::size_t most_card_fields = 160;
struct card_block {
  const master_kind* kind;
  const card_screen* own;
  int prompts[most_card_fields];  // by the kind's fields
  int state;                      // prompt that tells what is going on
  mlDMA address;                  // 0: a new one
  bool complete;
  char number[40];       // that it has, or gets when it's filed
  bool asked_for;        // the screen was opened on this record, and ends with it
  record_buffer* shown;  // the screen's record as it was put up
};
card_block& current_cards();

int open_cards(const card_screen&);

bool is_card_changed();
bool may_abandon_card();  // asks before changes are lost
void show_card(mlDMA);    // in place of whatever is there, without a question
void tell_card_state(const char* text);
void go_to(int prompt, int line = 1);  // when the running function has returned
void refuse_card(const card_result&);  // tells why, and goes to the field at fault
// What lies there was posted to the account that it had then; its sales are taken off the new one. Asks.
bool may_change_stock_account();
// Lots of seed that have come by the pound keep the bushels that these made by the former weight.
void tell_which_keep_bushels(const std::string& lots, const std::string& former_weight);
// After the change is on file: what stands on the screen next.
enum class after_filing { blank, same, copy };
bool file_card_on_screen(after_filing);

namespace cards {
int number();
int look_up_link();
int list();
int drill_down();
int next();
int previous();
int clear();
int copy();
int file();
int delet();
int quit();
int keep_lines();
}

// The queue between the windows of the main thread and a task that takes its keys.
#pragma once
#include "pws.h"

struct queued_key {
  std::uint16_t code = 0, shift = 0;  // key_codes.h
  std::int16_t x = 0, y = 0;          // where the mouse was
  std::uint32_t typed_at = 0;         // clock_ms; 0: by a script, which waits until it's asked
};

// What is shown for less than this, nobody can have seen yet when he presses a key. Between two keys no hand
// is quicker than a scanner.
constexpr std::uint32_t reading_ms = 300, scanning_ms = 20;
bool has_been_seen(PWS*);  // the screen as it is: it has waited long enough for the next key

void put_key(PWS*, const queued_key&);  // at the end, and wakes the task; there is always room
bool take_key(PWS*, queued_key*);       // the first one; sets mousex and mousey. False: there's none
queued_key typed_ahead(PWS*, int behind);  // of the keyboard, behind so many; it stays. Code 0: there's none
bool has_queued(PWS*, int code);        // somewhere in it
bool user_goes_on(PWS*);                // a key or a click waits; that the mouse moves doesn't count
bool drop_first_key(PWS*, int code);    // if it's this one; moves of the mouse don't count
void drop_keys_up_to(PWS*, int code);   // and this one with them; none, if it isn't there
void drop_keys(PWS*);                   // all of them
void let_go_of_button(PWS*);  // its release went to what lies over the screen, which would go on dragging
void hand_on_keys(PWS* from, PWS* to);  // what was typed ahead; the mouse means the screen that it was over

// For whoever opens something over the screen: a question, a message, a list. Who types on hasn't seen it
// yet. What he typed before he could, and what follows that, is text for a field or the menu: neither the Y
// of "yoder" nor the Enter behind it may answer. A single key that he repeats does: he meant it, and has
// heard the bell.
struct blind_typing {
  bool goes_on(const queued_key&);  // the key is used up
  bool follows_text(const queued_key&) const;
  bool is_early(const queued_key&) const;
  void note(int code);  // neither was this one an answer
  std::uint32_t shown_at = clock_ms(), last = 0;
  int single = 0;
  bool has_text = false;  // not only an Enter

 private:
  bool types_on() const;
};

// Boxes with a text over the window of a task. For the files of this library.
#pragma once
#include "popup_record.h"
#include "pws.h"

enum class box_kind : std::uint8_t { plain, warning, failure };

struct box_text {
  std::string text;  // with its markup; lines end with '\n'
  box_kind kind = box_kind::plain;
  int x = -1, y = -1;   // in the window, -1: in the middle
  bool on_top = false;  // instead: in a window of its own above all others
  bool aside = false;   // instead: out of the way of the field with the cursor
  bool must_be_read = false;  // nothing that is typed before one can see it closes it
  bool expected = false;      // its first answer may come with the text that is typed on behind it
};

// Where the task's messages appear: its own window, else the main window; null: nowhere.
window* window_for_messages(PWS*);

bool works_in_background(const PWS*);  // the calling thread, for a task whose window has another's keys

// Stays until close_box.
popup_record open_box(PWS*, const box_text&);
popup_record open_box_over(window*, box_text);  // whatever its task does; null: above all others
void close_box(popup_record&);

// Waits until the user has chosen a button, or typed one of `other_keys`. That key, or 0 after Esc. With one
// button a click anywhere on the box does.
struct box_button {
  std::string caption;
  int key;  // a letter in capitals
};
int choose_in_box(PWS*, const box_text&, const std::vector<box_button>&, int marked,
                  const char* other_keys = "");
int boxes_escaped();  // how many of those the user has closed with Esc so far, on the calling thread

char as_allowed(const char* allowed, char typed);  // as it is listed there, 0: it isn't; no list takes all

// Lets the user type a text under the question; false after Esc.
struct box_field {
  std::string text;          // as it is proposed, then as it was typed
  const char* allowed = "";  // only these characters; letters count in any case and come as written here
  std::size_t longest = 0;
  bool one_letter = false;  // the first one that is allowed ends it
  bool masked = false;
  bool selected = false;            // the first key replaces the proposal
  std::vector<box_button> buttons;  // before OK and Cancel; their keys count as typed
};
bool type_in_box(PWS*, const box_text&, box_field&);

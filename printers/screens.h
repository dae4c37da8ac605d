// What the library's screens bind (exports.cpp), and how they reach their fields: by label.
#pragma once
#include "screen/forms.h"
#include "slotio/slotio.h"
#include "table.h"

inline std::string shown_text_of(const char* label) { return item_text(0, pmtlbl(label), 1); }
inline void show_text(const char* label, const std::string& text) {
  occ_put_text2(0, pmtlbl(label), 1, text.c_str());
}
inline bool is_checked(const char* label) { return shown_text_of(label) == "X"; }
inline void show_check(const char* label, bool on) { show_text(label, on ? "X" : ""); }

bool may_set_up_printers();  // else the user is told
bool is_system_operator();
// A system operator, or who knows the supervisor password. Others are told so, and what they may do instead.
bool may_save_settings(const char* instead = "");

// definition_screen.cpp
int ptr_enter();
int load_checks();
int button_release();
void press_button(const std::string& name);
int papersize_listbox();

// selection.cpp
int paint_button_down();
int arrows();
int set_x();

// papers.cpp
struct paper_size {
  const char *name, *pattern;
  int width, length;
};
extern const std::vector<paper_size> paper_sizes;
const paper_size* paper_named(const std::string&);  // null: there is none

// fonts.cpp
void list_faces(const char* label);  // under this field
int display_fonts();
int file_fonts();
int show_font();
int leave_fonts();

// till_screen.cpp
int show_till();
int save_till();
int try_till();
int leave_till();

// The current database, companies, pick lists and drop-down lists.
#pragma once
#include "colours.h"
#include "mem_block.h"
#include "pick_list.h"

struct button_entry;

// Databases. A task works on its current one; slots are those of global_record.h.
int current_database();
int select_database(int database);        // gives the former one; 0: there is none open in that slot
const char* database_name(int database);  // the file's, without folder and extension; "" when closed
int find_database(const char* path);      // the slot in which a file is open, 0 none

// Others beside the company's own. They close when the last task that uses them has ended its screen.
int open_database(const char* path);  // makes it the current one; 0 when it can't be opened
void close_database(int database);    // the caller selects another one

// Another company of the same user. `folder` is where it lies when `name` doesn't tell.
int switch_company(const char* name, const char* folder);  // the number of the database that is current now
void restore_company();                                    // back to the one from before the first switch
void end_task_databases();                                 // before and after each screen

// Its database, with System Defaults. `family`: "seed", or "" for a standard company
// (library/seed/README.md).
bool new_company(const char* path, const char* name, const char* family = "");
int import_table_definition(int database, const char* table, const char* library);
void ini_G_dataset();

// The list that opens under a field. Its entries are "code; - {description}", or codes alone; what stands in
// [[ ]] isn't shown, and ";" is the empty choice. Several entries in one text are separated by 0xFE.
//
//   droplist_add(drop_list::first_title, "Wage Code - Desc", m->code);
//   droplist_add(drop_list::entry, "H; - {Hours}", m->code);
//
// The first call replaces the list that the screen's definition brings. Gives the number of entries. The
// field is a `list` in its screen, and takes any text unless it binds `changed:screen.take_choice`.
namespace drop_list {
constexpr int first = 1, entry = 4, further = 8, only = 9, title = 32, first_title = 33;  // odd: a new list
}
int droplist_add(int kind, const char* text, int prompt = 0);  // 0: the current one

// Turns what was typed into the code that is, or else begins, so, or whose meaning does. False: there is
// none.
bool droplist_complete(int prompt, char* typed, int max);

// Opens that of lbxprompt in line lbxline and waits. A choice becomes the field's text, and reqevent Enter;
// without one reqevent is 53. An empty list doesn't open.
void listbox_hook();

void hot_prompt_hook(button_entry* button, const colour_block* colours, int part);

// The list of rows from which the user picks (pick_list.h). One over a table that may be large is told by its
// indexes: see pick_source.h. Another is filled row by row, and is open from the first row on. picklist_show
// waits while there are some hundred rows beyond those in sight, so the loop reads only as far as he goes:
//
//   list.texts[0] = name;                               for each record
//   list.row_value = address;                           never 0
//   picklist_show(&list);                               the texts are copied
//   if (list.state & pick_state::stopped) break;        the user has picked already
//   ...
//   if (const std::uint64_t chosen = picklist_choose(&list)) ...
void picklist_begin(pick_list*);  // not needed: opens it before there is a row
void picklist_show(pick_list*);

// Completes the list, or shows a complete one again, and waits: the row's value, 0 none. Where rows may be
// marked each new mark ends it too, with `mark_changed` set, so that the caller can count and show it again.
std::uint64_t picklist_choose(pick_list*, bool* mark_changed = nullptr);
void print_end_hook();  // closes what the task has left open; it has picked nothing

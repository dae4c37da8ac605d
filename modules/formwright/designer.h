// The screen "RG REPORT", on which a user lays out a report. What she fills in is a report_definition
// (support/reportgen), whose fields are the screen's prompts. The preview, the checks and the files all work
// on that; this module brings it from the screen and back, and does what needs keys, lists and windows.
#pragma once
#include <set>
#include "pws.h"
#include "reportgen/definition.h"
#include "reportgen/layout.h"
#include "reportgen/lookup.h"
#include "reportgen/references.h"

// Each open designer has its own.
struct designer_state {
  data_lookup lookup;
  int database = 0;
  std::string kept_text;               // field 3, which outlasts the clearing of the screen
  std::vector<std::string> directory;  // names of the report files in the folder
  std::string listed_folder;
  int current_file = 0;                   // in that list, from 1; 0 none
  std::string known_path, known_text;     // the file that may be replaced without asking, as it was seen
  bool changed = false, loaded = false;   // since it was filed; a filed one is on the screen
  bool busy = false;                      // a question is open, or the report is being filed
  std::string chosen_file, chosen_field;  // in the lists of data
  int copied_page = 0;                    // of the subtotals

  // What was proposed (proposals.h)
  report_definition settled;                // the report at that time
  std::string leaves_out_voided_of;         // documents of this file
  bool filters_wait = false;                // that leave them out, until the user has typed his own
  std::vector<std::string> proposed_order;  // data that it's sorted by
  std::set<std::string> own_order;          // and what the user sorts by himself

  // The preview
  int scroll_column = 0, scroll_row = 0;
  bool margins = false;  // it fills the window
  std::string painted;   // what it shows: nothing is painted twice

  // The trial of the launch screen
  bool trying = false, built = false;
  std::vector<std::string> asked_records;  // by its prompts
  std::string painted_help;
};
designer_state& state();
designer_state* state_of(const PWS*);  // null: that task has no designer
void end_state();

// The screen's fields. A definition brings its subtotal pages along.
report_definition definition_on_screen();
report_definition definition_as_filled();  // without places that nobody has given
void show_definition(const report_definition&);
std::string screen_text(int field, int line = 1);
void put_screen_text(int field, int line, const std::string&);

void tell(const std::string& text, int row = 16, int column = 18);  // an error, which closes by itself
void go_to(int prompt, int line = 1);
void to_first_lines(int from = 1, int to = report_field::count);  // of the lists among these fields
bool may_read(const std::string& file);                           // its data, for reports
void add_mode();      // the words at the top say that the report is new
void blank_report();  // the empty screen of one
std::string report_path(const char* extension);  // of the report on the screen
void note_known_file(const std::string& path);
void note_change();
void settle_proposals();  // what is on the screen now stays as it is
void note_selection();    // likewise, of a report that was just opened
void follow_mouse(const std::function<void(int right, int down)>& moved);  // until its button is let go

data_words words_here(const designer_state&);  // by which the data on the screen is known
std::string choose_data(designer_state&);      // from the lists of files and fields; "": none

// Exports --------------------------------------------------------------------------------------------------

int ini_G_formwright();
int quit();
int setkey();
int clear();
int next();
int previous();
int group();
int delet();
int file();
int did_it_change();
int working_dir();

int filename();
int green_dot();
int chk_row_col();
int follow_lines();  // that were put in, copied or deleted
int doldol_res();
int resolve_index();
int test_compil();

int get_subtot();
void rg_load_subtot(int page);
void follow_launch_fields(const std::function<int(int)>& place_now);  // with all texts that ask for one
void follow_code_sections(int first, const std::function<int(int)>& place_now);
std::string without_zeros(std::string shape);  // as spreadsheets write them
void give_places(subtotal_page&);  // what is printed stands somewhere: in row 1 and column 1

int paint_page();
int idle_paint();
int nextpage();
int plus_minus();
int change_margins();
int drag_window();

int load_sample_screen();
int prompt_action();
int place_prompt();
int show_screen();
int load_screen();
int arrow_keys();
int move_help();
int paint_help();
int enter_help();
int did_help_chg();

void formwright2_display(const std::string& path);  // a definition file onto the screen

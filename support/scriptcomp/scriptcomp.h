// ZEX, the language of print and report programs (library/reports/README.md): its compiler and run time.
// The runner (runner/runner.h) finds programs and calls this for them.
//
//   char error[200];
//   zex_program* p = zex_compile(text, error, 199);      null: "line 12: endwhile without while"
//   zex_run_main(p);                                     up to its screen( call
//   zex_run_entry(p, 2);                                 the third line of its entry table
//   zex_run_main(p);                                     the rest
//   zex_free(p);
//
// A program runs on the calling task, with that task's database and report area. Faults at run time are told
// to the user with their line; none leaves the program.
#pragma once
#include "bindings.h"

struct zex_program;

zex_program* zex_compile(const char* text, char* error, int error_max);
const char* zex_screen_name(const zex_program*);  // of its launch screen, "" when it has none
void zex_free(zex_program*);                      // with its selections and the databases that it opened

// How a run came to its end. A stopped one was cancelled, or had a fault that it couldn't pass over.
namespace zex_result {
enum : int { returned, ended, waits_for_screen, stopped };
}
int zex_run_main(zex_program*);
int zex_run_entry(zex_program*, int entry);  // one that it lacks does nothing
void zex_run_section(zex_program*, int section);

// From now on runs stop after so many statements in all.
void zex_limit_steps(zex_program*, std::int64_t steps);

// `watcher` is called before each line is carried out.
enum class zex_watch { step, run_on, stop };
void zex_trace(zex_program*, zex_watch (*watcher)(int line, const char* text));

// Programs in a database's directory of names, and in files. A stored one replaces that of the same name, but
// for its caption: with one it stands in the menu.
bool store_program(int database, const char* name, const char* source_path, const std::string& text);
bool read_stored_program(int database, const char* name, std::string* text);
bool put_program_caption(int database, const char* name, const char* caption);
struct offered_program {
  std::string name, caption;
};
std::vector<offered_program> offered_programs(int database);  // by caption
bool read_program_file(const char* path, std::string* text);  // only what ends in ".R$G"

// For the report designer, whose thread has one scope of names ---------------------------------------------

// One statement. A declaration adds its names; anything else is checked and typed (scripttypes.h),
// and nothing runs. Not 0: it compiles. Silent, but while a script_trial lives on the calling thread.
int script_compile(int database, const char* statement);
struct script_trial {
  script_trial();
  ~script_trial();
};

// While it lives the thread has a scope of its own for it.
struct script_names {
  script_names();
  ~script_names();
  script_names(const script_names&) = delete;

 private:
  struct kept;
  std::unique_ptr<kept> before;
};

// Both empty the scope. With 1 the file that request_text names is then compiled and stored in the task's
// database; an error is told, and its line left in the global record's run_word.
void script_reset(int what);
void script_release();

// "PROMPT 05 OF RG_REPORT", "FIELD x OF f", "RELATION x OF f", "INDEX x OF f". 0: there is none.
int script_item_number(int database, const char* reference);

// Position, from 1, of the bracket, quote or "$" that closes the first character. 0: none.
int script_match_pair(const char* text);

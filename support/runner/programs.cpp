// Finding programs and starting them.
#include <list>
#include <map>
#include "alerts/alerts.h"
#include "bookkit/company.h"
#include "corekit/corekit.h"
#include "dataset/dataset.h"
#include "global_record.h"
#include "platform/main_thread.h"
#include "record/directory.h"
#include "reportgen/generator.h"
#include "running.h"
#include "screen/screen.h"
#include "stepper/stepper.h"
#include "tables/dd.h"
#include "textops/textops.h"

static global_record& global = *get_global_record();

// Finding --------------------------------------------------------------------------------------------------

namespace {
struct built_in_programs {
  owner_lock lock;
  std::map<std::string, std::pair<program_entry, program_section>> by_name;
};
// Made at the first call, so a module may register before the statics of this file are set up.
built_in_programs& built_in() {  // others register while they are being loaded
  static built_in_programs all;
  return all;
}
}

// Names are kept in capitals, as find_built_in looks them up; registering a name again replaces
// its entries.
void runner_register(const char* name, program_entry entry, program_section section) {
  const lock_scope hold(built_in().lock);
  built_in().by_name[in_capitals(name)] = {entry, section};
}

static bool find_built_in(running_program& p) {
  const lock_scope hold(built_in().lock);
  const auto found = built_in().by_name.find(in_capitals(p.name));
  if (found == built_in().by_name.end()) return false;
  std::tie(p.entry, p.section) = found->second;
  return true;
}

// A name with a slash or backslash is read as a file at that path. A plain name is sought among
// the stored programs of the own company, then of the others, then as a file in the company's
// folder; one that ends in .R$G goes straight to that folder.
static bool find_text(const std::string& name, std::string* text) {
  const bool has_extension = in_capitals(name).ends_with(".R$G");
  const std::string file = has_extension ? name : name + ".R$G";
  if (name.find_first_of("\\/") != std::string::npos) return read_program_file(file.c_str(), text);
  const int own = current_database();
  if (!has_extension) {
    if (read_stored_program(own, name.c_str(), text)) return true;
    // next_database gives the next number from db + 1 on, and 0 ends the loop.
    for (int db = 0; (db = next_database(db + 1));)
      if (db != own && read_stored_program(db, name.c_str(), text)) return true;
  }
  return read_program_file((company_folder(own) + file).c_str(), text);
}

static bool has_screen(const std::string& name) {
  for (int db = 0; (db = next_database(db + 1));)
    if (find_in_directory(db, name.c_str(), dd::type::screen)) return true;
  return false;
}

// Built-in programs go before texts of the same name. Null with *faulty false means not found;
// with true, the text didn't compile and the user has been told, so callers show no second
// message.
program_ptr find_program(const std::string& name, bool* faulty) {
  auto p = std::make_unique<running_program>();
  p->name = name;
  *faulty = false;
  if (find_built_in(*p)) {
    if (has_screen(name)) p->screen = in_capitals(name);
    return p;
  }
  std::string text;
  if (!find_text(name, &text)) return nullptr;
  text = with_current_program(text, current_database());
  char error[300];
  p->compiled.reset(zex_compile(text.c_str(), error, sizeof error - 1));
  if (!p->compiled) {
    *faulty = true;
    show_alert(alert::warning, ("Program " + name + ", " + error).c_str());
    return nullptr;
  }
  p->screen = in_capitals(zex_screen_name(p->compiled.get()));
  return p;
}

// From the caller's task to that of the launch screen ------------------------------------------------------

namespace {
// `by` is the task that opens the launch screen, thus the parent of the one that takes the
// program. An emptied `program` is the sign that it was taken.
struct offer {
  const PWS* by;
  program_ptr program;
};
owner_lock offers_lock;
std::list<offer> offers;
}

program_ptr take_offered_program() {
  const PWS* task = current_pws();
  const lock_scope hold(offers_lock);
  for (offer& o : offers)
    if (o.by == task->parent_pws && o.program && o.program->screen == in_capitals(task->screen_name)) {
      // Waking before the move is no race: the opener's test needs the same lock, which is held
      // until the program has been moved out. The entry itself is left for the opener to erase.
      wake(&o);
      return std::move(o.program);
    }
  return nullptr;
}

// The screen's first function takes the program. One that lacks it would keep the caller waiting, hence the
// limit.
static bool open_launch_screen(program_ptr p, bool wait) {
  constexpr int longest_start_ms = 10000;
  PWS* const task = current_pws();
  const std::string name = p->screen;
  // A list keeps `mine` valid while other tasks add and erase offers, and the entry's address is
  // what wait_until and wake have in common.
  const auto mine = [&] {
    const lock_scope hold(offers_lock);
    return offers.insert(offers.end(), {task, std::move(p)});
  }();
  const auto taken = [&] {
    const lock_scope hold(offers_lock);
    return !mine->program;
  };
  const PWS* const last_child = task->child_pws;
  screen(opened::by_name | (wait ? opened::waits : opened::beside), 1, 0, name.c_str());
  // A new child task shows that the screen did open. The ten seconds are for a screen opened
  // beside the caller; otherwise the limit is 0.
  const bool opened = task->child_pws != last_child;
  const bool started = wait_until(&*mine, taken, opened && !wait ? longest_start_ms : 0);
  const lock_scope hold(offers_lock);
  // A program nobody took comes back here and is destroyed with `p`, after the lock is released.
  p = std::move(mine->program);
  offers.erase(mine);
  return started || opened;
}

// Starting -------------------------------------------------------------------------------------------------

int start_program() {
  // The request is a name, then 0xFE and options. "ABC", 0xFF, "D", 0xFE, "-L" becomes "ABC/D"
  // with option -L, thus program ABC, traced and at once. 0xFF must be replaced before "/D" is
  // looked for, and the options copied before the name is cut.
  PWS* const task = current_pws();
  const bool wait = !task->popup_word;
  char name[sizeof task->request_text];
  text_copy_list(name, task->request_text, sizeof name - 1);
  text_replace_char(name, '\xFF', '/');  // as screens hand it over
  const std::string options = in_capitals(name + std::strcspn(name, "\xFE"));
  name[std::strcspn(name, "\xFE")] = 0;
  const bool debug = in_capitals(text_trim(name)).ends_with("/D");
  if (debug) name[std::strlen(name) - 2] = 0;

  bool faulty;
  program_ptr p = find_program(name, &faulty);
  // A name without a program may still be a plain screen. A faulty program doesn't fall back to
  // it.
  if (!p && !faulty && has_screen(name)) {
    screen(opened::by_name | (wait ? opened::waits : 0), 1, 0, name);
    return 1;
  }
  if (!p) {
    if (!faulty) show_alert(alert::warning, (std::string("Program not found: ") + name).c_str());
    return 0;
  }
  if (debug && p->compiled) zex_trace(p->compiled.get(), ask_next_step);
  p->at_once = options.find("-L") != std::string::npos;
  // The menu's thread serves all windows: no key could cancel a program that runs there.
  p->is_guest =
      p->screen.empty() && p->compiled && on_main_thread() && global.global_flags & state_bit::menu_running;
  // Borrowing a screen has to follow the test for an empty one above and precede the one below,
  // which then sends the guest to a launch screen with a task of its own.
  if (p->is_guest) p->screen = "RG_REPORT";
  if (!p->screen.empty()) return open_launch_screen(std::move(p), wait);
  // Without a screen the program runs within the caller's task, and this returns when it has
  // ended.
  run_without_screen(std::move(p));
  return 1;
}

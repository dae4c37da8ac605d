// The functions that stored screens are bound to: whether all are there, those that run on all screens,
// and those that run beside the menu.
#include <optional>
#include "alerts/alerts.h"
#include "corekit/corekit.h"
#include "event_list.h"
#include "exports.h"
#include "global_record.h"
#include "platform/main_thread.h"
#include "record/directory.h"
#include "screen/screen.h"
#include "screen/workspace.h"
#include "slotio/slotio.h"
#include "tables.h"
#include "tables/dd.h"
#include "tables/screen.h"
#include "textops/textops.h"

// Checks that the functions named in stored screens exist, and brings two stored definitions to
// work: the lists of global functions and a task beside the menu. missing_functions walks the
// screens of one database through its number index and counts the pairs that find_export doesn't
// know. The others get their screen from definition_of, which asks the databases in turn.
// begin_menu_task leaves its task in menu_task, where end_menu_task looks for it.
static global_record& global = *get_global_record();

namespace {

// The items of two lists side by side: module numbers and function numbers.
int count_missing(const char* screen_name, const char* modules, const char* functions) {
  // Either byte ends an item. With modules 12, 0, 7 and functions 3, 4, 9 the pairs 12, 3 and 7, 9
  // are looked up; the middle one is passed over.
  constexpr char ends[] = "\xFE\xFF";
  int missing = 0;
  for (;;) {
    const int module = std::atoi(modules), function = std::atoi(functions);
    if (module > 0 && function > 0 && !find_export(module, function)) {
      char text[200];
      std::snprintf(text, sizeof text, "The screen %.60s is bound to a function that isn't there: %d, %d",
                    screen_name, module, function);
      log_line(text);
      ++missing;
    }
    modules += std::strcspn(modules, ends);
    functions += std::strcspn(functions, ends);
    // Tested after the pair is checked, so the last pair counts too; the rest of a longer list is
    // ignored.
    if (!*modules || !*functions) return missing;
    ++modules;
    ++functions;
  }
}

int count_missing(const record_buffer* definition) {
  using columns = screen::text;
  const std::string name(occ_text(definition, columns::name, 1),
                         std::strcspn(occ_text(definition, columns::name, 1), "\xFF"));
  const auto check = [&](int modules, int functions) {
    const std::string first = occ_text(definition, modules, 0), second = occ_text(definition, functions, 0);
    return count_missing(name.c_str(), first.c_str(), second.c_str());
  };
  return check(columns::modules, columns::functions) +
         check(columns::prompt_modules, columns::prompt_functions);
}

}

int missing_functions(int db) {
  const index_handle numbers = global.slots[db].dd_index[dd::index::number];
  if (!numbers) return 0;
  std::uint8_t key[most_key_bytes + 8] = {};
  put_key_number(key, numbers, 1, dd::type::screen);
  const std::uint16_t type = dd::type::screen;
  int missing = 0;
  // Relies on both calls leaving the key they reached in key: the walk ends at the first that
  // doesn't start with the screen type.
  for (mlDMA at = ixbest(db, numbers, key); at && !std::memcmp(key, &type, sizeof type);
       at = ixstep(db, numbers, key, 1))
    if (const record_ptr definition{rcred(db, at)}) missing += count_missing(definition.get());
  return missing;
}

static record_ptr definition_of(const char* name) {
  record_ptr found;
  for (int db = 0; !found && (db = next_database(db + 1));)
    found = find_in_directory(db, name, dd::type::screen);
  return found;
}

void load_global_functions() {
  const record_ptr found = definition_of("GLOBAL");
  // list has to be a reference to an array, or sizeof would measure a pointer. Without a GLOBAL
  // screen the lists are emptied.
  const auto take = [&](auto& list, int column) {
    text_copy_list(list, found ? occ_text(found.get(), column, 0) : "", sizeof list - 1);
    text_replace_char(list, 0xFE, 0xFF);
  };
  take(global.global_modules, screen::text::modules);
  take(global.global_functions, screen::text::functions);
  take(global.global_arguments, screen::text::arguments);
  take(global.global_argument_texts, screen::text::argument_texts);
  take(global.global_masks, screen::text::masks);
}

static std::optional<in_use> menu_task;

void begin_menu_task() {
  constexpr const char* name = "MAIN MENU";
  const record_ptr found = definition_of(name);
  if (!found || fixed_int(found.get(), screen::fixed::header) & screen::header::menu) return;
  PWS* const main = current_pws();
  // A child_pws that differs afterwards is the sign that a task was opened.
  const PWS* const before = main->child_pws;
  const flag_scope unseen(main, flag::driven);
  screen(opened::by_name, 1, 0, name);
  const lock_scope hold(global.use_count_lock);
  if (main->child_pws != before && main->child_pws) menu_task.emplace(main->child_pws.load());
}

// A function that is at work finishes it in the name of the user who is leaving.
void end_menu_task() {
  constexpr std::uint32_t patience_ms = 5000;
  if (!menu_task) return;
  menu_task->task->raise(flag::closed);
  for (const std::uint32_t start = clock_ms();
       !menu_task->task->has(flag::ended) && clock_ms() - start < patience_ms;)
    serve_events(20);
  // After five seconds the task is let go even if it hasn't ended.
  menu_task.reset();
}

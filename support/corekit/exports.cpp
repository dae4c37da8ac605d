// The registry of exports, and calls by number and by name.
#include "exports.h"

#include "alerts/alerts.h"
#include "corekit.h"
#include "module_numbers.h"
#include "platform/locks.h"
#include "platform/plugins.h"
#include "pws.h"
#include "textops/textops.h"

namespace {
// Never changed once it is entered: whoever reads needs no lock.
struct module_entry {
  int number;
  std::string name;
  const module_table* table;
  // by_number has the export's number as its index, with null in the gaps; by_name is sorted for
  // the binary search in find_export.
  std::vector<const module_export*> by_number, by_name;
};

// Numbers run from 1 to 499. 0 is refused, so that module_number can use it for "none".
constexpr int most_modules = 500;
// An entry is complete before its pointer is stored here, so a reader sees either the old one or
// the whole new one.
std::atomic<const module_entry*> modules[most_modules];

bool sorts_before(const char* a, const char* b) { return text_compare_nocase(a, b) > 0; }
bool same(const char* a, const char* b) { return text_compare_nocase(a, b) == 0; }

// Drops a closing .DLL in either case: payment.dll becomes payment.
std::string plain_name(const char* module) {
  std::string name = module;
  if (name.size() > 4 && same(name.c_str() + name.size() - 4, ".DLL")) name.resize(name.size() - 4);
  return name;
}

// Modules that serve callers under a further name.
constexpr std::pair<const char*, const char*> other_names[] = {{"_grrc", "payment"}};

// Goes through all places in the order of their numbers. A further name is replaced first:
// _grrc.dll loses its ending and then becomes payment.
const module_entry* find_entry(const char* name) {
  std::string wanted = plain_name(name);
  for (const auto& [called, own] : other_names)
    if (same(called, wanted.c_str())) wanted = own;
  for (const auto& place : modules)
    if (const module_entry* m = place; m && same(m->name.c_str(), wanted.c_str())) return m;
  return nullptr;
}

// Warns once for each pair of numbers, so that a screen that calls a missing function again and
// again doesn't flood the user. Module 12 and function 7 are remembered as 12 * 65536 + 7 =
// 786439.
void report_missing(int module, int function) {
  static owner_lock lock;
  static std::vector<std::uint32_t> reported;
  const std::uint32_t pair = module << 16 | function;
  {
    lock_scope hold(lock);
    if (std::find(reported.begin(), reported.end(), pair) != reported.end()) return;
    reported.push_back(pair);
  }
  // The lock is released by now, so other threads needn't wait until the alert is answered.
  char text[60];
  std::snprintf(text, sizeof text, "Function not found: %d, %d", module, function);
  show_alert(alert::warning, text);
}
}

// Enters a module or replaces the one under that number; a number out of range is ignored. The
// table isn't copied, so it and its exports must stay in place for good.
void register_module(int number, const module_table* table) {
  if (number <= 0 || number >= most_modules) return;
  static std::vector<std::unique_ptr<module_entry>> all;  // those that were replaced may still be read
  static owner_lock lock;
  auto entry = std::make_unique<module_entry>();
  entry->number = number;
  entry->name = plain_name(table->name);
  entry->table = table;
  for (const module_export* e = table->exports; e < table->exports + table->count; ++e) {
    // Grows as needed: number 7 in an empty list makes eight places, 0 to 6 still null. If a
    // number comes twice the later export gets it, while both stay reachable by name.
    if (e->number >= static_cast<int>(entry->by_number.size())) entry->by_number.resize(e->number + 1);
    if (e->number >= 0) entry->by_number[e->number] = e;
    entry->by_name.push_back(e);
  }
  std::sort(entry->by_name.begin(), entry->by_name.end(),
            [](auto* a, auto* b) { return sorts_before(a->name, b->name); });
  // Keeps registrations apart from each other; readers don't take it.
  lock_scope hold(lock);
  modules[number] = entry.get();
  all.push_back(std::move(entry));
}

// A module that is missing disables its screens, no more.
void load_modules(const char* folder) {
  using exports_of = const module_table* (*)();
  for (const auto& module : module_numbers) {
    const std::string name = module.name;
    void* plugin = open_plugin((std::string(folder) + "/" + name + ".so").c_str());
    // A plugin is asked for module_exports. Without one, the program itself is searched for the
    // module's own name, as in corekit_exports.
    void* found =
        plugin ? find_symbol(plugin, "module_exports") : find_symbol(nullptr, (name + "_exports").c_str());
    if (found) register_module(module.number, reinterpret_cast<exports_of>(found)());
  }
}

const module_table* find_module(const char* module) {
  const module_entry* m = find_entry(module);
  return m ? m->table : nullptr;
}

const module_export* find_export(int module, int function) {
  const module_entry* m = module > 0 && module < most_modules ? modules[module].load() : nullptr;
  if (!m || function < 0 || function >= static_cast<int>(m->by_number.size())) return nullptr;
  return m->by_number[function];
}

const module_export* find_export(const char* module, const char* name) {
  const module_entry* m = find_entry(module);
  if (!m) return nullptr;
  const auto at = std::lower_bound(m->by_name.begin(), m->by_name.end(), name,
                                   [](auto* e, const char* wanted) { return sorts_before(e->name, wanted); });
  // lower_bound gives the place where the name would stand, which may hold another name or be the
  // end.
  return at != m->by_name.end() && same((*at)->name, name) ? *at : nullptr;
}

int module_number(const char* module) {
  const module_entry* m = find_entry(module);
  return m ? m->number : 0;
}

// The dispatcher has counted the call in dispatch_busy, which falls on every way out.
int exec_prompt_entry(PWS* task) {
  // Its destructor does the clearing up, also when the export throws; then the request text is
  // emptied as well. The count falls before the wake, so that whoever waits for it finds the new
  // value.
  struct running {
    PWS* task;
    bool returned = false;
    ~running() {
      if (!returned) task->request_text[0] = 0;
      function_has_ended(task);
      --task->dispatch_busy;
      wake(&task->dispatch_busy);
    }
  } now{task};
  const module_export* entry = find_export(task->call_module, task->call_function);
  if (!entry) report_missing(task->call_module, task->call_function);
  const int result = entry ? entry->function() : 0;
  now.returned = true;
  return result;
}

// An empty name only asks whether the module is there. 1 means not found; the export's own result
// is dropped.
int call_export(const char* module, const char* name, const char* argument) {
  if (!*name) return module_number(module) ? 0 : 1;
  const module_export* entry = find_export(module, name);
  if (!entry) return 1;
  if (!argument || !*argument) {
    entry->function();
    return 0;
  }
  // The argument travels in the task's request text. The destructor puts the former text back even
  // if the export throws, so a caller that is itself running on a request keeps its own.
  struct with_argument {
    PWS* task = current_pws();
    std::string before = task->request_text;
    ~with_argument() { text_copy_list(task->request_text, before.c_str(), sizeof task->request_text - 1); }
  } lent;
  text_copy_list(lent.task->request_text, argument, sizeof lent.task->request_text - 1);
  entry->function();
  return 0;
}

// What a module or library offers to screens and to other modules: one table of numbered, named functions.
// They take no arguments and work on the calling task; event_list.h tells when they run, and that their
// result hardly ever counts. Numbers are append-only: stored screens name them. A plug-in ends with:
//
//   constexpr module_export exports[] = {{1, "ini", ini}, {2, "file", file}};        voucher.file on a screen
//   constexpr module_label labels[] = {{"NU"}, {"AM"}};              the build demands them of its screens
//   constexpr module_table table{"voucher", exports, std::size(exports), labels, std::size(labels)};
//   extern "C" [[gnu::visibility("default")]] const module_table* module_exports() { return &table; }
//
// Its name is that of its folder, and stands in module_numbers.h. A library whose functions screens may bind
// calls the last one NAME_exports. Modules call each other by name: call_export of corekit/corekit.h.
#pragma once

struct module_export {
  int number;
  const char* name;
  int (*function)();
};

// A prompt that the module looks for on its screen. `behind`: how many further values it keeps in the prompts
// right behind that one, as the centres behind an account.
struct module_label {
  const char* name;
  int behind = 0;
  bool optional = false;
};

struct module_table {
  const char* name;
  const module_export* exports;
  int count;
  const module_label* labels = nullptr;
  int label_count = 0;
};

// Registers all modules that there are, under the numbers of module_numbers.h. `folder` holds the plug-ins.
void load_modules(const char* folder);

void register_module(int module_number, const module_table* table);
const module_export* find_export(int module_number, int function_number);
const module_export* find_export(const char* module, const char* name);  // letter case and ".DLL" are ignored
int module_number(const char* module);                                   // 0: not loaded
const module_table* find_module(const char* module);                     // null: not loaded

// What a module or library offers to screens and to other modules: one table of numbered, named functions.
// They take no arguments and work on the calling task. Numbers are append-only: stored screens name them.
#pragma once

struct module_export {
  int number;
  const char* name;
  int (*function)();
};

struct module_table {
  const char* name;
  const module_export* exports;
  int count;
};

// Every plug-in exports this function.
//   extern "C" const module_table* module_exports();

void register_module(int module_number, const module_table* table);
const module_export* find_export(int module_number, int function_number);
const module_export* find_export(const char* module, const char* name);  // letter case and ".DLL" are ignored
int module_number(const char* module);                                   // 0: not loaded

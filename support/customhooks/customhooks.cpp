/*
 * Looks handlers up by name in the registry at each call, so one registered later is found.
 */
#include "customhooks.h"
#include "exports.h"

static const module_export* hook_named(const char* name) { return find_export("customhooks", name); }

int has_hook(const char* name) { return hook_named(name) != nullptr; }

int run_hook(const char* name) {
  const module_export* const hook = hook_named(name);
  return hook ? hook->function() : 0;
}

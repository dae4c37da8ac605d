#include "plugins.h"

#include <dlfcn.h>

// Functions that no library has yet only fail when they're called.
void* open_plugin(const char* path) { return dlopen(path, RTLD_LAZY | RTLD_LOCAL); }

void* find_symbol(void* plugin, const char* name) { return dlsym(plugin ? plugin : RTLD_DEFAULT, name); }

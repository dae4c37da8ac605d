// What screens may bind to their fields and keys.
#include "exports.h"

#include "global_record.h"
#include "keyin.h"
#include "textops/textops.h"

namespace {

int version_info() {
  global_record& global = *get_global_record();
  text_copy_max(global.version_tag, "NONE", sizeof global.version_tag - 1);
  global.version_bits |= 1;
  return 0;
}

template <auto function>
int done() {
  function();
  return 0;
}

constexpr module_export exports[] = {
    {1, "ini_G_keyin", done<ini_G_keyin>},
    {2, "version_info", version_info},
    {3, "help", done<help>},
    {4, "unhelp", unhelp},
    {5, "rehelp", done<rehelp>},
    {6, "mousehelp", done<mousehelp>},
    {7, "auto_mode_on", auto_mode_on},
    {8, "wait_for_key", done<wait_for_key>},
    {9, "remove_keystrokes", done<remove_keystrokes>},
    {10, "reset_ctrlc", done<reset_ctrlc>},
};
constexpr module_table table{"keyin", exports, std::size(exports)};

}

extern "C" const module_table* keyin_exports() { return &table; }

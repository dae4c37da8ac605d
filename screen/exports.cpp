// What screens may bind to events without a module.
#include "exports.h"

#include "bookkit/bookkit.h"
#include "pws.h"
#include "screen.h"

template <void (*function)()>
static int done() {
  function();
  return 0;
}

static int show_page() { return screen_page(current_pws()->call_argument); }

static int launch_named() {
  launch(current_pws()->request_text, 0, 0);
  return 0;
}

static constexpr module_export exports[] = {
    {1, "vert_scrollbar_block", done<vert_scrollbar_block>},
    {2, "show_page", show_page},
    {3, "launch", launch_named},
    {4, "menu", done<menu>},
    {5, "to_last_prompt", done<to_last_prompt>},
    {6, "popscreen", popscreen},
    {7, "stop_funcs", stop_funcs},
};
static constexpr module_table table{"screen", exports, std::size(exports)};

extern "C" const module_table* screen_exports() { return &table; }

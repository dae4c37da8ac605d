/*
 * Hands the module's functions to the host as one table, in which each row ties a number and a
 * name to a function without parameters that returns an int.
 */
#include "exports.h"
#include "designer.h"

// The table needs a function that returns an int, and end_state returns nothing.
static int end() {
  end_state();
  return 0;
}

static constexpr module_export exports[] = {
    {1, "ini_G_formwright", ini_G_formwright},
    {2, "quit", quit},
    {3, "setkey", setkey},
    {4, "clear", clear},
    {5, "next", next},
    {6, "previous", previous},
    {7, "group", group},
    {8, "delet", delet},
    {9, "file", file},
    {10, "did_it_change", did_it_change},
    {11, "working_dir", working_dir},
    {12, "filename", filename},
    {13, "green_dot", green_dot},
    {14, "chk_row_col", chk_row_col},
    {15, "doldol_res", doldol_res},
    {16, "resolve_index", resolve_index},
    {17, "test_compil", test_compil},
    {18, "get_subtot", get_subtot},
    {19, "paint_page", paint_page},
    {20, "idle_paint", idle_paint},
    {21, "nextpage", nextpage},
    {22, "plus_minus", plus_minus},
    {23, "change_margins", change_margins},
    {24, "drag_window", drag_window},
    {25, "load_sample_screen", load_sample_screen},
    {26, "prompt_action", prompt_action},
    {27, "show_screen", show_screen},
    {28, "load_screen", load_screen},
    {29, "arrow_keys", arrow_keys},
    {30, "paint_help", paint_help},
    {31, "enter_help", enter_help},
    {32, "did_help_chg", did_help_chg},
    {33, "end", end},
    {34, "move_help", move_help},
    {35, "place_prompt", place_prompt},
    {36, "follow_lines", follow_lines},
};
// The count is taken from the array, so a new row needs no second change.
static constexpr module_table table{"formwright", exports, std::size(exports)};

// C linkage keeps the name unmangled and the attribute keeps it visible, so that it can be looked
// up by name. The table is static and outlasts the call.
extern "C" [[gnu::visibility("default")]] const module_table* module_exports() { return &table; }

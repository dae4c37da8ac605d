// What screens may bind to their fields.
#include "exports.h"

#include "common.h"
#include "dataset/dataset.h"
#include "selections.h"

using namespace get;

namespace {

// Wraps a function without arguments for the table. Its result is dropped, such as the record that
// getar gives: the screen gets 0 either way.
template <auto function>
int done() {
  function();
  return 0;
}

// Unlike done, this hands on what superhelp returns, so key::f1 still reaches the caller.
template <int kind>
int drill_to() {
  return superhelp(current_database(), kind);
}

// Bound by themselves, the look-ups take an empty field, and keep what they have found as the field's value.
template <class look_up>
void look_up_value(look_up find) {
  PWS* const task = current_pws();
  // Read before find(), which may write a code into edit_text: afterwards an empty field can't be
  // told from a filled one.
  const bool looks_around = star_typed(task, 0) && !*task->edit_text;
  const mlDMA found = find();
  // Such a key makes the look-up give 0 without looking. Storing that would cost an untouched
  // field its record; a changed text no longer fits the old value, so there the 0 goes in.
  if (leaves_by_key(task) && !task->has(flag::changed)) return;
  if (!found && looks_around) return take_star_back(task);
  occ_put_value(0, task->curprompt, std::max<int>(task->curline, 1), found);
}

void name_field() {  // the argument is the name_kind
  look_up_value([] { return getnam(look_up::empty_ok, current_pws()->call_argument); });
}

void account_field() {
  look_up_value([] { return getgl(look_up::empty_ok, nullptr); });
}

void item_field() {
  look_up_value([] { return getinv(look_up::empty_ok, nullptr, nullptr, nullptr, nullptr, nullptr); });
}

void version_info() {
  text_copy_max(global.version_tag, "NONE", sizeof global.version_tag - 1);
  global.version_bits |= 1;
}

// The request text is the prefix of the forms. The -1 of FillStyleBox for a missing form file ends
// here.
void form_list() { FillStyleBox(current_pws()->request_text, current_pws()->curprompt); }

// The names are what screens bind, and may differ from the function behind them: "getnam" runs
// name_field, which also stores the value. shelp_any fits without a wrapper.
constexpr module_export exports[] = {
    {1, "ini_G_get", done<ini_G_get>},
    {2, "version_info", done<version_info>},
    {3, "getnam", done<name_field>},
    {4, "getar", done<getar>},
    {5, "getap", done<getap>},
    {6, "getemp", done<getemp>},
    {7, "getgl", done<account_field>},
    {8, "getinv", done<item_field>},
    {9, "showname", done<showname>},
    {10, "showname_emp", done<showname_emp>},
    {11, "showgl", done<showgl>},
    {12, "showjob", done<showjob>},
    {13, "showinv", done<showinv>},
    {14, "getfont", done<getfont>},
    {15, "FillStyleBox", done<form_list>},
    {16, "world_inventory_dir", done<world_inventory_dir>},
    {17, "AdjustJob", done<AdjustJob>},
    {18, "superhelp", drill_to<drill::named_screen>},
    {19, "shelp_any", shelp_any},
    {20, "shelp_gl", drill_to<drill::account>},
    {21, "shelp_inv", drill_to<drill::item>},
    {22, "shelp_name", drill_to<drill::name>},
    {23, "shelp_cust", drill_to<drill::customer>},
    {24, "shelp_vend", drill_to<drill::vendor>},
    {25, "shelp_emp", drill_to<drill::employee>},
    {26, "shelp_invaux", drill_to<drill::mark>},
    {27, "shelp_vb", drill_to<drill::purchase>},
    {28, "shelp_vbv", drill_to<drill::vendors_number>},
    {29, "shelp_bq", drill_to<drill::purchase_order>},
    {30, "shelp_ko", drill_to<drill::order>},
    {31, "shelp_cd", drill_to<drill::disbursement>},
    {32, "shelp_nv", drill_to<drill::invoice>},
    {33, "shelp_py", drill_to<drill::paycheck>},
    {34, "shelp_wg", drill_to<drill::time_ticket>},
    {35, "shelp_cr", drill_to<drill::receipt>},
    {36, "shelp_nvv", drill_to<drill::customers_number>},
    {37, "shelp_jn", drill_to<drill::journal>},
    {38, "look_up_selection", done<look_up_selection>},
};
constexpr module_table table{"get", exports, std::size(exports)};

}

// The table has static storage, so the caller gets a pointer that it mustn't free.
extern "C" const module_table* get_exports() { return &table; }

// What screens bind.
#include "exports.h"
#include "choice.h"
#include "global_record.h"
#include "rptout/rptout.h"
#include "screens.h"
#include "textops/textops.h"

namespace {

// The table is made anew before the list opens, so the user picks from fresh rows. The pick comes
// back as a key, which is looked up again; the result is empty where no row answers to that key,
// and both callers then leave things as they were.
std::optional<printer_row> picked_printer() {
  rebuild_printer_table();
  return printer_by_key(pick_printer(printer_table(), false));
}

// Into the current field, as "description, device". Whoever leaves the list without a printer changes
// nothing.
int getprinter() {
  PWS* const task = current_pws();
  if (const std::optional<printer_row> row = picked_printer())
    occ_put_text2(0, task->curprompt, task->curline, row->label().c_str());
  // Cleared whether or not a printer was picked.
  task->reqevent = 0;
  return 0;
}

// As the destination of the task's report.
int printer_directory() {
  if (const std::optional<printer_row> row = picked_printer()) rpt_setup(("P;" + row->label()).c_str());
  return 0;
}

int ptr_leave() {
  show_all_printers(false);
  return 0;
}

// The tag is cut to its field with room left for the final zero, and the bit is added to those
// already set.
int version_info() {
  global_record& global = *get_global_record();
  text_copy_max(global.version_tag, "NONE", sizeof global.version_tag - 1);
  global.version_bits |= 2;
  return 0;
}

// An entry needs a function that gives an int. Those that give nothing, such as set_landscape, are
// wrapped in a lambda without captures that returns 0.
constexpr module_export exports[] = {
    {1, "ptr_setup",
     [] {
       ptr_setup();
       return 0;
     }},
    {2, "ptr_enter", ptr_enter},
    {3, "ptr_leave", ptr_leave},
    {4, "load_checks", load_checks},
    {5, "button_release", button_release},
    {6, "papersize_listbox", papersize_listbox},
    {7, "getprinter", getprinter},
    {8, "PrinterDirectory", printer_directory},
    {9, "display_fonts", display_fonts},
    {10, "file_fonts", file_fonts},
    {11, "show_font", show_font},
    {12, "set_landscape",
     [] {
       set_landscape();
       return 0;
     }},
    {13, "reset_landscape",
     [] {
       reset_landscape();
       return 0;
     }},
    {14, "version_info", version_info},
    {15, "check_port", [] { return 0; }},
    {16, "show_till", show_till},
    {17, "save_till", save_till},
    {18, "try_till", try_till},
    {19, "paint_button_down", paint_button_down},
    {20, "arrows", arrows},
    {21, "set_x", set_x},
    {22, "paint_button_up",
     [] {
       prompt(prompt_op::normal, current_pws()->curprompt);
       return 0;
     }},
    {23, "leave_fonts", leave_fonts},
    {24, "leave_till", leave_till},
};
// The count comes from the array itself, so a new entry above needs no change here.
constexpr module_table table{"printers", exports, std::size(exports)};

}

extern "C" const module_table* printers_exports() { return &table; }

// What screens may bind, and what is called by name.
#include "exports.h"

#include "file_screens.h"
#include "preview.h"
#include "rptout.h"

// Gives a function of any return type the one shape the table takes: the result, if there is one,
// is dropped and the caller gets 0. Each function makes its own instance, so a plain pointer is
// enough.
template <auto function>
static int done() {
  function();
  return 0;
}

// For names that can still be called but have no work behind them.
static int nothing() { return 0; }

// reset_printer and is_printer_selected stand here without done, so that their own results reach
// the caller.
static constexpr module_export exports[] = {
    {1, "rpt_setup_pf", done<rpt_setup_pf>},
    {2, "load_disk_report", done<load_disk_report>},
    {3, "check_dup_filename", done<check_dup_filename>},
    {4, "print_file_continue", done<print_file_continue>},
    {5, "print_file_quit", done<print_file_quit>},
    {6, "process_altkeys", done<process_altkeys>},
    {7, "take_report", done<take_report>},
    {8, "show_report", done<show_report>},
    {9, "ini_G_rptout", done<ini_G_rptout>},
    {10, "ini_report", done<ini_report>},
    {11, "end_print", done<end_print>},
    {12, "kill_print", done<kill_print>},
    {13, "reset_printer", reset_printer},
    {14, "is_printer_selected", is_printer_selected},
    {15, "noerrormsg_on", done<noerrormsg_on>},
    {16, "noerrormsg_off", done<noerrormsg_off>},
    {17, "clearline", done<clearline>},
    {18, "pagesize", done<pagesize>},
    {19, "set_orig_pagesize", done<set_orig_pagesize>},
    {20, "align", nothing},
    {21, "idle_refresh", nothing},
    {22, "ptr_test", nothing},
    {23, "set_printer", nothing},
    {24, "zex_bmp", nothing},
};
static constexpr module_table table{"rptout", exports, std::size(exports)};

// The table is static, so the pointer stays good after the call.
extern "C" const module_table* rptout_exports() { return &table; }

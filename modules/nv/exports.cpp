// What screens and other modules call, by number and name.
#include "nv.h"

namespace {

// clang-format off
constexpr module_export exports[] = {
    // The life cycle
    // {1, "ini", },
    // {2, "quit", },
    // {3, "file", },
    // {4, "savefile", },
    // {5, "did_it_change", },
    // {6, "delet", },
    // {7, "credit_invoice", },
    // {8, "flag", },
    // {9, "invoice", },
    // {10, "date", },
    // {11, "update_nv_no", },
    // {12, "say_void", },
    // {13, "next", },
    // {14, "previous", },
    // {15, "group", },
    // {16, "setkey", },
    // {17, "clear", },
    // {18, "view", },
    // {19, "nv_mmd", },

    // Head, lines and totals
    {30, "name", name_field},
    {31, "account", account_field},
    {32, "terms", terms_field},
    {33, "order", order_field},
    {34, "purchase_invoice", purchase_invoice},
    {35, "cost_price_cols", cost_price_cols},
    {36, "inventory", inventory_field},
    {37, "quantity", quantity_field},
    {38, "show_cost", show_cost},
    {39, "PalletTag", pallet_tag},
    {40, "LineCode", line_code},
    {41, "nv_serial", nv_serial},
    {42, "serial_ini", serial_ini},
    {43, "serial_bar_code", serial_bar_code},
    {44, "serial_quit", serial_quit},
    {45, "serial_file", serial_file},
    {46, "calc_line_nv", [] { return calculate_line(invoice_block(), current_pws()->curline), 0; }},
    {47, "calc_screen_nv", [] { return calculate_totals(invoice_block(), totals{current_pws()->call_argument}), 0; }},
    {48, "follow_lines", follow_lines},
    {49, "superedit_tj", superedit_tj},
    {50, "launch_ship", launch_ship},
    {51, "weight_ini", weight_ini},
    {52, "weight_file", weight_file},

    // The till
    // {60, "by", },
    // {61, "OpenDrawer", },
    // {62, "operation", },
    // {63, "clippership", },
    // {64, "credit_sale", },
    // {65, "credit_return", },
    // {66, "credit_void", },
    // {67, "credit_adjust", },
    // {68, "credit_authorize", },
    // {69, "debit_sale", },
    // {70, "cc_setup", },
    // {71, "print", },
};
// clang-format on

}

extern "C" [[gnu::visibility("default")]] const module_table* module_exports() {
  static const module_table table{"nv", exports, std::size(exports), nv_labels, nv_label_count};
  return &table;
}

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
    {35, "cost_price_cols", cost_price_cols},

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

// Which screens bind what: library/floral/screens.
#include "exports.h"

#include "hooks.h"
#include "labels.h"

namespace {

// Has nothing to set up: register_prints() is called by the initialiser of prints_registered when
// the library is loaded.
int ini_qxm_hooks() { return 0; }

// clang-format off
constexpr module_export exports[] = {
    {1,  "ini_qxm_hooks", ini_qxm_hooks},
    {2,  "nursery_idle_func", nursery_idle_func},            // MAIN MENU

    {3,  "before_filing", before_filing},                    // KO
    {4,  "nursery_bq_setup", nursery_bq_setup},
    {5,  "nursery_ko_to_nv_setup", nursery_ko_to_nv_setup},  // KO and NV
    {6,  "leave_item", leave_item},                          // KO
    {8,  "delete_order", delete_order},
    {9,  "delete_invoice", delete_invoice},                  // NV

    {10, "ini_popup_1", ini_popup_1},
    {11, "accept_popup_1", accept_popup_1},
    {12, "partial_popup_1", partial_popup_1},
    {13, "quit_popup_1", quit_popup},
    {14, "ini_popup_2", ini_popup_2},
    {15, "popup_2_dots", popup_2_dots},
    {16, "accept_popup_2", accept_popup_2},
    {17, "quit_popup_2", quit_popup},
    {18, "ini_popup_3", show_labels},
    {19, "accept_popup_3", take_labels},
    {20, "ini_popup_4", show_labels},
    {21, "accept_popup_4", take_labels},

    {30, "ship_con_setup", ship_con_setup},                  // SHIPCON
    {31, "ship_con_file", ship_con_file},
    {32, "ship_con_quit", ship_con_quit},

    {40, "put_id_on_bq", put_id_on_bq},                      // BQ
    {41, "bq_qty_cols", bq_qty_cols},
    {42, "calc_freight", calc_freight},
    {46, "forget_box", forget_box},
    {48, "follow_freight", follow_freight},
    {43, "vb_qty_cols", vb_qty_cols},                        // VB
    {44, "vb_order", vb_order},
    {47, "vb_freight", vb_freight},
    {49, "follow_trucker", follow_trucker},
    {45, "make_freight_vb", make_freight_vb},

    {50, "make_label_printjob", make_label_printjob},        // PRT202
    {51, "label_chosen", label_chosen},

    {60, "build_inventory", build_inventory},                // BUILDINV

    {70, "pay_on_receipt", pay_on_receipt},                  // CR
};
// clang-format on

const bool prints_registered = [] {
  // The bool exists only to give this call an initialiser to run in, once per load. Globals of
  // other source files may not be constructed yet at that time, so register_prints() must not
  // depend on them.
  register_prints();
  return true;
}();

}

// C linkage keeps the name unmangled, so it can be looked up as plain module_exports, and the
// attribute keeps it visible where a build hides symbols by default.
extern "C" [[gnu::visibility("default")]] const module_table* module_exports() {
  // The numbers are no positions: 7 is skipped and 46 stands before 43, so a row is found by its
  // number or name. quit_popup, show_labels and take_labels each stand under two names, and a
  // change to one of them reaches both popups.
  static const module_table table{"_qxm_hooks", exports, std::size(exports)};
  return &table;
}

// What the nursery trade adds to the standard screens: orders that travel between a marketer and his
// nurseries, their labels, scanners and payment. `exports.cpp` tells which screen binds what.
#pragma once
#include "modules/document/document.h"
#include "screen/workspace.h"

// What runs before a module's own function of the field takes the document in hand for it: a colleague may
// have changed that since it was shown, and then it is shown anew around what was typed. False: it can't be
// changed.
inline bool is_in_hand(int module) {
  return document_edited(*static_cast<document_block*>(current_pws()->module_blocks[module]));
}

// sending.cpp: the marketer's order goes to its nurseries
int before_filing();
int nursery_bq_setup();
int leave_item();
int delete_order();

// idle.cpp: beside the main menu
int nursery_idle_func();

// popups.cpp
int ini_popup_1();
int accept_popup_1();
int partial_popup_1();
int quit_popup();
int ini_popup_2();
int popup_2_dots();
int accept_popup_2();
int show_labels();  // popups 3 and 4
int take_labels();

// converting.cpp: a nursery's order becomes an invoice with its papers
int nursery_ko_to_nv_setup();
int build_inventory();
int delete_invoice();

// shipping.cpp
int ship_con_setup();
int ship_con_file();
int ship_con_quit();

// freight.cpp
int put_id_on_bq();
int forget_box();
int bq_qty_cols();
int vb_qty_cols();
int vb_order();
int vb_freight();
int follow_trucker();
int calc_freight();
int follow_freight();
int make_freight_vb();

// labels.cpp
int make_label_printjob();
int label_chosen();

// paying.cpp
int pay_on_receipt();

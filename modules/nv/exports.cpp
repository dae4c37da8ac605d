// What screens and other modules call, by number and name.
#include "life.h"
#include "modules/document/bound.h"
#include "till.h"

namespace {

using on_invoice = document_exports<invoice_block>;

// The line is asked of current_pws() at the call, which leaves a function of the block alone, the
// form that on_invoice::call takes.
void calculate_current_line(nv_block& m) { calculate_line(m, current_pws()->curline); }
// Who corrects a floral firm's invoices goes from one number to the next.
void void_or_delete_invoice(nv_block& m) {
  if (m.at_till) return undo_sale(m);
  // Noted beforehand, because void_or_delete may empty working_record. Only a record that was
  // there and is gone afterwards leads on to the number field; if it is still there, or there was
  // none, nothing moves.
  const bool was_stored = m.working_record;
  void_or_delete(m);
  if (build.by_box && was_stored && !m.working_record) m.at.number.go();
}

// The number in call_argument becomes a totals value by a plain cast, so a caller must pass one
// that totals has.
void calculate_totals_as_asked(nv_block& m) { calculate_totals(m, totals{current_pws()->call_argument}); }

// The function is a template argument, so each instance is a plain function without parameters
// that the table can point to. The sale is fetched anew at each call.
template <int (*function)(const till_sale&)>
int by_card() {
  return function(sale_at_till());
}
// The result is 0 whatever tell_stray_cards finds.
int tell_of_stray_cards() {
  tell_stray_cards(invoice_block(), invoice_block().at_till);
  return 0;
}

// clang-format off
constexpr module_export exports[] = {
    // The life cycle
    {1, "ini", ini},
    {2, "quit", on_invoice::quit},
    {3, "file", on_invoice::call<file_document>},
    {4, "savefile", on_invoice::call<save_key>},
    {5, "did_it_change", did_it_change_nv},
    {6, "delet", on_invoice::call<void_or_delete_invoice>},
    {7, "credit_invoice", credit_invoice},
    {8, "flag", flag_field},
    {9, "invoice", invoice_field},
    {10, "date", date_field},
    {11, "update_nv_no", on_invoice::call<refresh_number>},
    {12, "say_void", on_invoice::call<repaint_void_stamp>},
    {13, "next", on_invoice::call<browse_documents, browse::next>},
    {14, "previous", on_invoice::call<browse_documents, browse::previous>},
    {15, "group", on_invoice::call<browse_documents, browse::list>},
    {16, "setkey", on_invoice::call<set_key>},
    {17, "clear", on_invoice::call<clear_document>},
    {18, "view", on_invoice::view},
    {19, "nv_mmd", on_invoice::call<hand_over_next>},
    {20, "show_anew", on_invoice::call<show_anew>},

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
    {40, "LineCode", line_code_clicked},
    {41, "nv_serial", nv_serial},
    {42, "serial_ini", serial_ini},
    {43, "serial_bar_code", serial_bar_code},
    {44, "serial_quit", serial_quit},
    {45, "serial_file", serial_file},
    {46, "calc_line_nv", on_invoice::call<calculate_current_line>},
    {47, "calc_screen_nv", on_invoice::call<calculate_totals_as_asked>},
    {48, "follow_lines", follow_lines},
    {49, "superedit_tj", on_invoice::call<show_journal>},
    {50, "launch_ship", [] { return open_weight_screen(invoice_block(), weighed::invoice); }},
    {51, "weight_ini", weight_ini},
    {52, "weight_file", weight_file},
    {53, "note_line_command", on_invoice::call<note_line_command>},
    {54, "go_on", on_invoice::call<go_on_below>},
    {55, "currency", currency_field},

    // The till
    {60, "by", by_field},
    {61, "OpenDrawer", open_drawer},
    {62, "operation", [] { return 0; }},
    {63, "clippership", [] { return 0; }},
    {64, "credit_sale", by_card<credit_sale>},
    {65, "credit_return", by_card<credit_return>},
    {66, "credit_void", by_card<credit_void>},
    {67, "credit_adjust", by_card<credit_adjust>},
    {68, "credit_authorize", by_card<credit_authorize>},
    {69, "debit_sale", by_card<debit_sale>},
    {70, "cc_setup", by_card<cc_setup>},
    {71, "print", by_card<print_receipt>},
    {72, "finish_sale", finish_sale},
    {73, "clear_sale", clear_sale},
    {74, "tell_stray_cards", tell_of_stray_cards},
    {75, "read_stripe", read_stripe},
    {76, "no_stripe", no_stripe},
};
// clang-format on

}

// In a build by_box, box_exports follow the table above. This function is no template, so the
// compiler checks the branch in other builds too, and box_exports must be declared there as well.
static std::vector<module_export> all_exports() {
  std::vector<module_export> all(std::begin(exports), std::end(exports));
  if constexpr (build.by_box) all.insert(all.end(), box_exports.begin(), box_exports.end());
  return all;
}

// C linkage keeps the name unmangled, and the visibility keeps it exported even if the library
// hides its symbols by default, so that it can be looked up by name.
extern "C" [[gnu::visibility("default")]] const module_table* module_exports() {
  static const std::vector<module_export> all = all_exports();
  // The table holds a bare pointer into the vector, which must therefore live as long and never
  // grow. Both are static and const: they are built at the first call, and later calls get the
  // same table.
  static const module_table table{build.module, all.data(), static_cast<int>(all.size()), nv_labels,
                                  nv_label_count};
  return &table;
}

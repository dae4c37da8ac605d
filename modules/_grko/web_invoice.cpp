/*
 * Files the invoice of an order by driving an invoice screen in a child PWS, typing into its
 * prompts as a user would. The constructor opens the screen and keeps the child; the destructor
 * and file_for both switch to it and give up when no task is left there. The block is blanked
 * before each filing and again on closing, so nothing half typed is carried over.
 */
#include "web_invoice.h"

#include "grko.h"
#include "hidden.h"
#include "modules/document/finding.h"
#include "modules/document/labels.h"
#include "tables/seed_invoice.h"

paid_invoice::paid_invoice() {
  PWS* const program = current_pws();
  const flag_scope unseen(program, flag::driven);
  screen(opened::by_name | opened::functions_only, 1, 0, "NV");
  invoice = program->child_pws;
}

paid_invoice::~paid_invoice() {
  const pws_scope as(invoice);
  if (!as.task) return;
  document_block& b = own_block<document_block>(M_GRNV);
  if (is_screen("NV") && b.screen) {
    blank_document(b);
    close_document(&b);
  }
  as.task->raise(flag::closed);
}

// The change may be undone and run again: the screen begins anew each time.
bool paid_invoice::file_for(const record_buffer* order) const {
  const pws_scope as(invoice);
  if (!as.task || as.task->has(flag::ended) || !is_screen("NV")) return false;
  document_block& b = own_block<document_block>(M_GRNV);
  if (!b.screen) return false;
  blank_document(b);
  const auto type = [](const char* label, const std::string& text, const char* function) {
    type_into("_grnv", label, text, function);
  };
  labelled("DT").put_day(day_in(order, seed_order::fixed::date));  // first: it is taxed by that day
  type("NA", get::number_of(T_NAME, occ_value(order, seed_order::value::customer, 1)), "name");
  type("KO", text_in(order, seed_order::text::number), "order");
  type("TE", "CASH", "terms");
  const std::string number = text_in(order, seed_order::text::number);  // all that the portal knows of it
  // If an invoice is already found under the order's number, NV stays untyped.
  if (!get::find_exact(T_SEED_INVOICE, seed_invoice::index::number, number)) {
    labelled("NV").put(number);
    b.number_typed = true;
  }
  // KO must lead to the order's own address; a link that fails stops the chain before anything is
  // filed.
  return labelled("NA").link() && labelled("KO").link() == head_of(order)->address && document_edited(b) &&
         file_document(b);
}

// What arrives in the folder "updates" of this station.
#pragma once
#include "exchange/exchange.h"

enum class outcome {
  done,      // it is in the books
  refused,   // it never can be; the user knows why
  waits,     // ten minutes: the user wants it so, or has something to mend
  for_menu,  // until he has closed his screens
  keeps_on,  // done, and its order is to become an invoice now
};
// What can't be used is put aside, and told when nothing else is left to take: hundreds may come at once.
void refuse(arrived_file&, const std::string& why = "");
void tell_refused();
outcome take_order(const exchange_file&);
bool is_at_main_menu();  // no screen is open
outcome take_label_job(const exchange_record&);
bool is_label_file(const std::string& name);
outcome take_label_text(const std::string& text);  // of such a file: the format of a label
outcome take_fax_job(const std::string& bytes);

void import_portal_order();  // a page of the order portal on the clipboard

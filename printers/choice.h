// Inside of the choice of a printer.
#pragma once
#include "global_record.h"
#include "printers.h"
#include "table.h"

// By description, "description, device" or device; null: none. `other_than` is a device to pass over.
const printer_row* printer_named(const printer_rows&, const std::string& name, const char* other_than = "");

// The one that a task gets when it doesn't say which; never null, since the PDF printer is always there.
const printer_row* usual_printer(const printer_rows&, const printers_block&);

// What was chosen last in the whole station, by whichever task.
inline std::atomic_ref<std::uint16_t> current_printer() {
  return std::atomic_ref(get_global_record()->current_printer);
}

// The user picks one: of the names alone, or with description and station. 0: none.
int pick_printer(const printer_rows&, bool plain, const std::string& filter = "");

// Gives a printer without a definition the paper and the margins that it has itself. False: it's gone.
bool take_own_page(printer_row&, std::vector<std::string>* trays = nullptr);

// Makes a row the calling task's printer, with a context if the block asks for one. False after a message.
bool open_printer(printer_row, bool quiet = false);
void end_printed_pages();  // what the task's report has spooled so far is printed and goes out

// Changes to the definitions of the company. Who may make them is the screen's question.
#pragma once
#include "table.h"

// For this session only. Gives the row's key.
int apply_printer(printer_row);

// For good, with an entry in the change log. Gives the row's key, 0 after a failure. `shown` is the
// definition that the user has changed: whatever others have changed of it since stays theirs.
int save_printer(printer_row, bool hidden, const printer_row& shown = {});

bool is_defined(const printer_row&);  // it stands in the company's record
bool is_hidden(const printer_row&);   // on this station
bool delete_printer(const printer_row&);

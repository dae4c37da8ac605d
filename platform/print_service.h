// The system's print service, for those who have a finished document.
#pragma once
#include "platform/printers.h"

// The paper that the settings ask for, with the edges that the printer leaves.
bool ask_paper(const char* printer, const printer_settings&, paper&, int& per_inch);

// Format "application/pdf", or the raw one. The file is read from its start.
constexpr const char* raw_format = "application/vnd.cups-raw";
bool send_document(const char* printer, const char* title, const char* format, const printer_settings&,
                   const std::function<std::int64_t(char* to, std::size_t most)>& read);
void note_print_failure(int number, const char* text);

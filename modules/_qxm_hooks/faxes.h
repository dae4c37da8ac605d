// Text files for the fax service, which reads the number in their first line.
#pragma once
#include <string>
#include <vector>

#include "modules/document/records.h"

std::vector<std::string> faxes_of(const record_buffer* name);  // numbers
// What the print program says of the document `number`.
void fax(const char* program, const std::string& number, std::string phone, const std::string& file);
// Customers who want a copy of each order say so in their notes. Mails are up to the clerk.
void offer_copies(const std::string& order, mlDMA customer);

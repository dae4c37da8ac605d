// Invoices that are made of what was done for a customer, while nobody pays: of a job, or of cleaning seed.
#pragma once
#include "modules/document/document.h"

// The customer's. Who buys for cash owes the bill, too, until a receipt settles it.
std::string terms_of_bill(const document_block&, const record_buffer* customer, bool may_charge);

// What the fields for a line's documents share: orders, contracts and quotations (copying.cpp), and sales
// contracts.
#pragma once
#include "grko.h"

// The text that such a field was left with; nothing when there is nothing to look up.
std::optional<std::string> document_typed(order_block&);
// The document's owner, also where no customer is named yet. False: he can't be, or the user says No.
bool takes_customer(order_block&, mlDMA owner, const char* what, mlDMA wrong = 0);
// It was named by mistake. The customer's own terms and salesman come back, or what was typed.
void leave_terms(const order_block&, const std::string& agreed);
void leave_name(const order_block&, field, mlDMA agreed);

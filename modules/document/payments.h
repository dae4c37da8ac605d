// Receipts and checks as the invoices that they pay see them. An invoice and its payments name each other.
#pragma once
#include "document.h"

// For an invoice that is deleted, or goes to another name: its payments no longer name it, not even those
// that are voided. Their lines stand for themselves then, as money that the former name has on account.
// Gives how much they had paid.
amount release_payments(const filing&);

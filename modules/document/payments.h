// Receipts and checks as the invoices that they pay see them. An invoice and its payments name each other.
#pragma once
#include "document.h"
#include "fields.h"

// For an invoice that is deleted, or goes to another name: its payments no longer name it, not even those
// that are voided. Their lines stand for themselves then, as money that the former name has on account.
// Gives how much they had paid.
amount release_payments(const filing&);
// For one that is owed on another account from now on: what has paid it is booked there too. Called before
// the invoice itself is posted; `posting`: the text that names its line for what is owed.
void move_payments(const filing&, int posting, field account);

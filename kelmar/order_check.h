#pragma once
#include "record/check.h"

// Tells which orders wait for goods that have been delivered already, and which the records of their items
// forget or still list. That is for a person to judge: whoever edits an order may mean it so.
int check_orders(int database, const tell_fault&);

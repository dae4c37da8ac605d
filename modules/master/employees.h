// What an employee's record would do to his pay that its clerk hardly means.
#pragma once
#include "masters/masters.h"

// Asks about it once, when it is entered. False: the user goes back to it.
bool is_paid_as_meant(card& now);

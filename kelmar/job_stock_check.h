// For `kelmar --check`: a job and the entries of stock that was taken for it name each other.
#pragma once
#include "record/check.h"

int check_job_stock(int db, const tell_fault&);  // the number of faults

// A column of pay rates has as many decimals as the company pays with: 2, 3 or 4 (payroll/paycheck.h).
#pragma once
#include "lines.h"

void show_rate_decimals(field rate, int decimals);

// The lists from which users of a seed company pick what it sells. `text` is what was typed, "*" for all; a list
// that would be empty is widened. 0: nothing was chosen.
//
// Dormant lots are listed for those who have flag::dormant_ok.
#pragma once
#include "mem_block.h"

mlDMA pick_variety(const std::string& text);
mlDMA pick_lot(const std::string& text, mlDMA variety = 0);  // 0: of any
mlDMA pick_sales_contract(const std::string& text);

// Lists of what a seed company keeps beside its varieties (those: seedstock/picking.h). `text` is what was typed,
// "*" for all; a list that would be empty is widened. 0: nothing was chosen.
#pragma once
#include "mem_block.h"

mlDMA pick_any_lot(const std::string& text);  // of all varieties; dormant ones for flag::dormant_ok
mlDMA pick_sales_contract(const std::string& text);

// By which method a company values its stock.
//
// The rule: whatever was filed before it chose another one goes on by the former, also when it is corrected
// or voided later. So the company keeps until when each has held.
#pragma once
#include "mem_block.h"

namespace get {

// For the document that moves goods now (taken_goods.h): stock_rule.
std::uint32_t costing_rule(const record_buffer* system_defaults);
bool choose_costing(int database, int method);  // as System Defaults number them; false: it can't be written

}
